#include "core/base/files.h"
#include "core/base/link_address.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryFile>
#include <QUrl>

#include <cerrno>
#include <climits>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

/// People write paths as on other systems, too. But a stranger's file may be called "..\thesis.pptx", and must not pass for that one.
static QString withSlashes(QString path)
{
    constexpr QChar LooksAlike(0x2216);
    const bool isName = path.contains(QLatin1Char('\\')) && QFileInfo::exists(path);
    return path.replace(QLatin1Char('\\'), isName ? LooksAlike : QChar('/'));
}

static QString withSlashes(const WCHAR *path) { return withSlashes(toQString(path)); }

QString stdPath(const QString &path)
{
    const QString plain = withSlashes(path);
    return plain.isEmpty() ? QString() : QDir::cleanPath(QFileInfo(plain).absoluteFilePath());
}

bool isAddress(const QString &link)
{
    static const QRegularExpression pattern(QStringLiteral(R"(^([a-z]|file|data):|^\\\\|://)"), QRegularExpression::CaseInsensitiveOption);
    return pattern.match(link).hasMatch();
}

QString linkToFile(const QString &path)
{
    if (path.startsWith(QLatin1String("//"))) // as a host, the name of the server would lose its capitals
        return linkToFile(path.mid(1)).insert(int(strlen("file://")), QLatin1Char('/'));
    if (path.startsWith(QLatin1Char('/')))
        return QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded());
    return isAddress(path) ? QString(path).replace(QLatin1Char(' '), QLatin1String("%20"))
                           : QString::fromLatin1(QUrl::toPercentEncoding(path, "/!$&'()*+,;=@"));
}

QString pathOfLink(const QString &link)
{
    // Older documents have "Film%20#1 100%.mp4".
    static const QRegularExpression plainPercent(QStringLiteral("%(?![0-9a-fA-F]{2})"));
    QString whole = QString(link).replace(plainPercent, QStringLiteral("%25"));
    if (!isAddress(link))
        return QUrl::fromPercentEncoding(whole.toUtf8());
    whole.replace(QLatin1Char('#'), QLatin1String("%23")).replace(QLatin1Char('?'), QLatin1String("%3F"));
    whole.replace(QLatin1String("file://localhost/"), QLatin1String("file:///"));
    QString path = QUrl(whole).toLocalFile();
    if (isExactLink(link) && path.startsWith(QLatin1String("/~/")))
        path = QDir::cleanPath(path.replace(0, 2, QDir::homePath()));
    const bool isOfOtherSystem = path.midRef(2, 1) == QLatin1String(":") || path.startsWith(QLatin1String("/\\\\")); // "/C:/film.avi"
    return path.isEmpty() || isOfOtherSystem ? link : path;
}

QString wholePathOfLink(const QString &link, const QString &folder)
{
    const QString path = pathOfLink(link);
    // Without a folder it leads nowhere, and not to where the program was started.
    return isAddress(path) ? path : QDir::cleanPath(QDir(folder.isEmpty() ? QStringLiteral("/") : folder).absoluteFilePath(path));
}

QStringList spellingsOf(const QString &link)
{
    if (isExactLink(link))
        return { pathOfLink(link) };
    const auto all = [](const QString &name) {
        QStringList names { name, pathOfLink(name), QString(name).replace(QLatin1Char(' '), QLatin1String("%20")) };
        names.removeDuplicates(); // the disk is asked for each
        return names;
    };
    // On a memory stick, files travel beside the document that names their old place, or in folders below it.
    QStringList names = all(link);
    const QString scheme = QUrl(link).scheme();
    const bool isPath = scheme.size() <= 1 || scheme == QLatin1String("file"); // "C:"
    for (int count = isPath ? 3 : 0; count; --count) {
        const QString end = link.section(QRegularExpression(QStringLiteral("[/\\\\]")), -count).replace(QLatin1Char('\\'), QLatin1Char('/'));
        if (end.size() < link.size() && !end.isEmpty() && !end.startsWith(QLatin1Char('/')) && !end.startsWith(QLatin1Char('.')))
            names += all(end);
    }
    return names;
}

BOOL _XIsFileExist(const WCHAR *path)
{
    return QFileInfo(withSlashes(path)).isFile();
}

bool openToRead(QFile &file)
{
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return false;
    // For some seconds servers tell from memory how long a file is: what others have just saved would be cut off.
    askServer(file.fileName(), [handle = file.handle()] {
        struct statx about {};
        ::statx(handle, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE, &about);
    });
    return true;
}

BOOL _XIsReadOnly(const WCHAR *path)
{
    const QFileInfo file(withSlashes(path));
    return file.exists() && !file.isWritable();
}

BOOL _XIsWritableDir(const WCHAR *path)
{
    // Permissions tell little about network folders and full disks.
    const auto isWritable = std::make_shared<bool>(false);
    const QString name = withSlashes(path) + QLatin1String("/.vyn-XXXXXX");
    return askServer(name, [=] { *isWritable = QTemporaryFile(name).open(); }) && *isWritable;
}

HRESULT fileErrorToResult(int error)
{
    switch (error) {
    case 0: return S_OK;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return STG_E_MEDIUMFULL;
    case EACCES:
    case EPERM:
    case EROFS: return STG_E_ACCESSDENIED;
    case ENOENT:
    case ENOTDIR: return STG_E_FILENOTFOUND;
    case ENOMEM: return E_OUTOFMEMORY;
    case EINVAL:
    case EILSEQ:
    case ENAMETOOLONG: return STG_E_INVALIDNAME; // disks of other systems allow less
    default: return STG_E_WRITEFAULT; // EIO, ENOTCONN, ESTALE and their like: the disk or its server
    }
}

/// The toolkit keeps the text of an error and forgets its number.
static int numberOfError(const QFileDevice &file)
{
    constexpr int Last = 133;
    int error = file.error() == QFileDevice::NoError ? 0 : Last;
    while (error && file.errorString() != qt_error_string(error))
        --error;
    return error;
}

int errorOf(QFileDevice &file)
{
    if (const int error = numberOfError(file))
        return error;
    // It takes a part that still fitted for no error, but the next byte is one.
    file.write("x", 1);
    file.flush();
    const int error = numberOfError(file);
    return error || file.error() == QFileDevice::NoError ? error : EIO;
}

// ---- Backups ----

static const QRegularExpression &timePattern()
{
    static const QRegularExpression pattern(QStringLiteral("^~\\d{8}-\\d{6,9}$")); // older ones have no milliseconds
    return pattern;
}

HRESULT _zav_EncodeBackupFileName(
    const WCHAR *folder, const WCHAR *document, int, int, int, int, const WCHAR *extension, WCHAR *buffer)
{
    constexpr int LongestFileName = 255; ///< bytes
    const QFileInfo file(withSlashes(document));
    QString suffix = toQString(extension);
    if (!suffix.isEmpty() && !suffix.startsWith(QLatin1Char('.')))
        suffix.prepend(QLatin1Char('.'));
    const QString time = QDateTime::currentDateTime().toString(QStringLiteral("~yyyyMMdd-hhmmsszzz"));
    QString source;
    if (file.isAbsolute())
        source = QString::fromLatin1(QUrl::toPercentEncoding(file.path(), {}, ".~"));

    const auto nameWith = [&](const QString &name, const QString &part) {
        return name + QLatin1Char('.') + part + QLatin1Char('.') + time + suffix;
    };
    const QString place = QDir::cleanPath(withSlashes(folder)) + QLatin1Char('/');
    const auto fits = [&](const QString &name) {
        return name.toUtf8().size() <= LongestFileName && place.size() + name.size() < MaxPath;
    };
    // What is too long loses the folder first, then the end of its name.
    QString base = file.fileName(), name = nameWith(base, source);
    if (!fits(name))
        name = nameWith(base, QString());
    while (!fits(name) && base.size() > 1) {
        base.chop(1);
        name = nameWith(base, QString());
    }
    return fits(name) && copyText(buffer, MaxPath, place + name) ? S_OK : E_FAIL;
}

static constexpr char DocumentAttribute[] = "user.vyn.document";

static QString notedDocument(const QString &backup)
{
    char path[PATH_MAX] = {};
    const ssize_t size = ::getxattr(QFile::encodeName(backup).constData(), DocumentAttribute, path, sizeof path - 1);
    return size > 0 ? QFile::decodeName(path) : QString();
}

void noteBackedUpDocument(const QString &backup, const QString &document)
{
    const QByteArray path = QFile::encodeName(document);
    if (document.startsWith(QLatin1Char('/')))
        ::setxattr(QFile::encodeName(backup).constData(), DocumentAttribute, path.constData(), size_t(path.size()), 0);
}

bool _zav_DecodeBackupFileName(const WCHAR *path, QString *document, QString *folderPart, QString *timePart)
{
    for (QString *out : { document, folderPart, timePart }) {
        if (out)
            out->clear();
    }
    QString whole = withSlashes(path);
    while (whole.endsWith(QLatin1Char('/')))
        whole.chop(1);
    const QFileInfo file(whole);
    QStringList parts = file.fileName().split(QLatin1Char('.'));
    // The extension may be missing.
    if (parts.size() > 2 && !timePattern().match(parts.last()).hasMatch())
        parts.removeLast();
    if (parts.size() < 3 || !timePattern().match(parts.last()).hasMatch())
        return false;
    const QString time = parts.takeLast(), source = parts.takeLast();
    const QString folder = QUrl::fromPercentEncoding(source.toLatin1());
    const QString name = parts.join(QLatin1Char('.'));
    if (document)
        *document = folder.startsWith(QLatin1Char('/')) ? QDir::cleanPath(folder + QLatin1Char('/') + name) : notedDocument(whole);
    if (document && document->isEmpty())
        *document = name;
    if (folderPart)
        *folderPart = source;
    if (timePart)
        *timePart = time;
    return true;
}

BOOL _zav_IsBackupOrRecorveryFile(const WCHAR *path)
{
    return _zav_DecodeBackupFileName(path, nullptr);
}

QString KTemporaryFileHelper::GenerateFile(const QString &extension, const QString &folder)
{
    QTemporaryFile file((folder.isEmpty() ? QDir::tempPath() + QLatin1String("/vyn-XXXXXX") : patternBeside(folder)) + extension);
    file.setAutoRemove(false);
    return file.open() ? file.fileName() : QString();
}
