#pragma once
// A table as one view shows it: its fills and lines, and where its cells lie. The texts paint themselves.
#include "core/drawing/effect_painter.h"
#include "core/drawing/shape_visual.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_range.h"

namespace objtable {

class TableGraphic;

/// Where the last hit test found something. For lines: the line's number, and the row or column in which it was hit.
struct ObjTableHitTestParam {
    int row = 0, column = 0;
};

class TableVisual final : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;

    TableGraphic *table() const;
    /// Lays the table out when it has to.
    QRectF rect() const override;
    QRectF geometry() const override;
    QRectF cellRect(const KObjTableCellRange &area) const;
    void updateChildGeometry(AbstractVisual *child) override;

    bool isLayerVisual() const override { return true; }
    QRectF boundingRectSelf(int flag = 0) const override;
    /// What its shadow covers is repainted with the frame around it.
    QRectF boundingRect() const override { return boundingRectSelf(1) | AbstractVisual::boundingRect(); }
    void paintEvent(VisualPaintEvent *event) override;
    zpt::PartInfo documentPart() const override;
    void onModelChanged(AbstractModel *model, unsigned hint) override;

    QRectF getHitTestBoundingRectSelf() const override;
    ZavHitTest hitTest(double x, double y) override;
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    const ObjTableHitTestParam &lastHit() const { return m_hit; }
    /// The cells between two points, which may lie outside.
    KObjTableCellRange hitTestRange(const QPointF &from, const QPointF &to) const;
    /// From pixels of the screen to twips of the table.
    double device2LogicalLength(double pixels) const;

protected:
    void onGeometryDirty() override { m_framed = QSizeF(); }

private:
    drawing::EffectListFeather effects(drawing::IThemeAgent *theme) const;
    bool hasEffects() const;
    drawing::EffectSource effectSource() const;
    void makeSureToFitText() const;
    void moveCells(int row, bool wereSeen) const;
    void fitFrame() const;
    bool hitTestForBorder(const QPointF &point, ZavHitTest &hit);
    bool hitTestForSelect(const QPointF &point, ZavHitTest &hit);
    ZavHitTest hitOf(int code, int row, int column);
    int findRow(double y) const;
    int findCol(double x) const;

    ObjTableHitTestParam m_hit;
    mutable bool m_layingOut = false;
    mutable QSizeF m_framed; ///< the size that the frame of this view got last
};

/// The place of one cell; its text lies inside.
class CellVisual final : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;

    void updateChildGeometry(AbstractVisual *child) override;
    zpt::PartInfo documentPart() const override;
    QRectF boundingRectSelf(int = 0) const override { return {}; }
    bool isNeedHitTest(const QPointF &point) const override { return rect().contains(point); }
};

/// For everything below a table.
AbstractVisual *createTableVisual(AbstractModel *model, AbstractContext *context);

}
