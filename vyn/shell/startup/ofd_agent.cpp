/*
 * Serves requests from the event loop: run connects and enters it, each arrival of data calls
 * answer, and answer converts the files one after the other and writes a line for each. The
 * signals are connected in the constructor, before run can bring the first data or a hang-up.
 */
#include "vyn/shell/startup/ofd_agent.h"

#include "core/app/application/application.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"

#include <QJsonDocument>
#include <QJsonObject>

#include <cstdio>

using zbase::tv_stdptr;

KPipCvtOFDAgent::KPipCvtOFDAgent(const QString &pipeline)
    : m_name(pipeline)
{
    connect(&m_pipeline, &QLocalSocket::readyRead, this, &KPipCvtOFDAgent::answer);
    connect(&m_pipeline, &QLocalSocket::disconnected, qApp, [] { QCoreApplication::quit(); });
}

int KPipCvtOFDAgent::run()
{
    constexpr int Patience = 5000;
    m_pipeline.connectToServer(m_name);
    if (m_pipeline.waitForConnected(Patience))
        return KApplication::exec();
    std::fprintf(stderr, "Nobody listens at %s.\n", qUtf8Printable(m_name));
    return 1;
}

void KPipCvtOFDAgent::answer()
{
    // One signal may bring several lines, or part of one, which waits for its rest. A line that
    // isn't JSON becomes an empty object, so its source is empty and the answer is false.
    while (m_pipeline.canReadLine()) {
        const QJsonObject request = QJsonDocument::fromJson(m_pipeline.readLine()).object();
        const bool isDone = convertToOfd(request[QLatin1String("source")].toString(), request[QLatin1String("target")].toString());
        m_pipeline.write(QJsonDocument(QJsonObject { { "done", isDone } }).toJson(QJsonDocument::Compact) + '\n');
    }
}

bool KPipCvtOFDAgent::convertToOfd(const QString &source, const QString &target)
{
    VynOpenArgs args;
    args.quiet = true;
    args.addToRecentFiles = false;
    tv_stdptr<KVPresentation> presentation;
    if (source.isEmpty() || FAILED(KVApplication::getInstance()->presentations()->openFile(source, args, presentation.put())) || !presentation)
        return false;
    const HRESULT hr = presentation->ExportToOfd(zbase::tv_bstr(target).get());
    presentation->Close(VARIANT_FALSE);
    return SUCCEEDED(hr);
}
