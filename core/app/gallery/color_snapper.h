#pragma once
#include <QEventLoop>
#include <QImage>
#include <QWidget>

/// Lets the user take a colour from anywhere on the screen.
class KxColorSnapperWidget : public QWidget {
    Q_OBJECT
public:
    explicit KxColorSnapperWidget(QWidget *parent = nullptr);
    ~KxColorSnapperWidget() override;

    /// Returns when a colour was clicked; false when the user gave up.
    bool exec();
    QColor getSnappedColor() const { return m_color; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QColor colorAt(const QPoint &position) const;
    QRect lensRect() const;
    void finish(const QColor &color);

    QImage m_screen;
    QPoint m_pointer;
    QColor m_color;
    QEventLoop m_loop;
    bool m_pressed = false;
};
