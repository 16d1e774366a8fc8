#include "core/text/letter_case.h"

#include <QRegularExpression>

int languageOfCapitals(const QString &text, int at, int language)
{
    constexpr int Turkish = 0x1F, Family = 0x3FF;
    constexpr char16_t CapitalDotted = 0x0130;
    if (text[at] == QChar(CapitalDotted))
        return Turkish;
    if (text[at].toLower() != QLatin1Char('i'))
        return language;
    // No Turkish word ends like "drill", "class", "English", "month" or "city".
    static const QRegularExpression own(QStringLiteral("[çğıöşüÇĞİÖŞÜ]")),
        foreign(QStringLiteral("[qwx]|(ck|ff|gh|ll|ss|sh|th|ght|tion|sion|[b-df-hj-np-tvz]y)s?\\b"), QRegularExpression::CaseInsensitiveOption),
        english(QStringLiteral("\\b(and|for|from|of|the|to|you|your)\\b"), QRegularExpression::CaseInsensitiveOption);
    constexpr int Near = 250; // letters that tell a language: whole lines would be read again for each letter of theirs
    const auto around = [&](const auto &belongs) {
        int start = at, end = at + 1;
        while (start > qMax(0, at - Near) && belongs(text[start - 1]))
            --start;
        while (end < qMin(text.size(), at + Near) && belongs(text[end]))
            ++end;
        return text.mid(start, end - start);
    };
    const QString line = around([](QChar c) { return c != QLatin1Char('\r'); });
    // Nor does anybody mark Turkish on other computers, whose languages don't have these letters.
    static const QRegularExpression turkish(QStringLiteral("[ğıĞİ]"));
    if ((language & Family) != Turkish && !line.contains(turkish))
        return language;
    language = (language & Family) == Turkish ? language : Turkish;
    const bool isForeign = around([](QChar c) { return c.isLetter(); }).contains(foreign)
        || (!line.contains(own) && (line.contains(foreign) || line.contains(english)));
    return isForeign ? 0 : language;
}

/// A Greek letter without its accent; nothing for those that have none.
static QChar withoutAccent(const QString &text, int at)
{
    constexpr char16_t Tonos = 0x0301;
    if (at < 0 || text[at].script() != QChar::Script_Greek)
        return {};
    QString parts = text.mid(at, 1).normalized(QString::NormalizationForm_D);
    return parts.contains(QChar(Tonos)) ? parts.remove(QChar(Tonos)).normalized(QString::NormalizationForm_C).at(0) : QChar();
}

QChar shownCapital(const QString &text, int at, int language)
{
    const QChar letter = text[at], bare = withoutAccent(text, at), before = withoutAccent(text, at - 1);
    const bool isAlone = (!at || !text[at - 1].isLetter()) && (at + 1 == text.size() || !text[at + 1].isLetter());
    if (!bare.isNull())
        return isAlone ? letter.toUpper() : bare.toUpper(); // "Ή" is "or", "Η" an article
    // Where the accent parted two vowels, dots do: Μάιος, ΜΑΪΟΣ.
    const bool isParted = !before.isNull() && before.decomposition().isEmpty();
    return isParted && letter == u'ι' ? QChar(u'Ϊ') : isParted && letter == u'υ' ? QChar(u'Ϋ') : upperCase(letter, languageOfCapitals(text, at, language));
}
