#include "vyn/tables/interaction/table_control.h"

#include "core/layer/layer_types.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/view/table_visual.h"

namespace objtable {

namespace {

/// Cells have the same texts as shapes.
class VynObjTableFactory final : public AbstractVisualFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override
    {
        return createTableVisual(model, context);
    }
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
    {
        auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(layer);
        return frame ? createTextFrameControl(frame, context) : nullptr;
    }
};

const bool s_isRegistered = [] {
    drawing::ShapeTreeFactory::setControlMaker(LayerType::Table, [](AbstractLayer *layer, AbstractContext *context) {
        return static_cast<AbstractLayerControl *>(new VynObjTableControl(layer, context));
    });
    return true;
}();

}

TableGraphic *VynObjTableControl::table()
{
    return static_cast<TableGraphic *>(getLayer()->getModel());
}

TableVisual *VynObjTableControl::tableVisual()
{
    return static_cast<TableVisual *>(getVisual());
}

TableSelection *VynObjTableControl::tableSelection()
{
    return static_cast<TableSelection *>(getSelection());
}

AbstractVisualFactory *VynObjTableControl::getVisualFactory()
{
    static VynObjTableFactory factory;
    return &factory;
}

}
