/*
 * Keeps positions in a text right while the text is edited. A KTextRangeBase attaches itself to a
 * stream, passes its edits on to it and sets its own ends from the change in the stream's length.
 * Changes reported through onReplaced shift the ends of a range. While a TxReplacement is active,
 * ranges that were there before it are put off in s_replaced and moved once, by the net change,
 * when it is destroyed. KTextRangeRegister does similar work for plain ranges known by a handle,
 * and reports those that a deletion empties.
 */
#include "core/text/text_range.h"

#include "core/text/field.h"
#include "core/text/replacement.h"
#include "core/text/text_frame.h"

#include <algorithm>
#include <optional>

// ----------------------------------------------------------------------------------------------------- TxReplacement

namespace {

/// One at a time: what a replacement is made of may be replacements itself.
struct Replaced {
    // Null while no replacement is under way; waits() and the TxReplacement constructor both go by
    // that.
    const AbstractTextStream *stream = nullptr;
    std::vector<KTextRangeBase *> fresh; ///< made meanwhile, for the text as it is then
    std::vector<KTextRangeBase *> waiting;
} s_replaced;

void forget(std::vector<KTextRangeBase *> &ranges, KTextRangeBase *range)
{
    ranges.erase(std::remove(ranges.begin(), ranges.end(), range), ranges.end());
}

/// Whether the range moves only when everything is done.
bool waits(const ITextStream *stream, KTextRangeBase *range)
{
    const auto has = [range](const std::vector<KTextRangeBase *> &ranges) { return std::find(ranges.begin(), ranges.end(), range) != ranges.end(); };
    // Fresh ranges got their positions in the middle of the replacement, so they follow its
    // remaining steps one by one. The others still hold positions from before it.
    if (!s_replaced.stream || s_replaced.stream != stream || has(s_replaced.fresh))
        return false;
    // Several steps may report to the same range, but it must be moved only once at the end.
    if (!has(s_replaced.waiting))
        s_replaced.waiting.push_back(range);
    return true;
}

}

// Does nothing if no characters are replaced or another replacement is already under way; the
// outer one then covers the inner steps. The length is taken here, before the first change,
// because the destructor works out the net change from it.
TxReplacement::TxReplacement(AbstractTextStream *stream, const TxBeanGCPRange &old)
    : m_stream(old.length && !s_replaced.stream ? stream : nullptr)
    , m_old(old)
    , m_length(stream->GetLength())
{
    if (m_stream)
        s_replaced.stream = m_stream;
}

TxReplacement::~TxReplacement()
{
    if (!m_stream)
        return;
    // The state is cleared first, or waits() would put the ranges off again and onReplaced would
    // not move them.
    const Replaced done = std::exchange(s_replaced, {});
    for (KTextRangeBase *range : done.waiting) {
        // The inserted count comes from the lengths: if 3 characters go from a text of 10 and it
        // ends up with 12, then 12 - 10 + 3 = 5 came in.
        range->onReplaced(m_old.start, m_old.length, m_stream->GetLength() - m_length + m_old.length, m_length);
        range->clamp();
    }
}

// --------------------------------------------------------------------------------------------------- KTextRangeBase

KTextRangeBase::~KTextRangeBase()
{
    // Detaches from the stream and leaves the waiting list, so that neither is left with a pointer
    // to a dead range.
    KTextRangeBase::SetTextStream(nullptr);
}

HRESULT KTextRangeBase::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = id == iidOf<IKTextRange>() || id == iidOf<IUnknown>() ? static_cast<IKTextRange *>(this) : nullptr;
    if (!*out)
        return E_NOINTERFACE;
    // The caller gets a reference of its own and has to release it, as COM demands.
    AddRef();
    return S_OK;
}

AbstractTextStream *KTextRangeBase::stream() const
{
    // The cast is unchecked: streams given to SetTextStream must be AbstractTextStream objects.
    return static_cast<AbstractTextStream *>(m_stream);
}

HRESULT KTextRangeBase::SetTextStream(ITextStream *stream)
{
    if (m_stream)
        this->stream()->detachRange(this);
    // A range that changes streams or dies during a replacement must not be moved at its end. One
    // that joins the replaced stream now counts as fresh.
    if (s_replaced.stream) {
        forget(s_replaced.waiting, this);
        forget(s_replaced.fresh, this);
        if (stream == s_replaced.stream)
            s_replaced.fresh.push_back(this);
    }
    m_stream = stream;
    if (m_stream)
        this->stream()->attachRange(this);
    return S_OK;
}

void KTextRangeBase::_GetTextRange(int *anchor, int *active)
{
    *anchor = m_anchor;
    *active = m_active;
}

TxBeanGCPRange KTextRangeBase::range()
{
    int anchor, active;
    _GetTextRange(&anchor, &active);
    return { qMin(anchor, active), qAbs(active - anchor) };
}

void KTextRangeBase::setEnds(int anchor, int active)
{
    m_anchor = anchor;
    m_active = active;
}

// Moves both ends for a change at pos; oldLength is the text's length before it. Direction is
// kept, so a backwards selection stays backwards.
void KTextRangeBase::onReplaced(int pos, int removed, int inserted, int oldLength)
{
    if (waits(m_stream, this))
        return;
    const int grown = inserted - removed;
    const bool caret = m_anchor == m_active;
    const int end = qMax(m_anchor, m_active);
    // A range over the whole text, with or without its last character, goes on covering it: in a
    // text of 6, 0 to 5 becomes 0 to 7 when 2 come in. In a text of length 1 even a caret at 0
    // counts as the whole, unless isCaretOnly() says otherwise.
    if (qMin(m_anchor, m_active) == 0 && end >= oldLength - 1 && !isCaretOnly()) {
        const bool backwards = m_anchor > m_active;
        setEnds(backwards ? end + grown : 0, backwards ? 0 : end + grown);
        return;
    }
    auto moved = [&](int at) {
        // Ends behind the removed part shift, ends inside it are held to the new text. With 3
        // characters at 2 replaced by 1, 7 becomes 5, 4 becomes 3 and 2 stays.
        if (removed)
            return at >= pos + removed ? at + grown : qMin(at, pos + inserted);
        // Text at a caret pushes the caret on; at the end of a range it stays outside.
        return at > pos || (at == pos && (caret || at != end)) ? at + inserted : at;
    };
    setEnds(moved(m_anchor), moved(m_active));
}

void KTextRangeBase::clamp()
{
    // Without a stream both ends fall back to 0.
    const int length = m_stream ? m_stream->GetLength() : 0;
    setEnds(qBound(0, m_anchor, length), qBound(0, m_active, length));
}

int KTextRangeBase::GetPos(int *other)
{
    int anchor, active;
    _GetTextRange(&anchor, &active);
    if (other)
        *other = active;
    return anchor;
}

HRESULT KTextRangeBase::SetPos(int pos, int which)
{
    // The position right behind the last character is allowed. Without a stream nothing is
    // checked.
    if (m_stream && (pos < 0 || pos > m_stream->GetLength()))
        return IndexPastEnd;
    // With which at 0 both ends go to pos and leave a caret; otherwise only the active end moves.
    // To set a range, the start therefore has to come first.
    setEnds(which ? m_anchor : pos, pos);
    return S_OK;
}

HRESULT KTextRangeBase::GetRange(int start, int n, IKTextRange **out)
{
    return _TxCreateTextRange(m_stream, { start, n }, out);
}

HRESULT KTextRangeBase::GetText(WCHAR *buffer, int &n)
{
    TxBeanGCPRange range = this->range();
    if (!m_stream)
        return E_FAIL;
    // Without a buffer only the length is asked for. Otherwise n brings the room in the buffer,
    // and the range is cut to it.
    if (!buffer) {
        n = range.length;
        return S_OK;
    }
    range.length = qMin(range.length, n);
    n = range.length;
    return m_stream->GetText(buffer, n, &range);
}

HRESULT KTextRangeBase::InsertText(const WCHAR *text, int n, IKTextFont *font)
{
    if (!m_stream)
        return E_FAIL;
    const TxUserEdit byUser(stream());
    const TxBeanGCPRange range = stream()->integralRange(this->range());
    const int before = m_stream->GetLength();
    const HRESULT hr = m_stream->InsertText(range.start, range.length, text, n, font, 0);
    if (SUCCEEDED(hr)) {
        // Line ends may have become shorter on their way in.
        const int end = range.end() + m_stream->GetLength() - before;
        // Leaves a caret behind the new text, wherever onReplaced has put the ends meanwhile.
        // Replacing 2 to 5 with 4 characters in a text of 10 gives 5 + 11 - 10 = 6.
        setEnds(end, end);
    }
    return hr;
}

HRESULT KTextRangeBase::InsertBefore(const WCHAR *text, int n)
{
    if (!m_stream)
        return E_FAIL;
    const TxBeanGCPRange range = this->range();
    const int before = m_stream->GetLength();
    const HRESULT hr = m_stream->InsertText(range.start, 0, text, n, nullptr, 0);
    // The range takes in the new text: 3 to 5 becomes 3 to 7 after 2 characters. onReplaced alone
    // would push the start behind them, so the ends are set from the range read beforehand.
    if (SUCCEEDED(hr))
        setEnds(range.start, range.end() + m_stream->GetLength() - before);
    return hr;
}

HRESULT KTextRangeBase::InsertAfter(const WCHAR *text, int n)
{
    if (!m_stream)
        return E_FAIL;
    const TxBeanGCPRange range = this->range();
    const int before = m_stream->GetLength();
    const HRESULT hr = m_stream->InsertText(range.end(), 0, text, n, nullptr, 0);
    if (SUCCEEDED(hr))
        setEnds(range.start, range.end() + m_stream->GetLength() - before);
    return hr;
}

HRESULT KTextRangeBase::InsertParagraph(WCHAR mark)
{
    return InsertText(&mark, 1, nullptr);
}

HRESULT KTextRangeBase::InsertPlaceholder(KPlaceholderFilter *filter)
{
    if (!m_stream)
        return E_FAIL;
    const TxUserEdit byUser(stream());
    const TxBeanGCPRange range = stream()->integralRange(this->range());
    HRESULT hr = S_OK;
    {
        // Makes one replacement of deletion and insertion for the other ranges. The block ends
        // before setEnds, because the destructor may move this range too and would undo the caret
        // set here.
        const TxReplacement replacement(stream(), range);
        if (range.length)
            hr = m_stream->DeleteText(&range, 1, 1, 0);
        if (SUCCEEDED(hr))
            hr = m_stream->InsertPlaceholder(range.start, filter, nullptr);
    }
    if (SUCCEEDED(hr))
        setEnds(range.start + 1, range.start + 1);
    return hr;
}

HRESULT KTextRangeBase::DeleteText(int keepMark)
{
    if (!m_stream)
        return E_FAIL;
    const TxUserEdit byUser(stream());
    const TxBeanGCPRange range = stream()->integralRange(this->range());
    // A caret deletes nothing and gives S_FALSE, which still passes as success.
    return range.length ? m_stream->DeleteText(&range, 1, keepMark, 0) : S_FALSE;
}

HRESULT KTextRangeBase::GetTextFont(KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    IKTextFont *font = nullptr;
    // The other overload clears font or leaves it null on failure, so the caller gets null then.
    const HRESULT hr = GetTextFont(&font, 0);
    *out = static_cast<KTextFontBase *>(font);
    return hr;
}

HRESULT KTextRangeBase::GetTextFont(IKTextFont **out, int flag)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (!m_stream)
        return E_FAIL;
    const TxBeanGCPRange range = this->range();
    if (range.length)
        return m_stream->GetTextFonts(&range, flag, out);
    // Typing goes on in the format of the character before, at the start of a paragraph in that of the one behind.
    const bool atStart = range.start == 0 || m_stream->GetTextChar(range.start - 1) == TxParagraphMark;
    return m_stream->GetTextFontByIndex(m_stream->LocateSpanGCP(atStart ? range.start : range.start - 1), 1, out, nullptr);
}

HRESULT KTextRangeBase::SetTextFont(IKTextFont *font, int a, int b, int c)
{
    if (!font)
        return E_INVALIDARG;
    const TxBeanGCPRange range = this->range();
    // A caret has no characters to format. SetTextPara, by contrast, passes an empty range on,
    // since a caret too stands in a paragraph.
    if (!m_stream || !range.length)
        return S_FALSE;
    return m_stream->SetTextFont(&range, 1, font, TxMerge, b, c, nullptr);
}

HRESULT KTextRangeBase::GetTextPara(IKTextPara **out, int flag)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const TxBeanGCPRange range = this->range();
    return m_stream ? m_stream->GetTextParas(&range, flag, out) : E_FAIL;
}

HRESULT KTextRangeBase::SetTextPara(IKTextPara *para, int a, int b)
{
    if (!para)
        return E_INVALIDARG;
    const TxBeanGCPRange range = this->range();
    return m_stream ? m_stream->SetTextPara(&range, 1, para, TxMerge, a, b) : E_FAIL;
}

int KTextRangeBase::IsAllRange()
{
    return m_stream && txIsAll(m_stream, range());
}

HRESULT KTextRangeBase::OnFormatsChange(int, unsigned, unsigned)
{
    // Everybody who shows the text hears of its changes already.
    return m_stream ? S_OK : E_FAIL;
}

bool txIsAll(ITextStream *stream, const TxBeanGCPRange &range)
{
    // The last character may be left out: 0 to 5 is everything in a text of 6.
    return range.start == 0 && range.length >= stream->GetLength() - 1;
}

int txLastParagraph(ITextStream *stream, const TxBeanGCPRange &range)
{
    // The end is exclusive, so a range that stops where a paragraph begins belongs to the one
    // before. The maximum keeps a caret in its own paragraph: at 4 it asks for 4, not 3.
    return stream->LocateParaGCP(txIsAll(stream, range) ? stream->GetLength() - 1 : std::max(range.start, range.end() - 1));
}

// True as soon as two spans differ in Chp::Position, whichever way; text that is raised evenly
// gives false.
bool txHasRaisedAmongOthers(AbstractTextStream *stream, const TxBeanGCPRange &where)
{
    TxBeanGCPRange last;
    stream->GetCurTextPara(stream->LocateParaGCP(where.end() - 1), nullptr, &last);
    const int end = std::min(where.end(), last.end() - 1); // without the closing mark
    std::optional<ZVALUE> first;
    TxBeanGCPRange span;
    for (int at = where.start; at < end; at = span.end()) {
        zav::KPropertyBagRef look;
        // A span that does not reach beyond at would keep the loop going forever.
        if (FAILED(stream->GetCurChpx(stream->LocateSpanGCP(at), look.put(), &span)) || span.end() <= at)
            return false;
        // No property bag counts as position 0.
        const ZVALUE position = look ? look.value(Chp::Position) : 0;
        if (first.value_or(position) != position)
            return true;
        first = position;
    }
    return false;
}

HRESULT _TxCreateTextRange(ITextStream *stream, const TxBeanGCPRange &range, IKTextRange **out)
{
    if (!stream || !out)
        return E_INVALIDARG;
    const int length = stream->GetLength();
    auto *made = zbase::KComObject<KTextRangeBase>::create();
    made->SetTextStream(stream);
    // The stream is set before, so SetPos checks against its length; both ends are bounded to
    // pass. Asking for 5 characters at 8 in a text of 10 gives 8 to 10.
    made->SetPos(qBound(0, range.start, length), 0);
    made->SetPos(qBound(0, range.end(), length), 1);
    *out = made;
    return S_OK;
}

// ----------------------------------------------------------------------------------------------- KTextRangeRegister

int KTextRangeRegister::create(int kind, const TxBeanGCPRange &range, int side, IKRangeChangeNotify *notify)
{
    m_entries.insert(m_next, { kind, side, range, notify });
    // Handles count upwards and are not given out twice.
    return m_next++;
}

TxBeanGCPRange KTextRangeRegister::range(int handle) const
{
    // An unknown handle gives a range that starts at -1.
    return m_entries.value(handle, { 0, 0, { -1, 0 }, nullptr }).range;
}

void KTextRangeRegister::onInserted(int pos, int n)
{
    for (Entry &entry : m_entries) {
        TxBeanGCPRange &range = entry.range;
        // Text right at an edge belongs to the range only if side has the flag for that edge. With
        // 2 characters put in at 3, a range of 3 to 6 becomes 3 to 8 with AtStart, else 5 to 8. An
        // empty range grows only with both flags.
        if (pos < range.start || (pos == range.start && !(entry.side & AtStart)))
            range.start += n;
        else if (pos < range.end() || (pos == range.end() && entry.side & AtEnd))
            range.length += n;
    }
}

void KTextRangeRegister::onDeleted(int pos, int n)
{
    QMap<IKRangeChangeNotify *, QVector<int>> swallowed;
    for (auto entry = m_entries.begin(); entry != m_entries.end(); ++entry) {
        TxBeanGCPRange &range = entry->range;
        // Positions inside the deleted part fall back to pos. Deleting 4 characters at 2 turns 5
        // to 9 into 2 to 5, and 3 to 5 into an empty range at 2.
        auto moved = [&](int at) { return at <= pos ? at : qMax(pos, at - n); };
        const int start = moved(range.start), end = moved(range.end());
        // Ranges that were empty before are not reported again.
        if (range.length && start == end && entry->notify)
            swallowed[entry->notify].append(entry.key());
        range = { start, end - start };
    }
    // Told only after the loop, when all entries are up to date and no iterator into them is in
    // use. Each receiver gets its handles in one call.
    for (auto one = swallowed.begin(); one != swallowed.end(); ++one)
        one.key()->OnDeleteRanges(*one);
}
