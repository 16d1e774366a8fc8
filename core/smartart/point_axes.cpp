/*
 * Flattens a diagram's item tree into one list of points and answers questions about it by index.
 * The list is filled once, depth first, so a subtree is an unbroken run of indices, which the axes
 * rely on. A selection starts at one point and follows its axes in turn, filtering what each finds
 * by type and then cutting it by start, count and step. Conditions turn such a selection, or a
 * variable, into a number and compare it.
 */
#include "core/smartart/point_axes.h"

#include "core/base/budget.h"

#include <algorithm>

namespace drawing::smartart {

// The points keep pointers to the model's items, so the model must outlive this object. The root
// gets index 0, which the axis "root" returns.
PointAxes::PointAxes(const DataModel &model)
{
    add(model.root, Document, -1, 0);
}

int PointAxes::add(const Item &item, Kind kind, int parent, int place)
{
    const int index = int(m_points.size());
    m_points.push_back({ &item, kind, parent, place, {} });
    // Both transitions share the child's item, whose children belong to its Node point. Going on
    // here would list that subtree again under each transition.
    if (kind == Before || kind == After)
        return index;
    std::vector<int> sequence;
    for (const Item &child : item.children) {
        // Child k, counted from 0, takes places 3k, 3k + 1 and 3k + 2. The size is read before the
        // push, so it is the new point's own place.
        for (const Kind part : { Before, Node, After })
            sequence.push_back(add(child, part, index, int(sequence.size())));
    }
    // Stored last and through the index, as the recursive calls grow m_points and may move its
    // elements.
    m_points[size_t(index)].sequence = std::move(sequence);
    return index;
}

// Takes a single type name; an unknown one fits nothing. The document, transitions and assistants
// all count as "nonNorm".
bool PointAxes::isOfType(int index, const QString &type) const
{
    const Point &point = at(index);
    const bool isNode = point.kind == Node, isAssistant = isNode && point.item->isAssistant();
    const struct {
        const char *type;
        bool fits;
    } types[] = {
        { "all", true },
        { "", true },
        { "doc", point.kind == Document },
        { "node", isNode },
        { "norm", isNode && !isAssistant },
        { "nonAsst", isNode && !isAssistant },
        { "asst", isAssistant },
        { "nonNorm", !isNode || isAssistant },
        { "parTrans", point.kind == Before },
        { "sibTrans", point.kind == After },
    };
    return std::any_of(
        std::begin(types), std::end(types), [&](const auto &own) { return own.fits && type == QLatin1String(own.type); });
}

void PointAxes::addBelow(int from, std::vector<int> &points) const
{
    for (const int child : at(from).sequence) {
        points.push_back(child);
        addBelow(child, points);
    }
}

// The order matters, as select() counts along it: ancestors come nearest first, the other axes in
// document order. Sibling axes include transitions. They give nothing for the document, and an
// unknown axis gives nothing either.
std::vector<int> PointAxes::along(int from, const QString &axis) const
{
    std::vector<int> found;
    const Point &point = at(from);
    const auto addAncestors = [&] {
        for (int above = point.parent; above >= 0; above = at(above).parent)
            found.push_back(above);
    };
    if (axis == QLatin1String("self"))
        return { from };
    if (axis == QLatin1String("root"))
        return { 0 };
    if (axis == QLatin1String("ch"))
        return point.sequence;
    if (axis == QLatin1String("par"))
        return point.parent < 0 ? found : std::vector<int> { point.parent };
    if (axis == QLatin1String("des") || axis == QLatin1String("desOrSelf")) {
        if (axis == QLatin1String("desOrSelf"))
            found.push_back(from);
        addBelow(from, found);
    } else if (axis == QLatin1String("ancst") || axis == QLatin1String("ancstOrSelf")) {
        if (axis == QLatin1String("ancstOrSelf"))
            found.push_back(from);
        addAncestors();
    } else if (axis == QLatin1String("followSib") && point.parent >= 0) {
        const std::vector<int> &all = at(point.parent).sequence;
        found.assign(all.begin() + point.place + 1, all.end());
    } else if (axis == QLatin1String("precedSib") && point.parent >= 0) {
        const std::vector<int> &all = at(point.parent).sequence;
        found.assign(all.begin(), all.begin() + point.place);
    } else if (axis == QLatin1String("follow")) {
        std::vector<int> below;
        addBelow(from, below);
        // Skips the point and its subtree: from 4 with 6 points below it, the first index is 11.
        for (int next = from + 1 + int(below.size()); next < int(m_points.size()); ++next)
            found.push_back(next);
    } else if (axis == QLatin1String("preced")) {
        addAncestors();
        const std::vector<int> above = found;
        found.clear();
        for (int before = 0; before < from; ++before) {
            if (std::find(above.begin(), above.end(), before) == above.end())
                found.push_back(before);
        }
    }
    return found;
}

bool PointAxes::isLastTransition(int index) const
{
    const Point &point = at(index);
    // An After point has a parent, so the kind must be tested before the parent is looked up.
    return point.kind == After && point.place + 1 == int(at(point.parent).sequence.size());
}

// Entry i of each list belongs to axis i; where a list is too short, its default applies. Start,
// count and step work per starting point, not on the joined result, so a point selected from two
// of them appears twice.
std::vector<int> PointAxes::select(int from, const Element &iterator) const
{
    const auto list = [&](const char *name) { return iterator.attribute(name).split(QLatin1Char(' '), Qt::SkipEmptyParts); };
    const QStringList axes = list("axis"), types = list("ptType"), starts = list("st"), counts = list("cnt"),
                      steps = list("step"), hides = list("hideLastTrans");
    constexpr int PointsOfStep = 5;
    std::vector<int> points { from };
    for (int i = 0; i < axes.size(); ++i) {
        const QString type = types.value(i, QStringLiteral("all"));
        const bool hidesLast = hides.value(i, QStringLiteral("1")) != QLatin1String("0")
            && hides.value(i) != QLatin1String("false");
        const int start = starts.value(i, QStringLiteral("1")).toInt(), count = counts.value(i).toInt();
        const int wanted = steps.value(i, QStringLiteral("1")).toInt();
        // A step of 0 becomes 1, as the loop below would otherwise stand still when there is no
        // count. A negative step loses its sign unless the start is negative too.
        const int step = start < 0 && wanted < 0 ? wanted : std::max(1, std::abs(wanted)); // from the end it may go backwards
        std::vector<int> next;
        for (const int point : points) {
            const std::vector<int> found = along(point, axes[i]);
            // Finding 12 points costs 1 + 12 / 5 = 3. Once the budget refuses, the whole selection
            // is empty, not cut short.
            if (!Budget::take(1 + int64_t(found.size()) / PointsOfStep))
                return {};
            // Each box asks for its next sibling: whoever wants one doesn't look at all that follow.
            const int64_t enough = start < 0 || count <= 0 ? int64_t(found.size()) : std::max(0, start - 1) + int64_t(count - 1) * step + 1;
            // Start 2, count 3 and step 2 need 1 + 2 * 2 + 1 = 6 fitting points, as indices 1, 3
            // and 5 are taken.
            std::vector<int> fitting;
            for (auto index = found.begin(); index != found.end() && int64_t(fitting.size()) < enough; ++index) {
                if (isOfType(*index, type) && !(hidesLast && isLastTransition(*index)))
                    fitting.push_back(*index);
            }
            // From 1; negative ones count from the end.
            const int first = start < 0 ? std::max(0, int(fitting.size()) + start) : std::max(0, start - 1);
            // With 5 fitting points and start -2, first is 3; a step of -1 then takes 3, 2, 1 and
            // 0, unless the count ends it sooner.
            int taken = 0;
            for (int at = first; at >= 0 && at < int(fitting.size()) && (!count || taken < count); at += step, ++taken)
                next.push_back(fitting[size_t(at)]);
        }
        points = std::move(next);
    }
    // Without axes the loop leaves the starting point in place, which must not pass for a
    // selection.
    return axes.isEmpty() || axes.first() == QLatin1String("none") ? std::vector<int>() : points;
}

int PointAxes::depth(int index) const
{
    int depth = 0;
    for (int above = at(index).parent; above >= 0; above = at(above).parent)
        ++depth;
    return depth;
}

// Counts levels of nodes below the point, 0 for a leaf; transitions add none.
int PointAxes::maxDepth(int index) const
{
    int most = 0;
    for (const int child : at(index).sequence)
        most = std::max(most, at(child).kind == Node ? 1 + maxDepth(child) : 0);
    return most;
}

bool PointAxes::holds(
    int from, const Element &condition, const std::function<QString(const QString &)> &variable) const
{
    const QString function = condition.attribute("func"), operation = condition.attribute("op");
    const QString wanted = condition.attribute("val");
    if (function == QLatin1String("var")) {
        const QString value = variable(condition.attribute("arg"));
        const auto plain = [](const QString &text) {
            return text == QLatin1String("true") ? QStringLiteral("1") : text == QLatin1String("false") ? QStringLiteral("0") : text;
        };
        // Equality compares text, with "true" the same as "1", and returns before select() can use
        // up budget. Other operations compare variables as numbers.
        if (operation == QLatin1String("equ") || operation == QLatin1String("neq"))
            return (plain(value) == plain(wanted)) == (operation == QLatin1String("equ"));
    }
    // An empty selection counts as 0 for "cnt", while depth and position fall back to the starting
    // point.
    const std::vector<int> points = select(from, condition);
    int value = 0;
    if (function == QLatin1String("var")) {
        value = variable(condition.attribute("arg")).toInt();
    } else if (function == QLatin1String("cnt")) {
        value = int(points.size());
    } else if (function == QLatin1String("depth")) {
        value = depth(points.empty() ? from : points.front());
    } else if (function == QLatin1String("maxDepth")) {
        value = maxDepth(from);
    } else {
        // Where the point stands among its siblings of its kind.
        const int own = points.empty() ? from : points.front();
        // The second of three nodes has position 2 and count 3: "revPos" gives 2, "posEven" 1 and
        // "posOdd" 0. The document is 1 of 1.
        int position = 0, count = 0;
        for (const int sibling : at(own).parent < 0 ? std::vector<int> { own } : at(at(own).parent).sequence) {
            if (at(sibling).kind != at(own).kind)
                continue;
            ++count;
            if (sibling == own)
                position = count;
        }
        value = function == QLatin1String("revPos") ? count - position + 1
            : function == QLatin1String("posEven")  ? position % 2 == 0
            : function == QLatin1String("posOdd")   ? position % 2
                                                    : position;
    }
    // "false" and other text that isn't a number become 0. An operation not named below works as
    // "at most".
    const int limit = wanted == QLatin1String("true") ? 1 : wanted.toInt();
    return operation == QLatin1String("equ") ? value == limit
        : operation == QLatin1String("neq")  ? value != limit
        : operation == QLatin1String("gt")   ? value > limit
        : operation == QLatin1String("lt")   ? value < limit
        : operation == QLatin1String("gte")  ? value >= limit
                                             : value <= limit;
}

}
