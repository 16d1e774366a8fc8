// The format painter for whole slides, as scripts use it.
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/model/slides/slide.h"

namespace {

// Keeps the slide as a page reference and resolves it on each call, because scripts can hold this
// object longer than the slide exists.
class KVSlideEx : public KCoreObject<oldapi::SlideEx> {
    Z_MAP_BEGIN(KVSlideEx)
    Z_ITEM(oldapi::SlideEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, ISlide *slide)
    {
        m_slide = PageRef(slide);
        _Create(parent->GetApplication(), parent);
    }
    HRESULT PickUpFormat() override
    {
        ISlide *own = m_slide.as<ISlide>();
        // With no slide behind the reference, copySlideFormat isn't called and the script gets
        // E_FAIL.
        if (own)
            copySlideFormat(own);
        return own ? S_OK : E_FAIL;
    }
    HRESULT ApplyFormat() override { return applyPickedUpFormat({ m_slide }); }

private:
    PageRef m_slide;
};

}

HRESULT createSlideEx(IKCoreObject *parent, ISlide *slide, oldapi::SlideEx **out)
{
    // A missing out-pointer gives E_INVALIDARG, a null slide E_FAIL. In both cases nothing is
    // created and *out stays as it was.
    if (!out || !slide)
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVSlideEx>::create();
    object->init(parent, slide);
    *out = object;
    return S_OK;
}
