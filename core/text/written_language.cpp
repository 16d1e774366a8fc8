/*
 * Answers which language letters may belong to, and which script and direction a language has,
 * with ICU's data and one table of languages. The table lists letters that each language does
 * without; the checks use them to rule a language out, the guess in languageOfLetters() to choose
 * among languages that share a script. Languages go in as numbers and are turned into locale names
 * before ICU is asked.
 */
#include "core/text/written_language.h"

#include "core/runtime/dirs.h"

#include <QHash>

#include <unicode/ubidi.h>
#include <unicode/uloc.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <memory>
#include <vector>

namespace {

struct Known {
    UScriptCode script;
    int language;
    // Borrowed letters that are also foreign ones are forgiven by mayBeWrittenWith(). Those that
    // are not, such as the Persian row's, don't exclude a language but count against it in
    // languageOfLetters().
    QStringView foreign, borrowed;
};

/// Languages that share a script, the most usual one first, with letters of the others that each does without. Borrowed ones come with
/// foreign names, or stand in old texts.
const std::vector<Known> &knownLanguages()
{
    constexpr struct {
        UScriptCode script;
        const char *language;
        const char16_t *foreign = u"", *borrowed = u"";
    } rows[] = {
        { USCRIPT_HIRAGANA, "ja_JP" }, { USCRIPT_KATAKANA, "ja_JP" }, { USCRIPT_HANGUL, "ko_KR" }, { USCRIPT_BOPOMOFO, "zh_TW" },
        { USCRIPT_HAN, "zh_CN", u"個們這來說對會時過與為國學臺灣發經實電開關問題業進點樣還" },
        { USCRIPT_HAN, "zh_TW", u"个们这来说对会时过与为国学发经实电开关问题业进点样还" },
        { USCRIPT_CYRILLIC, "ru_RU", u"іїєґў" }, { USCRIPT_CYRILLIC, "uk_UA", u"ыэёъў" }, { USCRIPT_CYRILLIC, "be_BY", u"ищъїєґ" },
        { USCRIPT_ARABIC, "ar_SA", u"پچژگکیٹڈڑںےہھ", u"پچژگ" }, { USCRIPT_ARABIC, "fa_IR", u"ٹڈڑںےہھ", u"كيةإ" }, { USCRIPT_ARABIC, "ur_PK", u"", u"كيةإ" },
        { USCRIPT_GREEK, "el_GR" }, { USCRIPT_HEBREW, "he_IL" }, { USCRIPT_THAI, "th_TH" }, { USCRIPT_DEVANAGARI, "hi_IN" },
        { USCRIPT_BENGALI, "bn_IN" }, { USCRIPT_GURMUKHI, "pa_IN" }, { USCRIPT_GUJARATI, "gu_IN" }, { USCRIPT_TAMIL, "ta_IN" },
        { USCRIPT_TELUGU, "te_IN" }, { USCRIPT_KANNADA, "kn_IN" }, { USCRIPT_MALAYALAM, "ml_IN" }, { USCRIPT_SINHALA, "si_LK" },
        { USCRIPT_KHMER, "km_KH" }, { USCRIPT_LAO, "lo_LA" }, { USCRIPT_MYANMAR, "my_MM" }, { USCRIPT_TIBETAN, "bo_CN" },
        { USCRIPT_ARMENIAN, "hy_AM" }, { USCRIPT_GEORGIAN, "ka_GE" }, { USCRIPT_ETHIOPIC, "am_ET" },
    };
    // Made once, as each name has to be turned into its number. The views may be kept because they
    // point to literals, which last as long as the program.
    static const std::vector<Known> known = [&rows] {
        std::vector<Known> all;
        for (const auto &row : rows)
            all.push_back({ row.script, zrt::i18n::localeToLcid(QLatin1String(row.language)), row.foreign, row.borrowed });
        return all;
    }();
    return known;
}

UScriptCode scriptOf(uint letter)
{
    UErrorCode error = U_ZERO_ERROR;
    return uscript_getScript(UChar32(letter), &error);
}

std::vector<UScriptCode> scriptsOf(const char *localeOrScript)
{
    std::vector<UScriptCode> scripts(8);
    UErrorCode error = U_ZERO_ERROR;
    const int count = uscript_getCode(localeOrScript, scripts.data(), int(scripts.size()), &error);
    // A failure, also one for want of room in the eight places, leaves an empty list and not half
    // an answer.
    scripts.resize(U_SUCCESS(error) ? size_t(count) : 0);
    return scripts;
}

}

QByteArray localeOfLanguage(int language)
{
    char name[ULOC_FULLNAME_CAPACITY] = "";
    UErrorCode error = U_ZERO_ERROR;
    uloc_getLocaleForLCID(uint32_t(language), name, sizeof name, &error);
    // Numbers from 0 down are refused here, because the cast above would make large positive ones
    // of negative numbers.
    return language > 0 && U_SUCCESS(error) ? name : "";
}

bool runsToLeft(int language)
{
    // One cache for each thread, so no lock is needed.
    thread_local QHash<int, bool> known; // each run of a text asks
    const auto found = known.constFind(language);
    return found != known.constEnd() ? *found : *known.insert(language, uloc_isRightToLeft(localeOfLanguage(language).constData()));
}

std::vector<bool> charactersToLeft(const QString &line, bool isReadToLeft)
{
    // Starts with the direction of the line itself, which is what remains if ICU reports an error.
    std::vector<bool> all(size_t(line.size()), isReadToLeft);
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(order.get(), reinterpret_cast<const UChar *>(line.utf16()), line.size(), isReadToLeft, nullptr, &error);
    const UBiDiLevel *levels = ubidi_getLevels(order.get(), &error);
    for (size_t i = 0; i < all.size() && U_SUCCESS(error); ++i)
        all[i] = levels[i] % 2;
    return all;
}

bool isWrittenIn(int language, const char *script)
{
    const std::vector<UScriptCode> own = scriptsOf(localeOfLanguage(language).constData()), wanted = scriptsOf(script);
    // Only the first script of the wanted name counts, while the language may have several:
    // Japanese matches by any of its own.
    return !wanted.empty() && std::find(own.begin(), own.end(), wanted.front()) != own.end();
}

bool isWrittenWith(const QByteArray &locale, const QString &letters)
{
    const std::vector<UScriptCode> own = scriptsOf(locale.constData());
    const QVector<uint> all = letters.toUcs4();
    // A locale without known scripts accepts everything. Otherwise each letter has to belong to
    // one of the scripts; letters that several scripts share count for each of them.
    return own.empty() || std::all_of(all.begin(), all.end(), [&](uint letter) {
        return !QChar::isLetter(letter) || std::any_of(own.begin(), own.end(), [letter](UScriptCode script) { return uscript_hasScript(UChar32(letter), script); });
    });
}

static bool isWritten(int language, const QString &letters, bool isBorrowing)
{
    const QByteArray locale = localeOfLanguage(language);
    if (locale.isEmpty())
        return true;
    // The low ten bits name the language, those above its country: 0x0401 and 0x0C01 are both
    // Arabic and share a row. Chinese is left out, since 0x0804 and 0x0404 would then exclude each
    // other's letters; there only the exact number matches.
    constexpr int Family = 0x3FF, Chinese = 0x04; // which has a writing for each country
    const bool hasForeign = std::any_of(knownLanguages().begin(), knownLanguages().end(), [&](const Known &known) {
        const bool isSame = known.language == language || (((known.language ^ language) & Family) == 0 && (language & Family) != Chinese);
        return isSame && std::any_of(known.foreign.begin(), known.foreign.end(), [&](QChar c) { return letters.contains(c, Qt::CaseInsensitive) && !(isBorrowing && known.borrowed.contains(c)); });
    });
    return !hasForeign && isWrittenWith(locale, letters);
}

bool isWrittenWith(int language, const QString &letters)
{
    return isWritten(language, letters, false);
}

bool mayBeWrittenWith(int language, const QString &letters)
{
    return isWritten(language, letters, true);
}

// Counts the letters of each script, then takes, among the languages of the script that prevails,
// the one with the fewest letters that speak against it.
int languageOfLetters(const QString &text, const std::function<bool(int)> &isLikely)
{
    QHash<int, int> counts;
    int letters = 0;
    for (const uint letter : text.toUcs4()) {
        if (QChar::isLetter(letter)) {
            ++counts[scriptOf(letter)];
            ++letters;
        }
    }
    // Every Japanese sentence has some kana among its Chinese signs.
    constexpr int FewKana = 20;
    const int kana = counts.value(USCRIPT_HIRAGANA) + counts.value(USCRIPT_KATAKANA);
    // Three kana among 40 letters suffice, as 3 * 20 = 60, but two give just 40 and don't. All
    // letters are then booked as Hiragana, so that the Chinese rows drop out below.
    if (counts.value(USCRIPT_HAN) && kana * FewKana > letters)
        counts = { { USCRIPT_HIRAGANA, letters } };
    // A foreign name brings a letter or two along, another language many.
    const auto countOf = [&text](QStringView some, QStringView counted = {}) {
        // Counts different letters, not how often they occur: one that comes ten times still
        // weighs 1.
        return std::count_if(some.begin(), some.end(), [&](QChar c) { return text.contains(c, Qt::CaseInsensitive) && !counted.contains(c); });
    };
    int likely = 0;
    std::ptrdiff_t least = 0;
    for (const Known &known : knownLanguages()) {
        // More than half of the letters must be of this script, 6 of 10 for example. Without any
        // letters each row is skipped and the answer is 0.
        if (counts.value(known.script) * 2 <= letters)
            continue;
        const std::ptrdiff_t others = countOf(known.foreign) + countOf(known.borrowed, known.foreign);
        // In a tie the earlier row stays, unless it is unlikely and the new one is likely. For
        // "карта" no Cyrillic row has an objection, so Russian wins unless isLikely prefers
        // another.
        if (!likely || others < least || (others == least && !isLikely(likely) && isLikely(known.language))) {
            likely = known.language;
            least = others;
        }
    }
    return likely;
}
