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

QPen cosmetic(const QColor &color, Qt::PenStyle style = Qt::SolidLine)
{
    QPen pen(color, 1, style);
    pen.setCosmetic(true);
    return pen;
}

}

DelegateRubberRenderModel::DelegateRubberRenderModel(const ShapeVisual *visual, const ZavRubberStruct &rubber)
    : m_visual(visual)
    , m_rect(rubber.rect.isEmpty() ? visual->rect() : QRectF(rubber.rect))
    , m_toLayer(visual->calcTransFromCurrent2Layer())
{
    for (int i = 0; i < 10; ++i) {
        if (rubber.adjustments[i].set)
            m_adjusts.emplace_back("adj" + QByteArray::number(i + 1), rubber.adjustments[i].value);
    }
    if (m_adjusts.size() == 1 && rubber.adjustments[0].set)
        m_adjusts.emplace_back("adj", rubber.adjustments[0].value);
}

PathItemList DelegateRubberRenderModel::getPaths() const
{
    PathItemList items = m_visual->geometry2D().paths(m_rect.size() * EmuPerTwip, m_adjusts, 1 / EmuPerTwip);
    if (items.isEmpty()) {
        PainterPathItem item;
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

QRectF calcObjlayerRect2CurShapeRect(const QRectF &rect, const AbstractVisual *visual)
{
    const QPointF centre = visual->calcTransFromCurrent2Layer().inverted().map(rect.center());
    return { centre - QPointF(rect.width(), rect.height()) / 2, rect.size() };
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

double HitTestDrawHelper::calcLogicLengthPerDeviceUnit(const AbstractVisual *visual)
{
    const double scale = visual ? std::sqrt(std::fabs(visual->calcTransFromCurrent2Device().determinant())) : 0;
    return scale > 0 ? 1 / scale : 15;
}

QPointF HitTestDrawHelper::handlePlace(const QRectF &frame, int handle)
{
    // Clockwise from the upper left corner.
    constexpr struct {
        double x, y;
    } kPlaces[] = { { 0, 0 }, { 0.5, 0 }, { 1, 0 }, { 1, 0.5 }, { 1, 1 }, { 0.5, 1 }, { 0, 1 }, { 0, 0.5 } };
    const auto &place = kPlaces[(handle - HitTopLeft) & 7];
    return { frame.x() + frame.width() * place.x, frame.y() + frame.height() * place.y };
}

void HitTestDrawHelper::drawResizeHandle(
    zpt::PainterExt *painter, const QRectF &frame, const AbstractVisual *visual, const Predicate &shown)
{
    zpt::GraphicsStorer state(painter->painter());
    if (visual)
        painter->setTransform(visual->calcTransFromCurrent2Layer(), true);
    const double radius = HandleRadius / qMax(painter->worldScale().width(), 1e-3);
    for (int handle = HitTopLeft; handle <= HitLeft; ++handle) {
        if (shown && !shown(handle))
            continue;
        QPainterPath square;
        square.addRect(QRectF(handlePlace(frame, handle) - QPointF(radius, radius), QSizeF(radius, radius) * 2));
        painter->fillPath(square, Qt::white);
        painter->strokePath(square, cosmetic(kFrame), true);
    }
}

bool HitTestDrawHelper::hitTestResizeHandle(
    const QPointF &point, const QRectF &frame, const QTransform &transform, ZavHitTest &hit, const Predicate &shown)
{
    const double scale = std::sqrt(std::fabs(transform.determinant()));
    const double radius = 2 * HandleRadius / (scale > 0 ? scale : 1);
    const QPointF inside = transform.inverted().map(point);
    for (int handle = HitTopLeft; handle <= HitLeft; ++handle) {
        const QPointF away = inside - handlePlace(frame, handle);
        if (std::fabs(away.x()) <= radius && std::fabs(away.y()) <= radius && (!shown || shown(handle))) {
            hit.code = uint16_t(handle);
            hit.kind = HitShape;
            return true;
        }
    }
    return false;
}

bool HitTestDrawHelper::hitTestDiagramFrame(
    const QPointF &point, const QRectF &frame, const QTransform &transform, ZavHitTest &hit)
{
    const double scale = std::sqrt(std::fabs(transform.determinant()));
    const double band = HandleRadius / (scale > 0 ? scale : 1);
    const QPointF inside = transform.inverted().map(point);
    if (!frame.adjusted(-band, -band, band, band).contains(inside) || frame.adjusted(band, band, -band, -band).contains(inside))
        return false;
    hit.code = HitShapeBody;
    hit.kind = HitShape;
    return true;
}

QRectF calcClippingAreaForHandles(double zoom, const AbstractVisual *visual)
{
    const double reach = RotateHandleReach / qMax(zoom, 1e-3);
    const QRectF around = visual->rect().adjusted(-reach, -reach, reach, reach);
    return visual->calcTransFromCurrent2Layer().mapRect(around);
}

}
