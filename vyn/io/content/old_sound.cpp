/*
 * Turns a sound of the document into a wave file with its cut and fades worked into the samples.
 * soundForOldPrograms takes only sounds whose bytes begin with RIFF and hands an uncut one back as
 * it is. For the others cutWave finds format and samples, copies the frames that are heard and has
 * soften scale those within a fade. What can't be cut comes back as empty bytes and ends as null.
 */
#include "vyn/io/content/old_sound.h"

#include "core/drawing/data_mgr.h"

#include <QtEndian>

#include <algorithm>
#include <cstring>

namespace {

// Zero when the number would reach past the end, so a missing format gives kind 0 and is turned
// down.
template <class T> T numberAt(const QByteArray &bytes, int at)
{
    return at + int(sizeof(T)) <= bytes.size() ? qFromLittleEndian<T>(bytes.constData() + at) : T();
}

/// One sample of one to four bytes, as loud as `gain` says.
void soften(char *sample, int width, double gain)
{
    constexpr int Whole = 4, Middle = 0x80; // samples of one byte lie around this
    char bytes[Whole] = {};
    // The sample fills the high bytes of a 32-bit number, which puts its sign bit on top whatever
    // its width.
    std::memcpy(bytes + Whole - width, sample, size_t(width));
    // One-byte samples become signed for the scaling: 0xC0 turns into 0x40, at gain 0.5 into 0x20,
    // and flipped back into 0xA0.
    if (width == 1)
        bytes[Whole - 1] = char(bytes[Whole - 1] ^ Middle);
    qToLittleEndian(qint32(qFromLittleEndian<qint32>(bytes) * gain), bytes);
    if (width == 1)
        bytes[Whole - 1] = char(bytes[Whole - 1] ^ Middle);
    std::memcpy(sample, bytes + Whole - width, size_t(width));
}

QByteArray cutWave(const QByteArray &wave, const MediaCut &cut)
{
    constexpr int FirstChunk = 12, ChunkHeader = 8, Plain = 1, Extended = 0xFFFE, ExtendedKind = 24;
    QByteArray format;
    for (qint64 at = FirstChunk; at + ChunkHeader <= wave.size();) {
        const QByteArray name = wave.mid(int(at), 4);
        const qint64 begin = at + ChunkHeader, size = std::min<qint64>(numberAt<quint32>(wave, int(at) + 4), wave.size() - begin);
        // A chunk of odd size is followed by a filler byte that its size leaves out.
        at = begin + size + size % 2;
        if (name == "fmt ")
            format = wave.mid(int(begin), int(size));
        if (name != "data")
            continue;
        const int kind = numberAt<quint16>(format, 0), channels = numberAt<quint16>(format, 2), frame = numberAt<quint16>(format, 12);
        const int width = channels ? frame / channels : 0;
        const double rate = numberAt<quint32>(format, 4) / 1000.0;
        if ((kind == Extended ? numberAt<quint16>(format, ExtendedKind) : kind) != Plain || width < 1 || width > 4)
            return {};
        // Cuts are in milliseconds and rate is frames per millisecond: of 1000 frames at rate 1,
        // cuts of 200 and 300 leave 500 from frame 200 on.
        const qint64 first = qint64(cut.start * rate), count = size / frame - first - qint64(cut.end * rate);
        if (count <= 0)
            return {};
        QByteArray sound = wave.mid(int(begin + first * frame), int(count * frame));
        for (qint64 i = 0; i < count; ++i) {
            const double in = cut.fadeIn > 0 ? i / (cut.fadeIn * rate) : 1, out = cut.fadeOut > 0 ? (count - i) / (cut.fadeOut * rate) : 1;
            for (int c = 0; c < channels && std::min(in, out) < 1; ++c)
                soften(sound.data() + i * frame + c * width, width, std::min(in, 1.0) * std::min(out, 1.0));
        }
        const auto chunk = [](const char *id, const QByteArray &content) {
            char length[4];
            qToLittleEndian(quint32(content.size()), length);
            return id + QByteArray(length, 4) + content + QByteArray(content.size() % 2, '\0');
        };
        return chunk("RIFF", "WAVE" + chunk("fmt ", format) + chunk("data", sound));
    }
    return {};
}

}

zbase::ByteSourcePtr soundForOldPrograms(IKExObjAtom *medium)
{
    const zbase::ByteSourcePtr data = medium->mediaKind() == MediaSound ? medium->data() : nullptr;
    const QByteArray bytes = data ? data->read() : QByteArray();
    if (!bytes.startsWith("RIFF"))
        return nullptr;
    const MediaCut cut = mediaCutOf(medium);
    const QByteArray heard = cut.isWhole() ? bytes : cutWave(bytes, cut);
    return cut.isWhole() ? data : heard.isEmpty() ? nullptr : zbase::byteSource(heard);
}
