/*
 * Looks up the connection sites near a point, and turns two end points into a line's rectangle and
 * flips. find starts a walk through the shape tree that remembers two things: the nearest site
 * within reach, and one shape close by with its sites for paint to show, which need not have a
 * site within reach. Points are compared in the drawing's coordinates, so sites of turned or
 * nested shapes are mapped there first.
 */
#include "core/edit/docking.h"

#include "core/base/units.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/paint/painter_ext.h"

#include <cmath>

namespace drawing {

constexpr double Reach = 150; // twips at a zoom of 1 within which a site catches

QVector<QPointF> DockFinder::sitesOf(AbstractShape *shape) const
{
    QVector<QPointF> points;
    const ShapeVisual *visual = m_control->visualOf(shape);
    if (!visual)
        return points;
    const QTransform t = visual->calcTransFromCurrent2Layer();
    for (const ConnectionSite &site :
        visual->geometry2D().connectionSites(visual->rect().size() * EmuPerTwip, 1 / EmuPerTwip))
        points.append(t.map(site.point));
    return points;
}

void DockFinder::search(const GroupShape *group, const QPointF &point, Dock *nearest)
{
    const double reach = Reach / m_control->zoom();
    // Runs from the last child to the first; since a later site must be strictly nearer to replace
    // the one found, a tie goes to the shape with the higher index.
    for (int i = group->childCount() - 1; i >= 0; --i) {
        AbstractShape *shape = group->childAt(i);
        const ShapeVisual *visual = shape->isConnector() || shape->isHidden() ? nullptr : m_control->visualOf(shape);
        if (!visual)
            continue;
        // The parts of a diagram go whenever it is laid out anew.
        if (const auto *members = shape->hasSmartArt() ? nullptr : dynamic_cast<const GroupShape *>(shape)) {
            search(members, point, nearest);
            continue;
        }
        if (!visual->calcTransFromCurrent2Layer().mapRect(visual->rect()).adjusted(-reach, -reach, reach, reach).contains(point))
            continue;
        const QVector<QPointF> places = sitesOf(shape);
        const auto away = [&point](const QPointF &place) { return std::hypot(place.x() - point.x(), place.y() - point.y()); };
        for (int site = 0; site < places.size(); ++site) {
            if (away(places[site]) <= reach && (!nearest->shape || away(places[site]) < away(nearest->point)))
                *nearest = { shape, site, places[site] };
        }
        // The first shape close enough is shown, until another one supplies the nearest site.
        if (!m_near || nearest->shape == shape) {
            m_near = shape;
            m_places = places;
        }
    }
}

DockFinder::Dock DockFinder::find(const QPointF &point)
{
    m_near = nullptr;
    Dock nearest;
    search(m_control->getShapeTree(), point, &nearest);
    return nearest;
}

void DockFinder::paint(zpt::PainterExt *painter, const Dock &docked) const
{
    if (!m_near)
        return;
    const double r = 45 / m_control->zoom();
    painter->setPen(zpt::PainterFactory::hairLinePen(QColor(0x7F, 0x86, 0x91)));
    for (int i = 0; i < m_places.size(); ++i) {
        const bool on = docked.shape == m_near && i == docked.site;
        painter->setBrush(on ? QColor(0x2E, 0x9E, 0x5B) : QColor(Qt::white));
        painter->painter()->drawEllipse(m_places[i], r, r);
    }
}

void placeLine(ShapeVisual *visual, const QPointF &begin, const QPointF &end)
{
    AbstractShape *line = visual->coreShape();
    // A group around it may be turned or mirrored.
    const QTransform toOwn = line->isChildShape() ? visual->getSupVisual()->calcTransFromCurrent2Layer().inverted() : QTransform();
    // Flips are set in the coordinates of the surrounding group. From (1000, 500) to (400, 900)
    // without a group the way is (-600, 400): mirrored sideways, 600 by 400, with its corner at
    // (400, 500).
    const QPointF way = toOwn.map(end) - toOwn.map(begin);
    line->notifyModelChanging(ChangeHint::Anchor | ChangeHint::Flip);
    line->setRotation(0);
    line->setHorizontalFlipped(way.x() < 0);
    line->setVerticalFlipped(way.y() < 0);
    line->notifyModelChanged(ChangeHint::Anchor | ChangeHint::Flip);
    const QSizeF size(std::abs(way.x()), std::abs(way.y()));
    visual->setAnchorRect({ (begin + end) / 2 - QPointF(size.width(), size.height()) / 2, size });
}

QPointF straightened(const QPointF &fixed, const QPointF &point)
{
    const QPointF way = point - fixed;
    // Rounds the direction to a multiple of 45 degrees and keeps the length: a way of (100, 30)
    // points about 17 degrees down and becomes about (104, 0). Both points in one place give a
    // length of 0 and so the fixed point.
    const double step = M_PI / 4, angle = std::round(std::atan2(way.y(), way.x()) / step) * step;
    const double length = std::hypot(way.x(), way.y());
    return fixed + QPointF(std::cos(angle), std::sin(angle)) * length;
}

}
