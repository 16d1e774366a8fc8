/*
 * Builds small slides in a presentation, lets SlideScene, SlideMorph, slideActions and shapeAt
 * work on them, and holds the results against expected pixels, shapes or actions. A test usually
 * adds shapes first, then effects through a timing operation that it stores, then makes a
 * generator and a scene of the finished slide; a later change needs a new scene to show in it.
 * Pictures after chosen steps are compared with paintSlide, which draws the slide as it lies, or
 * with other moments. Tests of the morph take two scenes apart and give a moment of each to
 * SlideMorph. Pictures mostly have one pixel per point, so places of shapes serve as pixel
 * positions too.
 */
#include "vyn/show/player/slide_scene.h"

#include "core/api/effect_formats.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/outline.h"
#include "core/drawing/picture_crop.h"
#include "core/edit/grouping.h"
#include "core/layer/paint_turn.h"
#include "core/drawing/scene_3d.h"
#include "core/markup/dml.h"
#include "core/store/trans_guard.h"
#include "core/text/marked_words.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/show/player/slide_morph.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFile>
#include <QPainter>

#include <cmath>

using zbase::tv_stdptr;

namespace {

// The helpers speak of the last shape because a new one goes to the end of the shape tree, which
// is also the top of the page. So an effect has to be added before the next shape is, or it lands
// on the wrong one.
struct SlideSceneTest : ShapesTest {
    /// Adds an effect to the last shape of the page.
    void animateLast(ISlideBase *page, KEzuEffect::Start start, int kind = KEzuEffect::Entrance, int preset = 1)
    {
        // The operation keeps the timing apart from the page: addPreset and setStart change only
        // what it holds, and the page gets the effect with store(). What addPreset returns is the
        // key by which find() reaches the new effect, here to set how it starts.
        VynShapeTree *tree = page->getShapeTree();
        KEzuOperation timing(page);
        const auto made = addPreset(&timing, tree->childAt(tree->childCount() - 1), *findEffectCatalogueEntry(kind, preset));
        timing.find(made.front())->setStart(start);
        timing.store();
    }
    drawing::AbstractShape *addBox(ISlideBase *page, double x, double y)
    {
        // Boxes are 100 wide and 80 high, so the middle lies 50 to the right of the given corner
        // and 40 below it. That is why a box at (20, 200) is looked at in pixel (70, 240) further
        // down.
        tv_stdptr<vynoldapi::Shapes> shapes;
        createShapes(presentation, page->getShapeTree(), shapes.put());
        tv_stdptr<vynoldapi::Shape> shape;
        EXPECT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), x, y, 100, 80, shape.put()));
        return page->getShapeTree()->childAt(page->getShapeTree()->childCount() - 1);
    }
    QImage morphed(const SlideMorph &morph, double progress)
    {
        // A new QImage has undefined pixels and nothing fills it here, so the morph has to paint
        // all of it, the ground as well. progress runs from 0, the first moment, to 1, the second
        // one.
        QImage image(size(), QImage::Format_RGB32);
        QPainter painter(&image);
        morph.paint(&painter, image.rect(), progress);
        return image;
    }
    /// Of the pixel that differs most. Layers that are joined round otherwise than one picture.
    static int difference(const QImage &a, const QImage &b)
    {
        // Pictures of different size count as 255 at once, which also keeps the loop from reading
        // beyond the smaller one. Otherwise i runs through the rows: in a picture 960 wide, i =
        // 970 is column 10 of row 1. The loop ends early at 255, as no channel can differ by more.
        int most = a.size() == b.size() ? 0 : 255;
        for (int i = 0; i < a.width() * a.height() && most < 255; ++i) {
            const QColor one = a.pixelColor(i % a.width(), i / a.width()), other = b.pixelColor(i % a.width(), i / a.width());
            most = std::max({ most, std::abs(one.red() - other.red()), std::abs(one.green() - other.green()), std::abs(one.blue() - other.blue()) });
        }
        return most;
    }
    /// One pixel for each point.
    QSize size() { return (getSlideSizeF(presentation->coreDocument()) / 20).toSize(); }
};

}

TEST_F(SlideSceneTest, linksFollowSlidesThatMoved)
{
    // The address begins with the number of the target, followed by its place and title. The
    // second newSlide puts another slide directly after the first one and so pushes the target
    // from place 2 to place 3. The address still says 2, yet it must lead to the same slide, so
    // the number decides; NEXT goes by the order and finds the added one.
    IPresentation *document = presentation->coreDocument();
    tv_stdptr<ISlide> target, added;
    ASSERT_EQ(S_OK, newSlide(document, 1, 12, target.put()));
    const QString place = QStringLiteral("%1,2,Answer").arg(numberOf(target.get()));
    auto *from = dynamic_cast<ISlide *>(slide());
    EXPECT_EQ(target.get(), slideOfAction(from, place));
    ASSERT_EQ(S_OK, newSlide(document, 1, 12, added.put()));
    EXPECT_EQ(target.get(), slideOfAction(from, place));
    EXPECT_EQ(added.get(), slideOfAction(from, QStringLiteral("-1,-1,NEXT")));
}

TEST_F(SlideSceneTest, buttonsOfOtherProgramsRunTheirMacro)
{
    // What makes the shape a button is the raw "control" part together with its name: the macro is
    // looked up as that name with _Click behind it. Without such a function there must be no
    // action at all, rather than one that leads nowhere.
    box(0, 0, 100, 100);
    drawing::AbstractShape *button = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    button->setNameValue(QStringLiteral("CommandButton1"));
    zav::RawParts parts;
    parts.append({ "control", {}, {}, zbase::byteSource("<p:control/>") });
    button->setRawParts(parts);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    EXPECT_TRUE(slideActions(slide(), &generator).empty()) << "there is no such macro";
    ASSERT_EQ(S_OK, setMacros(presentation->coreDocument(), QStringLiteral("function CommandButton1_Click() { }\n")));
    const std::vector<SlideAction> actions = slideActions(slide(), &generator);
    ASSERT_EQ(actions.size(), 1u);
    EXPECT_EQ(actions[0].kind, RunMacro);
    EXPECT_EQ(actions[0].address, "CommandButton1_Click");
}

TEST_F(SlideSceneTest, shapesAndWordsRunTheMacroOfTheirOwnSlide)
{
    // The macro belongs to the slide and not to the document, so the address must name the module
    // of the slide before the function. The same macro is set for the shape and for its words,
    // which gives two actions; textOf in the message tells which of them has the wrong address.
    ASSERT_EQ(S_OK, setMacros(slide(), QStringLiteral("function Hello() { }\n")));
    const auto shape = box(0, 0, 400, 100);
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_EQ(S_OK, shape->get_TextFrame(frame.put()));
    ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr("Hello").get()));
    zbase::tv_stdptr<vynoldapi::ActionSettings> ofShape, ofWords;
    ASSERT_EQ(S_OK, shape->get_ActionSettings(ofShape.put()));
    ASSERT_EQ(S_OK, text->get_ActionSettings(ofWords.put()));
    for (const auto &settings : { ofShape, ofWords }) {
        zbase::tv_stdptr<vynoldapi::ActionSetting> onClick;
        ASSERT_EQ(S_OK, settings->Item(SlideAction::OnClick, onClick.put()));
        ASSERT_EQ(S_OK, onClick->put_Action(RunMacro));
        ASSERT_EQ(S_OK, onClick->put_Run(zbase::tv_bstr("Hello").get()));
    }
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const std::vector<SlideAction> actions = slideActions(slide(), &generator);
    ASSERT_EQ(actions.size(), 2u);
    for (const SlideAction &action : actions)
        EXPECT_EQ(action.address, macroModuleOf(slide()) + ".Hello") << action.textOf;
}

TEST_F(SlideSceneTest, clicksReachWhatIsSeen)
{
    const auto last = [this] { return slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1); };
    // All shapes cover the same square from 0 to 100 points, so that only their order, outline and
    // fill decide which is hit. A clear one has no fill, and a click goes through it unless the
    // click begins something there.
    const auto addShape = [&](int type, bool isClear) {
        EXPECT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(type), 0, 0, 100, 100, tv_stdptr<vynoldapi::Shape>().put()));
        if (isClear)
            last()->setFill(drawing::Fill(drawing::FillNone));
        return last()->id();
    };
    constexpr int Rectangle = 1, Oval = 9;
    const unsigned picture = addShape(Rectangle, false), cover = addShape(Oval, false), label = addShape(Rectangle, true);
    EXPECT_EQ(S_OK, shapes->AddLine(0, 0, 100, 100, tv_stdptr<vynoldapi::Shape>().put()));
    const unsigned line = last()->id();
    // Given as the last argument of shapeAt, this action limits the search to shapes that lie
    // above its own, here above the lowest of the four.
    SlideAction sound;
    sound.shape = picture;
    const QPointF middle(1000, 1000), corner(60, 60);
    // Points are in twentieths of a point, so (1000, 1000) is the middle of the 100 point square.
    // (60, 60) lies in the rectangle but outside the oval: it is 940 from the middle in both
    // directions, about 1329 away, and the radius is 1000. (1500, 500) is some 35 points beside
    // the diagonal line and still finds it, as the rectangle around the line counts once the line
    // begins something. With the action given, a point where nothing above its shape is hit yields
    // 0.
    const struct { QPointF point; unsigned hidden, beginner; const SlideAction *above; unsigned found; } cases[] = {
        { middle, 0, 0, nullptr, cover }, { corner, 0, 0, nullptr, picture }, { middle, cover, 0, nullptr, picture },
        { middle, 0, label, nullptr, label }, { { 1500, 500 }, 0, line, nullptr, line }, { middle, 0, 0, &sound, cover }, { corner, 0, 0, &sound, 0 }, { middle, cover, 0, &sound, 0 },
    };
    // The two functions stand in for the scene and for the time line: one shape at most is hidden,
    // and one at most waits for a click. 0 fits no shape, so a case with 0 hides nothing or begins
    // nothing. The index of the case is printed when it fails.
    for (const auto &c : cases) {
        const auto isShown = [&](unsigned shape) { return shape != c.hidden; };
        const auto begins = [&](unsigned shape) { return shape == c.beginner; };
        EXPECT_EQ(c.found, shapeAt(dynamic_cast<ISlide *>(slide()), [&](unsigned) { return c.point; }, isShown, begins, c.above)) << &c - cases;
    }
}

TEST_F(SlideSceneTest, clicksFollowWhatMoves)
{
    // The path leads a quarter of the slide to the left. On a slide 960 wide, the middle of the
    // box goes from (450, 140) to (210, 140), and unmoved() has to lead from there back to (450,
    // 140). For the second box, which has no effect, the point must come back exactly as it was
    // given.
    constexpr int Left = 120;
    const unsigned moves = addBox(slide(), 400, 100)->id();
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::MotionPath, Left);
    const unsigned stays = addBox(slide(), 400, 300)->id();
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    const QPointF before(450, 140), after = before - QPointF(size().width() / 4.0, 0);
    EXPECT_LT((scene.unmoved(before, size(), {})(moves, 0) - before).manhattanLength(), 1);
    EXPECT_LT((scene.unmoved(after, size(), scene.allSteps())(moves, 0) - before).manhattanLength(), 1);
    EXPECT_EQ(after, scene.unmoved(after, size(), scene.allSteps())(stays, 0));
}

TEST_F(SlideSceneTest, layoutsMoveBeforeTheirSlides)
{
    // The layout is the page that the slide follows. Its box lies at 0 to 100 and that of the
    // slide at 200 to 300, so the pixels at x = 50 and x = 250 tell for each page alone whether
    // its box is seen.
    ISlideBase *layout = slide()->getFollowedSlide();
    zbase::tv_stdptr<vynoldapi::Shapes> above;
    createShapes(presentation, layout->getShapeTree(), above.put());
    zbase::tv_stdptr<vynoldapi::Shape> mark;
    ASSERT_EQ(S_OK, above->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 100, 100, mark.put()));
    box(200, 0, 100, 100);
    drawing::AbstractShape *onLayout = layout->getShapeTree()->childAt(layout->getShapeTree()->childCount() - 1);
    drawing::AbstractShape *onSlide = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    constexpr unsigned Same = 4711; // each page counts for itself
    // With equal numbers, a scene that looked shapes up by number alone would mix the two boxes
    // up. Only the count of pages above the slide, 1 for the layout and 0 for the slide, keeps
    // them apart in isShown().
    ASSERT_TRUE(onLayout->setId(Same) && onSlide->setId(Same));
    animateLast(layout, KEzuEffect::OnClick);
    animateLast(slide(), KEzuEffect::OnClick);

    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const QSize pixels = size();
    const auto shown = [&](const SlideScene &scene, const std::vector<PlayedStep> &played) {
        const QImage picture = scene.picture(played);
        const auto isThere = [&](int x) { return picture.pixelColor(x, 50) != QColor(Qt::white); };
        return std::make_pair(isThere(50), isThere(250));
    };
    using Both = std::pair<bool, bool>;
    // Both effects wait for a click, so there are two steps, and that of the layout comes first.
    // The third number of a played step is the time it has run; 9000 is long enough for the effect
    // to be over.
    const SlideScene scene(&generator, slide(), pixels, 1, true);
    ASSERT_EQ(scene.timeLine().stepCount(), 2);
    EXPECT_EQ(shown(scene, {}), Both(false, false));
    EXPECT_EQ(shown(scene, { { 0, 0, 9000 } }), Both(true, false));
    EXPECT_EQ(shown(scene, scene.allSteps()), Both(true, true));
    EXPECT_TRUE(scene.isShown(Same, { { 0, 0, 9000 } }, 1));
    EXPECT_FALSE(scene.isShown(Same, { { 0, 0, 9000 } }));

    // Now the effect of the slide starts after the one before it, and that one belongs to the
    // layout. Both therefore share one step, which still needs the click of the layout. The change
    // shows in a new scene only, as the first one took its time line when it was made.
    KEzuOperation timing(slide());
    timing.sequences[0].effects[0].setStart(KEzuEffect::AfterPrevious);
    timing.store();
    const SlideScene joined(&generator, slide(), pixels, 1, true);
    ASSERT_EQ(joined.timeLine().stepCount(), 1) << "goes on without a click";
    EXPECT_FALSE(joined.timeLine().beginsByItself());
    EXPECT_EQ(shown(joined, joined.allSteps()), Both(true, true));

    // Without the shapes of the layout, their effects are gone too. The effect of the slide then
    // has nothing before it to wait for, so the show of this slide begins by itself and the box of
    // the layout stays away.
    slide()->setDisplayMasterShapes(0);
    const SlideScene alone(&generator, slide(), pixels, 1, true);
    EXPECT_TRUE(alone.timeLine().beginsByItself());
    EXPECT_EQ(shown(alone, alone.allSteps()), Both(false, true));
}

TEST_F(SlideSceneTest, paragraphsBesideEmptyOnesComeWhole)
{
    box(50, 50, 300, 250);
    VynShapeTree *tree = slide()->getShapeTree();
    drawing::AbstractShape *shape = tree->childAt(tree->childCount() - 1);
    // Five paragraphs, of which the second and the fourth are empty. The effect goes by paragraph,
    // so each of those with letters has a picture of its own, and the pictures must join into
    // exactly what paintSlide draws.
    shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"MMM\r\rMMM\r\rMMM", 13, nullptr, 0);
    KEzuOperation timing(slide());
    addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::Entrance, 1), TextBuild::ByParagraph);
    timing.store();
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    // The first round deletes nothing. The second keeps 10 of the 13 characters, which cuts the
    // last MMM but leaves the paragraph mark before it, so the last paragraph is empty while the
    // stored timing still speaks of it.
    for (const int kept : { 13, 10 }) { // an emptied paragraph keeps its effect
        const TxBeanGCPRange last { kept, 13 - kept };
        if (last.length)
            shape->textFrame()->textstream()->DeleteText(&last, 1, 0, 0);
        const SlideScene scene(&generator, slide(), size(), 1, true);
        EXPECT_EQ(scene.picture(scene.allSteps()), paintSlide(&generator, slide(), size())) << kept;
    }
}

TEST_F(SlideSceneTest, nothingIsSeenOfTheNextLineHoweverTight)
{
    box(50, 50, 300, 250);
    VynShapeTree *tree = slide()->getShapeTree();
    drawing::AbstractShape *shape = tree->childAt(tree->childCount() - 1);
    auto *text = dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"MMM\rMMM\rMMM", 11, nullptr, 0);
    zbase::tv_stdptr<IKTextPara> lines;
    const TxBeanGCPRange all { 0, text->GetLength() }, second { 4, 4 };
    ASSERT_EQ(S_OK, text->GetTextParas(&all, 0, lines.put()));
    // Lines stand at 0.4 of their usual distance, so the letters of one reach into the next. A
    // paragraph that were merely cut out of the finished picture by its line would bring pieces of
    // its neighbours along.
    lines->SetLineSpacing(0.4f, 1);
    setInk(text, all, drawing::Color::fromQColor(Qt::black), TxMerge);
    // This has to follow the black for the whole text, which would otherwise cover it. The range
    // starts at character 4, after MMM and its paragraph mark, and takes the second paragraph with
    // its own mark, 4 characters.
    setInk(text, second, drawing::Color::fromQColor(Qt::red), TxMerge);
    KEzuOperation timing(slide());
    addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::Entrance, 1), TextBuild::ByParagraph);
    timing.store();
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    const auto redIn = [](const QImage &image) {
        int red = 0;
        for (int i = 0; i < image.width() * image.height(); ++i)
            red += image.pixelColor(i % image.width(), i / image.width()).hsvSaturation() > 200 && qRed(image.pixel(i % image.width(), i / image.width())) > 200;
        return red;
    };
    std::vector<PlayedStep> steps = scene.allSteps();
    // The picture of the whole slide shows first that there is red to be found at all; without
    // that, the last check would hold for an empty picture too. The limit of 100 leaves room for
    // edges of letters, which blend otherwise when they come from several layers.
    const QImage whole = paintSlide(&generator, slide(), size());
    EXPECT_GT(redIn(whole), 50);
    EXPECT_LT(difference(whole, scene.picture(steps)), 100);
    ASSERT_EQ(4u, steps.size()); // the box comes first
    // Left are the steps of the box and of the first paragraph. Not a single red pixel may have
    // joined what was there before any step, although the red line reaches into the place of the
    // first one.
    steps.resize(2);
    EXPECT_EQ(redIn(scene.picture({})), redIn(scene.picture(steps)));
}

TEST_F(SlideSceneTest, shapesStayAboveAPlayingFilm)
{
    QFile file(program.file("film.mp4"));
    file.open(QIODevice::WriteOnly);
    // The file need not hold a film that can be played: the scene gets its pictures from the
    // MediumLooks function, and AddMediaObject needs only something to insert.
    file.write(QByteArray::fromHex("0000000C66747970") + "isom" + QByteArray::fromHex("000000086D6F6F76")); // nothing in it
    file.close();
    box(150, 150, 100, 100);
    ISlideBase *const pages[] = { slide()->getFollowedSlide(), slide() };
    // The film lies on the layout in the first round and on the slide in the second. The box is on
    // the slide and has to stay above it in both; on the slide itself this takes the ZOrder call,
    // as the film was added after the box.
    for (ISlideBase *page : pages) {
        zbase::tv_stdptr<vynoldapi::Shapes> those;
        createShapes(presentation, page->getShapeTree(), those.put());
        zbase::tv_stdptr<vynoldapi::Shape> film;
        ASSERT_EQ(S_OK, those->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 100, 100, 200, 200, film.put()));
        film->ZOrder(oldapi::ZavZOrderCmd(1)); // behind the box
        // A medium is known by its shape together with the count of pages above the slide, as
        // numbers of shapes may occur on both pages. The layout film stays in the second round,
        // but the function below gives it no picture then.
        const unsigned number = mediumNumber(getCoreShapeOfApiShape(film.get())->id(), page == slide() ? 0 : 1);
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene scene(&generator, slide(), size(), 1, true);
        QImage red(4, 4, QImage::Format_RGB32);
        red.fill(Qt::red);
        const QImage still = scene.picture({}), playing = scene.picture({}, [&](unsigned medium) { return medium == number ? MediumLook { red, true } : MediumLook(); });
        // Places are given for a slide of 960 by 540 and converted to pixels. The film reaches
        // from 100 to 300 and the box from 150 to 250, both ways: (120, 120) is film alone, (200,
        // 200) is the box above it, and (320, 120) is beside the film.
        const auto at = [&](double x, double y) { return QPoint(int(x * size().width() / 960), int(y * size().height() / 540)); };
        EXPECT_EQ(playing.pixelColor(at(120, 120)), QColor(Qt::red));
        EXPECT_NE(still.pixelColor(at(120, 120)), QColor(Qt::red));
        EXPECT_EQ(playing.pixelColor(at(200, 200)), still.pixelColor(at(200, 200))) << "the box";
        EXPECT_EQ(playing.pixelColor(at(320, 120)), still.pixelColor(at(320, 120))) << "beside it";
        EXPECT_EQ(getCoreShapeOfApiShape(film.get()), mediumOfSlide(slide(), number));

        // With this tag, the picture is fitted into its frame instead of stretched over it. One of
        // 8 by 4 in a frame of 200 by 200 gets 200 wide and 100 high and lies from 150 to 250, so
        // (120, 120) is above it and (120, 200) is in it.
        zbase::tv_stdptr<IKTags> tags;
        getCoreShapeOfApiShape(film.get())->GetTags(tags.put(), 1);
        tags->setValue("ZAV_CLOUD_RESOURCE_LINK_SID", "1");
        const SlideScene fitted(&generator, slide(), size(), 1, true);
        const QImage wide = fitted.picture({}, [&](unsigned medium) { return medium == number ? MediumLook { red.scaled(8, 4), true } : MediumLook(); });
        EXPECT_NE(wide.pixelColor(at(120, 120)), QColor(Qt::red)) << "above the film";
        EXPECT_EQ(wide.pixelColor(at(120, 200)), QColor(Qt::red));
    }
}

TEST_F(SlideSceneTest, whatIsCroppedFromFilmsIsNeverSeen)
{
    QFile file(program.file("film.mp4"));
    file.open(QIODevice::WriteOnly);
    file.write(QByteArray::fromHex("0000000C66747970") + "isom" + QByteArray::fromHex("000000086D6F6F76"));
    file.close();
    // The upper 0.3 of each film picture is cropped. In the picture of 200 rows these are the 60
    // blue ones, so any blue in a result comes from what should stay hidden, and the red rest has
    // to fill the frame.
    constexpr double Cropped = 0.3;
    QImage picture(200, 200, QImage::Format_RGB32); // a name stands in the upper part
    picture.fill(Qt::red);
    QPainter(&picture).fillRect(QRectF(0, 0, 200, 200 * Cropped), Qt::blue);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const QImage empty = paintSlide(&generator, slide(), size());
    // The changes add up, as all cases work on the same film: it is still turned when it gets
    // round, and turned, round and with its shadow when it goes into the group. The rectangle case
    // on the whole slide changes only the playback.
    const struct {
        const char *name;
        std::function<void(vynoldapi::Shape *)> change;
        bool fillsScreen = false;
    } cases[] = { { "plain", [](auto *) {} }, { "on the whole slide", [](auto *) {}, true }, { "turned", [](vynoldapi::Shape *film) { film->put_Rotation(30); } },
        { "round, with a shadow and a line", [](vynoldapi::Shape *film) {
             constexpr int Oval = 9, Below = 21;
             film->put_AutoShapeType(oldapi::ZavAutoShapeType(Oval));
             tv_stdptr<vynoldapi::ShadowFormat> shadow;
             film->get_Shadow(shadow.put());
             shadow->put_Type(oldapi::ZavShadowType(Below));
             tv_stdptr<vynoldapi::LineFormat> line;
             film->get_Line(line.put());
             line->put_Weight(5);
         } }, { "in a group", [this](auto *) {
             box(400, 100, 50, 50);
             // The box was added just now, so the film is the shape before the last one. The
             // numbers given to range() count from 1, which makes the two shapes last - 1 and
             // last.
             const int last = slide()->getShapeTree()->childCount();
             EXPECT_EQ(S_OK, range({ last - 1, last })->Group(tv_stdptr<vynoldapi::Shape>().put()));
         } } };
    tv_stdptr<vynoldapi::Shape> film;
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 100, 100, 200, 200, film.put()));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(film.get());
    drawing::Fill face = shape->picture();
    face.setSourceRectangle({ 0, Cropped, 0, 0 });
    shape->setPicture(face);
    for (const auto &c : cases) {
        c.change(film.get());
        KMovieInformation playback;
        playback.fillsScreen = c.fillsScreen;
        KEzuOperation timing(slide());
        setMediaPlayback(timing, shape->id(), true, playback, 1000);
        timing.store();
        const MediumLooks looks = [&](unsigned medium) { return medium == shape->id() ? MediumLook { picture, true } : MediumLook(); };
        const SlideScene scene(&generator, slide(), size(), 1, true);
        // Starts as the slide without the film, in place of the next slide of a show. The film is
        // then drawn alone onto it, so both ways of painting, picture() and paintFilms(), go
        // through the same count.
        QImage next = empty;
        QPainter painter(&next);
        scene.paintFilms(&painter, {}, looks);
        painter.end();
        for (const QImage &seen : { scene.picture({}, looks), next }) {
            int blue = 0, red = 0;
            for (int y = 0; y < seen.height(); ++y) {
                for (int x = 0; x < seen.width(); ++x) {
                    // The two limits differ on purpose. A slight tint of blue counts already, as
                    // smoothing at the cropped edge could mix some of the hidden rows in, whereas
                    // red has to be almost pure.
                    const QColor color = seen.pixelColor(x, y);
                    blue += color.blue() > color.green() + 20;
                    red += color.red() > color.green() + 200;
                }
            }
            EXPECT_EQ(blue, 0) << c.name;
            // On a slide of 960 by 540 this asks for more than 20736 red pixels. The film covers
            // 40000 of them, or about 31400 when it is round, so it must really be seen and not
            // just have lost its blue along with everything else.
            EXPECT_GT(red, size().width() * size().height() / 25) << c.name;
        }
    }
}

TEST_F(SlideSceneTest, filmsMayFillTheSlideAndHiddenSoundsAreOnlyHeard)
{
    const auto add = [&](const char *name, const QByteArray &bytes, const KMovieInformation &playback) {
        QFile file(program.file(name));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        zbase::tv_stdptr<vynoldapi::Shape> medium;
        EXPECT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 100, 100, 200, 200, medium.put()));
        const unsigned id = getCoreShapeOfApiShape(medium.get())->id();
        KEzuOperation timing(slide());
        // Playback is written for this one shape and stored at once, so each further call of add
        // works on a page that has the timing of the media before it. Scenes made earlier don't
        // know the new medium.
        setMediaPlayback(timing, id, playback.fillsScreen, playback, 1000);
        timing.store();
        return id;
    };
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const QImage empty = paintSlide(&generator, slide(), size());
    KMovieInformation hidden, whole;
    hidden.isHidden = whole.fillsScreen = true;
    const unsigned sound = add("a.wav", "RIFF\x24\1\1\1WAVEfmt ", hidden);
    const SlideScene heard(&generator, slide(), size(), 1, true);
    // The sound plays here and has no picture. As it is hidden, not even its icon may appear, and
    // the result must equal the slide as it was before the sound came, to the pixel.
    EXPECT_EQ(heard.picture({}, [](unsigned) { return MediumLook { {}, true }; }), empty);

    const unsigned film = add("film.mp4", QByteArray::fromHex("0000000C66747970") + "isom" + QByteArray::fromHex("000000086D6F6F76"), whole);
    const SlideScene scene(&generator, slide(), size(), 1, true);
    QImage red(16, 9, QImage::Format_RGB32);
    red.fill(Qt::red);
    bool plays = true;
    // Takes plays by reference, so the same function tells of the running film first and of the
    // ended one after plays has become false. The sound counts as playing all the time and must
    // not get in the way of the film.
    const MediumLooks looks = [&](unsigned medium) { return medium == film ? MediumLook { red, plays } : MediumLook { {}, medium == sound }; };
    // Two pixels from the right edge and half way down, far outside the frame of the film, which
    // ends at 300. Red here means that the film fills the slide and not just its own place.
    const QPoint corner(size().width() - 2, size().height() / 2);
    QRectF place;
    EXPECT_EQ(scene.picture({}, looks).pixelColor(corner), QColor(Qt::red));
    EXPECT_EQ(scene.mediumAt(corner, {}, looks, &place), film);
    QImage next(size(), QImage::Format_RGB32);
    next.fill(Qt::green);
    QPainter painter(&next);
    // Over another slide, the film goes back to its own frame: the corner keeps its green, while
    // the middle of the frame, (200, 200), is red. picture() and paintFilms() thus treat the same
    // setting differently.
    scene.paintFilms(&painter, {}, looks);
    EXPECT_EQ(next.pixelColor(corner), QColor(Qt::green)) << "it goes on over the next slide, but not all of it";
    EXPECT_EQ(next.pixelColor(size().width() * 200 / 960, size().height() * 200 / 540), QColor(Qt::red));
    plays = false;
    // Once the film has stopped, it gives the slide free again, and mediumAt() no longer finds it
    // in the corner. A click there reaches the slide and not the film.
    EXPECT_EQ(scene.picture({}, looks).pixelColor(corner), QColor(Qt::white)) << "the slide comes back";
    EXPECT_EQ(scene.mediumAt(corner, {}, looks, &place), 0u);
}

TEST_F(SlideSceneTest, otherFillsLeaveChartsAsTheyAre)
{
    zbase::tv_stdptr<vynoldapi::Shape> chart;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 100, 100, 300, 200, true, chart.put()));
    constexpr int FillColor = 54;
    // The effect gives a shape another fill, which a chart must not take over. So the picture
    // after the effect has to match the slide as it lies, apart from 2 levels that come from
    // joining layers.
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, FillColor);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    ASSERT_EQ(scene.timeLine().stepCount(), 1);
    EXPECT_LE(difference(scene.picture(scene.allSteps()), paintSlide(&generator, slide(), size())), 2) << "lines that let the page through are rounded twice";
}

TEST_F(SlideSceneTest, otherFillsLeaveTheTextOfGroups)
{
    // Two boxes with white letters, grouped afterwards, so the effect is set for the group and has
    // to reach the fill of its members. Their text must not be painted over by that.
    for (const float left : { 100.f, 300.f }) {
        box(left, 100, 150, 100);
        VynShapeTree *tree = slide()->getShapeTree();
        tree->childAt(tree->childCount() - 1)->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"MMM", 3, nullptr, 0);
    }
    const int last = slide()->getShapeTree()->childCount();
    zbase::tv_stdptr<vynoldapi::Shape> group;
    ASSERT_EQ(S_OK, range({ last - 1, last })->Group(group.put()));
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, 54);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    const QImage before = scene.picture({}), after = scene.picture(scene.allSteps());
    // This pixel lies 10 points inside the left box, away from the letters in its middle, and so
    // shows the fill alone. Pure white is counted in the same box afterwards: the new fill must be
    // there and the letters still on it.
    EXPECT_NE(before.pixelColor(110, 110), after.pixelColor(110, 110));
    int letters = 0;
    for (int y = 110; y < 190; ++y) {
        for (int x = 110; x < 240; ++x)
            letters += after.pixelColor(x, y) == QColor(Qt::white);
    }
    EXPECT_GT(letters, 20);
}

TEST_F(SlideSceneTest, shapesWithoutFillOrLineGetOne)
{
    constexpr int FillColor = 54, LineColor = 60;
    for (const int preset : { FillColor, LineColor }) {
        const auto shape = box(100, 100, 100, 100);
        drawing::AbstractShape *model = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
        // Neither fill nor line, so nothing of the shape is seen before the effect, which the
        // check of the white middle confirms. The effect has to give it a look that it never had,
        // instead of changing one.
        model->setFill(drawing::Fill(drawing::FillNone));
        drawing::Outline line;
        line.setFill(drawing::Fill(drawing::FillNone));
        model->setOutline(line);
        animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, preset);
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene scene(&generator, slide(), size(), 1, true);
        const QImage before = scene.picture({}), after = scene.picture(scene.allSteps());
        const auto isChanged = [&](int x) { return before.pixelColor(x, 150) != after.pixelColor(x, 150); };
        EXPECT_EQ(QColor(Qt::white), before.pixelColor(150, 150));
        // The middle changes only when the effect is about the fill. The edge at 100 changes with
        // both effects; since a line lies across it, pixel 99 may be the one that shows it. At 95
        // nothing may happen, so neither fill nor line spreads.
        EXPECT_EQ(preset == FillColor, isChanged(150));
        EXPECT_TRUE(isChanged(100) || isChanged(99));
        EXPECT_FALSE(isChanged(95));
        shape->Delete();
    }
}

TEST_F(SlideSceneTest, solidShapesStaySolidInOtherColours)
{
    constexpr int Cube = 14, FillColor = 54;
    for (const bool isFilled : { true, false }) {
        tv_stdptr<vynoldapi::Shape> shape;
        ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(Cube), 100, 100, 100, 100, shape.put()));
        drawing::AbstractShape *cube = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
        if (!isFilled)
            cube->setFill(drawing::Fill(drawing::FillNone));
        animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, FillColor);
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene scene(&generator, slide(), size(), 1, true);
        const QImage shown = scene.picture(scene.allSteps());
        // The expected picture is the same cube with the colour set directly. This has to wait
        // until the scene has given its picture, as the slide itself is changed here; paintSlide
        // then draws it without its effect.
        cube->setFill(drawing::Fill(drawing::Color(drawing::Color::Accent2)));
        const QImage chosen = paintSlide(&generator, slide(), size());
        // One point on each face that is seen. The faces of a cube have different shades of the
        // one fill, so a single flat colour over all of it would fail on at least some of them,
        // with a fill before the effect or without one.
        const QPoint front(140, 160), lid(150, 110), side(190, 150);
        for (const QPoint &face : { front, lid, side })
            EXPECT_EQ(chosen.pixelColor(face), shown.pixelColor(face)) << isFilled << face.x();
        shape->Delete();
    }
}

TEST_F(SlideSceneTest, numbersCountUp)
{
    box(100, 100, 500, 100);
    drawing::AbstractShape *shape = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    auto *text = shape->makeTextFrame()->ensureTextStream();
    text->InsertText(0, 0, u"Sold: 8,000.0 now", 17, nullptr, 0);
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Entrance, 153);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    // The time depends on the number in the text: its four digits before the point make 3000. Half
    // of that is then taken as the moment at which some other number stands there.
    EXPECT_EQ(scene.timeLine().duration(0, 0), 3000) << "four digits";
    const QImage half = scene.picture({ { 0, 0, 1500 } }), end = scene.picture(scene.allSteps());
    QRect changed;
    int light = 0; // pixels of letters
    // Collects the pixels that differ between half way and the end. Their rectangle must be
    // narrower than 80, so the words around the number keep their places, and more than 10 of them
    // must be light half way, so digits are shown there and not a gap.
    for (int y = 0; y < end.height(); ++y) {
        for (int x = 0; x < end.width(); ++x) {
            if (half.pixel(x, y) == end.pixel(x, y))
                continue;
            changed |= QRect(x, y, 1, 1);
            light += qGray(half.pixel(x, y)) > 200;
        }
    }
    EXPECT_LT(changed.width(), 80) << "the words beside it stay";
    EXPECT_GT(light, 10) << "another number stands there";
}

TEST_F(SlideSceneTest, whatGrowsStaysSharp)
{
    box(300, 200, 300, 100);
    slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1)->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"MWMWMW", 6, nullptr, 0);
    constexpr int Grow = 59;
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, Grow);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    // Around the middle of the box, (450, 250), which stays in place while the box grows. The
    // rectangle holds letters but none of the edges of the box, whose contrast would count as
    // well.
    const QRect text(390, 235, 120, 30);
    // Adds up the squares of the steps between neighbours in a row. Sharp letters have few but
    // large steps and blurred ones many small ones, so the sum is larger for the sharp picture of
    // the same letters.
    const auto contrast = [](const QImage &picture) {
        double sum = 0;
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 1; x < picture.width(); ++x)
                sum += std::pow(qGray(picture.pixel(x, y)) - qGray(picture.pixel(x - 1, y)), 2);
        }
        return sum;
    };
    // The small picture, stretched to one and a half of its size, is what the scene would show
    // without larger parts. The same area is cut from the grown picture around the same middle,
    // and it must have at least a fifth more contrast.
    const QImage blown = scene.picture({}).copy(text).scaled(text.size() * 3 / 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const QPoint middle = text.center();
    const QImage grown = scene.picture(scene.allSteps()).copy(QRect(middle - QPoint(blown.width() / 2, blown.height() / 2), blown.size()));
    EXPECT_GT(contrast(grown), 1.2 * contrast(blown));
}

// A stranger's slide may have thousands of them, each as large as itself.
TEST_F(SlideSceneTest, picturesOfWhatMovesFitIntoMemory)
{
    constexpr int Many = 50, Grow = 59, Room = 30, MostPages = 40;
    const QSize page = size();
    // The limit holds for the whole program, so the old one is kept and set again at the end. It
    // is put in pages here, 30 times the pixels of the slide, while the 50 shapes would need 50
    // pages even without larger pictures.
    const double usual = std::exchange(mostPixelsOfParts, double(Room) * page.width() * page.height());
    KEzuOperation timing(slide());
    // All effects go into one operation that is stored once after the loop. Each starts with its
    // own click, so there are as many steps as shapes, which the check of the steps relies on.
    for (int i = 0; i < Many; ++i) {
        box(0, 0, page.width(), page.height());
        VynShapeTree *tree = slide()->getShapeTree();
        timing.find(addPreset(&timing, tree->childAt(tree->childCount() - 1), *findEffectCatalogueEntry(KEzuEffect::Emphasis, Grow)).front())->setStart(KEzuEffect::OnClick);
    }
    timing.store();
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const auto pagesOf = [&page](const QImage &picture) { return double(picture.width()) * picture.height() / page.width() / page.height(); };
    const SlideTimeLine line(slide());
    std::vector<QRectF> places;
    double pages = 0;
    for (const SlidePart &part : takeSlideApart(&generator, slide(), page, 1, line.objects(), &places, {}))
        pages += pagesOf(part.image);
    // Somewhat more than the limit is accepted, but not the 50 pages that the shapes would take.
    // The lower bound of 20 makes sure that the room is used, and not that everything is made tiny
    // to be within it.
    EXPECT_LT(pages, MostPages);
    EXPECT_GT(pages, MostPages / 2);
    const SlideScene scene(&generator, slide(), page, 1, true);
    pages = 0;
    for (const SlideMoment::Shape &shape : scene.apart(&generator)->moment({}).shapes)
        pages += pagesOf(shape.picture);
    EXPECT_LT(pages, MostPages);
    std::vector<PlayedStep> played;
    const std::vector<PlayedStep> steps = scene.allSteps();
    ASSERT_EQ(size_t(Many), steps.size());
    // eachLook() goes through the steps once and hands over the looks after each of them. They
    // must be the same as those that looks() finds anew for the steps so far; played grows by one
    // step in each call, so the third call compares with the first three.
    line.eachLook(steps, places, [&](const std::vector<ObjectLook> &looks) {
        played.push_back(steps[played.size()]);
        EXPECT_TRUE(looks == line.looks(played, places)) << played.size();
    });
    mostPixelsOfParts = usual;
}

TEST_F(SlideSceneTest, nothingIsMadeSharperOnceTheAudienceHasWaited)
{
    constexpr int Grow = 59;
    box(100, 100, 500, 100);
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, Grow);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideTimeLine line(slide());
    std::vector<QRectF> places;
    // The flags choose the objects to take. An empty list means all of the slide, which gives two
    // parts here: the still ground and the box that grows.
    const auto countOf = [&](const std::vector<bool> &only) { return takeSlideApart(&generator, slide(), size(), 1, line.objects(), &places, only).size(); };
    const std::vector<bool> grown(line.objects().size(), true);
    EXPECT_EQ(1u, countOf(grown));
    // Inside this turn, what was asked for by flags is left out, since those pictures only make
    // things sharper. The slide itself must come all the same, as nothing could be shown without
    // it.
    PaintTurn(PaintTurn::Endless, 0).run([&] {
        EXPECT_EQ(0u, countOf(grown));
        EXPECT_EQ(2u, countOf({})) << "the slide and what moves on it";
    });
}

TEST_F(SlideSceneTest, fontsChange)
{
    box(100, 100, 500, 100);
    auto *text = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1)->makeTextFrame()->ensureTextStream();
    text->InsertText(0, 0, u"iiiiMMMM", 8, nullptr, 0);
    constexpr int ChangeFont = 55;
    animateLast(slide(), KEzuEffect::OnClick, KEzuEffect::Emphasis, ChangeFont);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene scene(&generator, slide(), size(), 1, true);
    EXPECT_GT(difference(scene.picture({}), scene.picture(scene.allSteps())), 100);
}

/// Else a show would leave out frames.
TEST_F(SlideSceneTest, whatLooksOtherwiseIsNotAlike)
{
    box(100, 100, 300, 100);
    drawing::AbstractShape *shape = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Sold: 800", 9, nullptr, 0);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    int moving = 0;
    // Tries every preset of the catalogue on the same shape. The operation is never stored but
    // handed to the scene as its time line, so the slide stays without effects and no preset sees
    // the one before it. A quarter of the size saves time. The text has a number in it so that
    // effects on numbers have something to change.
    for (const EffectCatalogueEntry &preset : effectCatalogue()) {
        KEzuOperation timing(slide());
        addPreset(&timing, shape, preset);
        const SlideScene scene(&generator, slide(), size() / 4, 0.25, SlideTimeLine(slide(), timing));
        // Five moments of each effect, within its first 2000. An effect of 500 is looked at in
        // steps of 100, and one of 3000 in steps of 400; one without duration gets no round at
        // all, as its first moment would already lie behind its end.
        const double length = std::min(scene.timeLine().duration(0, 0), 2000.0);
        const double step = std::max(length / 5, 1.0);
        for (double time = step; time <= length; time += step) {
            const std::vector<PlayedStep> before { { 0, 0, time - step } }, now { { 0, 0, time } };
            const bool isOther = scene.picture(before) != scene.picture(now);
            moving += isOther;
            // Only one direction counts. Calling different pictures alike would drop a frame,
            // whereas calling equal ones different merely paints once too often, so that is
            // allowed.
            EXPECT_FALSE(isOther && scene.areAlike(before, now)) << preset.kind << '/' << preset.number << " at " << time;
        }
    }
    // Without this the loop could pass while no picture ever changed, for example when the effects
    // didn't play at all.
    EXPECT_GT(moving, 200);
}

TEST_F(SlideSceneTest, lettersComeInTheOrderOfReading)
{
    const QString hebrew = QString::fromUtf8("\u05e9\u05dc\u05d5\u05dd\u05e2\u05d5\u05dc\u05dd");
    // Hebrew is read from the right, so its first letter is the rightmost one. The bent texts are
    // there because their letters no longer stand side by side on a straight line and still have
    // to come in the same order.
    const struct {
        QString text;
        int bend;
        bool fromRight;
    } cases[] = { { "NUMBERS", 0, false }, { hebrew, 0, true }, { "NUMBERS", drawing::TextFadeRight, false }, { "NUMBERS", drawing::TextWave1, false } };
    for (const auto &c : cases) {
        const auto shape = box(100, 100, 500, 150);
        drawing::AbstractShape *model = getCoreShapeOfApiShape(shape.get());
        auto *text = model->makeTextFrame();
        text->ensureTextStream()->InsertText(0, 0, wstr(c.text), c.text.size(), nullptr, 0);
        if (const auto bend = drawing::PresetShapeType(c.bend))
            text->setTxWarpGeometry(std::make_shared<drawing::Geometry2D>(bend), bend);
        KEzuOperation timing(slide());
        const auto made = addPreset(&timing, model, *findEffectCatalogueEntry(KEzuEffect::Entrance, 1));
        setTextUnit(timing.find(made.front()), KEzuEffect::ByLetter);
        timing.store();
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene scene(&generator, slide(), size(), 1, true);
        // White letters on a dark shape.
        const auto letters = [](const QImage &image) {
            // The rectangle around all light pixels. The search stays 5 inside the shape, which
            // reaches from 100 to 600 and from 100 to 250, so the white page beside it isn't taken
            // for a letter.
            QRect all;
            for (int y = 105; y < 245; ++y) {
                for (int x = 105; x < 595; ++x) {
                    if (qGray(image.pixel(x, y)) > 200)
                        all |= QRect(x, y, 1, 1);
                }
            }
            return all;
        };
        const QRect all = letters(paintSlide(&generator, slide(), size())), end = letters(scene.picture(scene.allSteps()));
        // After half of the time about half of the letters are there. If the whole text is 200
        // wide, 50 to 150 pass, as letters differ in width. The edge where reading starts must
        // already be where it is in the end, which a text that comes from the wrong side or from
        // its middle fails.
        const QRect half = letters(scene.picture({ { 0, 0, scene.timeLine().duration(0, 0) / 2 } }));
        EXPECT_EQ(all, end) << qPrintable(c.text) << c.bend;
        EXPECT_NEAR(half.width(), all.width() / 2, all.width() / 4) << qPrintable(c.text) << c.bend;
        EXPECT_EQ(c.fromRight ? all.right() : all.left(), c.fromRight ? half.right() : half.left()) << qPrintable(c.text) << c.bend;
        shape->Delete();
    }
}

TEST_F(SlideSceneTest, lettersComeWithAllThatReachesOutOfTheirLine)
{
    const struct {
        const char *lines;
        drawing::TextVerticalType direction;
    } cases[] = { { "ÅÅÅ\vÅÅÅ", drawing::TextVerticalType::Horizontal }, { "हिन्दी\vहिन्दी", drawing::TextVerticalType::Horizontal }, { "ÅÅÅ\vÅÅÅ", drawing::TextVerticalType::Turned270 } };
    const auto redIn = [](const QImage &image) {
        int red = 0;
        for (int i = 0; i < image.width() * image.height(); ++i) {
            const QColor color = image.pixelColor(i % image.width(), i / image.width());
            red += color.red() > 200 && color.green() < 100 && color.blue() < 100;
        }
        return red;
    };
    for (const auto &c : cases) {
        const auto shape = box(50, 50, 300, 250);
        drawing::AbstractShape *model = getCoreShapeOfApiShape(shape.get());
        auto *text = dynamic_cast<KTextStreamBase *>(model->makeTextFrame()->ensureTextStream());
        model->textFrame()->setVerticalType(c.direction);
        const QString lines = QString::fromUtf8(c.lines);
        text->InsertText(0, 0, wstr(lines), lines.size(), nullptr, 0);
        // Both lines have the same letters with a line break between them, so the second one
        // starts one character after the half. For the 7 characters of the first case this is
        // character 4, with a length of 3.
        const TxBeanGCPRange all { 0, text->GetLength() }, second { lines.size() / 2 + 1, lines.size() / 2 };
        zbase::tv_stdptr<IKTextPara> para;
        ASSERT_EQ(S_OK, text->GetTextParas(&all, 0, para.put()));
        // The narrow lines make the rings and signs above the second line reach into the first. A
        // letter that is cut at the height of its line would lose them, or would bring them too
        // early with the line above.
        para->SetLineSpacing(0.6f, 1);
        setInk(text, all, drawing::Color::fromQColor(Qt::black), TxMerge);
        setInk(text, second, drawing::Color::fromQColor(Qt::red), TxMerge);
        KEzuOperation timing(slide());
        const auto made = addPreset(&timing, model, *findEffectCatalogueEntry(KEzuEffect::Entrance, 1));
        setTextUnit(timing.find(made.front()), KEzuEffect::ByLetter);
        timing.store();
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene scene(&generator, slide(), size(), 1, true);
        const QImage whole = paintSlide(&generator, slide(), size());
        EXPECT_GT(redIn(whole), 20) << c.lines;
        EXPECT_LT(difference(whole, scene.picture(scene.allSteps())), 100) << c.lines;
        // One moment before half of the time, all letters of the first line have come and none of
        // the second. Not one red pixel may be there yet, although red marks reach into the first
        // line.
        EXPECT_EQ(0, redIn(scene.picture({ { 0, 0, scene.timeLine().duration(0, 0) / 2 - 1 } }))) << c.lines;
        shape->Delete();
    }
}

TEST_F(SlideSceneTest, textWithALookOfItsShapeWaitsForItsTurn)
{
    // The shadow and the turned camera belong to the shape, but a text box without fill shows them
    // on its letters. The text therefore can't be drawn apart from its shape, and this is tried
    // with both looks.
    for (const bool isTurned : { false, true }) {
        tv_stdptr<vynoldapi::Shape> shape;
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 300, 300, 100, shape.put()));
        drawing::AbstractShape *model = getCoreShapeOfApiShape(shape.get());
        model->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"MMM\rMMM", 7, nullptr, 0);
        if (isTurned) {
            drawing::Scene3D turned;
            turned.setCameraType(drawing::CameraIsometricTopUp);
            model->setScene3D(turned);
        } else {
            tv_stdptr<oldapi::ZavShadowFormat> shadow;
            ASSERT_EQ(S_OK, shape->get_Shadow(shadow.put()));
            ASSERT_EQ(S_OK, shadow->put_Visible(oldapi::zavTrue));
        }
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const QImage all = paintSlide(&generator, slide(), size());
        KEzuOperation timing(slide());
        addPreset(&timing, model, *findEffectCatalogueEntry(KEzuEffect::Entrance, 1), TextBuild::ByParagraph);
        timing.store();
        const SlideScene scene(&generator, slide(), size(), 1, true);
        // Adds up how far all pixels are from white. At the start the sum must be exactly 0, so
        // not even a shadow gives the waiting paragraphs away; at the end it may differ by a
        // twentieth from the slide as it lies.
        const auto ink = [](const QImage &image) {
            int dark = 0;
            for (int i = 0; i < image.width() * image.height(); ++i)
                dark += 255 - qGray(image.pixel(i % image.width(), i / image.width()));
            return dark;
        };
        EXPECT_EQ(0, ink(scene.picture({}))) << isTurned;
        EXPECT_NEAR(ink(all), ink(scene.picture(scene.allSteps())), ink(all) / 20) << isTurned;
        shape->Delete();
    }
}

TEST_F(SlideSceneTest, diagramsStayAsTheyAreWhenTheirShapesCame)
{
    zbase::tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, made.put()));
    auto *diagram = dynamic_cast<drawing::GroupShape *>(getCoreShapeOfApiShape(made.get()));
    ASSERT_TRUE(diagram && diagram->childCount() > 1);
    KEzuOperation timing(slide());
    // The effect is meant for one shape within the diagram, not for the diagram itself. So the
    // target names the diagram by its number and the shape by the name it has in the data of the
    // diagram.
    EffectTarget target { diagram->id() };
    target.graphic = { "p:graphicEl" };
    target.graphic.add({ "a:dgm" }).set("id", dml::diagramOrigin(diagram->childAt(0))->name).set("bldStep", "sp");
    timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 1), target));
    timing.store();
    drawing::Scene3D turned;
    turned.setCameraType(drawing::CameraIsometricTopUp);
    // The timing was stored once and holds for both rounds; fill and scene change on the diagram
    // itself, so a new SlideScene is needed in each. Turned in space, the members have to be drawn
    // together with the surface on which they lie.
    for (const drawing::Scene3D &scene : { drawing::Scene3D(), turned }) {
        diagram->setFill(drawing::Fill(drawing::Color::fromRgb(0xCCC0DA)));
        diagram->setScene3D(scene);
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene shown(&generator, slide(), size(), 1, true);
        const QImage end = shown.picture(shown.allSteps()), all = paintSlide(&generator, slide(), size());
        // Counts the pixels that differ clearly, since single ones at edges may do so when layers
        // are joined. The check after it makes sure that the effect hid something at first, or the
        // first check would prove nothing.
        int others = 0;
        for (int i = 0; i < all.width() * all.height(); ++i)
            others += std::abs(qGray(all.pixel(i % all.width(), i / all.width())) - qGray(end.pixel(i % all.width(), i / all.width()))) > 40;
        EXPECT_LT(others, 100);
        EXPECT_NE(shown.picture({}), end);
    }
}

TEST_F(SlideSceneTest, morphLeadsFromWhatIsSeenToHowTheNextSlideBegins)
{
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, newSlide(presentation->coreDocument(), 1, 12, next.put()));
    constexpr int Disappear = 1, Right = 149;
    // The first box is seen on neither side of the change: on the first slide it has gone by the
    // end, and on the second it hasn't come yet. The second box has a path on both pages and so
    // stands moved at the end of the first slide and unmoved at the start of the other. The third
    // one has no effect and simply stands elsewhere.
    for (ISlideBase *page : { static_cast<ISlideBase *>(slide()), static_cast<ISlideBase *>(next.get()) }) {
        const bool isFirst = page == slide();
        addBox(page, 20, 20);
        animateLast(page, KEzuEffect::OnClick, isFirst ? KEzuEffect::Exit : KEzuEffect::Entrance, Disappear);
        addBox(page, 20, 200);
        animateLast(page, KEzuEffect::OnClick, KEzuEffect::MotionPath, Right);
        addBox(page, isFirst ? 20 : 400, 350);
    }
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    // The first slide gives its last moment and the second one its first. With the moments
    // swapped, or with slides as they lie, the boxes that come and go would flash up during the
    // change.
    const SlideMorph morph(from.apart(&generator)->moment(from.allSteps()), to.apart(&generator)->moment({}));
    EXPECT_LT(difference(morphed(morph, 0), from.picture(from.allSteps())), 10);
    EXPECT_LT(difference(morphed(morph, 1), to.picture({})), 10);
    EXPECT_GT(difference(from.picture({}), from.picture(from.allSteps())), 100) << "the effects change something";
}

TEST_F(SlideSceneTest, morphKnowsWhatWasDrawnBeforeItsSlideWasCopied)
{
    addBox(slide(), 20, 200);
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
    drawing::AbstractShape *box = next->getShapeTree()->childAt(next->getShapeTree()->childCount() - 1);
    // Moved after the copy was made, so the original stays where it is and both shapes are still
    // known as the same. At the middle of the way the box has gone 150 of its 300 points, and the
    // pixel from its middle is found that much further right.
    box->setOffset(box->offset() + QPointF(300 * EmuPerPoint, 0));
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    const SlideMorph morph(from.apart(&generator)->moment({}), to.apart(&generator)->moment({}));
    EXPECT_EQ(from.picture({}).pixel(70, 240), morphed(morph, 0.5).pixel(70 + 150, 240)) << "it is half way there";
}

TEST_F(SlideSceneTest, morphShowsAllOfWhatIsLargerThanTheSlide)
{
    drawing::AbstractShape *box = addBox(slide(), 20, 200);
    // The colour of the box is taken before its place changes for the first time. It is the same
    // over the whole fill, so later on any area inside the box can be compared with it.
    const QRgb color = [&] {
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        return SlideScene(&generator, slide(), size(), 1, true).picture({}).pixel(70, 240);
    }();
    // The slide ends at 960 by 540, and all but the small one reach far beyond it or lie outside.
    // Half way, the strip starts at -2050, so the right edge of the slide shows what lies 3010
    // along it. On the first slide this is at 2810 and on the second at -890, so neither shows it;
    // the wide pictures have to supply it.
    const QRectF small(300, 220, 100, 80), large(-1400, -1000, 3500, 2500), strip(-200, 100, 5000, 300), moved(-3900, 100, 5000, 300), away(3000, 220, 400, 300);
    const struct { QRectF from, to; double progress; } cases[] = {
        { small, large, 0.2 }, { large, small, 0.8 }, { strip, moved, 0.5 }, { away, small, 0.9 },
    };
    for (const auto &c : cases) {
        setPageRect(box, c.from);
        tv_stdptr<ISlide> next;
        ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
        setPageRect(next->getShapeTree()->childAt(next->getShapeTree()->childCount() - 1), c.to);
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
        const QImage image = morphed(SlideMorph(from.apart(&generator)->moment({}), to.apart(&generator)->moment({})), c.progress);
        // The morph starts and ends slowly, and the expected place must follow the same curve. A
        // progress of 0.2 gives 0.04 * 2.6 = 0.104 of the way, 0.5 gives just half, and 0.9 gives
        // 0.972.
        const double way = c.progress * c.progress * (3 - 2 * c.progress);
        const auto between = [way](double a, double b) { return a + way * (b - a); };
        const QRectF place(between(c.from.x(), c.to.x()), between(c.from.y(), c.to.y()), between(c.from.width(), c.to.width()), between(c.from.height(), c.to.height()));
        constexpr int Line = 30; // gets wider with it
        // Cut to what lies on the slide, less the outline on each side. In the last case the box
        // is about 108 by 86 by then, so an area remains to compare.
        const QRect inside = place.toAlignedRect().adjusted(Line, Line, -Line, -Line) & image.rect();
        ASSERT_FALSE(inside.isEmpty());
        QImage plain(inside.size(), image.format());
        plain.fill(color);
        EXPECT_LT(difference(plain, image.copy(inside)), 10) << c.progress;
    }
}

TEST_F(SlideSceneTest, morphMovesWhatStandsOtherwiseInAGroup)
{
    drawing::AbstractShape *body = addBox(slide(), 20, 200), *other = addBox(slide(), 300, 200);
    ASSERT_TRUE(drawing::groupShapes(slide()->getShapeTree(), { body, other }));
    animateLast(slide(), KEzuEffect::WithPrevious);
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
    const AbstractModel *group = next->getShapeTree()->childAt(next->getShapeTree()->childCount() - 1);
    // The second member of the copied group goes 100 down while the group and its first member
    // stay. The group has an effect and so is one moving object; its members must get pictures of
    // their own for the morph all the same.
    auto *arm = dynamic_cast<drawing::AbstractShape *>(group->children().back());
    setPageRect(arm, pageRectOf(arm).translated(0, 100));
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    // Each scene is told of the other one, since only the comparison shows that the members stand
    // otherwise towards each other. Without it the group would stay in one piece.
    const QImage half = morphed(SlideMorph(from.apart(&generator, &to)->moment(from.allSteps()), to.apart(&generator, &from)->moment(to.allSteps())), 0.5);
    EXPECT_EQ(from.picture(from.allSteps()).pixel(70, 205), half.pixel(70, 205)) << "the body stays";
    // The middle of the arm, (350, 240), is 50 further down by now. Its upper edge has gone from
    // 200 to 250, so the pixel at 210 must look like the page above it; an arm that fades at its
    // old place would still be seen there.
    EXPECT_EQ(from.picture(from.allSteps()).pixel(350, 240), half.pixel(350, 290)) << "the arm is half way there";
    EXPECT_EQ(from.picture(from.allSteps()).pixel(350, 190), half.pixel(350, 210));
}

TEST_F(SlideSceneTest, morphKnowsFiguresThatWereGroupedOtherwise)
{
    drawing::AbstractShape *body = addBox(slide(), 20, 200), *arm = addBox(slide(), 20, 300);
    body->setNameValue(QStringLiteral("Body"));
    arm->setNameValue(QStringLiteral("Arm"));
    ASSERT_TRUE(drawing::groupShapes(slide()->getShapeTree(), { body, arm }));
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
    VynShapeTree *tree = next->getShapeTree();
    auto *group = dynamic_cast<drawing::GroupShape *>(tree->childAt(tree->childCount() - 1));
    setPageRect(group, pageRectOf(group).translated(300, 0));
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    // Makes both scenes anew, because the groups change between the calls. Both directions of the
    // morph are tried, and at each end the middles of body and arm, 240 and 340, must be 150
    // further right half way.
    const auto expectHalfWay = [&](const char *what) {
        const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
        for (const bool isBack : { false, true }) {
            const SlideMoment old = from.apart(&generator, &to)->moment({}), now = to.apart(&generator, &from)->moment({});
            const QImage half = morphed(isBack ? SlideMorph(now, old) : SlideMorph(old, now), 0.5);
            for (const int y : { 240, 340 })
                EXPECT_EQ(from.picture({}).pixel(70, y), half.pixel(70 + 150, y)) << what << isBack << y;
        }
    };
    expectHalfWay("as it was");
    // First the copy has its members loose, then in a new group together with a third box that the
    // first slide lacks. The two old members must find their partners although no group matches
    // any more.
    QList<drawing::AbstractShape *> members = drawing::ungroupShape(group);
    expectHalfWay("loose");
    members.append(addBox(next.get(), 320, 100));
    ASSERT_TRUE(drawing::groupShapes(tree, members));
    expectHalfWay("grouped anew, with a hat");
    // The exit effect makes the body a moving object of its own within the group of the first
    // slide. The moments are taken before any step, so it is still seen and has to go along with
    // the rest.
    KEzuOperation timing(slide());
    addPreset(&timing, body, *findEffectCatalogueEntry(KEzuEffect::Exit, 10));
    timing.store();
    expectHalfWay("a part of it will go");
    // The numbers of the members no longer match those on the first slide. Their names do, as they
    // were set before the slide was copied.
    for (drawing::AbstractShape *member : members)
        member->setId(member->id() + 100);
    expectHalfWay("numbered anew by another program");
}

TEST_F(SlideSceneTest, morphMovesPicturesInTheirFrames)
{
    // Four colours; the second slide shows the last of them alone, as large as the whole before.
    QImage colors(2, 2, QImage::Format_RGB32);
    for (int i = 0; i < 4; ++i)
        colors.setPixelColor(i % 2, i / 2, QColor::fromHsv(90 * i, 255, 255));
    const QString path = program.file("colors.png");
    ASSERT_TRUE(colors.scaled(200, 200).save(path));
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(path).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), 100, 100, 200, 200, made.put()));
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
    drawing::AbstractShape *picture = next->getShapeTree()->childAt(next->getShapeTree()->childCount() - 1);
    drawing::PictureCrop crop(picture);
    // The picture gets twice as large as its frame and is moved left and up by one frame. Its
    // lower right quarter then fills the frame, while the frame stays where it is.
    crop.picture = { crop.frame.topLeft() - QPointF(crop.frame.width(), crop.frame.height()), 2 * crop.frame.size() };
    KTransToolGuard step(&presentation->undo(), u"crop");
    ASSERT_TRUE(crop.store(picture));
    step.done = 1;
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    for (const bool isBack : { false, true }) {
        const SlideMoment whole = from.apart(&generator)->moment({}), part = to.apart(&generator)->moment({});
        const QImage half = morphed(isBack ? SlideMorph(part, whole) : SlideMorph(whole, part), 0.5);
        // The middle of the picture has gone half the way to the corner.
        const QPoint places[] = { { 120, 120 }, { 200, 120 }, { 120, 200 }, { 200, 200 } };
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(colors.pixelColor(i % 2, i / 2), half.pixelColor(places[i])) << i;
    }
}

// They were stretched, and doubled.
TEST_F(SlideSceneTest, morphLeavesDashesAsLongAsTheyAre)
{
    drawing::AbstractShape *frame = addBox(slide(), 100, 200);
    frame->setFill(drawing::Fill(drawing::FillNone));
    drawing::Outline line = frame->outline();
    line.setDashType(drawing::DashDash);
    line.setWidth(4 * EmuPerPoint);
    line.setFill(drawing::Fill(drawing::Color::fromRgb(0)));
    frame->setOutline(line);
    // The middle one is just what lies between the other two: a width of 300 between 100 and 500,
    // and a height of 130 between 80 and 180. A slide with such a box, drawn directly, is
    // therefore what the morph must look like half way.
    const QRectF small(100, 200, 100, 80), middle(100, 200, 300, 130), large(100, 200, 500, 180);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const auto sceneOf = [&](const QRectF &place, ISlide *page) {
        setPageRect(page->getShapeTree()->childAt(page->getShapeTree()->childCount() - 1), place);
        return std::make_unique<SlideScene>(&generator, page, size(), 1, true);
    };
    tv_stdptr<ISlide> next, between;
    // Both copies are made before sceneOf() sets any place, so they take over the dashed line and
    // the number of the same shape.
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 2, between.put()));
    const auto from = sceneOf(small, slide()), to = sceneOf(large, next.get());
    const QImage half = morphed(SlideMorph(from->apart(&generator)->moment({}), to->apart(&generator)->moment({})), 0.5);
    EXPECT_LT(difference(sceneOf(middle, between.get())->picture({}), half), 60);
}

TEST_F(SlideSceneTest, morphLetsNothingJumpBeforeAnotherThing)
{
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, newSlide(presentation->coreDocument(), 1, 12, next.put()));
    for (ISlideBase *page : { static_cast<ISlideBase *>(slide()), static_cast<ISlideBase *>(next.get()) }) {
        for (const bool isUpper : { false, true }) {
            // Red is on top on the first slide and blue on the second, while both keep their
            // places. They overlap from 140 to 200, and there the colour has to change although
            // nothing moves.
            const bool isRed = isUpper == (page == slide());
            drawing::AbstractShape *box = addBox(page, isRed ? 100 : 140, 200);
            box->setNameValue(isRed ? QStringLiteral("Red") : QStringLiteral("Blue"));
            box->setFill(drawing::Fill(drawing::Color::fromRgb(isRed ? 0xFF0000 : 0x0000FF)));
        }
    }
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    const SlideMorph morph(from.apart(&generator)->moment({}), to.apart(&generator)->moment({}));
    EXPECT_GT(difference(morphed(morph, 0), morphed(morph, 1)), 200);
    constexpr int Steps = 40;
    // From red to blue a channel changes by 255, about 6 in each of the 40 steps when it is spread
    // evenly. A box that jumps in front of the other at some moment changes by all of it in a
    // single step and fails.
    for (int i = 0; i < Steps; ++i)
        EXPECT_LT(difference(morphed(morph, double(i) / Steps), morphed(morph, (i + 1.0) / Steps)), 40) << i;
}

TEST_F(SlideSceneTest, morphTurnsSmallLettersIntoLargeOnes)
{
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, newSlide(presentation->coreDocument(), 1, 12, next.put()));
    for (ISlideBase *page : { static_cast<ISlideBase *>(slide()), static_cast<ISlideBase *>(next.get()) }) {
        createShapes(presentation, page->getShapeTree(), shapes.put());
        tv_stdptr<vynoldapi::Shape> box;
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 500, 100, box.put()));
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        tv_stdptr<vynoldapi::Font> font;
        box->get_TextFrame(frame.put());
        frame->get_TextRange(text.put());
        text->put_Text(zbase::tv_bstr(QStringLiteral("MMMM")).get());
        text->get_Font(font.put());
        // The same text at 20 and at 60 points, so the morph has to find one size between them.
        font->put_Size(page == slide() ? 20 : 60);
    }
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    const auto widthOfText = [](const QImage &image) {
        QRect ink;
        for (int i = 0; i < image.width() * image.height(); ++i) {
            if (qGray(image.pixel(i % image.width(), i / image.width())) < 200)
                ink |= QRect(i % image.width(), i / image.width(), 1, 1);
        }
        return ink.width();
    };
    // Half way the text must be as wide as the mean of both. If the two texts only faded into each
    // other where they are, the dark pixels would reach as far as the larger one, well above that
    // mean.
    const QImage half = morphed(SlideMorph(from.apart(&generator)->moment({}), to.apart(&generator)->moment({})), 0.5);
    EXPECT_NEAR((widthOfText(from.picture({})) + widthOfText(to.picture({}))) / 2, widthOfText(half), 4) << "nobody reads it twice";
}

TEST_F(SlideSceneTest, morphLeavesLettersAsLargeAsTheyAreInBoxesThatGrow)
{
    addBox(slide(), 100, 100)->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"MM", 2, nullptr, 0);
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
    // The box gets four times as large, and half way it is 250 by 200. Its text keeps the same
    // size on both slides, so it must not be stretched along with the box but only stay in its
    // middle.
    const QRect before(100, 100, 100, 80), after(100, 100, 400, 320), between(100, 100, 250, 200);
    setPageRect(next->getShapeTree()->childAt(next->getShapeTree()->childCount() - 1), after);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    const auto placeOfText = [](const QImage &image, const QRect &box) {
        QRect ink;
        // Letters are light on a dark box, so light pixels are looked for. Leaving out 10 on each
        // side keeps the outline and the white page out of the search.
        const QRect inside = box.adjusted(10, 10, -10, -10);
        for (int i = 0; i < inside.width() * inside.height(); ++i) {
            const QPoint point = inside.topLeft() + QPoint(i % inside.width(), i / inside.width());
            if (qGray(image.pixel(point)) > 180)
                ink |= QRect(point, QSize(1, 1));
        }
        return ink;
    };
    const QImage half = morphed(SlideMorph(from.apart(&generator, &to)->moment({}), to.apart(&generator, &from)->moment({})), 0.5);
    const QRect first = placeOfText(from.picture({}), before), now = placeOfText(half, between);
    EXPECT_FALSE(first.isEmpty());
    EXPECT_NEAR(first.width(), now.width(), 2);
    EXPECT_NEAR(first.height(), now.height(), 2);
    EXPECT_LE((between.center() - now.center()).manhattanLength(), 4);
}

TEST_F(SlideSceneTest, morphSqueezesNoLettersWhereLinesBreakElsewhere)
{
    // The first word stays where it is, the second one comes below it.
    const struct { float turned; QRectF from, to; QRect word; } cases[] = {
        { 0, { 100, 100, 300, 90 }, { 100, 100, 100, 90 }, { 100, 100, 65, 40 } },
        { 90, { 150, 205, 300, 90 }, { 250, 105, 100, 90 }, { 305, 100, 40, 65 } },
    };
    for (const auto &c : cases) {
        tv_stdptr<vynoldapi::Shape> box;
        createShapes(presentation, slide()->getShapeTree(), shapes.put());
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 0, 0, 300, 90, box.put()));
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        tv_stdptr<vynoldapi::Font> font;
        box->get_TextFrame(frame.put());
        // The box must not fit itself to its text, or it would not keep the sizes that are set
        // below.
        frame->put_AutoSize(oldapi::ZavAutoSize(0));
        frame->get_TextRange(text.put());
        text->put_Text(zbase::tv_bstr(QStringLiteral("MM MM")).get());
        text->get_Font(font.put());
        font->put_Size(30);
        drawing::AbstractShape *first = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
        setPageRect(first, c.from);
        box->put_Rotation(c.turned);
        tv_stdptr<ISlide> next;
        ASSERT_EQ(S_OK, duplicateSlide(slide(), 1, next.put()));
        drawing::AbstractShape *second = next->getShapeTree()->childAt(next->getShapeTree()->childCount() - 1);
        setPageRect(second, c.to);
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
        const QImage half = morphed(SlideMorph(from.apart(&generator, &to)->moment({}), to.apart(&generator, &from)->moment({})), 0.5);
        QImage blank(c.word.size(), half.format());
        blank.fill(Qt::white);
        // Two checks guard the ones after them: the first word is really inside the rectangle, and
        // the slides differ as a whole, so the second word has gone to another line.
        EXPECT_GT(difference(blank, to.picture({}).copy(c.word)), 200) << c.turned;
        EXPECT_GT(difference(from.picture({}), to.picture({})), 200) << c.turned;
        // The first word stands at the same place on both slides, so half way it must look like
        // either of them. A text that is squeezed as one picture from the wide box into the narrow
        // one would fail here.
        EXPECT_LT(difference(from.picture({}).copy(c.word), half.copy(c.word)), 40) << c.turned;
        EXPECT_LT(difference(to.picture({}).copy(c.word), half.copy(c.word)), 40) << c.turned;
        box->Delete();
    }
}

TEST_F(SlideSceneTest, morphKnowsThingsByWhatTheySay)
{
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, newSlide(presentation->coreDocument(), 1, 12, next.put()));
    for (ISlideBase *page : { static_cast<ISlideBase *>(slide()), static_cast<ISlideBase *>(next.get()) }) {
        for (const bool isRight : { false, true }) {
            drawing::AbstractShape *box = addBox(page, isRight ? 400 : 20, 200);
            // The names are swapped between the slides: Box 1 is on the right on the first and on
            // the left on the second. The words stay, "one" on the left and "two" on the right.
            // Pairs found by name would cross each other half way, while pairs found by text stand
            // still.
            box->setNameValue(isRight == (page == slide()) ? QStringLiteral("Box 1") : QStringLiteral("Box 2"));
            box->makeTextFrame()->ensureTextStream()->InsertText(0, 0, isRight ? u"two" : u"one", 3, nullptr, 0);
        }
    }
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const SlideScene from(&generator, slide(), size(), 1, true), to(&generator, next.get(), size(), 1, true);
    const SlideMorph morph(from.apart(&generator)->moment({}), to.apart(&generator)->moment({}));
    EXPECT_LT(difference(morphed(morph, 0.5), from.picture({})), 10) << "nothing moves";
}
