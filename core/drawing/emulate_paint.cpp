/*
 * Paints chosen visuals by way of a LookImage and the rest of the tree as usual. The pieces last
 * for one routing from the root.
 */
#include "core/drawing/look_image.h"
#include "core/drawing/renderer.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"

namespace drawing {

HRESULT EmulatePaintEvent::emulatePaint(AbstractVisual *root, const QVector<EmulatePiece> &pieces, bool)
{
    m_pieces = pieces;
    const HRESULT result = routeTo(root);
    m_pieces.clear();
    return result;
}

HRESULT EmulatePaintEvent::arriveVisual(AbstractVisual *visual)
{
    const bool isPiece = std::any_of(
        m_pieces.begin(), m_pieces.end(), [&](const EmulatePiece &piece) { return piece.visual == visual; });
    // Being listed is not enough: a piece that needs no emulation in this environment takes the
    // ordinary path.
    if (isPiece && visual->needEmulation(getDrawEnvParam()))
        return visual->pasteEvent(this);
    return VisualPaintEvent::arriveVisual(visual);
}

void EmulatePaintEvent::paste(AbstractVisual *visual)
{
    zpt::GraphicsStorer state(painter()->painter());
    painter()->setTransform(transStack().top());
    // The two rectangles are united, so a part that lies in just one of them still fits.
    LookImage image(painter()->painter(), visual->boundingRectSelf(1) | visual->boundingRect());
    const KDrawingEnvParam environment = getDrawEnvParam();
    image.paint([&](QPainter *p) {
        zpt::PainterExt inner(p);
        visual->renderSelf(&inner, &environment);
    });
    image.draw(painter()->painter());
}

}
