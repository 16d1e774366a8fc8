#include "core/text/spelling/language_files.h"

#include "core/runtime/dirs.h"

#include <QLocale>

QString bestForLanguage(int language, QStringList names)
{
    if (language <= 0)
        language = _zav_GetCurrentLanguage();
    const QString locale = zrt::i18n::lcidToLocale(language);
    const QString family = locale.section(QLatin1Char('_'), 0, 0);
    // Unknown languages come as English, which they are not.
    constexpr int Family = 0x3FF;
    if ((zrt::i18n::localeToLcid(locale) & Family) != (language & Family))
        return {};
    for (const QString &wish : { locale, QLocale(family).name(), family }) {
        if (names.contains(wish))
            return wish;
    }
    names.sort();
    for (const QString &other : qAsConst(names)) {
        if (other.startsWith(family + QLatin1Char('_')))
            return other;
    }
    return {};
}
