/*
 * Sends mouse and key events to a pane, or calls KVynSlideSelectTool directly, and checks the
 * selection, the order of the slides and their sections. Selections are compared as text: the
 * shown slide stands before the colon, the selected ones behind it, so "3: 3 5" shows 3 with 3 and
 * 5 selected. Each test begins with eight slides, and divide() makes two sections of four out of
 * them. Many tests undo what they did and compare again, which also shows that an operation was a
 * single step.
 */
#include "core/app/dialog/message_box.h"
#include "core/layer/drop_target.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_stream.h"
#include "vyn/application/application.h"
#include "vyn/commands/registration.h"
#include "vyn/interaction/control/handler_chain.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/testsupport/interaction_for_tests.h"

#include <QMimeData>
#include <QThread>

#include <random>

// Tells a slide apart from others wherever it has been moved.
static int slideId(ISlide *slide)
{
    int id = 0;
    slide->getSlideId(&id);
    return id;
}

TEST_F(InteractionTest, slidesAreSelectedWithMouseAndKeys)
{
    EXPECT_EQ(click(3), "3: 3");
    EXPECT_EQ(click(5, ShiftKey), "3: 3 4 5");
    EXPECT_EQ(click(4, CtrlKey), "3: 3 5");
    // A slide that is added is shown as well, so the shown one changes from 3 to 4.
    EXPECT_EQ(click(4, CtrlKey), "4: 3 4 5");
    // Now the slide taken out is the one on display, so the first one left is shown instead.
    EXPECT_EQ(click(4, CtrlKey), "3: 3 5");
    EXPECT_EQ(click(5), "5: 5");
    EXPECT_EQ(key(KeyDownArrow), "6: 6");
    // Shift extends from the shown slide, which stays 6 while the other end goes up to 5 and comes
    // back.
    EXPECT_EQ(key(KeyUpArrow, ShiftKey), "6: 5 6");
    EXPECT_EQ(key(KeyDownArrow, ShiftKey), "6: 6");
    EXPECT_EQ(key(KeyEnd), "8: 8");
    // There is nothing below the last slide, so the selection stays.
    EXPECT_EQ(key(KeyDownArrow), "8: 8");
    EXPECT_EQ(key(KeyHome, ShiftKey), "8: 1 2 3 4 5 6 7 8");
    // Between two slides none is selected, and the keys go on from there.
    EXPECT_EQ(click(3, 0, true), "3:");
    // The mark stands behind 3. Going up selects the slide before it, and going down, as tested
    // next, the one after it.
    EXPECT_EQ(key(KeyUpArrow), "3: 3");
    click(3, 0, true);
    EXPECT_EQ(key(KeyDownArrow), "4: 4");
    window->put_ViewType(ViewType::SlideSorter);
    use(SorterView);
    EXPECT_EQ(click(5, 0, true), "5:") << "between two rows";
}

TEST_F(InteractionTest, aDoubleClickOpensASlideThatWasHalfHidden)
{
    window->put_ViewType(ViewType::SlideSorter);
    use(SorterView);
    // Low enough that a row of slides is cut by the lower edge at 350.
    pane->SetClientSize(700, 350);
    click(1);
    zbase::tv_stdptr<IRenderInfo> info;
    pane->agent()->QueryService(iidOf<IRenderInfo>(), info.putVoid());
    int half = 0;
    POINT point {};
    for (int i = 0; i < 8 && !half; ++i) {
        QRectF item;
        info->GetItemRect(i, &item);
        POINT top { int(item.center().x()), int(item.top()) }, bottom { top.x, int(item.bottom()) };
        // The rectangles are in logical units, while mouse events are given in device units.
        pane->LPtoDP(&top, 1);
        pane->LPtoDP(&bottom, 1);
        // Looks for a slide that begins above the edge and ends below it, with some pixels to
        // spare. The point at 348 then lies on the part that can be seen.
        if (top.y < 345 && bottom.y > 355) {
            half = i + 1;
            point = { top.x, 348 };
        }
    }
    // 0 would mean that no slide was cut, and 1 was already selected by the click above, so it
    // would prove nothing.
    ASSERT_GT(half, 1);
    // Two rounds at the same point: a plain click, then the press and double click that follow it.
    // Even if the first one moves the list, the second has to mean the same slide.
    for (const int second : { 0, int(SecondPress) }) {
        pane->OnMouse(int(MousePress), 0, ZAV_ShiftState(LeftButton | second), point.x, point.y);
        if (second)
            pane->OnMouse(int(MouseDoubleClick), 0, ZAV_ShiftState(LeftButton | second), point.x, point.y);
        for (const uint32_t action : { MouseRelease, MouseClick })
            pane->OnMouse(int(action), 0, ZAV_ShiftState(second), point.x, point.y);
    }
    EXPECT_EQ(selected(), QStringLiteral("%1: %1").arg(half));
    int32_t type = 0;
    window->get_ViewType(&type);
    EXPECT_EQ(type, int(ViewType::Normal));
}

TEST_F(InteractionTest, slidesComeAndGoInOneStep)
{
    click(2);
    // The new slide comes behind the selected one and is selected itself.
    EXPECT_EQ(key(KeyEnter), "3: 3");
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    EXPECT_EQ(count, 9);
    click(5);
    click(7, ShiftKey);
    // Of nine slides, 5 to 7 go. The former 8 is now number 5 and gets the selection.
    EXPECT_EQ(key(KeyDelete), "5: 5");
    presentation->undo().Undo(0, 1);
    // One undo brings back all three, and their selection with them.
    EXPECT_EQ(selected(), "5: 5 6 7");
    presentation->undo().Undo(0, 1);
    presentation->coreDocument()->slides()->getCount(&count);
    // The second undo takes away the slide made with Enter.
    EXPECT_EQ(count, 8);
}

TEST_F(InteractionTest, slidesAreDraggedToAnotherPlace)
{
    const auto order = [&] {
        QString ids;
        for (int i = 0; i < 8; ++i) {
            int id = 0;
            presentation->coreDocument()->slides()->item(i)->getSlideId(&id);
            // Each number is followed by a blank, so splitting the text leaves an empty ninth
            // part. The expected lists end with "" for that reason.
            ids += QString::number(id & 0xFF) + QLatin1Char(' ');
        }
        return ids;
    };
    const QStringList before = order().split(QLatin1Char(' '));
    // Picks up one slide and lets it go in the gap behind another, with the keys held while moving
    // and releasing.
    const auto drag = [&](int from, int to, ZAV_ShiftState keys = 0) {
        const POINT start = pointOf(from, false), end = pointOf(to, true);
        for (const uint32_t action : { MousePress, MouseDragStart })
            pane->OnMouse(int(action), 0, 0, start.x, start.y);
        pane->OnMouse(int(MouseMove & 0xFFFF), 0xFFFF, keys | LeftButton, end.x, end.y);
        for (const uint32_t action : { MouseDragEnd, MouseRelease })
            pane->OnMouse(int(action), 0, keys, end.x, end.y);
    };
    drag(1, 3);
    // Gap 3 is counted before the slide leaves its place, so the first slide ends up third and not
    // fourth.
    EXPECT_EQ(order(),
        QStringList({ before[1], before[2], before[0], before[3], before[4], before[5], before[6], before[7], "" })
            .join(' '));
    EXPECT_EQ(selected(), "3: 3");
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(order(), before.join(' '));
    drag(2, 4, CtrlKey);
    // The copy goes into gap 4 and so becomes number 5, while the original stays at 2.
    EXPECT_EQ(selected(), "5: 5") << "the copy";
    // Index 8 is the ninth slide, which exists only because of the copy.
    EXPECT_NE(presentation->coreDocument()->slides()->item(8), nullptr);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(order(), before.join(' '));
    // The keys are held from the start, and another slide is shown.
    click(7);
    const POINT start = pointOf(2, false);
    for (const uint32_t action : { MousePress, MouseDragQuery })
        pane->OnMouse(int(action), 0, LeftButton | CtrlKey, start.x, start.y);
    EXPECT_EQ(selected(), "2: 2");
    // Ctrl and arrows do it without the mouse.
    click(1);
    key(KeyDownArrow, CtrlKey);
    // With Shift as well, the slide goes to the very end in one go.
    EXPECT_EQ(key(KeyDownArrow, CtrlKey | ShiftKey), "8: 8");
    EXPECT_EQ(order().section(' ', 0, 0), before[1]);
    // Two steps, one for each key.
    presentation->undo().Undo(0, 2);
    EXPECT_EQ(order(), before.join(' '));
    click(1);
    click(3, CtrlKey);
    // Slides 1 and 3 don't lie side by side, but dragging one of them takes both along. They end
    // up next to each other in their old order.
    drag(3, 4);
    EXPECT_EQ(order(),
        QStringList({ before[1], before[3], before[0], before[2], before[4], before[5], before[6], before[7], "" })
            .join(' '));
}

TEST_F(InteractionTest, keysWalkThroughSections)
{
    divide();
    click(4);
    EXPECT_EQ(key(KeyDownArrow), "5: 5 6 7 8"); // the header
    // The section index tells the header from its first slide, since both show slide 5.
    EXPECT_EQ(window->GetCurrentSectionIndex(), 2);
    EXPECT_EQ(key(KeyDownArrow), "5: 5");
    key(KeyUpArrow);
    key(KeyLeft);
    EXPECT_FALSE(window->IsSectionExpanded(2));
    // The closed section is left upwards to the last slide of the one before it.
    EXPECT_EQ(key(KeyUpArrow), "4: 4");
    // In rows of three, a border comes before the next row.
    window->put_ViewType(ViewType::SlideSorter);
    use(SorterView);
    click(3);
    // The first section fills a row with 1 to 3 and leaves 4 alone in the next, and the second
    // starts a new row with 5. Extending down from 3 therefore ends at 5, although three slides
    // further on would be 6.
    EXPECT_EQ(key(KeyDownArrow, ShiftKey), "3: 3 4 5");
}

TEST_F(InteractionTest, allSectionsMayGoBeforeTheirPaneIsArrangedAnew)
{
    divide();
    pane->SetClientSize(200, 601);
    zbase::tv_stdptr<ISections> sections;
    presentation->coreDocument()->getSections(sections.put());
    // No event about sections is fired here, so the pane paints with what it had arranged before.
    sections->clear();
    zpt::ImagePainter painter(200, 601);
    EXPECT_EQ(S_OK, pane->agent()->Paint(&painter));
}

TEST_F(InteractionTest, slidesComeAndGoInTheSectionWherePeopleAre)
{
    divide();
    zbase::tv_stdptr<ISections> sections;
    presentation->coreDocument()->getSections(sections.put());
    const auto slides = presentation->coreDocument()->slides();
    // One digit for each slide, the number of its section, and 0 for a slide in none.
    const auto sectionOfEach = [&] {
        QString all;
        for (int i = 0; ISlide *slide = slides->item(i); ++i)
            all += QString::number(sections->findSectionOfSlide(numberOf(slide)) + 1);
        return all;
    };
    // Somebody searches, say, and comes to a slide elsewhere.
    click(6);
    // This selects without mouse or keys, while the section of slide 6 was the last one in use.
    window->selection()->SelectSlide(slides->item(1), 0);
    EXPECT_EQ(key(KeyEnter), "3: 3");
    // The new slide joined the first section, which now has five, and not the second one, where
    // the click was.
    EXPECT_EQ(sectionOfEach(), "111112222");
    click(5);
    EXPECT_EQ(key(KeyDownArrow), "6: 6 7 8 9") << "the header";
    window->selection()->SelectSlide(slides->item(2), 0);
    key(KeyDelete);
    // The header had been selected before SelectSlide chose a slide. If that still counted, Delete
    // would have taken the four slides of the second section.
    EXPECT_EQ(sectionOfEach(), "11112222") << "the slide, not that section";

    zbase::tv_stdptr<ISection> empty;
    sections->createSection(empty.put());
    // -1 puts the section at the end. The event after it lets the window know.
    sections->insertSection(empty.get(), -1);
    presentation->events().FireEvent(PresentationEvent::Sections, 0);
    key(KeyEnd);
    key(KeyDownArrow);
    EXPECT_EQ(window->GetCurrentSectionIndex(), 3);
    EXPECT_EQ(key(KeyEnter), "9: 9");
    // The new slide is first counted to section 2, which makes the sizes 4, 5 and 0. Section 3
    // would start at 10 = 9 + 1, so placeInSection hands slide 9 over.
    EXPECT_EQ(sectionOfEach(), "111122223");
    key(KeyUpArrow);
    EXPECT_EQ(window->GetCurrentSectionIndex(), 3);
    const POINT last = pointOf(9, false);
    pane->OnMouse(int(MouseRightPress & 0xFFFF), int(MouseRightPress >> 16), RightButton, last.x, last.y);
    EXPECT_EQ(window->GetCurrentSectionIndex(), 0) << "the menu is about the slide";

    // Nobody sees all that would go.
    click(3);
    window->SetSectionExpanded(2, false);
    // A range takes in the slides of a closed section too, although they can't be seen.
    EXPECT_EQ(click(9, ShiftKey), "3: 3 4 5 6 7 8 9");
    program->shell.answer = AnswerCancel;
    key(KeyDelete);
    // The question was answered with cancel, so all nine are still there.
    EXPECT_EQ(sectionOfEach(), "111122223");
    program->shell.answer = AnswerOk;

    // A closed section opens when people scroll into it, and takes new slides behind those that nobody sees.
    click(4);
    window->SetSectionExpanded(2, false);
    use(SlideView);
    pane->OnMouse(int(MouseWheelBack & 0xFFFF), 0xFFFF, 0, 450, 300);
    // Turning the wheel back goes from 4 to the first slide of the closed section.
    EXPECT_EQ(selected(), "5: 5");
    EXPECT_TRUE(window->IsSectionExpanded(2));
}

// It seemed to have stayed, and went with the next section when people removed that.
TEST_F(InteractionTest, aSlideDroppedBelowTheNextHeaderIsSeenThere)
{
    divide();
    UilHostBinding host;
    ASSERT_EQ(S_OK, uilBindHost(&host, static_cast<VynAbstractDocumentControl *>(pane->documentControl())));
    click(4);
    const POINT before = pointOf(4, false), next = pointOf(5, false);
    // Slide 4 is already the one before gap 4, so the order stays and only its section changes.
    EXPECT_EQ(S_OK, KVynSlideSelectTool(host).MoveSelection(4, 2));
    EXPECT_GT(pointOf(4, false).y, before.y);
    // The header went from below slide 4 to above it. Slide 4 moves down by that much, and slide 5
    // has the same things above it as before.
    EXPECT_EQ(next.y, pointOf(5, false).y);
}

TEST_F(InteractionTest, sectionsHoldSlidesThatFollowEachOtherWhateverPeopleDrop)
{
    divide();
    IPresentation *document = presentation->coreDocument();
    zbase::tv_stdptr<ISections> sections;
    document->getSections(sections.put());
    // An empty section goes between the two, one before them and one behind, so that the sizes are
    // 0, 4, 0, 4 and 0.
    for (const int place : { 1, 0, -1 }) {
        zbase::tv_stdptr<ISection> empty;
        sections->createSection(empty.put());
        sections->insertSection(empty.get(), place);
    }
    UilHostBinding host;
    ASSERT_EQ(S_OK, uilBindHost(&host, static_cast<VynAbstractDocumentControl *>(pane->documentControl())));
    KVynSlideSelectTool tool(host);
    // A fixed seed, so that a failing step can be repeated.
    std::mt19937 random(8);
    const auto upTo = [&](int last) { return std::uniform_int_distribution<int>(0, last)(random); };
    for (int step = 0; step < 400; ++step) {
        const KSectionRanges ranges(document);
        tool.AddToSelection(1 + upTo(tool.GetItemCount() - 1), true);
        if (upTo(1))
            tool.ExtendSelection(1 + upTo(tool.GetItemCount() - 1), false);
        // Any gap that touches the section, both ends included: for one with slides 5 to 8 these
        // are 4 to 8, and for an empty one there is a single gap.
        const int section = 1 + upTo(ranges.count() - 1), gap = ranges.firstSlide(section) - 1 + upTo(ranges.size(section));
        const int action = upTo(5);
        // Copies stop at twenty slides to keep the document small, and a move is made instead.
        if (!action && tool.GetItemCount() < 20)
            tool.CopySelection(gap, section);
        else if (action == 1)
            presentation->undo().Undo(0, 1);
        else
            tool.MoveSelection(gap, section);
        // The numbers read section by section must give the same list as those read in document
        // order. That holds only if sections cover all slides, without gaps, repeats or a changed
        // order.
        std::vector<int> inSections, inOrder;
        for (int i = 0; i < sections->getCount(); ++i) {
            for (int k = 0; k < sections->getSection(i)->getSlideCount(); ++k)
                inSections.push_back(sections->getSection(i)->getSlideAt(k));
        }
        for (int i = 0; ISlide *slide = document->slides()->item(i); ++i)
            inOrder.push_back(numberOf(slide));
        ASSERT_EQ(inOrder, inSections) << "step " << step << " action " << action << " gap " << gap << " section " << section;
        // Actions from 2 on are moves, and all that was moved must lie in the wanted section.
        // Undoing has no such target.
        if (action > 1) {
            for (const int slide : tool.GetSelected())
                ASSERT_EQ(section, KSectionRanges(document).sectionOf(slide)) << "step " << step;
        }
    }
}

TEST_F(InteractionTest, aSlideIsDraggedAcrossTheBorderOfItsSection)
{
    divide();
    click(4);
    const auto dragTo = [&](POINT to) {
        const POINT from = pointOf(4, false);
        for (const uint32_t action : { MousePress, MouseDragStart })
            pane->OnMouse(int(action), 0, 0, from.x, from.y);
        pane->OnMouse(int(MouseMove & 0xFFFF), 0xFFFF, LeftButton, to.x, to.y);
        for (const uint32_t action : { MouseDragEnd, MouseRelease })
            pane->OnMouse(int(action), 0, 0, to.x, to.y);
    };
    POINT to = pointOf(5, false);
    // Half the distance between two slides above the middle of slide 5.
    to.y -= (pointOf(6, false).y - to.y) / 2 + 2; // right above the slide, under the header
    dragTo(to);
    EXPECT_EQ(selected(), "4: 4") << "it stays where it is";
    EXPECT_EQ(KSectionRanges(presentation->coreDocument()).sectionOf(4), 2);
    EXPECT_EQ(window->GetActiveSectionNumber(), 2);
    // Behind slide 3 is where slide 4 stands already, so again only the section changes: with
    // sizes 3 and 5 it borders on the end of the first, as 1 + 3 = 4.
    dragTo(pointOf(3, true));
    EXPECT_EQ(KSectionRanges(presentation->coreDocument()).sectionOf(4), 1) << "and back";
    presentation->undo().Undo(0, 1);
    // Each change of section can be undone by itself, even though no slide changed its place.
    EXPECT_EQ(KSectionRanges(presentation->coreDocument()).sectionOf(4), 2);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(KSectionRanges(presentation->coreDocument()).sectionOf(4), 1);
}

TEST_F(InteractionTest, aSectionIsDraggedByItsHeader)
{
    registerSectionMoves();
    divide();
    const int first = slideId(presentation->coreDocument()->slides()->item(0));
    const auto mouse = [&](uint32_t event, int button, POINT at) { pane->OnMouse(int(event & 0xFFFF), button, LeftButton, at.x, at.y); };
    // Two thirds of the distance between slides above the middle of the given one, which is where
    // the header lies.
    const auto header = [&](int slide) {
        POINT point = pointOf(slide, false);
        const POINT next = pointOf(slide + 1, false);
        point.y -= (next.y - point.y) * 2 / 3;
        return point;
    };
    // The three ways to end a drag: Escape, letting go at once, and letting go after a pause.
    enum End { GivenUp, Slipped, Dropped };
    const auto drag = [&](End end) {
        const POINT from = header(5);
        mouse(MousePress, 0, from);
        pane->OnMouse(int(MouseDragStart), 0, LeftButton, from.x, from.y);
        EXPECT_FALSE(window->IsSectionExpanded(1)) << "headers only";
        mouse(MouseMove, 0xFFFF, { from.x, 2 });
        if (end == GivenUp)
            pane->OnKeyboard(KeyDown, KeyEscape, 0);
        else if (end == Dropped)
            QThread::msleep(110);
        mouse(MouseRelease, 0, { from.x, 2 });
        // The sections that were closed for the drag are open again, however it ended.
        EXPECT_TRUE(window->IsSectionExpanded(1));
    };
    for (const End end : { GivenUp, Slipped }) {
        drag(end);
        // Neither giving up nor letting go at once may move the section.
        EXPECT_EQ(first, slideId(presentation->coreDocument()->slides()->item(0)));
    }
    drag(Dropped);
    // The second section with its four slides is now in front, so the slide that was first has
    // index 4.
    EXPECT_EQ(first, slideId(presentation->coreDocument()->slides()->item(4)));
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(first, slideId(presentation->coreDocument()->slides()->item(0)));
}

TEST_F(InteractionTest, slidesOfOtherWindowsAreDropped)
{
    const auto slides = presentation->coreDocument()->slides();
    const auto data = ViewTools::get().copyPages({ slides->item(0), slides->item(1) });
    ASSERT_TRUE(data);
    // The source offers both effects, and entering the pane narrows them down to copying.
    uint32_t effect = ZavDropParam::Copy | ZavDropParam::Move;
    ZavDropParam param;
    param.effect = &effect;
    param.point = pointOf(3, true);
    IZAVDropTargetManager *targets = pane->GetDropTargetManager();
    EXPECT_EQ(S_OK, targets->enter(data.get(), &param));
    EXPECT_EQ(ZavDropParam::Copy, effect);
    EXPECT_EQ(S_OK, targets->drop(data.get(), &param));
    // Gap 3 makes the two slides numbers 4 and 5, and the last one added is shown.
    EXPECT_EQ(selected(), "5: 4 5");
    int count = 0;
    slides->getCount(&count);
    EXPECT_EQ(count, 10);
    // Layouts go to the list of masters, and to nothing else.
    const KCoreMasterBaseVisitor masters(presentation->coreDocument());
    const int layouts = masters.getAllMasterBaseCount();
    const auto layout = ViewTools::get().copyPages({ masters.getMasterBase(2) });
    // CanPaste of the slide list accepts slides only, and this data holds a layout.
    EXPECT_EQ(NotHandled, targets->enter(layout.get(), &param));
    window->put_ViewType(ViewType::SlideMaster);
    use(MasterThumbnailsView);
    param.point = pointOf(2, true);
    EXPECT_EQ(S_OK, pane->GetDropTargetManager()->enter(layout.get(), &param));
    EXPECT_EQ(S_OK, pane->GetDropTargetManager()->drop(layout.get(), &param));
    // Counted with a new visitor after the drop, against the number taken before it.
    EXPECT_EQ(layouts + 1, KCoreMasterBaseVisitor(presentation->coreDocument()).getAllMasterBaseCount());
    const QMimeData nothing;
    EXPECT_EQ(NotHandled, targets->enter(&nothing, &param));
}
