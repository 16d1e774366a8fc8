#include "vyn/shell/window/action_target_proxy.h"

#include "core/runtime/exec_guard.h"
#include "vyn/shell/window/main_window.h"

#include <QSet>

namespace {

/// Files, the running show, help and settings.
const QSet<ULONG> &availableWithoutDocument()
{
    static const QSet<ULONG> ids = [] {
        constexpr struct {
            ULONG first, last;
        } ranges[] = { { 1000, 1002 }, { 1004, 1008 }, { 1010, 1010 }, { 3057, 3057 }, { 3060, 3060 }, { 7060, 7060 },
            { 8000, 8017 }, { 8019, 8032 }, { 8036, 8036 }, { 8039, 8045 }, { 8050, 8053 }, { 8062, 8062 },
            { 11001, 11001 }, { 42000, 42000 }, { 42002, 42002 }, { 42011, 42012 }, { 42019, 42019 }, { 42053, 42055 },
            { 42069, 42069 }, { 42091, 42091 } };
        QSet<ULONG> all;
        for (const auto &range : ranges) {
            for (ULONG id = range.first; id <= range.last; ++id)
                all.insert(id);
        }
        return all;
    }();
    return ids;
}

}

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
    const bool elsewhere =
        code >> 16 == StateEnabled && m_window->currentSubWindow() && !m_window->currentDocumentWindow();
    if (!elsewhere || availableWithoutDocument().contains(code & 0xFFFF))
        return m_inner->Get(group, code, in, out);
    if (out)
        *static_cast<ZVALUE *>(out) = 0;
    return S_OK;
}

HRESULT KxVynActionTargetProxy::Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    const QByteArray name = QByteArray::number(group ? group->Data1 : 0) + ',' + QByteArray::number(id);
    const KExceptExecScope noted("2", name.constData());
    const zbase::tv_stdptr<IActionTarget> inner(m_inner); // the command may close the window
    return inner->Exec(group, id, option, arguments);
}
