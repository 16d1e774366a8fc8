#include "modules/player/ink.h"

#include <QPainter>

#include <algorithm>

void ShowInk::begin(ISlide *slide, const QPointF &point)
{
    m_strokes.push_back({ slide, { { point } } });
    m_drawing = true;
}

bool ShowInk::draw(const QPointF &point)
{
    if (m_drawing && m_strokes.back().points.last() != point)
        m_strokes.back().points.append(point);
    return m_drawing;
}

void ShowInk::erase(ISlide *slide)
{
    m_drawing = false;
    m_strokes.erase(std::remove_if(m_strokes.begin(), m_strokes.end(),
                        [slide](const Stroke &stroke) { return stroke.slide == slide; }),
        m_strokes.end());
}

void ShowInk::paint(QPainter *painter, ISlide *slide, const QRect &place, const QColor &color) const
{
    constexpr double WidthOfPen = 0.003; // of the slide
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color, qMax(2.0, place.width() * WidthOfPen), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    for (const Stroke &stroke : m_strokes) {
        if (stroke.slide != slide)
            continue;
        QPolygonF points;
        for (const QPointF &point : stroke.points)
            points.append({ place.x() + point.x() * place.width(), place.y() + point.y() * place.height() });
        // A dot is a line to itself.
        if (points.size() == 1)
            points.append(points.first());
        painter->drawPolyline(points);
    }
    painter->restore();
}
