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
#include "core/text/text_target.h"
#include "vyn/application/application.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/automation/shapes/collection/text_box_placement.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/text_frame.h"

using drawing::AbstractShape;

namespace {

const NamedText insertStep { "vyn_vynuil", "Insert Default Text box", "VyTBS_INSERTDEFAULT" };
const NamedText isHeld { "vyn_vynuil", "Cannot set as custom text box", "VyTBS_FAILESETCUSTOM" };
const NamedText isHeldDetail { "vyn_vynuil", "Cannot set as custom text box. Please exit the current Qiv and try again.",
    "VyTBS_FAILESETCUSTOMDETAIL" };
const NamedText isFull { "vyn_vynuil", "Maximum quantity exceeded", "VyTBS_NOINTERFACE" };
const NamedText isFullDetail { "vyn_vynuil", "You can add up to 99 text boxes, or please delete it.", "VyTBS_NOINTERFACEDETAIL" };

void say(const NamedText &text, const NamedText &caption, uint32_t flags)
{
    if (const auto shell = KVApplication::getInstance()->shellService())
        shell->MessageBoxA(wstr(text.text()), wstr(caption.text()), flags);
}

void editText(AbstractShape *box)
{
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *shapes = view ? view->GetShownShapeTreeControl() : nullptr;
    drawing::ShapeVisual *visual = shapes ? shapes->visualOf(box) : nullptr;
    if (!visual)
        return;
    shapes->shapeSelection()->selectModel(box, ReplaceSelection);
    if (drawing::AbstractTextframeVisual *text = visual->textFrameVisual())
        text->enterTextEditState();
}

/// Letters are as high on every slide as on one of the usual height, in proportion.
void fitLetters(AbstractShape *box, IPresentation *presentation)
{
    constexpr double UsualHeight = 10800, Unseen = 0.01; // twips
    const double ratio = slideSize(presentation).height() / UsualHeight;
    if (std::abs(ratio - 1) <= Unseen)
        return;
    TextTarget({ wholeText(box->makeTextFrame()) }).changeRuns([ratio](IKTextFont *font, const TextPiece &run) {
        int size = 0;
        run.font()->GetSize(&size);
        return font->SetSize(qRound(size * ratio));
    });
}

/// The index of a kind or of a kept box; the value tells them apart: 0 for kept ones.
class KCommand_InsertSpecialTextbox final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        constexpr int Text = 2;
        const int index = call.number(StateIndex, Text);
        TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
        AbstractShape *wanted = call.number(StateValue, 1) ? boxes.getThemeTextBox(index) : boxes.getUserTextBox(index);
        const auto page = selection::page();
        if (!wanted || !page)
            return E_INVALIDARG;
        AbstractShape *box = nullptr;
        const HRESULT hr = call.change(insertStep, [&] {
            box = TextBoxDataMgr::copyTo(page->getShapeTree(), wanted);
            if (!box)
                return E_FAIL;
            fitLetters(box, page->getPresentation());
            const QRectF place = placeOfTypedTextBox(page.get(), box, box->transform2D() ? box->transform2D()->rect() : QRectF());
            box->setOffset(place.topLeft());
            box->setExtents(place.size());
            return S_OK;
        });
        if (SUCCEEDED(hr) && !call.preview)
            editText(box);
        return hr;
    }
};

class KCommand_SetCustomTextboxMenu final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        AbstractShape *shape = textBoxToKeep();
        if (!shape)
            return runDialog(FirstCustomTextboxDialog, nullptr) ? S_OK : S_FALSE;
        TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
        if (boxes.isReadOnly()) {
            say(isHeldDetail, isHeld, BoxWarning);
            return S_FALSE;
        }
        TextBoxToKeep kept { boxes.nextUserTextBoxName(), shape };
        if (kept.name.isEmpty()) {
            say(isFullDetail, isFull, BoxError);
            return S_FALSE;
        }
        return runDialog(AddCustomTextboxDialog, nullptr, &kept) == DialogConfirmed ? S_OK : S_FALSE;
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
        const int index = call.number(StateIndex, -1);
        if (boxes.isReadOnly())
            return E_ACCESSDENIED;
        HRESULT hr = E_FAIL;
        switch (call.number(StateValue, -1)) {
        case UseAsTheme: hr = boxes.useUserTextBoxAsTheme(index); break;
        case ResetTheme: hr = boxes.resetThemeTextBox(index); break;
        case RemoveKept: hr = boxes.removeUserTextBox(index); break;
        }
        return SUCCEEDED(hr) ? boxes.save() : hr;
    }
};

}

AbstractShape *textBoxToKeep()
{
    AbstractShape *shape = selection::singleShape();
    if (!shape || !shape->textFrame() || shape->hasSmartArt() || shape->getGraphicData() || shape->media())
        return nullptr;
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    if (placeholder)
        return placeholder->placeholderType() <= PlaceholderObject && !placeholder->isInvalidTextFrame() ? shape : nullptr;
    const auto *frame = dynamic_cast<const VynTextFrame *>(shape->textFrame());
    return shape->isTextBox() || (frame && frame->textBoxType() != drawing::TextBoxType::None) ? shape : nullptr;
}

CommandRows textBoxCommands()
{
    static KCommand_InsertSpecialTextbox insert(NeedsChange | NeedsPage);
    static KCommand_SetCustomTextboxMenu keep(NeedsNothing);
    static KCommand_ModularEntryMenuCommand entry(NeedsNothing);
    return {
        { CommandRow::Document, CmdInsertPresetTextbox, { StateVisible, StateEnabled }, &insert },
        { CommandRow::Document, CmdSetCustomTextboxMenu, { StateVisible, StateEnabled }, &keep },
        { CommandRow::Document, CmdSetCustomTextboxGallery, { StateVisible, StateEnabled }, &keep },
        { CommandRow::Document, CmdModularEntryMenuCommand, { StateVisible, StateEnabled }, &entry },
    };
}
