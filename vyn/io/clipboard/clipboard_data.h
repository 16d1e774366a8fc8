#pragma once
#include "core/text/embedded_fonts.h"
#include "core/text/text_stream_face.h"
#include "vyn/io/clipboard/clipboard_formats.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/io/import/whole_links.h"

#include <QMimeData>

#include <chrono>
#include <memory>
#include <optional>

namespace objtable {
class TableGraphic;
}
struct KObjTableCellRange;

namespace vynMimeData {

/// The formats of our own, by their names on the clipboard.
constexpr char SlidesPackage[] = "PowerPoint 14.0 Slides Package"; ///< slides, masters or layouts
constexpr char Drawings[] = "Art::GVML ClipFormat"; ///< shapes
constexpr char Table[] = "Art::Table ClipFormat"; ///< the same, of one table alone
constexpr char Objects[] = "Talvane VYN 10.0 Format"; ///< the same, of embedded objects alone
constexpr char DraggedPicture[] = "Talvane Drag Pic Format"; ///< the same, as other programs of the suite drag it
constexpr char PicturesAlone[] = "Sq Embeded Pic Format"; ///< only says so
constexpr char TextPiece[] = "Art::Text ClipFormat";
constexpr char Descriptor[] = "Talvane Data Descriptor"; ///< what there is: see ContentKind
constexpr char EmbeddedFile[] = "Embed Source"; ///< slides as an object for documents of other programs
constexpr char SlideLink[] = "Link Source"; ///< the way to a single slide in its file
constexpr char SlideLinkDescriptor[] = "Link Source Descriptor"; ///< the same as text, see linkIn
constexpr char ObjectDescriptor[] = "Object Descriptor"; ///< what that object is called

/// Objects and charts, in the order of their copies. They may have gone since, and only tell originals from equal ones.
struct CopiedObjects {
    ShapePointers shapes {};
    std::chrono::steady_clock::time_point when = std::chrono::steady_clock::now(); ///< what is younger may lie where one of them lay
};

/// What the program puts on the clipboard: copied things as bytes, as they were then. Pictures and objects for other
/// programs are made when one asks.
class VynMimeData : public QMimeData {
public:
    /// format: of our own, for the package.
    VynMimeData(ContentKind kind, const char *format, const QByteArray &package);

    QStringList formats() const override;
    bool hasFormat(const QString &format) const override { return formats().contains(format); }

    std::shared_ptr<const TxEmbeddedFonts::OfDocument> fonts; ///< of the presentation, for pictures
    QString file; ///< from which it comes; empty without one
    CopiedContent copied;
    CopiedObjects objects;
    inline static bool isProgramEnding = false; ///< desktops have a moment to take over all that is offered: of many pictures, it is only one

protected:
    QVariant retrieveData(const QString &format, QVariant::Type type) const override;
};

/// NothingKnown for data of other programs.
ContentKind readDataDescriptorFromMime(const QMimeData *data);
/// Null when there is none.
QByteArray ownData(const QMimeData *data, const char *format);
/// What importShapes reads; empty when there are no shapes.
QByteArray copiedShapes(const QMimeData *data);
/// Copied from that presentation, by this program or another one that runs.
bool comesFrom(const QMimeData *data, IPresentation *presentation);
/// Copied from that slide, master or layout, which may have changed since.
bool comesFromPage(const QMimeData *data, ISlideBase *page);
/// The presentation that it was copied from.
WholeLinks::Source sourceOfLinks(const QMimeData *data, IPresentation *target);

/// Those of these shapes, and of those in groups, that have a file behind them: objects and charts.
ShapePointers objectsIn(const ShapePointers &shapes);
/// The same of what was copied, as long as this program runs.
CopiedObjects copiedObjects(const QMimeData *data);

/// Its pixels. What other programs call a picture may be anything, and the toolkit would follow what that names.
QImage pictureIn(const QMimeData *data);

/// What its presentation brought along, for TxEmbeddedFonts::Use while somebody reads it. Other programs write with fonts of this computer.
std::shared_ptr<const TxEmbeddedFonts::OfDocument> fontsIn(const QMimeData *data);

/// What usualColorIn told of copied text; nothing when that is unknown.
std::optional<int> usualColor(const QMimeData *data);

// Copies of things as they are now; null when there is nothing to copy, or when it can't be written. What must not leave its
// presentation offers nothing to others.
/// Several texts stand one below the other.
std::unique_ptr<QMimeData> copyOfTexts(const std::vector<TxPart> &parts);
std::unique_ptr<QMimeData> copyOfShapes(const ShapePointers &shapes);
/// A table of these cells alone, and their texts.
std::unique_ptr<QMimeData> copyOfCells(const objtable::TableGraphic *table, const KObjTableCellRange &cells);
/// Slides, layouts or masters: all of one kind.
std::unique_ptr<QMimeData> copyOfPages(const PageList &pages);

/// For whom it is: copies out of a presentation that nobody may copy from are for that one alone. Null when there is nothing.
const QMimeData *getClipboardMimeData(IPresentation *reader);
/// The same of other data than the clipboard's.
const QMimeData *contentsFor(IPresentation *reader, const QMimeData *data);
/// E_FAIL for null: the clipboard keeps what it has.
HRESULT handOverClipboardData(std::unique_ptr<QMimeData> data);

}
