/*
 * Works out the shift that lines a dragged box up: the guides answer for both directions at once,
 * and the grid fills in where they hold nothing. Guide snapping begins in the constructor and ends
 * in the destructor, so it lasts as long as the object. Without a grid the shift is zero.
 */
#include "core/edit/snapper.h"

#include "core/edit/shape_tree_control.h"

namespace drawing {

Snapper::Snapper(ShapeTreeControl *control, double reach)
    : m_grid(control->getSnapGrid())
{
    if (!m_grid)
        return;
    m_grid->GetGuideLines(0, m_guides.put());
    if (m_guides) {
        // Dividing by the zoom keeps the reach equal on the screen: 120 becomes 60 at a zoom of 2.
        m_guides->SetSnapTolerance(int(reach / control->zoom()));
        m_guides->BeginSnap(nullptr, nullptr);
    }
}

Snapper::~Snapper()
{
    if (m_guides)
        m_guides->EndSnap(0);
}

QPointF Snapper::correction(const QRectF &rect) const
{
    if (!m_grid)
        return {};
    POINT delta;
    bool free[2] = { true, true }; // across, down
    if (m_guides) {
        // The low 16 bits tell what holds across, the high 16 what holds down.
        const uint32_t held = m_guides->SnapRect(rect.toRect(), &delta);
        free[0] = (held & 0xFFFF) == uint32_t(IZavGuideLines::None);
        free[1] = held >> 16 == uint32_t(IZavGuideLines::None);
    }
    QPointF moved(free[0] ? 0 : delta.x, free[1] ? 0 : delta.y);
    int on = 0;
    if (SUCCEEDED(m_grid->IsSnapToGrid(&on)) && on && (free[0] || free[1])) {
        QRect snapped = rect.toRect();
        m_grid->SnapRectToGrid(&snapped);
        if (free[0])
            moved.setX(snapped.x() - rect.x());
        if (free[1])
            moved.setY(snapped.y() - rect.y());
    }
    return moved;
}

}
