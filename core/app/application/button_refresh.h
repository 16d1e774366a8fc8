#pragma once
#include "core/app/command/command.h"

#include <QPointer>
#include <QTimer>

#include <deque>

class KxMainWindow;

/// Buttons tell the state of what is selected, one after the other. Where thousands of shapes are, that takes a while: then
/// whatever people do comes in between.
class ButtonRefresh : public QObject {
public:
    explicit ButtonRefresh(QObject *parent);

    /// All that can be seen in the window; those that had no turn since the last time come first.
    void add(KxMainWindow *window);
    void run();

private:
    struct Step {
        QPointer<KxMainWindow> window;
        QPointer<KCommand> command;
        bool isLast = false; ///< all of the window's have had their turn
    };
    void take(const Step &step);

    std::deque<Step> m_steps;
    QTimer m_timer;
};
