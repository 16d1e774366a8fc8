/*
 * Turns RTF into paragraphs of styled runs and those into HTML, and takes pictures and list
 * numbers out of documents. Reader walks the bytes once: braces save and restore a Group, control
 * words change it, and plain bytes wait in m_pending until flush decodes them with the codec then
 * in force. endParagraph joins the collected runs, sign and notes with the format of the group.
 * readRichText can replace signs by ones given from outside, and richTextAsMarkup wraps the
 * paragraphs in tables and puts the notes last. picturesInRichText and pointSignsIn scan their
 * input on their own, without Reader.
 */
#include "vyn/io/html/rich_text.h"

#include "core/base/units.h"
#include "core/markup/entities.h"
#include "core/text/fonts.h"
#include "core/text/numbering.h"
#include "core/text/text_ids.h"

#include <QColor>
#include <QHash>
#include <QRegularExpression>
#include <QTextCodec>
#include <QXmlStreamReader>

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>

namespace {

/// The sets of characters that fonts may have, by number.
QTextCodec *codecOfCharset(int charset)
{
    static const QHash<int, const char *> names { { 0, "windows-1252" }, { 2, "ISO-8859-1" }, { 77, "macintosh" }, { 128, "Shift_JIS" }, { 129, "EUC-KR" }, { 134, "GB18030" },
        { 136, "Big5" }, { 161, "windows-1253" }, { 162, "windows-1254" }, { 163, "windows-1258" }, { 177, "windows-1255" },
        { 178, "windows-1256" }, { 186, "windows-1257" }, { 204, "windows-1251" }, { 222, "TIS-620" }, { 238, "windows-1250" } };
    // A number that is not listed gives a null name and so a null codec; flush then falls back on
    // the codec of the document.
    const char *name = names.value(charset);
    return name ? QTextCodec::codecForName(name) : nullptr;
}

// Any page outside the table is put behind "windows-", so 1250 asks for windows-1250. The result
// is null where Qt knows no such codec, and codePage then keeps the one it had.
QTextCodec *codecOfPage(int page)
{
    static const QHash<int, const char *> names { { 874, "TIS-620" }, { 932, "Shift_JIS" }, { 936, "GB18030" }, { 949, "EUC-KR" }, { 950, "Big5" },
        { 10000, "macintosh" }, { 65001, "UTF-8" } };
    const char *name = names.value(page);
    return QTextCodec::codecForName(name ? QByteArray(name) : "windows-" + QByteArray::number(page));
}

struct Look {
    // With -1 the look-up finds no font, which means no family and no codec of its own. Colors
    // start at entry 0; where that entry is empty, styleOf leaves the color out.
    int font = -1, color = 0, highlight = 0; ///< their numbers in the tables
    int size = 0; ///< half points
    // Position is 1 for raised and -1 for lowered. Strike is 1 for a single line and 2 for a
    // double one. Capitals are 1 for small and 2 for full ones.
    int position = 0, strike = 0, capitals = 0;
    bool bold = false, italic = false, hidden = false;
    // Points into the table of literals in applyToLook, so nobody has to free it. Null means no
    // line.
    const char *underline = nullptr;
    QString link;
};

// All that a closing brace must undo. An opening brace copies the whole of it, so inner groups
// begin with what the outer one had, its kind included.
struct Group {
    // Decides where add sends characters: Text to the runs, Sign and Instruction to their own
    // strings, the three tables to m_name, and Nothing drops them.
    enum Kind { Text, Fonts, Colors, Styles, Sign, Instruction, Nothing } kind = Text;
    int skip = 1; ///< how much stands for a Unicode character in programs that know none
    int number = 0; ///< of the font or style that is told
    int style = 0;
    Look look;
    RichParagraph paragraph; ///< without its text
};

class Reader {
public:
    explicit Reader(const QByteArray &bytes)
        : m_bytes(bytes)
    {
    }
    // Can be called once for each Reader, since it moves the paragraphs out and leaves m_at behind
    // what it has read.
    std::vector<RichParagraph> read()
    {
        while (m_at < m_bytes.size() && m_pieces < MostPieces) {
            const char c = m_bytes[m_at++];
            if (c == '{') {
                startGroup();
            } else if (c == '}') {
                endGroup();
            } else if (c == '\\') {
                control();
            } else if (c && c != '\r' && c != '\n') { // some end what they copy with a zero
                addByte(c);
            }
        }
        // Input may stop in the middle of a group. What is still pending is decoded first, then an
        // open note is closed, which brings back the runs of the body, and only then can the last
        // paragraph of the body be ended. Notes alone are reason enough to end it, as they need a
        // paragraph to hang on.
        flush();
        endNote();
        if (!m_runs.empty() || !m_notes.empty())
            endParagraph();
        return std::move(m_paragraphs);
    }

private:
    // The codec comes from \fcharset and the family from the text behind it, so the name itself
    // can already be decoded with the codec of its font.
    struct Font {
        QString family;
        QTextCodec *codec = nullptr;
    };

    void startGroup()
    {
        constexpr size_t Deepest = 500;
        flush();
        // What stands for a Unicode character does not reach across a brace, in either direction.
        m_skip = 0;
        // Beyond this depth braces are only counted. Such groups share one state, and endGroup
        // counts them down again before it takes anything from the stack, so the braces further
        // out still match.
        if (m_groups.size() < Deepest)
            m_groups.push_back(m_group);
        else
            ++m_deeper;
    }
    void endGroup()
    {
        flush();
        m_skip = 0;
        // Needs the kind and number of the group that ends, so it comes before the group is
        // restored. It stores a name that had no semicolon behind it.
        endName();
        if (m_deeper > 0) {
            --m_deeper;
        } else if (!m_groups.empty()) {
            // Compared before the pop: startNote kept the size of the stack as it was inside the
            // note's own group, so the sizes are equal just when that group closes and not at the
            // braces within it.
            if (m_around && m_groups.size() == m_around->depth)
                endNote();
            if (m_groups.size() == 1 && !m_runs.empty())
                endParagraph(); // the last one may have no mark, but still has its own format
            m_group = std::move(m_groups.back());
            m_groups.pop_back();
        }
    }

    // ---- Notes stand within the text, where their marks are

    void startNote()
    {
        // Puts the half-read paragraph of the body aside and leaves the members empty, so the note
        // can use the same methods as the body. endNote puts everything back.
        m_around = Around { m_groups.size(), std::exchange(m_runs, {}), std::exchange(m_paragraphs, {}), std::exchange(m_sign, {}) };
        ++m_noteCount;
    }
    void endNote()
    {
        if (!m_around)
            return;
        // Must happen while m_around is still set, or endParagraph would hand the notes collected
        // so far to a paragraph of this note.
        if (!m_runs.empty())
            endParagraph();
        // They wait in m_notes until the next endParagraph of the body, which is the end of the
        // paragraph the note was found in.
        std::move(m_paragraphs.begin(), m_paragraphs.end(), std::back_inserter(m_notes));
        m_runs = std::move(m_around->runs);
        m_paragraphs = std::move(m_around->paragraphs);
        m_sign = std::move(m_around->sign);
        m_around.reset();
    }
    // In the body the mark comes before its note, when the note is not counted yet; inside the
    // note it already is. The first note gives 0 + 1 in the body and 1 + 0 within, so both show 1.
    void noteMark(int) { add(QString::number(m_noteCount + !m_around)); }

    // ---- Characters

    void addByte(char c)
    {
        if (m_skip > 0)
            --m_skip;
        else
            m_pending += c;
    }
    /// Letters of some languages take two bytes.
    void flush()
    {
        // Has to run before anything changes the font or the group, because bytes are decoded with
        // what is in force now. Plain bytes and \'xx both wait in m_pending, so \'82\'a0 in a
        // Shift_JIS font reaches the codec as one pair and becomes one character.
        if (m_pending.isEmpty())
            return;
        // Inside the font table the font being described counts, elsewhere the one chosen for the
        // text. Without a codec of its own, the font uses that of the document.
        QTextCodec *own = m_fonts.value(m_group.kind == Group::Fonts ? m_group.number : m_group.look.font).codec;
        const QByteArray bytes = std::exchange(m_pending, {});
        add((own ? own : m_codec)->toUnicode(bytes));
    }
    void add(const QString &text)
    {
        switch (m_group.kind) {
        case Group::Text:
            if (!m_group.look.hidden)
                addText(text);
            break;
        case Group::Sign: m_sign += text; break;
        case Group::Instruction: m_instruction += text; break;
        case Group::Nothing: break;
        default:
            // In the tables a semicolon ends an entry. The rest gathers in m_name, which may take
            // several calls when control words or escaped bytes interrupt a name.
            for (const QChar c : text) {
                if (c == ';')
                    endName();
                else
                    m_name += c;
            }
        }
    }
    void addText(const QString &text)
    {
        const QString shown = TxFonts::withoutSymbolFont(m_fonts.value(m_group.look.font).family, text);
        Look look = m_group.look;
        // The text was changed into other characters, so naming the old font would no longer fit
        // them.
        if (shown != text)
            look.font = -1;
        const QString style = styleOf(look);
        // Text that looks the same and has the same link goes on in the last run, however many
        // groups or control words lie between. Only a new run counts towards MostPieces.
        if (m_runs.empty() || m_runs.back().style != style || m_runs.back().link != look.link) {
            m_runs.push_back({ {}, style, look.link });
            ++m_pieces;
        }
        m_runs.back().text += shown;
    }
    QString styleOf(const Look &look) const
    {
        QString style;
        // Values that are empty leave out the whole property. That is how unset fields, a null
        // underline and color numbers outside the table disappear.
        const auto say = [&style](const char *name, const QString &value) {
            if (!value.isEmpty())
                style += QLatin1String(name) + QLatin1Char(':') + value + QLatin1Char(';');
        };
        const QString family = m_fonts.value(look.font).family;
        // The family is put in single quotes, so those within the name are taken out, or they
        // would end the value early.
        say("font-family", family.isEmpty() ? family : QLatin1Char('\'') + QString(family).remove('\'') + QLatin1Char('\''));
        // Half points: 25 gives 12.5pt.
        say("font-size", look.size > 0 ? QString::number(look.size / 2.0) + QLatin1String("pt") : QString());
        say("font-weight", look.bold ? "bold" : "");
        say("font-style", look.italic ? "italic" : "");
        say("text-decoration", look.strike ? "line-through" : "");
        say("text-line-through", look.strike > 1 ? "double" : "");
        say("text-underline", look.underline);
        say("vertical-align", look.position > 0 ? "super" : look.position < 0 ? "sub" : "");
        say("font-variant", look.capitals == 1 ? "small-caps" : "");
        say("text-transform", look.capitals == 2 ? "uppercase" : "");
        say("color", m_colors.value(look.color));
        say("mso-highlight", m_colors.value(look.highlight));
        return style;
    }

    // ---- Tables of the document

    void endName()
    {
        const QString name = std::exchange(m_name, {}).trimmed();
        // Colors are stored even when nothing was said, since their numbers are their places in
        // the list. In "{\colortbl;\red255\green0\blue0;}" the first semicolon adds an empty entry
        // 0 and the second adds #ff0000 as entry 1, which is what \cf1 finds. The closing brace
        // adds one more empty entry behind them, which moves no number.
        if (m_group.kind == Group::Colors) {
            m_colors.append(m_color.isValid() ? m_color.name() : QString());
            m_color = QColor();
        } else if (name.isEmpty()) {
            // The closing brace calls this again after the semicolon has stored the name; the
            // empty rest must not overwrite it.
            return;
        } else if (m_group.kind == Group::Fonts) {
            m_fonts[m_group.number].family = name;
        } else if (m_group.kind == Group::Styles) {
            m_styles[m_group.number] = name;
        }
    }

    // ---- Paragraphs

    void endParagraph()
    {
        // Copied, not moved: the format stays in force for the following paragraphs until \pard
        // resets it.
        RichParagraph paragraph = m_group.paragraph;
        paragraph.styleName = m_styles.value(m_group.style);
        paragraph.runs = std::exchange(m_runs, {});
        if (paragraph.runs.empty()) {
            paragraph.runs.push_back({ {}, styleOf(m_group.look), {} }); // empty lines are as high as their letters would be
            ++m_pieces;
        }
        paragraph.sign = std::exchange(m_sign, {}).trimmed();
        // A note has no notes of its own, and those in m_notes belong to the body.
        if (!m_around)
            paragraph.notes = std::exchange(m_notes, {});
        m_paragraphs.push_back(std::move(paragraph));
    }
    void endCell()
    {
        endParagraph();
        // endParagraph has just added a paragraph, even for an empty cell, so there is a last one
        // to mark.
        m_paragraphs.back().isInTable = m_paragraphs.back().endsCell = true;
    }
    void endRow()
    {
        // A row ends only behind a cell. If the last paragraph ended none, the mark is left unset.
        if (!m_paragraphs.empty())
            m_paragraphs.back().endsRow = m_paragraphs.back().endsCell;
    }

    // ---- Control words

    void control()
    {
        const char first = m_at < m_bytes.size() ? m_bytes[m_at] : 0;
        // Handled before the flush below, so that the bytes of one character stay together in
        // m_pending. Two digits that are not hexadecimal count as a space.
        if (first == '\'') {
            const QByteArray code = QByteArray::fromHex(m_bytes.mid(m_at + 1, 2));
            m_at += 3;
            addByte(code.isEmpty() ? ' ' : code[0]);
            return;
        }
        // Every other control may change font, group kind or color, so the text before it is
        // decoded first. In the color table this also lets the semicolon store its color before
        // the next \red begins another.
        flush();
        if (!isalpha(uchar(first))) {
            ++m_at;
            symbol(first);
            return;
        }
        const int start = m_at;
        while (m_at < m_bytes.size() && isalpha(uchar(m_bytes[m_at])))
            ++m_at;
        const QByteArray word = m_bytes.mid(start, m_at - start);
        const int numberStart = m_at;
        // A minus counts only directly behind the word; in "\li-360" the word is li and the number
        // -360.
        while (m_at < m_bytes.size() && (isdigit(uchar(m_bytes[m_at])) || (m_at == numberStart && m_bytes[m_at] == '-')))
            ++m_at;
        const QByteArray digits = m_bytes.mid(numberStart, m_at - numberStart);
        // One space belongs to the control word and is not text; a second one would be.
        if (m_at < m_bytes.size() && m_bytes[m_at] == ' ')
            ++m_at;
        // The mark \* holds for the next word alone, so it is taken back here whatever that word
        // is.
        const bool isOptional = std::exchange(m_isOptional, false);
        // Within ignored groups words do nothing, except \bin: its raw bytes may hold braces and
        // backslashes, which would upset the count of groups. The sum is made in 64 bits and kept
        // between m_at and the end, so a huge or negative number neither overflows nor goes back.
        if (!startDestination(word, isOptional) && m_group.kind != Group::Nothing)
            apply(word, digits.toInt(), digits.isEmpty());
        else if (word == "bin")
            m_at = int(qBound<qint64>(m_at, qint64(m_at) + digits.toInt(), m_bytes.size()));
    }
    void symbol(char c)
    {
        static const QHash<char, ushort> signs { { '\\', '\\' }, { '{', '{' }, { '}', '}' }, { '~', 0xA0 }, { '_', 0x2011 }, { '-', 0xAD } };
        if (c == '*')
            m_isOptional = true;
        else if (c == '\n' || c == '\r')
            apply("par", 0, true);
        else if (const ushort sign = signs.value(c))
            addSign(sign);
    }
    void addSign(ushort sign)
    {
        // One control symbol counts as one character of what stands for a Unicode character, like
        // a single byte in addByte.
        if (m_skip > 0)
            --m_skip;
        else
            add(QString(QChar(sign)));
    }
    bool startDestination(const QByteArray &word, bool isOptional)
    {
        static const QHash<QByteArray, Group::Kind> known { { "fonttbl", Group::Fonts }, { "colortbl", Group::Colors }, { "stylesheet", Group::Styles },
            { "listtext", Group::Sign }, { "pntext", Group::Sign }, { "fldinst", Group::Instruction }, { "info", Group::Nothing },
            { "pict", Group::Nothing }, { "object", Group::Nothing }, { "header", Group::Nothing }, { "headerl", Group::Nothing },
            { "headerr", Group::Nothing }, { "headerf", Group::Nothing }, { "footer", Group::Nothing }, { "footerl", Group::Nothing },
            { "footerr", Group::Nothing }, { "footerf", Group::Nothing }, { "footnote", Group::Nothing } };
        const auto kind = known.constFind(word);
        // An unknown word without \* is no destination and goes on to apply; with \* the group is
        // one that readers may ignore, and it becomes Nothing.
        if (kind == known.constEnd() && !isOptional)
            return false;
        // The first level of notes keeps the kind Text and is read like the body. A footnote
        // inside a note, or in a group that is not text, takes its kind from the table and is
        // ignored. Groups that are already Nothing stay so, so a \listtext within \info brings
        // nothing back.
        if (word == "footnote" && m_group.kind == Group::Text && !m_around)
            startNote();
        else if (m_group.kind != Group::Nothing)
            m_group.kind = kind == known.constEnd() ? Group::Nothing : *kind;
        return true;
    }

    void apply(const QByteArray &word, int number, bool isBare)
    {
        static const QHash<QByteArray, ushort> characters { { "tab", '\t' }, { "line", '\n' }, { "emdash", 0x2014 }, { "endash", 0x2013 },
            { "lquote", 0x2018 }, { "rquote", 0x2019 }, { "ldblquote", 0x201C }, { "rdblquote", 0x201D }, { "bullet", 0x2022 }, { "emspace", 0x2003 },
            { "enspace", 0x2002 }, { "ltrmark", 0x200E }, { "rtlmark", 0x200F }, { "zwj", 0x200D }, { "zwnj", 0x200C } };
        static const QHash<QByteArray, void (Reader::*)(int)> words { { "par", &Reader::par }, { "sect", &Reader::breakPage }, { "page", &Reader::breakPage },
            { "cell", &Reader::cell }, { "row", &Reader::row }, { "pard", &Reader::pard }, { "plain", &Reader::plain }, { "u", &Reader::unicode },
            { "ansicpg", &Reader::codePage }, { "fcharset", &Reader::charset }, { "field", &Reader::field }, { "fldrslt", &Reader::fieldResult },
            { "bin", &Reader::skipBytes }, { "chftn", &Reader::noteMark },
            { "level", &Reader::point } };
        if (const ushort character = characters.value(word)) {
            addSign(character);
        } else if (const auto action = words.value(word)) {
            (this->*action)(number);
        } else if (word == "uc") {
            m_group.skip = qBound(0, number, 100);
        } else if (word == "red" || word == "green" || word == "blue") {
            // The first part that is told makes the color valid, starting from black, so parts
            // that are missing count as 0.
            m_color = m_color.isValid() ? m_color : QColor(Qt::black);
            const int part = qBound(0, number, 255);
            word == "red" ? m_color.setRed(part) : word == "green" ? m_color.setGreen(part) : m_color.setBlue(part);
        } else if (m_group.kind == Group::Fonts || m_group.kind == Group::Styles) {
            if (word == (m_group.kind == Group::Fonts ? "f" : "s"))
                m_group.number = number;
        } else if (m_group.kind == Group::Text && word == "sl" && isBare && !m_runs.empty()) {
            addSign('\n'); // what presentation programs write for a break; a distance stands before the words
        } else if (m_group.kind == Group::Text) {
            // A word without a number switches on: \b gives 1 and \b0 gives 0. The paragraph gets
            // the plain number, which is 0 when there is none.
            applyToLook(word, isBare ? 1 : number);
            applyToParagraph(word, number);
        }
    }
    void applyToLook(const QByteArray &word, int number)
    {
        static const QHash<QByteArray, const char *> underlines { { "ul", "single" }, { "uld", "dotted" }, { "uldash", "dash" }, { "uldashd", "dot-dash" },
            { "uldashdd", "dot-dot-dash" }, { "uldb", "double" }, { "ulth", "thick" }, { "ulthd", "thick-dotted" }, { "ulthdash", "thick-dash" },
            { "ulw", "words" }, { "ulwave", "wave" }, { "ululdbwave", "wavy-double" }, { "ulhwave", "thick-wave" }, { "ulldash", "long-dash" } };
        Look &look = m_group.look;
        if (underlines.contains(word))
            look.underline = number ? underlines.value(word) : nullptr;
        else if (word == "ulnone")
            look.underline = nullptr;
        else if (word == "b")
            look.bold = number;
        else if (word == "i")
            look.italic = number;
        else if (word == "v" || word == "deleted")
            look.hidden = number;
        else if (word == "strike" || word == "striked")
            look.strike = number ? (word == "strike" ? 1 : 2) : 0;
        else if (word == "scaps" || word == "caps")
            look.capitals = number ? (word == "scaps" ? 1 : 2) : 0;
        else if (word == "super" || word == "sub" || word == "up" || word == "dn")
            look.position = number ? (word == "super" || word == "up" ? 1 : -1) : 0;
        else if (word == "nosupersub")
            look.position = 0;
        else if (word == "f")
            look.font = number;
        else if (word == "fs")
            look.size = number;
        else if (word == "cf")
            look.color = number;
        else if (word == "highlight" || word == "chcbpat" || word == "cb")
            look.highlight = number;
    }
    void applyToParagraph(const QByteArray &word, int number)
    {
        static const QHash<QByteArray, int> alignments { { "qc", TxAlignCenter }, { "qr", TxAlignRight }, { "qj", TxAlignJustify },
            { "qd", TxAlignDistribute } };
        RichParagraph &paragraph = m_group.paragraph;
        if (alignments.contains(word))
            paragraph.alignment = alignments.value(word);
        else if (word == "ql") // said of nearly everything, it means something only where others begin at the right
            paragraph.alignment = paragraph.toLeft ? int(TxAlignLeft) : 0;
        else if (word == "li" || word == "lin")
            paragraph.left = number / TwipsPerPoint;
        else if (word == "fi")
            paragraph.firstLine = number / TwipsPerPoint;
        else if (word == "tqc" || word == "tqr" || word == "tqdec")
            paragraph.tabStops += QLatin1String(word == "tqc" ? "center " : word == "tqr" ? "right " : "decimal ");
        else if (word == "tx")
            paragraph.tabStops += QStringLiteral("%1pt ").arg(number / TwipsPerPoint);
        else if (word == "rtlpar" || word == "ltrpar")
            paragraph.toLeft = word == "rtlpar";
        else if (word == "ilvl")
            paragraph.listLevel = qBound(0, number, int(TxMaxLevel));
        else if (word == "intbl")
            paragraph.isInTable = true;
        else if (word == "outlinelevel" && number >= 0 && number < 9)
            paragraph.outlineLevel = number;
        else if (word == "s")
            m_group.style = number;
    }

    /// Presentation programs write no signs.
    void point(int level)
    {
        if (m_group.kind != Group::Text)
            return;
        // Levels count from 0 and are kept within the range of lists; markupOf writes them from 1.
        m_group.paragraph.listLevel = qBound(0, level, int(TxMaxLevel));
        m_sign = QStringLiteral("\u2022");
    }
    void par(int)
    {
        if (m_group.kind == Group::Text)
            endParagraph();
    }
    void breakPage(int)
    {
        // Unlike \par it makes no empty paragraph, so a page break right after the end of a
        // paragraph adds nothing.
        if (m_group.kind == Group::Text && !m_runs.empty())
            endParagraph();
    }
    void cell(int)
    {
        if (m_group.kind == Group::Text)
            endCell();
    }
    void row(int) { endRow(); }
    void pard(int)
    {
        m_group.paragraph = {};
        m_group.style = 0;
    }
    void plain(int)
    {
        // The link comes from the field around the text and not from its format, so \plain must
        // not end it.
        const QString link = m_group.look.link;
        m_group.look = {};
        m_group.look.link = link;
    }
    void unicode(int number)
    {
        // The number is signed and has 16 bits, so -10179 becomes 0xD83D. Characters beyond them
        // come as two words, one for each half, which end up side by side in the run. The skip is
        // set afterwards, or addSign would count this very character as one to drop.
        addSign(ushort(number));
        m_skip = m_group.skip;
    }
    void codePage(int number)
    {
        if (QTextCodec *codec = codecOfPage(number))
            m_codec = codec;
    }
    void charset(int number) { m_fonts[m_group.number].codec = codecOfCharset(number); }
    // Without this the instruction would be added to that of the field before, and its pattern
    // would match the older one.
    void field(int) { m_instruction.clear(); }
    void fieldResult(int)
    {
        static const QRegularExpression address(QStringLiteral("^\\s*HYPERLINK\\s+\"([^\"]+)\"")),
            symbol(QStringLiteral("^\\s*SYMBOL\\s+(\\d+)\\s+\\\\f\\s+\"([^\"]+)\""));
        // Kept in the group of the result, so the link ends at its closing brace. Fields of other
        // kinds match nothing, which leaves the link empty.
        m_group.look.link = address.match(m_instruction).captured(1);
        // Its font stands only there. The result says the same once more, or nothing.
        if (const auto match = symbol.match(m_instruction); match.hasMatch()) {
            addText(TxFonts::withoutSymbolFont(match.captured(2), QChar(match.captured(1).toUShort())));
            // The character has been added from the instruction, so the result is ignored up to
            // the end of its group.
            m_group.kind = Group::Nothing;
        }
    }
    void skipBytes(int number) { m_at = int(qBound<qint64>(m_at, qint64(m_at) + number, m_bytes.size())); }

    struct Around {
        // Size of m_groups inside the note's own group, by which endGroup knows its closing brace.
        size_t depth;
        std::vector<RichRun> runs;
        std::vector<RichParagraph> paragraphs;
        QString sign;
    };

    const QByteArray m_bytes;
    int m_noteCount = 0;
    std::optional<Around> m_around; ///< of the note that is being read
    std::vector<RichParagraph> m_notes;
    int m_at = 0, m_skip = 0, m_deeper = 0;
    bool m_isOptional = false;
    QByteArray m_pending; ///< characters that nobody has turned into text yet
    QTextCodec *m_codec = QTextCodec::codecForName("windows-1252");
    Group m_group;
    // The groups around the current one, which is itself in m_group. Its size is the number of
    // open braces up to the limit in startGroup; the others are in m_deeper.
    std::vector<Group> m_groups;
    QHash<int, Font> m_fonts;
    QHash<int, QString> m_styles;
    QStringList m_colors;
    QColor m_color;
    // These belong to no group, so a sign read in its own group is still there when the paragraph
    // ends.
    QString m_name, m_sign, m_instruction;
    std::vector<RichRun> m_runs;
    static constexpr int MostPieces = 150000; ///< whatever paragraphs they make
    // Counts runs, and the empty ones that stand for empty paragraphs. Those of notes count as
    // well.
    int m_pieces = 0;
    std::vector<RichParagraph> m_paragraphs;
};

QString markupOf(const RichParagraph &paragraph)
{
    QString style = QStringLiteral("white-space:pre;");
    static const QHash<int, const char *> alignments { { TxAlignLeft, "left" }, { TxAlignCenter, "center" }, { TxAlignRight, "right" },
        { TxAlignJustify, "justify" } };
    // Any other alignment that is not zero has no value in the table and is written as
    // distributed.
    if (const char *alignment = alignments.value(paragraph.alignment))
        style += QStringLiteral("text-align:%1;").arg(QLatin1String(alignment));
    else if (paragraph.alignment)
        style += QLatin1String("text-justify:distribute;");
    if (!paragraph.tabStops.isEmpty())
        style += QStringLiteral("tab-stops:%1;").arg(paragraph.tabStops.trimmed());
    if (paragraph.toLeft)
        style += QLatin1String("direction:rtl;");
    if (paragraph.outlineLevel >= 0)
        style += QStringLiteral("mso-outline-level:%1;").arg(paragraph.outlineLevel + 1);
    QString inner;
    // With a sign the level of the list is written in place of the indents. The sign itself goes
    // into a part marked to be ignored, so that it can be told from the text.
    if (!paragraph.sign.isEmpty()) {
        style += QStringLiteral("mso-list:l0 level%1;").arg(paragraph.listLevel + 1);
        inner = QStringLiteral("<span style=\"mso-list:ignore\">%1</span>").arg(paragraph.sign.toHtmlEscaped());
    } else if (paragraph.left > 0 || paragraph.firstLine != 0) {
        style += QStringLiteral("margin-left:%1pt;text-indent:%2pt;").arg(paragraph.left).arg(paragraph.firstLine);
    }
    for (const RichRun &run : paragraph.runs) {
        // Markup knows no paragraph without anything in it.
        const QString text = QStringLiteral("<span style=\"%1\">%2</span>").arg(run.style.toHtmlEscaped(), run.text.isEmpty() ? QStringLiteral("<br>") : run.text.toHtmlEscaped());
        // Both values are filled in by one call of arg; with one call after another, a "%2" within
        // the text would be taken for a place to fill.
        inner += run.link.isEmpty() ? text : QStringLiteral("<a href=\"%1\">%2</a>").arg(run.link.toHtmlEscaped(), text);
    }
    return QStringLiteral("<p style=\"%1\">%2</p>").arg(style, inner);
}

}

bool isRichText(const QByteArray &bytes)
{
    return bytes.startsWith("{\\rtf");
}

std::vector<RichParagraph> readRichText(const QByteArray &bytes, const QStringList &signs)
{
    std::vector<RichParagraph> paragraphs = Reader(bytes).read();
    // The signs are used only if there is exactly one for each paragraph of the body, as otherwise
    // they could not be matched by place; notes are not counted. An empty one leaves what the text
    // itself had.
    for (size_t i = 0; i < paragraphs.size() && signs.size() == int(paragraphs.size()); ++i) {
        if (const QString &sign = signs[int(i)]; !sign.isEmpty())
            paragraphs[i].sign = sign;
    }
    return paragraphs;
}

/// Where pictures stand that web pages of the same text lack: drawings told again for old programs, and signs of lists. Ends by starts.
static std::map<int, int> otherPictures(const QByteArray &bytes)
{
    std::map<int, int> found;
    for (const char *group : { "{\\shprslt", "{\\*\\listpicture" }) {
        for (int start = 0; (start = bytes.indexOf(group, start)) >= 0;) {
            int end = start;
            for (int depth = 0; end < bytes.size(); ++end) {
                const char c = bytes[end];
                depth += c == '{' ? 1 : c == '}' ? -1 : 0;
                // Skips the character behind a backslash, so \{ and \} do not count as braces.
                end += c == '\\';
                if (!depth)
                    break;
            }
            found.emplace(start, end);
            start = end;
        }
    }
    return found;
}

std::vector<QByteArray> picturesInRichText(const QByteArray &bytes)
{
    std::vector<QByteArray> pictures;
    const std::map<int, int> others = otherPictures(bytes);
    for (int at = 0; (at = bytes.indexOf("{\\pict", at)) >= 0;) {
        // The step before upper_bound is the last group that starts at or before this place. If it
        // ends further on, the picture lies inside: with a group from 100 to 900, a picture at 300
        // is passed over and the search goes on at 900.
        if (const auto next = others.upper_bound(at); next != others.begin() && std::prev(next)->second > at) {
            at = std::prev(next)->second;
            continue;
        }
        constexpr char Again[] = "\\nonshppict"; // for old programs
        constexpr int Length = sizeof Again - 1;
        // Such a picture is still walked through, so that the search goes on behind it, but it is
        // not stored.
        const bool isRepeated = at >= Length && bytes.mid(at - Length, Length) == Again;
        QByteArray digits;
        for (int depth = 0; at < bytes.size(); ++at) {
            const char c = bytes[at];
            depth += c == '{' ? 1 : c == '}' ? -1 : 0;
            if (!depth)
                break;
            if (c == '\\') {
                const int word = at + 1;
                while (at + 1 < bytes.size() && (isalnum(uchar(bytes[at + 1])) || bytes[at + 1] == '-'))
                    ++at;
                if (bytes.mid(word, 3) == "bin") {
                    // The word ends at the current place, one space follows, and the data begins
                    // two further on. The count is kept within what is left of the input.
                    const int count = qBound(0, bytes.mid(word + 3, at + 1 - word - 3).toInt(), bytes.size() - at - 2);
                    digits += bytes.mid(at + 2, count).toHex();
                    // Lands on the last byte of the data, and the loop then steps over it, so
                    // braces in the data are never counted.
                    at += 1 + count;
                }
            } else if (depth == 1 && c != '{' && c != '}') {
                // Only what stands directly in the picture's group is its data; groups within it
                // may hold hexadecimal digits of their own.
                digits += c;
            }
        }
        // Line ends and spaces among the digits are skipped by fromHex. A picture without digits
        // still gives an empty entry, so the others keep their places.
        if (!isRepeated)
            pictures.push_back(QByteArray::fromHex(digits));
    }
    return pictures;
}

// Gives one string for each p or h element of an OpenDocument text, in their order, and an empty
// one where no number belongs. Names are compared without their prefix. Reading stops at the first
// error in the XML, with the signs found so far.
QStringList pointSignsIn(const QByteArray &document)
{
    struct Level {
        QString format, before, after;
        int first = 1;
    };
    QHash<QString, QHash<int, Level>> styles;
    QString style;
    struct List {
        QString style;
        int next; ///< 0: where its style begins
    };
    std::vector<List> open;
    bool startsItem = false;
    QStringList signs;
    for (QXmlStreamReader xml(xml::withoutEntities(document)); !xml.atEnd();) {
        const auto token = xml.readNext();
        const QStringRef name = xml.name();
        const auto value = [&xml](const char *attribute) {
            const auto all = xml.attributes();
            const auto one = std::find_if(all.begin(), all.end(), [=](const QXmlStreamAttribute &said) { return said.name() == QLatin1String(attribute); });
            return one == all.end() ? QString() : one->value().toString();
        };
        // The reader reports an end only for an element that it has seen begin, so there is a list
        // to take off.
        if (token == QXmlStreamReader::EndElement && name == QLatin1String("list"))
            open.pop_back();
        if (token != QXmlStreamReader::StartElement)
            continue;
        if (name == QLatin1String("list-style")) {
            style = value("name");
        } else if (name == QLatin1String("list-level-style-number")) {
            // A missing or unreadable start counts as 0 and is raised to 1, because 0 in a List
            // means that it has not begun.
            styles[style].insert(value("level").toInt(), { value("num-format"), value("num-prefix"), value("num-suffix"), std::max(1, value("start-value").toInt()) });
        } else if (name == QLatin1String("list")) {
            const QString own = value("style-name");
            // Inner lists often name no style; they then take that of the list around them and use
            // its next level.
            open.push_back({ own.isEmpty() && !open.empty() ? open.back().style : own, 0 });
        } else if (name == QLatin1String("list-item") && !open.empty()) {
            startsItem = true;
            open.back().next = value("start-value").isEmpty() ? open.back().next : value("start-value").toInt();
        } else if (name == QLatin1String("p") || name == QLatin1String("h")) {
            static const QHash<QString, int> numberings { { "1", 3 }, { "a", 0 }, { "A", 1 }, { "i", 6 }, { "I", 7 } };
            signs.append(QString());
            // Only the first paragraph of an item carries the number. Further ones in the same
            // item find the flag already taken back and keep their empty sign.
            if (!std::exchange(startsItem, false) || open.empty())
                continue;
            // The number of open lists is the level, counted from 1 as in the style. Levels
            // without a numbered style give an empty format, which numberings lacks, so their sign
            // stays empty and the count does not move.
            const Level level = styles.value(open.back().style).value(int(open.size()));
            int &next = open.back().next;
            next = next ? next : level.first;
            // The last character of what numberText returns is cut off, and the prefix and suffix
            // of the style are put around the rest.
            if (const auto numbering = numberings.constFind(level.format); numbering != numberings.constEnd())
                signs.last() = level.before + numberText(*numbering, next++).chopped(1) + level.after;
        }
    }
    return signs;
}

QString richTextAsMarkup(const QByteArray &bytes, const QStringList &signs)
{
    // The order matters: goTo compares and steps through these values and uses them as places in
    // its two arrays.
    enum { Outside, InTable, InRow, InCell } place = Outside;
    QString markup;
    // Opens or closes one element at a time until the wanted depth is reached, so they are always
    // nested rightly. From Outside to InCell it begins table, row and cell.
    const auto goTo = [&](int wanted) {
        static constexpr const char *starts[] = { "", "<table>", "<tr>", "<td>" }, *ends[] = { "", "</table>", "</tr>", "</td>" };
        for (; place > wanted; place = decltype(place)(place - 1))
            markup += QLatin1String(ends[place]);
        while (place < wanted) {
            place = decltype(place)(place + 1);
            markup += QLatin1String(starts[place]);
        }
    };
    std::vector<RichParagraph> paragraphs = readRichText(bytes, signs), notes;
    // Collected apart first, since adding to paragraphs while going through them could move them
    // in memory.
    for (RichParagraph &paragraph : paragraphs)
        std::move(paragraph.notes.begin(), paragraph.notes.end(), std::back_inserter(notes));
    std::move(notes.begin(), notes.end(), std::back_inserter(paragraphs)); // below everything else
    for (const RichParagraph &paragraph : paragraphs) {
        goTo(paragraph.isInTable ? InCell : Outside);
        markup += markupOf(paragraph);
        // For a row of two cells, the first paragraph opens table, row and cell and closes the
        // cell; the second opens a cell and then closes cell and row. The table stays open for the
        // next row until a paragraph outside comes. Without a mark the cell stays open for another
        // paragraph.
        if (paragraph.isInTable)
            goTo(paragraph.endsRow ? InTable : paragraph.endsCell ? InRow : InCell);
    }
    goTo(Outside);
    // Without any paragraphs the result stays empty and gets no meta element either.
    return markup.isEmpty() ? markup : QStringLiteral("<meta name=generator content=Office>") + markup;
}
