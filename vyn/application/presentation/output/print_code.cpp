#include "vyn/application/presentation/output/print_code.h"

#include "core/runtime/downloads.h"
#include "core/runtime/log.h"
#include "vyn/application/presentation/presentation.h"

#include <QCoreApplication>
#include <QDate>
#include <QEventLoop>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

SyWatermarkInfo buildWatermarkInfo(KVPresentation *presentation)
{
    SyWatermarkInfo info;
    info.fileName = QFileInfo(presentation->fullPath()).fileName();
    if (!presentation->hasFile())
        info.fileName += QLatin1String(".pptx");
    info.date = QDate::currentDate().toString(Qt::ISODate);
    return info;
}

QString getWMCodeFromSyServer(const SyWatermarkInfo &info)
{
    const QString service = QStringLiteral("printCodes"), address = KDomainMgr::getInstance()->getDomainUrl(service);
    if (address.isEmpty())
        return {};
    ZDownloadParams params;
    params.permit = NetworkPermit::forService(service);
    params.url = QUrl(address);
    params.verb = "POST";
    params.headers = { { "Content-Type", "application/json" } };
    params.body = QJsonDocument(QJsonObject { { "fileName", info.fileName }, { "operation", info.operation }, { "number", info.number }, { "date", info.date } })
                      .toJson(QJsonDocument::Compact);
    ZDownloadTask task(params, QCoreApplication::translate("vyn_vynuil", "Asking for the code of this print"), nullptr);
    QEventLoop loop;
    QJsonObject answer;
    QObject::connect(&task, &ZDownloadTask::onSuccess, &loop, [&](TASKID, const QString &, const QByteArray &bytes) {
        answer = QJsonDocument::fromJson(bytes).object();
        loop.quit();
    });
    QObject::connect(&task, &ZDownloadTask::onError, &loop, [&](TASKID, const ZDownloadErrorInfo &error) {
        zrt::reportProblem(QCoreApplication::translate("vyn_vynuil", "No code for this print: %1").arg(error.message));
        loop.quit();
    });
    task.run();
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    return answer["statusValue"].toInt(-1) == 0 ? answer["wmcode"].toString() : QString();
}
