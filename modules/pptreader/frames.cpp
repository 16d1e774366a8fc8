/*
 * Writes tables, objects of other programs and controls as markup into part.w, and the bytes of
 * objects into the package as parts of their own. A table arrives as a group of loose shapes:
 * writeTable works out rows and columns from their places, then writeCell looks among the group's
 * lines for the borders of each cell. Objects are found in the deck by the number in a shape's
 * client data, and object.storage, object.file and isControl decide what can be written.
 * writeTable and writeObject return false before they write anything, so a caller can still write
 * the shape in another way.
 */
#include "modules/pptreader/frames.h"

#include "core/base/class_table.h"
#include "core/base/compound_file.h"
#include "core/drawing/shape_types.h"

#include <algorithm>
#include <cmath>

namespace ppt {

// Leaves p:graphicFrame, a:graphic and a:graphicData open for the content. The caller must close
// its own elements and then call endFrame.
static void startFrame(Part &part, const Shape &shape, const char *uri)
{
    xml::Writer &w = part.w;
    w.start("p:graphicFrame");
    w.start("p:nvGraphicFramePr");
    writeProperties(part, shape);
    w.empty("p:cNvGraphicFramePr");
    writeRole(part, shape);
    w.end();
    writePlace(w, "p:xfrm", shape.place);
    w.start("a:graphic");
    w.start("a:graphicData").attribute("uri", uri);
}

// Three ends for the three elements that startFrame left open.
static void endFrame(xml::Writer &w)
{
    for (int i = 0; i < 3; ++i)
        w.end();
}

// ---- Tables ----

namespace {

/// The lines between rows or columns, from the edges of all cells.
class Grid {
public:
    void add(double place)
    {
        constexpr double Near = 4; // cells touch, but not always exactly
        const auto known = std::find_if(
            m_lines.begin(), m_lines.end(), [place](double line) { return std::abs(line - place) < Near; });
        if (known == m_lines.end())
            m_lines.insert(std::upper_bound(m_lines.begin(), m_lines.end(), place), place);
    }
    // Takes the nearest line, not an equal one, because add may have dropped the exact place: with
    // lines at 100 and 300, 102 leads to index 0.
    int indexOf(double place) const
    {
        const auto nearer = [place](double a, double b) { return std::abs(a - place) < std::abs(b - place); };
        return int(std::min_element(m_lines.begin(), m_lines.end(), nearer) - m_lines.begin());
    }
    // Counts the spaces between lines, so it is -1 without any line and 0 with one.
    int count() const { return int(m_lines.size()) - 1; }
    double size(int index) const { return m_lines[size_t(index + 1)] - m_lines[size_t(index)]; }

private:
    std::vector<double> m_lines;
};

// One field of the grid. The upper left field of a merged cell has the shape and the spans; the
// fields it covers have only the flags. A field that no cell reaches keeps these defaults and is
// written as an empty cell.
struct Cell {
    const Shape *shape = nullptr; ///< null: covered by another one
    int rows = 1, columns = 1;
    bool isBelow = false, isBeside = false;
};

}

// Writes the first line that runs along this side. The line must be thin, less than 4 away and
// must pass the middle of the side. For a side at x 100 from y 0 to 50, a line at x 102 from y 0
// to 200 fits, as it passes y 25.
static void writeBorder(Part &part, const char *name, const std::vector<Shape> &lines, const QLineF &side)
{
    constexpr double Near = 4;
    // Testing the middle lets one long line serve many cells, and keeps out a line of the next
    // row, which only touches the end of this side.
    const QPointF middle = side.center();
    const bool isUpright = std::abs(side.dx()) < 1;
    for (const Shape &line : lines) {
        const QRectF &p = line.place;
        const bool lies = isUpright ? std::abs(p.left() - middle.x()) < Near && p.width() < Near
                && p.top() <= middle.y() && p.bottom() >= middle.y()
                                    : std::abs(p.top() - middle.y()) < Near && p.height() < Near
                && p.left() <= middle.x() && p.right() >= middle.x();
        if (lies) {
            writeLine(part, line.options, Unstated::Usual, name);
            return;
        }
    }
    // A side without a line is stated as having none, rather than left to what a reader would draw
    // by default.
    part.w.start(name).attribute("w", 0).empty("a:noFill");
    part.w.end();
}

/// Lines from corner to corner of the cell.
static void writeDiagonals(Part &part, const std::vector<Shape> &lines, const QRectF &cell)
{
    constexpr double Near = 4;
    // Falling lines come before rising ones because the schema of a:tcPr wants a:lnTlToBr before
    // a:lnBlToTr. At most one line is written for each direction.
    for (const bool isUpwards : { false, true }) {
        for (const Shape &line : lines) {
            const QPointF first = line.place.topLeft() - cell.topLeft(), last = line.place.bottomRight() - cell.bottomRight();
            // A line's box doesn't tell its direction; the flips do. One flip makes it rise, while
            // none or both leave it falling.
            const bool risesInPlace = line.has(Shape::FlipsAcross) != line.has(Shape::FlipsDown);
            // Both corners have to match those of the cell, so a diagonal across several cells
            // isn't taken for one of this cell.
            if (qMax(first.manhattanLength(), last.manhattanLength()) < Near && risesInPlace == isUpwards) {
                writeLine(part, line.options, Unstated::Usual, isUpwards ? "a:lnBlToTr" : "a:lnTlToBr");
                break;
            }
        }
    }
}

// Covered fields are written too, with hMerge or vMerge, since DrawingML expects a cell for each
// grid column in a row. They get an empty paragraph, because a text body needs at least one, and
// no borders or fill.
static void writeCell(Part &part, const PageShapes &page, const Cell &cell, const std::vector<Shape> &lines)
{
    xml::Writer &w = part.w;
    w.start("a:tc");
    if (cell.rows > 1)
        w.attribute("rowSpan", cell.rows);
    if (cell.columns > 1)
        w.attribute("gridSpan", cell.columns);
    if (cell.isBeside)
        w.attribute("hMerge", true);
    if (cell.isBelow)
        w.attribute("vMerge", true);
    w.start("a:txBody");
    w.empty("a:bodyPr");
    w.start("a:lstStyle");
    const Text text = cell.shape ? cell.shape->text(page.page) : Text({}, {});
    if (text.kind() != OtherText) // it follows the master's style of its kind
        writeTextLevels(part, page.styles[size_t(text.kind())]);
    w.end();
    if (cell.shape)
        text.write(part, page.styles);
    else
        w.empty("a:p");
    w.end();
    w.start("a:tcPr");
    if (cell.shape) {
        static constexpr const char *anchors[] = { "t", "ctr", "b" };
        const VynShapePropDataImpl &o = cell.shape->options;
        const struct {
            Option option;
            const char *name;
        } margins[] = { { TextLeft, "marL" }, { TextRight, "marR" }, { TextTop, "marT" }, { TextBottom, "marB" } };
        for (const auto &margin : margins) {
            // Margins the shape doesn't state are left out, so the reader's defaults hold for
            // them.
            if (o.has(margin.option))
                w.attribute(margin.name, int32_t(o.value(margin.option)));
        }
        if (const char *direction = textDirection(o); *direction)
            w.attribute("vert", direction);
        // The remainder keeps the index inside the list and folds higher values onto the three
        // places: 4 gives "ctr", as 1 does.
        w.attribute("anchor", anchors[o.value(TextAnchor) % 3]);
        const QRectF &p = cell.shape->place;
        // The order is the schema's: left, right, top, bottom, then the diagonals, then the fill.
        writeBorder(part, "a:lnL", lines, { p.topLeft(), p.bottomLeft() });
        writeBorder(part, "a:lnR", lines, { p.topRight(), p.bottomRight() });
        writeBorder(part, "a:lnT", lines, { p.topLeft(), p.topRight() });
        writeBorder(part, "a:lnB", lines, { p.bottomLeft(), p.bottomRight() });
        writeDiagonals(part, lines, p);
        writeFill(part, o, Unstated::Usual);
    }
    w.end();
    w.end();
}

// Sorts the members into cells and lines, builds the grid from the edges of the cells, spreads
// each cell over its fields and then writes row by row. The first member is skipped, and one that
// isn't a plain shape, such as a nested group, makes the whole group no table.
bool writeTable(Part &part, const PageShapes &page, const Shape &group, const std::vector<Record> &members)
{
    constexpr int IsTable = 1, MostLines = 200;
    constexpr size_t LinesOfStep = 20; // each cell looks for its borders and diagonals
    if (!(group.options.value(TableSwitches) & IsTable))
        return false;
    std::vector<Shape> cells, lines;
    Grid rows, columns;
    for (size_t i = 1; i < members.size(); ++i) {
        if (members[i].type != RtShape)
            return false;
        Shape shape(members[i]);
        // Has to come before the place is used, as grid, borders and diagonals compare places of
        // different members with each other.
        shape.moveInto(group);
        // Lines add nothing to the grid; they are only kept for the borders.
        if (shape.type == drawing::OldLine) {
            lines.push_back(std::move(shape));
            continue;
        }
        for (const double x : { shape.place.left(), shape.place.right() })
            columns.add(x);
        for (const double y : { shape.place.top(), shape.place.bottom() })
            rows.add(y);
        cells.push_back(std::move(shape));
        // Tested after each cell, so the field table made below has at most 200 rows and 200
        // columns.
        if (rows.count() > MostLines || columns.count() > MostLines)
            return false;
    }
    if (rows.count() < 1 || columns.count() < 1)
        return false;
    // The fields point into cells, which must not grow or move from here on.
    std::vector<std::vector<Cell>> table(size_t(rows.count()), std::vector<Cell>(size_t(columns.count())));
    for (const Shape &shape : cells) {
        const int top = rows.indexOf(shape.place.top()), left = columns.indexOf(shape.place.left());
        const int bottom = rows.indexOf(shape.place.bottom()), right = columns.indexOf(shape.place.right());
        for (int row = top; row < bottom; ++row) {
            // For a cell over two rows and two columns, the field to the right gets isBeside, the
            // one below isBelow, and the diagonal one both.
            for (int column = left; column < right; ++column)
                table[size_t(row)][size_t(column)] = { nullptr, 1, 1, row > top, column > left };
        }
        // A cell whose opposite edges fell onto the same grid line covers no field and is left
        // out. Where cells overlap, the later one wins.
        if (top < bottom && left < right)
            table[size_t(top)][size_t(left)] = { &shape, bottom - top, right - left };
    }
    xml::Writer &w = part.w;
    startFrame(part, group, "http://schemas.openxmlformats.org/drawingml/2006/table");
    w.start("a:tbl").empty("a:tblPr");
    w.start("a:tblGrid");
    for (int i = 0; i < columns.count(); ++i)
        w.empty("a:gridCol").attribute("w", int(columns.size(i) * kEmuPerUnit));
    w.end();
    const std::vector<Shape> none;
    for (int row = 0; row < rows.count(); ++row) {
        w.start("a:tr").attribute("h", int(rows.size(row) * kEmuPerUnit));
        // The cost put to goesOn grows with the lines: 200 of them count as 10 for each cell. Once
        // it refuses, cells keep their text but are written without borders.
        for (const Cell &cell : table[size_t(row)])
            writeCell(part, page, cell, part.goesOn(lines.size() / LinesOfStep) ? lines : none);
        w.end();
    }
    w.end();
    endFrame(w);
    return true;
}

// ---- Objects of other programs ----

QString storedObject(Part &part, uint32_t number)
{
    // An empty name means that the object isn't in the package yet. Shapes that show the same
    // number thus share one part.
    QString &name = part.all.objects[number];
    if (name.isEmpty()) {
        name = part.all.package.freeName(QStringLiteral("ppt/embeddings/oleObject%1.bin"));
        part.all.package.add(name, QStringLiteral("application/vnd.openxmlformats-officedocument.oleObject"), part.deck.oleObjectById(number).storage);
    }
    return name;
}

static uint32_t objectNumber(const Shape &shape)
{
    return shape.client().find(RtExObjRef).cursor().u32();
}

// A shape without a reference gets an empty Object, which writeObject refuses and isControl
// answers with false.
static Object objectOf(const Part &part, const Shape &shape)
{
    return shape.client().find(RtExObjRef) ? part.deck.oleObjectById(objectNumber(shape)) : Object();
}

bool writeObject(Part &part, const Shape &shape, const QString &picture)
{
    const Object object = objectOf(part, shape);
    const bool isLinked = !object.file.isEmpty();
    if (object.storage.isEmpty() && !isLinked)
        return false;
    const QString item = object.item.isEmpty() ? QString() : QLatin1Char('!') + object.item;
    // The first exclamation mark has to be the one before the item, so those in the address itself
    // are escaped: a!b.xls with the item Sheet1 becomes a%21b.xls!Sheet1.
    const QString target = isLinked ? addressOf(object.file).replace(QLatin1Char('!'), QLatin1String("%21")) + item : storedObject(part, objectNumber(shape));
    xml::Writer &w = part.w;
    startFrame(part, shape, "http://schemas.openxmlformats.org/presentationml/2006/ole");
    w.start("p:oleObj").attribute("r:id", part.relate("oleObject", target, isLinked));
    if (object.isIcon)
        w.attribute("showAsIcon", true);
    w.attribute("imgW", int(shape.place.width() * kEmuPerUnit))
        .attribute("imgH", int(shape.place.height() * kEmuPerUnit));
    w.attribute("progId", object.program);
    w.start(isLinked ? "p:link" : "p:embed");
    if (object.updatesItself)
        w.attribute("updateAutomatic", true);
    w.end();
    // Effects move the frame, not the picture inside.
    const int frame = part.shapeIds.value(shape.number);
    // writePicture may note the picture under the same shape number and add to the animated ones.
    // Both are put back afterwards, so that effects find the frame's id.
    const auto animated = part.animated.size();
    writePicture(part, shape, picture);
    part.shapeIds.insert(shape.number, frame);
    part.animated.erase(part.animated.begin() + int(animated), part.animated.end());
    w.end();
    endFrame(w);
    return true;
}

bool isControl(const Part &part, const Shape &shape)
{
    return objectOf(part, shape).isControl;
}

// Makes two parts: the stored bytes, and a small XML part that names the class and leads to them
// by a relationship. The page refers only to the XML part.
void writeControl(Part &part, const Shape &shape, const QString &picture)
{
    const QString type = QStringLiteral("application/vnd.ms-office.activeX");
    const Object object = objectOf(part, shape);
    const auto root = readCompoundFile(object.storage);
    const auto *known = zbase::KClassTable::instance().findProgId(object.program);
    opc::PackageWriter &package = part.all.package;
    const QString about = package.freeName(QStringLiteral("ppt/activeX/activeX%1.xml")), stored = package.freeName(QStringLiteral("ppt/activeX/activeX%1.bin"));
    opc::Relationships ways;
    ways.append({ ways.freeId(), QStringLiteral("http://schemas.microsoft.com/office/2006/relationships/activeXControlBinary"), stored, false });
    xml::Writer control;
    control.empty("ax:ocx").attribute("xmlns:ax", "http://schemas.microsoft.com/office/2006/activeX");
    control.attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships");
    // The class comes from the program's name if the table knows it, else from the root of the
    // stored compound file, else it is blank.
    control.attribute("ax:classid", guidToText(known ? known->id : root ? root->classId : CLSID()));
    control.attribute("ax:persistence", "persistStorage").attribute("r:id", ways.begin()->id);
    package.add(stored, type, object.storage);
    package.add(about, type + QLatin1String("+xml"), control.finish());
    package.setRelationships(about, ways);

    part.w.start("p:control").attribute("name", shape.options.text(ShapeName)).attribute("r:id", part.relate("control", about));
    part.w.attribute("imgW", int(shape.place.width() * kEmuPerUnit)).attribute("imgH", int(shape.place.height() * kEmuPerUnit));
    writePicture(part, shape, picture);
    part.w.end();
}

}
