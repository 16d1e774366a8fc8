/*
 * Builds four shapes on a slide, sorts them with getSelectObjectProp() and compares the kinds and
 * text types with a table. The shapes are added in the order of the table, so found[i] belongs to
 * cases[i]. The end of the effect name table is tested as well.
 */
#include "vyn/ui/usage/animated_objects.h"

#include "core/drawing/group_shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"

#include <gtest/gtest.h>

TEST(AnimatedObjects, areToldByKindAndText)
{
    using Prop = AnimationObjectProp;
    TestPresentation p;
    VynShapeTree *tree = p.addSlide(p.addLayout(p.addMaster()))->getShapeTree();
    const struct {
        int placeholder; ///< -1: a plain rectangle
        const char *text;
        // Level for the last paragraph alone; 1 sets it apart from the paragraph before it.
        int secondLevel;
        Prop::ObjectType object;
        Prop::TextType kind;
    } cases[] = {
        { PlaceholderTitle, "One\rTwo", 0, Prop::Title, Prop::OneLevel },
        { PlaceholderBody, "One\rTwo", 1, Prop::Content, Prop::SeveralLevels },
        { PlaceholderFooter, "One", 0, Prop::Other, Prop::OneParagraph },
        { -1, "", 0, Prop::AutoShape, Prop::NoText },
    };
    AnimationTargets targets;
    for (const auto &c : cases) {
        VynIndividualShape *shape = tree->createShapeForPlaceholder(0, -1);
        if (c.placeholder >= 0)
            shape->setPlaceholderType(PlaceholderType(c.placeholder));
        // For an empty string no text is inserted, which is the NoText case.
        if (*c.text) {
            AbstractTextStream *text = shape->makeTextFrame()->ensureTextStream();
            const QString words = QString::fromLatin1(c.text);
            text->InsertTextEx(0, text->GetLength() - 1, reinterpret_cast<const WCHAR *>(words.utf16()), words.size(), nullptr, 0);
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            level.set(Pap::Level, c.secondLevel);
            // The range covers just the last character, so only the final paragraph gets the
            // level. In the body case the first paragraph keeps its own, and two levels are found.
            text->SetParaProp({ text->GetLength() - 1, 1 }, level.get(), TxMerge, 0, 0);
        }
        targets.shapes.push_back(shape);
    }
    const std::vector<Prop> found = getSelectObjectProp(targets);
    // Stops the test on a wrong count, because the loop uses one index for both lists.
    ASSERT_EQ(found.size(), std::size(cases));
    for (size_t i = 0; i < found.size(); ++i) {
        EXPECT_EQ(found[i].object, cases[i].object) << i;
        EXPECT_EQ(found[i].text, cases[i].kind) << i;
    }
    // 153 is the last index of the table and 154 the first number past it.
    EXPECT_EQ(transAnimationTypeToStr(153), QStringLiteral("Dynamic Digital"));
    EXPECT_TRUE(transAnimationTypeToStr(154).isEmpty());
}
