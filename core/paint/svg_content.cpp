#include "core/paint/svg_content.h"

#include "core/paint/variant_image.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace zpt {

/// Another SVG inside could name files in its turn, so only pixels count.
static bool isOwnPicture(const QString &address)
{
    const int data = address.indexOf(QLatin1String("base64,"));
    if (!address.startsWith(QLatin1String("data:")) || data < 0)
        return false;
    const auto bytes = QByteArray::fromBase64(address.midRef(data + 7).toLatin1());
    const VariantImage picture = VariantImage::fromRawData(bytes);
    return picture.isRaster() && !picture.isNull();
}

static bool staysInside(const QXmlStreamAttribute &attribute)
{
    const QStringRef name = attribute.qualifiedName();
    if (name != QLatin1String("href") && !name.endsWith(QLatin1String(":href")))
        return true;
    const QString address = attribute.value().trimmed().toString();
    return address.startsWith(QLatin1Char('#')) || isOwnPicture(address);
}

/// What only tells how others look. The renderer doesn't know these, and would paint what is in them.
static bool isOnlyForOthers(const QXmlStreamReader &element)
{
    static const QStringList names { QStringLiteral("clipPath"), QStringLiteral("mask"), QStringLiteral("pattern"), QStringLiteral("marker") };
    return names.contains(element.qualifiedName().toString().section(QLatin1Char(':'), -1));
}

QByteArray selfContainedSvg(const QByteArray &svg)
{
    // Reading and writing it anew resolves entities, and leaves no way to hide an address from us that the renderer sees.
    QXmlStreamReader in(svg);
    in.setNamespaceProcessing(false);
    QByteArray result;
    QXmlStreamWriter out(&result);
    while (!in.atEnd()) {
        switch (in.readNext()) {
        case QXmlStreamReader::StartElement:
            if (isOnlyForOthers(in)) {
                in.skipCurrentElement();
                break;
            }
            out.writeStartElement(in.qualifiedName().toString());
            for (const QXmlStreamAttribute &attribute : in.attributes()) {
                if (staysInside(attribute))
                    out.writeAttribute(attribute.qualifiedName().toString(), attribute.value().toString());
            }
            break;
        case QXmlStreamReader::EndElement:
            out.writeEndElement();
            break;
        case QXmlStreamReader::Characters:
            out.writeCharacters(in.text().toString());
            break;
        default: // instructions may name style sheets
            break;
        }
    }
    return in.hasError() ? QByteArray() : result;
}

}
