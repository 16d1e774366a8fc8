#pragma once
#include "core/base/ptr.h"
#include "vyn/application/windows/command_route.h"

/// Files to open in the window: a const QStringList. An empty name, or no list at all, makes a new document.
constexpr ULONG OpenFilesEvent = 801;

/// Where all commands of a main window arrive. It sends each on the road (command_route.h) from the window in front.
class KVMainWindowEvent : public IActionTarget, public IGeneralEvent {
    Z_MAP_BEGIN(KVMainWindowEvent)
    Z_ITEM(IActionTarget)
    Z_ITEM(IDataPump)
    Z_ITEM(IGeneralEvent)
    Z_MAP_END
public:
    virtual ~KVMainWindowEvent() = default;

    void init(KVMainWindow *window) { m_window = window; }
    void forgetWindow() { m_window = nullptr; }

    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT GetTargetType(const GUID *group, ULONG *type) override;
    IKMainWindow *GetMainWindow() override;

    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;

private:
    CommandCall call(ULONG id, IDataPump *arguments = nullptr) const;
    HRESULT openFiles(const QStringList &paths);

    KVMainWindow *m_window = nullptr;
};
