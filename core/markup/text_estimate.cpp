/*
 * Adds up fixed shares of the font size, one for each character by its kind, without asking any
 * font.
 */
#include "core/markup/text_estimate.h"

#include <algorithm>

namespace dml {

double estimatedWidth(const QString &text, double size, bool bold)
{
    static const QString wide = QStringLiteral("mwMW%@"), narrow = QStringLiteral(" .,;:'!|iljtf()[]-/");
    double widest = 0, width = 0;
    for (const QChar c : text) {
        if (c == QLatin1Char('\n'))
            width = 0;
        else if (c.unicode() >= 0x2E80)
            width += 1;
        else if (wide.contains(c))
            width += 0.8;
        else if (narrow.contains(c))
            width += 0.27;
        else
            width += c.isUpper() ? 0.6 : 0.51;
        widest = std::max(widest, width);
    }
    // "Ab" at 10 points: 0.6 + 0.51 = 1.11, so 11.1 points, or about 11.9 when bold.
    return widest * size * (bold ? 1.07 : 1);
}

}
