/*
 * Finds the kept parts whose names end like a signature origin, to report or remove them.
 */
#include "vyn/model/document/signatures.h"

#include "core/store/raw_parts.h"

#include <algorithm>

static auto findSignature(const zav::RawParts &kept)
{
    return std::find_if(kept.parts().begin(), kept.parts().end(),
        [](const zav::RawParts::Part &part) { return part.name.endsWith(QLatin1String("/digital-signature/origin")); });
}

bool hasSignatures(const zav::RawParts &kept) { return findSignature(kept) != kept.parts().end(); }

void removeSignatures(zav::RawParts *kept)
{
    for (auto part = findSignature(*kept); part != kept->parts().end(); part = findSignature(*kept)) {
        // Copied because removal takes the part itself away; the search then starts anew.
        const QString owner = part->owner, name = part->name;
        kept->remove(owner, name);
    }
}
