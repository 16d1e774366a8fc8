/*
 * Keeps the surroundings and the select tool of one pane, and offers its events to the handlers
 * that all panes share. The four global filter methods are the same walk with a different call,
 * and the first answer other than NotHandled ends it.
 */
#include "vyn/interaction/control/pane_interaction.h"

#include "core/layer/share_info.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/view/controls/document_control.h"

KVynUilControl::KVynUilControl(VynAbstractDocumentControl *document)
    : DefaultLayerUilControl(document)
{
    // A constructor can't return the result, so whoever creates the control checks host() instead.
    uilBindHost(&m_host, document);
}

// Defined here because the header only declares IVynSelectTool, and unique_ptr needs the complete
// type to delete it.
KVynUilControl::~KVynUilControl() = default;

void KVynUilControl::setSelectTool(std::unique_ptr<IVynSelectTool> tool)
{
    m_selectTool = std::move(tool);
}

template <class Call>
HRESULT KVynUilControl::askGlobalHandlers(Call call)
{
    GlobalFilterMgr *manager = getLayerControl()->getGlobalFilterMgr();
    if (!manager || !m_host.view)
        return NotHandled;
    for (const uint32_t id : getLayerControl()->getSupportGlobalFilters()) {
        const zbase::tv_stdptr<IKGlobalSingletonMsgHandler> handler(manager->getGlobalSingletonMsgHandler(id));
        if (!handler)
            continue;
        // The handler is shared, so it must be pointed at this view before the call, or it would
        // work on the pane it served last.
        handler->switchView(m_host.view);
        const HRESULT result = call(handler.get());
        if (result != NotHandled)
            return result;
    }
    return NotHandled;
}

HRESULT KVynUilControl::OnMouseGlobalFilter(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    return askGlobalHandlers([&](IKMsgHandler *handler) { return handler->OnMouse(event, shift, int(x), int(y)); });
}

HRESULT KVynUilControl::OnKeyboardGlobalFilter(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    return askGlobalHandlers([&](IKMsgHandler *handler) { return handler->OnKeyboard(event, key, shift); });
}

HRESULT KVynUilControl::OnCommandGlobalFilter(const GUID *group, ULONG id, ULONG option, void *arguments)
{
    return askGlobalHandlers([&](IKMsgHandler *handler) { return handler->OnCommand(group, id, option, arguments); });
}

HRESULT KVynUilControl::OnPaintGlobalFilter(zpt::PainterExt *painter, paintRecord *record)
{
    // Unlike in the chain, a handler that answers here stops the painting of those after it.
    return askGlobalHandlers([&](IKMsgHandler *handler) { return handler->OnPaint(painter, record); });
}
