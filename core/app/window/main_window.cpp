/*
 * Holds the top-level window: the ribbon on top, below it a dock area whose centre is the area of
 * documents, and a status bar if the commands describe one. buildCommands loads the command
 * description, from which ribbon, shortcuts, menus and bars are then made. The derived window is
 * tied to a core window. Notices from the core add, move and remove the document frames, and after
 * them followCore brings the shown document and the keys in line with what the core has active.
 * Closing asks the core first and saves the window's rectangle once it agrees.
 */
#include "core/app/window/main_window.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/commands.h"
#include "core/app/popup/mini_tool_bar.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/customization.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/key_tips.h"
#include "core/app/ribbon/menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/style/skin.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/view/view.h"
#include "core/app/window/keys.h"
#include "core/app/window/shortcuts.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "core/layer/application.h"
#include "core/runtime/settings.h"

#include <QAbstractButton>
#include <QCloseEvent>
#include <QDockWidget>
#include <QKeyEvent>
#include <QMainWindow>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QVBoxLayout>

KMainWindow::KMainWindow(KApplication *application)
    : KCommandBarsCoreNotify(nullptr, this)
    , m_application(application)
    , m_header(new KRbTabWidget(this))
    , m_dockArea(new QMainWindow(this))
{
    // Counts up for the whole process, so the first window gets 1 and a later one doesn't take
    // over the number of a window that has gone.
    static int windows = 0;
    m_id = ++windows;
    // paintEvent fills the whole rectangle, so the toolkit needn't erase it before.
    setAttribute(Qt::WA_OpaquePaintEvent);
    // Maximised documents have a tab, so they need no title bar.
    setAttribute(Qt::WA_CanHostQMdiSubWindowTitleBar);
    // Used for its docks alone, inside this window.
    m_dockArea->setWindowFlags(Qt::Widget);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_header);
    layout->addWidget(m_dockArea, 1);
    m_dockArea->setDockOptions(QMainWindow::AllowNestedDocks | QMainWindow::AnimatedDocks);
}

KMainWindow::~KMainWindow()
{
    // Documents close while there is still a window that they can ask.
    if (m_mdiArea) {
        // Signals sent while the documents go must not reach a window that is half destroyed. The
        // area is deleted here because the base class would delete it as a child only after the
        // members of this class have gone.
        disconnect(m_mdiArea, nullptr, this, nullptr);
        delete m_mdiArea;
    }
}

void KMainWindow::InitMdiArea(KMdiArea *area)
{
    // The dock area becomes the owner. Call this before buildCommands, which hands the button for
    // new documents to the area just once.
    m_mdiArea = area;
    m_dockArea->setCentralWidget(area);
}

KSubWindow *KMainWindow::currentSubWindow() const
{
    // The toolkit's current frame stays known while another window is active; its active frame
    // would be null then. The result is null without an area, without documents, or when the frame
    // holds something other than a KSubWindow.
    const QMdiSubWindow *frame = m_mdiArea ? m_mdiArea->currentSubWindow() : nullptr;
    return frame ? qobject_cast<KSubWindow *>(frame->widget()) : nullptr;
}

void KMainWindow::addDockWidget(Qt::DockWidgetArea area, QDockWidget *dock)
{
    m_dockArea->addDockWidget(area, dock);
}

void KMainWindow::splitDockWidget(QDockWidget *first, QDockWidget *second, Qt::Orientation direction)
{
    m_dockArea->splitDockWidget(first, second, direction);
}

void KMainWindow::setCaption(const QString &caption)
{
    setWindowTitle(caption);
}

void KMainWindow::showToFront()
{
    // Takes away just the minimised state, so a window that was maximised comes back maximised.
    if (isMinimized())
        setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

KStatusBar *KMainWindow::createStatusBar(KCommand *command)
{
    auto *bar = new KStatusBar(this);
    bar->setDefaultCommand(command);
    return bar;
}

void KMainWindow::buildCommands()
{
    QString path;
    // Does its work once. Without a description m_commands stays null, so a later call tries
    // again, and the other methods have to check for null.
    if (m_commands || !ribbonDescriptionFile(path))
        return;
    m_commands = new KCommands(this);
    m_commands->load(path);
    // Before the header gets the commands, so that it is built from what people have customised.
    RibbonCustomization::load().applyTo(m_commands);
    m_header->setCommands(m_commands);
    m_shortcuts = new KShortcuts(m_commands, this);
    m_shortcuts->add(QKeySequence(Qt::CTRL | Qt::Key_F1), [this] { m_header->toggleFolded(); });
    auto *tips = new KKeyTips(this);
    m_shortcuts->add(QKeySequence(Qt::Key_F10), [tips] { tips->toggle(); });
    connect(m_header->fileButton(), &QAbstractButton::clicked, this, [this] { openFileMenu(); });
    if (KListCommand *section = m_commands->section(QStringLiteral("statusBar"))) {
        m_statusBar = createStatusBar(section);
        layout()->addWidget(m_statusBar);
    }
    if (KCommand *fresh = m_commands->findCommand(QStringLiteral("TabBarNewButton")); fresh && m_mdiArea)
        m_mdiArea->setNewButton(fresh);
    if (const KListCommand *bars = m_commands->section(QStringLiteral("quickHelp"))) {
        for (int i = 0; i < bars->count(); ++i)
            _CreateQuickHelpBar(bars->subCommand(i));
    }
    if (KCommand *fonts = m_commands->findCommand(QStringLiteral("FontMissRemind")))
        _CreateFontMissRemind(fonts);
}

void KxMainWindow::buildCommands()
{
    KMainWindow::buildCommands();
    if (shortcuts())
        shortcuts()->add(QKeySequence(Qt::SHIFT | Qt::Key_F6), [this] { moveFocus(-1); });
    if (m_taskPanes || !commands() || !commands()->section(QStringLiteral("taskPanes")))
        return;
    zbase::tv_stdptr<IKTaskPanes> panes;
    // Without a core, or without its panes, the container is still made and gets null.
    if (IKCoreObjects *all = m_core ? m_core->taskPanes() : nullptr)
        all->QueryInterface(iidOf<IKTaskPanes>(), reinterpret_cast<void **>(panes.put()));
    new KxTaskPaneContainer(this, panes.get());
}

void KMainWindow::openFileMenu(const QString &entry)
{
    KListCommand *section = m_commands ? m_commands->section(QStringLiteral("fileMenu")) : nullptr;
    if (!section)
        return;
    // The classic menu is for calls that name no entry. Its own actions call this method again
    // with a name and so get to the file menu widget instead of another classic menu.
    if (entry.isEmpty() && m_header->fileButton()->isAllowClassicMenu()) {
        section->beforePopup();
        auto *menu = new KMenuWidget(section, this);
        menu->setEntrance(QStringLiteral("fileMenu"));
        // Panels have no room in a menu.
        for (QAction *action : menu->actions()) {
            const QString name = action->objectName();
            if (!qobject_cast<KxRbFileMenuPopupPaneCommand *>(m_commands->findCommand(name)))
                continue;
            // An action with a submenu opens that and isn't triggered, so the submenu has to go
            // for the connection below to work.
            action->setMenu(nullptr);
            connect(action, &QAction::triggered, this, [this, name] { openFileMenu(name); });
        }
        const QRect button = KPopupWidget::getWidgetGlobalRect(m_header->fileButton());
        showMenu(menu, button.bottomLeft(), button);
        return;
    }
    // Made when it is first needed and then kept, so mdiSubWindowChange may find none.
    if (!m_fileMenu)
        m_fileMenu = new KxFileMenuWidget(this);
    m_fileMenu->open(entry);
}

void KMainWindow::popupCommandBar(const QString &name, const QPoint &position)
{
    KListCommand *list = m_commands ? m_commands->menu(name) : nullptr;
    if (!list)
        return;
    list->beforePopup();
    auto *menu = new KMenuWidget(list, this);
    menu->setEntrance(QStringLiteral("contextMenu"));
    // Checked before the mini tool bar is shown, so that the bar doesn't come up alone beside a
    // menu without entries.
    if (menu->isEmpty()) {
        delete menu;
        return;
    }
    // The menu opens upwards where the screen ends.
    const QRect screen = KPopupWidget::getAvailScreenRect(position);
    const int height = menu->sizeHint().height();
    // The upper edge that the menu will have, needed to place the bar. With a screen from 0 to
    // 1079 and a height of 300, a click at 900 gives 600, as 1200 is too low. A click at 1100,
    // below the usable part, gives 779. A menu too high for either side starts at the top of the
    // screen.
    int top = position.y();
    if (top + height > screen.bottom())
        top = qMax(screen.top(), qMin(top - height, screen.bottom() - height));
    KxMiniToolBar *bar = showMiniToolBar(name, false, QPoint(position.x(), top));
    if (bar) {
        // Placed a second time, now with the lower edge of the menu as well, which showMiniToolBar
        // doesn't know.
        bar->showAt(QPoint(position.x(), top), top + height);
        connect(menu, &QMenu::triggered, bar, &QWidget::hide);
    }
    // Gets the place of the click, not the computed edge, which serves the bar alone.
    showMenu(menu, position);
}

KxMiniToolBar *KMainWindow::showMiniToolBar(const QString &menu, bool selected, const QPoint &position)
{
    // The menu's command names its bars in two properties, one for a selection and one for the
    // context menu. No commands, an unwanted bar or an unknown menu all end in null, which callers
    // must expect.
    const KListCommand *owner = m_commands && isMiniToolBarWanted(selected) ? m_commands->menu(menu) : nullptr;
    KListCommand *list = owner ? m_commands->menu(owner->property(selected ? "selectionBar" : "floatBar").toString()) : nullptr;
    if (!list)
        return nullptr;
    // The bar is a child of the window and is looked up by the command name of its list, so an
    // earlier one is shown again instead of a second being made.
    auto *bar = findChild<KxMiniToolBar *>(list->commandName());
    if (!bar)
        bar = new KxMiniToolBar(list, this);
    bar->showAt(position);
    return bar;
}

void KMainWindow::mdiSubWindowChange()
{
    for (KxMiniToolBar *bar : findChildren<KxMiniToolBar *>())
        bar->hide(); // it was about the document that people left
    if (m_fileMenu)
        m_fileMenu->followDocument();
    updateTitle();
    if (KAppIdleService *idle = KApplication::idleService())
        idle->markDirty();
}

void KMainWindow::mainwindowFirstShownEvent(QEvent *) { }

bool KMainWindow::event(QEvent *event)
{
    // Buttons themselves know only Space.
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    // Presses come here when the widget with the keys, and the parents between, have left them
    // unhandled. For other events key is 0, so the cast to a key event is made for presses alone.
    auto *button = key == Qt::Key_Return || key == Qt::Key_Enter ? qobject_cast<QAbstractButton *>(focusWidget()) : nullptr;
    if (button) {
        button->click();
        return true;
    }
    return QWidget::event(event);
}

void KMainWindow::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    if (m_firstShown)
        return;
    // Set at once and not in the timer, so that a window hidden and shown again in between doesn't
    // start a second one.
    m_firstShown = true;
    // After the window is on the screen, so that nothing here delays it.
    QTimer::singleShot(0, this, [this] {
        // A new event, as the one that showEvent got is gone by the time the timer runs.
        QEvent shown(QEvent::Show);
        mainwindowFirstShownEvent(&shown);
        // Receivers get null when this is not a KxMainWindow.
        Q_EMIT mainWindowFirstShown(qobject_cast<KxMainWindow *>(this));
    });
}

void KMainWindow::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), KAppSkin::instance()->colors().window);
}

KxMainWindow::KxMainWindow(KxApplication *application, IKMainWindow *core, bool)
    : KMainWindow(application)
    , KxWindowBase(this)
    , KxMainWindowCoreNotify(core, this)
    , KxWindowsCoreNotify(core ? core->windows() : nullptr, this)
    , m_core(core)
{
    // The core may be null. Such a window has no active core view and closes without asking.
    if (core)
        core->setShellObject(static_cast<IShellWindow *>(this));
    resize(qRound(KQIVStyle::dpiScaled(1280)), qRound(KQIVStyle::dpiScaled(800)));
}

KxMainWindow::~KxMainWindow()
{
    delete m_ribbonConfig;
}

HRESULT KxMainWindow::QueryInterface(const GUID &id, void **out)
{
    return KxWindowBase::QueryInterface(id, out);
}

IKApplication *KxMainWindow::getCoreApplication() const
{
    return KxApplication::coreApplication();
}

IKView *KxMainWindow::getActiveCoreView() const
{
    IKWindow *window = m_core ? m_core->activeWindow() : nullptr;
    return window ? window->GetActiveView() : nullptr;
}

KxSubWindow *KxMainWindow::currentDocumentWindow() const
{
    return qobject_cast<KxSubWindow *>(currentSubWindow());
}

QWidget *KxMainWindow::currentView()
{
    // Null without a document, and also while a plugin page is in front.
    const KxSubWindow *document = currentDocumentWindow();
    return document ? document->currentPageView() : nullptr;
}

bool KxMainWindow::curSubwindowIsPluginPage() const
{
    // A plugin page is any sub window that is not a KxSubWindow.
    return currentSubWindow() && !currentDocumentWindow();
}

QVector<QWidget *> KxMainWindow::focusStops() const
{
    QVector<QWidget *> stops { headerBar()->subTabBar() };
    if (const KSubWindow *window = currentSubWindow())
        stops += window->focusStops();
    // Right after the slide: it is about what is selected there.
    const int slide = stops.indexOf(const_cast<KxMainWindow *>(this)->currentView());
    // Each pane goes directly behind the slide, so the last one comes first: tabs, slide, notes
    // with panes A and B become tabs, slide, B, A, notes. Without a slide they are appended in
    // their own order.
    for (QWidget *pane : m_taskPanes ? m_taskPanes->panes() : QVector<QWidget *>())
        stops.insert(slide < 0 ? stops.size() : slide + 1, pane);
    stops.append(statusBar());
    // Hidden stops go last of all, since removing them earlier would make the index of the slide
    // wrong.
    stops.erase(std::remove_if(stops.begin(), stops.end(), [](QWidget *stop) { return !stop || !stop->isVisible(); }), stops.end());
    return stops;
}

void KxMainWindow::moveFocus(int direction)
{
    noteWorkingByKeys(true); // the toolkit passes on no press of F6
    const QVector<QWidget *> stops = focusStops();
    // The widget with the keys may lie deep inside a stop, so the loop looks for the stop around
    // it. If none matches, the walk starts from the tabs of the ribbon.
    const QWidget *now = focusWidget();
    int at = 0; // the buttons of the ribbon belong to its tabs
    for (int i = 0; now && i < stops.size(); ++i) {
        const QWidget *area = stops.at(i);
        for (const QWidget *above = area; above && !above->isWindow(); above = above->parentWidget()) {
            if (qobject_cast<const QDockWidget *>(above))
                area = above; // its title has buttons, too
        }
        if (area == now || area->isAncestorOf(now))
            at = i;
    }
    const QVector<QWidget *> panes = m_taskPanes ? m_taskPanes->panes() : QVector<QWidget *>();
    // Starts at 1 and ends before a full round, so the stop that people are in is not tried again.
    for (int i = 1; i < stops.size(); ++i) {
        // Adding i times the size keeps the index from getting negative. With 5 stops, from 0
        // backwards, the first step gives (0 - 1 + 5) % 5 = 4 and the second (0 - 2 + 10) % 5 = 3.
        QWidget *stop = stops.at((at + i * direction + i * stops.size()) % stops.size());
        // Who comes back from the notes would find there what they have, instead of the selected shape.
        const bool isOfNotes = direction < 0 && panes.contains(stop) && !panes.contains(stops.at(at));
        // A stop where nothing takes the keys is passed over and the next one is tried.
        if (!isOfNotes && giveKeys(stop))
            return;
    }
}

static KxSettings windowSettings()
{
    KxSettings settings;
    // The group stays open for the caller, who then uses bare names such as "geometry".
    settings.beginGroup(QStringLiteral("MainWindow"));
    return settings;
}

void KxMainWindow::restoreWindowRect()
{
    const QByteArray geometry =
        QByteArray::fromBase64(windowSettings().value(QStringLiteral("geometry")).toByteArray());
    // False for a first start and for data that the toolkit doesn't accept; the size from the
    // constructor then holds.
    const bool isRestored = !geometry.isEmpty() && restoreGeometry(geometry);
    QRegion desk;
    // The screens are joined to one region, so a window that lies across two of them counts as
    // visible. One that sticks out anywhere is placed anew.
    for (const QScreen *each : QGuiApplication::screens())
        desk += each->availableGeometry();
    if (isRestored && (isMaximized() || isFullScreen() || QRegion(this->geometry()).subtracted(desk).isEmpty()))
        return;
    // New, or its screen has gone. The frame that the window manager adds isn't known yet.
    const QScreen *screen = QGuiApplication::screenAt(this->geometry().center());
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry().adjusted(0, 0, 0, -px(40));
    const QSize wished = size();
    // At most 95 percent of the room. If that is 1366 x 688, a wish for 1280 x 800 becomes 1280 x
    // 654.
    resize(wished.boundedTo(room.size() * 0.95));
    move(room.center() - rect().center());
    // Any cut in width or height leads here. The smaller size and place were set before, so there
    // is something fitting to go back to from maximised.
    if (wished != size())
        setWindowState(windowState() | Qt::WindowMaximized); // small screens have no room to lose
}

void KxMainWindow::saveWindowRect()
{
    // Stored as Base64 text, which restoreWindowRect decodes again.
    windowSettings().setValue(QStringLiteral("geometry"), QString::fromLatin1(saveGeometry().toBase64()));
}

void KxMainWindow::setLastState(const QString &name, int value)
{
    // In the same group as the window's rectangle, so the name "geometry" is taken.
    windowSettings().setValue(name, value);
}

int KxMainWindow::lastState(const QString &name, int otherwise) const
{
    return windowSettings().value(name, otherwise).toInt();
}

/// The frame that stands for a core window: the first sink that registered on it.
static KxSubWindow *frameOf(IKWindow *window)
{
    // A null window, no sink, or a sink of another kind all give null. addWindowNotify takes that
    // as a window that has no frame yet.
    auto *sink = dynamic_cast<KCoreNotifyBase *>(window ? window->GetCoreNotify(3) : nullptr);
    return sink ? qobject_cast<KxSubWindow *>(sink->notifyOwner()) : nullptr;
}

/// The toolkit activates the main window of each frame that it shows. While this lives, one that lies behind stays there.
class StaysBehind {
public:
    // The front stays null when this window is the active one or the application has none; the
    // destructor then does nothing.
    explicit StaysBehind(const QWidget *window)
        : m_front(QApplication::activeWindow() == window ? nullptr : QApplication::activeWindow())
        , m_worksFor(KxApplication::currentMainWindow())
    {
    }
    // The order counts: the main window comes first and the dialog after it, so the dialog ends up
    // in front.
    ~StaysBehind()
    {
        if (!m_front)
            return;
        // With a dialog in front the documents of its main window go on being meant.
        if (m_worksFor && m_front->windowType() == Qt::Dialog)
            m_worksFor->activateWindow();
        m_front->activateWindow();
    }

private:
    // Either window may be destroyed while this lives; the pointers then turn null.
    const QPointer<QWidget> m_front, m_worksFor;
};

/// The area shows the document that the core has in front, with the keys where people write.
static void followCore(KxMainWindow *window)
{
    IKMainWindow *core = window->coreMainWindow();
    KMdiArea *area = window->getMdiArea();
    // Without a frame for the core's active window the area stays as it is.
    if (KxSubWindow *frame = frameOf(core ? core->activeWindow() : nullptr))
        frame->activate();
    // Keys in the ribbon or a docked pane stay there. They move when nobody has them or when they
    // are somewhere among the documents.
    const QWidget *keys = window->focusWidget();
    if (!keys || (area && area->isAncestorOf(keys)))
        returnKeys(window);
}

bool KxMainWindow::addWindowNotify(IKWindow *window, zavNotify *)
{
    const StaysBehind behind(this); // who wants it in front activates it himself
    KxSubWindow *frame = frameOf(window);
    if (!frame)
        createSubWindow(window);
    else if (getMdiArea()) {
        // It may come from another main window.
        if (auto *outer = qobject_cast<QMdiSubWindow *>(frame->parentWidget())) {
            // There the document that was used before comes back, where the toolkit would choose the neighbour.
            QMdiArea *left = outer->mdiArea();
            // Read before the frame goes, with the one used last at the end. If B leaves A, C, B,
            // the one before it, C, comes to the front. Without an area the list is empty, so
            // wasInFront is false and left isn't touched below.
            const QList<QMdiSubWindow *> used = left ? left->subWindowList(QMdiArea::ActivationHistoryOrder) : QList<QMdiSubWindow *>();
            const bool wasInFront = used.size() > 1 && used.last() == outer;
            // Takes the document out of its outer frame, which would otherwise delete it as its
            // child.
            outer->setWidget(nullptr);
            delete outer; // first, or the toolkit waits for it with the area switched off
            if (wasInFront)
                left->setActiveSubWindow(used.at(used.size() - 2));
        }
        // The area puts a new outer frame around it.
        getMdiArea()->addSubWindow(frame);
        frame->refreshTitle();
    }
    // Looked up again, as a window that had no frame above may have got one from createSubWindow.
    if (KxSubWindow *shown = frameOf(window))
        shown->show();
    followCore(this);
    return true;
}

bool KxMainWindow::removeWindowNotify(IKWindow *window, zavNotify *)
{
    // A frame that another main window has taken over lies in that one now and must not be deleted
    // here.
    KxSubWindow *frame = frameOf(window);
    if (!frame || frame->window() != this) // moved
        return true;
    const StaysBehind behind(this);
    // Before the toolkit chooses another one.
    followCore(this);
    // The core has decided: the frame may not ask again.
    QWidget *outer = qobject_cast<QMdiSubWindow *>(frame->parentWidget()) ? frame->parentWidget() : frame;
    // Hidden and not closed, as closing would send the frame a close event and so a chance to
    // refuse.
    outer->hide();
    outer->setEnabled(false); // else a drag that began there goes on until it is gone
    // Left to the event loop, since code of the frame may still be running further up the stack.
    outer->deleteLater();
    return true;
}

bool KxMainWindow::windowsActiveNotify(IKWindow *, zavNotify *)
{
    // The window in the notice isn't used: followCore asks the core itself which one is active.
    followCore(this);
    return true;
}

bool KxMainWindow::destroyNotify(zavNotify *notify)
{
    // Notices about other objects may arrive here too; just the end of the window's own core
    // object matters.
    if (notify->sender != m_core)
        return true;
    // The application can't find it any more when the core takes it out of its list.
    m_core = nullptr;
    if (KxApplication *application = KxApplication::instance())
        application->removeMainWindow(this);
    return true;
}

void KxMainWindow::closeEvent(QCloseEvent *event)
{
    if (m_core) {
        // The core can refuse, for which the event is ignored and the window stays. When it
        // agrees, m_core may still be set, and destroyNotify then takes the window off the
        // application's list.
        zavQueryCloseNotify query(m_core, true);
        if (!m_core->FireCoreNotify(&query)) {
            event->ignore();
            return;
        }
    }
    // After the question, so that a refused close saves nothing.
    saveWindowRect();
    event->accept();
    // A core window goes when the core has closed its documents.
    if (!m_core && KxApplication::instance())
        KxApplication::instance()->removeMainWindow(this);
}
