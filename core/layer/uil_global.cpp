/*
 * Answers two questions about running interaction by passing them to the view's document control;
 * a null view, or one without such a control, gives false to both.
 */
#include "core/layer/uil_global.h"

#include "core/base/com_object.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"

static AbstractLayerControl *documentControl(IKView *view)
{
    return view ? view->GetDocumentControl() : nullptr;
}

bool hasLocalOrCaptureUilState(IKView *view)
{
    AbstractLayerControl *control = documentControl(view);
    return control && control->findLocalOrCaptureLayerControl();
}

bool isTouchEndNoMouseReleased(IKView *view)
{
    AbstractLayerControl *control = documentControl(view);
    return control && control->isTouchEndNoMouseReleased();
}
