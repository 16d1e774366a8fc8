/*
 * Turns a press on a slide thumbnail into a jump of the running show, and swallows other mouse
 * events except the wheel.
 */
#include "vyn/interaction/control/podium_thumbnails.h"

#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/view/panes/pane.h"

HRESULT KVynPodiumThumbnailHandle::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    if (event == MouseWheelForward || event == MouseWheelBack)
        return NotHandled;
    ZavHitTest test;
    PaneHit hit;
    layerControl()->hitTest(x, y, 0, &test);
    // The order matters: the object may be cast only once the kind is known to be HitSlide.
    if (event != MousePress || test.kind != HitSlide || !test.object
        || FAILED(static_cast<IVynHitTestInfo *>(test.object)->GetHitRecord(&hit)) || hit.part != PaneHit::OnSlide)
        return S_OK;
    IKVynView *show = host().window->GetPaneByKind(PresenterShowView);
    zbase::tv_stdptr<IKShowProgress> progress;
    // GoTo counts from 0, so target 3 becomes GoTo(2).
    if (show && SUCCEEDED(show->QueryService(iidOf<IKShowProgress>(), progress.putVoid())) && progress)
        progress->GoTo(hit.target - 1);
    return S_OK;
}
