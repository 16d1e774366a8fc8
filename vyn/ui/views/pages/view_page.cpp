/*
 * Ties each page of the window to a page of the core. A page asks the core for its views by pane
 * kind, wraps them in panes or a view widget, fills its layout with them and registers them with
 * the shared KxViews. When the core reports a page as activated, the page brings itself to the
 * front of KxVynViewPages and repaints what is visible. The pages further down differ in what they
 * hold: one slide pane, one plain pane, a preview with a bar of commands, or the reading view.
 */
#include "vyn/ui/views/pages/view_page.h"

#include "core/app/command/commands.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/pages/view_pages.h"
#include "vyn/ui/views/panes.h"
#include "vyn/ui/views/reading_view.h"

#include <QBoxLayout>
#include <QWheelEvent>

namespace {

QVBoxLayout *plainLayout(QWidget *widget)
{
    auto *layout = new QVBoxLayout(widget);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    return layout;
}

}

KxVynViewPage::KxVynViewPage(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views)
    : QWidget(pages)
    , KxBaseCtrlBase<IShellBaseCtrl>(this)
    , m_views(views)
    , m_window(window)
    , m_pages(pages)
    , m_core(core)
    , m_viewType(core->GetIndex())
{
}

IKVynView *KxVynViewPage::coreView(int paneKind) const
{
    // Derived constructors call this in their initialiser lists, which works because the base
    // class has set m_core by then.
    return m_core->GetWindow()->GetPaneByKind(paneKind);
}

void KxVynViewPage::useCommands(const KxMainWindow *window)
{
    for (KxVynSlidePane *pane : findChildren<KxVynSlidePane *>())
        pane->useCommands(window);
}

QVector<QWidget *> KxVynViewPage::focusStops() const
{
    QVector<QWidget *> stops;
    for (KxVynView *view : findChildren<KxVynView *>()) {
        if (view->isVisible() && view->focusPolicy() != Qt::NoFocus)
            stops.append(view);
    }
    // Column by column, as they are read.
    const auto place = [this](const QWidget *view) { return view->parentWidget()->mapTo(const_cast<KxVynViewPage *>(this), QPoint()); };
    // Sorts by the left edge of the view's parent, then by its top: parents at (0, 0), (300, 0)
    // and (0, 400) are visited as first, third, second.
    std::sort(stops.begin(), stops.end(), [&](const QWidget *a, const QWidget *b) {
        return std::make_pair(place(a).x(), place(a).y()) < std::make_pair(place(b).x(), place(b).y());
    });
    return stops;
}

void KxVynViewPage::addSlidePane(KxVynSlidePane *pane)
{
    m_views->addView(pane->view());
    pane->view()->setSubWindow(m_window);
}

void KxVynViewPage::repaintViews()
{
    for (KxView *view : findChildren<KxView *>()) {
        if (view->isVisible())
            view->Invalidate(nullptr);
    }
}

bool KxVynViewPage::onCorePageActivated()
{
    // The notice alone is not enough: the page comes forward only if the core still has it as the
    // current one, and nothing is repainted if it is in front already.
    if (m_pages->corePages()->GetCurrentPage() == m_core && m_pages->currentWidget() != this)
        activatePage();
    return true;
}

void KxVynViewPage::activatePage()
{
    // Has to come before the repaint, which skips views that are not visible, as those of a page
    // in the background are.
    m_pages->setCurrentWidget(this);
    repaintViews();
}

// ---- Pages with one pane ----

KxVynSinglePage::KxVynSinglePage(
    KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views, int paneKind, const QString &name)
    : KxVynViewPage(window, pages, core, views)
    , m_pane(
          new KxVynSlidePane(this, coreView(paneKind), name, ShowHorizontalBar | ShowVerticalBar | BrowseOnVerticalBar))
{
    m_pane->setObjectName(name);
    plainLayout(this)->addWidget(m_pane);
    addSlidePane(m_pane);
}

KxVynView *KxVynSinglePage::mainView() const
{
    return m_pane->view();
}

KxVynListPage::KxVynListPage(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views,
    int paneKind, const QString &name, unsigned options)
    : KxVynViewPage(window, pages, core, views)
    , m_pane(new KxVynPane(this, coreView(paneKind), name, options))
{
    plainLayout(this)->addWidget(m_pane);
    views->addView(m_pane->view());
}

KxVynView *KxVynListPage::mainView() const
{
    return m_pane->view();
}

// Only the sign of the direction counts: 1 sends PageDown, -1 sends PageUp. Without a target for
// view events nothing happens.
void KxVynListPage::turn(int direction)
{
    // The preview shows a page at a time; the list of slides has no next one.
    if (viewType() == ViewPage::PrintPreview && mainView()->viewEvent())
        mainView()->viewEvent()->OnEvent(ScrolledVertically, direction > 0 ? PageDown : PageUp, 0);
}

void KxVynListPage::goNextSlide()
{
    turn(1);
}

void KxVynListPage::goPreviousSlide()
{
    turn(-1);
}

// ---- Print preview ----

KxVynVpPrintPreview::KxVynVpPrintPreview(
    KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views)
    : KxVynListPage(window, pages, core, views, PrintPreviewView, QStringLiteral("PrintPreview"),
        ShowHorizontalBar | ShowVerticalBar)
{
}

void KxVynVpPrintPreview::useCommands(const KxMainWindow *window)
{
    KxVynListPage::useCommands(window);
    // Commands can be set more than once, so the bar is built anew each time. Deleting the old one
    // takes its row and the controls inside it along, and removes it from the page's layout.
    delete m_bar;
    m_bar = new QWidget(this);
    m_bar->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    static_cast<QBoxLayout *>(layout())->insertWidget(0, m_bar);
    auto *row = new QHBoxLayout(m_bar);
    row->setContentsMargins(px(8), px(4), px(8), px(4));
    row->setSpacing(px(4));
    const auto *list = window && window->commands()
        ? qobject_cast<KAbstractListCommand *>(window->commands()->findCommand(QStringLiteral("PrintPreviewBar")))
        : nullptr;
    // Without a window, commands or a list of that name the loop has no entries and the bar stays
    // empty. An entry that yields no widget becomes a gap.
    for (const KAbstractListCommand::Entry &entry : list ? list->entries() : QVector<KAbstractListCommand::Entry>()) {
        if (QWidget *control = entry.command ? entry.command->requestWidget(m_bar, KCommand::PocketWidget) : nullptr)
            row->addWidget(control);
        else
            row->addSpacing(px(12));
    }
    row->addStretch(1);
}

// ---- Reading ----

KxVynVpReading::KxVynVpReading(KxSubWindow *window, KxVynViewPages *pages, IKVynViewPage *core, KxViews *views)
    : KxVynViewPage(window, pages, core, views)
    , m_view(new KxVynReadingView(this, coreView(ReadingView), QStringLiteral("Reading")))
{
    m_view->setFocusPolicy(Qt::WheelFocus);
    plainLayout(this)->addWidget(m_view);
    views->addView(m_view);
}

KxVynView *KxVynVpReading::mainView() const
{
    return m_view;
}

bool KxVynVpReading::onCorePageActivated()
{
    // The show has a target for commands and input of its own while it runs.
    m_view->Set_ActionTarget(m_view->coreView()->GetActionTarget());
    m_view->Set_ViewEvent(m_view->coreView()->GetViewEvent());
    m_view->setFocus();
    return KxVynViewPage::onCorePageActivated();
}

bool KxVynVpReading::onCorePageDeactivated()
{
    // Both belong to the core's view and are fetched anew at each activation, so the widget does
    // not hold on to them after the page is left.
    m_view->Set_ActionTarget(nullptr);
    m_view->Set_ViewEvent(nullptr);
    return true;
}

void KxVynVpReading::wheelEvent(QWheelEvent *event)
{
    QCoreApplication::sendEvent(m_view, event);
}
