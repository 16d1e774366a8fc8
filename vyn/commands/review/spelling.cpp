/*
 * Walks through the texts of the presentation from one spelling mistake to the next, replaces them
 * singly or everywhere, and takes replacements back. KSpellingCheckingIterator keeps where it
 * began, where it stands and the mistake it found; next() sets these, and change(), changeAll()
 * and undo() continue from them. People may edit between two calls, so the texts are gathered anew
 * each time and stored places are tested before use. Other functions find and replace the word at
 * the caret, name languages and collect the texts to mark. Replacements run inside
 * selection::change(), which gives each a step to undo.
 */
#include "vyn/commands/review/spelling.h"

#include "core/app/dialog/text_dialogs.h"
#include "core/layer/command_ids.h"
#include "core/markup/languages.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "core/store/transaction.h"
#include "core/text/spelling/language_guess.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_stream_face.h"
#include "core/text/written_language.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/text/find_text.h"

#include <QCoreApplication>
#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <set>

static const NamedText kReplace { "Replace" };
static const NamedText kClear { "Clear" };

// ---- Through the presentation ----

static std::vector<drawing::AbstractTextFrame *> allTexts()
{
    IPresentation *presentation = selection::presentation();
    return presentation ? textsOf(presentation) : std::vector<drawing::AbstractTextFrame *>();
}

/// Where the user works: at the caret, else at the first text of the page. Nothing without any text.
static std::optional<TextPiece> placeOfUser(const std::vector<drawing::AbstractTextFrame *> &texts)
{
    const TxPart edited = selection::editedPart();
    drawing::AbstractTextFrame *frame = edited.text ? edited.text->GetTextFrame() : nullptr;
    if (texts.empty())
        return {};
    // The edited text counts only if it belongs to the presentation's texts; otherwise the walk
    // begins at the first text from the current slide on.
    if (std::find(texts.begin(), texts.end(), frame) != texts.end())
        return wholeText(frame).part({ edited.range.start, 0 });
    return wholeText(firstTextFrom(texts, selection::slide().get())).part({ 0, 0 });
}

bool KSpellingCheckingIterator::next()
{
    const std::vector<drawing::AbstractTextFrame *> texts = allTexts();
    // Gives the size of the list for a place that is unset, dead or no longer in the presentation.
    // isAlive() has to come before frame(), which is of use only while the text exists.
    const auto indexOf = [&texts](const std::optional<TextPiece> &piece) {
        const auto found = piece && piece->isAlive() ? std::find(texts.begin(), texts.end(), piece->frame()) : texts.end();
        return size_t(found - texts.begin());
    };
    m_mistake = {};
    // Without a valid beginning there is no telling when the round is complete, so everything
    // starts over from where the user is now.
    if (indexOf(m_first) == texts.size()) {
        m_first = placeOfUser(texts);
        m_here.reset();
        m_isRound = false;
    }
    if (!m_first)
        return false;
    const size_t first = indexOf(m_first), here = indexOf(m_here);
    size_t at = here < texts.size() ? here : first;
    // Goes on behind the last place: after a mistake at 10 with 4 characters, from 14. If that
    // place is gone, it goes on from the beginning of the walk.
    int position = here < texts.size() ? m_here->start() + m_here->length() : m_first->start();
    // Later texts are searched from 0, and m_isRound turns true on coming back to the first text.
    // With three texts and a start at character 20 of text 1, the order is text 1 from there, text
    // 2, text 0, then text 1 again for the part before 20. The index moves on before m_isRound is
    // compared with it, so the order of these expressions matters.
    for (;; at = (at + 1) % texts.size(), position = 0, m_isRound = m_isRound || at == first) {
        const bool isLast = m_isRound && at == first;
        // The word that the caret stands in counts from its start.
        AbstractTextStream *text = texts[at]->textstream();
        const auto found = SpellChecker::instance()->mistakesIn(text, SpellChecker::Wait, { position + 1, text->GetLength() }, 1);
        // On the last pass a mistake ending behind the start was already met on the first. With
        // the start at 20, one from 15 to 19 is still reported, one from 18 to 23 isn't.
        if (!found.isEmpty() && !(isLast && found[0].range.end() > m_first->start())) {
            m_mistake = found[0];
            m_here = wholeText(texts[at]).part(m_mistake.range);
            showFoundText({ texts[at], m_mistake.range });
            return true;
        }
        if (isLast)
            return false;
    }
}

bool KSpellingCheckingIterator::isCurrent() const
{
    const std::vector<drawing::AbstractTextFrame *> texts = allTexts();
    // The word itself is compared, too, since people may have typed over it while the place stayed
    // alive.
    return m_here && m_here->isAlive() && std::find(texts.begin(), texts.end(), m_here->frame()) != texts.end() && m_here->text() == m_mistake.word;
}

// Start and mistakes are given relative to the paragraph. In a paragraph that begins at 40, a
// mistake at 46 is reported at 6. Needs a place found by next().
QString KSpellingCheckingIterator::paragraph(int *start, QVector<SpellChecker::Mistake> *mistakes) const
{
    const QString all = m_here->stream()->text();
    // The search runs backwards from the character before the word. At position 0 it would be
    // handed -1, which Qt takes as the last character, so it is held at 0. Without an earlier mark
    // the result is -1 + 1, the start of the text.
    const int from = m_here->start(), begin = all.lastIndexOf(QChar(TxParagraphMark), qMax(0, from - 1)) + 1;
    const int end = all.indexOf(QChar(TxParagraphMark), begin);
    *start = from - begin;
    for (SpellChecker::Mistake mistake : SpellChecker::instance()->mistakesIn(m_here->stream(), SpellChecker::AtOnce, { begin, end - begin })) {
        mistake.range.start -= begin;
        mistakes->append(mistake);
    }
    return all.mid(begin, end - begin);
}

HRESULT KSpellingCheckingIterator::change(const QString &text)
{
    if (!isCurrent())
        return E_FAIL;
    // Kept before the replacement, because m_here refers to text that is about to change.
    const int start = m_here->start();
    const HRESULT hr = selection::change(text.isEmpty() ? kClear : kReplace, [&] { return replaceText({ m_here->frame(), m_here->where() }, text); });
    if (hr == S_OK)
        noteChange(wholeText(m_here->frame()).part({ start, 0 }));
    // The place now covers the new text, so next() goes on behind it and doesn't check it again.
    // If "teh" at 10 becomes "their", the search continues at 15.
    if (SUCCEEDED(hr))
        m_here = wholeText(m_here->frame()).part({ start, text.size() });
    return hr;
}

int KSpellingCheckingIterator::changeAll(const QString &text)
{
    const QString word = m_mistake.word;
    int count = 0;
    // Going through all texts can take long, so people may break it off between texts. Then
    // goOnChanging() is false, the step ends with E_ABORT and the caller gets 0.
    const LongCommand breaks(KVApplication::getInstance()->activePresentation());
    const HRESULT hr = selection::change(kReplace, [&] {
        const BreaksAllowed betweenWords(true);
        for (drawing::AbstractTextFrame *frame : allTexts()) {
            // The places of one text are collected first and handed over together, since each
            // replacement of another length shifts those behind it.
            std::vector<TxBeanGCPRange> places;
            for (const SpellChecker::Mistake &mistake : SpellChecker::instance()->mistakesIn(frame->textstream(), SpellChecker::Wait)) {
                if (mistake.word == word)
                    places.push_back(mistake.range);
            }
            const int changed = goOnChanging() ? replaceEach(frame, places, [&text](const TxBeanGCPRange &) { return text; }) : -1;
            if (changed < 0)
                return E_ABORT;
            count += changed;
        }
        return count ? S_OK : S_FALSE;
    });
    if (FAILED(hr))
        return 0;
    if (count && m_here && m_here->isAlive())
        noteChange(wholeText(m_here->frame()).part({ m_mistake.range.start, 0 }));
    return count;
}

// Called after the change, so the stored undo count already includes it. canUndo() compares
// against exactly this number.
void KSpellingCheckingIterator::noteChange(const TextPiece &place)
{
    if (IKTextTransactionTool *history = selection::transactionTool())
        m_changes.push_back({ place, m_isRound, history->GetUndoCount() });
}

bool KSpellingCheckingIterator::canUndo() const
{
    IKTextTransactionTool *history = selection::transactionTool();
    // If the count was 7 after the replacement and people typed something since, it is 8 and undo
    // is refused, as it would take back their typing instead. Once they have undone that, it is 7
    // again and undo is possible.
    return history && !m_changes.empty() && history->GetUndoCount() == m_changes.back().steps;
}

bool KSpellingCheckingIterator::undo()
{
    if (!canUndo() || FAILED(selection::transactionTool()->Undo(0, 1)))
        return false;
    // The stored place is empty and lies at the start of the word, so next() finds the mistake
    // that has just come back. m_isRound returns with it, or the walk could end too early.
    m_here = m_changes.back().place;
    m_isRound = m_changes.back().isRound;
    m_changes.pop_back();
    return next();
}

/// Words in letters that their language doesn't have: pasted text often keeps the language of what was there.
static QString wordsOfOthers(const QString &text, int language)
{
    constexpr int Shortest = 3; // single signs stand in formulas
    static const QRegularExpression noWord(QStringLiteral("\\P{L}+"));
    const int own = language > 0 ? language : _zav_GetCurrentLanguage();
    QStringList words = text.split(noWord, Qt::SkipEmptyParts);
    // Short words count as own. In an English text "H2O Привет" splits into H, O and Привет; the
    // single letters are dropped and only the Cyrillic word is left for guessing the language.
    const auto isOwn = [own](const QString &word) { return word.size() < Shortest || isWrittenWith(own, word); };
    words.erase(std::remove_if(words.begin(), words.end(), isOwn), words.end());
    return words.join(QLatin1Char(' '));
}

QStringList KSpellingCheckingIterator::uncheckedLanguages()
{
    std::set<int> languages;
    for (drawing::AbstractTextFrame *frame : allTexts()) {
        AbstractTextStream *text = frame->textstream();
        for (int span = 0; span < text->GetSpanCount(); ++span) {
            zbase::tv_stdptr<IKTextFont> font;
            TxBeanGCPRange run;
            if (FAILED(text->GetTextFontByIndex(span, 1, font.put(), &run)) || !font)
                continue;
            const int language = int(font->GetPropA(Chp::Language, nullptr));
            languages.insert(language);
            // Text marked as one language may contain words of another, so both the marked
            // language and the guessed one are looked up. A guess of 0 adds nothing.
            const QString others = wordsOfOthers(text->text(run.start, run.length), language);
            if (const int guess = others.isEmpty() ? 0 : guessLanguage(others))
                languages.insert(guess);
        }
    }
    QStringList names;
    for (int language : languages) {
        language = language > 0 ? language : _zav_GetCurrentLanguage();
        // Nobody spells Chinese or Japanese wrongly, and no system has dictionaries for that.
        const int primary = language & 0x3FF;
        const bool isSpelled = primary != 0x04 && primary != 0x11;
        if (isSpelled && !SpellChecker::instance()->hasDictionary(language))
            names.append(textLanguageName(language));
    }
    // Different numbers can lead to the same name, for instance 0 and the current language that
    // stands in for it.
    names.removeDuplicates();
    return names;
}

TextTarget textsToMark(IUnknown *text, bool forChange)
{
    const TextTarget selected = textsToFormat(text, forChange);
    if (!selected.isEmpty())
        return selected;
    std::vector<TextPiece> pieces;
    // Without any selected text, all texts on the selected slides are meant.
    for (ISlide *slide : selection::slides()) {
        for (drawing::AbstractTextFrame *frame : textsOf(slide, EmptyTexts::Too)) // somebody will write there
            pieces.push_back(wholeText(frame));
    }
    return TextTarget(std::move(pieces));
}

QString textLanguageName(int language)
{
    const QString tag = dml::languageTag(language > 0 ? language : _zav_GetCurrentLanguage());
    // QLocale is given the tag with underscores, "pt_BR" for "pt-BR". A language it doesn't know
    // becomes the C locale, and then the bare tag is returned. Otherwise "pt-BR" reads "Portuguese
    // (Brazil)" and "fr" just "French", each part translated if possible.
    const QLocale locale(QString(tag).replace(QLatin1Char('-'), QLatin1Char('_')));
    if (locale.language() == QLocale::C)
        return tag;
    const auto translated = [](const QString &name) { return QCoreApplication::translate("TextLanguage", name.toUtf8().constData()); };
    const QString name = translated(QLocale::languageToString(locale.language()));
    return tag.contains(QLatin1Char('-')) ? QStringLiteral("%1 (%2)").arg(name, translated(QLocale::countryToString(locale.country()))) : name;
}

// ---- At the caret ----

SpellChecker::Mistake mistakeAtCaret()
{
    const auto [text, selected] = selection::editedPart();
    if (!text)
        return {};
    const SpellChecker::Mistake mistake = SpellChecker::instance()->mistakeAt(text, selected.start);
    // A selection has to match the mistake exactly. Otherwise a replacement would change other
    // characters than the selected ones.
    return selected.length && selected != mistake.range ? SpellChecker::Mistake() : mistake;
}

SpellChecker::Mistake wordAtCaret()
{
    auto [text, word] = selection::editedPart();
    if (!text)
        return {};
    const QString all = text->text();
    const auto isLetter = [&all](int at) { return at >= 0 && at < all.size() && (all[at].isLetterOrNumber() || all[at].isMark()); };
    const auto isInside = [&](int at) {
        // An apostrophe, straight or curly, belongs to a word only between two letters: "don't" is
        // one word, while the last sign of "dogs'" stays outside.
        const bool isApostrophe = at > 0 && at < all.size() && (all[at] == QLatin1Char('\'') || all[at] == QChar(0x2019));
        return isLetter(at) || (isApostrophe && isLetter(at - 1) && isLetter(at + 1));
    };
    int end = word.end();
    // Only a bare caret is widened to the word around it, in both directions. A selection is taken
    // as it is, even if it covers several words.
    if (!word.length) {
        while (isInside(word.start - 1))
            --word.start;
        while (isInside(end))
            ++end;
    }
    // The spaces around a selected word stay.
    while (word.start < end && all[word.start].isSpace())
        ++word.start;
    while (word.start < end && all[end - 1].isSpace())
        --end;
    word.length = end - word.start;
    zbase::tv_stdptr<IKTextFont> font;
    // Nothing is left when the caret touches no word or only spaces were selected. The language is
    // that of the word's first character.
    if (!word.length || FAILED(text->GetTextFontByIndex(text->LocateSpanGCP(word.start), 1, font.put(), nullptr)))
        return {};
    return { word, all.mid(word.start, word.length), int(font->GetPropA(Chp::Language, nullptr)) };
}

static HRESULT replaceAtCaret(const SpellChecker::Mistake &mistake, const QString &text)
{
    // An empty word also stands for no text being edited, so the text pointer used next is there.
    if (mistake.word.isEmpty())
        return E_FAIL;
    drawing::AbstractTextFrame *frame = selection::editedPart().text->GetTextFrame();
    const HRESULT hr = selection::change(kReplace, [&] { return replaceText({ frame, mistake.range }, text); });
    // The caret goes behind the new text: a word at 5 replaced by four characters leaves it at 9.
    if (SUCCEEDED(hr))
        showFoundText({ frame, { mistake.range.start + text.size(), 0 } });
    return hr;
}

HRESULT replaceMistakeAtCaret(const QString &text) { return replaceAtCaret(mistakeAtCaret(), text); }
HRESULT replaceWordAtCaret(const QString &text) { return replaceAtCaret(wordAtCaret(), text); }

// ---- The commands ----

namespace {

class KCommand_CheckSpelling final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The spelling dialog is modeless, so the command returns while people go on with it. The
        // other name registered below opens the thesaurus through runDialog() instead.
        if (call.id == CmdCheckSpelling)
            return KVApplication::getInstance()->modelessDialogs().showSpellingDialog();
        return runDialog(ThesaurusDialog, nullptr) ? S_OK : E_FAIL;
    }
};

}

static KCommand_CheckSpelling check({ "CheckSpelling", "OpenThesaurus" }, NeedsChange);
