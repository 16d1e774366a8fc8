#pragma once
// Small pictures of what a format looks like, painted by the same code as the slides.
#include "core/drawing/effect.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline.h"
#include "core/drawing/preset_shape_type.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/theme_agent.h"

#include <QImage>
#include <QRect>

class QPainter;

/// The colours of the active presentation's theme; those of a blank one while none is open.
drawing::SchemeColorInterpreter activeColorScheme();

struct KShapeSample {
    drawing::PresetShapeType shape = drawing::PresetShapeType(0); ///< the rectangle by default
    drawing::AdjustValues adjusts; ///< of its form, where they differ from the usual ones
    bool isLetter = false; ///< an "A" in its place
    drawing::Fill fill;
    drawing::Outline line;
    drawing::EffectList effects;
    drawing::Scene3D scene;
    drawing::Shape3D relief;

    KShapeSample();
    /// rect is the shape itself; effects reach beyond it. `scale` enlarges lines and effects.
    void paint(QPainter *painter, const QRectF &rect, double scale = 1) const;
};
