/*
 * Filters questions about commands and wraps their execution before both go on to the inner
 * target. Get answers some questions itself, while Exec passes each command on and then looks at
 * what it left behind. References are counted here, and the last Release deletes the proxy.
 */
#include "vyn/shell/window/action_target_proxy.h"

#include "core/app/window/keys.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/runtime/exec_guard.h"
#include "vyn/application/application.h"
#include "vyn/shell/window/main_window.h"

#include <QPointer>

KxVynActionTargetProxy::KxVynActionTargetProxy(KxVynMainWindow *window, IActionTarget *inner)
    : m_window(window)
    , m_inner(inner)
{
}

HRESULT KxVynActionTargetProxy::QueryInterface(const GUID &id, void **out)
{
    if (id == iidOf<IActionTarget>() || id == iidOf<IDataPump>() || id == iidOf<IUnknown>()) {
        AddRef();
        *out = static_cast<IActionTarget *>(this);
        return S_OK;
    }
    return m_inner->QueryInterface(id, out);
}

uint32_t KxVynActionTargetProxy::Release()
{
    const uint32_t left = --m_references;
    if (!left)
        delete this;
    return left;
}

HRESULT KxVynActionTargetProxy::Get(const GUID *group, ULONG code, void *in, void *out)
{
    // The upper 16 bits of code say what is asked, the lower 16 which command. Questions other
    // than StateEnabled go straight to the inner target.
    const bool elsewhere =
        code >> 16 == StateEnabled && m_window->currentSubWindow() && !m_window->currentDocumentWindow();
    if (!elsewhere || commandMay(code & 0xFFFF, OnOtherTab))
        return m_inner->Get(group, code, in, out);
    // "Off" is a successful answer, so callers get S_OK and a 0.
    if (out)
        *static_cast<ZVALUE *>(out) = 0;
    return S_OK;
}

HRESULT KxVynActionTargetProxy::Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    // A missing group is noted as 0. The name stands before the scope that takes its bytes, and so
    // outlives it.
    const QByteArray name = QByteArray::number(group ? group->Data1 : 0) + ',' + QByteArray::number(id);
    const KExceptExecScope noted("2", name.constData());
    const zbase::tv_stdptr<IActionTarget> inner(m_inner); // the command may close the window
    const QPointer<KxVynMainWindow> window(m_window);
    const GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    const bool hadTool = tools->hasTool();
    const HRESULT result = inner->Exec(group, id, option, arguments);
    // Enter and Escape are for the tool, not for the pane beside the slide.
    if (window && !hadTool && tools->hasTool())
        returnKeys(window);
    return result;
}
