#include "core/app/dialog/reading_time.h"

#include <QAbstractButton>
#include <QCoreApplication>
#include <QCursor>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>
#include <QTimerEvent>
#include <QWindow>

#include <utility>

static constexpr int kTick = 50, kGlance = 500; // milliseconds
static constexpr int kUnmoved = 3, kFar = 20; // times as long, where the pointer went less far than a hand trembles

ReadingTime::ReadingTime(QWidget *question, int moment, Early early)
    : m_question(question)
    , m_moment(moment)
    , m_early(early)
{
    begin();
    QCoreApplication::instance()->installEventFilter(this);
}

void ReadingTime::begin()
{
    m_seen = 0;
    m_pointer = QCursor::pos();
    m_hasMoved = false;
    if (!m_timer)
        m_timer = startTimer(kTick);
}

/// It may come back to the button that it lay on.
void ReadingTime::notePointer() { m_hasMoved |= (QCursor::pos() - m_pointer).manhattanLength() >= kFar; }

bool ReadingTime::isSeen() const { return m_seen >= kGlance; }

// Clicks wait while the window stands still, and must not find the time over by then: so no clock tells it.
void ReadingTime::timerEvent(QTimerEvent *)
{
    notePointer();
    const QWindow *window = m_question->window()->windowHandle();
    if (window && window->isExposed() && m_question->isVisible())
        m_seen += kTick;
    if (m_seen >= qMax(m_moment * kUnmoved, kGlance))
        killTimer(std::exchange(m_timer, 0));
}

/// Arrows choose another button, and the space bar that goes on through the slides would press it.
static bool isForElsewhere(const QKeyEvent &key, const QWidget *target)
{
    const bool isLetter = !key.text().isEmpty() && key.text().at(0).isLetterOrNumber(), isArrow = key.key() >= Qt::Key_Left && key.key() <= Qt::Key_Down;
    return !(key.modifiers() & Qt::AltModifier) && (isLetter || (isArrow && qobject_cast<const QAbstractButton *>(target)));
}

bool ReadingTime::eventFilter(QObject *target, QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::WindowUnblocked && target == m_question->window()) // another one lay over it, and the second click of two would answer this, too
        begin();
    const bool isOther = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick || type == QEvent::Shortcut;
    const auto *widget = type == QEvent::KeyPress || (isOther && m_early == Anything) ? qobject_cast<QWidget *>(target) : nullptr;
    if (!widget || (widget != m_question && !m_question->isAncestorOf(widget)))
        return false;
    const auto *box = qobject_cast<QMessageBox *>(m_question);
    notePointer();
    const bool isUnmovedClick = isOther && type != QEvent::Shortcut && !m_hasMoved;
    const int moment = box && isUnmovedClick ? m_moment * kUnmoved : m_moment;
    if (m_seen >= moment && (isOther || !isForElsewhere(*static_cast<QKeyEvent *>(event), widget)))
        return false;
    if (isOther && box && box->defaultButton()) // a click takes the keys along
        box->defaultButton()->setFocus();
    if (m_early == Anything)
        begin();
    return true;
}
