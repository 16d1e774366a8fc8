#pragma once
// Days along an axis, and the marks between them.
#include "core/chart/chart_source.h"

#include <QDate>

namespace chart {

struct DateStep {
    double count = 1;
    TimeUnit unit = TimeUnit::Days;
};

struct DateScale {
    double first = 0, last = 0; ///< days, as spreadsheets count them
    TimeUnit base = TimeUnit::Days; ///< what lies in one such time stands at one place; all of them are equally long
    double edge = 0; ///< room beside the outermost ones, in such times

    /// 0 at the axis' begin, 1 at its end. Other days lie beyond them.
    double share(double day) const;
    /// From the first day on. At most so many.
    std::vector<double> marks(const DateStep &step, size_t most) const;
};

/// As spreadsheets count days.
QDate dateOf(double day);
double dayOf(const QDate &date);

/// In which of these times a day lies, counted from any one.
double placeOf(double day, TimeUnit unit);

/// Steps that people find round, the shortest first. Numbers that aren't shown as dates have no months.
std::vector<DateStep> roundSteps(bool areDates);

}
