#pragma once
/// How the user writes and measures.
namespace zrt::locale {

enum MeasurementUnit : int { Inch = 0, Centimetre = 1, Millimetre = 2, Point = 3 };

int measurementUnit(); ///< as chosen, else the country's
void setMeasurementUnit(int unit);

}
