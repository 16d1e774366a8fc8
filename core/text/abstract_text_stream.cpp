#include "core/text/text_stream_face.h"

#include "core/base/strings.h"
#include "core/layer/change_hints.h"
#include "core/store/transaction.h"
#include "core/text/field.h"
#include "core/text/text_format.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"
#include "core/text/text_styles.h"

#include <limits>

AbstractTextStream::~AbstractTextStream()
{
    const auto ranges = std::move(m_ranges);
    m_ranges.clear();
    for (KTextRangeBase *range : ranges)
        range->SetTextStream(nullptr);
}

HRESULT AbstractTextStream::Init(drawing::AbstractTextFrame *frame)
{
    m_frame = frame;
    return S_OK;
}

void AbstractTextStream::attachRange(KTextRangeBase *range)
{
    m_ranges.push_back(range);
}

void AbstractTextStream::detachRange(KTextRangeBase *range)
{
    // The newest ranges go first as a rule.
    const auto found = std::find(m_ranges.rbegin(), m_ranges.rend(), range);
    if (found != m_ranges.rend()) {
        *found = m_ranges.back();
        m_ranges.pop_back();
    }
}

void AbstractTextStream::followRanges(const QString &before)
{
    if (m_ranges.empty())
        return;
    const QString now = text();
    const int most = qMin(before.size(), now.size());
    int start = 0, rest = 0;
    while (start < most && before[start] == now[start])
        ++start;
    while (rest < most - start && before[before.size() - 1 - rest] == now[now.size() - 1 - rest])
        ++rest;
    const int removed = before.size() - start - rest, inserted = now.size() - start - rest;
    for (KTextRangeBase *range : m_ranges) {
        range->onReplaced(start, removed, inserted, before.size());
        range->clamp();
    }
}

/// A copy that is being made has the frame of its original, where nobody sees the copy.
static bool isShown(const drawing::AbstractTextFrame *frame, const AbstractTextStream *text)
{
    return frame && frame->textstream() == text;
}

void AbstractTextStream::tellChanging()
{
    if (isShown(m_frame, this))
        m_frame->notifyModelChanging(ChangeHint::TextReplaced);
}

void AbstractTextStream::tellChanged()
{
    ++m_revision;
    if (isShown(m_frame, this))
        m_frame->notifyModelChanged(ChangeHint::TextReplaced);
}

void AbstractTextStream::onReplaced(int pos, int removed, int inserted, int oldLength)
{
    // What is added to a text lies beside it: who has its only paragraph doesn't get the next one.
    constexpr int Nobody = std::numeric_limits<int>::max(), Empty = 1;
    const int whole = removed || oldLength <= Empty ? oldLength : Nobody;
    for (KTextRangeBase *range : m_ranges)
        range->onReplaced(pos, removed, inserted, whole);
    if (removed)
        _OnDataDeleted(pos, removed, 0);
    if (inserted)
        _OnDataInserted(pos, inserted, _GetInsertFlag(pos));
}

HRESULT AbstractTextStream::_OnDataInserted(int pos, int n, int)
{
    if (!GetTextRangeRegister()->isEmpty())
        GetTextRangeRegister()->onInserted(pos, n);
    return S_OK;
}

HRESULT AbstractTextStream::_OnDataDeleted(int pos, int n, int)
{
    if (!GetTextRangeRegister()->isEmpty())
        GetTextRangeRegister()->onDeleted(pos, n);
    return S_OK;
}

int AbstractTextStream::_GetInsertFlag(int)
{
    return 0;
}

// --------------------------------------------------------------------------------------------------------- formats

HRESULT AbstractTextStream::SetTextPropEx(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b,
    int *span)
{
    return SetTextProp(range, bag, mode, a, b, span);
}

HRESULT AbstractTextStream::GetTextFontByIndex(int span, IKTextFont **out, TxBeanGCPRange *range)
{
    if (!out)
        return GetCurTextFont(span, nullptr, range);
    KTextFontBase *font = nullptr;
    const HRESULT hr = GetCurTextFont(span, &font, range);
    *out = font;
    return hr;
}

HRESULT AbstractTextStream::GetTextParaByIndex(int para, IKTextPara **out, TxBeanGCPRange *range)
{
    if (!out)
        return GetCurTextPara(para, nullptr, range);
    KTextParaBase *format = nullptr;
    const HRESULT hr = GetCurTextPara(para, &format, range);
    *out = format;
    return hr;
}

HRESULT AbstractTextStream::GetFontByIndex(int span, KTextFontBase **out, TxBeanGCPRange *range)
{
    return GetCurTextFont(span, out, range);
}

static int levelOf(const zav::KPropertyBag *pap)
{
    return qBound(0, int(getPropBagValue(pap, Pap::Level)), TxMaxLevel);
}

HRESULT AbstractTextStream::GetChpxStyleList(KTextParaBase *para, QList<zav::KStyle *> &out)
{
    const zav::KPropertyBag *pap = para ? para->GetProperty() : nullptr;
    if (const ZVALUE own = pap ? getPropBagValue(pap, Pap::DefaultRun) : 0)
        out.append(static_cast<zav::KStyle *>(reinterpret_cast<IKPropertyBagOwner *>(own)));
    return m_frame ? __TxGetStyleList(levelOf(pap), 0, m_frame->getTextStyleSheets(), out) : S_FALSE;
}

HRESULT AbstractTextStream::GetPapxStyleList(zav::KPropertyBag *pap, QList<zav::KStyle *> &out)
{
    return m_frame ? __TxGetStyleList(levelOf(pap), 1, m_frame->getTextStyleSheets(), out) : S_FALSE;
}

HRESULT AbstractTextStream::_GetParasOutline(const TxBeanGCPRange &range, QMap<int, bool> &levels)
{
    int para = LocateParaGCP(range.start);
    if (para < 0)
        return E_FAIL;
    TxBeanGCPRange at;
    do {
        zav::KPropertyBagRef bag;
        const HRESULT hr = GetCurPapx(para, bag.put(), &at, 0);
        if (FAILED(hr))
            return hr;
        levels.insert(levelOf(bag.get()), true);
    } while (at.end() < range.end() && NextPara(para) == S_OK);
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------ text

QString AbstractTextStream::text(int start, int length) const
{
    auto *self = const_cast<AbstractTextStream *>(this); // the face that add-ons know has no const
    const int all = self->GetLength();
    start = qBound(0, start, all);
    const TxBeanGCPRange range { start, length < 0 ? all - start : qMin(length, all - start) };
    QString text(range.length, Qt::Uninitialized);
    self->GetText(reinterpret_cast<WCHAR *>(text.data()), range.length, &range);
    return text;
}

HRESULT AbstractTextStream::GetTextEx(int start, int length, BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(text(start, length));
    return S_OK;
}

WCHAR AbstractTextStream::GetTextChar(int pos)
{
    WCHAR c = 0;
    const TxBeanGCPRange range { pos, 1 };
    return pos >= 0 && pos < GetLength() && SUCCEEDED(GetText(&c, 1, &range)) ? c : WCHAR(0);
}

static QString shownText(AbstractTextStream *stream, int pos, KPlaceholderFilter *filter)
{
    // From its font the field knows where it stands.
    const TxBeanGCPRange own { pos, 1 };
    zbase::tv_stdptr<IKTextFont> font;
    stream->GetTextFonts(&own, 0, font.put());
    BSTR text = nullptr;
    filter->SetChpx(font.get());
    const HRESULT hr = filter->getText(&text);
    filter->SetChpx(nullptr);
    if (FAILED(hr))
        return QString();
    const QString shown = bstrToQString(text);
    SysFreeString(text);
    return shown;
}

HRESULT AbstractTextStream::TranslateMCText(const WCHAR *text, const TxBeanGCPRange &range, BSTR *out)
{
    if (!text || !out)
        return E_INVALIDARG;
    QString shown;
    int from = 0, first = 0;
    for (int behind = GetPlaceholderCount(); first < behind;) {
        const int middle = first + (behind - first) / 2;
        int pos = 0;
        if (SUCCEEDED(GetPlaceholder(middle, pos, nullptr)) && pos < range.start)
            first = middle + 1;
        else
            behind = middle;
    }
    for (int i = first; i < GetPlaceholderCount(); ++i) {
        int pos = 0;
        zbase::tv_stdptr<KPlaceholderFilter> filter;
        if (FAILED(GetPlaceholder(i, pos, filter.put())) || pos < range.start + from)
            continue;
        if (pos >= range.end())
            break;
        shown += QString::fromUtf16(text + from, pos - range.start - from) + shownText(this, pos, filter.get());
        from = pos - range.start + 1;
    }
    shown += QString::fromUtf16(text + from, range.length - from);
    *out = bstrFrom(shown);
    return S_OK;
}

HRESULT AbstractTextStream::CP2DispRange(int &start, int &length)
{
    int before = 0, inside = 0;
    for (int i = 0; i < GetPlaceholderCount(); ++i) {
        int pos = 0;
        zbase::tv_stdptr<KPlaceholderFilter> filter;
        if (FAILED(GetPlaceholder(i, pos, filter.put())) || pos >= start + length)
            break;
        (pos < start ? before : inside) += shownText(this, pos, filter.get()).size() - 1;
    }
    start += before;
    length += inside;
    return S_OK;
}

HRESULT AbstractTextStream::FindSegmentation(int, int, int *, int)
{
    return E_NOTIMPL;
}

HRESULT AbstractTextStream::NextSpan(int &index)
{
    if (index >= GetSpanCount() - 1)
        return E_NOINTERFACE;
    ++index;
    return S_OK;
}

HRESULT AbstractTextStream::NextPara(int &index)
{
    if (index >= GetParaCount() - 1)
        return E_NOINTERFACE;
    ++index;
    return S_OK;
}

// ------------------------------------------------------------------------------------- what streams may go without

HRESULT AbstractTextStream::InsertPlaceholderEx(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag, int)
{
    return InsertPlaceholderRaw(pos, filter, bag);
}

HRESULT AbstractTextStream::InsertMathText(int pos, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag)
{
    return InsertTextEx(pos, 0, text, n, bag, flag);
}

HRESULT AbstractTextStream::MoveText(const TxBeanGCPRange &, int)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::CopyText(const TxBeanGCPRange &, int)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::Clone(IUnknown *, ITextStream **)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::ClearContent()
{
    const TxBeanGCPRange all { 0, GetLength() };
    return DeleteText(&all, 1, 1, 0);
}

HRESULT AbstractTextStream::GetPlaceholder(int, int &, KPlaceholderFilter **)
{
    return S_FALSE;
}
HRESULT AbstractTextStream::GetPlaceholder(int, KPlaceholderFilter **)
{
    return S_FALSE;
}
HRESULT AbstractTextStream::GetImageHandle(int, int, IKBlipAtom **, int *, int *)
{
    return S_FALSE;
}
int AbstractTextStream::GetRenderNumber(int)
{
    return 0;
}

IKTextEnv *AbstractTextStream::GetTextEnv()
{
    return m_frame ? m_frame->getTextEnv() : nullptr;
}

IKFontTable *AbstractTextStream::GetFontTable()
{
    return m_frame ? m_frame->getFontTable() : nullptr;
}

drawing::IThemeAgent *AbstractTextStream::_GetTheme()
{
    return m_frame ? m_frame->getTheme() : nullptr;
}

IKPicBulletMgr *AbstractTextStream::GetPicBulletMgr()
{
    IKTextEnv *env = GetTextEnv();
    zbase::tv_stdptr<IKPicBulletMgr> manager;
    if (env)
        env->GetPicBulletMgr(manager.put());
    // The document holds it for as long as its texts live.
    return manager.get();
}

IKTransactionTool *AbstractTextStream::GetTransaction()
{
    return m_frame ? m_frame->getTransactionTool() : nullptr;
}

TxBeanGCPRange AbstractTextStream::integralRange(TxBeanGCPRange range) const
{
    const IKOMathTextFace *math = m_frame ? m_frame->mathFace() : nullptr;
    if (range.length && math && math->hasMath())
        math->makeRangeIntegral(&range);
    return range;
}

bool AbstractTextStream::isEditLocked()
{
    return isProtectedReadOnly() != 0;
}

int AbstractTextStream::AutoFitText()
{
    return m_frame && m_frame->autoFit() == drawing::TextAutoFit::ShrinkText ? 2 : 0;
}

HRESULT AbstractTextStream::StartIO(int)
{
    return S_OK;
}
HRESULT AbstractTextStream::CloseIO(int)
{
    return S_OK;
}
HRESULT AbstractTextStream::StartTrans()
{
    IKTransactionTool *tool = GetTransaction();
    return tool ? tool->StartTrans(1) : S_FALSE;
}
HRESULT AbstractTextStream::CommitTrans(const WCHAR *name)
{
    IKTransactionTool *tool = GetTransaction();
    return tool ? tool->CommitTrans(name, CommitStep, 0) : S_FALSE;
}
HRESULT AbstractTextStream::Rollback()
{
    IKTransactionTool *tool = GetTransaction();
    return tool ? tool->Rollback() : S_FALSE;
}
HRESULT AbstractTextStream::StartCacheTrans()
{
    return StartTrans();
}
HRESULT AbstractTextStream::EndCacheTrans()
{
    return CommitTrans(nullptr);
}
HRESULT AbstractTextStream::UpdateData()
{
    return S_OK;
}
HRESULT AbstractTextStream::AddTextPropTask(int)
{
    return S_OK;
}

HRESULT AbstractTextStream::GetReducePercent(int *)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::SetReducePercent(int)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::SetDefaultTab(int)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::AddTab(int, int)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::ClearAllTabs()
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::DeleteTab(int)
{
    return E_NOTIMPL;
}
HRESULT AbstractTextStream::GetTab(int, int *, int *)
{
    return E_NOTIMPL;
}
