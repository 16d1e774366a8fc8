/*
 * Gathers what a web page needs to know of a presentation's look and returns it as one JavaScript
 * assignment. presentationInfoScript calls the other three public functions and adds the skin, an
 * optional configuration and the slide size. themeInfoJson and templateIdsMap go through masterOf
 * to find the design that counts, while backgroundMode looks at the slide itself. No state is kept
 * here between calls, so the script has to be made anew when the slide or its design changes.
 */
#include "vyn/ui/online/newslide/presentation_info.h"

#include "core/app/style/skin.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/runtime/services.h"
#include "vyn/application/designs/theme_sets.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/ui/galleries/design/background_styles.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace drawing;
using zbase::tv_stdptr;

// A given slide decides alone: if it yields no master the result is null, and the first design
// does not step in. Callers must be ready for null.
static tv_stdptr<IMasterBase> masterOf(IPresentation *presentation, ISlide *slide)
{
    tv_stdptr<IMasterBase> master;
    if (slide)
        slide->getFollowedMasterBase(master.put());
    else if (presentation)
        master = tv_stdptr<IMasterBase>(presentation->designs()->masterItem(0));
    return master;
}

static QJsonObject fontsOf(const FontCollection &fonts)
{
    return { { "latin", fonts.latinFont().typeface }, { "east_asian", fonts.eastAsianFont().typeface } };
}

QJsonObject themeInfoJson(IPresentation *presentation, ISlide *slide)
{
    const tv_stdptr<IMasterBase> master = masterOf(presentation, slide);
    tv_stdptr<ITheme> theme;
    // The tests run from left to right, so a missing master, a failed getTheme or a null theme all
    // end in null styles, and the page then gets an empty object instead of a half-filled one.
    const ThemeBaseStyles *styles = master && SUCCEEDED(master->getTheme(theme.put())) && theme ? theme->baseStyles() : nullptr;
    if (!styles || !styles->colorScheme())
        return {};
    QJsonArray colors;
    // Pages get the colours by position, from 0 up to and including FollowedHyperlink. mid(1)
    // takes off the leading #, so #1f497d goes out as 1f497d.
    for (int i = 0; i <= Color::FollowedHyperlink; ++i)
        colors.append(styles->colorScheme()->getColor(Color::SchemeColor(i)).toRgb().name().mid(1));
    QJsonObject info { { "colorSchemes", colors } };
    if (const ThemeFontScheme *fonts = styles->fontScheme()) {
        const QString name = fonts->nameText();
        const std::vector<ThemeSet> known = fontSets();
        // Only sets without a file count as known, and they are compared by name alone. A scheme
        // whose name occurs just in a set with a file is therefore custom.
        const bool isCustom = std::none_of(known.begin(), known.end(), [&](const ThemeSet &set) { return set.file.isEmpty() && set.fonts->nameText() == name; });
        info["themeFontName"] = name;
        info["isCustomFont"] = isCustom;
        // Pages have those that come with the program.
        if (isCustom)
            info["fontInfos"] = QJsonObject { { "major", fontsOf(fonts->majorFont()) }, { "minor", fontsOf(fonts->minorFont()) } };
    }
    return info;
}

int backgroundMode(IPresentation *presentation, ISlide *slide)
{
    // Indexed by what the gallery finds: 0, 1, 2 and 3 become 1, 2, 4 and 3, so the last two are
    // not in rising order. The clamp below keeps the index inside the table; -1 would give 1.
    constexpr int modes[] = { 1, 2, 4, 3 };
    ISlideBase *page = slide;
    if (!page && presentation)
        page = presentation->designs()->masterItem(0);
    const int found = KxVynBackGroundStylesGalleryCommand::findDarkLightMode(page);
    return modes[std::clamp(found, 0, 3)];
}

/// Each once; the last one that came is the first.
static void toFront(QStringList &ids, const QString &id)
{
    ids.removeAll(id);
    ids.prepend(id);
}

/// used: that of the current design, if it has one.
static QStringList collectThemeTemplateIds(IPresentation *presentation, const IMasterBase *current, QString &used)
{
    QStringList ids;
    int count = 0;
    presentation->designs()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        IMaster *master = presentation->designs()->masterItem(i);
        for (int s = 0; s < master->getShapeTree()->childCount(); ++s) {
            AbstractShape *shape = master->getShapeTree()->childAt(s);
            beautify::ShapeTags tags(shape);
            const beautify::WmTags design(&tags);
            const QString category = tags.value("ZAV_WM_TEMPLATE_CATEGORY");
            if (shape->nameValue() != QLatin1String("ZAV_TEMPLATE") || !design.isBeautified() || design.templateIndex().isEmpty()
                || (category != QLatin1String("custom") && category != QLatin1String("basetag") && category != QLatin1String("background")))
                continue;
            toFront(ids, design.templateIndex());
            // A later matching shape on the same master replaces this. It stays empty when current
            // is null or has no such shape, and templateIdsMap relies on that.
            if (master == current)
                used = design.templateIndex();
        }
    }
    // Designs with the ids 1, 2, 3 have given 3, 2, 1 by now. If the current one has 1, the result
    // is 1, 3, 2.
    if (!used.isEmpty())
        toFront(ids, used);
    return ids;
}

// Orders its ids as collectThemeTemplateIds does. A current slide whose id is skipped below leaves
// used empty, so templateIdsMap treats it like a slide without an id.
static QStringList collectSlideTemplateIds(IPresentation *presentation, ISlide *current, QString &used)
{
    QStringList ids;
    int count = 0;
    presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        const QString id = beautify::SlideTags(slide).value("ZAV_WM_TEMPLATE_INDEX");
        // This one stands for slides that were made here.
        if (id.isEmpty() || id == QLatin1String("20205081"))
            continue;
        toFront(ids, id);
        if (slide == current)
            used = id;
    }
    if (!used.isEmpty())
        toFront(ids, used);
    return ids;
}

QJsonObject templateIdsMap(IPresentation *presentation, ISlide *slide)
{
    if (!presentation)
        return {};
    QString theme, own;
    // These calls also fill theme and own, so they must run before the test below.
    const QStringList themes = collectThemeTemplateIds(presentation, masterOf(presentation, slide).get(), theme), slides = collectSlideTemplateIds(presentation, slide, own);
    // Whoever begins with a slide of their own wants no more of the others.
    if (theme.isEmpty() && own.isEmpty() && slide == presentation->slides()->item(0))
        return { { "theme_tdxs", QJsonArray() }, { "slide_tdxs", QJsonArray() } };
    return { { "theme_tdxs", QJsonArray::fromStringList(themes) }, { "slide_tdxs", QJsonArray::fromStringList(slides) } };
}

QString presentationInfoScript(IPresentation *presentation, ISlide *slide)
{
    const bool dark = KAppSkin::instance()->isDarkSkin();
    QJsonObject info { { "themeInfo", themeInfoJson(presentation, slide) }, { "backGroundStyle", QJsonObject { { "mode", backgroundMode(presentation, slide) } } },
        { "id", templateIdsMap(presentation, slide) }, { "skinInfo", QJsonObject { { "skinName", dark ? "dark" : "light" }, { "isDarkSkin", dark } } } };
    const QVariant offers = KFpccord::getInstance()->getData(60, QStringLiteral("45593"));
    // Text that is no JSON object leaves an empty object under this key, while an invalid variant
    // leaves the key out altogether.
    if (offers.isValid())
        info["vudOvozConfig"] = QJsonDocument::fromJson(offers.toString().toUtf8()).object();
    if (presentation && slide) {
        // A point has 20 twips, and int() cuts off fractions: 19210 twips are 960.5 points and go
        // out as 960.
        const QSizeF size = slideSize(presentation) / TwipsPerPoint;
        info["slideSize"] = QJsonObject { { "width", int(size.width()) }, { "height", int(size.height()) } };
    }
    // The JSON stands unquoted as the right side of the assignment, so the page has an object
    // without parsing. toJson gives UTF-8, hence fromUtf8 for typeface and theme names beyond
    // Latin-1.
    return QLatin1String("window.PresInfos=") + QString::fromUtf8(QJsonDocument(info).toJson(QJsonDocument::Compact));
}
