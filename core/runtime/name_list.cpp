#include "core/runtime/name_list.h"

#include "core/runtime/texts.h"

#include <QFileInfo>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QRegularExpression>
#include <QUrl>
#include <QVector>

#include <algorithm>

static const QVector<uint> &quotes()
{
    static const QVector<uint> all = QStringLiteral("\"\u201C\u201D\u201E\u201F\u2033\u2036\u00AB\u00BB\u02BA\u02DD\u02EE\u275D\u275E\u301D\u301E\u301F\u3003\uFF02").toUcs4();
    return all;
}

/// Names of files may hold anything: what ends them, breaks their line, can't be seen or covers other words would speak in our name.
static bool mayMislead(uint c, const QVector<uint> &before)
{
    static const QVector<uint> halves = QStringLiteral("'`\u2018\u2019\u201A\u201B\u2032\u2035\u02B9\u02BC\u275B\u275C\uFF07").toUcs4(), // two look like a whole one
        blanks = QStringLiteral("\u115F\u1160\u2800\u3164\uFFA0").toUcs4();
    static thread_local const QFontMetrics font(QFont(QGuiApplication::font().family(), 10)); // files are opened on several threads
    const QChar::Category kind = QChar::category(c);
    const uint last = before.isEmpty() ? 0 : before.last();
    const auto isMark = [](uint sign) { return QChar::category(sign) == QChar::Mark_NonSpacing; };
    const auto isJoiner = [](uint sign) { return sign == 0x200C || sign == 0x200D; }; // Persian and Hindi words and families of emoji have them
    if (isJoiner(c))
        return isJoiner(last) || halves.contains(last) || !(QChar::isLetter(last) || isMark(last) || QChar::isSymbol(last));
    if (isMark(c)) // letters have two at most; more pile up over the lines around them, and alone they can't be seen
        return isJoiner(last) || !(QChar::isLetterOrNumber(last) || isMark(last) || QChar::isSymbol(last)) || (before.size() > 1 && isMark(last) && isMark(before[before.size() - 2]));
    return !QChar::isPrint(c) || kind == QChar::Other_Format || kind == QChar::Separator_Line || kind == QChar::Separator_Paragraph || kind == QChar::Mark_Enclosing
        || quotes().contains(c) || blanks.contains(c) || (halves.contains(c) && halves.contains(last)) || (QChar::isSpace(c) && QChar::isSpace(last))
        || font.horizontalAdvance(QString::fromUcs4(&c, 1)) > 3 * font.height();
}

/// longest: what lies between such ends is left out later, and strangers ask for addresses of millions of letters.
static QString withoutTricks(const QString &name, int longest)
{
    const QString ends = name.size() > 2 * longest ? name.left(longest) + name.right(longest) : name;
    QString shown;
    QVector<uint> before;
    for (const uint c : ends.toUcs4()) {
        const QString sign = QString::fromUcs4(&c, 1);
        shown += mayMislead(c, before) ? QString::fromLatin1(QUrl::toPercentEncoding(sign)) : sign;
        before.append(c);
    }
    return shown;
}

QString readableName(const QString &name, int longest)
{
    constexpr QChar MayBreak(0x200B);
    QString shown = withoutTricks(name, longest);
    if (shown.size() > longest)
        shown = shown.left(longest - NameLine) + QStringLiteral(" … ") + shown.right(NameLine);
    for (int at = (shown.size() - 1) / NameLine * NameLine; at > 0; at -= NameLine)
        shown.insert(shown.at(at).isLowSurrogate() ? at - 1 : at, MayBreak);
    return shown;
}

static QString shortName(const QString &whole, int longest)
{
    constexpr int Start = 15;
    // People's own names have quotes and blanks, too, and are to be known again.
    QString plain = whole.simplified();
    for (QChar &c : plain)
        c = quotes().contains(c.unicode()) ? QLatin1Char('\'') : c;
    const QString name = withoutTricks(plain, longest);
    return name.size() <= longest ? name : name.left(Start) + QChar(0x2026) + name.right(longest - Start - 1);
}

QString withNames(const QString &text, const QStringList &names, const QStringList &others)
{
    static const QRegularExpression gap(QStringLiteral("%([1-9s])"));
    QString whole;
    int end = 0, next = 0;
    // In one go: names may hold what marks a gap.
    for (auto gaps = gap.globalMatch(text); gaps.hasNext();) {
        const QRegularExpressionMatch found = gaps.next();
        const int start = found.capturedStart(), number = found.captured(1) == QLatin1String("s") ? next++ : found.captured(1).toInt() - 1;
        whole += text.midRef(end, start - end);
        end = found.capturedEnd();
        if (number >= names.size())
            whole += others.value(number - names.size());
        else if (const QString name = shortName(names[number], NameLine); start && quotes().contains(text[start - 1].unicode()))
            whole += name;
        else
            whole += QChar(0x201C) + name + QChar(0x201D);
    }
    return whole + text.midRef(end);
}

QString withFile(const QString &text, const QString &path, const QStringList &others)
{
    return withNames(text, { QFileInfo(path).fileName() }, others);
}

QString nameList(const QStringList &names, bool quoted)
{
    constexpr int Most = 4, Longest = 50;
    const int shown = names.size() <= Most ? names.size() : Most - 1;
    QStringList list;
    for (const QString &name : names.mid(0, shown))
        list.append(quoted ? QChar(0x201C) + shortName(name, Longest) + QChar(0x201D) : shortName(name, Longest));
    const QString all = list.join(QStringLiteral(", "));
    return shown == names.size() ? all : NamedText("%1 and %2 more").text().arg(all, QString::number(names.size() - shown));
}

QString withWholeNames(QString text)
{
    const auto runsToLeft = [](QChar c) { return c.direction() == QChar::DirR || c.direction() == QChar::DirAL; };
    if (std::none_of(text.cbegin(), text.cend(), runsToLeft))
        return text;
    text.replace(QChar(0x201C), QStringLiteral("\u201C\u2068")).replace(QChar(0x201D), QStringLiteral("\u2069\u201D"));
    // What stands below a sentence, such as a list of files, runs as it does.
    return text.isRightToLeft() ? text : text.replace(QLatin1Char('\n'), QStringLiteral("\n\u200E"));
}
