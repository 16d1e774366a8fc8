// What the characters of a range have in common, and changes to each of its runs.
#include "core/drawing/text_face.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "core/text/text_target.h"

static TxBeanGCPRange rangeOf(IKTextRange *range)
{
    int end = 0;
    const int start = range->GetPos(&end);
    return { qMin(start, end), qAbs(end - start) };
}

/// Calls visit(font, part of the range) for each run until it fails. A caret visits the format that typing would take.
template <class Visit>
static HRESULT forEachRun(IKTextRange *range, Visit visit)
{
    ITextStream *stream = range ? range->GetTextStream() : nullptr;
    if (!stream)
        return E_FAIL;
    const TxBeanGCPRange all = rangeOf(range);
    if (!all.length) {
        zbase::tv_stdptr<KTextFontBase> font;
        const HRESULT hr = range->GetTextFont(font.put());
        return SUCCEEDED(hr) ? visit(font.get(), all) : hr;
    }
    HRESULT hr = E_FAIL;
    for (int pos = all.start; pos < all.end();) {
        zbase::tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange run;
        hr = stream->GetCurTextFont(stream->LocateSpanGCP(pos), font.put(), &run);
        if (FAILED(hr))
            return hr;
        const int end = qMin(run.end(), all.end());
        hr = visit(font.get(), TxBeanGCPRange { pos, end - pos });
        if (hr != S_OK)
            return hr;
        pos = end;
    }
    return hr;
}

static bool isBlank(AbstractTextStream *stream, const TxBeanGCPRange &run)
{
    int pos = run.start;
    while (pos < run.end() && QChar(stream->GetTextChar(pos)).isSpace())
        ++pos;
    return pos == run.end();
}

int _TxGetCommonFontProp(IKTextRange *range, uint32_t id, ZVALUE *out)
{
    bool first = true;
    ZVALUE common = 0;
    // Nobody sees the format of a blank, unless there is nothing else.
    for (const bool withBlanks : { false, true }) {
        const HRESULT hr = forEachRun(range, [&](KTextFontBase *font, const TxBeanGCPRange &run) -> HRESULT {
            if (!withBlanks && isBlank(static_cast<AbstractTextStream *>(range->GetTextStream()), run))
                return S_OK;
            const ZVALUE value = font->GetPropA(id, nullptr);
            if (!first && !isEqualPropertyValue(id, value, common))
                return S_FALSE;
            common = value;
            first = false;
            return S_OK;
        });
        if (out)
            *out = common;
        if (hr != S_OK)
            return 1;
        if (!first)
            return 0;
    }
    return 0;
}

TxBeanGCPRange txWordAround(ITextStream *stream, int pos)
{
    int start = pos, end = pos;
    const bool isInside = pos > 0 && stream->FindSegmentation(pos, 0, &start, 0) == S_OK && start < pos
        && stream->FindSegmentation(pos, 1, &end, 0) == S_OK && !QChar(stream->GetTextChar(pos)).isSpace();
    return isInside ? TxBeanGCPRange { start, end - start } : TxBeanGCPRange { pos, 0 };
}

int __SetInsertionProp(int pos, ITextStream *stream, IKTextRange *range, IKTextFont *font, HRESULT *result, int flag)
{
    if (!range || !font || !stream || !range->InTxEditting())
        return 0;
    const TxBeanGCPRange selected = rangeOf(range);
    if (selected.length)
        return 0;
    // In the middle of a word the user means the word.
    const TxBeanGCPRange word = flag ? txWordAround(stream, pos) : selected;
    const HRESULT hr = word.length ? stream->SetTextFont(&word, 1, font, TxMerge, 0, 0, nullptr) : range->SetTextFont(font, 0, 0, 0);
    if (result)
        *result = FAILED(hr) ? hr : S_OK;
    return 1;
}
