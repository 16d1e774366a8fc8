#pragma once
// What people format: the selection of a pane, whatever it is. Null or empty: there is nothing to format.
#include "core/drawing/format_item.h"
#include "core/text/text_target.h"

struct IKView;

/// The selected shapes, cells or parts of a chart.
FormatTargetPtr selectedFormats(IKView *view);
/// The selected text or the caret, else all text of what is selected. forChange: also of shapes that had none so far.
TextTarget selectedTexts(IKView *view, bool forChange = false);
