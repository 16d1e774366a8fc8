#pragma once
#include "core/drawing/angle.h"

#include <QRectF>
#include <QTransform>

namespace drawing {

class AbstractShape;
class GroupShape;
class Transform2D;

/// How far from a page's corner shapes lie, and how long they are, at most: what files can hold, in points.
constexpr double FurthestPlace = 169056;

/// What a picture was put into, so that the next one lies there in the same way; EMU.
struct PictureRoom {
    QRectF place; ///< null for free pictures, and those that people moved elsewhere
    bool isFilled = false; ///< what doesn't fit is cut off; else all is seen, as large as there is room
};

/// A client anchor that knows where shapes without a place of their own lie.
struct IInheritedPlace {
    /// Null when there is none.
    virtual const Transform2D *inheritedPlace(const AbstractShape &shape) const = 0;
    virtual PictureRoom pictureRoom(const AbstractShape &picture) const = 0;

protected:
    ~IInheritedPlace() = default;
};

/// Place and size in the parent's space, EMU. Shapes that inherit theirs answer what their anchor says.
QRectF placeOf(const AbstractShape &shape);
/// Files may give a shape no place at all: nobody sees it.
bool isNowhere(const AbstractShape &shape);
PictureRoom pictureRoomOf(const AbstractShape &picture);

/// From the shape's own box (0, 0 to width, height; EMU) through flips and turn to its parent's space.
QTransform ownToParent(const AbstractShape &shape);

/// From the space that the shape's place is given in to the page: through all groups around it.
QTransform parentToPage(const AbstractShape &shape);

/// Degrees by which it is turned there, with all groups around it.
double turnOnPage(const AbstractShape &shape);

/// From the shape's own box to where it is seen on the page.
QTransform ownToPage(const AbstractShape &shape);

/// The shape's upright box about its middle on the page, as large as it is seen there; EMU.
QRectF seenPlace(const AbstractShape &shape);

/// The shape, in whatever groups it is, gets the place whose seenPlace this is. The groups around it follow.
void setSeenPlace(AbstractShape &shape, const QRectF &place);

/// Turns it about its middle, as large as it is seen: a group that is stretched one way stretches what lies on its side the other way.
void turnTo(AbstractShape &shape, Angle angle);

/// Where a member of a group would lie, turn and flip without the group to look as before.
Transform2D placeOutside(const GroupShape &group, const Transform2D &member);

}
