#pragma once
// A font that no machine has, and the wrapper in which documents bring theirs.
#include <QFile>
#include <QHash>
#include <QRawFont>
#include <QString>
#include <QVector>
#include <QtEndian>

/// An installed font under a name of its own.
inline QByteArray strangerFont()
{
    QFile file("/usr/share/fonts/truetype/crosextra/Carlito-Regular.ttf");
    if (!file.open(QFile::ReadOnly))
        return {};
    QByteArray font = file.readAll();
    font.replace(QByteArray("\0C\0a\0r\0l\0i\0t\0o", 14), QByteArray("\0Q\0a\0r\0l\0i\0t\0o", 14));
    return font.replace("Carlito", "Qarlito");
}

inline QByteArray withoutWidths(QByteArray font)
{
    const int entry = font.indexOf("hmtx");
    const auto number = [&](int at) { return int(qFromBigEndian<quint32>(font.constData() + entry + at)); };
    if (!font.isEmpty())
        memset(font.data() + number(8), 0, size_t(number(12)));
    return font;
}

/// The font with other outlines for some of its glyphs: those that it has for others.
inline QByteArray redrawn(QByteArray font, const QHash<quint32, quint32> &others)
{
    const auto entry = [&font](const char *table) { return font.indexOf(table, 12); };
    const auto number = [&font](int at) { return int(qFromBigEndian<quint32>(font.constData() + at)); };
    const int outlines = number(entry("glyf") + 8), places = number(entry("loca") + 8), count = number(entry("loca") + 12) / 4;
    QByteArray allOutlines, allPlaces;
    const auto add = [&] {
        const quint32 place = qToBigEndian(quint32(allOutlines.size()));
        allPlaces.append(reinterpret_cast<const char *>(&place), sizeof place);
    };
    for (int glyph = 0; glyph + 1 < count; ++glyph) {
        add();
        const int drawn = int(others.value(quint32(glyph), quint32(glyph))), place = number(places + 4 * drawn);
        allOutlines += font.mid(outlines + place, number(places + 4 * drawn + 4) - place);
    }
    add();
    for (const auto &[table, content] : { std::pair("glyf", allOutlines), std::pair("loca", allPlaces) }) {
        qToBigEndian<quint32>(quint32(font.size()), font.data() + entry(table) + 8);
        qToBigEndian<quint32>(quint32(content.size()), font.data() + entry(table) + 12);
        font += content + QByteArray(-content.size() & 3, 0);
    }
    return font;
}

/// In place of digits, as fonts of icons have them.
inline QByteArray withPictures(const QByteArray &font)
{
    const QVector<quint32> digits = QRawFont(font, 10).glyphIndexesForString("0123456789"), pictures = QRawFont(font, 10).glyphIndexesForString("@#&%*~{}?+");
    QHash<quint32, quint32> drawn;
    for (int i = 0; i < digits.size(); ++i)
        drawn[digits[i]] = pictures[i];
    return font.isEmpty() ? font : redrawn(font, drawn);
}

/// They have no width.
inline QByteArray strangersDigits() { return withoutWidths(withPictures(strangerFont())); }

inline QByteArray wrapped(QByteArray font, const QString &name, quint32 flags)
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
