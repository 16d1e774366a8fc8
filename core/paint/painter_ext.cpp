/*
 * Wraps a QPainter so that callers draw in page units, and keeps lines legible and drawing times
 * bounded on the way. Page units live in window and viewport while zoom stays in the world
 * transform, so line widths and pixel positions are worked out through combinedTransform(), which
 * joins both. Strokes pass a check against Budget first, then have their pen adjusted to the
 * device, and only then reach the painter. Raster devices and PDFs part ways in several places,
 * because only the former fill pixels here. Picture effects come through one function pointer that
 * has to be registered before they show.
 */
#include "core/paint/painter_ext.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/paint/seen_parts.h"
#include "core/paint/smooth_edges.h"

#include <QGuiApplication>
#include <QPaintEngine>
#include <QPrinter>
#include <QScreen>

#include <cmath>

namespace zpt {

namespace {

constexpr double HairLine = 1.5; // device pixels up to which a pen counts as thin
constexpr double FaintestLine = 0.3; // of its colour, however thin it is

PictureEffects g_effects = nullptr;

/// Width of the pen in device pixels.
double deviceWidth(const QPen &pen, const QTransform &combined)
{
    // The root of the determinant is the mean scale of both directions: scales of 2 and 8 give 4,
    // so a pen of 3 becomes 12 pixels wide. A cosmetic pen is measured in device pixels already.
    return pen.isCosmetic() ? pen.widthF() : pen.widthF() * std::sqrt(std::abs(combined.determinant()));
}

/// Moves every point onto the centre of its device pixel, or onto the corner for lines of even width.
QPainterPath snapped(const QPainterPath &path, const QTransform &combined, double centre)
{
    bool possible = false;
    const QTransform back = combined.inverted(&possible);
    if (!possible)
        return path;
    QPainterPath moved = combined.map(path);
    for (int i = 0; i < moved.elementCount(); ++i) {
        // With centre 0.5 a point at 10.7 goes to 10.5, with centre 0 to 10.
        const QPainterPath::Element e = moved.elementAt(i);
        // Only what lies on the path: moving control points would dent curves.
        if (!e.isCurveTo() && e.type != QPainterPath::CurveToDataElement)
            moved.setElementPositionAt(i, std::floor(e.x) + centre, std::floor(e.y) + centre);
    }
    return back.map(moved);
}

}

PainterExt::PainterExt()
    : m_own(new QPainter)
    , m_painter(m_own.get())
{
}

PainterExt::PainterExt(QPaintDevice *device)
    : m_own(new QPainter(device))
    , m_painter(m_own.get())
{
}

PainterExt::PainterExt(QPainter *painter)
    : m_painter(painter)
{
}

PainterExt::~PainterExt() = default;

void PainterExt::setupPageCoordinate(int unit, double factor)
{
    const QPaintDevice *device = m_painter->device();
    if (!device)
        return;
    // Every unit but the point is left to callers that ask for device pixels.
    const int units = unit == 1 && factor > 0 ? qRound(PointsPerInch / factor) : device->logicalDpiX();
    // Window and viewport both span one inch, so only their ratio counts: at 96 dots per inch,
    // 1440 units fall on 96 pixels, 15 units on each. The viewport takes both resolutions, for
    // devices whose dots aren't square.
    m_painter->setWindow(0, 0, units, units);
    m_painter->setViewport(0, 0, device->logicalDpiX(), device->logicalDpiY());
}

QSizeF PainterExt::worldScale() const
{
    const QTransform t = m_painter->transform();
    // Lengths of the transformed unit vectors, so turning doesn't matter: at zoom 2 and 90 degrees
    // m11 is 0, yet this gives 2.
    return { std::hypot(t.m11(), t.m12()), std::hypot(t.m21(), t.m22()) };
}

void PainterExt::fill(const QColor &color)
{
    const QPaintDevice *device = m_painter->device();
    if (!device)
        return;
    m_painter->save();
    // This drops window and viewport as well, and restore() brings them back; without the pair,
    // page units would be lost after filling.
    m_painter->resetTransform();
    m_painter->fillRect(QRect(0, 0, device->width(), device->height()), color);
    m_painter->restore();
}

EdgesInTime::EdgesInTime(QPainter *painter, const QPainterPath &path)
    : m_painter(nullptr)
{
    constexpr int Least = 10;
    constexpr double PixelsOfStep = 20, AreaOfStep = 1000, SmoothVisitsOfStep = 100, PlainVisitsOfStep = 1000; // steps are microseconds
    constexpr double MostSmoothVisits = 3e7, Longest = 1e12;
    const QPaintEngine *engine = painter->paintEngine();
    if (engine && engine->type() != QPaintEngine::Raster) { // a PDF keeps the path and fills nothing
        m_isTooMuch = !Budget::take(Least + path.elementCount());
        return;
    }
    const QPaintDevice *device = painter->device();
    const SmoothEdges edges(path, painter->combinedTransform(), device ? QSizeF(device->width(), device->height()) : QSizeF(0, 0));
    const double visits = edges.visits();
    const bool isSmooth = painter->testRenderHint(QPainter::Antialiasing), staysSmooth = visits < MostSmoothVisits;
    // A length of 2000 pixels, an area of 100000 and 50000 smooth visits make 100 + 100 + 500
    // steps. From 3e7 visits on, the cheaper plain rate counts, since smoothing is then turned off
    // below.
    const double steps = edges.length() / PixelsOfStep + edges.area() / AreaOfStep + visits / (isSmooth && staysSmooth ? SmoothVisitsOfStep : PlainVisitsOfStep);
    // Capped while still a double, because converting a number too large for int64_t is undefined.
    m_isTooMuch = !Budget::take(Least + path.elementCount() + int64_t(std::min(steps, Longest)));
    if (staysSmooth || !isSmooth)
        return;
    m_painter = painter;
    m_painter->setRenderHint(QPainter::Antialiasing, false);
}

EdgesInTime::~EdgesInTime()
{
    // The hint was on whenever m_painter is set, so it can be turned on again without remembering
    // its state. The painter has to outlive this object.
    if (m_painter)
        m_painter->setRenderHint(QPainter::Antialiasing);
}

bool isStrokedInTime(const QPainter *painter, const QPainterPath &path, const QPen &pen)
{
    constexpr double Broad = 4, Longest = 1e12;
    const QPaintEngine *engine = painter->paintEngine();
    const double pixels = engine && engine->type() == QPaintEngine::Raster ? deviceWidth(pen, painter->combinedTransform()) : 0;
    // Thin pens and devices other than raster pass without taking from the Budget; a pen of 10
    // pixels on 5000 elements asks for 50000.
    return pixels < Broad || Budget::take(int64_t(std::min(pixels * path.elementCount(), Longest)));
}

void PainterExt::strokePath(const QPainterPath &path, const QPen &pen, bool pixelAligned)
{
    // Without room in the Budget the line is left out altogether.
    if (!isStrokedInTime(m_painter, path, pen))
        return;
    const QTransform combined = m_painter->combinedTransform();
    const bool isDocument = drawing::IsPdfEngine(m_painter), isPlain = pen.brush().style() == Qt::SolidPattern;
    const bool isLeftThin = isDocument && !isWidened(pen, m_painter);
    // Device dots to one pixel of screens, so that the width of a line left thin is judged by
    // screen pixels, not by the fine dots of the document.
    const double pixel = isLeftThin ? m_painter->device()->logicalDpiX() / ScreenDpi : 1;
    const double width = deviceWidth(pen, combined) / (pen.isCosmetic() ? 1 : pixel);
    QPen drawn = pen;
    if (isDocument && isPlain && !pen.isCosmetic()) {
        // Pages may be small: a line as wide as a pixel of screens would be a broad haze on paper, and dashes would run together.
        const double least = isLeftThin ? FaintestLine : 1;
        // Pen and measured width grow alike: a width of 0.1 with a least of 0.3 trebles the pen. A
        // width of 0, from a flattened transform, would divide by zero.
        if (width > 0 && width < least)
            drawn.setWidthF(pen.widthF() * least / width);
    } else if (width < HairLine) {
        // A line thinner than a pixel would vanish, one of 1.2 would blur.
        drawn.setWidthF(1);
        drawn.setCosmetic(true);
        // Full black would make grids the loudest thing in small pictures.
        if (width < 1 && !pen.isCosmetic() && isPlain) {
            QColor color = pen.color();
            // Faintness stands in for thinness: 0.5 pixels keep half the opacity, 0.1 pixels still
            // 0.3 of it.
            color.setAlphaF(color.alphaF() * qMax(width, FaintestLine));
            drawn.setColor(color);
        }
    }
    // Files may ask for lines that are wider than any whole number.
    const bool centred = std::fmod(std::round(qMax(width, 1.0)), 2) == 1;
    m_painter->strokePath(pixelAligned ? snapped(path, combined, centred ? 0.5 : 0) : path, drawn);
}

void PainterExt::drawImage(const QRectF &target, const QImage &image, const QRectF &source,
    Qt::ImageConversionFlags flags, const drawing::Effects *effects)
{
    if (image.isNull() || target.isEmpty())
        return;
    const QRectF whole(QPointF(0, 0), QSizeF(image.size()));
    // Effects run over the whole image before source cuts out its part.
    m_painter->drawImage(
        target, effects ? applyPictureEffects(image, effects) : image, source.isEmpty() ? whole : source, flags);
}

void setPictureEffects(PictureEffects function)
{
    g_effects = function;
}

QImage applyPictureEffects(const QImage &image, const drawing::Effects *effects)
{
    return effects && g_effects ? g_effects(image, *effects) : image;
}

ImagePainter::ImagePainter(
    int width, int height, double pixelRatio, QImage::Format format, uint fill, int dpiX, int dpiY)
    : m_image(qMax(0, qRound(width * pixelRatio)), qMax(0, qRound(height * pixelRatio)), format)
{
    // An empty size or a failed allocation leaves the painter inactive, so callers ask isNull()
    // before they paint.
    if (m_image.isNull())
        return;
    m_image.setDotsPerMeterX(qRound(dpiX / 0.0254));
    m_image.setDotsPerMeterY(qRound(dpiY / 0.0254));
    m_image.setDevicePixelRatio(pixelRatio);
    // A raw pixel value rather than a colour; 0 is transparent in the default format.
    m_image.fill(fill);
    begin(&m_image);
}

ImagePainter::~ImagePainter()
{
    // The image goes before the base class would end its painter.
    if (isActive())
        end();
}

QPen PainterFactory::hairLinePen(const QColor &color)
{
    QPen pen(color, 1);
    pen.setCosmetic(true);
    return pen;
}

// Unlike snapped(), this rounds to the nearest corner, 10.7 to 11, and moves the control points of
// curves too.
QPainterPath alignToPixel(const QPainterPath &path, const QTransform &combined)
{
    bool possible = false;
    const QTransform back = combined.inverted(&possible);
    if (!possible)
        return path;
    QPainterPath moved = combined.map(path);
    for (int i = 0; i < moved.elementCount(); ++i) {
        const QPainterPath::Element e = moved.elementAt(i);
        moved.setElementPositionAt(i, std::round(e.x), std::round(e.y));
    }
    return back.map(moved);
}

QVector<QPointF> convert2Beziers(const QVector<QPointF> &points)
{
    const int n = points.size();
    if (n < 2)
        return points;
    // A sixth of the way between both neighbours; the ends use themselves for the missing one. For
    // (0,0), (6,0), (12,6) the slopes at the first two points are (1,0) and (2,1), which puts the
    // first control points at (1,0) and (4,-1). Pieces that meet share a slope, so the curve has
    // no kink there.
    const auto slope = [&](int i) { return (points[qMin(i + 1, n - 1)] - points[qMax(i - 1, 0)]) / 6; };
    QVector<QPointF> curve;
    curve.reserve(3 * (n - 1) + 1);
    curve.append(points[0]);
    for (int i = 1; i < n; ++i) {
        curve.append(points[i - 1] + slope(i - 1));
        curve.append(points[i] - slope(i));
        curve.append(points[i]);
    }
    return curve;
}

}

namespace drawing {

double dpiScaled(double pixels)
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    return screen ? pixels * screen->logicalDotsPerInch() / 96 : pixels;
}

double transDevice2LogicDistance(double pixels, const QTransform &transform)
{
    const double scale = std::sqrt(std::abs(transform.determinant()));
    // At a scale of 4, 2 pixels are 0.5 units; a flattened transform has no answer and leaves the
    // number as it is.
    return scale > 0 ? pixels / scale : pixels;
}

bool IsPdfEngine(const QPainter *painter)
{
    const QPaintEngine *engine = painter ? painter->paintEngine() : nullptr;
    return engine && engine->type() == QPaintEngine::Pdf;
}

}
