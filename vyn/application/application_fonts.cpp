/*
 * A family counts as installed when TxFonts finds a name for it.
 */
#include "core/text/fonts.h"
#include "vyn/application/application.h"

bool KVApplication::isInstalledFont(const WCHAR *family)
{
    return !TxFonts::installedFamily(toQString(family)).isEmpty();
}
