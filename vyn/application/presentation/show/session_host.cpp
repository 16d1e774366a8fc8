/*
 * Answers for the session of a show with fixed values, hands rectangles through unchanged because
 * layer and view coincide, and calls a shape visible unless it is null or hidden.
 */
#include "vyn/application/presentation/show/session_host.h"

#include "core/drawing/shape.h"

HRESULT KSldShowSessionHost::GetSessionInfo(Info *out)
{
    if (!out)
        return E_INVALIDARG;
    // The third belongs to whoever asks.
    out->values[0] = 1;
    out->values[1] = out->values[3] = 0;
    return S_OK;
}

HRESULT KSldShowSessionHost::LayerRectToView(int, const RECT *in, RECT *out)
{
    *out = *in;
    return S_OK;
}

int KSldShowSessionHost::IsShapeVisible(IKShape *shape, int, int)
{
    return shape && !shape->coreShape()->isHidden();
}
