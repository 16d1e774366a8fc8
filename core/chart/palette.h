#pragma once
// Series and points that nobody coloured take the accents of the theme. Some themes have accents like their background, or
// twice the same: those of old presentations do, and a third series would be white on white.
#include "core/drawing/fill.h"
#include "core/drawing/theme_agent.h"

#include <QByteArrayList>
#include <QColor>

#include <memory>

namespace chart {

class KCTChartLayer;

/// While it lives, paletteColor() leaves out what can't be seen in that theme, or told from the colours before.
class SeenColors {
public:
    /// theme: may be null.
    explicit SeenColors(drawing::IThemeAgent *theme, const drawing::Fill &ground = {});
    ~SeenColors();
    SeenColors(const SeenColors &) = delete;
    SeenColors &operator=(const SeenColors &) = delete;

    /// Of the first palettes, which have many colours: an element.
    static QByteArray colorful(int palette, int index);

private:
    class Palettes;
    const std::unique_ptr<Palettes> m_palettes;
    SeenColors *const m_outer;
    static thread_local SeenColors *s_innermost;
};

/// Slices in these colours would be taken for the same.
bool areAlike(const QColor &a, const QColor &b);

/// For a chart that has come to another theme: series that could be seen and told apart before still can. The grounds are what
/// it lies on; none for the theme's.
void keepSeriesSeen(
    KCTChartLayer *chart, const drawing::SchemeColorInterpreter &before, const QColor &groundBefore = {}, const QColor &groundNow = {});

}
