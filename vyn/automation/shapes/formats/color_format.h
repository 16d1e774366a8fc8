#pragma once
#include "core/drawing/api_factory.h"
#include "vyn/api/interfaces/format_faces.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/automation/shapes/formats/format_object.h"

/// One of the colours of an item. Stops count from 1. Empty when it has none.
drawing::Color colorOf(FormatItem &item, drawing::ApiColorKind kind, int stop = -1);
/// Makes what bears the colour where there is none: a solid fill, a line, a shadow, a glow. False where that can't be.
bool setColorOf(FormatItem &item, drawing::ApiColorKind kind, int stop, const drawing::Color &color);

/// By its number in scripts, from 1; empty for others.
drawing::Color themeColor(int index);
/// From -1, black, to 1, white.
double brightnessOf(const drawing::Color &color);
void setBrightness(drawing::Color &color, double brightness);

/// A colour of shapes or text, read and written where it stands.
class KVynColorFormat : public KFormatObject<vynoldapi::ColorFormat>, public IZavColorFormatEx {
    Z_MAP_BEGIN(KVynColorFormat)
    Z_ITEM(vynoldapi::ColorFormat)
    Z_ITEM(oldapi::ZavColorFormat)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IZavColorFormatEx)
    Z_MAP_END
public:
    void setKind(drawing::ApiColorKind kind, int stop, const WCHAR *name);

    HRESULT get_RGB(int32_t *result) override;
    HRESULT put_RGB(int32_t value) override;
    HRESULT get_SchemeColor(int32_t *result) override;
    HRESULT put_SchemeColor(int32_t value) override;
    HRESULT get_Type(oldapi::ZavColorType *result) override;
    HRESULT get__Name(BSTR *result) override;
    HRESULT get_TintAndShade(float *result) override;
    HRESULT put_TintAndShade(float value) override;
    HRESULT get_ObjectThemeColor(oldapi::ZavThemeColorIndex *result) override;
    HRESULT put_ObjectThemeColor(oldapi::ZavThemeColorIndex value) override;
    HRESULT get_Brightness(float *result) override;
    HRESULT put_Brightness(float value) override;
    HRESULT get_MixedRGB(int32_t *result) override;

    double GetBrightness() override;
    HRESULT SetBrightness(double brightness) override;
    HRESULT RemoveBrightness() override { return SetBrightness(0); }
    HRESULT SetTransform(int operation, double value) override;
    HRESULT SetColor(const drawing::Color &color) override;
    drawing::Color GetColor() override;

protected:
    const char *apiName() const override { return "KColorFormatBase"; }

private:
    FormatReach reach() const;
    FormatReach replacing() const;
    template <class T, class Get>
    HRESULT readColor(T *result, Get &&get);
    /// What a change begins with: the colour that shows, or for another colour only what the object has itself.
    enum class Basis { Shown, Own };
    /// change: (Color &)
    template <class Change, class T>
    HRESULT changeColor(const char *method, Change &&change, const T &argument);
    template <class Change, class T>
    HRESULT changeColor(Basis basis, const char *method, Change &&change, const T &argument);
    HRESULT replaceColor(const char *method, const drawing::Color &fresh, int32_t argument);

    drawing::ApiColorKind m_kind = drawing::ColorOfFill;
    int m_stop = -1;
    QString m_name;
};

/// A new colour object with one reference for the caller.
template <class I>
HRESULT createColorFormat(IKCoreObject *parent, const FormatTargetPtr &target, drawing::ApiColorKind kind,
    const WCHAR *name, I **out, int stop = -1)
{
    if (!out)
        return E_INVALIDARG;
    auto *color = zbase::KComObject<KVynColorFormat>::create();
    color->init(parent, target);
    color->setKind(kind, stop, name);
    *out = color;
    return S_OK;
}

/// Gives the target the colour that another object shows, as a step named after the object that asks.
HRESULT takeColor(IKCoreObject *self, const FormatTargetPtr &target, drawing::ApiColorKind kind,
    oldapi::ZavColorFormat *source, int stop = -1);
