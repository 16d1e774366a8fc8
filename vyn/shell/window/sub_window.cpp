/*
 * Joins a window of the core to the widgets that show it: a stack of view pages, a notice bar
 * above them and at most one add-on pane at the side. Pages are made as the core adds them, and
 * onPageChanged() brings focus, notices and toolbars in line with the one on top. Listeners for
 * the document, the thumbnails and the window carry changes from the core to the title, the pages
 * and the frame. Closing runs the other way: queryClose() asks the pane, leaves print preview and
 * hands the rest to the core.
 */
#include "vyn/shell/window/sub_window.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/style/skin.h"
#include "core/app/window/main_window.h"
#include "core/base/notify_records.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/application/windows/views/thumbnail_window.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/shell/application/close_prompt.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/notice_bar.h"
#include "vyn/ui/views/pages/normal_page.h"
#include "vyn/ui/views/pages/podium_page.h"
#include "vyn/ui/views/pages/view_pages.h"
#include "vyn/ui/views/panes.h"
#include "vyn/ui/views/view_news.h"

#include <QApplication>
#include <QScreen>
#include <QHBoxLayout>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QVBoxLayout>
#include <QPaintEvent>
#include <QPainter>

/// The core says how the column of thumbnails should look.
class KxVynSubWindow::KxVynThumbnailCoreNotify : public KCoreNotifyBase {
public:
    KxVynThumbnailCoreNotify(IKCoreObject *thumbnails, KxVynSubWindow *window)
        : KCoreNotifyBase(thumbnails, window)
        , m_window(window)
    {
    }

protected:
    // Only the code is passed on; onThumbnailNotify() reads the values themselves from the core.
    bool coreNotify(zavNotify *notify) override
    {
        m_window->onThumbnailNotify(notify->code);
        return true;
    }

private:
    KxVynSubWindow *m_window;
};

/// The title follows the document; one of its windows asks about unsaved changes.
class KxVynSubWindow::DocumentNotify : public KDocCoreNotify {
public:
    DocumentNotify(IKDocument *document, KxVynSubWindow *window)
        : KDocCoreNotify(document, window)
        , m_window(window)
    {
    }

protected:
    // Each window of a document has such a listener, but only that of the active window asks. With
    // two windows on one file the user is thus asked once, and the other one simply agrees. The
    // window comes to the front first, so that the question stands over the document it is about.
    bool docQueryCloseNotify(IKDocument *document, zavQueryCloseNotify *query) override
    {
        // That of a closed document waits for its end, and has none either.
        if (!m_window->coreWindow() || document->GetActiveDocumentWindow() != m_window->coreWindow())
            return true;
        m_window->activate();
        return mayCloseDocument(document, *query);
    }
    bool docAfterSaveNotify(IKDocument *document, zavSaveNotify *) override
    {
        if (auto *presentation = dynamic_cast<KVPresentation *>(document))
            KImgDownLoadMgr::noteNewPictures(presentation);
        return refresh();
    }
    bool docDataChangedNotify(IKDocument *, zavNotify *) override { return refresh(); }
    bool docCoreNotify(IKDocument *, zavNotify *) override { return refresh(); }

private:
    bool refresh()
    {
        m_window->refreshTitle();
        return true;
    }
    KxVynSubWindow *m_window;
};

KxVynSubWindow::KxVynSubWindow(QWidget *parent, IKWindow *window)
    : KxSubWindow(parent, window)
    , m_pages(new KxVynViewPages(this, vynWindow()->GetViewPages()))
    , m_layout(new QHBoxLayout(this))
{
    m_layout->setSpacing(0);
    m_layout->setContentsMargins(0, 0, 0, 0);
    auto *column = new QVBoxLayout;
    column->setSpacing(0);
    if (auto *presentation = dynamic_cast<KVPresentation *>(window->GetPresentation()))
        column->addWidget(new KxVynDrTipWidget(presentation, this));
    column->addWidget(m_pages);
    m_layout->addLayout(column);
    setWindowIcon(smallIcon());
    // Pages added from now on come through the signal; those the core already has sent none that
    // was heard here, so the loop makes them.
    connect(m_pages, &KxVynViewPages::pageAdded, this, &KxVynSubWindow::createViewPage);
    for (uint32_t i = 0; i < m_pages->corePages()->GetCount(); ++i)
        createViewPage(static_cast<IKVynViewPage *>(m_pages->corePages()->GetItem(i)));
    // Connected only after the loop, because a stacked widget makes its first page current and
    // signals that at once. The focus proxy for this first page is therefore set by hand below.
    connect(m_pages, &QStackedWidget::currentChanged, this, &KxVynSubWindow::onPageChanged);
    setFocusPolicy(Qt::TabFocus); // whoever writes goes on writing after a click on a button or tab around the views
    followPage();

    // The listeners come after the pages they act on and before SetPosition(), so that a notice
    // this raises reaches the pages through onThumbnailNotify().
    m_thumbnailNotify = std::make_unique<KxVynThumbnailCoreNotify>(vynWindow()->GetThumbnailWindow(), this);
    m_documentNotify = std::make_unique<DocumentNotify>(window->GetPresentation(), this);
    const bool isBehind = KVApplication::getInstance()->getThumbnailAndOutlinePos() == IKThumbnailWindow::AfterSlide;
    vynWindow()->GetThumbnailWindow()->SetPosition(
        isBehind ? IKThumbnailWindow::AfterSlide : IKThumbnailWindow::BeforeSlide);
    if (const auto events = zbase::queryInterface<IGeneralEvent>(window))
        Set_WindowEvent(events.get());
}

// Defined here because the listener classes are complete only in this file, and a unique_ptr must
// know the whole type to delete it.
KxVynSubWindow::~KxVynSubWindow() = default;

// The cast is not checked: the window given to the constructor has to be an IKVynWindow.
IKVynWindow *KxVynSubWindow::vynWindow() const
{
    return static_cast<IKVynWindow *>(coreWindow());
}

// ---- Pages ----

void KxVynSubWindow::createViewPage(IKVynViewPage *core)
{
    // Stays null for an index the switch does not know, and then no widget is added.
    KxVynViewPage *page = nullptr;
    const auto single = [&](int kind, const char *name) {
        page = new KxVynSinglePage(this, m_pages, core, views(), kind, QLatin1String(name));
    };
    const auto list = [&](int kind, const char *name, unsigned options) {
        page = new KxVynListPage(this, m_pages, core, views(), kind, QLatin1String(name), options);
    };
    const auto thumbnails = [&](KxVynThumbnailViewPage *made) {
        connect(made, &KxVynThumbnailViewPage::thumbnailSizeChanged, this, &KxVynSubWindow::onThumbnailSizeChanged);
        page = made;
    };
    switch (core->GetIndex()) {
    case ViewPage::Normal:
        thumbnails(new KxVynVpSlideNormal(this, m_pages, core, views()));
        break;
    case ViewPage::SlideMaster: {
        auto *masters = new KxVynVpSlideMaster(this, m_pages, core, views());
        // Notices about the thumbnails reach only pages that exist at the time, so a master page
        // made later takes width range, side and ratio from the normal one. This happens before
        // its size signal is connected.
        if (const KxVynThumbnailViewPage *normal = thumbnailPage(ViewPage::Normal)) {
            const auto [lowest, highest] = normal->thumbnailWidthRange();
            masters->setThumbnailWidthRange(lowest, highest);
            masters->setThumbnailSide(normal->thumbnailSide());
            masters->setThumbnailRatio(normal->thumbnailRatio());
        }
        thumbnails(masters);
        break;
    }
    case ViewPage::Sorter:
        list(SorterView, "SlideSorter1", ShowVerticalBar);
        Q_EMIT ViewNews::get().newSlidePane(page, page->mainView());
        break;
    case ViewPage::PrintPreview:
        page = new KxVynVpPrintPreview(this, m_pages, core, views());
        break;
    case ViewPage::Notes:
        single(NotesPageView, "NotesPage");
        break;
    case ViewPage::HandoutMaster:
        single(HandoutMasterView, "HandoutMaster");
        break;
    case ViewPage::NotesMaster:
        single(NotesMasterView, "NotesMaster");
        break;
    case ViewPage::Presenter:
        page = new KxVynVpPodium(this, m_pages, core, views());
        break;
    case ViewPage::Reading:
        page = new KxVynVpReading(this, m_pages, core, views());
        break;
    }
    if (!page)
        return;
    m_pages->addWidget(page);
    // A page made late gets the window whose commands the others already use; useCommands() below
    // reaches those that exist when the window changes.
    page->useCommands(m_commands);
}

void KxVynSubWindow::useCommands(const KxMainWindow *window)
{
    if (m_commands == window)
        return;
    m_commands = window;
    for (KxVynViewPage *page : m_pages->findChildren<KxVynViewPage *>())
        page->useCommands(window);
}

KxVynViewPage *KxVynSubWindow::currentPage() const
{
    return m_pages->currentPage();
}

KxView *KxVynSubWindow::currentPageView() const
{
    const KxVynViewPage *page = currentPage();
    return page ? page->mainView() : nullptr;
}

bool KxVynSubWindow::showsPage(int viewType) const
{
    return m_pages->currentViewType() == viewType;
}

// The notice bar comes first, and its entry is null where the constructor made none.
QVector<QWidget *> KxVynSubWindow::focusStops() const
{
    const KxVynViewPage *page = currentPage();
    QVector<QWidget *> stops { findChild<KxVynDrTipWidget *>() };
    return page ? stops + page->focusStops() : stops;
}

void KxVynSubWindow::refreshCurrentPage()
{
    if (KxVynViewPage *page = currentPage())
        page->refreshAppearance();
    update();
}

/// The page's slide takes the keys whenever this window gets them.
void KxVynSubWindow::followPage()
{
    // Must be renewed at each change of page, or the keys would go on to a view that is no longer
    // on top. Without a view the proxy is cleared and this window keeps the focus itself.
    setFocusProxy(currentPageView());
}

void KxVynSubWindow::onPageChanged()
{
    const int type = m_pages->currentViewType();
    // The new type is stored before anything else, and a change between pages of the same type
    // ends here.
    const int before = std::exchange(m_lastViewType, type);
    if (type == before)
        return;
    followPage();
    if (auto *notices = findChild<KxVynDrTipWidget *>())
        notices->setWanted(type != ViewPage::Presenter && type != ViewPage::Reading);
    // Who sees the column of masters finds that of slides on the way back.
    auto *normal = qobject_cast<KxVynVpSlideNormal *>(thumbnailPage(ViewPage::Normal));
    const KxVynThumbnailViewPage *masters = type == ViewPage::SlideMaster ? thumbnailPage(type) : nullptr;
    if (normal && masters && masters->isThumbnailVisible() && !normal->isThumbnailVisible())
        normal->showSlidesTab();
    KxMainWindow *window = mainWindow();
    // Both directions count: going from Normal to PrintPreview is caught by type, the way back by
    // before.
    if (window && (type == ViewPage::PrintPreview || before == ViewPage::PrintPreview))
        window->refreshToolBarGroup(true);
    // Comes last, so that listeners find focus, notices and toolbars already changed.
    Q_EMIT notifyViewTypeChanged(type);
}

QIcon KxVynSubWindow::smallIcon() const
{
    return KApplication::loadIcon(QStringLiteral("vynmain"));
}

// ---- Thumbnails ----

KxVynThumbnailViewPage *KxVynSubWindow::thumbnailPage(int viewType) const
{
    // Null if the page was not made yet or has no column of thumbnails; callers have to test for
    // it.
    return qobject_cast<KxVynThumbnailViewPage *>(m_pages->findViewPageByKind(viewType));
}

void KxVynSubWindow::onThumbnailSizeChanged(double ratio, bool ofMasterPage)
{
    const int sender = ofMasterPage ? ViewPage::SlideMaster : ViewPage::Normal;
    // Only the page on top is listened to. When Normal passes its ratio to the master page below
    // and that one signals in turn, the signal ends here instead of going back and forth.
    if (!showsPage(sender))
        return;
    const KxVynThumbnailViewPage *page = thumbnailPage(sender);
    // For the core a collapsed column counts as not visible.
    static_cast<KVThumbnailWindow *>(vynWindow()->GetThumbnailWindow())->noteVisible(page->isThumbnailVisible() && !page->isCollapsed());
    if (KxVynThumbnailViewPage *other = thumbnailPage(ofMasterPage ? ViewPage::Normal : ViewPage::SlideMaster))
        other->setThumbnailRatio(ratio);
}

void KxVynSubWindow::onThumbnailNotify(int code)
{
    IKThumbnailWindow *thumbnails = vynWindow()->GetThumbnailWindow();
    if (!thumbnails)
        return;
    // The width concerns the current page alone. The other one follows by ratio, through
    // onThumbnailSizeChanged(), once the page signals its new size.
    if (code == NotifyThumbnailWidth) {
        if (auto *page = qobject_cast<KxVynThumbnailViewPage *>(currentPage()))
            page->setThumbnailWidth(thumbnails->GetWidth());
        return;
    }
    // Visibility, range and side go to both pages, also to the one not on top, so that the column
    // looks the same after a switch.
    for (int type : { ViewPage::Normal, ViewPage::SlideMaster }) {
        KxVynThumbnailViewPage *page = thumbnailPage(type);
        if (!page)
            continue;
        int lowest = 0, highest = 0;
        thumbnails->GetWidthRange(&lowest, &highest);
        if (code == NotifyThumbnailVisible)
            page->showThumbnail(thumbnails->IsVisible());
        else if (code == NotifyThumbnailRange)
            page->setThumbnailWidthRange(lowest, highest);
        else if (code == NotifyThumbnailPosition)
            page->setThumbnailSide(thumbnails->GetPosition());
    }
}

// ---- Panes of add-ons ----

KxPluginPane *KxVynSubWindow::createPluginPane(const QMetaObject &paneClass)
{
    constexpr int replaced = 2;
    // The old pane may refuse; then it stays and the caller gets null.
    if (m_pluginPane && !m_pluginPane->queryClose(replaced))
        return nullptr;
    closeExclusivePluginPane();
    // The class needs an invokable constructor that takes a KxSubWindow pointer, otherwise nothing
    // is made. An object that is no KxPluginPane is dropped again. In both cases the result is
    // null and the former pane is already gone.
    QObject *made = paneClass.newInstance(Q_ARG(KxSubWindow *, this));
    m_pluginPane = qobject_cast<KxPluginPane *>(made);
    if (m_pluginPane) {
        m_layout->addWidget(m_pluginPane);
        registerFilterCmds(m_pluginPane);
    } else if (made) {
        made->deleteLater();
    }
    return m_pluginPane;
}

void KxVynSubWindow::closeExclusivePluginPane()
{
    // The member is emptied before close() runs, so that code called from there finds no pane and
    // cannot close it a second time. deleteLater() lets the pane finish an event of its own in
    // which it may be closed.
    if (KxPluginPane *pane = std::exchange(m_pluginPane, nullptr)) {
        m_layout->removeWidget(pane);
        pane->close();
        pane->deleteLater();
    }
}

QList<KxPluginPane *> KxVynSubWindow::pluginPanes() const
{
    return m_pluginPane ? QList<KxPluginPane *> { m_pluginPane } : QList<KxPluginPane *>();
}

// ---- Title and closing ----

void KxVynSubWindow::refreshTitle()
{
    IKWindow *window = coreWindow();
    IKDocument *document = window ? window->GetPresentation() : nullptr;
    if (!document)
        return;
    // The parts follow in a fixed order: caption, folder, read-only, backup, star, number. The
    // changed document "Plan" in the second of its two windows becomes "Plan * : 2".
    zbase::tv_bstr name;
    window->GetCaption(name.put());
    QString title = name.toQString();
    auto *presentation = dynamic_cast<KVPresentation *>(document);
    if (presentation)
        title += folderOfNamesake(presentation);
    const auto protection = document->service<IKPresDocumentProtection>();
    // One of the three sources is enough, and the words are added only once.
    if ((presentation && presentation->IsReadOnly()) || (protection && (protection->IsReadOnly() || protection->IsReadOnly2())))
        title += tr(" (Read-Only)");
    // trimmed() is for a backup without a time: it gives "[Backup]" and not "[ Backup]".
    if (presentation && presentation->autoSave().isRecovering())
        title += QLatin1Char('[') + (presentation->autoSave().backupTime() + QLatin1Char(' ') + tr("Backup")).trimmed() + QLatin1Char(']');
    if (document->IsModified())
        title += QStringLiteral(" *");
    IKCoreObjects *windows = document->GetDocumentWindows();
    // Numbers start at 1 and appear only while the document has more than one window.
    for (uint32_t i = 0; windows && windows->GetCount() > 1 && i < windows->GetCount(); ++i) {
        if (windows->GetItem(i) == window)
            title += QStringLiteral(" : %1").arg(i + 1);
    }
    // Inside an MDI area the frame around this widget bears the title, elsewhere the widget
    // itself.
    QWidget *frame = qobject_cast<QMdiSubWindow *>(parentWidget()) ? parentWidget() : this;
    // This also ends the round below. A new title refreshes all windows of the area, and each that
    // changes does the same again; when the turn comes back here the title is equal and nothing
    // more is called. The title must therefore be set before the others are refreshed.
    if (frame->windowTitle() == title)
        return;
    frame->setWindowTitle(title);
    if (KxMainWindow *main = mainWindow())
        main->updateTitle();
    // Another file of the same name may have come or gone.
    const auto *outer = qobject_cast<QMdiSubWindow *>(frame);
    for (const QMdiSubWindow *other : outer && outer->mdiArea() ? outer->mdiArea()->subWindowList() : QList<QMdiSubWindow *>()) {
        if (auto *shown = qobject_cast<KxSubWindow *>(other->widget()))
            shown->refreshTitle();
    }
}

void KxVynSubWindow::leavePrintPreview()
{
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(coreWindow());
    const auto info = zbase::queryInterface<IKDocumentWindowInfo>(coreWindow());
    // Goes back to the view last used for editing; in any other view than print preview nothing
    // happens.
    if (window && info && showsPage(ViewPage::PrintPreview))
        window->put_ViewType(info->GetLastEditViewType());
}

// False does not mean that the window stays: the core is told to close it, and the widget must not
// go ahead by itself. True comes back only where the core window offers no DocumentWindow to
// close. A pane that refuses stops everything before the view is changed.
bool KxVynSubWindow::queryClose()
{
    constexpr int windowCloses = 1;
    if (m_pluginPane && !m_pluginPane->queryClose(windowCloses))
        return false;
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(coreWindow());
    if (!window)
        return true;
    // Done before the closing starts, so print preview is left whatever closeForUser() decides.
    leavePrintPreview();
    auto *shown = dynamic_cast<KVPresentation *>(coreWindow()->GetPresentation());
    if (shown)
        closeForUser(shown, window.get());
    else
        window->Close();
    return false;
}

// ---- What the core wants of the widget ----

bool KxVynSubWindow::event(QEvent *event)
{
    // Compared as a number because this event is not among Qt's own types. The base class gets it
    // as well.
    if (int(event->type()) == RepaintSubWindowEvent)
        update();
    return KxSubWindow::event(event);
}

void KxVynSubWindow::paintEvent(QPaintEvent *event)
{
    QPainter(this).fillRect(event->rect(), KAppSkin::instance()->colors().window);
}

bool KxVynSubWindow::resizeNotify(zavNotify *)
{
    auto *frame = qobject_cast<QMdiSubWindow *>(parentWidget());
    QSize size;
    coreWindow()->GetSize(&size.rwidth(), &size.rheight());
    // A maximized frame keeps the size of its area. Comparing first keeps a size that came from
    // the frame itself from being set on it again.
    if (frame && !frame->isMaximized() && frame->size() != size)
        frame->resize(size);
    return true;
}

bool KxVynSubWindow::positionNotify(zavNotify *)
{
    auto *frame = qobject_cast<QMdiSubWindow *>(parentWidget());
    QPoint position;
    coreWindow()->GetPosition(&position.rx(), &position.ry());
    if (frame && !frame->isMaximized() && frame->pos() != position)
        frame->move(position);
    return true;
}

bool KxVynSubWindow::winStateNotify(zavNotify *)
{
    auto *frame = qobject_cast<QMdiSubWindow *>(parentWidget());
    const int state = coreWindow()->GetWindowState();
    // The core counts 0 as normal, 1 as minimized and 2 as maximized. Minimized is tested first
    // because a frame can carry both flags at once. If the frame is already in the wanted state
    // nothing is called.
    if (!frame || state == (frame->isMinimized() ? 1 : frame->isMaximized() ? 2 : 0))
        return true;
    if (state == 0)
        frame->showNormal();
    else if (state == 1)
        frame->showMinimized();
    else
        frame->showMaximized();
    return true;
}

bool KxVynSubWindow::windowCoreNotify(IKWindow *window, zavNotify *notify)
{
    switch (notify->code) {
    case NotifyInvalidate:
        // Paints at once, unlike update() in event(), which waits for the event loop.
        repaint();
        break;
    case NotifyRenamed:
    case NotifyWindowRefresh:
        refreshTitle();
        break;
    case NotifyGetActive:
        // The answer goes back inside the notification; the cast relies on this code coming with
        // that type.
        static_cast<zavVynGetActiveNotify *>(notify)->answer = getActivated();
        break;
    case NotifyShowNotesPane:
        // Other pages have no notes to open and leave the request without effect.
        if (auto *page = qobject_cast<KxVynVpSlideNormal *>(currentPage()))
            page->openNotes();
        break;
    default:
        // The view is handed over if there is one, otherwise this window stands in for it.
        m_notices.answer(notify, currentPageView() ? static_cast<QWidget *>(currentPageView()) : this);
        break;
    }
    // The base class hears of every notification, also of those handled above, and its result is
    // the one returned.
    return KxSubWindow::windowCoreNotify(window, notify);
}
