// Scripts find shapes by their place on the screen, and the other way round.
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/shell/window/window_for_tests.h"

TEST_F(WindowTest, findsShapesWhereTheyAreOnTheScreen)
{
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, second->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put());
    zbase::tv_stdptr<vynoldapi::Shape> added;
    // The shape spans 10 to 210 across and 10 to 110 down, so the point (100, 50) that is turned
    // into pixels below lies well inside it.
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 200, 100, added.put()));
    // Lets pending events run before places on the screen are asked for.
    QCoreApplication::processEvents();
    const auto document = zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow());
    int32_t x = 0, y = 0;
    ASSERT_EQ(S_OK, document->SlideToScreenPixelsX(100, &x));
    ASSERT_EQ(S_OK, document->SlideToScreenPixelsY(50, &y));
    zbase::tv_stdptr<IKCoreObject> found;
    EXPECT_EQ(S_OK, document->ShapeFromPoint(x, y, found.put()));
    const auto shape = found.query<vynoldapi::Shape>();
    // They differ at the start, so that an id which can't be read doesn't pass for the right one.
    int32_t expected = 0, id = -1;
    added->get_Id(&expected);
    EXPECT_TRUE(shape && SUCCEEDED(shape->get_Id(&id))) << x << ' ' << y;
    EXPECT_EQ(expected, id);
}
