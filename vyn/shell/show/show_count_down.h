#pragma once
#include "core/base/notify_sink.h"

#include <QPointer>

#include <functional>

class kxVynCountDownWidget;
struct IKSlideShowWindow;

/// Shows the time that is left over a running show while its bar for that is visible. Goes with the show.
class ShowCountDown : public QObject, public KxWindowCoreNotify {
public:
    /// place: the widget in which the show is seen.
    ShowCountDown(IKSlideShowWindow *show, std::function<QWidget *()> place);
    ~ShowCountDown() override;

protected:
    bool windowCoreNotify(IKWindow *, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    void follow();

    IKSlideShowWindow *m_show; ///< null once it is over
    const std::function<QWidget *()> m_place;
    QPointer<kxVynCountDownWidget> m_widget;
};
