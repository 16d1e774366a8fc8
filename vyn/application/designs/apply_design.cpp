/*
 * Gives slides another master and clears up behind them. applyDesign picks the slides and notes
 * the masters that they leave, brings the design in if it belongs to another presentation, carries
 * drawings and transitions over, switches the slides and deletes masters last. adoptDesigns
 * prepares a presentation that was read: it takes the user-drawn mark from the shapes of masters
 * and layouts, and by this mark the other functions later tell people's own logos from those of a
 * template.
 */
#include "vyn/application/designs/apply_design.h"

#include "core/base/strings.h"
#include "vyn/application/designs/design_copy.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_versions.h"

#include <QRegularExpression>

#include <algorithm>
#include <set>

using zbase::tv_stdptr;

namespace {

bool isPreserved(IMaster *master)
{
    int preserved = 0;
    // A failed call counts as not preserved.
    return SUCCEEDED(master->design()->getPreserved(&preserved)) && preserved;
}

bool hasDrawnShapes(IMaster *design)
{
    const auto isDrawn = [](drawing::AbstractShape *shape) { return shape->isUserDrawn() && !shape->isPlaceholder(); };
    bool found = !collectSlideShapes(design, isDrawn).empty();
    for (int i = 0; i < design->followLayoutCount() && !found; ++i)
        found = !collectSlideShapes(design->followLayout(i), isDrawn).empty();
    return found;
}

/// A copy, or what looks like it already. isNew: the copy has come in.
HRESULT bringIn(KPresentation *target, IMaster *design, const DesignUse &use, IMaster **own, bool *isNew)
{
    // What goes along from design to design doesn't make another one of a template that is there already.
    const bool withAdditions = !(use.also & DesignUse::DrawnShapes) || hasDrawnShapes(design);
    *own = findEquivalentDesign(design, target, withAdditions);
    // If drawn shapes are to come along and the incoming design has none, additions aren't
    // compared: a master that differs by somebody's logo alone is still taken as the same.
    if (*own)
        return S_OK;
    tv_stdptr<IMaster> copy;
    HRESULT hr = copyMaster(design, target, -1, copy.put(), use.also & DesignUse::LinkedSlidesFollow ? LinkedSlides::Follow : LinkedSlides::Stay);
    if (FAILED(hr))
        return hr;
    // An earlier copy was fitted to the slides, too.
    *own = findEquivalentDesign(copy.get(), target, withAdditions);
    *isNew = !*own;
    // The fresh copy equals a master that was there before. It is deleted again, the older one is
    // used and isNew stays false.
    if (*own)
        return target->designs()->deleteDesign(copy->design());
    *own = copy.get(); // the presentation keeps it
    return giveUniqueDesignName(copy.get(), designName(design));
}

// The slides come in the order of the presentation, each once, whatever the order of the pages.
// With Given, masters and layouts among the pages match no slide; with None the result is empty.
std::vector<ISlide *> slidesFor(const DesignUse &use, KPresentation *target, const std::vector<ISlideBase *> &pages)
{
    const std::vector<ISlide *> all = slidesOf(target);
    std::vector<ISlide *> slides;
    std::set<IMaster *> masters;
    for (ISlideBase *page : pages)
        masters.insert(masterOf(page));
    for (ISlide *slide : all) {
        const bool isMeant = use.slides == DesignUse::All
            || (use.slides == DesignUse::OfTheirMasters && masters.count(masterOf(slide)))
            || (use.slides == DesignUse::Given && std::find(pages.begin(), pages.end(), slide) != pages.end());
        if (isMeant)
            slides.push_back(slide);
    }
    return slides;
}

}

IMaster *masterOf(ISlideBase *page)
{
    // Climbs from each page to the one that it follows. Null, or a chain that ends without a
    // master, gives null.
    while (page && !dynamic_cast<IMaster *>(page))
        page = page->getFollowedSlide();
    return dynamic_cast<IMaster *>(page);
}

void adoptDesigns(KPresentation *read, bool areOfStrangers)
{
    const auto adopt = [areOfStrangers](ISlideBase *page) {
        // The filter takes every shape, so placeholders lose the mark, too.
        for (drawing::AbstractShape *shape : collectSlideShapes(page, [](drawing::AbstractShape *) { return true; }))
            shape->setUserDrawn(false);
        designArrived(page, areOfStrangers);
    };
    for (IMaster *master : mastersOf(read)) {
        adopt(master);
        for (int i = 0; i < master->followLayoutCount(); ++i)
            adopt(master->followLayout(i));
    }
    for (ISlide *slide : areOfStrangers ? slidesOf(read) : std::vector<ISlide *>()) // people write their talk on them
        guestsArrived(slide);
    if (areOfStrangers)
        forgetAwaited(read);
}

/// Scripts call a design after its whole file.
static QString plainName(IMaster *design)
{
    // Matches .ppt and .pot, also with x or m behind, in capitals or not: "Blue.POTX" and "Blue"
    // are the same name.
    static const QRegularExpression ending(QStringLiteral("\\.p[op]t[xm]?$"), QRegularExpression::CaseInsensitiveOption);
    return nameWithoutNumber(designName(design)).remove(ending);
}

IMaster *findEquivalentDesign(IMaster *design, IPresentation *among, bool withAdditions)
{
    const QString name = plainName(design);
    for (IMaster *other : mastersOf(among)) {
        // Designs are compared only when their names agree. Any result but S_OK, such as a
        // failure, means that they differ.
        if (other != design && plainName(other) == name && compareDesigns(design, other, withAdditions) == S_OK)
            return other;
    }
    return nullptr;
}

HRESULT applyDesign(KPresentation *target, IMaster *design, const DesignUse &use, const std::vector<ISlideBase *> &pages,
    IMaster **used)
{
    if (!target || !design)
        return E_INVALIDARG;
    const std::vector<ISlide *> slides = slidesFor(use, target, pages);
    // Noted before the slides move, since masterOf gives the new master afterwards.
    std::set<IMaster *> replaced;
    for (ISlide *slide : slides)
        replaced.insert(masterOf(slide));
    // A master that no slide follows can't be found through the slides. It is taken from the
    // pages, or RemoveReplaced would leave it there.
    if (use.slides == DesignUse::OfTheirMasters) {
        for (ISlideBase *page : pages)
            replaced.insert(masterOf(page));
    }

    IMaster *own = design;
    bool isNew = false, changed = false;
    IPresentation *source = design->getPresentation();
    if (source != target) {
        HRESULT hr = bringIn(target, design, use, &own, &isNew);
        for (IMaster *other : mastersOf(source)) {
            IMaster *ignored = nullptr;
            bool added = false;
            // The design itself came in above. After a failure no further master is brought in,
            // and what came before it is left to the caller's step.
            if (SUCCEEDED(hr) && use.also & DesignUse::WholeFile && other != design)
                hr = bringIn(target, other, use, &ignored, &added);
            changed |= added;
        }
        if (FAILED(hr))
            return hr;
    }
    if (used)
        *used = own;
    changed |= isNew;

    // Several old masters would all leave their logos on the new one.
    IMaster *single = isNew && replaced.size() == 1 ? *replaced.begin() : nullptr;
    // Only a copy that has just come in takes these over. A master that was there already may have
    // other slides, which would change their looks.
    if (single && use.also & DesignUse::DrawnShapes)
        copyDesignShape(single, own);
    if (single && use.also & DesignUse::Transitions)
        copyDesignTrans(single, own);
    // Kept for the end: a copy that came in beside an old master of the same name may have got a
    // number, and can lose it when that master is deleted.
    const QString name = designName(design); // its file may be gone when people waited
    const HRESULT hr = changeSlideDesign(slides, own);
    if (FAILED(hr))
        return hr;
    changed |= hr == S_OK;
    for (ISlide *slide : slides) {
        if (use.also & DesignUse::DropOwnThemes && slide->getThemeOverride()) {
            slide->setThemeOverride(nullptr);
            changed = true;
        }
    }
    if (use.also & DesignUse::Preserve && !isPreserved(own)) {
        own->design()->setPreserved(1);
        changed = true;
    }

    // Slides to come shall look like it.
    const bool isFirst = (use.slides == DesignUse::All || use.slides == DesignUse::Given) && slidesOf(target).empty();
    // In a presentation without slides there is nobody to switch. All other masters go instead,
    // unless preserved, so that this design is the one left for the first slide.
    if (isFirst || use.also & (DesignUse::RemoveReplaced | DesignUse::RemoveOthers)) {
        std::set<IMaster *> needed { own };
        // Asked again after the switch, so masters that still have slides are kept.
        for (ISlide *slide : slidesOf(target))
            needed.insert(masterOf(slide));
        for (IMaster *master : mastersOf(target)) {
            const bool goes = isFirst || use.also & DesignUse::RemoveOthers || replaced.count(master);
            // If the slides given were all that followed A but only some of those of B,
            // RemoveReplaced deletes A and keeps B.
            if (goes && !needed.count(master) && !isPreserved(master))
                changed |= SUCCEEDED(target->designs()->deleteDesign(master->design()));
        }
        if (isNew)
            giveUniqueDesignName(own, name); // it may be free now
    }
    return changed ? S_OK : S_FALSE;
}
