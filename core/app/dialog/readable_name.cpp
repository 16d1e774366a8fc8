#include "core/app/dialog/readable_name.h"

#include <QFileInfo>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QUrl>
#include <QVector>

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
    static const QFontMetrics font = QFontMetrics(QGuiApplication::font());
    const QChar::Category kind = QChar::category(c);
    const uint last = before.isEmpty() ? 0 : before.last();
    const auto isMark = [](uint sign) { return QChar::category(sign) == QChar::Mark_NonSpacing; };
    const auto isJoiner = [](uint sign) { return sign == 0x200C || sign == 0x200D; }; // Persian and Hindi words and families of emoji have them
    if (isJoiner(c))
        return isJoiner(last) || halves.contains(last) || !(QChar::isLetter(last) || isMark(last) || QChar::isSymbol(last));
    if (isMark(c)) // letters have two at most; more pile up over the lines around them
        return isJoiner(last) || (before.size() > 1 && isMark(last) && isMark(before[before.size() - 2]));
    return !QChar::isPrint(c) || kind == QChar::Other_Format || kind == QChar::Separator_Line || kind == QChar::Separator_Paragraph || kind == QChar::Mark_Enclosing
        || quotes().contains(c) || blanks.contains(c) || (halves.contains(c) && halves.contains(last)) || (QChar::isSpace(c) && QChar::isSpace(last))
        || font.horizontalAdvance(QString::fromUcs4(&c, 1)) > 3 * font.height();
}

QString readableName(const QString &name, int longest)
{
    constexpr QChar MayBreak(0x200B);
    // What lies between is left out anyway: strangers ask for addresses of millions of letters.
    const QString ends = name.size() > 2 * longest ? name.left(longest) + name.right(longest) : name;
    QString shown;
    QVector<uint> before;
    for (const uint c : ends.toUcs4()) {
        const QString sign = QString::fromUcs4(&c, 1);
        shown += mayMislead(c, before) ? QString::fromLatin1(QUrl::toPercentEncoding(sign)) : sign;
        before.append(c);
    }
    if (shown.size() > longest)
        shown = shown.left(longest - NameLine) + QStringLiteral(" … ") + shown.right(NameLine);
    for (int at = (shown.size() - 1) / NameLine * NameLine; at > 0; at -= NameLine)
        shown.insert(shown.at(at).isLowSurrogate() ? at - 1 : at, MayBreak);
    return shown;
}

QString fileInQuestion(const QString &path)
{
    // People's own names have quotes and blanks, too, and are to be known again.
    QString name = QFileInfo(path).fileName().simplified();
    for (QChar &c : name)
        c = quotes().contains(c.unicode()) ? QLatin1Char('\'') : c;
    return readableName(name, 2 * NameLine);
}
