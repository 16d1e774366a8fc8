/*
 * Writes the properties of a document as the two summary streams of a compound file.
 * summaryStreams sorts properties into three ValueSets and leaves out those it has no number for;
 * a value gets its type number and its padding when it is added. ValueSet::write then puts an
 * index ahead of the values, and streamOf a header ahead of the sets. Places are worked out from
 * the sizes so far, so values must be padded before they go into a set.
 */
#include "core/base/compound_file.h"
#include "core/base/memory.h"
#include "core/paint/image_header.h"
#include "core/paint/vector_file.h"
#include "core/runtime/document_properties.h"
#include "modules/pptwriter/deck_records.h"
#include "vyn/io/content/content_tags.h"

#include <QDateTime>
#include <QHash>
#include <QImage>
#include <QPainter>

#include <algorithm>

namespace ppt {

namespace {

enum ValueType { NumberValue = 3, TextValue = 30, TimeValue = 64, CodePageValue = 2, BoolValue = 11, RealValue = 5, BytesValue = 65, PictureValue = 71, WideTextValue = 31 };

/// A set of values by number, which the file keeps apart from the others by its id.
class ValueSet {
public:
    explicit ValueSet(const char *id)
        : id(QByteArray::fromHex(id))
    {
        // Texts are written as UTF-8, so the set states that code page before other values. The
        // last 16 bits fill up to four bytes.
        constexpr int Utf8 = 65001, CodePage = 1;
        add(CodePage, Bytes().u32(CodePageValue).u16(Utf8).u16(0));
    }
    void add(uint32_t number, const QByteArray &value) { m_values.emplace_back(number, value); }
    void add(uint32_t number, const KVariant &value);
    int count() const { return int(m_values.size()); }
    QByteArray write() const;

    const QByteArray id;

private:
    std::vector<std::pair<uint32_t, QByteArray>> m_values;
};

QByteArray padded(Bytes bytes)
{
    // Adds zeros up to the next multiple of four: 5 bytes get 3, while 8 get none. `bytes` is a
    // copy, so the caller's stays as it is.
    return bytes.zeros(-bytes.size() & 3);
}

QByteArray textOf(const QString &text)
{
    const QByteArray bytes = text.toUtf8() + '\0';
    return padded(Bytes().u32(uint32_t(bytes.size())).bytes(bytes));
}

void ValueSet::add(uint32_t number, const KVariant &value)
{
    // The file counts steps of 100 nanoseconds from 1601, Qt milliseconds from 1970. The first
    // moment of 1970 becomes 116444736000000000.
    constexpr int64_t TicksPerMs = 10000, From1601To1970 = 11644473600000;
    switch (value.vt) {
    case VT_EMPTY:
        return;
    case VT_I4:
        return add(number, Bytes().u32(NumberValue).i32(value.lVal));
    case VT_BOOL:
        return add(number, Bytes().u32(BoolValue).u16(value.boolVal).u16(0));
    case VT_R8:
        return add(number, Bytes().u32(RealValue).put(value.dblVal));
    case VT_DATE: {
        const int64_t time = (dateToTime(value.date).toMSecsSinceEpoch() + From1601To1970) * TicksPerMs;
        return add(number, Bytes().u32(TimeValue).put(time));
    }
    default:
        return add(number, Bytes().u32(TextValue).bytes(textOf(value.toQString())));
    }
}

QByteArray ValueSet::write() const
{
    constexpr int HeaderSize = 8;
    Bytes index, values;
    // The header and one index entry both have 8 bytes, and places count from the start of the
    // set. With two values the first lies at 24; as the code page takes 8 bytes, the second lies
    // at 32.
    const int start = HeaderSize + count() * HeaderSize;
    for (const auto &[number, value] : m_values) {
        index.u32(number).i32(start + values.size());
        values.bytes(value);
    }
    return Bytes().i32(start + values.size()).i32(count()).bytes(index).bytes(values);
}

/// Small pictures in many colours would be larger than most presentations: the 256 that come most stand for all.
QImage inFewColors(const QImage &image)
{
    constexpr size_t Most = 256;
    // Drops the three lowest bits of each channel, so that colours which hardly differ fall into
    // one group.
    constexpr uint32_t Alike = 0xF8F8F8;
    struct Group {
        QRgb color;
        int count;
    };
    QHash<uint32_t, Group> groups;
    const QImage pixels = image.convertToFormat(QImage::Format_RGB32);
    const auto eachPixel = [&pixels](auto see) {
        for (int y = 0; y < pixels.height(); ++y) {
            for (int x = 0; x < pixels.width(); ++x)
                see(x, y, pixels.pixel(x, y));
        }
    };
    eachPixel([&groups](int, int, QRgb color) { ++groups.insert(color & Alike, groups.value(color & Alike, { color, 0 }))->count; });
    std::vector<Group> all(groups.cbegin(), groups.cend());
    // The colour decides between equal counts, as a hash has no fixed order and the result could
    // differ from run to run.
    std::sort(all.begin(), all.end(), [](const Group &a, const Group &b) { return a.count != b.count ? a.count > b.count : a.color > b.color; });
    all.resize(std::min(all.size(), Most));
    QHash<uint32_t, QRgb> nearest;
    QImage out = pixels;
    eachPixel([&](int x, int y, QRgb color) {
        // The nearest colour is sought once for each group, with the first pixel that is met. As
        // the pixels come in the same order as before, a group that was kept finds its own colour
        // at distance 0.
        auto known = nearest.find(color & Alike);
        if (known == nearest.end()) {
            const auto distance = [color](const Group &group) {
                const int red = qRed(color) - qRed(group.color), green = qGreen(color) - qGreen(group.color), blue = qBlue(color) - qBlue(group.color);
                return red * red + green * green + blue * blue;
            };
            known = nearest.insert(color & Alike, std::min_element(all.begin(), all.end(), [&](const Group &a, const Group &b) { return distance(a) < distance(b); })->color);
        }
        out.setPixel(x, y, *known);
    });
    return out;
}

/// As programs exchange pictures: in a metafile.
QByteArray previewOf(const KVariant &value)
{
    constexpr int OfSystem = -1, Metafile = 3, FitsItsPlace = 8, PlaceableHead = 22, InchInHundredthsOfMm = 2540, Width = 160, MostPixels = 16 << 20;
    // Anything but a picture in a buffer ends in the empty answer, which summaryStreams takes as
    // no preview.
    const auto buffer = value.vt == VT_UNKNOWN ? zbase::queryInterface<IKLockedBuffer>(value.punkVal) : nullptr;
    const QImage whole = buffer ? zpt::readKnownPicture(lockedBytes(buffer.get()), MostPixels) : QImage();
    if (whole.isNull())
        return {};
    // Scaled first, since smoothing mixes new colours. Pictures of up to 160 pixels in width keep
    // their size.
    const QImage picture = inFewColors(whole.width() > Width ? whole.scaledToWidth(Width, Qt::SmoothTransformation) : whole);
    // Leaves out the 22 bytes that only metafiles in files of their own begin with.
    const QByteArray file = zpt::vectorFile("wmf", picture.size(), [&](QPaintDevice *device) { QPainter(device).drawImage(0, 0, picture); }).mid(PlaceableHead);
    const QSize size = picture.size() * InchInHundredthsOfMm / zpt::kVectorDotsPerInch;
    const Bytes exchanged = Bytes().i32(OfSystem).u32(Metafile).u16(FitsItsPlace).u16(size.width()).u16(size.height()).u16(0).bytes(file);
    return padded(Bytes().u32(PictureValue).u32(uint32_t(exchanged.size())).bytes(exchanged));
}

QByteArray bytesOf(const Bytes &bytes)
{
    return padded(Bytes().u32(BytesValue).u32(uint32_t(bytes.size())).bytes(bytes));
}

/// Six values for each.
QByteArray linksOf(const std::vector<std::pair<QString, QString>> &links)
{
    // The count ahead is of values and not of links, so two links give 12. Each has four numbers
    // and two texts.
    constexpr int ValuesOfLink = 6, OfPresentation = 6, Any = 7;
    Bytes all;
    all.u32(uint32_t(links.size() * ValuesOfLink));
    for (const auto &[target, place] : links) {
        for (const int number : { Any, OfPresentation, 0, Any })
            all.u32(NumberValue).i32(number);
        // Here the length counts 16-bit units with the end: "ab" has 3, in 6 bytes, and gets 2
        // more as padding.
        for (const QString &text : { target, place })
            all.bytes(padded(Bytes().u32(WideTextValue).u32(uint32_t(text.size() + 1)).text(text).u16(0)));
    }
    return bytesOf(all);
}

QByteArray streamOf(const std::vector<const ValueSet *> &sets)
{
    // The header has 28 bytes, and each set adds 16 for its id and 4 for its place. A single set
    // begins at 48, and the first of two at 68.
    constexpr int HeaderSize = 28, EntrySize = 20, ByteOrder = 0xFFFE;
    Bytes head, bodies;
    head.u16(ByteOrder).u16(0).u32(0).zeros(16).i32(double(sets.size()));
    const int start = HeaderSize + int(sets.size()) * EntrySize;
    for (const ValueSet *set : sets) {
        head.bytes(set->id).i32(start + bodies.size());
        bodies.bytes(set->write());
    }
    return head.bytes(bodies);
}

}

Lock::Streams summaryStreams(const ContentNode &properties, const std::vector<std::pair<QString, QString>> &links)
{
    constexpr struct {
        uint32_t property, number;
    } ofAll[] = { { PropTitle, 2 }, { PropSubject, 3 }, { PropAuthor, 4 }, { PropKeywords, 5 }, { PropComments, 6 }, { PropTemplate, 7 },
        { PropLastAuthor, 8 }, { PropRevision, 9 }, { PropPrinted, 11 }, { PropCreated, 12 }, { PropSaved, 13 } },
      ofDocuments[] = { { PropCategory, 2 }, { PropPresentationFormat, 3 }, { PropManager, 14 }, { PropCompany, 15 } };
    ValueSet summary("E0859FF2F94F6810AB9108002B27B3D9"), more("02D5CDD59C2E1B10939708002B2CF9AE"), custom("05D5CDD59C2E1B10939708002B2CF9AE");
    Bytes names;
    // Custom values begin at 2, because 0 is taken by the list of names and 1 by the code page.
    constexpr uint32_t FirstCustom = 2, Preview = 17;
    uint32_t last = FirstCustom;
    // Name and value are tied only by their number, so `last` goes up after both have used it.
    const auto addCustom = [&](const QString &name, const auto &value) {
        const QByteArray bytes = name.toUtf8() + '\0';
        names.u32(last).u32(uint32_t(bytes.size())).bytes(bytes);
        custom.add(last++, value);
    };
    if (!links.empty()) {
        const QString kind = QStringLiteral("{DB1AC964-E39C-11D2-A1EF-006097DA5689}");
        addCustom(QStringLiteral("_PID_GUID"), bytesOf(Bytes().text(kind).u16(0)));
        addCustom(QStringLiteral("_PID_HLINKS"), linksOf(links));
    }
    for (const ContentNode &property : properties.children) {
        const QString name = property.string(content::Name);
        const KVariant value = property.value(content::PropertyValue);
        if (property.number(content::PropertySet) == FurtherProperties) {
            if (const QByteArray preview = previewOf(value); !preview.isEmpty())
                summary.add(Preview, preview);
            continue;
        }
        if (property.number(content::PropertySet) == CustomProperties) {
            addCustom(name, value);
            continue;
        }
        const auto addTo = [&](ValueSet &set, const auto &list) {
            for (const auto &entry : list) {
                if (name == QString::fromUtf16(documentPropertyName(entry.property)))
                    set.add(entry.number, value);
            }
        };
        addTo(summary, ofAll);
        addTo(more, ofDocuments);
    }
    std::vector<const ValueSet *> sets { &more };
    // The names come last, when their count is known: with links and one more property `last` is
    // 5, which makes 3. Without custom properties the stream has just one set.
    if (last > FirstCustom) {
        custom.add(0, padded(Bytes().u32(last - FirstCustom).bytes(names)));
        sets.push_back(&custom);
    }
    return { { kSummaryStream, streamOf({ &summary }) }, { kMoreSummaryStream, streamOf(sets) } };
}

}
