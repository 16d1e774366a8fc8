#pragma once
// People at the whole window, for tests: presses, keys, tabs, panes, and whether all that is in front agrees.
#include "core/app/command/spin_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/tool_button.h"
#include "core/drawing/shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/show/show_mask.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QInputMethodEvent>
#include <QMdiSubWindow>
#include <QMenu>
#include <QRandomGenerator>
#include <QThread>
#include <QWindow>

#include <functional>
#include <map>

#include <private/qguiapplication_p.h>
#include <qpa/qwindowsysteminterface.h>

// Of the display's side, as tests of the toolkit send them.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *window, const QPointF &local, const QPointF &global, Qt::MouseButtons state,
    Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString &text = QString(), bool repeats = false, ushort count = 1);
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject *object, ulong timestamp, int key, Qt::KeyboardModifiers modifiers,
    const QString &text = QString(), bool repeats = false, ushort count = 1);

/// Composes as those of desktops do: it forgets what it has begun when the keys go elsewhere.
struct InputMethod {
    void add(const QString &letters)
    {
        QObject *now = QGuiApplication::focusObject();
        if (std::exchange(target, now) != now)
            composed.clear();
        composed += letters;
        QInputMethodEvent event(composed, {});
        if (now)
            QCoreApplication::sendEvent(now, &event);
    }
    void accept()
    {
        if (composed.isEmpty())
            return;
        QInputMethodEvent event;
        event.setCommitString(std::exchange(composed, {}));
        if (QGuiApplication::focusObject() == target && target)
            QCoreApplication::sendEvent(target, &event);
    }
    QPointer<QObject> target;
    QString composed;
};

/// The display of tests hands on all that waits there while a window is being made, real ones only in between. A main window
/// that comes forward would close a menu in the middle of opening its sub-menu, which the toolkit doesn't survive.
struct SubMenuGuard : QObject {
    SubMenuGuard() { qApp->installEventFilter(this); }
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        const bool mayOpen = event->type() == QEvent::Timer || event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease;
        const QPointer<QMenu> menu(mayOpen ? qobject_cast<QMenu *>(receiver) : nullptr);
        if (!menu)
            return false;
        QWindowSystemInterface::flushWindowSystemEvents();
        return !menu;
    }
};

struct FrontTest : WindowTest {
    FrontTest()
        : shows(KVApplication::getInstance()->slideShowWindows())
    {
        prepareTestAnswers({});
        QDir::setCurrent(QFileInfo(program->file("here")).path()); // whatever people save by chance
    }
    ~FrontTest()
    {
        QDir::setCurrent(before);
        prepareTestAnswers({});
        for (KVPresentation *presentation : open())
            presentation->ExitSlideShow();
        settle();
        for (KMainWindow *main : mainWindows()) {
            if (main != window)
                delete main;
        }
    }

    static QList<KMainWindow *> mainWindows() { return KxApplication::instance()->getMainWindows(); }
    /// People may have gone on in another main window, or closed this one.
    void findWindow()
    {
        for (KMainWindow *main : mainWindows()) {
            if (main->isActiveWindow() || !window || !window->isVisible())
                window = qobject_cast<KxVynMainWindow *>(main);
        }
        const QWidget *active = QApplication::activeWindow(); // a dialog is beside the document in front
        if (active && active->windowType() == Qt::Dialog && KxApplication::currentMainWindow())
            window = qobject_cast<KxVynMainWindow *>(KxApplication::currentMainWindow());
        // A card may come up before the display says which window is active.
        if (QWidget *popup = active ? nullptr : QApplication::activePopupWidget())
            window = qobject_cast<KxVynMainWindow *>(KxApplication::findRelativeMainWindowX(popup));
    }
    /// With VYN_RANDOM_NAPS the test sleeps now and then, up to as many milliseconds: timers come in between, as on a busy machine.
    static void nap()
    {
        static const int longest = qEnvironmentVariableIntValue("VYN_RANDOM_NAPS");
        if (longest && QRandomGenerator::global()->bounded(4) == 0)
            QThread::msleep(QRandomGenerator::global()->bounded(longest));
    }
    void settle()
    {
        // Twice: a main window that has lost its last document closes a little later.
        for (int i = 0; i < 2; ++i) {
            findWindow();
            // As desktops do when a dialog, a card or another main window has gone.
            const bool isFree = !QApplication::activeModalWidget() && !QApplication::activePopupWidget();
            if (QWidget *active = QApplication::activeWindow(); isFree && (!active || !QGuiApplication::focusWindow()))
                (active && active->isVisible() ? active : window.data())->activateWindow();
            nap();
            QCoreApplication::processEvents();
            nap();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            QCoreApplication::processEvents();
        }
        // Whoever was asked to come forward last is still on the way.
        for (int i = 0; i < 10 && QWindowSystemInterface::windowSystemEventsQueued(); ++i)
            QCoreApplication::processEvents();
        findWindow();
    }
    /// As desktops do before they hand on a press.
    void activate(QWidget *widget)
    {
        // What people press lies on top. The display of tests takes the newest window for the topmost.
        QWindowList &stack = QGuiApplicationPrivate::window_list;
        if (QWindow *pressed = widget->window()->windowHandle(); stack.removeOne(pressed))
            stack.prepend(pressed);
        if (!QApplication::activePopupWidget() && !QApplication::activeModalWidget() && !widget->isActiveWindow()) {
            widget->activateWindow();
            settle();
        }
    }
    /// What the window does by itself meanwhile happens.
    void wait(int milliseconds)
    {
        QElapsedTimer clock;
        for (clock.start(); clock.elapsed() < milliseconds; QThread::msleep(5)) {
            KxApplication::ForceIdle();
            QCoreApplication::processEvents();
        }
    }
    /// A hand's way: it rests at each place for as long. What happens meanwhile happens there.
    void drag(QWidget *widget, const std::vector<QPoint> &way, int milliseconds, const std::function<void()> &meanwhile = {})
    {
        const QPointer<QWidget> alive(widget);
        activate(widget);
        if (!alive)
            return;
        time += 1000;
        const auto send = [&](const QPoint &at, Qt::MouseButtons held, Qt::MouseButton button, QEvent::Type type) {
            if (alive && widget->window()->windowHandle())
                qt_handleMouseEvent(widget->window()->windowHandle(), widget->mapTo(widget->window(), at), widget->mapToGlobal(at), held, button, type, {}, ++time);
            wait(milliseconds);
        };
        QCursor::setPos(widget->mapToGlobal(way.front()));
        send(way.front(), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress);
        for (const QPoint &at : way) {
            if (alive)
                QCursor::setPos(widget->mapToGlobal(at));
            send(at, Qt::LeftButton, Qt::NoButton, QEvent::MouseMove);
            if (meanwhile)
                meanwhile();
        }
        send(way.back(), Qt::NoButton, Qt::LeftButton, QEvent::MouseButtonRelease);
        settle();
    }
    /// The button may be held for a while.
    void press(QWidget *widget, const QPoint &at, Qt::MouseButton button = Qt::LeftButton, int milliseconds = 0)
    {
        const QPointer<QWidget> alive(widget);
        activate(widget);
        if (!alive) // a show may have ended meanwhile
            return;
        constexpr int Apart = 1000; // no double clicks
        time += Apart;
        const QPoint local = widget->mapTo(widget->window(), at), global = widget->mapToGlobal(at);
        const QPointer<QWindow> display(widget->window()->windowHandle());
        if (milliseconds)
            QCursor::setPos(global); // who repeats a move asks where the pointer is
        qt_handleMouseEvent(display, local, global, button, button, QEvent::MouseButtonPress, {}, time);
        wait(milliseconds);
        if (display)
            qt_handleMouseEvent(display, local, global, {}, button, QEvent::MouseButtonRelease, {}, time + 1);
        settle();
    }
    void press(QWidget *widget) { press(widget, widget->rect().center()); }
    void type(int key, Qt::KeyboardModifiers modifiers = {}, const QString &text = {})
    {
        method.accept(); // it sees keys first
        QWidget *focus = QApplication::focusWidget();
        QWidget *top = focus ? focus->window() : QApplication::activeWindow();
        if (!top || !top->windowHandle())
            return;
        const QPointer<QWindow> display(top->windowHandle());
        if (!qt_sendShortcutOverrideEvent(focus ? static_cast<QObject *>(focus) : display.data(), ulong(time), key, modifiers, text) && display)
            qt_handleKeyEvent(display, QEvent::KeyPress, key, modifiers, text);
        if (display)
            qt_handleKeyEvent(display, QEvent::KeyRelease, key, modifiers, text);
        settle();
    }
    void type(const QString &text)
    {
        for (const QChar letter : text)
            type(letter.toUpper().unicode(), {}, letter);
    }
    void letter() { type(Qt::Key_X, {}, QStringLiteral("x")); }

    std::vector<KVPresentation *> open() const
    {
        std::vector<KVPresentation *> all;
        for (uint32_t i = 0; KVPresentation *presentation = program->application->presentations()->presentationAt(i); ++i)
            all.push_back(presentation);
        return all;
    }
    KxVynView *notes() const { return notesIn(window->currentDocumentWindow()); }
    static KxVynView *notesIn(const QWidget *area)
    {
        const auto all = panes(area);
        const auto found = std::find_if(all.begin(), all.end(), [](const KxVynView *view) { return view->paneKind() == NotesView; });
        return found == all.end() ? nullptr : *found;
    }
    static QString notesOf(KVPresentation *presentation)
    {
        zbase::tv_stdptr<IKShape> shape;
        INotesPage *page = presentation->coreDocument()->slides()->item(0)->getNotesPage();
        return page && SUCCEEDED(page->getNotesTextShape(shape.put())) && shape ? shape->coreShape()->textFrame()->ensureTextStream()->text() : QString();
    }
    /// As scripts see it.
    KVDocumentWindow *front() const
    {
        zbase::tv_stdptr<vynoldapi::DocumentWindow> active;
        program->application->get_ActiveWindow(active.put());
        return static_cast<KVDocumentWindow *>(active.get());
    }
    std::vector<KxVynView *> panes() const { return panes(window->currentDocumentWindow()); }
    static std::vector<KxVynView *> panes(const QWidget *area)
    {
        std::vector<KxVynView *> found;
        for (KxVynView *view : area ? area->findChildren<KxVynView *>() : QList<KxVynView *>()) {
            if (view->isVisible() && !view->visibleRegion().isEmpty() && view->focusPolicy() != Qt::NoFocus)
                found.push_back(view);
        }
        return found;
    }
    QPoint placeOfTab(int index) const { return window->getMdiArea()->tabBarEx()->tabRect(index).center() - QPoint(20, 0); }
    void pressTab(int index) { press(window->getMdiArea()->tabBarEx(), placeOfTab(index)); }
    void pressFileMenu(const QString &entry)
    {
        press(window->headerBar()->fileButton());
        const auto *menu = window->findChild<KxFileMenuWidget *>();
        for (KToolButton *button : menu ? menu->findChildren<KToolButton *>() : QList<KToolButton *>()) {
            if (button->command() && button->command()->commandName() == entry && button->isVisible())
                return press(button);
        }
        type(Qt::Key_Escape);
    }

    /// As an add-in, which may do anything.
    void loadMacros(const QByteArray &text)
    {
        setMacroSecurityLevel(RunAllMacros);
        QFile script(program->file("Macros.js"));
        ASSERT_TRUE(script.open(QFile::WriteOnly) && script.write(text) == text.size() && script.flush());
        zbase::tv_stdptr<vynoldapi::AddIns> addIns;
        zbase::tv_stdptr<vynoldapi::AddIn> addIn;
        forScripts(program->application)->get_AddIns(addIns.put());
        ASSERT_EQ(S_OK, addIns->Add(zbase::tv_bstr(script.fileName()).get(), addIn.put()));
        ASSERT_EQ(S_OK, addIn->put_Loaded(1));
    }
    void runMacro(const QString &name) { forScripts(program->application)->Run(zbase::tv_bstr(name).get(), nullptr, nullptr); }

    /// The field or button of a command on the ribbon.
    QWidget *widgetOf(const char *command) const
    {
        for (auto *panel : window->headerBar()->findChildren<KFormatSpinboxPanelBase *>()) {
            if (panel->command()->commandName() == QLatin1String(command) && panel->isVisible())
                return panel->spinBox();
        }
        for (auto *button : window->headerBar()->findChildren<KToolButton *>()) {
            if (button->command() && button->command()->commandName() == QLatin1String(command) && button->isVisible())
                return button;
        }
        return nullptr;
    }

    static bool isCaretSeen(IKView *pane)
    {
        BOOL seen = 0;
        pane->GetCoreCaret()->get_Visible(&seen);
        return seen != 0;
    }
    /// Each main window with its tabs: "* One [Two]" is the active one, with the second tab in front.
    std::string seen() const
    {
        QString all;
        for (const KMainWindow *main : mainWindows()) {
            all += main->isActiveWindow() ? QStringLiteral("\n* ") : QStringLiteral("\n  ");
            for (const QMdiSubWindow *frame : main->getMdiArea()->subWindowList())
                all += (frame == main->getMdiArea()->currentSubWindow() ? QStringLiteral("[%1] ") : QStringLiteral("%1 ")).arg(frame->windowTitle());
        }
        const auto name = [](const QWidget *widget) { return widget ? QStringLiteral("%1 \"%2\"").arg(widget->metaObject()->className(), widget->window()->windowTitle()) : QStringLiteral("none"); };
        const QWindow *display = QGuiApplication::focusWindow();
        all += QStringLiteral("\nactive: %1, keys: %2, display: \"%3\", looked at: \"%4\"").arg(name(QApplication::activeWindow()), name(QApplication::focusWidget()), display ? display->title() : QString(), window->windowTitle());
        return all.toStdString();
    }
    /// Empty as long as all mean the same.
    std::string faults()
    {
        std::string all;
        const auto check = [&all](bool holds, const char *rule) { all += holds ? "" : std::string(rule) + "; "; };
        KVDocumentWindow *const now = front();
        const KxSubWindow *shown = window->currentDocumentWindow();
        check(!now == open().empty(), "there is an active window while something is open");
        // A show may cover the window, which keeps the tab that people left.
        IKWindow *inFront = program->application->activeWindow();
        if (inFront && inFront->GetWindowKind() != IKWindow::DocumentWindow && !window->isActiveWindow())
            return all;
        check((shown ? shown->coreWindow() : nullptr) == static_cast<IKVynWindow *>(now), "the tab in front");
        check(CommandCall::here(0).window.get() == now, "where commands go");
        if (!now || !shown)
            return all;
        check(window->windowTitle().startsWith(shown->parentWidget()->windowTitle().remove("[*]")), "the title of the main window");
        const auto *view = qobject_cast<KxVynView *>(QApplication::focusWidget());
        if (view && view->window() == window)
            check(view->coreView() == now->GetActiveView(), "the pane with the keys");
        check(!QApplication::focusWidget() || QApplication::focusWidget()->isVisible(), "keys go to what can be seen");
        for (const KMainWindow *main : mainWindows()) {
            for (const KxVynView *pane : panes(main->getMdiArea()))
                check(pane->coreView() == now->GetActiveView() || !pane->hasFocus() || !isCaretSeen(pane->coreView()), "a caret only where people work"); // no other is lit
        }
        if (!all.empty())
            all += "then" + seen() + "\n"; // the letter brings another state

        std::map<KVPresentation *, int> before;
        for (KVPresentation *presentation : open())
            before[presentation] = presentation->changeCount();
        const auto *cover = window->findChild<KxVynSlideShowMask *>(); // keys are for the show then
        const bool writes = view && view->window() == window && isCaretSeen(view->coreView()) && !QApplication::activePopupWidget() && !(cover && cover->isVisible());
        const QWidget *active = QApplication::activeWindow();
        const bool isForDialog = active && active->windowType() == Qt::Dialog; // of a chart or diagram, maybe in a document behind
        letter();
        check(!writes || dynamic_cast<KVPresentation *>(now->GetPresentation())->changeCount() != before[dynamic_cast<KVPresentation *>(now->GetPresentation())], "a letter arrives where the caret is");
        for (KVPresentation *presentation : open())
            check(isForDialog || presentation == now->GetPresentation() || presentation->changeCount() == before[presentation], "a letter changes the document in front");
        for (KVPresentation *presentation : open())
            check(!presentation->undo().GetTransDepth(), "a step that stays open takes up all later ones");
        return all;
    }

    const QString before = QDir::currentPath();
    const KxSlideShowWindowsCoreNotify shows;
    static inline int time = 0; ///< presses of one test are no second clicks of those before
    InputMethod method;
    const SubMenuGuard subMenus;
};
