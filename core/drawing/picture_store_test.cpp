/*
 * Checks how pictures, linked files, media and recoloured drawings behave in a document, mostly
 * through the picture store of a TestDocument. Picture files are made in temporary folders, or
 * spelled out byte by byte where an encoder would not give the wanted case, and then come in by
 * createFromFile, readPictureFile, inKnownFormat or a link. Bytes handed to the store are shared
 * with equal ones and decoded when somebody asks for the image, while links find their file
 * through the document's LinkFolder, so its folder and permissions are set before the image is
 * asked for. What comes out is decoded again and compared by pixels, size or format, as the bytes
 * may differ after a conversion.
 */
#include "core/base/files.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/picture_files.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/svg.h"
#include "core/paint/image_header.h"
#include "core/paint/variant_image.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QColorSpace>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QImageWriter>
#include <QPainter>
#include <QTemporaryDir>
#include <QtEndian>

#include <sys/stat.h>

#include <array>
#include <ctime>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

/// Counts how often somebody fetched the bytes.
class Counted : public zbase::ByteSource {
public:
    // The counter belongs to the caller and is kept as a bare pointer, so it has to live until the
    // last read of this source, and the store may hold the source longer than the line that made
    // it.
    Counted(const QByteArray &bytes, int *reads)
        : m_bytes(zbase::byteSource(bytes))
        , m_reads(reads)
    {
    }
    // Size and checksum pass through uncounted, so a store that sorts pictures by these two leaves
    // the counter at 0.
    int64_t size() const override { return m_bytes->size(); }
    uint32_t checksum() const override { return m_bytes->checksum(); }
    QByteArray read() const override
    {
        // Raised through a pointer, which a const method may do; the count is of fetches, not of
        // bytes.
        ++*m_reads;
        return m_bytes->read();
    }

private:
    zbase::ByteSourcePtr m_bytes;
    int *m_reads;
};

}

/// Else a slide of others would play its film in the place of people's own, once they have copied theirs from another presentation.
TEST(LinkFolder, linksThatComeInNeverTakeAMeaningOver)
{
    // Three folders play a part: the document that gets the links, and two that links come from. A
    // name is asked for by the link's text, the folder it comes from and the file it means there.
    LinkFolder own, others, here;
    const QString link = QStringLiteral("../a/intro.mp4"), first = here.nameFor(link, own, "/a/intro.mp4");
    EXPECT_EQ(first, here.nameFor(link, own, "/a/intro.mp4")) << "a slide may show it often";
    // The second round comes from the same folder as the first link and has the same text but
    // another meaning, so neither text nor origin may decide alone whether a name is used again.
    for (const LinkFolder *from : { &others, &own })
        EXPECT_EQ("/b/intro.mp4", here.meaningOf(here.nameFor(link, *from, "/b/intro.mp4")));
    // Asked last, because a later nameFor is what could have overwritten the first meaning.
    EXPECT_EQ("/a/intro.mp4", here.meaningOf(first));
}

TEST(PictureStore, sharesEqualPicturesAndReadsLate)
{
    // The document is declared before the pictures, so it is destroyed after them.
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    IKPictureStore *store = document->drawings->pictureStore();
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    tv_stdptr<IKBlipAtom> red, again, blue;
    ASSERT_EQ(S_OK, store->createFromImage(BlipPng, image, red.put()));
    const QByteArray bytes = red->source()->read();

    int reads = 0;
    // Another source object with equal bytes, yet the very same atom has to come back. The number
    // of reads is left open here, as equal size and checksum may call for a comparison of the
    // bytes.
    ASSERT_EQ(S_OK, store->create(BlipPng, std::make_shared<Counted>(bytes, &reads), again.put()));
    EXPECT_EQ(red, again);
    image.fill(Qt::blue);
    ASSERT_EQ(S_OK, store->createFromImage(BlipPng, image, blue.put()));
    reads = 0;
    tv_stdptr<IKBlipAtom> late;
    // The store takes these bytes with S_OK although they are no JPEG: creating doesn't decode.
    // That they can't be shown comes to light when image() is asked, as a null image and not as an
    // error code.
    ASSERT_EQ(S_OK, store->create(BlipJpeg, std::make_shared<Counted>("no picture at all", &reads), late.put()));
    EXPECT_EQ(0, reads) << "nobody looked yet";
    EXPECT_TRUE(late->image().isNull());
    EXPECT_EQ(4, red->image().orgWidth());

    // Red, blue and the unreadable one; again is the same atom as red and adds nothing.
    EXPECT_EQ(3, store->count());
    // With this the store is the last to hold that picture, and count() leaves such pictures out,
    // so it falls from 3 to 2 without a call to dropUnused.
    late.reset();
    EXPECT_EQ(2, store->count());
    EXPECT_EQ(STG_E_FILENOTFOUND, store->createFromFile(1, "/no/such/file.png", late.put(), 0));
}

TEST(PictureStore, forgedPicturesAreOthers)
{
    QByteArray forged("the signature of the boss");
    const zbase::ByteSourcePtr first = zbase::byteSource(forged), same = zbase::byteSource(forged + QByteArray());
    // Flips 15 bits within the first five bytes: bit 9, for example, is in byte 9 / 8 = 1 with the
    // mask 1 << 1. The length stays the same and so does the checksum.
    for (const int bit : { 0, 6, 9, 10, 16, 20, 21, 22, 24, 25, 27, 28, 30, 31, 32 })
        forged[bit / 8] = char(forged[bit / 8] ^ 1 << bit % 8);
    const zbase::ByteSourcePtr other = zbase::byteSource(forged);
    // An assertion, as the last expectation would prove nothing if the checksums differed: the two
    // would then be told apart without a look at the bytes.
    ASSERT_EQ(first->checksum(), other->checksum());
    EXPECT_TRUE(isSameBlip(createBlipAtom(BlipPng, first).get(), createBlipAtom(BlipPng, same).get()));
    EXPECT_FALSE(isSameBlip(createBlipAtom(BlipPng, first).get(), createBlipAtom(BlipPng, other).get()));
}

TEST(PictureStore, comparesInOtherThreads)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    auto *store = static_cast<PictureStore *>(document->drawings->pictureStore());
    int reads = 0;
    tv_stdptr<IKBlipAtom> photo, again;
    ASSERT_EQ(S_OK, store->create(BlipJpeg, std::make_shared<Counted>("a photo", &reads), photo.put()));
    // Taken after the photo came in, as it has the pictures of this moment.
    const StoredBytes stored = store->storedBytes();
    // Equal bytes give back the document's own source object, unknown ones the object that was
    // passed in. Both are compared as pointers below.
    const auto other = zbase::byteSource("another"), same = stored.sameAs(zbase::byteSource("a photo"));
    EXPECT_EQ(photo->source(), same);
    EXPECT_EQ(other, stored.sameAs(other));
    // The comparison in sameAs has read the photo, which is allowed. From here on the count is for
    // create alone.
    reads = 0;
    // Since sameAs returned the photo's own source, create can know the picture by that pointer
    // and needs no bytes. That spares the thread of the document the reading.
    ASSERT_EQ(S_OK, store->create(BlipJpeg, same, again.put()));
    EXPECT_EQ(photo, again);
    EXPECT_EQ(0, reads);
}

/// The form goes back in its folder, with all that people put there.
TEST(PictureStore, whatPeopleLinkInAFormIsFoundBesideItByWhoeverGetsIt)
{
    const QString unpacked = QDir::tempPath() + QStringLiteral("/ark-XXXXXX"); // by an archive program
    const QTemporaryDir people(unpacked), colleague(unpacked);
    // Blank, #, comma and % have a meaning of their own in addresses, so the file is missed if the
    // link isn't escaped when written and unescaped when read in the same manner.
    const QString photo = QStringLiteral("site #1, 50%.png");
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(people.filePath(photo)) && image.save(colleague.filePath(photo)));
    const auto form = ObjectRef<TestDocument>::adopt(new TestDocument), answer = ObjectRef<TestDocument>::adopt(new TestDocument);
    LinkFolder &places = linkFolderOf(form->drawings->pictureStore());
    // The two documents look in different folders that hold a file of the same name. The link can
    // work in both only if it is written relative to the folder.
    places.set(people.path());
    places.setOfStrangers(true);
    linkFolderOf(answer->drawings->pictureStore()).set(colleague.path());

    tv_stdptr<IKBlipAtom> linked, received;
    ASSERT_EQ(S_OK, linkPictureFile(form->drawings->pictureStore(), people.filePath(photo), linked.put()));
    // The link in the shape that goes into the document. It must not tell where the sender keeps
    // files, and linkOfTarget below turns it back for the receiver.
    const QString written = linkToFile(linked->fileName());
    EXPECT_FALSE(written.contains(people.path())) << written.toStdString();
    ASSERT_EQ(S_OK, answer->drawings->pictureStore()->createLink(linkOfTarget(written), received.put()));
    EXPECT_FALSE(linked->image().isNull() || received->image().isNull());

    // They know the names in it now: in what comes from their next document, these mean nothing of people's.
    const QString own = places.nameForOwn(people.filePath(photo));
    ASSERT_EQ(S_OK, answer->drawings->pictureStore()->createLink(own, received.put()));
    // The other document uses a name that the form gave to a file of its own. When its picture is
    // brought over, it has to get another name and show nothing, although that file exists and can
    // be read.
    const auto painted = pictureFor(form->drawings->pictureStore(), received.get());
    EXPECT_NE(own, painted->fileName());
    EXPECT_TRUE(painted->image().isNull());
}

TEST(PictureStore, readsNoHugeFilesThatCameWithADocumentUnlessPeopleAgree)
{
    const QTemporaryDir folder(QDir::tempPath() + QStringLiteral("/ark-XXXXXX")); // of an archive program
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    IKPictureStore *store = document->drawings->pictureStore();
    linkFolderOf(store).set(folder.path());
    // Makes a file of the wanted size, links to it by its bare name, which is looked up in the
    // folder set above, and tells whether an image came of it.
    const auto isShown = [&](const char *name, qint64 size) {
        const QString path = folder.filePath(name);
        QImage image(4, 3, QImage::Format_RGB32);
        image.fill(Qt::red);
        tv_stdptr<IKBlipAtom> link;
        // Growing the file puts zeros behind the end of the PNG, so the picture itself stays
        // readable and a null image comes from the size.
        EXPECT_TRUE(image.save(path) && QFile::resize(path, size));
        EXPECT_EQ(S_OK, store->createLink(name, link.put()));
        return !link->image().isNull();
    };
    constexpr qint64 Megabyte = 1 << 20;
    EXPECT_FALSE(isShown("huge.png", 300 * Megabyte));
    EXPECT_TRUE(isShown("large.png", 20 * Megabyte));
    // With the 20 megabytes shown before, this would make 270. The expectation is about the sum
    // and doesn't say what a file of 250 would do alone.
    EXPECT_FALSE(isShown("more.png", 250 * Megabyte)) << "several add up";
    linkFolderOf(store).allow(folder.filePath("huge.png"));
    EXPECT_TRUE(isShown("huge.png", 300 * Megabyte)) << "people agreed";
    // Without the agreed file the sum is 20 + 1 = 21 megabytes. Were the 300 counted too, even
    // this small one would be refused.
    EXPECT_TRUE(isShown("small.png", Megabyte)) << "which takes no room from the others";
}

// A stranger may have guessed its name.
TEST(PictureStore, whatIsWrittenForOthersShowsOnlyLinksThatPeopleChose)
{
    const QTemporaryDir folder(QDir::tempPath() + QStringLiteral("/ark-XXXXXX")); // of an archive program
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    IKPictureStore *store = document->drawings->pictureStore();
    linkFolderOf(store).set(folder.path());
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    tv_stdptr<IKBlipAtom> link;
    ASSERT_TRUE(image.save(folder.filePath("scan.png")) && store->createLink("scan.png", link.put()) == S_OK);
    // The same atom is asked in both rounds, so its answer must depend on the moment and can't be
    // an image that it keeps from the first look.
    for (const bool isChosen : { false, true }) {
        EXPECT_FALSE(link->image().isNull());
        {
            // Works by its lifetime: while it exists, links that nobody chose have no image. The
            // braces end it before the next round asks what is seen on the screen.
            const WrittenForOthers file;
            EXPECT_EQ(!isChosen, link->image().isNull());
        }
        // Takes effect for the second round, where the link keeps its image in a written file too.
        linkFolderOf(store).allowLink("scan.png", folder.filePath("scan.png"));
    }
}

TEST(PictureStore, formsGoOnShowingWhatPeopleLinkedWithEarlierVersions)
{
    const QTemporaryDir people, sent;
    const QString photo = people.filePath("own.png");
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(photo));
    for (const char *linked : { "own.png", "other.png" }) { // earlier versions noted only how people's link is called
        const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
        IKPictureStore *store = document->drawings->pictureStore();
        linkFolderOf(store).set(sent.path());
        // The link is the path of the photo, and what is noted for it is the own secret, a plus
        // sign and the path that people linked. In the second round that path is other.png, so the
        // note doesn't cover this link.
        linkFolderOf(store).learn({ { photo, ownSecret() + QLatin1Char('+') + people.filePath(linked) }, {}, {}, false, false, true });
        tv_stdptr<IKBlipAtom> link;
        ASSERT_EQ(S_OK, store->createLink(photo, link.put()));
        // Both rounds have the photo on the disk; in the second it must stay hidden all the same,
        // as only the noted path differs.
        EXPECT_EQ(photo != people.filePath(linked), link->image().isNull()) << linked;
    }
}

TEST(PictureStore, readsAFileOnceHoweverManyLinkToIt)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("plan.png");
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    // Makes a new link on each call, so what is shared between two calls doesn't come from one
    // atom that was kept.
    const auto shown = [&] {
        tv_stdptr<IKBlipAtom> link;
        EXPECT_EQ(S_OK, linkPictureFile(document->drawings->pictureStore(), path, link.put()));
        return link->image();
    };
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(path));
    const zpt::VariantImage first = shown();
    EXPECT_EQ(first.toImage().pixelColor(0, 0), QColor(Qt::red));
    // Compares addresses, not contents: equal ones mean that both links use one buffer. The first
    // image is still held, so its memory can't have been given to the second by chance.
    EXPECT_EQ(first.rawData().constData(), shown().rawData().constData());

    ASSERT_TRUE(image.scaled(40, 30).save(path));
    EXPECT_EQ(shown().toImage().size(), QSize(40, 30)) << "somebody changed it";

    constexpr qint64 Gigabyte = 1 << 30;
    // Extends the file with zeros to 1073741824 bytes. The start is still the good picture from
    // above, so a reader that didn't look at the size would show it.
    ASSERT_TRUE(QFile::resize(path, Gigabyte));
    EXPECT_TRUE(shown().isNull()) << "a packed folder may bring gigabytes of nothing behind a picture";
}

/// Exports read the file anew, so the slide had another photo than its PDF.
TEST(PictureStore, linkedPicturesFollowTheirFile)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("truck.png");
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    LinkFolder &places = linkFolderOf(document->drawings->pictureStore());
    QImage image(4, 3, QImage::Format_RGB32);
    ASSERT_TRUE(image.save(path));
    tv_stdptr<IKBlipAtom> link;
    ASSERT_EQ(S_OK, linkPictureFile(document->drawings->pictureStore(), path, link.put()));
    const auto width = [&] { return link->image().orgWidth(); };
    EXPECT_EQ(4, width());
    // changedFiles() gives a function, and the second pair of brackets runs it. Making the list
    // and taking it over with follow are separate steps.
    EXPECT_EQ(QStringList(), places.changedFiles()());
    ASSERT_TRUE(image.scaled(40, 30).save(path));
    EXPECT_EQ(4, width()) << "painting asks no disk";
    const QStringList changed = places.changedFiles()();
    EXPECT_EQ(1, changed.size());
    // Until this call the link shows the old photo with a width of 4. Afterwards the new state
    // counts as known, so the next list is empty.
    places.follow(changed);
    EXPECT_EQ(QStringList(), places.changedFiles()());
    EXPECT_EQ(40, width());
    ASSERT_TRUE(QFile::remove(path));
    // The file is gone by now, so there is nothing to read; following must keep the last image and
    // not replace it by a null one.
    places.follow(places.changedFiles()());
    EXPECT_EQ(40, width()) << "people go on seeing what is gone";
}

TEST(PictureStore, otherFormatsAreConverted)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    const QTemporaryDir folder;
    QImage image(400, 300, QImage::Format_RGB32);
    image.fill(Qt::red);
    const QString scan = folder.filePath("scan.ppm"), render = folder.filePath("render.tga"), packed = folder.filePath("drawing.svgz");
    ASSERT_TRUE(image.save(scan));
    QFile plain(render); // nothing at its start says what it is
    plain.open(QIODevice::WriteOnly);
    plain.write(QByteArray::fromHex("020002000000000000000000" "9001" "2c01" "1820" "4869")); // with a remark
    // 400 * 300 = 120000 pixels of three bytes, blue first, so 0000ff is the red that the result
    // is compared with.
    for (int i = 0; i < image.width() * image.height(); ++i)
        plain.write(QByteArray::fromHex("0000ff"));
    plain.close();
    QFile other(packed);
    other.open(QIODevice::WriteOnly);
    other.write(QByteArray::fromHex("1f8b08")); // a drawing could lead to other files
    other.close();
    tv_stdptr<IKBlipAtom> picture;
    for (const QString &file : { scan, render }) {
        ASSERT_EQ(S_OK, document->drawings->pictureStore()->createFromFile(1, file, picture.put(), 0)) << file.toStdString();
        EXPECT_EQ("png", picture->image().format());
        // Brought to the format of the original first, as images of different formats don't count
        // as equal to QImage.
        EXPECT_EQ(image, picture->image().toImage().convertToFormat(QImage::Format_RGB32));
        // The pixels take 360000 bytes as the TGA has them, so a result below 10000 has really
        // been packed.
        EXPECT_GT(10000, picture->source()->size());
        picture.reset();
    }
    EXPECT_EQ(E_FAIL, document->drawings->pictureStore()->createFromFile(1, packed, picture.put(), 0));
}

// Builds a gzip file from what qCompress gives, as both hold the same deflate stream between
// different ends. The checksum of a ByteSource is used as the CRC-32 that gzip wants.
static QByteArray gzipped(const QByteArray &bytes)
{
    // At the front go four bytes of length that Qt adds and two of zlib's header, at the end
    // zlib's own checksum of four bytes.
    constexpr int Head = 6, Tail = 4; // of the toolkit's own form
    const QByteArray packed = qCompress(bytes);
    // Gzip ends with the checksum and then the unpacked size, both with the low byte first
    // whatever the machine uses.
    const quint32 ends[] = { qToLittleEndian(zbase::byteSource(bytes)->checksum()), qToLittleEndian(quint32(bytes.size())) };
    return QByteArray::fromHex("1f8b0800000000000003") + packed.mid(Head, packed.size() - Head - Tail) + QByteArray(reinterpret_cast<const char *>(ends), sizeof ends);
}

// One click on such a file took gigabytes; ten of them ended the program.
TEST(PictureStore, chosenFilesThatFillTheMemoryAreNoPictures)
{
    const QTemporaryDir folder;
    const QByteArray drawing = "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"><path d=\"M0 0h9v9z\"/>", end = "</svg>";
    const QByteArray gif = QByteArray::fromHex("474946383961002c002c800000000000ffffff2c00000000002c002c000002024401003b"); // 11264 pixels square
    // The files are small on the disk and grow in different ways: a remark of 40 megabytes,
    // 1048576 elements in only 4 megabytes of text, 7000 * 7000 = 49000000 grey pixels, and a GIF
    // of some dozen bytes whose 11264 * 11264 pixels would need about 507 million bytes at four
    // each. The first case shows that packed drawings as such are accepted.
    const struct {
        const char *name;
        QByteArray bytes;
        bool isPicture;
    } cases[] = {
        { "small.svgz", gzipped(drawing + end), true },
        { "remark.svgz", gzipped(drawing + "<!--" + QByteArray(40 << 20, 'a') + "-->" + end), false },
        { "many.svgz", gzipped(drawing + QByteArray("<g/>").repeated(1 << 20) + end), false },
        { "scan.pgm", gzipped("P5 7000 7000 255\n" + QByteArray(49000000, 'a')), false },
        { "blank.gif", gif, false },
    };
    for (const auto &c : cases) {
        QFile file(folder.filePath(QLatin1String(c.name)));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(c.bytes);
        file.close();
        EXPECT_EQ(c.isPicture, bool(readPictureFile(file.fileName()).bytes)) << c.name;
    }
}

TEST(PictureStore, everyKindOfTargaComesIn)
{
    constexpr QRgb R = qRgb(255, 0, 0), G = qRgb(0, 255, 0), K = qRgb(0, 0, 0), W = qRgb(255, 255, 255);
    // Three pixels beside each other, two below. Their order from the top: R G G, K W W.
    const struct {
        // Cases without colours of their own expect the default picture. Packed from the bottom, a
        // run of four black pixels fills the lower row and the first place of the upper one, and a
        // run of two red ones the rest: K R R above K K K. Where the file is cut off after three
        // pixels, the other three are black.
        const char *name, *header, *pixels;
        std::array<QRgb, 6> shown { R, G, G, K, W, W };
    } cases[] = {
        { "packed", "00000a00000000000000000003000200" "1820", "000000ff" "8100ff00" "02000000ffffffffffff" },
        { "packed over the end of a row, from the bottom", "00000a00000000000000000003000200" "1800", "83000000" "810000ff", { K, R, R, K, K, K } },
        { "palette behind a remark", "020101000004001800000000" "03000200" "0820", "4869" "0000ff" "00ff00" "000000" "ffffff" "000101020303" },
        { "packed palette of few bits, counted from 5", "0001090500040010000000000300020008" "20", "007c" "e003" "0000" "ff7f" "0005" "8106" "0007" "8108" },
        { "grey", "000003000000000000000000030002000820", "ff8080" "00ffff", { W, qRgb(128, 128, 128), qRgb(128, 128, 128), K, W, W } },
        { "packed grey from the right", "00000b000000000000000000030002000830", "85ff", { W, W, W, W, W, W } },
        { "unused clearness", "000002000000000000000000030002002020",
            "0000ff00" "00ff0000" "00ff0000" "00000000" "ffffff00" "ffffff00" },
        { "cut off", "000002000000000000000000030002001820", "0000ff" "00ff00" "00ff00", { R, G, G, K, K, K } },
    };
    const QTemporaryDir folder;
    for (const auto &c : cases) {
        // The suffix is in capitals, which must do as well, since a Targa file needn't have a mark
        // by which its bytes are known.
        QFile file(folder.filePath("scan.TGA"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(QByteArray::fromHex(c.header) + QByteArray::fromHex(c.pixels));
        file.close();
        const PictureFile picture = readPictureFile(file.fileName());
        ASSERT_TRUE(picture.bytes) << c.name;
        // Decoded by Qt itself, so the converted file is shown to be readable without the
        // program's own reader.
        const QImage shown = QImage::fromData(picture.bytes->read());
        ASSERT_EQ(QSize(3, 2), shown.size()) << c.name;
        // Pixel 4, for example, is at x = 4 % 3 = 1 and y = 4 / 3 = 1. The expected colours are
        // opaque, so an unused alpha of 0 in the file must not make the picture clear.
        for (int i = 0; i < 6; ++i)
            EXPECT_EQ(c.shown[size_t(i)], shown.pixel(i % 3, i / 3)) << c.name << ' ' << i;
    }
}

TEST(Media, changesAreUndone)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    tv_stdptr<IKExObjAtom> sound;
    ASSERT_EQ(S_OK, document->drawings->createMedia(MediaSound, sound.put()));
    sound->setText(MediaLink, "a.mp3");
    {
        // Both changes below fall into this one step, which ends with the braces, so a single Undo
        // takes them back together. The text a.mp3 was set before it and stays.
        TestStep step(*document.get());
        sound->setText(MediaLink, "b.mp3");
        sound->SetProperty(MediaLoop, 1);
    }
    document->tool->Undo(0, 1);
    EXPECT_EQ("a.mp3", sound->text(MediaLink));
    // Any value that the call wouldn't write by itself: after the undo the property isn't set, and
    // a failing GetProperty must leave the variable alone.
    ZVALUE loop = 7;
    EXPECT_EQ(E_FAIL, sound->GetProperty(MediaLoop, &loop));
    EXPECT_EQ(7, loop);
    document->tool->Redo(0, 1);
    EXPECT_EQ("b.mp3", sound->text(MediaLink));
    EXPECT_EQ(1u, document->drawings->media().size());
    // The undo history can keep the sound alive for a Redo, so it is emptied as well as the
    // pointer before the list is expected to be empty.
    document->tool->ResetUndo();
    sound.reset();
    EXPECT_TRUE(document->drawings->media().empty());
}

TEST(Svg, recoloursWhatIsPainted)
{
    // Paints in three ways, by a style sheet, an attribute and an inline style. The fill none and
    // the red stroke are there to show what recolouring must leave as it is.
    const QByteArray source = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 10 10'><style>.a{fill:#111}</style>"
                              "<path class='a' d='M0 0h5v10h-5z'/><path fill='none' d='M0 0'/>"
                              "<rect x='5' width='5' height='10' style='fill:blue;stroke:red'/></svg>";
    tv_stdptr<IKBlipAtom> atom = createBlipAtom(BlipSvg, zbase::byteSource(source));
    Svg svg(atom.get());
    const SchemeColorInterpreter none;
    // Without a change the very same atom comes back, so a drawing that nobody recoloured isn't
    // written anew.
    EXPECT_EQ(atom, svg.getLatestBilpAtom(none));
    svg.setFillColor(Color::fromRgb(0x00FF00));
    const QByteArray result = svg.getLatestBilpAtom(none)->source()->read();
    EXPECT_EQ(3, result.count("#00ff00")) << result.constData();
    EXPECT_TRUE(result.contains("fill=\"none\"") && result.contains("stroke:red"));
    EXPECT_FALSE(result.contains("#111") || result.contains("blue"));

    svg.setFillType(FillGradient);
    svg.setGradientStopList({ { Color::fromRgb(0xFF0000), 0 }, { Color::fromRgb(0x0000FF), 1 } });
    const QImage seen = svg.getLatestBilpAtom(none)->image().toImage({ 100, 100 });
    ASSERT_FALSE(seen.isNull());
    // Taken at a tenth and nine tenths of the width that came out, which needn't be the 100 asked
    // for. The gradient has moved on a little there, hence more than 200 and not 255.
    EXPECT_GT(seen.pixelColor(seen.width() / 10, seen.height() / 2).red(), 200);
    EXPECT_GT(seen.pixelColor(seen.width() * 9 / 10, seen.height() / 2).blue(), 200);
}

TEST(PictureStore, convertsPicturesThatOtherProgramsWouldNotKnow)
{
    // The expected type follows from the content: the picture with half clear pixels has to become
    // a PNG, as JPEG has no transparency, and the others become JPEG.
    const struct {
        const char *name, *bytes;
        QRgb color;
        BlipType type;
    } cases[] = {
        { "colors.jp2", "AAAADGpQICANCocKAAAAFGZ0eXBqcDIgAAAAAGpwMiAAAAAtanAyaAAAABZpaGRyAAAABAAAAAYAAw8HAAAAAAAPY29scgEAAAAAABAAAACtanAyY/9P/1EALwAAAAAABgAAAAQAAAAAAAAAAAAAAAYAAAAEAAAAAAAAAAAAAw8BAQ8BAQ8BAf9SAAwAAAABAQIEBAAB/1wACkCAiIiQiIiQ/2QAJQABQ3JlYXRlZCBieSBPcGVuSlBFRyB2ZXJzaW9uIDIuNS4w/5AACgAAAAAALwAB/5PH/gwKCHPzz3/D/wACAAhXakDf+JAoAkVaVj+AgICAgID/2Q==", qRgb(200, 40, 10), BlipJpeg },
        { "greys.jp2", "AAAADGpQICANCocKAAAAFGZ0eXBqcDIgAAAAAGpwMiAAAAAtanAyaAAAABZpaGRyAAAABAAAAAYAAQ8HAAAAAAAPY29scgEAAAAAABEAAACRanAyY/9P/1EAKQAAAAAABgAAAAQAAAAAAAAAAAAAAAYAAAAEAAAAAAAAAAAAAQ8BAf9SAAwAAAABAAIEBAAB/1wACkCAiIiQiIiQ/2QAJQABQ3JlYXRlZCBieSBPcGVuSlBFRyB2ZXJzaW9uIDIuNS4w/5AACgAAAAAAGQAB/5PD/wACAAh/U0+AgP/Z", qRgb(102, 102, 102), BlipJpeg },
        { "clear.jp2", "AAAADGpQICANCocKAAAAFGZ0eXBqcDIgAAAAAGpwMiAAAABPanAyaAAAABZpaGRyAAAABAAAAAYABA8HAAAAAAAPY29scgEAAAAAABAAAAAiY2RlZgAEAAAAAAABAAEAAAACAAIAAAADAAMAAQAAAAAAtGpwMmP/T/9RADIAAAAAAAYAAAAEAAAAAAAAAAAAAAAGAAAABAAAAAAAAAAAAAQPAQEPAQEPAQEPAQH/UgAMAAAAAQACBAQAAf9cAApAgIiIkIiIkP9kACUAAUNyZWF0ZWQgYnkgT3BlbkpQRUcgdmVyc2lvbiAyLjUuMP+QAAoAAAAAADMAAf+T3/iQEAk/w/8AAoAIc/PPf8/8MBQBn4D1P8AAIQiAgICAgICAgP/Z", qRgba(0, 100, 250, 128), BlipPng },
        { "inks.jpg", "/9j/7gAOQWRvYmUAZAAAAAAC/9sAQwAGBAUGBQQGBgUGBwcGCAoQCgoJCQoUDg8MEBcUGBgXFBYWGh0lHxobIxwWFiAsICMmJykqKRkfLTAtKDAlKCko/9sAQwEHBwcKCAoTCgoTKBoWGigoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgo/8AAFAgABAAGBAEiAAIRAQMRAQQiAP/EABYAAQEBAAAAAAAAAAAAAAAAAAAHCP/EABQQAQAAAAAAAAAAAAAAAAAAAAD/xAAVAQEBAAAAAAAAAAAAAAAAAAAGCP/EABQRAQAAAAAAAAAAAAAAAAAAAAD/2gAOBAEAAhEDEQQAAD8AnQAcpFqkB//Z", 0xFF00AEEF, BlipJpeg },
        { "bare.j2k", "/0//UQAvAAAAAAAGAAAABAAAAAAAAAAAAAAABgAAAAQAAAAAAAAAAAADDwEBDwEBDwEB/1IADAAAAAEBAgQEAAH/XAAKQICIiJCIiJD/ZAAlAAFDcmVhdGVkIGJ5IE9wZW5KUEVHIHZlcnNpb24gMi41LjD/kAAKAAAAAAAvAAH/k8f+DAoIc/PPf8P/AAIACFdqQN/4kCgCRVpWP4CAgICAgP/Z", qRgb(200, 40, 10), BlipJpeg },
    };
    QTemporaryDir folder;
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    for (const auto &c : cases) {
        QFile file(folder.filePath(QLatin1String(c.name)));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(QByteArray::fromBase64(c.bytes));
        file.close();
        tv_stdptr<IKBlipAtom> picture;
        ASSERT_EQ(S_OK, document->drawings->pictureStore()->createFromFile(0, file.fileName(), picture.put(), 0)) << c.name;
        EXPECT_EQ(c.type, picture->type()) << c.name;
        const QImage shown = picture->image().toImage();
        EXPECT_FALSE(zpt::readImageHeader(picture->source()->read()).hasInks) << c.name;
        EXPECT_EQ(QSize(6, 4), shown.size()) << c.name;
        // A pixel in the middle of the 6 by 4 picture. The differences of all four channels are
        // added up, and 12 in total are allowed, as JPEG and the conversion of colours lose a
        // little.
        const QColor found = shown.pixelColor(3, 2), wanted = QColor::fromRgba(c.color);
        const int differs = std::abs(found.red() - wanted.red()) + std::abs(found.green() - wanted.green())
            + std::abs(found.blue() - wanted.blue()) + std::abs(found.alpha() - wanted.alpha());
        EXPECT_LE(differs, 12) << c.name << ' ' << qPrintable(found.name(QColor::HexArgb));
    }
}

TEST(PictureStore, photosThatWereHeldUprightStandUpright)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    const QTemporaryDir folder;
    QImage image(32, 16, QImage::Format_RGB32);
    image.fill(QColor(179, 33, 52));
    // The colour is first declared as sRGB and then converted, so the numbers in the file are
    // those of Display P3. A reader that dropped the profile would give a red of about 165 and not
    // 179.
    image.setColorSpace(QColorSpace::SRgb);
    image.convertToColorSpace(QColorSpace::DisplayP3);
    // As a phone marks it: to be turned by a quarter.
    const QByteArray mark = QByteArray::fromHex("49492a0008000000" "0100" "1201" "0300" "01000000" "06000000" "00000000");
    // The mark has 26 bytes, and the lengths written before it depend on that. The one for JPEG
    // counts itself and six bytes of name too, 2 + 6 + 26 = 34 or hex 22; the other two count the
    // mark alone, hex 1a. JPEG takes it behind its start marker of 2 bytes, PNG behind the
    // signature and header chunk, 8 + 25 = 33.
    const struct {
        const char *name;
        int at; ///< where the mark stands; -1: at the end
        QByteArray before, after;
        BlipType type;
    } cases[] = {
        { "photo.jpg", 2, QByteArray::fromHex("ffe10022457869660000"), {}, BlipJpeg },
        { "photo.png", 33, QByteArray::fromHex("0000001a65584966"), QByteArray::fromHex("00000000"), BlipPng },
        { "photo.webp", -1, QByteArray::fromHex("455849461a000000"), {}, BlipPng },
    };
    for (const auto &c : cases) {
        const QString path = folder.filePath(c.name);
        ASSERT_TRUE(image.save(path)) << c.name;
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        QByteArray bytes = file.readAll();
        bytes.insert(c.at < 0 ? bytes.size() : c.at, c.before + mark + c.after);
        // Reading has left the position at the end. The new bytes are longer than the old, so they
        // cover the file completely when written from the start.
        file.seek(0);
        file.write(bytes);
        file.close();
        tv_stdptr<IKBlipAtom> picture;
        ASSERT_EQ(S_OK, document->drawings->pictureStore()->createFromFile(1, path, picture.put(), 0)) << c.name;
        // The photo was saved 32 wide and 16 high, so a width of 16 shows that the quarter turn
        // was carried out.
        EXPECT_EQ(16, picture->image().orgWidth()) << c.name;
        EXPECT_EQ(c.type, picture->type()) << c.name;
        if (c.type == BlipJpeg) {
            EXPECT_NEAR(179, picture->image().toImage().pixelColor(8, 8).red(), 2) << "not dull";
        }
    }
}

// Scanners put all sheets into one file, phones films behind photos, and bad tools leave the rest of screenshots that were cropped.
TEST(PictureStore, whatComesInHoldsOnlyWhatPeopleSee)
{
    QImage image(32, 16, QImage::Format_RGB32);
    image.fill(Qt::red);
    const auto packed = [&image](const char *format) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        image.save(&file, format);
        return file.data();
    };
    // Put where nobody sees it, so that a search of the result finds any hidden bytes that stayed.
    const QByteArray tail = "Secret";
    // A camera's notes, of which the second page is a small version of the photo with an end of its own.
    const QByteArray notes = QByteArray::fromHex("457869660000" "49492a0008000000" "0100" "1201" "0300" "01000000" "01000000"), lastPage = QByteArray::fromHex("00000000"),
                     smallPage = QByteArray::fromHex("1a000000" "0200" "0102" "0400" "01000000" "38000000" "0202" "0400" "01000000" "0a000000" "00000000" "ffd8ffd9") + tail;
    // Puts the notes behind the start marker of the JPEG. The high byte of their length is fixed
    // at zero, so notes and rest may have 253 bytes at most; the longer case here gives 2 + 28 +
    // 44 = 74.
    const auto photo = [&](const QByteArray &rest) {
        return packed("jpeg").insert(2, QByteArray::fromHex("ffe100") + char(2 + notes.size() + rest.size()) + notes + rest);
    };
    const QByteArray film = QByteArray::fromBase64("R0lGODlhAgACAPAAAP8AAAAAACH5BAAKAAAAIf8LTkVUU0NBUEUyLjADAQAAACwAAAAAAgACAAACAoRRACH5BAAKAAAALAAAAAACAAIAgAAA/wAAAAIChFEAOw==");
    const QByteArray pages = QByteArray::fromBase64(
        "SUkqACYAAABTaG93biEIAAAACwAAAAMAAAADAAAALAEAAAEAAAAJAAABAwABAAAAAwAAAAEBAwABAAAAAgAAAAIBAwABAAAACAAAAAMBAwABAAAAAQAAAAYBAwABAAAAAQAAABEBBAACAAAADgAAABYBAwABAAAAAQAAABcBBAACAAAAFgAAABoBBQABAAAAHgAAALYAAABTZWNyZXSYAAAAmwAAAAMAAAADAAAALAEAAAEAAAAJAAABAwABAAAAAwAAAAEBAwABAAAAAgAAAAIBAwABAAAACAAAAAMBAwABAAAAAQAAAAYBAwABAAAAAQAAABEBBAACAAAAngAAABYBAwABAAAAAQAAABcBBAACAAAApgAAABoBBQABAAAArgAAAAAAAAA=");
    const QByteArray scattered = QByteArray::fromBase64( // the second page first, and what tells of both at the end
        "TU0AKgAAALZTZWNyZXQAAAAIAAAACwAAAAMAAAADAAABLAAAAAFTaG93biEAAAAmAAAAKQAAAAMAAAADAAABLAAAAAEACQEAAAMAAAABAAMAAAEBAAMAAAABAAIAAAECAAMAAAABAAgAAAEDAAMAAAABAAEAAAEGAAMAAAABAAEAAAERAAQAAAACAAAADgEWAAMAAAABAAEAAAEXAAQAAAACAAAAFgEaAAUAAAABAAAAHgAAAAAACQEAAAMAAAABAAMAAAEBAAMAAAABAAIAAAECAAMAAAABAAgAAAEDAAMAAAABAAEAAAEGAAMAAAABAAEAAAERAAQAAAACAAAALAEWAAMAAAABAAEAAAEXAAQAAAACAAAANAEaAAUAAAABAAAAPAAAAEQ=");
    // length is the exact size expected afterwards. The photo must come out as if its notes had
    // ended after the first page, and the film loses only what follows it, as both frames are
    // seen. The scattered scan keeps its full size though the word must be gone, so there the
    // hidden bytes are overwritten in place and not cut out.
    const struct {
        const char *name;
        QByteArray bytes;
        int length;
    } cases[] = {
        { "screenshot.png", packed("png") + tail, packed("png").size() },
        { "photo.jpg", photo(smallPage) + tail, photo(lastPage).size() },
        { "film.gif", film + tail, film.size() },
        { "pages.tif", pages, 152 },
        { "scattered.tif", scattered, scattered.size() },
    };
    const QTemporaryDir folder;
    for (const auto &c : cases) {
        QFile file(folder.filePath(c.name));
        // Flushed because the file is still open when readPictureFile opens it by name; bytes left
        // in the buffer would be missing there.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(c.bytes) == c.bytes.size() && file.flush());
        // The same rules hold for a file that people choose and for bytes that come from
        // elsewhere, so both ways are held to the same results.
        for (const zbase::ByteSourcePtr &kept : { readPictureFile(file.fileName()).bytes, inKnownFormat(zbase::byteSource(c.bytes)) }) {
            ASSERT_TRUE(kept) << c.name;
            const QByteArray shown = kept->read();
            EXPECT_EQ(c.length, shown.size()) << c.name;
            EXPECT_FALSE(shown.contains("Secret")) << c.name;
            EXPECT_EQ(zpt::VariantImage::fromRawData(c.bytes).toImage(), zpt::VariantImage::fromRawData(shown).toImage()) << c.name;
            EXPECT_EQ(shown.startsWith("GIF") ? 2 : 1, zpt::VariantImage::fromRawData(shown).frameCount()) << c.name;
        }
    }
}

// Copied screens and inserted plans were white once the presentation was opened again.
TEST(PictureStore, plansThatPackNothingArePacked)
{
    QImage plan(2400, 1600, QImage::Format_RGB32);
    plan.fill(Qt::white);
    // The painter is a temporary that ends with this statement, so nothing paints on the image any
    // more when it is saved.
    QPainter(&plan).drawLine(0, 0, 2399, 1599);
    const QTemporaryDir folder;
    const QString path = folder.filePath("plan.bmp");
    ASSERT_TRUE(plan.save(path));
    for (const zbase::ByteSourcePtr &kept : { readPictureFile(path).bytes, inKnownFormat(zbase::fileSource(path)) }) {
        ASSERT_TRUE(kept);
        // At three bytes each the 3840000 pixels would take over 11 million bytes; the limit is
        // 1048576.
        EXPECT_LT(kept->size(), 1 << 20);
        // Every pixel must be the same, so a packing with losses, which would blur the thin line,
        // won't do.
        EXPECT_EQ(plan, QImage::fromData(kept->read()).convertToFormat(plan.format()));
    }
}

TEST(PictureStore, scansAreTurnedOnce)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    const QTemporaryDir folder;
    const QString path = folder.filePath("scan.tif");
    QImage lying(32, 16, QImage::Format_RGB32);
    lying.fill(Qt::white);
    QPainter(&lying).fillRect(0, 0, 8, 8, Qt::red);
    // corner is the middle of the red square after turning. It starts at 4, 4 in a picture of 32
    // by 16, so mirrored it is at 32 - 4 = 28, 4, and after a quarter turn to the right at 16 - 4
    // = 12, 4 in one of 16 by 32.
    const struct {
        QImageIOHandler::Transformation held;
        QSize size;
        QPoint corner;
    } cases[] = { { QImageIOHandler::TransformationMirror, { 32, 16 }, { 28, 4 } }, { QImageIOHandler::TransformationRotate180, { 32, 16 }, { 28, 12 } },
        { QImageIOHandler::TransformationRotate90, { 16, 32 }, { 12, 4 } }, { QImageIOHandler::TransformationRotate270, { 16, 32 }, { 4, 28 } } };
    for (const auto &c : cases) {
        QImageWriter writer(path, "tiff");
        // The writer notes the turn in the TIFF and leaves the pixels lying, so it is up to the
        // reader to apply it.
        writer.setTransformation(c.held);
        ASSERT_TRUE(writer.write(lying));
        tv_stdptr<IKBlipAtom> picture;
        ASSERT_EQ(S_OK, document->drawings->pictureStore()->createFromFile(1, path, picture.put(), 0));
        const QImage shown = picture->image().toImage();
        EXPECT_EQ(c.size, shown.size()) << c.held;
        EXPECT_EQ(QColor(Qt::red), shown.pixelColor(c.corner)) << c.held;

        QFile file(path); // as decks of others hold it, with a shape that is turned
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        // Decoding the raw bytes must not turn the picture: the square is still at its old place.
        // The turn belongs to createFromFile, and if both did it, the picture would be turned
        // twice.
        EXPECT_EQ(QColor(Qt::red), zpt::VariantImage::fromRawData(file.readAll()).toImage().pixelColor(4, 4)) << c.held;
    }
}

TEST(PictureFiles, areSeenSmallAtLittleCost)
{
    const QTemporaryDir folder;
    QImage photo(400, 200, QImage::Format_RGB32);
    photo.fill(Qt::red);
    // The second file has the bytes of a PNG too, but under the name of a text, and is expected to
    // give no small picture.
    ASSERT_TRUE(photo.save(folder.filePath("photo.png")) && photo.save(folder.filePath("notes.txt"), "PNG"));
    QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='9' height='9'><rect id='u0' width='9' height='9'/>";
    // Each of the 11 groups shows the one before nine times, so the last alone stands for 9 to the
    // 11th, about 31 thousand million, rectangles in a file of a few kilobytes.
    for (int i = 1; i < 12; ++i) // each shows the one before many times
        drawing += "<g id='u" + QByteArray::number(i) + "'>" + ("<use xlink:href='#u" + QByteArray::number(i - 1) + "'/>").repeated(9) + "</g>";
    QFile branches(folder.filePath("branches.svg"));
    ASSERT_TRUE(branches.open(QFile::WriteOnly) && branches.write(drawing + "</svg>") > 0);
    branches.close();
    const QString pipe = folder.filePath("pipe.png"); // whoever opens it waits for ever
    ASSERT_EQ(0, ::mkfifo(qPrintable(pipe), 0600));

    // Fitted into the square with its proportions kept: 400 by 200 becomes 100 by 50. The next
    // line shows that a picture smaller than the frame isn't enlarged.
    EXPECT_EQ(QSize(100, 50), smallPicture(folder.filePath("photo.png"), { 100, 100 }).size());
    EXPECT_EQ(photo.size(), smallPicture(folder.filePath("photo.png"), { 1000, 1000 }).size());
    for (const char *name : { "notes.txt", "pipe.png", "missing.png" })
        EXPECT_TRUE(smallPicture(folder.filePath(name), { 100, 100 }).isNull()) << name;
    // Measures the processor time of the program, so a busy machine doesn't make the test fail as
    // easily. Whether a picture comes out is left open; what counts is that the call comes back
    // soon.
    const clock_t begin = clock();
    smallPicture(branches.fileName(), { 100, 100 });
    EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 3);
}
