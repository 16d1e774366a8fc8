#include "vyn/show/player/slide_morph.h"

#include "core/drawing/shape.h"
#include "vyn/automation/shapes/shape_actions.h"

#include <QPainter>

#include <cmath>

SlideMorph::SlideMorph(const SlideMoment &from, const SlideMoment &to)
    : m_from(sideOf(from))
    , m_to(sideOf(to))
{
    match();
}

SlideMorph::Side SlideMorph::sideOf(const SlideMoment &moment)
{
    Side side { moment.ground, {} };
    for (const SlideMoment::Shape &look : moment.shapes)
        side.objects.push_back({ look, look.shape->nameValue(), autoShapeTypeOf(look.shape) });
    return side;
}

void SlideMorph::match()
{
    const auto pair = [this](auto &&areSame) {
        for (size_t a = 0; a < m_from.objects.size(); ++a) {
            for (size_t b = 0; b < m_to.objects.size() && m_from.objects[a].other < 0; ++b) {
                if (m_to.objects[b].other >= 0 || !areSame(m_from.objects[a], m_to.objects[b]))
                    continue;
                m_from.objects[a].other = int(b);
                m_to.objects[b].other = int(a);
            }
        }
    };
    // Names that begin like this are given on purpose, also to different things.
    pair([](const Object &a, const Object &b) { return a.name.startsWith(QLatin1String("!!")) && a.name == b.name; });
    pair([](const Object &a, const Object &b) { return a.kind == b.kind && a.name == b.name && a.look.shape->id() == b.look.shape->id(); });
    pair([](const Object &a, const Object &b) { return a.kind == b.kind && !a.name.isEmpty() && a.name == b.name; });
}

void SlideMorph::paintObject(QPainter *painter, const QSizeF &page, const Object &object, const Side &other, double way, double opacity)
{
    if (opacity <= 0)
        return;
    const SlideMoment::Shape &look = object.look;
    painter->save();
    painter->setOpacity(painter->opacity() * qMin(1.0, opacity));
    if (object.other >= 0 && way > 0) {
        const auto scaled = [&](const QRectF &place) {
            return QRectF(place.x() * page.width(), place.y() * page.height(), place.width() * page.width(), place.height() * page.height());
        };
        const SlideMoment::Shape &end = other.objects[size_t(object.other)].look;
        const QRectF own = scaled(look.place), target = scaled(end.place);
        const auto between = [way](double a, double b) { return a + way * (b - a); };
        const auto stretch = [&](double from, double to) { return from > 0.5 ? between(1, to / from) : 1; };
        double turn = std::fmod(end.rotation - look.rotation, 360);
        turn = turn > 180 ? turn - 360 : turn < -180 ? turn + 360 : turn;
        const double sx = stretch(own.width(), target.width()), sy = stretch(own.height(), target.height());
        painter->translate(between(own.center().x(), target.center().x()), between(own.center().y(), target.center().y()));
        // Sizes change along the shape's own sides.
        painter->rotate(look.rotation + way * turn);
        painter->scale(sx, sy);
        painter->rotate(-look.rotation);
        painter->translate(-own.center());
        // Large pictures would not keep up with the frames.
        constexpr int MostSmoothPixels = 400000;
        const bool isStretched = qAbs(sx - 1) > 1e-3 || qAbs(sy - 1) > 1e-3 || turn != 0;
        painter->setRenderHint(
            QPainter::SmoothPixmapTransform, isStretched && look.picture.width() * look.picture.height() < MostSmoothPixels);
    }
    painter->drawImage(look.corner, look.picture);
    painter->restore();
}

void SlideMorph::paint(QPainter *painter, const QRect &place, double progress) const
{
    const double t = progress * progress * (3 - 2 * progress);
    painter->save();
    painter->setClipRect(place, Qt::IntersectClip);
    painter->translate(place.topLeft());
    const QRect page(QPoint(), place.size());
    painter->fillRect(page, Qt::black);
    painter->drawImage(QPoint(), m_from.ground);
    painter->setOpacity(t);
    painter->drawImage(QPoint(), m_to.ground);
    painter->setOpacity(1);
    for (const Object &object : m_from.objects) {
        if (object.other < 0)
            paintObject(painter, page.size(), object, m_to, 0, 1 - 2 * t);
    }
    for (const Object &object : m_to.objects) {
        if (object.other >= 0)
            paintObject(painter, page.size(), m_from.objects[size_t(object.other)], m_to, t, 2 - 2 * t);
        paintObject(painter, page.size(), object, m_from, object.other < 0 ? 0 : 1 - t, object.other < 0 ? 2 * t - 1 : 2 * t);
    }
    painter->restore();
}
