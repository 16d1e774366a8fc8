#include "vyn/commands/animations/animations.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <algorithm>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

const NamedText changeStep { "vyn_ezubean", "Custom Animation", "EZU_CMD_CUSTOMANIMATION" };
const NamedText removeStep { "vyn_vynuil", "Remove Smart Animation", "VyRemoveSmartAnimation" };

/// What a list chose, and for which shapes that counts.
struct Choice {
    ISlideBase *slide = nullptr; ///< only compared
    QList<AbstractShape *> shapes {};
    std::vector<int> ids {};
};
Choice s_choice;

bool isOf(const AnimationEffect &effect, const QList<AbstractShape *> &shapes)
{
    return std::any_of(shapes.begin(), shapes.end(), [&](const AbstractShape *shape) { return shape->id() == effect.target().shape; });
}

/// The text that has the caret belongs to it.
AbstractShape *editedShape()
{
    const auto shapes = selection::shapes();
    return selection::editedText() && shapes.size() == 1 ? shapes.first() : nullptr;
}

/// Those with something in them, of the selected part of the text; empty for a caret.
std::vector<int> selectedParagraphs(const AbstractShape *shape)
{
    std::vector<int> found;
    const drawing::TextFrameControl *text = selection::editedText();
    if (!text)
        return found;
    const TxBeanGCPRange range = selection::rangeIn(text);
    int start = 0, number = 0;
    for (const AnimatedParagraph &paragraph : paragraphsOf(shape)) {
        const int end = start + paragraph.text.size() + 1;
        if (range.length > 0 && start < range.end() && end > range.start && !paragraph.text.trimmed().isEmpty())
            found.push_back(number);
        start = end;
        ++number;
    }
    return found;
}

/// The selected shapes, or the selected paragraphs of one.
struct SelectedTargets {
    QList<AbstractShape *> shapes = selection::shapes();
    std::vector<int> paragraphs = editedShape() ? selectedParagraphs(editedShape()) : std::vector<int>();

    bool has(const AnimationEffect &effect) const
    {
        const EffectTarget target = effect.target();
        return isOf(effect, shapes)
            && (paragraphs.empty() || std::any_of(paragraphs.begin(), paragraphs.end(), [&](int paragraph) {
                   return target.firstParagraph <= paragraph && paragraph <= target.lastParagraph;
               }));
    }
};

/// Lists of points come one by one, everything else as a whole.
TextBuild usualBuild(const AbstractShape *shape)
{
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    const Placeholder *placeholder = own ? own->placeholder() : nullptr;
    const bool isList = placeholder && (placeholder->type() == PlaceholderBody || placeholder->type() == PlaceholderObject);
    return isList && paragraphsOf(shape).size() > 1 ? TextBuild::ByParagraph : TextBuild::AsOneObject;
}

/// Gives the ids of the new effects.
std::vector<int> add(SlideTiming *timing, const AnimationPreset &preset)
{
    std::vector<int> ids;
    const auto startWithOthers = [&](const std::vector<int> &made) {
        for (const int id : made) {
            if (!ids.empty())
                timing->find(id)->setStart(AnimationEffect::WithPrevious);
        }
        ids.insert(ids.end(), made.begin(), made.end());
    };
    if (AbstractShape *shape = editedShape()) {
        for (const int paragraph : selectedParagraphs(shape)) {
            AnimationEffect effect = makeEffect(preset, { shape->id(), paragraph, paragraph });
            effect.setGroup(timing->freeGroup(shape->id()));
            timing->ensureBuild(effect).set("build", "p");
            startWithOthers({ timing->insert(std::move(effect)).id() });
        }
        if (!ids.empty())
            return ids;
    }
    for (AbstractShape *shape : selection::shapes())
        startWithOthers(addPreset(timing, shape, preset, usualBuild(shape)));
    return ids;
}

/// Tells whether there were any.
bool removeEffects(SlideTiming *timing)
{
    const SelectedTargets targets;
    bool found = false;
    for (EffectSequence &sequence : timing->sequences) {
        auto &effects = sequence.effects;
        const auto gone = std::remove_if(effects.begin(), effects.end(), [&](const AnimationEffect &effect) { return targets.has(effect); });
        found |= gone != effects.end();
        effects.erase(gone, effects.end());
    }
    return found;
}

// ---- Commands ----

/// The first selected effect, when its shape has text.
AbstractShape *textOfSelection()
{
    const auto slide = animations::slide();
    const auto ids = slide ? animations::selected() : std::vector<int>();
    if (ids.empty())
        return nullptr;
    SlideTiming timing(slide.get());
    const AnimationEffect *effect = timing.find(ids.front());
    AbstractShape *shape = effect ? slide->getShapeTree()->find(effect->target().shape) : nullptr;
    return paragraphsOf(shape).empty() ? nullptr : shape;
}

class KCommand_AnimationText final : public KCommandPresentation {
public:
    KCommand_AnimationText(TextBuild build, bool byLetter)
        : m_build(build)
        , m_byLetter(byLetter)
    {
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        std::vector<int> chosen;
        const HRESULT hr = animations::change([&](SlideTiming &timing) {
            std::vector<int> done;
            for (const int id : animations::selected()) {
                const AnimationEffect *effect = timing.find(id);
                if (!effect)
                    continue; // it went with the group of another one
                AbstractShape *shape = animations::slide()->getShapeTree()->find(effect->target().shape);
                if (paragraphsOf(shape).empty())
                    continue;
                for (const int made : setTextBuild(&timing, id, shape, m_build)) {
                    constexpr double AfterEachOther = 0.2;
                    timing.find(made)->setTextUnit(m_byLetter ? AnimationEffect::ByLetter : AnimationEffect::AllAtOnce, AfterEachOther);
                    done.push_back(made);
                }
            }
            chosen = done;
            return !done.empty();
        });
        if (SUCCEEDED(hr)) {
            animations::choose(chosen);
            if (animations::playSelected)
                animations::playSelected();
        }
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const AbstractShape *shape = animations::canChange() ? textOfSelection() : nullptr;
        item->setEnabled(shape);
        if (!shape)
            return S_OK;
        const auto slide = animations::slide();
        SlideTiming timing(slide.get());
        const AnimationEffect *effect = timing.find(animations::selected().front());
        item->setChecked(effect && textBuild(timing, *effect) == m_build && (effect->textUnit() != AnimationEffect::AllAtOnce) == m_byLetter);
        return S_OK;
    }

private:
    const TextBuild m_build;
    const bool m_byLetter;
};

class KCommand_AnimationDelete final : public KCommandPresentation {
public:
    enum Scope { Objects, Slides, Presentation };
    explicit KCommand_AnimationDelete(Scope scope)
        : m_scope(scope)
    {
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        static const NamedText questions[] = {
            { "vyn_vynuil", "After you click OK, all animations on the \"Selected Object\" will be deleted.", "VyRemoveAnimation" },
            { "vyn_vynuil", "After you click OK, all animations on the \"Selected Slide\" will be deleted.", "VyRemoveAnimation" },
            { "vyn_vynuil", "After you click OK, all animations on the \"Presentation\" will be deleted.", "VyRemoveAnimation" },
        };
        const auto slides = pages();
        if (slides.empty()
            || KVApplication::getInstance()->showMessage(questions[m_scope].text(), BoxOkCancel | BoxWarning) != AnswerOk)
            return E_FAIL;
        KTransToolGuard step(selection::transactionTool(), removeStep);
        for (ISlideBase *slide : slides) {
            SlideTiming timing(slide);
            if (m_scope == Objects) {
                removeEffects(&timing);
            } else {
                for (EffectSequence &sequence : timing.sequences)
                    sequence.effects.clear();
            }
            const HRESULT hr = timing.store();
            if (FAILED(hr))
                return hr;
        }
        step.done = 1;
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const auto slides = isActiveDocumentReadOnly() ? std::vector<ISlideBase *>() : pages();
        item->setEnabled(m_scope == Objects ? animations::canChange() && !animations::selected().empty()
                                            : std::any_of(slides.begin(), slides.end(), hasEffects));
        return S_OK;
    }

private:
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
        if (found.empty() && m_scope != Presentation) {
            if (const auto shown = animations::slide())
                found.push_back(shown.get());
        }
        return found;
    }
    const Scope m_scope;
};

class KCommand_AnimaAutoPreview final : public KCommandPresentation {
    static tv_stdptr<IKSettings> settings(IKApplication *application)
    {
        tv_stdptr<IKSettings> settings;
        application->queryService(iidOf<IKSettings>(), settings.putVoid());
        return settings;
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        const auto own = settings(application);
        return own ? own->SetValue(Setting::PlayAutoPreviewEffect, !own->number(Setting::PlayAutoPreviewEffect)) : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *application, ICommandItem *item) override
    {
        const auto own = settings(application);
        item->setEnabled(bool(own));
        item->setChecked(own && own->number(Setting::PlayAutoPreviewEffect));
        return S_OK;
    }
};

}

tv_stdptr<ISlideBase> animations::slide()
{
    const auto shown = selection::slide();
    return shown && shown->getShapeTree() ? shown : nullptr;
}

bool animations::canChange()
{
    return slide() && !isActiveDocumentReadOnly();
}

void animations::choose(const std::vector<int> &ids)
{
    s_choice = { slide().get(), selection::shapes(), ids };
}

std::vector<int> animations::selected()
{
    const auto shown = slide();
    std::vector<int> ids;
    if (!shown)
        return ids;
    const QList<AbstractShape *> shapes = selection::shapes();
    const auto timing = timingOf(shown.get());
    if (s_choice.slide == shown.get() && s_choice.shapes == shapes) {
        for (const int id : s_choice.ids) {
            if (timing->find(id))
                ids.push_back(id);
        }
        if (!ids.empty())
            return ids;
    } else {
        // It doesn't come back with the former shapes.
        s_choice = {};
    }
    const SelectedTargets targets;
    for (const EffectSequence &sequence : timing->sequences) {
        for (const AnimationEffect &effect : sequence.effects) {
            if (targets.has(effect))
                ids.push_back(effect.id());
        }
    }
    return ids;
}

HRESULT animations::change(const std::function<bool(SlideTiming &timing)> &change)
{
    const auto shown = slide();
    if (!shown || !canChange())
        return E_FAIL;
    KTransToolGuard step(selection::transactionTool(), changeStep);
    SlideTiming timing(shown.get());
    if (!change(timing))
        return E_FAIL;
    const HRESULT hr = timing.store();
    step.done = SUCCEEDED(hr);
    return hr;
}

HRESULT animations::changeSelected(const std::function<void(SlideTiming &timing, AnimationEffect &effect)> &change)
{
    const std::vector<int> ids = selected();
    return animations::change([&](SlideTiming &timing) {
        for (const int id : ids) {
            if (AnimationEffect *effect = timing.find(id))
                change(timing, *effect);
        }
        return !ids.empty();
    });
}

void animations::chooseAlone(const std::vector<int> &ids)
{
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *drawing = view ? view->GetShownShapeTreeControl() : nullptr;
    // A text takes its caret away only when it is told.
    if (drawing::TextFrameControl *text = selection::editedText())
        text->onTextEditLeaveUIL();
    if (drawing && !selection::shapes().isEmpty())
        drawing->shapeSelection()->clearSelectionContent();
    choose(ids);
}

bool animations::areChosenAlone()
{
    return selection::shapes().isEmpty() && !selected().empty();
}

HRESULT animations::remove()
{
    const std::vector<int> ids = selected();
    return ids.empty() ? E_FAIL : change([&](SlideTiming &timing) {
        for (const int id : ids)
            timing.remove(id);
        return true;
    });
}

HRESULT animations::copyInherited()
{
    const auto shown = slide();
    const auto all = shown ? withInheritedEffects(shown.get()) : nullptr;
    return !all ? E_FAIL : change([&](SlideTiming &timing) {
        timing = *all;
        return true;
    });
}

HRESULT animations::moveTo(const std::vector<int> &ids, int sequence, int index)
{
    const HRESULT hr = change([&](SlideTiming &timing) {
        const auto isMoved = [&](const AnimationEffect &effect) { return std::find(ids.begin(), ids.end(), effect.id()) != ids.end(); };
        if (sequence < 0 || sequence >= int(timing.sequences.size()))
            return false;
        std::vector<AnimationEffect> moved;
        for (int s = 0; s < int(timing.sequences.size()); ++s) {
            auto &effects = timing.sequences[size_t(s)].effects;
            for (int i = int(effects.size()) - 1; i >= 0; --i) {
                if (!isMoved(effects[size_t(i)]))
                    continue;
                moved.insert(moved.begin(), effects[size_t(i)]);
                effects.erase(effects.begin() + i);
                if (s == sequence && i < index)
                    --index;
            }
        }
        auto &effects = timing.sequences[size_t(sequence)].effects;
        effects.insert(effects.begin() + qBound(0, index, int(effects.size())), moved.begin(), moved.end());
        return !moved.empty();
    });
    if (SUCCEEDED(hr))
        choose(ids);
    return hr;
}

unsigned animations::suitableEffects()
{
    unsigned classes = EffectClass::All;
    for (AbstractShape *shape : selection::shapes())
        classes &= AllowAddAnimation(shape) ? GetShapeAnimationType(shape) : 0;
    return classes;
}

HRESULT animations::apply(const AnimationPreset *preset, Others others)
{
    if (areChosenAlone()) {
        const std::vector<int> chosen = selected();
        const HRESULT hr = preset ? changeSelected([preset](SlideTiming &, AnimationEffect &effect) { changePreset(&effect, *preset); }) : remove();
        if (SUCCEEDED(hr))
            choose(chosen);
        return hr;
    }
    std::vector<int> ids;
    const HRESULT hr = change([&](SlideTiming &timing) {
        const bool removed = (others == Others::Go || !preset) && removeEffects(&timing);
        if (preset)
            ids = add(&timing, *preset);
        return removed || !ids.empty();
    });
    if (SUCCEEDED(hr))
        choose(ids);
    return hr;
}

void (*animations::playSelected)() = nullptr;

std::unique_ptr<SlideTiming> animations::preview(const AnimationPreset &preset)
{
    const auto shown = slide();
    if (!shown || selection::shapes().isEmpty())
        return nullptr;
    auto timing = std::make_unique<SlideTiming>(shown.get());
    // Others would only be in the way.
    for (EffectSequence &sequence : timing->sequences)
        sequence.effects.clear();
    return add(timing.get(), preset).empty() ? nullptr : std::move(timing);
}

/// Moves them as far as they can go; false when nothing moves.
static bool moveEffects(SlideTiming &timing, const std::vector<int> &ids, int by)
{
    bool moved = false;
    const auto isChosen = [&](const AnimationEffect &effect) { return std::find(ids.begin(), ids.end(), effect.id()) != ids.end(); };
    for (EffectSequence &sequence : timing.sequences) {
        auto &effects = sequence.effects;
        const int count = int(effects.size());
        for (int i = 0; i < count; ++i) {
            const int own = by < 0 ? i : count - 1 - i, other = own + by;
            if (other < 0 || other >= count || !isChosen(effects[size_t(own)]) || isChosen(effects[size_t(other)]))
                continue;
            std::swap(effects[size_t(own)], effects[size_t(other)]);
            moved = true;
        }
    }
    return moved;
}

bool animations::canMove(int by)
{
    const auto shown = slide();
    if (!shown || !canChange())
        return false;
    SlideTiming timing(shown.get());
    return moveEffects(timing, selected(), by);
}

HRESULT animations::move(int by)
{
    const std::vector<int> ids = selected();
    const HRESULT hr = change([&](SlideTiming &timing) { return moveEffects(timing, ids, by); });
    if (SUCCEEDED(hr))
        choose(ids);
    return hr;
}

CommandRows animationCommands()
{
    static KCommand_AnimationText whole(TextBuild::AsOneObject, false), atOnce(TextBuild::AllAtOnce, false),
        paragraphs(TextBuild::ByParagraph, false), letters(TextBuild::ByParagraph, true);
    static KCommand_AnimationDelete ofObjects(KCommand_AnimationDelete::Objects), ofSlides(KCommand_AnimationDelete::Slides),
        ofAll(KCommand_AnimationDelete::Presentation);
    static KCommand_AnimaAutoPreview autoPreview;
    return {
        { CommandRow::Document, CmdAnimationTextMixed, { StateEnabled, StateChecked }, &whole },
        { CommandRow::Document, CmdAnimationTextParagraphs, { StateEnabled, StateChecked }, &atOnce },
        { CommandRow::Document, CmdAnimationTextMinParagraph, { StateEnabled, StateChecked }, &paragraphs },
        { CommandRow::Document, CmdAnimationTextWord, { StateEnabled, StateChecked }, &letters },
        { CommandRow::Document, CmdAnimationDeleteSelect, { StateEnabled }, &ofObjects },
        { CommandRow::Document, CmdAnimationDeleteSlide, { StateEnabled }, &ofSlides },
        { CommandRow::Document, CmdAnimationDeletePresentation, { StateEnabled }, &ofAll },
        { CommandRow::Document, CmdAnimaAutoPreview, { StateEnabled, StateChecked }, &autoPreview },
    };
}
