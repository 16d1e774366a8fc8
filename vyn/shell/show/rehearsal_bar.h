#pragma once
#include "vyn/ui/show/show_panel.h"

#include <QTimer>

class QLabel;
class QToolButton;
struct IKSlideShowWindow;

/// Times of the slide and of the whole show while timings are rehearsed. It is dragged by its title.
class KxRehearsalToolbar : public ShowPanel {
    Q_OBJECT
public:
    KxRehearsalToolbar(QWidget *window, IKSlideShowWindow *show);
    void refresh();

protected:
    void paintEvent(QPaintEvent *event) override;
    bool isHandle(const QPoint &point) const override;

private:
    void run(uint32_t command);
    int titleHeight() const;

    IKSlideShowWindow *m_show; ///< outlives this
    QLabel *m_slide, *m_total;
    QToolButton *m_pause;
    QTimer m_clock;
};
