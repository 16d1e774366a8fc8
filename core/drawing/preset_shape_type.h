/*
 * Gives the built-in shapes, the text warps and custom geometry one common row of numbers, and
 * sorts a number into its group by comparing it with the first and last of that group. Shapes come
 * first, warps follow directly, and together they index the table of definitions and the cache of
 * programs. The tests therefore depend on the order of the names in the enum: a name put into the
 * wrong place changes their answers without any error.
 */
#pragma once
// Numbers of the built-in shapes and text warps.
#include <QByteArray>

namespace drawing {

/// The kind of a shape's geometry. Files name the kinds, the program and its records use the numbers.
enum PresetShapeType : int {
    // The shapes run without a gap from 0 to 186, ShapeChartPlus, so that a type can serve as an
    // index. A kind inserted in the middle moves the numbers after it, and records written before
    // would then name other shapes.
    ShapeLine = 0, ShapeLineInv, ShapeTriangle, ShapeRtTriangle, ShapeRect, ShapeDiamond, ShapeParallelogram,
    ShapeTrapezoid, ShapeNonIsoscelesTrapezoid, ShapePentagon, ShapeHexagon, ShapeHeptagon, ShapeOctagon,
    ShapeDecagon, ShapeDodecagon, ShapeStar4, ShapeStar5, ShapeStar6, ShapeStar7, ShapeStar8, ShapeStar10,
    ShapeStar12, ShapeStar16, ShapeStar24, ShapeStar32, ShapeRoundRect, ShapeRound1Rect, ShapeRound2SameRect,
    ShapeRound2DiagRect, ShapeSnipRoundRect, ShapeSnip1Rect, ShapeSnip2SameRect, ShapeSnip2DiagRect, ShapePlaque,
    ShapeEllipse, ShapeTeardrop, ShapeHomePlate, ShapeChevron, ShapePieWedge, ShapePie, ShapeBlockArc, ShapeDonut,
    ShapeNoSmoking, ShapeRightArrow, ShapeLeftArrow, ShapeUpArrow, ShapeDownArrow, ShapeStripedRightArrow,
    ShapeNotchedRightArrow, ShapeBentUpArrow, ShapeLeftRightArrow, ShapeUpDownArrow, ShapeLeftUpArrow,
    ShapeLeftRightUpArrow, ShapeQuadArrow, ShapeLeftArrowCallout, ShapeRightArrowCallout, ShapeUpArrowCallout,
    ShapeDownArrowCallout, ShapeLeftRightArrowCallout, ShapeUpDownArrowCallout, ShapeQuadArrowCallout, ShapeBentArrow,
    ShapeUturnArrow, ShapeCircularArrow, ShapeLeftCircularArrow, ShapeLeftRightCircularArrow, ShapeCurvedRightArrow,
    ShapeCurvedLeftArrow, ShapeCurvedUpArrow, ShapeCurvedDownArrow, ShapeSwooshArrow, ShapeCube, ShapeCan,
    ShapeLightningBolt, ShapeHeart, ShapeSun, ShapeMoon, ShapeSmileyFace, ShapeIrregularSeal1, ShapeIrregularSeal2,
    ShapeFoldedCorner, ShapeBevel, ShapeFrame, ShapeHalfFrame, ShapeCorner, ShapeDiagStripe, ShapeChord, ShapeArc,
    ShapeLeftBracket, ShapeRightBracket, ShapeLeftBrace, ShapeRightBrace, ShapeBracketPair, ShapeBracePair,
    // Connectors form one block, 95 to 103, which isConnectorType tests by its two ends; a new
    // kind of connector must lie between them.
    ShapeStraightConnector1, ShapeBentConnector2, ShapeBentConnector3, ShapeBentConnector4, ShapeBentConnector5,
    ShapeCurvedConnector2, ShapeCurvedConnector3, ShapeCurvedConnector4, ShapeCurvedConnector5, ShapeCallout1,
    ShapeCallout2, ShapeCallout3, ShapeAccentCallout1, ShapeAccentCallout2, ShapeAccentCallout3, ShapeBorderCallout1,
    ShapeBorderCallout2, ShapeBorderCallout3, ShapeAccentBorderCallout1, ShapeAccentBorderCallout2,
    ShapeAccentBorderCallout3, ShapeWedgeRectCallout, ShapeWedgeRoundRectCallout, ShapeWedgeEllipseCallout,
    ShapeCloudCallout, ShapeCloud, ShapeRibbon, ShapeRibbon2, ShapeEllipseRibbon, ShapeEllipseRibbon2,
    ShapeLeftRightRibbon, ShapeVerticalScroll, ShapeHorizontalScroll, ShapeWave, ShapeDoubleWave, ShapePlus,
    ShapeFlowChartProcess, ShapeFlowChartDecision, ShapeFlowChartInputOutput, ShapeFlowChartPredefinedProcess,
    ShapeFlowChartInternalStorage, ShapeFlowChartDocument, ShapeFlowChartMultidocument, ShapeFlowChartTerminator,
    ShapeFlowChartPreparation, ShapeFlowChartManualInput, ShapeFlowChartManualOperation, ShapeFlowChartConnector,
    ShapeFlowChartPunchedCard, ShapeFlowChartPunchedTape, ShapeFlowChartSummingJunction, ShapeFlowChartOr,
    ShapeFlowChartCollate, ShapeFlowChartSort, ShapeFlowChartExtract, ShapeFlowChartMerge,
    ShapeFlowChartOfflineStorage, ShapeFlowChartOnlineStorage, ShapeFlowChartMagneticTape, ShapeFlowChartMagneticDisk,
    ShapeFlowChartMagneticDrum, ShapeFlowChartDisplay, ShapeFlowChartDelay, ShapeFlowChartAlternateProcess,
    ShapeFlowChartOffpageConnector, ShapeActionButtonBlank, ShapeActionButtonHome, ShapeActionButtonHelp,
    ShapeActionButtonInformation, ShapeActionButtonForwardNext, ShapeActionButtonBackPrevious, ShapeActionButtonEnd,
    ShapeActionButtonBeginning, ShapeActionButtonReturn, ShapeActionButtonDocument, ShapeActionButtonSound,
    ShapeActionButtonMovie, ShapeGear6, ShapeGear9, ShapeFunnel, ShapeMathPlus, ShapeMathMinus, ShapeMathMultiply,
    ShapeMathDivide, ShapeMathEqual, ShapeMathNotEqual, ShapeCornerTabs, ShapeSquareTabs, ShapePlaqueTabs,
    ShapeChartX, ShapeChartStar, ShapeChartPlus,

    // How text is bent to a shape.
    TextArchDown = 187, TextArchDownPour, TextArchUp, TextArchUpPour, TextButton, TextButtonPour, TextCanDown,
    TextCanUp, TextCascadeDown, TextCascadeUp, TextChevron, TextChevronInverted, TextCircle, TextCirclePour,
    TextCurveDown, TextCurveUp, TextDeflate, TextDeflateBottom, TextDeflateInflate, TextDeflateInflateDeflate,
    TextDeflateTop, TextDoubleWave1, TextFadeDown, TextFadeLeft, TextFadeRight, TextFadeUp, TextInflate,
    TextInflateBottom, TextInflateTop, TextPlain, TextRingInside, TextRingOutside, TextSlantDown, TextSlantUp,
    TextStop, TextTriangle, TextTriangleInverted, TextWave1, TextWave2, TextWave4,
    // One past the last warp, 226: the open end for isTextWarp and the first number without a
    // place in the table, so presetDefinition() gives a rectangle for it.
    TextNoShape = 227,

    // Lies beyond shapes and warps, so isPresetShape and isTextWarp both say no to it.
    ShapeCustom = 231,
    /// Shapes of the older markup carry that markup's type plus this.
    VmlShapeBase = 0x1000,
};

// Must stay one more than the last shape and equal to TextArchDown, else shapes and warps overlap
// or leave a hole.
constexpr int PresetShapeCount = 187;
// TextNoShape less TextArchDown: 227 - 187 = 40. A warp added to the enum needs this raised as
// well, else its definition isn't read.
constexpr int TextWarpCount = 40;

// Takes an int so that a number from a record can be tested before it is treated as a type; -1 and
// 187 both fail.
constexpr bool isPresetShape(int type) { return type >= 0 && type < PresetShapeCount; }
constexpr bool isTextWarp(int type) { return type >= TextArchDown && type < TextNoShape; }

/// The name in files, such as "roundRect"; empty for a number that has none.
QByteArray presetShapeName(PresetShapeType type);
/// ShapeCustom for an unknown name.
PresetShapeType presetShapeTypeFromName(const QByteArray &name);

constexpr bool isConnectorType(int type) { return type >= ShapeStraightConnector1 && type <= ShapeCurvedConnector5; }
/// Line and wedge callouts: shapes that point at something.
constexpr bool IsCallout(int type) { return type >= ShapeCallout1 && type <= ShapeCloudCallout; }
// The first twelve callouts, 104 to 115. The wedges and the cloud, 116 to 119, pass IsCallout
// alone, and the arrow callouts, 55 to 61, pass neither.
constexpr bool isLineCallout(int type) { return type >= ShapeCallout1 && type <= ShapeAccentBorderCallout3; }

}
