#include "vyn/io/clipboard/clipboard_formats.h"

#include "core/base/block_bytes.h"
#include "core/base/compound_file.h"
#include "core/base/strings.h"
#include "core/layer/clipboard.h"
#include "core/paint/variant_image.h"
#include "core/runtime/texts.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/render_pictures.h"

#include <QBuffer>
#include <QtEndian>

namespace vynMimeData {

const QImage &CopiedContent::picture() const
{
    if (m_picture.isNull())
        m_picture = renderCopied(package, !isPage());
    return m_picture;
}

namespace {

const CLSID PresentationClass = guidFromText("CF4F55F4-8F87-4D47-80BB-5808164BB3F8");

template <class Number> void append(QByteArray &bytes, Number number)
{
    const Number little = qToLittleEndian(number);
    bytes.append(reinterpret_cast<const char *>(&little), sizeof little);
}

/// Slides as an object for documents of other programs.
QByteArray embeddedFile(const CopiedContent &copied)
{
    StorageEntry root;
    root.isStorage = true;
    root.classId = PresentationClass;
    const auto file = std::make_shared<StorageEntry>();
    file->name = QStringLiteral("Package");
    file->data = shareBlock(gblFromBytes(copied.package));
    root.insert(file);
    return writeCompoundFile(root);
}

QByteArray objectDescriptor(const CopiedContent &)
{
    constexpr quint32 NameOffset = 52, Content = 1, Status = 0x20;
    const QString name = toQString(zrt::kCachedTr("zav_zavcomm", "Qiv Presentation", "_zav_SN_VYN"));
    const auto end = NameOffset + quint32(name.size()) * 2;
    QByteArray bytes;
    append(bytes, end + 2);
    bytes.append(reinterpret_cast<const char *>(&PresentationClass), sizeof PresentationClass);
    for (const quint32 value : { Content, 0u, 0u, 0u, 0u, Status, NameOffset, end })
        append(bytes, value);
    for (const QChar character : name + QChar(0))
        append(bytes, character.unicode());
    return bytes;
}

template <int format> QByteArray pixels(const CopiedContent &copied)
{
    constexpr const char *names[] = { "png", "bmp", "jpeg" };
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    return zpt::VariantImage::fromImage(copied.picture()).save(&file, names[format]) ? file.data() : QByteArray();
}

template <int format> QByteArray drawing(const CopiedContent &copied)
{
    constexpr const char *names[] = { "svg", "emf", "wmf" };
    return drawCopied(copied.package, !copied.isPage(), names[format]);
}

}

const std::vector<ClipboardFormat> &clipboardFormats()
{
    using F = PasteFormatKind;
    constexpr int Pictured = SlidesCopied | ShapesCopied | CellsCopied, Nobody = 0;
    static const std::vector<ClipboardFormat> all {
        { "text/html", F::Html, 96, Nobody, nullptr },
        { "text/plain", F::Text, 95, Nobody, nullptr },
        { OfficeObject, F::Object, 92, Nobody, nullptr },
        { "image/x-emf", F::Metafile, 91, Pictured, drawing<1> },
        { "image/emf", F::Metafile, 91, Pictured, drawing<1> },
        { "image/x-wmf", F::WindowsMetafile, 90, Pictured, drawing<2> },
        { "image/wmf", F::WindowsMetafile, 90, Pictured, drawing<2> },
        { "image/svg+xml", F::Svg, 89, Pictured, drawing<0> },
        { "image/png", F::Png, 88, Pictured, pixels<0> },
        { "image/bmp", F::Bitmap, 85, Pictured, pixels<1> },
        { "image/jpeg", F::Jpeg, 80, Pictured, pixels<2> },
        { "image/gif", F::Gif, 70, Nobody, nullptr },
        { "application/x-qt-image", F::Image, 60, Pictured, nullptr },
        { EmbeddedFile, F::Object, 1, SlidesCopied, embeddedFile },
        { ObjectDescriptor, F::None, 0, SlidesCopied, objectDescriptor },
        { "application/vnd.openxmlformats-officedocument.presentationml.presentation", F::None, 0, SlidesCopied,
            [](const CopiedContent &copied) { return copied.package; } },
    };
    return all;
}

QString mimeTypeOf(const ClipboardFormat &format)
{
    const QLatin1String name(format.mimeType);
    return name.contains(QLatin1Char('/')) ? QString(name) : clipboardMimeType(name);
}

}
