/*
 * Reads numbers that were typed with other digits, widths or decimal signs. typedNumber lets
 * withUsualDigits bring the text to plain digits and signs, then reads it by the locale.
 * useOwnDecimalSign comes in before that for a leading zero with a thousands mark, and afterwards
 * when the reading failed.
 */
#include "core/runtime/typed_number.h"

#include <algorithm>

QString withUsualDigits(QString text)
{
    // The marks of lines that run to the left come along from other places.
    static const QString signs = QStringLiteral("٫٪−。、،　"), usual = QStringLiteral(".%-.,, "), unseen = QStringLiteral("٬‎‏؜");
    // Both blocks run in the same order, so one distance serves for all: 0xFF11 becomes 0x31, the
    // digit 1.
    constexpr char16_t FirstWide = 0xFF01, LastWide = 0xFF5E, FirstUsual = '!', LastUsual = '~';
    const auto isUsual = [](QChar c) { return c <= QChar(LastUsual); };
    if (std::all_of(text.begin(), text.end(), isUsual))
        return text;
    QString number;
    for (const QChar c : text) {
        const int sign = signs.indexOf(c);
        if (c.isDigit())
            number += QLatin1Char(char('0' + c.digitValue()));
        else if (c >= QChar(FirstWide) && c <= QChar(LastWide))
            number += QChar(c.unicode() - FirstWide + FirstUsual);
        else if (!unseen.contains(c))
            number += sign < 0 ? c : usual[sign];
    }
    return number;
}

void useOwnDecimalSign(QString &text, const QLocale &locale)
{
    // Where the locale's sign is neither point nor comma, a comma in the text is taken first, else
    // a point.
    const QChar own = locale.decimalPoint(), other = QLatin1Char(own == QLatin1Char('.') || (own != QLatin1Char(',') && text.contains(QLatin1Char(','))) ? ',' : '.');
    // Two or more of the other sign, as in 1.000.000, can't be decimal signs.
    if (!text.contains(own) && text.count(other) == 1)
        text.replace(other, own);
}

double typedNumber(const QString &text, const QLocale &locale, bool *isNumber)
{
    bool isRead = false;
    QString number = withUsualDigits(text).trimmed();
    // 0,125 has no thousands to part, though the locale would read 125.
    const QString unsignedPart = number.startsWith(QLatin1Char('-')) || number.startsWith(QLatin1Char('+')) ? number.mid(1) : number;
    if (unsignedPart.startsWith(QLatin1Char('0') + QString(locale.groupSeparator())))
        useOwnDecimalSign(number, locale);
    double value = locale.toDouble(number, &isRead);
    if (!isRead) {
        // German rejects 12.5, as its point parts thousands; the second try reads 12,5.
        useOwnDecimalSign(number, locale);
        value = locale.toDouble(number, &isRead);
    }
    if (isNumber)
        *isNumber = isRead;
    return value;
}
