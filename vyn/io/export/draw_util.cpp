/*
 * Draws a slide or shapes into images and vector files. Each constructor sets m_size, the area to
 * show, and m_paint, which draws that area from its corner; paint() scales it to the device, and
 * image(), drawing() and write() build on that. To find how far shapes really reach, their
 * constructors first show a generous area, draw it small through this same object, and then show
 * only what was painted. Slides and visuals are held as plain pointers until painting, so they
 * have to live as long as they may be drawn.
 */
#include "vyn/io/export/draw_util.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/paint/painter_ext.h"
#include "core/paint/vector_file.h"
#include "core/text/text_frame.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

QRect paintedPart(const QImage &image)
{
    // Reads pixels of 32 bits, as image() makes them. The result stays empty if nothing is
    // painted.
    QRect part;
    for (int y = 0; y < image.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        const auto isPainted = [](QRgb pixel) { return qAlpha(pixel) != 0; };
        const auto *end = row + image.width(), *first = std::find_if(row, end, isPainted);
        if (first == end)
            continue;
        // Searches from the right, and base() is one past the pixel found. With 3 to 6 painted,
        // first is 3 and base() is 7, so 1 is taken off for a corner that belongs to the
        // rectangle.
        const auto last = std::find_if(std::make_reverse_iterator(end), std::make_reverse_iterator(row), isPainted);
        part |= QRect(QPoint(int(first - row), y), QPoint(int(last.base() - row) - 1, y));
    }
    return part;
}

KDrawUtil4IO::KDrawUtil4IO(ISlideBase *slide)
    : m_size(getSlideSizeF(slide->getPresentation()))
{
    auto *presentation = static_cast<KPresentation *>(slide->getPresentation());
    m_paint = [=, page = m_size](zpt::PainterExt *painter) {
        KDrawingEnvParam environment;
        environment.output = true;
        SlideImgGenerator(presentation, ImageView).paint(painter, slide, { {}, page }, environment);
    };
}

/// How finely the used part is looked for, along the longer side. Charts come back from other programs, and would grow each time; of other
/// shapes a page may have hundreds.
constexpr double FineSteps = 2000, Steps = 400;

/// Shapes leave room for the longest corners and widest effects that they could have. This is what they use of it.
static QRectF usedPart(const KDrawUtil4IO &picture, const QRectF &bounds, double mostSteps)
{
    constexpr double FinestStep = 7.5;
    // One step for both directions keeps the pixels about square. Bounds of 8000 by 2000 with 400
    // steps give a step of 20, so an image of 400 by 100. The picture has to show exactly these
    // bounds at the time.
    const double step = std::max({ FinestStep, bounds.width() / mostSteps, bounds.height() / mostSteps });
    const QSize steps = (bounds.size() / step).toSize().expandedTo({ 1, 1 });
    const QRect painted = paintedPart(picture.image(steps, Qt::transparent));
    // Whole pixels rarely fit the step exactly, so the real size of one is worked out again before
    // going back to lengths.
    const double stepX = bounds.width() / steps.width(), stepY = bounds.height() / steps.height();
    return QRectF(painted.x() * stepX, painted.y() * stepY, painted.width() * stepX, painted.height() * stepY).translated(bounds.topLeft());
}

/// More than enough for bent letters, which don't tell how far they rise out of their frame.
static QRectF reachOf(const drawing::AbstractShape *shape, const AbstractVisual *visual)
{
    const QRectF frame = visual->rect();
    const bool hasLetters = shape->textFrame() && shape->textFrame()->hasText();
    // In the visual's own space. With letters, a frame of 100 by 50 at 0, 0 reaches at least from
    // -100, -50 to 200, 100.
    return frame | visual->boundingRectSelf(1) | (hasLetters ? frame.adjusted(-frame.width(), -frame.height(), frame.width(), frame.height()) : QRectF());
}

KDrawUtil4IO::KDrawUtil4IO(const std::vector<drawing::AbstractShape *> &shapes, AbstractContext *context)
{
    std::vector<AbstractVisual *> visuals;
    QRectF bounds, frames;
    for (drawing::AbstractShape *shape : shapes) {
        if (AbstractVisual *visual = shape->getVisual(context)) {
            visuals.push_back(visual);
            // Each visual has its own space, so the areas are joined in that of the layer.
            bounds |= visual->calcTransFromCurrent2Layer().mapRect(reachOf(shape, visual));
            frames |= visual->calcTransFromCurrent2Layer().mapRect(visual->rect());
        }
    }
    const auto show = [&](const QRectF &part) {
        m_size = part.size();
        m_paint = [=](zpt::PainterExt *painter) {
            (*painter)->translate(-part.topLeft());
            // Later shapes are painted over earlier ones. Saving and restoring keeps the place of
            // one from moving the next.
            for (AbstractVisual *visual : visuals) {
                const KDrawingEnvParam environment;
                (*painter)->save();
                (*painter)->setTransform(visual->calcTransFromCurrent2Layer(), true);
                visual->renderSelf(painter, &environment);
                (*painter)->restore();
            }
        };
    };
    show(bounds);
    // The argument is worked out before show() changes anything, so the measuring still sees the
    // bounds. The frames stay in even where they are blank.
    show(frames | usedPart(*this, bounds, FineSteps));
}

KDrawUtil4IO::KDrawUtil4IO(drawing::AbstractShape *shape, AbstractContext *context, Part part)
{
    // Without such a visual nothing is set to paint.
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(context));
    if (!visual)
        return;
    const auto show = [&](const QRectF &part) {
        m_size = part.size();
        m_paint = [visual, corner = part.topLeft()](zpt::PainterExt *painter) {
            const KDrawingEnvParam environment;
            (*painter)->translate(-corner);
            visual->renderSelf(painter, &environment);
        };
    };
    const QRectF frame({}, visual->getAnchorRect().size());
    // Charts don't tell how far their words reach.
    const QRectF bounds = part == Fitted ? frame.adjusted(-frame.width(), -frame.height(), frame.width(), frame.height()) : reachOf(shape, visual);
    // This is the result already if one of the next conditions holds. An empty frame also has to
    // stop here because its sides are divisors below.
    show(frame);
    if (part == Frame || frame.isEmpty() || bounds == frame)
        return;
    show(bounds);
    const QRectF used = frame | usedPart(*this, bounds, part == Fitted ? FineSteps : Steps);
    if (part == Fitted) {
        // Keeps the proportions of the frame: for 100 by 50 with 120 by 55 in use, the greater
        // factor 1.2 gives 120 by 60, around the middle of what is used.
        QRectF all({}, frame.size() * std::max(used.width() / frame.width(), used.height() / frame.height()));
        all.moveCenter(used.center());
        show(all);
        return;
    }
    // As much on both sides, so that it turns around the same point.
    const double across = std::max(-used.left(), used.right() - frame.right()), down = std::max(-used.top(), used.bottom() - frame.bottom());
    show(frame.adjusted(-across, -down, across, down));
    m_growth = { m_size.width() / frame.width(), m_size.height() / frame.height() };
}

void KDrawUtil4IO::paint(QPaintDevice *device, const QSize &pixels) const
{
    zpt::PainterExt painter(device);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    // Width and height are scaled apart, so pixels of other proportions stretch the picture. The
    // area mustn't be empty; image() and drawing() see to that before they call.
    painter->scale(pixels.width() / m_size.width(), pixels.height() / m_size.height());
    m_paint(&painter);
    painter.end();
}

QImage KDrawUtil4IO::image(const QSize &pixels, const QColor &background) const
{
    constexpr double TwipsPerMeter = 1440 / 0.0254;
    QImage image(pixels, QImage::Format_ARGB32_Premultiplied);
    if (image.isNull() || m_size.isEmpty())
        return {};
    image.fill(background);
    // Set before a painter opens the image. An area 1440 wide on 96 pixels gives 3780 dots per
    // metre, which is 96 per inch.
    image.setDotsPerMeterX(qRound(pixels.width() * TwipsPerMeter / m_size.width())); // patterns are as large as on paper
    image.setDotsPerMeterY(qRound(pixels.height() * TwipsPerMeter / m_size.height()));
    paint(&image, pixels);
    return image;
}

QByteArray KDrawUtil4IO::drawing(const QByteArray &format, const QSize &dots) const
{
    // The dots are both the size of the file and what the area is scaled to.
    return m_size.isEmpty() ? QByteArray() : zpt::vectorFile(format, dots, [&](QPaintDevice *device) { paint(device, dots); });
}

bool KDrawUtil4IO::write(QIODevice *device, const QString &format, const QSize &pixels) const
{
    const QByteArray name = format.toLower().toLatin1();
    if (!zpt::isVectorFormat(name)) {
        const QImage picture = image(pixels);
        return !picture.isNull() && writePicture(picture, device, format);
    }
    // Pixels count 96 to the inch here, so 960 of them become ten times kVectorDotsPerInch.
    const QByteArray file = drawing(name, pixels * (zpt::kVectorDotsPerInch / 96.0));
    // A file that is only partly written counts as failed.
    return !file.isEmpty() && device->write(file) == file.size();
}
