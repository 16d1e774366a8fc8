#include "vyn/show/video/media_tools.h"

#include <QProcessEnvironment>

void keepOffline(QProcess *process)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    QStringList ranks;
    for (const char *name : { "souphttpsrc", "curlhttpsrc", "giosrc", "rtspsrc", "rtmpsrc", "rtmp2src", "udpsrc", "tcpclientsrc", "srtsrc", "hlsdemux",
             "hlsdemux2", "dashdemux", "dashdemux2", "mssdemux", "mssdemux2", "sdpdemux" })
        ranks.append(QLatin1String(name) + QLatin1String(":NONE"));
    environment.insert(QStringLiteral("GST_PLUGIN_FEATURE_RANK"), ranks.join(QLatin1Char(',')));
    process->setProcessEnvironment(environment);
}
