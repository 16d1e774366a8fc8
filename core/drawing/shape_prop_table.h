#pragma once
// The flat properties of shapes in old files. Each id has its kind in the top four bits.
#include "core/store/schema.h"

namespace drawing {

enum ShapeProperty : uint32_t {
    PropParent = 0xA0000000,
    PropPlaceholderFormats = 0xE0000002, ///< a placeholder without formats of its own
    PropMedia = 0xB0000005,
    PropAnchor = 7, PropRotation = 0xE000000A, ///< 1/65536 degree
    PropChildAnchor = 11, PropObjectMark = 0xE000000D,

    PropInsetLeft = 0xE0000015, PropInsetTop, PropInsetRight, PropInsetBottom, ///< EMU
    PropTextWrap = 0xE0000019, PropFontScale = 0xE000001A, PropTextAnchor = 0xE000001B, PropTextFlow = 0xE000001C,
    PropTextRotation = 0xE000001D, PropFitShape = 0xE0000022, PropFitText = 0xE0000023,
    PropSpaceLeft = 0xE0000025, PropSpaceTop, PropSpaceWidth, PropSpaceHeight, ///< of a group's children or a path
    PropVertices = 41, PropSegments = 42,

    PropFilled = 0xE0000042, PropFillKind = 0xE0000043, PropFillColor = 0xE0000044,
    PropFillOpacity = 0xE0000045, ///< 16.16
    PropFillBackColor = 0xE0000046, PropFillBackOpacity = 0xE0000047, PropFillAngle = 0xE0000048, ///< degrees, 16.16
    PropFillFocus = 0xE0000049, ///< per cent, -100 to 100
    PropFillToLeft = 0xE000004F, PropFillToTop = 0xE0000050, ///< 16.16
    PropFillPicture = 0xB0000053, PropTextureName = 0xF0000054,
    PropRotateFill = 0xE0000056, PropFillLockRatio = 0xE0000057, PropFillExplicit = 0xE0000059,
    PropRecolor = 0xE000005A,
    PropCropLeft = 0xE000005D, PropCropRight, PropCropTop, PropCropBottom, ///< 16.16

    PropLine = 0xE0000066, PropLineColor = 0xE0000067, PropLineOpacity = 0xE0000068, PropLineBackColor = 0xE0000069,
    PropLineFillKind = 0xE000006A, PropLineWidth = 0xE000006B, PropLineCompound = 0xE000006D, PropLineDash = 0xE000006E,
    PropHeadEnd = 0xE000006F, PropHeadWidth, PropHeadLength, PropTailEnd, PropTailWidth, PropTailLength,
    PropLineJoin = 0xE0000075, ///< 0 bevel, 1 miter, 2 round
    PropLineCap = 0xE0000076, ///< 0 round, 1 square, 2 flat

    PropShadow = 0xE0000089, PropShadowColor = 0xE000008B, PropShadowOpacity = 0xE000008D, PropShadowX = 0xE000008E,
    PropShadowY = 0xE000008F,
    PropExtrusionColor = 0xE00000AF, PropExtruded = 0xE00000B0, PropMaterial = 0xE00000BD,
    PropPicture = 0xB00000E8, PropPictureFlags = 0xE00000EA,
    PropBackgroundA = 0xE00000F8, PropBackgroundB = 0xE00000F9,
    PropInk = 267, PropDiagramNode = 0xE000010C, PropDiagramLayout = 0xE000010D
};

enum OldFillKind : int {
    OldFillSolid, OldFillPattern, OldFillTexture, OldFillPicture, OldFillShapePath = 5, OldFillCenterPath = 6,
    OldFillLinear = 7, OldFillBackground = 9,
    // What a shape of today answers, besides.
    FillKindLinear = 10, FillKindPath = 11, FillKindNone = 12
};

}

namespace drawing {

// Between the numbers of flat properties and those of the model.
int oldDash(int dashType);
int dashOfOld(int oldDash);
int oldCompound(int compoundLine);
int compoundOfOld(int oldCompound);
int oldCap(int cap);
int capOfOld(int oldCap);
int oldJoin(int join);
int joinOfOld(int oldJoin);

}

/// The schema of bags with these properties.
const KPropertySchema *getDefaultShapePropTable();
