#pragma once
#include <QObject>
#include <QPoint>

class QWidget;

/// People read a question before they answer it. What they press while they still look elsewhere answers nothing, and letters and arrows never do:
/// whoever writes or goes through slides doesn't look up at once. Tab, and letters with Alt, are meant for a button.
class ReadingTime final : public QObject {
public:
    enum Early {
        Keys, ///< only these count as pressed by mistake
        Anything, ///< clicks, too, and each mistake begins the time anew. In a box, a pointer that hasn't moved may still mean what was there before
    };
    /// question: owns this or lives longer. moment: how long nobody can have read it, in milliseconds.
    ReadingTime(QWidget *question, int moment, Early early);
    /// It says something else now.
    void begin();
    /// People have had the time to look up.
    bool isSeen() const;

private:
    void timerEvent(QTimerEvent *event) override;
    bool eventFilter(QObject *target, QEvent *event) override;
    void notePointer();

    QWidget *const m_question;
    const int m_moment;
    const Early m_early;
    int m_seen = 0, m_timer = 0;
    QPoint m_pointer;
    bool m_hasMoved = false;
};
