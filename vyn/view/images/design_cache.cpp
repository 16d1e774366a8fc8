#include "vyn/view/images/design_cache.h"

#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QDir>
#include <QFileInfo>

HRESULT KDesignsCache::AddDesign(ISlideBase *page, const QString &name, int key, const QSize &pixels)
{
    if (hasDesign(name, key))
        return S_FALSE;
    // A page that can't be had is not asked for again.
    m_pictures.insert({ name, key }, page ? paintSlide(page, pixels, ImageView) : QImage());
    return page ? S_OK : E_INVALIDARG;
}

HRESULT KDesignsCache::DrawPicture(
    zpt::PainterExt *painter, const QString &name, int key, const QRectF &rect, bool inColor) const
{
    QImage picture = m_pictures.value({ name, key });
    if (picture.isNull())
        return E_FAIL;
    if (!inColor)
        picture = picture.convertToFormat(QImage::Format_Grayscale8);
    QRectF target(QPointF(), QSizeF(picture.size()).scaled(rect.size(), Qt::KeepAspectRatio));
    target.moveCenter(rect.center());
    const zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(target, picture);
    return S_OK;
}
