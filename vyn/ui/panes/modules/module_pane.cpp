/*
 * Gives a module a task pane of the main window by number. A request finds or makes the command
 * for that number, takes the pane from the container, sets its caption and, the first time,
 * attaches an object that hands out the command's bare widget. Whoever asks first, the request or
 * the pane's own creation, makes that widget.
 */
#include "vyn/ui/panes/modules/module_pane.h"

#include "core/app/command/commands.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/app/window/shell_faces.h"

namespace {

constexpr int FirstModulePane = 0x90000;

class ModulePaneCommand : public KxTaskPaneCommand {
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    // Until createExtendedWidget() gives it a parent the widget belongs to this command;
    // afterwards Qt deletes it with the parent.
    ~ModulePaneCommand() override
    {
        if (!m_ground.isNull() && !m_ground->parent())
            delete m_ground;
    }
    QWidget *ground()
    {
        // The pointer turns null when the parent deletes the widget, so a later call makes a new
        // one.
        if (!m_ground)
            m_ground = new QWidget;
        return m_ground;
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        ground()->setParent(parent);
        return m_ground;
    }
    bool hasOwnDock() const override { return true; }
    void update() override
    {
        const KxMainWindow *window = mainWindow();
        setCheckedHint(window && window->taskpaneContainer() && window->taskpaneContainer()->isActivated(this));
    }

private:
    QPointer<QWidget> m_ground;
};

struct Ground : zbase::KUnknown<IShellBaseCtrl> {
    explicit Ground(QWidget *widget)
        : shown(widget)
    {
    }
    // winId() makes a native window if the widget has none yet. Once the widget is gone the result
    // is 0.
    HWND _Handle() override { return shown ? HWND(shown->winId()) : 0; }
    QWidget *widget() override { return shown; }
    QPointer<QWidget> shown;
};

}

IKTaskPane *requireModulePane(KxMainWindow *window, int number, const QString &title)
{
    KxTaskPaneContainer *container = window ? window->taskpaneContainer() : nullptr;
    if (!container || !window->commands())
        return nullptr;
    // Just the lower 16 bits count: 0x12345 gives type 0x92345 and the name "ModulePane9029", the
    // same as 0x2345.
    const int type = FirstModulePane + (number & 0xFFFF);
    const QString name = QStringLiteral("ModulePane%1").arg(type - FirstModulePane);
    auto *command = static_cast<ModulePaneCommand *>(window->commands()->findCommand(name));
    if (!command) {
        command = new ModulePaneCommand(window, nullptr);
        command->setTaskpaneType(type);
        window->commands()->addCommand(command, name);
        // People bring it back as they do others.
        if (KAbstractListCommand *all = container->getCommandsPackage())
            all->addSubCommand(command);
    }
    // A single & would mark a shortcut key, so "R&D" becomes "R&&D". The caption below takes the
    // title as it is.
    command->setText(QString(title).replace(QLatin1Char('&'), QLatin1String("&&")));
    const KxTaskPaneApiAdapter *item = container->getItem(type);
    IKTaskPane *pane = item ? item->taskPane() : nullptr;
    if (!pane)
        return nullptr;
    pane->SetCaption(wstr(title));
    // Later requests keep the object that is already attached.
    if (!pane->GetEnvParam())
        pane->SetEnvParam(zbase::adoptPtr(new Ground(command->ground())).get());
    return pane;
}
