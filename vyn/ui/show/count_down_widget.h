#pragma once
#include "vyn/ui/show/show_panel.h"

#include <QTimer>

class QLabel;
class QToolButton;

/// The time that is left, over a running show. It can be dragged, and goes by itself when the time is over.
class kxVynCountDownWidget : public ShowPanel {
    Q_OBJECT
public:
    explicit kxVynCountDownWidget(QWidget *show);
    ~kxVynCountDownWidget() override;
    /// From the time that the user chose last.
    void startCountDown();

private:
    void pass();
    void pause(bool on);
    void chooseTime();
    void showTime();

    QLabel *m_time;
    QToolButton *m_pause, *m_reset;
    QTimer m_clock;
    int m_left = 0, m_reminder; ///< seconds; below 0 since the end
    bool m_promptsAtEnd = false;
};
