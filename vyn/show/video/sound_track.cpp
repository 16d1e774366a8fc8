/*
 * Gathers sounds and mixes them into one 16-bit WAV file. Mixing first writes a header and silence
 * of the full length, then decodes each distinct file once into a temporary folder and adds its
 * samples through memory maps. Overlapping sounds are therefore summed in place, and one that
 * cannot be decoded leaves the others as they are.
 */
#include "vyn/show/video/sound_track.h"

#include "core/base/temporary_files.h"
#include "vyn/automation/shapes/media/decoded_sound.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>

namespace {

constexpr int Rate = DecodedRate, Channels = DecodedChannels;
constexpr double SamplesOfMillisecond = Rate / 1000.0;

QByteArray headerOf(quint32 bytes)
{
    // The type of the value sets how many bytes are written, so each cast must match the width of
    // its header field.
    const auto number = [](auto value) {
        const auto little = qToLittleEndian(value);
        return QByteArray(reinterpret_cast<const char *>(&little), sizeof little);
    };
    constexpr quint16 Plain = 1, Bits = 16, Frame = Channels * Bits / 8;
    // The RIFF size counts what follows its first 8 bytes: 36 more of the header, then the
    // samples.
    return "RIFF" + number(bytes + 36) + "WAVEfmt " + number(quint32(16)) + number(Plain) + number(quint16(Channels)) + number(quint32(Rate))
        + number(quint32(Rate * Frame)) + number(Frame) + number(Bits) + "data" + number(bytes);
}

void addSound(const HeardSound &sound, const qint16 *source, qint64 sourceFrames, qint16 *target, qint64 targetFrames)
{
    const auto samples = [sourceFrames](double cut) { return qint64(qBound(0., cut * SamplesOfMillisecond, double(sourceFrames))); }; // files may say less than nothing
    const qint64 from = samples(sound.from), end = sourceFrames - samples(sound.cutEnd);
    const qint64 own = end - from, begin = qint64(sound.begins * SamplesOfMillisecond);
    // Past this point own is at least 1, which the remainder below divides by.
    if (own <= 0 || begin >= targetFrames)
        return;
    // The length may be infinite, so it is bounded as a double before it becomes an integer.
    const double wanted = std::min(sound.length * SamplesOfMillisecond, sound.loops ? double(targetFrames) : double(own));
    const qint64 length = std::min(qint64(wanted), targetFrames - begin);
    const double fadeIn = sound.fadeIn * SamplesOfMillisecond, fadeOut = sound.fadeOut * SamplesOfMillisecond;
    // A sound that begins before the film skips its early frames, so that begin + i never falls
    // below 0.
    for (qint64 i = std::max<qint64>(0, -begin); i < length; ++i) {
        // Fades go by the place within one pass: a loop fades at every repeat, while a length that
        // stops a pass early brings no fade of its own.
        const qint64 at = i % own;
        double gain = sound.volume;
        if (at < fadeIn)
            gain *= double(at) / fadeIn;
        if (own - at < fadeOut)
            gain *= double(own - at) / fadeOut;
        for (int channel = 0; channel < Channels; ++channel) {
            qint16 &sample = target[(begin + i) * Channels + channel];
            const double sum = qFromLittleEndian(sample) + gain * qFromLittleEndian(source[(from + at) * Channels + channel]);
            sample = qToLittleEndian(qint16(std::lround(std::clamp(sum, -32768.0, 32767.0))));
        }
    }
}

}

void SoundTrack::add(HeardSound sound)
{
    if (!sound.file.isEmpty() && sound.volume > 0 && sound.length > 0)
        m_sounds.push_back(std::move(sound));
}

bool SoundTrack::mix(const QString &wav, double length) const
{
    constexpr qint64 FrameBytes = Channels * sizeof(qint16), MostBytes = 0xFFFFFF00;
    const qint64 frames = std::min(qint64(length * SamplesOfMillisecond), MostBytes / FrameBytes);
    TemporaryFolder folder;
    QFile file(wav);
    const QByteArray header = headerOf(quint32(frames * FrameBytes));
    if (!folder.isValid() || !file.open(QIODevice::ReadWrite | QIODevice::Truncate) || file.write(header) != header.size()
        || !file.resize(header.size() + frames * FrameBytes))
        return false;
    // Zero frames leave a file of just the header; there is nothing to map then, and that counts
    // as success.
    uchar *target = frames ? file.map(0, file.size()) : nullptr;
    if (!target)
        return frames == 0;
    // Only where its end is cut or fades, somebody has to know how long it is.
    constexpr double Longest = 6 * 3600, Spare = 1;
    // Sounds that share a file share its decoding, so the longest need counts. From 600 in a film
    // of 4000 ms gives 5.6 seconds; beginning at -2000 makes that 7.6.
    const auto secondsOf = [&](const QString &name) {
        double most = 0;
        for (const HeardSound &sound : m_sounds) {
            if (sound.file == name)
                most = std::max(most, sound.cutEnd > 0 || sound.fadeOut > 0 || sound.loops ? Longest : (sound.from + length - std::min(0., sound.begins)) / 1000 + Spare);
        }
        return std::min(most, Longest);
    };
    std::map<QString, QString> decoded;
    for (const HeardSound &sound : m_sounds) {
        const auto [found, isNew] = decoded.try_emplace(sound.file, folder.filePath(QString::number(decoded.size())));
        // A failed decoding leaves an empty path in the map, so later uses of the file stay silent
        // without another try.
        if (isNew && !decodeSound(sound.file, found->second, DecodedSound::Samples, secondsOf(sound.file)))
            found->second.clear();
        QFile samples(found->second);
        const uchar *source = !found->second.isEmpty() && samples.open(QIODevice::ReadOnly) ? samples.map(0, samples.size()) : nullptr;
        if (source)
            addSound(sound, reinterpret_cast<const qint16 *>(source), samples.size() / FrameBytes, reinterpret_cast<qint16 *>(target + header.size()), frames);
    }
    return file.unmap(target);
}
