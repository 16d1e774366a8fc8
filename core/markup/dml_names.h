#pragma once
// Words of the drawing markup for our enumerations, and its ways to write numbers. For the codec's own use.
#include "core/drawing/angle.h"
#include "core/markup/dml.h"
#include "core/text/text_ids.h"

#include <algorithm>
#include <iterator>
#include <limits>

namespace dml {

using namespace xml::literals;

/// The enumerator whose word the attribute holds. The words of a table stand at their enumerator's number.
template <class E, size_t N>
E named(const xml::Reader &xml, uint64_t attribute, const char *const (&words)[N], E missing)
{
    const std::string_view value = xml.raw(attribute);
    for (size_t i = 0; i < N && !value.empty(); ++i) {
        if (value == words[i])
            return E(i);
    }
    return missing;
}

template <size_t N>
const char *word(const char *const (&words)[N], int value)
{
    return value >= 0 && size_t(value) < N ? words[value] : words[0];
}

/// The usual sign of lists.
constexpr int kDot = 0x2022;

/// 1.0 = 100 %, written as 100000 or "100%".
double fraction(const xml::Reader &, uint64_t attribute, double missing = 0);
/// EMU, written as such or as "2.5cm".
double length(const xml::Reader &, uint64_t attribute, double missing = 0);
inline drawing::Angle angle(const xml::Reader &xml, uint64_t attribute, int missing = 0)
{
    constexpr int64_t Most = std::numeric_limits<int>::max();
    return drawing::Angle(int(std::clamp(xml.integer(attribute, missing), -Most, Most)));
}

constexpr double WidestLine = 20116800; ///< EMU, as files may say

int64_t fractionOut(double value);
int64_t lengthOut(double emu);

/// Stands before paragraphs without a bullet where other programs need one, and has hardly any room: with none at all,
/// they give it their usual one.
constexpr QChar kInvisibleBullet(0x200B);
constexpr int kInvisibleRoom = 360; // EMU

/// Marks shapes with several columns that grow with their text here, though their file says they don't.
constexpr char kGrowsInColumns[] = "{5E2C7A14-93BD-4F68-A1C0-2D7E46F8B935}";

/// "datetime1" to "datetime13"; what follows them is the short date of the reader's language.
constexpr int kDateFormats = 13, kShortDate = 16;

constexpr const char *kFlips[] = { "none", "x", "y", "xy" };
constexpr const char *kAlignments[] = { "tl", "t", "tr", "l", "ctr", "r", "bl", "b", "br" };
constexpr const char *kHatches[] = { "horz", "vert", "dnDiag", "upDiag", "cross", "diagCross", "pct5", "pct10", "pct20",
    "pct25", "pct30", "pct40", "pct50", "pct60", "pct70", "pct75", "pct80", "pct90", "ltDnDiag", "ltUpDiag", "dkDnDiag",
    "dkUpDiag", "wdDnDiag", "wdUpDiag", "ltVert", "ltHorz", "narVert", "narHorz", "dkVert", "dkHorz", "dashDnDiag",
    "dashUpDiag", "dashHorz", "dashVert", "smConfetti", "lgConfetti", "zigZag", "wave", "diagBrick", "horzBrick",
    "weave", "plaid", "divot", "dotGrid", "dotDmnd", "shingle", "trellis", "sphere", "smGrid", "smCheck", "lgCheck",
    "openDmnd", "solidDmnd", "", "", "lgGrid" };
constexpr const char *kCaps[] = { "flat", "rnd", "sq" };
constexpr const char *kCompounds[] = { "sng", "dbl", "thickThin", "thinThick", "tri" };
constexpr const char *kDashes[] = { "solid", "dot", "dash", "lgDash", "dashDot", "lgDashDot", "lgDashDotDot", "sysDash",
    "sysDot", "sysDashDot", "sysDashDotDot" };
constexpr const char *kLineEnds[] = { "none", "triangle", "stealth", "diamond", "oval", "arrow" };
constexpr const char *kSizes[] = { "sm", "med", "lg" };
constexpr const char *kBlendModes[] = { "over", "mult", "screen", "darken", "lighten" };
constexpr const char *kLightDirections[] = { "b", "bl", "br", "l", "r", "t", "tl", "tr" };
constexpr const char *kBevels[] = { "angle", "artDeco", "circle", "convex", "coolSlant", "cross", "divot", "hardEdge",
    "relaxedInset", "riblet", "slope", "softRound" };
constexpr const char *kMaterials[] = { "clear", "dkEdge", "flat", "legacyMatte", "legacyMetal", "legacyPlastic",
    "legacyWireframe", "matte", "metal", "plastic", "powder", "softEdge", "softmetal", "translucentPowder",
    "warmMatte" };

/// Character properties that files write as they are.
struct RunNumber {
    const char *name;
    uint64_t token;
    uint32_t property; ///< Chp
    bool isSwitch = true;
};
constexpr RunNumber kRunNumbers[] = { { "kumimoji", "kumimoji"_x, Chp::AutoRotateNumbers }, { "b", "b"_x, Chp::Bold },
    { "i", "i"_x, Chp::Italic }, { "kern", "kern"_x, Chp::Kerning, false }, { "spc", "spc"_x, Chp::Spacing, false },
    { "normalizeH", "normalizeH"_x, Chp::NormalizeHeight }, { "noProof", "noProof"_x, Chp::Proofing } };

/// The words stand beside their number where numbers are no plain sequence.
struct CodeWord {
    const char *word;
    int code;
};

template <size_t N>
int coded(const xml::Reader &xml, uint64_t attribute, const CodeWord (&words)[N], int missing)
{
    const std::string_view value = xml.raw(attribute);
    for (const CodeWord &entry : words) {
        if (value == entry.word)
            return entry.code;
    }
    return missing;
}

template <size_t N>
const char *codeWord(const CodeWord (&words)[N], int code)
{
    for (const CodeWord &entry : words) {
        if (entry.code == code)
            return entry.word;
    }
    return words[0].word;
}

constexpr CodeWord kUnderlines[] = { { "none", 0 }, { "sng", 1 }, { "words", 2 }, { "dbl", 3 }, { "heavy", 4 },
    { "dotted", 5 }, { "dottedHeavy", 20 }, { "dash", 7 }, { "dashHeavy", 23 }, { "dashLong", 39 },
    { "dashLongHeavy", 55 }, { "dotDash", 9 }, { "dotDashHeavy", 25 }, { "dotDotDash", 10 }, { "dotDotDashHeavy", 26 },
    { "wavy", 11 }, { "wavyHeavy", 27 }, { "wavyDbl", 43 } };
constexpr CodeWord kParagraphAlignments[] = { { "l", 1 }, { "ctr", 2 }, { "r", 3 }, { "just", 4 }, { "justLow", 9 },
    { "dist", 5 }, { "thaiDist", 10 } };
constexpr CodeWord kNumberings[] = { { "arabicPeriod", 3 }, { "alphaLcPeriod", 0 }, { "alphaUcPeriod", 1 },
    { "arabicParenR", 2 }, { "romanLcParenBoth", 4 }, { "romanLcParenR", 5 }, { "romanLcPeriod", 6 },
    { "romanUcPeriod", 7 }, { "alphaLcParenBoth", 8 }, { "alphaLcParenR", 9 }, { "alphaUcParenBoth", 10 },
    { "alphaUcParenR", 11 }, { "arabicParenBoth", 12 }, { "arabicPlain", 13 }, { "romanUcParenBoth", 14 },
    { "romanUcParenR", 15 }, { "ea1ChsPlain", 16 }, { "ea1ChsPeriod", 17 }, { "circleNumDbPlain", 18 },
    { "circleNumWdWhitePlain", 19 }, { "circleNumWdBlackPlain", 20 }, { "ea1ChtPlain", 21 }, { "ea1ChtPeriod", 22 },
    { "arabicDbPlain", 26 }, { "arabicDbPeriod", 27 }, { "hindiAlpha1Period", 28 }, { "hindiNumParenR", 30 },
    { "hindiAlphaPeriod", 31 }, { "hindiNumPeriod", 32 }, { "arabic1Minus", 33 }, { "arabic2Minus", 24 },
    { "hebrew2Minus", 25 }, { "ea1JpnKorPeriod", 36 }, { "ea1JpnKorPlain", 29 }, { "ea1JpnChsDbPeriod", 38 },
    { "thaiAlphaParenBoth", 39 }, { "thaiAlphaParenR", 40 }, { "thaiAlphaPeriod", 41 }, { "thaiNumParenBoth", 42 },
    { "thaiNumParenR", 43 }, { "thaiNumPeriod", 44 } };
constexpr const char *kBaselines[] = { "auto", "t", "ctr", "b", "base" };
constexpr const char *kStrikes[] = { "noStrike", "sngStrike", "dblStrike" };
constexpr const char *kCapitals[] = { "none", "small", "all" };
constexpr const char *kTabs[] = { "l", "ctr", "r", "dec" };

constexpr const char *kAnchors[] = { "t", "ctr", "b", "just", "dist" };
constexpr const char *kVerticals[] = { "horz", "vert", "vert270", "wordArtVert", "eaVert", "mongolianVert",
    "wordArtVertRtl" };
constexpr const char *kHorOverflows[] = { "overflow", "clip" };
constexpr const char *kVerOverflows[] = { "overflow", "ellipsis", "clip" };

}
