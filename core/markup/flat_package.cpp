/*
 * Converts between an archive of parts and one flat XML file that holds the same parts.
 * archiveOf() walks the part elements, takes the bytes of each from contentOf() and has
 * PackageWriter build the archive in memory. writeFlat() goes the other way: parts that rootOf()
 * can extract stand inline as XML, the others as Base64.
 */
#include "core/markup/flat_package.h"

#include "core/markup/package.h"
#include "core/markup/xml_reader.h"

#include <QBuffer>
#include <QXmlStreamReader>

using namespace xml::literals;

namespace opc {

static const char kDeclaration[] = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";

// The reader must stand on a part. Without either form the content is empty; of several, the last
// one counts.
static QByteArray contentOf(xml::Reader &part)
{
    QByteArray content;
    for (xml::Children form(part); form.next();) {
        if (part.name() == "binaryData"_x) {
            content = QByteArray::fromBase64(part.text().toLatin1());
        } else if (part.name() == "xmlData"_x) {
            // The flat form holds the bare root, so the declaration is put back in front.
            for (xml::Children root(part); root.next();)
                content = kDeclaration + part.fragment();
        }
    }
    return content;
}

QByteArray archiveOf(const QByteArray &flat)
{
    xml::Reader reader(flat);
    if (!reader.readRoot() || reader.name() != "package"_x)
        return {};
    QBuffer archive;
    archive.open(QIODevice::WriteOnly);
    PackageWriter package(&archive);
    for (xml::Children part(reader); part.next();) {
        // mid(1) drops the leading slash: "/ppt/a.xml" becomes "ppt/a.xml". A missing name, or "/"
        // alone, ends up empty and the part is skipped.
        const QString name = reader.string(xml::Ns::Other, "name"_x).mid(1),
                      type = reader.string(xml::Ns::Other, "contentType"_x);
        if (reader.name() == "part"_x && !name.isEmpty())
            package.add(name, type, contentOf(reader));
    }
    // finish() comes first, as the archive isn't complete before it.
    return package.finish() ? archive.data() : QByteArray();
}

/// Without the declaration and what else may stand before the root. Empty where others couldn't read the whole file for it.
static QByteArray rootOf(const QByteArray &markup)
{
    xml::Reader reader(markup);
    const QByteArray root = reader.readRoot() ? reader.fragment() : QByteArray();
    QXmlStreamReader others(root);
    // Reads to the end just to meet errors. On one, the empty result makes writeFlat() store the
    // part as Base64, so the flat file stays readable.
    while (!others.atEnd())
        others.readNext();
    return others.hasError() ? QByteArray() : root;
}

bool writeFlat(const Package &package, QIODevice *device)
{
    constexpr int LineLength = 76;
    // A short write counts as failure. From then on isGood stays false and nothing more is
    // written.
    const auto write = [device](const QByteArray &bytes) { return device->write(bytes) == bytes.size(); };
    bool isGood = write(QByteArray(kDeclaration)
        + "<?mso-application progid=\"PowerPoint.Show\"?>\n"
          "<pkg:package xmlns:pkg=\"http://schemas.microsoft.com/office/2006/xmlPackage\">");
    for (const QString &name : package.namesWithLists()) {
        const QString type = package.contentType(name);
        // Left out because the types stand with the parts, in pkg:contentType.
        if (name == QLatin1String("[Content_Types].xml"))
            continue;
        const QByteArray content = package.read(name);
        const QByteArray root = type.endsWith(QLatin1String("xml")) ? rootOf(content) : QByteArray();
        isGood = isGood
            && write("<pkg:part pkg:name=\"/" + name.toHtmlEscaped().toUtf8() + "\" pkg:contentType=\"" + type.toHtmlEscaped().toUtf8()
                + (root.isEmpty() ? "\" pkg:compression=\"store\"><pkg:binaryData>" : "\"><pkg:xmlData>"));
        if (root.isEmpty()) {
            const QByteArray text = content.toBase64();
            // 100 bytes give 136 letters, written as lines of 76 and 60.
            for (int at = 0; at < text.size() && isGood; at += LineLength)
                isGood = write(text.mid(at, LineLength) + '\n');
        } else {
            isGood = isGood && write(root);
        }
        // Chosen by the same test as the opening tags, so that they match.
        isGood = isGood && write(root.isEmpty() ? "</pkg:binaryData></pkg:part>" : "</pkg:xmlData></pkg:part>");
    }
    return isGood && write("</pkg:package>");
}

}
