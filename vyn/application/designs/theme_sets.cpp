/*
 * Collects colour and font sets from the user's own folders, from the templates and from the theme
 * of a page, and puts a chosen one on a page. readSets does the reading for both kinds; a set
 * holds either colours or fonts, and isIn, applyTo and keepSet branch on which of them it has.
 * isIn and applyTo both go through colorsFor, so they compare and apply the same adapted colours.
 * keepSet writes into the folder that readSets lists, so what it saved turns up at the next
 * reading.
 */
#include "vyn/application/designs/theme_sets.h"

#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/drawing/contrast.h"
#include "core/markup/dml.h"
#include "core/runtime/dirs.h"
#include "core/text/fonts.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/model/design/default_themes.h"
#include "vyn/model/design/further_colors.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/design/slide_theme.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QDir>

#include <algorithm>

using drawing::FontCollection;
using drawing::SimpleThemeParse;
using drawing::ThemeColorScheme;
using drawing::ThemeFontScheme;

static QString folderOf(bool colors)
{
    return zrt::dirs::templates() + (colors ? QStringLiteral("Theme Colors") : QStringLiteral("Theme Fonts"));
}

static ThemeSet readSet(const QString &name, const QString &file, bool colors)
{
    ThemeSet set;
    set.name = name;
    // The set takes over what the reader returns. If that is null, the set stays empty, and
    // readSets drops it.
    if (colors)
        set.colors.reset(SimpleThemeParse::readColorScheme(file));
    else
        set.fonts.reset(SimpleThemeParse::readFontScheme(file));
    return set;
}

static std::vector<ThemeSet> readSets(bool colors)
{
    std::vector<ThemeSet> sets;
    const auto add = [&](ThemeSet set) {
        if (set.colors || set.fonts)
            sets.push_back(std::move(set));
    };
    // The user's own come first, sorted without regard to case. Only these get a file, by which
    // fontSets tells them from those of templates.
    for (const QFileInfo &file : QDir(folderOf(colors)).entryInfoList({ "*.xml", "*.thmx" }, QDir::Files | QDir::Readable, QDir::Name | QDir::IgnoreCase)) {
        ThemeSet own = readSet(file.completeBaseName(), file.absoluteFilePath(), colors);
        own.file = file.absoluteFilePath();
        add(std::move(own));
    }
    for (const KVDesignTemplate *source : KVDesignTemplatePool::instance().available()) {
        ThemeSet set = readSet(source->name(), source->path(), colors);
        set.isOfTemplate = true;
        add(std::move(set));
    }
    return sets;
}

// Climbs until a page follows no other, so a slide, its layout and the master itself all end at
// the same master. Null stays null.
static ISlideBase *masterAbove(ISlideBase *page)
{
    while (page && page->getFollowedSlide())
        page = page->getFollowedSlide();
    return page;
}

std::vector<ThemeSet> colorSets(ISlideBase *page)
{
    std::vector<ThemeSet> sets = readSets(true);
    ISlideBase *master = masterAbove(page);
    zbase::tv_stdptr<ITheme> theme;
    if (auto *themed = dynamic_cast<IMasterBase *>(master))
        themed->getTheme(theme.put());
    // Without a page there is neither theme nor mapping, and the default mapping steps in below.
    const drawing::SchemeColorMapping *own = master ? master->getEffectiveSchemeColorMapping() : nullptr;
    for (const FurtherColors &further : furtherColorsOf(theme.get())) {
        ThemeSet set;
        set.name = further.scheme.nameText();
        set.isOfTheme = true;
        set.colors = std::make_shared<ThemeColorScheme>(further.mappedBy(own ? *own : drawing::SchemeColorMapping::defaultMapping()));
        sets.push_back(set);
    }
    return sets;
}

std::vector<ThemeSet> fontSets()
{
    std::vector<ThemeSet> sets = readSets(false);
    // The user's own sets pass whatever their fonts are. Of the others, both Latin typefaces must
    // be there; those of other scripts don't count. The fonts can't be null here, as
    // readSets(false) keeps no set without them.
    const auto isInstalled = [](const ThemeSet &set) {
        const auto has = [](const FontCollection &fonts) { return !TxFonts::isMissing(fonts.latinFont().typeface); };
        return !set.file.isEmpty() || (has(set.fonts->majorFont()) && has(set.fonts->minorFont()));
    };
    // Stable, so that both groups keep their order: of own A, template B with a missing font and
    // template C, the result is A, C, B.
    std::stable_partition(sets.begin(), sets.end(), isInstalled);
    return sets;
}

ThemeSet colorsOf(ISlideBase *page)
{
    ThemeSet set;
    const ThemeColorScheme *shown = page->getThemeAgent()->colorScheme();
    // A copy, so later changes to the page don't reach the set. Where the page has no scheme, an
    // empty one keeps the pointer from being null, by which others know a set of colours.
    set.colors = shown ? std::make_shared<ThemeColorScheme>(*shown) : std::make_shared<ThemeColorScheme>();
    return set;
}

ThemeSet fontsOf(ISlideBase *page)
{
    ThemeSet set;
    const ThemeFontScheme *shown = page->getThemeAgent()->fontScheme();
    set.fonts = shown ? std::make_shared<ThemeFontScheme>(*shown) : std::make_shared<ThemeFontScheme>();
    return set;
}

/// The fonts of one with those that the other gives.
static FontCollection joined(FontCollection now, const FontCollection &set)
{
    // The Latin font is always taken, the other two only if the set names a typeface: Calibri with
    // SimSun, joined with Arial and no East Asian font, gives Arial with SimSun.
    now.setLatinFont(set.latinFont());
    if (!set.eastAsianFont().typeface.isEmpty())
        now.setEastAsianFont(set.eastAsianFont());
    if (!set.complexScriptFont().typeface.isEmpty())
        now.setComplexScriptFont(set.complexScriptFont());
    return now;
}

ThemeColorScheme ThemeSet::colorsFor(ISlideBase *page) const
{
    using drawing::Color;
    ThemeColorScheme result = *colors;
    // Slides and layouts that are dark among light ones share the colours of their master.
    ISlideBase *master = masterAbove(page);
    if (!isOfTemplate || !master)
        return result;
    // Resolves the set's own colours through the master's mapping, so links are measured against
    // the backgrounds that the page will have with this set, not those it has now.
    const drawing::SchemeColorInterpreter shown(colors.get(), master->getEffectiveSchemeColorMapping());
    for (const auto link : { Color::Hyperlink, Color::FollowedHyperlink }) {
        const QColor made = colors->getColor(link).toRgb(shown);
        const QColor readable = drawing::readableOn(made, Color(Color::Background1).toRgb(shown), Color(Color::Background2).toRgb(shown));
        // A link that is readable already keeps the form it has in the scheme; only a changed one
        // becomes plain RGB.
        if (readable != made)
            result.setColor(link, Color::fromRgb(readable.rgb()));
    }
    return result;
}

bool ThemeSet::isIn(ISlideBase *page) const
{
    drawing::IThemeAgent *theme = page->getThemeAgent();
    if (colors) {
        const ThemeColorScheme *shown = theme->colorScheme();
        return shown && *shown == colorsFor(page);
    }
    const ThemeFontScheme *shown = theme->fontScheme();
    // The page shows the set if joining the set's fonts to its own changes nothing. So fonts of
    // scripts that the set leaves open can't make the two differ.
    return shown && fonts && shown->majorFont() == joined(shown->majorFont(), fonts->majorFont())
        && shown->minorFont() == joined(shown->minorFont(), fonts->minorFont());
}

HRESULT ThemeSet::applyTo(ISlideBase *page) const
{
    if (colors) {
        const ThemeColorScheme suited = colorsFor(page);
        return setThemeParts(page, { &suited });
    }
    const ThemeFontScheme *shown = page->getThemeAgent()->fontScheme();
    // Starts from what the page shows, as joined() keeps the fonts that the set doesn't name. The
    // name comes from the set all the same.
    ThemeFontScheme changed = shown ? *shown : ThemeFontScheme();
    changed.setMajorFont(joined(changed.majorFont(), fonts->majorFont()));
    changed.setMinorFont(joined(changed.minorFont(), fonts->minorFont()));
    changed.setName(fonts->nameText());
    return setThemeParts(page, { nullptr, &changed });
}

QString freeSetName(bool forColors)
{
    const QDir folder(folderOf(forColors));
    // Takes the first gap: with "Custom 1.xml" and "Custom 3.xml" there, it gives "Custom 2".
    // Nothing is reserved, so the name is free only until somebody writes a file of that name.
    for (int number = 1;; ++number) {
        const QString name = QCoreApplication::translate("ThemeSet", "Custom %1").arg(number);
        if (!folder.exists(name + QStringLiteral(".xml")))
            return name;
    }
}

HRESULT keepSet(const ThemeSet &set)
{
    zbase::tv_stdptr<ITheme> theme;
    const HRESULT hr = CreateDefaultTheme(theme.put());
    if (FAILED(hr))
        return hr;
    // Holds just the part that the set has. The schemes are copied because the set shares its own
    // as const.
    auto *styles = new drawing::ThemeBaseStyles;
    if (set.colors)
        styles->setColorScheme(new ThemeColorScheme(*set.colors));
    if (set.fonts)
        styles->setFontScheme(new ThemeFontScheme(*set.fonts));
    theme->setBaseStyles(styles);
    theme->setName(wstr(set.name));
    xml::Writer out;
    dml::WriteContext c { out };
    dml::writeTheme(c, theme.get());
    const QString folder = folderOf(set.colors != nullptr);
    QDir().mkpath(folder);
    // A slash would lead into another folder: "Red/Blue" becomes "Red_Blue.xml", and is listed as
    // "Red_Blue" from then on.
    const QString name = QString(set.name).replace(QLatin1Char('/'), QLatin1Char('_')) + QStringLiteral(".xml");
    return writeWholeFile(folder + QLatin1Char('/') + name, out.finish());
}
