#include "core/text/embedded_fonts.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QtEndian>

/// An installed font under a name of its own.
static QByteArray strangerFont()
{
    QFile file("/usr/share/fonts/truetype/crosextra/Carlito-Regular.ttf");
    if (!file.open(QFile::ReadOnly))
        return {};
    QByteArray font = file.readAll();
    font.replace(QByteArray("\0C\0a\0r\0l\0i\0t\0o", 14), QByteArray("\0Q\0a\0r\0l\0i\0t\0o", 14));
    return font.replace("Carlito", "Qarlito");
}

static QByteArray wrapped(QByteArray font, const QString &name, quint32 flags)
{
    if (flags & 0x10000000) {
        for (char &byte : font)
            byte ^= 0x50;
    }
    QByteArray data(84, 0);
    qToLittleEndian<quint32>(quint32(font.size()), data.data() + 4);
    qToLittleEndian<quint32>(flags, data.data() + 12);
    qToLittleEndian<quint16>(0x504C, data.data() + 34);
    qToLittleEndian<quint16>(quint16(name.size() * 2), data.data() + 82);
    data += QByteArray(reinterpret_cast<const char *>(name.utf16()), name.size() * 2);
    return data + font;
}

TEST(EmbeddedFonts, serveTextsThatAskForThem)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    auto table = zbase::adoptPtr<KFontTable>(zbase::KComObject<KFontTable>::create());
    const int entry = table->indexOf("Qarlito");
    EXPECT_NE("Qarlito", table->renderFamily(entry, 0)) << "nobody has it yet";

    QString name;
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(font, "Qarlito", 4)));
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(font, "Qarlito", 0).left(200)));
    EXPECT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(font, "Qarlito", 0x10000000), &name));
    EXPECT_EQ("Qarlito", name);
    EXPECT_EQ("Qarlito", table->renderFamily(entry, 0));
    EXPECT_EQ(TxEmbeddedFonts::Known, TxEmbeddedFonts::load(wrapped(font, "Carlito", 0)));

    // The licence in the font counts.
    QByteArray closed = font;
    const int os2 = closed.indexOf("OS/2");
    const int table2 = int(qFromBigEndian<quint32>(closed.constData() + os2 + 8));
    qToBigEndian<quint16>(4, closed.data() + table2 + 8);
    EXPECT_EQ(TxEmbeddedFonts::NotAllowed, TxEmbeddedFonts::load(closed));
}
