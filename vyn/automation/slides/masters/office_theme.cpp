/*
 * Scripts reach a page's theme through these objects: its colours, fonts and effects. Each object
 * holds a PageRef instead of the page itself, so its calls can fail cleanly once the page is gone.
 * Getters make a new object per call and pass the PageRef on. Changes collect the new parts and go
 * through changeTheme, which runs setThemeParts inside apiCall. applyThemeColors calls
 * setThemeParts directly instead, because its caller already has a step open.
 */
#include "vyn/automation/slides/masters/office_theme.h"

#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/theme.h"
#include "core/markup/dml.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"

#include <QColor>

using drawing::Color;
using drawing::SimpleThemeParse;
using zbase::tv_stdptr;

// Scripts count colours from 1 to ColorCount, while m_index and Color::SchemeColor count from 0,
// so FollowedHyperlink has to stay the last scheme colour.
constexpr int ColorCount = Color::FollowedHyperlink + 1;

// Extra arguments go on to init after the master, which is how a colour gets its index.
template <class Object, class I, class... Arguments>
static HRESULT create(IKCoreObject *parent, I **out, const PageRef &master, const Arguments &...arguments)
{
    // A null out is E_INVALIDARG even when the page is gone too; a gone page alone is E_FAIL. In
    // both cases *out stays untouched.
    if (!out || !master.get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, master, arguments...);
    *out = object;
    return S_OK;
}

/// parts: what the theme takes over.
static HRESULT changeTheme(IKCoreObject *self, const PageRef &page, const ApiMember &member, const ThemeParts &parts)
{
    // A Load whose reader returned null ends here with E_INVALIDARG, before apiCall is entered.
    // The pointers in parts are borrowed, so callers keep the objects alive until this returns.
    const bool isEmpty = !parts.colors && !parts.fonts && !parts.effects;
    // The page is looked up again inside the call, so a null page never reaches setThemeParts.
    return isEmpty ? E_INVALIDARG : apiCall(self, page.document(), member, [&] { return page.get() ? setThemeParts(page.get(), parts) : E_FAIL; });
}

// ---- The theme ----

HRESULT createOfficeTheme(IKCoreObject *parent, const PageRef &master, oldapi::ZavOfficeTheme **out)
{
    return create<KVOfficeTheme>(parent, out, master);
}

HRESULT createThemeColorScheme(IKCoreObject *parent, const PageRef &page, oldapi::ZavThemeColorScheme **out)
{
    return create<KVthemeColorScheme>(parent, out, page);
}

// Four classes share this init. The parent must not be null, since the application is taken from
// it. KVthemeColor has an init of its own because it also needs an index.
#define INIT(Class)                                                                                                    \
    void Class::init(IKCoreObject *parent, const PageRef &master)                                                      \
    {                                                                                                                  \
        m_master = master;                                                                                             \
        _Create(parent->GetApplication(), parent);                                                                     \
    }
INIT(KVOfficeTheme)
INIT(KVthemeColorScheme)
INIT(KVThemeFontScheme)
INIT(KVThemeEffectScheme)
#undef INIT

HRESULT KVOfficeTheme::get_ThemeColorScheme(oldapi::ZavThemeColorScheme **result)
{
    // The theme becomes the parent of the scheme, and Colors() later hands that same parent to the
    // colours.
    return create<KVthemeColorScheme>(this, result, m_master);
}

HRESULT KVOfficeTheme::get_ThemeFontScheme(oldapi::ZavThemeFontScheme **result)
{
    return create<KVThemeFontScheme>(this, result, m_master);
}

HRESULT KVOfficeTheme::get_ThemeEffectScheme(oldapi::ZavThemeEffectScheme **result)
{
    return create<KVThemeEffectScheme>(this, result, m_master);
}

// ---- Colours ----

HRESULT KVthemeColorScheme::get_Count(int32_t *result)
{
    return m_master.get() ? answer(result, ColorCount) : E_FAIL;
}

// The index counts from 0 here and from 1 in Colors: index 0 asks for colour 1, which keeps 0 as
// its m_index. The local pointer is needed because the two out-parameters have different types; on
// failure null is handed out.
HRESULT KVthemeColorScheme::makeItem(int index, IKCoreObject **out)
{
    oldapi::ZavThemeColor *color = nullptr;
    const HRESULT hr = Colors(index + 1, &color);
    *out = color;
    return hr;
}

// The range is checked before the page, so a bad index gives DISP_E_BADINDEX even when the page is
// gone.
HRESULT KVthemeColorScheme::Colors(int32_t index, oldapi::ZavThemeColor **result)
{
    // The parent of the scheme outlives it, and keeps it out of a circle.
    return index < 1 || index > ColorCount ? DISP_E_BADINDEX
                                           : create<KVthemeColor>(GetParent(), result, m_master, index - 1);
}

HRESULT KVthemeColorScheme::Load(BSTR fileName)
{
    // The scheme read from the file is owned here and freed on return, after changeTheme has used
    // it.
    const std::unique_ptr<drawing::ThemeColorScheme> colors(SimpleThemeParse::readColorScheme(bstrToQString(fileName)));
    return changeTheme(this, m_master, { "ThemeColorScheme", "Load" }, { colors.get() });
}

HRESULT applyThemeColors(const std::vector<ISlideBase *> &pages, oldapi::ZavThemeColorScheme *colors)
{
    // Null and schemes of any other class end as E_INVALIDARG, and so does a scheme whose page is
    // gone.
    const auto *source = dynamic_cast<KVthemeColorScheme *>(colors);
    const drawing::ThemeColorScheme *scheme = source ? source->scheme() : nullptr;
    if (!scheme)
        return E_INVALIDARG;
    const drawing::ThemeColorScheme own = *scheme; // may be that of a page which changes
    HRESULT hr = S_OK;
    // The first failure stops the loop, and nothing here takes back the pages already changed. An
    // empty list gives S_OK.
    for (auto page = pages.begin(); page != pages.end() && SUCCEEDED(hr); ++page)
        hr = setThemeParts(*page, { &own });
    return hr;
}

// The pointer still belongs to the page's theme agent. Code that goes on to change themes has to
// copy the scheme first, as applyThemeColors and put_RGB do.
const drawing::ThemeColorScheme *KVthemeColorScheme::scheme() const
{
    return m_master.get() ? m_master.get()->getThemeAgent()->colorScheme() : nullptr;
}

void KVthemeColor::init(IKCoreObject *parent, const PageRef &master, int index)
{
    m_master = master;
    m_index = index;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVthemeColor::get_RGB(int32_t *result)
{
    ISlideBase *master = m_master.get();
    const drawing::ThemeColorScheme *scheme = master ? master->getThemeAgent()->colorScheme() : nullptr;
    if (!scheme)
        return E_FAIL;
    // A scheme entry need not be plain RGB, so the page's own interpreter resolves it.
    const QColor color =
        master->getThemeAgent()->colorInterpreter().toRgb(scheme->getColor(Color::SchemeColor(m_index)));
    // Red ends up in the lowest byte: red 0x11, green 0x22 and blue 0x33 give 0x332211.
    return answer(result, color.blue() << 16 | color.green() << 8 | color.red());
}

HRESULT KVthemeColor::put_RGB(int32_t value)
{
    ISlideBase *master = m_master.get();
    const drawing::ThemeColorScheme *now = master ? master->getThemeAgent()->colorScheme() : nullptr;
    if (!now)
        return E_FAIL;
    // setThemeParts takes a whole colour scheme, so the current one is copied and a single entry
    // replaced; the other colours stay as they are.
    drawing::ThemeColorScheme colors = *now;
    // The mask drops the top byte, so 0xFF332211 is read as 0x332211 and -1 as 0xFFFFFF, which is
    // white.
    colors.setColor(Color::SchemeColor(m_index), Color::fromCOLORREF(unsigned(value) & 0xFFFFFF));
    return changeTheme(this, m_master, { "ThemeColor", "put_RGB" }, { &colors });
}

// ---- Fonts and effects ----

HRESULT KVThemeFontScheme::Load(const WCHAR *fileName)
{
    const std::unique_ptr<drawing::ThemeFontScheme> fonts(SimpleThemeParse::readFontScheme(toQString(fileName)));
    // Parts are given by position: colours, fonts, effects. The null leaves the colours alone.
    return changeTheme(this, m_master, { "ThemeFontScheme", "Load" }, { nullptr, fonts.get() });
}

HRESULT KVThemeEffectScheme::Load(const WCHAR *fileName)
{
    ISlideBase *master = m_master.get();
    tv_stdptr<IKDrawingDataMgr> pictures;
    // Reading effects needs the presentation's drawing data manager, so a gone page fails here,
    // before the file is read. The other two Load methods find that out in changeTheme.
    if (!master || FAILED(master->getPresentation()->getDrawingDataManager(pictures.put())))
        return E_FAIL;
    const std::unique_ptr<drawing::ThemeFormatScheme> effects(SimpleThemeParse::readFormatScheme(toQString(fileName), pictures.get()));
    return changeTheme(this, m_master, { "ThemeEffectScheme", "Load" }, { nullptr, nullptr, effects.get() });
}
