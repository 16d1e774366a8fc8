#pragma once
// The road of every command, whoever wants it: past the gates that its rules say, then to the pane in which people work,
// to the handler that named it, and to the button of this name. The first that takes it ends the way.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/layer/command.h"

#include <QVariant>

#include <functional>

class KVDocumentWindow;
class KVMainWindow;
struct NamedText;

/// A command on its way: what is wanted, and where. Lives on the stack of whoever asks.
struct CommandCall {
    CommandCall(uint32_t id, KVMainWindow *mainWindow, KVDocumentWindow *window, IDataPump *arguments = nullptr);
    CommandCall(const CommandCall &);
    ~CommandCall();
    /// In the active window.
    static CommandCall here(uint32_t id, IDataPump *arguments = nullptr);

    uint32_t id;
    OLECMDEXECOPT option = OLECMDEXECOPT_DODEFAULT;
    IDataPump *arguments; ///< null when nothing came along
    KVMainWindow *mainWindow; ///< null when no widget shows the window
    zbase::tv_stdptr<KVDocumentWindow> window; ///< null without a document
    bool preview; ///< will be taken back: no messages, dialogs, settings, recent lists or selecting

    /// What came along: StateValue, StateIndex, StateChecked.
    int number(uint32_t kind, int standard) const;
    QString text() const;
    /// One undo step of the window's document, or part of the open one, called like the command. A failure or S_FALSE leaves
    /// neither a change nor a step.
    HRESULT change(const std::function<HRESULT()> &edit) const;
    HRESULT change(const NamedText &name, const std::function<HRESULT()> &edit) const;

    /// The innermost one; null while no command runs or is asked, and in a deeper event loop than the one it began in.
    static const CommandCall *current();
};

/// A number, a switch or a text that goes along with a command; or several values, each under the name that the command knows.
class CommandValue : public zbase::KFakeUnknown<IDataPump> {
public:
    explicit CommandValue(const QVariant &value)
        : m_value(value)
    {
    }
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT GetData(const WCHAR *name, VARIANT *out) override;
    const QVariant &value() const { return m_value; }

private:
    const QVariant m_value;
};

/// E_ACCESSDENIED when a gate refuses, NotHandled when nobody knows the command there.
HRESULT runCommand(const CommandCall &call);
/// One state of the command (StateKind), as ICommandDispatcherEx::Get answers it.
HRESULT askCommand(const CommandCall &call, uint32_t kind, void *in, void *out);

/// What a button would show.
struct CommandState {
    bool known = false, enabled = false, checked = false;
    int value = NoValue;
    QString caption, text;
};
CommandState stateOf(const CommandCall &call);

/// Hears outermost commands only. For the recorders of macros and of input.
struct CommandListener {
    virtual void commandBegins(const CommandCall &call) = 0;
    virtual void commandEnded(const CommandCall &call, HRESULT result) = 0;

protected:
    ~CommandListener() = default;
};
void listenToCommands(CommandListener *listener, bool on);
