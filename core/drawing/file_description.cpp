/*
 * Marks a shape whose description is just a file name, and recognises it later. The mark is an
 * extension element among the raw parts that holds a hash of the text, so it stops counting as
 * soon as the description changes, without having to be removed.
 */
#include "core/drawing/file_description.h"

#include "core/drawing/shape.h"
#include "core/paint/picture_formats.h"
#include "core/store/raw_parts.h"

#include <QCryptographicHash>
#include <QFileInfo>

#include <algorithm>

namespace drawing {

static const QString s_owner = QStringLiteral("spPr/extLst"), s_name = QStringLiteral("ext");

/// Holds for this text alone, whoever writes another one.
static QByteArray markOf(const QString &name)
{
    // The quotes are uneven on purpose: the text starts inside one attribute and ends inside
    // another, which describeByFile closes. The search uses the same bytes, so both must change
    // together.
    return "urn:vyn:file-name\" of=\"" + QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha1).toHex();
}

void describeByFile(AbstractShape *shape, const QString &name)
{
    shape->setDescription(name);
    zav::RawParts raw;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        // Looks for the mark without its hash, so that one made for an earlier name is dropped
        // too.
        if (part.owner != s_owner || part.name != s_name || !part.bytes->read().contains("urn:vyn:file-name"))
            raw.append(part);
    }
    raw.append({ s_owner, s_name, QString(),
        zbase::byteSource("<a:ext xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" uri=\"{4B1D6E0F-7A35-4C92-B8E4-1F0C9D2A6357}\"><v:name xmlns:v=\"" + markOf(name)
            + "\"/></a:ext>") });
    shape->setRawParts(raw);
}

bool isDescribedByFile(const AbstractShape &shape)
{
    const QString text = shape.description();
    const QByteArray ending = QFileInfo(text).suffix().toLatin1();
    if (!ending.isEmpty() && zpt::pictureFormat(ending)) // so other programs write it
        return true;
    const std::vector<zav::RawParts::Part> &parts = shape.rawParts().parts();
    return std::any_of(parts.begin(), parts.end(),
        [mark = markOf(text)](const zav::RawParts::Part &part) { return part.owner == s_owner && part.name == s_name && part.bytes->read().contains(mark); });
}

}
