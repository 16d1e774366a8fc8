/*
 * Keeps finished pictures in one process-wide cache under keys built from their ingredients. A
 * caller streams the ingredients into a CacheKey, asks find with its bytes and, on a null answer,
 * makes the picture and hands it to insert.
 */
#include "core/drawing/image_cache.h"

#include <QCache>
#include <QColor>
#include <QCryptographicHash>
#include <QPainterPath>
#include <QTransform>

namespace drawing {

std::atomic<int> CacheImageData::s_class_type_counter { 0 };

static QCache<QByteArray, CacheImageData> &cache()
{
    static QCache<QByteArray, CacheImageData> cache(VisualImageCacheManager::MegaBytes * 1024);
    return cache;
}

QImage VisualImageCacheManager::find(const QByteArray &key)
{
    const CacheImageData *data = cache().object(key);
    return data ? data->image : QImage();
}

void VisualImageCacheManager::insert(const QByteArray &key, const QImage &image)
{
    // Costs count in kilobytes like the limit; the added 1 keeps tiny pictures from being free.
    // The cache owns the new object.
    cache().insert(key, new CacheImageData(image), int(image.sizeInBytes() / 1024) + 1);
}

void VisualImageCacheManager::clear()
{
    cache().clear();
}

CacheKey &CacheKey::operator<<(const QColor &color)
{
    return *this << (color.isValid() ? color.rgba() : QRgb(0));
}

CacheKey &CacheKey::operator<<(const QPainterPath &path)
{
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        *this << float(e.x) << float(e.y) << char(e.type);
    }
    return *this << char(path.fillRule());
}

QByteArray CacheKey::bytes() const
{
    // Keys of up to 64 bytes stay as they are, longer ones shrink to a 20-byte digest.
    return m_bytes.size() <= 64 ? m_bytes : QCryptographicHash::hash(m_bytes, QCryptographicHash::Sha1);
}

}
