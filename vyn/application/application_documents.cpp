// How presentations come into the program and into its windows.
#include "core/app/dialog/message_box.h"
#include "core/base/filter_medium.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/script_objects.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/content/shown_view.h"
#include "vyn/model/document/presentation.h"

#include <QApplication>
#include <QFileInfo>
#include <QScreen>

using zbase::adoptPtr;
using zbase::tv_stdptr;

namespace {

/// The program doesn't end because a document that couldn't be made goes away again.
class StayAlive {
public:
    // Locks the application for as long as this object lives. Declare it before the pointer to the
    // presentation: locals go in reverse order, so the presentation is released while the lock
    // still holds. A copy would unlock twice, hence the deleted constructor.
    explicit StayAlive(KVApplication *application)
        : m_application(application)
    {
        m_application->lockApplication(true, false);
    }
    ~StayAlive() { m_application->lockApplication(false, false); }
    StayAlive(const StayAlive &) = delete;

private:
    KVApplication *const m_application;
};

}

// ---- New ones ----

HRESULT KVApplication::NewFreeDocument(const NewDocumentArgs &args, KVPresentation **out)
{
    // The presentation made here is live and numbered but not yet in m_presentations and in no
    // main window. NewDocument() does that part.
    const PerfProxy::KEnvState measured("KVApplication::NewFreeDocument");
    const StayAlive alive(this);
    const auto made = adoptPtr<KVPresentation>(scriptObjects().presentation());
    HRESULT hr = made->initMembers(this);
    addLivePresentation(made.get());
    made->setDocumentNumber(args.number ? args.number : nextNewDocumentNumber());
    if (SUCCEEDED(hr))
        hr = made->New(args.withWindow);
    // A half-made presentation needs Destroy() before its last reference goes. The caller's
    // pointer isn't touched on this path.
    if (FAILED(hr)) {
        made->Destroy();
        return hr;
    }
    // The local pointer gives up its reference on return, so the caller needs one of its own.
    made->AddRef();
    *out = made.get();
    return S_OK;
}

HRESULT KVApplication::NewDocument(const NewDocumentArgs &args, KVPresentation **out, bool force)
{
    int16_t cancel = 0;
    // Listeners get the address of cancel and refuse by writing a nonzero value there. The refusal
    // counts when the notification itself returns true and the caller didn't force the new
    // document.
    zavNotify question(NotifyBeforeNewDocument, this, reinterpret_cast<ZVALUE>(&cancel));
    if (FireCoreNotify(&question) && cancel && !force)
        return E_FAIL;
    tv_stdptr<KVPresentation> made;
    const HRESULT hr = NewFreeDocument(args, made.put());
    if (FAILED(hr))
        return hr;
    // The order matters to listeners: when NotifyNewDocument arrives, the presentation is already
    // in the collection and, if wanted, in its windows.
    m_presentations->addItem(made.get());
    if (args.withWindow)
        _AddWindows(args.targetWindow, made.get(), args.activate);
    zavNotify complete(NotifyNewDocument, made.get());
    made->FireCoreNotify(&complete);
    ImportExtDataHandlers();
    if (out)
        *out = made.detach();
    return S_OK;
}

// ---- From files ----

HRESULT KVApplication::OpenFreeDocument(VynOpenArgs &args, KVPresentation **out)
{
    const PerfProxy::KEnvState measured("KVApplication::OpenFreeDocument");
    // Failure is noted first, so that the early return below leaves a true status in args.
    args.status = E_FAIL;
    if (!args.source)
        return E_FAIL;
    const StayAlive alive(this);
    const bool isFile = args.source->kind == MediumFile;
    const QString path = isFile ? bstrToQString(args.source->name) : QString();
    constexpr int OpenOperation = 33;
    const QByteArray extension = '.' + QFileInfo(path).suffix().toUtf8();
    // EnterOp and LeaveOp must stay a pair with the same operation and extension. That is why
    // failures in between are carried along in hr instead of returning at once. For
    // "talk.old.pptx" the extension is ".pptx", and for a source that is no file it is just ".".
    KExceptExitOpChecker::getInstance()->EnterOp(OpenOperation, extension.constData(), nullptr);

    // A presentation that the caller brings in args.document is used in place of a new one, and
    // the field is emptied as it is taken.
    const auto opened = args.document ? tv_stdptr<KVPresentation>(std::exchange(args.document, nullptr))
                                      : adoptPtr<KVPresentation>(scriptObjects().presentation());
    // One that was brought along may have its core document already and must not be set up a
    // second time.
    HRESULT hr = opened->coreDocument() ? S_OK : opened->initMembers(this);
    addLivePresentation(opened.get());
    opened->setDocumentNumber(args.documentNumber ? args.documentNumber : nextNewDocumentNumber());
    if (SUCCEEDED(hr) && isFile) {
        zavNotfiyArg1<const WCHAR *> notify(NotifyPathToOpen, this, args.source->name);
        // A listener that returns false stops the opening with E_ABORT. This question is for
        // files, as it carries their path, while the next one is asked for other sources as well.
        hr = FireCoreNotify(&notify) ? S_OK : E_ABORT;
    }
    zavNotify before(NotifyBeforeOpen, opened.get(), reinterpret_cast<ZVALUE>(static_cast<zavOpenNotify *>(&args)));
    if (SUCCEEDED(hr) && !opened->FireCoreNotify(&before))
        hr = E_ABORT;
    // After an earlier failure nothing is read, and that failure becomes the status.
    args.status = FAILED(hr) ? hr : opened->openDocument(args);
    KExceptExitOpChecker::getInstance()->LeaveOp(OpenOperation, extension.constData());

    // S_OK hands out the presentation just opened. For S_FALSE the new one is destroyed and the
    // one already open under that path is handed out, if it is found. With a failure the caller
    // gets null.
    tv_stdptr<KVPresentation> result(opened.get());
    if (args.status != S_OK) {
        opened->Destroy();
        result = args.status == S_FALSE ? m_presentations->findByPath(path) : nullptr;
    }
    *out = result.detach();
    return args.status;
}

/// A file tells how people left it: among all slides, with its notes, or with its slides as large as they wanted.
static void showAsLeft(KVPresentation *presentation)
{
    KVDocumentWindow *window = presentation->documentWindows()->GetCount() ? static_cast<KVDocumentWindow *>(presentation->documentWindows()->itemAt(0)) : nullptr;
    if (!window)
        return;
    // The slide sorter and the notes page come before the zoom. Otherwise a stored 150 is set as
    // it is, while 0 and 100 leave the window with its own zoom.
    const ShownView last = lastViewOf(presentation->coreDocument());
    tv_stdptr<vynoldapi::View> slides;
    // 100 % is what programs write that know nothing of windows.
    if (last.type == ViewType::SlideSorter || last.type == ViewType::NotesPage)
        window->showViewType(last.type);
    else if (last.zoom > 0 && last.zoom != 100 && SUCCEEDED(window->get_View(slides.put())) && slides)
        slides->put_Zoom(last.zoom);
}

HRESULT KVApplication::OpenDocument(VynOpenArgs &args, KVPresentation **out)
{
    const PerfProxy::KEnvState measured("KVApplication::OpenDocument");
    tv_stdptr<KVPresentation> opened;
    const HRESULT hr = OpenFreeDocument(args, opened.put());
    // S_FALSE can come without a presentation when the path isn't found among the open ones. It is
    // turned into E_FAIL, so success means that there is something to hand out.
    if (!opened)
        return FAILED(hr) ? hr : E_FAIL;
    if (hr == S_FALSE) {
        // An open presentation without windows stays that way unless the caller wants a window.
        if (args.withWindow || opened->documentWindows()->GetCount())
            showAgain(opened.get());
    } else {
        // First the collection, then the windows, then the view that the file remembers, which
        // needs a window to be shown in. The notifications come last and find all of this done.
        m_presentations->addItem(opened.get());
        if (args.withWindow) {
            _AddWindows(args.targetWindow, opened.get(), args.activate);
            showAsLeft(opened.get());
        }
        args.registered = true;
        opened->OnLoadCompleted();
        ImportExtDataHandlers();
        // The blank presentation goes after the opened one has been put into its windows.
        if (args.withWindow)
            m_presentations->closeReplaceableBlank();
        ZavBackupNotify path(opened.get(), wstr(opened->fullPath()));
        opened->FireCoreNotify(&path);
        zavNotify after(NotifyAfterOpen, opened.get(), reinterpret_cast<ZVALUE>(static_cast<zavOpenNotify *>(&args)));
        opened->FireCoreNotify(&after);
    }
    // S_FALSE ends here: callers see S_OK whether the file was opened now or was open before.
    args.status = S_OK;
    if (out)
        *out = opened.detach();
    return S_OK;
}

HRESULT KVApplication::openAddIn(const QString &path, bool quiet)
{
    static const NamedText already { "There is already an open addin named %1" },
        failed { "Sorry, you can not load the %1 add-in for some reason." };
    tv_stdptr<vynoldapi::AddIns> addIns;
    tv_stdptr<vynoldapi::AddIn> addIn;
    HRESULT hr = forScripts(this)->get_AddIns(addIns.put());
    // The count from before tells whether Add() made a new entry. Without a new one, a refusal
    // further down must not remove an entry that was there earlier.
    const uint32_t before = addIns ? addIns->GetCount() : 0;
    if (SUCCEEDED(hr))
        hr = addIns->Add(zbase::tv_bstr(path).get(), addIn.put());
    int32_t isLoaded = 0;
    // This is asked before put_Loaded(), so it means that the add-in was running already, and the
    // message depends on that.
    if (addIn)
        addIn->get_Loaded(&isLoaded);
    if (SUCCEEDED(hr) && !isLoaded)
        hr = addIn->put_Loaded(1);
    // Else the refused one would run for the next of that name, wherever that lies.
    if (hr == E_ACCESSDENIED && addIns->GetCount() > before)
        addIns->Remove(KVariant(QFileInfo(path).completeBaseName()));
    // Who refused its macros knows why it isn't there.
    const NamedText *text = isLoaded ? &already : FAILED(hr) && hr != E_ACCESSDENIED ? &failed : nullptr;
    // quiet holds back the message but not the result. Success comes back as S_FALSE and not as
    // S_OK, since no presentation was opened.
    if (text && !quiet)
        showMessageBox(withNames(text->text(), { QFileInfo(path).completeBaseName() }), BoxInformation);
    return FAILED(hr) ? hr : S_FALSE;
}

void KVApplication::ImportExtDataHandlers()
{
    const PerfProxy::KEnvState measured("KVPresentation::ImportExtDataHandlers");
    // An index with a fresh size() each time survives handlers that are added during the loop,
    // where an iterator might not.
    for (size_t i = 0; i < m_extDataHandlers.size(); ++i) // more may come meanwhile
        m_extDataHandlers[i]->importExtData();
}

// ---- Into windows ----

/// Nothing comes before a talk: what programs open meanwhile waits behind it.
static bool isSomebodySpeaking()
{
    // The talk counts while one of the program's windows is active. Once people have gone to
    // another program, new windows may come forward again.
    IKVynWindow *front = Front::get().window();
    return front && front->GetWindowKind() == KVSlideShowWindow::FullScreenShow && QApplication::activeWindow();
}

/// The file was open already.
void KVApplication::showAgain(KVPresentation *presentation)
{
    // There are three cases: no window at all, so a new one is made; a window that stands in no
    // main window, so it is put into one; or a window in its place, which is shown and brought to
    // the front.
    vynoldapi::DocumentWindow *window = presentation->documentWindows()->activeWindow();
    if (!window) {
        presentation->NewWindow(nullptr);
    } else if (!window->GetMainWindow()) {
        _AddWindows(nullptr, presentation, true);
    } else {
        window->SetDisplayState(1);
        if (!isSomebodySpeaking())
            Front::get().bringWithMainWindow(window);
    }
}

void KVApplication::showWindow(IKVynMainWindow *main, vynoldapi::DocumentWindow *window, bool activate)
{
    const auto add = [window](IKCoreObjects *windows) {
        KObjectNode *node = windows ? windows->objectNode() : nullptr;
        // Missing collections and nodes of another kind are passed over without an error.
        if (auto *collection = dynamic_cast<KCoreObjectVectorBase *>(node))
            collection->addItem(window);
    };
    add(main->windows());
    add(m_windows.get());
    add(m_globalWindows.get());
    window->SetDisplayState(1);
    main->SetUse(IKVynMainWindow::InUse);
    if (activate && !isSomebodySpeaking())
        window->Activate();
    // The titles number the windows of a presentation.
    if (auto *presentation = dynamic_cast<KVPresentation *>(window->GetPresentation()))
        presentation->NotifyDocumentWindows();
}

HRESULT KVApplication::moveWindow(KVDocumentWindow *window, IKVynMainWindow *target)
{
    // The window leaves a collection below, so a reference is held until the move is over.
    const tv_stdptr<KVDocumentWindow> alive(window);
    // The source is read before showWindow() puts the window into the target, as afterwards the
    // old place might not be known.
    IKMainWindow *source = window->GetMainWindow();
    if (!target || source == target)
        return target ? S_FALSE : E_INVALIDARG;
    // First it stands there, then it goes here: a window in no main window would lose its widgets.
    showWindow(target, window, false);
    // The window leaves the list of its old main window but stays in m_windows and
    // m_globalWindows, which span all main windows.
    if (auto *windows = dynamic_cast<KCoreObjectVectorBase *>(source && source->windows() ? source->windows()->objectNode() : nullptr))
        windows->removeItem(static_cast<vynoldapi::DocumentWindow *>(window));
    return window->Activate();
}

HRESULT KVApplication::moveToNewWindow(KVDocumentWindow *window)
{
    // A window that stands nowhere yet takes the active main window as the model for size and
    // place.
    IKMainWindow *source = window->GetMainWindow() ? window->GetMainWindow() : activeMainWindow();
    tv_stdptr<IKVynMainWindow> target;
    const HRESULT result = source ? m_mainWindows->NewMainWindow(IKVynMainWindow::DocumentMainWindow, target.put()) : E_FAIL;
    if (FAILED(result))
        return result;
    const auto rectOf = [](IKMainWindow *main) {
        QPoint corner;
        QSize size;
        main->GetPosition(&corner.rx(), &corner.ry());
        main->GetSize(&size.rwidth(), &size.rheight());
        return QRect(corner, size);
    };
    // The screens that remain are those on which no other main window has its center and no slide
    // show has its corner. The target is left out of the count, as it has no place of its own yet.
    QList<QScreen *> free = QGuiApplication::screens();
    for (uint32_t i = 0; i < m_mainWindows->GetCount(); ++i) {
        if (m_mainWindows->itemAt(i) != target)
            free.removeOne(QGuiApplication::screenAt(rectOf(m_mainWindows->itemAt(i)).center()));
    }
    for (uint32_t i = 0; i < m_slideShowWindows->GetCount(); ++i) {
        QPoint corner; // of a display that the audience looks at
        m_slideShowWindows->itemAt(i)->GetPosition(&corner.rx(), &corner.ry());
        free.removeOne(QGuiApplication::screenAt(corner));
    }
    constexpr int Beside = 40;
    QRect place = rectOf(source);
    QScreen *screen = free.isEmpty() ? QGuiApplication::screenAt(place.center()) : free.first();
    // On a free screen whose usable area starts at (1920, 0), the window goes to (1960, 40). With
    // no free screen it goes 40 pixels right of and below the source: from (100, 100) to (140,
    // 140).
    place.moveTopLeft((free.isEmpty() ? place.topLeft() : screen->availableGeometry().topLeft()) + QPoint(Beside, Beside));
    // The part that would stick out is cut off, less a margin of 40. On a usable area of 1920 x
    // 1040 at the origin, a window of 1900 x 1000 at (40, 40) shrinks to 1840 x 960. Without a
    // screen under the source's center nothing is cut.
    if (screen)
        place &= screen->availableGeometry().adjusted(0, 0, -Beside, -Beside);
    target->SetSize(place.width(), place.height());
    target->SetPosition(place.x(), place.y());
    target->SetDisplayState(1);
    // The target has its size and place before the window comes in.
    return moveWindow(window, target.get());
}

void KVApplication::spreadWindows()
{
    const bool isApart = m_settings->number(Setting::ShowWindowInTaskbar) > 0;
    const auto main = documentMainWindow();
    // Each move activates the window that was moved, so the one in front is remembered here and
    // activated again at the end.
    const tv_stdptr<vynoldapi::DocumentWindow> front(appWindows()->frontWindow());
    for (uint32_t i = 0; main && i < m_windows->GetCount(); ++i) {
        auto *window = static_cast<KVDocumentWindow *>(m_windows->itemAt(i));
        // A window moves out while its main window holds more than one. Of three together, two
        // leave and the last stays. In the other mode all go to one main window, and those already
        // there are left alone by moveWindow().
        IKMainWindow *own = window->GetMainWindow();
        if (!isApart)
            moveWindow(window, main.get());
        else if (own && own->windows() && own->windows()->GetCount() > 1)
            moveToNewWindow(window);
    }
    if (front)
        front->Activate();
}

void KVApplication::_AddWindows(IKMainWindow *target, KVPresentation *presentation, bool activate)
{
    const PerfProxy::KEnvState measured("_AddWindows");
    KVDocumentWindows *windows = presentation->documentWindows();
    if (!windows->GetCount())
        return;
    // A missing target, or one that is no IKVynMainWindow, is replaced by the main window for
    // documents.
    tv_stdptr<IKVynMainWindow> main(dynamic_cast<IKVynMainWindow *>(target));
    if (!main)
        main = documentMainWindow();
    if (!main)
        return;
    // Of several windows, the first is the one that gets activated.
    for (uint32_t i = 0; i < windows->GetCount(); ++i)
        showWindow(main.get(), windows->itemAt(i), activate && !i);
    // With a taskbar entry for each window, the main window should hold no strangers. If it held
    // one window and this presentation brings one, 2 > 1 sends the new one to a main window of its
    // own.
    if (m_settings->number(Setting::ShowWindowInTaskbar) > 0 && main->windows()->GetCount() > windows->GetCount())
        moveToNewWindow(static_cast<KVDocumentWindow *>(windows->itemAt(0)));
}
