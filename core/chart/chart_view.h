#pragma once
// A chart in one pane: paints it, and lets its elements be selected once the chart itself is.
#include "core/chart/chart_scene.h"
#include "core/chart/part_drag.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/layer_control.h"

namespace drawing {
class AbstractTextframeVisual;
}

namespace chart {

class KCTChartLayer;

class ChartVisual final : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;

    KCTChartLayer *chart() const;
    bool isLayerVisual() const override { return true; }
    QRectF boundingRectSelf(int flag = 0) const override;
    QRectF getDirtyRect(RedrawHint hint) const override;
    QRectF calcDirtyRegion() override;
    void paintEvent(VisualPaintEvent *event) override;
    zpt::PartInfo documentPart() const override;
    /// The frame is taken as any shape; the control only listens.
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    ZavHitTest hitTest(double x, double y) override;
    PartRef elementAt(const QPointF &point) const;
    /// Texts lie where the chart shows their words.
    void updateChildGeometry(AbstractVisual *child) override;
    /// The text that is typed in here, or null.
    drawing::AbstractTextframeVisual *editedText() const;

private:
    /// What people drew on the chart, while the chart is selected; else null.
    AbstractVisual *touchedDrawing() const;

    QRectF m_painted; ///< how far it reached then: labels hang out of the frame, and may have gone since
};

class KCTChartLayerControl final : public DefaultLayerControl, public drawing::IDrawnOn {
public:
    KCTChartLayerControl(AbstractLayer *layer, AbstractContext *context);

    KCTChartLayer *chart();
    /// Part::None when the chart as a whole is meant.
    const PartRef &selectedElement();
    void selectElement(const PartRef &element);
    /// Up and down lead to the next element, left and right also through the points of a series. False while none is selected, or
    /// the arrow is for what is typed in it.
    bool selectBeside(ULONG arrow);
    /// Starts typing in a title, over all of its words. False for elements without words of their own.
    bool editText(const PartRef &element);
    /// In one of its texts.
    bool isTyping();

    bool isFrameSelected();
    drawing::ShapeTreeControl *drawingOnIt() override;

    AbstractVisualFactory *getVisualFactory() override;
    /// Refuses everything.
    HRESULT hitTestDropTarget(const QMimeData *data, ZavDropParam *param, IKDropTarget **out) override;
    void onSelectionChange(AbstractModel *model) override;
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;

private:
    drawing::AbstractTextframeVisual *textAt(const PartRef &element);
    /// Selects what lies there: the series first, and with one more click a point. False when it had been selected before.
    bool selectAt(ZAV_MouseEvent event, const QPointF &point);

    PartRef m_selected;
    bool m_wasSelected = false;
    PartDrag m_drag { this };
};

/// The chart that is selected in a pane, or null.
KCTChartLayerControl *activeChart(AbstractLayerControl *pane);

}
