#pragma once
#include "vyn/interaction/animation/path_drawing.h"

#include <vector>

class AbstractLayerControl;
class SlideSelection;
struct ISlideBase;

/// What the marks of animations on a slide share with those who list effects. All marks follow one choice.
struct KEzuDocService {
    static KEzuDocService &get();

    bool areShown = false; ///< while a list of effects is open
    bool arePathsShown = false; ///< while people choose effects
    bool areInUse() const { return areShown || arePathsShown || edited || drawing.isActive(); }
    bool isPlaying = false; ///< a preview lies over the slide, but not over what stands beside it
    int hovered = 0; ///< whose target is framed; 0: none
    int dropsAfter = 0; ///< behind which those that are dragged in a list would go; 0: none

    // Filled in by those who have lists and dialogs. Null ones do nothing.
    void (*openEffectOptions)() = nullptr;
    /// At a point of the screen.
    std::function<void(const QPoint &at)> openMenu {};

    /// The path that is edited point by point; 0: none.
    int edited = 0;
    const ISlideBase *editedOn = nullptr; ///< other pages have effects of the same number; only compared
    void editPoints(int effect, const ISlideBase *page = nullptr);
    enum PointCommand { AddPoint, RemoveSegment, CurveSegment, RemovePoint, PointType };
    /// Of the point or segment that was clicked last. value: KEzuObjectEditPoint::Type
    void run(PointCommand command, int value = 0);
    bool can(PointCommand command) const;
    /// Whether the segment is a curve, or the point's type; -1 for none.
    int valueOf(PointCommand command) const;
    /// That was clicked last, or to which the segment leads; 0 for none.
    int chosenPoint() const;

    /// The next strokes on a slide become a path.
    void draw(PathDrawing::Tool tool, PathDrawing::Finished finished);
    PathDrawing drawing;
    const ISlideBase *drawnOn = nullptr; ///< where it was begun; only compared
    /// Nothing is drawn or edited any more.
    void endTools();

    /// In every pane.
    void repaint() const;
};

/// Chooses effects of the slide that the pane shows, and no shape stays selected there. document: the pane's control
void chooseEffectsAlone(AbstractLayerControl *document, SlideSelection *selection, const std::vector<int> &ids);

/// Lets slides have marks.
void registerAnimationInteraction();
