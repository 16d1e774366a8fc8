#pragma once
// A command is an object, not a widget: it holds text, icon and state, makes any number of widgets for itself and runs.
#include "core/layer/command.h"

#include <QIcon>
#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QVector>

class KxMainWindow;

/// True unless somebody vetoes; each kind of veto is counted alone.
class KMultiControlBool {
public:
    enum ControlType { Plain = 0, DocumentRights = 2, EditLock = 19, Overall = 31 };

    void set(int type, bool value);
    bool value(int type = Overall) const { return type == Overall ? m_vetoes == 0 : !(m_vetoes & (1u << type)); }

private:
    uint32_t m_vetoes = 0;
};

class KCommand : public QObject {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText)
    Q_PROPERTY(QString detail READ detail WRITE setDetail)
    Q_PROPERTY(QString customTip READ customTip WRITE setCustomTip)
    Q_PROPERTY(QString shortHint READ shortHint WRITE setShortHint)
    Q_PROPERTY(QString entrance READ entrance WRITE setEntrance)
    Q_PROPERTY(bool checked READ checkedHint WRITE setCheckedHint)

public:
    enum Flag : uint32_t {
        RunAtOnce = 0x0080, ///< not through the event queue
        VisibleWithoutAsking = 0x0200,
        HostIsMainWindow = 0x0400,
        DropDeferredRun = 0x2000,
    };
    enum WidgetPurpose {
        PocketWidget, ///< control of a ribbon group, tool bar or status bar
        InlineWidget, ///< gallery inside the ribbon
        ExtendedWidget, ///< drop-down or pane content
    };

    KCommand(QObject *host, QObject *parent);
    ~KCommand() override;

    /// The main window, or any object that stands for one.
    QObject *host() const { return m_host; }
    KxMainWindow *mainWindow() const;
    /// The name under which the factory knows the class; empty for commands made otherwise.
    QString factoryName() const { return m_factoryName; }
    void setFactoryName(const QString &name) { m_factoryName = name; }
    QString commandName() const { return m_name; }
    void setCommandName(const QString &name);

    QString text() const { return m_text; }
    void setText(const QString &text);
    /// The text without its key mark.
    QString getDrawText() const;
    QString detail() const { return m_detail; }
    virtual void setDetail(const QString &detail);
    QString customTip() const { return m_customTip; }
    virtual void setCustomTip(const QString &key);
    virtual void setCustomTip2(const QString &key);
    QString shortHint() const { return m_shortHint; }
    void setShortHint(const QString &hint);

    QIcon icon() const;
    void setIcon(const QIcon &icon);
    /// Loaded when it is first shown, and again after a change of theme.
    QString iconName() const { return m_iconName; }
    void setIconName(const QString &name, bool guessed = false);
    /// The name was taken from the core command: there may be no picture by it.
    bool isIconGuessed() const { return m_iconGuessed; }
    QSize iconSize() const { return m_iconSize; }

    bool isVisible() const { return m_visible; }
    void setVisible(bool visible);
    bool isEnabled() const { return m_enabled.value(); }
    bool isEnabled(int controlType) const { return m_enabled.value(controlType); }
    void setEnabled(bool enabled) { setEnabled(KMultiControlBool::Plain, enabled); }
    void setEnabled(int controlType, bool enabled);
    bool checkedHint() const { return m_checked; }
    void setCheckedHint(bool checked);
    /// It can be on and off, whichever it is now.
    bool isCheckable() const { return m_isCheckable || m_checked; }
    void setCheckable(bool checkable);

    /// Where it was last triggered from, such as "contextMenu"; written by the widget that triggers.
    QString entrance() const { return m_entrance; }
    void setEntrance(const QString &entrance) { m_entrance = entrance; }

    uint32_t flags() const { return m_flags; }
    bool testFlag(uint32_t mask) const { return m_flags & mask; }
    void setFlag(uint32_t mask, bool on = true) { m_flags = on ? m_flags | mask : m_flags & ~mask; }

    /// Brings the state up to date; called only while canUpdate().
    virtual void update() { }
    virtual void instantUpdate();
    /// Only commands of the window that the user works in ask the core.
    virtual bool canUpdate() const;

    /// Runs it, whatever the last refresh said: widgets, menus and shortcuts test isEnabled().
    virtual void trigger();
    virtual bool triggerFilter() { return false; }
    virtual void onTriggered() { }
    virtual void execute(IDataPump *arguments, OLECMDEXECOPT option);
    virtual void beforePopup() { }

    /// A copy for another window; null when the host doesn't fit.
    virtual KCommand *clone(QObject *host, QObject *parent);
    virtual void copyProperties(KCommand *target);

    /// The widget is owned by its parent and mirrors the command as long as both live.
    virtual QWidget *requestWidget(QWidget *parent, int purpose);
    virtual QWidget *createPocketWidget(QWidget *parent);
    virtual QWidget *createInlineWidget(QWidget *parent) { return nullptr; }
    virtual QWidget *createExtendedWidget(QWidget *parent) { return nullptr; }
    void attachWidget(QWidget *widget);
    bool hasVisibleWidget() const;
    /// Commands that any widget shows.
    static const QVector<KCommand *> &withWidgets();

    virtual int count() const { return 0; }
    virtual KCommand *subCommand(int) const { return nullptr; }
    virtual int indexOf(KCommand *) const { return -1; }
    /// The face of a split button runs something.
    virtual bool isTriggerable() const { return true; }
    virtual bool isCustomWidget() const { return false; }
    virtual bool isExtensible() const { return false; }

    virtual void reset() { }
    virtual void raise() { }
    virtual QString GetRedoRepeatInfo() { return QString(); }

    // For add-ons, which know them; the program itself asks none of these.
    virtual void syncCommandInfo() { }
    virtual void syncTrigger() { }
    virtual void syncCore() { }
    virtual void coreTrigger() { }
    virtual bool hasRespond() const { return false; }
    virtual bool hasOnactionOrHyperLink() const { return false; }
    virtual void F4Repeat() { }

    // Answers of add-ons that rebuild the ribbon; there are none.
    virtual bool isDisableByIdMso() const { return false; }
    virtual bool isCancelByIdMsoTriggered() const { return false; }
    virtual bool isIgnoreShellUpdate() const { return false; }
    virtual bool isIgnoreShellEnabled() const { return true; }
    virtual bool isIgnoreShellVisible() const { return true; }
    virtual bool isCustomRibbonEnabled() const { return true; }
    virtual bool isCustomRibbonVisible() const { return true; }

Q_SIGNALS:
    void changed();
    void triggered();

protected:
    /// Emits changed() now, or once at the end of the outermost change block.
    void notifyChanged();

private:
    friend class KCommandChangedBlockHelpObject;

    QPointer<QObject> m_host;
    QString m_factoryName, m_name, m_text, m_detail, m_customTip, m_shortHint, m_iconName, m_entrance;
    mutable QIcon m_icon;
    mutable int m_iconSkin = 0;
    QSize m_iconSize;
    QVector<QPointer<QWidget>> m_widgets;
    KMultiControlBool m_enabled;
    uint32_t m_flags = VisibleWithoutAsking;
    int m_changeBlocks = 0;
    bool m_iconGuessed = false;
    bool m_visible = true;
    bool m_checked = false, m_isCheckable = false;
    bool m_changePending = false;
};

/// Joins the changes of a scope into one signal at its end.
class KCommandChangedBlockHelpObject {
public:
    explicit KCommandChangedBlockHelpObject(KCommand *command);
    ~KCommandChangedBlockHelpObject();
    KCommandChangedBlockHelpObject(const KCommandChangedBlockHelpObject &) = delete;
    KCommandChangedBlockHelpObject &operator=(const KCommandChangedBlockHelpObject &) = delete;

private:
    QPointer<KCommand> m_command;
};

/// Mixin of commands that scripts may change.
class KApiCommand {
public:
    virtual ~KApiCommand() = default;
    virtual void setApiDetail(const QString &) { }
};

/// A push or toggle button.
class KTriggerCommand : public KCommand, public KApiCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KTriggerCommand(QObject *host, QObject *parent);
    void setApiDetail(const QString &detail) override { setDetail(detail); }
    virtual void setMacroAction(const QString &macro);
};

/// Ordered children, with separators, titles and row breaks between them.
class KAbstractListCommand : public KCommand {
    Q_OBJECT
public:
    enum Mark { NoMark, Separator, NewLine, Title, RightAlign };
    struct Entry {
        QPointer<KCommand> command; ///< null for a mark
        Mark mark = NoMark;
        QString text; ///< of a title
    };

    KAbstractListCommand(QObject *host, QObject *parent);

    // Marks are not counted.
    int count() const override;
    KCommand *subCommand(int index) const override;
    int indexOf(KCommand *command) const override;
    bool isExtensible() const override { return true; }
    void copyProperties(KCommand *target) override;
    void beforePopup() override;

    void addSubCommand(KCommand *command);
    void insertSubCommand(int index, KCommand *command);
    void removeSubCommand(int index, bool deleteIt = false);
    void clearSubCommands(bool deleteThem = false);

    void addMark(Mark mark, const QString &text = QString());
    void addSeparator() { addMark(Separator); }
    const QVector<Entry> &entries() const { return m_entries; }
    /// Puts a command where a mark stood: for entries that are known only after their list.
    void fillEntry(int entry, KCommand *command);

private:
    int entryOf(int index) const;
    QVector<Entry> m_entries;
};

/// A drop-down menu; with a reference command or a face of its own, a split button.
class KListCommand : public KAbstractListCommand {
    Q_OBJECT
    Q_PROPERTY(QString referenceCommand READ referenceCommandName WRITE setReferenceCommandName)
public:
    Q_INVOKABLE KListCommand(QObject *host, QObject *parent);

    QWidget *createPocketWidget(QWidget *parent) override;
    QWidget *createExtendedWidget(QWidget *parent) override;
    bool isTriggerable() const override;
    void onTriggered() override;
    void copyProperties(KCommand *target) override;

    /// The command that the face runs; by name so that it may come later in the file.
    KCommand *referenceCommand() const;
    void setReferenceCommand(KCommand *command);
    QString referenceCommandName() const { return m_referenceName; }
    void setReferenceCommandName(const QString &name) { m_referenceName = name; }

    bool isArrowHidden() const { return m_arrowHidden; }
    void setTriggerEnabled(bool on);

private:
    QPointer<KCommand> m_reference;
    QString m_referenceName;
    bool m_arrowHidden = false;
    bool m_triggerEnabled = false;
};

class KMenuCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KMenuCommand(QObject *host, QObject *parent)
        : KListCommand(host, parent)
    {
    }
};

/// A box with a list of texts and a line to type in. Widgets follow the signals; they answer with comboBoxTriggered.
class KComboBoxCommand : public KCommand, public KApiCommand {
    Q_OBJECT
    Q_PROPERTY(QString items READ items WRITE setItems)
    Q_PROPERTY(bool editable READ isEditable WRITE setEditable)
    Q_PROPERTY(int lineEditWidth READ lineEditWidth WRITE setLineEditWidth)
    Q_PROPERTY(bool labelled MEMBER m_labelled)
    Q_PROPERTY(int maxVisibleItems READ maxVisibleItems WRITE setMaxVisibleItems)
public:
    Q_INVOKABLE KComboBoxCommand(QObject *host, QObject *parent);

    /// The entries, joined by ";".
    QString items() const { return m_items.join(QLatin1Char(';')); }
    void setItems(const QString &items);
    const QStringList &itemList() const { return m_items; }
    int selectedIndex() const { return m_index; }
    QString selectedText() const { return m_selected; }
    void setSelectedText(const QString &text);
    void setSelectedIndex(int index);
    bool isEditable() const { return m_editable; }
    void setEditable(bool on) { m_editable = on; }
    int lineEditWidth() const { return m_width; }
    void setLineEditWidth(int width) { m_width = width; }
    int maxVisibleItems() const { return m_maxVisible; }
    void setMaxVisibleItems(int count) { m_maxVisible = count; }

    /// False while the user types or chooses, so that a refresh doesn't take the text away.
    bool isNeedUpdate() const;
    void isNeedUpdate(bool &need) const { need = isNeedUpdate(); }
    void setSelected(bool) { }

    QWidget *createPocketWidget(QWidget *parent) override;
    virtual void initComboBox(QWidget *) { }
    /// The user chose an entry or finished typing.
    virtual void comboBoxTriggered(const QString &text);

Q_SIGNALS:
    void notifyClear();
    void notifyAddItems(const QStringList &items);
    void notifySelectedChange(int index);
    void notifyEditLineChange(const QString &text);
    /// Widgets that are being edited set it to true.
    void askEditing(bool *editing) const;

private:
    QStringList m_items;
    QString m_selected;
    int m_index = -1;
    int m_width = 0;
    int m_maxVisible = 16;
    bool m_editable = false;
    bool m_labelled = false; ///< its text stands in front
};

/// Three states, as Qt numbers them.
class KCheckBoxCommand : public KCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KCheckBoxCommand(QObject *host, QObject *parent);
    int checkState() const { return m_state; }
    virtual void setCheckState(int state);
    QWidget *createPocketWidget(QWidget *parent) override;

private:
    int m_state = 0;
};

/// Exclusive within its list.
class KRadioButtonCommand : public KTriggerCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KRadioButtonCommand(QObject *host, QObject *parent);
    void onTriggered() override;
};

class KLiteLineEditorCommand : public KCommand {
    Q_OBJECT
    Q_PROPERTY(bool doTriggerWhenTextChanged READ doTriggerWhenTextChanged WRITE setDoTriggerWhenTextChanged)
    Q_PROPERTY(QString value READ value WRITE setValue)
public:
    Q_INVOKABLE KLiteLineEditorCommand(QObject *host, QObject *parent);
    bool doTriggerWhenTextChanged() const { return m_atOnce; }
    void setDoTriggerWhenTextChanged(bool on) { m_atOnce = on; }
    QString value() const { return m_value; }
    void setValue(const QString &value);
    QWidget *createPocketWidget(QWidget *parent) override;

private:
    QString m_value;
    bool m_atOnce = false;
};

/// Something that is only shown: a line between entries.
class KSeparatorCommand : public KCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KSeparatorCommand(QObject *host, QObject *parent);
    QWidget *createPocketWidget(QWidget *parent) override;
};

/// A text on the status bar.
class KStatusItemCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int minimumWidth READ minimumWidth WRITE setMinimumWidth)
public:
    Q_INVOKABLE KStatusItemCommand(QObject *host, QObject *parent);
    int minimumWidth() const { return m_width; }
    void setMinimumWidth(int width);
    QWidget *createPocketWidget(QWidget *parent) override;

private:
    int m_width = 0;
};
