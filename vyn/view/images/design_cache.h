#pragma once
// Small pictures of designs and templates, for galleries and panes that offer them.
#include "core/base/types.h"

#include <QHash>
#include <QImage>
#include <QPair>
#include <QRectF>

struct ISlideBase;
namespace zpt {
class PainterExt;
class VariantImage;
}

/// One for each gallery. Pictures are known by a name, such as that of a file, and a number within it.
class KDesignsCache {
public:
    /// A slide, layout or master, as it is now. S_FALSE when there is a picture already.
    HRESULT AddDesign(ISlideBase *page, const QString &name, int key, const QSize &pixels);
    /// A smaller one of any picture. E_INVALIDARG when it can't be shown.
    HRESULT AddImage(const zpt::VariantImage &image, const QString &name, int key);
    /// As PNG; a folder gets a file with the name of the picture.
    HRESULT SaveImage(const QString &name, int key, const QString &path) const;
    void addPicture(const QString &name, int key, const QImage &picture) { m_pictures.insert({ name, key }, picture); }
    bool hasDesign(const QString &name, int key) const { return m_pictures.contains({ name, key }); }
    /// In the middle of the rectangle, as large as fits. Without colour it looks switched off.
    HRESULT DrawPicture(zpt::PainterExt *painter, const QString &name, int key, const QRectF &rect, bool inColor) const;

private:
    QHash<QPair<QString, int>, QImage> m_pictures;
};
