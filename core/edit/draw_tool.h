#pragma once
#include "core/base/ptr.h"
#include "core/layer/msg_handler.h"

struct IKDrawingCanvas;

/// Draws new shapes while a drawing tool is on: boxes, lines, freeforms, text boxes. It lies over everything on the
/// page.
zbase::tv_stdptr<IKSharedMsgHandler> createDrawTool(IKDrawingCanvas *canvas, AbstractLayerControl *page);
