/*
 * Adds up the rights of the entries that name the reader or everybody.
 */
#include "vyn/application/services/permission_information.h"

unsigned grantedRights(IKPermissionInformation *information, QDateTime *expiry)
{
    unsigned rights = 0;
    const QString user = information->userName();
    for (const PermissionEntry &entry : information->entries()) {
        const bool isOwn = entry.user == user, isForAll = entry.user == QLatin1String("ANYONE");
        if (isOwn || isForAll)
            rights |= entry.rights;
        if (isOwn && !isForAll && entry.expiry.isValid() && expiry)
            *expiry = entry.expiry;
    }
    // The one bit of full control is enough: View with FullControl is 0x41 and comes back as 0xFF.
    return rights & PermissionEntry::FullControl ? 0xFF : rights;
}
