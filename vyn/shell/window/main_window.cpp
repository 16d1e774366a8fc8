/*
 * Holds the documents as frames in an MDI area and keeps this window and its core object in step:
 * place, size, state and the document that is active. Commands and dropped files go to the core
 * through the action target and the window event; idle events refresh the status bar and the
 * commands that the document's protection allows. When the number of documents changes,
 * onDocumentsChanged() decides between the start page and closing a spare window. Closing runs
 * through closeEvent(), which ends shows, lets the documents ask, closes them and destroys the
 * core last. The flag m_closing spans these steps, so that neither a second close nor the start
 * page gets in between.
 */
#include "vyn/shell/window/main_window.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/command_bars.h"
#include "core/app/command/commands.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/view/view.h"
#include "core/base/notify_records.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/view.h"
#include "core/runtime/name_list.h"
#include "core/runtime/product.h"
#include "core/runtime/typing.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation_base.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/command_rights.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/shell/show/show_mask.h"
#include "vyn/shell/window/action_target_proxy.h"
#include "vyn/shell/window/delayed_shows.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/shell/window/start_page.h"
#include "vyn/ui/views/quick_help_bar.h"
#include "vyn/shell/window/sub_window.h"
#include "vyn/show/video/show_capture.h"
#include "vyn/ui/formatting/format_getter.h"
#include "vyn/ui/online/beautify/diagram_help_bar.h"
#include "vyn/ui/statusbar/missing_fonts.h"

#include <QApplication>
#include <QCloseEvent>
#include <QKeyEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QTimer>

#include <algorithm>

namespace {
enum Command : uint32_t { ClosePreview = CmdPrevClose, EndShow = CmdEndShow, EndShowAtOnce = CmdSyncExitShow };
}

KxVynMainWindow::KxVynMainWindow(KxApplication *application, IKMainWindow *core)
    : KxMainWindow(application, core, false)
    , m_formats(std::make_unique<KxVynFormatGetter>(nullptr))
{
    // The area comes first, because the connections below and updateTitle() at the end all use it.
    auto *area = new KxVynMdiArea(this);
    area->init();
    InitMdiArea(area);
    setAcceptDrops(true);
    setWndClassName(this, "KxVynMainWindow");
    if (IKAppIdleSvr *idle = KApplication::idleSvr())
        idle->add(this, true);
    // Qt calls slots in the order of their connection. The core thus learns which document was
    // chosen before the base class reacts to the change.
    connect(area, &KMdiArea::curSubWindowChange, this, &KxVynMainWindow::chooseShownDocument);
    connect(area, &KMdiArea::curSubWindowChange, this, &KMainWindow::mdiSubWindowChange);
    connect(area, &KMdiArea::statusChanged, this, &KxVynMainWindow::onDocumentsChanged);
    // The option is a set of bits: 2 and 3 close the document at a double click, 1 doesn't. A tab
    // index without a document is ignored.
    connect(area->tabBarEx(), &QTabBar::tabBarDoubleClicked, this, [area](int tab) {
        constexpr int DoubleClickCloses = 2;
        QMdiSubWindow *document = area->tabBarEx()->subWindowAt(tab);
        if (document && KVApplication::getInstance()->settings()->number(Setting::DocumentTabOptions) & DoubleClickCloses)
            document->close();
    });
    // Without a core no target is set, and runCommand() then does nothing.
    if (core) {
        Set_WindowEvent(core->generalEvent());
        Set_ActionTarget(core->actionTarget());
    }
    updateTitle();
}

KxVynMainWindow::~KxVynMainWindow()
{
    setValue(0);
    delete m_showMask; // it hears how the other parts go, and looks at them
}

/// Nothing would tell people why they can't select or write.
static void endPenOfOtherTab(const KCommands *commands)
{
    // The pen is ended only when no widget of its command can be seen any more. While its own tab
    // is in front, it stays as it is.
    const KCommand *pen = commands ? commands->findCommand(QStringLiteral("InkDrawRibbonEnter")) : nullptr;
    IFilterShareInfo *tool = KVApplication::getInstance()->getGlobalFilterMgr()->getShareInfo(ShareDrawInk);
    if (pen && !pen->hasVisibleWidget() && tool && tool->isActive())
        tool->clear();
}

void KxVynMainWindow::buildCommands()
{
    KxMainWindow::buildCommands();
    createDiagramBars(this);
    // Queued, so that the check runs once the change of tabs is over. Called at once, it could
    // still find the pen's button visible on the tab that is being left.
    connect(headerBar()->subTabBar(), &QTabBar::currentChanged, this, [this] { endPenOfOtherTab(commands()); }, Qt::QueuedConnection);
}

void KxVynMainWindow::_CreateFontMissRemind(KCommand *command)
{
    new KxFontMissRemindContainer(command, this);
}

bool KxVynMainWindow::ribbonDescriptionFile(QString &path)
{
    path = QStringLiteral("res/vynostrel.zui");
    return true;
}

QWidget *KxVynMainWindow::createSubWindow(IKWindow *window)
{
    auto *document = new KxVynSubWindow(this, window);
    // The document is also the context, so the connection ends with it. The main window is looked
    // up at each signal instead of being captured.
    connect(document, &KxVynSubWindow::notifyViewTypeChanged, document, [document] {
        if (auto *window = qobject_cast<KxVynMainWindow *>(document->window())) // it may have moved
            window->followDisplayMode();
    });
    document->setWindowTitle(QString()); // filled by refreshTitle() once it has its frame
    getMdiArea()->addSubWindow(document);
    document->refreshTitle();
    return document;
}

void KxVynMainWindow::updateTitle()
{
    const QMdiSubWindow *document = getMdiArea()->currentSubWindow();
    const QString name = zrt::product::name();
    QString title = document ? document->windowTitle() : QString();
    // U+200E makes the caption run from left to right, and U+2068 with U+2069 encloses the title
    // so that its direction doesn't reach what follows.
    if (title.isRightToLeft()) // or its ending goes to the other side, and the program's name before it
        title = QChar(0x200E) + QString(QChar(0x2068)) + title + QChar(0x2069);
    setCaption(title.isEmpty() ? name : tr("%1 - %2").arg(title, name));
}

// Without a document this is -1, which matches no page, so the code for closing then treats it
// like an ordinary view.
int KxVynMainWindow::currentViewType() const
{
    const auto *document = qobject_cast<KxVynSubWindow *>(currentSubWindow());
    return document ? document->lastViewType() : -1;
}

bool KxVynMainWindow::isMiniToolBarWanted(bool selected) const
{
    // The settings are asked for at each call, so a change counts at once. Without an application
    // or settings the answer is no.
    zbase::tv_stdptr<IKSettings> settings;
    if (getCoreApplication())
        getCoreApplication()->queryService(iidOf<IKSettings>(), reinterpret_cast<void **>(settings.put()));
    return settings && settings->number(selected ? Setting::ShowSelectionMiniToolBar : Setting::ShowRightClickMiniToolBar);
}

void KxVynMainWindow::refreshToolBarGroup(bool)
{
    if (KCommand *group = commands() ? commands()->findCommand(QStringLiteral("ToolBarGroup")) : nullptr)
        group->update();
}

/// People chose it by its tab, its frame or keys. In a main window that lies behind, only the toolkit does.
void KxVynMainWindow::chooseShownDocument()
{
    // The frames go after the window's core.
    const KxSubWindow *document = m_isAdding || !coreMainWindow() ? nullptr : currentDocumentWindow();
    // Null while a document is being added, after the core has gone, and when no document is open;
    // then nothing is brought. The comparison with the core's active window below keeps a document
    // that is already active from being brought again.
    auto *shown = dynamic_cast<KVDocumentWindow *>(document ? document->coreWindow() : nullptr);
    if (shown && coreMainWindow()->activeWindow() != static_cast<IKVynWindow *>(shown) && KxApplication::currentMainWindow() == this)
        shown->bring();
}

/// Whoever comes here from a show or another main window works in this one's document.
void KxVynMainWindow::bringDocument()
{
    if (auto *document = dynamic_cast<KVDocumentWindow *>(coreMainWindow()->activeWindow()))
        document->bring();
}

void KxVynMainWindow::onDocumentsChanged()
{
    // The flag m_hadDocument only ever goes from false to true. An emptied window closes itself if
    // there are others, and shows the start page if it is the last one.
    const bool empty = getMdiArea()->subWindowList().isEmpty();
    // Not while the program starts: the first document is on its way.
    m_hadDocument = m_hadDocument || !empty;
    // One main window waits for documents; others came for those that they had.
    if (empty && m_hadDocument && !m_closing && KApplication::instance()->getMainWindows().size() > 1) {
        // The wait lets the area finish its own work before this window may go. The counts are
        // read again then: if this is the only window left, the whole decision is made anew and
        // leads to the start page, and if a document has come meanwhile, the window stays.
        QTimer::singleShot(0, this, [this] {
            // A script may have emptied them all: the last one stays.
            if (KApplication::instance()->getMainWindows().size() == 1)
                onDocumentsChanged();
            else if (getMdiArea()->subWindowList().isEmpty())
                close();
        });
        return;
    }
    // The start page is made when it is first needed and then kept, hidden or shown by the lines
    // below.
    if (empty && m_hadDocument && !m_closing && !m_startPage)
        m_startPage = new KxStartPage(this, getMdiArea()->viewport());
    updateTitle();
    followDisplayMode();
    // Acts only on a change: hidden although it is wanted, or shown although it isn't. In the
    // other two cases both sides differ and nothing happens.
    if (m_startPage && m_startPage->isHidden() == (empty && !m_closing))
        showStartPage(empty && !m_closing);
}

// Sets the flag as if a document had been open, since an empty window otherwise waits for its
// first one without showing the start page.
void KxVynMainWindow::offerDocuments()
{
    m_hadDocument = true;
    onDocumentsChanged();
}

// ---- Commands ----

HRESULT KxVynMainWindow::QueryInterface(const GUID &id, void **out)
{
    if (id != iidOf<IKCommandBars>())
        return KxMainWindow::QueryInterface(id, out);
    // The command bars are made at the first request and kept, so later callers get the same
    // object.
    if (!m_commandBars)
        createCommandBars(this, coreMainWindow(), m_commandBars.put());
    return m_commandBars->QueryInterface(id, out);
}

HRESULT KxVynMainWindow::Set_ActionTarget(IActionTarget *target)
{
    // What the base class stores is a proxy or null. Get_ActionTarget() relies on this when it
    // casts without a check.
    if (!target)
        return KxMainWindow::Set_ActionTarget(nullptr);
    const auto proxy = zbase::adoptPtr(new KxVynActionTargetProxy(this, target));
    return KxMainWindow::Set_ActionTarget(proxy.get());
}

HRESULT KxVynMainWindow::Get_ActionTarget(IActionTarget **target)
{
    zbase::tv_stdptr<IActionTarget> stored;
    const HRESULT hr = KxMainWindow::Get_ActionTarget(stored.put());
    *target = nullptr;
    // Callers get back the target that was set and not the proxy around it. It carries a reference
    // of its own, which they have to release.
    if (stored) {
        *target = static_cast<KxVynActionTargetProxy *>(stored.get())->inner();
        (*target)->AddRef();
    }
    return hr;
}

// Null when no document is open, and also when the one shown is of another class. Callers have to
// check it.
KVPresentation *KxVynMainWindow::shownPresentation() const
{
    const KxSubWindow *document = currentDocumentWindow();
    IKWindow *window = document ? document->coreWindow() : nullptr;
    return window ? dynamic_cast<KVPresentation *>(window->GetPresentation()) : nullptr;
}

bool KxVynMainWindow::executeIdZavEx(const QString &id)
{
    KVPresentation *presentation = shownPresentation();
    // If the id stands for a right, switchRight() has handled it and the commands follow at once
    // instead of at the next idle event. Other ids go to the base class.
    if (!presentation || !presentation->protection().switchRight(id))
        return KxMainWindow::executeIdZavEx(id);
    followRights();
    return true;
}

void KxVynMainWindow::followRights()
{
    KVPresentation *presentation = shownPresentation();
    const uint32_t taken = presentation && presentation->coreDocument() ? presentation->protection().takenRights() : 0;
    // Runs at each idle event, so it returns early when nothing changed. While there are no
    // commands, the first test ends the condition and m_takenRights keeps its old value; the
    // rights are then applied once the commands exist.
    if (!commands() || std::exchange(m_takenRights, taken) == taken)
        return;
    // One missing right is enough to switch a command off. With the bits 0110 taken, a command
    // that needs 0100 goes off and one that needs 1000 stays on.
    for (KCommand *command : commands()->all())
        command->setEnabled(KMultiControlBool::DocumentRights, !(taken & rightsNeededBy(command->commandName())));
}

void KxVynMainWindow::runCommand(uint32_t id)
{
    const GUID group = commandGroup(id);
    // The result of the command isn't reported, and without a target nothing happens.
    if (IActionTarget *target = actionTarget())
        target->Exec(&group, id, OLECMDEXECOPT_DODEFAULT, nullptr);
}

// ---- Events ----

bool KxVynMainWindow::event(QEvent *event)
{
    const int type = event->type();
    // Qt sends these two when a modal window opens over this one and when it has gone.
    if (type == QEvent::WindowBlocked || type == QEvent::WindowUnblocked)
        showBusy(type == QEvent::WindowBlocked);
    if (type == IdleRefreshEvent) {
        updateStatusBar();
        followRights();
        if (windowEvent())
            windowEvent()->OnEvent(ViewIdle, 0, 0);
    }
    if (IKMainWindow *core = coreMainWindow()) {
        if (type == QEvent::WindowStateChange)
            core->SetWindowState(shownState());
        // A window that is activated during a show gets its mask only now. The event is sent once
        // more for the mask; as m_showMask is set by then, this branch isn't taken again and the
        // second pass does the rest.
        if (type == QEvent::WindowActivate && !m_showMask && KxVynSlideShowMask::isShowRunning()) {
            m_showMask = new KxVynSlideShowMask(this);
            QCoreApplication::sendEvent(this, event); // which it hears now
            return true;
        }
        if (type == QEvent::WindowActivate) {
            // Has to come before bringDocument(): a value that is still being typed belongs to the
            // document that was active, and would otherwise meet the new one.
            endTyping(); // in a field of the window that people leave
            bringDocument();
        }
        // A new window moves before it has a frame, and not again when it gets one.
        if (type == QEvent::ActivationChange)
            tellPlace();
        else if (type == QEvent::ShowToParent || type == QEvent::HideToParent)
            core->SetDisplayState(!isHidden());
        if (type == QEvent::ShowToParent)
            followDisplayMode(); // what scripts chose before anybody could see it
    }
    if (type == LeaveHeldStateEvent) {
        // The view is the one that holds such a state, so the event goes there and not to the base
        // class.
        if (QWidget *view = currentView())
            QCoreApplication::sendEvent(view, event);
        return true;
    }
    return KxMainWindow::event(event);
}

// A run of moves gives the view one event at its start and one after its end. With moves at 0, 100
// and 250 milliseconds, the view is told at 0 that it begins and at 550 that it is over, because
// each move starts the timer again. The core gets size and position at every call.
void KxVynMainWindow::tellPlace()
{
    const auto tellView = [this](int type) {
        QEvent event { QEvent::Type(type) };
        if (QWidget *view = currentView())
            QCoreApplication::sendEvent(view, &event);
    };
    // What plays rests until the window has stood still for a moment.
    constexpr int Moment = 300;
    if (!m_moving) {
        m_moving = new QTimer(this);
        m_moving->setSingleShot(true);
        m_moving->setInterval(Moment);
        connect(m_moving, &QTimer::timeout, this, [tellView] { tellView(LeaveMoveSizeEvent); });
    }
    if (!m_moving->isActive())
        tellView(EnterMoveSizeEvent);
    m_moving->start();
    if (coreMainWindow()) {
        coreMainWindow()->SetSize(width(), height());
        coreMainWindow()->SetPosition(x(), y());
    }
}

void KxVynMainWindow::resizeEvent(QResizeEvent *event)
{
    KxMainWindow::resizeEvent(event);
    tellPlace();
}

void KxVynMainWindow::moveEvent(QMoveEvent *event)
{
    KxMainWindow::moveEvent(event);
    tellPlace();
}

void KxVynMainWindow::dragEnterEvent(QDragEnterEvent *event)
{
    // One presentation among the files is enough. The remaining files are dealt with when they are
    // dropped.
    if (!presentationsIn(event->mimeData()).isEmpty())
        event->acceptProposedAction();
}

/// Photos that come together with presentations lie where they fell, as they do without these.
static void dropOthers(QWidget *window, const QDropEvent &event, const QStringList &presentations)
{
    QList<QUrl> urls = event.mimeData()->urls();
    // Leaves only what isn't a presentation. If nothing remains, or no child lies under the
    // pointer, there is nothing to pass on.
    urls.erase(std::remove_if(urls.begin(), urls.end(), [&](const QUrl &url) { return presentations.contains(url.toLocalFile()); }), urls.end());
    QWidget *place = urls.isEmpty() ? nullptr : window->childAt(event.pos());
    if (!place)
        return;
    QMimeData others;
    others.setUrls(urls);
    // The child expects the position in its own coordinates, while the event has those of the
    // window.
    const QPoint at = place->mapFrom(window, event.pos());
    QDragEnterEvent enter(at, event.possibleActions(), &others, event.mouseButtons(), event.keyboardModifiers());
    QDropEvent drop(at, event.possibleActions(), &others, event.mouseButtons(), event.keyboardModifiers());
    // Qt's widgets expect to be entered before they get a drop, and only one that accepts is given
    // it. Both events point to the local data, so they are sent and not posted.
    if (QCoreApplication::sendEvent(place, &enter) && enter.isAccepted())
        QCoreApplication::sendEvent(place, &drop);
}

void KxVynMainWindow::dropEvent(QDropEvent *event)
{
    const QStringList paths = presentationsIn(event->mimeData());
    dropOthers(this, *event, paths);
    event->acceptProposedAction();
    // The other program waits until the drop has ended.
    QTimer::singleShot(0, this, [this, paths] {
        // The address is that of the copy inside this lambda, which lives only as long as the
        // call. The listener has to take what it needs before it returns.
        if (windowEvent())
            windowEvent()->OnEvent(OpenFilesEvent, reinterpret_cast<ZVALUE>(&paths), 0);
    });
}

// ---- Closing ----

// A show or a preview ends first; the window goes when it is closed again.
void KxVynMainWindow::closeWindow()
{
    // Every other page, and -1 for no document, goes on to the base class.
    switch (currentViewType()) {
    case ViewPage::Presenter:
        return runCommand(EndShow);
    case ViewPage::PrintPreview:
        return runCommand(ClosePreview);
    }
    KxMainWindow::closeWindow();
}

/// What is still being made ends with the program.
static bool mayLeaveFilms()
{
    // The question comes only with the last main window, since the jobs can go on as long as
    // another one is open. It names the first job, even if there are more.
    if (CopyJob::all().isEmpty() || KApplication::instance()->getMainWindows().size() > 1)
        return true;
    const QString question = withFile(KxVynMainWindow::tr("“%1” isn't ready yet. Do you want to quit without it?"), CopyJob::all().first()->path());
    return KxApplication::ExecMessageBox(question, {}, BoxYesNo | BoxQuestion | BoxSecondDefault, { KxVynMainWindow::tr("Quit"), KxVynMainWindow::tr("Stay") }) == AnswerYes;
}

void KxVynMainWindow::keyPressEvent(QKeyEvent *event)
{
    // It comes here when nothing else is left to end.
    auto *core = dynamic_cast<KVMainWindow *>(coreMainWindow());
    // Without full screen, or with another key, the base class decides.
    if (event->key() == Qt::Key_Escape && core && core->isFullScreen())
        core->setFullScreen(false);
    else
        KxMainWindow::keyPressEvent(event);
}

void KxVynMainWindow::closeEvent(QCloseEvent *event)
{
    // A question to people runs its own event loop, in which the window may be closed again. That
    // second attempt is ignored while the first is still going on.
    if (m_closing)
        return event->ignore();
    // Each early return below sets the flag back by itself. It stays true only after commit(),
    // when the documents are gone.
    QScopedValueRollback<bool> closing(m_closing, true);
    // The card of a comment would lie over what the documents ask; what was typed belongs to them.
    if (QWidget *card = QApplication::activePopupWidget())
        card->close();
    // Done before the documents are asked, so that a value still in a field counts as a change of
    // theirs.
    endTyping();
    const int type = currentViewType();
    // A recorded talk becomes a film when its show is over. Then people may close again, and are asked.
    if (KxVynPlayerCaptureCtrl::instance().isCapturing()) {
        if (type == ViewPage::Presenter || type == ViewPage::Reading)
            runCommand(EndShowAtOnce);
        else
            KxVynSlideShowMask::endAllShows(this);
        return event->ignore();
    }
    // Speakers who close what fills the screen mean the talk.
    if (type == ViewPage::Presenter && event->spontaneous()) {
        runCommand(EndShow);
        return event->ignore();
    }
    if (!mayLeaveFilms())
        return event->ignore();
    // This close goes on in the same call, so the show or the preview has to end before the
    // documents are asked.
    if (type == ViewPage::Presenter || type == ViewPage::Reading)
        runCommand(EndShowAtOnce);
    else if (type == ViewPage::PrintPreview)
        runCommand(ClosePreview);
    KxMainWindow::closeEvent(event); // asks about unsaved documents
    // Somebody may have cancelled, or the core may have gone during the questions. In both cases
    // nothing is left to do here.
    if (!event->isAccepted() || !coreMainWindow())
        return;
    // People see the window go at once, however long its documents take.
    hide();
    // If a document stays open, the window has to come back, or people couldn't reach it any more.
    if (!closeDocuments()) {
        show();
        return event->ignore();
    }
    // From here the window can't return, so the flag stays set while the core takes its parts
    // down.
    closing.commit(); // for good
    auto *core = static_cast<IKVynMainWindow *>(coreMainWindow());
    core->SetUse(IKVynMainWindow::Unused);
    // This comes last, because nothing after it may use the core.
    core->Destroy();
}

// Gives the documents that would be gone with this main window. One with two windows here is
// listed once; one that also has a window in another main window is left out, since it lives on
// there. It needs a core.
std::vector<IKDocument *> KxVynMainWindow::ownDocuments() const
{
    std::vector<IKDocument *> documents;
    IKCoreObjects *windows = coreMainWindow()->windows();
    for (uint32_t i = 0; i < windows->GetCount(); ++i) {
        IKDocument *document = static_cast<IKWindow *>(windows->GetItem(i))->GetPresentation();
        if (document && std::find(documents.begin(), documents.end(), document) == documents.end())
            documents.push_back(document);
    }
    // A single window elsewhere is enough. A document without a list of windows counts as not
    // shown elsewhere.
    const auto isElsewhereToo = [this](IKDocument *document) {
        IKCoreObjects *all = document->GetDocumentWindows();
        for (uint32_t i = 0; all && i < all->GetCount(); ++i) {
            if (static_cast<IKWindow *>(all->GetItem(i))->GetMainWindow() != coreMainWindow())
                return true;
        }
        return false;
    };
    documents.erase(std::remove_if(documents.begin(), documents.end(), isElsewhereToo), documents.end());
    return documents;
}

// Set while closeAll() closes the windows, so that askDocuments() doesn't ask a second time.
bool KxVynMainWindow::s_areAsked = false;

bool KxVynMainWindow::closeAll()
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    // First every presentation is asked, and one refusal ends it all before a window has closed.
    // This includes documents shown in several main windows, which ownDocuments() leaves out.
    for (uint32_t i = 0; KVPresentation *presentation = all->presentationAt(i); ++i) {
        zavQueryCloseNotify question(presentation, true);
        if (!presentation->FireCoreNotify(&question))
            return false;
    }
    const QScopedValueRollback<bool> asked(s_areAsked, true);
    // The list is fetched before the first window closes. The loop over it stops at the first
    // window that refuses.
    const QList<KMainWindow *> windows = KApplication::instance()->getMainWindows();
    return std::all_of(windows.begin(), windows.end(), [](KMainWindow *window) { return window->close(); });
}

// All are asked before the first one goes, so that "Cancel" cancels everything.
bool KxVynMainWindow::askDocuments()
{
    // When closeAll() has asked already, the list is empty and the answer is yes. Otherwise the
    // loop holds a reference to each document, so that one which goes during a question doesn't
    // leave a dead pointer for the next step.
    const std::vector<IKDocument *> own = s_areAsked ? std::vector<IKDocument *>() : ownDocuments();
    // With a document those go that lie in it.
    for (const auto &document : std::vector<zbase::tv_stdptr<IKDocument>>(own.begin(), own.end())) {
        zavQueryCloseNotify question(document.get(), true);
        if (!document->FireCoreNotify(&question))
            return false;
    }
    return true;
}

/// False when a listener keeps one open.
bool KxVynMainWindow::closeDocuments()
{
    // The list is made once, so the documents that close don't disturb the loop. Anything but S_OK
    // counts as a refusal, and documents closed before that stay closed.
    for (IKDocument *document : ownDocuments()) {
        const auto presentation = zbase::queryInterface<vynoldapi::PresentationBase>(document);
        if (presentation && presentation->Close(VARIANT_FALSE) != S_OK)
            return false;
    }
    // Windows of documents that are shown elsewhere, too.
    IKCoreObjects *windows = coreMainWindow()->windows();
    // Counts down, since a destroyed window leaves the list and the others would move up: three
    // windows go as 2, 1 and 0. Taking one off inside the loop keeps the unsigned index from
    // falling below zero.
    for (uint32_t i = windows->GetCount(); i > 0; --i) {
        auto *window = static_cast<IKWindow *>(windows->GetItem(i - 1));
        // Fetched before the window is destroyed, as it can't be asked afterwards. The reference
        // keeps the presentation alive until its remaining windows have been told.
        const auto presentation = zbase::queryInterface<IKPresentation>(window->GetPresentation());
        window->Destroy();
        if (presentation)
            presentation->NotifyDocumentWindows(); // their titles count them
    }
    return true;
}

void KxVynMainWindow::_CreateQuickHelpBar(KCommand *bar)
{
    new KxVynQuickHelpBarContainer(bar, this);
}

void KxVynMainWindow::startPendingShows()
{
    // Without shows that were put off there is nothing to start.
    if (m_delayedShows)
        m_delayedShows->startWhenSettled();
}
