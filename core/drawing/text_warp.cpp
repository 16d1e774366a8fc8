#include "core/drawing/text_warp.h"

#include "core/base/units.h"

#include <cmath>

namespace drawing {

namespace {

constexpr int GuidePoints = 256;
/// Straight strokes are bent in pieces no longer than this part of their line.
constexpr double Piece = 0.02;

double length(const QPointF &p)
{
    return std::hypot(p.x(), p.y());
}

}

TextWarp::TextWarp(const Geometry2D &warp, const QSizeF &size)
{
    const int type = warp.type();
    m_follows = type == TextArchUp || type == TextArchDown || type == TextCircle || type == TextButton;
    for (const PainterPathItem &item : warp.paths(size * EmuPerTwip, {}, 1 / EmuPerTwip)) {
        // Measured on short chords: asking the path for points by length takes much longer.
        QPolygonF fine;
        for (const QPolygonF &part : item.path.toSubpathPolygons(QTransform::fromScale(4, 4)))
            fine += part;
        for (QPointF &p : fine)
            p /= 4;
        QVector<double> passed { 0 };
        for (int i = 1; i < fine.size(); ++i)
            passed.append(passed.last() + length(fine[i] - fine[i - 1]));
        Guide guide;
        for (int i = 0, from = 1; i <= GuidePoints && fine.size() > 1; ++i) {
            const double wanted = passed.last() * i / GuidePoints;
            while (from + 1 < fine.size() && passed[from] < wanted)
                ++from;
            const double step = passed[from] - passed[from - 1];
            const double part = step > 0 ? (wanted - passed[from - 1]) / step : 0;
            guide.append(fine[from - 1] + (fine[from] - fine[from - 1]) * part);
        }
        if (guide.isEmpty())
            guide = Guide(GuidePoints + 1, fine.value(0));
        m_guides.append(guide);
    }
}

double TextWarp::guideLength(int band, double above) const
{
    const Guide guide = m_guides.value(band);
    double all = 0;
    for (int i = 1; i < guide.size(); ++i) {
        const double from = double(i - 1) / GuidePoints, to = double(i) / GuidePoints;
        all += length(guide[i] + upAt(guide, to) * above - guide[i - 1] - upAt(guide, from) * above);
    }
    return all;
}

bool TextWarp::hasRoomAbove(int band) const
{
    return guideLength(band, 1) >= guideLength(band);
}

QPointF TextWarp::at(const Guide &guide, double part)
{
    const double place = qBound(0.0, part, 1.0) * GuidePoints;
    const int i = qMin(int(place), GuidePoints - 1);
    return guide[i] + (guide[i + 1] - guide[i]) * (place - i);
}

QPointF TextWarp::upAt(const Guide &guide, double part)
{
    const QPointF way = at(guide, part + 0.002) - at(guide, part - 0.002);
    const double l = length(way);
    return l > 0 ? QPointF(way.y(), -way.x()) / l : QPointF(0, -1);
}

QPointF TextWarp::bend(const QPointF &p, const QRectF &line, int band) const
{
    const double u = line.width() > 0 ? (p.x() - line.left()) / line.width() : 0;
    if (m_follows) {
        const Guide &guide = m_guides[band];
        return at(guide, u) + upAt(guide, u) * (line.bottom() - p.y());
    }
    const double v = line.height() > 0 ? (p.y() - line.top()) / line.height() : 0;
    const QPointF top = at(m_guides[band * 2], u), bottom = at(m_guides[band * 2 + 1], u);
    return top + (bottom - top) * v;
}

QPainterPath TextWarp::map(const QPainterPath &outline, const QRectF &line, int band) const
{
    if (bandCount() < 1 || line.isEmpty())
        return outline;
    band = qBound(0, band, bandCount() - 1);
    const double piece = line.width() * Piece;
    QPainterPath result;
    result.reserve(outline.elementCount()); // growing takes longer than bending
    result.setFillRule(outline.fillRule());
    QPointF now;
    for (int i = 0; i < outline.elementCount(); ++i) {
        const QPainterPath::Element e = outline.elementAt(i);
        if (e.isMoveTo()) {
            result.moveTo(bend(e, line, band));
            now = e;
        } else if (e.isLineTo()) {
            const int count = qBound(1, int(std::ceil(length(QPointF(e) - now) / piece)), 64);
            for (int n = 1; n <= count; ++n)
                result.lineTo(bend(now + (QPointF(e) - now) * n / count, line, band));
            now = e;
        } else if (e.isCurveTo()) {
            // Letters' curves are short: bending their control points is enough.
            const QPointF b = outline.elementAt(i + 1), c = outline.elementAt(i + 2);
            result.cubicTo(bend(e, line, band), bend(b, line, band), bend(c, line, band));
            now = c;
            i += 2;
        }
    }
    return result;
}

}
