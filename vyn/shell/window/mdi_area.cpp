/*
 * Gives each document widget a frame in the tabbed area, keeps the core informed of where that
 * frame is, and moves documents between main windows when their tab is dropped elsewhere. Frames
 * are made in addSubWindowInternal; afterwards their move, resize and state events go to the base
 * class first and then through tellPlace to the core window. The document is looked up again on
 * each event, because a frame can be without one or hold a widget of another class.
 */
#include "vyn/shell/window/mdi_area.h"

#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/layer/view.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/shell/window/sub_window.h"
#include "vyn/ui/views/pages/view_page.h"
#include "vyn/ui/views/reading_view.h"

#include <QApplication>

void KxVynMdiSubWindow::beforeMdiRearrange(bool sideBySide)
{
    KMdiSubWindow::beforeMdiRearrange(sideBySide);
    const auto *document = qobject_cast<KxVynSubWindow *>(widget());
    if (auto *show = document ? qobject_cast<KxVynReadingView *>(document->currentPageView()) : nullptr)
        show->forceUpdate();
}

void KxVynMdiSubWindow::tellPlace()
{
    const auto *document = qobject_cast<KxVynSubWindow *>(widget());
    if (IKWindow *core = document ? document->coreWindow() : nullptr) {
        // The same numbers as for the main window: 0 normal, 1 minimised, 2 maximised. The
        // position is relative to the area that holds the frame, not to the screen.
        core->SetWindowState(isMinimized() ? 1 : isMaximized() ? 2 : 0);
        core->SetPosition(x(), y());
        core->SetSize(width(), height());
    }
}

bool KxVynMdiSubWindow::focusNextPrevChild(bool next)
{
    // The toolkit asks when the one with the keys hides, and gives them to this frame when it finds none: for ever.
    auto *main = qobject_cast<KxMainWindow *>(window());
    // The usual search goes on while some other widget than this frame has usable keys. Otherwise
    // the main window hands them out, and true tells the toolkit that the search is over.
    if (!main || (hasUsableKeys(main) && main->focusWidget() != this))
        return KMdiSubWindow::focusNextPrevChild(next);
    returnKeys(main);
    return true;
}

void KxVynMdiSubWindow::moveEvent(QMoveEvent *event)
{
    KMdiSubWindow::moveEvent(event);
    tellPlace();
    // What they show of the window behind them has moved.
    const auto *document = qobject_cast<KxVynSubWindow *>(widget());
    if (const KxVynViewPage *page = document ? document->currentPage() : nullptr) {
        for (KxView *view : page->findChildren<KxView *>())
            view->updateGaussianBlurArea();
    }
}

void KxVynMdiSubWindow::resizeEvent(QResizeEvent *event)
{
    KMdiSubWindow::resizeEvent(event);
    tellPlace();
}

void KxVynMdiSubWindow::changeEvent(QEvent *event)
{
    KMdiSubWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange)
        tellPlace();
}

KxVynMdiArea::KxVynMdiArea(QWidget *parent)
    : KMdiArea(parent)
{
    // Once the tab bar is through with its event: it may lose the tab.
    connect(tabBarEx(), &KDocTabbarEx::dropped, this, &KxVynMdiArea::moveDropped, Qt::QueuedConnection);
}

void KxVynMdiArea::moveDropped(QMdiSubWindow *frame, const QPoint &global)
{
    const auto *document = frame ? qobject_cast<KxVynSubWindow *>(frame->widget()) : nullptr;
    auto *moved = document ? dynamic_cast<KVDocumentWindow *>(document->coreWindow()) : nullptr;
    // Null where no window of this program lies under the point. There the document gets a main
    // window of its own, unless it is the only tab and would gain nothing. Over another main
    // window it moves there; over any other window of the program, or its own, it stays.
    const QWidget *below = QApplication::topLevelAt(global);
    if (!moved || below == window())
        return;
    if (const auto *other = qobject_cast<const KxMainWindow *>(below))
        KVApplication::getInstance()->moveWindow(moved, dynamic_cast<IKVynMainWindow *>(other->coreMainWindow()));
    else if (!below && tabBarEx()->count() > 1)
        KVApplication::getInstance()->moveToNewWindow(moved);
}

QMdiSubWindow *KxVynMdiArea::addSubWindowInternal(QWidget *widget, Qt::WindowFlags flags)
{
    // A widget that is already a frame must not be wrapped in a second one.
    if (!widget || qobject_cast<QMdiSubWindow *>(widget))
        return KMdiArea::addSubWindowInternal(widget, flags);
    auto *frame = new KxVynMdiSubWindow(viewport(), flags);
    // Closing the frame also deletes the document widget, which becomes its child in the next
    // line.
    frame->setAttribute(Qt::WA_DeleteOnClose);
    frame->setWidget(widget);
    return KMdiArea::addSubWindowInternal(frame, flags);
}
