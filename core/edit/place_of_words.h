#pragma once
#include <QRectF>

namespace drawing {

class ShapeVisual;

/// Small shapes keep a middle to be moved by, or written in.
constexpr double SmallPart = 0.2;

/// Where clicks on a shape are for its words, in its own coordinates, as is the length of a pixel. Beside them its line is
/// grabbed from both sides, as far as no word stands there.
QRectF placeOfWords(const ShapeVisual *visual, double pixel);

}
