#pragma once
#include "core/layer/uil_control.h"
#include "vyn/interaction/control/handler_chain.h"

#include <memory>

class IVynSelectTool;

/// What a pane does with mouse, keys and commands. Beside its own handlers it asks those that work in all panes, such
/// as drawing tools.
class KVynUilControl : public DefaultLayerUilControl {
public:
    explicit KVynUilControl(VynAbstractDocumentControl *document);
    ~KVynUilControl() override;

    const UilHostBinding &host() const { return m_host; }
    /// Null in panes that don't select slides.
    IVynSelectTool *selectTool() const { return m_selectTool.get(); }
    void setSelectTool(std::unique_ptr<IVynSelectTool> tool);

    HRESULT OnMouseGlobalFilter(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) override;
    HRESULT OnKeyboardGlobalFilter(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnCommandGlobalFilter(const GUID *group, ULONG id, ULONG option, void *arguments) override;
    HRESULT OnPaintGlobalFilter(zpt::PainterExt *painter, paintRecord *record) override;

private:
    template <class Call>
    HRESULT askGlobalHandlers(Call call);

    UilHostBinding m_host;
    std::unique_ptr<IVynSelectTool> m_selectTool;
};
