/*
 * Paints into an image that covers the target's device pixels, then puts that onto the target. The
 * constructor picks the part that can be seen and a scale, paint() lets the callback draw in the
 * target's coordinates, and draw() undoes the scale and moves the image to its place. paintOnce()
 * keeps one image for each thread, for looks that repeat, and paintOver() blends two looks before
 * the target gets them. Where nothing can be seen the image stays null, and painting and drawing
 * do nothing.
 */
#include "core/drawing/look_image.h"

#include "core/base/budget.h"

#include <QDataStream>
#include <QPaintEngine>

#include <algorithm>
#include <cmath>
#include <utility>

namespace drawing {

namespace {

constexpr double MostPixels = 16e6;
constexpr double FinestDpi = 300;
/// A blur of more pixels looks the same as one of fewer and larger ones.
constexpr double WidestBlur = 8;

}

/// The part of the device's pixels that pictures need.
static double finenessFor(const QPaintDevice *device)
{
    // A printer with 1200 dpi gives 300 / 1200 = 0.25; up to 300 dpi, or without a device, it is
    // 1.
    const double dpi = device ? device->logicalDpiX() : 0;
    return dpi > FinestDpi ? FinestDpi / dpi : 1;
}

double pictureScale(const QPainter *painter)
{
    // The root of the determinant is the mean of both directions: stretched 2 times across and 8
    // times down gives 4.
    return std::sqrt(std::fabs(painter->combinedTransform().determinant())) * finenessFor(painter->device());
}

bool canPaintTextures(const QPainter *painter)
{
    const QPaintEngine *engine = painter->paintEngine();
    return engine && engine->type() == QPaintEngine::Raster;
}

// place comes in the target's units and is turned into a move of device pixels: back to units,
// moved, and to pixels again. m_combined has to be declared before m_place, which is made from it.
LookImage::LookImage(QPainter *target, const QRectF &bounds, const QTransform &place, double spread)
    : m_combined(target->combinedTransform())
    , m_place(place.isIdentity() ? place : m_combined.inverted() * place * m_combined)
    , m_window(target->window())
    , m_viewport(target->viewport())
    , m_hints(target->renderHints())
{
    const QPaintDevice *device = target->device();
    QRectF area = m_combined.mapRect(bounds).adjusted(-2, -2, 2, 2);
    const double blurred = spread * std::sqrt(std::fabs(m_combined.determinant()));
    if (device) {
        const double around = 2 + blurred;
        const QRectF seen = QRectF(0, 0, device->width(), device->height()).adjusted(-around, -around, around, around);
        // The device's area goes back through place, as what lies beside the device now may be
        // moved into sight. Any cut makes the image unfit for reuse.
        const QRectF whole = std::exchange(area, area & m_place.inverted().mapRect(seen));
        m_isWhole = area == whole;
    }
    if (area.isEmpty() || !std::isfinite(area.width() * area.height()))
        return;
    const QRect pixels = area.toAlignedRect();
    const double count = double(pixels.width()) * pixels.height();
    // The tightest limit wins. On a screen, 8000 by 8000 pixels give the root of 16e6 / 64e6, so
    // 0.5; a blur of 32 pixels would lower that to 8 / 32 = 0.25.
    m_scale = std::min({ finenessFor(device), std::sqrt(MostPixels / count), WidestBlur / qMax(blurred, 1.0) });
    m_corner = pixels.topLeft();
    m_image = QImage(int(std::ceil(pixels.width() * m_scale)), int(std::ceil(pixels.height() * m_scale)),
        QImage::Format_ARGB32_Premultiplied);
    if (m_image.isNull())
        return;
    // A new QImage holds random pixels until it is filled.
    m_image.fill(0);
    if (device) {
        m_image.setDotsPerMeterX(qRound(device->logicalDpiX() * m_scale / 0.0254));
        m_image.setDotsPerMeterY(qRound(device->logicalDpiY() * m_scale / 0.0254));
    }
}

void LookImage::paint(const std::function<void(QPainter *)> &look)
{
    constexpr int PixelsOfStep = 100;
    if (m_image.isNull() || !Budget::take(int64_t(m_image.width()) * m_image.height() / PixelsOfStep))
        return;
    QPainter p(&m_image);
    p.setRenderHints(m_hints);
    // The same page units as the target's, so that whoever asks for the zoom gets the same answer.
    p.setWindow(m_window);
    p.setViewport(m_viewport);
    // Follows the window and viewport, since the last factor takes out what those two add: what
    // remains is the target's transform, moved to the corner and scaled.
    p.setWorldTransform(m_combined * QTransform::fromTranslate(-m_corner.x(), -m_corner.y())
        * QTransform::fromScale(m_scale, m_scale) * p.combinedTransform().inverted());
    look(&p);
}

void LookImage::paintOnce(const QByteArray &what, const std::function<void(QPainter *)> &look)
{
    static thread_local std::pair<QByteArray, QImage> s_last;
    constexpr int MostKept = 16 << 20;
    QByteArray wanted;
    QDataStream out(&wanted, QIODevice::WriteOnly);
    // The shift of the transform is left out, so that the same look fits elsewhere on the page.
    out << what << m_scale << int(m_hints) << m_combined.m11() << m_combined.m12() << m_combined.m21() << m_combined.m22();
    if (m_isWhole && s_last.first == wanted && !m_image.isNull()) {
        m_image = s_last.second; // its edge is clear, so a pixel more or less is nothing
        return;
    }
    paint(look);
    if (m_isWhole && m_image.sizeInBytes() <= MostKept && Budget::take(0)) // else it may lack something
        s_last = { wanted, m_image };
}

void LookImage::draw(QPainter *target) const
{
    if (m_image.isNull())
        return;
    target->save();
    target->resetTransform();
    QTransform back = QTransform::fromScale(1 / m_scale, 1 / m_scale) * QTransform::fromTranslate(m_corner.x(), m_corner.y());
    back *= m_place;
    // A mere shift needs no smoothing, which would only blur the pixels.
    target->setRenderHint(QPainter::SmoothPixmapTransform, back.type() > QTransform::TxTranslate);
    // On scaled screens a unit of the target is still several pixels.
    target->setWorldTransform(back * target->combinedTransform().inverted());
    target->drawImage(QPointF(), m_image);
    target->restore();
}

void paintOver(QPainter *target, const QRectF &bounds, const std::function<void(QPainter *)> &look, BlendMode blend, const std::function<void(QPainter *)> &over)
{
    constexpr QPainter::CompositionMode kModes[] = { QPainter::CompositionMode_SourceOver,
        QPainter::CompositionMode_Multiply, QPainter::CompositionMode_Screen, QPainter::CompositionMode_Darken,
        QPainter::CompositionMode_Lighten };
    LookImage image(target, bounds);
    image.paint([&](QPainter *p) {
        look(p);
        p->setCompositionMode(kModes[qBound(0, int(blend), 4)]);
        over(p);
    });
    image.draw(target);
}

}
