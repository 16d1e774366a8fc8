// How the program reaches the reader and the writer of web pages.
#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/new_file.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/base/variant.h"
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"
#include "modules/vynhtmlrw/import.h"
#include "modules/vynhtmlrw/web_page.h"
#include "vyn/model/document/presentation_operations.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QMap>
#include <QUrl>
#include <QUuid>

#include <limits>

using namespace vynhtmlrw;

// Asks for the page and its pictures in a single file. With another id,
// filterpluginExportSnapshot() makes a page with a folder of pictures beside it.
static constexpr uint32_t kSingleFile = 0xFFF0000C;

// Cuts Base64 into lines of 76 characters, each closed by a carriage return and a line feed. 100
// characters give one line of 76 and one of 24; empty input gives no line at all.
static QByteArray inLines(const QByteArray &base64)
{
    constexpr int LineLength = 76;
    QByteArray lines;
    lines.reserve(base64.size() + base64.size() / LineLength * 2 + 2);
    for (int at = 0; at < base64.size(); at += LineLength)
        lines.append(base64.constData() + at, std::min(LineLength, base64.size() - at)).append("\r\n");
    return lines;
}

namespace {

/// The page and its pictures. These are named by what they hold: a page that is written anew never shows those of another
/// state.
class WebPageSnapshot final : public zbase::KUnknown<IKSnapshot> {
public:
    // Draws the whole presentation into memory, so that write() no longer needs it. The lambda
    // answers with the address that the page shall use for a picture: the data itself in a single
    // file, otherwise a name below m_folder. It reads m_isSingle, which therefore has to be set
    // first.
    HRESULT take(IPresentation *presentation, bool isSingle)
    {
        m_isSingle = isSingle;
        QBuffer page(&m_page);
        page.open(QIODevice::WriteOnly);
        return writeWebPage(presentation, &page, [this](const QByteArray &file, const char *suffix) {
            if (m_isSingle)
                return (qstrcmp(suffix, "jpg") ? "data:image/png;base64," : "data:image/jpeg;base64,") + file.toBase64();
            // The same picture on several slides gets the same name, so the map keeps it once.
            const QByteArray name
                = QCryptographicHash::hash(file, QCryptographicHash::Sha1).toHex().left(16) + '.' + suffix;
            m_pictures.insert(QString::fromLatin1(name), file);
            return m_folder + '/' + name;
        });
    }

    // A page with a folder needs a file name to put the folder beside, so a stream is refused
    // there; the single file goes to either. MIME sets two hyphens before the declared boundary
    // "--page", hence the lines with "----page" and the closing "----page--".
    HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *work) override
    {
        const bool isFile = medium && medium->kind == MediumFile;
        if (!m_isSingle)
            return isFile ? writeWithFolder(QString::fromUtf16(medium->name), work) : E_INVALIDARG;
        // Base64 never begins a line with a hyphen, so the boundary can't come in the page.
        const QByteArray bytes
            = "MIME-Version: 1.0\r\nContent-Type: multipart/related; type=\"text/html\"; boundary=\"--page\"\r\n\r\n"
              "----page\r\nContent-Type: text/html; charset=\"utf-8\"\r\nContent-Transfer-Encoding: base64\r\n"
              "Content-Location: file:///presentation.html\r\n\r\n"
            + inLines(m_page.toBase64()) + "----page--\r\n";
        if (isFile)
            return writeWholeFile(QString::fromUtf16(medium->name), bytes);
        return medium && medium->kind == MediumStream ? writeToStream(medium->stream, bytes) : E_INVALIDARG;
    }

private:
    // Pictures are written first and the page last: when somebody cancels or a picture fails, an
    // older page of that name is still as it was. Pictures that were already written stay in the
    // folder.
    HRESULT writeWithFolder(const QString &path, IBreakIO *work)
    {
        const QFileInfo target(path);
        const QString name = target.completeBaseName() + QStringLiteral("_files");
        const QDir folder(target.dir().filePath(name));
        if (!m_pictures.isEmpty())
            removeLinkAt(folder.path());
        // mkpath() also succeeds when the folder is there already, so a second save into it works.
        // A page without pictures gets no folder.
        if (!m_pictures.isEmpty() && !folder.mkpath(QStringLiteral(".")))
            return STG_E_ACCESSDENIED;
        for (auto picture = m_pictures.constBegin(); picture != m_pictures.constEnd(); ++picture) {
            if (work && work->IsCancelled())
                return IoStoppedByUser;
            removeLinkAt(folder.filePath(picture.key()));
            const HRESULT stored = writeWholeFile(folder.filePath(picture.key()), picture.value());
            if (FAILED(stored))
                return stored;
        }
        // Only the copy gets the real name, so the snapshot can be written again under another
        // one. "my talk.html" has its pictures in "my talk_files", which the page must call
        // "my%20talk_files".
        return writeWholeFile(path, QByteArray(m_page).replace(m_folder, QUrl::toPercentEncoding(name)));
    }

    /// Stands for the folder's name, which only the file's name tells.
    const QByteArray m_folder = QUuid::createUuid().toByteArray(QUuid::Id128);
    QByteArray m_page;
    // File names with their contents; stays empty for a single file.
    QMap<QString, QByteArray> m_pictures;
    bool m_isSingle = false;
};

// Holds a page that was read until there is a document for it. Saved slides can come in steps
// through fillSome(), and fill() then adds the rest from page->filled on. Other pages have no such
// slides: fillSome() does nothing for them, and fill() lays out the whole page at once.
class PreparedPage final : public zbase::KUnknown<IKPrepared> {
public:
    HRESULT fillSome(IUnknown *document, double seconds) override
    {
        const auto presentation = zbase::queryInterface<IPresentation>(document);
        const bool hasMore = presentation && page->filled < page->slides.size();
        return hasMore ? fillSavedSlides(page.get(), presentation.get(), seconds) : S_OK;
    }
    HRESULT fill(IUnknown *document, IKFilterEventNotify *host) override
    {
        const auto presentation = zbase::queryInterface<IPresentation>(document);
        if (!presentation)
            return E_INVALIDARG;
        // Without a time limit fillSome() stops early only when no further slide could be added,
        // so what is left uncounted in page->filled is the number to report.
        if (!page->slides.empty()) {
            const HRESULT hr = fillSome(document, std::numeric_limits<double>::infinity());
            if (const size_t missing = page->slides.size() - page->filled; SUCCEEDED(hr) && missing)
                tellDamage({ QCoreApplication::translate("zav_markup", "It holds more than can be shown. The last %1 slides are missing.").arg(missing) }, {}, host);
            return hr;
        }
        // Files beside the page are looked for only if the host says that people may be asked.
        // Without a host, or with another answer, the list is empty and those pictures stay out.
        KVariant mayAsk;
        const bool isAsked = host && host->onEvent(IKFilterEventNotify::MayAsk, 0, &mayAsk) == S_OK && mayAsk.boolVal;
        const HRESULT hr = fillSlides(*page, presentation.get(), isAsked ? picturesBeside(*page) : QStringList());
        if (hr == S_FALSE)
            tellDamage({ QCoreApplication::translate("zav_markup", "It holds more than can be shown. Its end is missing.") }, {}, host);
        return FAILED(hr) ? hr : S_OK;
    }
    // Has to be set before the object is handed out, as both methods use it unchecked.
    std::unique_ptr<WebPage> page;
};

}

// The size is checked before readAll(), since the whole file goes into memory. On NotHandled
// nothing is written to out.
MODULE_ENTRY HRESULT filterpluginImportPrepare(uint32_t, IKFilterEventNotify *, tagFILTERMEDIUM *medium, IBreakIO *, IKPrepared **out)
{
    constexpr qint64 Largest = 256 << 20;
    const QString path = medium && medium->kind == MediumFile ? bstrToQString(medium->name) : QString();
    QFile file(path);
    if (path.isEmpty() || !out || !file.open(QIODevice::ReadOnly) || file.size() > Largest)
        return NotHandled;
    auto prepared = zbase::adoptPtr(new PreparedPage);
    prepared->page = readWebPage(path, file.readAll());
    if (!prepared->page)
        return NotHandled;
    *out = prepared.detach();
    return S_OK;
}

MODULE_ENTRY HRESULT filterpluginExportSnapshot(uint32_t id, IKFilterEventNotify *, IUnknown *source, IKSnapshot **out)
{
    const auto presentation = zbase::queryInterface<IPresentation>(source);
    if (!presentation || !out)
        return E_INVALIDARG;
    // The smart pointer lets go of the snapshot if take() fails; detach() passes it to the caller
    // only after success.
    auto snapshot = zbase::adoptPtr(new WebPageSnapshot);
    const HRESULT result = snapshot->take(presentation.get(), id == kSingleFile);
    if (SUCCEEDED(result))
        *out = snapshot.detach();
    return result;
}
