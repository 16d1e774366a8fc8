#pragma once
#include "vyn/application/presentation/presentation_child.h"

struct ISection;
struct ISections;

/// The sections of a presentation, counted from 1. Once there is one, each slide lies in one.
class KVSectionProperties : public KPresentationChild<KCoreObject<vynoldapi::SectionProperties>> {
    Z_MAP_BEGIN(KVSectionProperties)
    Z_ITEM(vynoldapi::SectionProperties)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT Count(int32_t *result) override;
    HRESULT Name(int32_t sectionIndex, BSTR *result) override;
    HRESULT Rename(int32_t sectionIndex, BSTR sectionName) override;
    HRESULT SlidesCount(int32_t sectionIndex, int32_t *result) override;
    HRESULT FirstSlide(int32_t sectionIndex, int32_t *result) override;
    /// The slide begins the new section, which takes those that follow it in the old one.
    HRESULT AddBeforeSlide(int32_t slideIndex, BSTR sectionName, int32_t *result) override;
    /// Empty, but the very first section takes all slides.
    HRESULT AddSection(int32_t sectionIndex, VARIANT sectionName, int32_t *result) override;
    /// With its slides.
    HRESULT Move(int32_t sectionIndex, int32_t toPos) override;
    /// Slides that stay join the section before.
    HRESULT Delete(int32_t sectionIndex, VARIANT_BOOL deleteSlides) override;
    HRESULT SectionID(int32_t sectionIndex, BSTR *result) override;

private:
    zbase::tv_stdptr<ISections> sections() const;
    zbase::tv_stdptr<ISection> section(int32_t index) const;
    /// change: HRESULT (ISections *).
    template <class Change, class... Arguments>
    HRESULT changeSections(const char *method, Change &&change, const Arguments &...arguments);
};
