#pragma once
#include <QElapsedTimer>
#include <QPoint>
#include <QPointer>
#include <QWidget>

#include <vector>

/// People who double-click everything mean one click: what the first one has opened doesn't get the second.
class SecondClick {
public:
    /// Hears of everything that widgets get. True: this one gets nothing.
    bool takes(QWidget *receiver, const QEvent *event);

    /// Property of windows that the first click opens and the second one changes.
    static constexpr char IsWanted[] = "wantsSecondClick";

private:
    bool isNew(const QWidget *widget) const;

    std::vector<QPointer<QWidget>> m_opened; ///< since the last press
    QElapsedTimer m_sincePress;
    QPoint m_at;
    ulong m_time = 0;
    Qt::MouseButton m_button = Qt::NoButton;
    bool m_isTaking = false; ///< until the button is let go
};
