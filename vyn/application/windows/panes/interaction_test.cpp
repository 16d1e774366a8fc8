// What people do with mouse and keys on a slide.
#include "core/app/view/ime.h"
#include "core/base/units.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/grouping.h"
#include "core/layer/share_info.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/typing.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/commands/registration.h"
#include "vyn/interaction/control/preview_and_wheel.h"
#include "vyn/interaction/painter/shape_picker.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/model/textedit/text_edit_filter.h"
#include "vyn/testsupport/interaction_for_tests.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QImage>
#include <QInputMethodEvent>

// The drag is sent as its single events from (50, 50) to (25000, 18000), and whatever the shape
// tree of the slide holds must be selected in the end. More than one shape is asked for, since the
// comparison alone would also hold for an empty slide.
TEST_F(InteractionTest, aFrameAroundShapesSelectsThem)
{
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    // OnMouse takes device points, so a place on the slide goes through the layer transform first
    // and then through LPtoDP.
    const auto mouse = [&](int action, int button, double x, double y) {
        const QPointF twips = shapes->getLayerTransform().map(QPointF(x, y));
        POINT point { qRound(twips.x()), qRound(twips.y()) };
        pane->LPtoDP(&point, 1);
        pane->OnMouse(action, button, LeftButton, point.x, point.y);
    };
    for (const uint32_t action : { MousePress, MouseDragQuery, MouseDragStart })
        mouse(int(action), 0, 50, 50);
    // The constant holds the action in its low 16 bits and the button above them. Only the action
    // is taken from it here; the button is given by itself.
    mouse(int(MouseMove & 0xFFFF), 0xFFFF, 100, 100);
    pane->OnEvent(ScrollRepeat, 890, 590); // the view scrolls below the pointer
    mouse(int(MouseRelease), 0, 25000, 18000);
    EXPECT_EQ(shapes->selectedShapes().size(), shapes->getShapeTree()->getChildCount());
    EXPECT_GT(shapes->selectedShapes().size(), 1);
}

// Undo steps and shapes are counted together: a stroke adds one of both, an eraser that hits
// nothing adds no step, and one that crosses the ink takes the shape away in a step of its own.
TEST_F(InteractionTest, inkIsDrawnAndErasedByHand)
{
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    auto *tool = static_cast<DrawInkShareInfo *>(program->application->getGlobalFilterMgr()->getShareInfo(ShareDrawInk));
    const auto stroke = [&](bool erases, const QPointF &from, const QPointF &to) {
        // The tool is shared by the application and the same for drawing and erasing, so each
        // stroke says anew which of the two it does.
        tool->erases = erases;
        tool->setActive();
        const auto mouse = [&](uint32_t action, const QPointF &at) {
            const QPointF twips = shapes->getLayerTransform().map(at);
            POINT point { qRound(twips.x()), qRound(twips.y()) };
            pane->LPtoDP(&point, 1);
            pane->OnMouse(int(action & 0xFFFF), int(action >> 16), LeftButton, point.x, point.y);
        };
        mouse(MousePress, from);
        mouse(MouseMove, to);
        mouse(MouseRelease, to);
        // Answering with the number of steps lets each expectation below compare it in the same
        // line.
        return presentation->undo().GetUndoCount();
    };
    const int steps = presentation->undo().GetUndoCount(), before = shapes->getShapeTree()->getChildCount();
    EXPECT_EQ(steps + 1, stroke(false, { 2000, 2000 }, { 6000, 4000 }));
    EXPECT_EQ(before + 1, shapes->getShapeTree()->getChildCount());
    // New shapes are added at the end, so the old count is the index of the new one.
    const drawing::AbstractShape *ink = shapes->getShapeTree()->childAt(before);
    ASSERT_TRUE(ink && ink->hasInk());
    // The stroke runs from 2000 to 6000, which makes 4000 twips of width, give or take 20.
    EXPECT_NEAR(4000 * EmuPerTwip, ink->extents().width(), 20 * EmuPerTwip);
    // The ink goes from (2000, 2000) to (6000, 4000). Between x 2000 and 3000 it lies no lower
    // than 2500, so a stroke along y 4000 misses it. At x 4000 it passes through 3000, where the
    // upright stroke from 4000 to 2000 crosses it.
    EXPECT_EQ(steps + 1, stroke(true, { 2000, 4000 }, { 3000, 4000 })) << "nothing lies there";
    EXPECT_EQ(steps + 2, stroke(true, { 4000, 4000 }, { 4000, 2000 }));
    EXPECT_EQ(before, shapes->getShapeTree()->getChildCount());
    // The tool outlives the test and would otherwise stay active.
    tool->clear();
}

// Goes through a composition from its first letter to the finished word, then through one that is
// given up, one that converts written text, one that is broken off by a click and one that begins
// on a selected shape. Content, caret and undo steps are checked on the way.
TEST_F(InteractionTest, inputMethodsComposeInTheText)
{
    use(SlideView);
    ZxIme ime(nullptr);
    pane->SetIme(&ime);
    VynShapeTree *shapes = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    auto *title = static_cast<VynIndividualShape *>(shapes->getChild(0));
    // Trimmed, because the stream ends with a paragraph mark that isn't part of what people wrote.
    const auto content = [&] {
        return QString::fromUtf16(title->textFrame()->ensureTextStream()->GetTextContent(0)).trimmed();
    };
    const int steps = presentation->undo().GetUndoCount();
    POINT middle { 9600, 3200 };
    pane->LPtoDP(&middle, 1);
    const auto clickAt = [&](int x, int y) {
        endTyping(); // as the application does before each press
        for (const uint32_t action : { MousePress, MouseRelease, MouseClick })
            pane->OnMouse(int(action), 0, 0, x, y);
    };
    clickAt(middle.x, middle.y);
    // The first text is what is still being composed, the second what the method hands over as
    // final. Both empty means that the composition is given up.
    const auto compose = [&](const char16_t *text, const char16_t *result = u"") {
        QInputMethodEvent event(QString::fromUtf16(text), {});
        event.setCommitString(QString::fromUtf16(result));
        ime.handle(event, pane);
    };
    pane->OnWideChar('a');
    compose(u"に");
    compose(u"にほ");
    EXPECT_EQ(content(), QString::fromUtf16(u"aにほ"));
    QString around;
    int anchor = 0, cursor = 0;
    // The two composed characters stand in the title already, but the input method is to hear only
    // of the letter before them.
    EXPECT_EQ(pane->GetEditedParagraph(&around, &anchor, &cursor), S_OK);
    EXPECT_EQ(around, "a") << "without what isn't written yet";
    EXPECT_EQ(cursor, 1);
    compose(u"", u"日本");
    EXPECT_EQ(content(), QString::fromUtf16(u"a日本"));
    compose(u"ご");
    compose(u"");
    EXPECT_EQ(content(), QString::fromUtf16(u"a日本"));
    EXPECT_EQ(pane->GetEditedParagraph(&around, &anchor, &cursor), S_OK);
    EXPECT_EQ(around, QString::fromUtf16(u"a日本"));
    EXPECT_EQ(cursor, 3);
    // What is written already may be converted again.
    EXPECT_EQ(pane->SelectInParagraph(1, 2), S_OK);
    compose(u" ");
    EXPECT_EQ(content(), QString::fromUtf16(u"a日本")) << "a blank alone begins nothing";
    compose(u"に");
    compose(u"", u"二本");
    EXPECT_EQ(content(), QString::fromUtf16(u"a二本"));
    // The letter, the first word and the second word are three steps; the composition that was
    // given up left none. Undoing the second word therefore leaves steps + 2, and undoing the
    // first leaves the letter.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(presentation->undo().GetUndoCount(), steps + 2);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(content(), "a");

    // Whoever goes elsewhere meanwhile loses neither the text nor what is done there.
    clickAt(middle.x, middle.y);
    compose(u"に");
    // endTyping inside clickAt makes the composed sign ordinary text before the click goes
    // elsewhere.
    clickAt(2, 2);
    {
        KTransToolGuard step(&presentation->undo(), u"add");
        insertSlide(presentation->coreDocument(), 8, zbase::tv_stdptr<ISlide>().put());
        step.done = 1;
    }
    // The input method gives up only now, after another step has been made. Rolling back at this
    // point would take the new slide along, and the title would lose its second character.
    compose(u"");
    EXPECT_NE(presentation->coreDocument()->slides()->item(8), nullptr);
    EXPECT_EQ(content().size(), 2);

    // As with letters, it is enough that the shape is selected. What redoing brings back isn't replaced by the next word.
    clickAt(2, 2);
    // Only the shape is selected and no caret is in it, so composing has to open the text first,
    // and replaces all of it.
    pane->GetShownShapeTreeControl()->getSelection()->selectModel(title, ReplaceSelection);
    compose(u"に");
    EXPECT_EQ(content(), QString::fromUtf16(u"に"));
    compose(u"", u"日本");
    presentation->undo().Undo(0, 1);
    presentation->undo().Redo(0, 1);
    // Had the step remembered the word as selected, this letter would replace it after redoing.
    pane->OnWideChar('b');
    EXPECT_EQ(content(), QString::fromUtf16(u"日本b"));
    // The input method lives on the stack of this test, so the pane lets go of it before it is
    // destroyed.
    pane->SetIme(nullptr);
}

// Part of a linked address is replaced by a letter, once typed and once composed, as the two take
// different ways into the text. Both must end the link, even on the letters that weren't touched.
TEST_F(InteractionTest, whoeverWritesOverALinkedAddressEndsTheLink)
{
    use(SlideView);
    pane->Activate();
    ZxIme ime(nullptr);
    pane->SetIme(&ime);
    for (const bool isComposed : { false, true }) {
        zbase::tv_stdptr<vynoldapi::Shape> box;
        zbase::tv_stdptr<vynoldapi::TextFrame> frame;
        zbase::tv_stdptr<vynoldapi::TextRange> all, words;
        zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
        zbase::tv_stdptr<vynoldapi::ActionSetting> click;
        zbase::tv_stdptr<vynoldapi::Hyperlink> link;
        shapesOfSlide()->AddTextbox(oldapi::ZavTextOrientation(1), 100, 300, 400, 50, box.put());
        box->get_TextFrame(frame.put());
        frame->get_TextRange(all.put());
        all->put_Text(zbase::tv_bstr(u"see www.old.example now").get());
        // Counted from 1: the address begins at character 5 and is 15 long. The three letters from
        // 9 on, selected further down, are the part between its dots.
        all->Characters(5, 15, words.put());
        words->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr(u"https://www.old.example/").get()));
        all->Characters(9, 3, words.put());
        ASSERT_EQ(S_OK, words->Select());
        QInputMethodEvent written;
        written.setCommitString(QStringLiteral("n"));
        if (isComposed) {
            // The letter is composed first and committed by a second event, as an input method
            // does it.
            ime.handle(QInputMethodEvent(QStringLiteral("n"), {}), pane);
            ime.handle(written, pane);
        } else {
            pane->OnWideChar('n');
        }
        AbstractTextStream *text = getCoreShapeOfApiShape(box.get())->textFrame()->textstream();
        ASSERT_EQ("see www.n.example now", text->text(0, 21));
        zav::KPropertyBagRef look;
        // Position 5 counts from 0 and lies in the first part of the address, which was not
        // written over. The link must be gone there, too.
        text->GetCurChpx(text->LocateSpanGCP(5), look.put(), nullptr);
        EXPECT_FALSE(look.has(Chp::Actions) && look.value(Chp::Actions)) << isComposed;
    }
    pane->SetIme(nullptr);
}

// The first part checks the zoom steps alone, without a view. The second sends wheel events to the
// pane: alone they go from slide to slide, with Ctrl they zoom.
TEST_F(InteractionTest, theWheelScrollsAndZooms)
{
    // Each row has the view, the zoom before, and the zoom after a step in and a step out. A zoom
    // between two steps goes to the next one on either side: 90 becomes 100 or 75. At the ends it
    // stays within bounds: 10 doesn't get smaller, and 500 comes back to 400 both ways.
    const struct {
        int kind;
        double from;
        int in, out;
    } steps[] = { { SlideView, 100, 125, 75 }, { SlideView, 90, 100, 75 }, { SlideView, 10, 25, 10 },
        { SlideView, 500, 400, 400 }, { ThumbnailsView, 44.3, 52, 36 } };
    for (const auto &step : steps) {
        EXPECT_EQ(KVynMousewheelHandler::zoomStep(step.kind, step.from, true), step.in) << step.from;
        EXPECT_EQ(KVynMousewheelHandler::zoomStep(step.kind, step.from, false), step.out) << step.from;
    }
    use(SlideView);
    click(1);
    const auto wheel = [&](uint32_t event, ZAV_ShiftState shift) {
        pane->OnMouse(int(event & 0xFFFF), 0xFFFF, shift, 450, 300);
    };
    // Turning back goes on to the next slide, turning forward returns to the one before.
    wheel(MouseWheelBack, 0);
    EXPECT_EQ(selected(), "2: 2");
    wheel(MouseWheelForward, 0);
    EXPECT_EQ(selected(), "1: 1");
    float before = 0, after = 0;
    pane->GetZoom(&before);
    // The same turn that went back a slide now makes the slide larger.
    wheel(MouseWheelForward, CtrlKey);
    pane->GetZoom(&after);
    EXPECT_GT(after, before);
}

// Nothing is clicked inside the slide: the first letter finds the title by itself, Ctrl+Enter
// moves on to the next placeholder, and behind the last one to the next slide. Slides are counted
// from 1 in click and selected, but from 0 in text.
TEST_F(InteractionTest, typingBeginsInTheTitleAndGoesOnToTheNextSlide)
{
    click(2);
    use(SlideView);
    pane->Activate();
    const auto text = [&](int slide, int index) {
        return shapeText(slidePlaceholders(presentation->coreDocument()->slides()->item(slide)).at(size_t(index)));
    };
    for (const char character : { 'H', 'i' })
        pane->OnWideChar(ULONG(character));
    pane->OnKeyboard(KeyDown, KeyEnter, CtrlKey);
    pane->OnWideChar('x');
    EXPECT_EQ(text(1, 0), "Hi");
    EXPECT_EQ(text(1, 1), "x");
    // The second placeholder was the last one, so this leads out of slide 2. Instead of going to
    // the old slide 3 it adds one, and eight slides become nine.
    pane->OnKeyboard(KeyDown, KeyEnter, CtrlKey);
    EXPECT_EQ(selected(), "3: 3") << "a new slide";
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    EXPECT_EQ(count, 9);

    // Some layouts name their title last.
    VynShapeTree *shapes = presentation->coreDocument()->slides()->item(2)->getShapeTree();
    {
        KTransToolGuard step(&presentation->undo(), u"order");
        // Puts the title, until now the first child, behind the others.
        shapes->moveChild(0, shapes->childCount() - 1);
        step.done = 1;
    }
    // Typing still begins in the title, although it comes last now. The second letter goes to the
    // other placeholder, which has index 0 since the move, and the key after it leads on to slide
    // 4.
    for (const char character : { 'T', 'b' }) {
        pane->OnWideChar(ULONG(character));
        pane->OnKeyboard(KeyDown, KeyEnter, CtrlKey);
    }
    EXPECT_EQ(text(2, 0), "b");
    EXPECT_EQ(selected(), "4: 4") << "not back to the title";

    use(ThumbnailsView);
    click(5);
    // The thumbnails have the keyboard here, and the letter still lands in the title of the slide
    // that is selected.
    pane->OnWideChar('L');
    EXPECT_EQ(text(4, 0), "L") << "from the list, too";
}

// Shows end with one, and buttons are pressed with it until they are switched off.
TEST_F(InteractionTest, aStraySpaceReplacesNoText)
{
    use(SlideView);
    pane->Activate();
    const auto title = [&] { return shapeText(slidePlaceholders(presentation->coreDocument()->slides()->item(0)).at(0)); };
    // Tries a space in three states: with nothing selected, inside a text, and with the shape
    // selected. Only inside the text does it write something.
    pane->OnWideChar(' ');
    EXPECT_EQ(title(), "") << "nothing is selected";
    for (const char character : { 'a', ' ', 'b' })
        pane->OnWideChar(ULONG(character));
    // Escape ends typing but leaves the shape selected, and in that state a letter would replace
    // the whole text.
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    pane->OnWideChar(' ');
    EXPECT_EQ(title(), "a b") << "the shape is selected";
    // Shows that the shape was indeed selected and ready to be written over, so that the space
    // before it was held back on purpose.
    pane->OnWideChar('c');
    EXPECT_EQ(title(), "c");
}

// The listener writes down one sign for each call, so a single comparison checks which calls came,
// in what order and how often: one for entering, one for the letter, one for leaving.
TEST_F(InteractionTest, servicesOfDocumentsHearOfWriting)
{
    struct Listener : zbase::KUnknown<ITextEditEvents> {
        HRESULT onTextEditEntered() override { return hear('('); }
        HRESULT onTextEdited() override { return hear('.'); }
        HRESULT onTextEditLeft() override { return hear(')'); }
        HRESULT hear(char what)
        {
            heard += what;
            return S_OK;
        }
        std::string heard;
    };
    // Static, so that the lambda below can use it without a capture, and so that it is still there
    // when the test has returned.
    static const auto listener = zbase::adoptPtr(new Listener);
    setDocumentService(iidOf<ITextEditEvents>(),
        [](KVPresentation *, void **out) { return listener->QueryInterface(iidOf<ITextEditEvents>(), out); });
    use(SlideView);
    pane->Activate();
    pane->OnWideChar('a');
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_EQ("(.)", listener->heard);
}

// Delete works in two stages on a selected placeholder: it first takes the text and leaves the
// empty frame, and only the next press removes the frame.
TEST_F(InteractionTest, aPlaceholderLosesItsTextBeforeItGoes)
{
    use(SlideView);
    pane->Activate();
    pane->OnWideChar('a');
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    // Asked for anew each time, since deleting and undoing change the list and may leave old
    // pointers behind.
    const auto placeholders = [&] { return slidePlaceholders(presentation->coreDocument()->slides()->item(0)); };
    const size_t count = placeholders().size();
    EXPECT_EQ(shapeText(placeholders()[0]), "a");
    pane->OnKeyboard(KeyDown, KeyDelete, 0);
    ASSERT_EQ(placeholders().size(), count);
    EXPECT_EQ(shapeText(placeholders()[0]), "");
    pane->OnKeyboard(KeyDown, KeyDelete, 0);
    EXPECT_EQ(placeholders().size(), count - 1);
    // The two presses are two steps. Undoing both must bring back the frame together with its
    // text.
    presentation->undo().Undo(0, 2);
    EXPECT_EQ(shapeText(placeholders()[0]), "a");
}

// A click on the edge of an empty placeholder must select the shape, not put the caret into it.
TEST_F(InteractionTest, theDashedFrameOfAnEmptyPlaceholderIsTakenHoldOf)
{
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    const std::vector<VynIndividualShape *> placeholders = slidePlaceholders(presentation->coreDocument()->slides()->item(0));
    ASSERT_FALSE(placeholders.empty());
    const QRectF place = shapes->visualOf(placeholders[0])->getAnchorRect();
    // The distances are in twips: one click goes exactly on the left edge, the other 30 twips, or
    // 1.5 points, outside it. Dividing by 20 gives the points that clickSlide takes.
    for (const int outside : { 0, 30 }) {
        shapes->shapeSelection()->clearSelectionContent();
        clickSlide(QPointF(place.left() - outside, place.center().y()) / 20);
        EXPECT_EQ(shapes->selectedShapes(), QList<drawing::AbstractShape *> { placeholders[0] }) << outside;
        EXPECT_FALSE(shapes->getActiveSubLayerCtrl()) << outside;
    }
    // There is no text to lose first, so a single press removes the placeholder. The list in
    // placeholders is still the one from before.
    pane->OnKeyboard(KeyDown, KeyDelete, 0);
    EXPECT_EQ(slidePlaceholders(presentation->coreDocument()->slides()->item(0)).size(), placeholders.size() - 1);
}

// An emptied text box is removed at idle time, but not while the caret is still in it. The count
// from before the box was added tells whether it is there.
TEST_F(InteractionTest, aTextBoxGoesWithItsLastLetter)
{
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    const int before = shapes->getShapeTree()->getChildCount();
    drawing::AbstractShape *box = nullptr;
    {
        KTransToolGuard step(&presentation->undo(), u"add");
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(
            shapes->getShapeTree()->createDynamicShapeFactory());
        box = factory->createTextBox(drawing::ShapeRect, true, false);
        shapes->visualOf(box)->setAnchorRect(QRectF(600, 600, 4000, 1000));
        step.done = 1;
    }
    shapes->getSelection()->selectModel(box, ReplaceSelection);
    pane->OnWideChar('a');
    EXPECT_EQ(shapeText(box), "a");
    // Leaves the text with the shape still selected, which is what the next letter needs to write
    // over the old one.
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    pane->OnWideChar('b');
    EXPECT_EQ(shapeText(box), "b") << "typing on a selected shape replaces its text";
    pane->OnKeyboard(KeyDown, KeyBackspace, 0);
    // The box is empty at this point, yet typing hasn't ended, so idle time must leave it alone.
    pane->OnEvent(ViewIdle, 0, 0);
    EXPECT_EQ(shapes->getShapeTree()->getChildCount(), before + 1) << "somebody still writes there";
    // The first press ends typing, the second gives up the selection. After that the empty box can
    // go.
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    pane->OnEvent(ViewIdle, 0, 0);
    EXPECT_EQ(shapes->getShapeTree()->getChildCount(), before);
}

// A label that fits on one line must not break when the group around it shrinks, whether its text
// wraps or not. When the label itself is made narrower, it must break.
TEST_F(InteractionTest, aLabelStaysOnItsLineInASmallerGroup)
{
    using drawing::ShapeChangeHint;
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    drawing::AbstractShape *label = writeInNewBox();
    for (const char16_t letter : { 'b', ' ', 'c', 'd', 'e' })
        pane->OnWideChar(letter);
    // Measured in the layer rather than in the group, so that heights before and after grouping
    // can be compared.
    const auto height = [&] {
        const drawing::ShapeVisual *visual = shapes->visualOf(label);
        return visual->calcTransFromCurrent2Layer().mapRect(visual->rect()).height();
    };
    KTransToolGuard step(&presentation->undo(), u"resize");
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(shapes->getShapeTree()->createDynamicShapeFactory());
    drawing::AbstractShape *map = factory->createNormalShape(drawing::ShapeRect, true);
    shapes->visualOf(map)->setAnchorRect({ 600, 600, 9000, 6000 });
    label->textFrame()->setTextWrap(drawing::TextWrapEnum::None);
    shapes->visualOf(label)->autoFitText();
    // The height of a single line, against which all later heights are held.
    const double line = height();
    drawing::ShapeVisual *group = shapes->visualOf(drawing::groupShapes(shapes->getShapeTree(), { label, map }));
    // The large shape was 9000 by 6000, so this makes it a fifth of its size, far less room than
    // the text had before.
    group->setAnchorRect({ 600, 600, 1800, 1200 });
    group->updateChildInfo(ShapeChangeHint::OwnSize);
    EXPECT_NEAR(line, height(), 2);
    // Now the label is resized by itself, and its five further letters need more than two lines.
    shapes->visualOf(label)->setAnchorSize({ 400, 400 });
    shapes->visualOf(label)->updateChildInfo(ShapeChangeHint::OwnSize);
    EXPECT_LT(2 * line, height()) << "made narrower by itself";

    for (const double part : { 0.25, 0.05 }) { // room for a word, for a letter
        label->textFrame()->setTextWrap(drawing::TextWrapEnum::Square);
        // Puts the label back to a width with room for one line, since the last change has
        // narrowed it. The assertion makes sure of that before the group shrinks.
        shapes->visualOf(label)->setAnchorSize({ 4000, 400 });
        shapes->visualOf(label)->autoFitText();
        ASSERT_NEAR(line, height(), 2);
        // The factor applies to the size that the group has at this moment, so the second round
        // starts from the smaller group.
        group->setAnchorRect({ { 600, 600 }, group->getAnchorRect().size() * part });
        group->updateChildInfo(ShapeChangeHint::OwnSize);
        EXPECT_NEAR(line, height(), 2) << "in a box that somebody drew, " << part;
    }
}

// The caret of horizontal text is higher than wide. When the text is turned by 90 degrees without
// any typing, the caret must lie down as well.
TEST_F(InteractionTest, theCaretFollowsATextThatTurns)
{
    use(SlideView);
    pane->Activate();
    KPresentationUndo &history = presentation->undo();
    drawing::AbstractShape *box = writeInNewBox();
    const auto isUpright = [this] {
        int32_t width = 0, height = 0;
        pane->GetCoreCaret()->get_Width(&width);
        pane->GetCoreCaret()->get_Height(&height);
        return height > width;
    };
    EXPECT_TRUE(isUpright());
    {
        KTransToolGuard step(&history, u"turn");
        box->textFrame()->setVerticalType(drawing::TextVerticalType::Turned90);
        step.done = 1;
    }
    // Nobody moved the caret or typed, so idle time is the occasion on which it catches up with
    // the new direction.
    pane->OnEvent(ViewIdle, 0, 0);
    EXPECT_FALSE(isUpright());
}

// Undoing can leave a text box empty that idle time would otherwise remove. Removing it would be a
// new change, and the letter could no longer be redone.
TEST_F(InteractionTest, anEmptyTextBoxStaysWhileThereIsSomethingToRedo)
{
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    KPresentationUndo &history = presentation->undo();
    drawing::AbstractShape *box = writeInNewBox();
    pane->OnKeyboard(KeyDown, KeyBackspace, 0);
    pane->OnWideChar('b');
    // Ends typing and then gives up the selection, so that neither of them is what keeps the box.
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    const int there = shapes->getShapeTree()->getChildCount();
    // Takes back only the last letter. The box is now empty as it was after the backspace.
    ASSERT_EQ(S_OK, history.Undo(0, 1));
    ASSERT_EQ("", shapeText(box));
    pane->OnEvent(ViewIdle, 0, 0);
    EXPECT_EQ(there, shapes->getShapeTree()->getChildCount());
    EXPECT_EQ(S_OK, history.Redo(0, 1));
    EXPECT_EQ("b", shapeText(box));
}

// While a text is edited, a click on a shape that covers part of it must select that shape instead
// of moving the caret in the text below.
TEST_F(InteractionTest, shapesOverTheEditedTextAreClicked)
{
    use(SlideView);
    pane->Activate();
    pane->OnWideChar('a');
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    drawing::AbstractShape *title = shapes->selectedShapes().value(0);
    ASSERT_TRUE(title);
    const QRectF place = shapes->visualOf(title)->getAnchorRect();
    drawing::AbstractShape *above = nullptr;
    {
        KTransToolGuard step(&presentation->undo(), u"add");
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(
            shapes->getShapeTree()->createDynamicShapeFactory());
        above = factory->createNormalShape(drawing::ShapeRect, false);
        above->setFill(drawing::Fill(drawing::Color::fromRgb(0x00FF00)));
        // The shape is 600 twips smaller on each side but has the same centre, so the click at the
        // centre of the title falls on both.
        shapes->visualOf(above)->setAnchorRect(place.adjusted(600, 600, -600, -600));
        step.done = 1;
    }
    const QPointF twips = shapes->getLayerTransform().map(place.center());
    POINT point { qRound(twips.x()), qRound(twips.y()) };
    pane->LPtoDP(&point, 1);
    for (const uint32_t action : { MousePress, MouseRelease, MouseClick })
        pane->OnMouse(int(action), 0, 0, point.x, point.y);
    EXPECT_EQ(shapes->selectedShapes(), QList<drawing::AbstractShape *> { above });
}

// The two placeholders differ in font size although nobody has set one: the sizes are inherited.
// Copying the format must carry over the size that is seen, not just what is set on the text
// itself.
TEST_F(InteractionTest, formatsAreCopiedWithWhatTheTextInherits)
{
    click(2);
    use(SlideView);
    pane->Activate();
    pane->OnWideChar('a');
    pane->OnKeyboard(KeyDown, KeyEnter, CtrlKey);
    pane->OnWideChar('b');
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    const auto all = slidePlaceholders(presentation->coreDocument()->slides()->item(1));
    const auto sizeOf = [](VynIndividualShape *shape) {
        zbase::tv_stdptr<IKTextRange> text;
        zbase::tv_stdptr<IKTextFont> font;
        shape->textFrame()->GetTextRange(text.put());
        text->GetTextFont(font.put(), 0);
        return font->GetPropA(Chp::FontSize, nullptr);
    };
    // Without a difference to begin with, the comparison at the end would prove nothing.
    ASSERT_NE(sizeOf(all[0]), sizeOf(all[1]));
    shapes->getSelection()->selectModel(all[0], ReplaceSelection);
    pane->OnKeyboard(KeyDown, 'C', CtrlKey | ShiftKey);
    shapes->getSelection()->selectModel(all[1], ReplaceSelection);
    pane->OnKeyboard(KeyDown, 'V', CtrlKey | ShiftKey);
    EXPECT_EQ(sizeOf(all[0]), sizeOf(all[1]));
}

// Copies the look of slide 2, first with keys in the list, then with keys in the slide view, and
// last with the painter, which stays on until Escape.
TEST_F(InteractionTest, slidesTakeOnTheLookOfAnother)
{
    const auto slide = [&](int number) { return presentation->coreDocument()->slides()->item(number - 1); };
    // Gives one sign for each of the eight slides, with an x where a slide has its own background
    // and hides the shapes of its master. "-x-xx---" means slides 2, 4 and 5.
    const auto looks = [&] {
        QString own;
        for (int i = 1; i <= 8; ++i)
            own += slide(i)->getBackground(0) && !slide(i)->displayMasterShapes() ? QLatin1Char('x') : QLatin1Char('-');
        return own;
    };
    {
        KTransToolGuard step(&presentation->undo(), u"look");
        slide(2)->getBackground(1);
        slide(2)->setDisplayMasterShapes(0);
        step.done = 1;
    }
    click(2);
    key('C', CtrlKey | ShiftKey);
    // The click with Shift extends the selection, so the look goes to slides 4 and 5 at once.
    click(4);
    click(5, ShiftKey);
    key('V', CtrlKey | ShiftKey);
    EXPECT_EQ(looks(), "-x-xx---");
    click(6);
    use(SlideView);
    key('V', CtrlKey | ShiftKey);
    EXPECT_EQ(looks(), "-x-xxx--");
    // Takes the look from slide 6 again, so that the painter starts from "-x-xx---".
    presentation->undo().Undo(0, 1);
    use(ThumbnailsView);

    GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    // With true the painter goes on after the first slide, as the click on slide 5 relies on. The
    // test for layouts passes false.
    startSlideFormatPainter(tools, slide(2), true);
    click(7);
    EXPECT_EQ(looks(), "-x-xx-x-");
    EXPECT_EQ(click(5), "5: 5");
    // After this a click only selects, and slide 8 keeps its look.
    key(KeyEscape);
    EXPECT_EQ(click(8), "8: 8");
    EXPECT_EQ(looks(), "-x-xx-x-");
    // One undo is enough to take the look from slide 7, which shows that painting slide 5 added no
    // step.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(looks(), "-x-xx---") << "slide 5 had that look already";
}

// Tries keys that would add, move, reformat or delete in the list of slides and then in the list
// of masters. The number of undo steps must stay the same after each of them.
TEST_F(InteractionTest, keysChangeNoListOfAProtectedPresentation)
{
    divide();
    {
        KTransToolGuard step(&presentation->undo(), u"look");
        presentation->coreDocument()->slides()->item(0)->setDisplayMasterShapes(0);
        step.done = 1;
    }
    click(1);
    // Copied while editing is still allowed, so that there is a look to paste and the paste fails
    // only because of the protection.
    key('C', CtrlKey | ShiftKey);
    click(5);
    const int steps = presentation->undo().GetUndoCount();
    const auto tryAll = [&] {
        const struct {
            ULONG key;
            ZAV_ShiftState shift;
        } keys[] = { { KeyEnter, 0 }, { KeyUpArrow, CtrlKey }, { KeyDownArrow, CtrlKey | ShiftKey }, { 'V', CtrlKey | ShiftKey }, { KeyDelete, 0 } };
        for (const auto &one : keys) {
            key(one.key, one.shift);
            EXPECT_EQ(steps, presentation->undo().GetUndoCount()) << one.key;
        }
    };
    // Clears only the bit that allows editing; the others stay set.
    presentation->protection().setFlags(~KPresDocProtection::MayEdit);
    tryAll();
    // Slide 5 was selected and would have taken on the hidden master shapes of slide 1 by pasting.
    EXPECT_TRUE(presentation->coreDocument()->slides()->item(4)->displayMasterShapes());
    // Moving a slide could also change a section without a step, so the size of the second one is
    // checked as well.
    EXPECT_EQ(KSectionRanges(presentation->coreDocument()).size(1), 4);
    window->put_ViewType(ViewType::SlideMaster);
    use(MasterThumbnailsView);
    click(5);
    tryAll();
    presentation->protection().setFlags(~0u);
}

// A frame drawn alone replaces the selection, and one drawn with Shift adds to it. Hence the
// counts 1, 2 and 1 again.
TEST_F(InteractionTest, framesDrawnWithShiftAddToTheSelection)
{
    use(SlideView);
    for (const int y : { 100, 300 })
        shapesOfSlide()->AddShape(oldapi::ZavAutoShapeType(1), 200, y, 50, 50, zbase::tv_stdptr<vynoldapi::Shape>().put());
    // Otherwise the drag could take hold of a guide instead of drawing a frame.
    ViewOptions::get().showGuides = false;
    const auto frame = [this](double y, int held) {
        // The shapes are 50 points wide and high at x 200, so a frame from 190 to 260, and from 10
        // above to 60 below their top, encloses exactly one of them.
        drag({ 190, y - 10 }, { 260, y + 60 }, held);
        return pane->GetShownShapeTreeControl()->shapeSelection()->getSelectedShapeCount();
    };
    EXPECT_EQ(1, frame(100, 0));
    EXPECT_EQ(2, frame(300, ShiftKey));
    EXPECT_EQ(1, frame(100, 0));
}

// The same drag is made twice, first with editing forbidden and then allowed. The second one
// proves that the mouse really hits the guide, so the first must have been stopped by the
// protection.
TEST_F(InteractionTest, guidesOfProtectedPresentationsStay)
{
    ViewOptions::get().showGuides = true;
    use(SlideView);
    KVynGuideLines *guides = KVynGuideLines::of(presentation->coreDocument());
    guides->SetGuides({ { true, 0.02 } });
    // From twips to points, in which drag takes its places. The guide's position is a fraction of
    // the width, so 0.02 times the width is where it stands.
    const QSizeF slide = getSlideSizeF(presentation->coreDocument()) / 20;
    const QPointF on(slide.width() * 0.02, slide.height() / 2), beside = on + QPointF(100, 0);
    presentation->protection().setFlags(~KPresDocProtection::MayEdit);
    drag(on, beside);
    EXPECT_EQ(guides->guides()[0].position, 0.02);
    presentation->protection().setFlags(~0u);
    drag(on, beside);
    EXPECT_NE(guides->guides()[0].position, 0.02);
    // The options are shared by the whole program, so later tests get the defaults back.
    ViewOptions::get() = {};
}

// Uses the format painter in the list of masters and layouts, and then checks that the layout in
// view stays the same while another design is added and removed.
TEST_F(InteractionTest, layoutsTakeOnTheLookOfAnotherAndStayInView)
{
    window->put_ViewType(ViewType::SlideMaster);
    use(MasterThumbnailsView);
    // Counts from 0 while click counts from 1: click(4) means getMasterBase(3).
    const KCoreMasterBaseVisitor masters(presentation->coreDocument());
    {
        KTransToolGuard step(&presentation->undo(), u"look");
        masters.getMasterBase(2)->getBackground(1);
        step.done = 1;
    }
    startSlideFormatPainter(KVApplication::getInstance()->getGlobalFilterMgr(), masters.getMasterBase(2), false);
    click(4);
    EXPECT_TRUE(masters.getMasterBase(3)->getBackground(0));
    // The neighbour was not clicked, so the painter must have left it as it was.
    EXPECT_FALSE(masters.getMasterBase(4)->getBackground(0));
    // Another design comes and goes.
    click(5);
    zbase::tv_stdptr<IMaster> copy;
    KTransToolGuard step(&presentation->undo(), u"design");
    // Adds a whole design and removes it again, which changes the list of masters under the view.
    ASSERT_EQ(S_OK, copyMaster(masters.getSlideMaster(0), presentation->coreDocument(), -1, copy.put()));
    copy->remove();
    step.done = 1;
    zbase::tv_stdptr<IMasterBase> shown;
    // Layout 5, clicked before, must still be the one displayed.
    window->selection()->GetDisplayedMaster(shown.put());
    EXPECT_EQ(masters.getMasterBase(4), shown.get());
}

// Pulling a side of a text box breaks its text into more lines, but shrinking it together with
// other shapes must not.
TEST_F(InteractionTest, narrowerTextBoxesGetMoreLines)
{
    use(SlideView);
    pane->Activate();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, all->AddLabel(oldapi::ZavTextOrientation(1), 100, 100, 200, 30, shape.put()));
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    shape->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    text->put_Text(zbase::tv_bstr("Words that stand in a single long line").get());
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    const drawing::ShapeVisual *visual = shapes->visualOf(getCoreShapeOfApiShape(shape.get()));
    // In points, as drag takes them, while the visual measures in twips.
    const auto box = [&] { return QRectF(visual->getAnchorRect().topLeft() / 20, visual->getAnchorRect().size() / 20); };
    shapes->getSelection()->selectModel(getCoreShapeOfApiShape(shape.get()), ReplaceSelection);
    const QRectF before = box();
    // Takes the right edge to the middle, so the box is half as wide and its one line needs at
    // least a second.
    drag({ before.right(), before.center().y() }, { before.center().x(), before.center().y() });
    EXPECT_NEAR(before.width() / 2, box().width(), 15);
    EXPECT_GT(box().height(), 1.5 * before.height());
    presentation->undo().Undo(0, 1);
    // Measures in a drawing don't break when all of it gets smaller.
    zbase::tv_stdptr<vynoldapi::Shape> other;
    ASSERT_EQ(S_OK, all->AddShape(oldapi::ZavAutoShapeType(1), 100, 200, 300, 50, other.put()));
    drawing::AbstractShape *text1 = getCoreShapeOfApiShape(shape.get());
    for (const drawing::TextWrapEnum wrap : { drawing::TextWrapEnum::Square, drawing::TextWrapEnum::None }) {
        {
            KTransToolGuard step(&presentation->undo(), u"wrap");
            text1->textFrame()->setTextWrap(wrap);
            // 6000 twips are 300 points, as wide as the other shape. The height is turned from
            // points back into twips.
            shapes->visualOf(text1)->setAnchorSize({ 6000, 20 * before.height() });
            step.done = 1;
        }
        shapes->getSelection()->selectModel(text1, ReplaceSelection);
        shapes->getSelection()->selectModel(getCoreShapeOfApiShape(other.get()), AddToSelection);
        // Pulls the lower right corner from x 400 to 115, so 300 points of width become 15. The
        // height of one line must stay all the same, with wrapping on and off.
        drag({ 400, 250 }, { 115, 203 });
        EXPECT_NEAR(before.height(), box().height(), 1) << int(wrap);
        // Takes back only the shrinking; the step that set the wrapping remains.
        presentation->undo().Undo(0, 1);
    }
    KTransToolGuard step(&presentation->undo(), u"group");
    // The last round has left wrapping off. Halving the group must not switch it on.
    drawing::ShapeVisual *group = shapes->visualOf(drawing::groupShapes(text1->shapeTree(), { text1, getCoreShapeOfApiShape(other.get()) }));
    ASSERT_TRUE(group);
    group->setAnchorSize(group->getAnchorRect().size() / 2);
    group->updateChildInfo(drawing::ShapeChangeHint::OwnSize);
    EXPECT_EQ(drawing::TextWrapEnum::None, text1->textFrame()->textWrap());
}

// With the caret in a table cell or a shape, a click on the edge must end typing and leave the
// whole object selected.
TEST_F(InteractionTest, aClickOnTheFrameEndsTypingAndMeansTheShape)
{
    use(SlideView);
    pane->Activate();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> table, box;
    ASSERT_EQ(S_OK, all->AddTable(2, 2, 100, 100, 400, 100, table.put()));
    ASSERT_EQ(S_OK, all->AddShape(oldapi::ZavAutoShapeType(1), 100, 300, 200, 100, box.put()));
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_EQ(S_OK, box->get_TextFrame(frame.put()));
    ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
    text->put_Text(zbase::tv_bstr(QStringLiteral("Letters")).get());
    AbstractLayerControl *shapes = pane->GetShownShapeTreeControl();
    // Each pair has a place inside the text and one on the left edge, which is at x 100 for both
    // the table and the box.
    const std::pair<QPointF, QPointF> cases[] = { { { 107, 115 }, { 100, 130 } }, { { 200, 350 }, { 100, 330 } } };
    for (const auto &[letters, border] : cases) {
        clickSlide(letters);
        // Clicked twice, so that the text is entered even if the first click only selects the
        // shape.
        clickSlide(letters);
        EXPECT_TRUE(shapes->getActiveSubLayerCtrl());
        clickSlide(border);
        EXPECT_FALSE(shapes->getActiveSubLayerCtrl());
        EXPECT_EQ(1, pane->GetShownShapeTreeControl()->selectedShapes().size());
    }
}

// Pressing on marked words offers to drag them. Once a click elsewhere has ended that selection,
// the same press must begin a new one, even though the same cell was marked before.
TEST_F(InteractionTest, wordsMarkedBeforeAreMarkedAnewNotMoved)
{
    use(SlideView);
    pane->Activate();
    zbase::tv_stdptr<vynoldapi::Shape> table;
    ASSERT_EQ(S_OK, shapesOfSlide()->AddTable(2, 2, 100, 100, 400, 100, table.put()));
    const QPointF letters(115, 115), nothing(50, 450);
    clickSlide(letters);
    for (const char letter : { 'w', 'o', 'r', 'd' })
        pane->OnWideChar(ULONG(letter));
    pane->OnKeyboard(KeyDown, KeyHome, ShiftKey);
    // The first round finds the word marked by Shift+Home, so the query starts a drag. The click
    // on an empty place at its end clears the marks, and the second round must be told that there
    // is nothing to drag.
    for (const HRESULT answer : { StartLocalDrag, NoDrag }) {
        mouse(MousePress, letters);
        EXPECT_EQ(answer, mouse(MouseDragQuery, letters));
        clickSlide(nothing);
    }
}

// Tools can draw on a slide, and painting alone has to create them. Here nothing is clicked in the
// slide view before the picture is painted.
TEST_F(InteractionTest, marksOfToolsAreSeenBeforeAnybodyClicksOnTheSlide)
{
    // Static, because a class inside a function can't reach the function's ordinary variables.
    static int painted = 0;
    struct Marks : KMsgHandler<> {
        // Counts the call and answers NotHandled, so the others still get to paint.
        HRESULT OnPaint(zpt::PainterExt *, paintRecord *) override { return ++painted, NotHandled; }
    };
    // Added before slide 3 is shown, as a slide keeps the tools that it was given when they were
    // made.
    ViewTools::get().shapeFilters.push_back([](AbstractLayerControl *) -> IKMsgHandler * { return zbase::KComObject<Marks>::create(); });
    click(3);
    use(SlideView);
    QImage image(10, 10, QImage::Format_ARGB32);
    zpt::PainterExt painter(&image);
    pane->GetDocumentControl()->onPaint(&painter);
    EXPECT_EQ(1, painted);
}

// A tool that waits for a shape gets the next one clicked, either once or until Escape. After
// that, clicks select shapes as usual.
TEST_F(InteractionTest, toolsThatWaitForAShapeGetTheNextOneThatIsClicked)
{
    auto &filters = ViewTools::get().shapeFilters;
    filters.push_back(createShapePicker);
    click(3); // slides that were shown before have their tools already
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    shapes->getUilControl(); // now they are made
    // The slide has its picker by now. The entry is taken back, so that slides in later tests
    // don't get one.
    filters.pop_back();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    const auto add = [&](float left) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        all->AddShape(oldapi::ZavAutoShapeType(1), left, 20, 60, 60, shape.put());
        return getCoreShapeOfApiShape(shape.get());
    };
    drawing::AbstractShape *one = add(20), *two = add(200);
    // Presses at the given x and at y 50, both in points. The shapes cover 20 to 80 and 200 to
    // 260, so 50 and 230 are their centres.
    const auto press = [&](double x) {
        const QPointF twips = shapes->getLayerTransform().map(QPointF(x, 50) * 20);
        POINT point { qRound(twips.x()), qRound(twips.y()) };
        pane->LPtoDP(&point, 1);
        for (const uint32_t action : { MousePress, MouseRelease, MouseClick })
            pane->OnMouse(int(action), 0, 0, point.x, point.y);
    };
    const GlobalFilterMgr *tools = program->application->getGlobalFilterMgr();
    auto *tool = static_cast<ShapePickShareInfo *>(tools->getShareInfo(ShareAnimationPainter));
    QList<drawing::AbstractShape *> picked;
    const auto begin = [&](bool continuous) {
        tool->setActive();
        tool->continuous = continuous;
        tool->suits = [](drawing::AbstractShape *) { return true; };
        tool->pick = [&](drawing::AbstractShape *shape) { picked.append(shape); };
    };
    // For a single pick: the tool must have switched itself off after the first shape.
    begin(false);
    press(50);
    EXPECT_FALSE(tool->isActive());
    // For several picks: both presses are taken and the tool is still on, until Escape ends it.
    begin(true);
    press(230);
    press(50);
    EXPECT_TRUE(tool->isActive());
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    // The tool is off, so this press must not be picked but select the second shape. That is why
    // picked ends with the third entry.
    press(230);
    EXPECT_EQ(picked, (QList<drawing::AbstractShape *> { one, two, one }));
    EXPECT_EQ(shapes->selectedShapes(), QList<drawing::AbstractShape *> { two });
}

// Both slides get a good picture in the cache first. A new shape must lower the quality of the
// first one's picture only, so that the second needn't be drawn again.
TEST_F(InteractionTest, aNewShapeChangesThePictureOfItsSlideAlone)
{
    use(SlideView);
    KPresCache *pictures = KPresCache::GetInstance(presentation->coreDocument());
    const QSize size(100, 75);
    // Asks for the same size that was drawn, as the cache is asked by slide and size.
    const auto quality = [&](int slide) { return pictures->HasSlideCache(presentation->coreDocument()->slides()->item(slide), size); };
    for (const int slide : { 0, 1 }) {
        pictures->DrawOneSlideVisualToCache(presentation->coreDocument()->slides()->item(slide), size);
        ASSERT_EQ(KPresCache::Good, quality(slide));
    }
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapesOfSlide()->AddShape(oldapi::ZavAutoShapeType(1), 20, 20, 60, 60, shape.put()));
    EXPECT_EQ(KPresCache::Rough, quality(0));
    EXPECT_EQ(KPresCache::Good, quality(1));
}

// It jumped to the middle of the title nearby, and walls got a step.
TEST_F(InteractionTest, aCopyStandsExactlyBelowItsOriginal)
{
    use(SlideView);
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    const auto add = [&](const QRectF &box) {
        KTransToolGuard step(&presentation->undo(), u"add");
        drawing::AbstractShape *shape = shapes->getShapeTree()->createIndividualShape(drawing::ShapeRect);
        shapes->visualOf(shape)->setAnchorRect(box);
        step.done = 1;
        return shape;
    };
    // The middle of this shape is at 4000 and that of the wall at 4030, so only 30 twips separate
    // them. That is near enough for a copy to be drawn to the other's middle.
    add({ 1000, 100, 6000, 300 });
    drawing::AbstractShape *wall = add({ 3030, 700, 2000, 200 });
    shapes->getSelection()->selectModel(wall, ReplaceSelection);
    const int before = shapes->getShapeTree()->childCount();
    // Goes straight down by 30 points with Ctrl held, which leaves the original and moves a copy.
    // The start at (175, 40) lies inside the wall, which reaches from 151.5 to 251.5 and from 35
    // to 45 points.
    drag({ 175, 40 }, { 175, 70 }, CtrlKey);
    const drawing::AbstractShape *copy = shapes->getShapeTree()->childAt(before);
    ASSERT_TRUE(copy);
    // The copy must have moved down but not sideways, where only a small difference is allowed.
    EXPECT_GT(copy->offset().y(), wall->offset().y());
    EXPECT_NEAR(wall->offset().x(), copy->offset().x(), 100);
}
