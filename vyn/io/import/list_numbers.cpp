/*
 * Counts the points of lists and works out what stands before them. Lists must be described first;
 * then number() is called once per point, in document order, as each call moves a counter on.
 * Counters belong to the kind, so lists of one kind share them.
 */
#include "vyn/io/import/list_numbers.h"

#include "core/text/numbering.h"

#include <QRegularExpression>

#include <iterator>

// "%1)" with "decimal" becomes numbering 2, while "%1.%2" stays as a sign with numbering -1. An
// unknown format leaves both unset.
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
    // startAt may have made the entry already, without a kind.
    if (known.kind.isEmpty())
        known.kind = list;
    known.levels.insert(level, said);
}

QString ListNumbers::number(const QString &list, int level, OutlineLine *line)
{
    const auto found = m_lists.find(list);
    if (found == m_lists.end() || !found->levels.contains(level))
        return {};
    const Level kind = found->levels.value(level);
    QHash<int, int> &counts = m_counts[found->kind];
    // Deeper levels begin anew after this point.
    for (auto count = counts.begin(); count != counts.end();)
        count = count.key() > level ? counts.erase(count) : std::next(count);
    line->numbering = kind.numbering;
    // Taken out, so that it holds for one point only.
    if (found->next.contains(level))
        counts.insert(level, found->next.take(level));
    else
        counts.insert(level, counts.contains(level) ? counts.value(level) + 1 : kind.first);
    line->number = counts.value(level);
    const QString said = kind.numbering < 0 ? kind.sign : QString();
    QString sign;
    for (int i = 0; i < said.size() && sign.size() <= m_left; ++i) {
        // "%2" gives 1; without a digit this is -1, and the percent sign stays as text.
        const int above = said[i] == QLatin1Char('%') ? said.mid(i + 1, 1).toInt() - 1 : -1;
        if (above < 0 || above > level) {
            sign += said[i];
            continue;
        }
        const Level other = found->levels.value(above);
        // A level without points yet shows its first number. With counts 2 and 3, "%1.%2" gives
        // "2.3".
        sign += numberText(other.plain, counts.value(above, other.first)).chopped(1);
        ++i;
    }
    // Once below zero, later signs stay empty, but counting goes on.
    m_left -= sign.size();
    return m_left < 0 ? QString() : sign;
}
