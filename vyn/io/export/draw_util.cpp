#include "vyn/io/export/draw_util.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/paint/painter_ext.h"
#include "core/paint/vector_file.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

KDrawUtil4IO::KDrawUtil4IO(ISlideBase *slide)
    : m_size(getSlideSizeF(slide->getPresentation()))
{
    auto *presentation = static_cast<KPresentation *>(slide->getPresentation());
    m_paint = [=, page = m_size](zpt::PainterExt *painter) {
        SlideImgGenerator(presentation, ImageView).paint(painter, slide, { {}, page });
    };
}

KDrawUtil4IO::KDrawUtil4IO(const std::vector<drawing::AbstractShape *> &shapes, AbstractContext *context)
{
    std::vector<AbstractVisual *> visuals;
    QRectF bounds;
    for (drawing::AbstractShape *shape : shapes) {
        if (AbstractVisual *visual = shape->getVisual(context)) {
            visuals.push_back(visual);
            bounds |= visual->calcTransFromCurrent2Layer().mapRect(visual->boundingRectSelf());
        }
    }
    m_size = bounds.size();
    m_paint = [=](zpt::PainterExt *painter) {
        (*painter)->translate(-bounds.topLeft());
        for (AbstractVisual *visual : visuals) {
            const KDrawingEnvParam environment;
            (*painter)->save();
            (*painter)->setTransform(visual->calcTransFromCurrent2Layer(), true);
            visual->renderSelf(painter, &environment);
            (*painter)->restore();
        }
    };
}

KDrawUtil4IO::KDrawUtil4IO(drawing::AbstractShape *shape, AbstractContext *context)
{
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(context));
    if (!visual)
        return;
    m_size = visual->getAnchorRect().size();
    m_paint = [visual](zpt::PainterExt *painter) {
        const KDrawingEnvParam environment;
        visual->renderSelf(painter, &environment);
    };
}

void KDrawUtil4IO::paint(QPaintDevice *device, const QSize &pixels) const
{
    zpt::PainterExt painter(device);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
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
    paint(&image, pixels);
    image.setDotsPerMeterX(qRound(pixels.width() * TwipsPerMeter / m_size.width()));
    image.setDotsPerMeterY(qRound(pixels.height() * TwipsPerMeter / m_size.height()));
    return image;
}

QByteArray KDrawUtil4IO::drawing(const QByteArray &format, const QSize &dots) const
{
    return m_size.isEmpty() ? QByteArray() : zpt::vectorFile(format, dots, [&](QPaintDevice *device) { paint(device, dots); });
}

bool KDrawUtil4IO::write(QIODevice *device, const QString &format, const QSize &pixels) const
{
    const QByteArray name = format.toLower().toLatin1();
    if (!zpt::isVectorFormat(name)) {
        const QImage picture = image(pixels);
        return !picture.isNull() && writePicture(picture, device, format);
    }
    const QByteArray file = drawing(name, pixels * (zpt::kVectorDotsPerInch / 96.0));
    return !file.isEmpty() && device->write(file) == file.size();
}
