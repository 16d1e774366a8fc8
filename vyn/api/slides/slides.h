/*
 * Declares the collection of a presentation's slides. The calls that work on slides reach them
 * through slides(), and KMadeItems gets its items from makeItem(), which builds on Item().
 */
#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/made_items.h"
#include "core/api/enums.h"
#include "vyn/api/interfaces/slides.h"

class KVPresentation;
struct ISlides;

/// The slides of a presentation, counted from 1.
class KVSlides : public KMadeItems<vynoldapi::Slides> {
    Z_MAP_BEGIN(KVSlides)
    Z_ITEM(vynoldapi::Slides)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Has to run before any other call; until then there is no presentation to ask.
    void init(KVPresentation *presentation);

    HRESULT get_Count(int32_t *result) override;
    /// By number or name.
    HRESULT Item(VARIANT index, vynoldapi::_Slide **result) override;
    // Takes the id as get_SlideID gives it, without the bits above the low 24.
    HRESULT FindBySlideID(int32_t slideID, vynoldapi::_Slide **result) override;
    // The index runs from 1 to one past the count; result may be null.
    HRESULT Add(int32_t index, oldapi::VySlideLayout layout, vynoldapi::_Slide **result) override;

    // Come with ranges, layouts and the clipboard.
    HRESULT InsertFromFile(BSTR, int32_t, int32_t, int32_t, int32_t *) override { return E_NOTIMPL; }
    HRESULT InsertFromFileKeepFormat(BSTR, int32_t, int32_t, int32_t, int32_t *) override { return E_NOTIMPL; }
    HRESULT Range(VARIANT, vynoldapi::SlideRange **) override { return E_NOTIMPL; }
    HRESULT Paste(int32_t, vynoldapi::SlideRange **) override { return E_NOTIMPL; }
    HRESULT AddSlide(int32_t, vynoldapi::CustomLayout *, vynoldapi::_Slide **) override { return E_NOTIMPL; }

protected:
    // Counts from 0, unlike Item.
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    /// Null after closing.
    ISlides *slides() const;
    KVPresentation *m_presentation = nullptr; ///< the parent
};
