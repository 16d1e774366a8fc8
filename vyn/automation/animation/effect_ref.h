#pragma once
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/slides/slide_base.h"

#include <optional>

/// One effect of a page, found anew each time: it fails once the effect is gone and works again when undoing brings it back.
struct EffectRef {
    PageRef page;
    int id = 0;
    int behaviour = 0; ///< not 0: the times of one of its behaviours, which answer as an effect that does nothing

    /// get: (const KEzuOperation &, const KEzuEffect &).
    template <class T, class Get> HRESULT read(T *result, Get &&get) const
    {
        if (!result)
            return E_INVALIDARG;
        const auto timing = page.get() ? timingOf(page.get()) : nullptr;
        const KEzuEffect *effect = timing ? timing->find(id) : nullptr;
        if (!effect || !behaviour)
            return effect ? answer(result, get(*timing, *effect)) : E_FAIL;
        const std::optional<KEzuEffect> own = timesOfBehaviour(*effect);
        return own ? answer(result, get(*timing, *own)) : E_FAIL;
    }
    /// edit: (KEzuOperation &, KEzuEffect &), gives an HRESULT.
    template <class Edit> HRESULT change(Edit &&edit) const
    {
        if (!page.get())
            return E_FAIL;
        KEzuOperation timing(page.get());
        KEzuEffect *effect = timing.find(id);
        std::optional<KEzuEffect> own = effect && behaviour ? timesOfBehaviour(*effect) : std::nullopt;
        const HRESULT hr = !effect || (behaviour && !own) ? E_FAIL : edit(timing, own ? *own : *effect);
        if (SUCCEEDED(hr) && own)
            setTimesOfBehaviour(effect, *own);
        return FAILED(hr) ? hr : timing.store();
    }
    /// The same as a call of an object.
    template <class Edit, class... Arguments>
    HRESULT call(IKCoreObject *self, const ApiMember &member, Edit &&edit, const Arguments &...arguments) const
    {
        return apiCall(
            self, page.document(), member, [&] { return change(edit); }, arguments...);
    }
    drawing::AbstractShape *shape() const;

private:
    std::optional<KEzuEffect> timesOfBehaviour(const KEzuEffect &effect) const;
    void setTimesOfBehaviour(KEzuEffect *effect, const KEzuEffect &times) const;
};

/// Objects over an effect, or over a part of one.
template <class Interface> class KEffectObject : public KCoreObject<Interface> {
public:
    void init(IKCoreObject *parent, const EffectRef &effect)
    {
        m_effect = effect;
        this->_Create(parent->GetApplication(), parent);
    }
    const EffectRef &effect() const { return m_effect; }

protected:
    /// edit: (KEzuEffect &).
    template <class Edit, class T> HRESULT set(const char *method, const T &value, Edit &&edit)
    {
        return m_effect.call(
            this, { name(), method },
            [&](KEzuOperation &, KEzuEffect &effect) {
                edit(effect);
                return S_OK;
            },
            value);
    }
    template <class T, class Get> HRESULT get(T *result, Get &&get) const
    {
        return m_effect.read(result, [&](const KEzuOperation &, const KEzuEffect &effect) { return get(effect); });
    }
    /// For the records of macros.
    virtual const char *name() const = 0;

    EffectRef m_effect;
};

/// With a reference for the caller.
template <class Object, class Interface> HRESULT makeEffectObject(IKCoreObject *parent, const EffectRef &effect, Interface **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, effect);
    *out = object;
    return S_OK;
}

HRESULT createEffect(IKCoreObject *parent, const EffectRef &effect, vynoldapi::Effect **out);
HRESULT createTiming(IKCoreObject *parent, const EffectRef &effect, vynoldapi::Timing **out);
/// Null when the object is none of ours.
const EffectRef *effectBehind(IUnknown *object);
HRESULT createBehaviors(IKCoreObject *parent, const EffectRef &effect, vynoldapi::AnimationBehaviors **out);
