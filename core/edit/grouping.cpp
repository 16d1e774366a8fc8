/*
 * Puts shapes into groups, takes groups apart and mirrors shapes without changing how the rest
 * looks. Moves between parents go through moveTo, and positions are converted between a group's
 * child space and the space around it. Both grouping and ungrouping report to the one listener
 * through tellHeirs after the members have moved but before a dissolved group is removed.
 * tidyGroup relies on ungroupShape for a group that is down to one member.
 */
#include "core/edit/grouping.h"

#include "core/drawing/format_imp.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"

#include <algorithm>
#include <cmath>

namespace drawing {

namespace {

/// Taken out and put in again with all that changed in between in one step.
void moveTo(AbstractModel *parent, int index, AbstractModel *model)
{
    // The extra reference keeps the model alive while no parent holds it. The index counts after
    // the removal, which matters when the parent stays the same.
    model->incRef();
    model->getParent()->removeChild(model);
    parent->insertChild(index, model);
    model->decRef();
}

/// From a shape's own box to its parent's space, in EMU.
QTransform placeOf(const Transform2D &t)
{
    // Qt applies the left factor first: middle to the origin, flip, turn, then out to its place. A
    // 200 x 100 frame at (50, 50) turned by 90 degrees covers x 100 to 200 and y 0 to 200.
    const QPointF c = t.rect().center();
    return QTransform::fromTranslate(-t.extents().width() / 2, -t.extents().height() / 2)
        * QTransform::fromScale(t.horizontalFlipped() ? -1 : 1, t.verticalFlipped() ? -1 : 1)
        * QTransform().rotate(t.rotation().degree()) * QTransform::fromTranslate(c.x(), c.y());
}

}

static HeirListener s_heirListener = nullptr;

void setHeirListener(HeirListener listener) { s_heirListener = listener; }

void tellHeirs(const QList<AbstractShape *> &former, const QList<AbstractShape *> &heirs)
{
    if (s_heirListener)
        s_heirListener(former, heirs);
}

// A first shape without a parent is turned down at once, since detached shapes would otherwise
// agree on null.
bool canGroup(const QList<AbstractShape *> &shapes)
{
    // Scripts that listen may have taken them away a moment ago.
    return shapes.size() > 1 && shapes.first()->getParent() && std::none_of(shapes.begin(), shapes.end(), [&](const AbstractShape *shape) {
        return shape->getParent() != shapes.first()->getParent() || shape->testLock(LockGroup) || shape->isBackground()
            || shape->hasTable() || shape->isPlaceholder() || shape->isControlShape();
    });
}

GroupShape *groupShapes(ShapeTree *tree, QList<AbstractShape *> shapes)
{
    if (!canGroup(shapes))
        return nullptr;
    AbstractModel *parent = shapes.first()->getParent();
    std::sort(shapes.begin(), shapes.end(),
        [](const AbstractShape *a, const AbstractShape *b) { return a->getIndex() < b->getIndex(); });

    GroupShape *group = tree->_createGroupShape(-1);
    if (!group)
        return nullptr;
    QRectF box;
    for (const AbstractShape *shape : qAsConst(shapes)) {
        const Transform2D *t = shape->transform2D();
        const QRectF seen = placeOf(*t).mapRect(QRectF(QPointF(0, 0), t->extents()));
        box = box.isNull() ? seen : box.united(seen);
    }
    // Inside and outside get the same box, so the scale is 1 and members keep their numbers when
    // they move in.
    group->setOffset(box.topLeft());
    group->setExtents(box.size());
    group->setChildOffset(box.topLeft());
    group->setChildExtents(box.size());
    // What people drew on a master stays theirs when another design comes.
    group->setUserDrawn(std::any_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->isUserDrawn(); }));

    // Read after the group was created, as that may have shifted the shapes. With the group at 0
    // and the topmost shape at 4, place is 5, but taking the group out moves all down by one, so
    // it goes in at 4.
    const int place = shapes.last()->getIndex() + 1;
    if (group->getParent() != parent || group->getIndex() != place) {
        const bool below = group->getParent() == parent && group->getIndex() < place;
        moveTo(parent, place - (below ? 1 : 0), group);
    }
    for (AbstractShape *shape : qAsConst(shapes))
        moveTo(group, group->getChildCount(), shape);
    tellHeirs(shapes, { group });
    return group;
}

QList<AbstractShape *> ungroupShape(GroupShape *group)
{
    QList<AbstractShape *> members;
    AbstractModel *parent = group->getParent();
    if (!parent)
        return members;
    group->notifyModelChanging(ChangeHint::Structure);
    // Listed beforehand, because moving members out changes the children being counted.
    for (int i = 0; i < group->childCount(); ++i)
        members.append(group->childAt(i));

    int index = group->getIndex();
    for (AbstractShape *member : qAsConst(members)) {
        // Place and group fill are worked out while the member is still inside, since both depend
        // on the group.
        const Transform2D old = *member->transform2D(), outside = placeOutside(*group, old);
        if (member->fill().type() == FillGroup && !member->fill().isNull())
            member->setFill(Imp_Helper::GetFillFormatImp(member)->_getFill(member));
        // From a group at 2, three members go to 3, 4 and 5, and end at 2, 3 and 4 once the group
        // is gone.
        moveTo(parent, ++index, member);
        if (group->isUserDrawn())
            member->setUserDrawn(true);
        if (group->isHidden())
            member->setHidden(true);
        member->setExtents(outside.extents());
        member->setOffset(outside.offset());
        if (outside.rotation() != old.rotation())
            member->setRotation(outside.rotation());
        if (outside.horizontalFlipped() != old.horizontalFlipped())
            member->setHorizontalFlipped(outside.horizontalFlipped());
        if (outside.verticalFlipped() != old.verticalFlipped())
            member->setVerticalFlipped(outside.verticalFlipped());
    }
    tellHeirs({ group }, members);
    parent->removeChild(group);
    return members;
}

static bool holdsConnector(const AbstractShape *shape)
{
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i) {
        const AbstractShape *member = group->childAt(i);
        if (member->hasStartConnection() || member->hasEndConnection() || holdsConnector(member))
            return true;
    }
    return false;
}

static void mirrorMembers(GroupShape *group, bool across)
{
    // Left plus right edge, and top plus bottom, of the child space. With an offset of 100 and a
    // width of 400 that is 600, so a member from 150 to 250 moves to 350.
    const QPointF corners = 2 * group->childOffset() + QPointF(group->childExtents().width(), group->childExtents().height());
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractShape *member = group->childAt(i);
        const QRectF place = member->transform2D()->rect();
        member->setOffset(across ? QPointF(corners.x() - place.right(), place.y()) : QPointF(place.x(), corners.y() - place.bottom()));
        if (auto *inner = dynamic_cast<GroupShape *>(member))
            mirrorMembers(inner, across);
        else
            across ? member->setHorizontalFlipped(!member->horizontalFlipped()) : member->setVerticalFlipped(!member->verticalFlipped());
        // Mirroring reverses the sense of a turn.
        if (member->rotation() != 0)
            member->setRotation(PositiveFixedAngle(-member->rotation().value()));
    }
}

void mirrorShape(AbstractShape *shape, bool across)
{
    // True for groups alone, which the cast below needs.
    if (holdsConnector(shape))
        mirrorMembers(static_cast<GroupShape *>(shape), across);
    else
        across ? shape->setHorizontalFlipped(!shape->horizontalFlipped()) : shape->setVerticalFlipped(!shape->verticalFlipped());
}

void tidyGroup(GroupShape *group)
{
    while (group && group->childCount() == 0) {
        // Fetched before the removal, after which the group may no longer exist.
        GroupShape *above = group->parentGroup();
        group->getParent()->removeChild(group);
        group = above;
    }
    if (group && group->childCount() == 1)
        ungroupShape(group);
    else if (group)
        group->fitToChildren();
}

}
