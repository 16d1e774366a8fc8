#include "core/base/real_path.h"

#include "core/base/files.h"

#include <QFileInfo>
#include <QHash>
#include <QMutex>

static QMutex s_mutex;

static QHash<QString, QString> &known()
{
    static auto *paths = new QHash<QString, QString>;
    return *paths;
}

QString realPath(const QString &path)
{
    const QString clean = stdPath(path), found = QFileInfo(clean).canonicalFilePath(), real = found.isEmpty() ? clean : found;
    const QMutexLocker lock(&s_mutex);
    known().insert(clean, real);
    return real;
}

QString knownRealPath(const QString &path)
{
    const QMutexLocker lock(&s_mutex);
    return known().value(stdPath(path), stdPath(path));
}
