/*
 * Keeps one table of file kinds and answers from it what can be opened, saved, converted or asked
 * for by scripts. The table is built on first use: fixed entries, then further picture formats
 * that can be written, then spare room for types that modules add while the program runs. Lookups
 * go through find, which takes the first match, so the order of entries decides wherever two share
 * an ending. Being listed doesn't mean being usable: openedTypes and canSaveFormat ask at each
 * call whether the module or outside program is there.
 */
#include "vyn/io/filters/file_types.h"

#include "core/base/module_loader.h"
#include "core/markup/filter_service.h"
#include "core/paint/picture_formats.h"
#include "core/runtime/product.h"
#include "vyn/io/clipboard/browser_data.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/io/filters/outside_program.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QMimeData>
#include <QRegularExpression>
#include <QUrl>

#include <list>

// Modules are compared with these by content. kConverter marks types for which an outside program
// is looked up instead of a module, and kWebPages those that count as exports although they can be
// opened.
static constexpr char kConverter[] = "converter", kWebPages[] = "vynhtmlrw", kOutlines[] = "outlines";

constexpr int kNoScriptNumber = -1;

static std::vector<FileType> builtinTypes()
{
    constexpr uint32_t Both = FilterOpen | FilterSave;
    // Order matters twice: lists for dialogs keep it, and a path gets the first entry that fits.
    // "notes.txt" is therefore FormatText, although FormatOutline names .txt too. The nullptr
    // before "pptwriter" only fills the place of otherExtension, so that these types are read by
    // one module and written by another.
    return {
        { FormatPptx, ".pptx", 0xFFF00001, "pptxrw", Both, 24, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Presentation") },
        { FormatPptm, ".pptm", 0xFFF00002, "pptxrw", Both, 25,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Macro Enabled Presentation") },
        { FormatPotx, ".potx", 0xFFF00003, "pptxrw", Both, 26, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Presentation Template") },
        { FormatPotm, ".potm", 0xFFF00004, "pptxrw", Both, 27,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Macro Enabled Presentation Template") },
        { FormatPpsx, ".ppsx", 0xFFF00005, "pptxrw", Both, 28, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Show") },
        { FormatPpsm, ".ppsm", 0xFFF00006, "pptxrw", Both, 29,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Macro Enabled Show") },
        { FormatXml, ".xml", 0xFFF00010, "pptxrw", Both, 34, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint XML Presentation") },
        { FormatThmx, ".thmx", 0xFFF00007, "pptxrw", FilterOpen, kNoScriptNumber,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Design Theme") },
        { FormatSldx, ".sldx", 0xFFF00008, "pptxrw", Both, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Slide") },
        { FormatSldm, ".sldm", 0xFFF00009, "pptxrw", Both, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint Macro Enabled Slide") },
        { FormatPpt, ".ppt", 0x20200001, "pptreader", Both, 1, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint 97-2003 Presentation"),
            FileWay::Module, nullptr, "pptwriter" },
        { FormatPot, ".pot", 0x20200002, "pptreader", Both, 5, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint 97-2003 Presentation Templates"),
            FileWay::Module, nullptr, "pptwriter" },
        { FormatPps, ".pps", 0x20200007, "pptreader", Both, 7, QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft PowerPoint 97-2003 Show"),
            FileWay::Module, nullptr, "pptwriter" },
        { FormatPpa, ".ppa", 0x20200009, "pptreader", FilterOpen, kNoScriptNumber,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Microsoft Powerpoint 97-2003 AddIns") },
        { FormatVyd, ".vyd", 0x20200003, "pptreader", Both, 40, QT_TRANSLATE_NOOP("vyn_vyncore", "Qiv Presentation Files"),
            FileWay::Module, nullptr, "pptwriter" },
        { FormatVyt, ".vyt", 0x20200004, "pptreader", Both, 41, QT_TRANSLATE_NOOP("vyn_vyncore", "Qiv Presentation Templates"),
            FileWay::Module, nullptr, "pptwriter" },
        { FormatVydj, ".vydj", 0x20200010, "pptreader", Both, 101, QT_TRANSLATE_NOOP("vyn_vyncore", "Encrypted Presentation"),
            FileWay::Module, nullptr, "pptwriter" },
        { FormatOdp, ".odp", 0xFFF0000F, kConverter, Both, 35,
            QT_TRANSLATE_NOOP("vyn_vyncore", "OpenDocument Presentation") },
        { FormatOtp, ".otp", 0xFFF00014, kConverter, Both, kNoScriptNumber,
            QT_TRANSLATE_NOOP("vyn_vyncore", "OpenDocument Template") },
        { FormatUop, ".uop", 0xFFF00011, kConverter, FilterOpen, 43, // the suites write only the first version
            QT_TRANSLATE_NOOP("vyn_vyncore", "Chinese Office Document Format 2.0") },
        { FormatUof, ".uof", 0x2020000E, kConverter, Both, 42,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Chinese Office Document Format") },
        { FormatMht, ".mht", 0xFFF0000C, kWebPages, Both, kNoScriptNumber,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Single Web Page Files"), FileWay::Module, ".mhtml" },
        { FormatHtml, ".htm", 0xFFF0000D, kWebPages, Both, 12,
            QT_TRANSLATE_NOOP("vyn_vyncore", "Web Page Files"), FileWay::Module, ".html" },
        { FormatCustom, ".spptx", 0xFFF0000E, "pptxrw", Both, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Public Custom Document Format") },
        { FormatPdf, ".pdf", 0, "", FilterSave, 32, QT_TRANSLATE_NOOP("vyn_vyncore", "PDF Format"), FileWay::Pages },
        { FormatOfd, ".ofd", 0, "", FilterSave, 102, QT_TRANSLATE_NOOP("vyn_vyncore", "OFD Format"), FileWay::Pages },
        { FormatMp4, ".mp4", 0, "", FilterSave, 39, QT_TRANSLATE_NOOP("vyn_vyncore", "MPEG-4 Video"), FileWay::Film },
        { FormatWebm, ".webm", 0, "", FilterSave, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Open Web Media Video"),
            FileWay::Film },
        { FormatWmv, ".wmv", 0, "", FilterSave, 37, QT_TRANSLATE_NOOP("vyn_vyncore", "Windows Media Video"), FileWay::Film },
        { FormatAvi, ".avi", 0, "", FilterSave, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Audio Video Interleave"), FileWay::Film },
        { FormatTs, ".ts", 0, "", FilterSave, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "MPEG-2 Video"), FileWay::Film },
        { FormatPng, ".png", 0, "", FilterSave, 18, QT_TRANSLATE_NOOP("vyn_vyncore", "PNG Portable Network Graphics Format"), FileWay::Pictures },
        { FormatJpg, ".jpg", 0, "", FilterSave, 17, QT_TRANSLATE_NOOP("vyn_vyncore", "JPEG File Interchange Format"), FileWay::Pictures,
            ".jpeg" },
        { FormatGif, ".gif", 0, "", FilterSave, 16, QT_TRANSLATE_NOOP("vyn_vyncore", "Graphics Interchange Format"), FileWay::Pictures },
        { FormatTif, ".tif", 0, "", FilterSave, 21, QT_TRANSLATE_NOOP("vyn_vyncore", "TIFF Tag Image File Format"), FileWay::Pictures,
            ".tiff" },
        { FormatBmp, ".bmp", 0, "", FilterSave, 19, QT_TRANSLATE_NOOP("vyn_vyncore", "Device Independent Bitmap"), FileWay::Pictures },
        { FormatEmf, ".emf", 0, "", FilterSave, 23, QT_TRANSLATE_NOOP("vyn_vyncore", "Windows Enhanced Metafile"),
            FileWay::Pictures },
        { FormatWmf, ".wmf", 0, "", FilterSave, 15, QT_TRANSLATE_NOOP("vyn_vyncore", "Windows Metafile"),
            FileWay::Pictures },
        { FormatSvg, ".svg", 0, "", FilterSave, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Scalable Vector Graphics"), FileWay::Pictures },
        { FormatDocx, ".docx", 0, "", FilterSave, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Text Document with Slides"),
            FileWay::Document },
        { FormatText, ".txt", 0, "", FilterSave, 103, QT_TRANSLATE_NOOP("vyn_vyncore", "Text content"), FileWay::Text },
        // Behind those that are saved under the same names.
        { FormatOutline, ".rtf", 0xFFF00020, kOutlines, FilterOpen, kNoScriptNumber, QT_TRANSLATE_NOOP("vyn_vyncore", "Outline Documents"),
            FileWay::Module, ".txt .docx .docm .doc .odt" },
    };
}

// Spare places for addFileType; when they are used up it refuses.
constexpr size_t kMostAdded = 100;

/// Types hold plain characters.
static const char *keep(const QByteArray &text)
{
    // Nothing is ever taken out, so the returned pointers stay good while the program runs, even
    // when the caller's text was a temporary.
    static std::list<QByteArray> texts;
    return texts.emplace_back(text).constData();
}

/// Slides are saved in whatever pictures are.
static void addPictureTypes(std::vector<FileType> &types)
{
    // Counts up only for formats that are really added, so the first gets 901. Their numbers
    // depend on the order of pictureFormats(), unlike the fixed ones. Numbers from 1001 on belong
    // to addFileType.
    int last = FormatPictures;
    for (const zpt::PictureFormat &format : zpt::pictureFormats()) {
        const QByteArray extension = '.' + format.suffix();
        // One side is a QByteArray, so this compares characters and not pointers. A format that
        // the table already has keeps its entry and number: .png stays FormatPng.
        const bool isThere = std::any_of(types.begin(), types.end(), [&](const FileType &type) { return type.extension == extension; });
        if (!isThere && format.can(zpt::PictureFormat::Written))
            types.push_back({ VySaveFormat(++last), keep(extension), 0, "", FilterSave, kNoScriptNumber, keep(QByteArray(format.name).toUpper()), FileWay::Pictures });
    }
}

/// Others keep pointers to types, so the list never moves.
static std::vector<FileType> &allTypes()
{
    // Runs once, on the first call from anywhere, and later calls get the same list.
    static std::vector<FileType> types = [] {
        std::vector<FileType> all = builtinTypes();
        addPictureTypes(all);
        // Comes after the pictures, so that all the spare places are left for added types, and
        // before anybody can hold a pointer into the list. Returning the vector moves it at most,
        // which keeps its capacity; a copy could lose it.
        all.reserve(all.size() + kMostAdded);
        return all;
    }();
    return types;
}

const std::vector<FileType> &fileTypes() { return allTypes(); }

// Numbers go up from 1001 in the order of the calls, so they hold for this run only if modules
// register in another order next time. The new type stands behind all others: if its ending is
// already in the table, formatOfPath goes on giving the earlier type, while fileTypeById can still
// find the new one by an id of its own.
bool addFileType(const QString &module, uint32_t filterId, const char *extension, const char *description, uint32_t directions)
{
    static int last = FormatAdded;
    // One more push_back on a full vector would move all entries and leave earlier results of
    // fileType and the like pointing nowhere.
    if (allTypes().size() == allTypes().capacity())
        return false;
    // The strings are copied by keep, so the caller may free its own. The way stays
    // FileWay::Module, which makes saving depend on the module being found.
    allTypes().push_back({ VySaveFormat(++last), keep(extension), filterId, keep(module.toUtf8()), directions, kNoScriptNumber, keep(description) });
    return true;
}

// Gives a pointer into the table itself, which stays good as entries are neither moved nor
// removed. Null when nothing matches.
template <class Test> static const FileType *find(Test test)
{
    for (const FileType &type : fileTypes()) {
        if (test(type))
            return &type;
    }
    return nullptr;
}

const FileType *fileType(int format)
{
    return find([format](const FileType &type) { return type.format == format; });
}

const FileType *fileTypeById(uint32_t filterId)
{
    // All types without a module share the id 0; the search would give the first of them,
    // FormatPdf, as if it had been meant.
    if (!filterId)
        return nullptr;
    return find([filterId](const FileType &type) { return type.filterId == filterId; });
}

VySaveFormat formatOfPath(const QString &path)
{
    const FileType *type = find([&path](const FileType &candidate) { return candidate.fits(path); });
    return type ? type->format : FormatUnknown;
}

bool isScriptNumber(int number)
{
    // ScriptTypeByName stands for no single type, so the table can't answer for it.
    return number == ScriptTypeByName || number == TypeWithReaders || find([number](const FileType &type) { return type.scriptNumber == number; });
}

// The number and the name's ending may disagree, and this settles which one wins. 32 asks for PDF:
// "a.pdf" and a bare "a" give FormatPdf, but "a.pptx" gives FormatPptx. 18 with "a.jpg" stays
// FormatPng, as pictures don't insist on their ending. A number that no type has leaves it to a
// known ending, and without one FormatPptx is the answer.
VySaveFormat formatOfScriptNumber(int number, const QString &path)
{
    const VySaveFormat byName = formatOfPath(path);
    // May be FormatUnknown, as the only answer here that doesn't fall back to FormatPptx.
    if (number == ScriptTypeByName)
        return byName;
    // Has to come before the search: the table gives 101 to FormatVydj, which would then be the
    // answer for "a.pptx" too.
    if (number == TypeWithReaders)
        return isXmlPackage(byName) || byName == FormatVydj ? byName : FormatPptx;
    const FileType *type = find([number](const FileType &candidate) { return candidate.scriptNumber == number; });
    // Only pages and plain text insist on their ending; for other ways the number alone decides.
    const bool needsEnding = type && (type->way == FileWay::Pages || type->way == FileWay::Text);
    // An ending that people know has to be true.
    if (!type && byName)
        return byName;
    return !type || (needsEnding && byName && byName != type->format) ? FormatPptx : type->format;
}

// A known number counts only while its format can be saved: 3 gives FormatPpt with the module
// pptwriter and FormatPptx without it. Other numbers give FormatPptx as well.
VySaveFormat formatOfSetting(int number)
{
    constexpr std::pair<int, VySaveFormat> formats[]
        = { { 1, FormatVyd }, { 3, FormatPpt }, { 44, FormatUop3 }, { 45, FormatUopt3 } };
    for (const auto &[known, format] : formats) {
        if (known == number && canSaveFormat(format))
            return format;
    }
    return FormatPptx;
}

QStringList FileType::patterns() const
{
    // The main ending comes first. Without other endings fromLatin1 gets null and makes an empty
    // string, so the loop adds nothing. For FormatJpg the result is "*.jpg", "*.jpeg".
    QStringList all { QLatin1Char('*') + QLatin1String(extension) };
    for (const QString &other : QString::fromLatin1(otherExtension).split(QLatin1Char(' '), Qt::SkipEmptyParts))
        all.append(QLatin1Char('*') + other);
    return all;
}

bool FileType::fits(const QString &path) const
{
    const QStringList all = patterns();
    // midRef(1) drops the asterisk, so "*.ppt" is tested as ".ppt". The point belongs to the test,
    // and "a.pptx" doesn't fit .ppt. Case doesn't matter: "A.PPT" does.
    return std::any_of(all.begin(), all.end(), [&path](const QString &pattern) { return path.endsWith(pattern.midRef(1), Qt::CaseInsensitive); });
}

/// Somebody has to convert them.
static bool canConvert(VySaveFormat format)
{
    // Exactly "0" or "false" turns off .odp, for opening and saving alike, even with a converter
    // at hand. The setting leaves the other converted types alone, .otp among them.
    const QString odp = zrt::configs::getString(QStringLiteral("Support/OpenOdfFileFormat"));
    return hasOutsideProgram(QStringLiteral("Support/ConverterCommand")) && !(format == FormatOdp && (odp == QLatin1String("0") || odp == QLatin1String("false")));
}

std::vector<const FileType *> openedTypes()
{
    std::vector<const FileType *> types;
    for (const FileType &type : fileTypes()) {
        // Asks for the reading module, whereas canSaveFormat asks for the writing one, so a type
        // can be opened here and still not be saved, or the other way round.
        if (type.directions & FilterOpen && type.format != FormatCustom && (isConverted(type.format) ? canConvert(type.format) : zbase::moduleExists(QString::fromUtf8(type.module))))
            types.push_back(&type);
    }
    return types;
}

QStringList openPatterns()
{
    QStringList patterns;
    for (const FileType *type : openedTypes())
        patterns += type->format == FormatOutline ? QStringList() : type->patterns();
    return patterns;
}

bool isShownByLinks(const QString &path)
{
    static const QRegularExpression suffixes(
        QStringLiteral("\\.(pptx|pptm|ppsx|ppsm|potx|potm|sldx|sldm|ppt|pps|pot|vyd|vyt|odp|otp)$"), QRegularExpression::CaseInsensitiveOption);
    // Both tests are needed: the first keeps out web pages and other kinds that can be opened, the
    // second drops endings whose module or converter isn't there at the moment.
    return path.contains(suffixes) && QDir::match(openPatterns(), QFileInfo(path).fileName().toLower());
}

QStringList presentationsIn(const QMimeData *data)
{
    QStringList paths;
    // Null data and lists of a page go through as an empty list of addresses, so the result is
    // empty too.
    for (const QUrl &url : data && !isListOfPage(data) ? data->urls() : QList<QUrl>()) {
        if (url.isLocalFile() && QDir::match(openPatterns(), url.fileName().toLower()))
            paths.append(url.toLocalFile());
    }
    return paths;
}

// Unknown formats and those that are only read give false. Writers of pages, films, plain text and
// text documents aren't looked for here, so true for them only says that the table lists them for
// saving.
bool canSaveFormat(int format)
{
    const FileType *type = fileType(format);
    if (!type || !(type->directions & FilterSave))
        return false;
    switch (type->way) {
    // For .ppt this looks for pptwriter, not for pptreader, which only reads.
    case FileWay::Module: return isConverted(format) ? canConvert(type->format) : zbase::moduleExists(QString::fromUtf8(type->writingModule()));
    // The + 1 skips the point: ".png" is asked for as "png".
    case FileWay::Pictures: return canWritePicture(QLatin1String(type->extension + 1));
    default: return true;
    }
}

std::vector<const FileType *> savedTypes()
{
    std::vector<const FileType *> types;
    for (const FileType &type : fileTypes()) {
        // Nobody should choose what only listeners can write, or what only lies in other documents.
        if (canSaveFormat(type.format) && type.format != FormatCustom && type.format != FormatSldx && type.format != FormatSldm)
            types.push_back(&type);
    }
    return types;
}

std::vector<const FileType *> savedPictureTypes()
{
    std::vector<const FileType *> types = savedTypes();
    // remove_if keeps the order of those that stay, so pictures appear as in the full list.
    types.erase(std::remove_if(types.begin(), types.end(), [](const FileType *type) { return type->way != FileWay::Pictures; }), types.end());
    return types;
}

QString dialogFilter(const std::vector<const FileType *> &types)
{
    QStringList entries;
    for (const FileType *type : types)
        entries << QCoreApplication::translate("vyn_vyncore", type->description) << type->patterns().join(QLatin1Char(';'));
    return entries.join(QLatin1Char('|'));
}

bool isExportFormat(int format)
{
    const FileType *type = fileType(format);
    // The comparison is exact: types with both directions don't match FilterSave. So .pdf, .mht
    // and .odp are exports, .pptx isn't, and neither is .thmx, which is only read. Outlines are
    // only read too, but are named here because they come in as texts.
    return type && (type->directions == FilterSave || !qstrcmp(type->module, kWebPages) || isConverted(format) || type->format == FormatOutline);
}

bool isConverted(int format)
{
    const FileType *type = fileType(format);
    // False for formats that aren't in the table, so callers needn't check first.
    return type && !qstrcmp(type->module, kConverter);
}

bool isXmlPackage(int format)
{
    // Leans on the enum's numbers: 6 to 11, FormatPptx to FormatPpsm, have to stay together with
    // no other kind between them. FormatXml, FormatSldx and FormatSldm lie outside that run and
    // are named one by one.
    return (format >= FormatPptx && format <= FormatPpsm) || format == FormatXml || format == FormatSldx || format == FormatSldm;
}
