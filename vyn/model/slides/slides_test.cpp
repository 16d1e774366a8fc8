/*
 * Drives a presentation through its model and checks what must hold afterwards for notes pages,
 * layouts, masters, placeholders, themes and backgrounds. A TestStep in braces makes one entry for
 * Undo, complete when the braces close, and p.tool then takes back or repeats as many entries as
 * its second argument says. Work outside of such braces is no part of any entry, and several tests
 * count on that difference. Slides and shapes are held by plain pointers across Undo and Redo and
 * compared by address, so the same object must come back. The last test makes random edits on a
 * presentation and on a plain list and compares the two.
 */
#include "core/base/working_time_for_tests.h"
#include "core/drawing/theme.h"
#include "core/store/history_mirror.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/placeholder_matching.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>
#include <random>

using zbase::tv_stdptr;

namespace {

// A negative number leaves that part unset, so value(-1, 20) has an index but no type, while
// value(0) does set type 0.
Placeholder value(int type, int index = -1)
{
    Placeholder result;
    if (type >= 0)
        result.setType(static_cast<PlaceholderType>(type));
    if (index >= 0)
        result.setIndex(static_cast<uint32_t>(index));
    return result;
}

// Shapes end up in the tree in the order of the calls, which FindTheirMatch needs for its table.
VynIndividualShape *addPlaceholder(ISlideBase *slide, const Placeholder &placeholder)
{
    VynIndividualShape *shape = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    shape->setPlaceholderValue(placeholder);
    return shape;
}

// Gives the shape an offset and a size of its own, so it no longer takes them from the placeholder
// that it follows.
void place(VynIndividualShape *shape, const QRectF &rect)
{
    shape->setOffset(rect.topLeft());
    shape->setExtents(rect.size());
}

// Where the shape appears, even if the place is inherited from the layout or the master. An empty
// rectangle means that no place was found at all.
QRectF shownAt(const VynIndividualShape *shape)
{
    const drawing::Transform2D *transform = shape->transform2DFetcher();
    return transform ? QRectF(transform->offset(), transform->extents()) : QRectF();
}

// A failing getName gives an empty name, the same as a slide without one.
std::u16string nameOf(ISlideBase *slide)
{
    const WCHAR *name = nullptr;
    return SUCCEEDED(slide->getName(&name)) ? name : u"";
}

}

TEST(Slides, NeedNoPageForNotesThatWasOnlyLookedAt)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    ISlide *slide = p.addSlide(layout);
    tv_stdptr<INotesMaster> master;
    ASSERT_EQ(S_OK, p->newDefaultNotesMaster(master.put()));
    INotesPage *notes = slide->getNotesPage();
    // ASSERT_TRUE leaves just this lambda when the shape is missing; the test itself goes on.
    const auto remove = [](ISlideBase *page, PlaceholderType type) {
        VynIndividualShape *shape = GetPlaceholderShape(page, type);
        ASSERT_TRUE(shape);
        shape->getParent()->removeChild(shape);
    };
    {
        TestStep step(p);
        remove(master.get(), PlaceholderSlideImage);
    }
    // Outside of the step on purpose: the Undo below brings back the master's slide image but
    // can't add one to the page. The page then has less than its master though nobody took
    // anything from it.
    notes->createPlaceholdersFromMaster();
    EXPECT_FALSE(isWorthKeeping(notes));
    p.tool->Undo(0, 1); // the master shows the slide again, the page doesn't
    ASSERT_TRUE(GetPlaceholderShape(master.get(), PlaceholderSlideImage));
    EXPECT_FALSE(isWorthKeeping(notes));

    // Who removes something from the page itself wants it so.
    notes = p.addSlide(layout)->getNotesPage();
    notes->createPlaceholdersFromMaster();
    EXPECT_FALSE(isWorthKeeping(notes));
    // The same lack as before, but now the page itself lost the shape, so it must be kept.
    remove(notes, PlaceholderSlideImage);
    EXPECT_TRUE(isWorthKeeping(notes));

    // It may begin twice, and Undo brings back the first time.
    notes = p.addSlide(layout)->getNotesPage();
    // This body is the first beginning. The step below removes it and lets the page begin again
    // from its master.
    ASSERT_EQ(S_OK, notes->ensureNotesBody());
    {
        TestStep step(p);
        remove(notes, PlaceholderBody);
        // In the same step as the removal, so a single Undo takes away the second body and returns
        // the first.
        notes->createPlaceholdersFromMaster();
    }
    EXPECT_FALSE(isWorthKeeping(notes));
    p.tool->Undo(0, 1);
    ASSERT_TRUE(GetPlaceholderShape(notes, PlaceholderBody));
    EXPECT_FALSE(isWorthKeeping(notes));
}

// Its text has a place of its own then, which nobody chose.
TEST(Slides, NeedNoPageForAPlaceToWriteThatTheirMasterLacked)
{
    TestPresentation p;
    tv_stdptr<INotesMaster> master;
    ASSERT_EQ(S_OK, p->newDefaultNotesMaster(master.put()));
    INotesPage *notes = p.addSlide(p.addLayout(p.addMaster()))->getNotesPage();
    {
        // The master loses its text and the page takes over the rest in one step. The page gets
        // its own text after it, without the master's to follow.
        TestStep step(p);
        VynIndividualShape *text = GetPlaceholderShape(master.get(), PlaceholderBody);
        text->getParent()->removeChild(text);
        notes->createPlaceholdersFromMaster();
    }
    ASSERT_EQ(S_OK, notes->ensureNotesBody()); // somebody looks at it
    EXPECT_FALSE(isWorthKeeping(notes));
    // Takes back the master's loss. The page's text was made after the step and stays, now beside
    // a master that has one again.
    p.tool->Undo(0, 1);
    VynIndividualShape *text = GetPlaceholderShape(notes, PlaceholderBody);
    ASSERT_TRUE(text && GetPlaceholderShape(master.get(), PlaceholderBody));
    EXPECT_FALSE(isWorthKeeping(notes));
    // A place that somebody chose, unlike the one the text got when it was made, is a reason to
    // keep the page.
    text->setOffset({ 1, 1 });
    EXPECT_TRUE(isWorthKeeping(notes));
}

// People clicked where the deleted notes had been. Those that Undo brought back lay below an empty place then, and the window showed that.
TEST(Slides, HaveTheirOwnNotesBackAfterUndo)
{
    TestPresentation p;
    INotesPage *notes = p.addSlide(p.addLayout(p.addMaster()))->getNotesPage();
    VynIndividualShape *own = nullptr;
    {
        TestStep step(p);
        notes->createPlaceholdersFromMaster();
        own = GetPlaceholderShape(notes, PlaceholderBody);
        place(own, { 0, 0, 1000000, 500000 });
        say(own, QStringLiteral("Hello"));
    }
    // What the window would show as the notes' text; null when the page finds none.
    const auto shown = [notes] {
        tv_stdptr<IKShape> text;
        return SUCCEEDED(notes->getNotesTextShape(text.put())) ? text->coreShape() : nullptr;
    };
    VynShapeTree *tree = notes->getShapeTree();
    // Number of shapes while the page is whole. Each Undo below must return to just this, with no
    // second text left over.
    const int count = tree->childCount();
    // First only the text goes, then all shapes, as the page is refilled in different ways:
    // ensureNotesBody for the text, createPlaceholdersFromMaster for everything. The first round
    // ends with the page whole again, so the second can start from it.
    for (const bool isAll : { false, true }) {
        {
            TestStep step(p);
            // Backwards, since removing a shape moves those behind it one place forward.
            for (int i = count - 1; i >= 0; --i) {
                if (isAll || tree->childAt(i) == own)
                    tree->removeChild(tree->childAt(i));
            }
        }
        // Happens between two steps and belongs to neither, just as a look from the window would.
        // Undo must still get this new shape out of the way.
        isAll ? notes->createPlaceholdersFromMaster() : notes->ensureNotesBody(); // somebody looks at it
        drawing::AbstractShape *second = shown();
        ASSERT_TRUE(second && second != own);
        {
            TestStep step(p);
            say(second, QStringLiteral("New"));
        }
        // Two steps: the typing and the removal before it.
        p.tool->Undo(0, 2);
        EXPECT_EQ(own, shown());
        EXPECT_EQ(count, tree->childCount());
        p.tool->Redo(0, 2);
        // The new text was made outside of any step, and yet Redo must bring back that very shape
        // with its words, not an empty one.
        EXPECT_EQ(second, shown());
        EXPECT_EQ(QStringLiteral("New\r"), second->textFrame()->textstream()->text());
        p.tool->Undo(0, 2);
        EXPECT_EQ(own, shown());
        EXPECT_EQ(count, tree->childCount());
    }
}

TEST(Slides, NeedNoPageForWordsThatTheirMasterHadForAMoment)
{
    TestPresentation p;
    tv_stdptr<INotesMaster> master;
    ASSERT_EQ(S_OK, p->newDefaultNotesMaster(master.put()));
    INotesPage *notes = p.addSlide(p.addLayout(p.addMaster()))->getNotesPage();
    // The page is made while the master's slide number starts with a letter that is gone a moment
    // later. Whatever the page took over from that moment must not count as somebody's words; text
    // put into the page's own number does.
    auto *number = GetPlaceholderShape(master.get(), PlaceholderSlideNumber)->makeTextFrame()->ensureTextStream();
    number->InsertText(0, 0, u"h", 1, nullptr, 0);
    ASSERT_EQ(S_OK, notes->createPlaceholdersFromMaster()); // somebody looks at it
    // Covers the one letter inserted at 0.
    const TxBeanGCPRange typed { 0, 1 };
    number->DeleteText(&typed, 1, 0, 0);
    EXPECT_FALSE(isWorthKeeping(notes));
    GetPlaceholderShape(notes, PlaceholderSlideNumber)->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"No. ", 4, nullptr, 0);
    EXPECT_TRUE(isWorthKeeping(notes));
}

// Whoever clicked on it and typed wrote where nobody sees it.
TEST(Slides, TakeNoWordsWhereNotesShowThem)
{
    TestPresentation p;
    tv_stdptr<INotesMaster> master;
    ASSERT_EQ(S_OK, p->newDefaultNotesMaster(master.put()));
    INotesPage *notes = p.addSlide(p.addLayout(p.addMaster()))->getNotesPage();
    notes->createPlaceholdersFromMaster();
    // The casts give both pointers the common type that the braced list needs.
    for (ISlideBase *page : { static_cast<ISlideBase *>(master.get()), static_cast<ISlideBase *>(notes) }) {
        EXPECT_FALSE(GetPlaceholderShape(page, PlaceholderSlideImage)->makeTextFrame());
        EXPECT_TRUE(GetPlaceholderShape(page, PlaceholderBody)->makeTextFrame());
    }
}

TEST(Slides, GoWithTheirNotesAndComeBackWithUndo)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *layout = p.addLayout(master);
    ISlide *slide = nullptr;
    {
        TestStep step(p);
        slide = p.addSlide(layout);
        slide->setName(u"first");
    }
    const int id = slide->getSlideLayer()->getSlideId();
    EXPECT_EQ(slideCategoryOf(id), CategorySlide);
    // A slide follows its layout alone; the master is what the layout follows, and follows doesn't
    // look that far.
    EXPECT_TRUE(slide->follows(layout));
    EXPECT_FALSE(slide->follows(master));
    ASSERT_TRUE(slide->getNotesPage());
    int index = -1;
    EXPECT_EQ(slide->getNotesPage()->getIndex(&index), S_OK);
    EXPECT_EQ(index, 0);

    {
        TestStep step(p);
        EXPECT_EQ(slide->remove(), S_OK);
    }
    EXPECT_EQ(p->getSlideCount(CategorySlide), 0);
    p.tool->Undo(0, 1);
    // The same object returns, not a copy, with its name and its layer in use again.
    ASSERT_EQ(p->slides()->item(0), slide);
    EXPECT_EQ(nameOf(slide), u"first");
    EXPECT_FALSE(slide->getSlideLayer()->isDeleted());
    // The second entry holds both the adding and the naming, so the slide goes entirely.
    p.tool->Undo(0, 1);
    EXPECT_EQ(p->getSlideCount(CategorySlide), 0);
    p.tool->Redo(0, 1);
    ASSERT_EQ(p->slides()->item(0), slide);
    // Links and shows know slides by this number, so Redo may not hand out a new one.
    EXPECT_EQ(slide->getSlideLayer()->getSlideId(), id);
    EXPECT_TRUE(slide->getNotesPage());

    // While the document may not be changed nothing happens.
    tv_stdptr<IPresentRightInfo> rights;
    p->QueryInterface(iidOf<IPresentRightInfo>(), rights.putVoid());
    // With no rights, changes are refused with E_ACCESSDENIED before anything happens, so the
    // slide is still there.
    const RightsPair none { 0, 0 };
    rights->setRightInfo(&none);
    EXPECT_EQ(slide->remove(), E_ACCESSDENIED);
    EXPECT_EQ(slide->setName(u"second"), E_ACCESSDENIED);
    EXPECT_EQ(p->getSlideCount(CategorySlide), 1);
}

TEST(Slides, LayoutsOfOneNameHaveTheirOwnCounterparts)
{
    TestPresentation p;
    IMaster *old = p.addMaster(), *copy = p.addMaster();
    std::vector<ISlideLayout *> layouts, copies;
    // The old master has Content twice; its copy has Content and 1_Content. A number in front
    // doesn't make another name, so both of the copy's layouts fit by name, and their order
    // decides which belongs to which.
    for (const WCHAR *name : { u"Content", u"1_Content" }) {
        layouts.push_back(p.addLayout(old));
        copies.push_back(p.addLayout(copy));
        layouts.back()->setName(u"Content");
        copies.back()->setName(name);
    }
    EXPECT_EQ(copy->findMatchLayout(layouts[0]), copies[0]);
    EXPECT_EQ(copy->findMatchLayout(layouts[1]), copies[1]); // the second of one name
}

TEST(Slides, LayoutsWithoutATypeTellByTheirPlaceWhatTheyAreFor)
{
    TestPresentation p;
    IMaster *told = p.addMaster(), *untold = p.addMaster();
    const auto add = [&](IMaster *master, int type, const WCHAR *name) {
        ISlideLayout *layout = p.addLayout(master);
        layout->setSlideLayoutType(type);
        layout->setName(name);
        addPlaceholder(layout, value(PlaceholderTitle));
        addPlaceholder(layout, value(PlaceholderBody));
        return layout;
    };
    // All six layouts have the same placeholders and no name in common, so neither can decide.
    ISlideLayout *title = add(told, LayoutTitle, u"Cover"), *section = add(told, LayoutCustom, u"Section"), *text = add(told, 16, u"Points");
    ISlideLayout *first = add(untold, LayoutCustom, u"A"), *second = add(untold, LayoutCustom, u"B"), *third = add(untold, LayoutCustom, u"C");
    // In the master without types the first layout goes with the title and the second with type
    // 16, and both ways round. Being second isn't enough: Section stands second like B, but B and
    // Points find each other and Section finds none. C is third and finds none either.
    const std::pair<ISlideLayout *, ISlideLayout *> cases[] = { { first, title }, { second, text }, { third, nullptr }, { title, first },
        { text, second }, { section, nullptr } };
    // The search runs in the other master, whichever the layout belongs to.
    for (const auto &[layout, match] : cases)
        EXPECT_EQ(match, (layout->getFollowedSlide() == told ? untold : told)->findMatchLayout(layout));
}

TEST(Slides, LayoutsOfSeveralMasters)
{
    TestPresentation p;
    IMaster *a = p.addMaster(), *b = p.addMaster();
    // Added in turns, so that the order expected below can't come about by the order of adding.
    ISlideLayout *a1 = p.addLayout(a), *b1 = p.addLayout(b), *a2 = p.addLayout(a), *b2 = p.addLayout(b);
    a1->setName(u"2_Title Slide");
    b1->setName(u"Comparison");
    b2->setName(u"Title Slide");
    for (ISlideLayout *layout : { a1, b1, b2 })
        addPlaceholder(layout, value(PlaceholderTitle));
    addPlaceholder(a1, value(PlaceholderDate));

    const KCoreMasterBaseVisitor visitor(p.document.get());
    // Each master comes right before its own layouts.
    const std::vector<IMasterBase *> order { a, a1, a2, b, b1, b2 };
    EXPECT_EQ(visitor.masterBases(), order);
    EXPECT_EQ(a->followLayoutCount(), 2);
    EXPECT_EQ(a->followLayout(1), a2);
    // Counting the layouts as they were added, a1 is 0, b1 is 1, a2 is 2 and b2 is 3. Place 1
    // within a is a2, so 2; place 2 is just behind it, so 3; and -1 is the end of them all, so 4.
    EXPECT_EQ(changeLayoutApiPosToContainerIndex(a, 1), 2);
    EXPECT_EQ(changeLayoutApiPosToContainerIndex(a, 2), 3);
    EXPECT_EQ(changeLayoutApiPosToContainerIndex(a, -1), 4);

    EXPECT_EQ(b->findMatchLayout(a1), b2); // by its name without the number; the date doesn't count
    addPlaceholder(b2, value(PlaceholderBody));
    EXPECT_EQ(b->findMatchLayout(a1), b1); // other placeholders: the first of the same type
    // a2 was given neither a name nor a placeholder.
    EXPECT_EQ(b->findMatchLayout(a2), nullptr);
    b1->setSlideLayoutType(16);
    EXPECT_EQ(b->findMatchLayout(a1), b2); // a new version with one place more
    // It doesn't work the other way round: a1 has no body, so text from b2 would lose its place
    // there.
    EXPECT_EQ(a->findMatchLayout(b2), nullptr);
    // Equal types again, as when a1 last matched b1.
    b1->setSlideLayoutType(a1->slideLayoutType());

    // A slide added beside another one looks like it.
    ISlide *first = p.addSlide(b1);
    // With 1 as the last argument the new slide takes after its neighbour, so b1 wins over the a1
    // that was asked for. With 0 it gets a1.
    EXPECT_EQ(p.addSlide(a1, -1, 1)->getFollowedSlide(), b1);
    EXPECT_EQ(p.addSlide(a1, -1, 0)->getFollowedSlide(), a1);
    EXPECT_TRUE(b1->isUsed());
    // Slides still follow b1, and a layout in use refuses to go.
    EXPECT_EQ(b1->remove(), E_FAIL);
    EXPECT_EQ(first->remove(), S_OK);

    {
        TestStep step(p);
        // A master goes with its layouts, even though a slide still follows a1. What remains is b
        // with its two.
        EXPECT_EQ(a->remove(), S_OK);
    }
    EXPECT_EQ(p->getSlideCount(CategoryMaster), 1);
    EXPECT_EQ(p->getSlideCount(CategoryLayout), 2);
    p.tool->Undo(0, 1);
    EXPECT_EQ(KCoreMasterBaseVisitor(p.document.get()).masterBases(), order);
}

TEST(Placeholders, FindTheirMatch)
{
    TestPresentation p;
    ISlideLayout *page = p.addLayout(p.addMaster());
    // The table below names these by their place in this list.
    const Placeholder candidates[] = { value(0), value(1, 1), value(1, 2), value(8, 3), value(9, 4), value(5, 12),
        value(4, 10), value(6), value(-1, 20) };
    for (const Placeholder &candidate : candidates)
        addPlaceholder(page, candidate);
    constexpr int None = -1;
    // Strict wants a fitting kind and the index: chart 4 finds place 4, but chart 3 and picture 4
    // find nothing, although candidates with those indexes exist. Titles and the footer need no
    // index. Loose doesn't insist on it and falls back on the first text, so body 2 and chart 4
    // both end at place 1.
    const struct {
        Placeholder wanted;
        int strict, loose; // place in the list above
    } cases[] = {
        { value(PlaceholderCenterTitle, 7), 0, 0 },
        { value(PlaceholderBody, 2), 2, 1 },
        { value(PlaceholderSubtitle, 1), 1, 1 },
        { value(-1, 20), 8, 1 }, // without a type it is text
        { value(PlaceholderBody, 9), None, 1 },
        { value(PlaceholderBody), None, 1 },
        { value(PlaceholderChart, 4), 4, 1 },
        { value(PlaceholderChart, 3), None, 1 },
        { value(PlaceholderObject, 3), 3, 3 },
        { value(PlaceholderPicture, 4), None, 1 },
        { value(PlaceholderSlideNumber, 12), 5, 5 },
        { value(PlaceholderSlideNumber, 10), None, 5 }, // never the date of that index
        { value(PlaceholderFooter), 7, 7 },
        { value(PlaceholderHeader), None, None },
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(testing::Message() << "type " << test.wanted.type() << " index " << test.wanted.index());
        const auto find = [&](PlaceholderSearch mode) {
            VynIndividualShape *found = findMatchingPlaceholder(page, test.wanted, mode);
            // getIndex is the place among the page's shapes. It equals the place in candidates
            // because the page was empty before.
            return found ? found->getIndex() : None;
        };
        EXPECT_EQ(find(PlaceholderSearch::Strict), test.strict);
        EXPECT_EQ(find(PlaceholderSearch::Loose), test.loose);
    }
    Placeholder outside = value(PlaceholderTitle);
    // value can't make this index, since it takes negative numbers for none. A title with index 7
    // finds place 0 above in the same mode, but with this one it finds nothing.
    outside.setIndex(0xFFFFFFFF);
    EXPECT_EQ(findMatchingPlaceholder(page, outside, PlaceholderSearch::Strict), nullptr);
}

// All texts of a slide ask for theirs then.
TEST(Placeholders, AreFoundSoonWhileAStepIsTakenBack)
{
    // Going through all shapes for each search would take about 12.5 million comparisons, 5000
    // times 2500 on average.
    constexpr int Many = 5000;
    TestPresentation p;
    ISlideLayout *page = p.addLayout(p.addMaster());
    for (int i = 0; i < Many; ++i)
        addPlaceholder(page, value(PlaceholderBody, i));
    // Set by hand, as no step is really taken back here; the searches just have to run in this
    // state.
    p.document->setTransactionState(TransactionUndoing);
    const WorkingTime time;
    int found = 0;
    for (int i = 0; i < Many; ++i)
        found += findMatchingPlaceholder(page, value(PlaceholderBody, i), PlaceholderSearch::Strict) != nullptr;
    EXPECT_LT(time.milliseconds(), 1000);
    EXPECT_EQ(Many, found);
    p.document->setTransactionState(TransactionCommitted);
}

TEST(Placeholders, InheritTheirPlace)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *plain = p.addLayout(master), *own = p.addLayout(master);
    VynIndividualShape *body = addPlaceholder(master, value(PlaceholderBody, 1));
    const QRectF wide(0, 0, 9000, 5000), narrow(100, 100, 2000, 1000);
    place(body, wide);
    addPlaceholder(plain, value(PlaceholderBody, 1));
    VynIndividualShape *placed = addPlaceholder(own, value(PlaceholderBody, 1));
    place(placed, narrow);
    ISlide *slide = p.addSlide(plain);
    // It has no type, so it finds the body by index 1. The layout's body has no place either, and
    // the one shown comes from the master, two levels up.
    VynIndividualShape *text = addPlaceholder(slide, value(-1, 1));
    EXPECT_EQ(shownAt(text), wide);

    {
        TestStep step(p);
        slide->applyLayout(own);
    }
    EXPECT_EQ(text->follow(), placed);
    EXPECT_EQ(shownAt(text), narrow);
    p.tool->Undo(0, 1);
    EXPECT_EQ(shownAt(text), wide);
    // The slide follows the other layout again, which the rest of the test needs.
    p.tool->Redo(0, 1);

    // The layout's goes; the slide's stays where it was.
    {
        TestStep step(p);
        own->getShapeTree()->removeChild(placed);
    }
    // The master's wide place would be next in line. Instead the text keeps the narrow one as its
    // own.
    EXPECT_EQ(shownAt(text), narrow);
    p.tool->Undo(0, 1);
    EXPECT_EQ(text->follow(), placed);
    // The place it was given when the layout's shape went is taken back too, so it inherits again.
    EXPECT_FALSE(text->hasOffset());

    // What the slide lacks of its layout is offered again, once.
    addPlaceholder(own, value(PlaceholderPicture, 14));
    VynIndividualShape *picture = slide->addPlaceholder(PlaceholderPicture, false);
    ASSERT_TRUE(picture);
    // The index comes from the layout's picture, which ties the two together.
    EXPECT_EQ(picture->placeholder()->index(), 14u);
    // Null, because the slide has its picture by now; the chart below is refused because the
    // layout has none.
    EXPECT_EQ(slide->addPlaceholder(PlaceholderPicture, false), nullptr);
    EXPECT_EQ(slide->addPlaceholder(PlaceholderChart, false), nullptr);
}

TEST(Slides, ThemeAndBackgroundComeFromTheMaster)
{
    using drawing::Color;
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *layout = p.addLayout(master);
    ISlide *slide = p.addSlide(layout);
    tv_stdptr<ITheme> theme;
    ASSERT_EQ(CreateDefaultTheme(theme.put()), S_OK);
    theme->setName(u"Paper");
    master->setTheme(theme.get());
    master->setSchemeColorMapping(new drawing::SchemeColorMapping(drawing::SchemeColorMapping::defaultMapping()));
    // The master has no name set here and goes by its theme's.
    EXPECT_EQ(nameOf(master), u"Paper");
    const auto accent = [](ISlideBase *page) {
        // The mask drops the highest byte, so that just red, green and blue are compared.
        return Color(Color::Accent1).toRgb(page->getThemeAgent()->colorInterpreter()).rgb() & 0xFFFFFF;
    };
    const unsigned before = accent(slide);
    EXPECT_EQ(before, 0x5B9BD5u);
    {
        TestStep step(p);
        // Copied from the colors in use, which the slide gets from its master, so that accent 1
        // alone differs.
        auto *colors = new drawing::ThemeColorScheme(*slide->getThemeAgent()->colorScheme());
        colors->setColor(Color::Accent1, Color::fromRgb(0x112233));
        master->getThemeAgent()->setColorScheme(colors);
    }
    EXPECT_EQ(accent(slide), 0x112233u);
    p.tool->Undo(0, 1);
    EXPECT_EQ(accent(slide), before);

    // An override of the slide is its own.
    auto *styles = new drawing::ThemeBaseStyles;
    auto *colors = new drawing::ThemeColorScheme(*slide->getThemeAgent()->colorScheme());
    colors->setColor(Color::Accent1, Color::fromRgb(0x445566));
    styles->setColorScheme(colors);
    slide->setThemeOverride(styles);
    EXPECT_EQ(accent(slide), 0x445566u);
    // The layout still shows the master's color: an override doesn't reach up from the slide.
    EXPECT_EQ(accent(layout), before);

    master->ensureBackground();
    master->getBackground(0)->setFill(drawing::Fill(Color(Color::Accent1)));
    EXPECT_TRUE(slide->getFollowMasterBackground());
    // The slide has no copy while it follows: it is the master's own object.
    EXPECT_EQ(slide->getEffectiveBackground(), master->getBackground(0));
    // There is nothing above a master that it could follow.
    EXPECT_EQ(master->setFollowMasterBackground(1), E_UNEXPECTED);
    {
        TestStep step(p);
        slide->setFollowMasterBackground(0);
    }
    ASSERT_TRUE(slide->getBackground(0));
    // A slide that stops following starts with the same fill, so it looks as before until somebody
    // changes it.
    EXPECT_EQ(slide->getBackground(0)->fill(), master->getBackground(0)->fill());
    p.tool->Undo(0, 1);
    EXPECT_TRUE(slide->getFollowMasterBackground());
}

namespace {

/// A document as plain values: slides with their name, layout and number of shapes.
struct PlainSlide {
    int id = 0, layout = 0, shapes = 0;
    std::u16string name;
    // Lets whole vectors be compared with ASSERT_EQ.
    friend bool operator==(const PlainSlide &a, const PlainSlide &b)
    {
        return a.id == b.id && a.layout == b.layout && a.shapes == b.shapes && a.name == b.name;
    }
};
using PlainSlides = std::vector<PlainSlide>;

// Also checks along the way that each slide has a notes page whose layer lies right below the
// slide's own.
PlainSlides read(const TestPresentation &p)
{
    PlainSlides slides;
    for (int i = 0; i < p->getSlideCount(CategorySlide); ++i) {
        ISlide *slide = p->slides()->item(i);
        SlideLayer *layer = slide->getSlideLayer();
        slides.push_back({ layer->getSlideId(), layer->getFollowId(), slide->getShapeTree()->childCount(), nameOf(slide) });
        EXPECT_TRUE(slide->getNotesPage() && slide->getNotesPage()->getSlideLayer()->getParent() == layer);
    }
    return slides;
}

}

TEST(Slides, RandomEditsFollowAPlainList)
{
    // Taken before the inner braces, so that everything made within them must be gone again at the
    // end.
    const int objects = zbase::moduleLockCount(), models = AbstractObject::s_class_type_counter;
    {
        TestPresentation p;
        IMaster *master = p.addMaster();
        ISlideLayout *layouts[] = { p.addLayout(master), p.addLayout(master), p.addLayout(master) };
        for (ISlideLayout *layout : layouts)
            addPlaceholder(layout, value(PlaceholderTitle));
        HistoryMirror<PlainSlides> mirror;
        // A fixed seed makes the same edits in each run, so the round in a failure's message can
        // be reached again.
        std::mt19937 engine(7);
        const auto random = [&engine](int n) { return static_cast<int>(engine() % static_cast<unsigned>(n)); };
        for (int round = 0; round < 20000; ++round) {
            mirror.drive(random, p.tool.get());
            PlainSlides &plain = mirror.now;
            const int count = static_cast<int>(plain.size());
            const int layout = layouts[random(3)]->getSlideLayer()->getSlideId();
            // Edits outside of steps can't be undone, so they'd part the two.
            if (mirror.depth()) {
                // Below three slides one is always added, so an empty presentation never gets to
                // the cases that use slide. Kind 5, the removal, can come up only above 20 slides,
                // which keeps their number from growing on and on.
                const int kind = count < 3 ? 0 : random(count > 20 ? 6 : 5), at = count ? random(count) : 0;
                ISlide *slide = p->slides()->item(at);
                switch (kind) {
                case 0: {
                    tv_stdptr<ISlide> fresh;
                    ASSERT_EQ(p->slides()->insert(at, layout, fresh.put(), 0), S_OK);
                    // A new slide has no shapes, though its layout has a title.
                    plain.insert(plain.begin() + at, { fresh->getSlideLayer()->getSlideId(), layout, 0, u"" });
                    break;
                }
                case 1: {
                    const int to = random(count + 1);
                    p->slides()->move(at, to);
                    const PlainSlide moved = plain[static_cast<size_t>(at)];
                    plain.erase(plain.begin() + at);
                    // The target counts places with the slide still in the list, and erasing it
                    // moves those behind it. Of A, B, C, D, moving 1 to 4 erases B and inserts it
                    // at 3: A, C, D, B. Moving 1 to 2 inserts at 1 and changes nothing.
                    plain.insert(plain.begin() + (to > at ? to - 1 : to), moved);
                    break;
                }
                case 2:
                    // Another layout changes neither the slide's name nor its number of shapes.
                    slide->applyLayoutById(layout);
                    plain[static_cast<size_t>(at)].layout = layout;
                    break;
                case 3:
                    addPlaceholder(slide, value(PlaceholderTitle));
                    ++plain[static_cast<size_t>(at)].shapes;
                    break;
                case 4:
                    plain[static_cast<size_t>(at)].name = std::u16string(1, static_cast<char16_t>(u'a' + random(26)));
                    slide->setName(plain[static_cast<size_t>(at)].name.c_str());
                    break;
                default:
                    ASSERT_EQ(slide->remove(), S_OK);
                    plain.erase(plain.begin() + at);
                }
            }
            // Reading everything in each round would be slow. The last round, 19999, is 7 times
            // 2857, so the end is compared as well.
            if (round % 7 == 0) {
                ASSERT_EQ(read(p), plain) << "round " << round;
            }
        }
    }
    // Neither objects nor models may outlive the presentation and its history, including slides
    // that were removed or whose adding was undone.
    EXPECT_EQ(zbase::moduleLockCount(), objects);
    EXPECT_EQ(AbstractObject::s_class_type_counter, models);
}
