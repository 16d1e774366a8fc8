/*
 * Turns the text of a motion path into a QPainterPath and back, finds points along a path by
 * length, and makes thinned, closed or opened copies. To read text, motionPathOf takes a command
 * and then its values from one PathText; both calls move the same position on, so they have to
 * alternate. Much of the rest counts path elements, where a curve takes three: one that starts it
 * and two of data. MeasuredPath adds up the lengths once, when it is made, so that at() needs no
 * more than a binary search and one piece.
 */
#include "vyn/animation/model/motion_path.h"

#include "core/base/budget.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <vector>

namespace {

struct PathCommand {
    const char *name;
    int values; ///< of one group
};
// Arcs and quadrants are read and not drawn, like the two that say nothing about the way.
constexpr PathCommand kCommands[] = { { "NF", 0 }, { "NS", 0 }, { "AE", 6 }, { "AL", 6 }, { "AT", 8 }, { "AR", 8 }, { "WA", 8 }, { "WR", 8 },
    { "QX", 2 }, { "QY", 2 }, { "QB", 2 }, { "M", 2 }, { "m", 2 }, { "L", 2 }, { "l", 2 }, { "C", 6 }, { "c", 6 }, { "Z", 0 }, { "z", 0 },
    { "E", 0 }, { "e", 0 } };
// For one command. Digits beyond that stay in the text, and takeCommand passes over them on its
// way to the next name.
constexpr size_t MostValues = 100000;

class PathText {
public:
    explicit PathText(const QString &text)
        : m_text(text)
    {
    }

    /// Null at the end.
    const PathCommand *takeCommand()
    {
        // Characters that start no command are passed over, so "x M 1 2" finds the M at index 2.
        // Case counts, as M and m differ.
        for (; m_at < m_text.size(); ++m_at) {
            for (const PathCommand &command : kCommands) {
                const QLatin1String name(command.name);
                if (m_text.midRef(m_at, name.size()) == name) {
                    m_at += name.size();
                    return &command;
                }
            }
        }
        return nullptr;
    }

    /// What follows a command. Whatever is neither number nor comma ends them.
    std::vector<double> takeValues()
    {
        std::vector<double> values;
        while (values.size() < MostValues) {
            skipSpaces();
            const QChar c = at();
            // A comma where a number should be stands for a left out zero: "1,,2" gives 1, 0 and
            // 2.
            if (c == QLatin1Char(',')) {
                ++m_at;
                values.push_back(0);
                continue;
            }
            const QChar before = m_at ? m_text[m_at - 1] : QChar();
            // The end is an E of its own; right after a number it leads to an exponent.
            const bool isExponent = !values.empty()
                && (c == QLatin1Char('e') || (c == QLatin1Char('E') && (before.isDigit() || before == QLatin1Char('.'))));
            // "1E-2" multiplies the 1 already stored by 10 to the power of -2, which makes 0.01.
            // In "1 0 E" a space is before the E, so it stays for takeCommand as the end. An
            // exponent without digits counts as 0 and changes nothing.
            if (isExponent) {
                ++m_at;
                const double sign = at() == QLatin1Char('-') ? -1 : 1;
                if (at() == QLatin1Char('-') || at() == QLatin1Char('+'))
                    ++m_at;
                values.back() = bounded(values.back() * std::pow(10, sign * takeDigits()));
            } else if (isDigitOrPoint(c) || c == QLatin1Char('-')) {
                // A minus needs no space before it: "1-2" gives 1 and -2. Without digits behind it
                // the value is zero.
                const double sign = c == QLatin1Char('-') ? -1 : 1;
                m_at += sign < 0;
                values.push_back(bounded(sign * takeDigits()));
            } else {
                break;
            }
            // One comma after a number just parts it from the next. It has to go here, or the next
            // round would take it for a zero.
            skipSpaces();
            m_at += at() == QLatin1Char(',');
        }
        return values;
    }

private:
    static bool isDigitOrPoint(QChar c) { return (c >= QLatin1Char('0') && c <= QLatin1Char('9')) || c == QLatin1Char('.'); }
    static double bounded(double value)
    {
        // "1e9" becomes 1e6, and a number too large for a double becomes 0, so no infinity gets
        // into the path.
        constexpr double Farthest = 1e6;
        return std::isfinite(value) ? qBound(-Farthest, value, Farthest) : 0;
    }
    // The null character past the end is neither space, digit nor comma, which is what stops the
    // loops that read on.
    QChar at() const { return m_at < m_text.size() ? m_text[m_at] : QChar(); }
    void skipSpaces()
    {
        while (at() == QLatin1Char(' '))
            ++m_at;
    }
    /// Only the last point divides: "1.2.3" is 12.3.
    double takeDigits()
    {
        const int begin = m_at;
        while (isDigitOrPoint(at()))
            ++m_at;
        QString digits = m_text.mid(begin, m_at - begin);
        const int point = digits.lastIndexOf(QLatin1Char('.'));
        if (point < 0)
            return digits.toDouble();
        // The added 0 puts a digit behind a point at the end: "5." is read as "5.0", and a point
        // alone as ".0".
        return (digits.left(point).remove(QLatin1Char('.')) + digits.mid(point) + QLatin1Char('0')).toDouble();
    }

    // Not a copy, so the text has to outlive the reader.
    const QString &m_text;
    int m_at = 0;
};

}

QPainterPath motionPathOf(const QString &text)
{
    QPainterPath path;
    PathText reader(text);
    QPointF now; // closing the way doesn't change it
    while (const PathCommand *command = reader.takeCommand()) {
        std::vector<double> values = reader.takeValues();
        // Names of two letters get 0 here. Their values are already taken by then, so dropping the
        // command below leaves the reader at the next one.
        const char kind = command->name[1] ? 0 : command->name[0];
        if (kind == 'E' || kind == 'e')
            break;
        if (kind == 'Z' || kind == 'z')
            path.closeSubpath();
        if (!kind || !command->values)
            continue;
        const bool isRelative = std::islower(kind);
        const bool isMove = std::toupper(kind) == 'M';
        const size_t group = size_t(command->values);
        // Rounds up to whole groups, with zeros for what is missing: three values after an L
        // become four, and the last point has y = 0. No values stay none.
        values.resize((values.size() + group - 1) / group * group);
        for (size_t i = 0; i < values.size(); i += group) {
            // A copy, because now moves on to the group's end before the control points are worked
            // out. In a relative curve all three points count from where the curve begins.
            const QPointF origin = isRelative ? now : QPointF();
            const auto point = [&](size_t number) { return origin + QPointF(values[i + 2 * number], values[i + 2 * number + 1]); };
            now = point(group / 2 - 1);
            // Further pairs after a move are dropped.
            if (isMove) {
                path.moveTo(now);
                break;
            }
            if (group == 2)
                path.lineTo(now);
            else
                path.cubicTo(point(0), point(1), now);
        }
    }
    return path;
}

QString textOfMotionPath(const QPainterPath &path)
{
    QString text;
    const auto append = [&text](const QPainterPath::Element &point) {
        // Small numbers come out like "1e-07", which takeValues can read again as its e follows a
        // digit.
        text += QString::number(double(float(point.x)), 'g', 6) + QLatin1Char(' ') + QString::number(double(float(point.y)), 'g', 6) + QLatin1Char(' ');
    };
    QPointF begin;
    const auto closeIfBack = [&](int last) {
        constexpr double Same = 1e-12;
        const QPointF way = QPointF(path.elementAt(last)) - begin;
        if (std::fabs(way.x()) < Same && std::fabs(way.y()) < Same)
            text += QLatin1String("Z ");
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo()) {
            // A move ends the part before it. That has to be compared with its own begin, before
            // begin changes.
            if (i)
                closeIfBack(i - 1);
            begin = element;
        }
        // A curve gets its letter at the first of its three elements; the two of data add their
        // points, so six numbers follow the C.
        if (element.type != QPainterPath::CurveToDataElement)
            text += QLatin1String(element.isMoveTo() ? "M " : element.isLineTo() ? "L " : "C ");
        append(element);
    }
    if (path.elementCount())
        closeIfBack(path.elementCount() - 1);
    return text;
}

MeasuredPath::MeasuredPath(const QPainterPath &path)
    : m_path(path)
{
    // Measuring a curve takes more of the Budget than a line. When it runs out, m_ends is shorter
    // than the path, and at() treats the measured part as the whole.
    constexpr int Curve = 30;
    for (int i = 0; i < path.elementCount() && Budget::take(path.elementAt(i).type == QPainterPath::CurveToElement ? Curve : 1); ++i)
        m_ends.append((i ? m_ends.last() : 0) + piece(i).length());
}

QPainterPath MeasuredPath::piece(int element) const
{
    const QPainterPath::Element &to = m_path.elementAt(element);
    // The element before a line or curve is where that one starts, also after a curve, whose last
    // data element is its end point. For a move or data element the piece is a mere point with
    // length 0.
    QPainterPath one(element && !to.isMoveTo() ? QPointF(m_path.elementAt(element - 1)) : QPointF(to));
    if (to.isLineTo())
        one.lineTo(to);
    else if (to.isCurveTo())
        one.cubicTo(to, m_path.elementAt(element + 1), m_path.elementAt(element + 2));
    return one;
}

QPointF MeasuredPath::at(double share) const
{
    if (isEmpty())
        return {};
    const double length = qBound(0.0, share, 1.0) * m_ends.last();
    // With ends at 0, 10 and 40, a share of 0.5 is length 20: element 2, a third of the way
    // through it. Where ends are equal the first is taken, so a curve is found and not the data
    // behind it. Without the bounds on share the search could run past the last end.
    const auto end = std::lower_bound(m_ends.begin(), m_ends.end(), length);
    const int element = int(end - m_ends.begin());
    const double begin = element ? *(end - 1) : 0;
    return piece(element).pointAtPercent(*end > begin ? qBound(0.0, (length - begin) / (*end - begin), 1.0) : 0);
}

QPainterPath thinnedPath(const QPainterPath &path, int most)
{
    const int last = path.elementCount() - 1;
    if (last < most)
        return path;
    QPainterPath thin;
    thin.moveTo(path.elementAt(0));
    // Both ends are kept: of 11 elements, 3 points are those at 0, 5 and 10. Curves become
    // straight lines through their control points. The product is made in 64 bits, as it can
    // exceed an int.
    for (int i = 1; i < most; ++i)
        thin.lineTo(path.elementAt(int(int64_t(last) * i / (most - 1))));
    return thin;
}

bool isClosedPath(const QPainterPath &path)
{
    const int count = path.elementCount();
    if (count < 3)
        return false;
    const QPointF way = QPointF(path.elementAt(count - 1)) - QPointF(path.elementAt(0));
    constexpr double Near = 1e-5;
    return std::fabs(way.x()) < Near && std::fabs(way.y()) < Near;
}

QPainterPath closedPath(const QPainterPath &path)
{
    QPainterPath closed = path;
    if (path.elementCount() > 2 && !isClosedPath(path))
        closed.lineTo(path.elementAt(0));
    return closed;
}

QPainterPath openedPath(const QPainterPath &path, const QPointF &gap, int point)
{
    if (!isClosedPath(path))
        return path;
    const int last = path.elementCount() - 1;
    int first = 0; // the element of that point
    // A curve counts as one point but as three elements: after a move, a curve and a line, point 2
    // is element 4.
    for (; point > 0 && first < last; --point)
        first += path.elementAt(first + 1).isCurveTo() ? 3 : 1;
    QPainterPath opened;
    opened.moveTo(path.elementAt(first % last));
    // Goes round elements 1 to last and leaves out the first move, which lies where the last
    // element does. In a square with last = 4, first = 1 gives the elements 2, 3, 4 and 1.
    const auto element = [&](int i) { return path.elementAt(1 + (first + i) % last); };
    for (int i = 0; i < last;) {
        const bool isCurve = element(i).isCurveTo();
        i += isCurve ? 3 : 1;
        // The gap goes to the very last end point alone; control points stay.
        const QPointF end = QPointF(element(i - 1)) + (i < last ? QPointF() : gap);
        if (isCurve)
            opened.cubicTo(element(i - 3), element(i - 2), end);
        else
            opened.lineTo(end);
    }
    return opened;
}
