/*
 * Writes a document out as markup and draws the markers of its lines as plain groups behind each
 * of them. Drawer goes through the tree; after an element it asks the inherited style for markers,
 * gets the corners of the shape with their directions, and adds a moved, turned and scaled copy of
 * the marker at each corner that has one. Corners come from Walk, which the readers of paths,
 * lines and polygons feed. Limits on corners and bytes keep small files from growing without end.
 */
#include "core/paint/svg_markers.h"

#include "core/paint/svg_tree.h"

#include <QHash>
#include <QPointF>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>

namespace zpt {

namespace {

/// A point of a line, with the ways that lead to it and on from it. Null where there is none.
struct Corner {
    QPointF at, before, behind;
};

constexpr size_t MostCorners = 20000;

// Each step completes two corners: it gives the last one its way on and the new one the way that
// led there. After moveTo a corner has no way before it, and the one before the jump no way on.
class Walk {
public:
    std::vector<Corner> corners;

    void moveTo(const QPointF &to)
    {
        m_begin = to;
        corners.push_back({ to, {}, {} });
    }
    /// leaving, arriving: the directions there.
    void goTo(const QPointF &to, QPointF leaving, QPointF arriving)
    {
        // A null direction means that the line is straight, or that a curve has none of its own
        // there.
        const QPointF straight = to - at();
        leaving = leaving.isNull() ? straight : leaving;
        arriving = arriving.isNull() ? straight : arriving;
        if (!corners.empty())
            corners.back().behind = leaving;
        corners.push_back({ to, arriving, {} });
    }
    // Adds a corner at the start of the current part, from where relative commands then count on.
    void close() { goTo(m_begin, {}, {}); }
    QPointF at() const { return corners.empty() ? QPointF() : corners.back().at; }

private:
    QPointF m_begin;
};

/// Along an arc of an ellipse, from its two ends.
void arcTo(Walk &walk, QSizeF radius, double degrees, bool isLarge, bool isClockwise, const QPointF &to)
{
    // Works with the middle between the ends as origin and the axes of the ellipse as directions,
    // so the arc begins at (x, y) and ends at (-x, -y).
    const QPointF from = walk.at(), half = (from - to) / 2;
    const double turn = degrees * M_PI / 180, c = std::cos(turn), s = std::sin(turn);
    const double x = c * half.x() + s * half.y(), y = c * half.y() - s * half.x();
    double rx = std::abs(radius.width()), ry = std::abs(radius.height());
    // Without a radius there is no ellipse, and a straight line takes its place. This also keeps
    // the divisions below from dividing by zero.
    if (rx <= 0 || ry <= 0 || half.isNull())
        return walk.goTo(to, {}, {});
    // Above 1 the ellipse is too small to reach both ends and is enlarged until it just does: with
    // radius 5 and ends 20 apart it is 10 / 5 = 2, which makes the radius 10.
    const double least = std::sqrt(x * x / rx / rx + y * y / ry / ry);
    rx *= std::max(1.0, least), ry *= std::max(1.0, least);
    const double across = rx * rx * y * y + ry * ry * x * x;
    // How far the centre lies from the middle of the ends; the two flags choose the side. With
    // radius 5 and ends 6 apart, 625 / 225 - 1 has the root 4 / 3, so the centre is 4 away.
    // Rounding could bring the difference just below 0, hence the bound.
    const double out = std::sqrt(std::max(0.0, rx * rx * ry * ry / across - 1)) * (isLarge == isClockwise ? -1 : 1);
    const QPointF middle(out * rx * y / ry, -out * ry * x / rx);
    const auto tangent = [&](const QPointF &end) { // at a point, told from the middle and as if nothing were turned
        const QPointF on = end - middle;
        const QPointF along = QPointF(-on.y() * rx / ry, on.x() * ry / rx) * (isClockwise ? 1 : -1);
        return QPointF(c * along.x() - s * along.y(), s * along.x() + c * along.y());
    };
    // Both directions point along the arc as it is drawn, from the first end to the second.
    walk.goTo(to, tangent({ x, y }), tangent({ -x, -y }));
}

std::vector<Corner> pathCorners(const QString &data)
{
    Walk walk;
    SvgNumbers in(data);
    QChar command;
    QPointF control; // of the curve before
    QChar last;
    while (!in.atEnd() && walk.corners.size() < MostCorners) {
        // Without a letter the last command is repeated with new numbers.
        const QChar next = in.letter();
        if (!next.isNull())
            command = next;
        else if (command.toUpper() == QLatin1Char('M')) // further points are lines
            command = command.isLower() ? QLatin1Char('l') : QLatin1Char('L');
        else if (command.isNull() || command.toUpper() == QLatin1Char('Z'))
            break;
        // Absolute commands count from the origin, relative ones from the last corner.
        const QPointF now = walk.at(), from = command.isLower() ? now : QPointF();
        const char kind = command.toUpper().toLatin1(), before = last.toUpper().toLatin1();
        switch (kind) {
        case 'M': walk.moveTo(from + in.point()); break;
        case 'L': walk.goTo(from + in.point(), {}, {}); break;
        case 'H': walk.goTo({ from.x() + in.number(), now.y() }, {}, {}); break;
        case 'V': walk.goTo({ now.x(), from.y() + in.number() }, {}, {}); break;
        case 'C':
        case 'S': {
            // Reads in the order of the file: first control point, second, end. S mirrors the last
            // control point if a cubic curve came before: at (10, 0) with (8, 3) it gets (12, -3).
            const QPointF first = kind == 'C' ? from + in.point() : before == 'C' || before == 'S' ? now * 2 - control : now;
            control = from + in.point();
            const QPointF to = from + in.point();
            // Where a control point lies on its end of the curve, the other one tells the
            // direction.
            walk.goTo(to, first == now ? control - now : first - now, to == control ? to - first : to - control);
            break;
        }
        case 'Q':
        case 'T': {
            // T mirrors the last control point only after another quadratic curve; otherwise it is
            // the current point, and the direction there becomes that of a straight line.
            control = kind == 'Q' ? from + in.point() : before == 'Q' || before == 'T' ? now * 2 - control : now;
            const QPointF to = from + in.point();
            walk.goTo(to, control - now, to - control);
            break;
        }
        case 'A': {
            // Each value is read by a statement of its own, since C++ doesn't fix the order in
            // which arguments are worked out.
            const QPointF radius = in.point();
            const double turn = in.number();
            const bool isLarge = in.flag(), isClockwise = in.flag();
            arcTo(walk, { radius.x(), radius.y() }, turn, isLarge, isClockwise, from + in.point());
            break;
        }
        case 'Z': walk.close(); break;
        // An unknown letter ends the path; the corners found so far keep their markers.
        default: return walk.corners;
        }
        last = command;
    }
    return walk.corners;
}

/// Empty for shapes that have no markers.
std::vector<Corner> cornersOf(const SvgNode &node)
{
    const QString kind = node.kind();
    if (kind == QLatin1String("path"))
        return pathCorners(node.attribute(QStringLiteral("d")));
    Walk walk;
    const auto number = [&node](const char *name) { return SvgNumbers(node.attribute(QLatin1String(name))).number(); };
    if (kind == QLatin1String("line")) {
        walk.moveTo({ number("x1"), number("y1") });
        walk.goTo({ number("x2"), number("y2") }, {}, {});
    } else if (kind == QLatin1String("polyline") || kind == QLatin1String("polygon")) {
        SvgNumbers in(node.attribute(QStringLiteral("points")));
        while (!in.atEnd() && walk.corners.size() < MostCorners) {
            const QPointF at = in.point();
            walk.corners.empty() ? walk.moveTo(at) : walk.goTo(at, {}, {});
        }
        // The first point comes again as the last corner: a triangle has four, with the start and
        // the end marker in one place.
        if (kind == QLatin1String("polygon") && !walk.corners.empty())
            walk.close();
    }
    return walk.corners;
}

double angleOf(const QPointF &way)
{
    // Degrees as rotate() takes them: y points down, so (0, 1) is 90. A null way gives 0.
    return std::atan2(way.y(), way.x()) * 180 / M_PI;
}

QPointF unit(const QPointF &way)
{
    // Makes the ways before and behind a corner weigh the same, whatever their lengths. A null way
    // stays null instead of dividing by zero.
    const double length = std::hypot(way.x(), way.y());
    return length > 0 ? way / length : QPointF();
}

class Drawer {
public:
    explicit Drawer(const SvgNode &document)
        : m_styles(document)
    {
        learn(document);
    }

    void write(const SvgNode &node)
    {
        // Nodes without a name hold text, which has to be escaped again.
        if (node.name.isEmpty()) {
            result += node.text.toHtmlEscaped().toUtf8();
            for (const SvgNode &child : node.children)
                write(child);
            return;
        }
        m_around.push_back(&node);
        writeStart(result, node);
        for (const SvgNode &child : node.children)
            write(child);
        result += "</" + node.name.toUtf8() + '>';
        // Comes after the end tag, so markers lie above their line. Shapes inside a marker get
        // none, or a marker that uses itself would never end.
        if (!m_markers.isEmpty() && !m_isInMarker && result.size() < MostBytes)
            addMarkers(node);
        // Must wait for the markers, as their properties are looked up from the element at the end
        // of m_around.
        m_around.pop_back();
    }
    QByteArray result;

private:
    static constexpr int MostBytes = 4 << 20; // the renderer keeps thirty times as much

    void learn(const SvgNode &node)
    {
        if (node.kind() == QLatin1String("marker"))
            m_markers.insert(node.attribute(QStringLiteral("id")), &node);
        for (const SvgNode &child : node.children)
            learn(child);
    }

    QString property(const QString &name) const { return m_styles.inherited(m_around, name); }

    const SvgNode *marker(const char *place) const
    {
        static const QRegularExpression address(QStringLiteral("url\\(\\s*[\"']?#([^)\"']+)"));
        // The property for one place goes before the one for all places.
        QString value = property(QLatin1String(place));
        if (value.isEmpty())
            value = property(QStringLiteral("marker"));
        return m_markers.value(address.match(value).captured(1).trimmed());
    }

    void addMarkers(const SvgNode &node)
    {
        const SvgNode *start = marker("marker-start"), *middle = marker("marker-mid"), *end = marker("marker-end");
        if (!start && !middle && !end)
            return;
        const std::vector<Corner> corners = cornersOf(node);
        // Other elements end here as well, as they have no corners.
        if (corners.size() < 2)
            return;
        const QString transform = node.attribute(QStringLiteral("transform"));
        const QByteArray group = node.groupName().toUtf8();
        // The markers stand beside the line, not in it, so the group has to repeat the line's own
        // transform.
        result += '<' + group + (transform.isEmpty() ? QByteArray() : " transform=\"" + transform.toHtmlEscaped().toUtf8() + '"') + '>';
        for (size_t i = 0; i < corners.size(); ++i) {
            // The first corner gets the start marker, the last the end marker, and those between
            // them the middle one.
            const SvgNode *each = i == 0 ? start : i + 1 == corners.size() ? end : middle;
            if (each && result.size() < MostBytes)
                add(*each, corners[i], i == 0, group);
        }
        result += "</" + group + '>';
    }

    void add(const SvgNode &marker, const Corner &corner, bool isStart, const QByteArray &group)
    {
        const auto number = [&marker](const char *name, double missing) {
            const QString value = marker.attribute(QLatin1String(name));
            return value.isEmpty() ? missing : SvgNumbers(value).number();
        };
        const QString orient = marker.attribute(QStringLiteral("orient"));
        double angle = 0;
        // Halves the angle at a corner: coming from the left and going down gives (1, 0) + (0, 1),
        // which is 45 degrees. At an open end only one way counts. Orientations that begin with
        // "auto" but say more turn the start marker round.
        if (orient.startsWith(QLatin1String("auto")))
            angle = angleOf(unit(corner.before) + unit(corner.behind)) + (isStart && orient != QLatin1String("auto") ? 180 : 0);
        else
            angle = SvgNumbers(orient).number();
        const QString stroke = property(QStringLiteral("stroke-width"));
        const bool isFixed = marker.attribute(QStringLiteral("markerUnits")) == QLatin1String("userSpaceOnUse");
        // Markers grow with the width of their line unless they are in the units of the drawing.
        double scale = isFixed || stroke.isEmpty() ? 1 : SvgNumbers(stroke).number();
        QPointF reference(number("refX", 0), number("refY", 0));
        // The first two numbers are passed over, the next two are the size. A box of 10 by 10 with
        // the usual width of 3 gives .3, and a line of width 2 makes it .6. The smaller ratio
        // keeps the proportions.
        if (SvgNumbers box(marker.attribute(QStringLiteral("viewBox"))); !box.atEnd()) {
            box.point();
            const QPointF size = box.point();
            if (size.x() > 0 && size.y() > 0)
                scale *= std::min(number("markerWidth", 3) / size.x(), number("markerHeight", 3) / size.y());
        }
        // A value that isn't finite would spoil the transform and becomes 0. In the group below
        // transforms apply from the right: the reference point goes to the origin, then is scaled,
        // turned and moved to the corner.
        const auto text = [](double value) { return QByteArray::number(std::isfinite(value) ? value : 0, 'f', 6); };
        // It has its own look, not that of the line.
        result += '<' + group + " fill=\"black\" stroke=\"none\" stroke-width=\"1\" stroke-dasharray=\"none\" transform=\"translate("
            + text(corner.at.x()) + ' ' + text(corner.at.y()) + ") rotate(" + text(angle) + ") scale(" + text(scale) + ") translate("
            + text(-reference.x()) + ' ' + text(-reference.y()) + ")\">";
        // A second group with the marker's name changed and only its styling left, which overrides
        // the black of the outer one. Its id and sizes must not appear again with each copy.
        SvgNode look = marker;
        look.name = QString::fromUtf8(group);
        look.children.clear();
        look.attributes.erase(std::remove_if(look.attributes.begin(), look.attributes.end(), [](const auto &attribute) {
            static const QRegularExpression kept(QStringLiteral("^(fill|stroke|opacity|style|class)"));
            return !kept.match(attribute.first).hasMatch();
        }), look.attributes.end());
        // Remembered before the marker's styling is written, so that colours taken from the line
        // are replaced there too, and nowhere earlier in the result.
        const int begin = result.size();
        writeStart(result, look);
        m_isInMarker = true;
        for (const SvgNode &child : marker.children)
            write(child);
        m_isInMarker = false;
        result += "</" + group + "></" + group + '>';
        // Some take the colours of their line.
        QByteArray drawn = result.mid(begin);
        if (drawn.contains("context-")) {
            const auto color = [this](const char *name, const char *missing) {
                const QString own = property(QLatin1String(name));
                return own.isEmpty() ? QByteArray(missing) : own.toHtmlEscaped().toUtf8();
            };
            // The line is the last of m_around again by now, so these are its colours, inherited
            // ones included. They are escaped because they go straight into markup.
            drawn.replace("context-stroke", color("stroke", "none")).replace("context-fill", color("fill", "black"));
            result.replace(begin, result.size() - begin, drawn);
        }
    }

    // Points into the document, which has to outlive the drawer.
    QHash<QString, const SvgNode *> m_markers;
    const SvgStyles m_styles;
    std::vector<const SvgNode *> m_around; ///< from the root to the element that is being written
    bool m_isInMarker = false;
};

}

QByteArray drawMarkers(const SvgNode &document)
{
    Drawer drawer(document);
    drawer.write(document);
    return drawer.result;
}

}
