/*
 * Copies what a layout or master does with its placeholders onto the placeholders of a slide that
 * follow them. The pages are gathered with the master first, their effects are split into groups,
 * and for each group and heir a GroupCopy inserts retargeted copies at the front of the slide's
 * first sequence. One running index is shared by all copies, so the order of pages and groups
 * survives. For shows, the result is then looked at step by step, and shapes whose words wouldn't
 * be seen in time lose their copies. Listing inherited effects only reads, and the last two
 * functions split a page's own timing in two.
 */
#include "vyn/animation/presets/inherited_effects.h"

#include "core/base/units.h"
#include "core/drawing/shape_place.h"
#include "core/text/text_frame.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <set>

namespace {

// Searches the sequences after the first, too, so a shape with an effect in one of those counts as
// moving. The pointer leads into the timing itself; use it before anything is inserted there.
const KEzuEffect *findShapeEffect(const KEzuOperation &timing, unsigned shape)
{
    for (const KEzuSequence &sequence : timing.sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            if (effect.shape() == shape)
                return &effect;
        }
    }
    return nullptr;
}

/// Effects that a placeholder of a layout or master has together: one, or those of a text by paragraphs.
struct InheritEntry {
    // Keeps alive what the pointers in effects point into; the groups of one page share it.
    std::shared_ptr<const KEzuOperation> timing;
    const VynIndividualShape *shape;
    std::vector<const KEzuEffect *> effects {};

    // An effect on what lies behind a text matches as well, since its target has no paragraph
    // either. GroupCopy::make relies on that for its background copy.
    const KEzuEffect *whole() const
    {
        const auto found = std::find_if(effects.begin(), effects.end(), [](const KEzuEffect *own) { return own->target().firstParagraph < 0; });
        return found == effects.end() ? nullptr : *found;
    }

    /// Of a paragraph of that level, else of the highest one that moves. isOwn: it is of that level.
    const KEzuEffect *ofLevel(int level, bool *isOwn) const
    {
        const std::vector<AnimatedParagraph> paragraphs = paragraphsOf(shape);
        const KEzuEffect *found = nullptr;
        int foundLevel = 0;
        for (const KEzuEffect *effect : effects) {
            const int paragraph = effect->target().firstParagraph;
            // A paragraph number that the text doesn't have gives -1 here, and such an effect is
            // passed over below.
            const int own = paragraph >= 0 && paragraph < int(paragraphs.size()) ? paragraphs[size_t(paragraph)].level : -1;
            // The first effect of the very level wins and isn't replaced. Until there is one, a
            // higher level replaces a lower one: asked for level 2 with effects on levels 1 and 0,
            // the one of level 1 is taken first, then that of level 0 as 0 < 1, and isOwn ends up
            // false.
            const bool isBetter = !found || (foundLevel != level && (own == level || own < foundLevel));
            if (own >= 0 && isBetter) {
                found = effect;
                foundLevel = own;
            }
        }
        *isOwn = found && foundLevel == level;
        return found;
    }
};

bool isBody(const VynIndividualShape *shape)
{
    const PlaceholderType type = shape->placeholderType();
    return type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject;
}

/// Of placeholders only, in the order in which they play.
std::vector<InheritEntry> collectSourceEffects(ISlideBase *page)
{
    std::vector<InheritEntry> groups;
    if (!timingBytes(page))
        return groups;
    const auto timing = timingOf(page);
    for (const KEzuEffect &effect : timing->sequences.front().effects) {
        const auto *shape = dynamic_cast<const VynIndividualShape *>(shapeOf(page, effect));
        if (!shape || !shape->isPlaceholder())
            continue;
        // Effects without a group have a negative number and stay apart, even when they move the
        // same shape.
        const auto isTogether = [&](const InheritEntry &own) {
            return own.shape == shape && effect.group() >= 0 && own.effects.front()->group() == effect.group();
        };
        // Only body texts are gathered. Two effects on a title make two entries, copied one after
        // the other. A gathered entry keeps the place of its first effect.
        const auto found = isBody(shape) ? std::find_if(groups.begin(), groups.end(), isTogether) : groups.end();
        if (found == groups.end())
            groups.push_back(InheritEntry { timing, shape, { &effect } });
        else
            found->effects.push_back(&effect);
    }
    return groups;
}

bool follows(const VynIndividualShape *shape, const VynIndividualShape *above)
{
    // Goes up the whole chain, so a title on the slide is an heir of the layout's title and of the
    // master's title behind it. A shape doesn't follow itself.
    for (const VynIndividualShape *next = shape->follow(); next; next = next->follow()) {
        if (next == above)
            return true;
    }
    return false;
}

/// Empty ones are seen by nobody, but some of them get a text later.
std::vector<VynIndividualShape *> filledPlaceholders(ISlideBase *slide, bool withEmptyTexts = false)
{
    std::vector<VynIndividualShape *> found;
    const VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        auto *shape = dynamic_cast<VynIndividualShape *>(tree->childAt(i));
        if (!shape || !shape->isPlaceholder())
            continue;
        // Placeholders without a text frame and pictures count as filled, whatever their text. The
        // next test depends on the order of the enum: empty ones are let in only for types up to
        // PlaceholderSubtitle.
        const bool isFilled = !shape->hasTextFrame() || shape->textFrame()->hasText() || shape->isPicture();
        if (isFilled || (withEmptyTexts && shape->placeholderType() <= PlaceholderSubtitle))
            found.push_back(shape);
    }
    return found;
}

/// The pages that the slide takes animations from, the master first.
std::vector<ISlideBase *> pagesAbove(ISlideBase *slide)
{
    std::vector<ISlideBase *> pages;
    if (timingBytes(slide) && timingOf(slide)->rootValue())
        return pages;
    for (ISlideBase *page = slide->getFollowedSlide(); page; page = page->getFollowedSlide()) {
        // Inserting at the front turns the way up around: layout, then master becomes master,
        // layout. The page goes in before the test below, so one that has taken over the
        // animations is still used itself, and only those above it are left out.
        pages.insert(pages.begin(), page);
        if (timingBytes(page) && timingOf(page)->rootValue())
            break; // it has taken over what the master does
    }
    return pages;
}

/// Gives a placeholder of the slide what the group does, taken apart as other effects on it are.
class GroupCopy {
public:
    // Keeps a reference to the group and a pointer to the index, so both must outlive it. The
    // group number is fetched once, which puts all copies for this shape and entry into one group.
    GroupCopy(KEzuOperation *timing, const InheritEntry &group, VynIndividualShape *shape, int *index)
        : m_timing(timing)
        , m_source(group)
        , m_shape(shape)
        , m_index(index)
        , m_group(timing->freeGroup(shape->id()))
    {
    }

    std::vector<int> make()
    {
        // Copies from an earlier group count here as well: when the master's have been inserted,
        // those of the layout are fitted to them.
        const KEzuEffect *own = findShapeEffect(*m_timing, m_shape->id());
        const TextBuild sourceBuild = textBuild(*m_source.timing, *m_source.effects.front());
        const bool isWhole = sourceBuild == TextBuild::AsOneObject;
        // Without effects on the shape, or when both sides agree on whole or by paragraph, the
        // build of the source stays. If the source moves the text as a whole but the slide by
        // paragraphs, the copies become AllAtOnce; the other way round they become AsOneObject.
        const TextBuild build = isWhole == (own ? textBuild(*m_timing, *own) == TextBuild::AsOneObject : isWhole) ? sourceBuild
            : isWhole                                                                                            ? TextBuild::AllAtOnce
                                                                                                                 : TextBuild::AsOneObject;
        AnimatedParagraphs paragraphs = paragraphsOf(m_shape);
        const auto isSeen = [](const AnimatedParagraph &paragraph) { return !paragraph.text.trimmed().isEmpty(); };
        // A text without visible characters gets effects for one paragraph only, whatever blank
        // ones it holds. That one is exempt from the test for blank paragraphs in the loop below.
        const bool isStillEmpty = m_shape->hasTextFrame() && !m_shape->isPicture() && std::none_of(paragraphs.begin(), paragraphs.end(), isSeen);
        if (isStillEmpty)
            paragraphs.resize(1);
        const KEzuEffect *whole = m_source.whole();
        bool isOwn = true;
        if (build == TextBuild::AsOneObject || paragraphs.empty()) {
            // If the source moves only paragraphs, the whole shape gets the effect of level 0, or
            // else of the highest level that moves. If none fits, for instance because the
            // paragraphs don't exist, nothing is made.
            if (const KEzuEffect *source = whole ? whole : m_source.ofLevel(0, &isOwn))
                add(*source, { m_shape->id() }, TextBuild::AsOneObject);
            return m_made;
        }
        // What lies behind the text gets its own copy, ahead of the paragraphs, if there is
        // something to see on both shapes.
        if (whole && whole->kind() != KEzuEffect::Exit && hasVisibleFormat(m_shape) && hasVisibleFormat(m_source.shape))
            add(*whole, { m_shape->id(), -1, -1, true }, build);
        bool isFirst = !isWhole || m_made.empty(); // else all of it comes with what lies behind
        for (int i = 0; i < int(paragraphs.size()); ++i) {
            const AnimatedParagraph &paragraph = paragraphs[size_t(i)];
            const KEzuEffect *source = isWhole ? whole : m_source.ofLevel(paragraph.level, &isOwn);
            // Skipped paragraphs leave isFirst alone, so the first one that gets a copy keeps the
            // start of the source.
            if (!source || (!isStillEmpty && !isSeen(paragraph)))
                continue;
            KEzuEffect effect = *source;
            // Keeps one effect from asking for several clicks. A whole Fade on click over levels
            // 0, 1, 2, 0 waits for one click at the first paragraph, and the others come with it.
            // By paragraphs, only those that borrow the effect of another level get a new start;
            // the last paragraph has level 0 of its own and keeps its click.
            if (!isFirst && (build == TextBuild::AllAtOnce || !isOwn))
                effect.setStart(startOfLevel(build, paragraph.level));
            add(std::move(effect), { m_shape->id(), i, i }, build);
            isFirst = false;
        }
        return m_made;
    }

private:
    void add(KEzuEffect effect, const EffectTarget &target, TextBuild build)
    {
        // Asked of the source timing, and while the effect still has its old target and group.
        const KEzuSoundEffect sound = m_source.timing->soundOf(effect);
        effect.setTarget(target);
        effect.setGroup(m_group);
        // Letters of one text can't come in one effect and words in another one.
        for (const KEzuSequence &sequence : m_timing->sequences) {
            // Compares targets, so the new one must have been set before. The unit already in use
            // on the target wins, with no delay between its parts.
            for (const KEzuEffect &other : sequence.effects) {
                if (other.target() == target && other.textUnit() != effect.textUnit())
                    effect.setTextUnit(other.textUnit(), 0);
            }
        }
        // The shared index moves on with each copy: the first goes to 0, the next to 1, and the
        // slide's own effects are pushed behind them.
        KEzuEffect &made = m_timing->insert(std::move(effect), 0, (*m_index)++);
        if (sound.kind == KEzuSoundEffect::Plays)
            m_timing->setSound(made, sound);
        // One build entry serves all copies of the group, so it is written with the first only.
        if (m_made.empty()) {
            MarkupElement &element = m_timing->ensureBuild(made);
            if (const MarkupElement *source = m_source.timing->build(*m_source.effects.front())) {
                element.attributes = source->attributes;
                // The copied attributes still name the shape and group of the source; without this
                // the entry would belong to the wrong ones.
                element.set("spid", m_shape->id()).set("grpId", m_group);
            }
            writeBuild(&element, build);
        }
        m_made.push_back(std::as_const(made).id());
        completeNewEffect(m_timing, m_made.back(), m_shape);
    }

    KEzuOperation *const m_timing;
    const InheritEntry &m_source;
    VynIndividualShape *const m_shape;
    int *const m_index;
    const int m_group;
    // Ids in order of insertion. Being empty also tells add() that the build is missing, and
    // make() that no background copy went ahead.
    std::vector<int> m_made;
};

std::optional<InheritedEffect::Part> partOf(const VynIndividualShape *shape)
{
    switch (shape->placeholderType()) {
    case PlaceholderTitle:
    case PlaceholderCenterTitle: return InheritedEffect::Title;
    case PlaceholderDate: return InheritedEffect::Date;
    case PlaceholderFooter: return InheritedEffect::Footer;
    case PlaceholderSlideNumber: return InheritedEffect::SlideNumber;
    default: return isBody(shape) ? std::optional(InheritedEffect::Body) : std::nullopt;
    }
}

}

std::vector<int> inheritAnimation(KEzuOperation *timing, Inherit which)
{
    std::vector<int> made;
    ISlideBase *slide = timing->slide();
    // A root value means that the slide has taken over the animations already; copying again would
    // double them.
    if (!slide || timing->rootValue())
        return made;
    const std::vector<ISlideBase *> pages = pagesAbove(slide);
    // Almost no layout has any.
    if (std::none_of(pages.begin(), pages.end(), timingBytes))
        return made;
    std::vector<VynIndividualShape *> heirs = filledPlaceholders(slide, which == Inherit::ToKeep);
    if (which == Inherit::WhatIsStill) {
        // Done before any copying. If it were asked inside the loop, the copies from the master
        // would make a shape count as moving and keep those of the layout away.
        const auto moves = [timing](const VynIndividualShape *shape) { return findShapeEffect(*timing, shape->id()); };
        heirs.erase(std::remove_if(heirs.begin(), heirs.end(), moves), heirs.end());
    }
    int index = 0;
    for (ISlideBase *page : pages) {
        for (const InheritEntry &group : collectSourceEffects(page)) {
            for (VynIndividualShape *shape : heirs) {
                if (!follows(shape, group.shape))
                    continue;
                const std::vector<int> copies = GroupCopy(timing, group, shape, &index).make();
                made.insert(made.end(), copies.begin(), copies.end());
            }
        }
    }
    return made;
}

double longestWait(ISlideBase *slide)
{
    // 20 seconds. Otherwise, and without a slide, the wait is infinite, and showTheirWords lets
    // everything pass at once.
    constexpr double OfStrangers = 20000;
    return slide && isFromStrangers(slide->getPresentation(), nullptr) ? OfStrangers : std::numeric_limits<double>::infinity();
}

/// Whether all that these effects of the timing move gets seen as it lies on the slide: before the first click, or soon after one and until the next.
/// Letters that were seen stay, too: a price would lose its last figure.
/// shape: the only one that moves; 0: all.
static bool showTheirWords(const KEzuOperation &timing, const std::set<int> &ids, unsigned shape = 0)
{
    constexpr size_t MostLooks = 100000; // nobody clicks on for so many things
    constexpr double Grown = 2; // words that are said louder are seen
    ISlideBase *slide = timing.slide();
    const double longest = longestWait(slide);
    if (std::isinf(longest))
        return true;
    // A copy, cut down to the effects in question, so that the caller's timing stays whole.
    KEzuOperation first = timing;
    first.sequences.resize(1);
    auto &effects = first.sequences.front().effects;
    const auto isOther = [&](const KEzuEffect &effect) { return !ids.count(effect.id()) || (shape && effect.shape() != shape); };
    effects.erase(std::remove_if(effects.begin(), effects.end(), isOther), effects.end());
    const SlideTimeLine line(slide, first);
    const QSizeF page = slideSize(slide->getPresentation()) * EmuPerTwip;
    std::vector<QRectF> places;
    std::vector<bool> seen;
    for (const AnimatedObject &object : line.objects()) {
        const drawing::AbstractShape *shape = slide->getShapeTree()->find(object.shape);
        const QRectF place = shape ? drawing::placeOf(*shape) : QRectF();
        // Places are fractions of the page: a shape in the middle of the width begins at 0.5.
        places.emplace_back(place.x() / page.width(), place.y() / page.height(), place.width() / page.width(), place.height() / page.height());
        // What stands there before the first click has been seen already, but not if the animation
        // starts without one.
        seen.push_back(!line.beginsByItself() && !object.isHiddenAtFirst);
    }
    // Bounds the work: 1000 steps with 100 objects are still looked at, with 101 they count as not
    // seen.
    if (size_t(line.stepCount()) * places.size() > MostLooks)
        return false;
    std::vector<PlayedStep> steps;
    // One look for each step, taken when the longest wait is over.
    for (int i = 0; i < line.stepCount(); ++i)
        steps.push_back({ 0, i, longest });
    int step = 0;
    bool losesLetters = false;
    line.eachLook(steps, places, [&](const std::vector<ObjectLook> &looks) {
        // Counts along with the looks, which must come once for each step and in their order. A
        // step that lasts longer than the wait shows nothing as seen.
        const bool isOver = line.duration(0, step++) <= longest;
        for (size_t i = 0; i < looks.size(); ++i) {
            ObjectLook look = looks[i];
            // Differences that leave words readable are evened out before comparing with the plain
            // look: a turn of 360 degrees becomes 0, one of 350 becomes -10 and still counts; a
            // scale of 1.5 becomes 1, one of 0.5 stays.
            look.rotation = std::remainder(look.rotation, 360);
            look.isBold = look.isItalic = look.isUnderlined = false;
            for (double *scale : { &look.scaleX, &look.scaleY, &look.textScale })
                *scale = *scale >= 1 && *scale <= Grown ? 1 : *scale;
            const bool isSeen = isOver && look == ObjectLook();
            const AnimatedObject &object = line.objects()[i];
            // Judged before seen is brought up to date. A part of a text may be missing only while
            // it was hidden at first and hasn't been seen yet; once seen, it must look plain at
            // the end of every later step, even if a click would bring it back.
            losesLetters = losesLetters || (object.whole >= 0 && !(isSeen || (isOver && !seen[i] && object.isHiddenAtFirst)));
            seen[i] = seen[i] || isSeen;
        }
    });
    return !losesLetters && std::find(seen.begin(), seen.end(), false) == seen.end();
}

std::unique_ptr<KEzuOperation> withInheritedEffects(ISlideBase *slide)
{
    const std::vector<ISlideBase *> pages = pagesAbove(slide);
    if (std::none_of(pages.begin(), pages.end(), timingBytes))
        return nullptr;
    auto timing = std::make_unique<KEzuOperation>(slide);
    const std::vector<int> made = inheritAnimation(timing.get(), Inherit::WhatIsStill);
    const std::set<int> ids(made.begin(), made.end());
    if (ids.empty())
        return nullptr;
    if (showTheirWords(*timing, ids))
        return timing;
    // What hides its words lies still, the others move.
    std::set<unsigned> shapes;
    for (const int id : ids)
        shapes.insert(timing->find(id)->shape());
    for (const unsigned shape : shapes) {
        auto &effects = timing->sequences.front().effects;
        // Removes just copies: with Inherit::WhatIsStill, shapes that had effects of their own got
        // none.
        if (!showTheirWords(*timing, ids, shape))
            effects.erase(std::remove_if(effects.begin(), effects.end(), [shape](const KEzuEffect &effect) { return effect.shape() == shape; }), effects.end());
    }
    // Looked at once more together, since removing effects changes the steps of those that remain.
    return showTheirWords(*timing, ids) ? std::move(timing) : nullptr;
}

std::vector<InheritedEffect> listInheritedEffects(ISlideBase *slide)
{
    std::vector<InheritedEffect> found;
    const std::vector<VynIndividualShape *> heirs = filledPlaceholders(slide);
    for (ISlideBase *page : pagesAbove(slide)) {
        for (const InheritEntry &group : collectSourceEffects(page)) {
            const auto part = partOf(group.shape);
            if (!part || std::none_of(heirs.begin(), heirs.end(), [&](const VynIndividualShape *shape) { return follows(shape, group.shape); }))
                continue;
            for (const KEzuEffect *effect : group.effects) {
                // Compares with the entry before only. Two effects in a row on paragraph 1 of a
                // body give one entry, two on a title give two.
                const bool isKnown = !found.empty() && *part == InheritedEffect::Body && found.back().effect.target() == effect->target();
                if (!isKnown)
                    found.push_back({ !page->getFollowedSlide(), *part, *effect });
            }
        }
    }
    return found;
}

/// All but placeholders, which the slide has itself, and videos.
static bool isShownBelow(const KEzuEffect &effect, const VynShapeTree *tree)
{
    const drawing::AbstractShape *shape = tree->find(effect.shape());
    const auto *individual = dynamic_cast<const VynIndividualShape *>(shape);
    // An effect whose shape isn't in the tree is not shown below, so it stays with what
    // withoutEffectsShownBelow returns.
    return shape && !(individual && individual->isPlaceholder()) && effect.kind() != KEzuEffect::Verb;
}

std::unique_ptr<KEzuOperation> effectsShownBelow(ISlideBase *page)
{
    const VynShapeTree *tree = timingBytes(page) ? page->getShapeTree() : nullptr;
    if (!tree)
        return nullptr;
    auto timing = std::make_unique<KEzuOperation>(page);
    // Drops the sequences after the first; withoutEffectsShownBelow leaves them in place.
    timing->sequences.resize(1);
    auto &effects = timing->sequences.front().effects;
    effects.erase(std::remove_if(effects.begin(), effects.end(), [tree](const KEzuEffect &effect) { return !isShownBelow(effect, tree); }), effects.end());
    return effects.empty() ? nullptr : std::move(timing);
}

KEzuOperation withoutEffectsShownBelow(ISlideBase *page)
{
    KEzuOperation timing(page);
    auto &effects = timing.sequences.front().effects;
    const VynShapeTree *tree = page->getShapeTree();
    effects.erase(std::remove_if(effects.begin(), effects.end(), [tree](const KEzuEffect &effect) { return isShownBelow(effect, tree); }), effects.end());
    return timing;
}
