#include "vyn/interaction/animation/effect_marks.h"

#include "core/drawing/shape_selection.h"
#include "core/layer/layer_control.h"
#include "core/text/text_frame_control.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/interaction/animation/slide_marks.h"
#include "vyn/model/slides/slide_selections.h"

#include <algorithm>

EffectMarks &EffectMarks::get()
{
    static EffectMarks marks;
    return marks;
}

void EffectMarks::editPoints(int effect)
{
    edited = effect;
    repaint();
}

void EffectMarks::run(PointCommand command, int value)
{
    for (SlideMarks *marks : SlideMarks::all()) {
        if (marks->run(command, value))
            return;
    }
}

bool EffectMarks::can(PointCommand command) const
{
    const auto &panes = SlideMarks::all();
    return std::any_of(panes.begin(), panes.end(), [command](const SlideMarks *marks) { return marks->can(command); });
}

int EffectMarks::valueOf(PointCommand command) const
{
    int value = -1;
    for (const SlideMarks *marks : SlideMarks::all())
        value = std::max(value, marks->valueOf(command));
    return value;
}

int EffectMarks::chosenPoint() const
{
    int point = 0;
    for (const SlideMarks *marks : SlideMarks::all())
        point = std::max(point, marks->chosenPoint());
    return point;
}

void EffectMarks::endTools()
{
    edited = 0;
    drawing.cancel();
    drawnOn = nullptr;
    repaint();
}

void EffectMarks::draw(PathDrawing::Tool tool, PathDrawing::Finished finished)
{
    edited = 0;
    drawnOn = nullptr;
    drawing.start(tool, std::move(finished));
    repaint();
}

void EffectMarks::repaint() const
{
    for (const SlideMarks *marks : SlideMarks::all())
        marks->repaint();
}

void chooseEffectsAlone(AbstractLayerControl *document, SlideSelection *selection, const std::vector<int> &ids)
{
    // A text takes its caret away only when it is told.
    if (auto *text = dynamic_cast<drawing::TextFrameControl *>(document->getNearestLayerControl()))
        text->onTextEditLeaveUIL();
    AbstractLayer *tree = selection->getActiveSubLayer();
    AbstractSelection *shapes = tree ? tree->getSelectionNoCreate(selection->getSelectionId()) : nullptr;
    if (shapes && shapes->getSelectModelCount())
        shapes->clearSelectionContent();
    chooseEffects(selection, ids);
}

/// People see paths that leave the slide, and want to go there.
static QRectF boundsOfPaths(const SlideVisual *slide)
{
    QRectF bounds;
    for (const PlacedPath &path : EffectMarks::get().areInUse() ? placedPaths(slide) : std::vector<PlacedPath>())
        bounds |= path.path.way.boundingRect();
    return bounds;
}

void registerEffectMarks()
{
    ViewTools::get().marksBounds = boundsOfPaths;
    ViewTools::get().animationMarks = [](VynAbstractDocumentControl *control) -> std::unique_ptr<ISlideOverlay> {
        return std::make_unique<SlideMarks>(control);
    };
}
