/*
 * Reads and changes the effects on the slide that is shown, and holds most of the commands that do
 * so. Readers ask slide and activeSelection anew each time; writers hand a function to
 * animations::change, which builds a KEzuOperation for the slide and stores it when the function
 * reports success. Effects are passed around by id, because inserting and erasing moves them
 * within their vectors, and several writers choose the resulting ids once the change is through.
 * The command classes build on these functions; deleting goes its own way, since it can cover
 * several slides.
 */
#include "vyn/commands/animations/animations.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/context.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/titles.h"

#include <QDateTime>

#include <algorithm>
#include <map>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

const NamedText removeStep { "Remove Smart Animation" };

/// Lists of points come one by one, everything else as a whole; but a text that is taken apart already can only come in pieces,
/// and one that moves as a whole stays one.
TextBuild usualBuild(const KEzuOperation &timing, const AbstractShape *shape)
{
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    const Placeholder *placeholder = own ? own->placeholder() : nullptr;
    const bool isList = placeholder
        && (placeholder->type() == PlaceholderBody || placeholder->type() == PlaceholderSubtitle || placeholder->type() == PlaceholderObject);
    // The first effect of the shape that belongs to a group decides, so that a new one fits the
    // pieces that are there. A body text in pieces gives ByParagraph, another text in pieces
    // AllAtOnce.
    for (const KEzuSequence &sequence : timing.sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            if (effect.group() < 0 || effect.shape() != shape->id())
                continue;
            const bool isWhole = textBuild(timing, effect) == TextBuild::AsOneObject;
            return isWhole ? TextBuild::AsOneObject : isList ? TextBuild::ByParagraph : TextBuild::AllAtOnce;
        }
    }
    // A list placeholder that is still empty has no points to bring in, so it counts as one
    // object.
    return isList && !paragraphsOf(shape).empty() ? TextBuild::ByParagraph : TextBuild::AsOneObject;
}

/// Titles move as a whole, and so do all texts of layouts and masters.
bool takesParagraphs(const AnimationTargets &targets)
{
    // A null edited shape gives a null cast and so no title; then the kind of slide alone decides.
    const auto *own = dynamic_cast<const VynIndividualShape *>(targets.edited);
    const Placeholder *placeholder = own ? own->placeholder() : nullptr;
    const bool isTitle = placeholder && isTitleType(placeholder->type());
    return !isTitle && animations::slide().query<ISlide>();
}

/// What moves the shapes of the chosen diagrams one by one, each shape once.
std::vector<KEzuEffect> partsOfDiagrams(const KEzuOperation &timing)
{
    const AnimationTargets targets = animations::targets();
    std::vector<KEzuEffect> parts;
    for (const KEzuSequence &sequence : timing.sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            // The first effect on a target wins, so the start that add copies from a part is that
            // of the first effect moving it.
            const auto isSame = [&effect](const KEzuEffect &part) { return part.target() == effect.target(); };
            if (!effect.target().point().isNull() && targets.has(effect) && std::none_of(parts.begin(), parts.end(), isSame))
                parts.push_back(effect);
        }
    }
    return parts;
}

/// Gives the ids of the new effects. parts: of diagrams, whose shapes go on waiting for the same.
std::vector<int> add(KEzuOperation *timing, const EffectCatalogueEntry &preset, const std::vector<KEzuEffect> &parts)
{
    std::vector<int> ids;
    // The points of a further list still wait for their clicks.
    const auto startWithOthers = [&](const std::vector<int> &made) {
        // From the second batch on, its first effect joins the one before. With ids {5} and made
        // {7, 8}, effect 7 gets WithPrevious and 8 keeps its own start.
        if (!ids.empty() && !made.empty())
            timing->find(made.front())->setStart(KEzuEffect::WithPrevious);
        ids.insert(ids.end(), made.begin(), made.end());
    };
    const AnimationTargets targets = animations::targets();
    // Chosen paragraphs come before shapes. Where the text can't be taken by paragraph, the loop
    // gets an empty list and the shapes below get the preset instead.
    for (const int paragraph : takesParagraphs(targets) ? targets.paragraphs : std::vector<int>()) {
        KEzuEffect effect = buildEffectFromPreset(preset, { targets.edited->id(), paragraph, paragraph });
        // Asked anew for each paragraph, when the one before is already in the timing, so that its
        // group counts as taken.
        effect.setGroup(timing->freeGroup(targets.edited->id()));
        timing->ensureBuild(effect).set("build", "p");
        // Kept as an id, because the next insertion can move the effects and leave a pointer
        // dangling. SyncTextUnit finds the effect by this id, so it has to follow the insertion.
        startWithOthers({ timing->insert(std::move(effect)).id() });
        SyncTextUnit(timing, ids.back());
    }
    // Paragraphs were meant, so their shape must not get the preset once more as a whole.
    if (!ids.empty())
        return ids;
    const bool isDrawn = preset.kind == KEzuEffect::MotionPath && !preset.number; // all paragraphs go that way together
    for (AbstractShape *shape : targets.shapes) {
        std::vector<int> made;
        // Fetched once before the loop, so that the parts of one diagram share a group. Asked
        // within the loop, the number could change as soon as the first part is in.
        const int group = timing->freeGroup(shape->id());
        for (const KEzuEffect &part : parts) {
            if (part.shape() != shape->id())
                continue;
            KEzuEffect effect = buildEffectFromPreset(preset, part.target());
            effect.setGroup(group);
            // A diagram whose shapes came with three clicks needs three again. For a further
            // diagram, startWithOthers then overwrites the start of its first part.
            effect.setStart(part.start());
            timing->ensureBuild(effect);
            made.push_back(timing->insert(std::move(effect)).id());
        }
        if (!made.empty()) {
            startWithOthers(made);
            continue;
        }
        const TextBuild build = usualBuild(*timing, shape);
        // For a drawn path min caps the build: ByParagraph becomes AllAtOnce, while AsOneObject,
        // the lowest value, stays.
        startWithOthers(addPreset(timing, shape, preset, isDrawn ? std::min(build, TextBuild::AllAtOnce) : build));
    }
    return ids;
}

/// Tells whether there were any.
bool removeEffects(KEzuOperation *timing)
{
    const AnimationTargets targets = animations::targets();
    bool found = false;
    for (KEzuSequence &sequence : timing->sequences) {
        auto &effects = sequence.effects;
        // Kept effects move up in their old order. When nothing matches, gone is the end of the
        // vector and found stays as it was.
        const auto gone = std::remove_if(effects.begin(), effects.end(), [&](const KEzuEffect &effect) { return targets.has(effect); });
        found |= gone != effects.end();
        effects.erase(gone, effects.end());
    }
    return found;
}

// ---- Commands ----

/// The first selected effect, when its shape has text.
AbstractShape *textOfSelection()
{
    // Gives null as soon as one link is missing: the slide, a selected effect, its id in the
    // timing, or paragraphs in its shape. The tell of the text commands then disables the button.
    const auto slide = animations::slide();
    const auto ids = slide ? animations::selected() : std::vector<int>();
    if (ids.empty())
        return nullptr;
    KEzuOperation timing(slide.get());
    const KEzuEffect *effect = timing.find(ids.front());
    AbstractShape *shape = effect ? slide->getShapeTree()->find(effect->shape()) : nullptr;
    return paragraphsOf(shape).empty() ? nullptr : shape;
}

// Sets how the text of the selected effects is taken apart, and whether its pieces run letter by
// letter. One effect can turn into several, so run collects the ids that come out and chooses
// those afterwards.
class KCommand_AnimationText final : public CommandHandler {
public:
    /// Of all levels that a text has.
    static constexpr auto Deepest = TextBuild(-1);

    KCommand_AnimationText(const NamedCommands &commands, TextBuild build, bool byLetter)
        : CommandHandler(commands)
        , m_build(build)
        , m_byLetter(byLetter)
    {
    }
    HRESULT run(const CommandCall &) override
    {
        // These numbers go into the usage event, so their order matters: Mixed is 0 and Letters 3.
        // The command for the options sends 4 under the same element.
        enum { Mixed, Paragraphs, SmallestParagraphs, Letters };
        animations::logUse("textplay", m_byLetter ? Letters : m_build == Deepest ? SmallestParagraphs : m_build == TextBuild::ByParagraph ? Paragraphs : Mixed);
        std::vector<int> chosen;
        const HRESULT hr = animations::change([&](KEzuOperation &timing) {
            std::vector<int> done;
            for (const int id : animations::selected()) {
                const KEzuEffect *effect = timing.find(id);
                if (!effect || std::find(done.begin(), done.end(), id) != done.end())
                    continue; // it went with the group of another one
                AbstractShape *shape = animations::slide()->getShapeTree()->find(effect->shape());
                if (paragraphsOf(shape).empty())
                    continue;
                // This call can insert and erase effects, so the pointer effect must not be used
                // after it. The shape stays usable, and the new effects are looked up by their
                // ids.
                for (const int made : applyBuildLevel(&timing, id, shape, buildFor(shape))) {
                    constexpr double AfterEachOther = 0.2;
                    SetTextUnitOnParagraph(&timing, made, m_byLetter ? KEzuEffect::ByLetter : KEzuEffect::AllAtOnce);
                    KEzuEffect *own = timing.find(made);
                    // A delay that is given as a time already is kept; one of another form becomes
                    // AfterEachOther. Without letters no delay is touched.
                    if (m_byLetter && !usualTextDelay(*own).isTime)
                        setTextDelay(own, AfterEachOther);
                    done.push_back(made);
                }
            }
            chosen = done;
            // When no selected effect has a shape with text, this is false, so change stores
            // nothing and gives E_FAIL.
            return !done.empty();
        });
        if (SUCCEEDED(hr)) {
            animations::choose(chosen);
            if (animations::playSelected)
                animations::playSelected();
        }
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const AbstractShape *shape = animations::canChange() ? textOfSelection() : nullptr;
        item.setEnabled(shape);
        if (!shape)
            return;
        const auto slide = animations::slide();
        KEzuOperation timing(slide.get());
        const KEzuEffect *effect = timing.find(animations::selected().front());
        // A text that comes with its shape comes all at once, too.
        const TextBuild now = effect ? std::max(textBuild(timing, *effect), TextBuild::AllAtOnce) : TextBuild::AsOneObject;
        // Without an effect, now is AsOneObject. No command of this class has that build, so the
        // comparison fails first and effect isn't dereferenced.
        item.setChecked(now == buildFor(shape) && (effect->textUnit() != KEzuEffect::AllAtOnce) == m_byLetter);
    }

private:
    TextBuild buildFor(const AbstractShape *shape) const
    {
        if (m_build != Deepest)
            return m_build;
        // Levels count from 0. A flat list gives ByParagraph itself, a text with levels 0, 1 and 2
        // the value two above it, so the builds by deeper levels must directly follow ByParagraph
        // in TextBuild.
        int deepest = 0;
        for (const auto &paragraph : paragraphsOf(shape))
            deepest = std::max(deepest, paragraph.level);
        return TextBuild(int(TextBuild::ByParagraph) + deepest);
    }
    // May hold Deepest, which is no build to hand on; buildFor turns it into a real one for the
    // shape at hand.
    const TextBuild m_build;
    const bool m_byLetter;
};

// Hands over to the openEffectOptions hook. While that isn't set, or no effect is selected, run
// fails without logging a use.
class KCommand_AnimationEffectOption final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const auto open = KEzuDocService::get().openEffectOptions;
        if (!open || animations::selected().empty())
            return E_FAIL;
        constexpr int Options = 4;
        animations::logUse("textplay", Options);
        open();
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(!animations::selected().empty()); }
};

// Asks first, then removes effects from the pages that its scope covers. Objects takes out what
// matches the selection on the shown slide; the other two scopes empty the sequences of their
// pages.
class KCommand_AnimationDelete final : public CommandHandler {
public:
    enum Scope { Objects, Slides, Presentation };
    KCommand_AnimationDelete(const NamedCommands &commands, Scope scope)
        : CommandHandler(commands, NeedsChange)
        , m_scope(scope)
    {
    }
    HRESULT run(const CommandCall &call) override
    {
        // Indexed by m_scope, so the order must be that of Scope.
        static const NamedText questions[] = {
            "After you click OK, all animations on the \"Selected Object\" will be deleted.",
            "After you click OK, all animations on the \"Selected Slide\" will be deleted.",
            "After you click OK, all animations on the \"Presentation\" will be deleted.",
        };
        const auto slides = pages();
        // Comes before the question, so a use that is cancelled afterwards counts as well.
        animations::logUse("deleteanimation", m_scope);
        if (slides.empty()
            || KVApplication::getInstance()->showMessageBox(questions[m_scope].text(), BoxOkCancel | BoxWarning) != AnswerOk)
            return E_FAIL;
        return call.change(removeStep, [&] {
            for (ISlideBase *slide : slides) {
                KEzuOperation timing(slide);
                if (m_scope == Objects) {
                    if (!removeEffects(&timing))
                        return S_FALSE;
                } else {
                    for (KEzuSequence &sequence : timing.sequences)
                        sequence.effects.clear();
                }
                // Pages are stored one by one. The first failure ends the loop with its error, and
                // the pages behind it aren't touched.
                const HRESULT hr = timing.store();
                if (FAILED(hr))
                    return hr;
            }
            return S_OK;
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const auto slides = pages();
        // Objects needs an effect that matches the selection and a slide that may be changed; for
        // the other scopes one page with an animation is enough.
        item.setEnabled(m_scope == Objects ? animations::canChange() && haveEffects()
                                            : std::any_of(slides.begin(), slides.end(), hasSlideAnimation));
    }

private:
    /// Those of selected shapes, not effects that are chosen alone.
    static bool haveEffects()
    {
        const auto slide = animations::slide();
        const auto timing = slide ? timingOf(slide.get()) : nullptr;
        const AnimationTargets targets = animations::targets();
        const auto hasOne = [&](const KEzuSequence &sequence) {
            return std::any_of(sequence.effects.begin(), sequence.effects.end(), [&](const KEzuEffect &effect) { return targets.has(effect); });
        };
        return timing && std::any_of(timing->sequences.begin(), timing->sequences.end(), hasOne);
    }
    std::vector<ISlideBase *> pages() const
    {
        std::vector<ISlideBase *> found;
        IPresentation *presentation = selection::presentation();
        if (!presentation)
            return found;
        if (m_scope == Presentation) {
            int count = 0;
            presentation->slides()->getCount(&count);
            for (int i = 0; i < count; ++i)
                found.push_back(presentation->slides()->item(i));
        } else if (m_scope == Slides) {
            for (ISlide *slide : selection::slides())
                found.push_back(slide);
        }
        // Objects ends up here whenever there is a presentation, as no branch above fills the list
        // for it. For Slides the shown slide stands in when none is selected. A presentation
        // without slides stays empty, which makes run fail.
        if (found.empty() && m_scope != Presentation) {
            if (const auto shown = animations::slide())
                found.push_back(shown.get());
        }
        return found;
    }
    const Scope m_scope;
};

// Flips the setting between 0 and 1, since the negation turns any number but zero into 0. The
// logged kind is the same for on and off.
class KCommand_AnimaAutoPreview final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static IKSettings *settings() { return KVApplication::getInstance()->settings(); }
    HRESULT run(const CommandCall &) override
    {
        constexpr int ByItself = 1;
        animations::logUse("animapreview", ByItself);
        return settings()->SetValue(Setting::PlayAutoPreviewEffect, !settings()->number(Setting::PlayAutoPreviewEffect));
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(animations::slide() != nullptr);
        item.setChecked(settings()->number(Setting::PlayAutoPreviewEffect));
    }
};

}

// Null means that there is nothing to animate: no slide, a slide without a shape tree, or a view
// of notes or handouts. Without a view the kind counts as SlideView, so a slide that
// selection::slide still gives gets through.
tv_stdptr<ISlideBase> animations::slide()
{
    IKVynView *view = selection::view();
    const int kind = view ? view->GetKind() : SlideView;
    if (kind == NotesPageView || kind == NotesMasterView || kind == HandoutMasterView)
        return nullptr; // paper doesn't move
    const auto shown = selection::slide();
    return shown && shown->getShapeTree() ? shown : nullptr;
}

bool animations::canChange()
{
    return slide() && selection::mayChange();
}

// What is selected on the shown slide in the view that is active now. Null without a document or a
// view; callers then act as if nothing were selected. Fetch it again for each use, since view and
// slide can change in between.
static SlideSelection *activeSelection()
{
    VynDocumentLayer *document = selection::document();
    const AbstractContext *view = document ? document->getActiveContext() : nullptr;
    return view ? slideSelection(animations::slide().get(), view->getSelDescriptor()) : nullptr;
}

AnimationTargets animations::targets()
{
    const SlideSelection *own = activeSelection();
    return own ? animationTargets(*own) : AnimationTargets();
}

void animations::choose(const std::vector<int> &ids)
{
    if (SlideSelection *own = activeSelection())
        chooseEffects(own, ids);
}

std::vector<int> animations::selected()
{
    SlideSelection *own = activeSelection();
    return own ? selectedEffects(*own) : std::vector<int>();
}

// The start that the selected effects share. 0 stands for no common one: they differ, nothing is
// selected or there is no slide.
int animations::commonStart()
{
    const auto shown = slide();
    if (!shown)
        return 0;
    const auto timing = timingOf(shown.get());
    const KEzuEffect *before = nullptr;
    int found = 0;
    for (const int id : selected()) {
        const KEzuEffect *effect = timing->find(id);
        if (!effect)
            continue;
        // Paragraphs that merely come along with the one before don't count. A paragraph on click
        // with two WithPrevious ones of the same shape and group behind it gives the start of the
        // first, not 0 for mixed.
        const EffectTarget target = effect->target();
        const bool comesAlong = before && effect->start() == KEzuEffect::WithPrevious && target.firstParagraph >= 0
            && target.shape == before->shape() && effect->group() == before->group();
        // Set before the skip, so that each effect is compared with its direct predecessor in the
        // selection, even if that one was skipped.
        before = effect;
        if (comesAlong)
            continue;
        if (found && found != effect->start())
            return 0;
        found = effect->start();
    }
    return found;
}

// Builds the timing within selection::change, lets the function work on it and stores it if that
// gives true. On false the timing is dropped and the result is E_FAIL, so a function may give up
// halfway through its work.
HRESULT animations::change(const std::function<bool(KEzuOperation &timing)> &change)
{
    const auto shown = slide();
    if (!shown)
        return E_FAIL;
    return selection::change(animationStep, [&] {
        KEzuOperation timing(shown.get());
        return change(timing) ? timing.store() : E_FAIL;
    });
}

// On masters, adds the first effect that the same shape and group have for the level of a chosen
// paragraph. With levels 0, 1, 1 in one group and the effect of the third paragraph chosen, that
// of the second joins it. Slides of other kinds leave ids as they are.
void animations::addLevelTemplates(const KEzuOperation &timing, std::vector<int> *ids)
{
    if (!timing.slide()->isMasterKind())
        return;
    // Walks a copy, because push_back can reallocate ids and break the iterators of the loop.
    for (const int id : std::vector<int>(*ids)) {
        const KEzuEffect *own = timing.find(id);
        const auto paragraphs = own ? paragraphsOf(shapeOf(timing.slide(), *own)) : AnimatedParagraphs();
        const auto levelOf = [&](const KEzuEffect &effect) {
            const int paragraph = effect.target().firstParagraph;
            // An effect on the whole shape, or on a paragraph beyond the end of the text, has no
            // level and gives -1.
            return paragraph >= 0 && paragraph < int(paragraphs.size()) ? paragraphs[size_t(paragraph)].level : -1;
        };
        if (!own || levelOf(*own) < 0)
            continue;
        const auto &effects = timing.sequences.front().effects;
        const auto first = std::find_if(effects.begin(), effects.end(), [&](const KEzuEffect &effect) {
            return effect.shape() == own->shape() && effect.group() == own->group() && levelOf(effect) == levelOf(*own);
        });
        if (first != effects.end() && std::find(ids->begin(), ids->end(), first->id()) == ids->end())
            ids->push_back(first->id());
    }
}

// Each id is looked up just before its turn, since the function may insert or erase effects; one
// that has gone by then is skipped. A single id is enough for the timing to be stored, even if it
// wasn't found.
HRESULT animations::changeSelected(const std::function<void(KEzuOperation &timing, KEzuEffect &effect)> &change)
{
    std::vector<int> ids = selected();
    return animations::change([&](KEzuOperation &timing) {
        addLevelTemplates(timing, &ids);
        for (const int id : ids) {
            if (KEzuEffect *effect = timing.find(id))
                change(timing, *effect);
        }
        return !ids.empty();
    });
}

void animations::chooseAlone(const std::vector<int> &ids)
{
    VynDocumentLayer *document = selection::document();
    AbstractContext *view = document ? document->getActiveContext() : nullptr;
    // Unlike choose, this needs the layer control of the active view, so the selection isn't even
    // asked for without one.
    if (SlideSelection *own = view ? activeSelection() : nullptr)
        chooseEffectsAlone(document->getLayerControl(view), own, ids);
}

bool animations::areChosenAlone()
{
    SlideSelection *own = activeSelection();
    // The leading :: is needed: without it the name would mean this very function, which takes no
    // argument.
    return own && ::areChosenAlone(*own);
}

HRESULT animations::remove()
{
    // Both are read before the change, because the selection can be another one once the effects
    // are gone.
    const std::vector<int> ids = selected();
    const bool wereAlone = areChosenAlone();
    std::vector<int> next;
    const HRESULT hr = ids.empty() ? E_FAIL : change([&](KEzuOperation &timing) {
        next = ::removeEffects(&timing, ids, unfoldedTexts());
        return true;
    });
    // So that the next press removes the next one.
    if (SUCCEEDED(hr) && wereAlone && !next.empty())
        chooseAlone(next);
    return hr;
}

HRESULT animations::copyInherited()
{
    std::vector<int> ids; // with what moved on these places before
    const HRESULT hr = change([&](KEzuOperation &timing) {
        // Copying comes first, so that the loop below also meets the new effects. It gathers them
        // together with those that placeholders had already.
        const bool isCopied = !inheritAnimation(&timing, Inherit::ToKeep).empty();
        timing.setRootValue(1);
        for (const KEzuSequence &sequence : timing.sequences) {
            for (const KEzuEffect &effect : sequence.effects) {
                if (asPlaceholder(shapeOf(timing.slide(), effect)))
                    ids.push_back(effect.id());
            }
        }
        // If nothing was copied, the timing isn't stored and the selection stays as it was.
        return isCopied;
    });
    if (SUCCEEDED(hr))
        chooseAlone(ids);
    return hr;
}

/// Into another sequence the paragraphs of a text go together.
static bool areTextsWhole(const std::vector<KEzuEffect> &effects, const std::vector<int> &ids)
{
    for (const auto &run : foldableRuns(effects)) {
        const auto chosen = std::count_if(effects.begin() + run.first, effects.begin() + run.second + 1,
            [&](const KEzuEffect &effect) { return std::find(ids.begin(), ids.end(), effect.id()) != ids.end(); });
        // Both ends belong to a run: one from 2 to 4 has 4 - 2 + 1 = 3 effects. None or all 3 of
        // them may be chosen; 1 or 2 would tear the text apart.
        if (chosen && chosen != run.second - run.first + 1)
            return false;
    }
    return true;
}

// Moves the effects to a place of one sequence, from whichever sequences they are in. The index
// counts the places as they are before the move, with the moved effects still there.
HRESULT animations::moveTo(const std::vector<int> &ids, int sequence, int index)
{
    const HRESULT hr = change([&](KEzuOperation &timing) {
        const auto isMoved = [&](const KEzuEffect &effect) { return std::find(ids.begin(), ids.end(), effect.id()) != ids.end(); };
        if (sequence < 0 || sequence >= int(timing.sequences.size()))
            return false;
        std::vector<KEzuEffect> moved;
        for (int s = 0; s < int(timing.sequences.size()); ++s) {
            auto &effects = timing.sequences[size_t(s)].effects;
            // Sequences before this one may have lost effects already; the false keeps change from
            // storing that. Within the target sequence a text may be split.
            if (s != sequence && !areTextsWhole(effects, ids))
                return false;
            // Runs backwards, so that erasing doesn't shift the places still to come. Inserting at
            // the front of moved restores their order within the sequence.
            for (int i = int(effects.size()) - 1; i >= 0; --i) {
                if (!isMoved(effects[size_t(i)]))
                    continue;
                moved.insert(moved.begin(), effects[size_t(i)]);
                effects.erase(effects.begin() + i);
                // An effect taken out before the target place moves that place up by one. In A B C
                // D with A going to index 3, index becomes 2 and the result is B C A D.
                if (s == sequence && i < index)
                    --index;
            }
        }
        auto &effects = timing.sequences[size_t(sequence)].effects;
        // An index beyond the end appends, a negative one inserts at the front.
        effects.insert(effects.begin() + qBound(0, index, int(effects.size())), moved.begin(), moved.end());
        return !moved.empty();
    });
    if (SUCCEEDED(hr))
        choose(ids);
    return hr;
}

// A mask that starts with all classes and loses what some shape doesn't take, so the rest suits
// the whole selection. One shape that allows no animation brings it to 0; with nothing selected it
// stays All.
unsigned animations::suitableEffects()
{
    unsigned classes = EffectClass::All;
    const auto narrow = [&classes](AbstractShape *shape, bool ofParagraph) {
        classes &= AllowAddAnimation(shape) ? GetShapeAnimationType(shape) : 0;
        if (ofParagraph)
            classes &= ~unsigned(EffectClass::FillAndLineColor); // these belong to the shape behind it
    };
    const AnimationTargets own = targets();
    for (AbstractShape *shape : own.shapes)
        narrow(shape, !own.paragraphs.empty() && takesParagraphs(own));
    const auto shown = slide();
    // Selected shapes decide alone. The selected effects are asked just when there are no such
    // shapes, and then their shapes and paragraphs count.
    const auto timing = own.shapes.empty() && shown ? timingOf(shown.get()) : nullptr;
    for (const int id : timing ? selected() : std::vector<int>()) {
        const KEzuEffect *effect = timing->find(id);
        narrow(shapeOf(shown.get(), *effect), effect->target().firstParagraph >= 0);
    }
    return classes;
}

// True when some of the chosen paragraphs have an effect and others don't: of three, one or two.
// Fewer than two can't be mixed.
bool animations::areMovedInPart()
{
    const AnimationTargets own = targets();
    const auto shown = slide();
    if (!shown || own.paragraphs.size() < 2 || !takesParagraphs(own))
        return false;
    const auto timing = timingOf(shown.get());
    const auto moves = [&](int paragraph) {
        // A target with this one paragraph, as the full list would match effects of its
        // neighbours, too.
        const AnimationTargets one { own.shapes, {}, own.edited, { paragraph } };
        return std::any_of(timing->sequences.begin(), timing->sequences.end(), [&](const KEzuSequence &sequence) {
            return std::any_of(sequence.effects.begin(), sequence.effects.end(), [&](const KEzuEffect &effect) { return one.has(effect); });
        });
    };
    const auto count = std::count_if(own.paragraphs.begin(), own.paragraphs.end(), moves);
    return count && size_t(count) < own.paragraphs.size();
}

bool animations::haveNumbers()
{
    const AnimationTargets own = targets();
    if (!own.paragraphs.empty() && takesParagraphs(own)) {
        const AnimatedParagraphs text = paragraphsOf(own.edited);
        TxBeanGCPRange range;
        // A paragraph takes up its text and one more for its end. With texts of 5, 3 and 4
        // characters and the last two chosen, start is 6 and length 4 + 5 = 9. This needs the
        // chosen paragraphs in ascending order.
        for (int i = 0; i <= own.paragraphs.back(); ++i)
            (i < own.paragraphs.front() ? range.start : range.length) += text[size_t(i)].text.size() + 1;
        return ValidDynamicNumberType(own.edited, &range);
    }
    // all_of is true for an empty list, hence the check before it.
    return !own.shapes.empty() && std::all_of(own.shapes.begin(), own.shapes.end(), [](AbstractShape *shape) { return ValidDynamicNumberType(shape, nullptr); });
}

/// By these tags other programs know a shape whose numbers count up.
static void markDynamicNumberShapes(const std::vector<AbstractShape *> &shapes, bool on)
{
    static const struct {
        const char *name, *value; ///< null: must not be there
    } marks[] = { { "ZAV_WM_UNIT_DIAGRAM_MODELTYPE", "dynamicNum" }, { "ZAV_WM_BEAUTIFY_FLAG", "#wm#" }, { "ZAV_WM_UNIT_TYPE", "\u03B6_h_f" },
        { "ZAV_WM_UNIT_DYNAMIC_NUM_START", nullptr }, { "ZAV_WM_UNIT_DYNAMIC_NUM_END", nullptr }, { "ZAV_WM_UNIT_DYNMNUM_TYPE", "1" },
        { "ZAV_WM_DYNAMICNUM_SPEED", "3" }, { "ZAV_WM_UNIT_DYNMNUM_DGM_ANIMTYPE", "5" }, { "ZAV_WM_UNIT_INDEX", "%1_1_1" } };
    // Counts up from the current time, so that shapes marked in one go differ. If the time were
    // 1000, the first two would get 1001_1_1 and 1002_1_1.
    qint64 number = QDateTime::currentMSecsSinceEpoch();
    for (AbstractShape *shape : shapes) {
        tv_stdptr<IKTags> tags;
        // When the marks are to go, a shape is passed over unless the first one has exactly our
        // value. Tags of the same names on other shapes stay that way.
        if (FAILED(shape->GetTags(tags.put(), on)) || !tags || (!on && tags->value(QLatin1String(marks[0].name)) != QLatin1String(marks[0].value)))
            continue;
        ++number;
        for (const auto &mark : marks) {
            const QString name = QLatin1String(mark.name), value = QString::fromUtf8(mark.value);
            // Only values with a place for it go through arg, since Qt warns when there is none.
            // Marks without a value, and all of them when on is false, are removed if they hold
            // something.
            if (on && mark.value)
                tags->setValue(name, value.contains(QLatin1Char('%')) ? value.arg(number) : value);
            else if (!tags->value(name).isEmpty())
                tags->remove(name);
        }
    }
}

// Puts the preset on what is selected; null takes effects away. Effects that are chosen alone take
// over the preset themselves, otherwise the selected shapes get new ones, with Others::Go in place
// of those they had.
HRESULT animations::apply(const EffectCatalogueEntry *preset, Others others)
{
    if (areChosenAlone()) {
        const std::vector<int> chosen = selected();
        const HRESULT hr = preset ? changeSelected([preset](KEzuOperation &timing, KEzuEffect &effect) { changePreset(&timing, effect.id(), *preset); }) : remove();
        if (SUCCEEDED(hr))
            choose(chosen);
        return hr;
    }
    std::vector<int> ids;
    std::map<unsigned, double> lengths; ///< events run while they are asked
    // Measured ahead of the change, so that these events can't run in the middle of it. Just a
    // media preset needs the lengths; otherwise the list is empty.
    for (const AbstractShape *shape : preset && preset->kind == KEzuEffect::Media ? targets().shapes : std::vector<AbstractShape *>()) {
        if (shape->hasMedia())
            lengths.emplace(shape->id(), playedLengthOf(shape));
    }
    const HRESULT hr = change([&](KEzuOperation &timing) {
        // Must come before removeEffects, which can take out the very effects that the parts are
        // read from. Without them add would treat a diagram as one shape.
        const std::vector<KEzuEffect> parts = partsOfDiagrams(timing);
        const bool removed = (others == Others::Go || !preset) && removeEffects(&timing);
        if (preset)
            ids = add(&timing, *preset, parts);
        for (const auto &[shape, length] : lengths)
            setMediaLength(timing, shape, length);
        markDynamicNumberShapes(targets().shapes, preset && preset->number == DynamicNumberEffect);
        // A removal counts as a change even if nothing was added after it, so it gets stored as
        // well.
        return removed || !ids.empty();
    });
    if (SUCCEEDED(hr))
        choose(ids);
    return hr;
}

// Stays null until somebody sets it, so callers check it first.
void (*animations::playSelected)() = nullptr;

// The key of the kind is made from the element: "textplay" sends its number as "textplay_type".
void animations::logUse(const char *element, int kind)
{
    const QString name = QLatin1String(element);
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tob_vyn_animation_display"),
        { { "page_name", "animation_tab" }, { "element_name", name }, { "element_type", "button" }, { name + "_type", QString::number(kind) } });
}

// Tries the preset on a timing of its own that isn't stored, so the slide keeps its effects. Null
// when nothing is selected or the preset gave no effect; otherwise the timing holds just those to
// be played.
std::unique_ptr<KEzuOperation> animations::preview(const EffectCatalogueEntry &preset)
{
    const auto shown = slide();
    std::vector<int> played = shown && areChosenAlone() ? selected() : std::vector<int>();
    if (!shown || (targets().shapes.empty() && played.empty()))
        return nullptr;
    auto timing = std::make_unique<KEzuOperation>(shown.get());
    for (const int id : played)
        changePreset(timing.get(), id, preset);
    if (played.empty())
        played = add(timing.get(), preset, partsOfDiagrams(*timing));
    // Others would only be in the way.
    for (KEzuSequence &sequence : timing->sequences) {
        auto &effects = sequence.effects;
        const auto isOther = [&](const KEzuEffect &effect) { return std::find(played.begin(), played.end(), effect.id()) == played.end(); };
        effects.erase(std::remove_if(effects.begin(), effects.end(), isOther), effects.end());
    }
    return played.empty() ? nullptr : std::move(timing);
}

// The pairs are shape id and group, as lineLength looks them up. A text that isn't in the set is
// folded into one line.
std::set<std::pair<unsigned, int>> animations::unfoldedTexts()
{
    const SlideSelection *own = activeSelection();
    return own ? own->effects.unfolded : std::set<std::pair<unsigned, int>>();
}

void animations::setUnfoldedTexts(const std::set<std::pair<unsigned, int>> &texts)
{
    if (SlideSelection *own = activeSelection())
        own->effects.unfolded = texts;
}

/// How many effects one line of the list stands for, from the one at that place on: by -1 upwards, 1 downwards.
static int lineLength(const std::vector<KEzuEffect> &effects, int index, int by)
{
    for (const auto &run : foldableRuns(effects)) {
        // In a folded run from 2 to 5, place 4 gives 3 upwards (4, 3, 2) and 2 downwards (4, 5).
        // An unfolded text has a line for each effect and gives 1.
        const KEzuEffect &first = effects[size_t(run.first)];
        if (index >= run.first && index <= run.second && !animations::unfoldedTexts().count({ first.shape(), first.group() }))
            return by < 0 ? index - run.first + 1 : run.second - index + 1;
    }
    return 1;
}

/// One line up or down, and on into the next sequence; false when nothing moves.
static bool moveEffects(KEzuOperation &timing, const std::vector<int> &ids, int by)
{
    bool moved = false;
    const auto isChosen = [&](const KEzuEffect &effect) { return std::find(ids.begin(), ids.end(), effect.id()) != ids.end(); };
    const int last = int(timing.sequences.size()) - 1;
    // Begins with the sequence at the end they move towards and goes the other way. An effect that
    // changes over thus lands in a sequence that is done and doesn't move twice.
    for (int s = by < 0 ? 0 : last; s >= 0 && s <= last; s -= by) {
        auto &effects = timing.sequences[size_t(s)].effects;
        for (int i = by < 0 ? 0 : int(effects.size()) - 1; i >= 0 && i < int(effects.size());) {
            if (!isChosen(effects[size_t(i)])) {
                i -= by;
                continue;
            }
            // Chosen neighbours move as one block, with i at its front and end at its back. For by
            // -1 and places 3 to 5 chosen, i is 3 and end 5.
            int end = i; // of those that are chosen, away from where they go
            while (end - by >= 0 && end - by < int(effects.size()) && isChosen(effects[size_t(end - by)]))
                end -= by;
            const auto begin = effects.begin();
            const int other = i + by, next = end - by;
            if (other >= 0 && other < int(effects.size())) {
                // The block trades places with the whole line next to it. For by -1 in A B C, with
                // C chosen and A B a folded text, length is 2 and the result is C A B.
                const int length = lineLength(effects, other, by);
                by < 0 ? std::rotate(begin + i - length, begin + i, begin + end + 1) : std::rotate(begin + end, begin + i + 1, begin + i + 1 + length);
                moved = true;
            } else if (s + by >= 0 && s + by <= last && areTextsWhole(effects, ids)) {
                // At the edge the block changes over to the near end of the neighbour: upwards
                // behind its last effect, downwards before its first. It is copied before the
                // erasing, which makes these iterators invalid.
                auto &others = timing.sequences[size_t(s + by)].effects;
                const auto first = begin + qMin(i, end), behind = begin + qMax(i, end) + 1;
                others.insert(by < 0 ? others.end() : others.begin(), first, behind);
                effects.erase(first, behind);
                moved = true;
                // Upwards, what followed the block has slid to i. Downwards it goes on with the
                // last effect left; in an emptied sequence that is -1, which ends the loop.
                i = by < 0 ? i : int(effects.size()) - 1;
                continue;
            }
            // Steps past the block even if it couldn't move, as at the very top or bottom of the
            // list.
            i = next;
        }
    }
    return moved;
}

// A trial run on a timing that is thrown away, so the answer follows the same rules as move
// itself.
bool animations::canMove(int by)
{
    const auto shown = slide();
    if (!shown || !canChange())
        return false;
    KEzuOperation timing(shown.get());
    return moveEffects(timing, selected(), by);
}

HRESULT animations::move(int by)
{
    const std::vector<int> ids = selected();
    const HRESULT hr = change([&](KEzuOperation &timing) { return moveEffects(timing, ids, by); });
    if (SUCCEEDED(hr))
        choose(ids);
    return hr;
}

// The text commands give CommandHandler no needs of their own; their tell asks canChange instead.
static KCommand_AnimationText atOnce({ "AnimationTextMixed" }, TextBuild::AllAtOnce, false);
static KCommand_AnimationText paragraphs({ "AnimationTextParagraphs" }, TextBuild::ByParagraph, false);
static KCommand_AnimationText smallest({ "AnimationTextMinParagraph" }, KCommand_AnimationText::Deepest, false);
// Goes down to the deepest level, too, so the paragraphs are taken apart first and the letters run
// within each piece.
static KCommand_AnimationText letters({ "AnimationTextWord" }, KCommand_AnimationText::Deepest, true);
static KCommand_AnimationDelete ofObjects({ "AnimationDeleteSelect" }, KCommand_AnimationDelete::Objects);
static KCommand_AnimationDelete ofSlides({ "AnimationDeleteSlide" }, KCommand_AnimationDelete::Slides);
static KCommand_AnimationDelete ofAll({ "AnimationDeletePresentation" }, KCommand_AnimationDelete::Presentation);
static KCommand_AnimationEffectOption options({ "AnimationEffectOption" }, NeedsChange | NeedsPage);
static KCommand_AnimaAutoPreview autoPreview({ "AnimaAutoPreview" });
