/*
 * Works out which animation effects a window's selection on a slide stands for, and takes effects
 * out of a timing. animationTargets turns selected shapes, diagram parts and letters into
 * AnimationTargets, whose has() matches effects against them. A choice made in a list lies in
 * SlideSelection::effects with the targets of that moment: chooseEffects writes it, and
 * selectedEffects compares it with the present targets before it uses the ids. removeEffects works
 * on a KEzuOperation and gives back ids that suit chooseEffects.
 */
#include "vyn/animation/model/effect_selection.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/shape_selection.h"
#include "core/layer/layer.h"
#include "core/markup/dml.h"
#include "core/store/raw_parts.h"
#include "core/text/text_selection.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"

#include <algorithm>
#include <set>

using drawing::AbstractShape;

bool AnimationTargets::has(const KEzuEffect &effect) const
{
    // With no shapes the effect isn't asked for its shape: the search below runs over nothing, and
    // the answer is false.
    const unsigned moved = shapes.empty() ? 0 : effect.shape();
    const auto isTarget = [&](const AbstractShape *shape) { return shape->id() == moved; };
    if (std::none_of(shapes.begin(), shapes.end(), isTarget))
        return false;
    if (points.empty() && paragraphs.empty())
        return true;
    const EffectTarget target = effect.target();
    // An effect on a diagram part must match a selected part. One without a part goes on to the
    // last line, where it counts if no paragraphs are selected.
    if (!points.empty() && !target.point().isNull())
        return std::find(points.begin(), points.end(), target.point()) != points.end();
    // Both ends count: with paragraph 1 selected, a target of 0 to 2 fits and one of 2 to 2
    // doesn't.
    const auto isInside = [&](int paragraph) { return target.firstParagraph <= paragraph && paragraph <= target.lastParagraph; };
    return paragraphs.empty() || std::any_of(paragraphs.begin(), paragraphs.end(), isInside);
}

SlideSelection *slideSelection(ISlideBase *slide, int window)
{
    return slide && slide->getSlideLayer() ? dynamic_cast<SlideSelection *>(slide->getSlideLayer()->getSelection(window)) : nullptr;
}

static ISlideBase *slideOf(const SlideSelection &selection)
{
    const auto *layer = dynamic_cast<const SlideLayer *>(const_cast<SlideSelection &>(selection).getLayer());
    return layer ? layer->getSlide() : nullptr;
}

/// Those of the text with something in them; none for a caret.
static std::vector<int> paragraphsIn(const AbstractShape *shape, const drawing::TextSelection &selection)
{
    // The reference end may lie behind the insertion end, so the two are put in order first.
    const int from = std::min(selection.getRef(), selection.getInsertion()), to = std::max(selection.getRef(), selection.getInsertion());
    std::vector<int> found;
    int start = 0, number = 0;
    for (const AnimatedParagraph &paragraph : paragraphsOf(shape)) {
        // One more than the text, for the break behind it. "one" and "two" take 0 to 4 and 4 to 8,
        // so letters 5 to 6 find paragraph 1 alone, and 0 to 4 paragraph 0 alone.
        const int end = start + paragraph.text.size() + 1;
        if (from < to && start < to && end > from && !paragraph.text.trimmed().isEmpty())
            found.push_back(number);
        start = end;
        // Blank paragraphs are counted though they aren't found, so a number stays the place in
        // paragraphsOf.
        ++number;
    }
    return found;
}

AnimationTargets animationTargets(const SlideSelection &selection)
{
    AnimationTargets targets;
    ISlideBase *slide = slideOf(selection);
    const int window = const_cast<SlideSelection &>(selection).getSelectionId();
    // While somebody works on the notes of a slide, its shapes aren't meant.
    AbstractLayer *layer = const_cast<SlideSelection &>(selection).getActiveSubLayer();
    auto *tree = slide && layer && layer == slide->getShapeTree() ? dynamic_cast<drawing::ShapeTreeSelection *>(layer->getSelectionNoCreate(window)) : nullptr;
    if (!tree)
        return targets;
    for (int i = 0; i < tree->getSelectedShapeCount(); ++i) {
        AbstractShape *shape = tree->getSelectedShape(i);
        // Asked before the climb below, which replaces the shape by its outermost parent.
        const zav::RawParts::Part *origin = dml::diagramOrigin(shape);
        while (shape->isChildShape())
            shape = dynamic_cast<AbstractShape *>(shape->getParent());
        if (origin && shape->hasSmartArt())
            targets.points.push_back(origin->name);
        // Two children of one group lead to the same group, which is listed once.
        if (std::find(targets.shapes.begin(), targets.shapes.end(), shape) == targets.shapes.end())
            targets.shapes.push_back(shape);
    }
    AbstractSelection *inner = tree;
    // Goes down to the innermost active selection. A layer that has none for this window ends the
    // walk with null, and then there is no text.
    while (AbstractLayer *next = inner ? inner->getActiveSubLayer() : nullptr)
        inner = next->getSelectionNoCreate(window);
    const auto *text = dynamic_cast<const drawing::TextSelection *>(inner);
    // Paragraph numbers have a meaning only within one text, so several shapes, a group or diagram
    // parts leave them out.
    if (text && targets.shapes.size() == 1 && targets.points.empty() && !targets.shapes.front()->isGroupShape()) {
        targets.edited = targets.shapes.front();
        targets.paragraphs = paragraphsIn(targets.edited, *text);
    }
    return targets;
}

std::vector<int> selectedEffects(SlideSelection &selection)
{
    std::vector<int> ids;
    const auto timing = timingOf(slideOf(selection));
    const AnimationTargets targets = animationTargets(selection);
    KEzuEffectSelection &choice = selection.effects;
    const std::vector<const AbstractModel *> shapes(targets.shapes.begin(), targets.shapes.end());
    // A choice holds only while shapes and paragraphs are those it was made with. Both are stored
    // anew below, so the next call compares with the present ones.
    if (choice.shapes != shapes || choice.paragraphs != targets.paragraphs)
        choice.ids.clear(); // it doesn't come back with the former shapes
    choice.shapes = shapes;
    choice.paragraphs = targets.paragraphs;
    std::set<int> all;
    for (const KEzuSequence &sequence : choice.ids.empty() ? std::vector<KEzuSequence>() : timing->sequences) {
        for (const KEzuEffect &effect : sequence.effects)
            all.insert(effect.id());
    }
    // Ids of effects that are gone are passed over; the others keep the order of the choice.
    // choice.ids isn't trimmed, so an effect that returns under its id counts again while the
    // targets stay the same. If none is left, the selected shapes decide.
    std::copy_if(choice.ids.begin(), choice.ids.end(), std::back_inserter(ids), [&](int id) { return all.count(id); });
    if (!ids.empty())
        return ids;
    for (const KEzuSequence &sequence : timing->sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            if (targets.has(effect))
                ids.push_back(effect.id());
        }
    }
    return ids;
}

// The targets are stored with the ids, or selectedEffects would see a change and drop the choice
// at once. Empty ids leave the decision to the selected shapes. The selection must not be null.
void chooseEffects(SlideSelection *selection, const std::vector<int> &ids)
{
    const AnimationTargets targets = animationTargets(*selection);
    selection->effects.shapes.assign(targets.shapes.begin(), targets.shapes.end());
    selection->effects.paragraphs = targets.paragraphs;
    selection->effects.ids = ids;
}

// Without shapes AnimationTargets::has refuses each effect, so what selectedEffects gives then can
// only come from a choice.
bool areChosenAlone(SlideSelection &selection)
{
    return animationTargets(selection).shapes.empty() && !selectedEffects(selection).empty();
}

/// All that one line of a list stands for.
static std::vector<int> lineAt(const std::vector<KEzuEffect> &effects, int index, const UnfoldedTexts &unfolded)
{
    // Outer runs come before those inside them, so the outermost folded one wins. For texts ABBA
    // the runs are 0 to 3 and 1 to 2: index 1 stands for all four effects, or for the middle two
    // once A is unfolded.
    for (const auto &run : foldableRuns(effects)) {
        const KEzuEffect &first = effects[size_t(run.first)];
        if (index < run.first || index > run.second || unfolded.count({ first.shape(), first.group() }))
            continue;
        std::vector<int> ids;
        for (int i = run.first; i <= run.second; ++i)
            ids.push_back(effects[size_t(i)].id());
        return ids;
    }
    return { effects[size_t(index)].id() };
}

std::vector<int> removeEffects(KEzuOperation *timing, const std::vector<int> &ids, const UnfoldedTexts &unfolded)
{
    const bool areTemplates = timing->slide()->isMasterKind();
    int sequence = -1, index = 0; // of the last one
    for (const int id : ids) {
        const KEzuOperation::EffectPos place = timing->placeOf(id);
        // An earlier id may have taken this one out along with its text.
        if (place.index < 0)
            continue;
        auto &effects = timing->sequences[size_t(place.sequence)].effects;
        // A copy, because remove_if overwrites the places while goes still compares with this
        // effect.
        const KEzuEffect own = effects[size_t(place.index)];
        const auto goes = [&](const KEzuEffect &effect) {
            return effect.id() == id
                || (areTemplates && own.target().firstParagraph >= 0 && own.group() >= 0 && effect.group() == own.group()
                    && effect.shape() == own.shape());
        };
        sequence = place.sequence;
        // Taken before erasing: all in front of this place stays, so afterwards the first survivor
        // behind it stands here. Each id that is found overwrites it, so the last one decides.
        index = int(std::find_if(effects.begin(), effects.end(), goes) - effects.begin());
        effects.erase(std::remove_if(effects.begin(), effects.end(), goes), effects.end());
    }
    if (sequence < 0)
        return {};
    const auto &sequences = timing->sequences;
    if (index < int(sequences[size_t(sequence)].effects.size()))
        return lineAt(sequences[size_t(sequence)].effects, index, unfolded);
    // With nothing left behind it in its own sequence, the first line of the next sequence that
    // has effects follows.
    for (size_t next = size_t(sequence) + 1; next < sequences.size(); ++next) {
        if (!sequences[next].effects.empty())
            return lineAt(sequences[next].effects, 0, unfolded);
    }
    // Then backwards, beginning with its own sequence: from 2 it looks at 2, 1 and 0.
    for (size_t last = size_t(sequence) + 1; last-- > 0;) {
        if (!sequences[last].effects.empty())
            return lineAt(sequences[last].effects, int(sequences[last].effects.size()) - 1, unfolded);
    }
    return {};
}
