/*
 * Finds the real name of a file by opening it and asking the system what was opened. realPath()
 * stores each answer under the tidied path, and knownRealPath() reads it from there without a new
 * lookup. The mutex guards only that table and is not held during the lookup, so a slow disk
 * doesn't block other threads.
 */
#include "core/base/real_path.h"

#include "core/base/files.h"
#include "core/base/server_files.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QMutex>

#include <climits>
#include <memory>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

static QMutex s_mutex;

static QHash<QString, QString> &known()
{
    static auto *paths = new QHash<QString, QString>;
    return *paths;
}

static QString lookedUp(const QString &path)
{
    // O_PATH needs no right to read the file itself.
    const int place = ::open(QFile::encodeName(path).constData(), O_PATH | O_CLOEXEC);
    if (place < 0)
        return {};
    struct stat facts {};
    char name[PATH_MAX];
    const ssize_t length = ::readlink(("/proc/self/fd/" + QByteArray::number(place)).constData(), name, sizeof name);
    // Without this check, a file deleted meanwhile would get a name ending in " (deleted)".
    const bool isGone = !::fstat(place, &facts) && !facts.st_nlink;
    ::close(place);
    if (isGone)
        return {};
    // Without that folder of the system, as in some closed rooms.
    return length > 0 && name[0] == '/' ? QFile::decodeName(QByteArray(name, int(length))) : QFileInfo(path).canonicalFilePath();
}

QString placeWithoutLinks(const QString &path)
{
    // Shared with the lambda, so the answer has a place even if the lookup outlasts this call.
    const auto found = std::make_shared<QString>();
    const bool hasAnswer = !path.isEmpty() && askServer(path, [=] { *found = lookedUp(path); });
    return hasAnswer ? *found : QString();
}

QString realPath(const QString &path)
{
    const QString clean = stdPath(path), found = placeWithoutLinks(clean), real = found.isEmpty() ? clean : found;
    const QMutexLocker lock(&s_mutex);
    known().insert(clean, real);
    return real;
}

QString knownRealPath(const QString &path)
{
    const QMutexLocker lock(&s_mutex);
    return known().value(stdPath(path), stdPath(path));
}
