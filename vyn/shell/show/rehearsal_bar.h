#pragma once
#include <QTimer>
#include <QWidget>

class QLabel;
class QToolButton;
struct IKSlideShowWindow;

/// Times of the slide and of the whole show while timings are rehearsed. It lies over the show and can be dragged by
/// its title.
class KxRehearsalToolbar : public QWidget {
    Q_OBJECT
public:
    KxRehearsalToolbar(QWidget *window, IKSlideShowWindow *show);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void run(uint32_t command);
    void refresh();
    int titleHeight() const;

    IKSlideShowWindow *m_show; ///< outlives this
    QLabel *m_slide, *m_total;
    QToolButton *m_pause;
    QTimer m_clock;
    QPoint m_pressed; ///< null unless the title is held
    bool m_isDragged = false;
};
