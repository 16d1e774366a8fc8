#pragma once
// Operations on pixels: blurring, and the recolouring of pictures.
#include "core/drawing/color.h"

#include <QImage>

namespace zpt {
class VariantImage;
}

namespace drawing {

class Effects;

/// How opaque the pixels of a picture with premultiplied colours are.
QImage alphaOf(const QImage &image);

/// Softens a picture of 8-bit alpha or of premultiplied colours. An edge spreads over radius pixels to each side.
void blur(QImage &image, double radius);

/// The picture with its effects applied one after the other: grey, duotone, brightness, transparency …
/// Keeps the size. Cached, since photos are large and shown often.
QImage recolored(const QImage &image, const Effects &effects, const Color::InterpretingDelegation &scheme);
/// The same with about as many pixels as wanted.
QImage recolored(const zpt::VariantImage &picture, const QSize &wanted, const Effects &effects, const Color::InterpretingDelegation &scheme);
/// The same for a picture of its own, on any thread: nothing is cached. Leaves plain ARGB.
void recolor(QImage &image, const Effects &effects, const Color::InterpretingDelegation &scheme);

}
