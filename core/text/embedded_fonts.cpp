#include "core/text/embedded_fonts.h"

#include "core/text/fonts.h"

#include <QCryptographicHash>
#include <QFontDatabase>
#include <QHash>
#include <QSet>
#include <QtEndian>

namespace TxEmbeddedFonts {

namespace {

/// Numbers of a block that may end anywhere.
class Fields {
public:
    explicit Fields(const QByteArray &data)
        : m_data(data)
    {
    }
    template <class T>
    T little(qint64 at) const
    {
        return at >= 0 && at + qint64(sizeof(T)) <= m_data.size() ? qFromLittleEndian<T>(m_data.constData() + at) : 0;
    }
    template <class T>
    T big(qint64 at) const
    {
        return at >= 0 && at + qint64(sizeof(T)) <= m_data.size() ? qFromBigEndian<T>(m_data.constData() + at) : 0;
    }

private:
    const QByteArray &m_data;
};

bool isFontFile(const QByteArray &data)
{
    const quint32 kind = Fields(data).big<quint32>(0);
    constexpr quint32 TrueType = 0x00010000, OpenType = 0x4F54544F, OldTrueType = 0x74727565;
    return kind == TrueType || kind == OpenType || kind == OldTrueType;
}

/// The font file inside the wrapper; empty when it is packed or damaged.
QByteArray unwrapped(const QByteArray &data, QString *name)
{
    enum { FontSize = 4, Flags = 12, Magic = 34, NameSize = 82, Name = 84 };
    enum : quint32 { Packed = 0x4, Masked = 0x10000000 };
    const Fields header(data);
    if (header.little<quint16>(Magic) != 0x504C)
        return {};
    const int nameSize = header.little<quint16>(NameSize);
    if (name && Name + nameSize <= data.size()) {
        for (int i = 0; i + 1 < nameSize; i += 2)
            name->append(QChar(header.little<quint16>(Name + i)));
    }
    const quint32 flags = header.little<quint32>(Flags), size = header.little<quint32>(FontSize);
    if (flags & Packed || size == 0 || qint64(size) + Name > data.size())
        return {};
    QByteArray font = data.right(int(size));
    if (flags & Masked) {
        for (char &byte : font)
            byte ^= 0x50;
    }
    return font;
}

/// Whether texts in the font may be edited on other machines.
bool isEditingAllowed(const QByteArray &font)
{
    enum { Restricted = 0x2, PreviewAndPrint = 0x4, Editable = 0x8, Permissions = 0xE };
    const Fields fields(font);
    for (int i = 0; i < fields.big<quint16>(4); ++i) {
        const int entry = 12 + 16 * i;
        if (font.mid(entry, 4) == "OS/2") {
            const int permissions = fields.big<quint16>(qint64(fields.big<quint32>(entry + 8)) + 8) & Permissions;
            return !permissions || permissions & Editable;
        }
    }
    return true;
}

}

Result load(const QByteArray &data, QString *name)
{
    QString family;
    const QByteArray font = isFontFile(data) ? data : unwrapped(data, &family);
    if (name)
        *name = family;
    // Further cuts of a family that a document brought are no reason to think that the system has it.
    static QSet<QString> ours;
    if (!family.isEmpty() && !ours.contains(family) && !TxFonts::installedFamily(family).isEmpty())
        return Known;
    if (!isFontFile(font))
        return Unreadable;
    if (!isEditingAllowed(font))
        return NotAllowed;

    static QHash<QByteArray, QString> loaded;
    const QByteArray key = QCryptographicHash::hash(font, QCryptographicHash::Md5);
    if (!loaded.contains(key)) {
        const int id = QFontDatabase::addApplicationFontFromData(font);
        if (id < 0)
            return Unreadable;
        const QString own = QFontDatabase::applicationFontFamilies(id).value(0);
        loaded.insert(key, own);
        ours.insert(own);
        ours.insert(family);
        TxFonts::refresh();
    }
    if (name)
        *name = loaded.value(key);
    return Loaded;
}

}
