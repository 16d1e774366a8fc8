/*
 * Gives other code a narrow access to a pane: the slide object it shows, its viewport rectangle,
 * its colours, its view type and a way to repaint it. KVPane::createAnimationView makes the
 * object, which keeps the pane in m_pane and asks it afresh on each call. GetInterfacePackage
 * builds on the two colour getters and bundles what they find.
 */
#include "vyn/api/interfaces/animation_view.h"

#include "core/base/parameters.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"

using zbase::tv_stdptr;

namespace {

class KVAnimationView : public IKEzuView {
    Z_MAP_BEGIN(KVAnimationView)
    Z_ITEM(IKEzuView)
    Z_MAP_END
public:
    explicit KVAnimationView(KVPane *pane)
        : m_pane(pane)
    {
    }
    virtual ~KVAnimationView() = default;

    HRESULT GetShownObject(IUnknown **out) override { return out ? m_pane->GetShownSlideObject(out) : E_INVALIDARG; }
    HRESULT GetMainDocumentRect(QRect *out) override
    {
        IKVynViewPage *page = m_pane->GetViewPage();
        IKVynView *main = page ? page->GetMainView() : nullptr;
        return main ? main->GetViewportService()->GetViewRect(out) : E_FAIL;
    }
    HRESULT GetColorScheme(vynoldapi::ColorScheme **out) override
    {
        if (!out)
            return E_INVALIDARG;
        tv_stdptr<IUnknown> shown;
        if (FAILED(GetShownObject(shown.put())))
            return S_FALSE;
        // A slide answers for itself. For a custom layout the parent is asked as its master;
        // anything else is tried as a master directly, and S_FALSE means that there was none.
        if (const auto slide = shown.query<vynoldapi::_Slide>())
            return slide->get_ColorScheme(out);
        const auto layout = shown.query<vynoldapi::CustomLayout>();
        const auto object = shown.query<IKCoreObject>();
        const auto master = layout && object ? zbase::queryInterface<vynoldapi::_Master>(object->GetParent()) : shown.query<vynoldapi::_Master>();
        return master ? master->get_ColorScheme(out) : S_FALSE;
    }
    HRESULT GetExtraColors(vynoldapi::ExtraColors **out) override
    {
        const auto presentation = zbase::queryInterface<vynoldapi::PresentationBase>(m_pane->GetPresentation());
        return !out ? E_INVALIDARG : presentation ? presentation->get_ExtraColors(out) : E_FAIL;
    }
    HRESULT GetInterfacePackage(IInterfacePackage **out) override
    {
        // A package that can't be created gets the same answer as a null out.
        if (!out || FAILED(KInterfacePackage::create(out)))
            return E_INVALIDARG;
        tv_stdptr<vynoldapi::ColorScheme> scheme;
        tv_stdptr<vynoldapi::ExtraColors> colors;
        // S_FALSE is a success code too, but here it comes without a scheme, so only S_OK adds
        // one.
        if (GetColorScheme(scheme.put()) == S_OK)
            (*out)->add(iidOf<vynoldapi::ColorScheme>(), scheme.get());
        if (GetExtraColors(colors.put()) == S_OK)
            (*out)->add(iidOf<vynoldapi::ExtraColors>(), colors.get());
        return S_OK;
    }
    int GetWindowViewType() override
    {
        int32_t type = 0;
        m_pane->window()->get_ViewType(&type);
        return type;
    }
    HRESULT RepaintPane() override { return m_pane->InvalidateRect(nullptr); }

private:
    const tv_stdptr<KVPane> m_pane;
};

}

// A pane without a window gets no view, because GetWindowViewType reads the type from that window.
HRESULT KVPane::createAnimationView(void **out)
{
    *out = m_window ? static_cast<IKEzuView *>(zbase::KComObject<KVAnimationView>::create(this)) : nullptr;
    return *out ? S_OK : E_NOINTERFACE;
}
