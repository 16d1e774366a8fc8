/*
 * Paints the depth of the runs first, then the flat letters over it, then the raised edges on top,
 * and tells what area this covers.
 */
#include "core/text/letter_body.h"

#include "core/drawing/camera.h"
#include "core/drawing/relief_painter.h"

#include <QPainter>

namespace drawing {

void LetterBody::paint(QPainter *painter, const std::vector<TxRunOutline> &runs, const std::function<void()> &letters) const
{
    // If the painter has the camera already, its inverse takes it out again. Multiplying by the
    // camera below then gives the same transform as before.
    const QTransform camera = cameraTransform(scene, box), now = painter->transform(), behindCamera = isTurned ? camera.inverted() * now : now;
    PathItemList all;
    for (const TxRunOutline &run : runs) {
        PainterPathItem item;
        item.path = run.path;
        all.append(item);
        painter->setTransform(behindCamera);
        paintDepth(painter, { item }, box, run.fill, shape, scene);
    }
    painter->setTransform(camera * behindCamera);
    letters();
    paintBevel(painter, all, shape, scene);
    painter->setTransform(now);
}

QRectF LetterBody::bounds(const QRectF &flat) const
{
    const QTransform camera = isTurned ? QTransform() : cameraTransform(scene, box);
    return camera.mapRect(flat) | (camera * backTransform(shape, scene, box)).mapRect(flat);
}

}
