#include "vyn/io/clipboard/object_formats.h"

#include "core/base/strings.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/texts.h"
#include "vyn/io/clipboard/clipboard_data.h"

#include <QMimeData>
#include <QMimeDatabase>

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
        if (entry.name == QLatin1String("mimetype"))
            return QMimeDatabase().mimeTypeForName(QString::fromLatin1(archive->read(entry, Longest)).trimmed()).preferredSuffix();
    }
    return {};
}

::EmbeddedFile objectIn(const QMimeData *data)
{
    if (contentKindOf(data) == SlidesCopied)
        return { QStringLiteral("Slides.pptx"), ownData(data, SlidesPackage) };
    const QString type = typeBeginningWith(data, OfficeObject);
    const QByteArray bytes = type.isEmpty() ? QByteArray() : data->data(type);
    const QString suffix = suffixOf(bytes);
    return suffix.isEmpty() ? ::EmbeddedFile() : ::EmbeddedFile { QStringLiteral("Object.") + suffix, bytes };
}

::EmbeddedFile linkIn(const QMimeData *data)
{
    const QStringList parts = QString::fromUtf8(ownData(data, SlideLink)).split(QLatin1Char('\n'));
    return { parts.value(0), {}, true, parts.value(1) };
}

QString objectTypeIn(const QMimeData *data)
{
    if (contentKindOf(data) == SlidesCopied)
        return toQString(zrt::kCachedTr("zav_zavcomm", "Qiv Presentation", "_zav_SN_VYN"));
    const QString name = typeBeginningWith(data, "application/x-openoffice-objectdescriptor-xml").section(QLatin1String("typename=\""), 1).section(QLatin1Char('"'), 0, 0);
    return name.isEmpty() ? QMimeDatabase().mimeTypeForFile(objectIn(data).name, QMimeDatabase::MatchExtension).comment() : name;
}

}
