#include "vyn/io/import/outline_file.h"

#include "core/base/files.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"

#include <QFile>
#include <QHash>
#include <QRegularExpression>
#include <QTextCodec>

#include <algorithm>
#include <memory>

using namespace xml::literals;
using Lines = std::vector<OutlineLine>;

namespace {

constexpr int NoHeading = -1;

int levelOfStyle(const QString &name)
{
    static const QRegularExpression heading(
        QStringLiteral("^\\s*heading ([1-9])"), QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = heading.match(name);
    return match.hasMatch()                                    ? match.captured(1).toInt() - 1
        : name.trimmed().compare("Title", Qt::CaseInsensitive) ? NoHeading
                                                               : 0;
}

Lines readPlainText(const QByteArray &bytes)
{
    QTextCodec *codec = QTextCodec::codecForUtfText(bytes, nullptr);
    QTextCodec::ConverterState state;
    QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    if (codec || state.invalidChars)
        text = (codec ? codec : QTextCodec::codecForName("windows-1252"))->toUnicode(bytes);
    Lines lines;
    for (const QString &line : text.remove(QChar(0)).split(QRegularExpression(QStringLiteral("[\r\n\f]+")))) {
        const auto start = std::find_if(line.begin(), line.end(), [](QChar c) { return c != QLatin1Char('\t'); });
        lines.push_back({ int(start - line.begin()), line.trimmed() });
    }
    return lines;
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
            else if (reader.name() == "outlineLvl"_x && value(reader, "val"_x).toInt() < 9)
                line.level = value(reader, "val"_x).toInt();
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

// ---- Rich text ----

class RichText {
public:
    explicit RichText(const QByteArray &bytes)
        : m_bytes(bytes)
    {
    }
    Lines read()
    {
        while (m_at < m_bytes.size()) {
            const char c = m_bytes[m_at++];
            if (c == '{') {
                m_groups.push_back(m_group);
            } else if (c == '}') {
                endGroup();
            } else if (c == '\\') {
                control();
            } else if (c != '\r' && c != '\n') {
                add(m_codec->toUnicode(&c, 1));
            }
        }
        endLine();
        return std::move(m_lines);
    }

private:
    enum Kind { Text, Styles, Nothing };
    struct Group {
        Kind kind = Text;
        int style = 0, level = NoHeading, skip = 1; ///< skip: what stands for a Unicode character in other programs
    };

    void add(const QString &text)
    {
        if (m_skip > 0)
            m_skip -= text.size();
        else if (m_group.kind != Nothing)
            (m_group.kind == Text ? m_text : m_styleName) += text;
    }
    void endLine()
    {
        m_lines.push_back({ m_group.level, m_text });
        m_text.clear();
    }
    void endGroup()
    {
        if (m_group.kind == Styles && !m_styleName.isEmpty()) {
            const int level = levelOfStyle(m_styleName);
            if (level != NoHeading)
                m_styles.insert(m_group.style, level);
            m_styleName.clear();
        }
        if (m_groups.empty())
            return;
        m_group = m_groups.back();
        m_groups.pop_back();
    }
    void control()
    {
        const char first = m_at < m_bytes.size() ? m_bytes[m_at] : 0;
        if (!QChar::isLetter(uchar(first))) {
            ++m_at;
            if (first == '\'') {
                const QByteArray code = QByteArray::fromHex(m_bytes.mid(m_at, 2));
                m_at += 2;
                add(m_codec->toUnicode(code));
            } else if (first == '*') {
                m_group.kind = Nothing;
            } else if (first == '~') {
                add(QString(QChar::Nbsp));
            } else if (strchr("\\{}", first)) {
                add(QString(QLatin1Char(first)));
            }
            return;
        }
        const int start = m_at;
        while (m_at < m_bytes.size() && QChar::isLetter(uchar(m_bytes[m_at])))
            ++m_at;
        const QByteArray word = m_bytes.mid(start, m_at - start);
        const int numberStart = m_at;
        while (
            m_at < m_bytes.size() && (isdigit(uchar(m_bytes[m_at])) || (m_at == numberStart && m_bytes[m_at] == '-')))
            ++m_at;
        const int number = m_bytes.mid(numberStart, m_at - numberStart).toInt();
        if (m_at < m_bytes.size() && m_bytes[m_at] == ' ')
            ++m_at;
        apply(word, number);
    }
    void apply(const QByteArray &word, int number)
    {
        static const QHash<QByteArray, ushort> characters { { "tab", ' ' }, { "line", ' ' }, { "emdash", 0x2014 },
            { "endash", 0x2013 }, { "lquote", 0x2018 }, { "rquote", 0x2019 }, { "ldblquote", 0x201C },
            { "rdblquote", 0x201D }, { "bullet", 0x2022 } };
        static const QList<QByteArray> withoutText { "fonttbl", "colortbl", "info", "pict", "object", "header",
            "headerl", "headerr", "headerf", "footer", "footerl", "footerr", "footerf", "footnote", "listtext",
            "pntext" };
        if (const ushort character = characters.value(word)) {
            add(QString(QChar(character)));
        } else if (withoutText.contains(word)) {
            m_group.kind = Nothing;
        } else if (word == "stylesheet") {
            m_group.kind = Styles;
        } else if (word == "ansicpg") {
            if (QTextCodec *codec = QTextCodec::codecForName("windows-" + QByteArray::number(number)))
                m_codec = codec;
        } else if (word == "uc") {
            m_group.skip = number;
        } else if (word == "u") {
            add(QString(QChar(ushort(number))));
            m_skip = m_group.skip;
        } else if (word == "bin") {
            m_at = int(qBound<qint64>(m_at, qint64(m_at) + number, m_bytes.size()));
        } else if (m_group.kind == Styles && word == "s") {
            m_group.style = number;
        } else if (m_group.kind == Text && (word == "par" || word == "sect" || word == "page")) {
            endLine();
        } else if (m_group.kind == Text && word == "pard") {
            m_group.level = NoHeading;
        } else if (m_group.kind == Text && word == "s") {
            m_group.level = m_styles.value(number, NoHeading);
        } else if (m_group.kind == Text && word == "outlinelevel" && number >= 0 && number < 9) {
            m_group.level = number;
        }
    }

    const QByteArray m_bytes;
    int m_at = 0, m_skip = 0;
    QTextCodec *m_codec = QTextCodec::codecForName("windows-1252");
    Group m_group;
    std::vector<Group> m_groups;
    QHash<int, int> m_styles;
    QString m_text, m_styleName;
    Lines m_lines;
};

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
        if (bytes.startsWith("\xD0\xCF\x11\xE0"))
            return {}; // nothing that people could read
        lines = bytes.startsWith("{\\rtf") ? RichText(bytes).read() : readPlainText(bytes);
    }
    const bool hasHeadings = std::any_of(lines.begin(), lines.end(),
        [](const OutlineLine &line) { return line.level != NoHeading && !line.text.trimmed().isEmpty(); });
    Lines outline;
    for (OutlineLine &line : lines) {
        line.text = line.text.simplified();
        if (line.text.isEmpty() || (hasHeadings && line.level == NoHeading))
            continue;
        constexpr int Deepest = 9;
        const int above = outline.empty() ? -1 : outline.back().level;
        outline.push_back({ qBound(0, line.level, qMin(above + 1, Deepest)), line.text });
    }
    return outline;
}
