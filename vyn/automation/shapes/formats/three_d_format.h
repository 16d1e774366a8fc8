#pragma once
#include "core/api/three_d_format.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/formats/effect_formats.h"

/// Depth, bevels, camera and light of shapes, or of their texts.
class KVynThreeDFormat : public KFormatObject<oldapi::ZavThreeDFormat>, public IZavThreeDFormatEx {
    Z_MAP_BEGIN(KVynThreeDFormat)
    Z_ITEM(oldapi::ZavThreeDFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavThreeDFormatEx)
    Z_MAP_END
public:
    HRESULT IncrementRotationX(float increment) override;
    HRESULT IncrementRotationY(float increment) override;
    HRESULT IncrementRotationZ(float increment) override;
    HRESULT IncrementRotationHorizontal(float increment) override { return IncrementRotationY(increment); }
    HRESULT IncrementRotationVertical(float increment) override { return IncrementRotationX(increment); }
    HRESULT ResetRotation() override;
    HRESULT SetThreeDFormat(oldapi::ZavPresetThreeDFormat format) override;
    HRESULT SetExtrusionDirection(oldapi::ZavPresetExtrusionDirection direction) override;
    HRESULT SetPresetCamera(int32_t camera) override;
    HRESULT get_ExtrusionColor(oldapi::ZavColorFormat **result) override;
    HRESULT get_ContourColor(oldapi::ZavColorFormat **result) override;
    HRESULT get_PresetExtrusionDirection(oldapi::ZavPresetExtrusionDirection *result) override;
    HRESULT get_PresetThreeDFormat(oldapi::ZavPresetThreeDFormat *result) override;
    HRESULT get_PresetCamera(int32_t *result) override;
    Z_PROPERTY(float, Depth)
    Z_PROPERTY(oldapi::ZavExtrusionColorType, ExtrusionColorType)
    Z_PROPERTY(oldapi::ZavTriState, Perspective)
    Z_PROPERTY(oldapi::ZavPresetLightingDirection, PresetLightingDirection)
    Z_PROPERTY(oldapi::ZavPresetLightingSoftness, PresetLightingSoftness)
    Z_PROPERTY(oldapi::ZavPresetMaterial, PresetMaterial)
    Z_PROPERTY(float, RotationX)
    Z_PROPERTY(float, RotationY)
    Z_PROPERTY(float, RotationZ)
    Z_PROPERTY(oldapi::ZavTriState, Visible)
    Z_PROPERTY(int32_t, PresetLighting)
    Z_PROPERTY(float, Z)
    Z_PROPERTY(int32_t, BevelTopType)
    Z_PROPERTY(float, BevelTopInset)
    Z_PROPERTY(float, BevelTopDepth)
    Z_PROPERTY(int32_t, BevelBottomType)
    Z_PROPERTY(float, BevelBottomInset)
    Z_PROPERTY(float, BevelBottomDepth)
    Z_PROPERTY(float, ContourWidth)
    Z_PROPERTY(float, FieldOfView)
    Z_PROPERTY(oldapi::ZavTriState, ProjectText)
    Z_PROPERTY(float, LightAngle)

    HRESULT GetScene3D(drawing::Scene3D *scene) override { return readPart(scene); }
    HRESULT SetScene3D(const drawing::Scene3D &scene) override;
    HRESULT GetShape3D(drawing::Shape3D *shape) override { return readPart(shape); }
    HRESULT SetShape3D(const drawing::Shape3D &shape) override;
    HRESULT Reset() override { return setBoth("Reset", {}, {}); }
    HRESULT Has3DProperties(int32_t *has) override;
    HRESULT GetThreeDCapabilities(int32_t *mask) override;

protected:
    const char *apiName() const override { return "KThreeDFormatBase"; }

private:
    HRESULT setBoth(const char *method, const drawing::Shape3D &shape, const drawing::Scene3D &scene);
    /// change: (Shape3D &, Scene3D &). Flat shapes become solid first.
    template <class Change, class T>
    HRESULT changeBody(const char *method, Change &&change, T argument);
    HRESULT turn(const char *method, int drawing::Rotation::*axis, float increment);
};
