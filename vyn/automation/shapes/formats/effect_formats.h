/*
 * Four automation objects carry the shadow, glow, soft edge and reflection of shapes, each built
 * on KFormatObject for its own automation interface. Scripts come in through the members of those
 * interfaces, while shadow and glow also implement an Ex interface that passes whole drawing
 * effect structures in and out. The map at the top of each class lists the interfaces it answers
 * to, so a new base interface needs an entry there as well.
 */
#pragma once
#include "core/api/effect_formats.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/formats/color_format.h"

class KVynShadowFormat : public KFormatObject<vynoldapi::ShadowFormat>, public IZavShadowFormatEx {
    /* Two generations of the script interface are listed beside the Ex one. The Ex interface is a
       second base with its own place in the object, so a pointer to it must come from a proper
       conversion, not from a reinterpreted pointer to the first base. */
    Z_MAP_BEGIN(KVynShadowFormat)
    Z_ITEM(vynoldapi::ShadowFormat)
    Z_ITEM(oldapi::ZavShadowFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavShadowFormatEx)
    Z_MAP_END
public:
    MEMBERS_OF_ShadowFormat
    MEMBERS_OF_ZavShadowFormat

    HRESULT GetAngle(float *angle) override;
    HRESULT SetAngle(float angle) override;
    HRESULT GetDistance(float *distance) override;
    HRESULT SetDistance(float distance) override;
    HRESULT SetAlignment(int alignment) override;
    HRESULT GetOuterShadowEffect(drawing::OuterShadowEffect *effect) override;
    HRESULT SetOuterShadowEffect(const drawing::OuterShadowEffect &effect) override;
    HRESULT GetInnerShadowEffect(drawing::InnerShadowEffect *effect) override;
    HRESULT SetInnerShadowEffect(const drawing::InnerShadowEffect &effect) override;
    HRESULT GetPresetShadowEffect(drawing::PresetShadowEffect *effect) override;
    HRESULT SetPresetShadowEffect(const drawing::PresetShadowEffect &effect) override;
    HRESULT SetDefaultShadow() override;

protected:
    /* A string literal, so the pointer stays valid for as long as the program runs. The name
       differs from that of the class. */
    const char *apiName() const override { return "KShadowFormatBase"; }

private:
    HRESULT moveShadow(const char *method, double x, double y, float increment);
};

class KVynGlowFormat : public KFormatObject<oldapi::ZavGlowFormat>, public IZavGlowFormatEx {
    Z_MAP_BEGIN(KVynGlowFormat)
    Z_ITEM(oldapi::ZavGlowFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavGlowFormatEx)
    Z_MAP_END
public:
    MEMBERS_OF_ZavGlowFormat

    HRESULT RemoveGlow() override;
    HRESULT GetGlowEffect(drawing::GlowEffect *effect) override;
    HRESULT SetGlowEffect(const drawing::GlowEffect &effect) override;
    HRESULT GetGlowColor(drawing::Color *color) override;

protected:
    const char *apiName() const override { return "KGlowFormatBase"; }
};

/* Soft edges have no Ex interface here, so the automation members are the sole way in. */
class KVynSoftEdgeFormat : public KFormatObject<oldapi::ZavSoftEdgeFormat> {
    Z_MAP_BEGIN(KVynSoftEdgeFormat)
    Z_ITEM(oldapi::ZavSoftEdgeFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_ZavSoftEdgeFormat

protected:
    const char *apiName() const override { return "KSoftEdgeFormatBase"; }
};

class KVynReflectionFormat : public KFormatObject<oldapi::ZavReflectionFormat> {
    Z_MAP_BEGIN(KVynReflectionFormat)
    Z_ITEM(oldapi::ZavReflectionFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_ZavReflectionFormat

protected:
    const char *apiName() const override { return "KReflectionFormatBase"; }
};
