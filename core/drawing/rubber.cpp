/*
 * Gives a dragged shape its temporary look and finds the places of selection handles. The render
 * model fixes rectangle, adjust values and layer transform in its constructor, and getPaths runs
 * the visual's own geometry on them. Fill, outline, colours and picture are asked from the visual
 * at each call, so the visual must outlive the model.
 */
#include "core/drawing/rubber.h"

#include "core/base/units.h"
#include "core/drawing/shape_visual.h"
#include "core/paint/painter_ext.h"

#include <cmath>

namespace drawing {

namespace {

/// Half the side of a handle, in twips at 100 %.
constexpr double HandleRadius = 45;
/// From the frame to the far end of the rotate handle.
constexpr double RotateHandleReach = 400;
const QColor kFrame(68, 114, 196);
const QColor kVeil(68, 114, 196, 40);

// Cosmetic keeps the line one device pixel wide at any zoom.
QPen cosmetic(const QColor &color, Qt::PenStyle style = Qt::SolidLine)
{
    QPen pen(color, 1, style);
    pen.setCosmetic(true);
    return pen;
}

}

// A rubber rectangle without width or without height counts as empty too.
DelegateRubberRenderModel::DelegateRubberRenderModel(const ShapeVisual *visual, const ZavRubberStruct &rubber)
    : m_visual(visual)
    , m_rect(rubber.rect.isEmpty() ? visual->rect() : QRectF(rubber.rect))
    , m_toLayer(visual->calcTransFromCurrent2Layer())
{
    for (int i = 0; i < 10; ++i) {
        if (rubber.adjustments[i].set)
            m_adjusts.emplace_back("adj" + QByteArray::number(i + 1), rubber.adjustments[i].value);
    }
    // Presets with a single adjust value call it "adj", so a lone first value goes in under both
    // names.
    if (m_adjusts.size() == 1 && rubber.adjustments[0].set)
        m_adjusts.emplace_back("adj", rubber.adjustments[0].value);
}

PathItemList DelegateRubberRenderModel::getPaths() const
{
    // The size goes in as EMU and the paths come back in twips: 1440 twips are 914400 EMU.
    PathItemList items = m_visual->geometry2D().paths(m_rect.size() * EmuPerTwip, m_adjusts, 1 / EmuPerTwip);
    if (items.isEmpty()) {
        PainterPathItem item;
        // Starts at the origin like the other paths, because the loop below moves all of them.
        item.path.addRect({ QPointF(), m_rect.size() });
        items.append(item);
    }
    for (PainterPathItem &item : items)
        item.path.translate(m_rect.topLeft());
    return items;
}

FillFetcher DelegateRubberRenderModel::fill() const
{
    return m_visual->fill();
}

OutlineFetcher DelegateRubberRenderModel::outline() const
{
    return m_visual->outline();
}

SchemeColorInterpreter DelegateRubberRenderModel::colorScheme() const
{
    return m_visual->colorScheme();
}

BlipFillFetcher DelegateRubberRenderModel::blipFill() const
{
    return m_visual->blipFill();
}

void drawRubberWithSolidLine(zpt::PainterExt *painter, const QRectF &rect)
{
    QPainterPath path;
    path.addRect(rect);
    painter->strokePath(path, cosmetic(kFrame), true);
}

void drawRubberWithDash(zpt::PainterExt *painter, const QRectF &rect)
{
    QPainterPath path;
    path.addRect(rect);
    painter->strokePath(path, cosmetic(kFrame, Qt::DashLine), true);
}

void drawSpecialRubber(zpt::PainterExt *painter, const QRectF &rect)
{
    painter->painter()->fillRect(rect, kVeil);
    drawRubberWithSolidLine(painter, rect);
}

void drawSpecialRubberWithNoFill(zpt::PainterExt *painter, const PainterPathItem &item)
{
    painter->strokePath(item.path, cosmetic(kFrame, Qt::DashLine));
}

QPointF HitTestDrawHelper::handlePlace(const QRectF &frame, int handle)
{
    // Clockwise from the upper left corner.
    constexpr struct {
        double x, y;
    } kPlaces[] = { { 0, 0 }, { 0.5, 0 }, { 1, 0 }, { 1, 0.5 }, { 1, 1 }, { 0.5, 1 }, { 0, 1 }, { 0, 0.5 } };
    // The mask wraps the index and needs consecutive hit codes. HitTopLeft + 3 on a 100 x 40 frame
    // at (10, 20) gives (110, 40).
    const auto &place = kPlaces[(handle - HitTopLeft) & 7];
    return { frame.x() + frame.width() * place.x, frame.y() + frame.height() * place.y };
}

QRectF calcClippingAreaForHandles(double zoom, const AbstractVisual *visual)
{
    // Handles keep their size on screen: at zoom 2 the reach is 200. The lower bound prevents a
    // division by zero.
    const double reach = RotateHandleReach / qMax(zoom, 1e-3);
    const QRectF around = visual->rect().adjusted(-reach, -reach, reach, reach);
    return visual->calcTransFromCurrent2Layer().mapRect(around);
}

}
