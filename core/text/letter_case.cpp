#include "core/text/letter_case.h"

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
    return isParted && letter == u'ι' ? QChar(u'Ϊ') : isParted && letter == u'υ' ? QChar(u'Ϋ') : upperCase(letter, language);
}
