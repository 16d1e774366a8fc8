/*
 * Offers one 3D look in two ways: single properties for scripts, and whole Shape3D and Scene3D
 * values for callers that read or replace them at once.
 */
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
    MEMBERS_OF_ZavThreeDFormat

    HRESULT GetScene3D(drawing::Scene3D *scene) override { return readPart(scene); }
    // Replaces everything in the scene; a caller that wants to keep parts must start from
    // GetScene3D.
    HRESULT SetScene3D(const drawing::Scene3D &scene) override;
    HRESULT GetShape3D(drawing::Shape3D *shape) override { return readPart(shape); }
    HRESULT SetShape3D(const drawing::Shape3D &shape) override;
    HRESULT Reset() override { return setBoth("Reset", {}, {}); }
    // has must not be null; it is filled even when the call fails for want of an owner.
    HRESULT Has3DProperties(int32_t *has) override;
    HRESULT GetThreeDCapabilities(int32_t *mask) override;

protected:
    const char *apiName() const override { return "KThreeDFormatBase"; }

private:
    HRESULT setBoth(const char *method, const drawing::Shape3D &shape, const drawing::Scene3D &scene);
    /// change: (Shape3D &, Scene3D &). Flat shapes become solid first.
    template <class Change, class T>
    HRESULT changeBody(const char *method, Change &&change, T argument);
    // increment is in degrees and of either sign; axis picks latitude, longitude or revolution.
    HRESULT turn(const char *method, int drawing::Rotation::*axis, float increment);
};
