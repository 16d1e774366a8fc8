#pragma once
#include "core/drawing/scene_3d.h"
#include "core/text/text_painter.h"

#include <functional>

namespace drawing {

/// Letters with depth and raised edges, in their scene. All stands in the coordinates of the text.
struct LetterBody {
    Shape3D shape;
    Scene3D scene;
    QRectF box; ///< about whose centre the camera turns them
    bool isTurned = false; ///< the painter has that camera already

    /// letters: paints them flat.
    void paint(QPainter *painter, const std::vector<TxRunOutline> &runs, const std::function<void()> &letters) const;
    /// What it covers more than flat letters do.
    QRectF bounds(const QRectF &flat) const;
};

}
