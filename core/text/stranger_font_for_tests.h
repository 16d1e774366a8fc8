/*
 * Makes fonts for tests by patching the bytes of an installed one, and wraps a font in the header
 * under which documents embed it. strangerFont changes the name, and withoutWidths and
 * strangersDigits change the glyph widths on top of that. Where the installed font is missing,
 * these give empty bytes instead of failing.
 */
#pragma once
// A font that no machine has, and the wrapper in which documents bring theirs.
#include <QFile>
#include <QString>
#include <QtEndian>

/// An installed font under a name of its own.
inline QByteArray strangerFont()
{
    QFile file("/usr/share/fonts/truetype/crosextra/Carlito-Regular.ttf");
    if (!file.open(QFile::ReadOnly))
        return {};
    QByteArray font = file.readAll();
    // The name stands in the font both with two bytes a letter and with one. The new name is as
    // long as the old, so no table moves. The length 14 is given because the text begins with a
    // null byte.
    font.replace(QByteArray("\0C\0a\0r\0l\0i\0t\0o", 14), QByteArray("\0Q\0a\0r\0l\0i\0t\0o", 14));
    return font.replace("Carlito", "Qarlito");
}

inline QByteArray withoutWidths(QByteArray font)
{
    // This finds the entry in the table directory: the tag, a checksum, then at 8 the offset and
    // at 12 the length of the table, each in four bytes.
    const int entry = font.indexOf("hmtx");
    const auto number = [&](int at) { return int(qFromBigEndian<quint32>(font.constData() + entry + at)); };
    if (!font.isEmpty())
        memset(font.data() + number(8), 0, size_t(number(12)));
    return font;
}

/// Its digits lie over each other.
inline QByteArray strangersDigits()
{
    QByteArray font = withoutWidths(strangerFont());
    const int entry = font.indexOf("hmtx");
    const auto number = [&](int at) { return int(qFromBigEndian<quint32>(font.constData() + entry + at)); };
    constexpr int Letter = 4;
    // A record is a width and a left bearing of two bytes each; only the width is set, and the
    // bearing stays zero.
    for (int at = 0; !font.isEmpty() && at + Letter <= number(12); at += Letter)
        qToBigEndian<quint16>(64, font.data() + number(8) + at);
    return font;
}
// 64 units of an em of 2048, times 100.
constexpr double WidthOfStrangersDigits = 3.125; ///< at a size of 100

inline QByteArray wrapped(QByteArray font, const QString &name, quint32 flags)
{
    if (flags & 0x10000000) {
        // The font was taken by value, so the caller's bytes stay as they are; the same step again
        // would undo it.
        for (char &byte : font)
            byte ^= 0x50;
    }
    QByteArray data(84, 0);
    qToLittleEndian<quint32>(quint32(font.size()), data.data() + 4);
    qToLittleEndian<quint32>(flags, data.data() + 12);
    qToLittleEndian<quint16>(0x504C, data.data() + 34);
    // The length counts bytes, not letters: Qarlito gives 14. It fills the last two bytes of the
    // header, and the name follows directly.
    qToLittleEndian<quint16>(quint16(name.size() * 2), data.data() + 82);
    data += QByteArray(reinterpret_cast<const char *>(name.utf16()), name.size() * 2);
    return data + font;
}
