#include "core/edit/selected_formats.h"

#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/view.h"

using namespace drawing;

/// The innermost active control of a kind that has something selected.
template <class Control, class Test> static Control *innermost(IKView *view, Test &&hasSelection)
{
    Control *found = nullptr;
    for (AbstractLayerControl *at = view ? view->GetDocumentControl() : nullptr; at; at = at->getActiveSubLayerCtrl()) {
        auto *fitting = dynamic_cast<Control *>(at);
        if (fitting && hasSelection(fitting))
            found = fitting;
    }
    return found;
}

FormatTargetPtr selectedFormats(IKView *view)
{
    auto *drawing = innermost<ShapeTreeControl>(view, [](ShapeTreeControl *control) {
        const ShapeTreeSelection *selection = control->shapeSelection();
        return selection && selection->getSelectedShapeCount();
    });
    return drawing ? formatTargetOf(drawing->shapeSelection()->getShapeSelection(), FormatsFor::User) : nullptr;
}

TextTarget selectedTexts(IKView *view, bool forChange)
{
    auto *control = innermost<ISelectedTexts>(view, [](ISelectedTexts *texts) { return texts->hasSelectedTexts(); });
    return control ? control->selectedTexts(forChange) : TextTarget();
}
