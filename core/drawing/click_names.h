#pragma once
#include <QString>

namespace drawing {

class LinkFolder;

/// What an address that clicks open is called in a document: in one that may go back to others, people's files get a name that tells no folder. On this
/// computer, clicks on that go on leading there.
QString nameForClick(const QString &address, LinkFolder &places);
/// The same for one in markup that was kept as it came from another document. Relative ones led from there: in such a document they lead nowhere.
QString nameForKeptClick(const QString &address, LinkFolder &places);

}
