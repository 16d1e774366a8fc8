#include "core/paint/variant_image.h"

#include "core/base/budget.h"
#include "core/base/memory_turn.h"
#include "core/base/units.h"
#include "core/paint/clear_greys.h"
#include "core/paint/image_header.h"
#include "core/paint/image_pool.h"
#include "core/paint/metafile.h"
#include "core/paint/painter_ext.h"
#include "core/paint/picture_colors.h"
#include "core/paint/picture_formats.h"
#include "core/paint/svg_drawing.h"

#include <QBuffer>
#include <QCache>
#include <QCoreApplication>
#include <QHash>
#include <QMutex>
#include <QRunnable>
#include <QScopedValueRollback>
#include <QSet>
#include <QThread>
#include <QThreadPool>
#include <QWaitCondition>
#include <QtEndian>

#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>

namespace zpt {

std::atomic<int> NativeBitmap::s_class_type_counter { 0 };
std::atomic<int> VariantImage::s_class_type_counter { 0 };

namespace {

constexpr double ScreenDpi = 96;
// Beyond the first, only a scaled-down version is decoded; beyond the second, decoding would take too long.
constexpr qint64 MostPixelsInMemory = 64 << 20;
constexpr qint64 MostPixelsToDecode = 512 << 20;
// Whoever waits for more than this notices it.
constexpr qint64 MostBytesAtOnce = 128 << 20;
constexpr qint64 MostPixelsOnScreens = 16 << 20;
constexpr int CacheKilobytes = 256 * 1024;
constexpr int Steps = 4; // from one halving to the next, so that pictures have hardly more pixels than are shown
constexpr int MostLevels = 8 * Steps;
constexpr int Drawn = MostLevels + 1; // stands in the cache for the pixels of a vector picture

/// Decoded pixels of all pictures, the least used dropped first.
class PixelCache {
public:
    using Key = QPair<quint64, int>;

    QImage find(const Key &key)
    {
        QMutexLocker lock(&m_mutex);
        const QImage *image = m_images.object(key);
        return image ? *image : QImage();
    }
    /// What another thread decodes just now is waited for. Null: the caller decodes it, and says so by `insert`, unless it is too late.
    QImage findOrBegin(const Key &key, bool *isLate)
    {
        constexpr int Moment = 50; // milliseconds
        QMutexLocker lock(&m_mutex);
        while (!*isLate && m_atWork.contains(key)) {
            QElapsedTimer time;
            time.start();
            m_isDone.wait(&m_mutex, Moment);
            *isLate = !Budget::hasWaited(double(time.nsecsElapsed()) / 1e9);
        }
        if (*isLate)
            return {};
        if (const QImage *image = m_images.object(key))
            return *image;
        m_atWork.insert(key);
        return {};
    }
    void insert(const Key &key, const QImage &image)
    {
        QMutexLocker lock(&m_mutex);
        m_atWork.remove(key);
        m_isDone.wakeAll();
        if (!image.isNull())
            m_images.insert(key, new QImage(image), qMax(1, int(image.sizeInBytes() / 1024)));
    }
    void forget(quint64 id)
    {
        QMutexLocker lock(&m_mutex);
        for (int level = 0; level <= Drawn; ++level)
            m_images.remove({ id, level });
    }
    void clear()
    {
        QMutexLocker lock(&m_mutex);
        m_images.clear();
    }
    QVector<int> info()
    {
        QMutexLocker lock(&m_mutex);
        return { m_images.size(), m_images.totalCost() };
    }

private:
    QMutex m_mutex;
    QWaitCondition m_isDone;
    QSet<Key> m_atWork;
    QCache<Key, QImage> m_images { CacheKilobytes };
};

PixelCache &cache()
{
    // Never destroyed: pictures in other singletons may outlive it.
    static auto *pixels = new PixelCache;
    return *pixels;
}

qint64 pixels(const QSize &size)
{
    return qint64(size.width()) * size.height();
}

QSize atLevel(const QSize &size, int level)
{
    const auto part = [level](int length) { return qMax(1, int(qint64(length) * (2 * Steps - level % Steps) / (2 * Steps)) >> (level / Steps)); };
    return { part(size.width()), part(size.height()) };
}

/// Qt gives each new image the resolution of the screen, which says nothing about the picture.
QSizeF dpiOf(const QImage &image)
{
    const QImage fresh(1, 1, QImage::Format_RGB32);
    const bool isFresh = image.dotsPerMeterX() == fresh.dotsPerMeterX() && image.dotsPerMeterY() == fresh.dotsPerMeterY();
    return isFresh ? QSizeF(ScreenDpi, ScreenDpi)
                   : QSizeF(image.dotsPerMeterX() * MetersPerInch, image.dotsPerMeterY() * MetersPerInch);
}

/// Strip by strip: scaling makes four bytes of every pixel first, or eight, which for a large scan would be gigabytes.
QImage scaledInStrips(const QImage &image, const QSize &size)
{
    constexpr qint64 MostPixelsOfStrip = 8 << 20, MostRows = 64;
    if (pixels(image.size()) * qMax(4, image.depth() / 8) <= MostBytesAtOnce || size.height() >= image.height())
        return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    QImage result(size, image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    if (result.isNull())
        return result;
    result.fill(0);
    QPainter painter(&result);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    const int most = int(qBound<qint64>(1, MostPixelsOfStrip * size.height() / pixels(image.size()), MostRows));
    for (int top = 0; top < size.height(); top += most) {
        const int rows = qMin(most, size.height() - top);
        const int from = int(qint64(top) * image.height() / size.height());
        const int to = int(qint64(top + rows) * image.height() / size.height());
        const QImage strip = image.copy(0, from, image.width(), to - from);
        painter.drawImage(0, top, strip.scaled(size.width(), rows, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    return result;
}

/// The smallest version that still has as many pixels as wanted.
int levelFor(const QSize &size, const QSize &wanted)
{
    const auto isEnough = [&](const QSize &some) { return some.width() >= wanted.width() && some.height() >= wanted.height(); };
    int level = 0;
    while (level < MostLevels && !wanted.isEmpty() && isEnough(atLevel(size, level + 1)))
        ++level;
    return level;
}

}

/// Printing inks on paper are less bright than the colours of a screen that the decoder takes for them.
static void printInks(QImage *image)
{
    // What stands for the corners of the cube of colours; bit 0 is red, 1 green, 2 blue.
    static constexpr int corners[8][3] = { { 35, 31, 32 }, { 237, 28, 36 }, { 0, 166, 81 }, { 255, 242, 0 }, { 46, 49, 146 },
        { 236, 0, 140 }, { 0, 174, 239 }, { 255, 255, 255 } };
    for (int y = 0; y < image->height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(image->scanLine(y));
        for (int x = 0; x < image->width(); ++x) {
            const int light[3] = { qRed(line[x]), qGreen(line[x]), qBlue(line[x]) };
            int sum[3] = {};
            for (int corner = 0; corner < 8; ++corner) {
                int share = 1;
                for (int i = 0; i < 3; ++i)
                    share *= corner >> i & 1 ? light[i] : 255 - light[i];
                for (int i = 0; i < 3; ++i)
                    sum[i] += (share >> 8) * corners[corner][i];
            }
            constexpr int Whole = 255 * 255 * 255 >> 8;
            line[x] = qRgb(qMin(255, sum[0] / Whole), qMin(255, sum[1] / Whole), qMin(255, sum[2] / Whole));
        }
    }
}

static thread_local PictureHurry *hurry = nullptr;

struct LastCalls {
    ~LastCalls() { ready(); }
    const std::function<void()> ready;
};

/// Few: some formats need the memory of the whole picture even for a small version.
static QThreadPool &backgroundDecoders()
{
    static auto *pool = [] {
        auto *threads = new QThreadPool(QCoreApplication::instance()); // which waits for it
        threads->setMaxThreadCount(qBound(1, QThread::idealThreadCount() / 2, 3));
        return threads;
    }();
    return *pool;
}

/// What all copies of a picture share. The header is read on the first question, by whichever thread asks.
class VariantImageData : public QSharedData {
public:
    explicit VariantImageData(const QByteArray &bytes)
        : m_bytes(bytes)
    {
    }
    explicit VariantImageData(const QImage &image)
        : m_image(image)
    {
    }
    ~VariantImageData() { cache().forget(m_id); }

    struct Facts {
        ImageHeader header;
        QSize size;
        VariantImage::State state = VariantImage::State::Unknown;
        bool alpha = true;
        bool scales = false; ///< the decoder can leave out pixels, so that a small version is cheap
        qint64 kept = 0; ///< bytes that the decoder keeps, whatever size is wanted
        bool isSlow = false; ///< people would have to wait for any version
    };

    const Facts &facts() const
    {
        std::call_once(m_asked, [this] { readFacts(); });
        return m_facts;
    }

    QByteArray bytes() const
    {
        QMutexLocker lock(&m_mutex);
        if (m_bytes.isEmpty() && !m_image.isNull()) {
            QBuffer buffer(&m_bytes);
            buffer.open(QIODevice::WriteOnly);
            QImage image = m_image;
            image.setDotsPerMeterX(qRound(dpiOf(m_image).width() / MetersPerInch));
            image.setDotsPerMeterY(qRound(dpiOf(m_image).height() / MetersPerInch));
            writePixels(image, &buffer, "png");
        }
        return m_bytes;
    }

    QImage decode(const QSize &wanted) const
    {
        const Facts &f = facts();
        if (f.state != VariantImage::State::Good || f.header.kind != ImageHeader::Kind::Raster)
            return {};
        if (!m_image.isNull() && wanted.isEmpty())
            return m_image;
        int level = levelFor(f.size, wanted);
        while (pixels(atLevel(f.size, level)) > MostPixelsInMemory)
            ++level;
        // Those who play films get the place of each picture back when it goes.
        if (!m_image.isNull() && !level)
            return m_image;
        ShownPictures *const shown = hurry && m_image.isNull() ? hurry->m_shown.get() : nullptr;
        QImage image = shown ? shown->find(m_id, level) : QImage();
        if (!image.isNull())
            return image;
        image = cache().find({ m_id, level });
        if (image.isNull() && hurry && !m_damaged) {
            for (int smaller = level + 1; image.isNull() && smaller <= MostLevels; ++smaller)
                image = cache().find({ m_id, smaller });
            if (!image.isNull() || f.isSlow || !hurry->mayDecode()) {
                decodeLater(level);
                return image;
            }
        }
        if (image.isNull())
            image = decodeLevel(level);
        if (shown && !image.isNull())
            shown->keep(m_id, level, image);
        return image;
    }

    QImage decodeLevel(int level) const
    {
        bool isLate = false;
        QImage image = cache().findOrBegin({ m_id, level }, &isLate);
        if (!image.isNull() || isLate)
            return image;
        // Of slow ones, panes and shows take theirs from a single version.
        int shared = facts().isSlow ? 0 : level;
        while (shared < level && pixels(atLevel(facts().size, shared)) > MostPixelsOnScreens)
            ++shared;
        if (!m_damaged && level > shared) {
            image = decodeLevel(shared).scaled(atLevel(facts().size, level), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        } else if (!m_damaged) {
            const MemoryTurn turn(facts().kept > MostBytesAtOnce ? facts().kept : 0);
            image = turn.hasCome() ? read(atLevel(facts().size, level)) : QImage();
            m_damaged = turn.hasCome() && image.isNull();
        }
        cache().insert({ m_id, level }, image);
        return image;
    }

    /// The picture lives until it is decoded.
    void decodeLater(int level) const
    {
        struct Waiting {
            std::shared_ptr<void> hurry;
            std::shared_ptr<ShownPictures> shown;
        };
        // Of the window thread, as all that is in it.
        static QHash<PixelCache::Key, std::vector<Waiting>> waiting;
        const PixelCache::Key key(m_id, level);
        const bool atWork = waiting.contains(key);
        if (!hurry->m_waiting)
            hurry->m_waiting.reset(new LastCalls { hurry->m_ready });
        waiting[key].push_back({ hurry->m_waiting, hurry->m_shown });
        if (atWork)
            return;
        // People look at the page that was painted last.
        static int last = 0;
        const QExplicitlySharedDataPointer<const VariantImageData> self(this);
        backgroundDecoders().start(QRunnable::create([self, level, key] {
            const QImage image = self->decodeLevel(level);
            QMetaObject::invokeMethod(QCoreApplication::instance(), [key, image] {
                for (const Waiting &one : waiting.take(key)) {
                    if (one.shown && !image.isNull())
                        one.shown->keep(key.first, key.second, image);
                }
            });
        }), ++last);
    }

    int frameCount() const
    {
        const Facts &f = facts();
        if (!m_image.isNull() || f.header.kind != ImageHeader::Kind::Raster)
            return f.state == VariantImage::State::Good ? 1 : 0;
        // Some formats tell it only at their end, and shows ask for each frame.
        if (!m_frameCount) {
            QByteArray bytes = withoutPackedTexts(m_bytes);
            QBuffer buffer(&bytes);
            m_frameCount = qMax(1, FormatReader(&buffer, f.header.format).imageCount());
        }
        return m_frameCount;
    }

    /// On any thread, one after the other: the renderer keeps what it is about in its parts.
    void renderSvg(QPainter *painter, const QRectF &place) const
    {
        const QMutexLocker lock(&m_rendering);
        m_svg->render(painter, place);
    }

    /// A vector picture as pixels. The last size is kept, since views ask for the same one again and again.
    QImage drawn(const QSize &size) const
    {
        QImage image = cache().find({ m_id, Drawn });
        if (image.size() == size)
            return image;
        image = Budget::takeTime() ? QImage(size, QImage::Format_ARGB32_Premultiplied) : QImage();
        if (image.isNull())
            return image;
        image.fill(0);
        QPainter painter(&image);
        if (facts().header.kind == ImageHeader::Kind::Svg)
            renderSvg(&painter, image.rect());
        else
            playMetafile(&painter, m_bytes, image.rect());
        painter.end();
        if (Budget::take(0)) // else it may lack something
            cache().insert({ m_id, Drawn }, image);
        return image;
    }

    bool damaged() const { return m_damaged; }

private:
    void readFacts() const
    {
        using State = VariantImage::State;
        if (!m_image.isNull()) {
            m_facts = { { ImageHeader::Kind::Raster, "png", dpiOf(m_image), {} }, m_image.size(), State::Good, m_image.hasAlphaChannel(), false };
            return;
        }
        m_facts.header = readImageHeader(m_bytes);
        switch (m_facts.header.kind) {
        case ImageHeader::Kind::Unknown:
            m_facts.state = m_bytes.isEmpty() ? State::Empty : State::Unknown;
            return;
        case ImageHeader::Kind::Raster:
            readRasterFacts();
            return;
        case ImageHeader::Kind::Svg: {
            const QScopedValueRollback<PictureHurry *> calm(hurry, nullptr); // a photo that comes later would be missing for good
            m_svg = std::make_unique<SvgDrawing>(m_bytes);
            m_facts.state = m_svg->isValid() ? State::Good : State::Damaged;
            if (m_svg->isValid())
                setNaturalSize(m_svg->defaultSize());
            return;
        }
        case ImageHeader::Kind::Emf:
        case ImageHeader::Kind::Wmf:
        case ImageHeader::Kind::Pict:
            m_facts.state = State::Good;
            setNaturalSize(m_facts.header.size.isEmpty() ? QSizeF(96, 96) : m_facts.header.size);
            return;
        }
    }

    /// Pixels at the resolution of the screen. Whole ones stand for drawings, whose scale must stay exact.
    void setNaturalSize(const QSizeF &pixels) const
    {
        const QSizeF exact = pixels.expandedTo({ 1, 1 });
        m_facts.size = exact.toSize();
        m_facts.header.dpi = { ScreenDpi * m_facts.size.width() / exact.width(), ScreenDpi * m_facts.size.height() / exact.height() };
    }

    /// The decoder refuses pieces with a wrong checksum, although their pixels may be right.
    static QByteArray withRightChecksums(QByteArray png)
    {
        constexpr int Signature = 8, Frame = 12; // length, name and checksum around the contents of a piece
        for (qint64 at = Signature; at + Frame <= png.size();) {
            const qint64 length = qFromBigEndian<quint32>(png.constData() + at), end = at + Frame + length;
            if (end > png.size())
                break;
            const auto *named = reinterpret_cast<const Bytef *>(png.constData() + at + 4);
            qToBigEndian(quint32(crc32(0, named, uInt(length + 4))), png.data() + end - 4);
            at = end;
        }
        return png;
    }

    /// What stands before the damage; null if that is nothing.
    QImage readDamagedPng() const
    {
        QByteArray bytes = withRightChecksums(withoutPackedTexts(m_bytes));
        QBuffer buffer(&bytes);
        FormatReader reader(&buffer, "png");
        // The decoder fills a picture that suits it, row by row.
        QImage image(m_facts.size, reader.imageFormat());
        if (image.isNull())
            return {};
        image.fill(0);
        const QImage empty = image.copy();
        return reader.read(&image) || (image.size() == empty.size() && image != empty) ? image : QImage();
    }

    void readRasterFacts() const
    {
        using State = VariantImage::State;
        QByteArray bytes = withoutPackedTexts(m_bytes);
        QBuffer buffer(&bytes);
        FormatReader reader(&buffer, m_facts.header.format);
        m_facts.size = reader.size();
        if (m_facts.size.isEmpty()) {
            m_facts.state = State::Damaged;
            return;
        }
        const bool isJpeg = m_facts.header.format == "jpeg";
        // The decoder of JPEG answers anything when the file is damaged behind its size.
        const QImage::Format format = isJpeg ? QImage::Format_RGB32 : reader.imageFormat();
        const bool isKnown = format > QImage::Format_Invalid && format < QImage::NImageFormats;
        const QPixelFormat pixel = QImage::toPixelFormat(isKnown ? format : QImage::Format_ARGB32);
        m_facts.alpha = m_facts.header.hasClearColors || pixel.alphaUsage() == QPixelFormat::UsesAlpha;
        m_facts.scales = reader.supportsOption(QImageIOHandler::ScaledSize);
        const qint64 count = pixels(m_facts.size);
        const qint64 size = count / 8 * pixel.bitsPerPixel();
        const qint64 whole = m_facts.header.leavesOutPixels ? 0 : size;
        m_facts.kept = isJpeg ? m_facts.header.kept : whole;
        m_facts.isSlow = (isJpeg ? size / 4 : size) > MostBytesAtOnce;
        constexpr qint64 MostShrunk = 2000; // blank sheets shrink a thousand times
        const bool isMadeToFill = m_facts.kept > MostBytesAtOnce && m_facts.kept / m_bytes.size() > MostShrunk;
        m_facts.state = count > MostPixelsToDecode || m_facts.kept > MostBytesToDecode || isMadeToFill ? State::TooLarge : State::Good;
    }

    /// Decodes and brings to exactly this size.
    QImage read(const QSize &size) const
    {
        QImage image = m_image;
        if (image.isNull()) {
            QByteArray bytes = withoutPackedTexts(m_bytes);
            QBuffer buffer(&bytes);
            FormatReader reader(&buffer, m_facts.header.format);
            // Only JPEG scales well and fast while it decodes; others do it to stay within memory.
            const bool early = m_facts.scales && size != m_facts.size
                && (m_facts.header.format == "jpeg" || (m_facts.header.leavesOutPixels && pixels(m_facts.size) > MostPixelsInMemory));
            if (early)
                reader.setScaledSize(size);
            reader.setAutoTransform(false); // scans would be squeezed into the size that they have lying
            if (m_facts.header.hasClearColors && m_facts.header.format == "tiff")
                image = readClearGreys(bytes);
            if (image.isNull())
                image = reader.readWhole();
            if (!image.textKeys().isEmpty()) // the toolkit writes them into what others get
                image = withoutTexts(image).copy();
            if (m_facts.header.hasInks && image.depth() == 32)
                printInks(&image);
            // The decoder of TIFF reads the opacity of greys, but doesn't say so.
            if (m_facts.header.hasClearColors && image.format() == QImage::Format_RGB32)
                image.reinterpretAsFormat(QImage::Format_ARGB32);
            if (image.isNull() && m_facts.header.format == "png")
                image = readDamagedPng();
        }
        const QColorSpace colors = image.colorSpace();
        if (!image.isNull() && image.size() != size)
            image = scaledInStrips(image, size);
        if (image.isNull())
            return {};
        // The form that paints fastest.
        image = std::move(image).convertToFormat(
            image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
        toScreenColors(&image, colors);
        return image;
    }

    static quint64 nextId()
    {
        static std::atomic<quint64> id { 0 };
        return ++id;
    }

    const quint64 m_id = nextId();
    mutable QMutex m_mutex;
    mutable QByteArray m_bytes;
    const QImage m_image;
    mutable std::once_flag m_asked;
    mutable Facts m_facts;
    mutable std::unique_ptr<SvgDrawing> m_svg;
    mutable QMutex m_rendering;
    mutable std::atomic<bool> m_damaged { false };
    mutable std::atomic<int> m_frameCount { 0 }; ///< 0: nobody has asked
};

VariantImage::VariantImage()
{
    ++s_class_type_counter;
}

VariantImage::VariantImage(const VariantImage &other)
    : d(other.d)
{
    ++s_class_type_counter;
}

VariantImage &VariantImage::operator=(const VariantImage &other) = default;

VariantImage::~VariantImage()
{
    --s_class_type_counter;
}

VariantImage VariantImage::fromRawData(const QByteArray &bytes)
{
    VariantImage image;
    if (!bytes.isEmpty())
        image.d = new VariantImageData(bytes);
    return image;
}

VariantImage VariantImage::fromImage(const QImage &pixels)
{
    VariantImage image;
    if (!pixels.isNull())
        image.d = new VariantImageData(pixels);
    return image;
}

VariantImage::State VariantImage::state() const
{
    if (!d)
        return State::Empty;
    return d->damaged() ? State::Damaged : d->facts().state;
}

VariantImage::Kind VariantImage::kind() const
{
    switch (d ? d->facts().header.kind : ImageHeader::Kind::Unknown) {
    case ImageHeader::Kind::Raster:
        return Kind::Raster;
    case ImageHeader::Kind::Svg:
        return Kind::Svg;
    case ImageHeader::Kind::Emf:
    case ImageHeader::Kind::Wmf:
    case ImageHeader::Kind::Pict:
        return Kind::Metafile;
    case ImageHeader::Kind::Unknown:
        break;
    }
    return Kind::None;
}

bool VariantImage::isNull() const
{
    return state() != State::Good;
}

QByteArray VariantImage::rawData() const
{
    return d ? d->bytes() : QByteArray();
}

QByteArray VariantImage::format() const
{
    return d ? d->facts().header.format : QByteArray();
}

int VariantImage::orgWidth() const
{
    return d ? qMax(0, d->facts().size.width()) : 0;
}

int VariantImage::orgHeight() const
{
    return d ? qMax(0, d->facts().size.height()) : 0;
}

double VariantImage::originalDpiX() const
{
    return d && !d->facts().header.dpi.isEmpty() ? d->facts().header.dpi.width() : ScreenDpi;
}

double VariantImage::originalDpiY() const
{
    return d && !d->facts().header.dpi.isEmpty() ? d->facts().header.dpi.height() : ScreenDpi;
}

static double perInch(LengthUnit unit)
{
    switch (unit) {
    case LengthUnit::Inch:
        return 1;
    case LengthUnit::Twip:
        return 1440;
    case LengthUnit::Emu:
        return EmuPerInch;
    case LengthUnit::Point:
        break;
    }
    return 72;
}

double VariantImage::widthIn(LengthUnit unit) const
{
    return orgWidth() / originalDpiX() * perInch(unit);
}

double VariantImage::heightIn(LengthUnit unit) const
{
    return orgHeight() / originalDpiY() * perInch(unit);
}

bool VariantImage::hasAlphaChannel() const
{
    return d && d->facts().alpha;
}

int VariantImage::frameCount() const
{
    return d ? d->frameCount() : 0;
}

QImage VariantImage::toImage(const QSize &wanted) const
{
    if (isNull())
        return {};
    if (isRaster())
        return d->decode(wanted);
    const QSize natural(orgWidth(), orgHeight());
    return generateRasterImage(wanted.isEmpty() ? natural : wanted).toImage();
}

HRESULT VariantImage::render(PainterExt *target, const QRectF &box, const RelativeRect &crop,
    const drawing::Effects *effects, bool smooth, bool, bool, bool) const
{
    if (!target || box.isEmpty())
        return E_INVALIDARG;
    QPainter *painter = target->painter();
    const double partX = 1 - crop.left - crop.right, partY = 1 - crop.top - crop.bottom;
    if (partX <= 0 || partY <= 0)
        return S_FALSE;
    // Where the whole picture would lie, of which the box shows a part.
    const QSizeF full(box.width() / partX, box.height() / partY);
    const QRectF whole(box.topLeft() - QPointF(crop.left * full.width(), crop.top * full.height()), full);

    const QTransform combined = painter->combinedTransform();
    const QSize seen(int(std::ceil(std::hypot(combined.m11(), combined.m12()) * full.width())),
        int(std::ceil(std::hypot(combined.m21(), combined.m22()) * full.height())));

    painter->save();
    painter->setRenderHint(QPainter::SmoothPixmapTransform, smooth);
    HRESULT result = S_OK;
    const bool isDrawnNow = !isRaster() && !isNull() && !effects && Budget::takeTime(); // a shape may have hundreds
    if (kind() == Kind::Svg && isDrawnNow) {
        painter->setClipRect(box, Qt::IntersectClip);
        d->renderSvg(painter, whole);
    } else if (kind() == Kind::Metafile && isDrawnNow) {
        painter->setClipRect(box, Qt::IntersectClip);
        result = playMetafile(painter, d->bytes(), whole) ? S_OK : S_FALSE;
    } else if (const QImage image = toImage(seen.expandedTo({ 1, 1 })); !image.isNull()) {
        const QRectF shown = box & whole;
        const double sx = image.width() / whole.width(), sy = image.height() / whole.height();
        const QRectF source((shown.left() - whole.left()) * sx, (shown.top() - whole.top()) * sy, shown.width() * sx,
            shown.height() * sy);
        target->drawImage(shown, image, source, Qt::AutoColor, effects);
    } else {
        painter->setPen(PainterFactory::hairLinePen(QColor(160, 160, 160)));
        painter->setBrush(Qt::NoBrush);
        painter->drawRect(box);
        result = S_FALSE;
    }
    painter->restore();
    return result;
}

NativeBitmap VariantImage::generateRasterImage(const QSize &size) const
{
    if (isNull() || size.isEmpty() || pixels(size) > MostPixelsInMemory)
        return {};
    if (isRaster()) {
        const QImage image = toImage(size);
        return NativeBitmap(image.size() == size || image.isNull()
                ? image
                : image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    return NativeBitmap(d->drawn(size));
}

bool VariantImage::save(QIODevice *device, const char *wanted, bool keepOriginal) const
{
    const QByteArray own = format();
    const PictureFormat *known = pictureFormat(wanted);
    const QByteArray asked = known ? QByteArray(known->name) : QByteArray(wanted).toLower();
    if (asked.isEmpty() || (keepOriginal && asked == own)) {
        const QByteArray bytes = rawData();
        return !bytes.isEmpty() && device->write(bytes) == bytes.size();
    }
    QImage image = toImage();
    if (image.isNull())
        return false;
    image.setDotsPerMeterX(qRound(originalDpiX() / MetersPerInch));
    image.setDotsPerMeterY(qRound(originalDpiY() / MetersPerInch));
    return writePixels(image, device, asked);
}

bool VariantImage::isSame(const VariantImage &other) const
{
    return d == other.d || (d && other.d && rawData() == other.rawData());
}

QVector<int> getImagePoolCacheInfo()
{
    return cache().info();
}

void ShownPictures::setPage(const void *page)
{
    if (std::exchange(m_page, page) == page)
        return;
    m_pictures.clear();
    m_bytes = 0;
}

QImage ShownPictures::find(quint64 id, int level) const
{
    const auto found = m_pictures.find(id);
    // Far too many pixels would be painted slowly.
    const bool fits = found != m_pictures.end() && found->second.level <= level && found->second.level > level - Steps;
    return fits ? found->second.image : QImage();
}

void ShownPictures::keep(quint64 id, int level, const QImage &image)
{
    static const qint64 most = qMin<qint64>(384 << 20, qint64(sysconf(_SC_PHYS_PAGES)) / 8 * sysconf(_SC_PAGESIZE));
    Picture &own = m_pictures[id];
    m_bytes += image.sizeInBytes() - own.image.sizeInBytes();
    own = { level, image };
    constexpr qint64 Small = 1 << 20;
    while (m_bytes > most) {
        // Most likely the oldest of these lies below the others.
        const auto size = [&](const auto &known) { return known.first == id ? 0 : known.second.image.sizeInBytes(); };
        const auto largest = std::max_element(m_pictures.begin(), m_pictures.end(), [&](const auto &a, const auto &b) { return size(a) < size(b); });
        if (size(*largest) < Small)
            return;
        QImage &shrunk = largest->second.image;
        m_bytes -= shrunk.sizeInBytes();
        shrunk = shrunk.scaled(shrunk.size() / 2);
        m_bytes += shrunk.sizeInBytes();
    }
}

PictureHurry::PictureHurry(Unknown unknown, std::function<void()> ready, const std::shared_ptr<ShownPictures> &shown)
    : m_unknown(unknown)
    , m_ready(std::move(ready))
    , m_shown(shown)
    , m_outer(std::exchange(hurry, this))
{
    m_time.start();
}

PictureHurry::~PictureHurry()
{
    hurry = m_outer;
}

bool PictureHurry::mayDecode() const
{
    constexpr int Patience = 150; // milliseconds
    return m_unknown == Decode && m_time.elapsed() < Patience;
}

}
