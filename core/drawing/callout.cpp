/*
 * Turns the tip of a line callout into adjust values and back. CalloutArranger computes all points
 * of the line for a box being drawn or dragged, while setCalloutTip rewrites only the last point.
 */
#include "core/drawing/callout.h"

#include "core/base/file_units.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/change_hints.h"

#include <cmath>

namespace drawing {

/// Adjust values count in parts of the box's height and width.

/// Four kinds of frame, each with lines of one, two and three pieces.
static int piecesOf(int type)
{
    // Relies on the types following each other in threes from ShapeCallout1 on: the fifth has
    // offset 4, and 4 % 3 + 1 gives two pieces.
    return (type - ShapeCallout1) % 3 + 1;
}

static void addPoint(AdjustValues &values, int index, const QPointF &part)
{
    const auto name = [](int number) { return StringFlyWeight("adj" + QByteArray::number(number)); };
    // Vertical comes before horizontal: point 1 writes y to adj3 and x to adj4.
    values.emplace_back(name(2 * index + 1), std::round(part.y() * PartsPerWhole));
    values.emplace_back(name(2 * index + 2), std::round(part.x() * PartsPerWhole));
}

void CalloutArranger::ArrangeCalloutToPoint(const QPointF &point)
{
    constexpr QSizeF NewBox(1440, 960);
    // The box extends away from the tip. With the tip at 0, a point at 2000 gives a box from 2000
    // to 3440, one at -2000 a box from -3440 to -2000.
    const bool isRight = point.x() >= m_tip.x();
    m_rect = { { isRight ? point.x() : point.x() - NewBox.width(), point.y() - NewBox.height() / 2 }, NewBox };
}

AdjustValues CalloutArranger::adjustValues() const
{
    constexpr double Knee = 144;
    const double side = m_tip.x() < m_rect.center().x() ? 0 : m_rect.width(), out = side > 0 ? Knee : -Knee;
    const QPointF tip = m_tip - m_rect.topLeft(), start(side, m_rect.height() / 2);
    QVector<QPointF> points { start };
    if (piecesOf(m_type) > 1)
        points.append(start + QPointF(out, 0));
    // Below or above the knee at the tip's height, so the last piece runs level.
    if (piecesOf(m_type) > 2)
        points.append({ points.last().x(), tip.y() });
    points.append(tip);
    AdjustValues values;
    // The lower bound of 1 avoids dividing by zero for an empty box.
    for (int i = 0; i < points.size(); ++i)
        addPoint(values, i, { points[i].x() / std::max(m_rect.width(), 1.0), points[i].y() / std::max(m_rect.height(), 1.0) });
    return values;
}

QPointF calloutTip(const ShapeVisual *visual)
{
    const QVector<QPointF> points =
        visual->geometry2D().interpretControlPoints(visual->rect().size() * EmuPerTwip, {}, 1 / EmuPerTwip);
    return points.isEmpty() ? QPointF() : points.last();
}

void setCalloutTip(ShapeVisual *visual, const QPointF &tip)
{
    const QSizeF size = visual->rect().size();
    AbstractShape *shape = visual->coreShape();
    AdjustValues values;
    // A line of n pieces has n + 1 points counted from 0, so its tip has index n: two pieces end
    // in adj5 and adj6.
    addPoint(values, piecesOf(int(shape->geometryType())), { tip.x() / std::max(size.width(), 1.0), tip.y() / std::max(size.height(), 1.0) });
    shape->notifyModelChanging(ChangeHint::Geometry);
    for (const auto &[name, value] : values)
        shape->mutableGeometry().setAdjustValue(name.value(), value);
    shape->notifyModelChanged(ChangeHint::Geometry);
}

}
