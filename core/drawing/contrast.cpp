#include "core/drawing/contrast.h"

#include "core/drawing/light.h"

#include <algorithm>

namespace drawing {

double contrast(const QColor &a, const QColor &b)
{
    const auto light = [](const QColor &color) {
        return 0.2126 * toLinear(color.redF()) + 0.7152 * toLinear(color.greenF()) + 0.0722 * toLinear(color.blueF()) + 0.05;
    };
    const double first = light(a), second = light(b);
    return std::max(first, second) / std::min(first, second);
}

QColor readableOn(const QColor &ink, const QColor &first, const QColor &second)
{
    constexpr double Step = 0.01;
    const double step = contrast(first, Qt::white) > contrast(first, Qt::black) ? Step : -Step;
    QColor result = ink;
    for (double light = ink.lightnessF() + step; std::min(contrast(result, first), contrast(result, second)) < ReadableContrast && light > 0 && light < 1; light += step)
        result = QColor::fromHslF(ink.hslHueF(), ink.hslSaturationF(), light);
    return result;
}

}
