#include "vyn/io/import/outline_file.h"

#include "core/base/compound_file.h"
#include "core/base/files.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/runtime/encoding.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/html/rich_text.h"
#include "vyn/io/import/word_file.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

#include <algorithm>
#include <memory>

using namespace xml::literals;
using Lines = std::vector<OutlineLine>;

namespace {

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
        case "r"_x:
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

OutlineLine readParagraph(xml::Reader &reader, const QHash<QString, int> &styles)
{
    OutlineLine line { NoHeading, {} };
    xml::Reader runs = reader;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "pPr"_x)
            continue;
        for (xml::Children format(reader); format.next();) {
            if (reader.name() == "pStyle"_x)
                line.level = styles.value(value(reader, "val"_x), line.level);
            else if (reader.name() == "outlineLvl"_x)
                line.level = value(reader, "val"_x).toInt() < BodyText ? value(reader, "val"_x).toInt() : NoHeading;
        }
    }
    readRuns(runs, line.text);
    return line;
}

void readBody(xml::Reader &reader, const QHash<QString, int> &styles, Lines &lines)
{
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "p"_x)
            lines.push_back(readParagraph(reader, styles));
        else if (reader.name() == "body"_x || reader.name() == "sdt"_x || reader.name() == "sdtContent"_x)
            readBody(reader, styles, lines);
    }
}

Lines readPackage(const opc::Package &package)
{
    Lines lines;
    xml::Reader reader(package.read(QStringLiteral("word/document.xml")));
    if (reader.readRoot())
        readBody(reader, readStyles(package.read(QStringLiteral("word/styles.xml"))), lines);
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
    constexpr qint64 Largest = 64 << 20;
    Lines lines;
    if (const auto package = opc::Package::open(path)) {
        lines = readPackage(*package);
    } else {
        QFile file(path);
        if (!openToRead(file) || file.size() > Largest)
            return {};
        const QByteArray bytes = file.readAll();
        const bool isDamaged = QStringList { "docx", "docm", "doc", "rtf" }.contains(QFileInfo(path).suffix().toLower());
        lines = isCompoundFile(bytes) ? readWordLines(bytes) : isRichText(bytes) ? readRichLines(bytes) : isDamaged ? Lines() : readPlainText(bytes);
    }
    const bool hasHeadings = std::any_of(lines.begin(), lines.end(),
        [](const OutlineLine &line) { return line.level != NoHeading && !line.text.trimmed().isEmpty(); });
    Lines outline;
    int above = -1;
    for (OutlineLine &line : lines) {
        line.text = line.text.simplified();
        if (line.text.isEmpty() || (hasHeadings && line.level == NoHeading))
            continue;
        constexpr int Deepest = 9;
        above = qBound(0, line.level, qMin(above + 1, Deepest));
        outline.push_back({ above, line.text });
    }
    return outline;
}
