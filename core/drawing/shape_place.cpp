#include "core/drawing/shape_place.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"

#include <cmath>

namespace drawing {

QRectF placeOf(const AbstractShape &shape)
{
    RECT anchor;
    IKClientAnchor *client = shape.hasTransform2D() ? nullptr : const_cast<AbstractShape &>(shape).GetClientAnchor();
    if (client && SUCCEEDED(client->GetAnchor(const_cast<AbstractShape *>(&shape), &anchor)))
        return { anchor.left * EmuPerTwip, anchor.top * EmuPerTwip, anchor.width() * EmuPerTwip,
            anchor.height() * EmuPerTwip };
    return shape.transform2D()->rect();
}

QTransform ownToParent(const AbstractShape &shape)
{
    const QRectF place = placeOf(shape);
    QTransform transform;
    transform.translate(place.center().x(), place.center().y());
    transform.rotate(shape.rotation().degree());
    transform.scale(shape.horizontalFlipped() ? -1 : 1, shape.verticalFlipped() ? -1 : 1);
    transform.translate(-place.width() / 2, -place.height() / 2);
    return transform;
}

QTransform parentToPage(const AbstractShape &shape)
{
    QTransform transform;
    for (const GroupShape *group = shape.parentGroup(); group; group = group->parentGroup()) {
        const QSizeF size = placeOf(*group).size(), space = group->childExtents();
        QTransform step;
        step.translate(-group->childOffset().x(), -group->childOffset().y());
        step *= QTransform::fromScale(space.width() > 0 ? size.width() / space.width() : 1,
            space.height() > 0 ? size.height() / space.height() : 1);
        transform *= step * ownToParent(*group);
    }
    return transform;
}

Transform2D placeOutside(const GroupShape &group, const Transform2D &member)
{
    const QSizeF size = placeOf(group).size(), space = group.childExtents();
    const double sx = space.width() > 0 ? size.width() / space.width() : 1;
    const double sy = space.height() > 0 ? size.height() / space.height() : 1;
    const QPointF place = member.offset() - group.childOffset();
    const QPointF center((place.x() + member.extents().width() / 2) * sx, (place.y() + member.extents().height() / 2) * sy);
    // Members that lie on their side are stretched the other way round.
    const double own = member.rotation().degree(), quarter = std::fabs(std::fmod(std::fabs(own), 180) - 90);
    const QSizeF extents(member.extents().width() * (quarter < 45 ? sy : sx), member.extents().height() * (quarter < 45 ? sx : sy));

    Transform2D outside = member;
    outside.setExtents(extents);
    outside.setOffset(ownToParent(group).map(center) - QPointF(extents.width(), extents.height()) / 2);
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
