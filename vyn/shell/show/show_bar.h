#pragma once
#include "vyn/ui/show/show_panel.h"

#include <QTimer>

struct IKSlideShowWindow;

/// The way through a running show for the mouse alone. Seen for a moment after the pointer moved.
class KxShowToolBar : public ShowPanel {
    Q_OBJECT
public:
    KxShowToolBar(QWidget *window, IKSlideShowWindow *show);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void followPointer();

    QTimer m_watch;
    QPoint m_pointer;
    int m_rest = 0; ///< looks that found the pointer where it was
};
