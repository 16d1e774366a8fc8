/*
 * Translates between language tags and the numbers that Windows gives to languages. Both
 * directions go through one table, which is filled from a fixed list on first use and shared by
 * the whole process under its lock. A tag that isn't listed gets a number of its own when
 * languageNumber first meets it, and languageTag can turn that number back into the tag. Such
 * numbers depend on the order of the calls, so they mean nothing to another run.
 */
#include "core/markup/languages.h"

#include <QHash>
#include <QMutex>

namespace dml {

namespace {

// The low ten bits are the language and the rest its region: en-US 0x0409 and en-GB 0x0809 share
// 0x009. The entries without a region at the end have bare language numbers, or as zh-Hans one for
// the script. Rows are added in order, so of two with the same tag or number the later would win.
constexpr struct {
    const char *tag;
    int number;
} kLanguages[] = {
    { "ar-SA", 0x0401 },
    { "bg-BG", 0x0402 },
    { "ca-ES", 0x0403 },
    { "zh-TW", 0x0404 },
    { "cs-CZ", 0x0405 },
    { "da-DK", 0x0406 },
    { "de-DE", 0x0407 },
    { "el-GR", 0x0408 },
    { "en-US", 0x0409 },
    { "es-ES_tradnl", 0x040A },
    { "fi-FI", 0x040B },
    { "fr-FR", 0x040C },
    { "he-IL", 0x040D },
    { "hu-HU", 0x040E },
    { "is-IS", 0x040F },
    { "it-IT", 0x0410 },
    { "ja-JP", 0x0411 },
    { "ko-KR", 0x0412 },
    { "nl-NL", 0x0413 },
    { "nb-NO", 0x0414 },
    { "pl-PL", 0x0415 },
    { "pt-BR", 0x0416 },
    { "rm-CH", 0x0417 },
    { "ro-RO", 0x0418 },
    { "ru-RU", 0x0419 },
    { "hr-HR", 0x041A },
    { "sk-SK", 0x041B },
    { "sq-AL", 0x041C },
    { "sv-SE", 0x041D },
    { "th-TH", 0x041E },
    { "tr-TR", 0x041F },
    { "ur-PK", 0x0420 },
    { "id-ID", 0x0421 },
    { "uk-UA", 0x0422 },
    { "be-BY", 0x0423 },
    { "sl-SI", 0x0424 },
    { "et-EE", 0x0425 },
    { "lv-LV", 0x0426 },
    { "lt-LT", 0x0427 },
    { "tg-Cyrl-TJ", 0x0428 },
    { "fa-IR", 0x0429 },
    { "vi-VN", 0x042A },
    { "hy-AM", 0x042B },
    { "az-Latn-AZ", 0x042C },
    { "eu-ES", 0x042D },
    { "hsb-DE", 0x042E },
    { "mk-MK", 0x042F },
    { "st-ZA", 0x0430 },
    { "ts-ZA", 0x0431 },
    { "tn-ZA", 0x0432 },
    { "xh-ZA", 0x0434 },
    { "zu-ZA", 0x0435 },
    { "af-ZA", 0x0436 },
    { "ka-GE", 0x0437 },
    { "fo-FO", 0x0438 },
    { "hi-IN", 0x0439 },
    { "mt-MT", 0x043A },
    { "se-NO", 0x043B },
    { "ms-MY", 0x043E },
    { "kk-KZ", 0x043F },
    { "ky-KG", 0x0440 },
    { "sw-KE", 0x0441 },
    { "tk-TM", 0x0442 },
    { "uz-Latn-UZ", 0x0443 },
    { "tt-RU", 0x0444 },
    { "bn-IN", 0x0445 },
    { "pa-IN", 0x0446 },
    { "gu-IN", 0x0447 },
    { "or-IN", 0x0448 },
    { "ta-IN", 0x0449 },
    { "te-IN", 0x044A },
    { "kn-IN", 0x044B },
    { "ml-IN", 0x044C },
    { "as-IN", 0x044D },
    { "mr-IN", 0x044E },
    { "sa-IN", 0x044F },
    { "mn-MN", 0x0450 },
    { "bo-CN", 0x0451 },
    { "cy-GB", 0x0452 },
    { "km-KH", 0x0453 },
    { "lo-LA", 0x0454 },
    { "my-MM", 0x0455 },
    { "gl-ES", 0x0456 },
    { "kok-IN", 0x0457 },
    { "si-LK", 0x045B },
    { "am-ET", 0x045E },
    { "ne-NP", 0x0461 },
    { "fy-NL", 0x0462 },
    { "ps-AF", 0x0463 },
    { "fil-PH", 0x0464 },
    { "dv-MV", 0x0465 },
    { "ha-Latn-NG", 0x0468 },
    { "yo-NG", 0x046A },
    { "lb-LU", 0x046E },
    { "kl-GL", 0x046F },
    { "ig-NG", 0x0470 },
    { "ii-CN", 0x0478 },
    { "br-FR", 0x047E },
    { "ug-CN", 0x0480 },
    { "mi-NZ", 0x0481 },
    { "oc-FR", 0x0482 },
    { "co-FR", 0x0483 },
    { "gsw-FR", 0x0484 },
    { "rw-RW", 0x0487 },
    { "ar-IQ", 0x0801 },
    { "zh-CN", 0x0804 },
    { "de-CH", 0x0807 },
    { "en-GB", 0x0809 },
    { "es-MX", 0x080A },
    { "fr-BE", 0x080C },
    { "it-CH", 0x0810 },
    { "nl-BE", 0x0813 },
    { "nn-NO", 0x0814 },
    { "pt-PT", 0x0816 },
    { "ro-MD", 0x0818 },
    { "ru-MD", 0x0819 },
    { "sr-Latn-CS", 0x081A },
    { "sv-FI", 0x081D },
    { "az-Cyrl-AZ", 0x082C },
    { "ga-IE", 0x083C },
    { "ms-BN", 0x083E },
    { "uz-Cyrl-UZ", 0x0843 },
    { "bn-BD", 0x0845 },
    { "ar-EG", 0x0C01 },
    { "zh-HK", 0x0C04 },
    { "de-AT", 0x0C07 },
    { "en-AU", 0x0C09 },
    { "es-ES", 0x0C0A },
    { "fr-CA", 0x0C0C },
    { "sr-Cyrl-CS", 0x0C1A },
    { "ar-LY", 0x1001 },
    { "zh-SG", 0x1004 },
    { "de-LU", 0x1007 },
    { "en-CA", 0x1009 },
    { "es-GT", 0x100A },
    { "fr-CH", 0x100C },
    { "hr-BA", 0x101A },
    { "ar-DZ", 0x1401 },
    { "zh-MO", 0x1404 },
    { "de-LI", 0x1407 },
    { "en-NZ", 0x1409 },
    { "es-CR", 0x140A },
    { "fr-LU", 0x140C },
    { "bs-Latn-BA", 0x141A },
    { "ar-MA", 0x1801 },
    { "en-IE", 0x1809 },
    { "es-PA", 0x180A },
    { "fr-MC", 0x180C },
    { "ar-TN", 0x1C01 },
    { "en-ZA", 0x1C09 },
    { "es-DO", 0x1C0A },
    { "ar-OM", 0x2001 },
    { "en-JM", 0x2009 },
    { "es-VE", 0x200A },
    { "ar-YE", 0x2401 },
    { "es-CO", 0x240A },
    { "sr-Latn-RS", 0x241A },
    { "ar-SY", 0x2801 },
    { "en-BZ", 0x2809 },
    { "es-PE", 0x280A },
    { "sr-Cyrl-RS", 0x281A },
    { "ar-JO", 0x2C01 },
    { "en-TT", 0x2C09 },
    { "es-AR", 0x2C0A },
    { "ar-LB", 0x3001 },
    { "en-ZW", 0x3009 },
    { "es-EC", 0x300A },
    { "ar-KW", 0x3401 },
    { "en-PH", 0x3409 },
    { "es-CL", 0x340A },
    { "ar-AE", 0x3801 },
    { "es-UY", 0x380A },
    { "ar-BH", 0x3C01 },
    { "es-PY", 0x3C0A },
    { "ar-QA", 0x4001 },
    { "en-IN", 0x4009 },
    { "es-BO", 0x400A },
    { "en-MY", 0x4409 },
    { "es-SV", 0x440A },
    { "en-SG", 0x4809 },
    { "es-HN", 0x480A },
    { "es-NI", 0x4C0A },
    { "es-PR", 0x500A },
    { "es-US", 0x540A },
    { "en", 0x0009 },
    { "de", 0x0007 },
    { "fr", 0x000C },
    { "es", 0x000A },
    { "it", 0x0010 },
    { "ja", 0x0011 },
    { "ko", 0x0012 },
    { "pt", 0x0016 },
    { "ru", 0x0019 },
    { "zh-Hans", 0x0004 },
};

// After construction, numbers, tags and next may be touched only with the lock held, as a lookup
// can also add.
struct Table {
    QMutex lock;
    QHash<QString, int> numbers; // by lower-case tag
    QHash<int, QString> tags;
    // Next number for an unlisted tag. It starts well above the highest in the list, 0x540A, so
    // the two can't collide.
    int next = 0xF000;

    // Needs no lock, since the table isn't reachable by others until it is built.
    Table()
    {
        for (const auto &language : kLanguages)
            add(QString::fromLatin1(language.tag), language.number);
    }
    // Doesn't lock by itself: the mutex isn't recursive and languageNumber already holds it.
    void add(const QString &tag, int number)
    {
        // Lower case makes "EN-us" find 0x0409, while tags keeps the spelling that was added.
        numbers.insert(tag.toLower(), number);
        tags.insert(number, tag);
    }
};

Table &table()
{
    // Built on the first call; the language guarantees that threads arriving meanwhile wait for
    // it.
    static Table instance;
    return instance;
}

}

int languageNumber(const QString &tag)
{
    Table &t = table();
    const QMutexLocker guard(&t.lock);
    const auto known = t.numbers.constFind(tag.toLower());
    if (known != t.numbers.constEnd())
        return *known;
    // After 4096 unlisted tags the 16 bits are used up. Further ones are answered with en-US and
    // not entered, so their tag can't be had back.
    if (t.next > 0xFFFF) // nobody has so many languages
        return 0x0409;
    t.add(tag, t.next);
    // Returns the number just entered and then moves on: the first unlisted tag gets 0xF000, the
    // second 0xF001, and asking again for either finds it above.
    return t.next++;
}

QString languageTag(int number)
{
    Table &t = table();
    const QMutexLocker guard(&t.lock);
    // A number that is neither listed nor handed out gives a null string.
    return t.tags.value(number);
}

}
