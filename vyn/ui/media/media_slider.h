#pragma once
#include <QSlider>

/// The way through a medium, or its volume. Jumps to where it is pressed, and says which value lies under the pointer.
class KxVynMediaSlider : public QSlider {
    Q_OBJECT
public:
    KxVynMediaSlider(Qt::Orientation orientation, QWidget *parent, int length);

Q_SIGNALS:
    void mouseHover(int value);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    int valueAt(const QPoint &point) const;

    int m_hover = -1; ///< pixel of a time; -1: the pointer is elsewhere
};
