/*
 * Turns painter calls into the bytes of an enhanced or classic metafile. The engine receives paths
 * and images, maps them to the page and decides for each whether it can stay a filled polygon or
 * must be painted into a small image. A writer, chosen once in the constructor, appends the
 * matching binary records and remembers brush colour and fill rule, so these are written only when
 * they change. Once very many pixels are stored, one page-sized image takes over all that follows.
 * The bytes are fetched last, since the end record and the headers depend on everything before.
 */
#include "core/paint/metafile_device.h"

#include "core/base/units.h"
#include "core/paint/common_area.h"
#include "core/paint/painter_ext.h"
#include "core/paint/path_engine.h"
#include "core/paint/vector_file.h"

#include <QBuffer>
#include <QHash>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QtEndian>

#include <algorithm>
#include <cmath>
#include <climits>
#include <utility>

namespace zpt {

namespace {

using Polygons = QList<QPolygonF>;

/// Numbers one behind the other, the lowest byte first.
class Bytes {
public:
    // The type of each argument sets how many bytes it takes, so the casts at the call sites are
    // the record layout: `uint16_t(1)` gives two bytes, a plain int four. Changing a type moves
    // the fields behind it.
    template <class... Numbers> explicit Bytes(Numbers... numbers) { (add(numbers), ...); }
    template <class T> void add(T number)
    {
        const T little = qToLittleEndian<T>(number);
        bytes.append(reinterpret_cast<const char *>(&little), sizeof little);
    }
    QByteArray bytes;
};

// Red lands in the lowest byte, the reverse of QRgb: red 255, green 128 and blue 0 give 0x0080FF.
uint32_t colorRef(const QColor &color) { return uint32_t(color.red() | color.green() << 8 | color.blue() << 16); }

/// With a palette, if that can hold all colours; else as it is.
QImage withPalette(const QImage &image)
{
    constexpr int Most = 256;
    QImage indexed(image.size(), QImage::Format_Indexed8);
    QHash<QRgb, int> known;
    QVector<QRgb> colors;
    for (int y = 0; y < image.height(); ++y) {
        const uchar *from = image.constScanLine(y);
        uchar *to = indexed.scanLine(y);
        for (int x = 0; x < image.width(); ++x, from += 3) {
            // Expects three bytes per pixel with blue first, as ClassicWriter::image fills them.
            const QRgb color = qRgb(from[2], from[1], from[0]);
            const auto found = known.constFind(color);
            // A new colour gets the next free index, which equals the size of the table. With 256
            // colours known, one more would get 256, which no byte holds, so the image goes back
            // unchanged.
            const int index = found == known.constEnd() ? colors.size() : *found;
            if (index == Most)
                return image;
            if (index == colors.size()) {
                known.insert(color, index);
                colors.append(color);
            }
            to[x] = uchar(index);
        }
    }
    indexed.setColorTable(colors);
    return indexed;
}

/// How often each colour comes in a row, and which. Flat pictures take a fraction of their pixels.
QByteArray inRuns(const QImage &image)
{
    // The count is one byte, so 300 equal pixels become runs of 255 and 45. A run has at least one
    // pixel, which leaves the count 0 free to mark ends.
    constexpr int Longest = 255;
    QByteArray runs;
    for (int y = image.height() - 1; y >= 0; --y) {
        // The end follows from the width, so padding at the end of a scan line stays out.
        const uchar *row = image.constScanLine(y), *const end = row + image.width();
        while (row < end) {
            const uchar *next = std::find_if(row, std::min(end, row + Longest), [row](uchar index) { return index != *row; });
            runs += char(next - row);
            runs += char(*row);
            row = next;
        }
        runs.append(2, 0); // end of the row
    }
    // The length is given because the text starts with a zero byte. This pair ends the whole
    // picture.
    return runs + QByteArray("\0\1", 2);
}

/// The head and the rows of a bitmap, from the lowest one up. Blue comes first.
QByteArray bitmap(const QImage &pixels)
{
    enum Packing : uint32_t { Plain, Runs };
    const QImage image = pixels.depth() == 24 ? withPalette(pixels) : pixels;
    const QVector<QRgb> palette = image.colorTable();
    // Lines are padded to a multiple of four bytes: 5 pixels of 24 bits are 15 bytes and take 16.
    const int row = (image.width() * image.depth() / 8 + 3) & ~3;
    QByteArray rows = palette.isEmpty() ? QByteArray() : inRuns(image);
    // A run costs two bytes, so a picture with few repeats would grow; plain rows are written
    // then.
    const bool isPacked = !rows.isEmpty() && rows.size() < row * image.height();
    if (!isPacked) {
        rows.clear();
        const int shown = (image.width() * image.depth() + 7) / 8; // the rest of a line is anything that was in memory
        for (int y = image.height() - 1; y >= 0; --y)
            rows += QByteArray(reinterpret_cast<const char *>(image.constScanLine(y)), shown).leftJustified(row, 0);
    }
    Bytes head(uint32_t(40), int32_t(image.width()), int32_t(image.height()), uint16_t(1), uint16_t(image.depth()), uint32_t(isPacked ? Runs : Plain),
        uint32_t(rows.size()), int32_t(0), int32_t(0), uint32_t(palette.size()), uint32_t(0));
    // Lowest byte first, an entry reads blue, green, red and zero, hence the alpha bits are masked
    // off.
    for (const QRgb color : palette)
        head.add(uint32_t(color & 0xFFFFFF));
    return head.bytes + rows;
}

/// One of the two formats. Coordinates are dots times `fine`.
class Writer {
public:
    explicit Writer(int fine)
        : fine(fine)
    {
    }
    virtual ~Writer() = default;
    virtual void fill(const Polygons &polygons, Qt::FillRule rule, const QColor &color) = 0;
    virtual void image(const QPoint &place, const QImage &image) = 0; ///< premultiplied
    virtual QByteArray file() = 0;
    const int fine;

protected:
    // Invalid at first, as the rule below is -1, so the first fill writes both records. The two
    // mirror what the file has selected so far and have to change together with the records.
    QColor m_color;
    int m_rule = -1;
};

// Gathers records of 32-bit numbers and puts the header in front in file(), when their total size
// and count are known.
class EnhancedWriter final : public Writer {
public:
    explicit EnhancedWriter(const QSize &size)
        : Writer(16)
        , m_size(size)
    {
        // Sixteen units make one dot: the window extent is the size times `fine`, the viewport
        // extent the size itself. The mapping mode comes first because extents count only in a
        // scalable mode; Player::play ignores them otherwise.
        constexpr uint32_t Anisotropic = 8, NoPen = 0x80000008;
        record(17, Bytes(Anisotropic));
        record(10, Bytes(int32_t(0), int32_t(0)));
        record(9, Bytes(int32_t(size.width() * fine), int32_t(size.height() * fine)));
        record(12, Bytes(int32_t(0), int32_t(0)));
        record(11, Bytes(int32_t(size.width()), int32_t(size.height())));
        record(37, Bytes(NoPen));
    }

    void fill(const Polygons &polygons, Qt::FillRule rule, const QColor &color) override
    {
        // All brushes take turns under this number, so the old one is deleted before the next is
        // created. While m_color is invalid there is none to delete.
        constexpr uint32_t Handle = 1;
        if (m_rule != rule)
            record(19, Bytes(uint32_t(rule == Qt::WindingFill ? 2 : 1)));
        m_rule = rule;
        if (m_color != color) {
            if (m_color.isValid())
                record(40, Bytes(Handle));
            record(39, Bytes(Handle, uint32_t(0), colorRef(color), uint32_t(0)));
            record(37, Bytes(Handle));
        }
        m_color = color;
        // The layout is bounds, number of polygons, number of all points, points per polygon, then
        // the points. Player::polyPoly reads the same layout. The whole page serves as bounds.
        Bytes data(int32_t(0), int32_t(0), int32_t(m_size.width()), int32_t(m_size.height()), uint32_t(polygons.size()));
        uint32_t all = 0;
        for (const QPolygonF &polygon : polygons)
            all += uint32_t(polygon.size());
        data.add(all);
        for (const QPolygonF &polygon : polygons)
            data.add(uint32_t(polygon.size()));
        for (const QPolygonF &polygon : polygons) {
            for (const QPointF &point : polygon) {
                data.add(int32_t(qRound(point.x())));
                data.add(int32_t(qRound(point.y())));
            }
        }
        record(8, data);
    }

    void image(const QPoint &place, const QImage &image) override
    {
        // Offsets count from the start of the record, so HeadSize covers all fields before the
        // bitmap, including the eight bytes of type and size. A new field changes it.
        constexpr int32_t HeadSize = 108, BitmapHead = 40;
        // Player::blend takes this apart as 1 in bit 24, for alpha per pixel, and 255 in bits 16
        // to 23, for the constant alpha.
        constexpr uint32_t SourceAlpha = 0x01FF0000; // by the picture's own, and fully
        const int32_t width = image.width(), height = image.height();
        const QByteArray pixels = bitmap(image);
        Bytes data(int32_t(place.x()), int32_t(place.y()), int32_t(place.x() + width), int32_t(place.y() + height), place.x() * fine,
            place.y() * fine, width * fine, height * fine, SourceAlpha, int32_t(0), int32_t(0));
        // The identity matrix, each float stored by its bits.
        for (const float cell : { 1.f, 0.f, 0.f, 1.f, 0.f, 0.f }) {
            uint32_t raw;
            memcpy(&raw, &cell, sizeof raw);
            data.add(raw);
        }
        // After colour and usage come offset and size of the bitmap's head, then of its rows, then
        // the source size. The rows follow the head directly only because a 32-bit image has no
        // palette.
        for (const int32_t number : { 0xFFFFFF, 0, HeadSize, BitmapHead, HeadSize + BitmapHead, pixels.size() - BitmapHead, width, height })
            data.add(number);
        data.bytes += pixels;
        if (!hasHalfClearPixels(image))
            return record(114, data);
        // Tells file() to add the opening and closing commands. The plain record has to stand
        // between the two comments: programs that follow the commands skip it, others draw nothing
        // but it.
        m_isExtended = true;
        record(Comment, comment(imageCommands(place, image)));
        record(114, data);
        record(Comment, comment(command(UsePlainRecords)));
    }

    QByteArray file() override
    {
        constexpr int32_t HeadSize = 108;
        // Of a device whose density is exact in whole millimetres.
        constexpr int32_t Millimetres = 254, Dots = kVectorDotsPerInch * 10;
        if (m_isExtended) {
            // Only now is it known whether commands are needed. So the records are taken out, the
            // opening comment goes into the empty buffer, and the records are put back behind it.
            constexpr uint32_t OfScreen = 1, Density = kVectorDotsPerInch;
            record(Comment, comment(command(End)));
            const QByteArray records = std::exchange(m_records, {});
            record(Comment, comment(command(Begin, HasPlainRecords, Bytes(Version, OfScreen, Density, Density)) + command(UsePlainRecords)));
            m_records += records;
        }
        // Eight bytes of type and size plus these twelve make 20, which the last number repeats.
        record(14, Bytes(uint32_t(0), uint32_t(16), uint32_t(20)));
        // A picture one inch wide gets 2540.
        const auto hundredths = [](int dots) { return int32_t(qRound(dots * MillimetresPerInch / kVectorDotsPerInch * 100)); };
        const int32_t width = m_size.width(), height = m_size.height();
        // The header does not pass through record(), so it is added to the count and the size
        // here. The device is ten inches wide, which is exactly 254 millimetres; the last two
        // numbers give the same in micrometres.
        return Bytes(uint32_t(1), HeadSize, int32_t(0), int32_t(0), width - 1, height - 1, int32_t(0), int32_t(0), hundredths(width),
                   hundredths(height), uint32_t(0x464D4520), uint32_t(0x10000), uint32_t(m_records.size() + HeadSize), m_count + 1,
                   uint16_t(2), uint16_t(0), uint32_t(0), uint32_t(0), uint32_t(0), Dots, Dots, Millimetres, Millimetres,
                   uint32_t(0), uint32_t(0), uint32_t(0), Millimetres * 1000, Millimetres * 1000)
                   .bytes
            + m_records;
    }

private:
    // Many programs blend what is half clear wrongly, too dark. Comments hold newer commands, which they follow in place of the
    // records up to the next comment.
    enum CommandType : uint16_t { Begin = 0x4001, End = 0x4002, UsePlainRecords = 0x4004, Keep = 0x4008, DrawImage = 0x401A };
    static constexpr uint32_t Comment = 70, Version = 0xDBC01002;
    static constexpr uint16_t HasPlainRecords = 1;

    // Walks all pixels as one block, which works because lines of 32-bit pixels have no padding.
    // Fully clear and fully opaque pixels do not count.
    static bool hasHalfClearPixels(const QImage &image)
    {
        const auto *pixels = reinterpret_cast<const QRgb *>(image.constBits());
        return std::any_of(pixels, pixels + image.width() * image.height(), [](QRgb pixel) { return qAlpha(pixel) && qAlpha(pixel) != 255; });
    }
    // The command's own head has 2 + 2 + 4 + 4 = 12 bytes; the first size includes it, the second
    // is the data alone.
    static QByteArray command(CommandType type, uint16_t flags = 0, const Bytes &data = Bytes())
    {
        const auto size = uint32_t(data.bytes.size());
        return Bytes(uint16_t(type), flags, size + 12, size).bytes + data.bytes;
    }
    // The tag behind the length marks the comment as one that holds commands, and its four bytes
    // belong to the length.
    static Bytes comment(const QByteArray &commands)
    {
        Bytes data(uint32_t(commands.size() + 4), uint32_t(0x2B464D45));
        data.bytes += commands;
        return data;
    }
    // Stores the picture as a PNG object first, then draws that object; the buffer appends the PNG
    // behind the seven numbers already there.
    static QByteArray imageCommands(const QPoint &place, const QImage &image)
    {
        constexpr uint32_t Bitmap = 1, AsFile = 1, Pixels = 2;
        constexpr uint16_t Image = 0x500;
        Bytes kept(Version, Bitmap, uint32_t(image.width()), uint32_t(image.height()), uint32_t(0), uint32_t(0), AsFile);
        QBuffer file(&kept.bytes);
        file.open(QIODevice::Append);
        image.save(&file, "PNG");
        // Data has to fill whole groups of four bytes: 30 bytes get two more, 32 get none.
        kept.bytes.append((4 - kept.bytes.size() % 4) % 4, 0);
        Bytes drawn(uint32_t(0), Pixels);
        // The source and then the target, each as x, y, width and height, in dots and not times
        // `fine`.
        for (const int number : { 0, 0, image.width(), image.height(), place.x(), place.y(), image.width(), image.height() })
            drawn.add(float(number));
        return command(Keep, Image, kept) + command(DrawImage, 0, drawn);
    }

    void record(uint32_t type, const Bytes &data)
    {
        m_records += Bytes(type, uint32_t(data.bytes.size() + 8)).bytes + data.bytes;
        ++m_count;
    }

    const QSize m_size;
    QByteArray m_records;
    uint32_t m_count = 0;
    bool m_isExtended = false; ///< some comments hold commands
};

// Writes records of mostly 16-bit numbers. As the format cannot blend, it also paints everything
// into m_seen, from which image() learns what lies behind a half clear pixel.
class ClassicWriter final : public Writer {
public:
    // A page 4000 dots wide gets 8, which puts its far edge at 32000. One of 1000 dots could have
    // 32 but is held at 16.
    explicit ClassicWriter(const QSize &size)
        : Writer(qBound(1, 32000 / std::max(size.width(), size.height()), 16)) // numbers have 16 bits
        , m_size(size)
        , m_seen(size, QImage::Format_RGB32)
    {
        m_seen.fill(Qt::white);
        constexpr int16_t Anisotropic = 8, NoLine = 5;
        record(0x0103, Bytes(Anisotropic));
        record(0x020B, Bytes(int16_t(0), int16_t(0)));
        // Vertical comes before horizontal here and in stretch(), whereas the points of polygons
        // start with x.
        record(0x020C, Bytes(int16_t(size.height() * fine), int16_t(size.width() * fine)));
        record(0x02FA, Bytes(NoLine, int16_t(0), int16_t(0), uint32_t(0)));
        // Objects have no number of their own in this format; each takes the lowest free slot. The
        // pen is created first and so has slot 0.
        record(0x012D, Bytes(int16_t(0)));
    }

    void fill(const Polygons &polygons, Qt::FillRule rule, const QColor &color) override
    {
        // The pen holds slot 0, so a brush gets slot 1, but only if the former one is deleted
        // before the new one is created.
        constexpr int16_t Handle = 1;
        if (m_rule != rule)
            record(0x0106, Bytes(int16_t(rule == Qt::WindingFill ? 2 : 1)));
        m_rule = rule;
        if (m_color != color) {
            if (m_color.isValid())
                record(0x01F0, Bytes(Handle));
            record(0x02FC, Bytes(int16_t(0), colorRef(color), int16_t(0)));
            record(0x012D, Bytes(Handle));
        }
        m_color = color;
        Bytes data { uint16_t(polygons.size()) };
        for (const QPolygonF &polygon : polygons)
            data.add(uint16_t(polygon.size()));
        for (const QPolygonF &polygon : polygons) {
            for (const QPointF &point : polygon) {
                // Outlines may reach far beyond the page. 40000 is held at 32767, where a bare
                // cast would wrap round to -25536 and throw the point to the other side.
                data.add(int16_t(qBound(-32768, qRound(point.x()), 32767)));
                data.add(int16_t(qBound(-32768, qRound(point.y()), 32767)));
            }
        }
        record(0x0538, data);

        QPainterPath path;
        path.setFillRule(rule);
        for (const QPolygonF &polygon : polygons)
            path.addPolygon(polygon);
        // The polygons are in fine units, so they are scaled back to dots to match m_seen.
        QPainter seen(&m_seen);
        seen.setRenderHint(QPainter::Antialiasing);
        seen.scale(1.0 / fine, 1.0 / fine);
        seen.fillPath(path, color);
    }

    /// The format knows no clear pixels: first a hole is cut, then the picture is put into it, mixed with what lies behind.
    void image(const QPoint &place, const QImage &image) override
    {
        // With clear pixels, two steps are needed: And with a mask that is white where the old
        // content stays and black where it goes, then Or with a picture that is black outside.
        // Without them a single Copy does.
        constexpr uint32_t Copy = 0x00CC0020, And = 0x008800C6, Or = 0x00EE0086;
        constexpr int HardlySeen = 16;
        QImage hole(image.size(), QImage::Format_RGB888), picture = hole;
        bool isClear = false;
        for (int y = 0; y < image.height(); ++y) {
            const auto *from = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            // Read through a const image, so that no copy is made. The picture has to lie wholly
            // on the page, which Engine::pixels ensures by cutting to m_page.
            const auto *behind = reinterpret_cast<const QRgb *>(std::as_const(m_seen).scanLine(place.y() + y)) + place.x();
            uchar *mask = hole.scanLine(y), *to = picture.scanLine(y);
            for (int x = 0; x < image.width(); ++x, mask += 3, to += 3) {
                // Own colours are premultiplied already, so only the one behind is weighted: alpha
                // 128 and 100 on white give 100 + 255 * 127 / 255 = 227.
                const auto mixed = [rest = 255 - qAlpha(from[x])](int own, int other) { return uchar(std::min(255, own + other * rest / 255)); };
                const bool isSeen = qAlpha(from[x]) >= HardlySeen;
                isClear |= !isSeen;
                mask[0] = mask[1] = mask[2] = isSeen ? 0 : 255;
                // Blue comes first.
                to[0] = isSeen ? mixed(qBlue(from[x]), qBlue(behind[x])) : 0;
                to[1] = isSeen ? mixed(qGreen(from[x]), qGreen(behind[x])) : 0;
                to[2] = isSeen ? mixed(qRed(from[x]), qRed(behind[x])) : 0;
            }
        }
        if (isClear)
            stretch(place, hole, And);
        stretch(place, picture, isClear ? Or : Copy);
        // Has to follow the loop, which needs m_seen as it was before this picture.
        QPainter(&m_seen).drawImage(place, image);
    }

    QByteArray file() override
    {
        // Written before the head, because this record counts towards the size too.
        record(0, Bytes());
        constexpr uint32_t Key = 0x9AC6CDD7;
        Bytes placeable(Key, uint16_t(0), int16_t(0), int16_t(0), int16_t(m_size.width() * fine), int16_t(m_size.height() * fine),
            uint16_t(kVectorDotsPerInch * fine), uint32_t(0));
        // Combines the ten 16-bit words of the 20 bytes so far, so the sum itself must be added
        // afterwards.
        uint16_t sum = 0;
        for (int i = 0; i < placeable.bytes.size(); i += 2)
            sum ^= qFromLittleEndian<uint16_t>(placeable.bytes.constData() + i);
        placeable.add(sum);
        constexpr int HeadWords = 9;
        // Sizes count 16-bit words: these 18 bytes are 9. The placeable part in front is not
        // included.
        const Bytes head(uint16_t(1), uint16_t(HeadWords), uint16_t(0x300), uint32_t(m_records.size() / 2 + HeadWords), uint16_t(2), m_longest,
            uint16_t(0));
        return placeable.bytes + head.bytes + m_records;
    }

private:
    void stretch(const QPoint &place, const QImage &pixels, uint32_t operation)
    {
        const auto width = int16_t(pixels.width()), height = int16_t(pixels.height());
        Bytes data(operation, int16_t(0), height, width, int16_t(0), int16_t(0), int16_t(height * fine), int16_t(width * fine),
            int16_t(place.y() * fine), int16_t(place.x() * fine));
        data.bytes += bitmap(pixels);
        record(0x0F43, data);
    }
    void record(uint16_t type, const Bytes &data)
    {
        // Three words hold size and type. Five bytes of data round up to three words, which makes
        // six, and the data is padded with a zero byte to match.
        const auto words = uint32_t((data.bytes.size() + 1) / 2 + 3);
        m_records += Bytes(words, type).bytes + data.bytes.leftJustified(int(words - 3) * 2, 0);
        m_longest = std::max(m_longest, words);
    }

    const QSize m_size;
    QImage m_seen; ///< so far; white where nothing is
    QByteArray m_records;
    uint32_t m_longest = 0;
};

}

/// Declares all features, so that the painter hands over everything as it is.
class MetafileDevice::Engine : public PathEngine {
public:
    Engine(const QSize &size, Kind kind)
        : PathEngine(AllFeatures)
        , m_page(QPoint(), size)
        , m_writer(kind == Classic ? std::unique_ptr<Writer>(new ClassicWriter(size)) : std::make_unique<EnhancedWriter>(size))
    {
    }

    bool begin(QPaintDevice *) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }
    // What was gathered in m_rest lies above all else, so it is written as the last picture before
    // the file is closed.
    QByteArray file()
    {
        if (const QImage rest = std::exchange(m_rest, {}); !rest.isNull())
            m_writer->image({}, rest);
        return m_writer->file();
    }

    void drawPath(const QPainterPath &path) override
    {
        const QPen pen = painter()->pen();
        const QBrush brush = painter()->brush();
        const QTransform toPage = state->transform();
        const bool strokes = isSeen(pen);
        // Hands over the outline on the page and also a way to paint the original path, for
        // brushes that have to become pixels.
        if (brush.style() != Qt::NoBrush)
            fill(toPage.map(path), path.fillRule(), brush, [&](QPainter &p) { p.fillPath(path, brush); });
        if (!strokes)
            return;
        QPen drawn = pen;
        // A cosmetic line is outlined after mapping, so its width stays in dots, at least one.
        // Others are outlined before and grow with the transform: width 2 scaled by 3 covers 6
        // dots.
        const bool isThin = pen.isCosmetic() || pen.widthF() <= 0;
        if (isThin)
            drawn.setWidthF(std::max(1.0, pen.widthF()));
        const QPainterPathStroker stroker(drawn);
        const QPainterPath line = isThin ? stroker.createStroke(toPage.map(path)) : toPage.map(stroker.createStroke(path));
        // Some programs leave out what overlaps, whatever the rule. Merging takes too long for very long lines, and for such that cross themselves thousands
        // of times.
        constexpr int MostMerged = 20000, MostWays = 70; // across all of it
        // The length is compared with the diagonal: a path within 300 by 400 has a diagonal of 500
        // and is merged up to a length of 35000. An unmerged outline needs the winding rule, or
        // its overlaps would become holes.
        const QRectF bounds = path.controlPointRect();
        const bool isMerged = line.elementCount() < MostMerged && path.length() < MostWays * std::hypot(bounds.width(), bounds.height());
        fill(isMerged ? line.simplified() : line, isMerged ? Qt::OddEvenFill : Qt::WindingFill, pen.brush(), [&](QPainter &p) { p.strokePath(path, pen); });
    }

    void drawTiledPixmap(const QRectF &target, const QPixmap &pixmap, const QPointF &offset) override
    {
        pixels(state->transform().mapRect(target), [&](QPainter &p) { p.drawTiledPixmap(target, pixmap, offset); });
    }
    void drawImage(const QRectF &target, const QImage &image, const QRectF &source, Qt::ImageConversionFlags) override
    {
        pixels(state->transform().mapRect(target), [&](QPainter &p) { p.drawImage(target, image, source); });
    }

private:
    void fill(QPainterPath outline, Qt::FillRule rule, const QBrush &brush, const std::function<void(QPainter &)> &paint)
    {
        const QRectF bounds = outline.controlPointRect();
        // A rectangle without width or height intersects nothing, even on the page, so it is let
        // through here.
        if (!bounds.intersects(QRectF(m_page)) && !bounds.isEmpty())
            return;
        const bool isPlain = brush.style() == Qt::SolidPattern && brush.color().alpha() == 255 && painter()->opacity() >= 1;
        // Once m_rest exists, plain shapes have to go there as well. As polygons they would end up
        // below pixels that were painted earlier.
        if (!isPlain || !m_rest.isNull()) {
            return pixels(bounds, [&](QPainter &p) {
                const EdgesInTime edges(&p, outline);
                if (!edges.isTooMuch())
                    paint(p);
            });
        }
        if (painter()->hasClipping()) {
            const QPainterPath &area = clip();
            // Cutting is skipped where the clip covers the whole shape. Otherwise the result may
            // come with another fill rule, which is why it is read back.
            if (!area.contains(bounds)) {
                outline.setFillRule(rule);
                outline = commonArea(outline, area);
                rule = outline.fillRule();
            }
        }
        Polygons polygons;
        const double fine = m_writer->fine;
        // Curves are broken into lines at the fine scale, so they stay smooth. Fewer than three
        // points enclose nothing, and the classic record has 16 bits for each count.
        for (const QPolygonF &polygon : outline.toSubpathPolygons(QTransform::fromScale(fine, fine))) {
            if (polygon.size() > 2 && polygon.size() < 0xFFFF)
                polygons.append(polygon);
        }
        constexpr int MostAtOnce = 0x7FFF;
        if (!polygons.isEmpty() && polygons.size() <= MostAtOnce)
            m_writer->fill(polygons, rule, brush.color());
    }

    void pixels(const QRectF &area, const std::function<void(QPainter &)> &paint)
    {
        // One more dot on each side leaves room for soft edges.
        const QRect place = area.toAlignedRect().adjusted(-1, -1, 1, 1) & m_page;
        if (place.isEmpty())
            return;
        constexpr qint64 Most = 32 << 20;
        const auto clear = [](const QSize &size) {
            QImage image(size, QImage::Format_ARGB32_Premultiplied);
            image.fill(0);
            return image;
        };
        // The sum never goes down, so after the switch all later pixels land in m_rest. With
        // pictures of 1000 by 1000 the limit of 33554432 is passed by the 34th.
        m_stored += qint64(place.width()) * place.height();
        const bool isRest = m_stored > Most;
        if (isRest && m_rest.isNull())
            m_rest = clear(m_page.size());
        QImage own = isRest ? QImage() : clear(place.size());
        QPainter p(isRest ? &m_rest : &own);
        p.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        p.translate(isRest ? QPoint() : -place.topLeft());
        // The clip is in page coordinates, so it is set after the shift but before the painter's
        // own transform is added.
        if (painter()->hasClipping())
            p.setClipPath(clip());
        p.setTransform(state->transform(), true);
        p.setOpacity(painter()->opacity());
        p.setBrushOrigin(painter()->brushOrigin());
        paint(p);
        // The painter must let go of the image before the writer reads it.
        p.end();
        if (!isRest)
            m_writer->image(place.topLeft(), own);
    }

    const QRect m_page;
    qint64 m_stored = 0; ///< pixels
    QImage m_rest; ///< where these are very many, all that lies above them; else null
    const std::unique_ptr<Writer> m_writer;
};

MetafileDevice::MetafileDevice(const QSize &size, Kind kind)
    : VectorDevice(size)
    , m_engine(std::make_unique<Engine>(size, kind))
{
}

// Defined here, where Engine is a complete type, as unique_ptr needs it for deleting.
MetafileDevice::~MetafileDevice() = default;

// Const for the device only: the engine behind the pointer appends its closing records, so this is
// called once, after painting.
QByteArray MetafileDevice::file() const { return m_engine->file(); }
QPaintEngine *MetafileDevice::paintEngine() const { return m_engine.get(); }

}
