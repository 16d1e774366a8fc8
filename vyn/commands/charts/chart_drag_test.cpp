/*
 * Clicks, drags and types on a chart through the slide pane and checks which part of it reacts.
 * Each test puts a new chart of 400 by 200 at (100, 100) and asks placeOfPart where its parts are.
 * Those places count from the chart's corner, so the corner is added before a part is clicked.
 */
#include "core/chart/chart_layer.h"
#include "core/chart/chart_text_frame.h"
#include "core/chart/part_place.h"
#include "core/edit/selected_formats.h"
#include "vyn/testsupport/interaction_for_tests.h"

TEST_F(InteractionTest, whatIsSelectedInAChartIsDraggedAlone)
{
    use(SlideView);
    pane->Activate();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, all->AddChart2(-1, 51, 100, 100, 400, 200, true, shape.put()));
    const drawing::AbstractShape *frame = getCoreShapeOfApiShape(shape.get());
    const chart::KCTChartLayer *chart = chart::chartOf(frame);
    const auto legend = [&] { return chart::placeOfPart(chart, { chart::Part::Legend }); };
    const QPointF corner(100, 100), place = frame->offset(), way(-50, -60);
    const QRectF before = legend();
    // One click near the corner for the chart itself, then one on the legend, so that the drag has
    // a selected part to move.
    clickSlide({ 110, 110 });
    clickSlide(corner + before.center());
    drag(corner + before.center(), corner + before.center() + way);
    // The frame staying put is what tells a dragged legend from a dragged chart.
    EXPECT_EQ(place, frame->offset());
    EXPECT_NEAR(before.left() + way.x(), legend().left(), 2);
    EXPECT_NEAR(before.top() + way.y(), legend().top(), 2);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(before, legend());
}

TEST_F(InteractionTest, formatsGoToThePartOfAChartThatWasClickedLast)
{
    use(SlideView);
    pane->Activate();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, all->AddChart2(-1, 51, 100, 100, 400, 200, true, shape.put()));
    const chart::KCTChartLayer *chart = chart::chartOf(getCoreShapeOfApiShape(shape.get()));
    const auto middle = [&](chart::Part part) { return QPointF(100, 100) + chart::placeOfPart(chart, { part }).center(); };
    // True only when the selected text is exactly one piece and its frame belongs to the title; no
    // piece or several count as no.
    const auto isTitleMeant = [&] {
        const std::vector<TextPiece> texts = selectedTexts(pane).pieces();
        const auto *frame = texts.size() == 1 ? dynamic_cast<const chart::KCTTextFrame *>(texts.front().frame()) : nullptr;
        return frame && frame->of().part == chart::Part::Title;
    };
    clickSlide({ 110, 110 });
    clickSlide(middle(chart::Part::Title));
    clickSlide(middle(chart::Part::Title));
    // Typing makes the change that the undo below takes back.
    pane->OnWideChar('a');
    EXPECT_TRUE(isTitleMeant());
    clickSlide(middle(chart::Part::Legend));
    EXPECT_FALSE(isTitleMeant());
    EXPECT_EQ(chart::Part::Legend, chart->selectedElement().part);
    // The undo has to bring back the selection as well: the legend was clicked last, yet the title
    // is meant again.
    presentation->undo().Undo(0, 1);
    EXPECT_TRUE(isTitleMeant()) << "people go on there";
    EXPECT_EQ(chart::Part::Title, chart->selectedElement().part);
}

TEST_F(InteractionTest, quickClicksOnATitleOfAChartSelectItsWords)
{
    use(SlideView);
    pane->Activate();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapesOfSlide()->AddChart2(-1, 51, 100, 100, 400, 200, true, shape.put()));
    chart::KCTChartLayer *chart = chart::chartOf(getCoreShapeOfApiShape(shape.get()));
    // 15 to the right of the title's middle, so that a double click lands on its second word. The
    // empty point is outside the chart, which ends at (500, 300).
    const QPointF title = QPointF(115, 100) + chart::placeOfPart(chart, { chart::Part::Title }).center(), empty(600, 400);
    const auto clickAgain = [&] {
        // The double click event comes between the second press and its release.
        for (const uint32_t action : { MousePress, MouseDoubleClick, MouseRelease, MouseClick })
            mouse(action, title, SecondPress);
        QCoreApplication::processEvents();
    };
    // Single clicks come first, then a quick series of two or three. Two quick ones take a word,
    // so typing leaves "Chart a"; three take the whole title, so only "a" is left.
    const struct {
        int before, quick; ///< clicks
        const char *typed;
    } cases[] = { { 0, 3, "a" }, { 1, 3, "a" }, { 2, 2, "Chart a" }, { 2, 3, "a" }, { 3, 2, "Chart a" }, { 3, 3, "a" } };
    for (const auto &c : cases) {
        // Together with the undo at the end, this click beside the chart gives each case the same
        // start.
        clickSlide(empty);
        for (int i = 0; i < c.before; ++i)
            clickSlide(title);
        clickSlide(title);
        clickAgain();
        if (c.quick == 3)
            clickSlide(title);
        pane->OnWideChar('a');
        QString words;
        for (const chart::SceneText::Run &run : chart->wordsOf({ chart::Part::Title }).front()->runs)
            words += run.text;
        ASSERT_EQ(c.typed, words.toStdString()) << c.before << ", " << c.quick;
        presentation->undo().Undo(0, 1);
    }
}
