/*
 * Copies slides into a presentation in passes: insertSlides first settles a master and a layout in
 * the target for each source, then copies the slides, then mends links between them. Without their
 * designs, slides whose master looks unlike the neighbour's still bring it in for a while.
 * joinDesign then moves them to the neighbour's design and deletes the masters that its list
 * before doesn't name. That list ties the steps together, so it has to be taken before any master
 * comes in.
 */
#include "vyn/application/designs/insert_slides.h"

#include "vyn/application/designs/apply_design.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/presentation.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"

#include <QHash>

#include <algorithm>
#include <map>
#include <set>

using zbase::tv_stdptr;

/// The master that looks the same, whichever layouts it has: slides bring theirs along.
static IMaster *sameMaster(IMaster *wanted, const std::vector<IMaster *> &among)
{
    // Pages of another size never count as the same, even where the designs compare equal. Null if
    // wanted is null or nothing matches.
    for (IMaster *master : among) {
        if (wanted && master && slideSize(master->getPresentation()) == slideSize(wanted->getPresentation()) && compareDesignPages(wanted, master) == S_OK)
            return master;
    }
    return nullptr;
}

/// takesVersions: also one that was changed since.
static ISlideLayout *sameLayout(ISlideLayout *wanted, IMaster *master, bool takesVersions)
{
    // An equal layout comes first, then a changed version if allowed, and only then is a duplicate
    // added to the master. Null means that duplicating failed; insertSlides then tries
    // adoptLayout.
    for (int i = 0; i < master->followLayoutCount(); ++i) {
        if (compareDesignPages(wanted, master->followLayout(i)) == S_OK)
            return master->followLayout(i);
    }
    if (ISlideLayout *version = takesVersions ? versionOfLayout(master, wanted) : nullptr)
        return version;
    tv_stdptr<ISlideLayout> copy;
    return SUCCEEDED(DuplicateLayout(master, wanted, copy.put())) ? copy.get() : nullptr; // the master keeps it
}

/// Whether the first one's font has got a number because of the second one's (KFontTable::nameHere).
static bool haveOtherLetters(IMaster *design, IMaster *other)
{
    const auto fontsOf = [](IMaster *master) {
        const drawing::ThemeFontScheme *fonts = master && master->getThemeAgent() ? master->getThemeAgent()->fontScheme() : nullptr;
        return fonts ? QStringList { fonts->majorFont().latinFont().typeface, fonts->minorFont().latinFont().typeface } : QStringList();
    };
    const QStringList own = fontsOf(design), others = fontsOf(other);
    return std::any_of(own.begin(), own.end(), [&](const QString &name) {
        // With "Lato" taken, "Lato (2)" counts as a different font of that name, but "Lato Black"
        // doesn't. Empty names are left out, as they would match anything that starts with " (".
        return std::any_of(others.begin(), others.end(), [&](const QString &taken) { return !taken.isEmpty() && name.startsWith(taken + QLatin1String(" (")); });
    });
}

std::vector<ISlide *> keepingLetters(const std::vector<ISlide *> &slides, IMaster *design, std::vector<IMaster *> *kept)
{
    std::vector<ISlide *> keeping;
    for (ISlide *slide : slides) {
        // The slide's own master is the one whose font may have the number. A master can enter
        // kept several times, which doesn't matter to joinDesign, as it only searches the list.
        if (haveOtherLetters(masterOf(slide), design))
            kept->push_back(masterOf(slide));
        else
            keeping.push_back(slide);
    }
    return keeping;
}

HRESULT joinDesign(const std::vector<ISlide *> &slides, SlidesFrom origin, IMaster *design, const std::vector<IMaster *> &before)
{
    // Those of this design have the colours that people gave them in it.
    std::vector<ISlide *> others;
    std::copy_if(slides.begin(), slides.end(), std::back_inserter(others), [design](ISlide *slide) { return masterOf(slide) != design; });
    // Noted before the design changes, because afterwards the slides follow other layouts. The
    // entries run parallel to others, so layouts[i] is the former layout of others[i].
    std::vector<ISlideBase *> layouts;
    for (ISlide *slide : others)
        layouts.push_back(slide->getFollowedSlide());
    const HRESULT hr = changeSlideDesign(others, design);
    if (FAILED(hr))
        return hr;
    for (size_t i = 0; i < others.size() && origin == SlidesFrom::Elsewhere; ++i)
        followSlideNumber(layouts[i], others[i], true);
    // Has to be made before the slides' own themes are dropped, and keepWordsSeen() called after
    // the new ones are set.
    const SlideGrounds grounds(others);
    // Slides with colours of their own go on in them, as before new ones.
    const int first = others.empty() ? 0 : indexOf(others.front());
    // Looks only before the first of the moved slides. If that one opens the presentation, there
    // is no neighbour and no theme is handed on.
    ISlide *beside = first ? design->getPresentation()->slides()->item(first - 1) : nullptr;
    const drawing::ThemeBaseStyles *theme = masterOf(beside) == design ? beside->getThemeOverride() : nullptr;
    for (ISlide *slide : others) {
        dropOwnTheme(slide, true);
        dropOwnTheme(slide, false);
        if (theme)
            slide->setThemeOverride(new drawing::ThemeBaseStyles(*theme));
    }
    grounds.keepWordsSeen();
    // Comes last, when the slides have left these masters. The design itself must be in before, or
    // it would be deleted here as well.
    for (IMaster *master : mastersOf(design->getPresentation())) {
        if (std::find(before.begin(), before.end(), master) == before.end())
            design->getPresentation()->designs()->deleteDesign(master->design());
    }
    return S_OK;
}

HRESULT insertSlides(const std::vector<ISlide *> &sources, KPresentation *target, int position, bool withDesign)
{
    // Taken before applyDesign can add masters, so that joinDesign can tell guests from residents.
    const std::vector<IMaster *> before = mastersOf(target);
    // Positions 0 and 1 both take the first slide as neighbour. In a presentation without slides,
    // the first master stands in.
    IMaster *beside = masterOf(target->slides()->item(qMax(0, position - 1)));
    if (!beside)
        beside = target->designs()->masterItem(0);
    HRESULT hr = S_OK;
    const SlideLinks links(target);
    QHash<int, int> numbers;
    std::map<IMaster *, IMaster *> designs;
    // All are matched before the first copy comes in: a copy isn't the master's own.
    std::map<ISlideLayout *, ISlideLayout *> matches;
    std::set<IMaster *> kept; ///< masters that were here already and look like the slides' own
    for (ISlide *source : sources) {
        IMaster *&master = designs[masterOf(source)];
        auto *layout = dynamic_cast<ISlideLayout *>(source->getFollowedSlide());
        // With designs, any master of the target may serve; without them only the neighbour's, as
        // the slides are to end up there anyway. The search runs only until a master has been
        // settled for this source design.
        IMaster *same = master ? nullptr : sameMaster(masterOf(source), withDesign ? before : std::vector<IMaster *> { beside });
        if (same)
            kept.insert(master = same);
        // Only masters that were here already get this search, which may add a duplicate. Layouts
        // of masters that have just come in are looked up with findMatchLayout below.
        if (layout && !matches.count(layout) && kept.count(master))
            matches[layout] = sameLayout(layout, master, !withDesign);
        if (!master && masterOf(source)) {
            // Also happens without designs: the copies need their old master at first, and
            // joinDesign takes it away again.
            hr = applyDesign(target, masterOf(source), { DesignUse::None, DesignUse::LinkedSlidesFollow }, {}, &master);
            if (FAILED(hr))
                return hr;
        }
        master = master ? master : beside;
        if (!matches.count(layout))
            matches[layout] = master && layout ? master->findMatchLayout(layout) : nullptr;
    }
    std::vector<ISlide *> added;
    for (ISlide *source : sources) {
        IMaster *master = designs[masterOf(source)];
        auto *layout = dynamic_cast<ISlideLayout *>(source->getFollowedSlide());
        // A reference, so that a layout adopted for one slide serves the later ones that follow
        // the same layout.
        ISlideLayout *&match = matches[layout];
        tv_stdptr<ISlideLayout> copy;
        if (!match && master && layout && SUCCEEDED(adoptLayout(master, layout, copy.put())))
            match = copy.get();
        tv_stdptr<ISlide> slide;
        // Counting position up keeps the copies in the order of the sources.
        hr = copySlide(source, match, position++, slide.put());
        if (FAILED(hr))
            return hr;
        added.push_back(slide.get());
        // Maps old slide numbers to new ones for the links. If a slide is among the sources twice,
        // the later copy wins.
        numbers.insert(numberOf(source), numberOf(slide.get()));
        const KSlideScale scale = KSlideScale::toPagesOf(target, slideSize(source->getPresentation()));
        const WordPlaces words = WordPlaces(source).of(slide.get(), scale.wayOfSlideShapes());
        if (!withDesign && kept.count(master)) { // the layout may have changed since
            followPlaces(source, slide.get());
            words.keepFree();
        } else if (scale.changesSize()) {
            words.keepOnGround();
        }
    }
    if (!sources.empty())
        links.adopt(sources.front()->getPresentation(), numbers);
    if (withDesign || !beside || added.empty())
        return S_OK;
    std::vector<IMaster *> remaining = before;
    // joinDesign takes remaining by reference and so sees the masters that keepingLetters adds, in
    // whichever order the arguments are evaluated. Passed by value, it could miss them and delete
    // masters that slides still use.
    return joinDesign(keepingLetters(added, beside, &remaining), SlidesFrom::Elsewhere, beside, remaining);
}
