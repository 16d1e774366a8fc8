/*
 * Reads and edits the animation effects of a slide for automation objects that hold an EffectRef
 * rather than the effect itself. Getters go through read or get and compute their answer from a
 * KEzuEffect. Setters pass a lambda to m_effect.call, or to the shorter set when the edit needs
 * neither the whole timing nor a way to refuse. Times are in seconds for callers and in
 * milliseconds in the effect. Sounds work differently: one sound object can cover several effects
 * and changes them in a single stored operation.
 */
#include "vyn/automation/animation/effect.h"

#include "core/base/file_units.h"
#include "core/base/list_place.h"
#include "core/drawing/shape.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/model/target_names.h"
#include "vyn/animation/presets/color_mode.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/automation/animation/animation_settings.h"
#include "vyn/automation/animation/slide_sound.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/shapes/shape_tree.h"

#include <algorithm>
#include <cmath>

using oldapi::ZavTriState;


HRESULT createEffect(IKCoreObject *parent, const EffectRef &effect, vynoldapi::Effect **out)
{
    return makeEffectObject<KVEffect>(parent, effect, out);
}

// Tells whether a caller's object is a KVEffect; null and other implementations give null. The
// pointer leads to the reference that the object itself exposes, so use it only while that object
// lives.
const EffectRef *effectBehind(IUnknown *object)
{
    const auto *effect = dynamic_cast<const KVEffect *>(object);
    return effect ? &effect->effect() : nullptr;
}

// Searches anew on each call, and a missing slide, timing, effect or shape tree gives null. Only
// id is looked up, so for a behaviour too this is the target of the whole effect.
drawing::AbstractShape *EffectRef::shape() const
{
    ISlideBase *slide = page.get();
    const auto timing = slide ? timingOf(slide) : nullptr;
    const KEzuEffect *effect = timing ? timing->find(id) : nullptr;
    return effect && slide->getShapeTree() ? slide->getShapeTree()->find(effect->target().shape) : nullptr;
}

// Wraps a copy of the behaviour's time node in a p:par, so that code written for the times of an
// effect can work on those of a behaviour. The const_cast only satisfies the signature of
// timeOfBehaviour, as the node is just copied here. Without the behaviour or its time node the
// result is empty.
std::optional<KEzuEffect> EffectRef::timesOfBehaviour(const KEzuEffect &effect) const
{
    const MarkupElement *own = effect.findBehaviour(behaviour);
    MarkupElement *time = own ? timeOfBehaviour(const_cast<MarkupElement &>(*own)) : nullptr;
    return time ? std::optional(KEzuEffect({ "p:par", {}, {}, { *time } })) : std::nullopt;
}

// The way back from timesOfBehaviour: edits made to that copy reach the effect only when its p:cTn
// is written over the behaviour's own time node. Expects times that were built there, for the same
// behaviour.
void EffectRef::setTimesOfBehaviour(KEzuEffect *effect, const KEzuEffect &times) const
{
    if (MarkupElement *own = effect->findBehaviour(behaviour))
        *timeOfBehaviour(*own) = *times.markup().child("p:cTn");
}

/// The shape's object belongs to its slide, as all others do.
static HRESULT createShapeBeside(IKCoreObject *effect, drawing::AbstractShape *shape, vynoldapi::Shape **out)
{
    // Climbs through the parents to the nearest one that is a slide. If there is none, the
    // effect's object itself becomes the parent.
    IKCoreObject *page = effect;
    while (page && !zbase::queryInterface<ISlideBase>(page))
        page = page->GetParent();
    return createZavShape(page ? page : effect, shape, out);
}

// ---- The effect ----

HRESULT KVEffect::get_Shape(vynoldapi::Shape **result)
{
    drawing::AbstractShape *shape = result ? m_effect.shape() : nullptr;
    return !result ? E_INVALIDARG : shape ? createShapeBeside(this, shape, result) : E_FAIL;
}

HRESULT KVEffect::put_Shape(vynoldapi::Shape *value)
{
    // The shape found by id must be the very one given. Comparing ids alone would accept a shape
    // of another slide that happens to have the same number.
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(value);
    if (!shape || !m_effect.page.get() || m_effect.page.get()->getShapeTree()->find(shape->id()) != shape)
        return E_INVALIDARG;
    return m_effect.call(
        this, { name(), "put_Shape" },
        [shape](KEzuOperation &timing, KEzuEffect &effect) {
            // Only the shape is named, so the paragraph fields take their defaults and a former
            // paragraph range isn't carried over.
            effect.setTarget({ shape->id() });
            if (effect.group() >= 0)
                effect.setGroup(timing.freeGroup(shape->id())); // it wasn't made with others there
            return S_OK;
        },
        value);
}

/// The effect goes to that place of its sequence, counted from 0.
static HRESULT moveTo(KEzuOperation &timing, int id, int index)
{
    // The index is the place that the effect has afterwards. With A B C D, moving B from 1 to 3
    // rotates B to the end of B C D and gives A C D B; moving D from 3 to 1 rotates the other way
    // and gives A D B C. Equal places leave the list as it is.
    const KEzuOperation::EffectPos place = timing.placeOf(id);
    auto &effects = timing.sequences[size_t(place.sequence)].effects;
    if (index < 0 || index >= int(effects.size()))
        return E_INVALIDARG;
    const auto from = effects.begin() + place.index, to = effects.begin() + index;
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
    return S_OK;
}

HRESULT KVEffect::MoveTo(int32_t toPos)
{
    return m_effect.call(
        this, { name(), "MoveTo" }, [&](KEzuOperation &timing, KEzuEffect &effect) { return moveTo(timing, effect.id(), listPlace(toPos)); }, toPos);
}

// Shared by MoveBefore, with behind 0, and MoveAfter, with behind 1. The other effect has to be a
// KVEffect on the same slide.
HRESULT KVEffect::moveBeside(const char *method, vynoldapi::Effect *other, int behind)
{
    const EffectRef *place = effectBehind(other);
    if (!place || place->page.get() != m_effect.page.get())
        return E_INVALIDARG;
    return m_effect.call(
        this, { name(), method },
        [&](KEzuOperation &timing, KEzuEffect &effect) {
            // Taking the effect out shifts all later ones down by one, so 1 is subtracted when it
            // stood before the wanted gap. Moving index 1 after index 3 gives 3 + 1 - 1 = 3, and
            // before index 3 gives 3 + 0 - 1 = 2. From index 3 to after index 1 nothing shifts,
            // and the result is 2. Effects of different sequences can't be ordered against each
            // other and are refused.
            const KEzuOperation::EffectPos own = timing.placeOf(effect.id()), wanted = timing.placeOf(place->id);
            if (wanted.sequence != own.sequence)
                return E_INVALIDARG;
            return moveTo(timing, effect.id(), wanted.index + behind - (own.index < wanted.index + behind ? 1 : 0));
        },
        other);
}

HRESULT KVEffect::MoveBefore(vynoldapi::Effect *effect)
{
    return moveBeside("MoveBefore", effect, 0);
}

HRESULT KVEffect::MoveAfter(vynoldapi::Effect *effect)
{
    return moveBeside("MoveAfter", effect, 1);
}

HRESULT KVEffect::Delete()
{
    return m_effect.call(this, { name(), "Delete" }, [&](KEzuOperation &timing, KEzuEffect &effect) {
        // Don't use effect after this statement, as it may refer to the entry just removed.
        timing.remove(effect.id());
        return S_OK;
    });
}

HRESULT KVEffect::get_Index(int32_t *result)
{
    // Counts within the effect's own sequence, not over the whole slide, so effects of different
    // sequences can have the same index.
    return m_effect.read(
        result, [](const KEzuOperation &timing, const KEzuEffect &effect) { return timing.placeOf(effect.id()).index + 1; });
}

HRESULT createTiming(IKCoreObject *parent, const EffectRef &effect, vynoldapi::Timing **out)
{
    return makeEffectObject<KVTiming>(parent, effect, out);
}

HRESULT KVEffect::get_Timing(vynoldapi::Timing **result)
{
    return createTiming(this, m_effect, result);
}

HRESULT KVEffect::get_EffectType(int32_t *result)
{
    // 0 stands for an effect that matches no entry of the catalogue.
    return get(result, [](const KEzuEffect &effect) {
        const EffectCatalogueEntry *preset = presetOf(effect);
        return preset ? preset->number : 0;
    });
}

HRESULT KVEffect::put_EffectType(int32_t value)
{
    // Finds the entry first and changes the effect only when there is one. The present kind has to
    // be known before that, because the same number can occur in several kinds.
    const EffectCatalogueEntry *preset = nullptr;
    int32_t kind = 0;
    const HRESULT hr = get(&kind, [](const KEzuEffect &effect) { return effect.kind(); });
    if (FAILED(hr))
        return hr;
    // No number means a path of one's own, else the plainest effect, as where effects are added.
    constexpr int Appear = 1;
    // For 0 the effect's own kind is asked for an entry numbered 0. Failing that, it becomes
    // Appear, as an exit if it was an exit and as an entrance otherwise.
    if (!value)
        preset = findEffectCatalogueEntry(kind, value);
    if (!value && !preset)
        preset = findEffectCatalogueEntry(kind == KEzuEffect::Exit ? KEzuEffect::Exit : KEzuEffect::Entrance, Appear);
    // The first match wins, and the effect's own kind comes first, so an exit stays an exit if its
    // kind has the number. The other kinds are tried in the order given. Exit isn't among them, so
    // another effect can't turn into an exit here; put_Exit does that.
    for (const int other : { kind, int(KEzuEffect::Entrance), int(KEzuEffect::Emphasis), int(KEzuEffect::MotionPath), int(KEzuEffect::Media) })
        preset = preset || !value ? preset : findEffectCatalogueEntry(other, value);
    return !preset ? E_INVALIDARG : m_effect.call(
        this, { name(), "put_EffectType" },
        [preset](KEzuOperation &timing, KEzuEffect &effect) {
            changePreset(&timing, effect.id(), *preset);
            return S_OK;
        },
        value);
}

HRESULT KVEffect::get_EffectParameters(vynoldapi::EffectParameters **result)
{
    return makeEffectObject<KVEffectParameters>(this, m_effect, result);
}

/// Where the animated paragraphs begin, and their length with the mark at the end.
static std::pair<int, int> textRange(const EffectRef &ref, const KEzuEffect &effect)
{
    // Each paragraph counts its text plus 1 for its mark. With paragraphs of 5, 3 and 3 characters
    // and the last two animated, from becomes 6 and end 6 + 4 + 4 = 14, which gives start 6 and
    // length 8. An effect that isn't bound to paragraphs, or a shape without any, gives -1 for
    // both.
    const EffectTarget target = effect.target();
    const auto paragraphs = paragraphsOf(ref.shape());
    if (paragraphs.empty() || target.firstParagraph < 0)
        return { -1, -1 };
    int start = 0, from = 0, end = 0;
    for (int i = 0; i < int(paragraphs.size()); ++i) {
        if (i == target.firstParagraph)
            from = start;
        start = end = start + paragraphs[size_t(i)].text.size() + 1;
        if (i == target.lastParagraph)
            break;
    }
    return { from, end - from };
}

/// -1 comes with a failure: there is no text.
static HRESULT answerRange(HRESULT hr, const int32_t *result)
{
    // Takes the pointer and not the number, because the number is there only once get has run. It
    // is read only after success, so a failed get never leads to a dereference.
    return SUCCEEDED(hr) && *result < 0 ? E_FAIL : hr;
}

HRESULT KVEffect::get_TextRangeStart(int32_t *result)
{
    return answerRange(get(result, [this](const KEzuEffect &effect) { return textRange(m_effect, effect).first; }), result);
}

HRESULT KVEffect::get_TextRangeLength(int32_t *result)
{
    return answerRange(get(result, [this](const KEzuEffect &effect) { return textRange(m_effect, effect).second; }), result);
}

HRESULT KVEffect::get_Paragraph(int32_t *result)
{
    // Paragraphs count from 1 for callers and from 0 in the target, where a negative number means
    // none: -1 becomes 0 and ends as E_FAIL. If several paragraphs are animated, this is the first
    // of them.
    int32_t paragraph = 0;
    const HRESULT hr = get(&paragraph, [](const KEzuEffect &effect) { return effect.target().firstParagraph + 1; });
    return !result ? E_INVALIDARG : FAILED(hr) || !paragraph ? E_FAIL : answer(result, paragraph);
}

HRESULT KVEffect::put_Paragraph(int32_t value)
{
    // An effect that isn't bound to a paragraph fails here and can't be bound to one this way.
    // Setting the present number changes nothing, so a range of several paragraphs that begins
    // there keeps its end. Any other number narrows the effect to that single paragraph.
    int32_t now = 0;
    const HRESULT hr = get_Paragraph(&now);
    if (FAILED(hr) || value == now)
        return hr;
    if (value < 1 || value > int(paragraphsOf(m_effect.shape()).size()))
        return E_INVALIDARG;
    return set("put_Paragraph", value,
        [value](KEzuEffect &effect) { effect.setTarget({ effect.target().shape, value - 1, value - 1 }); });
}

HRESULT KVEffect::get_DisplayName(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    QString name;
    // On failure the caller's string is set to null, so it holds no leftover value.
    const HRESULT hr = get(&name, [this](const KEzuEffect &effect) { return getEffectTargetDisplayName(m_effect.shape(), effect.target()); });
    *result = SUCCEEDED(hr) ? bstrFrom(name) : nullptr;
    return hr;
}

HRESULT KVEffect::get_Exit(ZavTriState *result)
{
    return get(result, [](const KEzuEffect &effect) { return triState(effect.kind() == KEzuEffect::Exit); });
}

HRESULT KVEffect::put_Exit(ZavTriState value)
{
    // Entrances and exits are paired by number, so the counterpart is the entry with the same
    // number in the other kind. An effect that already has the wanted kind is left alone. Other
    // kinds, and numbers without a counterpart, give E_FAIL.
    int32_t number = 0, kind = 0;
    HRESULT hr = get_EffectType(&number);
    if (SUCCEEDED(hr))
        hr = get(&kind, [](const KEzuEffect &effect) { return effect.kind(); });
    // Any value but zavTrue asks for an entrance.
    const int wanted = value == oldapi::zavTrue ? KEzuEffect::Exit : KEzuEffect::Entrance;
    if (FAILED(hr) || kind == wanted)
        return hr;
    const EffectCatalogueEntry *preset = kind == KEzuEffect::Entrance || kind == KEzuEffect::Exit ? findEffectCatalogueEntry(wanted, number) : nullptr;
    if (!preset)
        return E_FAIL;
    return set("put_Exit", int32_t(value), [preset](KEzuEffect &effect) {
        // Has to be read before changePreset, since it describes the effect under its old preset.
        // Setting it again afterwards carries the chosen direction over to the counterpart.
        const int variant = variantOf(effect);
        changePreset(&effect, *preset);
        setVariant(&effect, variant);
    });
}

HRESULT KVEffect::get_Behaviors(vynoldapi::AnimationBehaviors **result)
{
    return createBehaviors(this, m_effect, result);
}

HRESULT KVEffect::get_EffectInformation(vynoldapi::EffectInformation **result)
{
    return makeEffectObject<KVEffectInformation>(this, m_effect, result);
}

// ---- Its times ----

HRESULT KVTiming::get_Duration(float *result)
{
    // An effect without a fixed end is reported as one of two special values, depending on whether
    // the next click or the end of the slide stops it. put_Duration takes the same two values.
    return get(result, [](const KEzuEffect &effect) {
        const int open = effect.endsWithNextClick() ? KEzuEffect::UntilNextClick : KEzuEffect::UntilSlideEnds;
        return effect.lastsOn() || effect.markup().child("p:cTn")->is("dur", "indefinite") ? open : effect.duration() / MsPerSecond;
    });
}

HRESULT KVTiming::put_Duration(float value)
{
    // The range takes in both special values and fractions next to them. int() drops the fraction,
    // and only a result equal to UntilNextClick lasts until the next click; the rest lasts until
    // the slide ends.
    if (value <= KEzuEffect::UntilSlideEnds && value > KEzuEffect::UntilNextClick - 1) {
        return m_effect.call(
            this, { name(), "put_Duration" },
            [value](KEzuOperation &, KEzuEffect &effect) {
                // Without an end a gradual change wouldn't get anywhere.
                SetColorMode(&effect, ColorMode::AtOnce);
                // Asked after the colour mode has changed, so it judges the effect in its new
                // state.
                if (!canLastOn(effect))
                    return E_INVALIDARG;
                effect.setLastsOn(int(value) == KEzuEffect::UntilNextClick);
                return S_OK;
            },
            value);
    }
    // Written as a negated comparison so that NaN is refused as well; value < 0 would let it
    // through. The other range checks on floats here work the same way.
    return !(value >= 0) ? E_INVALIDARG
                         : set("put_Duration", value, [value](KEzuEffect &effect) {
              // It is gradual again, as before it lasted on.
              if (effect.lastsOn())
                  SetColorMode(&effect, ColorMode::Gradually);
              effect.setDuration(double(value) * MsPerSecond);
          });
}

/// 0 for those of the slide, and for behaviours.
static unsigned triggerOf(const KEzuOperation &timing, const KEzuEffect &effect)
{
    // A negative index means that the effect is in no sequence, so the sequence number must not be
    // used then.
    const KEzuOperation::EffectPos place = timing.placeOf(effect.id());
    return place.index < 0 ? 0 : timing.sequences[size_t(place.sequence)].trigger;
}

HRESULT KVTiming::get_TriggerType(int32_t *result)
{
    constexpr int OnShapeClick = 4;
    return m_effect.read(result, [](const KEzuOperation &timing, const KEzuEffect &effect) {
        // The value 4 combines two facts: the sequence has a trigger shape, and the effect waits
        // for a click. Other starts are reported as they are, even in the sequence of a shape.
        const bool isOfShape = triggerOf(timing, effect);
        return isOfShape && effect.start() == KEzuEffect::OnClick ? OnShapeClick : int(effect.start());
    });
}

HRESULT KVTiming::put_TriggerType(int32_t value)
{
    constexpr int OnShapeClick = 4;
    return m_effect.call(
        this, { name(), "put_TriggerType" },
        [value](KEzuOperation &timing, KEzuEffect &effect) {
            // The trigger itself isn't changed here, so the kind of click has to fit the sequence:
            // OnClick is refused in a shape's sequence and 4 in the slide's. Use put_TriggerShape
            // to move an effect to a shape. An accepted 4 is stored as OnClick, since the sequence
            // already tells whose click it is.
            const bool isOfShape = triggerOf(timing, effect);
            if (value < KEzuEffect::OnClick || value > OnShapeClick || value == (isOfShape ? int(KEzuEffect::OnClick) : OnShapeClick))
                return E_INVALIDARG;
            effect.setStart(value == OnShapeClick ? KEzuEffect::OnClick : KEzuEffect::Start(value));
            return S_OK;
        },
        value);
}

HRESULT KVTiming::get_TriggerDelayTime(float *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.delay() / MsPerSecond; });
}

HRESULT KVTiming::put_TriggerDelayTime(float value)
{
    // The limit is in seconds and inclusive, as the conversion to milliseconds comes after the
    // check.
    constexpr float Longest = 32767;
    return !(value >= 0 && value <= Longest)
        ? E_INVALIDARG
        : set("put_TriggerDelayTime", value, [value](KEzuEffect &effect) { effect.setDelay(double(value) * MsPerSecond); });
}

HRESULT KVTiming::get_TriggerShape(vynoldapi::Shape **result)
{
    int32_t id = 0;
    // triggerOf gives the id of the shape, or 0 when the slide itself is clicked, and that ends as
    // E_FAIL. The slide is used only after a successful read.
    const HRESULT hr = m_effect.read(&id, triggerOf);
    drawing::AbstractShape *shape = SUCCEEDED(hr) && id ? m_effect.page.get()->getShapeTree()->find(unsigned(id)) : nullptr;
    return !result ? E_INVALIDARG : shape ? createShapeBeside(this, shape, result) : E_FAIL;
}

HRESULT KVTiming::put_TriggerShape(vynoldapi::Shape *value)
{
    const drawing::AbstractShape *shape = value ? getCoreShapeOfApiShape(value) : nullptr;
    ISlideBase *page = m_effect.page.get();
    // A behaviour has no place in a sequence, so it can't get a trigger of its own. As in
    // put_Shape, the shape must be the very one that the slide has under this id.
    if (m_effect.behaviour || !shape || !page || page->getShapeTree()->find(shape->id()) != shape)
        return E_INVALIDARG;
    const unsigned trigger = shape->id();
    return m_effect.call(
        this, { name(), "put_TriggerShape" },
        [trigger](KEzuOperation &timing, KEzuEffect &effect) {
            timing.setTriggerShape(effect.id(), trigger);
            return S_OK;
        },
        value);
}

HRESULT KVTiming::get_RepeatCount(int32_t *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.repeatCount(); });
}

HRESULT KVTiming::put_RepeatCount(int32_t value)
{
    // Negative numbers down to UntilNextClick are passed on for repeating without a fixed count; 0
    // and anything lower are refused.
    return value == 0 || value < KEzuEffect::UntilNextClick
        ? E_INVALIDARG
        : set("put_RepeatCount", value, [value](KEzuEffect &effect) { effect.setRepeatCount(value); });
}

HRESULT KVTiming::get_RepeatDuration(float *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.markup().child("p:cTn")->number("repeatDur") / MsPerSecond; });
}

HRESULT KVTiming::put_RepeatDuration(float value)
{
    return !(value >= 0) ? E_INVALIDARG : set("put_RepeatDuration", value, [value](KEzuEffect &effect) {
        // Stored as whole milliseconds, so 1.5 becomes "1500". For 0 a null string is passed
        // instead of the text "0".
        effect.markup().child("p:cTn")->set("repeatDur", value > 0 ? QString::number(qRound64(double(value) * MsPerSecond)) : QString());
    });
}

HRESULT KVTiming::get_Speed(float *result)
{
    // The same number as Duration, including the special values for effects without a fixed end.
    return get_Duration(result);
}

HRESULT KVTiming::put_Speed(float value)
{
    return put_Duration(value);
}

HRESULT KVTiming::get_Accelerate(float *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.acceleration(); });
}

/// Kept in thousandths.
static double partOfDuration(float value)
{
    // Rounding also removes the noise of the float: 0.1f is slightly more than 0.1 as a double,
    // but becomes 100 thousandths and so 0.1 again.
    return qRound(double(value) * 1000) / 1000.0;
}

HRESULT KVTiming::put_Accelerate(float value)
{
    // A share of the duration, from 0 to 1 inclusive.
    return !(value >= 0 && value <= 1) ? E_INVALIDARG
                                       : set("put_Accelerate", value, [value](KEzuEffect &effect) { effect.setAcceleration(partOfDuration(value)); });
}

HRESULT KVTiming::get_Decelerate(float *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.deceleration(); });
}

HRESULT KVTiming::put_Decelerate(float value)
{
    return !(value >= 0 && value <= 1) ? E_INVALIDARG
                                       : set("put_Decelerate", value, [value](KEzuEffect &effect) { effect.setDeceleration(partOfDuration(value)); });
}

HRESULT KVTiming::get_AutoReverse(ZavTriState *result)
{
    return get(result, [](const KEzuEffect &effect) { return triState(effect.turnsBack()); });
}

HRESULT KVTiming::put_AutoReverse(ZavTriState value)
{
    // wantedState gets the present state too, so the value can be resolved against it.
    return set("put_AutoReverse", int32_t(value), [value](KEzuEffect &effect) { effect.setTurnsBack(wantedState(value, effect.turnsBack())); });
}

// Half of the duration, used for a smooth start as well as a smooth end. The getters only ask
// whether the share is above 0, so an acceleration of 0.2 also counts as smooth, and switching
// SmoothStart on replaces it by 0.5.
constexpr double Smooth = 0.5;

HRESULT KVTiming::get_SmoothStart(ZavTriState *result)
{
    return get(result, [](const KEzuEffect &effect) { return triState(effect.acceleration() > 0); });
}

HRESULT KVTiming::put_SmoothStart(ZavTriState value)
{
    return set("put_SmoothStart", int32_t(value),
        [value](KEzuEffect &effect) { effect.setAcceleration(wantedState(value, effect.acceleration() > 0) ? Smooth : 0); });
}

HRESULT KVTiming::get_SmoothEnd(ZavTriState *result)
{
    return get(result, [](const KEzuEffect &effect) { return triState(effect.deceleration() > 0); });
}

HRESULT KVTiming::put_SmoothEnd(ZavTriState value)
{
    return set("put_SmoothEnd", int32_t(value),
        [value](KEzuEffect &effect) { effect.setDeceleration(wantedState(value, effect.deceleration() > 0) ? Smooth : 0); });
}

HRESULT KVTiming::get_RewindAtEnd(ZavTriState *result)
{
    return get(result, [](const KEzuEffect &effect) { return triState(effect.rewinds()); });
}

HRESULT KVTiming::put_RewindAtEnd(ZavTriState value)
{
    return set("put_RewindAtEnd", int32_t(value), [value](KEzuEffect &effect) { effect.setRewinds(wantedState(value, effect.rewinds())); });
}

// The order is part of the interface: the number for callers is the index plus 1. Setting 2 writes
// "whenNotActive", which get_Restart finds at index 1 and reports as 2.
constexpr const char *kRestarts[] = { "always", "whenNotActive", "never" };

HRESULT KVTiming::get_Restart(int32_t *result)
{
    return get(result, [](const KEzuEffect &effect) {
        const MarkupElement &time = *effect.markup().child("p:cTn");
        for (int i = 0; i < 3; ++i) {
            if (time.is("restart", kRestarts[i]))
                return i + 1;
        }
        // A missing or unknown attribute counts as "always".
        return 1;
    });
}

HRESULT KVTiming::put_Restart(int32_t value)
{
    return value < 1 || value > 3 ? E_INVALIDARG : set("put_Restart", value, [value](KEzuEffect &effect) {
        effect.markup().child("p:cTn")->set("restart", kRestarts[value - 1]);
    });
}

// ---- What its preset leaves open ----

/// Others keep any number that they are told.
static bool knowsDirections(const KEzuEffect &effect)
{
    constexpr int Appear = 1;
    // Appear counts as well, even with no variants listed. The getter and the setter of Direction
    // both have to ask this, so that a number is read back in the way it was written.
    const EffectCatalogueEntry *preset = presetOf(effect);
    return preset && (!preset->variants.empty() || preset->number == Appear);
}

HRESULT KVEffectParameters::get_Direction(int32_t *result)
{
    return get(result, [](const KEzuEffect &effect) { return knowsDirections(effect) ? variantOf(effect) : effect.variant(); });
}

HRESULT KVEffectParameters::put_Direction(int32_t value)
{
    return m_effect.call(
        this, { name(), "put_Direction" },
        [value](KEzuOperation &, KEzuEffect &effect) {
            // For Checkerboard 18 is taken as another number for 16, so both choose the same
            // variant; other presets get 18 unchanged. presetOf can't be null at this point,
            // because knowsDirections has already found a preset.
            constexpr int Checkerboard = 5, Across = 16, AcrossToo = 18;
            if (!knowsDirections(effect)) {
                effect.markup().child("p:cTn")->set("presetSubtype", value);
                return S_OK;
            }
            return setVariant(&effect, presetOf(effect)->number == Checkerboard && value == AcrossToo ? Across : value) ? S_OK : E_FAIL;
        },
        value);
}

static EffectCatalogueEntry::Option optionOf(const KEzuEffect &effect)
{
    const EffectCatalogueEntry *preset = presetOf(effect);
    return preset ? preset->option : EffectCatalogueEntry::NoOption;
}

HRESULT KVEffectParameters::get_Amount(float *result)
{
    // Reads whichever option the preset has, so get_Size can share it. The setters are stricter:
    // put_Amount takes angles and opacities, put_Size takes sizes and font sizes.
    return get(result, [](const KEzuEffect &effect) { return effectAmount(effect, optionOf(effect)); });
}

HRESULT KVEffectParameters::put_Amount(float value)
{
    return m_effect.call(
        this, { name(), "put_Amount" },
        [value](KEzuOperation &, KEzuEffect &effect) {
            const EffectCatalogueEntry::Option option = optionOf(effect);
            // Negative amounts pass, but NaN and infinity don't. The option is known only from the
            // effect, so the check is made inside the call.
            if (!std::isfinite(value) || (option != EffectCatalogueEntry::Angle && option != EffectCatalogueEntry::Opacity))
                return E_FAIL;
            setEffectAmount(&effect, option, double(value));
            return S_OK;
        },
        value);
}

HRESULT KVEffectParameters::get_Size(float *result)
{
    return get_Amount(result);
}

HRESULT KVEffectParameters::put_Size(float value)
{
    return m_effect.call(
        this, { name(), "put_Size" },
        [value](KEzuOperation &, KEzuEffect &effect) {
            const EffectCatalogueEntry::Option option = optionOf(effect);
            // The comparison already refuses negative numbers and NaN; isfinite is still needed
            // for infinity.
            if (!(value >= 0) || !std::isfinite(value) || (option != EffectCatalogueEntry::Size && option != EffectCatalogueEntry::FontSize))
                return E_FAIL;
            setEffectAmount(&effect, option, double(value));
            return S_OK;
        },
        value);
}

HRESULT KVEffectParameters::get_Relative(ZavTriState *result)
{
    return get(result, [](const KEzuEffect &effect) {
        // Only a motion marked "fixed" isn't relative. An effect without a motion path answers
        // true.
        const MarkupElement *motion = effect.markup().find("p:animMotion");
        return triState(!motion || !motion->is("pathEditMode", "fixed"));
    });
}

HRESULT KVEffectParameters::put_Relative(ZavTriState value)
{
    return set("put_Relative", int32_t(value), [value](KEzuEffect &effect) {
        // Any value but 0 means relative. Without a motion path there is nothing to mark, and the
        // effect stays as it is.
        if (MarkupElement *motion = effect.markup().find("p:animMotion"))
            motion->set("pathEditMode", value != 0 ? "relative" : "fixed");
    });
}

HRESULT KVEffectParameters::get_FontName(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    QString family;
    const HRESULT hr = get(&family, [](const KEzuEffect &effect) { return effectFont(effect); });
    *result = SUCCEEDED(hr) ? bstrFrom(family) : nullptr;
    return hr;
}

HRESULT KVEffectParameters::put_FontName(BSTR value)
{
    const QString family = bstrToQString(value);
    return m_effect.call(
        this, { name(), "put_FontName" },
        [&](KEzuOperation &, KEzuEffect &effect) {
            // The font can be set only where the preset has a font as its option; other effects
            // are left unchanged and give E_FAIL.
            if (optionOf(effect) != EffectCatalogueEntry::Font)
                return E_FAIL;
            setEffectFont(&effect, family);
            return S_OK;
        },
        value);
}

// ---- What else happens ----

HRESULT KVEffectInformation::get_AfterEffect(int32_t *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.afterEffect(); });
}

static ZavTriState buildFlag(const KEzuOperation &timing, const KEzuEffect &effect, const char *flag)
{
    // These flags belong to the build entry in the timing and not to the effect, which is why the
    // callers use read and not get. No entry means false.
    const MarkupElement *build = timing.build(effect);
    return triState(build && build->isOn(flag));
}

HRESULT KVEffectInformation::get_AnimateBackground(ZavTriState *result)
{
    return m_effect.read(result, [](const KEzuOperation &timing, const KEzuEffect &effect) { return buildFlag(timing, effect, "animBg"); });
}

HRESULT KVEffectInformation::get_AnimateInReverse(ZavTriState *result)
{
    return m_effect.read(result, [](const KEzuOperation &timing, const KEzuEffect &effect) { return buildFlag(timing, effect, "rev"); });
}

HRESULT KVEffectInformation::get_BuildLevel(int32_t *result)
{
    return m_effect.read(result, [](const KEzuOperation &timing, const KEzuEffect &effect) { return int(textBuild(timing, effect)); });
}

HRESULT KVEffectInformation::get_Dim(vynoldapi::ColorFormat **result)
{
    return createDimColor(this, m_effect, result);
}

HRESULT KVEffectInformation::get_SoundEffect(vynoldapi::SoundEffect **result)
{
    // The sound object takes a list, so a single effect goes in as a list of one.
    return createEffectSound(this, { m_effect }, result);
}

HRESULT KVEffectInformation::get_TextUnitEffect(int32_t *result)
{
    return get(result, [](const KEzuEffect &effect) { return effect.textUnit(); });
}

HRESULT KVEffectInformation::put_TextUnitEffect(int32_t value)
{
    // Relies on the order of the enumeration: AllAtOnce is its lowest accepted value and ByWord
    // its highest.
    if (value < KEzuEffect::AllAtOnce || value > KEzuEffect::ByWord)
        return E_INVALIDARG;
    return m_effect.call(
        this, { name(), "put_TextUnitEffect" },
        [value](KEzuOperation &timing, KEzuEffect &effect) {
            SetTextUnitOnParagraph(&timing, effect.id(), KEzuEffect::TextUnit(value));
            return S_OK;
        },
        value);
}

HRESULT KVEffectInformation::get_TextUnitDelay(float *result)
{
    return get(result, [](const KEzuEffect &effect) {
        // The delay is either a time or a plain number. A time of 500 ms is returned as 0.5, the
        // other kind as it is stored.
        const TextDelay delay = textDelay(effect);
        return delay.isTime ? delay.value / MsPerSecond : delay.value;
    });
}

HRESULT KVEffectInformation::put_TextUnitDelay(float value)
{
    return !(value >= 0) ? E_INVALIDARG : set("put_TextUnitDelay", value, [value](KEzuEffect &effect) {
        // The usual delay of the effect decides how the number is meant: 0.5 is stored as 500 if
        // that is a time, else as 0.5. Text that comes all at once has no delay between units, so
        // the value is then ignored without an error.
        if (effect.textUnit() != KEzuEffect::AllAtOnce)
            setTextDelay(&effect, usualTextDelay(effect).isTime ? double(value) * MsPerSecond : double(value));
    });
}

// ---- Sounds ----

void KVSoundEffect2::init(IKCoreObject *parent, std::vector<EffectRef> effects)
{
    m_effects = std::move(effects);
    _Create(parent->GetApplication(), parent);
}

HRESULT createEffectSound(IKCoreObject *parent, std::vector<EffectRef> effects, vynoldapi::SoundEffect **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *sound = zbase::KComObject<KVSoundEffect2>::create();
    sound->init(parent, std::move(effects));
    *out = sound;
    return S_OK;
}

template <class T> HRESULT KVSoundEffect2::setSound(const char *method, const KEzuSoundEffect &sound, const T &value)
{
    // The slide and document of the first effect serve for all, so the effects must belong to one
    // slide.
    ISlideBase *page = m_effects.empty() ? nullptr : m_effects.front().page.get();
    if (!page)
        return E_FAIL;
    return apiCall(
        this, m_effects.front().page.document(), { "KVSoundEffect", method },
        [&] {
            // All effects are changed in one operation and stored once at the end. If one of them
            // can't be found, the function returns before store, so none of the changes is kept.
            KEzuOperation timing(page);
            for (const EffectRef &effect : m_effects) {
                if (KEzuEffect *own = timing.find(effect.id))
                    timing.setSound(*own, sound);
                else
                    return E_FAIL;
            }
            return timing.store();
        },
        value);
}

HRESULT KVSoundEffect2::get_Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    QString name;
    for (const EffectRef &effect : m_effects) {
        KEzuSoundEffect sound;
        effect.read(&sound, [](const KEzuOperation &timing, const KEzuEffect &own) { return timing.soundOf(own); });
        // A common name needs a sound that plays on each effect; the first one without it ends the
        // search with E_FAIL.
        if (sound.kind != KEzuSoundEffect::Plays)
            return E_FAIL;
        // The first effect sets the name, and it is kept only while the following ones have the
        // same.
        name = &effect == &m_effects.front() || name == sound.name ? sound.name : QStringLiteral("");
    }
    *result = m_effects.empty() ? nullptr : bstrFrom(name);
    return m_effects.empty() ? E_FAIL : S_OK;
}

HRESULT KVSoundEffect2::put_Name(BSTR value)
{
    ISlideBase *page = m_effects.empty() ? nullptr : m_effects.front().page.get();
    // A name that the presentation knows selects that sound. Otherwise the sound of the first
    // effect is taken under the new name and given to all effects; if that one plays nothing, the
    // call succeeds without a change.
    std::optional<KEzuSoundEffect> sound = page ? soundOfName(page->getPresentation(), bstrToQString(value)) : std::nullopt;
    if (!sound && page) { // the one that it has gets another name
        sound.emplace();
        m_effects.front().read(&*sound, [](const KEzuOperation &timing, const KEzuEffect &own) { return timing.soundOf(own); });
        if (sound->kind != KEzuSoundEffect::Plays)
            return S_OK;
        sound->name = bstrToQString(value);
    }
    return sound ? setSound("put_Name", *sound, value) : E_FAIL;
}

HRESULT KVSoundEffect2::get_Type(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = KEzuSoundEffect::None;
    // The first effect sets the answer, and the first that differs makes it Mixed and ends the
    // loop. An empty list keeps None, and a failed read is returned at once.
    for (const EffectRef &effect : m_effects) {
        int32_t own = 0;
        const HRESULT hr = effect.read(&own, [](const KEzuOperation &timing, const KEzuEffect &one) { return timing.soundOf(one).kind; });
        if (FAILED(hr))
            return hr;
        constexpr int Mixed = -2;
        *result = &effect == &m_effects.front() || own == *result ? own : Mixed;
        if (*result == Mixed)
            break;
    }
    return S_OK;
}

HRESULT KVSoundEffect2::put_Type(int32_t value)
{
    KEzuSoundEffect sound;
    // The sound is chosen before any effect is touched, so a refused value leaves them all as they
    // were. ImportFromFile does the same with a file name.
    const HRESULT hr = chooseSound(value, &sound);
    return FAILED(hr) ? hr : setSound("put_Type", sound, value);
}

HRESULT KVSoundEffect2::ImportFromFile(BSTR fileName)
{
    KEzuSoundEffect sound;
    const HRESULT hr = chooseSound(bstrToQString(fileName), &sound);
    return FAILED(hr) ? hr : setSound("ImportFromFile", sound, fileName);
}
