/*
 * Decides how long the letters or words of an effect wait for each other, and keeps effects on the
 * same paragraph at one text unit. A delay is either a time or a part of the duration, and
 * usualTextDelay() settles which for both setters. The two functions that take the whole timing
 * start from one effect and carry its unit to the others, or the other way round.
 */
#include "vyn/animation/presets/text_units.h"

#include "vyn/animation/presets/preset_effects.h"

TextDelay usualTextDelay(const KEzuEffect &effect)
{
    constexpr double HalfASecond = 500, Tenth = 0.1, Instant = 2;
    constexpr int GrowAndTurn = 31;
    constexpr double Short = 0.05;
    const EffectCatalogueEntry *preset = presetOf(effect);
    // Asked first, so a time from the table wins even for effects that don't end.
    if (preset && preset->letterDelay >= 0)
        return { true, double(preset->letterDelay) };
    // Also while somebody makes them end after some time: what was stored as a time must not be read as a part.
    if (effect.lastsOn() || canLastOn(effect) || effect.duration() <= Instant)
        return { true, HalfASecond };
    // 0 is a valid part; -1 means that the table says nothing. A tenth of 2000 ms makes 200 ms
    // between letters.
    if (preset && preset->letters >= 0)
        return { false, preset->letters };
    return { false, preset && preset->number == GrowAndTurn ? Short : Tenth };
}

// A p:tmAbs below p:iterate means milliseconds. Without it, the value is read as a part.
TextDelay textDelay(const KEzuEffect &effect)
{
    const MarkupElement *iterate = effect.markup().find("p:iterate"), *time = iterate ? iterate->child("p:tmAbs") : nullptr;
    return time ? TextDelay { true, time->number("val") } : TextDelay { false, effect.textInterval() };
}

static void setTextDelay(KEzuEffect *effect, KEzuEffect::TextUnit unit, const TextDelay &delay)
{
    delay.isTime ? effect->setTextDelay(unit, delay.value) : effect->setTextUnit(unit, delay.value);
}

void setTextUnit(KEzuEffect *effect, KEzuEffect::TextUnit unit)
{
    setTextDelay(effect, unit, usualTextDelay(*effect));
}

// Keeps the text unit. The value has to be in the measure that usualTextDelay() gives for this
// effect, as it isn't converted.
void setTextDelay(KEzuEffect *effect, double value)
{
    setTextDelay(effect, effect->textUnit(), { usualTextDelay(*effect).isTime, value });
}

// The effect itself doesn't count, nor do effects on the background.
static bool areOnOneText(const KEzuEffect &a, const KEzuEffect &b)
{
    return a.id() != b.id() && a.target() == b.target() && !a.target().isBackground;
}

void SetTextUnitOnParagraph(KEzuOperation *timing, int id, KEzuEffect::TextUnit unit)
{
    KEzuEffect *own = timing->find(id);
    if (!own)
        return;
    setTextUnit(own, unit);
    for (KEzuSequence &sequence : timing->sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            // Effects that already have the unit are skipped, so their own delay survives; the
            // others start with 0.
            if (areOnOneText(effect, *own) && std::as_const(effect).textUnit() != unit)
                effect.setTextUnit(unit, 0);
        }
    }
}

// Letters or words in this effect are passed on to the others. If it comes all at once, it takes
// the unit of the first other effect that differs, and the search ends there.
void SyncTextUnit(KEzuOperation *timing, int id)
{
    KEzuEffect *own = timing->find(id);
    if (!own)
        return;
    const KEzuEffect::TextUnit unit = std::as_const(*own).textUnit();
    for (KEzuSequence &sequence : timing->sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            if (effect.shape() != own->shape()) // the usual case, and quickly known
                continue;
            const KEzuEffect::TextUnit other = std::as_const(effect).textUnit();
            if (other == unit || !areOnOneText(effect, *own))
                continue;
            if (unit != KEzuEffect::AllAtOnce) {
                effect.setTextUnit(unit, 0);
            } else {
                own->setTextUnit(other, 0);
                return;
            }
        }
    }
}
