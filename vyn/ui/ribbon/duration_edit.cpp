/*
 * Shows seconds as text in two spin boxes and reads such text back. One writes two decimals with a
 * leading zero and steps along multiples of its step; the other writes clock time and converts
 * through milliseconds. In both, fixup turns what was typed out of range into a time that fits.
 */
#include "vyn/ui/ribbon/duration_edit.h"

#include "core/runtime/typed_number.h"
#include "vyn/ui/dialogs/media/second_edit.h"

#include <QRegularExpression>

#include <cmath>

QString KDurationEdit::textFromValue(double value) const
{
    if (KDoubleSpinBoxBase::textFromValue(value).isEmpty())
        return {}; // cleared
    const QString text = locale().toString(value, 'f', 2);
    return value < 10 ? QLatin1Char('0') + text : text;
}

void KDurationEdit::stepBy(int steps)
{
    // 7.10 goes up to 7.25 and down to 7.00.
    constexpr double Nearly = 1e-6;
    // With a step of 0.25, 7.10 gives 28.4: up stops at 28 (7.00) before the base adds a step,
    // down at 29 (7.25). Nearly keeps 28.9999999 from counting as 28.
    const double grid = value() / singleStep();
    const double next = steps > 0 ? std::floor(grid + Nearly) : std::ceil(grid - Nearly);
    {
        // The stop on the grid is silent; the base's step after it does the reporting.
        const QSignalBlocker quiet(this);
        setValue(next * singleStep());
    }
    KDoubleSpinBoxBase::stepBy(steps > 0 ? 1 : -1);
}

void KDurationEdit::fixup(QString &text) const
{
    bool isNumber = false;
    const double typed = typedNumber(text, locale(), &isNumber);
    if (isNumber && typed < minimum())
        text = textFromValue(minimum());
    else
        KDoubleSpinBoxBase::fixup(text);
}

QString KSecondsEdit::textFromValue(double value) const
{
    return KDoubleSpinBoxBase::textFromValue(value).isEmpty() ? QString() : KMSecondEdit::textOf(std::llround(value * 1000));
}

double KSecondsEdit::valueFromText(const QString &text) const
{
    static const QRegularExpression unit(QStringLiteral("(?<=\\d)\\s*[^\\d:.,]+$")); // "5 sec", as other places show it
    return double(KMSecondEdit::textToMilliseconds(QString(text).remove(unit))) / 1000;
}

QValidator::State KSecondsEdit::validate(QString &text, int &) const
{
    const double typed = valueFromText(text);
    // Intermediate, not Invalid, lets typing go on and leaves the correction to fixup.
    return typed >= minimum() && typed <= maximum() ? QValidator::Acceptable : QValidator::Intermediate;
}

void KSecondsEdit::fixup(QString &text) const
{
    if (valueFromText(text) >= 0)
        text = textFromValue(validValue(valueFromText(text)));
}
