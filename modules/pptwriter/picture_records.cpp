/*
 * Builds the record of one picture: an eight byte header, a digest of the picture, then its bytes.
 * Known bitmaps go in as they are, metafiles are deflated behind a description of their size, and
 * the rest is converted to PNG first. What cannot be decoded gives an empty record.
 */
#include "modules/pptwriter/picture_records.h"

#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/paint/variant_image.h"
#include "modules/pptreader/records.h"
#include "modules/pptwriter/record_writer.h"

#include <QBuffer>
#include <QCryptographicHash>

namespace ppt {

namespace {

struct Kind {
    int type, record, instance;
};
// PNG has to stay last, because the fallback below steps back from the end to reach it.
constexpr Kind kKinds[] = { { BlipEmf, 0xF01A, 0x3D4 }, { BlipWmf, 0xF01B, 0x216 }, { BlipJpeg, 0xF01D, 0x46A }, { BlipPng, 0xF01E, 0x6E0 } };

/// What stands before a metafile: how large it is, as a whole and when it is shown.
struct MetafileSize {
    int bounds[4] = {};
    double width = 0, height = 0; ///< EMU
    int header = 0; ///< bytes that old files leave out

    MetafileSize(const QByteArray &bytes, bool isEmf);
};

MetafileSize::MetafileSize(const QByteArray &bytes, bool isEmf)
{
    constexpr double EmuPerHundredth = EmuPerCentimeter / 1000;
    constexpr uint32_t Placeable = 0x9AC6CDD7;
    Cursor c(bytes.constData(), bytes.size());
    if (isEmf) {
        c.skip(8);
        for (int &bound : bounds)
            bound = c.i32();
        // The frame of an EMF is in hundredths of a millimetre, 360 EMU each.
        const double left = c.i32(), top = c.i32(), right = c.i32(), bottom = c.i32();
        width = (right - left) * EmuPerHundredth;
        height = (bottom - top) * EmuPerHundredth;
    } else if (c.u32() == Placeable) {
        c.skip(2);
        for (int &bound : bounds)
            bound = c.i16();
        // With 1440 units to the inch a unit is 914400 / 1440 = 635 EMU; zero counts as 1 to avoid
        // a division by zero.
        const double unit = EmuPerInch / std::max(1, c.u16());
        width = (bounds[2] - bounds[0]) * unit;
        height = (bounds[3] - bounds[1]) * unit;
        header = 22;
    }
}

}

static Bytes metafile(const QByteArray &bytes, bool isEmf)
{
    constexpr int Packed = 0, Unfiltered = 0xFE, LengthBefore = 4;
    const MetafileSize size(bytes, isEmf);
    // qCompress puts four bytes of length before the deflated data, which the record doesn't have.
    const QByteArray plain = bytes.mid(size.header), packed = qCompress(plain).mid(LengthBefore);
    Bytes out;
    out.u32(uint32_t(plain.size()));
    for (const int bound : size.bounds)
        out.i32(bound);
    return out.i32(size.width).i32(size.height).u32(uint32_t(packed.size())).u8(Packed).u8(Unfiltered).bytes(packed);
}

PictureRecord pictureRecord(const ContentNode &picture)
{
    return pictureRecord(picture.data ? picture.data->read() : QByteArray(), picture.kind);
}

PictureRecord pictureRecord(QByteArray bytes, int wanted)
{
    constexpr int NoTag = 0xFF;
    const auto fits = [wanted](const Kind &kind) { return kind.type == wanted; };
    const Kind *kind = std::find_if(std::begin(kKinds), std::end(kKinds), fits);
    if (kind == std::end(kKinds)) {
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        const QImage image = zpt::VariantImage::fromRawData(bytes).toImage();
        bytes = !image.isNull() && image.save(&buffer, "PNG") ? buffer.data() : QByteArray();
        --kind;
    }
    if (bytes.isEmpty())
        return {};
    // Taken before a metafile is wrapped, so it identifies the picture and not its packing.
    const QByteArray id = QCryptographicHash::hash(bytes, QCryptographicHash::Md4);
    const bool isMetafile = kind->type == BlipEmf || kind->type == BlipWmf;
    if (isMetafile)
        bytes = metafile(bytes, kind->type == BlipEmf);
    const QByteArray before = isMetafile ? id : id + char(NoTag);
    // The length leaves out the header itself: for a PNG it is 16 bytes of digest, one tag byte
    // and the picture.
    const QByteArray header = Bytes().u16(kind->instance << 4).u16(kind->record).u32(uint32_t(before.size() + bytes.size()));
    return { header + before, bytes, kind->type, id };
}

}
