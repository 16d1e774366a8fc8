#pragma once
#include "vyn/animation/model/node_properties.h"
#include "vyn/automation/animation/effect_ref.h"
#include "vyn/api/framework/made_items.h"

/// What an effect does, piece by piece.
class KVAnimationBehaviors : public KMadeItems<vynoldapi::AnimationBehaviors> {
    Z_MAP_BEGIN(KVAnimationBehaviors)
    Z_ITEM(vynoldapi::AnimationBehaviors)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const EffectRef &effect);
    Z_GETTER(int32_t, Count)
    /// Counts from 1.
    HRESULT Item(int32_t index, vynoldapi::AnimationBehavior **result) override;
    /// type: 1 motion, 2 colour, 3 scale, 4 rotation, 5 property, 6 command, 7 filter, 8 set.
    HRESULT Add(int32_t type, int32_t index, vynoldapi::AnimationBehavior **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    EffectRef m_effect;
};

/// An object over one piece.
template <class Interface> class KBehaviorObject : public KEffectObject<Interface> {
public:
    /// id: of its time node, so that it is found again when others come and go.
    void setBehaviour(int id) { m_behaviour = id; }

protected:
    const char *name() const override { return "KVAnimationBehavior"; }
    /// get: (const MarkupElement &).
    template <class T, class Get> HRESULT getOf(T *result, Get &&get) const
    {
        bool isThere = false;
        const HRESULT hr = this->m_effect.read(result, [&](const KEzuOperation &, const KEzuEffect &effect) {
            const MarkupElement *own = effect.findBehaviour(m_behaviour);
            isThere = own;
            return get(own ? *own : MarkupElement());
        });
        return FAILED(hr) || isThere ? hr : E_FAIL;
    }
    /// edit: (MarkupElement &).
    template <class T, class Edit> HRESULT setOf(const char *method, const T &value, Edit &&edit)
    {
        return this->m_effect.call(
            this, { name(), method },
            [&](KEzuOperation &, KEzuEffect &effect) {
                MarkupElement *own = effect.findBehaviour(m_behaviour);
                if (own)
                    edit(*own);
                return own ? S_OK : E_FAIL;
            },
            value);
    }
    /// id: AnimationProperty.
    HRESULT setNode(const char *method, int id, const QVariant &value)
    {
        return this->m_effect.call(
            this, { name(), method },
            [&](KEzuOperation &, KEzuEffect &effect) {
                MarkupElement *own = effect.findBehaviour(m_behaviour);
                return own ? setNodeProperty(own, id, value) : E_FAIL;
            },
            value.toString());
    }
    int m_behaviour = 0;
};

#define Z_BEHAVIOR(Class, Interface)                                                                                   \
    Z_MAP_BEGIN(Class)                                                                                                 \
    Z_ITEM(Interface)                                                                                                  \
    Z_ITEM(IKCoreObject)                                                                                               \
    Z_MAP_END                                                                                                          \
public:

class KVAnimationBehavior : public KBehaviorObject<vynoldapi::AnimationBehavior> {
    Z_BEHAVIOR(KVAnimationBehavior, vynoldapi::AnimationBehavior)
    /// How it adds up with others: 1 instead of them, 2 with them.
    Z_PROPERTY(int32_t, Additive)
    /// Each repetition begins 1 where the first did, 2 where the last ended.
    Z_PROPERTY(int32_t, Accumulate)
    /// As in KVAnimationBehaviors::Add.
    Z_PROPERTY(int32_t, Type)
    Z_GETTER(vynoldapi::MotionEffect *, MotionEffect)
    Z_GETTER(vynoldapi::ScaleEffect *, ScaleEffect)
    Z_GETTER(vynoldapi::RotationEffect *, RotationEffect)
    Z_GETTER(vynoldapi::PropertyEffect *, PropertyEffect)
    Z_GETTER(vynoldapi::ColorEffect *, ColorEffect)
    Z_GETTER(vynoldapi::FilterEffect *, FilterEffect)
    Z_GETTER(vynoldapi::SetEffect *, SetEffect)
    Z_GETTER(vynoldapi::Timing *, Timing)
    HRESULT Delete() override;
};

/// Parts of the slide.
class KVMotionEffect : public KBehaviorObject<vynoldapi::MotionEffect> {
    Z_BEHAVIOR(KVMotionEffect, vynoldapi::MotionEffect)
    Z_PROPERTY(float, ByX)
    Z_PROPERTY(float, ByY)
    Z_PROPERTY(float, FromX)
    Z_PROPERTY(float, FromY)
    Z_PROPERTY(float, ToX)
    Z_PROPERTY(float, ToY)
    Z_PROPERTY(BSTR, Path)
};

/// Percent.
class KVScaleEffect : public KBehaviorObject<vynoldapi::ScaleEffect> {
    Z_BEHAVIOR(KVScaleEffect, vynoldapi::ScaleEffect)
    Z_PROPERTY(float, ByX)
    Z_PROPERTY(float, ByY)
    Z_PROPERTY(float, FromX)
    Z_PROPERTY(float, FromY)
    Z_PROPERTY(float, ToX)
    Z_PROPERTY(float, ToY)
};

/// Degrees.
class KVRotationEffect : public KBehaviorObject<vynoldapi::RotationEffect> {
    Z_BEHAVIOR(KVRotationEffect, vynoldapi::RotationEffect)
    Z_PROPERTY(float, By)
    Z_PROPERTY(float, From)
    Z_PROPERTY(float, To)
};

class KVColorEffect : public KBehaviorObject<vynoldapi::ColorEffect> {
    Z_BEHAVIOR(KVColorEffect, vynoldapi::ColorEffect)
    Z_GETTER(vynoldapi::ColorFormat *, By)
    Z_GETTER(vynoldapi::ColorFormat *, From)
    Z_GETTER(vynoldapi::ColorFormat *, To)

private:
    HRESULT colorAt(const char *end, vynoldapi::ColorFormat **result);
};

class KVFilterEffect : public KBehaviorObject<vynoldapi::FilterEffect> {
    Z_BEHAVIOR(KVFilterEffect, vynoldapi::FilterEffect)
    Z_PROPERTY(int32_t, Type)
    Z_PROPERTY(int32_t, Subtype)
};

class KVSetEffect : public KBehaviorObject<vynoldapi::SetEffect> {
    Z_BEHAVIOR(KVSetEffect, vynoldapi::SetEffect)
    Z_PROPERTY(int32_t, Property)
    HRESULT get_To(VARIANT *result) override;
    HRESULT put_To(VARIANT value) override;
};

class KVPropertyEffect : public KBehaviorObject<vynoldapi::PropertyEffect> {
    Z_BEHAVIOR(KVPropertyEffect, vynoldapi::PropertyEffect)
    Z_PROPERTY(int32_t, Property)
    Z_GETTER(vynoldapi::AnimationPoints *, Points)
    HRESULT get_From(VARIANT *result) override;
    HRESULT put_From(VARIANT value) override;
    HRESULT get_To(VARIANT *result) override;
    HRESULT put_To(VARIANT value) override;
};

/// The values that a property has on its way. Counts from 1.
class KVAnimationPoints : public KMadeItems<vynoldapi::AnimationPoints> {
    Z_MAP_BEGIN(KVAnimationPoints)
    Z_ITEM(vynoldapi::AnimationPoints)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const EffectRef &effect, int behaviour);
    Z_GETTER(int32_t, Count)
    HRESULT Item(int32_t index, vynoldapi::AnimationPoint **result) override;
    HRESULT Add(int32_t index, vynoldapi::AnimationPoint **result) override;
    Z_PROPERTY(oldapi::ZavTriState, Smooth)

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    EffectRef m_effect;
    int m_behaviour = 0;
};

class KVAnimationPoint : public KBehaviorObject<vynoldapi::AnimationPoint> {
    Z_BEHAVIOR(KVAnimationPoint, vynoldapi::AnimationPoint)
    void setPoint(int point) { m_point = point; }
    HRESULT Delete() override;
    /// A part of the duration.
    Z_PROPERTY(float, Time)
    HRESULT get_Value(VARIANT *result) override;
    HRESULT put_Value(VARIANT value) override;
    Z_PROPERTY(BSTR, Formula)

private:
    template <class T, class Get> HRESULT getPoint(T *result, Get &&get) const;
    template <class T, class Edit> HRESULT setPoint(const char *method, const T &value, Edit &&edit);
    int m_point = 0;
};
#undef Z_BEHAVIOR
