/*
 * Lets scripts list, insert, move, hide, tune and delete the effects in the image layer of
 * pictures. The objects hold no effect themselves, just a shared target and numbers counted from
 * 1, so each call fetches the effects anew and looks its number up. Reading takes the first
 * picture's effects; writing goes through changeEffects to the pictures of the target, which are
 * then rendered again from their originals. The functions at the end make the objects and must set
 * their target and numbers before handing them out.
 */
#include "vyn/automation/shapes/formats/picture_effects.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_effect.h"
#include "core/drawing/picture_tools.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/automation/shapes/formats/picture_format.h"

using namespace drawing;
using namespace oldapi;

namespace {

/// Of the first picture.
Effects effectsOf(FormatTarget &target)
{
    // Stays empty when the target has no picture, so a count gives 0 and a lookup finds nothing.
    Effects effects;
    target.read(FormatReach::Members, [&](FormatItem &item) {
        const Fill picture = pictureOf(item);
        effects = picture.blip().imageLayer().effects();
        // True means go on: the walk passes over items without a picture and stops at the first
        // one that has one.
        return picture.isNull();
    });
    return effects;
}

// Null when nothing stands there or when it is another kind of effect, so callers have one test
// for both. The pointer belongs to the list, which must outlive it; that is why callers keep their
// Effects in a local.
const PictureEffect *effectAt(const Effects &effects, int position)
{
    return dynamic_cast<const PictureEffect *>(effects.item(listPlace(position)));
}

/// Of every picture, which is finished anew. change: bool (Effects &)
template <class Change>
HRESULT changeEffects(FormatTarget &target, Change &&change)
{
    // Tells "no picture could be changed" from "all went well", since items that are passed over
    // answer true as well.
    bool found = false;
    // The shapes are gathered in a walk of their own because they must be known before the first
    // picture is changed.
    QList<AbstractShape *> shapes;
    eachOf(target, FormatReach::Members, [&](FormatItem &item) {
        if (item.shape()) // parts of charts have none
            shapes.append(item.shape());
    });
    const FileForOthers forOthers(documentOf(target.owner()), HandedOn::Pictures, shapes); // it will hold the finished pictures, also of linked ones
    const bool isDone = changeAll(target, FormatReach::Members, [&](FormatItem &item) {
        Fill picture = pictureOf(item);
        // A linked picture whose image can't be had gives nothing to render from. It is passed
        // over without failing the others.
        if (picture.isNull() || (isOnlyLinked(picture.blip().blipAtom()) && picture.blip().blipAtom()->image().isNull()))
            return true;
        found = true;
        Blip &blip = picture.mutableBlip();
        PictureLayer &layer = mutableImageLayer(blip);
        // Rendering replaces the blip's own atom by the finished picture, so the original is kept
        // in the layer first. If the layer already has one, it stays: the blip's atom may then be
        // a finished picture, and effects would be laid on top of effects.
        if (!layer.blipAtom())
            layer.setBlipAtom(blip.blipAtom());
        // The order matters: a change that answers false stops the chain, so this picture is
        // neither rendered nor stored. The rendering has to come before storing, because it fills
        // the blip that is stored.
        return change(layer.mutableEffects()) && refreshPicture(blip, pictureStoreOf(item.host())) && setPictureOf(item, picture);
    });
    // Fails when no picture could take part and also when one of them refused the change.
    return found && isDone ? S_OK : E_FAIL;
}

/// change: bool (PictureEffect &)
template <class Change>
HRESULT changeEffect(FormatTarget &target, int position, Change &&change)
{
    return changeEffects(target, [&](Effects &effects) {
        const PictureEffect *old = effectAt(effects, position);
        // The change works on a copy. If it is refused, the copy is dropped and the list stays as
        // it was.
        auto changed = old ? std::make_unique<PictureEffect>(*old) : nullptr;
        if (!changed || !change(*changed))
            return false;
        // Removing first keeps the number: for position 2, remove(1) closes the gap and insert(1)
        // puts the changed one in the same place. release() hands the copy over to the list.
        effects.remove(position - 1);
        effects.insert(position - 1, changed.release());
        return true;
    });
}

}

// ---- All effects ----

void KVynPictureEffects::init(IKCoreObject *parent, FormatTargetPtr target)
{
    m_target = std::move(target);
    // The application comes from the parent; without a parent there is none.
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynPictureEffects::Item(int32_t index, ZavPictureEffect **result)
{
    // The temporary list lives until the end of this expression, which is enough because the
    // effect is just tested for being there. The new object gets the number, not the effect.
    const bool isThere = result && effectAt(effectsOf(*m_target), index);
    return isThere ? createPictureEffect(this, m_target, index, result) : E_INVALIDARG;
}

HRESULT KVynPictureEffects::get_Count(int32_t *result)
{
    // The comma stores the count first and then answers S_OK.
    return result ? *result = effectsOf(*m_target).count(), S_OK : E_INVALIDARG;
}

HRESULT KVynPictureEffects::Insert(ZavPictureEffectType type, int32_t position, ZavPictureEffect **result)
{
    // One pattern for all pictures; it is null for a type that can't be made.
    const auto effect = drawing::createPictureEffect(type);
    if (!effect || !documentOf(m_target->owner()))
        return E_FAIL;
    // -1 means behind the last one: with 3 effects in the first picture it becomes 4. It is
    // settled here because the object made below needs the real number.
    const int at = position == -1 ? effectsOf(*m_target).count() + 1 : position;
    const HRESULT hr = apiCall(this, documentOf(m_target->owner()), { "KPictureEffectsBase", "Insert" }, [&] {
        return changeEffects(*m_target, [&](Effects &effects) {
            // From 1 to count + 1, where the last value appends. The test is made for each
            // picture, as their lists may differ in length.
            if (at < 1 || at > effects.count() + 1)
                return false;
            // A list owns its effects, so every picture needs its own copy.
            effects.insert(at - 1, effect->clone());
            return true;
        });
    }, type, position);
    // The result is optional: without it the effect is inserted and no object is made.
    return FAILED(hr) || !result ? hr : createPictureEffect(this, m_target, at, result);
}

HRESULT KVynPictureEffects::Delete(int32_t position)
{
    zbase::tv_stdptr<ZavPictureEffect> effect;
    // Going through Item refuses a wrong number before a change is opened. The deletion itself is
    // left to the effect's own Delete.
    const HRESULT hr = Item(position, effect.put());
    return FAILED(hr) ? hr : effect->Delete();
}

// ---- One effect ----

HRESULT KVynPictureEffect::get_Type(ZavPictureEffectType *result)
{
    // Held in a local because the pointer below points into it. A missing result answers
    // E_INVALIDARG, an effect that is gone E_FAIL.
    const Effects effects = effectsOf(*m_target);
    const PictureEffect *effect = effectAt(effects, m_position);
    if (!result || !effect)
        return result ? E_FAIL : E_INVALIDARG;
    *result = ZavPictureEffectType(effect->kind.type);
    return S_OK;
}

HRESULT KVynPictureEffect::Delete()
{
    return apiCall(this, documentOf(m_target->owner()), { apiName(), "Delete" }, [&] {
        return changeEffects(*m_target, [&](Effects &effects) {
            // m_position is kept after the deletion, so this object then names whichever effect
            // has moved up to that number.
            if (!effectAt(effects, m_position))
                return false;
            effects.remove(m_position - 1);
            return true;
        });
    });
}

HRESULT KVynPictureEffect::get_Position(int32_t *result)
{
    return result ? *result = m_position, S_OK : E_INVALIDARG;
}

HRESULT KVynPictureEffect::put_Position(int32_t value)
{
    const HRESULT hr = apiCall(this, documentOf(m_target->owner()), { apiName(), "put_Position" }, [&] {
        return changeEffects(*m_target, [&](Effects &effects) {
            const PictureEffect *effect = effectAt(effects, m_position);
            // The target must be an existing place, so value - 1 still fits after the removal has
            // made the list one shorter.
            if (!effect || value < 1 || value > effects.count())
                return false;
            // Copied before the removal, which ends the old one. Moving A in A B C from 1 to 3:
            // remove(0) leaves B C, insert(2) gives B C A.
            AbstractEffect *moved = effect->clone();
            effects.remove(m_position - 1);
            effects.insert(value - 1, moved);
            return true;
        });
    }, value);
    // After a successful move this object follows its effect. Others made for the same list keep
    // their numbers and may now name another effect.
    m_position = SUCCEEDED(hr) ? value : m_position;
    return hr;
}

HRESULT KVynPictureEffect::get_EffectParameters(ZavPicEffectParameters **result)
{
    return createPicEffectParameters(this, m_target, m_position, result);
}

HRESULT KVynPictureEffect::get_Visible(ZavTriState *result)
{
    const Effects effects = effectsOf(*m_target);
    const PictureEffect *effect = effectAt(effects, m_position);
    if (!result || !effect)
        return result ? E_FAIL : E_INVALIDARG;
    *result = effect->isVisible ? zavTrue : zavFalse;
    return S_OK;
}

HRESULT KVynPictureEffect::put_Visible(ZavTriState value)
{
    return apiCall(this, documentOf(m_target->owner()), { apiName(), "put_Visible" }, [&] {
        // The comma makes the answer true whatever was assigned. Without it, hiding an effect
        // would answer false and count as a refused change. Any value but zavFalse shows the
        // effect.
        return changeEffect(*m_target, m_position, [&](PictureEffect &effect) { return effect.isVisible = value != zavFalse, true; });
    }, value);
}

// ---- Parameters ----

void KVynPicEffectParameters::init(IKCoreObject *parent, FormatTargetPtr target, int effect)
{
    m_target = std::move(target);
    m_effect = effect;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynPicEffectParameters::get_Count(int32_t *result)
{
    const Effects effects = effectsOf(*m_target);
    const PictureEffect *effect = effectAt(effects, m_effect);
    if (!result || !effect)
        return result ? E_FAIL : E_INVALIDARG;
    *result = effect->paraCount();
    return S_OK;
}

HRESULT KVynPicEffectParameters::Item(VARIANT index, ZavPicEffectParameter **result)
{
    const Effects effects = effectsOf(*m_target);
    const PictureEffect *effect = effectAt(effects, m_effect);
    if (!result || !effect)
        return result ? E_FAIL : E_INVALIDARG;
    const VariantArg wanted(index);
    // Stays 0 for an index that is neither number nor text and for a name that isn't found, and 0
    // is refused below.
    int number = wanted.isNumber() ? wanted.toLong() : 0;
    for (size_t i = 0; wanted.isText() && i < effect->kind.parameters.size(); ++i) {
        // compare() gives 0 for equal texts, hence the negation; upper and lower case don't
        // matter.
        if (!bstrToQString(wanted.toBstr()).compare(QLatin1String(effect->kind.parameters[i].name), Qt::CaseInsensitive))
            number = int(i) + 1;
    }
    return number < 1 || number > effect->paraCount() ? E_INVALIDARG : createPicEffectParameter(this, m_target, m_effect, number, result);
}

HRESULT KVynPicEffectParameter::get_Name(BSTR *result)
{
    const Effects effects = effectsOf(*m_target);
    const PictureEffect *effect = effectAt(effects, m_effect);
    if (!result || !effect || m_parameter > effect->paraCount()) // another one may stand there by now
        return result ? E_FAIL : E_INVALIDARG;
    *result = bstrFrom(QLatin1String(effect->kind.parameters[size_t(m_parameter - 1)].name));
    return S_OK;
}

HRESULT KVynPicEffectParameter::get_Value(VARIANT *result)
{
    const Effects effects = effectsOf(*m_target);
    const PictureEffect *effect = effectAt(effects, m_effect);
    if (!result || !effect || m_parameter > effect->paraCount())
        return result ? E_FAIL : E_INVALIDARG;
    *result = VARIANT();
    // Parameters are handed out as doubles, the form in which the effect keeps them.
    result->vt = VT_R8;
    result->dblVal = effect->values[size_t(m_parameter - 1)];
    return S_OK;
}

HRESULT KVynPicEffectParameter::put_Value(VARIANT value)
{
    const VariantArg wanted(value);
    // Text is refused here, although Item takes it as an index.
    if (!wanted.isNumber())
        return E_INVALIDARG;
    return apiCall(this, documentOf(m_target->owner()), { apiName(), "put_Value" }, [&] {
        // setParaValue counts from 0 and its answer decides: if it is false, the picture is
        // neither rendered nor stored.
        return changeEffect(*m_target, m_effect, [&](PictureEffect &effect) { return effect.setParaValue(m_parameter - 1, wanted.toDouble()); });
    });
}

// ---- New ones ----

HRESULT createPictureEffects(IKCoreObject *parent, const FormatTargetPtr &target, ZavPictureEffects **out)
{
    if (!out)
        return E_INVALIDARG;
    // init must come before the object is handed out, since its methods use m_target without a
    // test.
    auto *effects = zbase::KComObject<KVynPictureEffects>::create();
    effects->init(parent, target);
    *out = effects;
    return S_OK;
}

HRESULT createPictureEffect(IKCoreObject *parent, const FormatTargetPtr &target, int position, ZavPictureEffect **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *effect = zbase::KComObject<KVynPictureEffect>::create();
    effect->init(parent, target);
    // Until this call the position is 0, which names no effect.
    effect->setPosition(position);
    *out = effect;
    return S_OK;
}

HRESULT createPicEffectParameters(IKCoreObject *parent, const FormatTargetPtr &target, int effect, ZavPicEffectParameters **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *parameters = zbase::KComObject<KVynPicEffectParameters>::create();
    parameters->init(parent, target, effect);
    *out = parameters;
    return S_OK;
}

HRESULT createPicEffectParameter(
    IKCoreObject *parent, const FormatTargetPtr &target, int effect, int number, ZavPicEffectParameter **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *parameter = zbase::KComObject<KVynPicEffectParameter>::create();
    parameter->init(parent, target);
    // The number is taken as it is: Item checks it beforehand, and the getters check its upper end
    // again.
    parameter->setParameter(effect, number);
    *out = parameter;
    return S_OK;
}
