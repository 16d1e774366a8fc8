#pragma once
// Links in markup that was kept as it came.
#include "core/store/raw_parts.h"

namespace dml {

/// Other programs ask servers for whatever markup shows from there, unseen. Only links to click, films, objects and workbooks say where they lead, and wait
/// for people: these stay. What a link calls itself doesn't count, as those programs go by the markup that names it.
zav::RawParts withoutUnseenServers(const zav::RawParts &kept);
/// Whether markup at that place, such as "graphicData", does more with a link to a server than to wait for a click.
bool asksServer(const zav::RawParts &kept, const QString &place);
/// Whether what lies there can be loaded once people agree. Other programs call servers by more schemes.
bool isLoadable(const QString &address);

}
