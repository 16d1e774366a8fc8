#include "vyn/shell/window/mdi_area.h"

#include "core/layer/view.h"
#include "vyn/shell/window/sub_window.h"
#include "vyn/ui/views/pages/view_page.h"
#include "vyn/ui/views/reading_view.h"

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
        core->SetWindowState(isMinimized() ? 1 : isMaximized() ? 2 : 0);
        core->SetPosition(x(), y());
        core->SetSize(width(), height());
    }
}

void KxVynMdiSubWindow::moveEvent(QMoveEvent *event)
{
    KMdiSubWindow::moveEvent(event);
    tellPlace();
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

QMdiSubWindow *KxVynMdiArea::addSubWindowInternal(QWidget *widget, Qt::WindowFlags flags)
{
    if (!widget || qobject_cast<QMdiSubWindow *>(widget))
        return KMdiArea::addSubWindowInternal(widget, flags);
    auto *frame = new KxVynMdiSubWindow(viewport(), flags);
    frame->setAttribute(Qt::WA_DeleteOnClose);
    frame->setWidget(widget);
    return KMdiArea::addSubWindowInternal(frame, flags);
}
