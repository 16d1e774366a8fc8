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
    double value = locale.toDouble(number, &isRead);
    if (!isRead) {
        useOwnDecimalSign(number, locale);
        value = locale.toDouble(number, &isRead);
    }
    if (isNumber)
        *isNumber = isRead;
    return value;
}
