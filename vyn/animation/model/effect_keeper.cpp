// Effects follow the shapes and paragraphs that they move.
#include "core/drawing/group_shape.h"
#include "core/smartart/diagram.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/registration.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <set>

namespace {

bool isEmpty(const QString &paragraph)
{
    return paragraph.trimmed().isEmpty();
}

/// The diagram is there, and what moved in it is not.
bool hasLostPoint(ISlideBase *slide, const EffectTarget &target)
{
    const QString point = target.point();
    drawing::AbstractShape *shape = point.isNull() ? nullptr : slide->getShapeTree()->find(target.shape);
    drawing::GroupShape *group = shape && !shapeOfPoint(shape, point) ? drawing::smartart::diagramAround(shape) : nullptr;
    if (!group)
        return false;
    // Some programs name what is said instead of what shows it.
    drawing::smartart::Diagram diagram(group);
    const auto &shown = diagram.model.shapes;
    return diagram.isValid() && !diagram.model.find(point)
        && std::none_of(shown.begin(), shown.end(), [&](const auto &element) { return element.attribute("modelId") == point; });
}

class EffectKeeper final : public AnimationKeeper {
public:
    void shapesRemoved(ISlideBase *slide) override
    {
        if (!timingMarkup(slide))
            return;
        SlideTiming timing(slide);
        std::set<unsigned> gone;
        const auto check = [&](unsigned shape) {
            if (shape && !slide->getShapeTree()->find(shape))
                gone.insert(shape);
        };
        for (const EffectSequence &sequence : timing.sequences) {
            check(sequence.trigger);
            for (const AnimationEffect &effect : sequence.effects)
                check(effect.target().shape);
        }
        for (const unsigned shape : gone)
            timing.removeShape(shape);
        bool isAnyPointGone = false;
        for (EffectSequence &sequence : timing.sequences) {
            auto &effects = sequence.effects;
            const auto lost = std::remove_if(effects.begin(), effects.end(),
                [slide](const AnimationEffect &effect) { return hasLostPoint(slide, effect.target()); });
            isAnyPointGone |= lost != effects.end();
            effects.erase(lost, effects.end());
        }
        if (!gone.empty() || isAnyPointGone)
            timing.store();
    }

    bool hasLockedPath(ISlideBase *slide, unsigned shape) override
    {
        if (!timingMarkup(slide))
            return false;
        const auto timing = timingOf(slide);
        return std::any_of(timing->sequences.begin(), timing->sequences.end(), [shape](const EffectSequence &sequence) {
            return std::any_of(sequence.effects.begin(), sequence.effects.end(),
                [shape](const AnimationEffect &effect) { return effect.target().shape == shape && effect.isPathLocked(); });
        });
    }

    void shapeMoved(ISlideBase *slide, unsigned shape, const QPointF &by) override
    {
        SlideTiming timing(slide);
        for (EffectSequence &sequence : timing.sequences) {
            for (AnimationEffect &effect : sequence.effects) {
                if (effect.target().shape == shape && effect.isPathLocked())
                    effect.setPath(effect.path().translated(-by));
            }
        }
        timing.store();
    }

    bool followsText(ISlideBase *slide, unsigned shape) override
    {
        if (!timingMarkup(slide))
            return false;
        const auto timing = timingOf(slide);
        return std::any_of(timing->sequences.begin(), timing->sequences.end(), [shape](const EffectSequence &sequence) {
            return std::any_of(sequence.effects.begin(), sequence.effects.end(), [shape](const AnimationEffect &effect) {
                const EffectTarget target = effect.target();
                return target.shape == shape && target.firstParagraph >= 0;
            });
        });
    }

    void textChanged(ISlideBase *slide, unsigned shape, const QStringList &before, const QStringList &after) override
    {
        int first = 0, last = 0; // how many stay at the begin and at the end
        const int common = qMin(before.size(), after.size());
        while (first < common && before[first] == after[first])
            ++first;
        while (last < common - first && before[before.size() - 1 - last] == after[after.size() - 1 - last])
            ++last;
        const int removed = before.size() - first - last, added = after.size() - first - last;
        std::vector<int> fresh; ///< what has text now and hadn't
        for (int i = 0; i < added; ++i) {
            const bool wasThere = i < removed && !isEmpty(before[first + i]);
            if (!wasThere && !isEmpty(after[first + i]))
                fresh.push_back(first + i);
        }
        if (removed == added && fresh.empty() && !countsCharacters(slide))
            return;
        SlideTiming timing(slide);
        for (EffectSequence &sequence : timing.sequences) {
            moveEffects(sequence, shape, first, removed, added);
            for (const int paragraph : fresh)
                copyEffects(timing, sequence, shape, paragraph);
        }
        timing.store();
    }

private:
    static bool isOfText(const AnimationEffect &effect, unsigned shape)
    {
        const EffectTarget target = effect.target();
        return target.shape == shape && target.firstParagraph >= 0;
    }

    /// After `removed` paragraphs became `added` ones.
    static void moveEffects(EffectSequence &sequence, unsigned shape, int first, int removed, int added)
    {
        const auto moved = [=](int paragraph) {
            return paragraph < first ? paragraph : paragraph >= first + removed ? paragraph + added - removed : qMin(paragraph, first + added - 1);
        };
        auto &effects = sequence.effects;
        effects.erase(std::remove_if(effects.begin(), effects.end(),
                          [&](const AnimationEffect &effect) {
                              const EffectTarget target = effect.target();
                              return isOfText(effect, shape) && target.firstParagraph >= first + added && target.lastParagraph < first + removed;
                          }),
            effects.end());
        for (AnimationEffect &effect : effects) {
            EffectTarget target = std::as_const(effect).target();
            if (!isOfText(effect, shape) || (moved(target.firstParagraph) == target.firstParagraph && moved(target.lastParagraph) == target.lastParagraph))
                continue;
            target.firstParagraph = qMax(0, moved(target.firstParagraph));
            target.lastParagraph = qMax(target.firstParagraph, moved(target.lastParagraph));
            effect.setTarget(target);
        }
    }

    /// A new paragraph moves as the one before it, or as the one behind it when it is the first.
    static void copyEffects(SlideTiming &timing, EffectSequence &sequence, unsigned shape, int paragraph)
    {
        int neighbour = -1;
        for (const AnimationEffect &effect : sequence.effects) {
            const EffectTarget target = effect.target();
            if (!isOfText(effect, shape))
                continue;
            if (target.firstParagraph <= paragraph && target.lastParagraph >= paragraph)
                return;
            const bool isNearer = target.lastParagraph < paragraph ? target.lastParagraph > neighbour || neighbour > paragraph
                                                                   : neighbour < 0 || (neighbour > paragraph && target.firstParagraph < neighbour);
            if (isNearer)
                neighbour = target.lastParagraph < paragraph ? target.lastParagraph : target.firstParagraph;
        }
        const int number = int(&sequence - timing.sequences.data());
        for (int i = int(sequence.effects.size()) - 1; neighbour >= 0 && i >= 0; --i) {
            const EffectTarget target = std::as_const(sequence.effects[size_t(i)]).target();
            if (!isOfText(sequence.effects[size_t(i)], shape) || target.firstParagraph > neighbour || target.lastParagraph < neighbour)
                continue;
            AnimationEffect copy = sequence.effects[size_t(i)];
            copy.setTarget({ shape, paragraph, paragraph });
            timing.insert(std::move(copy), number, neighbour < paragraph ? i + 1 : i);
        }
    }
};

EffectKeeper s_keeper;

}

void registerEffectKeeper()
{
    setAnimationKeeper(&s_keeper);
}
