#pragma once
#include "core/api/shape_formats.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/formats/format_object.h"
#include "vyn/automation/shapes/text/text_frames.h"

/// The text of shapes as decorative text: one font and alignment for all of it.
class KVynTextEffectFormat : public KCoreObject<oldapi::ZavTextEffectFormat> {
    Z_MAP_BEGIN(KVynTextEffectFormat)
    Z_ITEM(oldapi::ZavTextEffectFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, TextFrames frames);

    /// Letters below each other, and back.
    HRESULT ToggleVerticalText() override;
    Z_PROPERTY(oldapi::ZavTextEffectAlignment, Alignment)
    Z_PROPERTY(oldapi::ZavTriState, FontBold)
    Z_PROPERTY(oldapi::ZavTriState, FontItalic)
    Z_PROPERTY(BSTR, FontName)
    Z_PROPERTY(float, FontSize)
    Z_PROPERTY(oldapi::ZavTriState, KernedPairs)
    /// All letters are as high as the highest.
    Z_PROPERTY(oldapi::ZavTriState, NormalizedHeight)
    Z_PROPERTY(oldapi::ZavPresetTextEffectShape, PresetShape)
    /// Can only be set: what was given is no longer told from formats of one's own.
    Z_PROPERTY(oldapi::ZavPresetTextEffect, PresetTextEffect)
    Z_PROPERTY(oldapi::ZavTriState, RotatedChars)
    Z_PROPERTY(BSTR, Text)
    /// 1 is normal, 0 to 5.
    Z_PROPERTY(float, Tracking)

private:
    template <class T, class Get>
    HRESULT ofRuns(T *result, Get &&get);
    template <class Change, class... Arguments>
    HRESULT changeRuns(const char *method, Change &&change, const Arguments &...arguments);
    template <class Change, class... Arguments>
    HRESULT changeShapes(const char *method, Change &&change, const Arguments &...arguments);
    HRESULT isVertical(bool *result);

    TextFrames m_frames;
};

HRESULT createTextEffectFormat(IKCoreObject *parent, IKShapeRange *range, oldapi::ZavTextEffectFormat **out);
