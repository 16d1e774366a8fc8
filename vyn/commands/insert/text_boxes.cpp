/*
 * Inserts text boxes with a preset or kept look, and lets people keep a box of their own as such a
 * look. Insertion goes through the automation shapes within one change, then opens the new box for
 * typing. Keeping starts from the selected shape or, if that doesn't suit, from a picking tool
 * that the application holds; both ways pass mayKeep before keep opens the dialog. The kept boxes
 * live in the single TextBoxDataMgr, which is asked whether it is read-only before it is altered
 * and is saved after a successful theme or removal action.
 */
#include "vyn/commands/insert/text_boxes.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame_visual.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/painter/shape_picker.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/text/text_frame.h"

using drawing::AbstractShape;

namespace {

const NamedText insertStep { "Insert Default Text box" };
const NamedText isHeld { "Cannot set as custom text box" };
const NamedText isHeldDetail { "Cannot set as custom text box. Please exit the current Qiv and try again." };
const NamedText isNoBox { "Cannot be set as a custom text box" };
const NamedText isNoBoxDetail { "This object does not support setting as a custom text box. Please select another text box." };
const NamedText isFull { "Maximum quantity exceeded" };
const NamedText isFullDetail { "You can add up to 99 text boxes, or please delete it." };

// Without a shell service the message is dropped silently, and no answer is returned, so it suits
// plain notices only.
void say(const NamedText &text, const NamedText &caption, uint32_t flags)
{
    if (const auto shell = KVApplication::getInstance()->shellService())
        shell->MessageBoxA(wstr(text.text()), wstr(caption.text()), flags);
}

// Does nothing if there is no view, no shape control or no visual for the box. The insertion
// before it still counts, only without a caret.
void editText(AbstractShape *box)
{
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *shapes = view ? view->GetShownShapeTreeControl() : nullptr;
    drawing::ShapeVisual *visual = shapes ? shapes->visualOf(box) : nullptr;
    if (!visual)
        return;
    // The box replaces the selection before its text is entered, so that the edited box is also
    // the selected one.
    shapes->shapeSelection()->selectModel(box, ReplaceSelection);
    if (drawing::AbstractTextframeVisual *text = visual->textFrameVisual())
        text->enterTextEditState();
}

/// The index of a kind or of a kept box; the value tells them apart: 0 for kept ones.
class KCommand_InsertSpecialTextbox final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        constexpr int Text = 2;
        // A call without arguments ends as InsertDefaultTextBox(1, 2, ...): the value 1 is not 0,
        // so the 2 is read as a kind and not as the index of a kept box.
        const int index = call.number(StateIndex, Text);
        const auto page = selection::page();
        zbase::tv_stdptr<vynoldapi::Shapes> shapes;
        zbase::tv_stdptr<oldapi::ZavShape> box;
        // Tested before the change begins, so that a missing page or a failed createShapes leaves
        // the document as it was.
        if (!page || FAILED(createShapes(KVApplication::getInstance()->activePresentation(), page->getShapeTree(), shapes.put())))
            return E_FAIL;
        const HRESULT hr = call.change(insertStep, [&] {
            return zbase::queryInterface<IVynShapesEx>(shapes.get())->InsertDefaultTextBox(call.number(StateValue, 1), index, box.put());
        });
        // A preview inserts the box as well, but must not pull the caret out of where people are
        // working.
        if (SUCCEEDED(hr) && !call.preview)
            editText(getCoreShapeOfApiShape(box.get()));
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        constexpr int ReadyBoxes = 26379; // administrators may have none of them
        const auto shell = KVApplication::getInstance()->shellService();
        // Without a shell service there is nobody to ask, and the command counts as offered.
        const bool isOffered = !shell || shell->GetCordaleConfig(ReadyBoxes);
        item.setVisible(isOffered);
        item.setEnabled(isOffered && takesNewObjects());
    }
};

/// Members of groups can't.
bool mayKeep(AbstractShape *shape)
{
    // These shapes are turned down even if they have a text frame; the tests below rely on the
    // frame being there.
    if (!shape->textFrame() || shape->hasSmartArt() || shape->getGraphicData() || shape->media() || shape->isChildShape())
        return false;
    // For a placeholder this answer is final: its type must not lie beyond PlaceholderObject and
    // its text frame must be valid. The text box test below is not reached.
    if (const VynIndividualShape *placeholder = asPlaceholder(shape))
        return placeholder->placeholderType() <= PlaceholderObject && !placeholder->isInvalidTextFrame();
    const auto *frame = dynamic_cast<const VynTextFrame *>(shape->textFrame());
    // A shape that merely holds text is not enough: it has to be a text box, or its frame must
    // carry a text box type other than None.
    return shape->isTextBox() || (frame && frame->textBoxType() != drawing::TextBoxType::None);
}

// The shape is not tested here, so callers pass it through mayKeep first. S_FALSE stands for each
// way of keeping nothing: a read-only store, no name left, or a dialog that was not confirmed.
HRESULT keep(AbstractShape *shape)
{
    TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
    if (boxes.isReadOnly()) {
        say(isHeldDetail, isHeld, BoxWarning);
        return S_FALSE;
    }
    TextBoxToKeep kept { boxes.nextUserTextBoxName(), shape };
    // An empty proposal is how the manager says that there is no room for another box.
    if (kept.name.isEmpty()) {
        say(isFullDetail, isFull, BoxError);
        return S_FALSE;
    }
    // The dialog works on a local, so the pointer holds only until runDialog returns. Nothing is
    // stored here afterwards.
    return runDialog(AddCustomTextboxDialog, nullptr, &kept) == DialogConfirmed ? S_OK : S_FALSE;
}

// The cast is not checked, so ShareTextBoxSample must stay registered with a ShapePickShareInfo.
ShapePickShareInfo *sampleTool()
{
    GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    return static_cast<ShapePickShareInfo *>(tools->getShareInfo(ShareTextBoxSample));
}

/// People show the text box that they want to keep.
void chooseSample()
{
    ShapePickShareInfo *tool = sampleTool();
    tool->setActive();
    tool->cursor = CursorTextBoxSample;
    tool->suits = mayKeep;
    // The shape is tested again on picking, because an unsuitable one has to be answered with a
    // message instead of being kept.
    tool->pick = [](AbstractShape *shape) {
        if (mayKeep(shape))
            keep(shape);
        else
            say(isNoBoxDetail, isNoBox, BoxWarning);
    };
}

// Works as a switch: a second call while the tool is active puts it away without picking anything.
class KCommand_TextboxSample final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        sampleTool()->isActive() ? sampleTool()->clear() : chooseSample();
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesNewObjects()); }
};

// Serves the menu and the gallery alike. A suitable selected shape goes straight to keep;
// otherwise a dialog explains the picking first, and the tool starts only once that is confirmed.
class KCommand_SetCustomTextboxMenu final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        AbstractShape *shape = textBoxToKeep();
        if (shape)
            return keep(shape);
        if (runDialog(FirstCustomTextboxDialog, nullptr) != DialogConfirmed)
            return S_FALSE;
        chooseSample();
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // The gallery explains what to do first; a menu is about what is selected.
        if (call.id == CmdSetCustomTextboxMenu)
            item.setVisible(textBoxToKeep());
    }
};

class KCommand_ModularEntryMenuCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
        // A missing index or action becomes -1. No case matches an action of -1, so hr stays
        // E_FAIL and nothing is saved.
        const int index = call.number(StateIndex, -1);
        if (boxes.isReadOnly())
            return E_ACCESSDENIED;
        HRESULT hr = E_FAIL;
        switch (call.number(StateValue, -1)) {
        case UseAsTheme: hr = boxes.useUserTextBoxAsTheme(index); break;
        case ResetTheme: hr = boxes.resetThemeTextBox(index); break;
        case RemoveKept: hr = boxes.removeUserTextBox(index); break;
        }
        // The list is written only after a successful action, and then the result of save is that
        // of the command: a failed save is reported as a failure.
        return SUCCEEDED(hr) ? boxes.save() : hr;
    }
};

}

AbstractShape *textBoxToKeep()
{
    AbstractShape *shape = selection::singleShape();
    return shape && mayKeep(shape) ? shape : nullptr;
}

static KCommand_InsertSpecialTextbox insert({ "InsertPresetTextbox" }, NeedsChange | NeedsPage);
static KCommand_SetCustomTextboxMenu keep({ "SetCustomTextboxMenu", "SetCustomTextboxGallery" });
static KCommand_TextboxSample sample({ "TextboxSample" }, NeedsPage);
static KCommand_ModularEntryMenuCommand entry({ "ModularEntryMenuCommand" });
