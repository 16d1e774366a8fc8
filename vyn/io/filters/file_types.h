#pragma once
// The kinds of presentation files: one table for opening, saving, dialogs and scripts.
#include "core/base/types.h"

#include <QStringList>

class QMimeData;

/// The numbers stand in settings and save requests.
enum VySaveFormat : int {
    FormatUnknown = 0,
    FormatVyd = 1,
    FormatVyt = 2,
    FormatPpt = 3,
    FormatPot = 4,
    FormatPps = 5,
    FormatPptx = 6,
    FormatPptm = 7,
    FormatPotx = 8,
    FormatPotm = 9,
    FormatPpsx = 10,
    FormatPpsm = 11,
    FormatGif = 12,
    FormatJpg = 13,
    FormatPng = 14,
    FormatTif = 15,
    FormatBmp = 16,
    FormatWmf = 17,
    FormatEmf = 18,
    FormatUof = 19,
    FormatSldx = 20, ///< a slide that lies in a document
    FormatSldm = 21,
    FormatMp4 = 24,
    FormatWmv = 25,
    FormatAvi = 26,
    FormatWebm = 27,
    FormatTs = 28,
    FormatUop = 31,
    FormatPdf = 33,
    FormatOfd = 34,
    FormatText = 35,
    FormatXml = 36,
    FormatHtml = 37,
    FormatUop3 = 38,
    FormatUopt3 = 39,
    FormatThmx = 40,
    FormatMht = 41,
    FormatOdp = 42,
    FormatOtp = 43,
    FormatDocx = 44,
    FormatPpa = 45,
    FormatCustom = 46, ///< listeners read and write it, see custom_documents.h
    FormatOutline = 47, ///< texts whose headings become slides
    FormatSvg = 48,
    FormatVydj = 49, ///< an old one behind its password, which no other program opens
    FormatPictures = 900, ///< those that only core/paint/picture_formats.cpp knows follow
    FormatAdded = 1000, ///< those of modules from elsewhere follow
};

/// Who makes the file.
enum class FileWay {
    Module, ///< one that writes documents
    Pages, ///< the printer's pages
    Pictures, ///< one for each slide
    Text,
    Document, ///< for word processors
    Film,
};

struct FileType {
    VySaveFormat format;
    const char *extension; ///< with its point; the filter service knows the format by it
    uint32_t filterId; ///< 0 without a module
    const char *module; ///< reads and writes it; the type exists only when this can be found
    uint32_t directions; ///< FilterDirection
    int scriptNumber; ///< how scripts name it when they save
    const char *description; ///< for people, in English
    FileWay way = FileWay::Module;
    const char *otherExtension = nullptr; ///< or several, with blanks between them
    const char *writer = nullptr; ///< the module that writes it, where that is another one

    QStringList patterns() const; ///< "*.mht", "*.mhtml"
    bool fits(const QString &path) const; ///< by its ending
    const char *writingModule() const { return writer ? writer : module; }
    bool isForOldPrograms() const { return writer && !qstrcmp(writer, "pptwriter"); }
};

const std::vector<FileType> &fileTypes();
/// On the window's thread. False when there are too many.
bool addFileType(const QString &module, uint32_t filterId, const char *extension, const char *description, uint32_t directions);
/// Null when no filter reads or writes the format.
const FileType *fileType(int format);
const FileType *fileTypeById(uint32_t filterId);
/// By the name's extension; FormatUnknown when there is none.
VySaveFormat formatOfPath(const QString &path);
/// How scripts ask for a file of that name. Types that are exported need their own ending, else a presentation is meant.
VySaveFormat formatOfScriptNumber(int number, const QString &path);
bool isScriptNumber(int number);
constexpr int ScriptTypeByName = 11; ///< leaves it to the name's ending
/// For scripts and as the usual kind of new files: one that has a list of readers.
constexpr int TypeWithReaders = 101;
/// What people choose as their usual format, by the number that settings have for it.
VySaveFormat formatOfSetting(int number);
/// Those that can be opened.
std::vector<const FileType *> openedTypes();
/// Of presentations, as opposed to texts that can become one.
QStringList openPatterns();
/// Links in shows go on to its slides. Web pages can be opened as presentations, too, but who links to them wants to see the page.
bool isShownByLinks(const QString &path);
/// Presentations on this computer that are dragged here.
QStringList presentationsIn(const QMimeData *data);

/// Some formats are only read, or wait for a module that isn't here.
bool canSaveFormat(int format);
/// Those that can be saved, in the order of the dialog.
std::vector<const FileType *> savedTypes();
/// The pictures among them: of slides as of shapes.
std::vector<const FileType *> savedPictureTypes();
/// For file dialogs, in the user's language: "Presentation|*.pptx|Template|*.potx".
QString dialogFilter(const std::vector<const FileType *> &types);
/// What comes back of it isn't what it was, if anything: a document that is written so keeps its own file.
bool isExportFormat(int format);
/// Another program has to convert files of this format; what comes of them is a new presentation.
bool isConverted(int format);
/// Packages of XML, as opposed to older formats.
bool isXmlPackage(int format);
