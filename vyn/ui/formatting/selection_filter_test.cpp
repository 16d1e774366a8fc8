// What people call the things on a slide, and choosing which of them the selection pane lists.
#include "core/drawing/outline.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/ui/formatting/selection_filter.h"

using zbase::tv_bstr;
using zbase::tv_stdptr;

// Each shape is added on top of the last, so the expected kinds below run from the newest shape
// back to the plain box.
TEST_F(ShapesTest, KindsFollowWhatPeopleSee)
{
    using namespace oldapi;
    QFile sound(program.file("beep.wav"));
    ASSERT_TRUE(sound.open(QIODevice::WriteOnly));
    sound.write(silence());
    sound.close();
    tv_stdptr<vynoldapi::Shape> plain = box(), text, outlined, photo, table, medium, group;
    shapes->AddTextbox(ZavTextOrientation(1), 0, 0, 100, 20, text.put());
    shapes->AddTextbox(ZavTextOrientation(1), 0, 40, 100, 20, outlined.put());
    shapes->AddPicture(tv_bstr(picture()).get(), zavFalse, zavTrue, 0, 0, -1, -1, photo.put());
    shapes->AddTable(2, 2, 50, 50, 200, 80, table.put());
    shapes->AddMediaObject(tv_bstr(sound.fileName()).get(), zavFalse, zavTrue, 0, 0, -1, -1, medium.put());
    // Counts from the end of the tree, starting at 1: after six additions 1 is the sound, 4 the
    // second text box and 6 the plain box.
    const auto last = [this](int back) {
        drawing::AbstractShape *tree = slide()->getShapeTree();
        return static_cast<drawing::AbstractShape *>(tree->getChild(tree->getChildCount() - back));
    };
    drawing::Outline line;
    line.setFill(drawing::Fill(drawing::Color::fromRgb(0)));
    // Only the second text box gets a line. It must then count as a Shape, while the untouched one
    // stays a TextBox.
    last(4)->setOutline(line);
    const ShapeKind kinds[] = { ShapeKind::Audio, ShapeKind::Table, ShapeKind::Picture, ShapeKind::Shape, ShapeKind::TextBox, ShapeKind::Shape };
    for (int i = 0; i < int(std::size(kinds)); ++i)
        EXPECT_EQ(shapeKindName(kinds[i]), shapeKindName(classifyShape(last(i + 1)))) << i;
}

TEST(SelectionFilter, OneKindOrAllButSome)
{
    ShapeKindFilter filter;
    KxVynSelectShapeFilterModel model(&filter, { ShapeKind::Table, ShapeKind::Picture, ShapeKind::Chart }, nullptr);
    const auto signs = [&] {
        // The Qt check states 0, 1 and 2 pick the sign: unchecked "-", partially checked "o",
        // checked "+".
        QString all;
        for (int row = 0; row < model.rowCount(); ++row)
            all += "-o+"[model.index(row).data(Qt::CheckStateRole).toInt()];
        return all;
    };
    EXPECT_EQ("++++", signs());
    model.toggleRow(model.index(2));
    // Row 0 stands for all kinds and is partial as soon as one of them is hidden.
    EXPECT_EQ("o+-+", signs());
    model.toggleRow(model.index(0));
    EXPECT_EQ("++++", signs());
    model.selectOnlyRow(model.index(3));
    EXPECT_EQ("o--+", signs());
    // Hiding the other rows must leave kinds without a row alone.
    EXPECT_TRUE(filter.isKindVisible(ShapeKind::Ink)) << "not on this slide";
    model.selectOnlyRow(model.index(0));
    EXPECT_EQ("++++", signs());
    // From a full check mark row 0 hides all rows; from a partial one, as above, it lists them
    // all.
    model.toggleRow(model.index(0));
    EXPECT_EQ("----", signs());
}
