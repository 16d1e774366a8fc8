#pragma once
// Moves the selected element of a chart with the pointer, or takes it by a corner.
#include "core/base/com_object.h"
#include "core/chart/chart_scene.h"
#include "core/layer/input.h"
#include "core/layer/rubber_band.h"

namespace chart {

class KCTChartLayerControl;

/// Part of the chart's control. The chart stays as it is until the button is released.
class PartDrag final : public zbase::KFakeUnknown<IRubberDrawer> {
public:
    explicit PartDrag(KCTChartLayerControl *control);

    /// Twips of the chart.
    HRESULT onMouse(ZAV_MouseEvent event, const QPointF &point);
    bool isActive() const { return m_active; }
    void abandon();
    HRESULT draw(zpt::PainterExt *painter) override;

private:
    /// Corners that follow the pointer; all of them when the whole element does.
    enum Grip { None = 0, Left = 1, Top = 2, Right = 4, Bottom = 8, Whole = 15 };
    int gripAt(const QPointF &point) const;
    QRectF moved() const;
    void drop();

    KCTChartLayerControl *const m_control;
    int m_grip = None;
    bool m_active = false;
    QPointF m_from, m_to;
    QRectF m_place; ///< of the element before
};

}
