#include "vyn/application/backup/backup_files.h"

#include "core/base/files.h"
#include "core/base/strings.h"

#include <QDateTime>
#include <QDir>
#include <QHash>

#include <sys/file.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

/// Subfolders that are never offered.
const QString Aside = QStringLiteral("aside"), Originals = QStringLiteral("originals");

/// By path, the open file that carries the lock.
QHash<QString, int> &held()
{
    static QHash<QString, int> files;
    return files;
}

/// -1 when another process has it.
int lockFile(const QString &path)
{
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (file < 0 || ::flock(file, LOCK_EX | LOCK_NB) == 0)
        return file;
    ::close(file);
    return -1;
}

void letGo(const QString &path)
{
    if (held().contains(path))
        ::close(held().take(path));
}

}

QString backup::nameFor(const QString &folder, const QString &document, const QString &extension)
{
    WCHAR buffer[MaxPath];
    const HRESULT hr = _zav_EncodeBackupFileName(wstr(folder), wstr(document), 1, 0, 1, 1, wstr(extension), buffer);
    return SUCCEEDED(hr) ? toQString(buffer) : QString();
}

void backup::hold(const QString &path)
{
    letGo(path);
    const int file = lockFile(path);
    if (file >= 0)
        held().insert(path, file);
}

void backup::remove(const QString &path)
{
    letGo(path);
    // Who looked at an old one may want to do it again; cleanUp() takes it.
    const QString folder = QFileInfo(path).dir().dirName();
    if (folder != Aside && folder != Originals)
        QFile::remove(path);
}

static constexpr char PlaceAttribute[] = "user.vyn.place";

void backup::setPlace(const QString &path, const Place &place)
{
    const QByteArray text = QByteArray::number(place.view) + ' ' + QByteArray::number(place.slide);
    ::setxattr(QFile::encodeName(path).constData(), PlaceAttribute, text.constData(), size_t(text.size()), 0);
}

backup::Place backup::placeOf(const QString &path)
{
    char text[32] = {};
    const ssize_t size = ::getxattr(QFile::encodeName(path).constData(), PlaceAttribute, text, sizeof text - 1);
    const QList<QByteArray> numbers = QByteArray(text, int(std::max<ssize_t>(size, 0))).split(' ');
    return { numbers.value(0).toInt(), numbers.value(1).toInt() };
}

QStringList backup::findLost(const QString &folder)
{
    QStringList lost;
    QHash<QString, QString> latest; ///< by document
    // Names end with the time, so the newest of a document comes first.
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files, QDir::Name | QDir::Reversed)) {
        const QString path = file.absoluteFilePath();
        QString document;
        if (!file.size() || held().contains(path) || !_zav_DecodeBackupFileName(wstr(path), &document))
            continue;
        const int lock = lockFile(path);
        if (lock < 0)
            continue;
        ::close(lock);
        // Without a folder it was never saved, and others may have been called the same.
        if (QDir::isAbsolutePath(document) && latest.contains(document)) {
            putAside(path);
        } else {
            latest.insert(document, path);
            lost.append(path);
        }
    }
    return lost;
}

QVector<backup::Copy> backup::findAll(const QString &folder)
{
    QVector<Copy> all;
    for (const QString &place : { QString(), QLatin1Char('/') + Aside, QLatin1Char('/') + Originals }) {
        for (const QFileInfo &file : QDir(folder + place).entryInfoList(QDir::Files)) {
            QString document;
            if (file.size() && _zav_DecodeBackupFileName(wstr(file.absoluteFilePath()), &document))
                all.append({ file.absoluteFilePath(), document, file.lastModified() });
        }
    }
    std::sort(all.begin(), all.end(), [](const Copy &a, const Copy &b) { return a.time > b.time; });
    return all;
}

void backup::clearAll(const QString &folder)
{
    for (const Copy &copy : findAll(folder)) {
        const int lock = held().contains(copy.path) ? -1 : lockFile(copy.path);
        if (lock < 0)
            continue;
        QFile::remove(copy.path);
        ::close(lock);
    }
}

void backup::putAside(const QString &path)
{
    const QFileInfo file(path);
    const QDir folder = file.dir();
    letGo(path);
    folder.mkdir(Aside);
    const QString place = folder.filePath(Aside + QLatin1Char('/') + file.fileName());
    QFile::remove(place);
    QFile::rename(path, place);
}

void backup::keepOriginal(const QString &folder, const QString &document)
{
    const QString place = folder + QLatin1Char('/') + Originals;
    const QString copy = nameFor(place, document, QLatin1Char('.') + QFileInfo(document).suffix());
    if (!copy.isEmpty() && QDir().mkpath(place))
        QFile::copy(document, copy);
}

void backup::cleanUp(const QString &folder, int days)
{
    const QDateTime oldest = QDateTime::currentDateTime().addDays(-days);
    for (const QString &name : { Aside, Originals }) {
        for (const QFileInfo &file : QDir(folder + QLatin1Char('/') + name).entryInfoList(QDir::Files)) {
            // When it came here, not when the document was written.
            if (file.metadataChangeTime() < oldest)
                QFile::remove(file.absoluteFilePath());
        }
    }
}
