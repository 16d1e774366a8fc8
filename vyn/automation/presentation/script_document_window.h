/*
 * Adds the script calls to KVDocumentWindow. The private helper scroll takes the step as a member
 * function of the bar, so lines and pages differ in one argument; slideToScreen serves both
 * coordinates.
 */
#pragma once
#include "vyn/application/windows/document/document_window.h"

/// A document's window as scripts see it.
class ScriptDocumentWindow : public KVDocumentWindow {
public:
    HRESULT get_Active(oldapi::ZavTriState *result) override;
    HRESULT ScrollLines(int32_t count) override;
    HRESULT ScrollPages(int32_t count) override;
    HRESULT NewWindow(vynoldapi::DocumentWindow **result) override;
    HRESULT ShapeFromPoint(int32_t x, int32_t y, IKCoreObject **result) override;
    HRESULT SlideToScreenPixelsX(float x, int32_t *result) override;
    HRESULT SlideToScreenPixelsY(float y, int32_t *result) override;

private:
    HRESULT scroll(int count, int (IKScrollBar::*step)() const);
    HRESULT slideToScreen(QPointF points, QPoint *out);
};
