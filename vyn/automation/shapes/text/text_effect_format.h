/*
 * Declares the script object that treats the text of several shapes as one, and the maker that
 * fills it with frames before handing it out.
 */
#pragma once
#include "core/api/shape_formats.h"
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

    MEMBERS_OF_ZavTextEffectFormat

private:
    // These templates are defined in the .cpp file, so only code there can use them.
    template <class T, class Get>
    HRESULT ofRuns(T *result, Get &&get);
    template <class Change, class... Arguments>
    HRESULT changeRuns(const char *method, Change &&change, const Arguments &...arguments);
    template <class Change, class... Arguments>
    HRESULT changeShapes(const char *method, Change &&change, const Arguments &...arguments);
    HRESULT isVertical(bool *result);

    // Set by init; the members read and change the shapes through it.
    TextFrames m_frames;
};

HRESULT createTextEffectFormat(IKCoreObject *parent, IKShapeRange *range, oldapi::ZavTextEffectFormat **out);
