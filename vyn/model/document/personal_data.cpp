/*
 * Reads and removes the mark among a document's raw parts that asks for saving without names, and
 * tells which built-in properties name people.
 */
#include "vyn/model/document/personal_data.h"

#include "core/runtime/document_properties.h"
#include "core/store/raw_parts.h"

#include <algorithm>

static const QString kOwner = QStringLiteral("attributes/presentation"), kSwitch = QStringLiteral("removePersonalInfoOnSave");

bool staysNameless(const zav::RawParts &document)
{
    const zav::RawParts::Part *part = document.find(kOwner, kSwitch);
    // A missing part reads as empty, which equals neither accepted text, so names are kept by
    // default.
    const QByteArray asked = part ? part->bytes->read() : QByteArray();
    return asked == "1" || asked == "true";
}

void keepNames(zav::RawParts &document)
{
    document.remove(kOwner, kSwitch);
}

bool isPersonalProperty(const QString &name)
{
    constexpr uint32_t personal[] = { PropAuthor, PropLastAuthor, PropManager, PropCompany };
    return std::any_of(std::begin(personal), std::end(personal),
        [&name](uint32_t id) { return name == QString::fromUtf16(documentPropertyName(id)); });
}
