/*
 * Checks that packages of named parts, linked by relationships, survive writing, reading, copying,
 * damage and encryption. A typical test fills a PackageWriter through written(), or makes a zip
 * with chosen headers through zipOf(), opens the bytes with Package::fromBytes() and compares
 * parts, types and targets. Writers report trouble only from finish(), so a test has to call it
 * before it looks at the bytes. Loops over cuts, holes and changed bytes often expect little more
 * than that reading comes to an end without a crash. The tests share no state, but several rely on
 * the exact contents of smallPackage().
 */
#include "core/markup/package.h"

#include "core/base/compound_file.h"
#include "core/base/ptr.h"
#include "core/base/storage.h"
#include "core/markup/flat_package.h"
#include "core/markup/media_apart.h"
#include "core/markup/encrypted_package_for_tests.h"
#include "core/markup/sample_decks_for_tests.h"
#include "core/markup/zip_archive.h"

#include <algorithm>
#include <random>

#include <gtest/gtest.h>
#include <openssl/evp.h>

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QTemporaryFile>
#include <QtEndian>

using opc::Package;
using opc::PackageWriter;
using zbase::tv_stdptr;

namespace {

constexpr char kXml[] = "application/xml";

// Runs fill on a writer over a buffer in memory and returns what came out. A failed finish() is
// noted as a test failure but doesn't stop the caller, who then goes on with incomplete bytes.
QByteArray written(const std::function<void(PackageWriter &)> &fill)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    PackageWriter writer(&buffer);
    fill(writer);
    EXPECT_TRUE(writer.finish());
    return buffer.data();
}

// Has one of each thing that the tests look for: a part of 2507 bytes that packs well, a tiny one,
// a binary one with a space in its name, a relationship inside the package and one that leads
// outside. Tests compare with "<s/>" and these names literally, so a change here must be made
// there too.
QByteArray smallPackage()
{
    return written([](PackageWriter &writer) {
        opc::Relationships root, slide;
        root.append({ "rId1", "http://x/officeDocument", "ppt/presentation.xml", false });
        writer.setRelationships({}, root);
        writer.add("ppt/presentation.xml", "type/main", "<p>" + QByteArray("text ").repeated(500) + "</p>");
        slide.append({ "rId1", "http://x/image", "ppt/media/image 1.png", false });
        slide.append({ "rId7", "http://x/hyperlink", "http://example.org/a?b=1#c", true });
        writer.setRelationships("ppt/slides/slide1.xml", slide);
        writer.add("ppt/slides/slide1.xml", "type/slide", "<s/>");
        // The length is given because the bytes contain a zero, where a plain literal would end
        // after four of the seven.
        writer.add("ppt/media/image 1.png", "image/png", QByteArray("\x89PNG\0\1\2", 7));
    });
}

/// A zip file by hand, with whatever lies in its headers.
QByteArray zipOf(const QStringList &names, int64_t claimed, const QByteArray &packed)
{
    // Each name gets the same packed bytes. The claimed size goes into the headers as it is, so it
    // may contradict what the bytes really unpack to. There is no [Content_Types].xml in the
    // result.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::KZipWriter zip(&buffer);
    opc::ZipEntry entry;
    entry.method = 8;
    entry.packed = packed.size();
    entry.unpacked = claimed;
    for (const QString &name : names) {
        entry.name = name;
        zip.add(entry, packed);
    }
    const QByteArray types = "<Types/>";
    // Starts afresh, so that neither method 8 nor the claimed size carries over to bytes that
    // aren't deflated.
    entry = {};
    entry.name = "_rels/.rels";
    entry.packed = entry.unpacked = types.size();
    zip.add(entry, types);
    zip.finish();
    return buffer.data();
}

}

TEST(Package, isTheSameAsOneText)
{
    const std::unique_ptr<Package> package = Package::fromBytes(smallPackage());
    QBuffer flat;
    flat.open(QIODevice::WriteOnly);
    ASSERT_TRUE(opc::writeFlat(*package, &flat));
    const std::unique_ptr<Package> back = Package::fromBytes(opc::archiveOf(flat.data()));
    ASSERT_TRUE(back);
    // One part is text and one binary, as a flat file has to hold them in different ways.
    // endsWith() lets the way back put something in front of a part, but nothing may be changed or
    // added behind it.
    for (const QString &part : { QStringLiteral("ppt/presentation.xml"), QStringLiteral("ppt/media/image 1.png") }) {
        EXPECT_TRUE(back->read(part).endsWith(package->read(part))) << part.toStdString();
        EXPECT_EQ(back->contentType(part), package->contentType(part));
    }
    EXPECT_EQ(back->relationships("ppt/slides/slide1.xml").find("rId7")->target, "http://example.org/a?b=1#c");
    // What isn't a flat package gives no bytes at all, rather than an archive without parts.
    EXPECT_TRUE(opc::archiveOf("<html/>").isEmpty());
    EXPECT_TRUE(opc::archiveOf("no markup").isEmpty());
}

TEST(Package, namesWithAccentsAreSoForOldPrograms)
{
    const QByteArray zip = zipOf({ QStringLiteral("Gr\u00FC\u00DFe.mp4") }, 0, {});
    // The first central header belongs to the accented name, as it was added first. In such a
    // header byte 5 names the system that made the entry, 3 being Unix, and the upper half of the
    // four bytes at 38 is the Unix file mode: 0100644 is an ordinary file that its owner can write
    // and everybody can read.
    const int central = zip.indexOf("PK\x01\x02");
    ASSERT_GE(central, 0);
    EXPECT_EQ(3, zip.at(central + 5)) << "made on Unix, where names are UTF-8";
    EXPECT_EQ(0100644, qFromLittleEndian<quint32>(zip.constData() + central + 38) >> 16) << "its owner may read it";
}

TEST(Package, failsRatherThanLeaveOutAPartWhoseNameIsTaken)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    PackageWriter writer(&buffer);
    writer.add("ppt/slides/slide1.xml", kXml, "<theirs/>");
    // Differs from the name before only in the case of one letter, which counts as the same name.
    // add() isn't asked for a result here: the clash has to show in finish().
    writer.add("ppt/Slides/slide1.xml", kXml, "<own/>");
    EXPECT_FALSE(writer.finish());
}

TEST(Package, isReadAsItWasWritten)
{
    const auto package = Package::fromBytes(smallPackage());
    ASSERT_TRUE(package);
    EXPECT_EQ("[Content_Types].xml", package->namesWithLists().first());
    EXPECT_EQ("<s/>", package->read("PPT/slides/Slide1.xml")) << "names don't tell cases apart";
    EXPECT_EQ("type/slide", package->contentType("ppt/slides/slide1.xml"));
    EXPECT_EQ("image/png", package->contentType("ppt/media/image 1.png"));
    const auto &relations = package->relationships("ppt/slides/slide1.xml");
    ASSERT_TRUE(relations.first("image") && relations.find("rId7"));
    EXPECT_EQ("ppt/media/image 1.png", relations.first("image")->target);
    EXPECT_EQ("http://example.org/a?b=1#c", relations.find("rId7")->target);
    // Null and not merely empty, so that a caller can tell a part that isn't there from one
    // without content.
    EXPECT_TRUE(package->read("ppt/none.xml").isNull());
    // Any clock time or random value in the headers would break this.
    EXPECT_EQ(smallPackage(), smallPackage()) << "equal documents give equal files";
}

// Mixed with the usual ones, other programs can't open them.
TEST(Package, strictNamesAreReadAndCopiedAsTheUsualOnes)
{
    const auto package = Package::fromBytes(written([](PackageWriter &writer) {
        opc::Relationships root;
        root.append({ "rId1", "http://purl.oclc.org/ooxml/officeDocument/relationships/officeDocument", "main.xml", false });
        root.append({ "rId2", "http://purl.oclc.org/ooxml/officeDocument/relationships/extendedProperties", "app.xml", false });
        writer.setRelationships({}, root);
        writer.add("main.xml", kXml, "<p xmlns=\"http://purl.oclc.org/ooxml/presentationml/main\" conformance=\"strict\"><d uri=\"http://purl.oclc.org/ooxml/drawingml/table\"/></p>");
        writer.add("app.xml", kXml, "<a/>");
        // About 21 MB with 700000 names, each growing from 30 to 42 characters. Replacing them one
        // by one in place would move the rest of the text each time, which takes time that grows
        // with the square of the length.
        writer.add("many.xml", kXml, QByteArray("http://purl.oclc.org/ooxml/a/ ").repeated(700000));
    }));
    EXPECT_EQ(QByteArray("http://schemas.openxmlformats.org/a/2006/ ").repeated(700000), package->read("many.xml")) << "and in time";
    // The year goes between the two last pieces: ooxml/drawingml/table turns into
    // drawingml/2006/table. The conformance attribute has to go as well, since the text is no
    // longer strict.
    const QByteArray usual = "<p xmlns=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><d uri=\"http://schemas.openxmlformats.org/drawingml/2006/table\"/></p>";
    EXPECT_EQ(usual, package->read("main.xml"));
    // Here more than the address changes: extendedProperties becomes extended-properties, and
    // callers search for the latter only.
    EXPECT_TRUE(package->relationships({}).first("extended-properties"));
    const auto copied = Package::fromBytes(written([&](PackageWriter &writer) { writer.copy(*package, "main.xml"); }));
    EXPECT_EQ(usual, copied->read("main.xml"));
}

TEST(Package, unknownPartsAreCopiedByteForByte)
{
    const auto package = Package::fromBytes(smallPackage());
    const QByteArray copy = written([&](PackageWriter &writer) {
        // source() passes a part on under another name and type. One of the two parts hardly packs
        // and the other packs well, so both kinds have to come through.
        writer.add("custom/a.png", "image/png", package->source("ppt/media/image 1.png"));
        writer.add("custom/b.xml", kXml, package->source("ppt/presentation.xml"));
    });
    const auto again = Package::fromBytes(copy);
    ASSERT_TRUE(again);
    EXPECT_EQ(package->read("ppt/media/image 1.png"), again->read("custom/a.png"));
    EXPECT_EQ(package->read("ppt/presentation.xml"), again->read("custom/b.xml"));
}

TEST(Package, partsAreCopiedHoweverManyLeadToEachOther)
{
    // The parts form a ring: 0.xml leads to 1.xml and so on, and 29999.xml leads back to 0.xml. A
    // copy that called itself for each step would go 30000 calls deep, and one that didn't
    // remember what it had copied would never end.
    constexpr int Count = 30000;
    const auto chain = Package::fromBytes(written([](PackageWriter &writer) {
        for (int i = 0; i < Count; ++i) {
            opc::Relationships next;
            next.append({ QStringLiteral("rId1"), QStringLiteral("urn:next"), QStringLiteral("%1.xml").arg((i + 1) % Count) });
            writer.add(QStringLiteral("%1.xml").arg(i), QLatin1String(kXml), QByteArray::number(i));
            writer.setRelationships(QStringLiteral("%1.xml").arg(i), next);
        }
    }));
    ASSERT_TRUE(chain);
    // Only the first part is asked for; the others have to come along through their relationships.
    const auto copied = Package::fromBytes(written([&](PackageWriter &writer) { writer.copy(*chain, "0.xml"); }));
    ASSERT_TRUE(copied);
    EXPECT_TRUE(copied->has(QStringLiteral("%1.xml").arg(Count - 1)));
}

TEST(Package, keepsOneCopyOfAFilmThatCameTwice)
{
    // share() returns the name under which the bytes really lie. All three ask for the same name:
    // equal bytes get the name of the first, other bytes get a new one. The package itself isn't
    // needed here, only the names.
    QStringList names;
    written([&](PackageWriter &writer) {
        for (const char *film : { "one film", "one film", "another" })
            names += writer.share("ppt/media/media1.mp4", "video/mp4", zbase::byteSource(film));
    });
    EXPECT_EQ(names[0], names[1]);
    EXPECT_NE(names[0], names[2]);
}

TEST(Package, targetsStayInside)
{
    // Targets count from the folder of the part that has them, or from the root after a leading
    // slash or where the part is empty. From ppt/a.xml the first ".." of "../../../../etc/passwd"
    // takes away ppt, and the other three find nothing left to take, so the result is etc/passwd
    // within the package. Percent codes are decoded, backslashes count as slashes, and what
    // follows # is dropped.
    const struct { const char *part, *target, *resolved; } cases[] = {
        { "ppt/slides/slide1.xml", "../media/a%20b.png", "ppt/media/a b.png" },
        { "ppt/slides/slide1.xml", "/ppt/x.xml", "ppt/x.xml" },
        { "", "ppt/presentation.xml", "ppt/presentation.xml" },
        { "ppt/a.xml", "../../../../etc/passwd", "etc/passwd" },
        { "ppt/a.xml", "..\\media\\b.png", "media/b.png" },
        { "ppt/a.xml", "./b.xml#slide", "ppt/b.xml" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.resolved, opc::resolveTarget(c.part, c.target).toStdString());
    // The opposite way: the path goes up from ppt/slides to ppt, and the space is encoded again.
    EXPECT_EQ("../media/a%20b.png", opc::relativeTarget("ppt/slides/s.xml", "ppt/media/a b.png").toStdString());
    EXPECT_EQ("ppt/p.xml", opc::relativeTarget("", "ppt/p.xml").toStdString());

    // An entry whose own name climbs out isn't renamed but left out, and the rest of the package
    // still opens.
    const auto package = Package::fromBytes(zipOf({ "a/../../evil.xml" }, 4, opc::deflated("<a/>")));
    ASSERT_TRUE(package);
    EXPECT_EQ(QStringList { "_rels/.rels" }, package->namesWithLists());
}

// Saved again, such a part took the place of the list, and all slides were gone.
TEST(Package, waysLeadToPartsAlone)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.add("ppt/Theme.xml", "application/xml", "<a/>");
    opc::Relationships ways;
    // The target differs from the part's real name in one letter's case. Reading gives the name as
    // the archive has it, so that callers can compare names directly.
    ways.append({ "rId1", "theme", "ppt/theme.xml" });
    // Leads to a list of relationships, which is no part. The relationship stays and can be found
    // by its id, but its target becomes empty.
    ways.append({ "rId2", "theme", "ppt/_rels/presentation.xml.rels" });
    writer.add("ppt/presentation.xml", "application/xml", "<a/>");
    writer.setRelationships("ppt/presentation.xml", ways);
    ASSERT_TRUE(writer.finish());
    const auto package = Package::fromBytes(buffer.data());
    EXPECT_EQ("ppt/Theme.xml", package->relationships("ppt/presentation.xml").find("rId1")->target.toStdString());
    EXPECT_EQ("", package->relationships("ppt/presentation.xml").find("rId2")->target.toStdString());
}

TEST(Package, tellsOldPresentationsFromDamagedOnes)
{
    // Both files have streams with the same names, so only the bytes in them can decide between
    // the two faults. The lengths are given because of the zeros inside.
    const struct {
        QByteArray user;
        opc::PackageFault fault;
    } cases[] = { { QByteArray("\5\0\0\0abcde", 9), opc::PackageFault::TooOld }, { QByteArray("\0\0\xF6\x0F\1\0\0\0a", 9), opc::PackageFault::Damaged } };
    for (const auto &c : cases) {
        StorageEntry root;
        root.isStorage = true;
        for (const char *name : { "PowerPoint Document", "Current User" }) {
            const auto stream = std::make_shared<StorageEntry>();
            stream->name = QLatin1String(name);
            stream->data = shareBlock(gblFromBytes(c.user));
            root.insert(stream);
        }
        opc::PackageFault fault;
        EXPECT_FALSE(Package::fromBytes(writeCompoundFile(root), &fault));
        EXPECT_EQ(int(c.fault), int(fault));
    }
}

TEST(Package, cutOffAnywhereGivesWhatIsLeftOrAReason)
{
    const QByteArray whole = smallPackage();
    const QByteArray slide = Package::fromBytes(whole)->read("ppt/slides/slide1.xml");
    bool sawRescue = false;
    for (int length = 0; length < whole.size(); ++length) {
        opc::PackageFault fault;
        const auto package = Package::fromBytes(whole.left(length), &fault);
        // Either a package or a reason: a package together with a fault is as wrong as neither.
        EXPECT_EQ(!package, fault != opc::PackageFault::None) << length;
        if (!package)
            continue;
        EXPECT_TRUE(package->isCutOff()) << length;
        // The results don't matter here; reading what is left just mustn't crash, whatever the cut
        // went through.
        for (const QString &part : package->namesWithLists())
            package->read(part);
        // Without this the test would also pass if no cut file ever opened. At least one cut has
        // to leave the slide complete.
        sawRescue |= package->read("ppt/slides/slide1.xml") == slide;
    }
    EXPECT_TRUE(sawRescue);
}

TEST(Package, partsKeepTheirTypesWithoutTheList)
{
    // The types that the reader has to find from the names alone. word/document.xml lies in no
    // place that belongs to a presentation, so it gets only the general type for its ending.
    const std::pair<const char *, const char *> cases[] = {
        { "ppt/presentation.xml", "application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml" },
        { "ppt/slideLayouts/slideLayout12.xml", "application/vnd.openxmlformats-officedocument.presentationml.slideLayout+xml" },
        { "ppt/theme/theme1.xml", "application/vnd.openxmlformats-officedocument.theme+xml" },
        { "word/document.xml", "application/xml" },
        { "ppt/media/image1.png", "image/png" },
    };
    const QByteArray whole = written([&](PackageWriter &writer) {
        for (const auto &[part, type] : cases)
            writer.add(part, type, "<a/>");
        opc::Relationships root;
        root.append({ "rId1", "http://x/officeDocument", "ppt/presentation.xml", false });
        writer.setRelationships({}, root);
    });
    // The new name is as long as the old one, so all offsets in the archive stay right and only
    // the list of types can't be found.
    const auto package = Package::fromBytes(QByteArray(whole).replace("[Content_Types].xml", "[Content_Typos].xml"));
    ASSERT_TRUE(package);
    for (const auto &[part, type] : cases)
        EXPECT_EQ(QLatin1String(type), package->contentType(part)) << part;
}

TEST(Package, whatLeadsToAllPartsIsNotLostWithTheEnd)
{
    // Without a seed the numbers are the same on each run, and so is the place where the cuts
    // fall. Random letters don't pack much, so the ten slides make up nearly all of the file.
    std::mt19937 random;
    const QByteArray bytes = written([&random](PackageWriter &writer) {
        for (int i = 0; i < 10; ++i) {
            QByteArray text(10000, 'a');
            std::generate(text.begin(), text.end(), [&random] { return char('a' + random() % 26); });
            writer.add(QStringLiteral("ppt/slides/slide%1.xml").arg(i), kXml, text);
        }
        // Added last, yet it has to be found in the first half of the bytes. The writer must
        // therefore put it, and the root relationships, ahead of slides that were added earlier.
        writer.add("ppt/presentation.xml", kXml, "<p/>");
        opc::Relationships root;
        root.append({ "rId1", "http://x/officeDocument", "ppt/presentation.xml", false });
        writer.setRelationships({}, root);
    });
    const auto half = Package::fromBytes(bytes.left(bytes.size() / 2));
    ASSERT_TRUE(half);
    EXPECT_EQ("<p/>", half->read("ppt/presentation.xml"));
    // Exactly one: a list that was found more than once mustn't double its relationships.
    EXPECT_EQ(1u, half->relationships({}).all("officeDocument").size());

    QByteArray holed = bytes.left(bytes.size() * 9 / 10);
    // The end with the directory is gone, and 4096 zeros lie in the middle. slide7 comes after
    // them, so the search for parts must not stop at the first place that makes no sense.
    std::fill_n(holed.begin() + holed.size() / 2, 4096, '\0');
    const auto rest = Package::fromBytes(holed);
    ASSERT_TRUE(rest);
    EXPECT_TRUE(rest->has("ppt/slides/slide7.xml"));
}

TEST(Package, whatIsLeftCanAlwaysBeSaved)
{
    const QByteArray whole = smallPackage();
    for (int hole = 0; hole + 30 < whole.size(); hole += 5) {
        QByteArray broken = whole;
        std::fill_n(broken.begin() + hole, 30, '\0');
        const auto package = Package::fromBytes(broken);
        if (!package)
            continue;
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        PackageWriter writer(&file);
        // copy() also brings the parts that a part leads to, so the image can come with the slide
        // and then again by its own name. The second time must not count as a name that is taken,
        // or finish() would fail.
        for (const QString &part : package->partNames())
            writer.copy(*package, part);
        EXPECT_TRUE(writer.finish()) << hole;
        EXPECT_TRUE(Package::fromBytes(file.data())) << hole;
    }
}

TEST(Package, goesWithoutFilmsWhoseDiskHasGone)
{
    // Promises 1000 bytes and gives none, like a film on a disk that was pulled out after its size
    // was read.
    struct Gone : zbase::ByteSource {
        int64_t size() const override { return 1000; }
        uint32_t checksum() const override { return 1; }
        QByteArray read() const override { return {}; }
    };
    const auto write = [](const char *part) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        PackageWriter writer(&file);
        writer.add(part, "video/mp4", std::make_shared<Gone>());
        writer.add("ppt/presentation.xml", kXml, "<p/>");
        return writer.finish() ? file.data() : QByteArray();
    };
    EXPECT_EQ(QByteArray(), write("ppt/media/film.mp4")) << "unless somebody knows";
    // From here on the writer may leave out films that can't be read, and their names are gathered
    // in this object. It has to exist before the writing starts, which is why the write above
    // fails.
    opc::MissingMedia missing;
    const auto rest = Package::fromBytes(write("ppt/media/film.mp4"));
    ASSERT_TRUE(rest);
    EXPECT_EQ("<p/>", rest->read("ppt/presentation.xml"));
    EXPECT_EQ(QStringList("film.mp4"), missing.names());
    // The same source and type, and missing is still alive: the place of the part alone decides
    // that it may not be left out.
    EXPECT_EQ(QByteArray(), write("ppt/slides/slide1.xml")) << "words never go";
}

TEST(Package, takesFilmsThatNoMemoryHolds)
{
    // 3221225472 bytes: more than a signed 32-bit number holds, but less than 4 GiB.
    constexpr int64_t Length = 3LL << 30;
    struct Film : zbase::ByteSource {
        int64_t size() const override { return Length; }
        uint32_t checksum() const override { return 1; }
        // Empty on purpose. A writer that asked for the whole film at once would get nothing and
        // have to count it as missing, so the empty names() at the end shows that it went through
        // copyTo().
        QByteArray read() const override { return {}; }
        bool copyTo(const std::function<bool(const QByteArray &)> &take) const override
        {
            const QByteArray piece(1 << 20, 'f');
            int64_t given = 0;
            while (given < Length && take(piece))
                given += piece.size();
            return given == Length;
        }
    };
    // Counts the bytes and forgets them. It is sequential, so the writer can't go back to fill in
    // a size or checksum once the film has gone through.
    struct Counter : QIODevice {
        Counter() { open(WriteOnly | Unbuffered); }
        bool isSequential() const override { return true; }
        qint64 readData(char *, qint64) override { return -1; }
        qint64 writeData(const char *, qint64 count) override { return written += count, count; }
        qint64 written = 0;
    } device;
    PackageWriter writer(&device);
    writer.add("ppt/presentation.xml", kXml, "<p/>");
    writer.add("ppt/media/film.mp4", "video/mp4", std::make_shared<Film>());
    const opc::MissingMedia missing;
    EXPECT_TRUE(writer.finish());
    EXPECT_GT(device.written, Length);
    EXPECT_EQ(QStringList(), missing.names());
}

TEST(Package, changedBytesNeverHurt)
{
    const QByteArray whole = smallPackage();
    for (int at = 0; at < whole.size(); ++at) {
        // Tries each byte as zero, with all bits set, and with a single bit turned over. There is
        // nothing to expect of the contents, as many changes leave a readable package: the test
        // fails only by a crash or by never ending.
        for (const char value : { '\0', '\xFF', char(whole[at] ^ 0x10) }) {
            QByteArray broken = whole;
            broken[at] = value;
            const auto package = Package::fromBytes(broken);
            if (!package)
                continue;
            for (const QString &part : package->partNames()) {
                package->read(part);
                package->relationships(part);
            }
        }
    }
}

TEST(Package, longPartsThatArePackedInPiecesAreWhole)
{
    constexpr int Piece = 1 << 20;
    // Sizes that end exactly with a piece, one byte behind it and one byte before it, where a lost
    // or doubled byte is likeliest.
    for (const int size : { 2 * Piece, 2 * Piece + 1, 3 * Piece, 5 * Piece - 1 }) {
        QByteArray bytes(size, ' ');
        uint32_t random = 1;
        for (char &byte : bytes)
            byte = char((random = random * 1664525 + 1013904223) >> 30);
        const QByteArray packed = opc::deflated(bytes);
        EXPECT_LT(packed.size(), size / 3) << size;
        // The limit is twice the size, so bytes too many would show as well.
        EXPECT_TRUE(opc::inflated(packed, 2 * size) == bytes) << size;
    }
}

TEST(Package, partsThatUnpackToGigabytesAreRefused)
{
    const QByteArray bomb = opc::deflated(QByteArray(100 << 20, ' '));
    // The true size, one far too small, and nearly the largest that 32 bits hold. Whatever the
    // header says, reading has to stop by 32 MiB.
    for (const int64_t claimed : { int64_t(100 << 20), int64_t(10), int64_t(0xFFFFFFFE) }) {
        const auto package = Package::fromBytes(zipOf({ "ppt/bomb.xml" }, claimed, bomb));
        ASSERT_TRUE(package);
        EXPECT_LE(package->read("ppt/bomb.xml").size(), 32 << 20) << claimed;
    }
}

TEST(Package, manySmallBombsAreNoneTogether)
{
    // Each is 20 MiB and so under the 32 MiB of the test above, but the twenty images make 400 MiB
    // together. Only a limit over all of them can keep the sum within 256 MiB.
    const QByteArray zeros(20 << 20, '\0');
    QStringList names;
    for (int i = 0; i < 20; ++i)
        names.append(QStringLiteral("ppt/media/%1.bmp").arg(i));
    const auto package = Package::fromBytes(zipOf(names + QStringList("ppt/slides/slide2.xml"), zeros.size(), opc::deflated(zeros)));
    ASSERT_TRUE(package);
    EXPECT_EQ(zeros.size(), package->read("ppt/slides/slide2.xml").size()) << "people's own slide, behind that of a stranger";
    int64_t together = 0;
    for (const QString &part : package->partNames()) {
        if (part.endsWith(".bmp"))
            together += package->source(part)->read().size();
    }
    // The common limit mustn't be so strict that hardly one image gets through.
    EXPECT_GT(together, zeros.size());
    EXPECT_LE(together, 256 << 20);
}

// A shape of a stranger's made the whole slide empty on which people put it.
TEST(Package, whatIsWrittenCanBeReadHoweverAlikeItsLettersAre)
{
    // Packs as well as the bombs above and is larger than the 32 MiB at which one of them is
    // stopped, yet it has to come back whole, because our own writer made it.
    const QByteArray slide = "<s a='" + QByteArray(60 << 20, 'a') + "'/>";
    const QByteArray file = written([&](PackageWriter &writer) { writer.add("ppt/slides/slide1.xml", "text/xml", slide); });
    EXPECT_EQ(slide.size(), Package::fromBytes(file)->read("ppt/slides/slide1.xml").size());
}

// People's own talk, once such a slide was in it, couldn't be saved anywhere.
TEST(Package, partsThatClaimMoreThanIsThereKeepNobodyFromSaving)
{
    for (const int claimed : { 10, 300 << 20 }) {
        QByteArray file = zipOf({ "ppt/media/a.png" }, claimed, opc::deflated("x"));
        // Where the packed size stands in a central header, counted from its signature.
        constexpr int PackedSize = 20;
        qToLittleEndian(quint32(1 << 20), file.data() + file.indexOf("PK\1\2") + PackedSize);
        // The headers now claim 1 MiB of packed bytes where only a few are left. With 2 MiB of
        // zeros in front the claim is smaller than the whole file, so comparing it with the file's
        // size isn't enough to notice. The zeros also shift everything away from the offsets that
        // the directory gives.
        const auto package = Package::fromBytes(QByteArray(2 << 20, '\0') + file);
        ASSERT_TRUE(package);
        QBuffer saved;
        saved.open(QIODevice::WriteOnly);
        PackageWriter writer(&saved);
        writer.add("ppt/media/a.png", "image/png", package->source("ppt/media/a.png"));
        EXPECT_TRUE(writer.finish()) << claimed;
    }
}

TEST(Package, staysWholeWhenOthersWriteIntoItsFile)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write(smallPackage());
    file.flush();
    const auto package = Package::open(file.fileName());
    ASSERT_TRUE(package);
    // Overwrites the same file in place while the package is open. What was opened must not depend
    // on these bytes any more.
    file.seek(0);
    file.write(QByteArray(int(file.size()), 'x'));
    file.flush();
    EXPECT_EQ("<s/>", package->read("ppt/slides/slide1.xml"));
}

TEST(Package, leavesALargeFileThatIsWrittenOver)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    PackageWriter writer(&file);
    QByteArray film(40 << 20, 'a');
    std::mt19937 random;
    // Random bytes don't pack, so the file really has about 40 MiB.
    std::generate(film.begin(), film.end(), [&random] { return char(random()); });
    writer.add("film.mp4", "video/mp4", film);
    ASSERT_TRUE(writer.finish());
    file.flush();
    const auto package = Package::open(file.fileName());
    ASSERT_TRUE(package);
    // Has to come before the file is emptied: it makes packages that still read from this path
    // independent of it. Afterwards the bytes are gone from there, and the film must come from
    // elsewhere.
    EXPECT_TRUE(opc::RandomAccess::leaveFile(file.fileName()));
    file.resize(0);
    EXPECT_EQ(film, package->read("film.mp4"));
}

TEST(Package, packedBytesNeedNoChecksumAtTheirEnd)
{
    const QByteArray text = QByteArray("text ").repeated(1000);
    const QByteArray packed = qCompress(text).mid(6); // without length and header
    // qCompress() ends with a checksum of four bytes. Cut off, the text still has to unpack; left
    // on, as in the next line, it is just something behind the end. A limit of 10 gives the first
    // ten bytes rather than a failure.
    EXPECT_EQ(text, opc::inflated(packed.chopped(4), text.size()));
    EXPECT_EQ(text.left(10), opc::inflated(packed, 10));
}

/// As the first programs with encryption wrote it.
QByteArray encryptedTheOldWay(const QByteArray &package, const QString &password)
{
    // Makes the key from the password: SHA-1 of salt and UTF-16 text, then 50000 rounds with a
    // counter in front, then one with a block number behind. The counter goes in first in each
    // round, and any other order gives another key.
    const auto sha = [](const QByteArray &bytes) { return QCryptographicHash::hash(bytes, QCryptographicHash::Sha1); };
    const auto word = [](uint32_t value) { return QByteArray(reinterpret_cast<const char *>(&value), 4); };
    const QByteArray salt = "sixteen bytes...", input = "more 16 bytes...";
    QByteArray hash = sha(salt + QByteArray(reinterpret_cast<const char *>(password.utf16()), password.size() * 2));
    for (uint32_t i = 0; i < 50000; ++i)
        hash = sha(word(i) + hash);
    // The 20 bytes of the hash are filled up to 64 with zeros before the XOR, so the last 44 bytes
    // all become 0x36.
    hash = sha(hash + word(0)).leftJustified(64, 0);
    for (char &c : hash)
        c ^= 0x36;
    // SHA-1 gives 20 bytes, of which AES-128 takes the first 16.
    const QByteArray key = sha(hash);
    const auto hidden = [&key](QByteArray bytes) {
        // Rounds up to whole blocks of 16: 20 bytes become 32, while 16 stay 16. With whole blocks
        // and OpenSSL's own padding turned off, the one update below writes everything in place
        // and there is nothing left for a final call.
        bytes = bytes.leftJustified((bytes.size() + 15) & ~15, 0);
        auto *data = reinterpret_cast<unsigned char *>(bytes.data());
        int done = 0;
        EVP_CIPHER_CTX *state = EVP_CIPHER_CTX_new();
        EVP_EncryptInit(state, EVP_aes_128_ecb(), reinterpret_cast<const unsigned char *>(key.constData()), nullptr);
        EVP_CIPHER_CTX_set_padding(state, 0);
        EVP_EncryptUpdate(state, data, &done, data, bytes.size());
        EVP_CIPHER_CTX_free(state);
        return bytes;
    };
    const QByteArray header =
        word(0x24) + word(0) + word(0x660e) + word(0x8004) + word(128) + word(24) + word(0) + word(0) + "A\0\0\0";
    // Holds a known text and its hash, both encrypted. A reader decrypts the two and compares
    // them, which is how it tells a wrong password before it touches the package. The 20 is the
    // length of the hash without its padding.
    const QByteArray info = word(0x20003) + word(0x24) + word(uint32_t(header.size())) + header + word(16) + salt
        + hidden(input) + word(20) + hidden(sha(input));
    tv_stdptr<IStorage> storage;
    tv_stdptr<IStream> first, second;
    StgCreateDocfile(storage.put());
    storage->CreateStream(u"EncryptionInfo", STGM_CREATE | STGM_READWRITE, 0, 0, first.put());
    writeToStream(first.get(), info);
    storage->CreateStream(u"EncryptedPackage", STGM_CREATE | STGM_READWRITE, 0, 0, second.put());
    // The true length stands in eight bytes before the encrypted ones, since the padding to whole
    // blocks couldn't be told from the package otherwise.
    writeToStream(second.get(), word(uint32_t(package.size())) + word(0) + hidden(package));
    return storageToBytes(storage.get());
}

TEST(Package, staysOffTheDiskWhereItCantBeLocked)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    opc::PackageLocker locker({ QStringLiteral("password"), {}, 8 }); // no cipher has keys of one byte
    // Few bytes may just wait for a whole piece, so the failure may come from write() or only from
    // finish(). Either will do, as long as the words don't reach the target.
    EXPECT_TRUE(locker.write("words") < 0 || !locker.finish(&file));
    EXPECT_FALSE(file.data().contains("words"));
}

TEST(Package, opensWithItsPasswordOnly)
{
    const QByteArray plain = smallPackage();
    QByteArray file, opened;
    using Encrypt = QByteArray (*)(const QByteArray &, const QString &);
    const Encrypt ways[] = { encryptedTheOldWay, [](const QByteArray &package, const QString &password) { return opc::encryptPackage(package, { password, {}, 192 }); },
        [](const QByteArray &package, const QString &password) { return opc::encryptPackage(package, { password, "Ümlaut", 128 }); } };
    // After the loop, file is still what the last way made, with 128 bits and the hint. The checks
    // below depend on that order.
    for (const Encrypt encrypt : ways) {
        file = encrypt(plain, QStringLiteral("pässword"));
        opc::PackageFault fault;
        EXPECT_FALSE(Package::fromBytes(file, &fault));
        EXPECT_EQ(opc::PackageFault::Encrypted, fault);
        EXPECT_EQ(opc::Unlocked::WrongPassword, opc::decryptPackage(file, QStringLiteral("password"), &opened));
        EXPECT_EQ(opc::Unlocked::Yes, opc::decryptPackage(file, QStringLiteral("pässword"), &opened));
        EXPECT_EQ(plain, opened);
        opened.clear();
    }
    EXPECT_EQ(QStringLiteral("Ümlaut"), opc::LockedPackage(opc::RandomAccess::memory(file)).hint());
    // A hint of 50000 characters with 10000 line breaks, from which hint() must make exactly 500
    // characters on one line.
    const QByteArray talkative = opc::encryptPackage(plain, { QStringLiteral("a"), QStringLiteral("blah\n").repeated(10000), 128 });
    const QString hint = opc::LockedPackage(opc::RandomAccess::memory(talkative)).hint();
    EXPECT_TRUE(hint.size() == opc::LockedPackage::LongestHint && !hint.contains('\n')) << "it would hide the field for the password";
    EXPECT_EQ(128, opc::LockedPackage(opc::RandomAccess::memory(file)).keyBits());
    // The same length, so the compound file around it stays intact. Even the right password now
    // has to give Unknown, not WrongPassword, or people would go on trying passwords in vain.
    file.replace("AES", "DES");
    EXPECT_EQ(opc::Unlocked::Unknown, opc::decryptPackage(file, QStringLiteral("pässword"), &opened));
    // Steps of 509 aren't in time with the 512-byte sectors of a compound file, so the cuts fall
    // at changing places within them. Only a crash would fail here.
    for (int cut = 0; cut < file.size(); cut += 509)
        opc::decryptPackage(file.left(cut), {}, &opened);
}

TEST(Package, everySampleOpens)
{
    for (const QString &path : sampleDecks()) {
        opc::PackageFault fault;
        const auto package = Package::open(path, &fault);
        // These samples may fail to open, but they are still opened above, so a crash on one of
        // them shows.
        if (path.contains("clusterfuzz"))
            continue;
        ASSERT_TRUE(package) << path.toStdString() << int(fault);
        EXPECT_TRUE(package->relationships({}).first("officeDocument")) << path.toStdString();
    }
}

TEST(Package, partsWithOddEndingsHaveTypesOfTheirOwn)
{
    const QByteArray file = written([](PackageWriter &writer) {
        // A type can be given for an ending as a whole only where there is one: here it is absent,
        // empty, or would contain a slash because the dot belongs to a folder. These three need
        // entries of their own, and plain.png does not.
        for (const char *name : { "ppt/media/none", "ppt/media/none.", "ppt/media/odd.p/g", "ppt/media/plain.png" })
            writer.add(QString::fromLatin1(name), "image/png", "x");
    });
    const auto package = Package::fromBytes(file);
    EXPECT_EQ(3, package->read("[Content_Types].xml").count("<Override"));
    EXPECT_EQ("image/png", package->contentType("ppt/media/none"));
}

TEST(Package, copiedPartsGetNamesThatEveryProgramTakes)
{
    const QByteArray file = written([](PackageWriter &writer) {
        // The contents differ by name, so that share() doesn't take two of them for the same film
        // and return one name for both.
        for (const char *name : { "ppt/media/x.png", "ppt/media/x.png/y.png", "ppt/media/_rels/w.png", "ppt/media/s.rels", "ppt/media/q.", "ppt/media/z\"<&>%2F.png", "ppt/media/image7.png" })
            writer.share(QString::fromLatin1(name), "image/png", zbase::byteSource(name), nullptr);
    });
    const auto package = Package::fromBytes(file);
    // The names in the order from above. In the z name each of the five characters \"<&>% becomes
    // one underscore, and 2F stays as ordinary letters. Names without trouble, such as image7.png,
    // keep their number.
    for (const char *name : { "ppt/media/x.png", "ppt/media/x_png/y.png", "ppt/media/rels/w.png", "ppt/media/s_rels", "ppt/media/q_", "ppt/media/z_____2F.png", "ppt/media/image7.png" })
        EXPECT_TRUE(package->has(name)) << name;
}

TEST(Package, linksSayWhereTheyLeadWithoutABase)
{
    const struct { const char *base, *link, *expected; } cases[] = {
        { "http://site.example/x", "prices.pdf", "http://site.example/x/prices.pdf" },
        { "http://site.example/x/", "mailto:a@b.example", "mailto:a@b.example" },
        { "C:\\course", "prices.pdf", "C:\\course\\prices.pdf" },
        { "/srv/share", "prices.pdf", "/srv/share/prices.pdf" },
        { "", "prices.pdf", "prices.pdf" },
    };
    for (const auto &one : cases) {
        const QByteArray file = written([&one](PackageWriter &writer) {
            // No relationship leads to this part, so the base has to be found without one.
            writer.add("app.xml", "application/vnd.openxmlformats-officedocument.extended-properties+xml",
                "<Properties><HyperlinkBase>" + QByteArray(one.base) + "</HyperlinkBase></Properties>");
            opc::Relationships slide;
            slide.append({ "rId1", "http://x/hyperlink", one.link, true });
            writer.setRelationships("slide.xml", slide);
            writer.add("slide.xml", "type/slide", "<s/>");
        });
        EXPECT_EQ(Package::fromBytes(file)->relationships("slide.xml").begin()->target.toStdString(), one.expected) << one.base;
    }
}
