#pragma once
#include "vyn/interaction/animation/path_drawing.h"

#include <vector>

class AbstractLayerControl;
class SlideSelection;
struct ISlideBase;

/// What the marks of animations on a slide share with those who list effects. All marks follow one choice.
struct EffectMarks {
    static EffectMarks &get();

    bool areShown = false; ///< while a list of effects is open
    bool arePathsShown = false; ///< while people choose effects
    bool areInUse() const { return areShown || arePathsShown || edited || drawing.isActive(); }
    int hovered = 0; ///< whose target is framed; 0: none

    // Filled in by those who have lists and dialogs. Null ones do nothing.
    void (*openOptions)() = nullptr;
    /// At a point of the screen.
    std::function<void(const QPoint &at)> openMenu {};

    /// The path that is edited point by point; 0: none.
    int edited = 0;
    void editPoints(int effect);
    enum PointCommand { AddPoint, RemoveSegment, CurveSegment, RemovePoint, SmoothPoint };
    /// Of the point or segment that was clicked last.
    void run(PointCommand command);
    bool can(PointCommand command) const;
    bool isOn(PointCommand command) const;

    /// The next strokes on a slide become a path.
    void draw(PathDrawing::Tool tool, PathDrawing::Finished finished);
    PathDrawing drawing;
    const ISlideBase *drawnOn = nullptr; ///< where it was begun; only compared

    /// In every pane.
    void repaint() const;
};

/// Chooses effects of the slide that the pane shows, and no shape stays selected there. document: the pane's control
void chooseEffectsAlone(AbstractLayerControl *document, SlideSelection *selection, const std::vector<int> &ids);

/// Lets slides have marks.
void registerEffectMarks();
