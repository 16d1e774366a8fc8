#pragma once
// Sets up the tools of a drawing. Programs call these from initUilControl of their control, in this order.
#include "core/base/types.h"

#include <QHash>

class AbstractLayerControl;
struct IKDrawingCanvas;

/// Binds moving, sizing, turning, adjusting and connecting to what can be grabbed.
HRESULT _Dg_RegisterLocalUils(AbstractLayerControl *control, int reserved);
HRESULT _Dg_RegisterFormatPainterFilter(AbstractLayerControl *control);

struct SelectToolOptions {
    int frame = 1; ///< a drag from an empty place selects what lies in the frame
    int touching = 0; ///< also what the frame only touches
    int reserved = 0;
};
HRESULT _Dg_RegisterSelectTool(AbstractLayerControl *control, const SelectToolOptions &options);
/// Drawing new shapes, so that it starts anywhere on the page. The control is the page's.
HRESULT _Dg_RegisterCreateHookFilter(IKDrawingCanvas *canvas, AbstractLayerControl *control);

namespace drawing {
/// Cursors for everything that can be grabbed.
void _RegisterDrawingCursor(QHash<uint32_t, int> &cursors);
}
