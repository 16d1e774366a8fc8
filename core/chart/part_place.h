#pragma once
// Where the elements of a chart lie, and how people move them.
#include "core/chart/chart_scene.h"

#include "core/base/types.h"

namespace chart {

class KCTChartLayer;
class Node;

bool canMove(const PartRef &part);
bool canResize(const PartRef &part);
/// Points from the chart's upper left corner.
QRectF placeOfPart(const KCTChartLayer *chart, const PartRef &part);
/// Within the chart. E_ACCESSDENIED for what always chooses its own place.
HRESULT movePart(Node &element, const KCTChartLayer *chart, const PartRef &part, const QRectF &wanted);

}
