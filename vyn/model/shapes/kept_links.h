#pragma once
// Markup that was kept as it came leads to files, too: charts and diagrams show pictures from it, and shapes that have several forms are written
// back with their films and objects. So do styles of tables.
#include "core/store/raw_parts.h"

#include <functional>

namespace drawing {
class AbstractShape;
class LinkFolder;
}

struct KeptLinks {
    std::function<QString(const QString &)> change; ///< answers what takes the place of a link
    std::function<bool(const zav::RawParts::Part &)> isMeant; ///< of those that no click follows
    bool losesServers = false; ///< nobody sees these links here, but other programs ask there for what they show
    std::function<QString(const QString &)> changeClick {}; ///< the same for all that clicks follow; null: they stay

    /// For what is copied from one document to another; both outlive this.
    static KeptLinks between(const drawing::LinkFolder &from, drawing::LinkFolder &to);

    /// False when nothing changed.
    bool changeIn(zav::RawParts &kept) const;
    /// Also in its chart.
    void changeIn(drawing::AbstractShape *shape) const;
};
