/*
 * Ties one open presentation together: its data layer, model, undo history, windows, events,
 * backups and services asked for by interface id. Setup runs from initMembers through initModel
 * and opens the event host last; _OnDestroy takes things down with the model and data layer near
 * the end. Edits reach documentEdited and undo or redo reaches historyMoved, and both end in
 * tellSaved, which holds the saved state and spreads the news of it. Further methods turn model
 * changes into presentation events. Several helpers are made at first request and kept until
 * _OnDestroy, and many getters check m_model because it is null before initModel and after the
 * teardown.
 */
#include "vyn/application/presentation/presentation.h"

#include "core/base/real_path.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "core/runtime/log.h"
#include "core/runtime/freed_memory.h"
#include "core/runtime/services.h"
#include "core/store/data_layer.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/collections/extra_colors.h"
#include "vyn/api/interfaces/document_faces.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/panes/pane.h"

#include <QDir>
#include <QFile>

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

// The cast names one base, so that event hosts, the permission object and the Closing event get
// the same IUnknown pointer for this presentation.
static IUnknown *identity(KVPresentation *presentation)
{
    return static_cast<IKCoreObject *>(presentation);
}

vynoldapi::_Presentation *forScripts(KVPresentation *presentation)
{
    return dynamic_cast<vynoldapi::_Presentation *>(presentation);
}

KVPresentation::KVPresentation()
    : m_events(identity(this))
    , m_transactionListeners(identity(this))
    , m_undo(this)
    , m_viewStates([this] { return dynamic_cast<IUiStateOwner *>(m_windows ? m_windows->activeWindow() : nullptr); })
    , m_autoSave(this)
    , m_saving(std::make_unique<KPresentationSaving>(this))
    , m_format(FormatPptx)
{
}

KVPresentation::~KVPresentation()
{
    giveMemoryBack();
}

KVApplication *KVPresentation::application() const
{
    return dynamic_cast<KVApplication *>(m_application);
}

// A failure in initModel returns early, before windows, colours and permission exist and while
// m_settingUp and the event host are left as they were.
HRESULT KVPresentation::initMembers(KVApplication *application)
{
    _Create(application, application);
    const HRESULT hr = initModel();
    if (FAILED(hr))
        return hr;

    m_windows.attach(KComObject<KVDocumentWindows>::create());
    m_windows->_Create(application, this);
    m_showWindows.attach(KComObject<KVAppSlideShowWindows>::create());
    m_showWindows->_Create(application, this);
    tv_stdptr<IKMruColors> colors;
    m_model->createMruColors(colors.put());
    m_extraColors.attach(KComObject<KVExtraColors>::create());
    m_extraColors->init(application, this, colors.get());
    // The permission object is optional: if it can't be created, setup goes on and m_permission
    // stays null, which later users of it have to check.
    if (SUCCEEDED(zav_CreatePermission(m_permission.put())))
        m_permission->Bind(application, identity(this));
    m_viewStates.attach(&m_undo, &m_transactionListeners);
    m_settingUp = false;
    m_events.open();
    return S_OK;
}

// Layer, undo and model are made in this order because the other two are built on the layer. The
// first failure skips the remaining steps and is returned, so m_model can still be null when
// _OnDestroy runs.
HRESULT KVPresentation::initModel()
{
    HRESULT hr = _zav_CreateDataLayer(m_layer.put());
    if (SUCCEEDED(hr))
        hr = m_undo.init(m_layer.get());
    if (SUCCEEDED(hr))
        hr = KPresentation::create(m_layer.get(), m_model.put());
    if (FAILED(hr))
        return hr;
    IKSettings *settings = application()->settings();
    constexpr int FewestSteps = 3, MostSteps = 150, UsualSteps = 30;
    int steps = settings->number(Setting::MaxUndoStep);
    // A number outside 3 to 150 becomes 30 and is written back to the settings: 2 and 200 both
    // turn into 30, while 3 and 150 are kept.
    if (steps < FewestSteps || steps > MostSteps)
        settings->SetValue(Setting::MaxUndoStep, steps = UsualSteps);
    m_undo.SetUndoLimit(steps);
    m_model->setDocument(this, this);
    m_model->setDocumentEventHost(&m_changeHost);
    m_slideLists.watch(m_model.get());
    return S_OK;
}

// ---- The end ----

KMediaGraphs &KVPresentation::media()
{
    // Made at the first request, so a presentation that never asks for media has no such object.
    if (!m_media)
        m_media = std::make_unique<KMediaGraphs>(this);
    return *m_media;
}

void KVPresentation::Destroy()
{
    // Ending the show or the teardown may drop the last other reference, so this one keeps the
    // object alive until the method returns.
    const tv_stdptr<KVPresentation> hold(this);
    if (m_player)
        ExitSlideShow();
    endPreview();
    KCoreObject::Destroy();
}

// The order matters here: windows, helpers and services go first because they work on the model,
// then the undo steps, then the model, and finally the layer below it.
void KVPresentation::_OnDestroy()
{
    KVApplication *application = this->application();
    // The answer is kept for the end of the method, since by then the presentation is no longer in
    // the application's list.
    const bool wasOpen = application->removeLivePresentation(this);
    m_events.close();
    m_events.FireEvent(PresentationEvent::Closing, reinterpret_cast<ZVALUE>(identity(this)));
    m_viewStates.detach();
    m_windows.reset();
    m_showWindows.reset();
    m_media.reset();
    m_extraColors.reset();
    m_printOptions.reset();
    m_permission.reset();
    m_protection.reset();
    m_rights.reset();
    m_services.clear();
    // The program may end while nobody can answer what becomes of the changes: they are offered at its next start.
    if (m_saved)
        m_autoSave.removeBackup();
    else if (!m_lastWindowNumber) // only a macro knew of it
        m_autoSave.putBackupAside();
    m_lock.release();
    // The model is missing if setup failed early. The undo object and the layer are still closed
    // below in that case.
    if (m_model) {
        // Files that are still being written need the rest of it now.
        m_saving->beforeChange();
        m_autoSave.beforeChange();
        // Steps to undo keep slides alive, which need the models.
        m_undo.reset();
        // QDir::rmpath removes the file's folder and then its parents for as long as they are
        // empty, so a folder that still holds another temporary file stays.
        for (const QString &path : m_model->tempFiles()) {
            QFile::remove(path);
            QDir().rmpath(QFileInfo(path).path());
        }
        // The model is cut off from the presentation before it is terminated, so that its last
        // changes are not reported to an object that is half taken down.
        m_model->setDocumentEventHost(nullptr);
        m_model->setDocument(nullptr, nullptr);
        dropPresentationCaches(m_model.get());
        m_model->terminate();
        m_model.reset();
    }
    m_undo.close();
    if (m_layer)
        m_layer->SetLoadState(2);
    m_layer.reset();
    // A presentation that never became open ends here, without the log entry and without asking
    // the application whether it can quit.
    if (!wasOpen) // given up while it was read
        return;
    KxLogger::writeOperation(this, QStringLiteral("closefile_SUCCEED"), true);
    application->TryToQuit();
}

// ---- Services ----

/// Faces in objects of their own. With a reference.
bool KVPresentation::queryPart(const GUID &id, void **out)
{
    // The caller gets its own reference and has to release it.
    const auto give = [out](auto *face) {
        *out = face;
        face->AddRef();
        return true;
    };
    if (id == iidOf<IPresentation>() && m_model)
        return give(static_cast<IPresentation *>(m_model.get()));
    if (id == iidOf<IPresentationEventHost>())
        return give(static_cast<IPresentationEventHost *>(&m_events));
    if (id == iidOf<ITransactionEventHost>())
        return give(static_cast<ITransactionEventHost *>(&m_transactionListeners));
    if (id == iidOf<IKTextTransactionTool>())
        return give(static_cast<IKTextTransactionTool *>(&m_undo));
    if (id == iidOf<IKTransactionTool>())
        return give(static_cast<IKTransactionTool *>(&m_undo));
    // QueryInterface adds the reference itself, so this branch and the next do not go through
    // give.
    if (id == iidOf<IPresentRightInfo>())
        return m_model && SUCCEEDED(m_model->QueryInterface(id, out));
    if (id == iidOf<oldapi::PresentationEx>() || id == iidOf<ISlideToImage>() || id == iidOf<IPrintServiceCreator>())
        return m_model && SUCCEEDED(keptService(id, out));
    return false;
}

// Sets the caller's pointer even when there is no object, so that it reads null next to E_FAIL and
// not some old value. On success the caller owns one reference.
template <class I> static HRESULT hand(I *object, void **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = object;
    if (!object)
        return E_FAIL;
    object->AddRef();
    return S_OK;
}

// Looks in a fixed order: ids with an answer of their own, then services made on demand, then the
// permission information, and last the interfaces of the presentation itself. The first match
// decides.
HRESULT KVPresentation::GetDocumentService(const GUID &id, void **out)
{
    // Two collections answer the same interface, so they have ids of their own here.
    static constexpr struct {
        GUID id;
        int kind;
    } propertyServices[] = {
        { guidFromText("EB79C903-8682-426F-9601-4EC071FA5796"), BuiltinProperties },
        { guidFromText("B166CA03-1D36-4D07-903A-F581D14483B9"), CustomProperties },
        { guidFromText("7A575FB1-083B-4102-A8AE-AC348240902B"), FurtherProperties },
    };
    for (const auto &service : propertyServices) {
        if (id == service.id)
            return hand(properties(service.kind), out);
    }
    static const GUID objectFactory = guidFromText("A8028372-5E79-42DA-918F-D17C2E1D660C");
    if (id == objectFactory && m_model)
        return m_model->getDrawingDataManager(reinterpret_cast<IKDrawingDataMgr **>(out));
    static const GUID passwords = guidFromText("4E08F133-114D-4DDC-ACB7-0544656F854F");
    if (id == passwords && out && m_model)
        return m_model->getCryptDocument(reinterpret_cast<IUnknown **>(out));
    if (id == iidOf<IKApplication>())
        return hand(static_cast<IKApplication *>(application()), out);
    if (id == iidOf<IKAutoSaveCallBack>())
        return hand(static_cast<IKAutoSaveCallBack *>(&m_autoSave), out);
    // A missing permission object is answered with E_NOINTERFACE, where hand would give E_FAIL for
    // a null pointer.
    if (id == iidOf<IKPermission>())
        return m_permission ? hand(m_permission.get(), out) : E_NOINTERFACE;
    if (id == iidOf<IKPresDocumentProtection>() || id == iidOf<IKDocumentProtection>())
        return hand(&protection(), out);
    if (id == iidOf<IKAdvRightEventFire>())
        return m_rights ? hand(m_rights.get(), out) : E_NOINTERFACE;
    if (id == iidOf<vynoldapi::ExtraColors>())
        return get_ExtraColors(reinterpret_cast<vynoldapi::ExtraColors **>(out));
    // E_NOINTERFACE means that the search goes on. Any other failure, such as a service that could
    // not be set up, is returned as it is and is not hidden by a later lookup.
    HRESULT hr = out && m_model ? keptService(id, out) : E_NOINTERFACE;
    // Permission information is offered from here only while the permission object reports
    // protection.
    if (hr == E_NOINTERFACE && id == iidOf<IKPermissionInformation>() && m_permission && m_permission->IsProtected())
        hr = m_permission->QueryInterface(id, out);
    return hr == E_NOINTERFACE ? QueryInterface(id, out) : hr;
}

// Makes a service at the first request for its id and answers later requests from the same object,
// so state held in the service lasts between calls. A failed creation is not stored, and the next
// request tries again.
HRESULT KVPresentation::keptService(const GUID &id, void **out)
{
    const auto known = std::find_if(m_services.begin(), m_services.end(), [&id](const auto &own) { return own.first == id; });
    if (known != m_services.end())
        return known->second->QueryInterface(id, out);
    const DocumentServiceMaker make = documentService(id);
    tv_stdptr<IUnknown> service;
    const HRESULT hr = make ? make(this, service.putVoid()) : E_NOINTERFACE;
    if (FAILED(hr))
        return hr;
    // Stored before the interface is asked for, so the list holds a reference of its own until
    // _OnDestroy clears it.
    m_services.emplace_back(id, service);
    return service->QueryInterface(id, out);
}

// Returns a reference and creates the object if needed, so GetDocumentService can hand it out
// without a null check.
KPresDocProtection &KVPresentation::protection()
{
    if (!m_protection)
        m_protection.attach(KComObject<KPresDocProtection>::create(this));
    return *m_protection;
}

// Null without a model, which hand then reports as E_FAIL.
IKDocumentProperties *KVPresentation::properties(int kind) const
{
    return m_model ? m_model->documentProperties(kind) : nullptr;
}

IPresentation *KVPresentation::model()
{
    return m_model.get();
}

AbstractRootModel *KVPresentation::GetDocumentLayer()
{
    return m_model.get();
}

bool KVPresentation::isXmlFormat()
{
    return isXmlPackage(m_format);
}

// The flag and the notice shown for it change together; setting m_readOnly alone would leave a
// stale notice.
HRESULT KVPresentation::SetReadOnly(int readOnly)
{
    m_readOnly = readOnly != 0;
    if (m_readOnly)
        m_notices.add(KPresentationNotices::ReadOnly);
    else
        m_notices.remove(KPresentationNotices::ReadOnly);
    return S_OK;
}

// Calls nest: after two EnterBusy calls, one LeaveBusy still leaves the count at 1.
HRESULT KVPresentation::EnterBusy()
{
    ++m_busy;
    return S_OK;
}

HRESULT KVPresentation::LeaveBusy()
{
    // A LeaveBusy without its EnterBusy stops at 0, so a later EnterBusy still counts from there.
    m_busy = qMax(0, m_busy - 1);
    return S_OK;
}

// ---- Changes ----

void KVPresentation::setSaved(bool saved)
{
    // Moves the mark in the undo history as well as the flag. Code that merely steps through the
    // history calls tellSaved, so that the mark stays where it is.
    if (saved)
        m_undo.setSavedMark(m_undo.newestSerial());
    else
        m_undo.removeSavedMark();
    tellSaved(saved);
}

/// In its folder, as people do it in their file manager.
static bool isOnlyRenamed(const KnownFile &file)
{
    // Looks for a file of the same size first and gathers further facts just for those. Subfolders
    // are not searched, so a file moved to another folder does not count as renamed.
    const QFileInfoList all = QFileInfo(file.path()).dir().entryInfoList(QDir::Files | QDir::Hidden);
    return std::any_of(all.begin(), all.end(), [&](const QFileInfo &other) { return other.size() == file.facts().size && FileFacts::of(other.filePath()).isSameFile(file.facts()); });
}

// Turns a saved presentation into an unsaved one when its file was changed or has gone. If
// talk.pptx became old.pptx in the same folder, it stays saved. Nothing is checked without a file
// or without steps to undo.
void KVPresentation::noticeLostFile()
{
    if (!m_saved || !hasFile() || !m_undo.GetUndoCount())
        return;
    const KnownFile::State now = m_lock.file().look();
    if (now == KnownFile::Changed || (now == KnownFile::Missing && !isOnlyRenamed(m_lock.file())))
        setSaved(false);
}

void KVPresentation::tellSaved(bool saved)
{
    // Repeated calls with the same state end here, so listeners hear of real changes only.
    if (m_saved == saved)
        return;
    // Set before anyone is told, so a listener that reads the state sees the new one.
    m_saved = saved;
    KExceptExitMonitor &monitor = application()->getExitMonitor();
    saved ? monitor.documentSaved(this) : monitor.documentModified(this);
    zavNotify notify(NotifySavedChanged, this);
    FireCoreNotify(&notify);
}

void KVPresentation::documentEdited(bool asSaved)
{
    // Counts up even for an edit that ends as saved, because the number stands for a change of
    // content and not for unsaved work.
    ++m_changes;
    if (asSaved)
        m_autoSave.MarkAutoSaved();
    setSaved(asSaved);
    if (!asSaved)
        application()->workChanged();
}

void KVPresentation::historyMoved(bool toSaved)
{
    ++m_changes;
    if (toSaved)
        m_autoSave.savedAt(m_changes); // a backup would bring back what was undone
    tellSaved(toSaved);
    // tellSaved is used above because setSaved(false) would remove the saved mark. Saved at step
    // 5, undone to 4 and redone to 5, the presentation must be recognised as saved again.
    if (!toSaved)
        application()->workChanged();
}

void KVPresentation::checkPageSize()
{
    float width = 0, height = 0;
    m_model->pageSetup()->getSlideWidth(&width);
    m_model->pageSetup()->getSlideHeight(&height);
    // Stores the new size and yields the old one. An old size that is not valid, like a default
    // QSizeF of -1 by -1, is replaced without an event; going from 960 by 540 to 720 by 540 fires
    // PageSize.
    const QSizeF size(width, height), before = std::exchange(m_pageSize, size);
    if (before.isValid() && before != size)
        m_events.FireEvent(PresentationEvent::PageSize, 0);
    int first = 1;
    m_model->pageSetup()->getFirstSlideNumber(&first);
    if (std::exchange(m_firstNumber, first) != first)
        m_events.FireEvent(PresentationEvent::SlideList, 0); // slides show theirs
}

void KVPresentation::slideChanged(ISlideBase *slide)
{
    // Whatever is neither master nor layout is reported as slide content.
    const int category = slide->getCategory();
    const uint32_t event = category == CategoryMaster ? PresentationEvent::Master
        : category == CategoryLayout                  ? PresentationEvent::Layout
                                                      : PresentationEvent::SlideContent;
    m_events.FireEvent(event, reinterpret_cast<ZVALUE>(slide));
}

void KVPresentation::themeChanged(ISlideBase *slide)
{
    zavNotfiyArg1<IUnknown *> notify(NotifyThemeChanged, this, slide);
    FireCoreNotify(&notify);
    // Listeners of the presentation events hear of a theme change too, as a change of the master,
    // layout or slide it belongs to.
    slideChanged(slide);
}

void KVPresentation::shapeChanged(IKShape *shape)
{
    // Null if the shape is on no slide; the plain Object event is then fired with a null slide.
    ISlideBase *slide = getSlideBase(dynamic_cast<AbstractModel *>(shape));
    uint32_t event = PresentationEvent::Object;
    // On a master the SlideContent bit is swapped for Master, while the other bits of Object stay
    // set.
    if (slide && slide->isMasterKind())
        event = (event & ~PresentationEvent::SlideContent) | PresentationEvent::Master;
    m_events.FireEvent(event, reinterpret_cast<ZVALUE>(slide));
}

void KVPresentation::groupRemoved()
{
    zavNotify notify(NotifyGroupRemoved, this);
    FireCoreNotify(&notify);
}

// ---- What it owns, for scripts ----

HRESULT KVPresentation::get_PrintOptions(vynoldapi::PrintOptions **result)
{
    // Refusing without a model also keeps the options from being made anew once the presentation
    // has been taken down.
    if (!result || !m_model)
        return result ? E_FAIL : E_INVALIDARG;
    if (!m_printOptions) {
        m_printOptions.attach(zbase::KComObject<KVPrintOptions>::create());
        m_printOptions->init(this);
    }
    return handOut<vynoldapi::PrintOptions>(m_printOptions.get(), result);
}

HRESULT KVPresentation::get_ExtraColors(vynoldapi::ExtraColors **result)
{
    return handOut<vynoldapi::ExtraColors>(m_extraColors.get(), result, S_OK);
}

HRESULT KVPresentation::get_Permission(IUnknown **result)
{
    return handOut<IUnknown>(m_permission.get(), result, E_FAIL);
}

HRESULT KVPresentation::HasHiddenSlide(int *out)
{
    if (!out || !m_model)
        return out ? E_FAIL : E_INVALIDARG;
    *out = 0;
    // Stops at the first hidden slide or where item returns null after the last one. With the
    // third slide hidden, items 0, 1 and 2 are read and no more; without slides the answer stays
    // 0.
    for (int i = 0; ISlide *slide = *out ? nullptr : m_model->slides()->item(i); ++i)
        *out = slide->isHidden();
    return S_OK;
}

void KVPresentation::setFullPath(const QString &path)
{
    if (path != m_path)
        m_exportPath.clear(); // the next customer's PDF must not replace the last one's
    m_path = path;
    if (hasFile())
        realPath(path); // which is known from then on
    tv_stdptr<IKDrawingDataMgr> data;
    if (m_model && SUCCEEDED(m_model->getDrawingDataManager(data.put()))) {
        // Pictures get the folder of the file, /home/a for /home/a/talk.pptx, or an empty one
        // while there is no file.
        static_cast<drawing::PictureStore *>(data->pictureStore())->setFolder(hasFile() ? QFileInfo(path).path() : QString());
        drawing::linkFolderOf(data->pictureStore()).setOfStrangers(false); // its folder tells
    }
}

// left(-1) keeps the whole string and left(0) empties it, so /home/a/talk.pptx gives /home/a, and
// a presentation without a file gives an empty path.
HRESULT KVPresentation::GetPath(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(m_path.left(m_path.lastIndexOf(QLatin1Char('/'))).left(hasFile() ? -1 : 0));
    return S_OK;
}

// Without a slash lastIndexOf gives -1, so mid starts at 0 and the whole string is the name.
HRESULT KVPresentation::GetName(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(m_path.mid(m_path.lastIndexOf(QLatin1Char('/')) + 1));
    return S_OK;
}

HRESULT KVPresentation::BeginScriptTransaction()
{
    const HRESULT hr = m_undo.StartTrans(1);
    // Adds 1 on success and 0 on failure, so a transaction that did not start can't be committed
    // later.
    m_scriptTransactions += SUCCEEDED(hr);
    return hr;
}

HRESULT KVPresentation::CommitScriptTransaction()
{
    // Without this check a script could close a transaction that it had not begun through
    // BeginScriptTransaction.
    if (!m_scriptTransactions)
        return E_UNEXPECTED;
    // Lowered before the commit and whatever its result, which is why the loop in
    // commitScriptTransactions comes to an end even if a commit fails.
    --m_scriptTransactions;
    return m_undo.CommitTrans(u"API TRANS", CommitStep, 0);
}

HRESULT KVPresentation::RollbackScriptTransaction()
{
    if (!m_scriptTransactions)
        return E_UNEXPECTED;
    --m_scriptTransactions;
    return m_undo.Rollback();
}

// Closes what scripts left open: with a count of 2 it commits twice, and with 0 it does nothing.
void KVPresentation::commitScriptTransactions()
{
    while (m_scriptTransactions)
        CommitScriptTransaction();
}
