#pragma once
#include "vyn/api/interfaces/presentation.h"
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
    MEMBERS_OF_SectionProperties

private:
    zbase::tv_stdptr<ISections> sections() const;
    zbase::tv_stdptr<ISection> section(int32_t index) const;
    /// change: HRESULT (ISections *).
    template <class Change, class... Arguments>
    HRESULT changeSections(const char *method, Change &&change, const Arguments &...arguments);
};
