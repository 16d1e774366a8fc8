/*
 * Stores the pictures of a document and decides which files its links may read. PictureStore finds
 * embedded pictures by a key of size and checksum, so that equal bytes can share one atom, and
 * keeps links in a list beside them. Files come in through readPictureFile, which brings them into
 * a form that presentations can hold. LinkFolder, shared by the atoms of a store, tells what a
 * link means here and compares files with what people allowed or saw. pictureFor carries a picture
 * from one document to another.
 */
#include "core/drawing/picture_store.h"

#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/memory_turn.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "core/base/unpacked.h"
#include "core/drawing/picture_room.h"
#include "core/paint/image_header.h"
#include "core/paint/picture_colors.h"
#include "core/paint/picture_formats.h"
#include "core/paint/png_depth.h"
#include "core/paint/targa.h"
#include "core/paint/unseen_parts.h"
#include "core/paint/variant_image.h"
#include "core/runtime/dirs.h"
#include "core/runtime/settings_store.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QtEndian>

#include <algorithm>
#include <mutex>
#include <numeric>
#include <optional>
#include <tuple>
#include <unordered_set>
#include <vector>

static constexpr QLatin1Char ClickSign(' '), GuestSign('~'), ShownSign('+');

/// Pictures, clicks and films of guests are named in one list: no text of a document may be the name of another kind.
static QString nameInList(const QString &address, QLatin1Char sign)
{
    // Each round undoes one layer of codes, so that a%2520b, a%20b and a b get the same entry. The
    // result is the secret, the sign of the kind and the path, which is tidied unless it leads
    // out: pics\.\a.png becomes pics/a.png.
    constexpr int Deepest = 4; // people's own have fewer codes within codes
    QString plain = address;
    for (int i = 0; i < Deepest; ++i)
        plain = pathOfLink(plain);
    // Some formats write them anew.
    return ownSecret() + sign + (leadsOut(plain) ? plain : QDir::cleanPath(plain.trimmed().replace(QLatin1Char('\\'), QLatin1Char('/'))));
}

namespace drawing {

namespace {

// BlipOther stands for formats that aren't in the table, and for those in it that have no blip
// type.
BlipType typeOf(const zpt::VariantImage &image)
{
    const zpt::PictureFormat *format = zpt::pictureFormat(image.format());
    return format && format->blip ? BlipType(format->blip) : BlipOther;
}

// One picture, either embedded, with its bytes in m_source, or linked, with m_source null and the
// file found through m_fileName and m_folder. m_naming guards the name and the bytes, m_mutex what
// is read later on. Where both are needed, m_mutex comes first, as image() calls source() while it
// holds it; the other order could deadlock.
class BlipAtom : public IKBlipAtom {
    Z_MAP_BEGIN(BlipAtom)
    Z_ITEM(IKBlipAtom)
    Z_MAP_END
public:
    BlipAtom(BlipType type, zbase::ByteSourcePtr source, const QString &link = {}, std::shared_ptr<LinkFolder> folder = {})
        : m_type(type)
        , m_source(std::move(source))
        , m_fileName(link)
        , m_folder(std::move(folder))
    {
    }
    virtual ~BlipAtom() = default;

    BlipType type() const override { return m_type; }
    void setType(BlipType type) override { m_type = type; }
    BlipUsage usage() const override { return m_usage; }
    void setUsage(BlipUsage usage) override { m_usage = usage; }
    QString fileName() const override
    {
        const std::lock_guard lock(m_naming);
        return m_fileName;
    }
    void setFileName(const QString &name) override
    {
        const std::lock_guard lock(m_naming);
        m_fileName = name;
    }
    zbase::ByteSourcePtr source() const override
    {
        const std::lock_guard lock(m_naming);
        return m_source;
    }

    zpt::VariantImage image() const override
    {
        // While a document is written for others, LinkFolder::takes follows other rules than on
        // the screen. So the linked file is read past the cache: m_image may hold what only people
        // here may see.
        if (WrittenForOthers::isNow() && !source())
            return linkedFile();
        const std::lock_guard lock(m_mutex);
        // Taken before the file is read: if it changes meanwhile, the count differs at the next
        // call and the file is read once more. Embedded bytes don't depend on this count and are
        // read once.
        const int changes = m_folder ? m_folder->changes() : 0;
        if (const zbase::ByteSourcePtr copy = source(); !m_read || (!copy && changes != m_changes)) {
            const zpt::VariantImage now = copy ? zpt::VariantImage::fromRawData(copy->read()) : linkedFile();
            if (!m_read || !now.isNull()) // people go on seeing what is gone
                m_image = now;
            // A linked file may turn up later.
            m_read = copy || !m_image.isNull();
            m_changes = changes;
        }
        return m_image;
    }

    const LinkFolder *folder() const { return m_folder.get(); }
    /// What other documents get of an embedded one: see inKnownFormat. Null: all of it.
    BlipAtomPtr seenPart() const
    {
        // Worked out once, as it may pack the picture anew. inKnownFormat gives back the same
        // pointer if nothing had to change; then m_seenPart stays null and pictureFor hands on the
        // atom itself.
        const std::lock_guard lock(m_mutex);
        if (!m_hasSeenPart) {
            const zbase::ByteSourcePtr whole = source(), seen = inKnownFormat(whole);
            m_seenPart = seen == whole ? nullptr : createBlipAtom(BlipUnknown, seen);
            m_hasSeenPart = true;
        }
        return m_seenPart;
    }
    // Makes a linked picture an embedded one that still knows its link; the type follows the new
    // bytes. Nothing happens if there are bytes already or the file can't be shown. image() and
    // source() take m_naming themselves, so they must be called before it is locked here.
    void keepCopy()
    {
        const zpt::VariantImage shown = image();
        if (source() || shown.isNull())
            return;
        const zbase::ByteSourcePtr copy = inKnownFormat(zbase::byteSource(shown.rawData()));
        m_type = typeOf(zpt::VariantImage::fromRawData(copy->read()));
        const std::lock_guard lock(m_naming);
        m_source = copy;
    }

private:
    zpt::VariantImage linkedFile() const
    {
        // The name is first replaced by what it means in this document. A relative name is skipped
        // where the folder has no path, since it would be looked up in the working directory of
        // the program.
        const QString folder = m_folder ? m_folder->path() : QString(), link = m_folder ? m_folder->meaningOf(fileName()) : fileName();
        for (const QString &name : link.isEmpty() ? QStringList() : spellingsOf(link)) {
            QFile file(QDir(folder).absoluteFilePath(name));
            // Asked twice: for the path before it is opened, and for the file that the open handle
            // leads to. Without a folder there is no document whose rules could apply.
            const auto mayRead = [&](const QString &path) { return !m_folder || m_folder->takes(fileName(), path); };
            // In a shared folder, its name may lead elsewhere by now.
            if ((!folder.isEmpty() || !QDir::isRelativePath(name)) && mayRead(file.fileName()) && openToRead(file)
                && mayRead(QFile::symLinkTarget(pathOfNameless(file))))
                return m_folder ? m_folder->picture(file) : zpt::VariantImage::fromRawData(file.readAll());
        }
        return {};
    }

    BlipType m_type;
    BlipUsage m_usage = BlipUserPicture;
    zbase::ByteSourcePtr m_source;
    QString m_fileName;
    const std::shared_ptr<LinkFolder> m_folder; ///< null outside of documents
    mutable std::mutex m_naming; // documents move while their pages are painted
    mutable std::mutex m_mutex; // pages are painted for thumbnails while others are saved
    mutable bool m_read = false;
    mutable int m_changes = 0; ///< of linked files, when it was read
    mutable zpt::VariantImage m_image;
    mutable bool m_hasSeenPart = false;
    mutable BlipAtomPtr m_seenPart;
};

// The size goes into the upper half and the checksum is mixed in: 10 bytes with checksum 5 give
// 0xA00000005. Different bytes can share a key, so whoever needs certainty compares the content as
// well.
uint64_t keyOf(const zbase::ByteSource &bytes)
{
    return uint64_t(bytes.size()) << 32 ^ bytes.checksum();
}

}

static BlipAtomPtr createAtom(BlipType type, const zbase::ByteSourcePtr &bytes, const std::shared_ptr<LinkFolder> &folder)
{
    if (!bytes)
        return {};
    // Just BlipUnknown makes the bytes tell their type; another type is taken as the caller gives
    // it, without a look at them.
    if (type == BlipUnknown)
        type = typeOf(zpt::VariantImage::fromRawData(bytes->read()));
    return zbase::adoptPtr<IKBlipAtom>(zbase::KComObject<BlipAtom>::create(type, bytes, QString(), folder));
}

BlipAtomPtr createBlipAtom(BlipType type, const zbase::ByteSourcePtr &bytes) { return createAtom(type, bytes, {}); }

zbase::ByteSourcePtr StoredBytes::sameAs(const zbase::ByteSourcePtr &bytes) const
{
    if (!bytes)
        return bytes;
    const auto [first, end] = m_pictures.equal_range(keyOf(*bytes));
    // Needs pictures that have bytes: storedBytes leaves out the others, and an atom doesn't give
    // up its bytes once it has them.
    const auto same = std::find_if(first, end, [&](const auto &stored) { return zbase::isSameContent(*stored.second->source(), *bytes); });
    if (same == end)
        return bytes;
    // Called for its effect: the atom reads its image now, on the thread that reads files, and
    // keeps it for later.
    same->second->image();
    return same->second->source();
}

PictureStore::~PictureStore() = default;

// A copy that other threads can search while the store changes. It holds references, so dropUnused
// keeps these pictures as long as the copy lives.
StoredBytes PictureStore::storedBytes() const
{
    StoredBytes stored;
    for (const auto &[key, picture] : m_pictures) {
        if (picture->source())
            stored.m_pictures.emplace(key, picture);
    }
    return stored;
}

PictureStore::OwnPicture PictureStore::ownPicture() const
{
    struct Own {
        zbase::ByteSourcePtr whole;
        std::optional<uint64_t> seen {}; ///< the key of what people see of it
    };
    // The function returned below works on copies of the keys and byte sources, so later changes
    // of the store don't reach it. It answers with the given bytes if their key is known, with a
    // stored picture of which they are the visible part, or else with what m_receiverHas finds.
    std::unordered_set<uint64_t> keys;
    std::vector<Own> all;
    for (const auto &[key, picture] : m_pictures) {
        keys.insert(key);
        if (const zbase::ByteSourcePtr whole = picture->source())
            all.push_back({ whole });
    }
    return [keys = std::move(keys), all = std::move(all), others = m_receiverHas](const zbase::ByteSourcePtr &bytes) mutable {
        constexpr int64_t MostNotes = 256 << 10; // or each photo would be read for any that comes in
        const uint64_t key = keyOf(*bytes);
        if (keys.count(key))
            return bytes;
        // Slides that come home left there what nobody sees. With a second one of each photo, their design would be another, too.
        for (Own &own : all) {
            // With a stored photo of 2,000,000 bytes, one of 1,990,000 may be its visible part, as
            // 10,000 bytes less are within MostNotes. One of 1,500,000 is passed over without
            // reading the stored photo.
            const int64_t more = own.whole->size() - bytes->size();
            if (more <= 0 || more > MostNotes)
                continue;
            // Worked out once for the key, and again only when that key matches. Thus just a
            // number is kept for each photo, not a second copy of its bytes.
            const auto seen = [&own] { return zpt::withoutUnseenParts(own.whole->read()); };
            if (!own.seen)
                own.seen = keyOf(*zbase::byteSource(seen()));
            if (*own.seen == key && seen() == bytes->read())
                return own.whole;
        }
        return others ? others(bytes) : nullptr;
    };
}

HRESULT PictureStore::create(BlipType type, const zbase::ByteSourcePtr &bytes, IKBlipAtom **out)
{
    if (!out || !bytes)
        return E_INVALIDARG;
    *out = nullptr;
    const uint64_t key = keyOf(*bytes);
    // Equal bytes give the atom that is there, if its type fits or the caller leaves the type open
    // with BlipUnknown. Under another type they get an atom of their own with the same key.
    for (auto [it, end] = m_pictures.equal_range(key); it != end; ++it) {
        const auto stored = it->second->source();
        if (stored && (type == BlipUnknown || it->second->type() == type) && zbase::isSameContent(*stored, *bytes)) {
            *out = BlipAtomPtr(it->second).detach();
            return S_OK;
        }
    }
    cleanSometimes();
    BlipAtomPtr atom = createAtom(type, bytes, m_receiverHas ? nullptr : m_folder); // what is read for a receiver is as that may have it
    // The map keeps one reference; detach passes the other to the caller, who has to release it.
    m_pictures.emplace(key, atom);
    *out = atom.detach();
    return S_OK;
}

/// Some plug-ins tell the size only with the pixels, which must not be too many.
static QSize sizeInHeader(const QByteArray &format, const QByteArray &bytes)
{
    // The left, top, right and bottom edges are 16-bit numbers at bytes 4, 6, 8 and 10. Both edges
    // belong to the picture, so 0 to 639 is 640 wide. Edges in the wrong order give a size that
    // convertible refuses as empty.
    constexpr int Longest = 12;
    if (format != "pcx" || bytes.size() < Longest)
        return {};
    const auto number = [&bytes](int at) { return int(qFromLittleEndian<quint16>(bytes.constData() + at)); };
    return { number(8) - number(4) + 1, number(10) - number(6) + 1 };
}

/// Cameras store photos as they were held and write beside them how to turn them, which nobody who shows a presentation asks.
static QImageIOHandler::Transformations turnOf(const QByteArray &bytes, const QByteArray &format)
{
    using Turn = QImageIOHandler;
    // The index is the orientation that cameras write, 1 to 8: a photo with 6 has to be rotated by
    // 90 degrees. Slot 0 just fills the place, since 0 means that the header says nothing; then
    // the reader of the format is asked below.
    constexpr Turn::Transformation OfCamera[] = { Turn::TransformationNone, Turn::TransformationNone, Turn::TransformationMirror, Turn::TransformationRotate180,
        Turn::TransformationFlip, Turn::TransformationFlipAndRotate90, Turn::TransformationRotate90, Turn::TransformationMirrorAndRotate90,
        Turn::TransformationRotate270 };
    if (const int held = zpt::readImageHeader(bytes).held; held > 0 && held < int(std::size(OfCamera)))
        return OfCamera[held];
    QBuffer source;
    source.setData(zpt::withoutPackedTexts(bytes));
    return zpt::FormatReader(&source, format).transformation();
}

/// Of a picture that may have to be converted; empty for all others.
static QByteArray formatOf(const QByteArray &bytes)
{
    const zpt::ImageHeader header = zpt::readImageHeader(bytes);
    // A header that we know settles the format. Only without one are the decoders tried in the
    // order of the table, and just for formats that are converted and have a mark; an unmarked one
    // could claim foreign bytes.
    if (header.kind != zpt::ImageHeader::Kind::Unknown)
        return header.format;
    const auto isIt = [&bytes](const zpt::PictureFormat &format) {
        QBuffer source;
        source.setData(bytes);
        zpt::FormatReader reader(&source, format.name);
        return format.can(zpt::PictureFormat::Converted) && !format.can(zpt::PictureFormat::Unmarked) && reader.canRead();
    };
    const auto &all = zpt::pictureFormats();
    const auto found = std::find_if(all.begin(), all.end(), isIt);
    return found == all.end() ? QByteArray() : QByteArray(found->name);
}

/// By the suffix of the file: such formats have no mark at their start, and pass for others.
static bool isUnmarked(const QByteArray &suffix)
{
    const zpt::PictureFormat *named = zpt::pictureFormat(suffix);
    return named && named->can(zpt::PictureFormat::Unmarked);
}

/// Upright photos of phones and the like, where this computer has a plug-in for them. Null for what must not be read this way.
static QImage convertible(const QByteArray &bytes, const QByteArray &suffix, bool *isPhoto, std::optional<MemoryTurn> *turn)
{
    if (isUnmarked(suffix))
        return zpt::readTarga(bytes);
    constexpr qint64 MostPixels = 128 << 20, MostPlain = 24 << 20, PixelsOfByte = 50;
    const QByteArray name = formatOf(bytes);
    const zpt::PictureFormat *format = name.isEmpty() ? nullptr : zpt::pictureFormat(name);
    if (!format)
        return {};
    QBuffer source;
    source.setData(zpt::withoutPackedTexts(bytes));
    zpt::FormatReader reader(&source, name);
    reader.setAutoTransform(false); // or it turns scans, but no photos
    const QImageIOHandler::Transformations turned = turnOf(bytes, name);
    const bool hasInks = zpt::readImageHeader(bytes).hasInks;
    // Null here means that nothing has to be done: the format can stay, the photo isn't turned and
    // it has no printing inks. readPictureFile then goes on with the bytes as they are.
    if (!(format->can(zpt::PictureFormat::Converted) || turned || hasInks))
        return {};
    *isPhoto = format->can(zpt::PictureFormat::Photo) || format->blip == BlipJpeg;
    const QSize size = reader.size().isValid() ? reader.size() : sizeInHeader(format->name, bytes);
    // For example, 100,000 bytes that claim 6000 x 5000 pixels: 30 million are more than 50 for
    // each byte, so the picture is plain, and more than MostPlain, so it is dense and read at 3000
    // x 2500.
    const qint64 pixels = qint64(size.width()) * size.height();
    // A few bytes that claim to be a photo as large as any.
    const bool isPlain = pixels > bytes.size() * PixelsOfByte, isDense = isPlain && pixels > MostPlain;
    if (size.isEmpty() || pixels > MostPixels)
        return {};
    constexpr int BytesOfPixel = 8; // until it is turned, there are two
    // Put into the caller's optional, because the decoded image outlives this function and goes on
    // taking memory. A plain picture of 20 million pixels asks for 160 million bytes, others for
    // 0.
    turn->emplace(isPlain ? pixels * BytesOfPixel : 0); // those of a journey come in together
    QImage image = hasInks || isDense ? zpt::VariantImage::fromRawData(bytes).toImage(isDense ? size / 2 : QSize()) : reader.read();
    // Packed anew, they lose what their colours count with; the reader forgets it when it turns them.
    zpt::toScreenColors(&image, image.colorSpace());
    // Mirroring and flipping come before the rotation, as Qt means its combined values; the other
    // order would show FlipAndRotate90 wrongly. A turn by 180 degrees is mirror and flip together,
    // and one by 270 is these two and then the 90 below.
    image = std::move(image).mirrored(turned & QImageIOHandler::TransformationMirror, turned & QImageIOHandler::TransformationFlip);
    return turned & QImageIOHandler::TransformationRotate90 ? image.transformed(QTransform().rotate(90)) : image;
}

// The innermost ReadPictures alive, from which createFromFile takes files that were read
// beforehand. The objects form a chain through m_former, so they must go in the reverse order of
// their making, or this would point to one that is gone.
static const ReadPictures *s_read = nullptr;

ReadPictures::ReadPictures(const QStringList &paths, std::vector<PictureFile> pictures)
    : m_paths(paths)
    , m_pictures(std::move(pictures))
    , m_former(std::exchange(s_read, this))
{
}

ReadPictures::~ReadPictures()
{
    s_read = m_former;
}

HRESULT PictureStore::createFromFile(int, const QString &path, IKBlipAtom **out, int)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // The position in m_paths is also that in m_pictures, so both lists must match. A path that is
    // listed twice finds its first entry.
    const int known = s_read ? s_read->m_paths.indexOf(path) : -1;
    const PictureFile picture = known < 0 ? readPictureFile(path) : s_read->m_pictures[size_t(known)];
    return picture.bytes ? create(picture.type, picture.bytes, out) : picture.failure;
}

/// Plans whose format packs nothing. In a presentation they would shrink so much that they look like a trap, and not be read again.
static QByteArray withPackedPixels(const QByteArray &picture)
{
    constexpr int Large = 8 << 20, Usual = 50, Quickly = 1; // a better packer makes them half as large
    const QByteArray format = picture.size() > Large ? formatOf(picture) : QByteArray();
    const zpt::ImageHeader header = format == "bmp" || format == "tiff" ? zpt::readImageHeader(picture) : zpt::ImageHeader();
    // Turned pictures, those with inks and those with clear colours stay as they are here; the
    // first two are a matter for convertible.
    const bool isPlain = header.kind == zpt::ImageHeader::Kind::Raster && !turnOf(picture, format) && !header.hasInks && !header.hasClearColors;
    // A quick trial decides. A plan of 10,000,000 bytes that shrinks to 150,000 is below a
    // fiftieth, 200,000, and becomes a PNG; one that shrinks to 300,000 stays. The trial is
    // skipped for pictures that aren't plain.
    if (!isPlain || qCompress(picture, Quickly).size() > picture.size() / Usual)
        return picture;
    QBuffer source;
    source.setData(picture);
    const QByteArray png = packedPicture(BlipPng, zpt::FormatReader(&source, format).readWhole(), -1);
    return png.isEmpty() ? picture : png;
}

/// Whoever gets the document gets only what people see. Empty where the picture must be packed anew.
static QByteArray shownInFiles(const zpt::VariantImage &image)
{
    const zpt::PictureFormat *format = zpt::pictureFormat(image.format());
    return format && format->can(zpt::PictureFormat::InFiles) ? zpt::withoutUnseenParts(image.rawData()) : QByteArray();
}

// E_FAIL goes along even with good bytes; createFromFile looks at it only when there are none.
static PictureFile packed(BlipType type, const QByteArray &bytes) { return { type, bytes.isEmpty() ? nullptr : zbase::byteSource(bytes), E_FAIL }; }

PictureFile readConverted(const QByteArray &bytes, const QByteArray &suffix)
{
    constexpr int Good = 92;
    bool isPhoto = false;
    std::optional<MemoryTurn> turn; // until it is packed anew
    const QImage other = convertible(bytes, suffix, &isPhoto, &turn);
    // JPEG has no clear parts, so a photo with an alpha channel becomes a PNG like drawings and
    // scans.
    const BlipType type = isPhoto && !other.hasAlphaChannel() ? BlipJpeg : BlipPng;
    return other.isNull() ? PictureFile() : packed(type, packedPicture(type, other, type == BlipJpeg ? Good : -1));
}

PictureFile readPictureFile(const QString &path)
{
    // The steps below may each replace bytes by a form nearer to what presentations hold, and
    // later ones judge what earlier ones left. So unpacking comes first: withPackedPixels and the
    // readers of headers must see the picture itself, not its packing.
    QFile file(path);
    if (!openToRead(file))
        return { BlipOther, nullptr, file.exists() ? STG_E_ACCESSDENIED : STG_E_FILENOTFOUND };
    constexpr int Largest = 256 << 20, Shrunk = 20, BytesOfLetter = 10; // until a drawing is read
    QByteArray bytes = file.readAll();
    // These two bytes are the mark of gzip. If unpacking gives nothing, the file goes on as it is.
    const bool isPacked = bytes.startsWith("\x1F\x8B");
    // Vector pictures often lie in files packed, which other programs don't expect in presentations.
    if (const QByteArray plain = isPacked ? unpacked(bytes, int(std::min<qint64>(Largest, mostUnpacked(bytes.size(), Shrunk)))) : QByteArray(); !plain.isEmpty())
        bytes = plain;
    bytes = withPackedPixels(bytes);
    zpt::VariantImage image = zpt::VariantImage::fromRawData(bytes);
    {
        // The turn asks for ten times the size of the unpacked text, 30 MB for 3 MB, and lasts
        // just for this block. state() is called in it so that the reading happens while the turn
        // is held.
        const MemoryTurn turn(isPacked ? bytes.size() * qint64(BytesOfLetter) : 0);
        image.state();
    }
    // Pixels with deeper colours can be too large where 8 bits for each fit. If no such PNG can be
    // made, the bytes stay.
    if (image.state() == zpt::VariantImage::State::TooLarge) {
        const QByteArray smaller = zpt::pngOf8Bits(bytes);
        bytes = smaller.isEmpty() ? bytes : smaller;
        image = zpt::VariantImage::fromRawData(bytes);
    }
    // Every program takes printing inks for other colours.
    if (image.isNull() || (image.isRaster() && (turnOf(bytes, image.format()) || zpt::readImageHeader(bytes).hasInks))) {
        const QByteArray suffix = QFileInfo(path).suffix().toLatin1();
        // What we don't know by its start is a matter for decoders of others, and so is what it may be.
        if (!isUnmarked(suffix) && zpt::readImageHeader(bytes).kind == zpt::ImageHeader::Kind::Unknown) {
            // This answer is final. If it is empty, packed gives no bytes and E_FAIL, and
            // readConverted isn't tried in this process.
            const QByteArray known = readInPictureRoom(bytes);
            return packed(typeOf(zpt::VariantImage::fromRawData(known)), known);
        }
        if (const PictureFile converted = readConverted(bytes, suffix); converted.bytes)
            return converted;
        // A failed conversion ends the matter only if there was no image to begin with. A photo
        // that can be shown but not turned goes on as it lies.
        if (image.isNull())
            return {};
    }
    const zpt::PictureFormat *format = zpt::pictureFormat(image.format());
    // Some kinds of these are only known by their header; nobody would see them.
    if (format && format->name == QByteArray("tiff") && image.toImage({ 1, 1 }).isNull())
        return {};
    if (const QByteArray shown = shownInFiles(image); !shown.isEmpty())
        return packed(typeOf(image), shown);
    // Other programs that open the presentation wouldn't take it for a picture.
    QBuffer converted;
    converted.open(QIODevice::WriteOnly);
    return image.save(&converted, "png") ? packed(BlipPng, converted.data()) : PictureFile();
}

zbase::ByteSourcePtr inKnownFormat(const zbase::ByteSourcePtr &bytes)
{
    // Bytes that are null, can't be read or can't be saved come back as they were given, and so
    // does a picture that needs no change. seenPart relies on getting the same pointer then.
    const QByteArray read = bytes ? bytes->read() : QByteArray();
    const zpt::VariantImage image = zpt::VariantImage::fromRawData(withPackedPixels(read));
    if (image.isNull())
        return bytes;
    if (const QByteArray shown = shownInFiles(image); !shown.isEmpty())
        return shown == read ? bytes : zbase::byteSource(shown);
    QBuffer converted;
    converted.open(QIODevice::WriteOnly);
    return image.save(&converted, "png") ? zbase::byteSource(converted.data()) : bytes;
}

QByteArray packedPicture(BlipType type, const QImage &image, int quality)
{
    const zpt::PictureFormat *format = zpt::pictureFormatOfBlip(type);
    if (image.isNull() || !format || !format->can(zpt::PictureFormat::Written))
        return {};
    // The resolution that VariantImage finds is written into the file, in dots per meter: 96 dpi
    // become 96 / 0.0254, rounded 3780.
    const zpt::VariantImage known = zpt::VariantImage::fromImage(image);
    const int x = qRound(known.originalDpiX() / MetersPerInch), y = qRound(known.originalDpiY() / MetersPerInch);
    QImage stored = image;
    if (stored.dotsPerMeterX() != x || stored.dotsPerMeterY() != y) { // copies the pixels
        stored.setDotsPerMeterX(x);
        stored.setDotsPerMeterY(y);
    }
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    return zpt::writePixels(stored, &buffer, format->name, quality) ? buffer.data() : QByteArray();
}

HRESULT PictureStore::createFromImage(BlipType type, const QImage &image, IKBlipAtom **out, int quality)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const QByteArray bytes = packedPicture(type, image, quality);
    // No bytes means a null image, a type that can't be written or a failed writer; the caller
    // gets the same error for these.
    return bytes.isEmpty() ? E_INVALIDARG : create(type, zbase::byteSource(bytes), out);
}

/// Strangers don't know what people's home is called, and write "~": that name is no other's.
QString markOfLink(const QString &link, const QString &real)
{
    // Ties a link to one file: for pics/a.png the mark is the secret, the sign, pics/a.png, a line
    // break and the real path. Guessed links go in letter by letter, without the tidying of
    // nameInList.
    return (isGuessedLink(link) ? ownSecret() + link : nameInList(link, ShownSign)) + QLatin1Char('\n') + real;
}

// Sets such as m_allowed hold real paths and marks together. Paths start with a slash and marks
// with the secret, so the secret must not start with one.
bool isMarkOfLink(const QString &allowed) { return !allowed.startsWith(QLatin1Char('/')); }

// The line break belongs to the comparison: without it, a mark for /x/b/a.png would also pass for
// /b/a.png.
bool isMarkFor(const QString &allowed, const QString &real) { return isMarkOfLink(allowed) && allowed.endsWith(QLatin1Char('\n') + real); }

void LinkFolder::allow(const QString &file)
{
    mayCallHost(file);
    // Resolved before the lock is taken, so that threads that paint don't wait for the disk. An
    // empty result is not entered.
    const QString real = placeWithoutLinks(file);
    const std::lock_guard lock(m_mutex);
    if (!real.isEmpty())
        m_allowed.insert(real);
}

void LinkFolder::allowLink(const QString &link, const QString &file)
{
    // Both entries are needed, as isLetIn first asks for the file and then for the mark of this
    // link. allow locks m_mutex itself and so must be called before the lock below.
    allow(file);
    const QString mark = markOfLink(link, placeWithoutLinks(file));
    const std::lock_guard lock(m_mutex);
    m_allowed.insert(mark);
}

void LinkFolder::takeBack(const QString &real)
{
    const std::lock_guard lock(m_mutex);
    // The marks go with the file. If they stayed, these links would be let in again as soon as the
    // file is allowed for another one.
    m_allowed.remove(real);
    for (auto mark = m_allowed.begin(); mark != m_allowed.end();)
        mark = isMarkFor(*mark, real) ? m_allowed.erase(mark) : std::next(mark);
}

void LinkFolder::showAgain(const QString &file)
{
    // A mark is entered as it stands. A path is resolved first, or left out where the look at it
    // would call a host.
    const QString real = isMarkOfLink(file) ? file : wouldCallHost(file, path()) ? QString() : placeWithoutLinks(file);
    const std::lock_guard lock(m_mutex);
    if (!real.isEmpty())
        m_shown.insert(real);
}

void LinkFolder::learn(const KnownLinks &known)
{
    // Marks are gathered here and added under one lock further down, while paths go through allow,
    // which takes the lock itself; so it must not be held in these loops.
    QSet<QString> marks;
    for (const QString &file : known.allowed)
        isMarkOfLink(file) ? void(marks.insert(file)) : allow(file);
    for (const QString &file : known.shown)
        showAgain(file);
    m_mayGoBack = m_mayGoBack || known.mayGoBack;
    const std::lock_guard lock(m_mutex);
    m_allowed += marks;
    m_lacksMarks = m_lacksMarks || known.lacksMarks;
    for (auto link = known.moved.begin(); link != known.moved.end(); ++link)
        m_movedLinks.insert(link.key(), link.value());
}

void LinkFolder::moveLink(const QString &link, const QString &meaning)
{
    const std::lock_guard lock(m_mutex);
    // An empty meaning lets the link stand for itself again and also removes the note of noteGuest
    // about it.
    if (!meaning.isEmpty()) {
        m_movedLinks.insert(linkOfTarget(link), meaning);
    } else if (!m_movedLinks.isEmpty()) {
        m_movedLinks.remove(linkOfTarget(link));
        m_movedLinks.remove(linkOfTarget(nameInList(link, GuestSign)));
    }
}

bool LinkFolder::isOfStranger(const QString &link, const QString &folder) const { return isForStrangers(folder) || isGuessedLink(link) || hasMoved(link); }

QString LinkFolder::nameFor(const QString &link, const LinkFolder &from, const QString &meaning, Elsewhere elsewhere)
{
    // The secret is that of the document the link comes from. If the name drawn with it has
    // another meaning here already, a random one replaces it, so that the older entry isn't
    // overwritten. moveLink then notes what the name stands for.
    const auto drawn = [&](const QByteArray &secret) {
        const QString name = drawnName(link, secret);
        return elsewhere == Elsewhere::IsFoundBeside ? name : exactLink(QLatin1String("/~/") + name);
    };
    QString name = drawn(from.m_secret);
    if (hasMoved(name) && meaningOf(name) != meaning) // there, it meant something else when it came in before
        name = drawn(QUuid::createUuid().toRfc4122());
    moveLink(name, meaning);
    return name;
}

bool LinkFolder::isTaken(const QString &name, const QString &file) const
{
    // Marks are made of tidied names, so a%20b.png and a b.png share one. If the document has
    // another spelling of name that nobody chose for this file, allowing name would let that one
    // in, too. Names with neither the file's own name nor a code are sorted out before the dearer
    // comparison.
    const QString mark = nameInList(name, ShownSign), last = QFileInfo(file).fileName();
    const QStringList all = m_names ? m_names() : QStringList();
    const auto wasChosen = [this, real = placeWithoutLinks(file)](const QString &other) { // when the document had another name
        const QString known = markOfLink(other, real);
        const std::lock_guard lock(m_mutex);
        return m_shown.contains(known);
    };
    return std::any_of(all.begin(), all.end(), [&](const QString &other) {
        const bool isLike = other.contains(last) || other.contains(QLatin1Char('%')); // there may be thousands
        return isLike && nameInList(other, ShownSign) == mark && !isChosen(other, file) && !wasChosen(other);
    });
}

QString LinkFolder::nameForOwn(const QString &link)
{
    // "My%20Report.xlsx", as servers send it, is no "My Report.xlsx".
    const QString file = QDir::isAbsolutePath(link) && QFileInfo(link).isFile() ? link : wholePathOfLink(link, path());
    // Done before the link is judged: tellsPlace says no for links that have moved, so an old
    // meaning would hide that this one names a place. The file was found above and isn't affected.
    moveLink(link, {});
    const QString name = tellsPlace(link) || isTaken(link, file) ? nameFor(link, *this, link) : link;
    if (isFileLink(link))
        allowLink(name, file);
    return name;
}

QString LinkFolder::nameForShown(const QString &link, const QString &file)
{
    const QString folder = path();
    // In a form that people keep in a folder of their team, colleagues have what lies there, too, and the way from the one to the other tells no place.
    const QString beside = leadsToPlace(link) && !isOfStrangers() && cameAlong(file, folder) ? QDir(folder).relativeFilePath(file) : QString();
    // For a document in /team/forms, the picture /team/forms/img/a.png is called img/a.png. This
    // is dropped if that name has moved or is taken; then the full link is judged instead, and
    // replaced by a drawn name if it leads to a place.
    const QString wanted = beside.isEmpty() || hasMoved(beside) || isTaken(beside, file) ? link : beside;
    const bool isNamed = leadsToPlace(wanted) || isTaken(wanted, file);
    if (!isNamed)
        moveLink(wanted, {});
    const QString name = isNamed ? nameFor(wanted, *this, wanted, Elsewhere::IsFoundBeside) : wanted;
    // Must get the final name, as the mark is made from it; one for the first link wouldn't let
    // this one in.
    allowLink(name, file);
    return name;
}

// A document made here isn't foreign just because of its folder, but m_isOfStrangers counts
// wherever it lies.
bool LinkFolder::isOfStrangers() const { return m_isOfStrangers || (isPlaceOfStrangers(path()) && !m_isMadeHere); }

bool LinkFolder::tellsPlace(const QString &link) const { return leadsToPlace(link) && !hasMoved(link); }

bool LinkFolder::leadsToPlace(const QString &link) const
{
    if (!isFileLink(link) || isRelativeLink(link) || link.startsWith(QLatin1Char('#')))
        return false;
    // Colleagues send presentations, too. What people keep of these goes on leading them to everybody's shares, but nobody else gets into a home.
    return isOfStrangers() || (m_mayGoBack && pathOfLink(link).startsWith(QDir::homePath() + QLatin1Char('/')));
}

bool LinkFolder::isOfGuest(const QString &link) const
{
    // Asked only in documents of strangers: is this a file that people here chose for the link?
    // Where finding out would call a host, the answer is no and the link counts as a guest's.
    const auto isOwn = [&] {
        const QString file = QDir(path()).absoluteFilePath(pathOfLink(meaningOf(link)));
        return !wouldCallHost(file, path()) && isChosen(link, file);
    };
    return hasMoved(nameInList(link, GuestSign)) || (isOfStrangers() && !isOwn());
}

void LinkFolder::noteGuest(const QString &link)
{
    // Kept among the moved links, under a name with the secret and the guest sign, so that the
    // text of a link in a document doesn't meet it by chance.
    if (!link.isEmpty())
        moveLink(nameInList(link, GuestSign), link);
}

bool LinkFolder::hasMoved(const QString &link) const
{
    const std::lock_guard lock(m_mutex);
    return !m_movedLinks.isEmpty() && m_movedLinks.contains(linkOfTarget(link));
}

QString LinkFolder::meaningOf(const QString &link) const
{
    const std::lock_guard lock(m_mutex);
    return m_movedLinks.isEmpty() ? link : m_movedLinks.value(linkOfTarget(link), link);
}

bool LinkFolder::isLetIn(const QString &link, const QString &real) const
{
    if (!isAllowed(real))
        return false;
    // Worked out before the lock, since hasMoved takes m_mutex itself and would hang under it. The
    // file is allowed by now; the link still needs a mark for this file, an entry without a file,
    // or a document that lacks marks and a plain link in it.
    const bool saysSo = !isForm() && !isGuessedLink(link) && !hasMoved(link);
    const QString mark = markOfLink(link, real), former = nameInList(link, ShownSign); // earlier versions didn't note for which file
    const std::lock_guard lock(m_mutex);
    return (m_lacksMarks && saysSo) || m_allowed.contains(mark) || m_allowed.contains(former);
}

bool LinkFolder::isChosen(const QString &link, const QString &file) const
{
    return !file.isEmpty() && isLetIn(link, placeWithoutLinks(file));
}

bool LinkFolder::mayShow(const QString &link, const QString &real) const
{
    // Having been shown is enough for the screen but not for handing on: takes asks isLetIn alone
    // when others get the document.
    const auto wasShown = [&] {
        const QString mark = markOfLink(link, real);
        const std::lock_guard lock(m_mutex);
        return m_shown.contains(real) || m_shown.contains(mark);
    };
    return isLetIn(link, real) || wasShown();
}

// One for each thread, so that one can write for others while another paints. Scopes nest and must
// end on their own thread, the inner one first.
static thread_local const WrittenForOthers *s_forOthers = nullptr;
WrittenForOthers::WrittenForOthers(const QStringList &handedOn)
    : m_handedOn(handedOn)
    , m_outer(std::exchange(s_forOthers, this))
{
}
WrittenForOthers::~WrittenForOthers() { s_forOthers = m_outer; }
bool WrittenForOthers::isNow() { return s_forOthers; }

bool LinkFolder::takes(const QString &link, const QString &file) const
{
    const QString real = wouldCallHost(file, path()) ? QString() : placeWithoutLinks(file);
    if (real.isEmpty())
        return false;
    // For others, a file must be handed on explicitly or let in for this link. On the screen,
    // files that came along with the document count as well, unless the link means an exact place,
    // and so do those shown before.
    if (s_forOthers)
        return s_forOthers->m_handedOn.contains(real) || isLetIn(link, real);
    return (!isExactLink(meaningOf(link)) && cameAlong(file, path())) || mayShow(link, real);
}

zpt::VariantImage LinkFolder::picture(QFile &file)
{
    constexpr qint64 Largest = 600 << 20; // the largest sheets, scanned in colour; a packed folder brings gigabytes of nothing in a small file
    constexpr qint64 MostOfOthers = 256 << 20, MostUnasked = 1536 << 20; // of all pictures beside a document that came from others, and of others that nobody allowed
    const std::lock_guard lock(m_reading);
    // The key is the file that the handle leads to, so several names of one file share an entry.
    const QString real = QFile::symLinkTarget(pathOfNameless(file));
    const QDateTime time = file.fileTime(QFileDevice::FileModificationTime);
    const qint64 size = file.size();
    const KnownFile known = m_known.value(real);
    if (known.time == time && known.size == size)
        return known.picture;
    // A new version takes the place of the old in the sum: with 100 MB noted, 30 of them for this
    // file, a version of 40 MB gives 40 - 30 + 100 = 110. Above the limit the answer is null and
    // isn't kept.
    const qint64 unasked = isAllowed(real) ? 0 : size;
    const auto add = [](qint64 sum, const KnownFile &other) { return sum + other.unasked; };
    if (unasked && std::accumulate(m_known.cbegin(), m_known.cend(), unasked - known.unasked, add) > (isForArrivals(path()) ? MostOfOthers : MostUnasked))
        return {};
    // A file above Largest is kept as a null image, so it isn't read again until its time or size
    // changes.
    return m_known.insert(real, { time, size, zpt::VariantImage::fromRawData(size > Largest ? QByteArray() : file.readAll()), unasked })->picture;
}

std::function<QStringList()> LinkFolder::changedFiles()
{
    const std::lock_guard lock(m_reading);
    std::vector<std::tuple<QString, QDateTime, qint64>> read;
    for (auto known = m_known.cbegin(); known != m_known.cend(); ++known)
        read.emplace_back(known.key(), known->time, known->size);
    // Works on its own copy and doesn't touch the folder, so it can run without the lock. Files
    // that are gone aren't named, and their pictures stay.
    return [read = std::move(read)] {
        QStringList changed;
        for (const auto &[file, time, size] : read) {
            const QFileInfo now(file);
            if (now.isFile() && (now.lastModified() != time || now.size() != size))
                changed.append(file);
        }
        return changed;
    };
}

void LinkFolder::follow(const QStringList &changed)
{
    const std::lock_guard lock(m_reading);
    for (const QString &file : changed)
        m_known.remove(file);
    // Goes up by one however many files changed, and not at all for none. It makes linked atoms
    // ask anew in image(); picture() still answers from m_known for files that stayed the same.
    m_changes += !changed.isEmpty();
}

HRESULT PictureStore::createLink(const QString &path, IKBlipAtom **out, const zbase::ByteSourcePtr &copy)
{
    if (!out || path.isEmpty())
        return E_INVALIDARG;
    // With a copy at hand the path is the name of the link as it is; otherwise incoming settles
    // both. Links aren't merged: the same path twice gives two atoms.
    const IncomingLink link = copy ? IncomingLink { path, copy } : m_folder->incoming(path);
    const BlipType type = link.copy ? typeOf(zpt::VariantImage::fromRawData(link.copy->read())) : BlipOther;
    cleanSometimes();
    m_links.push_back(zbase::adoptPtr<IKBlipAtom>(zbase::KComObject<BlipAtom>::create(type, link.copy, link.name, m_folder)));
    *out = BlipAtomPtr(m_links.back()).detach();
    return S_OK;
}

std::vector<BlipAtomPtr> linkedPictures(IKPictureStore *store)
{
    // The cast isn't checked, so the store must be a PictureStore; the same holds for
    // linkFolderOf.
    auto *own = static_cast<PictureStore *>(store);
    own->dropUnused();
    return own->links();
}

LinkFolder &linkFolderOf(IKPictureStore *store) { return static_cast<PictureStore *>(store)->folder(); }

BlipAtomPtr pictureFor(IKPictureStore *store, IKBlipAtom *picture)
{
    const auto *known = dynamic_cast<const BlipAtom *>(picture);
    const LinkFolder *from = store && known ? known->folder() : nullptr;
    // Atoms of another kind, those without a folder and those that belong to this store already
    // are handed back as they are.
    if (!from || from == &linkFolderOf(store))
        return picture;
    if (!isLinkedBlip(picture)) {
        const BlipAtomPtr seen = known->seenPart();
        return seen ? seen : BlipAtomPtr(picture);
    }
    const QString link = picture->fileName();
    if (!isFileLink(link))
        return picture;
    LinkFolder &here = linkFolderOf(store);
    // True if people's own link, written out as a whole path, would tell the receiving document a
    // place on this computer.
    const bool isTold = !from->isOfStrangers() && here.tellsPlace(wholePathOfLink(link, from->path()));
    const bool isNameHere = here.hasMoved(link); // of people's own: whoever got this document back knows it
    if (isExactLink(link) && !from->isOfStranger(link, from->path()) && !isTold && !isNameHere)
        return picture;
    zbase::ByteSourcePtr shown = picture->source();
    // Must stand before image() is called: it makes the atom read the file by the rules for
    // documents that others get.
    const WrittenForOthers chosen; // whoever gets the document gets these, too
    if (const QByteArray bytes = shown ? QByteArray() : picture->image().rawData(); !bytes.isEmpty())
        shown = inKnownFormat(zbase::byteSource(bytes));
    // Not in the store, as other threads write documents, too.
    const BlipType type = shown ? typeOf(zpt::VariantImage::fromRawData(shown->read())) : BlipOther;
    // A relative link is written out from its old folder, as it would lead elsewhere from the new
    // one. This path becomes the name only for people's own links that tell no place and whose
    // picture could be read; otherwise the name is drawn and the path is just noted as its
    // meaning.
    const QString meaning = guessedLink(wholePathOfLink(from->meaningOf(link), from->path()));
    const QString name = from->isOfStranger(link, from->path()) || isTold || !shown ? here.nameFor(link, *from, meaning) : meaning;
    return zbase::adoptPtr<IKBlipAtom>(zbase::KComObject<BlipAtom>::create(type, shown, name, here.shared_from_this()));
}

void keepCopyOfLink(IKBlipAtom *picture)
{
    if (auto *known = dynamic_cast<BlipAtom *>(picture))
        known->keepCopy();
}

bool staysLinked(const IKBlipAtom *picture)
{
    const auto *known = dynamic_cast<const BlipAtom *>(picture);
    // Only for pictures without a copy whose link is people's own; null and foreign atoms give
    // false.
    const LinkFolder *places = known && isOnlyLinked(picture) ? known->folder() : nullptr;
    return places && !places->isOfStranger(picture->fileName(), places->path());
}

HRESULT linkPictureFile(IKPictureStore *store, const QString &file, IKBlipAtom **out)
{
    // nameForShown also allows the file for the name it returns, so the new link can be read at
    // once.
    return store->createLink(linkFolderOf(store).nameForShown(file, file), out);
}

int PictureStore::count()
{
    dropUnused();
    return int(m_pictures.size());
}

std::vector<BlipAtomPtr> PictureStore::pictures()
{
    dropUnused();
    std::vector<BlipAtomPtr> all;
    for (const auto &picture : m_pictures)
        all.push_back(picture.second);
    return all;
}

void PictureStore::cleanSometimes()
{
    // If 100 atoms are left after a cleaning, the next one comes at 200, and none below 64. So
    // inserting many pictures doesn't search the whole store each time.
    if (m_pictures.size() + m_links.size() < m_nextCleaning)
        return;
    dropUnused();
    m_nextCleaning = std::max<size_t>(64, (m_pictures.size() + m_links.size()) * 2);
}

void PictureStore::dropUnused()
{
    // Only this store hands out references, so a last one can't become two meanwhile.
    const auto isLast = [](const BlipAtomPtr &picture) {
        // Release tells how many references are left. One is that of the store itself, so nobody
        // else holds the picture.
        picture->AddRef();
        return picture->Release() == 1;
    };
    for (auto it = m_pictures.begin(); it != m_pictures.end();)
        it = isLast(it->second) ? m_pictures.erase(it) : std::next(it);
    m_links.erase(std::remove_if(m_links.begin(), m_links.end(), isLast), m_links.end());
}

}

static QString s_given;

// Has to be called before the first use of ownSecret, which settles its answer once for the whole
// run.
void useSecret(const QString &secret) { s_given = secret; }

const QString &ownSecret()
{
    static const QString secret = [] {
        if (!s_given.isEmpty())
            return s_given;
        const QString group = QStringLiteral("Links"), name = QStringLiteral("Mark");
        // Kept in the settings of the user, because marks and list names start with it: those made
        // with another secret would match nothing.
        const QString known = KSettingsStore::user().value(group, name).toString(), own = known.isEmpty() ? QUuid::createUuid().toString(QUuid::Id128) : known;
        if (known.isEmpty())
            KSettingsStore::user().setValue(group, name, own);
        return own;
    }();
    return secret;
}

QString nameOfClick(const QString &address) { return nameInList(address, ClickSign); }

// Folders within the templates don't count as places of strangers, even where isForArrivals says
// yes.
bool isPlaceOfStrangers(const QString &folder) { return isForArrivals(folder) && !(folder + QLatin1Char('/')).startsWith(zrt::dirs::templates()); }
