/*
 * Checks the layouts of diagrams and the data behind them. Places are compared with drawings that
 * other programs saved in sample files, or with numbers that can be worked out by hand from the
 * catalogue's layouts and from small definitions written in place. Tests with samples are skipped
 * where their files can't be opened. The DiagramData tests change outlines or read markup and look
 * at which points, ids and looks remain. Each test fills models of its own, so their order doesn't
 * matter.
 */
#include "core/base/units.h"
#include "core/markup/package.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/drawing_markup.h"
#include "core/smartart/layout.h"

#include <QSet>
#include <gtest/gtest.h>

#include <cmath>
#include <ctime>

using namespace drawing::smartart;

/// Other programs' diagrams: our places against those that the files remember.
TEST(DiagramLayout, findsThePlacesThatFilesRemember)
{
    // The number of shapes is how many pairs must be found, so a layout whose ids match nothing
    // fails instead of passing without a comparison.
    const struct {
        const char *file;
        QSizeF size; ///< EMU
        int shapes;
    } cases[] = { { "smartart-simple", { 1439862, 939800 }, 4 }, { "shp-shapes", { 3816424, 2304256 }, 5 }, { "autoshapes_autoshape-case001", { 6629400, 4724400 }, 4 }, { "ph-populated-placeholders", { 3657600, 2743200 }, 9 } };
    for (const auto &c : cases) {
        const auto file = opc::Package::open(qEnvironmentVariable("VYN_SAMPLES") + "/pptx/" + c.file + ".pptx");
        if (!file)
            GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
        DataModel model;
        ASSERT_TRUE(model.read(file->read("ppt/diagrams/data1.xml")));
        const Element definition = Element::parse(file->read("ppt/diagrams/layout1.xml"));
        // EMU per millimetre, as arrange works in millimetres: 1439862 by 939800 become about 40
        // by 26.1.
        constexpr double Emu = 36000;
        const Layout layout = arrange(model, definition, c.size / Emu, "Calibri");
        const Element drawing = Element::parse(file->read("ppt/diagrams/drawing1.xml"));
        int compared = 0;
        for (const LaidShape &shape : layout.shapes) {
            for (const Element &drawn : drawing.child("dsp:spTree")->children) {
                // Pairs are found by modelId, which the layout takes over from the shapes saved in
                // the data.
                if (!shape.isSeen || drawn.attribute("modelId") != shape.point.attribute("modelId"))
                    continue;
                ++compared;
                const Element &look = *drawn.child("dsp:spPr"), &transform = *look.child("a:xfrm");
                const Element &offset = *transform.child("a:off"), &size = *transform.child("a:ext");
                constexpr double Near = EmuPerPoint; // one point
                EXPECT_NEAR(shape.place.left() * Emu, offset.number("x"), Near) << c.file;
                EXPECT_NEAR(shape.place.top() * Emu, offset.number("y"), Near) << c.file;
                EXPECT_NEAR(shape.place.width() * Emu, size.number("cx"), Near) << c.file;
                EXPECT_NEAR(shape.place.height() * Emu, size.number("cy"), Near) << c.file;
                // Sizes of text are compared where the first paragraph has a run; sz counts
                // hundredths of a point, so 12 points are 1200.
                const Element *paragraph = shape.fontSize > 0 && drawn.child("dsp:txBody") ? drawn.child("dsp:txBody")->child("a:p") : nullptr;
                const Element *run = paragraph ? paragraph->child("a:r") : nullptr;
                if (run) {
                    EXPECT_EQ(run->child("a:rPr")->number("sz"), shape.fontSize * 100) << c.file;
                }
                // A text without a form is drawn as a plain rectangle.
                EXPECT_EQ(shape.form.isEmpty() ? QString("rect") : shape.form, look.child("a:prstGeom")->attribute("prst")) << c.file;
            }
        }
        EXPECT_EQ(c.shapes, compared) << c.file;
    }
}

/// Whoever enlarges and moves a shape finds it there again; files count the way in sizes that the layout gives.
TEST(DiagramLayout, shiftsCountFromTheUsualSize)
{
    for (const char *name : { "cycle", "matrix", "steps" }) {
        const Element &definition = findEntry(layouts(), QLatin1String("urn:vyn:diagram:") + name)->definition;
        DataModel model;
        model.setOutline({ { 0, "a", {} }, { 0, "b", {} }, { 0, "c", {} }, { 0, "d", {} } });
        // Finds the shape by its words, as its rank in the list differs between layouts. It gives
        // a copy, since the layout may be a temporary that is gone after the call.
        const auto second = [&](const Layout &layout) {
            return *std::find_if(layout.shapes.begin(), layout.shapes.end(), [](const LaidShape &shape) { return !shape.texts.empty() && textOf(*shape.texts.front().point) == "b"; });
        };
        const Layout usual = arrange(model, definition, { 200, 100 }, "Arial");
        LaidShape shape = second(usual);
        // Twice as high, and moved down by half the height of the neighbour. Through model.shapes
        // the point reaches the next layout as a saved shape.
        shape.point.child("dgm:prSet")->set("custScaleY", "200000");
        shape.point.child("dgm:prSet")->set("custLinFactNeighborY", "50000");
        model.shapes = { shape.point };
        const QRectF now = second(arrange(model, definition, { 200, 100 }, "Arial")).place;
        EXPECT_NEAR(shape.place.height() * 2, now.height(), 0.01) << name;
        // Growing keeps the middle, so the shift alone moves it: a shape 20 high around 40 becomes
        // 40 high around 50. This counts on a neighbour of the same height, and on the default
        // Overflow::Allowed, as shrinking would change both numbers.
        EXPECT_NEAR(shape.place.center().y() + shape.place.height() / 2, now.center().y(), 0.01) << name;
    }
}

// Whoever undid all had another file each time.
TEST(DiagramLayout, connectionsKeepTheirNames)
{
    DataModel model;
    model.setOutline({ { 0, "a", {} }, { 1, "b", {} }, { 1, "c", {} }, { 0, "d", {} }, { 0, "e", {} } });
    for (const auto &entry : layouts()) {
        const auto names = [&] {
            QStringList all;
            for (const Element &connection : arrange(model, entry.definition, { 200, 100 }, "Arial").connections)
                all += connection.attribute("modelId");
            return all;
        };
        // Each call lays out the same model anew, so equal lists mean that nothing random and no
        // counter from an earlier call gets into the ids.
        const QStringList first = names();
        EXPECT_EQ(first, names());
        // A set drops what comes twice, so equal sizes mean that no two connections share an id.
        EXPECT_EQ(first.size(), QSet<QString>(first.begin(), first.end()).size()) << "each has its own";
    }
}

// Japanese is written without spaces, and its lines may break between characters. If they broke at
// spaces alone, the sentence without them would be one long word and get much smaller letters. The
// 2 points leave room for lines that break elsewhere.
TEST(DiagramLayout, japaneseSentencesHaveSeveralLines)
{
    const Element &definition = findEntry(layouts(), QLatin1String("urn:vyn:diagram:steps"))->definition;
    const auto sizeOf = [&](const QString &words) {
        DataModel model;
        model.setOutline({ { 0, words, {} }, { 0, words, {} }, { 0, words, {} } });
        const Layout layout = arrange(model, definition, { 200, 100 }, "Noto Sans CJK JP");
        // All three points have the same words, so the first shape with a text speaks for the
        // others.
        return std::find_if(layout.shapes.begin(), layout.shapes.end(), [](const LaidShape &shape) { return !shape.texts.empty(); })->fontSize;
    };
    EXPECT_NEAR(sizeOf("源氏 と平 氏の 争い の始 まり"), sizeOf("源氏と平氏の争いの始まり"), 2);
}

/// LibreOffice has texts where their forms have them, whatever place the drawing tells.
TEST(DiagramLayout, wordsThatJustFitHaveRoomInOtherPrograms)
{
    for (const char *name : { "pyramid", "funnel", "discs", "tiles" }) {
        DataModel model;
        model.setOutline({ { 0, "Library", {} }, { 0, "b", {} }, { 0, "c", {} } });
        const Layout layout = arrange(model, findEntry(layouts(), QLatin1String("urn:vyn:diagram:") + name)->definition, { 200, 100 }, "Carlito");
        // Made from the layout with the first colours and the first style of the catalogue, so the
        // insets checked below are those that are written for other programs.
        const Element drawing = drawingOf(layout, { colorSets().front().definition, quickStyles().front().definition, {}, {} });
        int compared = 0;
        for (const LaidShape &shape : layout.shapes) {
            for (const Element &drawn : drawing.child("dsp:spTree")->children) {
                if (shape.texts.empty() || shape.form.isEmpty() || drawn.attribute("modelId") != shape.point.attribute("modelId"))
                    continue;
                ++compared;
                // The width that the form itself gives its text, in EMU; a text place of the
                // layout may be narrower or wider.
                const double usual = adjustedForm(shape.form, shape.adjustments).textRect(shape.place.size() * EmuPerMillimetre).width();
                const Element &frame = *drawn.child("dsp:txBody")->child("a:bodyPr");
                const double wanted = shape.textPlace.isNull() ? usual : shape.textPlace.width() * EmuPerMillimetre;
                // If the form has room for 100, the text place is 80 wide and the margins are 2 on
                // each side, the written insets must leave more than 76, so together they take
                // less than 24. Otherwise words that fit here would break where a program goes by
                // the form.
                EXPECT_GT(usual - frame.number("lIns") - frame.number("rIns"), wanted - (shape.margins.left() + shape.margins.right()) * EmuPerPoint) << name;
            }
        }
        // One for each of the three points, so the comparison above can't be skipped unnoticed.
        EXPECT_EQ(3, compared) << name;
    }
}

/// Somebody dragged the ellipses to other places and made them wider; the file kept no drawing.
TEST(DiagramLayout, linesLeadToShapesThatPeopleMoved)
{
    const auto file = opc::Package::open(qEnvironmentVariable("VYN_SAMPLES") + "/pptx/stress022.pptx");
    if (!file)
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    DataModel model;
    ASSERT_TRUE(model.read(file->read("ppt/diagrams/data4.xml")));
    const Layout layout = arrange(model, Element::parse(file->read("ppt/diagrams/layout4.xml")), { 254, 149 }, "Calibri");
    std::vector<QPointF> ends;
    std::vector<QRectF> ellipses;
    for (const LaidShape &shape : layout.shapes) {
        // Points of a route count from the corner of its place, so the corner is added to get a
        // point of the diagram. The last one is where the line ends.
        if (!shape.route.isEmpty())
            ends.push_back(shape.place.topLeft() + shape.route.last());
        else if (shape.point.child("dgm:prSet")->attribute("presName") == "parentNode")
            ellipses.push_back(shape.place);
    }
    ASSERT_EQ(8u, ends.size());
    // The loop takes the line and the ellipse of the same rank as a pair and would read beyond the
    // end if there were fewer ellipses.
    ASSERT_EQ(ends.size(), ellipses.size());
    for (size_t i = 0; i < ends.size(); ++i) {
        const QPointF way = ends[i] - ellipses[i].center();
        // Measured in half widths and half heights, a point on the edge is 1 away from the middle:
        // with an ellipse of 40 by 20, an end 20 to its right gives 20 / 40 * 2 = 1.
        EXPECT_NEAR(1, std::hypot(way.x() / ellipses[i].width() * 2, way.y() / ellipses[i].height() * 2), 0.01) << i;
    }
}

/// Five of six rows were made lower than the first.
TEST(DiagramLayout, rowsMakeRoomForWhatPeopleEnlarged)
{
    const auto file = opc::Package::open(qEnvironmentVariable("VYN_SAMPLES") + "/pptx/stress022.pptx");
    if (!file)
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    DataModel model;
    ASSERT_TRUE(model.read(file->read("ppt/diagrams/data5.xml")));
    constexpr double Height = 149;
    const Layout layout = arrange(model, Element::parse(file->read("ppt/diagrams/layout5.xml")), { 254, Height }, "Calibri");
    std::vector<QRectF> rows;
    for (const LaidShape &shape : layout.shapes) {
        // The definition gives the shapes of the rows this name; others in the list are not
        // compared.
        if (shape.point.child("dgm:prSet")->attribute("presName") == "parentText")
            rows.push_back(shape.place);
    }
    ASSERT_EQ(6u, rows.size());
    for (size_t i = 1; i < rows.size(); ++i) {
        EXPECT_GT(rows[0].height(), rows[i].height() * 1.3) << i;
        // Each row begins where the one above ends, give or take 5 percent of the height, about
        // 7.5 millimetres.
        EXPECT_NEAR(0, rows[i].top() - rows[i - 1].bottom(), Height * 0.05) << i;
    }
    // The rows must still fill the diagram together, more than 134 of its 149 millimetres, so
    // lower rows may not simply leave a gap at the end.
    EXPECT_GT(rows.back().bottom() - rows.front().top(), Height * 0.9);
}

// Wraps a piece of markup as the content of the root node, so an algorithm or constraints at its
// beginning hold for the diagram as a whole.
static Element definition(const char *inside)
{
    return Element::parse(QByteArray("<layoutDef xmlns=\"http://schemas.openxmlformats.org/drawingml/2006/diagram\"><layoutNode name=\"n\">") + inside
        + "</layoutNode></layoutDef>");
}

/// Files of 2007 have no drawings, and their lists tell heights by sizes of texts.
TEST(DiagramLayout, rowsAreAsHighAsTheirTexts)
{
    DataModel model;
    for (int i = 0; i < 4; ++i)
        model.root.children.push_back(Item::create("word"));
    // Rows are half as high in millimetres as their texts are in points. The 65 points asked for
    // would make rows of 32.5, 130 for all four, so arrange has to search for a smaller size: 30
    // points give rows of 15, and four of them fill the 60.
    const Element list = definition("<alg type=\"lin\"><param type=\"linDir\" val=\"fromT\"/></alg><constrLst>"
                                    "<constr type=\"h\" for=\"ch\" forName=\"row\" refType=\"primFontSz\" refFor=\"ch\" refForName=\"row\" fact=\"0.5\"/>"
                                    "<constr type=\"primFontSz\" for=\"ch\" forName=\"row\" val=\"65\"/></constrLst><forEach axis=\"ch\" ptType=\"node\">"
                                    "<layoutNode name=\"row\"><alg type=\"tx\"/><shape type=\"rect\"/><presOf axis=\"self\"/></layoutNode></forEach>");
    constexpr double Height = 60;
    double below = 0;
    for (const LaidShape &shape : arrange(model, list, { 100, Height }, "Arial").shapes) {
        if (shape.texts.empty())
            continue;
        EXPECT_NEAR(15, shape.place.height(), 0.01);
        // No row may begin above the end of the one before it; the hundredth allows for rounding.
        EXPECT_GE(shape.place.top(), below - 0.01);
        below = shape.place.bottom();
    }
    // By now this is the end of the last row, which has to reach the lower edge.
    EXPECT_NEAR(Height, below, 0.01);
}

/// Definitions come from files: none may run for ever or place shapes at no place.
TEST(DiagramLayout, survivesNonsense)
{
    // Thirty points, so that loops within loops multiply quickly.
    DataModel model;
    for (int i = 0; i < 30; ++i)
        model.root.children.push_back(Item::create("word"));
    // Two hundred times down to all descendants and up to all ancestors. If points that are met
    // again were added each time, the list would grow with every step.
    const QByteArray endless = "<forEach axis=\"" + QByteArray("des ancst ").repeated(200) + "\"><layoutNode/></forEach>";
    // Among them are loops that refer to themselves, counts and steps that lead nowhere, numbers
    // near the end of the range, NaN and infinity, and algorithms without the children or values
    // they work with.
    const char *cases[] = {
        "",
        endless.constData(),
        "<forEach name=\"a\" axis=\"self\"><layoutNode name=\"b\"><forEach ref=\"a\"/><forEach ref=\"a\"/></layoutNode></forEach>",
        "<forEach name=\"a\" axis=\"des\"><forEach axis=\"root des\"><layoutNode name=\"b\"/></forEach><forEach ref=\"a\"/></forEach>",
        "<forEach name=\"a\" axis=\"root des\"><forEach ref=\"a\"/><forEach ref=\"a\"/></forEach>",
        "<forEach axis=\"ch ch ch par follow preced nonsense\" st=\"-9999999999 0 x\" cnt=\"-1\" step=\"0\"><layoutNode/></forEach>",
        "<alg type=\"cycle\"><param type=\"spanAng\" val=\"0\"/></alg><constrLst><constr type=\"sibSp\" val=\"1e300\"/></constrLst>"
        "<forEach axis=\"ch\" ptType=\"node\"><layoutNode name=\"b\"/></forEach>",
        "<alg type=\"lin\"/><constrLst><constr type=\"w\" for=\"ch\" val=\"-1e300\"/><constr type=\"h\" for=\"ch\" val=\"NaN\"/></constrLst>"
        "<forEach axis=\"ch\" ptType=\"node\"><layoutNode name=\"b\"><alg type=\"tx\"/><presOf axis=\"self\"/></layoutNode></forEach>",
        "<constrLst><constr type=\"primFontSz\" for=\"ch\" refType=\"w\" fact=\"1e308\"/></constrLst>"
        "<forEach axis=\"ch\" ptType=\"node\"><layoutNode name=\"b\"><alg type=\"tx\"/><presOf axis=\"self\"/></layoutNode></forEach>",
        "<forEach axis=\"ch\" ptType=\"node\"><layoutNode name=\"b\"><alg type=\"tx\"/><presOf axis=\"self\"/>"
        "<ruleLst><rule type=\"primFontSz\" val=\"-inf\"/></ruleLst></layoutNode></forEach>",
        "<alg type=\"hierRoot\"/><layoutNode><alg type=\"hierChild\"/></layoutNode>",
        "<alg type=\"snake\"><param type=\"bkpt\" val=\"fixed\"/><param type=\"bkPtFixedVal\" val=\"-3\"/></alg><forEach axis=\"ch\"><layoutNode/></forEach>",
        "<forEach axis=\"ch\"><layoutNode><alg type=\"conn\"/></layoutNode></forEach>",
    };
    // This is time of the processor, so waiting for other programs doesn't count. The limit is for
    // all cases together.
    const clock_t begin = clock();
    for (const char *inside : cases) {
        const Layout layout = arrange(model, definition(inside), { 100, 50 }, "Arial");
        // Caps the shapes that a definition can make out of thirty points, however its loops are
        // nested.
        EXPECT_LE(layout.shapes.size(), 5000u) << inside;
        // NaN is the one value that differs from itself, so the comparison fails for it and for
        // nothing else.
        for (const LaidShape &shape : layout.shapes)
            EXPECT_EQ(shape.place.x(), shape.place.x()) << inside;
    }
    EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 5);
    // Broken markup yields no boxes, and arrangeAll then returns a layout without even a root
    // shape.
    EXPECT_TRUE(arrange(model, Element::parse("<broken"), { 100, 50 }, "Arial").shapes.empty());
}

TEST(DiagramLayout, twoSidesTellASize)
{
    DataModel model;
    model.root.children.push_back(Item::create("word"));
    // Left is 0 and right is 0.5 * 100 - 0.1 * 100 = 40; top is 0.25 * 40 = 10 and bottom is 40.
    // Neither width nor height is given, so they have to come from the sides, as 40 and 30.
    const Layout layout = arrange(model,
        definition("<alg type=\"composite\"/><constrLst><constr type=\"l\" for=\"ch\"/><constr type=\"r\" for=\"ch\" refType=\"w\" fact=\"0.5\"/>"
                   "<constr type=\"rOff\" for=\"ch\" refType=\"w\" fact=\"-0.1\"/>"
                   "<constr type=\"t\" for=\"ch\" refType=\"h\" fact=\"0.25\"/><constr type=\"b\" for=\"ch\" refType=\"h\"/></constrLst>"
                   "<forEach axis=\"ch\" ptType=\"node\"><layoutNode name=\"b\"><alg type=\"tx\"/><shape type=\"rect\"/><presOf axis=\"self\"/></layoutNode></forEach>"),
        { 100, 40 }, "Arial");
    // Parents stand before their children in the list, so the last shape is the one for the word.
    EXPECT_EQ(QRectF(0, 10, 40, 30), layout.shapes.back().place);
}

TEST(DiagramLayout, pointsMayBeTakenFromTheLastOneOn)
{
    DataModel model;
    for (const char *word : { "one", "two", "three" })
        model.root.children.push_back(Item::create(QString::fromLatin1(word)));
    // Counts the shapes with the root among them: 4 when all three points are taken, 2 when it is
    // one.
    const auto count = [&](const QByteArray &which) {
        const QByteArray each = "<alg type=\"lin\"/><forEach axis=\"ch\" ptType=\"node\" " + which
            + "><layoutNode name=\"b\"><alg type=\"tx\"/><shape type=\"rect\"/><presOf axis=\"self\"/></layoutNode></forEach>";
        return arrange(model, definition(each.constData()), { 100, 40 }, "Arial").shapes.size();
    };
    // A negative start counts from the end, and the negative step goes back from there, so all
    // three points are met. Without that step, -1 leaves the last point alone, as many as a count
    // of 1 takes from the front. Which points they are isn't compared.
    EXPECT_EQ(count("st=\"1\""), count("st=\"-1\" step=\"-1\""));
    EXPECT_EQ(count("cnt=\"1\""), count("st=\"-1\""));
}

TEST(DiagramData, aNewListKeepsWhomItNamesAgain)
{
    DataModel model;
    for (const char *name : { "Ann", "Bob", "Eve" })
        model.root.children.push_back(Item::create(QString::fromLatin1(name)));
    const QString bob = model.root.children[1].id(), eve = model.root.children[2].id();
    // The new lines carry no ids, so points are found by their words, even on another level. Ann
    // is gone and Zoe is new, which makes three.
    model.setOutline({ { 0, QStringLiteral("Eve"), {} }, { 1, QStringLiteral("Bob"), {} }, { 1, QStringLiteral("Zoe"), {} } });
    EXPECT_EQ(eve, model.root.children[0].id());
    EXPECT_EQ(bob, model.root.children[0].children[0].id());
    EXPECT_EQ(3, model.count());

    // Only the words of Bob are cut, and pasted into an empty line.
    std::vector<OutlineLine> lines = model.outline();
    // Kept from before the cut, as after it nothing else tells which id belonged to the word Bob.
    const std::vector<OutlineLine> before = lines;
    lines[1].text.clear();
    lines.push_back({ 0, {}, {} });
    model.setOutline(lines);
    // Read again, so the lines carry the ids that the model has by now, also for the empty line
    // added at the end.
    lines = model.outline();
    lines[3].text = QStringLiteral("Bob");
    model.setOutline(lines, before);
    // The pasted line takes back the id that Bob had before the cut. With Eve, the emptied line
    // and Zoe there are four points.
    EXPECT_EQ(bob, model.outline()[3].id);
    EXPECT_EQ(4, model.count());
}

/// A letter more in the outline takes no colour from other words, and no paragraph its own line.
TEST(DiagramData, changedWordsKeepTheLooksOfOthers)
{
    DataModel model;
    model.setOutline({ { 0, QStringLiteral("x"), {} } });
    Element &text = *model.root.children[0].point.child("dgm:t");
    const auto run = [](const char *words, const char *size) {
        Element run("a:r", {}, { Element("a:rPr", { { "sz", QLatin1String(size) } }), Element("a:t") });
        run.children[1].text = QLatin1String(words);
        return run;
    };
    text.removeChildren("a:p");
    // Two runs of different sizes within one word, then a paragraph aligned to the right, so that
    // a look which slips to other words shows up in the result.
    text.children.push_back(Element("a:p", {}, { run("I", "2000"), run("nstitute", "1000") }));
    text.children.push_back(Element("a:p", {}, { Element("a:pPr", { { "algn", "r" } }), run("Paris", "3000") }));
    // Writes the looks as text: for each paragraph its alignment and a bar, then the words and
    // size of each run. Children other than runs are left out.
    const auto shown = [&] {
        QString all;
        for (const Element &paragraph : model.root.children[0].point.child("dgm:t")->children) {
            if (paragraph.name != "a:p")
                continue;
            all += paragraph.child("a:pPr") ? paragraph.child("a:pPr")->attribute("algn") + QLatin1Char('|') : QStringLiteral("|");
            for (const Element &part : paragraph.children) {
                if (part.name == "a:r")
                    all += part.wholeText() + part.child("a:rPr")->attribute("sz") + QLatin1Char(' ');
            }
        }
        return all.toStdString();
    };
    // The cases follow each other on the same model, so each starts from the result of the one
    // before. In the third, the new line stays within the right-aligned paragraph as a run of its
    // own with the same size. The last one drops the second paragraph and takes the size of the
    // first run.
    const char *cases[][2] = { { "Institutes\vParis", "|I2000 nstitutes1000 r|Paris3000 " }, { "Institutes\vin Paris", "|I2000 nstitutes1000 r|in Paris3000 " },
        { "Institutes\vin\vParis", "|I2000 nstitutes1000 r|in3000 Paris3000 " }, { "School", "|School2000 " } };
    for (const auto &[line, expected] : cases) {
        std::vector<OutlineLine> lines = model.outline();
        lines[0].text = QString::fromLatin1(line);
        model.setOutline(lines);
        EXPECT_EQ(expected, shown()) << line;
    }
    std::vector<OutlineLine> lines = model.outline();
    lines.push_back({ 0, QStringLiteral("2. a"), {} });
    for (const char *const line : { "1. \u0627\u0628", "1. a" }) { // Arabic steps, others beside them, and what takes their place
        lines[0].text = QString::fromUtf8(line);
        model.setOutline(lines);
        // Qt goes by the first letter that has a direction, so the digit and the dot before it
        // don't count. The second round sees whether rtl goes away again when Latin words take the
        // place of Arabic ones.
        for (size_t i = 0; i < lines.size(); ++i)
            EXPECT_EQ(lines[i].text.isRightToLeft(), model.root.children[i].point.child("dgm:t")->child("a:p")->child("a:pPr")->number("rtl") == 1) << line << i;
    }
}

TEST(DiagramData, neighboursOfThePromotedStay)
{
    DataModel model;
    model.setOutline({ { 0, QStringLiteral("Hans"), {} }, { 1, QStringLiteral("Ida"), {} }, { 2, QStringLiteral("Kim"), {} }, { 1, QStringLiteral("Jan"), {} } });
    // Ida moves up one level and takes Kim along. Jan came after Ida and stays below Hans instead
    // of becoming a child of Ida.
    model.promote(model.root.children[0].children[0].id());
    QString lines;
    // Puts one dash before the words for each level, so the whole tree can be compared as one
    // line.
    for (const OutlineLine &line : model.outline())
        lines += QString(line.level, QLatin1Char('-')) + line.text + QLatin1Char(' ');
    EXPECT_EQ("Hans -Jan Ida -Kim ", lines.toStdString());
}

/// Some layouts have room for a few only, and people want to hear of the others.
TEST(DiagramData, knowsPointsThatNoShapeShows)
{
    // Of the six points below, matrix is expected to leave out one and opposites three, while the
    // other two layouts show them all.
    for (const auto &[name, hidden] : { std::pair { "steps", 0 }, { "organisation", 0 }, { "matrix", 1 }, { "opposites", 3 } }) {
        DataModel model;
        model.setOutline({ { 0, "a", {} }, { 1, "a1", {} }, { 0, "b", {} }, { 0, "c", {} }, { 0, "d", {} }, { 0, "e", {} } });
        const Element &definition = findEntry(layouts(), QLatin1String("urn:vyn:diagram:") + name)->definition;
        // The model is handed the connections between points and shapes first, as they tell which
        // points are shown.
        model.setShapeConnections(arrange(model, definition, { 200, 100 }, "Carlito").connections);
        EXPECT_EQ(hidden, model.hidden().size()) << name;
    }
}

/// Points that form a ring, or stand in two places, are read once.
TEST(DiagramData, readsPointsOnce)
{
    DataModel model;
    // The connections lead from 0 to 1, from 1 to 2 and from 2 back to 1, so following each of
    // them would never end. The point of the document itself isn't counted, which leaves two.
    ASSERT_TRUE(model.read("<d:dataModel xmlns:d=\"http://schemas.openxmlformats.org/drawingml/2006/diagram\"><d:ptLst><d:pt modelId=\"0\" type=\"doc\"/>"
                           "<d:pt modelId=\"1\"/><d:pt modelId=\"2\"/></d:ptLst><d:cxnLst><d:cxn modelId=\"5\" srcId=\"0\" destId=\"1\" srcOrd=\"0\" destOrd=\"0\"/>"
                           "<d:cxn modelId=\"6\" srcId=\"1\" destId=\"2\" srcOrd=\"0\" destOrd=\"0\"/><d:cxn modelId=\"7\" srcId=\"2\" destId=\"1\" srcOrd=\"0\" destOrd=\"0\"/>"
                           "</d:cxnLst></d:dataModel>"));
    EXPECT_EQ(2, model.count());
}

// Another program showed a stranger's drawing, which the data named as well, in place of the words that people had typed.
TEST(DiagramLayout, dataNameNoDrawingButTheirOwn)
{
    const QByteArray other = "<dgm:extLst><a:ext uri=\"{1}\"><x:dataModelExt xmlns:x=\"http://schemas.microsoft.com/office/drawing/2008/diagram\" relId=\"rId9\"/></a:ext></dgm:extLst>";
    DataModel model;
    QByteArray data = model.write();
    // Inserted before the last closing tag, so the extension lies within the root of the data.
    // Reading has to succeed, and what is written afterwards must no longer have the id of the
    // other drawing.
    ASSERT_TRUE(model.read(data.insert(data.lastIndexOf("</"), other)));
    EXPECT_FALSE(model.write().contains("rId9"));
}
