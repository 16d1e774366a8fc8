#include "core/base/film_places.h"

#include <QRegularExpression>
#include <QtEndian>

#include <algorithm>
#include <utility>
#include <vector>

namespace zbase {

namespace {

struct Range {
    int64_t place;
    int size;
    bool isText; ///< else all of it is numbers
};

/// As long as the other one, so that all else stays where it is.
class WithoutNumbers final : public ByteSource {
public:
    WithoutNumbers(ByteSourcePtr film, std::vector<Range> ranges)
        : m_film(std::move(film))
        , m_ranges(std::move(ranges))
        , m_checksum(0)
    {
        m_isWhole = copyTo([this](const QByteArray &piece) {
            m_checksum = checksumOf(piece, m_checksum);
            return true;
        });
    }
    bool isWhole() const { return m_isWhole; }
    int64_t size() const override { return m_film->size(); }
    uint32_t checksum() const override { return m_checksum; }
    QByteArray read() const override { return blanked(m_film->read(), 0); }
    QByteArray readFrom(int64_t place, int64_t count) const override { return blanked(m_film->readFrom(place, count), place); }
    bool copyTo(const std::function<bool(const QByteArray &)> &take) const override
    {
        int64_t place = 0;
        return m_film->copyTo([&](const QByteArray &piece) {
            const int64_t begin = std::exchange(place, place + piece.size());
            return take(blanked(piece, begin));
        });
    }
    QString name() const override { return m_film->name(); }

private:
    QByteArray blanked(QByteArray bytes, int64_t begin) const
    {
        auto range = std::lower_bound(m_ranges.begin(), m_ranges.end(), begin, [](const Range &each, int64_t place) { return each.place + each.size <= place; });
        for (; range != m_ranges.end() && range->place < begin + bytes.size(); ++range) {
            const int64_t first = std::max(range->place - begin, int64_t(0)), end = std::min(range->place - begin + range->size, int64_t(bytes.size()));
            for (int64_t at = first; at < end; ++at) {
                if (!range->isText)
                    bytes[int(at)] = 0;
                else if (bytes.at(int(at)) >= '0' && bytes.at(int(at)) <= '9')
                    bytes[int(at)] = '0';
            }
        }
        return bytes;
    }

    const ByteSourcePtr m_film;
    const std::vector<Range> m_ranges;
    uint32_t m_checksum;
    bool m_isWhole;
};

/// What a film says of itself, and where.
struct Description {
    int64_t place = 0;
    QByteArray bytes {};
};

constexpr int HeadSize = 16, MostAtoms = 1000;

/// 0 where none begins.
int64_t atomSize(const QByteArray &head, int64_t left)
{
    const int64_t said = head.size() < HeadSize ? 0 : qFromBigEndian<quint32>(head.constData()), size = said == 1 ? qFromBigEndian<qint64>(head.constData() + 8) : said;
    return size < 8 || size > left ? 0 : size;
}

int lengthOfDescription(const QByteArray &head, int64_t size)
{
    constexpr int64_t Longest = 64 << 20;
    return head.mid(4, 4) == "moov" ? int(std::min(size, Longest)) : 0;
}

Description descriptionIn(const ByteSource &film)
{
    int64_t at = 0;
    for (int i = 0; i < MostAtoms; ++i) {
        const QByteArray head = film.readFrom(at, HeadSize);
        const int64_t size = atomSize(head, film.size() - at);
        if (!size)
            break;
        if (const int length = lengthOfDescription(head, size))
            return { at, film.readFrom(at, length) };
        at += size;
    }
    return {};
}

/// The same for one that lies packed, and can only be had from its beginning.
Description descriptionInPacked(const ByteSource &film)
{
    Description found;
    QByteArray held;
    int64_t begin = 0, at = 0; // of what is held, and of the next atom
    int atoms = 0;
    film.copyTo([&](const QByteArray &piece) {
        held += piece;
        while (true) {
            const int passed = int(std::min<int64_t>(at - begin, held.size()));
            held.remove(0, passed);
            begin += passed;
            if (begin < at || held.size() < HeadSize)
                return true;
            const int64_t size = atomSize(held, film.size() - at);
            if (!size || ++atoms > MostAtoms)
                return false;
            if (const int length = lengthOfDescription(held, size)) {
                if (held.size() >= length)
                    found = { at, held.left(length) };
                return held.size() < length;
            }
            at += size;
        }
    });
    return found;
}

}

ByteSourcePtr withoutPlaces(const ByteSourcePtr &film)
{
    const Description description = !film ? Description() : film->readFrom(0, 1).isEmpty() ? descriptionInPacked(*film) : descriptionIn(*film);
    const QByteArray &bytes = description.bytes;
    static const QRegularExpression place(QStringLiteral("[+-]\\d{2}\\.\\d{2,}[+-]\\d{3}\\.\\d{2,}(?:[+-]\\d+(?:\\.\\d+)?)?"));
    std::vector<Range> found;
    auto places = place.globalMatch(QString::fromLatin1(bytes.constData(), bytes.size())); // with all zeros
    while (places.hasNext()) {
        const QRegularExpressionMatch match = places.next();
        const QString digits = match.captured();
        if (std::any_of(digits.begin(), digits.end(), [](QChar each) { return each > QLatin1Char('0') && each <= QLatin1Char('9'); }))
            found.push_back({ description.place + match.capturedStart(), int(match.capturedLength()), true });
    }
    // Older phones write numbers, and the name of the place.
    constexpr int Head = 8, Name = 4;
    for (int at = bytes.indexOf("loci"); at >= Name; at = bytes.indexOf("loci", at + Name)) {
        const int64_t size = qFromBigEndian<quint32>(bytes.constData() + at - Name);
        const bool isThere = size > Head && size <= bytes.size() - at + Name;
        if (isThere && bytes.mid(at + Name, int(size) - Head).count('\0') < size - Head)
            found.push_back({ description.place + at + Name, int(size) - Head, false });
    }
    if (found.empty())
        return film;
    std::sort(found.begin(), found.end(), [](const Range &a, const Range &b) { return a.place < b.place; });
    const auto blank = std::make_shared<WithoutNumbers>(film, std::move(found));
    return blank->isWhole() ? blank : nullptr;
}

}
