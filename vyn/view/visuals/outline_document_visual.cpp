/*
 * Shows the outline text over a plain background. Painting, hit testing and dirty regions all go
 * through the text visual, which is fetched from the layer control on each call and may be null.
 */
#include "vyn/view/visuals/outline_document_visual.h"

#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/pane.h"

VynOutlineVisual *OutlineDocumentVisual::text() const
{
    const auto *control = static_cast<VynOutlineDocumentControl *>(getLayerControl());
    return control ? control->textVisual() : nullptr;
}

HRESULT OutlineDocumentVisual::paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    // Without a text not even the background is painted.
    if (isPaintLocked() || !text())
        return S_OK;
    m_pane->view()->GetViewportService()->PreparePainter(painter, 0);
    painter->fill(getDocVisualSlideColors(NotesBackgroundColor, Qt::white));
    paintByService(painter); // paints nothing, but hears that people see it now
    return text()->paint(painter, environment);
}

ZavHitTest OutlineDocumentVisual::hitTest(double x, double y)
{
    const QPointF inside = text() ? text()->mapFromParent({ x, y }) : QPointF();
    // Points left of the text hit nothing; those above or below are left to the text to judge.
    return text() && inside.x() >= 0 ? text()->hitTest(inside.x(), inside.y()) : ZavHitTest();
}

QRectF OutlineDocumentVisual::calcDirtyRegion()
{
    // All of it: a new line moves what is below.
    if (text())
        text()->clearDirtySelf();
    // Both marks can go, since the whole visible rectangle is returned.
    clearDirtySelf();
    QRect visible;
    m_pane->view()->GetViewportService()->GetViewRect(&visible);
    return visible;
}
