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
};

/// As long as the other one, so that all else stays where it is.
class WithoutDigits final : public ByteSource {
public:
    WithoutDigits(ByteSourcePtr film, std::vector<Range> ranges)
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
                if (bytes.at(int(at)) >= '0' && bytes.at(int(at)) <= '9')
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

/// Where the film describes itself.
Range descriptionIn(const ByteSource &film)
{
    constexpr int MostAtoms = 1000, Longest = 64 << 20;
    int64_t at = 0;
    for (int i = 0; i < MostAtoms; ++i) {
        const QByteArray head = film.readFrom(at, 16);
        if (head.size() < 16)
            break;
        int64_t size = qFromBigEndian<quint32>(head.constData());
        if (size == 1)
            size = qFromBigEndian<qint64>(head.constData() + 8);
        if (size < 8 || size > film.size() - at)
            break;
        if (head.mid(4, 4) == "moov")
            return { at, int(std::min<int64_t>(size, Longest)) };
        at += size;
    }
    return { 0, 0 };
}

}

ByteSourcePtr withoutPlaces(const ByteSourcePtr &film)
{
    const Range description = film ? descriptionIn(*film) : Range { 0, 0 };
    if (!description.size)
        return film;
    static const QRegularExpression place(QStringLiteral("[+-]\\d{2}\\.\\d{2,}[+-]\\d{3}\\.\\d{2,}(?:[+-]\\d+(?:\\.\\d+)?)?"));
    std::vector<Range> found;
    const QByteArray bytes = film->readFrom(description.place, description.size);
    auto places = place.globalMatch(QString::fromLatin1(bytes.constData(), bytes.size())); // with all zeros
    while (places.hasNext()) {
        const QRegularExpressionMatch match = places.next();
        found.push_back({ description.place + match.capturedStart(), int(match.capturedLength()) });
    }
    if (found.empty())
        return film;
    const auto blank = std::make_shared<WithoutDigits>(film, std::move(found));
    return blank->isWhole() ? blank : nullptr;
}

}
