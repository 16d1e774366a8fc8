#include "vyn/automation/slides/masters/color_scheme.h"

#include "core/drawing/theme.h"
#include "vyn/model/design/page_theme.h"

#include <QColor>

#include <array>

using drawing::Color;
using zbase::tv_stdptr;

namespace {

constexpr Color::SchemeColor kRoles[] = { Color::Background1, Color::Text1, Color::Background2, Color::Text2,
    Color::Accent1, Color::Accent2, Color::Hyperlink, Color::FollowedHyperlink };
constexpr int ColorCount = int(std::size(kRoles));
using Colors = std::array<QRgb, ColorCount>;

Colors colorsOf(ISlideBase *page)
{
    const auto interpreter = page->getThemeAgent()->colorInterpreter();
    Colors colors;
    for (int i = 0; i < ColorCount; ++i)
        colors[size_t(i)] = interpreter.toRgb(Color(kRoles[i])).rgb();
    return colors;
}

/// Only what differs is written, so that colours which are no plain ones survive.
HRESULT setColors(ISlideBase *page, const Colors &wanted)
{
    drawing::IThemeAgent *theme = page->getThemeAgent();
    const drawing::SchemeColorMapping *mapping = page->getEffectiveSchemeColorMapping();
    const Colors now = colorsOf(page);
    if (now == wanted || !theme->colorScheme() || !mapping)
        return now == wanted ? S_FALSE : E_FAIL;
    drawing::ThemeColorScheme scheme = *theme->colorScheme();
    for (size_t i = 0; i < wanted.size(); ++i) {
        if (now[i] != wanted[i])
            scheme.setColor(mapping->mapColor(kRoles[i]), Color::fromRgb(wanted[i] & RGB_MASK));
    }
    return setThemeParts(page, { &scheme });
}

}

HRESULT createColorScheme(IKCoreObject *parent, const PageRefs &pages, vynoldapi::ColorScheme **out)
{
    if (!out || pages.empty() || !pages.front().get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVColorScheme>::create();
    object->init(parent, pages);
    *out = object;
    return S_OK;
}

HRESULT applyColorScheme(const PageRefs &pages, vynoldapi::ColorScheme *scheme)
{
    const auto *source = dynamic_cast<KVColorScheme *>(scheme);
    ISlideBase *from = source ? source->pages().front().get() : nullptr;
    if (!from)
        return E_INVALIDARG;
    const Colors colors = colorsOf(from);
    HRESULT result = S_FALSE;
    for (const PageRef &page : pages) {
        const HRESULT hr = page.get() ? setColors(page.get(), colors) : E_FAIL;
        if (FAILED(hr))
            return hr;
        result = hr == S_OK ? S_OK : result;
    }
    return result;
}

void KVColorScheme::init(IKCoreObject *parent, const PageRefs &pages)
{
    m_pages = pages;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVColorScheme::get_Count(int32_t *result)
{
    return answer(result, ColorCount);
}

HRESULT KVColorScheme::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::RGBColor *color = nullptr;
    const HRESULT hr = Colors(index + 1, &color);
    *out = color;
    return hr;
}

HRESULT KVColorScheme::Colors(int32_t index, vynoldapi::RGBColor **result)
{
    if (!result || index < 1 || index > ColorCount)
        return result ? DISP_E_BADINDEX : E_INVALIDARG;
    auto *object = zbase::KComObject<KVRGBColor>::create();
    object->init(this, index - 1);
    *result = object;
    return S_OK;
}

void KVRGBColor::init(KVColorScheme *scheme, int index)
{
    m_pages = scheme->pages();
    m_index = index;
    IKCoreObject *parent = scheme->GetParent();
    _Create(parent->GetApplication(), parent);
}

HRESULT KVRGBColor::get_RGB(int32_t *result)
{
    const auto colorOf = [this](const PageRef &page) { return colorsOf(page.get())[size_t(m_index)]; };
    for (const PageRef &page : m_pages) {
        if (!page.get() || colorOf(page) != colorOf(m_pages.front()))
            return E_FAIL;
    }
    const QColor color(colorOf(m_pages.front()));
    return answer(result, color.blue() << 16 | color.green() << 8 | color.red());
}

HRESULT KVRGBColor::put_RGB(int32_t value)
{
    return apiCall(
        this, m_pages.front().document(), { "RGBColor", "put_RGB" },
        [&] {
            for (const PageRef &page : m_pages) {
                if (!page.get())
                    return E_FAIL;
                ::Colors colors = colorsOf(page.get());
                colors[size_t(m_index)] = qRgb(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
                const HRESULT hr = setColors(page.get(), colors);
                if (FAILED(hr))
                    return hr;
            }
            return S_OK;
        },
        value);
}
