/*
 * Opens panes of a fixed pixel size over a presentation of six slides and checks how they zoom,
 * scroll, paint, cache and answer hits. A test acts through the pane's agent, its scrolling or the
 * model, and then reads page rectangles, scroll bar values, the shown slide or the text layout.
 * The fixture's panes share one selection window, so what a test selects there steers each pane it
 * opens. Several tests change the model under an open pane and then call Notify or NotifySelection
 * before they look.
 */
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/selection.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "core/text/text_view_hit.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/pane_for_tests.h"

#include <gtest/gtest.h>

namespace {

// Members are set up in the order of their declaration: the presentation comes first, since the
// selection window is allotted from it, and the window exists before the constructor's body
// selects a slide in it.
class Panes : public testing::Test {
protected:
    Panes()
    {
        IMaster *master = p.addMaster();
        layout = p.addLayout(master);
        otherLayout = p.addLayout(master);
        // Slides 0 to 4 follow the first layout and slide 5 the other, so a change of one layout
        // concerns five slides and a change of the master six.
        for (int i = 0; i < 6; ++i)
            slides.push_back(p.addSlide(i < 5 ? layout : otherLayout));
        show(0);
    }
    // This body runs before the members go, so the document is still alive while its caches are
    // dropped.
    ~Panes() override { dropPresentationCaches(p.document.get()); }

    void show(int index) { show(index, selection); }
    // A slide is shown by selecting it in its own layer, for one window. What other windows have
    // selected is left alone.
    void show(int index, int window)
    {
        SlideLayer *slide = slides[size_t(index)]->getSlideLayer();
        slide->getSelection(window)->selectModel(slide, ReplaceSelection);
    }
    zbase::tv_stdptr<ShownPane> pane(int kind, const QSize &size)
    {
        return ShownPane::create(p.document.get(), kind, selection, size);
    }
    /// The text below the first slide.
    VynIndividualShape *addNotes()
    {
        zbase::tv_stdptr<INotesPage> notes;
        slides[0]->queryNotesPage(notes.put());
        const Xfrm place { 685800, 4400550, 5486400, 3600450 };
        VynIndividualShape *shape = LayoutCreator::BuildOneShape(notes.get(), -1, { PlaceholderBody }, &place, {});
        shape->makeTextFrame();
        return shape;
    }
    // In pixels of the view, by the zoom and scroll position of this moment: the rectangle of item
    // 0 goes through the visual's transform. Ask again after each change, an older result doesn't
    // follow.
    static QRectF pageOf(ShownPane *pane)
    {
        zbase::tv_stdptr<IRenderInfo> info;
        pane->agent->QueryService(iidOf<IRenderInfo>(), info.putVoid());
        QRectF page;
        info->GetItemRect(0, &page);
        return pane->visual->transform().mapRect(page);
    }
    // Asks the document's selection and not a pane, so it tells what the whole window shows. There
    // must be a displayed slide, as the pointer is used unchecked.
    int shownIndex()
    {
        int index = -1;
        static_cast<VynDocumentSelection *>(p->getSelection(selection))->getDisplayedSlide()->getIndex(&index);
        return index;
    }

    TestPresentation p;
    ISlideLayout *layout, *otherLayout;
    std::vector<ISlide *> slides;
    const int selection = p->allotSelDescriptor();
};

}

TEST_F(Panes, aMasterThatGoesIsShownNoLonger)
{
    auto *shown = static_cast<VynDocumentSelection *>(p->getSelection(selection));
    IMaster *master = p.addMaster();
    // Something has to be selected first, or the clearing that follows would have nothing to do.
    shown->appendGeneralMaster(layout);
    // Between two thumbnails: nothing is selected, and what stands before stays in view.
    shown->clearSelectedGeneralMasterRange();
    shown->setDisplayedGeneralMaster(master, 1);
    EXPECT_EQ(shown->getDisplayedGeneralMaster(), master);
    // The selection hands out the master as a plain pointer, so after the removal it has to give
    // null and not the old address.
    p->designs()->removeDesign(master);
    EXPECT_FALSE(shown->getDisplayedGeneralMaster());
}

TEST_F(Panes, aPageFitsIntoTheViewWithinLimits)
{
    const auto slide = pane(SlideView, { 960, 540 });
    // Divided by the zoom, this is the page in pixels at zoom 1, from which the expected zooms are
    // worked out.
    const QSizeF size = pageOf(slide.get()).size() / slide->agent->GetZoom();
    struct Case {
        QSize view;
        double zoom;
    };
    // A margin of 24 pixels stays free on each side: 960 - 48 = 912 and 540 - 48 = 492, and the
    // tighter direction decides. The large view would allow more than 4 and is held there; the
    // small one leaves 60 - 48 = 12 pixels, which would ask for less than 0.1.
    const Case cases[] = { { { 960, 540 }, qMin(912 / size.width(), 492 / size.height()) }, { { 9600, 9600 }, 4 },
        { { 60, 60 }, 0.1 } };
    for (const Case &c : cases) {
        // Nobody has set a zoom by hand, so the pane fits the page again at each new size.
        slide->resize(c.view);
        EXPECT_NEAR(slide->agent->GetZoom(), c.zoom, 1e-6) << c.view.width();
    }
}

TEST_F(Panes, noPaperShinesThroughTheEdgesOfAPage)
{
    const auto slide = pane(SlideView, { 960, 540 });
    // Uneven zooms, at which the edges of a page would easily fall between two pixels and be
    // blended with what lies behind.
    for (const double zoom : { 0.333, 0.7771, 1.0, 2.6 }) {
        slide->agent->SetZoom(zoom, false);
        // The rounded rectangle is kept as a QRectF on purpose: right() and bottom() of a QRect
        // give the last pixel inside, one less than the edge, and the comparison would be off by
        // one.
        const QRectF page = pageOf(slide.get()), pixels = page.toRect();
        for (const double apart : { page.left() - pixels.left(), page.right() - pixels.right(), page.top() - pixels.top(), page.bottom() - pixels.bottom() })
            EXPECT_NEAR(0, apart, 1e-6) << zoom;
    }
}

TEST_F(Panes, theSameZoomAgainLeavesInViewWhatPeopleWorkAt)
{
    const auto slide = pane(SlideView, { 960, 540 });
    for (const double zoom : { 1.71, 2.6, 3.333 }) {
        slide->agent->SetZoom(zoom, false);
        const QRectF middle = pageOf(slide.get());
        // Moves the view away from where the zoom has put it, so that a second centring would
        // show.
        slide->agent->ScrollToRect({ 0, 0, 100, 100 });
        const QRectF corner = pageOf(slide.get());
        // If scrolling had moved nothing, the comparison below would hold without proving
        // anything.
        ASSERT_NE(middle, corner);
        slide->agent->SetZoom(zoom, false);
        EXPECT_EQ(corner.topLeft().toPoint(), pageOf(slide.get()).topLeft().toPoint()) << zoom;
    }
}

TEST_F(Panes, aPageStaysInTheMiddleWhateverSticksOutOfIt)
{
    const auto slide = pane(SlideView, { 960, 540 });
    const QRectF before = pageOf(slide.get());
    EXPECT_NEAR(before.center().x(), 480, 1);
    EXPECT_FALSE(slide->GetFirstScrollBar()->isVisible());

    VynIndividualShape *shape = slides[0]->getShapeTree()->createShapeForPlaceholder(0, -1);
    Placeholder body;
    body.setType(PlaceholderBody);
    shape->setPlaceholderValue(body);
    // The shape starts 30000 twips, nearly 21 inches, to the left of the slide, so the content
    // becomes far wider than the view.
    shape->setOffset({ -30000. * EmuPerTwip, 0 });
    shape->setExtents({ 2000. * EmuPerTwip, 2000. * EmuPerTwip });
    const SlideChange change { 0 };
    slide->agent->Notify(SlideContentChanged, &change);
    // The horizontal bar appears for the shape, yet the page may not move by more than a pixel.
    EXPECT_NEAR(pageOf(slide.get()).left(), before.left(), 1);
    EXPECT_TRUE(slide->GetFirstScrollBar()->isVisible());
    // With the far shape selected, a zoom could be drawn towards the selection. The page has to
    // remain in the middle, at 960 / 2 = 480, all the same.
    slides[0]->getShapeTree()->getSelection(selection)->selectModel(shape, ReplaceSelection);
    slide->agent->SetZoom(slide->agent->GetZoom() * 0.8, false);
    EXPECT_NEAR(480, pageOf(slide.get()).center().x(), 1) << "also when people work there";
}

TEST_F(Panes, scrollingPastTheEndOfAPageShowsTheNext)
{
    const auto slide = pane(SlideView, { 960, 540 });
    // At the fitting zoom the page is seen whole, so a single line is enough to reach the next
    // slide.
    slide->scroll(LineDown);
    EXPECT_EQ(shownIndex(), 1);
    slide->scroll(LineUp);
    EXPECT_EQ(shownIndex(), 0);
    // Before the first slide there is none, so the view stays where it is.
    slide->scroll(LineUp);
    EXPECT_EQ(shownIndex(), 0);

    slide->agent->SetZoom(3, false);
    IKScrollBar *bar = slide->GetSecondScrollBar();
    // ThumbTrack takes a distance and not a target: minus the present value leads back to 0.
    slide->scroll(ThumbTrack, -bar->value());
    int steps = 0;
    // The bound of 100 ends the test with a failure, and not in an endless loop, if the next slide
    // is never reached.
    for (; shownIndex() == 0 && steps < 100; ++steps)
        slide->scroll(PageDown);
    EXPECT_GT(steps, 2) << "the whole page was seen";
    EXPECT_EQ(shownIndex(), 1);
    // 24 pixels are the margin above a page. Entering the next slide at its middle or end would
    // skip what stands at the top.
    EXPECT_NEAR(pageOf(slide.get()).top(), 24, 1) << "the next one begins at its top";
    // One long drag from slide 1 has to end at slide 5, the last, and not stop at the slides
    // between.
    slide->scroll(ThumbTrack, bar->maximum());
    EXPECT_EQ(shownIndex(), 5);
}

TEST_F(Panes, theSlideStandsStillWhereItsMiddleIsBetweenTwoPixels)
{
    // Even and odd heights take turns, so the middle of the view falls on a pixel in one case and
    // between two in the next. Even heights keep the fitting zoom, odd ones get a fixed one.
    for (int height = 400; height < 700; ++height) {
        const auto slide = pane(SlideView, { 1308, height });
        if (height % 2)
            slide->agent->SetZoom(0.75, false);
        const QRectF before = pageOf(slide.get());
        // Several times, because an error of rounding in each round would add up to a creeping
        // page.
        for (int i = 0; i < 5; ++i) {
            slide->agent->NotifySelection(2);
            EXPECT_NEAR(before.top(), pageOf(slide.get()).top(), 0.1) << height;
            EXPECT_NEAR(before.left(), pageOf(slide.get()).left(), 0.1) << height;
        }
    }
}

TEST_F(Panes, thumbnailsArePaintedOneByOneAndAgainWhenTheirSlideChanges)
{
    // High enough for all six thumbnails, so the numbers below count outdated pictures and aren't
    // cut short by what is out of sight.
    const auto thumbnails = pane(ThumbnailsView, { 220, 2000 });
    EXPECT_EQ(thumbnails->loadPictures(), 6);
    EXPECT_EQ(thumbnails->loadPictures(), 0);

    // Tells the pane that this slide, layout or master has changed and returns how many pictures
    // had to be painted for it.
    const auto changed = [&](ISlideBase *slide, unsigned flags) {
        SlideChange change;
        slide->getSlideId(&change.slideId);
        thumbnails->agent->Notify(flags, &change);
        return thumbnails->loadPictures();
    };
    EXPECT_EQ(changed(slides[3], SlideContentChanged), 1);
    // Only the five slides on this layout are painted again. The master in the next line stands
    // behind both layouts, hence six.
    EXPECT_EQ(changed(layout, LayoutChanged), 5);
    EXPECT_EQ(changed(layout->getFollowedSlide(), MasterContentChanged), 6);

    // At another width the old pictures no longer fit, but in a view this low only the visible
    // ones may cost time.
    thumbnails->resize({ 150, 200 });
    EXPECT_LT(thumbnails->loadPictures(), 4) << "only those that are seen";
}

TEST_F(Panes, openWhereSomethingIsSelected)
{
    // Selected before the panes exist: they have to scroll to the slide while opening, with no
    // notification to prompt them.
    show(5);
    EXPECT_GT(pane(SorterView, { 300, 200 })->GetSecondScrollBar()->value(), 0);
    EXPECT_GT(pane(ThumbnailsView, { 200, 150 })->GetSecondScrollBar()->value(), 0);
    show(1);
    const auto sorter = pane(SorterView, { 300, 200 });
    // The pane opened small and may have scrolled to slide 1. Once it has grown enough to show
    // everything from the top, that first position must not stick.
    sorter->resize({ 1200, 500 });
    sorter->SetZoom(20);
    EXPECT_EQ(0, sorter->GetSecondScrollBar()->value()) << "windows grow until they are shown";
}

TEST_F(Panes, listsStayWhereTheyWereWhenTheirWindowComesBack)
{
    // 36 slides in all, so that both kinds of list are longer than their view.
    for (int i = 0; i < 30; ++i)
        slides.push_back(p.addSlide(layout));
    for (const int view : { ThumbnailsView, SorterView }) {
        const QSize size(view == SorterView ? 900 : 200, 500);
        for (const int selected : { 0, 3, 20 }) {
            SCOPED_TRACE(testing::Message() << view << " " << selected);
            show(selected);
            const auto list = pane(view, size);
            // Unlike the list in the test before, this one is painted before its size changes, and
            // so has a position worth keeping.
            list->painted();
            // The distance to 4000 from wherever the list opened, so the selected slide may be in
            // sight or not. Both cases are wanted.
            list->scroll(ThumbTrack, 4000 - list->GetSecondScrollBar()->value());
            const int before = list->GetSecondScrollBar()->value();
            const QImage seen = list->painted();
            // Passes through two small sizes and ends at the first one. The scroll value and each
            // pixel have to be as before.
            for (const QSize &other : { QSize(400, 200), QSize(98, 100), size })
                list->resize(other);
            EXPECT_EQ(before, list->GetSecondScrollBar()->value());
            EXPECT_EQ(seen, list->painted());
            zbase::tv_stdptr<IRenderInfo> info;
            list->agent->QueryService(iidOf<IRenderInfo>(), info.putVoid());
            // Both ends of the range count as visible.
            const auto isSeen = [&] {
                int first = 0, last = 0;
                info->GetVisibleRange(&first, &last);
                return first <= selected && selected <= last;
            };
            const bool wasSeen = isSeen();
            // Shrinking works both ways: a selected slide that was seen stays in sight, and one
            // that was scrolled away isn't fetched back.
            list->resize({ size.width(), 150 });
            EXPECT_EQ(wasSeen, isSeen()) << "a smaller window shows the slide that people work on";
        }
    }
}

TEST_F(Panes, aWheelTurnsListsRowByRowToTheirEnd)
{
    // With these there are ten layouts, enough rows for the list of masters to scroll too.
    for (int i = 0; i < 8; ++i)
        p.addLayout(static_cast<IMaster *>(layout->getFollowedSlide()));
    for (const int view : { ThumbnailsView, MasterThumbnailsView, SorterView }) {
        // Six heights from 200 to 285, so that the view ends at different places within a row.
        for (int height = 200; height < 300; height += 17) {
            SCOPED_TRACE(testing::Message() << view << " " << height);
            const auto list = pane(view, { 200, height });
            const IKScrollBar *bar = list->GetSecondScrollBar();
            // The furthest value that a bar can take: its page has to fit in before the maximum.
            const int end = bar->maximum() - bar->pageSize();
            // Goes on while a step still moves the bar and the end is more than 2 away. A list
            // that gets stuck early leaves the loop as well, and then fails the check below.
            for (int before = -1; bar->value() > before && before < end - 2;) {
                before = bar->value();
                list->scroll(LineDown);
            }
            EXPECT_NEAR(bar->value(), end, 2);
        }
    }
}

TEST_F(Panes, notesScrollWithTheirCaret)
{
    VynIndividualShape *shape = addNotes();
    auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream());
    // Thirty paragraphs of seven characters each, counting the break; the last break is cut off.
    // Paragraph n, from 0, therefore begins at 7 * n.
    const QString lines = QStringLiteral("Say it\r").repeated(30).chopped(1);
    text->InsertText(0, 0, wstr(lines), lines.size(), nullptr, 0);

    // The new variable hides the method of the same name already in its own initializer, hence
    // this->.
    const auto pane = this->pane(NotesView, { 500, 100 });
    pane->painted();
    drawing::AbstractTextframeVisual *visual
        = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(pane->control->getContext()))->textFrameVisual();
    pane->agent->SetFocused(true);
    visual->setTextEditState(true);
    auto *caret = static_cast<drawing::TextSelection *>(shape->textFrame()->getSelection(selection));
    ASSERT_TRUE(caret);
    // 20 * 7 = 140, the start of paragraph 20, far below what 100 pixels can show.
    caret->setTextRange(20 * 7, 20 * 7);
    pane->agent->NotifySelection(1);
    // The offset is negative once the text has moved up, so the scroll bar shows the same value
    // with the sign turned.
    const double down = visual->getTextRenderOffset().y();
    EXPECT_LT(down, -1000) << "the caret is in sight";

    text->InsertText(20 * 7, 0, u"x", 1, nullptr, 0);
    pane->agent->Notify(SlideContentChanged, nullptr);
    EXPECT_NEAR(down, visual->getTextRenderOffset().y(), 1) << "a letter leaves the text where it is";
    EXPECT_TRUE(pane->GetSecondScrollBar()->isVisible());
    EXPECT_NEAR(-down, pane->GetSecondScrollBar()->value(), 1);

    pane->scroll(LineDown);
    EXPECT_LT(visual->getTextRenderOffset().y(), down);

    caret->setTextRange(text->GetLength() - 1, text->GetLength() - 1);
    pane->agent->NotifySelection(1);
    // The x put in at 140 moved what follows by one. Paragraph 27 now begins at 190 and its break
    // stands at 196 = 28 * 7, so the 14 characters from there are that break and the last two
    // lines with the break between them.
    const TxBeanGCPRange gone { 28 * 7, 14 };
    text->DeleteText(&gone, 1, 1, 0);
    pane->agent->Notify(SlideContentChanged, nullptr);
    const double height = visual->viewHit()->upToDateCache()->height();
    const IKScrollBar *bar = pane->GetSecondScrollBar();
    EXPECT_NEAR(height, bar->maximum(), 1) << "nobody scrolls on behind a shorter text";
    // The caret was at the end, so the view has to stand at the new end: the text's height less
    // one page of the bar.
    EXPECT_NEAR(height - bar->pageSize(), -visual->getTextRenderOffset().y(), 2);
}

TEST_F(Panes, aTextThatAnotherPaneShowsIsntLaidOutAgain)
{
    const Xfrm place { 685800, 685800, 5486400, 3600450 };
    VynIndividualShape *shape = LayoutCreator::BuildOneShape(slides[0], -1, { PlaceholderBody }, &place, {});
    drawing::AbstractTextFrame *frame = shape->makeTextFrame();
    frame->ensureTextStream()->InsertText(0, 0, u"one\rtwo", 7, nullptr, 0);
    const auto first = pane(SlideView, { 960, 540 }), second = pane(SlideView, { 400, 300 });
    // Paints the pane first and then takes the layout of one paragraph from the visual of that
    // very pane.
    const auto lines = [&](const auto &pane, size_t paragraph) {
        pane->painted();
        auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(pane->control->getContext()))->textFrameVisual();
        return visual->viewHit()->upToDateCache()->paragraphs()[paragraph].layout;
    };
    const auto before = lines(first, 1);
    // Changes paragraph 0 only. Paragraph 1 keeps its words but begins one character later.
    frame->textstream()->InsertText(0, 0, u"x", 1, nullptr, 0);
    EXPECT_EQ("xone", lines(second, 0)->source().text);
    // Compares the layouts by identity and not by content: the second pane has to use the one that
    // the first had made.
    EXPECT_EQ(before, lines(second, 1));
}

TEST_F(Panes, keepOfLongTextsOnlyThoseSeenLast)
{
    const std::u16string text(400000, u'a');
    const Xfrm place { 685800, 685800, 5486400, 3600450 };
    const auto slide = pane(SlideView, { 960, 540 });
    for (int i = 0; i < int(slides.size()); ++i) {
        show(i);
        VynIndividualShape *shape = LayoutCreator::BuildOneShape(slides[size_t(i)], -1, { PlaceholderBody }, &place, {});
        shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, text.data(), int(text.size()), nullptr, 0);
        // Asking for the visual creates it, as a pane would when it shows the slide.
        slides[size_t(i)]->getSlideLayer()->getVisual(slide->control->getContext());
    }
    std::vector<bool> kept;
    for (ISlide *each : slides)
        kept.push_back(!each->getSlideLayer()->visuals().empty());
    // Of six long texts the last three keep their visuals. The older ones have to give theirs up,
    // or memory would grow with each slide visited.
    EXPECT_EQ(kept, (std::vector<bool> { false, false, false, true, true, true }));
    show(0);
    EXPECT_TRUE(slides[0]->getSlideLayer()->getVisual(slide->control->getContext()));

    // A click on a slide may lead away from it, and goes on there.
    const int otherWindow = p->allotSelDescriptor();
    for (const int index : { 3, 4, 5 })
        show(index, otherWindow);
    // The first window goes from slide 0 to slide 1. Slide 0 was the last it showed, so three long
    // slides shown in another window may not push it out.
    show(1);
    EXPECT_FALSE(slides[0]->getSlideLayer()->visuals().empty()) << "though another window showed others since";

    addNotes(); // which lie beside the shapes of their slide
    // There is no result to compare: the call only has to cope with a layer that belongs to a
    // notes page.
    slides[0]->getNotesPage()->getSlideLayer()->onDisplaySlideChanged(otherWindow, SlideLayer::Shown);
}

/// Whoever went on to the next slide waited for all of them.
TEST_F(Panes, ofLongNotesTheSeenOnesAreLaidOut)
{
    // Paragraphs 95 to 105 become a numbered list, eleven items deep in a text of 20000.
    constexpr int Count = 20000, Listed = 95, LastListed = 105;
    VynIndividualShape *shape = addNotes();
    auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream());
    QString lines;
    for (int i = 0; i < Count; ++i)
        lines += QStringLiteral("%1 say it\r").arg(i);
    text->InsertText(0, 0, wstr(lines.chopped(1)), lines.size() - 1, nullptr, 0);
    // The first hit is the right one: another number that ends in the same digits, such as 1105
    // for 105, is larger and so comes later.
    const auto startOf = [&](int paragraph) { return lines.indexOf(QStringLiteral("%1 ").arg(paragraph)); };
    for (int i = Listed; i <= LastListed; ++i)
        text->SetAutonum(startOf(i), 3, 1, 1, nullptr, nullptr);

    const auto pane = this->pane(NotesView, { 500, 100 });
    pane->painted();
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(pane->control->getContext()))->textFrameVisual();
    const auto laidOut = [&] { return visual->viewHit()->upToDateCache(); };
    const auto read = [&](int paragraph) { return laidOut()->paragraphs()[size_t(paragraph)].layout->source(); };
    ASSERT_EQ(size_t(Count), laidOut()->paragraphs().size());
    EXPECT_EQ("0 say it", read(0).text);
    // A paragraph that nobody has seen has a place in the list, but its text hasn't been read yet.
    EXPECT_EQ("", read(Count / 2).text.trimmed());
    pane->agent->SetFocused(true);
    visual->setTextEditState(true);
    auto *caret = static_cast<drawing::TextSelection *>(shape->textFrame()->getSelection(selection));
    // A short way down, then to the middle and to the very end: each jump passes over thousands of
    // paragraphs that may stay unread.
    for (const int paragraph : { LastListed, Count / 2, Count - 1 }) {
        caret->setTextRange(startOf(paragraph), startOf(paragraph));
        pane->agent->NotifySelection(1);
        EXPECT_EQ(QStringLiteral("%1 say it").arg(paragraph), read(paragraph).text);
        const ZavRenderCache::Paragraph &seen = laidOut()->paragraphs()[size_t(paragraph)];
        // Its place in the text plus the scroll offset is its place in the view, which has to lie
        // between the top and the bottom.
        const double top = seen.top + visual->getTextRenderOffset().y();
        EXPECT_TRUE(top > -1 && top < visual->getStreamPage().height()) << paragraph << ' ' << top;
    }
    // 105 - 95 + 1 = 11: the number counts from the start of the list, even when the view jumps
    // right to its last item.
    EXPECT_EQ(LastListed - Listed + 1, read(LastListed).bullet.number);
    text->InsertText(startOf(Count - 1), 0, u"x", 1, nullptr, 0);
    pane->agent->Notify(SlideContentChanged, nullptr);
    EXPECT_EQ(QStringLiteral("x%1 say it").arg(Count - 1), read(Count - 1).text);
    const auto &all = laidOut()->paragraphs();
    // After three jumps and an edit, fewer than 2000 of the 20000 paragraphs may have been read.
    EXPECT_GT(Count / 10, std::count_if(all.begin(), all.end(), [](const auto &one) { return one.layout->source().text.contains("say"); }));
}

TEST_F(Panes, picturesBeyondTheLimitGoInTheOrderOfTheirLastUse)
{
    KPresCache *cache = KPresCache::GetInstance(p.document.get());
    const QSize size(100, 75);
    // Room for exactly three pictures of 100 by 75 pixels at four bytes each, 90000 bytes.
    KPresCache::GetBitmapMgr()->setLimit(size_t(3 * 100 * 75 * 4));
    for (const int i : { 0, 1, 2 })
        cache->DrawOneSlideVisualToCache(slides[size_t(i)], size);
    zpt::ImagePainter painter(100, 75);
    // Drawing slide 0 counts as a use, which leaves slide 1 as the one unused for longest. The
    // fourth picture has to displace that one and not the oldest.
    cache->DrawOneSlideVisual(&painter, slides[0], { QPoint(), size }, false);
    cache->DrawOneSlideVisualToCache(slides[3], size);
    EXPECT_EQ(cache->HasSlideCache(slides[0], size), KPresCache::Good);
    EXPECT_EQ(cache->HasSlideCache(slides[1], size), KPresCache::Missing);
    KPresCache copy(*cache);
    EXPECT_EQ(copy.HasSlideCache(slides[0], size), KPresCache::Good);
    cache->clearCacheEntries();
    EXPECT_EQ(copy.HasSlideCache(slides[0], size), KPresCache::Good) << "it has pictures of its own";
    // The manager is shared and not tied to this document, so the tiny limit would otherwise stay
    // for the tests after this.
    KPresCache::GetBitmapMgr()->setLimit(size_t(64) << 20);
}

TEST_F(Panes, fineScreensShowTheFineOneOfTwoPictures)
{
    KPresCache *cache = KPresCache::GetInstance(p.document.get());
    const QSize size(100, 75);
    cache->DrawOneSlideVisualToCache(slides[0], size);
    // 200 by 150 real pixels, which painters see as 100 by 75 because of the ratio of 2.
    QImage screen(2 * size, QImage::Format_ARGB32_Premultiplied);
    screen.setDevicePixelRatio(2);
    QPainter onScreen(&screen);
    zpt::PainterExt painter(&onScreen);
    const auto draw = [&] { return cache->DrawOneSlideVisual(&painter, slides[0], { QPoint(), size }, false); };
    // The picture of 100 by 75 has to be stretched to twice its size here. It is used, but
    // reported as rough until one of 200 by 150 exists.
    EXPECT_EQ(draw(), KPresCache::Rough);
    cache->DrawOneSlideVisualToCache(slides[0], 2 * size);
    EXPECT_EQ(draw(), KPresCache::Good);
}

TEST_F(Panes, aPointInTheThumbnailsMeansASlideOrTheGapBetweenTwo)
{
    struct Case {
        int view;
        double x, y; ///< in parts of the third thumbnail
        int part, target;
    };
    // Slides count from 1. A gap is minus the number of slides before it: -2 lies between the
    // second and the third, -6 behind the last. Thumbnails stand below each other, so a point to
    // their left is beside a slide, while in the sorter it is a gap.
    const Case cases[] = {
        { ThumbnailsView, 0.5, 0.5, PaneHit::OnSlide, 3 },
        { ThumbnailsView, 0.5, -0.05, PaneHit::Gap, -2 },
        { ThumbnailsView, 0.5, 1.05, PaneHit::Gap, -3 },
        { ThumbnailsView, -0.1, 0.5, PaneHit::BesideSlide, 3 },
        { ThumbnailsView, 0.5, 20, PaneHit::Gap, -6 },
        { SorterView, 0.5, 0.5, PaneHit::OnSlide, 3 },
        { SorterView, -0.05, 0.5, PaneHit::Gap, -2 },
        { SorterView, 1.05, 0.5, PaneHit::Gap, -3 },
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(testing::Message() << c.view << " " << c.x << " " << c.y);
        const auto many = pane(c.view, { 1000, 900 });
        many->agent->SetZoom(0.2, false);
        zbase::tv_stdptr<IRenderInfo> info;
        many->agent->QueryService(iidOf<IRenderInfo>(), info.putVoid());
        QRectF item;
        // Index 2 from 0 is the third thumbnail, which the cases measure from.
        info->GetItemRect(2, &item);
        ZavHitTest hit;
        many->HitTest(int(item.x() + c.x * item.width()), int(item.y() + c.y * item.height()), &hit);
        PaneHit record;
        static_cast<IVynHitTestInfo *>(hit.object)->GetHitRecord(&record);
        EXPECT_EQ(record.part, c.part);
        EXPECT_EQ(record.target, c.target);
    }
}
