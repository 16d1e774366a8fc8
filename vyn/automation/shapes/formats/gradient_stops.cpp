#include "vyn/automation/shapes/formats/gradient_stops.h"

#include "core/drawing/gradients.h"

using namespace drawing;
using namespace oldapi;

namespace {

GradientStops stopsOf(FormatItem &item, bool ofLine)
{
    const Fill fill = ofLine ? item.line().fill() : item.fill();
    return fill.type() == FillGradient ? fill.stops() : GradientStops();
}

HRESULT setStops(FormatItem &item, bool ofLine, const GradientStops &stops)
{
    Fill fill = converted(ofLine ? item.line().fill() : item.fill(), FillGradient);
    fill.setStops(stops);
    if (!ofLine)
        return item.setFill(fill);
    Outline line = item.ownLine();
    line.setFill(fill);
    return item.setLine(line);
}

FormatReach stopReach(bool ofLine)
{
    return ofLine ? FormatReach::Members : FormatReach::Owners;
}

constexpr int FewestStops = 2, MostStops = 10;

}

void KVynGradientStops::init(IKCoreObject *parent, FormatTargetPtr target, bool ofLine)
{
    m_target = std::move(target);
    m_ofLine = ofLine;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynGradientStops::makeItem(int index, IKCoreObject **out)
{
    zbase::tv_stdptr<ZavGradientStop> stop;
    const HRESULT hr = Item(index + 1, stop.put());
    *out = stop.detach();
    return hr;
}

HRESULT KVynGradientStops::Item(int32_t index, ZavGradientStop **result)
{
    int32_t count = 0;
    const HRESULT hr = result ? get_Count(&count) : E_INVALIDARG;
    if (FAILED(hr) || index < 1 || index > count)
        return FAILED(hr) ? hr : E_INVALIDARG;
    return createGradientStop(GetParent(), m_target, m_ofLine, index, result);
}

HRESULT KVynGradientStops::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = 0;
    // Where gradients differ, those of the first object count.
    const HRESULT hr = m_target->read(stopReach(m_ofLine), [&](FormatItem &item) {
        *result = stopsOf(item, m_ofLine).size();
        return S_FALSE;
    });
    return FAILED(hr) ? hr : S_OK;
}

HRESULT KVynGradientStops::Delete(int32_t index)
{
    return apiCall(this, documentOf(m_target->owner()), { "KGradientStopsBase", "Delete" }, [&] {
        return m_target->change(stopReach(m_ofLine), [&](FormatItem &item) {
            GradientStops stops = stopsOf(item, m_ofLine);
            if (index < 1 || index > stops.size() || stops.size() <= FewestStops)
                return E_INVALIDARG;
            stops.removeAt(index - 1);
            return setStops(item, m_ofLine, stops);
        });
    }, index);
}

HRESULT KVynGradientStops::Insert(int32_t rgb, float position, float transparency, int32_t index)
{
    return Insert2(rgb, position, transparency, index, 0);
}

HRESULT KVynGradientStops::Insert2(int32_t rgb, float position, float transparency, int32_t index, float brightness)
{
    if (!(position >= 0 && position <= 1 && transparency >= 0 && transparency <= 1 && std::abs(brightness) <= 1))
        return E_INVALIDARG;
    Color color = Color::fromCOLORREF(unsigned(rgb) & 0xFFFFFF);
    if (brightness != 0)
        color.addTransform(Color::LumMod, 1 - std::abs(brightness));
    if (brightness > 0)
        color.addTransform(Color::LumOff, brightness);
    color.setOpacity(1 - transparency);
    return apiCall(this, documentOf(m_target->owner()), { "KGradientStopsBase", "Insert2" }, [&] {
        return m_target->change(stopReach(m_ofLine), [&](FormatItem &item) {
            GradientStops stops = stopsOf(item, m_ofLine);
            const int at = index == -1 ? stops.size() : index - 1;
            if (at < 0 || at > stops.size() || stops.size() < FewestStops || stops.size() >= MostStops)
                return E_INVALIDARG;
            stops.insert(at, { color, position });
            return setStops(item, m_ofLine, stops);
        });
    }, rgb, position, transparency, index, brightness);
}

// ---- One stop ----

HRESULT KVynGradientStop::get_Color(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, m_ofLine ? ColorOfLineStop : ColorOfFillStop, u"Color", result, m_index);
}

template <class Get>
HRESULT KVynGradientStop::readStop(float *result, Get &&get)
{
    bool exists = true;
    const HRESULT hr = common(stopReach(m_ofLine), result, [&](FormatItem &item) {
        const GradientStops stops = stopsOf(item, m_ofLine);
        exists = exists && m_index <= stops.size();
        return exists ? float(get(stops[m_index - 1])) : 0;
    });
    return exists ? hr : E_FAIL;
}

template <class Change>
HRESULT KVynGradientStop::changeStop(const char *method, Change &&change, float argument)
{
    if (!(argument >= 0 && argument <= 1))
        return E_INVALIDARG;
    return changeItems(
        stopReach(m_ofLine), method,
        [&](FormatItem &item) {
            GradientStops stops = stopsOf(item, m_ofLine);
            if (m_index > stops.size())
                return E_FAIL;
            change(stops[m_index - 1]);
            return setStops(item, m_ofLine, stops);
        },
        argument);
}

HRESULT KVynGradientStop::get_Position(float *result)
{
    return readStop(result, [](const GradientStop &stop) { return stop.pos; });
}

HRESULT KVynGradientStop::put_Position(float value)
{
    return changeStop("put_Position", [=](GradientStop &stop) { stop.pos = value; }, value);
}

HRESULT KVynGradientStop::get_Transparency(float *result)
{
    return readStop(result, [](const GradientStop &stop) { return 1 - stop.color.opacity(); });
}

HRESULT KVynGradientStop::put_Transparency(float value)
{
    return changeStop("put_Transparency", [=](GradientStop &stop) { stop.color.setOpacity(1 - value); }, value);
}

HRESULT createGradientStops(IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, ZavGradientStops **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *stops = zbase::KComObject<KVynGradientStops>::create();
    stops->init(parent, target, ofLine);
    *out = stops;
    return S_OK;
}

HRESULT createGradientStop(
    IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, int index, ZavGradientStop **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *stop = zbase::KComObject<KVynGradientStop>::create();
    stop->init(parent, target);
    stop->setStop(ofLine, index);
    *out = stop;
    return S_OK;
}
