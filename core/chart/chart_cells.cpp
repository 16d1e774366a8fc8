/*
 * Fills the number and text caches of a chart's XML from the cells of a workbook, and writes
 * edited values back into the cells. takeOver is the hub: refreshBelow calls it for data that has
 * a formula, and writeCells after it has changed the sheet. shownCells decides beforehand whether
 * hidden lines count, so books pass through it first. followFormats reads the format codes that
 * these caches hold, so it gives current ones once the values are refreshed. The other parts thin
 * out long charts, fit labels and axes to other programs, and redirect formulas to a renamed
 * sheet.
 */
#include "core/chart/chart_cells.h"

#include "core/base/budget.h"
#include "core/chart/cell_formula.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_layout.h"
#include "core/chart/chart_scene.h"
#include "core/chart/chart_source.h"
#include "core/chart/extensions.h"
#include "core/drawing/fetcher.h"

#include <QRegularExpression>
#include <QUuid>

#include <algorithm>
#include <map>

namespace chart {

/// Any number of series may share the same long names, and each gets its own.
static void addPoint(Node &cache, int index, const QString &text)
{
    // A text of 40 letters costs 1 + 40 / 16 = 3. When the budget refuses, the point is left out
    // silently, while the count that the caller writes still includes it, so it reads as a gap.
    constexpr int LettersOfStep = 16;
    if (!Budget::take(1 + text.size() / LettersOfStep))
        return;
    Node *point = cache.add("c:pt");
    point->setAttribute("idx", QString::number(index));
    point->make("c:v")->setText(text);
}

// Replaces count and points together. A null text leaves a gap, an empty one becomes a point with
// no letters: "4", null, "7" gives a count of 3 and points 0 and 2.
static void setPoints(Node &cache, const QStringList &texts)
{
    cache.remove("c:ptCount");
    cache.remove("c:pt");
    cache.set("c:ptCount", texts.size());
    for (int i = 0; i < texts.size(); ++i) {
        if (!texts[i].isNull())
            addPoint(cache, i, texts[i]);
    }
}

/// Files may claim any number.
static int countOf(const Node &node)
{
    // The clamp works on the double, as converting one beyond the range of int is undefined. For
    // the callers, 0 means that the node has no list of its own.
    constexpr double Most = 1 << 20;
    return int(std::clamp(node.number("c:ptCount"), 0.0, Most));
}

// A node with a count answers for all below it; the children are asked just where it has none.
static int largestCount(const Node &node)
{
    int count = countOf(node);
    if (!count) {
        for (const auto &child : node.children())
            count = std::max(count, largestCount(*child));
    }
    return count;
}

// Keeps the points 0, step, 2 * step and so on, and numbers them anew without gaps. Of 10 points
// with a step of 3, the points 0, 3, 6 and 9 become 0 to 3. A node with a count is rebuilt as a
// whole; others are searched further down.
static void keepEach(Node &node, int step)
{
    if (const int count = countOf(node)) {
        std::vector<Node *> lists = node.all("c:lvl");
        // With several levels, the points lie in the levels, but the count on the node around
        // them. Without levels, the node itself is the one list.
        const bool hasLevels = !lists.empty();
        if (!hasLevels)
            lists.push_back(&node);
        // Null texts stand for points that the list doesn't have, so gaps stay gaps in the shorter
        // list.
        QStringList none;
        for (int i = 0; i < count; i += step)
            none.append(QString());
        for (Node *list : lists) {
            QStringList texts = none;
            for (const Node *point : list->all("c:pt")) {
                const int index = point->attribute("idx").toInt();
                if (index >= 0 && index < count && index % step == 0 && point->find("c:v"))
                    texts[index / step] = point->find("c:v")->text();
            }
            setPoints(*list, texts);
            // setPoints has just given this level a count; the shared one is written on the node
            // after the loop.
            if (hasLevels)
                list->remove("c:ptCount");
        }
        node.set("c:ptCount", none.size());
        return;
    }
    // Looks and labels of single points name them by number and have to move along: with a step of
    // 3, a label of point 6 goes to 2, and one of point 7 is removed with its point.
    for (const char *name : { "c:dPt", "c:dLbl" }) {
        for (Node *each : node.all(name)) {
            const int index = int(each->number("c:idx"));
            if (index % step)
                node.remove(each);
            else
                each->set("c:idx", index / step);
        }
    }
    for (const auto &child : node.children())
        keepEach(*child, step);
}

/// left: how many letters and elements there is room for.
static void shorten(Node &node, int *left)
{
    // Each node costs 1 and its remaining letters, so the room may end at -1. The loop below stops
    // there, so no nested call starts without room.
    if (node.text().size() > *left)
        node.setText(node.text().left(*left));
    *left -= 1 + node.text().size();
    int kept = 0;
    for (auto child = node.children().begin(); child != node.children().end() && *left > 0; ++child, ++kept)
        shorten(**child, left);
    // Drops the children that the loop didn't reach. If it got through 3 of 5, the counter gives
    // 2, 1, 0 for those that stay and falls below 0 for the other two, which relies on removeIf
    // asking in order.
    node.removeIf([&kept](const Node &) { return --kept < 0; });
}

// Shortens single texts first, then takes one step for the whole chart from its longest list, so
// that values keep standing at their categories. The step is rounded up: 1000 points with room for
// 300 give (1000 + 299) / 300 = 4, which leaves 250; a step of 3 would leave 334.
void thinOut(Node &root, int most)
{
    eachNode(root, [](Node &node) {
        int letters = 2000; // nobody reads on
        if (node.is("c:rich") || node.is("c:v"))
            shorten(node, &letters);
    });
    if (const int count = largestCount(root); count > most && most > 0)
        keepEach(root, (count + most - 1) / most);
}

// Without a formula the points become literal numbers, else a formula and a cache beside it. Takes
// texts rather than doubles, so a null one can say that there is a gap.
static void setNumberTexts(Node &data, const QStringList &texts, const QString &formula, const QString &format)
{
    // The former format code goes here too, so callers have to read what they want to keep
    // beforehand.
    data.clear();
    Node *way = data.make(formula.isEmpty() ? "c:numLit" : "c:numRef");
    if (!formula.isEmpty()) {
        way->make("c:f")->setText(formula);
        way = way->make("c:numCache");
    }
    way->make("c:formatCode")->setText(format.isEmpty() ? QStringLiteral("General") : format);
    setPoints(*way, texts);
}

void setNumbers(Node &data, const std::vector<double> &values, const QString &formula, const QString &format)
{
    QStringList texts;
    // Infinite and undefined numbers become gaps. With 15 digits, 0.1 + 0.2 is written as 0.3 and
    // not as 0.30000000000000004.
    for (const double value : values)
        texts.append(std::isfinite(value) ? QString::number(value, 'g', 15) : QString());
    // An empty format means the one that the data had so far. It has to be looked up now, as
    // setNumberTexts clears the element.
    QString known = format;
    for (const char *path : { "c:numRef/c:numCache/c:formatCode", "c:numLit/c:formatCode" }) {
        if (const Node *old = known.isEmpty() ? data.find(path) : nullptr)
            known = old->text();
    }
    setNumberTexts(data, texts, formula, known);
}

void setTexts(Node &data, const QStringList &texts, const QString &formula)
{
    data.clear();
    // A series name without cells is one text and no list, so several words are joined with
    // spaces.
    if (formula.isEmpty() && data.is("c:tx")) {
        data.make("c:v")->setText(texts.join(QLatin1Char(' ')));
        return;
    }
    Node *way = data.make(formula.isEmpty() ? "c:strLit" : "c:strRef");
    if (!formula.isEmpty()) {
        way->make("c:f")->setText(formula);
        way = way->make("c:strCache");
    }
    setPoints(*way, texts);
}

enum Hidden { WithoutHidden, WithHidden };

// The cells in the order of the ranges, row by row within each. Their positions become the numbers
// of points, and a hidden cell takes none, so the next shown one moves up. The pointers may lead
// into the book, which has to outlive them and stay unchanged meanwhile.
static std::vector<const Cell *> cellsIn(const Workbook &book, const std::vector<Range> &ranges, Hidden hidden = WithoutHidden)
{
    // Two limits, as hidden cells cost time without adding to the result: the first counts the
    // cells found, the second those looked at.
    constexpr int Most = 100000, MostHidden = 1000000; // whole sheets may be
    int looked = 0;
    std::vector<const Cell *> cells;
    for (const Range &range : ranges) {
        for (int row = range.top; row <= range.bottom && int(cells.size()) < Most && looked < MostHidden; ++row) {
            for (int column = range.left; column <= range.right && int(cells.size()) < Most && ++looked < MostHidden; ++column) {
                if (hidden == WithHidden || !book.isHidden(range.sheet, row, column))
                    cells.push_back(&book.cell(range.sheet, row, column));
            }
        }
    }
    return cells;
}

/// Whether they lie one below the other.
static bool areStacked(const std::vector<Range> &ranges) { return ranges.size() > 1 && ranges[0].left == ranges[1].left; }

/// Whether names stand beside those of their groups: "2025 | Q1".
static bool haveLevels(const std::vector<Range> &ranges)
{
    // A block such as A2:B5 has levels by its shape. Single rows that stand below each other, as
    // A2:B2 and A5:B5, have them too, though neither is wide by itself.
    const auto isWide = [](const Range &range) { return range.rows() > 1 && range.columns() > 1; };
    return std::any_of(ranges.begin(), ranges.end(), isWide) || (areStacked(ranges) && ranges[0].columns() > 1);
}

// Writes the innermost level first: for A2:B5 that is column B, then the groups in column A.
// `ranges` must not be empty, which both callers make sure of.
static void refreshLevels(Node &way, const Workbook &book, const std::vector<Range> &ranges)
{
    // Direction and number of levels come from the ranges of allCellsOf where these can be parsed,
    // but the names are read from the given ones.
    const std::vector<Range> known = Range::parseAll(allCellsOf(way)), &all = known.empty() ? ranges : known;
    const Range &first = all.front();
    const bool upright = all.size() > 1 ? areStacked(all) : first.rows() >= first.columns();
    Node *cache = way.make("c:multiLvlStrCache");
    cache->clear();
    // The number follows at the end, since it isn't known before hidden lines have been left out.
    cache->make("c:ptCount");
    int index = 0;
    // Formulas may name whole sheets.
    constexpr int MostLevels = 100, Most = 100000;
    const int levels = upright ? first.columns() : first.rows();
    // With more than 100 levels, the outermost are dropped.
    for (int level = levels - 1; level >= qMax(0, levels - MostLevels); --level) {
        Node *names = cache->add("c:lvl");
        index = 0;
        for (const Range &range : ranges) {
            QString name; // a group's name may stand in a hidden line
            for (int i = 0; i < (upright ? range.rows() : range.columns()) && index < Most; ++i) {
                const int row = range.top + (upright ? i : level), column = range.left + (upright ? level : i);
                const Cell &cell = book.cell(range.sheet, row, column);
                // An empty cell keeps the name from before. If "2025" stands in a hidden row and
                // the next row is shown with an empty cell, the group gets its name there. A cell
                // with its own text replaces it.
                name = cell.kind == Cell::Empty ? name : book.shownText(cell);
                if (upright ? book.isHidden(range.sheet, row, -1) : book.isHidden(range.sheet, -1, column))
                    continue;
                // The exchange empties the name, so a group is named at its first shown line and
                // not again at the lines after it.
                if (!name.isEmpty())
                    addPoint(*names, index, std::exchange(name, {}));
                // Counts each shown line, with or without a name. Hiding doesn't depend on the
                // level, so every level ends with the same number, and the last one can serve as
                // the count.
                ++index;
            }
        }
    }
    cache->set("c:ptCount", index);
}

// Replaces all that stands below `data` with what the ranges hold now, as levels, texts or
// numbers. Anything else kept there, such as extensions, has to be taken out by the caller before.
void takeOver(Node &data, const Workbook &book, const std::vector<Range> &ranges, bool wantsNumbers)
{
    if (!wantsNumbers && haveLevels(ranges)) {
        data.clear();
        Node *levels = data.make("c:multiLvlStrRef");
        levels->make("c:f")->setText(Range::toFormula(ranges));
        return refreshLevels(*levels, book, ranges);
    }
    // The name of a series is read even if its heading is hidden; other data skips hidden cells.
    const std::vector<const Cell *> cells = cellsIn(book, ranges, data.is("c:tx") ? WithHidden : WithoutHidden);
    const bool hasText = std::any_of(cells.begin(), cells.end(), [](const Cell *cell) { return cell->kind == Cell::Text; });
    const bool hasNumber = std::any_of(cells.begin(), cells.end(), [](const Cell *cell) { return cell->kind == Cell::Number; });
    // Names stay numbers if the cells hold numbers and no text: the years 2024 and 2025 go on as
    // numbers, while a single "n/a" among them turns all into texts. Without any number there are
    // texts as well.
    if (!wantsNumbers && (hasText || !hasNumber || data.is("c:tx"))) {
        QStringList texts;
        for (const Cell *cell : cells)
            texts.append(cell->kind == Cell::Empty ? QString() : book.shownText(*cell));
        setTexts(data, texts, Range::toFormula(ranges));
        return;
    }
    // No file tells how the system writes dates, but the chart knows how its dates were written.
    const Node *old = data.find("c:numRef/c:numCache/c:formatCode");
    // A copy, since `old` points into the element that setNumberTexts clears further down.
    const QString oldFormat = old ? old->text() : QString();
    const auto formatOf = [&](const Cell &cell) { return book.mayLookLike(cell, oldFormat) ? oldFormat : book.formatOf(cell); };
    QStringList values;
    QStringList formats;
    for (const Cell *cell : cells) {
        // Words among numbers leave a gap: "n/a" is no reading of 0.
        const bool isAmount = cell->kind == Cell::Number || cell->isError();
        values.append(isAmount ? cell->value() : QString());
        if (cell->kind == Cell::Number && !formats.contains(formatOf(*cell)))
            formats.append(formatOf(*cell));
    }
    // Axes and other programs know one for all: that in which most look as they do. A small number above thousands has no say, and
    // 86.0 among 83.5 and 84 doesn't give decimals to all.
    const auto suits = [&](const QString &format) {
        // The whole part is compared as well, because 83.5 reads alike in "General" and "0.0", but
        // 83 and 83.0 don't. So of 86.0, 83.5 and 84, "General" suits the last two and "0.0" only
        // the first.
        const NumberFormat shown(format);
        return std::count_if(cells.begin(), cells.end(), [&](const Cell *cell) {
            const auto looksAlike = [&](double number) { return shown.format(number, currentLocale()) == NumberFormat(formatOf(*cell)).format(number, currentLocale()); };
            return cell->kind == Cell::Number && looksAlike(cell->number) && looksAlike(std::trunc(cell->number));
        });
    };
    // max_element gives the first of equals, so in a tie the format that occurs earlier in the
    // cells wins. With a single format nothing is compared.
    const auto best = formats.size() > 1 ? std::max_element(formats.begin(), formats.end(), [&](const QString &a, const QString &b) { return suits(a) < suits(b); }) : formats.begin();
    const QString format = formats.isEmpty() ? QString() : *best;
    setNumberTexts(data, values, Range::toFormula(ranges), format);
    for (Node *point : data.make("c:numRef/c:numCache")->all("c:pt")) {
        // setPoints numbered one text per cell, gaps included, so each idx is a valid position in
        // `cells`.
        const Cell &cell = *cells[size_t(point->attribute("idx").toInt())];
        // Points whose cells look different keep their own format beside the shared one.
        if (const QString own = formatOf(cell); cell.kind == Cell::Number && own != format)
            point->setAttribute("formatCode", own);
    }
}

/// On the element that names the cells.
static void fillLabelCells(Node &labels, const Workbook &book)
{
    // The formula may be a name of the workbook, so it goes through cellsBehind. Hidden cells are
    // skipped as they are for values, which keeps label and point at the same number.
    const std::vector<const Cell *> cells = cellsIn(book, cellsBehind(labels.make("c15:f")->text(), book));
    Node *cache = labels.make("c15:dlblRangeCache");
    cache->clear();
    cache->set("c:ptCount", int(cells.size()));
    // Empty cells get no point but still count, so the labels after them don't move up.
    for (size_t i = 0; i < cells.size(); ++i) {
        if (cells[i]->kind != Cell::Empty)
            addPoint(*cache, int(i), book.shownText(*cells[i]));
    }
}

void setLabelCells(Node &series, const Workbook &book, const Range &cells)
{
    // The former range goes in any case; empty `cells` therefore just end the labelling.
    removeFromExtension(series, kDataExtension, "c15:datalabelsRange");
    if (cells.isEmpty())
        return;
    Node *labels = extensionOf(series, kDataExtension, true)->make("c15:datalabelsRange");
    labels->make("c15:f")->setText(cells.toFormula());
    fillLabelCells(*labels, book);
}

// Works on three levels: the series gets the range, its labels are told to show it, and each point
// with a filled cell gets a label of its own. At the end, a series that plots the label cells
// themselves is removed.
void labelWithCells(Node &root, int index, const Workbook &book, const Range &cells)
{
    Node *labels = elementOf(root, { Part::Labels, index }, true);
    if (!labels || cells.isEmpty())
        return;
    setLabelCells(*findSeries(root, index), book, cells);
    // Switches off all other content, so the words from the cells stand alone in the label.
    const auto showCells = [](Node &element) {
        for (const char *what : { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" })
            element.set(what, false);
        extensionOf(element, kLabelExtension, true)->set("c15:showDataLabelsRange", true);
    };
    showCells(*labels);
    // Other programs show them only where each label asks for its own.
    const std::vector<const Cell *> names = cellsIn(book, { cells });
    for (size_t i = 0; i < names.size(); ++i) {
        const PartRef one { Part::Labels, index, int(i) };
        const Node *old = elementOf(root, one);
        // Looked up without making it: a label that was deleted stays deleted, and an empty cell
        // adds none.
        if (names[i]->kind == Cell::Empty || (old && old->flag("c:delete")))
            continue;
        Node *label = elementOf(root, one, true);
        // Line breaks in a cell become spaces, as one run alone is turned into a field below.
        setWords(*label, book.shownText(*names[i]).simplified());
        // As a field of this type, the words can be renewed from the range by programs that know
        // it; others show the text stored in it.
        if (Node *run = label->find("c:tx/c:rich/a:p/a:r")) {
            run->rename("a:fld");
            run->setAttribute("id", QUuid::createUuid().toString().toUpper());
            run->setAttribute("type", "CELLRANGE");
        }
        showCells(*label);
    }
    // A chart made from a whole table may also draw the column that now serves for labels. Labels
    // in C2:C5 remove a series with values in C2:C9: the columns must be the same, the rows need
    // only overlap. It ends after the first one, as the list of series doesn't fit the chart any
    // more.
    for (const Node *series : seriesOf(root)) {
        const int other = int(series->number("c:idx"));
        const Range values = cellsOf(*series, series->find("c:val") ? "c:val" : "c:yVal");
        if (other != index && values.sheet == cells.sheet && values.left == cells.left && values.right == cells.right && values.top <= cells.bottom && values.bottom >= cells.top)
            return removeSeries(root, other);
    }
}

// Formulas of error bars and label cells, apart from names, categories and values. The pointers
// lead into the series, so callers can change the text in place, as long as these nodes exist.
std::vector<Node *> formulasBeside(const Node &series)
{
    std::vector<Node *> formulas;
    const auto add = [&formulas](const Node *owner, const char *path) {
        if (Node *formula = owner ? owner->find(path) : nullptr)
            formulas.push_back(formula);
    };
    for (const Node *bars : series.all("c:errBars")) {
        for (const char *path : { "c:plus/c:numRef/c:f", "c:minus/c:numRef/c:f" })
            add(bars, path);
    }
    add(extensionOf(series, kDataExtension), "c15:datalabelsRange/c15:f");
    return formulas;
}

// Looks at children from their parent, because takeOver rebuilds the parent's content and so needs
// it at hand. Children without a formula, or with one that leads to no cells, are searched further
// down.
static void refreshBelow(Node &node, const Workbook &book)
{
    for (const auto &child : node.children()) {
        const bool areLabels = child->is("c15:datalabelsRange");
        const Node *formula = child->find(areLabels ? "c15:f" : "c:f");
        const QString text = formula ? formula->text() : QString();
        const std::vector<Range> ranges = cellsBehind(text, book);
        const QStringList sheets = book.sheetNames();
        // Data from a sheet that the workbook doesn't have keeps its last known values instead of
        // being emptied.
        const auto isElsewhere = [&sheets](const Range &range) { return !range.sheet.isEmpty() && !sheets.contains(range.sheet, Qt::CaseInsensitive); };
        if (std::any_of(ranges.begin(), ranges.end(), isElsewhere))
            continue;
        if (areLabels) {
            fillLabelCells(*child, book);
        } else if (ranges.empty()) {
            refreshBelow(*child, book);
        } else if (child->is("c:multiLvlStrRef")) {
            refreshLevels(*child, book, ranges);
        } else if (child->is("c:numRef") || child->is("c:strRef")) {
            // The parent's name without its prefix tells what the data is for: "c:cat" gives
            // "cat", whose numbers may turn into texts, while "c:val" takes numbers in any case.
            static const QByteArrayList names { "tx", "cat", "xVal" }, amounts { "val", "yVal", "bubbleSize", "plus", "minus" };
            const QByteArray data = node.name().mid(node.name().indexOf(':') + 1);
            const bool isName = names.contains(data);
            if (!isName && !amounts.contains(data)) // all that stands beside it would go
                continue;
            const Node *extensions = child->find("c:extLst"); // they know the cells of hidden categories
            // Taken out now, as takeOver clears the node, and put into the new reference
            // afterwards.
            std::unique_ptr<Node> kept = extensions ? child->take(extensions) : nullptr;
            takeOver(node, book, ranges, !isName);
            // takeOver writes plain ranges as the formula. If the text was a name of the workbook,
            // it is set again, or the chart would stay with today's cells when the name comes to
            // cover more.
            if (Range::parseAll(text).empty()) // the workbook says where they lie
                node.children().front()->find("c:f")->setText(text);
            if (kept)
                node.children().front()->put(std::move(kept));
            return; // the node holds other children now
        }
    }
}

static QString formatOf(const Node &series, const char *data)
{
    const Node *values = series.find(data);
    for (const char *path : { "c:numRef/c:numCache/c:formatCode", "c:numLit/c:formatCode" }) {
        if (const Node *format = values ? values->find(path) : nullptr)
            return format->text();
    }
    return {};
}

// Gaps are left out, so positions here aren't the numbers of points. That is enough for finding a
// shared format.
static std::vector<double> numbersOf(const Node &series, const char *data)
{
    std::vector<double> numbers;
    for (const char *path : { "c:numRef/c:numCache", "c:numLit" }) {
        const Node *values = series.find(data) ? series.find(data)->find(path) : nullptr;
        for (const Node *point : values ? values->all("c:pt") : std::vector<Node *>())
            numbers.push_back(point->find("c:v") ? point->find("c:v")->text().toDouble() : 0);
    }
    return numbers;
}

// Goes through the groups that name this axis by its id and merges the formats of their series.
// Empty if no group uses it.
static QString formatAt(const Node &root, const Node &axis)
{
    QString shared;
    for (const Node *group : groupsOf(root)) {
        const std::vector<Node *> ids = group->all("c:axId"), all = group->all("c:ser");
        const QString id = axis.value("c:axId"), side = axis.value("c:axPos");
        if (std::none_of(ids.begin(), ids.end(), [&id](const Node *each) { return each->attribute("val") == id; }))
            continue;
        const bool isScattered = group->is("c:scatterChart") || group->is("c:bubbleChart");
        // Scattered points and bubbles have two value axes, so the side decides: bottom or top
        // carries x. Elsewhere the type decides, which holds for lying bars too, where the value
        // axis is at the bottom.
        const bool isAlong = isScattered ? side == QLatin1String("b") || side == QLatin1String("t") : !axis.is("c:valAx");
        // Shares of a whole are shown there, whatever format the amounts have.
        if (!isAlong && group->value("c:grouping") == QLatin1String("percentStacked"))
            return QStringLiteral("0%");
        for (const Node *series : all) {
            const char *data = isScattered ? isAlong ? "c:xVal" : "c:yVal" : isAlong ? "c:cat" : "c:val";
            shared = sharedFormat(shared, formatOf(*series, data), numbersOf(*series, data));
        }
    }
    return shared;
}

/// The format that an element repeats from its cells; null when it has its own.
static Node *linkedFormat(const Node &element)
{
    Node *shown = element.find("c:numFmt");
    const QString isLinked = shown ? shown->attribute("sourceLinked") : QString();
    return isLinked == QLatin1String("1") || isLinked == QLatin1String("true") ? shown : nullptr;
}

/// Below a group or series.
static void followInLabels(Node &element, const QString &format)
{
    for (const auto &child : element.children()) {
        const bool isLabel = child->is("c:dLbls") || child->is("c:dLbl") || child->is("c:trendlineLbl");
        // A label with a percentage and no value is read as a share, so the format of the amounts
        // would be wrong for it.
        const bool isShare = child->flag("c:showPercent") && !child->flag("c:showVal");
        if (Node *shown = isLabel ? linkedFormat(*child) : nullptr)
            shown->setAttribute("formatCode", isShare ? QStringLiteral("0%") : format.isEmpty() || child->is("c:trendlineLbl") ? QStringLiteral("General") : format);
        // Series aren't entered, so a call for a group changes the group's own labels and leaves
        // those of the series to their own values.
        if (isLabel || child->is("c:trendline"))
            followInLabels(*child, format);
    }
}

/// Those of single points that aren't shown here say something to others: below a whole group, told again or with an odd number, or deleted with
/// their words.
static void dropUnseenLabels(Node &root)
{
    for (Node *group : groupsOf(root)) {
        if (Node *labels = group->find("c:dLbls"))
            labels->remove("c:dLbl");
        for (const Node *series : group->all("c:ser")) {
            Node *labels = series->find("c:dLbls");
            // The last label of each number. A first pass finds it, a second one removes the rest:
            // of two labels for point 3, the later stays.
            std::map<int, const Node *> last;
            for (Node *label : labels ? labels->all("c:dLbl") : std::vector<Node *>()) {
                const QString number = label->value("c:idx");
                // Numbers written in another way, such as "03" or an empty text, don't come back
                // the same. Such labels aren't noted and so get removed below.
                if (number == QString::number(number.toInt()))
                    last[number.toInt()] = label;
                // A deleted label keeps its number, the mark and extensions; words left in it
                // might be shown elsewhere.
                if (label->flag("c:delete"))
                    label->removeIf([](const Node &child) { return !child.is("c:idx") && !child.is("c:delete") && !child.is("c:extLst"); });
            }
            if (labels)
                labels->removeIf([&last](const Node &child) { return child.is("c:dLbl") && last[child.value("c:idx").toInt()] != &child; });
        }
    }
}

namespace {

/// What tells whether letters are seen; each part may come from another element.
class Ink {
public:
    // Gives a copy in which the format replaces what it mentions: fill, outline and size each on
    // their own. Null or an empty format hands on what was there, so calls can be chained from the
    // outside in.
    Ink with(const Node *format) const
    {
        static const Node nothing("a:rPr");
        Ink ink = *this;
        for (const auto &part : (format ? format : &nothing)->children()) {
            // This includes a:noFill, which counts as clear because it has no ink.
            if (part->name().endsWith("Fill"))
                ink.m_isClear = isClear(*part);
            else if (part->is("a:ln"))
                ink.m_isOutlined = std::any_of(part->children().begin(), part->children().end(), [](const auto &fill) { return fill->name().endsWith("Fill") && !isClear(*fill); });
        }
        const int size = format ? format->attribute("sz").toInt() : 0;
        // A missing size or 0 keeps that of the element around it.
        ink.m_size = size ? size : m_size;
        return ink;
    }
    bool isSeen() const
    {
        constexpr int Tiny = 300; // hundredths of a point
        // Letters without a fill are still seen by their outline, but below 3 points neither
        // helps.
        return m_size >= Tiny && (!m_isClear || m_isOutlined);
    }

private:
    static bool isClear(const Node &fill)
    {
        const Node *picture = fill.find("a:blip");
        const bool hasInk = fill.is("a:solidFill") || fill.is("a:pattFill") || fill.find("a:gsLst/a:gs") || (picture && !picture->attribute("r:embed").isEmpty());
        // Without "alpha" in it, a fill with ink is opaque, and the costlier question below isn't
        // needed. Pictures count as seen without a look at how transparent they are.
        if (!hasInk || fill.is("a:blipFill") || !fill.toFragment().contains("alpha"))
            return !hasInk;
        // A clone, since its theme colours are overwritten just for this question.
        const std::unique_ptr<Node> plain = fill.clone();
        eachNode(*plain, [](Node &color) {
            if (color.is("a:schemeClr")) { // no theme makes it seen
                color.rename("a:srgbClr");
                color.setAttribute("val", "000000");
            }
        });
        return !drawing::FillFetcher(drawing::SchemeColorInterpreter(), readLook(plain->toFragment()).fill).isVisible();
    }

    bool m_isClear = false, m_isOutlined = false;
    int m_size = 1000;
};

}

/// Others show letters that nobody sees here, beside the words and numbers that people write. Where a text has no others, it is hidden as a whole.
static void blankUnseenLetters(Node &node, const Ink &outer = {})
{
    const Node *format = node.find("c:txPr/a:p/a:pPr/a:defRPr");
    if (const Node *rich = node.find("c:tx/c:rich")) {
        // The later format wins: first that of the elements around, then that of the first
        // paragraph, then the element's own. Paragraph and run add theirs below.
        const Ink whole = outer.with(rich->find("a:p/a:pPr/a:defRPr")).with(format);
        std::vector<Node *> unseen;
        bool isAnySeen = false;
        for (const Node *paragraph : rich->all("a:p")) {
            const Ink own = whole.with(paragraph->find("a:pPr/a:defRPr"));
            for (const auto &run : paragraph->children()) {
                Node *words = run->find("a:t");
                const bool isSeen = words && own.with(run->find("a:rPr")).isSeen();
                // A run of mere spaces doesn't count as seen, or a text that is otherwise
                // invisible would be taken for partly shown.
                isAnySeen |= isSeen && !words->text().trimmed().isEmpty();
                if (words && !isSeen)
                    unseen.push_back(run.get());
            }
        }
        for (Node *run : isAnySeen ? unseen : std::vector<Node *>()) {
            QString words = run->find("a:t")->text();
            // One for one, with spaces kept, so the text keeps its length in letters and its
            // places for line breaks: "Total 12" becomes five blanks, the space and two blanks.
            std::replace_if(words.begin(), words.end(), [](QChar c) { return !c.isSpace(); }, QChar(QChar::Nbsp));
            run->find("a:t")->setText(words);
            run->rename("a:r"); // fields would say it again
            for (const char *ofField : { "id", "type" })
                run->removeAttribute(ofField);
            run->remove("a:pPr");
        }
    }
    // Just the whole chart and a set of labels hand their text format down. That of an axis or
    // title is used for its own words alone.
    const Ink inner = node.is("c:chartSpace") || node.is("c:dLbls") ? outer.with(format) : outer;
    for (const auto &child : node.children()) {
        // Points of caches hold no formatted text, and there may be very many.
        if (!child->children().empty() && !child->is("c:pt"))
            blankUnseenLetters(*child, inner);
    }
}

/// Others take the names of the group whose axes come first.
static void sortAxes(Node &root)
{
    Node *plot = root.make("c:chart/c:plotArea");
    std::vector<const Node *> all;
    for (const auto &child : plot->children()) {
        if (child->name().endsWith("Ax"))
            all.push_back(child.get());
    }
    const std::vector<Node *> groups = groupsOf(root);
    // The place of the first group that uses the axis. One that no group uses gets the end and is
    // sorted last.
    const auto placeOf = [&groups](const Node *axis) {
        return std::find_if(groups.begin(), groups.end(), [axis](const Node *group) {
            const std::vector<Node *> ids = group->all("c:axId");
            return std::any_of(ids.begin(), ids.end(), [axis](const Node *id) { return id->attribute("val") == axis->value("c:axId"); });
        });
    };
    const auto isBefore = [&placeOf](const Node *a, const Node *b) { return placeOf(a) < placeOf(b); };
    constexpr size_t MostAxes = 8; // each is looked for among all groups
    if (all.size() > MostAxes || std::is_sorted(all.begin(), all.end(), isBefore))
        return;
    // Stable, so the two axes of one group keep their order. With groups on axes 1, 2 and 3, 4 and
    // the axes given as 3, 4, 1, 2, the result is 1, 2, 3, 4.
    std::stable_sort(all.begin(), all.end(), isBefore);
    for (const Node *axis : all)
        plot->put(plot->take(axis));
}

// Unseen labels go first, so their words are neither blanked nor filled in afterwards. Then field
// types are renamed, and last the words of fields are written from the values, which needs the new
// types.
void sayPlainly(Node &root)
{
    dropUnseenLabels(root);
    blankUnseenLetters(root);
    sortAxes(root);
    constexpr std::pair<const char *, const char *> names[] = { { "VALUE", "YVALUE" }, { "CATEGORYNAME", "XVALUE" } };
    bool hasPoints = false;
    for (Node *group : groupsOf(root)) {
        // Others know no names of points that lie by two numbers, and take the size of a bubble for its value. What they don't know keeps its words.
        const bool arePoints = group->is("c:bubbleChart") || group->is("c:scatterChart");
        // Works in both directions: among scattered points and bubbles "VALUE" becomes "YVALUE",
        // elsewhere "YVALUE" becomes "VALUE". The type is read once before the loop, so a renamed
        // field isn't compared again.
        eachNode(*group, [&](Node &node) {
            const QString type = node.is("a:fld") ? node.attribute("type") : QString();
            hasPoints = hasPoints || (arePoints && !type.isEmpty());
            for (const auto &[plain, ofPoint] : names) {
                if (type == QLatin1String(arePoints ? plain : ofPoint))
                    node.setAttribute("type", arePoints ? ofPoint : plain);
            }
        });
    }
    // Reading the whole chart is costly and happens only if a group of points has fields.
    const Source source = hasPoints ? read(root.toMarkup()) : Source();
    for (const Group &group : source.groups) {
        for (const Series &series : group.kind == Group::Bubbles || group.kind == Group::Scatter ? group.series : std::vector<Series>()) {
            const Node *own = findSeries(root, series.index), *labels = own ? own->find("c:dLbls") : nullptr;
            for (Node *label : labels ? labels->all("c:dLbl") : std::vector<Node *>()) {
                const size_t point = size_t(label->number("c:idx"));
                // A format chosen for the label comes before that of the point.
                const QString chosen = series.labelAt(int(point)).format, format = chosen.isEmpty() ? series.formatAt(int(point)) : chosen;
                const std::tuple<const char *, const std::vector<double> &, QString> fields[]
                    = { { "BUBBLESIZE", series.sizes, format }, { "YVALUE", series.values, format }, { "XVALUE", series.x, series.categoryFormat } };
                eachNode(*label, [&](Node &node) {
                    for (const auto &[type, values, pattern] : fields) {
                        // A point beyond the list or without a number keeps the words that stand
                        // in its field.
                        if (node.is("a:fld") && node.attribute("type") == QLatin1String(type) && point < values.size() && !std::isnan(values[point]))
                            node.make("a:t")->setText(NumberFormat(pattern.isEmpty() ? QStringLiteral("General") : pattern).format(values[point], currentLocale()));
                    }
                });
            }
        }
    }
}

void followFormats(Node &root)
{
    for (const auto &axis : root.make("c:chart/c:plotArea")->children()) {
        Node *shown = axis->name().endsWith("Ax") ? linkedFormat(*axis) : nullptr;
        const QString format = shown ? formatAt(root, *axis) : QString();
        // Without a format from the data, the axis keeps the code it has.
        if (!format.isEmpty())
            shown->setAttribute("formatCode", format);
    }
    for (Node *group : groupsOf(root)) {
        const std::vector<Node *> all = group->all("c:ser");
        const auto valuesOf = [](const Node &series) { return formatOf(series, series.find("c:yVal") ? "c:yVal" : "c:val"); };
        for (Node *series : all)
            followInLabels(*series, valuesOf(*series));
        // Labels of the group belong to no single series, so they take the format of the first
        // one.
        followInLabels(*group, all.empty() ? QString() : valuesOf(*all.front()));
    }
}

/// The first one that isn't smaller, in days.
static double roundTimeStep(double days)
{
    // An axis over 9 hours in 6 parts needs 1.5 hours or 5400 seconds, and gets 7200. Above half a
    // day, whole days are used: 0.6 becomes 1.
    constexpr double SecondsPerDay = 86400;
    for (const double seconds : { 0.01, 0.02, 0.05, 0.1, 0.2, 0.5, 1.0, 2.0, 5.0, 10.0, 15.0, 30.0, 60.0, 120.0, 300.0, 600.0, 900.0, 1800.0, 3600.0, 7200.0, 10800.0, 21600.0, 43200.0 }) {
        // The small allowance lets a computed 7200.0000001 still count as 7200 instead of jumping
        // to 3 hours.
        if (seconds >= days * SecondsPerDay * 0.999999)
            return seconds / SecondsPerDay;
    }
    return std::ceil(days);
}

/// By the numbers of the axes. They don't ask how large the chart is: that changes without them.
static std::map<QString, double> timeSteps(const Node &root)
{
    const auto countsTime = [](const std::unique_ptr<Node> &axis) {
        const Node *shown = axis->is("c:valAx") ? axis->find("c:numFmt") : nullptr;
        return shown && isTimePattern(shown->attribute("formatCode"));
    };
    const Node *plot = root.find("c:chart/c:plotArea");
    std::map<QString, double> steps;
    // Charts without such an axis leave here, before the clone and layout, which cost much more.
    if (!plot || std::none_of(plot->children().begin(), plot->children().end(), countsTime))
        return steps;
    // Steps set on time axes are removed in a clone, so the scale comes out as if nobody had
    // chosen one.
    const std::unique_ptr<Node> automatic = root.clone();
    for (const auto &axis : automatic->find("c:chart/c:plotArea")->children()) {
        if (countsTime(axis))
            axis->remove("c:majorUnit");
    }
    const Source source = read(automatic->toMarkup());
    const Layout layout(source, { 0, 0, 400, 300 });
    for (const Group &group : source.groups) {
        constexpr int MostSteps = 6;
        const Axis *axis = layout.valueAxis(group);
        const Scale scale = layout.space(group).value;
        // Keyed by the axis id as text, as followTimes looks it up. A scale from 0 to 0.5 days
        // gives 0.5 / 6 days, which is 2 hours. Logarithmic axes get no step.
        if (axis && isTimePattern(axis->format) && !scale.log)
            steps[QString::number(axis->id)] = roundTimeStep((scale.max - scale.min) / MostSteps);
    }
    return steps;
}

// `before` is the chart as it was before the change. Its computed steps show which units in the
// file were set by this code and may be replaced.
void followTimes(const Node &before, Node &root)
{
    const std::map<QString, double> old = timeSteps(before), now = timeSteps(root);
    if (old == now)
        return;
    for (const auto &axis : root.make("c:chart/c:plotArea")->children()) {
        const auto last = old.find(axis->value("c:axId")), next = now.find(axis->value("c:axId"));
        // A step that differs from the one computed for the former numbers was chosen by a person
        // and stays. If the range grows from 12 to 24 hours, an axis with 2 hours goes to 6, but
        // one with 3 hours keeps them.
        const bool hasStep = axis->find("c:majorUnit"), isChosen = hasStep && (last == old.end() || std::abs(axis->number("c:majorUnit") / last->second - 1) > 1e-6);
        if (!axis->is("c:valAx") || isChosen || (last == old.end() ? next == now.end() : next != now.end() && last->second == next->second))
            continue;
        // The axis doesn't count time any more, so it goes back to an automatic step.
        if (next == now.end())
            axis->remove("c:majorUnit");
        else
            axis->set("c:majorUnit", next->second);
    }
}

Workbook shownCells(const Node &root, const Workbook &workbook)
{
    // Without this element hidden cells stay hidden; the copy without hiding is made just where it
    // is there and says no.
    const Node *isLeftOut = root.find("c:chart/c:plotVisOnly");
    return isLeftOut && !root.flag("c:chart/c:plotVisOnly") ? workbook.withoutHiding() : workbook;
}

/// Of all that a chart shows of its workbook.
static void listFormulas(const Node &node, std::vector<Node *> *formulas)
{
    // In the order of the document. The pointers aren't const, so that followSheet can rewrite the
    // texts.
    for (const auto &child : node.children()) {
        if (child->is("c:f") || child->is("c15:f") || child->is("c15:sqref"))
            formulas->push_back(child.get());
        listFormulas(*child, formulas);
    }
}

std::optional<Workbook> cellsAlone(const Node &root, const Workbook &workbook)
{
    std::vector<Node *> formulas;
    std::vector<Range> cells;
    listFormulas(root, &formulas);
    for (const Node *formula : formulas) {
        const std::vector<Range> own = Range::parseAll(formula->text());
        // A name or function may lead anywhere, so the listed cells wouldn't be enough, and the
        // caller gets nothing instead of a part.
        if (own.empty())
            return std::nullopt;
        cells.insert(cells.end(), own.begin(), own.end());
    }
    return shownCells(root, workbook).only(cells);
}

/// Whether the series of a sheet find their names on another one.
static bool hasNames(const Node &root, const Workbook &workbook, const QString &former, const QString &sheet)
{
    // Takes the series that draw from the former sheet. Each of them must find its stored name at
    // the same place on the new one; a series without a stored name fails, and so does a chart
    // without such series.
    std::vector<Node *> all = allSeriesOf(root);
    const auto isOfOther = [&former](const Node *series) {
        static constexpr const char *kData[] = { "c:tx", "c:cat", "c:xVal", "c:val", "c:yVal" };
        return std::none_of(std::begin(kData), std::end(kData), [&](const char *data) {
            const std::vector<Range> blocks = blocksOf(*series, data);
            return !blocks.empty() && !blocks.front().sheet.compare(former, Qt::CaseInsensitive);
        });
    };
    all.erase(std::remove_if(all.begin(), all.end(), isOfOther), all.end());
    return !all.empty() && std::all_of(all.begin(), all.end(), [&](const Node *series) {
        const Range cells = cellsOf(*series, "c:tx");
        const Node *name = series->find("c:tx/c:strRef/c:strCache/c:pt/c:v");
        return name && !cells.isEmpty() && workbook.shownText(workbook.cell(sheet, cells.top, cells.left)) == name->text();
    });
}

/// "Prices 2027" for "Prices".
static bool isAlikeName(const QString &one, const QString &other)
{
    // Digits and signs don't count, so "Sales" is like "Sales North 2". "2026" and "2027" have no
    // letters left and are never alike.
    const auto lettersOf = [](QString name) {
        name.truncate(int(std::remove_if(name.begin(), name.end(), [](QChar c) { return !c.isLetter(); }) - name.begin()));
        return name.toLower();
    };
    const QString a = lettersOf(one), b = lettersOf(other);
    return !a.isEmpty() && !b.isEmpty() && (a.startsWith(b) || b.startsWith(a));
}

// True if the formulas already lead somewhere, or were led to the one sheet that can be meant.
// False leaves the chart as it is, for a person to decide. Only formulas change here; the values
// need a refresh afterwards.
bool followSheet(Node &root, const Workbook &workbook)
{
    std::vector<Node *> formulas;
    listFormulas(root, &formulas);
    const QStringList all = workbook.sheetNames();
    QStringList others = all, lost;
    static const QRegularExpression noName(QStringLiteral("[#$:]"));
    bool isNameLost = false;
    for (const Node *formula : formulas) {
        // A text without these signs is taken for a name of the workbook, which is lost if it
        // leads to no cells.
        isNameLost |= !formula->text().contains(noName) && cellsBehind(formula->text(), workbook).empty();
        for (const Range &range : Range::parseAll(formula->text())) {
            const auto isSame = [&range](const QString &name) { return !name.compare(range.sheet, Qt::CaseInsensitive); };
            // A sheet that the chart already uses can't be the new one for the lost sheet.
            others.erase(std::remove_if(others.begin(), others.end(), isSame), others.end());
            if (!range.sheet.isEmpty() && !all.contains(range.sheet, Qt::CaseInsensitive) && !lost.contains(range.sheet, Qt::CaseInsensitive))
                lost.append(range.sheet);
        }
    }
    if (lost.isEmpty())
        return !isNameLost;
    // Kept from before the headings narrow the choice, to see whether a likelier sheet was dropped
    // by them.
    const QStringList unused = others;
    // In a workbook with one sheet, the headings may differ: there is nothing to confuse it with.
    if (all.size() > 1)
        others.erase(std::remove_if(others.begin(), others.end(), [&](const QString &name) { return !hasNames(root, workbook, lost[0], name); }), others.end());
    // Where the sheet has new headings as well, the purchase prices beside it may still have the old ones.
    const auto hasFigures = [&](const QString &name) {
        // Asks for a number at the places that the formulas name, on the sheet in question.
        for (const Node *formula : formulas) {
            for (const Range &range : Range::parseAll(formula->text())) {
                const std::vector<std::pair<int, int>> cells = workbook.places({ name, range.top, range.left, range.bottom, range.right });
                if (std::any_of(cells.begin(), cells.end(), [&](const auto &place) { return workbook.cell(name, place.first, place.second).kind == Cell::Number; }))
                    return true;
            }
        }
        return false;
    };
    const auto isMeant = [&](const QString &name) { return isAlikeName(lost[0], name) && hasFigures(name); };
    // If "Prices" is lost and just "Purchase" has the old headings, while "Prices 2027" has
    // numbers at these places, either could be meant, so nothing is chosen.
    if (others.size() == 1 && !isMeant(others[0]) && std::any_of(unused.begin(), unused.end(), isMeant))
        return false;
    if (lost.size() > 1 || others.size() != 1)
        return false;
    for (Node *formula : formulas) {
        std::vector<Range> ranges = Range::parseAll(formula->text());
        // compare gives 0 for the same name, so ranges on other sheets keep theirs.
        for (Range &range : ranges)
            range.sheet = range.sheet.compare(lost[0], Qt::CaseInsensitive) ? range.sheet : others[0];
        if (!ranges.empty())
            formula->setText(Range::toFormula(ranges));
    }
    return true;
}

void refreshValues(Node &root, const Workbook &workbook)
{
    refreshBelow(root, shownCells(root, workbook));
}

static void listPoints(const Node &node, QStringList *places, QStringList *texts)
{
    if (node.is("c:pt")) {
        places->append(node.attribute("idx"));
        texts->append(node.find("c:v") ? node.find("c:v")->text() : QString());
    }
    for (const auto &child : node.children())
        listPoints(*child, places, texts);
}

bool hasOtherValues(const Node &root, const Workbook &workbook)
{
    // A clone takes the refresh, so asking doesn't change the chart.
    const std::unique_ptr<Node> now = root.clone();
    refreshValues(*now, workbook);
    QStringList places, texts, newPlaces, newTexts;
    listPoints(root, &places, &texts);
    listPoints(*now, &newPlaces, &newTexts);
    // Files write the last digits as they like.
    const auto isSame = [](const QString &a, const QString &b) {
        bool isNumber = false, areNumbers = false;
        // Relative, so large numbers get a wider margin: 0.3 equals 0.30000000000000004, and two
        // zeros are equal with a margin of 0.
        const double one = a.toDouble(&isNumber), other = b.toDouble(&areNumbers);
        return a == b || (isNumber && areNumbers && std::abs(one - other) <= 1e-12 * std::max(std::abs(one), std::abs(other)));
    };
    // A gap that was filled or a point that moved shows in the places, even if the texts are the
    // same.
    return places != newPlaces || !std::equal(texts.begin(), texts.end(), newTexts.begin(), newTexts.end(), isSame);
}

Range cellsOf(const Node &series, const char *data)
{
    // An empty list that outlives the loop; lists of unique pointers can't be copied, so both
    // sides of the choice below must be existing ones.
    static const std::vector<std::unique_ptr<Node>> none;
    const Node *node = series.find(data);
    for (const auto &way : node ? node->children() : none) {
        if (way->find("c:f"))
            return Range::parse(allCellsOf(*way));
    }
    return {};
}

/// Whether data of other series, or other data of this one, lie in these cells. Categories are everybody's, but not the places
/// of scattered points.
static bool isUsedElsewhere(const Node &root, const Node &series, const char *data, const Range &range)
{
    const auto isCategory = [](const char *name) { return !strcmp(name, "c:cat"); };
    for (const Node *each : allSeriesOf(root)) {
        for (const char *name : { "c:tx", "c:cat", "c:xVal", "c:val", "c:yVal", "c:bubbleSize" }) {
            const Range other = cellsOf(*each, name);
            // Skips the data in question itself, pairs of categories, and cells on other sheets.
            if ((each == &series && !strcmp(name, data)) || (isCategory(name) && isCategory(data)) || other.isEmpty() || other.sheet != range.sheet)
                continue;
            // Two blocks overlap if they do so in rows and columns: B2:B5 and B5:B8 share row 5.
            if (other.top <= range.bottom && other.bottom >= range.top && other.left <= range.right && other.right >= range.left)
                return true;
        }
    }
    return false;
}

// Makes all checks before it changes the first cell, so false leaves workbook and chart as they
// were. Afterwards every series that used the same cells follows to the new range.
bool writeCells(Node &root, const Node &series, const char *data, Workbook &book, const std::vector<Cell> &cells)
{
    const Range old = cellsOf(series, data);
    // The cells must lie in one row or column, as a list has no clear order in a block.
    if (old.isEmpty() || cells.empty() || (old.rows() > 1 && old.columns() > 1) || !hiddenCategories(root).empty())
        return false;
    const bool across = old.columns() > 1;
    // Lines that the sheet hides keep theirs: the chart doesn't show them.
    const Workbook shown = strcmp(data, "c:tx") ? shownCells(root, book) : book.withoutHiding();
    std::vector<std::pair<int, int>> places;
    Range range = old;
    // Covers the old range in full, and goes on until each value has a place. Six values for B2:B5
    // need B6 and B7 too; two values still list B4 and B5, which are emptied below.
    for (int i = 0; i < old.count() || places.size() < cells.size(); ++i) {
        const int row = old.top + (across ? 0 : i), column = old.left + (across ? i : 0);
        // Beyond the old range a filled cell belongs to something else, so the list can't grow
        // over it.
        if (row >= Workbook::MostRows || column >= Workbook::MostColumns || (i >= old.count() && book.cell(old.sheet, row, column).kind != Cell::Empty))
            return false;
        if (shown.isHidden(old.sheet, row, column))
            continue;
        places.emplace_back(row, column);
        // The range ends at the place of the last value. With row 3 hidden, three values for B2:B5
        // go to rows 2, 4 and 5.
        if (places.size() == cells.size())
            range = { old.sheet, old.top, old.left, row, column };
    }
    // Both are asked about: the old range may be emptied in part, and the new one may reach cells
    // that the old one didn't.
    if (isUsedElsewhere(root, series, data, old) || isUsedElsewhere(root, series, data, range))
        return false;
    for (size_t i = 0; i < places.size(); ++i) {
        const auto [row, column] = places[i];
        // Places without a value get an empty cell, which clears them.
        const Cell cell = i < cells.size() ? cells[i] : Cell();
        if (cell.kind == Cell::Number)
            book.set(old.sheet, row, column, cell.number);
        else if (cell.kind == Cell::Text)
            book.set(old.sheet, row, column, cell.text);
        else
            book.clear(old.sheet, row, column);
    }
    // Made after the writing, as `shown` was taken before it and can't be relied on for the new
    // values.
    const Workbook now = shownCells(root, book);
    for (Node *each : allSeriesOf(root)) {
        for (const char *name : { "c:tx", "c:cat", "c:xVal", "c:val", "c:yVal", "c:bubbleSize" }) {
            // Categories are often shared, so all series that point to the old range take over the
            // new one, or their lengths would differ.
            if (cellsOf(*each, name) == old)
                takeOver(*each->find(name), now, { range }, strcmp(name, "c:val") == 0 || strcmp(name, "c:yVal") == 0 || strcmp(name, "c:bubbleSize") == 0);
        }
    }
    return true;
}

}
