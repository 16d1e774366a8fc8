#include "core/base/files_beside.h"

#include "core/base/server_files.h"

#include <QDir>
#include <QFileInfo>

bool liesBeside(const QString &file, const QString &folder)
{
    if (wouldCallHost(file, folder))
        return false;
    const QString place = QFileInfo(folder).canonicalFilePath(), real = QFileInfo(file).canonicalFilePath();
    if (place.isEmpty() || !real.startsWith(place + QLatin1Char('/')))
        return false;
    const QString below = real.mid(place.size());
    const bool isHome = place == QFileInfo(QDir::homePath()).canonicalFilePath();
    return !below.contains(QLatin1String("/.")) && !(isHome && below.count(QLatin1Char('/')) > 1);
}
