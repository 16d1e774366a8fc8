/*
 * Turns the points of a diagram and a layout definition into a Layout: shapes with places, forms
 * and texts, the order of painting and the connections that files keep. arrange sets a budget and
 * arrangeAll does the work: boxes are made and placed, placed anew with smaller texts where rows
 * are crowded, shifted by what people changed, joined by connectors, and have their texts fitted.
 * LayoutWriter then walks the finished boxes, which have to stay where they are meanwhile, as
 * shapes are found by the addresses of their boxes. Its calls go in the order count, add, finish.
 */
#include "core/smartart/layout.h"

#include "core/base/budget.h"
#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "core/smartart/box.h"
#include "core/smartart/turned_place.h"

#include <QSet>
#include <QTransform>

#include <algorithm>
#include <cmath>

namespace drawing::smartart {

// By this key a shape is known again from one layout to the next: the id of its data point, a
// slash and its name in the definition. Known places are looked up by it, so both forms of
// placeKey must go on giving the same text.
static QString placeKey(const QString &point, const QString &name)
{
    return point + QLatin1Char('/') + name;
}

namespace {

// Writes the Layout from placed boxes, parents first. The index of a shape is its rank in that
// walk, and parents, painting and offsets refer to it. A writer serves one layout, as finish moves
// the result out.
class LayoutWriter {
public:
    LayoutWriter(const PointAxes &axes, const QString &layoutId)
        : m_axes(axes)
        , m_layoutId(layoutId)
    {
        m_layout.id = layoutId;
    }

    // Has to see the whole tree before add: each shape is saved with the number of all shapes of
    // its label, which is unknown while the first of them is written.
    void count(Box &root)
    {
        root.visit([this](Box &box) { ++m_counts[labelOf(box)]; });
    }

    // Writes a box and then its children, depth first. The order is the rank among siblings and
    // goes into the connection to the parent; the root has the parent -1 and gets no such
    // connection.
    void add(const Box &box, int parent, int order)
    {
        const int index = int(m_layout.shapes.size());
        m_layout.shapes.emplace_back();
        // Holds until the children are added: they make the vector grow, which may move its
        // shapes. That is why the recursion passes the index.
        LaidShape &shape = m_layout.shapes.back();
        const PointAxes::Point &point = m_axes.at(box.point);
        m_indexes.insert(&box, index);
        shape.point = pointFor(box);
        shape.parent = parent;
        shape.item = point.item;
        shape.isTransition = point.kind == PointAxes::Before || point.kind == PointAxes::After;
        shape.place = box.place;
        // Set before takeForm, which goes back to the rotation of the box alone where no form is
        // seen, or turns the layer of a pyramid further.
        shape.rotation = box.rotation + (box.shape ? box.shape->number("rot") : 0);
        takeForm(box, shape);
        takeText(box, shape);
        shape.isSeen = !box.place.isNull() && (!shape.form.isEmpty() || !shape.route.isEmpty() || !shape.texts.empty());
        if (shape.isSeen)
            shape.rotation += shape.point.child("dgm:prSet")->number("custAng") / Angle::PerDegree;
        if (!box.definedPlace.isNull())
            m_changes.insert(shape.point.attribute("modelId"), { box.definedPlace, box.place });

        const QString id = shape.point.attribute("modelId");
        if (parent >= 0)
            connect("presParOf", m_layout.shapes[size_t(parent)].point.attribute("modelId"), id, order, 0);
        // One presOf for each point shown. The source order counts the times that the point was
        // shown before, the target order is its rank within this shape: a point in two shapes gets
        // 0 and then 1 as its source order.
        int place = 0;
        for (const int shown : box.shown) {
            const QString shownId = m_axes.at(shown).element().attribute("modelId");
            connect("presOf", shownId, id, m_shownTimes[shownId]++, place++);
        }

        int next = 0;
        for (const auto &child : box.children)
            add(*child, index, next++);
    }

    Layout finish(const Box &root, Overflow overflow)
    {
        // Comes first, because it hides the texts that went into a form, and fitInto measures what
        // is still seen. A layout that nobody changed is not shrunk.
        joinTexts();
        if (!m_changes.isEmpty() && overflow == Overflow::Shrinks)
            fitInto(root.place);
        paint(root);
        // Some lie further down or up than their place says.
        const std::vector<int> plain = m_layout.painting;
        // Goes over a copy, as the painting order itself changes on the way. With 0 1 2 3 and an
        // offset of 2 for shape 1, it is taken from rank 1 and put in at rank 3, which gives 0 2 3
        // 1. Ranks beyond either end are clamped.
        for (const int index : plain) {
            const int offset = m_offsets.value(index), count = int(plain.size());
            if (!offset)
                continue;
            const auto at = std::find(m_layout.painting.begin(), m_layout.painting.end(), index);
            const int target = std::clamp(int(at - m_layout.painting.begin()) + offset, 0, count - 1);
            m_layout.painting.erase(at);
            m_layout.painting.insert(m_layout.painting.begin() + target, index);
        }
        return std::move(m_layout);
    }

private:
    /// Shapes that somebody enlarged or moved out of the diagram make all of it smaller.
    void fitInto(const QRectF &area)
    {
        // The upright rectangle around the shape once it is turned about its middle: a square of
        // 10 turned by 45 degrees takes about 14.1 each way.
        const auto seenPlace = [](const LaidShape &shape) {
            const QPointF middle = shape.place.center();
            return (QTransform::fromTranslate(-middle.x(), -middle.y()) * QTransform().rotate(shape.rotation) * QTransform::fromTranslate(middle.x(), middle.y())).mapRect(shape.place);
        };
        QRectF all;
        for (LaidShape &shape : m_layout.shapes) {
            const QRectF place = seenPlace(shape);
            // One that would lie far away comes back to the edge, or nobody could read the others.
            const QRectF around = area.adjusted(-area.width() / 2, -area.height() / 2, area.width() / 2, area.height() / 2);
            // For an area of 200 by 100 at the origin, around reaches from -100 to 300 and from
            // -50 to 150. The std::max keeps the bounds of the clamp in order when the shape is
            // larger than the area; it then starts at the left or top edge.
            if (shape.isSeen && !around.contains(place)) {
                const QPointF back(std::clamp(place.left(), area.left(), std::max(area.left(), area.right() - place.width())),
                    std::clamp(place.top(), area.top(), std::max(area.top(), area.bottom() - place.height())));
                shape.place.translate(back - place.topLeft());
                if (!shape.textPlace.isNull())
                    shape.textPlace.translate(back - place.topLeft());
            }
            if (shape.isSeen)
                all |= seenPlace(shape);
        }
        // Small overhangs stay as they are: up to 2 percent in size and 1 millimetre at each side.
        constexpr double Much = 1.02;
        if (all.isEmpty() || (all.width() <= area.width() * Much && all.height() <= area.height() * Much && area.adjusted(-1, -1, 1, 1).contains(all)))
            return;
        // One factor for both directions keeps the proportions, and the 1.0 keeps it from
        // enlarging. Shapes that take 250 by 100 from -20 on, in an area of 200 by 100, give 0.8:
        // they end up 200 by 80 with their left edge at 0.
        const double factor = std::min({ 1.0, area.width() / all.width(), area.height() / all.height() });
        const QSizeF size = all.size() * factor;
        const QPointF corner(std::clamp(all.left(), area.left(), std::max(area.left(), area.right() - size.width())),
            std::clamp(all.top(), area.top(), std::max(area.top(), area.bottom() - size.height())));
        const auto placed = [&](const QRectF &place) { return QRectF(corner + (place.topLeft() - all.topLeft()) * factor, place.size() * factor); };
        for (LaidShape &shape : m_layout.shapes) {
            shape.place = placed(shape.place);
            if (!shape.textPlace.isNull())
                shape.textPlace = placed(shape.textPlace);
            // Points of a route count from the corner of its place, so they are scaled but not
            // moved.
            for (QPointF &point : shape.route)
                point *= factor;
            shape.fontSize = std::max(1.0, std::floor(shape.fontSize * factor));
            shape.smallFontSize = std::max(1.0, std::floor(shape.smallFontSize * factor));
            shape.margins *= factor;
        }
    }

    // A shape is painted before its children, so they lie on top of it. With the order t the first
    // child is painted last and covers its siblings.
    void paint(const Box &box)
    {
        const int index = m_indexes.value(&box);
        m_layout.painting.push_back(index);
        // The bounds keep the sum of rank and offset in finish within an int, whatever number the
        // definition has.
        if (box.shape)
            m_offsets.insert(index, std::clamp(box.shape->integer("zOrderOff"), -1000, 1000));
        const bool isFirstOnTop = box.definition->attribute("chOrder") == QLatin1String("t");
        const int count = int(box.children.size());
        for (int i = 0; i < count; ++i)
            paint(*box.children[size_t(isFirstOnTop ? count - 1 - i : i)]);
    }

    /// Which colours and lines it gets; what definitions leave out goes by the kind of the shape.
    QString labelOf(const Box &box) const
    {
        const QString own = box.definition->attribute("styleLbl");
        if (!own.isEmpty())
            return own;
        const PointAxes::Kind kind = m_axes.at(box.point).kind;
        if (box.isConnector()) {
            const bool isLine = box.parameter("dim", "2D") == QLatin1String("1D");
            return QLatin1String(kind == PointAxes::Before ? (isLine ? "parChTrans1D1" : "parChTrans2D1") : (isLine ? "sibTrans1D1" : "sibTrans2D1"));
        }
        // The empty label keeps a box without a form out of the numbering in pointFor.
        return box.hasForm() ? QStringLiteral("node1") : QString();
    }

    /// The same each time: where a file has neither drawing nor shapes, only that tells which shape shows which point.
    QString freeId(const QString &key)
    {
        QString id;
        // Tries key/0, key/1 and so on. The counter is kept per key, so a second box of the same
        // point and name goes on with the next number, and an id that a saved shape has taken is
        // passed over.
        do {
            id = idFrom(key + QLatin1Char('/') + QString::number(m_times[key]++));
        } while (m_used.contains(id));
        return id;
    }

    // Gives the dgm:pt that files keep for the box. A saved one is copied with its id and with
    // what people changed, otherwise a new one is made; what follows from the definition is
    // written anew in both cases.
    Element pointFor(const Box &box)
    {
        const Element &source = m_axes.at(box.point).element();
        const QString key = placeKey(source.attribute("modelId"), box.name);
        Element point = box.saved ? *box.saved : Element("dgm:pt", { { "modelId", freeId(key) }, { "type", "pres" } },
                                                      { Element("dgm:prSet"), Element("dgm:spPr") });
        // Two boxes may come with the same saved id. The second gets a new one, as m_changes and
        // the connections tell shapes apart by id.
        if (m_used.contains(point.attribute("modelId")))
            point.set("modelId", freeId(key));
        m_used.insert(point.attribute("modelId"));
        Element &properties = point.ensureFirst("dgm:prSet");
        const QString label = labelOf(box);
        properties.set("presAssocID", source.attribute("modelId"));
        properties.set("presName", box.name);
        properties.set("presStyleLbl", label.isEmpty() ? QString() : label);
        // Three shapes labelled node1 get the indexes 0, 1 and 2, each with the count 3.
        properties.set("presStyleIdx", label.isEmpty() ? QString() : QString::number(m_places[label]++));
        properties.set("presStyleCnt", QString::number(label.isEmpty() ? 0 : m_counts.value(label)));
        if (const Element *variables = box.definition->child("dgm:varLst")) {
            // Variables that the file has saved stay as they are; those of the definition are the
            // start values for shapes without any.
            if (!properties.child("dgm:presLayoutVars") && !variables->children.empty())
                properties.children.insert(properties.children.begin(), Element("dgm:presLayoutVars", {}, variables->children));
        }
        return point;
    }

    void takeForm(const Box &box, LaidShape &shape)
    {
        shape.route = box.route;
        if (box.isConnector()) {
            const auto hasHead = [&](const char *end, const char *usual) {
                return box.parameter(end, usual) != QLatin1String("noArr");
            };
            // Lines keep an empty form and are seen by their route, others become an arrow or a
            // bar in their place. A head at the end is usual for the latter, while lines have to
            // ask for one.
            const bool isLine = box.parameter("dim", "2D") == QLatin1String("1D");
            shape.hasArrow = hasHead("endSty", isLine ? "noArr" : "arr");
            if (!isLine && !box.place.isEmpty())
                shape.form = shape.hasArrow ? (hasHead("begSty", "noArr") ? QStringLiteral("leftRightArrow") : QStringLiteral("rightArrow"))
                                            : QStringLiteral("rect");
            return;
        }
        const QString form = box.shape ? box.shape->attribute("type") : QString();
        const bool isUpright = box.parameter("autoTxRot", "upr") != QLatin1String("none");
        // The empty form is tested first, as it also stands for a box without a shape, and then
        // box.shape must not be used.
        if (form.isEmpty() || form == QLatin1String("none") || form == QLatin1String("conn") || box.shape->boolean("hideGeom")) {
            if (isUpright)
                shape.rotation = box.rotation; // words alone don't turn with a form that nobody sees
            return;
        }
        shape.form = form;
        // Shapes are drawn upright and turned afterwards: what lies on its side has its sides swapped, but not its text.
        if (liesOnSide(box.shape->number("rot")) && !shape.place.isNull()) {
            // Has to be kept before the sides are swapped: a form turned by 90 degrees in a place
            // of 40 by 20 is stored as 20 by 40, while its text still has 40 by 20.
            if (isUpright)
                shape.textPlace = shape.place;
            shape.place = transposed(shape.place);
        }
        // Cancels the turn of the form: at 90 degrees the text gets -90 and stays upright.
        if (isUpright)
            shape.textRotation = -box.shape->number("rot");
        shape.adjustments = adjustmentsOf(box);
        if (box.parent && box.parent->algorithm == QLatin1String("pyra"))
            slant(box, shape);
    }

    /// Layers of a pyramid go on where the next one begins.
    static void slant(const Box &box, LaidShape &shape)
    {
        const auto &layers = box.parent->children;
        // Each side runs in by the same width per layer: 20 for three layers of a pyramid 120
        // wide. The preset counts this as a fraction of the shorter side, so a layer 30 high gets
        // 20 / 30, about 0.67.
        const double inset = box.parent->place.width() / 2 / double(layers.size());
        const double shorter = std::min(box.place.width(), box.place.height());
        shape.form = QStringLiteral("trapezoid");
        shape.adjustments = { shorter > 0 ? inset / shorter : 0 };
        shape.textPlace = textAreaOf(box).translated(box.place.topLeft());
        // The trapezoid is turned upside down and its text by another 180 degrees, so the words
        // can still be read.
        if (box.parent->parameter("linDir", "fromT") == QLatin1String("fromB")) {
            shape.rotation += 180;
            shape.textRotation = 180;
        }
    }

    void takeText(const Box &box, LaidShape &shape)
    {
        shape.isBlank = box.algorithm == QLatin1String("tx") && box.shown.empty();
        if (box.algorithm != QLatin1String("tx") || box.shown.empty())
            return;
        // Levels count from the first point shown: depths of 2, 3 and 3 become 0, 1 and 1.
        const int top = m_axes.depth(box.shown.front());
        for (const int point : box.shown)
            shape.texts.push_back({ &m_axes.at(point).element(), m_axes.depth(point) - top });
        // The definition counts from 1. The usual 2 becomes 1, so bullets begin with the points
        // below; 1 becomes 0 and gives the shape's own words a bullet too.
        shape.firstBulletLevel = box.parameter("stBulletLvl", "2").toInt() - 1;
        shape.fontSize = box.fontSize;
        // Rounded down, but at least 5: 20 gives 15, and 6 gives 5 instead of 4.
        shape.smallFontSize = std::max(5.0, std::floor(box.fontSize * 0.78));
        shape.margins = marginsOf(box, box.fontSize);
        const bool hasPoints = box.shown.size() > 1 || shape.firstBulletLevel == 0;
        shape.smallAlignment = sidesOf(box, "shpTxLTRAlignCh", "shpTxRTLAlignCh", "l");
        // The settings for headings hold for a single point without a bullet. With several points,
        // or bullets from the first on, the settings for points below hold for the shape's own
        // words as well.
        shape.alignment = hasPoints ? shape.smallAlignment : sidesOf(box, "parTxLTRAlign", "parTxRTLAlign", "ctr");
        const QString anchor = box.parameter(hasPoints ? "txAnchorVertCh" : "txAnchorVert", hasPoints ? "t" : "mid");
        shape.anchor = anchor == QLatin1String("mid") ? QStringLiteral("ctr") : anchor;
        if (hasPoints && box.parameter("txAnchorHorzCh", "none") == QLatin1String("ctr"))
            shape.alignment = { QStringLiteral("ctr"), QStringLiteral("ctr") };
    }

    static TextSides sidesOf(const Box &box, const char *toRight, const char *toLeft, const char *missing)
    {
        const QString side = box.parameter(toRight, missing);
        // Where nothing is said for text read to the left, centred stays centred and the rest goes
        // to the right.
        return { side, box.parameter(toLeft, side == QLatin1String("ctr") ? "ctr" : "r") };
    }

    /// A text without a form belongs to the shape before it that stands for the same points.
    void joinTexts()
    {
        std::vector<LaidShape> &shapes = m_layout.shapes;
        // Compares neighbours in the list. As both need the same parent, the form has no children,
        // which would stand between them. Places are compared as defined, since people may have
        // moved one away from the other.
        for (size_t i = 1; i < shapes.size(); ++i) {
            LaidShape &text = shapes[i], &form = shapes[i - 1];
            if (!text.form.isEmpty() || text.texts.empty() || form.form.isEmpty() || !form.texts.empty()
                || form.parent != text.parent || form.item != text.item || form.isTransition
                || !placeBefore(form).intersects(placeBefore(text)))
                continue;
            // Tested last, as it goes through all connections for both shapes.
            if (shownBy(form) != shownBy(text))
                continue;
            // Words that people left alone go along with their form.
            const auto change = m_changes.constFind(form.point.attribute("modelId"));
            if (change != m_changes.constEnd() && !change->first.isEmpty() && !m_changes.contains(text.point.attribute("modelId"))) {
                const auto &[before, after] = *change;
                // A form defined at 0 with a width of 40 that is now at 100 with 80 gives 2 for
                // wider: its text at 10 with a width of 20 goes to 120 and gets 40. The test for
                // an empty place above keeps zero out of these divisions.
                const double wider = after.width() / before.width(), higher = after.height() / before.height();
                text.place = QRectF(after.left() + (text.place.left() - before.left()) * wider, after.top() + (text.place.top() - before.top()) * higher,
                    text.place.width() * wider, text.place.height() * higher);
            }
            form.textPlace = text.place;
            form.texts = std::move(text.texts);
            form.fontSize = text.fontSize;
            form.smallFontSize = text.smallFontSize;
            form.margins = text.margins;
            form.alignment = text.alignment;
            form.smallAlignment = text.smallAlignment;
            form.anchor = text.anchor;
            form.firstBulletLevel = text.firstBulletLevel;
            // The emptied shape stays in the list, as parents and painting are indexes into it and
            // connections name its id.
            text.texts.clear();
            text.isSeen = false;
        }
    }

    QRectF placeBefore(const LaidShape &shape) const { return m_changes.value(shape.point.attribute("modelId"), { shape.place, {} }).first; }

    QStringList shownBy(const LaidShape &shape) const
    {
        QStringList ids;
        for (const Element &connection : m_layout.connections) {
            if (connection.attribute("type") == QLatin1String("presOf")
                && connection.attribute("destId") == shape.point.attribute("modelId"))
                ids.append(connection.attribute("srcId"));
        }
        return ids;
    }

    void connect(const char *type, const QString &from, const QString &to, int fromOrder, int toOrder)
    {
        const QString order = QString::number(fromOrder);
        // The id is made from the type, both ends and the order, so the same diagram gives the
        // same ids again, and a point shown twice has two of them.
        m_layout.connections.push_back(Element("dgm:cxn",
            { { "modelId", idFrom(QLatin1String(type) + from + to + order) }, { "type", QLatin1String(type) }, { "srcId", from }, { "destId", to },
                { "srcOrd", order }, { "destOrd", QString::number(toOrder) }, { "presId", m_layoutId } }));
    }

    const PointAxes &m_axes;
    const QString m_layoutId;
    Layout m_layout;
    // By label, how many shapes there are and how many are written so far; by data point, how
    // often it was shown; by placeKey, which number freeId tries next.
    QHash<QString, int> m_counts, m_places, m_shownTimes, m_times;
    QSet<QString> m_used;
    QHash<const Box *, int> m_indexes;
    QHash<QString, std::pair<QRectF, QRectF>> m_changes; ///< of places by people: before and after
    QHash<int, int> m_offsets;
};

}

// Reads a number that people's changes left in the saved shape as a fraction: 200% and 200000 both
// give 2. What is no number, not finite, or 1000 and more gives the missing value, so a broken
// file can't throw a shape out of reach.
double Box::changed(const char *name, double missing) const
{
    const Element *own = saved ? saved->child("dgm:prSet") : nullptr;
    QString text = own ? own->attribute(name) : QString();
    const bool isPercent = text.endsWith(QLatin1Char('%'));
    bool isNumber = false;
    const double value = text.remove(QLatin1Char('%')).toDouble(&isNumber) / (isPercent ? 100 : 100000);
    return isNumber && std::abs(value) < 1000 ? value : missing;
}

/// Sizes and shifts that people gave single shapes.
static void followPeople(Box &box)
{
    // The defined place stays null here, which the writer takes as unchanged.
    if (box.place.isNull() || !box.isSeen())
        return;
    const auto part = [&box](const char *name, double missing) { return box.changed(name, missing); };
    // They count as the shape is seen, also one that lies on its side.
    const bool isOnSide = liesOnSide(box.rotation);
    const QRectF seen = isOnSide ? transposed(box.place) : box.place;
    const QSizeF size(seen.width() * part("custScaleX", 1), seen.height() * part("custScaleY", 1));
    const QSizeF beside(box.beside.width() > 0 ? box.beside.width() : seen.width(), box.beside.height() > 0 ? box.beside.height() : seen.height());
    // Scaling keeps the middle and the shifts move it, counted in the shape's own size or in that
    // of its neighbour. A shape 40 wide around 50, with a custScaleX of 1.5 and a custLinFactX of
    // 0.5, gets 60 wide around 70.
    const QPointF middle = seen.center() + QPointF(part("custLinFactX", 0) * seen.width() + part("custLinFactNeighborX", 0) * beside.width(),
        part("custLinFactY", 0) * seen.height() + part("custLinFactNeighborY", 0) * beside.height());
    const QRectF changed(middle - QPointF(size.width(), size.height()) / 2, size);
    if (changed == seen)
        return;
    box.definedPlace = box.place;
    box.place = isOnSide ? transposed(changed) : changed;
}

/// Whether heights are told by sizes of texts.
static bool followsTexts(Box &root)
{
    bool isFound = false;
    root.visit([&](const Box &box) {
        isFound = isFound || std::any_of(box.constraints.begin(), box.constraints.end(), [](const Element *constraint) {
            return constraint->attribute("type") == QLatin1String("h") && constraint->attribute("refType") == QLatin1String("primFontSz");
        });
    });
    return isFound;
}

std::vector<double> adjustmentsOf(const Box &box)
{
    std::vector<double> all;
    const Element *adjustments = box.shape ? box.shape->child("dgm:adjLst") : nullptr;
    for (const Element &adjustment : adjustments ? adjustments->children : std::vector<Element>()) {
        constexpr int Most = 8;
        // Numbers start at 1 and may leave gaps, which stay 0: a 3 alone gives three values. Those
        // outside 1 to 8 are skipped, so no file can make the list huge.
        const int number = adjustment.integer("idx", 1);
        if (number < 1 || number > Most)
            continue;
        all.resize(std::max(all.size(), size_t(number)));
        all[size_t(number) - 1] = adjustment.number("val");
    }
    return all;
}

Geometry2D adjustedForm(const QString &form, const std::vector<double> &adjustments)
{
    // It knows what its values are called.
    Geometry2D geometry(presetShapeTypeFromName(form.toLatin1()));
    for (size_t i = 0; i < adjustments.size() && !geometry.isNull(); ++i)
        geometry.setAdjustValue("adj" + QByteArray::number(int(i) + 1), adjustments[i] * PartsPerWhole);
    return geometry;
}

// Matches the key of the box, as pointFor writes both attributes. Without a dgm:prSet it is null.
QString placeKey(const Element &shape)
{
    const Element *properties = shape.child("dgm:prSet");
    return properties ? placeKey(properties->attribute("presAssocID"), properties->attribute("presName")) : QString();
}

static Layout arrangeAll(const DataModel &model, const Element &definition, const QSizeF &size, const QString &font, Overflow overflow, const KnownPlaces &known)
{
    const PointAxes axes(model);
    // Placing changes the boxes, so each size of text that is tried starts with a new tree. Null
    // when the definition yields no boxes, and the layout is empty then.
    const auto placed = [&](double largestText) {
        std::unique_ptr<Box> root = makeBoxes(model, axes, definition);
        if (!root)
            return root;
        root->largestText = largestText;
        root->font = font;
        root->place = QRectF({}, size);
        placeBoxes(*root, axes);
        return root;
    };
    std::unique_ptr<Box> root = placed(LargestText);
    if (!root)
        return {};
    if (root->isCrowded && followsTexts(*root)) {
        // Rows as high as their texts: the largest texts with which all of them have room.
        double low = SmallestText, high = LargestText - 1;
        // Halves the range in whole steps. Rounding up lets it end: with 10 and 11 left it tries
        // 11 and settles on one of them, while rounding down could try 10 for ever. If even the
        // smallest size is crowded, it is taken all the same.
        while (low < high) {
            const double middle = std::ceil((low + high) / 2);
            placed(middle)->isCrowded ? high = middle - 1 : low = middle;
        }
        root = placed(low);
    }
    root->visit([&](Box &box) {
        // A known place goes before the changes that the saved shape tells, and leaves the defined
        // place null, so it gives no reason to shrink.
        const auto own = known.constFind(placeKey(axes.at(box.point).element().attribute("modelId"), box.name));
        if (own != known.constEnd())
            box.place = *own;
        else if (!box.isConnector())
            followPeople(box);
    });
    placeConnectors(*root, axes); // between the places that people chose
    root->visit([](Box &box) {
        if (box.isConnector())
            followPeople(box);
    });
    // Needs the final places, as the room decides how large a text can be.
    fitTexts(*root, axes, font);
    LayoutWriter writer(axes, definition.attribute("uniqueId"));
    writer.count(*root);
    writer.add(*root, -1, 0);
    return writer.finish(*root, overflow);
}

Layout arrange(const DataModel &model, const Element &definition, const QSizeF &size, const QString &font, Overflow overflow, const KnownPlaces &known)
{
    constexpr int64_t Most = 1500000;
    Budget budget(Most);
    Layout made;
    {
        // The work counts against this budget while the block lasts; its sum is taken once more
        // after that, when this budget is no longer in use.
        const Budget::Use measured(&budget);
        made = arrangeAll(model, definition, size, font, overflow, known);
    }
    Budget::take(budget.taken()); // a file may have thousands of diagrams
    return made;
}

}
