#include "core/edit/merge_shapes.h"

#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"

namespace drawing {

constexpr double EmuPerTwip = 635;
constexpr int MostFragments = 8; // shapes; more would make more pieces than anybody wants

/// The filled area as people see it, in twips of the drawing.
static QPainterPath areaOf(const ShapeVisual *visual)
{
    QPainterPath area;
    for (const PainterPathItem &item :
        visual->geometry2D().paths(visual->rect().size() * EmuPerTwip, {}, 1 / EmuPerTwip)) {
        if (item.fill)
            area = area.isEmpty() ? item.path : area.united(item.path);
    }
    return visual->calcTransFromCurrent2Layer().map(area);
}

/// Every part that is covered by the same shapes.
static QList<QPainterPath> fragments(const QList<QPainterPath> &areas)
{
    QList<QPainterPath> pieces;
    QPainterPath covered;
    for (const QPainterPath &area : areas) {
        QList<QPainterPath> next;
        for (const QPainterPath &piece : qAsConst(pieces)) {
            next.append(piece.intersected(area));
            next.append(piece.subtracted(area));
        }
        next.append(area.subtracted(covered));
        covered = covered.united(area);
        pieces.clear();
        for (const QPainterPath &piece : qAsConst(next)) {
            // Cutting along common edges leaves slivers.
            const QRectF box = piece.boundingRect();
            if (box.width() >= 1 && box.height() >= 1)
                pieces.append(piece);
        }
    }
    return pieces;
}

bool canMerge(const QList<AbstractShape *> &shapes)
{
    if (shapes.size() < 2)
        return false;
    for (AbstractShape *shape : shapes) {
        if (shape->isGroupShape() || shape->isConnector() || shape->hasGraphicData() || shape->isPicture()
            || shape->getParent() != shapes.first()->getParent())
            return false;
    }
    return true;
}

QList<AbstractShape *> mergeShapes(ShapeTreeControl *control, const QList<AbstractShape *> &shapes, MergeShapes how)
{
    QList<QPainterPath> areas;
    for (AbstractShape *shape : shapes) {
        const ShapeVisual *visual = control->visualOf(shape);
        if (!visual)
            return {};
        areas.append(areaOf(visual));
    }
    QList<QPainterPath> results { areas.first() };
    if (how == MergeShapes::Fragment) {
        if (shapes.size() > MostFragments)
            return {};
        results = fragments(areas);
    } else {
        QPainterPath &result = results.first();
        for (int i = 1; i < areas.size(); ++i) {
            const QPainterPath &area = areas[i];
            result = how == MergeShapes::Unite  ? result.united(area)
                : how == MergeShapes::Intersect ? result.intersected(area)
                : how == MergeShapes::Subtract  ? result.subtracted(area)
                                                : result.united(area).subtracted(result.intersected(area));
        }
        if (result.isEmpty())
            return {};
    }

    QList<AbstractShape *> made;
    AbstractModel *parent = shapes.first()->getParent();
    const int place = shapes.first()->getIndex();
    for (const QPainterPath &path : qAsConst(results)) {
        zbase::tv_stdptr<IKShape> clone;
        if (FAILED(shapes.first()->Clone(clone.put())))
            continue;
        AbstractShape *shape = shapeOf(clone.get());
        parent->insertChild(place + 1 + made.size(), shape);
        // One piece keeps the text.
        if (AbstractTextFrame *text = made.isEmpty() ? nullptr : shape->textFrame())
            shape->removeChild(text);
        // The outline has taken up turn and flips.
        shape->notifyModelChanging(ChangeHint::Geometry | ChangeHint::Rotation | ChangeHint::Flip);
        shape->setRotation(0);
        shape->setHorizontalFlipped(false);
        shape->setVerticalFlipped(false);
        Geometry2D geometry;
        geometry.setPath(path.simplified());
        shape->setGeometry2D(geometry);
        shape->notifyModelChanged(ChangeHint::Geometry | ChangeHint::Rotation | ChangeHint::Flip);
        if (ShapeVisual *visual = control->visualOf(shape))
            visual->setAnchorRect(path.boundingRect());
        made.append(shape);
    }
    for (AbstractShape *shape : shapes)
        parent->removeChild(shape);
    return made;
}

}
