/*
 * Checks the outline against the slides in both directions: edits on slides must show up in the
 * outline, and edits through the outline must land in the slides' own texts. One test compares it
 * after many random edits with a text put together from the shapes; the other makes chosen edits
 * and follows a registered range through them, then undoes them. Both share a fixture with one
 * layout and an outline frame over the presentation's document.
 */
#include "vyn/model/outline/outline_frame.h"

#include "core/base/strings.h"
#include "core/text/text_frame.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/testsupport/edits/random_edits.h"

#include <gtest/gtest.h>

namespace {

struct OutlineStreamTest : testing::Test {
    OutlineStreamTest()
    {
        IMaster *master = p.addMaster();
        layout = p.addLayout(master);
        frame = VynOutlineTextFrame::create(p.document.get());
        outline = frame->outline();
    }
    // The body runs before the members are destroyed, so the frame, and the outline it owns, go
    // while the presentation is still there.
    ~OutlineStreamTest() override { frame->decRef(); }

    VynIndividualShape *placeholder(ISlide *slide, PlaceholderType type, const QString &text)
    {
        const Xfrm place { 0, 0, 5486400, 3600450 };
        VynIndividualShape *shape = LayoutCreator::BuildOneShape(slide, -1, { type }, &place, {});
        shape->makeTextFrame();
        AbstractTextStream *stream = shape->textFrame()->ensureTextStream();
        if (!text.isEmpty())
            stream->InsertText(0, 0, wstr(text), text.size(), nullptr, 0);
        return shape;
    }
    /// What the slides say, found without the outline.
    QString wanted() const
    {
        QString all;
        for (int i = 0; ISlide *slide = p->slides()->item(i); ++i) {
            const auto texts = slidePlaceholderShapes(slide, false);
            // The outline has a paragraph for the title even where the slide has none to show, so
            // a bare mark is expected.
            if (texts.empty() || !isOutlineTitle(texts.front()))
                all += '\r';
            for (VynIndividualShape *shape : texts)
                all += shape->textFrame()->textstream() ? shape->textFrame()->textstream()->text() : QStringLiteral("\r");
        }
        return all.isEmpty() ? QStringLiteral("\r") : all;
    }

    TestPresentation p;
    ISlideLayout *layout;
    VynOutlineTextFrame *frame;
    KVynOutlineTextStream *outline;
};

}

TEST_F(OutlineStreamTest, isTheTextOfTheSlidesWhateverHappensToThem)
{
    {
        TestStep step(p);
        for (int i = 0; i < 4; ++i) {
            ISlide *slide = p.addSlide(layout);
            placeholder(slide, PlaceholderTitle, QStringLiteral("Title %1").arg(i));
            placeholder(slide, PlaceholderBody, QStringLiteral("one\rtwo %1").arg(i));
        }
    }
    EXPECT_EQ(wanted(), outline->text());
    RandomEdits edits(p.document.get(), p.tool.get(), 7);
    std::set<QString> seen;
    for (int i = 0; i < 300; ++i) {
        ASSERT_EQ("", edits.run(1));
        seen.insert(outline->text());
        ASSERT_EQ(wanted(), outline->text()) << edits.last() << " " << i;
        // Runs and paragraphs follow each other without gaps.
        int position = 0;
        for (int span = 0; span < outline->GetSpanCount(); ++span) {
            TxBeanGCPRange range;
            // Only the range is wanted, so no font is asked for. A position where two runs meet
            // must be found in the run that starts there.
            ASSERT_EQ(S_OK, outline->GetCurTextFont(span, nullptr, &range));
            ASSERT_EQ(position, range.start) << edits.last();
            ASSERT_EQ(span, outline->LocateSpanGCP(position));
            position = range.end();
        }
        EXPECT_EQ(outline->GetLength(), position);
    }
    // If the edits hardly touched titles or bodies, the comparisons above would pass without
    // proving much.
    EXPECT_LT(20u, seen.size()) << "the edits reach the outline";
    EXPECT_EQ("", edits.undoAll());
    EXPECT_EQ(wanted(), outline->text());
}

TEST_F(OutlineStreamTest, changesGoToTheSlidesAndRangesMoveWithTheirLetters)
{
    ISlide *first = nullptr, *second = nullptr;
    VynIndividualShape *title = nullptr, *body = nullptr;
    {
        TestStep step(p);
        first = p.addSlide(layout);
        second = p.addSlide(layout);
        title = placeholder(first, PlaceholderTitle, "One");
        body = placeholder(first, PlaceholderBody, "text");
        placeholder(second, PlaceholderTitle, "Two");
    }
    ASSERT_EQ("One\rtext\rTwo\r", outline->text());
    // Positions 9 to 11 are "Two"; the range must stay on these letters whatever changes before
    // them.
    const int mark = outline->GetTextRangeRegister()->create(0, { 9, 3 });
    // The register is handed out without a sync, so the ranges have to be brought up to date
    // first.
    const auto marked = [&] {
        outline->sync();
        const TxBeanGCPRange range = outline->GetTextRangeRegister()->range(mark);
        return outline->text(range.start, range.length);
    };
    // The inner block closes the step before anything is checked, and Undo below counts on one
    // step per call.
    const auto change = [&](const std::function<void()> &edit) {
        const uint32_t before = outline->revision();
        {
            TestStep step(p);
            edit();
        }
        EXPECT_NE(before, outline->revision());
        EXPECT_EQ("Two", marked());
    };
    // Position 5 is the second letter of "text", which begins at 4, so the new letter lands at 1
    // in the body's own text.
    change([&] { outline->InsertText(5, 0, u"e", 1, nullptr, 0); });
    EXPECT_EQ("teext\r", body->textFrame()->textstream()->text());
    // Written past the outline, straight into the slide: the outline must notice by itself and
    // move the range by two.
    change([&] { title->textFrame()->textstream()->InsertText(0, 3, u"First", 5, nullptr, 0); });
    change([&] {
        const TxBeanGCPRange across { 3, 6 }; // "st", a mark and "tee"
        outline->DeleteText(&across, 1, 1, 0);
    });
    EXPECT_EQ("Fir\rxt\rTwo\r", outline->text()) << "each text keeps its last mark";
    change([&] {
        zav::KPropertyBagRef bold(getDefaultTextPropTable());
        bold.set(Chp::Bold, 1);
        outline->SetTextProp({ 0, 6 }, bold.get(), TxMerge, 0, 0, nullptr);
    });
    // Positions 1 to 4 are "ir", the title's mark and "x", so the body's part is its first letter
    // alone.
    const std::vector<TxPart> parts = outline->partsOf({ 1, 4 });
    ASSERT_EQ(2u, parts.size());
    EXPECT_EQ(body->textFrame()->textstream(), parts[1].text);
    EXPECT_EQ((TxBeanGCPRange { 0, 1 }), parts[1].range);
    // Takes back the four calls of `change`, not the step that built the slides.
    p.tool->Undo(0, 4);
    EXPECT_EQ("One\rtext\rTwo\r", outline->text());
    EXPECT_EQ("Two", marked());

    // It can be laid out like any text.
    TxLayout layout;
    layout.width = 5000;
    EXPECT_EQ(3u, layout.layOut(outline, nullptr)->paragraphs().size());
}
