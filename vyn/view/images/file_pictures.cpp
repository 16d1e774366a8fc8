/*
 * Loads a picture on the first request for its path and serves it from memory until Term().
 */
#include "vyn/view/images/file_pictures.h"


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
