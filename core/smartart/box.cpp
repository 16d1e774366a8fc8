/*
 * Turns a SmartArt layout definition and the points of a data model into a tree of boxes, then
 * settles their lengths and font sizes. makeBoxes runs a Builder, which walks the definition and
 * follows its loops and choices from the current point. After that, applyConstraints works through
 * the constraints of one box per call and writes results into the values of the boxes they select.
 * Box::value reads these back and derives what is not stored from other sides or the parent. Boxes
 * hold plain pointers to elements of the model and the definition, so both must outlive the tree.
 */
#include "core/smartart/box.h"

#include "core/base/budget.h"

#include <algorithm>

namespace drawing::smartart {

namespace {

// A definition that calls itself for ever, or once too often for each point, ends here.
constexpr int MostBoxes = 3000, MostNesting = 250, MostWishes = 500;

// Needed only while the tree grows: fill and make call each other, one box per layoutNode reached,
// and the finished boxes keep no pointer to the builder.
class Builder {
public:
    Builder(const DataModel &model, const PointAxes &axes, const Element &definition)
        : m_axes(axes)
    {
        for (const Element &shape : model.shapes) {
            // Shapes without a prSet cannot be matched to a box and are left out. If two shapes
            // share the same key, the later one wins.
            if (const Element *own = shape.child("dgm:prSet"))
                m_saved.insert(own->attribute("presAssocID") + QLatin1Char('/') + own->attribute("presName"), &shape);
        }
        collectLoops(definition);
    }

    // Reads the parts of a container into an existing box. Loops and branches are containers too
    // but make no box of their own, so what they hold lands in the same box, and a later alg,
    // shape or presOf replaces an earlier one.
    void fill(Box &box, const Element &container, int point, int nesting)
    {
        if (nesting > MostNesting || m_count > MostBoxes || !Budget::take(1))
            return;
        for (const Element &part : container.children) {
            if (part.name == "dgm:alg") {
                box.algorithm = part.attribute("type");
                // Parameters belong to their algorithm; without this, those of an earlier alg
                // would linger beside the new type.
                box.parameters.clear();
                for (const Element &parameter : part.children)
                    box.parameters.insert(parameter.attribute("type"), parameter.attribute("val"));
            } else if (part.name == "dgm:shape") {
                box.shape = &part;
            } else if (part.name == "dgm:presOf") {
                box.shown = m_axes.select(point, part);
            } else if (part.name == "dgm:constrLst") {
                addWishes(part, &box.constraints);
            } else if (part.name == "dgm:ruleLst") {
                addWishes(part, &box.rules);
            } else if (part.name == "dgm:forEach") {
                // A loop with a ref borrows the body of the named one. It selects points by its
                // own axis if it has one, else by that of the named loop. An unknown name gives
                // null, and so no rounds.
                const Element *loop = part.attribute("ref").isEmpty() ? &part : m_loops.value(part.attribute("ref"));
                for (const int next : loop ? m_axes.select(point, part.attribute("axis").isNull() ? *loop : part) : std::vector<int>())
                    fill(box, *loop, next, nesting + 1);
            } else if (part.name == "dgm:choose") {
                if (const Element *branch = chosen(box, part, point))
                    fill(box, *branch, point, nesting + 1);
            } else if (part.name == "dgm:layoutNode" && m_count <= MostBoxes) {
                box.children.push_back(make(part, &box, point, nesting + 1));
            }
        }
    }

    std::unique_ptr<Box> make(const Element &definition, Box *parent, int point, int nesting)
    {
        ++m_count;
        // The box lives on the heap, so its address stays valid as parent of its children while
        // the owning pointer moves into a vector.
        auto box = std::make_unique<Box>();
        box->definition = &definition;
        box->parent = parent;
        box->point = point;
        box->name = definition.attribute("name");
        // Uses the same key form as the constructor, model id, slash, name. The result is null if
        // the file saved no shape for this point and name.
        box->saved = m_saved.value(
            m_axes.at(point).element().attribute("modelId") + QLatin1Char('/') + box->name);
        fill(*box, definition, point, nesting);
        return box;
    }

private:
    /// Each box asks for all of them several times.
    static void addWishes(const Element &list, std::vector<const Element *> *wishes)
    {
        // The limit counts what the box already has, so several lists in one box share the 500
        // places.
        for (size_t i = 0; i < list.children.size() && wishes->size() < MostWishes; ++i)
            wishes->push_back(&list.children[i]);
    }

    void collectLoops(const Element &element)
    {
        for (const Element &child : element.children) {
            // Loops that are references themselves are not entered, so a ref always leads to a
            // loop with a body in one step.
            if (child.name == "dgm:forEach" && child.attribute("ref").isEmpty())
                m_loops.insert(child.attribute("name"), &child);
            collectLoops(child);
        }
    }

    const Element *chosen(const Box &box, const Element &choose, int point) const
    {
        // Branches are tried in order and the first that holds wins. Null, when none holds and
        // there is no else, makes fill add nothing.
        for (const Element &branch : choose.children) {
            if (branch.name == "dgm:else"
                || m_axes.holds(point, branch, [&](const QString &name) { return variable(box, name); }))
                return &branch;
        }
        return nullptr;
    }

    /// As people set it for this diagram, else as the definition has it; boxes inside follow those around them.
    static QString variable(const Box &box, const QString &name)
    {
        const QByteArray element
            = name == QLatin1String("bulEnabled") ? QByteArray("dgm:bulletEnabled") : "dgm:" + name.toUtf8();
        // The nearest holder that has the element ends the search, even if its val is missing;
        // then the usual value counts and outer boxes are not asked.
        for (const Box *holder = &box; holder; holder = holder->parent) {
            const Element *properties = holder->saved ? holder->saved->child("dgm:prSet") : nullptr;
            const Element *saved = properties ? properties->child("dgm:presLayoutVars") : nullptr;
            for (const Element *list : { saved, holder->definition->child("dgm:varLst") }) {
                if (const Element *value = list ? list->child(element) : nullptr)
                    return value->attribute("val").isNull() ? usual(name) : value->attribute("val");
            }
        }
        return usual(name);
    }

    static QString usual(const QString &name)
    {
        return name == QLatin1String("dir")         ? QStringLiteral("norm")
            : name == QLatin1String("hierBranch")   ? QStringLiteral("std")
            : name.startsWith(QLatin1String("chM")) || name.startsWith(QLatin1String("chP")) ? QStringLiteral("-1")
                                                                                             : QStringLiteral("0");
    }

    const PointAxes &m_axes;
    QHash<QString, const Element *> m_saved, m_loops;
    int m_count = 0;
};

/// Each length may have another one that is added to it: "w" and "wOff".
bool has(const QHash<QString, double> &values, const QString &type, double *out)
{
    // The offset is added only to a stored base: w = 100 with wOff = -10 gives 90, while wOff
    // alone counts as not found.
    const auto found = values.find(type);
    if (found == values.end())
        return false;
    *out = *found + values.value(type + QLatin1String("Off"));
    return true;
}

/// One of the three ways to say where a side lies.
double edge(const Box &box, const QString &near, const QString &far, const QString &middle, const QString &size)
{
    // A stored near side goes before the middle, and the middle before the far side. With ctrX =
    // 50 and w = 20 the left is 40; with only r = 100 and w = 30 it is 70. If none is stored, the
    // bare offset from 0 remains.
    double known = 0;
    if (has(box.values, near, &known))
        return known;
    if (has(box.values, middle, &known))
        return known - box.value(size) / 2;
    return has(box.values, far, &known) ? known - box.value(size) : box.values.value(near + QLatin1String("Off"));
}

// Tells which values scale with the drawing; font sizes, margins, the alignment offset and the
// pyramid ratio keep their numbers.
bool isLength(const QString &type)
{
    return !type.endsWith(QLatin1String("FontSz")) && !type.endsWith(QLatin1String("Marg"))
        && type != QLatin1String("alignOff") && type != QLatin1String("pyraAcctRatio");
}

// Finds the boxes a constraint sets, or with isReference those it reads from. The pointers
// appended to found are owned by the tree.
void collect(Box &box, const PointAxes &axes, const Element &constraint, bool isReference, std::vector<Box *> &found)
{
    const QString reach = constraint.attribute(isReference ? "refFor" : "for");
    const QString name = constraint.attribute(isReference ? "refForName" : "forName");
    const QString type = constraint.attribute(isReference ? "refPtType" : "ptType");
    const auto add = [&](Box &candidate) {
        if (Budget::take(1) && (name.isEmpty() || candidate.name == name) && axes.isOfType(candidate.point, type))
            found.push_back(&candidate);
    };
    if (!Budget::take(1))
        return;
    // The box itself is taken without a look at name or point type; those filter only children and
    // descendants.
    if (reach.isEmpty() || reach == QLatin1String("self")) {
        found.push_back(&box);
        return;
    }
    for (const auto &child : box.children) {
        if (reach == QLatin1String("des"))
            child->visit(add);
        else
            add(*child);
    }
}

}

double Box::value(const QString &type) const
{
    double known = 0;
    if (has(values, type, &known))
        return known;
    // Two sides tell a size, too.
    double near = 0, far = 0;
    // Asks for the stored sides through has, not value: edge calls value for the size, so going
    // back through value could recurse without end. Sides in the wrong order give 0, and a box
    // without both takes its parent's size.
    if (type == QLatin1String("w"))
        return has(values, "l", &near) && has(values, "r", &far) ? std::max(0.0, far - near) : parent ? parent->value(type) : 0;
    if (type == QLatin1String("h"))
        return has(values, "t", &near) && has(values, "b", &far) ? std::max(0.0, far - near) : parent ? parent->value(type) : 0;
    if (type == QLatin1String("l"))
        return edge(*this, "l", "r", "ctrX", "w");
    if (type == QLatin1String("t"))
        return edge(*this, "t", "b", "ctrY", "h");
    if (type == QLatin1String("r"))
        return value("l") + value("w");
    if (type == QLatin1String("b"))
        return value("t") + value("h");
    if (type == QLatin1String("ctrX"))
        return value("l") + value("w") / 2;
    if (type == QLatin1String("ctrY"))
        return value("t") + value("h") / 2;
    // Secondary text without a size of its own follows the primary one; any other unknown type is
    // 0.
    return has(values, "primFontSz", &known) && type == QLatin1String("secFontSz") ? known : 0;
}

void Box::scale(double across, double down)
{
    // Offsets take the factor of their base, so the sums made in has scale evenly. Lengths tied to
    // neither direction take the smaller factor: scale(2, 0.5) turns a width of 10 into 20, and a
    // height or such a length of 10 into 5.
    const auto factorOf = [=](const QString &type) {
        static const QStringList sides { "w", "l", "r", "ctrX", "wOff", "lOff", "rOff", "ctrXOff" }, heights { "h", "t", "b", "ctrY", "hOff", "tOff", "bOff", "ctrYOff" };
        return sides.contains(type) ? across : heights.contains(type) ? down : std::min(across, down);
    };
    visit([&](Box &box) {
        for (auto value = box.values.begin(); value != box.values.end(); ++value) {
            if (isLength(value.key()))
                *value *= factorOf(value.key());
        }
    });
}

// The root starts at point 0 without a parent. The result is null if the definition has no
// layoutNode.
std::unique_ptr<Box> makeBoxes(const DataModel &model, const PointAxes &axes, const Element &definition)
{
    const Element *root = definition.child("dgm:layoutNode");
    return root ? Builder(model, axes, definition).make(*root, nullptr, 0, 0) : nullptr;
}

void applyConstraints(Box &box, const PointAxes &axes)
{
    // Counts on across calls, so groups made for different boxes never get the same number by
    // chance.
    static int s_lastGroup = 0;
    // The second time, values that stand further down are there for those above.
    for (int pass = 0; pass < 2; ++pass) {
        for (const Element *constraint : box.constraints) {
            const QString type = constraint->attribute("type"), operation = constraint->attribute("op");
            const QString reference = constraint->attribute("refType");
            std::vector<Box *> targets, sources;
            collect(box, axes, *constraint, false, targets);
            const bool isFont = type.endsWith(QLatin1String("FontSz"));
            double value = constraint->number("val");
            // A size of 0 is left alone, as it means none was given; 65 with a largestText of 40
            // becomes 40.
            if (type == QLatin1String("primFontSz") && value > 0)
                value = std::min(value, box.root().largestText);
            if (!reference.isEmpty() && reference != QLatin1String("none")) {
                collect(box, axes, *constraint, true, sources);
                if (sources.empty())
                    continue;
                value = sources.front()->value(reference) * constraint->number("fact", 1);
                if (isFont)
                    value = std::min(LargestInFiles, value); // nobody would find an endless one
                // The source needs a group before the targets can join it below.
                if (isFont && sources.front()->fontGroup < 0)
                    sources.front()->fontGroup = ++s_lastGroup;
            }
            // Done in the first pass only, as a second would hand out new numbers where there is
            // no source. Without a source the targets form a group of their own.
            if (isFont && operation == QLatin1String("equ") && type == QLatin1String("primFontSz") && !pass) {
                const int group = sources.empty() ? ++s_lastGroup : sources.front()->fontGroup;
                for (Box *target : targets)
                    target->fontGroup = group;
            }
            if (value == 0 && sources.empty() && (!constraint->attribute("op").isEmpty() || type == QLatin1String("connDist")))
                continue; // they are only to be equal, or found by others
            for (Box *target : targets) {
                const bool isLower = operation == QLatin1String("lte"), isHigher = operation == QLatin1String("gte");
                // With a factor of 0.5, a stored width of 100 would be 50 after the first pass and
                // 25 after the second.
                if (target == &box && sources.size() == 1 && sources.front() == &box && type == reference)
                    continue; // would grow with each pass
                if (isLower || isHigher) {
                    // This may be an inherited or derived size, but the outcome is stored as the
                    // target's own: a width of 200 from the parent under a limit of 150 becomes
                    // 150.
                    const double now = target->value(type);
                    value = isLower ? std::min(now, value) : std::max(now, value);
                }
                target->values.insert(type, value);
            }
        }
    }
    // Boxes without limits are as large as what lies in them, which has its size by now.
    for (const Element *constraint : box.constraints) {
        if (constraint->attribute("val") != QLatin1String("INF"))
            continue;
        const QString type = constraint->attribute("type");
        std::vector<Box *> targets;
        collect(box, axes, *constraint, false, targets);
        for (Box *target : targets) {
            double largest = 0;
            // Reads the stored number, not value(), which for a child without a width or height
            // would climb back to the very box being measured. Children without one count as 0, so
            // stored widths of 30 and 50 give 50.
            for (const auto &child : target->children)
                largest = std::max(largest, child->values.value(type));
            target->values.insert(type, largest);
        }
    }
}

}
