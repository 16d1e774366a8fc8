#pragma once
class KEzuEffect;

/// Entrances as older scripts and files number them: the family in the high byte of the code, the variant in the low one.
struct EntryEffect {
    int code, preset, variant; ///< of Flash Once: the seconds
};

/// Null for codes that mean nothing.
const EntryEffect *findEntryEffect(int code);
/// 0x0101 for effects that are younger than the codes.
int entryCodeOf(const KEzuEffect &effect);
/// effect: made of the preset of the entry.
void setEntryVariant(KEzuEffect *effect, const EntryEffect &entry);
