#pragma once
// Paints what is seen of a chart with the colours and fonts of a page.
#include "core/chart/chart_scene.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/fill_painter.h"
#include "core/layer/draw_env.h"

class QPainter;
namespace drawing {
class IThemeAgent;
}

namespace chart {

/// Of the page that the chart lies on.
struct Ground {
    drawing::FillFetcher fill;
    drawing::FillArea area;
};

/// As files write them; null for the words' own.
struct FoundColors {
    const char *text = nullptr, *ground = nullptr;
};

/// The font that a name like "+mn-lt" means in this theme; others stay.
QString fontOf(const QString &name, drawing::IThemeAgent *theme);

/// Words on a bar or slice take the page's colour, or that of its texts, where their own would hardly be seen. Those that
/// reach over its edge would vanish beside it: they get a piece of the page below them instead.
FoundColors foundColorsOf(const SceneText &text, drawing::IThemeAgent *theme);

/// Twips from the painter's origin. The theme may be null: then scheme colours are black. without: words that are left out.
void paintScene(QPainter *painter, const Scene &scene, drawing::IThemeAgent *theme, const KDrawingEnvParam &environment = {},
    const PartRef &without = {}, const Ground &ground = {});

}
