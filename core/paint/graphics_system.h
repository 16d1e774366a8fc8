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
    /// Null when the size is empty or would not fit into memory.
    NativeBitmap createBitmap(const QSize &size, QImage::Format format = QImage::Format_ARGB32_Premultiplied,
        int dotsPerMeterX = 3780, int dotsPerMeterY = 3780, double ratio = 1) const;
    NativeBitmap toBitmap(const QImage &image) const { return NativeBitmap(image); }

    void registeDeviceNotify(IDeviceNotify *notify);
    void handleDeviceRemoved();
    void setGlyphMatchOption(int option, bool on);
};

GraphicsSystem *chooseSystem(int graphicsType);
GraphicsSystem *compatibleSystem(const PainterExt *painter);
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
/// Frees decoded pictures that can be decoded again.
void clearDxCacheResource();

/// Before and after the application object; kind is what the program registers itself as.
void preinitializeSystem(int &argc, char **&argv, int kind);
void initializeSystem(const QStringList &arguments);
void terminateSystem();

/// What a view draws over its slide: grid and guides, on a transparent image of the widget's size.
class GraphicsContext {
public:
    /// Clears the image and gives it the size of the widget in device pixels.
    void reset(const QSize &size);
    QImage *cacheDevice() { return &m_image; }
    const QImage &image() const { return m_image; }
    bool isEmpty() const { return m_empty; }

    /// Dotted lines inside rect, one every steps grid steps, with a dot for each step. Spacing is one step in pixels;
    /// large steps get dots between them, so that the lines stay visible.
    void drawGridLines(float spacing, const QRectF &rect, int steps, bool large);
    void drawGuideLines(const QPoint &from, const QPoint &to, bool horizontal, const QColor &color);

private:
    QImage m_image;
    bool m_empty = true;
};

}
