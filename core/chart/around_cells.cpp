#include "core/chart/around_cells.h"

#include "core/chart/markup_node.h"

namespace chart {

constexpr int MostSteps = 10000000; // some tenths of a second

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

/// Whether there is something to see, but in the first cell. left: what is left of the patience for files that ask thousands of times.
static bool hidesCells(const std::map<std::pair<int, int>, Cell> &cells, const Range &range, int *left)
{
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
    int left = MostSteps;
    removeAll(sheet, [&](const Node &node) { return isNamed(node, { "mergeCell" }) && hidesCells(cells, Range::parse(node.attribute("ref")), &left); });
    removeAll(sheet, [](const Node &node) { return (isNamed(node, { "mergeCells" }) && node.children().empty()) || isNamed(node, { "controls", "oleObjects", "picture" }); });
    for (Node *joined : allNamed(sheet, { "mergeCells" }))
        joined->removeAttribute("count");
    removeNumbers(sheet);
    for (Node *view : allNamed(sheet, { "sheetView" })) {
        view->removeAttribute("topLeftCell");
    }
    for (Node *pane : allNamed(sheet, { "pane" })) {
        if (pane->attribute("state").startsWith(QLatin1String("frozen")))
            pane->setAttribute("topLeftCell", Range::columnName(pane->attribute("xSplit").toInt()) + QString::number(pane->attribute("ySplit").toInt() + 1));
    }
}

QByteArray besideCells(const QByteArray &drawing, const std::map<std::pair<int, int>, Cell> &cells)
{
    const auto root = Node::parse(drawing);
    if (!root)
        return {};
    // Members of groups, free forms and diagrams may lie outside of their frame.
    removeAll(*root, [](const Node &node) {
        return isNamed(node, { "grpSp", "contentPart" }) || (isNamed(node, { "sp", "graphicFrame" }) && !allNamed(node, { "custGeom", "relIds" }).empty());
    });
    const auto isAnchor = [](const Node &node) { return isNamed(node, { "oneCellAnchor", "twoCellAnchor", "absoluteAnchor" }); };
    removeAll(*root, [&](const Node &node) {
        return isAnchor(node) && (allNamed(node, { "graphicFrame", "sp", "pic", "cxnSp" }).empty() || allNamed(node, { "from" }).empty());
    });
    // Texts grow downwards alone.
    for (Node *body : allNamed(*root, { "bodyPr" })) {
        for (const char *name : { "rot", "vert", "upright", "anchorCtr", "lIns", "tIns", "rIns", "bIns" })
            body->removeAttribute(name);
        for (const auto &[name, value] : { std::pair("wrap", "square"), std::pair("anchor", "t"), std::pair("vertOverflow", "clip"), std::pair("horzOverflow", "clip") })
            body->setAttribute(name, value);
    }
    for (Node *place : allNamed(*root, { "xfrm" }))
        place->removeAttribute("rot");
    int left = MostSteps;
    const int rows = cells.empty() ? 0 : cells.rbegin()->first.first + 1;
    for (Node *anchor : allNamed(*root, { "oneCellAnchor", "twoCellAnchor" })) {
        anchor->removeAttribute("editAs"); // else others take its size from elsewhere
        const std::vector<Node *> row = allNamed(*anchor, { "row" }), column = allNamed(*anchor, { "col" });
        const bool hasEnd = isNamed(*anchor, { "twoCellAnchor" }) && row.size() == 2 && column.size() == 2;
        const Range under { {}, row.empty() ? 0 : row[0]->text().toInt(), column.empty() ? 0 : column[0]->text().toInt(),
            hasEnd ? row[1]->text().toInt() : Workbook::MostRows, hasEnd ? column[1]->text().toInt() : Workbook::MostColumns };
        const auto first = cells.find({ under.top, under.left });
        const bool coversFirst = first != cells.end() && first->second.kind != Cell::Empty;
        for (Node *each : coversFirst || hidesCells(cells, under, &left) ? row : std::vector<Node *>())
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
