#pragma once
// Colours as arguments of commands: 0x10000 + the number of a theme colour, from 1 on, else 0xAABBGGRR: the RGB of scripts
// below the opacity.
#include "core/drawing/color.h"

#include <cstdint>

class QColor;

namespace drawing {

constexpr uint32_t ThemeCommandColor = 0x10000;
/// By number.
constexpr Color::SchemeColor kCommandColors[] = { Color::Background1, Color::Text1, Color::Background2, Color::Text2, Color::Accent1,
    Color::Accent2, Color::Hyperlink, Color::FollowedHyperlink, Color::Accent3, Color::Accent4, Color::Accent5, Color::Accent6 };

/// 0 for others than theme colours.
uint32_t commandNumber(const Color &color);
uint32_t commandValue(const QColor &color);
Color fromCommandColor(uint32_t value);

}
