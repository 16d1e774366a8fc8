#pragma once
#include "vyn/ui/online/assistant/bubble.h"

class KxMainWindow;

/// Says why a presentation takes no changes now. Stands at the pane of the assistant, and moves with it.
class KxVynAIEditToast : public KBubble {
    Q_OBJECT
public:
    /// One for each window, which owns it.
    static KxVynAIEditToast *of(KxMainWindow *window);
    void showToast();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    explicit KxVynAIEditToast(KxMainWindow *window);
    void updatePosition();

    KxMainWindow *const m_window;
};
