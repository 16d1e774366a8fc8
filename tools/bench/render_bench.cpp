/*
 * Measures how long it takes to paint a grid of shapes with and without effects, straight through
 * the renderer and without any document. Each shape is a small render model that hands its
 * outline, fill and effects to SingleVisualRenderer. The picture cache is shared by all runs in
 * the process, so a run either clears it before every round or paints with what earlier rounds
 * left there.
 */
#include "core/base/units.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/renderer.h"
#include "core/paint/painter_ext.h"

#include <benchmark/benchmark.h>

using namespace drawing;

namespace {

struct Shape : DefaultRenderModel {
    QSizeF size { 2600, 1500 };
    Geometry2D geometry { ShapeRoundRect };
    Fill body { Color::fromRgb(0x4472C4) };
    EffectList effectList;

    QRectF rect() const override { return { QPointF(), size }; }
    // The geometry works in EMU while rect() is in twips, so the size is scaled up on the way in
    // and the paths are scaled down again.
    PathItemList getPaths() const override { return geometry.paths(size * EmuPerTwip, {}, 1 / EmuPerTwip); }
    FillFetcher fill() const override { return { {}, body }; }
    EffectListFeather effects() const override { return { effectList, {} }; }
};

/// Fifty shapes of different sizes on a slide in full HD.
void paintSlide(benchmark::State &state, const EffectList &effects, bool cached)
{
    constexpr double Zoom = 1.5;
    zpt::ImagePainter painter(1920, 1080);
    painter.setupPageCoordinate();
    painter.scale(Zoom, Zoom);
    std::vector<Shape> shapes(50);
    for (size_t i = 0; i < shapes.size(); ++i) {
        // No two shapes have the same size: they go from 1200 by 900 to 2425 by 1390.
        shapes[i].size = QSizeF(1200 + 25.0 * i, 900 + 10.0 * i);
        shapes[i].effectList = effects;
    }
    for (auto _ : state) {
        if (!cached)
            VisualImageCacheManager::clear();
        for (size_t i = 0; i < shapes.size(); ++i) {
            painter.save();
            // Ten in a row: shape 23 stands in column 3 of row 2, at 5800, 4300. From shape 30 on
            // they are wider than the 1900 between columns and overlap.
            painter.translate(100 + (i % 10) * 1900, 100 + (i / 10) * 2100);
            SingleVisualRenderer(&shapes[i], {}).draw(&painter);
            painter.restore();
        }
    }
}

EffectList shadow()
{
    OuterShadowEffect e;
    e.color = Color::fromRgb(0);
    e.color.setOpacity(0.4);
    e.blurRadius = 6 * EmuPerPoint;
    e.distance = 4 * EmuPerPoint;
    EffectList list;
    list.setOuterShadow(e);
    return list;
}

EffectList softEdge()
{
    EffectList list;
    list.mutableSoftEdges().radius = 8 * EmuPerPoint;
    return list;
}

}

BENCHMARK_CAPTURE(paintSlide, plain, EffectList(), true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(paintSlide, shadowsFirstTime, shadow(), false)->Unit(benchmark::kMillisecond);
// Differs from the run before only in keeping the cache, so the gap between the two is what making
// the shadows costs.
BENCHMARK_CAPTURE(paintSlide, shadowsAgain, shadow(), true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(paintSlide, softEdges, softEdge(), true)->Unit(benchmark::kMillisecond);
