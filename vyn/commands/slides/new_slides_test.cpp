// New slides where and as somebody wants them, slides that go, and formats for texts that are still to come.
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/data_mgr.h"
#include "core/layer/command_ids.h"
#include "core/layer/selection.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QApplication>
#include <QDialog>
#include <QFile>
#include <QTimer>

using zbase::tv_stdptr;

namespace {

struct NewSlidesTest : WindowTest {
    /// By the kind of each value.
    struct Arguments : zbase::KFakeUnknown<IDataPump> {
        // The key is the high half of a code: 0x30005 is looked up as 3.
        std::map<uint32_t, int> values;
        HRESULT Get(const GUID *, ULONG code, void *, void *out) override
        {
            const auto found = values.find(code >> 16);
            // A kind that the test didn't give fails, so the command has to do without it.
            if (found == values.end())
                return E_FAIL;
            *static_cast<ZVALUE *>(out) = found->second;
            return S_OK;
        }
    };
    HRESULT run(uint32_t id, const std::map<uint32_t, int> &values = {})
    {
        // Lives on the stack and is passed by address, which is enough because the command has
        // returned before run() does.
        Arguments arguments;
        arguments.values = values;
        return runCommand(CommandCall::here(id, &arguments));
    }
    ISlides *slides() { return second->coreDocument()->slides(); }
    // Only for slides that follow a layout; the result of the cast isn't checked.
    static int typeOf(ISlide *slide) { return dynamic_cast<ISlideLayout *>(slide->getFollowedSlide())->slideLayoutType(); }
    int count()
    {
        int count = 0;
        slides()->getCount(&count);
        return count;
    }
};

}

TEST_F(NewSlidesTest, comeWithALayoutWhereSomebodyWantsThem)
{
    constexpr int Given = 0x10000, Blank = 12;
    const int before = count();
    // The bare 12 lacks the bit of Given, so it isn't taken as a layout: nothing is inserted, and
    // the command says so with S_FALSE.
    EXPECT_EQ(S_FALSE, run(CmdNewSlideSpecial, { { StateArgument, Blank } }));
    EXPECT_EQ(count(), before);
    // With the bit set, 0x1000C asks for the blank layout, and index 0 puts the slide before all
    // others.
    ASSERT_EQ(S_OK, run(CmdNewSlideSpecial, { { StateArgument, Given | Blank }, { StateIndex, 0 } }));
    EXPECT_EQ(typeOf(slides()->item(0)), Blank);
    // The bit without a type leaves the choice of the layout to the command, which looks at the
    // slide before place 1, the blank one just made.
    ASSERT_EQ(S_OK, run(CmdNewSlideSpecial, { { StateArgument, Given }, { StateIndex, 1 } }));
    EXPECT_EQ(typeOf(slides()->item(1)), Blank); // like the one before
    EXPECT_EQ(count(), before + 2);
}

TEST_F(NewSlidesTest, contentsFollowWhatATemplateCallsAnOpening)
{
    constexpr int Blank = 12, Content = 16;
    // The slide is blank in all the cases, so whatever differs in the results comes from its tag
    // alone.
    ASSERT_EQ(S_OK, run(CmdNewSlideSpecial, { { StateArgument, 0x10000 | Blank }, { StateIndex, 0 } }));
    const struct {
        const char *purpose;
        int next;
    } cases[] = { { "", Blank }, { "sectionTitle", Content }, { "endPage", Content }, { "chart", Blank } };
    for (const auto &c : cases) {
        ISlide *slide = slides()->item(0);
        tv_stdptr<IKTags> tags;
        ASSERT_EQ(S_OK, slide->getTags(tags.put(), true));
        // Each round overwrites the same tag. After a section title or an end page contents are
        // expected, so 16 is chosen; a chart changes nothing, and the blank layout goes on.
        tags->setValue("ZAV_WM_SLIDE_TYPE", c.purpose);
        auto *chosen = dynamic_cast<ISlideLayout *>(chooseNewSlideLayout(second->coreDocument(), slide));
        ASSERT_TRUE(chosen);
        EXPECT_EQ(chosen->slideLayoutType(), c.next) << c.purpose;
    }
}

TEST_F(NewSlidesTest, goOnInTheLayoutBeforeUnlessThatIsForTitles)
{
    constexpr int Title = 1, OldContent = 2, OnlyTitle = 11, Blank = 12, Content = 16, Untold = 32, Section = 33;
    // The layouts of this master are renumbered below to play each case, so no template is needed
    // for every combination.
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    const auto layout = [master](int type) { return layoutOfType(master, type); };
    const struct {
        int before, content, next; ///< content: what the master calls its layout for contents
    } cases[] = { { Blank, Content, Blank }, { OnlyTitle, Content, OnlyTitle }, { Title, Content, Content }, { Section, Content, Content },
        { Untold, Content, Content }, { Blank, OldContent, Blank }, { OldContent, OldContent, OldContent }, { Title, OldContent, OldContent } };
    for (const auto &c : cases) {
        // Takes the changes of a round back at its end. Without it, a layout renumbered from 16 to
        // 2 would be missing when the next round looks for 16.
        KTransToolGuard step(&second->undo(), u"taken back");
        // Before the lookup below: in the case that starts from OldContent, type 2 is found
        // because this line has just given it.
        layout(Content)->setSlideLayoutType(c.content);
        // The layout for titles stands in for type 32 and is renumbered by the next line.
        ISlideLayout *before = layout(c.before == Untold ? Title : c.before);
        before->setSlideLayoutType(c.before);
        ASSERT_TRUE(SUCCEEDED(moveLayout(before, master, 0))); // where others have the one for titles
        ASSERT_EQ(S_OK, changeSlideLayout(slides()->item(0), before));
        auto *chosen = dynamic_cast<ISlideLayout *>(chooseNewSlideLayout(second->coreDocument(), slides()->item(0)));
        ASSERT_TRUE(chosen);
        // Title, section and untold layouts lead to the one for contents, under whichever number
        // it has; the others are simply kept.
        EXPECT_EQ(chosen->slideLayoutType(), c.next) << c.before << " " << c.content;
    }
}

TEST_F(NewSlidesTest, layoutsOfManyCanBeStoppedBetweenAnyTwo)
{
    ISlideLayout *blank = layoutOfType(second->coreDocument()->designs()->masterItem(0), 12);
    // Three more slides, so that there is still work left when the change is stopped.
    for (int i = 0; i < 3; ++i)
        ASSERT_EQ(S_OK, run(CmdNewSlide));
    const std::vector<ISlide *> all = slidesOf(second->coreDocument());
    const ISlideBase *before = all[0]->getFollowedSlide();
    // Otherwise the last check would hold even if nothing were taken back.
    ASSERT_NE(before, blank);
    int breaks = 0;
    // Says to go on twice and to stop at the third question.
    const ChangeBreaks stop([&breaks] { return ++breaks < 3; });
    EXPECT_EQ(E_ABORT, selection::change("Slide Layout", [&] { return changeEach(all, [=](ISlide *slide) { changeSlideLayout(slide, blank); }); }));
    // Exactly three: after the refusal nobody is asked again.
    EXPECT_EQ(3, breaks);
    // The first slide had its turn before the stop, so finding its old layout shows that the
    // finished part was undone, too.
    EXPECT_EQ(before, all[0]->getFollowedSlide());
}

TEST_F(NewSlidesTest, formatsWithoutASelectionAreThoseOfTextsToCome)
{
    // Reads size and boldness from the first level of the master's first text style, by way of the
    // objects that scripts use. Each call fills the pointer that the next one needs. Both values
    // in one text make them easy to compare before and after.
    const auto look = [this] {
        tv_stdptr<vynoldapi::_Master> master;
        tv_stdptr<vynoldapi::TextStyles> styles;
        tv_stdptr<vynoldapi::TextStyle> style;
        tv_stdptr<vynoldapi::TextStyleLevels> levels;
        tv_stdptr<vynoldapi::TextStyleLevel> level;
        tv_stdptr<vynoldapi::Font> font;
        float size = 0;
        oldapi::ZavTriState bold = oldapi::zavFalse;
        forScripts(second)->get_SlideMaster(master.put());
        master->get_TextStyles(styles.put());
        styles->Item(1, style.put());
        style->get_Levels(levels.put());
        levels->Item(1, level.put());
        level->get_Font(font.put());
        font->get_Size(&size);
        font->get_Bold(&bold);
        return QStringLiteral("%1 %2").arg(size).arg(int(bold));
    };
    const QString usual = look();
    // The value counts in twentieths: 21 * 20 + 10 = 430 stands for 21.5, and the style is
    // expected to tell 21.
    ASSERT_EQ(S_OK, run(CmdFontSize, { { StateValue, 21 * 20 + 10 } }));
    ASSERT_EQ(S_OK, run(CmdBold));
    // -1 is the value for true here, so the text is bold.
    EXPECT_EQ(look(), "21 -1");
    // Two commands made two steps, and both have to go before the usual look is back.
    second->undo().Undo(0, 2);
    EXPECT_EQ(look(), usual);
}

TEST_F(NewSlidesTest, takeALayoutWithRoomForANewObjectWherePeopleWantThat)
{
    constexpr int OnlyTitle = 11, Content = 16;
    // The same insertion with the setting off and on, each time on a fresh slide at the front, so
    // the rounds don't disturb each other.
    for (const bool wanted : { false, true }) {
        program->application->settings()->SetValue(Setting::PictureAutoLayout, wanted);
        ASSERT_EQ(S_OK, run(CmdNewSlideSpecial, { { StateArgument, 0x10000 | OnlyTitle }, { StateIndex, 0 } }));
        ISlide *slide = slides()->item(0);
        ASSERT_EQ(typeOf(slide), OnlyTitle);
        ASSERT_EQ(S_OK, tables::insert(2, 2));
        // With the setting on, the slide changes from 11 to 16 to make room; with it off, it keeps
        // the layout it has.
        EXPECT_EQ(typeOf(slide), wanted ? Content : OnlyTitle);
        EXPECT_EQ(slide->getShapeTree()->childCount(), 2); // and no empty placeholder beside them
    }
    // The last round left it on, and the setting belongs to the application, not to the
    // presentation of this test.
    program->application->settings()->SetValue(Setting::PictureAutoLayout, 0);
}

TEST_F(NewSlidesTest, aChosenPlaceholderTakesTheNewObjectInAnyCase)
{
    constexpr int Content = 16;
    constexpr Setting::Id kinds[] = { Setting::TableAutoLayout, Setting::MediaClipAutoLayout, Setting::ChartAutoLayout };
    // With these off, no automatic layout of these kinds can explain what happens; the selected
    // placeholder has to.
    for (const Setting::Id kind : kinds)
        program->application->settings()->SetValue(kind, 0);
    ASSERT_EQ(S_OK, run(CmdNewSlideSpecial, { { StateArgument, 0x10000 | Content }, { StateIndex, 0 } }));
    VynShapeTree *tree = slides()->item(0)->getShapeTree();
    const int count = tree->childCount();
    // The selection must be in place before the insertion, since that is how the table learns
    // where to go.
    activeSelectionOf(tree)->selectModel(tree->childAt(1), ReplaceSelection);
    EXPECT_EQ(S_OK, tables::insert(2, 2));
    // The same number as before means that the table took the place of the placeholder and wasn't
    // put beside it.
    EXPECT_EQ(tree->childCount(), count);
    for (const Setting::Id kind : kinds)
        program->application->settings()->SetValue(kind, 1);
}

TEST_F(NewSlidesTest, goOnlyAfterAQuestionWhereNobodySeesThem)
{
    ASSERT_EQ(S_OK, run(CmdNewSlide));
    ASSERT_EQ(S_OK, run(CmdNewSlide));
    // Gives the sorter a section that can be closed, with slides in it.
    ASSERT_EQ(S_OK, run(CmdAddSection));
    auto *shown = dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow());
    shown->put_ViewType(ViewType::SlideSorter);
    // Lets the window finish the change of view before slides are selected and sections closed in
    // it.
    QCoreApplication::processEvents();
    const int before = count();
    for (const uint32_t command : { CmdDeleteSlide, CmdClearContents }) {
        // Set up again in each round, because the deletion and its undo may leave another
        // selection.
        shown->selection()->SelectSlide(slides()->item(before - 1), 0);
        // Sections count slides from 1 and item() from 0, so the last slide is before here and
        // before - 1 above.
        shown->SetSectionExpanded(KSectionRanges(second->coreDocument()).sectionOf(before), false);
        // One answer for each of the two runs below: the first is refused and must change nothing,
        // the second is agreed to.
        prepareTestAnswers({ int(AnswerCancel), int(AnswerOk) });
        EXPECT_EQ(S_FALSE, run(command));
        EXPECT_EQ(before, count());
        EXPECT_EQ(S_OK, run(command));
        EXPECT_EQ(before - 1, count());
        // Brings the slide back, so that the second command starts from the same number of slides.
        second->Undo(1);
        EXPECT_EQ(before, count());
    }
}

TEST_F(NewSlidesTest, areSeenWhenTheyArePastedIntoAClosedSection)
{
    ASSERT_EQ(S_OK, run(CmdNewSlide));
    ASSERT_EQ(S_OK, run(CmdAddSection));
    auto *shown = dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow());
    shown->put_ViewType(ViewType::SlideSorter);
    QCoreApplication::processEvents();
    // The last slide is copied while its section is still open, and the copy is to land behind it.
    shown->selection()->SelectSlide(slides()->item(count() - 1), 0);
    ASSERT_EQ(S_OK, run(CmdCopy));
    // The number of the last slide, counted from 1, finds its section. It is kept, as the check
    // after pasting is about the same one.
    const int section = KSectionRanges(second->coreDocument()).sectionOf(count());
    shown->SetSectionExpanded(section, false);
    ASSERT_EQ(S_OK, run(CmdPaste));
    EXPECT_TRUE(shown->IsSectionExpanded(section));
}

TEST_F(NewSlidesTest, ofALongOutlineCanBeStopped)
{
    const QString path = program->file("outline.txt");
    // Good for both rounds, because the stopped one must leave neither slides nor an undo step.
    const int before = count(), steps = second->undo().GetUndoCount();
    const struct {
        int titles;
        HRESULT result;
    } cases[] = { { 60000, S_FALSE }, { 3, S_OK } };
    // The stopped import comes first, so the short one also shows that nothing of it is in the
    // way.
    for (const auto &c : cases) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        // One title with an indented point per repetition, so each repetition makes one slide: 3
        // give 3.
        file.write(QByteArray("Title\n\tpoint\n").repeated(c.titles));
        // Closed before the command runs, so that the whole text is on the disk when it is read.
        file.close();
        prepareTestAnswers({ path });
        QTimer hand;
        // Plays the user who cancels. The import blocks this function, so only a timer can reach
        // the box, while the box handles events. Until one is open there is nothing to reject, and
        // the timer just tries again.
        QObject::connect(&hand, &QTimer::timeout, [] {
            if (auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                box->reject();
        });
        if (c.result != S_OK) // a busy computer shows the box for a short one, too
            hand.start(1);
        EXPECT_EQ(c.result, run(CmdNewSlideFromOutline));
        const int added = c.result == S_OK ? c.titles : 0;
        EXPECT_EQ(before + added, count());
        // However many slides come, the import is a single step to undo.
        EXPECT_EQ(steps + (added ? 1 : 0), second->undo().GetUndoCount());
    }
}
