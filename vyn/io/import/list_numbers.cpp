#include "vyn/io/import/list_numbers.h"

#include "core/text/numbering.h"

#include <QRegularExpression>

#include <iterator>

ListNumbers::Level::Level(const QString &format, const QString &sign, int first)
    : first(first)
{
    constexpr struct {
        const char *name;
        int withDot, withBracket;
    } formats[] = { { "decimal", 3, 2 }, { "lowerLetter", 0, 9 }, { "upperLetter", 1, 11 }, { "lowerRoman", 6, 5 }, { "upperRoman", 7, 15 } };
    for (const auto &known : formats) {
        if (format != QLatin1String(known.name))
            continue;
        plain = known.withDot;
        static const QRegularExpression alone(QStringLiteral("^\\(?%[1-9][.)]?$"));
        if (alone.match(sign).hasMatch())
            numbering = sign.endsWith(')') ? known.withBracket : known.withDot;
        else
            this->sign = sign;
    }
}

void ListNumbers::define(const QString &list, int level, const Level &said)
{
    List &known = m_lists[list];
    if (known.kind.isEmpty())
        known.kind = list;
    known.levels.insert(level, said);
}

QString ListNumbers::number(const QString &list, int level, OutlineLine *line)
{
    const auto found = m_lists.find(list);
    if (found == m_lists.end() || !found->levels.contains(level))
        return {};
    const Level &kind = found->levels[level];
    QHash<int, int> &counts = m_counts[found->kind];
    for (auto count = counts.begin(); count != counts.end();)
        count = count.key() > level ? counts.erase(count) : std::next(count);
    line->numbering = kind.numbering;
    if (found->next.contains(level))
        counts.insert(level, found->next.take(level));
    else
        counts.insert(level, counts.contains(level) ? counts.value(level) + 1 : kind.first);
    line->number = counts.value(level);
    QString sign = kind.numbering < 0 ? kind.sign : QString();
    for (int i = 0; i <= level; ++i) {
        const Level &above = found->levels[i];
        const QString number = numberText(above.plain, counts.value(i, above.first));
        sign.replace(QLatin1Char('%') + QString::number(i + 1), number.left(number.size() - 1));
    }
    return sign;
}
