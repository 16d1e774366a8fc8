#include "vyn/commands/review/spelling.h"

#include "core/layer/command_ids.h"
#include "core/markup/languages.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_stream_face.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/edit/find.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QLocale>

#include <set>

static const NamedText kReplace { "vyn_vynuil", "Replace", "VyREPLEASE" };
static const NamedText kClear { "vyn_vynuil", "Clear", "VyCLEAR" };

// ---- Through the presentation ----

SpellingWalk::SpellingWalk()
{
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return;
    m_texts = textsOf(presentation);
    const TxPart edited = selection::editedPart();
    const auto page = selection::slide();
    auto first = std::find_if(m_texts.begin(), m_texts.end(), [&](drawing::AbstractTextFrame *text) {
        return edited.text ? text == edited.text->GetTextFrame() : getSlideBase(text) == page.get();
    });
    if (first == m_texts.end())
        first = m_texts.begin();
    else if (edited.text)
        m_end = m_position = edited.range.start;
    std::rotate(m_texts.begin(), first, m_texts.end());
    if (!m_texts.empty())
        m_texts.push_back(m_texts.front());
}

bool SpellingWalk::next()
{
    for (; m_text < m_texts.size(); ++m_text, m_position = 0) {
        const bool isLast = m_text + 1 == m_texts.size();
        for (const SpellChecker::Mistake &mistake :
            SpellChecker::instance()->mistakesIn(m_texts[m_text]->textstream(), SpellChecker::Wait)) {
            // The word that the caret stands in counts from its start.
            if (mistake.range.end() <= m_position || (isLast && mistake.range.end() > m_end))
                continue;
            m_mistake = mistake;
            m_position = mistake.range.end();
            showFoundText({ m_texts[m_text], mistake.range });
            return true;
        }
    }
    m_mistake = {};
    return false;
}

QString SpellingWalk::paragraph(int *start, QVector<SpellChecker::Mistake> *mistakes) const
{
    AbstractTextStream *text = m_texts[m_text]->textstream();
    const QString all = text->text();
    const int begin = all.lastIndexOf(QChar(TxParagraphMark), qMax(0, m_mistake.range.start - 1)) + 1;
    const int end = all.indexOf(QChar(TxParagraphMark), begin);
    *start = m_mistake.range.start - begin;
    for (SpellChecker::Mistake mistake : SpellChecker::instance()->mistakesIn(text, SpellChecker::Wait)) {
        if (mistake.range.start < begin || mistake.range.start >= end)
            continue;
        mistake.range.start -= begin;
        mistakes->append(mistake);
    }
    return all.mid(begin, end - begin);
}

HRESULT SpellingWalk::change(const QString &text)
{
    KTransToolGuard step(selection::transactionTool(), (text.isEmpty() ? kClear : kReplace));
    const HRESULT hr = replaceText({ m_texts[m_text], m_mistake.range }, text);
    step.done = SUCCEEDED(hr);
    if (FAILED(hr))
        return hr;
    const int longer = text.size() - m_mistake.range.length;
    m_position += longer;
    if (m_texts[m_text] == m_texts.front() && m_mistake.range.start < m_end)
        m_end += longer;
    return hr;
}

int SpellingWalk::changeAll(const QString &text)
{
    const QString word = m_mistake.word;
    int count = 0;
    KTransToolGuard step(selection::transactionTool(), kReplace);
    for (size_t i = 0; i + 1 < m_texts.size(); ++i) {
        const auto mistakes = SpellChecker::instance()->mistakesIn(m_texts[i]->textstream(), SpellChecker::Wait);
        // The last one first, so that the others stay where they are.
        for (auto mistake = mistakes.rbegin(); mistake != mistakes.rend(); ++mistake) {
            if (mistake->word != word || FAILED(replaceText({ m_texts[i], mistake->range }, text)))
                continue;
            ++count;
            const int longer = text.size() - mistake->range.length;
            if (m_texts[i] == m_texts[m_text] && mistake->range.start < m_position)
                m_position += longer;
            if (i == 0 && mistake->range.start < m_end)
                m_end += longer;
        }
    }
    step.done = count > 0;
    return count;
}

QStringList SpellingWalk::uncheckedLanguages() const
{
    std::set<int> languages;
    for (drawing::AbstractTextFrame *frame : m_texts) {
        AbstractTextStream *text = frame->textstream();
        for (int span = 0; span < text->GetSpanCount(); ++span) {
            zbase::tv_stdptr<IKTextFont> font;
            if (SUCCEEDED(text->GetTextFontByIndex(span, 1, font.put(), nullptr)) && font)
                languages.insert(int(font->GetPropA(Chp::Language, nullptr)));
        }
    }
    QStringList names;
    for (const int language : languages) {
        if (!SpellChecker::instance()->hasDictionary(language))
            names.append(textLanguageName(language));
    }
    names.removeDuplicates();
    return names;
}

QString textLanguageName(int language)
{
    const QString tag = dml::languageTag(language > 0 ? language : _zav_GetCurrentLanguage());
    const QLocale locale(QString(tag).replace(QLatin1Char('-'), QLatin1Char('_')));
    if (locale.language() == QLocale::C)
        return tag;
    const QString name = QLocale::languageToString(locale.language());
    return tag.contains(QLatin1Char('-')) ? QStringLiteral("%1 (%2)").arg(name, QLocale::countryToString(locale.country())) : name;
}

// ---- At the caret ----

SpellChecker::Mistake mistakeAtCaret()
{
    const auto [text, selected] = selection::editedPart();
    if (!text)
        return {};
    const SpellChecker::Mistake mistake = SpellChecker::instance()->mistakeAt(text, selected.start);
    return selected.length && selected != mistake.range ? SpellChecker::Mistake() : mistake;
}

SpellChecker::Mistake wordAtCaret()
{
    auto [text, word] = selection::editedPart();
    if (!text)
        return {};
    const QString all = text->text();
    const auto isLetter = [&all](int at) { return at >= 0 && at < all.size() && (all[at].isLetterOrNumber() || all[at].isMark()); };
    if (!word.length) {
        int end = word.start;
        while (isLetter(word.start - 1))
            --word.start;
        while (isLetter(end))
            ++end;
        word.length = end - word.start;
    }
    zbase::tv_stdptr<IKTextFont> font;
    if (!word.length || FAILED(text->GetTextFontByIndex(text->LocateSpanGCP(word.start), 1, font.put(), nullptr)))
        return {};
    return { word, all.mid(word.start, word.length), int(font->GetPropA(Chp::Language, nullptr)) };
}

static HRESULT replaceAtCaret(const SpellChecker::Mistake &mistake, const QString &text)
{
    if (mistake.word.isEmpty() || isActiveDocumentReadOnly())
        return E_FAIL;
    drawing::AbstractTextFrame *frame = selection::editedPart().text->GetTextFrame();
    KTransToolGuard step(selection::transactionTool(), kReplace);
    const HRESULT hr = replaceText({ frame, mistake.range }, text);
    step.done = SUCCEEDED(hr);
    if (SUCCEEDED(hr))
        showFoundText({ frame, { mistake.range.start + text.size(), 0 } });
    return hr;
}

HRESULT replaceMistakeAtCaret(const QString &text) { return replaceAtCaret(mistakeAtCaret(), text); }
HRESULT replaceWordAtCaret(const QString &text) { return replaceAtCaret(wordAtCaret(), text); }

// ---- The commands ----

namespace {

class KCommand_CheckSpelling final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        return runDialog(id == CmdOpenThesaurus ? ThesaurusDialog : SpellingDialog, nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setVisible(true);
        item->setEnabled(selection::presentation() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows spellingCommands()
{
    static KCommand_CheckSpelling check;
    return { { CommandRow::Document, CmdCheckSpelling, { StateEnabled, StateVisible }, &check },
        { CommandRow::Document, CmdOpenThesaurus, { StateEnabled, StateVisible }, &check } };
}
