/*
 * Checks that an existing drawing can follow its model when points are added, removed or moved.
 * Small outlines are laid out, drawn and in some tests altered by hand, then handed to grown() or
 * redrawn() along with the model before and after the change. The helper that draws also writes
 * the shapes and their connections back into its model, so it has to run before that model is
 * copied for the change. Results are compared by the middles and words of the shapes, or by the
 * marks they carry.
 */
#include "core/smartart/grown_drawing.h"

#include "core/base/units.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/kept_drawing.h"
#include "core/smartart/shape_names.h"

#include <gtest/gtest.h>

using namespace drawing::smartart;

namespace {

// In EMU, 36000 to the millimetre, so 200 by 100 mm.
const QSizeF kFrame(7200000, 3600000);

Looks looks()
{
    return { colorSets().front().definition, quickStyles().front().definition, {}, {} };
}

/// As the layout itself puts the shapes, which the model remembers.
Element drawn(DataModel &model, const Element &definition)
{
    // The layout gets the frame in millimetres, grown() gets the same frame in EMU. It also needs
    // the model with its earlier shapes, so these are cleared only afterwards.
    const Layout layout = arrange(model, definition, kFrame / EmuPerMillimetre, "Arial");
    model.shapes.clear();
    for (const LaidShape &shape : layout.shapes)
        model.shapes.push_back(shape.point);
    model.setShapeConnections(layout.connections);
    return drawingOf(layout, looks());
}

// Sizes are left out on purpose of the comparison: two shapes count as the same when their words
// agree and their middles (EMU) lie close together.
struct Seen {
    QPointF middle;
    QString words;
};

std::vector<Seen> shapesOf(const Element &drawing)
{
    std::vector<Seen> shapes;
    for (const Element &shape : drawing.child("dsp:spTree")->children) {
        // Children of the tree without a place of their own, such as the group's properties at its
        // start, are passed over. A missing text is allowed and counts as no words.
        const Element *look = shape.child("dsp:spPr"), *place = look ? look->child("a:xfrm") : nullptr, *text = shape.child("dsp:txBody");
        if (!place)
            continue;
        const Element &offset = *place->child("a:off"), &size = *place->child("a:ext");
        // The offset is the top left corner, so half the size is added: x 1100000 with a width of
        // 5000000 has its middle at 3600000.
        shapes.push_back({ { offset.number("x") + size.number("cx") / 2, offset.number("y") + size.number("cy") / 2 }, text ? text->wholeText() : QString() });
    }
    return shapes;
}

}

/// Whoever goes by the shapes alone finds what the layout would have found.
TEST(GrownDrawing, goesOnAsItsLayoutWould)
{
    // The numbers are depths. In the tree, a has the children e, f and h, while g hangs below f.
    const std::vector<OutlineLine> three { { 0, "a", {} }, { 0, "b", {} }, { 0, "c", {} } }, four { { 0, "a", {} }, { 0, "b", {} }, { 0, "c", {} }, { 0, "d", {} } },
        tree { { 0, "a", {} }, { 1, "e", {} }, { 1, "f", {} }, { 2, "g", {} }, { 1, "h", {} } };
    // The new point becomes the next sibling of the given one; addAfter() returns its id, by which
    // it is looked up again to get its text.
    const auto add = [](DataModel &model, const Item &item) { model.find(model.addAfter(item.id()))->setText("new"); };
    const struct {
        const char *name;
        const std::vector<OutlineLine> &points;
        std::function<void(DataModel &)> change;
        QStringList layouts;
    } cases[] = {
        { "one more", three, [&](DataModel &m) { add(m, m.root.children[0]); },
            { "tiles", "bars", "columns", "labels", "steps", "chevrons", "downwards", "winding", "journey", "cycle", "discs", "organisation", "tree", "overlap", "pyramid", "funnel", "matrix" } },
        { "one less", four, [](DataModel &m) { m.remove(m.root.children[0].id()); },
            { "tiles", "bars", "columns", "labels", "steps", "chevrons", "downwards", "winding", "journey", "organisation", "tree", "overlap", "opposites", "pyramid", "funnel", "matrix" } },
        { "one more below", tree, [&](DataModel &m) { add(m, m.root.children[0].children[0]); }, { "bars", "columns", "steps", "hub", "organisation", "tree" } },
        { "one less below", tree, [](DataModel &m) { m.remove(m.root.children[0].children[0].id()); }, { "bars", "columns", "steps", "hub", "organisation", "tree", "crossroads" } },
    };
    for (const auto &c : cases) {
        for (const QString &name : c.layouts) {
            SCOPED_TRACE(c.name + (" " + name.toStdString()));
            const Element &definition = findEntry(layouts(), "urn:vyn:diagram:" + name)->definition;
            DataModel before;
            before.setOutline(c.points);
            const Element drawing = drawn(before, definition);
            // Copied after drawing, so that both models know the shapes which the drawing shows.
            DataModel now = before;
            c.change(now);
            // The order matters: drawn() replaces the shapes of the model it gets, so grown() has
            // to see the changed model first, while that still holds the shapes of the old
            // drawing.
            const std::vector<Seen> found = shapesOf(grown(drawing, before, now, definition, looks(), kFrame, "Arial").drawing), wanted = shapesOf(drawn(now, definition));
            EXPECT_EQ(wanted.size(), found.size());
            for (const Seen &shape : wanted) {
                // A fortieth of the width is 180000 EMU or 5 mm, measured as the sum of the
                // distances across and down.
                const double near = kFrame.width() / 40;
                EXPECT_TRUE(std::any_of(found.begin(), found.end(), [&](const Seen &own) { return own.words == shape.words && (own.middle - shape.middle).manhattanLength() < near; }))
                    << shape.words.toStdString();
            }
        }
    }
}

/// In drawings that are kept, too, a photo, a link or an alternative text stays with its point and is nobody else's.
TEST(GrownDrawing, leavesToEachPointWhatItWasGiven)
{
    const Element &definition = findEntry(layouts(), "urn:vyn:diagram:steps")->definition;
    DataModel before;
    before.setOutline({ { 0, "a", {} }, { 0, "b", {} }, { 0, "c", {} } });
    // The drawing itself is not needed yet. This call fills the model's shapes, which the loop
    // below marks.
    drawn(before, definition);
    const QString id = before.root.children[1].id();
    for (Element &shape : before.shapes) {
        // Shapes that show nothing, another point or several points are left alone, so the marks
        // go to those of b by itself.
        if (before.shownBy(shape.attribute("modelId")) != QStringList(id))
            continue;
        keepNames(shape, Element("dsp:cNvPr", { { "id", "0" }, { "name", "" }, { "descr", "late" } }));
        shape.child("dgm:spPr")->children.push_back(Element("a:blipFill"));
    }
    // Drawn once more so that the marks get from the model's shapes into the drawing. The checks
    // below look for them there.
    const Element drawing = drawn(before, definition);
    // Checks both directions: the shape reading b must have the marks and the others, those
    // without text included, must not. A null drawing ends this check early, but not the test.
    const auto expectOnlyB = [](const Element &changed, const char *after) {
        ASSERT_FALSE(changed.isNull()) << after;
        for (const Element &shape : changed.child("dsp:spTree")->children) {
            if (shape.name != "dsp:sp")
                continue;
            const bool isB = shape.child("dsp:txBody") && shape.child("dsp:txBody")->wholeText() == "b";
            EXPECT_EQ(isB, shape.child("dsp:nvSpPr")->child("dsp:cNvPr")->attribute("descr") == "late") << after;
            EXPECT_EQ(isB, shape.child("dsp:spPr")->child("a:blipFill") != nullptr) << after;
        }
    };
    DataModel moved = before, more = before;
    moved.move(id, -1);
    // Has to come before redrawn(), which reads from the model's shapes what belongs to the point
    // now standing at each place.
    ASSERT_TRUE(takePlaces(moved, before));
    expectOnlyB(redrawn(drawing, before, looks(), moved, looks()), "a move");
    more.find(more.addAfter(id))->setText("new");
    expectOnlyB(grown(drawing, before, more, definition, looks(), kFrame, "Arial").drawing, "a new point");
}

/// Headings went with the next point when their form had a text, be it an empty one; so did what people had written on arrows.
TEST(GrownDrawing, leavesWordsWhereTheyStand)
{
    // Each point gets two shapes here, and both present the point itself: a form and, apart from
    // it, the words. That makes it possible for the form to have a text body of its own.
    const Element pairs = Element::parse(R"(<dgm:layoutDef xmlns:dgm="http://schemas.openxmlformats.org/drawingml/2006/diagram"><dgm:layoutNode name="all"><dgm:alg type="lin"/><dgm:presOf/>
        <dgm:forEach axis="ch" ptType="node"><dgm:layoutNode name="pair"><dgm:alg type="composite"/><dgm:presOf/>
            <dgm:layoutNode name="form"><dgm:alg type="sp"/><dgm:shape type="rect"/><dgm:presOf axis="self"/></dgm:layoutNode>
            <dgm:layoutNode name="words"><dgm:alg type="tx"/><dgm:shape type="rect"/><dgm:presOf axis="self"/></dgm:layoutNode>
        </dgm:layoutNode></dgm:forEach></dgm:layoutNode></dgm:layoutDef>)");
    // With "x" in pairs, the two old forms keep their x and the form of the new point is empty,
    // which gives one empty text and two x. In steps, the one arrow between two points keeps its
    // x, and the second arrow, needed for three points, comes without.
    const struct {
        const Element &definition;
        const char *aside; ///< in each shape that shows no words
        QStringList words;
    } cases[] = { { pairs, "", { "", "", "", "a", "b", "new" } }, { pairs, "x", { "", "a", "b", "new", "x", "x" } },
        { findEntry(layouts(), "urn:vyn:diagram:steps")->definition, "x", { "", "a", "b", "new", "x" } } };
    for (const auto &c : cases) {
        DataModel before;
        before.setOutline({ { 0, "a", {} }, { 0, "b", {} } });
        Element drawing = drawn(before, c.definition);
        for (Element &shape : drawing.child("dsp:spTree")->children) {
            // Replaces missing and empty bodies alike, so even with an empty aside the shape ends
            // up with a body, a paragraph and a run.
            if (shape.name == "dsp:sp" && (!shape.child("dsp:txBody") || shape.child("dsp:txBody")->wholeText().isEmpty())) {
                Element text("a:t");
                text.text = c.aside;
                shape.removeChildren("dsp:txBody");
                shape.children.push_back(Element("dsp:txBody", {}, { Element("a:bodyPr"), Element("a:p", {}, { Element("a:r", {}, { text }) }) }));
            }
        }
        DataModel now = before;
        now.find(now.addAfter(now.root.children[1].id()))->setText("new");
        QStringList words;
        for (const Seen &shape : shapesOf(grown(drawing, before, now, c.definition, looks(), kFrame, "Arial").drawing))
            words.append(shape.words);
        // Sorted because the order of drawing doesn't matter here; empty texts come first, as in
        // the expected lists.
        words.sort();
        EXPECT_EQ(c.words.join('|').toStdString(), words.join('|').toStdString());
    }
}

// A new point must not land on a title that takes up nearly the whole row between its neighbours.
TEST(GrownDrawing, goesAroundAWideTitle)
{
    const Element &definition = findEntry(layouts(), "urn:vyn:diagram:hub")->definition;
    DataModel before;
    before.setOutline({ { 0, "title", {} }, { 1, "a", {} }, { 1, "b", {} } });
    Element drawing = drawn(before, definition);
    // As strangers draw it: the title fills the room between its points.
    const struct {
        // Left to right the shapes cover 0 to 1000000, 1100000 to 6100000 and 6200000 to 7200000,
        // the full width of the frame with gaps of 100000. The shared y of 1300000 and height of
        // 1000000 put their middles at 1800000, half the frame's height.
        const char *words;
        double x, width;
    } places[] = { { "a", 0, 1000000 }, { "title", 1100000, 5000000 }, { "b", 6200000, 1000000 } };
    for (Element &shape : drawing.child("dsp:spTree")->children) {
        const Element *text = shape.child("dsp:txBody");
        for (const auto &place : places) {
            if (!text || text->wholeText() != QLatin1String(place.words))
                continue;
            Element &transform = *shape.child("dsp:spPr")->child("a:xfrm");
            transform.child("a:off")->set("x", QString::number(place.x));
            transform.child("a:off")->set("y", "1300000");
            transform.child("a:ext")->set("cx", QString::number(place.width));
            transform.child("a:ext")->set("cy", "1000000");
        }
    }
    DataModel now = before;
    now.find(now.addAfter(now.root.children[0].children[0].id()))->setText("new");
    const std::vector<Seen> found = shapesOf(grown(drawing, before, now, definition, looks(), kFrame, "Arial").drawing);
    const auto middleOf = [&](const char *words) {
        const auto shape = std::find_if(found.begin(), found.end(), [&](const Seen &own) { return own.words == QLatin1String(words); });
        return shape == found.end() ? QPointF() : shape->middle;
    };
    // A fifth of the height is 720000 EMU, more than the 500000 from the title's middle to its
    // upper or lower edge.
    EXPECT_GT((middleOf("new") - middleOf("title")).manhattanLength(), kFrame.height() / 5);
}
