/*
 * Lets scripts walk and edit the animations of one page. A time line hands out the main sequence,
 * whose trigger is 0, and a list of the sequences that begin with a click on a shape. These
 * objects hold no effects: a KVSequence keeps a page, a trigger and perhaps a time node id, and
 * looks its data up in the page's timing on each call. Edits work on a KEzuOperation, and the
 * effect that a script gets back is created only after the edit has succeeded. A sequence added by
 * a script has no shape at first and takes that of the first effect put into it.
 */
#include "vyn/automation/animation/time_line.h"

#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/shapes/shape_tree.h"

#include <cmath>

using oldapi::ZavTriState;

HRESULT createTimeLine(IKCoreObject *parent, const PageRefs &pages, vynoldapi::TimeLine **out)
{
    // A time line belongs to exactly one page, so a range of several slides fails.
    if (!out || pages.size() != 1 || !pages.front().get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *line = zbase::KComObject<KVTimeLine>::create();
    line->init(parent, pages.front());
    *out = line;
    return S_OK;
}

// Gives 0 when the sequence has no time node, the same value that KVSequence takes as "no
// particular node".
static int nodeOf(const KEzuSequence &sequence)
{
    const MarkupElement *time = sequence.markup.child("p:cTn");
    return time ? int(time->number("id")) : 0;
}

static HRESULT createSequence(IKCoreObject *parent, const PageRef &page, unsigned trigger, vynoldapi::Sequence **out, int node = 0)
{
    auto *sequence = zbase::KComObject<KVSequence>::create();
    sequence->init(parent, page, trigger, node);
    *out = sequence;
    return S_OK;
}

// ---- The line ----

void KVTimeLine::init(IKCoreObject *parent, const PageRef &page)
{
    m_page = page;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVTimeLine::get_MainSequence(vynoldapi::Sequence **result)
{
    return !result ? E_INVALIDARG : m_page.get() ? createSequence(this, m_page, 0, result) : E_FAIL;
}

HRESULT KVTimeLine::get_InteractiveSequences(vynoldapi::Sequences **result)
{
    if (!result || !m_page.get())
        return result ? E_FAIL : E_INVALIDARG;
    auto *sequences = zbase::KComObject<KVSequences>::create();
    sequences->init(this, m_page);
    *result = sequences;
    return S_OK;
}

// ---- Those of shapes ----

void KVSequences::init(IKCoreObject *parent, const PageRef &page)
{
    m_page = page;
    _Create(parent->GetApplication(), parent);
}

void KVSequences::forgetFilled()
{
    // The cast holds because m_added is filled only from createSequence, which makes KVSequence
    // objects.
    const auto isFilled = [](const zbase::tv_stdptr<vynoldapi::Sequence> &own) { return !static_cast<KVSequence *>(own.get())->waitsForShape(); };
    // Once AddEffect has given such a sequence a shape, it is found in the page's timing. Keeping
    // it here as well would count it twice.
    m_added.erase(std::remove_if(m_added.begin(), m_added.end(), isFilled), m_added.end());
}

HRESULT KVSequences::get_Count(int32_t *result)
{
    forgetFilled();
    // The main sequence is part of the timing's list but not of this one, hence the -1. With the
    // main one, two of shapes and one still waiting, the count is 3 - 1 + 1 = 3.
    return m_page.get() ? answer(result, timingOf(m_page.get())->sequences.size() - 1 + m_added.size()) : E_FAIL;
}

HRESULT KVSequences::Item(int32_t index, vynoldapi::Sequence **result)
{
    int32_t count = 0;
    const HRESULT hr = get_Count(&count);
    if (FAILED(hr) || !result || index < 0 || index >= count)
        return FAILED(hr) ? hr : E_INVALIDARG;
    // Skips the main sequence at place 0. With three stored sequences and one waiting, index 1 is
    // place 2 and comes from the timing, while index 2 is place 3 and gives m_added[0]. The
    // waiting object itself is handed out with a reference added, so that an effect put into it is
    // noticed by forgetFilled.
    const size_t place = size_t(index) + 1;
    const auto timing = timingOf(m_page.get());
    if (place < timing->sequences.size())
        return createSequence(GetParent(), m_page, timing->sequences[place].trigger, result, nodeOf(timing->sequences[place]));
    *result = m_added[place - timing->sequences.size()].get();
    (*result)->AddRef();
    return S_OK;
}

HRESULT KVSequences::Add(int32_t index, vynoldapi::Sequence **result)
{
    int32_t count = 0;
    const HRESULT hr = result ? get_Count(&count) : E_INVALIDARG;
    if (FAILED(hr))
        return hr;
    // Nothing is written to the page yet. The sequence enters the timing when AddEffect gives it a
    // shape.
    createSequence(GetParent(), m_page, KVSequence::OfNextShape, result);
    if (index <= count)
        m_added.emplace_back(*result);
    return S_OK;
}

HRESULT KVSequences::makeItem(int index, IKCoreObject **out)
{
    // Stays null when Item fails, so out is always set.
    vynoldapi::Sequence *sequence = nullptr;
    const HRESULT hr = Item(index, &sequence);
    *out = sequence;
    return hr;
}

// ---- One sequence ----

void KVSequence::init(IKCoreObject *parent, const PageRef &page, unsigned trigger, int node)
{
    m_page = page;
    m_trigger = trigger;
    m_node = node;
    _Create(parent->GetApplication(), parent);
}

const KEzuSequence *KVSequence::find(const KEzuOperation &timing) const
{
    // A node id narrows the match where several sequences begin with the same shape; without one
    // the first with the trigger is taken. The pointer leads into the timing passed in and must
    // not outlive it.
    for (const KEzuSequence &sequence : timing.sequences) {
        if (sequence.trigger == m_trigger && (!m_node || nodeOf(sequence) == m_node))
            return &sequence;
    }
    return nullptr;
}

int KVSequence::ensureIn(KEzuOperation &timing) const
{
    // A node that is no longer there falls back to the trigger, just as when no node is known.
    const KEzuSequence *own = m_node ? find(timing) : nullptr;
    return int((own ? own : &timing.getOrCreateTriggerSequence(m_trigger)) - timing.sequences.data());
}

HRESULT KVSequence::get_Count(int32_t *result)
{
    if (!m_page.get())
        return E_FAIL;
    const auto timing = timingOf(m_page.get());
    const KEzuSequence *sequence = find(*timing);
    // A sequence that is not in the timing yet is simply empty, not an error.
    return answer(result, sequence ? sequence->effects.size() : 0);
}

HRESULT KVSequence::Item(int32_t index, vynoldapi::Effect **result)
{
    if (!result || !m_page.get())
        return result ? E_FAIL : E_INVALIDARG;
    // Held in a local because the sequence pointer below leads into it.
    const auto timing = timingOf(m_page.get());
    const KEzuSequence *sequence = find(*timing);
    // Effects count from 1, unlike the sequences in KVSequences, which count from 0.
    if (!sequence || index < 1 || index > int(sequence->effects.size()))
        return E_INVALIDARG;
    return createEffect(GetParent(), { m_page, sequence->effects[size_t(index) - 1].id() }, result);
}

/// Which preset a number means; those of coming and going count alike.
static const EffectCatalogueEntry *presetOfScripts(int number, bool isExit)
{
    constexpr int FirstEmphasis = 54, Appear = 1;
    // Numbers below 54 are entrances or, with isExit, exits of the same number; 0 stands for
    // Appear. So 0 with isExit looks up exit 1. DynamicNumberEffect is looked up as an entrance
    // even when isExit is set.
    if (number < FirstEmphasis || number == DynamicNumberEffect)
        return findEffectCatalogueEntry(isExit && number != DynamicNumberEffect ? KEzuEffect::Exit : KEzuEffect::Entrance, number ? number : Appear);
    // From here on isExit has no say, and the first kind that knows the number wins.
    for (const int kind : { KEzuEffect::Emphasis, KEzuEffect::Media, KEzuEffect::MotionPath }) {
        if (const EffectCatalogueEntry *preset = findEffectCatalogueEntry(kind, number))
            return preset;
    }
    return nullptr;
}

constexpr int DeepestLevel = 10; ///< of texts that move by paragraphs

HRESULT KVSequence::AddEffect(vynoldapi::Shape *object, int32_t effectId, int32_t level, int32_t trigger, ZavTriState exit, int32_t index,
    vynoldapi::Effect **result)
{
    // The order matters: scripts pass these as 0 to 4, and the range check below relies on
    // OnShapeClick being the last.
    enum Trigger { Unsaid, OnClick, WithPrevious, AfterPrevious, OnShapeClick };
    if (!object || !result)
        return E_INVALIDARG;
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(object);
    if (!shape || !m_page.get())
        return E_FAIL;
    const EffectCatalogueEntry *preset = presetOfScripts(effectId, exit != 0);
    const bool isMain = m_trigger == 0;
    // The main sequence cannot start on a shape click, nor one of a shape on a slide click.
    // Comparing the found shape with the given one refuses a shape from another page that happens
    // to have the same id.
    if (!preset || level < 0 || level > DeepestLevel || trigger < 0 || trigger > OnShapeClick || (isMain && trigger == OnShapeClick) || (!isMain && trigger == OnClick)
        || m_page.get()->getShapeTree()->find(shape->id()) != shape)
        return E_INVALIDARG;
    int id = 0;
    const bool isMedium = preset->kind == KEzuEffect::Media && shape->hasMedia();
    // Worked out before the edit begins; needed only when a media effect meets a shape that has
    // media.
    const double length = isMedium ? playedLengthOf(shape) : 0;
    const HRESULT hr = apiCall(
        this, m_page.document(), { "KVSequence", "AddEffect" },
        [&] {
            // A sequence outside the main one follows the shape of its newest effect. This is
            // where one made by Add gets its trigger, and where an existing one moves to another
            // shape. The old node id belongs to the former trigger and has to go, or ensureIn
            // would look for the wrong pair.
            if (!isMain && m_trigger != shape->id()) {
                m_trigger = shape->id();
                m_node = 0;
            }
            KEzuOperation timing(m_page.get());
            const int sequence = ensureIn(timing);
            // Scripts count places from 1: index 3 becomes 2, and 0 or less becomes -1, which
            // names no place.
            const auto ids = addPreset(&timing, shape, *preset, TextBuild(level), sequence, index > 0 ? index - 1 : -1);
            if (ids.empty())
                return E_FAIL;
            // A text level can yield several effects; the script gets the first, and only that one
            // has its start set below.
            id = ids.front();
            if (isMedium)
                setMediaLength(timing, shape->id(), length);
            // These two are cast straight to KEzuEffect::Start, so the numbers of both enums have
            // to agree. Anything else, also Unsaid and OnShapeClick, becomes OnClick within its
            // sequence.
            if (trigger == WithPrevious || trigger == AfterPrevious)
                timing.find(id)->setStart(KEzuEffect::Start(trigger));
            else
                timing.find(id)->setStart(KEzuEffect::OnClick);
            const HRESULT stored = timing.store();
            // The node id is taken from the timing as stored, found through the new effect. It
            // lets this object find its own sequence again among several of the same shape. The
            // main one needs no id, and after a failed store there is none to keep.
            const auto now = timingOf(m_page.get());
            m_node = isMain || FAILED(stored) ? 0 : nodeOf(now->sequences[size_t(now->placeOf(id).sequence)]);
            return stored;
        },
        object, effectId, level, trigger, int32_t(exit), index);
    return FAILED(hr) ? hr : createEffect(GetParent(), { m_page, id }, result);
}

HRESULT KVSequence::Clone(vynoldapi::Effect *effect, int32_t index, vynoldapi::Effect **result)
{
    // The effect must lie on the same page. A sequence still waiting for a shape cannot take a
    // copy, since only AddEffect gives it one.
    const EffectRef *source = effectBehind(effect);
    if (!source || !result || m_trigger == OfNextShape || source->page.get() != m_page.get())
        return E_INVALIDARG;
    int id = 0;
    const HRESULT hr = source->call(
        this, { "KVSequence", "Clone" },
        [&](KEzuOperation &timing, KEzuEffect &own) {
            KEzuEffect copy = own;
            // Of a group of its own, or changing one text build would take the other effect along.
            if (const MarkupElement *build = std::as_const(timing).build(own)) {
                // Copied before ensureBuild, which may add to the very timing that build points
                // into.
                MarkupElement kept = *build;
                copy.setGroup(timing.freeGroup(own.target().shape));
                // grpId is what ties a build to its effects, so it has to carry the new group of
                // the copy.
                kept.set("grpId", copy.group());
                timing.ensureBuild(copy) = std::move(kept);
            }
            const int sequence = ensureIn(timing);
            id = timing.insert(std::move(copy), sequence, index > 0 ? index - 1 : -1).id();
            return S_OK;
        },
        effect, index);
    return FAILED(hr) ? hr : createEffect(GetParent(), { m_page, id }, result);
}

// Common frame of the Convert methods: it checks the effect, runs edit on its page's timing and
// wraps the outcome. The effect has to be on this page, but is not checked to be in this sequence.
template <class Edit, class... Arguments>
HRESULT KVSequence::convert(const char *method, vynoldapi::Effect *effect, vynoldapi::Effect **result, Edit &&edit, const Arguments &...arguments)
{
    const EffectRef *source = effectBehind(effect);
    if (!source || !result || source->page.get() != m_page.get())
        return E_INVALIDARG;
    // Starts as the given effect; an edit that replaces the effect writes the new id here, and the
    // others leave it alone.
    int id = source->id;
    const HRESULT hr = source->call(
        this, { "KVSequence", method }, [&](KEzuOperation &timing, KEzuEffect &own) { return edit(timing, own, &id); }, effect, arguments...);
    return FAILED(hr) ? hr : createEffect(GetParent(), { source->page, id }, result);
}

HRESULT KVSequence::ConvertToBuildLevel(vynoldapi::Effect *effect, int32_t level, vynoldapi::Effect **result)
{
    if (level < 0 || level > DeepestLevel)
        return E_INVALIDARG;
    return convert(
        "ConvertToBuildLevel", effect, result,
        [&](KEzuOperation &timing, KEzuEffect &own, int *id) {
            const EffectRef ref { m_page, own.id() };
            drawing::AbstractShape *shape = ref.shape();
            if (!shape)
                return E_FAIL;
            // The effect may be replaced by one for each paragraph, so the first of the resulting
            // ids is what the caller gets.
            const auto ids = applyBuildLevel(&timing, own.id(), shape, TextBuild(level));
            *id = ids.empty() ? 0 : ids.front();
            return ids.empty() ? E_FAIL : S_OK;
        },
        level);
}

HRESULT KVSequence::ConvertToAfterEffect(
    vynoldapi::Effect *effect, int32_t after, int32_t dimColor, int32_t, vynoldapi::Effect **result)
{
    if (after < KEzuEffect::Stays || after > KEzuEffect::HidesOnNextClick)
        return E_INVALIDARG;
    return convert(
        "ConvertToAfterEffect", effect, result,
        [&](KEzuOperation &, KEzuEffect &own, int *) {
            // The number is a COLORREF with red in the lowest byte, so 255 is pure red.
            setAfterEffect(&own, KEzuEffect::AfterEffect(after), drawing::Color::fromCOLORREF(unsigned(dimColor)));
            return S_OK;
        },
        after, dimColor);
}

HRESULT KVSequence::ConvertToAnimateBackground(vynoldapi::Effect *effect, ZavTriState animateBackground, vynoldapi::Effect **result)
{
    return convert(
        "ConvertToAnimateBackground", effect, result,
        [&](KEzuOperation &timing, KEzuEffect &own, int *) {
            const EffectRef ref { m_page, own.id() };
            const drawing::AbstractShape *shape = ref.shape();
            // -2, the answer for mixed states, counts as off here.
            const bool isOn = animateBackground != 0 && animateBackground != -2;
            timing.ensureBuild(own).set("animBg", isOn ? QStringLiteral("1") : QString());
            // The build's attribute is set even when the shape cannot be found; the effects of the
            // background need the shape.
            if (shape)
                keepBackgroundEffects(&timing, shape, isOn);
            return S_OK;
        },
        int32_t(animateBackground));
}

HRESULT KVSequence::ConvertToAnimateInReverse(vynoldapi::Effect *effect, ZavTriState animateInReverse, vynoldapi::Effect **result)
{
    return convert(
        "ConvertToAnimateInReverse", effect, result,
        [&](KEzuOperation &timing, KEzuEffect &own, int *) {
            // The direction is set twice: on this effect, and through its id in the timing as a
            // whole.
            own.setTextRunsBackwards(animateInReverse != 0);
            setTextReversed(&timing, own.id(), animateInReverse != 0);
            return S_OK;
        },
        int32_t(animateInReverse));
}

HRESULT KVSequence::ConvertToTextUnitEffect(vynoldapi::Effect *effect, int32_t unit, float delay, vynoldapi::Effect **result)
{
    // NaN and infinity are refused here, since limiting the delay further down would not deal with
    // NaN.
    if (unit < KEzuEffect::AllAtOnce || unit > KEzuEffect::ByWord || !std::isfinite(delay))
        return E_INVALIDARG;
    return convert(
        "ConvertToTextUnitEffect", effect, result,
        [&](KEzuOperation &timing, KEzuEffect &own, int *) {
            constexpr double Longest = 10.24;
            SetTextUnitOnParagraph(&timing, own.id(), KEzuEffect::TextUnit(unit));
            // A delay of 0 leaves the present one alone, and text that comes all at once has none
            // to set. Others are limited to 0 to 10.24 first: 20 becomes 10.24, and -1 becomes 0.
            // The result is then multiplied by MsPerSecond if the effect's usual delay is a time,
            // and otherwise kept as it is.
            if (unit != KEzuEffect::AllAtOnce && delay != 0)
                setTextDelay(&own, qBound(0.0, double(delay), Longest) * (usualTextDelay(own).isTime ? MsPerSecond : 1));
            return S_OK;
        },
        unit, delay);
}
