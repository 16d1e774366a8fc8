#pragma once
#include "core/base/types.h"

#include <QRectF>

namespace drawing {

class AbstractShape;

/// What a shape shows of its picture: two rectangles in EMU, that of the shape and that of the whole picture behind it.
struct PictureCrop {
    explicit PictureCrop(const AbstractShape *shape);
    /// E_INVALIDARG for rectangles that are empty or too far from each other.
    HRESULT store(AbstractShape *shape) const;
    /// The same part of the picture in a frame of other proportions: not stretched, and it fills that if it filled the old one.
    void takeFrame(const QRectF &room);

    QRectF frame, picture;
};

}
