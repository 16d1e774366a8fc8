/*
 * Declares the automation objects for the stops of a gradient: the list, and a single stop that is
 * addressed by its number. Both work on a shared format target and a flag that chooses between
 * line and fill, and are meant to be made through the two create functions, which set these up
 * before use.
 */
#pragma once
#include "core/api/fill_format.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/format_faces.h"
#include "vyn/automation/shapes/formats/color_format.h"

#include <optional>

/// The colours of a gradient and where they stand, of a fill or a line. Indexes count from 1.
class KVynGradientStops : public KNumberedItems<oldapi::ZavGradientStops>, public IZavGradientStopsEx {
    Z_MAP_BEGIN(KVynGradientStops)
    Z_ITEM(oldapi::ZavGradientStops)
    Z_ITEM(IZavGradientStopsEx)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Has to run before anything else, as the methods use the target without checking it.
    void init(IKCoreObject *parent, FormatTargetPtr target, bool ofLine);

    MEMBERS_OF_ZavGradientStops

    HRESULT Delete(const ZavColorItem &color, float position) override;
    HRESULT FindItem(const ZavColorItem &color, float position, oldapi::ZavGradientStop **stop) override;
    HRESULT Clear() override;
    HRESULT AddItem(const ZavColorItem &color, float position) override;

private:
    /// Changes the lists of all objects; those that refuse keep theirs. change: bool (GradientStops &).
    template <class Change, class... Arguments>
    HRESULT changeStops(const char *method, Change &&change, const Arguments &...arguments);
    /// The number of the first stop that looks so; 0 without any.
    int find(const ZavColorItem &color, float position);

    // Handed on to the stops that Item creates, so they reach the same objects as the list.
    FormatTargetPtr m_target;
    bool m_ofLine = false;
};

// Holds a number and no colour. If a stop in front of it is deleted, it stands for the next one.
class KVynGradientStop : public KFormatObject<oldapi::ZavGradientStop>, public IZavGradientStopEx {
    Z_MAP_BEGIN(KVynGradientStop)
    Z_ITEM(oldapi::ZavGradientStop)
    Z_ITEM(IZavGradientStopEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void setStop(bool ofLine, int index) { m_ofLine = ofLine, m_index = index; }

    MEMBERS_OF_ZavGradientStop

    double GetBrightness() override;
    HRESULT SetBrightness(double brightness) override;

protected:
    const char *apiName() const override { return "KGradientStopBase"; }

private:
    // missing is the value for objects without this stop; left empty, they have no influence on
    // the result.
    template <class Get>
    HRESULT readStop(float *result, Get &&get, std::optional<float> missing = {});
    // argument is what gets checked against 0 to 1, and is not always the value that is stored.
    template <class Change>
    HRESULT changeStop(const char *method, Change &&change, float argument);

    bool m_ofLine = false;
    // Counts from 1; the 0 is no valid stop and must be replaced through setStop.
    int m_index = 0;
};

HRESULT createGradientStops(
    IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, oldapi::ZavGradientStops **out);
// The index is not checked here; Item compares it with the count first.
HRESULT createGradientStop(
    IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, int index, oldapi::ZavGradientStop **out);
