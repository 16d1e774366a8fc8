/*
 * Builds a small zip in memory with one encrypted part and checks the way from lock to plain file:
 * the archive counts as locked, a wrong password is told apart from the right one, and what comes
 * out is an archive that no longer counts as locked.
 */
#include "core/markup/open_document_lock.h"

#include "core/markup/zip_archive.h"

#include <gtest/gtest.h>

#include <QBuffer>

static QByteArray zip(std::initializer_list<std::pair<const char *, QByteArray>> files)
{
    QBuffer out;
    out.open(QIODevice::WriteOnly);
    opc::KZipWriter writer(&out);
    for (const auto &[name, bytes] : files) {
        // The list's elements are const, while QBuffer wants a byte array it could change, so each
        // content is copied and lives until it is stored.
        QByteArray copy = bytes;
        QBuffer content(&copy);
        content.open(QIODevice::ReadOnly);
        writer.store(name, &content);
    }
    EXPECT_TRUE(writer.finish());
    return out.data();
}

/// "Hello", locked with the word "geheim" by the rules of the standard, without any code of ours.
TEST(OpenDocumentLock, opensWithThePassword)
{
    const QByteArray manifest =
        "<manifest:manifest xmlns:manifest=\"urn:oasis:names:tc:opendocument:xmlns:manifest:1.0\">"
        "<manifest:file-entry manifest:full-path=\"content.xml\" manifest:size=\"56\"><manifest:encryption-data "
        "manifest:checksum-type=\"urn:oasis:names:tc:opendocument:xmlns:manifest:1.0#sha256-1k\" "
        "manifest:checksum=\"8m4+9Lgeku/S6pkvPm9W7DNW4HpslNEq7yuqhymkA6s=\"><manifest:algorithm "
        "manifest:algorithm-name=\"http://www.w3.org/2001/04/xmlenc#aes256-cbc\" "
        "manifest:initialisation-vector=\"ZmVkY2JhOTg3NjU0MzIxMA==\"/><manifest:key-derivation manifest:key-derivation-name=\"PBKDF2\" "
        "manifest:key-size=\"32\" manifest:iteration-count=\"1000\" manifest:salt=\"MDEyMzQ1Njc4OWFiY2RlZg==\"/>"
        "<manifest:start-key-generation manifest:start-key-generation-name=\"http://www.w3.org/2000/09/xmldsig#sha256\" "
        "manifest:key-size=\"32\"/></manifest:encryption-data></manifest:file-entry></manifest:manifest>";
    const auto file = opc::ZipArchive::open(opc::RandomAccess::memory(zip({ { "mimetype", "x" },
        { "content.xml", QByteArray::fromBase64("4aK69BUfDxRtY/SM8HZU1EIrOmEnx1kDVmL857bc4EDaufpxyWkGKVpECTtZuBOK") },
        { "META-INF/manifest.xml", manifest } })));
    ASSERT_TRUE(file && opc::isLockedOpenDocument(*file));
    QBuffer plain;
    plain.open(QIODevice::ReadWrite);
    // Only the first letter differs in case, so this also shows that the password is taken as it
    // is written.
    EXPECT_EQ(opc::Unlocked::WrongPassword, opc::unlockOpenDocument(*file, "Geheim", &plain));
    // Clearing the bytes does not move the buffer's position; without the seek the second attempt
    // would write behind a gap.
    plain.buffer().clear();
    plain.seek(0);
    ASSERT_EQ(opc::Unlocked::Yes, opc::unlockOpenDocument(*file, "geheim", &plain));
    const auto open = opc::ZipArchive::open(opc::RandomAccess::memory(plain.data()));
    ASSERT_TRUE(open);
    EXPECT_FALSE(opc::isLockedOpenDocument(*open));
    // The second entry is content.xml, as in the locked file. Its 56 letters (25 + 5 + 26) are the
    // size that the manifest gives.
    EXPECT_EQ("<office:document-content>Hello</office:document-content>", open->read(open->entries()[1], 1000));
}
