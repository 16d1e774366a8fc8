#pragma once
#include <QLocale>
#include <QString>

/// How the user writes and measures.
namespace zrt::locale {

enum MeasurementUnit : int { Inch = 0, Centimetre = 1, Millimetre = 2, Point = 3 };

void init();
QLocale createLocale(const QString &name);
QString toLocaleName(int lcid, const QString & = {});
/// For everything that the toolkit writes.
void setCurrent(const QLocale &locale);

int measurementUnit(); ///< as chosen, else the country's
void setMeasurementUnit(int unit);

}
