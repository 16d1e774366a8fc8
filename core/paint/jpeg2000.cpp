// Pictures in JPEG 2000 for all readers of the toolkit, which brings no plug-in for them.
#define QT_STATICPLUGIN
#include <QColorSpace>
#include <QImageIOPlugin>
#include <QtPlugin>

#include <openjpeg.h>

#include <cstring>

namespace {

// What the callbacks of a stream share: the data and the place of the next read, which stays
// between 0 and the size. It must outlive the stream, which holds only a pointer to it.
struct Bytes {
    const QByteArray all;
    int at = 0;
};

using Codec = std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)>;
using Stream = std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)>;
using Picture = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;

// The signs contain zero bytes, so they are compared by length; sizeof less 1 leaves out the zero
// that ends the literal.
constexpr char kBox[] = "\0\0\0\x0CjP  \r\n\x87\n", kBare[] = "\xFF\x4F\xFF\x51";

bool startsWith(const QByteArray &bytes, const char *sign, int length)
{
    return bytes.size() >= length && !std::memcmp(bytes.constData(), sign, size_t(length));
}
bool isBoxed(const QByteArray &bytes) { return startsWith(bytes, kBox, sizeof kBox - 1); }
bool isBare(const QByteArray &bytes) { return startsWith(bytes, kBare, sizeof kBare - 1); }

Stream streamOn(Bytes *bytes)
{
    // The stream's buffer is as large as the data, but at least one byte and at most 1 MiB.
    Stream stream(opj_stream_create(size_t(qBound(1, bytes->all.size(), 1 << 20)), OPJ_TRUE), opj_stream_destroy);
    opj_stream_set_user_data(stream.get(), bytes, nullptr);
    opj_stream_set_user_data_length(stream.get(), OPJ_UINT64(bytes->all.size()));
    opj_stream_set_read_function(stream.get(), [](void *target, OPJ_SIZE_T wanted, void *data) {
        auto *from = static_cast<Bytes *>(data);
        const OPJ_SIZE_T count = std::min(wanted, OPJ_SIZE_T(from->all.size() - from->at));
        std::memcpy(target, from->all.constData() + from->at, count);
        from->at += int(count);
        // OpenJPEG takes -1, not 0, as the end of the data.
        return count ? count : OPJ_SIZE_T(-1);
    });
    const auto seek = [](OPJ_OFF_T place, void *data) {
        auto *from = static_cast<Bytes *>(data);
        // The place just behind the last byte is allowed. Any other place outside leaves the
        // position as it was.
        const bool isInside = place >= 0 && place <= from->all.size();
        from->at = isInside ? int(place) : from->at;
        return OPJ_BOOL(isInside);
    };
    opj_stream_set_seek_function(stream.get(), seek);
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T wanted, void *data) {
        auto *from = static_cast<Bytes *>(data);
        // A skip beyond the end stops there and returns the way it went: 20 wanted at place 90 of
        // 100 bytes gives 10. One to before the start fails without moving.
        const OPJ_OFF_T way = std::min(wanted, OPJ_OFF_T(from->all.size() - from->at));
        if (way < -OPJ_OFF_T(from->at))
            return OPJ_OFF_T(-1);
        from->at += int(way);
        return way;
    });
    return stream;
}

/// A colour or the clear parts, from 0 to 255; some hold fewer points than the picture.
struct Plane {
    const opj_image_comp_t &part;

    int at(int x, int y) const
    {
        // Coarser parts repeat their points: with dx 2, columns 4 and 5 both read point 2. The
        // limit to the last point keeps the index inside the data.
        const auto column = std::min(OPJ_UINT32(x) / part.dx, part.w - 1), row = std::min(OPJ_UINT32(y) / part.dy, part.h - 1);
        // Signed values are moved up by half their range first, so -128 to 127 in 8 bits becomes 0
        // to 255. Sums are in 64 bits because a precision of 32 bits times 255 would overflow
        // less.
        const qint64 most = (qint64(1) << part.prec) - 1, sign = part.sgnd ? qint64(1) << (part.prec - 1) : 0;
        return int(qBound<qint64>(0, part.data[size_t(row) * part.w + column] + sign, most) * 255 / most);
    }
};

QImage imageOf(const opj_image_t &picture)
{
    const int width = int(picture.x1 - picture.x0), height = int(picture.y1 - picture.y0);
    std::vector<Plane> colors, clear;
    for (OPJ_UINT32 i = 0; i < picture.numcomps; ++i) {
        const opj_image_comp_t &part = picture.comps[i];
        // Plane::at() divides by these steps, subtracts 1 from the sizes and shifts by the
        // precision, so zeros and more than 32 bits must be turned away before.
        if (!part.data || !part.w || !part.h || !part.dx || !part.dy || !part.prec || part.prec > 32)
            return {};
        (part.alpha ? clear : colors).push_back({ part });
    }
    QImage image(width, height, clear.empty() ? QImage::Format_RGB32 : QImage::Format_ARGB32);
    if (image.isNull() || colors.empty())
        return {};
    // With one or two colours the first serves as grey. Inks need a fourth part, which is the
    // black.
    const bool isInk = picture.color_space == OPJ_CLRSPC_CMYK && colors.size() > 3, isGrey = colors.size() < 3;
    // Also without a word about the colour space, a second part that is coarser than the first is
    // taken for a colour difference.
    const bool isLuminance = !isGrey
        && (picture.color_space == OPJ_CLRSPC_SYCC || picture.color_space == OPJ_CLRSPC_EYCC || colors[1].part.dx > colors[0].part.dx);
    constexpr int Whole = 255, Half = 128;
    for (int y = 0; y < height; ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < width; ++x) {
            int red = colors[0].at(x, y), green = isGrey ? red : colors[1].at(x, y), blue = isGrey ? red : colors[2].at(x, y);
            if (isInk) {
                // Black dims what the other inks leave: 55 of the first ink and 51 of black give
                // (255 - 55) * 204 / 255 = 160 for red.
                const int light = Whole - colors[3].at(x, y);
                red = (Whole - red) * light / Whole, green = (Whole - green) * light / Whole, blue = (Whole - blue) * light / Whole;
            } else if (isLuminance) {
                // The differences are stored around 128. A light of 100 with 128 and 178 gives red
                // 170, green 64 and blue 100; the bounds catch sums outside 0 to 255.
                const double light = red, toBlue = green - Half, toRed = blue - Half;
                red = qBound(0, qRound(light + 1.402 * toRed), Whole);
                green = qBound(0, qRound(light - 0.344 * toBlue - 0.714 * toRed), Whole);
                blue = qBound(0, qRound(light + 1.772 * toBlue), Whole);
            }
            line[x] = qRgba(red, green, blue, clear.empty() ? Whole : clear[0].at(x, y));
        }
    }
    // Inks have become red, green and blue above, so a profile for inks would no longer describe
    // the pixels.
    if (picture.icc_profile_buf && picture.icc_profile_len && !isInk)
        image.setColorSpace(QColorSpace::fromIccProfile({ reinterpret_cast<const char *>(picture.icc_profile_buf), int(picture.icc_profile_len) }));
    return image;
}

class Jpeg2000Handler final : public QImageIOHandler {
public:
    static bool canRead(QIODevice *device)
    {
        // Peeking leaves the device where it is, so that whoever reads next still finds the start.
        const QByteArray start = device ? device->peek(sizeof kBox - 1) : QByteArray();
        return isBoxed(start) || isBare(start);
    }
    bool canRead() const override
    {
        // Once decoded() has taken the bytes, the answer is no: a device gives one picture.
        const bool can = m_bytes.isEmpty() && canRead(device());
        if (can)
            setFormat("jp2");
        return can;
    }
    bool supportsOption(ImageOption option) const override { return option == Size; }
    QVariant option(ImageOption option) const override
    {
        // The size needs the header only, so no pixels are decoded for it.
        const Picture picture = option == Size ? decoded(false) : Picture(nullptr, opj_image_destroy);
        return picture ? QSize(int(picture->x1 - picture->x0), int(picture->y1 - picture->y0)) : QVariant();
    }
    bool read(QImage *image) override
    {
        const Picture picture = decoded(true);
        *image = picture ? imageOf(*picture) : QImage();
        return !image->isNull();
    }

private:
    Picture decoded(bool withPixels) const
    {
        // The device is read once and its bytes are kept, so that asking for the size and reading
        // the pixels both work, in either order. Each call starts a new stream and codec at the
        // first byte.
        if (m_bytes.isEmpty())
            m_bytes = device()->readAll();
        Bytes bytes { m_bytes };
        const Stream stream = streamOn(&bytes);
        const Codec codec(opj_create_decompress(isBoxed(m_bytes) ? OPJ_CODEC_JP2 : OPJ_CODEC_J2K), opj_destroy_codec);
        opj_dparameters_t parameters;
        opj_set_default_decoder_parameters(&parameters);
        opj_image_t *found = nullptr;
        const bool isKnown = codec && opj_setup_decoder(codec.get(), &parameters) && opj_read_header(stream.get(), codec.get(), &found);
        // Owned from here on, so it is freed also when the header turns out to be bad.
        Picture picture(found, opj_image_destroy);
        constexpr OPJ_UINT32 Longest = 1 << 16;
        // The sides are unsigned, so the order is checked before the differences. All this comes
        // before opj_decode(), so a picture with a side above 65536 is given up without decoding
        // it.
        const bool isSound = isKnown && picture && picture->x1 > picture->x0 && picture->y1 > picture->y0 && picture->x1 - picture->x0 <= Longest
            && picture->y1 - picture->y0 <= Longest;
        if (!isSound || (withPixels && !opj_decode(codec.get(), stream.get(), picture.get())))
            picture.reset();
        return picture;
    }

    mutable QByteArray m_bytes;
};

}

class Jpeg2000Plugin final : public QImageIOPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "org.qt-project.Qt.QImageIOHandlerFactoryInterface" FILE "jpeg2000.json")
public:
    Capabilities capabilities(QIODevice *device, const QByteArray &format) const override
    {
        static const QList<QByteArray> known { "jp2", "j2k", "jpf", "jpx" };
        // A name that is given decides alone; the first bytes are looked at only when there is
        // none.
        return known.contains(format) || (format.isEmpty() && device && device->isOpen() && Jpeg2000Handler::canRead(device)) ? CanRead : Capabilities();
    }
    QImageIOHandler *create(QIODevice *device, const QByteArray &format) const override
    {
        auto *handler = new Jpeg2000Handler;
        handler->setDevice(device);
        handler->setFormat(format);
        return handler;
    }
};

#include "jpeg2000.moc"

// Registers the plug-in inside the program, so that Qt finds it without a file to load.
Q_IMPORT_PLUGIN(Jpeg2000Plugin)
