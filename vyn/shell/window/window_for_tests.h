/*
 * Gives each test a core program, one visible main window and two presentations, and takes them
 * down again afterwards. The constructor runs registerWindows() first, then creates the program
 * and hands its core application to the Qt one, and only then wraps a core main window in a
 * widget. Tests work on the fields directly; showOutline() and makeWidgetsForMainWindows() are
 * extra steps that the constructor doesn't take.
 */
#pragma once
// The whole window with two new presentations, for tests.
#include "core/app/application/application.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/ui/views/document_view.h"

#include <QPointer>
#include <QTabWidget>
#include <gtest/gtest.h>

struct WindowTest : testing::Test {
    WindowTest()
    {
        registerWindows();
        program = std::make_unique<TestProgram>();
        KxApplication::instance()->setCoreApplication(program->application);
        core = makeMainWindow();
        window = new KxVynMainWindow(KxApplication::instance(), core);
        KxApplication::instance()->addMainWindow(window);
        window->resize(1200, 800);
        window->show();
        first = program->addPresentation();
        second = program->addPresentation();
        // What the window and the new presentations have posted is done before the test body
        // starts.
        QCoreApplication::processEvents();
    }
    ~WindowTest()
    {
        // The widget goes while the core window it was built on still exists, and the application
        // lets go of the core before reset() destroys it. A window that is already gone is null
        // here, and deleting null does nothing.
        delete window;
        KxApplication::instance()->setCoreApplication(nullptr);
        program.reset();
        windowMakers() = {};
    }

    IKVynMainWindow *makeMainWindow()
    {
        zbase::tv_stdptr<IKVynMainWindow> made;
        program->application->mainWindowCollection()->RequireMainWindow(
            IKVynMainWindow::DocumentMainWindow, made.put());
        return made.get();
    }

    /// Its tab comes to the front, and keys go there.
    KxVynView *showOutline()
    {
        KxVynView *view = nullptr;
        for (KxVynView *one : window->findChildren<KxVynView *>()) {
            // The steps up lead from the view to its page, to the stack inside the tab widget, to
            // the tab widget itself. Views of another kind never take them.
            auto *tabs = one->paneKind() == OutlineView ? qobject_cast<QTabWidget *>(one->parentWidget()->parentWidget()->parentWidget()) : nullptr;
            if (!tabs || !tabs->isVisible())
                continue;
            tabs->setCurrentWidget(one->parentWidget());
            view = one;
        }
        // Stays null if no outline is in a visible tab widget; with several, the last one found
        // wins.
        if (view)
            view->setFocus(Qt::MouseFocusReason);
        return view;
    }

    /// Each main window of the core gets its widget, as in the program.
    static void makeWidgetsForMainWindows()
    {
        struct Makers {
            static HRESULT make(KVApplication *application, IKVynMainWindow **out)
            {
                const HRESULT result = KVMainWindow::create(application, out);
                KxApplication::instance()->addMainWindow(new KxVynMainWindow(KxApplication::instance(), *out));
                return result;
            }
        };
        // Stays in force until the destructor empties the makers.
        windowMakers().mainWindow = Makers::make;
    }

    std::unique_ptr<TestProgram> program;
    IKVynMainWindow *core;
    QPointer<KxVynMainWindow> window;
    KVPresentation *first, *second;
};
