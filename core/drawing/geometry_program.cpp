/*
 * Compiles the formulas of a geometry into numbered slots and evaluates them for a given shape
 * size. The constructor turns names into slot numbers once; evaluate() then fills an array with
 * built-in values, adjust values and guide results, in that order. Outlines, text box, connection
 * sites and handles are read from that array, so callers evaluate first and pass the result on.
 * dragHandle() runs the other way: it tries adjust values, evaluates again for each trial and
 * keeps what brings the handle nearest to the pointer. Coordinates are clamped before they leave.
 */
#include "core/drawing/geometry_program.h"

#include <QHash>

#include <cmath>

namespace drawing {

namespace {

constexpr double Pi = 3.14159265358979323846;
/// Coordinates beyond these are a file's fault; clipping and dashing would take for ever.
constexpr double FarAway = 1e11; ///< as the file counts
// Applied after stretching to the shape, whereas FarAway limits the raw numbers before it. paths()
// multiplies this by its scale, because the outline is already scaled by then.
constexpr double FarFromSlides = 4e9; ///< EMU

double radians(double angle)
{
    return angle / Angle::PerDegree * Pi / 180;
}

double fromRadians(double angle)
{
    return angle * 180 / Pi * Angle::PerDegree;
}

// Names that every geometry knows, in the order in which fillBuiltIns gives their values.
constexpr const char *kBuiltIns[] = {
    "w", "h", "l", "t", "r", "b", "hc", "vc", "wd2", "wd3", "wd4", "wd5", "wd6", "wd8", "wd10", "wd12", "wd32", "hd2",
    "hd3", "hd4", "hd5", "hd6", "hd8", "hd10", "ss", "ls", "ssd2", "ssd4", "ssd6", "ssd8", "ssd16", "ssd32", "cd2",
    "cd3", "cd4", "cd8", "3cd4", "3cd8", "5cd8", "7cd8",
};
// Built-in names take slots 0 to BuiltInCount - 1; adjusts and guides with new names are numbered
// from here on.
constexpr size_t BuiltInCount = sizeof kBuiltIns / sizeof *kBuiltIns;

// The values must stay in step with kBuiltIns, since position alone ties a value to its name. The
// target needs room for BuiltInCount numbers.
void fillBuiltIns(double *v, double w, double h)
{
    const double ss = std::min(w, h), turn = Angle::Turn;
    // A surplus value here fails to compile, but a lacking one would silently become 0.
    const double values[BuiltInCount] = { w, h, 0, 0, w, h, w / 2, h / 2, w / 2, w / 3, w / 4, w / 5, w / 6, w / 8,
        w / 10, w / 12, w / 32, h / 2, h / 3, h / 4, h / 5, h / 6, h / 8, h / 10, ss, std::max(w, h), ss / 2, ss / 4,
        ss / 6, ss / 8, ss / 16, ss / 32, turn / 2, turn / 3, turn / 4, turn / 8, turn * 3 / 4, turn * 3 / 8,
        turn * 5 / 8, turn * 7 / 8 };
    std::copy(values, values + BuiltInCount, v);
}

const QHash<QByteArray, int> &builtInSlots()
{
    // Built once, on first use; initialisation of a local static is thread-safe. Each program
    // starts from a copy, so its own names don't get in here.
    static const QHash<QByteArray, int> names = [] {
        QHash<QByteArray, int> hash;
        for (size_t i = 0; i < BuiltInCount; ++i)
            hash.insert(kBuiltIns[i], int(i));
        return hash;
    }();
    return names;
}

double limited(double v, double most = FarAway)
{
    return v > most ? most : v < -most ? -most : v;
}

QPainterPath limited(QPainterPath path, double most)
{
    // The box of the control points is cheap to get and encloses the curve, so ordinary paths
    // return untouched.
    const QRectF box = path.controlPointRect();
    if (std::max({ -box.left(), -box.top(), box.right(), box.bottom() }) <= most)
        return path;
    // Points are moved one by one and keep their element types, so the path has the same structure
    // but its far parts change shape.
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        path.setElementPositionAt(i, limited(e.x, most), limited(e.y, most));
    }
    return path;
}

/// The angle on the circle from which an ellipse point seen at an angle is squeezed.
double parametric(double angle, double radiusX, double radiusY)
{
    // The point at parameter t is (rx cos t, ry sin t), so tan t = rx sin a / (ry cos a). With
    // radii 2 and 1, a point seen at 45° has t = atan2(2, 1), about 63.4°.
    const double bare = std::atan2(radiusX * std::sin(angle), radiusY * std::cos(angle));
    // Adds the whole turns nearest to the given angle: 405° gives 63.4° + 360° = 423.4° for the
    // same radii. Without it the difference of two converted angles could be off by a turn.
    return bare + std::round((angle - bare) / (2 * Pi)) * 2 * Pi; // atan2 forgets full turns
}

/// Appends an elliptic arc that begins exactly at the current point.
void arcTo(QPainterPath &path, double radiusX, double radiusY, double start, double sweep)
{
    radiusX = std::fabs(radiusX);
    radiusY = std::fabs(radiusY);
    // One radius of 0 is still drawn, as a flat arc; only two of them leave nothing.
    if ((radiusX == 0 && radiusY == 0) || sweep == 0)
        return;
    double from = radians(start), length = radians(sweep);
    // A full turn or more is cut to exactly one, keeping its direction. Here the sweep needs no
    // conversion, as a whole turn is the same in both kinds of angle.
    if (std::fabs(length) >= 2 * Pi) {
        from = parametric(from, radiusX, radiusY);
        length = length < 0 ? -2 * Pi : 2 * Pi;
    } else {
        // Both ends are converted, not the sweep: equal visible angles span different parameters
        // along an ellipse.
        const double end = parametric(from + length, radiusX, radiusY);
        from = parametric(from, radiusX, radiusY);
        length = end - from;
    }
    // The centre is worked back from the current point, so the arc joins what was drawn before
    // without a gap.
    const QPointF centre
        = path.currentPosition() - QPointF(radiusX * std::cos(from), radiusY * std::sin(from));
    // One cubic for each quarter turn begun: 270° takes three. The small subtraction keeps a
    // rounding error from adding a fourth.
    const int pieces = std::max(1, int(std::ceil(std::fabs(length) / (Pi / 2) - 1e-9)));
    // The usual length of the control arms for a circular arc, about 0.5523 of the radius for a
    // quarter turn. A negative step makes it negative too, which turns the arms round.
    const double step = length / pieces, pull = 4.0 / 3 * std::tan(step / 4);
    for (int i = 0; i < pieces; ++i) {
        const double a = from + i * step, b = a + step;
        const QPointF p(radiusX * std::cos(a), radiusY * std::sin(a)), q(radiusX * std::cos(b), radiusY * std::sin(b));
        path.cubicTo(centre + p + pull * QPointF(-radiusX * std::sin(a), radiusY * std::cos(a)),
            centre + q - pull * QPointF(-radiusX * std::sin(b), radiusY * std::cos(b)), centre + q);
    }
}

/// The argument within a range for which a rising or falling function comes closest to zero.
template <class F>
double solve(F f, double low, double high, double now)
{
    constexpr double Unlimited = 2147483000;
    // A limit this large counts as no limit; bisecting the whole of it would waste steps far from
    // the present value.
    if (low < -Unlimited || high > Unlimited) {
        // Such handles move in a straight line, however far. Look around the present value.
        double reach = 1000;
        // Widens the window, 1000, 4000, 16000 and so on, until the function has different signs
        // at its two ends or the window is as wide as the limit.
        while (reach < Unlimited && (f(now - reach) < 0) == (f(now + reach) < 0))
            reach *= 4;
        low = std::max(low, now - reach);
        high = std::min(high, now + reach);
    }
    // An empty or reversed range yields its lower end.
    if (high <= low)
        return low;
    const double atLow = f(low), atHigh = f(high);
    // No zero inside: the target lies beyond the range, so the nearer end wins. Values of -30 at
    // low and -10 at high give high. Equal values mean that the argument has no effect, and it
    // stays as it is.
    if ((atLow < 0) == (atHigh < 0))
        return atLow == atHigh ? now : std::fabs(atLow) < std::fabs(atHigh) ? low : high;
    // Bisection. The end whose sign matches that of atLow moves up, which works for rising and
    // falling functions alike. A hundredth is fine enough, as the caller rounds to whole numbers.
    for (int i = 0; i < 60 && high - low > 0.01; ++i) {
        const double middle = (low + high) / 2;
        ((f(middle) < 0) == (atLow < 0) ? low : high) = middle;
    }
    return (low + high) / 2;
}

/// The argument within a range for which a distance is smallest.
template <class F>
double closest(F distance, double low, double high)
{
    if (!(high > low))
        return low;
    // A distance may have several dips over the range, so it is sampled first and refined only
    // around the best sample. Over 0 to 9600 the step is 100; a best sample at 4200 leaves 4100 to
    // 4300 to search.
    constexpr int Samples = 96;
    double best = low, step = (high - low) / Samples;
    double least = distance(low);
    for (int i = 1; i <= Samples; ++i) {
        const double d = distance(low + i * step);
        if (d < least)
            least = d, best = low + i * step;
    }
    double from = std::max(low, best - step), to = std::min(high, best + step);
    // Each pass drops the outer third on the worse side, which assumes a single dip within the
    // window.
    for (int i = 0; i < 60 && to - from > 0.01; ++i) {
        const double a = from + (to - from) / 3, b = to - (to - from) / 3;
        if (distance(a) < distance(b))
            to = b;
        else
            from = a;
    }
    return (from + to) / 2;
}

}

// The order of the steps matters: adjusts get their slots first, then guides one after another,
// and everything that reads them comes last. An operand finds just the names defined up to that
// moment.
GeometryProgram::GeometryProgram(const GeometryDefinition &definition)
    : m_defaults(definition.adjusts)
{
    QHash<QByteArray, int> names = builtInSlots();
    int count = int(BuiltInCount);
    // A name defined again keeps its slot, even a built-in one. When evaluated, the later guide
    // overwrites the value, and guides in between still see the earlier one.
    const auto define = [&](const QByteArray &name) {
        auto known = names.constFind(name);
        return known != names.constEnd() ? *known : *names.insert(name, count++);
    };
    // A name that nobody defines counts as 0.
    const auto operand = [&](const AdjArgument &argument) {
        if (argument.isNumber())
            return Operand { argument.number(), -1 };
        const auto known = names.constFind(argument.name());
        return known != names.constEnd() ? Operand { 0, *known } : Operand { 0, -1 };
    };

    // m_adjustSlots runs parallel to m_defaults: the same index stands for the same adjust in
    // both.
    for (const auto &adjust : m_defaults)
        m_adjustSlots.push_back(define(adjust.first.value()));
    m_guides.reserve(definition.guides.size());
    for (const GeometryGuide &guide : definition.guides) {
        // Operands are looked up before the guide's own name is defined, so a guide that mentions
        // itself, or a new name from further down, reads 0 there.
        const Operand a = operand(guide.a), b = operand(guide.b), c = operand(guide.c);
        m_guides.push_back({ guide.operation, define(guide.name), a, b, c });
    }
    for (const Path2D &path : definition.paths) {
        Path p { path.width(), path.height(), path.fillMode(), path.isStroked(), path.isExtrusionOk(), path.commands(),
            {} };
        p.operands.reserve(path.arguments().size());
        for (const AdjArgument &argument : path.arguments())
            p.operands.push_back(operand(argument));
        m_paths.push_back(std::move(p));
    }
    const auto direction = [&](const AdjustHandle::Direction &d) {
        int adjust = -1;
        // Without a break the last adjust of that name wins, as it does when evaluate() writes the
        // defaults. An empty name leaves -1: this direction drives nothing.
        for (size_t i = 0; i < m_defaults.size(); ++i) {
            if (!d.adjust.isEmpty() && m_defaults[i].first.value() == d.adjust)
                adjust = int(i);
        }
        return Direction { adjust, operand(d.min), operand(d.max) };
    };
    for (const AdjustHandle &handle : definition.handles)
        m_handles.push_back({ handle.polar, direction(handle.first), direction(handle.second), operand(handle.x),
            operand(handle.y) });
    for (const ConnectionSiteFormula &site : definition.sites)
        m_sites.push_back({ operand(site.angle), operand(site.x), operand(site.y) });
    // textRect() relies on this order: left, top, right, bottom.
    m_text[0] = operand(definition.textBox.left());
    m_text[1] = operand(definition.textBox.top());
    m_text[2] = operand(definition.textBox.right());
    m_text[3] = operand(definition.textBox.bottom());
    m_slotCount = size_t(count);
}

// Angles go in and come out in file units. Division by zero and the root of a negative number give
// 0 instead of something that isn't finite.
double GeometryProgram::apply(GuideOperation operation, double x, double y, double z)
{
    switch (operation) {
    case GuideMulDiv: return z == 0 ? 0 : x * y / z;
    case GuideAddSub: return x + y - z;
    case GuideAddDiv: return z == 0 ? 0 : (x + y) / z;
    // Zero counts as no: only a positive x selects y.
    case GuideIfElse: return x > 0 ? y : z;
    case GuideAbs: return std::fabs(x);
    case GuideAt2: return fromRadians(std::atan2(y, x));
    case GuideCat2: return x * std::cos(std::atan2(z, y));
    case GuideCos: return x * std::cos(radians(y));
    case GuideMax: return std::max(x, y);
    case GuideMin: return std::min(x, y);
    case GuideMod: return std::sqrt(x * x + y * y + z * z);
    // The middle argument is the value, the outer ones its bounds: 0, 50, 30 gives 30.
    case GuidePin: return y < x ? x : y > z ? z : y;
    case GuideSat2: return x * std::sin(std::atan2(z, y));
    case GuideSin: return x * std::sin(radians(y));
    case GuideSqrt: return x > 0 ? std::sqrt(x) : 0;
    case GuideTan: return x * std::tan(radians(y));
    case GuideVal: return x;
    }
    return 0;
}

std::vector<double> GeometryProgram::evaluate(
    const QSizeF &size, const AdjustValues &own, const AdjustValues &more) const
{
    std::vector<double> values(m_slotCount);
    // A negative size counts as 0, so no built-in length is below zero.
    fillBuiltIns(values.data(), std::max(0.0, size.width()), std::max(0.0, size.height()));
    for (size_t i = 0; i < m_defaults.size(); ++i)
        values[size_t(m_adjustSlots[i])] = m_defaults[i].second;
    // The second list is written over the first, and both over the defaults. Names that the
    // geometry doesn't define are passed over.
    for (const AdjustValues *list : { &own, &more }) {
        for (const auto &given : *list) {
            for (size_t i = 0; i < m_defaults.size(); ++i) {
                if (m_defaults[i].first == given.first)
                    values[size_t(m_adjustSlots[i])] = given.second;
            }
        }
    }
    for (const Guide &guide : m_guides) {
        const double v = apply(guide.operation, guide.a(values), guide.b(values), guide.c(values));
        // Replaced at once, so that an infinity or NaN can't spread into the guides that follow.
        values[size_t(guide.slot)] = std::isfinite(v) ? v : 0;
    }
    return values;
}

// The operands are one flat list that the commands consume in turn: two for a move or line, six
// for a cubic, four for a quad or an arc, none for a close. The list must hold that many, or the
// reading runs past its end.
QPainterPath GeometryProgram::outline(const Path &path, const std::vector<double> &values)
{
    QPainterPath out;
    out.setFillRule(Qt::OddEvenFill);
    const Operand *next = path.operands.data();
    const auto number = [&] { return limited((next++)->operator()(values)); };
    const auto point = [&] {
        // Two separate initialisers fix the order. As arguments of one call they could be
        // evaluated in either order, and x and y might swap.
        const double x = number(), y = number();
        return QPointF(x, y);
    };
    for (const Path2D::Command command : path.commands) {
        switch (command) {
        case Path2D::MoveTo: out.moveTo(point()); break;
        case Path2D::LineTo: out.lineTo(point()); break;
        case Path2D::CubicTo: {
            const QPointF a = point(), b = point(), c = point();
            out.cubicTo(a, b, c);
            break;
        }
        case Path2D::QuadTo: {
            const QPointF a = point(), b = point();
            out.quadTo(a, b);
            break;
        }
        case Path2D::ArcTo: {
            const double radiusX = number(), radiusY = number(), start = number(), sweep = number();
            arcTo(out, radiusX, radiusY, start, sweep);
            break;
        }
        case Path2D::Close: out.closeSubpath(); break;
        }
    }
    return out;
}

PathItemList GeometryProgram::paths(const std::vector<double> &values, const QSizeF &size, double scale) const
{
    PathItemList items;
    items.reserve(int(m_paths.size()));
    for (const Path &path : m_paths) {
        // Arcs are drawn in the path's own space and stretched as a whole; stretched radii would not meet.
        const double sx = path.width > 0 ? size.width() / path.width : 1;
        const double sy = path.height > 0 ? size.height() / path.height : 1;
        QPainterPath outline = this->outline(path, values);
        // Skipped when it would change nothing, which saves copying the path through a transform.
        if (sx * scale != 1 || sy * scale != 1)
            outline = QTransform::fromScale(sx * scale, sy * scale).map(outline);
        items.append({ path.fillMode, path.stroked, path.fillMode != PathFillNone, path.extrusionOk, items.size(),
            limited(std::move(outline), FarFromSlides * scale) });
    }
    return items;
}

QRectF GeometryProgram::textRect(const std::vector<double> &values, double scale) const
{
    const double l = limited(m_text[0](values)), t = limited(m_text[1](values));
    const double r = limited(m_text[2](values)), b = limited(m_text[3](values));
    // Formulas may put the right edge left of the left one; normalized() swaps them, so 80 to 20
    // becomes 20 to 80.
    return QRectF(QPointF(l, t) * scale, QPointF(r, b) * scale).normalized();
}

// The index must be from 0 to siteCount() - 1.
ConnectionSite GeometryProgram::site(const std::vector<double> &values, int index, double scale) const
{
    const Site &site = m_sites[size_t(index)];
    // Whole turns are dropped before rounding to int, which keeps the number small. The sign
    // stays, so the angle may be negative.
    const double angle = std::fmod(site.angle(values), Angle::Turn);
    return { QPointF(limited(site.x(values)), limited(site.y(values))) * scale, Angle(int(std::lround(angle))) };
}

QPointF GeometryProgram::handle(const std::vector<double> &values, int index, double scale) const
{
    const Handle &handle = m_handles[size_t(index)];
    return QPointF(limited(handle.x(values)), limited(handle.y(values))) * scale;
}

// The ranges are operands too, so they hold for these values alone and must be asked for again
// after a change.
GeometryProgram::HandleInfo GeometryProgram::handleInfo(const std::vector<double> &values, int index) const
{
    const Handle &h = m_handles[size_t(index)];
    return { h.polar, { h.first.adjust, h.second.adjust }, { h.first.min(values), h.second.min(values) },
        { h.first.max(values), h.second.max(values) } };
}

// The target is in unscaled shape units, since trials are placed at scale 1. The result has an
// entry for each adjust that the handle drives, even one that was at its default.
AdjustValues GeometryProgram::dragHandle(
    const QSizeF &size, const AdjustValues &now, int index, const QPointF &to) const
{
    if (index < 0 || index >= handleCount())
        return now;
    const Handle &handle = m_handles[size_t(index)];
    AdjustValues result = now;
    // The ranges of one direction may depend on the value of the other, so both are settled twice.
    for (int round = 0; round < 2; ++round) {
        for (const Direction *direction : { &handle.first, &handle.second }) {
            if (direction->adjust < 0)
                continue;
            const StringFlyWeight name = m_defaults[size_t(direction->adjust)].first;
            auto entry = std::find_if(result.begin(), result.end(), [&](const auto &v) { return v.first == name; });
            if (entry == result.end())
                entry = result.insert(result.end(), { name, m_defaults[size_t(direction->adjust)].second });
            // Evaluated anew for each direction, because the other one may just have changed its
            // value and with it these limits.
            const std::vector<double> values = evaluate(size, result);
            const double low = direction->min(values), high = direction->max(values);
            // Saved first, as each trial in place() overwrites the entry.
            const double present = entry->second;
            const auto place = [&](double value) {
                entry->second = value;
                return this->handle(evaluate(size, result), index, 1);
            };
            double found;
            if (handle.polar) {
                // A polar handle moves x and y at once, so each direction is judged by the squared
                // distance to the target.
                found = closest(
                    [&](double v) {
                        const QPointF d = place(v) - to;
                        return d.x() * d.x() + d.y() * d.y();
                    },
                    low, high);
            } else if (direction == &handle.first) {
                // Otherwise the first direction answers for x alone and the second for y.
                found = solve([&](double v) { return place(v).x() - to.x(); }, low, high, present);
            } else {
                found = solve([&](double v) { return place(v).y() - to.y(); }, low, high, present);
            }
            // Replaces the last trial value, which is seldom the best one.
            entry->second = std::round(found);
        }
    }
    return result;
}

QByteArray GeometryProgram::adjustName(const QByteArray &name) const
{
    // Only these two names stand in for each other, and the name asked for is tried first: "adj"
    // finds "adj1" just where there is no "adj".
    const QByteArray other = name == "adj" ? "adj1" : name == "adj1" ? "adj" : QByteArray();
    for (const QByteArray &wanted : { name, other }) {
        for (const auto &adjust : m_defaults) {
            if (!wanted.isEmpty() && adjust.first.value() == wanted)
                return wanted;
        }
    }
    return {};
}

bool GeometryProgram::extrusionOk() const
{
    // One such path is enough; a geometry without paths gives false.
    return std::any_of(m_paths.begin(), m_paths.end(), [](const Path &path) { return path.extrusionOk; });
}

}
