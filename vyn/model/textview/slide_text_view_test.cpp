/*
 * Checks how slide and notes text is shown, hit, typed and scrolled, through panes that work on a
 * small deck built anew for each test. Images are compared with others painted in the same run, so
 * a test first paints the state it wants to differ from or return to. Direct changes of the
 * document mostly stand in a block with a TestStep, which ends before the pane is used again.
 * Positions in a stream count its closing paragraph mark, which is why many of them are the length
 * minus one.
 */
#include "vyn/model/textview/pane_for_tests.h"

#include "core/maths/math_editor.h"
#include "core/text/text_stream.h"
#include "vyn/model/layouts/default_placeholders.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/model/textview/master_notes_visuals.h"
#include "vyn/model/textview/text_view_hit.h"

#include <gtest/gtest.h>

namespace {

/// A title and a body on master, layout and slide.
struct Deck {
    // Goes from the top down, since a layout needs its master and a slide its layout. Only the
    // shapes of the master get a place of their own; those of the layout and the slide are created
    // without one.
    Deck()
    {
        master = p.addMaster();
        layout = p.addLayout(master);
        slide = p.addSlide(layout);
        const Xfrm titlePlace { 838200, 365125, 10515600, 1325563 }, bodyPlace { 838200, 1825625, 10515600, 4351338 };
        masterTitle =
            LayoutCreator::BuildOneShape(master, -1, { PlaceholderTitle }, &titlePlace, defaultTextBody(TitleBody));
        LayoutCreator::BuildOneShape(master, -1, { PlaceholderBody }, &bodyPlace, defaultTextBody(TextBody));
        LayoutCreator::BuildOneShape(layout, -1, { PlaceholderTitle }, nullptr, defaultTextBody(TitleBody));
        LayoutCreator::BuildOneShape(layout, -1, { PlaceholderObject, -1, 1 }, nullptr, defaultTextBody(TextBody));
        title = add({ PlaceholderTitle });
        // Names no type: what it shares with the layout's object is the 1 in third place.
        body = add({ -1, -1, 1 });
    }
    // Makes the text frame at once, so that tests can write into the shape or ask for its visual
    // without further steps.
    VynIndividualShape *add(const Ph &ph)
    {
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide);
        LayoutCreator::BuildPlaceholder(shape, ph);
        shape->makeTextFrame();
        return shape;
    }
    TestPresentation p;
    IMaster *master;
    ISlideLayout *layout;
    ISlide *slide;
    VynIndividualShape *masterTitle, *title, *body;
};

}

// Compares an editing pane with a thumbnail of the same slide, first with empty placeholders and
// then with a title.
TEST(SlideTextView, EmptyPlaceholdersSayWhatBelongsThere)
{
    Deck d;
    TestPane pane(d.p, d.slide), thumbnail(d.p, d.slide, ThumbnailsView);
    // Painted while both placeholders are empty, so that the last expectation can show that a
    // written title does appear in thumbnails.
    const QImage blank = thumbnail.painted();
    const QImage prompts = pane.painted();
    EXPECT_NE(blank, prompts);
    auto *title = pane.visual<PlaceholderVisual>(d.title->textFrame());
    auto *body = pane.visual<PlaceholderVisual>(d.body->textFrame());
    EXPECT_TRUE(title->needDrawDashFrame());
    EXPECT_FALSE(thumbnail.visual<PlaceholderVisual>(d.title->textFrame())->needDrawDashFrame());

    // The four icons in the middle insert things; everywhere else text is hit.
    const QPointF middle = body->rect().center();
    // Steps of 200 to the upper left and the lower right of the centre land on two different
    // icons. 3000 to the right is beyond them and gives the code of horizontal text.
    EXPECT_EQ(KVynObjectPlaceholderPictViewer::Picture, body->hitTestSelf(middle - QPointF(200, 200)).code);
    EXPECT_EQ(KVynObjectPlaceholderPictViewer::Media, body->hitTestSelf(middle + QPointF(200, 200)).code);
    EXPECT_EQ(0x4000, body->hitTestSelf(middle + QPointF(3000, 200)).code);

    say(d.title, QStringLiteral("Spring"));
    EXPECT_FALSE(title->needDrawDashFrame());
    EXPECT_NE(blank, thumbnail.painted());
}

// Doubles the font size in the master's title and expects the slide's title, which sets no size
// itself, to become twice as high.
TEST(SlideTextView, TextsFollowChangesOfTheirMasters)
{
    Deck d;
    say(d.title, QStringLiteral("Spring"));
    TestPane pane(d.p, d.slide);
    // Painting lays the title out first, so the later height proves that an existing layout is
    // renewed when the master changes.
    pane.painted();
    auto *title = pane.visual(d.title->textFrame());
    const double before = title->calcTextRegion(nullptr, true, 0).height();
    drawing::AbstractTextFrame *pattern = d.masterTitle->textFrame();
    {
        TestStep step(d.p);
        const TxBeanGCPRange all { 0, 1 };
        zbase::tv_stdptr<IKTextFont> font;
        pattern->ensureTextStream()->GetTextFonts(&all, 0, font.put());
        font->SetSize(2 * TxDefaultFontSize);
        // Merges the font that was read and altered back into the same range of the master's text.
        pattern->textstream()->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr);
    }
    EXPECT_NEAR(before * 2, title->calcTextRegion(nullptr, true, 0).height(), 20);
}

// In a title Enter only breaks the line (\v), while in a body it begins a new paragraph (\r) and
// needs Shift for a mere break. Tab behind letters is typed as a character in both.
TEST(SlideTextView, KeysInTitlesAndBodies)
{
    const struct {
        bool title;
        ULONG key;
        ZAV_ShiftState shift;
        const char *text;
        int level; ///< of the last paragraph
    } cases[] = {
        { true, KeyEnter, 0, "ab\v", 0 },
        { true, KeyTab, 0, "ab\t", 0 },
        { false, KeyEnter, 0, "ab\r", 0 },
        { false, KeyEnter, ShiftKey, "ab\v", 0 },
        { false, KeyTab, 0, "ab\t", 0 },
    };
    Deck d;
    TestPane pane(d.p, d.slide);
    const auto level = [](drawing::AbstractTextFrame *frame) {
        zbase::tv_stdptr<IKTextPara> para;
        // An empty range at the closing mark picks the last paragraph.
        const TxBeanGCPRange end { frame->textstream()->GetLength() - 1, 0 };
        frame->textstream()->GetTextParas(&end, 0, para.put());
        int level = -1;
        para->GetOutline(&level);
        return level;
    };
    for (const auto &c : cases) {
        drawing::AbstractTextFrame *frame = (c.title ? d.title : d.body)->textFrame();
        pane.enter(frame);
        pane.type(QStringLiteral("ab"));
        pane.key(c.key, c.shift);
        // The closing mark is cut off, so that only what was typed is compared.
        EXPECT_EQ(c.text, frame->textstream()->text().chopped(1).toStdString());
        const TxBeanGCPRange all { 0, frame->textstream()->GetLength() - 1 };
        // All cases share one deck, so each leaves its frame empty for the next. The closing mark
        // stays.
        frame->textstream()->DeleteText(&all, 1, 0, 0);
    }
    // Tab at the start of a paragraph with a bullet changes its level.
    drawing::AbstractTextFrame *body = d.body->textFrame();
    zbase::tv_stdptr<IKTextPara> bullet;
    const TxBeanGCPRange start { 0, 0 };
    body->textstream()->GetTextParas(&start, 0, bullet.put());
    // The bullet is set before typing, so that the paragraph begun by Enter has one too and Tab at
    // its start moves it from level 0 to 1. Shift and Tab bring it back.
    bullet->SetVisible(1);
    body->textstream()->SetTextPara(&start, 1, bullet.get(), TxMerge, 0, 0);
    pane.enter(body);
    pane.type(QStringLiteral("ab"));
    pane.key(KeyEnter);
    pane.key(KeyTab);
    EXPECT_EQ(1, level(body));
    pane.key(KeyTab, ShiftKey);
    EXPECT_EQ(0, level(body));
}

// Twenty lines are too many for the body and shrink if neither master nor layout says how texts
// fit. Two lines fit as they are, and a design that says None keeps even twenty at full size.
TEST(SlideTextView, LongListsShrinkWhereTheDesignSaysNothingElse)
{
    using drawing::TextAutoFit;
    const struct {
        const char *what;
        std::optional<TextAutoFit> design;
        int lines;
        bool shrinks;
    } cases[] = { { "of an old deck", {}, 20, true }, { "short", {}, 2, false }, { "of a design that lets it run over", TextAutoFit::None, 20, false } };
    for (const auto &c : cases) {
        Deck d;
        // Child 1 is the body on both pages. Its setting is reset on both, as one left on either
        // would still count as the word of the design.
        for (ISlideBase *page : { static_cast<ISlideBase *>(d.master), static_cast<ISlideBase *>(d.layout) }) {
            drawing::AbstractTextFrame *frame = page->getShapeTree()->childAt(1)->textFrame();
            frame->resetAutoFit();
            if (c.design)
                frame->setAutoFit(*c.design);
        }
        TestPane pane(d.p, d.slide);
        pane.enter(d.body->textFrame());
        for (int i = 0; i < c.lines; ++i) {
            pane.type(QStringLiteral("item"));
            pane.key(KeyEnter);
        }
        // A font scale below 1 means that the text was shrunk.
        EXPECT_EQ(c.shrinks, d.body->textFrame()->fontScale() < 1) << c.what;
    }
}

// Runs once with the equation alone in its paragraph and once behind a word, because only an
// equation that stands alone can be aligned by itself.
TEST(SlideTextView, equationsEndWithTheirLine)
{
    for (const char *before : { "", "Simplify " }) {
        SCOPED_TRACE(before);
        Deck d;
        TestPane pane(d.p, d.slide);
        drawing::AbstractTextFrame *frame = d.body->textFrame();
        pane.enter(frame);
        pane.type(before);
        TxBeanGCPRange end { int(strlen(before)), 0 };
        {
            TestStep step(d.p);
            omath::MathEditor(frame).insert(end, QStringLiteral("√50"));
        }
        // Just before the closing mark, which is the end of the equation. Editing starts there, so
        // that Enter is pressed inside it.
        end.start = frame->textstream()->GetLength() - 1;
        pane.selection()->setTextRange(end.start, end.start);
        frame->mathMgr()->EnterEdit(end.start);
        pane.key(KeyEnter);
        pane.type(QStringLiteral("Solve"));
        // "Solve" has to land in a paragraph of its own as plain text, neither in the equation nor
        // as a second one.
        EXPECT_EQ(1, frame->mathMgr()->equations().size());

        TestStep step(d.p);
        frame->mathMgr()->align({ 0, frame->textstream()->GetLength() }, TxAlignRight);
        // Aligning to the right moves the lone equation to the right edge, while the one behind
        // "Simplify " stays in its line.
        EXPECT_EQ(*before ? omath::InlineMath : omath::DisplayRight, frame->mathMgr()->shownPlace(frame->mathMgr()->equations().first()));
    }
}

// Types into an empty equation, adds a second one below with Shift and Enter, and leaves with
// Enter to write plain text.
TEST(SlideTextView, aTypedEquationIsOneStepAndGoesOnBelow)
{
    Deck d;
    TestPane pane(d.p, d.slide);
    drawing::AbstractTextFrame *frame = d.body->textFrame();
    pane.enter(frame);
    TxBeanGCPRange prompt { 0, 0 };
    {
        TestStep step(d.p);
        omath::MathEditor(frame).insert(prompt, QString());
    }
    pane.selection()->setTextRange(prompt.start, prompt.end());
    frame->mathMgr()->EnterEdit(prompt.end());
    // Puts the equations into linear form and joins them with a bar, so that one string shows both
    // their number and their content.
    const auto typed = [frame] {
        QStringList lines;
        for (const TxBeanGCPRange &equation : frame->mathMgr()->equations())
            lines << omath::textOf(omath::linearize(omath::MathEditor(frame).read(equation)));
        return lines.join(QLatin1Char('|')).toStdString();
    };
    // Counted after the empty equation was inserted. The whole line typed next, though it builds
    // up powers and a fraction, may add only one step to undo.
    const int before = d.p.tool->GetUndoCount();
    pane.type(QStringLiteral("a+b^2+c=(x+y)/2 +1"));
    EXPECT_EQ("a+b^2+c=(x+y)/2+1", typed());
    EXPECT_EQ(before + 1, d.p.tool->GetUndoCount());
    pane.key(KeyEnter, ShiftKey);
    pane.type(QStringLiteral("y=\\pm 1"));
    // The space behind \pm ends the command and leaves no trace in the equation.
    EXPECT_EQ("a+b^2+c=(x+y)/2+1|y=\u00B11", typed());
    pane.key(KeyEnter);
    pane.type(QStringLiteral("Result"));
    EXPECT_EQ(2, frame->mathMgr()->equations().size());
    const auto leans = [frame](int position) {
        zbase::tv_stdptr<KTextFontBase> font;
        frame->textstream()->GetCurTextFont(frame->textstream()->LocateSpanGCP(position), font.put(), nullptr);
        return font->GetPropA(Chp::Italic, nullptr) != 0;
    };
    // Two before the end is the last letter of "Result". It must not keep the italics of the
    // equation above.
    EXPECT_FALSE(leans(frame->textstream()->GetLength() - 2));
}

// Tries an equation without content and a power that lacks both base and exponent. What is shown
// in their place while editing must be gone in thumbnails, shows, images and print.
TEST(SlideTextView, onlyEditorsSeeWhatEquationsLack)
{
    for (const QString &line : { QString(), QStringLiteral("()^()") }) {
        SCOPED_TRACE(line.toStdString());
        Deck d;
        // A space keeps the placeholders from counting as empty. Otherwise their prompts would be
        // in the blank image, which finished views could not match.
        say(d.title, QStringLiteral(" "));
        say(d.body, QStringLiteral(" "));
        TestPane edited(d.p, d.slide);
        const QImage blank = edited.painted();
        TxBeanGCPRange at { 0, 0 };
        {
            TestStep step(d.p);
            omath::MathEditor(d.body->textFrame()).insert(at, line);
        }
        EXPECT_NE(blank, edited.painted());
        if (line.isEmpty()) {
            // The empty equation adds nothing to the shown text, so just the space of the body is
            // left.
            EXPECT_EQ(" ", shownText(d.body->textFrame()->textstream(), { 0, d.body->textFrame()->textstream()->GetLength() - 1 }));
        }
        for (const int view : { ThumbnailsView, PresenterShowView, ImageView, PrintPreviewView }) {
            TestPane finished(d.p, d.slide, view);
            EXPECT_EQ(blank, finished.painted()) << view;
        }
    }
}

// Goes through all four ways to flip a shape. A positive determinant means that the letters are
// not mirrored. A vertical flip turns them by half a circle: both diagonal factors become negative
// and their product stays positive.
TEST(SlideTextView, LettersAreNeverMirrored)
{
    Deck d;
    TestPane pane(d.p, d.slide);
    say(d.title, QStringLiteral("Spring"));
    for (const bool sideways : { false, true }) {
        for (const bool upsideDown : { false, true }) {
            d.title->setHorizontalFlipped(sideways);
            d.title->setVerticalFlipped(upsideDown);
            const QTransform t = pane.visual(d.title->textFrame())->calcTransFromCurrent2View();
            EXPECT_GT(t.determinant(), 0);
            EXPECT_EQ(upsideDown, t.m22() < 0);
        }
    }
}

// Forty equal lines make distances easy to foretell in multiples of one line, whose height is
// learned from the first scroll.
TEST(SlideTextView, NotesScrollByLines)
{
    Deck d;
    zbase::tv_stdptr<INotesPage> notes;
    d.slide->queryNotesPage(notes.put());
    const Xfrm place { 685800, 4400550, 5486400, 3600450 };
    VynIndividualShape *shape = LayoutCreator::BuildOneShape(notes.get(), -1, { PlaceholderBody }, &place, {});
    shape->makeTextFrame();
    QString lines;
    for (int i = 0; i < 40; ++i)
        lines += QStringLiteral("Say it\r");
    say(shape, lines.chopped(1));
    TestPane pane(d.p, notes.get(), NotesView);
    pane.painted();
    auto *notesText = pane.visual<VynNotespageTextFrameVisual>(shape->textFrame());
    ASSERT_TRUE(notesText);
    auto *text = static_cast<KVynTextViewHit *>(notesText->viewHit());
    int line = 0, moved = 0, offset = 0;
    // Reports how far it moved as a positive number and the new offset as a negative one.
    text->OnTxScroll(TxScrollLineDown, 0, &line, &offset);
    EXPECT_GT(line, 0);
    EXPECT_EQ(-line, offset);
    text->OnTxScroll(TxScrollLineDown, 3 * line, &moved, &offset);
    EXPECT_NEAR(3 * line, moved, 1);
    // Far more than the text has, so the offset must stop at 39 lines.
    text->OnTxScroll(TxScrollThumb, 1000000, nullptr, &offset);
    EXPECT_NEAR(-39 * line, offset, 40); // the last line stays in sight
    text->OnTxScroll(TxScrollLineUp, 0, &moved, nullptr);
    EXPECT_NEAR(-line, moved, 1);

    pane.enter(shape->textFrame(), 7 * 20);
    // Asked for again, since entering the text may have replaced the object.
    text = static_cast<KVynTextViewHit *>(notesText->viewHit());
    text->ScrollSelRangeToCenter(10 * line, &offset);
    EXPECT_NEAR(-15.5 * line, offset, line);
}

// Depth, a bevelled edge and a mere turn of the camera must each change the picture on their own.
TEST(SlideTextView, LettersHaveABody)
{
    using namespace drawing;
    Deck d;
    say(d.title, QStringLiteral("Spring"));
    TestPane pane(d.p, d.slide);
    const QImage flat = pane.painted();
    const struct {
        const char *name;
        double depth, edge;
        int turn; ///< degrees
    } cases[] = { { "depth", 762000, 0, 30 }, { "edge", 0, 152400, 0 }, { "turned only", 0, 0, 30 } };
    for (const auto &c : cases) {
        Shape3D shape = Shape3D::defaultShape3D();
        Scene3D scene;
        shape.setExtrusionHeight(c.depth);
        // Without an edge the bevel of the default shape is left alone.
        if (c.edge)
            shape.setTopBevel({ c.edge, c.edge });
        scene.setCameraType(CameraOrthographicFront);
        // Angles are given in 60000ths of a degree, so 30 degrees become 1800000.
        scene.setCameraRotation({ 0, c.turn * 60000, 0 });
        d.title->textFrame()->setShape3DProperties(shape);
        d.title->textFrame()->setTextFrameScene3D(scene);
        EXPECT_NE(flat, pane.painted()) << c.name;
    }
    d.title->textFrame()->resetShape3DProperties();
    d.title->textFrame()->resetTextFrameScene3D();
    // After both resets the picture must be the same as at the start, with nothing left of the
    // last case.
    EXPECT_EQ(flat, pane.painted());
}
