/*
 * Writes into a recorded mouse element which layer was hit, and finds that layer again from the
 * element when it is replayed. A layer is named by its kind, the id of the shape around it and, in
 * a table, row and column; for a chart the part under the pointer is added. Recording and finding
 * must agree on the attribute names and on the numbers of the kinds.
 */
#include "vyn/testsupport/recorder/layer_address.h"

#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/text/text_frame_control.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/panes/pane.h"

#include <QDomElement>

using drawing::AbstractShape;

namespace {

/// As recordings number them.
enum DgAutoTestLayerType { PaneItself, OfSlide, OfShapes, OfOutline, OfTable, OfCell, OfOutlineText, OfText, OfChart = 9 };

AbstractShape *shapeAbove(const AbstractModel *model)
{
    // The search begins with the model itself, so a shape answers with itself. Null gives null.
    while (model && !dynamic_cast<const AbstractShape *>(model))
        model = model->getParent();
    return const_cast<AbstractShape *>(dynamic_cast<const AbstractShape *>(model));
}

/// Innermost kinds first: some derive from others.
DgAutoTestLayerType _addressableLayerType(AbstractLayerControl *control)
{
    // The order of the tests matters: a derived control that came after its base would be recorded
    // as the base.
    if (dynamic_cast<VynSlideControl *>(control))
        return OfSlide;
    if (dynamic_cast<drawing::ShapeTreeControl *>(control))
        return OfShapes;
    if (dynamic_cast<objtable::VynObjTableControl *>(control))
        return OfTable;
    if (dynamic_cast<VynOutlineDocumentControl *>(control))
        return OfOutline;
    if (dynamic_cast<VynOutlineTextFrameControl *>(control))
        return OfOutlineText;
    // Text in a cell and text in a shape have the same kind of control; only the frame tells them
    // apart.
    if (auto *text = dynamic_cast<drawing::TextFrameControl *>(control))
        return dynamic_cast<VynObjTableTextFrame *>(text->textFrame()) ? OfCell : OfText;
    // A control of no known kind, or null, counts as the pane itself.
    return dynamic_cast<chart::KCTChartLayerControl *>(control) ? OfChart : PaneItself;
}

objtable::TableGraphic *tableAround(const AbstractModel *model)
{
    while (model && !dynamic_cast<const objtable::TableGraphic *>(model))
        model = model->getParent();
    return const_cast<objtable::TableGraphic *>(dynamic_cast<const objtable::TableGraphic *>(model));
}

// Both the recorded text and what it is compared with on replay: another order or separator would
// keep old recordings from matching.
QString partName(const chart::PartRef &part)
{
    return QStringLiteral("%1,%2,%3,%4,%5").arg(int(part.part)).arg(part.series).arg(part.point).arg(part.axis).arg(part.group);
}

}

void _recordUilLayer(AbstractLayerControl *control, const QPointF &point, QDomElement &element)
{
    const DgAutoTestLayerType number = _addressableLayerType(control);
    const AbstractModel *model = nullptr;
    if (auto *text = dynamic_cast<drawing::TextFrameControl *>(control)) {
        model = text->textFrame();
        int row = 0, column = 0;
        // The parent of a cell's text frame is what the table looks up. Row and column are written
        // only if it is found there.
        const objtable::TableGraphic *table = number == OfCell ? tableAround(model) : nullptr;
        if (table && table->find(model->getParent(), &row, &column)) {
            element.setAttribute(QStringLiteral("uil_trow"), row);
            element.setAttribute(QStringLiteral("uil_tcol"), column);
        }
    } else if (auto *table = dynamic_cast<objtable::VynObjTableControl *>(control)) {
        model = table->table();
    } else if (auto *chart = dynamic_cast<chart::KCTChartLayerControl *>(control)) {
        model = chart->chart();
        if (const auto *visual = dynamic_cast<const chart::ChartVisual *>(control->getVisual()))
            element.setAttribute(QStringLiteral("chartpart"), partName(visual->elementAt(point)));
    }
    // For a slide or its shape tree the model has stayed null, so they get no shape id, just the
    // number of their kind.
    if (const AbstractShape *shape = shapeAbove(model))
        element.setAttribute(QStringLiteral("uil_shapeid"), shape->id());
    // The bare number goes into the file, 5 for a cell and 9 for a chart, so the values of the
    // enumeration must stay as they are.
    element.setAttribute(QStringLiteral("uil_layer"), int(number));
}

AbstractLayerControl *_findLayerControl(KVPane *pane, const QDomElement &element, bool *isMissing)
{
    // Without the attribute this is 0, the pane itself.
    const int number = element.attribute(QStringLiteral("uil_layer")).toInt();
    drawing::ShapeTreeControl *drawing = pane->GetShownShapeTreeControl();
    if (number == OfOutline || number == OfOutlineText) {
        auto *outline = dynamic_cast<VynOutlineDocumentControl *>(pane->documentControl());
        AbstractLayerControl *text = outline ? outline->textControl() : nullptr;
        // Outline text falls back to the control of the whole document if there is no text
        // control.
        return number == OfOutline || !text ? pane->documentControl() : text;
    }
    if (number == PaneItself || !drawing)
        return nullptr;
    if (number == OfSlide || number == OfShapes)
        return drawing;
    // isMissing is written only from here on; the returns above leave it alone, so the caller sets
    // it to false beforehand.
    AbstractShape *shape = drawing->getShapeTree()->find(element.attribute(QStringLiteral("uil_shapeid")).toUInt());
    *isMissing = !shape;
    if (!shape)
        return nullptr;
    const auto controlOf = [pane](AbstractLayer *layer) { return layer ? layer->getLayerControl(pane->context()) : nullptr; };
    if (number == OfText)
        return controlOf(shape->textFrame());
    auto *table = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
    // Whatever is left goes to the shape's graphic: a table, a chart, or a cell whose shape no
    // longer holds a table.
    if (number != OfCell || !table)
        return controlOf(dynamic_cast<AbstractLayer *>(shape->getGraphicData()));
    objtable::CellModel *cell = table->cellAt(
        element.attribute(QStringLiteral("uil_trow")).toInt(), element.attribute(QStringLiteral("uil_tcol")).toInt());
    *isMissing = !cell;
    return cell ? controlOf(cell->textFrame()) : nullptr;
}

QPointF pointIn(AbstractLayerControl *control, const QDomElement &element)
{
    const QStringList numbers = element.attribute(QStringLiteral("muilpos")).split(QLatin1Char(','));
    const QPointF recorded(numbers.value(0).toDouble(), numbers.value(1).toDouble());
    const QString part = element.attribute(QStringLiteral("chartpart"));
    const auto *visual = part.isEmpty() ? nullptr : dynamic_cast<const chart::ChartVisual *>(control->getVisual());
    // If the recorded point still hits the same part, it is kept to the digit; the search is only
    // for charts that have been laid out differently.
    if (!visual || partName(visual->elementAt(recorded)) == part)
        return recorded;
    constexpr int Steps = 40;
    const QRectF area = visual->boundingRectSelf();
    for (int i = 0; i < Steps * Steps; ++i) {
        // Tries 40 by 40 points row by row from the top left and takes the first that hits. For i
        // = 85 that is column 5, row 2: 12.5% of the width and 5% of the height. A part that slips
        // between the points leaves the recorded point.
        const QPointF point = area.topLeft() + QPointF(area.width() * (i % Steps), area.height() * (i / Steps)) / Steps;
        if (partName(visual->elementAt(point)) == part)
            return point;
    }
    return recorded;
}

bool thumbnailRect(KVPane *pane, int target, QRectF *out)
{
    zbase::tv_stdptr<IRenderInfo> slides;
    // The sign is dropped and the count from 1 becomes one from 0: 3 and -3 both give index 2, and
    // 0 gives the first slide.
    const int index = std::max(1, std::abs(target)) - 1;
    return SUCCEEDED(pane->agent()->QueryService(iidOf<IRenderInfo>(), slides.putVoid())) && SUCCEEDED(slides->GetItemRect(index, out)) && !out->isEmpty();
}
