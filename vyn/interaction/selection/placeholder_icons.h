#pragma once
#include "vyn/model/textedit/text_edit_filter.h"

/// Edits the text of a placeholder. While it is empty, a click on one of its icons inserts what the icon shows; those
/// that wait for a picture or the like take no text at all.
class VynPlaceholderFilter : public VynTextEditFilter {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnWideChar(ULONG character) override;

private:
    bool isOnSlide() const;
    bool takesNoText() const;
    HRESULT onIcon(ZAV_MouseEvent event, int icon);
    void insert(int icon);

    int m_hovered = 0;
};
