/*
 * Paints the tools that lie over a slide as lights: a glowing dot, a magnified circle, or darkness
 * with a hole in it. The other tools paint nothing, and neither does a mouse left of the view.
 * Sizes follow the height of the view but have a lower limit.
 */
#include "modules/player/pointer.h"

#include <QPainter>
#include <QPainterPath>

QColor ShowPointer::laser() const
{
    static const QColor colors[] = { QColor(255, 40, 30), QColor(30, 230, 60), QColor(180, 60, 255) };
    return colors[qBound(0, lights.laserColor, 2)];
}

void ShowPointer::paint(QPainter *painter, const QSize &view, const std::function<void()> &paintSlide) const
{
    if (!isLight() || at.x() < 0)
        return;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    // The percentage is the diameter's share of the height: 20 percent of 1000 pixels give a
    // radius of 100.
    const auto radius = [&](int percent) { return qMax(20.0, view.height() * percent / 200.0); };
    if (tool == Laser) {
        const double size = qMax(5.0, view.height() / 120.0);
        QRadialGradient glow(at, size * 2.2);
        glow.setColorAt(0, Qt::white);
        glow.setColorAt(0.3, laser());
        QColor rim = laser();
        rim.setAlpha(0);
        glow.setColorAt(1, rim);
        painter->setPen(Qt::NoPen);
        painter->setBrush(glow);
        painter->drawEllipse(QPointF(at), size * 2.2, size * 2.2);
    } else {
        QPainterPath circle;
        circle.addEllipse(QPointF(at), radius(tool == Magnifier ? lights.magnifierSize : lights.spotSize),
            radius(tool == Magnifier ? lights.magnifierSize : lights.spotSize));
        if (tool == Magnifier) {
            painter->save();
            // Set before the scaling, so the circle itself isn't magnified.
            painter->setClipPath(circle);
            // Moving there, scaling and moving back keeps the point under the mouse in place. At
            // 180 percent, what lies 10 pixels beside it is painted 18 beside it.
            painter->translate(at);
            painter->scale(lights.magnification / 100.0, lights.magnification / 100.0);
            painter->translate(-at);
            painter->setRenderHint(QPainter::SmoothPixmapTransform);
            paintSlide();
            painter->restore();
            // On light and on dark slides.
            for (const QPen &rim : { QPen(QColor(90, 90, 90), 5), QPen(QColor(240, 240, 240), 3) }) {
                painter->setPen(rim);
                painter->drawPath(circle);
            }
        } else {
            QPainterPath rest;
            rest.addRect(QRect(QPoint(), view));
            // 70 percent become an alpha of 178 out of 255.
            painter->fillPath(rest.subtracted(circle), QColor(0, 0, 0, lights.darkness * 255 / 100));
        }
    }
    painter->restore();
}
