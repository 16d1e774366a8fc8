#pragma once
// The formats that we exchange with other programs, in both directions.
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/io/clipboard/unpacked_copy.h"

#include <QByteArray>
#include <QImage>

namespace vynMimeData {

/// What office suites call the document behind a copied object. Parameters follow.
constexpr char OfficeObject[] = "application/x-openoffice-embed-source-xml";

/// Bits, so that a format can name several.
enum ContentKind : int {
    NothingKnown = 0,
    SlidesCopied = 2,
    ShapesCopied = 4,
    TextCopied = 8,
    CellsCopied = 0x10,
    LayoutsCopied = 0x1001,
    MastersCopied = 0x1002
};

/// What was copied, as it was then, for those who make other formats of it.
class CopiedContent {
public:
    CopiedContent(ContentKind kind, const QByteArray &package)
        : kind(kind)
        , package(package)
    {
    }
    const ContentKind kind;
    const QByteArray package;
    CopiedLinks links;

    /// Painted when it is first needed.
    const QImage &picture() const;
    bool isPage() const { return kind == SlidesCopied; }

private:
    mutable QImage m_picture;
};

struct ClipboardFormat {
    const char *mimeType; ///< without a slash: a name of the office world
    PasteFormatKind format;
    int priority; ///< of what is pasted: the best first
    int kinds; ///< which contents offer it
    QByteArray (*make)(const CopiedContent &); ///< when somebody asks; null: only read, or made while copying
};
const std::vector<ClipboardFormat> &clipboardFormats();

/// What a presentation is called as an object; source: where it lies, for links.
QByteArray objectDescriptor(const QString &source);
/// How documents of other programs find a part of a file.
QByteArray linkSource(const QString &file, const QString &item);

}
