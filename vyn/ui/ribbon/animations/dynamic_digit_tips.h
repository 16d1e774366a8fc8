#pragma once
#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>
#include <QWidget>

/// Shows once, below the effects, that numbers of a text can count up. Goes by itself.
class KxVynDynamicDigitAniTips : public QWidget {
    Q_OBJECT
public:
    /// Without offsets it lies centrally below the first effects.
    KxVynDynamicDigitAniTips(QWidget *anchor, QWidget *parent, int xOffset = 0, int yOffset = 0);
    void updatePosition();

Q_SIGNALS:
    /// The user wants to try it.
    void applyEffect();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool isAnchorSeen() const;

    const QPointer<QWidget> m_anchor; ///< ribbons are made anew
    int m_xOffset, m_yOffset;
    QElapsedTimer m_time;
    QTimer m_frames;
};
