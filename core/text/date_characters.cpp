#include "core/text/date_characters.h"

#include "core/base/variant.h"
#include "core/runtime/dirs.h"
#include "core/runtime/number_format.h"
#include "core/text/field.h"

#include <QDateTime>
#include <QStringList>
#include <QVector>

#include <cmath>
#include <map>
#include <set>

QString charactersOfDates(int language)
{
    language = language > 0 ? language : _zav_GetCurrentLanguage();
    thread_local std::map<int, QString> known;
    QString &answer = known[language];
    if (!answer.isEmpty())
        return answer;
    QStringList patterns(QStringLiteral("d dddd ddd mmmm mmm AM/PM"));
    for (int i = 0; i < KRtfDateTimeFilter::FormatCount; ++i)
        patterns.append(_TxGetDateTimeFormat(language, i));
    // Such steps lead through all months, days of the week and halves of a day.
    constexpr double Year = 366, Step = 11 + 1 / 24.0;
    const double today = std::floor(timeToDate(QDateTime::currentDateTime()));
    const QLocale locale(zrt::i18n::lcidToLocale(language));
    std::set<uint> characters;
    for (const QString &pattern : std::as_const(patterns)) {
        const NumberFormat format(pattern);
        for (double day = 0; day < Year; day += Step) {
            const QVector<uint> text = format.format(today + day, locale).toUcs4();
            characters.insert(text.begin(), text.end());
        }
    }
    for (const uint character : characters)
        answer += QString::fromUcs4(&character, 1);
    return answer;
}
