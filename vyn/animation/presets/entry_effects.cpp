/*
 * Translates between numeric entry codes and a preset with its variant, using one table for both
 * directions. An effect of a preset without a matching row, or without a preset, gets the code for
 * unknown, which has no row itself.
 */
#include "vyn/animation/presets/entry_effects.h"

#include "core/base/file_units.h"
#include "vyn/animation/presets/preset_effects.h"

#include <algorithm>

// Each row holds code, preset number and variant. Looking up by effect takes the first match, so
// the order matters: preset 18 with variant 6 gives 0x0A05, and 0x0A01 at the end is only found by
// its code.
static constexpr EntryEffect kEntries[] = { { 0x0201, 24, 0 }, { 0x0301, 3, 16 }, { 0x0302, 3, 17 }, { 0x0401, 5, 16 }, { 0x0402, 5, 17 }, { 0x0601, 9, 0 },
    { 0x0901, 14, 16 }, { 0x0902, 14, 17 }, { 0x0A05, 18, 6 }, { 0x0A06, 18, 7 }, { 0x0A07, 18, 15 }, { 0x0A08, 18, 14 }, { 0x0B01, 22, 2 },
    { 0x0B02, 22, 3 }, { 0x0B03, 22, 4 }, { 0x0B04, 22, 1 }, { 0x0C01, 4, 20 }, { 0x0C02, 4, 19 }, { 0x0D01, 2, 4 }, { 0x0D02, 2, 10 },
    { 0x0D03, 2, 2 }, { 0x0D04, 2, 11 }, { 0x0D05, 2, 12 }, { 0x0D06, 2, 13 }, { 0x0D07, 2, 15 }, { 0x0D08, 2, 14 }, { 0x0D09, 12, 4 },
    { 0x0D0A, 12, 3 }, { 0x0D0B, 12, 2 }, { 0x0D0C, 12, 1 }, { 0x0D0D, 7, 4 }, { 0x0D0E, 7, 10 }, { 0x0D0F, 7, 2 }, { 0x0D10, 7, 11 },
    { 0x0D11, 23, 19 }, { 0x0D12, 23, 29 }, { 0x0D13, 23, 20 }, { 0x0D14, 23, 32 }, { 0x0D15, 23, 30 }, { 0x0D16, 23, 34 }, { 0x0D17, 17, 16 },
    { 0x0D18, 17, 4 }, { 0x0D19, 17, 10 }, { 0x0D1A, 17, 2 }, { 0x0D1B, 17, 11 }, { 0x0D1C, 19, 16 }, { 0x0D1D, 15, 0 }, { 0x0E01, 16, 24 },
    { 0x0E02, 16, 23 }, { 0x0E03, 16, 26 }, { 0x0E04, 16, 25 }, { 0x0F01, 11, 1 }, { 0x0F02, 11, 2 }, { 0x0F03, 11, 3 }, { 0x0F04, 1, 0 },
    { 0x0F05, 6, 20 }, { 0x0F06, 8, 20 }, { 0x0F0B, 13, 20 }, { 0x0F10, 20, 0 }, { 0x0F11, 21, 45 }, { 0x0F12, 21, 46 }, { 0x0F13, 21, 47 },
    { 0x0F14, 21, 48 }, { 0x0F15, 21, 49 },
    { 0x0A01, 18, 6 }, { 0x0A02, 18, 7 }, { 0x0A03, 18, 15 }, { 0x0A04, 18, 14 } }; // these look like the other four strips
// For this preset the variant in the table is a length in seconds.
static constexpr int FlashOnce = 11;

// The result points into the static table and must not be freed; null for a code without a row.
const EntryEffect *findEntryEffect(int code)
{
    const auto entry = std::find_if(std::begin(kEntries), std::end(kEntries), [code](const EntryEffect &own) { return own.code == code; });
    return entry == std::end(kEntries) ? nullptr : entry;
}

int entryCodeOf(const KEzuEffect &effect)
{
    constexpr int Unknown = 0x0101;
    const EffectCatalogueEntry *preset = presetOf(effect);
    // Up to 1000 ms counts as 1, from 3000 ms as 3, and anything between, such as 2500, as 2.
    const int seconds = effect.duration() <= MsPerSecond ? 1 : effect.duration() < 3 * MsPerSecond ? 2 : 3;
    const int variant = preset && preset->number == FlashOnce ? seconds : variantOf(effect);
    for (const EntryEffect &entry : kEntries) {
        if (preset && entry.preset == preset->number && entry.variant == variant)
            return entry.code;
    }
    return Unknown;
}

// Sets the variant only, so the effect must already have the entry's preset. Variant 2 of
// FlashOnce becomes 2000 ms, which entryCodeOf() reads as 2 again.
void setEntryVariant(KEzuEffect *effect, const EntryEffect &entry)
{
    if (entry.preset == FlashOnce)
        effect->setDuration(entry.variant * MsPerSecond);
    else
        setVariant(effect, entry.variant);
}
