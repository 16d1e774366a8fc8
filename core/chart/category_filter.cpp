/*
 * Hides and shows categories of a chart by rewriting which cells its series refer to. A series'
 * formula names only the shown cells, while an extension beside it keeps the full reference;
 * comparing the two tells what is hidden. Line models the cells of one series as positions from 0
 * that may run over several ranges, and the functions talk in such positions. setHiddenCategories
 * first reads the old state, then moves the looks of points, then rewrites the references, and at
 * last refreshes the values once for the whole chart.
 */
#include "core/chart/chart_cells.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_source.h"
#include "core/chart/extensions.h"

#include <map>
#include <numeric>

namespace chart {

static constexpr const char *kData[] = { "c:cat", "c:val", "c:bubbleSize" };

static Node *referenceIn(const Node &series, const char *data)
{
    // The reference is the first child of the data node, and it counts only with a formula inside:
    // data written out as plain values gives null.
    const Node *node = series.find(data);
    Node *way = !node || node->children().empty() ? nullptr : node->children().front().get();
    return way && way->find("c:f") ? way : nullptr;
}

QString allCellsOf(const Node &reference)
{
    // The extension comes first, since the formula beside it leaves out the hidden cells.
    const Node *extension = extensionOf(reference, kDataExtension), *all = extension ? extension->find("c15:fullRef/c15:sqref") : nullptr;
    const Node *formula = reference.find("c:f");
    return all ? all->text() : formula ? formula->text() : QString();
}

namespace {

using Ranges = std::vector<Range>;

Ranges cellsIn(const Node &series, const char *data)
{
    constexpr size_t Most = 1000; // files may name each cell by itself
    const Node *reference = referenceIn(series, data);
    const Ranges all = reference ? Range::parseAll(allCellsOf(*reference)) : Ranges();
    // Too many ranges count as none, which makes the Line empty, and its series is passed over.
    return all.size() > Most ? Ranges() : all;
}

/// The cells of one series: a line of values, and as long a block of names. The chart may leave out some between them.
struct Line {
    // Several ranges stand upright when the first two share their left column, as B2:B5 and B7:B9
    // do. A single range does when it is at least as high as wide, so one cell alone is upright.
    explicit Line(const Node &series)
        : values(cellsIn(series, "c:val"))
        , isUpright(values.size() > 1 ? values[0].left == values[1].left : !values.empty() && values[0].rows() >= values[0].columns())
        , length(lengthOf(values))
    {
    }
    bool isEmpty() const
    {
        // A series also counts as empty when its ranges don't all lie in one and the same row or
        // column, because a position would then not name a single cell.
        const auto isAside = [this](const Range &range) {
            return isUpright ? range.left != values[0].left || range.right != values[0].left : range.top != values[0].top || range.bottom != values[0].top;
        };
        return std::any_of(values.begin(), values.end(), isAside) || values.empty();
    }
    int lengthOf(const Ranges &cells) const
    {
        const auto add = [this](int sum, const Range &range) { return sum + (isUpright ? range.rows() : range.columns()); };
        return std::accumulate(cells.begin(), cells.end(), 0, add);
    }
    Ranges part(const Ranges &cells, int first, int last) const
    {
        Ranges ranges;
        for (Range range : cells) {
            // Positions count on through all ranges. For B2:B5 and B7:B9, part 3 to 4 takes B5
            // from the first range; its four cells are then subtracted, which leaves -1 to 0, and
            // that takes B7 from the second.
            int &begin = isUpright ? range.top : range.left, &end = isUpright ? range.bottom : range.right;
            const int count = end - begin + 1;
            // The end is worked out from the old begin, so it has to come before begin moves.
            end = std::min(end, begin + last), begin += std::max(0, first);
            if (begin <= end)
                ranges.push_back(range);
            first -= count, last -= count;
        }
        return ranges;
    }
    /// Without the hidden ones.
    Ranges shown(const Ranges &cells, const std::set<int> &hidden) const
    {
        Ranges ranges;
        // Goes one step past the last position to write out the final run. With a length of 5 and
        // position 2 hidden, i = 2 yields 0 to 1, and i = 5 yields 3 to 4.
        for (int first = 0, i = 0; i <= length; ++i) {
            if (i < length && !hidden.count(i))
                continue;
            const Ranges some = i > first ? part(cells, first, i - 1) : Ranges();
            ranges.insert(ranges.end(), some.begin(), some.end());
            first = i + 1;
        }
        return ranges;
    }
    /// Of a cell among the values; -1: it is none of them.
    int placeOf(const Range &cell) const
    {
        // Cells of the ranges passed so far. With B2:B5 and B7:B9, the cell B8 is 4 + 1 = 5.
        int before = 0;
        for (const Range &range : values) {
            const int place = isUpright ? cell.top - range.top : cell.left - range.left, count = lengthOf({ range });
            if (!cell.isEmpty() && place >= 0 && place < count)
                return before + place;
            before += count;
        }
        return -1;
    }
    std::set<int> hidden(const Node &series) const
    {
        std::set<int> missing;
        // Without the extension the formula names all cells there are, so nothing is hidden.
        const Node *reference = isEmpty() ? nullptr : referenceIn(series, "c:val");
        if (!reference || !extensionOf(*reference, kDataExtension))
            return missing;
        const Ranges ranges = Range::parseAll(reference->find("c:f")->text());
        for (int i = 0; i < length && !ranges.empty(); ++i) {
            const Range one = part(values, i, i).front();
            // A position is shown when one range of the formula covers its cell completely.
            if (std::none_of(ranges.begin(), ranges.end(), [&](const Range &range) {
                    return range.top <= one.top && range.bottom >= one.bottom && range.left <= one.left && range.right >= one.right;
                }))
                missing.insert(i);
        }
        return missing;
    }

    // The order of these three matters: isUpright is worked out from values, and length calls
    // lengthOf(), which reads both the ranges and isUpright.
    const Ranges values;
    const bool isUpright;
    const int length;
};

}

/// Looks and labels of single points count shown points. Those of hidden ones wait in an extension.
static void movePoints(Node &series, const Line &line, const std::set<int> &before, const std::set<int> &after)
{
    // These parts go by the same names in both places but for the prefix. Other parts of a point's
    // look don't come along when it gets hidden.
    static constexpr const char *kKept[] = { "spPr", "explosion", "invertIfNegative", "bubble3D", "marker" };
    std::map<int, std::unique_ptr<Node>> points, labels;
    const auto takeAll = [&](Node *owner, const char *name, std::map<int, std::unique_ptr<Node>> &into) {
        for (Node *point : owner ? owner->all(name) : std::vector<Node *>()) {
            int place = int(point->number("c:idx"));
            // From a place among shown points to one among all. With 1 and 3 hidden, shown point 1
            // becomes 2, and shown point 2 becomes 3 and then 4. That works only because the set
            // is in ascending order.
            for (const int hidden : before)
                place += hidden <= place;
            into[place] = owner->take(point);
        }
    };
    takeAll(&series, "c:dPt", points);
    takeAll(series.find("c:dLbls"), "c:dLbl", labels);
    Node *extension = extensionOf(series, kDataExtension), *waiting = extension ? extension->find("c15:categoryFilterExceptions") : nullptr;
    // Points hidden until now join those taken above, so that one loop can put all of them where
    // they belong now.
    for (Node *exception : waiting ? waiting->all("c15:categoryFilterException") : std::vector<Node *>()) {
        const Node *cell = exception->find("c15:sqref");
        const int place = line.placeOf(Range::parse(cell ? cell->text() : QString()));
        // An exception whose cell is none of the values has no place any more and goes away with
        // the removal below.
        if (place < 0)
            continue;
        auto point = std::make_unique<Node>("c:dPt");
        for (const char *name : kKept) {
            if (const Node *look = exception->find((QByteArray("c15:") + name).constData())) {
                std::unique_ptr<Node> taken = exception->take(look);
                taken->rename(QByteArray("c:") + name);
                point->put(std::move(taken));
            }
        }
        if (!point->children().empty())
            points[place] = std::move(point);
        if (const Node *label = exception->find("c15:dLbl")) {
            labels[place] = exception->take(label);
            labels[place]->rename("c:dLbl");
        }
    }
    // Only after everything wanted has been taken out; the loop below writes new exceptions for
    // what is hidden from now on.
    removeFromExtension(series, kDataExtension, "c15:categoryFilterExceptions");

    // Also those behind the last category, which wait for the table to grow again.
    std::set<int> places;
    for (const auto *all : { &points, &labels }) {
        for (const auto &each : *all)
            places.insert(each.first);
    }
    int left = 0; // how many are hidden before this one
    auto hidden = after.begin();
    for (const int place : places) {
        // The way back from all points to shown ones: with 1 and 3 hidden, places 0, 2 and 4 get
        // the numbers 0, 1 and 2. Places and hidden ones both ascend, so one walk is enough.
        for (; hidden != after.end() && *hidden < place; ++hidden)
            ++left;
        const auto point = points.find(place), label = labels.find(place);
        if (!after.count(place)) {
            if (point != points.end()) {
                point->second->set("c:idx", place - left);
                series.put(std::move(point->second));
            }
            if (label != labels.end()) {
                label->second->set("c:idx", place - left);
                series.make("c:dLbls")->put(std::move(label->second));
            }
            continue;
        }
        // Look and label of a hidden point share one exception, which names its cell instead of a
        // number.
        Node *exception = extensionOf(series, kDataExtension, true)->make("c15:categoryFilterExceptions")->add("c15:categoryFilterException");
        exception->add("c15:sqref")->setText(Range::toFormula(line.part(line.values, place, place)));
        for (const char *name : kKept) {
            const Node *look = point == points.end() ? nullptr : point->second->find((QByteArray("c:") + name).constData());
            if (!look)
                continue;
            std::unique_ptr<Node> taken = point->second->take(look);
            taken->rename(QByteArray("c15:") + name);
            exception->put(std::move(taken));
        }
        if (label != labels.end()) {
            label->second->rename("c15:dLbl");
            exception->put(std::move(label->second));
        }
    }
}

std::vector<int> linesOfCategories(const Node &root)
{
    std::vector<int> lines;
    for (const Node *series : allSeriesOf(root)) {
        const Line line(*series);
        if (line.isEmpty())
            continue;
        // Rows of an upright series or columns of a lying one, hidden ones included, in the order
        // of the positions. The first usable series speaks for the chart.
        for (const Range &range : line.values) {
            for (int i = line.isUpright ? range.top : range.left; i <= (line.isUpright ? range.bottom : range.right); ++i)
                lines.push_back(i);
        }
        break;
    }
    return lines;
}

std::set<int> hiddenCategories(const Node &root)
{
    for (const Node *series : allSeriesOf(root)) {
        const Line line(*series);
        if (!line.isEmpty())
            return line.hidden(*series);
    }
    return {};
}

QStringList categoryNames(const Node &root, const Workbook *workbook)
{
    QStringList names;
    for (const Node *series : allSeriesOf(root)) {
        const Line line(*series);
        const Ranges cells = cellsIn(*series, "c:cat");
        // Only a series longer than all before it can add names; it keeps those already found and
        // appends the rest.
        if (line.length <= names.size())
            continue;
        QStringList outer; // "2025" stands beside the first quarter alone
        for (int i = 0; i < line.length; ++i) {
            const Ranges own = line.part(cells, i, i);
            const Range levels = own.empty() ? Range() : own.front();
            QStringList words;
            for (int level = 0; workbook && !levels.isEmpty() && level < levels.count(); ++level) {
                const QString word = workbook->shownText(workbook->cell(levels.sheet, levels.top + (line.isUpright ? 0 : level), levels.left + (line.isUpright ? level : 0)));
                // An outer level left empty takes the word of the category before: "2025" beside
                // "Q1" and nothing beside "Q2" give "2025 Q1" and "2025 Q2". The innermost level
                // stays empty when its cell is.
                words.append(word.isEmpty() && level + 1 < levels.count() ? outer.value(level) : word);
            }
            outer = words;
            // Without a workbook or cells for names, a category goes by its number, counted from
            // 1.
            if (i >= names.size())
                names.append(words.isEmpty() ? QString::number(i + 1) : words.join(QLatin1Char(' ')).trimmed());
        }
    }
    if (workbook)
        return names;
    // Their file is lost, but the chart holds what it shows.
    QStringList held;
    for (const Group &group : read(root.toMarkup()).groups) {
        for (const Series &series : group.series)
            held = series.categories.size() > held.size() ? series.categories : held;
    }
    const std::set<int> hidden = hiddenCategories(root);
    for (int i = 0, shown = 0; i < names.size(); ++i) {
        // The chart holds names of shown categories only, so shown advances just for those. With 1
        // hidden and "A" and "C" held, the names become "A", "2" and "C".
        if (const QString name = hidden.count(i) ? QString() : held.value(shown++); !name.isEmpty())
            names[i] = name;
    }
    return names;
}

bool setHiddenCategories(Node &root, const Workbook &workbook, const std::set<int> &hidden)
{
    bool isDone = false;
    for (Node *series : allSeriesOf(root)) {
        const Line line(*series);
        // A series that would lose all its cells is left as it is.
        if (line.isEmpty() || line.shown(line.values, hidden).empty())
            continue;
        // Has to be read before the formulas below are rewritten, because it is worked out from
        // them.
        const std::set<int> before = line.hidden(*series);
        movePoints(*series, line, before, hidden);
        for (Node *formula : formulasBeside(*series)) {
            const Ranges cells = Range::parseAll(formula->text());
            // Rebuilds the full reference of such a formula: its own column or row, with the
            // extent of each range of the values. For values in B2:B5 and a formula on D2:D5 that
            // is D2:D5.
            Ranges all(cells.empty() ? 0 : line.values.size(), cells.empty() ? Range() : cells.front());
            for (size_t i = 0; i < all.size(); ++i) {
                if (line.isUpright)
                    all[i].top = line.values[i].top, all[i].bottom = line.values[i].bottom;
                else
                    all[i].left = line.values[i].left, all[i].right = line.values[i].right;
            }
            // Rewritten only when it named exactly the cells shown so far; one that follows other
            // cells stays. Hiding position 1 turns D2:D5 into D2 and D4:D5.
            if (!cells.empty() && cells == line.shown(all, before))
                formula->setText(Range::toFormula(line.shown(all, hidden)));
        }
        for (const char *data : kData) {
            Node *reference = referenceIn(*series, data);
            const QString cells = reference ? allCellsOf(*reference) : QString();
            const Ranges all = Range::parseAll(cells);
            // Positions fit only references as long as the values.
            if (all.empty() || line.lengthOf(all) != line.length)
                continue;
            const Ranges shown = line.shown(all, hidden);
            const bool isAll = shown == all;
            // The full reference lives in the formula when nothing is hidden, and in the extension
            // otherwise. Its text is kept as it was, so that hiding and showing again gives back
            // the same formula.
            reference->find("c:f")->setText(isAll ? cells : Range::toFormula(shown));
            if (isAll)
                removeFromExtension(*reference, kDataExtension, "c15:fullRef");
            else
                extensionOf(*reference, kDataExtension, true)->make("c15:fullRef/c15:sqref")->setText(cells);
        }
        isDone = true;
    }
    if (isDone)
        refreshValues(root, workbook);
    return isDone;
}

}
