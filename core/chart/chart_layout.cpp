/*
 * Works out where everything in a chart stands: title, legend, plot, axes with their labels, and
 * the room for a data table. The constructor of Layout does it in a fixed order, since each step
 * takes its share from m_free and leaves the rest to the next: days, title, legend, plot. The plot
 * is found by trial, because labels take room and the room decides how many labels there are;
 * placeAxes tells what it needs for the present m_plot. Scales and group spaces are computed anew
 * from m_plot whenever asked for. The functions at the top measure, break and shorten words for
 * all of this.
 */
#include "core/chart/chart_layout.h"

#include "core/base/units.h"
#include "core/chart/trendline.h"
#include "core/chart/workbook.h"
#include "core/runtime/dirs.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"
#include "core/text/fonts.h"
#include "core/text/text_block.h"
#include "core/text/text_ids.h"
#include "core/text/text_layout.h"

#include <QFontMetricsF>
#include <QMarginsF>
#include <QTextBoundaryFinder>

#include <algorithm>
#include <cmath>

namespace chart {

// Lengths here are in points, but the size of a text look is in hundredths of a point. That is why
// size / 100 stands wherever letters turn into a length.
static constexpr double Gap = 9, Margin = 6; // points
static constexpr double GapBeside = 0.7, GapBelow = 0.42; ///< between a tick and its label, of the letters' size

namespace {

struct Measure {
    QString family;
    QFontMetricsF letters;
    double height; ///< of a line, for a size of 1
    QHash<QString, double> widths {}; ///< known ones: galleries and panes lay out the same labels again and again

    double widthOf(const QString &line)
    {
        // The cache is emptied as a whole once it has more than 50000 lines. That keeps it bounded
        // without any record of what was used last.
        constexpr int Most = 50000;
        if (widths.size() > Most)
            widths.clear();
        const auto known = widths.constFind(line);
        return known != widths.constEnd() ? *known : *widths.insert(line, letters.horizontalAdvance(line));
    }
};
constexpr double Fine = 1000;

// Takes the typeface out of the raw markup of the look; without one the theme's minor font is
// meant. Names that begin with "+" are looked up in themeFonts, where index 1 is for "+mj" and
// index 0 for the others, with Calibri when the list is too short.
QString fontOf(const TextLook &look)
{
    const int at = look.latin.indexOf("typeface=\"");
    const QString name = at < 0 ? QStringLiteral("+mn-lt") : QString::fromUtf8(look.latin.mid(at + 10, look.latin.indexOf('"', at + 10) - at - 10));
    return name.startsWith(QLatin1Char('+')) ? look.themeFonts.value(name.startsWith(QLatin1String("+mj")), QStringLiteral("Calibri")) : name;
}

// The reference leads into this thread's cache. Use it at once and don't keep it across another
// call, which may change the cache.
Measure &measureOf(const TextLook &look)
{
    thread_local QHash<QString, Measure> known;
    thread_local int generation = -1;
    if (std::exchange(generation, TxFonts::generation()) != generation)
        known.clear();
    const QString name = fontOf(look), installed = TxFonts::installedFamily(name); // one for each document
    // The size isn't part of the key because measuring happens at Fine. Both the name asked for
    // and the installed family are, since the same name may lead to different families.
    const QString key = name + QLatin1Char('\n') + installed + QLatin1Char(look.bold > 0 ? 'b' : ' ') + QLatin1Char(look.italic > 0 ? 'i' : ' ');
    auto found = known.find(key);
    if (found == known.end()) {
        const QString family = installed.isEmpty() ? TxFonts::substitute(name) : installed;
        const TxFontMetrics &metrics = TxFonts::metrics(family, look.bold > 0, look.italic > 0);
        QFont font = TxFonts::font(family, Fine, look.bold > 0, look.italic > 0);
        font.setKerning(false); // as these words are painted
        // Only a font that isn't installed has a fit to look for. Its spacing is for a size of 1,
        // hence the factor Fine.
        const TxFontFit *fit = installed.isEmpty() ? TxFonts::fitOf(name) : nullptr;
        if (fit)
            font.setLetterSpacing(QFont::AbsoluteSpacing, (look.bold > 0 ? fit->boldSpacing : fit->spacing) * Fine);
        found = known.insert(key, { family, QFontMetricsF(font), metrics.ascent + metrics.descent });
    }
    return *found;
}

/// Arabic, Thai and their like join their letters; others come from another font where the text's own lacks them.
bool isComplex(const QString &text, const TextLook &look)
{
    // Characters from 0x0590 up to 0x2000 count as complex in any font. Below and above that range
    // it depends on the font: an "é" (0xE9) is complex only if the family lacks it. ASCII and what
    // begins at 0x2E80 don't count, so plain labels never ask the font.
    constexpr ushort Ascii = 0x80, First = 0x0590, Punctuation = 0x2000, Asian = 0x2E80;
    return std::any_of(text.begin(), text.end(), [&](QChar c) {
        return c.unicode() >= Ascii && c.unicode() < Asian
            && ((c.unicode() >= First && c.unicode() < Punctuation) || !TxFonts::hasCharacter(measureOf(look).family, c.unicode(), look.bold > 0, look.italic > 0));
    });
}

}

void writeInCapitals(TxCharFormat &format, int capitals)
{
    format.capitals = capitals;
    if (capitals)
        format.language = _zav_GetCurrentLanguage();
}

// The width of the widest line, in points. Simple text goes through the cache of measureOf;
// complex text and capitals need real layout in a TxBlock, which is slower and has no cache here.
double textWidth(const QString &text, const TextLook &look)
{
    const int capitals = look.capitals == "all" ? 2 : look.capitals == "small" ? 1 : 0;
    if (isComplex(text, look) || capitals) {
        TxBlock::Run run;
        run.text = text;
        run.font = fontOf(look);
        // Hundredths of a point become twips: 1000 is 10 points, and 1000 / 5 is 200 twips. The
        // result is rounded up with 2 twips to spare before it is turned back into points.
        run.size = look.size / 5.0;
        run.bold = look.bold > 0;
        run.italic = look.italic > 0;
        run.finish = [capitals](TxCharFormat &format) { writeInCapitals(format, capitals); };
        return std::ceil(TxBlock({ run }, 0, TxAlignLeft).linesWidth() + 2) / TwipsPerPoint;
    }
    Measure &measure = measureOf(look);
    double widest = 0;
    for (const QString &line : text.split(QLatin1Char('\n')))
        widest = std::max(widest, measure.widthOf(line));
    return widest / Fine * look.size / 100;
}

/// Chinese and Japanese have no spaces: their words end where a line may.
static QStringList partsOf(const QString &word)
{
    const auto isIdeograph = [](QChar c) { return c.script() == QChar::Script_Han || c.script() == QChar::Script_Hiragana || c.script() == QChar::Script_Katakana; };
    if (std::none_of(word.begin(), word.end(), isIdeograph))
        return { word };
    QStringList parts;
    // The boundaries cover the whole word, so the parts put together give it back. At the end
    // toNextBoundary answers -1, which is not beyond begin and ends the loop.
    QTextBoundaryFinder ends(QTextBoundaryFinder::Line, word);
    for (int begin = 0, end = ends.toNextBoundary(); end > begin; begin = end, end = ends.toNextBoundary())
        parts.append(word.mid(begin, end - begin));
    return parts;
}

// Fills each line with as many words as fit. Line breaks in the text stay. A part wider than the
// room gets a line of its own and sticks out, so callers that need a hard limit must shorten the
// lines afterwards.
QString brokenInto(double width, const QString &text, const TextLook &look)
{
    QStringList lines;
    for (const QString &line : text.split(QLatin1Char('\n'))) {
        QString now;
        for (const QString &word : line.split(QLatin1Char(' '))) {
            // The space belongs to the first part of a word only; exchange empties it, so that
            // further parts of the same word follow without a gap. When the line breaks, the space
            // is dropped with it.
            QString space = now.isEmpty() ? QString() : QStringLiteral(" ");
            for (const QString &part : partsOf(word)) {
                const QString longer = now + std::exchange(space, QString()) + part;
                if (!now.isEmpty() && textWidth(longer, look) > width)
                    lines.append(std::exchange(now, part));
                else
                    now = longer;
            }
        }
        lines.append(now);
    }
    return lines.join(QLatin1Char('\n'));
}

/// With an ellipsis, if it must be; null where not even two letters have room.
static QString shortened(const QString &text, double width, const TextLook &look)
{
    if (textWidth(text, look) <= width)
        return text;
    constexpr int Fewest = 2;
    // Halves the interval between a length that fits and one that doesn't. With 10 letters and
    // room for 6 it tries 5 (fits), 7 (too long) and 6 (fits), then stops. The whole text is known
    // to be too long by now, so its size is a valid upper end.
    int fits = 0, tooLong = text.size();
    while (tooLong - fits > 1) {
        const int middle = (fits + tooLong) / 2;
        (textWidth(text.left(middle).trimmed() + QChar(0x2026), look) <= width ? fits : tooLong) = middle;
    }
    return fits < Fewest ? QString() : text.left(fits).trimmed() + QChar(0x2026);
}

/// Fewer don't tell names apart. Where people moved the plot or the legend over their room, they rather leave the chart.
constexpr int FewestLetters = 5;

/// In at most so many lines, the last of which ends with an ellipsis where that isn't enough.
static QString fitted(const QString &text, double width, int lines, const TextLook &look)
{
    if (textWidth(text, look) <= width)
        return text;
    QStringList all = brokenInto(width, text, look).split(QLatin1Char('\n'));
    // Lines beyond the limit are joined into the last one, which is then cut with an ellipsis. Of
    // five lines where three are allowed, two stay and the other three become the third.
    if (all.size() > lines)
        all = all.mid(0, lines - 1) << QStringList(all.mid(lines - 1)).join(QLatin1Char(' '));
    // A line without room for two letters comes back empty, so the result may be much shorter than
    // the text. Callers compare it with FewestLetters before they use it.
    for (QString &line : all)
        line = shortened(line, width, look);
    return all.join(QLatin1Char('\n'));
}

double lineHeight(const TextLook &look)
{
    return measureOf(look).height * look.size / 100;
}

// The same as openShare, but kept between 0 and 1, for whatever must not leave the plot.
double Scale::share(double value) const
{
    return std::clamp(openShare(value), 0.0, 1.0);
}

// The place of a value on the scale, 0 at min and 1 at max, and past them for values outside: 60
// on a scale from 0 to 50 gives 1.2, or -0.2 when reversed. Infinite values end at a million
// either way. A scale without extent, or a value on a logarithmic scale that isn't above zero,
// counts as 0 before reversing.
double Scale::openShare(double value) const
{
    constexpr double Furthest = 1e6;
    double at = 0;
    if (log)
        at = value > 0 && max > min ? (std::log(value) - std::log(min)) / (std::log(max) - std::log(min)) : 0;
    else if (max > min)
        at = (value - min) / (max - min);
    at = std::clamp(at, -Furthest, Furthest);
    return reversed ? 1 - at : at;
}

std::vector<double> Scale::marks() const
{
    // The small addition keeps the last mark when the division comes out a hair below a whole
    // number. Logarithmic marks are powers: from 1 to 1000 with step 10 the count is 3, which
    // gives 1, 10, 100 and 1000.
    const double count = log ? std::round(std::log(max / min) / std::log(step)) : std::floor((max - min) / step + 1e-6);
    std::vector<double> marks;
    // Each mark is computed from min, as adding up steps would add up their errors too. The limit
    // of 400 holds for steps far too small for the range.
    for (int i = 0; i <= std::min(count, 400.0); ++i)
        marks.push_back(log ? min * std::pow(step, i) : min + i * step);
    return marks;
}

// The place of a category along its axis, from 0 to 1 and before any reversing. Days have their
// own places. Otherwise the first of four stands at 0.125 between ticks and at 0 on ticks; one
// alone on ticks stands in the middle.
double GroupSpace::middle(int category) const
{
    if (size_t(category) < dates.size())
        return dates[size_t(category)];
    if (betweenTicks)
        return (category + 0.5) / std::max(1, categories);
    return categories > 1 ? double(category) / (categories - 1) : 0.5;
}

bool GroupSpace::shows(int category) const
{
    // Limits of a date axis can push days outside the plot, and those don't show. The tolerance
    // keeps days that stand exactly on an edge. Without days each category shows.
    constexpr double Near = 1e-9;
    return size_t(category) >= dates.size() || (dates[size_t(category)] > -Near && dates[size_t(category)] < 1 + Near);
}

// share runs along the categories and height along the values. Both are taken from the bottom
// where they go upwards, since y grows downwards. For horizontal groups the two change places.
QPointF GroupSpace::pointAt(double share, double height) const
{
    if (horizontal)
        return { plot.left() + height * plot.width(), plot.bottom() - share * plot.height() };
    return { plot.left() + share * plot.width(), plot.bottom() - height * plot.height() };
}

// -------------------------------------------------------------------------------------------------------------- scales

const Axis *Layout::alongAxis(const Group &group) const
{
    // Most groups have one axis without values, and that is taken. Scatter and bubble groups may
    // have two value axes, so the one at the bottom or the top is preferred, else the first that
    // the group names. Null when nothing matches.
    const bool hasTwoValues = group.kind == Group::Scatter || group.kind == Group::Bubbles;
    const Axis *first = nullptr;
    for (const int64_t id : group.axes) {
        for (const Axis &axis : m_source.axes) {
            if (axis.id != id || (!hasTwoValues && axis.isValue))
                continue;
            if (!hasTwoValues || axis.side == 'b' || axis.side == 't')
                return &axis;
            first = first ? first : &axis;
        }
    }
    return first;
}

// The first value axis of the group that alongAxis didn't take. The comparison of pointers matters
// for scatter and bubble groups, where both axes may be value axes.
const Axis *Layout::valueAxis(const Group &group) const
{
    const Axis *along = alongAxis(group);
    for (const int64_t id : group.axes) {
        for (const Axis &axis : m_source.axes) {
            if (axis.id == id && axis.isValue && &axis != along)
                return &axis;
        }
    }
    return nullptr;
}

// The longest list of values or names over all groups counts, so an index below it may lie beyond
// the end of a single series. Who walks the categories has to check that.
int Layout::categoryCount() const
{
    size_t count = 0;
    for (const Group &group : m_source.groups) {
        for (const Series &series : group.series)
            count = std::max({ count, series.values.size(), size_t(series.categories.size()) });
    }
    return int(count);
}

double Layout::lengthOf(const Axis *axis) const
{
    // Takes the first group that the axis belongs to. A null axis matches a group that lacks the
    // axis too, so scaleOf can ask without one.
    for (const Group &group : m_source.groups) {
        if (group.kind == Group::Radar)
            break;
        if (axis == valueAxis(group))
            return group.horizontal ? m_plot.width() : m_plot.height();
        if (axis == alongAxis(group))
            return group.horizontal ? m_plot.height() : m_plot.width();
    }
    return std::min(m_plot.width(), m_plot.height()) / 2; // the spokes of a radar
}

std::vector<std::pair<double, double>> spansOf(const ErrorBars &bars, const std::vector<double> &values)
{
    // Missing values count neither for the mean nor for the deviation, which divides by the count
    // less one. For 2, 4 and 6 the mean is 4 and the deviation 2, so the standard error is 2 / √3,
    // about 1.15.
    double mean = 0, count = 0, deviation = 0;
    for (const double value : values) {
        if (!std::isnan(value))
            mean += value, ++count;
    }
    mean /= std::max(1.0, count);
    for (const double value : values)
        deviation += std::isnan(value) ? 0 : std::pow(value - mean, 2);
    deviation = count > 1 ? std::sqrt(deviation / (count - 1)) : 0;
    std::vector<std::pair<double, double>> spans;
    for (size_t i = 0; i < values.size(); ++i) {
        double middle = values[i], plus = bars.value, minus = bars.value;
        const auto own = [i](const std::vector<double> &list) {
            // A list with one entry holds for all points. In a longer one each point has its own,
            // and points past its end or with a missing entry get 0.
            const double each = list.empty() ? 0 : list.size() == 1 ? list[0] : i < list.size() ? list[i] : 0;
            return std::isnan(each) ? 0 : each;
        };
        // Plus and minus begin with the plain value, which stays for kinds not named here. The
        // standard deviation is the exception in its middle: those bars stand around the mean of
        // the series and not around each point.
        if (bars.kind == "percentage")
            plus = minus = std::abs(middle) * bars.value / 100;
        else if (bars.kind == "stdErr")
            plus = minus = count > 0 ? deviation / std::sqrt(count) : 0;
        else if (bars.kind == "stdDev")
            plus = minus = deviation * bars.value, middle = std::isnan(middle) ? middle : mean;
        else if (bars.kind == "cust")
            plus = own(bars.plus), minus = own(bars.minus);
        // One span for each value, in the same order. A bar with one side ends at the middle
        // itself, and a missing value gives a missing span, which fmin and fmax in scaleOf pass
        // over.
        spans.emplace_back(bars.side == "plus" ? middle : middle - minus, bars.side == "minus" ? middle : middle + plus);
    }
    return spans;
}

static double roundStep(double step)
{
    // Finds the next of 1, 2, 5 and 10 times a power of ten: 0.37 becomes 0.5, 3 becomes 5 and 7
    // becomes 10. The factor just below one keeps a 2 that came out as 2.0000001 from becoming 5.
    // The step must be above zero because of the logarithm.
    const double power = std::pow(10, std::floor(std::log10(step)));
    for (const double factor : { 1, 2, 5 }) {
        if (factor * power >= step * 0.999999)
            return factor * power;
    }
    return 10 * power;
}

// Collects the range of what all groups on this axis show, widens it to where a reader expects it
// to begin and end, and then looks for a round step whose labels have room. As the room is that of
// m_plot, the same axis can get another step in each pass of placePlot.
Scale Layout::scaleOf(const Axis *axis, bool isAlong) const
{
    // These start as not a number because fmin and fmax ignore that; the first real value takes
    // its place. If none comes, the scale runs from 0 to 1.
    double low = Missing, high = Missing, lowAboveZero = Missing;
    bool isShare = false;
    double around = 0.05; // room beside the outermost values
    for (const Group &group : m_source.groups) {
        if ((isAlong ? alongAxis(group) : valueAxis(group)) != axis)
            continue;
        if (group.kind == Group::Bubbles) // they reach further out than their middles
            around = 0.05 + LargestBubble * group.bubbleScale / 100;
        isShare |= group.percent;
        // Stacks grow in both directions from zero, with positive and negative values summed
        // apart. The values 3, -2 and 4 of one category reach 3, -2 and 7.
        std::vector<double> up, down;
        for (const Series &series : group.series) {
            const std::vector<double> &values = isAlong ? series.x : series.values;
            std::vector<double> ends(values.size(), Missing);
            const auto reach = [&](double value) {
                low = std::fmin(low, value), high = std::fmax(high, value);
                lowAboveZero = value > 0 ? std::fmin(lowAboveZero, value) : lowAboveZero;
            };
            for (size_t i = 0; i < values.size(); ++i) {
                // Days that the limits of the date axis cut off don't count, so hidden values
                // can't stretch the scale of those that show.
                double value = isAlong || !isBeyond(alongAxis(group), i) ? values[i] : Missing;
                if (std::isnan(value) && isAlong)
                    value = double(i + 1); // words count up
                if (std::isnan(value))
                    continue;
                if (group.stacked && !isAlong) {
                    up.resize(std::max(up.size(), values.size())), down.resize(up.size());
                    value = value < 0 ? down[i] += value : up[i] += value;
                }
                // ends keeps where each value really ends, with what lies below it in the stack,
                // because error bars start from there.
                reach(ends[i] = value);
            }
            const bool hasOwnX = group.kind == Group::Scatter || group.kind == Group::Bubbles;
            // Bars along x concern the axis along only in groups with x values of their own.
            // Elsewhere each error bar counts for the values, whatever direction it names.
            for (const ErrorBars &bars : series.errorBars) {
                for (const auto &[from, to] : (bars.alongX && hasOwnX) == isAlong ? spansOf(bars, ends) : std::vector<std::pair<double, double>>())
                    reach(from), reach(to);
            }
            // Without any x values the points are counted from 1, so the axis has to reach up to
            // their number.
            if (isAlong && values.empty())
                low = std::fmin(low, 1), high = std::fmax(high, double(series.values.size()));
        }
    }
    Scale scale;
    scale.reversed = axis && axis->reversed;
    scale.log = axis && axis->logBase > 1;
    if (std::isnan(low))
        low = 0, high = 1;
    // Shares reach from 0, or from -1 when something is negative, up to 1, whatever the sums are.
    // The least value above zero is set too, for logarithmic axes.
    if (isShare)
        low = low < 0 ? -1 : 0, high = 1, lowAboveZero = 0.01;
    const bool fixedLow = axis && !std::isnan(axis->min), fixedHigh = axis && !std::isnan(axis->max);
    if (scale.log) {
        // On a logarithmic axis the base is the step, and both ends go outwards to powers of it.
        // Base 10 with values from 35 to 4200 gives 10 to 10000. At least one whole step has to
        // lie between the ends.
        scale.step = axis->logBase;
        // Zero and what lies below have no place here.
        const auto power = [&](double value, double (*round)(double)) { return std::pow(scale.step, round(std::log(value) / std::log(scale.step))); };
        const double least = std::isnan(lowAboveZero) ? 1 : std::max(lowAboveZero, 1e-9);
        scale.min = fixedLow && axis->min > 0 ? axis->min : power(least, std::floor);
        scale.max = fixedHigh && axis->max > scale.min ? axis->max : power(std::max(high, least), std::ceil);
        scale.max = std::max(scale.max, scale.min * scale.step);
        return scale;
    }
    const double range = high - low;
    if (!isShare) {
        const double top = std::max(std::abs(low), std::abs(high));
        const bool oneSide = low >= 0 || high <= 0;
        // Values on one side of zero get a scale that begins at zero if they differ enough, by
        // more than a sixth of the largest. From 20 to 100 the range 80 is above 16.7, so it
        // begins at 0. From 90 to 100 it isn't, and the scale begins half a range below, at 85.
        const bool toZero = oneSide && (range > top / 6 || range == 0);
        double from = low, to = high;
        if (low >= 0)
            from = toZero ? 0 : low - range / 2;
        if (high <= 0)
            to = toZero ? 0 : high + range / 2;
        // An end that isn't zero gets some air. For 90 to 100 the lower end goes from 85 to 84.5
        // and the upper to 100 + 15.5 * 0.05 = 100.775. Zero itself stays, so that bars stand on
        // the edge.
        if (from != 0)
            from -= range * around;
        if (to != 0)
            to += (to - from) * around;
        low = from, high = to > from ? to : from + 1;
    }
    // Limits set on the axis replace what was found and get no air. If they leave no range, one
    // unit is made up, since divisions by high - low follow.
    if (fixedLow)
        low = axis->min;
    if (fixedHigh)
        high = axis->max;
    if (!(high > low))
        high = low + 1;
    const TextLook look = axis ? axis->text.over(m_text) : m_text;
    const bool vertical = axis && std::abs(lengthOf(axis) - m_plot.height()) < 0.001;
    const bool isSpoke = !m_source.groups.empty() && m_source.groups[0].kind == Group::Radar;
    const auto fits = [&](double step) {
        // Numbers on the spoke of a radar may touch each other.
        if (vertical || !axis || isSpoke)
            return lengthOf(axis) * step / (high - low) >= (isSpoke ? 0.6 : 1.15) * lineHeight(look);
        // Of the last two marks one has all decimals.
        const double last = std::ceil(high / step) * step;
        double widest = isShare ? textWidth(QStringLiteral("100%"), look) : 0;
        for (const double mark : { last, last - step, std::floor(low / step) * step })
            widest = std::max(widest, isShare ? 0 : textWidth(QString::number(mark, 'g', 9), look));
        return lengthOf(axis) * step / (high - low) >= 3 * widest; // numbers side by side need more air than a column of them
    };
    const double most = vertical || !axis || isSpoke ? 10 : 8, fewest = 2;
    double steps = most;
    // Begins with many steps and takes fewer until their labels have room, but keeps two. A range
    // of 105 in 10 steps gives 10.5, which rounds to 20.
    while (steps > fewest && !fits(roundStep((high - low) / steps)))
        --steps;
    // The step of the axis itself comes first, then the one that the legend of a surface already
    // names in its entries, and only then the one found here.
    scale.step = axis && axis->major > 0 ? axis->major : m_valueStep > 0 && !isAlong ? m_valueStep : roundStep((high - low) / steps);
    // A step may have been made up to be far too small.
    if ((high - low) / scale.step > 200)
        scale.step = roundStep((high - low) / steps);
    // Ends that nobody fixed move outwards to a multiple of the step: 105 with step 20 becomes
    // 120. The tiny amounts keep an end that already is a multiple from moving one step further
    // through rounding.
    scale.min = fixedLow ? low : std::floor(low / scale.step + 1e-9) * scale.step;
    scale.max = fixedHigh ? high : std::ceil(high / scale.step - 1e-9) * scale.step;
    return scale;
}

// Gathers what is needed to place the values of one group: its plot, both scales, the days, the
// base line and the number formats. It is a snapshot for the present m_plot and has to be made
// again when that changes.
GroupSpace Layout::space(const Group &group) const
{
    const Axis *along = alongAxis(group), *value = valueAxis(group);
    GroupSpace space;
    space.plot = m_plot;
    space.horizontal = group.horizontal;
    space.categories = categoryCount();
    space.backwards = along && along->reversed;
    space.betweenTicks = group.kind == Group::Bars || !value || value->betweenTicks;
    space.value = scaleOf(value, false);
    if (group.kind == Group::Scatter || group.kind == Group::Bubbles)
        space.along = scaleOf(along, true);
    if (along && along->isDate)
        placeDates(space, *along);
    // They stand on the axis, wherever that crosses: an index tells what lies above 100, and what below.
    const double crossing = !along || along->crosses == "autoZero" ? 0 : along->crosses == "min" ? space.value.min : space.value.max;
    // A crossing given as a number goes before the word. It is kept within the scale, so with
    // values from 50 to 120 bars that would start at 0 start at 50.
    space.base = std::clamp(along && !std::isnan(along->crossesAt) ? along->crossesAt : crossing, space.value.min, space.value.max);
    // Sums of absolute values for each category. The list is as long as the longest series, so
    // each series can add at its own index. With 3 and -1 the total is 4.
    space.totals.resize(size_t(space.categories));
    for (const Series &series : group.series) {
        for (size_t i = 0; i < series.values.size(); ++i)
            space.totals[i] += std::isnan(series.values[i]) ? 0 : std::abs(series.values[i]);
        if (space.alongFormat.isEmpty())
            space.alongFormat = series.categoryFormat;
    }
    // Axis labels need one format for everything on that axis, so the series of other groups that
    // share it take part too.
    for (const Group &each : m_source.groups) {
        if (valueAxis(each) != value)
            continue;
        for (const Series &series : each.series)
            space.format = sharedFormat(space.format, series.format, series.values);
    }
    // The axis's own format wins, unless it is linked to the source or empty. For the values,
    // percent groups without one show percentages, whatever format the cells have.
    if (along && !along->sourceFormat && !along->format.isEmpty())
        space.alongFormat = along->format;
    if (value && !value->sourceFormat && !value->format.isEmpty())
        space.format = value->format;
    else if (group.percent)
        space.format = QStringLiteral("0%");
    return space;
}

// Fills m_days only when each category can be placed in time. On any doubt it returns with m_days
// empty, and placeDates then leaves the categories side by side.
void Layout::readDays()
{
    if (std::none_of(m_source.axes.begin(), m_source.axes.end(), [](const Axis &axis) { return axis.isDate; }))
        return;
    std::vector<double> days;
    std::vector<bool> hasValue(size_t(categoryCount()), false);
    for (const Group &group : m_source.groups) {
        for (const Series &series : group.series) {
            // Names are taken from the first series that has one for the index; later series only
            // add what goes beyond. An empty name becomes a missing day, and a word ends the
            // attempt.
            while (days.size() < size_t(series.categories.size())) {
                const QString &name = series.categories[int(days.size())];
                bool isNumber = false;
                days.push_back(name.toDouble(&isNumber));
                if (!isNumber && !name.isEmpty())
                    return; // words stand side by side
                if (!isNumber)
                    days.back() = Missing;
            }
            for (size_t i = 0; i < std::min(hasValue.size(), series.values.size()); ++i)
                hasValue[i] = hasValue[i] || !std::isnan(series.values[i]);
        }
    }
    if (days.size() < hasValue.size())
        return;
    // A day may be missing only where no series has a value, as a value without a day would have
    // no place.
    for (size_t i = 0; i < hasValue.size(); ++i) {
        if (std::isnan(days[i]) && hasValue[i])
            return;
    }
    m_days = std::move(days);
}

bool Layout::isBeyond(const Axis *along, size_t category) const
{
    if (!along || !along->isDate || category >= m_days.size())
        return false;
    // Both sides go through placeOf with the base unit. Days are therefore compared as the axis
    // places them and not by their exact number.
    const double place = placeOf(m_days[category], along->baseUnit);
    return (!std::isnan(along->min) && place < placeOf(along->min, along->baseUnit)) || (!std::isnan(along->max) && place > placeOf(along->max, along->baseUnit));
}

void Layout::placeDates(GroupSpace &space, const Axis &along) const
{
    std::vector<double> sorted;
    std::copy_if(m_days.begin(), m_days.end(), std::back_inserter(sorted), [](double day) { return !std::isnan(day); });
    if (sorted.empty())
        return;
    // Noted before duplicates go: a single day has all the room, whereas several days that fall on
    // one place tell nothing as a date axis. Those return without dates, unless a limit was set.
    const bool isSingle = sorted.size() == 1; // has all the room
    std::sort(sorted.begin(), sorted.end());
    DateScale &days = space.days;
    days = { sorted.front(), sorted.back(), along.baseUnit };
    for (double &day : sorted)
        day = placeOf(day, along.baseUnit);
    sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
    const bool isFixed = !std::isnan(along.min) || !std::isnan(along.max);
    if (sorted.size() == 1 && !isSingle && !isFixed)
        return;
    // The unit is the smallest distance between two places, so that bars of neighbouring days
    // can't overlap. Sorting and dropping duplicates before makes it greater than zero.
    double unit = sorted.size() == 1 ? 1 : sorted.back() - sorted.front();
    for (size_t i = 1; i < sorted.size(); ++i)
        unit = std::min(unit, sorted[i] - sorted[i - 1]);
    if (!std::isnan(along.min))
        days.first = along.min;
    // The end can't lie before the begin, even if the limits were given the wrong way round.
    days.last = std::max(std::isnan(along.max) ? days.last : along.max, days.first);
    const double span = placeOf(days.last, days.base) - placeOf(days.first, days.base);
    // Half a unit stays free at both ends when values stand between ticks. For the places 1, 2 and
    // 4 the unit is 1, the span 3 and the edge 0.5, so one slot is a quarter of the axis.
    days.edge = space.betweenTicks || span == 0 ? unit / 2 : 0;
    space.dateSlot = unit / (span + 2 * days.edge);
    // One entry for each day in the order of the categories, with missing days put at the first
    // place. The index has to stay that of the category, as middle and shows rely on it.
    for (const double day : m_days)
        space.dates.push_back(days.share(std::isnan(day) ? days.first : day));
}

QPointF Layout::spoke(const GroupSpace &space, int category, double value) const
{
    // The first category points upwards and the others follow clockwise: with four of them the
    // second has an angle of 90 degrees and points to the right. Values outside the scale stay at
    // the centre or on the rim.
    const double radius = std::min(m_plot.width(), m_plot.height()) / 2 * space.value.share(value);
    const double angle = 2 * M_PI * category / std::max(1, space.categories);
    return m_plot.center() + QPointF(std::sin(angle), -std::cos(angle)) * radius;
}

QString Layout::category(int index) const
{
    // The first series that has any names decides for the whole chart. Past the end of its list
    // the name is empty; counting from 1 is left for charts without any names.
    for (const Group &group : m_source.groups) {
        for (const Series &series : group.series) {
            if (series.categories.isEmpty())
                continue;
            const QString name = series.categories.value(index);
            bool isNumber = false;
            const double value = name.toDouble(&isNumber);
            const Axis *axis = alongAxis(group);
            const QString format = axis && !axis->sourceFormat && !axis->format.isEmpty() ? axis->format : series.categoryFormat;
            // A number becomes formatted text only if the series has a format for its categories.
            // That of the axis can replace it, but doesn't make a date of a plain number.
            return isNumber && !series.categoryFormat.isEmpty() ? NumberFormat(format).format(value, currentLocale()) : name;
        }
    }
    return QString::number(index + 1);
}

// ------------------------------------------------------------------------------------------------- title and legend

/// Small pictures of charts need their room for the plot.
static QRectF withoutMargins(const QRectF &chart)
{
    constexpr double Most = 0.05; // of a side
    // 6 points, or a twentieth of the side where that is less: a chart 300 points wide keeps 6,
    // one of 100 keeps 5.
    const double x = std::min(Margin, chart.width() * Most), y = std::min(Margin, chart.height() * Most);
    return chart.adjusted(x, y, -x, -y);
}

Layout::Layout(const Source &source, const QRectF &chart, const QStringList &themeFonts)
    : m_source(source)
    , m_chart(chart)
    , m_free(withoutMargins(chart))
    , m_text(source.text)
{
    m_text.themeFonts = themeFonts;
    // A size of 0 means that none was given and becomes 10 points. The limits from 1 to 400 points
    // hold for all that inherits this size.
    m_text.size = std::clamp(m_text.size ? m_text.size : 1000, 100, 40000);
    readDays();
    placeTitle();
    placeLegend();
    placePlot();
}

void Layout::placeTitle()
{
    TextLook own;
    own.size = m_text.size * 6 / 5;
    own.bold = 1;
    m_titleText = m_source.title.text.over(own).over(m_text);
    size_t count = 0;
    for (const Group &group : m_source.groups)
        count += group.series.size();
    // With one series, or in a pie, the title is the name of that series, and it shows even if the
    // markup has no title. Otherwise a title must be present. A deleted one stays away in both
    // cases.
    const bool single = count == 1 || (count && m_source.groups[0].kind == Group::Pie);
    if (m_source.titleDeleted || (!m_source.title.present && !single))
        return;
    m_titleWords = single ? m_source.groups[0].series[0].name
                          : NamedText("Chart Title").text();
    if (m_titleWords.isEmpty() && m_source.title.paragraphs.isEmpty())
        return;
    // Pieces may be larger than the title as a whole says.
    const QByteArray &paragraphs = m_source.title.paragraphs;
    TextLook largest = m_titleText;
    for (int at = paragraphs.indexOf(" sz=\""); at >= 0; at = paragraphs.indexOf(" sz=\"", at + 1)) {
        // Each size named in the paragraphs can only raise the measure: a title of 1200 with one
        // piece of 2400 is measured at 2400. The room may come out too large, but no piece
        // outgrows it.
        const int end = paragraphs.indexOf('"', at + 5);
        largest.size = std::clamp(paragraphs.mid(at + 5, end - at - 5).toInt(), largest.size, 40000);
    }
    if (paragraphs.contains(" b=\"1\""))
        largest.bold = true;
    const bool isPlaced = !std::isnan(m_source.title.x) && !std::isnan(m_source.title.y);
    const QPointF place(m_chart.left() + m_source.title.x * m_chart.width(), m_chart.top() + m_source.title.y * m_chart.height());
    constexpr double Widest = 0.8; // of the chart
    // A title that was placed may use what lies to the right of it, any other four fifths of the
    // chart. At least 10 points remain for one placed at the very edge.
    const double room = std::max(10.0, isPlaced ? m_chart.right() - std::max(place.x(), m_chart.left()) : m_chart.width() * Widest);
    const QString words = brokenInto(room, paragraphs.isEmpty() ? m_titleWords : plainText(paragraphs), largest);
    const double width = std::min(room, textWidth(words, largest) + 4);
    const int lines = std::min(int(words.count(QLatin1Char('\n'))) + 1, 20);
    constexpr double Padding = 2;
    m_title = { m_chart.center().x() - width / 2, m_free.top() + Padding, width, lineHeight(largest) * lines };
    // Takes the title's room from m_free and adds the margin above once more below it. This
    // happens before a placed title moves, so the rest keeps its distance from where the title
    // usually stands.
    if (!m_source.title.overlay)
        m_free.setTop(m_title.bottom() + Padding + m_free.top() - m_chart.top());
    if (isPlaced) // the rest of the chart stays where it is
        m_title.moveTopLeft(place);
}

void Layout::placeLegend()
{
    // Entries are placed as usual first and moved afterwards. The room that they took from m_free
    // isn't given back when the legend moves. Names are cut last, when it is known where each one
    // ends.
    placeEntries();
    const bool isMoved = moveLegend();
    // Names end within the chart, whatever stands beside it.
    for (LegendEntry &entry : m_legend) {
        const TextLook look = entryText(entry);
        // In a legend at its usual place a name may reach two margins beyond its box, since the
        // gap beside the legend is free. A moved one may go up to the chart's edge.
        const double end = isMoved ? m_chart.right() : std::min(m_chart.right(), entry.box.right() + 2 * Margin);
        const double room = end - wordsOf(entry).left();
        if (textWidth(entry.words, look) <= room)
            continue;
        if (const QString words = fitted(entry.words, room - Margin, std::max(1, int(entry.box.height() / lineHeight(look))), look); words.size() >= FewestLetters)
            entry.words = words;
    }
}

QRectF Layout::legendFrame() const
{
    QRectF all;
    for (const LegendEntry &entry : m_legend)
        all |= entry.box;
    // A legend with a size of its own has its frame already. Otherwise the frame is drawn around
    // the entries with a little air, and without entries it stays null.
    return all.isNull() || !m_legendBox.isNull() ? m_legendBox : all.adjusted(-3, -2, 3, 2);
}

bool Layout::moveLegend()
{
    if (m_legend.empty() || std::isnan(m_source.legend.x) || std::isnan(m_source.legend.y))
        return false;
    const QPointF wanted(m_chart.left() + m_source.legend.x * m_chart.width(), m_chart.top() + m_source.legend.y * m_chart.height());
    const QSizeF size(m_source.legend.width * m_chart.width(), m_source.legend.height * m_chart.height());
    // With a size given, the entries are arranged anew within it. Without one the legend moves as
    // a whole, and is held back where it would pass the right or the lower edge of the chart.
    if (!size.isEmpty()) {
        m_legendBox = { wanted, size };
        arrangeEntries();
        return true;
    }
    const QRectF usual = legendFrame();
    const QPointF most = m_chart.bottomRight() - QPointF(usual.width(), usual.height());
    for (LegendEntry &entry : m_legend)
        entry.box.translate(QPointF(std::min(wanted.x(), most.x()), std::min(wanted.y(), most.y())) - usual.topLeft());
    return true;
}

QRectF Layout::wordsOf(const LegendEntry &entry) const
{
    const double gap = m_source.legend.text.over(m_text).size / 100.0 * 0.2;
    return { entry.box.left() + entry.keyWidth + gap, entry.box.top(), entry.box.width() - entry.keyWidth, entry.box.height() };
}

TextLook Layout::entryText(const LegendEntry &entry) const
{
    const TextLook look = m_source.legend.text.over(m_text);
    // Own looks are found by the entry's number from legendEntries. That number stays with the
    // entry when others are hidden or the order is reversed, while its index in m_legend doesn't.
    const auto own = m_source.legend.texts.find(entry.number);
    return own == m_source.legend.texts.end() ? look : own->second.over(look);
}

/// The same wherever a legend stands: one that is moved keeps its width.
double Layout::entryGap() const
{
    return m_source.legend.text.over(m_text).size / 100.0 * 0.82;
}

void Layout::arrangeEntries()
{
    const double gap = entryGap();
    std::vector<std::pair<size_t, double>> rows; // the end of each row, and its width
    double width = 0, widest = 0;
    for (size_t i = 0; i < m_legend.size(); ++i) {
        const double entry = m_legend[i].box.width();
        // A row ends where the next entry would pass the box, with 1 point of tolerance. Three
        // entries of 40 with gaps of 8 in a box of 90 give a row of 88 and a second one with the
        // third entry. An entry too wide for the box gets its own row.
        if (width > 0 && width + gap + entry > m_legendBox.width() + 1) {
            rows.emplace_back(i, width);
            width = 0;
        }
        width += entry + (width > 0 ? gap : 0);
        widest = std::max(widest, entry);
    }
    rows.emplace_back(m_legend.size(), width);
    // Signs that stand below each other stand in one line.
    const bool isColumn = rows.size() == m_legend.size();
    // The rows share the height of the box but don't come closer than 0.85 of an entry's height.
    // In a box that is too low the last ones stand below it.
    const double height = m_legend[0].box.height(), step = std::max(m_legendBox.height() / double(rows.size()), height * 0.85);
    double y = m_legendBox.top();
    size_t next = 0;
    for (const auto &[end, rowWidth] : rows) {
        double x = std::max(m_legendBox.left(), m_legendBox.center().x() - (isColumn ? widest : rowWidth) / 2);
        for (; next < end; ++next) {
            m_legend[next].box = { x, y, m_legend[next].box.width(), step };
            x += m_legend[next].box.width() + gap;
        }
        y += step;
    }
}

// Lists the entries of a legend in the order in which they are numbered: series, or points where
// each has its own colour, then the trendlines of all groups. An entry's number is its place in
// this list, and Layout finds hidden entries and own looks by it.
std::vector<LegendEntry> legendEntries(const Source &source)
{
    std::vector<LegendEntry> entries;
    const auto add = [&](const Group &group, const Series &series, int point, int trendline, const QString &words) {
        entries.push_back({ &group, &series, point, trendline, int(entries.size()), words, {}, 0 });
    };
    for (const Group &group : source.groups) {
        if (group.variesByPoint() && group.kind != Group::Scatter && group.kind != Group::Lines) {
            // Points get no words here, as their names depend on axes and formats; placeEntries
            // fills them in. Above a hundred points a legend is of no use.
            constexpr int Most = 100;
            const Series &series = group.series[0];
            for (int i = 0; i < int(series.values.size()) && i < Most; ++i)
                add(group, series, i, -1, {});
        } else {
            for (const Series &series : group.series)
                add(group, series, -1, -1, series.shownName());
        }
    }
    for (const Group &group : source.groups) {
        for (const Series &series : group.series) {
            for (size_t i = 0; i < series.trendlines.size(); ++i)
                add(group, series, -1, int(i), nameOf(series.trendlines[i], series));
        }
    }
    return entries;
}

std::vector<LegendEntry> Layout::stepEntries(const Group &group)
{
    // About what will be left for the values.
    m_plot = QRectF(m_free.topLeft(), QSizeF(m_free.width(), m_free.height() * 0.6));
    const GroupSpace space = this->space(group);
    // Kept for scaleOf, which from now on uses this step for the values. Otherwise the final plot,
    // with another height, could get an axis whose marks differ from the legend.
    m_valueStep = space.value.step;
    const NumberFormat pattern(space.format.isEmpty() ? QStringLiteral("General") : space.format);
    std::vector<LegendEntry> entries;
    const std::vector<double> marks = space.value.marks();
    // Each entry stands for the band between two marks, so there is one less than marks: 0, 20 and
    // 40 give "0-20" and "20-40".
    for (size_t i = 1; i < marks.size() && !group.series.empty(); ++i) {
        const QString words = pattern.format(marks[i - 1], currentLocale()) + QLatin1Char('-') + pattern.format(marks[i], currentLocale());
        entries.push_back({ &group, &group.series[0], -1, -1, int(i) - 1, words, {}, 0, int(i) - 1 });
    }
    return entries;
}

void Layout::placeEntries()
{
    const Legend &legend = m_source.legend;
    if (!legend.present)
        return;
    const TextLook look = legend.text.over(m_text);
    const double size = look.size / 100.0, loose = 1.345;
    double height = lineHeight(look) * loose, widest = 0;
    const bool isSurface = !m_source.groups.empty() && m_source.groups[0].spanned;
    for (LegendEntry &entry : isSurface ? stepEntries(m_source.groups[0]) : legendEntries(m_source)) {
        if (std::find(legend.hidden.begin(), legend.hidden.end(), entry.number) != legend.hidden.end())
            continue;
        if (entry.point >= 0)
            entry.words = category(entry.point);
        const Group &group = *entry.group;
        // Lines show a piece of themselves beside the name, twice as long as the square that
        // stands for a filled area.
        const bool isLine = entry.trendline >= 0 || group.kind == Group::Lines || group.kind == Group::Stock || (group.kind == Group::Radar && !group.filled);
        entry.keyWidth = isLine ? size * 1.2 : size * 0.6;
        entry.box.setSize({ entry.keyWidth + size * 0.3 + textWidth(entry.words, entryText(entry)), height });
        widest = std::max(widest, entry.box.width());
        m_legend.push_back(entry);
    }
    if (m_legend.empty())
        return;
    const bool atSide = legend.side == 'r' || legend.side == 'l';
    if (atSide) {
        // Names stand in the order of what they name: upwards.
        const Group &first = m_source.groups[0];
        // True for columns that are stacked and for lying bars side by side. In both the series
        // follow each other upwards, but a list reads downwards.
        if (first.kind == Group::Bars && first.horizontal != first.stacked && !first.varied)
            std::reverse(m_legend.begin(), m_legend.end());
        widest = std::min(widest, m_chart.width() / 3);
        // Lines close up before names are left out.
        const double share = m_free.height() / double(m_legend.size());
        // Entries take their share of the height, but not more than usual and not less than one
        // bare line. If even that is too much, the last ones are dropped. Ten entries of usual
        // height 16 in 150 points get 15 each.
        height = std::clamp(share, height / loose, height);
        while (!m_legend.empty() && double(m_legend.size()) * height > m_free.height() + 0.01)
            m_legend.pop_back();
        // Long names take more lines where there is room for them.
        const int mostMore = std::isnan(legend.x) ? std::max(0, int((share - height) / lineHeight(look))) : 0;
        double total = 0;
        for (LegendEntry &entry : m_legend) {
            const double room = widest + Margin - wordsOf(entry).left() + entry.box.left();
            // Breaking pays only for names clearly wider than the column, beyond the overhang that
            // placeLegend allows. The additional lines are limited by mostMore, the height that
            // each entry has left over.
            const bool isTooLong = mostMore && entry.box.width() > widest + 2 * Margin;
            const int more = isTooLong ? int(brokenInto(room, entry.words, entryText(entry)).count(QLatin1Char('\n'))) : 0;
            entry.box.setHeight(height + std::min(more, mostMore) * lineHeight(look));
            total += entry.box.height();
        }
        double y = std::max(m_free.top(), m_free.center().y() - total / 2);
        constexpr double Air = 6; // between names and the legend's own edge
        const double x = legend.side == 'r' ? m_free.right() - widest - Air : m_free.left() + Air;
        for (LegendEntry &entry : m_legend) {
            entry.box = { x, y, widest, entry.box.height() };
            y += entry.box.height();
        }
        const Group::Kind kind = m_source.groups.empty() ? Group::None : m_source.groups[0].kind;
        // The distance to the plot depends on what borders on it: a round plot has air of its own,
        // and bars need the most.
        const double apart = kind == Group::Radar ? Air : kind == Group::Pie ? 2 * Air : kind == Group::Lines ? 2.25 * Air : 3.5 * Air;
        if (!legend.overlay && legend.side == 'r')
            m_free.setRight(x - apart);
        else if (!legend.overlay)
            m_free.setLeft(x + widest + apart);
        return;
    }
    const double apart = entryGap();
    std::vector<std::pair<size_t, double>> rows; // the end of each row, and its width
    double width = 0;
    for (size_t i = 0; i < m_legend.size(); ++i) {
        // No entry may be wider than the free room, or a row could never hold it. The words are
        // cut to match later, in placeLegend.
        m_legend[i].box.setWidth(std::min(m_legend[i].box.width(), m_free.width() - apart));
        const double entry = m_legend[i].box.width() + apart;
        if (width > 0 && width + entry > m_free.width()) {
            rows.emplace_back(i, width);
            width = 0;
        }
        width += entry;
    }
    rows.emplace_back(m_legend.size(), width);
    // The legend takes at most a third of the free height from the plot. With more rows than that,
    // those that follow still stand at their full distance.
    const double total = std::min(double(rows.size()) * height, m_free.height() / 3);
    double y = legend.side == 't' ? m_free.top() : m_free.bottom() - total;
    size_t next = 0;
    for (const auto &[end, rowWidth] : rows) {
        double x = m_free.center().x() - rowWidth / 2 + size * 0.62; // signs at the left weigh less than words
        for (; next < end; ++next) {
            m_legend[next].box.moveTopLeft({ x, y });
            x += m_legend[next].box.width() + apart;
        }
        y += height;
    }
    if (legend.overlay)
        return;
    // The room is taken together with a gap. The rows above used m_free as it was before, so this
    // has to come last.
    if (legend.side == 't')
        m_free.setTop(m_free.top() + total + Gap);
    else
        m_free.setBottom(m_free.bottom() - total - Gap);
}

// ---------------------------------------------------------------------------------------------------------- plot area

bool Layout::hasOwnPlace() const
{
    // A place counts only if all four numbers are given and lie within the chart. Missing ones
    // fail both comparisons, because not a number compares false.
    const auto isFraction = [](double value) { return value >= 0 && value <= 1; };
    return isFraction(m_source.x) && isFraction(m_source.y) && isFraction(m_source.width) && isFraction(m_source.height)
        && m_source.width > 0 && m_source.height > 0;
}

void Layout::placePlot()
{
    if (m_source.groups.empty())
        return;
    // Where title and legend take all of a small chart, its values would stand on their heads.
    constexpr double Least = 0.25;
    if (const double least = m_chart.height() * Least; m_free.height() < least)
        m_free = { m_free.left(), std::min(m_free.top(), m_chart.bottom() - least), m_free.width(), least };
    const bool manual = hasOwnPlace();
    // A place chosen by hand replaces what title and legend left over, and may lie over them.
    if (manual)
        m_free = { m_chart.left() + m_source.x * m_chart.width(), m_chart.top() + m_source.y * m_chart.height(),
            m_source.width * m_chart.width(), m_source.height * m_chart.height() };
    m_plot = m_free;
    const Group::Kind kind = m_source.groups[0].kind;
    if (kind == Group::Pie) {
        const double air = manual ? 0 : std::min(Gap, m_free.height() / 20);
        m_plot = m_free.adjusted(air, air, -air, -air);
        return;
    }
    // A radar has its names around it and no axes in m_axes. Their room goes off on all four
    // sides, at most a quarter on each, so at least half of each side remains.
    if (kind == Group::Radar) {
        const Axis *names = alongAxis(m_source.groups[0]);
        if (names && (names->deleted || names->labels == "none"))
            return;
        double width = 0;
        for (int i = 0; i < categoryCount(); ++i)
            width = std::max(width, textWidth(category(i), m_text));
        const double height = std::min(lineHeight(m_text) + Margin, m_free.height() / 4);
        width = std::min(width + Gap, m_free.width() / 4);
        m_plot.adjust(width, height, -width, -height);
        return;
    }
    // Depth takes its room at the top and at the right from m_free, so it must come before the
    // axes are measured.
    if (m_source.groups[0].deep)
        placeDepth();
    // The place given is that of the plot without its labels. The axes are placed around it once,
    // and what they ask for is ignored.
    if (manual && m_source.inner) {
        placeAxes();
        return;
    }
    if (hasTable()) {
        m_free.setBottom(m_free.bottom() - tableHeight());
        m_free.setLeft(std::max(m_free.left(), m_chart.left() + tableHead() - 30));
        m_plot = m_free;
    }
    // Values keep further from the chart's edges than their labels do. Legends have their own distance.
    const QRectF edges = withoutMargins(m_chart);
    const auto beyond = [&](bool right) {
        if (manual || (right ? m_free.right() != edges.right() : m_free.left() != edges.left()))
            return 0.0;
        const bool isLabelled = std::any_of(m_axes.begin(), m_axes.end(), [&](const AxisPlace &axis) {
            return axis.vertical && !axis.labels.empty() && (axis.labels[0].box.center().x() > m_plot.center().x()) == right;
        });
        return isLabelled ? 1 : std::min(4.5, m_chart.width() / 50);
    };
    const auto makeRoom = [&] {
        QMarginsF needed = placeAxes();
        needed += QMarginsF(beyond(false), 0, beyond(true), 0);
        // Even in a small chart something of the values is seen.
        constexpr double Most = 0.8;
        // If labels ask for more than 80 percent, both sides shrink by the same factor. With 60 on
        // the left and 40 on the right in a room of 100, the factor is 100 / 80, so they get 48
        // and 32, and 20 remain for the plot.
        const double across = std::max(1.0, (needed.left() + needed.right()) / (m_free.width() * Most));
        const double down = std::max(1.0, (needed.top() + needed.bottom()) / (m_free.height() * Most));
        m_plot = m_free.marginsRemoved({ needed.left() / across, needed.top() / down, needed.right() / across, needed.bottom() / down });
    };
    // How many labels there are depends on the room, which depends on the labels.
    for (int pass = 0; pass < 3; ++pass)
        makeRoom();
    // Names that only just fit side by side take room there, fit no more, lean, and give it back: the narrower plot decides.
    if (placeAxes().bottom() > m_free.bottom() - m_plot.bottom() + 1) {
        // labelCategories uses no more than this width from now on. A plot that grows back because
        // its names lean then can't make them upright again, and the passes come to rest.
        m_widthForNames = m_plot.width();
        makeRoom();
        makeRoom();
        placeAxes();
    }
    // The names of the series stand at the left of the table, so the plot has to begin to the
    // right of them. That moves the plot once more, and the axes have to follow.
    if (hasTable()) {
        m_plot.setLeft(std::max(m_plot.left(), m_chart.left() + tableHead()));
        m_table = { m_plot.left() - tableHead() + Gap, m_plot.bottom(), m_plot.width() + tableHead() - Gap, m_chart.bottom() - m_plot.bottom() };
        placeAxes();
    }
}

int Layout::rows() const
{
    // How many rows stand behind each other in depth. Lines have one for each series, and so do
    // others drawn behind each other unless they are stacked; everything else has one.
    const Group &group = m_source.groups[0];
    return group.kind == Group::Lines || (group.oneBehindOther && !group.stacked) ? std::max(1, int(group.series.size())) : 1;
}

/// A row is as deep as its bars are wide, with the gap between rows.
void Layout::placeDepth()
{
    const Group &group = m_source.groups[0];
    // The slot of a category is shared by the bars side by side and the gap, which gives the width
    // of a bar. Slot 100, three series and a gap of 100 percent give 100 / (3 + 1) = 25. With
    // gapDepth 100, one row and depth 100 the length is 50.
    const double slot = (group.horizontal ? m_free.height() : m_free.width()) / std::max(1, categoryCount());
    const double side = group.kind != Group::Bars || group.stacked || group.oneBehindOther ? 1 : double(group.series.size());
    const double length = slot / (side + group.gap / 100.0) * (1 + group.gapDepth / 100.0) * rows() * m_source.depth / 100;
    const auto share = [](int degrees) { return std::abs(std::sin(degrees * M_PI / 180)); };
    // The length seen from the side: 50 at a turn of 30 degrees is 25 to the right. At least 2
    // points keep the depth visible, and at most 0.3 of the free side keeps room for the front.
    constexpr double Least = 2, Most = 0.3;
    m_depth = { std::clamp(length * share(m_source.turn), Least, std::max(Least, m_free.width() * Most)),
        -std::clamp(length * share(m_source.tilt), Least, std::max(Least, m_free.height() * Most)) };
    // The depth goes to the right and up, so its y is negative. Subtracting it lowers the top
    // edge.
    m_free.adjust(0, -m_depth.y(), -m_depth.x(), 0);
    m_plot = m_free;
}

bool Layout::hasTable() const
{
    // A table has one column for each category below the plot. So it needs upright groups with
    // common categories, and few enough of them to be read; the first group decides on the kind.
    return m_source.table.present && !m_source.groups.empty() && !m_source.groups[0].horizontal && categoryCount() <= 100
        && m_source.groups[0].kind != Group::Pie && m_source.groups[0].kind != Group::Scatter && m_source.groups[0].kind != Group::Bubbles
        && m_source.groups[0].kind != Group::Radar;
}

double Layout::tableRow() const
{
    return lineHeight(m_source.table.text.over(m_text)) * 1.25;
}

double Layout::tableHeight() const
{
    // One row more than there are series, for the names of the categories, which the axis then
    // doesn't show itself.
    size_t rows = 1;
    for (const Group &group : m_source.groups)
        rows += group.series.size();
    return double(rows) * tableRow();
}

double Layout::tableHead() const
{
    const TextLook look = m_source.table.text.over(m_text);
    double width = 0;
    for (const Group &group : m_source.groups) {
        for (const Series &series : group.series)
            width = std::max(width, textWidth(series.shownName(), look));
    }
    // Widest name, key and gaps, but at most a third of the chart, whatever the names are.
    return std::min(width + (m_source.table.keys ? tableRow() : 0) + 3 * Gap, m_chart.width() / 3);
}

TextLook Layout::axisTitleText(const Axis &axis) const
{
    TextLook bold;
    bold.bold = 1;
    return axis.title.text.over(bold).over(m_text);
}

QString Layout::defaultAxisTitle()
{
    return NamedText("Axis Title").text();
}

QString Layout::unitWords(const Axis &axis)
{
    static constexpr struct {
        const char *unit, *words;
    } names[] = { { "hundreds", "Hundreds" }, { "thousands", "Thousands" }, { "tenThousands", "x 10000" },
        { "hundredThousands", "x 100000" }, { "millions", "Millions" }, { "tenMillions", "x 10000000" },
        { "hundredMillions", "x 100000000" }, { "billions", "Billions" }, { "trillions", "Trillions" } };
    // Known units have words that can be translated. For any other the factor itself is shown: a
    // displayUnit of 12 gives "x 12".
    for (const auto &name : names) {
        if (axis.unitName == name.unit)
            return NamedText(name.words).text();
    }
    return QStringLiteral("x ") + QString::number(axis.displayUnit);
}

void Layout::labelValues(AxisPlace &place, const Scale &scale, const QString &format, double *depth) const
{
    const TextLook look = place.axis->text.over(m_text);
    const double height = lineHeight(look);
    const NumberFormat pattern(format.isEmpty() ? QStringLiteral("General") : format);
    // Own small steps count only if fewer than 1000 of them fill the scale. Otherwise there are
    // five to each large one.
    const double minor = place.axis->minor > 0 && (scale.max - scale.min) / place.axis->minor < 1000 ? place.axis->minor : scale.step / 5;
    constexpr double MostMinor = 1000;
    const double count = std::min((scale.max - scale.min) / minor + 0.5, MostMinor); // adding up stands still among numbers of 17 digits
    for (int i = 0; !scale.log && i <= count; ++i)
        place.minorTicks.push_back(scale.share(scale.min + i * minor));
    for (const double value : scale.marks()) {
        // Computed marks can miss zero by a trace: -0.3 + 3 * 0.1 gives about 5.6e-17. Whatever is
        // that small beside the step is shown as 0.
        const double exact = std::abs(value) < scale.step * 1e-9 ? 0 : value;
        // Ticks and labels must be added in pairs here and in labelSeries, as placeAxes finds the
        // place of a label of numbers by the tick with the same index.
        place.ticks.push_back(scale.share(value));
        AxisLabel label { {}, pattern.format(exact / place.axis->displayUnit, currentLocale()), 'c', 0 };
        const double width = textWidth(label.words, look);
        *depth = std::max(*depth, place.vertical ? width : height);
        label.box = { 0, 0, width, height };
        place.labels.push_back(label);
    }
}

/// A surface seen from above has its series where others have values.
void Layout::labelSeries(AxisPlace &place, const Group &group, double *depth) const
{
    const TextLook look = place.axis->text.over(m_text);
    for (size_t i = 0; i < group.series.size(); ++i) {
        place.ticks.push_back(group.series.size() > 1 ? double(i) / double(group.series.size() - 1) : 0);
        AxisLabel label { {}, group.series[i].name, 'c', 0 };
        const double width = textWidth(label.words, look);
        *depth = std::max(*depth, width);
        label.box = { 0, 0, width, lineHeight(look) };
        place.labels.push_back(label);
    }
}

bool Layout::namesEachDay(const Axis &axis, int days) const
{
    // A step, another unit or limits given on the axis mean that labels follow the calendar and
    // not the days that have values.
    if (axis.major > 0 || axis.majorUnit != TimeUnit::Days || !std::isnan(axis.min) || !std::isnan(axis.max))
        return false;
    // "Jan 25, Jan 25, Jan 25" says less than once "Jan 25".
    for (int i = 1; i < days; ++i) {
        if (m_days[size_t(i)] != m_days[size_t(i) - 1] && !category(i).isEmpty() && category(i) == category(i - 1))
            return false;
    }
    return true;
}

void Layout::labelDates(AxisPlace &place, const GroupSpace &space, double *depth) const
{
    const Axis &axis = *place.axis;
    const TextLook look = axis.text.over(m_text);
    // Works on the width for names that placePlot may have narrowed, so that the choice of step
    // doesn't swing between passes.
    const double height = lineHeight(look), length = place.vertical ? m_plot.height() : std::min(m_plot.width(), m_widthForNames);
    const NumberFormat pattern(space.alongFormat.isEmpty() ? QStringLiteral("General") : space.alongFormat);
    int rotation = !place.vertical && axis.text.isTurned ? axis.text.rotation : 0;
    std::vector<double> marks;
    const auto nameOf = [&](double day) { return pattern.format(day, currentLocale()); };
    const auto fits = [&](double air) {
        // Names side by side need half of each of two neighbours, and air between them. When they
        // lean or stand below each other, the height of a line is what counts.
        for (size_t i = 1; i < marks.size(); ++i) {
            const double apart = (space.days.share(marks[i]) - space.days.share(marks[i - 1])) * length;
            const double needed = place.vertical || rotation ? height * 1.1 : (textWidth(nameOf(marks[i - 1]), look) + textWidth(nameOf(marks[i]), look)) / 2 + air;
            if (apart < needed)
                return false;
        }
        return true;
    };
    // As many marks as this mean that the list was cut off, so the step is taken as too small and
    // another one is looked for.
    constexpr size_t Most = 400;
    DateStep step { axis.major, axis.majorUnit };
    if (axis.major > 0)
        marks = space.days.marks(step, Most);
    if (marks.empty() || marks.size() == Most) { // nobody chose a step, or one that is far too small
        for (const DateStep &round : roundSteps(isDatePattern(space.alongFormat))) {
            if (round.unit < std::max(axis.baseUnit, axis.majorUnit) && isDatePattern(space.alongFormat))
                continue;
            step = round;
            marks = space.days.marks(step, Most);
            const auto isRepeated = [&](double one, double next) { return nameOf(one) == nameOf(next); };
            // The first step whose names have room and differ from their neighbours is taken. If
            // none does, the last one tried stays, and the loop over the marks below leaves out
            // labels that come too close.
            if (marks.size() < Most && fits(height / 2) && std::adjacent_find(marks.begin(), marks.end(), isRepeated) == marks.end())
                break;
        }
    } else if (!place.vertical && !axis.text.isTurned && !fits(2)) {
        // Turns are in 60000ths of a degree, so this leans the names by 45 degrees. It happens
        // only for a step that somebody chose, since otherwise a larger step solves it.
        rotation = -2700000;
    }
    // labelCategories has filled these already when it comes here, with places that assume equal
    // slots.
    place.ticks.clear();
    place.minorTicks.clear();
    const DateStep minor = axis.minor > 0 ? DateStep { axis.minor, axis.minorUnit } : DateStep { 1, step.unit };
    if (const std::vector<double> between = space.days.marks(minor, Most); between.size() < Most) {
        for (const double day : between)
            place.minorTicks.push_back(space.reversed(space.days.share(day)));
    }
    const double days = marks.size() > 1 ? (marks.back() - marks.front()) / double(marks.size() - 1) : space.days.last - space.days.first;
    place.dates = { space.days.first, space.days.last, std::max(1.0, std::round(days)) };
    double widest = 0, last = -1;
    for (const double day : marks)
        widest = std::max(widest, textWidth(nameOf(day), look) + 2);
    const double angle = std::abs(rotation) / 60000.0 * M_PI / 180;
    widest = std::min(widest, place.vertical ? m_chart.width() * 0.3 : m_chart.height() * 0.35 / std::max(0.1, std::sin(angle)));
    *depth = place.vertical ? widest : widest * std::sin(angle) + height * std::cos(angle);
    // The share of the axis that one label needs. Marks closer than this to the last label keep
    // their tick but get no name.
    const double near = (place.vertical || rotation ? height * 1.1 : widest) / std::max(1.0, length);
    for (const double day : marks) {
        const double at = space.reversed(space.days.share(day));
        place.ticks.push_back(at);
        if (last >= 0 && std::abs(at - last) < near)
            continue;
        // From here on ticks and labels differ in number. Each label therefore carries its place
        // along the axis in its own box, where placeAxes reads it.
        last = at;
        const QString words = nameOf(day);
        place.labels.push_back({ { at, 0, place.vertical ? widest : std::min(widest, textWidth(words, look) + 2), height }, words, place.vertical ? 'r' : 'c', rotation });
    }
}

void Layout::labelCategories(AxisPlace &place, const GroupSpace &space, double *depth) const
{
    const TextLook look = place.axis->text.over(m_text);
    const double height = lineHeight(look);
    const int count = std::max(1, space.categories);
    // How many slots the ticks divide the axis into: as many as categories if those stand between
    // ticks, else one less. Steps go by tickSkip, which must be at least 1 for these loops to end.
    const int between = space.betweenTicks ? count : std::max(1, count - 1);
    for (int i = 0; i <= between; i += place.axis->tickSkip)
        place.ticks.push_back(double(i) / between);
    for (int i = 0; i < 2 * between; i += place.axis->tickSkip)
        place.minorTicks.push_back(i / 2.0 / between);
    const double slot = (place.vertical ? m_plot.height() : std::min(m_plot.width(), m_widthForNames)) / between;
    double widest = 0, longestWord = 0;
    constexpr int MostMeasured = 1000; // no chart has room for more names
    // Among very many names samples are measured: for 5000 each sixth.
    const int step = 1 + count / MostMeasured;
    for (int i = 0; i < count; i += step) {
        const QString name = category(i);
        const double width = textWidth(name, look);
        widest = std::max(widest, width);
        const QStringList words = name.split(QLatin1Char(' '));
        for (const QString &word : words)
            longestWord = std::max(longestWord, words.size() == 1 ? width : textWidth(word, look));
    }
    const double apart = std::min(height, slot) / 10; // names need a gap to be told apart
    int lines = 1, skip = std::max(1, place.axis->labelSkip), rotation = 0;
    if (place.vertical) {
        const double most = m_chart.width() * 0.3;
        // Names at a vertical axis may take 0.3 of the chart's width. Longer ones are spread over
        // as many lines as their slot has room for, but at least one.
        lines = std::clamp(int(std::ceil(widest / most)), 1, std::max(1, int(slot / height)));
        widest = std::min(widest, most);
        if (place.axis->labelSkip == 0)
            skip = std::max(1, int(std::ceil(height * 0.9 / slot)));
        *depth = widest;
    } else {
        if (place.axis->text.isTurned) {
            rotation = place.axis->text.rotation;
        } else if (widest > slot * skip - apart) {
            constexpr int MostLines = 3;
            // A single word wider than its slot can't be broken, so trying lines is useless.
            // Otherwise up to three lines are accepted.
            const bool isTooLong = longestWord > slot - apart;
            for (int i = 0; i < count && !isTooLong && lines <= MostLines; i += step)
                lines = std::max(lines, int(brokenInto(slot - apart, category(i), look).count(QLatin1Char('\n'))) + 1);
            if (isTooLong || lines > MostLines) {
                lines = 1;
                // Leans by 45 degrees, or stands upright by 90 where groups of categories follow
                // below, since leaning names would reach under the neighbouring group.
                rotation = m_source.groups[0].series[0].outerLevels.empty() ? -2700000 : -5400000;
            }
        }
        if (rotation && place.axis->labelSkip == 0)
            skip = std::max(1, int(std::ceil(height * 1.1 / slot)));
        // The depth of a leaning name comes from its length and its thickness. At 45 degrees, a
        // length of 60 and lines of 12 give 42.4 + 8.5, about 51. Length is cut so that names
        // don't take more than about a third of the chart's height.
        const double angle = std::abs(rotation) / 60000.0 * M_PI / 180;
        const double most = m_chart.height() * 0.35;
        widest = rotation ? std::min(widest, most / std::max(0.1, std::sin(angle))) : widest;
        *depth = rotation ? widest * std::sin(angle) + height * std::cos(angle) : height * lines;
    }
    // Days get a label each only if all of them have room and nobody asked for steps. Otherwise
    // labelDates starts over with marks of the calendar and replaces the ticks and the depth found
    // here.
    if (!space.dates.empty() && (skip > 1 || (place.axis->text.isTurned && !rotation && widest > slot) || !namesEachDay(*place.axis, count)))
        return labelDates(place, space, depth);
    // Keeps the number of labels near a thousand at most, even with a labelSkip of 1: of 5000
    // names each fifth is taken.
    skip = std::max(skip, count / 1000);
    const double length = place.vertical ? m_plot.height() : m_plot.width();
    const double near = (place.vertical || rotation ? height * 1.1 : widest + 2) / std::max(1.0, length);
    if (!space.dates.empty())
        place.ticks = space.dates, place.minorTicks.clear(), place.dates = { space.days.first, space.days.last, std::max(1.0, std::round((space.days.last - space.days.first) / between)) };
    double last = -1;
    for (int i = 0; i < count; i += skip) {
        const double middle = space.reversed(space.middle(i));
        // Days that follow each other closely have room for one date.
        if (!space.dates.empty() && (category(i).isEmpty() || (last >= 0 && std::abs(middle - last) < near)))
            continue;
        last = middle;
        AxisLabel label { {}, category(i), place.vertical ? 'r' : 'c', rotation, lines > 1 };
        // x or y is the place along the axis; the rest is done when the axis has its place.
        label.box = { middle, 0, place.vertical ? widest : rotation ? std::min(widest, textWidth(label.words, look) + 2) : slot * skip - (lines > 1 ? apart : 0), height * lines };
        place.labels.push_back(label);
    }
    labelGroups(place, space, depth);
}

/// Where the groups of each level begin. Some tables name the group in each line.
static std::vector<std::vector<bool>> groupBegins(const std::vector<QStringList> &levels, int count)
{
    // Goes from the outermost level, the last in the list, inwards, because a group also ends
    // where the one around it does. Empty cells continue a group, and so does the same name again:
    // North, North, empty, South begin at 0 and 3.
    std::vector<std::vector<bool>> all(levels.size(), std::vector<bool>(size_t(count) + 1));
    for (size_t level = levels.size(); level--;) {
        QString name;
        for (int i = 0; i < count; ++i) {
            const QString own = levels[level].value(i);
            const bool isOtherAround = level + 1 < levels.size() && all[level + 1][size_t(i)];
            all[level][size_t(i)] = !own.isEmpty() && (own != name || isOtherAround);
            name = own.isEmpty() ? name : own;
        }
        // One entry past the last category, which is where the last group ends.
        all[level][size_t(count)] = true;
    }
    return all;
}

/// Names of groups of categories, one row for each level, further out than the categories' own.
void Layout::labelGroups(AxisPlace &place, const GroupSpace &space, double *depth) const
{
    const std::vector<QStringList> &levels = m_source.groups[0].series[0].outerLevels;
    // Groups are drawn as spans of slots, which exist only when categories stand between the
    // ticks.
    if (levels.empty() || !space.betweenTicks)
        return;
    const double length = place.vertical ? m_plot.height() : m_plot.width();
    const TextLook look = place.axis->text.over(m_text);
    const double height = lineHeight(look);
    if (place.vertical)
        *depth += GapBeside * look.size / 100;
    const std::vector<std::vector<bool>> begins = groupBegins(levels, space.categories);
    for (size_t level = 0; level < levels.size(); ++level) {
        constexpr double Nearest = 3; // lines closer to each other would make a black bar
        int begin = -1;
        double last = -Nearest;
        // A group is finished when the next one begins, hence the round past the last category.
        // The first begin closes nothing, as begin is still -1, and only sets the line at the
        // edge.
        for (int i = 0; i <= space.categories; ++i) {
            if (!begins[level][size_t(i)])
                continue;
            const double width = length * (i - begin) / space.categories;
            const QString name = begin < 0 ? QString() : shortened(levels[level].value(begin), width - height / 10, look);
            if (!name.isEmpty())
                place.labels.push_back({ { space.reversed(double(begin + i) / 2 / space.categories), *depth, width, height }, name, 'c', place.vertical ? -5400000 : 0 });
            const double at = double(i) / space.categories;
            // last starts low enough for the line at 0 to be drawn. A group's name may still show
            // where its line is left out.
            if (at * length - last >= Nearest) {
                place.separators.push_back({ space.reversed(at), *depth + height });
                last = at * length;
            }
            begin = i;
        }
        *depth += height;
    }
}

// Builds m_axes anew for the present m_plot and tells how much room labels, units and titles need
// outside of it. It doesn't change the plot itself. Whoever moves the plot has to call it again,
// or labels and ticks stay where the plot was.
QMarginsF Layout::placeAxes()
{
    m_axes.clear();
    QMarginsF needed;
    for (const Axis &axis : m_source.axes) {
        const Group *group = nullptr;
        bool isAlong = false;
        for (const Group &each : m_source.groups) {
            if (each.kind == Group::Pie || each.kind == Group::Radar || group)
                continue;
            isAlong = alongAxis(each) == &axis;
            if (isAlong || valueAxis(each) == &axis)
                group = &each;
        }
        // Pies and radars have no axes here, and an axis that no group uses isn't shown.
        if (!group)
            continue;
        const GroupSpace space = this->space(*group);
        const bool numbers = !isAlong || group->kind == Group::Scatter || group->kind == Group::Bubbles;
        AxisPlace place;
        place.axis = &axis;
        // In upright groups the value axis is vertical and the other one lies; in horizontal
        // groups it is the other way round. One comparison covers both.
        place.vertical = isAlong == group->horizontal;
        const TextLook look = axis.text.over(m_text);
        double depth = 0;
        if (!isAlong && group->spanned && !group->deep)
            labelSeries(place, *group, &depth);
        else if (numbers)
            labelValues(place, isAlong ? space.along : space.value, isAlong ? space.alongFormat : space.format, &depth);
        else
            labelCategories(place, space, &depth);

        // Where it crosses the other one.
        const Scale &other = isAlong ? space.value : space.along;
        // Tells whether the other axis is one of numbers. The crossing is then a value on its
        // scale, otherwise a category counted from 1.
        const bool hasNumbers = isAlong || group->kind == Group::Scatter || group->kind == Group::Bubbles;
        double share = 0;
        if (axis.crosses == "max")
            share = 1;
        else if (hasNumbers && axis.crosses != "min")
            share = other.share(std::clamp(std::isnan(axis.crossesAt) ? 0 : axis.crossesAt, other.min, other.max));
        else if (!hasNumbers && axis.crossesAt > 1 && space.dates.empty()) // before, or on, the category with that number
            share = std::min(1.0, (axis.crossesAt - 1) / std::max(1, space.categories - !space.betweenTicks));
        // The ends of the scale go through share, so that a reversed scale puts its maximum on the
        // other side.
        if (hasNumbers && axis.crosses == "max")
            share = other.share(other.max);
        else if (hasNumbers && axis.crosses == "min")
            share = other.share(other.min);
        else if (!hasNumbers)
            share = space.reversed(share);
        place.at = place.vertical ? m_plot.left() + share * m_plot.width() : m_plot.bottom() - share * m_plot.height();
        // Where values run the other way, so do the sides of the axis between them.
        const bool isTurned = hasNumbers ? other.reversed : space.backwards;
        // The axis stands at the right or at the top, so its labels go outwards there. With the
        // other axis reversed they change sides as soon as the axis leaves the near edge.
        place.far = share > 0.999 || (isTurned && share > 0.001);

        // The table names the categories itself.
        if (axis.deleted || axis.labels == "none" || (!numbers && !place.vertical && hasTable())) {
            place.labels.clear();
            place.separators.clear();
            depth = 0;
        }
        // Low and high speak of values, not of sides, so a reversed scale swaps them. Labels at
        // either end stand at the edge of the plot, even if the axis crosses in its middle.
        const bool low = axis.labels == (isTurned ? "high" : "low"), high = axis.labels == (isTurned ? "low" : "high");
        const bool farLabels = high || (!low && place.far);
        const double edge = low || high
            ? place.vertical ? (low ? m_plot.left() : m_plot.right()) : (low ? m_plot.bottom() : m_plot.top())
            : place.at;
        const double gap = (place.vertical ? GapBeside : GapBelow) * look.size / 100 * axis.labelOffset / 100 + (axis.ticks == "out" || axis.ticks == "cross" ? TickLength : 1);
        // Without labels no gap is asked for either.
        const double room = depth > 0 ? depth + gap : 0;
        size_t number = 0;
        for (AxisLabel &label : place.labels) {
            const double along = numbers ? place.ticks[number++] : label.box.x();
            const double width = label.box.width(), height = label.box.height();
            if (place.vertical && label.rotation) { // names a group
                const double out = gap + label.box.y() + height / 2;
                label.box.moveCenter({ farLabels ? edge + out : edge - out, m_plot.bottom() - along * m_plot.height() });
            } else if (place.vertical) {
                // Numbers all get the width of the widest, so that they line up at the side of the
                // axis. Names keep their own.
                const double y = m_plot.bottom() - along * m_plot.height() - height / 2, taken = numbers ? depth : width;
                label.box = { farLabels ? edge + gap : edge - gap - taken, y, taken, height };
                label.align = farLabels ? 'l' : 'r';
            } else {
                const double x = m_plot.left() + along * m_plot.width();
                const double top = (farLabels ? edge - gap - depth : edge + gap) + (numbers ? 0 : label.box.y());
                // Upright labels are done with this. Leaning ones use the same x and top as the
                // point where the tick meets them.
                label.box = { x - width / 2, top, width, height };
                if (label.rotation) {
                    // Its end, or its begin when it leans the other way, points to the tick.
                    const double angle = std::abs(label.rotation) / 60000.0 * M_PI / 180;
                    const double sign = label.rotation < 0 ? -1 : 1;
                    // The other one stays in the chart, and off what stands below the names.
                    const double aside = sign < 0 ? x - m_chart.left() : m_chart.right() - x;
                    const double below = hasOwnPlace() && !farLabels ? m_chart.bottom() - top : std::sin(angle) * width + std::cos(angle) * height + Margin;
                    const auto most = [&](int lines) {
                        // The longest that words may be along their slope: the room at the side
                        // divided by the cosine, or the room below, less the thickness of the
                        // lines, divided by the sine. The smaller one counts, and 0.01 prevents a
                        // division by zero.
                        return std::min(aside / std::max(std::cos(angle), 0.01), (below - std::cos(angle) * height * lines) / std::max(std::sin(angle), 0.01)) - 2;
                    };
                    if (textWidth(label.words, look) > most(1)) {
                        constexpr int MostLines = 3;
                        // The distance between two slopes limits how many lines a leaning name can
                        // have before it touches its neighbour.
                        const double apart = m_plot.width() / double(place.labels.size()) * std::sin(angle);
                        QString fullest; // more lines are shorter ones
                        for (int lines = 1; lines == 1 || lines <= std::min(int(apart / height), MostLines); ++lines) {
                            const QString words = fitted(label.words, most(lines), lines, look);
                            fullest = words.size() > fullest.size() ? words : fullest;
                        }
                        // Where fewer than five letters would be left, the name stays whole and
                        // may run out of its room.
                        if (fullest.size() >= FewestLetters) {
                            label.words = fullest;
                            label.box.setSize({ textWidth(label.words, look) + 2, height * (label.words.count(QLatin1Char('\n')) + 1) });
                        }
                    }
                    const double length = label.box.width(), thickness = label.box.height();
                    // The box is later turned around its centre. The centre is therefore put half
                    // a length along the slope and half a thickness down, so that the name's end
                    // lies at the tick.
                    const QPointF middle(x + sign * std::cos(angle) * length / 2,
                        top + std::sin(angle) * length / 2 + std::cos(angle) * thickness / 2);
                    label.box.moveCenter(middle);
                    label.align = label.rotation < 0 ? 'r' : 'l';
                    const double out = std::cos(angle) * width;
                    if (sign < 0)
                        needed.setLeft(std::max(needed.left(), out - along * m_plot.width()));
                    else
                        needed.setRight(std::max(needed.right(), out - (1 - along) * m_plot.width()));
                } else {
                    // Those at the very ends may lean over them, but not out of the chart.
                    const double half = std::min(width, textWidth(label.words, look)) / 2;
                    // Only what sticks out over the plot's side needs room: a name with half a
                    // width of 30 whose tick is 10 points inside asks for 20.
                    needed.setLeft(std::max(needed.left(), half - along * m_plot.width()));
                    needed.setRight(std::max(needed.right(), half - (1 - along) * m_plot.width()));
                }
            }
        }
        // How far the axis lies within the plot on the side of its labels. They use that room
        // first, and only the rest goes outside: labels of 30 at an axis 100 points inside need
        // nothing.
        double inside = place.vertical ? (farLabels ? m_plot.right() - edge : edge - m_plot.left())
                                       : (farLabels ? edge - m_plot.top() : m_plot.bottom() - edge);
        double outside = std::max(0.0, room - inside);
        if (axis.unitLabel.present && !axis.deleted) {
            // Beside the numbers, at the far end of the axis.
            const TextLook unitLook = axis.unitLabel.text.over(m_text);
            const QString words = axis.unitLabel.paragraphs.isEmpty() ? unitWords(axis) : plainText(axis.unitLabel.paragraphs);
            const double height = lineHeight(unitLook), width = textWidth(words, unitLook) + 4;
            if (place.vertical) {
                const double x = farLabels ? m_plot.right() + outside + Gap + height / 2 : m_plot.left() - outside - Gap - height / 2;
                // The box is given as it is before turning, around its own centre. Turned by 90
                // degrees its words begin at the top edge of the plot and run along it.
                place.unit = { x - width / 2, m_plot.top() + width / 2 - height / 2, width, height };
                place.unitRotation = axis.unitLabel.text.isTurned ? axis.unitLabel.text.rotation : -5400000;
            } else {
                place.unit = { m_plot.right() - width, farLabels ? m_plot.top() - outside - Gap - height : m_plot.bottom() + outside + Gap, width, height };
            }
            // A place of its own takes the unit out of the row beside the axis, so it asks for no
            // room there.
            if (!std::isnan(axis.unitLabel.x) && !std::isnan(axis.unitLabel.y))
                place.unit.moveTopLeft({ m_chart.left() + axis.unitLabel.x * m_chart.width(), m_chart.top() + axis.unitLabel.y * m_chart.height() });
            else
                outside += height + Gap;
        }
        if (axis.title.present && !axis.deleted) {
            const TextLook titleLook = axisTitleText(axis);
            place.titleRotation = axis.title.text.isTurned ? axis.title.text.rotation : place.vertical ? -5400000 : 0;
            const QStringList lines = (axis.title.paragraphs.isEmpty() ? defaultAxisTitle() : plainText(axis.title.paragraphs)).split(QLatin1Char('\n'));
            double width = 0, height = lineHeight(titleLook) * double(lines.size());
            for (const QString &line : lines)
                width = std::max(width, textWidth(line, titleLook) + 4);
            // Words along the axis may take all of its length before they are broken.
            const bool isMoved = !std::isnan(axis.title.x) && !std::isnan(axis.title.y);
            // The width is only the limit at which words break, and they are centred in it. A
            // title along its axis can thus use the whole length of the plot.
            if (!isMoved && std::abs(place.titleRotation) == (place.vertical ? 5400000 : 0))
                width = place.vertical ? m_plot.height() : m_plot.width();
            const double angle = place.titleRotation / 60000.0 * M_PI / 180;
            // The upright rectangle around the turned words: at 90 degrees width and height change
            // places, and between that both take part.
            const QSizeF taken(width * std::abs(std::cos(angle)) + height * std::abs(std::sin(angle)), width * std::abs(std::sin(angle)) + height * std::abs(std::cos(angle)));
            // A data table lies between the plot and the title of the categories, so the title
            // goes below it.
            const double below = !place.vertical && !numbers && hasTable() ? tableHeight() : 0;
            QPointF middle = m_plot.center();
            if (place.vertical)
                middle.setX(farLabels ? m_plot.right() + outside + Gap + taken.width() / 2 : m_plot.left() - outside - Gap - taken.width() / 2);
            else
                middle.setY(farLabels ? m_plot.top() - outside - Gap - taken.height() / 2 : m_plot.bottom() + outside + below + Gap + taken.height() / 2);
            if (isMoved)
                middle = { m_chart.left() + axis.title.x * m_chart.width() + taken.width() / 2, m_chart.top() + axis.title.y * m_chart.height() + taken.height() / 2 };
            place.title = { middle.x() - width / 2, middle.y() - height / 2, width, height };
            // A title asks for room even if it was moved by hand, so the plot doesn't jump; one
            // that lies over the chart asks for none.
            if (!axis.title.overlay)
                outside += (place.vertical ? taken.width() : taken.height()) + 2 * Gap;
        }
        if (place.vertical) {
            (farLabels ? needed.setRight(std::max(needed.right(), outside)) : needed.setLeft(std::max(needed.left(), outside)));
            constexpr double LeastAir = 0.36; // above categories, in lines
            const double slot = numbers ? 0 : m_plot.height() / std::max(1, space.categories), height = lineHeight(look);
            // Labels at the ends of a vertical axis stand half a line over the plot. A slot higher
            // than a line holds them, apart from a little air at the top.
            needed.setTop(std::max({ needed.top(), (height - slot) / 2, height * LeastAir }));
            needed.setBottom(std::max(needed.bottom(), (height - slot) / 2));
        } else {
            (farLabels ? needed.setTop(std::max(needed.top(), outside)) : needed.setBottom(std::max(needed.bottom(), outside)));
            // The last number is centred on the end of the axis, so half of it reaches past the
            // plot.
            if (numbers && !place.labels.empty())
                needed.setRight(std::max(needed.right(), place.labels.back().box.width() / 2));
        }
        m_axes.push_back(std::move(place));
    }
    // The largest need on each side over all axes. Axes that share a side don't add up, as each
    // was measured from the plot by itself.
    return needed;
}

}
