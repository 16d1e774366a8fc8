#include "core/chart/chart_view.h"

#include "core/chart/chart_layer.h"
#include "core/chart/chart_painter.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/paint_event.h"
#include "core/paint/painter_ext.h"

#include <cmath>

namespace chart {

namespace {

class ChartFactory final : public AbstractVisualFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *, AbstractContext *context) override { return new ChartVisual(context); }
};

const bool s_isRegistered = [] {
    drawing::ShapeTreeFactory::setControlMaker(LayerType::Chart, [](AbstractLayer *layer, AbstractContext *context) {
        return static_cast<AbstractLayerControl *>(new KCTChartLayerControl(layer, context));
    });
    return true;
}();

}

KCTChartLayer *ChartVisual::chart() const
{
    return static_cast<KCTChartLayer *>(getModel());
}

void ChartVisual::paintEvent(VisualPaintEvent *event)
{
    const drawing::AbstractShape *frame = chart()->frame();
    if (rect().isEmpty() || !frame)
        return;
    drawing::IThemeAgent *theme = getContext() ? getContext()->getTheme() : nullptr;
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    QPainter *painter = event->painter()->painter();
    const auto scene = chart()->scene(rect().size());
    paintScene(painter, *scene, theme ? theme : frame->themeAgent(), event->getDrawEnvParam());
    auto *control = event->getDrawEnvParam().output ? nullptr : dynamic_cast<KCTChartLayerControl *>(getLayerControl());
    if (!control || control->selectedElement().part == Part::None)
        return;
    const QRectF box = scene->bounds(control->selectedElement()).adjusted(-40, -40, 40, 40);
    QPen pen(QColor(0x40, 0x80, 0xE0));
    pen.setCosmetic(true);
    painter->setPen(pen);
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(box);
    const double size = 3 / std::max(1e-3, std::sqrt(std::abs(painter->combinedTransform().determinant())));
    painter->setBrush(Qt::white);
    for (const QPointF &corner : { box.topLeft(), box.topRight(), box.bottomLeft(), box.bottomRight() })
        painter->drawEllipse(corner, size, size);
}

ZavHitTest ChartVisual::hitTestSelf(const QPointF &point, bool)
{
    if (!rect().contains(point) || !chart()->frame())
        return {};
    return { HitShapeBody, HitShape, static_cast<IKShape *>(chart()->frame()), getLayerControl() };
}

PartRef ChartVisual::elementAt(const QPointF &point) const
{
    const double scale = std::abs(calcTransFromCurrent2Device().m11());
    constexpr double Pixels = 4;
    return chart()->scene(rect().size())->at(point, Pixels / std::max(scale, 1e-3));
}

KCTChartLayer *KCTChartLayerControl::chart()
{
    return static_cast<KCTChartLayer *>(getLayer()->getModel());
}

AbstractVisualFactory *KCTChartLayerControl::getVisualFactory()
{
    static ChartFactory factory;
    return &factory;
}

bool KCTChartLayerControl::isFrameSelected()
{
    AbstractLayerControl *drawing = getSupLayerControl();
    const auto *shapes = drawing ? dynamic_cast<drawing::ShapeTreeSelection *>(drawing->getSelectionNoCreate()) : nullptr;
    return shapes && shapes->getSelectedShapeCount() == 1 && shapes->getSelectedShape(0) == chart()->frame();
}

const PartRef &KCTChartLayerControl::selectedElement()
{
    if (m_selected.part != Part::None && !isFrameSelected())
        m_selected = {};
    return m_selected;
}

void KCTChartLayerControl::selectElement(const PartRef &element)
{
    if (m_selected == element)
        return;
    m_selected = element;
    if (AbstractVisual *visual = getVisual())
        visual->markRedrawDirty(RedrawContent);
    // Panes that show what is selected look again.
    if (AbstractLayerControl *drawing = getSupLayerControl()) {
        if (AbstractSelection *selection = drawing->getSelectionNoCreate())
            drawing->getLayer()->onSelectionChange(selection, 0, chart()->frame());
    }
}

HRESULT KCTChartLayerControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    if (event == MousePress || event == MouseRightPress) {
        m_wasSelected = isFrameSelected();
    } else if (event == MouseClick && m_wasSelected && !(shift & (ShiftKey | CtrlKey)) && isFrameSelected()) {
        PartRef element = static_cast<ChartVisual *>(getVisual())->elementAt({ x, y });
        // The series first, then one of its points.
        const bool hasPoint = element.point >= 0 && (element.part == Part::Series || element.part == Part::Labels);
        if (hasPoint && !(m_selected.part == element.part && m_selected.series == element.series))
            element.point = -1;
        else if (element.part == Part::LegendEntry && m_selected.part != Part::Legend && m_selected.part != Part::LegendEntry)
            element = { Part::Legend };
        selectElement(element.part == Part::ChartArea ? PartRef() : element);
        return S_OK;
    }
    return DefaultLayerControl::onMouse(event, shift, x, y);
}

KCTChartLayerControl *activeChart(AbstractLayerControl *pane)
{
    for (AbstractLayerControl *control = pane; control; control = control->getActiveSubLayerCtrl()) {
        const auto *shapes = dynamic_cast<drawing::ShapeTreeSelection *>(control->getSelection());
        const drawing::AbstractShape *shape = shapes && shapes->getSelectedShapeCount() == 1 ? shapes->getSelectedShape(0) : nullptr;
        if (KCTChartLayer *chart = chartOf(shape))
            return dynamic_cast<KCTChartLayerControl *>(chart->getLayerControl(control->getContext()));
    }
    return nullptr;
}

}
