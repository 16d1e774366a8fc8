#pragma once
#include "core/base/ptr.h"
#include "core/layer/command.h"

class KxVynMainWindow;

/// Stands before the core's target of commands: on tabs without a document most commands are off, and what runs is
/// noted for the report after a crash.
class KxVynActionTargetProxy : public IActionTarget {
public:
    KxVynActionTargetProxy(KxVynMainWindow *window, IActionTarget *inner);
    virtual ~KxVynActionTargetProxy() = default;

    IActionTarget *inner() const { return m_inner.get(); }

    /// Other interfaces are the core's.
    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return ++m_references; }
    uint32_t Release() override;

    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT GetTargetType(const GUID *group, ULONG *type) override { return m_inner->GetTargetType(group, type); }
    IKMainWindow *GetMainWindow() override { return m_inner->GetMainWindow(); }

private:
    uint32_t m_references = 1;
    KxVynMainWindow *m_window;
    zbase::tv_stdptr<IActionTarget> m_inner;
};
