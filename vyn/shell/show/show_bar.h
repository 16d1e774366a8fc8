#pragma once
#include "vyn/ui/show/show_panel.h"

#include <QTimer>

#include <functional>

struct IActionTarget;

/// The way through a running show for the mouse alone. Seen for a moment after the pointer moved.
class KxShowToolBar : public ShowPanel {
    Q_OBJECT
public:
    /// show: null once it is over.
    KxShowToolBar(QWidget *window, std::function<IActionTarget *()> show);

private:
    void followPointer();

    const std::function<IActionTarget *()> m_show;
    QTimer m_watch;
    QPoint m_pointer;
    int m_rest = 0; ///< looks that found the pointer where it was
};
