#pragma once
#include "core/base/ptr.h"
#include "core/layer/snap.h"

#include <QPointF>
#include <QRectF>

namespace drawing {

class ShapeTreeControl;

/// Where a drag catches: guides first, then the grid where they leave a direction free.
class Snapper {
public:
    /// reach: twips at a zoom of 1 within which guides catch.
    explicit Snapper(ShapeTreeControl *control, double reach = 120);
    ~Snapper();
    Snapper(const Snapper &) = delete;
    Snapper &operator=(const Snapper &) = delete;

    /// How far a box must be moved.
    QPointF correction(const QRectF &rect) const;
    QPointF snapped(const QPointF &point) const { return point + correction({ point, QSizeF(0, 0) }); }

private:
    IZavSnapGrid *m_grid;
    zbase::tv_stdptr<IZavGuideLines> m_guides;
};

}
