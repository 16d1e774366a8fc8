/*
 * Measures how well two colours can be told apart, by the luminance formula of WCAG, and finds ink
 * that can be read. isCovered() and readableOn() build on contrast(); isGrey() just compares the
 * parts of a colour.
 */
#include "core/drawing/contrast.h"

#include "core/drawing/light.h"

#include <algorithm>
#include <vector>

namespace drawing {

/// Colours of pictures have 256 steps. A new design compares millions of them.
static double linearPart(quint16 part)
{
    constexpr int Step = 257;
    static const std::vector<double> steps = [] {
        std::vector<double> all;
        for (int i = 0; i < 256; ++i)
            all.push_back(toLinear(i / 255.0));
        return all;
    }();
    // A part v of 8 bits comes as 257 * v: 32896 is step 128 of the table. Others are computed.
    return part % Step ? toLinear(part / 65535.0) : steps[part / Step];
}

double contrast(const QColor &a, const QColor &b)
{
    const auto light = [](const QColor &color) {
        const QRgba64 parts = color.rgba64();
        return 0.2126 * linearPart(parts.red()) + 0.7152 * linearPart(parts.green()) + 0.0722 * linearPart(parts.blue()) + 0.05;
    };
    const double first = light(a), second = light(b);
    return std::max(first, second) / std::min(first, second);
}

bool isGrey(const QColor &color)
{
    constexpr int Grey = 48; // between the strongest and the weakest part
    const auto [weakest, strongest] = std::minmax({ color.red(), color.green(), color.blue() });
    return strongest - weakest < Grey;
}

bool isCovered(const QColor &ink, const QColor &highlight)
{
    constexpr double Same = 1.5;
    const bool isDark = contrast(highlight, Qt::white) >= ReadableContrast;
    // Light highlights count just when they equal the ink, as pale letters on them may be meant.
    return ink.rgb() == highlight.rgb() || (isDark && contrast(ink, highlight) < Same);
}

QColor readableOn(const QColor &ink, const QColor &first, const QColor &second)
{
    constexpr double Step = 0.01;
    // Away from the first background: lighter on dark ones, darker on light ones. The second is
    // only checked.
    const double step = contrast(first, Qt::white) > contrast(first, Qt::black) ? Step : -Step;
    QColor result = ink;
    // If the lightness runs out first, the last colour tried is the result.
    for (double light = ink.lightnessF() + step; std::min(contrast(result, first), contrast(result, second)) < ReadableContrast && light > 0 && light < 1; light += step)
        result = QColor::fromHslF(ink.hslHueF(), ink.hslSaturationF(), light);
    return result;
}

}
