/*
 * Gives a page other theme parts or takes its own ones away. In both cases SlideLooks is made
 * before the theme changes, then the new styles are set, the change is announced, and only then do
 * the looks follow. Styles in use aren't altered in place: a copy gets the new parts and replaces
 * them.
 */
#include "vyn/model/design/page_theme.h"

#include "core/drawing/theme.h"
#include "core/store/data_layer.h"
#include "core/store/trans_command.h"
#include "core/store/transaction_tool.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/design/slide_theme.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"

using drawing::ThemeBaseStyles;
using drawing::ThemeFormatScheme;
using zbase::tv_stdptr;

ThemeBaseStyles *withParts(const ThemeBaseStyles *before, const ThemeFormatScheme *shown, const ThemeParts &parts)
{
    // The parts are copied, so callers keep theirs. The result is new and belongs to whoever it is
    // handed to.
    auto *styles = before ? new ThemeBaseStyles(*before) : new ThemeBaseStyles;
    if (parts.colors)
        styles->setColorScheme(new drawing::ThemeColorScheme(*parts.colors));
    if (parts.fonts)
        styles->setFontScheme(new drawing::ThemeFontScheme(*parts.fonts));
    if (parts.effects) {
        auto *effects = new ThemeFormatScheme(*parts.effects);
        // A set without fills for backgrounds leaves them as they are.
        for (int i = 1; shown && !parts.effects->backgroundFillCount() && i <= shown->backgroundFillCount(); ++i)
            effects->addBackgroundFill(shown->backgroundFillAt(i));
        styles->setFormatScheme(effects);
    }
    if (parts.links)
        styles->setHyperlinkScheme(new drawing::ThemeHyperlinkScheme(*parts.links));
    return styles;
}

HRESULT setThemeParts(ISlideBase *page, const ThemeParts &parts)
{
    const ThemeFormatScheme *shown = page->getThemeAgent()->formatScheme();
    IMasterBase *master = themeOwner(page);
    // Effects and links alone leave the looks without a page.
    const SlideLooks looks(parts.fonts || parts.colors ? page : nullptr);
    tv_stdptr<ITheme> now, changed;
    HRESULT hr = S_OK;
    // Only a master that owns its theme and has one gets a changed clone of it. Slides, layouts
    // and a master without a theme get an override.
    if (static_cast<ISlideBase *>(master) == page && SUCCEEDED(master->getTheme(now.put())) && now) {
        hr = now->Clone(changed.put());
        if (FAILED(hr))
            return hr;
        changed->setBaseStyles(withParts(now->baseStyles(), shown, parts));
        hr = master->setTheme(changed.get());
    } else {
        hr = page->setThemeOverride(withParts(page->getThemeOverride(), shown, parts));
    }
    if (FAILED(hr))
        return hr;
    announceThemeChange(page);
    return looks.follow();
}

HRESULT dropOwnTheme(ISlideBase *page, bool colors)
{
    const ThemeBaseStyles *own = page->getThemeOverride();
    // S_FALSE still counts as success: there was nothing to drop.
    if (!own || !(colors ? own->colorScheme() != nullptr : own->fontScheme() != nullptr))
        return S_FALSE;
    const SlideLooks looks(page);
    auto rest = std::make_unique<ThemeBaseStyles>(*own);
    if (colors)
        rest->setColorScheme(nullptr);
    else
        rest->setFontScheme(nullptr);
    // An override left without parts is removed: one with fonts only becomes null when these are
    // dropped, while one with colours, too, keeps the colours.
    const bool isEmpty = !rest->colorScheme() && !rest->fontScheme() && !rest->formatScheme() && !rest->hyperlinkScheme();
    const HRESULT hr = page->setThemeOverride(isEmpty ? nullptr : rest.release());
    if (FAILED(hr))
        return hr;
    announceThemeChange(page);
    return looks.follow();
}

void announceThemeChange(ISlideBase *page)
{
    SlideLayer *layer = page->getSlideLayer();
    tv_stdptr<IKTransCommand> refresh;
    // The command takes its place in the step for undoing; the change made now is told to the
    // layer directly, also when there are no transactions.
    if (layer->transactionEnabled() && SUCCEEDED(layer->createThemeChangeCommand(refresh.put())))
        page->getPresentation()->getDataLayer()->transactionTool()->appendCommand(refresh.get(), 0);
    layer->onThemeChanged();
}

void announceThemeChange(IPresentation *presentation)
{
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i)
        announceThemeChange(master);
}
