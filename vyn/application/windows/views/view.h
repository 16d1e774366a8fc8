#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/windows.h"

class KVDocumentWindow;
class KVPane;

/// What a window shows, for scripts and commands: zoom, current slide, clipboard. Keeps nothing: every call looks at
/// the window's current pane anew.
class KVView : public KCoreObject<vynoldapi::View> {
    Z_MAP_BEGIN(KVView)
    Z_ITEM(vynoldapi::View)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVDocumentWindow *window);
    void _OnDestroy() override { m_window = nullptr; }

    HRESULT get_Type(int32_t *result) override;
    HRESULT get_Zoom(int32_t *result) override;
    HRESULT put_Zoom(int32_t value) override;
    HRESULT Paste() override;
    HRESULT get_Slide(vynoldapi::_Slide **result) override;
    HRESULT put_Slide(vynoldapi::_Slide *value) override;
    HRESULT GotoSlide(int32_t index) override;
    HRESULT get_DisplaySlideMiniature(oldapi::ZavTriState *) override { return E_NOTIMPL; }
    HRESULT put_DisplaySlideMiniature(oldapi::ZavTriState) override { return E_NOTIMPL; }
    HRESULT get_ZoomToFit(oldapi::ZavTriState *result) override;
    HRESULT put_ZoomToFit(oldapi::ZavTriState value) override;
    HRESULT PasteSpecial(int32_t dataType, oldapi::ZavTriState displayAsIcon, BSTR iconFileName, int32_t iconIndex,
        BSTR iconLabel, oldapi::ZavTriState link) override;
    HRESULT get_PrintOptions(vynoldapi::PrintOptions **result) override;
    HRESULT PrintOut(int32_t first, int32_t last, BSTR printToFile, int32_t copies, oldapi::ZavTriState collate,
        oldapi::ZavTriState manualDuplex, oldapi::ZavTriState mirror, int32_t paperSource) override;

protected:
    /// The pane that the view works on; null without one.
    KVPane *getPane() const;
    zbase::tv_stdptr<vynoldapi::_Presentation> presentation() const;

    KVDocumentWindow *m_window = nullptr;
};
