/*
 * Rewrites markup so that simpler means give the same picture. For a flat OpenDocument text,
 * withPlainForms parses a tree, lets Forms put a path and a text frame in place of custom shapes,
 * then sets turned frames upright, makes connectors lines and opens groups. Forms looks styles up
 * by name in a table whose elements are the tree's own nodes, so changes made there reach the
 * output. The two functions for slides stand apart: one cuts hidden frames out by searching bytes,
 * the other mirrors tables in a parsed tree.
 */
#include "vyn/io/filters/plain_forms.h"

#include "core/base/units.h"
#include "core/chart/markup_node.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/preset_shape_type.h"
#include "core/markup/entities.h"

#include <QDomDocument>
#include <QHash>
#include <QPainterPath>
#include <QRegularExpression>
#include <QTransform>
#include <QtMath>

#include <vector>

namespace {

// One unit is a thousandth of a centimetre, as fine as the three decimals that lengths are written
// with. A width of 4 cm becomes 4000.
constexpr double UnitsPerCm = 1000; // of outlines

// "4cm" gives 4. A missing attribute or a length in another unit gives 0.
double centimetres(const QDomElement &shape, const char *side)
{
    const QString length = shape.attribute(QLatin1String(side));
    return length.endsWith(QLatin1String("cm")) ? length.chopped(2).toDouble() : 0;
}

QString centimetres(double length) { return QString::number(length, 'f', 3) + QLatin1String("cm"); }

/// "rotate (0.5) translate (2cm 3cm)", or the shape's plain corner.
QTransform placeOf(const QDomElement &shape)
{
    // One step with one or two numbers: "translate (5cm 1cm)" yields 5 and 1. Where the second is
    // missing, its capture is empty and counts as 0.
    static const QRegularExpression step(QStringLiteral("(\\w+) ?\\(([-\\d.e]+)(?:cm)? ?([-\\d.e]*)"));
    const QString steps = shape.attribute(QStringLiteral("draw:transform"));
    QTransform place;
    for (auto found = step.globalMatch(steps); found.hasNext();) {
        const QRegularExpressionMatch one = found.next();
        // Multiplying from the right makes the steps work in the order they are written. The angle
        // changes its sign because Qt turns the other way where y points down.
        if (one.captured(1) == QLatin1String("rotate"))
            place *= QTransform().rotateRadians(-one.captured(2).toDouble());
        else if (one.captured(1) == QLatin1String("translate"))
            place *= QTransform::fromTranslate(one.captured(2).toDouble(), one.captured(3).toDouble());
    }
    // A transform replaces svg:x and svg:y altogether; they count only without one.
    return steps.isEmpty() ? QTransform::fromTranslate(centimetres(shape, "svg:x"), centimetres(shape, "svg:y")) : place;
}

// The element is a handle on the tree's node, so the caller's shape changes although it comes by
// value. The transform has to go, or it would still place the shape in addition to the new corner.
void setPlace(QDomElement shape, const QRectF &place)
{
    shape.removeAttribute(QStringLiteral("draw:transform"));
    shape.setAttribute(QStringLiteral("svg:x"), centimetres(place.x()));
    shape.setAttribute(QStringLiteral("svg:y"), centimetres(place.y()));
    shape.setAttribute(QStringLiteral("svg:width"), centimetres(place.width()));
    shape.setAttribute(QStringLiteral("svg:height"), centimetres(place.height()));
}

/// About its centre, without its rotation.
QRectF uprightPlace(const QDomElement &shape)
{
    // Only the centre goes through the transform. A shape of 4 by 2 cm with "rotate
    // (-1.5707963267949) translate (5cm 1cm)" has its centre (2, 1) moved to (4, 3), so its
    // upright place begins at (2, 2).
    QRectF place(0, 0, centimetres(shape, "svg:width"), centimetres(shape, "svg:height"));
    place.moveCenter(placeOf(shape).map(place.center()));
    return place;
}

/// Numbers only: "M 0 100 C 0 50 50 0 100 0 L 1000 0 Z N". Empty for all else.
QPainterPath pathOf(const QString &commands)
{
    QPainterPath path;
    QChar command;
    std::vector<double> numbers;
    for (const QString &word : commands.split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        bool isNumber = false;
        const double number = word.toDouble(&isNumber);
        if (!isNumber) {
            // The command stays in force until the next one, so "L 40 0 40 20" draws two lines.
            // Numbers left over from the command before are dropped.
            command = word.at(0);
            numbers.clear();
            if (command == QLatin1Char('Z'))
                path.closeSubpath();
            else if (word.size() > 1 || !QStringLiteral("MLCNFS").contains(command))
                return {};
            continue;
        }
        numbers.push_back(number);
        // The pair number i of the gathered numbers, counted from 0.
        const auto point = [&numbers](size_t i) { return QPointF(numbers[2 * i], numbers[2 * i + 1]); };
        if (numbers.size() == 2 && command == QLatin1Char('M'))
            path.moveTo(point(0));
        else if (numbers.size() == 2 && command == QLatin1Char('L'))
            path.lineTo(point(0));
        else if (numbers.size() == 6)
            path.cubicTo(point(0), point(1), point(2));
        else
            continue;
        // A point or curve is done; the next numbers begin a new one under the same command. Until
        // enough have come, the loop goes on before it gets here.
        numbers.clear();
    }
    return path;
}

/// In centimetres from the shape's corner.
QPainterPath formOf(const QDomElement &geometry, const QSizeF &size)
{
    // The name of a preset is what follows the first hyphen: "ooxml-rect" gives "rect". Without a
    // hyphen, indexOf gives -1 and the whole name is taken.
    const QString type = geometry.attribute(QStringLiteral("draw:type"));
    const QStringList whole = geometry.attribute(QStringLiteral("drawooo:sub-view-size")).split(QLatin1Char(' '));
    // The shape's own path needs the size of its coordinate space, two numbers such as "40 20".
    // Formulas such as "?f3" make pathOf return nothing, and then the preset's name decides.
    QPainterPath form = whole.size() < 2 ? QPainterPath() : pathOf(geometry.attribute(QStringLiteral("draw:enhanced-path")));
    if (!form.isEmpty() && whole[0].toDouble() > 0 && whole[1].toDouble() > 0) {
        // With a space of 40 by 20 and a shape of 4 by 2 cm, both factors are 0.1.
        form = QTransform::fromScale(size.width() / whole[0].toDouble(), size.height() / whole[1].toDouble()).map(form);
    } else if (const auto preset = drawing::presetShapeTypeFromName(type.mid(type.indexOf(QLatin1Char('-')) + 1).toLatin1()); drawing::isPresetShape(preset)) {
        drawing::PresetGeometry2D known(preset);
        int number = 0;
        // Modifiers have no names, so their order counts: the first becomes "adj1", the second
        // "adj2".
        for (const QString &value : geometry.attribute(QStringLiteral("draw:modifiers")).split(QLatin1Char(' '), Qt::SkipEmptyParts))
            known.setAdjustValue("adj" + QByteArray::number(++number), value.toDouble());
        // An own path whose space has no size may still be in here; it must not mix with the
        // preset.
        form = {};
        for (const drawing::PainterPathItem &item : known.buildPaths(size * EmuPerCentimeter, {}, 1 / EmuPerCentimeter))
            form.addPath(item.path);
    }
    // A shape without a usable path or known name still gets an outline, its rectangle.
    if (form.isEmpty())
        form.addRect({ {}, size });
    const auto isSet = [&](const char *name) { return geometry.attribute(QLatin1String(name)) == QLatin1String("true"); };
    const bool isMirrored = isSet("draw:mirror-horizontal"), isUpsideDown = isSet("draw:mirror-vertical");
    // Mirroring alone would move the form to the other side of its corner, so the width or height
    // brings it back: at 4 cm, x becomes 4 - x, and 0 turns into 4.
    return QTransform(isMirrored ? -1 : 1, 0, 0, isUpsideDown ? -1 : 1, isMirrored ? size.width() : 0, isUpsideDown ? size.height() : 0).map(form);
}

// Writes the elements of a path as svg:d with whole coordinates, so the path must come in units
// and not in centimetres.
QString dataOf(const QPainterPath &path)
{
    QString data;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        // A curve is three elements, of which just the first says so. The other two are its
        // remaining points and follow after a blank, as in "C0 50 50 0 100 0".
        data += element.isMoveTo() ? QLatin1String("M") : element.isLineTo() ? QLatin1String("L") : element.isCurveTo() ? QLatin1String("C") : QLatin1String(" ");
        data += QStringLiteral("%1 %2").arg(qRound(element.x)).arg(qRound(element.y));
        // QPainterPath keeps no mark for a closed part, just a line back to its beginning. So a
        // part counts as closed when its last point equals its first; a lone move has no second
        // point and gets no Z.
        const bool isLast = i + 1 == path.elementCount() || path.elementAt(i + 1).isMoveTo();
        int first = i;
        while (first > 0 && !path.elementAt(first).isMoveTo())
            --first;
        if (isLast && i > first && QPointF(path.elementAt(first)) == QPointF(element))
            data += QLatin1Char('Z');
    }
    return data;
}

// The list of QDomDocument is live and changes along with the tree. This copy lets callers move
// and remove elements while they walk through it, in the order of the document.
std::vector<QDomElement> all(const QDomDocument &document, const char *name)
{
    const QDomNodeList nodes = document.elementsByTagName(QLatin1String(name));
    std::vector<QDomElement> elements;
    for (int i = 0; i < nodes.size(); ++i)
        elements.push_back(nodes.at(i).toElement());
    return elements;
}

// Works on the caller's tree, which must outlive it. The styles are read once, when it is made, so
// the tree has to be parsed by then.
class Forms {
public:
    explicit Forms(QDomDocument *document)
        : m_document(*document)
    {
        for (const QDomElement &style : all(m_document, "style:style")) {
            m_styles.insert(style.attribute(QStringLiteral("style:name")), style);
            // Lines are solid by themselves; those that say so would become dashed.
            QDomElement look = style.firstChildElement(QStringLiteral("style:graphic-properties"));
            if (look.attribute(QStringLiteral("draw:stroke")) == QLatin1String("solid") && style.attribute(QStringLiteral("style:name")) != QLatin1String("standard"))
                look.removeAttribute(QStringLiteral("draw:stroke"));
        }
    }

    // Puts the outline and then the text before the shape, and removes the shape last, since it
    // marks the spot. What comes later lies above, so the text ends up on its outline and both
    // keep the shape's place in the stack.
    void simplify(const QDomElement &shape)
    {
        const QDomElement geometry = shape.firstChildElement(QStringLiteral("draw:enhanced-geometry"));
        const QString style = shape.attribute(QStringLiteral("draw:style-name"));
        QDomNode page = shape.parentNode();
        // A shape with neither fill nor line leaves nothing but its text.
        if (!isUnseen(style))
            page.insertBefore(outlineOf(shape, geometry), shape);
        if (!shape.text().isEmpty()) {
            QDomElement frame = m_document.createElement(QStringLiteral("draw:frame")), box = m_document.createElement(QStringLiteral("draw:text-box"));
            copyLook(shape, frame);
            frame.removeAttribute(QStringLiteral("draw:text-style-name")); // it says the fill once more
            frame.setAttribute(QStringLiteral("draw:style-name"), unseen(style));
            setPlace(frame, uprightPlace(shape));
            frame.appendChild(box);
            // The next element is fetched first, because appendChild moves the text into the box
            // and with it loses its old neighbours. The geometry stays behind and goes with the
            // shape.
            for (QDomElement text = shape.firstChildElement(), next; !text.isNull(); text = next) {
                next = text.nextSiblingElement();
                if (text.tagName().startsWith(QLatin1String("text:")))
                    box.appendChild(text);
            }
            page.insertBefore(frame, shape);
        }
        page.removeChild(shape);
    }

private:
    static void copyLook(const QDomElement &from, QDomElement to)
    {
        for (const char *name : { "draw:style-name", "draw:text-style-name", "draw:layer", "draw:name" }) {
            // An attribute that the shape lacks isn't written as an empty one.
            if (from.hasAttribute(QLatin1String(name)))
                to.setAttribute(QLatin1String(name), from.attribute(QLatin1String(name)));
        }
    }
    // Rotation and mirroring go into the points themselves, so the path needs no transform. Its
    // place is what the turned form covers: 4 by 2 cm, turned a quarter, becomes 2 by 4.
    QDomElement outlineOf(const QDomElement &shape, const QDomElement &geometry)
    {
        const QPainterPath form = placeOf(shape).map(formOf(geometry, { centimetres(shape, "svg:width"), centimetres(shape, "svg:height") }));
        const QRectF place = form.boundingRect();
        QDomElement outline = m_document.createElement(QStringLiteral("draw:path"));
        copyLook(shape, outline);
        setPlace(outline, place);
        const QSizeF size = place.size() * UnitsPerCm;
        outline.setAttribute(QStringLiteral("svg:viewBox"), QStringLiteral("0 0 %1 %2").arg(qRound(size.width())).arg(qRound(size.height())));
        // Qt applies the left factor first: move to the corner of the place, then scale. With the
        // place at (3, 1), the point (5, 1) becomes (2, 0) and is written as "2000 0".
        outline.setAttribute(QStringLiteral("svg:d"), dataOf((QTransform::fromTranslate(-place.x(), -place.y()) * QTransform::fromScale(UnitsPerCm, UnitsPerCm)).map(form)));
        return outline;
    }
    QDomElement lookOf(const QString &style) const { return m_styles.value(style).firstChildElement(QStringLiteral("style:graphic-properties")); }
    // Both must say "none" in the style itself. A style that isn't in the table gives an empty
    // element, so its shape counts as seen.
    bool isUnseen(const QString &style) const
    {
        const QDomElement look = lookOf(style);
        return look.attribute(QStringLiteral("draw:fill")) == QLatin1String("none") && look.attribute(QStringLiteral("draw:stroke")) == QLatin1String("none");
    }
    /// The same for a text alone.
    QString unseen(const QString &style)
    {
        // Shapes that share a style share its copy too: "gr1" leads to "gr1text", which is made
        // the first time and found after that.
        const QString name = style + QLatin1String("text");
        if (m_styles.contains(name) || !m_styles.contains(style))
            return name;
        QDomElement copy = m_styles[style].cloneNode().toElement();
        copy.setAttribute(QStringLiteral("style:name"), name);
        m_styles[style].parentNode().appendChild(copy);
        // Must come before lookOf, which finds the copy through the table.
        m_styles.insert(name, copy);
        QDomElement look = lookOf(name);
        look.removeAttribute(QStringLiteral("draw:fill-color"));
        look.setAttribute(QStringLiteral("draw:fill"), QStringLiteral("none"));
        look.setAttribute(QStringLiteral("draw:stroke"), QStringLiteral("none"));
        return name;
    }

    QDomDocument &m_document;
    QHash<QString, QDomElement> m_styles;
};

}

QByteArray withPlainForms(const QByteArray &document)
{
    // The reader drops blanks that stand alone.
    QByteArray text = document;
    // Has to happen in the bytes, before the tree is read: afterwards the blanks would be gone. An
    // element for a blank takes their place.
    text.replace("> </text:span>", "><text:s/></text:span>").replace("</text:span> <text:span", "</text:span><text:s/><text:span");
    QDomDocument tree;
    if (!tree.setContent(xml::withoutEntities(text)))
        return {};
    Forms forms(&tree);
    for (const QDomElement &shape : all(tree, "draw:custom-shape"))
        forms.simplify(shape);
    // The frames that simplify made have no transform any more, so this concerns those that were
    // there before.
    for (const QDomElement &frame : all(tree, "draw:frame")) {
        if (frame.hasAttribute(QStringLiteral("draw:transform")))
            setPlace(frame, uprightPlace(frame));
    }
    for (QDomElement &line : all(tree, "draw:connector"))
        line.setTagName(QStringLiteral("draw:line"));
    // Outer groups come before the inner ones. An inner group moves out with the other shapes and
    // is opened in its own turn, and since shapes go before the group one by one, they keep their
    // order.
    for (const QDomElement &group : all(tree, "draw:g")) {
        for (QDomElement shape = group.firstChildElement(), next; !shape.isNull(); shape = next) {
            next = shape.nextSiblingElement();
            if (shape.tagName().startsWith(QLatin1String("draw:")))
                group.parentNode().insertBefore(shape, group);
        }
        group.parentNode().removeChild(group);
    }
    // -1 adds no line breaks or indentation, which could count as blanks in texts.
    return tree.toByteArray(-1);
}

QByteArray withoutHiddenFrames(const QByteArray &slide)
{
    static const QByteArray begin("<p:graphicFrame"), end("</p:graphicFrame>"), properties("<p:cNvPr "), hidden(" hidden=\"1\"");
    QByteArray shown;
    int done = 0;
    for (int at = slide.indexOf(begin), stop; at >= 0; at = slide.indexOf(begin, stop)) {
        // Without an end tag the search stops, and the rest of the slide stays as it is.
        stop = slide.indexOf(end, at);
        if (stop < 0)
            break;
        const QByteArray frame = slide.mid(at, (stop += end.size()) - at);
        // The first properties in a frame are its own. The search for the attribute ends at their
        // ">", so that a hidden element further inside doesn't count.
        const int own = frame.indexOf(properties);
        if (own < 0 || !frame.mid(own, frame.indexOf('>', own) - own).contains(hidden))
            continue;
        // Copies what stands between the last frame cut and this one. Frames that stay don't move
        // `done`, so they come along with a later piece.
        shown += slide.mid(done, at - done);
        done = stop;
    }
    return shown + slide.mid(done);
}

static bool isSet(const chart::Node &element, const char *attribute)
{
    const QString value = element.attribute(attribute);
    return value == QLatin1String("1") || value == QLatin1String("true");
}

// Puts the cells back in reverse order, but a cell and those merged into it move as one. From
// "first, wide, covered" comes "wide, covered, first". Columns have no merging and are simply
// reversed.
static void turnCells(chart::Node &line, const char *name)
{
    std::vector<std::unique_ptr<chart::Node>> cells;
    for (const chart::Node *cell : line.all(name))
        cells.push_back(line.take(cell));
    for (size_t first = cells.size(), end = first; first--;) {
        // The very first cell is put back even if it says it is merged, as no cell before it could
        // take it along; otherwise it would be lost.
        if (first && isSet(*cells[first], "hMerge")) // stays behind the cell that covers it
            continue;
        for (size_t i = first; i < end; ++i)
            line.put(std::move(cells[i]));
        end = first;
    }
}

QByteArray withTurnedTables(const QByteArray &slide)
{
    // Parsing is spared where no such attribute occurs. Paragraphs may have one as well, so
    // finding it doesn't yet mean that there is a table to turn.
    const std::unique_ptr<chart::Node> page = slide.contains("rtl=") ? chart::Node::parse(slide) : nullptr;
    bool isTurned = false;
    const auto turn = [&isTurned](chart::Node &table) {
        chart::Node *look = table.is("a:tbl") ? table.find("a:tblPr") : nullptr;
        if (!look || !isSet(*look, "rtl"))
            return;
        isTurned = true;
        look->removeAttribute("rtl");
        // Both are read before either is written, or the second would get the new value of the
        // first. The emphasis moves along with its column.
        const bool hasFirst = isSet(*look, "firstCol"), hasLast = isSet(*look, "lastCol");
        look->setAttribute("firstCol", hasLast ? "1" : "0");
        look->setAttribute("lastCol", hasFirst ? "1" : "0");
        if (chart::Node *columns = table.find("a:tblGrid"))
            turnCells(*columns, "a:gridCol");
        for (chart::Node *row : table.all("a:tr")) {
            turnCells(*row, "a:tc");
            for (const chart::Node *cell : row->all("a:tc")) {
                // Both lines are looked up before the first is renamed. Otherwise the search for
                // the right one could find the left one under its new name.
                chart::Node *left = cell->find("a:tcPr/a:lnL"), *right = cell->find("a:tcPr/a:lnR");
                if (left)
                    left->rename("a:lnR");
                if (right)
                    right->rename("a:lnL");
            }
        }
    };
    if (page)
        eachNode(*page, turn);
    // Without a turned table the caller gets its own bytes back, not a rewritten page.
    return isTurned ? page->toMarkup() : slide;
}
