/*
 * Compares a colour space with sRGB by sending sample colours through the transformation, and
 * converts pixels only where the difference could be seen.
 */
#include "core/paint/picture_colors.h"

#include <QColor>
#include <QColorTransform>

#include <algorithm>
#include <cstdlib>

namespace zpt {

bool areScreenColors(const QColorSpace &colors)
{
    if (!colors.isValid() || colors == QColorSpace(QColorSpace::SRgb))
        return true;
    constexpr int Seen = 4;
    const QColorTransform toScreen = colors.transformationToColorSpace(QColorSpace::SRgb);
    const auto isSame = [&toScreen](QRgb sample) {
        const QRgb seen = toScreen.map(sample);
        return std::abs(qRed(seen) - qRed(sample)) < Seen && std::abs(qGreen(seen) - qGreen(sample)) < Seen && std::abs(qBlue(seen) - qBlue(sample)) < Seen;
    };
    // Each light by itself may be bent anywhere.
    for (int light = 0; light < 256; ++light) {
        if (!isSame(qRgb(light, light, light)))
            return false;
    }
    static constexpr QRgb samples[] = { 0xFFB45050, 0xFF50B450, 0xFF5050B4 };
    return std::all_of(std::begin(samples), std::end(samples), isSame);
}

// Without a valid colour space the pixels stay as they are. The mark is taken off either way, so
// nothing converts them again.
void toScreenColors(QImage *image, const QColorSpace &colors)
{
    if (!areScreenColors(colors))
        image->applyColorTransform(colors.transformationToColorSpace(QColorSpace::SRgb));
    image->setColorSpace({});
}

}
