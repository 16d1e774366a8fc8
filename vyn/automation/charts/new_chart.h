#pragma once
#include "core/chart/chart_type.h"

#include <QRectF>

namespace drawing {
class AbstractShape;
class KDynamicShapeFactory;
}

/// A chart with examples as data, to be typed over. Points; null: in an empty placeholder that takes charts, else in the
/// middle of the page.
drawing::AbstractShape *makeChart(drawing::KDynamicShapeFactory &factory, chart::ChartType type, const QRectF *place = nullptr);
