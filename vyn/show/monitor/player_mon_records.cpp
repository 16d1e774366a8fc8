#include "vyn/show/monitor/player_mon_records.h"

#include <QDataStream>
#include <QTextStream>

namespace {

struct Form {
    const char *id;
    const char *numberKey; ///< null without a number
    bool isLong = false; ///< the number takes 64 bits
    bool hasText = false;
};
constexpr Form kForms[PlayerMonRecordData::Kinds] = { { "playStart", nullptr }, { "playEnd", nullptr }, { "fps", "value" }, { "slideStart", "index" },
    { "transStart", "index", false, true }, { "sceneClip", nullptr, false, true }, { "captureScreen", nullptr, false, true }, { "timeStamp", "t", true },
    { "FrameProcessTime", "t", true } };

QString inQuotes(const char *name)
{
    return QLatin1Char('"') + QLatin1String(name) + QLatin1Char('"');
}

/// Until one that begins so; it is not among them.
QString linesBefore(QTextStream &dump, const QString &end)
{
    QString lines;
    while (!dump.atEnd()) {
        const QString line = dump.readLine();
        if (line.startsWith(end))
            break;
        lines += line + QLatin1Char('\n');
    }
    return lines;
}

}

void PlayerMonRecordData::write(QDataStream &package) const
{
    const Form &form = kForms[kind];
    package << qint32(kind);
    if (form.isLong)
        package << number;
    else if (form.numberKey)
        package << qint32(number);
    if (form.hasText)
        package << text;
}

bool PlayerMonRecordData::read(QDataStream &package)
{
    qint32 tag = 0, shortNumber = 0;
    package >> tag;
    if (tag < 0 || tag >= Kinds)
        return false;
    kind = Kind(tag);
    const Form &form = kForms[kind];
    if (form.isLong) {
        package >> number;
    } else if (form.numberKey) {
        package >> shortNumber;
        number = shortNumber;
    }
    if (form.hasText)
        package >> text;
    return true;
}

QString PlayerMonRecordData::toJson() const
{
    const Form &form = kForms[kind];
    const QString id = inQuotes(form.id), value = QString::number(number);
    switch (kind) {
    case TransitionStart: return QStringLiteral("{\n\t\"id\":") + id + QStringLiteral(",\n\t\"index\":") + value + QStringLiteral(",\n") + text + QStringLiteral("},");
    case SceneClip: return QStringLiteral("{\n\t\"id\":") + id + QStringLiteral(",\n\t\"objs\":\t[\n") + text + QStringLiteral("\n\t]\n},");
    case CaptureScreenClip: return QStringLiteral("{ \"id\":") + id + QStringLiteral(", \"path\":\"") + text + QStringLiteral("\" },");
    default:
        return QStringLiteral("{ \"id\":") + id + (form.numberKey ? QStringLiteral(", ") + inQuotes(form.numberKey) + QLatin1Char(':') + value : QString())
            + QStringLiteral(" },");
    }
}

bool PlayerMonRecordData::fromJson(const QString &line, QTextStream &dump)
{
    const QString id = extractJsonValue(line, QStringLiteral("\"id\""));
    int found = 0;
    while (found < Kinds && inQuotes(kForms[found].id) != id)
        ++found;
    if (found == Kinds)
        return false;
    *this = { Kind(found) };
    const QString next = kind == TransitionStart || kind == SceneClip ? dump.readLine() : line;
    if (kForms[kind].numberKey)
        number = extractJsonValue(next, inQuotes(kForms[kind].numberKey)).toLongLong();
    if (kind == TransitionStart) {
        text = linesBefore(dump, QStringLiteral("}"));
    } else if (kind == CaptureScreenClip) {
        text = extractJsonValue(next, QStringLiteral("\"path\""));
        text = text.mid(1, text.size() - 2);
    } else if (kind == SceneClip && next.startsWith(QLatin1String("\t\"objs\""))) {
        text = linesBefore(dump, QStringLiteral("\t]"));
        text.chop(1);
        dump.readLine();
    }
    return true;
}

QString extractJsonValue(const QString &line, const QString &key)
{
    const auto skipBlanks = [&line](int at) {
        while (at < line.size() && line[at] == QLatin1Char(' '))
            ++at;
        return at;
    };
    const int found = line.indexOf(key), colon = found < 0 ? line.size() : skipBlanks(found + key.size());
    if (colon >= line.size() || line[colon] != QLatin1Char(':'))
        return {};
    const int begin = skipBlanks(colon + 1);
    int end = begin;
    while (end < line.size() && !QStringLiteral(", \r\n}").contains(line[end]))
        ++end;
    return end > begin ? line.mid(begin, end - begin) : QString();
}

void PlayerMonJsonWriter::separate(const QString &separator)
{
    if (std::exchange(m_needsSeparator, false))
        m_text += separator;
}

void PlayerMonJsonWriter::addNodeName(const QString &name)
{
    separate(QStringLiteral(",\n") + m_indent);
    m_text += quoted(name) + QLatin1Char(':');
}

void PlayerMonJsonWriter::addRawNode(const QString &name, const QString &json)
{
    addNodeName(name);
    m_text += json;
    m_needsSeparator = true;
}

void PlayerMonJsonWriter::appendRawNodeValue(const QString &json)
{
    separate(QStringLiteral(", "));
    m_text += json;
    m_needsSeparator = true;
}
