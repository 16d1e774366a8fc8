#pragma once
#include "core/api/theme.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/slides/page_object.h"

/// The theme of a master in its three parts, each of which can be taken over from a theme file or a presentation.
class KVOfficeTheme : public KCoreObject<oldapi::ZavOfficeTheme> {
    Z_MAP_BEGIN(KVOfficeTheme)
    Z_ITEM(oldapi::ZavOfficeTheme)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &master);
    MEMBERS_OF_ZavOfficeTheme

private:
    PageRef m_master;
};

/// The twelve colours, from 1: dark 1, light 1, dark 2, light 2, six accents, links, followed links.
class KVthemeColorScheme : public KMadeItems<oldapi::ZavThemeColorScheme> {
    Z_MAP_BEGIN(KVthemeColorScheme)
    Z_ITEM(oldapi::ZavThemeColorScheme)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &master);
    Z_GETTER(int32_t, Count)
    HRESULT Colors(int32_t index, oldapi::ZavThemeColor **result) override;
    HRESULT Load(BSTR fileName) override;
    HRESULT Save(BSTR) override { return E_NOTIMPL; }
    /// Null when the page is gone.
    const drawing::ThemeColorScheme *scheme() const;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    PageRef m_master;
};

class KVthemeColor : public KCoreObject<oldapi::ZavThemeColor> {
    Z_MAP_BEGIN(KVthemeColor)
    Z_ITEM(oldapi::ZavThemeColor)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &master, int index);
    /// 0x00BBGGRR.
    Z_PROPERTY(int32_t, RGB)
    HRESULT get_ThemeColorSchemeIndex(int32_t *result) override { return answer(result, m_index + 1); }

private:
    PageRef m_master;
    int m_index = 0;
};

class KVThemeFontScheme : public KCoreObject<oldapi::ZavThemeFontScheme> {
    Z_MAP_BEGIN(KVThemeFontScheme)
    Z_ITEM(oldapi::ZavThemeFontScheme)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &master);
    MEMBERS_OF_ZavThemeFontScheme

private:
    PageRef m_master;
};

class KVThemeEffectScheme : public KCoreObject<oldapi::ZavThemeEffectScheme> {
    Z_MAP_BEGIN(KVThemeEffectScheme)
    Z_ITEM(oldapi::ZavThemeEffectScheme)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRef &master);
    MEMBERS_OF_ZavThemeEffectScheme

private:
    PageRef m_master;
};

HRESULT createOfficeTheme(IKCoreObject *parent, const PageRef &master, oldapi::ZavOfficeTheme **out);
HRESULT createThemeColorScheme(IKCoreObject *parent, const PageRef &page, oldapi::ZavThemeColorScheme **out);
/// Slides take them for themselves. Inside the caller's step.
HRESULT applyThemeColors(const std::vector<ISlideBase *> &pages, oldapi::ZavThemeColorScheme *colors);
