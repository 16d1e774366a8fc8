/*
 * Keeps small pictures under a name and a number, paints them into rectangles and saves them as
 * PNG. They are painted from a page, reduced from an image or handed in ready made. A null picture
 * stands for a page that could not be had, and drawing or saving treats it like a missing one.
 */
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
    // value gives a null picture for an unknown key, so one test covers both cases.
    QImage picture = m_pictures.value({ name, key });
    if (picture.isNull())
        return E_FAIL;
    if (!inColor)
        picture = picture.convertToFormat(QImage::Format_Grayscale8);
    // A picture of 180 by 90 in a rectangle of 100 by 100 becomes 100 by 50, with 25 free above
    // and below.
    QRectF target(QPointF(), QSizeF(picture.size()).scaled(rect.size(), Qt::KeepAspectRatio));
    target.moveCenter(rect.center());
    const zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(target, picture);
    return S_OK;
}

// Unlike AddDesign, this replaces a picture that is already there.
HRESULT KDesignsCache::AddImage(const zpt::VariantImage &image, const QString &name, int key)
{
    constexpr int Longest = 180;
    if (image.isNull())
        return E_INVALIDARG;
    QSize size(image.orgWidth(), image.orgHeight());
    // Only larger images are scaled: 400 by 200 becomes 180 by 90, and a small one keeps its size.
    if (size.width() > Longest || size.height() > Longest)
        size.scale(Longest, Longest, Qt::KeepAspectRatio);
    // This format gets an opaque white ground, the others a transparent one.
    const bool isOnPaper = image.format() == "wmf";
    zpt::ImagePainter painter(size.width(), size.height(), 1, QImage::Format_ARGB32_Premultiplied, isOnPaper ? 0xFFFFFFFF : 0);
    image.render(&painter, QRectF(QPointF(), size));
    addPicture(name, key, painter.image());
    return S_OK;
}

HRESULT KDesignsCache::SaveImage(const QString &name, int key, const QString &path) const
{
    const QImage picture = m_pictures.value({ name, key });
    const bool isFolder = path.endsWith(QLatin1Char('/'));
    if (isFolder)
        QDir().mkpath(path);
    // baseName drops the folders and all from the first dot on, so "/designs/sea.potx" gives
    // "sea.png".
    const QString file = isFolder ? path + QFileInfo(name).baseName() + QLatin1String(".png") : path;
    return !picture.isNull() && picture.save(file, "PNG") ? S_OK : E_FAIL;
}
