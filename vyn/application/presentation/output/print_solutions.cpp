/*
 * Keeps print settings as named JSON files, puts them back, and tells which of them a printer
 * can't follow. One table, params(), holds for each setting how it is read, applied and worded;
 * saving, loading, resetting and comparing all walk through it. The functions in the table get a
 * Place, which gathers the interfaces and the printer they work on. A saved file holds raw values
 * under their keys and, under the metadata key, the words people saw for them, so that even an
 * unknown setting can be named in a report.
 */
#include "vyn/application/presentation/output/print_solutions.h"

#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/print_content.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"

#include <QCoreApplication>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QUuid>

using zbase::tv_stdptr;

namespace {

const QString MetaData = QStringLiteral("__metadata__"), SetName = QStringLiteral("name");

QString text(const char *source)
{
    return QCoreApplication::translate("KxPageSetupManager", source);
}

/// All that the settings stand in.
struct Place {
    // An empty printer name means the active printer. Another name lets the same settings be read
    // as they would stand on that printer.
    Place(KVPresentation *of, const KPrintHelper &with, const QString &printerName = {})
        : presentation(of)
        , helper(with)
        , printer(printerName.isEmpty() ? with.GetActivePrinter() : printerName)
    {
        of->get_PrintOptions(options.put());
        forScripts(of)->get_PageSetup(setup.put());
        of->coreDocument()->getPrintOptions(record.put());
        // Queried from the options, so it has to follow the call that fetches them.
        more = options.query<IKPrintOptionsInfo>();
    }
    // The result code is dropped: a getter that writes nothing leaves 0.
    int number(HRESULT (IPrintOption::*get)(int *)) const
    {
        int value = 0;
        (record.get()->*get)(&value);
        return value;
    }

    KVPresentation *presentation;
    // Mutable because the table's functions get a const Place, yet paper and duplex are set
    // through the helper.
    mutable KPrintHelper helper;
    const QString printer;
    tv_stdptr<vynoldapi::PrintOptions> options;
    tv_stdptr<vynoldapi::PageSetup> setup;
    tv_stdptr<IPrintOption> record;
    tv_stdptr<IKPrintOptionsInfo> more;
};

// One row of the table. The functions are plain pointers, so they capture nothing and find all
// they need in the Place. A null standard means that resetting leaves the setting alone; without
// words the value itself is shown.
struct KxUserConfigParam {
    const char *key, *name;
    QJsonValue standard;
    QJsonValue (*read)(const Place &);
    /// False when the value can't be had here.
    bool (*apply)(const Place &, const QJsonValue &);
    QStringList words; ///< of the values from `first`
    int first = 0;
};

// True becomes -1, not 1, as the tri-state of the scripting interface has it.
oldapi::ZavTriState triState(const QJsonValue &value)
{
    return oldapi::ZavTriState(-int(value.toBool()));
}

// Sides are kept as strings, other numbers as numbers. A missing value or one of another type
// gives -1, which falls below every range checked here; a string that is no number gives 0.
int numberOf(const QJsonValue &value)
{
    return value.isString() ? value.toString().toInt() : value.toInt(-1);
}

bool within(const QJsonValue &value, int least, int most)
{
    return numberOf(value) >= least && numberOf(value) <= most;
}

// ---- Settings that are more than a value ----

constexpr int ManualDuplex = 1; // beside KDeviceMode::Vertical and Horizontal
// The first entry only fills place 0, so that a range type is its own index. Searches have to
// start behind it.
constexpr const char *kRanges[] = { nullptr, "all", "selectppt", "currentppt", "specifyppt", "customplay" }; // by RangeType

// Paper is kept by its text, not by its measures. A size that the printer doesn't list becomes the
// fixed words "Custom paper".
QJsonValue readPaper(const Place &place)
{
    const int found = place.helper.FindPaperSize(place.printer, place.helper.GetPaperSize());
    return found < 0 ? QStringLiteral("Custom paper") : KPrintHelper::paperText(place.helper.GetPaperSizes(place.printer)[found]);
}

// Takes the first paper of this printer whose text is the same, and changes nothing when there is
// none.
bool applyPaper(const Place &place, const QJsonValue &value)
{
    for (const QPageSize &size : place.helper.GetPaperSizes(place.printer)) {
        if (KPrintHelper::paperText(size) != value.toString())
            continue;
        place.helper.SetPaperSize(KPrintHelper::paperTwips(size));
        return true;
    }
    return false;
}

// The printer's own duplex wins over the manual flag. The number goes out as a string, as in the
// standard "0", because comparing JSON values also compares their types.
QJsonValue readSides(const Place &place)
{
    const int sides = place.helper.GetPrinterDuplex(place.printer);
    return QString::number(sides != KDeviceMode::Simplex ? sides : place.more->GetDuplex() ? ManualDuplex : 0);
}

bool applySides(const Place &place, const QJsonValue &value)
{
    const int sides = numberOf(value);
    // Checked before anything is written: a duplex mode of the printer is refused where it can't
    // print on both sides, while 0 and 1 work with any printer.
    if (!within(value, 0, KDeviceMode::Horizontal) || (sides > ManualDuplex && !place.helper.CanDuplex(place.printer)))
        return false;
    // Both places are written each time, so that manual duplex and the printer's own are not on
    // together. For 1 the flag is set and the printer goes to Simplex.
    place.more->SetDuplex(sides == ManualDuplex);
    place.helper.SetPrinterDuplex(place.printer, sides > ManualDuplex ? sides : int(KDeviceMode::Simplex));
    return true;
}

QJsonValue readRange(const Place &place)
{
    // Scripts may have written anything there: that means all slides.
    const int stored = place.number(&IPrintOption::getRangeType);
    const int range = stored > 0 && stored < int(std::size(kRanges)) ? stored : 1;
    return QJsonObject { { QStringLiteral("pageType"), QLatin1String(kRanges[range]) },
        { QStringLiteral("rangeText"), range == IPrintOption::PrintSlideRange ? buildRangeText(place.record.get()) : QString() } };
}

// An unknown kind, or a value that is no object, is refused. For typed slides the numbers are
// applied first, so a bad text leaves the range type as it was.
bool applyRange(const Place &place, const QJsonValue &value)
{
    const QString kind = value[QStringLiteral("pageType")].toString();
    const auto found = std::find_if(std::begin(kRanges) + 1, std::end(kRanges), [&](const char *each) { return kind == QLatin1String(each); });
    if (found == std::end(kRanges))
        return false;
    const int range = int(found - std::begin(kRanges));
    // Other presentations have other slides.
    if (range == IPrintOption::PrintSlideRange && !KPrintRangeParser(place.presentation, value[QStringLiteral("rangeText")].toString()).parseAndApply(true))
        return false;
    return SUCCEEDED(place.record->setRangeType(range));
}

// Which orientation counts depends on the output type, so that has to be applied before this one.
QJsonValue readOrientation(const Place &place)
{
    int32_t orientation = IPageSetup::Portrait;
    if (place.number(&IPrintOption::getOutputType) == IPrintOption::PrintSlides)
        place.setup->get_SlideOrientation(&orientation);
    else
        place.setup->get_NotesOrientation(&orientation);
    return orientation;
}

/// Turning lays out every notes page anew: only where they are printed, and lie otherwise. Slides keep their size.
bool applyOrientation(const Place &place, const QJsonValue &value)
{
    if (!within(value, 1, 2))
        return false;
    // For slides this is true without a change. For other output, a page that already lies as
    // wanted isn't laid out again.
    return place.number(&IPrintOption::getOutputType) == IPrintOption::PrintSlides
        || readOrientation(place).toInt() == numberOf(value) || SUCCEEDED(place.setup->put_NotesOrientation(numberOf(value)));
}

// ---- All settings ----

template <HRESULT (IPrintOption::*get)(int *)> QJsonValue readFlag(const Place &place)
{
    // A getter that writes nothing reads as false, since number() starts from 0.
    return place.number(get) != 0;
}

// Only true and false are taken: a number or a string counts as refused and leaves the option
// alone.
template <HRESULT (vynoldapi::PrintOptions::*put)(oldapi::ZavTriState)> bool applyFlag(const Place &place, const QJsonValue &value)
{
    return value.isBool() && SUCCEEDED((place.options.get()->*put)(triState(value)));
}

/// In the order in which they are applied: the paper comes to lie as the orientation says.
const std::vector<KxUserConfigParam> &params()
{
    using Options = vynoldapi::PrintOptions;
    // No comes first because a bool is used as the index. The words in the table are translated
    // once, on the first call; the names of the settings are translated at each use.
    const QStringList yesNo { text("no"), text("yes") };
    static const std::vector<KxUserConfigParam> all {
        { "printNum", "Print Copies", 1, [](const Place &p) { return QJsonValue(p.record->getStoredValue(IPrintOption::Copies)); },
            [](const Place &p, const QJsonValue &value) { return within(value, 1, 32767) && SUCCEEDED(p.options->put_PrintCopies(numberOf(value))); }, {} },
        { "colorType", "Print Color", 1, [](const Place &p) { return QJsonValue(p.number(&IPrintOption::getPrintColorType)); },
            [](const Place &p, const QJsonValue &value) { return within(value, 1, 3) && SUCCEEDED(p.options->put_PrintColorType(numberOf(value))); },
            { text("Color"), text("Grayscale"), text("Pure Black and White") }, 1 },
        { "hiddenPages", "Print Hidden Slides", false, readFlag<&IPrintOption::getPrintHidden>, applyFlag<&Options::put_PrintHiddenSlides>, yesNo },
        { "frameSlides", "Frame Slides", false, readFlag<&IPrintOption::getFrameSlides>, applyFlag<&Options::put_FrameSlides>, yesNo },
        { "outputType", "Print Content", 0,
            [](const Place &p) {
                const int order = p.record->getStoredValue(IPrintOption::HandoutOrder), type = p.number(&IPrintOption::getOutputType);
                const int content = outputTypeToContentIndex(type, order);
                // A stored order may have no content for this type; the type is then looked up
                // again with RowsFirst.
                return QJsonValue(content < 0 ? outputTypeToContentIndex(type, IPrintOption::RowsFirst) : content);
            },
            [](const Place &p, const QJsonValue &value) {
                // The saved number is a place in the list of contents, so it is checked before it
                // is used as an index.
                if (!within(value, 0, PrintContents - 1))
                    return false;
                const PrintContent &content = printContent(numberOf(value));
                // With three slides or fewer on a sheet the stored order stays as it is.
                if (content.slides > 3)
                    p.options->put_HandoutOrder(content.order);
                return SUCCEEDED(p.options->put_OutputType(content.type));
            },
            [] {
                // The names stand in the order of the content indexes, so that the saved number
                // finds its word directly.
                QStringList names;
                for (int i = 0; i < PrintContents; ++i)
                    names += printContent(i).name.text();
                return names;
            }() },
        { "currentCollate", "Print Order", 1, [](const Place &p) { return QJsonValue(int(p.record->getStoredValue(IPrintOption::Collate) != 0)); },
            [](const Place &p, const QJsonValue &value) {
                // Reading gives 0 or 1, but a bool is accepted too. Any other value turns
                // collating off instead of being refused.
                const bool on = value.isBool() ? value.toBool() : numberOf(value) == 1;
                return SUCCEEDED(p.options->put_Collate(triState(on)));
            },
            { text("Uncollated"), text("Collated") } },
        { "flipPrint", "Inverse output", false, [](const Place &p) { return QJsonValue(p.more->GetReversePrint()); },
            [](const Place &p, const QJsonValue &value) { return p.more->SetReversePrint(value.toBool()), value.isBool(); }, yesNo },
        { "currentDuplex", "Print Mode", QStringLiteral("0"), readSides, applySides,
            { text("Print one sided"), text("Manual duplex"), text("Flip on long edge"), text("Flip on short edge") } },
        { "fitToPage", "Resize To Paper", false, readFlag<&IPrintOption::getFitToPage>, applyFlag<&Options::put_FitToPage>, yesNo },
        { "printRangeType", "Print Range", QJsonObject { { QStringLiteral("pageType"), QStringLiteral("all") } }, readRange, applyRange, {} },
        { "printToPdf", "PrintToPdf", false, [](const Place &p) { return QJsonValue(p.more->GetPrintToFile()); },
            [](const Place &p, const QJsonValue &value) { return p.more->SetPrintToFile(value.toBool()), true; }, yesNo },
        { "orientation", "Orientation", QJsonValue(), readOrientation, applyOrientation,
            { text("Landscape"), text("Portrait") }, 1 },
        { "paperType", "Paper Info", QJsonValue(), readPaper, applyPaper, {} },
    };
    return all;
}

// The first value is subtracted to get the index: color type 2 with a first of 1 gives place 1,
// "Grayscale". A value outside the words is shown as it is, and a range by its kind.
QString wordOf(const KxUserConfigParam &param, const QJsonValue &value)
{
    if (value.isObject())
        return value[QStringLiteral("pageType")].toString();
    const int place = value.isBool() ? int(value.toBool()) : numberOf(value) - param.first;
    return param.words.isEmpty() ? value.toVariant().toString() : param.words.value(place, value.toVariant().toString());
}

QString folder()
{
    const KVApplication *application = KVApplication::getInstance();
    IKSettings *settings = application ? application->settings() : nullptr;
    QString path = settings ? settings->text(Setting::VynSetupPath) : QString();
    // Without a configured path the user's data directory is taken and written back to the
    // settings, so that later calls find the same place. It works without an application too; then
    // nothing is remembered.
    if (path.isEmpty()) {
        WCHAR data[4096];
        _zav_GetUserDirInfo(UserDirData, 0, data, int(std::size(data)));
        path = QDir(toQString(data)).filePath(QStringLiteral("qiv/setup"));
        if (settings)
            settings->setText(Setting::VynSetupPath, path);
    }
    // The last part is a directory in spite of its name: callers list it and create it.
    return QDir(path).filePath(QStringLiteral("local/qiv_userconfig_file"));
}

// A file that is missing, broken or no JSON object gives an empty object, which callers take as no
// settings at all.
QJsonObject readSetupFile(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
}

}

KxPageSetupManager::KxPageSetupManager(KVPresentation *presentation)
    : m_presentation(presentation)
    , m_helper(presentation)
{
}

QVector<KxPageSetupManager::Solution> KxPageSetupManager::solutions()
{
    QVector<Solution> found;
    for (const QFileInfo &file : QDir(folder()).entryInfoList({ QStringLiteral("V01_*.json") }, QDir::Files)) {
        // The name is the second item of its pair in the metadata, behind the label. A missing
        // step in this chain ends in an empty string, and such a file isn't listed.
        const QString name = QJsonValue(readSetupFile(file.filePath()))[MetaData][SetName][1].toString();
        if (!name.isEmpty())
            found.append({ file.filePath(), name });
    }
    std::sort(found.begin(), found.end(), [](const Solution &a, const Solution &b) { return a.name.localeAwareCompare(b.name) < 0; });
    return found;
}

// Each setting goes in twice: color type 2 is stored as the number and, in the metadata, as the
// pair "Print Color" and "Grayscale" in the user's language. The name of the solution isn't part
// of it; save() adds that.
QJsonObject KxPageSetupManager::toJson() const
{
    const Place place(m_presentation, m_helper);
    QJsonObject settings, words;
    for (const KxUserConfigParam &param : params()) {
        const QJsonValue value = param.read(place);
        settings.insert(QLatin1String(param.key), value);
        words.insert(QLatin1String(param.key), QJsonArray { text(param.name), wordOf(param, value) });
    }
    settings.insert(MetaData, words);
    return settings;
}

HRESULT KxPageSetupManager::save(const QString &name) const
{
    QString path = QDir(folder()).filePath(QStringLiteral("V01_%1.json").arg(QUuid::createUuid().toString(QUuid::Id128)));
    // A solution of the same name is overwritten in its own file; otherwise the new file name made
    // above stays. If several carry the name, the last in the list is taken.
    for (const Solution &solution : solutions())
        path = solution.name == name ? solution.path : path;
    QJsonObject settings = toJson(), words = settings[MetaData].toObject();
    words.insert(SetName, QJsonArray { text("Print Solution"), name });
    settings.insert(MetaData, words);
    // The directory may not exist before the first save.
    QDir().mkpath(folder());
    return writeWholeFile(path, QJsonDocument(settings).toJson());
}

// Settings go in table order, not in the order of the file, because some depend on earlier ones,
// such as orientation on the output type. Keys that are absent leave their settings as they are.
void KxPageSetupManager::apply(const QJsonObject &settings, QVector<KxUserConfigFailItem> *failed)
{
    const Place place(m_presentation, m_helper);
    const QJsonValue words = settings[MetaData];
    for (const KxUserConfigParam &param : params()) {
        const QString key = QLatin1String(param.key);
        // The order of the tests matters: the setting is applied in the middle one. Without a list
        // for failures a refused setting ends here and gets no standard value either.
        if (!settings.contains(key) || param.apply(place, settings[key]) || !failed)
            continue;
        if (!param.standard.isNull())
            param.apply(place, param.standard);
        // Built after the standard value was tried, so that the last text tells what is really in
        // force now. The wanted value is worded as the file has it, or by the table if the file
        // has no words.
        failed->append({ key, text(param.name), words[key][1].toString(wordOf(param, settings[key])), text("Printer does not hold"), wordOf(param, param.read(place)) });
    }
}

// Fails only when the file yields no settings. Refused ones still give S_OK, so the caller has to
// look into the list.
HRESULT KxPageSetupManager::loadFromFile(const QString &path, QVector<KxUserConfigFailItem> *failed)
{
    const QJsonObject settings = readSetupFile(path);
    if (settings.isEmpty())
        return E_FAIL;
    apply(settings, failed);
    for (const QString &key : settings.keys()) {
        const bool isKnown = key == MetaData || std::any_of(params().begin(), params().end(), [&](const KxUserConfigParam &param) { return key == QLatin1String(param.key); });
        const QJsonValue words = QJsonValue(settings)[MetaData][key];
        // Keys outside the table can't be applied, so they are reported with the name and words
        // from the file itself, or with the bare key and value.
        if (!isKnown && failed)
            failed->append({ key, words[0].toString(key), words[1].toString(settings[key].toVariant().toString()), text("The device has no corresponding parameters"), text("default") });
    }
    return S_OK;
}

void KxPageSetupManager::resetToDefaults()
{
    QJsonObject standard;
    for (const KxUserConfigParam &param : params()) {
        // Orientation and paper have no standard and stay as they are.
        if (!param.standard.isNull())
            standard.insert(QLatin1String(param.key), param.standard);
    }
    apply(standard, nullptr);
}

bool KxPageSetupManager::matches(const QString &path) const
{
    return matches(readSetupFile(path), m_helper.GetActivePrinter());
}

// Every setting in the table must be equal, in type as well as value. A key absent from the file
// therefore means no match, while additional keys are ignored.
bool KxPageSetupManager::matches(const QJsonObject &kept, const QString &printer) const
{
    const Place place(m_presentation, m_helper, printer);
    return std::all_of(params().begin(), params().end(), [&](const KxUserConfigParam &param) { return param.read(place) == kept[QLatin1String(param.key)]; });
}

// Tells what the active printer can't do of a solution that was in force on the printer used
// before. If the settings don't match the file on that earlier printer, the solution wasn't in use
// and the list stays empty. Nothing is applied.
QVector<KxUserConfigFailItem> KxPageSetupManager::checkPrinterSupport(const QString &path, const QString &before) const
{
    const QJsonObject kept = readSetupFile(path);
    const Place now(m_presentation, m_helper);
    QVector<KxUserConfigFailItem> failed;
    if (kept.isEmpty() || !matches(kept, before))
        return failed;
    for (const KxUserConfigParam &param : params()) {
        const QJsonValue wanted = kept[QLatin1String(param.key)];
        // Rows are recognised by their apply function. Another setting that depends on the printer
        // needs its own test here.
        const bool isPaper = param.apply == applyPaper, isSides = param.apply == applySides;
        // Paper is missing when the present size reads differently on the new printer, for
        // instance as "Custom paper". Sides are missing for values above 1 without duplex; manual
        // duplex needs nothing from the printer.
        const bool isMissing = isPaper ? readPaper(now) != wanted : isSides && numberOf(wanted) > ManualDuplex && !now.helper.CanDuplex(now.printer);
        if (isMissing)
            failed.append({ QLatin1String(param.key), text(param.name), wordOf(param, wanted), text("Printer does not hold"), wordOf(param, param.read(now)) });
    }
    return failed;
}
