// Texts of automation objects and the clipboard.
#include "vyn/automation/text/text_editing.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/text_formats.h"

#include <QMimeData>

static KTextStreamBase *ownStream(const TextPiece &piece)
{
    return dynamic_cast<KTextStreamBase *>(piece.stream());
}

/// The texts of several shapes, one below the other.
static std::unique_ptr<QMimeData> copyOfPieces(const std::vector<TextPiece> &pieces)
{
    QStringList plain;
    QString html;
    for (const TextPiece &piece : pieces) {
        KTextStreamBase *stream = ownStream(piece);
        if (!stream || piece.visible().length < 1)
            continue;
        const TxBeanGCPRange range = stream->integralRange(piece.visible());
        plain.append(plainTextOf(stream, range));
        html += htmlParagraphsOf(stream, range);
    }
    if (plain.isEmpty())
        return nullptr;
    auto data = std::make_unique<QMimeData>();
    data->setText(plain.join(QLatin1Char('\n')));
    data->setHtml(htmlPage(html));
    return data;
}

HRESULT copyText(const TextTarget &text)
{
    if (!text.isAlive())
        return E_FAIL;
    const std::vector<TextPiece> pieces = text.pieces();
    return vynMimeData::putOnClipboard(pieces.size() > 1
            ? copyOfPieces(pieces)
            : vynMimeData::copyOfText(ownStream(text.first()), text.first().visible()));
}

HRESULT pasteText(const TextTarget &text, int dataType, TxBeanGCPRange *where)
{
    constexpr int Usual = 0, Plain = 7, Html = 8;
    if (dataType != Usual && dataType != Plain && dataType != Html)
        return E_INVALIDARG;
    const PasteMode mode = dataType == Plain ? PasteMode::PlainText
        : dataType == Html                   ? PasteMode::KeepsFormat
                                             : PasteMode::Usual;
    *where = text.first().visible();
    return pasteText(vynMimeData::onClipboard(), ownStream(text.first()), *where, mode, &where->length);
}
