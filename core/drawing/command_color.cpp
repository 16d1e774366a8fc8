#include "core/drawing/command_color.h"

#include <QColor>

#include <iterator>

namespace drawing {

uint32_t commandNumber(const Color &color)
{
    for (size_t i = 0; i < std::size(kCommandColors); ++i) {
        if (color == Color(kCommandColors[i]))
            return ThemeCommandColor + uint32_t(i) + 1;
    }
    return 0;
}

Color fromCommandColor(uint32_t value)
{
    if (value >= 0xFFFFFF) {
        const uint32_t opacity = value >> 24;
        return Color::fromQColor(opacity ? QColor::fromRgba(value) : QColor(QRgb(value)));
    }
    const uint32_t number = value & 0xFFFF;
    return Color(kCommandColors[number >= 1 && number <= std::size(kCommandColors) ? number - 1 : 1]);
}

}
