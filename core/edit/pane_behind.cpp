/*
 * Tells whether the active view shows something other than this control does, by comparing
 * selection descriptor, layout type and root model.
 */
#include "core/edit/pane_behind.h"

#include "core/layer/application.h"
#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"

bool drawing::isBehind(AbstractLayerControl *control)
{
    IKApplication *application = control->getApplication();
    // A missing application, view, control or context ends the chain with null, and the control
    // then doesn't count as behind.
    IKView *front = application ? application->activeView() : nullptr;
    AbstractLayerControl *other = front ? front->GetDocumentControl() : nullptr;
    const AbstractContext *there = other ? other->getContext() : nullptr, *here = control->getContext();
    // Each document counts its windows by itself.
    return there
        && (there->getSelDescriptor() != here->getSelDescriptor() || there->getLayoutType() != here->getLayoutType()
            || other->getLayer()->getRootModel() != control->getLayer()->getRootModel());
}
