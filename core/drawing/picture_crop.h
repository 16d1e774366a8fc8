#pragma once
#include "core/base/types.h"

#include <QRectF>

namespace drawing {

class AbstractShape;
class Fill;

/// What a shape shows of its picture: two rectangles in EMU, that of the shape and that of the whole picture behind it.
struct PictureCrop {
    explicit PictureCrop(const AbstractShape *shape);
    /// False for rectangles that are empty or too far from each other.
    bool store(AbstractShape *shape) const;
    /// The same part of the picture in a frame of other proportions: not stretched, and it fills that if it filled the old one.
    void takeFrame(const QRectF &room);

    QRectF frame, picture;
};

/// The photo in a shape, or a picture cut to a form, is turned or mirrored with it. Some programs leave it upright.
bool turnsItsPhoto(const AbstractShape *shape);
/// For them: a fill that stays upright and looks the same on the page.
Fill uprightPhoto(const AbstractShape *shape);

}
