#pragma once
#include <QPointer>
#include <QVector>
#include <QWidget>

struct zavNotify;

/// Beside those of core/base/notify_codes.h. Whoever takes the keys gives them back; nests.
constexpr int NotifyTakeFocus = 0x2046, NotifyGiveFocusBack = 0x2047;

/// What modules want of any window in which a presentation is seen: that it tells something, takes the keys for a while,
/// or says where it is.
class WindowNotices {
public:
    explicit WindowNotices(QWidget *window)
        : m_window(window)
    {
    }
    /// shown: the part of the window that people look at.
    void answer(zavNotify *notify, QWidget *shown);

private:
    struct Focus {
        QPointer<QWidget> window, widget;
    };
    QWidget *const m_window;
    QVector<Focus> m_former; ///< who had the keys, for each time that they were taken
};
