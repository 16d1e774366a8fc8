/*
 * Turns a mouse press into a first slide and then gives up its turn as the handler, whether the
 * slide came about or not. With sections, the first one becomes active and is opened.
 */
#include "vyn/interaction/selection/slide_creator.h"

#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/core_view_services.h"

KVynSlideCreator::KVynSlideCreator(KVynUilControl *control)
    : m_control(control)
{
    setLayerControl(control->getLayerControl());
}

HRESULT KVynSlideCreator::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int, int)
{
    if (event != MousePress)
        return S_OK;
    const UilHostBinding &host = m_control->host();
    bool added = false;
    if (host.presentation) {
        KTransToolGuard step(host.undo, "New Slide");
        // insertSlide reads the slide back through this pointer to give it a transition, so it
        // needs a real place even though nobody here uses the slide.
        step.done = added = SUCCEEDED(insertSlide(host.presentation, 0, zbase::tv_stdptr<ISlide>().put()));
    }
    if (added && host.sections) {
        host.sections->SetCurrentSectionIndex(0);
        host.sections->SetActiveSectionNumber(1);
        host.sections->SetSectionExpanded(1, true); // or nobody would see it
    }
    const HRESULT result = m_control->LeaveLocalUil();
    if (added && ViewTools::get().slideAdded)
        ViewTools::get().slideAdded();
    return result;
}
