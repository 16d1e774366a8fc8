#pragma once
#include "core/base/ptr.h"
#include "core/layer/msg_handler.h"

/// Moves the selected shapes; Ctrl leaves a copy, Shift keeps to one direction, Alt ignores grid and guides.
zbase::tv_stdptr<IKMouseLocalUil> createMoveTool(AbstractLayerControl *control);
/// Sizes them by the same factors; Shift changes whether the proportions are kept, Ctrl keeps the centre.
zbase::tv_stdptr<IKMouseLocalUil> createSizeTool(AbstractLayerControl *control);
/// Turns each about its centre; Shift by steps.
zbase::tv_stdptr<IKMouseLocalUil> createRotateTool(AbstractLayerControl *control);
/// Drags an adjust value of one shape.
zbase::tv_stdptr<IKMouseLocalUil> createAdjustTool(AbstractLayerControl *control);
/// Drags the end of a line; one of a connector docks where it is dropped.
zbase::tv_stdptr<IKMouseLocalUil> createLineEndTool(AbstractLayerControl *control);
