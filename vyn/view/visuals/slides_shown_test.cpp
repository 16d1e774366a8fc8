/*
 * Tests of how a slide is painted, hit and kept up to date in a pane, and of the frame drawn round
 * it. The tests on the fixture start with a new document of one master, one layout and one slide.
 * They either paint into an image and read its pixels, or open a pane and send it mouse input.
 * Positions in the document are twips while images and mouse input are pixels, so pane tests
 * convert with calcTransFromCurrent2Device. The frame tests need no document and call
 * drawSlideFrame on an image directly.
 */
#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/theme.h"
#include "core/layer/selection.h"
#include "core/runtime/services.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/painting/comment_markers.h"
#include "vyn/view/painting/slide_frame.h"
#include "vyn/view/panes/pane_for_tests.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/slide_visual.h"

#include <gtest/gtest.h>

#include <set>

namespace {

/// Three squares in a row: of the master, of the layout, and of the slide.
class ShownSlide : public testing::Test {
protected:
    ShownSlide()
    {
        // Counts up through master, layout and slide, so the squares start at 1000, 3000 and 5000
        // twips. squares() relies on this order for its letters.
        int place = 0;
        for (ISlideBase *page :
            { static_cast<ISlideBase *>(master), static_cast<ISlideBase *>(layout), static_cast<ISlideBase *>(slide) })
            addSquare(page, place++);
    }
    static void addSquare(ISlideBase *page, int place)
    {
        // The caller owns the factory, hence the unique_ptr; the square is not freed here.
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(page->getShapeTree()->createDynamicShapeFactory());
        drawing::AbstractShape *square = factory->createNormalShape(drawing::ShapeRect, true);
        square->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
        // Shapes take EMU, so twips are multiplied. Each square is 1000 twips wide with a gap of
        // 1000 to the next, so none covers another.
        square->setOffset(QPointF(1000 + 2000 * place, 1000) * EmuPerTwip);
        square->setExtents(QSizeF(1000, 1000) * EmuPerTwip);
    }
    /// One letter for each square that shows.
    QString squares()
    {
        const QSizeF size = getSlideSizeF(p.document.get());
        // One pixel stands for 100 twips. The squares then span 10 to 20, 30 to 40 and 50 to 60
        // across, and 10 to 20 down, so x = 15, 35, 55 at y = 15 are their middles.
        const QImage picture = paintSlide(slide, (size / 100).toSize());
        QString seen;
        for (int i = 0; i < 3; ++i) {
            if (picture.pixelColor(15 + 20 * i, 15) == QColor(Qt::red))
                seen += QLatin1Char("mls"[i]);
        }
        return seen;
    }

    // Members are initialised in the order of declaration and before the constructor's body. Each
    // page is made from the one above it, so these four lines must keep their order.
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *layout = p.addLayout(master);
    ISlide *slide = p.addSlide(layout);
};

}

// The two switches work one level apart: the layout's takes away only the master's square, while
// the slide's takes away the layout's too. The settings add up within the test, so the last
// picture has both switched off.
TEST_F(ShownSlide, hasWhatItFollowsBehindItUnlessSomebodyHidesThat)
{
    EXPECT_EQ(squares(), "mls");
    layout->setDisplayMasterShapes(0);
    EXPECT_EQ(squares(), "ls");
    slide->setDisplayMasterShapes(0);
    EXPECT_EQ(squares(), "s");
}

// The letter stands on the master but is coloured by a theme slot, Accent1, which the second slide
// defines anew as green. The same master must therefore look different under each slide.
TEST_F(ShownSlide, hasWordsOfItsMasterInItsOwnColors)
{
    using drawing::Color;
    constexpr QSize Pixels(480, 270);
    ISlide *other = p.addSlide(layout);
    auto *words = dynamic_cast<KTextStreamBase *>(master->getShapeTree()->childAt(0)->makeTextFrame()->ensureTextStream());
    ASSERT_TRUE(words);
    words->InsertText(0, 0, u"M", 1, nullptr, 0);
    const auto accent = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(Color(Color::Accent1))));
    zav::KPropertyBagRef ink(getDefaultTextPropTable());
    // The property holds a bare address. The cast to IUnknown comes first because reinterpret_cast
    // would not adjust the pointer to that base. The fill is owned by accent, which lives until
    // the test ends.
    ink.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(accent.get())));
    words->SetTextProp({ 0, 1 }, ink.get(), TxMerge, 0, 0, nullptr);
    drawing::ThemeColorScheme colors;
    colors.setColor(Color::Accent1, Color::fromRgb(0x00FF00));
    ASSERT_EQ(S_OK, setThemeParts(other, { &colors }));

    // One generator paints both slides in turn, so colours kept from one slide would show in the
    // next. The other slide must match a picture painted without this generator, and the first
    // must come out unchanged when painted again after it.
    SlideImgGenerator generator(p->documentLayer(), ImageView);
    const QImage first = paintSlide(&generator, slide, Pixels);
    EXPECT_EQ(paintSlide(other, Pixels), paintSlide(&generator, other, Pixels));
    EXPECT_NE(first, paintSlide(other, Pixels));
    EXPECT_EQ(first, paintSlide(&generator, slide, Pixels));
}

TEST_F(ShownSlide, isPaintedWhollyWhenItFollowsAnotherLayout)
{
    // The slide is selected under this descriptor before the pane is created with it.
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 960, 720 });
    auto *visual = static_cast<SlideVisual *>(slide->getSlideLayer()->getVisual(pane->control->getContext()));
    // Asking for the dirty region also uses it up. This call takes what is left from opening the
    // pane, and the empty second answer proves that later areas come from the changes below.
    visual->calcDirtyRegion();
    EXPECT_TRUE(visual->calcDirtyRegion().isEmpty());
    slide->applyLayout(p.addLayout(master));
    // Intersecting with the page and comparing with the page asks whether all of it is dirty,
    // whatever lies outside. The call also clears the region, so the next check sees only the
    // effect of hiding the master's shapes.
    EXPECT_EQ(visual->calcDirtyRegion() & visual->rect(), visual->rect());
    slide->setDisplayMasterShapes(0);
    EXPECT_TRUE(visual->calcDirtyRegion().contains({ -500, -500 })) << "a logo may hang out of the page";
}

// A chart placeholder without words must still get a visual for its text frame, yet that visual
// must report no text. Both halves matter: code that asks hasText() must not take the prompt for
// content.
TEST_F(ShownSlide, placeholdersOfObjectsSayWhatTheyWaitFor)
{
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 960, 720 });
    VynIndividualShape *shape = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    shape->setPlaceholderType(PlaceholderChart);
    const auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(pane->control->getContext()));
    ASSERT_TRUE(visual && visual->textFrameVisual());
    EXPECT_FALSE(visual->textFrameVisual()->hasText());
}

// The inner half of its line took every press for one on the words.
TEST_F(ShownSlide, textBoxesAreTakenByTheirLineFromBothSides)
{
    const auto pane = ShownPane::create(p.document.get(), SlideView, p->allotSelDescriptor(), { 960, 720 });
    auto *box = dynamic_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(0));
    ASSERT_TRUE(box);
    box->setTextBox(true);
    box->setExtents(QSizeF(3000, 1000) * EmuPerTwip);
    drawing::AbstractTextFrame *frame = box->makeTextFrame();
    dynamic_cast<KTextStreamBase *>(frame->ensureTextStream())->InsertText(0, 0, u"words", 5, nullptr, 0);
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(box->getVisual(pane->control->getContext()));
    ASSERT_TRUE(visual);
    // Twips per device pixel, so the cases can be given in pixels whatever the zoom of the pane.
    const double pixel = 1 / visual->calcTransFromCurrent2Device().m11();
    // Pixels count from the left edge of the box, negative ones outside. With a margin of 144 the
    // line is hit 2 pixels outside and 1 inside, but no longer at 6. With no margin, 1 pixel
    // inside is already not the line's.
    const struct {
        int margin, pixels;
        bool isLine;
    } cases[] = { { 144, -2, true }, { 144, 1, true }, { 144, 6, false }, { 0, 1, false } };
    for (const auto &c : cases) {
        frame->SetTextBoxPad({ c.margin, c.margin, c.margin, c.margin });
        // A height of 500 is halfway down the box of 1000, far from the upper and lower lines, so
        // only the left one can answer.
        EXPECT_EQ(c.isLine, visual->hitTest(c.pixels * pixel, 500).kind == HitShape) << c.margin << ' ' << c.pixels;
    }
}

// Their master had the number of the first slide.
TEST_F(ShownSlide, onNotesLeavesThemTheirOwnNumbers)
{
    zbase::tv_stdptr<INotesMaster> notes;
    ASSERT_EQ(S_OK, p.document->newDefaultNotesMaster(notes.put()));
    // Painting is done for its effect on the text filter, which the document hands out. The filter
    // is asked only afterwards, and must then name the notes master and not a slide.
    paintSlide(notes.get(), { 300, 400 });
    zbase::tv_stdptr<IKTextFilter> filter;
    ASSERT_EQ(S_OK, p.document->getTextFilter(filter.put()));
    zbase::tv_stdptr<ISlideBase> shown;
    int showValues = 0;
    ASSERT_EQ(S_OK, filter->GetSlide(shown.put(), &showValues));
    EXPECT_EQ(notes.get(), shown.get());
}

TEST_F(ShownSlide, commentsAreMovedByTheirMarkers)
{
    zbase::tv_stdptr<IComments> comments;
    zbase::tv_stdptr<IComment> comment;
    slide->getComments(comments.put());
    comments->Add(comment.put());
    comment->SetAuthorInitials(u"AB");
    comment->SetPosition(3000, 4000);
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 1000, 700 });
    const QTransform toDevice = pane->visual->getDisplayedSlideVisual()->calcTransFromCurrent2Device();
    // The marker is gripped 5 pixels right of and below the comment's position, so the press lands
    // on it and not on its corner. The drag is given in pixels.
    const QPointF from = toDevice.map(QPointF(3000, 4000)) + QPointF(5, 5), to = from + QPointF(100, 50);
    pane->drag(from, to);

    int x = 0, y = 0;
    comment->GetPosition(&x, &y);
    // Dividing by the scale turns the 100 pixels of the drag back into twips. The tolerance of 30
    // twips takes up rounding between the two.
    EXPECT_NEAR(x, 3000 + 100 / toDevice.m11(), 30);
    EXPECT_NEAR(y, 4000 + 50 / toDevice.m22(), 30);

    // One that lies beside another stays where people let go of it.
    zbase::tv_stdptr<IComment> answer;
    comments->Add(answer.put());
    answer->SetAuthorInitials(u"AB");
    answer->SetPosition(x, y);
    // Both comments now have the same position but their markers do not coincide, so the second
    // marker is searched for by clicking to the right, pixel by pixel.
    QPoint left = toDevice.map(QPointF(x, y)).toPoint() + QPoint(0, 5);
    // The bound of 100 pixels ends the search if the marker is never found. The step runs before
    // the condition is checked, so left stops one pixel past the first click that selected the
    // answer.
    for (const int end = left.x() + 100; pane->control->comments()->selected() != answer.get() && left.x() < end; ++left.rx()) {
        pane->control->comments()->onMouse(MousePress, 0, left);
        pane->control->comments()->onMouse(MouseRelease, 0, left);
    }
    pane->drag(left, left + QPoint(100, 50));
    answer->GetPosition(&x, &y);
    // The stored position must follow the marker as shown, not the old position plus 100 pixels.
    // The tolerance of 2 covers the extra pixel of the search and rounding.
    EXPECT_NEAR(left.x() + 100, toDevice.map(QPointF(x, y)).x(), 2);
}

TEST_F(ShownSlide, commentsOfOnePlaceAtTheEdgeCanAllBeClicked)
{
    constexpr int Many = 60;
    zbase::tv_stdptr<IComments> comments;
    slide->getComments(comments.put());
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 1000, 700 });
    const SlideVisual *shown = pane->visual->getDisplayedSlideVisual();
    // The heights alternate between 1000 and 1025 twips, so the markers crowd together although
    // the positions are not all equal. Being 200 twips from the right edge leaves them little room
    // on that side.
    for (int i = 0; i < Many; ++i) {
        zbase::tv_stdptr<IComment> comment;
        comments->Add(comment.put());
        comment->SetAuthorInitials(u"AB");
        comment->SetPosition(int(shown->rect().right()) - 200, 1000 + i % 2 * 25); // new ones lie a little beside those of the whole slide
    }
    // Only points on the page are clicked, so a marker pushed wholly beyond the edge would be
    // missed and the count would fall short.
    const QRect page = shown->calcTransFromCurrent2Device().mapRect(shown->rect()).toRect();
    std::set<IComment *> clicked;
    // The grid is 4 by 8 pixels, so each marker must leave a visible piece large enough to hold
    // one of its points.
    for (int y = page.top(); y < page.bottom(); y += 8) {
        for (int x = page.left(); x < page.right(); x += 4) {
            pane->control->comments()->onMouse(MousePress, 0, { x, y });
            pane->control->comments()->onMouse(MouseRelease, 0, { x, y });
            clicked.insert(pane->control->comments()->selected());
        }
    }
    // Clicks beside the markers select nothing and put a null into the set.
    clicked.erase(nullptr);
    EXPECT_EQ(Many, int(clicked.size()));
}

TEST_F(ShownSlide, commentsAreWrittenChangedAndDeleted)
{
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 1000, 700 });
    KCommentHandler *shown = pane->control->comments();
    zbase::tv_stdptr<IComment> first, second;
    ASSERT_EQ(shown->add({ 25, 25 }, first.put()), S_OK);
    // Asked for at the same point as the first, the second comment must be moved aside by 390
    // twips each way, from 25 to 415.
    ASSERT_EQ(shown->add({ 25, 25 }, second.put()), S_OK);
    int x = 0, y = 0;
    second->GetPosition(&x, &y);
    EXPECT_EQ(QPoint(x, y), QPoint(415, 415)) << "beside the other";
    EXPECT_EQ(second->GetIndex(), first->GetIndex() + 1);

    // A foreign name is set first, so that the check below proves that changing the text makes the
    // current user the author.
    first->SetAuthorName(u"Somebody else");
    EXPECT_EQ(shown->setText(first.get(), "Words"), S_OK);
    EXPECT_EQ(toQString(first->GetText()), "Words");
    EXPECT_EQ(toQString(first->GetAuthorName()), getCurrentUserName());

    // Selected before it is removed, as otherwise an empty selection afterwards would prove
    // nothing.
    shown->select(first.get());
    EXPECT_EQ(shown->remove(first.get()), S_OK);
    EXPECT_EQ(shown->selected(), nullptr);
}

TEST_F(ShownSlide, thePreviewOfACommentGoesWithThePointer)
{
    // Records only that it was told to hide; the other calls do nothing. It is declared before the
    // pane and so outlives it.
    struct Card : IKVynCommentService {
        void preview(IComment *, const QRect &) override { }
        void show(IComment *, const QRect &) override { }
        void edit(IComment *, const QRect &) override { }
        void hide() override { isHidden = true; }
        bool confirm(Question) override { return false; }
        bool isHidden = false;
    } card;
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 1000, 700 });
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(pane->control->comments()->add({ 3000, 4000 }, comment.put()), S_OK);
    pane->control->comments()->setPopup(&card);
    const QPointF marker = pane->visual->getDisplayedSlideVisual()->calcTransFromCurrent2Device().map(QPointF(3000, 4000)) + QPointF(5, 5);
    pane->control->onMouse(MouseMove, 0, marker.x(), marker.y());
    EXPECT_FALSE(card.isHidden);
    // Stands for the pointer leaving the pane, where no further mouse move arrives to close the
    // preview.
    pane->control->onNotify(ClearHover, 0, 0);
    EXPECT_TRUE(card.isHidden);
    pane->control->comments()->setPopup(nullptr);
}

TEST(SlideFrame, aSkinMayChooseAShadowOfGradients)
{
    SlideFrameStyle style;
    style.frameKind = SlideFrameStyle::Gradient;
    // The opacities run 200, 150, 100, 50, 0 from the first colour to the last.
    for (int i = 0; i < 5; ++i)
        style.shadowColours[size_t(i)] = QColor(0, 0, 0, 200 - 50 * i);
    style.outlineColour = Qt::red;
    for (const QRect &slide : { QRect(40, 40, 100, 60), QRect(40, 40, 12, 12) }) { // the second too small for round corners
        zpt::ImagePainter painter(200, 160);
        drawSlideFrame(&painter, slide, Qt::white, style);
        const auto at = [&](int x, int y) { return painter.image().pixelColor(x, y); };
        EXPECT_EQ(at(slide.center().x(), slide.center().y()), QColor(Qt::white));
        EXPECT_EQ(at(slide.x() - 1, slide.center().y()), QColor(Qt::red));
        EXPECT_EQ(at(slide.x() - 12, slide.center().y()).alpha(), 0);
        // Looks at the six pixels beyond the outline, going outwards: the shadow must be there and
        // never grow stronger. Starting last at 255 lets the first pixel have any strength above
        // zero.
        for (int x = slide.x() - 2, last = 255; x > slide.x() - 8; --x) {
            const int alpha = at(x, slide.center().y()).alpha();
            EXPECT_TRUE(alpha > 0 && alpha <= last) << x;
            // QRect::center() rounds down for an even width, hence the 1. For the wide slide, from
            // 40 to 139, the centre is 89 and the mirror of x is 179 - x, so 38 pairs with 141,
            // both two pixels outside.
            EXPECT_EQ(alpha, at(2 * slide.center().x() + 1 - x, slide.center().y()).alpha()) << "the same on both sides";
            last = alpha;
        }
    }
}

TEST(SlideFrame, liesUnderTheSlideOnScaledScreens)
{
    for (const double ratio : { 1.0, 1.5, 2.0 }) {
        zpt::ImagePainter painter(100, 100, ratio);
        // Doubled, the slide covers 20 to 60 on both axes. The points 22 and 57 lie just inside,
        // 17 and 63 just outside.
        painter.scale(2, 2);
        drawSlideFrame(&painter, QRectF(10, 10, 20, 20), Qt::green);
        painter.end();
        // Points are given before the screen ratio, while the image has real pixels: at 1.5, the
        // point 22 is read at pixel 33.
        const auto isSlide = [&](int x, int y) { return painter.image().pixelColor(int(x * ratio), int(y * ratio)) == QColor(Qt::green); };
        EXPECT_TRUE(isSlide(22, 22) && isSlide(57, 57)) << ratio;
        EXPECT_FALSE(isSlide(17, 40) || isSlide(63, 40) || isSlide(85, 85)) << ratio;
    }
}
