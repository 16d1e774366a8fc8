#pragma once
// Names of the character and paragraph properties, and the small codes that they hold.
#include <cstdint>

struct KPropertySchema;

/// Character properties: ids of zav::KPropertyBag over getDefaultTextPropTable().
/// The top four bits of an id tell the kind of value; lengths are twips unless said otherwise.
namespace Chp {
enum Id : uint32_t {
    BaseStyle = 0xA0000000,
    History = 0xB0000001, ///< never copied with text
    Actions = 0xA0000002, ///< click and hover actions, hyperlink
    FontLatin = 0xE0000003, ///< font id, as the other three
    FontAsian = 0xE0000004, ///< -1 = none
    FontComplex = 0xE0000005, ///< -1 = none
    FontSymbol = 0xE0000006,
    ShareHint = 0xE0000007, ///< font id for characters that scripts share, -1 = none
    FontSize = 0xE0000008, ///< 0 counts as 360
    TextColor = 0xB0000009, ///< drawing::DlFill
    Bold = 0xE000000A,
    Italic = 0xE000000B,
    Underline = 0xE000000C, ///< TxUnderline
    Position = 0xE000000D, ///< per cent of the size, negative = subscript
    Emboss = 0xE000000E,
    Shadow = 0xE000000F,
    Language = 0xE0000010, ///< East Asian or main language
    Vanish = 0xE0000011,
    Outline = 0xB0000012, ///< drawing::DlOutline
    Effects = 0xB0000013, ///< drawing::DlEffectList
    Spacing = 0xE0000014, ///< 1/100 point
    NormalizeHeight = 0xE0000015,
    FieldId = 0xF0000016,
    FieldType = 0xE0000017, ///< TxFieldType
    FieldFormat = 0xF0000018,
    AltLanguage = 0xE0000019,
    Kerning = 0xE000001A, ///< smallest size that is kerned, 1/100 point; 0 = none
    ProgramMade = 0xE000001B,
    Kept1C = 0xE000001C,
    Kept1D = 0xE000001D,
    AutoRotateNumbers = 0xE000001E,
    Strike = 0xE000001F, ///< 0 none, 1 single, 2 double
    Capitals = 0xE0000020, ///< 0 none, 1 small, 2 all
    Kept21 = 0xE0000021,
    Kept22 = 0xE0000022,
    UnderlineFill = 0xB0000023, ///< drawing::DlTextUnderlineFill
    Highlight = 0xB0000024, ///< drawing::DlFill
    Proofing = 0xE0000025,
    EmbossGraph = 0xB0000026, ///< drawing::DlEffectDag
    Math = 0xE0000027, ///< non-zero: the run belongs to an equation
    MathScript = 0xE0000028,
    MathStyle = 0xE0000029,
    MathLiteral = 0xE000002A,
    MathNormal = 0xE000002B,
    MathBreak = 0xE000002C,
    MathStructure = 0xF000002D, ///< of a mark in an equation: what it begins or ends
};
constexpr int Count = 46;
}

/// Paragraph properties: ids of zav::KPropertyBag over getDefaultParaPropTable().
namespace Pap {
enum Id : uint32_t {
    BaseStyle = 0xA0000000,
    History = 0xB0000001,
    OwnBulletChar = 0xE0000002, ///< flags: the paragraph sets this part of its bullet itself
    OwnBulletFont = 0xE0000003,
    OwnBulletColor = 0xE0000004,
    OwnBulletSize = 0xE0000005,
    BulletChar = 0xE0000006, ///< UTF-16
    ListType = 0xE0000007, ///< TxListType
    ListId = 0xE0000008, ///< index into the stream's auto-number list
    BulletSize = 0xE0000009, ///< per cent of the text, 0 = 100; negative = fixed size, 1/100 point
    BulletColor = 0xB000000A, ///< drawing::DlTextBulletColor
    BulletFont = 0xB000000B, ///< drawing::DlTextBulletFont
    LineSpacing = 0xE000000C, ///< TxLineSpacing
    SpaceBefore = 0xE000000D, ///< TxParaSpace
    SpaceAfter = 0xE000000E, ///< TxParaSpace
    Alignment = 0xE000000F, ///< TxAlign
    Level = 0xE0000010, ///< outline level 0 to 8
    BaselineAlign = 0xE0000011, ///< TxBaselineAlign
    HangingPunctuation = 0xE0000012,
    Kinsoku = 0xE0000013, ///< East Asian rules for line ends
    BreakInWord = 0xE0000014,
    LeftIndent = 0xE0000015, ///< TxIndent
    FirstIndent = 0xE0000016, ///< TxIndent, relative to the left indent
    TabStops = 0x00000017, ///< TxTabStops
    RightIndent = 0xE0000018,
    RightToLeft = 0xE0000019, ///< bit 0
    BulletSizeFollowsText = 0xE000001A,
    DefaultRun = 0xA000001B, ///< a style that the runs of the paragraph follow
    IgnoredDefaultRun = 0xA000001C, ///< a style that they follow in some other programs only
    Kept1D = 0xE000001D,
    Kept1E = 0xE000001E,
    Kept1F = 0xF000001F,
};
constexpr int Count = 32;
}

/// The properties that a run in an equation carries and plain text must not.
constexpr uint32_t kMathProps[] = { Chp::Math, Chp::MathScript, Chp::MathStyle, Chp::MathLiteral, Chp::MathNormal,
    Chp::MathBreak, Chp::MathStructure };

/// Kinds and defaults of the character and of the paragraph properties. Made once, never changed.
const KPropertySchema *getDefaultTextPropTable();
const KPropertySchema *getDefaultParaPropTable();

/// Characters with a meaning of their own in a stream.
constexpr char16_t TxParagraphMark = 0x000D;
constexpr char16_t TxLineBreak = 0x000B;
constexpr char16_t TxTab = 0x0009;
constexpr char16_t TxFieldChar = 0x002A; ///< stands for a field where a filter is tied to its position

constexpr int TxDefaultFontSize = 360;
constexpr int TxMinFontSize = 20;
constexpr int TxMaxFontSize = 80000;
constexpr int TxMaxLevel = 8;

/// What a text is for; decides the styles that it follows.
enum TextStyleType {
    TextTypeTitle = 0,
    TextTypeBody = 1,
    TextTypeNotes = 2,
    TextTypeUnused = 3,
    TextTypeOther = 4,
    TextTypeCenterBody = 5,
    TextTypeCenterTitle = 6,
    TextTypeHalfBody = 7,
    TextTypeQuarterBody = 8,
};

enum TxListType { TxNoList = 0, TxBulletList = 1, TxNumberList = 2, TxPictureList = 3 };

enum TxAlign {
    TxAlignLeft = 1,
    TxAlignCenter = 2,
    TxAlignRight = 3,
    TxAlignJustify = 4,
    TxAlignDistribute = 5,
    TxAlignJustifyLow = 9,
    TxAlignThaiDistribute = 10,
};

enum TxBaselineAlign { TxBaselineAuto = 0, TxBaselineTop, TxBaselineCenter, TxBaselineBottom, TxBaselineRoman };

enum TxUnderline {
    TxUnderlineNone = 0,
    TxUnderlineSingle = 1,
    TxUnderlineWords = 2,
    TxUnderlineDouble = 3,
    TxUnderlineHeavy = 4,
    TxUnderlineDotted = 5,
    TxUnderlineDash = 7,
    TxUnderlineDotDash = 9,
    TxUnderlineDotDotDash = 10,
    TxUnderlineWave = 11,
    TxUnderlineDottedHeavy = 20,
    TxUnderlineDashHeavy = 23,
    TxUnderlineDotDashHeavy = 25,
    TxUnderlineDotDotDashHeavy = 26,
    TxUnderlineWaveHeavy = 27,
    TxUnderlineDashLong = 39,
    TxUnderlineWaveDouble = 43,
    TxUnderlineDashLongHeavy = 55,
};

enum TxFieldType { TxFieldNone = 0, TxFieldSlideNumber = 1, TxFieldDateFirst = 3, TxFieldDateLast = 15,
    TxFieldDateCustom = 0x12, TxFieldMath = 0x13 };

/// Line spacing as the property packs it.
namespace TxLineSpacing {
constexpr int lines(int percent) { return percent << 3; }
constexpr int twips(int value) { return value << 3 | 7; }
constexpr bool isTwips(int packed) { return (packed & 6) == 6; }
constexpr int amount(int packed) { return static_cast<int>(static_cast<uint32_t>(packed) >> 3); }
}

/// Space before and after a paragraph as the properties pack it.
namespace TxParaSpace {
constexpr int lines(int percent) { return percent << 2; }
constexpr int twips(int value) { return value << 2 | 2; }
constexpr bool isTwips(int packed) { return (packed & 2) != 0; }
constexpr int amount(int packed) { return static_cast<int>(static_cast<uint32_t>(packed) >> 2); }
}

/// The block behind Pap::TabStops. Positions are measured from the text's start edge, in the order of adding.
#pragma pack(push, 1)
struct TxTabStops {
    static constexpr int Max = 64;
    enum Kind { Left = 0, Center = 1, Right = 2, Decimal = 3 };

    int32_t defaultDistance = 1440;
    int16_t count = 0; ///< negative = none set
    int32_t positions[Max] = {};
    struct {
        int32_t kind = Left;
        int32_t reserved[3] = { 1, 1, 24 };
    } stops[Max];
};
#pragma pack(pop)
static_assert(sizeof(TxTabStops) == 1286, "copied as bytes");

/// Indents: 31 bits with sign; bit 31 set = counted in hundredths of a character.
namespace TxIndent {
constexpr int twips(int value) { return value & 0x7FFFFFFF; }
constexpr int amount(int packed) { return static_cast<int>(static_cast<uint32_t>(packed) << 1) >> 1; }
}
