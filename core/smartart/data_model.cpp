/*
 * Keeps the points of a diagram as a tree of items and turns it into the data model's markup and
 * back. read() sorts points and connections by type, and TreeReader follows the connections from
 * the document point to build the tree; write() flattens it again and numbers the connections
 * afresh, so changes to the tree need no bookkeeping. Points and connections of the shapes, and
 * other children of the model, are carried along beside the tree. Changes name items by id and
 * return the id of the item to go on with, or a null string when nothing was done. setOutline()
 * rebuilds the tree from lines of text, reusing the items whose ids it finds.
 */
#include "core/smartart/data_model.h"

#include "core/text/text_services.h"

#include <QHash>
#include <QSet>
#include <QUuid>

#include <algorithm>

namespace drawing::smartart {

QString newId()
{
    return QUuid::createUuid().toString().toUpper();
}

// The same words always give the same id, unlike newId().
QString idFrom(const QString &words)
{
    return QUuid::createUuidV5(QUuid(), words).toString().toUpper();
}

// ---- One point ----

static Element emptyText()
{
    Element paragraph("a:p", {}, { Element("a:endParaRPr") });
    return Element("dgm:t", {}, { Element("a:bodyPr"), Element("a:lstStyle"), std::move(paragraph) });
}

static Element makePoint(const char *type, const QString &connection = {})
{
    Element point("dgm:pt", { { "modelId", newId() } }, { Element("dgm:prSet"), Element("dgm:spPr"), emptyText() });
    if (*type)
        point.set("type", QLatin1String(type));
    if (!connection.isNull())
        point.set("cxnId", connection);
    return point;
}

// Both transitions carry the same cxnId, which append() later uses as the id of the connection
// between the item and its parent.
Item Item::create(const QString &text)
{
    Item item;
    item.point = makePoint("");
    const QString connection = newId();
    item.before = makePoint("parTrans", connection);
    item.after = makePoint("sibTrans", connection);
    item.setText(text);
    return item;
}

void Item::setAssistant(bool assistant)
{
    point.set("type", assistant ? QStringLiteral("asst") : QString());
}

// Paragraphs are joined by line feeds and breaks within them become "\v": a paragraph "A" and one
// with "B", a break and "C" give "A\nB\vC". setText() reads the same signs.
QString textOf(const Element &point)
{
    const Element *body = point.child("dgm:t");
    QStringList lines;
    for (const Element &paragraph : body ? body->children : std::vector<Element>()) {
        if (paragraph.name != "a:p")
            continue;
        QString line;
        for (const Element &run : paragraph.children)
            line += run.name == "a:br" ? QStringLiteral("\v") : run.wholeText();
        lines.append(line);
    }
    return lines.join(QLatin1Char('\n'));
}

namespace {

/// Of a text, with its looks; the last one of each paragraph is a line feed.
struct Letter {
    QChar sign;
    const Element *look, *format; ///< of the run and of the paragraph; null for the usual ones
};

// The letters point into the given element, so it must outlive them and stay unchanged. There is
// at least one, the line feed of an empty text, so callers may take the first without asking.
std::vector<Letter> lettersOf(const Element &text)
{
    std::vector<Letter> letters;
    for (const Element &paragraph : text.children) {
        if (paragraph.name != "a:p")
            continue;
        const Element *format = paragraph.child("a:pPr"), *end = paragraph.child("a:endParaRPr"), *look = nullptr;
        for (const Element &run : paragraph.children) {
            const QString words = run.name == "a:br" ? QStringLiteral("\v") : run.wholeText();
            // A run without words doesn't change the look; the line feed takes that of the
            // paragraph's end, or else of the last words.
            look = words.isEmpty() ? look : run.child("a:rPr");
            for (const QChar sign : words)
                letters.push_back({ sign, look, format });
        }
        letters.push_back({ QLatin1Char('\n'), end ? end : look, format });
    }
    if (letters.empty())
        letters.push_back({ QLatin1Char('\n'), nullptr, nullptr });
    return letters;
}

}

// Compares old and new letters from both ends, keeps the looks of those that stay and gives new
// ones the look of their neighbour; the paragraphs are then built anew. The same text again
// changes nothing, not even the placeholder marks. The direction in "above" serves texts that have
// none of their own.
void Item::setText(const QString &text, TxReading above)
{
    if (text == this->text())
        return;
    Element *body = point.child("dgm:t");
    if (!body) {
        const auto end = std::find_if(
            point.children.begin(), point.children.end(), [](const Element &child) { return child.name == "dgm:extLst"; });
        body = &*point.children.insert(end, emptyText());
    }
    // A copy, because the letters point into it while the paragraphs of the body are removed and
    // rebuilt.
    const Element before = *body;
    const auto isToLeft = [above](const Element &words) { return txIsReadToLeft(words.wholeText(), [above] { return above; }); };
    const bool wasToLeft = isToLeft(before);
    const std::vector<Letter> old = lettersOf(before);
    const QString signs = text + QLatin1Char('\n');
    const int had = int(old.size()), has = signs.size(), shorter = std::min(had, has);
    // Both texts end in a line feed, so one letter at the end is common from the start. From "cat"
    // to "cart", first becomes 2 for "ca" and last 2 for "t" and the line feed, which leaves "r"
    // as typed. The limits in the loops keep the two ends from overlapping in the shorter text.
    int first = 0, last = 1; // letters that stay at both ends
    while (first < shorter - last && old[size_t(first)].sign == signs[first])
        ++first;
    while (last < shorter - first && old[size_t(had - last - 1)].sign == signs[has - last - 1])
        ++last;
    // Words that have little in common with the old ones are new, and look like their beginning.
    if (first + last < had / 2)
        first = last = 0;
    const bool goesOn = first > 0 && old[size_t(first - 1)].sign != QLatin1Char('\n');
    // Typed letters go on like the letter before them. At the start of a paragraph they take the
    // look of the one that follows instead, as the letter before belongs to another paragraph.
    const Letter &typed = old[size_t(goesOn ? first - 1 : std::min(first, had - 1))];

    body->removeChildren("a:p");
    Element paragraph("a:p");
    const Element *look = nullptr;
    for (int i = 0; i < has; ++i) {
        // The end is counted from behind: for "cart", letter 3 is old letter 4 - 5 + 3 = 2, the
        // "t".
        const Letter &like = i < first ? old[size_t(i)] : i >= has - last ? old[size_t(had - has + i)] : typed;
        if (paragraph.children.empty())
            paragraph.children.push_back(like.format ? *like.format : Element("a:pPr"));
        Element own = like.look ? *like.look : Element("a:rPr");
        // A look may move from a run to a paragraph's end or the other way, and the element's name
        // has to follow.
        own.name = signs[i] == QLatin1Char('\n') ? "a:endParaRPr" : "a:rPr";
        if (signs[i] == QLatin1Char('\n')) {
            paragraph.children.push_back(std::move(own));
            // Taken only after the push_back() above, which may move the children. The format is
            // in front because it is put in before any letter.
            Element &format = paragraph.children.front();
            const bool toLeft = isToLeft(paragraph);
            // A direction that is already given, to either side, is not overwritten.
            if (toLeft && format.attribute("rtl").isNull())
                format.set("rtl", QStringLiteral("1"));
            else if (!toLeft && wasToLeft) // the letters that turned it are gone
                format.set("rtl", {});
            body->children.push_back(std::exchange(paragraph, Element("a:p")));
        } else if (signs[i] == QLatin1Char('\v')) {
            paragraph.children.push_back(Element("a:br", {}, { std::move(own) }));
        } else {
            // Looks are compared by address, so neighbouring letters of one old run share a run
            // again. After the format or a break a new one is begun in any case.
            if (paragraph.children.back().name != "a:r" || like.look != look)
                paragraph.children.push_back(Element("a:r", {}, { std::move(own), Element("a:t") }));
            paragraph.children.back().children.back().text += signs[i];
        }
        look = like.look;
    }
    if (Element *properties = point.child("dgm:prSet")) {
        properties->set("phldr", {});
        properties->set("phldrT", {});
    }
}

// ---- Reading and writing ----

DataModel::DataModel()
{
    root.point = makePoint("doc");
    others = { Element("dgm:bg"), Element("dgm:whole") };
}

namespace {

// A connection from a parent to a child; before and after are the ids of the two transitions.
struct Connection {
    int order;
    QString to, before, after;
};

struct TreeReader {
    QHash<QString, Element> points;
    QHash<QString, std::vector<Connection>> connections;
    QSet<QString> used;

    // Goes down from the item and takes each point once. Children follow srcOrd, and equal numbers
    // keep the order of the file. A point beyond the limits, or already used, is left out together
    // with what hangs below it there.
    void fill(Item &item, int level)
    {
        std::vector<Connection> own = connections.value(item.id());
        std::stable_sort(own.begin(), own.end(), [](const Connection &a, const Connection &b) { return a.order < b.order; });
        for (const Connection &connection : own) {
            const Element point = points.value(connection.to);
            // A point that stands in two places would never end.
            if (point.isNull() || level >= DataModel::MostLevels || used.contains(connection.to)
                || used.size() >= DataModel::MostPoints)
                continue;
            used.insert(connection.to);
            Item child = Item::create();
            child.point = point;
            for (const auto &[transition, id] : { std::pair(&child.before, connection.before), std::pair(&child.after, connection.after) }) {
                // A transition that the file lacks gets an id made from that of its point and the
                // transition's type, so that every reading gives it the same one.
                if (points.contains(id))
                    *transition = points.value(id);
                else
                    transition->set("modelId", idFrom(connection.to + transition->attribute("type")));
            }
            fill(child, level + 1);
            item.children.push_back(std::move(child));
        }
    }
};

// Writes each child with its transitions before those below it. The order comes from the place in
// the list, counted from 0, whatever the file said earlier.
void append(const Item &item, Element &points, Element &connections)
{
    int order = 0;
    for (const Item &child : item.children) {
        const QString connection = child.before.attribute("cxnId");
        points.children.push_back(child.point);
        points.children.push_back(child.before);
        points.children.push_back(child.after);
        // The transition after may have come with another connection's id; the one before decides
        // for all three.
        points.children.back().set("cxnId", connection);
        connections.children.push_back(Element("dgm:cxn",
            { { "modelId", connection }, { "srcId", item.id() }, { "destId", child.id() },
                { "srcOrd", QString::number(order++) }, { "destOrd", QStringLiteral("0") },
                { "parTransId", child.before.attribute("modelId") }, { "sibTransId", child.after.attribute("modelId") } }));
        append(child, points, connections);
    }
}

}

/// Others show any drawing that is named anywhere in the data. Whoever writes these names the one that belongs to them.
static void forgetDrawings(Element &element)
{
    const auto isName = [](const Element &child) { return child.name.endsWith("dataModelExt"); };
    element.children.erase(std::remove_if(element.children.begin(), element.children.end(), isName), element.children.end());
    std::for_each(element.children.begin(), element.children.end(), forgetDrawings);
}

// Returns false before changing anything if the markup isn't a data model with a list of points,
// and false as well if there is no document point.
bool DataModel::read(const QByteArray &markup)
{
    Element model = Element::parse(markup);
    forgetDrawings(model);
    const Element *points = model.child("dgm:ptLst");
    if (model.name != "dgm:dataModel" || !points)
        return false;
    TreeReader tree;
    shapes.clear();
    others.clear();
    Element document;
    for (const Element &point : points->children) {
        const QString type = point.attribute("type");
        if (type == QLatin1String("pres"))
            shapes.push_back(point);
        else if (type == QLatin1String("doc") && document.isNull())
            document = point;
        else
            tree.points.insert(point.attribute("modelId"), point);
    }
    const Element *connections = model.child("dgm:cxnLst");
    std::vector<Element> ofShapes;
    for (const Element &connection : connections ? connections->children : std::vector<Element>()) {
        const QString type = connection.attribute("type");
        // A connection without a type is one between parent and child, as is "parOf". The others
        // concern the shapes and are kept apart.
        if (!type.isEmpty() && type != QLatin1String("parOf"))
            ofShapes.push_back(connection);
        else
            tree.connections[connection.attribute("srcId")].push_back({ connection.integer("srcOrd"),
                connection.attribute("destId"), connection.attribute("parTransId"), connection.attribute("sibTransId") });
    }
    setShapeConnections(std::move(ofShapes));
    for (const Element &child : model.children) {
        if (child.name != "dgm:ptLst" && child.name != "dgm:cxnLst")
            others.push_back(child);
    }
    if (document.isNull())
        return false;
    root = Item();
    root.point = document;
    // Counts the root as used, so that a connection leading back to it isn't followed.
    tree.used.insert(root.id());
    tree.fill(root, 0);
    return true;
}

// Keeps to the order points, connections, others, with the tree's own before those of the shapes.
QByteArray DataModel::write() const
{
    Element points("dgm:ptLst", {}, { root.point }), connections("dgm:cxnLst");
    append(root, points, connections);
    points.children.insert(points.children.end(), shapes.begin(), shapes.end());
    connections.children.insert(connections.children.end(), m_connections.begin(), m_connections.end());
    Element model("dgm:dataModel", {}, { std::move(points), std::move(connections) });
    model.children.insert(model.children.end(), others.begin(), others.end());
    return model.document();
}

// ---- Finding ----

void DataModel::setShapeConnections(std::vector<Element> connections)
{
    m_connections = std::move(connections);
    // Points into m_connections, so the vector must already be in its final place; sorting
    // pointers leaves the order that write() uses untouched.
    std::vector<const Element *> shown;
    for (const Element &connection : m_connections) {
        if (connection.attribute("type") == QLatin1String("presOf"))
            shown.push_back(&connection);
    }
    std::stable_sort(shown.begin(), shown.end(), [](const Element *a, const Element *b) { return a->integer("destOrd") < b->integer("destOrd"); });
    m_shownBy.clear();
    for (const Element *connection : shown)
        m_shownBy[connection->attribute("destId")].append(connection->attribute("srcId"));
}

QStringList DataModel::hidden() const
{
    // Without connections of shapes nothing is known about what is shown, so no point is reported
    // rather than every one.
    if (m_connections.empty())
        return {};
    QSet<QString> shown;
    for (const QStringList &points : m_shownBy)
        shown.unite(QSet<QString>(points.begin(), points.end()));
    QStringList hidden;
    for (const OutlineLine &line : outline()) {
        if (!shown.contains(line.id))
            hidden.append(line.id);
    }
    return hidden;
}

// Searches depth first. Parent and index are set only when the item is found; callers must not use
// them otherwise.
static Item *findIn(Item &item, const QString &id, Item **parent, int *index)
{
    for (size_t i = 0; i < item.children.size(); ++i) {
        Item &child = item.children[i];
        if (child.id() == id) {
            *parent = &item;
            *index = int(i);
            return &child;
        }
        if (Item *found = findIn(child, id, parent, index))
            return found;
    }
    return nullptr;
}

// The root is found too, though it has no parent or siblings: parent() and siblings() give null
// for it. Pointers from these methods lead into vectors, so adding or removing items can make them
// invalid.
Item *DataModel::find(const QString &id)
{
    Item *parent = nullptr;
    int index = 0;
    return root.id() == id ? &root : findIn(root, id, &parent, &index);
}

Item *DataModel::parent(const QString &id)
{
    Item *parent = nullptr;
    int index = 0;
    return findIn(root, id, &parent, &index) ? parent : nullptr;
}

std::vector<Item> *DataModel::siblings(const QString &id, int *index)
{
    Item *parent = nullptr;
    int place = 0;
    if (!findIn(root, id, &parent, &place))
        return nullptr;
    if (index)
        *index = place;
    return &parent->children;
}

// The item itself isn't counted, so the root doesn't add to count().
static int countIn(const Item &item)
{
    int count = int(item.children.size());
    for (const Item &child : item.children)
        count += countIn(child);
    return count;
}

int DataModel::count() const
{
    return countIn(root);
}

// ---- Changes ----

/// It goes on like its neighbour: texts keep their format.
static Item createLike(const Item &neighbour)
{
    Item item = Item::create();
    if (const Element *text = neighbour.point.child("dgm:t")) {
        *item.point.child("dgm:t") = *text;
        // Emptying the copied text leaves one paragraph with the neighbour's format. Ids and the
        // other properties are the new item's own.
        item.setText({});
    }
    return item;
}

static QString insertAt(std::vector<Item> &list, int index)
{
    // The neighbour is the item before the new place, or the first one when inserting at the
    // front. The new item is complete before the insertion, which may move the neighbour.
    Item item = list.empty() ? Item::create() : createLike(list[size_t(std::clamp(index - 1, 0, int(list.size()) - 1))]);
    const QString id = item.id();
    list.insert(list.begin() + index, std::move(item));
    return id;
}

// An id that isn't found, or the root's, adds at the end of the top level; addBefore() then adds
// at its beginning.
QString DataModel::addAfter(const QString &id)
{
    int index = 0;
    std::vector<Item> *list = siblings(id, &index);
    return list ? insertAt(*list, index + 1) : insertAt(root.children, int(root.children.size()));
}

QString DataModel::addBefore(const QString &id)
{
    int index = 0;
    std::vector<Item> *list = siblings(id, &index);
    return list ? insertAt(*list, index) : insertAt(root.children, 0);
}

QString DataModel::addBelow(const QString &id, bool assistant)
{
    Item *item = find(id);
    if (!item)
        return {};
    const QString made = insertAt(item->children, int(item->children.size()));
    item->children.back().setAssistant(assistant);
    return made;
}

QString DataModel::addAbove(const QString &id)
{
    int index = 0;
    std::vector<Item> *list = siblings(id, &index);
    if (!list)
        return {};
    Item above = Item::create();
    const QString made = above.id();
    // The new item takes the old one's place and "above" now holds the old one, which goes below
    // it. That is why the new id was noted before.
    std::swap(above, (*list)[size_t(index)]);
    (*list)[size_t(index)].children.push_back(std::move(above));
    return made;
}

// What was below the item moves up into its place. The result is the item to go on with: the first
// of those, or else the item before, or the one that followed if there was none before, or the
// parent when the list is empty.
QString DataModel::remove(const QString &id)
{
    int index = 0;
    std::vector<Item> *list = siblings(id, &index);
    if (!list)
        return {};
    const QString parent = this->parent(id)->id();
    std::vector<Item> below = std::move((*list)[size_t(index)].children);
    list->erase(list->begin() + index);
    list->insert(list->begin() + index, std::make_move_iterator(below.begin()), std::make_move_iterator(below.end()));
    if (list->empty())
        return parent;
    // Moving the items out leaves "below" with its old size, so empty() still tells whether there
    // were any. Removing B from A, B, C gives A; if B had D and E below it, the list is A, D, E, C
    // and the result D.
    return (*list)[size_t(std::clamp(index - (below.empty() ? 1 : 0), 0, int(list->size()) - 1))].id();
}

// Puts the item right behind its former parent, where it is no longer an assistant; siblings that
// followed it stay with that parent. At the top level the parent is the root, which has no
// siblings, and nothing happens.
QString DataModel::promote(const QString &id)
{
    Item *above = parent(id);
    int index = 0, place = 0;
    std::vector<Item> *list = siblings(id, &index);
    std::vector<Item> *target = above ? siblings(above->id(), &place) : nullptr;
    if (!target)
        return {};
    Item item = std::move((*list)[size_t(index)]);
    item.setAssistant(false);
    // Has to come before the insertion: the list belongs to the parent, which is itself an item of
    // the target and may be moved when that grows.
    list->erase(list->begin() + index);
    target->insert(target->begin() + place + 1, std::move(item));
    return id;
}

// Makes the item the last child of the sibling before it, so the first of a list can't be demoted.
QString DataModel::demote(const QString &id)
{
    int index = 0;
    std::vector<Item> *list = siblings(id, &index);
    if (!list || index == 0)
        return {};
    Item item = std::move((*list)[size_t(index)]);
    list->erase(list->begin() + index);
    (*list)[size_t(index - 1)].children.push_back(std::move(item));
    return id;
}

QString DataModel::move(const QString &id, int places)
{
    int index = 0;
    std::vector<Item> *list = siblings(id, &index);
    const int target = index + places;
    if (!list || target < 0 || target >= int(list->size()) || !places)
        return {};
    Item item = std::move((*list)[size_t(index)]);
    list->erase(list->begin() + index);
    // The target counts in the list without the item, which is also its final place: B moved by 2
    // in A, B, C, D leaves A, C, D, and inserting at 3 gives A, C, D, B.
    list->insert(list->begin() + target, std::move(item));
    return id;
}

// ---- Outline ----

/// A point is one line, whatever paragraphs it has.
static QString oneLine(QString text)
{
    // One sign replaces one other, so positions stay the same; withParagraphsOf() relies on that.
    return text.replace(QLatin1Char('\n'), QLatin1Char('\v'));
}

/// A line with the breaks between paragraphs that the point had before and after what was changed.
static QString withParagraphsOf(const QString &old, const QString &line)
{
    // Only the middle comes from the line, both ends from the old text: "one\ntwo" and the line
    // "one\vtwo!" have 7 signs in common, so the result is "one\ntwo!". A break within the changed
    // part stays a "\v".
    const QString before = oneLine(old);
    const int shorter = std::min(before.size(), line.size());
    const int first = int(std::mismatch(line.begin(), line.begin() + shorter, before.begin()).first - line.begin());
    int last = 0;
    while (last < shorter - first && before[before.size() - last - 1] == line[line.size() - last - 1])
        ++last;
    return old.left(first) + line.mid(first, line.size() - first - last) + old.right(last);
}

static void outlineOf(const Item &item, int level, std::vector<OutlineLine> &lines)
{
    for (const Item &child : item.children) {
        lines.push_back({ level, oneLine(child.text()), child.id() });
        outlineOf(child, level + 1, lines);
    }
}

std::vector<OutlineLine> DataModel::outline() const
{
    std::vector<OutlineLine> lines;
    outlineOf(root, 0, lines);
    return lines;
}

// Takes the tree apart into single items by id. Those below are collected first, as their parent's
// list is cleared before it is stored.
static void collect(std::vector<Item> &from, QHash<QString, Item> &all)
{
    for (Item &item : from) {
        const QString id = item.id();
        collect(item.children, all);
        item.children.clear();
        all.insert(id, std::move(item));
    }
}

/// Whoever pastes a new list over the old one, or words that stood elsewhere, means the same people by the same names.
static void findAgain(std::vector<OutlineLine> &lines, const std::vector<OutlineLine> &now, const std::vector<OutlineLine> &earlier)
{
    QHash<QString, QString> texts;
    for (const OutlineLine &point : now)
        texts.insert(point.id, point.text);
    for (OutlineLine &line : lines) {
        // A line whose own point has words at present is an edit of that point and keeps its id.
        // Only lines with new ids, or at points that are empty so far, are looked up.
        if (line.text.isEmpty() || !texts.value(line.id).isEmpty())
            continue;
        for (const auto *points : { &now, &earlier }) {
            const auto meant = std::find_if(points->begin(), points->end(), [&](const OutlineLine &point) {
                // A point is free if no line with words claims it. If p1 was "Ann" and the lines
                // are now p1 without words and p2 with "Ann", the second line gets p1 and the
                // empty one p2, so the item moves along with its words.
                return point.text == line.text && std::none_of(lines.begin(), lines.end(), [&](const OutlineLine &own) { return own.id == point.id && !own.text.isEmpty(); });
            });
            if (meant == points->end())
                continue;
            // The words alone may have been cut: their line stays as an empty one.
            const auto left = std::find_if(lines.begin(), lines.end(), [&](const OutlineLine &own) { return own.id == meant->id; });
            if (left != lines.end())
                left->id = line.id;
            line.id = meant->id;
            break;
        }
    }
}

void DataModel::setOutline(std::vector<OutlineLine> lines, const std::vector<OutlineLine> &earlier)
{
    // Has to run while the tree is whole, as it compares the lines with the present outline. Items
    // that no line asks for afterwards are dropped with "old".
    findAgain(lines, outline(), earlier);
    QHash<QString, Item> old;
    collect(root.children, old);
    root.children.clear();
    // Its size is the depth of the next line, whatever numbers the levels have. Levels 0, 2, 2, 1
    // give one item with three below it, side by side.
    std::vector<int> above; // levels of the lines that the next one may lie below
    TxReading reading = TxReading::Unknown;
    for (const OutlineLine &line : lines) {
        // Where levels are left out, all lines of the deeper one close up together: they stay side by side.
        while (!above.empty() && above.back() >= line.level)
            above.pop_back();
        std::vector<Item> *list = &root.children;
        // Lines beyond the deepest level allowed are put side by side on that level.
        for (size_t level = 0; level < std::min(above.size(), size_t(MostLevels - 1)); ++level)
            list = &list->back().children;
        above.push_back(line.level);
        // Taking the item out lets an id count once: a second line with the same id gets a new
        // item, formatted like the sibling before it. New items have ids of their own, not those
        // of their lines.
        Item item = old.contains(line.id) ? old.take(line.id) : list->empty() ? Item::create() : createLike(list->back());
        // An unchanged line leaves its item alone, with formats and paragraphs as they were.
        if (oneLine(item.text()) != line.text)
            item.setText(withParagraphsOf(item.text(), line.text), reading);
        // Remembered for later lines without a direction of their own, such as numbers. Once it is
        // to the left it stays so; to the right is set only while nothing is known yet.
        if (txIsReadToLeft(line.text, [=] { return reading; }))
            reading = TxReading::ToLeft;
        else if (reading == TxReading::Unknown && !line.text.isEmpty())
            reading = TxReading::ToRight;
        list->push_back(std::move(item));
    }
}

}
