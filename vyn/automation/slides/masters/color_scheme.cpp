/*
 * Gives scripts a view of eight theme colours of one or more pages, to read, write, clone and
 * compare. The objects carry a SchemeColorPlace, which holds either the pages or a detached array.
 * Reading from pages works when they agree on the colours. Writing to pages goes through
 * setColors, which changes their theme's colour scheme, while a detached array just gets an entry
 * replaced. Scripts count the colours from 1, the code inside from 0.
 */
#include "vyn/automation/slides/masters/color_scheme.h"

#include "core/drawing/theme.h"
#include "vyn/model/design/page_theme.h"

#include <QColor>

using drawing::Color;
using zbase::tv_stdptr;

namespace {

// The order is the numbering that scripts use: Colors(1) is Background1 and Colors(8) is
// FollowedHyperlink. Reordering would change what existing scripts address.
constexpr Color::SchemeColor kRoles[] = { Color::Background1, Color::Text1, Color::Background2, Color::Text2,
    Color::Accent1, Color::Accent2, Color::Hyperlink, Color::FollowedHyperlink };
static_assert(std::size(kRoles) == SchemeColorCount);

SchemeColors colorsOf(ISlideBase *page)
{
    const auto interpreter = page->getThemeAgent()->colorInterpreter();
    SchemeColors colors;
    for (int i = 0; i < SchemeColorCount; ++i)
        colors[size_t(i)] = interpreter.toRgb(Color(kRoles[i])).rgb();
    return colors;
}

/// Only what differs is written, so that colours which are no plain ones survive.
HRESULT setColors(ISlideBase *page, const SchemeColors &wanted)
{
    drawing::IThemeAgent *theme = page->getThemeAgent();
    const drawing::SchemeColorMapping *mapping = page->getEffectiveSchemeColorMapping();
    const SchemeColors now = colorsOf(page);
    // Equal colours answer S_FALSE before the theme is looked at, so E_FAIL means that a change
    // was due but the scheme or the mapping is absent.
    if (now == wanted || !theme->colorScheme() || !mapping)
        return now == wanted ? S_FALSE : E_FAIL;
    drawing::ThemeColorScheme scheme = *theme->colorScheme();
    for (size_t i = 0; i < wanted.size(); ++i) {
        // The page's mapping turns a role such as Text1 into the entry of the scheme that stands
        // for it there. The mask drops the alpha byte.
        if (now[i] != wanted[i])
            scheme.setColor(mapping->mapColor(kRoles[i]), Color::fromRgb(wanted[i] & RGB_MASK));
    }
    return setThemeParts(page, { &scheme });
}

// The first page's value is the measure: a page that is gone or differs gives E_FAIL. The result
// already holds the first value by then, so callers must look at the HRESULT.
template <class T, class Get> HRESULT commonOf(const PageRefs &pages, T *result, Get &&get)
{
    if (pages.empty() || !pages.front().get())
        return E_FAIL;
    *result = get(pages.front().get());
    const bool same = std::all_of(
        pages.begin(), pages.end(), [&](const PageRef &page) { return page.get() && get(page.get()) == *result; });
    return same ? S_OK : E_FAIL;
}

}

HRESULT SchemeColorPlace::read(int index, QRgb *color) const
{
    if (!copy)
        return commonOf(pages, color, [index](ISlideBase *page) { return colorsOf(page)[size_t(index)]; });
    *color = (*copy)[size_t(index)];
    return S_OK;
}

HRESULT SchemeColorPlace::read(SchemeColors *colors) const
{
    if (!copy)
        return commonOf(pages, colors, colorsOf);
    *colors = *copy;
    return S_OK;
}

HRESULT createColorScheme(IKCoreObject *parent, const PageRefs &pages, vynoldapi::ColorScheme **out)
{
    if (!out || pages.empty() || !pages.front().get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVColorSchemeInSnM>::create();
    object->init(parent, { pages, nullptr });
    *out = object;
    return S_OK;
}

HRESULT applyColorScheme(const PageRefs &pages, vynoldapi::ColorScheme *scheme)
{
    const auto *source = dynamic_cast<KVColorSchemeInSnM *>(scheme);
    SchemeColors colors;
    // All eight colours are read before the first page is written, so a source whose pages are
    // among the targets cannot change midway.
    if (!source || FAILED(source->place().read(&colors)))
        return E_INVALIDARG;
    HRESULT result = S_FALSE;
    for (const PageRef &page : pages) {
        const HRESULT hr = page.get() ? setColors(page.get(), colors) : E_FAIL;
        if (FAILED(hr))
            return hr;
        // One changed page is enough for S_OK. S_FALSE stays when no page needed a change.
        result = hr == S_OK ? S_OK : result;
    }
    return result;
}

void KVColorSchemeInSnM::init(IKCoreObject *parent, const SchemeColorPlace &place)
{
    m_place = place;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVColorSchemeInSnM::get_Count(int32_t *result)
{
    return answer(result, SchemeColorCount);
}

HRESULT KVColorSchemeInSnM::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::RGBColor *color = nullptr;
    const HRESULT hr = Colors(index + 1, &color);
    *out = color;
    return hr;
}

HRESULT KVColorSchemeInSnM::Colors(int32_t index, vynoldapi::RGBColor **result)
{
    if (!result || index < 1 || index > SchemeColorCount)
        return result ? DISP_E_BADINDEX : E_INVALIDARG;
    auto *object = zbase::KComObject<KVRGBColor>::create();
    object->init(this, index - 1);
    *result = object;
    return S_OK;
}

HRESULT KVColorSchemeInSnM::Clone(vynoldapi::ColorScheme **result)
{
    // The array belongs to the clone: later changes of the pages don't reach it, nor do its
    // changes reach them.
    const auto copy = std::make_shared<SchemeColors>();
    const HRESULT hr = result ? m_place.read(copy.get()) : E_INVALIDARG;
    if (FAILED(hr))
        return hr;
    auto *object = zbase::KComObject<KVColorSchemeInSnM>::create();
    object->init(GetParent(), { {}, copy });
    *result = object;
    return S_OK;
}

HRESULT KVColorSchemeInSnM::IsEqual(vynoldapi::ColorScheme *other, VARIANT_BOOL *result)
{
    const auto *scheme = dynamic_cast<KVColorSchemeInSnM *>(other);
    SchemeColors own, others;
    // Schemes that can't be read count as different, so one whose pages disagree isn't even equal
    // to itself.
    const bool same =
        scheme && SUCCEEDED(m_place.read(&own)) && SUCCEEDED(scheme->m_place.read(&others)) && own == others;
    return answer(result, same ? VARIANT_TRUE : VARIANT_FALSE);
}

void KVRGBColor::init(KVColorSchemeInSnM *scheme, int index)
{
    // The place is copied, but its array is shared: a colour taken from a clone writes into that
    // clone and keeps the array alive.
    m_place = scheme->place();
    m_index = index;
    IKCoreObject *parent = scheme->GetParent();
    _Create(parent->GetApplication(), parent);
}

HRESULT KVRGBColor::get_RGB(int32_t *result)
{
    QRgb rgb = 0;
    const HRESULT hr = m_place.read(m_index, &rgb);
    // Scripts get red in the lowest byte, while QRgb has blue there: 0xFF8000 becomes 0x0080FF, or
    // 33023.
    return SUCCEEDED(hr) ? answer(result, qBlue(rgb) << 16 | qGreen(rgb) << 8 | qRed(rgb)) : hr;
}

HRESULT KVRGBColor::put_RGB(int32_t value)
{
    const QRgb rgb = qRgb(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
    if (m_place.copy) {
        (*m_place.copy)[size_t(m_index)] = rgb;
        return S_OK;
    }
    return apiCall(
        this, m_place.pages.front().document(), { "RGBColor", "put_RGB" },
        [&] {
            for (const PageRef &page : m_place.pages) {
                if (!page.get())
                    return E_FAIL;
                // Each page starts from its own colours and gets one entry replaced, so pages that
                // differ elsewhere stay different.
                SchemeColors colors = colorsOf(page.get());
                colors[size_t(m_index)] = rgb;
                const HRESULT hr = setColors(page.get(), colors);
                if (FAILED(hr))
                    return hr;
            }
            return S_OK;
        },
        value);
}
