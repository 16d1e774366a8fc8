/*
 * Gives a slide its colours, fonts and formats from the nearest place that has them, and changes
 * them in the theme of its master. Reading goes from the slide's override through the agent of
 * what it follows to the master's theme; hyperlink colours skip the override. Setting a scheme
 * clones the theme, puts the scheme into a copy of its base styles and hands the clone to the
 * master through applyTheme(). Readers return plain pointers that hold no reference to the theme,
 * so use them before the next change.
 */
#include "vyn/model/design/slide_theme.h"

#include "core/base/ptr.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/theme.h"
#include "core/store/trans_command.h"
#include "core/store/transaction_tool.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"

using drawing::ThemeBaseStyles;
using zbase::tv_stdptr;

IMasterBase *themeOwner(ISlideBase *slide)
{
    return slide->isMasterKind() ? static_cast<IMasterBase *>(slide) : slide->getFollowedSlide();
}

static tv_stdptr<ITheme> themeOf(ISlideBase *slide)
{
    tv_stdptr<ITheme> theme;
    // Without an owner the pointer stays empty, and callers take that as no theme.
    if (IMasterBase *owner = themeOwner(slide))
        owner->getTheme(theme.put());
    return theme;
}

const ThemeBaseStyles *KSlideThemeAgent::masterStyles()
{
    // The master keeps the theme.
    const auto theme = themeOf(m_slide);
    return theme ? theme->baseStyles() : nullptr;
}

/// A scheme comes from the slide's override, else from what the slide follows, else from the master's theme.
template <class Scheme>
const Scheme *KSlideThemeAgent::resolve(const Scheme *(ThemeBaseStyles::*part)() const, const Scheme *(IThemeAgent::*ask)())
{
    // Schemes are looked up one by one: an override with colours but no fonts gives its colours,
    // while the fonts still come from further on.
    const ThemeBaseStyles *own = m_slide->getThemeOverride();
    if (own && (own->*part)())
        return (own->*part)();
    // What the followed slide's agent answers is final, even if it is null. The styles below are
    // reached only by a slide that follows nothing.
    if (ISlideBase *followed = m_slide->getFollowedSlide())
        return (followed->getThemeAgent()->*ask)();
    const ThemeBaseStyles *styles = masterStyles();
    return styles ? (styles->*part)() : nullptr;
}

const drawing::ThemeColorScheme *KSlideThemeAgent::colorScheme()
{
    return resolve(&ThemeBaseStyles::colorScheme, &IThemeAgent::colorScheme);
}

const drawing::ThemeFontScheme *KSlideThemeAgent::fontScheme()
{
    return resolve(&ThemeBaseStyles::fontScheme, &IThemeAgent::fontScheme);
}

const drawing::ThemeFormatScheme *KSlideThemeAgent::formatScheme()
{
    return resolve(&ThemeBaseStyles::formatScheme, &IThemeAgent::formatScheme);
}

const drawing::ThemeHyperlinkScheme *KSlideThemeAgent::hyperlinkScheme()
{
    const ThemeBaseStyles *styles = masterStyles();
    return styles ? styles->hyperlinkScheme() : nullptr;
}

const ThemeBaseStyles *KSlideThemeAgent::themeElements()
{
    // An override is returned whole, even if it lacks some schemes; only resolve() fills such gaps
    // from further on.
    const ThemeBaseStyles *own = m_slide->getThemeOverride();
    return own ? own : masterStyles();
}

const drawing::SchemeColorMapping *KSlideThemeAgent::schemeColorMapping()
{
    return m_slide->getEffectiveSchemeColorMapping();
}

drawing::SchemeColorInterpreter KSlideThemeAgent::colorInterpreter()
{
    return { colorScheme(), schemeColorMapping() };
}

drawing::Fill KSlideThemeAgent::fillAt(int index)
{
    const auto *format = formatScheme();
    // Without a format scheme callers still get a value they can draw with: no fill here, defaults
    // in the methods below.
    return format ? format->fillAt(index) : drawing::No_Fill;
}

drawing::Outline KSlideThemeAgent::lineAt(int index)
{
    const auto *format = formatScheme();
    return format ? format->lineAt(index) : drawing::Outline::defaultLine();
}

drawing::EffectList KSlideThemeAgent::effectAt(int index)
{
    const auto *format = formatScheme();
    return format ? format->effectAt(index) : drawing::EffectList::defaultEffect();
}

drawing::Shape3D KSlideThemeAgent::shape3dAt(int index)
{
    const auto *format = formatScheme();
    return format ? format->shape3dAt(index) : drawing::Shape3D();
}

drawing::Scene3D KSlideThemeAgent::scene3dAt(int index)
{
    const auto *format = formatScheme();
    return format ? format->scene3dAt(index) : drawing::Scene3D();
}

const drawing::ThemeDefObject *KSlideThemeAgent::getThemePart(int which)
{
    const auto theme = themeOf(m_slide);
    // An index outside 0 to 2 gives null, as a missing theme does. The pointer outlives the local
    // reference because the master holds the theme too.
    return theme && which >= 0 && which <= 2 ? theme->defaultObject(which) : nullptr;
}

void KSlideThemeAgent::setThemePart(int which, const drawing::ThemeDefObject *part)
{
    const auto theme = themeOf(m_slide);
    tv_stdptr<ITheme> changed;
    if (!theme || which < 0 || which > 2 || FAILED(theme->Clone(changed.put())))
        return;
    // The clone gets its own copy, so the caller keeps the part it passed. Null removes the
    // default object.
    changed->setDefaultObject(which, part ? new drawing::ThemeDefObject(*part) : nullptr);
    // There is an owner here, since themeOf() finds a theme only through one.
    themeOwner(m_slide)->setTheme(changed.get());
}

/// A theme is never changed, but replaced by a changed copy: undo brings the old one back.
template <class Scheme>
void KSlideThemeAgent::replace(Scheme *scheme, void (ThemeBaseStyles::*set)(Scheme *))
{
    // Owns the scheme from the start, so that an early return deletes it; later release() passes
    // it on to the styles.
    std::unique_ptr<Scheme> holder(scheme);
    const auto theme = themeOf(m_slide);
    tv_stdptr<ITheme> changed;
    if (!theme || FAILED(theme->Clone(changed.put())))
        return;
    // Starts from a copy of the present styles so that the other schemes stay as they are.
    auto styles = theme->baseStyles() ? std::make_unique<ThemeBaseStyles>(*theme->baseStyles())
                                      : std::make_unique<ThemeBaseStyles>();
    ((*styles).*set)(holder.release());
    changed->setBaseStyles(styles.release());
    applyTheme(changed.get(), 1);
}

void KSlideThemeAgent::setColorScheme(drawing::ThemeColorScheme *scheme)
{
    replace(scheme, &ThemeBaseStyles::setColorScheme);
}

void KSlideThemeAgent::setFontScheme(drawing::ThemeFontScheme *scheme)
{
    replace(scheme, &ThemeBaseStyles::setFontScheme);
}

void KSlideThemeAgent::setFormatScheme(drawing::ThemeFormatScheme *scheme)
{
    replace(scheme, &ThemeBaseStyles::setFormatScheme);
}

void KSlideThemeAgent::setHyperlinkScheme(drawing::ThemeHyperlinkScheme *scheme)
{
    replace(scheme, &ThemeBaseStyles::setHyperlinkScheme);
}

void KSlideThemeAgent::applyTheme(ITheme *theme, int)
{
    IMasterBase *owner = themeOwner(m_slide);
    if (!owner)
        return;
    SlideLayer *layer = m_slide->getSlideLayer();
    if (layer->transactionEnabled()) {
        tv_stdptr<IKTransCommand> refresh;
        // The owner's layer makes the command, since the master's theme is what changes, but
        // whether there is a step to add it to is asked of the slide's own layer.
        owner->getSlideLayer()->createThemeChangeCommand(refresh.put());
        m_slide->getPresentation()->getDataLayer()->transactionTool()->appendCommand(refresh.get(), 0);
    }
    owner->setTheme(theme);
}
