#include "core/base/playable_medium.h"

#include "core/base/budget.h"
#include "core/base/files.h"
#include "core/base/unpacked.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>
#include <limits>
#include <string_view>

namespace {

struct Signature {
    int offset;
    QByteArray bytes;
};

// Containers that say in their first bytes what they are.
const Signature kContainers[] = {
    { 0, QByteArray::fromHex("1A45DFA3") }, // Matroska, WebM
    { 0, QByteArray::fromHex("3026B2758E66CF11") }, // Windows Media
    { 0, QByteArray::fromHex("000001BA") }, // MPEG program stream
    { 0, QByteArray::fromHex("000001B3") }, // MPEG video
    { 0, "OggS" },
    { 0, "fLaC" },
    { 0, "FLV\1" },
    { 0, "MThd" },
    { 0, "#!AMR" },
    { 0, ".snd" },
    { 8, "WAVE" },
    { 8, "RMID" },
    { 8, "AVI " },
    { 8, "AIFF" },
    { 8, "AIFC" },
};

using Bytes = std::string_view; // others own them
Bytes bytesOf(const QByteArray &bytes) { return { bytes.constData(), size_t(bytes.size()) }; }

struct Atom {
    Bytes kind, content;
    bool isWhole = false; ///< all that it claims to hold is there
};

/// Takes the next atom of a film off the bytes. False at the end, or when they are none.
bool takeAtom(Bytes *bytes, Atom *out)
{
    constexpr size_t Header = 8, LongHeader = 16;
    if (bytes->size() < Header || !Budget::take(1))
        return false;
    quint64 size = qFromBigEndian<quint32>(bytes->data());
    size_t header = Header;
    if (size == 1 && bytes->size() >= LongHeader) {
        size = qFromBigEndian<quint64>(bytes->data() + Header);
        header = LongHeader;
    }
    if (size == 0) // reaches to the end
        size = bytes->size();
    if (size < header)
        return false;
    const size_t end = std::min<quint64>(size, bytes->size());
    *out = { bytes->substr(4, 4), bytes->substr(header, end - header), size <= bytes->size() };
    bytes->remove_prefix(end);
    return true;
}

/// Whether the description of a film sends the player elsewhere. Some are packed.
bool namesAnotherFilm(Bytes description, int depth = 0)
{
    constexpr int Deep = 4, MostBytes = 64 << 20, BytesOfStep = 100;
    Atom atom;
    while (takeAtom(&description, &atom)) {
        if (atom.kind == "rmra" || atom.kind == "rmda" || atom.kind == "rdrf")
            return true;
        if (atom.kind == "cmov" && (depth >= Deep || namesAnotherFilm(atom.content, depth + 1)))
            return true;
        if (atom.kind != "cmvd")
            continue;
        const QByteArray plain = unpackedWithLength(QByteArray::fromRawData(atom.content.data(), int(atom.content.size())), MostBytes);
        if (plain.isEmpty() || depth >= Deep || !Budget::take(plain.size() / BytesOfStep) || namesAnotherFilm(bytesOf(plain), depth + 1))
            return true;
        Bytes rest = bytesOf(plain);
        Atom inner;
        while (takeAtom(&rest, &inner)) {
            if (inner.kind == "moov" && namesAnotherFilm(inner.content, depth + 1))
                return true;
        }
    }
    return false;
}

bool beginsWithAtom(Bytes bytes)
{
    static constexpr Bytes kFirst[] = { "ftyp", "moov", "mdat", "free", "skip", "wide", "pnot", "PICT", "pict", "uuid", "moof", "styp", "sidx", "junk", "udta", "meta",
        "ssix", "prft", "emsg", "mfra", "pdin", "prfl", "ediw" };
    return std::find(std::begin(kFirst), std::end(kFirst), bytes.substr(std::min<size_t>(4, bytes.size()), 4)) != std::end(kFirst);
}

bool isFilmOfAtoms(Bytes bytes)
{
    Atom atom;
    while (takeAtom(&bytes, &atom)) {
        // Players make room for all that a description claims to hold.
        if (atom.kind == "rmra" || (atom.kind == "moov" && (!atom.isWhole || namesAnotherFilm(atom.content))))
            return false;
    }
    return true;
}

/// Packets of a transport stream begin alike; those of cameras have a time before each.
bool isTransportStream(const QByteArray &bytes)
{
    constexpr char Sync = 0x47;
    constexpr int Packet = 188, Time = 4;
    return (bytes.size() > Packet && bytes[0] == Sync && bytes[Packet] == Sync)
        || (bytes.size() > 2 * Time + Packet && bytes[Time] == Sync && bytes[2 * Time + Packet] == Sync);
}

/// Some players look for addresses in any text, whatever it begins with.
bool isText(const QByteArray &bytes)
{
    constexpr int Enough = 256; // no sound or film goes that far without one of these
    return std::none_of(bytes.begin(), bytes.begin() + std::min(bytes.size(), Enough), [](char c) { return uchar(c) < ' ' && c != '\t' && c != '\n' && c != '\r'; });
}

/// What players skip before an MP3: tags, and zeros behind each, unless these belong to a length.
QByteArray withoutTags(const QByteArray &bytes)
{
    constexpr int Header = 10, HasFooter = 0x10;
    int begin = 0;
    while (bytes.size() - begin >= Header && bytesOf(bytes).substr(size_t(begin), 3) == "ID3") {
        int size = 0;
        for (int i = 6; i < Header; ++i)
            size = size << 7 | (bytes[begin + i] & 0x7F);
        begin += std::min(bytes.size() - begin, Header + size + (bytes[begin + 5] & HasFooter ? Header : 0));
        while (begin < bytes.size() && !bytes[begin] && !beginsWithAtom(bytesOf(bytes).substr(size_t(begin))))
            ++begin;
    }
    return QByteArray::fromRawData(bytes.constData() + begin, bytes.size() - begin);
}

}

bool isPlayableMedium(const QByteArray &whole)
{
    constexpr int64_t Work = 3000000;
    Budget budget(Work);
    const Budget::Use measured(&budget);
    const QByteArray bytes = withoutTags(whole);
    // What is behind the last atom that was read may lead anywhere. The length of the first one may look like the sign of another container.
    if (beginsWithAtom(bytesOf(bytes)))
        return bytes.size() == whole.size() && isFilmOfAtoms(bytesOf(bytes)) && !budget.isSpent(); // films have no such tag
    // Else a list of addresses would pass for one.
    const bool hasChunks = bytes.startsWith("RIFF") || bytes.startsWith("RIFX") || bytes.startsWith("RF64") || bytes.startsWith("FORM");
    const bool isKnown = std::any_of(std::begin(kContainers), std::end(kContainers), [&](const Signature &signature) {
        return (hasChunks || !signature.offset) && bytes.mid(signature.offset, signature.bytes.size()) == signature.bytes;
    });
    const bool isFrameOfSound = bytes.size() > 2 && uchar(bytes[0]) == 0xFF && (uchar(bytes[1]) & 0xE0) == 0xE0 && uchar(bytes[1]) != 0xFF
        && uchar(bytes[1]) != 0xFE; // FF FE begins a text
    return isFrameOfSound || ((isKnown || isTransportStream(bytes)) && !isText(bytes));
}

QByteArray descriptionOfMedium(const std::function<QByteArray(qint64 place, qint64 count)> &read)
{
    constexpr int Header = 8, LongHeader = 16, MostAtoms = 100000;
    constexpr qint64 Begin = 1 << 16, MostBytes = 64 << 20;
    const QByteArray begin = read(0, Begin);
    if (!beginsWithAtom(bytesOf(begin)))
        return begin.startsWith("ID3") ? read(0, MostBytes) : begin; // tags hold pictures
    QByteArray description;
    qint64 at = 0;
    for (int i = 0; i < MostAtoms; ++i) {
        const QByteArray header = read(at, LongHeader);
        if (header.size() < Header)
            return description;
        const quint32 told = qFromBigEndian<quint32>(header.constData());
        const qint64 size = told == 1 && header.size() == LongHeader ? qFromBigEndian<qint64>(header.constData() + Header) : told;
        const QByteArray kind = header.mid(4, 4);
        const QByteArray atom = kind == "moov" ? read(at, size > 0 ? std::min(size, MostBytes) : MostBytes) : QByteArray("\0\0\0\b", 4) + kind;
        if (atom.size() < Header || atom.size() == MostBytes)
            break;
        description += atom;
        if (size < Header || size > std::numeric_limits<qint64>::max() - at) // it reaches to the end, or makes no sense
            return description;
        at += size;
    }
    return {}; // who doesn't see all of it can't tell where it leads
}

QByteArray descriptionOfFile(const QString &path)
{
    QFile file(path);
    const auto read = [&file](qint64 place, qint64 count) { return file.seek(place) ? file.read(count) : QByteArray(); };
    return openToRead(file) ? descriptionOfMedium(read) : QByteArray();
}

bool isPlayableFile(const QString &path) { return isPlayableMedium(descriptionOfFile(path)); }

int turnOfFilm(const QByteArray &bytes)
{
    constexpr int TimesOfTrack = 40, LongTimesOfTrack = 52, RightAngle = 90; // before the matrix by which its pictures are shown
    Atom film;
    for (Bytes atoms = bytesOf(bytes); film.kind != "moov";) {
        if (!takeAtom(&atoms, &film))
            return 0;
    }
    for (Atom track; takeAtom(&film.content, &track);) {
        Bytes parts = track.kind == "trak" ? track.content : Bytes();
        for (Atom head; takeAtom(&parts, &head);) {
            const size_t matrix = !head.content.empty() && head.content[0] == 1 ? LongTimesOfTrack : TimesOfTrack;
            if (head.kind != "tkhd" || head.content.size() < matrix + 2 * 4)
                continue;
            const qint32 across = qFromBigEndian<qint32>(head.content.data() + matrix), down = qFromBigEndian<qint32>(head.content.data() + matrix + 4);
            if (down || across < 0)
                return across < 0 ? 2 * RightAngle : down > 0 ? RightAngle : 3 * RightAngle;
        }
    }
    return 0;
}
