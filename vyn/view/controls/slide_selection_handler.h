#pragma once
#include "core/layer/msg_handler.h"

/// The slide where no shape takes the pointer: a press selects it, a double click adds a text box.
class KVynSlideSelectionUIL : public KSelectionUil {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    /// Marks of the drawing's tools are seen before anybody clicked into it, too.
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;

private:
    void selectSlide();
    HRESULT addTextBox(int x, int y);
};
