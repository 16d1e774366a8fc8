/*
 * Lets the pointer move or resize the selected element, with only an outline following it until
 * the end. The press notes the grip, the query claims the drag if there is one, the start captures
 * the mouse and attaches the rubber band, and moves just repaint that. On release drop() writes
 * the new place in one transaction; a right press gives up.
 */
#include "core/chart/part_drag.h"

#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_view.h"
#include "core/chart/part_place.h"
#include "core/layer/uil_control.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"

namespace chart {

PartDrag::PartDrag(KCTChartLayerControl *control)
    : m_control(control)
{
}

int PartDrag::gripAt(const QPointF &point) const
{
    const PartRef &part = m_control->selectedElement();
    if (!canMove(part) || !m_control->canEdit() || m_control->isTyping())
        return None;
    constexpr double Pixels = 6;
    const AbstractVisual *visual = m_control->getVisual();
    // Six device pixels in units of the chart, whatever the zoom: at a scale of 0.5 that is 12.
    // The lower bound keeps a scale of 0 from dividing.
    const double reach = Pixels / std::max(std::abs(visual->calcTransFromCurrent2Device().m11()), 1e-3);
    const QRectF box = m_control->chart()->scene(visual->rect().size())->bounds(part);
    const QRectF around = box.adjusted(-reach, -reach, reach, reach), within = box.adjusted(reach, reach, -reach, -reach);
    if (!around.contains(point))
        return None;
    const int sides = (point.x() < within.left() ? Left : point.x() > within.right() ? Right : None)
        | (point.y() < within.top() ? Top : point.y() > within.bottom() ? Bottom : None);
    const bool isCorner = sides & (Left | Right) && sides & (Top | Bottom);
    // Edges alone don't resize, and a corner of an element that can't be resized moves it.
    if (isCorner && canResize(part))
        return sides;
    // All of a chart's middle is plot area: only its edge moves it, or nobody could move the chart any more.
    return part.part == Part::PlotArea && !sides ? None : Whole;
}

HRESULT PartDrag::onMouse(ZAV_MouseEvent event, const QPointF &point)
{
    switch (event) {
    case MousePress:
        // A drag that never got its release must not leave its capture and band behind.
        abandon();
        m_grip = gripAt(point);
        return NotHandled;
    case MouseDragQuery:
        return m_grip == None ? HRESULT(NotHandled) : HRESULT(StartLocalDrag);
    case MouseDragStart:
        if (m_grip == None)
            return NotHandled;
        m_active = true;
        m_from = m_to = point;
        m_place = m_control->chart()->scene(m_control->getVisual()->rect().size())->bounds(m_control->selectedElement());
        m_control->getUilControl()->EnterCaptureState();
        if (IKRubberBand *band = m_control->getRubberBand())
            band->attach(this);
        return S_OK;
    case MouseMove:
        if (!m_active)
            return NotHandled;
        m_to = point;
        if (IKRubberBand *band = m_control->getRubberBand())
            band->repaint();
        return S_OK;
    case MouseRelease:
        if (!m_active)
            return NotHandled;
        m_to = point;
        drop();
        return S_OK;
    case MouseRightPress:
        if (!m_active)
            return NotHandled;
        abandon();
        return S_OK;
    default:
        return NotHandled;
    }
}

void PartDrag::abandon()
{
    m_grip = None;
    // Without a drag there is nothing to give back, so this may be called at any time.
    if (!std::exchange(m_active, false))
        return;
    m_control->getUilControl()->LeaveCaptureState();
    if (IKRubberBand *band = m_control->getRubberBand()) {
        band->detach(this);
        band->repaint();
    }
}

QRectF PartDrag::moved() const
{
    const QPointF by = m_to - m_from;
    const auto side = [&](Grip which, double way) { return m_grip & which ? way : 0.0; };
    // Whole has all four bits, so the box shifts and keeps its size. Left | Top moves two sides
    // only; a corner pulled past the opposite one gives a negative size, which normalized() turns
    // round.
    return m_place.adjusted(side(Left, by.x()), side(Top, by.y()), side(Right, by.x()), side(Bottom, by.y())).normalized();
}

void PartDrag::drop()
{
    // Place and kind are worked out before abandon(), which clears the grip that moved() depends
    // on: after it, the old place would come out.
    const QRectF place(moved().topLeft() / TwipsPerPoint, moved().size() / TwipsPerPoint);
    const PartRef part = m_control->selectedElement();
    const bool isWhole = m_grip == Whole;
    abandon();
    KCTChartLayer *chart = m_control->chart();
    KTransToolGuard step(m_control->getTransactionTool(),
        isWhole ? "Move Object" : "Resize Object");
    step.done = SUCCEEDED(chart->edit([&](Node &root) {
        Node *element = elementOf(root, part, true);
        return element ? movePart(*element, chart, part, place) : E_FAIL;
    }));
}

HRESULT PartDrag::draw(zpt::PainterExt *painter)
{
    QPainterPath path;
    path.addRect(moved());
    QPen pen = zpt::PainterFactory::hairLinePen(QColor(0x40, 0x80, 0xE0));
    pen.setDashPattern({ 4, 3 });
    painter->strokePath(m_control->getVisual()->calcTransFromCurrent2View().map(path), pen, true);
    return NotHandled;
}

}
