/*
 * Redraws a diagram's stored drawing after its points have changed, so that shapes keep the look
 * and pattern they had. Grower ties the old shapes to their points, finds for new points an old
 * one to take after, and moves siblings from the lowest level upwards. Redrawing lays the diagram
 * out again with these places, then builds each shape from a copy of an old one or, for new kinds,
 * from a freshly painted one, and writes the words last. Places here are in EMU, while the layout
 * takes and gives millimetres. Parts point into the old tree and items into the models, so these
 * must outlive both classes.
 */
#include "core/smartart/grown_drawing.h"

#include "core/base/units.h"
#include "core/drawing/angle.h"
#include "core/smartart/drawn_words.h"
#include "core/smartart/spread.h"
#include "core/smartart/turned_place.h"

#include <QLineF>
#include <QSet>

#include <algorithm>
#include <cmath>

namespace drawing::smartart {

namespace {


/// As it is seen: turned shapes have their sides swapped. Null for shapes without a place.
QRectF placeOf(const Element &drawn)
{
    const Element *look = drawn.child("dsp:spPr"), *place = look ? look->child("a:xfrm") : nullptr;
    const Element *offset = place ? place->child("a:off") : nullptr, *size = place ? place->child("a:ext") : nullptr;
    if (!offset || !size)
        return {};
    // The file stores the place as it is before turning, so moveTo has to swap the sides back
    // before it writes.
    const QRectF own(offset->number("x"), offset->number("y"), size->number("cx"), size->number("cy"));
    return liesOnSide(place->number("rot") / Angle::PerDegree) ? transposed(own) : own;
}

// Carries a place along when the area around it changes. From an area at 10 with width 20 to one
// at 100 with width 40, a place at 20 with width 10 goes to 100 + (20 - 10) * 2 = 120 and gets
// width 20. An area without width or height has no scale, so there the factor is 1 and the place
// is just shifted.
QRectF mapped(const QRectF &place, const QRectF &from, const QRectF &to)
{
    const double x = from.width() > 0 ? to.width() / from.width() : 1, y = from.height() > 0 ? to.height() / from.height() : 1;
    return { to.left() + (place.left() - from.left()) * x, to.top() + (place.top() - from.top()) * y, place.width() * x, place.height() * y };
}

void set(Element &element, const char *name, double value)
{
    // EMU are whole numbers in the markup, so fractions from scaling must not get there.
    element.set(name, QString::number(qRound64(value)));
}

void setPlace(Element &transform, const QRectF &place)
{
    set(transform.ensureFirst("a:off"), "x", place.x());
    set(*transform.child("a:off"), "y", place.y());
    // The format wants a:ext after a:off. The children are looked up again for each value, since
    // adding one may move the others in memory.
    if (!transform.child("a:ext"))
        transform.children.push_back(Element("a:ext"));
    set(*transform.child("a:ext"), "cx", place.width());
    set(*transform.child("a:ext"), "cy", place.height());
}

/// With its text's area and the space around the words.
void moveTo(Element &drawn, const QRectF &place)
{
    // Read before setPlace overwrites it; the text's area and the margins below are scaled by the
    // change from this place to the new one. The shape must have a dsp:spPr with an a:xfrm.
    const QRectF before = placeOf(drawn);
    Element &transform = *drawn.child("dsp:spPr")->child("a:xfrm");
    setPlace(transform, liesOnSide(transform.number("rot") / Angle::PerDegree) ? transposed(place) : place);
    if (Element *text = drawn.child("dsp:txXfrm"); text && text->child("a:off") && text->child("a:ext")) {
        const Element &offset = *text->child("a:off"), &size = *text->child("a:ext");
        setPlace(*text, mapped({ offset.number("x"), offset.number("y"), size.number("cx"), size.number("cy") }, before, place));
    }
    Element *body = drawn.child("dsp:txBody"), *properties = body ? body->child("a:bodyPr") : nullptr;
    // An empty old place would mean dividing by zero below.
    if (!properties || before.isEmpty())
        return;
    const double x = place.width() / before.width(), y = place.height() / before.height();
    for (const auto &[name, factor] : { std::pair("lIns", x), { "rIns", x }, { "tIns", y }, { "bIns", y } }) {
        // Margins that aren't written keep their usual value. When a shape grows from a width of
        // 100 to 150, an lIns of 91440 becomes 137160.
        if (!properties->attribute(name).isNull())
            set(*properties, name, properties->number(name) * factor);
    }
}

void scaleText(Element &element, double factor)
{
    constexpr double Point = 100;
    for (const char *name : { "sz", "marL", "indent" }) {
        // Sizes are hundredths of a point and go down to whole points, but not below 5: 1800 at a
        // factor of 0.75 would be 13.5 points and becomes 1300. A factor of 1 is left out, or else
        // 1050 would be cut to 1000. Margins and indents are not cut this way. The name is
        // compared as a QByteArray because == on two char pointers would compare addresses.
        if (const QString old = element.attribute(name); !old.isEmpty() && factor != 1)
            set(element, name, name == QByteArray("sz") ? std::max(5.0, std::floor(old.toDouble() * factor / Point)) * Point : old.toDouble() * factor);
    }
    for (Element &child : element.children)
        scaleText(child, factor);
}

// ---- Points with their shapes ----

struct Part {
    // Built in this file as the point's id, a slash and the shape's presName. This must stay the
    // same form that placeKey gives, since keys of both origins are looked up in the same tables.
    QString key; ///< placeKey
    QString like; ///< that of the shape that it looks like
    const Element *drawn; ///< the same
    QRectF place;
};

// A point of the new diagram with its shapes and all that lies below it. Nodes are filled from the
// top down by nodeFor, and then moved from the bottom up by arrange.
struct Node {
    const Item *item;
    bool isMoved; ///< it, or something below it
    std::vector<Part> parts;
    std::vector<Node> children;

    QRectF own() const
    {
        // A null rectangle adds nothing when united, so a point without parts gives null, and
        // callers test for that.
        QRectF all;
        for (const Part &part : parts)
            all |= part.place;
        return all;
    }
    QRectF extent() const
    {
        QRectF all = own();
        for (const Node &child : children)
            all |= child.extent();
        return all;
    }
    void move(const QRectF &from, const QRectF &to)
    {
        // Everything below moves by the same mapping, so a branch keeps its inner proportions when
        // it is shifted or scaled.
        for (Part &part : parts)
            part.place = mapped(part.place, from, to);
        for (Node &child : children)
            child.move(from, to);
    }
};

/// Whether the definition lets heights follow from widths, or the other way round.
bool keepsForm(const Element &element)
{
    // Connectors are passed over with all that is in them, as the proportions of an arrow say
    // nothing about those of the boxes.
    const auto isConnector = [](const Element &node) { return node.child("dgm:alg") && node.child("dgm:alg")->attribute("type") == QLatin1String("conn"); };
    if (element.name == "dgm:layoutNode" && isConnector(element))
        return false;
    if (element.name == "dgm:constr") {
        const auto isSide = [](const QString &type) { return type == QLatin1String("w") || type == QLatin1String("h"); };
        const QString type = element.attribute("type"), reference = element.attribute("refType");
        const bool isOfTransition = element.attribute("ptType").endsWith(QLatin1String("Trans")) || element.attribute("forName").contains(QLatin1String("Trans"));
        // For example, type "h" with refType "w" ties the height to the width; "w" with refType
        // "w" does not.
        return isSide(type) && isSide(reference) && type != reference && !isOfTransition;
    }
    return std::any_of(element.children.begin(), element.children.end(), keepsForm);
}

/// The shapes of all points, as they were and as they are to be.
class Grower {
public:
    Grower(const Element &tree, const DataModel &before, const DataModel &now, const Element &definition, const QSizeF &frame)
        : m_now(now)
        , m_frame({}, frame)
        , m_keepsForm(keepsForm(definition))
    {
        // The data model knows which point and name a shape belongs to, the drawing knows how it
        // looks; modelId joins the two.
        QHash<QString, const Element *> drawn;
        for (const Element &shape : tree.children)
            drawn.insert(shape.attribute("modelId"), &shape);
        for (const Element &shape : before.shapes) {
            const Element *own = drawn.value(shape.attribute("modelId")), *properties = shape.child("dgm:prSet");
            if (!properties)
                continue;
            // Noted before looking whether the shape is drawn. This is how addParts and wasUnseen
            // tell a shape that was there without a look from one that is new.
            m_kept.insert(placeKey(shape));
            m_names.insert(properties->attribute("presName"));
            // The shapes of a point stay in the order of the data model; addParts and spreadParts
            // match them by their position in this list.
            if (own && !placeOf(*own).isNull())
                m_drawn[properties->attribute("presAssocID")].emplace_back(properties->attribute("presName"), own);
        }
        remember(before.root, nullptr);
    }

    const Element *drawn(const QString &point, const QString &name) const
    {
        // value() returns a copy of the list, but the pointers in it lead into the old tree, so
        // the result stays valid after the loop. Of shapes with the same name the first counts.
        for (const auto &[own, shape] : m_drawn.value(point)) {
            if (own == name)
                return shape;
        }
        return nullptr;
    }
    /// The first point that has such a shape; null when nobody sees any.
    QString ownerOf(const QString &name) const
    {
        // Goes through the points and transitions in the order of the outline, a parent before its
        // children.
        const auto owner = std::find_if(m_order.begin(), m_order.end(), [&](const QString &point) { return drawn(point, name); });
        return owner == m_order.end() ? QString() : *owner;
    }
    /// Whether there are such shapes without a look.
    bool wasUnseen(const QString &name) const { return m_names.contains(name) && ownerOf(name).isNull(); }
    KnownPlaces placesBefore() const
    {
        // Same keys as placeKey, so that the old diagram can be laid out with its shapes where
        // they were drawn. Still in EMU.
        KnownPlaces places;
        for (auto point = m_drawn.begin(); point != m_drawn.end(); ++point) {
            for (const auto &[name, shape] : *point)
                places.insert(point.key() + QLatin1Char('/') + name, placeOf(*shape));
        }
        return places;
    }
    /// Of the shapes that stand for the point itself.
    QRectF placeBefore(const QString &point) const
    {
        QRectF all;
        for (const auto &[name, shape] : m_drawn.value(point))
            all |= placeOf(*shape);
        return all;
    }
    const QHash<QString, QString> &likenesses() const { return m_likenesses; }

    /// Layout: which shapes the points have now.
    Node grow(const Layout &layout)
    {
        // Shapes of transitions are left out; redrawn places them when the shapes that they lead
        // between are settled.
        for (const LaidShape &shape : layout.shapes) {
            if (!shape.isTransition && shape.item && shape.isSeen)
                m_shapes[shape.item->id()].append(shape.point.child("dgm:prSet")->attribute("presName"));
        }
        // The root takes after itself, so it doesn't count as moved at the start.
        Node root = nodeFor(m_now.root, m_now.root.id(), {}, 0);
        arrange(root);
        return root;
    }

private:
    // Where a point stood in the old diagram; the default values stand for a point that wasn't
    // there.
    struct Known {
        const Item *item = nullptr, *parent = nullptr;
        int depth = 0;
    };

    void remember(const Item &item, const Item *parent)
    {
        // The parent has been entered by now, so its depth can be read from the table.
        m_known.insert(item.id(), { &item, parent, parent ? m_known.value(parent->id()).depth + 1 : 0 });
        m_order << item.id() << item.before.attribute("modelId") << item.after.attribute("modelId");
        for (const Item &child : item.children)
            remember(child, &item);
    }

    QRectF extentBefore(const Item &item) const
    {
        // Also not null for a point without shapes of its own, as long as something below it was
        // drawn.
        QRectF all = placeBefore(item.id());
        for (const Item &child : item.children)
            all |= extentBefore(child);
        return all;
    }

    /// Whose shapes a new point takes after: the nearest sibling, else another point of its level. Null when there is none.
    QString likeness(const Item &parent, size_t place, int depth) const
    {
        QStringList candidates;
        // Goes outwards from the point, at equal distance first to the one before: for place 2 of
        // five siblings the order is 1, 3, 0, 4. Below zero the unsigned index wraps to a huge
        // number, which the test against the size drops.
        for (size_t away = 1; away < parent.children.size(); ++away) {
            for (const size_t next : { place - away, place + away }) {
                if (next < parent.children.size() && m_known.contains(parent.children[next].id()))
                    candidates.append(parent.children[next].id());
            }
        }
        // Then the children that the parent used to have, so that one which has been removed can
        // still lend its look.
        if (const Item *old = m_known.value(parent.id()).item) {
            for (const Item &child : old->children)
                candidates.append(child.id());
        }
        candidates += m_order;
        // Ids of transitions are in m_order too, but not in m_known, so they drop out here. The
        // level must be the same, since levels often look different.
        const auto fits = [&](const QString &id) { return m_known.contains(id) && m_known.value(id).depth == depth && !placeBefore(id).isNull(); };
        const auto found = std::find_if(candidates.begin(), candidates.end(), fits);
        return found == candidates.end() ? QString() : *found;
    }

    Node nodeFor(const Item &item, const QString &like, const QPointF &shift, int depth)
    {
        // A point that takes after another one counts as moved, which makes arrange place its
        // siblings anew.
        Node node { &item, like != item.id(), {}, {} };
        m_likenesses.insert(item.id(), like);
        // Must come before the children: their shift is measured from the places of these parts.
        addParts(node, like, shift);
        for (size_t i = 0; i < item.children.size(); ++i) {
            const Item &child = item.children[i];
            const Item *above = m_known.value(child.id()).parent;
            // A point that came from another parent doesn't keep its old look; it takes after its
            // new siblings as a new one does.
            const bool stays = above && above->id() == item.id();
            QString other = stays ? child.id() : likeness(item, i, depth + 1);
            // The point was there, but neither it nor anything below it was drawn. It takes the
            // look of a sibling if there is one, else it stays with itself.
            if (stays && extentBefore(*m_known.value(child.id()).item).isNull()) {
                const QString seen = likeness(item, i, depth + 1);
                other = seen.isNull() ? other : seen;
            }
            // Below another parent it lies as it does below its own.
            const Item *otherAbove = m_known.value(other).parent;
            // The shift leads from the centre of the model's parent to that of this node: with
            // centres at 100 and 300 the child starts 200 further right. It is zero when either of
            // them has no place. Since this node's parts are already shifted, the shifts add up
            // from level to level.
            const QRectF from = otherAbove ? placeBefore(otherAbove->id()) : QRectF(), to = node.own();
            node.children.push_back(nodeFor(child, other, from.isNull() || to.isNull() ? QPointF() : to.center() - from.center(), depth + 1));
        }
        return node;
    }

    /// The shapes that the point has now, as they are drawn for the one that it is like.
    void addParts(Node &node, const QString &like, const QPointF &shift) const
    {
        const QString id = node.item->id() + QLatin1Char('/'), from = like + QLatin1Char('/');
        const QStringList names = m_shapes.value(node.item->id());
        std::vector<std::pair<QString, const Element *>> others; // whose names aren't used any more
        for (const auto &own : m_drawn.value(like)) {
            if (!names.contains(own.first))
                others.push_back(own);
        }
        QStringList missing;
        for (const QString &name : names) {
            // A shape that is drawn for the like point is taken over. One that was there without a
            // look is not missing, so it stays unseen.
            if (const Element *own = drawn(like, name))
                node.parts.push_back({ id + name, from + name, own, placeOf(*own).translated(shift) });
            else if (!m_kept.contains(from + name))
                missing.append(name);
        }
        // Some layouts name their shapes by their number.
        if (size_t(missing.size()) == others.size()) {
            // The names differ but the counts agree, so they are paired in order: if the old point
            // had "node1" and the new one has "node4", the new shape looks like the first. When
            // both lists are empty there is nothing left to do.
            for (size_t i = 0; i < others.size(); ++i)
                node.parts.push_back({ id + missing[int(i)], from + others[i].first, others[i].second, placeOf(*others[i].second).translated(shift) });
            return;
        }
        // What only other points had, such as room for words below it, lies as it does there.
        const QRectF own = node.own();
        for (const QString &name : qAsConst(missing)) {
            const QString other = ownerOf(name);
            if (other.isNull())
                continue;
            // The place that the shapes shared by both points have at the other one. Mapping from
            // here to this point's own place puts the new shape in the same relation to them.
            QRectF beside;
            for (const Part &part : node.parts) {
                if (const Element *seen = drawn(other, part.key.section(QLatin1Char('/'), 1)))
                    beside |= placeOf(*seen);
            }
            node.parts.push_back({ id + name, other + QLatin1Char('/') + name, drawn(other, name), mapped(placeOf(*drawn(other, name)), beside, own) });
            // The point takes more room now, so its siblings have to be placed again.
            node.isMoved = true;
        }
    }

    void arrange(Node &parent)
    {
        Siblings siblings;
        QStringList before, now;
        std::vector<Node *> seen;
        static const std::vector<Item> none;
        const Item *old = m_known.value(parent.item->id()).item;
        // With no old counterpart of the parent the list is empty, and its children stay where
        // nodeFor put them.
        const std::vector<Item> &former = old ? old->children : none;
        for (const Item &child : former) {
            const QRectF place = extentBefore(child);
            if (!place.isNull()) {
                siblings.before.push_back(place);
                before.append(child.id());
            }
        }
        bool isChanged = false;
        for (Node &child : parent.children) {
            // Children first, since the extent below has to contain the final places of all that
            // hangs on them.
            arrange(child);
            const QRectF place = child.extent();
            if (place.isNull())
                continue;
            siblings.now.push_back(place);
            now.append(child.item->id());
            seen.push_back(&child);
            isChanged |= child.isMoved;
        }
        // Also true when points were removed or only changed their order. Passed upwards, it makes
        // each level above look at its siblings again.
        parent.isMoved |= isChanged || before != now;
        // Without a change the drawn places stay exactly as they are. Without old or new siblings
        // that can be seen there is no pattern to go on with.
        if ((!isChanged && before == now) || siblings.before.empty() || seen.empty())
            return;
        QRectF area;
        for (const QRectF &place : siblings.before)
            area |= place;
        // A wide title between its points covers much of their area, too.
        const QRectF own = parent.own(), shared = own & area;
        const bool isAround = std::none_of(siblings.before.begin(), siblings.before.end(), [&](const QRectF &place) { return own.contains(place.center()); });
        // Inside means that the centre of some child lies in the parent's shapes and that these
        // cover more than half of the children's area. With an area of 100 by 60, a shared part of
        // 100 by 40 is 4000 of 6000 and counts; one of 100 by 20 does not.
        const bool isInside = !isAround && shared.width() * shared.height() > area.width() * area.height() / 2, isTop = parent.item == &m_now.root;
        siblings.keepForm = m_keepsForm && !isInside;
        // Children inside a shape, or below a root with shapes of its own, must do with the area
        // that they had. Below a root without shapes they may fill the frame. Elsewhere spread
        // gets the parent's place instead of a room.
        if (isInside || (isTop && !own.isNull()))
            siblings.room = area;
        else if (isTop)
            siblings.room = m_frame;
        else
            siblings.above = own;
        std::vector<QRectF> places = spread(siblings);
        // An empty result means that the siblings as a whole follow no pattern that spread knows.
        // Their parts are tried one kind at a time, and alongWay is the last resort. After
        // spreadParts the parts are already in place, so nothing is left to move.
        if (places.empty() && spreadParts(siblings, before, seen))
            return;
        if (places.empty())
            places = alongWay(siblings);
        QRectF all;
        for (size_t i = 0; i < seen.size(); ++i) {
            // Places are matched by index, so there must be one for each child seen, in the order
            // of siblings.now.
            seen[i]->move(siblings.now[i], places[i]);
            all |= places[i];
        }
        if (!isInside && !isTop)
            span(parent, area, all);
    }

    /// Rings with labels beside them and the like: each kind of shape has a pattern of its own. False when they have only one.
    bool spreadParts(const Siblings &whole, const QStringList &before, const std::vector<Node *> &nodes) const
    {
        // Nodes must not be empty; arrange has made sure of that. All points, old and new, need
        // the same number of parts and nothing below them, since part i of one is set beside part
        // i of the others.
        const size_t count = nodes.front()->parts.size();
        const bool areAlike = std::all_of(nodes.begin(), nodes.end(), [&](const Node *node) { return node->parts.size() == count && node->children.empty(); })
            && std::all_of(before.begin(), before.end(), [&](const QString &point) { return m_drawn.value(point).size() == count; });
        if (count < 2 || !areAlike)
            return false;
        for (size_t i = 0; i < count; ++i) {
            // Room, parent and form are those of the whole; just the places are replaced by those
            // of one kind of part.
            Siblings own = whole;
            own.before.clear();
            own.now.clear();
            for (const QString &point : before)
                own.before.push_back(placeOf(*m_drawn.value(point)[i].second));
            for (const Node *node : nodes)
                own.now.push_back(node->parts[i].place);
            std::vector<QRectF> places = spread(own);
            if (places.empty())
                places = alongWay(own);
            for (size_t k = 0; k < nodes.size(); ++k)
                nodes[k]->parts[i].place = places[k];
        }
        return true;
    }

    /// Boxes as long as all that lies below them stay so.
    static void span(Node &parent, const QRectF &before, const QRectF &now)
    {
        for (Part &part : parent.parts) {
            QRectF &place = part.place;
            // Edges count as equal within a fiftieth of the children's area: for a width of 1000,
            // a title from 10 to 990 is near enough. If the children now reach from 0 to 1500, so
            // does the title. Its height and its top stay.
            const double nearX = before.width() / 50, nearY = before.height() / 50;
            if (before.contains(place.center()))
                continue; // they lie around it
            if (std::abs(place.left() - before.left()) < nearX && std::abs(place.right() - before.right()) < nearX)
                place = QRectF(now.left(), place.top(), now.width(), place.height());
            else if (std::abs(place.top() - before.top()) < nearY && std::abs(place.bottom() - before.bottom()) < nearY)
                place = QRectF(place.left(), now.top(), place.width(), now.height());
        }
    }

    const DataModel &m_now;
    const QRectF m_frame;
    const bool m_keepsForm;
    QHash<QString, std::vector<std::pair<QString, const Element *>>> m_drawn; ///< names and shapes of each point
    QHash<QString, Known> m_known;
    QStringList m_order; ///< of all points and transitions
    QSet<QString> m_kept, m_names; ///< of all shapes that there were, also of those without a look
    QHash<QString, QStringList> m_shapes; ///< that each point has now
    QHash<QString, QString> m_likenesses;
};

/// The paragraphs of each point as some shape shows them.
QHash<QString, std::vector<Element>> linesOf(const Element &tree, const DataModel &model, const QSet<QString> &forms)
{
    QHash<QString, const Item *> items;
    // The function calls itself through the captured reference, so it needs a name and a type that
    // is written out.
    const std::function<void(const Item &)> collect = [&](const Item &item) {
        items.insert(item.id(), &item);
        std::for_each(item.children.begin(), item.children.end(), collect);
    };
    collect(model.root);
    QHash<QString, std::vector<Element>> lines;
    for (const Element &drawn : tree.children) {
        const std::vector<Element> paragraphs = paragraphsOf(drawn.child("dsp:txBody"));
        if (forms.contains(drawn.attribute("modelId")))
            continue;
        // One shape can show several points, whose paragraphs follow each other; this is where the
        // next point's begin.
        size_t next = 0;
        for (const QString &id : model.shownBy(drawn.attribute("modelId"))) {
            const Item *item = items.value(id);
            // A point without words still takes one paragraph, and none takes more than are left,
            // so the subtraction can't go below zero. Of three paragraphs, a point with one gets
            // the first and the next point with two gets the rest.
            const size_t count = item ? std::min(std::max<size_t>(1, paragraphsOf(item->point.child("dgm:t")).size()), paragraphs.size() - next) : 0;
            // If several shapes show the point, the first one in the drawing gives the look.
            if (count && lines.value(id).empty())
                lines.insert(id, { paragraphs.begin() + long(next), paragraphs.begin() + long(next + count) });
            next += count;
        }
    }
    return lines;
}

/// Two shapes that a transition leads between.
struct Way {
    QRectF from, to;

    QLineF line() const { return { from.center(), to.center() }; }
};

// Keeps an arrow in the same relation to its two shapes: as far along the way, at the same angle
// to it, and as large compared with the shape it starts from.
void follow(Element &arrow, const Way &before, const Way &now)
{
    const QLineF old = before.line(), next = now.line();
    // Without a direction or an old size there is nothing to compare, and the divisions below
    // would fail. The arrow then stays as it was copied.
    if (old.length() <= 0 || next.length() <= 0 || before.from.isEmpty())
        return;
    const double size = std::sqrt(now.from.width() * now.from.height() / before.from.width() / before.from.height());
    // QLineF counts angles against the clock, the file's rot with it, so old minus new is the turn
    // to add. From right (0) to down (270) gives -270, and with 360 added a rot of 90 degrees.
    const double turned = old.angle() - next.angle();
    const QRectF place = placeOf(arrow);
    const QLineF middle(old.p1(), place.center());
    // The arrow's distance from the start grows with the way: halfway along 100 it was at 50,
    // along 200 it is at 100.
    const QLineF way = QLineF::fromPolar(middle.length() * next.length() / old.length(), middle.angle() - turned).translated(next.p1());
    const QSizeF wanted = place.size() * size;
    moveTo(arrow, { way.p2() - QPointF(wanted.width(), wanted.height()) / 2, wanted });
    Element &transform = *arrow.child("dsp:spPr")->child("a:xfrm");
    // Only after moveTo, which reads the old rot to see whether the sides are swapped; the wanted
    // size was measured with that same rot.
    if (std::abs(turned) > 0.1)
        set(transform, "rot", std::fmod(transform.number("rot") + (turned + 360) * Angle::PerDegree, 360 * Angle::PerDegree));
}

// Takes a copy, so the places in EMU stay as they are for moving the shapes.
KnownPlaces inMillimetres(KnownPlaces places)
{
    for (QRectF &place : places)
        place = { place.topLeft() / EmuPerMillimetre, place.size() / EmuPerMillimetre };
    return places;
}

/// Where the transitions of all points lead, by their ids.
template <class Place>
void collectWays(const Item &item, const Place &place, QHash<QString, Way> &ways)
{
    for (size_t i = 0; i < item.children.size(); ++i) {
        // The last child leads back to the first, as in a ring. An only child leads to itself;
        // that way has no length, and follow leaves its arrow alone.
        const Item &child = item.children[i], &next = item.children[(i + 1) % item.children.size()];
        ways.insert(child.before.attribute("modelId"), { place(item), place(child) });
        ways.insert(child.after.attribute("modelId"), { place(child), place(next) });
        collectWays(child, place, ways);
    }
}

// Holds all that is needed to write the new drawing. m_parts points into m_root, so an object must
// not be copied and m_root must not change after collect.
class Redrawing {
public:
    // Each member needs those before it: m_root is grown from m_usual by m_grower, and m_lines
    // leaves out m_forms. They are initialised in the order of their declaration, which must not
    // be changed.
    Redrawing(const Element &tree, const DataModel &before, const DataModel &now, const Element &definition, const Looks &looks, const QSizeF &frame,
        const QString &font)
        : m_tree(tree)
        , m_grower(tree, before, now, definition, frame)
        , m_usual(arrange(now, definition, frame / EmuPerMillimetre, font))
        , m_root(m_grower.grow(m_usual))
        , m_forms(formsBehindWords(tree, before))
        , m_lines(linesOf(tree, before, m_forms))
    {
        // Fills m_places, m_own and m_items, which the second layout and the ways below are made
        // from.
        collect(m_root);
        const QSizeF size = frame / EmuPerMillimetre;
        m_laid = arrange(now, definition, size, font, Overflow::Allowed, inMillimetres(m_places));
        const Element painted = drawingOf(m_laid, looks);
        for (const Element &shape : painted.children.front().children)
            m_painted.insert(shape.attribute("modelId"), shape);
        // The old diagram is laid out with its old places just for its letter sizes; write
        // compares them with the new ones to scale the text.
        for (const LaidShape &shape : arrange(before, definition, size, font, Overflow::Allowed, inMillimetres(m_grower.placesBefore())).shapes)
            m_fontsBefore.insert(placeKey(shape.point), shape.fontSize);
        // The same transitions twice, between the old places and between the new ones, so that
        // follow can carry an arrow from one to the other.
        collectWays(before.root, [this](const Item &item) { return m_grower.placeBefore(item.id()); }, m_waysBefore);
        collectWays(now.root, [this](const Item &item) { return m_own.value(item.id()); }, m_ways);
        rememberWords(before.root, m_wordsBefore);
        m_shown.setShapeConnections(m_laid.connections);
    }

    /// Whether the definition speaks of the shapes that there are.
    bool knowsShapes() const { return std::any_of(m_root.children.begin(), m_root.children.end(), [](const Node &node) { return !node.extent().isNull(); }); }

    GrownDrawing drawn()
    {
        GrownDrawing result;
        // The key is the address of an element in m_tree, which is also where the parts got theirs
        // from.
        QHash<const Element *, std::vector<Element>> next; // shapes behind the one that they look like
        std::vector<Element> others;
        for (const int index : m_laid.painting) {
            const LaidShape &shape = m_laid.shapes[size_t(index)];
            const Element *model = nullptr;
            // model is set only when the shape was copied from an old one; without it the shape
            // goes in front of everything else.
            const Element own = redrawn(shape, &model);
            if (!own.isNull())
                (model ? next[model] : others).push_back(own);
        }
        Element tree = m_tree;
        tree.children.clear();
        // Runs over m_tree and not over its copy, because the keys of next are addresses there.
        // Old shapes themselves are not taken over: their redrawn copies take their position, and
        // those of removed points vanish. What isn't a dsp:sp stays. With old shapes A and B and a
        // new C like B, both B and C are written where B was.
        for (const Element &drawn : m_tree.children) {
            if (drawn.name != "dsp:sp")
                tree.children.push_back(drawn);
            const std::vector<Element> own = next.value(&drawn);
            tree.children.insert(tree.children.end(), own.begin(), own.end());
        }
        tree.children.insert(tree.children.end(), others.begin(), others.end());
        result.drawing = Element("dsp:drawing", {}, { std::move(tree) });
        // All shapes of the layout go into the data model, also those that nobody sees.
        for (const LaidShape &shape : m_laid.shapes)
            result.shapes.push_back(shape.point);
        // Moved out of m_laid, so drawn() is for one call per object.
        result.connections = std::move(m_laid.connections);
        return result;
    }

private:
    void collect(const Node &node)
    {
        m_items.insert(node.item->id(), node.item);
        m_own.insert(node.item->id(), node.own());
        for (const Part &part : node.parts) {
            m_parts.insert(part.key, &part);
            m_places.insert(part.key, part.place);
        }
        for (const Node &child : node.children)
            collect(child);
    }

    static void rememberWords(const Item &item, QHash<QString, QByteArray> &words)
    {
        words.insert(item.id(), wordsOf(item));
        for (const Item &child : item.children)
            rememberWords(child, words);
    }

    /// Null when nobody is to see it. Model: the shape that it looks like; null for those of a new kind.
    Element redrawn(const LaidShape &shape, const Element **model)
    {
        const QString key = placeKey(shape.point), id = shape.point.attribute("modelId");
        const Element &properties = *shape.point.child("dgm:prSet");
        const QString name = properties.attribute("presName"), point = properties.attribute("presAssocID");
        Element own;
        // A part has its place from Grower. It is a copy of an old shape, so its look and effects
        // come along.
        if (const Part *part = m_parts.value(key)) {
            *model = part->drawn;
            own = *part->drawn;
            // The part takes after another point, whose own picture and links must not appear
            // twice.
            if (!part->like.startsWith(point + QLatin1Char('/')))
                forgetGifts(own, m_painted.value(id));
            if (shape.route.isEmpty())
                moveTo(own, part->place);
            else
                reroute(own, m_painted.value(id));
        } else if (const QString owner = m_grower.drawn(point, name) ? point : m_grower.ownerOf(name); shape.isTransition && !owner.isNull()) {
            *model = m_grower.drawn(owner, name);
            // The transition's own arrow if it was drawn, else the first one with that name in the
            // outline.
            own = **model;
            if (owner != point)
                forgetGifts(own, m_painted.value(id));
            if (shape.route.isEmpty())
                follow(own, m_waysBefore.value(owner), m_ways.value(point));
            else
                reroute(own, m_painted.value(id));
        } else if (!shape.isSeen || !owner.isNull() || m_grower.wasUnseen(name)) {
            // Not seen in the layout, or a kind of shape that the drawing knows but doesn't show
            // for this point. Painting it would bring up shapes that were not there before.
            return {};
        } else {
            own = m_painted.value(id);
            placeBeside(own, shape);
        }
        // A copy still has the id of its model; two shapes with one id couldn't be told apart.
        own.set("modelId", id);
        write(own, shape);
        return own;
    }

    /// Who looks like another one has neither its photo nor its links and alternative text.
    static void forgetGifts(Element &drawn, const Element &painted)
    {
        if (Element *names = drawn.child("dsp:nvSpPr") ? drawn.child("dsp:nvSpPr")->child("dsp:cNvPr") : nullptr)
            *names = Element("dsp:cNvPr", { { "id", "0" }, { "name", "" } });
        const Element *usual = painted.child("dsp:spPr"), *fill = usual ? usual->child("a:solidFill") : nullptr;
        // Replaced where it stands, since the format fixes the order of the fill, the geometry and
        // the line. Other fills than pictures are kept.
        if (Element *photo = drawn.child("dsp:spPr")->child("a:blipFill"))
            *photo = fill ? *fill : Element("a:noFill");
    }

    /// Lines between shapes run as their definition says.
    static void reroute(Element &line, const Element &painted)
    {
        Element &look = *line.child("dsp:spPr");
        const Element *now = painted.child("dsp:spPr");
        for (const char *part : { "a:custGeom", "a:prstGeom", "a:xfrm" })
            look.removeChildren(part);
        // Each is inserted at the front, so the last one comes first: a:xfrm before the geometry,
        // as the format demands.
        for (const char *part : { "a:custGeom", "a:xfrm" }) {
            if (const Element *own = now ? now->child(part) : nullptr)
                look.children.insert(look.children.begin(), *own);
        }
        // This area belonged to the old course of the line.
        line.removeChildren("dsp:txXfrm");
    }

    /// A shape of a kind that nobody has yet lies beside the others of its point, or of the one above, as our own layout has it.
    void placeBeside(Element &own, const LaidShape &shape) const
    {
        // The shape must be an element of m_laid.shapes, as its index is found from its address.
        // From there it goes up through the parents until a point has a part to measure from.
        for (int index = int(&shape - m_laid.shapes.data()); index >= 0; index = m_laid.shapes[size_t(index)].parent) {
            const QString above = m_laid.shapes[size_t(index)].point.child("dgm:prSet")->attribute("presAssocID");
            for (const LaidShape &usual : m_usual.shapes) {
                const Part *part = placeKey(usual.point).startsWith(above + QLatin1Char('/')) ? m_parts.value(placeKey(usual.point)) : nullptr;
                if (!part || usual.place.isEmpty())
                    continue;
                const QRectF from(usual.place.topLeft() * EmuPerMillimetre, usual.place.size() * EmuPerMillimetre);
                // If our layout has the neighbour at 0 with width 100 and it is drawn at 200 with
                // width 200, a new shape at 100 goes to 400 and gets twice its width. If no
                // neighbour is found, it stays where it was painted.
                moveTo(own, mapped(placeOf(own), from, part->place));
                return;
            }
        }
    }

    /// Its points' words, each looking as before, those of new points like their siblings'.
    void write(Element &own, const LaidShape &shape) const
    {
        Element *body = own.child("dsp:txBody");
        const Element &properties = *shape.point.child("dgm:prSet");
        const QString point = properties.attribute("presAssocID");
        const Part *part = m_parts.value(placeKey(shape.point));
        const bool isForm = part && m_forms.contains(part->drawn->attribute("modelId"));
        const QStringList shown = isForm ? QStringList() : m_shown.shownBy(shape.point.attribute("modelId"));
        const bool isOwnArrow = shape.isTransition && m_grower.drawn(point, properties.attribute("presName"));
        // These texts stay as they were copied: those of a transition's own arrow, and of shapes
        // that show no words of a point which was there before. For a new point the code goes on,
        // so that the words of its model are cleared.
        if (!body || isOwnArrow || (shown.isEmpty() && m_wordsBefore.contains(point)))
            return;
        std::vector<Element> words;
        const std::vector<Element> drawn = paragraphsOf(body);
        const double before = part ? m_fontsBefore.value(part->like) : 0;
        // From 20 points before to 15 now is a factor of 0.75. If either size is unknown, the
        // letters stay as they are.
        const double factor = before > 0 && shape.fontSize > 0 ? shape.fontSize / before : 1;
        for (const QString &id : shown) {
            const Item *item = m_items.value(id);
            std::vector<Element> lines = m_lines.value(id), others = m_lines.value(m_grower.likenesses().value(id));
            if (!item)
                continue;
            // Sizes that people chose stay.
            for (std::vector<Element> *all : { &lines, &others }) {
                // One size anywhere in the point's markup keeps all its lines from being scaled,
                // with their margins.
                for (Element &line : *all)
                    scaleText(line, wordsOf(*item).contains(" sz=") ? 1 : factor);
            }
            // Unchanged words are taken as they were drawn, with everything that the drawing alone
            // knows about them.
            if (!lines.empty() && m_wordsBefore.value(id) == wordsOf(*item)) {
                words.insert(words.end(), lines.begin(), lines.end());
                continue;
            }
            // The nearest look that there is: the point's own first paragraph, the one of the
            // point it takes after, the last in this shape, or none.
            const Element look = !lines.empty() ? lines.front() : !others.empty() ? others.front() : drawn.empty() ? Element("a:p") : drawn.back();
            for (const Element &paragraph : paragraphsOf(item->point.child("dgm:t")))
                words.push_back(dressed(paragraph, look));
        }
        // A text body must have at least one paragraph, even if there is nothing to say.
        if (words.empty())
            words.push_back(dressed(Element("a:p", {}, { Element("a:endParaRPr") }), drawn.empty() ? Element("a:p") : drawn.front()));
        body->removeChildren("a:p");
        // At the end, as paragraphs follow the body's properties and list styles.
        body->children.insert(body->children.end(), words.begin(), words.end());
    }

    const Element &m_tree;
    Grower m_grower;
    const Layout m_usual; ///< where our own layout would put them
    const Node m_root;
    const QSet<QString> m_forms; ///< behind the words of their points
    const QHash<QString, std::vector<Element>> m_lines;
    Layout m_laid;
    DataModel m_shown;
    QHash<QString, const Part *> m_parts;
    QHash<QString, const Item *> m_items;
    KnownPlaces m_places;
    QHash<QString, Element> m_painted;
    QHash<QString, double> m_fontsBefore;
    QHash<QString, QRectF> m_own; ///< the places of the points themselves
    QHash<QString, Way> m_ways, m_waysBefore;
    QHash<QString, QByteArray> m_wordsBefore;
};

}

GrownDrawing grown(const Element &drawing, const DataModel &before, const DataModel &now, const Element &definition, const Looks &looks,
    const QSizeF &frame, const QString &font)
{
    // The drawing must have a dsp:spTree. The object refers to the arguments, but the result holds
    // what it needs, so both may go after the call. An empty result tells the caller that no point
    // below the root found a shape with a place.
    Redrawing redrawing(*drawing.child("dsp:spTree"), before, now, definition, looks, frame, font);
    return redrawing.knowsShapes() ? redrawing.drawn() : GrownDrawing();
}

}
