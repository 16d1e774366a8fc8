#pragma once
// What people format: the selection of a pane, whatever it is. Null or empty: there is nothing to format.
#include "core/drawing/format_item.h"
#include "core/text/text_target.h"

struct IKShapeRange;
struct IKView;

/// Borrowed.
IKShapeRange *selectedShapes(IKView *view);

/// Of the shapes, and of all that groups and tables hold. forChange: also of those that had none so far.
std::vector<drawing::AbstractTextFrame *> textFramesIn(const QList<drawing::AbstractShape *> &shapes, bool forChange = false);
/// All their text.
TextTarget textsIn(const QList<drawing::AbstractShape *> &shapes, bool forChange = false);
/// Quicker, for buttons.
bool holdText(const QList<drawing::AbstractShape *> &shapes);

/// The selected shapes, cells or parts of a chart.
FormatTargetPtr selectedFormats(IKView *view);
/// The selected text or the caret, else all text of what is selected. forChange: also of shapes that had none so far.
TextTarget selectedTexts(IKView *view, bool forChange = false);
