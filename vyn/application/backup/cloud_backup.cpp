#include "vyn/application/backup/cloud_backup.h"

#include "core/runtime/downloads.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QElapsedTimer>
#include <QFile>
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
    QString address = KDomainMgr::getInstance()->getDomainUrl(service);
    QElapsedTimer &last = sent[document];
    QFile file(path);
    if (!isCopiedToCloud() || address.isEmpty() || (last.isValid() && last.elapsed() < Pause) || !file.open(QIODevice::ReadOnly))
        return;
    last.start();
    if (!address.endsWith(QLatin1Char('/')))
        address += QLatin1Char('/');
    // Presentations of the same name lie in several folders.
    const QByteArray folder = QCryptographicHash::hash(document.toUtf8(), QCryptographicHash::Sha1).toHex().left(8);
    const QString name = QFileInfo(document).completeBaseName() + QLatin1Char('.') + QFileInfo(path).suffix();
    ZDownloadParams params;
    params.permit = NetworkPermit::forService(service);
    params.url = QUrl(address + QString::fromLatin1(folder + '/' + QUrl::toPercentEncoding(name)));
    params.verb = "PUT";
    params.body = file.readAll();
    auto *task = new ZDownloadTask(params, QCoreApplication::translate("vyn_vyncore", "Sending a backup"), qApp);
    QObject::connect(task, &ZDownloadTask::onSuccess, task, &QObject::deleteLater);
    QObject::connect(task, &ZDownloadTask::onError, task, [task, document](TASKID, const ZDownloadErrorInfo &error) {
        sent.remove(document);
        zrt::reportProblem(QCoreApplication::translate("vyn_vyncore", "The backup in the cloud failed: %1").arg(error.message));
        task->deleteLater();
    });
    task->run();
}
