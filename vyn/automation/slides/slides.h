#pragma once
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/presentation/presentation_child.h"

struct ISlide;
struct ISlides;

/// The slides of a presentation, counted from 1.
class KVSlides : public KPresentationChild<KMadeItems<vynoldapi::Slides>> {
    Z_MAP_BEGIN(KVSlides)
    Z_ITEM(vynoldapi::Slides)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override;
    /// By number or name.
    HRESULT Item(VARIANT index, vynoldapi::_Slide **result) override;
    /// Null when there is none.
    HRESULT FindBySlideID(int32_t slideID, vynoldapi::_Slide **result) override;
    /// A number, a name, an array of both, or nothing or 0 for all slides.
    HRESULT Range(VARIANT index, vynoldapi::SlideRange **result) override;
    // The new slide is shown.
    HRESULT Add(int32_t index, oldapi::VySlideLayout layout, vynoldapi::_Slide **result) override;
    HRESULT AddSlide(int32_t index, vynoldapi::CustomLayout *layout, vynoldapi::_Slide **result) override;
    // The first one gets the index; slideEnd -1 stands for the last slide of the file. Answer how many came.
    /// In the design of the slide before them.
    HRESULT InsertFromFile(
        BSTR fileName, int32_t index, int32_t slideStart, int32_t slideEnd, int32_t *result) override;
    /// With their own design.
    HRESULT InsertFromFileKeepFormat(
        BSTR fileName, int32_t index, int32_t slideStart, int32_t slideEnd, int32_t *result) override;
    HRESULT Paste(int32_t index, vynoldapi::SlideRange **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;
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
