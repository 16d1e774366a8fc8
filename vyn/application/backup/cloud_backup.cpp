/*
 * Sends a backup file to the server of the "backup" service, at most once in ten minutes for each
 * document. Nothing is sent while the switch in the settings is off or the service has no address.
 * The times of the last uploads are held in a table that lives as long as the process.
 */
#include "vyn/application/backup/cloud_backup.h"

#include "core/runtime/downloads.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "vyn/application/services/upload.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QHash>

static constexpr const WCHAR *Section = u"Application Settings", *Switch = u"CloudBackup";

bool backup::isCopiedToCloud()
{
    return _zav_RegQueryValueI(RootVyn, Section, Switch, 0);
}

void backup::setCopiedToCloud(bool on)
{
    _zav_RegSetValueI(RootVyn, Section, Switch, on);
}

void backup::copyToCloud(const QString &path, const QString &document)
{
    constexpr int Pause = 10 * 60 * 1000;
    static QHash<QString, QElapsedTimer> sent;
    const QString service = QStringLiteral("backup");
    if (!isCopiedToCloud() || KDomainMgr::getInstance()->getDomainUrl(service).isEmpty())
        return;
    QElapsedTimer &last = sent[document];
    if (last.isValid() && last.elapsed() < Pause)
        return;
    // The time is noted before the upload ends, so calls meanwhile don't send the document again.
    // A failure removes it, and the next call may try at once.
    last.start();
    const QString title = QCoreApplication::translate("vyn_vyncore", "Sending a backup");
    uploadFile(service, path, uploadPath(document, QFileInfo(path).suffix()), title, qApp, [document](const QString &, const QString &error) {
        if (error.isEmpty())
            return;
        sent.remove(document);
        zrt::reportProblem(QCoreApplication::translate("vyn_vyncore", "The backup in the cloud failed: %1").arg(error));
    });
}
