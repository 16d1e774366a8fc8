/*
 * Talks to a configured service about the rights of documents. requestFor() and takeAnswer()
 * translate between JSON bytes and rights, while protect() sends a whole file and has the answer
 * saved at the target path.
 */
#include "vyn/application/services/document_rights.h"

#include "core/runtime/downloads.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

static const QString Service = QStringLiteral("documentRights");

bool document_rights::isAvailable()
{
    return !KDomainMgr::getInstance()->getDomainUrl(Service).isEmpty();
}

QByteArray document_rights::requestFor(const QJsonValue &rights, bool isReadOnly)
{
    const QJsonObject request { { "docRights", rights }, { "isInformUser", false }, { "isPDF", true }, { "readOnly", isReadOnly } };
    return QJsonDocument(request).toJson(QJsonDocument::Compact);
}

bool document_rights::takeAnswer(const QByteArray &answer, QJsonValue &rights)
{
    const QJsonDocument read = QJsonDocument::fromJson(answer);
    // Anything but a JSON object fails and leaves the rights untouched. An object without the key
    // succeeds with a null value.
    if (!read.isObject())
        return false;
    const QJsonValue own = read.object()["docrights"];
    rights = own.isUndefined() ? QJsonValue() : own;
    return true;
}

// An empty text passed to done means success, otherwise it is the error. It is called before this
// returns if the source can't be opened, and from the task's signals after that.
void document_rights::protect(const QString &source, const QString &target, const QJsonValue &rights, const QString &title, QObject *owner,
    const std::function<void(const QString &)> &done)
{
    QFile file(source);
    if (!file.open(QIODevice::ReadOnly))
        return done(file.errorString());
    ZDownloadParams params;
    params.permit = NetworkPermit::forService(Service);
    const QString address = KDomainMgr::getInstance()->getDomainUrl(Service);
    // Avoids a double or missing slash, whether or not the configured address ends with one.
    params.url = QUrl(address + QLatin1String(address.endsWith(QLatin1Char('/')) ? "protect" : "/protect"));
    params.verb = "POST";
    params.headers = { { "Content-Type", "application/json" } };
    // The file is held in memory as a whole, and Base64 makes 4 characters of every 3 bytes.
    params.body = QJsonDocument(QJsonObject { { "docrights", rights }, { "file", QString::fromLatin1(file.readAll().toBase64()) } }).toJson(QJsonDocument::Compact);
    params.savePath = target;
    params.limit = 1 << 30;
    auto *task = new ZDownloadTask(params, title, owner);
    QObject::connect(task, &ZDownloadTask::onSuccess, task, [task, done] {
        // Deferred, since the task is still emitting the signal.
        task->deleteLater();
        done({});
    });
    QObject::connect(task, &ZDownloadTask::onError, task, [task, done](TASKID, const ZDownloadErrorInfo &error) {
        task->deleteLater();
        done(error.message);
    });
    task->run();
}
