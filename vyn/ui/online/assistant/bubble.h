#pragma once
#include <QPropertyAnimation>
#include <QTimer>
#include <QWidget>

/// A few words that point at something. They fade in, go by themselves, and never take the keys.
class KBubble : public QWidget {
    Q_OBJECT
public:
    enum Tail { TailRight, TailBelow };
    struct Look {
        Tail tail;
        QColor fill, outline;
    };
    KBubble(const QString &text, const QIcon &icon, const Look &look, QWidget *parent);

    /// Until this is over; one that is seen already keeps its time.
    void showFor(int milliseconds);
    void hideSoftly();
    /// The end of the tail, on the screen.
    void pointAt(const QPoint &place);

Q_SIGNALS:
    void clicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    const Look m_look;
    QPropertyAnimation m_fade;
    QTimer m_end;
};
