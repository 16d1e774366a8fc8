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

/// Words on a bar or slice take the page's colour, or that of its texts, where their own would hardly be seen: a colour as
/// files write it, or null for their own.
const char *foundColorOf(const SceneText &text, drawing::IThemeAgent *theme);

/// Twips from the painter's origin. The theme may be null: then scheme colours are black. without: words that are left out.
void paintScene(QPainter *painter, const Scene &scene, drawing::IThemeAgent *theme, const KDrawingEnvParam &environment = {},
    const PartRef &without = {}, const Ground &ground = {});

}
