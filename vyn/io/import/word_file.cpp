/*
 * Turns the streams of a binary Word document into paragraphs with their styles, lists and notes.
 * Letters are addressed in two ways: by position in the text, which the piece table maps to bytes,
 * and by place in the file, by which formats are found. readWordFile walks the pieces and hands
 * each letter with its place to TextCollector, which drops what isn't seen and asks
 * ParagraphFormats and LetterFormats about the rest. Those keep references to both Numbers
 * objects, which must outlive them.
 */
#include "vyn/io/import/word_file.h"

#include "core/base/compound_file.h"
#include "core/runtime/encoding.h"
#include "core/text/fonts.h"
#include "core/text/text_ids.h"

#include <QVector>

#include <algorithm>
#include <map>
#include <tuple>

namespace {

/// The numbers of a stream; 0 behind its end.
class Numbers {
public:
    explicit Numbers(const StorageEntry *root, const QString &name)
    {
        const auto stream = root ? root->find(name) : nullptr;
        if (stream && stream->data)
            m_bytes = gblBytes(stream->data.get());
    }
    // Offsets have 64 bits so that sums of 32-bit numbers from the file don't wrap. The range is
    // tested before the cast to int, which therefore cuts nothing off.
    uint8_t byte(qint64 at) const { return at >= 0 && at < m_bytes.size() ? uint8_t(m_bytes.at(int(at))) : 0; }
    // The lower byte comes first: the bytes EC A5 give 0xA5EC.
    uint16_t word(qint64 at) const { return uint16_t(byte(at) | byte(at + 1) << 8); }
    uint32_t number(qint64 at) const { return word(at) | uint32_t(word(at + 2)) << 16; }
    const QByteArray &bytes() const { return m_bytes; }

private:
    QByteArray m_bytes;
};

/// A table of the document: where it lies in the table stream.
struct Place {
    // From byte 154 on, the header has pairs of a start and a length, 4 bytes each. Entry 1 has
    // its start at 162 and its length at 166. start must be declared before end, which is computed
    // from it.
    Place(const Numbers &document, int entry)
        : start(document.number(154 + entry * 8))
        , end(start + document.number(154 + entry * 8 + 4))
    {
    }
    qint64 start, end;
};
enum Table { Styles = 1, FootnoteMarks = 2, Footnotes = 3, LetterPages = 12, ParagraphPages = 13, Fonts = 15, Pieces = 33, EndnoteMarks = 46, Endnotes = 47, Lists = 73, UsedLists = 74 };

std::vector<QString> readFonts(const Numbers &table, const Place &place)
{
    constexpr int NameAt = 40;
    std::vector<QString> names;
    // The first word is the count. Each entry begins with the length of what follows it, so 51
    // there means 52 bytes in all. A font without a name still takes its place in the result,
    // because letters name fonts by index.
    for (qint64 at = place.start + 4; at < place.end && int(names.size()) < table.word(place.start); at += 1 + table.byte(at)) {
        QString name;
        for (qint64 letter = at + NameAt; letter < at + table.byte(at) && table.word(letter); letter += 2)
            name += QChar(table.word(letter));
        names.push_back(name);
    }
    return names;
}

/// The changes from what is usual: their codes, and where their values lie.
template <class Visitor> void visitChanges(const Numbers &document, qint64 at, qint64 end, const Visitor &visit)
{
    constexpr int TableRow = 0xD608;
    constexpr int Sizes[] = { 1, 1, 2, 4, 2, 2, 0, 3 }; // 0: the first byte tells it
    // The top three bits of a code choose the size of its value: 0x460B >> 13 is 2, so two bytes
    // follow; 0x2640 >> 13 is 1, so one does. The code of a table row ends the walk, and what
    // stands behind it isn't visited.
    for (int code; at + 2 < end && (code = document.word(at)) != TableRow;) {
        at += 2;
        visit(code, at);
        const int size = Sizes[code >> 13];
        at += size ? size : 1 + document.byte(at);
    }
}

/// What a paragraph or its style says.
void readChange(const Numbers &document, int code, qint64 value, WordParagraph *paragraph)
{
    enum { OutlineLevel = 0x2640, ListLevel = 0x260A, List = 0x460B, InTable = 0x2416, RowEnd = 0x2417 };
    const int number = document.byte(value);
    switch (code) {
    case OutlineLevel: paragraph->outlineLevel = number; break;
    case ListLevel: paragraph->listLevel = qBound(0, number, 8); break;
    case List: paragraph->list = document.word(value); break;
    case InTable: paragraph->isInTable = number; break;
    case RowEnd: paragraph->endsRow = number; break;
    }
}

/// What paragraphs of each style are from the start.
std::vector<WordParagraph> readStyles(const Numbers &table, const Place &place)
{
    std::vector<WordParagraph> styles;
    std::vector<size_t> bases;
    const int count = table.word(place.start + 2), nameAt = table.word(place.start + 4);
    qint64 at = place.start + 2 + table.word(place.start);
    for (int i = 0; i < count && at < place.end; ++i) {
        const int size = table.word(at);
        at += 2;
        WordParagraph style;
        // A slot of size 0 is stored too, based on itself, because paragraphs and other styles
        // name a style by its index.
        size_t base = styles.size();
        if (size) {
            constexpr int Title = 62, OfParagraphs = 1;
            // The count of letters is capped by the style's size, so that a wrong one can't run on
            // through the stream.
            const int builtin = table.word(at) & 0xFFF, letters = std::min(size / 2, int(table.word(at + nameAt)));
            for (int letter = 0; letter < letters; ++letter)
                style.styleName += QChar(table.word(at + nameAt + 2 + letter * 2));
            if (builtin >= 1 && builtin <= 9)
                style.styleName = QStringLiteral("heading %1").arg(builtin);
            else if (builtin == Title)
                style.styleName = QStringLiteral("Title");
            // The upper 12 bits are the base, the lower 4 the kind of style. A base outside the
            // table ends the search in origin.
            base = table.word(at + 2) >> 4;
            // The 4 covers the name's length word and the two bytes behind its letters. A block
            // follows: its length, two bytes that are skipped, then the changes.
            const qint64 changes = at + nameAt + 4 + letters * 2;
            if ((table.word(at + 2) & 0xF) == OfParagraphs)
                visitChanges(table, changes + 4, std::min(changes + 2 + table.word(changes), at + size), [&](int code, qint64 value) { readChange(table, code, value, &style); });
        }
        styles.push_back(style);
        bases.push_back(base);
        // A style of odd size has a byte of padding: 35 moves on by 36.
        at += size + size % 2;
    }
    // What a style doesn't say is as in the one that it's based on.
    const auto origin = [&](size_t style, const auto &says) {
        // Ten steps at most, as bases in a damaged file may form a circle. The result may be out
        // of range, which callers test, or a style that says nothing either: then the list stays 0
        // and the outline level -1.
        for (int steps = 0; steps < 10 && style < styles.size() && !says(styles[style]); ++steps)
            style = bases[style];
        return style;
    };
    for (size_t i = 0; i < styles.size(); ++i) {
        const size_t list = origin(i, [](const WordParagraph &style) { return style.list; });
        if (list < styles.size() && list != i) {
            styles[i].list = styles[list].list;
            // A style may name just a deeper level of its base's list: own level 1 without a list,
            // based on list 5 at level 0, gives list 5 at level 1.
            styles[i].listLevel = std::max(styles[i].listLevel, styles[list].listLevel);
        }
        const size_t heading = origin(i, [](const WordParagraph &style) { return style.outlineLevel >= 0; });
        if (heading < styles.size())
            styles[i].outlineLevel = styles[heading].outlineLevel;
    }
    return styles;
}

/// The lists that paragraphs name, by their order; several may be of one kind.
class ListReader {
public:
    ListReader(const Numbers &document, const Numbers &table)
        : m_table(table)
    {
        const Place lists(document, Lists), used(document, UsedLists);
        constexpr int ListSize = 28, UseSize = 16, Levels = 9;
        const int count = lists.end > lists.start ? table.word(lists.start) : 0;
        // The levels of all lists follow the fixed entries in one run; with 3 lists it begins 2 +
        // 3 * 28 = 86 bytes in. They must be read in order, since only reading one tells where the
        // next begins.
        m_at = lists.start + 2 + count * ListSize;
        for (int i = 0; i < count && isWithin(); ++i) {
            const qint64 list = lists.start + 2 + i * ListSize;
            const bool isSimple = table.byte(list + 26) & 1;
            auto &levels = m_kinds[table.number(list)];
            for (int level = 0; level < (isSimple ? 1 : Levels); ++level)
                levels.insert(level, readLevel());
        }
        const qint64 uses = used.end > used.start ? table.number(used.start) : 0;
        m_at = used.start + 4 + uses * UseSize;
        for (int i = 0; i < uses && isWithin(); ++i) {
            const qint64 use = used.start + 4 + i * UseSize;
            // Names count from 1, because 0 in a paragraph means that it has no list.
            const QString name = QString::number(i + 1);
            m_lists.add(name, QString::number(table.number(use)), m_kinds.value(table.number(use)));
            m_at += 4;
            for (int changes = table.byte(use + 12); changes > 0 && isWithin(); --changes)
                readChangedLevel(name);
        }
    }
    const ListNumbers &lists() const { return m_lists; }

private:
    bool isWithin() const { return m_at < m_table.bytes().size(); }
    void readChangedLevel(const QString &list)
    {
        enum { Level = 0xF, Starts = 0x10, Looks = 0x20 };
        // Eight fixed bytes, and a whole level behind them only with Looks. 0x12 just lets level 2
        // start at first. With 0x30, level 0 is defined anew before its start is set, as the new
        // level brings a start of its own.
        const int first = int(m_table.number(m_at)), what = m_table.byte(m_at + 4);
        m_at += 8;
        if (what & Looks)
            m_lists.define(list, what & Level, readLevel());
        if (what & Starts)
            m_lists.startAt(list, what & Level, first);
    }
    ListNumbers::Level readLevel()
    {
        static const QHash<int, const char *> formats { { 0, "decimal" }, { 1, "upperRoman" }, { 2, "lowerRoman" }, { 3, "upperLetter" }, { 4, "lowerLetter" } };
        const qint64 start = m_at;
        // Two blocks whose sizes stand at bytes 24 and 25 lie between the 28 fixed bytes and the
        // text of the number; they are skipped.
        m_at += 28 + m_table.byte(start + 24) + m_table.byte(start + 25);
        const int letters = m_table.word(m_at);
        QString sign;
        for (int i = 0; i < letters; ++i) {
            const ushort letter = m_table.word(m_at + 2 + i * 2);
            // Letters below 9 stand for the number of a level: 0, a dot and 1 become "%1.%2".
            sign += letter < 9 ? QLatin1Char('%') + QString::number(letter + 1) : QString(QChar(letter));
        }
        m_at += 2 + letters * 2;
        return { QLatin1String(formats.value(m_table.byte(start + 4))), sign, int(m_table.number(start)) };
    }

    const Numbers &m_table;
    qint64 m_at = 0;
    QHash<uint32_t, QHash<int, ListNumbers::Level>> m_kinds;
    ListNumbers m_lists;
};

/// How text looks is told by its place in the file, in pages of 512 bytes.
class Formats {
public:
    /// entrySize: of what a page says for each of its runs, the first byte being where the changes lie.
    Formats(const Numbers &document, const Numbers &table, Table pages, int entrySize)
        : m_document(document)
        , m_entrySize(entrySize)
    {
        const Place place(document, pages);
        // n pages have n + 1 borders and n page numbers, 4 bytes each: 20 bytes make (20 - 4) / 8
        // = 2 pages. An empty table gives -4 / 8, which is 0.
        const qint64 count = (place.end - place.start - 4) / 8;
        for (qint64 i = 0; i < count && place.start + i * 8 < table.bytes().size(); ++i)
            m_pages.push_back({ table.number(place.start + i * 4), (table.number(place.start + (count + 1 + i) * 4) & 0x3FFFFF) * qint64(512) });
    }
    /// Where the changes for that text lie; 0: there are none. `end`: of the text that looks alike.
    qint64 find(uint32_t text, uint32_t *end = nullptr) const
    {
        // Relies on pages sorted by start: the one before the first that starts behind the text is
        // taken. Text in front of them all has no changes, and *end isn't set then.
        const auto behind = std::upper_bound(m_pages.begin(), m_pages.end(), text, [](uint32_t at, const Page &page) { return at < page.start; });
        if (behind == m_pages.begin())
            return 0;
        const qint64 page = (behind - 1)->place;
        // The last byte of a page counts its runs. The borders come first, then an entry for each
        // run: with 3 runs and entries of 1 byte, that of run 1 is at 16 + 1. It counts in words,
        // so 200 there means byte 400 of the page.
        const int count = m_document.byte(page + 511);
        int run = 0;
        while (run + 1 < count && m_document.number(page + (run + 1) * 4) <= text)
            ++run;
        if (end)
            *end = m_document.number(page + (run + 1) * 4);
        const int words = m_document.byte(page + (count + 1) * 4 + run * m_entrySize);
        return words ? page + words * 2 : 0;
    }

private:
    struct Page {
        uint32_t start;
        qint64 place;
    };
    const Numbers &m_document;
    const int m_entrySize;
    std::vector<Page> m_pages;
};

class ParagraphFormats {
public:
    ParagraphFormats(const Numbers &document, const Numbers &table)
        : m_document(document)
        , m_formats(document, table, ParagraphPages, 13)
        , m_styles(readStyles(table, { document, Styles }))
    {
    }
    // The formats belong to the mark that ends a paragraph, so this runs once its text is
    // complete. Without an entry the paragraph keeps its defaults.
    void format(uint32_t mark, WordParagraph *paragraph) const
    {
        qint64 at = m_formats.find(mark);
        if (!at)
            return;
        // The length comes in two forms: a first byte of 5 lets the data end at at + 10; 0 means
        // that the next byte counts the words, which begin at at + 2.
        const int size = m_document.byte(at);
        const qint64 end = size ? at + size * 2 : at + 2 + m_document.byte(at + 1) * 2;
        at += size ? 1 : 2;
        const size_t style = m_document.word(at);
        if (style < m_styles.size()) {
            // Taking the style replaces the whole paragraph, so its text is set aside and put
            // back. The paragraph's own changes come after that, to override the style's.
            const OutlineLine text = std::move(paragraph->text);
            *paragraph = m_styles[style];
            paragraph->text = text;
        }
        visitChanges(m_document, at + 2, end, [&](int code, qint64 value) { readChange(m_document, code, value, paragraph); });
    }

private:
    const Numbers &m_document;
    const Formats m_formats;
    const std::vector<WordParagraph> m_styles;
};

struct LetterFormat {
    OutlineLine::Look look = OutlineLine::Plain;
    bool isHidden = false; ///< or deleted, while somebody still has to agree
    QString font {};
    ushort symbol = 0; ///< stands there instead of the letter
};

class LetterFormats {
public:
    LetterFormats(const Numbers &document, const Numbers &table)
        : m_document(document)
        , m_formats(document, table, LetterPages, 1)
        , m_fonts(readFonts(table, { document, Fonts }))
    {
    }
    // Looks a format up only when the letter leaves the run between m_start and m_end. The next
    // call may overwrite what the returned reference shows.
    const LetterFormat &at(uint32_t letter)
    {
        if (letter < m_start || letter >= m_end) {
            m_start = letter;
            // A run of one letter, for when find returns without setting an end.
            m_end = letter + 1;
            m_latest = read(m_formats.find(letter, &m_end));
        }
        return m_latest;
    }

private:
    LetterFormat read(qint64 at) const
    {
        enum { Deleted = 0x0800, Hidden = 0x083C, Strike = 0x0837, DoubleStrike = 0x2A53, Position = 0x2A48, Symbol = 0x6A09, Font = 0x4A4F };
        LetterFormat format;
        const auto nameOf = [this](size_t font) { return font < m_fonts.size() ? m_fonts[font] : QString(); };
        // Without an entry the walk goes from 1 to 0 and visits nothing.
        const qint64 end = at ? at + 1 + m_document.byte(at) : 0;
        visitChanges(m_document, at + 1, end, [&](int code, qint64 value) {
            const int number = m_document.byte(value);
            switch (code) {
            case Deleted:
            case Hidden: format.isHidden |= number == 1; break;
            case Strike:
            case DoubleStrike: format.look = number == 1 ? OutlineLine::Struck : format.look; break;
            // Struck text stays struck in either order: strike overwrites raised and lowered, and
            // a position is taken only while the look is plain.
            case Position:
                if (number && format.look == OutlineLine::Plain)
                    format.look = number == 1 ? OutlineLine::Raised : OutlineLine::Lowered;
                break;
            case Font: format.font = nameOf(m_document.word(value)); break;
            case Symbol:
                format.font = nameOf(m_document.word(value));
                format.symbol = m_document.word(value + 2);
                break;
            }
        });
        return format;
    }

    const Numbers &m_document;
    const Formats m_formats;
    const std::vector<QString> m_fonts;
    uint32_t m_start = 0, m_end = 0;
    LetterFormat m_latest;
};

/// Letters as they come; what is no text is left out.
class TextCollector {
public:
    TextCollector(const Numbers &document, const Numbers &table)
        : m_paragraphs(document, table)
        , m_letters(document, table)
    {
    }
    void add(QChar letter, uint32_t place)
    {
        switch (letter.unicode()) {
        case 0x13: // a field: what makes it, and then what it shows
            // Fields nest, so m_fields is a stack, and m_made counts its false entries; letters
            // are kept only while that is 0. For 0x13 PAGE 0x14 7 0x15 it goes 1, 0, 0, and just
            // the 7 stays.
            m_fields.append(false);
            ++m_made;
            return;
        case 0x14:
            // A second 0x14 in one field finds true and doesn't count down again; one outside of
            // fields is ignored.
            if (!m_fields.isEmpty() && !std::exchange(m_fields.last(), true))
                --m_made;
            return;
        case 0x15:
            if (!m_fields.isEmpty() && !m_fields.takeLast())
                --m_made;
            return;
        case 0x07: // the end of a cell
        case 0x0C:
        case 0x0D:
            m_paragraphs.format(place, &m_now);
            if (m_all.size() < MostParagraphs)
                m_all.push_back(std::exchange(m_now, {}));
            return;
        case 0x1E:
            letter = QChar(0x2011);
            break;
        }
        // Note marks are kept among the control characters because readWordFile counts them to
        // hand out the notes.
        const bool isSeen = letter == QChar(TxTab) || letter == QChar(TxLineBreak) || letter == QChar(OutlineLine::NoteMark);
        if ((letter < QLatin1Char(' ') && !isSeen) || m_made)
            return;
        const LetterFormat &format = m_letters.at(place);
        if (!format.isHidden)
            m_now.text.add(TxFonts::withoutSymbolFont(format.font, format.symbol ? QChar(format.symbol) : letter), format.look);
    }
    // Leaves the collection empty, so that each range read yields its own paragraphs.
    std::vector<WordParagraph> take() { return std::exchange(m_all, {}); }

private:
    static constexpr size_t MostParagraphs = 500000;
    const ParagraphFormats m_paragraphs;
    LetterFormats m_letters;
    std::vector<WordParagraph> m_all;
    WordParagraph m_now;
    QVector<bool> m_fields; ///< around the next letter: whether it is what they show
    int m_made = 0; ///< of them, those where it isn't
};

}

std::vector<WordParagraph> readWordFile(const QByteArray &file, ListNumbers *lists)
{
    const auto root = isCompoundFile(file) ? readCompoundFile(file) : nullptr;
    const Numbers document(root.get(), QStringLiteral("WordDocument"));
    constexpr int Mark = 0xA5EC, Version97 = 193, Encrypted = 0x100, SecondTable = 0x200;
    const int state = document.word(10);
    // A file that isn't a compound one reads as zeros and fails at the mark. lists is left as it
    // was in all these cases.
    if (document.word(0) != Mark || document.word(2) < Version97 || state & Encrypted)
        return {};
    const Numbers table(root.get(), state & SecondTable ? QStringLiteral("1Table") : QStringLiteral("0Table"));
    *lists = ListReader(document, table).lists();
    const Place place(document, Pieces);
    qint64 at = place.start;
    while (at < place.end && table.byte(at) == 1) // formats of whole pieces
        at += 3 + table.word(at + 1);
    // n pieces take n + 1 borders of 4 bytes and n entries of 8: a length of 28 gives (28 - 4) /
    // 12 = 2.
    const qint64 count = (qint64(table.number(at + 1)) - 4) / 12;
    at += 5;
    TextCollector text(document, table);
    // All calls of read share this budget; at 0 no more bytes are taken.
    qint64 left = 4 * qint64(document.bytes().size()); // pieces and notes may name the same letters again and again
    const auto read = [&](qint64 from, qint64 to) {
        for (qint64 piece = 0; piece < count && at + piece * 4 < table.bytes().size(); ++piece) {
            const qint64 all = table.number(at + piece * 4), first = std::max(all, from), end = std::min<qint64>(table.number(at + piece * 4 + 4), to);
            const uint32_t where = table.number(at + (count + 1) * 4 + piece * 8 + 2);
            constexpr uint32_t Narrow = 0x40000000;
            const bool isNarrow = where & Narrow;
            const int width = isNarrow ? 1 : 2;
            // Narrow text has its address stored doubled: 0x40001000 means byte 0x800. In a wide
            // piece that begins at position 100, position 130 is 60 bytes in.
            const qint64 start = (isNarrow ? (where & ~Narrow) / 2 : where) + (first - all) * width;
            if (end <= first || start >= document.bytes().size())
                continue;
            constexpr int Western = 1252;
            const qint64 size = std::min({ (end - first) * width, document.bytes().size() - start, left });
            left -= size;
            const QString found = textFromCodePage(document.bytes().mid(int(start), int(size)), isNarrow ? Western : CodePageUtf16);
            // Formats are found by the letter's place in the file, which is right only while width
            // bytes give one QChar.
            for (int i = 0; i < found.size(); ++i)
                text.add(found.at(i), uint32_t(start + i * width));
        }
        return text.take();
    };
    const qint64 letters = document.number(76), footnotes = document.number(80), others = document.number(84) + document.number(88) + document.number(92);
    std::vector<WordParagraph> all = read(0, letters);

    // Their texts stand behind that, one after the other.
    std::map<uint32_t, std::vector<WordParagraph>> notes; // by the places of their marks
    constexpr qint64 Most = 5000;
    // Notes count positions from the start of their own text. With 1000 letters, 200 in footnotes
    // and 50 in others, the bases are 1000 and 1250.
    for (const auto &[marks, texts, base] : { std::tuple { FootnoteMarks, Footnotes, letters }, { EndnoteMarks, Endnotes, letters + footnotes + others } }) {
        const Place mark(document, marks), note(document, texts);
        const qint64 last = (mark.end - mark.start - 4) / 6;
        for (qint64 i = 0; i < std::min(last, Most) && mark.start + i * 4 < table.bytes().size(); ++i) {
            const bool isCounted = table.word(mark.start + (last + 1) * 4 + i * 2);
            if (isCounted)
                notes[table.number(mark.start + i * 4)] = read(base + table.number(note.start + i * 4), base + table.number(note.start + i * 4 + 4));
        }
    }
    // The map has footnotes and endnotes sorted together by their marks, so the next mark met in
    // the text takes the next note. Marks beyond the last note get none.
    auto note = notes.begin();
    for (WordParagraph &paragraph : all) {
        for (int marks = paragraph.text.text.count(QChar(OutlineLine::NoteMark)); marks > 0 && note != notes.end(); --marks, ++note)
            std::move(note->second.begin(), note->second.end(), std::back_inserter(paragraph.notes));
    }
    return all;
}
