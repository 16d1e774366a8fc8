#pragma once
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/slides/slide.h"

/// A normal slide, or the notes page of one. What only a slide can do fails for notes pages. Answers an error once the
/// slide was deleted, and works again when undoing brings it back.
class KVSlide : public KPageObject<vynoldapi::_Slide> {
    Z_MAP_BEGIN(KVSlide)
    Z_ITEM(vynoldapi::_Slide)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(iidOf<ISlide>(), queryPage<ISlide>)
    Z_ITEM_FN(iidOf<ISlideBase>(), queryPage<ISlideBase>)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;

    /// Null for notes pages, and while the slide is in no document.
    ISlide *slide() const { return page().as<ISlide>(); }

    HRESULT get_Name(BSTR *result) override;
    Z_GETTER(int32_t, SlideID)
    // A notes page answers for its slide.
    Z_GETTER(int32_t, SlideIndex)
    Z_GETTER(int32_t, SlideNumber)
    Z_PROPERTY(oldapi::VySlideLayout, Layout)
    HRESULT get_DisplayMasterShapes(TriState *result) override { return getDisplayMasterShapes(result); }
    HRESULT put_DisplayMasterShapes(TriState value) override { return setDisplayMasterShapes(value); }
    HRESULT get_FollowMasterBackground(TriState *result) override { return getFollowMasterBackground(result); }
    HRESULT put_FollowMasterBackground(TriState value) override { return setFollowMasterBackground(value); }
    Z_PROPERTY(vynoldapi::ColorScheme *, ColorScheme)
    Z_GETTER(vynoldapi::SlideRange *, NotesPage)
    Z_GETTER(vynoldapi::_Master *, Master)
    Z_PROPERTY(vynoldapi::Design *, Design)
    Z_PROPERTY(vynoldapi::CustomLayout *, CustomLayout)
    Z_GETTER(vynoldapi::Comments *, Comments)
    Z_GETTER(vynoldapi::Tags *, Tags)
    Z_GETTER(int32_t, SectionIndex)
    Z_GETTER(oldapi::ZavThemeColorScheme *, ThemeColorScheme)
    Z_GETTER(oldapi::SlideEx *, SlideEx)
    HRESULT Select() override;
    HRESULT Cut() override;
    HRESULT Copy() override;
    HRESULT Delete() override;
    HRESULT MoveTo(int32_t toPos) override;
    HRESULT MoveToSectionStart(int32_t section) override;
    /// The copy follows its original.
    HRESULT Duplicate(vynoldapi::SlideRange **result) override;
    HRESULT ApplyTemplate(BSTR fileName) override;
    /// The name's extension counts when the filter is empty. Pixels; 0 for the slide's size at 96 dots per inch.
    HRESULT Export(BSTR fileName, BSTR filterName, int32_t scaleWidth, int32_t scaleHeight) override;

protected:
    const char *apiName() const override { return "Slide"; }

private:
    /// The slide itself, or that of the notes page.
    ISlide *shownSlide() const;
};
