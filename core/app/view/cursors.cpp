/*
 * Turns the core's cursor ids into Qt cursors. make picks a stock shape or has a helper build a
 * path, which drawn paints into a small square pixmap; cursorShape keeps the results, so an id is
 * drawn once and then looked up. Unknown ids give the plain arrow. isGrip works on the ids alone
 * and needs no cursor.
 */
#include "core/app/view/cursors.h"

#include "core/layer/input.h"
#include "core/runtime/at_exit.h"

#include <QHash>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>

#include <algorithm>
#include <functional>

namespace {

constexpr int Size = 24;
constexpr int Centre = Size / 2;

/// Black on a white rim, so that it shows on every slide.
QCursor drawn(const QPainterPath &path, int hotX = Centre, int hotY = Centre, double width = 1.6, bool filled = false)
{
    QPixmap pixmap(Size, Size);
    // A new pixmap has undefined content, so it is cleared before anything is painted.
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    // The white stroke goes first and is 2.4 wider than the black one. At the usual width of 1.6
    // it is 4 wide, which leaves a rim of 1.2 on each side.
    painter.strokePath(path, QPen(Qt::white, width + 2.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    if (filled)
        painter.fillPath(path, Qt::black);
    painter.strokePath(path, QPen(Qt::black, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    return QCursor(pixmap, hotX, hotY);
}

// Adds two strokes that meet at the tip; dx and dy point from the tip back along the shaft, and
// one of them must be 0. For the tip (12, 3) with 0 and 3 the strokes start at (15, 6) and end at
// (9, 6).
void arrowHead(QPainterPath &path, const QPointF &tip, double dx, double dy)
{
    path.moveTo(tip.x() + dx + dy, tip.y() + dy + dx);
    path.lineTo(tip);
    path.lineTo(tip.x() + dx - dy, tip.y() + dy - dx);
}

QCursor rotation()
{
    QPainterPath path;
    path.arcMoveTo(5, 5, 14, 14, 60);
    // Qt counts angles counter-clockwise from the right, so 60 plus 300 ends at the rightmost
    // point (19, 12). The gap of 60 degrees leaves room for the arrow head drawn there.
    path.arcTo(5, 5, 14, 14, 60, 300);
    const QPointF end = path.currentPosition();
    path.moveTo(end.x() - 5, end.y() + 1);
    path.lineTo(end);
    path.lineTo(end.x() + 1, end.y() - 5);
    return drawn(path);
}

/// Thick arrow that selects a row or column; turned clockwise from "down".
QCursor fatArrow(double degrees)
{
    QPainterPath path;
    path.moveTo(0, 7);
    path.lineTo(-5, 1);
    path.lineTo(-2, 1);
    path.lineTo(-2, -7);
    path.lineTo(2, -7);
    path.lineTo(2, 1);
    path.lineTo(5, 1);
    path.closeSubpath();
    // The arrow is drawn around the origin, and the rotation acts before the shift to the centre.
    // At 90 degrees the tip (0, 7) turns to (-7, 0) and lands on (5, 12), so the arrow points
    // left.
    const QTransform t = QTransform::fromTranslate(Centre, Centre).rotate(degrees);
    const QPointF tip = t.map(QPointF(0, 7));
    // The hot spot is the mapped tip, so it follows the arrow in each direction.
    return drawn(t.map(path), int(tip.x()), int(tip.y()), 1, true);
}

QCursor pen()
{
    QPainterPath path;
    path.moveTo(3, 21);
    path.lineTo(5, 15);
    path.lineTo(17, 3);
    path.lineTo(21, 7);
    path.lineTo(9, 19);
    path.closeSubpath();
    // The hot spot is the point of the pen, where the path begins.
    return drawn(path, 3, 21);
}

QCursor eraser()
{
    QPainterPath path;
    path.moveTo(4, 16);
    path.lineTo(14, 6);
    path.lineTo(20, 12);
    path.lineTo(12, 20);
    path.lineTo(8, 20);
    path.closeSubpath();
    path.moveTo(9, 11);
    path.lineTo(15, 17);
    // The hot spot is the middle of the lower left edge, between (8, 20) and (4, 16).
    return drawn(path, 6, 18);
}

QCursor brush()
{
    QPainterPath path;
    path.moveTo(8, 4);
    path.lineTo(20, 4);
    path.lineTo(20, 9);
    path.lineTo(8, 9);
    path.closeSubpath();
    path.moveTo(14, 9);
    path.lineTo(14, 20);
    // This open stroke is a small pointer beside the brush; its tip at (2, 2) is the hot spot.
    path.moveTo(2, 2);
    path.lineTo(2, 10);
    path.lineTo(5, 7);
    return drawn(path, 2, 2);
}

/// Two bars with arrows away from them.
QCursor splitter(bool row)
{
    QPainterPath path;
    path.moveTo(3, 10.5);
    path.lineTo(21, 10.5);
    path.moveTo(3, 13.5);
    path.lineTo(21, 13.5);
    path.moveTo(12, 9);
    path.lineTo(12, 3);
    arrowHead(path, { 12, 3 }, 0, 3);
    path.moveTo(12, 15);
    path.lineTo(12, 21);
    arrowHead(path, { 12, 21 }, 0, -3);
    // The matrix swaps x and y, so (3, 10.5) becomes (10.5, 3) and the level bars stand upright
    // for columns.
    return drawn(row ? path : QTransform(0, 1, 1, 0, 0, 0).map(path), Centre, Centre, 1.2);
}

QCursor verticalText()
{
    QPainterPath path;
    path.moveTo(4, 8);
    path.lineTo(4, 16);
    path.moveTo(20, 8);
    path.lineTo(20, 16);
    path.moveTo(4, 12);
    path.lineTo(20, 12);
    return drawn(path, Centre, Centre, 1.2);
}

QCursor editPoint(bool onPoint)
{
    QPainterPath path;
    path.moveTo(12, 3);
    path.lineTo(12, 21);
    path.moveTo(3, 12);
    path.lineTo(21, 12);
    // The square from 9 to 15 lies around the centre 12, so the hot spot is the same with it and
    // without it.
    if (onPoint)
        path.addRect(9, 9, 6, 6);
    return drawn(path, Centre, Centre, 1);
}

QCursor magnifier(bool in)
{
    QPainterPath path;
    path.addEllipse(3, 3, 13, 13);
    path.moveTo(14.5, 14.5);
    path.lineTo(21, 21);
    path.moveTo(6.5, 9.5);
    path.lineTo(12.5, 9.5);
    if (in) {
        path.moveTo(9.5, 6.5);
        path.lineTo(9.5, 12.5);
    }
    // The hot spot is the middle of the lens and not of the pixmap; the lens spans 3 to 16, and
    // 9.5 is cut to 9.
    return drawn(path, 9, 9);
}

QCursor make(int id)
{
    switch (id) {
    case CursorText:
        return Qt::IBeamCursor;
    case CursorRefused:
    case CursorNotAllowed:
        return Qt::ForbiddenCursor;
    case CursorHand:
        return Qt::PointingHandCursor;
    case CursorMove:
    case CursorMoveB:
    case CursorMovePaused:
        return Qt::SizeAllCursor;
    case CursorCopy:
    case CursorSlidesCopy:
        return Qt::DragCopyCursor;
    case CursorDragSlide:
    case CursorSlidesMove:
        return Qt::DragMoveCursor;
    case CursorEditPoint:
        return editPoint(true);
    case CursorOverPath:
        return editPoint(false);
    case CursorRotate:
    case CursorRotating:
        return rotation();
    case CursorSizeVertical:
        return Qt::SizeVerCursor;
    case CursorSizeHorizontal:
        return Qt::SizeHorCursor;
    case CursorSizeFalling:
        return Qt::SizeFDiagCursor;
    case CursorSizeRising:
        return Qt::SizeBDiagCursor;
    case CursorCross:
    case CursorTextBoxSample:
        return Qt::CrossCursor;
    case CursorPen:
    case CursorTablePen:
        return pen();
    case CursorTableEraser:
        return eraser();
    case CursorPainter:
        return brush();
    case CursorZoomIn:
    case CursorZoomOut:
        // Both zoom ids share this case; only zooming in gets the upright stroke that makes the
        // minus a plus.
        return magnifier(id == CursorZoomIn);
    case CursorVerticalText:
        return verticalText();
    case CursorRowBorder:
        return splitter(true);
    case CursorColumnBorder:
        return splitter(false);
    case CursorRowFromRight:
        return fatArrow(90);
    case CursorRowFromLeft:
        return fatArrow(-90);
    case CursorColumnFromBelow:
        return fatArrow(180);
    case CursorColumnFromAbove:
        return fatArrow(0);
    case CursorGuideHorizontal:
        return Qt::SplitVCursor;
    case CursorGuideVertical:
        return Qt::SplitHCursor;
    default:
        return Qt::ArrowCursor;
    }
}

}

QCursor cursorShape(int id)
{
    static QHash<int, QCursor> shapes;
    // The table is empty until the first cursor goes in, and that is when its clearing is
    // registered. Cursors hold pixmaps, which must go before the application object does, while a
    // static would live longer.
    if (shapes.isEmpty())
        KAtExit::registerBeforeExit([] { shapes.clear(); });
    auto found = shapes.constFind(id);
    if (found == shapes.constEnd())
        found = shapes.insert(id, make(id));
    return *found;
}

bool isGrip(int id)
{
    // Compares ids and not looks: CursorRotating shares its picture with CursorRotate but isn't
    // listed, and neither is CursorOverPath beside CursorEditPoint.
    constexpr int Grips[] = { CursorSizeVertical, CursorSizeHorizontal, CursorSizeFalling, CursorSizeRising, CursorRowBorder, CursorColumnBorder, CursorGuideHorizontal,
        CursorGuideVertical, CursorRotate, CursorEditPoint };
    return std::find(std::begin(Grips), std::end(Grips), id) != std::end(Grips);
}
