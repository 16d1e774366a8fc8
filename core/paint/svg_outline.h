#pragma once
#include <QPainterPath>

class QSvgRenderer;

namespace zpt {

/// All areas that a drawing fills, as one. A single path comes back as it was written.
QPainterPath svgOutline(const QByteArray &markup, const QRectF &viewBox);

/// Pixels, on its longer side, for which a drawing is painted in about a second. A path that crosses itself in each row costs more than
/// all others together. Without such paths there is no limit; 0 where lines cross so often that no size helps. dashes: of all its lines.
int mostPixelsOfSvg(QSvgRenderer &renderer, double *dashes);

}
