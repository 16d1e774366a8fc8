#include "core/chart/chart_cells.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_source.h"
#include "core/chart/extensions.h"

#include <map>

namespace chart {

static constexpr const char *kData[] = { "c:cat", "c:val", "c:bubbleSize" };

static Node *referenceIn(const Node &series, const char *data)
{
    const Node *node = series.find(data);
    Node *way = !node || node->children().empty() ? nullptr : node->children().front().get();
    return way && way->find("c:f") ? way : nullptr;
}

QString allCellsOf(const Node &reference)
{
    const Node *extension = extensionOf(reference, kDataExtension), *all = extension ? extension->find("c15:fullRef/c15:sqref") : nullptr;
    const Node *formula = reference.find("c:f");
    return all ? all->text() : formula ? formula->text() : QString();
}

namespace {

/// The cells of one series: a line of values, and as long a block of names.
struct Line {
    explicit Line(const Node &series)
        : values(referenceIn(series, "c:val") ? Range::parse(allCellsOf(*referenceIn(series, "c:val"))) : Range())
        , isUpright(values.rows() >= values.columns())
        , length(isUpright ? values.rows() : values.columns())
    {
    }
    bool isEmpty() const { return values.isEmpty() || (values.rows() > 1 && values.columns() > 1); }
    Range part(Range cells, int first, int last) const
    {
        int &begin = isUpright ? cells.top : cells.left, &end = isUpright ? cells.bottom : cells.right;
        end = begin + last, begin += first;
        return cells;
    }
    /// Without the hidden ones.
    std::vector<Range> shown(const Range &cells, const std::set<int> &hidden) const
    {
        std::vector<Range> ranges;
        for (int first = 0, i = 0; i <= length; ++i) {
            if (i < length && !hidden.count(i))
                continue;
            if (i > first)
                ranges.push_back(part(cells, first, i - 1));
            first = i + 1;
        }
        return ranges;
    }
    std::set<int> hidden(const Node &series) const
    {
        std::set<int> missing;
        const Node *reference = isEmpty() ? nullptr : referenceIn(series, "c:val");
        if (!reference || !extensionOf(*reference, kDataExtension))
            return missing;
        const std::vector<Range> ranges = Range::parseAll(reference->find("c:f")->text());
        for (int i = 0; i < length && !ranges.empty(); ++i) {
            const Range one = part(values, i, i);
            if (std::none_of(ranges.begin(), ranges.end(), [&](const Range &range) {
                    return range.top <= one.top && range.bottom >= one.bottom && range.left <= one.left && range.right >= one.right;
                }))
                missing.insert(i);
        }
        return missing;
    }

    Range values;
    bool isUpright;
    int length;
};

}

/// Looks and labels of single points count shown points. Those of hidden ones wait in an extension.
static void movePoints(Node &series, const Line &line, const std::set<int> &before, const std::set<int> &after)
{
    static constexpr const char *kKept[] = { "spPr", "explosion", "invertIfNegative", "bubble3D", "marker" };
    std::map<int, std::unique_ptr<Node>> points, labels;
    const auto takeAll = [&](Node *owner, const char *name, std::map<int, std::unique_ptr<Node>> &into) {
        for (Node *point : owner ? owner->all(name) : std::vector<Node *>()) {
            int place = int(point->number("c:idx"));
            for (const int hidden : before)
                place += hidden <= place;
            into[place] = owner->take(point);
        }
    };
    takeAll(&series, "c:dPt", points);
    takeAll(series.find("c:dLbls"), "c:dLbl", labels);
    Node *extension = extensionOf(series, kDataExtension), *waiting = extension ? extension->find("c15:categoryFilterExceptions") : nullptr;
    for (Node *exception : waiting ? waiting->all("c15:categoryFilterException") : std::vector<Node *>()) {
        const Node *cell = exception->find("c15:sqref");
        const Range at = Range::parse(cell ? cell->text() : QString());
        const int place = line.isUpright ? at.top - line.values.top : at.left - line.values.left;
        if (at.isEmpty() || place < 0 || place >= line.length)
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
    removeFromExtension(series, kDataExtension, "c15:categoryFilterExceptions");

    int left = 0; // how many are hidden before this one
    for (int place = 0; place < line.length; ++place) {
        const auto point = points.find(place), label = labels.find(place);
        const bool isHidden = after.count(place);
        left += isHidden;
        if (point == points.end() && label == labels.end())
            continue;
        if (!isHidden) {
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
        Node *exception = extensionOf(series, kDataExtension, true)->make("c15:categoryFilterExceptions")->add("c15:categoryFilterException");
        exception->add("c15:sqref")->setText(line.part(line.values, place, place).toFormula());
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
        const Node *reference = referenceIn(*series, "c:cat");
        const Range cells = reference ? Range::parse(allCellsOf(*reference)) : Range();
        if (line.length <= names.size())
            continue;
        QStringList outer; // "2025" stands beside the first quarter alone
        for (int i = 0; i < line.length; ++i) {
            const Range levels = cells.isEmpty() ? cells : line.part(cells, i, i);
            QStringList words;
            for (int level = 0; workbook && !levels.isEmpty() && level < levels.count(); ++level) {
                const QString word = workbook->shownText(workbook->cell(levels.sheet, levels.top + (line.isUpright ? 0 : level), levels.left + (line.isUpright ? level : 0)));
                words.append(word.isEmpty() && level + 1 < levels.count() ? outer.value(level) : word);
            }
            outer = words;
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
        if (line.isEmpty() || line.shown(line.values, hidden).empty())
            continue;
        const std::set<int> before = line.hidden(*series);
        movePoints(*series, line, before, hidden);
        for (Node *formula : formulasBeside(*series)) {
            const std::vector<Range> cells = Range::parseAll(formula->text());
            Range all = cells.empty() ? Range() : cells.front();
            if (line.isUpright)
                all.top = line.values.top, all.bottom = line.values.bottom;
            else
                all.left = line.values.left, all.right = line.values.right;
            if (cells == line.shown(all, before))
                formula->setText(Range::toFormula(line.shown(all, hidden)));
        }
        for (const char *data : kData) {
            Node *reference = referenceIn(*series, data);
            const QString cells = reference ? allCellsOf(*reference) : QString();
            const Range all = Range::parse(cells);
            if (all.isEmpty() || (line.isUpright ? all.rows() : all.columns()) != line.length)
                continue;
            const std::vector<Range> shown = line.shown(all, hidden);
            const bool isAll = shown.size() == 1 && shown[0] == all;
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
