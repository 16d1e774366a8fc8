#pragma once
#include <QPointer>
#include <QWidget>

class KListCommand;

/// A few buttons near the pointer, over text that was just selected or a context menu. They fade while the pointer goes
/// away, and are gone with the next key or click elsewhere.
class KxMiniToolBar : public QWidget {
    Q_OBJECT
public:
    KxMiniToolBar(KListCommand *commands, QWidget *window);
    /// Over that point of the screen, or below it where the window has no room above; below says where what stands there ends.
    void showAt(const QPoint &point, int below = 0);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void timerEvent(QTimerEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    int distance() const;
    int m_timer = 0;
    int m_near = 0; ///< how far away the pointer has been at the nearest
};
