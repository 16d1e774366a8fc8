// A show without a widget, driven as one would drive it.
#include "core/app/speech/speech_for_tests.h"
#include "core/base/com_object.h"
#include "core/base/units.h"
#include "core/drawing/color.h"
#include "core/drawing/fill.h"
#include "core/drawing/ink_stroke.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/store/trans_guard.h"
#include "core/text/field.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/rehearsed_clicks.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/show/player_parameters.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/testsupport/player_ctrl_factory.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QMenu>
#include <QThread>

#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

/// Lets the test say how time goes by.
struct HandClock : ITimerClock {
    // Starts nothing: the comma expression stores the id and the interval and then returns true.
    // There is one slot, so a later timer replaces the former one.
    bool startClock(ITimer *, int id, int milliseconds) override { return running = id, interval = milliseconds, true; }
    void stopClock(ITimer *, int) override { running = -1; }
    // -1 means that no timer is wanted at the moment. The interval keeps its last value after a
    // stop, so tests that care look at both.
    int running = -1, interval = 0;
};

// Runs a real show of a presentation with five slides, steers it by keys, mouse and timer events,
// and judges it by the slide number and by painted pixels.
struct ShowTest : testing::Test {
    ShowTest()
    {
        presentation = program.addPresentation();
        // Each copy of slide 1 goes behind the one before, which makes five slides in all; the
        // expected numbers of the tests rest on that.
        for (int i = 1; i < 5; ++i)
            duplicateSlide(slide(1), i, tv_stdptr<ISlide>().put());
    }
    // The timer of the view points to clock, so the show has to end before the members are
    // destroyed.
    ~ShowTest() { presentation->ExitSlideShow(); }

    // Numbers count from 1 and follow the present order: slide(2) is item(1), and once that is
    // removed it means the slide that moved up.
    ISlide *slide(int number) { return presentation->coreDocument()->slides()->item(number - 1); }
    // Created at the first call and kept, so a test changes the same settings throughout.
    ISlideShowSettings *settings()
    {
        if (!m_settings)
            presentation->coreDocument()->createSlideShowSettings(m_settings.put());
        return m_settings.get();
    }
    // Also works while a show runs, which is then only turned and activated. The hand clock makes
    // time pass by pass() alone, and the size of 320 by 180 fixes the pixels that tests click on
    // and look at.
    void start(int first = 0)
    {
        ASSERT_EQ(presentation->StartSlideShow(first), S_OK);
        window = presentation->showWindows()->activeWindow();
        view = static_cast<IKVynView *>(window->GetActiveShowView());
        view->GetTimer()->setClock(&clock);
        view->SetClientSize(320, 180);
    }
    void press(const char *keys)
    {
        // The characters are sent as key codes, so letters have to be capitals and "\x1b" is
        // Escape.
        for (; *keys; ++keys) {
            view->GetViewEvent()->OnKeyboard(KeyDown, ULONG(*keys), 0);
            view->GetViewEvent()->OnKeyboard(KeyUp, ULONG(*keys), 0);
        }
    }
    void run(uint32_t command) { view->GetActionTarget()->Exec(nullptr, command, {}, nullptr); }
    /// A line over the upper left of the screen.
    void drag()
    {
        // The line runs from (50, 50) to (90, 50), so its middle at (70, 50) is where a test can
        // look for ink.
        view->GetViewEvent()->OnMouse(int(MousePress), 0, LeftButton, 50, 50);
        view->GetViewEvent()->OnMouse(int(mouseAction(MouseMove)), 0, LeftButton, 90, 50);
        view->GetViewEvent()->OnMouse(int(MouseRelease), 0, 0, 90, 50);
    }
    // The point lies near the upper left corner: it turns the slide unless something that takes
    // clicks is there.
    void click() { view->GetViewEvent()->OnMouse(MouseClick, 0, 0, 5, 5); }
    // Tells the view in a single tick that the time has gone by; nothing waits. Two calls of 100
    // and 20 are two ticks, which matters where the first one ends something.
    void pass(int milliseconds) { view->GetViewEvent()->OnEvent(TimerExpired, clock.running, milliseconds); }
    /// Number of the slide; 0 once the show is over.
    int shown()
    {
        // Closing a show and following changes of the document may be left to queued events, so
        // they are handled before anything is looked at.
        QCoreApplication::processEvents();
        tv_stdptr<IUnknown> object;
        int index = -1;
        if (presentation->showWindows()->GetCount() && SUCCEEDED(view->GetShownSlide(object.put())))
            presentation->coreDocument()->slides()->indexOf(zbase::queryInterface<ISlide>(object.get()).get(), &index);
        // The index stays -1 without a window or when the slide isn't found, which makes the
        // result 0; the first slide gives 1.
        return index + 1;
    }
    // As large as the view that start() sets up, so a pixel here has the same coordinates as a
    // mouse event.
    QImage picture()
    {
        QImage image(320, 180, QImage::Format_RGB32);
        zpt::PainterExt painter(&image);
        view->GetViewEvent()->OnPaint(&painter);
        return image;
    }

    /// On the second slide.
    void addAppearingShape()
    {
        // Two shapes side by side; the left one appears at a click, the right one is always there.
        for (const double left : { 0.0, 5000000.0 }) {
            KTransToolGuard step(&presentation->undo(), u"shape");
            drawing::AbstractShape *shape = slide(2)->getShapeTree()->createIndividualShape(drawing::ShapeRect);
            shape->setOffset({ left, 0 });
            shape->setExtents({ 3000000, 3000000 });
            shape->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
            step.done = 1;
        }
        // The left shape was created first, so it is the last child but one; the right one comes
        // after it.
        const unsigned id = slide(2)->getShapeTree()->childAt(slide(2)->getShapeTree()->childCount() - 2)->id();
        zav::RawParts parts;
        // One step of the main sequence that waits for a click, as "indefinite" says, and then
        // makes the shape visible within 1 ms. The id of the left shape replaces %1.
        parts.append({ QStringLiteral("timing"), QStringLiteral("timing"), {},
            zbase::byteSource(QByteArray(
                "<timing xmlns=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><par><cTn nodeType=\"mainSeq\"><childTnLst><par><cTn fill=\"hold\"><stCondLst><cond delay=\"indefinite\"/>"
                "</stCondLst><childTnLst><set><cBhvr><cTn dur=\"1\" fill=\"hold\"/><tgtEl><spTgt spid=\"%1\"/></tgtEl><attrNameLst>"
                "<attrName>style.visibility</attrName></attrNameLst></cBhvr><to><strVal val=\"visible\"/></to></set></childTnLst></cTn>"
                "</par></childTnLst></cTn></par></timing>").replace("%1", QByteArray::number(id))) });
        slide(2)->getRecord()->setRawParts(parts);
    }
    /// On the second slide.
    tv_stdptr<vynoldapi::Shape> addSound()
    {
        QFile sound(program.file("beep.wav"));
        // EXPECT and not ASSERT, because ASSERT can't be used in a function that returns a value.
        EXPECT_TRUE(sound.open(QIODevice::WriteOnly));
        sound.write(silence());
        sound.close();
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> medium;
        EXPECT_EQ(S_OK, createShapes(presentation, slide(2)->getShapeTree(), shapes.put()));
        EXPECT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(sound.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, medium.put()));
        return medium;
    }
    /// Plays or pauses a sound that is seen.
    HRESULT altP() { return view->GetViewEvent()->OnKeyboard(KeyDown, 'P', AltKey); }
    // Row 20 crosses both shapes of addAppearingShape: x = 20 lies in the left one, x = 150 in the
    // right one.
    bool isRed(int x) { return picture().pixelColor(x, 20) == QColor(255, 0, 0); }

    // Declared first and so destroyed last, after the pointers to the window and the view have
    // been released.
    TestProgram program;
    KVPresentation *presentation;
    tv_stdptr<ISlideShowSettings> m_settings;
    tv_stdptr<vynoldapi::SlideShowWindow> window;
    tv_stdptr<IKVynView> view;
    HandClock clock;
};

}

TEST_F(ShowTest, whatIsDrawnOnAWhiteScreenIsBackedUpAsASlide)
{
    program.application->settings()->SetValue(Setting::SlideShowPromptToKeepAnnotation, 1);
    start(2);
    run(ShowCommand::BallpointPen);
    run(ShowCommand::BlackScreen);
    // This click only leaves the black screen. If it turned the slide too, the board would belong
    // to slide 3 and the check for 2 below would fail.
    click(); // to go on
    run(ShowCommand::WhiteScreen);
    drag();
    run(ShowCommand::EndBlackScreen);
    EXPECT_EQ(2, shown());
    ASSERT_EQ(S_OK, presentation->autoSave().backUp());
    int slides = 0;
    // Backing up puts the board into the copy alone; the open presentation keeps its five slides.
    presentation->coreDocument()->slides()->getCount(&slides);
    EXPECT_EQ(5, slides);
    const QFileInfoList backups = QDir(program.application->autoRecoverFolder()).entryInfoList(QDir::Files);
    ASSERT_EQ(1, backups.size());
    VynOpenArgs copy;
    copy.untitled = copy.quiet = true;
    const KVPresentation *kept = program.open(backups[0].filePath(), copy);
    ASSERT_TRUE(kept);
    // Index 2 is the third slide: the board stands right behind slide 2, over which it was opened.
    ISlide *board = kept->coreDocument()->slides()->item(2);
    ASSERT_EQ(1, board->getShapeTree()->childCount());
    EXPECT_TRUE(board->getShapeTree()->childAt(0)->hasInk());
    EXPECT_EQ(drawing::FillSolid, board->getEffectiveBackground()->fill().type());
}

TEST_F(ShowTest, boardsComeAndGoLikeTheirSlides)
{
    program.application->settings()->SetValue(Setting::SlideShowPromptToKeepAnnotation, 1);
    slide(5)->setHidden(true);
    settings()->SetRangeType(ISlideShowSettings::ShowRange);
    settings()->SetStartSlide(2);
    settings()->SetEndSlide(4);
    start(2);
    run(ShowCommand::BallpointPen);
    press("W");
    drag();
    // W closes the board, and three times N leads over 3 and 4 to the end of the range, where
    // slide 4 is still the one that is told.
    press("WNNN");
    EXPECT_EQ(4, shown()) << "the last one before the end";
    press("W");
    drag();
    KEzuSlideTransition transition;
    // The time and the hiding are set after the board was drawn. The copy must show them all the
    // same, so a board takes them from its slide when the backup is made.
    transition.advanceTime = 2000;
    setSlideTransition(slide(2), transition);
    slide(2)->setHidden(true);
    ASSERT_EQ(S_OK, presentation->autoSave().backUp());
    VynOpenArgs copy;
    copy.untitled = copy.quiet = true;
    const KVPresentation *kept = program.open(QDir(program.application->autoRecoverFolder()).entryInfoList(QDir::Files).value(0).filePath(), copy);
    ASSERT_TRUE(kept);
    // The board of slide 2 becomes slide 3. That moves slide 4 to place 5, and its own board
    // follows as slide 6, untimed and visible like slide 4.
    const struct {
        int slide, time;
        bool isHidden;
    } boards[] = { { 3, 2000, true }, { 6, -1, false } };
    for (const auto &board : boards) {
        ISlide *page = kept->coreDocument()->slides()->item(board.slide - 1);
        EXPECT_EQ(1, page->getShapeTree()->childCount()) << board.slide;
        EXPECT_EQ(board.time, slideTransition(page).advanceTime);
        EXPECT_EQ(board.isHidden, page->isHidden());
    }
    tv_stdptr<ISlideShowSettings> next;
    int first = 0, last = 0;
    ASSERT_EQ(S_OK, kept->coreDocument()->getSlideShowSettings(next.put()));
    next->GetStartSlide(&first);
    next->GetEndSlide(&last);
    EXPECT_EQ(2, first);
    // The range ended at 4; one board within it and one right behind its last slide move the end
    // to 6.
    EXPECT_EQ(6, last) << "the same slides, and what was written behind them";
}

TEST_F(ShowTest, eachSlideHasABoardThatComesBack)
{
    start(2);
    run(ShowCommand::BallpointPen);
    press("W");
    drag();
    // W opens and closes the board. "WW" brings the ink back, "NW" opens the empty board of the
    // next slide and "PW" the written one of slide 2. After E has erased it, closing and opening
    // doesn't restore the ink.
    const struct {
        const char *keys;
        bool isWritten;
    } cases[] = { { "WW", true }, { "B", false }, { "W", true }, { "NW", false }, { "PW", true }, { "E", false }, { "WW", false } };
    for (const auto &c : cases) {
        press(c.keys);
        // The middle of the line that drag() draws. The pen is neither white nor black, so ink can
        // be told from both kinds of screen.
        const QColor there = picture().pixelColor(70, 50);
        EXPECT_EQ(c.isWritten, there != Qt::white && there != Qt::black) << "after " << c.keys;
    }
}

TEST_F(ShowTest, inkOfFormerShowsIsErased)
{
    drawing::ShapeTree *tree = slide(2)->getShapeTree();
    const int former = tree->childCount();
    const QSizeF page = getSlideSizeF(presentation->coreDocument());
    // In a view 180 pixels high the first line lies in row 50, where drag() passes, and the second
    // in row 162, out of its reach.
    for (const double y : { 50 / 180.0, 0.9 }) {
        KTransToolGuard step(&presentation->undo(), u"ink");
        drawing::drawStroke(tree->createIndividualShape(drawing::ShapeRect), QVector<QPointF> { { 0, y * page.height() }, { page.width(), y * page.height() } }, {});
        step.done = 1;
    }
    start(2);
    run(ShowCommand::EraserOne);
    // With the eraser in hand the same movement removes the first of the two old lines from the
    // slide.
    drag();
    EXPECT_EQ(former + 1, tree->childCount());
    run(ShowCommand::BallpointPen);
    drag();
    press("E");
    // The first E takes the stroke that was just drawn, which isn't in the shape tree yet, so the
    // count stays. The second E removes the old line that is left.
    EXPECT_EQ(former + 1, tree->childCount()) << "today's first";
    press("E");
    EXPECT_EQ(former, tree->childCount());
    // Two steps bring back both old lines: one for the eraser and one for the second E.
    presentation->undo().Undo(0, 2);
    EXPECT_EQ(former + 2, tree->childCount());
}

TEST_F(ShowTest, slidesThatComeMeanwhileAreShown)
{
    start(2);
    ASSERT_EQ(2, shown());
    tv_stdptr<ISlide> added;
    {
        KTransToolGuard step(&presentation->undo(), u"new slide");
        // The copy comes in right behind the slide that is shown, so the show must stay on 2 and
        // find it with the next key.
        step.done = SUCCEEDED(duplicateSlide(slide(2), 2, added.put()));
    }
    EXPECT_EQ(2, shown());
    press("N");
    EXPECT_EQ(3, shown());
    EXPECT_EQ(slide(3), added.get());
    // Takes away the very slide that is on the screen; the one that moves up into place 3 has to
    // appear without a key.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(3, shown()) << "the next one comes at once";
    // From 3 the keys lead to 4, to 5 and on to the end, where 5 is still told. Removing slide 5
    // in that state must fall back to slide 4.
    press("NNN");
    EXPECT_EQ(5, shown());
    {
        KTransToolGuard step(&presentation->undo(), u"delete");
        step.done = SUCCEEDED(presentation->coreDocument()->slides()->remove(slide(5)));
    }
    EXPECT_EQ(4, shown()) << "the audience doesn't see the end";
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(5, shown());
}

TEST_F(ShowTest, keysAndClicksTurnSlides)
{
    slide(3)->setHidden(true);
    start();
    // Slide 3 is hidden: the space bar goes from 2 to 4 and P back to 2, while H and a typed 3 do
    // reach it. There is no slide 99, so 4 stays. After 5 comes the end, from which backspace
    // returns to 5, and P on slide 1 has nowhere to go.
    const struct {
        const char *keys;
        int slide;
    } cases[] = { { "N", 2 }, { " ", 4 }, { "P", 2 }, { "H", 3 }, { "\x24", 1 }, { "\x23", 5 }, { "3\r", 3 }, { "N", 4 },
        { "99\r", 4 }, { "BN", 5 }, { "N", 5 }, { "\b", 5 }, { "1\r", 1 }, { "P", 1 } };
    for (const auto &c : cases) {
        press(c.keys);
        EXPECT_EQ(shown(), c.slide) << "after " << c.keys;
    }
    click();
    EXPECT_EQ(shown(), 2);
    KVAppSlideShowWindows *shows = program.application->slideShowWindows();
    zbase::tv_stdptr<vynoldapi::SlideShowWindow> running;
    int32_t count = 0;
    EXPECT_TRUE(SUCCEEDED(shows->get_RunningCount(&count)) && count == 1);
    // Running shows are counted from 1, so with one show item 2 has to fail.
    EXPECT_TRUE(SUCCEEDED(shows->RunningItem(1, running.put())) && running);
    EXPECT_TRUE(FAILED(shows->RunningItem(2, running.put())));
    // Escape ends the show, and the list of the application is empty after that too.
    press("\x1b");
    EXPECT_EQ(shown(), 0);
    EXPECT_EQ(shows->GetCount(), 0u);
}

TEST_F(ShowTest, showsTheChosenSlides)
{
    // 4 starts the show and 2 turns it. 0 names no slide, so the running show stays on 2 instead
    // of beginning again.
    for (const int first : { 4, 2, 0 }) { // the later ones while it runs
        start(first);
        EXPECT_EQ(shown(), first ? first : 2);
    }
    // A show that still runs would only be activated by start(), and the new range wouldn't be
    // used.
    presentation->ExitSlideShow();

    settings()->SetRangeType(ISlideShowSettings::ShowRange);
    settings()->SetStartSlide(2);
    settings()->SetEndSlide(3);
    settings()->SetLoopUntilStopped(1);
    start();
    EXPECT_EQ(shown(), 2);
    // The range has two slides and loops: N leads from 2 to 3, the next N back to 2, and P from
    // there to 3 again.
    press("NN");
    EXPECT_EQ(shown(), 2);
    press("P");
    EXPECT_EQ(shown(), 3) << "back goes round, too";
    presentation->ExitSlideShow();

    tv_stdptr<INamedSlideShows> shows;
    tv_stdptr<INamedSlideShow> show;
    settings()->CreateNamedSlideShows(shows.put());
    shows->Add(show.put(), -1);
    show->SetName(u"Short");
    int id = 0;
    // The order of the named show differs from that of the presentation: 5 first, then 1. So
    // places in the show can be told from slide numbers.
    for (const int number : { 5, 1 }) {
        slide(number)->getSlideId(&id);
        show->SetSlideId(id, number == 5 ? 0 : 1);
    }
    settings()->SetRangeType(ISlideShowSettings::ShowNamed);
    settings()->SetSlideShowName(u"Short");
    start();
    EXPECT_EQ(shown(), 5);
    press("N");
    EXPECT_EQ(shown(), 1);
    // In a show set up as a named one, typed numbers are places: 1 is slide 5, 2 is slide 1, and 3
    // leads nowhere.
    press("1\r");
    EXPECT_EQ(shown(), 5) << "the first of this show";
    press("3\r");
    EXPECT_EQ(shown(), 5) << "it has no third one";
    press("2\r");
    EXPECT_EQ(shown(), 1);
    {
        // Slide 3 gets the third place while slide 1 is on the screen. The show must keep its
        // slide and still find the new one behind it.
        KTransToolGuard step(&presentation->undo(), u"Custom Shows");
        slide(3)->getSlideId(&id);
        step.done = SUCCEEDED(show->SetSlideId(id, 2));
    }
    EXPECT_EQ(shown(), 1);
    press("N");
    EXPECT_EQ(shown(), 3) << "chosen meanwhile";
    // Once all three are hidden, hiding no longer skips anything: P goes from slide 3 to slide 1,
    // the one before it in this show.
    for (const int number : { 5, 1, 3 })
        slide(number)->setHidden(true);
    press("P");
    EXPECT_EQ(shown(), 1) << "a show of hidden slides alone";
}

TEST_F(ShowTest, playersReachWhatTheyShow)
{
    const auto parameters = zbase::adoptPtr<KPlayerCtrlPara>(zbase::KComObject<KPlayerCtrlPara>::create());
    ASSERT_EQ(S_OK, parameters->setup(presentation));
    const auto host = parameters->object<IKSessionHost>();
    ASSERT_TRUE(host);
    // The sevens show which values are written: the third has to be 7 afterwards, since
    // GetSessionInfo leaves it to the caller.
    IKSessionHost::Info told { 7, 7, 7, 7 };
    EXPECT_EQ(S_OK, host->GetSessionInfo(&told));
    EXPECT_TRUE(told.values[0] == 1 && told.values[1] == 0 && told.values[2] == 7 && told.values[3] == 0);
    EXPECT_EQ(E_INVALIDARG, host->GetSessionInfo(nullptr));
    drawing::AbstractShape *shape = slide(1)->getShapeTree()->childAt(0);
    EXPECT_TRUE(host->IsShapeVisible(shape, 0, 0));
    shape->setHidden(true);
    EXPECT_FALSE(host->IsShapeVisible(shape, 0, 0));
    // Set to something other than null on purpose, so that the check below proves that a failing
    // query clears it.
    void *other = &told;
    EXPECT_EQ(E_FAIL, parameters->QueryObject(iidOf<IKShowSlides>(), &other));
    EXPECT_FALSE(other);
}

// Without the fixture, whose destructor would end the show first: here the program goes while the
// show still runs.
TEST(Show, endsWithTheProgram)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    EXPECT_EQ(presentation->StartSlideShow(0), S_OK);
}

TEST_F(ShowTest, shapesLeadToOtherSlides)
{
    tv_stdptr<INamedSlideShows> shows;
    tv_stdptr<INamedSlideShow> show;
    settings()->CreateNamedSlideShows(shows.put());
    shows->Add(show.put(), -1);
    show->SetName(u"Aside");
    int id = 0;
    slide(3)->getSlideId(&id);
    show->SetSlideId(id, 0);

    // Three buttons in a row, each a fifth of the slide wide.
    const QSizeF page = getSlideSizeF(presentation->coreDocument());
    // Puts a shape at one of five places and gives it a click action, with the target both as the
    // name of a show and as the address of a link. returns tells whether a named show leads back
    // to the slide it was called from.
    const auto addButton = [&](int place, int action, const QString &target, int number = 1, bool returns = true) {
        KTransToolGuard step(&presentation->undo(), u"button");
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide(number));
        // The page is measured in twips, shapes in EMU. The height equals the width, so the
        // buttons are squares at the upper edge.
        const double width = page.width() / 5 * EmuPerTwip;
        shape->setOffset({ width * place, 0 });
        shape->setExtents({ width, width });
        tv_stdptr<IKActionSettingsImpl> settings;
        tv_stdptr<IKActionSettingImpl> click;
        tv_stdptr<IKHyperlinkMgr> links;
        tv_stdptr<IKHyperlink> link;
        presClientData(presentation->coreDocument(), shape)->createActionSettings(settings.put(), 1);
        settings->GetItem(IKActionSettingsImpl::MouseClick, click.put());
        click->SetAction(action);
        click->SetSlideShowName(wstr(target));
        click->SetShowAndReturn(returns);
        presentation->coreDocument()->hyperlinkManager(links.put());
        links->Create(link.put());
        link->SetSubAddress(wstr(target));
        click->SetHyperlink(link.get());
        step.done = 1;
    };
    addButton(0, LastSlide, {});
    // The number is out of date, the id is not.
    addButton(1, OpenLink, QStringLiteral("%1,2,Moved").arg(numberOf(slide(4))));
    addButton(2, CustomShow, QStringLiteral("Aside"));
    addButton(4, CustomShow, QStringLiteral("Aside"), 1, false);
    addButton(0, OpenLink, QStringLiteral("%1,2,").arg(numberOf(slide(2))), 3);
    start();
    // The slide is centred in the view. For a 16:9 page it fills all 320 pixels, so places are 64
    // wide and place 2 is hit at x = 160.
    const auto click = [&](int place) {
        const double width = 180 * page.width() / page.height();
        view->GetViewEvent()->OnMouse(MouseClick, 0, 0, int(160 - width / 2 + width / 5 * (place + 0.5)), 20);
        return shown();
    };
    // The typed number first goes back to slide 1, where most of the buttons are.
    const auto clickOn = [&](int place) {
        press("1\r");
        return click(place);
    };
    EXPECT_EQ(clickOn(0), 5);
    EXPECT_EQ(clickOn(1), 4);
    EXPECT_EQ(clickOn(2), 3);
    // The named show has a single slide, so N ends it and returns to slide 1, where the button
    // was.
    press("N");
    EXPECT_EQ(shown(), 1);
    // Nothing stands at place 3, so this click merely turns the slide.
    EXPECT_EQ(clickOn(3), 2);
    // This button doesn't return. On slide 3 another button then links to slide 2, which isn't
    // part of the named show, and from there all slides follow again.
    EXPECT_EQ(clickOn(4), 3);
    EXPECT_EQ(click(0), 2) << "out of the named show";
    press("N");
    EXPECT_EQ(shown(), 3);
    press("N");
    EXPECT_EQ(shown(), 4) << "the show around it goes on";
    EXPECT_EQ(clickOn(2), 3);
    // Contrast with a show that is set up as a named one, where a typed 5 would be the fifth
    // place.
    press("5\r");
    EXPECT_EQ(shown(), 5) << "the number of a slide, not a place in the named show";
    ASSERT_EQ(S_OK, presentation->StartNamedSlideShow(QStringLiteral("Aside")));
    EXPECT_EQ(shown(), 3) << "chosen in the window behind the running show";
    presentation->ExitSlideShow();
    // An effect gives slide 1 a step. It is played before the named show is called, and after the
    // return N must go straight on to slide 2.
    KEzuOperation timing(slide(1));
    addPreset(&timing, slide(1)->getShapeTree()->childAt(0), *findEffectCatalogueEntry(KEzuEffect::Emphasis, 61));
    timing.store();
    start();
    press("N");
    EXPECT_EQ(click(2), 3);
    press("N");
    EXPECT_EQ(shown(), 1);
    press("N");
    EXPECT_EQ(shown(), 2) << "its steps had played before the show in between";
    presentation->ExitSlideShow();
    // With looping on, the named show starts over on its only slide instead of giving way to the
    // show around it.
    settings()->SetLoopUntilStopped(1);
    start();
    ASSERT_EQ(S_OK, presentation->StartNamedSlideShow(QStringLiteral("Aside")));
    press("N");
    EXPECT_EQ(shown(), 3) << "until somebody stops it";
}

TEST_F(ShowTest, wordsActOnceTheyAreSeen)
{
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> box;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    tv_stdptr<vynoldapi::ActionSettings> actions;
    tv_stdptr<vynoldapi::ActionSetting> onClick;
    ASSERT_EQ(S_OK, createShapes(presentation, slide(2)->getShapeTree(), shapes.put()));
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 0, 0, 600, 100, box.put()));
    ASSERT_EQ(S_OK, box->get_TextFrame(frame.put()));
    ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr("MMMMMMMMMMMMMMMM").get()));
    ASSERT_EQ(S_OK, text->get_ActionSettings(actions.put()));
    ASSERT_EQ(S_OK, actions->Item(IKActionSettingsImpl::MouseClick, onClick.put()));
    // The action belongs to the text range and not to the box, so the click has to hit the
    // letters.
    ASSERT_EQ(S_OK, onClick->put_Action(LastSlideViewed));
    KEzuOperation timing(slide(2));
    constexpr int Appear = 1;
    addPreset(&timing, getCoreShapeOfApiShape(box.get()), *findEffectCatalogueEntry(KEzuEffect::Entrance, Appear));
    timing.store();

    // Starting on 5 and jumping to 2 makes 5 the slide that was viewed last, which is where the
    // action leads.
    start(5);
    press("2\r");
    const auto clickOnWords = [this] {
        view->GetViewEvent()->OnMouse(MouseClick, 0, 0, 40, 7);
        return shown();
    };
    // The words aren't visible yet, so the first click plays the entrance and follows no action.
    // Once the tick has finished the effect, the same click leads to slide 5.
    EXPECT_EQ(2, clickOnWords()) << "they only come";
    pass(20);
    EXPECT_EQ(5, clickOnWords());
}

TEST_F(ShowTest, clicksOnButtonsReachWhoListens)
{
    struct Listener : IEventNotify {
        Z_MAP_BEGIN(Listener)
        Z_ITEM(IEventNotify)
        Z_MAP_END
    public:
        // Answers yes only for a click on the control with this name; that answer tells the show
        // that the click is taken.
        HRESULT Notify(IUnknown *, int32_t event, int32_t, const WCHAR *name, int32_t *answer) override
        {
            *answer = event == EventControlClicked && toQString(name) == "CommandButton1";
            return S_OK;
        }
    };
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> button;
    ASSERT_EQ(S_OK, createShapes(presentation, slide(1)->getShapeTree(), shapes.put()));
    // At the corner and large, so that click() hits it.
    ASSERT_EQ(S_OK, shapes->AddOLEControl(zbase::tv_bstr("Forms.CommandButton.1").get(), 0, 0, 3000, 3000, button.put()));
    const auto listener = zbase::adoptPtr(zbase::KComObject<Listener>::create());
    start();
    ASSERT_EQ(S_OK, presentation->application()->registerEventSink(listener.get()));
    // The listener takes this click, so the slide stays. After it is unregistered the same click
    // turns to slide 2.
    click();
    EXPECT_EQ(1, shown());
    presentation->application()->unregisterEventSink(listener.get());
    click();
    EXPECT_EQ(2, shown());
}

// Not everybody can click on them.
TEST_F(ShowTest, keysPlaySounds)
{
    addSound();
    start();
    // The sound is on slide 2, so on slide 1 the key finds nothing to play.
    EXPECT_EQ(NotHandled, altP()) << "there is none";
    press("N");
    Heard heard;
    EXPECT_EQ(S_OK, altP());
    EXPECT_FALSE(heard.take().contains(QStringLiteral("Step 1 of 1"))) << "the sound is told as it plays, pauses and ends";
    // Behind the black screen the slide is still 2, but its sound must not start; the second B
    // brings the slide back.
    press("B");
    EXPECT_EQ(NotHandled, altP()) << "nobody sees it";
    press("B");
    EXPECT_EQ(2, shown());
}

TEST_F(ShowTest, whoeverSpeaksMayLeaveNarrationOut)
{
    const tv_stdptr<vynoldapi::Shape> sound = addSound();
    // Two things make a sound a narration: its name, as in the second case, or the isNarration
    // mark, as in the third. The first has neither and plays on even when narration is left out.
    const struct { const char *name; int isMarked; HRESULT withoutNarration; } cases[] = {
        { "Music", 0, S_OK }, { "Narration", 0, NotHandled }, { "Voice of others", 1, NotHandled },
    };
    for (const auto &c : cases) {
        sound->put_Name(zbase::tv_bstr(c.name).get());
        KEzuOperation timing(slide(2));
        const MarkupElement &use = timing.ensureMedium(getCoreShapeOfApiShape(sound.get())->id(), false);
        timing.findNode(int(use.child("p:cTn")->number("id")))->set("isNarration", c.isMarked);
        ASSERT_EQ(S_OK, timing.store());
        // With 0 the sound plays in each of the cases, which shows that only the setting silences
        // it.
        for (const int isLeftOut : { 0, 1 }) {
            settings()->SetShowWithoutNarration(isLeftOut);
            start();
            press("N");
            EXPECT_EQ(isLeftOut ? c.withoutNarration : S_OK, altP()) << c.name << isLeftOut;
            // The setting must reach a new show; start() would merely go on with one that is still
            // running.
            presentation->ExitSlideShow();
        }
    }
}

TEST_F(ShowTest, leavesNothingBehind)
{
    const int before = zbase::moduleLockCount();
    start();
    press("N");
    // Painting is included, so that objects it creates are counted too.
    picture();
    EXPECT_GT(zbase::moduleLockCount(), before);
    press("\x1b");
    EXPECT_EQ(shown(), 0);
    // The fixture itself holds the window and the view. Both have to be let go before the counts
    // can be equal.
    window.reset();
    view.reset();
    EXPECT_EQ(zbase::moduleLockCount(), before);
}

TEST_F(ShowTest, clicksPlayAnimationsFirst)
{
    addAppearingShape();
    start();
    press("N");
    EXPECT_FALSE(isRed(20));
    EXPECT_TRUE(isRed(150));
    // The first N turned to slide 2 with the left shape missing; this one plays its step, and the
    // tick of 20 is longer than the 1 ms the step takes.
    press("N");
    pass(20);
    EXPECT_EQ(shown(), 2);
    EXPECT_TRUE(isRed(20));
    // Going back undoes the step first and stays on the slide.
    press("P");
    EXPECT_EQ(shown(), 2);
    EXPECT_FALSE(isRed(20));
    // One N plays the step and the next goes to slide 3, though no time has passed for the effect
    // to finish.
    press("NN");
    EXPECT_EQ(shown(), 3);
    press("P");
    EXPECT_EQ(shown(), 2);
    EXPECT_TRUE(isRed(20)) << "who comes back sees all";
    press("PP");
    EXPECT_FALSE(isRed(20));
    press("BN");
    pass(20);
    EXPECT_TRUE(isRed(20)) << "not behind the black screen";
}

TEST_F(ShowTest, clicksAfterTheLastSlideFindNothing)
{
    // Without a black slide at the end the show closes after slide 5, which leaves a moment in
    // which events still arrive.
    program.application->settings()->SetValue(Setting::SlideShowBlackSlideEnd, 0);
    {
        KTransToolGuard step(&presentation->undo(), u"shape");
        drawing::AbstractShape *shape = slide(5)->getShapeTree()->createIndividualShape(drawing::ShapeRect);
        shape->setOffset({ 0, 0 });
        shape->setExtents({ 3000000, 3000000 });
        KEzuOperation timing(slide(5));
        // The effect waits for a click on the shape itself, so a click elsewhere goes on past the
        // last slide.
        timing.setTriggerShape(addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::Emphasis, 61)).front(), shape->id());
        step.done = SUCCEEDED(timing.store());
    }
    start(5);
    ASSERT_EQ(5, shown());
    const auto move = [this](int x) { view->GetViewEvent()->OnMouse(int(mouseAction(MouseMove)), 0, 0, x, 20); };
    // First the mouse rests on the shape, then a click far from it ends the show. The later move
    // and click hit the shape of a slide that is gone and must do no harm.
    move(20);
    view->GetViewEvent()->OnMouse(MouseClick, 0, 0, 300, 170);
    move(25); // before the show has closed
    click();
    EXPECT_EQ(0, shown());
}

TEST_F(ShowTest, darkStaysDarkUntilPeopleTurnTheSlide)
{
    KEzuSlideTransition fade;
    fade.effect = TransitionEffect::FadeSmoothly;
    fade.duration = 2000;
    // Each slide that the show can come to fades in over 2 seconds, so a transition that began by
    // itself would show up in the pixel.
    for (const int number : { 2, 3, 4 }) {
        KTransToolGuard step(&presentation->undo(), u"transition");
        step.done = SUCCEEDED(setSlideTransition(slide(number), fade));
    }
    start(2);
    press("B");
    {
        KTransToolGuard step(&presentation->undo(), u"delete");
        step.done = SUCCEEDED(deleteSlide(slide(2)));
    }
    // Called only to handle the queued events, so that the change has reached the show before the
    // picture is taken.
    shown();
    EXPECT_EQ(QColor(Qt::black), picture().pixelColor(5, 5));
    presentation->undo().Undo(0, 1);
    shown();
    EXPECT_EQ(QColor(Qt::black), picture().pixelColor(5, 5));
    // The fade begins from the black screen: right after the key the pixel is still black, and
    // after the full 2000 ms it is white. B then darkens the screen for the second way of turning.
    for (const char *turn : { "N", "4\r" }) {
        press(turn);
        EXPECT_EQ(QColor(Qt::black), picture().pixelColor(5, 5)) << turn;
        pass(2000);
        EXPECT_EQ(QColor(Qt::white), picture().pixelColor(5, 5)) << turn;
        press("B");
    }
}

// The letters that were new stayed away until somebody came back to the slide.
TEST_F(ShowTest, whatIsWrittenMeanwhileComesLetterByLetter)
{
    drawing::AbstractShape *title = slide(2)->getShapeTree()->childAt(0);
    auto *text = title->makeTextFrame()->ensureTextStream();
    const auto write = [&](int at, const QString &letters) {
        KTransToolGuard step(&presentation->undo(), u"typing");
        step.done = SUCCEEDED(text->InsertText(at, 0, reinterpret_cast<const WCHAR *>(letters.utf16()), letters.size(), nullptr, 0));
    };
    // A single letter at first; the ones that come during the show are what is tested.
    write(0, "M");
    KEzuOperation timing(slide(2));
    const auto made = addPreset(&timing, title, *findEffectCatalogueEntry(KEzuEffect::Entrance, 1));
    timing.find(made.front())->setTextDelay(KEzuEffect::ByLetter, 100);
    timing.store();
    start(2);
    press("N");
    pass(20);
    const QImage before = picture();
    // Three more letters are inserted after the effect of the first has played.
    write(1, "MMM");
    QCoreApplication::processEvents();
    // The new letters need a running timer to come in.
    ASSERT_GE(clock.running, 0);
    // Three letters at 100 ms each need about 300, so 500 is enough for all of them.
    pass(500);
    const QImage now = picture();
    EXPECT_NE(before, now);
    // Leaving the slide and coming back shows it complete, and that has to equal the picture made
    // by playing.
    press("NP");
    EXPECT_EQ(2, shown());
    EXPECT_EQ(picture(), now);
}

TEST_F(ShowTest, slidesMoveOnWithTime)
{
    // A fade of 1000 ms, then 5000 ms on the slide. The two follow each other, they don't overlap.
    setSlideTransition(slide(2), { TransitionEffect::FadeSmoothly, KEzuSlideTransition::Fast, 1000, true, 5000 });
    start();
    press("N");
    const QImage begins = picture();
    pass(500);
    const QImage half = picture();
    // 500 and 600 make 1100, so the fade is over and the time of the slide begins.
    pass(600);
    EXPECT_EQ(shown(), 2);
    EXPECT_EQ(begins.size(), half.size());
    // After 4000 of 5000 the timer is set for the remaining 1000; the 100 ms by which the fade was
    // overshot aren't counted. The last tick of 1100 then turns the slide.
    pass(4000);
    EXPECT_EQ(shown(), 2);
    EXPECT_EQ(clock.interval, 1000);
    pass(1100);
    EXPECT_EQ(shown(), 3);
}

TEST_F(ShowTest, secondsGoOnWhileTheSlideIsShown)
{
    // Three places where a field can hide: a shape of the slide, one of the layout that the slide
    // follows, and a cell inside a table.
    const struct {
        int slide;
        ISlideBase *page;
        const char *where;
    } cases[] = { { 1, slide(1), "on the slide" }, { 2, slide(2)->getFollowedSlide(), "on its layout" }, { 3, slide(3), "in a table" } };
    for (const auto &c : cases) {
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> table;
        ASSERT_EQ(S_OK, createShapes(presentation, c.page->getShapeTree(), shapes.put()));
        if (c.slide == 3) {
            ASSERT_EQ(S_OK, shapes->AddTable(1, 1, 0, 0, 700, 200, table.put()));
        }
        KTransToolGuard step(&presentation->undo(), u"shape");
        drawing::AbstractShape *shape = table ? getCoreShapeOfApiShape(table.get()) : c.page->getShapeTree()->createIndividualShape(drawing::ShapeRect);
        if (!table)
            shape->setExtents({ 9000000, 3000000 });
        // The text of a table sits in its inner cells, so the first of them is taken; other shapes
        // get a frame of their own.
        drawing::AbstractTextFrame *text = table ? dynamic_cast<drawing::IShapeContent *>(shape->getGraphicData())->innerTexts().front() : shape->makeTextFrame();
        tv_stdptr<KPlaceholderFilter> time;
        ASSERT_EQ(S_OK, _TxCreateDateTimeText(u"datetime11", time.put()));
        ASSERT_EQ(S_OK, text->ensureTextStream()->InsertPlaceholder(0, time.get(), nullptr));
        step.done = 1;
        start(c.slide);
        shown();
        const QImage before = picture();
        QElapsedTimer patience;
        // The field follows the real time of day, not the hand clock, so the test really waits. It
        // stops at the first change and gives up after 10 seconds.
        for (patience.start(); patience.elapsed() < 10000 && picture() == before;)
            QThread::msleep(50);
        EXPECT_NE(picture(), before) << c.where;
        presentation->ExitSlideShow();
    }
}

TEST_F(ShowTest, onlyItsOwnMenuHoldsASlide)
{
    KEzuSlideTransition timed;
    timed.advanceTime = 5000;
    setSlideTransition(slide(2), timed);
    QMenu elsewhere;
    elsewhere.addAction(QStringLiteral("Cut"));
    // A menu that doesn't belong to the show is open before it starts; the 5 seconds of slide 2
    // must run all the same.
    elsewhere.popup({});
    start();
    press("N");
    EXPECT_EQ(5000, clock.interval);
    EXPECT_NE(-1, clock.running);
    elsewhere.close();
    // The menu of the show itself stops the timer as long as it is open.
    run(ShowCommand::ReadingMenu);
    EXPECT_EQ(-1, clock.running);
    ASSERT_TRUE(QApplication::activePopupWidget());
    QApplication::activePopupWidget()->close();
    // Qt puts off what deleteLater asks for until the event loop is back in control. Sending these
    // events here deletes the menu at once, and the timer runs again.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_NE(-1, clock.running);
}

TEST_F(ShowTest, timesThatSlidesGetMeanwhileCount)
{
    const auto give = [this](int number, const KEzuSlideTransition &transition) {
        KTransToolGuard step(&presentation->undo(), u"time");
        setSlideTransition(slide(number), transition);
        step.done = 1;
    };
    start();
    EXPECT_EQ(-1, clock.running);
    // The slide is already on the screen without a time; giving it one must start the timer at
    // once.
    give(1, { TransitionEffect::None, KEzuSlideTransition::Fast, 0, true, 5000 });
    EXPECT_EQ(1, shown());
    EXPECT_EQ(5000, clock.interval);
    give(2, { TransitionEffect::FadeSmoothly, KEzuSlideTransition::Fast, 1000, true, 5000 });
    press("N");
    // During the fade the timer ticks for its frames. A change to another slide in the middle of
    // it must leave that interval alone.
    const int frame = clock.interval;
    pass(500);
    give(3, { TransitionEffect::None, KEzuSlideTransition::Fast, 0, true, 5000 });
    EXPECT_EQ(2, shown());
    EXPECT_EQ(frame, clock.interval) << "a transition isn't cut short";
}

TEST_F(ShowTest, aKioskStaysOnlyWhereSomethingLeadsOn)
{
    settings()->SetShowType(ISlideShowSettings::ShowAtKiosk);
    KEzuSlideTransition timed;
    timed.advanceTime = 3000;
    // Only slide 1 has a time of its own. Slides 2 and 3 have neither a time nor a button and are
    // still left after 3100 ms, since nobody could leave them otherwise.
    setSlideTransition(slide(1), timed);
    {
        KTransToolGuard step(&presentation->undo(), u"button");
        tv_stdptr<IKActionSettingsImpl> actions;
        tv_stdptr<IKActionSettingImpl> click;
        presClientData(presentation->coreDocument(), LayoutCreator::CreateShape(slide(4)))->createActionSettings(actions.put(), 1);
        actions->GetItem(IKActionSettingsImpl::MouseClick, click.put());
        // The button on slide 4 gives visitors a way on, so there the timer has to stop.
        click->SetAction(FirstSlide);
        step.done = 1;
    }
    start();
    for (const int next : { 2, 3, 4 }) {
        pass(3100);
        EXPECT_EQ(next, shown());
    }
    EXPECT_EQ(-1, clock.running) << "a visitor chooses";
}

TEST_F(ShowTest, nobodyEndsAShowByMovingTheMouse)
{
    // Moving over a shape may turn from 2 to 3. It may not end the show, either by EndShow on
    // slide 1 or by NextSlide on slide 5, the last one.
    const struct { int slide, action, expected; } cases[] = { { 1, EndShow, 1 }, { 2, NextSlide, 3 }, { 5, NextSlide, 5 } };
    for (const auto &c : cases) {
        KTransToolGuard step(&presentation->undo(), u"button");
        tv_stdptr<IKActionSettingsImpl> actions;
        tv_stdptr<IKActionSettingImpl> over;
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide(c.slide));
        shape->setOffset({ 0, 0 });
        shape->setExtents({ 1e7, 5e6 });
        presClientData(presentation->coreDocument(), shape)->createActionSettings(actions.put(), 1);
        actions->GetItem(IKActionSettingsImpl::MouseOver, over.put());
        over->SetAction(c.action);
        step.done = 1;
    }
    for (const auto &c : cases) {
        start(c.slide);
        // The middle of the view, which the large shape covers.
        view->GetViewEvent()->OnMouse(int(mouseAction(MouseMove)), 0, 0, 160, 90);
        EXPECT_EQ(c.expected, shown());
        presentation->ExitSlideShow();
    }
}

TEST_F(ShowTest, clicksComeAgainAsTheyWereRehearsed)
{
    addAppearingShape();
    KEzuSlideTransition transition;
    transition.advanceTime = 4000;
    setSlideTransition(slide(2), transition);
    // The click was rehearsed at 1500 ms, within the 4000 that the slide lasts.
    ASSERT_EQ(S_OK, setRehearsedClicks(slide(2), { 1500 }));
    start();
    press("N");
    EXPECT_EQ(clock.interval, 1500);
    pass(1400);
    EXPECT_FALSE(isRed(20));
    // 1400 and 100 make the 1500 of the click; the tick of 20 then lets the effect finish.
    pass(100);
    pass(20);
    EXPECT_TRUE(isRed(20)) << "while the speaker said so";
    EXPECT_EQ(shown(), 2);
    // 1500, 20 and 2400 make 3920, short of 4000, so the slide stays. The last 100 passes the
    // limit and turns it.
    pass(2400);
    EXPECT_EQ(shown(), 2);
    pass(100);
    EXPECT_EQ(shown(), 3);
}

TEST_F(ShowTest, slidesThatSomebodyHurriedOverGetATimeToo)
{
    KEzuSlideTransition slow;
    slow.effect = TransitionEffect::FadeSmoothly;
    // The fade is so long that the second N comes in the midst of it.
    slow.duration = 60000;
    setSlideTransition(slide(3), slow);
    ASSERT_EQ(S_OK, presentation->StartRehearsal(2, false));
    // start() would begin an ordinary show, so the view and its size are set by hand here.
    view = static_cast<IKVynView *>(presentation->showWindows()->activeWindow()->GetActiveShowView());
    view->SetClientSize(320, 180);
    press("N");
    pass(700);
    press("N");
    EXPECT_EQ(4, shown());
    // Leaving the rehearsal writes the times into the slides, so they can be read right
    // afterwards.
    EXPECT_EQ(S_OK, view->GetActionTarget()->Exec(nullptr, ShowCommand::SyncExitShow, {}, nullptr));
    EXPECT_EQ(700, slideTransition(slide(3)).advanceTime) << "as long as it was seen";
}

TEST_F(ShowTest, voicesBeginWithTheirSlide)
{
    // Something that stands for the microphone.
    const QString folder = program.file("tools");
    QDir().mkpath(folder);
    QFile tool(folder + "/gst-launch-1.0");
    ASSERT_TRUE(tool.open(QFile::WriteOnly));
    // The loop leaves the last argument in last; cutting "location=" off gives the file to record
    // into, which is filled with 400000 zero bytes.
    tool.write("#!/bin/sh\nfor last; do :; done\nhead -c 400000 /dev/zero > \"${last#location=}\"\n");
    tool.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    tool.close();
    const QByteArray path = qgetenv("PATH");
    // The folder goes in front, so the script is found before a real program of that name. The
    // former value is put back further down.
    qputenv("PATH", QFile::encodeName(folder) + ':' + path);
    KEzuOperation timing(slide(2));
    constexpr int Appear = 1;
    addPreset(&timing, slide(2)->getShapeTree()->childAt(0), *findEffectCatalogueEntry(KEzuEffect::Entrance, Appear));
    timing.store();
    // Switched on beforehand to prove that recording switches it off again.
    settings()->SetShowWithoutNarration(1);
    ASSERT_EQ(S_OK, presentation->StartRehearsal(2, true));
    view = static_cast<IKVynView *>(presentation->showWindows()->activeWindow()->GetActiveShowView());
    view->SetClientSize(320, 180);
    constexpr int Said = 1000;
    // No hand clock is set in this show, so the second is really waited for.
    QThread::msleep(Said);
    // Plays the entrance effect, which is the one click that gets rehearsed.
    press("N");
    EXPECT_EQ(S_OK, view->GetActionTarget()->Exec(nullptr, ShowCommand::SyncExitShow, {}, nullptr));
    qputenv("PATH", path);
    const SlideTimeLine line(slide(2));
    EXPECT_TRUE(line.beginsByItself()) << "before what waits for a click";
    // The recorded voice becomes a step of its own that starts with the slide, ahead of the effect
    // that waits for a click: two steps in all.
    EXPECT_EQ(2, line.stepCount());
    EXPECT_EQ(1u, rehearsedClicks(slide(2)).size());
    EXPECT_LE(Said, slideTransition(slide(2)).advanceTime);
    int isLeftOut = 1;
    settings()->GetShowWithoutNarration(&isLeftOut);
    EXPECT_FALSE(isLeftOut) << "people hear what they record";
    const KEzuOperation recorded(slide(2));
    ASSERT_EQ(1u, recorded.media().size());
    EXPECT_TRUE(recorded.findNode(recorded.media().front())->isOn("isNarration")) << "other programs know it by that";
}

TEST_F(ShowTest, survivesWhatHappensToTheDocument)
{
    start();
    press("N");
    {
        KTransToolGuard step(&presentation->undo(), u"delete");
        // The same number twice removes the former slides 2 and 3, as the rest moves up. Slides 1,
        // 4 and 5 remain, and the former 4 is now shown as 2.
        presentation->coreDocument()->slides()->remove(slide(2));
        presentation->coreDocument()->slides()->remove(slide(2));
        step.done = 1;
    }
    EXPECT_EQ(shown(), 2);
    press("N");
    EXPECT_EQ(shown(), 3);
    presentation->Close(VARIANT_FALSE);
    // The view is still held by the fixture, so the key reaches an object whose document is
    // closed.
    press("N");
    EXPECT_EQ(program.application->slideShowWindows()->GetCount(), 0u);
    // The destructor calls ExitSlideShow on this pointer, so it needs a presentation that is open.
    presentation = program.addPresentation();
}

TEST_F(ShowTest, scriptsSetShowsUp)
{
    tv_stdptr<vynoldapi::SlideShowSettings> show;
    ASSERT_EQ(forScripts(presentation)->get_SlideShowSettings(show.put()), S_OK);
    tv_stdptr<vynoldapi::NamedSlideShows> shows;
    tv_stdptr<vynoldapi::NamedSlideShow> named;
    int32_t id = 0, count = 0;
    slide(4)->getSlideId(&id);
    // Both elements get the id of slide 4: a named show may contain a slide twice, and the count
    // has to be 2.
    SAFEARRAY *ids = SafeArrayCreateVector(VT_I4, 0, 2);
    for (int32_t i = 0; i < 2; ++i)
        SafeArrayPutElement(ids, &i, &id);
    VARIANT list;
    list.vt = VT_ARRAY | VT_I4;
    list.parray = ids;
    show->get_NamedSlideShows(shows.put());
    ASSERT_EQ(shows->Add(zbase::tv_bstr(u"Twice").get(), list, named.put()), S_OK);
    // The variant only borrows the array, so it is destroyed once, here, after Add has read it.
    SafeArrayDestroy(ids);
    named->get_Count(&count);
    EXPECT_EQ(count, 2);
    show->put_RangeType(3);
    show->put_SlideShowName(zbase::tv_bstr(u"Twice").get());
    // Renaming the show must carry over to the settings that refer to it by name.
    named->put_Name(zbase::tv_bstr(u"Again").get());
    zbase::tv_bstr name;
    show->get_SlideShowName(name.put());
    EXPECT_EQ(name.toQString(), QStringLiteral("Again"));

    // Run hands out the window itself, so only the view has to be fetched before shown() can be
    // used.
    ASSERT_EQ(show->Run(window.put()), S_OK);
    view = static_cast<IKVynView *>(window->GetActiveShowView());
    EXPECT_EQ(shown(), 4);
    presentation->ExitSlideShow();

    EXPECT_EQ(named->Delete(), S_OK);
    // The object outlives the show it stood for, and a second deletion does nothing but say
    // S_FALSE.
    EXPECT_EQ(named->Delete(), S_FALSE);
    int32_t range = 0;
    show->get_RangeType(&range);
    // With the chosen show gone, the range goes back from 3, the named show, to 1, all slides.
    EXPECT_EQ(range, 1);
    presentation->undo().Undo(0, 1);
    shows->get_Count(&count);
    EXPECT_EQ(count, 1);
}

TEST_F(ShowTest, testProgramsStartOneAndEndIt)
{
    {
        // The inner block ends the life of the factory, and the show that it started must end with
        // it; the check after the block looks for that.
        vyncore_unit_test::PlayerCtrlFactory factory { tv_stdptr<IKPresentationInfo>(presentation) };
        EXPECT_FALSE(factory.playerControl());
        ASSERT_EQ(S_OK, factory.createPlayerCtrl());
        EXPECT_EQ(presentation->player(), factory.playerControl().get());
        int width = 0;
        presentation->showWindows()->activeWindow()->GetActiveShowView()->GetClientSize(&width, nullptr);
        EXPECT_EQ(1024, width);
    }
    EXPECT_FALSE(presentation->player());
}
