/*
 * Tells from the formats of clipboard data where it was copied: in a page of the suite, in some
 * other page, in a messenger or in a program that writes documents. Most answers need no more than
 * the names of the formats. For hasDocClipboardInfo the packed formats of browsers are opened as
 * well: Texts walks through their bytes, and the two find functions know the order of lengths and
 * texts in them. Null data counts as having no formats.
 */
#include "vyn/io/clipboard/browser_data.h"

#include "vyn/io/clipboard/clipboard_data.h"

#include <QMimeData>
#include <QtEndian>

#include <algorithm>

static constexpr char kWanted[] = "text/tvdocclipboardinfo";

namespace {

/// Texts one behind the other, each after its length; empty from the first one on that isn't whole.
class Texts {
public:
    explicit Texts(const QByteArray &bytes, int at)
        : m_bytes(bytes)
        , m_at(at)
    {
    }

    // When too few bytes are left it gives 0 and jumps to the end, so a cut-off count or marker
    // ends the loops of the callers.
    template <class T, T (*read)(const void *)> T number()
    {
        if (m_at + int(sizeof(T)) > m_bytes.size())
            return m_at = m_bytes.size(), T(0);
        const T value = read(m_bytes.constData() + m_at);
        m_at += int(sizeof(T));
        return value;
    }
    QString text(qint64 size)
    {
        // The size is in bytes. Negative, odd and overlong ones give an empty text and leave the
        // position as it is; comparing with what is left, not adding to the position, can't
        // overflow.
        if (size < 2 || size % 2 || size > m_bytes.size() - m_at)
            return {};
        QString text(int(size / 2), Qt::Uninitialized);
        for (int i = 0; i < text.size(); ++i)
            text[i] = QChar(qFromLittleEndian<quint16>(m_bytes.constData() + m_at + 2 * i));
        m_at += int(size);
        return text;
    }
    void alignToFour() { m_at = qMin((m_at + 3) & ~3, m_bytes.size()); }

private:
    // Held by reference, so the bytes must outlive the reader.
    const QByteArray &m_bytes;
    int m_at;
};

}

static bool findChromiumCustomType(const QByteArray &bytes)
{
    Texts texts(bytes, 4);
    bool isFound = false;
    for (quint32 left = texts.number<quint32, qFromLittleEndian<quint32>>(); left > 0; --left) {
        for (const bool isType : { true, false }) {
            // The length counts characters of two bytes. It is doubled in 64 bits, because a
            // length near the 32-bit limit would overflow before text() could refuse it.
            const QString text = texts.text(2 * qint64(texts.number<qint32, qFromLittleEndian<qint32>>()));
            if (text.isEmpty())
                return false; // what is broken says nothing
            texts.alignToFour();
            // Only names of types are searched, not the contents that follow them: a page's text
            // that mentions the name proves nothing.
            isFound |= isType && text.contains(QLatin1String(kWanted), Qt::CaseInsensitive);
        }
    }
    return isFound;
}

static bool findMozCustomType(const QByteArray &bytes)
{
    constexpr quint32 IsText = 1;
    Texts texts(bytes, 0);
    // Here numbers are big-endian, lengths count bytes and nothing is aligned. Any other marker
    // ends the list, also the 0 that number() gives at the end.
    while (texts.number<quint32, qFromBigEndian<quint32>>() == IsText) {
        const QString type = texts.text(texts.number<quint32, qFromBigEndian<quint32>>());
        const QString content = texts.text(texts.number<quint32, qFromBigEndian<quint32>>());
        if (type.isEmpty() || content.isEmpty())
            return false;
        if (!type.compare(QLatin1String(kWanted), Qt::CaseInsensitive))
            return true;
    }
    return false;
}

bool hasDocClipboardInfo(const QMimeData *data)
{
    for (const QString &format : data ? data->formats() : QStringList()) {
        const bool isChromium = format.contains(QLatin1String("x-web-custom-data")) || format.contains(QLatin1String("Web Custom MIME Data Format"));
        const bool isMoz = !format.compare(QLatin1String("application/x-moz-custom-clipdata"), Qt::CaseInsensitive);
        if ((isChromium && findChromiumCustomType(data->data(format))) || (isMoz && findMozCustomType(data->data(format))))
            return true;
    }
    return false;
}

bool isFromMessenger(const QMimeData *data)
{
    const QStringList formats = data ? data->formats() : QStringList();
    return std::any_of(formats.begin(), formats.end(), [](const QString &format) { return format.contains(QLatin1String("_RichEdit_Format")); });
}

bool isListOfPage(const QMimeData *data)
{
    const QStringList formats = data ? data->formats() : QStringList();
    // The toolkit hides the format that a page's list comes in, but not what is beside it.
    const auto isOfBrowser = [](const QString &format) {
        return format.contains(QLatin1String("/x-moz-")) || format == QLatin1String("_NETSCAPE_URL") || format.startsWith(QLatin1String("org.webkitgtk."));
    };
    // Browsers put markup beside an address that people copy, file managers never beside files.
    const bool isMarkup = formats.contains(QLatin1String("text/html")) && !isFromMessenger(data);
    return (isMarkup || std::any_of(formats.begin(), formats.end(), isOfBrowser)) && !formats.contains(QLatin1String("application/x-moz-file"));
}

bool isOfDocument(const QMimeData *data)
{
    using namespace vynMimeData;
    const QStringList formats = data ? data->formats() : QStringList();
    const auto isOfOffice = [](const QString &format) { return format.startsWith(QLatin1String("application/x-openoffice-")); };
    return std::any_of(formats.begin(), formats.end(), isOfOffice) || readDataDescriptorFromMime(data) != NothingKnown || !ownData(data, ObjectDescriptor).isEmpty();
}
