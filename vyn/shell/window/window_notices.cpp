/*
 * Answers notices from modules on behalf of one window, choosing by the notice's code. Results
 * such as the window handle or screen number are written into the notice itself, so the sender
 * reads them there afterwards.
 */
#include "vyn/shell/window/window_notices.h"

#include "core/app/application/application.h"
#include "core/app/popup/toast.h"
#include "core/base/notify_records.h"

#include <QApplication>
#include <QScreen>

void WindowNotices::answer(zavNotify *notify, QWidget *shown)
{
    switch (notify->code) {
    case NotifyGetHWnd:
        static_cast<zavGetHWndNotify *>(notify)->window = m_window->window()->winId();
        break;
    case NotifyToast: {
        // The code alone tells which type the notice has, so a sender must pair them exactly.
        const auto *toast = static_cast<zavNotfiyArg4<QString, QString, int, bool> *>(notify);
        KLiteToastWidget::showTip(shown, toast->a1, KApplication::loadIcon(toast->a2), toast->a3, toast->a4 ? Qt::Popup : Qt::Tool);
        break;
    }
    case NotifyTakeFocus:
        // Noted before the window is activated, or it would record itself.
        m_former.append(Focus { QApplication::activeWindow(), QApplication::focusWidget() });
        m_window->activateWindow();
        shown->setFocus(Qt::OtherFocusReason);
        break;
    case NotifyGiveFocusBack: {
        // The latest taker gives back first; without one, both pointers are null and nothing
        // moves.
        const Focus former = m_former.isEmpty() ? Focus() : m_former.takeLast();
        if (former.window)
            former.window->activateWindow();
        if (former.widget)
            former.widget->setFocus(Qt::OtherFocusReason);
        break;
    }
    case NotifyScreenNumber:
        static_cast<zavNotfiyArg1<int> *>(notify)->a1 = QGuiApplication::screens().indexOf(m_window->screen());
        break;
    default: break;
    }
}
