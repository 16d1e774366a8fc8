/*
 * Picks from names of locales the one that serves a language best. To judge spelling, names go
 * through spelledLike first, which keeps those on the same side of kOwnSpelling as the language,
 * whatever their family; bestForLanguage then looks for the language among them. Both take a
 * number of 0 or below for the program's language.
 */
#include "core/text/spelling/language_files.h"

#include "core/runtime/dirs.h"

#include <QLocale>

namespace {

/// Countries that spell otherwise than all others of their language.
constexpr std::pair<const char *, const char *> kOwnSpelling[] = { { "de", "CH LI" }, { "en", "US PH" }, { "pt", "BR" } };

QString localeOf(int language)
{
    return zrt::i18n::lcidToLocale(language > 0 ? language : _zav_GetCurrentLanguage());
}

bool hasOwnSpelling(const QString &name)
{
    const QString family = name.section(QLatin1Char('_'), 0, 0), country = name.section(QLatin1Char('_'), 1, 1);
    return std::any_of(std::begin(kOwnSpelling), std::end(kOwnSpelling), [&](const auto &row) {
        return family == QLatin1String(row.first) && QString::fromLatin1(row.second).split(QLatin1Char(' ')).contains(country);
    });
}

}

QString bestForLanguage(int language, const QStringList &names)
{
    const QString locale = localeOf(language), family = locale.section(QLatin1Char('_'), 0, 0);
    // Unknown languages come as English, which they are not.
    constexpr int Family = 0x3FF;
    if ((zrt::i18n::localeToLcid(locale) & Family) != ((language > 0 ? language : _zav_GetCurrentLanguage()) & Family))
        return {};
    // Names may be the keys of a hash, which have no fixed order; sorting makes the choice
    // repeatable.
    QStringList sorted = names;
    sorted.sort();
    // For en_PH the wishes are en_PH, en_US and en, so "en_US" is found by the second.
    for (const QString &wish : { locale, QLocale(family).name(), family }) {
        for (const QString &name : qAsConst(sorted)) {
            if (name == wish || name.startsWith(wish + QLatin1Char('_')))
                return name;
        }
    }
    return {};
}

QStringList spelledLike(int language, const QStringList &names)
{
    const bool own = hasOwnSpelling(localeOf(language));
    QStringList alike;
    std::copy_if(names.begin(), names.end(), std::back_inserter(alike), [own](const QString &name) { return hasOwnSpelling(name) == own; });
    return alike;
}
