#include "vyn/application/designs/insert_slides.h"

#include "vyn/application/designs/apply_design.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"

#include <map>

using zbase::tv_stdptr;

HRESULT insertSlides(const std::vector<ISlide *> &sources, KPresentation *target, int position, bool withDesign)
{
    IMaster *beside = masterOf(target->slides()->item(qMax(0, position - 1)));
    if (!beside)
        beside = target->designs()->masterItem(0);
    std::map<IMaster *, IMaster *> designs;
    for (ISlide *source : sources) {
        IMaster *master = beside;
        if (withDesign && masterOf(source)) {
            IMaster *&own = designs[masterOf(source)];
            const HRESULT hr = own ? S_OK : applyDesign(target, masterOf(source), { DesignUse::None, 0 }, {}, &own);
            if (FAILED(hr))
                return hr;
            master = own;
        }
        auto *layout = dynamic_cast<ISlideLayout *>(source->getFollowedSlide());
        ISlideLayout *match = master && layout ? master->findMatchLayout(layout) : nullptr;
        tv_stdptr<ISlideLayout> copy;
        if (!match && master && layout && SUCCEEDED(DuplicateLayout(master, layout, copy.put())))
            match = copy.get();
        tv_stdptr<ISlide> slide;
        const HRESULT hr = copySlide(source, match, position++, slide.put());
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}
