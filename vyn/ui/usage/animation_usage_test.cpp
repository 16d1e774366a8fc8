/*
 * Checks through the automation interface how shapes are sorted by kind and text, using a title
 * without text, a box with one paragraph and a text box with two.
 */
#include "vyn/ui/usage/animation_usage.h"

#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

struct AnimationUsageTest : ShapesTest { };

TEST_F(AnimationUsageTest, tellsWhatAnEffectWasChosenFor)
{
    using Prop = AnimationObjectProp;
    const auto propOf = [](vynoldapi::Shape *shape, const char16_t *text) {
        // Null leaves the text of the shape as it is, which the title case needs.
        if (text)
            zbase::queryInterface<IZavShapeEx>(shape)->SetText(text);
        const Prop prop = animationObjectProp(shapeBehind(shape));
        return std::make_pair(prop.objectType, prop.textType);
    };
    zbase::tv_stdptr<vynoldapi::Shape> title, words;
    // Asserted, because the title is used further down.
    ASSERT_EQ(S_OK, shapes->Item(KVariant(1), title.put()));
    shapes->AddTextbox(oldapi::zavTextOrientationHorizontal, 10, 10, 100, 30, words.put());
    EXPECT_EQ(std::make_pair(Prop::Title, Prop::NoText), propOf(title.get(), nullptr));
    EXPECT_EQ(std::make_pair(Prop::AutoShape, Prop::OneParagraph), propOf(box().get(), u"Sale"));
    EXPECT_EQ(std::make_pair(Prop::TextBox, Prop::OneLevel), propOf(words.get(), u"one\rtwo"));
}
