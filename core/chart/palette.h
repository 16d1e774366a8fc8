#pragma once
// Series and points that nobody coloured take the accents of the theme. Some themes have accents like their background, or
// twice the same: those of old presentations do, and a third series would be white on white.
#include "core/drawing/fill.h"
#include "core/drawing/theme_agent.h"

#include <QByteArrayList>
#include <QColor>

namespace chart {

class KCTChartLayer;

/// While it lives, paletteColor() leaves such accents out. theme: may be null.
class SeenColors {
public:
    explicit SeenColors(drawing::IThemeAgent *theme, const drawing::Fill &ground = {});
    ~SeenColors();
    SeenColors(const SeenColors &) = delete;
    SeenColors &operator=(const SeenColors &) = delete;

private:
    const QByteArrayList m_before;
};

/// For a chart that has come to another theme: series that could be seen and told apart before still can. The grounds are what
/// it lies on; none for the theme's.
void keepSeriesSeen(
    KCTChartLayer *chart, const drawing::SchemeColorInterpreter &before, const QColor &groundBefore = {}, const QColor &groundNow = {});

}
