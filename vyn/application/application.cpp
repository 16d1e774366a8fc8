// The application's life, and what it hands to others.
#include "vyn/application/application.h"

#include "core/base/file_lock.h"
#include "core/base/files.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/mru_colors.h"
#include "core/edit/drawing_session.h"
#include "core/layer/share_info.h"
#include "core/layer/shell_service.h"
#include "core/layer/view.h"
#include "core/runtime/dirs.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/services.h"
#include "core/runtime/thread_pool.h"
#include "core/text/spelling/spell_checker.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/application/services/options.h"
#include "vyn/application/services/settings.h"
#include "vyn/application/collections/extra_colors.h"
#include "vyn/application/presentation/opening/progress_accepter.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/script_objects.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/interaction/painter/shape_picker.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane.h"

#include <QDir>
#include <QTimer>

#include <atomic>

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

KVApplication *KVApplication::s_instance = nullptr;

// KVApplication itself doesn't derive from _Application, so only a run-time cast finds it, across
// to the class above that has both. An object without that face gives null, as a null pointer
// does.
vynoldapi::_Application *forScripts(KVApplication *application)
{
    return dynamic_cast<vynoldapi::_Application *>(application);
}

KVApplication *KVApplication::getInstance()
{
    // The first call asks scriptObjects() and keeps the uncounted pointer. The destructor clears
    // it again, so it can't outlive the object.
    if (!s_instance)
        s_instance = scriptObjects().application();
    return s_instance;
}

KVApplication::KVApplication()
    : m_dialogs(std::make_unique<KModelessDialogs>(this))
{
    // A frame selects what lies in it as a whole, until people choose otherwise.
    m_selectContains = true;
}

KVApplication::~KVApplication()
{
    // The slot is a lambda holding this, without a context object that Qt could watch. Left
    // connected, the next spelling change would call into a destroyed application.
    QObject::disconnect(m_spellingChanged);
    if (s_instance == this)
        s_instance = nullptr;
}

/// As long as the process lives, for people on other machines.
static void renewLocksNowAndThen()
{
    constexpr int Pause = 5 * 60000; ///< milliseconds
    static QTimer *timer = nullptr;
    static std::atomic<bool> isRunning { false };
    // A second call finds the timer and leaves. Without a qApp nothing is made, so a later call
    // can still start it.
    if (timer || !qApp)
        return;
    timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, [] {
        // One that hangs at a server is enough.
        if (isRunning.exchange(true))
            return;
        // The work goes to a pool thread, so a slow server can't block the thread of the timer.
        // isRunning is set here and cleared over there, hence atomic: while a renewal takes 12
        // minutes, the ticks 5 and 10 minutes after it began return at once.
        zavlite::KThreadPool::globalInstance()->post([] {
            renewFileLocks();
            isRunning = false;
        });
    });
    timer->start(Pause);
}

HRESULT KVApplication::initialize(IKCoreObject *entry)
{
    _Create(this, entry);
    // Must come before the backup folders are cleaned below, which reads m_settings without a null
    // check.
    setUpSettings();
    setLockUserName(getCurrentUserName());
    m_spellingChanged = QObject::connect(SpellChecker::instance(), &SpellChecker::changed, [this] { firePresentationsChanged(); });

    // attach() takes over the reference that create() returns. The member is set before _Create()
    // runs, so whatever that calls already finds the object through the application.
    const auto child = [this](auto &member, auto *made) {
        member.attach(made);
        made->_Create(this, this);
    };
    child(m_mainWindows, KComObject<KVMainWindows>::create(this));
    child(m_slideShowWindows, KComObject<KVAppSlideShowWindows>::create());
    child(m_globalWindows, KComObject<KVGlobalWindows>::create());
    child(m_presentations, KComObject<KVPresentations>::create(this));
    child(m_windows, KComObject<KVAppWindows>::create());
    child(m_options, KComObject<KVOptions>::create(this));
    m_extraColors.attach(KComObject<KVExtraColors>::create());
    // The temporary pointer drops its reference to the colour list when this statement ends; the
    // list lives on only by a reference taken in init().
    m_extraColors->init(this, this, adoptPtr<IKMruColors>(KComObject<drawing::KMruColors>::create()).get());
    m_backups = std::make_unique<BackupSchedule>(this);
    m_progress = std::make_unique<KVynIOProgressAccepter>(this);
    for (const QString &folder : backup::folders())
        backup::cleanUp(folder, m_settings->number(Setting::BackupKeepCacheDays));
    registerOffScreenDocuments();
    renewLocksNowAndThen();
    return S_OK;
}

// Windows go before documents, settings last: everything else asks them.
void KVApplication::_OnDestroy()
{
    // Both were given this application when made, so they go while what they can reach through it
    // still exists.
    m_backups.reset();
    m_progress.reset();
    m_mainWindows.reset();
    m_globalWindows.reset();
    m_slideShowWindows.reset();
    m_windows.reset();
    m_presentations.reset();
    m_exitMonitor.setClosing(false);
    KExceptExitOpChecker::getInstance()->CleanWhenExit();
    m_recentFiles.reset();
    m_extraColors.reset();
    m_options.reset();
    m_eventSinks.clear();
    m_filterManager.reset();
    m_imageCache.reset();
    shutdownPaneCaches();
    if (m_settings) {
        // Taken off first, so that nothing done while saving calls OnSettingChanged() on an
        // application whose windows and presentations it has already let go.
        m_settings->SetNotifyReceiver(nullptr, nullptr);
        saveSettings();
    }
    m_settings.reset();
}

KRecentFiles *KVApplication::recentFiles()
{
    if (!m_recentFiles) {
        auto *files = KComObject<KRecentFiles>::create();
        // Stored before load(), so a call back into recentFiles() from there gets this list and
        // doesn't start a second one.
        m_recentFiles.attach(files);
        files->_Create(this, this);
        files->load();
    }
    return m_recentFiles.get();
}

HRESULT KVApplication::queryService(const GUID &id, void **out)
{
    if (!out)
        return E_INVALIDARG;
    // The caller gets a reference of its own. While there are no settings, this id falls through
    // to E_NOINTERFACE, which leaves out unwritten.
    if (id == iidOf<IKSettings>() && m_settings) {
        m_settings->AddRef();
        *out = m_settings.get();
        return S_OK;
    }
    static const GUID presentations = guidFromText("E27B42C2-377A-4F02-8F59-3ACCC23999B5");
    if (id == iidOf<vynoldapi::Presentations>() || id == presentations)
        return get_Presentations(reinterpret_cast<vynoldapi::Presentations **>(out));
    return E_NOINTERFACE;
}

HRESULT KVApplication::automationApplication(IUnknown **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = static_cast<IKCoreObject *>(this);
    AddRef();
    return S_OK;
}

template <class... Infos> static void registerShareInfos(GlobalFilterMgr *manager)
{
    const auto insert = [manager](IFilterShareInfo *info) {
        manager->insertFilterShareInfo(info->type(), info);
        // Gives up the reference from create(), so the info lives on only by what the manager
        // holds.
        info->Release();
    };
    (insert(KComObject<Infos>::create()), ...);
}

GlobalFilterMgr *KVApplication::getGlobalFilterMgr()
{
    if (!m_filterManager) {
        m_filterManager = std::make_unique<GlobalFilterMgr>();
        registerShareInfos<SelecttoolShareInfo, FmtPainterShareInfo, TextFmtPainterShareInfo,
            VynSlideFormatPainterShareInfo, CommonCreateShareInfo,
            ConnectorCreateShareInfo, CurveCreateShareInfo, FreeCurveCreateShareInfo, LineCreateShareInfo,
            CalloutCreateShareInfo, PolygonCreateShareInfo, TextBoxCreateShareInfo, PlaceholderCreateShareInfo, DrawTableShareInfo, DrawInkShareInfo, SignatureAddShareInfo,
            OsrShareInfo, KAnimationPainterShareInfo, KTextBoxSampleFilterShareInfo>(m_filterManager.get());
    }
    return m_filterManager.get();
}

void *KVApplication::getImageCacheMgr()
{
    if (!m_imageCache)
        m_imageCache = std::make_unique<drawing::VisualImageCacheManager>();
    // Callers get an untyped pointer and must cast it to exactly drawing::VisualImageCacheManager,
    // the type it had here.
    return m_imageCache.get();
}

// ---- Shell ----

tv_stdptr<IKShellService> KVApplication::shellService() const
{
    return zbase::queryInterface<IKShellService>(showsAlerts() ? m_shell : nullptr);
}

int KVApplication::showMessageBox(const QString &text, uint32_t flags)
{
    const auto shell = shellService();
    // 0 tells that no box was shown, because alerts are off or no shell service could be had.
    return shell ? shell->MessageBoxA(wstr(text), nullptr, flags) : 0;
}

// ---- What is active ----

IKCoreObjects *KVApplication::mainWindows()
{
    return m_mainWindows.get();
}

IKCoreObjects *KVApplication::windows()
{
    return m_windows.get();
}

IKMainWindow *KVApplication::activeMainWindow()
{
    return m_mainWindows ? m_mainWindows->activeWindow() : nullptr;
}

IKWindow *KVApplication::activeWindow()
{
    return Front::get().window();
}

IKDocument *KVApplication::activeDocument()
{
    return activePresentation();
}

KVPresentation *KVApplication::activePresentation()
{
    IKWindow *window = activeWindow();
    return window ? dynamic_cast<KVPresentation *>(window->GetPresentation()) : nullptr;
}

IKView *KVApplication::activeView()
{
    IKWindow *window = activeWindow();
    return window ? window->GetActiveView() : nullptr;
}

IKCoreObject *KVApplication::activeSelection()
{
    IKView *view = activeView();
    // The smart pointer made here lets go at the end of the statement. The caller gets an
    // uncounted pointer, good only while something else holds the selection. No window, view or
    // selection gives null.
    return zbase::queryInterface<IKCoreObject>(view ? view->GetSelection() : nullptr).get();
}

void KVApplication::addLivePresentation(KVPresentation *presentation)
{
    m_livePresentations.push_back(presentation);
    m_exitMonitor.documentAdded(presentation);
}

/// A drive can be taken out only while no program stands in one of its folders, as one does that was started there.
static void releaseRemovableCurrentDirectory(const QString &closed, const std::vector<KVPresentation *> &open)
{
    const QString folder = QDir::currentPath();
    const bool isRemovable = folder.startsWith(QLatin1String("/media/")) || folder.startsWith(QLatin1String("/run/media/"));
    // Only the folder itself counts: standing in /media/usb, a file /media/usb/a matches, but
    // /media/usb/sub/b doesn't. Another open presentation that matches keeps the program where it
    // is.
    const auto isHere = [&](const QString &path) { return QFileInfo(path).path() == folder; };
    if (isRemovable && isHere(closed)
        && std::none_of(open.begin(), open.end(), [&](const KVPresentation *other) { return isHere(other->fullPath()); }))
        QDir::setCurrent(zrt::dirs::documents());
}

bool KVApplication::removeLivePresentation(KVPresentation *presentation)
{
    const auto found = std::find(m_livePresentations.begin(), m_livePresentations.end(), presentation);
    if (found == m_livePresentations.end())
        return false;
    // Must precede the folder check below: were the closed presentation still in the list, it
    // would count as an open one in that folder, and the program would stay there. Its path is
    // still read, so it must be alive during this call.
    m_livePresentations.erase(found);
    m_exitMonitor.documentRemoved(presentation);
    releaseRemovableCurrentDirectory(presentation->fullPath(), m_livePresentations);
    return true;
}
