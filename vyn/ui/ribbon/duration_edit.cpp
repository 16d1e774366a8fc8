#include "vyn/ui/ribbon/duration_edit.h"

#include <cmath>

QString KDurationEdit::textFromValue(double value) const
{
    const QString text = locale().toString(value, 'f', 2);
    return value < 10 ? QLatin1Char('0') + text : text;
}

void KDurationEdit::stepBy(int steps)
{
    // 7.10 goes up to 7.25 and down to 7.00.
    constexpr double Nearly = 1e-6;
    const double grid = value() / singleStep();
    const double next = steps > 0 ? std::floor(grid + Nearly) : std::ceil(grid - Nearly);
    {
        const QSignalBlocker quiet(this);
        setValue(next * singleStep());
    }
    KDoubleSpinBoxBase::stepBy(steps > 0 ? 1 : -1);
}

KDurationPanel::KDurationPanel(KCommand *command, QWidget *parent)
    : KFormatSpinboxPanel(command, parent)
{
    init();
}
