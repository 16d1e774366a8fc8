/*
 * Turns the markup of a chart into a tree of plain shapes. The markup is read into a Source, laid
 * out in points, and then drawn by one call of shapes(): background, axes, series, legend and
 * title. These steps append to two buffers, one for forms and one for texts, and the texts are
 * joined on last so that no form covers them. The number of series has to be summed up before
 * anything is coloured, because many styles spread their shades over it. Lengths stay in points
 * until they are written, when they become whole EMU.
 */
#include "core/markup/chart_shapes.h"

#include "core/markup/chart_layout.h"
#include "core/markup/chart_source.h"
#include "core/markup/plain_shapes.h"
#include "core/runtime/number_format.h"

#include <QPainterPath>

#include <algorithm>

namespace dml {

using namespace chart;

namespace {

constexpr double EmuPerPoint = 12700;
/// More shapes than this would make the slide slow; such series become one shape each.
constexpr int MostSeparateBars = 400;
// In bytes, for both buffers together. Only words() looks at it, so beyond it texts are left out
// while forms are still written.
constexpr int MostMarkup = 4 << 20; // nobody reads that many labels

// The bounds keep the product within what llround can return: a million points are 12,700,000,000,
// which already needs 64 bits. 0.75 points give 9525, the width of the thin lines below.
int64_t emu(double points)
{
    return int64_t(std::llround(std::clamp(points, -1e6, 1e6) * EmuPerPoint));
}

QByteArray number(double points)
{
    return QByteArray::number(qint64(emu(points)));
}

QByteArray solid(const QByteArray &color)
{
    return "<a:solidFill>" + color + "</a:solidFill>";
}

/// A line of the chart's own, with what it leaves open.
QByteArray completeLine(QByteArray line, const QByteArray &color, int width)
{
    // The given width counts only here. A line that the chart does bring keeps its own, or the
    // default if it says none.
    if (line.isEmpty())
        return "<a:ln w=\"" + QByteArray::number(width) + "\" cap=\"rnd\">" + solid(color) + "<a:round/></a:ln>";
    // A search in the text is enough, since it finds solidFill and gradFill as well as noFill. A
    // line switched off by the chart therefore stays off.
    if (line.contains("Fill"))
        return line;
    const int end = line.indexOf('>');
    // An element closed in itself, such as <a:ln w="9525"/>, is opened to take the colour and then
    // closed again.
    if (end > 0 && line[end - 1] == '/')
        return line.left(end - 1) + ">" + solid(color) + "</a:ln>";
    // Directly behind the start tag, because the schema wants the fill of a line before its dashes
    // and joins.
    return line.insert(end + 1, solid(color));
}

const QByteArray kNoLine = "<a:ln><a:noFill/></a:ln>", kNoFill = "<a:noFill/>";

// The shape's frame is the box around the path, and the points are written relative to its upper
// left corner. Width and height of the path repeat those of the frame, so nothing is scaled. A
// line from (100, 50) to (130, 50) gets a frame 381000 wide and 0 high.
QByteArray pathShape(const QPainterPath &path, const QByteArray &look, const QByteArray &style = {})
{
    const QRectF box = path.boundingRect();
    QByteArray commands;
    const auto point = [&](const QPainterPath::Element &e) {
        return "<a:pt x=\"" + number(e.x - box.left()) + "\" y=\"" + number(e.y - box.top()) + "\"/>";
    };
    // Moves, lines and cubics are enough: Qt stores ellipses and arcs as cubics, and closing a
    // subpath adds a line back to its start.
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isMoveTo()) {
            commands += "<a:moveTo>" + point(e) + "</a:moveTo>";
        } else if (e.isLineTo()) {
            commands += "<a:lnTo>" + point(e) + "</a:lnTo>";
        } else if (e.isCurveTo() && i + 2 < path.elementCount()) {
            commands += "<a:cubicBezTo>" + point(e) + point(path.elementAt(i + 1)) + point(path.elementAt(i + 2))
                + "</a:cubicBezTo>";
            // Qt keeps a cubic as three elements, of which only the first is marked as a curve.
            // The other two were written with it and are stepped over.
            i += 2;
        }
    }
    return plainShape(plainFrame(emu(box.left()), emu(box.top()), emu(box.width()), emu(box.height()))
            + "<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l=\"0\" t=\"0\" r=\"r\" b=\"b\"/><a:pathLst>"
              "<a:path w=\""
            + number(box.width()) + "\" h=\"" + number(box.height()) + "\">" + commands + "</a:path></a:pathLst></a:custGeom>"
            + look,
        style);
}

QByteArray boxShape(const QRectF &box, const QByteArray &look, const QByteArray &after = {})
{
    return plainShape(plainFrame(emu(box.left()), emu(box.top()), emu(box.width()), emu(box.height())) + plainForm("rect")
            + look,
        after);
}

/// A smooth line has the same points.
QPainterPath lineThrough(const QPolygonF &points, bool smooth)
{
    QPainterPath path;
    for (int i = 0; i < points.size(); ++i) {
        if (i == 0) {
            path.moveTo(points[0]);
        } else if (!smooth) {
            path.lineTo(points[i]);
        } else {
            // The handles follow the direction between the neighbours of a point, and at both ends
            // the end point stands in for the neighbour it lacks. For (0, 0), (6, 6), (12, 0) the
            // first piece gets the handles (1, 1) and (4, 6).
            const QPointF before = points[std::max(0, i - 2)], after = points[std::min(points.size() - 1, i + 1)];
            path.cubicTo(points[i - 1] + (points[i] - before) / 6, points[i] - (after - points[i - 1]) / 6, points[i]);
        }
    }
    return path;
}

// Serves for one drawing: shapes() adds to the buffers and to the series count without emptying
// them first, so a second call would double everything. The source is held by reference and must
// outlive the object.
class Picture {
public:
    Picture(const Source &source, double width, double height)
        : m_source(source)
        , m_layout(source, { 0, 0, width, height })
    {
    }
    QByteArray shapes();

private:
    // The style stays empty unless the theme provides the fill; then the look holds just the
    // outline.
    struct Paint {
        QByteArray look, style; ///< of a filled element
    };
    Paint fillOf(const Look &own, const Look &outer, int index, int count) const;
    QByteArray colorOf(int index, int count) const;
    QByteArray lineOf(const Series &series, int width) const;

    enum Wrap { OneLine, Wraps };
    void words(const QRectF &box, const QString &text, const TextLook &look, const char *align = "ctr",
        const char *anchor = "ctr", int rotation = 0, Wrap wrap = OneLine, const QByteArray &paragraphs = {});
    void label(const Group &, const Series &, int point, const QPointF &at, const char *position);
    void marker(const Series &, const QPolygonF &points);

    void title();
    void legend();
    void axes();
    void axis(const AxisPlace &place);
    void radarGrid(const Group &group);
    void bars(const Group &group);
    void lines(const Group &group);
    void areas(const Group &group);
    void pie(const Group &group);
    void scatter(const Group &group);
    void radar(const Group &group);
    void stock(const Group &group);

    const Source &m_source;
    Layout m_layout;
    QByteArray m_shapes, m_labels;
    int m_seriesCount = 0;
};

// The index may exceed the count, because it is wrapped round in both branches.
QByteArray Picture::colorOf(int index, int count) const
{
    // Styles count from 1 and repeat their colours every eight. The first of eight takes shades of
    // the text colour, the second the accents in turn, and the others shades of one accent: style
    // 5 gives family 4, which is accent3.
    const int family = (m_source.style - 1) % 8;
    const QByteArray begin = "<a:schemeClr val=\"";
    if (family == 1) {
        // After six colours they come again, darker and then lighter.
        static constexpr const char *again[] = { "", "<a:lumMod val=\"60000\"/>",
            "<a:lumMod val=\"80000\"/><a:lumOff val=\"20000\"/>", "<a:lumMod val=\"80000\"/>",
            "<a:lumMod val=\"60000\"/><a:lumOff val=\"40000\"/>", "<a:lumMod val=\"50000\"/>" };
        // Index 7 gives accent2 with the first change, 60% of its luminance. After 36 colours the
        // row starts again.
        return begin + "accent" + QByteArray::number(index % 6 + 1) + "\">" + again[index / 6 % 6] + "</a:schemeClr>";
    }
    const QByteArray name = family == 0 ? QByteArray("tx1") : "accent" + QByteArray::number(family - 1);
    // Where the colour stands between the darkest at 0 and the lightest at 1. Three series get a
    // shade of 50000, a tint of 100000, which changes nothing, and a tint of 50000. One alone
    // takes the middle.
    const double share = count > 1 ? double(index % count) / (count - 1) : 0.5;
    const QByteArray change = share < 0.5
        ? "<a:shade val=\"" + QByteArray::number(int(50000 + share * 100000)) + "\"/>"
        : "<a:tint val=\"" + QByteArray::number(int(150000 - share * 100000)) + "\"/>";
    // In the middle a tint of 100000 would leave the plain text colour, so that family gets a
    // lighter grey there.
    return begin + name + "\">" + (family == 0 && share == 0.5 ? QByteArray("<a:tint val=\"65000\"/>") : change) + "</a:schemeClr>";
}

// Own is the look of a single point and outer that of its series. Fill and line are chosen
// separately, so a point with its own fill can still have the outline of the series. The colour
// from the index is used only where these leave it open.
Picture::Paint Picture::fillOf(const Look &own, const Look &outer, int index, int count) const
{
    const QByteArray fill = own.fill.isEmpty() ? outer.fill : own.fill;
    const QByteArray line = own.line.isEmpty() ? outer.line : own.line;
    const QByteArray color = colorOf(index, count);
    const QByteArray outline = line.isEmpty() ? kNoLine : completeLine(line, color, 9525);
    if (!fill.isEmpty())
        return { fill + outline, {} };
    // These families look as the theme's strongest style says.
    const int row = (m_source.style - 1) / 8;
    // Rows of eight styles, counted from 0: the theme is used for the styles 17 to 32 and 41 to
    // 48, the others get a flat colour.
    if (row != 2 && row != 3 && row != 5)
        return { solid(color) + outline, {} };
    // The colour in fillRef replaces the placeholder colour in the theme's third fill. The
    // references for line and effect have index 0, which means none, so the outline comes from the
    // look alone.
    return { outline,
        "<p:style><a:lnRef idx=\"0\">" + color + "</a:lnRef><a:fillRef idx=\"3\">" + color + "</a:fillRef><a:effectRef idx=\"0\">"
            + color + "</a:effectRef><a:fontRef idx=\"minor\"/></p:style>" };
}

QByteArray Picture::lineOf(const Series &series, int width) const
{
    return completeLine(series.look.line, colorOf(series.index, m_seriesCount), width);
}

// All text passes through here into m_labels. Paragraphs are finished markup and go in unchanged;
// the plain text is used only if there are none.
void Picture::words(const QRectF &box, const QString &text, const TextLook &look, const char *align, const char *anchor,
    int rotation, Wrap wrap, const QByteArray &paragraphs)
{
    if ((text.isEmpty() && paragraphs.isEmpty()) || m_labels.size() + m_shapes.size() > MostMarkup)
        return;
    const auto run = [&look](const QByteArray &name) {
        return "<a:" + name + " sz=\"" + QByteArray::number(look.size) + "\"" + (look.bold > 0 ? " b=\"1\"" : "")
            + (look.italic > 0 ? " i=\"1\"" : "") + ">"
            + (look.fill.isEmpty() ? solid("<a:schemeClr val=\"tx1\"/>") : look.fill)
            + (look.latin.isEmpty() ? QByteArray("<a:latin typeface=\"+mn-lt\"/>") : look.latin) + "</a:" + name + ">";
    };
    QByteArray content = paragraphs;
    if (content.isEmpty()) {
        // Every line becomes a paragraph. Without the escaping, a name with & or < would break the
        // markup.
        for (const QString &line : text.split(QLatin1Char('\n')))
            content += "<a:p><a:r><a:rPr/><a:t>" + line.toHtmlEscaped().toUtf8() + "</a:t></a:r></a:p>";
    }
    // The look is put into the list style and not into the runs. Ready paragraphs that leave size,
    // colour or font open therefore take it up too.
    const QByteArray body = QByteArray("<p:txBody><a:bodyPr wrap=\"") + (wrap == Wraps ? "square" : "none") + "\" lIns=\"0\" tIns=\"0\" rIns=\"0\" bIns=\"0\" anchor=\""
        + QByteArray(anchor) + "\"/><a:lstStyle><a:lvl1pPr marL=\"0\" indent=\"0\" algn=\"" + align + "\"><a:buNone/>"
        + run("defRPr") + "</a:lvl1pPr></a:lstStyle>" + content + "</p:txBody>";
    m_labels += plainShape(
        plainFrame(emu(box.left()), emu(box.top()), emu(box.width()), emu(box.height()), rotation) + plainForm("rect")
            + kNoFill + kNoLine,
        body);
}

// A missing value gives an empty text, which words() drops if nothing else stands in the label.
static QString withFormat(double value, const QString &format)
{
    if (std::isnan(value))
        return QString();
    const QString pattern = format.isEmpty() ? QStringLiteral("General") : format;
    return NumberFormat(pattern).format(value, currentLocale());
}

/// position: where labels go that don't say it.
void Picture::label(const Group &group, const Series &series, int point, const QPointF &at, const char *position)
{
    // The label of a point replaces that of the series as a whole; nothing is merged. A point
    // whose label shows nothing thus has none, even if the series has labels.
    const auto own = series.pointLabels.find(point);
    const Label &label = own == series.pointLabels.end() ? series.labels : own->second;
    if (!label.any())
        return;
    const QString format = label.format.isEmpty() ? series.format : label.format;
    QStringList parts;
    if (label.series)
        parts.append(series.name);
    if (label.category)
        parts.append(m_layout.category(point));
    // Read without a check, so callers may pass only points that lie within the values of the
    // series.
    if (label.value)
        parts.append(withFormat(series.values[size_t(point)], format));
    if (label.bubble && size_t(point) < series.sizes.size())
        parts.append(withFormat(series.sizes[size_t(point)], format));
    if (label.percent) {
        double sum = 0;
        // Shares are taken of the absolute values, as the slices of a pie are: 3 and -1 give 75%
        // and 25%. If the value is shown too, the label's format belongs to the value and the
        // share gets a plain percentage.
        for (const double value : series.values)
            sum += std::isnan(value) ? 0 : std::abs(value);
        parts.append(withFormat(sum > 0 ? std::abs(series.values[size_t(point)]) / sum : 0,
            label.value || label.format.isEmpty() ? QStringLiteral("0%") : label.format));
    }
    const QString text = parts.join(label.separator.isEmpty() ? group.kind == Group::Pie && parts.size() == 2
                ? QStringLiteral("\n")
                : QStringLiteral("; ")
                                                              : label.separator);
    const TextLook look = label.text.over(m_layout.text());
    const double height = lineHeight(look) * (text.count(QLatin1Char('\n')) + 1);
    // Ready paragraphs are not measured but get a fixed width of 120 points.
    const double width = label.paragraphs.isEmpty() ? textWidth(text, look) + 4 : 120;
    QRectF box(at.x() - width / 2, at.y() - height / 2, width, height);
    // The box starts centred on the point. The four sides move it a little off, so that it doesn't
    // cover the marker; with another word, such as ctr, it stays where it is.
    const QByteArray where = label.position.isEmpty() ? QByteArray(position) : label.position;
    if (where == "t" || where == "up")
        box.moveBottom(at.y() - 2);
    else if (where == "b" || where == "down")
        box.moveTop(at.y() + 2);
    else if (where == "r")
        box.moveLeft(at.x() + 4);
    else if (where == "l")
        box.moveRight(at.x() - 4);
    // Aligned towards the point: a label to the right begins at its left edge, so text that comes
    // out wider than measured grows away from the point.
    words(box, text, look, where == "r" ? "l" : where == "l" ? "r" : "ctr", "ctr", 0, OneLine, label.paragraphs);
}

// All markers of a series go into one path and so into one shape, however many points there are.
void Picture::marker(const Series &series, const QPolygonF &points)
{
    static constexpr const char *automatic[] = { "diamond", "square", "triangle", "x", "star", "circle" };
    const QByteArray form = series.marker.isEmpty() || series.marker == "auto" ? automatic[series.index % 6] : series.marker;
    if (form == "none")
        return;
    QPainterPath path;
    const double r = series.markerSize / 2.0;
    bool open = false;
    for (const QPointF &p : points) {
        if (form == "circle" || form == "dot") {
            path.addEllipse(p, r, r);
        } else if (form == "diamond") {
            // The first corner is repeated because addPolygon doesn't close the outline.
            path.addPolygon(QPolygonF(QVector<QPointF> { p + QPointF(0, -r), p + QPointF(r, 0), p + QPointF(0, r), p + QPointF(-r, 0), p + QPointF(0, -r) }));
        } else if (form == "triangle") {
            path.addPolygon(QPolygonF(QVector<QPointF> { p + QPointF(0, -r), p + QPointF(r, r), p + QPointF(-r, r), p + QPointF(0, -r) }));
        } else if (form == "x" || form == "star" || form == "plus" || form == "dash") {
            // These forms are bare strokes without an area. They are drawn with the line's colour
            // and no fill. A star is an x with an upright stroke, a plus has an upright and a
            // level one, and a dash only the level one.
            open = true;
            if (form == "x" || form == "star") {
                path.moveTo(p + QPointF(-r, -r)), path.lineTo(p + QPointF(r, r));
                path.moveTo(p + QPointF(-r, r)), path.lineTo(p + QPointF(r, -r));
            }
            if (form != "x" && form != "dash")
                path.moveTo(p + QPointF(0, -r)), path.lineTo(p + QPointF(0, r));
            if (form == "plus" || form == "dash")
                path.moveTo(p + QPointF(-r, 0)), path.lineTo(p + QPointF(r, 0));
        } else {
            // Squares, and also names that are not known here.
            path.addRect(QRectF(p.x() - r, p.y() - r, 2 * r, 2 * r));
        }
    }
    if (path.isEmpty())
        return;
    const QByteArray color = colorOf(series.index, m_seriesCount);
    if (open)
        m_shapes += pathShape(path, kNoFill + completeLine(series.markerLook.line, color, 9525));
    else
        m_shapes += pathShape(path,
            (series.markerLook.fill.isEmpty() ? solid(color) : series.markerLook.fill)
                + completeLine(series.markerLook.line, color, 9525));
}

// -------------------------------------------------------------------------------------------------- what lies around

void Picture::title()
{
    if (m_layout.title().isNull())
        return;
    words(m_layout.title(), m_layout.titleWords(), m_layout.titleText(), "ctr", "ctr", 0, Wraps, m_source.title.paragraphs);
}

void Picture::legend()
{
    const TextLook look = m_source.legend.text.over(m_layout.text());
    const double size = look.size / 100.0;
    for (const LegendEntry &entry : m_layout.legend()) {
        const Group &group = *entry.group;
        const Series &series = *entry.series;
        const QRectF &box = entry.box;
        const double middle = box.center().y();
        // Kinds that are drawn as lines get a short piece of line as their key, with a marker in
        // its middle if the group has them. The others get a small square.
        const bool isLine = group.kind == Group::Lines || group.kind == Group::Stock || (group.kind == Group::Radar && !group.filled)
            || group.kind == Group::Scatter;
        const double keyWidth = entry.keyWidth;
        if (isLine) {
            QPainterPath line(QPointF(box.left(), middle));
            line.lineTo(box.left() + keyWidth, middle);
            m_shapes += pathShape(line, kNoFill + lineOf(series, 28575));
            if (group.markers)
                marker(series, QPolygonF(QVector<QPointF> { QPointF(box.left() + keyWidth / 2, middle) }));
        } else {
            // An entry with a negative point stands for the whole series. Otherwise it stands for
            // one point, and must take index and count from the points to get the same colour as a
            // slice or bar that is coloured by its point.
            const auto point = series.points.find(entry.point);
            const Paint paint = entry.point < 0
                ? fillOf({}, series.look, series.index, m_seriesCount)
                : fillOf(point == series.points.end() ? Look() : point->second.look, series.look, entry.point, int(series.values.size()));
            // Text sizes are in hundredths of a point: 1000 means 10 points, which gives a key of
            // 5.5.
            const double key = size * 0.55;
            m_shapes += boxShape({ box.left(), middle - key / 2, key, key }, paint.look, paint.style);
        }
        words({ box.left() + keyWidth + size * 0.25, box.top(), box.width() - keyWidth, box.height() }, entry.words, look, "l");
    }
}

void Picture::axis(const AxisPlace &place)
{
    const Axis &axis = *place.axis;
    const QRectF plot = m_layout.plot();
    const QByteArray grey = "<a:schemeClr val=\"tx1\"><a:tint val=\"75000\"/></a:schemeClr>";
    // A line at right angles to the axis at a share of its length. Shares grow upwards while y
    // grows downwards: with the bottom at 200 and a height of 160, a share of 0.25 lies at y 160.
    const auto across = [&](double share, double from, double to) {
        QPainterPath line;
        if (place.vertical)
            line.moveTo(from, plot.bottom() - share * plot.height()), line.lineTo(to, plot.bottom() - share * plot.height());
        else
            line.moveTo(plot.left() + share * plot.width(), from), line.lineTo(plot.left() + share * plot.width(), to);
        return line;
    };
    // Comes before the test for a deleted axis, whose gridlines are still shown. All of them form
    // one shape.
    if (axis.gridlines) {
        QPainterPath grid;
        for (const double share : place.ticks)
            grid.addPath(place.vertical ? across(share, plot.left(), plot.right()) : across(share, plot.top(), plot.bottom()));
        if (!grid.isEmpty())
            m_shapes += pathShape(grid, kNoFill + completeLine(axis.gridLook.line, grey, 9525));
    }
    if (axis.deleted)
        return;
    QPainterPath line;
    if (place.vertical)
        line.moveTo(place.at, plot.top()), line.lineTo(place.at, plot.bottom());
    else
        line.moveTo(plot.left(), place.at), line.lineTo(plot.right(), place.at);
    if (axis.ticks != "none") {
        // The sign leads out of the plot: left or right for an upright axis, down or up for a
        // level one, depending on whether it lies at the far side. Ticks that go neither just in
        // nor just out cross the axis with 3.5 points on each side.
        const double length = 3.5, away = place.vertical ? (place.far ? 1 : -1) : (place.far ? -1 : 1);
        const double from = axis.ticks == "out" ? 0 : -length * away, to = axis.ticks == "in" ? 0 : length * away;
        for (const double share : place.ticks)
            line.addPath(across(share, place.at + from, place.at + to));
    }
    // A separator holds its share along the axis in x and the length of its line in y.
    for (const QPointF &separator : place.separators)
        line.addPath(across(separator.x(), place.at, place.at + separator.y()));
    m_shapes += pathShape(line, kNoFill + completeLine(axis.look.line, grey, 9525));
    const TextLook look = axis.text.over(m_layout.text());
    // Labels of a level axis hang from the top of their boxes, so that names of one and of several
    // lines begin at the same height. Turned ones are centred.
    for (const AxisLabel &label : place.labels)
        words(label.box, label.words, look, label.align, place.vertical || label.rotation ? "ctr" : "t", label.rotation, label.wraps ? Wraps : OneLine);
    if (axis.title.present) {
        const QString fallback = Layout::defaultAxisTitle();
        words(place.title, fallback, m_layout.axisTitleText(axis), "ctr", "ctr", place.titleRotation, Wraps, axis.title.paragraphs);
    }
}

void Picture::axes()
{
    // Written before the axes, since it would cover gridlines that came earlier.
    if (!m_source.plotLook.fill.isEmpty() || !m_source.plotLook.line.isEmpty()) {
        if (!m_layout.plot().isNull())
            m_shapes += boxShape(m_layout.plot(), (m_source.plotLook.fill.isEmpty() ? kNoFill : m_source.plotLook.fill)
                    + (m_source.plotLook.line.isEmpty() ? kNoLine : m_source.plotLook.line));
    }
    for (const AxisPlace &place : m_layout.axes())
        axis(place);
}

// ------------------------------------------------------------------------------------------------------------ series

void Picture::bars(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    // The number of bars that stand side by side in a category; stacked series share one place.
    const int count = int(group.series.size()), side = group.stacked ? 1 : count;
    const double overlap = group.stacked ? 0 : group.overlap / 100.0;
    const double slot = 1.0 / std::max(1, space.categories);
    // All widths are shares of the plot. A slot holds the bars, less their overlaps, and a gap
    // measured in bar widths. With four categories, two series, no overlap and a gap of 200, a bar
    // is 0.25 / 4 = 0.0625 wide, and half the gap, again 0.0625, stays free on each side.
    const double bar = slot / (side - (side - 1) * overlap + group.gap / 100.0);
    const bool separate = count * space.categories <= MostSeparateBars;
    // Negative values pile up on their own, or they would eat into the positive ones. The values
    // 3, -2 and 4 give bars from 0 to 3, from 0 to -2 and from 3 to 7.
    std::vector<double> up(size_t(space.categories)), down(size_t(space.categories));
    for (int s = 0; s < count; ++s) {
        const Series &series = group.series[size_t(s)];
        QPainterPath together;
        for (int i = 0; i < space.categories && size_t(i) < series.values.size(); ++i) {
            double value = series.values[size_t(i)];
            if (std::isnan(value))
                continue;
            double from = space.base;
            if (group.stacked) {
                if (group.percent)
                    value = space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : 0;
                double &sum = value < 0 ? down[size_t(i)] : up[size_t(i)];
                from = sum;
                sum += value;
                value = sum;
            }
            const double start = i * slot + bar * group.gap / 200.0 + (group.stacked ? 0 : s * bar * (1 - overlap));
            // Negative values and reversed axes swap the corners, so the box has to be put right
            // before its size is used.
            const QRectF box = QRectF(space.at(space.reversed(start), from), space.at(space.reversed(start + bar), value)).normalized();
            const auto own = series.points.find(i);
            // In a crowded chart a point with a look of its own still gets its own shape, because
            // the joined one can have only one fill.
            if (separate || own != series.points.end()) {
                const bool varied = group.varied && count == 1;
                const Paint paint = fillOf(own == series.points.end() ? Look() : own->second.look, series.look,
                    varied ? i : series.index, varied ? space.categories : m_seriesCount);
                m_shapes += boxShape(box, paint.look, paint.style);
            } else {
                together.addRect(box);
            }
            const auto labels = series.pointLabels.find(i);
            const QByteArray position = labels == series.pointLabels.end() ? series.labels.position : labels->second.position;
            const double end = value, inside = (from + end) / 2;
            // Without a position, labels of bars side by side go to the end of the bar and those
            // of stacked ones to its middle.
            QPointF at = space.at(space.reversed(start + bar / 2), position.isEmpty() && !group.stacked ? end : position == "outEnd" ? end : inside);
            const bool outside = position == "outEnd" || (position.isEmpty() && !group.stacked);
            if (position == "inBase" || position == "inEnd") {
                at = space.at(space.reversed(start + bar / 2), position == "inBase" ? from : end);
                // Half a line into the bar, from its base or back from its end, and the other way
                // round for a bar below its start. Level bars need more room because text is wider
                // than high.
                const double half = lineHeight(m_layout.text()) / 2 * (position == "inBase" ? 1 : -1) * (end < from ? -1 : 1);
                at += space.horizontal ? QPointF(half * 1.6, 0) : QPointF(0, -half);
            }
            Series shown = Series(); // labels of bars know no sides of their own
            // The copy is made only for a bar that shows a label, since it takes all values of the
            // series with it. Without its positions, label() follows the side worked out here.
            if ((labels == series.pointLabels.end() ? series.labels : labels->second).any()) {
                shown = series;
                shown.labels.position.clear();
                for (auto &each : shown.pointLabels)
                    each.second.position.clear();
                label(group, shown, i, at, !outside ? "ctr" : space.horizontal ? (end < from ? "l" : "r") : (end < from ? "b" : "t"));
            }
        }
        if (!together.isEmpty()) {
            const Paint paint = fillOf({}, series.look, series.index, m_seriesCount);
            m_shapes += pathShape(together, paint.look, paint.style);
        }
    }
}

/// Runs of points without gaps.
static std::vector<QPolygonF> runsOf(const std::vector<QPointF> &points, bool bridged)
{
    // There is always at least one run, and the last may be empty. Several gaps in a row open only
    // one new run. When gaps are bridged the missing points are just dropped, so the line leads
    // straight to the next one.
    std::vector<QPolygonF> runs(1);
    for (const QPointF &point : points) {
        if (!std::isnan(point.x()) && !std::isnan(point.y()))
            runs.back().append(point);
        else if (!bridged && !runs.back().isEmpty())
            runs.emplace_back();
    }
    return runs;
}

void Picture::lines(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    std::vector<double> sums(size_t(space.categories));
    for (const Series &series : group.series) {
        std::vector<QPointF> points;
        for (int i = 0; i < space.categories; ++i) {
            double value = size_t(i) < series.values.size() ? series.values[size_t(i)] : Missing;
            if (std::isnan(value) && m_source.blanksAreZero)
                value = 0;
            // A missing value leaves the sum alone, so the next series stands on the last one that
            // had a value there.
            if (group.stacked && !std::isnan(value)) {
                sums[size_t(i)] += group.percent && space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : value;
                value = sums[size_t(i)];
            }
            // The gap is kept as a point without coordinates, by which runsOf() knows where to
            // break the line.
            const QPointF at = std::isnan(value) ? QPointF(Missing, Missing) : space.at(space.reversed(space.middle(i)), value);
            points.push_back(at);
            // Blanks shown as zero can lie beyond the end of the values, where label() must not
            // read.
            if (!std::isnan(value) && size_t(i) < series.values.size())
                label(group, series, i, at, "r");
        }
        QPainterPath path;
        QPolygonF all;
        for (const QPolygonF &run : runsOf(points, m_source.blanksAreBridged)) {
            path.addPath(lineThrough(run, series.smooth));
            all += run;
        }
        // A single point leaves only a move in the path. It gets no line but may still have a
        // marker.
        if (path.elementCount() > 1)
            m_shapes += pathShape(path, kNoFill + lineOf(series, 28575));
        if (group.markers)
            marker(series, all);
    }
}

void Picture::areas(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    std::vector<double> sums(size_t(space.categories));
    std::vector<QByteArray> shapes;
    for (const Series &series : group.series) {
        // The upper edge is gathered from first to last and the lower from last to first, so that
        // one after the other they run round the area: u0 u1 u2 l2 l1 l0.
        QPolygonF upper, lower;
        for (int i = 0; i < space.categories; ++i) {
            double value = size_t(i) < series.values.size() && !std::isnan(series.values[size_t(i)]) ? series.values[size_t(i)] : 0;
            const double from = group.stacked ? sums[size_t(i)] : space.base;
            if (group.stacked) {
                // The lower edge was taken from the sum before this, which makes it the upper edge
                // of the series below.
                sums[size_t(i)] += group.percent && space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : value;
                value = sums[size_t(i)];
            }
            upper.append(space.at(space.reversed(space.middle(i)), value));
            lower.prepend(space.at(space.reversed(space.middle(i)), from));
        }
        QPainterPath path;
        path.addPolygon(upper + lower);
        path.closeSubpath();
        const Paint paint = fillOf({}, series.look, series.index, m_seriesCount);
        m_shapes += pathShape(path, paint.look, paint.style);
    }
}

void Picture::pie(const Group &group)
{
    const QRectF plot = m_layout.plot();
    // Only a pie with a hole shows its other series, as rings from the inside out; otherwise the
    // first is drawn.
    const int rings = group.hole ? int(group.series.size()) : 1;
    double most = 0;
    for (const Series &series : group.series) {
        most = std::max(most, double(series.explosion));
        for (const auto &point : series.points)
            most = std::max(most, double(point.second.explosion));
    }
    // Leaves room for the slice that is pulled out furthest. In a plot of 200 by 200 with an
    // explosion of 25 the radius is 80, and the slice moved by 20 just reaches the edge.
    const double radius = std::min(plot.width(), plot.height()) / 2 / (1 + most / 100);
    const double hole = radius * group.hole / 100;
    for (int ring = 0; ring < rings; ++ring) {
        const Series &series = group.series[size_t(ring)];
        // The rings share the width between hole and rim equally. A radius of 80 with a hole of 50
        // gives two rings from 40 to 60 and from 60 to 80.
        const double inner = hole + (radius - hole) * ring / rings, outer = hole + (radius - hole) * (ring + 1) / rings;
        // Qt counts angles from three o'clock against the clock, while the first angle counts from
        // the top with it. Hence the 90, and the slices that go backwards.
        double sum = 0, begin = 90 - group.firstAngle;
        for (const double value : series.values)
            sum += std::isnan(value) ? 0 : std::abs(value);
        for (size_t i = 0; i < series.values.size() && sum > 0; ++i) {
            if (std::isnan(series.values[i]) || series.values[i] == 0)
                continue;
            const double angle = std::abs(series.values[i]) / sum * 360;
            const auto own = series.points.find(int(i));
            const double away = outer * (own != series.points.end() && own->second.explosion ? own->second.explosion : series.explosion) / 100;
            const double direction = (begin - angle / 2) * M_PI / 180;
            // The sine is negated because y grows downwards. A quarter that begins at the top has
            // its middle at 45 degrees and moves up and to the right.
            const QPointF unit(std::cos(direction), -std::sin(direction)), center = plot.center() + unit * away;
            const auto circle = [&](double r) { return QRectF(center.x() - r, center.y() - r, 2 * r, 2 * r); };
            QPainterPath slice;
            slice.arcMoveTo(circle(outer), begin);
            slice.arcTo(circle(outer), begin, -angle);
            // A ring goes back along its inner arc, a slice by way of the centre. A full circle
            // does neither, or its outline would show a line to the centre.
            if (inner > 0)
                slice.arcTo(circle(inner), begin - angle, angle);
            else if (angle < 359.99)
                slice.lineTo(center);
            slice.closeSubpath();
            const Paint paint = fillOf(own == series.points.end() ? Look() : own->second.look, series.look,
                group.varied ? int(i) : series.index, group.varied ? int(series.values.size()) : m_seriesCount);
            m_shapes += pathShape(slice, paint.look, paint.style);
            // Slices of less than 20 degrees have no room for text, so in a pie without a hole
            // their labels go outside unless the centre is asked for.
            const bool outside = series.labels.position == "outEnd" || (angle < 20 && series.labels.position != "ctr" && !group.hole);
            label(group, series, int(i), center + unit * (outside ? outer + lineHeight(m_layout.text()) : (inner + outer) / (inner > 0 ? 2 : 1.6)), "ctr");
            begin -= angle;
        }
    }
}

void Picture::scatter(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    const QRectF plot = m_layout.plot();
    // Taken over all series of the group, so that their bubbles can be compared.
    double largest = 0;
    for (const Series &series : group.series) {
        for (const double size : series.sizes)
            largest = std::max(largest, std::isnan(size) ? 0 : size);
    }
    for (const Series &series : group.series) {
        std::vector<QPointF> points;
        for (size_t i = 0; i < series.values.size(); ++i) {
            // Points without an x are numbered from 1.
            const double x = i < series.x.size() && !std::isnan(series.x[i]) ? series.x[i] : double(i + 1);
            const double y = series.values[i];
            points.push_back(std::isnan(y) ? QPointF(Missing, Missing) : space.at(space.along.share(x), y));
            if (std::isnan(y))
                continue;
            if (group.kind == Group::Bubbles && largest > 0 && i < series.sizes.size() && series.sizes[i] > 0) {
                const double share = series.sizes[i] / largest;
                // At a scale of 100 the largest bubble has an eighth of the plot's shorter side as
                // its radius. The root makes the area follow the size: a quarter of the largest
                // size gives half the radius, but a quarter of it if the size stands for the
                // width.
                const double radius = std::min(plot.width(), plot.height()) / 8 * group.bubbleScale / 100
                    * (group.sizeIsWidth ? share : std::sqrt(share));
                QPainterPath bubble;
                bubble.addEllipse(points.back(), radius, radius);
                const auto own = series.points.find(int(i));
                const Paint paint = fillOf(own == series.points.end() ? Look() : own->second.look, series.look,
                    group.varied && group.series.size() == 1 ? int(i) : series.index, m_seriesCount);
                m_shapes += pathShape(bubble, paint.look, paint.style);
            }
            label(group, series, int(i), points.back(), "r");
        }
        // Bubbles are neither joined by a line nor given markers.
        if (group.kind == Group::Bubbles)
            continue;
        QPainterPath path;
        QPolygonF all;
        for (const QPolygonF &run : runsOf(points, m_source.blanksAreBridged)) {
            path.addPath(lineThrough(run, series.smooth));
            all += run;
        }
        if (path.elementCount() > 1)
            m_shapes += pathShape(path, kNoFill + lineOf(series, 28575));
        marker(series, all);
    }
}

void Picture::radarGrid(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    const QRectF plot = m_layout.plot();
    const QByteArray grey = "<a:schemeClr val=\"tx1\"><a:tint val=\"75000\"/></a:schemeClr>";
    const TextLook look = m_layout.text();
    QPainterPath grid;
    if (space.categories > 360)
        return; // spokes that close together would fill the plot
    for (const double value : space.value.marks()) {
        QPolygonF ring;
        for (int i = 0; i <= space.categories; ++i)
            ring.append(m_layout.spoke(space, i, value));
        grid.addPolygon(ring);
        // Values stand beside the first spoke, flush right and ending 4 points before it.
        const QPointF at = m_layout.spoke(space, 0, value);
        words({ at.x() - 64, at.y() - lineHeight(look) / 2, 60, lineHeight(look) }, withFormat(value, space.format), look, "r");
    }
    for (int i = 0; i < space.categories; ++i) {
        const QPointF end = m_layout.spoke(space, i, space.value.max), out = end - plot.center();
        grid.moveTo(plot.center());
        grid.lineTo(end);
        const QString name = m_layout.category(i);
        const double width = textWidth(name, look) + 4, height = lineHeight(look);
        // Never 0, because the direction is divided by it. The name then moves on from the end of
        // the spoke by a third of its width and height together, which for 30 by 12 is 14 points.
        const double length = std::max(1.0, std::hypot(out.x(), out.y()));
        const QPointF middle = end + out / length * QPointF(width, height).manhattanLength() / 3;
        words({ middle.x() - width / 2, middle.y() - height / 2, width, height }, name, look);
    }
    m_shapes += pathShape(grid, kNoFill + completeLine({}, grey, 9525));
}

void Picture::radar(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    radarGrid(group);
    for (const Series &series : group.series) {
        QPolygonF points;
        for (size_t i = 0; i < series.values.size(); ++i) {
            // Missing values are left out, so the outline leads straight from one neighbour to the
            // other.
            if (!std::isnan(series.values[i]))
                points.append(m_layout.spoke(space, int(i), series.values[i]));
        }
        if (points.size() < 2)
            continue;
        QPainterPath path;
        path.addPolygon(points);
        path.closeSubpath();
        if (group.filled) {
            const Paint paint = fillOf({}, series.look, series.index, m_seriesCount);
            m_shapes += pathShape(path, paint.look, paint.style);
        } else {
            m_shapes += pathShape(path, kNoFill + lineOf(series, 28575));
            if (group.markers)
                marker(series, points);
        }
    }
}

/// A line from the lowest to the highest value of a day, and a box from the first to the last.
void Picture::stock(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    // Gathered over all days, so a long chart needs no more than three shapes.
    QPainterPath span, rising, falling;
    for (int i = 0; i < space.categories; ++i) {
        double low = Missing, high = Missing;
        for (const Series &series : group.series) {
            const double value = size_t(i) < series.values.size() ? series.values[size_t(i)] : Missing;
            // fmin and fmax pass over a NaN if the other side is a number. Low stays missing only
            // if no series has a value for the day, and the test below then also keeps an empty
            // group from being asked for its first series.
            low = std::fmin(low, value), high = std::fmax(high, value);
        }
        if (std::isnan(low))
            continue;
        const double middle = space.reversed(space.middle(i));
        span.moveTo(space.at(middle, low));
        span.lineTo(space.at(middle, high));
        const auto valueOf = [i](const Series &s) { return size_t(i) < s.values.size() ? s.values[size_t(i)] : Missing; };
        const double open = valueOf(group.series.front()), close = valueOf(group.series.back());
        // The box takes 40% of a category's width: of five categories each has 0.2, and the box
        // reaches 0.04 to each side.
        const double half = 0.2 / std::max(1, space.categories);
        // A box needs more than three series, of which the first opens and the last closes. An
        // unchanged day counts as rising and gives a box without height.
        if (group.series.size() > 3 && !std::isnan(open) && !std::isnan(close))
            (close < open ? falling : rising)
                .addRect(QRectF(space.at(middle - half, open), space.at(middle + half, close)).normalized());
    }
    const QByteArray dark = "<a:schemeClr val=\"tx1\"/>", light = "<a:schemeClr val=\"bg1\"/>";
    if (!span.isEmpty())
        m_shapes += pathShape(span, kNoFill + completeLine({}, dark, 9525));
    if (!rising.isEmpty())
        m_shapes += pathShape(rising, solid(light) + completeLine({}, dark, 9525));
    if (!falling.isEmpty())
        m_shapes += pathShape(falling, solid(dark) + completeLine({}, dark, 9525));
}

QByteArray Picture::shapes()
{
    if (!m_source.look.fill.isEmpty() || !m_source.look.line.isEmpty())
        m_shapes += boxShape(m_layout.chart(), (m_source.look.fill.isEmpty() ? kNoFill : m_source.look.fill)
                + (m_source.look.line.isEmpty() ? kNoLine : m_source.look.line));
    for (const Group &group : m_source.groups)
        m_seriesCount += int(group.series.size());
    axes();
    // Whatever covers much lies below.
    for (const Group::Kind kind : { Group::Areas, Group::Pie, Group::Bars, Group::Bubbles, Group::Stock, Group::Lines,
             Group::Scatter, Group::Radar }) {
        // Going through the kinds outside and the groups inside puts lines above bars even if the
        // chart names them first. Groups of one kind keep their order.
        for (const Group &group : m_source.groups) {
            if (group.kind != kind)
                continue;
            switch (kind) {
            case Group::Bars: bars(group); break;
            case Group::Lines: lines(group); break;
            case Group::Areas: areas(group); break;
            case Group::Pie: pie(group); break;
            case Group::Scatter:
            case Group::Bubbles: scatter(group); break;
            case Group::Radar: radar(group); break;
            case Group::Stock: stock(group); break;
            case Group::None: break;
            }
        }
    }
    legend();
    title();
    return plainTree(m_shapes + m_labels);
}

}

QByteArray chartAsShapes(const QByteArray &chart, int64_t width, int64_t height)
{
    // Named so that it outlives the Picture, which refers to it. The size arrives in EMU: a width
    // of 9144000 is laid out as 720 points.
    const Source source = read(chart);
    return Picture(source, double(width) / EmuPerPoint, double(height) / EmuPerPoint).shapes();
}

}
