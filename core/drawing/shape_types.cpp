#include "core/drawing/shape_types.h"

#include <algorithm>
#include <iterator>

namespace drawing {

namespace {

/// Each built-in shape in old files and in scripts; -1 where there is none.
constexpr struct Row {
    PresetShapeType type;
    int old, api;
} kTypes[] = {
    { ShapeLine, 20, -1 }, { ShapeLineInv, -1, 183 }, { ShapeTriangle, 5, 7 }, { ShapeRtTriangle, 6, 8 },
    { ShapeRect, 1, 1 }, { ShapeDiamond, 4, 4 }, { ShapeParallelogram, 7, 2 }, { ShapeTrapezoid, 8, 3 },
    { ShapeNonIsoscelesTrapezoid, -1, 143 }, { ShapePentagon, 56, 12 }, { ShapeHexagon, 9, 10 },
    { ShapeHeptagon, -1, 145 }, { ShapeOctagon, 10, 6 }, { ShapeDecagon, -1, 144 }, { ShapeDodecagon, -1, 146 },
    { ShapeStar4, 187, 91 }, { ShapeStar5, 12, 92 }, { ShapeStar6, -1, 147 }, { ShapeStar7, -1, 148 },
    { ShapeStar8, 58, 93 }, { ShapeStar10, -1, 149 }, { ShapeStar12, -1, 150 }, { ShapeStar16, 59, 94 },
    { ShapeStar24, 92, 95 }, { ShapeStar32, 60, 96 }, { ShapeRoundRect, 2, 5 }, { ShapeRound1Rect, -1, 151 },
    { ShapeRound2SameRect, -1, 152 }, { ShapeRound2DiagRect, -1, 153 }, { ShapeSnipRoundRect, -1, 154 },
    { ShapeSnip1Rect, -1, 155 }, { ShapeSnip2SameRect, -1, 156 }, { ShapeSnip2DiagRect, -1, 157 },
    { ShapePlaque, 21, 28 }, { ShapeEllipse, 3, 9 }, { ShapeTeardrop, -1, 160 }, { ShapeHomePlate, 15, 51 },
    { ShapeChevron, 55, 52 }, { ShapePieWedge, -1, 175 }, { ShapePie, -1, 142 }, { ShapeBlockArc, 95, 20 },
    { ShapeDonut, 23, 18 }, { ShapeNoSmoking, 57, 19 }, { ShapeRightArrow, 13, 33 }, { ShapeLeftArrow, 66, 34 },
    { ShapeUpArrow, 68, 35 }, { ShapeDownArrow, 67, 36 }, { ShapeStripedRightArrow, 93, 49 },
    { ShapeNotchedRightArrow, 94, 50 }, { ShapeBentUpArrow, 90, 44 }, { ShapeLeftRightArrow, 69, 37 },
    { ShapeUpDownArrow, 70, 38 }, { ShapeLeftUpArrow, 89, 43 }, { ShapeLeftRightUpArrow, 182, 40 },
    { ShapeQuadArrow, 76, 39 }, { ShapeLeftArrowCallout, 77, 54 }, { ShapeRightArrowCallout, 78, 53 },
    { ShapeUpArrowCallout, 79, 55 }, { ShapeDownArrowCallout, 80, 56 }, { ShapeLeftRightArrowCallout, 81, 57 },
    { ShapeUpDownArrowCallout, 82, 58 }, { ShapeQuadArrowCallout, 83, 59 }, { ShapeBentArrow, 91, 41 },
    { ShapeUturnArrow, 101, 42 }, { ShapeCircularArrow, 99, 60 }, { ShapeLeftCircularArrow, -1, 176 },
    { ShapeLeftRightCircularArrow, -1, 177 }, { ShapeCurvedRightArrow, 102, 45 }, { ShapeCurvedLeftArrow, 103, 46 },
    { ShapeCurvedUpArrow, 104, 47 }, { ShapeCurvedDownArrow, 105, 48 }, { ShapeSwooshArrow, -1, 178 },
    { ShapeCube, 16, 14 }, { ShapeCan, 22, 13 }, { ShapeLightningBolt, 73, 22 }, { ShapeHeart, 74, 21 },
    { ShapeSun, 183, 23 }, { ShapeMoon, 184, 24 }, { ShapeSmileyFace, 96, 17 }, { ShapeIrregularSeal1, 71, 89 },
    { ShapeIrregularSeal2, 72, 90 }, { ShapeFoldedCorner, 65, 16 }, { ShapeBevel, 84, 15 }, { ShapeFrame, -1, 158 },
    { ShapeHalfFrame, -1, 159 }, { ShapeCorner, -1, 162 }, { ShapeDiagStripe, -1, 141 }, { ShapeChord, -1, 161 },
    { ShapeArc, 19, 25 }, { ShapeLeftBracket, 85, 29 }, { ShapeRightBracket, 86, 30 }, { ShapeLeftBrace, 87, 31 },
    { ShapeRightBrace, 88, 32 }, { ShapeBracketPair, 185, 26 }, { ShapeBracePair, 186, 27 },
    { ShapeStraightConnector1, 32, -1 }, { ShapeBentConnector2, 33, -1 }, { ShapeBentConnector3, 34, -1 },
    { ShapeBentConnector4, 35, -1 }, { ShapeBentConnector5, 36, -1 }, { ShapeCurvedConnector2, 37, -1 },
    { ShapeCurvedConnector3, 38, -1 }, { ShapeCurvedConnector4, 39, -1 }, { ShapeCurvedConnector5, 40, -1 },
    { ShapeCallout1, 41, 117 }, { ShapeCallout2, 42, 119 }, { ShapeCallout3, 43, 120 },
    { ShapeAccentCallout1, 44, 113 }, { ShapeAccentCallout2, 45, 115 }, { ShapeAccentCallout3, 46, 116 },
    { ShapeBorderCallout1, 47, 109 }, { ShapeBorderCallout2, 48, 111 }, { ShapeBorderCallout3, 49, 112 },
    { ShapeAccentBorderCallout1, 50, 121 }, { ShapeAccentBorderCallout2, 51, 123 },
    { ShapeAccentBorderCallout3, 52, 124 }, { ShapeWedgeRectCallout, 61, 105 },
    { ShapeWedgeRoundRectCallout, 62, 106 }, { ShapeWedgeEllipseCallout, 63, 107 }, { ShapeCloudCallout, 106, 108 },
    { ShapeCloud, -1, 179 }, { ShapeRibbon, 53, 98 }, { ShapeRibbon2, 54, 97 }, { ShapeEllipseRibbon, 107, 100 },
    { ShapeEllipseRibbon2, 108, 99 }, { ShapeLeftRightRibbon, -1, 140 }, { ShapeVerticalScroll, 97, 101 },
    { ShapeHorizontalScroll, 98, 102 }, { ShapeWave, 64, 103 }, { ShapeDoubleWave, 188, 104 }, { ShapePlus, 11, 11 },
    { ShapeFlowChartProcess, 109, 61 }, { ShapeFlowChartDecision, 110, 63 }, { ShapeFlowChartInputOutput, 111, 64 },
    { ShapeFlowChartPredefinedProcess, 112, 65 }, { ShapeFlowChartInternalStorage, 113, 66 },
    { ShapeFlowChartDocument, 114, 67 }, { ShapeFlowChartMultidocument, 115, 68 },
    { ShapeFlowChartTerminator, 116, 69 }, { ShapeFlowChartPreparation, 117, 70 },
    { ShapeFlowChartManualInput, 118, 71 }, { ShapeFlowChartManualOperation, 119, 72 },
    { ShapeFlowChartConnector, 120, 73 }, { ShapeFlowChartPunchedCard, 121, 75 },
    { ShapeFlowChartPunchedTape, 122, 76 }, { ShapeFlowChartSummingJunction, 123, 77 }, { ShapeFlowChartOr, 124, 78 },
    { ShapeFlowChartCollate, 125, 79 }, { ShapeFlowChartSort, 126, 80 }, { ShapeFlowChartExtract, 127, 81 },
    { ShapeFlowChartMerge, 128, 82 }, { ShapeFlowChartOfflineStorage, 129, 139 },
    { ShapeFlowChartOnlineStorage, 130, 83 }, { ShapeFlowChartMagneticTape, 131, 85 },
    { ShapeFlowChartMagneticDisk, 132, 86 }, { ShapeFlowChartMagneticDrum, 133, 87 },
    { ShapeFlowChartDisplay, 134, 88 }, { ShapeFlowChartDelay, 135, 84 }, { ShapeFlowChartAlternateProcess, 176, 62 },
    { ShapeFlowChartOffpageConnector, 177, 74 }, { ShapeActionButtonBlank, 189, 125 },
    { ShapeActionButtonHome, 190, 126 }, { ShapeActionButtonHelp, 191, 127 },
    { ShapeActionButtonInformation, 192, 128 }, { ShapeActionButtonForwardNext, 193, 130 },
    { ShapeActionButtonBackPrevious, 194, 129 }, { ShapeActionButtonEnd, 195, 132 },
    { ShapeActionButtonBeginning, 196, 131 }, { ShapeActionButtonReturn, 197, 133 },
    { ShapeActionButtonDocument, 198, 134 }, { ShapeActionButtonSound, 199, 135 },
    { ShapeActionButtonMovie, 200, 136 }, { ShapeGear6, -1, 172 }, { ShapeGear9, -1, 173 }, { ShapeFunnel, -1, 174 },
    { ShapeMathPlus, -1, 163 }, { ShapeMathMinus, -1, 164 }, { ShapeMathMultiply, -1, 165 },
    { ShapeMathDivide, -1, 166 }, { ShapeMathEqual, -1, 167 }, { ShapeMathNotEqual, -1, 168 },
    { ShapeCornerTabs, -1, 169 }, { ShapeSquareTabs, -1, 170 }, { ShapePlaqueTabs, -1, 171 },
    { ShapeChartX, -1, 180 }, { ShapeChartStar, -1, 181 }, { ShapeChartPlus, -1, 182 },
};

/// Text forms in the order of their old numbers.
constexpr PresetShapeType kWordArt[] = {
    TextPlain, TextStop, TextTriangle, TextTriangleInverted, TextChevron, TextChevronInverted, TextRingInside,
    TextRingOutside, TextArchUp, TextArchDown, TextCircle, TextButton, TextArchUpPour, TextArchDownPour,
    TextCirclePour, TextButtonPour, TextCurveUp, TextCurveDown, TextCascadeUp, TextCascadeDown, TextWave1, TextWave2,
    TextDoubleWave1, TextWave4, TextInflate, TextDeflate, TextInflateBottom, TextDeflateBottom, TextInflateTop,
    TextDeflateTop, TextDeflateInflate, TextDeflateInflateDeflate, TextFadeRight, TextFadeLeft, TextFadeUp,
    TextFadeDown, TextSlantUp, TextSlantDown, TextCanUp, TextCanDown,
};

constexpr int NotPrimitive = 138; // what scripts call a freeform

const Row *find(int Row::*member, int value)
{
    const Row *found
        = std::find_if(std::begin(kTypes), std::end(kTypes), [&](const Row &row) { return row.*member == value; });
    return value < 0 || found == std::end(kTypes) ? nullptr : found;
}

}

int oldShapeType(PresetShapeType type)
{
    if (type == ShapeCustom)
        return OldFreeform;
    if (isPresetShape(type))
        return kTypes[type].old;
    const auto *found = std::find(std::begin(kWordArt), std::end(kWordArt), type);
    return found == std::end(kWordArt) ? -1 : OldWordArtFirst + int(found - kWordArt);
}

PresetShapeType presetOfOldType(int oldType)
{
    if (oldType >= OldWordArtFirst && oldType <= OldWordArtLast)
        return kWordArt[oldType - OldWordArtFirst];
    if (oldType == OldPicture || oldType == OldTextBox || oldType == OldHostControl)
        return ShapeRect;
    const Row *row = oldType > OldFreeform ? find(&Row::old, oldType) : nullptr;
    return row ? row->type : ShapeCustom;
}

}

using namespace drawing;

/// Older programs tell more callouts apart than files do.
static int knownScriptType(int type)
{
    constexpr std::pair<int, int> Alike[] = { { 110, 109 }, { 114, 113 }, { 118, 117 }, { 122, 121 }, { 137, 106 } };
    const auto found = std::find_if(std::begin(Alike), std::end(Alike), [type](const auto &pair) { return pair.first == type; });
    return found == std::end(Alike) ? type : found->second;
}

HRESULT convertToDmlShapeType(int zavType, int *out)
{
    const Row *row = find(&Row::api, knownScriptType(zavType));
    if (!out || (!row && zavType != NotPrimitive))
        return E_INVALIDARG;
    *out = row ? row->type : ShapeCustom;
    return S_OK;
}

HRESULT DmlConvertToZavShapeType(int type, int *out)
{
    if (!out || (type != ShapeCustom && (!isPresetShape(type) || kTypes[type].api < 0)))
        return E_INVALIDARG;
    *out = type == ShapeCustom ? NotPrimitive : kTypes[type].api;
    return S_OK;
}

HRESULT OplConvertToZavShapeType(int oldType, int *out)
{
    const Row *row = oldType > OldFreeform ? find(&Row::old, oldType) : nullptr;
    if (!out || ((!row || row->api < 0) && oldType != OldFreeform))
        return E_INVALIDARG;
    *out = row ? row->api : NotPrimitive;
    return S_OK;
}
