/*
 * Checks that a locked document opens with its passwords alone and that Chinese text in a page can
 * be searched. The first test writes a document to memory and then plays the reader: it derives a
 * key from a password, unwraps the document's key, decrypts the map of names and looks for the
 * page list in the decrypted document. The second one paints straight onto a page without a
 * generator.
 */
#include "core/markup/ofd_generator.h"
#include "core/markup/ofd_page.h"
#include "core/markup/zip_archive.h"

#include <QBuffer>
#include <QPainter>
#include <QRegularExpression>

#include <gtest/gtest.h>
#include <openssl/evp.h>

namespace {

/// The text between the tags of an element, the first of them behind `from`.
QByteArray inside(const QString &markup, const QString &element, int from = 0)
{
    // Finds the element, skips to the end of its opening tag and decodes the Base64 up to the next
    // tag.
    const int start = markup.indexOf(QLatin1Char('>'), markup.indexOf(QLatin1Char('<') + element, from)) + 1;
    return QByteArray::fromBase64(markup.mid(start, markup.indexOf(QLatin1Char('<'), start) - start).toLatin1());
}

QByteArray decrypted(const QByteArray &content, const QByteArray &key, const QByteArray &vector)
{
    const auto bytes = [](const QByteArray &of) { return reinterpret_cast<const unsigned char *>(of.constData()); };
    QByteArray result(content.size() + 16, 0);
    int size = 0, rest = 0;
    EVP_CIPHER_CTX *state = EVP_CIPHER_CTX_new();
    EVP_DecryptInit_ex(state, EVP_sm4_cbc(), nullptr, bytes(key), bytes(vector));
    auto *out = reinterpret_cast<unsigned char *>(result.data());
    EVP_DecryptUpdate(state, out, &size, bytes(content), content.size());
    // A wrong key nearly always spoils the padding, which gives an empty result. Should the
    // padding fit by chance, the caller still finds no document in the garbage.
    const bool isRight = EVP_DecryptFinal_ex(state, out + size, &rest) == 1;
    EVP_CIPHER_CTX_free(state);
    return isRight ? result.left(size + rest) : QByteArray();
}

}

TEST(OfdLock, onlyPasswordsOpenTheDocument)
{
    zpt::OfdGenerator generator(nullptr);
    // Comes before beginDocument(), which makes the lock.
    generator.setPasswords(QStringLiteral("öffnen"), QStringLiteral("owner"));
    generator.setInfo({ { "Title", "Secret plan" } });
    ASSERT_EQ(generator.beginDocument(QDir::temp().filePath("locked.ofd"), 72, 0), S_OK);
    generator.startPage(14400, 10800);
    {
        // The painter must be gone before endPage(), which destroys the page it paints on.
        QPainter painter(generator.paintDevice());
        painter.drawText(QPointF(1000, 1000), QStringLiteral("Hidden words"));
    }
    generator.endPage();
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    ASSERT_EQ(generator.saveTo(&file), S_OK);

    const auto archive = opc::ZipArchive::open(opc::RandomAccess::memory(file.data()));
    ASSERT_TRUE(archive);
    QMap<QString, QByteArray> files;
    for (const opc::ZipEntry &entry : archive->entries()) {
        files[entry.name] = archive->read(entry, 1 << 20);
        // The title must not show even in OFD.xml, which isn't encrypted. The space in "ofd:Page "
        // keeps the check to single page entries, so "ofd:Pages" and "ofd:PageArea" don't count.
        EXPECT_FALSE(files[entry.name].contains("Secret plan") || files[entry.name].contains("ofd:Page ")) << qPrintable(entry.name);
    }
    ASSERT_TRUE(files.contains("OFD.xml") && files.contains("Encryptions.xml"));
    const QString seed = QString::fromUtf8(files["Encrypt_0/decryptseed.dat"]);
    const auto open = [&](const char *user, const QByteArray &password) {
        // Finds the UserType attribute. The closing quote in the search text keeps "User" from
        // matching UserInfo or UserName.
        const int from = seed.indexOf(QLatin1String(user));
        // The salt is the first parameter after the user type, ahead of the iterations, so the
        // first match is the right one.
        const QByteArray salt = inside(seed, "ofd:Parameter", from), vector = inside(seed, "ofd:IVValue", from);
        QByteArray own(16, 0);
        PKCS5_PBKDF2_HMAC(password.constData(), password.size(), reinterpret_cast<const unsigned char *>(salt.constData()), salt.size(), 100000,
            EVP_sm3(), 16, reinterpret_cast<unsigned char *>(own.data()));
        const QByteArray key = decrypted(inside(seed, "ofd:EncryptedWK", from), own, vector);
        const QString map = key.isEmpty() ? QString() : QString::fromUtf8(decrypted(files["Encrypt_0/entriesmap.dat"], key, vector));
        // The map gives the name under which the document is stored, without the leading slash
        // that the archive's entries lack.
        const auto document = QRegularExpression("Path=\"/Doc_0/Document.xml\" EPath=\"/([^\"]+)\"").match(map);
        return document.hasMatch() && decrypted(files[document.captured(1)], key, vector).contains("ofd:Page ");
    };
    EXPECT_TRUE(open("User\"", "öffnen"));
    EXPECT_TRUE(open("Owner\"", "owner"));
    // The owner's password must not unwrap the user's entry, as each has its own salt and derived
    // key.
    EXPECT_FALSE(open("User\"", "owner"));
    // An empty password works only for documents without one for opening.
    EXPECT_FALSE(open("User\"", ""));
}

TEST(OfdPage, chineseLettersCanBeFound)
{
    zpt::OfdResources resources;
    zpt::OfdPage page({ 100, 100 }, &resources);
    {
        // The test depends on this font being installed, and on letters such as U+4EBA sharing a
        // glyph with a radical such as U+2F08.
        QFont font(QStringLiteral("Noto Sans CJK SC"));
        font.setPixelSize(200);
        QPainter painter(&page);
        painter.setFont(font);
        painter.drawText(QPointF(1000, 1000), QString::fromUtf8("人民日长"));
    }
    // The four letters must stand together in the content, each as the ordinary character.
    EXPECT_TRUE(page.content().contains("人民日长")) << "not the radicals that look the same";
}
