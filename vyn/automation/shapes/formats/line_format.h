/*
 * Declares the object that stands for the outline of a target. It answers the script interfaces,
 * whose members come from the two MEMBERS_OF lists, and IZavLineFormatEx, which works with whole
 * outlines and with the drawing's own numbers. Its work is done on the target that it gets from
 * KFormatObject.
 */
#pragma once
#include "core/api/line_format.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/formats/effect_formats.h"

/// The outline of shapes or letters.
class KVynLineFormat : public KFormatObject<vynoldapi::LineFormat>, public IZavLineFormatEx {
    Z_MAP_BEGIN(KVynLineFormat)
    Z_ITEM(vynoldapi::LineFormat)
    Z_ITEM(oldapi::ZavLineFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavLineFormatEx)
    Z_MAP_END
public:
    MEMBERS_OF_LineFormat
    MEMBERS_OF_ZavLineFormat

    HRESULT SetOutline(const drawing::Outline &outline) override;
    HRESULT GetOutline(drawing::Outline *outline) override { return readPart(outline); }
    HRESULT SetLineStyleWeight(int style, float weight) override;
    HRESULT SetCapType(int cap) override;
    // The getters that return a plain number have no way to report failure: they answer 0, which
    // may also be a real value.
    int GetCapType() override;
    HRESULT SetJoinType(int join) override;
    int GetJoinType() override;
    HRESULT SetFillType(int type) override;
    int GetFillType() override;
    HRESULT SetGradientType(int type) override;
    int GetGradientType() override;
    HRESULT SetGradientDirection(int direction) override;
    int GetGradientDirection() override;
    HRESULT SetGradientAngle(double degrees) override;
    double GetGradientAngle() override;
    HRESULT SetAngleScaled(bool scaled) override;
    HRESULT GetGradientStops(oldapi::ZavGradientStops **stops) override;

protected:
    const char *apiName() const override { return "KLineFormatBase"; }

private:
    /// change: (Fill &), which starts as what shows.
    template <class Change, class T>
    HRESULT changeFill(const char *method, Change &&change, const T &argument);
    // get: a number (const Outline &). Keeps the plain getters from handling an HRESULT
    // themselves.
    template <class Get>
    int readNumber(Get &&get);
};
