#pragma once
#include <QPainterPath>

namespace zpt {

/// All areas that a drawing fills, as one. A single path comes back as it was written.
QPainterPath svgOutline(const QByteArray &markup, const QRectF &viewBox);

}
