#pragma once
// What a document says about itself, as compound files keep it: numbered properties in streams of their own.
#include <QByteArray>
#include <QString>

#include <vector>

namespace opc {
class PackageWriter;
class Relationships;
}

namespace ppt {

struct LinkTarget {
    QString address, place;
};

/// Where the links of the document lead, in the order of their records.
std::vector<LinkTarget> linkTargets(const QByteArray &more);

/// Title, author and the like as parts of the package. `more`: company and manager, and what people called themselves.
/// Nothing for streams without any.
void writeSummary(const QByteArray &summary, const QByteArray &more, opc::PackageWriter &package, opc::Relationships &root);

}
