/*
 * Turns clipboard data into embedded files, links and names for people. Copied slides are known by
 * their descriptor and come first; otherwise a document of another program counts if its package
 * names a MIME type with a known suffix. The version for a receiving presentation starts from that
 * same file and may have its slides rewritten.
 */
#include "vyn/io/clipboard/object_formats.h"

#include "core/base/file_endings.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/texts.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/unpacked_copy.h"

#include <QMimeData>
#include <QMimeDatabase>
#include <QtEndian>

using zbase::tv_stdptr;

namespace vynMimeData {

static QString typeBeginningWith(const QMimeData *data, const char *begin)
{
    for (const QString &type : data ? data->formats() : QStringList()) {
        if (type.startsWith(QLatin1String(begin)))
            return type;
    }
    return {};
}

/// Documents of an office suite tell their kind in their first entry.
static QString suffixOf(const QByteArray &document)
{
    constexpr int Longest = 200;
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::memory(document));
    for (const opc::ZipEntry &entry : archive ? archive->entries() : std::vector<opc::ZipEntry>()) {
        // An entry that says application/vnd.oasis.opendocument.spreadsheet gives ods. An unknown
        // type has no suffix, and objectIn then reports no file at all.
        if (entry.name == QLatin1String("mimetype"))
            return QMimeDatabase().mimeTypeForName(QString::fromLatin1(archive->read(entry, Longest)).trimmed()).preferredSuffix();
    }
    return {};
}

::EmbeddedFile objectIn(const QMimeData *data)
{
    if (readDataDescriptorFromMime(data) == SlidesCopied)
        return { QStringLiteral("Slides.pptx"), ownData(data, SlidesPackage) };
    const QString type = typeBeginningWith(data, OfficeObject);
    const QByteArray bytes = type.isEmpty() ? QByteArray() : data->data(type);
    const QString suffix = suffixOf(bytes);
    return suffix.isEmpty() ? ::EmbeddedFile() : ::EmbeddedFile { QStringLiteral("Object.") + suffix, bytes };
}

::EmbeddedFile objectIn(const QMimeData *data, IPresentation *receiver)
{
    ::EmbeddedFile file = objectIn(data);
    const WholeLinks::Source source = sourceOfLinks(data, receiver);
    tv_stdptr<IKDrawingDataMgr> there;
    // Without a data manager there is no picture store to ask, so the second half isn't reached
    // and the file stays as it is.
    const bool mayGoBack = SUCCEEDED(receiver->getDrawingDataManager(there.put())) && drawing::linkFolderOf(there->pictureStore()).mayGoBack();
    if (!mayGoBack || !source.isOther || source.isSame || readDataDescriptorFromMime(data) != SlidesCopied)
        return file;
    file.bytes = slidesForOthers(file.bytes, source);
    // Empty bytes mean no file, not the slides as they were copied: those hold what
    // slidesForOthers was to leave out.
    return file.bytes.isEmpty() ? ::EmbeddedFile() : file;
}

::EmbeddedFile linkIn(const QMimeData *data)
{
    constexpr int SourcePlace = 48;
    const QByteArray descriptor = ownData(data, SlideLinkDescriptor);
    // The field takes the four bytes from 48 on, so a descriptor of less than 52 bytes has none.
    // An offset of 0 stands for no source.
    const quint32 offset = descriptor.size() < SourcePlace + 4 ? 0 : qFromLittleEndian<quint32>(descriptor.constData() + SourcePlace);
    if (!offset || offset >= quint32(descriptor.size()))
        return {};
    // The two zero bytes end the text even where the descriptor stops without a terminator.
    const QString source = QString::fromUtf16(reinterpret_cast<const char16_t *>(descriptor.mid(int(offset)).append(2, 0).constData()));
    // The last mark divides, as file names may hold others: "a!b.pptx!256" gives the file a!b.pptx
    // and the place 256.
    const int end = source.lastIndexOf(QLatin1Char('!'));
    return end < 0 ? ::EmbeddedFile() : ::EmbeddedFile { source.left(end), {}, true, source.mid(end + 1) };
}

QString objectTypeIn(const QMimeData *data)
{
    if (readDataDescriptorFromMime(data) == SlidesCopied)
        return NamedText("Qiv Presentation").text();
    const QString name = typeBeginningWith(data, "application/x-openoffice-objectdescriptor-xml").section(QLatin1String("typename=\""), 1).section(QLatin1Char('"'), 0, 0);
    return name.isEmpty() ? kindByName(objectIn(data).name).comment() : name;
}

}
