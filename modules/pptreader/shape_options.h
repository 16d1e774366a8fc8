#pragma once
// The formats of a drawn shape: numbered properties, of which a file holds those that differ from the usual.
#include "modules/pptreader/part.h"

namespace ppt {

/// What people can't do with a shape.
enum ProtectionBit : int {
    NoGrouping = 1, NoAdjusting = 2, NoEditingOfPoints = 8, NoSelecting = 0x20, NoMoving = 0x40, NoOtherAspect = 0x80, NoTurning = 0x100
};

enum Option : int {
    Rotation = 4,
    Protection = 127,
    TextLeft = 129,
    TextTop,
    TextRight,
    TextBottom,
    TextWrap,
    TextAnchor = 135,
    TextFlow,
    TextTurns, ///< by quarters
    TextSwitches = 191,
    ArtText = 192,
    ArtTextAlign = 194,
    ArtTextSize = 195,
    ArtTextFont = 197,
    ArtTextSwitches = 255,
    CropTop = 256,
    CropBottom,
    CropLeft,
    CropRight,
    PictureNumber,
    PictureFile,
    PictureLink, ///< what the file is to the picture
    PictureClearColor = 263,
    PictureContrast,
    PictureBrightness,
    PictureObject = 267, ///< number of the file behind it
    PictureSwitches = 319,
    SpaceLeft = 320,
    SpaceTop,
    SpaceRight,
    SpaceBottom,
    PathKind,
    Vertices,
    Segments,
    FirstAdjustment,
    Sites = 337, ///< where connectors dock
    Formulas = 342, ///< of places that aren't fixed
    SitesKind = 344,
    FillType = 384,
    FillColor,
    FillOpacity,
    FillBackColor,
    FillBackOpacity,
    FillPicture = 390,
    FillAngle = 395,
    FillFocus,
    FillToLeft,
    FillToTop,
    FillToRight,
    FillToBottom,
    FillStops = 407,
    FillSwitches = 447,
    LineColor = 448,
    LineOpacity,
    LineBackColor,
    LineType = 452, ///< 0: plain
    LinePicture,
    LineWidth = 459,
    LineStyle = 461,
    LineDashes = 462,
    LineStart = 464,
    LineEnd,
    LineStartWidth,
    LineStartLength,
    LineEndWidth,
    LineEndLength,
    LineJoin,
    LineCap,
    LineSwitches = 511,
    ShadowColor = 513,
    ShadowOpacity = 516,
    ShadowX,
    ShadowY,
    ShadowSwitches = 575,
    DepthInFront = 644,
    DepthBehind,
    DepthColor = 647,
    DepthSwitches = 703,
    ViewX = 715,
    ViewY,
    SlantAngle = 720,
    SlantAmount,
    ViewSwitches = 767,
    MasterShape = 769, ///< which a placeholder follows; 0: none
    ConnectorStyle = 771, ///< straight, bent, curved
    ShapeName = 896,
    ShapeDescription = 897,
    TableSwitches = 927,
    TableRows = 928,
    KeptPackage = 937,
    OldDiagram = 1280, ///< of a group: 1 when the program laid its shapes out
    ShapeSwitches = 959
};

class VynShapePropDataImpl {
public:
    /// What is known already wins.
    void add(const Record &options);
    void add(int option, const QByteArray &data);

    bool has(int option) const { return m_values.contains(option); }
    uint32_t value(int option, uint32_t usual = 0) const { return m_values.value(option, usual); }
    /// 65536 is one.
    double fraction(int option, double usual) const;
    /// Leaves out the kinds of formats that say the same as those above: so changes there are seen here, too.
    void prunePlaceholderProperties(const VynShapePropDataImpl &above);
    QByteArray data(int option) const { return m_data.value(option); }
    QString text(int option) const;
    /// Several switches share a property, each with a bit that says whether it counts.
    bool isSet(int option, int bit) const { return value(option) & uint32_t(bit) << 16; }
    bool isOn(int option, int bit, bool usual) const;

private:
    QHash<int, uint32_t> m_values;
    QHash<int, QByteArray> m_data;
};

/// Whether a shape has what it doesn't mention: from what it follows, or as all new shapes do.
enum class Unstated { Inherited, Usual };

void writeFill(Part &part, const VynShapePropDataImpl &options, Unstated unstated);
/// What lies behind it shows through other shapes.
bool isLikeBackground(const VynShapePropDataImpl &options);
/// Neither white nor empty.
bool hasContrastFill(const Part &part, const VynShapePropDataImpl &options);
/// Of its fill, as texts keep colours.
uint32_t shapeFillColour(const VynShapePropDataImpl &options);
/// Also as the border of a table cell, which has a name of its own.
void writeLine(Part &part, const VynShapePropDataImpl &options, Unstated unstated, const char *name = "a:ln");
void writeShadow(Part &part, const VynShapePropDataImpl &options);
/// As a block that the shape is the front of.
void writeDepth(Part &part, const VynShapePropDataImpl &options);
/// Word of the direction in which lines follow each other; empty when it isn't stated.
const char *textDirection(const VynShapePropDataImpl &options);
/// What a:blip holds: a colour that isn't painted, brightness and the like.
void importPictureEffects(Part &part, const VynShapePropDataImpl &options);

}
