/*
 * Checks shapes, names, effects and placeholders on small presentations that each test builds for
 * itself, from a master by way of a layout to a slide. The shape trees make the shapes as they do
 * in use, so that the tests also go through what the trees do when shapes come, change and leave.
 * Expected places are in twips, while the shapes are set in EMU.
 */
#include "core/base/units.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "vyn/model/shapes/shape_geometry.h"

#include "core/drawing/group_shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/shape_type.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/design_names.h"

#include <gtest/gtest.h>

// Sets the place within the parent, so for a child of a group in the group's inner measure, not on
// the slide.
static void place(drawing::AbstractShape *shape, const QRectF &twips)
{
    shape->setOffset(twips.topLeft() * EmuPerTwip);
    shape->setExtents(twips.size() * EmuPerTwip);
}

TEST(ShapeGeometry, CentresFollowTurnedAndMirroredGroups)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    VynShapeTree *tree = slide->getShapeTree();
    drawing::GroupShape *group = tree->_createGroupShape(-1);
    place(group, { 1000, 1000, 400, 200 });
    group->setChildOffset(QPointF(0, 0));
    group->setChildExtents(QSizeF(200, 100) * EmuPerTwip); // shown twice as large
    VynIndividualShape *shape = tree->createShapeForPlaceholder(0, -1);
    place(shape, { 10, 20, 40, 10 });
    EXPECT_EQ(calcShapeAchorRect(shape), QRectF(10, 20, 40, 10));
    // Turning goes about the centre, so the upright rectangle stays. toRect() takes away what
    // rounding leaves.
    shape->setRotation(drawing::Angle::fromDegree(30));
    EXPECT_EQ(calcShapeAchorRect(shape).toRect(), QRect(10, 20, 40, 10));
    shape->setRotation(0);
    group->addChild(shape);
    const auto center = [shape] { return calcShapeAchorRect(shape).center().toPoint(); };
    // The group shows its inside of 200 by 100 on 400 by 200, twice as large: 1000 + 2 * 10 =
    // 1020, 1000 + 2 * 20 = 1040, and 40 by 10 becomes 80 by 20.
    EXPECT_EQ(calcShapeAchorRect(shape).toRect(), QRect(1020, 1040, 80, 20));
    group->setHorizontalFlipped(true);
    // The shape's centre was at 1060, 1050. Mirrored about the group's middle at 1200, x becomes 2
    // * 1200 - 1060 = 1340, and y stays.
    EXPECT_EQ(center(), QPoint(1340, 1050));
    group->setHorizontalFlipped(false);
    group->setRotation(drawing::Angle::fromDegree(90)); // about 1200, 1100
    // From the group's centre to the shape's it is -140, -50. A quarter turn clockwise, with y
    // pointing down, makes that 50, -140, which leads to 1250, 960.
    EXPECT_EQ(center(), QPoint(1250, 960));

    EXPECT_EQ(adjustShapeSizeToPage({ 38400, 1000 }, { 19200, 10800 }), QSizeF(19200, 500));
    EXPECT_EQ(adjustShapeSizeToPage({ 100, 50 }, { 19200, 10800 }), QSizeF(100, 50));
}

TEST(EffectTypes, TextsWithNumbersCountUp)
{
    // A single digit doesn't count, but one with a comma after it does, while marks without a
    // digit don't. Too many digits in a row are refused, yet a short number after them makes the
    // text count again.
    const struct {
        const char *text;
        bool counts;
    } cases[] = { { "12", true }, { "7", false }, { "ab", false }, { "up 3.5 %", true }, { "1,234,567", true },
        { "1234567890123456789012345", false }, { "1234567890123456789012345 78", true }, { "a1,", true }, { "a.,", false } };
    for (const auto &test : cases)
        EXPECT_EQ(HasDynamicDigits(QString::fromLatin1(test.text)), test.counts) << test.text;

    TestPresentation p;
    VynIndividualShape *shape = p.addSlide(p.addLayout(p.addMaster()))->getShapeTree()->createShapeForPlaceholder(0, -1);
    EXPECT_EQ(GetShapeAnimationType(shape), 0x1Eu);
    AbstractTextStream *text = shape->makeTextFrame()->ensureTextStream();
    text->InsertTextEx(0, 0, u"42", 2, nullptr, 0);
    // The digits add the lowest bit to what the empty shape had: 0x1E becomes 0x1F.
    EXPECT_EQ(GetShapeAnimationType(shape), 0x1Fu);
    EXPECT_TRUE(ValidDynamicNumberType(shape, nullptr));
    // The text is still 42, so by its animation type the shape could have the effect. It is the
    // kind of placeholder that makes ValidDynamicNumberType refuse.
    shape->setPlaceholderType(PlaceholderDate);
    EXPECT_FALSE(ValidDynamicNumberType(shape, nullptr));
    EXPECT_TRUE(CanApplyEffect(DynamicNumberEffect, GetShapeAnimationType(shape)));
    EXPECT_FALSE(CanApplyEffect(84, ~0u)); // a media command
    EXPECT_TRUE(CanApplyEffect(65522, 0)); // a path that the user draws
}

TEST(Layouts, NamesStayDifferent)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *layout = p.addLayout(master), *other = p.addLayout(master);
    // A number in front that is taken gives way to counting from 1, so 3_Blank becomes 1_Blank and
    // not 1_3_Blank. In _Blank no number precedes the line, so the name stays whole behind the new
    // one. Capitals make a difference.
    const struct {
        const char16_t *name;
        QStringList before;
        const char *after;
    } cases[] = { { u"Blank", {}, "Blank" }, { u"Blank", { "Blank", "1_Blank" }, "2_Blank" },
        { u"3_Blank", { "3_Blank" }, "1_Blank" }, { u"_Blank", { "_Blank" }, "1__Blank" }, { u"blank", { "Blank" }, "blank" } };
    for (const auto &test : cases) {
        layout->setName(test.name);
        LayoutNames names;
        // One layout bears all the former names in turn. In the second case it is called 1_Blank
        // by the time the name is sought, so Blank must have been remembered as text for 2_Blank
        // to come out.
        for (const QString &name : test.before) {
            other->setName(wstr(name));
            names.add(other);
        }
        names.add(layout);
        EXPECT_EQ(test.after, pageName(layout).toStdString());
        // Made from the master, the names are gathered from its layouts, and the new one must be
        // among them.
        EXPECT_TRUE(LayoutNames(master).contains(pageName(layout)));
    }
}

TEST(ShapeCreation, newFormsHaveTheirTextInTheMiddleAndTextBoxesFollowTheirs)
{
    TestPresentation p;
    VynShapeTree *tree = p.addSlide(p.addLayout(p.addMaster()))->getShapeTree();
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(tree->createDynamicShapeFactory());
    drawing::AbstractShape *form = factory->createNormalShape(drawing::ShapeRect, true);
    AbstractTextStream *text = form->makeTextFrame()->ensureTextStream();
    // The alignment is read from a paragraph, to see that the styles of the new form reach its
    // text.
    text->InsertTextEx(0, 0, u"x", 1, nullptr, 0);
    zbase::tv_stdptr<IKTextPara> para;
    const TxBeanGCPRange first { 0, 1 };
    int alignment = 0;
    ASSERT_EQ(text->GetTextParas(&first, 0, para.put()), S_OK);
    EXPECT_EQ(para->GetAlignment(&alignment), S_OK);
    EXPECT_EQ(alignment, TxAlignCenter);
    EXPECT_EQ(form->textFrame()->textAnchorType(), drawing::TextAnchoringType::Middle);

    drawing::AbstractShape *box = factory->createTextBox(drawing::ShapeRect, true, false);
    EXPECT_EQ(box->textFrame()->autoFit(), drawing::TextAutoFit::ShapeToText);

    drawing::ShapeTree *onChart = adopt(tree, tree->createUserShapeTree());
    const std::unique_ptr<drawing::KDynamicShapeFactory> drawer(onChart->createDynamicShapeFactory());
    drawing::AbstractShape *label = drawer->createTextBox(drawing::ShapeRect, true, false);
    // 45720 EMU are a twentieth of an inch.
    EXPECT_EQ(label->textFrame()->textInset(), QMargins(45720, 45720, 45720, 45720)) << "charts are small";
    EXPECT_EQ(label->textFrame()->autoFit(), drawing::TextAutoFit::ShapeToText);
}

TEST(Placeholders, keepPlaceAndFormWhenTheLayoutLosesTheirs)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    const auto add = [](ISlideBase *page) {
        VynIndividualShape *shape = page->getShapeTree()->createShapeForPlaceholder(0, -1);
        shape->setPlaceholderType(PlaceholderBody);
        shape->setPlaceHolderIndex(11);
        return shape;
    };
    // The same kind and index 11 bring the two together. Only the layout's placeholder gets a form
    // and a place, so whatever the follower has after the removal must have been handed on to it.
    VynIndividualShape *source = add(layout), *follower = add(p.addSlide(layout));
    source->setPresetGeometry(drawing::ShapeEllipse);
    source->setOffset({ 635000, 1270000 });
    source->setExtents({ 2540000, 3810000 });
    ASSERT_EQ(follower->follow(), source);

    layout->getShapeTree()->removeChild(source);
    EXPECT_EQ(follower->geometryType(), drawing::ShapeEllipse);
    EXPECT_EQ(follower->offset(), QPointF(635000, 1270000));
    EXPECT_EQ(follower->extents(), QSizeF(2540000, 3810000));
    EXPECT_EQ(follower->placeholder()->index(), 0xFFFFFFFF); // another 11 of the layout is none of its business
}
