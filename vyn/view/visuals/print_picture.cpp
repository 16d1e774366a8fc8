/*
 * Digs the picture meant for paper out of an embedded object: it walks the shape's raw parts,
 * opens the object's compound file and decodes one stream.
 */
#include "vyn/view/visuals/print_picture.h"

#include "core/base/compound_file.h"
#include "core/base/memory.h"
#include "core/drawing/shape.h"
#include "core/store/raw_parts.h"

std::unique_ptr<zpt::VariantImage> printPictureOf(const drawing::AbstractShape *shape)
{
    if (!shape->isOleObjectShape())
        return nullptr;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        // The first object part with bytes decides; later parts are not tried, even if its picture
        // is missing or unreadable.
        if (!part.contentType.endsWith(QLatin1String(".oleObject")) || !part.bytes)
            continue;
        const QByteArray file = part.bytes->read();
        // Objects in other formats give a null root and thus no picture.
        const auto root = isCompoundFile(file) ? readCompoundFile(file) : nullptr;
        // The other kind of picture belongs to programs that paint by themselves.
        const auto stream = root && !root->find(QLatin1String(kOtherPrintPicture)) ? root->find(QLatin1String(kPrintPicture)) : nullptr;
        const auto picture = stream && stream->data ? zpt::VariantImage::fromRawData(gblBytes(stream->data.get())) : zpt::VariantImage();
        return picture.isNull() ? nullptr : std::make_unique<zpt::VariantImage>(picture);
    }
    return nullptr;
}
