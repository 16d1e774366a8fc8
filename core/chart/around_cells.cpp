#include "core/chart/around_cells.h"

#include "core/chart/markup_node.h"

namespace chart {

/// Files choose the prefix.
static bool isNamed(const Node &node, std::initializer_list<const char *> names)
{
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
    return all.empty() || (all.size() == 1 && std::any_of(root.children().begin(), root.children().end(), [&](const auto &child) { return child.get() == all[0]; }));
}

static void removeNumbers(Node &root)
{
    for (Node *look : allNamed(root, { "dxf" }))
        look->removeIf([](const Node &child) { return isNamed(child, { "numFmt" }); });
}

void uncoverCells(Node &sheet, const std::map<std::pair<int, int>, Cell> &cells)
{
    int left = 10000000; // some tenths of a second; a file may join the same cells thousands of times
    const auto hidesCells = [&](const Range &joined) {
        for (auto cell = cells.lower_bound({ joined.top, joined.left + 1 }); cell != cells.end() && cell->first.first <= joined.bottom; ++cell) {
            const int column = cell->first.second;
            if (--left < 0 || (column >= joined.left && column <= joined.right && cell->second.kind != Cell::Empty))
                return true;
        }
        return joined.isEmpty();
    };
    removeAll(sheet, [&](const Node &node) { return isNamed(node, { "mergeCell" }) && hidesCells(Range::parse(node.attribute("ref"))); });
    removeAll(sheet, [](const Node &node) { return (isNamed(node, { "mergeCells" }) && node.children().empty()) || isNamed(node, { "controls", "oleObjects", "picture" }); });
    for (Node *joined : allNamed(sheet, { "mergeCells" }))
        joined->removeAttribute("count");
    removeNumbers(sheet);
    for (Node *view : allNamed(sheet, { "sheetView" })) {
        view->removeAttribute("tabSelected");
        view->removeAttribute("topLeftCell");
    }
    for (Node *pane : allNamed(sheet, { "pane" })) {
        if (pane->attribute("state").startsWith(QLatin1String("frozen")))
            pane->setAttribute("topLeftCell", Range::columnName(pane->attribute("xSplit").toInt()) + QString::number(pane->attribute("ySplit").toInt() + 1));
    }
}

QByteArray besideCells(const QByteArray &drawing, int rows, int columns)
{
    const auto root = Node::parse(drawing);
    if (!root)
        return {};
    removeAll(*root, [](const Node &node) {
        return isNamed(node, { "sp", "cxnSp", "grpSp", "pic", "contentPart" }) || (isNamed(node, { "graphicFrame" }) && !allNamed(node, { "relIds" }).empty());
    });
    const auto isAnchor = [](const Node &node) { return isNamed(node, { "oneCellAnchor", "twoCellAnchor", "absoluteAnchor" }); };
    removeAll(*root, [&](const Node &node) { return isAnchor(node) && (allNamed(node, { "graphicFrame" }).empty() || allNamed(node, { "from" }).empty()); });
    for (Node *anchor : allNamed(*root, { "oneCellAnchor", "twoCellAnchor" })) {
        const std::vector<Node *> row = allNamed(*anchor, { "row" }), column = allNamed(*anchor, { "col" });
        if (row.empty() || column.empty() || row[0]->text().toInt() >= rows || column[0]->text().toInt() >= columns)
            continue;
        for (Node *each : row)
            each->setText(QString::number(std::max(0, each->text().toInt()) + rows));
    }
    return root->toMarkup();
}

QByteArray withHiddenNotes(const QByteArray &oldDrawing)
{
    const auto root = Node::parse(QByteArray(oldDrawing).replace("<br>", "<br/>")); // some programs never end it
    if (!root)
        return {};
    root->removeIf([](const Node &child) {
        const std::vector<Node *> kinds = allNamed(child, { "ClientData" });
        const bool isNote = !kinds.empty() && std::all_of(kinds.begin(), kinds.end(), [](const Node *kind) { return kind->attribute("ObjectType") == QLatin1String("Note"); });
        return !isNote && !isNamed(child, { "shapelayout", "shapetype" });
    });
    for (Node *note : allNamed(*root, { "shape" }))
        note->setAttribute("style", "visibility:hidden");
    removeAll(*root, [](const Node &node) { return isNamed(node, { "Visible" }); });
    return root->toMarkup();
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
        areChanged.push_back(isChanged(sheet->attribute("r:id")));
        if (!areChanged.back())
            continue;
        sheet->removeAttribute("state");
        first = first < 0 ? int(areChanged.size()) - 1 : first;
    }
    std::vector<Node *> views = allNamed(*root, { "workbookView" });
    if (views.empty() && first > 0) {
        if (!root->is("workbook")) // with a prefix of its own: nothing finds its place there
            return {};
        views.push_back(root->make("bookViews/workbookView"));
    }
    for (Node *view : views) {
        const int shown = view->attribute("activeTab").toInt();
        if (first >= 0 && (shown < 0 || shown >= int(areChanged.size()) || !areChanged[size_t(shown)]))
            view->setAttribute("activeTab", QString::number(first));
    }
    return root->toMarkup();
}

}
