/*
 * A spin box for times in milliseconds, shown as text such as "01:30". Typed text goes through
 * textToMilliseconds() into take(), which accepts a value in the range and tells listeners;
 * setValue() changes it silently for the program. On leaving the field the text is written anew
 * from the value, so rejected input disappears.
 */
#include "vyn/ui/dialogs/media/second_edit.h"

#include "core/app/widgets/show_anew.h"

#include <QKeyEvent>
#include <QRegularExpressionValidator>

constexpr qint64 Second = 1000, Minute = 60 * Second, Hour = 60 * Minute;

KMSecondEdit::KMSecondEdit(QWidget *parent)
    : KLiteSpinEditor(parent)
{
    lineEdit()->setValidator(new QRegularExpressionValidator(QRegularExpression(QStringLiteral("[\\d:.,]*")), this));
    lineEdit()->setText(textOf(m_value));
}

QString KMSecondEdit::textOf(qint64 time)
{
    constexpr qint64 Hundredth = 10;
    QString seconds = QStringLiteral("%1").arg(time % Minute / Second, 2, 10, QLatin1Char('0'));
    if (const qint64 rest = time % Second / Hundredth) {
        // 5250 gives "05.25"; 3500 gives "03.50" first and loses its last zero. Smaller parts than
        // hundredths are cut, not rounded.
        seconds += QStringLiteral(".%1").arg(rest, 2, 10, QLatin1Char('0'));
        if (seconds.endsWith(QLatin1Char('0')))
            seconds.chop(1);
    }
    const QString minutes = QStringLiteral("%1:").arg(time % Hour / Minute, 2, 10, QLatin1Char('0')) + seconds;
    return time < Hour ? minutes : QStringLiteral("%1:").arg(time / Hour) + minutes;
}

qint64 KMSecondEdit::textToMilliseconds(const QString &text)
{
    const QStringList parts = text.trimmed().replace(QLatin1Char(','), QLatin1Char('.')).split(QLatin1Char(':')); // "4,5" in half the world
    double time = 0;
    // The last three parts count as hours, minutes and seconds: "1:2:3:4" is read as 2:03:04. An
    // empty part is zero, so ":30" is half a minute.
    for (const QString &part : parts.mid(qMax(0, parts.size() - 3))) {
        bool isNumber = part.isEmpty();
        const double number = part.isEmpty() ? 0 : part.toDouble(&isNumber);
        if (!isNumber || number < 0)
            return -1;
        time = time * 60 + number;
    }
    constexpr double Hundredths = 100;
    // Rounds to hundredths. The tiny addition helps halves that a double holds slightly too low:
    // 12.345 is to become 12350, not 12340.
    return qint64(time * Hundredths + 0.5 + 1e-6) * 10;
}

void KMSecondEdit::setRange(int least, int most)
{
    m_least = least;
    m_most = most;
}

void KMSecondEdit::setValue(int value)
{
    if (value < m_least || value > m_most)
        return;
    m_value = value;
    showAnew(lineEdit(), [&] { lineEdit()->setText(textOf(value)); });
}

void KMSecondEdit::take(qint64 value)
{
    // The -1 for unreadable text falls out here too, as long as the least value isn't negative.
    if (value < m_least || value > m_most || value == m_value)
        return;
    m_value = int(value);
    Q_EMIT updateValue();
}

void KMSecondEdit::stepBy(int steps)
{
    constexpr int Step = 358;
    // Counted in 64 bits, so that many steps can't overflow before the bounds apply.
    take(qBound<qint64>(m_least, m_value + qint64(steps) * Step, m_most));
    lineEdit()->setText(textOf(m_value));
    lineEdit()->selectAll();
}

void KMSecondEdit::keyReleaseEvent(QKeyEvent *event)
{
    KLiteSpinEditor::keyReleaseEvent(event);
    // Keys that leave the text alone, such as arrows, must not read a rounded text back: 358 is
    // shown as "00:00.35" and would become 350.
    if (lineEdit()->isModified())
        take(textToMilliseconds(lineEdit()->text()));
}

void KMSecondEdit::focusOutEvent(QFocusEvent *event)
{
    KLiteSpinEditor::focusOutEvent(event);
    take(textToMilliseconds(lineEdit()->text()));
    lineEdit()->setText(textOf(m_value));
}
