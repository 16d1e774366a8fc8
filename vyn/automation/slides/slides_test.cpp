/*
 * Drives the scripting interfaces for slides, layouts, masters, designs, sections and comments on
 * a live presentation and checks what arrives in the document model, the undo list and written
 * files. The fixture builds a fresh presentation for each test and hands out interface pointers by
 * number. A test acts through those pointers and then reads the core document, counts undo steps
 * or compares the parts of a saved copy. Slide and design numbers at the scripting interfaces
 * start at 1, while the core document's item, masterItem and followLayout start at 0, so slide(2)
 * and item(1) are the same slide. Several tests keep pointers across a deletion, an undo or a
 * close to see how they answer then.
 */
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "core/markup/package.h"
#include "core/text/text_frame.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/named_show_info.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QImage>

#include <gtest/gtest.h>

#include <functional>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

/// A presentation of three slides with two sections, a comment, a link, notes and a second design.
struct SlidesApi : testing::Test {
    // Builds the start state through the same scripting calls that the tests use, so these calls
    // are already in the undo list. Tests therefore compare stepCount() with an earlier value and
    // do not expect a fixed number.
    SlidesApi()
    {
        registerWindows();
        program = std::make_unique<TestProgram>();
        tv_stdptr<KVPresentation> made;
        program->application->NewDocument({}, made.put());
        // The smart pointer gives its reference back when the constructor ends. The raw pointer
        // then lives on what the application holds and must not be used after program is reset.
        presentation = made.get();
        forScripts(presentation)->get_Slides(slides.put());
        // Each slide goes behind the one before it, so i is also its final number. Slide 1 gets
        // the title layout, slides 2 and 3 the object layout; tests on content placeholders and
        // tables rely on that.
        for (int i = 1; i <= 3; ++i)
            slides->Add(i, i == 1 ? oldapi::vyLayoutTitle : oldapi::vyLayoutObject, nullptr);
        forScripts(presentation)->get_SectionProperties(sections.put());
        // The new section begins at slide 2, which leaves slide 1 in the other one. Cases below
        // address them as sections 1 and 2.
        sections->AddBeforeSlide(2, nullptr, nullptr);
        forScripts(presentation)->get_Designs(designs.put());
        // The new design lands behind the existing one: tests reach it as design(2) or
        // masterItem(1).
        designs->Add(nullptr, -1, nullptr);
        slide(1)->get_Comments(comments.put());
        comments->Add(1, 2, nullptr, nullptr, tv_bstr(u"first").get(), nullptr);
    }
    // Members are destroyed only after this body has run, so they are let go by hand here. The
    // interface pointers go first, then the program they belong to, and the global window makers
    // are emptied once no program is left that could use them.
    ~SlidesApi()
    {
        slides.reset();
        sections.reset();
        designs.reset();
        comments.reset();
        program.reset();
        windowMakers() = {};
    }

    // Asks anew on each call, so after a move slide(1) is whichever slide stands first now. The
    // result code is dropped and callers use the pointer at once, so the number has to exist.
    tv_stdptr<vynoldapi::_Slide> slide(int number) const
    {
        tv_stdptr<vynoldapi::_Slide> slide;
        slides->Item(KVariant(number), slide.put());
        return slide;
    }
    // An empty variant as index stands for the whole presentation. The range is made anew on each
    // call and so starts from the slides present at that moment.
    tv_stdptr<vynoldapi::SlideRange> allSlides() const
    {
        tv_stdptr<vynoldapi::SlideRange> range;
        slides->Range(KVariant(), range.put());
        return range;
    }
    tv_stdptr<vynoldapi::Design> design(int number) const
    {
        tv_stdptr<vynoldapi::Design> design;
        designs->Item(KVariant(number), design.put());
        return design;
    }
    /// Of the first design, or of all; layouts: those from 2 on that no slide follows.
    template <class Range> tv_stdptr<Range> range(const std::vector<IMasterBase *> &pages) const
    {
        // The range is created under its general interface and then asked for the wanted one, such
        // as MasterRange for masters or CustomLayoutRange for layouts. An empty list of pages is
        // allowed too.
        tv_stdptr<vynoldapi::GeneralMasterRange> range;
        createMasterRange(presentation, pages, range.put());
        return zbase::queryInterface<Range>(range.get());
    }
    // Collects, in the master's own order, the layouts of the first master that report no use.
    // Layouts in use have to stay out because deleting them fails. The list is worked out on each
    // call, so it follows earlier deletions and undos.
    tv_stdptr<vynoldapi::CustomLayoutRange> freeLayouts() const
    {
        IMaster *master = presentation->coreDocument()->designs()->masterItem(0);
        std::vector<IMasterBase *> layouts;
        for (int i = 0; i < master->followLayoutCount(); ++i) {
            if (!master->followLayout(i)->isUsed())
                layouts.push_back(master->followLayout(i));
        }
        return range<vynoldapi::CustomLayoutRange>(layouts);
    }
    int stepCount()
    {
        // Starting with null and 0 makes the clean-up harmless if nothing is handed out: the loop
        // does not run and free accepts null. Otherwise the names belong to the caller, each
        // string going back through SysFreeString and the array through free.
        BSTR *names = nullptr;
        int count = 0;
        presentation->undo().GetUndoList(&names, 100, &count);
        for (int i = 0; i < count; ++i)
            SysFreeString(names[i]);
        free(names);
        return count;
    }
    using Parts = QMap<QString, QByteArray>;
    /// All that a file keeps of the presentation, but for what it says about itself.
    Parts parts()
    {
        // Each call writes over the same file. That does not disturb an earlier result, because
        // the map holds the bytes in memory.
        const QString path = program->file("parts.pptx");
        EXPECT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
        const auto package = opc::Package::open(path);
        Parts parts;
        // A package that cannot be opened counts as one without names, which gives an empty map
        // instead of a crash.
        for (const QString &name : package ? package->namesWithLists() : QStringList()) {
            // The docProps parts carry properties such as the time of saving, which can change
            // without any edit and would spoil the comparison.
            if (!name.startsWith(QLatin1String("docProps")))
                parts.insert(name, package->read(name));
        }
        return parts;
    }

    /// The first place where they differ; empty without any.
    static std::string difference(const Parts &before, const Parts &after)
    {
        // QMap returns its keys sorted, so this compares the sets of part names whatever order
        // they were read in. Past this point each part of one map has its partner in the other.
        if (before.keys() != after.keys())
            return "other parts";
        for (auto part = before.begin(); part != before.end(); ++part) {
            const QByteArray &was = *part, is = after.value(part.key());
            // Finds the first differing byte and steps back 60 to show what leads up to it, but
            // not before the start. A difference at byte 200 prints 160 bytes from 140 on, one at
            // byte 20 prints from 0. The form of mismatch with four iterators also stops at the
            // end of the shorter part.
            const int at =
                qMax(0, int(std::mismatch(was.begin(), was.end(), is.begin(), is.end()).first - was.begin()) - 60);
            if (was != is)
                return (part.key().toUtf8() + ": " + was.mid(at, 160) + " -> " + is.mid(at, 160)).toStdString();
        }
        return {};
    }

    std::unique_ptr<TestProgram> program;
    KVPresentation *presentation;
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::SectionProperties> sections;
    tv_stdptr<vynoldapi::Designs> designs;
    tv_stdptr<vynoldapi::Comments> comments;
};

}

// Runs a table of calls and expects the same of each: success, exactly one new undo step, a change
// in the saved file, and the old file contents again after one undo. Because each case is undone,
// the next one starts from the fixture's state.
TEST_F(SlidesApi, eachCallIsOneStepThatCanBeUndone)
{
    // A copy of the start state with its three slides. The cases that insert slides, apply a
    // template or load designs read from it.
    const QString file = program->file("source.pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(file, FormatPptx));
    const tv_bstr path(file), name(u"New name");
    const auto on = oldapi::zavTrue, off = oldapi::zavFalse;
    tv_stdptr<vynoldapi::PageSetup> setup;
    forScripts(presentation)->get_PageSetup(setup.put());
    tv_stdptr<vynoldapi::Fonts> fonts;
    forScripts(presentation)->get_Fonts(fonts.put());
    // These helpers fetch their objects when a case runs, not when the table is built, so they
    // work on what the undo of the case before has left.
    const auto footer = [&] {
        tv_stdptr<vynoldapi::HeadersFooters> all;
        tv_stdptr<vynoldapi::HeaderFooter> one;
        allSlides()->get_HeadersFooters(all.put());
        all->get_Footer(one.put());
        return one;
    };
    const auto transition = [&] {
        tv_stdptr<vynoldapi::SlideShowTransition> transition;
        slide(1)->get_SlideShowTransition(transition.put());
        return transition;
    };
    const auto color = [&] {
        tv_stdptr<vynoldapi::_Master> master;
        tv_stdptr<vynoldapi::ColorScheme> scheme;
        tv_stdptr<vynoldapi::RGBColor> color;
        design(1)->get_SlideMaster(master.put());
        master->get_ColorScheme(scheme.put());
        scheme->Colors(5, color.put());
        return color;
    };
    // Fetched once for the whole table, although "delete masters" removes this very master. The
    // layout cases after it pass the pointer on, so undo has to bring back the master that it
    // stands for.
    tv_stdptr<vynoldapi::_Master> second;
    design(2)->get_SlideMaster(second.put());
    const auto lastMaster = [&] {
        return range<vynoldapi::MasterRange>({ presentation->coreDocument()->designs()->masterItem(1) });
    };
    // The calls capture the locals above by reference and so may run only inside this test. The
    // name is printed with a failure to tell which case it was.
    const struct {
        const char *what;
        std::function<HRESULT()> call;
    } cases[] = {
        { "move masters", [&] { return lastMaster()->MoveTo(1); } },
        { "delete masters", [&] { return lastMaster()->Delete(); } },
        { "hide master on layouts", [&] { return freeLayouts()->put_DisplayMasterShapes(off); } },
        { "delete layouts", [&] { return freeLayouts()->Delete(); } },
        { "move layouts", [&] { return freeLayouts()->MoveToMaster(second.get(), 1); } },
        { "copy layouts", [&] { return freeLayouts()->DuplicateTo(second.get(), 0, nullptr); } },
        { "add", [&] { return slides->Add(2, oldapi::vyLayoutTitle, nullptr); } },
        { "insert", [&] { return slides->InsertFromFile(path.get(), 2, 1, -1, nullptr); } },
        { "ready-made slide",
            [&] {
                return KPresetCustomLayoutHelper::newPresetSlide(
                    presentation->coreDocument(), QStringLiteral("presetLayout_1"), 1);
            } },
        { "insert with design", [&] { return slides->InsertFromFileKeepFormat(path.get(), 4, 1, -1, nullptr); } },
        { "name all", [&] { return allSlides()->put_Name(name.get()); } },
        { "layout of all", [&] { return allSlides()->put_Layout(oldapi::vyLayoutTitle); } },
        { "hide master", [&] { return allSlides()->put_DisplayMasterShapes(off); } },
        { "design", [&] { return allSlides()->put_Design(design(2).get()); } },
        { "template", [&] { return allSlides()->ApplyTemplate(path.get()); } },
        { "duplicate", [&] { return allSlides()->Duplicate(nullptr); } },
        { "delete all", [&] { return allSlides()->Delete(); } },
        { "delete", [&] { return slide(1)->Delete(); } },
        { "move", [&] { return slide(3)->MoveTo(1); } },
        { "comment", [&] { return comments->Add(5, 5, nullptr, nullptr, name.get(), nullptr); } },
        { "add section", [&] { return sections->AddSection(1, KVariant(), nullptr); } },
        { "move section", [&] { return sections->Move(1, 2); } },
        { "rename section", [&] { return sections->Rename(1, name.get()); } },
        { "delete section", [&] { return sections->Delete(2, VARIANT_TRUE); } },
        { "add design", [&] { return designs->Add(name.get(), 1, nullptr); } },
        { "load designs", [&] { return designs->Load(path.get(), -1, nullptr); } },
        { "rename design", [&] { return design(1)->put_Name(name.get()); } },
        { "move design", [&] { return design(1)->MoveTo(2); } },
        { "delete design", [&] { return design(1)->Delete(); } },
        { "colour", [&] { return color()->put_RGB(0x123456); } },
        { "fonts", [&] { return fonts->Replace(tv_bstr(QStringLiteral("Carlito")).get(), name.get()); } },
        { "slide size", [&] { return setup->put_SlideSize(1); } },
        { "notes size", [&] { return setup->put_NotesOrientation(1); } },
        { "first number", [&] { return setup->put_FirstSlideNumber(5); } },
        { "footer", [&] { return footer()->put_Visible(on); } },
        { "transition", [&] { return transition()->put_EntryEffect(3849); } },
        { "hide slide", [&] { return transition()->put_Hidden(on); } },
    };
    for (const auto &c : cases) {
        const auto before = parts();
        const int steps = stepCount();
        // Stops the test on failure: without a step of its own, the undo below would take back
        // something older, and the later cases would start from a wrong state.
        ASSERT_EQ(S_OK, c.call()) << c.what;
        EXPECT_EQ(steps + 1, stepCount()) << c.what;
        // Guards against calls that report success and record a step without changing anything
        // that is saved.
        EXPECT_NE(before, parts()) << c.what;
        ASSERT_EQ(S_OK, presentation->undo().Undo(0, 1)) << c.what;
        EXPECT_EQ("", difference(before, parts())) << c.what;
    }
}

TEST_F(SlidesApi, logosAndFootersComeAlongIntoAnotherDesign)
{
    const QString file = program->file("source.pptx");
    // Written before the logo and the footer text exist, so the template applied below has
    // neither. Whatever of them shows up later must have come from the old design.
    ASSERT_EQ(S_OK, presentation->writeCopy(file, FormatPptx));
    const auto all = [](drawing::AbstractShape *) { return true; };
    KPresentation *document = presentation->coreDocument();
    const size_t plain = collectSlideShapes(document->designs()->masterItem(0), all).size();
    tv_stdptr<vynoldapi::_Master> master;
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> logo;
    tv_stdptr<vynoldapi::HeadersFooters> settings;
    tv_stdptr<vynoldapi::HeaderFooter> footer;
    design(1)->get_SlideMaster(master.put());
    master->get_Shapes(shapes.put());
    shapes->AddShape(oldapi::ZavAutoShapeType(9), 10, 10, 50, 50, logo.put());
    logo->put_Name(tv_bstr(u"Logo").get());
    master->get_HeadersFooters(settings.put());
    settings->get_Footer(footer.put());
    footer->put_Text(tv_bstr(u"Our house").get());

    ASSERT_EQ(S_OK, allSlides()->ApplyTemplate(tv_bstr(file).get()));
    // A slide follows its layout and the layout follows its master, hence two steps from the first
    // slide to the master now in use.
    auto *now = dynamic_cast<IMaster *>(document->slides()->item(0)->getFollowedSlide()->getFollowedSlide());
    ASSERT_TRUE(now);
    const auto found = collectSlideShapes(now, all);
    // One more than the template's own shapes: the logo is added, while the footer text goes into
    // the footer placeholder that the new master already has.
    EXPECT_EQ(plain + 1, found.size()) << "what belonged to the old design stays there";
    EXPECT_EQ("Logo", found.back()->getName().toStdString());
    VynIndividualShape *house = GetPlaceholderShape(now, PlaceholderFooter);
    EXPECT_EQ("Our house", shapeText(house).toStdString());
    EXPECT_TRUE(house->textFrame()->textstream()->GetTextBoxStyles()) << "the text came, the looks are the new design's";
}

TEST_F(SlidesApi, anotherDesignBringsNoPlaceholdersBackThatSomebodyTookAway)
{
    IPresentation *document = presentation->coreDocument();
    // Only slide 2 loses its placeholders. Slide 3 has the same layout and stays as it was, so it
    // shows what the new design does with a slide that nobody touched.
    removeEmptyPlaceholders(document->slides()->item(1));
    ASSERT_EQ(S_OK, allSlides()->put_Design(design(2).get()));
    PlaceholderShapes taken, kept;
    collectContentPlaceholders(document->slides()->item(1), taken);
    collectContentPlaceholders(document->slides()->item(2), kept);
    EXPECT_EQ(0u, taken.size());
    EXPECT_EQ(2u, kept.size());
}

TEST_F(SlidesApi, tablesKeepTheirWidthInAnotherDesign)
{
    constexpr double Width = 150;
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> table;
    slide(2)->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 10, 10, Width, 60, table.put()));
    auto *content = dynamic_cast<VynIndividualShape *>(collectSlideShapes(
        presentation->coreDocument()->slides()->item(1), [](drawing::AbstractShape *shape) { return shape->hasTable(); }).at(0));
    // Makes the table an object placeholder, so that it takes part when placeholders are matched
    // with the new layout. There it could be given the layout's size in place of its own.
    Placeholder place;
    place.setType(PlaceholderObject);
    content->setPlaceholderValue(place);
    ASSERT_EQ(S_OK, allSlides()->put_Design(design(2).get()));
    tv_stdptr<vynoldapi::Table> grid;
    tv_stdptr<vynoldapi::Columns> columns;
    tv_stdptr<vynoldapi::Column> column;
    float first = 0, whole = 0;
    table->get_Table(grid.put());
    grid->get_Columns(columns.put());
    columns->Item(1, column.put());
    column->get_Width(&first);
    table->get_Width(&whole);
    EXPECT_NEAR(Width, whole, 1);
    // Three columns share the 150, so each should be about 50. Looking at one column as well
    // catches a frame that keeps its width while the grid inside is scaled.
    EXPECT_NEAR(Width / 3, first, 1) << "the columns, too";
}

TEST_F(SlidesApi, rangesOfLayoutsKeepTheirOrderOnAnotherMaster)
{
    tv_stdptr<vynoldapi::_Master> second;
    design(2)->get_SlideMaster(second.put());
    const auto master = zbase::queryInterface<IMaster>(second.get());
    const auto layouts = freeLayouts();
    // Remembers the layouts themselves before the move. Afterwards the same objects, not copies,
    // have to be found on the other master.
    std::vector<IMasterBase *> moved;
    for (uint32_t i = 0; i < layouts->GetCount(); ++i)
        moved.push_back(zbase::queryInterface<ISlideLayout>(layouts->GetItem(i)).get());
    // At least three layouts are needed for the order to mean much; with a single one, any order
    // would pass.
    ASSERT_LT(2u, moved.size());
    ISlideLayout *first = master->followLayout(0);
    ASSERT_EQ(S_OK, layouts->MoveToMaster(second.get(), 1));
    EXPECT_EQ(first, master->followLayout(0));
    // The master's first layout keeps its place and the moved ones follow without gaps: moved[0]
    // is at index 1, moved[1] at index 2.
    for (size_t i = 0; i < moved.size(); ++i)
        EXPECT_EQ(moved[i], master->followLayout(int(i) + 1)) << i;

    tv_stdptr<vynoldapi::MasterBase> item;
    EXPECT_EQ(S_OK, layouts->Item(KVariant(1), item.put()));
    // Item counts from 1 up to the number of layouts; 0 and one past the end are both refused as
    // invalid arguments.
    EXPECT_EQ(E_INVALIDARG, layouts->Item(KVariant(0), item.put()));
    EXPECT_EQ(E_INVALIDARG, layouts->Item(KVariant(int(moved.size()) + 1), item.put()));
    tv_bstr name;
    EXPECT_EQ(E_FAIL, layouts->get_Name(name.put())) << "of several";
    // An empty range has nothing to delete and says so with S_FALSE. That is a success code, so a
    // check with FAILED would not notice it.
    EXPECT_EQ(S_FALSE, range<vynoldapi::GeneralMasterRange>({})->Delete());

    SAFEARRAY *numbers = SafeArrayCreateVector(VT_I4, 0, 2);
    // Fills the array with the numbers 2 and 3, to ask for two pages in one call.
    for (int32_t i = 0, number = 2; i < 2; ++i, ++number)
        SafeArrayPutElement(numbers, &i, &number);
    KVariant both;
    both.vt = VT_ARRAY | VT_I4;
    both.parray = numbers;
    tv_stdptr<vynoldapi::GeneralMasterRange> two;
    ASSERT_EQ(S_OK, designs->GeneralMasterRange(both, two.put()));
    EXPECT_EQ(2u, two->GetCount());
}

TEST_F(SlidesApi, copiesOfMastersStandBehindTheFirst)
{
    IDesigns *designs = presentation->coreDocument()->designs();
    int before = 0, after = 0;
    designs->getCount(&before);
    IMaster *first = designs->masterItem(0), *second = designs->masterItem(1);
    const int steps = stepCount();
    tv_stdptr<vynoldapi::GeneralMasterRange> copies;
    ASSERT_EQ(S_OK, range<vynoldapi::MasterRange>({ first })->Duplicate(copies.put()));
    // The order is now first, copy, former second. The returned range has to hold the very master
    // that stands at index 1, and the whole duplication counts as one undo step.
    designs->getCount(&after);
    EXPECT_EQ(before + 1, after);
    EXPECT_EQ(designs->masterItem(1), zbase::queryInterface<IMaster>(copies->GetItem(0)).get());
    EXPECT_EQ(second, designs->masterItem(2));
    EXPECT_EQ(steps + 1, stepCount());
    // A range that mixes a master with one of its layouts cannot be duplicated.
    EXPECT_EQ(E_FAIL, range<vynoldapi::GeneralMasterRange>({ first, first->followLayout(0) })->Duplicate(copies.put()));
}

TEST_F(SlidesApi, mastersMoveBehindTheDesignOfAPageAndLeaveTheirRangeWhenDeleted)
{
    IDesigns *designs = presentation->coreDocument()->designs();
    IMaster *first = designs->masterItem(0), *second = designs->masterItem(1);
    // Masters and layouts are counted through as pages from 1. If the first master has 11 layouts,
    // its design takes pages 1 to 12 and the second master is page 13, so this gives 14, the page
    // behind that master. Moving there puts the first design behind the whole second one.
    const int behindSecond = 1 + first->followLayoutCount() + 2;
    const auto own = range<vynoldapi::MasterRange>({ first });
    ASSERT_EQ(S_OK, own->MoveTo(behindSecond));
    EXPECT_EQ(second, designs->masterItem(0));
    // The same range is used again after the move, so it has to follow its master and not the old
    // position.
    ASSERT_EQ(S_OK, own->MoveTo(1));
    EXPECT_EQ(first, designs->masterItem(0));
    EXPECT_TRUE(FAILED(own->MoveTo(0)));
    // A master that slides follow may go as long as another one is left; a range of both masters
    // is refused in whatFailsChangesNothing. The deleted master also has to leave the range, which
    // is then empty.
    ASSERT_EQ(S_OK, own->Delete());
    EXPECT_EQ(0u, own->GetCount());
    EXPECT_EQ(second, designs->masterItem(0));
}

// Sends bad numbers, null objects, empty names and missing files one after another. Steps and
// saved parts are compared once at the end, so a call that fails but leaves something behind shows
// up there.
TEST_F(SlidesApi, whatFailsChangesNothing)
{
    const tv_bstr missing(u"/nowhere.pptx"), empty(u"");
    const auto before = parts();
    const int steps = stepCount();
    // With three slides, 4 is the place behind the last one; 9 lies beyond it.
    EXPECT_TRUE(FAILED(slides->Add(9, oldapi::vyLayoutTitle, nullptr)));
    EXPECT_TRUE(FAILED(slides->AddSlide(1, nullptr, nullptr)));
    IDesigns *masters = presentation->coreDocument()->designs();
    EXPECT_TRUE(FAILED(range<vynoldapi::MasterRange>({ masters->masterItem(0), masters->masterItem(1) })->Delete()));
    EXPECT_TRUE(FAILED(
        range<vynoldapi::CustomLayoutRange>({ masters->masterItem(0)->followLayout(0) })->Delete())) << "in use";
    EXPECT_TRUE(FAILED(slides->InsertFromFileKeepFormat(missing.get(), 1, 1, -1, nullptr)));
    EXPECT_TRUE(FAILED(allSlides()->put_Layout(oldapi::VySlideLayout(999))));
    EXPECT_TRUE(FAILED(allSlides()->ApplyTemplate(missing.get())));
    EXPECT_TRUE(FAILED(slide(1)->put_Design(nullptr)));
    EXPECT_TRUE(FAILED(slide(1)->put_CustomLayout(nullptr)));
    EXPECT_TRUE(FAILED(slide(1)->put_ColorScheme(nullptr)));
    EXPECT_TRUE(FAILED(slide(1)->MoveTo(0)));
    EXPECT_TRUE(FAILED(design(1)->put_Name(empty.get())));
    EXPECT_TRUE(FAILED(comments->Add(0, 0, nullptr, nullptr, empty.get(), nullptr)));
    EXPECT_EQ(steps, stepCount());
    EXPECT_EQ("", difference(before, parts()));
}

TEST_F(SlidesApi, insertedSlidesKeepPicturesAndDesign)
{
    const QString picture = program->file("red.png"), path = program->file("source.pptx");
    QImage image(40, 20, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(picture);
    tv_stdptr<vynoldapi::Shapes> shapes;
    slide(2)->get_Shapes(shapes.put());
    // The picture is embedded and not linked, so its data has to travel inside the written file.
    ASSERT_EQ(
        S_OK, shapes->AddPicture(tv_bstr(picture).get(), oldapi::zavFalse, oldapi::zavTrue, 10, 10, 40, 20, nullptr));
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    ASSERT_EQ(S_OK, freeLayouts()->Delete()); // the design stays the same with fewer layouts
    const int designsBefore = presentation->coreDocument()->getSlideCount(CategoryMaster);
    int32_t count = 0;
    // Takes slides 2 and 3 of the file and puts them in front, as the index is the number that the
    // first new slide gets. The five slides are then 2, 3, 1, 2, 3 by origin.
    ASSERT_EQ(S_OK, slides->InsertFromFileKeepFormat(tv_bstr(path).get(), 1, 2, 3, &count));
    EXPECT_EQ(2, count);
    EXPECT_EQ(designsBefore, presentation->coreDocument()->getSlideCount(CategoryMaster)) << "it is there already";
    // The file that they came from is gone.
    QFile::remove(path);
    QFile::remove(picture);
    const QString saved = program->file("saved.pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(saved, FormatPptx));
    KVPresentation *again = program->open(saved);
    ASSERT_TRUE(again);
    const auto isPicture = [](drawing::AbstractShape *shape) { return shape->isPicture(); };
    // Slide 2 carries the picture. Its inserted copy is now at index 0 and the original has moved
    // from index 1 to index 3.
    EXPECT_EQ(1u, collectSlideShapes(again->coreDocument()->slides()->item(0), isPicture).size());
    EXPECT_EQ(1u, collectSlideShapes(again->coreDocument()->slides()->item(3), isPicture).size());
}

TEST_F(SlidesApi, slidesFromOtherSizesBringTheirWholeDesignOnce)
{
    const QString path = program->file("source.pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    const int layouts = presentation->coreDocument()->designs()->masterItem(0)->followLayoutCount();
    tv_stdptr<vynoldapi::PageSetup> page;
    ASSERT_EQ(S_OK, forScripts(presentation)->get_PageSetup(page.put()));
    // The file was written before this and keeps the old width, so its design no longer counts as
    // already present.
    ASSERT_EQ(S_OK, page->put_SlideWidth(500));
    const int before = presentation->coreDocument()->getSlideCount(CategoryMaster);
    // Three separate calls with one slide each. The first brings the design along and the next two
    // must recognise it, so there is one more master and not three.
    for (const int slide : { 1, 2, 3 })
        ASSERT_EQ(S_OK, slides->InsertFromFileKeepFormat(tv_bstr(path).get(), 1, slide, slide, nullptr));
    ASSERT_EQ(before + 1, presentation->coreDocument()->getSlideCount(CategoryMaster));
    // The old count is the index of the added master, since indexes start at 0. It must have all
    // layouts of the source, including those that no inserted slide uses.
    EXPECT_EQ(layouts, presentation->coreDocument()->designs()->masterItem(before)->followLayoutCount());
}

TEST_F(SlidesApi, outlinesAreInsertedLikeSlides)
{
    const QString path = program->file("plan.txt");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // Lines without a tab become slide titles and those with a tab the text below them, which
    // makes three slides: One, Two and Three.
    file.write("One\n\tpoint\nTwo\nThree\n\tlast\n");
    file.close();
    int32_t count = 0;
    // Starts with the second slide of the outline, and -1 as the last means up to its end. That
    // leaves Two and Three, and Two becomes slide 2 of the presentation.
    ASSERT_EQ(S_OK, slides->InsertFromFile(tv_bstr(path).get(), 2, 2, -1, &count));
    EXPECT_EQ(2, count);
    const auto *title = GetPlaceholderShape(presentation->coreDocument()->slides()->item(1), PlaceholderTitle);
    ASSERT_TRUE(title);
    // The text stream ends the paragraph with a carriage return, which belongs to the stored text.
    EXPECT_EQ("Two\r", dynamic_cast<KTextStreamBase *>(title->textFrame()->textstream())->data().text.toStdString());
}

TEST_F(SlidesApi, objectsComeBackWithTheirSlide)
{
    // The slide, a range and the comments are taken before the deletion and kept. They must fail
    // while the slide is gone, and the slide and its comments must answer again after the undo.
    const auto second = slide(2);
    tv_stdptr<vynoldapi::SlideRange> range;
    slides->Range(KVariant(2), range.put());
    tv_stdptr<vynoldapi::Comments> remarks;
    second->get_Comments(remarks.put());
    int32_t value = 0;
    second->Delete();
    EXPECT_TRUE(FAILED(second->get_SlideIndex(&value)));
    EXPECT_TRUE(FAILED(range->get_SlideIndex(&value)));
    EXPECT_TRUE(FAILED(range->MoveTo(1)));
    EXPECT_TRUE(FAILED(remarks->get_Count(&value)));
    // Deleting a second time fails, and the undo below takes back one step, so that step has to be
    // the first deletion.
    EXPECT_TRUE(FAILED(second->Delete()));
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(S_OK, second->get_SlideIndex(&value));
    EXPECT_EQ(2, value);
    EXPECT_EQ(S_OK, remarks->get_Count(&value));

    // The pointers outlive the presentation. Each call from here on has to return an error and not
    // reach into a closed document.
    presentation->Close(VARIANT_FALSE);
    EXPECT_TRUE(FAILED(second->get_SlideIndex(&value)));
    EXPECT_TRUE(FAILED(range->Delete()));
    EXPECT_TRUE(FAILED(slides->get_Count(&value)));
    EXPECT_TRUE(FAILED(sections->Count(&value)));
    EXPECT_TRUE(FAILED(designs->get_Count(&value)));
    EXPECT_TRUE(FAILED(designs->Add(nullptr, -1, nullptr)));
}

TEST_F(SlidesApi, selectionTellsSlidesAndText)
{
    tv_stdptr<vynoldapi::DocumentWindow> window =
        zbase::queryInterface<vynoldapi::DocumentWindow>(presentation->GetActiveDocumentWindow());
    ASSERT_TRUE(window);
    tv_stdptr<vynoldapi::Selection> selection;
    window->get_Selection(selection.put());
    // Reads the numbers of the selected slides through the window's selection. If no range is
    // handed out, the loop does not start and the list stays empty.
    const auto selected = [&] {
        tv_stdptr<vynoldapi::SlideRange> range;
        QList<int> numbers;
        selection->get_SlideRange(range.put());
        for (uint32_t i = 0; range && i < range->GetCount(); ++i) {
            int32_t number = 0;
            static_cast<vynoldapi::_Slide *>(range->GetItem(i))->get_SlideIndex(&number);
            numbers.append(number);
        }
        return numbers;
    };
    EXPECT_EQ(QList<int>({ 3 }), selected()) << "the slide that was added last";
    EXPECT_EQ(S_OK, allSlides()->Select());
    EXPECT_EQ(QList<int>({ 1, 2, 3 }), selected());
    tv_stdptr<ISlide> shown;
    zbase::queryInterface<IKSelectionInfo>(selection.get())->GetDisplayedSlide(shown.put());
    // With several slides selected, the window shows the first of them.
    EXPECT_EQ(presentation->coreDocument()->slides()->item(0), shown.get());

    tv_stdptr<vynoldapi::TextRange> text;
    // While whole slides are selected there is no text to give. The same call succeeds further
    // down, once a text selection is active.
    EXPECT_TRUE(FAILED(selection->get_TextRange(text.put())));
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> title;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> whole;
    slide(1)->get_Shapes(shapes.put());
    shapes->Item(KVariant(1), title.put());
    title->get_TextFrame(frame.put());
    frame->get_TextRange(whole.put());
    whole->put_Text(tv_bstr(u"Some words").get());
    VynIndividualShape *placeholder = slidePlaceholders(shown.get()).front();
    auto *own = dynamic_cast<drawing::TextSelection *>(
        placeholder->textFrame()->getSelection(presentation->activeSelectionId()));
    ASSERT_TRUE(own);
    // The ends are given backwards, as when somebody selects from right to left. In "Some words"
    // positions 5 to 10 cover "words", which must be read the same way in either direction.
    own->setTextRange(10, 5);
    // Makes this the selection that the window reports; the selection object fetched at the start
    // has to follow.
    own->activate();
    tv_bstr words;
    ASSERT_EQ(S_OK, selection->get_TextRange(text.put()));
    text->get_Text(words.put());
    EXPECT_EQ(QStringLiteral("words"), words.toQString());
}

TEST_F(SlidesApi, customShowsLeadToWhatTheDocumentHolds)
{
    tv_stdptr<vynoldapi::SlideShowSettings> settings;
    tv_stdptr<vynoldapi::NamedSlideShows> shows;
    tv_stdptr<vynoldapi::NamedSlideShow> show;
    tv_stdptr<INamedSlideShow> held;
    forScripts(presentation)->get_SlideShowSettings(settings.put());
    settings->get_NamedSlideShows(shows.put());
    ASSERT_EQ(S_OK, shows->Add(tv_bstr(u"short").get(), KVariant(), show.put()));
    show->AddSlideID(2, 7);
    const auto info = zbase::queryInterface<IKNamedSlideShowInfo>(show.get());
    // Goes from the scripting object to the show in the document's own model, asked for by
    // interface id. Its count is read there and not through the scripting object.
    ASSERT_EQ(S_OK, info->GetNamedSlideShow(iidOf<INamedSlideShow>(), held.putVoid()));
    int count = 0;
    held->GetCount(&count);
    EXPECT_EQ(2, count);
    ASSERT_EQ(S_OK, show->Delete());
    // The scripting object is still referenced after the deletion, but it no longer leads to a
    // show in the document.
    EXPECT_EQ(E_FAIL, info->GetNamedSlideShow(iidOf<INamedSlideShow>(), held.putVoid()));
}
