#include "vyn/automation/services/design_tool.h"

#include "core/api/enums.h"
#include "core/base/variant.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"

using zbase::tv_stdptr;

namespace {

class KDesignTool : public KCoreObject<vynoldapi::DesignTool> {
    Z_MAP_BEGIN(KDesignTool)
    Z_ITEM(vynoldapi::DesignTool)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT ReplaceDesign(VARIANT source) override
    {
        return change("ReplaceDesign", [&](KVPresentation *presentation) {
            tv_stdptr<vynoldapi::Design> design;
            tv_stdptr<vynoldapi::SlideRange> all;
            HRESULT hr = find(presentation, source, design.put());
            if (SUCCEEDED(hr))
                hr = slidesOf(presentation)->Range(KVariant::missing(), all.put());
            if (SUCCEEDED(hr))
                hr = all->put_Design(design.get());
            return SUCCEEDED(hr) ? removeOthers(presentation, design.get()) : hr;
        });
    }
    HRESULT ApplyToSelectedSlides(VARIANT source) override
    {
        return change("ApplyToSelectedSlides", [&](KVPresentation *presentation) {
            tv_stdptr<vynoldapi::Design> design;
            const tv_stdptr<vynoldapi::SlideRange> selected = selectedSlides(presentation);
            const HRESULT hr = selected ? find(presentation, source, design.put()) : E_FAIL;
            return SUCCEEDED(hr) ? selected->put_Design(design.get()) : hr;
        });
    }
    HRESULT ApplyToMatchingSlides(VARIANT source) override
    {
        return change("ApplyToMatchingSlides", [&](KVPresentation *presentation) {
            tv_stdptr<vynoldapi::Design> design, old;
            const tv_stdptr<vynoldapi::SlideRange> selected = selectedSlides(presentation);
            HRESULT hr = selected ? selected->get_Design(old.put()) : E_FAIL;
            if (SUCCEEDED(hr))
                hr = find(presentation, source, design.put());
            const tv_stdptr<vynoldapi::Slides> slides = slidesOf(presentation);
            const int32_t looked = indexOf(old.get());
            for (uint32_t i = 0; SUCCEEDED(hr) && i < slides->GetCount(); ++i) {
                tv_stdptr<vynoldapi::_Slide> slide;
                tv_stdptr<vynoldapi::Design> own;
                hr = slides->Item(KVariant(int32_t(i + 1)), slide.put());
                if (SUCCEEDED(hr) && SUCCEEDED(slide->get_Design(own.put())) && indexOf(own.get()) == looked)
                    hr = slide->put_Design(design.get());
            }
            return hr;
        });
    }
    HRESULT AddDesign(VARIANT source) override
    {
        return change("AddDesign", [&](KVPresentation *presentation) {
            tv_stdptr<vynoldapi::Design> design;
            const HRESULT hr = find(presentation, source, design.put());
            return SUCCEEDED(hr) ? design->put_Preserved(oldapi::zavTrue) : hr;
        });
    }

private:
    template <class Change> HRESULT change(const char *method, Change &&change)
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        return presentation ? apiCall(this, static_cast<IKDocument *>(presentation), { "DesignTool", method }, [&] { return change(presentation); }) : E_FAIL;
    }
    static tv_stdptr<vynoldapi::Slides> slidesOf(KVPresentation *presentation)
    {
        tv_stdptr<vynoldapi::Slides> slides;
        presentation->get_Slides(slides.put());
        return slides;
    }
    static int32_t indexOf(vynoldapi::Design *design)
    {
        int32_t index = 0;
        design->get_Index(&index);
        return index;
    }
    static tv_stdptr<vynoldapi::SlideRange> selectedSlides(KVPresentation *presentation)
    {
        tv_stdptr<vynoldapi::DocumentWindows> windows;
        tv_stdptr<vynoldapi::DocumentWindow> window;
        tv_stdptr<vynoldapi::Selection> selection;
        tv_stdptr<vynoldapi::SlideRange> slides;
        presentation->get_Windows(windows.put());
        if (windows && SUCCEEDED(windows->Item(1, window.put())) && SUCCEEDED(window->get_Selection(selection.put())))
            selection->get_SlideRange(slides.put());
        return slides;
    }
    static HRESULT find(KVPresentation *presentation, const VARIANT &source, vynoldapi::Design **out)
    {
        tv_stdptr<vynoldapi::Designs> designs;
        presentation->get_Designs(designs.put());
        const VariantArg what(source);
        if (const auto given = zbase::queryInterface<vynoldapi::Design>(what.toUnknown()); given && designs) {
            int32_t index = 0;
            tv_stdptr<vynoldapi::Design> own;
            const bool isHere = SUCCEEDED(given->get_Index(&index)) && SUCCEEDED(designs->Item(KVariant(index), own.put())) && own->GetParent() == given->GetParent();
            return isHere ? given->QueryInterface(iidOf<vynoldapi::Design>(), reinterpret_cast<void **>(out)) : designs->Clone(given.get(), -1, out);
        }
        const BSTR path = what.toBstr();
        return designs && SysStringLen(path) ? designs->Load(path, -1, out) : E_INVALIDARG;
    }
    static HRESULT removeOthers(KVPresentation *presentation, vynoldapi::Design *kept)
    {
        tv_stdptr<vynoldapi::Designs> designs;
        HRESULT hr = presentation->get_Designs(designs.put());
        for (int32_t i = SUCCEEDED(hr) ? int32_t(designs->GetCount()) : 0; i > 0 && SUCCEEDED(hr); --i) {
            tv_stdptr<vynoldapi::Design> design;
            oldapi::ZavTriState isPreserved = oldapi::zavFalse;
            hr = designs->Item(KVariant(i), design.put());
            if (SUCCEEDED(hr) && indexOf(kept) != i && SUCCEEDED(design->get_Preserved(&isPreserved)) && isPreserved == oldapi::zavFalse)
                hr = design->Delete();
        }
        return hr;
    }
};

}

IKCoreObject *createDesignTool(IKCoreObject *parent)
{
    auto *tool = zbase::KComObject<KDesignTool>::create();
    tool->_Create(parent->GetApplication(), parent);
    return tool;
}
