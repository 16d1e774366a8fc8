#include "core/drawing/dynamic_shape_factory.h"
#include "core/layer/input.h"
#include "core/layer/selection.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/registration.h"
#include "vyn/view/panes/pane_for_tests.h"

#include <gtest/gtest.h>

using namespace objtable;

TEST(TableKeys, EscapeLeadsFromATextToTheWholeTable)
{
    registerTableControl();
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    drawing::AbstractShape *frame = factory->createNormalShape(drawing::ShapeRect, false);
    TableGraphic *table = adopt<TableGraphic>(frame, new TableGraphic);
    table->initialize(2, 2, { 2000000, 2000000 });
    const int selection = p->allotSelDescriptor();
    slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
    const auto pane = ShownPane::create(p.document.get(), SlideView, selection, { 960, 720 });

    auto *control = static_cast<VynObjTableControl *>(table->getLayerControl(pane->control->getContext()));
    control->editCell(1, 0);
    ASSERT_EQ((KObjTableCellRange { 1, 2, 0, 1 }), control->selectedCells());
    pane->control->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_TRUE(control->selectedCells().isEmpty());
    EXPECT_TRUE(slide->getShapeTree()->getSelection(selection)->isSelected(frame));
}
