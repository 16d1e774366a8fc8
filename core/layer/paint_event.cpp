#include "core/layer/paint_event.h"

#include "core/base/budget.h"
#include "core/layer/paint_turn.h"
#include "core/layer/visual.h"
#include "core/paint/document_structure.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"

#include <optional>

VisualPaintEvent::VisualPaintEvent(zpt::PainterExt *painter, const QPolygonF &area)
    : VisualEvent(Paint, painter)
    , m_area(area)
    , m_deviceArea(painter->transform().map(area).boundingRect())
{
}

HRESULT VisualPaintEvent::routeTo(AbstractVisual *visual)
{
    std::optional<zpt::DocumentPart> part;
    if (QPainter *page = painter()->painter(); zpt::structureOf(page))
        part.emplace(page, visual->documentPart());
    visual->onPaintBegin(this);
    HRESULT result = NotHandled;
    PaintTurn *turn = PaintTurn::running();
    const auto paint = [&] {
        if (turn && turn->isLate()) {
            const bool isLast = visual->getSubVisuals().empty(); // others leave it to those in them
            if (isLast && isAsked(visual) && isSeen(visual->rect())) // to ask what it paints may take as long as to paint it
                frame(visual);
            return !isLast;
        }
        constexpr int64_t Most = 1500000;
        Budget budget(Most, turn ? turn->end() : PaintTurn::Endless);
        std::optional<Budget::Use> measured;
        constexpr int Part = 20; // groups with shadows show theirs several times, and so do the groups around them
        if (Budget::isSet()) // it is part of the look of another one
            Budget::take(Part);
        else
            measured.emplace(&budget);
        const bool goesOn = !accepts(visual) || arriveVisual(visual) != NotHandled;
        if (budget.isSpent())
            frame(visual);
        return goesOn;
    };
    if (turn ? turn->arrive(paint) : paint()) {
        for (AbstractVisual *child : visual->getSubVisuals()) {
            if (enter(child) != S_OK)
                continue;
            result = routeTo(child);
            leave(child);
            if (result != NotHandled)
                break;
        }
    }
    visual->onPaintEnd(this);
    return result;
}

/// Something is there, though it can't be shown as a whole.
void VisualPaintEvent::frame(AbstractVisual *visual)
{
    const zpt::GraphicsStorer state(painter()->painter());
    painter()->setTransform(transStack().top());
    painter()->setBrush(Qt::NoBrush);
    painter()->setPen(zpt::PainterFactory::hairLinePen(Qt::gray));
    painter()->painter()->drawRect(visual->rect());
}

HRESULT VisualPaintEvent::enter(AbstractVisual *visual)
{
    if (!visual->visible() || (m_environment.share && m_environment.share(visual) == PaintShare::Nothing))
        return NotHandled;
    transStack().push(visual->transform() * transStack().top());
    return S_OK;
}

void VisualPaintEvent::leave(AbstractVisual *)
{
    transStack().pop();
}

bool VisualPaintEvent::accepts(AbstractVisual *visual)
{
    return isAsked(visual) && (m_area.isEmpty() || isSeen(visual->boundingRectSelf(1)));
}

bool VisualPaintEvent::isAsked(AbstractVisual *visual) const
{
    return !m_environment.share || m_environment.share(visual) != PaintShare::OnlyWithin;
}

bool VisualPaintEvent::isSeen(const QRectF &part)
{
    const QRectF box = transStack().top().mapRect(part);
    // Lines have boxes without width or height, so QRectF::intersects would drop them.
    return m_area.isEmpty()
        || (box.left() <= m_deviceArea.right() && box.right() >= m_deviceArea.left()
            && box.top() <= m_deviceArea.bottom() && box.bottom() >= m_deviceArea.top());
}

HRESULT VisualPaintEvent::arriveVisual(AbstractVisual *visual)
{
    return visual->visualEvent(this);
}
