/*
 * Gives a freeform its text box and its connection sites, both as guides that are fractions of the
 * width and height, so that they follow when the shape is resized. The text box comes from a grid
 * laid over the closed outlines, of which the largest rectangle inside is taken. The sites are the
 * end points of the path commands, thinned out when there are very many.
 */
#include "core/drawing/freeform_sites.h"

namespace drawing {

void addConnectionSite(CustomGeometry2D &geometry, const AdjArgument &x, const AdjArgument &y, const QSizeF &box)
{
    // The number of sites so far makes the guide names unique: the third site gets connsiteX2 and
    // connsiteY2. So it must be read before the site is added.
    const QByteArray number = QByteArray::number(int(geometry.definition().sites.size())), across = "connsiteX" + number, down = "connsiteY" + number;
    // x * w / box width: 50 in a box of 200 lies at a quarter of the shape. At least 1 is taken,
    // as a straight upright line has no width to divide by.
    geometry.addGuide(across, GuideMulDiv, x, "w", std::max(box.width(), 1.0));
    geometry.addGuide(down, GuideMulDiv, y, "h", std::max(box.height(), 1.0));
    geometry.addConnectionSite(0.0, across, down);
}

/// The largest rectangle that lies within the closed outlines. Light letters couldn't be seen beside them.
static void placeWords(CustomGeometry2D &geometry)
{
    constexpr int Steps = 24;
    constexpr double Side = 2400, Edge = 10;
    std::vector<QPolygonF> outlines;
    for (const PainterPathItem &item : geometry.buildPaths({ Side, Side })) {
        for (const QPolygonF &outline : item.path.toSubpathPolygons()) {
            if (outline.isClosed())
                outlines.push_back(outline);
        }
    }
    // The outermost grid lines are moved from 0 and 2400 to 10 and 2390, off the outline of a
    // shape that fills its box.
    const auto at = [&](int step) { return qBound(Edge, step * Side / Steps, Side - Edge); };
    bool corners[Steps + 1][Steps + 1];
    for (int row = 0; row <= Steps; ++row) {
        const double y = at(row);
        std::vector<double> crossed; // coasts on maps have thousands of points
        for (const QPolygonF &outline : outlines) {
            for (int i = 1; i < outline.size(); ++i) {
                const QPointF from = outline[i - 1], way = outline[i] - from;
                // An edge counts when its ends lie on different sides of y. So level edges drop
                // out, which would divide by zero below, and a corner passed through counts once.
                if ((from.y() > y) != (outline[i].y() > y))
                    crossed.push_back(from.x() + (y - from.y()) * way.x() / way.y());
            }
        }
        for (int column = 0; column <= Steps; ++column)
            corners[row][column] = std::count_if(crossed.begin(), crossed.end(), [x = at(column)](double each) { return each < x; }) % 2;
    }
    QRect best;
    for (int top = 0; top < Steps; ++top) {
        bool free[Steps + 1];
        std::copy(std::begin(corners[top]), std::end(corners[top]), free);
        for (int bottom = top + 1; bottom <= Steps; ++bottom) {
            for (int column = 0, first = 0; column <= Steps; ++column) {
                // A column stays free while its corners are inside in all rows from top to bottom;
                // first is where the present run of free columns began. With columns 3 to 7 free,
                // the place at 7 starts at 3 and is 4 wide. A column that isn't free gives a width
                // of -1, which never wins.
                free[column] = free[column] && corners[bottom][column];
                first = free[column] ? first : column + 1;
                const QRect place(first, top, column - first, bottom - top);
                if (place.width() * place.height() > best.width() * best.height())
                    best = place;
            }
        }
    }
    if (best.isEmpty() || best == QRect(0, 0, Steps, Steps))
        return;
    const auto guide = [&geometry](const QByteArray &name, int step, const char *whole) {
        geometry.addGuide(name, GuideMulDiv, step, whole, Steps);
        return AdjArgument(name);
    };
    TextBoxRect place;
    place.setLeft(guide("textLeft", best.x(), "w"));
    place.setTop(guide("textTop", best.y(), "h"));
    // x plus width, since QRect::right() would be one step short.
    place.setRight(guide("textRight", best.x() + best.width(), "w"));
    place.setBottom(guide("textBottom", best.y() + best.height(), "h"));
    geometry.setTextBox(place);
}

void finishFreeform(CustomGeometry2D &geometry)
{
    placeWords(geometry);
    constexpr int Most = 100; // scribbles have thousands of points
    struct Place {
        AdjArgument x, y;
        QSizeF box;
    };
    std::vector<Place> places;
    for (const Path2D &path : geometry.definition().paths) {
        size_t at = 0;
        for (const Path2D::Command command : path.commands()) {
            // After a command, at stands behind its arguments, so the last two are its end point.
            // After a move and a cubic curve it is 8, and the point is in 6 and 7.
            at += size_t(Path2D::argumentCount(command));
            if (command != Path2D::Close && command != Path2D::ArcTo)
                places.push_back({ path.arguments()[at - 2], path.arguments()[at - 1], QSizeF(path.width(), path.height()) });
        }
        if (!path.commands().empty() && path.commands().back() == Path2D::Close && !places.empty())
            places.pop_back(); // where it began
    }
    // 250 points give a step of 3 and 84 sites. Below 100 each point is kept, and there are never
    // more than 100 sites.
    const size_t step = places.size() / Most + 1;
    for (size_t i = 0; i < places.size(); i += step)
        addConnectionSite(geometry, places[i].x, places[i].y, places[i].box);
}

}
