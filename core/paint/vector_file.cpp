/*
 * Turns what a callback paints into the bytes of an SVG, EMF or WMF file. vectorFile() picks a
 * device by format, hands it to the callback and then collects what it has gathered. The callback
 * must end its painter before it returns, since the device is read right afterwards and dies with
 * the call.
 */
#include "core/paint/vector_file.h"

#include "core/base/units.h"
#include "core/paint/metafile_device.h"
#include "core/paint/svg_device.h"

namespace zpt {

int VectorDevice::metric(PaintDeviceMetric metric) const
{
    switch (metric) {
    case PdmWidth: return m_size.width();
    case PdmHeight: return m_size.height();
    // The cast cuts fractions off: 450 dots are 59.5 mm and count as 59.
    case PdmWidthMM: return int(m_size.width() * MillimetresPerInch / kVectorDotsPerInch);
    case PdmHeightMM: return int(m_size.height() * MillimetresPerInch / kVectorDotsPerInch);
    case PdmNumColors: return INT_MAX;
    case PdmDepth: return 32;
    case PdmDpiX:
    case PdmDpiY:
    case PdmPhysicalDpiX:
    case PdmPhysicalDpiY: return kVectorDotsPerInch;
    case PdmDevicePixelRatio: return 1;
    case PdmDevicePixelRatioScaled: return int(devicePixelRatioFScale());
    default: return QPaintDevice::metric(metric);
    }
}

static QByteArray svgFile(const QSize &size, const std::function<void(QPaintDevice *)> &paint)
{
    // Comes before the device, which gets a pointer to it, and so outlives it.
    Definitions definitions;
    definitions.store = [](const QByteArray &file, const char *suffix) {
        return (qstrcmp(suffix, "jpg") ? "data:image/png;base64," : "data:image/jpeg;base64,") + file.toBase64();
    };
    SvgDevice device(size, &definitions);
    paint(&device);
    constexpr double PixelsPerInch = 96;
    // Half as many pixels as dots: 450 become 225. The viewBox stays in dots, so the elements need
    // no scaling.
    const auto pixels = [](int dots) { return QByteArray::number(dots * PixelsPerInch / kVectorDotsPerInch); };
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<svg xmlns=\"http://www.w3.org/2000/svg\" "
           "xmlns:xlink=\"http://www.w3.org/1999/xlink\" width=\""
        + pixels(size.width()) + "\" height=\"" + pixels(size.height()) + "\" viewBox=\"0 0 " + QByteArray::number(size.width()) + ' '
        + QByteArray::number(size.height()) + "\">\n" + device.elements() + "</svg>\n";
}

bool isVectorFormat(const QByteArray &format) { return format == "svg" || format == "emf" || format == "wmf"; }

QByteArray vectorFile(const QByteArray &format, const QSize &size, const std::function<void(QPaintDevice *)> &paint)
{
    // One side of zero or less is enough to be empty; `paint` isn't called then.
    if (size.isEmpty() || !isVectorFormat(format))
        return {};
    if (format == "svg")
        return svgFile(size, paint);
    MetafileDevice device(size, format == "wmf" ? MetafileDevice::Classic : MetafileDevice::Enhanced);
    paint(&device);
    return device.file();
}

}
