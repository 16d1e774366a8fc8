/*
 * Guesses the language of a text in three stages, each used where the one before leaves it open:
 * the letters, then the count of very common words, then how many words the dictionaries accept.
 * The last two work on the same lower-case sample from the start of the text. The dictionaries are
 * asked through the shared SpellChecker, whose isRight waits here until a dictionary has been
 * read, so a call may take a while.
 */
#include "core/text/spelling/language_guess.h"

#include "core/runtime/dirs.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/written_language.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>

namespace {

/// Short words that stand in nearly every sentence.
constexpr struct {
    const char *language;
    const char16_t *words;
} kWords[] = {
    { "en_US", u"the and of to is in that for it with as was on are this you we be not have from by at or an" },
    { "de_DE", u"der die das und ist nicht ein eine zu den mit von für auf im dem sich des auch wir es sind wird oder bei" },
    { "fr_FR", u"le la les des et est un une du en que pour dans qui par sur pas plus au avec ce il nous sont aux" },
    { "es_ES", u"el la los las de y que en un una es por con para del se no como más su al lo son este" },
    { "it_IT", u"il la di e che è un una per con non del della sono si i le dei nel anche gli al come più" },
    { "pt_PT", u"o a os as de e que do da em um uma para com não é por no na se mais dos das ao" },
    { "nl_NL", u"de het een en van is dat in te niet op zijn voor met die aan er om ook als bij door we wordt" },
    { "sv_SE", u"och att det som en är på för av med den till inte om har ett de vi från kan så" },
    { "da_DK", u"og at det som en er på for af med den til ikke om har et de vi fra kan så" },
    { "nb_NO", u"og at det som en er på for av med den til ikke om har et de vi fra kan så" },
    { "fi_FI", u"ja on ei että se hän oli ovat mutta kun myös tai joka voi niin kuin olla tämä" },
    { "pl_PL", u"i w nie na się z do to że jest o jak za od po są przez oraz dla jego" },
    { "cs_CZ", u"a v se na je že to z s do o i pro jsou ve jako od za by také" },
    { "hu_HU", u"a az és hogy nem is egy meg van de ez ha csak már volt vagy mint" },
    { "ro_RO", u"și de la în a cu nu o că este pe un din pentru mai care sunt se" },
    { "tr_TR", u"ve bir bu için de da ile çok olarak daha gibi olan ne var değil" },
    { "vi_VN", u"và là của có không được các cho một trong những người này với để" },
    { "id_ID", u"yang dan di ini itu dengan untuk tidak dari dalam adalah pada akan juga" },
};

constexpr int kEnough = 200; // words

}

int guessLanguageOfLetters(const QString &letters)
{
    return languageOfLetters(letters, [](int language) { return SpellChecker::instance()->hasDictionary(language); });
}

int guessLanguage(const QString &text)
{
    if (const int language = guessLanguageOfLetters(text))
        return language;
    static const QRegularExpression word(QStringLiteral("\\p{L}+"));
    QStringList words;
    // The sample ends after kEnough words, which bounds the work for long texts. A text without
    // letters gives no words, passes through both loops without a winner and ends as 0.
    for (auto found = word.globalMatch(text.toLower()); found.hasNext() && words.size() < kEnough;)
        words.append(found.next().captured());

    // Neighbours share most of these words; of two with as many the dictionaries decide.
    SpellChecker *checker = SpellChecker::instance();
    int most = 0;
    QStringList likely;
    for (const auto &[language, common] : kWords) {
        const QStringList list = QString::fromUtf16(common).split(QLatin1Char(' '));
        const QSet<QString> known(list.begin(), list.end());
        const int count = int(std::count_if(words.begin(), words.end(), [&known](const QString &each) { return known.contains(each); }));
        // The old maximum is needed by both tests, so it is raised last. Counts of 3, 5 and 5
        // leave the first language, then the second instead of it, then the second and third.
        if (count > most)
            likely.clear();
        // Without the test for zero, languages with no hit at all would be listed as long as the
        // maximum is 0.
        if (count && count >= most)
            likely.append(QLatin1String(language));
        most = std::max(most, count);
    }
    if (likely.size() == 1)
        return zrt::i18n::localeToLcid(likely.first());
    // A dictionary must accept more than half of the words to win: of 20 words, at least 11. If
    // none does, the first of the tied languages in the order of kWords stands, or 0 when no
    // common word was found.
    int best = words.size() / 2, guess = likely.isEmpty() ? 0 : zrt::i18n::localeToLcid(likely.first());
    for (const QString &name : checker->languages()) {
        const auto isOfName = [&name](const QString &one) { return one.leftRef(2) == name.leftRef(2); };
        // After a tie only dictionaries of the tied languages are asked, of whatever country;
        // without common words every dictionary gets its try.
        if (!likely.isEmpty() && std::none_of(likely.begin(), likely.end(), isOfName))
            continue;
        const int language = zrt::i18n::localeToLcid(name);
        const int right = int(std::count_if(words.begin(), words.end(), [&](const QString &each) { return checker->isRight(each, language); }));
        if (right > best) {
            best = right;
            guess = language;
        }
    }
    return guess;
}
