#pragma once
#include <QString>

namespace TxEmbeddedFonts {

/// Of the fonts that the document in use brought, one that has the character, whatever its name; empty without any.
QString lenderInUse(uint32_t character, bool bold, bool italic);

}
