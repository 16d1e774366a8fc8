/*
 * Keeps the unit of measurement in the common settings and falls back to one that fits the
 * system's locale.
 */
#include "core/runtime/locale.h"
#include "core/runtime/settings.h"

#include <QLocale>

namespace zrt::locale {

static const QString kUnit = QStringLiteral("MeasurementUnit");

int measurementUnit()
{
    const int usual = QLocale::system().measurementSystem() == QLocale::ImperialUSSystem ? Inch : Centimetre; // the British drive in miles, but write in centimetres
    const int chosen = KCommonSettings().value(kUnit, usual).toInt();
    // A stored number outside the enum, such as 7, counts as not chosen.
    return chosen >= Inch && chosen <= Point ? chosen : usual;
}

void setMeasurementUnit(int unit)
{
    if (unit >= Inch && unit <= Point)
        KCommonSettings().setValue(kUnit, unit);
}

}
