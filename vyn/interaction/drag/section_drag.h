#pragma once
#include "vyn/interaction/drag/pane_drag.h"

#include <QElapsedTimer>

#include <vector>

/// Moves a section among the others. All are closed meanwhile, so that their headers lie together, and a line shows where it
/// would go.
class KVynSectionDrag : public KVynPaneDrag {
public:
    using KVynPaneDrag::KVynPaneDrag;

    HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    void OnLeaveUIL() override;

private:
    void follow(int x, int y) override;

    QElapsedTimer m_started;
    std::vector<bool> m_wereExpanded;
    int m_section = 0; ///< that moves, from 1; 0: none
    int m_before = -1; ///< so many others stand before the line; -1: nowhere
};

/// Selects the slide that the pointer passes on its way from the room between them; with Shift or Ctrl all that it passes.
class KVynSlideSelect : public KMouseLocalUil {
public:
    explicit KVynSlideSelect(KVynUilControl *control);

    HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;

private:
    KVynUilControl *m_control;
    int m_last = -1; ///< the slide that was passed last
};
