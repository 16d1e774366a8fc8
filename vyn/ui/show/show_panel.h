#pragma once
#include <QWidget>

/// Something small that lies over a running show and can be dragged about in it. Clicks on it are no clicks on the slide.
/// It has the colours of the program's windows, as its icons do.
class ShowPanel : public QWidget {
    Q_OBJECT
public:
    explicit ShowPanel(QWidget *show);

protected:
    /// Whether the panel is dragged when it is held there.
    virtual bool isHandle(const QPoint &) const { return true; }
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    /// As far as the show leaves room.
    void moveInside(const QPoint &place);
    QPoint m_pressed; ///< in the panel
    enum { Free, Held, Dragged } m_state = Free;
};
