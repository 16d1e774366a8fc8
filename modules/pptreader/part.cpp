#include "modules/pptreader/part.h"

namespace ppt {

const char *const kSchemeNames[8] = { "bg1", "tx1", "bg2", "tx2", "accent1", "accent2", "hlink", "folHlink" };

Part::Part(Conversion &conversion, const QString &name, const ColorScheme &colors)
    : all(conversion)
    , deck(conversion.deck)
    , name(name)
    , colors(colors)
{
}

QString Part::relate(const char *type, const QString &target, bool external)
{
    const QString fullType =
        QLatin1String("http://schemas.openxmlformats.org/officeDocument/2006/relationships/") + QLatin1String(type);
    for (const opc::Relationship &known : m_relationships) {
        if (known.type == fullType && known.target == target && known.external == external)
            return known.id;
    }
    m_relationships.append({ m_relationships.freeId(), fullType, target, external });
    return (m_relationships.end() - 1)->id;
}

QString Part::relatePicture(int number)
{
    if (!all.pictures.contains(number)) {
        const Picture picture = deck.picture(number);
        const QString part = QStringLiteral("ppt/media/image%1.%2").arg(number).arg(QLatin1String(picture.extension));
        if (*picture.extension)
            all.package.add(part, QLatin1String(picture.contentType), picture.bytes);
        all.pictures.insert(number, *picture.extension ? part : QString());
    }
    const QString part = all.pictures.value(number);
    return part.isEmpty() ? QString() : relate("image", part);
}

QString Part::relatePicture(const QByteArray &bytes, const char *extension, const char *contentType)
{
    const QString part = all.package.freeName(QStringLiteral("ppt/media/pattern%1.") + QLatin1String(extension));
    all.package.add(part, QLatin1String(contentType), bytes);
    return relate("image", part);
}

void Part::finish(const char *contentType)
{
    all.package.add(name,
        QLatin1String("application/vnd.openxmlformats-officedocument.") + QLatin1String(contentType)
            + QLatin1String("+xml"),
        w.finish());
    all.package.setRelationships(name, m_relationships);
}

void Part::writeTextColor(uint32_t color)
{
    const uint32_t index = color >> 24;
    if (index < 8) {
        w.empty("a:schemeClr").attribute("val", kSchemeNames[index]);
    } else {
        const QRgb rgb = qRgb(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
        w.empty("a:srgbClr").attribute("val", QByteArray::number(rgb & 0xFFFFFF, 16).rightJustified(6, '0').toUpper());
    }
}

}
