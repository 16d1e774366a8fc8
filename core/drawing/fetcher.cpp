/*
 * Settles what a fill or line shows, from its own values first and from a second source where
 * these are silent. The constructors do the merging once; the queries then read the merged fill
 * and resolve its colours through the scheme kept beside it. Fill and scheme belong together:
 * colours taken from another source need that source's scheme.
 */
#include "core/drawing/fetcher.h"

#include "core/base/units.h"
#include "core/paint/variant_image.h"

#include <algorithm>

namespace drawing {

namespace {

}

FillFetcher::FillFetcher(const SchemeColorInterpreter &scheme, const Fill &own, const Fill &second)
    : FillFetcher(scheme, own, FillFetcher(scheme, second, FillFetcher()))
{
}

FillFetcher::FillFetcher(const SchemeColorInterpreter &scheme, const Fill &own, const FillFetcher &second)
    : m_fill(own)
    , m_scheme(scheme)
{
    if (own.isNull()) {
        // The second source is taken whole, scheme included. If both are null, the fill stays null
        // and keeps its own scheme.
        if (!second.isNull())
            *this = second;
        return;
    }
    // A fill that only names its kind keeps the colours that it would have had.
    if (own.type() != second.type())
        return;
    // Only the missing colours are borrowed: a gradient with an angle but no stops keeps its angle
    // and takes the other's stops.
    if (own.type() == FillSolid && !own.hasColor())
        m_fill.setColor(second.getFill().color());
    else if (own.type() == FillGradient && !own.hasStops())
        m_fill.setStops(second.getFill().stops());
    else
        return;
    m_scheme = second.colorSchemeInterpreter();
}

bool FillFetcher::isVisible() const
{
    const auto visible = [this](const Color &color) { return resolve(color).alpha() > 0; };
    switch (type()) {
    case FillNone: return false;
    case FillSolid: return visible(m_fill.color());
    case FillPattern: return visible(m_fill.color()) || visible(m_fill.backgroundColor());
    case FillGradient: {
        const GradientStops stops = m_fill.stops();
        return std::any_of(stops.begin(), stops.end(), [&](const GradientStop &stop) { return visible(stop.color); });
    }
    case FillPicture: return m_fill.blip().blipAtom() != nullptr;
    default: return true;
    }
}

QColor FillFetcher::fillColor() const
{
    switch (type()) {
    case FillNone: return QColor();
    case FillGradient: return m_fill.stops().isEmpty() ? QColor() : resolve(m_fill.stops().first().color);
    default: return resolve(m_fill.color());
    }
}

bool FillFetcher::isOpaque() const
{
    const auto opaque = [this](const Color &color) { return resolve(color).alpha() == 255; };
    switch (type()) {
    case FillSolid: return opaque(m_fill.color());
    case FillPattern: return opaque(m_fill.color()) && opaque(m_fill.backgroundColor());
    case FillGradient: {
        const GradientStops stops = m_fill.stops();
        return std::all_of(stops.begin(), stops.end(), [&](const GradientStop &stop) { return opaque(stop.color); });
    }
    case FillPicture: {
        IKBlipAtom *atom = m_fill.blip().blipAtom();
        // An alpha channel rules the picture out even if each pixel happens to be opaque, as the
        // pixels are not looked at.
        return atom && m_fill.blip().effects().isEmpty() && !atom->image().hasAlphaChannel();
    }
    default: return false;
    }
}

QVector<GradientFillFetcher::Stop> GradientFillFetcher::stops() const
{
    QVector<Stop> stops;
    for (const GradientStop &stop : m_fill.stops()) {
        const QColor color = resolve(stop.color);
        stops.append({ qBound(0.0, stop.pos, 1.0), color.isValid() ? color : QColor(Qt::transparent) });
    }
    // Stable, because two stops at one position make a hard edge and their order tells which
    // colour lies on which side.
    std::stable_sort(stops.begin(), stops.end(), [](const Stop &a, const Stop &b) { return a.pos < b.pos; });
    if (stops.isEmpty())
        stops.append({ 0, QColor(Qt::transparent) });
    // A lone stop at 0.4 gets a twin at 1, which gives one even colour and the two stops that the
    // code below relies on.
    if (stops.size() == 1)
        stops.append({ 1, stops.first().color });
    // A last colour that begins where another ends has no room there: others let it come softly, up to the end.
    const double last = stops.last().pos;
    // Stops at 0, 0.6 and 0.6 become 0, 0.6 and 1, so the last colour blends in over the final
    // 0.4.
    if (last > 0 && last < 1 && stops[stops.size() - 2].pos == last)
        stops.last().pos = 1;
    return stops;
}

QColor PatternFillFetcher::foreground() const
{
    const QColor color = resolve(m_fill.color());
    return color.isValid() ? color : QColor(Qt::black);
}

QColor PatternFillFetcher::background() const
{
    const QColor color = resolve(m_fill.backgroundColor());
    return color.isValid() ? color : QColor(Qt::white);
}

OutlineFetcher::OutlineFetcher(const SchemeColorInterpreter &scheme, const Outline &own, const Outline &second)
    : m_line(mergeOutLine(own, second))
    , m_fill(scheme, own.fill(), second.fill())
{
}

OutlineFetcher::OutlineFetcher(const SchemeColorInterpreter &scheme, const Outline &own, const OutlineFetcher &second)
    : m_line(mergeOutLine(own, second.m_line))
    , m_fill(scheme, own.fill(), second.m_fill)
{
}

double OutlineFetcher::lineWidth() const
{
    // Widths are kept in EMU: 12700, one point, gives 20 twips.
    return m_line.width() / EmuPerTwip;
}

}
