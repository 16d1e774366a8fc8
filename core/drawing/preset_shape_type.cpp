/*
 * Translates between preset shape types and their names in files, in both directions from one
 * table. A type is the index of its name, with the text warps right behind the shapes, and the
 * reverse lookup is a hash filled from the same table on first use. TextNoShape has no place in
 * the table, so both functions treat it apart and must agree on its name.
 */
#include "core/drawing/preset_shape_type.h"

#include <QHash>

namespace drawing {

// In the order of PresetShapeType.
static constexpr const char *kNames[PresetShapeCount + TextWarpCount] = {
    "line", "lineInv", "triangle", "rtTriangle", "rect", "diamond", "parallelogram", "trapezoid",
    "nonIsoscelesTrapezoid", "pentagon", "hexagon", "heptagon", "octagon", "decagon", "dodecagon", "star4", "star5",
    "star6", "star7", "star8", "star10", "star12", "star16", "star24", "star32", "roundRect", "round1Rect",
    "round2SameRect", "round2DiagRect", "snipRoundRect", "snip1Rect", "snip2SameRect", "snip2DiagRect", "plaque",
    "ellipse", "teardrop", "homePlate", "chevron", "pieWedge", "pie", "blockArc", "donut", "noSmoking", "rightArrow",
    "leftArrow", "upArrow", "downArrow", "stripedRightArrow", "notchedRightArrow", "bentUpArrow", "leftRightArrow",
    "upDownArrow", "leftUpArrow", "leftRightUpArrow", "quadArrow", "leftArrowCallout", "rightArrowCallout",
    "upArrowCallout", "downArrowCallout", "leftRightArrowCallout", "upDownArrowCallout", "quadArrowCallout",
    "bentArrow", "uturnArrow", "circularArrow", "leftCircularArrow", "leftRightCircularArrow", "curvedRightArrow",
    "curvedLeftArrow", "curvedUpArrow", "curvedDownArrow", "swooshArrow", "cube", "can", "lightningBolt", "heart",
    "sun", "moon", "smileyFace", "irregularSeal1", "irregularSeal2", "foldedCorner", "bevel", "frame", "halfFrame",
    "corner", "diagStripe", "chord", "arc", "leftBracket", "rightBracket", "leftBrace", "rightBrace", "bracketPair",
    "bracePair", "straightConnector1", "bentConnector2", "bentConnector3", "bentConnector4", "bentConnector5",
    "curvedConnector2", "curvedConnector3", "curvedConnector4", "curvedConnector5", "callout1", "callout2",
    "callout3", "accentCallout1", "accentCallout2", "accentCallout3", "borderCallout1", "borderCallout2",
    "borderCallout3", "accentBorderCallout1", "accentBorderCallout2", "accentBorderCallout3", "wedgeRectCallout",
    "wedgeRoundRectCallout", "wedgeEllipseCallout", "cloudCallout", "cloud", "ribbon", "ribbon2", "ellipseRibbon",
    "ellipseRibbon2", "leftRightRibbon", "verticalScroll", "horizontalScroll", "wave", "doubleWave", "plus",
    "flowChartProcess", "flowChartDecision", "flowChartInputOutput", "flowChartPredefinedProcess",
    "flowChartInternalStorage", "flowChartDocument", "flowChartMultidocument", "flowChartTerminator",
    "flowChartPreparation", "flowChartManualInput", "flowChartManualOperation", "flowChartConnector",
    "flowChartPunchedCard", "flowChartPunchedTape", "flowChartSummingJunction", "flowChartOr", "flowChartCollate",
    "flowChartSort", "flowChartExtract", "flowChartMerge", "flowChartOfflineStorage", "flowChartOnlineStorage",
    "flowChartMagneticTape", "flowChartMagneticDisk", "flowChartMagneticDrum", "flowChartDisplay", "flowChartDelay",
    "flowChartAlternateProcess", "flowChartOffpageConnector", "actionButtonBlank", "actionButtonHome",
    "actionButtonHelp", "actionButtonInformation", "actionButtonForwardNext", "actionButtonBackPrevious",
    "actionButtonEnd", "actionButtonBeginning", "actionButtonReturn", "actionButtonDocument", "actionButtonSound",
    "actionButtonMovie", "gear6", "gear9", "funnel", "mathPlus", "mathMinus", "mathMultiply", "mathDivide",
    "mathEqual", "mathNotEqual", "cornerTabs", "squareTabs", "plaqueTabs", "chartX", "chartStar", "chartPlus",
    "textArchDown", "textArchDownPour", "textArchUp", "textArchUpPour", "textButton", "textButtonPour", "textCanDown",
    "textCanUp", "textCascadeDown", "textCascadeUp", "textChevron", "textChevronInverted", "textCircle",
    "textCirclePour", "textCurveDown", "textCurveUp", "textDeflate", "textDeflateBottom", "textDeflateInflate",
    "textDeflateInflateDeflate", "textDeflateTop", "textDoubleWave1", "textFadeDown", "textFadeLeft", "textFadeRight",
    "textFadeUp", "textInflate", "textInflateBottom", "textInflateTop", "textPlain", "textRingInside",
    "textRingOutside", "textSlantDown", "textSlantUp", "textStop", "textTriangle", "textTriangleInverted",
    "textWave1", "textWave2", "textWave4",
};

// Empty for a type that is neither a preset shape, a text warp nor TextNoShape, so callers have to
// expect types without a name.
QByteArray presetShapeName(PresetShapeType type)
{
    if (type == TextNoShape)
        return "textNoShape";
    // The check keeps the index within the table, as other values of the enum would read beyond
    // it. For example, type 4 gives "rect". The name is copied, so the caller may change it.
    return isPresetShape(type) || isTextWarp(type) ? QByteArray(kNames[type]) : QByteArray();
}

// Names must match exactly, also in upper and lower case. An unknown or empty name gives
// ShapeCustom instead of an error.
PresetShapeType presetShapeTypeFromName(const QByteArray &name)
{
    // Filled once, at the first call; C++ lets other threads wait until it is ready, and
    // afterwards it is only read.
    static const QHash<QByteArray, int> numbers = [] {
        QHash<QByteArray, int> hash;
        // Each entry needs a name of its own: of two equal ones the later number would win. An
        // entry left out at the end of the table would be null and enter the hash as the empty
        // name, which then no longer led to ShapeCustom.
        for (int i = 0; i < PresetShapeCount + TextWarpCount; ++i)
            hash.insert(kNames[i], i);
        // Added by hand as the loop can't reach it; without it the name written by
        // presetShapeName() would be read back as ShapeCustom.
        hash.insert("textNoShape", TextNoShape);
        return hash;
    }();
    // The hash holds plain numbers from the loop, so the result is cast back: "triangle" gives 2.
    return PresetShapeType(numbers.value(name, ShapeCustom));
}

}
