#pragma once
// A package as one XML text, for tools that know no archives.
#include <QByteArray>

class QIODevice;

namespace opc {

class Package;

/// The same as an archive; empty when the text is something else.
QByteArray archiveOf(const QByteArray &flat);
bool writeFlat(const Package &package, QIODevice *device);

}
