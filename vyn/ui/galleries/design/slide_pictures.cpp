#include "vyn/ui/galleries/design/slide_pictures.h"

#include "core/paint/painter_ext.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/commands/dispatch/selection.h"

KSlidePictures::KSlidePictures() = default;
KSlidePictures::~KSlidePictures() = default;

void KSlidePictures::clear()
{
    m_pictures.clear();
    m_painter.reset();
}

QSize KSlidePictures::sizeFor(int width)
{
    const QSizeF page = getSlideSizeF(selection::presentation());
    return { width, qMax(1, qRound(width * page.height() / qMax(1.0, page.width()))) };
}

static QPixmap painted(SlideImgGenerator &generator, ISlideBase *slide, const QSize &size)
{
    const QSizeF page = getSlideSizeF(slide->getPresentation());
    zpt::ImagePainter painter(size.width(), size.height(), 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    const double zoom = size.width() * 15.0 / page.width();
    painter.scale(zoom, zoom);
    generator.paint(&painter, slide, { QPointF(), page });
    painter.end();
    return QPixmap::fromImage(painter.image());
}

QPixmap KSlidePictures::paint(ISlideBase *slide, const QSize &size)
{
    SlideImgGenerator generator(slide->getPresentation()->documentLayer(), ImageView);
    return painted(generator, slide, size);
}

QPixmap KSlidePictures::picture(ISlideBase *slide, const QSize &size)
{
    VynDocumentLayer *document = selection::document();
    if (!document)
        return {};
    if (!m_painter || !m_painter->belongsTo(document)) {
        clear();
        m_painter = std::make_unique<SlideImgGenerator>(document, ImageView);
    }
    QPixmap &picture = m_pictures[slide];
    if (!picture.isNull() && picture.size() == size)
        return picture;
    picture = painted(*m_painter, slide, size);
    return picture;
}
