#include "vyn/shell/application/edit_locker.h"

#include "core/app/application/application.h"
#include "core/app/popup/popup.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/view/view.h"
#include "core/app/window/main_window.h"
#include "core/app/ribbon/status_bar.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "vyn/shell/application/edit_lock_cluster.h"
#include "vyn/shell/application/qt_application.h"
#include "vyn/ui/online/assistant/edit_toast.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QScrollBar>
#include <QShortcutEvent>

static IKDocument *documentOfMainWindow(const KxMainWindow *window)
{
    IKMainWindow *core = window ? window->coreMainWindow() : nullptr;
    IKWindow *active = core ? core->activeWindow() : nullptr;
    return active ? active->GetPresentation() : nullptr;
}

KxVynEditLocker::KxVynEditLocker(QObject *parent, IKCoreObject *documents, IKCoreObject *windows)
    : QObject(parent)
    , m_documents(documents, this)
    , m_windows(windows, this)
{
}

void KxVynEditLocker::lockDocument(IKDocument *document, Mode mode, bool tells)
{
    if (m_locks.isEmpty())
        QCoreApplication::instance()->installEventFilter(this);
    m_locks[document] = { mode, tells };
    follow();
}

void KxVynEditLocker::unlockDocument(IKDocument *document)
{
    if (!m_locks.remove(document))
        return;
    if (m_locks.isEmpty())
        QCoreApplication::instance()->removeEventFilter(this);
    follow();
}

/// What surrounds a document belongs to the one in front.
void KxVynEditLocker::follow()
{
    for (KMainWindow *window : KxApplication::instance()->getMainWindows()) {
        if (auto *own = qobject_cast<KxMainWindow *>(window))
            setChromeEnabled(own, !m_locks.contains(documentOfMainWindow(own)));
    }
}

void KxVynEditLocker::setChromeEnabled(KxMainWindow *window, bool enabled)
{
    for (QWidget *part : { static_cast<QWidget *>(window->headerBar()), static_cast<QWidget *>(window->statusBar()),
             static_cast<QWidget *>(window->taskpaneContainer()) }) {
        if (part)
            part->setEnabled(enabled);
    }
    if (enabled)
        return;
    for (KPopupWidget *popup : window->findChildren<KPopupWidget *>()) {
        if (popup->isVisible())
            popup->forceClose();
    }
}

bool KxVynEditLocker::mayPass(const QKeySequence &shortcut) const
{
    IKDocument *document = documentOfMainWindow(KxApplication::currentMainWindow());
    KxVynApplication *application = KxVynApplication::instance();
    auto *wishes = static_cast<core_edit_locker::IEditLockCluster *>(application ? application->editLockCluster() : nullptr);
    const QKeySequence closing(Qt::CTRL + Qt::Key_W);
    return shortcut == QKeySequence(QKeySequence::New) || shortcut == closing || shortcut == QKeySequence(QKeySequence::NextChild)
        || (shortcut == QKeySequence(QKeySequence::Save) && !(wishes && wishes->getFlag0(document)));
}

bool KxVynEditLocker::blocks(QObject *watched, QEvent *event, Mode mode) const
{
    const auto *widget = qobject_cast<QWidget *>(watched);
    const bool isView = qobject_cast<KxView *>(watched), isDisabled = widget && !widget->isEnabled();
    const bool isFrozenBar = mode == Strict && qobject_cast<QScrollBar *>(watched);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
        return isDisabled || isView || isFrozenBar;
    case QEvent::MouseMove:
        return isDisabled || (isView && static_cast<QMouseEvent *>(event)->buttons());
    case QEvent::InputMethod:
    case QEvent::DragEnter:
    case QEvent::Drop:
        return isDisabled || isView;
    case QEvent::KeyPress: {
        const int key = static_cast<QKeyEvent *>(event)->key();
        return isDisabled || key == Qt::Key_Alt || (isView && key != Qt::Key_PageUp && key != Qt::Key_PageDown);
    }
    case QEvent::Wheel:
        return mode == Strict;
    case QEvent::Shortcut:
        return isDisabled || !mayPass(static_cast<QShortcutEvent *>(event)->key());
    default:
        return false;
    }
}

void KxVynEditLocker::tellWhy()
{
    KxVynAIEditToast::of(KxApplication::currentMainWindow())->showToast();
}

bool KxVynEditLocker::eventFilter(QObject *watched, QEvent *event)
{
    const Lock lock = m_locks.value(documentOfMainWindow(KxApplication::currentMainWindow()));
    if (lock.mode == Unlocked || !blocks(watched, event, lock.mode))
        return false;
    if (lock.tells && event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonRelease)
        tellWhy();
    return true;
}
