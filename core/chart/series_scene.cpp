/*
 * Turns the series of a chart into the shapes of a scene, with one method for each kind of group.
 * Most of them ask the layout for the group's space, map values to points of the plot and collect
 * these in painter paths; pies work from the plot's rectangle alone. A look is a string of markup
 * that begins with its fill, and what gets drawn is a path with such a string. as() sets the part
 * that the shapes added next belong to, so it has to come before add(). Later shapes cover earlier
 * ones, so the order of the calls decides what is seen: grids and connecting lines mostly first,
 * then the series, then their labels and error bars.
 */
#include "core/base/units.h"
#include "core/chart/scene_builder.h"
#include "core/chart/solid.h"

#include "core/drawing/blip.h"
#include "core/paint/variant_image.h"
#include "core/runtime/number_format.h"

#include <algorithm>

namespace chart {

/// More shapes than this would make the slide slow; such series become one shape each.
static constexpr int MostSeparateBars = 400;
/// Of such a shape: painters need the square of its width in corners for each line of pixels.
static constexpr int MostCorners = 200;

/// The sign at a point; `open` when it consists of lines.
static QPainterPath markerPath(const QByteArray &form, double r, const QPointF &p, bool *open)
{
    // The radius is half the width of the sign, so that all forms fill about the same square
    // around the point. A form that isn't known here becomes a square, and so does "square"
    // itself. The caller's flag is only ever set to true, so it must come in as false.
    QPainterPath path;
    if (form == "circle" || form == "dot") {
        path.addEllipse(p, r, r);
    } else if (form == "diamond") {
        path.addPolygon(QPolygonF(QVector<QPointF> { p + QPointF(0, -r), p + QPointF(r, 0), p + QPointF(0, r), p + QPointF(-r, 0), p + QPointF(0, -r) }));
    } else if (form == "triangle") {
        path.addPolygon(QPolygonF(QVector<QPointF> { p + QPointF(0, -r), p + QPointF(r, r), p + QPointF(-r, r), p + QPointF(0, -r) }));
    } else if (form == "x" || form == "star" || form == "plus" || form == "dash") {
        *open = true;
        // A star is an x with an upright stroke, and a plus is that stroke with a level one. The
        // conditions share the strokes between the four forms, so a new open form has to be
        // checked against each of them.
        if (form == "x" || form == "star") {
            path.moveTo(p + QPointF(-r, -r)), path.lineTo(p + QPointF(r, r));
            path.moveTo(p + QPointF(-r, r)), path.lineTo(p + QPointF(r, -r));
        }
        if (form != "x" && form != "dash")
            path.moveTo(p + QPointF(0, -r)), path.lineTo(p + QPointF(0, r));
        if (form == "plus" || form == "dash")
            path.moveTo(p + QPointF(-r, 0)), path.lineTo(p + QPointF(r, 0));
    } else {
        path.addRect(QRectF(p.x() - r, p.y() - r, 2 * r, 2 * r));
    }
    return path;
}

int usualMarkerSize(int style)
{
    // The division puts eight styles into each entry: 1 to 8 give 7, 9 to 16 give 11 and 25 to 32
    // give 13. Styles beyond the last entry are clamped to it, and 0 ends up in the first one.
    static constexpr int usual[] = { 7, 11, 11, 13, 11, 11 }; // for eight styles each
    return usual[std::clamp((style - 1) / 8, 0, 5)];
}

QByteArray automaticMarker(int series)
{
    // The forms repeat after six series: number 0 and number 6 both get a diamond, number 7 a
    // square.
    static constexpr const char *forms[] = { "diamond", "square", "triangle", "x", "star", "circle" };
    return forms[size_t(series) % std::size(forms)];
}

void SceneBuilder::addUnmarked(const Series &series, const std::vector<MarkedPoint> &points)
{
    // Nothing is painted here. The scene only remembers where the points are, in twips instead of
    // points, so that a point without a sign still has a place and a part.
    for (const MarkedPoint &point : points) {
        if (point.index >= 0) // else it is in the legend
            m_scene.unmarked.push_back({ { Part::Series, series.index, point.index }, point.at * TwipsPerPoint });
    }
}

// A point's own marker goes before that of the series, and that one before the automatic one.
// Signs with settings of their own become single shapes; the others of a long series, and those in
// the legend, are gathered into few shapes.
void SceneBuilder::markers(const Series &series, const std::vector<MarkedPoint> &points)
{
    const int usualSize = usualMarkerSize(m_source.style);
    const QByteArray color = colorOf(series.index, m_seriesCount);
    const QByteArray style = fillOf({}, {}, series.index, m_seriesCount).style; // shaded as bars would be
    // Strings are put together with the fill first, as isHollow() expects it there. Open signs
    // consist of strokes, so they get no fill and no body. Where the look names no fill, the
    // style's shading is used, or the plain colour if there is no style.
    const auto draw = [&](const QPainterPath &path, bool open, const Look &look) {
        const QByteArray rest = completeLine(look.line, color, 9525) + look.effects + (open ? QByteArray() : look.body);
        if (open || !look.fill.isEmpty())
            add(path, (open ? kNoFill : look.fill) + rest);
        else
            add(path, (style.isEmpty() ? solid(color) : QByteArray()) + rest, style);
    };
    QPainterPath together;
    bool isOpen = false;
    for (const MarkedPoint &point : points) {
        const auto known = series.points.find(point.index);
        const Marker own = known == series.points.end() ? Marker() : known->second.marker;
        QByteArray form = own.form.isEmpty() ? series.marker.form : own.form;
        if (form.isEmpty() || form == "auto")
            form = automaticMarker(series.index);
        if (form == "none") {
            addUnmarked(series, { point });
            continue;
        }
        // Sizes are diameters, so a size of 7 gives a radius of 3.5. A size of 0 counts as not
        // given and leads on to the series and then to the usual one.
        double radius = (own.size ? own.size : series.marker.size ? series.marker.size : usualSize) / 2.0;
        // A negative index stands for a sign in the legend. Text sizes are hundredths of a point,
        // so names of 1000 are 10 points tall and limit the radius to 3.5.
        if (point.index < 0) // in the legend they are no taller than the names
            radius = std::min(radius, m_source.legend.text.over(m_layout.text()).size / 100.0 * 0.35);
        bool open = false;
        const QPainterPath path = markerPath(form, radius, point.at, &open);
        // Only signs without settings of their own may be joined, because the whole path is drawn
        // with the look of the series. They also share one form, so the last value of the open
        // flag holds for the whole path.
        if (own.isEmpty() && (point.index < 0 || points.size() > size_t(MostSeparateBars))) {
            together.addPath(path);
            isOpen = open;
            // The path is handed over as soon as it has too many corners. The exchange leaves an
            // empty path behind, with which the next signs start; what remains after the loop is
            // drawn there.
            if (together.elementCount() > MostCorners)
                draw(std::exchange(together, {}), isOpen, series.marker.look);
            continue;
        }
        // The part that was current is kept and set again after the sign. Otherwise the joined
        // signs, and whatever the caller adds next, would count as belonging to this one marker.
        const PartRef outer = m_now;
        if (point.index >= 0)
            as({ Part::Marker, series.index, point.index });
        // Fill, line, effects and body fall back to the series one by one. A point that only names
        // a fill thus keeps the outline of the other signs.
        draw(path, open, { own.look.fill.isEmpty() ? series.marker.look.fill : own.look.fill, own.look.line.isEmpty() ? series.marker.look.line : own.look.line,
                             own.look.effects.isEmpty() ? series.marker.look.effects : own.look.effects,
                             own.look.body.isEmpty() ? series.marker.look.body : own.look.body });
        as(outer);
    }
    if (!together.isEmpty())
        draw(together, isOpen, series.marker.look);
}

/// All of a series share one shadow below them, which would show through what isn't opaque: that casts its own.
static QByteArray ownEffects(const Series &series, const Look &own)
{
    // An empty result tells the callers that the shape may join the silhouette, which later casts
    // the shadow of the series. Effects of a point's own always come back as they are, and then
    // the shape stays out of the silhouette.
    QByteArray fill = own.fill.isEmpty() ? series.look.fill : own.fill;
    fill.replace(":alpha val=\"100000\"", ""); // some programs say of what is opaque that it is
    const bool isSeenThrough = fill.contains("noFill") || fill.contains(":alpha");
    return own.effects.isEmpty() && isSeenThrough ? series.look.effects : own.effects;
}

// Draws one shape in the outline of the whole series, with its effects, and moves it below the
// shapes that the series has added since `first`. The caller has to take `first` from the number
// of items before it adds any of them.
void SceneBuilder::addEffects(const QPainterPath &silhouette, const Series &series, const Paint &paint, size_t first)
{
    const size_t before = m_scene.items.size();
    if (silhouette.isEmpty() || series.look.effects.isEmpty() || !formOf(series.look.effects, {}).effects.hasVisibleEffect())
        return;
    as({ Part::Series, series.index });
    add(silhouette, paint.look + series.look.effects, paint.style);
    // With `first` 3 and eight items before, the new item 8 goes to place 3, and those from 3 to 7
    // move up by one. The order among them stays. If add() brought nothing, there is nothing to
    // move.
    if (m_scene.items.size() > before)
        std::rotate(m_scene.items.begin() + long(first), m_scene.items.begin() + long(before), m_scene.items.end());
}

/// The bar that was added last is filled with one picture above the other instead of a single one that is stretched.
void SceneBuilder::stackPictures(const Group &group, const Series &series, const GroupSpace &space, const QRectF &bar)
{
    // This changes the last item of the scene, so it has to be called right after the bar was
    // added and never on an empty scene. A fill that isn't a picture ends in an empty image, whose
    // size is empty, and the method leaves the bar alone.
    drawing::Fill &fill = m_scene.items.back().fill;
    const drawing::Blip blip = fill.type() == drawing::FillPicture ? fill.blip() : drawing::Blip();
    const zpt::VariantImage image = blip.blipAtom() ? blip.blipAtom()->image() : zpt::VariantImage();
    const QSizeF picture(image.widthIn(zpt::LengthUnit::Point), image.heightIn(zpt::LengthUnit::Point));
    if (series.pictures.form == PictureOptions::Stretch || picture.isEmpty() || bar.isEmpty())
        return;
    const double across = group.horizontal ? bar.height() : bar.width();
    // The picture is made as wide as the bar and keeps its proportions along it. In an upright bar
    // 20 points wide, a picture of 40 by 30 points is 15 points tall, and a bar of 60 points shows
    // four of them.
    double along = group.horizontal ? across / picture.height() * picture.width() : across / picture.width() * picture.height();
    if (series.pictures.form == PictureOptions::StackUnits) {
        // Here one picture stands for a number of units on the value axis instead. The distance is
        // measured from the axis' minimum, and adding both directions makes it work for level and
        // upright bars. At least one point is kept, since tiny units would give a huge number of
        // tiles.
        const QPointF way = space.at(0, space.value.min + series.pictures.unit) - space.at(0, space.value.min);
        along = std::max(1.0, std::abs(way.x()) + std::abs(way.y()));
    }
    // The ratios compare the wanted size with the picture's own, so they only mean something once
    // stretching is off. Tiles begin at the lower left, where upright bars above zero start, so a
    // picture that doesn't fit is cut at the tip.
    fill.setStretched(false);
    fill.setTileHorizontalRatio((group.horizontal ? along : across) / picture.width());
    fill.setTileVerticalRatio((group.horizontal ? across : along) / picture.height());
    fill.setTileAlignment(drawing::AlignBottomLeft);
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
            // The curve leaves each point in the direction from its neighbour before to the one
            // after, and a sixth of that distance gives the control points. At the ends the
            // missing neighbour is replaced by the end itself. For (0,0), (6,6) and (12,0) the
            // first piece has its control points at (1,1) and (4,6).
            const QPointF before = points[std::max(0, i - 2)], after = points[std::min(points.size() - 1, i + 1)];
            path.cubicTo(points[i - 1] + (points[i] - before) / 6, points[i] - (after - points[i - 1]) / 6, points[i]);
        }
    }
    return path;
}

/// Of thousands of points above each other people see how far they reach, which pens draw in no time.
static QPolygonF thinned(const QPolygonF &run)
{
    // Short runs come back unchanged. Longer ones are split into groups whose points lie within a
    // hair's breadth of the group's first one, and each group keeps just its smallest and its
    // largest y. Coordinates must be numbers: with NaN as x a group would stay empty and the outer
    // loop would not move on, which is why runsOf() sorts them out before.
    constexpr int Many = 2000;
    constexpr double Hair = 0.35; // points
    if (run.size() <= Many)
        return run;
    QPolygonF few;
    few.append(run.first());
    for (int begin = 0, end = 0; begin < run.size(); begin = end) {
        int low = begin, high = begin;
        for (end = begin; end < run.size() && std::abs(run[end].x() - run[begin].x()) < Hair; ++end) {
            low = run[end].y() < run[low].y() ? end : low;
            high = run[end].y() > run[high].y() ? end : high;
        }
        // The two extremes are added in the order in which they came, so the line still enters and
        // leaves the group in the right direction. When all points of a group have the same y,
        // both are the same point and it is added once.
        few.append(run[std::min(low, high)]);
        if (low != high)
            few.append(run[std::max(low, high)]);
    }
    few.append(run.last());
    return few;
}

/// Whether the axes reach as far.
static bool isWithin(const QRectF &plot, const QPointF &point)
{
    // A value right at the end of an axis may come out slightly beyond the plot after the
    // calculation. Without this margin its marker and label would vanish, and its line would
    // needlessly be cut.
    constexpr double Rounding = 0.01;
    return plot.adjusted(-Rounding, -Rounding, Rounding, Rounding).contains(point);
}

// Keeps those parts of a line that lie in the plot. Curves are turned into short straight pieces
// first, and each piece is cut for itself. Markers don't go through here: markedPoints() drops
// those outside as a whole.
QPainterPath cutTo(const QRectF &plot, const QPainterPath &line)
{
    QPainterPath inside;
    for (const QPolygonF &run : line.toSubpathPolygons()) {
        for (int i = 1; i < run.size(); ++i) {
            const QPointF from = run[i - 1], way = run[i] - from;
            double begin = 0, end = 1;
            // Along a piece, the position t runs from 0 to 1, and a side of the plot allows it
            // while t * step <= room. A negative step gives a lower limit and a positive one an
            // upper limit. From x = 50 to 150 with the right side at 100, step is 100 and room 50,
            // so the piece ends at 0.5. With no step the piece runs parallel to the side, and lies
            // outside altogether if room is negative.
            for (const auto &[step, room] : { std::pair(-way.x(), from.x() - plot.left()), std::pair(way.x(), plot.right() - from.x()),
                     std::pair(-way.y(), from.y() - plot.top()), std::pair(way.y(), plot.bottom() - from.y()) }) {
                if (step < 0)
                    begin = std::max(begin, room / step);
                else if (step > 0)
                    end = std::min(end, room / step);
                else if (room < 0)
                    end = -1;
            }
            if (begin > end)
                continue;
            const QPointF first = from + way * begin;
            // A new subpath starts only where the line was interrupted. Starting one for each
            // piece would lose the joins between them, and dashes would begin anew at each point.
            if (inside.isEmpty() || (inside.currentPosition() - first).manhattanLength() > 1e-6)
                inside.moveTo(first);
            inside.lineTo(from + way * end);
        }
    }
    return inside;
}

/// What has no fill has no sides that could lie in the shade either.
static bool isHollow(const QByteArray &look)
{
    // Only the first tag is looked at. A look that is filled but has no outline also contains
    // "noFill" further on, and must not count as hollow.
    return look.left(look.indexOf('>')).contains("noFill"); // it begins with its fill
}

// The face is painted twice: as the bar itself would be, then with black that lets most of it
// through. A percentage of 30 becomes an alpha of 30000, since the markup counts in thousandths of
// a percent. This way shading works for pictures and gradients too, not just for plain colours.
void SceneBuilder::addShaded(const QPolygonF &face, const Paint &paint, int percent)
{
    QPainterPath path;
    path.addPolygon(face);
    path.closeSubpath();
    add(path, paint.look, paint.style);
    if (!isHollow(paint.look))
        add(path, solid("<a:srgbClr val=\"000000\"><a:alpha val=\"" + QByteArray::number(percent * 1000) + "\"/></a:srgbClr>") + kNoLine);
}

/// All sides of a bar but the front of a box, which is like that of flat ones.
void SceneBuilder::addSolid(const Solid &bar, const Paint &paint)
{
    for (const SolidFace &face : bar.faces()) {
        // Flat sides in the shade are finished here. What gets further is either curved or faces
        // the viewer.
        if (face.shade > 0 && !face.isCurved) {
            addShaded(face.outline, paint, face.shade);
            continue;
        }
        // bars() draws the front of a box itself, with effects and stacked pictures. Other bodies
        // have no such step, so their remaining faces are drawn here.
        if (bar.isBox())
            continue;
        QPainterPath path;
        path.addPolygon(face.outline);
        path.closeSubpath();
        add(path, paint.look, paint.style);
        const auto black = [](int place, int percent) {
            return "<a:gs pos=\"" + QByteArray::number(place) + "\"><a:srgbClr val=\"000000\"><a:alpha val=\"" + QByteArray::number(percent * 1000)
                + "\"/></a:srgbClr></a:gs>";
        };
        // The curve is shown by a second shape with black of changing strength: half the shade at
        // one edge, none at 30 percent of the way and the full shade at the far edge. Upright
        // bodies are shaded from left to right, level ones from top to bottom, as 5400000 is a
        // right angle in 60000ths of a degree.
        if (face.isCurved && !isHollow(paint.look))
            add(path, "<a:gradFill><a:gsLst>" + black(0, face.shade / 2) + black(30000, 0) + black(100000, face.shade) + "</a:gsLst><a:lin ang=\""
                    + (bar.isUpright() ? "0" : "5400000") + "\"/></a:gradFill>" + kNoLine);
    }
}

/// How wide a bar is at a value, when it becomes thinner up to its tip.
static double widthAt(const QByteArray &solid, double value, double base, double tip)
{
    // The result is a share of the full width. A cone from 0 to a tip at 10 has 0.6 of it at 4.
    // Bodies with straight sides are 1 everywhere, and so is a cone without height, for which the
    // division would fail.
    const bool isPointed = solid.startsWith("cone") || solid.startsWith("pyramid");
    return isPointed && tip != base ? std::clamp(1 - (value - base) / (tip - base), 0.0, 1.0) : 1;
}

/// Of all values above or below zero in a pile.
static double sumOf(const Group &group, int category, bool below)
{
    // A missing value counts as 0, because fmin and fmax ignore NaN and return the other operand.
    // Values on the other side of zero add 0 as well, so the two halves of a pile don't mix.
    double sum = 0;
    for (const Series &series : group.series) {
        const double value = size_t(category) < series.values.size() ? series.values[size_t(category)] : 0;
        sum += below ? std::fmin(0, value) : std::fmax(0, value);
    }
    return sum;
}

// Joins the tops of neighbouring piles, series by series. bars() calls it before any bar is added,
// so that the lines lie below them. It repeats the stacking of bars(), and both have to change
// together.
void SceneBuilder::betweenPiles(const Group &group, const GroupSpace &space, double bar)
{
    if (!group.seriesLines.present || !group.stacked || group.deep)
        return;
    // Amounts above and below zero pile up separately, each away from zero. Values of 5, -3 and 2
    // end at 5, -3 and 7.
    std::vector<double> up(size_t(space.categories)), down(size_t(space.categories));
    QPainterPath lines;
    for (const Series &series : group.series) {
        for (int i = 0; i < space.categories; ++i) {
            if (!space.shows(i))
                continue;
            const double value = size_t(i) < series.values.size() && !std::isnan(series.values[size_t(i)]) ? series.values[size_t(i)] : 0;
            double &sum = value < 0 ? down[size_t(i)] : up[size_t(i)];
            sum += !group.percent ? value : space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : 0;
            const auto edge = [&](double side) { return space.at(space.reversed(space.middle(i) + side * bar / 2), sum); };
            // The path's current point is still the far edge of the pile before, so the line to
            // the near edge has to come before the move to this pile's own far edge. If the pile
            // before isn't shown there is no such point, and no line is drawn.
            if (i > 0 && space.shows(i - 1))
                lines.lineTo(edge(-1));
            lines.moveTo(edge(1));
        }
    }
    as({ Part::SeriesLines, -1, -1, 0, group.number });
    add(lines, kNoFill + completeLine(group.seriesLines.look.line, "<a:schemeClr val=\"tx1\"/>", 9525) + group.seriesLines.look.effects);
}

// Draws each category's bars side by side, in piles or one behind the other. Widths are shares of
// the category axis until the space turns them into points, which keeps level and upright bars in
// one piece of code.
void SceneBuilder::bars(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    const bool oneBehindOther = group.oneBehindOther && !group.stacked && !m_layout.depth().isNull();
    const int count = int(group.series.size()), side = group.stacked || oneBehindOther ? 1 : count;
    const double overlap = group.stacked ? 0 : group.overlap / 100.0;
    const double slot = space.slot();
    // The slot is divided among the bars, less what they overlap, plus the gap as a percentage of
    // one bar. Three series with no overlap and a gap of 150 give 3 + 1.5, so a bar takes 1 / 4.5
    // of the slot. Piles and rows count as one bar.
    const double bar = slot / (side - (side - 1) * overlap + group.gap / 100.0);
    const bool separate = count * space.categories <= MostSeparateBars;
    const QPointF row = group.deep ? m_layout.depth() / m_layout.rows() : QPointF();
    // Sides end before the next category, whose first bars are there already.
    const double gap = bar * group.gap / 100 * (space.horizontal ? space.plot.height() : space.plot.width());
    const double reach = (space.horizontal ? -row.y() : row.x()) / (1 + group.gapDepth / 100.0);
    // A row's depth is shared between the bar and the gap before and behind it, then shortened so
    // that it covers at most nine tenths of the gap beside it. With a row of (20, -10), a gapDepth
    // of 100 and a gap of 5 points, (10, -5) becomes (4.5, -2.25). Depth that doesn't lead towards
    // the next category leaves the bars flat.
    const QPointF depth = reach > 0 ? row / (1 + group.gapDepth / 100.0) * std::min(1.0, 0.9 * gap / reach) : QPointF();
    betweenPiles(group, space, bar);
    std::vector<double> up(size_t(space.categories)), down(size_t(space.categories));
    for (int step = 0; step < count; ++step) {
        // Rows are drawn from the back to the front, so that nearer bars cover those behind them.
        // The series keeps its own number for everything else.
        const int s = oneBehindOther ? count - 1 - step : step;
        const Series &series = group.series[size_t(s)];
        const QPointF front = row * (oneBehindOther ? s : 0) + (row - depth) / 2;
        std::vector<QPointF> ends;
        QPainterPath together, silhouette;
        const auto addTogether = [&] {
            if (together.isEmpty())
                return;
            // Looks, effects and part are those of the series, so only bars without settings of
            // their own may be collected. The method may be called with nothing collected, as it
            // is at the end of a series whose bars are all separate.
            const Paint paint = fillOf({}, series.look, series.index, m_seriesCount);
            as({ Part::Series, series.index });
            add(std::exchange(together, {}), paint.look + ownEffects(series, {}), paint.style);
        };
        const size_t first = m_scene.items.size();
        for (int i = 0; i < space.categories && size_t(i) < series.values.size(); ++i) {
            double value = series.values[size_t(i)];
            // The sign is taken before stacking, since the value is replaced by the sum of the
            // pile below.
            const bool isNegative = value < 0;
            // There is one entry for each category, also for those that are skipped, so that the
            // error bars find theirs by number. The placeholder is overwritten once the bar is
            // drawn.
            ends.emplace_back(Missing, Missing);
            if (std::isnan(value) || !space.shows(i))
                continue;
            double from = space.base;
            if (group.stacked) {
                // In a percentage pile the value becomes a share of the category's total: 30 of
                // 120 is 0.25. A total of 0 gives 0 instead of a division by it. Afterwards `from`
                // and `value` are the two ends of the bar, no longer its amount.
                if (group.percent)
                    value = space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : 0;
                double &sum = value < 0 ? down[size_t(i)] : up[size_t(i)];
                from = sum;
                sum += value;
                value = sum;
            }
            // Half of the gap lies before the first bar and half behind the last. With three
            // series, no overlap and a gap of 150, they start 0.75, 1.75 and 2.75 bar widths into
            // the slot, and 0.75 remains at its end.
            const double start = space.middle(i) - slot / 2 + bar * group.gap / 200.0 + (side == 1 ? 0 : s * bar * (1 - overlap));
            const QRectF box
                = QRectF(space.at(space.reversed(start), from), space.at(space.reversed(start + bar), value)).normalized().translated(front);
            const auto own = series.points.find(i);
            // A point decides for itself if its setting is 0 or more; a negative one means that it
            // has none and the series decides.
            const bool isInverted = isNegative && (own == series.points.end() || own->second.inverts < 0 ? series.inverts : own->second.inverts > 0);
            if (separate || isInverted || own != series.points.end()) {
                Look look = own == series.points.end() ? Look() : own->second.look;
                if (isInverted) {
                    // White as the page, unless the file names a colour; the outline keeps it visible.
                    look.fill = series.invertedFill.isEmpty() ? solid("<a:schemeClr val=\"bg1\"/>") : series.invertedFill;
                    if (look.line.isEmpty() && series.look.line.isEmpty() && series.invertedFill.isEmpty())
                        look.line = completeLine({}, colorOf(series.index, m_seriesCount), 9525);
                }
                const Paint paint = pointPaint(group, series, i, look);
                const QByteArray effects = ownEffects(series, look);
                as({ Part::Series, series.index, i });
                Solid column;
                if (!depth.isNull()) {
                    const double middle = space.reversed(start + bar / 2);
                    const bool reachesEnd = series.solid.endsWith("ToMax");
                    // Where the width of a pointed body reaches nothing. Bodies that end with
                    // "ToMax" aim at the end of the axis, single ones at their own value, and
                    // piles at the sum of their side of zero, so that a pile narrows as one body.
                    // In a pile of 10 and 30 the upper part is 0.75 wide at its foot and 0 at its
                    // tip. The tiny lower bound keeps an empty percentage pile from dividing by 0.
                    const double tip = reachesEnd ? (isNegative ? space.value.min : space.value.max)
                        : !group.stacked          ? value
                                                  : sumOf(group, i, isNegative) / (group.percent ? std::max(1e-300, space.totals[size_t(i)]) : 1);
                    column = { space.at(middle, from) + front, space.at(middle, value) + front, space.horizontal ? QPointF(0, box.height()) : QPointF(box.width(), 0),
                        depth, widthAt(series.solid, from, space.base, tip), widthAt(series.solid, value, space.base, tip), series.solid.startsWith('c') };
                    // What lies on top of a pile is drawn last, except below zero.
                    column.isFromCovered = group.stacked && value < 0 && from < 0;
                    addSolid(column, paint);
                }
                if (column.isBox()) {
                    // The front comes after the sides that addSolid() drew, and it has to be the
                    // last item when stackPictures() looks for it.
                    add(box, paint.look + effects, paint.style);
                    if (!m_scene.items.empty())
                        stackPictures(group, series, space, box);
                }
                // Only bars that cast no shadow of their own join the silhouette; the others would
                // get two.
                if (effects.isEmpty() && column.isBox())
                    silhouette.addRect(box);
                else if (const std::vector<SolidFace> faces = column.faces(); effects.isEmpty() && !faces.empty()) // an amount of 0 has none
                    silhouette.addPolygon(faces.front().outline); // a flat bar would show behind it
            } else {
                together.addRect(box);
                if (ownEffects(series, {}).isEmpty())
                    silhouette.addRect(box);
                // A rectangle has five elements, so a shape is finished after about 40 bars.
                if (together.elementCount() > MostCorners)
                    addTogether();
            }
            ends.back() = { space.reversed(start + bar / 2), value };
            const Label &words = series.labelAt(i);
            const QByteArray &position = words.position;
            // Positions are first worked out on the value axis. The label goes to the middle of
            // the bar unless it is meant for the end: by request, or because no position is given
            // and the bar isn't in a pile. The two inner edges replace this just below.
            const double end = value, inside = (from + end) / 2;
            QPointF at = space.at(space.reversed(start + bar / 2), position.isEmpty() && !group.stacked ? end : position == "outEnd" ? end : inside);
            const bool outside = position == "outEnd" || (position.isEmpty() && !group.stacked), isAtEdge = position == "inBase" || position == "inEnd";
            if (isAtEdge)
                at = space.at(space.reversed(start + bar / 2), position == "inBase" ? from : end);
            // The first comparison tells whether the bar grows to the right or up on the page,
            // also on a reversed axis. At the inner end the words have to run back into the bar,
            // which turns the answer around. A positive bar on a usual axis gives "t" for outEnd,
            // "up" for inBase and "down" for inEnd.
            const bool isForward = ((end < from) == space.value.reversed) == (position != "inEnd"); // right or up from there
            const char *side = isAtEdge ? (space.horizontal ? (isForward ? "right" : "left") : (isForward ? "up" : "down"))
                : !outside              ? "ctr"
                : space.horizontal      ? (isForward ? "r" : "l")
                                        : (isForward ? "t" : "b");
            at += front;
            // A label beyond the end also has to clear the side that is seen in depth: by the
            // whole depth along the bar, and by half of it across, which centres it over that
            // side.
            if (outside)
                at += space.horizontal ? QPointF(depth.x(), depth.y() / 2) : QPointF(depth.x() / 2, depth.y());
            if (words.any()) {
                const Paint paint = pointPaint(group, series, i);
                QPainterPath shape;
                shape.addRect(box);
                label(group, series, i, at, side, nullptr, outside ? nullptr : &paint, shape);
            }
        }
        // What is still collected has to be drawn before the shadow is moved below the series.
        // Trend lines and error bars come last and lie on top of the bars.
        addTogether();
        addEffects(silhouette, series, fillOf({}, series.look, series.index, m_seriesCount), first);
        trendlines(series, space, false);
        errorBars(series, space, ends, false);
    }
}

/// Runs of points without gaps.
static std::vector<QPolygonF> runsOf(const std::vector<QPointF> &points, bool bridged)
{
    // The list begins with one empty run, and a gap only opens another when the last one has
    // points. Gaps at the start or several in a row thus make no empty runs between others, but
    // the last run can be empty, and so can the only one. Bridged gaps are left out, which joins
    // their neighbours.
    std::vector<QPolygonF> runs(1);
    for (const QPointF &point : points) {
        if (!std::isnan(point.x()) && !std::isnan(point.y()))
            runs.back().append(point);
        else if (!bridged && !runs.back().isEmpty())
            runs.emplace_back();
    }
    return runs;
}

static std::vector<SceneBuilder::MarkedPoint> markedPoints(const std::vector<QPointF> &points, const QRectF &plot)
{
    // The index stays that of the value in the series, though missing points and those outside the
    // plot are dropped. Looks and labels of single points are found by it.
    std::vector<SceneBuilder::MarkedPoint> marked;
    for (size_t i = 0; i < points.size(); ++i) {
        if (!std::isnan(points[i].x()) && !std::isnan(points[i].y()) && isWithin(plot, points[i]))
            marked.push_back({ int(i), points[i] });
    }
    return marked;
}

/// Lines with a depth, one behind the other.
void SceneBuilder::ribbons(const std::vector<std::pair<const Series *, std::vector<QPolygonF>>> &lines)
{
    // Each line gets an equal part of the depth and fills 0.8 of it. Of two lines, the first one
    // reaches from 0 to 0.4 of the depth and the second from 0.5 to 0.9. The loop runs backwards,
    // so that the nearest ribbon is drawn last.
    const double share = 1.0 / double(std::max<size_t>(1, lines.size()));
    for (size_t i = lines.size(); i-- > 0;) {
        const Series &series = *lines[i].first;
        const QPointF front = m_layout.depth() * (double(i) * share), back = front + m_layout.depth() * share * 0.8;
        Look look = series.look;
        // A line has its colour in its outline, but a ribbon is a surface. The outline's solid
        // fill is therefore moved over, unless the series has a fill. Then the outline is cleared,
        // as it would frame each piece of the ribbon.
        const int begin = look.line.indexOf("<a:solidFill"), end = look.line.indexOf("</a:solidFill>");
        if (look.fill.isEmpty() && begin >= 0 && end > begin)
            look.fill = look.line.mid(begin, end + int(strlen("</a:solidFill>")) - begin);
        look.line.clear();
        const Paint paint = fillOf({}, look, series.index, m_seriesCount);
        as({ Part::Series, series.index });
        for (const QPolygonF &run : lines[i].second) {
            for (int k = 1; k < run.size(); ++k) {
                // On the page y grows downwards, so a larger y means that the ribbon falls, and
                // such pieces are darker.
                const bool falls = run[k].y() > run[k - 1].y();
                addShaded(QVector<QPointF> { run[k - 1] + front, run[k] + front, run[k] + back, run[k - 1] + back }, paint, falls ? 30 : 8);
            }
            // Where a ribbon is seen from its edge.
            add(lineThrough(run.translated(front), false), kNoFill + lineOf(series, 19050));
        }
    }
}

// Connecting lines and up or down bars are drawn first and lie below the series. Flat lines are
// drawn at once, one series after the other; deep ones are only collected and drawn by ribbons()
// at the end, without markers, trend lines or error bars.
void SceneBuilder::lines(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    std::vector<double> sums(size_t(space.categories));
    std::vector<std::pair<const Series *, std::vector<QPolygonF>>> deep;
    betweenLines(group, space);
    const bool isDeep = group.deep && !m_layout.depth().isNull() && space.categories <= MostSeparateBars;
    for (const Series &series : group.series) {
        std::vector<QPointF> points, ends;
        bool isWhole = true;
        for (int i = 0; i < space.categories; ++i) {
            double value = size_t(i) < series.values.size() ? series.values[size_t(i)] : Missing;
            if (std::isnan(value) && m_source.blanksAreZero)
                value = 0;
            if (group.stacked && !std::isnan(value)) {
                // A missing value adds nothing to the sum, so the next series is stacked on what
                // was there before, while this series gets a gap at that place.
                sums[size_t(i)] += group.percent && space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : value;
                value = sums[size_t(i)];
            }
            const double share = space.reversed(space.middle(i));
            // Flat lines use open shares, so points may lie beyond the plot and the line still
            // leaves it at the right slope. The test that follows notices them, and cutTo() later
            // removes what sticks out.
            const QPointF at = std::isnan(value) || (isDeep && !space.shows(i)) ? QPointF(Missing, Missing) : isDeep ? space.at(share, value) : space.pointAt(share, space.value.openShare(value));
            const bool isSeen = !std::isnan(value) && isWithin(space.plot, at);
            isWhole &= isSeen || std::isnan(value);
            points.push_back(at);
            // Points that aren't seen count as missing here, so that no error bar is drawn for
            // them. The entry itself stays, to keep the numbering.
            ends.emplace_back(share, isSeen ? value : Missing);
            if (isSeen && size_t(i) < series.values.size())
                label(group, series, i, at, series.labelAt(i).placeOr("r"));
        }
        if (isDeep) {
            deep.emplace_back(&series, runsOf(points, m_source.blanksAreBridged));
            continue;
        }
        QPainterPath path;
        // Points are thinned before the line is smoothed, so a smooth line goes through the points
        // that are left. A path with a single element is just a starting point and isn't drawn.
        for (const QPolygonF &run : runsOf(points, m_source.blanksAreBridged))
            path.addPath(lineThrough(thinned(run), series.smooth));
        as({ Part::Series, series.index });
        if (path.elementCount() > 1)
            add(isWhole ? path : cutTo(space.plot, path), kNoFill + lineOf(series));
        group.markers ? markers(series, markedPoints(points, space.plot)) : addUnmarked(series, markedPoints(points, space.plot));
        trendlines(series, space, false);
        errorBars(series, space, ends, false);
    }
    ribbons(deep);
}

/// What lies behind the front of an area that stands in space: its upper side, and the one at the right.
void SceneBuilder::addDepth(const QPolygonF &upper, const QPolygonF &lower, const QPointF &depth, const Paint &paint)
{
    // Each pair of neighbours gets a face that leads back from the upper edge, darker where the
    // edge falls to the right. Both outlines need at least one point, as their ends are read
    // below.
    for (int i = 1; i < upper.size(); ++i)
        addShaded(QVector<QPointF> { upper[i - 1], upper[i], upper[i] + depth, upper[i - 1] + depth }, paint, upper[i].y() > upper[i - 1].y() ? 30 : 12);
    // On a reversed axis the outline runs from right to left. `lower` has been turned around by
    // then, so its last point lies below the first one of `upper`, and its first point below the
    // last one.
    const bool isTurned = upper.first().x() > upper.last().x();
    const QPointF top = isTurned ? upper.first() : upper.last(), foot = isTurned ? lower.last() : lower.first();
    addShaded(QVector<QPointF> { top, foot, foot + depth, top + depth }, paint, 30);
}

namespace {

/// A corner of a piece of a surface, and its value.
using Corner = std::pair<QPointF, double>;

/// What lies above the value, or below it.
std::vector<Corner> cutAt(const std::vector<Corner> &piece, double value, bool above)
{
    // Walks around the piece, keeps the corners on the wanted side and adds a point where an edge
    // crosses the value. From 2 to 6 a cut at 3 lies a quarter of the way along. The division
    // can't be by 0, since an edge whose ends lie on different sides has different values. A piece
    // that lies wholly on the other side gives an empty list.
    std::vector<Corner> rest;
    for (size_t i = 0; i < piece.size(); ++i) {
        const Corner &from = piece[i], &to = piece[(i + 1) % piece.size()];
        const bool isIn = above ? from.second >= value : from.second <= value, isNextIn = above ? to.second >= value : to.second <= value;
        if (isIn)
            rest.push_back(from);
        if (isIn != isNextIn)
            rest.emplace_back(from.first + (to.first - from.first) * ((value - from.second) / (to.second - from.second)), value);
    }
    return rest;
}

/// What lies between the ends of the category axis.
QPolygonF cutToAxis(const QPolygonF &area, const GroupSpace &space)
{
    // Positions along the category axis serve as the corners' values, so cutAt() can trim the area
    // like a surface. An area that is within the axis but for rounding is returned as it is,
    // without going through the cuts.
    const QRectF bounds = area.boundingRect(), &plot = space.plot;
    const double begin = space.horizontal ? plot.top() : plot.left(), end = space.horizontal ? plot.bottom() : plot.right();
    constexpr double Near = 1e-6;
    if ((space.horizontal ? bounds.top() : bounds.left()) > begin - Near && (space.horizontal ? bounds.bottom() : bounds.right()) < end + Near)
        return area;
    std::vector<Corner> corners;
    for (const QPointF &point : area)
        corners.emplace_back(point, space.horizontal ? point.y() : point.x());
    QPolygonF rest;
    for (const Corner &corner : cutAt(cutAt(corners, begin, true), end, false))
        rest.append(corner.first);
    return rest;
}

}

// Steps count from 0 and take their colours as if they were six series, unless the group has a
// look for the step.
SceneBuilder::Paint SceneBuilder::stepPaint(const Group &group, int step) const
{
    const auto own = group.steps.find(step);
    return fillOf(own == group.steps.end() ? Look() : own->second, {}, step, 6);
}

/// From each series to the one behind it, in the colours of the values' steps.
void SceneBuilder::sheet(const Group &group, const GroupSpace &space)
{
    const QRectF plot = m_layout.plot();
    // In space each series has its row of the depth. Seen from above, the rows are spread over the
    // height of the plot from the bottom up: five series make four equal strips, and the bound
    // keeps the divisor from becoming 0.
    const QPointF row = group.deep ? m_layout.depth() / m_layout.rows() : QPointF(0, -plot.height() / std::max(1.0, double(group.series.size()) - 1));
    const std::vector<double> marks = space.value.marks();
    const auto at = [&](size_t s, int i) -> Corner {
        const std::vector<double> &values = group.series[s].values;
        const double value = size_t(i) < values.size() && !std::isnan(values[size_t(i)]) ? values[size_t(i)] : 0;
        const QPointF front = space.at(space.reversed(space.middle(i)), value);
        // In space the corner lies at the height of its value and in the middle of its row. From
        // above, the value shows only in the colour, so the point takes just its x from the
        // category.
        return { group.deep ? front + row * (double(s) + 0.5) : QPointF(front.x(), plot.bottom()) + row * double(s), value };
    };
    const auto add = [this](const std::vector<Corner> &piece, QPainterPath &path) {
        QPolygonF outline;
        for (const Corner &corner : piece)
            outline.append(corner.first);
        path.addPolygon(outline);
        path.closeSubpath();
    };
    constexpr int MostShaded = 2500;
    const bool isFine = space.categories * int(group.series.size()) <= MostShaded;
    // Begins with the strip farthest back and ends with the one between the first two series, so
    // that nearer strips cover those behind. Each strip belongs to the series at its front.
    for (size_t s = group.series.size(); s-- > 1;) {
        as({ Part::Series, group.series[s - 1].index });
        for (int i = 1; i < space.categories; ++i) {
            if (!space.shows(i - 1) || !space.shows(i))
                continue;
            // The corners go around the field: front left and right, then back right and left when
            // the axis isn't reversed. The code below relies on this order for the edges and for
            // the two triangles.
            const std::vector<Corner> all { at(s - 1, i - 1), at(s - 1, i), at(s, i), at(s, i - 1) };
            QPainterPath whole;
            add(all, whole);
            for (size_t step = 1; step < marks.size(); ++step) {
                QPainterPath path;
                if (group.wires) {
                    for (size_t k = 0; k < all.size(); ++k) {
                        // An edge is cut like a piece with two corners. That walks there and back,
                        // so the list can have more than two entries, but its first two are the
                        // ends of what lies within the step.
                        const std::vector<Corner> thread = cutAt(cutAt({ all[k], all[(k + 1) % 4] }, marks[step - 1], true), marks[step], false);
                        if (thread.size() > 1)
                            add({ thread.front(), thread[1] }, path);
                    }
                } else {
                    // Four corners with four heights need not lie in one plane. Each triangle
                    // does, so the borders between steps are straight in it and meet those of its
                    // neighbours.
                    for (const std::vector<Corner> &half : { std::vector<Corner> { all[0], all[1], all[2] }, { all[0], all[2], all[3] } }) {
                        const std::vector<Corner> piece = cutAt(cutAt(half, marks[step - 1], true), marks[step], false);
                        if (piece.size() > 2)
                            add(piece, path);
                    }
                }
                if (path.isEmpty())
                    continue;
                const Paint paint = stepPaint(group, int(step) - 1);
                const QByteArray color = colorOf(int(step) - 1, 6);
                this->add(path, group.wires ? kNoFill + completeLine({}, color, EmuPerPoint) : paint.look, paint.style);
            }
            // Large surfaces go without the shade and the fine white mesh, which would double or
            // triple the number of shapes and hide the colours.
            if (group.wires || !isFine)
                continue;
            if (group.deep)
                this->add(whole, solid("<a:srgbClr val=\"000000\"><a:alpha val=\"" + QByteArray(all[1].first.y() > all[0].first.y() ? "22000" : "4000") + "\"/></a:srgbClr>") + kNoLine);
            this->add(whole, kNoFill + completeLine({}, "<a:srgbClr val=\"FFFFFF\"><a:alpha val=\"60000\"/></a:srgbClr>", 6350));
        }
    }
}

void SceneBuilder::areas(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    const QPointF row = group.deep ? m_layout.depth() / m_layout.rows() : QPointF();
    const bool isDeep = !row.isNull() && space.categories <= MostSeparateBars;
    if (group.spanned && group.series.size() > 1)
        return sheet(group, space);
    std::vector<double> sums(size_t(space.categories));
    std::vector<const Series *> order;
    for (const Series &series : group.series)
        order.push_back(&series);
    // The last series lies farthest back and has to be drawn first. Piles keep their order, as
    // they share one row.
    if (group.oneBehindOther && !group.stacked)
        std::reverse(order.begin(), order.end());
    for (const Series *each : order) {
        const Series &series = *each;
        QPolygonF upper, lower;
        std::vector<QPointF> middles;
        for (int i = 0; i < space.categories; ++i) {
            // A missing value counts as 0, so the area drops to its base there, while a line would
            // have a gap.
            double value = size_t(i) < series.values.size() && !std::isnan(series.values[size_t(i)]) ? series.values[size_t(i)] : 0;
            const double from = group.stacked ? sums[size_t(i)] : space.base;
            if (group.stacked) {
                sums[size_t(i)] += group.percent && space.totals[size_t(i)] > 0 ? value / space.totals[size_t(i)] : value;
                value = sums[size_t(i)];
            }
            const double share = space.reversed(space.middle(i));
            const QPointF top = space.at(share, value), foot = space.at(share, from);
            // This comes before hidden categories are skipped, so that the list can be read by
            // category number for the labels.
            middles.push_back((top + foot) / 2);
            if (isDeep && !space.shows(i))
                continue;
            upper.append(top);
            lower.append(foot);
        }
        // The lower edge is turned around, so that the upper edge followed by it goes once around
        // the area. Without this the outline would cross itself.
        std::reverse(lower.begin(), lower.end());
        const Paint paint = fillOf({}, series.look, series.index, m_seriesCount);
        as({ Part::Series, series.index });
        if (isDeep && !upper.isEmpty()) {
            constexpr double Thick = 0.6; // of its row
            // The distance from the start of the list is the series' own row, whatever the drawing
            // order. With a thickness of 0.6, 0.2 of the row stays free in front and 0.2 behind.
            const QPointF front = row * ((group.stacked ? 0 : double(each - group.series.data())) + (1 - Thick) / 2);
            upper.translate(front);
            lower.translate(front);
            addDepth(upper, lower, row * Thick, paint);
        }
        QPainterPath path;
        path.addPolygon(isDeep ? upper + lower : cutToAxis(upper + lower, space));
        path.closeSubpath();
        add(path, paint.look + paint.effects, paint.style);
        for (int i = 0; i < space.categories && size_t(i) < series.values.size(); ++i)
            if (space.shows(i))
                label(group, series, i, middles[size_t(i)], series.labelAt(i).placeOr("ctr"), nullptr, i > 0 && i + 1 < space.categories ? &paint : nullptr); // half of those at the ends lies beside it
    }
    // Unlike with lines, drop lines and the like come after the series here, since the areas would
    // cover them.
    betweenLines(group, space);
}

void SceneBuilder::pie(const Group &group)
{
    if (group.second && !group.series.empty())
        return splitPie(group);
    const QRectF plot = m_layout.plot();
    // Only a chart with a hole shows each series, as a ring. A pie without one shows just the
    // first.
    const int rings = group.hole ? int(group.series.size()) : 1;
    double most = 0;
    for (const Series &series : group.series) {
        most = std::max(most, double(series.explosion));
        // In a place that its author chose, a pie keeps its size when single slices leave it.
        for (const auto &point : series.points)
            most = m_layout.hasOwnPlace() ? most : std::max(most, double(point.second.explosion));
    }
    // Seen from above: flatter than wide, and as thick as a part of its radius.
    const double flat = group.deep ? 0.55 : 1, thick = group.deep ? 0.22 : 0;
    // The height has to hold the flattened circle and the wall below it, which is 2 * radius *
    // (flat + thick / 2). A deep pie in a plot 132 points high gives 132 / 0.66 / 2, a radius of
    // 100, if the width allows it.
    const double largest = std::min(plot.width(), plot.height() / (flat + thick / 2)) / 2;
    double room = largest;
    for (const Series &series : group.series) {
        bool outside = false, isShort = true;
        const auto meet = [&](const Label &label) {
            outside |= label.any() && label.position == "outEnd";
            // Short words are a value or a percentage alone. Both together, a name or text of
            // their own need the wider margin.
            isShort &= !label.any() || (label.value != label.percent && !label.category && !label.series && !label.cell && label.paragraphs.isEmpty());
        };
        meet(series.labels);
        for (const auto &own : series.pointLabels)
            meet(own.second);
        if (!outside || group.hole)
            continue;
        // A number needs one line above and below, and more room beside the pie.
        const double line = lineHeight(series.labels.text.over(m_layout.text()));
        room = std::max(room / 2, isShort ? std::min(largest - 1.3 * line, plot.width() / 2 - 2 * line) : largest - 2 * line);
    }
    // The slices that move out must still fit. With an explosion of 25 and a room of 100 the
    // radius is 80, and a fifth of the room is left for moving.
    const double radius = room / (1 + most / 100);
    const double hole = radius * group.hole / 100;
    for (int ring = 0; ring < rings; ++ring) {
        const Series &series = group.series[size_t(ring)];
        // The ring's width is shared equally, with the first series innermost. A hole of 50, a
        // radius of 100 and two rings give 50 to 75 and 75 to 100.
        const double inner = hole + (radius - hole) * ring / rings, outer = hole + (radius - hole) * (ring + 1) / rings;
        // Painter angles start at three o'clock and grow against the clock. So 90 is the top, and
        // slices go clockwise by taking their angle away.
        double sum = 0, begin = 90 - group.firstAngle;
        for (const double value : series.values)
            sum += std::isnan(value) ? 0 : std::abs(value);
        const QPointF down(0, radius * thick);
        Rim rim { plot.center() - down / 2, flat, {} };
        QPainterPath silhouette;
        const size_t first = m_scene.items.size();
        // Walls first: whatever lies behind them is covered by the slices' upper sides.
        for (size_t step = group.deep ? 0 : series.values.size(); step < 2 * series.values.size() && sum > 0; ++step) {
            // Deep pies go through the values twice, walls in the first round and upper sides in
            // the second. The angles add up to 360, so the second round begins at the same place
            // again. Both rounds must therefore skip the same values and turn by the same angles.
            const size_t i = step % series.values.size();
            const bool isWall = step < series.values.size();
            if (std::isnan(series.values[i]) || series.values[i] == 0)
                continue;
            const double angle = std::abs(series.values[i]) / sum * 360;
            const auto own = series.points.find(int(i));
            const double away = outer * (own != series.points.end() ? own->second.explosion : series.explosion) / 100;
            const double direction = (begin - angle / 2) * M_PI / 180;
            const QPointF unit(std::cos(direction), -std::sin(direction) * flat), center = plot.center() - down / 2 + unit * away;
            const auto circle = [&](double r) { return QRectF(center.x() - r, center.y() - r * flat, 2 * r, 2 * r * flat); };
            QPainterPath slice;
            slice.arcMoveTo(circle(outer), begin);
            slice.arcTo(circle(outer), begin, -angle);
            // In a ring the way back is the inner arc. In a pie it leads through the centre,
            // except for a slice that is the whole circle, where that would leave a visible line
            // from the rim to the middle.
            if (inner > 0)
                slice.arcTo(circle(inner), begin - angle, angle);
            else if (angle < 359.99)
                slice.lineTo(center);
            slice.closeSubpath();
            const Paint paint = pointPaint(group, series, int(i));
            as({ Part::Series, series.index, int(i) });
            if (isWall) {
                const auto rim = [&](double at) { return center + QPointF(std::cos(at * M_PI / 180), -std::sin(at * M_PI / 180) * flat) * outer; };
                // The two cut faces can only be seen when the slice has left the pie.
                for (const double edge : { begin, begin - angle }) {
                    if (away > 0)
                        addShaded(QVector<QPointF> { center, rim(edge), rim(edge) + down, center + down }, paint, 40);
                }
                // The front half is seen.
                for (int turn = -3; turn <= 1; ++turn) {
                    // The lower half of the circle faces the viewer, from 180 to 360 degrees and
                    // the same in other turns, because `begin` falls below 0. A slice from 30 down
                    // to -70 shows its wall from 0 to -70. It is made of steps of about three
                    // degrees, and a turn that doesn't meet the slice adds nothing.
                    const double from = std::max(begin - angle, 180 + turn * 360.0), to = std::min(begin, 360 + turn * 360.0);
                    QPolygonF upper, lower;
                    const int steps = std::max(1, int((to - from) / 3));
                    for (int k = 0; from < to && k <= steps; ++k) {
                        upper.append(rim(from + (to - from) * k / steps));
                        lower.prepend(upper.back() + down);
                    }
                    if (!upper.isEmpty())
                        addShaded(upper + lower, paint, 30);
                }
                begin -= angle;
                continue;
            }
            const QByteArray effects = ownEffects(series, own == series.points.end() ? Look() : own->second.look);
            add(slice, paint.look + effects, paint.style);
            if (effects.isEmpty())
                silhouette.addPath(slice);
            const QPointF edge = center + unit * outer;
            const QByteArray &place = series.labelAt(int(i)).position;
            // Labels that look for the best place find it beside a pie whose author left room around it.
            const bool outside = place == "outEnd" || ((angle < 20 || m_layout.hasOwnPlace()) && place != "ctr" && place != "inEnd" && !group.hole);
            if (outside) {
                // Beside the slice, not over it.
                const QPointF normal(unit.x(), unit.y() / flat / flat), side = edge + (unit.y() > 0 ? down : QPointF());
                // The rim lives in this loop and is passed to label() through the member. It has
                // to be taken back right after the call, so that other labels don't use it and no
                // pointer outlives it.
                m_rim = &rim;
                label(group, series, int(i), side + normal / std::hypot(normal.x(), normal.y()) * 3, "away", &side);
                m_rim = nullptr;
            } else {
                // Wide words meet the rim from within, too.
                constexpr double Inside = 3;
                const bool isAtRim = place == "inEnd" && inner == 0;
                // Words at the rim of a pie touch it from within, and in a ring they stay one text
                // size away from it. Otherwise a label sits in the middle of the ring, or at 0.625
                // of a pie's radius, where a slice is wide enough.
                const double far = isAtRim ? outer - Inside : place == "inEnd" ? outer - m_layout.text().size / 100.0 : (inner + outer) / (inner > 0 ? 2 : 1.6);
                label(group, series, int(i), center + unit * far, isAtRim ? "away" : "ctr", &edge, &paint, slice);
            }
            begin -= angle;
        }
        addEffects(silhouette, series, fillOf({}, series.look, series.index, m_seriesCount), first);
    }
}

/// Light from the upper left, and shade around it.
static const QByteArray kBall = "<a:gradFill><a:gsLst><a:gs pos=\"0\"><a:srgbClr val=\"FFFFFF\"><a:alpha val=\"65000\"/></a:srgbClr></a:gs>"
                                "<a:gs pos=\"45000\"><a:srgbClr val=\"FFFFFF\"><a:alpha val=\"0\"/></a:srgbClr></a:gs>"
                                "<a:gs pos=\"100000\"><a:srgbClr val=\"000000\"><a:alpha val=\"45000\"/></a:srgbClr></a:gs></a:gsLst>"
                                "<a:path path=\"circle\"><a:fillToRect l=\"35000\" t=\"30000\" r=\"65000\" b=\"70000\"/></a:path></a:gradFill>";

void SceneBuilder::scatter(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    const QRectF plot = m_layout.plot();
    // The largest size is taken over all series of the group, so that bubbles of different series
    // can be compared.
    double largest = 0;
    for (const Series &series : group.series) {
        for (const double size : series.sizes)
            largest = std::max(largest, std::isnan(size) ? 0 : size);
    }
    for (const Series &series : group.series) {
        std::vector<QPointF> points, ends;
        bool isWhole = true;
        for (size_t i = 0; i < series.values.size(); ++i) {
            // Without a usable x the point's number takes its place, beginning with 1.
            const double x = i < series.x.size() && !std::isnan(series.x[i]) ? series.x[i] : double(i + 1);
            const double y = series.values[i];
            points.push_back(std::isnan(y) ? QPointF(Missing, Missing) : space.pointAt(space.along.openShare(x), space.value.openShare(y)));
            const bool isSeen = !std::isnan(y) && isWithin(plot, points.back());
            isWhole &= isSeen || std::isnan(y);
            // The first number is the x value itself, not a share of the axis as with lines and
            // bars. The last argument of trendlines() and errorBars() differs accordingly, and the
            // two have to fit together.
            ends.emplace_back(x, isSeen ? y : Missing);
            if (!isSeen)
                continue;
            const QByteArray place = series.labelAt(int(i)).placeOr("r");
            QPointF at = points.back();
            Paint paint;
            QPainterPath bubble;
            if (group.kind == Group::Bubbles && largest > 0 && i < series.sizes.size() && series.sizes[i] > 0) {
                const double share = series.sizes[i] / largest;
                // Usually the area shows the size, so a quarter of the largest size gives half the
                // radius. If the size is the width, it gives a quarter. Sizes of 0 or less have no
                // bubble.
                const double radius = std::min(plot.width(), plot.height()) * LargestBubble * group.bubbleScale / 100
                    * (group.sizeIsWidth ? share : std::sqrt(share));
                bubble.addEllipse(points.back(), radius, radius);
                paint = pointPaint(group, series, int(i));
                constexpr double Near = 5; // labels keep a distance for the signs of other charts
                // The label is moved to the bubble's edge, less the distance that it keeps from
                // its point anyway. In the centre it isn't moved.
                at += place == "ctr" ? QPointF() : (radius - Near) * (place == "t" ? QPointF(0, -1) : place == "b" ? QPointF(0, 1) : place == "l" ? QPointF(-1, 0) : QPointF(1, 0));
                as({ Part::Series, series.index, int(i) });
                add(bubble, paint.look + paint.effects, paint.style);
                if (series.bulges)
                    add(bubble, kBall + kNoLine);
            }
            label(group, series, int(i), at, place, nullptr, place == "ctr" && !paint.look.isEmpty() ? &paint : nullptr, bubble);
        }
        trendlines(series, space, true);
        errorBars(series, space, ends, true);
        if (group.kind == Group::Bubbles)
            continue;
        as({ Part::Series, series.index });
        QPainterPath path;
        for (const QPolygonF &run : runsOf(points, m_source.blanksAreBridged))
            path.addPath(lineThrough(thinned(run), series.smooth));
        if (path.elementCount() > 1)
            add(isWhole ? path : cutTo(plot, path), kNoFill + lineOf(series));
        markers(series, markedPoints(points, plot));
    }
}

void SceneBuilder::radarGrid(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    const QRectF plot = m_layout.plot();
    QPainterPath grid;
    const Axis *scale = nullptr, *names = nullptr;
    // Of several axes of a kind the last one counts. Either can be missing, and then the chart's
    // own text look is used and the names are shown.
    for (const Axis &axis : m_source.axes)
        (axis.isValue ? scale : names) = &axis;
    const int64_t valueAxis = scale ? scale->id : 0;
    const auto isNamed = [](const Axis *axis) { return !axis || (!axis->deleted && axis->labels != "none"); };
    const auto lookOf = [this](const Axis *axis) { return axis ? axis->text.over(m_layout.text()) : m_layout.text(); };
    TextLook look = lookOf(scale);
    as({ Part::Axis, -1, -1, valueAxis });
    if (space.categories > 360)
        return; // spokes that close together would fill the plot
    for (const double value : space.value.marks()) {
        QPolygonF ring;
        // Goes one step past the last spoke, to come around to the first and close the ring.
        for (int i = 0; i <= space.categories; ++i)
            ring.append(m_layout.spoke(space, i, value));
        grid.addPolygon(ring);
        const QPointF at = m_layout.spoke(space, 0, value);
        if (isNamed(scale)) {
            // The numbers stand to the left of the first spoke and end at the same distance from
            // it. They are aligned to the right in a box of 60 points, so their length doesn't
            // matter.
            const double right = at.x() - look.size / 100.0;
            words({ right - 60, at.y() - lineHeight(look) / 2, 60, lineHeight(look) }, withFormat(value, space.format), look, 'r');
        }
    }
    as({ Part::Axis, -1, -1, names ? names->id : valueAxis });
    look = lookOf(names);
    for (int i = 0; i < space.categories; ++i) {
        const QPointF end = m_layout.spoke(space, i, space.value.max), out = end - plot.center();
        grid.moveTo(plot.center());
        grid.lineTo(end);
        if (!isNamed(names))
            continue;
        const QString name = m_layout.category(i);
        const double width = textWidth(name, look) + 4, height = lineHeight(look);
        // The lower bound avoids a division by 0 in a plot without size.
        const double length = std::max(1.0, std::hypot(out.x(), out.y()));
        // Beside the corner, or above and below it where the spoke is upright
        constexpr double Beside = 1.5, Above = 4, Upright = 0.01;
        const QPointF way = out / length;
        // Names beside the chart are moved out by half their width, so that they begin or end next
        // to the corner. On an upright spoke they are centred, and half their height takes them
        // clear of it. A name at the far right has its middle 1.5 points and half its width beyond
        // the corner.
        const QPointF middle = end
            + (std::abs(way.x()) < Upright ? QPointF(0, std::copysign(height / 2 + Above, way.y()))
                                           : way * Beside + QPointF(std::copysign(width / 2, way.x()), 0));
        words({ middle.x() - width / 2, middle.y() - height / 2, width, height }, name, look);
    }
    as({ Part::Gridlines, -1, -1, valueAxis });
    for (const Axis &axis : m_source.axes) {
        if (axis.id == valueAxis)
            add(grid, kNoFill + completeLine(axis.gridLook.line, kGrey, 9525));
    }
}

void SceneBuilder::radar(const Group &group)
{
    const GroupSpace space = m_layout.space(group);
    radarGrid(group);
    for (const Series &series : group.series) {
        std::vector<QPointF> points;
        std::vector<MarkedPoint> marked;
        for (size_t i = 0; i < series.values.size(); ++i) {
            // Blanks that don't count as zero stay missing and get no marker and no label. A
            // series with fewer than two values isn't drawn.
            const double value = std::isnan(series.values[i]) && m_source.blanksAreZero ? 0 : series.values[i];
            points.push_back(std::isnan(value) ? QPointF(Missing, Missing) : m_layout.spoke(space, int(i), value));
            if (!std::isnan(value))
                marked.push_back({ int(i), points.back() });
        }
        if (marked.size() < 2)
            continue;
        // It goes around from a gap to the next one, so that no line passes through an answer that nobody gave.
        const bool isClosed = group.filled || m_source.blanksAreBridged || marked.size() == points.size();
        // The list is turned to start at a gap, so that a run across its end isn't split. The
        // values 1, gap, 3, 4 become gap, 3, 4, 1, and one line goes from 3 over 4 to 1. An
        // outline that isn't closed has at least one gap, so the search finds one.
        if (!isClosed)
            std::rotate(points.begin(), std::find_if(points.begin(), points.end(), [](const QPointF &point) { return std::isnan(point.x()); }), points.end());
        QPainterPath path;
        for (const QPolygonF &run : runsOf(points, isClosed))
            path.addPolygon(run);
        if (isClosed)
            path.closeSubpath();
        as({ Part::Series, series.index });
        if (group.filled) {
            const Paint paint = fillOf({}, series.look, series.index, m_seriesCount);
            add(path, paint.look + paint.effects, paint.style);
        } else {
            add(path, kNoFill + lineOf(series));
            group.markers ? markers(series, marked) : addUnmarked(series, marked);
        }
        for (const MarkedPoint &point : marked)
            label(group, series, point.index, point.at, series.labelAt(point.index).placeOr("t"));
    }
}

/// What connects or compares the series of a group: high-low lines, drop lines, bars from the first to the last.
void SceneBuilder::betweenLines(const Group &group, const GroupSpace &space)
{
    if (!group.highLowLines.present && !group.dropLines.present && !group.upBars.present && !group.downBars.present)
        return;
    QPainterPath span, drops, rising, falling;
    for (int i = 0; i < space.categories; ++i) {
        double low = Missing, high = Missing;
        for (const Series &series : group.series) {
            const double value = size_t(i) < series.values.size() ? series.values[size_t(i)] : Missing;
            // fmin and fmax ignore missing values, so both stay missing only if no series has a
            // value here.
            low = std::fmin(low, value), high = std::fmax(high, value);
        }
        if (std::isnan(low) || !space.shows(i))
            continue;
        const double middle = space.reversed(space.middle(i));
        span.moveTo(space.at(middle, low));
        span.lineTo(space.at(middle, high));
        // Drop lines lead from the base of the axis to the highest value, while high-low lines
        // begin at the lowest one.
        drops.moveTo(space.at(middle, space.base));
        drops.lineTo(space.at(middle, high));
        const auto valueOf = [i](const Series &s) { return size_t(i) < s.values.size() ? s.values[size_t(i)] : Missing; };
        const double open = valueOf(group.series.front()), close = valueOf(group.series.back());
        // The gap is a percentage of the box's width: with 150 a box takes 1 / 2.5, or 0.4, of its
        // category, half to each side of the middle.
        const double half = std::max(space.slot(), 1.0 / std::max(1, space.categories)) / 2 / (1 + group.upDownGap / 100.0);
        // The first series gives the start of a box and the last one its end. Equal values count
        // as rising and make a box without height. With a value missing at either end there is no
        // box.
        if (group.series.size() > 1 && !std::isnan(open) && !std::isnan(close))
            (close < open ? falling : rising)
                .addRect(QRectF(space.at(middle - half, open), space.at(middle + half, close)).normalized());
    }
    const QByteArray dark = "<a:schemeClr val=\"tx1\"/>", light = "<a:schemeClr val=\"bg1\"/>";
    if (group.dropLines.present) {
        as({ Part::DropLines, -1, -1, 0, group.number });
        add(drops, kNoFill + completeLine(group.dropLines.look.line, dark, 9525) + group.dropLines.look.effects);
    }
    if (group.highLowLines.present) {
        as({ Part::HighLowLines, -1, -1, 0, group.number });
        add(span, kNoFill + completeLine(group.highLowLines.look.line, dark, 9525) + group.highLowLines.look.effects);
    }
    const auto boxes = [&](const ExtraLines &bars, Part part, const QPainterPath &path, const QByteArray &color) {
        as({ part, -1, -1, 0, group.number });
        if (bars.present)
            add(path, (bars.look.fill.isEmpty() ? solid(color) : bars.look.fill) + completeLine(bars.look.line, dark, 9525) + bars.look.effects);
    };
    // Without a fill of their own, rising boxes get the background colour and falling ones the
    // text colour. Both are outlined in the text colour, which keeps the light ones visible.
    boxes(group.upBars, Part::UpBars, rising, light);
    boxes(group.downBars, Part::DownBars, falling, dark);
}

/// The days' spans, and a mark where somebody asked for one.
void SceneBuilder::stock(const Group &group)
{
    // The connecting lines come first, so that lines, marks and labels of the series lie on top of
    // them.
    const GroupSpace space = m_layout.space(group);
    betweenLines(group, space);
    for (const Series &series : group.series) {
        QPolygonF points;
        std::vector<MarkedPoint> marked;
        for (int i = 0; i < space.categories && size_t(i) < series.values.size(); ++i) {
            if (std::isnan(series.values[size_t(i)]) || !space.shows(i))
                continue;
            points.append(space.at(space.reversed(space.middle(i)), series.values[size_t(i)]));
            marked.push_back({ i, points.back() });
        }
        as({ Part::Series, series.index });
        // The series are only joined by a line if their look names a solid one; no automatic line
        // is made up as in other charts. Missing days are left out of the points, so such a line
        // goes straight across them.
        if (series.look.line.contains("solidFill")) {
            QPainterPath path;
            path.addPolygon(points);
            add(path, kNoFill + lineOf(series));
        }
        // Signs need a form that is named, too. Otherwise the points are only remembered, and no
        // automatic marker is chosen.
        series.marker.form.isEmpty() ? addUnmarked(series, marked) : markers(series, marked);
        for (const MarkedPoint &point : marked)
            label(group, series, point.index, point.at, series.labelAt(point.index).placeOr("r"));
    }
}

}
