#include "vyn/io/import/outline_file.h"

#include "core/base/compound_file.h"
#include "core/base/files.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/encoding.h"
#include "core/text/numbering.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/html/rich_text.h"
#include "vyn/io/import/word_file.h"
#include "vyn/io/word_numbers.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <array>
#include <memory>

using namespace xml::literals;
using Lines = std::vector<OutlineLine>;

namespace {

constexpr qint64 Largest = 64 << 20;
constexpr int NoHeading = -1, BodyText = 9; ///< the latter in files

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
    const QRegularExpression heading(QRegularExpression::anchoredPattern(
        QRegularExpression::escape(slideHeading()).replace(QLatin1String("\\%1"), QLatin1String("\\d+"))));
    const auto isHeading = [&heading](const OutlineLine &line) { return heading.match(line.text).hasMatch(); };
    const auto first = std::find_if(lines.begin(), lines.end(), [](const OutlineLine &line) { return !line.text.isEmpty(); });
    Lines slides;
    for (auto line = first; line != lines.end() && isHeading(*first); ++line) {
        if (!isHeading(*line)) {
            slides.push_back({ 1, line->text });
            continue;
        }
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
    if (!std::all_of(text.begin(), text.end(), isTyped))
        return {};
    Lines lines;
    for (const QString &line : text.split(QRegularExpression(QStringLiteral("[\r\n\f]+")))) {
        const auto start = std::find_if(line.begin(), line.end(), [](QChar c) { return c != QLatin1Char('\t'); });
        lines.push_back({ int(start - line.begin()), line.trimmed() });
    }
    const Lines slides = readSlideTexts(lines);
    return slides.empty() ? lines : slides;
}

// ---- Packages ----

QString value(const xml::Reader &reader, uint64_t attribute)
{
    return reader.string(xml::Ns::Other, attribute);
}

QHash<QString, int> readStyles(const QByteArray &part)
{
    QHash<QString, int> levels;
    xml::Reader reader(part);
    if (!reader.readRoot())
        return levels;
    for (xml::Children style(reader); style.next();) {
        const QString id = value(reader, "styleId"_x);
        int level = NoHeading;
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "name"_x)
                level = levelOfStyle(value(reader, "val"_x));
        }
        if (!id.isEmpty() && level != NoHeading)
            levels.insert(id, level);
    }
    return levels;
}

struct ListLevel {
    int style = -1; ///< negative: no numbers
    int first = 1, next = 1;
};
using Lists = QHash<QString, std::array<ListLevel, 9>>;

/// text: "%2)" on the second level.
int numberStyle(const QString &kind, QString text)
{
    if (kind == QLatin1String("bullet") || kind == QLatin1String("none"))
        return -1;
    QChar one = QLatin1Char('1');
    for (const WordNumbers &known : kWordNumbers)
        one = kind == QLatin1String(known.name) ? QChar(known.one) : one;
    text.replace(QRegularExpression(QStringLiteral("%[1-9]")), one);
    constexpr int Styles = 45, Usual = 3;
    for (int style = 0; style < Styles; ++style) {
        if (numberText(style, 1) == text)
            return style;
    }
    return Usual;
}

Lists readLists(const QByteArray &part)
{
    Lists kinds, lists;
    xml::Reader reader(part);
    if (!reader.readRoot())
        return lists;
    for (xml::Children list(reader); list.next();) {
        const bool isKind = reader.name() == "abstractNum"_x;
        const QString id = value(reader, isKind ? "abstractNumId"_x : "numId"_x);
        auto &levels = (isKind ? kinds : lists)[id];
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "abstractNumId"_x)
                levels = kinds.value(value(reader, "val"_x));
            if (reader.name() != "lvl"_x && reader.name() != "lvlOverride"_x)
                continue;
            ListLevel &level = levels[size_t(qBound(0, value(reader, "ilvl"_x).toInt(), 8))];
            QString kind, text;
            for (xml::Children format(reader); format.next();) {
                const QString said = value(reader, "val"_x);
                if (reader.name() == "start"_x || reader.name() == "startOverride"_x)
                    level.first = level.next = qMax(1, said.toInt());
                else if (reader.name() == "numFmt"_x)
                    kind = said;
                else if (reader.name() == "lvlText"_x)
                    text = said;
            }
            if (!kind.isEmpty())
                level.style = numberStyle(kind, text);
        }
    }
    return lists;
}

struct Formats {
    QHash<QString, int> styles;
    Lists lists; ///< they count while paragraphs are read
};

/// Stand around words that are struck out until a line is whole. No text has such characters.
constexpr QChar StruckFrom(0xFDD0), StruckTo(0xFDD1);

bool isStruckOut(xml::Reader run)
{
    for (xml::Children child(run); child.next();) {
        if (run.name() != "rPr"_x)
            continue;
        for (xml::Children format(run); format.next();) {
            if (run.name() == "strike"_x || run.name() == "dstrike"_x)
                return !QStringList { "0", "false", "off" }.contains(value(run, "val"_x));
        }
    }
    return false;
}

void findStruckOut(OutlineLine &line)
{
    for (int from = 0; (from = line.text.indexOf(StruckFrom, from)) >= 0;) {
        line.text.remove(from, 1);
        const int to = line.text.indexOf(StruckTo, from);
        line.text.remove(to, 1);
        line.struck.push_back({ from, to - from });
    }
}

void readRuns(xml::Reader &reader, QString &text)
{
    for (xml::Children child(reader); child.next();) {
        switch (reader.name()) {
        case "t"_x:
            text += reader.text();
            break;
        case "tab"_x:
        case "br"_x:
            text += QLatin1Char(' ');
            break;
        case "r"_x: {
            QString own;
            const bool isStruck = isStruckOut(reader);
            readRuns(reader, own);
            text += isStruck && !own.trimmed().isEmpty() ? StruckFrom + own + StruckTo : own;
            break;
        }
        case "hyperlink"_x:
        case "ins"_x:
        case "smartTag"_x:
        case "sdt"_x:
        case "sdtContent"_x:
            readRuns(reader, text);
            break;
        }
    }
}

OutlineLine readParagraph(xml::Reader &reader, Formats &formats)
{
    OutlineLine line { NoHeading, {} };
    QString list;
    int listLevel = 0;
    xml::Reader runs = reader;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "pPr"_x)
            continue;
        for (xml::Children format(reader); format.next();) {
            if (reader.name() == "pStyle"_x)
                line.level = formats.styles.value(value(reader, "val"_x), line.level);
            else if (reader.name() == "outlineLvl"_x)
                line.level = value(reader, "val"_x).toInt() < BodyText ? value(reader, "val"_x).toInt() : NoHeading;
            else if (reader.name() == "numPr"_x) {
                for (xml::Children place(reader); place.next();) {
                    if (reader.name() == "numId"_x)
                        list = value(reader, "val"_x);
                    else if (reader.name() == "ilvl"_x)
                        listLevel = qBound(0, value(reader, "val"_x).toInt(), 8);
                }
            }
        }
    }
    readRuns(runs, line.text);
    const auto found = formats.lists.find(list);
    if (found != formats.lists.end() && !line.text.trimmed().isEmpty()) {
        ListLevel &own = (*found)[size_t(listLevel)];
        if (own.style >= 0) {
            line.numbering = own.style;
            line.number = own.next++;
        }
        for (size_t deeper = size_t(listLevel) + 1; deeper < found->size(); ++deeper)
            (*found)[deeper].next = (*found)[deeper].first;
    }
    return line;
}

/// Cells beside each other belong together.
void joinRow(Lines &lines, size_t first)
{
    for (size_t i = first + 1; i < lines.size(); ++i)
        lines[first].text += QLatin1Char(' ') + lines[i].text;
    lines.resize(std::min(lines.size(), first + 1));
}

void readBody(xml::Reader &reader, Formats &formats, Lines &lines)
{
    for (xml::Children child(reader); child.next();) {
        const size_t first = lines.size();
        switch (reader.name()) {
        case "p"_x:
            lines.push_back(readParagraph(reader, formats));
            break;
        case "body"_x:
        case "sdt"_x:
        case "sdtContent"_x:
        case "tbl"_x:
        case "tc"_x:
            readBody(reader, formats, lines);
            break;
        case "tr"_x:
            readBody(reader, formats, lines);
            joinRow(lines, first);
            break;
        }
    }
}

Lines readOpenText(const opc::ZipArchive &archive)
{
    const auto entry = std::find_if(archive.entries().begin(), archive.entries().end(), [](const opc::ZipEntry &one) { return one.name == QLatin1String("content.xml"); });
    const QByteArray content = entry == archive.entries().end() ? QByteArray() : archive.read(*entry, Largest);
    Lines lines;
    std::vector<size_t> rows;
    for (QXmlStreamReader xml(content); !xml.atEnd();) {
        const auto token = xml.readNext();
        const QStringRef name = xml.name();
        if (token == QXmlStreamReader::EndElement && name == QLatin1String("table-row")) {
            joinRow(lines, rows.back());
            rows.pop_back();
        } else if (token == QXmlStreamReader::Characters && !lines.empty()) {
            lines.back().text += xml.text();
        }
        if (token != QXmlStreamReader::StartElement)
            continue;
        const auto value = [&xml](const char *attribute) {
            return xml.attributes().value(QStringLiteral("urn:oasis:names:tc:opendocument:xmlns:text:1.0"), QLatin1String(attribute)).toString();
        };
        if (name == QLatin1String("h"))
            lines.push_back({ std::max(1, value("outline-level").toInt()) - 1, {} });
        else if (name == QLatin1String("p"))
            lines.push_back({ levelOfStyle(value("style-name")), {} });
        else if (name == QLatin1String("table-row"))
            rows.push_back(lines.size());
        else if (QStringList { "note", "annotation", "tracked-changes", "title", "desc" }.contains(name))
            xml.skipCurrentElement();
        else if (!lines.empty() && (name == QLatin1String("tab") || name == QLatin1String("s") || name == QLatin1String("line-break")))
            lines.back().text += QLatin1Char(' ');
    }
    return lines;
}

Lines readPackage(const opc::Package &package)
{
    Lines lines;
    xml::Reader reader(package.read(QStringLiteral("word/document.xml")));
    Formats formats { readStyles(package.read(QStringLiteral("word/styles.xml"))), readLists(package.read(QStringLiteral("word/numbering.xml"))) };
    if (reader.readRoot())
        readBody(reader, formats, lines);
    return lines;
}

Lines readRichLines(const QByteArray &bytes)
{
    Lines lines;
    for (const RichParagraph &paragraph : readRichText(bytes))
        lines.push_back({ paragraph.outlineLevel >= 0 ? paragraph.outlineLevel : levelOfStyle(paragraph.styleName), paragraph.text() });
    return lines;
}

Lines readWordLines(const QByteArray &bytes)
{
    Lines lines;
    for (const WordParagraph &paragraph : readWordFile(bytes)) {
        const int own = paragraph.outlineLevel;
        lines.push_back({ own < 0 ? levelOfStyle(paragraph.styleName) : own < BodyText ? own : NoHeading, paragraph.text });
    }
    return lines;
}

}

std::vector<OutlineLine> readOutlineFile(const QString &path)
{
    Lines lines;
    if (const auto package = opc::Package::open(path)) {
        lines = readPackage(*package);
    } else if (const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(path))) {
        lines = readOpenText(*archive);
    } else {
        QFile file(path);
        if (!openToRead(file) || file.size() > Largest)
            return {};
        const QByteArray bytes = file.readAll();
        const bool isDamaged = QStringList { "docx", "docm", "doc", "odt", "rtf" }.contains(QFileInfo(path).suffix().toLower());
        lines = isCompoundFile(bytes) ? readWordLines(bytes) : isRichText(bytes) ? readRichLines(bytes) : isDamaged ? Lines() : readPlainText(bytes);
    }
    const bool hasHeadings = std::any_of(lines.begin(), lines.end(),
        [](const OutlineLine &line) { return line.level != NoHeading && !line.text.trimmed().isEmpty(); });
    Lines outline;
    int above = -1;
    std::vector<size_t> texts; // of the slide
    int letters = 0;
    const auto endSlide = [&] {
        // All of them or none: nobody misses the half that isn't seen.
        constexpr size_t MostTexts = 20;
        constexpr int MostLetters = 1000;
        for (const size_t text : texts.size() > MostTexts || letters > MostLetters ? texts : std::vector<size_t>())
            outline[text].level = OutlineLine::Notes;
        texts.clear();
        letters = 0;
    };
    for (OutlineLine &line : lines) {
        line.text = line.text.simplified();
        findStruckOut(line);
        const bool isText = hasHeadings && line.level == NoHeading;
        if (line.text.isEmpty() || (isText && above < 0))
            continue;
        constexpr int Deepest = 9;
        if (isText) {
            texts.push_back(outline.size());
            letters += line.text.size();
            outline.push_back({ qMin(above + 1, Deepest), line.text, line.numbering, line.number, line.struck });
            continue;
        }
        above = qBound(0, line.level, qMin(above + 1, Deepest));
        if (!above)
            endSlide();
        outline.push_back({ above, line.text, line.numbering, line.number, line.struck });
    }
    endSlide();
    return outline;
}
