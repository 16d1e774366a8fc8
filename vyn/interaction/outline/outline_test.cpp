/*
 * Drives the editing of an outline, one run of text made of the titles and texts of a
 * presentation's slides, and checks what becomes of the slides. The fixture writes three slides
 * through the outline itself, so the calls it uses are under test from the start. A test then
 * finds a position by a letter, changes something through the outline or its text stream, and
 * compares the whole outline, read back as one line, with the expected one. Tables of cases share
 * one presentation, so each round has to leave the starting text behind, either by undoing a
 * finished step or by leaving the step unfinished.
 */
#include "vyn/interaction/outline/outline.h"

#include "core/api/enums.h"
#include "core/drawing/shape_place.h"
#include "core/maths/math_editor.h"
#include "core/store/trans_guard.h"
#include "core/text/list_format.h"
#include "core/text/text_format.h"
#include "core/text/text_services.h"
#include "core/text/text_target.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>

namespace {

/// The outline is written as "Title|-text|--deeper", with a slash before each further slide.
struct OutlineTest : testing::Test {
    OutlineTest()
        : presentation(program.addPresentation())
        , frame(VynOutlineTextFrame::create(presentation->coreDocument()))
        , text(frame->outline())
        , outline(text)
    {
        KTransToolGuard step(&presentation->undo(), u"type");
        write("One|-a|--b|-c/Two|-d/Three");
        // Marks the step as finished, so the starting text stays and counts as an undo step of its
        // own. Tests that call Undo must not go back further than their own step, or this text
        // goes too.
        step.done = 1;
    }
    // Runs before the members are destroyed, so the frame is released while the program and its
    // presentation still exist.
    ~OutlineTest() override { frame->decRef(); }

    // Walks through the wanted string with one position, which moves on behind the letters just
    // written. The first line of a slide goes into its title, the second into the next
    // placeholder, and further ones become new paragraphs there. Going on from the last
    // placeholder is also what makes the next slide.
    void write(const QString &wanted)
    {
        int at = outline.EnsureTitleShape(0) ? 0 : -1;
        const QStringList slides = wanted.split('/');
        for (int slide = 0; slide < slides.size(); ++slide) {
            const QStringList lines = slides.at(slide).split('|');
            for (int line = 0; line < lines.size(); ++line) {
                if (line)
                    at = line == 1 ? outline.gotoNextPlaceholder(at) : (text->InsertParagraph(at, '\r'), at + 1);
                else if (slide)
                    at = outline.gotoNextPlaceholder(at);
                QString letters = lines.at(line);
                // Dashes are counted and removed wherever they stand in the line, so the words
                // themselves can't contain any.
                const int level = letters.count('-');
                letters.remove('-');
                text->InsertText(at, 0, reinterpret_cast<const WCHAR *>(letters.utf16()), letters.size(), nullptr, 0);
                at += letters.size();
                // Levels are reached one indent at a time and read again after each, because a new
                // paragraph may start at the level of the one above. After "--b", the line "-c"
                // may have to come back up.
                while (levelAt(at) < level)
                    outline.indent({ at, 0 }, 1);
                while (levelAt(at) > level)
                    outline.indent({ at, 0 }, -1);
            }
        }
    }
    // Titles are 0 and texts start at 1, so the result equals the number of dashes: a text whose
    // Pap::Level is 1 gives 2, as "--b" does.
    int levelAt(int position)
    {
        const KVynObjUnit *unit = text->locateUnit(position);
        zbase::tv_stdptr<zav::KPropertyBag> format;
        text->GetCurPapx(text->LocateParaGCP(position), format.put(), nullptr, 0);
        return unit->isTitle ? 0 : 1 + int(getPropBagValue(format.get(), Pap::Level));
    }
    // The reverse of write(): a paragraph at level 0 begins a slide and gets a slash, others get a
    // bar. The last character of each range is the paragraph's end and is left out. An empty title
    // still shows, as two slashes in a row or one at the end.
    QString shown()
    {
        QString all;
        for (int i = 0; i < text->GetParaCount() && !text->units().empty(); ++i) {
            TxBeanGCPRange range;
            text->GetCurPapx(i, nullptr, &range, 0);
            const int level = levelAt(range.start);
            all += !i ? "" : level ? "|" : "/";
            all += QString(level, '-') + text->text(range.start, range.length - 1);
        }
        return all;
    }
    /// The place of a letter; "a+" is behind it.
    int place(const QString &letter) { return text->text().indexOf(letter.at(0)) + letter.size() - 1; }

    // The order of these members matters: each is built from the one above it, and they are
    // initialised in the order of declaration.
    TestProgram program;
    KVPresentation *presentation;
    VynOutlineTextFrame *frame;
    KVynOutlineTextStream *text;
    Outline outline;
};

}

TEST_F(OutlineTest, deletingJoinsWhatIsLeft)
{
    // From "n" to "h+" is 1 to 18, which leaves the O of One and the "ree" of Three in one title;
    // slides 1 and 2 go. From "c+" to "T" is just the end mark between two slides, 9 to 10, and
    // still costs slide 1, as its title runs on in the text before.
    const struct {
        const char *from, *to;
        const char *result;
        const char *caret; ///< the letter before it
        int firstGone, lastGone; ///< slides about which people are asked; -1: none
    } cases[] = {
        { "a+", "b", "One|-ab|-c/Two|-d/Three", "a+", -1, -1 },
        { "e+", "a", "One|-a|--b|-c/Two|-d/Three", "e+", -1, -1 }, // title and text stay apart
        { "e", "a", "Ona|--b|-c/Two|-d/Three", "n+", -1, -1 }, // unless letters go, too
        { "c+", "T", "One|-a|--b|-cTwo|-d/Three", "c+", 1, 1 },
        { "n", "h+", "Oree", "O+", 1, 2 },
        { "T", "h", "One|-a|--b|-c/hree", "", 1, 1 },
        { "O", "T", "Two|-d/Three", "", 0, 0 },
        { "T", "d", "One|-a|--b|-c|-d/Three", "d", 1, 1 }, // a slide without a title joins the one before
        { "T", "d+", "One|-a|--b|-c/Three", "c+", 1, 1 }, // nothing is left of it
        { "O", "b", "|--b|-c/Two|-d/Three", "", -1, -1 }, // there is none before
        { "d", "d+", "One|-a|--b|-c/Two|-/Three", "", -1, -1 }, // people may go on writing there
    };
    const QString start = shown();
    const int steps = presentation->undo().GetUndoCount();
    for (const auto &c : cases) {
        // The slides are asked for before the deletion, while the positions still fit the text.
        // When none would go, both numbers are set to -1 to match the table.
        int caret = 0, first = -1, last = -1;
        if (!outline.slidesThatGo(place(c.from), place(c.to), &first, &last))
            first = last = -1;
        EXPECT_EQ(c.firstGone, first) << c.result;
        EXPECT_EQ(c.lastGone, last) << c.result;
        {
            KTransToolGuard step(&presentation->undo(), u"change");
            caret = outline.deleteRange(place(c.from), place(c.to));
            step.done = 1;
        }
        EXPECT_EQ(c.result, shown());
        // An empty entry means that the caret isn't checked; place() needs at least one letter.
        // The others are looked up in the text that is left, so "n+" is 2 in "Ona".
        if (*c.caret) {
            EXPECT_EQ(place(c.caret), caret) << c.result;
        }
        // The second case changes nothing and may leave no step behind. An Undo without this check
        // could then take away the text that the fixture wrote.
        if (presentation->undo().GetUndoCount() > steps)
            presentation->undo().Undo(0, 1);
        // Ends the test at once, since later cases look up their letters in the starting text.
        ASSERT_EQ(start, shown()) << c.result;
    }
}

// The same slide is asked about twice: with words alone nothing counts as lost, as they move on,
// but a picture in its placeholder does.
TEST_F(OutlineTest, peopleAreAskedAboutWhatTheyDontSee)
{
    EXPECT_FALSE(outline.wouldLoseContent(1, 1)) << "words that go to another slide";
    ISlide *slide = presentation->coreDocument()->slides()->item(1);
    KTransToolGuard step(&presentation->undo(), u"fill");
    VynIndividualShape *place = GetPlaceholderShape(slide, PlaceholderObject);
    place->setPicture(bluePicture(place));
    EXPECT_TRUE(outline.wouldLoseContent(1, 1));
}

TEST_F(OutlineTest, wordsStandBesideWhatHasTakenTheirPlace)
{
    KTransToolGuard step(&presentation->undo(), u"fill");
    zbase::tv_stdptr<vynoldapi::Shape> added;
    const auto shapes = shapesOf(presentation, 3);
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 100, 100, 300, 100, added.put()));
    auto *table = dynamic_cast<VynIndividualShape *>(getCoreShapeOfApiShape(added.get()));
    ASSERT_EQ(S_OK, takeLayoutFor(table));
    // The table was added to the slide directly, not through the outline, so the stream has to
    // catch up before positions are used again.
    text->sync();
    // The table has taken the place for text on the third slide, so the next place to write is the
    // title of a new slide. "Four" goes there and "e" into the text below it; the last move then
    // adds one more slide, which is the slash at the end of the expected outline.
    int at = outline.gotoNextPlaceholder(place("h"));
    for (const auto letters : { u"Four", u"e" }) {
        text->InsertText(at, 0, letters, int(QStringView(letters).size()), nullptr, 0);
        at = outline.gotoNextPlaceholder(at);
    }
    EXPECT_EQ("One|-a|--b|-c/Two|-d/Three/Four|-e/", shown());
    // Removes just the end mark between Three and Four. The text "e" must then move to the slide
    // with the table, where no placeholder is free, and gets a shape that must not overlap the
    // table.
    outline.deleteRange(place("F") - 1, place("F"));
    EXPECT_EQ("One|-a|--b|-c/Two|-d/ThreeFour|-e/", shown());
    const auto *words = slidePlaceholderShapes(presentation->coreDocument()->slides()->item(2), false).back();
    EXPECT_FALSE(drawing::placeOf(*table).intersects(drawing::placeOf(*words)));
}

// The first letter was lost, the next one stood in the title of the slide behind.
TEST_F(OutlineTest, aSlideWithoutATitleGetsOneForItsLetters)
{
    const KTransToolGuard step(&presentation->undo(), u"type");
    // Taken before the title is removed. The slide keeps an empty line in the outline at this same
    // position, so it can still be used afterwards.
    const int start = place("T");
    VynIndividualShape *title = text->locateUnit(start)->shape;
    title->getParent()->removeChild(title);
    ASSERT_EQ("One|-a|--b|-c/|-d/Three", shown());
    // Without this call there is no shape that could take the letter; the empty line alone only
    // marks the slide.
    ASSERT_TRUE(outline.EnsureTitleShape(start));
    EXPECT_EQ(S_OK, text->InsertText(start, 0, reinterpret_cast<const WCHAR *>(u"x"), 1, nullptr, 0));
    EXPECT_EQ("One|-a|--b|-c/x|-d/Three", shown());
}

// Lines that were pasted all ran into one title, with empty slides behind it.
TEST_F(OutlineTest, slidesWithoutATitleInTheirLayoutCanBeSplit)
{
    addSlide(presentation, 4);
    text->sync();
    const KTransToolGuard step(&presentation->undo(), u"type");
    // The length includes the end mark of the last paragraph, so this is the place in the empty
    // title of the slide just added.
    const int start = text->GetLength() - 1;
    ASSERT_TRUE(outline.EnsureTitleShape(start));
    text->InsertText(start, 0, reinterpret_cast<const WCHAR *>(u"xyz"), 3, nullptr, 0);
    // Splits "xyz" behind the x, so the new slide needs a title for "yz" although the layout has
    // none to copy.
    outline.splitSlideAt(start + 1);
    EXPECT_EQ("One|-a|--b|-c/Two|-d/Three/x/yz", shown());
    outline.indent({ place("y"), 0 }, 1);
    ASSERT_EQ("One|-a|--b|-c/Two|-d/Three/x|-yz", shown());
    outline.indent({ place("y"), 0 }, -1);
    EXPECT_EQ("One|-a|--b|-c/Two|-d/Three/x/yz", shown()) << "the way back";
}

TEST_F(OutlineTest, keysChangeSlidesAndBackInOneStep)
{
    // Gives back a function, so the letters are looked up when the case runs and not when the
    // table is built. The same letter twice gives a length of 0, which means the line it stands
    // in.
    const auto indent = [this](const char *from, const char *to, int by) {
        return [=] { outline.indent({ place(from), place(to) - place(from) }, by); };
    };
    // A line that becomes a title takes the lines below it along: "a" gets "--b" and "-c", while
    // "c" is the last and gets none. A title that becomes text joins the slide before, with its
    // own text behind it. The last case splits behind One, which puts an empty title at 4, and
    // then turns that into an empty line.
    const struct {
        const char *what;
        std::function<void()> change;
        const char *result;
    } cases[] = {
        { "enter in a title", [this] { outline.splitSlideAt(place("n")); }, "O/ne|-a|--b|-c/Two|-d/Three" },
        { "enter before a title", [this] { outline.splitSlideAt(place("T")); }, "One|-a|--b|-c//Two|-d/Three" },
        { "deeper", indent("a", "c+", 1), "One|--a|---b|--c/Two|-d/Three" },
        { "a title becomes text", indent("T", "T", 1), "One|-a|--b|-c|-Two|-d/Three" },
        { "text becomes a title", indent("a", "a", -1), "One/a|--b|-c/Two|-d/Three" },
        { "text amid others becomes a title", indent("c", "c", -1), "One|-a|--b/c/Two|-d/Three" },
        { "a title without text becomes a line",
            [this] {
                outline.splitSlideAt(place("e+"));
                outline.indent({ place("e+") + 1, 0 }, 1);
            },
            "One|-|-a|--b|-c/Two|-d/Three" },
    };
    const QString start = shown();
    ASSERT_EQ("One|-a|--b|-c/Two|-d/Three", start);
    for (const auto &c : cases) {
        {
            KTransToolGuard step(&presentation->undo(), u"change");
            c.change();
            step.done = 1;
        }
        EXPECT_EQ(c.result, shown()) << c.what;
        // One Undo has to bring everything back, also for the last case, which makes two changes
        // inside one step.
        presentation->undo().Undo(0, 1);
        ASSERT_EQ(start, shown()) << c.what;
    }
}

TEST_F(OutlineTest, textsThatJoinOthersLookLikeThem)
{
    constexpr int Wide = 8 * 200 + 1;
    const auto formatAt = [this](const char *letter) {
        zbase::tv_stdptr<zav::KPropertyBag> format;
        text->GetCurPapx(text->LocateParaGCP(place(letter)), format.put(), nullptr, 0);
        return zav::KPropertyBagRef(format.get());
    };
    zav::KPropertyBagRef own(getDefaultParaPropTable());
    own.set(Pap::Alignment, TxAlignCenter);
    own.set(Pap::LineSpacing, Wide);
    text->SetParaProp({ place("d"), 0 }, own.get(), TxMerge, 0, 0);
    // Makes sure that the spacing had been set on the line itself; otherwise its absence after the
    // join would prove nothing.
    ASSERT_EQ(Wide, formatAt("d").value(Pap::LineSpacing));
    // Turning Two into text also moves "d" into the text of the first slide, which is the join
    // that matters here.
    outline.indent({ place("T"), 0 }, 1);
    ASSERT_EQ("One|-a|--b|-c|-Two|-d/Three", shown());
    EXPECT_FALSE(formatAt("d").has(Pap::LineSpacing));
    EXPECT_EQ(TxAlignCenter, formatAt("d").value(Pap::Alignment)) << "which side it stands on goes along";
}

TEST_F(OutlineTest, textsThatJoinOthersKeepTheirLists)
{
    const auto formatAt = [this](const char *letter) {
        zbase::tv_stdptr<zav::KPropertyBag> format;
        text->GetCurPapx(text->LocateParaGCP(place(letter)), format.put(), nullptr, 0);
        return zav::KPropertyBagRef(format.get());
    };
    const auto setList = [this](const char *letter, const TxListFormat &list) {
        const KVynObjUnit *unit = text->locateUnit(place(letter));
        // The outline counts through all slides, but a list is set in the text of one shape, so
        // the start of the unit is taken off the position.
        return txSetList(TextTarget({ wholeText(unit->text->GetTextFrame()).part({ place(letter) - unit->start, 0 }) }), list);
    };
    // The first round joins a numbered line to one without a list, the second a bulleted line to a
    // numbered one. So "d" must keep its list against a neighbour with none and against one of
    // another kind, while Two, coming from a title, takes over that of "c".
    for (const auto &[before, own] : { std::pair { TxNoList, TxNumberList }, { TxNumberList, TxBulletList } }) {
        KTransToolGuard step(&presentation->undo(), u"join");
        ASSERT_EQ(S_OK, setList("c", { before }));
        ASSERT_EQ(S_OK, setList("d", { own }));
        const zav::KPropertyBagRef format = formatAt("d");
        outline.indent({ place("T"), 0 }, 1);
        ASSERT_EQ("One|-a|--b|-c|-Two|-d/Three", shown());
        for (const uint32_t id : { Pap::ListType, Pap::LeftIndent, Pap::FirstIndent })
            EXPECT_EQ(format.value(id), formatAt("d").value(id)) << own;
        EXPECT_EQ(before, formatAt("T").value(Pap::ListType)) << "a title has none of its own";
    }
}

TEST_F(OutlineTest, equationsStayWholeInAnotherText)
{
    // Reads all equations in the shape that holds the letter as one string, so a lost, cut or
    // doubled one changes the result.
    const auto equations = [this](const QString &letter) {
        const KVynObjUnit *unit = text->locateUnit(place(letter));
        QString all;
        IKOMathMgr *maths = unit->shape->textFrame()->mathMgr();
        for (const TxBeanGCPRange &equation : maths->equations())
            all += omath::textOf(omath::linearize(omath::MathEditor(unit->shape->textFrame()).read(equation)));
        return all;
    };
    {
        KTransToolGuard step(&presentation->undo(), u"equation");
        const KVynObjUnit *unit = text->locateUnit(place("d"));
        // Right behind the "d", before the end mark of the paragraph.
        TxBeanGCPRange end { unit->text->GetLength() - 1, 0 };
        omath::MathEditor(unit->shape->textFrame()).insert(end, QStringLiteral("x/y+√2"));
        step.done = 1;
    }
    const QString before = equations("d");
    ASSERT_FALSE(before.isEmpty());
    KTransToolGuard step(&presentation->undo(), u"change");
    outline.indent({ place("T"), 0 }, 1); // its text joins that of the slide before
    EXPECT_EQ(before, equations("d"));
    outline.indent({ place("d"), 0 }, -1); // to a title
    EXPECT_EQ(before, equations("d"));
    // The "y" lies inside the equation. Whatever is split off, the equation must stay whole and
    // with the "d".
    outline.splitSlideAt(place("y"));
    EXPECT_EQ(before, equations("d"));
    // What people paste over a part of it stood behind the end of the text.
    EXPECT_EQ(place("d") + 1, outline.deleteRange(place("y"), text->GetLength() - 1));
}

// Each line became a slide, with its tabs in the title.
TEST_F(OutlineTest, linesThatComeIntoATitleKeepTheirLevels)
{
    // Tabs at the start of a line say how deep it goes below the line that became a title: after
    // "x", one tab makes "-v" and two make "--w". What stood below Two follows the last title, so
    // "d" ends up under "y". In the last case the lines come in before Two, which keeps its "d"
    // and moves from slide 1 to 3.
    const struct {
        const char *lines, *result;
        int behind = 3, old = 1; // letters of the title; where its slide is then
    } cases[] = {
        { "x\ry", "One|-a|--b|-c/Twox/y|-d/Three" },
        { "x\r\tv\r\t\tw\ry\r", "One|-a|--b|-c/Twox|-v|--w/y|-d/Three" },
        { "\tx\r\ty", "One|-a|--b|-c/Twox/y|-d/Three" }, // nothing above them
        { "x\r\tv", "One|-a|--b|-c/Twox|-v|-d/Three" },
        { "x\r\tv\ry\r", "One|-a|--b|-c/x|-v/y/Two|-d/Three", 0, 3 },
    };
    const QString start = shown();
    const ISlide *slide = text->presentation()->slides()->item(1);
    for (const auto &c : cases) {
        const QString lines = QString::fromLatin1(c.lines);
        int caret = 0;
        {
            KTransToolGuard step(&presentation->undo(), u"paste");
            const int at = place("T") + c.behind;
            int to = at;
            for (const QChar letter : lines) {
                // A return has to be made as a paragraph, while tabs go in as plain letters and
                // stay in the title until splitTitle() reads them.
                if (letter == '\r')
                    text->InsertParagraph(to, '\r');
                else
                    text->InsertText(to, 0, reinterpret_cast<const WCHAR *>(&letter), 1, nullptr, 0);
                ++to;
            }
            caret = outline.splitTitle(at, to);
            step.done = 1;
        }
        EXPECT_EQ(c.result, shown());
        // The caret belongs behind the last pasted letter. Both sides are trimmed, so it may stand
        // before or after the end mark that follows.
        EXPECT_EQ(lines.trimmed().back(), text->text(0, caret).trimmed().back()) << c.result;
        // Compares the slide object itself: new slides must be added around the old one, which
        // stays with its title Two.
        EXPECT_EQ(slide, text->presentation()->slides()->item(c.old)) << c.result;
        presentation->undo().Undo(0, 1);
        ASSERT_EQ(start, shown());
    }
}

TEST_F(OutlineTest, hebrewRunsToTheLeftWhereverItGoes)
{
    // Each line with letters that says how it runs, and how it does.
    const auto directions = [this] {
        std::pair<QString, QString> all;
        for (const KVynObjUnit &unit : text->units()) {
            for (int i = 0; unit.text && i < unit.text->GetParaCount(); ++i) {
                TxBeanGCPRange line;
                zbase::tv_stdptr<KTextParaBase> format;
                unit.text->GetCurTextPara(i, format.put(), &line);
                all.first += unit.text->text(line.start, line.length).isRightToLeft() ? '<' : '>';
                all.second += int(format->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1 ? '<' : '>';
            }
        }
        return all;
    };
    const QString lines = QStringLiteral("\rשיר\r\tבית.\r\tverse\r\tעוד.\rSong\r\tשוב");
    KTransToolGuard step(&presentation->undo(), u"paste");
    const int at = place("T") + 3;
    AbstractTextStream *title = text->locateUnit(at)->text;
    // Written straight into the title's own text, where 3 is behind Two; the same place in the
    // outline is "at". The outline learns of it through sync(), which has to come before
    // splitTitle().
    title->InsertTextEx(3, 0, reinterpret_cast<const char16_t *>(lines.utf16()), lines.size(), nullptr, 0);
    txFollowLetters(title, { 3, lines.size() });
    text->sync();
    outline.splitTitle(at, at + lines.size());
    ASSERT_EQ("One|-a|--b|-c/Two/שיר|-בית.|-verse|-עוד./Song|-שוב|-d/Three", shown().toStdString());
    EXPECT_EQ(directions().first, directions().second);
    // A text becomes a title and then a title becomes text, so lines in both directions pass
    // through different shapes. Their direction must still agree with their letters.
    outline.indent({ place("ב"), 0 }, -1);
    outline.indent({ place("ש"), 0 }, 1);
    ASSERT_EQ("One|-a|--b|-c/Two|-שיר/בית.|-verse|-עוד./Song|-שוב|-d/Three", shown().toStdString());
    EXPECT_EQ(directions().first, directions().second);
}

TEST_F(OutlineTest, finishedLinesStayAsTheyAreReadBelowOtherTitles)
{
    // Returns the direction of the whole paragraph after the new letters went in, not that of the
    // letters alone.
    const auto runsToLeftWith = [this](int at, const QString &added) {
        text->InsertText(at, 0, reinterpret_cast<const WCHAR *>(added.utf16()), added.size(), nullptr, 0);
        txFollowLetters(text, { at, added.size() });
        zbase::tv_stdptr<KTextParaBase> para;
        text->GetCurTextPara(text->LocateParaGCP(at), para.put(), nullptr);
        return txRunsToLeft(para.get());
    };
    KTransToolGuard step(&presentation->undo(), u"type");
    EXPECT_TRUE(runsToLeftWith(place("O"), QStringLiteral("שערים ")));
    // The Hebrew comes behind the "b", so the line goes on running to the right, although the
    // title above it now runs to the left.
    EXPECT_FALSE(runsToLeftWith(place("b+"), QStringLiteral(" שער")));
    ASSERT_EQ("שערים One|-a|--b שער|-c/Two|-d/Three", shown().toStdString());
}

TEST_F(OutlineTest, wholeSlidesMoveToOthers)
{
    // These are 0, 10, 16 and 21. They are worked out once for all cases, which holds because the
    // text is the same again at the start of each round.
    const int one = place("O"), two = place("T"), three = place("h") - 1, end = text->GetLength() - 1;
    // A position inside a title counts for the nearer side of its slide: in One, 1 puts Three
    // before it and 2 behind. In the middle of a text, as at "b", nothing moves. The range has to
    // hold whole slides; Two without its "d" is refused.
    const struct {
        int from, to, position;
        const char *result;
    } cases[] = {
        { two, three, one, "Two|-d/One|-a|--b|-c/Three" },
        { two, three, end, "One|-a|--b|-c/Three/Two|-d" },
        { three, end, two, "One|-a|--b|-c/Three/Two|-d" },
        { three, end, two - 1, "One|-a|--b|-c/Three/Two|-d" }, // behind the last text of the first
        { one, three, end, "Three/One|-a|--b|-c/Two|-d" },
        { three, end, one + 1, "Three/One|-a|--b|-c/Two|-d" },
        { three, end, one + 2, "One|-a|--b|-c/Three/Two|-d" },
        { three, end, place("b"), nullptr },
        { two, two + 3, one, nullptr }, // its text stays
    };
    const QString start = shown();
    for (const auto &c : cases) {
        // The step is left unfinished on purpose: its changes are taken back when the round ends,
        // so the next case finds the starting text.
        KTransToolGuard step(&presentation->undo(), u"move");
        const QString moved = text->text(c.from, 3);
        const TxBeanGCPRange now = Outline(text).moveSlidesTo({ c.from, c.to - c.from }, c.position);
        EXPECT_EQ(c.result ? QString(c.result) : start, shown());
        // A refused move gives back an empty range; otherwise the range begins where the moved
        // slides now are, with the same first three letters.
        EXPECT_EQ(c.result != nullptr, now.length > 0);
        EXPECT_TRUE(!c.result || text->text(now.start, 3) == moved) << c.result;
    }
}
