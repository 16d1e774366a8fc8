/*
 * Tells where an element of a chart lies and writes a new place into its markup. Callers use
 * points from the chart's corner, the scene reckons in twips and the markup in shares of the
 * chart's size, so movePart() limits the wanted box to the chart and then divides. Labels store a
 * shift, other elements a position.
 */
#include "core/chart/part_place.h"

#include "core/base/units.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/drawing/shape.h"

#include <algorithm>

namespace chart {

bool canMove(const PartRef &part)
{
    switch (part.part) {
    case Part::Labels: return part.point >= 0;
    case Part::Title:
    case Part::AxisTitle:
    case Part::DisplayUnitLabel:
    case Part::TrendlineLabel:
    case Part::Legend:
    case Part::PlotArea: return true;
    default: return false;
    }
}

bool canResize(const PartRef &part)
{
    return part.part == Part::Legend || part.part == Part::PlotArea || (part.part == Part::Labels && part.point >= 0);
}

QRectF placeOfPart(const KCTChartLayer *chart, const PartRef &part)
{
    // Without a chart or a frame the box is empty, which movePart() answers with a refusal; that
    // also keeps it from dividing by 0.
    const drawing::AbstractShape *frame = chart ? chart->frame() : nullptr;
    if (!frame)
        return {};
    const QSizeF size = frame->extents() / EmuPerPoint;
    if (part.part == Part::None || part.part == Part::ChartArea)
        return { QPointF(), size };
    const QRectF box = chart->scene(size * TwipsPerPoint)->bounds(part);
    return { box.topLeft() / TwipsPerPoint, box.size() / TwipsPerPoint };
}

HRESULT movePart(Node &element, const KCTChartLayer *chart, const PartRef &part, const QRectF &wanted)
{
    const QSizeF all = placeOfPart(chart, {}).size();
    const bool isShifted = element.is("c:dLbl") || element.is("c:trendlineLbl");
    if (!canMove(part) || all.isEmpty())
        return E_ACCESSDENIED;
    // It stays within the chart: what is moved keeps its size, what is resized keeps its place.
    const QRectF before = placeOfPart(chart, part);
    QRectF place = wanted;
    if (element.is("c:title") && wanted.size() != before.size())
        return E_ACCESSDENIED; // as large as its text
    // In a chart 400 wide, a box of 100 moved to 350 ends up at 300; resized there from another
    // width, it is cut to 50.
    if (wanted.size() == before.size()) {
        place.moveLeft(std::max(0.0, std::min(wanted.left(), all.width() - wanted.width())));
        place.moveTop(std::max(0.0, std::min(wanted.top(), all.height() - wanted.height())));
    } else {
        place.setWidth(std::max(0.0, std::min(wanted.width(), all.width() - wanted.left())));
        place.setHeight(std::max(0.0, std::min(wanted.height(), all.height() - wanted.top())));
    }
    if (isShifted) {
        // Labels keep how far they were moved from the place that they choose themselves.
        const QPointF by = place.topLeft() - before.topLeft();
        // Read before the old layout goes, as the new shift adds to it: 0.05 and 20 points to the
        // right in a chart 400 wide make 0.1.
        const double x = element.number("c:layout/c:manualLayout/c:x"), y = element.number("c:layout/c:manualLayout/c:y");
        element.make("c:layout")->remove("c:manualLayout");
        element.set("c:layout/c:manualLayout/c:x", x + by.x() / all.width());
        element.set("c:layout/c:manualLayout/c:y", y + by.y() / all.height());
        if (element.is("c:dLbl") && place.size() != before.size())
            setLabelSize(element, { place.width() / all.width(), place.height() / all.height() });
        return S_OK;
    }
    // Who only moves a legend leaves it as large as its names, whatever they will be.
    const bool isSized = element.is("c:plotArea") || (element.is("c:legend") && (place.size() != before.size() || element.find("c:layout/c:manualLayout/c:w")));
    element.make("c:layout")->remove("c:manualLayout");
    Node *layout = element.make("c:layout/c:manualLayout");
    // The box is that of the plot itself, without the labels of its axes.
    if (element.is("c:plotArea"))
        layout->set("c:layoutTarget", "inner");
    // With this mode x and y count from the chart's edge, not from the automatic place.
    layout->set("c:xMode", "edge");
    layout->set("c:yMode", "edge");
    layout->set("c:x", place.left() / all.width());
    layout->set("c:y", place.top() / all.height());
    if (isSized) {
        layout->set("c:w", place.width() / all.width());
        layout->set("c:h", place.height() / all.height());
    }
    return S_OK;
}

}
