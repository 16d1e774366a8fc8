/*
 * Declares a window that shows an icon beside a text, and a toast built on it that limits its own
 * time on the screen. One timer serves both the wait and the fading, while an elapsed timer tells
 * how far it has got.
 */
#pragma once
#include <QElapsedTimer>
#include <QIcon>
#include <QPointer>
#include <QTimer>
#include <QWidget>

class QLabel;

/// A frameless window with an icon and a text.
class KLiteWidgetContainerWindow : public QWidget {
    Q_OBJECT
public:
    KLiteWidgetContainerWindow(QWidget *anchor, Qt::WindowFlags flags);
    void setDefaultText(const QString &text);
    void setIcon(const QIcon &icon);

protected:
    void paintEvent(QPaintEvent *event) override;
    QPointer<QWidget> m_related;

private:
    QLabel *m_icon, *m_text;
};

/// Tells something in passing: appears over its window, fades and needs no answer.
class KLiteToastWidget : public KLiteWidgetContainerWindow {
    Q_OBJECT
public:
    explicit KLiteToastWidget(QWidget *anchor, int windowFlags = int(Qt::Tool), QStyle *style = nullptr);

    void setShowUpDuration(int milliseconds) { m_duration = milliseconds; }
    // Added after the alignment; takes effect at the next show.
    void setAnchorOffset(const QPoint &offset) { m_offset = offset; }
    void show(QWidget *anchor, int alignment);

    static void showTip(QWidget *parent, const QString &text, const QIcon &icon, int milliseconds, int windowType = int(Qt::Tool), bool = true,
        int = -1, int alignment = Qt::AlignHCenter | Qt::AlignTop, QStyle *style = nullptr, bool = false);

private:
    void onTick();
    QTimer m_timer;
    QElapsedTimer m_shown;
    QPoint m_offset;
    // In milliseconds; the fading comes on top of the duration, so a toast lasts about 3300 by
    // default.
    int m_duration = 3000, m_fade = 300;
};
