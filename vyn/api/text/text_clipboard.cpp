// Ranges of text and the clipboard.
#include "vyn/api/text/text_range.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/paste_text.h"

// Gives null when the stream is not a KTextStreamBase.
static KTextStreamBase *ownStream(const TextTarget &target) { return dynamic_cast<KTextStreamBase *>(target.stream()); }

HRESULT KVTextRange::Copy()
{
    if (!m_target.isAlive())
        return E_FAIL;
    const int start = m_target.start();
    return vynMimeData::putOnClipboard(vynMimeData::copyOfText(ownStream(m_target), { start, m_target.text().size() }));
}

HRESULT KVTextRange::Cut()
{
    if (!m_target.isAlive())
        return E_FAIL;
    return m_target.change(this, "TextRange", "Cut", [&] {
        // Copies first and deletes only after that succeeded, so a failed copy leaves the text in
        // place.
        const HRESULT hr = Copy();
        return SUCCEEDED(hr) ? m_target.range()->DeleteText(0) : hr;
    });
}

template <class... Arguments>
HRESULT KVTextRange::paste(const char *method, PasteMode mode, TextRange **result, const Arguments &...arguments)
{
    if (!m_target.isAlive())
        return E_FAIL;
    // Read before the change, because the pasted text begins where the old text began and the
    // result is cut out from there.
    const int start = m_target.start();
    int added = 0;
    const HRESULT hr = m_target.change(
        this, "TextRange", method,
        [&] {
            return pasteText(
                vynMimeData::onClipboard(), ownStream(m_target), { start, m_target.text().size() }, mode, &added);
        },
        arguments...);
    // PasteSpecial passes no result, so then only the code of the change is returned. Otherwise
    // the result covers the `added` characters from `start`.
    return FAILED(hr) || !result ? hr : part(start, added, result);
}

HRESULT KVTextRange::Paste(TextRange **result) { return paste("Paste", PasteMode::Usual, result); }

HRESULT KVTextRange::PasteSpecial(int32_t dataType)
{
    constexpr int Own = 0, Plain = 7, Html = 8;
    // 0 pastes just as Paste does, 7 drops to plain text and 8 keeps the format; another number
    // fails before the clipboard is read.
    return dataType == Own                 ? paste("PasteSpecial", PasteMode::Usual, nullptr, dataType)
        : dataType == Plain || dataType == Html
        ? paste("PasteSpecial", dataType == Plain ? PasteMode::PlainText : PasteMode::KeepsFormat, nullptr, dataType)
        : E_FAIL;
}
