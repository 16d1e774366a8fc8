#pragma once
// The one reader and writer of drawing markup: files, clipboard, themes, templates, charts and tables call it.
#include "core/base/ptr.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "core/store/property_bag.h"
#include "core/store/raw_parts.h"
#include "core/text/text_work.h"

#include <QSizeF>

#include <functional>
#include <unordered_set>

struct IKBlipAtom;
struct IKDrawingDataMgr;
struct IKFontTable;
struct IKPictureStore;
struct ITheme;
class KPlaceholderFilter;
class KTextFontBase;
namespace zav {
class KStyleSheet;
}

namespace drawing {
class AbstractShape;
class AbstractTextFrame;
class AbstractTextFrameProperty;
class Blip;
class Color;
class EffectList;
class Fill;
class Geometry2D;
class GroupShape;
class Outline;
class Scene3D;
class SchemeColorMapping;
class Shape3D;
class ShapeStyle;
class ThemeColorScheme;
class ThemeFontScheme;
class ThemeFormatScheme;
class ThemeBaseStyles;
}

namespace dml {

class ReadHost;
class WriteHost;

/// Formats that were read already, for all parts of one document: equal ones are stored once.
struct ReadCache {
    QHash<QByteArray, zav::KPropertyBagRef> runs;
    /// What the readers of one kind of graphic data keep between two frames.
    QHash<QString, std::shared_ptr<void>> graphics;
    bool isWhole = false; ///< people want all of it, however long that takes
    bool hasGaps = false; ///< set by whoever left out something absurdly large
    bool lacksPictures = false; ///< that the file should hold
    int64_t textRoom = TxWork::MostOfPage; ///< what is left for the texts of a page
};

/// One part while it is read. The functions below start with `xml` on the element that they are named after and
/// leave it at its end; unknown content goes to the raw parts of the record it belongs to.
struct ReadContext {
    xml::Reader &xml;
    const opc::Package *package = nullptr; ///< null for markup without relationships
    QString part {}; ///< whose relationships count
    IKDrawingDataMgr *pictures = nullptr;
    IKFontTable *fonts = nullptr;
    ReadHost *host = nullptr;
    ReadCache *cache = nullptr;
    /// Of the record that is being read: takes what no model knows. Null: that is lost.
    zav::RawParts *raw = nullptr;
    const char *area = ""; ///< goes before places, where one record has the same element twice
    /// Charts format a paragraph's text by the defaults that it states itself; slides don't.
    bool hasParagraphDefaults = false;
    bool isInFrame = false; ///< in the drawing of a diagram or on a chart, where frames that have such themselves could hold each other
};

/// One part while it is written.
struct WriteContext {
    xml::Writer &xml;
    opc::PackageWriter *package = nullptr;
    QString part {};
    opc::Relationships relationships {}; ///< of the part; the writers add to them
    IKFontTable *fonts = nullptr;
    WriteHost *host = nullptr;
    const zav::RawParts *raw = nullptr; ///< of the record that is being written
    const char *area = "";
    bool withPictures = false; ///< objects bring theirs, as the page may lack the old drawing that showed them
    bool isInCell = false; ///< table cells say themselves how their text is arranged
    bool isPlain = false; ///< for programs that know less: equations as letters in a line, letters of one colour
    bool namesFontsOnly = false; ///< to compare documents: each describes a font once, whatever those say that come into it
    const drawing::EffectList *groupEffects = nullptr; ///< that each shape has by itself in the plain form of a group
    std::unordered_set<unsigned> objectPictures {}; ///< ids of the pictures that embedded objects bring along
    const drawing::AbstractShape *loose = nullptr; ///< written without the groups around it, to look as it does in them
    IKPictureStore *pictures = nullptr; ///< of the document

    /// The id of a relationship to that target, added when new.
    QString relate(const char *type, const QString &target, bool external = false);
    /// The same for a picture, whose bytes are written once however often it is used.
    QString relate(IKBlipAtom *picture);
    /// To the file that a linked picture comes from.
    QString relateLink(IKBlipAtom *picture);
};

/// What presentations add to shapes. Borrowed for the time of reading.
class ReadHost {
public:
    virtual ~ReadHost() = default;
    /// On the element with the application's own properties of a shape (placeholder, media), before its look is read.
    virtual void readApplicationProperties(ReadContext &, drawing::AbstractShape *) { }
    /// On what a click (a:hlinkClick) or hovering does. It belongs to the shape, or with a null shape to a run of text,
    /// which keeps `actions`; the run's other action may be there already.
    virtual void importActions(ReadContext &, drawing::AbstractShape *, zbase::tv_stdptr<IUnknown> &) { }
    /// The number of a picture that serves as bullet; -1 without a place for it.
    virtual int addBulletPicture(IKBlipAtom *) { return -1; }
    /// The field that shows the slide's number, with a reference. Null: the text that stands in the file stays.
    virtual KPlaceholderFilter *createSlideNumber() { return nullptr; }
};

class WriteHost {
public:
    virtual ~WriteHost() = default;
    virtual void writeApplicationProperties(WriteContext &, drawing::AbstractShape *) { }
    /// Some programs show footers in the layout's language and looks until the slide's say something about theirs.
    virtual bool isFooterOfItsOwn(const drawing::AbstractShape *) { return false; }
    /// Of the shape, or with a null shape of the run that keeps `actions`.
    virtual void writeActions(WriteContext &, drawing::AbstractShape *, IUnknown *) { }
    /// The colour that a link gives the run that keeps `actions`; null when the run has its own.
    virtual const drawing::Fill *linkFill(IUnknown *) { return nullptr; }
    /// Without a reference.
    virtual IKBlipAtom *bulletPicture(int) { return nullptr; }
};

/// Takes the element that `xml` stands on to the raw parts, with all parts that it refers to, as far as it is published to stand by itself.
/// `place` says where in the record it belongs: "spPr/extLst".
void keepElement(ReadContext &, const char *place);
/// False where an alternative holds several: each of them would bring all others back as they were. Also for none.
bool isForOneElement(const QByteArray &alternate);
/// keepElement with all the forms that the writer gave the element.
void keepElement(ReadContext &, const xml::Children &, const char *place);
/// The same for markup that was read already, of things whose own readers know what belongs to them: only extensions are looked at. `name` is its element's.
void keepMarkup(ReadContext &, const char *place, const QByteArray &markup, const QString &name);
/// A part that nobody reads, by its relationship, with all that hangs on it.
void keepRelationship(
    const opc::Package &, const QString &part, const QString &id, const QString &place, zav::RawParts &raw);
/// Writes what was kept for that place.
void writeKept(WriteContext &, const char *place);
/// The same for writers that change something in it.
QByteArray keptMarkup(WriteContext &, const char *place);
bool hasKept(const WriteContext &, const char *place);
/// Writes the parts that keepRelationship kept for that place, which no markup names, under their old ids if they can.
void writeKeptParts(WriteContext &, const char *place);

// Values. A colour or fill is read from the element that holds it (a:srgbClr .., a:solidFill ..).
bool isColor(const xml::Reader &);
bool isFill(const xml::Reader &);
drawing::Color readColor(ReadContext &);
drawing::Color readColorInside(ReadContext &); ///< the first colour within the element
/// The same for what isn't painted without one. Files must say some colour: in themes that of whoever uses the style would come in.
drawing::Color readColorOrClear(ReadContext &);
drawing::Fill readFill(ReadContext &);
drawing::Blip readBlip(ReadContext &);
drawing::Outline readOutline(ReadContext &);
drawing::EffectList readEffects(ReadContext &);
drawing::Geometry2D readGeometry(ReadContext &);
drawing::Scene3D readScene3D(ReadContext &);
drawing::Shape3D readShape3D(ReadContext &);
drawing::ShapeStyle readShapeStyle(ReadContext &);

void writeColor(WriteContext &, const drawing::Color &);
void writeFill(WriteContext &, const drawing::Fill &);
void writePictureFill(WriteContext &, const char *name, const drawing::Fill &);
void writeOutline(WriteContext &, const char *name, const drawing::Outline &);
void writeEffects(WriteContext &, const drawing::EffectList &);
void writeGeometry(WriteContext &, const drawing::Geometry2D &);
void writeScene3D(WriteContext &, const drawing::Scene3D &);
void writeShape3D(WriteContext &, const drawing::Shape3D &);
void writeShapeStyle(WriteContext &, const char *name, const drawing::ShapeStyle &);

// Shapes. Their look by itself (p:spPr, c:spPr): shape_look.h. A text body has properties, list style and paragraphs.
void readTextBody(ReadContext &, drawing::AbstractTextFrame *);
/// a:latin and its kind: the id of a font in the document's table, or of one that the theme names; -1 without any.
int readFont(ReadContext &);
void readBodyProperties(ReadContext &, drawing::AbstractTextFrameProperty &);
/// a:lstStyle, p:titleStyle and their kind: the formats of nine levels.
void readListStyle(ReadContext &, zav::KStyleSheet *);
/// All shapes of a group or tree, appended at its end. `ids` receives the ids of the file with those in the tree, which
/// differ where an id was taken.
void readShapes(ReadContext &, drawing::GroupShape *parent, QHash<unsigned, unsigned> *ids = nullptr);

/// On a graphic frame (p:graphicFrame) with a diagram, which the group stands for from now on instead of another.
/// The group keeps its name, place and id.
void readDiagram(ReadContext &, drawing::GroupShape *group);
/// Which shape of a diagram's drawing the shape was made of, and its digest at that time; null for others.
const zav::RawParts::Part *diagramOrigin(const drawing::AbstractShape *);
/// What files keep of a diagram whose shapes people changed by hand, brought up to date. False: they are no diagram any
/// more. Diagrams stand above this library and register it at start.
using DiagramUpdater = std::function<bool(drawing::GroupShape *, zav::RawParts &)>;
/// The drawing of a diagram that came without one, in the colours of the page that the shape lies on. Size in EMU.
struct DiagramParts {
    QByteArray data, layout, style, colors;
};
using DiagramDrawer = std::function<QByteArray(const DiagramParts &, const QSizeF &size, const drawing::AbstractShape *page)>;
void setDiagramUpdater(DiagramUpdater updater);
void setDiagramDrawer(DiagramDrawer drawer);

void writeTextBody(WriteContext &, const char *name, drawing::AbstractTextFrame *);
/// How the first letter looks. Null unless the text is bent.
zbase::tv_stdptr<KTextFontBase> bentLetters(drawing::AbstractTextFrame *);
void writeBodyProperties(WriteContext &, const char *name, const drawing::AbstractTextFrameProperty &);
/// The sheet may be null. withFirst: the first level stands there though it says nothing.
void writeListStyle(WriteContext &, const char *name, const zav::KStyleSheet *, bool withFirst = false);
void writeShapes(WriteContext &, const char *name, drawing::GroupShape *group);
void writeShape(WriteContext &, drawing::AbstractShape *);

// Themes.
void readTheme(ReadContext &, ITheme *);
void writeTheme(WriteContext &, const ITheme *);
drawing::ThemeColorScheme *readColorScheme(ReadContext &); ///< for the caller, as the next two
drawing::ThemeFontScheme *readFontScheme(ReadContext &);
drawing::ThemeFormatScheme *readFormatScheme(ReadContext &);
/// On a:themeElements and a:themeOverride, which may lack some of them.
std::unique_ptr<drawing::ThemeBaseStyles> readThemeSchemes(ReadContext &);
drawing::SchemeColorMapping readColorMapping(const xml::Reader &); ///< on a:clrMap and its like
void writeColorMapping(xml::Writer &, const drawing::SchemeColorMapping &); ///< its attributes
void writeColorScheme(WriteContext &, const drawing::ThemeColorScheme *); ///< null writes an empty one, as below
void writeFontScheme(WriteContext &, const drawing::ThemeFontScheme *);
void writeFormatScheme(WriteContext &, const drawing::ThemeFormatScheme *);

/// Content of graphic frames, told apart by its URI: charts, tables and others register theirs at start.
/// The reader stands on the content's element; the writer answers false when the frame holds something else.
using GraphicReader = std::function<void(ReadContext &, drawing::AbstractShape *frame)>;
using GraphicWriter = std::function<bool(WriteContext &, drawing::AbstractShape *frame)>;
void registerGraphicData(const QString &uri, GraphicReader reader, GraphicWriter writer);

}

namespace drawing {

/// Parts of a theme from a theme file or a package. The caller owns what it gets; null when there is none.
class SimpleThemeParse {
public:
    static ThemeColorScheme *readColorScheme(const QString &file);
    static ThemeFontScheme *readFontScheme(const QString &file);
    static ThemeFormatScheme *readFormatScheme(const QString &file, IKDrawingDataMgr *pictures);
};

}
