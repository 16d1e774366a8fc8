/*
 * Draws the small sign that stands for an effect, in a colour that tells its kind.
 * paintEffectSign() shows a picture of the effect itself where a fixed preset is known, made once
 * by smallPicture() and then kept. Otherwise it draws a simple shape for the kind: a curve with a
 * dot, a triangle or a star.
 */
#include "vyn/ui/panes/animation/effect_signs.h"

#include "core/app/application/application.h"
#include "vyn/animation/model/animation_effect.h"
#include "vyn/animation/presets/presets.h"
#include "vyn/show/player/part_painter.h"

#include <QHash>
#include <QPainter>

#include <cmath>

/// Coming is green, going red, everything between yellow, as lights are.
QColor colorOfEffectKind(int kind)
{
    switch (kind) {
    case KEzuEffect::Entrance: return { 0x3F, 0xA0, 0x4D };
    case KEzuEffect::Exit: return { 0xC8, 0x3C, 0x32 };
    case KEzuEffect::Emphasis: return { 0xE0, 0xA0, 0x20 };
    default: return { 0x3A, 0x74, 0xB8 };
    }
}

QIcon startKindIcon(int index)
{
    // Index 1, like any other than 0 and 2, gives an empty icon.
    return index == 0 ? KApplication::loadIcon(QStringLiteral("AnimationOnClick")) : index == 2 ? KApplication::loadIcon(QStringLiteral("AnimationAfter")) : QIcon();
}

/// A moment of each effect tells them apart, also when they are small.
static QImage smallPicture(const EffectCatalogueEntry *preset, const QSize &size)
{
    static QHash<QPair<const EffectCatalogueEntry *, int>, QImage> pictures;
    // The lookup adds an empty picture for a new key, and being a reference it is filled in place.
    // Keys hold the preset's address, so presets must stay where they are while the program runs.
    QImage &picture = pictures[{ preset, size.width() }];
    if (picture.isNull())
        picture = effectPicture(*preset, size, colorOfEffectKind(preset->kind));
    return picture;
}

void paintEffectSign(QPainter *painter, const QRectF &area, int kind, const EffectCatalogueEntry *preset)
{
    if (preset && !preset->isRandom && kind < KEzuEffect::Verb) {
        // The picture is made in device pixels and drawn into the logical area, so it stays sharp
        // on dense screens: an area of 16 at a ratio of 2 gets 32 pixels.
        const double ratio = painter->device()->devicePixelRatioF();
        painter->drawImage(area, smallPicture(preset, (area.size() * ratio).toSize()));
        return;
    }
    const QColor color = colorOfEffectKind(kind);
    const double side = qMin(area.width(), area.height()) * 3 / 4;
    const QPointF centre = area.center();
    const QRectF rect(centre.x() - side / 2, centre.y() - side / 2, side, side);
    const double radius = side / 2;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (kind == KEzuEffect::MotionPath) {
        // The curve rises from the lower left to the upper right, where the dot marks its end.
        QPainterPath way(rect.bottomLeft());
        way.cubicTo(rect.topLeft(), rect.bottomRight(), rect.topRight());
        painter->setPen(QPen(color, rect.width() / 8));
        painter->drawPath(way);
        painter->setPen(Qt::NoPen);
        painter->setBrush(color);
        painter->drawEllipse(rect.topRight(), radius / 4, radius / 4);
    } else if (kind >= KEzuEffect::Verb) {
        painter->setPen(Qt::NoPen);
        painter->setBrush(color);
        painter->drawPolygon(QPolygonF({ rect.topLeft(), { rect.right(), centre.y() }, rect.bottomLeft() }));
    } else {
        constexpr double Pi = 3.14159265358979, Inner = 0.45;
        QPolygonF star;
        // Ten points, 36 degrees apart, lie in turn on the outer and the inner radius. The cosine
        // is negated because y grows downwards, so the first point is at the top.
        for (int i = 0; i < 10; ++i) {
            const double angle = i * Pi / 5, length = i % 2 ? radius * Inner : radius;
            star.append(centre + QPointF(std::sin(angle), -std::cos(angle)) * length);
        }
        painter->setPen(QPen(color.darker(120), 1));
        painter->setBrush(color);
        painter->drawPolygon(star);
    }
    painter->restore();
}
