#include "core/text/copy_text.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/layer/input.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_range.h"

#include <QLocale>

int defaultInsertedTextFontSize()
{
    static const int size = QLocale().language() == QLocale::Japanese ? 54 : 72; // full-width letters take more room
    return size;
}

/// Without the marks at its end; of a caret the word there.
static TxBeanGCPRange wordsOf(const TextPiece &selected)
{
    TxBeanGCPRange range = selected.visible();
    if (!range.length)
        range = txWordAround(selected.stream(), range.start);
    const QString text = selected.part(range).text();
    while (range.length > 0 && (text[range.length - 1] == QLatin1Char('\r') || text[range.length - 1] == QLatin1Char('\v')))
        --range.length;
    return range;
}

/// What the styles around it gave the letters becomes their own.
static void keepFace(IKTextFont *font)
{
    for (const int slot : { IKTextFont::Latin, IKTextFont::Asian, IKTextFont::Complex }) {
        zbase::tv_bstr name;
        if (SUCCEEDED(font->GetName(name.put(), slot)) && name.get())
            font->SetName(name.get(), slot);
    }
    int on = 0;
    if (SUCCEEDED(font->GetBold(&on)))
        font->SetBold(on);
    if (SUCCEEDED(font->GetItalic(&on)))
        font->SetItalic(on);
}

HRESULT copySelectionTextToFrame(drawing::AbstractTextFrame *frame, const TextPiece &selected)
{
    auto *to = frame ? dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()) : nullptr;
    auto *from = dynamic_cast<KTextStreamBase *>(selected.stream());
    const TxBeanGCPRange range = from ? from->integralRange(wordsOf(selected)) : TxBeanGCPRange();
    if (!to || !from || !range.length)
        return to && from ? HRESULT(NotHandled) : E_FAIL;
    // All of it first: fields come along, and what stands in the middle of an equation.
    const HRESULT hr = from->CopyDataTo(to);
    TxData part = to->data();
    part.replace(range.end(), int(part.text.size()) - 1 - range.end(), {}, {});
    part.replace(0, range.start, {}, {});
    to->setData(std::move(part));
    const ExactRuns exact(frame->mathFace());
    return FAILED(hr) ? hr : TextTarget({ selected.part(range) }).readRuns([&](IKTextFont *font, const TextPiece &run) {
        const TxBeanGCPRange there { run.start() - range.start, run.length() };
        keepFace(font);
        font->SetSize(defaultInsertedTextFontSize() * TwipsPerPoint);
        return std::min<HRESULT>(to->SetTextFont(&there, 1, font, TxMerge, 0, 0, nullptr), S_OK);
    });
}
