// How the program reaches the writer of web pages.
#include "core/base/filter_medium.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/markup/filter_service.h"
#include "modules/vynhtmlrw/web_page.h"
#include "vyn/model/document/presentation_operations.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QUrl>

#define ENTRY extern "C" __attribute__((visibility("default")))

using namespace vynhtmlrw;

static constexpr uint32_t kSingleFile = 0xFFF0000C;

static HRESULT resultOf(const QFileDevice &file)
{
    return file.error() == QFileDevice::NoError ? S_OK
        : file.error() == QFileDevice::ResourceError ? STG_E_MEDIUMFULL
                                                     : STG_E_WRITEFAULT;
}

static HRESULT writeFile(const QString &path, const QByteArray &bytes)
{
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return STG_E_ACCESSDENIED;
    file.write(bytes);
    const HRESULT result = resultOf(file);
    return file.commit() ? S_OK : FAILED(result) ? result : STG_E_WRITEFAULT;
}

static QByteArray inLines(const QByteArray &base64)
{
    constexpr int LineLength = 76;
    QByteArray lines;
    lines.reserve(base64.size() + base64.size() / LineLength * 2 + 2);
    for (int at = 0; at < base64.size(); at += LineLength)
        lines.append(base64.constData() + at, std::min(LineLength, base64.size() - at)).append("\r\n");
    return lines;
}

/// The page as a message that holds all of it.
static HRESULT makeSingleFile(IPresentation *presentation, QByteArray *out)
{
    QBuffer page;
    page.open(QIODevice::WriteOnly);
    const HRESULT result = writeWebPage(presentation, &page, [](const QByteArray &file, const char *suffix) {
        return (qstrcmp(suffix, "jpg") ? "data:image/png;base64," : "data:image/jpeg;base64,") + file.toBase64();
    });
    // Base64 never begins a line with a hyphen, so the boundary can't come in the page.
    *out = "MIME-Version: 1.0\r\nContent-Type: multipart/related; type=\"text/html\"; boundary=\"--page\"\r\n\r\n"
           "----page\r\nContent-Type: text/html; charset=\"utf-8\"\r\nContent-Transfer-Encoding: base64\r\n"
           "Content-Location: file:///presentation.html\r\n\r\n"
        + inLines(page.data().toBase64()) + "----page--\r\n";
    return result;
}

/// Pictures are named by what they hold: a page that is written anew never shows those of another state.
static HRESULT writeWithFolder(IPresentation *presentation, const QString &path)
{
    const QFileInfo target(path);
    const QString name = target.completeBaseName() + QStringLiteral("_files");
    const QDir folder(target.dir().filePath(name));
    HRESULT stored = S_OK;
    QBuffer page;
    page.open(QIODevice::WriteOnly);
    const HRESULT result = writeWebPage(presentation, &page, [&](const QByteArray &file, const char *suffix) {
        const QByteArray own
            = QCryptographicHash::hash(file, QCryptographicHash::Sha1).toHex().left(16) + '.' + suffix;
        if (SUCCEEDED(stored))
            stored = folder.mkpath(QStringLiteral(".")) ? writeFile(folder.filePath(QString::fromLatin1(own)), file)
                                                        : STG_E_ACCESSDENIED;
        return QUrl::toPercentEncoding(name) + '/' + own;
    });
    return FAILED(result) ? result : FAILED(stored) ? stored : writeFile(path, page.data());
}

ENTRY HRESULT filterpluginBuiltinExport(
    uint32_t id, IKFilterEventNotify *, tagFILTERMEDIUM *medium, IUnknown *source)
{
    if (!medium || !source)
        return E_INVALIDARG;
    const auto presentation = zbase::queryInterface<IPresentation>(source);
    if (!presentation)
        return E_INVALIDARG;
    const bool isFile = medium->kind == MediumFile;
    if (id != kSingleFile && isFile)
        return writeWithFolder(presentation.get(), QString::fromUtf16(medium->name));
    if (id != kSingleFile || (!isFile && medium->kind != MediumStream))
        return E_INVALIDARG;
    QByteArray bytes;
    const HRESULT result = makeSingleFile(presentation.get(), &bytes);
    if (FAILED(result))
        return result;
    return isFile ? writeFile(QString::fromUtf16(medium->name), bytes) : writeToStream(medium->stream, bytes);
}
