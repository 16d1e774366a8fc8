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

}
