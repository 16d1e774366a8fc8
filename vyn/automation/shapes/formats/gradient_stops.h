#pragma once
#include "core/api/fill_format.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/format_faces.h"
#include "vyn/automation/shapes/formats/color_format.h"

/// The colours of a gradient and where they stand, of a fill or a line. Indexes count from 1.
class KVynGradientStops : public KMadeItems<oldapi::ZavGradientStops>, public IZavGradientStopsEx {
    Z_MAP_BEGIN(KVynGradientStops)
    Z_ITEM(oldapi::ZavGradientStops)
    Z_ITEM(IZavGradientStopsEx)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, FormatTargetPtr target, bool ofLine);

    HRESULT Item(int32_t index, oldapi::ZavGradientStop **result) override;
    HRESULT get_Count(int32_t *result) override;
    HRESULT Delete(int32_t index) override;
    /// Index -1: at the end.
    HRESULT Insert(int32_t rgb, float position, float transparency, int32_t index) override;
    HRESULT Insert2(int32_t rgb, float position, float transparency, int32_t index, float brightness) override;

    HRESULT Delete(const ZavColorItem &color, float position) override;
    HRESULT FindItem(const ZavColorItem &color, float position, oldapi::ZavGradientStop **stop) override;
    HRESULT Clear() override;
    HRESULT AddItem(const ZavColorItem &color, float position) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    /// Changes the lists of all objects; those that refuse keep theirs. change: bool (GradientStops &).
    template <class Change, class... Arguments>
    HRESULT changeStops(const char *method, Change &&change, const Arguments &...arguments);
    /// The number of the first stop that looks so; 0 without any.
    int find(const ZavColorItem &color, float position);

    FormatTargetPtr m_target;
    bool m_ofLine = false;
};

class KVynGradientStop : public KFormatObject<oldapi::ZavGradientStop>, public IZavGradientStopEx {
    Z_MAP_BEGIN(KVynGradientStop)
    Z_ITEM(oldapi::ZavGradientStop)
    Z_ITEM(IZavGradientStopEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void setStop(bool ofLine, int index) { m_ofLine = ofLine, m_index = index; }

    HRESULT get_Color(oldapi::ZavColorFormat **result) override;
    HRESULT get_Position(float *result) override;
    HRESULT put_Position(float value) override;
    HRESULT get_Transparency(float *result) override;
    HRESULT put_Transparency(float value) override;

    double GetBrightness() override;
    HRESULT SetBrightness(double brightness) override;

protected:
    const char *apiName() const override { return "KGradientStopBase"; }

private:
    template <class Get>
    HRESULT readStop(float *result, Get &&get);
    template <class Change>
    HRESULT changeStop(const char *method, Change &&change, float argument);

    bool m_ofLine = false;
    int m_index = 0;
};

HRESULT createGradientStops(
    IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, oldapi::ZavGradientStops **out);
HRESULT createGradientStop(
    IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, int index, oldapi::ZavGradientStop **out);
