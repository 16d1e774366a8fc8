// How the marks of animations look. Sizes are pixels, at every zoom.
#include "core/app/style/style.h"
#include "core/drawing/shape.h"
#include "core/layer/context.h"
#include "core/paint/painter_ext.h"
#include "vyn/interaction/animation/slide_marks.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QApplication>
#include <QCoreApplication>
#include <QPainter>

#include <algorithm>

// Paints the animation marks over a slide: numbered tags, motion paths with arrows and handles,
// the points of an edited path, a frame around what the hovered effect moves, and a path still
// being drawn. paint() lays everything out, then resets the painter's transform, so the helpers
// work in device pixels and put slide coordinates through toDevice() first. Its order of calls is
// the stacking order, with paths lowest and the current drawing and its hint on top. The helpers
// only read the shared state, and a drag shows through changed() before anything is stored.
static const QColor accent(0xF4, 0x6D, 0x43); ///< stands out on slides of any colour
static const QColor startColor(0, 255, 0), endColor(255, 0, 0);

/// Along the lower edge of the slide.
static void paintHint(QPainter *painter, const QRectF &slide, const QString &text)
{
    if (text.isEmpty())
        return;
    // The text wraps at the width of the slide and sits on its lower edge. Growing the box by 6
    // and lifting it by 16 leaves its bottom 10 scaled pixels above that edge.
    const QRectF words = QFontMetricsF(painter->font()).boundingRect(slide, Qt::AlignHCenter | Qt::AlignBottom | Qt::TextWordWrap, text);
    const QRectF box = words.adjusted(-KQIVStyle::dpiScaled(10), -KQIVStyle::dpiScaled(6), KQIVStyle::dpiScaled(10), KQIVStyle::dpiScaled(6)).translated(0, -KQIVStyle::dpiScaled(16));
    painter->setPen(Qt::NoPen);
    painter->setBrush(QColor(0x26, 0x2E, 0x3E, 220));
    painter->drawRoundedRect(box, KQIVStyle::dpiScaled(4), KQIVStyle::dpiScaled(4));
    painter->setPen(Qt::white);
    painter->drawText(box, Qt::AlignCenter | Qt::TextWordWrap, text);
}

// layOut() has to run before the loops go over m_ways and m_tags. Paths are painted in any case,
// points only while a path is edited, and tags and the target frame only while marks are shown.
void KEzuUilogic::paint(zpt::PainterExt *painter)
{
    const KEzuDocService &marks = KEzuDocService::get();
    if (!slide() || !marks.areInUse() || marks.isPlaying)
        return;
    layOut();
    const zpt::GraphicsStorer state(painter->painter());
    const QTransform transform = toDevice();
    painter->resetTransform();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setFont(QApplication::font());
    for (const KMotionPathObject &way : m_ways)
        paintWay(*painter, way);
    if (marks.edited)
        paintPoints(*painter, transform);
    if (marks.areShown) {
        paintTarget(*painter, transform);
        paintTags(*painter);
    }
    if (marks.drawing.isActive()) {
        painter->setBrush(Qt::NoBrush);
        // Red while the drawing waits for an outline to be picked, black for a path drawn by hand.
        painter->setPen(marks.drawing.wantsOutline() ? Qt::red : Qt::black);
        painter->painter()->drawPath(transform.map(marks.drawing.path()));
        paintHint(*painter, transform.mapRect(slide()->rect()), marks.drawing.hint());
    }
}

/// Beside the mark of the effect behind which others are being dragged.
static void paintDropTip(QPainter *painter, const QRectF &tag)
{
    const QString text = QCoreApplication::translate("KEzuDocService", "Its order is adjusted after this animation");
    const double gap = KQIVStyle::dpiScaled(8), width = painter->fontMetrics().horizontalAdvance(text) + 2 * gap;
    // Left of the tag if there is room, else right of it. With a gap of 8 and a width of 216, a
    // tag at 300 puts the box at 76, but one at 100 would put it at -124, so it goes to the right.
    const double left = tag.left() - width - gap;
    const QRectF box(left > 0 ? left : tag.right() + gap, tag.top(), width, qMax(tag.height(), painter->fontMetrics().height() + gap));
    painter->setPen(Qt::NoPen);
    painter->setBrush(QColor(0x26, 0x2E, 0x3E, 220));
    painter->drawRoundedRect(box, KQIVStyle::dpiScaled(3), KQIVStyle::dpiScaled(3));
    painter->setPen(Qt::white);
    painter->drawText(box, Qt::AlignCenter, text);
}

void KEzuUilogic::paintTags(QPainter *painter) const
{
    const KEzuDocService &marks = KEzuDocService::get();
    const auto has = [](const EffectTagItem &tag, int id) {
        const std::vector<int> ids = tag.all();
        // An id of 0 stands for no effect and must not match, or tags could light up with nothing
        // hovered.
        return id && std::find(ids.begin(), ids.end(), id) != ids.end();
    };
    for (const EffectTagItem &tag : m_tags) {
        const std::vector<int> ids = tag.all();
        // One selected effect is enough to colour a tag that stands for several.
        const bool isChosen = std::any_of(ids.begin(), ids.end(), [this](int id) { return isSelected(id); });
        const bool isLit = has(tag, marks.hovered) || has(tag, marks.dropsAfter);
        // Half a pixel inwards, so that a pen one pixel wide covers whole pixels instead of
        // smearing over two when the place has whole coordinates.
        const QRectF box = tag.place.adjusted(0.5, 0.5, -0.5, -0.5);
        painter->setPen(isChosen ? accent : QColor(0xAF, 0xB3, 0xBD));
        painter->setBrush(isChosen ? isLit ? QColor(0xFF, 0x86, 0x61) : QColor(0xFF, 0xBD, 0xA8) : isLit ? QColor(0xA9, 0xA9, 0xA9) : QColor(0xE5, 0xE5, 0xE5));
        // A second box, shifted down and right, makes a tag of several effects look like a stack.
        // It is drawn first so that the front box covers it.
        if (tag.ids.size() > 1)
            painter->drawRoundedRect(box.translated(KQIVStyle::dpiScaled(2), KQIVStyle::dpiScaled(2)), KQIVStyle::dpiScaled(2), KQIVStyle::dpiScaled(2));
        painter->drawRoundedRect(box, KQIVStyle::dpiScaled(2), KQIVStyle::dpiScaled(2));
        painter->setPen(Qt::black);
        if (tag.number >= 0) {
            painter->drawText(box, Qt::AlignCenter, tag.text());
            continue;
        }
        const QPointF c = box.center();
        // Corners of a lightning bolt as offsets from the centre of the tag, 6.2 by 11.4 pixels
        // before scaling. It takes the place of the number when a click on a shape begins the
        // effect.
        const QPointF bolt[] = { { -1.6, -5.4 }, { 2.4, -5.4 }, { 1.0, -1.8 }, { 3.2, -1.8 }, { -2.0, 6.0 }, { -0.4, 0.9 }, { -3.0, 0.9 } };
        QPolygonF shape;
        for (const QPointF &point : bolt)
            shape.append(c + KQIVStyle::dpiScaled(1) * point);
        painter->setPen(Qt::NoPen);
        painter->setBrush(isChosen ? QColor(0xE9, 0x3A, 0x11) : QColor(Qt::black));
        painter->drawPolygon(shape);
    }
    // After the loop, so that no later tag is painted over the tip.
    const auto drop = std::find_if(m_tags.begin(), m_tags.end(), [&](const EffectTagItem &tag) { return has(tag, marks.dropsAfter); });
    if (drop != m_tags.end())
        paintDropTip(painter, drop->place);
}

/// A triangle that points along the way.
static void drawArrow(QPainter *painter, const QPointF &at, double angle, const QColor &color, bool stops)
{
    painter->save();
    painter->translate(at);
    // QLineF counts angles counterclockwise and QPainter turns clockwise, hence the minus. A path
    // that goes up has the angle 90, and rotate(-90) turns the tip from right to up.
    painter->rotate(-angle);
    painter->setPen(QPen(Qt::black, 1));
    painter->setBrush(color);
    const double half = KQIVStyle::dpiScaled(10), bar = KQIVStyle::dpiScaled(2);
    // In scaled pixels along the path, a start arrow reaches from 0 to 10, ahead of its point. An
    // end arrow reaches from -12 to -3 with a bar from -2 to 0, so it stops exactly at the end of
    // the path.
    const double base = stops ? -KQIVStyle::dpiScaled(12) : 0, tip = stops ? -KQIVStyle::dpiScaled(3) : half;
    painter->drawPolygon(QPolygonF({ { base, -half }, { tip, 0 }, { base, half } }));
    if (stops)
        painter->drawRect(QRectF(-bar, -half, bar, 2 * half));
    painter->restore();
}

void KEzuUilogic::paintWay(QPainter *painter, const KMotionPathObject &way) const
{
    // Compared by address, so this holds only while both refer to the same element of m_ways; a
    // copy would never count as edited.
    const bool isEdited = &way == editedWay();
    const bool isChosen = !isEdited && isSelected(way.id);
    const TurnedPath now = changed(way);
    // While a point is held, the working copy in m_points is painted in full, as the stored path
    // does not have the change yet. Otherwise the path is thinned to m_mostPoints to keep painting
    // quick.
    const QPainterPath path = toDevice().map(isEdited && m_isPointHeld ? m_points->path() : thinnedPath(now.way, m_mostPoints));
    painter->setBrush(Qt::NoBrush);
    // Grey between the dashes, so that it shows on dark slides, too.
    painter->setPen(QColor(128, 128, 128));
    painter->drawPath(path);
    constexpr double Width = 15; // it grows with the slide
    QPen dashes(Qt::black, Width * toDevice().m11(), Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin);
    // Dashes are measured in pen widths: at a scale of 0.1 the pen is 1.5 pixels wide, and dashes
    // and gaps are 3 pixels each. Flat caps keep the gaps from being filled.
    dashes.setDashPattern({ 2, 2 });
    painter->setPen(dashes);
    painter->drawPath(path);
    constexpr double Little = 0.01;
    // An empty path or one without extent has no direction for arrows, and elementAt() below needs
    // at least one element.
    const double length = path.length();
    if (length <= 0)
        return;
    // Angles right at the ends may be without direction.
    const QPointF start = path.elementAt(0), end = path.elementAt(path.elementCount() - 1);
    // Measured in device pixels: ends less than one pixel apart count as closed, and then only the
    // start arrow is drawn.
    const bool isClosed = QLineF(start, end).length() < 1;
    if (isEdited) // the arrows would lie on the points
        return;
    // The direction is taken from a chord over the first hundredth of the length, and over the
    // last one for the end arrow.
    drawArrow(painter, start, QLineF(start, path.pointAtPercent(Little)).angle(), startColor, false);
    if (!isClosed)
        drawArrow(painter, end, QLineF(path.pointAtPercent(1 - Little), end).angle(), endColor, true);
    if (isChosen && m_control->canEdit() && m_drag.grip() == KEzuObjectUilHelper::None)
        paintHandles(painter, now);
}

void KEzuUilogic::paintHandles(QPainter *painter, const TurnedPath &path) const
{
    const QTransform transform = toDevice();
    const double radius = KQIVStyle::dpiScaled(3);
    painter->setPen(Qt::black);
    const auto place = [&](KEzuObjectUilHelper::Grip grip) { return transform.map(KEzuObjectUilHelper::placeOf(path, grip, pixel())); };
    if (!path.isLine())
        painter->drawLine(place(KEzuObjectUilHelper::Top), place(KEzuObjectUilHelper::Turn));
    // The loop counts through the enum, so it relies on LineStart to LineEnd and Turn to Left each
    // being an unbroken run. Reordering Grip would change which handles appear.
    const int first = path.isLine() ? KEzuObjectUilHelper::LineStart : KEzuObjectUilHelper::Turn, last = path.isLine() ? KEzuObjectUilHelper::LineEnd : KEzuObjectUilHelper::Left;
    for (int grip = first; grip <= last; ++grip) {
        painter->setBrush(grip == KEzuObjectUilHelper::Turn ? startColor : QColor(Qt::white));
        painter->drawEllipse(place(KEzuObjectUilHelper::Grip(grip)), radius, radius);
    }
}

void KEzuUilogic::paintPoints(QPainter *painter, const QTransform &transform) const
{
    const KMotionPathObject *way = editedWay();
    if (!way)
        return;
    // During a drag of the whole path the points are rebuilt from changed(), so they travel with
    // it. While a single point is held, they come from the working copy.
    const KEzuObjectEditPoint points = m_isPointHeld ? *m_points : KEzuObjectEditPoint(changed(*way).way, way->path.pointTypes);
    const QPointF half(KQIVStyle::dpiScaled(2), KQIVStyle::dpiScaled(2));
    for (int i = 0; i < points.count(); ++i) {
        const KEzuObjectEditPoint::Point &point = points.point(i);
        const QPointF at = transform.map(point.at);
        // Handles are shown for the active point alone. They are drawn before its square, which
        // then covers the ends of their lines.
        if (i == m_active) {
            painter->setPen(Qt::blue);
            painter->setBrush(Qt::white);
            const std::pair<KEzuObjectEditPoint::Part, QPointF> handles[] = { { KEzuObjectEditPoint::Before, point.before }, { KEzuObjectEditPoint::After, point.after } };
            for (const auto &handle : handles) {
                if (!points.has(i, handle.first))
                    continue;
                const QPointF end = transform.map(handle.second);
                painter->drawLine(at, end);
                painter->drawRect(QRectF(end - half, end + half));
            }
        }
        painter->setPen(Qt::white);
        painter->setBrush(Qt::black);
        painter->drawRect(QRectF(at - half, at + half));
    }
}

/// Around what the effect under the mouse in the list moves.
void KEzuUilogic::paintTarget(QPainter *painter, const QTransform &transform) const
{
    // Without timing, or when nothing known is hovered, the polygon stays empty and nothing is
    // drawn.
    const KEzuEffect *effect = m_timing ? m_timing->find(KEzuDocService::get().hovered) : nullptr;
    const QPolygonF place = effect ? transform.map(frameOf(*effect, slide())) : QPolygonF();
    painter->setBrush(Qt::NoBrush);
    // A wider translucent white line goes beneath the accent line, as a rim against backgrounds of
    // a similar colour.
    painter->setPen(QPen(QColor(255, 255, 255, 90), 4));
    painter->drawPolygon(place);
    painter->setPen(QPen(accent, KQIVStyle::dpiScaled(2)));
    painter->drawPolygon(place);
}
