#pragma once
// What lies under a point: as visuals find it, and as handlers are told.
#include "core/base/types.h"

class AbstractLayerControl;

enum HitKind : uint16_t {
    HitBackground = 1,
    HitSlide = 2,
    HitSlideList = 3,
    HitShape = 5, ///< also parts of tables
    HitChart = 6,
    HitText = 7, ///< also prompts and placeholder icons
    HitMotionPath = 8,
    HitDiagram = 9,
};

enum HitShapeCode : uint16_t {
    HitShapeBody = 0, ///< inside, or on the border band of a text frame
    HitRotate = 2,
    HitConnectorStart = 3,
    HitConnectorEnd = 4,
    HitAdjust = 5, ///< the first adjustment; the following count on from here
    HitTopLeft = 10,
    HitTop,
    HitTopRight,
    HitRight,
    HitBottomRight,
    HitBottom,
    HitBottomLeft,
    HitLeft,
    HitTableCell = 0x15,
    HitTableHoriBorder = 0x16,
    HitTableVertBorder = 0x17,
    HitTableRowLeft = 0x1A,
    HitTableColTop,
    HitTableRowRight,
    HitTableColBottom,
    HitDiagramText = 35,
};

/// Found by a visual. All zero: nothing. The object carries no reference and lasts until the next hit test.
struct ZavHitTest {
    unsigned short code = 0;
    unsigned short kind = 0;
    void *object = nullptr;
    AbstractLayerControl *control = nullptr;

    static constexpr unsigned short Nothing = 0xFFFF; ///< "no shape" in tests of a shape range
    bool isEmpty() const { return code == 0 && kind == 0 && !object && !control; }
};

/// Told to handlers: kind << 16 | code, with what the modifier keys add.
struct ZAV_HitTest {
    uint32_t code = 0;
    void *data = nullptr;
    void *control = nullptr;
};

constexpr uint32_t hitCode(uint32_t kind, uint32_t code)
{
    return kind << 16 | code;
}
constexpr uint32_t HitWithShift = 0x100, HitWithCtrl = 0x400;
constexpr uint32_t HitNothingOnSlide = 0x20000;
