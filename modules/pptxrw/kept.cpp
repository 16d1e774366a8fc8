#include "modules/pptxrw/kept.h"

#include <algorithm>

namespace pptxrw {

void keepAttributes(dml::ReadContext &c, std::initializer_list<const char *> names)
{
    const std::string_view element = c.xml.localName();
    const QString owner = QStringLiteral("attributes/") + QString::fromLatin1(element.data(), int(element.size()));
    for (const char *name : names) {
        if (c.xml.has(xml::nameCode(name)))
            c.raw->append({ owner, QString::fromLatin1(name), QString(),
                zbase::byteSource(c.xml.string(xml::nameCode(name)).toUtf8()) });
    }
}

void keepWhole(dml::ReadContext &c, const xml::Children &child, const char *place)
{
    const QByteArray alternate = child.alternate();
    if (alternate.isNull()) {
        dml::keepElement(c, place);
        return;
    }
    dml::keepMarkup(c, place, alternate, QStringLiteral("AlternateContent"));
    c.xml.skip();
}

void keepOtherParts(dml::ReadContext &c, const char *const *known, size_t count)
{
    if (!c.package)
        return;
    for (const opc::Relationship &way : c.package->relationships(c.part)) {
        const bool isKnown = std::any_of(known, known + count,
            [&way](const char *type) { return opc::Relationships::isType(way, type); });
        if (!isKnown && !c.xml.document().contains('"' + way.id.toUtf8() + '"'))
            dml::keepRelationship(*c.package, c.part, way.id, QStringLiteral("relationships"), *c.raw);
    }
}

}
