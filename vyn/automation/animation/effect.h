/*
 * Gives scripts their objects for an effect, its timing, its parameters, its information and its
 * sound. The first four stand on KEffectObject and keep only an EffectRef, so their get() and
 * set() look the effect up on its page at each call and fail while it is gone. The sound object
 * keeps a list of such references instead and can speak for several effects at once.
 */
#pragma once
#include "vyn/api/framework/property.h"
#include "vyn/automation/animation/effect_ref.h"
#include "vyn/api/interfaces/links.h"

/// One line of the list of animations, as scripts see it.
class KVEffect : public KEffectObject<vynoldapi::Effect> {
    Z_MAP_BEGIN(KVEffect)
    Z_ITEM(vynoldapi::Effect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_Effect

protected:
    // Pure in KEffectObject, so a class over it must give one; set() pairs it with the method's
    // name for apiCall.
    const char *name() const override { return "KVEffect"; }

private:
    HRESULT moveBeside(const char *method, vynoldapi::Effect *other, int behind);
};

/// Seconds and parts of the duration.
class KVTiming : public KEffectObject<vynoldapi::Timing> {
    Z_MAP_BEGIN(KVTiming)
    Z_ITEM(vynoldapi::Timing)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_Timing

protected:
    const char *name() const override { return "KVTiming"; }
};

class KVEffectParameters : public KEffectObject<vynoldapi::EffectParameters> {
    Z_MAP_BEGIN(KVEffectParameters)
    Z_ITEM(vynoldapi::EffectParameters)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_EffectParameters

protected:
    const char *name() const override { return "KVEffectParameters"; }
};

class KVEffectInformation : public KEffectObject<vynoldapi::EffectInformation> {
    Z_MAP_BEGIN(KVEffectInformation)
    Z_ITEM(vynoldapi::EffectInformation)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_EffectInformation

protected:
    const char *name() const override { return "KVEffectInformation"; }
};

/// What is heard with effects; -2 and no name where several differ.
class KVSoundEffect2 : public KCoreObject<vynoldapi::SoundEffect> {
    Z_MAP_BEGIN(KVSoundEffect2)
    Z_ITEM(vynoldapi::SoundEffect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, std::vector<EffectRef> effects);
    Z_PROPERTY(BSTR, Name)
    Z_PROPERTY(int32_t, Type)
    HRESULT ImportFromFile(BSTR fileName) override;
    HRESULT Play() override { return E_NOTIMPL; }

private:
    template <class T> HRESULT setSound(const char *method, const KEzuSoundEffect &sound, const T &value);

    // Can be empty, so check before taking the first. References and not pointers, as a KEzuEffect
    // lives only as long as the timing it was found in.
    std::vector<EffectRef> m_effects; ///< of one page
};
/// effects: may be empty, for shapes that aren't animated.
HRESULT createEffectSound(IKCoreObject *parent, std::vector<EffectRef> effects, vynoldapi::SoundEffect **out);
