#include "vyn/show/player/slide_morph.h"

#include "core/drawing/shape.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QPainter>

#include <cmath>

using drawing::AbstractShape;

SlideMorph::SlideMorph(SlideImgGenerator *generator, ISlide *from, ISlide *to, const QSize &pixels, double ratio)
    : m_from(take(generator, from, pixels, ratio))
    , m_to(take(generator, to, pixels, ratio))
{
    match();
}

SlideMorph::Side SlideMorph::take(SlideImgGenerator *generator, ISlide *slide, const QSize &pixels, double ratio)
{
    Side side;
    if (!slide)
        return side;
    side.slide = slide;
    std::vector<AnimatedObject> objects;
    VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        AbstractShape *shape = tree->childAt(i);
        if (shape->isHidden())
            continue;
        objects.push_back({ shape->id() });
        side.objects.push_back({ shape->id(), shape->nameValue(), autoShapeTypeOf(shape), rotationOf(shape) });
    }
    side.parts = takeSlideApart(generator, slide, pixels, ratio, objects, &side.places);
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
    pair([](const Object &a, const Object &b) { return a.kind == b.kind && a.name == b.name && a.shape == b.shape; });
    pair([](const Object &a, const Object &b) { return a.kind == b.kind && !a.name.isEmpty() && a.name == b.name; });
}

void SlideMorph::paintObject(QPainter *painter, const QSizeF &page, const Side &side, const SlidePart &part, const Side &other,
    double way, double opacity) const
{
    if (opacity <= 0)
        return;
    painter->save();
    painter->setOpacity(painter->opacity() * qMin(1.0, opacity));
    const Object &object = side.objects[size_t(part.object)];
    if (object.other >= 0 && way > 0) {
        const auto scaled = [&](const QRectF &place) {
            return QRectF(place.x() * page.width(), place.y() * page.height(), place.width() * page.width(), place.height() * page.height());
        };
        const QRectF own = scaled(side.places[size_t(part.object)]), target = scaled(other.places[size_t(object.other)]);
        const auto between = [way](double a, double b) { return a + way * (b - a); };
        const auto stretch = [&](double from, double to) { return from > 0.5 ? between(1, to / from) : 1; };
        double turn = std::fmod(other.objects[size_t(object.other)].rotation - object.rotation, 360);
        turn = turn > 180 ? turn - 360 : turn < -180 ? turn + 360 : turn;
        const double sx = stretch(own.width(), target.width()), sy = stretch(own.height(), target.height());
        painter->translate(between(own.center().x(), target.center().x()), between(own.center().y(), target.center().y()));
        // Sizes change along the shape's own sides.
        painter->rotate(object.rotation + way * turn);
        painter->scale(sx, sy);
        painter->rotate(-object.rotation);
        painter->translate(-own.center());
        // Large pictures would not keep up with the frames.
        constexpr int MostSmoothPixels = 400000;
        const bool isStretched = qAbs(sx - 1) > 1e-3 || qAbs(sy - 1) > 1e-3 || turn != 0;
        painter->setRenderHint(
            QPainter::SmoothPixmapTransform, isStretched && part.image.width() * part.image.height() < MostSmoothPixels);
    }
    painter->drawImage(part.place, part.image);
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
    const auto paintGround = [&](const Side &side, double opacity) {
        painter->setOpacity(opacity);
        for (const SlidePart &part : side.parts) {
            if (part.object < 0)
                painter->drawImage(part.place, part.image);
        }
        painter->setOpacity(1);
    };
    paintGround(m_from, 1);
    paintGround(m_to, t);
    for (const SlidePart &part : m_from.parts) {
        if (part.object >= 0 && m_from.objects[size_t(part.object)].other < 0)
            paintObject(painter, page.size(), m_from, part, m_to, 0, 1 - 2 * t);
    }
    for (const SlidePart &part : m_to.parts) {
        if (part.object < 0)
            continue;
        const int other = m_to.objects[size_t(part.object)].other;
        for (const SlidePart &old : m_from.parts) {
            if (other >= 0 && old.object == other)
                paintObject(painter, page.size(), m_from, old, m_to, t, 2 - 2 * t);
        }
        paintObject(painter, page.size(), m_to, part, m_from, other < 0 ? 0 : 1 - t, other < 0 ? 2 * t - 1 : 2 * t);
    }
    painter->restore();
}
