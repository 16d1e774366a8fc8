/*
 * Carries an existing drawing over to a changed model whose tree still has the same form, leaving
 * shapes where they are drawn. Points are paired by their position in the tree. First takePlaces()
 * makes the shapes of the new model belong to the points now standing at their places; then
 * redrawn() paints the same shapes for the old and the new model and takes over just what differs
 * between the two, so that whatever else the drawing holds survives. Its result is null when
 * changed words have no shape to appear in.
 */
#include "core/smartart/kept_drawing.h"

#include "core/base/file_units.h"
#include "core/smartart/drawn_words.h"
#include "core/smartart/shape_names.h"

#include <QHash>
#include <QSet>

#include <algorithm>

namespace drawing::smartart {

namespace {

using Pairs = std::vector<std::pair<const Item *, const Item *>>;

/// Each point with the one that stands in its place now. False when the trees have different forms.
bool pairUp(const Item &before, const Item &now, Pairs &pairs)
{
    // Added before the children are compared, so parents precede their children, and a failed
    // comparison leaves the pairs found so far in the list. The sizes are compared first because
    // std::equal gets no end for the second list and would run past it.
    pairs.emplace_back(&before, &now);
    return before.children.size() == now.children.size() && before.isAssistant() == now.isAssistant()
        && std::equal(before.children.begin(), before.children.end(), now.children.begin(),
            [&pairs](const Item &a, const Item &b) { return pairUp(a, b, pairs); });
}

const Element *propertiesOf(const Element &shape)
{
    return shape.child("dgm:prSet");
}

/// What a drawn shape is, as far as its colours depend on it.
LaidShape laidShape(const Element &drawn, const DataModel &model, const QHash<QString, std::pair<const Item *, bool>> &owners)
{
    LaidShape shape;
    shape.isSeen = true;
    for (const Element &candidate : model.shapes) {
        if (candidate.attribute("modelId") == drawn.attribute("modelId"))
            shape.point = candidate;
    }
    // A drawn shape that the model doesn't know gets a bare point with just its id. It then has no
    // presAssocID to be found by, so its item stays null and it is no transition.
    if (shape.point.isNull())
        shape.point = Element("dgm:pt", { { "modelId", drawn.attribute("modelId") } });
    const Element &properties = shape.point.ensureFirst("dgm:prSet");
    std::tie(shape.item, shape.isTransition) = owners.value(properties.attribute("presAssocID"));
    // Invisible means no fill at all, or a plain colour with an alpha of 0. A missing holder
    // counts as visible.
    const auto isInvisible = [](const Element *holder) {
        const Element *fill = holder ? holder->child("a:solidFill") : nullptr;
        const Element *color = fill && !fill->children.empty() ? &fill->children.front() : nullptr, *alpha = color ? color->child("a:alpha") : nullptr;
        return holder && (holder->child("a:noFill") || (alpha && alpha->number("val") == 0));
    };
    const Element *look = drawn.child("dsp:spPr");
    // Anything filled is taken for a form and anything with merely a line for a route; with both
    // invisible it is neither. A shape without dsp:spPr counts as filled, so the line is looked up
    // only where there are properties.
    if (!isInvisible(look))
        shape.form = QStringLiteral("rect");
    else if (!isInvisible(look->child("a:ln")))
        shape.route = { {}, {} };
    return shape;
}

Layout layoutOf(const Element &tree, const DataModel &model)
{
    // Maps the id of each point, and that of the transition after it, to the item; the flag tells
    // the two apart. The root is not entered, as collecting starts with its children.
    QHash<QString, std::pair<const Item *, bool>> owners;
    const std::function<void(const Item &)> collect = [&](const Item &item) {
        owners.insert(item.id(), { &item, false });
        owners.insert(item.after.attribute("modelId"), { &item, true });
        std::for_each(item.children.begin(), item.children.end(), collect);
    };
    std::for_each(model.root.children.begin(), model.root.children.end(), collect);
    Layout layout;
    for (const Element &drawn : tree.children) {
        if (drawn.name != "dsp:sp")
            continue;
        // Painted in the order of the tree, so the n-th dsp:sp becomes the n-th shape of the
        // layout. redrawn() relies on that to match them by index.
        layout.painting.push_back(int(layout.shapes.size()));
        layout.shapes.push_back(laidShape(drawn, model, owners));
    }
    return layout;
}

// The alternatives for the fill of a shape or a line, of which it has one at a time. relined()
// also uses the list to tell a line's fill from its other parts.
const char *const kFills[] = { "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" };

const Element *fillOf(const Element *holder)
{
    for (const char *name : kFills) {
        if (const Element *fill = holder ? holder->child(name) : nullptr)
            return fill;
    }
    return nullptr;
}

// Nothing gives empty markup, so two missing elements compare as equal and a missing one differs
// from one that is there.
QByteArray markupOf(const Element *element)
{
    return element ? element->fragment() : QByteArray();
}

/// Lines keep their width and arrows as long as nobody asks for others.
Element relined(const Element *drawn, const Element *before, const Element *now)
{
    Element line = now ? *now : Element("a:ln");
    if (!drawn)
        return line;
    // An attribute of the drawn line survives if neither look sets it. Had the old look set a
    // width and the new one not, the drawn width would go too, as it came from the old look.
    for (const auto &[name, value] : drawn->attributes) {
        if (line.attribute(name).isNull() && (!before || before->attribute(name).isNull()))
            line.set(name, value);
    }
    for (const Element &part : drawn->children) {
        // The drawn fill is left behind because the new line decides on its colour. Dashes, joins
        // and arrowheads come along unless the new line has its own.
        const bool isFill = std::find(std::begin(kFills), std::end(kFills), part.name) != std::end(kFills);
        if (!isFill && !line.child(part.name))
            line.children.push_back(part);
    }
    return line;
}

/// Takes over whatever differs between two looks.
void repaint(Element &drawn, const Element &before, const Element &now)
{
    Element &look = *drawn.child("dsp:spPr");
    const Element &lookBefore = *before.child("dsp:spPr"), &lookNow = *now.child("dsp:spPr");
    // Collected in the order in which the file format wants the children of dsp:spPr: place,
    // geometry, fill, line, effects. These are copies, since the pointers lead into the very list
    // that is replaced at the end.
    std::vector<Element> parts;
    const auto add = [&parts](const Element *part) {
        if (part)
            parts.push_back(*part);
    };
    for (const char *place : { "a:xfrm", "a:prstGeom", "a:custGeom" })
        add(look.child(place));
    const Element *fill = fillOf(&look), *fillNow = fillOf(&lookNow);
    // The two computed looks are compared with each other, not with the drawing. A shape drawn red
    // stays red if its computed fill is blue both before and now; if that turns from blue to
    // green, the shape becomes green.
    const bool hasNewFill = markupOf(fillOf(&lookBefore)) != markupOf(fillNow);
    add(hasNewFill ? fillNow : fill);
    const Element *line = lookBefore.child("a:ln"), *lineNow = lookNow.child("a:ln");
    if (markupOf(line) != markupOf(lineNow))
        parts.push_back(relined(look.child("a:ln"), line, lineNow));
    else
        add(look.child("a:ln"));
    for (const char *name : { "a:effectLst", "a:effectDag", "a:scene3d", "a:sp3d" })
        add(markupOf(lookBefore.child(name)) != markupOf(lookNow.child(name)) ? lookNow.child(name) : look.child(name));
    look.children = std::move(parts);

    const Element *style = now.child("dsp:style");
    // Without a style in the new look the drawn one stays as well.
    if (!style || markupOf(before.child("dsp:style")) == markupOf(style))
        return;
    drawn.removeChildren("dsp:style");
    // The style has to follow directly after dsp:spPr, which must exist here, as it must for the
    // lines above.
    drawn.children.insert(std::find_if(drawn.children.begin(), drawn.children.end(), [](const Element &part) { return part.name == "dsp:spPr"; }) + 1, *style);
}

/// What people did to a shape's size and place.
struct Shift {
    QPointF moved; ///< parts of its size
    double wider, higher, turned; ///< factors; 1/60000 degree

    explicit Shift(const Element &shape)
    {
        // Shapes without properties are read as if nobody had touched them: not moved or turned,
        // with a scale of 1.
        static const Element none("dgm:prSet");
        const Element &own = propertiesOf(shape) ? *propertiesOf(shape) : none;
        moved = QPointF(own.number("custLinFactX") + own.number("custLinFactNeighborX"), own.number("custLinFactY") + own.number("custLinFactNeighborY")) / PartsPerWhole;
        // Kept above zero because putBack() divides by it.
        wider = std::max(0.001, own.number("custScaleX", PartsPerWhole) / PartsPerWhole);
        higher = std::max(0.001, own.number("custScaleY", PartsPerWhole) / PartsPerWhole);
        turned = own.number("custAng");
    }
};

/// Shapes that are to forget it go back to where they were drawn at first.
void putBack(Element &drawn, const Shift &before, const Shift &now)
{
    Element *place = drawn.child("dsp:spPr")->child("a:xfrm");
    Element *offset = place ? place->child("a:off") : nullptr, *size = place ? place->child("a:ext") : nullptr;
    // Nothing is written unless the shift differs, so untouched shapes keep their exact numbers.
    const bool isSame = before.moved == now.moved && before.wider == now.wider && before.higher == now.higher && before.turned == now.turned;
    if (!offset || !size || isSame)
        return;
    // Takes the old scale out of the drawn size, then applies the new one around the middle. A
    // shape at x 0, 200 wide and drawn at twice its width, that is to have its plain width again:
    // first and next are 100 wide, and x becomes 0 + 100 - 50 = 50, so the middle stays at 100.
    const QSizeF seen(size->number("cx"), size->number("cy")), first(seen.width() / before.wider, seen.height() / before.higher);
    const QSizeF next(first.width() * now.wider, first.height() * now.higher);
    // In parts of the unscaled size: going from 0.5 to 0 moves a shape that was first 100 wide by
    // 50 to the left.
    const QPointF way = now.moved - before.moved;
    const auto set = [](Element &element, const char *name, double value) { element.set(name, QString::number(qRound64(value))); };
    set(*offset, "x", offset->number("x") + seen.width() / 2 + way.x() * first.width() - next.width() / 2);
    set(*offset, "y", offset->number("y") + seen.height() / 2 + way.y() * first.height() - next.height() / 2);
    set(*size, "cx", next.width());
    set(*size, "cy", next.height());
    set(*place, "rot", place->number("rot") + now.turned - before.turned);
}

}

bool haveSameVariables(const DataModel &before, const DataModel &now)
{
    const auto variablesOf = [](const Element &shape) {
        const Element *properties = propertiesOf(shape);
        return markupOf(properties ? properties->child("dgm:presLayoutVars") : nullptr);
    };
    // Compares shape by shape in their order. Differing numbers of shapes count as different, and
    // a shape without variables equals another without.
    return std::equal(before.shapes.begin(), before.shapes.end(), now.shapes.begin(), now.shapes.end(),
        [&](const Element &a, const Element &b) { return variablesOf(a) == variablesOf(b); });
}

bool takePlaces(DataModel &now, const DataModel &before)
{
    Pairs pairs;
    // Nothing in the model has been touched yet, so after false it is as it was.
    if (!pairUp(before.root, now.root, pairs))
        return false;
    // From the id that stood at a place to the one standing there now, for points as well as for
    // the transitions before and after them. Ids that are not in it stay as they are.
    QHash<QString, QString> next;
    for (const auto &[old, own] : pairs) {
        next.insert(old->id(), own->id());
        for (const auto transition : { &Item::before, &Item::after })
            next.insert((old->*transition).attribute("modelId"), (own->*transition).attribute("modelId"));
    }
    const auto follow = [&next](Element &element, const char *name) {
        const QString id = element.attribute(name);
        element.set(name, next.value(id, id));
    };
    // The loop below overwrites the shapes while others still need their former contents. When a
    // and b change places, the first shape takes b's look, and the second must still find a's. The
    // pointers in ofPoints lead into this copy, too.
    const std::vector<Element> shapes = now.shapes;
    QHash<QString, std::vector<const Element *>> ofPoints;
    for (const Element &shape : shapes) {
        if (const Element *properties = propertiesOf(shape))
            ofPoints[properties->attribute("presAssocID")].push_back(&shape);
    }
    QHash<QString, size_t> places; // among the shapes of a point, as some layouts name them by their number
    for (Element &shape : now.shapes) {
        Element *properties = shape.child("dgm:prSet");
        if (!properties)
            continue;
        const QString old = properties->attribute("presAssocID");
        follow(*properties, "presAssocID");
        // The shapes that belonged to the arriving point before this pass; what they were given is
        // what this shape has to take over.
        const std::vector<const Element *> &others = ofPoints[properties->attribute("presAssocID")];
        const size_t place = places[old]++;
        // The counterpart is the shape of the same presName, or else the one with the same number
        // among its point's shapes.
        const auto named = std::find_if(others.begin(), others.end(), [properties](const Element *other) {
            return propertiesOf(*other)->attribute("presName") == properties->attribute("presName");
        });
        // Shapes whose point stays are left alone, as are those for which the arriving point has
        // no counterpart.
        if (properties->attribute("presAssocID") == old || (named == others.end() && place >= others.size()))
            continue;
        // What people gave a shape goes along with its point.
        const Element &own = named == others.end() ? *others[place] : **named;
        const Element *look = own.child("dgm:spPr"), *style = propertiesOf(own)->child("dgm:style");
        // The look is replaced only where both shapes have one. The style below is removed in any
        // case, so that the former point's style doesn't stay with the new one.
        if (Element *present = look ? shape.child("dgm:spPr") : nullptr)
            *present = *look;
        properties->removeChildren("dgm:style");
        if (style)
            properties->children.push_back(*style);
        keepNames(shape, keptNames(own));
    }
    std::vector<Element> connections = now.shapeConnections();
    for (Element &connection : connections) {
        // These connections lead from a point to a shape that presents it, so their source changes
        // with the point while the shape at the other end stays.
        if (connection.attribute("type") == QLatin1String("presOf"))
            follow(connection, "srcId");
    }
    now.setShapeConnections(std::move(connections));
    return true;
}

/// Alternative texts and links of the shape that stands there now.
static void rename(Element &drawn, const Element &before, const Element &now)
{
    const Element names = keptNames(now);
    Element *own = drawn.child("dsp:nvSpPr") ? drawn.child("dsp:nvSpPr")->child("dsp:cNvPr") : nullptr;
    // If the names are the same for both models, those in the drawing stand, even where they
    // differ from the model's. Otherwise the drawn shape still keeps its id and name.
    if (!own || names.fragment() == keptNames(before).fragment())
        return;
    for (const char *name : { "descr", "hidden", "title" })
        own->set(name, names.attribute(name));
    own->children = names.children;
}

/// Takes over how words stand in a shape where people chose that for the point that was there or for the one that is.
static void reframe(Element &frame, const Element &wanted, const Item &before, const Item &now)
{
    // Goes part by part. The former point's choice must not stay behind, and the arriving point's
    // must come along, so either of them is reason enough to take the value from the frame that
    // the arriving point had.
    for (const FramePart &part : kFrameParts) {
        const auto isChosen = [&part](const Item &item) {
            const Element *text = item.point.child("dgm:t"), *own = text ? text->child("a:bodyPr") : nullptr;
            return own && !own->attribute(part.name).isNull();
        };
        if (isChosen(before) || isChosen(now))
            frame.set(part.name, wanted.attribute(part.name));
    }
}

/// The lines of a shape that shows these points, each as it was and as it is.
static std::vector<Element> reworded(const std::vector<Element> &lines, const Pairs &points)
{
    std::vector<Element> words;
    size_t next = 0;
    for (const auto &[before, now] : points) {
        const size_t had = std::max<size_t>(1, paragraphsOf(before->point.child("dgm:t")).size()), count = std::min(had, lines.size() - next);
        if (!count)
            break;
        // Unchanged words keep their drawn lines with all their formatting. Changed ones are
        // dressed like the first line the point had, however many paragraphs there are now.
        if (wordsOf(*before) == wordsOf(*now)) {
            words.insert(words.end(), lines.begin() + long(next), lines.begin() + long(next + count));
        } else {
            for (const Element &paragraph : paragraphsOf(now->point.child("dgm:t")))
                words.push_back(dressed(paragraph, lines[next]));
        }
        next += count;
    }
    // Lines beyond those of the points belong to none of them and stay at the end.
    words.insert(words.end(), lines.begin() + long(next), lines.end());
    return words;
}

Element redrawn(Element drawing, const DataModel &before, const Looks &looksBefore, const DataModel &now, const Looks &looks)
{
    Element &tree = *drawing.child("dsp:spTree");
    // Gathered before anything is changed, because the loop below alters these frames and a point
    // that moved needs the one from its former place. A shape counts for the first point it shows.
    QHash<QString, Element> frames; // of points, as they were
    for (const Element &drawn : tree.children) {
        const QString point = before.shownBy(drawn.attribute("modelId")).value(0);
        const Element *body = point.isEmpty() ? nullptr : drawn.child("dsp:txBody"), *frame = body ? body->child("a:bodyPr") : nullptr;
        if (frame)
            frames.insert(point, *frame);
    }
    constexpr size_t Names = 2; // what stands before the shapes in each drawing
    // Both come from the same tree, so shapes, old paint and new paint line up by index. This
    // needs each child after the first two to be a dsp:sp, as layoutOf() passes over others.
    const Layout seenBefore = layoutOf(tree, before), seen = layoutOf(tree, now);
    const Element paintedBefore = drawingOf(seenBefore, looksBefore), painted = drawingOf(seen, looks);
    Pairs pairs;
    // Expects trees of the same form, which is what takePlaces() reports; the answer is not looked
    // at again here.
    pairUp(before.root, now.root, pairs);
    const QSet<QString> forms = formsBehindWords(tree, before);
    QHash<QString, std::pair<const Item *, const Item *>> points;
    // Points whose words have changed and have not yet turned up in a shape.
    QSet<QString> unseen;
    for (const auto &[old, own] : pairs) {
        points.insert(own->id(), { old, own });
        if (wordsOf(*old) != wordsOf(*own))
            unseen.insert(own->id());
    }
    for (size_t i = Names; i < tree.children.size(); ++i) {
        Element &drawn = tree.children[i];
        repaint(drawn, paintedBefore.children.front().children[i], painted.children.front().children[i]);
        rename(drawn, seenBefore.shapes[i - Names].point, seen.shapes[i - Names].point);
        putBack(drawn, Shift(seenBefore.shapes[i - Names].point), Shift(seen.shapes[i - Names].point));
        // Looked up only now, since repaint() may insert a style among the children and so move
        // them in memory. Forms behind words keep what is written on them and don't count as
        // showing their point.
        Element *body = forms.contains(drawn.attribute("modelId")) ? nullptr : drawn.child("dsp:txBody");
        Pairs shown;
        for (const QString &id : body ? now.shownBy(drawn.attribute("modelId")) : QStringList()) {
            if (points.contains(id)) {
                shown.push_back(points.value(id));
                unseen.remove(id);
            }
        }
        if (shown.empty())
            continue;
        // Where a shape shows several points, the first one decides how the words stand.
        if (Element *frame = body->child("a:bodyPr"); frame && frames.contains(shown.front().second->id()))
            reframe(*frame, frames.value(shown.front().second->id()), *shown.front().first, *shown.front().second);
        const std::vector<Element> words = reworded(paragraphsOf(body), shown);
        // Just the paragraphs are exchanged; the frame and list styles before them stay, and the
        // new paragraphs go to the end, where the format expects them.
        body->removeChildren("a:p");
        body->children.insert(body->children.end(), words.begin(), words.end());
    }
    // A changed text that no shape shows would be lost without notice, so the whole drawing is
    // given up instead.
    return unseen.isEmpty() ? drawing : Element();
}

}
