/*
 * Turns spreadsheet day numbers into dates and back, and places them along an axis. placeOf counts
 * in the axis' base unit, which makes all months or years equally long; DateScale::share and marks
 * both measure with it, so marks agree with the points. roundSteps offers the steps that marks can
 * take.
 */
#include "core/chart/date_scale.h"

#include <algorithm>

namespace chart {

static const QDate kFirstDay(1899, 12, 30); // 0 of spreadsheets
constexpr double kMostDays = 3e6; // files may name any number

QDate dateOf(double day) { return kFirstDay.addDays(qint64(std::floor(std::clamp(day, -kMostDays, kMostDays)))); }
double dayOf(const QDate &date) { return double(kFirstDay.daysTo(date)); }

// Months are counted through the years, so December 2023 is 24288 and January 2024 is 24289.
double placeOf(double day, TimeUnit unit)
{
    const QDate date = unit == TimeUnit::Days ? QDate() : dateOf(day);
    return unit == TimeUnit::Days ? day : unit == TimeUnit::Years ? date.year() : date.year() * 12 + date.month();
}

// With days 1 to 3 and an edge of 0.5 the length is 3: day 1 lies at 1/6, day 3 at 5/6. A single
// day without edge has no length and goes to the middle.
double DateScale::share(double day) const
{
    const double begin = placeOf(first, base), length = placeOf(last, base) - begin + 2 * edge;
    return length > 0 ? (placeOf(day, base) - begin + edge) / length : 0.5;
}

std::vector<double> DateScale::marks(const DateStep &step, size_t most) const
{
    const QDate begin = dateOf(first);
    const double end = placeOf(last, base);
    std::vector<double> marks;
    // Also ends when a mark doesn't get beyond the one before, as with a count of 0 or at the
    // limit of dates.
    while (marks.size() < most) {
        const double ahead = double(marks.size()) * step.count;
        // From the first one each time: the ends of months stay ends.
        const int months = int(std::min(ahead * (step.unit == TimeUnit::Years ? 12 : 1), kMostDays / 31));
        const double day = step.unit == TimeUnit::Days ? first + ahead : dayOf(begin.addMonths(months));
        if (placeOf(day, base) > end || (!marks.empty() && day <= marks.back()))
            break;
        marks.push_back(day);
    }
    return marks;
}

std::vector<DateStep> roundSteps(bool areDates)
{
    std::vector<DateStep> steps;
    if (areDates) {
        for (const double days : { 1, 2, 7, 14 })
            steps.push_back({ days, TimeUnit::Days });
        for (const double months : { 1, 2, 3, 6 })
            steps.push_back({ months, TimeUnit::Months });
    }
    // Goes up to 5000 years for dates, and to 5000000 for plain numbers.
    for (double power = 1; power < (areDates ? 1e4 : 1e7); power *= 10) {
        for (const double factor : { 1, 2, 5 })
            steps.push_back({ factor * power, areDates ? TimeUnit::Years : TimeUnit::Days });
    }
    return steps;
}

}
