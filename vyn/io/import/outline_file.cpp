/*
 * Turns a document into a flat list of lines with levels, from which slides can be made.
 * readOutlineFile looks at the content to choose a reader: a package, another zip archive, a
 * compound file, rich text or plain text. Each reader gives lines in order, with a heading level
 * or a negative mark; table rows are joined and list numbers written into the text on the way. A
 * second pass normalizes blanks, maps the heading levels and decides what goes to the notes.
 * ListNumbers carries the counts from paragraph to paragraph, so these must be read in order.
 */
#include "vyn/io/import/outline_file.h"

#include "core/base/compound_file.h"
#include "core/base/files.h"
#include "core/markup/entities.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/encoding.h"
#include "core/text/fonts.h"
#include "core/text/text_ids.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/html/rich_text.h"
#include "vyn/io/import/heading_levels.h"
#include "vyn/io/import/list_numbers.h"
#include "vyn/io/import/word_file.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <QXmlStreamReader>

#include <algorithm>
#include <memory>

using namespace xml::literals;
using Lines = std::vector<OutlineLine>;
using Look = OutlineLine::Look;

void OutlineLine::add(const QString &letters, Look look)
{
    // looks is filled only as far as the last letter with a look of its own; what it lacks at the
    // end is Plain. With "ab" in text and a raised "2" to come, it gets two Plain and one Raised.
    // This must be done before text grows, as the gap is measured by its old length.
    if (look != Plain)
        looks.append(QByteArray(text.size() - looks.size(), Plain)).append(QByteArray(letters.size(), look));
    text += letters;
}

void OutlineLine::add(const OutlineLine &other)
{
    for (int letter = 0; letter < other.text.size(); ++letter)
        add(QString(other.text.at(letter)), other.lookAt(letter));
}

namespace {

constexpr qint64 Largest = 64 << 20;
constexpr int MostLines = 500000; ///< a library; small files may hold millions of empty ones
// Levels from 0 are headings, so a negative value can't be mistaken for one; a level of BodyText
// or more in a file means that the paragraph is no heading.
constexpr int NoHeading = -1, Footnote = -2, BodyText = 9; ///< the last one in files

// "Heading 3" gives 2 and "Title" gives 0, whatever their case; other names give NoHeading. The
// pattern is bound to the start only, so words may follow the digit.
int levelOfStyle(const QString &name)
{
    static const QRegularExpression heading(
        QStringLiteral("^\\s*heading ([1-9])"), QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = heading.match(name);
    return match.hasMatch()                                    ? match.captured(1).toInt() - 1
        : name.trimmed().compare("Title", Qt::CaseInsensitive) ? NoHeading
                                                               : 0;
}

/// The texts of slides, as they were saved: the first one of each is its title. Empty for other lines.
Lines readSlideTexts(const Lines &lines)
{
    // escape turns the %1 of the heading into \%1, and the replacement lets it stand for one or
    // more digits, so the heading of each slide matches.
    const QRegularExpression heading(QRegularExpression::anchoredPattern(
        QRegularExpression::escape(slideHeading()).replace(QLatin1String("\\%1"), QLatin1String("\\d+"))));
    const auto isHeading = [&heading](const OutlineLine &line) { return heading.match(line.text).hasMatch(); };
    const auto first = std::find_if(lines.begin(), lines.end(), [](const OutlineLine &line) { return !line.text.isEmpty(); });
    Lines slides;
    // The first line that isn't empty decides: if it is no slide heading, the loop ends at once
    // and the caller keeps its own lines.
    for (auto line = first; line != lines.end() && isHeading(*first); ++line) {
        if (!isHeading(*line)) {
            slides.push_back({ 1, line->text });
            continue;
        }
        // The line after the heading becomes the title, and the increment below consumes it. If it
        // is missing, empty or already the next heading, the heading itself without its last
        // letter is the title.
        const bool hasTexts = line + 1 != lines.end() && !(line + 1)->text.isEmpty() && !isHeading(*(line + 1));
        slides.push_back({ 0, hasTexts ? (++line)->text : line->text.chopped(1) });
    }
    return slides;
}

Lines readPlainText(const QByteArray &bytes)
{
    const QString text = textFromUnknownPage(bytes);
    // Damaged files and those of other kinds hold signs that nobody types.
    const auto isTyped = [](QChar c) { return c >= QLatin1Char(' ') || (c >= QLatin1Char('\t') && c <= QLatin1Char('\r')); };
    const auto endsLine = [](QChar c) { return c == QLatin1Char('\n') || c == QLatin1Char('\r') || c == QLatin1Char('\f'); };
    // Each end of a line may be two signs, \r\n, hence twice the limit. One control character
    // outside of tab to carriage return is enough to refuse the text.
    if (!std::all_of(text.begin(), text.end(), isTyped) || std::count_if(text.begin(), text.end(), endsLine) > 2 * MostLines)
        return {};
    Lines lines;
    // A run of line ends counts as one, so empty lines in between vanish. Leading tabs become the
    // level: two tabs before a word give level 2, while blanks are only trimmed.
    for (const QString &line : text.split(QRegularExpression(QStringLiteral("[\r\n\f]+")))) {
        const auto start = std::find_if(line.begin(), line.end(), [](QChar c) { return c != QLatin1Char('\t'); });
        lines.push_back({ int(start - line.begin()), line.trimmed() });
    }
    const Lines slides = readSlideTexts(lines);
    return slides.empty() ? lines : slides;
}

enum class Breaks { Blanks, Kept };

/// One blank between words, none around them. Kept lines begin as they did: verses are indented. Longer texts begin so by habit.
OutlineLine simplified(const OutlineLine &line, Breaks breaks)
{
    constexpr int LongestVerse = 60;
    const bool isVerse = breaks == Breaks::Kept && line.numbering == -1 && line.text.trimmed().size() <= LongestVerse;
    // Level, depth and numbering are kept; only text and looks are built anew, letter by letter,
    // so that they stay aligned.
    OutlineLine result = line;
    result.text.clear();
    result.looks.clear();
    QString between;
    for (int i = 0; i < line.text.size(); ++i) {
        const QChar letter = line.text[i];
        // isSpace is true for these two as well, yet they exist to keep words on one line, so they
        // stay as letters.
        const bool holdsTogether = letter == QChar::Nbsp || letter == QChar(0x202F);
        if (letter.isSpace() && !holdsTogether) {
            between += letter;
            continue;
        }
        if (!between.isEmpty() && !result.text.isEmpty()) {
            // With kept breaks everything from the first line break on survives, including the
            // indentation of the next line; otherwise one blank stands for the whole gap. Before a
            // struck letter the gap takes the look of its last blank, so a line through several
            // words isn't interrupted.
            const int lineBreak = breaks == Breaks::Kept ? between.indexOf(QChar(TxLineBreak)) : -1;
            result.add(lineBreak < 0 ? QStringLiteral(" ") : between.mid(lineBreak), line.lookAt(i) == OutlineLine::Struck ? line.lookAt(i - 1) : OutlineLine::Plain);
        } else if (isVerse && result.text.isEmpty()) {
            // Leading line breaks go, and what follows the last of them stays as the indentation.
            // Trailing blanks are never added, since only a later letter writes a gap.
            result.add(between.mid(between.lastIndexOf(QChar(TxLineBreak)) + 1));
        }
        between.clear();
        result.add(letter, line.lookAt(i));
    }
    return result;
}

// ---- Packages ----

QString value(const xml::Reader &reader, uint64_t attribute)
{
    return reader.string(xml::Ns::Other, attribute);
}

bool isOn(const xml::Reader &reader)
{
    // An element without the attribute counts as on, so only the three words for off are compared.
    return !QStringList { "0", "false", "off" }.contains(value(reader, "val"_x));
}

/// Lists have nine.
int listLevel(const QString &number)
{
    return qBound(0, number.toInt(), 8);
}

struct Point {
    QString list;
    int level = 0;
};

/// What a paragraph or its style says of its place in a list.
void readPoint(xml::Reader &reader, Point *point)
{
    // Only what is said is overwritten: when the style names list 3 and the paragraph gives just
    // level 1, the result is list 3 at level 1.
    for (xml::Children said(reader); said.next();) {
        if (reader.name() == "ilvl"_x)
            point->level = listLevel(value(reader, "val"_x));
        else if (reader.name() == "numId"_x)
            point->list = value(reader, "val"_x);
    }
}

struct Style {
    int heading = NoHeading;
    Point point {};
    bool isHidden = false; ///< its letters
};
using Styles = QHash<QString, Style>;

/// One thing that the format of a paragraph or of its style says.
void readFormat(xml::Reader &reader, Style *style)
{
    // A level of 9 also takes back a heading inherited from the style, so this assigns in both
    // cases.
    if (reader.name() == "outlineLvl"_x)
        style->heading = value(reader, "val"_x).toInt() < BodyText ? value(reader, "val"_x).toInt() : NoHeading;
    else if (reader.name() == "numPr"_x)
        readPoint(reader, &style->point);
}

Styles readStyles(const QByteArray &part)
{
    Styles styles;
    QHash<QString, int> named; // not for those based on them: a subtitle is no title
    xml::Reader reader(part);
    if (!reader.readRoot())
        return styles;
    for (xml::Children child(reader); child.next();) {
        const QString id = value(reader, "styleId"_x);
        Style style;
        for (xml::Children said(reader); said.next();) {
            if (reader.name() == "name"_x) {
                if (const int heading = levelOfStyle(value(reader, "val"_x)); heading != NoHeading)
                    named.insert(id, heading);
            } else if (reader.name() == "basedOn"_x) {
                // Copies the whole parent, so this must come before the style's own formats, as it
                // does in the schema's order. A parent not read yet gives an empty style.
                style = styles.value(value(reader, "val"_x));
            } else if (reader.name() == "pPr"_x) {
                for (xml::Children format(reader); format.next();)
                    readFormat(reader, &style);
            } else if (reader.name() == "rPr"_x) {
                for (xml::Children format(reader); format.next();)
                    style.isHidden = reader.name() == "vanish"_x ? isOn(reader) : style.isHidden;
            }
        }
        styles.insert(id, style);
    }
    // Names win over outline levels, and are set only now that the copies for derived styles have
    // been made.
    for (auto heading = named.cbegin(); heading != named.cend(); ++heading)
        styles[heading.key()].heading = heading.value();
    return styles;
}

/// The lists of a document and their kinds.
ListNumbers readLists(const QByteArray &part)
{
    ListNumbers lists;
    QHash<QString, QHash<int, ListNumbers::Level>> kinds;
    xml::Reader reader(part);
    if (!reader.readRoot())
        return lists;
    const auto readLevel = [&reader] {
        int first = 1;
        QString format, sign;
        for (xml::Children child(reader); child.next();) {
            const QString said = value(reader, "val"_x);
            if (reader.name() == "start"_x)
                first = said.toInt();
            else if (reader.name() == "numFmt"_x)
                format = said;
            else if (reader.name() == "lvlText"_x)
                sign = said;
        }
        return ListNumbers::Level(format, sign, first);
    };
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "abstractNum"_x) {
            auto &levels = kinds[value(reader, "abstractNumId"_x)];
            for (xml::Children level(reader); level.next();) {
                if (reader.name() == "lvl"_x) {
                    // The level's number is read before readLevel moves the reader on to the
                    // children.
                    const int number = listLevel(value(reader, "ilvl"_x));
                    levels.insert(number, readLevel());
                }
            }
        } else if (reader.name() == "num"_x) {
            const QString id = value(reader, "numId"_x);
            for (xml::Children said(reader); said.next();) {
                if (reader.name() == "abstractNumId"_x) {
                    // kinds holds what was read so far, so the kinds must stand before the lists
                    // that name them.
                    lists.add(id, value(reader, "val"_x), kinds.value(value(reader, "val"_x)));
                    continue;
                }
                // The other children override one level for this list alone: a new definition
                // replaces the level, startOverride changes just where it starts.
                const int level = listLevel(value(reader, "ilvl"_x));
                for (xml::Children change(reader); change.next();) {
                    if (reader.name() == "lvl"_x)
                        lists.define(id, level, readLevel());
                    else if (reader.name() == "startOverride"_x)
                        lists.startAt(id, level, value(reader, "val"_x).toInt());
                }
            }
        }
    }
    return lists;
}

struct RunFormat {
    Look look = OutlineLine::Plain;
    QString font {}; ///< that of its codes, where it's one for symbols
    bool isHidden = false;
};

RunFormat formatOfRun(xml::Reader reader, const Styles &styles)
{
    RunFormat run;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "rPr"_x)
            continue;
        for (xml::Children format(reader); format.next();) {
            const QString said = value(reader, "val"_x);
            // Struck wins in either order: it replaces a raised look, and vertAlign is only heard
            // while the look is Plain.
            if (reader.name() == "strike"_x || reader.name() == "dstrike"_x)
                run.look = isOn(reader) ? OutlineLine::Struck : run.look;
            else if (reader.name() == "vertAlign"_x && run.look == OutlineLine::Plain)
                run.look = said == "superscript" ? OutlineLine::Raised : said == "subscript" ? OutlineLine::Lowered : run.look;
            else if (reader.name() == "vanish"_x)
                run.isHidden = isOn(reader);
            else if (reader.name() == "rStyle"_x) // the first one
                run.isHidden = styles.value(said).isHidden;
            else if (reader.name() == "rFonts"_x)
                run.font = value(reader, "ascii"_x);
        }
    }
    return run;
}

// Goes down through the elements listed here and collects their letters; an element that isn't
// listed is left out with its content, as are deleted text and the codes of fields. A look from
// outside, such as that of an exponent, wins over that of a run.
void readRuns(xml::Reader &reader, const Styles &styles, OutlineLine &line, Look look = OutlineLine::Plain, const QString &font = {})
{
    for (xml::Children child(reader); child.next();) {
        switch (reader.name()) {
        case "t"_x:
            line.add(TxFonts::withoutSymbolFont(font, reader.text()), look);
            break;
        case "sym"_x:
            line.add(TxFonts::withoutSymbolFont(value(reader, "font"_x), QChar(value(reader, "char"_x).toUShort(nullptr, 16))), look);
            break;
        case "tab"_x:
            line.add(QChar(TxTab));
            break;
        case "br"_x: // of a page or column where it says so
        case "cr"_x:
            line.add(value(reader, "type"_x).isEmpty() ? QChar(TxLineBreak) : QChar(' '));
            break;
        case "footnoteReference"_x: // which its own mark may follow
        case "endnoteReference"_x:
            // NoteMark only holds the place until countNotes knows the numbers. A mark of the
            // author's own follows as ordinary text, so it gets no place.
            if (const QString own = value(reader, "customMarkFollows"_x); own.isEmpty() || own == QLatin1String("0"))
                line.add(QChar(OutlineLine::NoteMark), OutlineLine::Raised);
            break;
        case "footnoteRef"_x:
        case "endnoteRef"_x:
            line.add(QChar(OutlineLine::NoteMark), OutlineLine::Raised);
            break;
        case "noBreakHyphen"_x:
            line.add(QString(QChar(0x2011)), look);
            break;
        case "r"_x:
            if (const RunFormat run = formatOfRun(reader, styles); !run.isHidden)
                readRuns(reader, styles, line, look == OutlineLine::Plain ? run.look : look, run.font);
            break;
        // Formulas
        case "sup"_x:
            readRuns(reader, styles, line, OutlineLine::Raised);
            break;
        case "sub"_x:
            readRuns(reader, styles, line, OutlineLine::Lowered);
            break;
        case "den"_x:
            // The numerator was read before, so 1 over 2 becomes 1/2.
            line.add(QStringLiteral("/"), look);
            readRuns(reader, styles, line, look);
            break;
        case "oMathPara"_x:
        case "oMath"_x:
        case "sSup"_x:
        case "sSub"_x:
        case "sSubSup"_x:
        case "f"_x:
        case "num"_x:
        case "e"_x:
        case "d"_x:
        case "rad"_x:
        case "func"_x:
        case "fName"_x:
        case "nary"_x:
        case "hyperlink"_x:
        case "fldSimple"_x:
        case "ins"_x:
        case "moveTo"_x:
        case "smartTag"_x:
        case "sdt"_x:
        case "sdtContent"_x:
            readRuns(reader, styles, line, look);
            break;
        }
    }
}

/// Others refer to "1.1", which no list of a slide counts.
void addWritten(OutlineLine *line, const QString &sign)
{
    if (sign.isEmpty())
        return;
    // number is the length of the sign in the text, not a count: "1.1" gives 3 and the line begins
    // with "1.1 ".
    line->numbering = OutlineLine::Written;
    line->number = sign.simplified().size();
    line->add(sign + QLatin1Char(' '));
}

OutlineLine readParagraph(xml::Reader &reader, const Styles &styles, ListNumbers &numberings)
{
    Style style;
    // A second reader at the same place: the format must be known before the letters, as the
    // number goes in front of them and a hidden style leaves them out.
    xml::Reader runs = reader;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "pPr"_x)
            continue;
        for (xml::Children format(reader); format.next();) {
            // pStyle replaces the whole style, which works because it stands first in the format;
            // later elements then refine it.
            if (reader.name() == "pStyle"_x)
                style = styles.value(value(reader, "val"_x));
            else
                readFormat(reader, &style);
        }
    }
    OutlineLine line { style.heading, {} };
    line.deeper = style.point.level;
    // The number is taken for headings and hidden paragraphs too, so that the count goes on; only
    // lines that aren't headings show it.
    const QString sign = numberings.number(style.point.list, line.deeper, &line);
    if (line.level == NoHeading)
        addWritten(&line, sign);
    if (!style.isHidden)
        readRuns(runs, styles, line);
    return line;
}

/// Cells beside each other belong together; their footnotes follow.
void joinRow(Lines &lines, size_t first)
{
    // The notes move behind the cells without losing their order: "A", a note, "B" becomes "A B"
    // and then the note. The first cell keeps its level for the whole row.
    const auto start = lines.begin() + long(first), notes = std::stable_partition(start, lines.end(), [](const OutlineLine &line) { return line.level != Footnote; });
    if (start == notes)
        return;
    for (auto cell = start + 1; cell != notes; ++cell) {
        if (!start->text.isEmpty())
            start->add(QStringLiteral(" "));
        start->add(*cell);
    }
    start->text.replace(QChar(TxLineBreak), QLatin1Char(' '));
    lines.erase(start + 1, notes);
}

/// Marks and notes follow each other in the same order.
void countNotes(Lines &lines)
{
    int marks = 0, notes = 0;
    for (OutlineLine &line : lines) {
        // The line is rebuilt from a copy because a number may be longer than its mark: the tenth
        // turns one sign into "10", which takes the mark's look for both digits. Marks in the body
        // and marks in the notes are counted apart, and footnotes and endnotes share the count.
        const OutlineLine marked = line;
        line.text.clear();
        line.looks.clear();
        for (int i = 0; i < marked.text.size(); ++i)
            line.add(marked.text[i] == QChar(OutlineLine::NoteMark) ? QString::number(line.level == Footnote ? ++notes : ++marks) : QString(marked.text[i]), marked.lookAt(i));
    }
}

struct PackageTexts {
    Styles styles;
    ListNumbers numberings;
    QHash<QString, Lines> notes {}; ///< by the kind of their marks and their number in the file
};

void readBody(xml::Reader &reader, PackageTexts &document, Lines &lines);

/// What belongs to a paragraph but stands elsewhere: in the boxes of its drawings, and at the foot of the page.
void readBeside(xml::Reader &reader, PackageTexts &document, Lines &lines)
{
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "txbxContent"_x) {
            readBody(reader, document, lines);
        } else if (reader.name() == "footnoteReference"_x || reader.name() == "endnoteReference"_x) {
            // take removes the note, so it appears once, behind the paragraph that refers to it
            // first; an unknown id gives nothing.
            const Lines note = document.notes.take((reader.name() == "footnoteReference"_x ? "foot" : "end") + value(reader, "id"_x));
            lines.insert(lines.end(), note.begin(), note.end());
        } else {
            readBeside(reader, document, lines);
        }
    }
}

void readBody(xml::Reader &reader, PackageTexts &document, Lines &lines)
{
    for (xml::Children child(reader); child.next() && lines.size() < MostLines;) {
        // An index and not an iterator, as reading the cells can move the vector.
        const size_t first = lines.size();
        switch (reader.name()) {
        case "p"_x: {
            // readParagraph uses up its reader, so what stands beside the text is looked for with
            // a copy.
            xml::Reader beside = reader;
            lines.push_back(readParagraph(reader, document.styles, document.numberings));
            readBeside(beside, document, lines);
            break;
        }
        case "body"_x:
        case "sdt"_x:
        case "sdtContent"_x:
        case "tbl"_x:
        case "tc"_x:
            readBody(reader, document, lines);
            break;
        case "tr"_x:
            readBody(reader, document, lines);
            // Rows of a table within a cell are joined first, as the recursion has ended them, and
            // then count as lines of the outer row.
            joinRow(lines, first);
            break;
        }
    }
}

QString openValue(const QXmlStreamReader &xml, const char *attribute)
{
    for (const QXmlStreamAttribute &one : xml.attributes()) {
        if (one.name() == QLatin1String(attribute))
            return one.value().toString();
    }
    return {};
}

/// Where a level of a list begins. list: its name.
void readOpenLevel(const QXmlStreamReader &xml, const QString &list, ListNumbers &numberings)
{
    static const QHash<QString, const char *> formats { { "1", "decimal" }, { "a", "lowerLetter" }, { "A", "upperLetter" }, { "i", "lowerRoman" }, { "I", "upperRoman" } };
    // Levels count from 1 here and from 0 in ListNumbers. For level 3 with two levels displayed, i
    // runs from 2 to 3 and the sign is "%2.%3" between prefix and suffix. An absent display-levels
    // gives 1.
    const int level = qBound(1, openValue(xml, "level").toInt(), 10), seen = qBound(1, openValue(xml, "display-levels").toInt(), level);
    QStringList numbers;
    for (int i = level - seen + 1; i <= level; ++i)
        numbers.append(QLatin1Char('%') + QString::number(i));
    const QString sign = openValue(xml, "num-prefix") + numbers.join(QLatin1Char('.')) + openValue(xml, "num-suffix"), first = openValue(xml, "start-value");
    if (const char *format = formats.value(openValue(xml, "num-format")))
        numberings.define(list, level - 1, { QLatin1String(format), sign, first.isEmpty() ? 1 : first.toInt() });
}

Lines readOpenText(const opc::ZipArchive &archive)
{
    const auto read = [&archive](const char *part) {
        const auto entry = std::find_if(archive.entries().begin(), archive.entries().end(), [part](const opc::ZipEntry &one) { return one.name == QLatin1String(part); });
        return entry == archive.entries().end() ? QByteArray() : archive.read(*entry, Largest);
    };
    const QByteArray content = read("content.xml");
    ListNumbers numberings;
    QString definedList;
    // The levels don't name their list, so the name of the list-style around them is remembered.
    const auto readLists = [&](const QXmlStreamReader &xml) {
        if (xml.name() == QLatin1String("list-style"))
            definedList = openValue(xml, "name");
        else if (xml.name() == QLatin1String("list-level-style-number"))
            readOpenLevel(xml, definedList, numberings);
    };
    QString style;
    QSet<QString> hiddenStyles;
    const auto readStyle = [&](const QXmlStreamReader &xml) {
        const QString display = openValue(xml, "display");
        if (xml.name() == QLatin1String("style")) {
            style = openValue(xml, "name");
            hiddenStyles.remove(style); // headers have some of the same names
            if (hiddenStyles.contains(openValue(xml, "parent-style-name")))
                hiddenStyles.insert(style);
        } else if (xml.name() == QLatin1String("text-properties") && !display.isEmpty()) {
            hiddenStyles.remove(style);
            if (display == QLatin1String("none"))
                hiddenStyles.insert(style);
        }
    };
    // The common styles come first, because those of the content name them as parents and inherit
    // whether they are hidden.
    for (QXmlStreamReader xml(xml::withoutEntities(read("styles.xml"))); !xml.atEnd();) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        readLists(xml);
        readStyle(xml);
    }
    Lines lines;
    std::vector<size_t> rows, open; ///< the latter: paragraphs, as those of text boxes stand within others
    QHash<QString, RunFormat> styles;
    // One entry stays at the bottom, so back() is valid outside of paragraphs too. Each span, p
    // and h adds one at its start and drops it at its end.
    std::vector<RunFormat> formats { {} };
    const auto startFormat = [&](const QString &name) {
        const RunFormat own = styles.value(name), &around = formats.back();
        formats.push_back({ own.look == OutlineLine::Plain ? around.look : own.look, own.font.isEmpty() ? around.font : own.font, hiddenStyles.contains(name) || around.isHidden });
    };
    QStringList lists; ///< those that are open
    QString noteMark;
    bool startsItem = false, isInNote = false;
    constexpr size_t None = -1;
    size_t hiddenLine = None; ///< by a sign in it
    for (QXmlStreamReader xml(xml::withoutEntities(content)); !xml.atEnd() && lines.size() < MostLines;) {
        const auto token = xml.readNext();
        const QStringRef name = xml.name();
        if (token == QXmlStreamReader::EndElement && name == QLatin1String("table-row")) {
            constexpr size_t Deepest = 50; // what lies deeper is joined with the rows around it
            if (rows.size() <= Deepest)
                joinRow(lines, rows.back());
            rows.pop_back();
        } else if (token == QXmlStreamReader::EndElement && name == QLatin1String("list")) {
            lists.removeLast();
        } else if (token == QXmlStreamReader::EndElement && name == QLatin1String("note")) {
            isInNote = false;
        } else if (token == QXmlStreamReader::EndElement && (name == QLatin1String("span") || name == QLatin1String("p") || name == QLatin1String("h"))) {
            formats.pop_back();
            if (name == QLatin1String("span"))
                continue;
            // A paragraph with the sign in it is emptied at its end instead of removed, since rows
            // and open hold indices into lines; empty lines are dropped in readOutlineFile.
            if (open.back() == std::exchange(hiddenLine, None))
                lines[open.back()] = {};
            open.pop_back();
        } else if (token == QXmlStreamReader::Characters && !open.empty() && !formats.back().isHidden) {
            lines[open.back()].add(TxFonts::withoutSymbolFont(formats.back().font, xml.text().toString()), formats.back().look);
        }
        if (token != QXmlStreamReader::StartElement)
            continue;
        const auto value = [&xml](const char *attribute) {
            return xml.attributes().value(QStringLiteral("urn:oasis:names:tc:opendocument:xmlns:text:1.0"), QLatin1String(attribute)).toString();
        };
        const auto said = [&xml](const char *attribute) { return openValue(xml, attribute); };
        // Sections, and fields that stand for words.
        const bool isHidden = value("is-hidden") == QLatin1String("true") || (name == QLatin1String("section") && value("display") == QLatin1String("none"));
        readLists(xml);
        readStyle(xml);
        if (name == QLatin1String("text-properties")) {
            // "33% 58%" and "super 58%" are raised, "-33% 58%" and "sub 58%" lowered, and "0%
            // 100%" is plain. A line through the text wins over its position.
            const QString line = said("text-line-through-style"), position = said("text-position");
            const Look look = !line.isEmpty() && line != QLatin1String("none")              ? OutlineLine::Struck
                : position.startsWith(QLatin1String("sub")) || position.startsWith('-') ? OutlineLine::Lowered
                : !position.isEmpty() && !position.startsWith('0')                      ? OutlineLine::Raised
                                                                                        : OutlineLine::Plain;
            styles.insert(style, { look, said("font-name") });
        } else if (name == QLatin1String("span") || name == QLatin1String("p") || name == QLatin1String("h")) {
            startFormat(value("style-name"));
            // Notes the index that the line will have; one of the branches below must therefore
            // add exactly one line for this element.
            if (name != QLatin1String("span"))
                open.push_back(lines.size());
        } else if (name == QLatin1String("list")) {
            const QString own = value("style-name");
            // A list without a style takes that of the list around it. Only outermost lists begin
            // to count anew, unless they say that they continue another.
            lists.append(own.isEmpty() && !lists.isEmpty() ? lists.last() : own);
            if (lists.size() == 1 && value("continue-numbering") != QLatin1String("true") && value("continue-list").isEmpty())
                numberings.restart(own);
        } else if (name == QLatin1String("list-item")) {
            // Only the first paragraph of an item bears the number; further ones find this reset.
            startsItem = true;
            if (const QString first = value("start-value"); !first.isEmpty() && !lists.isEmpty())
                numberings.startAt(lists.last(), lists.size() - 1, first.toInt());
        }
        if (name == QLatin1String("note")) {
            isInNote = true;
        } else if (name == QLatin1String("note-citation") && !open.empty()) {
            // Reads the element to its end, so its letters don't come again as characters. The
            // mark goes into the text now and is kept for the first paragraph of the note.
            noteMark = xml.readElementText(QXmlStreamReader::IncludeChildElements);
            lines[open.back()].add(noteMark, OutlineLine::Raised);
        } else if (isInNote && name == QLatin1String("p")) {
            lines.push_back({ Footnote, {} });
            lines.back().add(std::exchange(noteMark, {}), OutlineLine::Raised);
            lines.back().add(QStringLiteral(" "));
        } else if (name == QLatin1String("h")) {
            // Files count from 1: level 2 gives 1, and an absent level counts as 1 and gives 0.
            lines.push_back({ std::max(1, value("outline-level").toInt()) - 1, {} });
        } else if (name == QLatin1String("p")) {
            lines.push_back({ levelOfStyle(value("style-name")), {} });
            lines.back().deeper = std::max(0, lists.size() - 1);
            const QString sign = startsItem && !lists.isEmpty() ? numberings.number(lists.last(), lists.size() - 1, &lines.back()) : QString();
            if (lines.back().level == NoHeading)
                addWritten(&lines.back(), sign);
            startsItem = false;
        } else if (name == QLatin1String("table-row")) {
            rows.push_back(lines.size());
        } else if (name == QLatin1String("hidden-paragraph") && isHidden && !open.empty()) {
            hiddenLine = open.back();
        } else if (isHidden || QStringList { "annotation", "tracked-changes", "title", "desc" }.contains(name)) {
            // Skips up to the end of the element, so nothing inside touches the stacks of formats,
            // paragraphs, rows and lists.
            xml.skipCurrentElement();
        } else if (!open.empty() && name == QLatin1String("s")) {
            // An absent count gives one blank, and a huge one no more than 100.
            lines[open.back()].add(QString(qBound(1, value("c").toInt(), 100), QLatin1Char(' ')));
        } else if (!open.empty() && (name == QLatin1String("tab") || name == QLatin1String("line-break"))) {
            lines[open.back()].add(name == QLatin1String("tab") ? QChar(TxTab) : QChar(TxLineBreak));
        }
    }
    return lines;
}

Lines readPackage(const opc::Package &package)
{
    PackageTexts document { readStyles(package.read(QStringLiteral("word/styles.xml"))), readLists(package.read(QStringLiteral("word/numbering.xml"))) };
    // Notes are read before the body, which takes each one where it is referred to. Those that
    // nothing refers to stay behind in the hash and never appear.
    for (const char *kind : { "foot", "end" }) {
        xml::Reader reader(package.read(QStringLiteral("word/%1notes.xml").arg(QLatin1String(kind))));
        if (!reader.readRoot())
            continue;
        for (xml::Children note(reader); note.next();) {
            const QString id = kind + value(reader, "id"_x);
            Lines texts; // which may take others, or ask for itself
            readBody(reader, document, texts);
            for (OutlineLine &text : texts)
                text.level = Footnote;
            document.notes.insert(id, texts);
        }
    }
    Lines lines;
    xml::Reader reader(package.read(QStringLiteral("word/document.xml")));
    if (reader.readRoot())
        readBody(reader, document, lines);
    countNotes(lines);
    return lines;
}

/// Of a file that tells rows only where they end.
class Rows {
public:
    explicit Rows(Lines &lines)
        : m_lines(lines)
    {
    }
    /// Once it's among the lines.
    void add(bool isInTable, bool endsRow)
    {
        // Cells before the end of the row leave m_start alone, so they gather behind it; a line
        // outside of tables moves it on. Notes must be among the lines already, else they would
        // fall into the next row.
        if (endsRow)
            joinRow(m_lines, m_start);
        if (endsRow || !isInTable)
            m_start = m_lines.size();
    }

private:
    Lines &m_lines;
    size_t m_start = 0;
};

OutlineLine lineOf(const RichParagraph &paragraph, int level)
{
    OutlineLine line { level, {} };
    line.deeper = paragraph.listLevel;
    // "1." and "a)" are written out, a single "•" or a lone letter isn't.
    const bool isNumber = paragraph.sign.size() > 1 && std::any_of(paragraph.sign.begin(), paragraph.sign.end(), [](QChar c) { return c.isLetterOrNumber(); });
    if (isNumber && level == NoHeading)
        addWritten(&line, paragraph.sign);
    for (const RichRun &run : paragraph.runs)
        line.add(QString(run.text).replace('\n', QChar(TxLineBreak)), run.style.contains(QLatin1String("line-through")) ? OutlineLine::Struck
                : run.style.contains(QLatin1String("super"))                         ? OutlineLine::Raised
                : run.style.contains(QLatin1String("vertical-align:sub"))            ? OutlineLine::Lowered
                                                                                     : OutlineLine::Plain);
    return line;
}

Lines readRichLines(const QByteArray &bytes)
{
    Lines lines;
    Rows rows(lines);
    for (const RichParagraph &paragraph : readRichText(bytes)) {
        lines.push_back(lineOf(paragraph, paragraph.outlineLevel >= 0 ? paragraph.outlineLevel : levelOfStyle(paragraph.styleName)));
        for (const RichParagraph &note : paragraph.notes)
            lines.push_back(lineOf(note, Footnote));
        rows.add(paragraph.isInTable, paragraph.endsRow);
    }
    return lines;
}

Lines readWordLines(const QByteArray &bytes)
{
    Lines lines;
    Rows rows(lines);
    ListNumbers numberings;
    for (const WordParagraph &paragraph : readWordFile(bytes, &numberings)) {
        const int own = paragraph.outlineLevel;
        // Below 0 the paragraph says nothing and the style's name decides; 0 to 8 are headings,
        // and 9 or more makes it ordinary text even with a heading style.
        OutlineLine line { own < 0 ? levelOfStyle(paragraph.styleName) : own < BodyText ? own : NoHeading, {} };
        line.deeper = paragraph.listLevel;
        const QString sign = numberings.number(QString::number(paragraph.list), line.deeper, &line);
        if (line.level == NoHeading)
            addWritten(&line, sign);
        line.add(paragraph.text);
        lines.push_back(line);
        for (const WordParagraph &note : paragraph.notes) {
            lines.push_back({ Footnote, {} });
            lines.back().add(note.text);
        }
        rows.add(paragraph.isInTable, paragraph.endsRow);
    }
    countNotes(lines);
    return lines;
}

}

std::vector<OutlineLine> readOutlineFile(const QString &path)
{
    Lines lines;
    // Packages are zip archives as well, so they must be tried first.
    if (const auto package = opc::Package::open(path)) {
        lines = readPackage(*package);
    } else if (const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(path))) {
        lines = readOpenText(*archive);
    } else {
        QFile file(path);
        if (!openToRead(file) || file.size() > Largest)
            return {};
        const QByteArray bytes = file.readAll();
        // Content decides, not the extension; that is only asked to keep a damaged document of a
        // known kind from being shown as plain text.
        const bool isDamaged = QStringList { "docx", "docm", "doc", "odt", "rtf" }.contains(QFileInfo(path).suffix().toLower());
        lines = isCompoundFile(bytes) ? readWordLines(bytes) : isRichText(bytes) ? readRichLines(bytes) : isDamaged ? Lines() : readPlainText(bytes);
    }
    // Nothing that people have divided into lines: no slide could show it.
    constexpr int Longest = 100000;
    if (std::any_of(lines.begin(), lines.end(), [](const OutlineLine &line) { return line.text.size() > Longest; }))
        return {};
    int highest = NoHeading;
    for (const OutlineLine &line : lines) {
        if (line.level >= 0 && !line.text.trimmed().isEmpty())
            highest = highest == NoHeading ? line.level : qMin(highest, line.level);
    }
    const bool hasHeadings = highest != NoHeading;
    HeadingLevels levels(qMax(0, highest));
    // What stands before the first heading waits in introduction as notes and is put right behind
    // that heading.
    Lines outline, introduction;
    int above = -1;
    std::vector<size_t> texts; // of the slide
    int letters = 0;
    const auto endSlide = [&] {
        // All of them or none: nobody misses the half that isn't seen.
        constexpr size_t MostTexts = 20;
        constexpr int MostLetters = 1000;
        // With 21 texts, or 1001 letters in fewer, all texts of the slide become notes and only
        // its headings stay. The choice waits for the end of the slide because the sums aren't
        // known before.
        for (const size_t text : texts.size() > MostTexts || letters > MostLetters ? texts : std::vector<size_t>())
            outline[text].level = OutlineLine::Notes;
        texts.clear();
        letters = 0;
    };
    for (OutlineLine &line : lines) {
        // In a document without headings no line is text: each one but the footnotes is treated as
        // a heading of level 0.
        const bool isText = hasHeadings && line.level == NoHeading;
        line = simplified(line, isText ? Breaks::Kept : Breaks::Blanks);
        if (line.text.isEmpty())
            continue;
        if (line.level == Footnote || (isText && above < 0)) {
            line.level = OutlineLine::Notes;
            (above < 0 ? introduction : outline).push_back(line);
            continue;
        }
        constexpr int Deepest = 9;
        if (isText) {
            texts.push_back(outline.size());
            letters += line.text.size();
            outline.push_back(line);
            // Texts stand one below their heading, deeper by the level of their list: under level
            // 1 at list level 2 that is 4, and never more than 9.
            outline.back().level = qMin(above + 1 + line.deeper, Deepest);
            continue;
        }
        above = qMin(levels.next(qMax(0, line.level)), Deepest);
        // A heading of level 0 starts a new slide, so the one before is settled here and the last
        // one after the loop.
        if (!above)
            endSlide();
        outline.push_back(line);
        outline.back().level = above;
        outline.insert(outline.end(), introduction.begin(), introduction.end());
        introduction.clear();
    }
    endSlide();
    return outline;
}
