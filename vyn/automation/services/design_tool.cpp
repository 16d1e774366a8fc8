#include "vyn/automation/services/design_tool.h"

#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"

using zbase::tv_stdptr;

namespace {

const NamedText kStep { "vyn_vynuil", "Design Template", "VyDESIGNTEMPLATE" };
using Pages = std::vector<ISlideBase *>;

/// A design is a Design object or the path of a file that has one.
class KDesignTool : public KCoreObject<vynoldapi::DesignTool> {
    Z_MAP_BEGIN(KDesignTool)
    Z_ITEM(vynoldapi::DesignTool)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT ApplyDesign(VARIANT source) override
    {
        const Pages pages = selected();
        int count = 0;
        if (KVPresentation *presentation = active())
            presentation->coreDocument()->designs()->getCount(&count);
        if (areMastersShown())
            return pages.empty() ? AddDesign(source) : use(source, kDesignInPlaceOfMasters, pages);
        return pages.empty()   ? S_FALSE
            : pages.size() > 1 ? use(source, kDesignForSelection, pages)
                               : use(source, count == 1 ? kDesignForAll : kDesignForMasters, pages);
    }
    HRESULT ReplaceDesign(VARIANT source) override { return use(source, kDesignForAllAlone, {}); }
    HRESULT ApplyToSelectedSlides(VARIANT source) override { return useForSelected(source, kDesignForSelection); }
    HRESULT ApplyToMatchingSlides(VARIANT source) override { return useForSelected(source, kDesignForMasters); }
    HRESULT ReplaceDesignInMasterView(VARIANT source) override { return areMastersShown() ? ReplaceDesign(source) : E_FAIL; }
    HRESULT ApplyDesignInMasterView(VARIANT source) override { return areMastersShown() ? ApplyDesign(source) : E_FAIL; }
    HRESULT AddDesign(VARIANT source) override
    {
        // A file comes with all that it has, an object alone.
        const bool isFile = VariantArg(source).isText();
        return use(source, { DesignUse::None, DesignUse::Preserve | (isFile ? DesignUse::WholeFile : 0u) }, {});
    }
    HRESULT ApplyTemplateFile(BSTR fileName) override
    {
        const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(static_cast<IKDocument *>(active()));
        return presentation && SysStringLen(fileName) ? presentation->ApplyTemplate(fileName) : E_FAIL;
    }

private:
    static KVPresentation *active() { return KVApplication::getInstance()->activePresentation(); }
    static tv_stdptr<vynoldapi::DocumentWindow> window()
    {
        tv_stdptr<vynoldapi::DocumentWindows> windows;
        tv_stdptr<vynoldapi::DocumentWindow> shown;
        if (KVPresentation *presentation = active(); presentation && SUCCEEDED(presentation->get_Windows(windows.put())))
            windows->Item(1, shown.put());
        return shown;
    }
    static bool areMastersShown()
    {
        int32_t view = 0;
        const auto shown = window();
        return shown && SUCCEEDED(shown->get_ViewType(&view)) && view == ViewType::SlideMaster;
    }
    /// Slides, or masters while they are shown.
    static Pages selected()
    {
        const auto shown = window();
        tv_stdptr<vynoldapi::Selection> selection;
        tv_stdptr<vynoldapi::SlideRange> slides;
        tv_stdptr<vynoldapi::GeneralMasterRange> masters;
        if (!shown || FAILED(shown->get_Selection(selection.put())))
            return {};
        if (areMastersShown())
            selection->get_MasterRange(masters.put());
        else
            selection->get_SlideRange(slides.put());
        Pages pages;
        IKCoreObjects *all = masters ? static_cast<IKCoreObjects *>(masters.get()) : slides.get();
        for (uint32_t i = 0; all && i < all->GetCount(); ++i)
            pages.push_back(zbase::queryInterface<ISlideBase>(all->GetItem(i)).get()); // the presentation keeps it
        return pages;
    }
    HRESULT useForSelected(const VARIANT &source, const DesignUse &wanted)
    {
        const Pages pages = selected();
        return pages.empty() || areMastersShown() ? E_FAIL : use(source, wanted, pages);
    }
    static HRESULT use(const VARIANT &source, const DesignUse &wanted, const Pages &pages)
    {
        KVPresentation *presentation = active();
        const VariantArg what(source);
        const auto given = zbase::queryInterface<IMaster>(what.toUnknown());
        if (!presentation || (!given && !SysStringLen(what.toBstr())))
            return presentation ? E_INVALIDARG : E_FAIL;
        ScratchPresentation file;
        IMaster *design = given.get();
        HRESULT hr = given ? S_OK : readDesigns(file, presentation, bstrToQString(what.toBstr()), &design);
        if (FAILED(hr))
            return hr;
        KTransToolGuard step(&presentation->undo(), kStep);
        hr = applyDesign(presentation->coreDocument(), design, wanted, pages);
        step.done = hr == S_OK;
        return FAILED(hr) ? hr : S_OK;
    }
};

}

IKCoreObject *createDesignTool(IKCoreObject *parent)
{
    auto *tool = zbase::KComObject<KDesignTool>::create();
    tool->_Create(parent->GetApplication(), parent);
    return tool;
}
