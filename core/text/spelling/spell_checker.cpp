/*
 * Finds misspelled words with Hunspell dictionaries. mistakesIn cuts a text into words, takes
 * their language from the font properties and asks isRight, or isRightForNow for painted texts;
 * both rely on judge and keep its answers in m_judged. Dictionaries are read in the background
 * when first needed. Painting has a ration of time per turn: words beyond it count as right and
 * wait for judgeWaiting, which the timer runs and which emits changed so that the text can be
 * looked through again. Whatever alters an answer must also empty m_judged.
 */
#include "core/text/spelling/spell_checker.h"

#include "core/base/ptr.h"
#include "core/store/long_change.h"
#include "core/text/font_info.h"
#include "core/text/spelling/language_files.h"
#include "core/text/text_format.h"
#include "core/text/written_language.h"

#include <QDir>
#include <QFileInfo>
#include <QFutureWatcher>
#include <QLocale>
#include <QStandardPaths>
#include <QTextCodec>
#include <QtConcurrent>

#include <hunspell.hxx>
#include <unicode/uscript.h>

// ---- One dictionary ----

/// Read in the background, since large ones take a noticeable time.
class SpellChecker::Dictionary {
public:
    Dictionary(const QString &file, SpellChecker *owner)
    {
        const QByteArray path = QFile::encodeName(file);
        // The path is captured by value, because the reading goes on in another thread after this
        // constructor has returned.
        m_reading.setFuture(QtConcurrent::run(
            [path] { return std::make_shared<Hunspell>((path + ".aff").constData(), (path + ".dic").constData()); }));
        // Words that were asked for during the reading got no lasting answer; this signal has them
        // asked again.
        QObject::connect(&m_reading, &QFutureWatcherBase::finished, owner, &SpellChecker::changed);
    }

    bool isReady() const { return m_reading.isFinished(); }

    bool knows(const QString &word)
    {
        // Whatever the dictionary's characters can't write it can't judge either.
        return !codec()->canEncode(word) || engine().spell(codec()->fromUnicode(word).toStdString());
    }

    QStringList suggestions(const QString &word)
    {
        QStringList all;
        for (const std::string &text : engine().suggest(codec()->fromUnicode(word).toStdString()))
            all.append(codec()->toUnicode(text.data(), int(text.size())));
        // Doubled and swapped letters are what people get wrong most; a blank in a word is the least likely.
        const QString plain = withoutDoubles(word), letters = word.toLower();
        // The sizes are compared first, since is_permutation with three iterators reads as many
        // letters from the second word as the first one has.
        const auto isSwapped = [&letters](const QString &other) {
            return other.size() == letters.size() && std::is_permutation(other.begin(), other.end(), letters.begin());
        };
        // For "Teh", "The" has rank 0 as its letters are only swapped; for "hoouse", "house" has
        // rank 0 as both become "house" without doubles. Suggestions with a blank or hyphen get 2,
        // the rest 1. The stable sort keeps Hunspell's own order within a rank.
        const auto rank = [&](const QString &other) {
            return withoutDoubles(other) == plain || isSwapped(other.toLower()) ? 0 : other.contains(QLatin1Char(' ')) || other.contains(QLatin1Char('-')) ? 2 : 1;
        };
        std::stable_sort(all.begin(), all.end(), [&](const QString &a, const QString &b) { return rank(a) < rank(b); });
        return all;
    }

private:
    static QString withoutDoubles(const QString &word)
    {
        QString text = word.toLower();
        // std::unique drops equal neighbours only, so "Letter" becomes "leter" and keeps both of
        // its e's.
        text.truncate(int(std::unique(text.begin(), text.end()) - text.begin()));
        return text;
    }

    // result() blocks until the reading has ended; whoever must not wait asks isReady() first. The
    // future keeps a shared pointer too, so the reference stays valid after the temporary one is
    // gone.
    Hunspell &engine() { return *m_reading.result(); }
    QTextCodec *codec()
    {
        // Hunspell's files say "microsoft-cp1251" where Qt says "windows-1251". An encoding that
        // Qt doesn't know is taken for UTF-8.
        if (!m_codec)
            m_codec = QTextCodec::codecForName(QByteArray(engine().get_dic_encoding()).replace("microsoft-cp", "windows-"));
        if (!m_codec)
            m_codec = QTextCodec::codecForName("UTF-8");
        return m_codec;
    }

    QFutureWatcher<std::shared_ptr<Hunspell>> m_reading;
    QTextCodec *m_codec = nullptr;
};

// ---- Words ----

static bool isApostrophe(QChar c)
{
    return c == QLatin1Char('\'') || c == QChar(0x2019);
}

static bool belongsToWord(const QString &text, int at)
{
    const QChar c = text[at];
    constexpr char16_t SoftHyphen = 0xAD;
    // Letters outside the basic plane take two units. Each half must give the same answer, or a
    // word would be cut in the middle of a letter; the lower half therefore looks one unit back.
    const auto isLetterOfTwo = [&](int first) {
        return first >= 0 && first + 1 < text.size() && text[first].isHighSurrogate() && QChar::isLetterOrNumber(QChar::surrogateToUcs4(text[first], text[first + 1]));
    };
    // An apostrophe counts between two letters only: the one in "don't" belongs to the word, the
    // quotes around 'house' don't.
    return c.isLetterOrNumber() || c.isMark() || isLetterOfTwo(at) || (c.isLowSurrogate() && isLetterOfTwo(at - 1)) || c == QChar(SoftHyphen)
        || (isApostrophe(c) && at > 0 && at + 1 < text.size() && text[at - 1].isLetter() && text[at + 1].isLetter());
}

/// Latin words among Chinese, Japanese or Korean ones are of the text's other language; where it names none, they are English.
static int languageOfWord(const QString &word, int language, int other)
{
    // The low ten bits of a number name the language without its country: 0x409 and 0x809 both
    // give 0x09.
    constexpr int Family = 0x3FF, AmericanEnglish = 0x409;
    const auto isEastAsian = [](int number) { return (number & Family) == 0x04 || (number & Family) == 0x11 || (number & Family) == 0x12; };
    // Digits and apostrophes don't speak against Latin, since only letters are tested.
    const bool isLatin = std::all_of(word.begin(), word.end(), [](QChar c) { return c.script() == QChar::Script_Latin || !c.isLetter(); });
    if (!isEastAsian(language) || !isLatin)
        return language;
    return other > 0 && !isEastAsian(other) ? other : AmericanEnglish;
}

/// Addresses, names of files and the like, from blank to blank.
static bool isNoLanguage(const QStringRef &piece)
{
    if (piece.contains(QLatin1Char('@')) || piece.contains(QLatin1Char('\\')) || piece.contains(QLatin1String("://"))
        || piece.contains(QLatin1Char('_')))
        return true;
    // A dot must stand between letters or digits: "setup.exe" is passed over, while "end." is
    // checked. The bounds keep both neighbours inside the piece.
    for (int i = 1; i + 1 < piece.size(); ++i) {
        if (piece[i] == QLatin1Char('.') && piece[i - 1].isLetterOrNumber() && piece[i + 1].isLetterOrNumber())
            return true;
    }
    return false;
}

/// Words that nothing parts can't be cut here.
static bool hasBlanks(const QString &word)
{
    // A single letter of a script such as Thai or Han is enough to say no, and judge then lets the
    // whole word count as right.
    return std::none_of(word.begin(), word.end(), [](QChar c) {
        UErrorCode error = U_ZERO_ERROR;
        return uscript_breaksBetweenLetters(uscript_getScript(c.unicode(), &error));
    });
}

// ---- The checker ----

/// A dictionary may need 50 ms for one long word, and the window stands still as long as it is asked.
constexpr qint64 Turn = 20 * 1000 * 1000; // nanoseconds

SpellChecker::SpellChecker()
{
    constexpr int Pause = 50; // milliseconds
    // Single shot, so turns go on only while somebody starts the timer again: isRightForNow for
    // new requests, judgeWaiting for what is left.
    m_nextTurn.setSingleShot(true);
    m_nextTurn.setInterval(Pause);
    connect(&m_nextTurn, &QTimer::timeout, this, &SpellChecker::judgeWaiting);
    QStringList folders;
    // The order matters: setFolders keeps the first dictionary of a name, so one in "hunspell"
    // goes before its namesake in "myspell".
    for (const char *name : { "hunspell", "myspell", "myspell/dicts" })
        folders += QStandardPaths::locateAll(
            QStandardPaths::GenericDataLocation, QLatin1String(name), QStandardPaths::LocateDirectory);
    setFolders(folders);
}

SpellChecker::~SpellChecker() = default;

SpellChecker *SpellChecker::instance()
{
    static SpellChecker checker;
    return &checker;
}

void SpellChecker::setFolders(const QStringList &folders)
{
    // All four depend on the files found: answers and chosen names from other folders would be
    // wrong here. Pointers got from dictionary() end here as well.
    m_dictionaries.clear();
    m_names.clear();
    m_files.clear();
    m_judged.clear();
    for (const QString &folder : folders) {
        for (const QFileInfo &file : QDir(folder).entryInfoList({ QStringLiteral("*.aff") }, QDir::Files)) {
            const QString name = file.completeBaseName(), path = file.path() + QLatin1Char('/') + name;
            // Patterns for hyphens and lists of synonyms may lie beside.
            if (QFileInfo::exists(path + QLatin1String(".dic")) && !m_files.contains(name))
                m_files.insert(name, path);
        }
    }
}

QStringList SpellChecker::languages() const
{
    QStringList names;
    for (const QString &name : m_files.keys())
        names.append(name.section(QLatin1Char('_'), 0, 1));
    names.removeDuplicates();
    names.sort();
    return names;
}

QString SpellChecker::dictionaryName(int language) const
{
    const auto found = m_names.constFind(language);
    if (found != m_names.constEnd())
        return *found;
    // An empty name is kept too, so a language without a dictionary is searched for only once.
    // With en_US alone, 0x809 gets an empty name, as British spelling differs, while 0x3409 gets
    // en_US.
    return *m_names.insert(language, bestForLanguage(language, spelledLike(language, m_files.keys())));
}

SpellChecker::Dictionary *SpellChecker::dictionary(int language)
{
    const QString name = dictionaryName(language);
    if (name.isEmpty())
        return nullptr;
    // The map owns the dictionary. The first request starts the reading and returns at once, so
    // the result may not be ready yet.
    auto &entry = m_dictionaries[name];
    if (!entry)
        entry = std::make_unique<Dictionary>(m_files.value(name), this);
    return entry.get();
}

bool SpellChecker::isRight(const QString &word, int language, Patience patience)
{
    constexpr int Most = 100000;
    const auto known = m_judged.constFind({ word, language });
    if (known != m_judged.constEnd())
        return *known;
    const std::optional<bool> right = judge(word, language, patience);
    // Everything is dropped at once when the limit is passed. judgeWaiting recognizes this by the
    // smaller size.
    if (m_judged.size() > Most)
        m_judged.clear();
    // A missing answer, from a dictionary that is still being read, counts as right but isn't
    // stored; otherwise the word would stay right after the reading.
    if (right)
        m_judged.insert({ word, language }, *right);
    return right.value_or(true);
}

bool SpellChecker::isRightForNow(const QString &word, int language)
{
    const auto known = m_judged.constFind({ word, language });
    if (known != m_judged.constEnd())
        return *known;
    // Also needed when no word has to wait: only judgeWaiting sets m_worked back, and without it
    // the ration would stay used up.
    if (!m_nextTurn.isActive())
        m_nextTurn.start();
    // The time is compared before a word is judged, so a turn may exceed the ration by one slow
    // word: after 19 ms another of 50 ms is still begun.
    if (m_worked >= Turn) {
        if (m_waiting.isEmpty())
            m_sinceAsked.start();
        m_waiting.append({ word, language });
        return true;
    }
    QElapsedTimer time;
    time.start();
    const bool right = isRight(word, language, AtOnce);
    m_worked += time.nsecsElapsed();
    return right;
}

void SpellChecker::judgeWaiting()
{
    constexpr int Unnoticed = 1000; // milliseconds
    m_worked = 0;
    if (m_waiting.isEmpty())
        return;
    const int known = m_judged.size();
    QElapsedTimer time;
    time.start();
    // The latest requests come first. A word may wait twice; once it has been judged, its second
    // turn is answered from m_judged.
    while (!m_waiting.isEmpty() && time.nsecsElapsed() < Turn) {
        const Word word = m_waiting.takeLast();
        isRight(word.first, word.second, AtOnce);
    }
    // The size can shrink only if isRight emptied m_judged during this loop.
    if (m_judged.size() < known)
        return m_waiting.clear(); // a page with more words than are kept would be painted for ever
    // For the first second after the oldest request, turns follow each other without a signal,
    // which saves looking through the text after each of them. Later the signal comes even if
    // words are left.
    if (!m_waiting.isEmpty() && m_sinceAsked.elapsed() < Unnoticed)
        return m_nextTurn.start();
    // Pages that are still seen ask again for what is left.
    m_waiting.clear();
    Q_EMIT changed();
}

std::optional<bool> SpellChecker::judge(const QString &text, int language, Patience patience)
{
    constexpr int Longest = 100;
    const QString word = plainWord(text);
    // The tests that need no dictionary come first, because dictionary() below would begin to read
    // one. Ignored words are compared in the form of plainWord, in which ignoreAll stores them.
    if (word.size() < 2 || word.size() > Longest || m_ignored.contains(word) || m_lists.contains(word))
        return true;
    const bool hasDigit = std::any_of(word.begin(), word.end(), [](QChar c) { return c.isNumber(); });
    const bool hasLetter = std::any_of(word.begin(), word.end(), [](QChar c) { return c.isLetter(); });
    // Hebrew letters, for instance, equal both their upper and lower case; without the second
    // comparison such words would pass as capitals.
    const bool isCapitals = word == word.toUpper() && word != word.toLower(); // which most scripts don't have
    if (!hasLetter || (hasDigit && m_rules.ignoreNumbers) || (m_rules.ignoreUppercase && isCapitals))
        return true;
    Dictionary *known = dictionary(language);
    // The only way to no answer. With Wait the code goes on to knows(), which blocks until the
    // dictionary is there.
    if (known && patience == AtOnce && !known->isReady())
        return {};
    if (!known || !hasBlanks(word) || !isWrittenWith(dictionaryName(language).toLatin1(), word))
        return true;
    return known->knows(word);
}

/// A footnote's number is no part of the word before it. Answers where that ends.
static int endOfLetters(ITextStream *text, const QString &all, int start, int end)
{
    int last = end;
    while (last > start && all[last - 1].isNumber())
        --last;
    // Either the word is all numbers or it has none at its end; in both cases nothing is cut.
    if (last == start || last == end)
        return end;
    if (!all[last].isDigit())
        return last; // such as ¹
    zbase::tv_stdptr<IKTextFont> font;
    TxBeanGCPRange run;
    // Only the first of the closing digits is asked for its position. In "huose1" with a raised 1
    // the word ends after "huose"; with a plain 1 it keeps the digit, as it does when the font
    // can't be got.
    const bool isRaised = SUCCEEDED(text->GetTextFontByIndex(text->LocateSpanGCP(last), 1, font.put(), &run)) && int(font->GetPropA(Chp::Position, nullptr)) > 0;
    return isRaised ? last : end;
}

QVector<SpellChecker::Mistake> SpellChecker::mistakesIn(ITextStream *text, Patience patience, const TxBeanGCPRange &part, int most)
{
    QVector<Mistake> mistakes;
    const int length = text->GetLength();
    QString all(length, Qt::Uninitialized);
    const TxBeanGCPRange whole { 0, length };
    if (FAILED(text->GetText(reinterpret_cast<WCHAR *>(all.data()), length, &whole)))
        return mistakes;
    int span = -1, language = 0, other = 0;
    bool checks = true;
    TxBeanGCPRange run;
    int first = qBound(0, part.start, length), end = qBound(first, part.end(), length);
    // Goes back to the last blank, since a part may begin within a word, and since addresses are
    // recognized only as a whole piece.
    while (first > 0 && !all[first - 1].isSpace())
        --first;
    for (int at = first, blank = -1; at < end && mistakes.size() < most;) {
        // What stands between two blanks is looked at as a whole, too.
        if (blank < at) {
            blank = at;
            while (blank < length && !all[blank].isSpace())
                ++blank;
            // Jumps to the blank or the end of the text, where no word begins, so the code below
            // steps on by one.
            if (isNoLanguage(all.midRef(at, blank - at)))
                at = blank;
        }
        const int start = at;
        // Runs up to the end of the text and not of the part, so that a word across the border is
        // judged whole.
        while (at < length && belongsToWord(all, at))
            ++at;
        if (at == start) {
            ++at;
            continue;
        }
        // Fonts are asked for once per run of equal ones. A word that crosses runs has the
        // properties of the run in which it begins.
        if (span < 0 || start >= run.end()) {
            zbase::tv_stdptr<IKTextFont> font;
            span = text->LocateSpanGCP(start);
            if (span < 0 || FAILED(text->GetTextFontByIndex(span, 1, font.put(), &run)))
                break;
            language = int(font->GetPropA(Chp::Language, nullptr));
            other = int(font->GetPropA(Chp::AltLanguage, nullptr));
            checks = !font->GetPropA(Chp::Math, nullptr) && font->GetPropA(Chp::Proofing, nullptr) != 1
                && !txSignFonts(font.get()).contains(Chp::FontLatin);
        }
        const QString word = all.mid(start, endOfLetters(text, all, start, at) - start);
        // A word that ends exactly where the part starts still counts. The cut end is what is
        // compared: after "huose" at 0 with a raised number, a part from 5 includes the word, one
        // from 6 doesn't.
        if (start + word.size() < part.start)
            continue;
        const int own = languageOfWord(word, language, other);
        // Asked before each word; when people cancel, the mistakes found so far are returned.
        if (patience == Wait && !goOnChanging())
            break;
        if (checks && !(patience == Wait ? isRight(word, own) : isRightForNow(word, own)))
            mistakes.append({ { start, word.size() }, word, own });
    }
    return mistakes;
}

SpellChecker::Mistake SpellChecker::mistakeAt(ITextStream *text, int position)
{
    for (const Mistake &mistake : mistakesIn(text, Wait, { position, 1 })) {
        // The end is included, so a caret right behind the word finds it too.
        if (position >= mistake.range.start && position <= mistake.range.end())
            return mistake;
    }
    return {};
}

QStringList SpellChecker::suggestions(const QString &word, int language, int most)
{
    Dictionary *known = dictionary(language);
    // May wait for the dictionary to be read. The list is cut after the ranking, so the likeliest
    // are kept.
    return known ? known->suggestions(plainWord(word)).mid(0, most) : QStringList();
}

void SpellChecker::refresh()
{
    m_judged.clear();
    Q_EMIT changed();
}

void SpellChecker::setRules(const Rules &rules)
{
    // Equal rules leave the stored answers alone and emit nothing. A new field of Rules must be
    // compared here too, or changing it alone would have no effect.
    if (rules.marksWords == m_rules.marksWords && rules.ignoreUppercase == m_rules.ignoreUppercase
        && rules.ignoreNumbers == m_rules.ignoreNumbers)
        return;
    m_rules = rules;
    refresh();
}

void SpellChecker::ignoreAll(const QString &word)
{
    m_ignored.insert(plainWord(word));
    refresh();
}

bool SpellChecker::learn(const QString &word)
{
    // The list must have the word before refresh() emits changed, because receivers may ask for
    // the text again at once.
    const bool stored = m_lists.addWord(0, plainWord(word));
    refresh();
    return stored;
}
