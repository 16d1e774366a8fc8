/*
 * Computes where shapes are seen on the page through any depth of nested groups, and turns such a
 * place back into the one that is stored. placeOf supplies the rectangle in the parent's space,
 * and seenToPage climbs to the outermost group and comes back down, handing each level the size at
 * which its group is seen. The page transforms and seenPlace build on that walk. setSeenPlace goes
 * the opposite way and then refits the groups, which turnTo uses to keep a member's size.
 */
#include "core/drawing/shape_place.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/layer/change_hints.h"

namespace drawing {

QRectF placeOf(const AbstractShape &shape)
{
    RECT anchor;
    // With a transform of its own the shape gets no client here, so both anchor branches are
    // skipped and the last line answers. Otherwise an inherited place goes before GetAnchor, whose
    // whole twips would round it.
    IKClientAnchor *client = shape.hasTransform2D() ? nullptr : const_cast<AbstractShape &>(shape).GetClientAnchor();
    const auto *above = dynamic_cast<const IInheritedPlace *>(client);
    if (const Transform2D *inherited = above ? above->inheritedPlace(shape) : nullptr)
        return inherited->rect(); // anchors count in whole twips
    if (client && SUCCEEDED(client->GetAnchor(const_cast<AbstractShape *>(&shape), &anchor)))
        return { anchor.left * EmuPerTwip, anchor.top * EmuPerTwip, anchor.width() * EmuPerTwip,
            anchor.height() * EmuPerTwip };
    return shape.transform2D()->rect();
}

bool isNowhere(const AbstractShape &shape)
{
    return !shape.isPlaceholder() && !shape.hasTransform2D() && placeOf(shape).isNull();
}

PictureRoom pictureRoomOf(const AbstractShape &picture)
{
    const auto *above = dynamic_cast<const IInheritedPlace *>(const_cast<AbstractShape &>(picture).GetClientAnchor());
    return above ? above->pictureRoom(picture) : PictureRoom();
}

/// From a box of that place, through flips and turn of the shape.
static QTransform boxToParent(const AbstractShape &shape, const QRectF &place)
{
    // QTransform applies the last call first: the box is centred on the origin, flipped, turned,
    // then moved to its place. For a 40 by 20 box at (100, 100) turned by 90 degrees, corner (0,
    // 0) becomes (-20, -10), then (10, -20), and ends at (130, 90).
    QTransform transform;
    transform.translate(place.center().x(), place.center().y());
    transform.rotate(shape.rotation().degree());
    transform.scale(shape.horizontalFlipped() ? -1 : 1, shape.verticalFlipped() ? -1 : 1);
    transform.translate(-place.width() / 2, -place.height() / 2);
    return transform;
}

QTransform ownToParent(const AbstractShape &shape) { return boxToParent(shape, placeOf(shape)); }

// A stored size of zero, as a flat line has, gives 1 and so avoids a division by zero.
static double ratio(double shown, double stored) { return stored > 0 ? shown / stored : 1; }

/// From the space of the group's members to its box, which has that size.
static QTransform membersToBox(const GroupShape &group, const QSizeF &size)
{
    const QSizeF space = group.childExtents();
    // The offset goes first, then the scale: with child offset 100, a space 200 wide and a box 400
    // wide, x = 150 becomes 50 and then 100.
    return QTransform::fromTranslate(-group.childOffset().x(), -group.childOffset().y())
        * QTransform::fromScale(ratio(size.width(), space.width()), ratio(size.height(), space.height()));
}

/// In the group's box of that size. Turned members keep their angles and corners when the group is stretched one way.
static QRectF memberInBox(const GroupShape &group, const QSizeF &size, const QRectF &member, Angle turn)
{
    const QTransform toBox = membersToBox(group, size);
    QRectF shown = calcSubShapeGeometry(member, toBox.m11(), toBox.m22(), turn);
    // Only the size of the calculated rectangle survives; its position is replaced by the mapped
    // centre.
    shown.moveCenter(toBox.map(member.center()));
    return shown;
}

/// From the shape's box as it is seen, whose size is told, to the page.
static QTransform seenToPage(const AbstractShape &shape, QSizeF &seen)
{
    QRectF place = placeOf(shape);
    QTransform outer;
    if (const GroupShape *group = shape.parentGroup()) {
        QSizeF size;
        // The group's seen size has to be known before the member can be scaled, hence the
        // recursion before memberInBox.
        outer = seenToPage(*group, size);
        place = memberInBox(*group, size, place, shape.rotation());
    }
    seen = place.size();
    return boxToParent(shape, place) * outer;
}

QTransform ownToPage(const AbstractShape &shape)
{
    const QSizeF own = placeOf(shape).size();
    QSizeF seen;
    const QTransform toPage = seenToPage(shape, seen);
    // toPage starts from a box of the seen size, so the shape's own box is stretched to that
    // first.
    return QTransform::fromScale(ratio(seen.width(), own.width()), ratio(seen.height(), own.height())) * toPage;
}

QTransform parentToPage(const AbstractShape &shape)
{
    const GroupShape *group = shape.parentGroup();
    if (!group)
        return {};
    QSizeF size;
    const QTransform toPage = seenToPage(*group, size);
    return membersToBox(*group, size) * toPage;
}

double turnOnPage(const AbstractShape &shape)
{
    // A member at 30 degrees in a group that is flipped once and turned by 10 ends at -30 + 10 =
    // -20. Two flips of one group cancel out and keep the sign.
    double all = shape.rotation().degree();
    for (const GroupShape *group = shape.parentGroup(); group; group = group->parentGroup()) // a mirrored one turns what is in it the other way
        all = (group->horizontalFlipped() != group->verticalFlipped() ? -all : all) + group->rotation().degree();
    return all;
}

QRectF seenPlace(const AbstractShape &shape)
{
    if (!shape.parentGroup())
        return placeOf(shape);
    QSizeF size;
    const QTransform toPage = seenToPage(shape, size);
    QRectF place(QPointF(), size);
    place.moveCenter(toPage.map(place.center()));
    return place;
}

void setSeenPlace(AbstractShape &shape, const QRectF &place)
{
    QRectF stored = place;
    if (const GroupShape *group = shape.parentGroup()) {
        QSizeF size;
        seenToPage(*group, size);
        const QTransform toMembers = membersToBox(*group, size).inverted();
        stored = calcSubShapeGeometry(place, toMembers.m11(), toMembers.m22(), shape.rotation());
        // The size needs only the nearest group's scale, since its seen size already contains that
        // of the outer ones. The centre lies on the page and must come back through all the
        // groups.
        stored.moveCenter(parentToPage(shape).inverted().map(place.center()));
    }
    // All groups are told before the shape changes, and told again afterwards once each is
    // refitted, from the innermost outwards, so that an outer group measures inner ones that
    // already fit.
    for (GroupShape *group = shape.parentGroup(); group; group = group->parentGroup())
        group->notifyModelChanging(ChangeHint::Anchor);
    shape.setOffset(stored.topLeft());
    shape.setExtents(stored.size());
    for (GroupShape *group = shape.parentGroup(); group; group = group->parentGroup()) {
        group->fitToChildren();
        group->notifyModelChanged(ChangeHint::Anchor);
    }
}

void turnTo(AbstractShape &shape, Angle angle)
{
    // Must be read before the new angle is set, because the angle goes into the size that
    // memberInBox calculates.
    const QRectF seen = seenPlace(shape);
    shape.setRotation(angle);
    if (shape.parentGroup())
        setSeenPlace(shape, seen);
}

Transform2D placeOutside(const GroupShape &group, const Transform2D &member)
{
    const QRectF inBox = memberInBox(group, placeOf(group).size(), member.rect(), member.rotation());
    const QSizeF extents = inBox.size();
    const double own = member.rotation().degree();

    Transform2D outside = member;
    outside.setExtents(extents);
    // The group's flips and turn move only the member's centre; half the size then leads back to
    // the top left corner.
    outside.setOffset(ownToParent(group).map(inBox.center()) - QPointF(extents.width(), extents.height()) / 2);
    const double turn = group.rotation().degree() + (group.horizontalFlipped() != group.verticalFlipped() ? -own : own);
    if (turn != own)
        outside.setRotation(PositiveFixedAngle::fromDegree(turn));
    if (group.horizontalFlipped())
        outside.setHorizontalFlipped(!member.horizontalFlipped());
    if (group.verticalFlipped())
        outside.setVerticalFlipped(!member.verticalFlipped());
    return outside;
}

}
