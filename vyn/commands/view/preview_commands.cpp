// The print preview: its pages, and what is printed how.
#include "core/app/dialog/message_box.h"
#include "core/base/parameters.h"
#include "core/layer/command_ids.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/print_content.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/application/presentation/output/print_usage.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/view/preview_options.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/view/panes/print_preview_pane.h"
#include "vyn/view/printing/print_slides.h"

#include <algorithm>

namespace {

// The pointer stays null when no preview is active or the pane's agent does not offer the page
// interface, so callers test it before they read pages.
zbase::tv_stdptr<IPrintPreviewInfo> pagesOf(const CommandCall &call)
{
    zbase::tv_stdptr<IPrintPreviewInfo> pages;
    if (KVPane *pane = previewOf(call))
        pane->agent()->QueryService(iidOf<IPrintPreviewInfo>(), pages.putVoid());
    return pages;
}

// ---- The view ----

class KCommand_PrintPreview final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // One handler both opens and leaves the preview. It opens only when PrintPreview arrives while
    // no preview is active; otherwise, also when PrintPreview is pressed a second time, the window
    // goes back to the view type that was last used for editing.
    HRESULT run(const CommandCall &call) override
    {
        if (!call.window)
            return E_FAIL;
        const bool open = !previewOf(call) && call.id == CmdPrintPreview;
        // Only opening looks at the stored print range, before the view is switched. On the way
        // back the pointer is null and the step is skipped.
        if (KVPresentation *presentation = open ? KVApplication::getInstance()->activePresentation() : nullptr)
            forgetLostPrintRange(presentation);
        return call.window->showViewType(open ? int(ViewType::PrintPreview) : call.window->GetLastEditViewType());
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const bool shown = previewOf(call);
        int slides = 0;
        if (IPresentation *presentation = selection::presentation())
            presentation->slides()->getCount(&slides);
        // While the preview is shown every id of this handler stays enabled, so that there is a
        // way out. Otherwise only PrintPreview is, and it needs a window and at least one slide;
        // without a presentation the count stays 0.
        item.setEnabled(shown || (call.id == CmdPrintPreview && call.window && slides));
        item.setChecked(shown);
    }
};

/// To the page before or behind, or to one by its number.
class KCommand_ChangePage final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // Pages count from 0 here, while people type numbers from 1. With 10 pages, "12" is cut to 10
    // and becomes page 9, the last one; text that is no number reads as 0, becomes -1 and is
    // turned down by the range check below.
    HRESULT run(const CommandCall &call) override
    {
        const auto pages = pagesOf(call);
        if (!pages)
            return E_FAIL;
        const int now = pages->GetCurrentPage();
        const int wanted = call.id == CmdPreviewPage ? now - 1
            : call.id == CmdPrevNextPage             ? now + 1
                                                     : qMin(call.text().toInt(), pages->GetPageCount()) - 1;
        // This is sent before the range check, so a request that leads to no other page is
        // reported, too.
        KPrintInfoCollectHelper::sendPrintInfoCollect(call.id == CmdPreviewPage ? "prepage" : call.id == CmdPrevNextPage ? "nextpage" : "inputpage");
        if (wanted < 0 || wanted >= pages->GetPageCount() || wanted == now)
            return S_FALSE;
        // The pane needs no test of its own here, because pages could only be had from an active
        // preview.
        return previewOf(call)->agent()->ScrollTo(pages->PositionOf(wanted, { 0, 0 }));
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const auto pages = pagesOf(call);
        const int now = pages ? pages->GetCurrentPage() : 0, count = pages ? pages->GetPageCount() : 0;
        // The bounds match those of the run method: on page 9 of 10, 9 + 1 < 10 fails and the way
        // forward is disabled. The text is the page counted from 1, or 0 when there are no pages,
        // and the value carries the page count.
        item.setEnabled(call.id == CmdPreviewPage ? now > 0 : call.id == CmdPrevNextPage ? now + 1 < count : count > 0);
        item.setText(wstr(QString::number(count ? now + 1 : 0)));
        item.setValue(count);
    }
};

// ---- What is printed, and how ----

using Options = PreviewOptions;

// VARIANT_TRUE is -1, not 1, so a plain cast of a C++ truth value would give a different number.
// Whatever is not zero counts as on.
oldapi::ZavTriState triState(int on)
{
    return oldapi::ZavTriState(on ? VARIANT_TRUE : VARIANT_FALSE);
}

// Reading and writing one print option as plain functions, so that a table row can point to them.
// Each value travels as an int, which lets one handler toggle, compare and show them alike. The
// functions use the pointers in Options without a test, so the caller must have found the options
// valid first.
struct Property {
    int (*read)(const Options &);
    HRESULT (*write)(const Options &, int);
};
const Property kWhat { [](const Options &o) { return o.number(&IPrintOption::getOutputType); },
    [](const Options &o, int value) { return o.own->put_OutputType(value); } };
/// Whole pages run across, which handouts begin with, too.
const Property kPage { [](const Options &o) {
                          // In any other order this gives 0, which is none of the listed page
                          // types, so a full-page button is checked only when both the type and
                          // the order fit.
                          return o.record->getStoredValue(IPrintOption::HandoutOrder) == IPrintOption::RowsFirst ? kWhat.read(o) : 0;
                      },
    [](const Options &o, int value) {
        // The order is written first and its result dropped; the caller learns only whether the
        // page type was taken.
        o.own->put_HandoutOrder(IPrintOption::RowsFirst);
        return kWhat.write(o, value);
    } };
const Property kOrder { [](const Options &o) { return o.record->getStoredValue(IPrintOption::HandoutOrder); },
    [](const Options &o, int value) { return o.own->put_HandoutOrder(value); } };
// Each colour type except 1 reads as grey, but only 1 and 3 are written. A stored 2 therefore
// shows as grey and turns into 3 once grey is set again.
const Property kGrey { [](const Options &o) { return int(o.number(&IPrintOption::getPrintColorType) != 1); },
    [](const Options &o, int grey) { return o.own->put_PrintColorType(grey ? 3 : 1); } };
const Property kFrame { [](const Options &o) { return int(o.number(&IPrintOption::getFrameSlides) != 0); },
    [](const Options &o, int on) { return o.own->put_FrameSlides(triState(on)); } };
const Property kFit { [](const Options &o) { return int(o.number(&IPrintOption::getFitToPage) != 0); },
    [](const Options &o, int on) { return o.own->put_FitToPage(triState(on)); } };
const Property kHidden { [](const Options &o) { return int(o.number(&IPrintOption::getPrintHidden) != 0); },
    [](const Options &o, int on) { return o.own->put_PrintHiddenSlides(triState(on)); } };
const Property kCollate { [](const Options &o) { return int(o.record->getStoredValue(IPrintOption::Collate) != 0); },
    [](const Options &o, int on) { return o.own->put_Collate(triState(on)); } };
const Property kReverse { [](const Options &o) { return int(o.more->GetReversePrint()); },
    [](const Options &o, int on) { return o.more->SetReversePrint(on), S_OK; } };
const Property kToFile { [](const Options &o) { return int(o.more->GetPrintToFile()); },
    [](const Options &o, int on) { return o.more->SetPrintToFile(on), S_OK; } };
const Property kCopies { [](const Options &o) { return o.record->getStoredValue(IPrintOption::Copies); },
    [](const Options &o, int copies) {
        constexpr int Most = 32767;
        // A number out of range is not refused: after the warning 1 is stored, and the result is
        // that of storing it. Entering 0 or 40000 thus leaves one copy.
        if (copies < 1 || copies > Most) {
            KVApplication::getInstance()->showMessageBox(NamedText("The number must be between 1 and 32767. Try again by entering a number in this range.").text(), BoxWarning);
            copies = 1;
        }
        return o.own->put_PrintCopies(copies);
    } };
/// Of notes pages, handouts and outlines. Slides keep their own, which is shown.
const Property kOrientation { [](const Options &o) {
                                 // The slides' orientation is worked out from their size, and a
                                 // square counts as landscape. For the other page types the notes
                                 // orientation from the page setup takes its place.
                                 const QSizeF slides = slideSize(selection::presentation());
                                 int value = slides.width() < slides.height() ? IPageSetup::Portrait : IPageSetup::Landscape;
                                 if (kWhat.read(o) != IPrintOption::PrintSlides)
                                     o.setup->getNotesOrientation(&value);
                                 return value;
                             },
    [](const Options &o, int value) {
        // This sets the notes orientation alone and never turns the slides, which is why the
        // buttons are disabled while slides are printed.
        zbase::tv_stdptr<vynoldapi::PageSetup> pages;
        forScripts(KVApplication::getInstance()->activePresentation())->get_PageSetup(pages.put());
        return pages ? pages->put_NotesOrientation(value) : E_FAIL;
    } };
/// Which slides: from 0 all, the current one, the selected ones, a custom show, given numbers.
constexpr int kRanges[] = { IPrintOption::PrintAll, IPrintOption::PrintCurrent, IPrintOption::PrintSelection,
    IPrintOption::PrintNamedShow, IPrintOption::PrintSlideRange };
// The value is a position in kRanges, not the stored range type. A type that is not listed there
// gives 5, one past the last position, so it matches no choice.
const Property kRange { [](const Options &o) {
                           const int type = o.number(&IPrintOption::getRangeType);
                           return int(std::find(std::begin(kRanges), std::end(kRanges), type) - std::begin(kRanges));
                       },
    [](const Options &o, int kind) {
        // These names run parallel to kRanges and are picked by the same index, so an entry added
        // to one needs its partner in the other.
        constexpr const char *names[] = { "allpage", "currentpage", "select", "customize", "specify" };
        if (kind < 0 || kind >= int(std::size(kRanges)))
            return E_INVALIDARG;
        KPrintInfoCollectHelper::sendPrintInfoCollect("printrange", names[kind]);
        // Without a custom show there would be nothing to print, so the choice fails and the range
        // type stays as it was.
        if (kRanges[kind] == IPrintOption::PrintNamedShow && customShowNames(KVApplication::getInstance()->activePresentation()->coreDocument()).isEmpty())
            return E_FAIL;
        return o.record->setRangeType(kRanges[kind]);
    } };

/// What a button does with its property.
enum Deed { Toggle = -1, TakeValue = -2 }; ///< or sets that value
// A deed below zero is one of the two above; anything else is the very value to write. Fixed
// values in the table must therefore not be negative.
struct PrintSetting {
    CommandId id;
    const Property &property;
    int deed;
};
// A button is added by adding a row: the handler below is built from this table and also looks up
// here what to do. Several ids may share a property, as the two for fitting to the paper do, and
// then they show the same state.
const PrintSetting kSettings[] = {
    { CmdPrevFrameSlides, kFrame, Toggle },
    { CmdPrevScaleFitPaper, kFit, Toggle },
    { CmdPrint2022ResizeToPaper, kFit, Toggle },
    { CmdPrevPrintHiddenSlide, kHidden, Toggle },
    { CmdPrint2022Inverse, kReverse, Toggle },
    { CmdPrint2022PrintToFile, kToFile, Toggle },
    { CmdPrevPrintHorizontal, kOrder, IPrintOption::RowsFirst },
    { CmdPrevPrintVertical, kOrder, IPrintOption::ColumnsFirst },
    { CmdPrevLandscape, kOrientation, IPageSetup::Landscape },
    { CmdPrevPortrait, kOrientation, IPageSetup::Portrait },
    { CmdPrintContentFullSlide2022, kPage, IPrintOption::PrintSlides },
    { CmdPrintContentNotesPages2022, kPage, IPrintOption::PrintNotes },
    { CmdPrintContentOutline2022, kPage, IPrintOption::PrintOutline },
    { CmdPrevColorGray, kGrey, TakeValue },
    { CmdPrintCopies, kCopies, TakeValue },
    { CmdPrintCollate, kCollate, TakeValue },
    { CmdPrintRange, kRange, TakeValue },
    { CmdPrintRangeNamedSlide, kRange, TakeValue },
};

class KCommandPrint final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // The id must have a row in the table, because the iterator found is dereferenced as it is.
    static const PrintSetting &settingOf(uint32_t id)
    {
        return *std::find_if(std::begin(kSettings), std::end(kSettings), [&](const PrintSetting &s) { return s.id == id; });
    }
    HRESULT run(const CommandCall &call) override
    {
        const Options options;
        const PrintSetting &setting = settingOf(call.id);
        if (!options)
            return E_FAIL;
        // A toggle writes the opposite of what it has just read. A value that the call lacks
        // counts as 0, which for copies leads to the warning and to one copy.
        const int value = setting.deed == Toggle ? !setting.property.read(options)
            : setting.deed == TakeValue          ? call.number(StateValue, 0)
                                                 : setting.deed;
        const HRESULT result = setting.property.write(options, value);
        refreshPreviewPages(call);
        return result;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const Options options;
        const PrintSetting &setting = settingOf(call.id);
        const int now = options ? setting.property.read(options) : 0;
        const int what = options ? kWhat.read(options) : 0;
        const bool isOrder = &setting.property == &kOrder, isOrientation = &setting.property == &kOrientation;
        // The order of slides matters only where a handout has several rows and columns. By the
        // list of kinds below, 8 stands for four slides per page and 9 for nine.
        const bool hasRows = what == IPrintOption::PrintHandouts6 || what == 8 || what == 9;
        // The first two conditions must stay in front: valid options mean that there is an active
        // presentation, and the later conditions dereference it. Without hidden slides or custom
        // shows the buttons that deal with them are disabled.
        item.setEnabled(options && previewOf(call) && (!isOrder || hasRows)
            && (!isOrientation || what != IPrintOption::PrintSlides)
            && (call.id != CmdPrevFrameSlides || what != IPrintOption::PrintOutline)
            && (call.id != CmdPrevPrintHiddenSlide || hasHiddenSlides(KVApplication::getInstance()->activePresentation()->coreDocument()))
            && (call.id != CmdPrintRangeNamedSlide || !customShowNames(KVApplication::getInstance()->activePresentation()->coreDocument()).isEmpty()));
        if (call.id == CmdPrintCollate) {
            static const NamedText together { "Collated" }, apart { "UnCollated" };
            item.setText((now ? together : apart).characters());
        }
        item.setValue(now);
        // Buttons that toggle or take a value are checked for anything but 0, so the range button
        // is unchecked for all slides, position 0. A button with a fixed value is checked while
        // the property holds just that value.
        item.setChecked(setting.deed < 0 ? now != 0 : now == setting.deed);
    }
};

/// The kinds of pages in the order of the list that people choose from.
class KCommand_PrintWhat final : public CommandHandler {
    using CommandHandler::CommandHandler;
    struct Kind {
        int type;
        NamedText name;
    };
    // The place in this list is what the command receives and shows, while the number is what gets
    // stored. Place 4, for example, stands for type 8. Entries can move without harm to stored
    // options, but whoever sends an index must know the new order.
    static const std::vector<Kind> &kinds()
    {
        static const std::vector<Kind> all {
            { 1, "Slides" },
            { 10, "Handouts (1 slide per page)" },
            { 2, "Handouts (2 slides per page)" },
            { 3, "Handouts (3 slides per page)" },
            { 8, "Handouts (4 slides per page)" },
            { 4, "Handouts (6 slides per page)" },
            { 9, "Handouts (9 slides per page)" },
            { 5, "Notes Pages (1 slide per page)" },
            { 11, "Notes Pages (3 slides per page)" },
            { 6, "Outline View" },
        };
        return all;
    }
    HRESULT run(const CommandCall &call) override
    {
        const Options options;
        const int index = call.number(StateIndex, 0);
        // Place 0, a negative one and one past the end all lead to slides, so no index can reach
        // outside the list.
        const int type = index > 0 && index < int(kinds().size()) ? kinds()[size_t(index)].type : int(IPrintOption::PrintSlides);
        const HRESULT result = options ? kWhat.write(options, type) : E_FAIL;
        refreshPreviewPages(call);
        return result;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const Options options;
        const int type = options ? kWhat.read(options) : 0;
        // Without options the type is 0, which is not in the list, so the index becomes -1 and no
        // entry is selected.
        const auto now = std::find_if(kinds().begin(), kinds().end(), [&](const Kind &kind) { return kind.type == type; });
        item.setEnabled(previewOf(call));
        item.setIndex(now == kinds().end() ? -1 : int(now - kinds().begin()));
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        static KROStringsImpl names;
        int32_t count = 0;
        names.GetCount(&count);
        // The list is static and the loop starts at the number of names already in it, so opening
        // the list again adds nothing twice.
        for (size_t i = size_t(count); i < kinds().size(); ++i)
            names.addString(kinds()[i].name.text());
        item->setStringList(&names);
        return S_OK;
    }
};

/// Handouts by the place in their gallery: first those that run across the page, then those that run down.
class KCommand_PrintContent2022 final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const Options options;
        const int place = call.number(StateValue, -1);
        // The place is checked before printContent looks it up, and places in front of the
        // handouts are refused.
        if (!options || place < FirstHandout || place >= PrintContents)
            return E_FAIL;
        // One place in the gallery stands for both an order and a page type, so both are written
        // before the pages are refreshed. Only the result of the type is returned.
        kOrder.write(options, printContent(place).order);
        const HRESULT result = kWhat.write(options, printContent(place).type);
        refreshPreviewPages(call);
        return result;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const Options options;
        // The way back from type and order to a place. What is printed but is no handout falls
        // below FirstHandout and leaves the gallery without a choice.
        const int now = options ? outputTypeToContentIndex(kWhat.read(options), kOrder.read(options)) : -1;
        item.setEnabled(previewOf(call));
        item.setValue(now < FirstHandout ? NoValue : now);
        item.setChecked(now >= FirstHandout);
    }
};

/// "1-3, 7"; what can't be read stands for no slides, and people are told.
class KCommand_PrintRangeSpecifySlide final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // Text counts only while the range type is given slide numbers; under any other type it is
    // ignored and S_FALSE comes back.
    HRESULT run(const CommandCall &call) override
    {
        const Options options;
        if (!options || options.number(&IPrintOption::getRangeType) != IPrintOption::PrintSlideRange)
            return S_FALSE;
        KPrintRangeParser parser(KVApplication::getInstance()->activePresentation(), call.text());
        const bool valid = parser.parseAndApply(true);
        if (!valid) {
            // The ranges are cleared so that numbers from an earlier entry do not stay in force
            // after one that could not be read. Empty text takes this path as well, but without a
            // message and with success as its result.
            zbase::tv_stdptr<IPrintRanges> ranges;
            if (SUCCEEDED(options.record->getPrintRanges(ranges.put())))
                ranges->clear();
            if (!call.text().isEmpty())
                KVApplication::getInstance()->showMessageBox(
                    NamedText("Page Range Input is invalid.").text(), BoxWarning);
        }
        refreshPreviewPages(call);
        return valid || call.text().isEmpty() ? S_OK : E_INVALIDARG;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const Options options;
        const bool chosen = options && options.number(&IPrintOption::getRangeType) == IPrintOption::PrintSlideRange;
        item.setVisible(chosen);
        item.setEnabled(chosen && previewOf(call));
        item.setValue(chosen);
        // The text is built from the stored ranges and not from what was typed, so the field shows
        // what will be printed.
        if (options)
            item.setText(wstr(buildRangeText(options.record.get())));
    }
};

}

static KCommand_PrintPreview view({ "PrintPreview", "PrintPreviewClose", "PrevClose" });
static KCommand_ChangePage page({ "PreviewPage", "PrevNextPage", "Print2022JumpPageInfo" });
// The table stands above in the same file, so it is ready by the time this object is built from
// it.
static KCommandPrint setting(kSettings);
static KCommand_PrintWhat what({ "PrevPrintWhat" });
static KCommand_PrintContent2022 handout({ "PrintContentHandout2022" });
static KCommand_PrintRangeSpecifySlide numbers({ "PrintRangeSpecifySlide" });
