/*
 * Asks a server for the code that marks a print. What people said of their prints lies in one
 * static record that lasts as long as the program. buildWatermarkInfo copies that record and adds
 * the file name and today's date, and getWMCodeFromSyServer posts the result as JSON and waits for
 * the answer. Where no address is known for the service, nothing is sent and the code is empty.
 */
#include "vyn/application/presentation/output/print_code.h"

#include "core/runtime/downloads.h"
#include "core/runtime/log.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/io/filters/long_work.h"

#include <QCoreApplication>
#include <QDate>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

static const QString service = QStringLiteral("printCodes");

static SyWatermarkInfo &infoOfPeople()
{
    static SyWatermarkInfo info;
    // Checked at every call, so a record set with an empty operation gets the word back at its
    // next use.
    if (info.operation.isEmpty())
        info.operation = QCoreApplication::translate("KxVynPrintDlg", "Print");
    return info;
}

void setWatermarkInfo(const SyWatermarkInfo &info)
{
    infoOfPeople() = info;
}

bool hasPrintCodes()
{
    return !KDomainMgr::getInstance()->getDomainUrl(service).isEmpty();
}

SyWatermarkInfo buildWatermarkInfo(KVPresentation *presentation)
{
    SyWatermarkInfo info = infoOfPeople();
    info.fileName = QFileInfo(presentation->fullPath()).fileName();
    // A presentation without a file has a bare title: "Talk" is sent as "Talk.pptx".
    if (!presentation->hasFile())
        info.fileName += QLatin1String(".pptx");
    info.date = QDate::currentDate().toString(Qt::ISODate);
    return info;
}

QString getWMCodeFromSyServer(const SyWatermarkInfo &info)
{
    if (!hasPrintCodes())
        return {};
    ZDownloadParams params;
    params.permit = NetworkPermit::forService(service);
    params.url = QUrl(KDomainMgr::getInstance()->getDomainUrl(service));
    params.verb = "POST";
    params.headers = { { "Content-Type", "application/json" } };
    const QJsonObject told { { "fileName", info.fileName }, { "operation", info.operation }, { "secret", info.secret }, { "scope", info.scope },
        { "number", info.number }, { "date", info.date }, { "distributionUnit", info.distributionUnit }, { "receiveUnit", info.receiveUnit },
        { "peopleInfo", info.people }, { "extra1", info.remark }, { "extra2", info.secondRemark } };
    params.body = QJsonDocument(told).toJson(QJsonDocument::Compact);
    const QString title = QCoreApplication::translate("vyn_vynuil", "Asking for the code of this print");
    ZDownloadTask task(params, title, nullptr);
    QJsonObject answer;
    bool isThere = false;
    // Both handlers write to locals by reference and must set isThere, because the wait below ends
    // on nothing else.
    QObject::connect(&task, &ZDownloadTask::onSuccess, &task, [&](TASKID, const QString &, const QByteArray &bytes) {
        answer = QJsonDocument::fromJson(bytes).object();
        isThere = true;
    });
    QObject::connect(&task, &ZDownloadTask::onError, &task, [&](TASKID, const ZDownloadErrorInfo &error) {
        zrt::reportProblem(QCoreApplication::translate("vyn_vynuil", "No code for this print: %1").arg(error.message));
        isThere = true;
    });
    task.run();
    waitFor(title, [&] { return isThere; });
    // A missing or non-numeric status counts as -1, so an error or a broken answer gives an empty
    // code.
    return answer["statusValue"].toInt(-1) == 0 ? answer["wmcode"].toString() : QString();
}
