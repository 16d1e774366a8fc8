/*
 * Places the handles of a shape or line once, in the constructor, and answers hit tests, painting
 * and repaint areas from that one list. Points are kept in the shape's own coordinates and mapped
 * by m_toDrawing when used, so a turned shape needs no special case. The list's order matters:
 * adjustments stand in front, at() prefers the earlier of two equally near handles, and paint()
 * runs backwards to put that one on top. Size, transform and zoom are a snapshot, so a changed
 * shape needs a new object, and the visual must outlive it.
 */
#include "core/edit/shape_handles.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/rubber.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/place_of_words.h"
#include "core/layer/reach.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame_visual.h"

#include <cmath>

namespace drawing {

namespace {

// Twips at a zoom of 1; 15 are a pixel on a screen of 96 dots per inch.
constexpr double HalfSide = 45;
// From the centre, so twice HalfSide: 6 pixels at zoom 1, before reachOfPointer() scales it.
constexpr double Reach = 90; // nobody hits the little squares exactly
constexpr double Spread = 90; // by which thin shapes push their handles apart
constexpr double RotateDistance = 270;
constexpr double RotateRadius = 60, AdjustRadius = 60;
constexpr double TextDistance = 60; // more, when the shape takes text
constexpr double TextBand = 105, TwipsPerPixel = 15;

const QColor FrameColor(0x7F, 0x86, 0x91);
const QColor AdjustFill(0xFF, 0xC8, 0x3D);

bool isLine(const AbstractShape *shape)
{
    return shape->geometryType() == ShapeLine || shape->geometryType() == ShapeLineInv;
}

}

// A zoom of 0 or less counts as 1, because length() divides by it.
ShapeHandles::ShapeHandles(const ShapeVisual *visual, double zoom, bool single)
    : m_toDrawing(visual->calcTransFromCurrent2Layer())
    , m_size(visual->rect().size())
    , m_visual(visual)
    , m_zoom(zoom > 0 ? zoom : 1)
{
    const AbstractShape *shape = visual->coreShape();
    const double w = m_size.width(), h = m_size.height();
    bool hasWords = false;
    m_text = shape->hasTextFrame() && !shape->isGroupShape();
    m_framed = m_text || shape->isGroupShape() || shape->hasChart();
    m_line = shape->isConnector() || isLine(shape);
    if (const AbstractTextframeVisual *text = m_text ? visual->textFrameVisual() : nullptr)
        hasWords = text->hasText();
    // Below 105 twips in both directions the ends move out diagonally until the longer side spans
    // 105. With w = 45 and h = 15, apart is 30 and the ends stand at (-30, -30) and (75, 45).
    if (m_line) {
        // Ends of a tiny line would lie on top of each other.
        const double apart = w < TextBand && h < TextBand ? (TextBand - qMax(w, h)) / 2 : 0;
        const bool docks = shape->isConnector();
        m_dots = apart != 0 && docks;
        m_handles.append({ docks ? HitConnectorStart : HitTopLeft, -1, { -apart, -apart } });
        m_handles.append({ docks ? HitConnectorEnd : HitBottomRight, -1, { w + apart, h + apart } });
    }

    if (single && !shape->isGroupShape() && !shape->isChildShape() && !shape->testLock(LockAdjustHandles)) {
        // Worked out in EMU and scaled back to twips. Prepending reverses the order of the
        // adjustments, but code and adjust still carry the index i.
        const Geometry2D geometry = visual->geometry2D();
        const QVector<QPointF> places = geometry.interpretControlPoints(m_size * EmuPerTwip, {}, 1 / EmuPerTwip);
        for (int i = 0; i < places.size(); ++i)
            m_handles.prepend({ HitAdjust + i, i, places[i] });
    }
    // A line has its two ends instead of a frame. m_rotates stays false, so paint() draws no stem.
    if (m_line)
        return;

    m_rotates = shape->canRotate();
    if (m_rotates) {
        // Text lifts the stem's foot 60 twips off the top edge, so at zoom 1 the handle stands 330
        // above the shape instead of 270.
        m_rotateFoot = { w / 2, m_text ? -length(TextDistance) : 0 };
        m_handles.append({ HitRotate, -1, m_rotateFoot - QPointF(0, length(RotateDistance)) });
    }
    if (shape->testLock(LockResize))
        return;
    const double side = length(Spread);
    // At zoom 1 a shape narrower than 135 twips gets 45 more on both sides: one 100 wide has its
    // corner handles at -45 and 145.
    const double moreX = w < 1.5 * side ? side / 2 : 0, moreY = h < 1.5 * side ? side / 2 : 0;
    const QRectF frame(-moreX, -moreY, w + 2 * moreX, h + 2 * moreY);
    // Words are moved by their border; above and below short ones it stays free.
    const double leastWidth = (hasWords ? 6 : 2) * side;
    // Relies on the codes from HitTopLeft to HitLeft being consecutive. Corners are never skipped.
    // At zoom 1 the side handles need a height over 180, the top and bottom ones a width over 180,
    // or over 540 with words.
    for (int code = HitTopLeft; code <= HitLeft; ++code) {
        const bool beside = code == HitRight || code == HitLeft, above = code == HitTop || code == HitBottom;
        // No room for the middle ones.
        if ((beside && h <= 2 * side) || (above && w <= leastWidth))
            continue;
        m_handles.append({ code, -1, HitTestDrawHelper::handlePlace(frame, code) });
    }
}

// In the order of handles(), so an index fits both lists.
QVector<QPointF> ShapeHandles::places() const
{
    QVector<QPointF> places;
    for (const Handle &handle : m_handles)
        places.append(m_toDrawing.map(handle.point));
    return places;
}

const ShapeHandles::Handle *ShapeHandles::at(const QPointF &point) const
{
    const bool isInside = QRectF(QPointF(), m_size).contains(m_toDrawing.inverted().map(point));
    const double room = SmallPart * qMin(m_size.width(), m_size.height());
    const double farthest = length(Reach) * reachOfPointer();
    // Inside, the reach shrinks with the shorter side, though not below half a square, so that a
    // small shape keeps room to be pressed between its handles.
    const double reach = isInside ? qBound(length(HalfSide), room, farthest) : farthest;
    const Handle *nearest = nullptr;
    double least = reach;
    for (const Handle &handle : m_handles) {
        const QPointF way = m_toDrawing.map(handle.point) - point;
        double away = qMax(std::abs(way.x()), std::abs(way.y()));
        // Where an adjustment lies on another handle, it is taken where it is seen, the other one around it.
        if (handle.adjust >= 0)
            away += way.manhattanLength() <= length(AdjustRadius) ? -length(Reach) : length(1);
        // A first handle exactly at the limit still counts; later ones must be strictly nearer.
        // Within its diamond an adjustment gets a negative distance: 30 away at zoom 1 gives 30 -
        // 90 = -60, which beats even a square centred under the pointer. Outside the diamond the
        // added 1 makes it lose a tie.
        if (away < least || (!nearest && away <= least)) {
            nearest = &handle;
            least = away;
        }
    }
    return nearest;
}

bool ShapeHandles::mayReach(const ShapeVisual *visual, double zoom, const QPointF &point)
{
    // The farthest a handle can stand off, plus the reach: 510 twips if reachOfPointer() is 1, and
    // 1020 at zoom 0.5. Above zoom 1 it is not shrunk, so the answer errs towards yes. Adjustments
    // are left out, as several selected shapes show none.
    const double farthest = RotateDistance + TextDistance + Spread + Reach * reachOfPointer();
    const double around = farthest / std::min(zoom > 0 ? zoom : 1, 1.0);
    return visual->calcTransFromCurrent2Layer().mapRect(QRectF(QPointF(), visual->rect().size())).adjusted(-around, -around, around, around).contains(point);
}

bool ShapeHandles::onTextBorder(const QPointF &point) const
{
    // An empty rectangle contains nothing, so the first call tests the outer band alone and the
    // words are measured just for points within it. Without a text visual the whole shape is
    // excluded, which leaves the ring outside.
    const QRectF whole(QPointF(), m_size);
    // Clicks on words are for the text, which takes a while to measure.
    return m_text && !m_line && isAround({}, point) && isAround(m_visual->textFrameVisual() ? placeOfWords(m_visual, length(TwipsPerPixel)) : whole, point);
}

bool ShapeHandles::onBorder(const QPointF &point) const { return isAround({ QPointF(0, 0), m_size }, point); }

bool ShapeHandles::isAround(const QRectF &inner, const QPointF &point) const
{
    const QPointF p = m_toDrawing.inverted().map(point);
    const double band = length(TextBand);
    return QRectF(QPointF(0, 0), m_size).adjusted(-band, -band, band, band).contains(p) && !inner.contains(p);
}

void ShapeHandles::paint(zpt::PainterExt *painter, Style style) const
{
    zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHint(QPainter::Antialiasing);
    if (m_framed && !m_line) {
        QPainterPath frame;
        frame.addPolygon(m_toDrawing.map(QPolygonF(QRectF(QPointF(0, 0), m_size))));
        QPen pen = zpt::PainterFactory::hairLinePen(FrameColor);
        if (style == EditingText)
            pen.setDashPattern({ 4, 3 });
        painter->strokePath(frame, pen, true);
    }
    if (m_rotates) {
        QPainterPath stem(m_toDrawing.map(m_rotateFoot));
        stem.lineTo(m_toDrawing.map(m_rotateFoot - QPointF(0, length(RotateDistance))));
        painter->strokePath(stem, zpt::PainterFactory::hairLinePen(FrameColor), true);
    }
    painter->setPen(zpt::PainterFactory::hairLinePen(FrameColor));
    // Merely moved or scaled squares keep their edges along the pixel rows. A turn, even by 90
    // degrees, has a higher type and gets smoothing.
    const bool isUpright = m_toDrawing.type() <= QTransform::TxScale;
    // What a click takes first lies on top.
    for (int i = m_handles.size() - 1; i >= 0; --i) {
        const Handle &handle = m_handles[i];
        const bool isAdjust = handle.adjust >= 0, isRound = handle.code == HitRotate || m_dots;
        const double r = length(isAdjust ? AdjustRadius : isRound ? RotateRadius : HalfSide);
        const QPointF p = m_toDrawing.map(handle.point);
        painter->setBrush(isAdjust ? AdjustFill : QColor(Qt::white));
        // Smoothed edges would blur small squares.
        painter->painter()->setRenderHint(QPainter::Antialiasing, isAdjust || isRound || !isUpright);
        // The diamond covers the same points as the manhattanLength test in at(), so what is seen
        // is what gets taken. Squares are mapped and turn with the shape; diamonds and circles
        // stay upright.
        if (isAdjust)
            painter->painter()->drawPolygon(QPolygonF(
                QVector<QPointF> { p + QPointF(0, -r), p + QPointF(r, 0), p + QPointF(0, r), p - QPointF(r, 0) }));
        else if (isRound)
            painter->painter()->drawEllipse(p, r, r);
        else
            painter->painter()->drawPolygon(m_toDrawing.map(QPolygonF(QRectF(handle.point - QPointF(r, r), QSizeF(2 * r, 2 * r)))));
    }
}

QRectF ShapeHandles::bounds() const
{
    // The largest radius plus a pixel, 75 twips at zoom 1. A turned square fits too, as its
    // corners are about 64 from its centre.
    const double r = length(RotateRadius) + length(15);
    QRectF box = m_toDrawing.mapRect(QRectF(QPointF(0, 0), m_size)).adjusted(-r, -r, r, r);
    // The stem needs no box of its own: it runs between the shape and the rotate handle, and the
    // united box spans both.
    for (const Handle &handle : m_handles) {
        const QPointF p = m_toDrawing.map(handle.point);
        box |= QRectF(p.x() - r, p.y() - r, 2 * r, 2 * r);
    }
    return box;
}

}
