/*
 * Turns the sound of a file into 16-bit samples, bare or as WAV, by a GStreamer process of its
 * own. decodeSound() watches the growing output and kills a decoder that stalls or writes too
 * much; wavOfSound() calls it only for files that don't play as they are.
 */
#include "vyn/automation/shapes/media/decoded_sound.h"

#include "core/base/playable_medium.h"
#include "core/runtime/closed_room.h"
#include "vyn/animation/timing/sounds.h"

#include <QFileInfo>
#include <QTemporaryDir>

bool decodeSound(const QString &from, const QString &to, DecodedSound as, double seconds)
{
    if (!isPlayableFile(from))
        return false;
    // Split at spaces below, so no value put in may hold one.
    const QString way = QStringLiteral("-q filesrc location=%1 ! decodebin expose-all-streams=false caps=audio/x-raw ! audioconvert ! audioresample "
                                       "! audio/x-raw,format=S16LE,layout=interleaved,rate=%2,channels=%3%4 ! fdsink fd=1")
                            .arg(QLatin1String(ClosedProcess::Source))
                            .arg(DecodedRate)
                            .arg(DecodedChannels)
                            .arg(QLatin1String(as == DecodedSound::Wav ? " ! wavenc" : ""));
    ClosedProcess decoder;
    decoder.setSource(from);
    decoder.setStandardOutputFile(to);
    decoder.start(QStringLiteral("gst-launch-1.0"), way.split(QLatin1Char(' ')));
    // Some files make the decoder wait for ever.
    constexpr int Look = 500, Patience = 20000;
    // In bytes: 10 seconds make 10 * 44100 * 2 * 2 = 1764000. Six hours exceed an int.
    const double most = seconds * DecodedRate * DecodedChannels * sizeof(qint16);
    qint64 size = -1;
    // From -1, even an empty file counts as growth at first. Forty looks without growth make
    // 20000.
    for (int idle = 0; !decoder.waitForFinished(Look);) {
        const qint64 now = QFileInfo(to).size();
        idle = now > size ? 0 : idle + Look;
        size = now;
        if (idle < Patience && double(size) <= most)
            continue;
        decoder.kill();
        decoder.waitForFinished();
        // Stopped for its length, it is a success; stopped for standing still, a failure.
        return idle < Patience;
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
