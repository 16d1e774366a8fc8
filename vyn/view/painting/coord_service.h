#pragma once
// Slides are laid out in twips, 1440 to the inch; panes paint in device pixels.
#include "core/base/com_object.h"

#include <QPointF>
#include <QRectF>
#include <QTransform>

namespace zpt {
class PainterExt;
}

/// How twips lie on a device: device = twips * scale * dpi / 1440 + offset.
struct KCoord {
    double scaleX = 1, scaleY = 1;
    double dpiX = 96, dpiY = 96;
    double offsetX = 0, offsetY = 0; ///< device pixels

    /// As the painter stands. Turned painters are not represented.
    static KCoord painterScaleAndDpi(const zpt::PainterExt *painter);

    /// Device pixels of one twip.
    double pixelsX() const { return scaleX * dpiX / 1440; }
    double pixelsY() const { return scaleY * dpiY / 1440; }
    QTransform toDevice() const { return { pixelsX(), 0, 0, pixelsY(), offsetX, offsetY }; }
    QRectF toDevice(const QRectF &twips) const { return toDevice().mapRect(twips); }
    QPointF toTwips(const QPointF &device) const;
    QRectF toTwips(const QRectF &device) const;
    /// Of a view of that many pixels.
    QSizeF twipsOfView(const QSize &pixels) const
    {
        return { pixels.width() / pixelsX(), pixels.height() / pixelsY() };
    }
    /// A length that shall look the same at every zoom.
    double twipsOfPixels(double pixels) const { return pixelsX() > 0 ? pixels / pixelsX() : 0; }
};

struct ICoordService : IUnknown {
    // Points are converted in place; those of integers are cut off.
    virtual HRESULT DeviceToTwipsF(QPointF *points, unsigned count) = 0;
    virtual HRESULT DeviceToTwips(QPoint *points, unsigned count) = 0;
    virtual float DeviceLengthToTwips(float length) = 0;
    virtual HRESULT TwipsToDeviceF(QPointF *points, unsigned count) = 0;
    virtual HRESULT TwipsToDevice(QPoint *points, unsigned count) = 0;
    virtual float TwipsLengthToDevice(float length) = 0;
    /// Lets the painter draw in twips.
    virtual HRESULT PreparePainter(zpt::PainterExt *painter) = 0;
    virtual HRESULT ResetPainter(zpt::PainterExt *painter) = 0;
    virtual void SetDpiX(float dpi) = 0;
    virtual void SetDpiY(float dpi) = 0;
};
Z_IID(ICoordService, "BF4202D3-99DB-430C-99D7-43E3C6561061")

/// Of one pane, or of one picture. Its owner writes scale and offset.
class KCoordService : public ICoordService, public KCoord {
    Z_MAP_BEGIN(KCoordService)
    Z_ITEM(ICoordService)
    Z_MAP_END
public:
    virtual ~KCoordService() = default;

    HRESULT DeviceToTwipsF(QPointF *points, unsigned count) override;
    HRESULT DeviceToTwips(QPoint *points, unsigned count) override;
    float DeviceLengthToTwips(float length) override { return float(twipsOfPixels(length)); }
    HRESULT TwipsToDeviceF(QPointF *points, unsigned count) override;
    HRESULT TwipsToDevice(QPoint *points, unsigned count) override;
    float TwipsLengthToDevice(float length) override { return float(length * pixelsX()); }
    HRESULT PreparePainter(zpt::PainterExt *painter) override;
    HRESULT ResetPainter(zpt::PainterExt *painter) override;
    void SetDpiX(float dpi) override { dpiX = dpi; }
    void SetDpiY(float dpi) override { dpiY = dpi; }
};
