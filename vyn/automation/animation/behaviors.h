/*
 * Gives automation clients access to the pieces of one animation effect, as collections and as
 * single objects. The collections hold an EffectRef, and the single objects add the id of a time
 * node and, for points, a point number. Reads and edits through KBehaviorObject go by way of
 * m_effect and look the node up again by its id, so no pointer into the markup is kept between
 * calls. The concrete classes differ mainly in their interface and member macros.
 */
#pragma once
#include "vyn/animation/model/node_properties.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/automation/animation/effect_ref.h"

/// What an effect does, piece by piece.
class KVAnimationBehaviors : public KNumberedItems<vynoldapi::AnimationBehaviors> {
    Z_MAP_BEGIN(KVAnimationBehaviors)
    Z_ITEM(vynoldapi::AnimationBehaviors)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Call this before handing the object out: until then m_effect is only default-constructed.
    void init(IKCoreObject *parent, const EffectRef &effect);
    MEMBERS_OF_AnimationBehaviors

private:
    EffectRef m_effect;
};

/// An object over one piece.
template <class Interface> class KBehaviorObject : public KEffectObject<Interface> {
public:
    /// id: of its time node, so that it is found again when others come and go.
    void setBehaviour(int id) { m_behaviour = id; }

protected:
    // Goes with the method's name into m_effect.call, so edits of derived objects are labelled
    // with this one name unless a class overrides it.
    const char *name() const override { return "KVAnimationBehavior"; }
    /// get: (const MarkupElement &).
    template <class T, class Get> HRESULT getOf(T *result, Get &&get) const
    {
        // The lambda has to return a value even when the node is gone, so get then runs on an
        // empty MarkupElement and must cope with missing attributes. isThere remembers this, and a
        // read that otherwise succeeded ends as E_FAIL. A failure of read itself is passed on
        // unchanged.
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
                // Looked up inside the call, because the element belongs to the effect that is
                // handed in there. If the node is missing, edit isn't run and the call gets
                // E_FAIL.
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
        // Unlike in setOf, the outcome for a node that exists is whatever setNodeProperty returns.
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

// Ends with public: so that the members listed after it in each class are open to callers,
// whatever access the map macros leave behind.
#define Z_BEHAVIOR(Class, Interface)                                                                                   \
    Z_MAP_BEGIN(Class)                                                                                                 \
    Z_ITEM(Interface)                                                                                                  \
    Z_ITEM(IKCoreObject)                                                                                               \
    Z_MAP_END                                                                                                          \
public:

class KVAnimationBehavior : public KBehaviorObject<vynoldapi::AnimationBehavior> {
    Z_BEHAVIOR(KVAnimationBehavior, vynoldapi::AnimationBehavior)
    MEMBERS_OF_AnimationBehavior
};

/// Parts of the slide.
class KVMotionEffect : public KBehaviorObject<vynoldapi::MotionEffect> {
    Z_BEHAVIOR(KVMotionEffect, vynoldapi::MotionEffect)
    MEMBERS_OF_MotionEffect
};

/// Percent.
class KVScaleEffect : public KBehaviorObject<vynoldapi::ScaleEffect> {
    Z_BEHAVIOR(KVScaleEffect, vynoldapi::ScaleEffect)
    MEMBERS_OF_ScaleEffect
};

/// Degrees.
class KVRotationEffect : public KBehaviorObject<vynoldapi::RotationEffect> {
    Z_BEHAVIOR(KVRotationEffect, vynoldapi::RotationEffect)
    MEMBERS_OF_RotationEffect
};

class KVColorEffect : public KBehaviorObject<vynoldapi::ColorEffect> {
    Z_BEHAVIOR(KVColorEffect, vynoldapi::ColorEffect)
    MEMBERS_OF_ColorEffect

private:
    HRESULT colorAt(const char *end, vynoldapi::ColorFormat **result);
};

class KVFilterEffect : public KBehaviorObject<vynoldapi::FilterEffect> {
    Z_BEHAVIOR(KVFilterEffect, vynoldapi::FilterEffect)
    MEMBERS_OF_FilterEffect
};

class KVSetEffect : public KBehaviorObject<vynoldapi::SetEffect> {
    Z_BEHAVIOR(KVSetEffect, vynoldapi::SetEffect)
    MEMBERS_OF_SetEffect
};

class KVPropertyEffect : public KBehaviorObject<vynoldapi::PropertyEffect> {
    Z_BEHAVIOR(KVPropertyEffect, vynoldapi::PropertyEffect)
    MEMBERS_OF_PropertyEffect
};

/// The values that a property has on its way. Counts from 1.
class KVAnimationPoints : public KNumberedItems<vynoldapi::AnimationPoints> {
    Z_MAP_BEGIN(KVAnimationPoints)
    Z_ITEM(vynoldapi::AnimationPoints)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const EffectRef &effect, int behaviour);
    MEMBERS_OF_AnimationPoints

private:
    EffectRef m_effect;
    int m_behaviour = 0;
};

// A point needs two numbers: setBehaviour picks the time node and setPoint(int) the point within
// it. The private template that is also called setPoint takes a method name and an edit instead.
class KVAnimationPoint : public KBehaviorObject<vynoldapi::AnimationPoint> {
    Z_BEHAVIOR(KVAnimationPoint, vynoldapi::AnimationPoint)
    void setPoint(int point) { m_point = point; }
    MEMBERS_OF_AnimationPoint

private:
    template <class T, class Get> HRESULT getPoint(T *result, Get &&get) const;
    template <class T, class Edit> HRESULT setPoint(const char *method, const T &value, Edit &&edit);
    int m_point = 0;
};
#undef Z_BEHAVIOR
