#pragma once
#include "vyn/interaction/control/handler_chain.h"

#include <QRectF>

/// Frames the page under the pointer in lists of pages, unless it is selected.
class KVynHighLightHandle : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;

    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;

private:
    bool isSelected(int target) const;
    bool isFrameInPlace() const;
    void hover(int x, int y);
    void setFrame(const QRectF &frame);

    QRectF m_frame; ///< device pixels; empty: none
    int m_target = 0; ///< the page in it
    bool m_isInside = false; ///< the pointer
};
