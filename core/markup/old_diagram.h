#pragma once
#include <QByteArray>
#include <QSizeF>
#include <QString>

namespace opc {
class Package;
}

namespace dml {

/// Organisation charts and other diagrams of old programs, which newer files keep in the old language of drawings: the same
/// as a tree of today's shapes. Null when the part has no such diagram. Size in EMU.
QByteArray oldDiagramShapes(const opc::Package &package, const QString &part, const QString &shapeId, const QSizeF &size);

}
