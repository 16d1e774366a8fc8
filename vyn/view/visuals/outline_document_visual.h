/*
 * Declares the visual that replaces the slide painting, hit testing and dirty region of its base
 * with those of an outline text.
 */
#pragma once
#include "vyn/view/visuals/document_visual.h"

class VynOutlineVisual;

/// Background and text of an outline pane.
class OutlineDocumentVisual : public VynDocumentVisual {
public:
    using VynDocumentVisual::VynDocumentVisual;

    HRESULT paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment) override;
    ZavHitTest hitTest(double x, double y) override;
    QRectF calcDirtyRegion() override;

private:
    VynOutlineVisual *text() const;
};
