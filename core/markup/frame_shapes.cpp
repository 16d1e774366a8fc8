/*
 * Turns an a:tbl into a group of plain shapes: a rectangle with text for each visible cell, then a
 * line for each visible border. Table's constructor reads properties, grid and rows in one pass,
 * lets rows grow to fit an estimate of their text, and only then looks up the style. Its grid
 * lines, kept as running sums in EMU, place both cells and borders. For each cell the looks of the
 * style's parts are laid over one another, and the cell's own lines and fill come last. Fills,
 * colours and lines travel as ready markup fragments that are pasted into the shapes unchanged.
 */
#include "core/markup/frame_shapes.h"

#include "core/markup/dml_names.h"
#include "core/markup/package.h"
#include "core/markup/plain_shapes.h"
#include "core/markup/text_estimate.h"

#include <array>
#include <cmath>
#include <vector>

namespace dml {

namespace {

/// What most new tables use; files name it without bringing it. %1 is the colour.
const char kMediumStyle2[] = R"(<a:tblStyle xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">
<a:wholeTbl><a:tcTxStyle><a:schemeClr val="dk1"/></a:tcTxStyle><a:tcStyle><a:tcBdr>
<a:left>%2</a:left><a:right>%2</a:right><a:top>%2</a:top><a:bottom>%2</a:bottom><a:insideH>%2</a:insideH><a:insideV>%2</a:insideV>
</a:tcBdr><a:fill><a:solidFill><a:schemeClr val="%1"><a:tint val="20000"/></a:schemeClr></a:solidFill></a:fill></a:tcStyle></a:wholeTbl>
<a:band1H><a:tcStyle><a:fill><a:solidFill><a:schemeClr val="%1"><a:tint val="40000"/></a:schemeClr></a:solidFill></a:fill></a:tcStyle></a:band1H>
<a:band1V><a:tcStyle><a:fill><a:solidFill><a:schemeClr val="%1"><a:tint val="40000"/></a:schemeClr></a:solidFill></a:fill></a:tcStyle></a:band1V>
<a:lastCol><a:tcTxStyle b="on"><a:schemeClr val="lt1"/></a:tcTxStyle><a:tcStyle><a:fill><a:solidFill><a:schemeClr val="%1"/></a:solidFill></a:fill></a:tcStyle></a:lastCol>
<a:firstCol><a:tcTxStyle b="on"><a:schemeClr val="lt1"/></a:tcTxStyle><a:tcStyle><a:fill><a:solidFill><a:schemeClr val="%1"/></a:solidFill></a:fill></a:tcStyle></a:firstCol>
<a:lastRow><a:tcTxStyle b="on"><a:schemeClr val="lt1"/></a:tcTxStyle><a:tcStyle><a:tcBdr><a:top>%3</a:top></a:tcBdr><a:fill><a:solidFill><a:schemeClr val="%1"/></a:solidFill></a:fill></a:tcStyle></a:lastRow>
<a:firstRow><a:tcTxStyle b="on"><a:schemeClr val="lt1"/></a:tcTxStyle><a:tcStyle><a:tcBdr><a:bottom>%3</a:bottom></a:tcBdr><a:fill><a:solidFill><a:schemeClr val="%1"/></a:solidFill></a:fill></a:tcStyle></a:firstRow>
</a:tblStyle>)";
// Fallback for a style id that neither the file nor kMediumStyles knows: a line on every side and
// between the cells, and no fill. %1 is the whole line element.
const char kGridStyle[] = R"(<a:tblStyle xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">
<a:wholeTbl><a:tcTxStyle><a:schemeClr val="tx1"/></a:tcTxStyle><a:tcStyle><a:tcBdr>
<a:left>%1</a:left><a:right>%1</a:right><a:top>%1</a:top><a:bottom>%1</a:bottom><a:insideH>%1</a:insideH><a:insideV>%1</a:insideV>
</a:tcBdr></a:tcStyle></a:wholeTbl></a:tblStyle>)";

// Styles that share kMediumStyle2 and differ only in the theme colour put in for %1. Ids are
// compared without regard to case.
constexpr struct {
    const char *id, *color;
} kMediumStyles[] = {
    { "{073A0DAA-6AF3-43AB-8588-CEC1D06C72B9}", "dk1" },
    { "{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}", "accent1" },
    { "{21E4AEA4-8DFA-4A89-87EB-49C32662AFE0}", "accent2" },
    { "{F5AB1C69-6EDB-4FF4-983F-18BD219EF322}", "accent3" },
    { "{00A15C55-8517-42AA-B614-E9B94910E393}", "accent4" },
    { "{7DF18680-E054-41AD-8BC1-D1AEF772440D}", "accent5" },
    { "{93296810-A885-4BE3-A3E7-6D5BEEA58F35}", "accent6" },
};
// A table with this id gets no built-in fallback, so without a definition in the file it has
// neither lines nor fills.
constexpr char kNoStyle[] = "{2D5ABB26-0587-4C30-8999-92F81FD0307C}";

// The width is in EMU, 12700 to the point: 12700 draws a line of 1 point, 38100 one of 3 points.
QByteArray line(int width, const char *color)
{
    return "<a:ln w=\"" + QByteArray::number(width) + "\"><a:solidFill><a:schemeClr val=\"" + color
        + "\"/></a:solidFill></a:ln>";
}

// The colour is a complete element, not a name, so that modifiers inside it such as a tint are
// kept.
QByteArray solid(const QByteArray &color)
{
    return "<a:solidFill>" + color + "</a:solidFill>";
}

/// The same element under another name, given with its prefix.
QByteArray renamed(QByteArray element, const QByteArray &name)
{
    // The name runs from behind the "<" to the first blank, slash or bracket. For <a:lnL w="9">
    // that is a:lnL.
    int end = 1;
    while (end < element.size() && !strchr(" />\t\r\n", element[end]))
        ++end;
    const QByteArray old = element.mid(1, end - 1);
    element.replace(1, old.size(), name);
    // An element closed in its own start tag has no closing tag to rename. The position is counted
    // from the end, as the first replacement may have changed the length.
    if (element.endsWith("</" + old + ">"))
        element.replace(element.size() - 1 - old.size(), old.size(), name);
    return element;
}

// The first four are the sides that a cell can have, and loops from Left to Bottom rely on their
// order. InsideH and InsideV occur only in styles, and SideCount doubles as "no side".
enum Side { Left, Top, Right, Bottom, InsideH, InsideV, SideCount };

// Styles and cells name the same side differently, left and lnL for instance; both lead to one
// index. For other names the result is SideCount, which callers must check before they index an
// array of lines with it.
Side sideOf(uint64_t name)
{
    switch (name) {
    case "left"_x:
    case "lnL"_x: return Left;
    case "top"_x:
    case "lnT"_x: return Top;
    case "right"_x:
    case "lnR"_x: return Right;
    case "bottom"_x:
    case "lnB"_x: return Bottom;
    case "insideH"_x: return InsideH;
    case "insideV"_x: return InsideV;
    }
    return SideCount;
}

/// The look of one part of a table: its first row, its bands.
struct PartStyle {
    QByteArray fill, textColor;
    // -1 means that the part says nothing, so that a part applied earlier keeps its say; 0 and 1
    // are plain and bold.
    int bold = -1;
    std::array<QByteArray, SideCount> lines;
};

/// A colour that stands for a whole fill or line of the theme.
QByteArray colorInside(xml::Reader &reader)
{
    QByteArray color;
    for (xml::Children child(reader); child.next();) {
        if (isColor(reader))
            color = reader.fragment();
    }
    return color;
}

// Reads one part of a style, such as its first row. What the part leaves out stays empty or -1,
// which Table::apply takes as "no change". References into the theme are reduced to the colour
// that they carry, as a solid fill or line.
PartStyle readPart(xml::Reader &reader)
{
    PartStyle part;
    for (xml::Children style(reader); style.next();) {
        if (reader.name() == "tcTxStyle"_x) {
            if (reader.has("b"_x))
                part.bold = reader.code("b"_x) == "on"_x;
            for (xml::Children child(reader); child.next();) {
                if (isColor(reader))
                    part.textColor = reader.fragment();
            }
            continue;
        }
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "fillRef"_x) {
                part.fill = solid(colorInside(reader));
            } else if (reader.name() == "fill"_x) {
                for (xml::Children fill(reader); fill.next();)
                    part.fill = reader.fragment();
            } else if (reader.name() == "tcBdr"_x) {
                for (xml::Children border(reader); border.next();) {
                    const Side side = sideOf(reader.name());
                    for (xml::Children content(reader); content.next();) {
                        // SideCount is one past the end of the array, so names that are no side
                        // must not get further.
                        if (side == SideCount)
                            continue;
                        // A reference gives no width that is read here, so such a line is drawn 1
                        // point wide.
                        part.lines[side] = reader.name() == "lnRef"_x
                            ? "<a:ln w=\"12700\">" + solid(colorInside(reader)) + "</a:ln>"
                            : reader.fragment();
                    }
                }
            }
        }
    }
    return part;
}

// The parts of a style by the hash of their element name, the same value that "wholeTbl"_x and the
// like yield in styleOf. A definition in the package wins over the built-in ones. The package may
// be null, and then only the built-in ones count.
QHash<uint64_t, PartStyle> readStyle(const QString &id, const opc::Package *package)
{
    QHash<uint64_t, PartStyle> parts;
    const auto take = [&parts](xml::Reader &reader) {
        for (xml::Children part(reader); part.next();) {
            // Taken before readPart moves the reader on into the children.
            const uint64_t name = reader.name();
            parts.insert(name, readPart(reader));
        }
    };
    // The styles are found in two steps: from the package to its main document, and from there to
    // the table styles. Either may be absent, which leaves the reader without text.
    const opc::Relationship *main = package ? package->relationships({}).first("officeDocument") : nullptr;
    const opc::Relationship *styles = main ? package->relationships(main->target).first("tableStyles") : nullptr;
    xml::Reader file(styles ? package->read(styles->target) : QByteArray());
    if (file.readRoot()) {
        for (xml::Children style(file); style.next();) {
            if (file.string("styleId"_x).compare(id, Qt::CaseInsensitive) == 0)
                take(file);
        }
    }
    if (!parts.isEmpty() || id.isEmpty() || id == QLatin1String(kNoStyle))
        return parts;
    // The grid is the default and is replaced when the id is one of the medium styles.
    QByteArray known = QByteArray(kGridStyle).replace("%1", line(12700, "tx1"));
    for (const auto &medium : kMediumStyles) {
        if (id.compare(QLatin1String(medium.id), Qt::CaseInsensitive) == 0)
            known = QByteArray(kMediumStyle2)
                        .replace("%1", medium.color)
                        .replace("%2", line(12700, "lt1"))
                        .replace("%3", line(38100, "lt1"));
    }
    xml::Reader reader(known);
    if (reader.readRoot())
        take(reader);
    return parts;
}

// One a:tc with its place in the grid. The properties are attributes for a:bodyPr, each with a
// leading blank; the other byte arrays are whole elements and are empty where the cell says
// nothing.
struct Cell {
    int row = 0, column = 0, rows = 1, columns = 1;
    bool covered = false; ///< by a neighbour that spans it
    int64_t sides = 182880, ends = 91440; ///< margins left and right, above and below
    QByteArray properties, fill, listStyle, paragraphs;
    std::array<QByteArray, SideCount> lines;
};

Cell readCell(xml::Reader &reader)
{
    Cell cell;
    // Spans below 1 count as 1, so a cell always takes up at least its own place.
    cell.rows = std::max(1, int(reader.integer("rowSpan"_x, 1)));
    cell.columns = std::max(1, int(reader.integer("gridSpan"_x, 1)));
    cell.covered = reader.boolean("hMerge"_x) || reader.boolean("vMerge"_x);
    // Stands for cells that have no a:tcPr. The sums in sides and ends start with the same
    // margins: 2 * 91440 = 182880 and 2 * 45720 = 91440.
    cell.properties = " lIns=\"91440\" rIns=\"91440\" tIns=\"45720\" bIns=\"45720\"";
    for (xml::Children part(reader); part.next();) {
        if (reader.name() == "txBody"_x) {
            for (xml::Children text(reader); text.next();) {
                if (reader.name() == "p"_x)
                    cell.paragraphs += reader.fragment();
                else if (reader.name() == "lstStyle"_x && !reader.isEmpty())
                    cell.listStyle = reader.fragment();
            }
        } else if (reader.name() == "tcPr"_x) {
            // The margins are needed twice: as attributes for the shape's text, and as sums for
            // neededHeight.
            const auto number = [&reader](uint64_t name, int missing) {
                return QByteArray::number(qint64(reader.integer(name, missing)));
            };
            cell.properties = " lIns=\"" + number("marL"_x, 91440) + "\" rIns=\"" + number("marR"_x, 91440) + "\" tIns=\""
                + number("marT"_x, 45720) + "\" bIns=\"" + number("marB"_x, 45720) + "\"";
            cell.sides = reader.integer("marL"_x, 91440) + reader.integer("marR"_x, 91440);
            cell.ends = reader.integer("marT"_x, 45720) + reader.integer("marB"_x, 45720);
            // Both attributes have the same name and values in a:bodyPr, so the raw value can be
            // copied as it is written.
            for (const auto &[name, to] : { std::pair("anchor"_x, "anchor"), std::pair("vert"_x, "vert") }) {
                const std::string_view value = reader.raw(name);
                if (!value.empty())
                    cell.properties += QByteArray(" ") + to + "=\"" + QByteArray(value.data(), int(value.size())) + "\"";
            }
            for (xml::Children look(reader); look.next();) {
                const Side side = sideOf(reader.name());
                // Renamed to a:ln, as lines from a style are, so that either can go into a shape.
                if (side != SideCount)
                    cell.lines[side] = renamed(reader.fragment(), "a:ln");
                else if (isFill(reader))
                    cell.fill = reader.fragment();
            }
        }
    }
    return cell;
}

/// On a:pPr: what is left free above and below the paragraph, points.
double spacingAround(xml::Reader &properties)
{
    double points = 0;
    for (xml::Children part(properties); part.next();) {
        if (properties.name() != "spcBef"_x && properties.name() != "spcAft"_x)
            continue;
        for (xml::Children space(properties); space.next();) {
            // Given in hundredths of a point: 600 adds 6 points. Spacing given as a percentage is
            // left out of the estimate.
            if (properties.name() == "spcPts"_x)
                points += double(properties.integer("val"_x)) / 100;
        }
    }
    return points;
}

/// About how high a cell is whose text has that width. EMU.
int64_t neededHeight(const Cell &cell, int64_t width)
{
    constexpr double emuPerPoint = 12700;
    // The text gets the width without the margins, but at least 10 points, so that the divisions
    // below stay sensible in very narrow columns. A column of 914400 with the usual margins leaves
    // 731520 / 12700 = 57.6 points.
    const double room = std::max(10.0, double(width - cell.sides) / emuPerPoint);
    // The paragraphs stand side by side and need one root element to be read. Cells with a text
    // direction of their own return 0, which never makes a row grow.
    xml::Reader text("<x>" + cell.paragraphs + "</x>");
    if (cell.properties.contains("vert=") || !text.readRoot())
        return 0;
    double height = 0;
    for (xml::Children paragraph(text); paragraph.next();) {
        double length = 0, size = 0, lines = 0;
        for (xml::Children run(text); run.next();) {
            if (text.name() == "pPr"_x) {
                height += spacingAround(text);
                continue;
            }
            if (text.name() == "br"_x) {
                // A break ends the line begun so far, which counts as at least one even when it is
                // empty.
                lines += std::ceil(std::max(length, 1.0) / room);
                length = 0;
            }
            // The mark at the paragraph's end carries its size itself, while runs have theirs in a
            // child.
            double own = text.name() == "endParaRPr"_x ? double(text.integer("sz"_x)) / 100 : 0;
            bool bold = false;
            QString words;
            for (xml::Children part(text); part.next();) {
                if (text.name() == "rPr"_x)
                    own = double(text.integer("sz"_x)) / 100, bold = text.boolean("b"_x);
                else if (text.name() == "t"_x)
                    words = text.text();
            }
            // Without words a size matters only while none is known, as in an empty paragraph.
            // After a run, the size of the end mark must not make the lines higher.
            if (words.isEmpty() && size > 0)
                continue;
            // 18 points stand in where the run names no size.
            own = own > 0 ? own : 18;
            size = std::max(size, own);
            length += estimatedWidth(words, own, bold);
        }
        // At least one line for each paragraph. A length of 150 points in a room of 57.6 makes
        // ceil(2.6) = 3 lines, each as high as the largest size in the paragraph asks for.
        lines += std::ceil(std::max(length, 1.0) / room);
        height += lines * estimatedHeight(size > 0 ? size : 18);
    }
    return int64_t(height * emuPerPoint) + cell.ends;
}

// Holds the grid and the cells of one table while it is turned into shapes. The constructor does
// all the reading and measuring; shapes() only puts the result together.
class Table {
public:
    Table(xml::Reader &reader, const opc::Package *package, int64_t height);
    QByteArray shapes();

private:
    void growRows(int64_t height);
    PartStyle styleOf(const Cell &cell) const;
    void apply(PartStyle &look, uint64_t part, const Cell &cell, const QRect &region) const;
    QByteArray cellShape(const Cell &cell) const;
    QByteArray border(const Cell &cell, Side side, const QByteArray &line) const;
    // The cell's place in columns and rows, cut off at the table's edge, so that a span that
    // claims too much can't index beyond m_x and m_y. QRect's right() and bottom() are the last
    // column and row inside, hence the + 1 wherever the far line is looked up.
    QRect gridRect(const Cell &cell) const
    {
        return { cell.column, cell.row, std::min(cell.columns, columnCount() - cell.column),
            std::min(cell.rows, rowCount() - cell.row) };
    }
    int columnCount() const { return int(m_x.size()) - 1; }
    int rowCount() const { return int(m_y.size()) - 1; }

    // Both begin with the line at 0, so there is always one more line than there are columns or
    // rows. Widths of 1000000 and 2000000 give 0, 1000000, 3000000.
    std::vector<int64_t> m_x { 0 }, m_y { 0 }; ///< the lines of the grid, EMU
    std::vector<Cell> m_cells;
    QHash<uint64_t, PartStyle> m_style;
    bool m_firstRow = false, m_lastRow = false, m_firstColumn = false, m_lastColumn = false, m_bandRows = false,
         m_bandColumns = false;
};

Table::Table(xml::Reader &reader, const opc::Package *package, int64_t height)
{
    QString style;
    for (xml::Children part(reader); part.next();) {
        if (reader.name() == "tblPr"_x) {
            m_firstRow = reader.boolean("firstRow"_x);
            m_lastRow = reader.boolean("lastRow"_x);
            m_firstColumn = reader.boolean("firstCol"_x);
            m_lastColumn = reader.boolean("lastCol"_x);
            m_bandRows = reader.boolean("bandRow"_x);
            m_bandColumns = reader.boolean("bandCol"_x);
            for (xml::Children child(reader); child.next();) {
                if (reader.name() == "tableStyleId"_x)
                    style = reader.text().trimmed();
            }
        } else if (reader.name() == "tblGrid"_x) {
            // The columns must be known before the first row, as cells beyond the last column are
            // dropped.
            for (xml::Children column(reader); column.next();)
                m_x.push_back(m_x.back() + int64_t(length(reader, "w"_x)));
        } else if (reader.name() == "tr"_x) {
            const int row = rowCount();
            m_y.push_back(m_y.back() + int64_t(length(reader, "h"_x)));
            int column = 0;
            for (xml::Children child(reader); child.next();) {
                if (reader.name() != "tc"_x || column >= columnCount())
                    continue;
                Cell cell = readCell(reader);
                cell.row = row;
                // Covered cells count as columns too, although they aren't kept. Otherwise the
                // cells behind a span would move to the left.
                cell.column = column++;
                if (!cell.covered)
                    m_cells.push_back(std::move(cell));
            }
        }
    }
    // Comes after the last row, since the stretching needs the height of the whole table.
    growRows(height);
    m_style = readStyle(style, package);
}

/// Rows grow with their text. What they measured together is what the frame remembers.
void Table::growRows(int64_t height)
{
    const int64_t least = m_y.back();
    // By how much each row is too low for its text; starting at 0, it never makes a row shrink.
    std::vector<int64_t> missing(m_y.size() - 1);
    int64_t sum = 0;
    for (const Cell &cell : m_cells) {
        const QRect grid = gridRect(cell);
        const int64_t width = m_x[size_t(grid.right()) + 1] - m_x[size_t(grid.left())];
        // A cell over several rows is left out, as no single row has to hold its text.
        const int64_t more = grid.height() > 1
            ? 0
            : neededHeight(cell, width) - (m_y[size_t(cell.row) + 1] - m_y[size_t(cell.row)]);
        missing[size_t(cell.row)] = std::max(missing[size_t(cell.row)], more);
    }
    for (const int64_t more : missing)
        sum += more;
    // Text is measured roughly here, the frame was exact.
    const double share = sum > 0 && height > least ? std::min(2.0, double(height - least) / double(sum)) : 1;
    int64_t grown = 0;
    for (size_t row = 0; row < missing.size(); ++row) {
        grown += int64_t(double(missing[row]) * share);
        // Each line moves by what all the rows above it have grown together, so grown is carried
        // on from row to row.
        m_y[row + 1] += grown;
    }
    const int64_t now = m_y.back();
    for (int64_t &y : m_y) {
        // What the frame still has left is spread evenly over all rows by scaling the lines. A
        // frame lower than the rows doesn't press them together.
        if (height > now && now > 0)
            y = int64_t(double(y) * double(height) / double(now));
    }
}

/// Lines inside the region and around it have different names in a style.
void Table::apply(PartStyle &look, uint64_t part, const Cell &cell, const QRect &region) const
{
    const QRect grid = gridRect(cell);
    const auto found = m_style.constFind(part);
    // Only the cell's first place decides whether it belongs to the region, so a cell that spans
    // out of the header row still looks like a header.
    if (found == m_style.constEnd() || !region.contains(grid.topLeft()))
        return;
    if (!found->fill.isEmpty())
        look.fill = found->fill;
    if (!found->textColor.isEmpty())
        look.textColor = found->textColor;
    if (found->bold >= 0)
        look.bold = found->bold;
    // A side on the region's edge takes the outer line, any other the inner one. In a header row
    // three columns wide the middle cell has InsideV on its left and right but Top and Bottom of
    // the region. The last two use >= because a spanning cell may reach past the region.
    const Side from[] = { grid.left() == region.left() ? Left : InsideV, grid.top() == region.top() ? Top : InsideH,
        grid.right() >= region.right() ? Right : InsideV, grid.bottom() >= region.bottom() ? Bottom : InsideH };
    for (int side = Left; side <= Bottom; ++side) {
        if (!found->lines[from[side]].isEmpty())
            look.lines[size_t(side)] = found->lines[from[side]];
    }
}

// The order of the calls is the order of precedence, as each overwrites what the ones before it
// set: whole table, bands of columns, bands of rows, last and first column, last and first row,
// and finally the cell itself.
PartStyle Table::styleOf(const Cell &cell) const
{
    const int rows = rowCount(), columns = columnCount();
    PartStyle look;
    apply(look, "wholeTbl"_x, cell, { 0, 0, columns, rows });
    // Bands are counted from behind the header. With a first row set apart, row 1 is band 0 and
    // gets band1H, and the header itself has -1 and gets none.
    const int bandRow = cell.row - m_firstRow, bandColumn = cell.column - m_firstColumn;
    if (m_bandColumns && bandColumn >= 0)
        apply(look, bandColumn % 2 ? "band2V"_x : "band1V"_x, cell, { cell.column, 0, 1, rows });
    if (m_bandRows && bandRow >= 0)
        apply(look, bandRow % 2 ? "band2H"_x : "band1H"_x, cell, { 0, cell.row, columns, 1 });
    if (m_lastColumn)
        apply(look, "lastCol"_x, cell, { columns - 1, 0, 1, rows });
    if (m_firstColumn)
        apply(look, "firstCol"_x, cell, { 0, 0, 1, rows });
    if (m_lastRow)
        apply(look, "lastRow"_x, cell, { 0, rows - 1, columns, 1 });
    if (m_firstRow)
        apply(look, "firstRow"_x, cell, { 0, 0, columns, 1 });
    for (size_t side = Left; side <= Bottom; ++side) {
        if (!cell.lines[side].isEmpty())
            look.lines[side] = cell.lines[side];
    }
    if (!cell.fill.isEmpty())
        look.fill = cell.fill;
    return look;
}

// Lines are placed through this as well, with a width or height of 0.
QByteArray place(int64_t x, int64_t y, int64_t width, int64_t height, const char *form)
{
    return plainFrame(x, y, width, height) + plainForm(form);
}

QByteArray Table::cellShape(const Cell &cell) const
{
    const QRect grid = gridRect(cell);
    const PartStyle look = styleOf(cell);
    const int64_t x = m_x[size_t(grid.left())], y = m_y[size_t(grid.top())];
    const QByteArray where
        = place(x, y, m_x[size_t(grid.right()) + 1] - x, m_y[size_t(grid.bottom()) + 1] - y, "rect");
    QByteArray list = cell.listStyle;
    // Bold and colour of the table's style go in as list defaults, so that what the runs say for
    // themselves still wins. A list style of the cell's own takes their place altogether.
    if (list.isEmpty()) {
        const QByteArray run = QByteArray("<a:defRPr") + (look.bold > 0 ? " b=\"1\">" : ">")
            + (look.textColor.isEmpty() ? QByteArray() : solid(look.textColor)) + "</a:defRPr>";
        for (int level = 1; level <= 5; ++level) {
            const QByteArray name = "a:lvl" + QByteArray::number(level) + "pPr";
            list += "<" + name + ">" + run + "</" + name + ">";
        }
        list = "<a:lstStyle>" + list + "</a:lstStyle>";
    }
    // The shape itself has no outline; the borders are shapes of their own. Without a paragraph an
    // empty one is written.
    QByteArray made = plainShape(where + (look.fill.isEmpty() ? QByteArray("<a:noFill/>") : look.fill) + "<a:ln><a:noFill/></a:ln>",
        "<p:txBody><a:bodyPr wrap=\"square\"" + cell.properties + "/>" + list
            + (cell.paragraphs.isEmpty() ? QByteArray("<a:p/>") : cell.paragraphs) + "</p:txBody>");
    return made;
}

QByteArray Table::border(const Cell &cell, Side side, const QByteArray &line) const
{
    const QRect grid = gridRect(cell);
    const int64_t left = m_x[size_t(grid.left())], right = m_x[size_t(grid.right()) + 1];
    const int64_t top = m_y[size_t(grid.top())], bottom = m_y[size_t(grid.bottom()) + 1];
    QByteArray where;
    // Upright lines have no width and level ones no height. The far sides use the span's last
    // line, so a merged cell has its border around the whole.
    if (side == Left || side == Right)
        where = place(side == Left ? left : right, top, 0, bottom - top, "line");
    else
        where = place(left, side == Top ? top : bottom, right - left, 0, "line");
    return plainShape(where + line, {});
}

QByteArray Table::shapes()
{
    QByteArray cells, lines;
    for (const Cell &cell : m_cells) {
        cells += cellShape(cell);
        const PartStyle look = styleOf(cell);
        for (const Side side : { Left, Top, Right, Bottom }) {
            const QByteArray &line = look.lines[side];
            // Neighbours share a line; the later cell has the last word, as it is painted above.
            if (!line.isEmpty() && !line.contains("noFill"))
                lines += border(cell, side, line);
        }
    }
    // The lines come after all cells, or the fill of a neighbour would cover half of them.
    return plainTree(cells + lines);
}

}

QByteArray tableAsShapes(xml::Reader &reader, const opc::Package *package, int64_t height)
{
    return Table(reader, package, height).shapes();
}

}
