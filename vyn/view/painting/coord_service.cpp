/*
 * Converts points between twips and device pixels, and sets up a painter so that it draws in
 * twips. Both directions work from the scale, dpi and offset held in the inherited coordinates.
 * Nothing is precomputed from these, so a change by the owner counts from the next call on.
 */
#include "vyn/view/painting/coord_service.h"

#include "core/paint/painter_ext.h"

// Painters keep their shift in twips, the result keeps it in pixels: at 96 dpi a shift of 1440
// becomes an offset of 96.
KCoord KCoord::painterScaleAndDpi(const zpt::PainterExt *painter)
{
    KCoord coord;
    const QTransform world = painter->transform();
    coord.scaleX = world.m11();
    coord.scaleY = world.m22();
    if (const QPaintDevice *device = painter->device()) {
        coord.dpiX = device->logicalDpiX();
        coord.dpiY = device->logicalDpiY();
    }
    coord.offsetX = coord.dpiX * world.dx() / 1440;
    coord.offsetY = coord.dpiY * world.dy() / 1440;
    return coord;
}

QPointF KCoord::toTwips(const QPointF &device) const
{
    // An axis with no scale or dpi yields 0 instead of a division by zero.
    const double x = pixelsX(), y = pixelsY();
    return { x ? (device.x() - offsetX) / x : 0, y ? (device.y() - offsetY) / y : 0 };
}

QRectF KCoord::toTwips(const QRectF &device) const
{
    return { toTwips(device.topLeft()), toTwips(device.bottomRight()) };
}

// Cuts towards zero, not down: 2.9 becomes 2 and -0.9 becomes 0.
static QPoint cutOff(const QPointF &point)
{
    return { int(point.x()), int(point.y()) };
}

HRESULT KCoordService::DeviceToTwipsF(QPointF *points, unsigned count)
{
    for (unsigned i = 0; i < count; ++i)
        points[i] = toTwips(points[i]);
    return S_OK;
}

HRESULT KCoordService::DeviceToTwips(QPoint *points, unsigned count)
{
    for (unsigned i = 0; i < count; ++i)
        points[i] = cutOff(toTwips(QPointF(points[i])));
    return S_OK;
}

HRESULT KCoordService::TwipsToDeviceF(QPointF *points, unsigned count)
{
    for (unsigned i = 0; i < count; ++i)
        points[i] = toDevice().map(points[i]);
    return S_OK;
}

HRESULT KCoordService::TwipsToDevice(QPoint *points, unsigned count)
{
    for (unsigned i = 0; i < count; ++i)
        points[i] = cutOff(toDevice().map(QPointF(points[i])));
    return S_OK;
}

HRESULT KCoordService::PreparePainter(zpt::PainterExt *painter)
{
    painter->resetTransform();
    painter->setupPageCoordinate();
    // The world transform counts in twips of the device at 100 %.
    const QPointF offset(dpiX ? offsetX * 1440 / dpiX : 0, dpiY ? offsetY * 1440 / dpiY : 0);
    // Undoes what painterScaleAndDpi does to the offset, so 48 pixels at 96 dpi become a shift of
    // 720.
    painter->setTransform(QTransform(scaleX, 0, 0, scaleY, offset.x(), offset.y()));
    return S_OK;
}

HRESULT KCoordService::ResetPainter(zpt::PainterExt *painter)
{
    painter->resetTransform();
    return S_OK;
}
