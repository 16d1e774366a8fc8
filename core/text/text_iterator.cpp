/*
 * Walks a text stream by position and reports the run, the paragraph, the font or the stretch with
 * the same actions that lies there. The iterator keeps a character position and no index, so each
 * query looks up its span or paragraph anew. MoveNext asks such a query for its range and goes to
 * the end of it.
 */
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/store/property_bag.h"
#include "core/text/text_format.h"
#include "core/text/text_stream_face.h"

namespace {

class ReadIterator final : public zbase::KUnknown<IKTxReadIterator> {
public:
    explicit ReadIterator(AbstractTextStream *stream)
        : m_stream(stream)
    {
    }

    HRESULT MoveTo(int pos) override
    {
        // The position is stored even when it lies at or behind the end; E_FAIL then tells a loop
        // of MoveNext calls to stop.
        m_pos = qMax(0, pos);
        return m_pos < m_stream->GetLength() ? S_OK : E_FAIL;
    }

    HRESULT MoveFirst(int) override { return MoveTo(0); }

    HRESULT MoveNext(int unit) override
    {
        TxBeanGCPRange range;
        const HRESULT hr = unit == Run ? GetChpx(nullptr, &range)
            : unit == Paragraph        ? GetPapx(nullptr, &range)
                                       : GetInteraction(&range, nullptr);
        return FAILED(hr) ? hr : MoveTo(range.end());
    }

    HRESULT GetInteraction(TxBeanGCPRange *range, IUnknown **actions) override
    {
        zav::KPropertyBagRef bag;
        TxBeanGCPRange run;
        int span = m_stream->LocateSpanGCP(m_pos);
        HRESULT hr = m_stream->GetCurChpx(span, bag.put(), &run);
        if (FAILED(hr))
            return hr;
        const ZVALUE own = bag.value(Chp::Actions);
        TxBeanGCPRange all = run;
        // Runs with the same action value are joined: a link at positions 5 to 9 that goes on in
        // bold to 14 is reported as start 5, length 10.
        for (int i = span; m_stream->NextSpan(i) == S_OK && SUCCEEDED(m_stream->GetCurChpx(i, bag.put(), &run))
             && bag.value(Chp::Actions) == own;)
            all.length = run.end() - all.start;
        // Growing towards the front moves the start and keeps the end, so the length is counted
        // again.
        for (int i = span - 1; i >= 0 && SUCCEEDED(m_stream->GetCurChpx(i, bag.put(), &run))
             && bag.value(Chp::Actions) == own;
             --i)
            all = { run.start, all.end() - run.start };
        if (range)
            *range = all;
        // Text without actions gives a null pointer and still S_OK; otherwise the caller gets a
        // reference to release.
        if (actions) {
            *actions = reinterpret_cast<IUnknown *>(own);
            if (own)
                (*actions)->AddRef();
        }
        return S_OK;
    }

    HRESULT GetParagraph(ITextParagraph **out) override
    {
        ITextParagraph *unit = m_stream->GetParaUnit(m_stream->LocateParaGCP(m_pos));
        if (!out || !unit)
            return E_FAIL;
        unit->AddRef();
        *out = unit;
        return S_OK;
    }

    HRESULT GetChpx(zav::KPropertyBag **out, TxBeanGCPRange *range) override
    {
        return m_stream->GetCurChpx(m_stream->LocateSpanGCP(m_pos), out, range);
    }

    HRESULT GetPapx(zav::KPropertyBag **out, TxBeanGCPRange *range) override
    {
        return m_stream->GetCurPapx(m_stream->LocateParaGCP(m_pos), out, range, 0);
    }

    HRESULT GetFont(IKTextFont **out) override
    {
        return m_stream->GetTextFontByIndex(m_stream->LocateSpanGCP(m_pos), out, nullptr);
    }

private:
    zbase::tv_stdptr<AbstractTextStream> m_stream;
    int m_pos = 0;
};

}

HRESULT AbstractTextStream::CreateReadIterator(IKTxReadIterator **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new ReadIterator(this);
    return S_OK;
}
