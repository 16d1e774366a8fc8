/*
 * Decides what the clipboard offers and which offer a pane takes. enumClipboardPasteFormats
 * gathers the application's own data, local files and known MIME types into one list, the best
 * first. choosePasteFormat walks down that list and takes the first kind that the pane's bit mask
 * allows, with exceptions for markup, plain text and masters, while canPaste only asks whether the
 * mask allows any. The masks come from one table, and files are offered only after a look at who
 * owns them.
 */
#include "vyn/io/clipboard/paste_formats.h"

#include "core/base/file_endings.h"
#include "core/base/files_beside.h"
#include "core/base/real_path.h"
#include "core/layer/clipboard.h"
#include "core/layer/input.h"
#include "vyn/io/clipboard/browser_data.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/html/import_html.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QUrl>
#include <QtEndian>

using namespace vynMimeData;

namespace {

constexpr int Best = 100, FilePriority = 98;

// None is -1 and must not come here, as a shift by a negative count is undefined. That is why
// isPicture tests for it first and the list of offers leaves it out. The highest kind, 19, fits
// into the 32 bits.
constexpr uint32_t bit(PasteFormatKind format) { return 1u << int(format); }
template <class... Formats> constexpr uint32_t bits(Formats... formats) { return (bit(formats) | ...); }

using F = PasteFormatKind;
constexpr uint32_t Pictures = bits(F::Image, F::Bitmap, F::Metafile, F::WindowsMetafile, F::Svg, F::Png, F::Gif, F::Jpeg);
constexpr uint32_t Texts = bits(F::FormattedText, F::Text, F::Html);
constexpr uint32_t Contents = Pictures | Texts | bits(F::Shapes, F::Files, F::Object);

/// What a pane takes.
constexpr struct Pane {
    int kind;
    uint32_t formats;
} kPanes[] = {
    { SlideView, Contents | bits(F::Slides, F::Masters) },
    { ThumbnailsView, Contents | bits(F::Slides, F::Masters) },
    { NotesView, Texts },
    { PresenterNotesView, Texts },
    { OutlineView, Texts | bits(F::Slides, F::Png) },
    { SorterView, bits(F::Slides, F::Masters) },
    { NotesPageView, Contents },
    { HandoutMasterView, Contents },
    { NotesMasterView, Contents },
    { MasterView, Contents | bits(F::Slides, F::Masters, F::Layouts) },
    { MasterThumbnailsView, Contents | bits(F::Slides, F::Masters, F::Layouts) },
};

/// Nothing for panes that aren't listed.
uint32_t formatsOf(int pane)
{
    // An empty mask makes canPaste false and choosePasteFormat answer None, whatever is on the
    // clipboard.
    const auto *row = std::find_if(std::begin(kPanes), std::end(kPanes), [&](const Pane &one) { return one.kind == pane; });
    return row == std::end(kPanes) ? 0 : row->formats;
}

PasteFormatKind ownFormat(const QMimeData *data)
{
    switch (readDataDescriptorFromMime(data)) {
    case SlidesCopied: return F::Slides;
    case ShapesCopied:
    case CellsCopied: return F::Shapes;
    case TextCopied: return F::FormattedText;
    case LayoutsCopied: return F::Layouts;
    case MastersCopied: return F::Masters;
    default: return F::None;
    }
}

}

bool isPicture(PasteFormatKind format) { return format != F::None && (bit(format) & Pictures); }

/// Nobody copies keys and cookies onto a slide, but pages may put them into the clipboard, where some desktops forget who did. Without knowing how
/// people's home is called, they need the system's own ways there.
static bool isSecret(const QString &file)
{
    // The first pattern catches the folder itself: /home/x/.cache/app/a.png gives /home/x/.cache,
    // and a path elsewhere gives an empty string. No folder before it may begin with a dot.
    static const QRegularExpression ofChats(QStringLiteral("^(/[^./][^/]*)+/\\.(cache|var)(?=/)")), seen(QStringLiteral("^(image|audio|video)/"));
    const QString real = placeWithoutLinks(file); // chats keep what people drag from them in these two
    const FileOwner owner = ownerOf(file, ofChats.match(real).captured());
    // What belongs to the system is refused whatever its kind. Files of programs pass only as
    // pictures, sound or video: a photo dragged from a chat does, a text file beside it doesn't.
    return owner == FileOwner::System || (owner == FileOwner::Programs && !kindByName(real).name().contains(seen));
}

QStringList filesIn(const QMimeData *data)
{
    constexpr int Most = 10000; // buttons ask as soon as another program has copied something, which may be endless
    const QByteArray list = data && data->hasUrls() && !isListOfPage(data) ? data->data(QStringLiteral("text/uri-list")) : QByteArray();
    QStringList files;
    for (int i = 0, at = 0; i < Most && at < list.size(); ++i) {
        // Without a further line break indexOf gives -1, next becomes 0 and the line reaches to
        // the end of the list. So end lies behind at and the loop moves on: in "a\nb" the lines
        // run from 0 to 2 and from 2 to 3.
        const int next = list.indexOf('\n', at) + 1, end = next ? next : list.size();
        const QUrl url = QUrl::fromEncoded(list.mid(at, end - at).trimmed());
        if (url.isLocalFile() && QFileInfo(url.toLocalFile()).isFile() && !isSecret(url.toLocalFile()))
            files.append(url.toLocalFile());
        at = end;
    }
    return files;
}

bool isClipboardFromSpreadsheet(const QMimeData *data)
{
    constexpr int NamePlace = 44;
    const QByteArray descriptor = ownData(data, ObjectDescriptor);
    if (descriptor.size() > NamePlace + 4) {
        const auto offset = int(qFromLittleEndian<quint32>(descriptor.constData() + NamePlace));
        if (offset > 0 && offset + 1 < descriptor.size()) {
            // The length is what is left of the descriptor, as the name may lack its closing zero.
            // Whatever stands behind the name doesn't matter to a test of its beginning.
            const QString name
                = QString::fromUtf16(reinterpret_cast<const char16_t *>(descriptor.constData() + offset), (descriptor.size() - offset) / 2);
            // A name that can be read settles it, and the link format below isn't asked any more.
            return name.startsWith(QLatin1String("Microsoft Excel")) || name.startsWith(QLatin1String("Microsoft office Excel"));
        }
    }
    return data && data->hasFormat(QStringLiteral("application/x-openoffice-link;windows_formatname=\"Link\""));
}

std::vector<KPasteSpecItem> enumClipboardPasteFormats(const QMimeData *data)
{
    std::vector<std::pair<int, KPasteSpecItem>> all;
    if (!data)
        return {};
    if (const PasteFormatKind own = ownFormat(data); own != F::None)
        all.push_back({ Best, { own, {} } });
    // File managers offer the names as text, too, which nobody wants.
    if (!filesIn(data).isEmpty())
        all.push_back({ FilePriority, { F::Files, QStringLiteral("text/uri-list") } });
    const QStringList types = data->formats();
    for (const ClipboardFormat &known : clipboardFormats()) {
        // Parameters and the case of letters don't count, so IMAGE/PNG;a=1 is found as image/png.
        // The item keeps the type as the clipboard spells it, since its data are fetched by that
        // name.
        const auto type = std::find_if(types.begin(), types.end(), [&](const QString &type) {
            return clipboardFormatName(type) == QLatin1String(known.mimeType)
                || type.section(QLatin1Char(';'), 0, 0).compare(QLatin1String(known.mimeType), Qt::CaseInsensitive) == 0;
        });
        if (known.format != F::None && type != types.end())
            all.push_back({ known.priority, { known.format, *type } });
    }
    const auto isBetter = [](const auto &item) { return item.second.format == F::Files || isPicture(item.second.format); };
    if (isFromMessenger(data) && std::any_of(all.begin(), all.end(), isBetter)) // nobody means their text
        all.erase(std::remove_if(all.begin(), all.end(), [](const auto &item) { return item.second.format == F::Text; }), all.end());
    // Equal priorities keep the order in which they were gathered: own data, files, then that of
    // the table.
    std::stable_sort(all.begin(), all.end(), [](const auto &a, const auto &b) { return a.first > b.first; });
    std::vector<KPasteSpecItem> offered;
    for (const auto &[priority, format] : all)
        offered.push_back(format);
    return offered;
}

/// Tables, or pictures that came along.
static bool holdsMore(const QMimeData *data)
{
    const QString html = htmlIn(data);
    if (!html.contains(QLatin1String("<table"), Qt::CaseInsensitive) && !html.contains(QLatin1String("<img"), Qt::CaseInsensitive))
        return false;
    const KImportHtml page = wholePageIn(data);
    // A picture counts only if there is a way to it: it can be imported, has an address on the web
    // or is a file to ask for.
    return std::any_of(page.pieces().begin(), page.pieces().end(), [&](const HtmlPiece &piece) {
        QSizeF size;
        return piece.kind == HtmlPiece::Table
            || (piece.kind == HtmlPiece::Picture && (page.importImage(piece) || !page.webAddress(piece).isEmpty() || !page.fileToAskFor(piece, &size).isEmpty()));
    });
}

bool canPaste(const std::vector<KPasteSpecItem> &offered, int pane)
{
    return std::any_of(offered.begin(), offered.end(), [accepted = formatsOf(pane)](const KPasteSpecItem &item) { return bit(item.format) & accepted; });
}

KPasteSpecItem choosePasteFormat(const QMimeData *data, int pane, PasteMode mode)
{
    const uint32_t accepted = formatsOf(pane);
    const std::vector<KPasteSpecItem> offered = enumClipboardPasteFormats(data);
    // Finds only what is both offered and accepted, so plain text that the pane refuses counts as
    // missing below.
    const auto find = [&](PasteFormatKind format) {
        const auto at = std::find_if(offered.begin(), offered.end(), [&](const KPasteSpecItem &item) { return item.format == format; });
        return at != offered.end() && (bit(format) & accepted) ? *at : KPasteSpecItem { F::None, {} };
    };
    const KPasteSpecItem plain = find(F::Text);
    // Where there is no plain text, this mode goes on with the usual choice.
    if (mode == PasteMode::PlainText && plain.format != F::None)
        return plain;
    for (const KPasteSpecItem &item : offered) {
        if (!(bit(item.format) & accepted))
            continue;
        if (item.format == F::Html) {
            // A browser that copies a picture puts it into markup as well.
            const bool onlyPicture = isMimeDataHasOnlyOneHtmlImage(data);
            const auto picture = std::find_if(offered.begin(), offered.end(),
                [&](const KPasteSpecItem &other) { return isPicture(other.format) && (bit(other.format) & accepted); });
            if (onlyPicture && picture != offered.end())
                return *picture;
            // Web pages bring formats that suit no slide: plain text is what people mean, unless they ask for more. Tables
            // stay tables, and a picture that comes in no other way is one.
            const bool isPlainBetter = onlyPicture
                || (mode != PasteMode::KeepsFormat && plain.format != F::None && !isClipboardFromSpreadsheet(data) && !hasDocClipboardInfo(data)
                    && !hasRichText(data));
            // In the notes, which take no pictures, the markup of a lone picture is passed by. On
            // a slide it stays if holdsMore finds a way to the picture. Passing by means that the
            // next accepted offer counts, or None after the last one.
            if (isPlainBetter && ((onlyPicture && !(accepted & Pictures)) || !holdsMore(data)))
                continue;
        }
        // Slides among masters give their masters, masters among slides their slides.
        const bool masters = pane == MasterView || pane == MasterThumbnailsView;
        if (item.format == F::Slides && masters)
            return { F::Masters, item.mimeType };
        // The mask was asked about masters, not about the slides that they turn into. The outline
        // takes slides but no masters, so it passes copied masters by.
        if (item.format == F::Masters && !masters)
            return { F::Slides, item.mimeType };
        return item;
    }
    return { F::None, {} };
}
