#include "vyn/view/images/file_pictures.h"

#include <QPainter>

KFilePicCache &KFilePicCache::GetShareInstance()
{
    static KFilePicCache cache;
    return cache;
}

QPixmap KFilePicCache::GetPic(const QString &path)
{
    const auto known = m_pictures.constFind(path);
    return known != m_pictures.constEnd() ? *known : *m_pictures.insert(path, QPixmap(path));
}

void KFilePicCache::DrawPic(QPainter *painter, const QString &path, const QRectF &rect)
{
    const QPixmap picture = GetPic(path);
    if (!picture.isNull())
        painter->drawPixmap(QRect(int(rect.x()), int(rect.y()), int(rect.width()), int(rect.height())), picture);
}
