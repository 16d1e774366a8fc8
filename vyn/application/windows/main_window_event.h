#pragma once
#include "core/base/ptr.h"
#include "core/layer/command.h"

#include <functional>
#include <memory>
#include <set>
#include <vector>

class KVDocumentWindow;
class KVMainWindow;
class KVPane;
struct IKApplication;

/// Decides before anybody else whether a command may run. Looks at the document anew before each question.
class CommandRoutingFilter : public KCommandFilterBase {
public:
    virtual void update(IKApplication *application) = 0;
};

/// Lets listed commands pass and answers for all others: their state, and that they have run.
class KCommandFilter : public KCommandFilterBase {
public:
    explicit KCommandFilter(uint32_t stateKind = 0, ZVALUE answer = 0)
        : m_kind(stateKind)
        , m_answer(answer)
    {
    }
    void allow(ULONG id) { m_allowed.insert(id); }
    void setEnabled(bool enabled) { m_enabled = enabled; }

    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;

private:
    std::set<ULONG> m_allowed;
    uint32_t m_kind;
    ZVALUE m_answer;
    bool m_enabled = false;
};

/// Files to open in the window: a const QStringList. An empty name makes a new document.
constexpr ULONG OpenFilesEvent = 801;

/// Where all commands of a main window arrive. It offers each to filters, the active pane, the commands of the page
/// that the window shows, those of the document window and its own; the first that takes it ends the way.
class KVMainWindowEvent : public IActionTarget, public IGeneralEvent {
    Z_MAP_BEGIN(KVMainWindowEvent)
    Z_ITEM(IActionTarget)
    Z_ITEM(IDataPump)
    Z_ITEM(IGeneralEvent)
    Z_MAP_END
public:
    virtual ~KVMainWindowEvent() = default;

    void init(KVMainWindow *window);
    void forgetWindow() { m_window = nullptr; }
    void addFilter(std::unique_ptr<CommandRoutingFilter> filter) { m_filters.push_back(std::move(filter)); }

    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT GetTargetType(const GUID *group, ULONG *type) override;
    IKMainWindow *GetMainWindow() override;

    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;

private:
    /// What a command meets: a minimised window takes none.
    struct Context {
        KVDocumentWindow *window = nullptr;
        KVPane *pane = nullptr; ///< the one that takes commands
        int viewType = 0;
        bool usesWindow = false;
    };
    Context context() const;
    std::vector<ICommandDispatcherEx *> dispatchers(const Context &context) const;
    HRESULT openFiles(const QStringList &paths);
    HRESULT runInStage(ULONG id, const std::function<HRESULT()> &run);

    KVMainWindow *m_window = nullptr;
    zbase::tv_stdptr<ICommandDispatcherEx> m_dispatcher;
    std::vector<std::unique_ptr<CommandRoutingFilter>> m_filters;
};
