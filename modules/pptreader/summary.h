#pragma once
// What a document says about itself, as compound files keep it: numbered properties in a stream of their own.
#include <QByteArray>

namespace opc {
class PackageWriter;
class Relationships;
}

namespace ppt {

/// Title, author and the like as a part of the package. Nothing for a stream without any.
void writeSummary(const QByteArray &summary, opc::PackageWriter &package, opc::Relationships &root);

}
