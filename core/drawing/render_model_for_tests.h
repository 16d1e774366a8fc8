/*
 * A render model whose answers are plain fields, so that a test sets what it needs and hands the
 * object to a renderer; what isn't set leaves a filled rectangle that isn't turned.
 */
#pragma once
// What the renderer draws, in fields to set, for tests and sheets of samples.
#include "core/drawing/renderer.h"

namespace drawing {

struct TestRenderModel : DefaultRenderModel {
    QSizeF size { 1500, 900 }; ///< 100 x 60 pixels
    Geometry2D geometry { ShapeRect };
    Fill body { Color::fromRgb(0x0000FF) };
    Outline line;
    EffectList effectList;
    Scene3D scene;
    Shape3D relief;
    double turn = 0;

    QRectF rect() const override { return { QPointF(), size }; }
    // The size goes in as EMU, and the last factor brings the paths back to twips, the unit of
    // rect().
    PathItemList getPaths() const override { return geometry.paths(size * EmuPerTwip, {}, 1 / EmuPerTwip); }
    FillFetcher fill() const override { return { {}, body }; }
    OutlineFetcher outline() const override { return { {}, line }; }
    EffectListFeather effects() const override { return { effectList, {} }; }
    Scene3D scene3D() const override { return scene; }
    Shape3D shape3DProps() const override { return relief; }
    double rotation() const override { return turn; }
};

}
