#pragma once
#include "core/base/notify_sink.h"

#include <QObject>
#include <QPointer>
#include <QRect>

class KxMainWindow;
class QScreen;
struct IKSlideShowWindow;

/// Keeps the main window with the speaker's desk on a display that the audience doesn't see, however displays come and go,
/// and brings it back at the end. A talk that began without a desk gets one when such a display comes. Goes with its show.
class ShowDesk : public QObject, public KxWindowCoreNotify {
public:
    ShowDesk(IKSlideShowWindow *show, const QWidget *screen);

protected:
    bool windowCoreNotify(IKWindow *window, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    bool hasWindow();
    void findDisplay();
    void moveTo(QScreen *screen);

    IKSlideShowWindow *m_show; ///< null once it is over
    const QPointer<const QWidget> m_screen; ///< what the audience sees
    int m_patience = 10; ///< how often it waits for that at most
    QPointer<KxMainWindow> m_window; ///< null as long as there is no desk
    QPointer<QScreen> m_audience; ///< that has the show
    QRect m_place; ///< before the show; null while the window has not been moved
    Qt::WindowStates m_states;
    bool m_wasBrought = false; ///< to the front
    bool m_hasAudience = false; ///< it sees a display, which must never be that of the desk
};
