#pragma once
// The one reader and writer of drawing markup: files, clipboard, themes, templates, charts and tables call it.
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"

#include <functional>

struct IKDrawingDataMgr;
struct IKFontTable;

namespace drawing {
class AbstractShape;
class AbstractTextFrame;
class Blip;
class Color;
class EffectList;
class Fill;
class Geometry2D;
class GroupShape;
class Outline;
class Scene3D;
class Shape3D;
class ShapeStyle;
class ShapeTree;
class ThemeBaseStyles;
class ThemeColorScheme;
class ThemeFontScheme;
class ThemeFormatScheme;
}

namespace dml {

class ReadHost;
class WriteHost;

/// One part while it is read. The functions below start with `xml` on the element that they are named after and
/// leave it at its end; unknown content goes to the raw parts of the record it belongs to.
struct ReadContext {
    xml::Reader &xml;
    const opc::Package *package = nullptr; ///< null for markup without relationships
    QString part; ///< whose relationships count
    IKDrawingDataMgr *pictures = nullptr;
    IKFontTable *fonts = nullptr;
    ReadHost *host = nullptr;
};

/// One part while it is written.
struct WriteContext {
    xml::Writer &xml;
    opc::PackageWriter *package = nullptr;
    QString part;
    opc::Relationships relationships; ///< of the part; the writers add to them
    IKFontTable *fonts = nullptr;
    WriteHost *host = nullptr;
};

/// What presentations add to shapes. Borrowed for the time of reading.
class ReadHost {
public:
    virtual ~ReadHost() = default;
    /// On the element with the application's own properties of a shape (placeholder, media), before its look is read.
    virtual void readApplicationProperties(ReadContext &, drawing::AbstractShape *) { }
    /// On a hyperlink or mouse action, of a shape or (shape null) of the run whose link id is returned.
    virtual void readClickAction(ReadContext &, drawing::AbstractShape *) { }
};

class WriteHost {
public:
    virtual ~WriteHost() = default;
    virtual void writeApplicationProperties(WriteContext &, drawing::AbstractShape *) { }
    virtual void writeClickAction(WriteContext &, drawing::AbstractShape *) { }
};

// Values. A colour or fill is read from the element that holds it (a:srgbClr .., a:solidFill ..).
bool isColor(const xml::Reader &);
bool isFill(const xml::Reader &);
drawing::Color readColor(ReadContext &);
drawing::Color readColorInside(ReadContext &); ///< the first colour within the element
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
void writeOutline(WriteContext &, const char *name, const drawing::Outline &);
void writeEffects(WriteContext &, const drawing::EffectList &);
void writeGeometry(WriteContext &, const drawing::Geometry2D &);
void writeScene3D(WriteContext &, const drawing::Scene3D &);
void writeShape3D(WriteContext &, const drawing::Shape3D &);
void writeShapeStyle(WriteContext &, const char *name, const drawing::ShapeStyle &);

// Shapes. Shape properties are transform, geometry, fill, line, effects and 3-D; a text body has properties,
// list style and paragraphs.
void readShapeProperties(ReadContext &, drawing::AbstractShape *);
void readTextBody(ReadContext &, drawing::AbstractTextFrame *);
/// All shapes of a group or tree, appended at its end; ids become free ones where they are taken.
void readShapes(ReadContext &, drawing::GroupShape *parent);

void writeShapeProperties(WriteContext &, const char *name, drawing::AbstractShape *);
void writeTextBody(WriteContext &, const char *name, drawing::AbstractTextFrame *);
void writeShapes(WriteContext &, const char *name, drawing::GroupShape *group);

// Themes.
bool readTheme(ReadContext &, drawing::ThemeBaseStyles &);
void writeTheme(WriteContext &, const QString &name, const drawing::ThemeBaseStyles &);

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
