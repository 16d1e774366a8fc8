#include "core/drawing/freeform_sites.h"

#include "core/drawing/geometry_2d.h"

namespace drawing {

void addFreeformConnectionSites(CustomGeometry2D &geometry)
{
    constexpr int Most = 100; // scribbles have thousands of points
    struct Place {
        AdjArgument x, y;
        double width, height;
    };
    std::vector<Place> places;
    for (const Path2D &path : geometry.definition().paths) {
        size_t at = 0;
        for (const Path2D::Command command : path.commands()) {
            at += size_t(Path2D::argumentCount(command));
            if (command != Path2D::Close && command != Path2D::ArcTo)
                places.push_back({ path.arguments()[at - 2], path.arguments()[at - 1], path.width(), path.height() });
        }
        if (!path.commands().empty() && path.commands().back() == Path2D::Close && !places.empty())
            places.pop_back(); // where it began
    }
    const size_t step = places.size() / Most + 1;
    for (size_t i = 0; i < places.size(); i += step) {
        const QByteArray number = QByteArray::number(int(i / step)), x = "connsiteX" + number, y = "connsiteY" + number;
        geometry.addGuide(x, GuideMulDiv, places[i].x, "w", std::max(places[i].width, 1.0));
        geometry.addGuide(y, GuideMulDiv, places[i].y, "h", std::max(places[i].height, 1.0));
        geometry.addConnectionSite(0.0, x, y);
    }
}

}
