/*
 * Keeps hand-drawn traces with the look of their pen, and answers whether a point touches them.
 * Lengths are stored in EMU and converted where they enter or leave. Reading goes through
 * record(), which also answers for an ink without data, and changes go through edit().
 */
#include "core/drawing/ink.h"

#include "core/base/units.h"
#include <algorithm>

namespace drawing::ink {

namespace {

// Indexed by LengthUnit, so the order has to follow that enum. Units outside of it count as EMU.
constexpr double kEmuPerUnit[] = { 1, EmuPerInch, EmuPerCentimeter, EmuPerCentimeter / 10, EmuPerPoint };

double emuPer(LengthUnit unit)
{
    return unit >= Emu && unit <= Point ? kEmuPerUnit[unit] : 1;
}

}

bool InkData::isEqual(const ZavAtomData *other) const
{
    const auto *o = static_cast<const InkData *>(other);
    return o && traces == o->traces && extents == o->extents && lineWidth == o->lineWidth && opacity == o->opacity
        && color == o->color && highlighter == o->highlighter;
}

const InkData &Ink::record() const
{
    // Never deleted, so references into it, such as the one traces() returns, stay valid.
    static const auto *const none = new InkData;
    return isNull() ? *none : *data();
}

double Ink::getLineWidthBy(LengthUnit unit) const
{
    return record().lineWidth / emuPer(unit);
}

void Ink::setLineWidth(double width, LengthUnit unit)
{
    edit()->lineWidth = std::max(0.0, width * emuPer(unit));
}

void Ink::setTraces(const QVector<Trace> &traces, const QSizeF &extents)
{
    edit()->traces = traces;
    edit()->extents = extents;
}

void Ink::setTransparency(double opacity)
{
    edit()->opacity = std::clamp(opacity, 0.0, 1.0);
}

void Ink::setColor(const Color &color)
{
    edit()->color = color;
}

bool Ink::isNear(const QPointF &point, const QSizeF &size, double reach) const
{
    // The lower bound of 1 avoids a division by zero for empty extents.
    const double sx = size.width() / std::max(1.0, extents().width()), sy = size.height() / std::max(1.0, extents().height());
    const auto placeOf = [=](const InkPoint &one) { return QPointF(one.pos.x() * sx, one.pos.y() * sy); };
    const auto isOn = [&](const QPointF &from, const QPointF &to) {
        const QPointF way = to - from;
        // The nearest place on the segment, as a share of its length. Bounding it to 0 to 1 keeps
        // to the ends; a segment without length is its first point.
        const double length = QPointF::dotProduct(way, way), share = length > 0 ? QPointF::dotProduct(point - from, way) / length : 0;
        const QPointF away = point - from - qBound(0.0, share, 1.0) * way;
        return QPointF::dotProduct(away, away) <= reach * reach;
    };
    return std::any_of(traces().begin(), traces().end(), [&](const Trace &trace) {
        for (int i = 0; i < trace.size(); ++i) {
            // The first point is paired with itself, so a trace of one point can be hit too.
            if (isOn(placeOf(trace[std::max(0, i - 1)]), placeOf(trace[i])))
                return true;
        }
        return false;
    });
}

void Ink::flipTraceVec(bool horizontal, bool vertical)
{
    if (isNull() || (!horizontal && !vertical))
        return;
    InkData *data = edit();
    for (Trace &trace : data->traces) {
        for (InkPoint &point : trace) {
            // In a width of 100, 30 becomes 70; flipping twice restores it.
            if (horizontal)
                point.pos.setX(data->extents.width() - point.pos.x());
            if (vertical)
                point.pos.setY(data->extents.height() - point.pos.y());
        }
    }
}

}
