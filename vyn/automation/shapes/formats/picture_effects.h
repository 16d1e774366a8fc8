/*
 * Declares four script objects that lead from the list of a picture's effects to one effect, then
 * to its parameters and to a single parameter. They share one target and pass it down together
 * with the numbers that lead to their place, so none of them owns an effect. A maintainer has to
 * expect that any lookup may fail later on.
 */
#pragma once
#include "core/api/fill_format.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/automation/shapes/formats/format_object.h"

/// What makes pictures look painted or drawn, in the order in which it is done. All count from 1, and what stands at a
/// number may change meanwhile.
class KVynPictureEffects : public KNumberedItems<oldapi::ZavPictureEffects> {
    Z_MAP_BEGIN(KVynPictureEffects)
    Z_ITEM(oldapi::ZavPictureEffects)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Has to be called right after creation: the methods use m_target without a test.
    void init(IKCoreObject *parent, FormatTargetPtr target);

    MEMBERS_OF_ZavPictureEffects

private:
    // Handed on to the effects made from this list, so they work on the same pictures.
    FormatTargetPtr m_target;
};

class KVynPictureEffect : public KFormatObject<oldapi::ZavPictureEffect> {
    Z_MAP_BEGIN(KVynPictureEffect)
    Z_ITEM(oldapi::ZavPictureEffect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Counted from 1; call it after init.
    void setPosition(int position) { m_position = position; }

    MEMBERS_OF_ZavPictureEffect

protected:
    // Calls are announced under this name, not under that of the class.
    const char *apiName() const override { return "KPictureEffectBase"; }

private:
    // Changes with put_Position of this object only. Inserting or deleting before it makes it name
    // another effect.
    int m_position = 0;
};

class KVynPicEffectParameters : public KNumberedItems<oldapi::ZavPicEffectParameters> {
    Z_MAP_BEGIN(KVynPicEffectParameters)
    Z_ITEM(oldapi::ZavPicEffectParameters)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, FormatTargetPtr target, int effect);

    MEMBERS_OF_ZavPicEffectParameters

private:
    FormatTargetPtr m_target;
    // The number of the effect in the list, from 1.
    int m_effect = 0;
};

class KVynPicEffectParameter : public KFormatObject<oldapi::ZavPicEffectParameter> {
    Z_MAP_BEGIN(KVynPicEffectParameter)
    Z_ITEM(oldapi::ZavPicEffectParameter)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void setParameter(int effect, int parameter) { m_effect = effect, m_parameter = parameter; }

    MEMBERS_OF_ZavPicEffectParameter

protected:
    const char *apiName() const override { return "KPicEffectParameterBase"; }

private:
    // Both count from 1 and are 0 until setParameter. The parameter minus 1 is used as an index,
    // so 0 must not stay.
    int m_effect = 0, m_parameter = 0;
};

HRESULT createPictureEffects(IKCoreObject *parent, const FormatTargetPtr &target, oldapi::ZavPictureEffects **out);
HRESULT createPictureEffect(IKCoreObject *parent, const FormatTargetPtr &target, int position, oldapi::ZavPictureEffect **out);
HRESULT createPicEffectParameters(IKCoreObject *parent, const FormatTargetPtr &target, int effect, oldapi::ZavPicEffectParameters **out);
HRESULT createPicEffectParameter(
    IKCoreObject *parent, const FormatTargetPtr &target, int effect, int parameter, oldapi::ZavPicEffectParameter **out);
