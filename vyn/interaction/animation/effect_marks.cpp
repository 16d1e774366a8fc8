#include "vyn/interaction/animation/effect_marks.h"

#include "core/drawing/shape_selection.h"
#include "core/layer/layer_control.h"
#include "core/text/text_frame_control.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/interaction/animation/slide_marks.h"
#include "vyn/model/slides/slide_selections.h"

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

/// The pane that was clicked; menus work on its point.
static SlideMarks *pointed()
{
    for (SlideMarks *marks : SlideMarks::all()) {
        if (marks->can(EffectMarks::AddPoint) || marks->can(EffectMarks::SmoothPoint))
            return marks;
    }
    return nullptr;
}

void EffectMarks::run(PointCommand command)
{
    if (SlideMarks *marks = pointed())
        marks->run(command);
}

bool EffectMarks::can(PointCommand command) const
{
    const SlideMarks *marks = pointed();
    return marks && marks->can(command);
}

bool EffectMarks::isOn(PointCommand command) const
{
    const SlideMarks *marks = pointed();
    return marks && marks->isOn(command);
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

void registerEffectMarks()
{
    ViewTools::get().animationMarks = [](VynAbstractDocumentControl *control) -> std::unique_ptr<ISlideOverlay> {
        return std::make_unique<SlideMarks>(control);
    };
}
