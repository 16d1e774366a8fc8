/*
 * Keeps the state that animation marks in all panes share, and passes commands for path points on
 * to them. A command goes to the panes in turn until one accepts it, while questions gather the
 * answers of all. Drawing a path and editing its points exclude each other, and each change ends
 * in a repaint everywhere. The rest selects effects without shapes and registers the marks with
 * the slide views.
 */
#include "vyn/interaction/animation/effect_marks.h"

#include "core/drawing/shape_selection.h"
#include "core/layer/layer_control.h"
#include "core/text/text_frame_control.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/interaction/animation/slide_marks.h"
#include "vyn/model/slides/slide_selections.h"

#include <algorithm>

KEzuDocService &KEzuDocService::get()
{
    static KEzuDocService marks;
    return marks;
}

void KEzuDocService::editPoints(int effect, const ISlideBase *page)
{
    // The new state has to be in place before the panes forget their points and repaint, since
    // they share it.
    edited = effect;
    editedOn = page;
    hovered = 0; // nobody hears where the mouse goes meanwhile
    for (KEzuUilogic *marks : KEzuUilogic::all())
        marks->forgetPoints();
    repaint();
}

void KEzuDocService::run(PointCommand command, int value)
{
    for (KEzuUilogic *marks : KEzuUilogic::all()) {
        // Stops at the first pane that accepts, so a command isn't carried out twice when several
        // panes show the slide.
        if (marks->run(command, value))
            return;
    }
}

bool KEzuDocService::can(PointCommand command) const
{
    const auto &panes = KEzuUilogic::all();
    return std::any_of(panes.begin(), panes.end(), [command](const KEzuUilogic *marks) { return marks->can(command); });
}

int KEzuDocService::valueOf(PointCommand command) const
{
    // Starts at the value for none, so any pane with a real answer wins, even one that answers 0.
    int value = -1;
    for (const KEzuUilogic *marks : KEzuUilogic::all())
        value = std::max(value, marks->valueOf(command));
    return value;
}

int KEzuDocService::chosenPoint() const
{
    int point = 0;
    for (const KEzuUilogic *marks : KEzuUilogic::all())
        point = std::max(point, marks->chosenPoint());
    return point;
}

void KEzuDocService::endTools()
{
    drawing.cancel();
    drawnOn = nullptr;
    // Ends the editing of points as well, clears its page through the default argument and
    // repaints.
    editPoints(0);
}

void KEzuDocService::draw(PathDrawing::Tool tool, PathDrawing::Finished finished)
{
    drawnOn = nullptr;
    drawing.start(tool, std::move(finished));
    // Called with 0 to stop editing points, so that strokes belong to the drawing alone.
    editPoints(0);
}

void KEzuDocService::repaint() const
{
    for (const KEzuUilogic *marks : KEzuUilogic::all())
        marks->repaint();
}

void chooseEffectsAlone(AbstractLayerControl *document, SlideSelection *selection, const std::vector<int> &ids)
{
    // A text takes its caret away only when it is told.
    if (auto *text = dynamic_cast<drawing::TextFrameControl *>(document->getNearestLayerControl()))
        text->onTextEditLeaveUIL();
    AbstractLayer *tree = selection->getActiveSubLayer();
    AbstractSelection *shapes = tree ? tree->getSelectionNoCreate(selection->getSelectionId()) : nullptr;
    // The tree and its selection may both be missing, and then there is nothing to clear.
    if (shapes && shapes->getSelectModelCount())
        shapes->clearSelectionContent();
    chooseEffects(selection, ids);
}

/// People see paths that leave the slide, and want to go there.
static QRectF boundsOfPaths(const SlideVisual *slide)
{
    QRectF bounds;
    // When the marks aren't in use the list is empty and the bounds stay null, so paths don't
    // enlarge the area.
    for (const KMotionPathObject &path : KEzuDocService::get().areInUse() ? placedPaths(slide) : KEzuPathObjectList())
        bounds |= path.path.way.boundingRect();
    return bounds;
}

void registerAnimationInteraction()
{
    ViewTools::get().marksBounds = boundsOfPaths;
    ViewTools::get().animationMarks = [](VynAbstractDocumentControl *control) -> std::unique_ptr<ISlideOverlay> {
        return std::make_unique<KEzuUilogic>(control);
    };
}
