/*
 * Checks that the report is silent before a change and names it afterwards. Two boxes are grouped
 * on a slide, the cases change the group, a box or its text one at a time, and each change is
 * undone before the next, since several cases expect the same line. Charts, diagrams and the
 * password follow on the same presentation without being undone.
 */
#include "vyn/io/compatibility/compatibility_checker.h"

#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format.h"
#include "core/text/text_stream_face.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/text/text_frame.h"

using namespace drawing;
using zbase::tv_stdptr;

TEST_F(ShapesTest, WhatOlderProgramsMissIsTold)
{
    const QString looks = QStringLiteral("with these effects"), boxes = QStringLiteral("text box"), letters = QStringLiteral("Letter spacing"),
                  others = QStringLiteral("become pictures");
    // Asks for the places to start with 1, so a finding on the masters alone isn't enough.
    const auto isTold = [this](const QString &what) {
        const auto lines = KCompatibilityChecker::check(presentation->coreDocument());
        return std::any_of(lines.begin(), lines.end(), [&](const KCompatibilityChecker::Line &line) {
            return line.text.contains(what) && line.places.startsWith(QLatin1Char('1'));
        });
    };
    const tv_stdptr<vynoldapi::Shape> first = box(), second = box(300);
    const int last = slide()->getShapeTree()->childCount() - 1;
    auto *shape = static_cast<VynIndividualShape *>(slide()->getShapeTree()->childAt(last));
    auto *frame = static_cast<VynTextFrame *>(shape->makeTextFrame());
    const TxBeanGCPRange all { 0, 4 };
    frame->ensureTextStream()->InsertText(0, 0, u"Text", 4, nullptr, 0);
    tv_stdptr<vynoldapi::Shape> group;
    // range counts from 1 and childAt from 0: with 4 children last is 3, the range takes the third
    // and fourth, and the group then stands at index 2. shape and frame were taken before and are
    // still used after the grouping.
    ASSERT_EQ(S_OK, range({ last, last + 1 })->Group(group.put()));
    AbstractShape *whole = slide()->getShapeTree()->childAt(last - 1);
    ASSERT_TRUE(whole->isGroupShape());
    Fill red(FillSolid);
    Outline line;
    line.setFill(red);

    const struct {
        const char *name;
        const QString &told;
        std::function<void()> change;
    } cases[] = {
        { "the colour of a group", looks, [&] { whole->setFill(red); } },
        { "bent text", looks, [&] { frame->setPresetTextGeometry(TextWave1); } },
        { "letters with an outline", looks, [&] {
             // The font is read, changed and written back over the four letters.
             tv_stdptr<IKTextFont> font;
             frame->textstream()->GetTextFonts(&all, 0, font.put());
             font->SetTextOutline(line);
             frame->textstream()->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr);
         } },
        { "letters that stand apart", letters, [&] {
             tv_stdptr<IKTextFont> font;
             frame->textstream()->GetTextFonts(&all, 0, font.put());
             font->SetSpacing(3);
             frame->textstream()->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr);
         } },
        { "columns", letters, [&] { frame->setColumn(2); } },
        { "what has no name of its own", others, [&] {
             // Expected under the last feature, which is noted only where no other finding has
             // marked the shape as changed.
             shape->setFill(Fill(FillPicture));
             frame->setTextFrameRotation(Angle::fromDegree(90));
         } },
        { "a text box that knows what it is for", boxes, [&] { frame->setTextBoxType(TextBoxType::Body); } },
    };
    for (const auto &c : cases) {
        EXPECT_FALSE(isTold(c.told)) << c.name;
        {
            // The scope ends the guard before the result is read and before Undo takes the step
            // back.
            KTransToolGuard step(&presentation->undo(), u"Change");
            c.change();
            step.done = 1;
        }
        EXPECT_TRUE(isTold(c.told)) << c.name;
        presentation->undo().Undo(0, 1);
    }
    tv_stdptr<vynoldapi::Shape> diagram, chart;
    EXPECT_FALSE(isTold(QStringLiteral("Charts")));
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 50, 50, 300, 200, 0, chart.put()));
    EXPECT_TRUE(isTold(QStringLiteral("Charts")));
    EXPECT_FALSE(isTold(QStringLiteral("SmartArt")));
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, diagram.put()));
    EXPECT_TRUE(isTold(QStringLiteral("SmartArt")));

    const auto isPasswordTold = [this] {
        const auto lines = KCompatibilityChecker::check(presentation->coreDocument());
        // isTold can't serve here: the password has no pages, so its places are a single space and
        // don't start with 1.
        return std::any_of(lines.begin(), lines.end(), [](const KCompatibilityChecker::Line &line) { return line.text.contains(QLatin1String("password to modify")); });
    };
    EXPECT_FALSE(isPasswordTold());
    presentation->put_WritePassword(zbase::tv_bstr("secret").get());
    EXPECT_TRUE(isPasswordTold());
}
