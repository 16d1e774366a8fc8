#include "modules/pptreader/text_formats.h"

namespace ppt {

void CharFormat::read(Cursor &c)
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

void CharFormat::merge(const CharFormat &other)
{
    const int known = int(other.mask & Styles);
    styles = (styles & ~known) | (other.styles & known);
    const auto take = [&](Mask bit, auto CharFormat::*member) {
        if (other.has(bit))
            this->*member = other.*member;
    };
    take(Font, &CharFormat::font);
    take(OldAsianFont, &CharFormat::asianFont);
    take(SymbolFont, &CharFormat::symbolFont);
    take(Size, &CharFormat::size);
    take(Color, &CharFormat::color);
    take(Position, &CharFormat::position);
    mask |= other.mask;
}

void ParagraphFormat::read(Cursor &c)
{
    constexpr int MostTabs = 100;
    mask = c.u32();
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
        c.skip(2);
    if (mask & Tabs) {
        for (int i = 0, count = qMin(c.u16(), MostTabs); i < count; ++i) {
            const int position = c.i16();
            tabs.push_back({ position, c.u16() });
        }
    }
    if (mask & FontAlign)
        fontAlign = c.u16();
    if (mask & Wrapping)
        c.skip(2);
    if (mask & Direction)
        direction = c.u16();
}

void ParagraphFormat::merge(const ParagraphFormat &other)
{
    const int known = int(other.mask & 0xF);
    bulletFlags = (bulletFlags & ~known) | (other.bulletFlags & known);
    const auto take = [&](Mask bit, auto ParagraphFormat::*member) {
        if (other.has(bit))
            this->*member = other.*member;
    };
    take(BulletChar, &ParagraphFormat::bulletChar);
    take(BulletFont, &ParagraphFormat::bulletFont);
    take(BulletSize, &ParagraphFormat::bulletSize);
    take(BulletColor, &ParagraphFormat::bulletColor);
    take(Align, &ParagraphFormat::align);
    take(LineSpacing, &ParagraphFormat::lineSpacing);
    take(SpaceBefore, &ParagraphFormat::spaceBefore);
    take(SpaceAfter, &ParagraphFormat::spaceAfter);
    take(LeftMargin, &ParagraphFormat::leftMargin);
    take(Indent, &ParagraphFormat::indent);
    take(Tabs, &ParagraphFormat::tabs);
    take(FontAlign, &ParagraphFormat::fontAlign);
    take(Direction, &ParagraphFormat::direction);
    mask |= other.mask;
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
            LevelFormat format;
            format.paragraph.read(c);
            format.characters.read(c);
            if (level < levels.size())
                levels[level] = format;
        }
    }
    // Each level goes on from the one above it.
    for (const int kind : { TitleText, BodyText, NotesText, OtherText }) {
        TextLevels &levels = styles[size_t(kind)];
        for (size_t i = 0; i < levels.size() && isStated[size_t(kind)]; ++i) {
            if (i > 0)
                levels[i] = levels[i - 1];
            levels[i].paragraph.merge(stated[size_t(kind)][i].paragraph);
            levels[i].characters.merge(stated[size_t(kind)][i].characters);
        }
    }
    for (const int kind : { CenteredTitle, CenteredBody, HalfBody, QuarterBody }) {
        TextLevels &levels = styles[size_t(kind)];
        levels = styles[kind == CenteredTitle ? TitleText : BodyText];
        for (size_t i = 0; i < levels.size(); ++i) {
            levels[i].paragraph.merge(stated[size_t(kind)][i].paragraph);
            levels[i].characters.merge(stated[size_t(kind)][i].characters);
        }
    }
    return styles;
}

std::vector<Numbering> readNumberings(const Record &styles)
{
    enum Mask : uint32_t { BulletPicture = 0x800000, HasScheme = 0x2000000, Scheme = 0x1000000, MoreText = 0x100000 };
    std::vector<Numbering> all;
    Cursor c = styles.cursor();
    while (c.left() >= 12) {
        Numbering numbering;
        bool isNumbered = false;
        const uint32_t mask = c.u32();
        if (mask & BulletPicture)
            c.skip(2);
        if (mask & HasScheme)
            isNumbered = c.u16();
        if (mask & Scheme) {
            numbering.scheme = c.u16();
            numbering.first = c.u16();
        }
        if (!isNumbered)
            numbering.scheme = -1;
        if (c.u32() & MoreText)
            c.skip(4);
        if (const uint32_t special = c.u32(); special) {
            for (const uint32_t bit : { 1u, 2u, 4u })
                c.skip(special & bit ? 2 : 0);
            c.skip(special & 0x20 ? 4 : 0);
            c.skip(special & 0x40 ? 2 : 0);
        }
        all.push_back(numbering);
    }
    return all;
}

}
