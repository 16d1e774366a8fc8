#pragma once
#include "vyn/api/interfaces/text.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/formats/format_object.h"
#include "vyn/automation/shapes/text/text_frames.h"
#include "core/api/text_frame.h"

/// Bent text keeps its form: its shape turns instead.
HRESULT setTextOrientation(drawing::AbstractTextFrame *frame, int orientation);

/// What both kinds of text frame objects share. Getters answer what all frames have in common.
template <class I>
class KApiTextFrame : public KCoreObject<I> {
public:
    void init(IKCoreObject *parent, TextFrames frames);
    const TextFrames &frames() const { return m_frames; }

    Z_PROPERTY(float, MarginLeft)
    Z_PROPERTY(float, MarginTop)
    Z_PROPERTY(float, MarginRight)
    Z_PROPERTY(float, MarginBottom)
    Z_PROPERTY(oldapi::ZavTextOrientation, Orientation)
    Z_PROPERTY(oldapi::ZavHorizontalAnchor, HorizontalAnchor)
    Z_PROPERTY(oldapi::ZavVerticalAnchor, VerticalAnchor)
    Z_PROPERTY(oldapi::ZavAutoSize, AutoSize)
    Z_PROPERTY(oldapi::ZavTriState, WordWrap)
    Z_GETTER(oldapi::ZavTriState, HasText)
    HRESULT DeleteText() override;

protected:
    template <class T, class Get>
    HRESULT common(T *result, Get &&get) const;
    /// change: HRESULT (AbstractTextFrame *). The text is fitted anew after it.
    template <class Change, class... Arguments>
    HRESULT changeEach(const char *method, Change &&change, const Arguments &...arguments);

private:
    TextFrames m_frames;
};

class KVTextFrame : public KApiTextFrame<vynoldapi::TextFrame> {
    Z_MAP_BEGIN(KVTextFrame)
    Z_ITEM(vynoldapi::TextFrame)
    Z_ITEM(oldapi::ZavTextFrame)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(oldapi::ZavTriState, HasMath)
    Z_GETTER(vynoldapi::TextRange *, TextRange)
    Z_GETTER(vynoldapi::Ruler *, Ruler)
};

class KVTextFrame2 : public KApiTextFrame<vynoldapi::TextFrame2> {
    Z_MAP_BEGIN(KVTextFrame2)
    Z_ITEM(vynoldapi::TextFrame2)
    Z_ITEM(oldapi::ZavTextFrame2)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(oldapi::ZavOMaths *, OMaths)
    Z_GETTER(oldapi::ZavTextRange2 *, TextRange)
    HRESULT GetTextRangeAt(int32_t start, int32_t length, oldapi::ZavTextRange2 **result) override;
    Z_GETTER(IKCoreObject *, Ruler)
    Z_GETTER(oldapi::ZavThreeDFormat *, ThreeD)
    /// How the text is bent, 1 to 36; 0 for straight text.
    Z_PROPERTY(oldapi::ZavWarpFormat, WarpFormat)
    /// A ready-made look of decorative text, by the number of its preset.
    Z_PROPERTY(int32_t, WordArtformat)
    /// The text stays upright when its shape is turned.
    Z_PROPERTY(oldapi::ZavTriState, NoTextRotation)
    // Text runs straight and follows its shape's angle.
    Z_PROPERTY(oldapi::ZavPathFormat, PathFormat)
    Z_PROPERTY(float, Angle)
    Z_GETTER(VARIANT_BOOL, HasCustomRotation)
};

/// Fails when none of the frames takes text.
HRESULT createWTextFrame(IKCoreObject *parent, TextFrames frames, vynoldapi::TextFrame **out);
HRESULT createWTextFrame2(IKCoreObject *parent, TextFrames frames, oldapi::ZavTextFrame2 **out);
