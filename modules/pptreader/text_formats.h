#pragma once
// Formats of characters and paragraphs as binary files state them: only what a bit of the mask names is there.
#include "modules/pptreader/records.h"

#include <array>

namespace ppt {

struct KTextSpecInfoAccImpl {
    int number = 0; ///< 0: not stated
    bool isChecked = true; ///< for mistakes

    void read(Cursor &c);
};

struct KSpanPropImp {
    enum Mask : uint32_t {
        Bold = 1,
        Italic = 2,
        Underline = 4,
        Shadow = 0x10,
        Emboss = 0x200,
        Styles = 0x3EB7,
        Font = 0x10000,
        Size = 0x20000,
        Color = 0x40000,
        Position = 0x80000,
        OldAsianFont = 0x200000,
        AnsiFont = 0x400000,
        SymbolFont = 0x800000
    };
    uint32_t mask = 0;
    int styles = 0, font = 0, asianFont = 0, symbolFont = 0;
    int size = 0; ///< points
    int position = 0; ///< per cent of the size, above the line
    uint32_t color = 0;
    KTextSpecInfoAccImpl language; ///< of texts

    bool has(Mask bit) const { return mask & bit; }
    void read(Cursor &c);
    /// Takes over what the other one states.
    void merge(const KSpanPropImp &other);
    /// States only what the other one doesn't say as well.
    void leaveOut(const KSpanPropImp &other);
};

struct Tab {
    int position, kind;
    bool operator==(const Tab &other) const { return position == other.position && kind == other.kind; }
};

/// What later versions added: numbers, and pictures as bullets.
struct LaterBullet {
    int scheme = -1, first = 1; ///< of numbers
    int picture = -1;

    explicit operator bool() const { return scheme >= 0 || picture >= 0; }
    bool operator==(const LaterBullet &other) const { return scheme == other.scheme && first == other.first && picture == other.picture; }
    void read(Cursor &c);
};

struct KParaPropImp {
    enum Mask : uint32_t {
        HasBullet = 1,
        BulletHasFont = 2,
        BulletHasColor = 4,
        BulletHasSize = 8,
        BulletFont = 0x10,
        BulletColor = 0x20,
        BulletSize = 0x40,
        BulletChar = 0x80,
        OfBullet = 0xFF,
        LeftMargin = 0x100,
        Indent = 0x400,
        Align = 0x800,
        LineSpacing = 0x1000,
        SpaceBefore = 0x2000,
        SpaceAfter = 0x4000,
        DefaultTab = 0x8000,
        FontAlign = 0x10000,
        AsianBreaks = 0x20000,
        KeepsWords = 0x40000,
        HangingMarks = 0x80000,
        Wrapping = AsianBreaks | KeepsWords | HangingMarks,
        Tabs = 0x100000,
        Direction = 0x200000
    };
    uint32_t mask = 0;
    int bulletFlags = 0, bulletFont = 0;
    int bulletSize = 0; ///< per cent of the text's; below 0: points
    ushort bulletChar = 0;
    uint32_t bulletColor = 0;
    int align = 0, lineSpacing = 0, spaceBefore = 0, spaceAfter = 0, fontAlign = 0, direction = 0;
    int leftMargin = 0, indent = 0, defaultTab = 0; ///< of the following lines and of the first; 576 to an inch
    int wrapping = 0; ///< from the lowest bit on, in the order of the mask
    std::vector<Tab> tabs;
    LaterBullet later;

    bool has(Mask bit) const { return mask & bit; }
    void read(Cursor &c);
    void merge(const KParaPropImp &other);
    void leaveOut(const KParaPropImp &other);
};

struct LevelFormat {
    KParaPropImp paragraph;
    KSpanPropImp characters;
};
using TextLevels = std::array<LevelFormat, 5>;

/// The kinds of texts, by which they find their formats.
enum TextKind : int {
    TitleText = 0,
    BodyText = 1,
    NotesText = 2,
    OtherText = 4,
    CenteredBody = 5,
    CenteredTitle = 6,
    HalfBody = 7,
    QuarterBody = 8,
    TextKinds
};
/// What those from CenteredBody on build upon.
constexpr TextKind kindBelow(int kind) { return kind == CenteredTitle ? TitleText : BodyText; }
/// Of a master or of the document's defaults, with what the kinds build upon.
using TextStyles = std::array<TextLevels, TextKinds>;
TextStyles readTextStyles(const Record &owner, const TextStyles &defaults = {});

/// In the order in which old files number them.
constexpr const char *kNumberingSchemes[] = { "alphaLcPeriod", "alphaUcPeriod", "arabicParenR", "arabicPeriod",
    "romanLcParenBoth", "romanLcParenR", "romanLcPeriod", "romanUcPeriod", "alphaLcParenBoth", "alphaLcParenR",
    "alphaUcParenBoth", "alphaUcParenR", "arabicParenBoth", "arabicPlain", "romanUcParenBoth", "romanUcParenR",
    "ea1ChsPlain", "ea1ChsPeriod", "circleNumDbPlain", "circleNumWdWhitePlain", "circleNumWdBlackPlain", "ea1ChtPlain",
    "ea1ChtPeriod", "arabic1Minus", "arabic2Minus", "hebrew2Minus", "ea1JpnKorPlain", "ea1JpnKorPeriod",
    "arabicDbPlain", "arabicDbPeriod", "thaiAlphaPeriod", "thaiAlphaParenR", "thaiAlphaParenBoth", "thaiNumPeriod",
    "thaiNumParenR", "thaiNumParenBoth", "hindiAlphaPeriod", "hindiNumPeriod", "ea1JpnChsDbPeriod", "hindiNumParenR",
    "hindiAlpha1Period" };

/// Of the paragraphs of a text, in its order.
std::vector<LaterBullet> readLaterBullets(const Record &styles);

}
