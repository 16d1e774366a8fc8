/*
 * Holds a set equation and answers for it: painting, hit testing, caret movement and selection.
 * The constructor parses the source, gets one box per line from setLines, aligns and shifts these,
 * and sorts their stops by position, which stopAt and lineAt rely on. Stops count from the
 * equation's start; m_start is taken off or added where document positions come in or go out, so
 * an equation that moves in its text needs only a new start. Stops are measured from the left end
 * of their box, hence Line::x is applied when points are exchanged with the caller.
 */
#include "core/maths/math_layout.h"

#include "core/maths/math_linear.h"
#include "core/paint/page_device.h"
#include "core/text/fonts.h"

#include <QBitArray>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <functional>

namespace omath {

List Source::tree() const
{
    // Marks are asked for in their order.
    int run = 0, start = 0;
    return parse(text, 0, text.size(), [&](int position) {
        // The run index and its start survive from one call to the next, so the whole parse walks
        // the runs once. It can't go back: a position before the current run would get that run's
        // structure.
        for (; run < runs.size() && position >= start + runs.at(run).length; ++run)
            start += runs.at(run).length;
        return run < runs.size() ? runs.at(run).structure : QString();
    });
}

// The other box loses its inks and stops but keeps width, ascent and descent, so a caller may
// still measure with it. The width of this box isn't touched; the caller sets it, as alignLines
// does.
void Box::add(Box &other, double x, double y)
{
    for (Ink &ink : other.inks)
        ink.at += QPointF(x, y);
    for (Stop &stop : other.stops)
        stop = { stop.position, stop.x + x, stop.top + y, stop.bottom + y };
    const auto take = [](auto &to, auto &from) {
        if (to.empty())
            to.swap(from);
        else
            to.insert(to.end(), std::make_move_iterator(from.begin()), std::make_move_iterator(from.end()));
        from = {};
    };
    take(inks, other.inks);
    take(stops, other.stops);
    // y points down, so raising a box by 100 (y = -100) with ascent 200 and descent 50 asks for an
    // ascent of 300 and a descent of -50; grow ignores what is smaller than the present measure.
    grow(other.ascent - y, other.descent + y);
}

void Box::say(const QString &words, double em)
{
    if (inks.empty())
        return;
    inks.front().words = words;
    inks.front().em = em;
}

void Box::grow(double up, double down)
{
    ascent = std::max(ascent, up);
    descent = std::max(descent, down);
}

/// Moves lines to the right until the characters that somebody chose stand under each other.
static void alignLines(const Source &source, std::vector<Box> &lines)
{
    // These are the starts of the aligned runs, counted like the stops from the equation's start.
    QVector<int> chosen;
    int at = 0;
    for (const Source::Run &run : source.runs) {
        if (run.aligns)
            chosen.append(at);
        at += run.length;
    }
    QVector<double> places;
    for (const Box &line : lines) {
        // -1 marks a line without a chosen character. Such a line is neither moved nor does it
        // count for the furthest place.
        double place = -1;
        for (const Stop &stop : line.stops) {
            if (place < 0 && chosen.contains(stop.position))
                place = stop.x;
        }
        places.append(place);
    }
    // The caller passes at least two lines, so there is a maximum to point to. With places 30, 50
    // and -1 the first line moves by 20 and the others stay.
    const double furthest = chosen.isEmpty() ? -1 : *std::max_element(places.begin(), places.end());
    for (int i = 0; i < places.size(); ++i) {
        if (places[i] < 0 || places[i] >= furthest)
            continue;
        Box moved;
        moved.add(lines[size_t(i)], furthest - places[i], 0);
        moved.width = lines[size_t(i)].width + furthest - places[i];
        lines[size_t(i)] = std::move(moved);
    }
}

Layout::Layout(const Source &source, int start)
    : m_source(source)
    , m_tree(source.tree())
    , m_start(start)
{
    if (!source.runs.isEmpty())
        m_color = source.runs.first().look.color;
    // A width of 0 means that there is no room to share out, so even a display place is then laid
    // out like an inline one.
    const bool isDisplay = source.place >= DisplayCenterGroup && source.width > 0;
    std::vector<Box> lines = setLines(source, m_tree);
    if (lines.size() > 1)
        alignLines(source, lines);
    double widest = 0;
    for (const Box &box : lines)
        widest = std::max(widest, box.width);
    for (Box &box : lines) {
        Line line;
        line.width = isDisplay ? std::max(source.width, box.width) : box.width;
        // In a width of 1000, lines of 400 and 600 both begin at 200 as a centred group, at 300
        // and 200 when centred singly, and at 600 and 400 on the right. A line wider than the room
        // begins at 0.
        const double free = isDisplay ? std::max(0.0, source.width - box.width) : 0;
        // A group stands in the middle as a whole, its lines begin at one edge.
        switch (source.place) {
        case DisplayCenterGroup: line.x = std::max(0.0, source.width - widest) / 2; break;
        case DisplayCenter: line.x = free / 2; break;
        case DisplayRight: line.x = free; break;
        default: break;
        }
        if (!isDisplay)
            line.x = 0;
        line.box = std::move(box);
        // stopAt does a binary search and lineAt looks at the front stop, so both need this order.
        // Stable, so that of several stops at one position the one set first is found.
        std::stable_sort(line.box.stops.begin(), line.box.stops.end(),
            [](const Stop &a, const Stop &b) { return a.position < b.position; });
        m_lines.push_back(std::move(line));
    }
}

MathBox Layout::box(int line) const
{
    const Line &l = m_lines[size_t(line)];
    return { l.width, l.box.ascent, l.box.descent };
}

// If two lines have a stop at the position, the earlier line wins. The pointer leads into m_lines,
// and *line stays as it was when nothing is found.
const Stop *Layout::stopAt(int position, int *line) const
{
    const int wanted = position - m_start;
    for (size_t i = 0; i < m_lines.size(); ++i) {
        const auto &stops = m_lines[i].box.stops;
        const auto found = std::lower_bound(
            stops.begin(), stops.end(), wanted, [](const Stop &stop, int p) { return stop.position < p; });
        if (found != stops.end() && found->position == wanted) {
            if (line)
                *line = int(i);
            return &*found;
        }
    }
    return nullptr;
}

int Layout::lineAt(int position) const
{
    int line = 0;
    if (stopAt(position, &line))
        return line;
    for (line = int(m_lines.size()) - 1; line > 0; --line) {
        const auto &stops = m_lines[size_t(line)].box.stops;
        if (!stops.empty() && stops.front().position <= position - m_start)
            break;
    }
    return std::max(0, line);
}

/// Documents get the signs as letters, too, for whoever searches or copies them.
static void drawWords(QPainter *painter, const Box &box, const std::function<QString()> &spoken)
{
    // The words are handed over as a function because building them costs a walk through the
    // equation, which is spared when nothing unseen is wanted.
    const zpt::UnseenText unseen(painter);
    if (!unseen)
        return;
    // One after the other, the letters of a/(b+c) would say ab+c.
    const zpt::SpokenText line(painter, spoken());
    painter->setPen(Qt::black);
    for (const Ink &ink : box.inks) {
        if (ink.words.isEmpty())
            continue;
        // People search for the letter that they typed, not for its slanted double.
        const QString words = ink.words.normalized(QString::NormalizationForm_KC);
        painter->setFont(TxFonts::font(TxFonts::familyFor(words.toUcs4().value(0), QStringLiteral("DejaVu Serif")), ink.em, false, false));
        painter->drawText(ink.at, words);
    }
}

/// Without clear letters and specks.
static QString wordsOf(const Source &source, const List &tree)
{
    constexpr double Speck = 0.1; // of the largest letters
    double largest = 0;
    for (const Source::Run &run : source.runs)
        largest = std::max(largest, run.look.size);
    // With largest letters of 360, runs below 36 are left out, as are those in a colour of alpha
    // 0. Characters that no run covers stay seen.
    QBitArray seen(source.text.size(), true);
    int at = 0;
    for (const Source::Run &run : source.runs) {
        const bool isClear = run.look.color.isValid() && !run.look.color.alpha();
        seen.fill(!isClear && run.look.size >= Speck * largest, at, at + run.length);
        at += run.length;
    }
    QVector<int> sources;
    const QString line = linearText(source.text, tree, &sources);
    QString words;
    for (int i = 0; i < line.size(); ++i) {
        // A character that differs from its source was put in by the linear form, such as a
        // bracket or a slash; it stays even where its source is hidden.
        if (line[i] != source.text[sources[i]] || seen[sources[i]])
            words += line[i];
    }
    return words.isEmpty() ? QStringLiteral(" ") : convertToRomanPlain(words); // else each letter would be told
}

void Layout::paint(QPainter *painter, QPointF baseline, int line, const MathPaintContext &context) const
{
    if (m_source.isPrompt && !context.hints)
        return;
    const Line &l = m_lines[size_t(line)];
    const QColor color = QColor::fromRgba(context.color);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->translate(baseline + QPointF(l.x, 0));
    const QTransform base = painter->transform();
    for (const Ink &ink : l.box.inks) {
        if (ink.isHint && !context.hints)
            continue;
        // Runs in a colour of their own keep it, unless all of the text is painted in one.
        QColor own = ink.color.isValid() && ink.color != m_color ? ink.color : color;
        if (ink.isHint)
            own.setAlphaF(own.alphaF() * 0.6);
        // Each ink starts from base again, so scales and offsets don't pile up. The ink's own
        // matrix stands on the left because Qt applies that one first.
        painter->setTransform(QTransform(ink.scaleX, 0, 0, ink.scaleY, ink.at.x(), ink.at.y()) * base);
        painter->setBrush(own);
        painter->drawPath(ink.path);
    }
    // The places of the words are given in the box too, without the scale of the last ink.
    painter->setTransform(base);
    // The first line tells the whole equation.
    drawWords(painter, l.box, [&] { return line ? QStringLiteral(" ") : wordsOf(m_source, m_tree); });
    painter->restore();
}

// The nearest stop wins, with vertical distance outside of its caret counted twice. At equal x and
// inside both, a stop 200 high costs 10 and one 100 high costs 5, so the smaller is taken. A line
// without stops gives the equation's start and *after false.
int Layout::positionAt(QPointF point, int line, bool *after) const
{
    const Line &l = m_lines[size_t(line)];
    const double x = point.x() - l.x;
    const Stop *best = nullptr;
    double least = 0;
    for (const Stop &stop : l.box.stops) {
        const double above = std::max({ stop.top - point.y(), point.y() - stop.bottom, 0.0 });
        // Of places one over the other the smaller one is meant: the larger surrounds it.
        const double distance = std::abs(stop.x - x) + 2 * above + (stop.bottom - stop.top) * 0.05;
        if (!best || distance < least) {
            best = &stop;
            least = distance;
        }
    }
    if (after)
        *after = best && best->x < x;
    return m_start + (best ? best->position : 0);
}

QRectF Layout::caretRect(int position) const
{
    int line = 0;
    const Stop *stop = stopAt(position, &line);
    // Positions without a stop borrow the nearest earlier one. The rectangle has no width, and its
    // y counts from the baseline of the line that holds the stop.
    for (int p = position - 1; !stop && p >= m_start; --p)
        stop = stopAt(p, &line);
    if (!stop)
        return {};
    return QRectF(m_lines[size_t(line)].x + stop->x, stop->top, 0, stop->bottom - stop->top);
}

int Layout::nextPosition(int position, MoveDirection direction) const
{
    const int end = m_start + m_source.text.size();
    if (direction == MoveDirection::Left || direction == MoveDirection::Right) {
        const int step = direction == MoveDirection::Left ? -1 : 1;
        // Both ends of the equation are left out: -1 says that no further place lies inside.
        for (int p = position + step; p > m_start && p < end; p += step) {
            if (stopAt(p))
                return p;
        }
        return -1;
    }
    int line = 0;
    const Stop *from = stopAt(position, &line);
    if (!from)
        return -1;
    // The nearest place in another argument of the innermost function that has one there.
    const double height = from->bottom - from->top, middle = (from->top + from->bottom) / 2;
    const auto path = placeAt(m_tree, position - m_start).path;
    // The path is walked from the innermost function outwards. A candidate must lie within that
    // function but outside the argument that holds the caret.
    for (auto step = path.rbegin(); step != path.rend(); ++step) {
        const Stop *best = nullptr;
        double least = 0;
        const List &own = step->first->arguments[size_t(step->second)];
        for (const Stop &stop : m_lines[size_t(line)].box.stops) {
            if (stop.position <= step->first->start || stop.position >= step->first->end
                || (stop.position >= own.start && stop.position <= own.end))
                continue;
            const double rise = middle - (stop.top + stop.bottom) / 2;
            const double way = direction == MoveDirection::Up ? rise : -rise;
            const double distance = way + 2 * std::abs(stop.x - from->x);
            // A place must be at least a fifth of the caret's height away in the wanted direction,
            // which keeps neighbours on nearly the same level out. Sideways distance counts
            // double: 150 up and 10 aside costs 170 and loses to 160 straight up.
            if (way >= height * 0.2 && (!best || distance < least)) {
                best = &stop;
                least = distance;
            }
        }
        if (best)
            return m_start + best->position;
    }
    return -1;
}

QVector<QRectF> Layout::selectionRects(int start, int end, int line) const
{
    const Line &l = m_lines[size_t(line)];
    QRectF rect;
    for (const Stop &stop : l.box.stops) {
        const int position = stop.position + m_start;
        // The stop at the end counts too, as it is the right edge of the last character.
        if (position < start || position > end)
            continue;
        const QRectF caret(stop.x + l.x, stop.top, 1, stop.bottom - stop.top);
        rect = rect.isNull() ? caret : rect | caret;
    }
    // Each caret is 1 wide, so a single stop gives a width of 1 and selects nothing, while stops
    // at 100 and 250 give one rectangle of 151.
    return rect.width() > 1 ? QVector<QRectF> { rect } : QVector<QRectF>();
}

}
