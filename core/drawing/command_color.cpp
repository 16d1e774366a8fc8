/*
 * Packs colours into the 32-bit numbers that commands carry and unpacks them, theme colours by
 * their place in a table, others byte by byte.
 */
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

uint32_t commandValue(const QColor &color)
{
    return uint32_t(color.alpha()) << 24 | uint32_t(color.blue()) << 16 | uint32_t(color.green()) << 8 | uint32_t(color.red());
}

Color fromCommandColor(uint32_t value)
{
    // Opacity 0 counts as opaque, so 0xFFFFFF is solid white. Numbers outside the table give
    // Text1.
    if (value >= 0xFFFFFF) {
        const int opacity = int(value >> 24);
        return Color::fromQColor(QColor(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF, opacity ? opacity : 255));
    }
    const uint32_t number = value & 0xFFFF;
    return Color(kCommandColors[number >= 1 && number <= std::size(kCommandColors) ? number - 1 : 1]);
}

}
