/*
 * Runs straight, elbow and curved connectors between sites of shapes and lays them out anew when
 * those shapes move or change form. layOut makes each docked end a point, a direction and a box in
 * the coordinates of the connector's parent; route finds the corners between them, and lay turns
 * these into place, turn, flips and adjusts. While a shape changes form, a keeper holds its former
 * sites on the page, then renumbers the docked ends before they are laid out. KConnectRouter2 does
 * the routing in twips; its Arrange must come before its points are read or converted.
 */
#include "core/drawing/connector.h"

#include "core/base/file_units.h"
#include "core/base/units.h"
#include "core/drawing/freeform_sites.h"
#include "core/drawing/known_shapes.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"

#include <QLineF>
#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <unordered_set>
#include <utility>

using namespace drawing;

namespace {

constexpr double Stub = 228600; // EMU that an elbow connector keeps from the shapes at its ends
// The least side of a box that bends are measured by. formOf and keepReach divide by such sides,
// so they must not be 0.
constexpr double LeastSide = 1270; // EMU

// A tie goes to the vertical axis, so (5, 5) is down, and so is a vector of no length.
KOPLDirection directionOf(const QPointF &vector)
{
    if (std::fabs(vector.x()) > std::fabs(vector.y()))
        return vector.x() < 0 ? DirectionLeft : DirectionRight;
    return vector.y() < 0 ? DirectionUp : DirectionDown;
}

/// One end as the connector's own surroundings see it. The box is that of the docked shape, null for a free end.
struct End {
    QPointF point;
    KOPLDirection direction = DirectionRight;
    QRectF box;
};

Geometry2D formOf(const AbstractShape &shape)
{
    return shape.hasGeometry2D() ? shape.geometry2D() : Geometry2D(shape.geometryType());
}

/// In the shape's own box. A stretched group leaves corners their form, so that they lie elsewhere in it.
QVector<ConnectionSite> sitesOf(const AbstractShape &shape)
{
    // The form gives its sites for the size as seen, and they are scaled to the own size: with
    // widths of 200 and 100, x = 50 becomes 25.
    const QSizeF own = placeOf(shape).size(), seen = seenPlace(shape).size();
    QVector<ConnectionSite> sites = formOf(shape).connectionSites(seen);
    if (own != seen && !seen.isEmpty()) {
        for (ConnectionSite &site : sites)
            site.point = { site.point.x() * own.width() / seen.width(), site.point.y() * own.height() / seen.height() };
    }
    return sites;
}

ConnectionSite siteOf(const AbstractShape &shape, int index)
{
    const QSizeF size = placeOf(shape).size();
    const Geometry2D geometry = formOf(shape);
    const QVector<ConnectionSite> sites = sitesOf(shape);
    // Any other index gives the middle of the shape with angle 0, so that the connector still has
    // a point to run to.
    if (index >= 0 && index < sites.size()) {
        ConnectionSite site = sites[index];
        // Those of freeforms tell no direction.
        if (geometry.type() == ShapeCustom && std::all_of(sites.begin(), sites.end(), [](const ConnectionSite &other) { return other.angle.degree() == 0; })) {
            // The place relative to the middle tells the side: the middle of the upper edge gives
            // (0, -0.5) and so 270 degrees, up. Corners tie and go left or right.
            const double x = (site.point.x() / size.width()) - 0.5, y = (site.point.y() / size.height()) - 0.5;
            site.angle.setDegree(std::fabs(x) < std::fabs(y) ? (y < 0 ? 270 : 90) : (x < 0 ? 180 : 0));
        }
        return site;
    }
    return { QPointF(size.width() / 2, size.height() / 2), Angle() };
}

End dockedEnd(const AbstractShape &target, int index, const QTransform &pageToConnector)
{
    const ConnectionSite site = siteOf(target, index);
    const QTransform transform = ownToPage(target) * pageToConnector;
    constexpr double Radian = 3.14159265358979323846 / 180, Reach = 10000;
    const double angle = site.angle.degree() * Radian;
    End end;
    end.point = transform.map(site.point);
    // A point further along the site's angle takes the same transform, so the direction follows
    // turns and flips: right on a shape turned by 90 degrees becomes down.
    end.direction
        = directionOf(transform.map(site.point + QPointF(std::cos(angle), std::sin(angle)) * Reach) - end.point);
    end.box = transform.mapRect(QRectF(QPointF(), placeOf(target).size()));
    return end;
}

/// Quarter turns clockwise, about the origin.
QPointF turned(const QPointF &p, int quarters)
{
    // The mask takes 4 as 0, so that 4 - direction can be passed as it is. One turn takes (1, 0)
    // to (0, 1), right to down, in step with KOPLDirection.
    switch (quarters & 3) {
    case 1:
        return { -p.y(), p.x() };
    case 2:
        return -p;
    case 3:
        return { p.y(), -p.x() };
    default:
        return p;
    }
}

QRectF turned(const QRectF &r, int quarters)
{
    // A null box stands for a free end and must stay null. Others get their corners swapped by a
    // turn, hence the normalizing.
    return r.isNull() ? r : QRectF(turned(r.topLeft(), quarters), turned(r.bottomRight(), quarters)).normalized();
}

/// The corners between start (0, 0), which leaves to the right, and end. What the line comes back over, it goes around.
std::vector<QPointF> corners(
    const QPointF &end, KOPLDirection endDirection, const QRectF &startBox, const QRectF &endBox)
{
    // The end's direction is the side on which its shape is left, so the line comes in from there.
    // The result holds one to four corners without the ends, and level and upright segments take
    // turns; formOf relies on both.
    const double x = end.x(), y = end.y();
    const double clearRight = std::max({ 0.0, startBox.right() }) + Stub;
    if (endDirection == DirectionRight) {
        // A shape that stands in the way is passed on its nearer side.
        const auto stands = [](const QRectF &box, double level) { return box.top() < level && box.bottom() > level; };
        // With a top of -100000, a bottom of 300000 and level 0, the upper side is nearer, and the
        // line passes at -328600.
        const auto around = [](const QRectF &box, double level) {
            return level - box.top() < box.bottom() - level ? box.top() - Stub : box.bottom() + Stub;
        };
        // The end's shape lies ahead at the start's level: turn halfway before it, pass it and
        // come back to its right side.
        if (endBox.left() > 0 && stands(endBox, 0)) {
            const double level = around(endBox, 0), gap = endBox.left() / 2, far = endBox.right() + Stub;
            return { { gap, 0 }, { gap, level }, { far, level }, { far, y } };
        }
        // The start's own shape bars the way to an end further left: go out, pass that shape and
        // change to the end's level in the gap beyond it.
        if (startBox.left() > x && stands(startBox, y)) {
            const double level = around(startBox, y), gap = (startBox.left() + x) / 2;
            return { { clearRight, 0 }, { clearRight, level }, { gap, level }, { gap, y } };
        }
        // Past whatever reaches furthest right. Without boxes, an end at x = 500000 makes the line
        // turn at 728600.
        const double turn = std::max(clearRight, std::max(x, endBox.right()) + Stub);
        return { { turn, 0 }, { turn, y } };
    }
    if (endDirection == DirectionLeft) {
        if (x > Stub / 4)
            return { { x / 2, 0 }, { x / 2, y } };
        // Back between the boxes, or around both when there is no gap.
        double level = y / 2;
        // If the start's box ends at 100000 and the end's begins at 300000, the line goes back at
        // 200000. Boxes that overlap in height are passed below the lower one.
        if (!startBox.isNull() && !endBox.isNull()) {
            if (endBox.top() > startBox.bottom())
                level = (endBox.top() + startBox.bottom()) / 2;
            else if (startBox.top() > endBox.bottom())
                level = (startBox.top() + endBox.bottom()) / 2;
            else
                level = std::max(startBox.bottom(), endBox.bottom()) + Stub;
        }
        // The edges of a null box are no real place, so x is used instead.
        const double left = std::min(x, endBox.isNull() ? x : endBox.left()) - Stub;
        return { { clearRight, 0 }, { clearRight, level }, { left, level }, { left, y } };
    }
    const double down = endDirection == DirectionUp ? 1 : -1; // the way the line arrives
    if (x > 0 && y * down > 0)
        return { { x, 0 } };
    const double edge = endDirection == DirectionUp ? std::min(y, endBox.isNull() ? y : endBox.top())
                                                    : std::max(y, endBox.isNull() ? y : endBox.bottom());
    const double level = edge - down * Stub;
    // Halfway between the start's shape and x, if there is room. Without boxes, an end facing up
    // at (1000000, -400000) gives the corners (500000, 0), (500000, -628600) and (1000000,
    // -628600).
    const double right = x > clearRight ? (x + clearRight - Stub) / 2 : clearRight;
    return { { right, 0 }, { right, level }, { x, level } };
}

/// All points of an elbow or curved connector.
std::vector<QPointF> route(const End &begin, const End &end)
{
    // corners expects a start that leaves to the right, so all is turned for it and the corners
    // are turned back afterwards. A start that leaves downwards, 1, takes 3 more quarter turns.
    const int back = 4 - begin.direction;
    const auto toStart = [&](const QPointF &p) { return turned(p - begin.point, back); };
    const auto boxToStart = [&](const QRectF &box) {
        return box.isNull() ? box : turned(box.translated(-begin.point), back);
    };
    std::vector<QPointF> points = corners(toStart(end.point), KOPLDirection((end.direction + back) & 3),
        boxToStart(begin.box), boxToStart(end.box));
    for (QPointF &point : points)
        point = turned(point, begin.direction) + begin.point;
    points.insert(points.begin(), begin.point);
    points.push_back(end.point);
    return points;
}

AdjustValues adjustsOf(const Geometry2D &geometry)
{
    return geometry.constData() ? geometry.constData()->adjustValues() : AdjustValues();
}

bool isBetweenEnds(const AdjustValues &adjusts)
{
    // Adjusts are shares of the way from start to end. A form without any counts as between.
    return std::all_of(adjusts.begin(), adjusts.end(),
        [](const auto &adjust) { return adjust.second >= 0 && adjust.second <= PartsPerWhole; });
}

/// In the connector's own box, the line starts in the top left corner towards the right and ends bottom right.
struct Course {
    int quarters; ///< that it is turned by
    QPointF way; ///< from its start to its end, before the turn
};

Course courseOf(KOPLConnectorType type, const std::vector<QPointF> &points)
{
    const QPointF first = points.front(), last = points.back();
    const int quarters = type == ConnectorStraight || points.size() < 3 ? 0 : directionOf(points[1] - first);
    QPointF way = turned(last - first, 4 - quarters);
    // A line that goes out and comes back needs a box to measure its way by.
    if (points.size() > 3 && std::fabs(way.x()) < LeastSide)
        way.setX(LeastSide);
    if (points.size() > 4 && std::fabs(way.y()) < LeastSide)
        way.setY(LeastSide);
    return { quarters, way };
}

/// An elbow or a curve.
Geometry2D formOf(KOPLConnectorType type, const std::vector<QPointF> &points, const Course &course)
{
    const int bends = int(points.size()) - 2; // one to four
    const int base = type == ConnectorCurved ? ShapeCurvedConnector2 : ShapeBentConnector2;
    // The forms for one to four bends must follow each other in the enum: four points have two
    // bends and give base + 1.
    Geometry2D form(PresetShapeType(base + std::clamp(bends, 1, 4) - 1));
    // The middle segments, by turns upright and level, as parts of the box.
    for (int i = 1; i < bends; ++i) {
        const QPointF p = turned(points[size_t(i)] - points.front(), 4 - course.quarters);
        // Odd segments are upright and measured along the width, even ones are level and measured
        // along the height. A turn at 728600 with a width of 500000 gives 1.4572, beyond the end.
        const double share = i % 2 ? p.x() / course.way.x() : p.y() / course.way.y();
        form.setAdjustValue("adj" + QByteArray::number(i), std::round(share * PartsPerWhole));
    }
    return form;
}

/// How far a segment lies beyond the ends; negative before the start, 0 between them.
double reachOf(double adjust, double way)
{
    // For a way of 1000, a share of 1.25 gives 250, -0.25 gives -250 and 0.5 gives 0. A negative
    // way turns the signs around.
    const double share = adjust / PartsPerWhole;
    return share < 0 ? share * way : share > 1 ? (share - 1) * way : 0;
}

/// What people drew further out than the line would run by itself stays as far out, while it goes round on that side.
void keepReach(const Geometry2D &old, const Course &before, const Course &now, Geometry2D &fresh)
{
    const AdjustValues wanted = adjustsOf(old), found = adjustsOf(fresh);
    // Adjusts are matched by their place in the lists, which makes sense only for the same turn
    // and the same number of bends.
    if (before.quarters != now.quarters || wanted.size() != found.size())
        return;
    for (size_t i = 0; i < found.size(); ++i) {
        const double way = i % 2 ? now.way.y() : now.way.x();
        const double drawn = reachOf(wanted[i].second, i % 2 ? before.way.y() : before.way.x()), least = reachOf(found[i].second, way);
        // Only a bend on the same side and further out is kept. The new value reverses reachOf: a
        // drawn 500 on a way of 2000 gives 1 + 0.25, a drawn -500 gives -0.25.
        if (drawn * least > 0 && std::fabs(drawn) > std::fabs(least))
            fresh.setAdjustValue("adj" + QByteArray::number(int(i) + 1), std::round(((drawn * way > 0) + drawn / way) * PartsPerWhole));
    }
}

/// Gives the connector place, turn, flips and form, so that it runs through the points. former: the way that it would have
/// found by itself where its shapes were before; may be empty.
void lay(AbstractShape &connector, KOPLConnectorType type, const std::vector<QPointF> &points, bool keepAdjusts,
    const std::vector<QPointF> &former = {})
{
    const Course course = courseOf(type, points);
    const QPointF way = course.way;
    Transform2D place;
    const QSizeF size(std::fabs(way.x()), std::fabs(way.y()));
    place.setExtents(size);
    // The turn is about the middle of the box, so that goes halfway between the ends. A line that
    // leaves (0, 0) downwards for (100, 300) has the way (300, -100): a box of 300 by 100 at
    // (-100, 100), turned by 90 degrees and flipped vertically.
    place.setOffset((points.front() + points.back()) / 2 - QPointF(size.width(), size.height()) / 2);
    if (course.quarters)
        place.setRotation(course.quarters * 90 * Angle::PerDegree);
    place.setHorizontalFlipped(way.x() < 0);
    place.setVerticalFlipped(way.y() < 0);

    Geometry2D geometry = connector.geometry2D();
    if (type == ConnectorStraight) {
        if (geometry.type() != ShapeLine && geometry.type() != ShapeStraightConnector1)
            geometry = Geometry2D(ShapeStraightConnector1);
    } else {
        Geometry2D fresh = formOf(type, points, course);
        const bool isSameForm = geometry.hasGeometry2DData() && geometry.type() == fresh.type();
        // Bends beyond the ends go round the shapes, unless nothing but the place of all has changed.
        const Transform2D &before = *connector.transform2D();
        const QSizeF grown = place.extents() - before.extents();
        // Less than 1 EMU counts as rounding. When the connector has only moved, even bends beyond
        // its ends still fit.
        const bool isOnlyMoved = std::fabs(grown.width()) < 1 && std::fabs(grown.height()) < 1 && place.rotation() == before.rotation()
            && place.horizontalFlipped() == before.horizontalFlipped() && place.verticalFlipped() == before.verticalFlipped();
        // Bends between the ends can stretch with the box. One beyond them would change its
        // distance: a share of 1.25 is 250 outside a way of 1000, but 500 outside one of 2000.
        const bool mayKeep = isOnlyMoved || (isBetweenEnds(adjustsOf(geometry)) && isBetweenEnds(adjustsOf(fresh)));
        if (!keepAdjusts || !isSameForm || !mayKeep) {
            const Course old = former.empty() ? course : courseOf(type, former);
            // If the form equals what routing gives for the former ends, no bend was moved by
            // hand, and there is nothing to keep.
            if (keepAdjusts && isSameForm && !former.empty() && formOf(type, former, old) != geometry)
                keepReach(geometry, old, course, fresh);
            geometry = fresh;
        }
    }
    if (geometry != connector.geometry2D())
        connector.setGeometry2D(geometry);
    if (place != *connector.transform2D()) {
        connector.setTransform2D(place);
        connector.notifyModelChanged(
            ChangeHint::Anchor | ChangeHint::Rotation | ChangeHint::Flip | ChangeHint::Geometry);
    }
}

/// Lays a docked connector out anew. A free end stays where it is.
void layOut(AbstractShape &connector, bool keepAdjusts)
{
    const ShapeTree *tree = connector.shapeTree();
    if (!tree || (!connector.hasStartConnection() && !connector.hasEndConnection()))
        return;
    const QTransform pageToConnector = parentToPage(connector).inverted();
    const QTransform own = ownToParent(connector);
    const QSizeF size = connector.extents();
    const AbstractShape *start
        = connector.hasStartConnection() ? tree->find(connector.startConnection().shapeId) : nullptr;
    const AbstractShape *finish =
        connector.hasEndConnection() ? tree->find(connector.endConnection().shapeId) : nullptr;
    // A shape that the tree does not find leaves its end free. With neither found, the connector
    // stays as it is.
    if (!start && !finish)
        return;
    End begin, end;
    const QPointF formerStart = own.map(QPointF(0, 0)), formerFinish = own.map(QPointF(size.width(), size.height()));
    begin.point = formerStart;
    end.point = formerFinish;
    if (start)
        begin = dockedEnd(*start, connector.startConnection().site, pageToConnector);
    if (finish)
        end = dockedEnd(*finish, connector.endConnection().site, pageToConnector);
    if (!start)
        begin.direction = directionOf(end.point - begin.point);
    // A free end faces the other one: with the start at (0, 0) and the end at (500, 100), the
    // vector is (-500, -100), so the end faces left.
    if (!finish)
        end.direction = directionOf(begin.point - end.point);

    const KOPLConnectorType type = _getCxnStyleFrom(&connector);
    if (type == ConnectorStraight)
        return lay(connector, type, { begin.point, end.point }, keepAdjusts);
    const std::vector<QPointF> points = route(begin, end);
    // Only now that the new route is found, the boxes go back with their ends to where the
    // connector ran before. From the route there, lay can tell whether bends were moved by hand.
    begin.box.translate(formerStart - begin.point);
    end.box.translate(formerFinish - end.point);
    begin.point = formerStart;
    end.point = formerFinish;
    lay(connector, type, points, keepAdjusts, route(begin, end));
}

/// It, if it is one, and those that hold on to it or to shapes inside it.
void addDocked(AbstractShape *shape, ShapeTree *tree, std::vector<AbstractShape *> &docked)
{
    if (isDockedConnector(shape))
        docked.push_back(shape);
    // A connector between two shapes of one group is added more than once, so the caller has to
    // drop repeats.
    const std::vector<AbstractShape *> &own = KnownShapes::of(*tree).dockedTo(shape->id());
    docked.insert(docked.end(), own.begin(), own.end());
    auto *group = dynamic_cast<GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i)
        addDocked(group->childAt(i), tree, docked);
}

}

bool isDockedConnector(const AbstractShape *shape)
{
    return shape->isConnector() && (shape->hasStartConnection() || shape->hasEndConnection());
}

bool hangsBetweenShapes(const AbstractShape *shape)
{
    return shape->isConnector() && shape->hasStartConnection() && shape->hasEndConnection();
}

bool ConnectionData::hasConnection(unsigned shapeId, int siteCount) const
{
    // Sites count from 0, so of four sites the last is 3. An end with a higher number has no place
    // that could be kept.
    return (isStartConnectedTo(shapeId) && startSite() < siteCount)
        || (isEndConnectedTo(shapeId) && endSite() < siteCount);
}

bool ConnectionData::isStartConnectedTo(unsigned shapeId) const
{
    return m_connector->hasStartConnection() && m_connector->startConnection().shapeId == shapeId;
}

int ConnectionData::startSite() const
{
    return m_connector->hasStartConnection() ? m_connector->startConnection().site : -1;
}

void ConnectionData::setStartSite(int site)
{
    // The shape stays and only the number changes. A free end has no shape to keep and remains
    // free.
    if (site < 0)
        m_connector->removeStartConnection();
    else if (m_connector->hasStartConnection())
        m_connector->setStartConnection({ m_connector->startConnection().shapeId, site });
}

bool ConnectionData::isEndConnectedTo(unsigned shapeId) const
{
    return m_connector->hasEndConnection() && m_connector->endConnection().shapeId == shapeId;
}

int ConnectionData::endSite() const
{
    return m_connector->hasEndConnection() ? m_connector->endConnection().site : -1;
}

void ConnectionData::setEndSite(int site)
{
    if (site < 0)
        m_connector->removeEndConnection();
    else if (m_connector->hasEndConnection())
        m_connector->setEndConnection({ m_connector->endConnection().shapeId, site });
}

// sites() reads m_shape, so that must stay declared before m_before. The shape has to outlive the
// keeper, which holds a plain pointer to it.
KConnectionSiteKeeper::KConnectionSiteKeeper(AbstractShape *shape)
    : m_shape(shape)
    , m_before(sites())
{
    ShapeTree *tree = shape->shapeTree();
    for (AbstractShape *connector : tree ? KnownShapes::of(*tree).dockedTo(shape->id()) : std::vector<AbstractShape *>()) {
        const ConnectionData connection(connector);
        if (connection.hasConnection(shape->id(), m_before.size()))
            m_kept.push_back(connection);
    }
}

KConnectionSiteKeeper::~KConnectionSiteKeeper()
{
    // The new form may number its sites differently, so the old number leads to the old place on
    // the page and that to a new number. An end without an old place gets -1 and is undocked.
    const auto now = [this](int old) { return old >= 0 && old < m_before.size() ? siteFor(m_before[old]) : -1; };
    for (ConnectionData &ends : m_kept) {
        if (ends.isStartConnectedTo(m_shape->id()))
            ends.setStartSite(now(ends.startSite()));
        if (ends.isEndConnectedTo(m_shape->id()))
            ends.setEndSite(now(ends.endSite()));
    }
    KConnectHelper2::UpdateAllConnections(m_shape);
}

QVector<QPointF> sitesOnPage(const AbstractShape &shape)
{
    const QTransform toPage = ownToPage(shape);
    QVector<QPointF> points;
    for (const ConnectionSite &site : sitesOf(shape))
        points.append(toPage.map(site.point));
    return points;
}

// On the page: a new form may have another box.
QVector<QPointF> KConnectionSiteKeeper::sites() const { return sitesOnPage(*m_shape); }

/// The index of the nearest place, and how far that is.
static std::pair<int, double> nearestTo(const QPointF &point, const QVector<QPointF> &places)
{
    // An empty list gives -1. At equal distances the first place wins.
    std::pair<int, double> best(-1, 0);
    for (int i = 0; i < places.size(); ++i) {
        const double distance = QLineF(places[i], point).length();
        if (best.first < 0 || distance < best.second)
            best = { i, distance };
    }
    return best;
}

// One point: places closer than this count as the same.
constexpr double Near = EmuPerPoint;

/// Freeforms get one where their outline runs. -1: there is none.
static int siteAt(AbstractShape &shape, const QVector<QPointF> &places, const QPointF &end)
{
    const auto [best, distance] = nearestTo(end, places);
    Geometry2D geometry = formOf(shape);
    if (best >= 0 && distance < Near)
        return best;
    if (geometry.type() != ShapeCustom)
        return -1;
    const QPointF own = ownToPage(shape).inverted().map(end);
    const QSizeF size = placeOf(shape).size();
    QPainterPathStroker outline;
    // The pen reaches Near to each side, so that an end slightly beside the outline still counts.
    // Path, pen and point are all in twips.
    outline.setWidth(2 * Near / EmuPerTwip);
    for (const PainterPathItem &item : geometry.paths(size, {}, 1 / EmuPerTwip)) {
        if (!outline.createStroke(item.path).contains(own / EmuPerTwip))
            continue;
        addConnectionSite(static_cast<CustomGeometry2D &>(*geometry.data()), own.x(), own.y(), size);
        shape.setGeometry2D(geometry);
        // The new site comes last, so the former count is its number. This needs places to be the
        // shape's present sites.
        return places.size();
    }
    return -1;
}

int KConnectionSiteKeeper::siteFor(const QPointF &end) const
{
    // Read anew for each end, as siteAt may just have added a site for another one.
    const QVector<QPointF> places = sites();
    const int there = siteAt(*m_shape, places, end), best = nearestTo(end, places).first;
    if (there >= 0 || formOf(*m_shape).type() != ShapeCustom)
        return there >= 0 ? there : best;
    // People have dragged its point away.
    QVector<QPointF> moved;
    // Sites still within Near of a former one are left out. If one corner of a triangle was
    // dragged, its site is taken even when an unmoved one lies nearer.
    std::copy_if(places.begin(), places.end(), std::back_inserter(moved), [this](const QPointF &place) { return nearestTo(place, m_before).second >= Near; });
    return moved.isEmpty() ? best : places.indexOf(moved[nearestTo(end, moved).first]);
}

int siteWhereLineEnds(const AbstractShape &connector, bool isStart, AbstractShape &shape, int told)
{
    const QSizeF size = placeOf(connector).size(), box = placeOf(shape).size();
    // The line is taken to run between opposite corners of its box, which need not hold for a
    // freeform.
    if (connector.geometryType() == ShapeCustom || box.isEmpty())
        return told;
    const QPointF end = ownToPage(connector).map(isStart ? QPointF() : QPointF(size.width(), size.height()));
    const QVector<QPointF> places = sitesOnPage(shape);
    if (told >= 0 && told < places.size() && QLineF(places[told], end).length() < Near)
        return told;
    // Away from the shape it is a line that nobody took along.
    const QPointF own = ownToPage(shape).inverted().map(end);
    if (!QRectF(QPointF(), box).adjusted(-Near, -Near, Near, Near).contains(own))
        return told;
    const int there = siteAt(shape, places, end);
    return there >= 0 ? there : places.isEmpty() ? told : nearestTo(end, places).first;
}

void turnToItsShapes(AbstractShape &connector)
{
    const ShapeTree *tree = connector.shapeTree();
    const AbstractShape *start = tree && hangsBetweenShapes(&connector) ? tree->find(connector.startConnection().shapeId) : nullptr;
    const AbstractShape *finish = start ? tree->find(connector.endConnection().shapeId) : nullptr;
    if (!finish)
        return;
    const QTransform pageToConnector = parentToPage(connector).inverted();
    const End from = dockedEnd(*start, connector.startConnection().site, pageToConnector);
    const End to = dockedEnd(*finish, connector.endConnection().site, pageToConnector);
    const QSizeF size = placeOf(connector).size();
    const QTransform own = ownToParent(connector);
    const QLineF line = own.map(QLineF(0, 0, size.width(), size.height()));
    // On a line longer than twice Near, the two ways round cannot both fit, so the test below is
    // clear. Shorter ones stay as they are.
    if (line.length() <= 2 * Near)
        return;
    const auto joins = [&line](const End &begin, const End &end) {
        return QLineF(line.p1(), begin.point).length() < Near && QLineF(line.p2(), end.point).length() < Near;
    };
    const PresetShapeType type = connector.geometryType();
    const bool hasOneBend = type == ShapeBentConnector2 || type == ShapeCurvedConnector2;
    // A form with one bend runs along the top of its box and then down, so it bends in the top
    // right corner.
    const QPointF bend = own.map(QPointF(size.width(), 0));
    const bool leavesItsShapes = directionOf(bend - line.p1()) == from.direction && directionOf(bend - line.p2()) == to.direction;
    // Either the line runs from the second shape to the first, or its ends fit but its bend lies
    // on the wrong side of a shape.
    if (joins(to, from) || (hasOneBend && !leavesItsShapes && joins(from, to)))
        layOut(connector, false);
}

HRESULT KConnectHelper2::UpdateAllConnections(IKShape *shape)
{
    AbstractShape *core = shapeOf(shape);
    return core ? UpdateAllConnections(std::vector<AbstractShape *> { core }) : E_INVALIDARG;
}

HRESULT KConnectHelper2::UpdateAllConnections(const std::vector<AbstractShape *> &shapes)
{
    ShapeTree *tree = shapes.empty() ? nullptr : shapes.front()->shapeTree();
    if (!tree)
        return E_INVALIDARG;
    std::vector<AbstractShape *> docked;
    for (size_t i = 0; i < shapes.size() && !tree->connectors().empty(); ++i)
        addDocked(shapes[i], tree, docked);
    std::unordered_set<const AbstractShape *> done;
    for (AbstractShape *connector : docked) {
        // A connector between two of the shapes is found from both, but laid out once.
        if (done.insert(connector).second)
            layOut(*connector, true);
    }
    return S_OK;
}

HRESULT KConnectHelper2::GetConnectee(IKShape *connector, int end, IKShape **shape, int *site)
{
    AbstractShape *core = shapeOf(connector);
    ShapeTree *tree = core ? core->shapeTree() : nullptr;
    if (!tree || !shape || !(end ? core->hasEndConnection() : core->hasStartConnection()))
        return E_FAIL;
    const ConnectionInfo info = end ? core->endConnection() : core->startConnection();
    AbstractShape *target = tree->find(info.shapeId);
    if (!target)
        return E_FAIL;
    // This reference belongs to the caller, who has to release it.
    target->incRef();
    *shape = target;
    if (site)
        *site = info.site;
    return S_OK;
}

KOPLDirection KConnectHelper2::AngleToDir(Angle angle)
{
    // Rounds to the nearest quarter: 350 degrees are 3.89 quarters, which gives 4 and wraps to 0,
    // right. 45 degrees give 1, down.
    const double quarters = PositiveFixedAngle(angle).degree() / 90;
    return KOPLDirection(int(quarters + 0.5) & 3);
}

KOPLConnectorType _getCxnStyleFrom(const AbstractShape *connector)
{
    const PresetShapeType type = connector ? connector->geometryType() : ShapeLine;
    // Each range must be unbroken in the enum. Null and forms outside both count as straight.
    return type >= ShapeCurvedConnector2 && type <= ShapeCurvedConnector5 ? ConnectorCurved
        : type >= ShapeBentConnector2 && type <= ShapeBentConnector5      ? ConnectorElbow
                                                                          : ConnectorStraight;
}

void KConnectRouter2::SetParameter(const QPoint &begin, const QPoint &end, KOPLDirection beginDirection,
    KOPLDirection endDirection, const QRect &beginRect, const QRect &endRect)
{
    m_begin = begin;
    m_end = end;
    m_beginDirection = beginDirection;
    m_endDirection = endDirection;
    m_beginRect = beginRect;
    m_endRect = endRect;
}

HRESULT KConnectRouter2::Arrange()
{
    if (m_type == ConnectorStraight) {
        m_points = { m_begin, m_end };
        return S_OK;
    }
    const auto box = [](const QRect &r) {
        // Goes by the size, as right() and bottom() of a QRect lie one unit short of its edge. A
        // null rectangle stays null, as for a free end.
        return QRectF(QPointF(r.topLeft()) * EmuPerTwip, QSizeF(r.size()) * EmuPerTwip);
    };
    m_points.clear();
    // Stub is in EMU, so the routing is too. In twips it comes to 360.
    for (const QPointF &point : route({ QPointF(m_begin) * EmuPerTwip, m_beginDirection, box(m_beginRect) },
             { QPointF(m_end) * EmuPerTwip, m_endDirection, box(m_endRect) }))
        m_points.push_back((point / EmuPerTwip).toPoint());
    return S_OK;
}

HRESULT KConnectRouter2::GetPoints(std::vector<QPoint> *points) const
{
    if (!points)
        return E_INVALIDARG;
    *points = m_points;
    return m_points.empty() ? E_FAIL : S_OK;
}

HRESULT KConnectRouter2::ConvertToShape(IKShape *connector, bool keepType, bool keepAdjusts) const
{
    AbstractShape *core = shapeOf(connector);
    if (!core || m_points.size() < 2)
        return E_INVALIDARG;
    if (keepType && _getCxnStyleFrom(core) != m_type)
        return S_FALSE;
    const QTransform pageToConnector = parentToPage(*core).inverted();
    std::vector<QPointF> points;
    for (const QPoint &point : m_points)
        points.push_back(pageToConnector.map(QPointF(point) * EmuPerTwip));
    // Without a former route, bends beyond the ends are kept only if size, turn and flips are
    // unchanged.
    lay(*core, m_type, points, keepAdjusts);
    return S_OK;
}

HRESULT KConnectRouter2::RerouteConnector(IKShape *connector, IKShape *begin, int beginSite, IKShape *end, int endSite)
{
    AbstractShape *core = shapeOf(connector);
    if (!core)
        return E_INVALIDARG;
    // The docking comes first, since layOut reads the sites from the connector.
    if (const AbstractShape *shape = shapeOf(begin))
        core->setStartConnection({ shape->id(), beginSite });
    if (const AbstractShape *shape = shapeOf(end))
        core->setEndConnection({ shape->id(), endSite });
    layOut(*core, false);
    return S_OK;
}
