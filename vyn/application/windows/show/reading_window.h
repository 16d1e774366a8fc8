#pragma once
#include "vyn/application/windows/show/slide_show_window.h"

class KPlayerCtrlPara;

/// The show that somebody reads alone: it runs in a pane of a document window, whose place and size it has.
class KVReadingFakeShowWindow : public KVSlideShowWindow {
public:
    /// In a window of the presentation, which shows it after enter().
    static HRESULT create(
        KVPresentation *presentation, IKPlayerControl *player, KPlayerCtrlPara *parameter, KVSlideShowWindow **out);
    HRESULT enter() override;
    bool hasOwnWidget() const override { return false; }
    int GetWindowKind() override { return ReadingShow; }
    void GetSize(int *width, int *height) override;
    void GetPosition(int *x, int *y) override;

    BOOL QueryActive() override { return 0; }
    HRESULT get_IsFullScreen(VARIANT_BOOL *result) override;
    HRESULT get_Left(float *result) override;
    HRESULT put_Left(float value) override;
    HRESULT get_Top(float *result) override;
    HRESULT put_Top(float value) override;
    HRESULT get_Width(float *result) override;
    HRESULT put_Width(float value) override;
    HRESULT get_Height(float *result) override;
    HRESULT put_Height(float value) override;
    HRESULT get_Active(VARIANT_BOOL *) override { return E_FAIL; }
    HRESULT Activate() override { return E_FAIL; }
    HRESULT get_HWND(int32_t *result) override;
};
