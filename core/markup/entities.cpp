/*
 * Decodes markup through xml::Reader and gives a null string for declared entities or too many
 * attributes.
 */
#include "core/markup/entities.h"

#include "core/base/attribute_count.h"
#include "core/markup/xml_reader.h"

QString xml::withoutEntities(const QByteArray &markup)
{
    const Reader reader(markup);
    const QByteArray &document = reader.document();
    return document.contains("<!ENTITY") || !hasFewAttributes(document) ? QString() : QString::fromUtf8(document);
}
