/*
 * Reads formats of characters and paragraphs from binary records and combines them. merge() lays
 * one format over another, and leaveOut() takes away what another says as well; both go by the
 * masks, and by single bits where flags share a word. readTextStyles() first collects what a
 * record states, then resolves it along the levels and from one kind to the next. Readers share a
 * cursor by reference, so each must leave it exactly where the next value begins.
 */
#include "modules/pptreader/text_formats.h"

namespace ppt {

// A bit that is set brings its value, a bit that isn't brings nothing. One value missed or read in
// another order shifts all behind it, so even a font without a member is skipped by its size.
void KSpanPropImp::read(Cursor &c)
{
    mask = c.u32();
    if (mask & Styles)
        styles = c.u16();
    if (mask & Font)
        font = c.u16();
    if (mask & OldAsianFont)
        asianFont = c.u16();
    if (mask & AnsiFont)
        c.skip(2);
    if (mask & SymbolFont)
        symbolFont = c.u16();
    if (mask & Size)
        size = c.i16();
    if (mask & Color)
        color = c.u32();
    if (mask & Position)
        position = c.i16();
}

/// Calls with each bit of the mask that has a member of its own.
template <class Each> static void eachMember(const KSpanPropImp &, Each &&each)
{
    using F = KSpanPropImp;
    each(F::Font, &F::font);
    each(F::OldAsianFont, &F::asianFont);
    each(F::SymbolFont, &F::symbolFont);
    each(F::Size, &F::size);
    each(F::Color, &F::color);
    each(F::Position, &F::position);
}

// Bullet flags, wrapping and `later` are absent, since they share a word or have no bit; merge()
// and leaveOut() treat them by hand. A new member must be entered here for both to see it.
template <class Each> static void eachMember(const KParaPropImp &, Each &&each)
{
    using F = KParaPropImp;
    each(F::BulletChar, &F::bulletChar);
    each(F::BulletFont, &F::bulletFont);
    each(F::BulletSize, &F::bulletSize);
    each(F::BulletColor, &F::bulletColor);
    each(F::Align, &F::align);
    each(F::LineSpacing, &F::lineSpacing);
    each(F::SpaceBefore, &F::spaceBefore);
    each(F::SpaceAfter, &F::spaceAfter);
    each(F::LeftMargin, &F::leftMargin);
    each(F::Indent, &F::indent);
    each(F::DefaultTab, &F::defaultTab);
    each(F::Tabs, &F::tabs);
    each(F::FontAlign, &F::fontAlign);
    each(F::Direction, &F::direction);
}

template <class Format> static void takeMembers(Format &format, const Format &other)
{
    eachMember(format, [&](auto bit, auto member) {
        if (other.has(bit))
            format.*member = other.*member;
    });
}

// Whether `format` states a member too isn't asked, as callers only clear bits with the result.
template <class Format> static uint32_t equalMembers(const Format &format, const Format &other)
{
    uint32_t equal = 0;
    eachMember(format, [&](auto bit, auto member) {
        if (other.has(bit) && format.*member == other.*member)
            equal |= bit;
    });
    return equal;
}

// Flags are replaced one by one: if only bold is on here and `other` states bold off and italic
// on, italic alone remains.
void KSpanPropImp::merge(const KSpanPropImp &other)
{
    const int known = int(other.mask & Styles);
    styles = (styles & ~known) | (other.styles & known);
    takeMembers(*this, other);
    mask |= other.mask;
}

// The exclusive or marks flags that differ; its inverse under the other's mask gives those that
// agree. Only the mask changes: `styles` keeps its bits, from which writeParagraph() still reads
// the number of a later bullet.
void KSpanPropImp::leaveOut(const KSpanPropImp &other)
{
    uint32_t equal = equalMembers(*this, other) | (other.mask & Styles & ~uint32_t(styles ^ other.styles));
    if (mask & ~equal & (Shadow | Emboss))
        equal &= ~uint32_t(Color); // what letters throw depends on it
    mask &= ~equal;
}

void KParaPropImp::read(Cursor &c)
{
    constexpr int MostTabs = 100;
    mask = c.u32();
    // The four flags share one word, which is there if any of them is stated.
    if (mask & (HasBullet | BulletHasFont | BulletHasColor | BulletHasSize))
        bulletFlags = c.u16();
    if (mask & BulletChar)
        bulletChar = ushort(c.u16());
    if (mask & BulletFont)
        bulletFont = c.u16();
    if (mask & BulletSize)
        bulletSize = c.i16();
    if (mask & BulletColor)
        bulletColor = c.u32();
    if (mask & Align)
        align = c.u16();
    if (mask & LineSpacing)
        lineSpacing = c.i16();
    if (mask & SpaceBefore)
        spaceBefore = c.i16();
    if (mask & SpaceAfter)
        spaceAfter = c.i16();
    if (mask & LeftMargin)
        leftMargin = c.i16();
    if (mask & Indent)
        indent = c.i16();
    if (mask & DefaultTab)
        defaultTab = c.i16();
    if (mask & Tabs) {
        for (int i = 0, count = qMin(c.u16(), MostTabs); i < count; ++i) {
            const int position = c.i16();
            tabs.push_back({ position, c.u16() });
        }
    }
    if (mask & FontAlign)
        fontAlign = c.u16();
    if (mask & Wrapping)
        wrapping = c.u16();
    if (mask & Direction)
        direction = c.u16();
}

void KParaPropImp::merge(const KParaPropImp &other)
{
    // The lowest four mask bits have the same places in bulletFlags. Those for wrapping lie higher
    // and are divided down to the places of their word.
    const int known = int(other.mask & 0xF);
    bulletFlags = (bulletFlags & ~known) | (other.bulletFlags & known);
    takeMembers(*this, other);
    const int knownWrapping = int(other.mask & Wrapping) / AsianBreaks;
    wrapping = (wrapping & ~knownWrapping) | (other.wrapping & knownWrapping);
    // No mask bit tells of this member, so it counts as stated when it isn't empty.
    if (other.later)
        later = other.later;
    mask |= other.mask;
}

void KParaPropImp::leaveOut(const KParaPropImp &other)
{
    uint32_t equal = equalMembers(*this, other) | (other.mask & 0xF & ~uint32_t(bulletFlags ^ other.bulletFlags))
        | (other.mask & Wrapping & ~(uint32_t(wrapping ^ other.wrapping) * AsianBreaks));
    // If only the colour differs, sign, font and size stay stated too. `later` is emptied only
    // when all agrees, since writeParagraphFormat() writes its number without asking the mask.
    if (mask & ~equal & OfBullet || !(later == other.later))
        equal &= ~uint32_t(OfBullet); // a bullet is stated as a whole
    else
        later = {};
    mask &= ~equal;
}

TextStyles readTextStyles(const Record &owner, const TextStyles &defaults)
{
    TextStyles stated {}, styles = defaults;
    std::array<bool, TextKinds> isStated {};
    for (const Record &record : owner.children()) {
        if (record.type != RtMasterTextStyle || record.instance >= TextKinds)
            continue;
        TextLevels &levels = stated[size_t(record.instance)];
        isStated[size_t(record.instance)] = true;
        Cursor c = record.cursor();
        const int count = c.u16();
        for (int i = 0; i < count && c.left(); ++i) {
            // The kinds that build upon others name their levels.
            const size_t level = size_t(record.instance >= CenteredBody ? c.u16() : i);
            // Read even for a level that doesn't exist, as the next level begins behind it.
            LevelFormat format;
            format.paragraph.read(c);
            format.characters.read(c);
            if (level < levels.size())
                levels[level] = format;
        }
    }
    // Must follow the loop above, which assigns whole formats and would wipe out these bullets.
    for (const Record &record : taggedRecord(owner, "___PPT9").children()) {
        if (record.type != RtMasterTextStyle9 || record.instance >= TextKinds)
            continue;
        Cursor c = record.cursor();
        const int count = c.u16();
        for (int i = 0; i < count && c.left(); ++i) {
            const size_t level = size_t(record.instance >= CenteredBody ? c.u16() : i);
            LaterBullet bullet;
            bullet.read(c);
            if (level < 5)
                stated[size_t(record.instance)][level].paragraph.later = bullet;
        }
    }
    // Each level goes on from the one above it.
    for (const int kind : { TitleText, BodyText, NotesText, OtherText }) {
        TextLevels &levels = styles[size_t(kind)];
        // Plain text follows the document. What masters say of it is for newer programs.
        if (kind == OtherText && defaults[OtherText][0].characters.mask)
            continue;
        // A kind that the owner doesn't state keeps its defaults. Otherwise only the first level
        // builds on them: sizes 24 at level 0 and 20 at level 2 give 24, 24, and 20 from there on.
        for (size_t i = 0; i < levels.size() && isStated[size_t(kind)]; ++i) {
            if (i > 0)
                levels[i] = levels[i - 1];
            levels[i].paragraph.merge(stated[size_t(kind)][i].paragraph);
            levels[i].characters.merge(stated[size_t(kind)][i].characters);
        }
    }
    // These need the finished kinds below them, so they come second. Each level builds on the same
    // level there, not on the one before it.
    for (const int kind : { CenteredTitle, CenteredBody, HalfBody, QuarterBody }) {
        TextLevels &levels = styles[size_t(kind)];
        levels = styles[kindBelow(kind)];
        for (size_t i = 0; i < levels.size(); ++i) {
            levels[i].paragraph.merge(stated[size_t(kind)][i].paragraph);
            levels[i].characters.merge(stated[size_t(kind)][i].characters);
        }
    }
    return styles;
}

void LaterBullet::read(Cursor &c)
{
    enum Mask : uint32_t { HasPicture = 0x800000, HasScheme = 0x2000000, Scheme = 0x1000000, MoreText = 0x100000 };
    constexpr int ArabicPeriod = 3; // numbers whose kind nobody chose
    const uint32_t mask = c.u32();
    if (mask & HasPicture)
        picture = c.i16();
    const bool isNumbered = mask & HasScheme && c.u16();
    scheme = ArabicPeriod;
    if (mask & Scheme) {
        scheme = c.u16();
        first = c.u16();
    }
    // Dropped only here, as the words of a scheme had to be read to move the cursor.
    if (!isNumbered)
        scheme = -1;
    if (c.u32() & MoreText)
        c.skip(4);
}

std::vector<LaterBullet> readLaterBullets(const Record &styles)
{
    std::vector<LaterBullet> all;
    Cursor c = styles.cursor();
    // An entry has at least three masks of four bytes, two for the bullet and one for the
    // language, which is read only to get past it. writeParagraph() picks entries by index, so
    // empty ones stay in the list.
    while (c.left() >= 12) {
        all.emplace_back();
        all.back().read(c);
        KTextSpecInfoAccImpl().read(c);
    }
    return all;
}

void KTextSpecInfoAccImpl::read(Cursor &c)
{
    enum Mask : uint32_t { Spelling = 1, Language = 2, OtherLanguage = 4, Later = 0x20, BothDirections = 0x40, SmartTags = 0x200 };
    constexpr int None = 0x400;
    const uint32_t mask = c.u32();
    c.skip(mask & Spelling ? 2 : 0);
    if (mask & Language)
        number = c.u16();
    c.skip(mask & OtherLanguage ? 2 : 0);
    // The data doesn't follow the order of the bits: 0x40 stands before 0x20.
    c.skip(mask & BothDirections ? 2 : 0);
    c.skip(mask & Later ? 4 : 0);
    if (mask & SmartTags)
        c.skip(int(qMin(c.u32(), 0xFFFFu)) * 4);
    // Text that isn't to be checked ends up with number 0, so writeCharFormat() writes noProof and
    // no language.
    isChecked = number != None;
    number = isChecked ? number : 0;
}

}
