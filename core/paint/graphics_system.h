#pragma once
// Where pictures and surfaces come from. There is one system: Qt's raster engine.
#include "core/paint/variant_image.h"

#include <QColor>
#include <QPoint>
#include <QSize>
#include <QStringList>

class QPainter;
class QPixmap;

namespace zpt {

class PainterExt;

enum GraphicsType { GraphicsRaster = 0 };

/// Told when a display device is lost. A raster device never is.
struct IDeviceNotify {
    virtual void onDeviceLost() = 0;

protected:
    ~IDeviceNotify() = default;
};

class GraphicsSystem {
public:
    NativeBitmap toBitmap(const QImage &image) const { return NativeBitmap(image); }

    void setGlyphMatchOption(int option, bool on);
};

GraphicsSystem *chooseSystem(int graphicsType);
inline int getGraphicsTypeMainOrRaster()
{
    return GraphicsRaster;
}
inline bool isHardwareAccelerated(const PainterExt *)
{
    return false;
}
inline bool isRasterEngine(const PainterExt *)
{
    return true;
}
inline bool isSupportDirect(bool)
{
    return false;
}
inline void setGlyphMatchOption(int option, bool on)
{
    chooseSystem(GraphicsRaster)->setGlyphMatchOption(option, on);
}
inline void increaseTdrRecoveryCount() { }

/// What a view draws over its slide: grid and guides, on a transparent image of the widget's size.
class GraphicsContext {
public:
    /// Clears the image and gives it the size of the widget in device pixels.
    void reset(const QSize &size);
    QImage *cacheDevice() { return &m_image; }
    const QImage &image() const { return m_image; }
    bool isEmpty() const { return m_empty; }

private:
    QImage m_image;
    bool m_empty = true;
};

}
