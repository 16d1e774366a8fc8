/*
 * Paints the inside of a path with a colour, a hatch, a gradient or a picture. fillPath() first
 * checks that the path isn't too much work, then sends stretched pictures and frames to
 * fillWithPicture() and turns the rest into a brush by fillBrush(). Paths come in the painter's
 * coordinates, while the box of a FillArea lies in the shape's own and its transform leads from
 * there to the painter's; much of the code converts between the two. Devices that can't paint
 * textures get lines, clipped images or tiles instead.
 */
#include "core/drawing/fill_painter.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/crowded_path.h"
#include "core/drawing/effect.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/light.h"
#include "core/drawing/look_image.h"
#include "core/drawing/svg.h"
#include "core/paint/clear_image.h"
#include "core/paint/common_area.h"
#include "core/paint/hatch.h"
#include "core/paint/hidden_parts.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/pdf_images.h"
#include "core/paint/variant_image.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QPaintEngine>
#include <QPainter>

#include <cmath>
#include <optional>

namespace drawing {

namespace {

constexpr double Pi = 3.14159265358979323846;
/// Gradients without a formula are smooth: more pixels than this show nothing more.
constexpr int GradientPixels = 512;

/// The shades mix the colour with white or black.
double shadeAmount(int mode)
{
    // The sign tells the direction, plus towards white and minus towards black, and the number how
    // far to go. Modes not named here give 0, which callers take as "leave the colour alone".
    switch (mode) {
    case PathFillLighten: return 0.4;
    case PathFillLightenLess: return 0.2;
    case PathFillDarken: return -0.4;
    case PathFillDarkenLess: return -0.2;
    default: return 0;
    }
}

/// The area for a fill that does not turn with its shape: the upright box around the turned shape.
FillArea upright(const FillArea &area)
{
    // Qt applies the step added last first: points move to the origin, are flipped, then turned,
    // and then moved back. Turning before flipping would turn flipped shapes the wrong way.
    const QPointF centre = area.rect.center();
    QTransform turn;
    turn.translate(centre.x(), centre.y());
    turn.rotate(area.rotation);
    turn.scale(area.flipH ? -1 : 1, area.flipV ? -1 : 1);
    turn.translate(-centre.x(), -centre.y());
    FillArea result = area;
    // A box of 100 by 50 turned by 90 degrees becomes one of 50 by 100 around the same centre.
    result.rect = turn.mapRect(area.rect);
    // Undoes the turn ahead of the area's transform, which makes it again, so that the two cancel
    // out and the rest of the transform stays.
    result.transform = turn.inverted() * area.transform;
    result.rotation = 0;
    // With no turn or flip left, fillBrush() can call itself with this area and won't come back
    // here.
    result.flipH = result.flipV = false;
    // The outline belongs to the box before the turn. Without it pathBrush() falls back to nested
    // boxes.
    result.outline = nullptr;
    return result;
}

/// Gradients of two colours, also there and back again, mix light and begin and end softly; those of more colours mix the
/// numbers of screens, as painters do.
bool isSoft(const GradientFillFetcher &fill)
{
    const auto &stops = fill.stops();
    // Red, white, red is there and back again; red, white, blue is not.
    return stops.size() == 2 || (stops.size() == 3 && stops.first().color == stops.last().color);
}

/// Stops between the stops lead painters along the mix of light.
void appendMixes(QGradientStops &stops, const QGradientStop &to)
{
    constexpr int Parts = 16, SameToTheEye = 24;
    // There must be a last stop already, which the caller sees to. It is copied, since appending
    // below may move the list in memory while its colour is still needed.
    const QGradientStop from = stops.last();
    const QColor &a = from.second, &b = to.second;
    const int apart = std::max({ std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue()) });
    if (apart < SameToTheEye || to.first - from.first < 0.01)
        return;
    const double first[] = { toLinear(a.redF()), toLinear(a.greenF()), toLinear(a.blueF()) };
    const double last[] = { toLinear(b.redF()), toLinear(b.greenF()), toLinear(b.blueF()) };
    for (int i = 1; i < Parts; ++i) {
        // The cosine makes the mix start and end flat: a quarter of the way has a share of about
        // 0.15, half of it 0.5 and three quarters about 0.85.
        const double part = double(i) / Parts, share = (1 - std::cos(part * Pi)) / 2;
        const auto mix = [share](double one, double other) { return one + (other - one) * share; };
        const auto channel = [&](int at) { return std::min(1.0, toGamma(mix(first[at], last[at]))); };
        // Only the colours are mixed as light; the opacity is a plain number and is mixed as such.
        // The stop at the end itself is left to the caller.
        stops.append({ from.first + (to.first - from.first) * part, QColor::fromRgbF(channel(0), channel(1), channel(2), mix(a.alphaF(), b.alphaF())) });
    }
}

/// Painters forget all but one of several stops at the same place. Hard edges need both of their colours.
void setStops(QGradient &gradient, const GradientFillFetcher &fill, int mode, double from = 0)
{
    constexpr double Edge = 1e-5;
    const bool soft = isSoft(fill);
    QGradientStops stops;
    for (const GradientFillFetcher::Stop &stop : fill.stops()) {
        // Squeezes the stops into the range that begins at "from", as circles need it around their
        // focus: with 0.5, a stop at 0.5 moves to 0.75.
        const double pos = from + stop.pos * (1 - from);
        // Two colours at 0.5 end up at 0.5 and 0.50001. A third one there takes the place of the
        // second, so that the outer two make the edge.
        const bool edge = !stops.isEmpty() && pos - stops.last().first < Edge;
        if (edge && stops.size() > 1 && pos - stops[stops.size() - 2].first < 2 * Edge)
            stops.removeLast(); // three colours at one place: the middle one has no room
        // Behind 1 there is no room for a second colour. The earlier one steps back a little, and
        // the new one gets 1 itself.
        if (edge && pos + Edge > 1)
            stops.last().first = 1 - Edge;
        const QGradientStop next { edge ? qMin(1.0, pos + Edge) : pos, shaded(stop.color, mode) };
        // The two sides of a hard edge lie far closer together than the least distance for which
        // stops are put in between, so the edge stays hard.
        if (soft && !stops.isEmpty())
            appendMixes(stops, next);
        stops.append(next);
    }
    gradient.setStops(stops);
    // The colour of a clear stop counts, as it does in documents that are exported.
    gradient.setInterpolationMode(QGradient::ComponentInterpolation);
}

QBrush linearBrush(const GradientFillFetcher &fill, const FillArea &area, int mode)
{
    const Fill &f = fill.getFill();
    QRectF rect = area.rect;
    // A tile larger than the shape only moves the ends of radial gradients.
    const RelativeRectangle tile = f.tileRectangle();
    // Documents write down each copy, and nobody sees thousands.
    constexpr double Narrowest = 1 / 500.0;
    const QRectF part = tile.of(rect);
    // The tile counts only if its insets make it smaller than the box in at least one direction.
    // Insets that cross give a negative size and fail the test for the narrowest tile too.
    const bool tiled = (tile.left + tile.right > 0 || tile.top + tile.bottom > 0) && part.width() > rect.width() * Narrowest && part.height() > rect.height() * Narrowest;
    if (tiled)
        rect = part;
    // Where the angle is scaled, 45 degrees in a box of 200 by 100 become about 63, which is
    // square to the diagonal of that box.
    double angle = f.linearAngle().degree() * Pi / 180;
    // Such a gradient is stretched with the shape, as if that had been a square: bands of one colour lean with its diagonal.
    if (f.isAngleScaled())
        angle = std::atan2(rect.width() * std::sin(angle), rect.height() * std::cos(angle));
    const QPointF direction(std::cos(angle), std::sin(angle));
    // Half the length of the box as seen along the direction, so that the first and the last
    // colour fall on opposite corners or sides. A box of 200 by 100 gives 100 at 0 degrees and 50
    // at 90.
    const double reach = (std::fabs(rect.width() * direction.x()) + std::fabs(rect.height() * direction.y())) / 2;
    QLinearGradient gradient(rect.center() - direction * reach, rect.center() + direction * reach);
    setStops(gradient, fill, mode);
    // Along a line there is just one way to mirror, so the axis of the flip makes no difference.
    if (tiled)
        gradient.setSpread(f.tileFlip() == TileFlipNone ? QGradient::RepeatSpread : QGradient::ReflectSpread);
    QBrush brush(gradient);
    brush.setTransform(area.transform);
    return brush;
}

QRectF focusBox(const GradientFillFetcher &fill, const FillArea &area)
{
    // A focus that comes with the area goes before that of the fill. pathBrush() chooses in the
    // same way for its boxes and its key; the two have to agree.
    const RelativeRectangle focus = area.focus ? *area.focus : fill.focusRectangle();
    const QRectF box = focus.of(area.rect);
    // Insets that cross each other mean a point between them.
    return { QPointF(qMin(box.left(), box.right()), qMin(box.top(), box.bottom())),
        QSizeF(qMax(0.0, box.width()), qMax(0.0, box.height())) };
}

// The circle reaches to the corner that is farthest from the middle of the focus, so no part of
// the box lies beyond the last colour.
QBrush circleBrush(const GradientFillFetcher &fill, const FillArea &area, int mode)
{
    const QRectF focus = focusBox(fill, area);
    const QPointF centre = focus.center();
    double radius = 0;
    for (const QPointF &corner :
        { area.rect.topLeft(), area.rect.topRight(), area.rect.bottomLeft(), area.rect.bottomRight() })
        radius = qMax(radius, std::hypot(corner.x() - centre.x(), corner.y() - centre.y()));
    // A box without any size leaves no circle to draw, and the radius is divided by below.
    if (radius <= 0)
        return fill.stops().last().color;
    QRadialGradient gradient(centre, radius);
    // The first colour fills a circle around the focus box, and the stops share what remains. A
    // focus of 60 by 80 has half a diagonal of 50, so with a radius of 100 they begin at 0.5. The
    // limit of 0.99 keeps them from falling together at 1.
    setStops(gradient, fill, mode, std::min(0.99, std::hypot(focus.width(), focus.height()) / 2 / radius));
    QBrush brush(gradient);
    brush.setTransform(area.transform);
    return brush;
}

/// The colours of a gradient from 0 to 1 in 1024 steps.
QVector<QRgb> ramp(const GradientFillFetcher &fill, int mode)
{
    constexpr int Steps = 1024;
    QImage line(Steps, 1, QImage::Format_ARGB32_Premultiplied);
    line.fill(0);
    QLinearGradient gradient(0, 0, Steps, 0);
    setStops(gradient, fill, mode);
    // The painter lives for this statement only, so it is done with the image before the pixels
    // are read.
    QPainter(&line).fillRect(line.rect(), gradient);
    const auto *pixels = reinterpret_cast<const QRgb *>(line.constScanLine(0));
    // Copied, as the pixels go away with the image. They are premultiplied, which suits images of
    // that format but has to be undone for a QColor.
    return QVector<QRgb>(pixels, pixels + Steps);
}

/// Colour by how far a point lies between the focus box and the edge, whichever side is nearest.
QImage boxGradient(const GradientFillFetcher &fill, const RelativeRectangle &focus, const QSize &size, int mode)
{
    const QVector<QRgb> colors = ramp(fill, mode);
    // Gives 0 within the focus, rising to 1 at the edge. With an inset of 0.25 in front, a point
    // at 0.125 gets 0.5. An inset of 0 is never divided by, because the middles of pixels lie
    // strictly between 0 and 1.
    const auto distances = [](int count, double before, double after) {
        QVector<double> d(count);
        for (int i = 0; i < count; ++i) {
            const double at = (i + 0.5) / count;
            d[i] = at < before ? (before - at) / before : at > 1 - after ? (at - 1 + after) / after : 0;
        }
        return d;
    };
    // Insets beyond the box, or negative ones, are brought back to its edges, which keeps the
    // distances from 0 to 1 and the index into the colours in range.
    const QVector<double> x = distances(size.width(), qBound(0.0, focus.left, 1.0), qBound(0.0, focus.right, 1.0));
    const QVector<double> y = distances(size.height(), qBound(0.0, focus.top, 1.0), qBound(0.0, focus.bottom, 1.0));
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    // Columns and rows were measured once each, so a pixel only has to take the larger value: 0.5
    // across and 0.2 down give colour 511 of 1023.
    for (int j = 0; j < size.height(); ++j) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(j));
        for (int i = 0; i < size.width(); ++i)
            line[i] = colors[int(qMax(x[i], y[j]) * (colors.size() - 1))];
    }
    return image;
}

/// Ever smaller copies of the outline, shrinking towards the focus.
QImage outlineGradient(
    const GradientFillFetcher &fill, const QPainterPath &outline, const QRectF &box, const QPointF &focus, const QSize &size)
{
    constexpr int Steps = 64;
    const QVector<QRgb> colors = ramp(fill, PathFillNorm);
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    // What the outline leaves free gets the outermost colour, so that no gap shows along the edge
    // of the shape.
    image.fill(colors.last());
    QPainter p(&image); // smooth edges between colours so alike would only take time
    // Each copy replaces what lies below it. Blended, half clear colours would pile up towards the
    // middle.
    p.setCompositionMode(QPainter::CompositionMode_Source);
    p.scale(size.width() / box.width(), size.height() / box.height());
    p.translate(-box.topLeft());
    QPainterPath filled = outline;
    filled.setFillRule(Qt::WindingFill);
    // From the largest to the smallest, since each copy covers the middle of the one before.
    for (int i = Steps; i > 0; --i) {
        // A copy takes the colour from the middle of its ring: the outermost one 1015 of 1023, the
        // innermost one 7. Copies whose edges would take too long are left out.
        const double part = double(i) / Steps;
        p.save();
        p.translate(focus);
        p.scale(part, part);
        p.translate(-focus);
        if (!zpt::EdgesInTime(&p, filled).isTooMuch())
            p.fillPath(filled, QColor::fromRgba(qUnpremultiply(colors[int((part - 0.5 / Steps) * (colors.size() - 1))])));
        p.restore();
    }
    return image;
}

/// Textures repeat: smoothed edges would take on the colours of the opposite ones. These pixels around a picture keep them apart.
constexpr int Frame = 2;

/// The picture with its edges continued. Large ones aren't copied: nobody misses their outermost pixels, which become the frame.
QImage framed(const QImage &image)
{
    constexpr int Large = 1024;
    if (std::min(image.width(), image.height()) > Large)
        return image;
    // The rows are read as QRgb below, which needs 32 bits for each pixel.
    const QImage inner = image.depth() == 32 ? image : image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QImage result(inner.width() + 2 * Frame, inner.height() + 2 * Frame, inner.format());
    for (int y = 0; y < result.height(); ++y) {
        // Rows outside the picture repeat the nearest one. With a height of 10 the result has 14
        // rows: 0 and 1 repeat the first, 12 and 13 the last. The columns are continued in the
        // same way, so there must be at least one pixel.
        const auto *from = reinterpret_cast<const QRgb *>(inner.constScanLine(qBound(0, y - Frame, inner.height() - 1)));
        auto *to = reinterpret_cast<QRgb *>(result.scanLine(y));
        to = std::fill_n(to, Frame, from[0]);
        to = std::copy_n(from, inner.width(), to);
        std::fill_n(to, Frame, from[inner.width() - 1]);
    }
    return result;
}

// Maps the picture without its frame onto the box; the frame comes to lie just outside. An image
// 104 pixels wide with a frame of 2 is moved 2 to the left and, for a box of 200, doubled. The box
// may not be empty if anything is to be seen.
QBrush stretchedBrush(const QImage &image, const QRectF &to, const QTransform &transform, int frame = 0)
{
    QBrush brush(image);
    brush.setTransform(QTransform::fromTranslate(-frame, -frame)
        * QTransform::fromScale(to.width() / (image.width() - 2 * frame), to.height() / (image.height() - 2 * frame))
        * QTransform::fromTranslate(to.x(), to.y()) * transform);
    return brush;
}

QBrush pathBrush(const QPainter *painter, const GradientFillFetcher &fill, const FillArea &area, int mode)
{
    const QRectF &rect = area.rect;
    if (rect.isEmpty())
        return fill.stops().last().color;
    // Only ShadeShape with a known outline follows that outline. ShadeRect, and shapes without
    // one, get nested boxes.
    const bool byOutline = fill.shadeType() == ShadeShape && area.outline && !area.outline->isEmpty();
    const double scale = deviceScale(painter);
    // Sizes go up in steps of 32, so that nearby zooms share one cached image: 100 and 120 device
    // pixels both give 128.
    const auto pixels = [&](double length) { return qBound(2, int(std::ceil(length * scale / 32) * 32), GradientPixels); };
    const QSize size(pixels(rect.width()), pixels(rect.height()));
    const RelativeRectangle focus = area.focus ? *area.focus : fill.focusRectangle();

    // Colours go into the key as they are after shading. Anything new that changes the pixels has
    // to be added here, else the cache would hand out the image of another gradient.
    CacheKey key('g');
    key << size.width() << size.height() << focus.left << focus.top << focus.right << focus.bottom;
    for (const GradientFillFetcher::Stop &stop : fill.stops())
        key << stop.pos << shaded(stop.color, mode);
    if (byOutline)
        key << *area.outline;
    QImage image = VisualImageCacheManager::find(key.bytes());
    if (image.isNull()) {
        image = byOutline ? outlineGradient(fill, *area.outline, rect, focusBox(fill, area).center(), size)
                          : boxGradient(fill, focus, size, mode);
        image = framed(image);
        // With the budget used up the image still serves this once, but isn't kept for others.
        if (Budget::take(0)) // else it may lack something
            VisualImageCacheManager::insert(key.bytes(), image);
    }
    return stretchedBrush(image, rect, area.transform, Frame);
}

/// What the fill shows: a frame of a film, a drawing in its present colours, or a picture.
zpt::VariantImage pictureOf(const FillFetcher &fill, const zpt::VariantImage *frame)
{
    if (frame)
        return *frame;
    const Blip blip = fill.getFill().blip();
    const Svg svg = blip.blipSvg();
    // A drawing that yields nothing for the present colours falls back to the plain picture of the
    // blip, and where that is missing too the result is a null image.
    BlipAtomPtr atom = svg.isValid() ? svg.getLatestBilpAtom(fill.colorSchemeInterpreter()) : BlipAtomPtr();
    if (!atom)
        atom = blip.blipAtom();
    return atom ? atom->image() : zpt::VariantImage();
}

/// The same as pixels, recoloured, with about as many as the device shows of it.
QImage fillImage(const FillFetcher &fill, const zpt::VariantImage *frame, const QSize &wanted)
{
    return recolored(pictureOf(fill, frame), wanted, fill.getFill().blip().effects(), fill.colorSchemeInterpreter());
}

/// Where the uncropped picture lies so that its visible part covers the box.
QRectF uncropped(const QRectF &box, const RelativeRectangle &crop)
{
    // With a quarter cropped on the left, a box 300 wide shows three quarters of a picture that is
    // 400 wide and begins 100 further left. Negative crops leave room around the picture. A crop
    // that leaves nothing returns the box, which also avoids a division by zero.
    const double w = 1 - crop.left - crop.right, h = 1 - crop.top - crop.bottom;
    if (w <= 0 || h <= 0)
        return box;
    const QSizeF size(box.width() / w, box.height() / h);
    return { box.topLeft() - QPointF(size.width() * crop.left, size.height() * crop.top), size };
}

QSize devicePixels(const QRectF &rect, double scale)
{
    // At least one pixel, so that thin pictures don't vanish. Each side is limited by itself;
    // beyond the limit the image loses its proportions, but drawing stretches it to its place
    // anyway.
    constexpr double Most = 16384;
    return { int(qBound(1.0, std::ceil(rect.width() * scale), Most)),
        int(qBound(1.0, std::ceil(rect.height() * scale), Most)) };
}

/// One tile with its mirrored copies, so that it repeats in all directions.
QImage flippedTile(const QImage &tile, TileFlipMode flip)
{
    const bool x = flip == TileFlipX || flip == TileFlipXY, y = flip == TileFlipY || flip == TileFlipXY;
    if (!x && !y)
        return tile;
    QImage all(tile.width() * (x ? 2 : 1), tile.height() * (y ? 2 : 1), QImage::Format_ARGB32_Premultiplied);
    all.fill(0);
    QPainter p(&all);
    // The two counters say both where a copy goes and how it is mirrored: the one at 1, 0 lies on
    // the right and is flipped across.
    for (int i = 0; i <= int(x); ++i) {
        for (int j = 0; j <= int(y); ++j)
            p.drawImage(i * tile.width(), j * tile.height(), tile.mirrored(i, j));
    }
    return all;
}

/// With room around it where the piece is larger. Documents say how much larger, so that room costs no more pixels than a screen has.
QImage pieceOf(const QImage &whole, const QRect &piece)
{
    constexpr double MostPixels = 4e6, Longest = 2048;
    // A piece within the picture can't grow larger than the picture itself, so only pieces that
    // stick out and are large need the smaller image below.
    if (double(piece.width()) * piece.height() <= MostPixels || whole.rect().contains(piece))
        return whole.copy(piece);
    QImage image = zpt::clearImage(piece.size(), Longest);
    QPainter p(&image);
    p.setRenderHint(QPainter::SmoothPixmapTransform);
    // The image may have fewer pixels than the piece. Scaling by their ratio lets the next step go
    // on counting in pixels of the whole picture.
    p.scale(double(image.width()) / piece.width(), double(image.height()) / piece.height());
    p.drawImage(-piece.topLeft(), whole);
    return image;
}

QBrush tiledBrush(const QPainter *painter, const FillFetcher &fill, const FillArea &area)
{
    const Fill &f = fill.getFill();
    // No size is asked for here, as the crop and the size on the page are worked out from the
    // picture as a whole.
    const QImage whole = fillImage(fill, area.frame, {});
    if (whole.isNull())
        return Qt::NoBrush;
    const RelativeRectangle crop = f.sourceRectangle();
    // Rounded outwards to whole pixels. The size below goes by this rounded part and not by the
    // crop, so that the picture isn't distorted.
    const QRect part = crop.isNull() ? whole.rect() : crop.of(QRectF(whole.rect())).toAlignedRect();
    QImage image = crop.isNull() ? whole : pieceOf(whole, part);
    if (image.isNull())
        return Qt::NoBrush;
    const zpt::VariantImage picture = pictureOf(fill, area.frame);
    // All sizes are in twips. With a resolution given, 300 pixels at 150 dpi are 2 inches or 2880
    // twips; otherwise the picture's own measures count.
    const QSizeF natural = f.blipDpi() ? QSizeF(whole.size()) * TwipsPerInch / f.blipDpi()
                                       : QSizeF(picture.widthIn(zpt::LengthUnit::Twip), picture.heightIn(zpt::LengthUnit::Twip));
    const QSizeF size(natural.width() * part.width() / whole.width() * f.tileHorizontalRatio(),
        natural.height() * part.height() / whole.height() * f.tileVerticalRatio());
    // Asked this way round so that sizes that are no numbers are turned away too. Negative sizes
    // pass, as only their amount is looked at.
    if (!(std::fabs(size.width()) > 0.5 && std::fabs(size.height()) > 0.5))
        return Qt::NoBrush;
    // Tiles much smaller than their pixels would flicker; shrink them once with care.
    const QSize shown = devicePixels(QRectF(QPointF(), QSizeF(std::fabs(size.width()), std::fabs(size.height()))),
        deviceScale(painter));
    // Only if both directions shrink to less than half. The size on the page stays the same, since
    // the transform below divides by the new number of pixels.
    if (shown.width() * 2 < image.width() && shown.height() * 2 < image.height())
        image = image.scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);

    // The column and the row are 0, 1 or 2 and share out the space that is left: AlignBottom, 7,
    // gives column 1 and row 2, so the first tile is centred at the bottom edge.
    const int column = f.tileAlignment() % 3, row = f.tileAlignment() / 3;
    const QPointF start(area.rect.x() + (area.rect.width() - size.width()) * column / 2
            + f.tileHorizontalOffset() / EmuPerTwip,
        area.rect.y() + (area.rect.height() - size.height()) * row / 2 + f.tileVerticalOffset() / EmuPerTwip);
    // The scale goes by the single tile, not by the doubled texture, so that each mirrored copy
    // keeps the full size of a tile.
    QBrush brush(flippedTile(image, f.tileFlip()));
    brush.setTransform(QTransform::fromScale(size.width() / image.width(), size.height() / image.height())
        * QTransform::fromTranslate(start.x(), start.y()) * area.transform);
    return brush;
}

// A rectangle added to a QPainterPath has five elements: the start and four lines, the last of
// which leads back. The comparison is exact, so a box that is slightly off takes the longer way.
bool isPlainRect(const QPainterPath &path, const QRectF &rect)
{
    if (path.elementCount() != 5 || path.boundingRect() != rect)
        return false;
    for (int i = 0; i < 5; ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isCurveTo() || (e.x != rect.left() && e.x != rect.right()) || (e.y != rect.top() && e.y != rect.bottom()))
            return false;
    }
    return true;
}

/// Documents and printers take drawings as such: sharp at any size, and their text stays text.
bool drawAsLines(QPainter *painter, const QPainterPath &path, const FillFetcher &fill, const FillArea &area)
{
    const Blip blip = fill.getFill().blip();
    // Frames and effects exist as pixels only, and a painter with textures does well with those.
    if (canPaintTextures(painter) || area.frame || !blip.effects().isEmpty())
        return false;
    const Svg svg = blip.blipSvg();
    const BlipAtomPtr atom = svg.isValid() ? svg.getLatestBilpAtom(fill.colorSchemeInterpreter()) : blip.blipAtom();
    if (!atom || atom->image().isRaster())
        return false;
    painter->save();
    // The clip is set before the transform, because the path is in the painter's coordinates and
    // the picture in those of the area.
    painter->setClipPath(path, Qt::IntersectClip);
    painter->setTransform(area.transform, true);
    zpt::PainterExt target(painter);
    const HRESULT hr = atom->image().render(&target, wholePicture(fill.getFill(), area.rect));
    painter->restore();
    // On failure the caller goes on with pixels, over whatever was drawn until then.
    return hr == S_OK;
}

/// The file of the picture, when these are all of its pixels as they are.
QByteArray unchangedFile(const FillFetcher &fill, const FillArea &area, const QSize &size)
{
    const Blip blip = fill.getFill().blip();
    // Frames, drawings and effects show other pixels than the file holds, so they get none.
    const BlipAtomPtr atom = area.frame || blip.blipSvg().isValid() || !blip.effects().isEmpty() ? BlipAtomPtr() : blip.blipAtom();
    const zpt::VariantImage image = atom ? atom->image() : zpt::VariantImage();
    // An image that was scaled for the device differs from the file in size, which makes the
    // result empty.
    return image.isRaster() && QSize(image.orgWidth(), image.orgHeight()) == size ? image.rawData() : QByteArray();
}

/// The toolkit's documents repeat a tile from where the painter stands, whatever place the brush has.
void fillWithTiles(QPainter *painter, const QPainterPath &path, QBrush brush)
{
    constexpr int SmallTile = 256 * 256;
    // The brush gives its place to the painter, and the path goes the opposite way, so that it is
    // filled where it was before.
    const QTransform place = brush.transform();
    brush.setTransform({});
    painter->save();
    // Packed as photos, tiles would show their edges.
    const QSize size = brush.textureImage().size();
    painter->setRenderHint(QPainter::LosslessImageRendering, size.width() * size.height() <= SmallTile);
    painter->setTransform(place, true);
    painter->fillPath(place.inverted().map(path), brush);
    painter->restore();
}

/// A path with its texture, wherever it lies.
QByteArray formOf(const QPainterPath &path, const QBrush &brush, int pathFillMode)
{
    constexpr double Fine = 1 << 12, Coarse = 16; // what moving them rounds off
    // Everything is measured from this corner, so that equal shapes at different places have the
    // same form.
    const QPointF corner = path.boundingRect().topLeft();
    const QTransform place = brush.transform();
    QByteArray form;
    QDataStream out(&form, QIODevice::WriteOnly);
    const QImage texture = brush.textureImage();
    constexpr int SmallTile = 1 << 18; // made anew each time
    // Small textures go by their contents, because an equal one made anew has another cache key.
    // Hashing large ones would cost more, so for them the key has to do.
    if (texture.sizeInBytes() <= SmallTile)
        out << texture.size() << QCryptographicHash::hash(QByteArray::fromRawData(reinterpret_cast<const char *>(texture.constBits()), int(texture.sizeInBytes())), QCryptographicHash::Sha1);
    else
        out << texture.cacheKey();
    out << pathFillMode << int(path.fillRule());
    for (const double turn : { place.m11(), place.m12(), place.m21(), place.m22() })
        out << qRound64(turn * Fine);
    // Where the texture begins relative to the path belongs to the form: moving both together
    // changes nothing, moving one of them does.
    out << qRound64((place.dx() - corner.x()) * Coarse) << qRound64((place.dy() - corner.y()) * Coarse);
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element point = path.elementAt(i);
        out << int(point.type) << qRound64((point.x - corner.x()) * Coarse) << qRound64((point.y - corner.y()) * Coarse);
    }
    return form;
}

/// Stands for a linked picture that can't be had: nobody would look for what leaves no trace.
void paintAbsent(QPainter *painter, const QPainterPath &path, const FillFetcher &fill, const FillArea &area)
{
    // Called whenever no image could be had, but only linked pictures get the grey box with their
    // name.
    const BlipAtomPtr atom = fill.getFill().blip().blipAtom();
    if (!isLinkedBlip(atom.get()))
        return;
    constexpr double LetterHeight = 10 * TwipsPerPoint;
    painter->save();
    painter->fillPath(path, QColor(0xF2, 0xF2, 0xF2));
    painter->strokePath(path, QPen(QColor(0xA0, 0xA0, 0xA0), TwipsPerPoint));
    // The box and its border were painted in the painter's coordinates. The name is clipped there
    // as well, but written in those of the area, so that it turns with the shape.
    painter->setClipPath(path, Qt::IntersectClip);
    painter->setTransform(area.transform, true);
    painter->setPen(QColor(0x60, 0x60, 0x60));
    QFont font = painter->font();
    // The painter counts in twips, so a pixel of the font is one twip and 10 points are 200.
    font.setPixelSize(int(LetterHeight));
    painter->setFont(font);
    painter->drawText(area.rect, Qt::AlignCenter | Qt::TextWrapAnywhere, atom->fileName().section(QLatin1Char('/'), -1));
    painter->restore();
}

/// Nothing else gets into files: people cut off what nobody is to see.
static void drawSection(QPainter *painter, const QImage &image, const QRectF &place, const QRectF &section)
{
    const QRectF seen = place & section;
    if (seen.isEmpty())
        return;
    // Pixels for each unit of the place. An image of 100 pixels across a place of 200 has 0.5, so
    // a section from 50 to 150 takes the pixels from 25 to 75.
    const QSizeF unit(image.width() / place.width(), image.height() / place.height());
    painter->drawImage(seen, image,
        QRectF((seen.x() - place.x()) * unit.width(), (seen.y() - place.y()) * unit.height(), seen.width() * unit.width(), seen.height() * unit.height()));
}

// Tries the simplest ways first: drawing the picture as lines, then a bare image for an upright
// rectangle, then a texture, and last an image behind a clip for painters without textures. Where
// there is no image, paintAbsent() takes over.
void fillWithPicture(QPainter *painter, const QPainterPath &path, const FillFetcher &fill, const FillArea &area)
{
    const QRectF place = wholePicture(fill.getFill(), area.rect);
    if (place.isEmpty() || drawAsLines(painter, path, fill, area))
        return;
    const QImage image = fillImage(fill, area.frame, devicePixels(place, pictureScale(painter)));
    if (image.isNull())
        return paintAbsent(painter, path, fill, area);
    const zpt::OriginalPicture original(painter, [&] { return unchangedFile(fill, area, image.size()); });
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    const QRectF box = path.boundingRect();
    if (area.transform.isIdentity() && isPlainRect(path, box)) {
        // Most pictures: no brush, so that the edges keep their own pixels.
        return drawSection(painter, image, place, box);
    }
    QPainterPath seen = path;
    const QRectF covered = area.transform.mapRect(place);
    // The half unit forgives rounding, so that a picture that covers the path isn't cut for
    // nothing.
    if (!covered.adjusted(-0.5, -0.5, 0.5, 0.5).contains(box)) { // a brush would begin again there
        // The place is mapped as a polygon, since it may be turned; its upright box would let the
        // texture repeat in the corners.
        QPainterPath limit;
        limit.addPolygon(area.transform.map(QPolygonF(place)));
        limit.closeSubpath();
        seen = zpt::commonArea(path, limit);
    }
    if (canPaintTextures(painter)) {
        painter->fillPath(seen, stretchedBrush(framed(image), place, area.transform, Frame));
        return;
    }
    const QTransform toPicture = area.transform.inverted(), toCorner = QTransform::fromTranslate(-place.x(), -place.y());
    const QTransform toPixels = QTransform::fromScale(image.width() / place.width(), image.height() / place.height());
    // Takes the path back from the painter's coordinates to the area's, then to the corner of the
    // picture, and then to its pixels, which is what hidden parts are counted in.
    const QPainterPath form = (toPicture * toCorner * toPixels).map(seen);
    // Whoever gets the document takes out more than they see.
    const QImage shown = zpt::withoutHiddenParts(image, form);
    // An equal cache key means that nothing had to be hidden, and only then may the file go along
    // as it is. Otherwise the file is cut by the same form, which fits because unchangedFile()
    // only gives files with just as many pixels.
    const bool isWhole = shown.cacheKey() == image.cacheKey();
    const zpt::OriginalPicture cut(painter, [&] {
        const QByteArray file = unchangedFile(fill, area, image.size());
        return isWhole ? file : zpt::withoutHiddenParts(zpt::plainPhoto(file).jpeg, form);
    });
    painter->save();
    painter->setClipPath(seen, Qt::IntersectClip);
    painter->setTransform(area.transform, true);
    // The section has to be in the coordinates of the place, hence the way back through the area's
    // transform. The clip gives the exact shape, this only bounds the pixels used.
    drawSection(painter, shown, place, toPicture.mapRect(seen.boundingRect()));
    painter->restore();
}

}

QRectF wholePicture(const Fill &fill, const QRectF &box)
{
    // The stretch insets give the box that the visible part covers; the crop then enlarges it to
    // the whole picture.
    return uncropped(fill.stretchRectangle().of(box), fill.sourceRectangle());
}

double deviceScale(const QPainter *painter)
{
    // The mean scale of both directions, whatever the rotation: 2 across and 8 down give 4.
    // Mirroring makes the determinant negative, hence the absolute value.
    return std::sqrt(std::fabs(painter->combinedTransform().determinant()));
}

QColor shaded(const QColor &color, int pathFillMode)
{
    const double amount = shadeAmount(pathFillMode);
    // An invalid colour stays invalid; mixing would make a real one of it.
    if (amount == 0 || !color.isValid())
        return color;
    const double other = amount > 0 ? 255 : 0, part = std::fabs(amount);
    // Lightened by 0.4, a channel of 100 becomes 162; darkened by 0.4 it becomes 60. The opacity
    // stays as it is.
    const auto mix = [&](int v) { return qRound(v + (other - v) * part); };
    return QColor(mix(color.red()), mix(color.green()), mix(color.blue()), color.alpha());
}

QColor shadeOver(int pathFillMode)
{
    // White or black with this opacity, laid over opaque pixels, comes to the same as shaded()
    // does for a single colour. Without a shade it is fully clear.
    const double amount = shadeAmount(pathFillMode), tone = amount > 0 ? 1 : 0;
    return QColor::fromRgbF(tone, tone, tone, std::fabs(amount));
}

QBrush fillBrush(const QPainter *painter, const FillFetcher &fill, const FillArea &area, int pathFillMode)
{
    if (!fill.isVisible())
        return Qt::NoBrush;
    // Whole turns count as none.
    const bool turned = std::fmod(area.rotation, 360) != 0 || area.flipH || area.flipV;
    if (turned && !fill.rotateWithShape() && (fill.type() == FillGradient || fill.type() == FillPicture))
        return fillBrush(painter, fill, upright(area), pathFillMode);

    switch (fill.type()) {
    case FillSolid: return shaded(fill.fillColor(), pathFillMode);
    case FillPattern: {
        const PatternFillFetcher pattern(fill);
        QColor fore = shaded(pattern.foreground(), pathFillMode), back = shaded(pattern.background(), pathFillMode);
        if (zpt::isBlackAndWhite(painter)) { // their form tells hatches apart, however near their colours are
            // Black ink where the background is clear or the lines are no lighter than it, else
            // white ink on black. The opacities stay, so a clear background remains clear.
            const int ink = !back.alpha() || qGray(fore.rgb()) <= qGray(back.rgb()) ? 0 : 255;
            fore.setRgb(ink, ink, ink, fore.alpha());
            back.setRgb(255 - ink, 255 - ink, 255 - ink, back.alpha());
        }
        const QImage tile = zpt::createPatternImage(pattern.pattern(), fore, back);
        return tile.isNull() ? QBrush(pattern.foreground()) : zpt::patternBrush(painter, tile);
    }
    case FillGradient: {
        const GradientFillFetcher gradient(fill);
        // What is neither linear nor a circle, ShadeShape and ShadeRect, goes to pathBrush().
        switch (gradient.shadeType()) {
        case ShadeLinear: return linearBrush(gradient, area, pathFillMode);
        case ShadeCircle: return circleBrush(gradient, area, pathFillMode);
        default: return pathBrush(painter, gradient, area, pathFillMode);
        }
    }
    case FillPicture: {
        // fillPath() takes stretched pictures to fillWithPicture() and doesn't get here with them.
        // This brush has no frame and repeats outside of its place.
        if (!fill.getFill().isStretched())
            return tiledBrush(painter, fill, area);
        const QRectF place = wholePicture(fill.getFill(), area.rect);
        const QImage image = fillImage(fill, area.frame, devicePixels(place, deviceScale(painter)));
        return image.isNull() || place.isEmpty() ? QBrush() : stretchedBrush(image, place, area.transform);
    }
    default: return Qt::NoBrush;
    }
}

void fillPath(
    QPainter *painter, const QPainterPath &path, const FillFetcher &fill, const FillArea &area, int pathFillMode)
{
    if (!fill.isVisible() || path.isEmpty())
        return;
    // Zero stands for a path that isn't crowded, and is set for pictures, as they have no way of
    // being filled in parts.
    const int64_t ifCrowded = fill.type() == FillPicture ? 0 : workIfCrowded(painter, path);
    std::optional<zpt::EdgesInTime> edges;
    // Crowded paths are paid for from the budget; the others are watched by an object that lives
    // until the end of this function. If either says no, nothing is painted.
    if (ifCrowded ? !Budget::take(ifCrowded) : edges.emplace(painter, path).isTooMuch())
        return;
    if (fill.type() == FillPicture && (fill.getFill().isStretched() || area.frame)) {
        // Decided here once more, because this way doesn't lead through fillBrush().
        const bool turned = std::fmod(area.rotation, 360) != 0 || area.flipH || area.flipV;
        fillWithPicture(painter, path, fill, turned && !fill.rotateWithShape() ? upright(area) : area);
    } else {
        QBrush brush = fillBrush(painter, fill, area, pathFillMode);
        if (fill.type() == FillGradient && zpt::isBlackAndWhite(painter))
            brush = linearBrush(GradientFillFetcher(fill), area, pathFillMode); // all kinds become white areas with an edge
        const bool textured = brush.style() == Qt::TexturePattern;
        if (textured && painter->paintEngine()->type() == QPaintEngine::Pdf) {
            const QSize tile = brush.textureImage().size();
            // A mirrored tile is larger than the picture in the file, so the sizes differ and the
            // file isn't used for it.
            const zpt::OriginalPicture original(painter, [&] { return fill.type() == FillPicture ? unchangedFile(fill, area, tile) : QByteArray(); });
            fillWithTiles(painter, path, brush);
        } else if (textured && !canPaintTextures(painter)) {
            // Has the same fill painted by another painter into an image, which is kept by its
            // form, and draws that image here.
            LookImage image(painter, path.boundingRect());
            image.paintOnce(formOf(path, brush, pathFillMode), [&](QPainter *p) { fillPath(p, path, fill, area, pathFillMode); });
            image.draw(painter);
            // The inner call went on to the shade at the end, so going on here would shade
            // pictures twice.
            return;
        } else {
            // Hatches keep their hard pixels; pictures and gradients are smoothed.
            if (textured)
                painter->setRenderHint(QPainter::SmoothPixmapTransform, fill.type() != FillPattern);
            ifCrowded ? fillCrowded(painter, path, brush) : painter->fillPath(path, brush);
        }
    }
    // Colours were shaded already, pictures are now.
    if (fill.type() == FillPicture && shadeAmount(pathFillMode) != 0)
        painter->fillPath(path, shadeOver(pathFillMode));
}

}
