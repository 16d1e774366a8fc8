/*
 * Builds small presentations, copies a slide with duplicateSlide or copySlide and compares the
 * copy with its source. The first test follows shape ids through animation markup and checks that
 * undo works step by step. The other two also copy into a second presentation, where comment
 * numbers are free and the default text styles differ, so that staying at home and moving away can
 * be told apart.
 */
#include "vyn/model/slides/slide_copy.h"

#include "core/drawing/dl_values.h"
#include "core/drawing/known_shapes.h"
#include "core/store/atom.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>

// The timing names one shape that exists and one that doesn't. The first must be renamed to the
// copied shape, the second must keep its number, and that number must not go to a shape added
// later.
TEST(SlideCopy, animationsMoveTheCopiedShapes)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    ISlide *source = p.addSlide(layout);
    // A slide after the source, so that inserting at index 1 differs from appending.
    p.addSlide(layout);
    zbase::tv_stdptr<ISlide> copy;
    VynIndividualShape *shape = nullptr;
    {
        // The braces end the step before the checks, so shape, parts and copy are later undone
        // together.
        TestStep step(p);
        shape = LayoutCreator::CreateShape(source);
        shape->setExtents({ 5000, 7000 });
        zav::RawParts parts;
        const QByteArray timing = "<t><p:spTgt spid=\"" + QByteArray::number(shape->id()) + "\"/><p:spTgt spid=\"" + QByteArray::number(shape->id() + 1) + "\"/></t>";
        parts.append({ "timing", "timing", {}, zbase::byteSource(timing) });
        parts.append({ "transition", "AlternateContent", {}, zbase::byteSource("<t/>") });
        // The # in the owner marks this as a sound that belongs to the transition, which has to
        // come along under the same name.
        parts.append({ "transition#rId2", "audio", "audio/wav", zbase::byteSource("spid=\"1\"") });
        parts.append({ "page", "extLst", {}, zbase::byteSource("<e/>") });
        parts.append({ "attributes/page", "userDrawn", {}, zbase::byteSource("1") });
        source->getRecord()->setRawParts(parts);
        source->setHidden(true);
        ASSERT_EQ(S_OK, duplicateSlide(source, 1, copy.put()));
    }
    EXPECT_EQ(copy.get(), p->slides()->item(1));
    EXPECT_TRUE(copy->isHidden());
    // Exactly one shape is expected, because copyShapes removes whatever the new page brought with
    // it.
    const auto shapes = collectSlideShapes(copy.get(), [](drawing::AbstractShape *) { return true; });
    ASSERT_EQ(1u, shapes.size());
    EXPECT_EQ(QSizeF(5000, 7000), shapes[0]->extents());
    const auto *timing = copy->getRecord()->rawParts().find("timing", "timing");
    ASSERT_TRUE(timing);
    const unsigned missing = shape->id() + 1;
    EXPECT_EQ("<t><p:spTgt spid=\"" + QByteArray::number(shapes[0]->id()) + "\"/><p:spTgt spid=\"" + QByteArray::number(missing) + "\"/></t>", timing->bytes->read());
    EXPECT_EQ(shapes[0], drawing::KnownShapes::of(*copy->getShapeTree()).find(shapes[0]->id())) << "else each effect looks through all shapes for its own";
    {
        // A step of its own, so that the first undo below takes back this shape and leaves the
        // copy alone.
        TestStep step(p);
        // reserveMissingTargets took the number out of the pool during the copy; without that, the
        // new shape could get it and be moved by the effect.
        EXPECT_NE(missing, LayoutCreator::CreateShape(copy.get())->id()) << "what people add doesn't move";
    }
    // Takes back only the added shape; the parts checked next must still be on the copy.
    p.tool->Undo(0, 1);
    EXPECT_TRUE(copy->getRecord()->rawParts().find("transition", "AlternateContent"));
    EXPECT_TRUE(copy->getRecord()->rawParts().find("transition#rId2", "audio"));
    EXPECT_TRUE(copy->getRecord()->rawParts().find("attributes/page", "userDrawn")) << "else a copied design isn't known again";
    // Now the step with the duplication goes too, which leaves the two slides that were added
    // before it.
    p.tool->Undo(0, 1);
    int count = 0;
    p->slides()->getCount(&count);
    EXPECT_EQ(2, count);
}

// Numbers are counted per author within a presentation, so a copy beside its source needs new
// ones, while a copy elsewhere can keep its own.
TEST(SlideCopy, copiedCommentsGetNumbersThatAreFree)
{
    TestPresentation p, other;
    ISlide *source = p.addSlide(p.addLayout(p.addMaster()));
    zbase::tv_stdptr<ICommentAuthors> authors;
    p->getCommentAuthors(authors.put());
    // Lists the numbers in the order of the comments, so the comparisons below check the order
    // too.
    const auto numbers = [](ISlide *slide) {
        zbase::tv_stdptr<IComments> comments;
        std::vector<int> all;
        slide->getComments(comments.put());
        for (int i = 0; i < comments->Count(); ++i) {
            zbase::tv_stdptr<IComment> comment;
            comments->Item(i, comment.put());
            all.push_back(comment->GetIndex());
        }
        return all;
    };
    zbase::tv_stdptr<IComments> comments;
    source->getComments(comments.put());
    for (int i = 0; i < 2; ++i) {
        zbase::tv_stdptr<IComment> comment;
        comments->Add(comment.put());
        signComment(comment.get(), authors.get(), QStringLiteral("Ann"));
        // Only the second comment is an answer. It names the first by author and by number 1, the
        // reference that has to change when the copies are numbered.
        if (i) {
            zav::RawParts answer;
            const QByteArray author = QByteArray::number(comment->GetAuthorId());
            answer.append({ "cm", "extLst", {}, zbase::byteSource("<p15:parentCm authorId=\"" + author + "\" idx=\"1\"/>") });
            dynamic_cast<zav::KDTDAtom *>(comment.get())->setRawParts(answer);
        }
    }
    zbase::tv_stdptr<ISlide> copy, elsewhere;
    ASSERT_EQ(S_OK, duplicateSlide(source, -1, copy.put()));
    // The source must come out unchanged; only the copies move on to the next free numbers.
    EXPECT_EQ((std::vector<int> { 1, 2 }), numbers(source));
    EXPECT_EQ((std::vector<int> { 3, 4 }), numbers(copy.get()));
    zbase::tv_stdptr<IComments> copied;
    zbase::tv_stdptr<IComment> answer;
    copy->getComments(copied.put());
    // Items count from 0, so this is the second comment, the answer.
    copied->Item(1, answer.put());
    const auto *kept = dynamic_cast<zav::KDTDAtom *>(answer.get())->rawParts().find("cm", "extLst");
    ASSERT_TRUE(kept);
    // The parent was number 1 and its copy is number 3. The author stays the same within one
    // presentation, so only the end of the markup is compared.
    EXPECT_TRUE(kept->bytes->read().endsWith("idx=\"3\"/>")) << "the answer is for the copied comment";
    // Starts from the copy with 3 and 4 on purpose: had it been numbered afresh there, the result
    // would be 1 and 2.
    ASSERT_EQ(S_OK, copySlide(copy.get(), other.addLayout(other.addMaster()), -1, elsewhere.put()));
    EXPECT_EQ((std::vector<int> { 3, 4 }), numbers(elsewhere.get())) << "nobody has these there";
}

// Text without formatting of its own looks as its presentation's defaults say. Moved elsewhere, it
// must carry that look along rather than take on the defaults of the new place.
TEST(SlideCopy, plainTextKeepsTheLookOfItsDocument)
{
    TestPresentation p, other;
    ISlide *source = p.addSlide(p.addLayout(p.addMaster()));
    zbase::tv_stdptr<IKTextInShapeStyles> styles;
    ASSERT_EQ(S_OK, p->createDefaultTextStyles(styles.put(), 0));
    zav::KStyleSheet *plain = static_cast<KTextInShapeStyles *>(styles.get())->ensureSheet(TextTypeOther);
    // The flag chooses between character properties, with false, and paragraph properties, with
    // true.
    plain->ensureLevel(0, false)->setProperty(Chp::FontSize, 700);
    plain->ensureLevel(0, true)->setProperty(Pap::Alignment, TxAlignRight);
    // The text gets no properties here, so size and alignment can come only from the defaults set
    // above.
    LayoutCreator::CreateShape(source)->makeTextFrame()->ensureTextStream();
    zbase::tv_stdptr<IKTextInShapeStyles> theirs;
    ASSERT_EQ(S_OK, other->createDefaultTextStyles(theirs.put(), 0));
    const auto yellow = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(Qt::yellow))));
    // The property holds a bare pointer value, so the cast to IUnknown settles which base it
    // points to before the type is lost.
    static_cast<KTextInShapeStyles *>(theirs.get())->ensureSheet(TextTypeOther)->ensureLevel(0, false)
        ->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(yellow.get())));

    zbase::tv_stdptr<ISlide> near, far;
    ASSERT_EQ(S_OK, duplicateSlide(source, -1, near.put()));
    ASSERT_EQ(S_OK, copySlide(source, other.addLayout(other.addMaster()), -1, far.put()));
    const auto text = [](ISlide *slide) {
        return collectSlideShapes(slide, [](drawing::AbstractShape *) { return true; }).at(0)->textFrame()->textstream();
    };
    // No styles may be attached to the duplicate, or later changes to the defaults of its
    // presentation might no longer reach it.
    EXPECT_FALSE(text(near.get())->GetTextBoxStyles()) << "there its document still says so";
    zbase::tv_stdptr<KTextFontBase> font;
    zbase::tv_stdptr<KTextParaBase> para;
    text(far.get())->GetCurTextFont(0, font.put(), nullptr);
    text(far.get())->GetCurTextPara(0, para.put(), nullptr);
    EXPECT_EQ(700, int(font->GetPropA(Chp::FontSize, nullptr)));
    // The source sets no colour anywhere, so the copy must state the ordinary text colour itself
    // to keep the yellow default out.
    EXPECT_EQ(drawing::Color(drawing::Color::Text1), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)).color()) << "no yellow ink";
    EXPECT_EQ(TxAlignRight, int(para->GetPropA(Pap::Alignment, nullptr, nullptr)));
}
