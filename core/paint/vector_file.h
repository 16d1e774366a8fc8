#pragma once
// Pictures that are written as drawing commands and stay sharp at any size.
#include <QByteArray>
#include <QPaintDevice>
#include <QSize>

#include <functional>

namespace zpt {

constexpr int kVectorDotsPerInch = 192;

/// Paper for drawing commands. The size is in dots.
class VectorDevice : public QPaintDevice {
protected:
    explicit VectorDevice(const QSize &size)
        : m_size(size)
    {
    }
    int metric(PaintDeviceMetric metric) const override;

    const QSize m_size;
};

bool isVectorFormat(const QByteArray &format);
/// "svg", "emf" or "wmf"; empty for others. The size is in dots, and so is what `paint` draws. What a format doesn't know,
/// such as gradients in metafiles, becomes pixels.
QByteArray vectorFile(const QByteArray &format, const QSize &size, const std::function<void(QPaintDevice *)> &paint);

}
