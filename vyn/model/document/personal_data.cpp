#include "vyn/model/document/personal_data.h"

#include "core/runtime/document_properties.h"
#include "core/store/raw_parts.h"

#include <algorithm>

bool staysNameless(const zav::RawParts &document)
{
    const zav::RawParts::Part *part = document.find(QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"));
    const QByteArray asked = part ? part->bytes->read() : QByteArray();
    return asked == "1" || asked == "true";
}

bool isPersonalProperty(const QString &name)
{
    constexpr uint32_t personal[] = { PropAuthor, PropLastAuthor, PropManager, PropCompany };
    return std::any_of(std::begin(personal), std::end(personal),
        [&name](uint32_t id) { return name == QString::fromUtf16(documentPropertyName(id)); });
}
