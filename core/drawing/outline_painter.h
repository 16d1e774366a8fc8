#pragma once
// Lines: dashes, compound lines, lines inside their shape, arrow heads.
#include "core/drawing/fetcher.h"

#include <QPainterPath>
#include <QPen>

class QPainter;

namespace drawing {

/// Paints the line along the path, all of it with one brush. Twips.
void strokeOutline(QPainter *painter, const QPainterPath &path, const OutlineFetcher &line, const QBrush &brush);

/// What the line covers, at least minWidth wide: for silhouettes.
QPainterPath outlineArea(const QPainterPath &path, const OutlineFetcher &line, double minWidth = 0);
/// Whether the line, made at least minWidth wide, covers the point. Costs little, however long it is.
bool isOnOutline(const QPointF &point, const QPainterPath &path, const OutlineFetcher &line, double minWidth);

/// How far the line reaches beyond its path, with corners and arrow heads.
double outlineReach(const OutlineFetcher &line);

/// Dash, gap, … in line widths; empty for solid lines.
QVector<qreal> dashLengths(LineDashType type);
/// Width, cap, join and dashes, without a colour.
QPen outlinePen(const OutlineFetcher &line);

}
