/*
 * Checks what KSlideScale does to places, pictures, lines and letters: small presentations are
 * built, scaled and compared with numbers worked out by hand. Page sizes are handed to KSlideScale
 * in twips and set nowhere on the presentation, while shapes, insets and lines are in EMU, so
 * expected places go through EmuPerTwip. Each test, and each row of a table of cases, starts from
 * a new TestPresentation, so no result depends on an earlier row. Where a test calls Undo, the
 * changes were made inside a TestStep whose scope has ended by then.
 */
#include "vyn/model/slides/slide_scale.h"

#include "core/base/units.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/default_placeholders.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/individual_shape.h"

#include <gtest/gtest.h>

#include <cmath>

using zbase::tv_stdptr;

// Answers the value in effect at position 0, whether the run states it or takes it from a list
// style, a layout or a master. The inherited flag is dropped, so equal numbers don't tell where a
// size came from.
static int sizeOf(VynIndividualShape *shape, uint32_t property = Chp::FontSize)
{
    AbstractTextStream *stream = shape->textFrame()->ensureTextStream();
    tv_stdptr<KTextFontBase> font;
    stream->GetCurTextFont(0, font.put(), nullptr);
    int isInherited = 0;
    return int(font->GetPropA(property, &isInherited));
}

TEST(SlideScale, ShapesKeepTheirProportions)
{
    const QSizeF standard(14400, 10800), wide(19200, 10800), large(28800, 21600);
    // The factor comes from the two ratios. Standard to wide gives 4/3 and 1: EnsureFit takes the
    // smaller, Maximize the larger. Doubling leaves EnsureFit at 1, and halving leaves Maximize at
    // 1.
    const struct {
        QSizeF from, to;
        ScaleSlideMode mode;
        double factor;
    } cases[] = {
        { standard, wide, ScaleSlideMode::EnsureFit, 1 },
        { standard, wide, ScaleSlideMode::Maximize, 4 / 3. },
        { wide, standard, ScaleSlideMode::EnsureFit, 0.75 },
        { standard, large, ScaleSlideMode::EnsureFit, 1 },
        { standard, large, ScaleSlideMode::Maximize, 2 },
        { large, standard, ScaleSlideMode::Maximize, 1 },
        { large, standard, ScaleSlideMode::EnsureFit, 0.5 },
    };
    for (const auto &c : cases) {
        TestPresentation p;
        ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide);
        const QPointF middle = QPointF(c.from.width(), c.from.height()) / 2 * EmuPerTwip;
        // Half the extents of 2000 by 1000 are taken off, so the shape is centred and its middle
        // must land on the middle of the new page whatever the factor is.
        shape->setOffset(middle - QPointF(1000, 500));
        shape->setExtents({ 2000, 1000 });
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> comment;
        ASSERT_EQ(S_OK, slide->getComments(comments.put()));
        ASSERT_EQ(S_OK, comments->Add(comment.put()));
        // Comments lie in whole twips, not EMU, and 600 to the right of the middle shows that
        // distances from it scale too. From standard to wide with Maximize, 600 becomes 800 and x
        // is 9600 + 800 = 10400.
        comment->SetPosition(int(c.from.width() / 2) + 600, int(c.from.height() / 2));
        KSlideScale(c.from, c.to, c.mode).updateSlideShapeState(slide);
        int x = 0, y = 0;
        comment->GetPosition(&x, &y);
        EXPECT_NEAR(c.to.width() / 2 + 600 * c.factor, x, 1);
        EXPECT_NEAR(c.to.height() / 2, y, 1);
        const QRectF place(shape->offset(), shape->extents());
        EXPECT_NEAR(2000 * c.factor, place.width(), 0.01);
        EXPECT_NEAR(c.to.width() / 2 * EmuPerTwip, place.center().x(), 0.01);
        EXPECT_NEAR(c.to.height() / 2 * EmuPerTwip, place.center().y(), 0.01);
    }
}

TEST(SlideScale, WhatCoversASlideHidesItsLayoutInAnotherPresentation)
{
    const QSizeF standard(14400, 10800), wide(19200, 10800);
    // A 4:3 picture that covers a 16:9 page is 19200 wide and would be 14400 high, of which 10800
    // show. The lost quarter is shared by top and bottom, 0.125 each. The third row was cut at the
    // left before, and that cut has to stay beside the new ones.
    const struct {
        QSizeF from, to;
        int texts;
        drawing::RelativeRectangle before, after;
        bool isCovered;
    } cases[] = {
        { standard, wide, 1, {}, { 0, 0.125, 0, 0.125 }, true },
        { wide, standard, 1, {}, { 0.125, 0, 0.125, 0 }, true },
        { standard, wide, 1, { 0.2, 0, 0, 0 }, { 0.2, 0.125, 0, 0.125 }, true },
        { standard, wide, 0, {}, {}, false }, // a scanned page
        { standard, wide, 2, {}, {}, false }, // a figure with its labels
    };
    for (const auto &c : cases) {
        TestPresentation p;
        ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
        VynIndividualShape *picture = LayoutCreator::CreateShape(slide), *box = LayoutCreator::CreateShape(slide);
        drawing::Fill fill(drawing::FillPicture);
        fill.setStretched(true);
        fill.setSourceRectangle(c.before);
        picture->setPicture(fill);
        box->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
        // Both reach exactly from edge to edge of the old page, which is what makes them
        // candidates for covering the new one.
        for (VynIndividualShape *shape : { picture, box }) {
            shape->setOffset({ 0, 0 });
            shape->setExtents(c.from * EmuPerTwip);
        }
        // The number of texts decides whether the picture counts as a backdrop: with one it is
        // cropped to cover the page, with none or two it must stay whole.
        for (int i = 0; i < c.texts; ++i)
            static_cast<AbstractTextStream *>(LayoutCreator::CreateShape(slide)->makeTextFrame()->ensureTextStream())->InsertTextEx(0, 0, u"a", 1, nullptr, 0);
        KSlideScale(c.from, c.to, ScaleSlideMode::Fit).updateNewSlideShapeState(slide);
        const QSizeF page = c.to * EmuPerTwip;
        EXPECT_EQ(QRectF(QPointF(), page), QRectF(box->offset(), box->extents()));
        // An uncropped picture keeps its size here, because Fit from standard to wide has the
        // factor 1. The plain box has no edges to lose and covers the page in each case.
        EXPECT_EQ(c.isCovered ? page : c.from * EmuPerTwip, picture->extents());
        // Beside a picture that stays 14400 wide on a page of 19200, the layout would show in
        // strips it was hidden from before, so its shapes are switched off.
        EXPECT_EQ(c.isCovered, bool(slide->displayMasterShapes()));
        const drawing::RelativeRectangle crop = picture->picture().sourceRectangle();
        EXPECT_NEAR(c.after.left, crop.left, 1e-6) << "not distorted";
        EXPECT_NEAR(c.after.top, crop.top, 1e-6);
        // The way back must widen the crop again instead of cutting the other two edges as well. A
        // picture that was cut from the start is left out, since its crop would not return to
        // zero.
        if (c.isCovered && c.before.isNull()) {
            KSlideScale(c.to, c.from, ScaleSlideMode::EnsureFit).updateWithBackdrops(slide, {});
            const drawing::RelativeRectangle back = picture->picture().sourceRectangle();
            EXPECT_NEAR(0, std::abs(back.left) + std::abs(back.top) + std::abs(back.right) + std::abs(back.bottom), 1e-6) << "all of it is back";
        }
    }
}

// What marked these words lay in the middle of the page, and they at its edge.
TEST(SlideScale, WordsInABoxAsLargeAsTheSlideStayWithTheShapesOnIt)
{
    const QSizeF standard(14400, 10800), wide(19200, 10800), phone(10800, 19200);
    const std::pair<QSizeF, QSizeF> cases[] = { { standard, phone }, { standard, wide }, { wide, phone }, { phone, wide } };
    for (const auto &[from, to] : cases) {
        TestPresentation p;
        ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
        VynIndividualShape *box = LayoutCreator::CreateShape(slide), *frame = LayoutCreator::CreateShape(slide);
        box->setFill(drawing::Fill(drawing::Color::fromRgb(0x0000FF)));
        box->setOffset({ 0, 0 });
        box->setExtents(from * EmuPerTwip);
        static_cast<AbstractTextStream *>(box->makeTextFrame()->ensureTextStream())->InsertTextEx(0, 0, u"a", 1, nullptr, 0);
        // Worked out anew at each call, as both the box and its insets change. The frame starts on
        // exactly this area and serves as the mark that the words must stay with.
        const auto words = [box] { return QRectF(box->offset(), box->extents()).marginsRemoved(box->textFrame()->textInset()); };
        frame->setOffset(words().topLeft());
        frame->setExtents(words().size());
        for (const QSizeF &size : { to, from }) {
            // The second round starts from the page that the first one made. The frame doesn't
            // regain its first size: standard to phone gives 0.75 and back 0.5625, about 0.42
            // together. So it is compared with the words, not with where it began.
            KSlideScale(size == to ? from : to, size, ScaleSlideMode::EnsureFit).updateWithBackdrops(slide, {});
            EXPECT_EQ(QRectF(QPointF(), size * EmuPerTwip), QRectF(box->offset(), box->extents()));
            const QRectF shape(frame->offset(), frame->extents());
            // From standard to phone the old page shrinks to 10800 by 8100 in the middle of 19200,
            // so the insets above and below must grow by 5550 twips. They are whole numbers, hence
            // a few EMU of tolerance.
            EXPECT_LT((shape.topLeft() - words().topLeft()).manhattanLength(), 5);
            EXPECT_LT((shape.bottomRight() - words().bottomRight()).manhattanLength(), 5);
        }
    }
}

/// On labels they would cover what they belong to.
TEST(SlideScale, LinesAndShadowsKeepTheirProportions)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const auto add = [slide](const drawing::Outline &line) {
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide);
        shape->setOutline(line);
        return shape;
    };
    drawing::Outline thick, usual;
    thick.setFill(drawing::Fill(drawing::FillSolid));
    thick.setWidth(38100);
    usual.setFill(drawing::Fill(drawing::FillSolid));
    // Three cases of scaleLook: a width of its own, a visible line that states no width, and no
    // line. The second must get the width it is shown with written down before that is scaled; the
    // third must not gain a line.
    VynIndividualShape *own = add(thick), *silent = add(usual), *bare = add({});
    drawing::EffectList shadow;
    shadow.mutableOuterShadow().distance = 50800;
    own->setEffects(shadow);
    auto *text = dynamic_cast<KTextStreamBase *>(own->makeTextFrame()->ensureTextStream());
    zav::KPropertyBagRef letters(getDefaultTextPropTable());
    letters.set(Chp::Kerning, 1200);
    text->SetTextProp({ 0, 1 }, letters.get(), TxMerge, 0, 0, nullptr);

    // Both ratios are a quarter, so 38100 becomes 9525, the distance 50800 becomes 12700 and
    // kerning 1200 becomes 300.
    const KSlideScale label({ 14400, 10800 }, { 3600, 2700 }, ScaleSlideMode::EnsureFit);
    {
        TestStep step(p);
        label.updateSlideShapeState(slide);
    }
    EXPECT_DOUBLE_EQ(9525, own->outline().width());
    EXPECT_DOUBLE_EQ(12700, own->effects().getOuterShadow()->distance);
    EXPECT_DOUBLE_EQ(9525 / 4., silent->outline().width());
    EXPECT_TRUE(bare->outline().isNull());
    EXPECT_EQ(300, sizeOf(own, Chp::Kerning)) << "or letters would stand further apart";
    p.tool->Undo(0, 1);
    EXPECT_DOUBLE_EQ(38100, own->outline().width());
    EXPECT_EQ(1200, sizeOf(own, Chp::Kerning));
}

/// Texts shrink once, whoever says how large they are.
TEST(SlideScale, TextKeepsItsProportions)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *layout = p.addLayout(master);
    ISlide *slide = p.addSlide(layout);
    const Xfrm place { 838200, 365125, 10515600, 1325563 };
    LayoutCreator::BuildOneShape(master, -1, { PlaceholderBody }, &place, defaultTextBody(TextBody));
    LayoutCreator::BuildOneShape(layout, -1, { PlaceholderBody }, nullptr, defaultTextBody(TextBody));
    // The master has no slide number to follow, and no size is stated here. That makes stateSize
    // write one into the list style of this shape, which is then halved and reaches the number on
    // the slide.
    LayoutCreator::BuildOneShape(layout, -1, { PlaceholderSlideNumber }, &place, defaultTextBody(TextBody));
    auto *styles = dynamic_cast<KTextInShapeStyles *>(master->getMasterDataLink());
    ASSERT_TRUE(styles);
    zav::KStyleSheet *levels = styles->ensureSheet(TextTypeBody);
    levels->ensureLevel(0, false)->setProperty(Chp::FontSize, 640);
    levels->ensureLevel(0, true)->setProperty(Pap::LeftIndent, 400);
    // Counted in lines, unlike the indent above it, so it must come out unchanged while the indent
    // halves to 200.
    levels->ensureLevel(0, true)->setProperty(Pap::SpaceBefore, TxParaSpace::lines(20));

    const auto add = [slide](const Ph &ph, int size, ISlideBase *page = nullptr) {
        VynIndividualShape *shape = LayoutCreator::CreateShape(page ? page : slide);
        if (ph.type >= 0)
            LayoutCreator::BuildPlaceholder(shape, ph);
        auto *text = dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream());
        // Zero leaves size and spacing unstated, so that the text takes them from elsewhere.
        if (size) {
            zav::KPropertyBagRef bag(getDefaultTextPropTable());
            bag.set(Chp::FontSize, size);
            bag.set(Chp::Spacing, 600);
            text->SetTextProp({ 0, 1 }, bag.get(), TxMerge, 0, 0, nullptr);
        }
        return shape;
    };
    VynIndividualShape *inherits = add({ PlaceholderBody }, 0), *own = add({ PlaceholderBody }, 480);
    VynIndividualShape *box = add({}, 0), *small = add({}, 30), *number = add({ PlaceholderSlideNumber }, 0);
    VynIndividualShape *styled = add({}, 0);
    auto *words = dynamic_cast<KTextStreamBase *>(styled->textFrame()->textstream());
    words->CreateTextBoxStyles(_zav_GetDataLayer(words), 0);
    // A size in the text's own list style. scaleText reads the runs before it scales that style;
    // the other way round 560 would be halved twice, to 140.
    static_cast<KTextInShapeStyles *>(words->GetTextBoxStyles())->ensureSheet(TextTypeOther)->ensureLevel(0, false)->setProperty(Chp::FontSize, 560);
    ASSERT_EQ(640, sizeOf(inherits));
    ASSERT_EQ(560, sizeOf(styled));
    const int inset = box->textFrame()->textInsetLeft();

    const KSlideScale half({ 28800, 21600 }, { 14400, 10800 }, ScaleSlideMode::EnsureFit);
    {
        TestStep step(p);
        half.updateMasterAndLayoutShapeState(master);
        half.updateSlideShapeState(slide);
    }
    EXPECT_EQ(320, sizeOf(inherits));
    EXPECT_EQ(240, sizeOf(own));
    EXPECT_EQ(300, sizeOf(own, Chp::Spacing)) << "or headings set wide would need another line";
    EXPECT_EQ(TxDefaultFontSize / 2, sizeOf(box));
    EXPECT_EQ(280, sizeOf(styled));
    EXPECT_EQ(TxDefaultFontSize / 2, sizeOf(number)) << "which nobody stated";
    // Half of 30 would be 15, but scaledFontSize stops at TxMinFontSize.
    EXPECT_EQ(TxMinFontSize, sizeOf(small));
    for (VynIndividualShape *shape : { inherits, box })
        EXPECT_EQ(inset / 2, shape->textFrame()->textInsetLeft());
    EXPECT_EQ(200, int(*levels->level(0, true)->bag()->ownValue(Pap::LeftIndent)));
    EXPECT_EQ(TxParaSpace::lines(20), int(*levels->level(0, true)->bag()->ownValue(Pap::SpaceBefore)));
    p.tool->Undo(0, 1);
    EXPECT_EQ(640, sizeOf(inherits));
    EXPECT_EQ(480, sizeOf(own));

    // Turned on its side, the master's words grow, but frames that people placed shrink.
    VynIndividualShape *placed = add({ PlaceholderBody }, 0), *caption = add({}, 240, master);
    // Extents of its own set this placeholder apart from the one called inherits: its frame
    // shrinks with the slide's shapes instead of following the master.
    placed->setExtents({ 2000000, 1000000 });
    {
        TestStep step(p);
        const KSlideScale turned({ 10800, 21600 }, { 21600, 10800 }, ScaleSlideMode::EnsureFit);
        // The slide goes first here. The words of placed still inherit 640 and get 320 written
        // down; after the master they would start from 853 and end near 427.
        turned.updateSlideShapeState(slide);
        turned.updateMasterAndLayoutShapeState(master);
    }
    // The ratios are 2 and 0.5, yet text that follows the master grows by 4/3: 640 becomes 853 and
    // 480 becomes 640.
    EXPECT_EQ(853, sizeOf(inherits));
    EXPECT_EQ(640, sizeOf(own)) << "as much smaller as before";
    EXPECT_EQ(320, sizeOf(placed));
    EXPECT_EQ(320, sizeOf(caption)) << "on the master, like all words there";

    // They keep their size on a poster, and so do the words in them.
    {
        TestStep step(p);
        // Shapes keep the factor 1 under EnsureFit, while text that follows the master doubles.
        // The size of 320 that placed now states itself holds it back from that.
        const KSlideScale larger({ 14400, 10800 }, { 28800, 43200 }, ScaleSlideMode::EnsureFit);
        larger.updateSlideShapeState(slide);
        larger.updateMasterAndLayoutShapeState(master);
    }
    EXPECT_NEAR(2 * 853, sizeOf(inherits), 1);
    EXPECT_EQ(320, sizeOf(placed));
}

// Guards the rule in changeMasterStyleTextFont that the style for other text, which tables use,
// changes size just when width and height both change in the same direction. In the first two rows
// one side stays as it was, so 360 remains; in the third both double and it becomes 720.
TEST(SlideScale, LettersOfTablesStayOnANarrowerPage)
{
    const struct {
        QSizeF from, to;
        int size;
    } cases[] = { { { 19200, 10800 }, { 14400, 10800 }, 360 }, { { 14400, 8100 }, { 14400, 10800 }, 360 }, { { 14400, 10800 }, { 28800, 21600 }, 720 } };
    for (const auto &c : cases) {
        TestPresentation p;
        IMaster *master = p.addMaster();
        zav::KStyle *letters = static_cast<KTextInShapeStyles *>(master->getMasterDataLink())->ensureSheet(TextTypeOther)->ensureLevel(0, false);
        letters->setProperty(Chp::FontSize, 360);
        KSlideScale(c.from, c.to, ScaleSlideMode::Fit).updateMasterAndLayoutShapeState(master);
        EXPECT_EQ(c.size, int(*letters->bag()->ownValue(Chp::FontSize)));
    }
}
