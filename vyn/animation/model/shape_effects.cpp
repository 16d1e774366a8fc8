/*
 * Carries animations from shapes over to their copies, and answers a few questions about shapes
 * that effects depend on. noteCopies() pairs the ids of a shape and its inner shapes with those of
 * the copy. CopyShapeAnimations() looks up both targets and click triggers in these pairs, so they
 * have to be complete before it runs. animateCopies() does this for a page, adds the videos and
 * sounds, and stores the result; until then the page keeps its former animations.
 */
#include "vyn/animation/model/shape_effects.h"

#include "core/drawing/fetcher.h"
#include "core/drawing/shape.h"
#include "core/markup/dml.h"
#include "core/store/raw_parts.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <map>

// Looks at direct children, not into groups. A hidden shape is found here, too, though
// pointsOfDiagram() leaves it out.
drawing::AbstractShape *shapeOfPoint(const drawing::AbstractShape *diagram, const QString &point)
{
    for (AbstractModel *child : diagram ? diagram->children() : std::vector<AbstractModel *>()) {
        auto *shape = dynamic_cast<drawing::AbstractShape *>(child);
        const zav::RawParts::Part *origin = shape ? dml::diagramOrigin(shape) : nullptr;
        if (origin && origin->name == point)
            return shape;
    }
    return nullptr;
}

std::vector<QString> pointsOfDiagram(const drawing::AbstractShape *diagram)
{
    std::vector<QString> points;
    for (AbstractModel *child : diagram ? diagram->children() : std::vector<AbstractModel *>()) {
        const auto *shape = dynamic_cast<const drawing::AbstractShape *>(child);
        const zav::RawParts::Part *origin = shape && !shape->isHidden() ? dml::diagramOrigin(shape) : nullptr;
        if (origin)
            points.push_back(origin->name);
    }
    return points;
}

// Pictures, groups and ink count at once, whatever their format is. For other shapes a visible
// fill or a visible outline is enough.
bool hasVisibleFormat(const drawing::AbstractShape *shape)
{
    if (!shape)
        return false;
    if (shape->isPicture() || shape->isGroupShape() || shape->isInk())
        return true;
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    return own && (own->fillFetcher().isVisible() || own->outlineFetcher().isVisible());
}

// Walks both trees side by side and pairs children by position, so the copy must have them in the
// same order. Where one side has fewer children, the surplus of the other gets no pair.
void noteCopies(const AbstractModel *shape, const AbstractModel *copy, ShapeCopies *copies)
{
    const auto *from = dynamic_cast<const drawing::AbstractShape *>(shape), *to = dynamic_cast<const drawing::AbstractShape *>(copy);
    if (from && to)
        copies->emplace_back(from->id(), to->id());
    for (size_t i = 0; i < shape->children().size() && i < copy->children().size(); ++i)
        noteCopies(shape->children()[i], copy->children()[i], copies);
}

// Kinds that stand after Emphasis give false at once. Sequences with the given trigger are
// skipped; a number that no sequence has makes them all count.
bool comesOtherwise(const KEzuOperation &timing, const KEzuEffect &effect, unsigned trigger)
{
    return effect.kind() <= KEzuEffect::Emphasis && std::any_of(timing.sequences.begin(), timing.sequences.end(), [&](const KEzuSequence &other) {
        return other.trigger != trigger && std::any_of(other.effects.begin(), other.effects.end(), [&](const KEzuEffect &same) {
            return same.shape() == effect.shape() && same.kind() == effect.kind() && same.target() == effect.target();
        });
    });
}

// 0 means that the shape wasn't copied. Callers rely on it, as 0 is also the trigger of the
// slide's own sequence.
static unsigned copyOf(const ShapeCopies &copies, unsigned shape)
{
    for (const auto &[from, to] : copies) {
        if (from == shape)
            return to;
    }
    return 0;
}

/// What waits for a bookmark of a film does so in the copy, too.
static KEzuSequence &sequenceLike(const KEzuSequence &source, unsigned trigger, KEzuOperation *to)
{
    const MarkupElement *bookmark = source.markup.find("p14:bmkTgt");
    if (!bookmark || !trigger)
        return to->getOrCreateTriggerSequence(trigger);
    for (KEzuSequence &own : to->sequences) {
        const MarkupElement *other = own.trigger == trigger ? own.markup.find("p14:bmkTgt") : nullptr;
        if (other && other->value("bmkName") == bookmark->value("bmkName"))
            return own;
    }
    // The new sequence takes the conditions but not the effects. Its ids go, as the source's nodes
    // may be on the same page; numberNodes() gives new ones. Numbers of shapes change only where
    // they meant the old trigger.
    KEzuSequence made { trigger, {}, source.markup };
    made.markup.visit([&](MarkupElement &element) {
        if (element.name == "p:cTn")
            element.unset("id");
        else if (unsigned(element.number("spid")) == source.trigger)
            element.set("spid", trigger);
    });
    to->sequences.push_back(std::move(made));
    return to->sequences.back();
}

/// Not since it was cut, and nothing has taken its numbers.
static bool isGone(const KEzuEffect &effect, const KEzuOperation &page)
{
    // One number still in use, be it that of an inner behaviour, is enough to say that the effect
    // is there. So putBack() can keep the old numbers without meeting them twice.
    bool isThere = false;
    effect.markup().visit([&](const MarkupElement &element) { isThere = isThere || (element.name == "p:cTn" && page.findNode(int(element.number("id")))); });
    return !isThere;
}

// An effect goes one of three ways: without a copy of its shape it stays and at most marks a
// place, when it was cut it returns with its old ids by putBack(), and otherwise insert() adds it
// with new ids.
int CopyShapeAnimations(const KEzuOperation &from, const ShapeCopies &copies, KEzuOperation *to, bool isSamePage)
{
    // It may be the one that grows.
    std::vector<KEzuSequence> sequences = from.sequences;
    std::map<std::pair<unsigned, int>, int> groups; ///< new ones by copy and old group
    const auto isThere = [&](unsigned shape) { return isSamePage && to->slide() && shape && to->slide()->getShapeTree()->find(shape); };
    const auto isKept = [&](const KEzuSequence &sequence) { return !sequence.trigger || copyOf(copies, sequence.trigger) || isThere(sequence.trigger); };
    // Sequences that keep their trigger go first, so their effects are already in the target when
    // comesOtherwise() is asked about the others. The order within both halves stays.
    std::stable_partition(sequences.begin(), sequences.end(), isKept); // what lost its trigger may come by others
    int count = 0;
    for (const KEzuSequence &sequence : sequences) {
        // A click on the shape itself becomes one on its copy.
        const unsigned ownTrigger = copyOf(copies, sequence.trigger);
        // The copy of the trigger comes first, then the trigger itself if it is on this page, and
        // else 0, the slide's own sequence.
        const unsigned trigger = ownTrigger ? ownTrigger : isThere(sequence.trigger) ? sequence.trigger : 0;
        const bool wasTriggerCut = isSamePage && ownTrigger && (ownTrigger == sequence.trigger || !isThere(sequence.trigger));
        bool needsClick = sequence.trigger && !trigger;
        int former = 0; ///< the last one that is there
        bool wasMissed = false; ///< what it began has waited by itself
        for (const KEzuEffect &effect : sequence.effects) {
            EffectTarget target = effect.target();
            unsigned copy = copyOf(copies, target.shape);
            // It went with its trigger, as it comes by other clicks, too.
            if (!copy && wasTriggerCut && isThere(target.shape) && isGone(effect, *to))
                copy = target.shape;
            if (!copy) {
                const KEzuEffect *now = isSamePage ? to->find(effect.id()) : nullptr;
                if (!now || !(now->target() == target)) {
                    // On another page an effect that stays behind hands its click on. If A waits
                    // for a click and isn't copied, and B begins with A, then B's copy waits for
                    // the click.
                    needsClick |= !isSamePage && effect.start() == KEzuEffect::OnClick;
                    continue;
                }
                // Any click has played it since its trigger was cut.
                if (wasTriggerCut && to->placeOf(effect.id()).sequence == 0) {
                    // Copied before remove(), as `now` points into the list that shrinks.
                    KEzuEffect own = *now;
                    own.setStart(effect.start());
                    to->remove(effect.id());
                    to->putBack(std::move(own), &sequenceLike(sequence, trigger, to), former);
                }
                // When the effect before it was cut, this one may have taken over its start. Now
                // that the former one is back, it gets its own start again.
                if (std::exchange(wasMissed, false) && now->start() != effect.start())
                    to->find(effect.id())->setStart(effect.start());
                former = effect.id();
                continue;
            }
            KEzuEffect own = effect;
            target.shape = copy;
            const KEzuSoundEffect sound = from.soundOf(effect);
            const MarkupElement *build = from.build(effect);
            own.setTarget(target);
            constexpr unsigned StayedBehind = ~0u; // whatever has its number there
            if (!isKept(sequence) && comesOtherwise(*to, own, StayedBehind))
                continue;
            if (std::exchange(needsClick, false))
                own.setStart(KEzuEffect::OnClick);
            if (effect.group() >= 0) {
                // Effects that shared a shape and a group share one new group. freeGroup() is
                // asked once for each such pair.
                const auto [group, isNew] = groups.try_emplace({ copy, effect.group() }, 0);
                if (isNew)
                    group->second = to->freeGroup(copy);
                own.setGroup(group->second);
            }
            KEzuSequence &place = sequenceLike(sequence, trigger, to);
            const bool wasCut = isSamePage && (copy == effect.shape() || !isThere(effect.shape())) && isGone(effect, *to);
            KEzuEffect &made = wasCut ? to->putBack(std::move(own), &place, former) : to->insert(std::move(own), int(&place - to->sequences.data()));
            wasMissed = wasCut;
            if (wasCut)
                former = made.id();
            if (build) {
                // Copied before ensureBuild(), which may add to the very list that `build` points
                // into when source and target are the same.
                MarkupElement kept = *build;
                kept.set("spid", copy).set("grpId", made.group());
                to->ensureBuild(made) = std::move(kept);
            }
            // The copied markup names a part of the source. setSound() writes it anew with a name
            // from the target's own parts.
            if (sound.kind == KEzuSoundEffect::Plays)
                to->setSound(made, sound);
            ++count;
        }
    }
    return count;
}

void animateCopies(const KEzuOperation &from, const ShapeCopies &copies, ISlideBase *page, bool isSamePage)
{
    KEzuOperation timing(page);
    CopyShapeAnimations(from, copies, &timing, isSamePage);
    // Videos and sounds have nodes of their own beside the sequences, so the effects don't bring
    // them along.
    for (const auto &[shape, copy] : copies)
        timing.copyMedium(from, shape, copy);
    timing.store();
}
