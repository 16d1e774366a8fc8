// What letters tell of the text that they come into: how its lines are read, and in which language they are.
#include "core/base/ptr.h"
#include "core/runtime/dirs.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/spelling/language_guess.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/written_language.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QRegularExpression>
#include <QTextCodec>

#include <algorithm>
#include <map>
#include <optional>

HRESULT txEditParagraphs(AbstractTextStream *stream, const TxBeanGCPRange &range, const std::function<bool(KTextParaBase *)> &edit)
{
    const int last = txLastParagraph(stream, range);
    HRESULT hr = S_FALSE;
    for (int i = stream->LocateParaGCP(range.start); i >= 0 && i <= last; ++i) {
        // Asked as whoever formats a text does: masters answer the styles of their levels.
        zbase::tv_stdptr<IKTextPara> para;
        TxBeanGCPRange where;
        if (SUCCEEDED(stream->GetTextParaByIndex(i, 1, para.put(), &where))
            && edit(static_cast<KTextParaBase *>(para.get())))
            hr = stream->SetTextPara(&where, 1, para.get(), TxMerge, 0, 0);
        if (FAILED(hr))
            break;
    }
    return hr;
}

/// "۱۸:۳۰–۲۰:۰۰" begins at the right.
static bool isSpanToLeft(const QString &line)
{
    const auto isDigit = [](QChar c) { return (c >= QChar(0x0660) && c <= QChar(0x0669)) || (c >= QChar(0x06F0) && c <= QChar(0x06F9)); };
    const auto isDash = [](QChar c) { return c == QChar(0x2013) || c == QChar(0x2014); };
    const auto first = std::find_if(line.begin(), line.end(), isDigit), dash = std::find_if(first, line.end(), isDash);
    return std::any_of(dash, line.end(), isDigit) && std::none_of(line.begin(), line.end(), [](QChar c) { return c.isLetter(); });
}

/// Where a column begins at the right, lines with letters that run to the left go with it. Those that begin with a figure do only
/// when most of their words run so: there, the figure of "500 mg" would stand behind its unit.
static bool isReadInColumn(const QString &line, bool atRight, const std::function<TxReading()> &above = [] { return TxReading::Unknown; })
{
    const auto first = std::find_if(line.begin(), line.end(), [](QChar c) { return c.isLetterOrNumber(); });
    const bool goesAlong = atRight && first != line.end() && first->isLetter() && txHasLettersToLeft(line);
    return goesAlong || (atRight && isSpanToLeft(line)) || txIsReadToLeft(line, above);
}

void txBeginText(AbstractTextStream *text, bool atRight)
{
    TxBeanGCPRange where;
    for (int i = 0; i < text->GetParaCount() && SUCCEEDED(text->GetCurTextPara(i, nullptr, &where)); ++i) {
        const QString line = text->text(where.start, where.length);
        txEditParagraphs(text, { where.start, 0 }, [&](KTextParaBase *para) {
            int isInherited = 0, align = TxAlignLeft;
            const bool wasToLeft = int(para->GetPropA(Pap::RightToLeft, &isInherited, nullptr)) & 1;
            const bool toLeft = wasToLeft ? txHasLettersToLeft(line) : isReadInColumn(line, atRight);
            para->GetAlignment(&align);
            // Lines that came to the right with their table state how they run. Others stood there before, as amounts do.
            const bool moves = atRight ? align == TxAlignLeft : align == TxAlignRight && !toLeft && !isInherited;
            if (!moves && toLeft == wasToLeft) {
                // Files of others state it for each line: it would go back as if it had come along.
                const bool mayBeTaken = atRight && align == TxAlignRight && !toLeft && !isInherited;
                if (!mayBeTaken || FAILED(para->ClearProp(Pap::RightToLeft)))
                    return false;
                return !txRunsToLeft(para);
            }
            txTurnParagraph(para, toLeft);
            return SUCCEEDED(para->SetAlignment(!moves ? align : atRight ? int(TxAlignRight) : int(TxAlignLeft)));
        });
    }
}

// ----------------------------------------------------------------------------------------------------------- directions

static bool hasLetters(QStringView text)
{
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); });
}

bool txHasLettersToLeft(const QString &text)
{
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c.direction() == QChar::DirR || c.direction() == QChar::DirAL; });
}

/// How many more words run to the left than to the right.
static int wordsToLeft(const QString &line)
{
    int more = 0;
    bool isInWord = false;
    for (const QChar c : line) {
        const bool isToLeft = c.direction() == QChar::DirR || c.direction() == QChar::DirAL;
        if (c.isSpace())
            isInWord = false;
        else if (!isInWord && (isToLeft || c.direction() == QChar::DirL))
            more += isToLeft ? 1 : -1, isInWord = true;
    }
    return more;
}

static AbstractTextStream *textBefore(AbstractTextStream *text)
{
    const auto *neighbours = dynamic_cast<ITextsBefore *>(text->GetTextEnv());
    return neighbours ? neighbours->textBefore(text) : nullptr;
}

namespace {

/// How the lines around one are read. Each number of a list asks, the first one first.
class LinesAround {
public:
    explicit LinesAround(AbstractTextStream *text)
        : m_text(text)
    {
    }

    TxReading above(int paragraph)
    {
        for (; m_next < paragraph && m_above != TxReading::ToLeft; ++m_next) {
            if (const TxReading reading = at(m_next); reading != TxReading::Unknown)
                m_above = reading;
        }
        return m_above;
    }

    TxReading below(int paragraph)
    {
        for (int i = std::exchange(m_knowsEnd, true) ? 0 : m_text->GetParaCount() - 1; i > paragraph && !m_lastToLeft; --i) {
            const TxReading reading = at(i);
            if (reading != TxReading::Unknown && !m_lastWritten)
                m_lastWritten = i;
            if (reading == TxReading::ToLeft)
                m_lastToLeft = i;
        }
        return m_lastToLeft > paragraph ? TxReading::ToLeft : m_lastWritten > paragraph ? TxReading::ToRight : TxReading::Unknown;
    }

    TxReading before()
    {
        if (!m_before)
            m_before = txReading(textBefore(m_text));
        return *m_before;
    }

private:
    TxReading at(int paragraph) const
    {
        zbase::tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange where;
        if (FAILED(m_text->GetCurTextPara(paragraph, para.put(), &where)) || !hasLetters(m_text->text(where.start, where.length)))
            return TxReading::Unknown;
        return txRunsToLeft(para.get()) ? TxReading::ToLeft : TxReading::ToRight;
    }

    AbstractTextStream *const m_text;
    TxReading m_above = TxReading::Unknown; ///< of all lines before the next one
    int m_next = 0;
    bool m_knowsEnd = false;
    int m_lastWritten = 0, m_lastToLeft = 0; ///< lines of the end; 0: none
    std::optional<TxReading> m_before; ///< of the text before this one
};

}

TxReading txReading(AbstractTextStream *text)
{
    return text ? LinesAround(text).above(text->GetParaCount()) : TxReading::Unknown;
}

bool txIsReadToLeft(const QString &line, const std::function<TxReading()> &above)
{
    if (!txHasLettersToLeft(line))
        return !hasLetters(line) && above() == TxReading::ToLeft;
    if (line.isRightToLeft())
        return true;
    const TxReading reading = above();
    return reading == TxReading::Unknown ? wordsToLeft(line) > 0 : reading == TxReading::ToLeft;
}

static void followDirection(AbstractTextStream *text, LinesAround &lines, int paragraph, const TxBeanGCPRange &where, const QString &now, const QString &before)
{
    zbase::tv_stdptr<KTextParaBase> current;
    if (FAILED(text->GetCurTextPara(paragraph, current.put(), nullptr)))
        return;
    const auto *column = text->GetTextFrame() ? dynamic_cast<const ITextColumn *>(text->GetTextFrame()->getParent()) : nullptr;
    // Cells are for themselves: among names in Arabic there are figures.
    const auto above = [&, isBegun = hasLetters(before)] {
        TxReading reading = lines.above(paragraph);
        if (reading == TxReading::Unknown && isBegun) // the first of a list belongs to that before it does to the title
            reading = lines.below(paragraph);
        return reading == TxReading::Unknown && !column ? lines.before() : reading;
    };
    const auto isReadToLeft = [&](const QString &line) { return isReadInColumn(line, column && column->beginsAtRight(), above); };
    const bool wasToLeft = txRunsToLeft(current.get()), toLeft = isReadToLeft(now);
    if (toLeft == wasToLeft)
        return;
    // Who turned a line that says otherwise wants it so. An empty one may be meant to begin with a foreign name.
    const bool followed = isReadToLeft(before) == wasToLeft || (toLeft && !hasLetters(before));
    if (!followed)
        return;
    txEditParagraphs(text, { where.start, 0 }, [toLeft, column](KTextParaBase *para) {
        int isInherited = 0, align = TxAlignLeft;
        const bool isToLeft = int(para->GetPropA(Pap::RightToLeft, &isInherited, nullptr)) & 1;
        if (isToLeft == toLeft || (!toLeft && isInherited))
            return false;
        para->GetAlignment(&align);
        txTurnParagraph(para, toLeft);
        return toLeft || !column || !column->beginsAtRight() || SUCCEEDED(para->SetAlignment(align));
    });
    if (!paragraph)
        txTurnColumns(text);
}

// ------------------------------------------------------------------------------------------------------------ languages

/// Chinese, Japanese and Korean texts mix their scripts.
static int writingOf(QChar c) { return TxFonts::scriptOf(c.unicode()) == TxFonts::Asian ? -1 : int(c.script()); }

/// The letters of one writing around a place of a line, with what stands between them.
static TxBeanGCPRange writingAround(const QString &text, int at)
{
    const auto isOther = [&, writing = writingOf(text[at])](QChar c) { return c == QChar(TxParagraphMark) || (c.isLetter() && writingOf(c) != writing); };
    int start = at, end = at;
    while (start > 0 && !isOther(text[start - 1]))
        --start;
    while (end < text.size() && !isOther(text[end]))
        ++end;
    while (!text[start].isLetter())
        ++start;
    while (!text[end - 1].isLetter() && !text[end - 1].isMark())
        --end;
    return { start, end - start };
}

/// Single letters stand in formulas, but Chinese has words of one. Hindi writes vowels as marks of its own, others only add accents.
static bool hasWords(const QString &text)
{
    bool wasLetter = writingOf(text[0]) < 0;
    return std::any_of(text.begin(), text.end(), [&](QChar c) {
        const bool isAccent = c.script() == QChar::Script_Inherited;
        return !isAccent && std::exchange(wasLetter, c.isLetter() || c.isMark()) && wasLetter;
    });
}

static KTextFontBase *fontAt(AbstractTextStream *text, int position, zbase::tv_stdptr<KTextFontBase> *font)
{
    return SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(position), font->put(), nullptr)) ? font->get() : nullptr;
}

/// Of the first letter; 0 where nothing says it.
struct Languages {
    int now = 0, other = 0;
};

static Languages languagesOf(AbstractTextStream *text)
{
    const QString letters = text ? text->text() : QString();
    const auto first = std::find_if(letters.begin(), letters.end(), [](QChar c) { return c.isLetter(); });
    zbase::tv_stdptr<KTextFontBase> font;
    if (first == letters.end() || !fontAt(text, int(first - letters.begin()), &font))
        return {};
    return { std::max(int(font->GetPropA(Chp::Language, nullptr)), 0), std::max(int(font->GetPropA(Chp::AltLanguage, nullptr)), 0) };
}

/// All letters of the same writing: "книга" may be Russian or Ukrainian, the words around it are one of both.
static QString lettersLike(const QString &text, QChar letter)
{
    QString letters;
    std::copy_if(text.begin(), text.end(), std::back_inserter(letters), [writing = writingOf(letter)](QChar c) { return c.isLetter() && writingOf(c) == writing; });
    return letters;
}

static thread_local QString s_comingTogether;

TxComingTogether::TxComingTogether(const QString &letters)
    : m_outer(std::exchange(s_comingTogether, letters))
{
}

TxComingTogether::~TxComingTogether() { s_comingTogether = m_outer; }

/// What a country's own old encoding lacks isn't written there.
static bool hasSignsFor(const char *encoding, const QString &letters)
{
    const QTextCodec *const signs = QTextCodec::codecForName(encoding);
    return !signs || signs->canEncode(letters);
}

static bool mayBeJapanese(const QString &letters) { return hasSignsFor("Shift_JIS", letters); }

/// "会議": one sign isn't written in Taiwan, the other not in mainland China.
static bool hasJapaneseSigns(const QString &letters)
{
    constexpr char Mainland[] = "HZ-GB-2312"; // "GB2312" stands for a later one, with signs of all countries
    return !hasSignsFor(Mainland, letters) && !hasSignsFor("Big5", letters) && mayBeJapanese(letters);
}

constexpr int Japanese = 0x411;

/// "重量" is Chinese and Japanese. In Japanese texts, other words have kana.
static int asianLanguage(AbstractTextStream *text, const QString &letters)
{
    const bool isUnclear = std::all_of(letters.begin(), letters.end(), [](QChar c) { return c.script() == QChar::Script_Han; }) && mayBeJapanese(letters);
    QString others = isUnclear ? lettersLike(s_comingTogether, letters[0]) : QString();
    if (const auto *neighbours = dynamic_cast<ITextsBefore *>(text->GetTextEnv()); isUnclear && neighbours && others.isEmpty())
        others = neighbours->asianLettersAround(text);
    return isUnclear && hasJapaneseSigns(letters + others) ? Japanese : languageOfLetters(letters + others);
}

static bool isJapanese(const QString &letters)
{
    const auto isKana = [](QChar c) { return c.script() == QChar::Script_Hiragana || c.script() == QChar::Script_Katakana; };
    return std::any_of(letters.begin(), letters.end(), isKana) || hasJapaneseSigns(letters);
}

/// Before its first kana a Japanese text may look Chinese. Words that only Chinese writes stay so, and all others with them.
static void followJapanese(AbstractTextStream *text, const TxBeanGCPRange &added, const QString &all)
{
    constexpr ushort AnyHan = 0x4E00;
    const auto asianIn = [](const QString &some) { return lettersLike(some, AnyHan); };
    if (asianIn(all.mid(added.start, added.length)).isEmpty() || !isJapanese(asianIn(all)) || isJapanese(asianIn(all.left(added.start) + all.mid(added.end()))))
        return;
    std::vector<TxBeanGCPRange> chinese;
    TxBeanGCPRange where;
    for (int at = 0; at < all.size(); at = std::max(where.end(), at + 1)) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &where)))
            return;
        const QString signs = asianIn(all.mid(where.start, where.length));
        if (signs.isEmpty() || !localeOfLanguage(int(font->GetPropA(Chp::Language, nullptr))).startsWith("zh"))
            continue;
        if (!mayBeJapanese(signs))
            return;
        chinese.push_back(where);
    }
    zav::KPropertyBagRef japanese(getDefaultTextPropTable());
    japanese.set(Chp::Language, Japanese);
    for (const TxBeanGCPRange &words : chinese)
        text->SetTextProp(words, japanese.get(), TxMerge, 0, 0, nullptr);
}

/// Words in other letters than those of their language are in another one.
static void followLanguages(AbstractTextStream *text, const TxBeanGCPRange &added, const QString &all)
{
    const auto isLetter = [](QChar c) { return c.isLetter(); };
    const int firstLetter = int(std::find_if(all.begin(), all.end(), isLetter) - all.begin()), endOfLetters = int(std::find_if(all.rbegin(), all.rend(), isLetter).base() - all.begin());
    const auto isAlone = [=](const TxBeanGCPRange &part) { return part.start <= firstLetter && part.end() >= endOfLetters; };
    std::optional<int> above;
    const auto before = [&] { return above ? *above : above.emplace(languagesOf(textBefore(text)).now); };
    // Glossaries change their letters in each line, so all of them are read once for each script.
    std::map<int, int> known;
    const auto languageAround = [&](QChar letter) {
        const auto [found, isNew] = known.try_emplace(writingOf(letter));
        if (isNew) {
            const QString alike = lettersLike(all, letter);
            found->second = before() > 0 && isWrittenWith(before(), alike) ? before()
                : found->first < 0                                         ? asianLanguage(text, alike)
                                                                           : guessLanguageOfLetters(alike);
        }
        return found->second;
    };
    int first = added.start; // vowels that are typed as marks go with the letter before them
    while (first > 0 && first < added.end() && all[first].isMark())
        --first;
    for (int at = first; at < added.end(); ++at) {
        if (!all[at].isLetter())
            continue;
        const TxBeanGCPRange words = writingAround(all, at);
        const QString letters = all.mid(at, std::min(words.end(), added.end()) - at), whole = all.mid(words.start, words.length);
        zbase::tv_stdptr<KTextFontBase> font;
        if (!fontAt(text, at, &font))
            return;
        at = words.end() - 1;
        const int stated = int(font->GetPropA(Chp::Language, nullptr)), other = int(font->GetPropA(Chp::AltLanguage, nullptr));
        const int now = stated > 0 ? stated : _zav_GetCurrentLanguage();
        const bool isOwn = isWrittenWith(now, letters) || (__IsCjk(now) && whole[0].script() == QChar::Script_Latin);
        const bool isFirst = isAlone(isOwn ? added : words);
        if (font->GetPropA(Chp::Math, nullptr) || (isOwn ? !isFirst || now != _zav_GetCurrentLanguage() : !hasWords(whole)))
            continue;
        constexpr int English = 0x409;
        const int keyboard = zrt::i18n::localeToLcid(QGuiApplication::inputMethod()->locale().name());
        int language = 0;
        const int around = isOwn ? 0 : languageAround(whole[0]);
        for (const int likely : { isFirst ? before() : 0, isOwn ? now : 0, other, keyboard, around, guessLanguageOfLetters(whole), English }) {
            if (!language && likely > 0 && (isWrittenWith(likely, whole) || (likely == around && mayBeWrittenWith(likely, whole))))
                language = likely;
        }
        if (!language || language == now)
            continue;
        zav::KPropertyBagRef languages(getDefaultTextPropTable());
        languages.set(Chp::Language, language);
        languages.set(Chp::AltLanguage, now);
        text->SetTextProp(words, languages.get(), TxMerge, 0, 0, nullptr);
    }
    followJapanese(text, added, all);
}

/// A new text was taken to go on in the language of those before it, such as another presentation's. Its first words tell whether it does.
static void followFirstWords(AbstractTextStream *text, const TxBeanGCPRange &added, const QString &all)
{
    constexpr int Most = 8, Enough = 2, Longest = 1000; // looking at all of a book for each new line would take minutes
    static const QRegularExpression letters(QStringLiteral("[\\p{L}\\p{M}]+"));
    if (added.length <= 0 || all.size() > Longest || all[added.end() - 1].isLetter())
        return;
    QStringList words;
    for (auto found = letters.globalMatch(all); found.hasNext() && words.size() <= Most;)
        words.append(found.next().captured());
    if (words.size() < Enough || words.size() > Most)
        return;
    // A list of names may have changed the language just before.
    const Languages stated = languagesOf(text), before = languagesOf(textBefore(text));
    const int own = _zav_GetCurrentLanguage(), now = stated.now ? stated.now : own, other = stated.other ? stated.other : before.other;
    if (!other || now == other || (now != own && other != own) || (before.now != now && before.now != other) || !isWrittenWith(other, words.join(QString())))
        return;
    const auto mistakes = [&words](int language) {
        const auto isWrong = [language](const QString &word) { return !SpellChecker::instance()->isRight(word, language, SpellChecker::AtOnce); };
        const bool isKnown = SpellChecker::instance()->hasDictionary(language);
        return isKnown ? int(std::count_if(words.begin(), words.end(), isWrong)) : words.size() / 2; // names are in no dictionary
    };
    if (mistakes(now) < mistakes(other) + Enough)
        return;
    zav::KPropertyBagRef languages(getDefaultTextPropTable());
    languages.set(Chp::Language, other);
    languages.set(Chp::AltLanguage, now);
    text->SetTextProp({ 0, all.size() }, languages.get(), TxMerge, 0, 0, nullptr);
}

static void followLetters(AbstractTextStream *text, const TxBeanGCPRange &added, const QString &gone)
{
    const auto *stored = dynamic_cast<const KTextStreamBase *>(text);
    const QString all = stored ? stored->data().text : text->text(); // a copy for each letter would slow long texts down
    LinesAround lines(text);
    TxBeanGCPRange where;
    for (int at = added.start; at == added.start || at < added.end(); at = std::max(where.end(), at + 1)) {
        const int paragraph = text->LocateParaGCP(at);
        if (FAILED(text->GetCurTextPara(paragraph, nullptr, &where)))
            return;
        const QString own = all.mid(where.start, where.length);
        const int from = std::max(0, added.start - where.start), to = std::min(own.size(), added.end() - where.start);
        followDirection(text, lines, paragraph, where, own, own.left(from) + gone + own.mid(to));
    }
    followLanguages(text, added, all);
    followFirstWords(text, added, all);
}

void txFollowLetters(AbstractTextStream *text, const TxBeanGCPRange &added, const QString &gone)
{
    // In an outline, the lines above are other texts.
    for (const TxPart &part : text->partsOf(added))
        followLetters(part.text, part.range, gone);
}
