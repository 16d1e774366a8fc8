#include "core/base/files_beside.h"

#include "core/base/server_files.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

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

bool cameAlong(const QString &file, const QString &folder)
{
    static const QStringList collections = [] {
        QStringList all;
        for (const auto kind : { QStandardPaths::HomeLocation, QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation,
                 QStandardPaths::PicturesLocation, QStandardPaths::MusicLocation, QStandardPaths::MoviesLocation, QStandardPaths::TempLocation })
            all.append(QFileInfo(QStandardPaths::writableLocation(kind)).canonicalFilePath());
        return all;
    }();
    return liesBeside(file, folder) && !collections.contains(QFileInfo(folder).canonicalFilePath());
}
