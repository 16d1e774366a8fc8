/*
 * Turns typed text into a QDate and tells in which order a locale writes day, month and year.
 * readDate asks dateForm for the order of slashed dates, then tries a fixed list of forms, first
 * with the month names of the current locale, then with English ones. plainDatePattern stands
 * apart from both.
 */
#include "core/runtime/typed_date.h"

#include "core/runtime/number_format.h"

QString dateForm(const QLocale &locale)
{
    const QString form = locale.dateFormat(QLocale::ShortFormat);
    if (form.contains(QLatin1Char('.')))
        return QStringLiteral("d.M.yyyy");
    if (!form.contains(QLatin1Char('/')))
        return QStringLiteral("yyyy-MM-dd");
    return form.startsWith(QLatin1Char('d'), Qt::CaseInsensitive) ? QStringLiteral("d/M/yyyy") : QStringLiteral("M/d/yyyy");
}

QString plainDatePattern(const QLocale &locale)
{
    constexpr QChar RightToLeft(0x200F); // in Arabic ones; no file should have it
    const QString form = locale.dateFormat(QLocale::ShortFormat).toLower().remove(RightToLeft).replace(QLatin1Char('\''), QLatin1Char('"'));
    // dd.mm.yy becomes dd.mm.yyyy. A form that has yyyy already must stay, or it would end with
    // eight letters.
    return form.contains(QLatin1String("yyyy")) ? form : QString(form).replace(QLatin1String("yy"), QLatin1String("yyyy"));
}

QDate readDate(const QString &text)
{
    const QLocale own = currentLocale();
    // 3/4/2024 is 3 April where dateForm puts the day first with slashes, and 4 March everywhere
    // else.
    const QString slashes = dateForm(own) == QLatin1String("d/M/yyyy") ? QStringLiteral("d/M/") : QStringLiteral("M/d/");
    for (const QLocale &language : { own, QLocale(QLocale::English) }) {
        for (const QString &form : { QStringLiteral("yyyy-M-d"), QStringLiteral("d.M.yyyy"), QStringLiteral("d.M.yy"), slashes + QLatin1String("yyyy"), slashes + QLatin1String("yy"),
                 QStringLiteral("M.yyyy"), QStringLiteral("M/yyyy"), QStringLiteral("MMM yyyy"), QStringLiteral("MMMM yyyy"), QStringLiteral("MMM yy"), QStringLiteral("MMM-yy"),
                 QStringLiteral("d MMM yyyy"), QStringLiteral("d MMMM yyyy"), QStringLiteral("d. MMMM yyyy"), QStringLiteral("d-MMM-yy"), QStringLiteral("d-MMM-yyyy"),
                 QStringLiteral("MMM d, yyyy"), QStringLiteral("MMMM d, yyyy") }) {
            const QDate date = language.toDate(text.simplified(), form);
            // Qt reads yy as 19yy, so 29 arrives as 1929; 30 stays 1930. Years typed with four
            // digits are not moved.
            constexpr int FirstShort = 1930; // 29 is 2029
            if (date.isValid())
                return date.year() < FirstShort && !form.contains(QLatin1String("yyyy")) ? date.addYears(100) : date;
        }
    }
    return {};
}
