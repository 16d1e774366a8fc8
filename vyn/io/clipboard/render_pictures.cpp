#include "vyn/io/clipboard/render_pictures.h"

#include "core/drawing/shape_visual.h"
#include "core/paint/painter_ext.h"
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

QImage renderSlide(KPresentation *presentation, ISlide *slide)
{
    float width = 0, height = 0;
    presentation->pageSetup()->getSlideWidth(&width);
    presentation->pageSetup()->getSlideHeight(&height);
    const QSizeF page(std::max(width, 1.f), std::max(height, 1.f));
    const double scale = scaleFor(page);
    QImage image((page * scale).toSize().expandedTo({ 1, 1 }), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    zpt::PainterExt painter(&image);
    painter->scale(scale, scale);
    SlideImgGenerator(presentation).paint(&painter, slide, { {}, page });
    painter.end();
    return image;
}

QImage renderShapes(KPresentation *presentation, ISlide *slide)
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
    const double scale = scaleFor(bounds.size());
    QImage image((bounds.size() * scale).toSize().expandedTo({ 1, 1 }), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    zpt::PainterExt painter(&image);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    painter->scale(scale, scale);
    painter->translate(-bounds.topLeft());
    for (AbstractVisual *visual : visuals) {
        const KDrawingEnvParam environment;
        painter->save();
        painter->setTransform(visual->calcTransFromCurrent2Layer(), true);
        visual->renderSelf(&painter, &environment);
        painter->restore();
    }
    painter.end();
    return image;
}

}

QImage renderCopied(const QByteArray &package, bool onlyShapes)
{
    const UnpackedCopy copied(package);
    ISlide *slide = copied.slide();
    return !slide ? QImage() : onlyShapes ? renderShapes(copied.get(), slide) : renderSlide(copied.get(), slide);
}
