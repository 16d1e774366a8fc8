/*
 * Provides two number fields, one that also reads letters as numbers and one that allows entries
 * outside its limits until they are checked.
 */
#include "vyn/ui/dialogs/format/list_spin_boxes.h"

#include <QKeyEvent>

QValidator::State BulletsNumbSpinBox::validate(QString &, int &) const
{
    return QValidator::Acceptable;
}

// Letters count in base 26 from a = 1, so "ab" gives 1 * 26 + 2 = 28. Any other character switches
// to plain digits, and text yielding 0 keeps the current value.
int BulletsNumbSpinBox::valueFromText(const QString &text) const
{
    int letters = 0;
    for (const QChar letter : text.toLower()) {
        const int place = letter.unicode() - 'a' + 1;
        // Stopping beyond the maximum also keeps long words from overflowing.
        if (place < 1 || place > 26 || letters > maximum()) {
            letters = 0;
            break;
        }
        letters = letters * 26 + place;
    }
    const int number = letters ? letters : text.toInt();
    return number ? number : value();
}

SpSpinBox::SpSpinBox(int least, int most, QWidget *parent)
    : QSpinBox(parent)
    , m_least(least)
    , m_most(most)
{
    // The wide range lets numbers outside the limits be typed; check and stepBy apply m_least and
    // m_most.
    setRange(0, INT_MAX);
}

bool SpSpinBox::check()
{
    const int wanted = qBound(m_least, value(), m_most);
    if (wanted == value())
        return true;
    setValue(wanted);
    setFocus();
    selectAll();
    return false;
}

void SpSpinBox::stepBy(int steps)
{
    // Steps land on multiples: with step 5, 7 goes up to 10 and down to 5.
    const int step = singleStep(), over = value() % step;
    const int base = value() - over + (over && steps < 0 ? step : 0);
    setValue(qBound(m_least, base + step * steps, m_most));
    selectAll();
}

bool SpSpinBox::event(QEvent *event)
{
    const bool isReturn = event->type() == QEvent::KeyPress
        && (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Return || static_cast<QKeyEvent *>(event)->key() == Qt::Key_Enter);
    if (isReturn) {
        // Brings value up to date with the typed text before checking; a corrected entry swallows
        // the key, so Enter goes no further.
        interpretText();
        if (!check())
            return true;
    }
    return QSpinBox::event(event);
}
