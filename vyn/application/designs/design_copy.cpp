/*
 * Carries over to another master what people added to the old one: drawn shapes with their
 * animations, headers and footers, and transitions. Both public functions walk the pairs from
 * matches, with the masters first and then the layouts that answer to each other. For each pair
 * the drawings are copied first, as keepTitlesFree moves titles away from shapes that are already
 * on the new page. Layouts of the target without a partner get the drawings of the source master.
 */
#include "vyn/application/designs/design_copy.h"

#include "core/base/units.h"
#include "core/drawing/shape_place.h"
#include "core/layer/visuals_for_now.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/design/shapes_below.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"

#include <algorithm>
#include <set>

using zbase::tv_stdptr;

/// The masters, and each layout with the one that answers to it.
static std::vector<std::pair<IMasterBase *, IMasterBase *>> matches(IMaster *source, IMaster *target)
{
    std::vector<std::pair<IMasterBase *, IMasterBase *>> pairs { { source, target } };
    for (int i = 0; i < source->followLayoutCount(); ++i) {
        ISlideLayout *layout = source->followLayout(i);
        if (ISlideLayout *match = layoutLike(target, layout))
            pairs.emplace_back(layout, match);
    }
    return pairs;
}

static std::vector<drawing::AbstractShape *> drawnOn(ISlideBase *page)
{
    return collectSlideShapes(page, [](drawing::AbstractShape *shape) { return shape->isUserDrawn() && !shape->isPlaceholder(); });
}

/// Also what shines through from the master.
static std::vector<drawing::AbstractShape *> drawingsSeenOn(ISlideBase *page)
{
    std::vector<drawing::AbstractShape *> seen = drawnOn(page);
    // Looks one step up only, and not at all if the page hides the shapes of its master. Those of
    // the master come first, as they lie below.
    if (ISlideBase *master = page->displayMasterShapes() ? page->getFollowedSlide() : nullptr) {
        const std::vector<drawing::AbstractShape *> below = drawnOn(master);
        seen.insert(seen.begin(), below.begin(), below.end());
    }
    return seen;
}

// Shapes in groups have places relative to their parent; on the page all can be compared.
static QRectF placeOnPage(const drawing::AbstractShape *shape) { return drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape)); }

/// Title layouts often hide what their master shows, or draw over it, but people's logos were seen there.
static void copyDrawnShapes(ISlideBase *from, ISlideBase *to)
{
    // Both lists are made before the first copy, so copies aren't taken for shapes that were
    // there: two equal logos both come along.
    const std::vector<drawing::AbstractShape *> there = drawingsSeenOn(to);
    const std::vector<drawing::AbstractShape *> above = collectSlideShapes(to, [](drawing::AbstractShape *shape) { return !shape->isPlaceholder(); });
    ShapeCopies copies;
    for (const drawing::AbstractShape *shape : drawingsSeenOn(from)) {
        const QRectF place = placeOnPage(shape);
        const auto covers = [&](const drawing::AbstractShape *other) { return placeOnPage(other).intersects(place); };
        // A shape with the same name and place counts as seen if it is on this page itself, or on
        // its master with nothing of the page lying over it. The masters are the first pair, so a
        // logo is on the new master before the layouts have their turn: those that show it get no
        // second one, those that hide or cover it get their own.
        const auto isSeen = [&](const drawing::AbstractShape *other) {
            return other->nameValue() == shape->nameValue() && placeOnPage(other) == place
                && (getSlideBase(other) == to || std::none_of(above.begin(), above.end(), covers));
        };
        drawing::AbstractShape *copy = std::any_of(there.begin(), there.end(), isSeen) ? nullptr : copyShapeTo(to, shape);
        if (copy) {
            // With the mark, keepTitlesFree finds the copy, and the next change of design takes it
            // along again.
            copy->setUserDrawn(true);
            noteCopies(shape, copy, &copies);
        }
    }
    // Waits until all shapes are copied, so that each effect can find the copy of its shape.
    if (!copies.empty())
        animateCopies(KEzuOperation(from), copies, to, false);
}

static VynIndividualShape *findTitle(ISlideBase *page, bool isSubtitle)
{
    for (VynIndividualShape *each : slidePlaceholders(page)) {
        const bool isWanted = isSubtitle ? each->placeholderType() == PlaceholderSubtitle : isTitleType(each->placeholderType());
        // A title without a transform is passed over, so callers may use that of the result
        // without asking.
        if (isWanted && each->transform2DFetcher())
            return each;
    }
    return nullptr;
}

// The share of its width or height that a title must keep; otherwise it isn't changed. The rest,
// 0.4 of the width, is what a shape must exceed to count as a band across the title.
constexpr double EnoughForTitles = 0.6;

/// What a line or band across the page leaves of a title's room when it would strike out the words, but ran below or above the old ones.
static QRectF roomBeside(const QRectF &band, const QRectF &room, VynIndividualShape *title, VynIndividualShape *old)
{
    const VisualsForNow measured(title->getSlideBase()->getSlideLayer()), measuredOnce(old->getSlideBase()->getSlideLayer());
    const QRectF words = placeOfWords(old), before = old->transform2DFetcher()->rect();
    QRectF free = room;
    if (words.isEmpty() || !placeOfWords(title).intersects(band))
        return room;
    if (band.top() >= words.bottom()) {
        free.setBottom(band.top());
        // The title may grow upwards to regain its height, but not above the top of the old one.
        // With a room from 100 to 150, an old top of 40 and a band at 120, it goes from max(40,
        // 70) = 70 to 120 and is 50 high again.
        free.setTop(std::min(room.top(), std::max(before.top(), band.top() - room.height()))); // nothing else stood there
    } else if (band.bottom() <= words.top()) {
        free.setTop(band.bottom());
    }
    // With heights of 80 before and 50 now, at least 30 must be left. A band that ran through the
    // old words, too, has changed nothing in "free".
    return free.height() < EnoughForTitles * std::min(before.height(), room.height()) ? room : free;
}

/// Logos came along to a design that has its titles there: these end beside them, as they did before.
static void keepTitlesFree(ISlideBase *from, ISlideBase *to)
{
    constexpr double Inset = 7.2 * EmuPerPoint; // usually free of letters
    const auto meet = [](const QRectF &logo, const QRectF &title) { return logo.intersects(title.adjusted(Inset, 0, -Inset, 0)); };
    for (VynIndividualShape *title : slidePlaceholders(to)) {
        const bool isSubtitle = title->placeholderType() == PlaceholderSubtitle;
        const drawing::Transform2D *usual = isSubtitle || isTitleType(title->placeholderType()) ? title->transform2DFetcher() : nullptr;
        // The upright rectangles compared below say nothing useful about a turned title.
        if (!usual || usual->rotation().value() != 0)
            continue;
        VynIndividualShape *old = findTitle(from, isSubtitle);
        const QRectF whole = usual->rect(), before = old ? old->transform2DFetcher()->rect() : QRectF();
        QRectF room = whole;
        for (const drawing::AbstractShape *shape : drawingsSeenOn(to)) {
            const QRectF logo = coveredBy(*shape);
            const bool isAcross = logo.width() > (1 - EnoughForTitles) * whole.width();
            // A small logo that met the old title as well may do so again. Without an old title
            // "before" is empty and meets nothing, so small logos still push the title aside,
            // while bands are skipped as there are no old words to compare with.
            if (!meet(logo, room) || (isAcross ? !old : meet(logo, before)))
                continue;
            if (isAcross)
                room = roomBeside(logo, room, title, old);
            else if (logo.center().x() > whole.center().x())
                room.setRight(logo.left());
            else
                room.setLeft(logo.right());
        }
        // A title from 100 to 700 with a logo from 600 to 750 ends at 600: 500 is more than 0.6 *
        // 600 = 360, so it is moved. Below 360 it keeps its place, and the logo overlaps it.
        if (room == whole || room.width() < EnoughForTitles * whole.width())
            continue;
        // Starts from the usual transform, so that everything but place and size stays.
        drawing::Transform2D place = *usual;
        place.setOffset(room.topLeft());
        place.setExtents(room.size());
        title->setTransform2D(place);
    }
}

static void copyHeadersFooters(ISlideBase *from, ISlideBase *to)
{
    tv_stdptr<IHeaderFooter> shown, target;
    // The flags need both objects. The words below are copied even if one is missing.
    if (SUCCEEDED(from->getHeadersFooters(shown.put())) && SUCCEEDED(to->getHeadersFooters(target.put()))) {
        target->SetDateFlag(shown->GetDateFlag());
        target->SetFooterFlag(shown->GetFooterFlag());
        target->SetHeaderFlag(shown->GetHeaderFlag());
        target->SetSlideNumberFlag(shown->GetSlideNumberFlag());
    }
    for (const VynIndividualShape *placeholder : slidePlaceholders(from)) {
        // Only types that the new page has as well are filled; no placeholder is added.
        VynIndividualShape *same = isHeaderFooterPlaceholder(placeholder)
            ? GetPlaceholderShape(to, placeholder->placeholderType())
            : nullptr;
        if (same)
            copyPlaceholderWords(placeholder, same);
    }
}

HRESULT copyDesignShape(IMaster *source, IMaster *target)
{
    if (!source || !target || source == target)
        return E_FAIL;
    // Begins with all layouts of the target; each pair takes its own out, and those without a
    // partner remain.
    std::set<IMasterBase *> rest;
    for (int i = 0; i < target->followLayoutCount(); ++i)
        rest.insert(target->followLayout(i));
    for (const auto &[from, to] : matches(source, target)) {
        copyDrawnShapes(from, to);
        keepTitlesFree(from, to);
        copyHeadersFooters(from, to);
        rest.erase(to);
    }
    // Slides on these layouts may have shown the old master's logos, too. What they already show
    // through the new master isn't copied again.
    for (IMasterBase *layout : rest) {
        copyDrawnShapes(source, layout);
        keepTitlesFree(source, layout);
    }
    return S_OK;
}

HRESULT copyDesignTrans(IMaster *source, IMaster *target)
{
    if (!source || !target || source == target)
        return E_FAIL;
    for (const auto &[from, to] : matches(source, target)) {
        const KEzuSlideTransition transition = slideTransition(from);
        // A transition that the new design has of its own wins over the old one.
        if (transition.effect != TransitionEffect::None && slideTransition(to).effect == TransitionEffect::None)
            setSlideTransition(to, transition);
    }
    return S_OK;
}
