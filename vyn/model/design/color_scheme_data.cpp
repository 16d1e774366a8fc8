#include "vyn/model/design/color_scheme_data.h"

#include "core/base/com_object.h"
#include "core/drawing/theme_agent.h"

#include <QColor>

constexpr int SchemeColorCount = 8;

HRESULT KColorSchemeData::getCount(int *out)
{
    *out = static_cast<int>(m_colors.size());
    return S_OK;
}

HRESULT KColorSchemeData::getColor(int index, uint32_t *out)
{
    if (index < 0 || index >= static_cast<int>(m_colors.size()))
        return E_INVALIDARG;
    *out = m_colors[static_cast<size_t>(index)];
    return S_OK;
}

HRESULT KColorSchemeData::getColors(const uint32_t **out)
{
    *out = m_colors.data();
    return S_OK;
}

HRESULT KColorSchemeData::setColor(int index, uint32_t color)
{
    if (index < 0 || index >= SchemeColorCount)
        return E_INVALIDARG;
    if (m_colors.size() < SchemeColorCount)
        m_colors.resize(SchemeColorCount);
    m_colors[static_cast<size_t>(index)] = color;
    return S_OK;
}

zbase::tv_stdptr<IColorSchemeData> colorSchemeDataOf(const drawing::SchemeColorInterpreter &theme)
{
    uint32_t colors[SchemeColorCount];
    for (int i = 0; i < SchemeColorCount; ++i)
        colors[i] = theme.toRgb(drawing::Color(drawing::ColorHelper::getSchemeColor(i))).rgb();
    const auto data = zbase::adoptPtr(zbase::KComObject<KColorSchemeData>::create());
    data->setColors(colors, SchemeColorCount);
    return zbase::tv_stdptr<IColorSchemeData>(data.get());
}

/// As the charts of old programs chose further colours: light ones of the background and fills, darker ones of the others.
static uint32_t derived(uint32_t color, bool isLight, double share, double less)
{
    const auto part = [&](double c) {
        const double value = !isLight ? share * c - less : c < 30 ? 170 : 0.00117 * c * c + 0.0438 * c + 168;
        return qBound(0, qRound(value), 255);
    };
    return qRgb(part(qRed(color)), part(qGreen(color)), part(qBlue(color)));
}

std::array<uint32_t, 12> themeColorsOf(const uint32_t *eight)
{
    return { eight[1], eight[0], eight[3], eight[2], eight[4], eight[5], derived(eight[0], true, 0, 0), derived(eight[1], false, 0.87, 2),
        derived(eight[4], true, 0, 0), derived(eight[5], false, 0.9, 1), eight[6], eight[7] };
}
