/*
 * Makes a path for a document's upload and sends a file there with PUT. A file that can't be
 * opened is reported before uploadFile returns, all else through the signals of the task.
 */
#include "vyn/application/services/upload.h"

#include "core/runtime/downloads.h"

#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>

QString uploadPath(const QString &document, const QString &extension)
{
    // Eight hex digits of the hash stand for the full path. For /a/talk.v2.pptx and the extension
    // pdf they are followed by /talk.v2.pdf, as only the last suffix goes.
    const QByteArray folder = QCryptographicHash::hash(document.toUtf8(), QCryptographicHash::Sha1).toHex().left(8);
    return QString::fromLatin1(folder + '/' + QUrl::toPercentEncoding(QFileInfo(document).completeBaseName() + QLatin1Char('.') + extension));
}

void uploadFile(const QString &service, const QString &file, const QString &path, const QString &title, QObject *owner,
    const std::function<void(const QString &address, const QString &error)> &done)
{
    QFile source(file);
    if (!source.open(QIODevice::ReadOnly))
        return done({}, source.errorString());
    QString address = KDomainMgr::getInstance()->getDomainUrl(service);
    address += (address.endsWith(QLatin1Char('/')) ? QString() : QStringLiteral("/")) + path;
    ZDownloadParams params;
    params.permit = NetworkPermit::forService(service);
    params.url = QUrl(address);
    params.verb = "PUT";
    params.body = source.readAll();
    auto *task = new ZDownloadTask(params, title, owner);
    QObject::connect(task, &ZDownloadTask::onSuccess, task, [task, address, done] {
        // The task is still sending its signal here, so it can't be deleted at once.
        task->deleteLater();
        done(address, {});
    });
    QObject::connect(task, &ZDownloadTask::onError, task, [task, done](TASKID, const ZDownloadErrorInfo &error) {
        task->deleteLater();
        done({}, error.message);
    });
    task->run();
}
