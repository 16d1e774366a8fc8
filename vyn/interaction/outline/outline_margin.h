#pragma once
#include "vyn/interaction/control/handler_chain.h"

#include <vector>

class VynOutlineDocumentControl;

/// Beside the text of an outline: numbers and signs of the slides, which select all text of a slide. The slides that the
/// caret or selection touches are those selected in the window.
class KVyOutlineSelectionUil : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;

    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    void OnSelectionChange() override;

private:
    /// Device pixels.
    struct Marks {
        int slide;
        QRect number, sign;
        std::vector<int> texts; ///< tops of the slide's texts where it has several
    };
    /// Of the slides that are seen.
    std::vector<Marks> marks() const;
    VynOutlineDocumentControl *outline() const;
    /// -1: none.
    int slideAt(int x, int y) const;
    void setHovered(int slide);
    void selectText(int start, int end);
    void selectSlideText(int slide);
    /// Where people come from: the caret, or all text when several slides are selected.
    void selectSlidesInOutline();
    void syncSlideSelection();

    int m_hovered = -1;
    bool m_isSyncing = false;
};
