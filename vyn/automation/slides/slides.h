#pragma once
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/presentation/presentation_child.h"

struct ISlide;
struct ISlides;

/// The slides of a presentation, counted from 1.
class KVSlides : public KPresentationChild<KNumberedItems<vynoldapi::Slides>> {
    Z_MAP_BEGIN(KVSlides)
    Z_ITEM(vynoldapi::Slides)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_Slides

protected:
    std::optional<ItemState> itemState() override;

private:
    /// Null after closing.
    ISlides *slides() const;
    ISlide *find(const VARIANT &index) const;
    template <class Make>
    HRESULT add(const char *method, int32_t index, vynoldapi::_Slide **result, Make &&make);
    /// What a number behind the last slide of a file means.
    enum class Beyond { Fails, LastSlide };
    HRESULT insertFile(const char *method, BSTR fileName, int32_t index, int32_t first, int32_t last, Beyond beyond,
        int32_t *result, bool withDesign);
};
