#pragma once
#include "core/app/window/window_base.h"
#include "core/base/notify_sink.h"
#include "core/runtime/inhibit_sleep.h"
#include "vyn/shell/window/window_notices.h"

#include <QPointer>
#include <QTimer>

class KxRehearsalToolbar;
class KxVynSlideView;
class QScreen;
struct IKSlideShowWindow;

/// The window in which people see a running show. Closing it ends the show.
class KxVynShowWindowFullScreen : public QWidget, public KxWindowBase, public KxWindowCoreNotify {
    Q_OBJECT
public:
    explicit KxVynShowWindowFullScreen(IKSlideShowWindow *core);

    /// On the display that the show is meant for.
    void showOnDisplay();
    KxVynSlideView *slideView() const { return m_view; }

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    bool windowCoreNotify(IKWindow *window, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;
    // Scripts place it, too.
    bool resizeNotify(zavNotify *) override { return followCore(); }
    bool positionNotify(zavNotify *) override { return followCore(); }

private:
    bool followCore();
    /// A projector that is plugged in gets the slides, unless they have a display of their own.
    void takeDisplay(const QScreen *screen);
    void moveTo(const QScreen *screen);
    void comeForward();
    /// While the speaker works at a desk on another display.
    void stayAboveDesk();
    /// Of the shows that fill one display only the one above plays.
    static void pauseCoveredShows();
    /// The audience doesn't wait for a dialog of another window.
    void goOnBesideDialogs();
    void followRehearsal();

    IKSlideShowWindow *m_core; ///< null once the show is over
    KxVynSlideView *m_view;
    QPointer<QScreen> m_display; ///< that the show fills
    bool m_isMoving = false; ///< to another display
    int m_forward = 0; ///< the greater, the later it came to the front
    bool m_isCovered = false; ///< by another show
    bool m_isAlone = true; ///< nothing else that speakers show has come before it
    QPointer<QWidget> m_bar;
    QWidget *m_recording = nullptr; ///< null while a speaker's desk has it
    QPointer<KxRehearsalToolbar> m_rehearsal; ///< on the speaker's desk when there is one
    QTimer m_unanswered; ///< a question over a kiosk, whose visitor may have left
    WindowNotices m_notices { this };
    KInhibitSleep m_awake { QStringLiteral("Slide show") };
};
