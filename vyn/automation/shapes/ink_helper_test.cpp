/*
 * Checks that ink survives saving and opening, is counted and removed inside groups, comes back on
 * undo, and shows in pictures of slides. Both tests build their ink with draw.
 */
#include "vyn/automation/shapes/ink_helper.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/ink.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"

#include <gtest/gtest.h>

using namespace drawing;

static AbstractShape *draw(ISlide *slide, bool isMarker)
{
    AbstractShape *shape = slide->getShapeTree()->createIndividualShape(ShapeRect);
    ink::Ink ink;
    // One line from corner to corner. The ink's size equals the extents set below, so it is
    // neither stretched nor shrunk.
    ink.setTraces({ { { { 0, 0 } }, { { 360000, 720000 } } } }, { 360000, 720000 });
    ink.setColor(Color::fromQColor(Qt::red));
    ink.setLineWidth(2, ink::Point);
    ink.setHighlighter(isMarker);
    shape->mutableInk() = ink;
    shape->setOffset({ 720000, 720000 });
    shape->setExtents({ 360000, 720000 });
    return shape;
}

TEST(InkHelper, findsWhatFilesKeepAndRemovesIt)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ISlide *slide = presentation->coreDocument()->slides()->item(0);
    const auto helperOf = [](KVPresentation *of) {
        zbase::tv_stdptr<IKInkInfo> info;
        of->GetDocumentService(iidOf<IKInkInfo>(), info.putVoid());
        return info;
    };
    EXPECT_EQ(0, helperOf(presentation)->inkSlideCount());
    // Kept as a copy to compare with what is read from the file.
    const ink::Ink marker = draw(slide, true)->ink();
    // Drawn after the marker, so the group is the last child and the marker the one before it,
    // which the index childCount() - 2 below relies on.
    groupOf({ draw(slide, false), draw(slide, false) });

    const QString path = program.folder.filePath(QStringLiteral("ink.pptx"));
    ASSERT_EQ(S_OK, presentation->writeCopy(path, 0));
    KVPresentation *again = program.open(path);
    ASSERT_TRUE(again);
    ISlide *read = again->coreDocument()->slides()->item(0);
    VynShapeTree *tree = read->getShapeTree();
    ASSERT_EQ(slide->getShapeTree()->childCount(), tree->childCount());
    const AbstractShape *shape = tree->childAt(tree->childCount() - 2);
    EXPECT_EQ(marker, shape->ink());
    EXPECT_EQ(QSizeF(360000, 720000), shape->extents());

    const auto info = helperOf(again);
    // Three drawings, but all on one slide: slides are counted, not shapes.
    EXPECT_EQ(1, info->inkSlideCount());
    {
        // The inner block ends the step before the checks, so that Undo(1) takes back the removal
        // as a whole.
        KTransToolGuard step(again->GetTextTransactionTool(), QString());
        step.done = SUCCEEDED(info->removeAllInk());
    }
    EXPECT_EQ(0, info->inkSlideCount()) << "in groups, too";
    again->Undo(1);
    EXPECT_TRUE(info->hasInk(read));
}

TEST(InkHelper, picturesOfSlidesHaveTheirInk)
{
    TestProgram program;
    ISlide *slide = program.addPresentation()->coreDocument()->slides()->item(0);
    // Painted before drawing, as the same slide is changed afterwards; both pictures need the same
    // size for the comparison to mean anything.
    const QImage before = paintSlide(slide, { 400, 300 });
    draw(slide, false);
    EXPECT_NE(before, paintSlide(slide, { 400, 300 }));
}
