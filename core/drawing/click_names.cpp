/*
 * Chooses the name under which a click keeps its address, drawing a new one from the link folder
 * where needed.
 */
#include "core/drawing/click_names.h"

#include "core/base/link_address.h"
#include "core/drawing/link_folder.h"

QString drawing::nameForClick(const QString &address, LinkFolder &places)
{
    if (leadsOut(address) || !places.tellsPlace(address)) // mails and calls name no file
        return address;
    const QString name = places.drawName(address);
    // Ties the address to the drawn name, so this has to follow drawName.
    places.moveLink(nameOfClick(name), address);
    return name;
}

QString drawing::nameForKeptClick(const QString &address, LinkFolder &places)
{
    const bool namesFolder = isRelativeLink(address) && address.contains(QLatin1Char('/')) && !address.startsWith(QLatin1Char('#')) && !meansSite(address);
    // A name already drawn isn't drawn afresh here.
    return namesFolder && places.mayGoBack() && !isDrawnName(address) ? places.drawName(address) : nameForClick(address, places);
}
