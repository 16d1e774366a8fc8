// Gives other shapes the animations of the selected one.
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/animation/presets/picked_effects.h"
#include "vyn/application/application.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/painter/shape_picker.h"

using drawing::AbstractShape;

namespace {

const NamedText kPaint { "Paste Animation" };

// The tool lives in the GlobalFilterMgr, so run, tell and the picking on the slide share one
// state. The cast is unchecked and relies on ShareAnimationPainter standing for a
// ShapePickShareInfo.
ShapePickShareInfo *painter()
{
    GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    return static_cast<ShapePickShareInfo *>(tools->getShareInfo(ShareAnimationPainter));
}

void paint(AbstractShape *shape)
{
    // Anything but S_OK ends it here, S_FALSE included, so the selection doesn't move to a shape
    // that got nothing.
    if (!suitPickedAnimations(shape) || selection::change(kPaint, [shape] { return givePickedAnimations(shape); }) != S_OK)
        return;
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *shapes = view ? view->GetShownShapeTreeControl() : nullptr;
    // The selection moves first, because playSelected plays what is selected.
    if (shapes)
        shapes->shapeSelection()->selectModel(shape, ReplaceSelection);
    if (animations::playSelected)
        animations::playSelected();
}

/// One click gives them to one shape; a double-click on the button keeps it on until Escape.
class KCommand_AnimationPainter final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        ShapePickShareInfo *tool = painter();
        const bool untilCancelled = call.option & ExecuteUntilCancelled;
        // A double-click arrives while its first click has already turned the tool on, so this
        // call must keep it on instead of falling through to the switch-off below.
        if (tool->isActive() && untilCancelled) {
            tool->continuous = true;
            return S_OK;
        }
        if (tool->isActive()) {
            tool->clear();
            return S_OK;
        }
        // Without a single shape that has something to pick, the tool stays off.
        if (!pickAnimations(selection::singleShape()))
            return E_FAIL;
        tool->setActive();
        tool->continuous = untilCancelled;
        tool->suits = suitPickedAnimations;
        tool->pick = paint;
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool isOn = painter()->isActive();
        item.setChecked(isOn);
        // Stays enabled while the tool is on, whatever is selected by then, so that the button can
        // turn it off again.
        item.setEnabled(isOn || (animations::canChange() && selection::singleShape() && !animations::selected().empty()));
    }
};

}

static KCommand_AnimationPainter painter({ "AnimationPainter" }, NeedsChange);
