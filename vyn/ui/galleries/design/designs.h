#pragma once
// Sets of colours and fonts that come with the program.
#include "core/base/types.h"

#include <QColor>
#include <QVector>

namespace drawing {
class ThemeColorScheme;
class ThemeFontScheme;
}
struct ITheme;

struct KOfferedDesign {
    const char *name;
    QRgb colors[12]; ///< dark and light 1, dark and light 2, six accents, links and visited links
    const char *headings, *body;

    static const QVector<KOfferedDesign> &all();
    QColor color(int index) const { return QColor(colors[index]); }
    enum Parts { Colors = 1, Fonts = 2 };
    /// The theme with these colours and fonts, and with its own effects.
    HRESULT applyTo(ITheme *theme, int parts) const;
    /// Colors or Fonts: the theme has them.
    bool isIn(ITheme *theme, int part) const;
};
