#pragma once
#include <QMimeData>

struct IStream;

namespace vynMimeData {

/// The formats of our own, by their names on the clipboard.
constexpr char SlidesPackage[] = "PowerPoint 14.0 Slides Package"; ///< slides, masters or layouts
constexpr char Drawings[] = "Art::GVML ClipFormat"; ///< shapes
constexpr char TextPiece[] = "Art::Text ClipFormat";
constexpr char Descriptor[] = "Talvane Data Descriptor"; ///< what there is, as a number of ContentKind

enum ContentKind : int {
    NothingKnown = 0,
    SlidesCopied = 2,
    ShapesCopied = 4,
    TextCopied = 8,
    LayoutsCopied = 0x1001,
    MastersCopied = 0x1002
};

/// What the program puts on the clipboard: copied things as bytes, as they were then. Pictures for other programs are
/// painted when one asks.
class VynMimeData : public QMimeData {
public:
    VynMimeData(ContentKind kind, const QByteArray &package);

    ContentKind contentKind() const { return m_kind; }
    QStringList formats() const override;
    bool hasFormat(const QString &format) const override { return formats().contains(format); }

protected:
    QVariant retrieveData(const QString &format, QVariant::Type type) const override;

private:
    bool hasPicture() const { return m_kind == SlidesCopied || m_kind == ShapesCopied; }

    const ContentKind m_kind;
    const QByteArray m_package;
    mutable QImage m_picture;
};

/// Whoever copied it; NothingKnown for data of other programs.
ContentKind contentKindOf(const QMimeData *data);
/// Null when there is none.
QByteArray ownData(const QMimeData *data, const char *format);

}
