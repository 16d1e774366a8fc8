/*
 * Adapts the markup around a workbook's cells to cells that have changed: joined cells, number
 * formats, hidden sheets and defined names. uncoverCells works on the caller's tree, while the
 * other exported functions parse bytes, change the tree and write it out again, with null bytes as
 * the answer when the markup can't be read. Elements are found at any depth by their name without
 * its prefix.
 */
#include "core/chart/around_cells.h"

#include "core/chart/markup_node.h"

#include <QRegularExpression>

namespace chart {

/// Files choose the prefix.
static bool isNamed(const Node &node, std::initializer_list<const char *> names)
{
    // Without a colon indexOf gives -1, so that mid(0) keeps the whole name: "x:sheet" and "sheet"
    // both become "sheet".
    const QByteArray name = node.name().mid(node.name().indexOf(':') + 1);
    return std::any_of(names.begin(), names.end(), [&](const char *each) { return name == each; });
}

/// In their order, and also inside of alternatives: nobody knows which one others take.
static std::vector<Node *> allNamed(const Node &root, std::initializer_list<const char *> names)
{
    std::vector<Node *> found;
    for (const auto &child : root.children()) {
        if (isNamed(*child, names))
            found.push_back(child.get());
        const std::vector<Node *> inside = allNamed(*child, names);
        found.insert(found.end(), inside.begin(), inside.end());
    }
    return found;
}

static void removeAll(Node &root, const std::function<bool(const Node &)> &isIt)
{
    eachNode(root, [&](Node &node) { node.removeIf(isIt); });
}

/// Not told twice, as for programs that know more.
static bool isPlain(const Node &root, const char *name)
{
    const std::vector<Node *> all = allNamed(root, { name });
    // One that lies deeper than right below the root fails like a second one, since it may stand
    // in an alternative.
    return all.empty() || (all.size() == 1 && std::any_of(root.children().begin(), root.children().end(), [&](const auto &child) { return child.get() == all[0]; }));
}

/// Whether a format writes figures of its own beside or instead of the number.
static bool hasFigures(const QString &format)
{
    // Brackets go first, as their digits are never shown: "[>=100]0.0" becomes "0.0", which has no
    // figure of its own. A 0 is a place for a digit and counts only in quotes or behind one of the
    // signs that make it literal.
    static const QRegularExpression condition(QStringLiteral("\\[[^\\]]*\\]")), ownLetters(QStringLiteral("\"[^\"]*\\d[^\"]*\"|[\\\\_*!]\\d|[1-9]"));
    return QString(format).remove(condition).contains(ownLetters);
}

static void removeNumbers(Node &root)
{
    for (Node *look : allNamed(root, { "dxf" }))
        look->removeIf([](const Node &child) { return isNamed(child, { "numFmt" }) && hasFigures(child.attribute("formatCode")); });
}

/// Whether there is something to see, but in the first cell. left: what is left of the patience for files that ask thousands of times.
static bool hidesCells(const std::map<std::pair<int, int>, Cell> &cells, const Range &range, int *left)
{
    // The map is sorted by row and then by column, so this walks through whole rows and has to
    // test the column of each cell. Cells beside the range use up patience as well, and once that
    // is gone the answer is true, which takes the cells apart.
    for (auto cell = cells.lower_bound({ range.top, range.left }); cell != cells.end() && cell->first.first <= range.bottom; ++cell) {
        const auto &[row, column] = cell->first;
        const bool isInside = column >= range.left && column <= range.right && (row > range.top || column > range.left);
        if (--*left < 0 || (isInside && cell->second.kind != Cell::Empty && !cell->second.value().trimmed().isEmpty()))
            return true;
    }
    return range.isEmpty();
}

void uncoverCells(Node &sheet, const std::map<std::pair<int, int>, Cell> &cells)
{
    int left = 10000000; // some tenths of a second
    removeAll(sheet, [&](const Node &node) { return isNamed(node, { "mergeCell" }) && hidesCells(cells, Range::parse(node.attribute("ref")), &left); });
    // Has to follow the first pass, which may have emptied the list just now.
    removeAll(sheet, [](const Node &node) { return isNamed(node, { "mergeCells" }) && node.children().empty(); });
    for (Node *joined : allNamed(sheet, { "mergeCells" }))
        joined->removeAttribute("count");
    removeNumbers(sheet);
}

QByteArray withoutOtherNumbers(const QByteArray &styles)
{
    const auto root = Node::parse(styles);
    if (!root || !isPlain(*root, "numFmts") || !isPlain(*root, "cellXfs"))
        return {};
    removeNumbers(*root);
    return root->toMarkup();
}

QByteArray withSheetsShown(const QByteArray &book, const std::function<bool(const QString &id)> &isChanged)
{
    const auto root = Node::parse(book);
    if (!root || !isPlain(*root, "sheets"))
        return {};
    const std::vector<Node *> sheets = allNamed(*root, { "sheet" });
    int first = -1;
    std::vector<bool> areChanged;
    for (Node *sheet : sheets) {
        // Asked for each sheet, also behind the first hit, because the views below look up any
        // position in areChanged.
        areChanged.push_back(isChanged(sheet->attribute("r:id")));
        if (!areChanged.back())
            continue;
        sheet->removeAttribute("state");
        first = first < 0 ? int(areChanged.size()) - 1 : first;
    }
    std::vector<Node *> views = allNamed(*root, { "workbookView" });
    // Without a view the book opens with its first sheet, so one is needed only when the first
    // changed sheet stands further behind.
    if (views.empty() && first > 0) {
        if (!root->is("workbook")) // with a prefix of its own: nothing finds its place there
            return {};
        views.push_back(root->make("bookViews/workbookView"));
    }
    for (Node *view : views) {
        const int shown = view->attribute("activeTab").toInt();
        // A view that already shows a changed sheet stays. With sheets 1 and 2 of three changed,
        // first is 1: a view on 2 is kept, one on 0 or 7 goes to 1.
        if (first >= 0 && (shown < 0 || shown >= int(areChanged.size()) || !areChanged[size_t(shown)]))
            view->setAttribute("activeTab", QString::number(first));
    }
    return root->toMarkup();
}

QByteArray withNames(const QByteArray &book, const std::function<QString(const QString &name, const QString &sheet)> &meaning, bool isOutdated)
{
    const auto root = Node::parse(book);
    if (!root)
        return {};
    const std::vector<Node *> sheets = allNamed(*root, { "sheet" }), rules = allNamed(*root, { "calcPr" });
    for (Node *name : allNamed(*root, { "definedName" })) {
        const size_t owner = size_t(name->attribute("localSheetId").toInt());
        // A missing attribute would read as 0, the first sheet, hence the test for empty. A
        // negative number turns into a huge size_t and fails the comparison.
        const bool isOwned = !name->attribute("localSheetId").isEmpty() && owner < sheets.size();
        if (const QString meant = meaning(name->attribute("name"), isOwned ? sheets[owner]->attribute("name") : QString()); !meant.isEmpty())
            name->setText(meant);
    }
    if (isOutdated && (!rules.empty() || root->is("workbook")))
        (rules.empty() ? root->make("calcPr") : rules[0])->setAttribute("fullCalcOnLoad", "1");
    return root->toMarkup();
}

}
