/*
 * Carries out the commands for headers and footers, slide numbers and dates. Numbers and dates go
 * into the text being edited; if there is none, the last selected table cell is tried, and failing
 * that the dialog of headers and footers opens instead. That dialog works on the pages which
 * shownPages picks by the kind of the active pane. Edits run inside selection::change under a
 * named step, and insertDateTime relies on its caller for that.
 */
#include "core/app/dialog/shell_dialog.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/view/panes/print_preview_pane.h"

using zbase::tv_stdptr;

namespace {

const NamedText headerStep { "Header and Footer" };
const NamedText numberStep { "Insert Slide Number" };
const NamedText dateStep { "Date and Time" };
const NamedText numberCaption { "Slide Number" };

/// What the user sees decides whose header and footer the dialog shows.
HeaderFooterPages shownPages()
{
    HeaderFooterPages shown;
    const auto page = selection::slide();
    const int kind = selection::activePaneKind();
    const std::vector<ISlide *> slides = selection::slides();
    if (kind == PrintPreviewView && page) {
        // What is looked at, as it is printed.
        int type = IPrintOption::PrintSlides;
        // If the options can't be read, type keeps its starting value and slides are assumed.
        tv_stdptr<IPrintOption> options;
        if (SUCCEEDED(page->getPresentation()->getPrintOptions(options.put())) && options)
            options->getOutputType(&type);
        // Stays null when the view doesn't offer the interface; the page of the selection then
        // stands in for the one in the preview.
        tv_stdptr<IPrintPreviewInfo> preview;
        selection::view()->QueryService(iidOf<IPrintPreviewInfo>(), preview.putVoid());
        const SlideLayer *looked = preview ? selection::document()->getSlideById(preview->GetCurrentSlideId()) : nullptr;
        shown.pages = { looked ? looked->getSlide() : page.get() };
        shown.startsWithNotes = type != IPrintOption::PrintSlides;
    } else if (kind == NotesPageView || kind == HandoutMasterView || kind == NotesMasterView) {
        shown.notes = page.get(); // the document keeps it
        shown.startsWithNotes = true;
        // Just the first selected slide is taken. With none selected pages stays empty, which
        // openHeaderFooterDialog accepts as long as notes is set.
        if (!slides.empty())
            shown.pages = { slides.front() };
    } else if ((kind == MasterView || kind == MasterThumbnailsView) && page) {
        // Tested before the selected slides, so that in a master view the dialog is about the
        // master.
        shown.pages = { page.get() };
    } else if (!slides.empty()) {
        shown.pages = { slides.begin(), slides.end() };
    } else if (page) {
        shown.pages = { page.get() };
    }
    // Both pages and notes may be empty here; the caller has to check.
    return shown;
}

HRESULT openHeaderFooterDialog(bool startsWithNotes)
{
    HeaderFooterPages shown = shownPages();
    // The caller can ask for the notes tab but can't switch it off where the pane calls for it.
    shown.startsWithNotes = shown.startsWithNotes || startsWithNotes;
    const auto shell = KVApplication::getInstance()->shellService();
    tv_stdptr<IShellDialog> dialog;
    if (shown.pages.empty() && !shown.notes)
        return E_FAIL;
    // The dialog runs within the step, so what it changes belongs to that step. It gets the
    // address of shown, which outlives it because ShowModal returns first.
    return selection::change(headerStep, [&] {
        if (!shell || FAILED(shell->NewDialog(HeaderFooterDialog, nullptr, nullptr, nullptr, &shown, dialog.put())))
            return E_FAIL;
        return dialog->ShowModal() == DialogConfirmed ? S_OK : S_FALSE;
    });
}

void fitText(IKTextRange *range)
{
    // A frame may have no visual, and then there is nothing to fit.
    if (drawing::AbstractTextframeVisual *visual = TextPiece(range).frame()->textVisual())
        visual->autoFit(0);
}

/// In place of the selected text; the caret lies behind it.
HRESULT insertField(IKTextRange *range, KPlaceholderFilter *field)
{
    // The text is fitted even if the insertion fails; the result returned is that of the
    // insertion.
    const HRESULT hr = range->InsertPlaceholder(field);
    fitText(range);
    return hr;
}

HRESULT insertSlideNumber(drawing::TextFrameControl *edited)
{
    auto *presentation = dynamic_cast<KPresentation *>(selection::presentation());
    tv_stdptr<IKTextFilter> filter;
    KPlaceholderFilter *field = nullptr;
    // The order matters: the filter must exist before the field is created from it.
    if (!presentation || FAILED(presentation->getTextFilter(filter.put())) || FAILED(_TxCreateSlideNum(0, filter.get(), &field)))
        return E_FAIL;
    // Takes over the reference that the creation gave, so the field is released on every way out.
    const auto holder = zbase::adoptPtr(field);
    return selection::change(numberStep, [&] { return insertField(edited->getTextRange(), field); });
}

HRESULT askForDate(drawing::TextFrameControl *edited)
{
    const auto shell = KVApplication::getInstance()->shellService();
    tv_stdptr<IShellDialog> dialog;
    DateTimeChoice choice;
    tv_stdptr<IKTextFont> font;
    IKTextRange *range = edited->getTextRange();
    // The dialog starts with the language of the text, or with 0 if its font can't be read.
    if (SUCCEEDED(range->GetTextFont(font.put(), 0)) && font)
        choice.language = font->GetLanguageID();
    if (!shell || FAILED(shell->NewDialog(DateTimeDialog, nullptr, nullptr, nullptr, &choice, dialog.put())))
        return E_FAIL;
    // A dialog that was confirmed without a format counts as cancelled, so format is not negative
    // from here on.
    if (dialog->ShowModal() != DialogConfirmed || choice.format < 0)
        return S_FALSE;
    // The step opens after the dialog has closed, so a cancelled dialog leaves none behind.
    return selection::change(dateStep, [&] { return insertDateTime(range, choice); });
}

/// Numbers and dates for selected cells go into the last one.
void editLastCell()
{
    objtable::VynObjTableControl *table = tables::canChange() ? tables::active() : nullptr;
    const KObjTableCellRange cells = table ? tables::cells(table) : KObjTableCellRange();
    // The ends lie one past the last cell: endRow 3 and endCol 2 put the caret at 2, 1.
    if (!cells.isEmpty())
        table->placeCaret(cells.endRow - 1, cells.endCol - 1, true);
}

class KCommand_HeaderFooterNormal final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (call.id != CmdHeaderFooter && !selection::editedText())
            editLastCell();
        // Asked again, because editLastCell may just have put the caret into a cell.
        drawing::TextFrameControl *edited = call.id == CmdHeaderFooter ? nullptr : selection::editedText();
        return !edited ? openHeaderFooterDialog(call.number(StateChecked, false)) : call.id == CmdSlideNumber ? insertSlideNumber(edited) : askForDate(edited);
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // In the slide sorter HeaderFooter alone stays enabled, as there is no text there to take
        // a number or date.
        item.setEnabled((call.id == CmdHeaderFooter || selection::activePaneKind() != SorterView)
            && (!selection::slides().empty() || selection::slide()));
        if (call.id == CmdSlideNumber)
            item.setCaption(numberCaption.characters());
    }
};

}

HRESULT insertDateTime(IKTextRange *range, const DateTimeChoice &choice)
{
    KPlaceholderFilter *field = nullptr;
    if (!range || FAILED(_TxCreateDateTime(choice.format, 1, &field)))
        return E_FAIL;
    const auto holder = zbase::adoptPtr(field);
    tv_stdptr<IKTextFont> font;
    // The language must be in the font before either branch below uses it. If the font can't be
    // read, it stays null and the insertion goes on without it.
    if (SUCCEEDED(range->GetTextFont(font.put(), 0)) && font)
        font->SetLanguageID(choice.language);
    if (choice.updates) {
        // Noted before the insertion, which may move the range.
        const int start = TextPiece(range).start();
        const HRESULT hr = insertField(range, field);
        tv_stdptr<IKTextRange> inserted;
        // The field takes up one character, so a range of length 1 from the old start covers just
        // the field.
        if (SUCCEEDED(hr) && font && SUCCEEDED(range->GetRange(start, 1, inserted.put())))
            inserted->SetTextFont(font.get(), 0, 0, 0);
        return hr;
    }
    zbase::tv_bstr text;
    // For a date that stays fixed, the field serves just to format the text, in the language of
    // the font.
    field->SetChpx(font.get());
    HRESULT hr = field->getText(text.put());
    if (SUCCEEDED(hr))
        hr = range->InsertText(text.get(), int(text.length()), font.get());
    // The font is declared after holder and so released before the field; the field must let go of
    // it first.
    field->SetChpx(nullptr);
    fitText(range);
    return hr;
}

static KCommand_HeaderFooterNormal command({ "HeaderFooter", "SlideNumber", "DateTime" }, NeedsChange);
