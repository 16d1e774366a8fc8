/*
 * Keeps a countdown widget over a show in step with the show's countdown bar. Notifications first
 * register that bar, then lead to follow(), which creates, restarts or deletes the widget. When
 * the widget goes first, the bar is made invisible in turn; when the show goes, this object
 * deletes itself.
 */
#include "vyn/shell/show/show_count_down.h"

#include "core/base/notify_records.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/ui/show/count_down_widget.h"

ShowCountDown::ShowCountDown(IKSlideShowWindow *show, std::function<QWidget *()> place)
    : KxWindowCoreNotify(show, this)
    , m_show(show)
    , m_place(std::move(place))
{
}

ShowCountDown::~ShowCountDown()
{
    delete m_widget;
}

bool ShowCountDown::windowCoreNotify(IKWindow *, zavNotify *notify)
{
    if (notify->code == NotifyCountDownBar)
        addCoreObject(m_show->GetCountDownToolBar());
    else if (notify->code == NotifyCountDownBarVisible)
        follow();
    return true;
}

bool ShowCountDown::destroyNotify(zavNotify *notify)
{
    if (notify->sender != m_show)
        return true;
    // Must come before the delete: the handler of destroyed then leaves the ending show alone.
    m_show = nullptr;
    delete m_widget;
    deleteLater();
    return true;
}

void ShowCountDown::follow()
{
    if (!m_show->GetCountDownToolBar()->IsVisible()) {
        delete m_widget;
        return;
    }
    QWidget *place = m_widget ? nullptr : m_place();
    if (m_widget) {
        m_widget->startCountDown();
    } else if (place) {
        m_widget = new kxVynCountDownWidget(place);
        connect(m_widget, &QObject::destroyed, this, [this] {
            m_widget.clear(); // it is still known while it goes
            // As m_widget is cleared by now, a notification caused by this call finds nothing to
            // delete twice.
            if (m_show)
                m_show->GetCountDownToolBar()->SetVisible(0);
        });
    } else {
        return;
    }
    m_widget->show();
    m_widget->raise();
}
