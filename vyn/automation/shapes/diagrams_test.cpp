/*
 * Checks diagrams from creation through editing, saving and undo. Most tests build a three-point
 * diagram with makeSteps or strange, change it within step, and then read a new Diagram from the
 * group, so that they see what the group itself holds and not what an object in memory remembers.
 * places and words reduce the group's shapes to lists that can be compared before and after. A
 * change to a Diagram reaches the shapes through apply(), while keepInto() writes the raw parts
 * that would go into a file.
 */
#include "vyn/automation/shapes/diagrams.h"

#include "core/base/units.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/format_item.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/theme.h"
#include "core/markup/shape_markup.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format.h"
#include "core/text/text_target.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/design/page_theme.h"

using namespace drawing;
using namespace drawing::smartart;

namespace {

// Shared helpers for the tests. Changes to the presentation run inside step, since makeDiagram and
// the setters are meant to be part of a transaction.
struct DiagramsTest : ShapesTest {
    template <class Change> void step(Change &&change)
    {
        // The guard spans the whole change and is marked done after it has returned. One call of
        // step is one entry for undo, which coloursFollowTheTheme counts on.
        KTransToolGuard guard(&presentation->undo(), u"step");
        change();
        guard.done = 1;
    }
    GroupShape *makeSteps()
    {
        // Set from within the lambda, as step itself returns nothing.
        GroupShape *group = nullptr;
        step([&] {
            DataModel model;
            model.setOutline({ { 0, "one", {} }, { 0, "two", {} }, { 0, "three", {} } });
            // In points, whereas offsets and extents of shapes elsewhere in these tests are in
            // EMU.
            const QRectF place(100, 100, 400, 200);
            group = makeDiagram(slide()->getShapeTree(), QStringLiteral("urn:vyn:diagram:steps"), &place, &model);
        });
        return group;
    }
    /// Its shapes stand where our own layout would never put them, or nearly there.
    GroupShape *strange(bool isNearly = false)
    {
        // The shapes are first laid out by the unchanged definition. Only the definition that is
        // kept with them is altered afterwards, without apply(), so the two no longer agree.
        GroupShape *group = makeSteps();
        step([&] {
            Diagram diagram(group);
            const QByteArray own = diagram.layout.document();
            // The text of the definition is edited on a copy, as own is const. One replacement
            // alters where the flow starts, the other just a number, which gives a layout that is
            // nearly right.
            diagram.layout = Element::parse(isNearly ? QByteArray(own).replace("0.65", "0.71") : QByteArray(own).replace("fromL", "fromT"));
            zav::RawParts raw;
            EXPECT_TRUE(diagram.keepInto(raw));
            group->setRawParts(raw);
            // Comes after setRawParts, so that what is remembered belongs to the altered parts.
            dml::rememberDiagram(group);
        });
        // The tests that call strange() rest on this: if the diagram were understood, they would
        // exercise the ordinary layout instead.
        EXPECT_FALSE(Diagram(group).isUnderstood());
        return group;
    }
    // In the order of the children, so two lists compare shape by shape as long as that order
    // stays. Arrows are included.
    static std::vector<QRectF> places(const GroupShape *group)
    {
        std::vector<QRectF> places;
        for (int i = 0; i < group->childCount(); ++i)
            places.push_back(group->childAt(i)->transform2D()->rect());
        return places;
    }
    // Shapes without text, such as arrows, are passed over. Three steps give "one two three",
    // whatever stands between them.
    static QString words(const GroupShape *group)
    {
        QStringList words;
        for (int i = 0; i < group->childCount(); ++i) {
            if (AbstractTextFrame *text = group->childAt(i)->textFrame(); text && text->hasText())
                words.append(wholeText(text).text().trimmed());
        }
        return words.join(QLatin1Char(' '));
    }
};

}

// A diagram made without a model or text starts with the points of its layout. As many shapes must
// show a point as the outline has lines, and some shapes must be left over.
TEST_F(DiagramsTest, onlyBoxesOfPointsAskForWords)
{
    GroupShape *cycle = nullptr;
    step([&] { cycle = makeDiagram(slide()->getShapeTree(), QStringLiteral("urn:vyn:diagram:cycle")); });
    int asking = 0;
    for (int i = 0; i < cycle->childCount(); ++i)
        asking += showsPoint(cycle->childAt(i));
    EXPECT_EQ(Diagram(cycle).model.outline().size(), size_t(asking));
    EXPECT_GT(cycle->childCount(), asking) << "arrows";
}

// The direction set on a paragraph must come along to its box, even where the first letters would
// suggest the other one.
TEST_F(DiagramsTest, linesRunAsInTheTextThatTheyComeFrom)
{
    GroupShape *group = nullptr;
    step([&] {
        AbstractShape *box = slide()->getShapeTree()->childAt(0);
        AbstractTextStream *text = box->makeTextFrame()->ensureTextStream();
        // Four paragraphs, the second of them empty. The first begins with Latin letters but is
        // turned to run from the right, so its direction can't be guessed from its beginning.
        const QString lines = QString::fromUtf8("Heparin بالوريد\r\rabc\rشاي.");
        text->InsertText(0, 0, wstr(lines), lines.size(), nullptr, 0);
        // Position 0 lies in the first paragraph and the last character in the fourth; "abc"
        // between them is left as it is.
        for (const int at : { 0, lines.size() - 1 })
            txEditParagraphs(text, { at, 0 }, [](KTextParaBase *para) { return SUCCEEDED(txTurnParagraph(para, true)); });
        group = textToDiagram(box, QStringLiteral("urn:vyn:diagram:steps"));
    });
    ASSERT_TRUE(group);
    std::string all;
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractTextFrame *frame = group->childAt(i)->textFrame();
        zbase::tv_stdptr<KTextParaBase> para;
        if (frame && frame->hasText() && SUCCEEDED(frame->textstream()->GetCurTextPara(0, para.put(), nullptr)))
            all += (txRunsToLeft(para.get()) ? '<' : '>') + wholeText(frame).text().trimmed().left(3).toStdString();
    }
    // One mark and three letters for each box with words, "<" for right to left. The empty
    // paragraph adds nothing.
    EXPECT_EQ("<Hep>abc<شاي", all);
    step([&] {
        const std::unique_ptr<KDynamicShapeFactory> factory(slide()->getShapeTree()->createDynamicShapeFactory());
        // A frame that was just made must count as having no points, not as having one empty
        // point.
        EXPECT_TRUE(pointsOf(factory->createNormalShape(ShapeRect, false)->makeTextFrame()).root.children.empty()) << "nobody typed there";
    });
}

// Changes of colours, style, words or order must reach shapes whose layout isn't understood
// without moving them.
TEST_F(DiagramsTest, shapesOfOtherProgramsStayWhereTheyAre)
{
    const struct {
        const char *change;
        void (*run)(Diagram &);
        const char *words;
        bool hasNewFill;
    } cases[] = {
        { "colours", [](Diagram &d) { d.colors = colorSets().back().definition; }, "one two three", true },
        { "style", [](Diagram &d) { d.style = quickStyles()[1].definition; }, "one two three", false },
        { "a word", [](Diagram &d) { d.model.root.children[1].setText("2"); }, "one 2 three", false },
        { "order", [](Diagram &d) { d.model.move(d.model.root.children[0].id(), 1); }, "two one three", false },
    };
    // Runs each case twice, on a strange diagram for even i and on a nearly right one for odd i.
    // For i = 5 that is case 2, "a word", with isNearly set.
    for (size_t i = 0; i < 2 * std::size(cases); ++i) {
        const auto &c = cases[i / 2];
        GroupShape *group = strange(i % 2);
        // Taken before the change and compared exactly, without tolerance. In the "order" case the
        // words change places while the list of rectangles stays the same.
        const std::vector<QRectF> before = places(group);
        const Fill fill = group->childAt(0)->fill();
        step([&] {
            Diagram diagram(group);
            c.run(diagram);
            EXPECT_TRUE(diagram.apply());
        });
        EXPECT_EQ(before, places(group)) << c.change;
        EXPECT_EQ(c.words, words(group).toStdString()) << c.change;
        // Works both ways: new colours must change the fill, and the other three changes must not.
        EXPECT_EQ(c.hasNewFill, fill != group->childAt(0)->fill()) << c.change;
        QStringList points;
        // Read from a new Diagram, so the points kept with the group must agree with the words on
        // its shapes.
        for (const Item &item : Diagram(group).model.root.children)
            points.append(item.text());
        EXPECT_EQ(c.words, points.join(QLatin1Char(' ')).toStdString()) << c.change;
    }
}

// Typing must shrink letters to fit both in shapes of an unknown layout and in our own ones that
// somebody moved.
TEST_F(DiagramsTest, wordsFitTheirShapesWhereverTheseStand)
{
    const auto sizeOf = [](AbstractShape *shape) {
        int size = 0;
        wholeText(shape->textFrame()).font()->GetSize(&size);
        return size / TwipsPerPoint;
    };
    const auto type = [&](GroupShape *group, const char *words) {
        AbstractTextStream *text = group->childAt(0)->textFrame()->textstream();
        step([&] {
            // Goes in before the last character of the stream. "one" and the 21 new letters make a
            // single word of 24 letters, which can't be broken at a blank.
            text->InsertText(0, text->GetLength() - 1, wstr(QLatin1String(words)), int(std::strlen(words)), nullptr, 0);
            // Within the same step as the typing, so that words and letter size change together.
            followTexts({ group->childAt(0) });
        });
    };
    GroupShape *own = makeSteps();
    // One inch to the right, so the first box no longer stands where the layout put it.
    step([&] { own->childAt(0)->setOffset(own->childAt(0)->offset() + QPointF(EmuPerInch, 0)); });
    for (GroupShape *group : { strange(), own }) {
        const double before = sizeOf(group->childAt(0));
        type(group, "incomprehensibilities");
        EXPECT_LT(sizeOf(group->childAt(0)), before / 2);
        // The last shape got no new words, so equal sizes mean that the boxes shrink together and
        // not one by one.
        EXPECT_EQ(sizeOf(group->childAt(0)), sizeOf(group->childAt(group->childCount() - 1))) << "all are as large";
    }

    step([&] {
        Diagram diagram(own);
        Element &words = *diagram.model.root.children[0].point.child("dgm:t");
        // The point is left with an empty paragraph that carries nothing but a size for words
        // still to come. sz counts hundredths of a point, so 1100 stands for 11 points.
        words.removeChildren("a:p");
        words.children.push_back(Element("a:p", {}, { Element("a:endParaRPr", { { "sz", "1100" } }) }));
        EXPECT_TRUE(diagram.apply());
    });
    type(own, "new");
    EXPECT_EQ(11, sizeOf(own->childAt(0))) << "the size that waited for words";
}

// Two diagrams that differ only in the styles of their single shapes must look alike once colours
// are chosen for the whole.
TEST_F(DiagramsTest, coloursForAllTakeThePlaceOfStylesForSingleShapes)
{
    GroupShape *const plain = strange(), *const styled = strange();
    step([&] {
        for (int i = 0; i < styled->childCount(); ++i) {
            ShapeStyle style = styled->childAt(i)->style();
            style.setFillReference(StyleMatrixReference(1, Color(Color::Accent6)));
            // An empty fill of its own lets the fill reference of the style show, here Accent6.
            styled->childAt(i)->setFill({});
            styled->childAt(i)->setStyle(style);
        }
    });
    // Fill and reference colour are compared as a pair, as a leftover reference would not show in
    // the fill alone.
    const auto fillOf = [](const GroupShape *group) { return std::pair(group->childAt(0)->fill(), group->childAt(0)->style().fillRefColor()); };
    // Makes sure that the two differ beforehand; otherwise the equality at the end would prove
    // nothing.
    EXPECT_FALSE(fillOf(plain) == fillOf(styled));
    step([&] {
        for (GroupShape *group : { plain, styled }) {
            Diagram diagram(group);
            diagram.choose(&Diagram::colors, colorSets().back().definition);
            EXPECT_TRUE(diagram.apply());
        }
    });
    EXPECT_TRUE(fillOf(plain) == fillOf(styled));
}

/// In one part of what the file keeps of it.
static zav::RawParts withWords(const GroupShape *group, const char *root, const char *before, const char *now)
{
    zav::RawParts parts;
    // Works on a copy of each part and appends it again, so the parts keep their order and those
    // without the root pass through unchanged. Within a part that has it, every occurrence of the
    // words is replaced.
    for (zav::RawParts::Part part : group->rawParts().parts()) {
        if (QByteArray bytes = part.bytes->read(); bytes.contains(root))
            part.bytes = zbase::byteSource(bytes.replace(before, now), part.bytes->name());
        parts.append(part);
    }
    return parts;
}

// The program ended.
TEST_F(DiagramsTest, shapesThatNobodyCountedTakeColours)
{
    GroupShape *group = strange();
    // The blank before the attribute is part of the match, so the tag stays well formed when the
    // attribute goes.
    step([&] { group->setRawParts(withWords(group, "<dgm:dataModel", " presStyleCnt=\"3\"", "")); });
    // Runs on one and the same group, so each set of colours has to cope with what the one before
    // it left.
    for (const CatalogueEntry &set : colorSets()) {
        step([&] {
            Diagram diagram(group);
            diagram.choose(&Diagram::colors, set.definition);
            EXPECT_TRUE(diagram.apply());
        });
    }
    EXPECT_EQ("one two three", words(group));
}

// Words that people wrote over came back in other programs, or changed places.
TEST_F(DiagramsTest, drawingsThatShowOtherWordsThanTheirPointsLeaveThem)
{
    GroupShape *group = makeSteps();
    // The first round replaces the word by itself and shows that an unchanged drawing can be kept.
    // It has to come first: after the second round the drawing has no "one" left to replace.
    for (const char *drawn : { "<a:t>one<", "<a:t>three<" }) {
        zav::RawParts raw;
        step([&] { group->setRawParts(withWords(group, "<dsp:drawing", "<a:t>one<", drawn)); });
        // With "three" in the drawing, the first point still says "one". keepInto must refuse
        // then, since the drawing contradicts the points.
        EXPECT_EQ(QByteArray(drawn) == "<a:t>one<", Diagram(group).keepInto(raw)) << drawn;
    }
}

// A date, a curly quote or an accent of its own cost people their diagram.
TEST_F(DiagramsTest, pointsTakeTheWordsThatAreDrawn)
{
    GroupShape *group = makeSteps();
    step([&] {
        // The opposite of the test above: here the point is altered and the drawing left alone, so
        // the word on the shape wins and the diagram can still be kept.
        group->setRawParts(withWords(group, "<dgm:dataModel", "<a:t>two<", "<a:t>a stranger's<"));
        group->childAt(0)->setFill(Fill(Color::fromQColor(Qt::red)));
    });
    zav::RawParts raw;
    EXPECT_TRUE(Diagram(group).keepInto(raw));
    QByteArray kept;
    for (const zav::RawParts::Part &part : raw.parts())
        kept += part.bytes ? part.bytes->read() : QByteArray();
    // Across all parts together the stray words must be gone, and the drawn word must stand once
    // for the point and once for the drawing.
    EXPECT_FALSE(kept.contains("stranger's"));
    EXPECT_EQ(2, kept.count("<a:t>two<")) << "point and drawing";
}

// The same disagreement, now with a point added at the end. apply() must not write the words of
// the outdated point over those on the shape.
TEST_F(DiagramsTest, newPointsLeaveTheWordsThatAreSeen)
{
    GroupShape *group = makeSteps();
    step([&] {
        group->setRawParts(withWords(group, "<dgm:dataModel", "<a:t>two<", "<a:t>a stranger's<"));
        Diagram diagram(group);
        diagram.model.addAfter(diagram.model.root.children.back().id());
        EXPECT_TRUE(diagram.apply());
    });
    EXPECT_EQ("two", Diagram(group).model.outline()[1].text);
}

/// Others squeeze turned words between margins; they want to be told the area.
TEST_F(DiagramsTest, turnedWordsHaveAnAreaOfTheirOwn)
{
    GroupShape *group = strange();
    const QSizeF size = group->childAt(0)->extents();
    // Half the difference of the sides, taken off left and right and given to top and bottom. A
    // shape of 3000 by 1000 has more = 1000, which leaves 900 by 3000 for the words: the sides
    // swapped, less the extra 100.
    const int more = int(size.width() - size.height()) / 2;
    // The extra 100 makes left and right unequal, so swapping them would miss by 200 in all, far
    // beyond the tolerance of 10 below.
    const QMargins margins(more, -more, more + 100, -more);
    zav::RawParts raw;
    step([&] {
        AbstractTextFrame *frame = group->childAt(0)->textFrame();
        frame->setTextFrameRotation(Angle::fromDegree(270));
        frame->setTextInset(margins);
        EXPECT_TRUE(Diagram(group).keepInto(raw));
        // The shape's parts are replaced by the ones just written, so the change further down
        // starts from the file's form of the diagram.
        group->setRawParts(raw);
        dml::rememberDiagram(group);
    });
    QByteArray drawing;
    for (const zav::RawParts::Part &part : raw.parts()) {
        const QByteArray bytes = part.bytes ? part.bytes->read() : QByteArray();
        if (bytes.contains("<dsp:drawing"))
            drawing = bytes;
    }
    // Angles there count 60000ths of a degree: 270 × 60000 = 16200000.
    EXPECT_TRUE(drawing.contains("<dsp:txXfrm rot=\"16200000\">"));
    // Matches the end of the inset attributes' names with a negative value. The area has to be
    // told by txXfrm and not by margins below zero.
    EXPECT_FALSE(drawing.contains("Ins=\"-"));
    step([&] {
        Diagram diagram(group);
        // Another point than the turned one changes, and still the first shape must keep its
        // rotation and margins.
        diagram.model.root.children[1].setText("2");
        EXPECT_TRUE(diagram.apply());
    });
    const AbstractTextFrame *frame = group->childAt(0)->textFrame();
    EXPECT_EQ(270, frame->textFrameRotation().degree());
    EXPECT_LE(std::abs(frame->textInset().left() - margins.left()) + std::abs(frame->textInset().top() - margins.top()) + std::abs(frame->textInset().right() - margins.right()), 10);
}

// A point is added and removed again in a layout that isn't understood. The row must hold while it
// is there, and the old places must return afterwards.
TEST_F(DiagramsTest, pointsComeAndGoAmongStrangeShapes)
{
    GroupShape *group = strange();
    const std::vector<QRectF> before = places(group);
    const auto change = [&](auto &&run) {
        // Every change reads the diagram anew from the group, as it would be after other work in
        // between.
        step([&] {
            Diagram diagram(group);
            run(diagram.model);
            EXPECT_TRUE(diagram.apply());
        });
    };
    change([](DataModel &model) { model.find(model.addAfter(model.root.children[0].id()))->setText("new"); });
    EXPECT_EQ("one new two three", words(group));
    const std::vector<QRectF> more = places(group);
    for (size_t i = 1; i < more.size(); ++i)
        EXPECT_NEAR(more[0].center().y(), more[i].center().y(), 10) << "they stand in one row, as before";
    // The point at 1 is the "new" one, which was inserted after the first.
    change([](DataModel &model) { model.remove(model.root.children[1].id()); });
    EXPECT_EQ("one two three", words(group));
    const std::vector<QRectF> after = places(group);
    ASSERT_EQ(before.size(), after.size());
    // The shift of the centre and the change in width together must stay below a fiftieth of the
    // width: less than 20000 for a box 1000000 wide.
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_LT((before[i].center() - after[i].center()).manhattanLength() + std::abs(before[i].width() - after[i].width()), before[i].width() / 50) << i;
}

// After a reset the shape must stand where it stood before somebody changed it, although the
// layout alone could not say where that is.
TEST_F(DiagramsTest, resetTakesStrangeShapesBack)
{
    GroupShape *group = strange();
    const std::vector<QRectF> before = places(group);
    AbstractShape *shape = group->childAt(0);
    const Fill fill = shape->fill();
    step([&] {
        shape->setExtents(shape->extents() * 0.5);
        shape->setFill(Fill(Color::fromRgb(0x123456)));
    });
    step([&] {
        Diagram diagram(group);
        diagram.reset();
        EXPECT_TRUE(diagram.apply());
    });
    const std::vector<QRectF> after = places(group);
    ASSERT_EQ(before.size(), after.size());
    // Corner and width may miss by 10 EMU in all, which leaves room for rounding, whereas the fill
    // must match exactly.
    EXPECT_LT((before[0].topLeft() - after[0].topLeft()).manhattanLength() + std::abs(before[0].width() - after[0].width()), 10);
    EXPECT_EQ(fill, group->childAt(0)->fill());
}

/// Boxes are filled, the lines between them only drawn, also when one more comes.
TEST_F(DiagramsTest, oneStyleForBoxesAndLines)
{
    const Color accent(Color::Accent4);
    GroupShape *group = nullptr;
    // Counts shapes that show the accent as their fill, and shapes that show it on their line. A
    // box counts in both, a connecting line in the second only.
    const auto count = [&] {
        std::pair<int, int> filledAndDrawn;
        for (int i = 0; i < group->childCount(); ++i) {
            AbstractShape *shape = group->childAt(i);
            filledAndDrawn.first += shownFill(shape).color() == accent;
            filledAndDrawn.second += Imp_Helper::GetLineFormatImp(shape)->_getLine(shape).fill().color() == accent;
        }
        return filledAndDrawn;
    };
    step([&] {
        DataModel model;
        model.setOutline({ { 0, "head", {} }, { 1, "one", {} }, { 1, "two", {} } });
        group = makeDiagram(slide()->getShapeTree(), QStringLiteral("urn:vyn:diagram:organisation"), nullptr, &model);
    });
    zbase::tv_stdptr<IKShapeRange> range;
    slide()->getShapeTree()->CreateShapeRange(range.put());
    range->AddShape(group, -1, 0);
    step([&] {
        const StyleMatrixReference one(1, accent);
        // Members reaches the shapes inside the group. The same style, with the accent for line
        // and fill, goes to boxes and connectors alike.
        changeAll(*formatTargetOf(range.get()), FormatReach::Members, [&](FormatItem &item) { return item.setStyle({ one, one, {}, FontReference() }); });
    });
    // One head with two points below it gives three boxes and two connecting lines: three shapes
    // are filled, and all five are drawn.
    EXPECT_EQ(std::make_pair(3, 5), count());
    step([&] {
        Diagram diagram(group);
        diagram.model.addAfter(diagram.model.root.children[0].children[0].id());
        EXPECT_TRUE(diagram.apply());
    });
    EXPECT_EQ(std::make_pair(3, 5), count());
}

/// Cut from the list, and pasted after other work.
TEST_F(DiagramsTest, linesThatComeBackBringTheirPictures)
{
    // A removed line that is typed again must get its picture back from an earlier state of the
    // diagram, without undoing what was done to the others since.
    GroupShape *group = nullptr;
    const auto setPicture = [&](int point, QRgb color) {
        QImage image(4, 4, QImage::Format_RGB32);
        image.fill(color);
        zbase::tv_stdptr<IKDrawingDataMgr> pictures;
        group->shapeTree()->GetDrawingDataMgr(pictures.put());
        const BlipAtomPtr atom = createBlipAtom(BlipPng, zbase::byteSource(packedPicture(BlipPng, image)));
        Diagram diagram(group);
        step([&] { diagram.shapeOf(diagram.model.root.children[size_t(point)].id())->setFill(pictureFill(pictures.get(), atom.get())); });
    };
    const auto colorOf = [&](int point) {
        const Diagram diagram(group);
        const Fill fill = diagram.shapeOf(diagram.model.root.children[size_t(point)].id())->fill();
        // 0 stands for a shape without a picture. It can't be mistaken for one of the pictures,
        // whose pixels are opaque.
        return fill.type() == FillPicture ? QImage::fromData(fill.blip().blipAtom()->source()->read()).pixel(1, 1) : 0;
    };
    const auto setOutline = [&](const std::vector<OutlineLine> &lines, const Diagram *earlier) {
        step([&] {
            Diagram diagram(group);
            diagram.setOutline(lines, earlier);
            EXPECT_TRUE(diagram.apply());
        });
    };
    step([&] {
        DataModel model;
        model.setOutline({ { 0, "one", {} }, { 0, "two", {} }, { 0, "three", {} } });
        group = makeDiagram(slide()->getShapeTree(), QStringLiteral("urn:vyn:diagram:steps"), nullptr, &model);
    });
    setPicture(0, 0xFFFF0000);
    // Kept while "one" still has its red picture. This is the state that the later outline is
    // compared with.
    const Diagram whole(group);
    std::vector<OutlineLine> lines = whole.model.outline();
    lines.erase(lines.begin());
    setOutline(lines, nullptr);
    // "two" is the first point by now and gets a blue picture, which the earlier state knows
    // nothing about.
    setPicture(0, 0xFF0000FF);
    lines.push_back({ 0, "one", {} });
    lines.push_back({ 0, "new", {} });
    setOutline(lines, &whole);
    // The points are now two, three, one and new. "two" keeps its later blue picture, "one" finds
    // its red one in the earlier state, and "new" has none to find.
    EXPECT_EQ(0xFF0000FFu, colorOf(0));
    EXPECT_EQ("two three one new", words(group));
    EXPECT_EQ(0xFFFF0000u, colorOf(2));
    EXPECT_EQ(0u, colorOf(3));
}

/// Boxes between two accents, and the words on them, are as if the diagram had been made with the new colours.
TEST_F(DiagramsTest, coloursFollowTheTheme)
{
    const auto made = [this] {
        GroupShape *group = nullptr;
        step([&] {
            DataModel model;
            model.setOutline({ { 0, "one", {} }, { 0, "two", {} }, { 0, "three", {} } });
            const QRectF place(100, 100, 400, 200);
            group = makeDiagram(slide()->getShapeTree(), QStringLiteral("urn:vyn:diagram:steps"), &place, &model);
            Diagram diagram(group);
            const auto &sets = colorSets();
            diagram.colors = std::find_if(sets.begin(), sets.end(), [](const CatalogueEntry &set) { return set.definition.attribute("uniqueId").contains(QLatin1String("range5")); })->definition;
            diagram.apply();
        });
        return group;
    };
    // Fills are resolved to plain RGB through the group's colour scheme, so a change of theme
    // shows even if the fill itself still names the same accent.
    const auto fills = [](const GroupShape *group) {
        std::vector<QRgb> fills;
        for (int i = 0; i < group->childCount(); ++i)
            fills.push_back(FillFetcher(group->colorScheme(), group->childAt(i)->fill()).fillColor().rgb());
        return fills;
    };
    // Once as just made, and once after the diagram has been written to raw parts and read back.
    for (const bool isSaved : { false, true }) {
        GroupShape *group = made();
        const std::vector<QRgb> before = fills(group);
        step([&] {
            // Moved by hand first, so that recolouring can be told from a new layout, which would
            // put the box back.
            group->childAt(0)->setOffset(group->childAt(0)->offset() + QPointF(500000, 900000));
            zav::RawParts raw;
            if (isSaved && Diagram(group).keepInto(raw)) {
                group->setRawParts(raw);
                dml::rememberDiagram(group);
            }
        });
        const QPointF moved = group->childAt(0)->offset();
        step([&] {
            ThemeColorScheme colors = *slide()->getThemeAgent()->colorScheme();
            const QRgb accents[] = { 0x203040, 0xF0E0A0, 0x802020, 0x20C020, 0x102080, 0xFFF0F0 };
            for (int i = 0; i < 6; ++i)
                colors.setColor(Color::SchemeColor(Color::Accent1 + i), Color::fromRgb(accents[i]));
            setThemeParts(slide(), { &colors });
        });
        // Guards against a theme change that had no effect, with which the comparison to a new
        // diagram would mean little.
        EXPECT_NE(before, fills(group));
        EXPECT_LT((group->childAt(0)->offset() - moved).manhattanLength(), EmuPerPoint);
        // A diagram made under the new theme is the measure. It adds one more step to the undo
        // list.
        EXPECT_EQ(fills(made()), fills(group)) << isSaved;
        // The first undo removes the diagram made for the comparison, the second the change of
        // theme. The move before them stays.
        presentation->undo().Undo(0, 1);
        presentation->undo().Undo(0, 1);
        EXPECT_EQ(before, fills(group));
    }
}

// The old address came back with the file.
TEST_F(DiagramsTest, changedLinksOfTheirShapesAreSaved)
{
    ASSERT_TRUE(makeSteps());
    const QString path = program.file("steps.pptx");
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    // Empty at first, as a new diagram has no links. Each round checks what the previous one saved
    // and then stores its own address: the first finds nothing, the second finds the first
    // address, the third the second.
    QString expected;
    for (const char *address : { "https://one.example/", "https://two.example/", "" }) {
        // Closed and opened again in each round, so the address is read from the file and not from
        // memory.
        presentation->Close(VARIANT_FALSE);
        presentation = program.open(path);
        ASSERT_TRUE(presentation);
        const VynShapeTree *tree = slide()->getShapeTree();
        // The cast relies on the diagram being the topmost shape, as makeSteps added it last.
        const auto *group = static_cast<const GroupShape *>(tree->childAt(tree->childCount() - 1));
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
        zbase::tv_stdptr<vynoldapi::ActionSetting> click;
        zbase::tv_stdptr<vynoldapi::Hyperlink> link;
        zbase::tv_bstr now;
        ASSERT_EQ(S_OK, createZavShape(presentation, group->childAt(0), shape.put()));
        ASSERT_TRUE(shape->get_ActionSettings(actions.put()) == S_OK && actions->Item(1, click.put()) == S_OK && click->get_Hyperlink(link.put()) == S_OK);
        link->get_Address(now.put());
        EXPECT_EQ(expected, now.toQString());
        expected = QString::fromLatin1(address);
        link->put_Address(zbase::tv_bstr(expected).get());
        ASSERT_EQ(S_OK, presentation->Save());
    }
}
