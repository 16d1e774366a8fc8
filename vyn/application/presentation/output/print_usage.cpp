/*
 * Posts what people do with printing to the operation log: the settings of a job, clicks in the
 * preview, how a job ended, and the tip that no printer was reached. The settings are gathered
 * from the options that the presentation hands out, those of its document, the print helper and
 * the device mode of the active printer. Small tables turn numbers into the log's words, and a
 * number without a word leaves its field out. The other events need no presentation and are posted
 * with what the caller passes.
 */
#include "vyn/application/presentation/output/print_usage.h"

#include "core/runtime/services.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"

#include <QCoreApplication>

namespace {

/// How the log calls a choice; null for one that it doesn't know.
struct Word {
    int value;
    const char *name;
};
constexpr Word kRanges[] = { { IPrintOption::PrintAll, "all" }, { IPrintOption::PrintCurrent, "currentppt" },
    { IPrintOption::PrintSelection, "selectppt" }, { IPrintOption::PrintNamedShow, "customplay" }, { IPrintOption::PrintSlideRange, "specifyppt" } };
// Types that kDown lists as well get another word there: 8 is handout_4_level here and
// handout_4_vertical when columns are filled first.
constexpr Word kAcross[] = { { IPrintOption::PrintSlides, "ppt" }, { IPrintOption::PrintNotes, "remark" }, { IPrintOption::PrintOutline, "outline" },
    { 10, "handout_1" }, { IPrintOption::PrintHandouts2, "handout_2" }, { IPrintOption::PrintHandouts3, "handout_3" }, { 8, "handout_4_level" },
    { IPrintOption::PrintHandouts6, "handout_6_level" }, { 9, "handout_9_level" } };
constexpr Word kDown[] = { { 8, "handout_4_vertical" }, { IPrintOption::PrintHandouts6, "handout_6_vertical" }, { 9, "handout_9_vertical" } };
// 2 and 3 share a word, so the log can't tell them apart.
constexpr Word kColors[] = { { 1, "color" }, { 2, "blackwhite" }, { 3, "blackwhite" } };
// Any other mode yields null, and sendPrintDlgInfo then looks at the manual setting.
constexpr Word kDuplex[] = { { KDeviceMode::Vertical, "doubleside_long" }, { KDeviceMode::Horizontal, "doubleside_short" } };

template <size_t Count> const char *wordFor(int value, const Word (&words)[Count])
{
    for (const Word &word : words) {
        if (word.value == value)
            return word.name;
    }
    return nullptr;
}

QString paperName(const KPrintHelper &printers, const QString &printer)
{
    // The index counts in the list of this printer, so the sizes below must be asked of the same
    // one. The text for custom paper is translated and so differs with the program's language.
    const int index = printers.FindPaperSize(printer, printers.GetPaperSize());
    return index < 0 ? QCoreApplication::translate("vyn_vynuil", "Custom paper") : KPrintHelper::paperText(printers.GetPaperSizes(printer).value(index));
}

}

void KPrintInfoCollectHelper::sendPrintDlgInfo(KVPresentation *presentation)
{
    zbase::tv_stdptr<vynoldapi::PrintOptions> own;
    zbase::tv_stdptr<IPrintOption> options;
    // Both sets of options are needed; without either nothing is logged.
    if (FAILED(presentation->get_PrintOptions(own.put())) || FAILED(presentation->coreDocument()->getPrintOptions(options.put())))
        return;
    const auto more = own.query<IKPrintOptionsInfo>();
    // The value starts at 0, so a getter that writes nothing counts as off.
    const auto read = [&](HRESULT (IPrintOption::*get)(int *)) {
        int value = 0;
        (options.get()->*get)(&value);
        return value;
    };
    const KPrintHelper printers(presentation);
    const QString printer = printers.GetActivePrinter();
    KDeviceMode mode;
    _zav_GetPrinterSet()->deviceMode(printer, &mode);

    const auto yes = [](bool on) { return QString::number(on); };
    ZDcInfoC::Fields record {
        { "custommode", "default" },
        { "copy", QString::number(options->getStoredValue(IPrintOption::Copies)) },
        { "printorder", options->getStoredValue(IPrintOption::Collate) ? "eachcopy" : "eachpage" },
        { "papertype", paperName(printers, printer) },
        { "paperdirection", mode.landscape ? "level" : "vertical" },
        { "reverse_print", yes(more->GetReversePrint()) },
        { "print_to_file", yes(more->GetPrintToFile()) },
        { "hideppt", yes(read(&IPrintOption::getPrintHidden)) },
        { "drawline", yes(read(&IPrintOption::getFrameSlides)) },
        { "marginadjust", yes(options->getStoredValue(IPrintOption::ResizeToPaper)) },
    };
    // Leaves the key out for a null word, so that the log holds no empty choices.
    const auto put = [&](const char *key, const char *word) {
        if (word)
            record.insert(QLatin1String(key), QLatin1String(word));
    };
    const char *twoSided = wordFor(printers.GetPrinterDuplex(printer), kDuplex);
    // The printer's own two-sided mode comes first. Only where it has no word does the manual
    // setting count, and with neither the job is singleside.
    put("printmode", twoSided ? twoSided : more->GetDuplex() ? "doubleside_manul" : "singleside");
    put("printrange", wordFor(read(&IPrintOption::getRangeType), kRanges));
    put("color", wordFor(read(&IPrintOption::getPrintColorType), kColors));
    const int what = read(&IPrintOption::getOutputType);
    // The same type can need either table: 9 becomes handout_9_vertical with ColumnsFirst and
    // handout_9_level otherwise.
    put("printcontent", options->getStoredValue(IPrintOption::HandoutOrder) == IPrintOption::ColumnsFirst ? wordFor(what, kDown) : wordFor(what, kAcross));
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("print_settings"), record);
}

void KPrintInfoCollectHelper::sendPrintInfoCollect(const char *control, const char *choice)
{
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("print_preview_click"), { { "name", control }, { "value", choice } });
}

void KPrintInfoCollectHelper::sendPrintEnd(bool isStopped, qint64 milliseconds)
{
    // A stopped job is logged like a click on a control, and its time is dropped.
    if (isStopped)
        sendPrintInfoCollect("stopprint");
    else
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("print_preview_startprint"), { { "duration", QString::number(milliseconds) } });
}

void KPrintInfoCollectHelper::sendPrintErrorTip()
{
    ZDcInfoC::instance()->postGeneralEvent(
        QStringLiteral("print_errortip_show"), { { "errortip", "no_printer" }, { "module", "vyn" }, { "functionality", "print_process" } });
}
