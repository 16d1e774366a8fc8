#include "vyn/show/player/transition_bodies.h"

#include "vyn/show/player/transition_walls.h"

#include <QLinearGradient>
#include <QPainterPath>
#include <QtMath>

#include <cmath>

namespace transition {

/// Heavy things begin and end slowly.
static double eased(double t)
{
    return t * t * (3 - 2 * t);
}

static int orientationOf(int direction)
{
    return direction == Left || direction == Right ? Vertical : Horizontal;
}

static bool isBackwards(int direction)
{
    return direction == Right || direction == Down;
}

// ---- Turning bodies ----

/// A side of a body that has turned by an angle; the first side faces the screen at 0. out: 1 for a cube before which we
/// stand, -1 for a room in which we are.
static Wall side(const QImage &picture, double angle, double out)
{
    const double c = std::cos(angle), s = std::sin(angle), half = 0.5;
    const double middleX = half - out * half * s, middleZ = out * half * (1 - c);
    const double light = 0.35 + 0.65 * qAbs(c);
    return { &picture, middleX - half * c, middleZ + half * s, middleX + half * c, middleZ - half * s, 0, 1, light,
        light };
}

static void turnBody(const Moment &m, int direction, double out)
{
    const double sign = isBackwards(direction) ? -out : out, angle = eased(m.t) * M_PI_2 * sign;
    paintWalls(m, orientationOf(direction), { side(m.frame.from, angle, out), side(m.frame.to, angle - M_PI_2 * sign, out) });
}

void cube(const Moment &m, int direction)
{
    turnBody(m, direction, 1);
}

void room(const Moment &m, int direction)
{
    turnBody(m, direction, -1);
}

/// outwards: 1 when the wings swing towards us, -1 when they swing away.
static void openWings(const Moment &m, int orientation, double outwards)
{
    constexpr double FarAway = 0.8;
    const double t = eased(m.t), angle = t * M_PI_2, reach = 0.5 * std::cos(angle), near = -0.5 * std::sin(angle) * outwards;
    const double light = 1 - 0.6 * t, back = FarAway * (1 - t);
    std::vector<Wall> walls { { &m.frame.to, 0, back, 1, back, 0, 1, 0.4 + 0.6 * t, 0.4 + 0.6 * t } };
    if (m.t < 1) {
        walls.push_back({ &m.frame.from, 0, 0, reach, near, 0, 0.5, 1, light });
        walls.push_back({ &m.frame.from, 1 - reach, near, 1, 0, 0.5, 1, light, 1 });
    }
    paintWalls(m, orientation, walls);
}

void doors(const Moment &m, int orientation)
{
    openWings(m, orientation, 1);
}

void window(const Moment &m, int orientation)
{
    openWings(m, orientation, -1);
}

void flip(const Moment &m, int direction)
{
    if (m.t >= 1)
        return m.draw(m.frame.to);
    const double angle = eased(m.t) * M_PI, reach = 0.5 * qAbs(std::cos(angle)), back = 0.5 * std::sin(angle);
    const bool isTurned = m.t > 0.5;
    // The edge that leads comes nearer; none comes through the screen.
    const double near = isBackwards(direction) == isTurned ? 0 : 2 * back, light = 1 - back;
    paintWalls(m, orientationOf(direction), { { isTurned ? &m.frame.to : &m.frame.from, 0.5 - reach, near, 0.5 + reach, 2 * back - near, 0, 1, light, light } });
}

void passBy(const Moment &m, int direction)
{
    constexpr double Gap = 0.15, FarAway = 0.6;
    const double way = eased(m.t) * (1 + Gap), depth = FarAway * std::sin(M_PI * m.t), sign = isBackwards(direction) ? 1 : -1;
    const double from = sign * way, to = sign * (way - 1 - Gap);
    paintWalls(m, orientationOf(direction), { { &m.frame.from, from, depth, from + 1, depth }, { &m.frame.to, to, depth, to + 1, depth } });
}

// ---- Paper that rolls ----

/// Pieces of one sheet, each of which begins where the last one ends.
class Sheet {
public:
    /// isMirrored: the back has a picture of its own, which isn't that of the front shining through.
    Sheet(const QImage &front, const QImage &back, bool isMirrored)
        : m_front(front)
        , m_back(back)
        , m_isMirrored(isMirrored)
    {
    }
    /// slope: 0 lies flat and leads to the right, half a turn leads back over it.
    void add(double length, double slope)
    {
        if (length <= 0)
            return;
        const double x = m_x + length * std::cos(slope), z = m_z - length * std::sin(slope), place = m_place + length;
        const bool isBack = seenAt(x, z) < seenAt(m_x, m_z);
        const double light = 0.5 + 0.5 * qAbs(std::cos(slope));
        const double from = isBack && m_isMirrored ? 1 - m_place : m_place, to = isBack && m_isMirrored ? 1 - place : place;
        walls.push_back({ isBack ? &m_back : &m_front, m_x, m_z, x, z, from, to, light, light });
        m_x = x;
        m_z = z;
        m_place = place;
    }
    double rest() const { return 1 - m_place; }
    std::vector<Wall> walls;

private:
    const QImage &m_front, &m_back;
    bool m_isMirrored;
    double m_x = 0, m_z = 0, m_place = 0;
};

/// What rolls to the right is rolled to the left in a mirror.
static void paintRolled(const Moment &m, int direction, std::vector<Wall> walls)
{
    walls.push_back({ &m.frame.to, 0, 1e-6, 1, 1e-6 });
    if (direction == Right) {
        for (Wall &wall : walls) {
            wall.x0 = 1 - wall.x0;
            wall.x1 = 1 - wall.x1;
            wall.from = 1 - wall.from;
            wall.to = 1 - wall.to;
        }
    }
    paintWalls(m, Vertical, walls);
}

/// How the old slide shines through its paper.
static const QImage &backOf(const Moment &m)
{
    static thread_local QImage back;
    static thread_local qint64 key = 0;
    if (m.frame.from.isNull())
        return m.frame.from;
    if (key != m.frame.from.cacheKey()) {
        key = m.frame.from.cacheKey();
        back = m.frame.from.convertToFormat(QImage::Format_RGB32);
        back.setDevicePixelRatio(1);
        QPainter(&back).fillRect(back.rect(), QColor(255, 255, 255, 205));
    }
    return back;
}

void curlPage(const Moment &m, int direction)
{
    if (m.t >= 1)
        return m.draw(m.frame.to);
    constexpr int Steps = 12;
    const double t = eased(m.t), radius = 0.09 * std::sqrt(t);
    Sheet sheet(m.frame.from, backOf(m), false);
    sheet.add(1 - 1.15 * t, 0);
    for (int i = 0; i < Steps && sheet.rest() > 0; ++i)
        sheet.add(qMin(sheet.rest(), M_PI * radius / Steps), M_PI * (i + 0.5) / Steps);
    sheet.add(sheet.rest(), M_PI);
    paintRolled(m, direction, sheet.walls);
}

void turnPage(const Moment &m, int direction)
{
    if (m.t >= 1)
        return m.draw(m.frame.to);
    constexpr int Steps = 16;
    constexpr double Lead = 0.35; // of the outer edge, which the hand lifts first
    Sheet sheet(m.frame.from, m.frame.to, true);
    sheet.add(0.5, 0);
    for (int i = 0; i < Steps; ++i) {
        const double late = Lead * (1 - (i + 0.5) / Steps);
        sheet.add(0.5 / Steps, M_PI * eased(qBound(0.0, m.t * (1 + Lead) - late, 1.0)));
    }
    paintRolled(m, direction, sheet.walls);
}

// ---- Paper that is folded ----

static QPolygonF cornersOf(const QRectF &area)
{
    return { { area.topLeft(), area.topRight(), area.bottomRight(), area.bottomLeft() } };
}

/// The part of a convex polygon for which the distance from the line is not above 0.
static QPolygonF cut(const QPolygonF &polygon, const QPointF &normal, double line, bool beyond)
{
    QPolygonF kept;
    const double sign = beyond ? -1 : 1;
    const auto distance = [&](const QPointF &p) { return sign * (QPointF::dotProduct(p, normal) - line); };
    for (int i = 0; i < polygon.size(); ++i) {
        const QPointF a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        const double da = distance(a), db = distance(b);
        if (da <= 0)
            kept.append(a);
        if ((da < 0 && db > 0) || (da > 0 && db < 0))
            kept.append(a + (b - a) * (da / (da - db)));
    }
    return kept;
}

static void fill(QPainter *painter, const QPolygonF &polygon, const QBrush &brush)
{
    QPainterPath path;
    path.addPolygon(polygon);
    painter->fillPath(path, brush);
}

void peelOff(const Moment &m, int direction)
{
    m.draw(m.frame.to);
    if (m.t >= 1)
        return;
    const QRectF area(m.area);
    // The fold lies across the way from the lower corner to the upper one.
    const double angle = qDegreesToRadians(direction == Left ? 35.0 : 145.0);
    const QPointF normal(std::cos(angle), std::sin(angle));
    const QPolygonF sheet = cornersOf(area);
    double first = 1e9, last = -1e9;
    for (const QPointF &corner : sheet) {
        first = qMin(first, QPointF::dotProduct(corner, normal));
        last = qMax(last, QPointF::dotProduct(corner, normal));
    }
    const double line = last - (last - first) * eased(m.t);
    QPainter *painter = m.painter;
    const double shade = area.width() * 0.05;
    const QPolygonF lying = cut(sheet, normal, line, false);

    QLinearGradient below(normal * line, normal * (line + shade));
    below.setColorAt(0, QColor(0, 0, 0, 110));
    below.setColorAt(1, QColor(0, 0, 0, 0));
    if (m.t > 0)
        fill(painter, cut(cut(sheet, normal, line, true), normal, line + shade, false), below);

    painter->save();
    QPainterPath path;
    path.addPolygon(lying);
    painter->setClipPath(path, Qt::IntersectClip);
    m.draw(m.frame.from);
    painter->restore();

    QPolygonF back = cut(sheet, normal, line, true);
    for (QPointF &point : back)
        point -= normal * (2 * (QPointF::dotProduct(point, normal) - line));
    QLinearGradient paper(normal * line, normal * (line - (last - line) - 1));
    paper.setColorAt(0, QColor(150, 150, 150));
    paper.setColorAt(0.12, QColor(250, 250, 250));
    paper.setColorAt(0.4, QColor(225, 225, 225));
    paper.setColorAt(1, QColor(240, 240, 240));
    painter->setRenderHint(QPainter::Antialiasing);
    fill(painter, back, paper);
}

void paperPlane(const Moment &m, int direction)
{
    m.draw(m.frame.to);
    if (m.t >= 1)
        return;
    const auto phase = [&m](double from, double to) { return eased(qBound(0.0, (m.t - from) / (to - from), 1.0)); };
    const double corners = phase(0, 0.35), folded = phase(0.3, 0.5), flight = phase(0.4, 1);
    const QRectF area(m.area);
    const double w = area.width(), h = area.height(), size = 1 - 0.45 * corners - 0.25 * flight;

    QPainter *painter = m.painter;
    painter->save();
    painter->translate(area.center());
    if (direction == Left)
        painter->scale(-1, 1);
    // It dips before it rises and leaves.
    painter->translate(flight * w * 1.1, h * (0.25 * std::sin(M_PI * flight) - 0.45 * flight * flight));
    painter->rotate(12 * std::sin(M_PI * qMin(1.0, flight * 1.4)) - 25 * flight);
    painter->scale(size, size * (1 - 0.65 * folded));
    painter->translate(-w / 2, -h / 2);

    // Without the two corners at its head, which are folded to the middle.
    const QPolygonF body { { { 0, 0 }, { w - h / 2, 0 }, { w, h / 2 }, { w - h / 2, h }, { 0, h } } };
    const QPolygonF outline = corners > 0 ? body : cornersOf({ 0, 0, w, h });
    painter->save();
    QPainterPath path;
    path.addPolygon(outline);
    painter->setClipPath(path, Qt::IntersectClip);
    if (direction == Left) {
        // The picture itself is not mirrored.
        painter->translate(w, 0);
        painter->scale(-1, 1);
    }
    if (m.frame.from.isNull())
        painter->fillRect(QRectF(0, 0, w, h), Qt::black);
    else
        painter->drawImage(QPointF(), m.frame.from);
    painter->restore();

    painter->setRenderHint(QPainter::Antialiasing);
    for (const bool lower : { false, true }) {
        if (corners <= 0)
            break;
        const double y = lower ? h : 0;
        const QPointF corner = QPointF(w, y) + QPointF(-h / 2, lower ? -h / 2 : h / 2) * corners;
        fill(painter, { { { w - h / 2, y }, corner, { w, h / 2 } } }, lower ? QColor(205, 208, 212) : QColor(238, 240, 243));
    }
    // Where it is folded, one wing lies in the shade.
    if (folded > 0)
        fill(painter, { { { 0, h / 2 }, { w, h / 2 }, { w - h / 2, h }, { 0, h } } }, QColor(0, 0, 0, int(90 * folded)));
    painter->restore();
}

}
