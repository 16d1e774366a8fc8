#include "vyn/automation/shapes/media/decoded_sound.h"

#include "vyn/animation/timing/sounds.h"
#include "vyn/automation/shapes/media/playable_medium.h"
#include "vyn/io/filters/closed_room.h"

#include <QFileInfo>
#include <QTemporaryDir>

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
    ClosedProcess decoder;
    decoder.room.show(from);
    decoder.room.lend(QFileInfo(to).path());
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
