/*
 * Makes the bytes that other programs get out of a copied package, one small function for each
 * kind of format. The table at the end ties every format name to its priority for pasting, to the
 * contents that offer it and to the function that makes its bytes, which is null where nothing is
 * made here. Pixel formats share the picture that is painted once and kept, while drawings are
 * made anew from the package at each call. The object, its descriptor and the link bear the same
 * class id.
 */
#include "vyn/io/clipboard/clipboard_formats.h"

#include "core/base/block_bytes.h"
#include "core/base/compound_file.h"
#include "core/base/little_endian.h"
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
    // A null image stands for not painted yet, so a painting that gives nothing is tried again at
    // the next call.
    if (m_picture.isNull())
        m_picture = renderClipboardSlidesPackage(package, links, !isPage());
    return m_picture;
}

namespace {

const CLSID PresentationClass = guidFromText("CF4F55F4-8F87-4D47-80BB-5808164BB3F8");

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

template <int format> QByteArray pixels(const CopiedContent &copied)
{
    constexpr const char *names[] = { "png", "bmp", "jpeg", "tiff" };
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    // A picture that can't be written gives empty bytes, not half a file.
    return zpt::VariantImage::fromImage(copied.picture()).save(&file, names[format]) ? file.data() : QByteArray();
}

template <int format> QByteArray drawing(const CopiedContent &copied)
{
    constexpr const char *names[] = { "svg", "emf", "wmf" };
    return drawCopied(copied.package, copied.links, !copied.isPage(), names[format]);
}

}

// The fixed part takes 4 + 16 + 8 * 4 = 52 bytes, which is NameOffset. A name of 16 characters
// without a source ends at 52 + 32 = 84, and its closing zero makes 86 bytes in all. Whoever adds
// a value must move NameOffset with it.
QByteArray objectDescriptor(const QString &source)
{
    constexpr quint32 NameOffset = 52, Content = 1, Status = 0x20;
    const QString name = NamedText("Qiv Presentation").text();
    // Without a source the end of the name stands for it.
    const quint32 end = NameOffset + quint32(name.size()) * 2, sourceOffset = source.isEmpty() ? end : end + 2;
    QByteArray bytes;
    appendLittle(bytes, sourceOffset + quint32(source.size()) * 2 + 2);
    bytes.append(reinterpret_cast<const char *>(&PresentationClass), sizeof PresentationClass);
    for (const quint32 value : { Content, 0u, 0u, 0u, 0u, Status, NameOffset, sourceOffset })
        appendLittle(bytes, value);
    for (const QChar character : name + QChar(0) + (source.isEmpty() ? QString() : source + QChar(0)))
        appendLittle(bytes, character.unicode());
    return bytes;
}

QByteArray linkSource(const QString &file, const QString &item)
{
    // Two names in one: that of the file, and that of the item in it. Each stands in single bytes, the file's in UTF-16, too.
    constexpr char Composite[] = "00000309-0000-0000-C000-000000000046", File[] = "00000303-0000-0000-C000-000000000046",
                   Item[] = "00000304-0000-0000-C000-000000000046";
    constexpr quint16 NoServer = 0xFFFF, Version = 0xDEAD, UnicodeName = 3;
    QByteArray bytes;
    const auto addClass = [&](const CLSID &id) { bytes.append(reinterpret_cast<const char *>(&id), sizeof id); };
    const auto addText = [&](const QByteArray &text) {
        // The length counts the closing zero, which QByteArray keeps behind its data; so one byte
        // more than size() is read.
        appendLittle(bytes, quint32(text.size() + 1));
        bytes.append(text.constData(), text.size() + 1);
    };
    addClass(guidFromText(Composite));
    appendLittle(bytes, quint32(2));
    addClass(guidFromText(File));
    appendLittle(bytes, quint16(0));
    addText(file.toLatin1());
    appendLittle(bytes, NoServer);
    appendLittle(bytes, Version);
    bytes.append(QByteArray(20, 0));
    // The first length covers the second one and the key as well, 4 + 2 bytes. For a name of 5
    // characters they are 16 and 10. This copy in UTF-16 keeps the letters that toLatin1 loses.
    appendLittle(bytes, quint32(file.size() * 2 + 6));
    appendLittle(bytes, quint32(file.size() * 2));
    appendLittle(bytes, UnicodeName);
    for (const QChar character : file)
        appendLittle(bytes, character.unicode());
    addClass(guidFromText(Item));
    addText("!");
    addText(item.toLatin1());
    addClass(PresentationClass);
    return bytes;
}

const std::vector<ClipboardFormat> &clipboardFormats()
{
    using F = PasteFormatKind;
    // Cells offer the office names PNG and JPG but not image/png, image/bmp or image/jpeg, which
    // need Painted.
    constexpr int Pictured = SlidesCopied | ShapesCopied | CellsCopied, Nobody = 0;
    constexpr int Painted = SlidesCopied | ShapesCopied; // spreadsheets prefer pixels to cells that they could take
    static const std::vector<ClipboardFormat> all {
        { "text/html", F::Html, 96, Nobody, nullptr },
        { "text/rtf", F::Html, 96, Nobody, nullptr },
        { "application/rtf", F::Html, 96, Nobody, nullptr },
        { "text/richtext", F::Html, 96, Nobody, nullptr },
        { "Rich Text Format", F::Html, 96, Nobody, nullptr },
        { "text/plain", F::Text, 95, Nobody, nullptr },
        { OfficeObject, F::Object, 92, Nobody, nullptr },
        { "CF_ENHMETAFILE", F::Metafile, 91, Pictured, drawing<1> },
        { "image/x-emf", F::Metafile, 91, Pictured, drawing<1> },
        { "image/emf", F::Metafile, 91, Pictured, drawing<1> },
        { "CF_METAFILEPICT", F::WindowsMetafile, 90, Pictured, drawing<2> },
        { "image/x-wmf", F::WindowsMetafile, 90, Pictured, drawing<2> },
        { "image/wmf", F::WindowsMetafile, 90, Pictured, drawing<2> },
        { "image/svg+xml", F::Svg, 89, Pictured, drawing<0> },
        { "image/png", F::Png, 88, Painted, pixels<0> },
        { "PNG", F::Png, 88, Pictured, pixels<0> },
        { "image/bmp", F::Bitmap, 85, Painted, pixels<1> },
        { "image/jpeg", F::Jpeg, 80, Painted, pixels<2> },
        { "JPG", F::Jpeg, 80, Pictured, pixels<2> },
        { "JFIF", F::Jpeg, 80, Nobody, nullptr },
        { "image/gif", F::Gif, 70, Nobody, nullptr },
        { "GIF", F::Gif, 70, Nobody, nullptr },
        { "application/x-qt-image", F::Image, 60, Painted, nullptr },
        { "image/tiff", F::None, 0, CellsCopied, pixels<3> }, // for picture editors; no spreadsheet takes it
        { EmbeddedFile, F::Object, 1, SlidesCopied, embeddedFile },
        { ObjectDescriptor, F::None, 0, SlidesCopied, [](const CopiedContent &) { return objectDescriptor({}); } },
        { "application/vnd.openxmlformats-officedocument.presentationml.presentation", F::None, 0, SlidesCopied,
            [](const CopiedContent &copied) { return copied.package; } },
    };
    return all;
}

}
