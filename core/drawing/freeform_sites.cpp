#include "core/drawing/freeform_sites.h"

namespace drawing {

void addConnectionSite(CustomGeometry2D &geometry, const AdjArgument &x, const AdjArgument &y, const QSizeF &box)
{
    const QByteArray number = QByteArray::number(int(geometry.definition().sites.size())), across = "connsiteX" + number, down = "connsiteY" + number;
    geometry.addGuide(across, GuideMulDiv, x, "w", std::max(box.width(), 1.0));
    geometry.addGuide(down, GuideMulDiv, y, "h", std::max(box.height(), 1.0));
    geometry.addConnectionSite(0.0, across, down);
}

void addFreeformConnectionSites(CustomGeometry2D &geometry)
{
    constexpr int Most = 100; // scribbles have thousands of points
    struct Place {
        AdjArgument x, y;
        QSizeF box;
    };
    std::vector<Place> places;
    for (const Path2D &path : geometry.definition().paths) {
        size_t at = 0;
        for (const Path2D::Command command : path.commands()) {
            at += size_t(Path2D::argumentCount(command));
            if (command != Path2D::Close && command != Path2D::ArcTo)
                places.push_back({ path.arguments()[at - 2], path.arguments()[at - 1], QSizeF(path.width(), path.height()) });
        }
        if (!path.commands().empty() && path.commands().back() == Path2D::Close && !places.empty())
            places.pop_back(); // where it began
    }
    const size_t step = places.size() / Most + 1;
    for (size_t i = 0; i < places.size(); i += step)
        addConnectionSite(geometry, places[i].x, places[i].y, places[i].box);
}

}
