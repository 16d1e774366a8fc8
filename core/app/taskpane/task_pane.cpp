/*
 * Shows task panes beside the document and keeps their visibility in step with the core. A command
 * asks the container for its pane; the container finds or makes the adapter and tells the core,
 * whose notifications come back through the adapter or activeItemNotify and end in show or
 * hideItem. Widgets are made at the first showing. Panes without a dock of their own take turns in
 * one stack, where m_active names the current one, while the others get separate docks. Adapters
 * must outlive neither the container nor their use of the core pane, which destroyNotify clears.
 */
#include "core/app/taskpane/task_pane.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/commands.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/menu.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/layer/application.h"
#include "core/layer/format_guard.h"

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QMainWindow>
#include <QPainter>
#include <QStackedWidget>

namespace {

// Title of a KTaskPaneDock: its name and a close button. The parent must be such a dock, since the
// mouse handler casts parentWidget() to it without asking.
class TitleBar : public QWidget {
public:
    explicit TitleBar(KTaskPaneDock *dock)
        : QWidget(dock)
        , m_label(new QLabel(dock->windowTitle(), this))
    {
        auto *layout = new QHBoxLayout(this);
        layout->setContentsMargins(px(12), px(6), px(6), px(4));
        QFont font = m_label->font();
        font.setPixelSize(px(14));
        font.setWeight(QFont::DemiBold);
        m_label->setFont(font);
        // The arrow is added only when a title changes, so setOpensMenu has to be called before
        // the first title is set; the container does so in its constructor.
        connect(dock, &QWidget::windowTitleChanged, this, [this](const QString &title) { m_label->setText(m_opensMenu ? title + QStringLiteral("  \u25be") : title); });
        auto *close = new KToolButton(this);
        close->setIcon(KApplication::loadIcon(QStringLiteral("ClosePane")));
        close->setToolTip(QDockWidget::tr("Close"));
        // Goes through close and not hide, because only a close event makes the dock emit closed,
        // which tells the core.
        connect(close, &QAbstractButton::clicked, dock, &QWidget::close);
        layout->addWidget(m_label, 1);
        layout->addWidget(close);
    }
    /// A click on the name lists all panes.
    void setOpensMenu() { m_opensMenu = true; }

private:
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        // The base class ignores the event, so it travels on to the dock, which needs the release
        // to end a drag.
        QWidget::mouseReleaseEvent(event);
        // A drag moves the dock and ends here as well.
        if (event->button() == Qt::LeftButton && m_label->geometry().contains(event->pos()) && !static_cast<QDockWidget *>(parentWidget())->isFloating())
            Q_EMIT static_cast<KTaskPaneDock *>(parentWidget())->titleClicked(KPopupWidget::getWidgetGlobalRect(m_label));
    }
    QLabel *m_label;
    bool m_opensMenu = false;
};

class Stack : public QStackedWidget {
public:
    /// Of the pane in front: a wide one doesn't take the room of the document for all others.
    QSize minimumSizeHint() const override
    {
        // The least width of any pane. With px leaving numbers as they are, a pane that needs 200
        // gets 260 and one that needs 340 gets 340.
        const QSize usual(px(260), 0);
        return currentWidget() ? currentWidget()->minimumSizeHint().expandedTo(currentWidget()->minimumSize()).expandedTo(usual) : usual;
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter(this).fillRect(rect(), KAppSkin::instance()->colors().surface);
    }
};

// Fills a COM out-parameter. The caller gets a reference of its own and must release it; a null
// object is a success with a null result.
HRESULT handOut(IUnknown *object, IUnknown **out)
{
    if (!out)
        return E_POINTER;
    *out = object;
    if (object)
        object->AddRef();
    return S_OK;
}

}

KxTaskPaneCommand::KxTaskPaneCommand(QObject *host, QObject *parent)
    : KTriggerCommand(host, parent)
{
}

// Closes the pane only when it can really be seen. One that lies behind another tab counts as not
// activated, so the same click brings it to the front.
void KxTaskPaneCommand::trigger()
{
    const KxMainWindow *window = mainWindow();
    KxTaskPaneContainer *container = window ? window->taskpaneContainer() : nullptr;
    if (!container)
        return;
    if (container->isActivated(this))
        container->deactivateItem(m_type);
    else
        container->activateItem(this);
    Q_EMIT triggered();
}

void KxTaskPaneCommand::update()
{
    const KxMainWindow *window = mainWindow();
    const KxTaskPaneContainer *container = window ? window->taskpaneContainer() : nullptr;
    // A command of the plain base class has no widget to offer, so it is hidden and disabled.
    const bool hasPane = factoryName() != QLatin1String("KxTaskPaneCommand"); // what it shows comes with the subclass
    setVisible(hasPane);
    // What needs a document changes it.
    const bool hasDocument = container && window->currentSubWindow() && !isActiveDocumentReadOnly(KxApplication::coreApplication());
    // A container implies a window, which is why hasDocument may use the window after testing the
    // container alone.
    setEnabled(hasPane && container && (!m_needsDocument || hasDocument));
    setCheckedHint(container && container->isActivated(this));
}

KxTaskPaneApiAdapter *KxTaskPaneCommand::requestApiAdapter(KxTaskPaneContainer *container, IKTaskPane *pane)
{
    return new KxTaskPaneApiAdapter(this, container, pane);
}

// The container becomes the QObject parent and so owns the adapter. The pane may be null; the
// methods below check for it.
KxTaskPaneApiAdapter::KxTaskPaneApiAdapter(KxTaskPaneCommand *command, KxTaskPaneContainer *container, IKTaskPane *pane)
    : QObject(container)
    , KxTaskPaneCoreNotify(pane, this)
    , m_command(command)
    , m_container(container)
    , m_pane(pane)
{
}

KxTaskPaneApiAdapter::~KxTaskPaneApiAdapter() = default;

int KxTaskPaneApiAdapter::typeId() const
{
    // The command's type stands in when there is no core pane, so the container still finds the
    // adapter after the pane was destroyed.
    return m_pane ? m_pane->GetType() : m_command ? m_command->taskpaneType() : 0;
}

HRESULT KxTaskPaneApiAdapter::Activate()
{
    // Reached from activeItemNotify, from visibleNotify for panes with their own dock, and from
    // activateItem when the core kept silent. Repeating it is harmless, as show makes the widget
    // only once.
    m_container->show(this);
    return S_OK;
}

HRESULT KxTaskPaneApiAdapter::Deactivate()
{
    return S_OK;
}

HRESULT KxTaskPaneApiAdapter::Update()
{
    return S_OK;
}

HRESULT KxTaskPaneApiAdapter::IsExposed(BOOL *exposed)
{
    // The comma expression writes the answer first and then yields S_OK. A widget not made yet
    // counts as not exposed.
    return exposed ? (*exposed = m_widget && m_widget->isVisible(), S_OK) : E_POINTER;
}

HRESULT KxTaskPaneApiAdapter::Get_Caption(BSTR *caption)
{
    return m_pane ? m_pane->GetCaption(caption) : E_FAIL;
}

HRESULT KxTaskPaneApiAdapter::Set_Caption(const WCHAR *caption)
{
    return m_pane ? m_pane->SetCaption(caption) : E_FAIL;
}

HRESULT KxTaskPaneApiAdapter::Get_ObjParam(IUnknown **param)
{
    return handOut(m_pane ? m_pane->GetObjParam() : nullptr, param);
}

HRESULT KxTaskPaneApiAdapter::Set_ObjParam(IUnknown *param)
{
    // An unchanged object isn't set again, so the pane hears only of real changes.
    if (m_pane && m_pane->GetObjParam() != param)
        m_pane->SetObjParam(param);
    return S_OK;
}

HRESULT KxTaskPaneApiAdapter::Get_EnvParam(IUnknown **param)
{
    return handOut(m_pane ? m_pane->GetEnvParam() : nullptr, param);
}

HRESULT KxTaskPaneApiAdapter::Set_EnvParam(IUnknown *param)
{
    if (m_pane && m_pane->GetEnvParam() != param)
        m_pane->SetEnvParam(param);
    return S_OK;
}

HRESULT KxTaskPaneApiAdapter::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    // Both ids lead to the same IShellBaseCtrl pointer. No reference is counted: AddRef and
    // Release of the adapter return constants, and its life is ruled by the container.
    const bool known = id == iidOf<IUnknown>() || id == iidOf<IShellBaseCtrl>();
    *out = known ? static_cast<IShellBaseCtrl *>(this) : nullptr;
    return known ? S_OK : E_NOINTERFACE;
}

bool KxTaskPaneApiAdapter::visibleNotify(zavNotify *)
{
    // Hiding applies to both kinds of pane. Showing is done here only for those with their own
    // dock, since a shared one becomes visible by being activated.
    if (m_pane && !m_pane->GetVisible())
        m_container->hideItem(this);
    else if (m_pane && m_command && m_command->hasOwnDock())
        Activate(); // others come by taking their turn
    return true;
}

bool KxTaskPaneApiAdapter::taskPaneCoreNotify(IKTaskPane *, zavNotify *notify)
{
    if (notify->code == NotifyTaskPaneUpdate)
        Update();
    return true;
}

bool KxTaskPaneApiAdapter::destroyNotify(zavNotify *)
{
    // The core pane is going away, so the pointer is dropped at once. From here on captions fail
    // with E_FAIL and parameters read as null.
    m_pane = nullptr;
    return true;
}

KTaskPaneDock::KTaskPaneDock(KxMainWindow *window, const QString &name)
    : QDockWidget(window->dockArea())
{
    // QMainWindow tells docks apart by object name when it saves its layout, so names must differ:
    // "taskPanes" for the shared dock, "taskPane" and the type for the others.
    setObjectName(name);
    setFeatures(DockWidgetMovable | DockWidgetClosable | DockWidgetFloatable);
    setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
    setTitleBarWidget(new TitleBar(this));
    window->addDockWidget(Qt::RightDockWidgetArea, this);
    // Starts hidden; show places the dock and makes it visible once it has content.
    hide();
}

void KTaskPaneDock::closeEvent(QCloseEvent *event)
{
    // Plain hide() doesn't come through here, so hideAll and hideDock never report a closing by
    // the user.
    Q_EMIT closed();
    event->accept();
}

KxTaskPaneContainer::KxTaskPaneContainer(KxMainWindow *window, IKTaskPanes *panes)
    : KTaskPaneDock(window, QStringLiteral("taskPanes"))
    , KCollectionCoreNotify(nullptr, this)
    , m_window(window)
    , m_panes(panes)
    , m_stack(new Stack)
{
    if (!m_panes)
        _zav_CreateTaskPanes(KxApplication::coreApplication(), nullptr, window->coreMainWindow(), m_panes.put());
    // Can't be done in the initialiser list, because the collection may have been made only just
    // above.
    addCoreObject(m_panes.get());
    static_cast<TitleBar *>(titleBarWidget())->setOpensMenu();
    setWidget(m_stack);
    window->setTaskPaneContainer(this);
    // Closing the shared dock makes the pane in front invisible in the core as well; otherwise the
    // core would still take it for shown.
    connect(this, &KTaskPaneDock::closed, this, [this] {
        if (m_active && m_active->taskPane())
            m_active->taskPane()->SetVisible(false);
    });
    connect(this, &KTaskPaneDock::titleClicked, this, [this](const QRect &place) {
        KAbstractListCommand *all = getCommandsPackage();
        all->beforePopup();
        showMenu(new KMenuWidget(all, this), place.bottomLeft(), place);
    });
}

KxTaskPaneContainer::~KxTaskPaneContainer()
{
    // A collection with a parent belongs to someone else and stays. The adapters then go as
    // children of this object.
    if (m_panes->GetParent())
        return;
    // Panes of its own and their collection hold each other, and nobody else lets them go.
    removeCoreObject(m_panes.get());
    // The order matters: notifications end first, then the widgets go, then the adapters that
    // serve them, and the core's panes last. The list is emptied before its adapters are deleted,
    // so nobody can find a half-deleted one in it.
    delete m_stack;
    qDeleteAll(std::exchange(m_items, {}));
    m_panes->Destroy();
}

// The first command with the type wins. Without any commands the loop runs over an empty vector.
KxTaskPaneCommand *KxTaskPaneContainer::commandOf(int type) const
{
    const KCommands *commands = m_window->commands();
    for (KCommand *command : commands ? commands->all() : QVector<KCommand *>()) {
        auto *pane = qobject_cast<KxTaskPaneCommand *>(command);
        if (pane && pane->taskpaneType() == type)
            return pane;
    }
    return nullptr;
}

KxTaskPaneApiAdapter *KxTaskPaneContainer::getItem(int type)
{
    // At most one adapter is kept per type. A null result isn't remembered, so a later call asks
    // again, for instance once a command for the type exists.
    for (KxTaskPaneApiAdapter *item : m_items) {
        if (item->typeId() == type)
            return item;
    }
    KxTaskPaneCommand *command = commandOf(type);
    KxTaskPaneApiAdapter *item = command ? command->requestApiAdapter(this, m_panes->GetPane(type)) : nullptr;
    if (item)
        m_items.append(item);
    return item;
}

QVector<QWidget *> KxTaskPaneContainer::panes()
{
    QVector<QWidget *> panes;
    // The shared stack comes first, then the content of the separate docks in the order their
    // adapters were made.
    for (const KTaskPaneDock *dock : docks())
        panes.append(dock->widget());
    return panes;
}

bool KxTaskPaneContainer::isActivated(int type) const
{
    for (const KxTaskPaneApiAdapter *item : m_items) {
        // In the shared dock being in front isn't enough: the item must also be the active one, as
        // the others wait in the stack. An unknown type gives false and makes no adapter.
        if (item->typeId() == type)
            return item->m_dock ? isInFront(item->m_dock) : isInFront(this) && m_active == item;
    }
    return false;
}

bool KxTaskPaneContainer::isActivated(const KxTaskPaneCommand *command) const
{
    return isActivated(command->taskpaneType());
}

void KxTaskPaneContainer::activateItem(int type)
{
    // Sent before the adapter is looked up, so a listener hears of the wish even if no command has
    // this type.
    Q_EMIT wanted(type);
    KxTaskPaneApiAdapter *item = getItem(type);
    if (!item)
        return;
    // The active pane of the core is the one that hears what is selected; one in a dock of its own looks itself.
    if (item->taskPane() && item->command() && item->command()->hasOwnDock())
        item->taskPane()->SetVisible(true);
    else if (item->taskPane())
        item->taskPane()->Activate();
    // The core stays silent when the pane was active before it was hidden.
    if (!isActivated(type))
        item->Activate();
    if (isWorkingByKeys() && item->m_widget) {
        KxApplication::ForceIdle(); // it shows what is selected now
        giveKeys(item->m_widget);
    }
}

void KxTaskPaneContainer::activateItem(KCommand *command)
{
    // Commands of other kinds are ignored.
    if (const auto *pane = qobject_cast<KxTaskPaneCommand *>(command))
        activateItem(pane->taskpaneType());
}

void KxTaskPaneContainer::deactivateItem(int type)
{
    for (KxTaskPaneApiAdapter *item : m_items) {
        // Only the core is told here. The dock is hidden when visibleNotify finds the pane
        // invisible and calls hideItem.
        if (item->typeId() == type && item->taskPane())
            item->taskPane()->SetVisible(false);
    }
}

KAbstractListCommand *KxTaskPaneContainer::getCommandsPackage() const
{
    return m_window->commands() ? m_window->commands()->section(QStringLiteral("taskPanes")) : nullptr;
}

void KxTaskPaneContainer::show(KxTaskPaneApiAdapter *item)
{
    if (!item->command())
        return;
    // Also true when the widget was destroyed meanwhile, because m_widget is a QPointer that turns
    // null.
    const bool fresh = !item->m_widget;
    if (fresh && item->command()->hasOwnDock()) {
        auto *dock = new KTaskPaneDock(m_window, QStringLiteral("taskPane%1").arg(item->typeId()));
        item->m_dock = dock;
        auto *ground = new Stack; // gives it the colour of the others
        item->m_widget = item->command()->createExtendedWidget(ground);
        if (item->m_widget)
            ground->addWidget(item->m_widget);
        dock->setWidget(ground);
        dock->setWindowTitle(item->command()->getDrawText());
        // Beside those that stand there, or each would take height from all others.
        for (const KxTaskPaneApiAdapter *other : qAsConst(m_items)) {
            if (other->m_dock && other != item && !other->m_dock->isFloating())
                m_window->splitDockWidget(other->m_dock, dock, Qt::Horizontal);
        }
        // The second dock of a split goes to the right of the first, so the shared dock ends up to
        // the right of the new one.
        m_window->splitDockWidget(dock, this, Qt::Horizontal);
        // The adapter is the context object, so the connection ends with it and the lambda never
        // meets a deleted item.
        connect(dock, &KTaskPaneDock::closed, item, [item] {
            if (item->taskPane())
                item->taskPane()->SetVisible(false);
        });
    } else if (fresh) {
        item->m_widget = item->command()->createExtendedWidget(m_stack);
        if (item->m_widget)
            m_stack->addWidget(item->m_widget);
    }
    // The command may have no widget to give; then nothing that is shown now changes.
    if (!item->m_widget)
        return;
    // Called after the widget is stored and placed, so that an override can reach it through
    // widget().
    if (fresh)
        item->widgetCreated();
    KApplication::idleService()->markDirty(); // it shows what is selected, though a macro opened it
    if (item->m_dock) {
        shareColumn(item->m_dock);
        item->m_dock->show();
        return item->m_dock->raise();
    }
    // m_active is replaced before the old adapter hears Deactivate, so hiding the old one from
    // there can't close the dock for the new one.
    KxTaskPaneApiAdapter *before = m_active;
    m_active = item;
    if (before && before != item)
        before->Deactivate();
    // As wide as people made it, not as the pane before needed it.
    if (isVisible() && m_stack->width() > m_stack->minimumSizeHint().width())
        m_width = width();
    m_stack->setCurrentWidget(item->m_widget);
    m_stack->updateGeometry();
    if (before && isVisible() && !isFloating())
        m_window->dockArea()->resizeDocks({ this }, { std::max(m_width, 1) }, Qt::Horizontal);
    setWindowTitle(item->command()->getDrawText());
    shareColumn(this);
    QDockWidget::show();
    raise();
}

void KxTaskPaneContainer::hideItem(KxTaskPaneApiAdapter *item)
{
    // A dock of its own goes without touching the shared one or m_active.
    if (item->m_dock)
        return hideDock(item->m_dock);
    // A pane that waits in the stack isn't seen, so its hiding must not close the dock under the
    // active one.
    if (item != m_active)
        return;
    m_active = nullptr;
    item->Deactivate();
    hideDock(this);
}

QList<KTaskPaneDock *> KxTaskPaneContainer::docks()
{
    // The container is itself a dock and is always the first entry; separate docks exist only
    // after their first showing.
    QList<KTaskPaneDock *> docks { this };
    for (const KxTaskPaneApiAdapter *item : m_items) {
        if (item->m_dock)
            docks.append(item->m_dock);
    }
    return docks;
}

void KxTaskPaneContainer::shareColumn(QDockWidget *dock)
{
    // A visible or floating dock already has its place. For this reason show calls this before it
    // makes the dock visible.
    if (dock->isVisible() || dock->isFloating())
        return;
    QMainWindow *area = m_window->dockArea();
    QDockWidget *last = nullptr;
    // Adds the width the newcomer would like to the widths of the docks that can be seen. In an
    // area 1200 wide, 260 beside one of 300 makes 560 and fits into half; beside two of 300 it
    // makes 860, and the newcomer becomes a tab with the last of them.
    int taken = std::max(dock->widget()->minimumSizeHint().width(), dock->widget()->sizeHint().width());
    for (KTaskPaneDock *other : docks()) {
        if (other == dock || other->isFloating() || !isInFront(other))
            continue;
        last = other;
        taken += other->width();
    }
    if (last && taken > area->width() / 2)
        area->tabifyDockWidget(last, dock);
}

bool KxTaskPaneContainer::isInFront(const QDockWidget *dock) const
{
    // A dock behind another tab still answers isVisible with true, but nothing of it is exposed.
    // The empty region counts only for tabbed docks, as a lone one can be covered for other
    // reasons.
    const bool sharesColumn = !m_window->dockArea()->tabifiedDockWidgets(const_cast<QDockWidget *>(dock)).isEmpty();
    return dock->isVisible() && !(sharesColumn && dock->visibleRegion().isEmpty());
}

/// The slide gets the room, not the panes beside this one.
void KxTaskPaneContainer::hideDock(QDockWidget *dock)
{
    QList<QDockWidget *> others;
    QList<int> widths;
    // The widths must be read before the hiding, because the layout hands the free room to the
    // neighbours at once. Floating docks take no part in it.
    for (KTaskPaneDock *other : docks()) {
        if (other != dock && other->isVisible() && !other->isFloating()) {
            others.append(other);
            widths.append(other->width());
        }
    }
    dock->hide();
    if (!others.isEmpty())
        m_window->dockArea()->resizeDocks(others, widths, Qt::Horizontal);
}

bool KxTaskPaneContainer::hideAll()
{
    bool hidAny = false;
    for (KTaskPaneDock *dock : docks()) {
        if (!dock->isVisible())
            continue;
        // Only docks that were visible are noted, so putBack doesn't open others. A second call
        // finds none, returns false and leaves the notes as they are.
        m_hidden.append(dock);
        dock->hide();
        hidAny = true;
    }
    return hidAny;
}

void KxTaskPaneContainer::putBack()
{
    // The list is emptied first, so a second call shows nothing again. Docks destroyed in the
    // meantime are null and skipped.
    for (const QPointer<KTaskPaneDock> &dock : std::exchange(m_hidden, {})) {
        if (dock)
            dock->show();
    }
}

bool KxTaskPaneContainer::activeItemNotify(zavNotify *notify)
{
    auto *pane = static_cast<IKTaskPane *>(notify->sender);
    // The core can activate a pane that was never asked for here; getItem then makes its adapter
    // on the spot.
    if (KxTaskPaneApiAdapter *item = pane ? getItem(pane->GetType()) : nullptr)
        item->Activate();
    return true;
}
