#pragma once
#include "vyn/automation/animation/effect_ref.h"

/// The first effect of each shape, as one set of settings: the older way of scripts. Shapes answer together; -2 where
/// they differ. It knows one effect for each shape, so whatever it changes loses the others.
class KVAnimationSettings : public KCoreObject<vynoldapi::AnimationSettings> {
    Z_MAP_BEGIN(KVAnimationSettings)
    Z_ITEM(vynoldapi::AnimationSettings)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &page, std::vector<unsigned> shapes);

    MEMBERS_OF_AnimationSettings

private:
    /// get: (const KEzuOperation &, const KEzuEffect *), which is null for a shape that isn't animated.
    template <class T, class Get> HRESULT read(T *result, Get &&get) const;
    /// edit: (KEzuOperation &, drawing::AbstractShape &, int id of its first effect or 0).
    template <class T, class Edit> HRESULT change(const char *method, const T &value, Edit &&edit);
    /// The same for what only an effect has: a shape without one takes it over with its first effect.
    template <class T, class Edit> HRESULT set(const char *method, const T &value, Edit &&edit);
    /// edit: (KEzuOperation &, KEzuEffect &), for all effects that were made together with the first.
    template <class T, class Edit> HRESULT changeEffects(const char *method, const T &value, Edit &&edit);

    PageRef m_page;
    std::vector<unsigned> m_shapes;
};

/// The colour to which an effect dims its shape when it is over.
HRESULT createDimColor(IKCoreObject *parent, const EffectRef &effect, vynoldapi::ColorFormat **out);
