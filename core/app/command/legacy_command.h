#pragma once
// Commands that stand for a numbered core command: found by name, asked for their state, run by the window's target.
#include "core/app/command/list_commands.h"
#include "core/base/com_object.h"

struct CommandInfo; // core/layer/command_ids.h
struct IROStrings;

/// What binds a command to its core command, the same for every kind of command.
class KLegacyBinding : public zbase::KFakeUnknown<IDataPump> {
public:
    /// Called near the end of every refresh that asked the target.
    virtual void zavUpdate(IActionTarget *target) { }
    /// Goes along with most questions.
    virtual void *queryParam() { return nullptr; }

    const CommandInfo *item() const { return m_item; }
    QString zavCmd() const;
    void setZavCmd(const QString &name);
    IActionTarget *commandTarget() const;

    /// One state of the core command; the value stays as it is when nobody answers.
    bool askState(IActionTarget *target, uint32_t kind, void *in, ZVALUE *value) const;
    int32_t askNumber(IActionTarget *target, uint32_t kind, int32_t standard = 0) const;
    QString askText(IActionTarget *target, uint32_t kind) const;

    // The command as source of arguments for the core handler that it runs.
    HRESULT GetData(const WCHAR *name, VARIANT *value) override;
    HRESULT QueryEnabled(bool *enabled) override;
    IKMainWindow *GetMainWindow() override;

protected:
    explicit KLegacyBinding(KCommand *command);
    void refresh();
    void click();
    /// True when the event was the deferred run.
    bool handleEvent(QEvent *event);
    void run(OLECMDEXECOPT option, IDataPump *arguments);
    bool mayUpdate() const;

private:
    KCommand *m_command;
    const CommandInfo *m_item = nullptr;
};

/// How a command answers as IDataPump when it goes along with a number: whoever asks for a text must not take it for one.
HRESULT answerNumber(ULONG code, ZVALUE number, void *out);

template <class T>
class KxLegacyCommandBase : public T, public KLegacyBinding {
public:
    template <class... Arguments>
    explicit KxLegacyCommandBase(QObject *host, QObject *parent, Arguments &&...arguments)
        : T(host, parent, std::forward<Arguments>(arguments)...)
        , KLegacyBinding(this)
    {
    }

    bool event(QEvent *event) override { return handleEvent(event) || T::event(event); }
    void update() override { refresh(); }
    void execute(IDataPump *arguments, OLECMDEXECOPT option) override { run(option, arguments); }
    void onTriggered() override { click(); }
    bool canUpdate() const override { return mayUpdate(); }
    QString GetRedoRepeatInfo() override { return T::GetRedoRepeatInfo(); }
};
using KxLegacyCommandBase_KCommand = KxLegacyCommandBase<KCommand>;
using KxLegacyCommandBase_KTriggerCommand = KxLegacyCommandBase<KTriggerCommand>;
using KxLegacyCommandBase_KListCommand = KxLegacyCommandBase<KListCommand>;
using KxLegacyCommandBase_KComboBoxCommand = KxLegacyCommandBase<KComboBoxCommand>;
using KxLegacyCommandBase_KMRUCommand = KxLegacyCommandBase<KMRUCommand>;
using KxLegacyCommandBase_KMultiModeCommand = KxLegacyCommandBase<KMultiModeCommand>;
using KxLegacyCommandBase_KStatusItemCommand = KxLegacyCommandBase<KStatusItemCommand>;
using KxLegacyCommandBase_KCheckBoxCommand = KxLegacyCommandBase<KCheckBoxCommand>;
using KxLegacyCommandBase_KLiteLineEditorCommand = KxLegacyCommandBase<KLiteLineEditorCommand>;

class KxLegacyTriggerCommand : public KxLegacyCommandBase_KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxLegacyTriggerCommand(QObject *host, QObject *parent);
    KxLegacyTriggerCommand(QObject *host, QObject *parent, const QString &zavCmd);
};

/// Tells the core handler which of several equal buttons was pressed. Checked while the core command has that value.
class KxIndexedLegacyTriggerCommand : public KxLegacyTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int index READ triggeringIndex WRITE setTriggeringIndex)
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    int triggeringIndex() const { return m_index; }
    void setTriggeringIndex(int index) { m_index = index; }
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
    void copyProperties(KCommand *target) override;

private:
    int m_index = -1;
};

class KxFileMenuLegacyTriggerCommand : public KxLegacyTriggerCommand {
    Q_OBJECT
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
};

/// A refresh of the tool bars that fit the view; the window asks for it.
class KxToolbarGroupCommand : public KxLegacyTriggerCommand {
    Q_OBJECT
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
};

class KxListCommand : public KxLegacyCommandBase_KListCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxListCommand(QObject *host, QObject *parent);
    void onTriggered() override;
    bool isTriggerable() const override;
    void update() override;
};

class KxComboBoxCommand : public KxLegacyCommandBase_KComboBoxCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxComboBoxCommand(QObject *host, QObject *parent);
    /// Text and index of the user's choice for the handler that runs.
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
    /// Fills the list with the choices that the core offers.
    virtual void updateItems(IActionTarget *target);
};

class KxLableComboBoxCommand : public KxComboBoxCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxLableComboBoxCommand(QObject *host, QObject *parent, const QString &label = QString());
    QString label() const { return m_label; }

private:
    QString m_label;
};

class KxIconComboBoxCommand : public KxComboBoxCommand {
    Q_OBJECT
public:
    using KxComboBoxCommand::KxComboBoxCommand;
};

class KxFontSizeComboboxCommandBase : public KxComboBoxCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxFontSizeComboboxCommandBase(QObject *host, QObject *parent);
};

class KxCheckBoxCommand : public KxLegacyCommandBase_KCheckBoxCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxCheckBoxCommand(QObject *host, QObject *parent);
};

class KxMRUCommand : public KxLegacyCommandBase_KMRUCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxMRUCommand(QObject *host, QObject *parent);
    /// The position that the user chose.
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
};

class KxMultiModeCommand : public KxLegacyCommandBase_KMultiModeCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxMultiModeCommand(QObject *host, QObject *parent);
};

class KxLiteLineEditorCommand : public KxLegacyCommandBase_KLiteLineEditorCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
public:
    Q_INVOKABLE KxLiteLineEditorCommand(QObject *host, QObject *parent);
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
};

/// The strings that a core command offers as its choices.
QStringList toQStringList(IROStrings *strings);
