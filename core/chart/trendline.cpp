/*
 * Fits curves to the values of a series by least squares, puts them into words, and paints them
 * and the error bars into the scene. A Curve takes logarithms where its type needs them, so that
 * fitPolynomial only meets sums of powers, and at() and equation() undo those logarithms.
 * trendlines() gathers the points that have a value once, then builds a Curve for each line except
 * moving averages, which are averaged on the spot. A failed fit shows as an empty list of factors,
 * so isValid() has to be asked before equation(), which reads factors unchecked.
 */
#include "core/chart/trendline.h"

#include "core/chart/scene_builder.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace chart {

/// Householder reflections: sums of high powers would lose too many digits.
std::vector<double> fitPolynomial(const std::vector<double> &x, const std::vector<double> &y, int order, double fixed)
{
    // NaN stands for "not fixed". A fixed first factor takes away one unknown and moves the powers
    // in the columns up by one: for order 1 the only column left is x^1.
    const bool hasFixed = !std::isnan(fixed);
    const size_t unknowns = size_t(order) + 1 - (hasFixed ? 1 : 0), rows = x.size();
    // Fewer points than unknowns have no single answer, and order 0 with a fixed factor leaves
    // nothing to find. The empty result makes a Curve invalid.
    if (rows < unknowns || !unknowns)
        return {};
    // Around zero and about one, so that powers stay comparable.
    double scale = 0;
    for (const double each : x)
        scale = std::max(scale, std::abs(each));
    // Points that all lie at x = 0 would otherwise lead to a division by zero below.
    scale = scale > 0 ? scale : 1;
    // The extra last column holds the right side, so that each reflection changes both sides of
    // the equations alike.
    std::vector<std::vector<double>> a(rows, std::vector<double>(unknowns + 1));
    for (size_t r = 0; r < rows; ++r) {
        for (size_t k = 0; k < unknowns; ++k)
            a[r][k] = std::pow(x[r] / scale, double(k + (hasFixed ? 1 : 0)));
        // The fixed part is known, so it is taken off the values and only the remainder is fitted.
        a[r][unknowns] = y[r] - (hasFixed ? fixed : 0);
    }
    // Each pass reflects column k so that everything below its diagonal becomes zero. For a column
    // (3, 4) the length is 5, turned to -5; v is (8, 4) with square 80, the product is 40, and (3,
    // 4) - 2 * 40 / 80 * (8, 4) gives (-5, 0).
    for (size_t k = 0; k < unknowns; ++k) {
        double length = 0;
        for (size_t r = k; r < rows; ++r)
            length = std::hypot(length, a[r][k]);
        // Nothing is left of this column, as it depends on the ones before it, for instance when
        // all x are equal. Going on would divide by almost zero in the back substitution.
        if (length < 1e-12)
            return {};
        // With the sign opposite to the diagonal element, the subtraction in v[k] adds two
        // magnitudes instead of cancelling digits.
        if (a[k][k] > 0)
            length = -length;
        std::vector<double> v(rows);
        for (size_t r = k; r < rows; ++r)
            v[r] = a[r][k];
        v[k] -= length;
        double square = 0;
        for (size_t r = k; r < rows; ++r)
            square += v[r] * v[r];
        // Runs up to and including the right side. The product has to be complete before the
        // column is changed, as it is made from the old values.
        for (size_t c = k; c <= unknowns && square > 0; ++c) {
            double product = 0;
            for (size_t r = k; r < rows; ++r)
                product += v[r] * a[r][c];
            for (size_t r = k; r < rows; ++r)
                a[r][c] -= 2 * product / square * v[r];
        }
    }
    std::vector<double> factors(unknowns);
    // Back substitution from the last unknown to the first, since each row needs the factors to
    // its right. The test comes before the decrement, so the unsigned index never goes below zero
    // within the body.
    for (size_t k = unknowns; k-- > 0;) {
        double rest = a[k][unknowns];
        for (size_t c = k + 1; c < unknowns; ++c)
            rest -= a[k][c] * factors[c];
        factors[k] = rest / a[k][k];
    }
    // Has to come before the scaling is undone: only with the fixed factor in front does the index
    // equal the power again.
    if (hasFixed)
        factors.insert(factors.begin(), fixed);
    // The fit was made for x / scale. With a scale of 10, a factor of 5 for the first power
    // becomes 0.5; the factor of x^0 is divided by 1 and stays.
    for (size_t k = 0; k < factors.size(); ++k)
        factors[k] /= std::pow(scale, double(k));
    return factors;
}

// Takes its points by value because it overwrites them with their logarithms. Each early return
// leaves the factors empty, and thereby the curve invalid.
Curve::Curve(const Trendline &line, std::vector<double> x, std::vector<double> y)
    : m_type(line.type)
{
    const bool logX = m_type == "log" || m_type == "power", logY = m_type == "exp" || m_type == "power";
    for (size_t i = 0; i < x.size(); ++i) {
        // One point without a logarithm rules out the whole curve; it is not fitted to the others
        // alone.
        if ((logX && x[i] <= 0) || (logY && y[i] <= 0))
            return;
        x[i] = logX ? std::log(x[i]) : x[i];
        y[i] = logY ? std::log(y[i]) : y[i];
    }
    // With ln(x) as the variable, the first factor belongs to x = 1 and not to x = 0, so an
    // intercept is ignored there. For "exp" the fitted line holds ln(y), so an intercept of 1
    // fixes the first factor at 0; one that isn't positive has no logarithm and leaves the factor
    // free.
    double fixed = m_type == "log" || m_type == "power" ? Missing : line.intercept;
    if (m_type == "exp" && !std::isnan(fixed))
        fixed = fixed > 0 ? std::log(fixed) : Missing;
    m_factors = fitPolynomial(x, y, m_type == "poly" ? line.order : 1, fixed);
    if (m_factors.empty())
        return;
    // Measured on the transformed values: for "exp" and "power" it tells how well the logarithms
    // fit, not the values themselves.
    double mean = 0, errors = 0, total = 0;
    for (const double each : y)
        mean += each / double(y.size());
    for (size_t i = 0; i < x.size(); ++i) {
        double value = 0;
        // Horner's scheme, from the highest power down: factors 1, 2, 3 at x = 2 give 3, then 8,
        // then 17.
        for (size_t k = m_factors.size(); k-- > 0;)
            value = value * x[i] + m_factors[k];
        errors += (y[i] - value) * (y[i] - value);
        total += (y[i] - mean) * (y[i] - mean);
    }
    // Errors of 2 in a total of 10 give 0.8. Values that are all equal have no spread to divide by
    // and count as a perfect fit.
    m_rSquared = total > 0 ? 1 - errors / total : 1;
}

double Curve::at(double x) const
{
    // An x without a logarithm becomes NaN, which passes through the sum and the exponential;
    // trendlines() leaves such points out.
    if (m_type == "log" || m_type == "power")
        x = x > 0 ? std::log(x) : Missing;
    double value = 0;
    for (size_t k = m_factors.size(); k-- > 0;)
        value = value * x + m_factors[k];
    return m_type == "exp" || m_type == "power" ? std::exp(value) : value;
}

/// With four places at most, unless there is a format.
static QString plainNumber(double value, const QString &format)
{
    if (!format.isEmpty() && format != QLatin1String("General"))
        return withFormat(value, format);
    // Tiny is asked first below, because 0.00002 also counts as whole and would be shown as 0. A
    // value such as 2.99997 is whole and becomes 3.
    const bool isTiny = std::abs(value) < 1e-3 && value != 0, isWhole = std::abs(value - std::round(value)) < 5e-5;
    return withFormat(value, isTiny ? QStringLiteral("0.00E+00") : isWhole ? QStringLiteral("0") : QStringLiteral("0.####"));
}

QString Curve::equation(const QString &format) const
{
    // The fitted line is ln(y) = c0 + c1 * x, so the number before the power is e^c0. Both factors
    // exist in a valid curve of this type, as it is fitted with order 1.
    if (m_type == "exp")
        return QStringLiteral("y = %1e^(%2x)").arg(plainNumber(std::exp(m_factors[0]), format), plainNumber(m_factors[1], format));
    if (m_type == "power")
        return QStringLiteral("y = %1x^%2").arg(plainNumber(std::exp(m_factors[0]), format), plainNumber(m_factors[1], format));
    const QString unknown = m_type == "log" ? QStringLiteral("ln(x)") : QStringLiteral("x");
    QString text;
    // Highest power first. Signs are written apart from the numbers, hence the absolute values:
    // factors 1, -3, 2 give "2x^2 - 3x + 1". Only a leading minus stands without spaces.
    for (size_t k = m_factors.size(); k-- > 0;) {
        const double factor = m_factors[k];
        text += text.isEmpty() ? (factor < 0 ? QStringLiteral("-") : QString()) : factor < 0 ? QStringLiteral(" - ") : QStringLiteral(" + ");
        text += plainNumber(std::abs(factor), format) + (k ? unknown : QString()) + (k > 1 ? QLatin1Char('^') + QString::number(k) : QString());
    }
    return QStringLiteral("y = ") + text;
}

QString nameOf(const Trendline &line, const Series &series)
{
    static constexpr struct {
        const char *type, *name;
    } names[] = { { "linear", "Linear" }, { "exp", "Exponential" }, { "log", "Logarithmic" },
        { "poly", "Polynomial" }, { "power", "Power" }, { "movingAvg", "Moving Average" } };
    // A name of its own wins over the table. A type that isn't listed and has no name ends up with
    // an empty one.
    for (const auto &each : names) {
        if (line.name.isEmpty() && line.type == each.type)
            return QStringLiteral("%1 (%2)").arg(NamedText(each.name).text(), series.shownName());
    }
    return line.name;
}

// -------------------------------------------------------------------------------------------------------------- painting

QByteArray SceneBuilder::trendlineLook(const Series &series, const Trendline &line) const
{
    return kNoFill + completeLine(line.look.line, colorOf(series.index, m_seriesCount), 19050) + line.look.effects;
}

void SceneBuilder::trendlines(const Series &series, const GroupSpace &space, bool hasOwnX)
{
    std::vector<double> x, y;
    for (size_t i = 0; i < series.values.size(); ++i) {
        if (std::isnan(series.values[i]))
            continue;
        // Positions count from 1 and include the gaps: the third value stays at 3 even if the
        // second is missing. An x that is missing falls back to the same count.
        x.push_back(hasOwnX && i < series.x.size() && !std::isnan(series.x[i]) ? series.x[i] : double(i + 1));
        y.push_back(series.values[i]);
    }
    if (x.size() < 2)
        return;
    // Without x of their own, points are measured in steps between the middles of the first two
    // categories: 1 is the first middle, and 0.5 lies half a step before it. This also gives a
    // place to curves that go on beyond the data.
    const auto place = [&](double at, double value) {
        const double share = hasOwnX ? space.along.openShare(at) : space.reversed(space.middle(0) + (at - 1) * (space.middle(1) - space.middle(0)));
        return space.pointAt(share, space.value.openShare(value));
    };
    int number = 0;
    for (const Trendline &line : series.trendlines) {
        QPainterPath path;
        QPointF end;
        // The number counts lines that can't be fitted, too, so that it stays the index in
        // series.trendlines.
        as({ Part::Trendline, series.index, number++ });
        if (line.type == "movingAvg") {
            // Begins at the first point with a full period behind it: a period of 3 starts with
            // the average of points 0 to 2, placed at the x of point 2. Gaps were dropped before,
            // so they don't count towards the period.
            for (size_t i = size_t(line.period) - 1; i < y.size(); ++i) {
                double sum = 0;
                for (size_t k = i + 1 - size_t(line.period); k <= i; ++k)
                    sum += y[k];
                end = place(x[i], sum / line.period);
                path.elementCount() ? path.lineTo(end) : path.moveTo(end);
            }
            add(cutTo(space.plot, path), trendlineLook(series, line));
            continue;
        }
        const Curve curve(line, x, y);
        if (!curve.isValid())
            continue;
        const bool isLogAlong = hasOwnX && space.along.log;
        const double first = *std::min_element(x.begin(), x.end()) - line.backward, to = *std::max_element(x.begin(), x.end()) + line.forward;
        // Extending backward may reach zero or less, which a logarithmic axis can't show and the
        // ratio below can't use.
        const double from = isLogAlong ? std::max(first, space.along.min) : first;
        // Even steps on the axis. Straight lines are bent by logarithmic ones.
        const int steps = line.type == "linear" && !isLogAlong && !space.value.log ? 1 : 60;
        for (int i = 0; i <= steps; ++i) {
            // On a logarithmic axis the steps multiply: from 1 to 100, a share of 0.5 lies at 10.
            const double share = double(i) / steps, at = isLogAlong ? from * std::pow(to / from, share) : from + (to - from) * share, value = curve.at(at);
            if (std::isnan(value) || (space.value.log && value <= 0))
                continue;
            // Remembers the last point that could be drawn, which is where the label goes.
            end = place(at, value);
            path.elementCount() ? path.lineTo(end) : path.moveTo(end);
        }
        add(cutTo(space.plot, path), trendlineLook(series, line));
        // A curve may leave the plot area, but its label is held at the edge.
        end = { std::clamp(end.x(), space.plot.left(), space.plot.right()), std::clamp(end.y(), space.plot.top(), space.plot.bottom()) };
        QStringList parts;
        if (line.showsEquation)
            parts.append(curve.equation(line.format));
        if (line.showsRSquared)
            parts.append(QStringLiteral("R² = ") + plainNumber(curve.rSquared(), line.format));
        if (parts.isEmpty())
            continue;
        const TextLook look = line.text.over(m_layout.text());
        // Text that people gave the label replaces the computed parts here, so that the box is
        // measured for what it says.
        const QStringList lines = line.paragraphs.isEmpty() ? parts : plainText(line.paragraphs).split(QLatin1Char('\n'));
        double width = 0;
        for (const QString &each : lines)
            width = std::max(width, textWidth(each, look) + 4);
        const double height = lineHeight(look) * lines.size();
        // The right edge is at the end of the curve and the bottom edge 4 above it. The shifts are
        // shares of the whole chart: 0.1 moves the box by 40 when the chart is 400 wide.
        const QRectF box(end.x() - width + line.dx * m_layout.chart().width(), end.y() - height - 4 + line.dy * m_layout.chart().height(), width, height);
        as({ Part::TrendlineLabel, series.index, number - 1 });
        if (!line.labelLook.isEmpty())
            add(box, frameLook(line.labelLook));
        words(box, parts.join(QLatin1Char('\n')), look, 'r', 'c', 0, OneLine, line.paragraphs);
    }
}

/// `values`: for scattered points x and y, else the share of the category axis and the value where the series ends.
void SceneBuilder::errorBars(const Series &series, const GroupSpace &space, const std::vector<QPointF> &values, bool hasOwnX)
{
    for (const ErrorBars &bars : series.errorBars) {
        const bool alongX = bars.alongX && hasOwnX;
        const Scale &scale = alongX ? space.along : space.value;
        std::vector<double> middles;
        // A missing y is passed on as NaN even for bars along x, so that a point without a value
        // has no middle in either direction.
        for (const QPointF &each : values)
            middles.push_back(std::isnan(each.y()) ? each.y() : alongX ? each.x() : each.y());
        const std::vector<std::pair<double, double>> spans = spansOf(bars, middles);
        QPainterPath path;
        for (size_t i = 0; i < values.size(); ++i) {
            // Spans are matched with points by index, so there has to be one for each middle,
            // missing ones included.
            const auto [from, to] = spans[i];
            if (std::isnan(from))
                continue;
            const auto at = [&](double end) {
                if (alongX)
                    return space.at(space.along.share(end), values[i].y());
                // Without x of their own, the points already carry a share of the axis and must
                // not be converted again.
                return space.at(hasOwnX ? space.along.share(values[i].x()) : values[i].x(), end);
            };
            const QPointF low = at(from), high = at(to);
            path.moveTo(low);
            path.lineTo(high);
            // Caps stand across the bar. Bars run sideways either along x in an upright chart or
            // along the values in a horizontal one, and only then is the cap vertical.
            const QPointF cap = alongX != space.horizontal ? QPointF(0, 3) : QPointF(3, 0);
            const auto end = [&](const QPointF &point) { path.moveTo(point - cap), path.lineTo(point + cap); };
            // Those that go on beyond the axis have no end.
            if (bars.hasCaps && bars.side != "plus" && from >= scale.min)
                end(low);
            if (bars.hasCaps && bars.side != "minus" && to <= scale.max)
                end(high);
        }
        // All bars of one set form a single path, and so a single part of the scene.
        as({ Part::ErrorBars, series.index, bars.alongX ? 1 : 0 });
        add(path, kNoFill + completeLine(bars.look.line, "<a:schemeClr val=\"tx1\"/>", 9525) + bars.look.effects);
    }
}

}
