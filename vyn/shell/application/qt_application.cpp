/*
 * Ties the Qt application object to the program's core. The constructor connects idle work, news
 * from views, offscreen shows and previews; afterwards appCoreNotify answers the core and event()
 * takes what is posted to the application. Both edit lock objects are made on first use from the
 * core's collections, so the core has to exist by then. An EditLockEvent ends at the locker, which
 * tells people why nothing happens.
 */
#include "vyn/shell/application/qt_application.h"

#include "core/app/application/idle.h"
#include "core/app/application/startup.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/gallery/preview.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/view/view.h"
#include "core/base/notify_records.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/serving/preview_server.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/shell/application/document_info.h"
#include "vyn/shell/application/edit_lock_cluster.h"
#include "vyn/shell/application/edit_locker.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/show/video/offscreen_interface.h"
#include "vyn/show/video/offscreen_object.h"
#include "vyn/ui/panes/modules/module_pane.h"
#include "vyn/ui/views/view_news.h"

#include <QThread>

#include <limits>

KxVynApplication *KxVynApplication::s_instance = nullptr;

KxVynApplication::KxVynApplication(int &argc, char **argv)
    : KxApplication(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"))
{
    // Set first, so that whatever the next lines call already finds instance().
    s_instance = this;
    setStartupInfo(new KxStartup(getStartupObjectId(programKey())));
    connect(idleService(), &KAppIdleService::pass, this, [] { reportDocumentInfo(); });
    connect(&ViewNews::get(), &ViewNews::newSlidePane, this, &KxVynApplication::newSlidePane);
    connect(&ViewNews::get(), &ViewNews::newSlideSmartWidget, this, &KxVynApplication::newSlideSmartWidget);
    connect(&OffscreenShows::get(), &OffscreenShows::started, this, &KxVynApplication::sldShowOffscreenStarted);
    // Without a core previews are wanted; later the setting decides, with 0 for off. It is read
    // when the function runs, not here.
    KTransPreview::setWanted([] {
        const KVApplication *application = KVApplication::getInstance();
        return !application || application->settings()->number(Setting::EnableLivePreview) != 0;
    });
    // One server for the whole run, owned by this object. A path that isPaintedHere declines goes
    // on as a null string, together with the callback.
    setPreviewMaker([server = new KAxVynPreviewServer(this)](const QString &path, const std::function<void(const QImage &)> &shown) {
        server->openPreviewDocument(isPaintedHere(path) ? path : QString(), shown);
    });
}

KxVynApplication::~KxVynApplication()
{
    // The base class destructor still runs after this one, so the pointer to the deleted object is
    // cleared at once.
    delete startupInfo();
    setStartupInfo(nullptr);
    s_instance = nullptr;
}

KxMainWindow *KxVynApplication::createMainWindow(void *, IKMainWindow *core)
{
    return new KxVynMainWindow(this, core);
}

void *KxVynApplication::editLockCluster()
{
    if (!m_lockWishes)
        m_lockWishes = std::make_unique<VynEditLockCluster>(KVApplication::getInstance()->presentations());
    return m_lockWishes.get();
}

KxVynEditLocker &KxVynApplication::editLocker()
{
    KVApplication *core = KVApplication::getInstance();
    if (!m_locker)
        m_locker = std::make_unique<KxVynEditLocker>(nullptr, core->presentations(), core->windows());
    return *m_locker;
}

bool KxVynApplication::appCoreNotify(IKApplication *, zavNotify *notify)
{
    // Scripts run without the program's own loop and go on; quitting would stop every loop that they need later.
    if (notify->code == NotifyQuit && thread()->loopLevel() > 0)
        quit();
    if (notify->code == NotifyCustomTaskPane) {
        auto *wish = static_cast<zavCustomTaskPaneExNotify *>(notify);
        // The sender finds the pane in its own record, so it has to be filled in before this
        // returns.
        wish->pane = requireModulePane(currentMainWindow(), int(wish->id), wish->title);
    }
    // Only the question whether to quit can be refused here, by closeAll. For other codes the left
    // side is true and no window is closed.
    return notify->code != NotifyQueryQuit || KxVynMainWindow::closeAll();
}

bool KxVynApplication::event(QEvent *event)
{
    noteEventType(uint16_t(event->type()));
    if (int(event->type()) == QuitRequestEvent) {
        quit();
        return true;
    }
    if (int(event->type()) == EditLockEvent) {
        editLocker().tellWhy();
        return true;
    }
    return KxApplication::event(event);
}
