/*
 * Rewrites the texts of a drawing whose letters need places that the renderer doesn't work out, so
 * that their runs of letters become texts with fixed positions. A walk through the tree first
 * charges a text to the budget and empties it when that is used up, then decides whether it needs
 * places. If so, its letters are collected into runs, the runs are laid out with a pen or along a
 * path, and nested groups are built from them to replace the old element. Styles are looked up
 * along the path from the root to the element at hand, so whoever steps into an element has to
 * push it before and pop it afterwards.
 */
#include "core/paint/svg_text.h"

#include "core/base/budget.h"
#include "core/paint/svg_outline.h"
#include "core/paint/svg_tree.h"

#include <QFontMetricsF>
#include <QHash>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <cmath>

namespace zpt {

namespace {

/// Letters that follow each other in one look.
struct Run {
    std::vector<const SvgNode *> elements; ///< from the text to the innermost part
    QString letters;
    double size = SvgFontSize;
    QFont font; ///< of 100 pixels
    QString anchor, style;
    QPointF at, moved; ///< moved: from where the letters before it end
    double below = 0; ///< its place, for the baseline
    int line = -1; ///< that it goes along, or none
    double turn = 0; ///< degrees
    bool hasX = false, hasY = false;

    // The font is measured at 100 pixels and scaled down: an advance of 55 at size 12 is 6.6 wide.
    double width() const { return QFontMetricsF(font).horizontalAdvance(letters) * size / 100; }
};

class Placer {
public:
    explicit Placer(const SvgNode &document)
        : m_document(document)
        , m_styles(document)
    {
    }

    void walk(SvgNode &node)
    {
        // The outermost drawing sets the scale, as later ones find it set.
        if (node.kind() == QLatin1String("svg") && !m_pixels)
            m_pixels = pixelsOfUnit(node);
        m_path.push_back(&node);
        if (node.kind() != QLatin1String("text")) {
            for (SvgNode &child : node.children)
                walk(child);
        } else if (!takeWhole(node)) {
            node.children.clear();
        } else if (needsPlaces() && !hasOtherParts(node)) {
            // The new element is complete before it replaces the old one, because the runs point
            // to the old element and its parts. The styles need the old one at the end of the path
            // until then.
            SvgNode placed = place(node);
            m_path.pop_back();
            node = std::move(placed);
            return;
        }
        m_path.pop_back();
    }

private:
    /// Part: that the renderer writes by itself, each time it paints. Edge: of a letter with lines around it, for each pixel of its size.
    enum Steps { Letter = 10, Edge = 3, Mark = 80, Part = 100, Font = 2000 };

    /// Some programs count in hundredths of millimetres, though nobody sees larger letters.
    static double pixelsOfUnit(const SvgNode &drawing)
    {
        // The result is at most 1, so small drawings aren't enlarged. A box of 21000 by 29700
        // gives 1000 / 29700, about 0.034, and letters of 500 units count as about 17 pixels.
        constexpr double Page = 1000;
        SvgNumbers box(drawing.attribute(QStringLiteral("viewBox")));
        box.point(); // the corner
        const QPointF size = box.point();
        return Page / std::max({ Page, size.x(), size.y() });
    }

    /// False when an earlier text had it.
    bool takesFont(const QString &font)
    {
        const int before = m_fonts.size();
        m_fonts.insert(font);
        return m_fonts.size() > before;
    }

    bool isStroked() const
    {
        const QString stroke = property("stroke");
        return !stroke.isEmpty() && stroke != QLatin1String("none");
    }

    /// The text at the end of the path, with all fonts in it.
    bool takeWhole(const SvgNode &node)
    {
        // A stroked text of 100 letters at size 20 and scale 1 costs 100 * (10 + 3 * 20) = 7000,
        // and an element costs 100, or 2100 with a font that no earlier one had.
        int64_t steps = Part;
        if (node.name.isEmpty())
            steps = int64_t(node.text.size() * (Letter + (isStroked() ? Edge * fontSize() * m_pixels : 0))) + std::count_if(node.text.begin(), node.text.end(), [](QChar letter) { return letter.isMark(); }) * int64_t(Mark);
        else
            steps += takesFont(property("font-family") + property("font-size") + property("font-weight") + property("font-style")) * Font;
        // Stops at the first part that the budget refuses, and the caller then drops the text as a
        // whole.
        return Budget::take(steps) && std::all_of(node.children.begin(), node.children.end(), [this](const SvgNode &child) {
            m_path.push_back(&child);
            const bool hasRoom = takeWhole(child);
            m_path.pop_back();
            return hasRoom;
        });
    }

    /// Numbers that an element gives its letters, one by one.
    struct Level {
        QStringList x, y, dx, dy;
        int next = 0;
    };

    /// What letters go along.
    struct Line {
        QPainterPath path;
        double start;
    };

    /// The element at the end of the path.
    bool needsPlaces()
    {
        // One part that needs a place is enough to have the whole text laid out anew, as letters
        // after it depend on where it ends.
        const SvgNode &node = *m_path.back();
        const auto own = [&](const char *name) { return m_styles.own(m_path, m_path.size() - 1, QLatin1String(name)); };
        const auto says = [&](const char *name) { return !own(name).isEmpty(); };
        // A place on the text itself is left to the renderer, a place on a part of it isn't.
        const bool isPart = node.kind() == QLatin1String("tspan");
        // The renderer knows no other units, and forgets what style sheets say when the element says anything else of its letters.
        static const QRegularExpression plain(QStringLiteral("^[\\d.]*(px)?$"));
        // True when the value is found neither in the element's attribute of that name nor in its
        // style attribute, for example a size that comes from the rule for a class.
        const auto isOfSheet = [&](const char *name) {
            const QString value = own(name);
            return !value.isEmpty() && node.attribute(QLatin1String(name)) != value && !node.attribute(QStringLiteral("style")).contains(QLatin1String(name));
        };
        // The size is checked as inherited, so a group with 2em or 120% sends the texts in it here
        // as well. An empty size passes as plain. More than one x means places for single letters.
        if (says("dx") || says("dy") || says("baseline-shift") || says("dominant-baseline") || (isPart && (says("x") || says("y")))
            || node.kind() == QLatin1String("textPath") || isOfSheet("font-size") || isOfSheet("font-weight") || isOfSheet("font-family") || isOfSheet("font-style") || !plain.match(property("font-size")).hasMatch() || numbers(node, "x").size() > 1)
            return true;
        return std::any_of(node.children.begin(), node.children.end(), [&](const SvgNode &child) {
            m_path.push_back(&child);
            const bool needs = !child.name.isEmpty() && needsPlaces();
            m_path.pop_back();
            return needs;
        });
    }

    /// Places that depend on the size of the page.
    static bool hasOtherParts(const SvgNode &node)
    {
        // A text with a part of another kind, or with x or y in percent, stays as it is. Titles
        // and descriptions are no obstacle, though their letters are dropped later.
        static const QStringList known { QStringLiteral("text"), QStringLiteral("tspan"), QStringLiteral("textPath"), QStringLiteral("a"), QStringLiteral("title"), QStringLiteral("desc") };
        const auto isShare = [&](const char *name) { return node.attribute(QLatin1String(name)).contains(QLatin1Char('%')); };
        return !node.name.isEmpty()
            && (!known.contains(node.kind()) || isShare("x") || isShare("y") || std::any_of(node.children.begin(), node.children.end(), hasOtherParts));
    }

    static QStringList numbers(const SvgNode &node, const char *name)
    {
        // Splits at white space and commas, so "10, 20 30" gives three entries. They stay strings,
        // as their units are resolved later with the size of the run.
        static const QRegularExpression gap(QStringLiteral("[\\s,]+"));
        return node.attribute(QLatin1String(name)).split(gap, Qt::SkipEmptyParts);
    }

    QString property(const char *name) const { return m_styles.inherited(m_path, QLatin1String(name)); }

    double fontSize() const
    {
        // Goes from the root inwards, because relative sizes build on the size outside: 20px, then
        // larger, then smaller gives 20, 24 and 20 again. A size that is missing or not above 0
        // leaves the outer one in place.
        double size = SvgFontSize;
        for (size_t level = 0; level < m_path.size(); ++level) {
            const QString own = m_styles.own(m_path, level, QStringLiteral("font-size"));
            if (own == QLatin1String("smaller") || own == QLatin1String("larger"))
                size *= own == QLatin1String("larger") ? 1.2 : 1 / 1.2;
            else if (const double length = svgLength(own, size, size); length > 0)
                size = length;
        }
        return size;
    }

    Run look(const std::vector<const SvgNode *> &elements) const
    {
        // Takes the look from the element at the end of the path, so the path has to match the
        // elements handed in. The baseline comes after size and font because it is computed from
        // both.
        Run run;
        run.elements = elements;
        run.size = fontSize();
        run.anchor = property("text-anchor");
        if (const QString family = property("font-family"); !family.isEmpty())
            run.font.setFamily(family);
        run.font.setPixelSize(100);
        const QString weight = property("font-weight"), style = property("font-style");
        // Covers bold and bolder as words. Other words become 0 as numbers and so aren't bold.
        run.font.setBold(weight.startsWith(QLatin1String("bold")) || weight.toInt() >= 600);
        run.font.setItalic(style == QLatin1String("italic") || style == QLatin1String("oblique"));
        run.below = baseline(run);
        // Rules for all texts would hold for the new ones instead of what their groups say.
        for (const char *name : { "fill", "font-family", "font-weight", "font-style" }) {
            if (const QString value = property(name); !value.isEmpty())
                run.style += QLatin1String(name) + QLatin1Char(':') + value + QLatin1Char(';');
        }
        return run;
    }

    /// How far below its place the letters' baseline lies.
    double baseline(const Run &run) const
    {
        // Positive is down, so raised letters get a negative value: super at size 20 gives -10,
        // sub gives 6. Shifts of nested parts add up from the text inwards, all measured with the
        // size of the innermost part.
        double down = 0;
        for (size_t level = m_path.size() - run.elements.size(); level < m_path.size(); ++level) {
            const QString shift = m_styles.own(m_path, level, QStringLiteral("baseline-shift"));
            down += shift == QLatin1String("super") ? -0.5 * run.size : shift == QLatin1String("sub") ? 0.3 * run.size : -svgLength(shift, run.size, run.size);
        }
        const QFontMetricsF metrics(run.font);
        const struct {
            const char *name;
            double down;
        } lines[] = { { "middle", metrics.xHeight() / 2 }, { "central", (metrics.ascent() - metrics.descent()) / 2 }, { "hanging", metrics.capHeight() },
            { "text-before-edge", metrics.ascent() }, { "text-top", metrics.ascent() }, { "text-after-edge", -metrics.descent() },
            { "text-bottom", -metrics.descent() }, { "ideographic", -metrics.descent() } };
        // The metrics belong to a font of 100 pixels, so a cap height of 72 moves hanging letters
        // of size 20 down by 14.4. Names that aren't in the table add nothing.
        const QString wanted = property("dominant-baseline");
        for (const auto &line : lines)
            down += wanted == QLatin1String(line.name) ? line.down * run.size / 100 : 0;
        return down;
    }

    void collect(const SvgNode &node, const std::vector<const SvgNode *> &elements)
    {
        // Pushed for parts without numbers too, so that the levels follow the nesting. The
        // counters go on through the children, whose letters use up the numbers of the elements
        // around them.
        m_levels.push_back({ numbers(node, "x"), numbers(node, "y"), numbers(node, "dx"), numbers(node, "dy") });
        for (const SvgNode &child : node.children) {
            if (child.name.isEmpty()) {
                add(child.text, look(elements));
            } else if (child.kind() == QLatin1String("tspan") || child.kind() == QLatin1String("a") || child.kind() == QLatin1String("textPath")) {
                std::vector<const SvgNode *> inner = elements;
                inner.push_back(&child);
                m_path.push_back(&child);
                // Kept so that the letters after a textPath return to the flow they were in. When
                // no path is found the line is -1, and the letters are placed like ordinary ones.
                const int outer = m_line;
                if (child.kind() == QLatin1String("textPath"))
                    m_line = addLine(child);
                collect(child, inner);
                m_line = outer;
                m_path.pop_back();
            }
        }
        m_levels.pop_back();
    }

    void learnPaths(const SvgNode &node)
    {
        const QString id = node.attribute(QStringLiteral("id"));
        if (!id.isEmpty() && !m_shapes.contains(id)) // the first one counts
            m_shapes.insert(id, &node);
        for (const SvgNode &child : node.children)
            learnPaths(child);
    }

    /// -1 when there is none.
    int addLine(const SvgNode &textPath)
    {
        // Goes through the whole document at the first textPath; later ones find the table filled.
        if (m_shapes.isEmpty())
            learnPaths(m_document);
        // Drops the first character, so "#curve" looks for the id "curve".
        const QString id = textPath.address().mid(1);
        const SvgNode *shape = m_shapes.value(id);
        if (!shape || shape->kind() != QLatin1String("path"))
            return -1;
        if (!m_knownLines.contains(id)) {
            // The renderer parses the path data for us. Escaping keeps a quotation mark in the
            // data from ending the attribute, and since view box and target have the same size,
            // the coordinates aren't scaled. The shape's own transform is applied to the result.
            const QByteArray markup = "<svg xmlns=\"http://www.w3.org/2000/svg\"><path d=\"" + shape->attribute(QStringLiteral("d")).toHtmlEscaped().toUtf8() + "\"/></svg>";
            m_knownLines.insert(id, svgTransform(*shape).map(svgOutline(markup, QRectF(0, 0, 100, 100))));
        }
        const QPainterPath line = m_knownLines.value(id);
        if (!Budget::take(line.elementCount()))
            return -1;
        // A startOffset in percent refers to the length of the line: 50% of 200 begins at 100. The
        // index returned is valid for the text at hand, as place() clears the lines.
        m_lines.push_back({ line, svgLength(textPath.attribute(QStringLiteral("startOffset")), fontSize(), line.length()) });
        return int(m_lines.size()) - 1;
    }

    void add(const QString &text, const Run &look)
    {
        const bool keepsSpace = property("xml:space") == QLatin1String("preserve") || property("white-space").startsWith(QLatin1String("pre"));
        // The first letter begins a run even without a place of its own, because the look may
        // differ from the letters before. This also makes sure that there is a run to append to.
        bool begins = true;
        for (const QChar letter : text) {
            const bool isSpace = letter.isSpace() && letter != QChar(QChar::Nbsp);
            // A dropped space uses up no number: with x="0 10 20", the second space of "a  b" is
            // skipped and b stands at 20.
            if (isSpace && !keepsSpace && m_endsWithSpace)
                continue;
            m_endsWithSpace = isSpace;
            Run next = look;
            // The second half of a surrogate pair and combining marks belong to the letter before
            // them. They take no number from the lists and don't begin a run by themselves.
            const bool isMark = letter.isLowSurrogate() || letter.isMark();
            next.line = m_line;
            // takePlace() comes before the check of the line because it also moves the counters
            // on. Along a line each letter that isn't a mark gets a run, since it has its own
            // angle.
            if ((!isMark && (takePlace(next) || m_line >= 0)) || begins) {
                // When the budget is used up, the rest of this piece of text is left out.
                if (!Budget::take(Part))
                    return;
                m_runs.push_back(next);
            }
            begins = false;
            m_runs.back().letters += isSpace ? QLatin1Char(' ') : letter;
        }
    }

    /// True when the next letter has a place of its own.
    bool takePlace(Run &run)
    {
        // Goes from the outermost level inwards and lets later values win. For the third letter,
        // x="0 10 20" on the text gives 20, but a tspan around it with x="50" gives 50. A level
        // whose list has run out leaves the value from further out.
        const auto given = [&](const QStringList Level::*list, double *value) {
            bool isGiven = false;
            for (const Level &level : m_levels) { // the innermost one counts
                if (level.next >= (level.*list).size())
                    continue;
                *value = svgLength((level.*list)[level.next], run.size, 0);
                isGiven = true;
            }
            return isGiven;
        };
        double dx = 0, dy = 0;
        run.hasX = given(&Level::x, &run.at.rx());
        run.hasY = given(&Level::y, &run.at.ry());
        // A single | so that dy is read even when dx is given; || would skip it.
        const bool isMoved = given(&Level::dx, &dx) | given(&Level::dy, &dy);
        run.moved = { dx, dy };
        for (Level &level : m_levels)
            ++level.next;
        return run.hasX || run.hasY || isMoved;
    }

    /// Letters that find no room on their line aren't shown.
    void placeAlong(const Line &line, size_t first, size_t end)
    {
        // The anchor shifts the beginning: with a start of 50 and two letters of 10, middle begins
        // at 40, so the centre of the first letter lies at 45.
        double width = 0;
        for (size_t i = first; i < end; ++i)
            width += m_runs[i].width();
        const QString anchor = m_runs[first].anchor;
        double at = line.start - (anchor == QLatin1String("middle") ? width / 2 : anchor == QLatin1String("end") ? width : 0);
        for (size_t i = first; i < end; ++i) {
            Run &run = m_runs[i];
            // Looking up places on the path costs more the more elements it has, so they are
            // charged for each letter.
            if (!Budget::take(line.path.elementCount())) {
                run.letters.clear();
                continue;
            }
            const double half = run.width() / 2, share = line.path.percentAtLength(at + half);
            const bool hasRoom = at + half >= 0 && at + half <= line.path.length();
            // The toolkit measures angles of paths anticlockwise, while a rotation in a drawing
            // goes clockwise.
            const double turn = -line.path.angleAtPercent(share);
            run.turn = turn;
            // The centre of the letter sits on the line, but a text is placed by its start. The
            // offset of half a width back, with the baseline and the letter's own shift, is turned
            // along with the letter.
            run.at = line.path.pointAtPercent(share) + QTransform().rotate(turn).map(QPointF(run.moved.x() - half, run.moved.y() + run.below));
            at += 2 * half + run.moved.x();
            if (!hasRoom)
                run.letters.clear();
        }
    }

    SvgNode place(const SvgNode &text)
    {
        m_runs.clear();
        m_lines.clear();
        // Starts as if a space came before, which drops spaces at the beginning of the text.
        m_endsWithSpace = true;
        collect(text, { &text });
        // Lives on from one stretch to the next, so one that gives x alone keeps the height of the
        // last. Stretches along a line don't move it.
        QPointF pen;
        for (size_t first = 0, end = 0; first < m_runs.size(); first = end) {
            // What begins at a place of its own is aligned there as a whole.
            const int line = m_runs[first].line;
            // Off a line, a stretch ends before a letter with its own x or y; dx and dy don't end
            // it. Along a line it goes on until the line changes.
            for (end = first + 1; end < m_runs.size() && m_runs[end].line == line && (line >= 0 || (!m_runs[end].hasX && !m_runs[end].hasY));)
                ++end;
            // The space at the end would count as width and push aligned letters aside.
            if (QString &last = m_runs[end - 1].letters; last.endsWith(QLatin1Char(' ')))
                last.chop(1);
            if (line >= 0) {
                placeAlong(m_lines[size_t(line)], first, end);
                continue;
            }
            const double begin = m_runs[first].hasX ? m_runs[first].at.x() : pen.x();
            pen = { begin, m_runs[first].hasY ? m_runs[first].at.y() : pen.y() };
            for (size_t i = first; i < end; ++i) {
                // A shift by dx or dy stays in the pen and moves the letters after it as well. The
                // baseline is added to the run alone, so what follows a raised letter isn't
                // raised.
                pen += m_runs[i].moved;
                m_runs[i].at = pen + QPointF(0, m_runs[i].below);
                pen.rx() += m_runs[i].width();
            }
            const QString anchor = m_runs[first].anchor;
            // From a beginning at 100 with a width of 40, middle moves the letters back by 20, so
            // they span 80 to 120, and the pen goes on from 120.
            const double back = anchor == QLatin1String("middle") ? (pen.x() - begin) / 2 : anchor == QLatin1String("end") ? pen.x() - begin : 0;
            for (size_t i = first; i < end; ++i)
                m_runs[i].at.rx() -= back;
            pen.rx() -= back;
        }
        SvgNode group = groupOf(text);
        // Starts at level 1, as the group made from the text already stands for level 0.
        for (const Run &run : m_runs)
            group.children.push_back(nodeOf(run, 1));
        return group;
    }

    /// With its look, which all that is in it takes over.
    static SvgNode groupOf(const SvgNode &node)
    {
        // These are worked into the positions and sizes of the new texts and would count twice if
        // they stayed. Other attributes, such as transform or class, are kept on the group.
        static const QRegularExpression ownPlace(QStringLiteral("^(x|y|dx|dy|rotate|textLength|lengthAdjust|font-size|baseline-shift|(\\w+:)?href)$"));
        SvgNode group { node.groupName(), {}, {}, {} };
        for (const auto &[key, value] : node.attributes) {
            if (!ownPlace.match(key).hasMatch())
                group.attributes.append({ key, value });
        }
        return group;
    }

    static SvgNode nodeOf(const Run &run, size_t level)
    {
        // Rebuilds the parts around a run from the outside in, so a run in a tspan becomes a group
        // with a text in it. Parts with several runs are repeated for each of them.
        if (level < run.elements.size()) {
            SvgNode group = groupOf(*run.elements[level]);
            group.children.push_back(nodeOf(run, level + 1));
            return group;
        }
        // Infinite values and those that aren't numbers become 0, and the fixed notation avoids
        // exponents.
        const auto number = [](double value) { return QString::number(std::isfinite(value) ? value : 0, 'f', 4); };
        SvgNode text { run.elements.front()->name, {}, {}, {} };
        // The x is where the letters start after alignment, so the anchor is set to start, or an
        // inherited one would shift them again. Spaces were already collapsed where needed, so
        // what is left has to be preserved.
        text.attributes = { { QStringLiteral("x"), number(run.at.x()) }, { QStringLiteral("y"), number(run.at.y()) },
            { QStringLiteral("xml:space"), QStringLiteral("preserve") },
            { QStringLiteral("style"), run.style + QStringLiteral("text-anchor:start;font-size:%1px").arg(number(run.size)) } };
        // Turns around the point where the letters start, so the place worked out for them stays
        // put.
        if (run.turn != 0)
            text.attributes.append({ QStringLiteral("transform"), QStringLiteral("rotate(%1 %2 %3)").arg(number(run.turn), number(run.at.x()), number(run.at.y())) });
        text.children.push_back({ {}, run.letters, {}, {} });
        return text;
    }

    // The same tree that walk() changes; read here to find shapes by their ids.
    const SvgNode &m_document;
    const SvgStyles m_styles;
    double m_pixels = 0; ///< for each unit, where the whole drawing is shown on a page
    QSet<QString> m_fonts; ///< that texts had so far
    QHash<QString, const SvgNode *> m_shapes; ///< by their ids, once somebody asks
    // By the ids of their shapes and with the shapes' transforms applied, so a path that several
    // texts share is parsed once.
    QHash<QString, QPainterPath> m_knownLines;
    std::vector<const SvgNode *> m_path; ///< from the root to the element at hand
    std::vector<Level> m_levels; ///< from the text to the part at hand
    // Point into the text that is being replaced, so they are of use until walk() assigns the new
    // element.
    std::vector<Run> m_runs;
    std::vector<Line> m_lines; ///< of the text at hand
    int m_line = -1; ///< that the part at hand goes along
    // Carried across the parts of a text, so a space at the end of one tspan swallows the one that
    // begins the next.
    bool m_endsWithSpace = true;
};

}

void placeTexts(SvgNode &document)
{
    // Enough for fewer than 250000 plain letters at 10 steps each, as elements, fonts, runs and
    // paths are charged too.
    constexpr int64_t Most = 2500000;
    Budget budget(Most); // the drawing goes on without what texts have no time for
    const Budget::Use measured(&budget);
    Placer(document).walk(document);
}

}
