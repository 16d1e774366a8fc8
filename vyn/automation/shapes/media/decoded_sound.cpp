#include "vyn/automation/shapes/media/decoded_sound.h"

#include "vyn/animation/timing/sounds.h"
#include "vyn/automation/shapes/media/playable_medium.h"

#include <QFileInfo>
#include <QProcess>
#include <QProcessEnvironment>
#include <QTemporaryDir>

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

bool decodeSound(const QString &from, const QString &to, DecodedSound as)
{
    if (!isPlayableFile(from))
        return false;
    QStringList words { QStringLiteral("-q"), QStringLiteral("filesrc"), QStringLiteral("location=") + from };
    words += QStringLiteral("! decodebin expose-all-streams=false caps=audio/x-raw ! audioconvert ! audioresample ! audio/x-raw,format=S16LE,layout=interleaved,rate=%1,channels=%2")
                 .arg(DecodedRate)
                 .arg(DecodedChannels)
                 .split(QLatin1Char(' '));
    if (as == DecodedSound::Wav)
        words << QStringLiteral("!") << QStringLiteral("wavenc");
    words << QStringLiteral("!") << QStringLiteral("filesink") << QStringLiteral("location=") + to;
    QProcess decoder;
    keepOffline(&decoder);
    decoder.start(QStringLiteral("gst-launch-1.0"), words);
    // Some files make the decoder wait for ever.
    constexpr int Patience = 20000;
    for (qint64 size = -1; !decoder.waitForFinished(Patience);) {
        const qint64 now = QFileInfo(to).size();
        if (now <= size) {
            decoder.kill();
            decoder.waitForFinished();
            return false;
        }
        size = now;
    }
    return QFileInfo(to).size() > 0;
}

QString wavOfSound(const QString &path, const QTemporaryDir &folder)
{
    if (soundOfFile(path).kind == KEzuSoundEffect::Plays)
        return path;
    const QString made = folder.filePath(QFileInfo(path).completeBaseName() + QLatin1String(".wav"));
    return decodeSound(path, made, DecodedSound::Wav) ? made : QString();
}
