// What the characters of a range have in common, and changes to each of its runs.
#include "core/drawing/text_face.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"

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

static int commonValue(IKTextRange *range, uint32_t id, ZVALUE *out, bool styles)
{
    bool first = true;
    ZVALUE common = 0;
    // Nobody sees the format of a blank, unless there is nothing else.
    for (const bool withBlanks : { false, true }) {
        const HRESULT hr = forEachRun(range, [&](KTextFontBase *font, const TxBeanGCPRange &run) -> HRESULT {
            if (!withBlanks && isBlank(static_cast<AbstractTextStream *>(range->GetTextStream()), run))
                return S_OK;
            const ZVALUE value = styles ? font->GetStyleProp(id, nullptr) : font->GetPropA(id, nullptr);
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

int _TxGetCommonFontProp(IKTextRange *range, uint32_t id, ZVALUE *out)
{
    return commonValue(range, id, out, false);
}

int _TxGetCommonStyleFontProp(IKTextRange *range, uint32_t id, ZVALUE *out)
{
    return commonValue(range, id, out, true);
}

int _TextGetCommonProperty(IKTextRange *range, TxFontGetter getter, QVariant *out)
{
    QVariant common;
    const HRESULT hr = forEachRun(range, [&](KTextFontBase *font, const TxBeanGCPRange &) -> HRESULT {
        QVariant value;
        const HRESULT read = getter(font, value);
        if (FAILED(read))
            return read;
        if (common.isValid() && value != common)
            return S_FALSE;
        common = value;
        return S_OK;
    });
    if (out)
        *out = hr == S_OK ? common : QVariant();
    return hr;
}

HRESULT _ZavTextRngGetCommonProperty(const QVector<IKTextRange *> &ranges, TxFontGetter getter, QVariant &value)
{
    value = QVariant();
    if (ranges.isEmpty())
        return E_FAIL;
    QVariant common;
    for (IKTextRange *range : ranges) {
        QVariant one;
        const HRESULT hr = _TextGetCommonProperty(range, getter, &one);
        if (hr != S_OK)
            return hr;
        if (common.isValid() && one != common)
            return S_FALSE;
        common = one;
    }
    value = common;
    return S_OK;
}

HRESULT txReadRuns(IKTextRange *range, const TxFontVisit &visit)
{
    return forEachRun(range, [&](KTextFontBase *font, const TxBeanGCPRange &) { return visit(font); });
}

HRESULT txChangeRuns(IKTextRange *range, const TxFontVisit &change)
{
    return forEachRun(range, [&](KTextFontBase *font, const TxBeanGCPRange &part) -> HRESULT {
        if (!part.length) {
            const HRESULT hr = change(font);
            return hr == S_OK ? qMin(range->SetTextFont(font, 0, 0, 0), S_OK) : hr;
        }
        // The stream's own font knows where formats go: on masters, to the styles.
        ITextStream *stream = range->GetTextStream();
        zbase::tv_stdptr<IKTextFont> own;
        HRESULT hr = stream->GetTextFonts(&part, 0, own.put());
        if (SUCCEEDED(hr))
            hr = change(own.get());
        return hr == S_OK ? stream->SetTextFont(&part, 1, own.get(), TxMerge, 0, 0, nullptr) : hr;
    });
}

HRESULT _ZavTextRngSetCommonProperty(const QVector<IKTextRange *> &ranges, TxFontSetter setter, const QVariant &value)
{
    HRESULT hr = ranges.isEmpty() ? E_FAIL : S_OK;
    for (IKTextRange *range : ranges) {
        hr = txChangeRuns(range, [&](IKTextFont *font) { return qMin(setter(font, value), S_OK); });
        if (FAILED(hr))
            break;
    }
    return hr;
}

HRESULT _ZavTextFrmGetCommonProperty(const QVector<IKTextFrame *> &frames, TxFrameGetter getter, QVariant &value)
{
    value = QVariant();
    QVariant common;
    for (IKTextFrame *frame : frames) {
        QVariant one;
        const HRESULT hr = getter(frame->textFrameProperty(), one);
        if (FAILED(hr))
            return hr;
        if (common.isValid() && one != common)
            return S_FALSE;
        common = one;
    }
    value = common;
    return frames.isEmpty() ? E_FAIL : S_OK;
}

HRESULT _ZavTextFrmSetCommonProperty(const QVector<IKTextFrame *> &frames, TxFrameSetter setter, const QVariant &value)
{
    HRESULT hr = frames.isEmpty() ? E_FAIL : S_OK;
    for (IKTextFrame *frame : frames) {
        hr = setter(frame->textFrameProperty(), value);
        if (FAILED(hr))
            break;
    }
    return hr;
}

QVector<zbase::tv_stdptr<IKTextRange>> txStoredRanges(IKTextRange *range)
{
    QVector<zbase::tv_stdptr<IKTextRange>> ranges;
    for (const TxPart &part : static_cast<AbstractTextStream *>(range->GetTextStream())->partsOf(rangeOf(range))) {
        if (part.text == range->GetTextStream())
            return { zbase::tv_stdptr<IKTextRange>(range) };
        zbase::tv_stdptr<IKTextRange> own;
        if (SUCCEEDED(_TxCreateTextRange(part.text, part.range, own.put())))
            ranges.append(own);
    }
    return ranges;
}

int __SetInsertionProp(int pos, ITextStream *stream, IKTextRange *range, IKTextFont *font, HRESULT *result, int flag)
{
    if (!range || !font || !stream || !range->InTxEditting())
        return 0;
    const TxBeanGCPRange selected = rangeOf(range);
    if (selected.length)
        return 0;
    HRESULT hr = S_OK;
    int start = pos, end = pos;
    // In the middle of a word the user means the word.
    if (flag && pos > 0 && stream->FindSegmentation(pos, 0, &start, 0) == S_OK && start < pos
        && stream->FindSegmentation(pos, 1, &end, 0) == S_OK && !QChar(stream->GetTextChar(pos)).isSpace()) {
        const TxBeanGCPRange word { start, end - start };
        hr = stream->SetTextFont(&word, 1, font, TxMerge, 0, 0, nullptr);
    } else {
        hr = range->SetTextFont(font, 0, 0, 0);
    }
    if (result)
        *result = FAILED(hr) ? hr : S_OK;
    return 1;
}
