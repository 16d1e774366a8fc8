/*
 * Writes what an input method composes straight into the edited text, inside an open transaction.
 * handleIme passes the events to m_composition; onComposition opens the transaction, replaces the
 * stretch of m_length characters at m_start with each change, and ends in accept, which commits,
 * or in cancel, which rolls back. m_tool is set only in between and is what isOpen reads. The
 * other pane methods tell an input method about the paragraph at the caret and its font, and let
 * it select there.
 */
#include "vyn/application/windows/panes/ime_composition.h"

#include "core/base/units.h"
#include "core/layer/application.h"
#include "core/layer/view.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/store/transaction.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/text_edit.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/view/controls/document_control.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QScopedValueRollback>

#include <algorithm>

HRESULT KVPane::handleIme(ULONG code, ZVALUE, ZVALUE flags)
{
    zbase::tv_stdptr<IKSettings> settings;
    if (GetApplication())
        GetApplication()->queryService(iidOf<IKSettings>(), settings.putVoid());
    // Without settings, composing in place is on.
    const bool inPlace = !settings || settings->number(Setting::IMEComposition);
    if (code == ImeComposition && inPlace && m_control && GetIme())
        return m_composition->onComposition(m_control, GetIme(), int(flags));
    // After an accepted text this has nothing left to roll back. The event still counts as not
    // handled.
    if (code == ImeEnd)
        m_composition->cancel();
    return NotHandled;
}

// Goes down to the innermost active control. That one counts only if it is a text frame and has a
// selection already, as none is made for the question.
drawing::TextFrameControl *editedText(AbstractLayerControl *control)
{
    while (AbstractLayerControl *inner = control->getActiveSubLayerCtrl())
        control = inner;
    auto *text = dynamic_cast<drawing::TextFrameControl *>(control);
    return text && text->getTextSelection(false) ? text : nullptr;
}

void putCaret(drawing::TextFrameControl *text, int position)
{
    drawing::TextSelection *selection = text->getTextSelection(false);
    selection->setTextRange(position, position);
    selection->setTextSelectionType(TxSelCaret);
    if (const auto editor = zbase::queryInterface<IKTextEditEx>(text->getFilterHelper()))
        editor->OnSelectionMoved();
}

HRESULT KVPane::GetEditedParagraph(QString *text, int *anchor, int *cursor)
{
    const drawing::TextFrameControl *edited = m_control ? editedText(m_control) : nullptr;
    if (!edited)
        return E_FAIL;
    const drawing::TextSelection *selection = edited->getTextSelection(false);
    AbstractTextStream *stream = edited->textFrame()->ensureTextStream();
    zbase::tv_stdptr<IKTextPara> para;
    TxBeanGCPRange where;
    const HRESULT found =
        stream->GetTextParaByIndex(stream->LocateParaGCP(selection->getInsertion()), 1, para.put(), &where);
    zbase::tv_stdptr<IKTextRange> range;
    // The last character of a paragraph is its end mark, which isn't part of the answer.
    int length = where.length - 1;
    if (FAILED(found) || FAILED(edited->getTextRange()->GetRange(where.start, length, range.put())))
        return E_FAIL;
    text->resize(length);
    range->GetText(reinterpret_cast<WCHAR *>(text->data()), length);
    text->truncate(length);
    *anchor = qBound(0, selection->getRef() - where.start, length);
    *cursor = qBound(0, selection->getInsertion() - where.start, length);
    // Input methods mean the text around what they compose.
    if (m_composition->isOpen()) {
        *anchor = *cursor = qBound(0, m_composition->start() - where.start, length);
        // With "a" written and two more characters composed after it, start is 1 and length 2: the
        // text becomes "a" and both positions are 1.
        text->remove(*cursor, m_composition->length());
    }
    return S_OK;
}

HRESULT KVPane::SelectInParagraph(int start, int length)
{
    const drawing::TextFrameControl *edited = m_control ? editedText(m_control) : nullptr;
    if (!edited)
        return E_FAIL;
    drawing::TextSelection *selection = edited->getTextSelection(false);
    AbstractTextStream *stream = edited->textFrame()->ensureTextStream();
    zbase::tv_stdptr<IKTextPara> para;
    TxBeanGCPRange where;
    const HRESULT hr = stream->GetTextParaByIndex(stream->LocateParaGCP(selection->getInsertion()), 1, para.put(), &where);
    // Keeps the range inside the paragraph and before its end mark: with three letters and the
    // mark, start 1 and length 9 select from 1 to 3.
    const int from = qBound(0, start, where.length - 1), to = qBound(from, start + length, where.length - 1);
    if (SUCCEEDED(hr))
        selection->setTextRange(where.start + from, where.start + to);
    return hr;
}

HRESULT KVPane::GetTypingFont(QFont *font)
{
    constexpr double Dpi = 96;
    const drawing::TextFrameControl *edited = m_control ? editedText(m_control) : nullptr;
    zbase::tv_stdptr<IKTextFont> format;
    if (!edited || FAILED(edited->getTextRange()->GetTextFont(format.put(), 1)) || !format)
        return E_FAIL;
    int size = 360, bold = 0, italic = 0;
    float zoom = 100;
    zbase::tv_bstr name;
    format->GetSize(&size);
    format->GetBold(&bold);
    format->GetItalic(&italic);
    format->GetName(name.put(), IKTextFont::Asian);
    GetZoom(&zoom);
    *font = QFont(name.toQString());
    // From twips to pixels at 96 dpi, then by the zoom: 360 twips are a quarter of an inch, so 24
    // pixels at 100 % and 48 at 200 %.
    font->setPixelSize(qMax(1, qRound(size / TwipsPerInch * Dpi * double(zoom) / 100)));
    font->setBold(bold);
    font->setItalic(italic);
    return S_OK;
}

// Asks twice: first without a buffer for the size, then for the bytes themselves.
static QByteArray bytesOf(IIme *ime, IIme::Composition part)
{
    int size = 0;
    ime->getCompositionString(part, nullptr, 0, &size);
    QByteArray bytes(size, 0);
    ime->getCompositionString(part, bytes.data(), size, nullptr);
    return bytes;
}

static QString textOf(IIme *ime, IIme::Composition part)
{
    const QByteArray bytes = bytesOf(ime, part);
    // The bytes are UTF-16, two to a unit.
    return QString(reinterpret_cast<const QChar *>(bytes.constData()), bytes.size() / 2);
}

/// Composing begins to write wherever a typed letter does: in a selected shape or cell, or in an empty title.
static drawing::TextFrameControl *beginWriting(AbstractLayerControl *document)
{
    constexpr ULONG halfACharacter = 0xDC00; // opens the text like any other and leaves nothing there
    document->onWideChar(halfACharacter);
    return editedText(document);
}

KImeComposition::KImeComposition(KVPane *pane)
    : m_pane(pane)
{
}

HRESULT KImeComposition::onComposition(AbstractLayerControl *document, IIme *ime, int flags)
{
    // While this is set, keep leaves the composition alone, so changes made by composing itself
    // don't end it. The old value returns on every way out of compose.
    const QScopedValueRollback<bool> composing(m_isComposing, true);
    return compose(document, ime, flags);
}

HRESULT KImeComposition::compose(AbstractLayerControl *document, IIme *ime, int flags)
{
    drawing::TextFrameControl *text = editedText(document);
    // Only text that isn't blank opens a shape for writing; a composition that begins with a space
    // leaves the selected shape as it is.
    if (!text && !isOpen() && flags & IIme::CompositionText && !textOf(ime, IIme::CompositionText).trimmed().isEmpty()
        && document->canEdit())
        text = beginWriting(document);
    // The caret has gone to another text, or to none. What was composed in the old one is rolled
    // back before the new one is looked at.
    if (isOpen() && text != m_text)
        cancel();
    if (!text || !document->canEdit() || text->needLockTextBoxByKeyBoard())
        return NotHandled;
    if (flags & IIme::CompositionResult) {
        // A result without a composition before it isn't taken here, and so arrives as single
        // characters.
        if (!isOpen())
            return NotHandled;
        accept(textOf(ime, IIme::CompositionResult));
        return 1;
    }
    const QString composed = textOf(ime, IIme::CompositionText);
    // A blank alone is none: some methods begin with it.
    if (!isOpen() && (composed.isEmpty() || composed == QLatin1String(" ")))
        return 1;
    if (!isOpen())
        open(text);
    // open gives up without a sign when there is no transaction tool or the transaction doesn't
    // start.
    if (!isOpen())
        return NotHandled;
    replace(composed, m_composing.get());
    if (flags & IIme::CompositionAttributes)
        markConverted(bytesOf(ime, IIme::CompositionAttributes));
    // Without word from the input method the caret stands behind the composed text. Its answer is
    // kept within that text.
    int cursor = m_length;
    if (flags & IIme::CompositionCursor)
        ime->getCompositionString(IIme::CompositionCursor, &cursor, sizeof cursor, nullptr);
    putCaret(m_text, m_start + qBound(0, cursor, m_length));
    ime->refresh();
    return 1;
}

void KImeComposition::open(drawing::TextFrameControl *text)
{
    IKTransactionTool *tool = text->getTransactionTool();
    text->textFrame()->SyncBeforeStartTrans();
    if (!tool || FAILED(tool->StartTrans(1)))
        return;
    // Set only once the transaction runs, since isOpen goes by m_tool.
    m_text = text;
    m_tool = tool;
    // The composition starts out as long as the selection, so the first replace writes over what
    // was selected.
    const TxBeanGCPRange old = text->textFrame()->textstream()->integralRange(text->getTextSelection(false)->range());
    m_start = old.start;
    m_length = old.length;
    text->getTextRange()->GetTextFont(m_font.put(), 1);
    // Asked for a second time to get an object of its own: the underline goes into m_composing,
    // while accept writes with m_font.
    text->getTextRange()->GetTextFont(m_composing.put(), 1);
    if (m_composing)
        m_composing->SetUnderline(1);
}

/// Korean syllables are composed one by one, and are no more a step each than letters are.
bool KImeComposition::goesOn(const QString &text)
{
    const bool isSyllable = text.size() == 1 && text[0].script() == QChar::Script_Hangul;
    // Remembers the place behind this syllable and takes out the one before. A syllable at 5
    // leaves 6; the next one goes on if it starts at 6, or at 7 with a blank between them. Any
    // other text clears the memory.
    const auto [before, place] = std::exchange(m_syllable, isSyllable ? std::pair(m_text, m_start + 1) : std::pair<drawing::TextFrameControl *, int>());
    return isSyllable && before == m_text && place <= m_start && m_text->textFrame()->textstream()->text(place, m_start - place).trimmed().isEmpty();
}

void KImeComposition::accept(const QString &text)
{
    replace(text, m_font.get());
    tellLanguages(text);
    // The step remembers the selection: text that redoing brings back isn't selected.
    const int end = m_start + m_length;
    m_text->getTextSelection(false)->setTextRange(end, end);
    m_text->textFrame()->SyncBeforeCommitTrans();
    // m_tool is emptied before the commit, so whoever is called by it finds no composition open.
    // goesOn still needs m_text and m_start, which stay.
    std::exchange(m_tool, nullptr)->CommitTrans(NamedText("Typing").characters(), goesOn(text) ? CommitMerge : CommitStep, 0);
    putCaret(m_text, m_start + m_length);
}

void KImeComposition::keep()
{
    // Something other than composing has happened, so the next syllable starts a step of its own.
    if (!m_isComposing)
        m_syllable = {};
    if (m_isComposing || !isOpen())
        return;
    QInputMethod *method = QGuiApplication::inputMethod();
    method->commit();
    // The commit may have come back through accept, and then all is done.
    if (!isOpen())
        return;
    // Some methods don't answer.
    const drawing::TextFrameControl *text = m_pane->documentControl() ? editedText(m_pane->documentControl()) : nullptr;
    if (text == m_text)
        accept(QString(m_composed));
    // After accept this only forgets m_text; if the caret is elsewhere, it rolls the composition
    // back.
    cancel();
    method->reset();
}

void KImeComposition::replace(const QString &text, IKTextFont *font)
{
    drawing::TextSelection *selection = m_text->getTextSelection(false);
    // Covers what the last call wrote. When one letter at 1 grows to two, the range 1 to 2 is
    // replaced and m_length becomes 2 for the next time.
    selection->setTextRange(m_start, m_start + m_length);
    const TxUserEdit typing(m_text->textFrame()->textstream(), true);
    if (text.isEmpty())
        selection->DeleteText(0);
    else
        selection->InsertText(wstr(text), text.size(), font);
    m_length = text.size();
    m_composed = text;
    if (auto *visual = static_cast<drawing::AbstractTextframeVisual *>(m_text->getVisual()))
        visual->autoFit(0);
}

template <class Change> void KImeComposition::format(int start, int length, Change &&change)
{
    drawing::TextSelection *selection = m_text->getTextSelection(false);
    selection->setTextRange(m_start + start, m_start + start + length);
    zbase::tv_stdptr<IKTextFont> own, font;
    // Changes a duplicate, not the font that the text handed out. The selection stays on the
    // stretch, so callers set it again afterwards.
    if (FAILED(m_text->getTextRange()->GetTextFont(own.put(), 1)) || !own || FAILED(own->GetDuplicate(font.put())))
        return;
    change(font.get());
    selection->SetTextFont(font.get(), 0, 0, 1);
}

/// The part that people choose a writing for stands out from what is only typed.
void KImeComposition::markConverted(const QByteArray &attributes)
{
    // One attribute byte belongs to each character. If the target ones are at 2 and 3, two
    // characters from 2 get the heavy line; without any, first is -1 and nothing happens.
    const int first = attributes.indexOf(char(IIme::TargetConverted)), last = attributes.lastIndexOf(char(IIme::TargetConverted));
    if (first >= 0 && last < m_length)
        format(first, last - first + 1, [](IKTextFont *font) { font->SetUnderlineType(TxUnderlineHeavy); });
}

/// Signs that several languages share are in the one that is typed now, as far as the method tells it. Letters say the rest.
void KImeComposition::tellLanguages(const QString &text)
{
    // Half of a surrogate pair has no script of its own here and counts as Asian, so pairs aren't
    // torn apart.
    const auto isAsian = [&](int i) { return TxFonts::scriptOf(text[i].unicode()) == TxFonts::Asian || text[i].isSurrogate(); };
    int language = 0;
    const bool isTold = __IsCjk(zrt::i18n::localeToLcid(QGuiApplication::inputMethod()->locale().name())) && SUCCEEDED(_TxGetCurrentInputLangID(&language, 1, 0));
    // Goes from run to run, with marks staying in the run before them. A Latin letter, two signs
    // and another letter give 0 to 1, 1 to 3 and 3 to 4, and only the middle run is given the
    // language.
    for (int start = 0, end = 0; isTold && start < text.size(); start = end) {
        while (end < text.size() && (isAsian(end) == isAsian(start) || text[end].isMark()))
            ++end;
        if (!isAsian(start))
            continue;
        format(start, end - start, [language](IKTextFont *font) {
            // The language that stood there before is kept as the alternative one.
            const int before = font->GetLanguageID();
            if (before != language && SUCCEEDED(font->SetLanguageID(language)))
                font->SetAltLanguageID(before);
        });
    }
    txFollowLetters(static_cast<AbstractTextStream *>(m_text->getTextRange()->GetTextStream()), { m_start, text.size() });
}

void KImeComposition::cancel()
{
    // Emptied before the rollback, so that isOpen is false while it runs. Without an open
    // composition only m_text is cleared.
    if (IKTransactionTool *tool = std::exchange(m_tool, nullptr))
        tool->Rollback();
    m_text = nullptr;
}
