#include "core/runtime/typed_number.h"

void useOwnDecimalSign(QString &text, const QLocale &locale)
{
    const QChar own = locale.decimalPoint(), other = own == QLatin1Char(',') ? QLatin1Char('.') : QLatin1Char(',');
    if (!text.contains(own) && text.count(other) == 1)
        text.replace(other, own);
}

double typedNumber(const QString &text, const QLocale &locale, bool *isNumber)
{
    bool isRead = false;
    QString number = text.trimmed();
    // 0,125 has no thousands to part, though the locale would read 125.
    const QString unsignedPart = number.startsWith(QLatin1Char('-')) || number.startsWith(QLatin1Char('+')) ? number.mid(1) : number;
    if (unsignedPart.startsWith(QLatin1Char('0') + QString(locale.groupSeparator())))
        useOwnDecimalSign(number, locale);
    double value = locale.toDouble(number, &isRead);
    if (!isRead) {
        useOwnDecimalSign(number, locale);
        value = locale.toDouble(number, &isRead);
    }
    if (isNumber)
        *isNumber = isRead;
    return value;
}
