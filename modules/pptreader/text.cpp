/*
 * Turns the records of one text into runs over character positions and writes them as DrawingML.
 * The constructor gathers text, formats, fields and links, and applies the ruler only when all
 * records are read. Writing cuts the text at '\r' into paragraphs, and these into pieces wherever
 * a format, a language, a field or a link begins or ends. writeParagraph() leaves the level's
 * colour in the Part, where the writing of characters finds it. Formats state what their mask
 * names and inherit the rest.
 */
#include "modules/pptreader/text.h"

#include "core/base/units.h"
#include "core/markup/dml_embossing.h"
#include "core/markup/languages.h"

#include <algorithm>

namespace ppt {

constexpr double kEmuPerUnit = EmuPerInch / 576;

// ---- Reading ----

Text::Text(const std::vector<Record> &records, const Record &later)
{
    Action action;
    Record ruler; // may stand before the paragraphs that it is for
    for (const Record &record : records) {
        Cursor c = record.cursor();
        switch (record.type) {
        case RtTextHeader:
            // The kind later indexes the styles in write(), so a number outside the known kinds
            // moves to the nearest one: -1 becomes 0.
            m_kind = qBound(0, c.i32(), int(TextKinds) - 1);
            break;
        case RtTextChars:
            m_text = record.string();
            break;
        case RtTextBytes:
            m_text = QString::fromLatin1(record.data, record.size);
            break;
        case RtTextStyle:
            readStyles(c);
            break;
        case RtTextRuler:
            ruler = record;
            break;
        case RtTextLevels:
            // Lengths add up to the position after each run: 5 and 8 give the ends 5 and 13. A
            // length and a level take six bytes.
            for (int end = 0; c.left() >= 6;) {
                end += int(qMin(c.u32(), 0xFFFFFu));
                m_paragraphs.push_back({ end, qBound(0, c.u16(), 4), {} });
            }
            break;
        case RtSlideNumberField:
        case RtDateTimeField:
        case RtGenericDateField:
        case RtHeaderField:
        case RtFooterField:
        case RtRtfDateTimeField: {
            Field field { c.i32(), record.type, 0, {} };
            if (field.type == RtDateTimeField)
                field.format = c.u8();
            if (field.type == RtRtfDateTimeField) {
                field.formatText = Record { 0, 0, c.data(), c.left() }.string().section(QChar(0), 0, 0);
            }
            m_fields.push_back(field);
            break;
        }
        case RtTextLanguages:
            readLanguages(c);
            break;
        case RtInteractiveInfo:
            action = { record, record.instance == 1 };
            break;
        case RtTextLinkRange: {
            // A range belongs to the action read last before it, and is dropped if there was none.
            const int start = c.i32();
            if (action.info)
                m_links.push_back({ start, c.i32(), action });
            break;
        }
        default:
            break;
        }
    }
    constexpr int LettersOfStep = 100;
    Budget::take(m_text.size() / LettersOfStep); // many shapes may name one text
    // Only now are the paragraph runs complete. Applied where it was met, a ruler before the style
    // record would be lost, as readStyles() clears the runs.
    if (ruler)
        readRuler(ruler.cursor());
    m_later = readLaterBullets(later);
}

// Character runs follow the paragraph runs with no count between them: the first list is over when
// its lengths cover the text and one position more, for the last paragraph's end. For "ab\rcd"
// that is 6, so runs of 3 and 3 finish it. The text must therefore be read before its styles.
void Text::readStyles(Cursor c)
{
    const int length = m_text.size() + 1;
    m_paragraphs.clear();
    m_characters.clear();
    for (int end = 0; end < length && c.left();) {
        end += int(qMin(c.u32(), uint32_t(length)));
        ParagraphRun run { end, qBound(0, c.u16(), 4), {} };
        run.format.read(c);
        m_paragraphs.push_back(run);
    }
    for (int end = 0; end < length && c.left();) {
        end += int(qMin(c.u32(), uint32_t(length)));
        CharRun run { end, {} };
        run.format.read(c);
        m_characters.push_back(run);
    }
}

void Text::readLanguages(Cursor c)
{
    for (int end = 0; end <= m_text.size() && c.left();) {
        end += int(qMin(c.u32(), 0xFFFFFu));
        m_languages.push_back({ end, {} });
        m_languages.back().language.read(c);
    }
}

/// Margins of the levels of this text.
void Text::readRuler(Cursor c)
{
    // The bits for margins and indents repeat for five levels, shifted by the level: level 2,
    // counted from 0, has its margin at 8 << 2 = 0x20 and its indent at 0x100 << 2 = 0x400.
    enum Mask : uint32_t { DefaultTab = 1, Levels = 2, Tabs = 4, FirstMargin = 8, FirstIndent = 0x100 };
    const uint32_t mask = c.u32();
    KParaPropImp levels[5];
    c.skip(mask & Levels ? 2 : 0);
    const int defaultTab = mask & DefaultTab ? c.i16() : 0;
    std::vector<Tab> tabs;
    if (mask & Tabs) {
        for (int count = qMin(c.u16(), 100); count > 0; --count) {
            const int position = c.i16();
            tabs.push_back({ position, c.u16() });
        }
    }
    for (int i = 0; i < 5; ++i) {
        KParaPropImp &format = levels[i];
        if (mask & FirstMargin << i) {
            format.leftMargin = c.i16();
            format.mask |= KParaPropImp::LeftMargin;
        }
        if (mask & FirstIndent << i) {
            format.indent = c.i16();
            format.mask |= KParaPropImp::Indent;
        }
        if (!tabs.empty()) {
            format.tabs = tabs;
            format.mask |= KParaPropImp::Tabs;
        }
        if (defaultTab > 0) {
            format.defaultTab = defaultTab;
            format.mask |= KParaPropImp::DefaultTab;
        }
    }
    // The ruler lies underneath: what a paragraph states itself is merged over it and wins. Levels
    // were bounded to 0 to 4 when read, so they fit the array.
    for (ParagraphRun &run : m_paragraphs) {
        KParaPropImp format = levels[run.level];
        format.merge(run.format);
        run.format = format;
    }
    // Without runs the ruler would have nothing to act on, so one run of level 0 covers the text
    // and its end.
    if (m_paragraphs.empty())
        m_paragraphs.push_back({ m_text.size() + 1, 0, levels[0] });
}

/// The run in which a position lies.
template <class Run> static auto runAt(const std::vector<Run> &runs, int position)
{
    // Ends are exclusive and must ascend for the binary search. With ends 3 and 6, position 2
    // finds the first run, 3 the second, and 6 none.
    return std::upper_bound(runs.begin(), runs.end(), position, [](int position, const Run &run) { return position < run.end; });
}

const Text::ParagraphRun &Text::paragraphAt(int position) const
{
    static const ParagraphRun plain { 0, 0, {} };
    const auto run = runAt(m_paragraphs, position);
    return run == m_paragraphs.end() ? plain : *run;
}

// Adds the language to the character format. The end is the nearer one of the two runs: formats up
// to 10 and a language up to 4 give 4, and the caller asks again from there.
KSpanPropImp Text::charactersAt(int position, int *end) const
{
    const auto run = runAt(m_characters, position);
    const auto language = runAt(m_languages, position);
    *end = run == m_characters.end() ? m_text.size() : run->end;
    KSpanPropImp format = run == m_characters.end() ? KSpanPropImp() : run->format;
    if (language != m_languages.end()) {
        *end = qMin(*end, language->end);
        format.language = language->language;
    }
    return format;
}

// ---- Writing ----

static void writeSpacing(xml::Writer &w, const char *name, int value)
{
    w.start(name);
    // Percent are written in thousandths: 90 becomes 90000. Negative values are a fixed height in
    // hundredths of a point: -16 is 16/576 inch, or 2 points, and becomes 200.
    if (value >= 0)
        w.empty("a:spcPct").attribute("val", value * 1000);
    else // points, from 576 to an inch
        w.empty("a:spcPts").attribute("val", qRound(-value * 12.5));
    w.end();
}

/// Against the shape or the slide that the text stands on, where those are dark or coloured.
static const char *defaultTextShadow(const Part &part, const KSpanPropImp &f)
{
    constexpr int NearlyBlack = 0x10;
    const QRgb rgb = part.rgbOfText(f.has(KSpanPropImp::Color) ? f.color : part.levelColor);
    // All three channels must be below 16: 0F0F0F counts as black, 100000 doesn't.
    const bool isBlack = qRed(rgb) < NearlyBlack && qGreen(rgb) < NearlyBlack && qBlue(rgb) < NearlyBlack;
    if (!part.isTextOnFill && !part.isOnColor)
        return "C0C0C0";
    return isBlack ? "FFFFFF" : "000000";
}

static void writeFont(Part &part, const char *element, int index)
{
    const Font font = part.deck.font(index);
    if (font.name.isEmpty())
        return;
    part.w.empty(element).attribute("typeface", font.name);
    if (font.pitchAndFamily)
        part.w.attribute("pitchFamily", int(int8_t(font.pitchAndFamily)));
    if (font.charSet != 1)
        part.w.attribute("charset", int(int8_t(font.charSet)));
}

// Leaves the element open, so that callers can put the characters' format inside before they end
// it. `f` is what gets stated, `inherited` what completes it where one member alone isn't enough
// for a value. Attributes come first, then the children in the order that the schema fixes.
static void writeParagraphFormat(
    Part &part, const char *name, const KParaPropImp &f, const KParaPropImp &inherited, int level)
{
    using P = KParaPropImp;
    static constexpr const char *aligns[] = { "l", "ctr", "r", "just", "dist", "thaiDist", "justLow" };
    static constexpr const char *fontAligns[] = { "base", "t", "ctr", "b" };
    static constexpr const char *tabKinds[] = { "l", "ctr", "r", "dec" };
    xml::Writer &w = part.w;
    KParaPropImp whole = inherited;
    whole.merge(f);
    w.start(name);
    // What counts is the first line's distance from the others.
    if (f.mask & (P::LeftMargin | P::Indent)) {
        // Either member changes the written distance, so both attributes are stated when one
        // member is. A margin of 216 with an indent of 0 gives -216 units before scaling: the
        // first line hangs out.
        w.attribute("marL", qRound(qMax(0, whole.leftMargin) * kEmuPerUnit));
        w.attribute("indent", qRound((whole.indent - whole.leftMargin) * kEmuPerUnit));
    }
    if (level > 0)
        w.attribute("lvl", level);
    if (f.has(P::Align) && f.align < int(std::size(aligns)))
        w.attribute("algn", aligns[f.align]);
    if (f.has(P::DefaultTab) && f.defaultTab > 0)
        w.attribute("defTabSz", qRound(f.defaultTab * kEmuPerUnit));
    if (f.has(P::Direction))
        w.attribute("rtl", f.direction == 1);
    const std::pair<P::Mask, const char *> breaks[]
        = { { P::AsianBreaks, "eaLnBrk" }, { P::KeepsWords, "latinLnBrk" }, { P::HangingMarks, "hangingPunct" } };
    for (const auto &[bit, attribute] : breaks) {
        // Dividing by the lowest bit of the group brings a mask bit to its place in the wrapping
        // word. KeepsWords is turned round, since latinLnBrk allows words to be broken: with the
        // bit set, true != true gives false.
        if (f.has(bit))
            w.attribute(attribute, bool(f.wrapping & int(bit / P::AsianBreaks)) != (bit == P::KeepsWords));
    }
    if (f.has(P::FontAlign) && f.fontAlign < int(std::size(fontAligns)))
        w.attribute("fontAlgn", fontAligns[f.fontAlign]);

    if (f.has(P::LineSpacing))
        writeSpacing(w, "a:lnSpc", f.lineSpacing);
    if (f.has(P::SpaceBefore))
        writeSpacing(w, "a:spcBef", f.spaceBefore);
    if (f.has(P::SpaceAfter))
        writeSpacing(w, "a:spcAft", f.spaceAfter);

    // Whether there is a bullet depends on the whole, while its looks are written only if `f`
    // states something of it.
    const bool hasBullet = whole.bulletFlags & P::HasBullet;
    if (hasBullet && f.mask & P::OfBullet) {
        // Switched off, the bullet looks like its text, also where the level says otherwise.
        const auto isLikeText = [&](P::Mask own) { return f.has(own) && !(whole.bulletFlags & own); };
        if (whole.bulletFlags & P::BulletHasColor && whole.has(P::BulletColor)) {
            w.start("a:buClr");
            part.writeTextColor(whole.bulletColor);
            w.end();
        } else if (isLikeText(P::BulletHasColor)) {
            w.empty("a:buClrTx");
        }
        // Positive sizes are percent of the text, held between 25 and 400; negative ones are
        // points, so -18 becomes 1800 hundredths.
        if (whole.bulletFlags & P::BulletHasSize && whole.bulletSize > 0)
            w.empty("a:buSzPct").attribute("val", qBound(25, whole.bulletSize, 400) * 1000);
        else if (whole.bulletFlags & P::BulletHasSize && whole.bulletSize < 0)
            w.empty("a:buSzPts").attribute("val", qMin(-whole.bulletSize, 4000) * 100);
        else if (isLikeText(P::BulletHasSize))
            w.empty("a:buSzTx");
        const bool isLikeItsText = f.later.scheme >= 0 && part.deck.isFromLibreOffice();
        if (whole.bulletFlags & P::BulletHasFont && whole.has(P::BulletFont) && !isLikeItsText)
            writeFont(part, "a:buFont", whole.bulletFont);
        else if (isLikeItsText || isLikeText(P::BulletHasFont))
            w.empty("a:buFontTx");
    }
    const bool isNone = f.has(P::HasBullet) && !hasBullet; // whatever it looked like where it comes from
    const QString picture = isNone ? QString() : part.relatePicture(part.deck.bulletPicture(f.later.picture));
    // The element takes one kind of bullet. Switched off goes before all; then a picture beats a
    // number, and a number beats a sign.
    if (isNone) {
        w.empty("a:buNone");
    } else if (!picture.isEmpty()) {
        w.start("a:buBlip");
        w.empty("a:blip").attribute("r:embed", picture);
        w.end();
    } else if (f.later.scheme >= 0 && f.later.scheme < int(std::size(kNumberingSchemes))) {
        w.empty("a:buAutoNum").attribute("type", kNumberingSchemes[f.later.scheme]);
        if (f.later.first > 1)
            w.attribute("startAt", f.later.first);
    } else if (hasBullet && f.mask & (P::HasBullet | P::BulletChar)) {
        // A bullet that is on but has no sign, or a zero one, falls back to the round dot U+2022.
        const ushort sign = whole.has(P::BulletChar) && whole.bulletChar ? whole.bulletChar : 0x2022;
        w.empty("a:buChar").attribute("char", QString(QChar(sign)));
    }
    if (f.has(P::Tabs) && !f.tabs.empty()) {
        w.start("a:tabLst");
        for (const Tab &tab : f.tabs) {
            w.empty("a:tab").attribute("pos", qRound(tab.position * kEmuPerUnit));
            w.attribute("algn", tabKinds[tab.kind & 3]);
        }
        w.end();
    }
}

// Unlike writeParagraphFormat(), this also ends its element. The name a:defRPr marks a level, for
// which an Asian font is never moved to a:cs.
static void writeCharFormat(
    Part &part, const char *name, const KSpanPropImp &f, const std::vector<Action> &actions, const ThemeFonts &theme = {})
{
    xml::Writer &w = part.w;
    const bool isLevel = !strcmp(name, "a:defRPr");
    w.start(name);
    if (f.language.number)
        w.attribute("lang", dml::languageTag(f.language.number));
    if (!f.language.isChecked)
        w.attribute("noProof", true);
    if (f.has(KSpanPropImp::Size) && f.size > 0)
        w.attribute("sz", f.size * 100);
    if (f.has(KSpanPropImp::Bold))
        w.attribute("b", bool(f.styles & KSpanPropImp::Bold));
    if (f.has(KSpanPropImp::Italic))
        w.attribute("i", bool(f.styles & KSpanPropImp::Italic));
    if (f.has(KSpanPropImp::Underline))
        w.attribute("u", f.styles & KSpanPropImp::Underline ? "sng" : "none");
    if (f.has(KSpanPropImp::Position))
        w.attribute("baseline", f.position * 1000);
    // Letters that stand out are seen by their shadow alone.
    const bool isEmbossed = f.mask & f.styles & KSpanPropImp::Emboss;
    // Embossed letters take the colour of the ground. Otherwise a stated colour goes first, and
    // part.statesColor forces the level's colour where the run has none.
    if (isEmbossed || f.has(KSpanPropImp::Color) || part.statesColor) {
        w.start("a:solidFill");
        part.writeTextColor(isEmbossed ? part.textGround : f.has(KSpanPropImp::Color) ? f.color : part.levelColor);
        w.end();
    }
    if (isEmbossed) {
        dml::writeEmbossing(w);
    } else if (f.mask & (KSpanPropImp::Shadow | KSpanPropImp::Emboss)) {
        // Also written when the shadow is switched off: the empty list then takes away one that
        // the level would give.
        w.start("a:effectLst");
        if (f.styles & KSpanPropImp::Shadow) {
            // Blur and distance are 3 points of 12700 EMU, the direction 45 degrees in steps of
            // 1/60000.
            w.start("a:outerShdw").attribute("blurRad", 38100).attribute("dist", 38100).attribute("dir", 2700000);
            w.attribute("algn", "tl");
            w.empty("a:srgbClr").attribute("val", defaultTextShadow(part, f));
            w.end();
        }
        w.end();
    }
    const struct {
        KSpanPropImp::Mask bit;
        const char *element;
        int font;
        const QString &ofTheme;
        const char *references[2];
    } fonts[] = { { KSpanPropImp::Font, "a:latin", f.font, theme.latin, { "+mn-lt", "+mj-lt" } },
        { KSpanPropImp::OldAsianFont, "a:ea", f.asianFont, theme.asian, { "+mn-ea", "+mj-ea" } } };
    for (const auto &entry : fonts) {
        if (!f.has(entry.bit))
            continue;
        const bool isWestern = entry.bit == KSpanPropImp::OldAsianFont && !isLevel && part.deck.font(entry.font).charSet == 0;
        // A font named like the theme's becomes a reference, so it changes along with the theme.
        // The bool picks the entry: 0 for +mn, 1 for +mj.
        if (!entry.ofTheme.isEmpty() && part.deck.font(entry.font).name == entry.ofTheme)
            w.empty(entry.element).attribute("typeface", entry.references[theme.ofTitles]);
        else // one without the letters doesn't take the place of the level's
            writeFont(part, isWestern ? "a:cs" : entry.element, entry.font);
    }
    if (f.has(KSpanPropImp::SymbolFont))
        writeFont(part, "a:sym", f.symbolFont);
    for (const Action &action : actions)
        writeAction(part, action);
    w.end();
}

const std::array<const char *, 9> kLevelElements
    = { "a:lvl1pPr", "a:lvl2pPr", "a:lvl3pPr", "a:lvl4pPr", "a:lvl5pPr", "a:lvl6pPr", "a:lvl7pPr", "a:lvl8pPr", "a:lvl9pPr" };

// With TitleText as `deeper`, only the given levels are written; otherwise nine, the further ones
// copied from the last given level with new margins.
void writeTextLevels(Part &part, const TextLevels &levels, const ThemeFonts &theme, int deeper)
{
    constexpr int Inch = 576;
    const size_t count = deeper == TitleText ? levels.size() : kLevelElements.size();
    for (size_t i = 0; i < count; ++i) {
        LevelFormat level = levels[qMin(i, levels.size() - 1)];
        if (i >= levels.size()) {
            KParaPropImp &format = level.paragraph;
            // Indents are kept absolute, as writeParagraphFormat() subtracts the margin again. For
            // index 5 of body text the margin is 5 * 288 + 144 = 1584 and the indent 1584 - 144 =
            // 1440. Other kinds get the margin 1440 and keep the copied level's distance.
            const int indent = deeper == BodyText ? -Inch / 4 : format.indent - format.leftMargin;
            format.leftMargin = int(i) * Inch / 2 + (deeper == BodyText ? Inch / 4 : 0);
            format.indent = format.leftMargin + indent;
            format.mask |= KParaPropImp::LeftMargin | KParaPropImp::Indent;
        }
        writeParagraphFormat(part, kLevelElements[i], level.paragraph, {}, 0);
        writeCharFormat(part, "a:defRPr", level.characters, {}, theme);
        part.w.end();
    }
}

// The kind below is taken out of each level, yet still goes along as the inherited format: if only
// the margin differs, the indent is needed to write the distance.
void writeOwnTextLevels(Part &part, const TextStyles &styles, int kind)
{
    for (size_t i = 0; i < styles[size_t(kind)].size(); ++i) {
        const LevelFormat &below = styles[kindBelow(kind)][i];
        LevelFormat own = styles[size_t(kind)][i];
        own.paragraph.leaveOut(below.paragraph);
        own.characters.leaveOut(below.characters);
        writeParagraphFormat(part, kLevelElements[i], own.paragraph, below.paragraph, 0);
        writeCharFormat(part, "a:defRPr", own.characters, {});
        part.w.end();
    }
}

LevelFormat Text::wholeFormat(const TextLevels &styles) const
{
    int end = 0;
    LevelFormat whole = styles[0];
    whole.paragraph.merge(paragraphAt(0).format);
    whole.characters.merge(charactersAt(0, &end));
    return whole;
}

// Changes the runs for good: write() and wholeFormat() then see only the rest.
void Text::leaveOut(const LevelFormat &known)
{
    for (ParagraphRun &run : m_paragraphs)
        run.format.leaveOut(known.paragraph);
    for (CharRun &run : m_characters)
        run.format.leaveOut(known.characters);
}

void Text::write(Part &part, const TextStyles &styles) const
{
    // The bound includes the size, so an empty text still gives one paragraph, and "ab\r" gives
    // "ab" and an empty one.
    for (int start = 0; start <= m_text.size() && part.goesOn();) {
        int end = m_text.indexOf(QLatin1Char('\r'), start);
        if (end < 0)
            end = m_text.size();
        writeParagraph(part, styles[size_t(m_kind)], start, end);
        start = end + 1;
    }
}

void Text::writeParagraph(Part &part, const TextLevels &levels, int start, int end) const
{
    const ParagraphRun &run = paragraphAt(start);
    const KSpanPropImp &inherited = levels[size_t(run.level)].characters;
    // Set before the first characters are written, as writeCharFormat() and defaultTextShadow()
    // fall back on it for runs without a colour.
    part.levelColor = inherited.has(KSpanPropImp::Color) ? inherited.color : 0x01000000;
    KParaPropImp format = run.format;
    int runEnd = 0;
    // Four bits in the styles of the first character number the bullet among those of later
    // versions: 0x0C00 >> 10 gives 3. A number behind the end of the list, or an empty entry,
    // changes nothing.
    const size_t later = size_t(charactersAt(start, &runEnd).styles >> 10 & 0xF);
    if (later < m_later.size() && m_later[later])
        format.later = m_later[later];
    part.w.start("a:p");
    writeParagraphFormat(part, "a:pPr", format, levels[size_t(run.level)].paragraph, run.level);
    part.w.end();
    const size_t compared = (m_fields.size() + m_links.size()) / kRecordsOfStep;
    // Every limit below lies behind `position`, so the loop moves on each time. With one format
    // for 0 to 10 and a link from 3 to 6, the pieces are 0-3, 3-6 and 6-10.
    for (int position = start; position < end && part.goesOn(compared);) {
        const KSpanPropImp characters = charactersAt(position, &runEnd);
        int next = qMin(runEnd, end);
        const Field *field = nullptr;
        for (const Field &candidate : m_fields) {
            if (candidate.position == position)
                field = &candidate;
            else if (candidate.position > position)
                next = qMin(next, candidate.position);
        }
        if (field)
            next = position + 1;
        // Cutting at both borders makes a link hold for all of a piece or none of it, which
        // writePiece() relies on.
        for (const LinkRange &link : m_links) {
            for (const int border : { link.start, link.end }) {
                if (border > position)
                    next = qMin(next, border);
            }
        }
        writePiece(part, position, next, characters, field);
        position = next;
    }
    writeCharFormat(part, "a:endParaRPr", charactersAt(end, &runEnd), {});
    part.w.end();
}

// A type makes a live field, a:fld, and text alone a plain run, as for headers, footers and fixed
// dates. If both are empty, as for a page without a footer, nothing is written.
void Text::writeField(Part &part, const Field &field, const KSpanPropImp &format, const std::vector<Action> &actions) const
{
    const IoHeaderFooter &page = part.headerFooter;
    xml::Writer &w = part.w;
    QString type, text;
    switch (field.type) {
    case RtSlideNumberField:
        type = QStringLiteral("slidenum");
        text = QStringLiteral("‹#›");
        break;
    case RtHeaderField:
        text = page.header;
        break;
    case RtFooterField:
        text = page.footer;
        break;
    case RtGenericDateField:
        if (page.flags & IoHeaderFooter::FixedDate)
            text = page.date;
        else
            type = dateField(page.dateFormat);
        break;
    case RtRtfDateTimeField:
        type = QLatin1String("datetime") + field.formatText;
        break;
    default:
        type = dateField(field.format);
        break;
    }
    if (type.isEmpty() && text.isEmpty())
        return;
    const bool isNumber = field.type == RtSlideNumberField;
    // Only dates come here with a type and no text, so the element gets something to show.
    if (text.isEmpty())
        text = dateShown(type);
    w.start(type.isEmpty() ? "a:r" : "a:fld");
    if (!type.isEmpty()) {
        w.attribute("id", isNumber ? "{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" : "{5BCAD085-E8A6-8845-BD4E-CB4CCA059FC4}");
        w.attribute("type", type);
    }
    writeCharFormat(part, "a:rPr", format, actions);
    w.start("a:t");
    w.text(text);
    w.end();
    w.end();
}

/// Fields stand for one character; lines end with a mark that is an element of its own.
void Text::writePiece(Part &part, int start, int end, const KSpanPropImp &format, const Field *field) const
{
    xml::Writer &w = part.w;
    std::vector<Action> actions;
    // Testing the start is enough, since no piece crosses a border. Where ranges overlap, all
    // their actions apply.
    for (const LinkRange &link : m_links) {
        if (link.start <= start && start < link.end)
            actions.push_back(link.action);
    }
    if (field)
        return writeField(part, *field, format, actions);
    const QString text = m_text.mid(start, end - start);
    // "a\vb" gives a run, a break and a run; "\vb" only a break and a run, as empty lines get no
    // a:r. Breaks carry the format but no link.
    const QStringList lines = text.split(QLatin1Char('\v'));
    for (int i = 0; i < lines.size(); ++i) {
        if (i > 0) {
            w.start("a:br");
            writeCharFormat(part, "a:rPr", format, {});
            w.end();
        }
        if (lines[i].isEmpty())
            continue;
        w.start("a:r");
        writeCharFormat(part, "a:rPr", format, actions);
        w.start("a:t");
        w.text(lines[i]);
        w.end();
        w.end();
    }
}

}
