/*
 * Gives scripts the older view of animation, in which a shape has a single effect: the first one
 * aimed at it in the front sequence. Getters that compare shapes go through read; setters go
 * through change, which edits one KEzuOperation, drops the shapes' other effects and stores once.
 * What only an effect can hold goes through set, which parks the edit in s_waiting while a shape
 * has no effect. put_EntryEffect and put_Animate make that first effect and then replay the parked
 * edits.
 */
#include "vyn/automation/animation/animation_settings.h"

#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_face.h"
#include "vyn/animation/presets/entry_effects.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/automation/animation/effect.h"
#include "vyn/automation/animation/play_settings.h"
#include "vyn/automation/shapes/formats/color_format.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>
#include <functional>
#include <memory>

using oldapi::ZavTriState;

// put_AfterEffect, put_TextLevelEffect and put_TextUnitEffect take this as no change, so a script
// can write back a mixed answer.
constexpr int Mixed = -2;

namespace {

// Looks in the front sequence alone and relies on there being one. The pointer leads into the
// timing and goes stale when effects are added or removed, which is why edits are handed ids
// instead.
const KEzuEffect *firstEffect(const KEzuOperation &timing, unsigned shape)
{
    for (const KEzuEffect &effect : timing.sequences.front().effects) {
        if (effect.target().shape == shape)
            return &effect;
    }
    return nullptr;
}

/// What scripts call it, and our number.
template <size_t N> int scriptValue(const std::pair<int, int> (&pairs)[N], int own, int missing)
{
    for (const auto &pair : pairs) {
        if (pair.second == own)
            return pair.first;
    }
    return missing;
}
template <size_t N> int ownValue(const std::pair<int, int> (&pairs)[N], int script, int missing)
{
    for (const auto &pair : pairs) {
        if (pair.first == script)
            return pair.second;
    }
    return missing;
}
constexpr std::pair<int, int> kAfterEffects[] = { { 0, KEzuEffect::Stays }, { 1, KEzuEffect::Hides }, { 2, KEzuEffect::Dims },
    { 3, KEzuEffect::HidesOnNextClick } };
// Script number first, ours second. Script levels lag ours by one because 16 takes our 1: our 3 is
// script level 2, and script level 5 is our 6.
constexpr std::pair<int, int> kLevels[] = { { 0, 0 }, { 16, 1 }, { 1, 2 }, { 2, 3 }, { 3, 4 }, { 4, 5 }, { 5, 6 } };
constexpr std::pair<int, int> kUnits[]
    = { { 0, KEzuEffect::AllAtOnce }, { 1, KEzuEffect::ByWord }, { 2, KEzuEffect::ByLetter } };

/// The effect and those that one text was taken apart into with it.
std::vector<int> madeWith(const KEzuOperation &timing, const KEzuEffect &first)
{
    // A group below 0 means none, so such an effect gives just its own id. Equal group numbers
    // count only on the same shape. Callers get ids, not pointers, and look each effect up again
    // while they edit.
    std::vector<int> ids;
    for (const KEzuEffect &effect : timing.sequences.front().effects) {
        const bool isOne = effect.target().shape == first.target().shape && first.group() >= 0 && effect.group() == first.group();
        if (isOne || effect.id() == first.id())
            ids.push_back(effect.id());
    }
    return ids;
}

// Goes through all sequences although the first effect is sought in the front one, so a shape
// animated only in a later sequence loses those effects. Media effects stay. The ids to keep are
// copied beforehand, since first points into a list that is erased from here.
void removeOtherEffects(KEzuOperation *timing, unsigned shape)
{
    const KEzuEffect *first = firstEffect(*timing, shape);
    const std::vector<int> kept = first ? madeWith(*timing, *first) : std::vector<int>();
    for (KEzuSequence &sequence : timing->sequences) {
        auto &effects = sequence.effects;
        const auto isOther = [&](const KEzuEffect &effect) {
            return effect.target().shape == shape && effect.kind() != KEzuEffect::Media && std::find(kept.begin(), kept.end(), effect.id()) == kept.end();
        };
        effects.erase(std::remove_if(effects.begin(), effects.end(), isOther), effects.end());
    }
}

using SettingEdit = std::function<void(KEzuOperation &, drawing::AbstractShape &, int effect)>;

/// Macros say how a shape comes in and let it come last, so settings wait for its first effect.
struct WaitingSetting {
    // Expires with the document. It is checked before page is compared, because the address of a
    // page that is gone may belong to another one by now.
    std::weak_ptr<const void> presentation;
    const ISlideBase *page;
    unsigned shape;
    SettingEdit edit;
};
// Shared by all settings objects, so what one of them parks is found when another one animates the
// shape.
std::vector<WaitingSetting> s_waiting;

/// They wait no longer.
std::vector<SettingEdit> takeWaiting(const ISlideBase *page, unsigned shape)
{
    std::vector<SettingEdit> found;
    // Decides and collects in one go, which works because std::remove_if asks exactly once about
    // an entry. Entries of closed documents are dropped along the way, whatever shape was asked
    // for.
    const auto isOver = [&](const WaitingSetting &one) {
        const bool isAlive = !one.presentation.expired(), isWanted = isAlive && one.page == page && one.shape == shape;
        if (isWanted)
            found.push_back(one.edit);
        return isWanted || !isAlive;
    };
    s_waiting.erase(std::remove_if(s_waiting.begin(), s_waiting.end(), isOver), s_waiting.end());
    return found;
}

void letWait(ISlideBase *page, unsigned shape, SettingEdit edit)
{
    s_waiting.push_back({ page->getPresentation()->documentLayer()->life(), page, shape, std::move(edit) });
}

// Call it once the shape has its effect: the edits leave the list either way, and without an
// effect they are lost. The first effect is sought again for each edit, as the edit before may
// have replaced it.
void applyWaiting(KEzuOperation *timing, const ISlideBase *page, drawing::AbstractShape &shape)
{
    for (const SettingEdit &edit : takeWaiting(page, shape.id())) {
        if (const KEzuEffect *first = firstEffect(*timing, shape.id()))
            edit(*timing, shape, first->id());
    }
}

/// The colours that shapes are dimmed to after their effects. What isn't dimmed answers with the usual one.
class DimColorTarget final : public FormatTarget {
public:
    /// effect: 0 for the first of each shape.
    DimColorTarget(const PageRef &page, const std::vector<unsigned> &shapes, int effect = 0)
        : m_page(page)
    {
        for (const unsigned shape : shapes)
            m_shapes.push_back({ &m_page, shape, effect });
    }
    // A visitor that answers false ends the round early, which still counts as read. False is kept
    // for a page that is gone.
    bool read(FormatReach, const Visit &visit) override
    {
        if (!m_page.get())
            return false;
        for (DimmedShape &shape : m_shapes) {
            if (!visit(shape))
                break;
        }
        return true;
    }
    AbstractModel *owner() override { return m_page.model(); }

private:
    // Points to the m_page of the target that holds it, so it can't outlive that target.
    struct DimmedShape final : FormatItem {
        DimmedShape(const PageRef *page, unsigned id, int effect)
            : page(page)
            , id(id)
            , effect(effect)
        {
        }
        // With an id it stays with that effect; with 0 it follows whatever effect is the shape's
        // first at the moment.
        const KEzuEffect *effectIn(const KEzuOperation &timing) const { return effect ? timing.find(effect) : firstEffect(timing, id); }
        drawing::Fill fill() override
        {
            const auto timing = timingOf(page->get());
            const KEzuEffect *own = effectIn(*timing);
            return drawing::Fill(own && own->afterEffect() == KEzuEffect::Dims ? dimColor(*own) : schemeColor("bg2"));
        }
        bool setFill(const drawing::Fill &fill) override
        {
            // Holds the colour by value, since it may run from s_waiting long after this call. It
            // dims the whole group, so that a text taken apart ends in one colour.
            const auto dim = [color = fill.color()](KEzuOperation &timing, drawing::AbstractShape &, int first) {
                for (const int own : madeWith(timing, *timing.find(first)))
                    setAfterEffect(timing.find(own), KEzuEffect::Dims, color);
            };
            KEzuOperation timing(page->get());
            if (const KEzuEffect *own = effectIn(timing)) {
                dim(timing, *host(), own->id());
                return SUCCEEDED(timing.store());
            }
            // A named effect that is gone won't come back, so this fails. Only the search for a
            // first effect can wait for one.
            if (effect)
                return false;
            letWait(page->get(), id, dim);
            return true;
        }
        drawing::AbstractShape *host() override { return page->get()->getShapeTree()->find(id); }

        const PageRef *page;
        const unsigned id;
        const int effect;
    };

    const PageRef m_page;
    std::vector<DimmedShape> m_shapes;
};

}

// Passes the id of the effect, so the colour stays with it even when it isn't the first of its
// shape.
HRESULT createDimColor(IKCoreObject *parent, const EffectRef &effect, vynoldapi::ColorFormat **out)
{
    const drawing::AbstractShape *shape = effect.shape();
    return !shape ? E_FAIL
                  : createColorFormat(parent, std::make_shared<DimColorTarget>(effect.page, std::vector<unsigned> { shape->id() }, effect.id),
                        drawing::ColorOfFill, nullptr, out);
}

HRESULT createAnimationSettings(IKCoreObject *parent, IKShapeRange *range, vynoldapi::AnimationSettings **out)
{
    if (!out || !range)
        return E_INVALIDARG;
    std::vector<unsigned> shapes;
    ISlideBase *slide = nullptr;
    LONG count = 0;
    range->GetShapeCount(&count);
    // Faces that are no AbstractShape are left out, and it fails if none remains. The page comes
    // from the last shape, so the shapes are taken to lie on one slide.
    for (LONG i = 0; i < count; ++i) {
        zbase::tv_stdptr<IKShape> face;
        range->GetShapeByIndex(i, face.put());
        auto *shape = dynamic_cast<drawing::AbstractShape *>(face.get());
        if (!shape)
            continue;
        shapes.push_back(shape->id());
        slide = getSlideBase(shape);
    }
    if (!slide)
        return E_FAIL;
    auto *settings = zbase::KComObject<KVAnimationSettings>::create();
    settings->init(parent, PageRef(slide), std::move(shapes));
    *out = settings;
    return S_OK;
}

void KVAnimationSettings::init(IKCoreObject *parent, const PageRef &page, std::vector<unsigned> shapes)
{
    m_page = page;
    m_shapes = std::move(shapes);
    _Create(parent->GetApplication(), parent);
}

template <class T, class Get> HRESULT KVAnimationSettings::read(T *result, Get &&get) const
{
    if (!result || !m_page.get())
        return result ? E_FAIL : E_INVALIDARG;
    // Answers are compared after the cast to T, and the first difference ends the loop: delays of
    // 1 and 2 seconds read as -2. A shape without an effect takes part too, with whatever get
    // makes of null.
    const auto timing = timingOf(m_page.get());
    bool isFirst = true;
    for (const unsigned shape : m_shapes) {
        const T own = T(get(*timing, firstEffect(*timing, shape)));
        if (!isFirst && own != *result) {
            *result = T(Mixed);
            return S_OK;
        }
        *result = own;
        isFirst = false;
    }
    return S_OK;
}

template <class T, class Edit> HRESULT KVAnimationSettings::change(const char *method, const T &value, Edit &&edit)
{
    return apiCall(
        this, m_page.document(), { "KVAnimationSettings", method },
        [&] {
            // One operation takes the edits of all shapes and is stored once at the end, so the
            // shapes change together.
            KEzuOperation timing(m_page.get());
            for (const unsigned id : m_shapes) {
                const KEzuEffect *first = firstEffect(timing, id);
                if (drawing::AbstractShape *shape = m_page.get()->getShapeTree()->find(id))
                    edit(timing, *shape, first ? first->id() : 0);
                // Comes after the edit, so that an effect which the edit has just made counts as
                // the first and is kept with its group.
                removeOtherEffects(&timing, id);
            }
            return timing.store();
        },
        value);
}

template <class T, class Edit> HRESULT KVAnimationSettings::set(const char *method, const T &value, Edit &&edit)
{
    // letWait keeps a copy of edit that may run after the setter has returned. So edit must hold
    // what it needs by value; a reference to a local of the setter would dangle.
    return change(method, value, [&](KEzuOperation &timing, drawing::AbstractShape &shape, int id) {
        if (id)
            edit(timing, shape, id);
        else
            letWait(m_page.get(), shape.id(), edit);
    });
}

template <class T, class Edit> HRESULT KVAnimationSettings::changeEffects(const char *method, const T &value, Edit &&edit)
{
    return set(method, value, [edit](KEzuOperation &timing, drawing::AbstractShape &, int id) {
        // The ids are listed before the first edit, and find is asked again for each, so no
        // pointer has to last from one edit to the next.
        for (const int effect : madeWith(timing, *timing.find(id)))
            edit(timing, *timing.find(effect));
    });
}

HRESULT KVAnimationSettings::get_DimColor(vynoldapi::ColorFormat **result)
{
    // Given the shapes and not their effects: the colour seeks the first effects whenever it is
    // used, and can be set before there are any.
    return m_shapes.empty() ? E_FAIL : createColorFormat(this, std::make_shared<DimColorTarget>(m_page, m_shapes), drawing::ColorOfFill, nullptr, result);
}

HRESULT KVAnimationSettings::get_SoundEffect(vynoldapi::SoundEffect **result)
{
    const auto timing = m_page.get() ? timingOf(m_page.get()) : nullptr;
    if (!timing || !result)
        return result ? E_FAIL : E_INVALIDARG;
    // Unlike the dim colour, the sound is tied to the effects that exist now. Shapes without one
    // add nothing, so the list may be empty.
    std::vector<EffectRef> effects;
    for (const unsigned shape : m_shapes) {
        const KEzuEffect *first = firstEffect(*timing, shape);
        for (const int id : first ? madeWith(*timing, *first) : std::vector<int>())
            effects.push_back({ m_page, id });
    }
    return createEffectSound(this, std::move(effects), result);
}

HRESULT KVAnimationSettings::get_EntryEffect(int32_t *result)
{
    return read(result, [](const KEzuOperation &, const KEzuEffect *effect) { return effect ? entryCodeOf(*effect) : 0; });
}

HRESULT KVAnimationSettings::put_EntryEffect(int32_t value)
{
    const EntryEffect *entry = findEntryEffect(value);
    // Unknown numbers are accepted without a change and without an error.
    if (!entry)
        return S_OK;
    // The preset of an entry effect has to be in the catalogue of entrances, since the result is
    // dereferenced here.
    const EffectCatalogueEntry &preset = *findEffectCatalogueEntry(KEzuEffect::Entrance, entry->preset);
    // Uses change and not set, because this is what gives a shape its first effect. The edit
    // therefore runs before the setter returns and may capture by reference.
    return change("put_EntryEffect", value, [&](KEzuOperation &timing, drawing::AbstractShape &shape, int id) {
        if (!id) {
            for (const int made : addPreset(&timing, &shape, preset))
                setEntryVariant(timing.find(made), *entry);
            // Last, since the parked settings need the effect made above.
            return applyWaiting(&timing, m_page.get(), shape);
        }
        for (const int effect : madeWith(timing, *timing.find(id))) {
            KEzuEffect *shown = timing.find(effect);
            // Read before the preset changes and put back afterwards, so that a text shown by
            // letter stays so under the new preset.
            const KEzuEffect::TextUnit unit = shown->textUnit();
            changePreset(shown, preset);
            setEntryVariant(shown, *entry);
            setTextUnit(shown, unit);
        }
    });
}

HRESULT KVAnimationSettings::get_AfterEffect(int32_t *result)
{
    return read(result, [](const KEzuOperation &, const KEzuEffect *effect) { return effect ? scriptValue(kAfterEffects, effect->afterEffect(), 0) : 0; });
}

HRESULT KVAnimationSettings::put_AfterEffect(int32_t value)
{
    if (value == Mixed)
        return S_OK;
    // Numbers that the table doesn't know become Stays. The effect's own dim colour is passed
    // along below, so choosing another after effect doesn't lose it.
    const auto after = KEzuEffect::AfterEffect(ownValue(kAfterEffects, value, KEzuEffect::Stays));
    return changeEffects("put_AfterEffect", value, [after](KEzuOperation &, KEzuEffect &effect) { effect.setAfterEffect(after, effect.dimColor()); });
}

HRESULT KVAnimationSettings::get_AnimationOrder(int32_t *result)
{
    if (!result || !m_page.get())
        return result ? E_FAIL : E_INVALIDARG;
    const auto timing = timingOf(m_page.get());
    std::vector<unsigned> before;
    // The order is one more than the number of other shapes with an entrance before this shape's
    // first effect, which may be of any kind. With entrances of shapes 4, 7, 4 and 9 in a row,
    // shape 9 answers 3, as shape 4 counts once.
    for (const KEzuEffect &effect : timing->sequences.front().effects) {
        const unsigned shape = effect.target().shape;
        const bool isOwn = std::find(m_shapes.begin(), m_shapes.end(), shape) != m_shapes.end();
        if (isOwn && m_shapes.size() > 1) {
            *result = -2; // each has its own
            return S_FALSE;
        }
        if (isOwn)
            return answer(result, before.size() + 1);
        if (effect.kind() == KEzuEffect::Entrance && std::find(before.begin(), before.end(), shape) == before.end())
            before.push_back(shape);
    }
    // Not animated in the front sequence: result stays as the caller had it.
    return S_FALSE;
}

HRESULT KVAnimationSettings::put_AnimationOrder(int32_t value)
{
    int32_t now = 0;
    const HRESULT hr = get_AnimationOrder(&now);
    // S_FALSE ends it here too. Past this point there is exactly one shape, and it has an effect
    // in the front sequence.
    if (hr != S_OK)
        return hr;
    return apiCall(
        this, m_page.document(), { "KVAnimationSettings", "put_AnimationOrder" },
        [&] {
            KEzuOperation timing(m_page.get());
            auto &effects = timing.sequences.front().effects;
            const unsigned own = m_shapes.front();
            const auto isOwn = [own](const KEzuEffect &effect) { return effect.target().shape == own; };
            std::vector<KEzuEffect> moved, rest;
            // All effects of the shape move as one block, and both parts keep their inner order.
            std::partition_copy(effects.begin(), effects.end(), std::back_inserter(moved), std::back_inserter(rest), isOwn);
            // Behind as many other shapes as there are to be before it.
            std::vector<unsigned> before;
            // Stops at the entrance of the first shape that has to come later. With others 4, 7,
            // 4, 9 and value 3, it counts 4 and 7, skips the second 4 and stops at 9, so the shape
            // becomes the third.
            auto place = rest.begin();
            const int count = int(effects.size());
            for (; place != rest.end(); ++place) {
                const unsigned shape = place->target().shape;
                if (place->kind() != KEzuEffect::Entrance || std::find(before.begin(), before.end(), shape) != before.end())
                    continue;
                if (int(before.size()) + 1 >= value)
                    break;
                before.push_back(shape);
            }
            // The limit is the number of effects, not of shapes, so a value between the two puts
            // the shape last. Only copies were changed so far, so a refusal leaves the timing as
            // it was.
            if (value < 1 || value > count)
                return E_INVALIDARG;
            rest.insert(place, moved.begin(), moved.end());
            effects = std::move(rest);
            return timing.store();
        },
        value);
}

enum AdvanceMode { OnClick = 1, OnTime = 2 };

HRESULT KVAnimationSettings::get_AdvanceMode(int32_t *result)
{
    return read(result, [](const KEzuOperation &, const KEzuEffect *effect) {
        // Whatever doesn't wait for a click counts as OnTime; a shape without an effect reads as
        // OnClick.
        return effect && effect->start() != KEzuEffect::OnClick ? OnTime : OnClick;
    });
}

HRESULT KVAnimationSettings::put_AdvanceMode(int32_t value)
{
    return changeEffects("put_AdvanceMode", value, [value](KEzuOperation &, KEzuEffect &effect) {
        if (value == OnClick || value == OnTime)
            effect.setStart(value == OnClick ? KEzuEffect::OnClick : KEzuEffect::AfterPrevious);
    });
}

HRESULT KVAnimationSettings::get_AdvanceTime(float *result)
{
    constexpr double Never = 2147484;
    // Among several shapes one without an effect counts as 0, so it agrees with an effect that has
    // no delay instead of making the answer mixed.
    const double missing = m_shapes.size() == 1 ? Never : 0;
    return read(result, [missing](const KEzuOperation &, const KEzuEffect *effect) { return effect ? effect->delay() / MsPerSecond : missing; });
}

HRESULT KVAnimationSettings::put_AdvanceTime(float value)
{
    // Written with a negation so that NaN is refused as well; value < 0 would let it through.
    return !(value >= 0) ? E_INVALIDARG : changeEffects("put_AdvanceTime", value, [value](KEzuOperation &, KEzuEffect &effect) {
        effect.setDelay(double(value) * MsPerSecond);
    });
}

HRESULT KVAnimationSettings::get_PlaySettings(vynoldapi::PlaySettings **result)
{
    if (!result)
        return E_INVALIDARG;
    auto *settings = zbase::KComObject<KVynPlaySettings>::create();
    settings->init(this, m_page, m_shapes);
    *result = settings;
    return S_OK;
}

HRESULT KVAnimationSettings::get_TextLevelEffect(int32_t *result)
{
    return read(result, [](const KEzuOperation &timing, const KEzuEffect *effect) {
        constexpr int AllLevels = 16;
        // An effect without a text build gives 0, which qMax lifts to 1 and the table turns into
        // 16. So 0 is left to mean that the shape has no effect.
        return effect ? scriptValue(kLevels, qMax(1, int(textBuild(timing, *effect))), AllLevels) : 0;
    });
}

HRESULT KVAnimationSettings::put_TextLevelEffect(int32_t value)
{
    int32_t now = Mixed;
    // Writing back the present value must end here, since set would drop the shape's other effects
    // and build the text anew.
    if (value == Mixed || (SUCCEEDED(get_TextLevelEffect(&now)) && now == value))
        return S_OK;
    return set("put_TextLevelEffect", value, [value](KEzuOperation &timing, drawing::AbstractShape &shape, int id) {
        applyBuildLevel(&timing, id, &shape, TextBuild(ownValue(kLevels, value, 0)));
    });
}

HRESULT KVAnimationSettings::get_TextUnitEffect(int32_t *result)
{
    return read(result, [](const KEzuOperation &, const KEzuEffect *effect) { return effect ? scriptValue(kUnits, effect->textUnit(), 0) : 0; });
}

HRESULT KVAnimationSettings::put_TextUnitEffect(int32_t value)
{
    if (value == Mixed)
        return S_OK;
    const auto unit = KEzuEffect::TextUnit(ownValue(kUnits, value, KEzuEffect::AllAtOnce));
    return changeEffects("put_TextUnitEffect", value, [unit](KEzuOperation &, KEzuEffect &effect) { setTextUnit(&effect, unit); });
}

HRESULT KVAnimationSettings::get_Animate(ZavTriState *result)
{
    return read(result, [](const KEzuOperation &, const KEzuEffect *effect) { return triState(effect); });
}

HRESULT KVAnimationSettings::put_Animate(ZavTriState value)
{
    return change("put_Animate", int32_t(value), [this, value](KEzuOperation &timing, drawing::AbstractShape &shape, int id) {
        constexpr int Appear = 1;
        if (wantedState(value, id) && !id) {
            addPreset(&timing, &shape, *findEffectCatalogueEntry(KEzuEffect::Entrance, Appear));
            applyWaiting(&timing, m_page.get(), shape);
        } else if (!wantedState(value, id)) {
            // Sought from the start each time, as remove makes the pointer stale. Effects in other
            // sequences go afterwards in change, which finds no first effect to keep.
            while (const KEzuEffect *effect = firstEffect(timing, shape.id()))
                timing.remove(effect->id());
            // Settings parked for the shape are thrown away too, or a later effect would take them
            // on.
            takeWaiting(m_page.get(), shape.id());
        }
    });
}

HRESULT KVAnimationSettings::get_AnimateBackground(ZavTriState *result)
{
    return read(result, [](const KEzuOperation &timing, const KEzuEffect *effect) {
        const MarkupElement *build = effect ? timing.build(*effect) : nullptr;
        return triState(build && build->isOn("animBg"));
    });
}

HRESULT KVAnimationSettings::put_AnimateBackground(ZavTriState value)
{
    return set("put_AnimateBackground", int32_t(value), [value](KEzuOperation &timing, drawing::AbstractShape &shape, int id) {
        // ensureBuild is given an effect that surely exists: set runs this edit only for a shape
        // with one, at once or when its wait is over.
        MarkupElement &build = timing.ensureBuild(*timing.find(id));
        const bool isOn = wantedState(value, build.isOn("animBg"));
        build.set("animBg", isOn ? QStringLiteral("1") : QString());
        keepBackgroundEffects(&timing, &shape, isOn);
    });
}

HRESULT KVAnimationSettings::get_AnimateTextInReverse(ZavTriState *result)
{
    return read(result, [](const KEzuOperation &timing, const KEzuEffect *effect) {
        const MarkupElement *build = effect ? timing.build(*effect) : nullptr;
        return triState(build && build->isOn("rev"));
    });
}

HRESULT KVAnimationSettings::put_AnimateTextInReverse(ZavTriState value)
{
    return set("put_AnimateTextInReverse", int32_t(value), [value](KEzuOperation &timing, drawing::AbstractShape &, int id) {
        setTextReversed(&timing, id, wantedState(value, isTextReversed(timing, *timing.find(id))));
    });
}

HRESULT KVAnimationSettings::get_ChartUnitEffect(int32_t *)
{
    return E_NOTIMPL;
}

HRESULT KVAnimationSettings::put_ChartUnitEffect(int32_t)
{
    return E_NOTIMPL;
}
