#include "core/runtime/name_list.h"

#include "core/runtime/texts.h"

#include <algorithm>

static QString shortName(const QString &whole)
{
    constexpr int Longest = 50, Start = 15;
    const QString name = whole.simplified(); // lines of their own would pass for ours
    return name.size() <= Longest ? name : name.left(Start) + QChar(0x2026) + name.right(Longest - Start - 1);
}

QString nameList(const QStringList &names)
{
    constexpr int Most = 4;
    const int shown = names.size() <= Most ? names.size() : Most - 1;
    QStringList list;
    for (const QString &name : names.mid(0, shown))
        list.append(shortName(name));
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
