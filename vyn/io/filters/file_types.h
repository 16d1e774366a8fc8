#pragma once
// The kinds of presentation files: one table for opening, saving, dialogs and scripts.
#include "core/base/types.h"

#include <QStringList>

class QMimeData;

/// The numbers stand in settings and save requests.
enum PresentationFormat : int {
    FormatUnknown = 0,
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
    FormatMp4 = 24,
    FormatWebm = 27,
    FormatPdf = 33,
    FormatText = 35,
    FormatXml = 36,
    FormatHtml = 37,
    FormatMht = 38,
    FormatThmx = 40,
    FormatOdp = 41,
    FormatOtp = 42,
    FormatUop = 43,
    FormatUof = 44,
};

/// Who makes the file.
enum class FileWay {
    Module, ///< one that writes documents
    Pages, ///< the printer's pages
    Pictures, ///< one for each slide
    Text,
    Film,
};

struct FileType {
    PresentationFormat format;
    const char *extension; ///< with its point; the filter service knows the format by it
    uint32_t filterId; ///< 0 without a module
    const char *module; ///< reads and writes it; the type exists only when this can be found
    uint32_t directions; ///< FilterDirection
    int scriptNumber; ///< how scripts name it when they save
    const char *description; ///< for people, in English
    FileWay way = FileWay::Module;
    const char *otherExtension = nullptr;
};

const std::vector<FileType> &fileTypes();
/// Null when no filter reads or writes the format.
const FileType *fileType(int format);
const FileType *fileTypeById(uint32_t filterId);
/// By the name's extension; FormatUnknown when there is none.
PresentationFormat formatOfPath(const QString &path);
/// FormatPptx for all that scripts name otherwise.
PresentationFormat formatOfScriptNumber(int number);
/// "*.pptx", of all types that can be opened.
QStringList openPatterns();
/// Presentations on this computer that are dragged here.
QStringList presentationsIn(const QMimeData *data);

/// Some formats are only read.
bool canSaveFormat(int format);
/// Nobody can open it again: a document that is written so keeps its own file.
bool isExportFormat(int format);
/// Another program has to convert files of this format; what comes of them is a new presentation.
bool isConverted(int format);
/// Packages of XML, as opposed to older formats.
bool isXmlPackage(int format);
