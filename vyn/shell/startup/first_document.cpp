/*
 * Decides what a start shows: the files of the command line, slides made from an outline, a choice
 * of documents or a blank presentation. Opening may go on after openFirstDocuments has returned,
 * so whatever depends on its result is handed to afterOpening. A show among the files changes the
 * course: the main window stays hidden at first, and nobody is asked about lost work.
 */
#include "vyn/shell/startup/first_document.h"

#include "core/app/application/application.h"
#include "core/app/application/startup.h"
#include "core/layer/application.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/services/start_choice.h"
#include "vyn/application/windows/file_requests.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/import/outline_slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/shell/startup/lost_work.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/ui/dialogs/macros/macro_editor.h"

#include <QApplication>
#include <QFileInfo>

#include <algorithm>

/// What other programs have written as an outline becomes slides at once.
static void makeFromOutline(KVApplication *application, const KxStartup &startup)
{
    if (FAILED(application->newPresentation()))
        return;
    KVPresentation *made = application->activePresentation();
    const QString theme = startup.getAiThemePath(), outline = startup.getAiOutlinePath();
    // A design that can't be read is reported, but the outline still gets its turn.
    if (!theme.isEmpty() && FAILED(forScripts(made)->ApplyTemplate(zbase::tv_bstr(QFileInfo(theme).absoluteFilePath()).get())))
        zrt::reportProblem(withNames(QCoreApplication::translate("vyn_vynuil", "The design of “%1” can't be read."), { theme }));
    if (outline.isEmpty())
        return;
    ISlides *slides = made->coreDocument()->slides();
    KTransToolGuard step(made->GetTextTransactionTool(), QCoreApplication::translate("vyn_vynuil", "Slides from Outline"));
    int before = 0;
    slides->getCount(&before);
    // The new slides go behind those that the presentation already has, and these are removed from
    // the front only after success. With 1 slide before and 5 from the outline there are 6, then
    // the first goes and 5 stay. If the outline fails, the presentation keeps its slides.
    step.done = SUCCEEDED(insertOutline(readOutlineFile(QFileInfo(outline).absoluteFilePath()), made->coreDocument(), before));
    while (step.done && before-- > 0)
        slides->remove(slides->item(0));
    if (!step.done)
        zrt::reportProblem(withNames(QCoreApplication::translate("vyn_vynuil", "“%1” holds no outline that could be read."), { outline }));
}

void openFirstDocuments(const KxStartup &startup)
{
    KVApplication *application = KVApplication::getInstance();
    const QStringList files = startup.getFileList();
    // One show among several files is enough.
    const bool runsShow = std::any_of(files.begin(), files.end(), [](const QString &path) { return isShowFormat(formatOfPath(path)); });
    if (!runsShow)
        KxApplication::currentMainWindow()->show();
    // Neither other programs nor those who look at a show can answer: the next start by a person asks.
    if (startup.getAppMode() != KxStartup::RpcMode && !runsShow) {
        offerLostWork(application);
        application->presentations()->afterOpening([] { KxMacroEditor::openUnsaved(KxApplication::currentMainWindow()); });
    }
    if (!startup.getAiOutlinePath().isEmpty() || !startup.getAiThemePath().isEmpty())
        makeFromOutline(application, startup);
    QStringList paths;
    for (const QString &path : files)
        paths.append(QFileInfo(path).absoluteFilePath());
    // The window shows them as it does with files that are dropped on it: shows run at once.
    if (IKMainWindow *window = paths.isEmpty() ? nullptr : application->activeMainWindow()) {
        const QVariantMap wishes { { QStringLiteral("permission"), startup.opensReadOnly() ? QStringLiteral("read") : QString() } };
        // Both addresses travel as plain numbers, so the event must get exactly these types.
        // Reading only takes another event than the usual opening, as the permission needs a
        // second argument.
        window->generalEvent()->OnEvent(startup.opensReadOnly() ? OpenRequestEvent : OpenFilesEvent, reinterpret_cast<ZVALUE>(&paths),
            startup.opensReadOnly() ? reinterpret_cast<ZVALUE>(&wishes) : 0);
    }
    // Who opens a show sees nothing else before it ends.
    if (runsShow) {
        application->presentations()->afterOpening([application] {
            KxApplication::instance()->getThreadTiming()->setState(KThreadTiming::Settled);
            KxMainWindow *window = KxApplication::currentMainWindow();
            vynoldapi::SlideShowWindow *show = application->slideShowWindows()->activeWindow();
            // Becomes true once a full-screen window of the show is found and its end is tied to
            // showing the main window. With no show, or one that has a desk window, the list is
            // empty and the main window appears at once; otherwise the program would be left
            // without a window.
            bool waits = false; // not for a show that runs within it
            for (QWidget *widget : show && !show->GetDeskWindow() ? QApplication::topLevelWidgets() : QWidgetList()) {
                if (qobject_cast<KxVynShowWindowFullScreen *>(widget))
                    waits = bool(QObject::connect(widget, &QObject::destroyed, window, &QWidget::show));
            }
            waits ? KxApplication::instance()->closeSplashScreen() : window->show();
        });
    }
    // Scripts and other programs find them open.
    if (startup.getAppMode() == KxStartup::RpcMode)
        application->presentations()->waitForOpenings();
    if (startup.runState() & KxStartup::NoNewDocument)
        return;
    // Whether a document is there can be told only after the openings: a file that failed leaves
    // none, and then the start goes on as if no file had been given.
    application->presentations()->afterOpening([application] {
        if (application->hasPresentations())
            return;
        // Those who chose a blank start skip the offer, and so does a main window of another type;
        // both go on to the blank presentation.
        if (auto *window = start::isBlank() ? nullptr : qobject_cast<KxVynMainWindow *>(KxApplication::currentMainWindow()))
            return window->offerDocuments();
        // The user's own template comes first; a result other than S_OK leads to the built-in new
        // presentation.
        if (application->openUserBlankTemplate() != S_OK)
            application->newPresentation();
        // That may fail too, so there may be no presentation at 0.
        if (KVPresentation *blank = application->presentations()->presentationAt(0))
            blank->setReplaceable();
    });
}
