#pragma once
#include <cstdint>
#include <memory>
#include <optional>

#include <QByteArray>
#include <QString>

namespace opc {
class Package;
}

/// Where a slide, layout, master or notes page was read from. It is written back under the same name, and byte for byte
/// as long as it is what was read.
struct PageOrigin {
    std::shared_ptr<const opc::Package> package;
    QString part;
    uint32_t id = 0; ///< in the file's list of slides, masters or layouts; 0 for pages without one
    QByteArray digest; ///< of the page's contents as they were read; empty: it is always written anew
    bool holdsMore = false; ///< than was read of it
    mutable std::optional<bool> isReadable {}; ///< by all programs; known once it was saved
};
