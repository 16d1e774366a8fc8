#include "vyn/io/clipboard/render_pictures.h"

#include "core/drawing/shape_visual.h"
#include "core/paint/painter_ext.h"
#include "core/paint/vector_file.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"

namespace {

constexpr double TwipsPerPixel = 7.5; // 192 pixels for an inch: sharp on good screens
constexpr int MostPixels = 4096;

/// Smaller than wanted where the picture would get huge.
double scaleFor(const QSizeF &twips)
{
    return std::min(1 / TwipsPerPixel, MostPixels / std::max({ twips.width(), twips.height(), 1.0 }));
}

/// How large it is in twips, and who paints it.
struct Picture {
    QSizeF size;
    std::function<void(zpt::PainterExt *)> paint;

    QSize pixels() const { return (size * scaleFor(size)).toSize().expandedTo({ 1, 1 }); }
    void paintOn(QPaintDevice *device) const
    {
        zpt::PainterExt painter(device);
        painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
        painter->scale(scaleFor(size), scaleFor(size));
        paint(&painter);
        painter.end();
    }
};

Picture pictureOfSlide(KPresentation *presentation, ISlide *slide)
{
    float width = 0, height = 0;
    presentation->pageSetup()->getSlideWidth(&width);
    presentation->pageSetup()->getSlideHeight(&height);
    const QSizeF page(std::max(width, 1.f), std::max(height, 1.f));
    return { page, [=](zpt::PainterExt *painter) { SlideImgGenerator(presentation).paint(painter, slide, { {}, page }); } };
}

Picture pictureOfShapes(KPresentation *presentation, ISlide *slide)
{
    AbstractContext *context = presentation->createImgGenDocEnv();
    VynShapeTree *tree = slide->getShapeTree();
    std::vector<AbstractVisual *> visuals;
    QRectF bounds;
    for (int i = 0; i < tree->childCount(); ++i) {
        if (AbstractVisual *visual = tree->childAt(i)->getVisual(context)) {
            visuals.push_back(visual);
            bounds |= visual->calcTransFromCurrent2Layer().mapRect(visual->boundingRectSelf());
        }
    }
    return { bounds.size(), [=](zpt::PainterExt *painter) {
                (*painter)->translate(-bounds.topLeft());
                for (AbstractVisual *visual : visuals) {
                    const KDrawingEnvParam environment;
                    (*painter)->save();
                    (*painter)->setTransform(visual->calcTransFromCurrent2Layer(), true);
                    visual->renderSelf(painter, &environment);
                    (*painter)->restore();
                }
            } };
}

Picture pictureOf(const UnpackedCopy &copied, bool onlyShapes)
{
    return onlyShapes ? pictureOfShapes(copied.get(), copied.slide()) : pictureOfSlide(copied.get(), copied.slide());
}

}

QImage renderCopied(const QByteArray &package, bool onlyShapes)
{
    const UnpackedCopy copied(package);
    if (!copied.slide())
        return {};
    const Picture picture = pictureOf(copied, onlyShapes);
    QImage image(picture.pixels(), QImage::Format_ARGB32_Premultiplied);
    image.fill(onlyShapes ? Qt::transparent : Qt::white);
    picture.paintOn(&image);
    return image;
}

QByteArray drawCopied(const QByteArray &package, bool onlyShapes, const QByteArray &format)
{
    const UnpackedCopy copied(package);
    if (!copied.slide())
        return {};
    const Picture picture = pictureOf(copied, onlyShapes);
    return zpt::vectorFile(format, picture.pixels(), [&](QPaintDevice *device) { picture.paintOn(device); });
}
