// Pies whose small slices are shown once more, larger, in a second pie or a bar.
#include "core/chart/scene_builder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace chart {

// Picks the indexes of the points that move to the second plot. Signs are ignored and missing
// values count as 0, so a missing point can be picked too; splitPie skips it when drawing.
std::set<int> secondPoints(const Group &group)
{
    std::set<int> points;
    if (!group.second || group.series.empty())
        return points;
    const std::vector<double> &values = group.series[0].values;
    const int count = int(values.size());
    const double sum = std::accumulate(values.begin(), values.end(), 0.0, [](double all, double each) { return all + (std::isnan(each) ? 0 : std::abs(each)); });
    const bool isByPlace = group.split == "auto" || group.split == "pos";
    // A third is rounded up, so 7 points give 3 and 4 give 2. A given position is held within 0
    // and count and loses its fraction.
    const int last = group.split == "pos" && !std::isnan(group.splitAt) ? int(std::clamp(group.splitAt, 0.0, double(count))) : (count + 2) / 3;
    for (int i = 0; i < count; ++i) {
        const double value = std::isnan(values[size_t(i)]) ? 0 : std::abs(values[size_t(i)]);
        // By place, the tail of the series moves whatever its values. The limits are strict: 5 out
        // of 50 is 10 percent and stays in the first pie when splitAt is 10.
        const bool isSmall = isByPlace ? i >= count - last
            : group.split == "cust"    ? std::find(group.splitPoints.begin(), group.splitPoints.end(), i) != group.splitPoints.end()
            : group.split == "percent" ? sum > 0 && value / sum * 100 < group.splitAt
                                       : value < group.splitAt;
        if (isSmall)
            points.insert(i);
    }
    return points;
}

// Needs at least one series in the group. Sums the moved points into one extra slice, fits both
// plots side by side, then draws the connecting lines, the first pie and the second plot.
void SceneBuilder::splitPie(const Group &group)
{
    const Series &series = group.series[0];
    const std::set<int> second = secondPoints(group);
    const int count = int(series.values.size());
    // The second plot is one slice of the first one.
    Series whole = series;
    // The extra slice gets index count, one past the real points.
    whole.values.push_back(0);
    double sum = 0;
    for (int i = 0; i < count; ++i) {
        const double value = std::isnan(series.values[size_t(i)]) ? 0 : std::abs(series.values[size_t(i)]);
        sum += value;
        if (second.count(i)) {
            whole.values.back() += value;
            whole.values[size_t(i)] = Missing;
        }
    }
    // With nothing but zeros or missing values there are no shares to divide by.
    if (sum <= 0)
        return;
    const double other = whole.values.back(), size = group.secondSize / 100.0, gap = size * group.gap / 100.0;
    const QRectF plot = m_layout.plot();
    const double secondWidth = group.second == 'b' ? size : 2 * size;
    // Widths are counted in radii of the first pie. A secondSize of 75 and a gap of 100 with a
    // second pie make 2 + 0.75 + 1.5 = 4.25, so a plot 425 wide and high enough gives 100 * 0.92 =
    // 92.
    const double radius = std::min(plot.height() / 2 / std::max(1.0, size), plot.width() / (2 + gap + secondWidth)) * 0.92;
    const double left = plot.center().x() - radius * (2 + gap + secondWidth) / 2;
    const QPointF center(left + radius, plot.center().y()), next(left + radius * (2 + gap + secondWidth / 2), center.y());

    const auto paintOf = [&](int point) {
        const auto own = series.points.find(point);
        // Both plots ask with the same count + 1, which leaves room for the extra slice's index.
        return fillOf(own == series.points.end() ? Look() : own->second.look, series.look, point, count + 1);
    };
    const auto words = [&](const Series &of, int point, const QPointF &at, const QPointF &direction, double far, const Paint &paint) {
        const QPointF edge = at + direction * far;
        const bool isOutside = series.labelAt(point).position == "outEnd";
        label(group, of, point, at + direction * (isOutside ? far + 3 : far * 0.62), isOutside ? "away" : "ctr", &edge,
            isOutside ? nullptr : &paint);
    };
    const auto slices = [&](const Series &of, const std::vector<int> &points, const QPointF &middle, double r, double begin, double total) {
        for (const int point : points) {
            // Missing and zero values give no slice and leave begin where it is, so the neighbours
            // still touch.
            const double angle = std::abs(of.values[size_t(point)]) / total * 360;
            if (std::isnan(angle) || angle <= 0)
                continue;
            QPainterPath slice(middle);
            // Angles are in degrees, anticlockwise from the right; the negative sweep goes
            // clockwise.
            slice.arcTo(middle.x() - r, middle.y() - r, 2 * r, 2 * r, begin, -angle);
            slice.closeSubpath();
            const Paint paint = paintOf(point);
            as({ Part::Series, series.index, point });
            add(slice, paint.look + paint.effects, paint.style);
            const double direction = (begin - angle / 2) * M_PI / 180;
            // The sine is negated because y grows downwards on the screen.
            words(of, point, middle, { std::cos(direction), -std::sin(direction) }, r, paint);
            begin -= angle;
        }
    };

    // Half the angle of the extra slice. With 20 out of 100 it is 36: the first pie starts at -36,
    // the other slices sweep 288 degrees round to 36, and the extra one, drawn last, closes the
    // circle facing the second plot.
    const double half = other / sum * 180;
    if (group.seriesLines.present && other > 0) {
        const QPointF up(0, -radius * size), rim(radius * std::cos(half * M_PI / 180), -radius * std::sin(half * M_PI / 180));
        const double near = group.second == 'b' ? next.x() - radius * size / 2 : next.x();
        QPainterPath lines(center + rim);
        lines.lineTo(near, (next + up).y());
        lines.moveTo(center + QPointF(rim.x(), -rim.y()));
        lines.lineTo(near, (next - up).y());
        as({ Part::SeriesLines, -1, -1, 0, group.number });
        add(lines, kNoFill + completeLine(group.seriesLines.look.line, kGrey, 9525) + group.seriesLines.look.effects);
    }
    std::vector<int> large, small(second.begin(), second.end());
    // Includes count itself, so the extra slice comes last.
    for (int i = 0; i <= count; ++i) {
        if (!second.count(i))
            large.push_back(i);
    }
    slices(whole, large, center, radius, -half, sum);
    // Guards the divisions by other below; the first pie is already complete here.
    if (other <= 0)
        return;
    if (group.second != 'b') {
        slices(series, small, next, radius * size, 90, other);
        return;
    }
    // The bar is as high as the second pie would be, and its parts stack downwards from the top by
    // their share of other.
    QRectF bar(next.x() - radius * size / 2, next.y() - radius * size, radius * size, 0);
    for (const int point : small) {
        const double height = std::abs(series.values[size_t(point)]) / other * 2 * radius * size;
        if (std::isnan(height) || height <= 0)
            continue;
        bar.setHeight(height);
        const Paint paint = paintOf(point);
        as({ Part::Series, series.index, point });
        add(bar, paint.look + paint.effects, paint.style);
        label(group, series, point, bar.center(), "ctr", nullptr, &paint);
        bar.moveTop(bar.bottom());
    }
}

}
