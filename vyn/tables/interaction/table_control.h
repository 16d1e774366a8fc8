#pragma once
// A table in one pane: what the pointer and the keys do to its cells, and what commands reach.
#include "core/layer/layer_control.h"

namespace objtable {

class TableGraphic;
class TableSelection;
class TableVisual;

class VynObjTableControl final : public DefaultLayerControl {
public:
    using DefaultLayerControl::DefaultLayerControl;

    TableGraphic *table();
    TableVisual *tableVisual();
    TableSelection *tableSelection();

    AbstractVisualFactory *getVisualFactory() override;
};

}
