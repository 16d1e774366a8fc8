// Texts of automation objects and the clipboard.
#include "vyn/api/framework/api_call.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/slides/slide_lookup.h"

// Null where the piece's stream is of another class.
static KTextStreamBase *ownStream(const TextPiece &piece)
{
    return dynamic_cast<KTextStreamBase *>(piece.stream());
}

HRESULT copyText(const TextTarget &text)
{
    if (!text.isAlive())
        return E_FAIL;
    std::vector<TxPart> parts;
    // One part for each piece, in their order, limited to what is visible of it.
    for (const TextPiece &piece : text.pieces())
        parts.push_back({ piece.stream(), piece.visible() });
    return copyOut(documentOf(text.owner()), vynMimeData::copyOfTexts(parts));
}

HRESULT pasteText(const TextTarget &text, int dataType, TxBeanGCPRange *where)
{
    constexpr int Usual = 0, Plain = 7, Html = 8, RichText = 9;
    if (dataType != Usual && dataType != Plain && dataType != Html && dataType != RichText)
        return E_INVALIDARG;
    // Asked before the text is touched, so that a refusal leaves it as it was.
    const ClipboardNotice notice(zbase::queryInterface<IKCoreObject>(documentOf(text.owner())).get(), zavDocCopyNotify::Paste);
    if (!notice.isAllowed())
        return E_ACCESSDENIED;
    // The two formatted types lead to the same mode; only plain text and the usual way have their
    // own.
    const PasteMode mode = dataType == Plain ? PasteMode::PlainText
        : dataType != Usual                  ? PasteMode::KeepsFormat
                                             : PasteMode::Usual;
    KTextStreamBase *const stream = ownStream(text.first());
    *where = text.first().visible();
    // Widens a marked range to whole units, as put() does for equations. A bare caret has nothing
    // to widen.
    if (stream && where->length)
        *where = stream->integralRange(*where);
    HRESULT hr = pasteText(vynMimeData::getClipboardMimeData(getDocumentLayer(text.frame())->getPresentation()), stream, *where, mode, &where->length);
    if (SUCCEEDED(hr)) { // Callers go on with what came in.
        // pasteText has changed the length through its last argument, so the end is that of the
        // new text.
        text.range()->SetPos(where->start, 0);
        text.range()->SetPos(where->end(), 1);
    }
    // The first one gets all; what else was marked is replaced, too.
    const std::vector<TextPiece> pieces = text.pieces();
    // Starts at the second piece and stops at the first failure.
    for (size_t i = 1; i < pieces.size() && SUCCEEDED(hr); ++i)
        hr = deleteText(TextTarget({ pieces[i] }));
    // Without wrapping, the pasted paragraphs take the alignment of the first one.
    if (SUCCEEDED(hr) && text.frame()->textWrap() == drawing::TextWrapEnum::None)
        hr = alignAsFirst(text.frame());
    return hr;
}
