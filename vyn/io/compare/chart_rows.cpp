// Charts: what their markup says, element by element, their cells, and what is drawn on them.
#include "vyn/io/compare/comparers.h"

#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"
#include "core/drawing/shape_tree.h"

#include <set>

using chart::Node;

namespace {

/// Without its prefix.
QString nameOf(const QByteArray &name) { return QString::fromUtf8(name.mid(name.indexOf(':') + 1)); }

// Equal texts leave the node without a difference, so callers can hand it to addIfDiffers unasked.
// QString takes null and empty as equal, so unlike compareWString this does not tell an absent
// text from an empty one.
KCmpDiffNode leaf(const QString &name, const QString &first, const QString &second)
{
    KCmpDiffNode node(name);
    if (first != second)
        node.setValues(first, second);
    return node;
}

// Works its way down the tree: attributes, text, then children grouped by name. Siblings of one
// name are paired by position, and the order between different names does not count.
KCmpDiffNode compareElements(const Node &first, const Node &second)
{
    KCmpDiffNode node(nameOf(first.name()));
    // Most elements are one value.
    if (first.children().empty() && second.children().empty() && first.attributes().size() <= 1 && second.attributes().size() <= 1)
        return leaf(node.name, first.attribute("val") + first.text(), second.attribute("val") + second.text());
    // Names from both sides, each once, so that what only one element has is found too. The set
    // sorts them, which keeps the order of the report independent of the markup.
    std::set<QByteArray> names;
    for (const Node *each : { &first, &second }) {
        for (const auto &attribute : each->attributes())
            names.insert(attribute.first);
    }
    for (const QByteArray &name : names)
        node.addIfDiffers(leaf(nameOf(name), first.attribute(name.constData()), second.attribute(name.constData())));
    node.addIfDiffers(leaf(QStringLiteral("text"), first.text(), second.text()));
    names.clear();
    for (const Node *each : { &first, &second }) {
        for (const auto &child : each->children())
            names.insert(child->name());
    }
    for (const QByteArray &name : names) {
        const std::vector<Node *> one = first.all(name.constData()), other = second.all(name.constData());
        node.addIfDiffers(compareInt(int(one.size()), int(other.size()), nameOf(name) + QLatin1String("Count")));
        // With unequal counts there are no sure pairs, so only the count is told.
        for (size_t i = 0; i < one.size() && one.size() == other.size(); ++i)
            node.addIfDiffers(compareElements(*one[i], *other[i]));
    }
    return node;
}

KCmpDiffNode compareCells(const chart::Workbook *first, const chart::Workbook *second)
{
    if (!first || !second)
        return compareBool(first, second, QStringLiteral("hasCells"));
    KCmpDiffNode node(QStringLiteral("cells"));
    const QStringList sheets = first->sheetNames();
    node.addIfDiffers(leaf(QStringLiteral("sheets"), sheets.join(QLatin1Char(',')), second->sheetNames().join(QLatin1Char(','))));
    // Once the names or the order of the sheets differ, cells are left out, as they would be
    // looked up under names that the second workbook may not have.
    for (const QString &sheet : node.differs ? QStringList() : sheets) {
        // The larger size of both, so that cells which only one workbook reaches are compared as
        // well.
        const int rows = std::max(first->rowCount(sheet), second->rowCount(sheet)), columns = std::max(first->columnCount(sheet), second->columnCount(sheet));
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                const chart::Cell &one = first->cell(sheet, row, column), &other = second->cell(sheet, row, column);
                if (one.kind != other.kind || one.number != other.number || one.text != other.text)
                    node.addIfDiffers(leaf(chart::Range { sheet, row, column, row, column }.toFormula(), one.value() + one.text, other.value() + other.text));
            }
        }
    }
    return node;
}

}

KCmpDiffNode KCmpChart::compare() const
{
    KCmpDiffNode node(QStringLiteral("chart"));
    node.addIfDiffers(compareElements(first->shown(), second->shown()));
    node.addIfDiffers(compareCells(first->workbook().get(), second->workbook().get()));
    drawing::ShapeTree *one = first->userShapeTree(), *other = second->userShapeTree();
    const int drawn = one ? one->childCount() : 0;
    KCmpDiffNode shapes(QStringLiteral("userShapes"));
    shapes.addIfDiffers(compareInt(drawn, other ? other->childCount() : 0, QStringLiteral("shapeCount")));
    // Stops after the first shape that differs. A differing count keeps the loop from starting at
    // all, and so other is not used when it is null: with shapes only in one, shapeCount differs
    // already.
    for (int i = 0; i < drawn && !shapes.differs; ++i)
        shapes.addIfDiffers(KCmpShape { one->childAt(i), other->childAt(i) }.compare());
    node.addIfDiffers(shapes);
    return node;
}
