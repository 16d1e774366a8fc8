/*
 * Keeps effects in two ways: as an ordered list in which a type may repeat, and as a set with one
 * place for each of eight kinds. Changes to the ordered list put in or drop whole shared effects,
 * so other copies of that list keep what they had. Equality and emptiness of the set are spelled
 * out by the header's macro, so a kind added there is covered here too.
 */
#include "core/drawing/effect.h"

#include <QVariant>

#include <algorithm>
#include <cmath>

namespace drawing {

bool effectValueEqual(double a, double b)
{
    return std::fabs(a - b) < 1e-6;
}

bool AbstractEffect::getPara(int, QVariant &) const
{
    return false;
}

bool AbstractEffect::setParaValue(int, const QVariant &)
{
    return false;
}

const AbstractEffect *Effects::item(int index) const
{
    return index >= 0 && index < count() ? m_effects[size_t(index)].get() : nullptr;
}

void Effects::append(AbstractEffect *effect)
{
    insert(count(), effect);
}

void Effects::insert(int index, AbstractEffect *effect)
{
    // Owned before anything else, so the effect is freed if the vector throws. Null is dropped;
    // index 9 in a list of 2 means the end.
    std::shared_ptr<const AbstractEffect> owned(effect);
    if (owned)
        m_effects.insert(m_effects.begin() + std::clamp(index, 0, count()), std::move(owned));
}

void Effects::replaceFirst(AbstractEffect *effect)
{
    // Null gives -1 and so reaches insert, which ignores it.
    const int old = effect ? indexOf(effect->type()) : -1;
    if (old < 0)
        append(effect);
    else
        m_effects[size_t(old)].reset(effect);
}

void Effects::remove(int index)
{
    if (index >= 0 && index < count())
        m_effects.erase(m_effects.begin() + index);
}

void Effects::removeAll(EffectType type)
{
    // Backwards, since a removal shifts the items behind it.
    for (int i = count(); i-- > 0;) {
        if (item(i)->type() == type)
            remove(i);
    }
}

int Effects::indexOf(EffectType type) const
{
    for (int i = 0; i < count(); ++i) {
        if (item(i)->type() == type)
            return i;
    }
    return -1;
}

bool operator==(const Effects &a, const Effects &b)
{
    return std::equal(a.m_effects.begin(), a.m_effects.end(), b.m_effects.begin(), b.m_effects.end(),
        [](const auto &x, const auto &y) { return x == y || *x == *y; });
}

bool EffectListData::isEqual(const ZavAtomData *other) const
{
    const auto *o = static_cast<const EffectListData *>(other);
#define M(E, Name) &&Name == o->Name
    return o DRAWING_EFFECT_LIST(M);
#undef M
}

const EffectList &EffectList::defaultEffect()
{
    static const EffectList none = [] {
        EffectList list;
        list.edit();
        return list;
    }();
    return none;
}

bool EffectList::isEmpty() const
{
#define M(E, Name) &&!get##Name()
    return true DRAWING_EFFECT_LIST(M);
#undef M
}

bool EffectList::hasVisibleEffect(bool all) const
{
    // Kinds are named by hand here, unlike in isEmpty. Presence is enough, even with a radius of
    // 0.
    return hasGlow() || hasInnerShadow() || hasOuterShadow() || hasPresetShadow() || hasReflection() || hasSoftEdges()
        || (all && (hasBlur() || hasFillOverlay()));
}

}
