#pragma once
#include "vyn/automation/animation/effect_ref.h"
#include "vyn/api/interfaces/links.h"

/// One line of the list of animations, as scripts see it.
class KVEffect : public KEffectObject<vynoldapi::Effect> {
    Z_MAP_BEGIN(KVEffect)
    Z_ITEM(vynoldapi::Effect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_PROPERTY(vynoldapi::Shape *, Shape)
    HRESULT MoveTo(int32_t toPos) override;
    HRESULT MoveBefore(vynoldapi::Effect *effect) override;
    HRESULT MoveAfter(vynoldapi::Effect *effect) override;
    HRESULT Delete() override;
    Z_GETTER(int32_t, Index)
    Z_GETTER(vynoldapi::Timing *, Timing)
    Z_PROPERTY(int32_t, EffectType)
    Z_GETTER(vynoldapi::EffectParameters *, EffectParameters)
    Z_GETTER(int32_t, TextRangeStart)
    Z_GETTER(int32_t, TextRangeLength)
    /// Counts from 1; only effects of one paragraph have it.
    Z_PROPERTY(int32_t, Paragraph)
    Z_GETTER(BSTR, DisplayName)
    Z_PROPERTY(oldapi::ZavTriState, Exit)
    Z_GETTER(vynoldapi::AnimationBehaviors *, Behaviors)
    Z_GETTER(vynoldapi::EffectInformation *, EffectInformation)

protected:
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
    Z_PROPERTY(float, Duration)
    Z_PROPERTY(int32_t, TriggerType)
    Z_PROPERTY(float, TriggerDelayTime)
    /// Takes the effect to the sequence that a click on the shape begins.
    Z_PROPERTY(vynoldapi::Shape *, TriggerShape)
    Z_PROPERTY(int32_t, RepeatCount)
    Z_PROPERTY(float, RepeatDuration)
    Z_PROPERTY(float, Speed)
    Z_PROPERTY(float, Accelerate)
    Z_PROPERTY(float, Decelerate)
    Z_PROPERTY(oldapi::ZavTriState, AutoReverse)
    Z_PROPERTY(oldapi::ZavTriState, SmoothStart)
    Z_PROPERTY(oldapi::ZavTriState, SmoothEnd)
    Z_PROPERTY(oldapi::ZavTriState, RewindAtEnd)
    Z_PROPERTY(int32_t, Restart)

protected:
    const char *name() const override { return "KVTiming"; }
};

class KVEffectParameters : public KEffectObject<vynoldapi::EffectParameters> {
    Z_MAP_BEGIN(KVEffectParameters)
    Z_ITEM(vynoldapi::EffectParameters)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_PROPERTY(int32_t, Direction)
    /// Degrees of a spin, percent of what is seen.
    Z_PROPERTY(float, Amount)
    /// Percent.
    Z_PROPERTY(float, Size)
    /// A way that moves with its shape.
    Z_PROPERTY(oldapi::ZavTriState, Relative)
    Z_PROPERTY(BSTR, FontName)

protected:
    const char *name() const override { return "KVEffectParameters"; }
};

class KVEffectInformation : public KEffectObject<vynoldapi::EffectInformation> {
    Z_MAP_BEGIN(KVEffectInformation)
    Z_ITEM(vynoldapi::EffectInformation)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(int32_t, AfterEffect)
    Z_GETTER(oldapi::ZavTriState, AnimateBackground)
    Z_GETTER(oldapi::ZavTriState, AnimateInReverse)
    Z_GETTER(int32_t, BuildLevel)
    HRESULT get_Dim(vynoldapi::ColorFormat *color) override;
    Z_GETTER(vynoldapi::SoundEffect *, SoundEffect)
    Z_PROPERTY(int32_t, TextUnitEffect)
    /// Parts of the duration; seconds for effects that take no time.
    Z_PROPERTY(float, TextUnitDelay)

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

    std::vector<EffectRef> m_effects; ///< of one page
};
/// effects: may be empty, for shapes that aren't animated.
HRESULT createEffectSound(IKCoreObject *parent, std::vector<EffectRef> effects, vynoldapi::SoundEffect **out);
