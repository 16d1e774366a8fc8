// What typing does to a text.
#include "core/base/memory.h"
#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "core/store/transaction.h"
#include "core/text/math_face.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"

#include <QChar>

#include <algorithm>

// isNextUndo compares this text with the newest undo entry, so it helps decide whether the next
// key joins that step. Changes without a run bear this name, too.
static const WCHAR *typingName()
{
    return NamedText("Typing").characters();
}

static const WCHAR *deletingName()
{
    return NamedText("Clear").characters();
}

static bool isNextUndo(IKTransactionTool *tool, const WCHAR *name)
{
    BSTR *names = nullptr;
    int count = 0;
    if (FAILED(tool->GetUndoList(&names, 1, &count)))
        return false;
    const bool same = count > 0 && toQString(names[0]) == toQString(name);
    for (int i = 0; i < count; ++i)
        SysFreeString(names[i]);
    CoTaskMemFree(names);
    return same;
}

// True just while change() commits or rolls back a run, so code called from there can ask
// txIsTyping(). Paragraph changes use NoRun and leave it false.
static bool s_isTyping = false;

bool txIsTyping()
{
    return s_isTyping;
}

void KTxFilterHelper::endTyping()
{
    if (m_run != NoRun && m_tool)
        m_tool->SetTypingState(0);
    m_run = NoRun;
}

HRESULT KTxFilterHelper::change(Run run, const std::function<HRESULT()> &edit)
{
    AbstractTextStream *stream = textStream();
    drawing::AbstractTextFrame *frame = textFrame();
    if (!stream || !frame)
        return E_FAIL;
    if (stream->isEditLocked())
        return EditLocked;
    const WCHAR *name = run == DeletingRun ? deletingName() : typingName();
    IKTransactionTool *tool = m_tool ? m_tool : stream->GetTransaction();
    // Undo, a script or a command in between begins a new step.
    const bool goesOn = run != NoRun && run == m_run && state() == m_afterRun && tool && isNextUndo(tool, name);

    frame->SyncBeforeStartTrans();
    HRESULT hr = tool ? tool->StartTrans(1) : S_OK;
    if (FAILED(hr))
        return hr;
    // An edit can succeed and leave the text as it was; equal revisions then lead to a rollback,
    // so no empty step lands in the undo list.
    const uint32_t before = stream->revision();
    {
        const TxUserEdit byUser(stream, run != NoRun);
        hr = edit();
    }
    const bool changed = SUCCEEDED(hr) && stream->revision() != before;
    if (changed) {
        m_visual->autoFit(0);
        frame->SyncBeforeCommitTrans();
    }
    s_isTyping = run != NoRun;
    if (tool && changed)
        tool->CommitTrans(name, goesOn ? CommitMerge : CommitStep, 0);
    else if (tool)
        tool->Rollback();
    s_isTyping = false;

    m_selection->setXPos(-1);
    m_selection->updateTextSelectionType();
    showSelection();
    // Typing a and then b gives CommitStep and then CommitMerge, one undo step for both, provided
    // state() still equals m_afterRun. An edit without effect does not end a run that was going
    // on. The state is taken after the selection was updated, or the next key would see a
    // difference and start anew.
    m_run = changed || goesOn ? run : NoRun;
    m_afterRun = state();
    if (m_tool && m_run != NoRun)
        m_tool->SetTypingState(1);
    return hr;
}

void KTxFilterHelper::placeTyping(int caret)
{
    m_selection->setTextRange(caret, caret);
    m_afterRun = state();
}

HRESULT KTxFilterHelper::changeParagraphs(const std::function<bool(KTextParaBase *)> &edit)
{
    // NoRun gives such a change an undo step of its own and keeps later typing from merging into
    // it.
    return change(NoRun, [&] { return txEditParagraphs(textStream(), m_selection->range(), edit); });
}

// -------------------------------------------------------------------------------------------------------------- typing

HRESULT KTxFilterHelper::OnWideChar(WCHAR character)
{
    constexpr WCHAR Delete = 0x7F;
    if (!m_active || !m_selection)
        return NotHandled;
    if (character < ' ' || character == Delete)
        return NotHandled;
    // A character beyond 16 bits comes as two calls: for U+1F600 first 0xD83D, which is only kept,
    // then 0xDE00, which types both as one insertion of length 2. A second half alone is dropped
    // with S_FALSE, and an ordinary character discards a kept first half.
    if (QChar::isHighSurrogate(character)) {
        m_highSurrogate = character;
        return S_OK;
    }
    if (QChar::isLowSurrogate(character)) {
        const WCHAR pair[] = { m_highSurrogate, character };
        m_highSurrogate = 0;
        return pair[0] ? _TypeChar(pair, 2) : S_FALSE;
    }
    m_highSurrogate = 0;
    return _TypeChar(&character, 1);
}

void KTxFilterHelper::keepLastMark()
{
    // For "ab", a mark, "cd" and a mark, a selection {0, 3} shrinks to {0, 2}, so typing x leaves
    // "cd" in a paragraph of its own. A selection {1, 2} begins inside the paragraph and still
    // includes the mark, so typing joins the two.
    const TxBeanGCPRange range = m_selection->range();
    if (range.length && m_selection->getTextSelectionType() != TxSelAll && range.start == paragraphAt(range.start).start
        && textStream()->GetTextChar(range.end() - 1) == TxParagraphMark)
        m_selection->setTextRange(range.start, range.end() - 1);
}

HRESULT KTxFilterHelper::_TypeChar(const WCHAR *text, int n)
{
    return change(TypingRun, [&] {
        keepLastMark();
        // The range and its letters are read before insertText replaces them; txFollowLetters
        // needs both the old letters and the place of the new ones.
        const TxBeanGCPRange old = textStream()->integralRange(m_selection->range()); // all that goes
        const QString gone = textStream()->text(old.start, old.length);
        const HRESULT hr = m_selection->insertText(text, n, nullptr, 0);
        if (SUCCEEDED(hr))
            txFollowLetters(textStream(), { old.start, n }, gone);
        return hr;
    });
}

HRESULT KTxFilterHelper::_TypeEnter(ZAV_ShiftState shift)
{
    // Each paragraph is a step of its own, and goes on with what is typed into it.
    endTyping();
    int a = 0, b = 0;
    return change(TypingRun, [&] { return _InsertParagraph(shift, a, b); });
}

HRESULT KTxFilterHelper::_InsertParagraph(ZAV_ShiftState shift, int &, int &)
{
    const HRESULT hr = m_selection->InsertParagraph(shift & ShiftKey ? TxLineBreak : TxParagraphMark);
    if (SUCCEEDED(hr) && !(shift & ShiftKey))
        continueLook();
    return hr;
}

/// The mark behind a text may look like nothing that anybody sees: what is typed below it goes on as it was. Equations end
/// with their line.
void KTxFilterHelper::continueLook()
{
    // After Enter behind "ab" the text is a, b, mark, mark with the caret at 3. Position 1 is the
    // last letter above, position 3 the mark to be formatted. Nothing is done when the paragraph
    // above is empty or when letters follow the caret.
    const int caret = m_selection->getInsertion();
    const auto isMark = [this](int at) { return textStream()->GetTextChar(at) == TxParagraphMark; };
    if (caret < 2 || isMark(caret - 2) || !isMark(caret))
        return;
    const int start = paragraphAt(caret - 2).start;
    zav::KPropertyBagRef look;
    bool isMath = true;
    // Goes back span by span from the last letter until one is not math, so a sentence that ends
    // in an equation goes on like its words. If the whole paragraph is math, look holds the format
    // of its first span, and leaveMath() has to deal with it.
    for (int at = caret - 2; isMath && at >= start;) {
        zbase::tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange span;
        if (FAILED(textStream()->GetFontByIndex(textStream()->LocateSpanGCP(at), font.put(), &span)) || !font->GetProperty())
            return;
        look = zav::KPropertyBagRef(font->GetProperty());
        isMath = look.has(Chp::Math);
        at = span.start - 1;
    }
    if (isMath)
        leaveMath(&look);
    for (const uint32_t id : { Chp::Actions, Chp::FieldId, Chp::FieldType, Chp::FieldFormat })
        look.remove(id);
    textStream()->SetTextProp({ caret, 1 }, look.get(), TxReplace, 0, 0, nullptr);
}

HRESULT KTxFilterHelper::changeLevels(int by)
{
    return changeParagraphs([by](KTextParaBase *para) {
        int level = 0;
        para->GetOutline(&level);
        // At level 0 a step of -1 gives -1 and the paragraph is refused, as is one that would pass
        // TxMaxLevel.
        return level + by >= 0 && level + by <= TxMaxLevel && SUCCEEDED(para->SetOutline(level + by));
    });
}

/// Exchanges what lies before and behind the middle one of three paragraph starts.
static TxData exchanged(const TxData &data, int first, int middle, int end)
{
    // A copy as a whole would remember where paragraphs began before.
    TxData result;
    result.text = data.text;
    result.spans = data.spans;
    result.paras = data.paras;
    result.fields = data.fields;
    result.lists = data.lists;
    result.boxStyles = data.boxStyles;
    result.textType = data.textType;
    // With "ab" and a mark, then "c" and a mark, start is 0, cut 3 and behind 5. A field at 1
    // moves by 5 - 3 to 3, one at 3 moves by 0 - 3 to 0, just where the rotated letters stand.
    const int start = data.paraStart(first), cut = data.paraStart(middle);
    const int behind = end < data.paras.size() ? data.paraStart(end) : data.text.size();
    const auto rotate = [](auto &items, int from, int to, int last) {
        std::rotate(items.begin() + from, items.begin() + to, items.begin() + last);
    };
    const auto spanAt = [&data](int pos) { return pos < data.text.size() ? data.spanAt(pos) : data.spans.size(); };
    rotate(result.text, start, cut, behind);
    rotate(result.paras, first, middle, end);
    rotate(result.spans, spanAt(start), spanAt(cut), spanAt(behind));
    for (TxField &field : result.fields) {
        if (field.pos >= start && field.pos < behind)
            field.pos += field.pos < cut ? behind - cut : start - cut;
    }
    // The moves can put a later field before an earlier one, so the order by position is restored.
    std::sort(result.fields.begin(), result.fields.end(), [](const TxField &a, const TxField &b) { return a.pos < b.pos; });
    return result;
}

/// Null for texts that are put together from others.
static KTextStreamBase *withOwnLetters(AbstractTextStream *text)
{
    auto *stream = dynamic_cast<KTextStreamBase *>(text);
    return stream && stream->data().text.size() == stream->GetLength() ? stream : nullptr;
}

HRESULT KTxFilterHelper::lowerLevels()
{
    return withOwnLetters(textStream()) ? changeLevels(1) : _TypeTab(1);
}

int KTxFilterHelper::moveParagraphs(KTextStreamBase *text, const TxBeanGCPRange &range, bool up)
{
    // The position before the end is used, so a selection that ends just behind a mark does not
    // take the next paragraph along; qMax keeps an empty range at its start.
    const int first = text->LocateParaGCP(range.start), last = text->LocateParaGCP(qMax(range.start, range.end() - 1));
    if (first < 0 || (up ? first == 0 : last + 1 >= text->GetParaCount()))
        return 0;
    const TxData old = text->data();
    text->setData(up ? exchanged(old, first - 1, first, last + 1) : exchanged(old, first, last + 1, last + 2));
    // The moved block shifts by the length of the neighbour it passed: 4 characters above give -4,
    // and the caller moves both ends of the selection by that.
    return up ? -old.paras[first - 1].length : old.paras[last + 1].length;
}

HRESULT KTxFilterHelper::moveParagraphs(bool up)
{
    KTextStreamBase *stream = withOwnLetters(textStream());
    if (!stream)
        return NotHandled;
    return change(NoRun, [&] {
        const TxBeanGCPRange range = m_selection->range();
        const int way = moveParagraphs(stream, range, up);
        m_selection->setTextRange(range.start + way, range.end() + way);
        return way ? S_OK : S_FALSE;
    });
}

HRESULT KTxFilterHelper::_TypeTab(int force)
{
    if (!force && !_IsActive())
        return NotHandled;
    const TxBeanGCPRange range = m_selection->range();
    const TxBeanGCPRange first = paragraphAt(range.start);
    const bool several = range.end() > first.end();
    // Tab changes levels for a selection over several paragraphs, and at a paragraph start for a
    // selection or in a placeholder. A caret at the start of a bulleted paragraph does so too,
    // below; elsewhere a tab character is typed, replacing what is selected.
    if (several || (range.start == first.start && (range.length || textFrame()->isPlaceHolder()))) {
        return changeLevels(1);
    }
    if (range.start == first.start && !range.length) {
        // A list in a plain text box has levels, too.
        zbase::tv_stdptr<KTextParaBase> para;
        AbstractTextStream *stream = textStream();
        int bullet = 0;
        if (SUCCEEDED(stream->GetCurTextPara(stream->LocateParaGCP(range.start), para.put(), nullptr)))
            para->GetVisible(&bullet);
        if (bullet) {
            return changeLevels(1);
        }
    }
    const WCHAR tab = '\t';
    return _TypeChar(&tab, 1);
}

HRESULT KTxFilterHelper::_TypeShiftTab(int force)
{
    if (!force && !_IsActive())
        return NotHandled;
    return changeLevels(-1);
}

int KTxFilterHelper::_TypeIndent(int back)
{
    // Tab at the start of a paragraph indents its first line, once more all of it; Shift+Tab goes the same way back.
    constexpr float Step = 36; // points
    const TxBeanGCPRange range = m_selection->range();
    if (range.start != paragraphAt(range.start).start)
        return 0;
    return changeParagraphs([back](KTextParaBase *para) {
        int bullet = 0;
        para->GetVisible(&bullet);
        if (bullet)
            return false;
        // The getters count in twentieths of a point, the setters in points. With both indents at
        // 0, Tab sets the first line to 36; as 36 > 0, the next Tab sets the left indent to 36. On
        // the way back the left indent stops at 0: 20 becomes 0, not -16.
        const float first = para->GetCoreFirstLineIndent() / 20.f;
        const float left = TxIndent::twips(int(para->GetCoreLeftIndent())) / 20.f;
        if (!back) {
            if (first <= left)
                para->SetFirstLineIndent(left + Step);
            else
                para->SetLeftIndent(left + Step);
        } else if (first > left) {
            para->SetFirstLineIndent(left);
        } else if (left > 0) {
            para->SetLeftIndent(qMax(0.f, left - Step));
        } else {
            return false;
        }
        return true;
    }) == S_OK;
}

// ------------------------------------------------------------------------------------------------------------ deleting

HRESULT KTxFilterHelper::erase(const TxBeanGCPRange &asked)
{
    if (asked.length <= 0 || !textStream())
        return S_FALSE;
    const TxBeanGCPRange range = textStream()->integralRange(asked);
    // If {4, 1} is asked for and widens to {2, 6}, the first key only selects 2 to 8. The next key
    // finds that selection, so this branch is not taken and the letters go.
    if (range.length > asked.length && !m_selection->range().length) {
        // A key that would take a part of an equation shows first what goes with it.
        m_selection->setTextRange(range.start, range.end());
        m_selection->setTextSelectionType(TxSelCharacters);
        showSelection();
        return S_OK;
    }
    return change(DeletingRun, [&] {
        const QString gone = textStream()->text(range.start, range.length);
        const HRESULT hr = textStream()->DeleteText(&range, 1, 1, 0);
        if (SUCCEEDED(hr)) {
            txFollowLetters(textStream(), { range.start, 0 }, gone);
            // The caret is placed inside the edit, so change() stores the state with it and
            // repeated keys can merge into one step.
            placeCaret(range.start);
        }
        return hr;
    });
}

void KTxFilterHelper::placeCaret(int position)
{
    m_selection->setTextRange(position, position);
}

HRESULT KTxFilterHelper::_Delete(ULONG key, ZAV_ShiftState shift, int flag)
{
    const TxBeanGCPRange range = m_selection->range();
    if (!range.length && shift & CtrlKey) {
        // The edge may lie on either side: from 8, an edge at 5 gives {5, 3} and one at 12 gives
        // {8, 4}. At the edge itself the length is 0 and erase() answers S_FALSE.
        const int other = wordEdge(range.start, key == KeyBackspace);
        return erase({ qMin(other, range.start), qAbs(other - range.start) });
    }
    return key == KeyBackspace ? _BackKey(flag) : _DeleteKey(shift);
}

/// Whoever mistyped a vowel or tone keeps the letter that carries it. Accents of European letters and signs that make up
/// one picture go together.
static int lastSign(const QString &cluster)
{
    constexpr uint FirstHebrew = 0x0590, AsPicture = 0xFE0F, KeyCap = 0x20E3, NonJoiner = 0x200C, Joiner = 0x200D;
    const QVector<uint> signs = cluster.toUcs4();
    const bool isWritten = std::all_of(signs.begin(), signs.end(), [](uint c) {
        return QChar::isLetter(c) || c == Joiner || c == NonJoiner || (QChar::isMark(c) && c != AsPicture && c != KeyCap);
    });
    // The answer is an offset into the cluster in UTF-16 units. U+0E01 with the mark U+0E34 gives
    // 2 - 1 = 1, so the letter stays; e with U+0301 starts below FirstHebrew and gives 0, so both
    // go. A last sign beyond 16 bits takes two units.
    return !isWritten || signs.isEmpty() || signs.first() < FirstHebrew ? 0 : cluster.size() - (QChar::requiresSurrogates(signs.last()) ? 2 : 1);
}

HRESULT KTxFilterHelper::_BackKey(int)
{
    const TxBeanGCPRange range = m_selection->range();
    if (range.length)
        return erase(range);
    AbstractTextStream *stream = textStream();
    const int pos = range.start;
    if (pos == paragraphAt(pos).start) {
        zbase::tv_stdptr<KTextParaBase> para;
        int bullet = 0;
        if (SUCCEEDED(stream->GetCurTextPara(stream->LocateParaGCP(pos), para.put(), nullptr)))
            para->GetVisible(&bullet);
        // The first Backspace at the start of a paragraph takes only the bullet; with none left,
        // the next one goes on to the character before, if there is one.
        if (bullet)
            return changeParagraphs([](KTextParaBase *one) { return SUCCEEDED(one->SetVisible(0)); });
    }
    const ZavRenderCache *text = GetRenderCache();
    if (pos == 0 || !text)
        return S_FALSE;
    const int cluster = text->clusterStart(pos);
    const int start = cluster + lastSign(stream->text().mid(cluster, pos - cluster));
    return erase({ start, pos - start });
}

HRESULT KTxFilterHelper::_DeleteKey(ZAV_ShiftState)
{
    const TxBeanGCPRange range = m_selection->range();
    if (range.length)
        return erase(range);
    const ZavRenderCache *text = GetRenderCache();
    if (range.start >= __GetLength() || !text)
        return S_FALSE;
    // Unlike Backspace, this takes the cluster to its end: a letter at 5 with its mark at 6 gives
    // {5, 2}.
    return erase({ range.start, text->clusterEnd(range.start) - range.start });
}
