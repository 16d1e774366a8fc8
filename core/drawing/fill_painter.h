#pragma once
// Fills as brushes: every kind of fill can cover an area, a line or a glyph.
#include "core/drawing/fetcher.h"
#include "core/drawing/geometry_2d.h"

#include <QBrush>
#include <QPainterPath>

class QPainter;

namespace zpt {
class VariantImage;
}

namespace drawing {

/// The area that a fill is laid over. It may be larger than what is painted: a group, a table, the slide.
struct FillArea {
    QRectF rect;
    QTransform transform; ///< from the area's coordinates to those of the painter
    /// How the painter's coordinates will be turned and mirrored, for fills that stay upright.
    double rotation = 0;
    bool flipH = false, flipV = false;
    /// Where gradients of paths end; null takes that of the fill.
    const RelativeRectangle *focus = nullptr;
    /// For gradients that follow the outline; null takes the rectangle.
    const QPainterPath *outline = nullptr;
    /// Stands in for the picture of the fill: a frame of a film.
    const zpt::VariantImage *frame = nullptr;
};

/// How an area is shaded beside its neighbours, such as the sides of a cube.
QColor shaded(const QColor &color, int pathFillMode);
/// Painted over such an area in any fill, this shades it as much.
QColor shadeOver(int pathFillMode);

/// A brush for the painter as it stands. NoBrush when there is nothing to see.
QBrush fillBrush(const QPainter *painter, const FillFetcher &fill, const FillArea &area, int pathFillMode = PathFillNorm);

/// Fills the path. Pictures are painted with clean edges and without repeating themselves.
void fillPath(QPainter *painter, const QPainterPath &path, const FillFetcher &fill, const FillArea &area,
    int pathFillMode = PathFillNorm);

/// Where all of a stretched picture lies that shows in the box: what is cropped reaches out of it.
QRectF wholePicture(const Fill &fill, const QRectF &box);

/// Device pixels per unit of the painter.
double deviceScale(const QPainter *painter);

}
