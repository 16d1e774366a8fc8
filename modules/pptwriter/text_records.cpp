/*
 * Turns the texts of a content tree into the records of a binary presentation, and does the same
 * for text styles. A TextWriter first reads all paragraphs, which gathers letters, runs of
 * formats, indents and numberings; the records are written from these afterwards, so reading has
 * to be complete by then. addParagraph and addCharacters serve both texts and styles. They put a
 * mask ahead of values that carry no names of their own, so the order of the values is part of the
 * format.
 */
#include "modules/pptwriter/text_records.h"

#include "core/base/units.h"
#include "core/drawing/color.h"
#include "core/markup/dml_names.h"
#include "core/text/text_ids.h"
#include "modules/pptreader/text_formats.h"
#include "vyn/io/content/content_tags.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace ppt {

int schemeSlot(int value)
{
    // The answer -1 is for any colour that doesn't come from the scheme; 0 is a real slot.
    const drawing::Color color = drawing::ColorConverter::convert(unsigned(value));
    return color.type() == drawing::Color::TypeScheme ? drawing::ColorHelper::getSchemeColor(color.getScheme()) : -1;
}

// The highest byte tells both kinds apart. Slot 3 becomes 0x03000000 and the colour 0x123456
// becomes 0xFE123456, unlike in shapes, where the slot stands in the lowest bits.
uint32_t textColor(int value)
{
    constexpr uint32_t Plain = 0xFE000000;
    const int slot = schemeSlot(value);
    return slot >= 0 ? uint32_t(slot) << 24 : (uint32_t(value) & 0xFFFFFF) | Plain;
}

namespace {

// An inch has 1440 twips and so 576 units.
constexpr double TwipsPerUnit = 2.5;

int units(int twips)
{
    return qRound(twips / TwipsPerUnit);
}

/// Per cent, or lengths below zero.
int spacing(int value)
{
    // Per cent go over unchanged, so 100 stays 100 while -240 twips become -96.
    return value < 0 ? units(value) : value;
}

int alignment(int value)
{
    enum { Left, Center, Right, Justify, Distribute, Thai, JustifyLow };
    switch (value) {
    case TxAlignCenter: return Center;
    case TxAlignRight: return Right;
    case TxAlignJustify: return Justify;
    case TxAlignDistribute: return Distribute;
    case TxAlignThaiDistribute: return Thai;
    case TxAlignJustifyLow: return JustifyLow;
    default: return Left;
    }
}

/// Margins and tabs of a text stand in its ruler; only styles have them with their other formats.
enum class Margins { InFirstLevel, InFormats, InRuler };

/// May be empty.
void addTabs(Bytes &out, const ContentNode &format)
{
    std::vector<std::pair<int, int>> tabs;
    format.forEachList(content::TabStop, [&tabs](const ContentNode &tab) {
        tabs.emplace_back(units(tab.number(content::TabPosition)), tab.number(content::TabKind));
    });
    out.u16(int(tabs.size()));
    for (const auto &[position, kind] : tabs)
        out.u16(position).u16(kind);
}

void addParagraph(Bytes &out, const ContentNode &f, Margins margins)
{
    using P = KParaPropImp;
    uint32_t mask = 0;
    int bullet = 0, wrapping = 0;
    // Several switches share one number. The mask says which of them the format mentions, the
    // value which are on, so that off and unmentioned stay different.
    const auto switches = [&](int &value, std::initializer_list<std::tuple<uint32_t, uint32_t, int>> all) {
        for (const auto &[id, bit, flag] : all) {
            mask |= f.has(id) ? bit : 0;
            value |= f.number(id) ? flag : 0;
        }
    };
    switches(bullet, { { content::HasBullet, P::HasBullet, 1 }, { content::BulletHasFont, P::BulletHasFont, 2 },
                         { content::BulletHasColor, P::BulletHasColor, 4 }, { content::BulletHasSize, P::BulletHasSize, 8 } });
    switches(wrapping, { { content::WrapsCharacters, P::AsianBreaks, 1 }, { content::KeepsWords, P::KeepsWords, 2 },
                           { content::HangsPunctuation, P::HangingMarks, 4 } });
    Bytes values;
    // The mask may hold bits of wrapping by now, so only the low four, those of the bullet, are
    // asked.
    if (mask & 0xF)
        values.u16(bullet);
    // Adds a bit and its value together. A reader finds the values by the bits alone, so these
    // calls must keep their order.
    const auto number = [&](uint32_t id, uint32_t bit, auto convert) {
        if (!f.has(id))
            return;
        mask |= bit;
        values.u16(convert(f.number(id)));
    };
    const auto plain = [](int value) { return value; };
    number(content::BulletCharacter, P::BulletChar, plain);
    number(content::BulletFont, P::BulletFont, plain);
    number(content::BulletSize, P::BulletSize, plain);
    if (f.has(content::BulletColor)) {
        mask |= P::BulletColor;
        values.u32(textColor(f.number(content::BulletColor)));
    }
    number(content::Alignment, P::Align, alignment);
    number(content::LineSpacing, P::LineSpacing, spacing);
    number(content::SpaceBefore, P::SpaceBefore, spacing);
    number(content::SpaceAfter, P::SpaceAfter, spacing);
    if (margins != Margins::InRuler) {
        number(content::LeftIndent, P::LeftMargin, units);
        number(content::FirstIndent, P::Indent, units);
    }
    // Some programs read the first level by other bits than the rest, which mean the same only when all are set.
    const bool saysAll = margins == Margins::InFirstLevel;
    // The first level names its default tab and tabs even if the format has none: an inch, or 576
    // units, and a count of 0.
    if (saysAll) {
        constexpr int Inch = 1440;
        mask |= P::DefaultTab | P::Tabs;
        values.u16(units(f.number(content::DefaultTab, Inch)));
        addTabs(values, f);
    }
    if (saysAll || f.number(content::FontAlignment) != TxBaselineAuto) // old files have no word for it
        number(content::FontAlignment, P::FontAlign, [](int value) { return value == TxBaselineRoman ? 0 : value; });
    // This number was worked out at the top, but its place is behind the font alignment.
    if (mask & P::Wrapping)
        values.u16(wrapping);
    number(content::RightToLeft, P::Direction, plain);
    // The mask is complete only now and yet goes first, which is why the values were kept apart.
    out.u32(mask).bytes(values);
}

/// `numbering`: which of the text's numberings the paragraph has, as later versions count.
void addCharacters(Bytes &out, const ContentNode &f, int numbering = 0)
{
    using C = KSpanPropImp;
    // Four bits from bit 10 on hold the numbering, so 15 is the highest: 3 gives 0xC00 and 15
    // gives 0x3C00.
    constexpr int Embossed = 0x200, Numbering = 0x3C00, FirstOfNumbering = 10;
    constexpr std::pair<uint32_t, int> styles[] = { { content::IsBold, C::Bold }, { content::IsItalic, C::Italic },
        { content::IsUnderlined, C::Underline }, { content::HasShadow, C::Shadow }, { content::IsEmbossed, Embossed } };
    uint32_t mask = numbering ? Numbering : 0;
    int style = numbering << FirstOfNumbering;
    for (const auto &[id, bit] : styles) {
        mask |= f.has(id) ? uint32_t(bit) : 0;
        style |= f.number(id) ? bit : 0;
    }
    Bytes values;
    if (mask)
        values.u16(style);
    const auto number = [&](uint32_t id, C::Mask bit, int value) {
        if (!f.has(id))
            return;
        mask |= bit;
        values.u16(value);
    };
    number(content::LatinFont, C::Font, f.number(content::LatinFont));
    number(content::AsianFont, C::OldAsianFont, f.number(content::AsianFont));
    number(content::SymbolFont, C::SymbolFont, f.number(content::SymbolFont));
    // Whole points only. Half ones become smaller: words that just fit into a column still do.
    number(content::FontSize, C::Size, int(std::ceil(f.number(content::FontSize) / double(TwipsPerPoint) - 0.5)));
    if (f.has(content::TextColor)) {
        mask |= C::Color;
        values.u32(textColor(f.number(content::TextColor)));
    }
    number(content::Position, C::Position, f.number(content::Position));
    out.u32(mask).bytes(values);
}

// ---- One text ----

/// From the model's number of a scheme to that of old files.
int schemeOf(int numbering)
{
    // The two sides number the schemes differently, so the word for a scheme links them: its
    // position in the list of old ones is the answer.
    const char *name = dml::codeWord(dml::kNumberings, numbering);
    const auto same = [name](const char *known) { return !strcmp(known, name); };
    return int(std::find_if(std::begin(kNumberingSchemes), std::end(kNumberingSchemes), same) - std::begin(kNumberingSchemes));
}

/// What follows each other in the same format counts as one, as other programs write it.
class Runs {
public:
    void add(uint32_t length, const QByteArray &format, bool startsNew = false)
    {
        // Formats are compared as finished bytes. Pieces of 5 and 7 letters with equal ones become
        // a single run of 12.
        if (startsNew || m_runs.empty() || m_runs.back().second != format)
            m_runs.emplace_back(0, format);
        m_runs.back().first += length;
    }
    Bytes write() const
    {
        Bytes out;
        for (const auto &[length, format] : m_runs)
            out.u32(length).bytes(format);
        return out;
    }

private:
    std::vector<std::pair<uint32_t, QByteArray>> m_runs;
};

// Serves for one text and one call of write(), which gives its records away. It keeps pointers to
// paragraphs, so the tree must stay in place until then.
class TextWriter {
public:
    TextWriter(const ContentNode &text, ActionRecords &actions)
        : m_text(text)
        , m_actions(actions)
    {
    }
    TextRecords write();

private:
    void readParagraph(const ContentNode &paragraph, bool isLast);
    int numberingOf(const ContentNode &paragraph);
    void writeFields();
    void writeLanguages();
    void writeRuler();
    void writeActions();
    void writeNumberings();

    const ContentNode &m_text;
    ActionRecords &m_actions;
    TextRecords m_out;
    QString m_letters;
    Runs m_paragraphs, m_runs;
    Bytes m_lengthsAndLevels;
    /// Paragraphs that begin at the same place, by the first of them.
    struct Indented {
        const ContentNode *paragraph;
        int letters;
    };
    std::vector<Indented> m_levels[5];
    struct Numbering {
        int scheme, first; ///< -1: a picture
        int picture;
        bool operator==(const Numbering &o) const { return scheme == o.scheme && first == o.first && picture == o.picture; }
    };
    std::vector<Numbering> m_numberings;
    int m_lastNumbering = 0;
};

/// Equal ones share their number; 0 is none.
int TextWriter::numberingOf(const ContentNode &paragraph)
{
    // addCharacters has four bits for the number, and 0 means none. Once 15 are known, a further
    // different one isn't kept, and its paragraphs get 0.
    constexpr size_t Most = 15;
    if (!paragraph.has(content::Numbering) && !paragraph.has(content::BulletPictureNumber))
        return 0;
    // A paragraph with just a picture gets the scheme -1, by which writeNumberings tells it apart.
    // Counting begins at 1 unless stated.
    const Numbering own { paragraph.number(content::Numbering, -1), paragraph.number(content::NumberingStart, 1), paragraph.number(content::BulletPictureNumber, -1) };
    auto known = std::find(m_numberings.begin(), m_numberings.end(), own);
    if (known == m_numberings.end() && m_numberings.size() == Most)
        return 0;
    if (known == m_numberings.end())
        known = m_numberings.insert(known, own);
    return int(known - m_numberings.begin()) + 1;
}

static bool isIndentedLike(const ContentNode &a, const ContentNode &b)
{
    // An indent that isn't stated differs from one that is stated as 0.
    const auto isSame = [&](uint32_t id) { return a.has(id) == b.has(id) && a.number(id) == b.number(id); };
    return isSame(content::LeftIndent) && isSame(content::FirstIndent);
}

void TextWriter::readParagraph(const ContentNode &paragraph, bool isLast)
{
    // The level is kept within the five lists of m_levels.
    const int level = qBound(0, paragraph.number(content::Level), 4), start = m_letters.size();
    const int numbering = numberingOf(paragraph);
    for (const ContentNode &run : paragraph.children) {
        const bool isEnd = isLast && &run == &paragraph.children.back(); // with the mark that isn't written
        // Empty runs add nothing, except the last of the text: the mark at the end takes its
        // format.
        if (run.text.isEmpty() && !isEnd)
            continue;
        m_letters += run.text;
        Bytes format;
        addCharacters(format, run, numbering);
        // The mark counts although no letter stands for it. With "Hi" as the whole text, run and
        // paragraph both have a length of 3 for 2 letters.
        m_runs.add(uint32_t(run.text.size() + isEnd), format);
    }
    const auto length = uint32_t(m_letters.size() - start + isLast);
    m_lengthsAndLevels.u32(length).u16(level);
    std::vector<Indented> &all = m_levels[level];
    auto alike = std::find_if(all.begin(), all.end(), [&](const Indented &known) { return isIndentedLike(*known.paragraph, paragraph); });
    if (alike == all.end())
        alike = all.insert(alike, { &paragraph, 0 });
    // The letters are the weight by which writeRuler chooses among the indents of a level.
    alike->letters += int(length);
    Bytes format;
    addParagraph(format.u16(level), paragraph, Margins::InRuler);
    // Some programs give one number or bullet to all paragraphs of a run.
    m_paragraphs.add(length, format, numbering != std::exchange(m_lastNumbering, numbering));
}

TextRecords TextWriter::write()
{
    const auto last = std::find_if(m_text.children.rbegin(), m_text.children.rend(),
        [](const ContentNode &node) { return node.tag == content::Paragraph; });
    for (const ContentNode &node : m_text.children) {
        if (node.tag == content::Paragraph)
            readParagraph(node, &node == &*last);
    }
    // A field takes the place of one letter. This has to come after all letters are read and
    // before they are written; positions outside the text are passed over.
    m_text.child(content::Fields).forEachList(content::FieldEntry, [this](const ContentNode &field) {
        const int position = field.number(content::FieldPosition);
        if (position >= 0 && position < m_letters.size())
            m_letters[position] = QLatin1Char('*');
    });
    RecordWriter &out = m_out.text;
    out.add(RtTextHeader, Bytes().u32(uint32_t(m_text.number(content::TextType))));
    constexpr ushort FirstForeign = 0x80;
    // One letter above 0x7F makes the whole text take 16 bits for each letter instead of 8.
    const bool isPlain = std::all_of(m_letters.cbegin(), m_letters.cend(), [](QChar letter) { return letter.unicode() < FirstForeign; });
    if (!m_letters.isEmpty())
        out.add(isPlain ? RtTextBytes : RtTextChars, isPlain ? m_letters.toLatin1() : QByteArray(Bytes().text(m_letters)));
    // With only levels, no formats are written. Otherwise the runs of paragraphs and then those of
    // characters share one record with nothing between them, and the sum of the lengths is what
    // shows where the second list begins.
    if (m_text.number(content::HasOnlyLevels))
        out.add(RtTextLevels, m_lengthsAndLevels);
    else if (const Bytes paragraphs = m_paragraphs.write(); paragraphs.size())
        out.add(RtTextStyle, Bytes().bytes(paragraphs).bytes(m_runs.write()));
    writeFields();
    writeLanguages();
    writeRuler();
    writeActions();
    writeNumberings();
    return std::move(m_out);
}

void TextWriter::writeFields()
{
    m_text.child(content::Fields).forEachList(content::FieldEntry, [this](const ContentNode &field) {
        // The pattern has a fixed room of 64 letters. At most 63 are taken, so at least one zero
        // ends it.
        constexpr int FormatLength = 64, Rest = 3;
        // The kind of field is also the type of its record. Kinds other than the two below hold
        // just their position.
        const int kind = field.number(content::FieldKind);
        Bytes contents;
        contents.i32(field.number(content::FieldPosition));
        if (kind == RtDateTimeField)
            contents.u8(field.number(content::FieldFormat)).zeros(Rest);
        else if (kind == RtRtfDateTimeField)
            contents.text(field.string(content::FieldPattern).left(FormatLength - 1).leftJustified(FormatLength, QChar(0)));
        m_out.text.add(kind, contents);
    });
}

void TextWriter::writeLanguages()
{
    constexpr int TextLanguages = 0x0FAA;
    enum Mask { Spelling = 1, Language = 2, OtherLanguage = 4 };
    Bytes all;
    for (const ContentNode &run : m_text.children) {
        if (run.tag != content::LanguageRun)
            continue;
        uint32_t mask = 0;
        Bytes values;
        for (const auto &[id, bit] : { std::pair { content::Proofing, Spelling }, { content::Language, Language }, { content::OtherLanguage, OtherLanguage } }) {
            if (!run.has(id))
                continue;
            mask |= bit;
            values.u16(run.number(id));
        }
        // Only lengths are written, not places: a run from 5 to 12 becomes 7, so the runs have to
        // follow each other without gaps.
        all.u32(uint32_t(run.number(content::RunEnd) - run.number(content::RunStart))).u32(mask).bytes(values);
    }
    if (all.size())
        m_out.text.add(TextLanguages, all);
}

/// One for the whole text: paragraphs of a level can't differ, so all begin where most letters do.
void TextWriter::writeRuler()
{
    // The last two stand for level 0 and are shifted by the level: the margin of level 2 is 0x20,
    // its indent 0x400.
    enum Mask : uint32_t { DefaultTab = 1, Tabs = 4, FirstMargin = 8, FirstIndent = 0x100 };
    uint32_t mask = 0;
    Bytes values;
    // Tabs are the same for all levels, and the first paragraph speaks for the rest.
    const ContentNode &first = m_text.child(content::Paragraph);
    if (first.has(content::DefaultTab)) {
        mask |= DefaultTab;
        values.u16(units(first.number(content::DefaultTab)));
    }
    if (first.has(content::TabStop)) {
        mask |= Tabs;
        addTabs(values, first);
    }
    for (int i = 0; i < 5; ++i) {
        // With 20 letters beginning at 0 and 50 at 360 twips, the whole level begins at 360, or
        // 144 units. Among equals the first wins.
        const auto most = std::max_element(m_levels[i].begin(), m_levels[i].end(), [](const Indented &a, const Indented &b) { return a.letters < b.letters; });
        for (const auto &[id, bit] : { std::pair { content::LeftIndent, FirstMargin }, { content::FirstIndent, FirstIndent } }) {
            if (most == m_levels[i].end() || !most->paragraph->has(id))
                continue;
            mask |= bit << i;
            values.u16(units(most->paragraph->number(id)));
        }
    }
    if (mask)
        m_out.text.add(RtTextRuler, Bytes().u32(mask).bytes(values));
}

void TextWriter::writeActions()
{
    m_text.child(content::Interactions).forEachList(content::ActionList, [this](const ContentNode &piece) {
        for (const bool onHover : { false, true }) {
            const uint32_t id = onHover ? content::ActionOnHover : content::ActionOnClick;
            // The range belongs to the action written just ahead of it, so it is left out when
            // write() answers false.
            if (!piece.has(id) || !m_actions.write(m_out.text, piece.list(id), onHover))
                continue;
            m_out.text.add(RtTextLinkRange, Bytes().i32(piece.number(content::ActionStart)).i32(piece.number(content::ActionEnd)), onHover);
        }
    });
}

void TextWriter::writeNumberings()
{
    constexpr uint32_t HasPicture = 0x800000, HasScheme = 0x2000000, Scheme = 0x1000000;
    if (m_numberings.empty())
        return;
    Bytes all;
    const auto end = [&all] { all.u32(0).u32(0); }; // nothing about characters and languages
    all.u32(0); // what paragraphs without a number have
    end();
    // These follow in the order of their numbers. As the entry for 0 stands ahead, a paragraph
    // with the number 2 finds its own in third place.
    for (const Numbering &numbering : m_numberings) {
        if (numbering.scheme < 0)
            all.u32(HasPicture).u16(numbering.picture);
        else
            all.u32(HasScheme | Scheme).u16(true).u16(schemeOf(numbering.scheme)).u16(numbering.first);
        end();
    }
    m_out.numberings = all;
}

}

TextRecords textRecords(const ContentNode &text, ActionRecords &actions)
{
    return TextWriter(text, actions).write();
}

void writeTextStyles(RecordWriter &out, const ContentNode &styles, StylesOf owner)
{
    // Titles have one level, all others five; both loops below keep to this.
    const auto levelsOf = [](int kind) { return kind == TitleText || kind == CenteredTitle ? 1 : 5; };
    for (const ContentNode &kind : styles.children) {
        const int type = kind.number(content::TextType);
        if (owner == StylesOf::Document && type != OtherText)
            continue;
        Bytes levels;
        int count = 0;
        for (const ContentNode &level : kind.children) {
            if (count == levelsOf(type))
                break;
            // The paragraph's half of a level has to come before that of its characters: the
            // latter completes the level and raises the count, and a count of 0 is how the first
            // level is known.
            if (level.tag == content::ParagraphStyle)
                addParagraph(levels, level, count ? Margins::InFormats : Margins::InFirstLevel);
            else if (level.tag == content::RunStyle)
                addCharacters(levels, level);
            count += level.tag == content::RunStyle;
        }
        out.add(RtMasterTextStyle, Bytes().u16(count).bytes(levels), type);
    }
    // These are like the ones above in all.
    for (int kind = CenteredBody; kind < TextKinds && owner == StylesOf::Master; ++kind) {
        // These levels state nothing: each has its number and two empty masks, so five of them
        // take 52 bytes with their count.
        Bytes levels;
        for (int level = 0; level < levelsOf(kind); ++level)
            levels.u16(level).u32(0).u32(0);
        out.add(RtMasterTextStyle, Bytes().u16(levelsOf(kind)).bytes(levels), kind);
    }
}

}
