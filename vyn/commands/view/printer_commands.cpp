// The printer that the print preview prints on, its paper, and which slides go there.
#include "core/api/enums.h"
#include "core/base/parameters.h"
#include "core/layer/command_ids.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/application/presentation/output/print_usage.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/design/page_setup.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/view/preview_options.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/view/printing/print_slides.h"

namespace {

QString text(const char *source)
{
    return NamedText(source).text();
}

// Each call makes a new helper for the presentation that is active at that moment, so nothing can
// be kept in the helper itself from one call to the next.
KPrintHelper helper()
{
    return KPrintHelper(KVApplication::getInstance()->activePresentation());
}

/// Choices from a list that is made when somebody opens it.
class KCommandPrintPreviewBase : public CommandHandler {
    using CommandHandler::CommandHandler;

protected:
    // Called anew each time the list is opened, so it follows changes of printer or presentation.
    // The run methods get back a text or an index from this list, so the order and wording here
    // must agree with what they look up.
    virtual QStringList entries() = 0;

private:
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        // Without this the names of the last opening would stay and the new ones would be added
        // behind them.
        m_names.clear();
        for (const QString &name : entries())
            m_names.addString(name);
        item->setStringList(&m_names);
        return S_OK;
    }
    // A member and not a local, because the item is handed its address, which has to stay valid
    // after GetStrings returns.
    KROStringsImpl m_names;
};

class KCommand_PrinterName final : public KCommandPrintPreviewBase {
    using KCommandPrintPreviewBase::KCommandPrintPreviewBase;
    QStringList entries() override { return helper().GetPrinters(); }
    HRESULT run(const CommandCall &call) override
    {
        const PreviewOptions settings;
        if (!settings || !helper().GetPrinters().contains(call.text()))
            return S_FALSE;
        // Tray ids come from one printer's list and may mean nothing to the next, so the source
        // goes back to 0, the printer's own choice, before the printer changes.
        settings.record->setStoredValue(IPrintOption::PaperSource, 0);
        helper().SetActivePrinter(call.text());
        refreshPreviewPages(call);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(previewOf(call));
        if (previewOf(call))
            item.setText(wstr(helper().GetActivePrinter()));
    }
};

/// Slides get the size of a paper.
class KCommand_PaperSize final : public KCommandPrintPreviewBase {
    using KCommandPrintPreviewBase::KCommandPrintPreviewBase;
    QStringList entries() override
    {
        QStringList names;
        for (const QPageSize &size : helper().GetPaperSizes(helper().GetActivePrinter()))
            names.append(KPrintHelper::paperText(size));
        return names;
    }
    HRESULT run(const CommandCall &call) override
    {
        // The list is kept in a variable because the iterator found points into it and is used
        // again for the resize.
        const QList<QPageSize> sizes = helper().GetPaperSizes(helper().GetActivePrinter());
        // A size is recognised by the same text that the list was filled with. If two sizes read
        // alike, the first one is taken.
        const auto wanted = std::find_if(sizes.begin(), sizes.end(), [&](const QPageSize &size) { return KPrintHelper::paperText(size) == call.text(); });
        if (wanted == sizes.end())
            return S_FALSE;
        // Choosing a paper changes the document, not just the print options: the slides are
        // resized inside a change named "Page Setup".
        const HRESULT result = call.change("Page Setup", [&] {
            return resizeSlidesWithBox(KVApplication::getInstance()->activePresentation()->coreDocument(),
                KPrintHelper::paperTwips(*wanted), ScaleSlideMode::EnsureFit);
        });
        refreshPreviewPages(call);
        return result;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(previewOf(call));
        if (!previewOf(call))
            return;
        const QString printer = helper().GetActivePrinter();
        // The paper shown is not stored anywhere here but found again from the size of the slides.
        // When no paper of the printer fits, the index is negative and the text says that the
        // paper is custom.
        const int found = helper().FindPaperSize(printer, slideSize(KVApplication::getInstance()->activePresentation()->coreDocument()));
        item.setText(wstr(found < 0 ? text("Custom paper") : KPrintHelper::paperText(helper().GetPaperSizes(printer).value(found))));
    }
};

/// The first tray is the printer's own choice.
class KCommand_Print2022PaperSource final : public KCommandPrintPreviewBase {
    using KCommandPrintPreviewBase::KCommandPrintPreviewBase;
    static QVector<zpt::PaperSource> trays() { return zpt::paperSources(helper().GetActivePrinter()); }
    // The entry for the printer's own setting comes first, so tray n of the printer stands at
    // index n + 1 when trays count from 0.
    QStringList entries() override
    {
        QStringList names { text("Use printer setting") };
        for (const zpt::PaperSource &tray : trays())
            names.append(tray.label);
        return names;
    }
    HRESULT run(const CommandCall &call) override
    {
        const PreviewOptions settings;
        const int index = call.number(StateIndex, 0);
        const QVector<zpt::PaperSource> all = trays();
        // With two trays the indexes 0 to 2 are valid: 0 stores 0, 2 stores the id of all[1], and
        // 3 is refused. The tray's id is stored, not its place in the list.
        if (!settings || index > all.size())
            return S_FALSE;
        return settings.record->setStoredValue(IPrintOption::PaperSource, index < 1 ? 0 : all[index - 1].id);
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const PreviewOptions settings;
        const int source = settings && previewOf(call) ? settings.record->getStoredValue(IPrintOption::PaperSource) : 0;
        // For source 0 the trays are not asked for at all. If the stored id belongs to none of the
        // current printer's trays, the name stays empty.
        QString name = source ? QString() : text("Use printer setting");
        for (const zpt::PaperSource &tray : source ? trays() : QVector<zpt::PaperSource>())
            name = tray.id == source ? tray.label : name;
        item.setEnabled(settings && previewOf(call));
        item.setText(wstr(name));
    }
};

/// One side, both by hand, both turned on the long or on the short edge.
enum Sides { OneSide, ByHand, LongEdge, ShortEdge };

// The printer's own duplex setting goes first; only when it is simplex, or the printer cannot turn
// paper, does the flag for duplex by hand decide. Other printer values are returned unchanged as
// Sides, so LongEdge and ShortEdge must keep the numbers that the printer setting uses.
int getDuplexState()
{
    const QString printer = helper().GetActivePrinter();
    const int own = helper().CanDuplex(printer) ? helper().GetPrinterDuplex(printer) : int(KDeviceMode::Simplex);
    return own != KDeviceMode::Simplex ? own : helper().GetDuplex() ? int(ByHand) : int(OneSide);
}

class KCommand_PrintDuplex final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const PreviewOptions settings;
        const QString printer = helper().GetActivePrinter();
        // Print2022Duplex sends its choice as a value, the other two commands as an index. A call
        // without either means one side.
        int sides = call.number(call.id == CmdPrint2022Duplex ? StateValue : StateIndex, OneSide);
        if (!settings || printer.isEmpty() || sides < OneSide || sides > ShortEdge)
            return E_FAIL;
        // A printer that cannot turn the paper gets duplex by hand instead of an error: 2 or 3
        // becomes 1.
        if (sides > ByHand && !helper().CanDuplex(printer))
            sides = ByHand;
        // Both settings are written each time, so that at most one is on. If the flag were left
        // set, it would show up again as soon as the printer went back to simplex.
        helper().SetPrinterDuplex(printer, sides > ByHand ? sides : int(KDeviceMode::Simplex));
        helper().SetDuplex(sides == ByHand);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const PreviewOptions settings;
        const QString printer = settings && previewOf(call) ? helper().GetActivePrinter() : QString();
        item.setEnabled(!printer.isEmpty());
        if (printer.isEmpty())
            return;
        const int sides = getDuplexState();
        item.setIndex(sides);
        // The value means different things: for Print2022Duplex it is the state from 0 to 3, for
        // the others it is 1 or 0 for whether the printer can duplex.
        item.setValue(call.id == CmdPrint2022Duplex ? sides : int(helper().CanDuplex(printer)));
    }
};

/// In words what else is set for the job.
class KCommand_Print2022PrintMode final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // This command only shows text; it has nothing to carry out.
    HRESULT run(const CommandCall &) override { return NotHandled; }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const PreviewOptions settings;
        item.setEnabled(settings && previewOf(call));
        if (!settings || !previewOf(call))
            return;
        // The names are picked by getDuplexState, so they must stand in the order of Sides. State
        // 1 with printing to a file gives "Manual duplex; Print to file".
        const QStringList names { text("Print one sided"), text("Manual duplex"), text("Flip on long edge"), text("Flip on short edge") };
        QStringList parts { names.value(getDuplexState()) };
        if (settings.more->GetReversePrint())
            parts.append(text("Inverse output"));
        if (settings.more->GetPrintToFile())
            parts.append(text("Print to file"));
        item.setText(wstr(parts.join(QLatin1String("; "))));
    }
};

class KCommand_PrintAttribute final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KPrintInfoCollectHelper::sendPrintInfoCollect("attributes");
        const PreviewOptions options;
        const QString printer = helper().GetActivePrinter();
        KDeviceMode mode;
        // The order matters: the printer is asked for its mode only when there are options and a
        // dialog has been set to show it.
        if (!options || !askForPrinterProperties || FAILED(_zav_GetPrinterSet()->deviceMode(printer, &mode)))
            return E_FAIL;
        // The printer's defaults for copies and collation give way to those of the presentation,
        // so the dialog opens with what the preview shows.
        mode.copies = options.record->getStoredValue(IPrintOption::Copies);
        mode.collate = options.record->getStoredValue(IPrintOption::Collate) != 0;
        if (!askForPrinterProperties(printer, &mode, nullptr))
            return S_FALSE;
        // Reached only after people confirmed. Copies and collation are the two parts of the mode
        // that this method writes back to the print options.
        options.own->put_PrintCopies(mode.copies);
        options.own->put_Collate(oldapi::ZavTriState(mode.collate ? VARIANT_TRUE : VARIANT_FALSE));
        refreshPreviewPages(call);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(previewOf(call) && !helper().GetActivePrinter().isEmpty());
    }
};

// ---- Which slides ----

QStringList offeredShows()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    return presentation ? customShowNames(presentation->coreDocument()) : QStringList();
}

// The settings must have been found valid, since the record is used without a test.
QString chosenShow(const PreviewOptions &settings)
{
    const WCHAR *name = nullptr;
    settings.record->getCustomShowName(&name);
    return toQString(name);
}

class KCommand_PrintRangeNamedSlideShows final : public KCommandPrintPreviewBase {
    using KCommandPrintPreviewBase::KCommandPrintPreviewBase;
    QStringList entries() override { return offeredShows(); }
    HRESULT run(const CommandCall &call) override
    {
        const PreviewOptions settings;
        const QStringList shows = offeredShows();
        if (!settings || shows.isEmpty())
            return S_FALSE;
        const int index = call.number(StateIndex, 0);
        // An index outside the list falls back to the first show. That needs a list with entries,
        // which the test above ensures.
        const HRESULT result = settings.record->setCustomShowName(wstr(shows.value(index, shows.first())));
        refreshPreviewPages(call);
        return result;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const PreviewOptions settings;
        const bool isChosen = settings && settings.number(&IPrintOption::getRangeType) == IPrintOption::PrintNamedShow;
        // The list appears only while the range is a custom show, and the name is read only then.
        item.setVisible(isChosen);
        item.setEnabled(isChosen && previewOf(call));
        item.setValue(isChosen);
        if (isChosen)
            item.setText(wstr(chosenShow(settings)));
    }
};

/// "Specify Slide 2-4; Do Not Print Hidden Slides"
class KCommand_PrintRangeAndOtherSettings final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override { return S_OK; }
    // Range types without a case of their own read as "All". Custom shows and slide numbers also
    // say which ones are meant.
    static QString rangeOf(const PreviewOptions &settings)
    {
        switch (settings.number(&IPrintOption::getRangeType)) {
        case IPrintOption::PrintCurrent: return text("Current Slide");
        case IPrintOption::PrintSelection: return text("Select Slide");
        case IPrintOption::PrintNamedShow: return text("Custom Slide") + QLatin1String(": ") + chosenShow(settings);
        case IPrintOption::PrintSlideRange:
            return text("Specify Slide") + QLatin1Char(' ') + buildRangeText(settings.record.get());
        default: return text("All");
        }
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const PreviewOptions settings;
        item.setEnabled(settings && previewOf(call));
        if (!settings)
            return;
        QString summary = rangeOf(settings);
        // The addition appears only when it makes a difference: hidden slides are not to be
        // printed and the presentation has some.
        if (!settings.number(&IPrintOption::getPrintHidden) && hasHiddenSlides(KVApplication::getInstance()->activePresentation()->coreDocument()))
            summary += QLatin1String("; ") + text("Do Not Print Hidden Slides");
        item.setText(wstr(summary));
    }
};

}

static KCommand_PrinterName name({ "PrinterName" });
static KCommand_PaperSize paper({ "PaperSize" });
static KCommand_Print2022PaperSource source({ "Print2022PaperSource" });
// Three commands share one handler and one state; they differ only in how they pass and show the
// choice.
static KCommand_PrintDuplex sides({ "PrintDuplex", "Print2022Duplex", "Print2022DuplexMode" });
static KCommand_Print2022PrintMode mode({ "Print2022PrintMode" });
static KCommand_PrintAttribute own({ "PrintAttribute" });
static KCommand_PrintRangeNamedSlideShows shows({ "PrintRangeNamedSlideShows" });
static KCommand_PrintRangeAndOtherSettings summary({ "PrintRangeAndOtherSettings" });
