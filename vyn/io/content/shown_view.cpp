/*
 * Tells how a presentation is shown, either now, asked of its first window through the automation
 * interfaces, or when it was last left, as kept in the settings of its normal view. Both ways end
 * in a ShownView whose values stay -1 where no answer was found, so a known type can come with an
 * unknown zoom.
 */
#include "vyn/io/content/shown_view.h"

#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/presentation_base.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/model/document/presentation.h"

ShownView shownViewOf(KPresentation *presentation)
{
    const auto document = zbase::queryInterface<vynoldapi::PresentationBase>(presentation->getDocument());
    zbase::tv_stdptr<vynoldapi::DocumentWindows> windows;
    zbase::tv_stdptr<vynoldapi::DocumentWindow> window;
    zbase::tv_stdptr<vynoldapi::View> view;
    if (!document || FAILED(document->get_Windows(windows.put())) || !windows || FAILED(windows->Item(1, window.put())) || !window)
        return {};
    ShownView shown;
    oldapi::ZavTriState fits {};
    int32_t type = 0, zoom = 0;
    window->get_ViewType(&type);
    shown.type = type;
    // Asked in the normal view alone; zoom stays -1 if a step fails. A fitted view counts as 0
    // whatever its per cent: 73 with ZoomToFit set gives 0.
    if (type == ViewType::Normal && SUCCEEDED(window->get_View(view.put())) && view && SUCCEEDED(view->get_Zoom(&zoom))
        && SUCCEEDED(view->get_ZoomToFit(&fits)))
        shown.zoom = int(fits) ? 0 : zoom;
    return shown;
}

constexpr int LastType = 3, LastZoom = 4; // places in the settings; the first one tells that a file gave them

ShownView lastViewOf(KPresentation *presentation)
{
    zbase::tv_stdptr<INormalView> settings;
    if (FAILED(presentation->getNormalView(settings.put())) || settings->isNew())
        return {};
    return { settings->getValue(LastType), settings->getValue(LastZoom) };
}

void setLastView(KPresentation *presentation, const ShownView &view)
{
    zbase::tv_stdptr<INormalView> settings;
    if (FAILED(presentation->getNormalView(settings.put())))
        return;
    settings->setValue(LastType, view.type);
    settings->setValue(LastZoom, view.zoom);
}
