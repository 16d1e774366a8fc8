// Tables: their grid, their style and their cells.
#include "vyn/io/compare/comparers.h"

#include "core/drawing/effect.h"
#include "core/markup/dml.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"
#include "vyn/tables/model/table_graphic.h"

using namespace objtable;

namespace {

/// A look that may be missing; one side alone is told by "has" and its name. Without `name` the look stands for itself.
template <class Value> KCmpDiffNode compareLook(const Value &first, const Value &second, const char *missing, const char *name = nullptr)
{
    if (first.isNull() || second.isNull())
        return compareBool(!first.isNull(), !second.isNull(), QLatin1String(missing));
    const KCmpDiffNode look = KCmpValue<Value> { first, second }.compare();
    // Borders pass a name, since several of them are compared for one cell and each result has to
    // say which side it belongs to.
    if (!name)
        return look;
    KCmpDiffNode node(QString::fromLatin1(name));
    node.addIfDiffers(look);
    return node;
}

// An index of 0 stands for no reference. With 0 against 2 only the presence is told, as in
// hasfillRef; with 1 against 2 the references are compared and the result is renamed, because one
// comparison serves fills and borders alike.
KCmpDiffNode compareReference(const drawing::StyleMatrixReference &first, const drawing::StyleMatrixReference &second, const QString &name)
{
    if (!first.index() || !second.index())
        return compareBool(first.index(), second.index(), QLatin1String("has") + name);
    KCmpDiffNode node = KCmpStyleReference { first, second }.compare();
    node.name = name;
    return node;
}

/// The relief of cells, as it stands in files.
KCmpDiffNode compareCell3D(const QByteArray &first, const QByteArray &second)
{
    // Equal bytes need no parsing, and this also settles the case of two sides without relief,
    // whose bytes are both empty.
    if (first == second)
        return {};
    // A reader made inside the call lets the same markup be read twice, once as a shape and once
    // as a scene. If no root can be read, the result is a default-made value of whatever type
    // `how` returns, so a side with empty bytes can still be compared.
    const auto read = [](const QByteArray &markup, auto how) {
        xml::Reader reader(markup);
        dml::ReadContext c { reader };
        return reader.readRoot() ? how(c) : decltype(how(c))();
    };
    const drawing::Shape3D one = read(first, dml::readShape3D), other = read(second, dml::readShape3D);
    const drawing::Scene3D light = read(first, dml::readScene3D), otherLight = read(second, dml::readScene3D);
    const drawing::Bevel edge = one.topBevel(), otherEdge = other.topBevel();
    KCmpDiffNode node(QStringLiteral("cell3D")), bevel(QStringLiteral("bevel")), lights(QStringLiteral("lightRig"));
    node.addIfDiffers(compareInt(one.presetMaterialType(), other.presetMaterialType(), QStringLiteral("presetMaterialType")));
    bevel.addIfDiffers(compareInt(edge.preset, otherEdge.preset, QStringLiteral("bevelPresetType")));
    bevel.addIfDiffers(compareDouble(edge.height, otherEdge.height, QStringLiteral("h")));
    bevel.addIfDiffers(compareDouble(edge.width, otherEdge.width, QStringLiteral("w")));
    lights.addIfDiffers(compareInt(light.lightDirection(), otherLight.lightDirection(), QStringLiteral("direction")));
    lights.addIfDiffers(compareInt(light.lightType(), otherLight.lightType(), QStringLiteral("lightRigType")));
    lights.addIfDiffers(compareBool(light.hasLightRotation(), otherLight.hasLightRotation(), QStringLiteral("rotation")));
    node.addIfDiffers(bevel);
    node.addIfDiffers(lights);
    return node;
}

// The relief is kept as raw bytes with atom 0 of the cell. A cell without that part yields empty
// bytes, which compareCell3D takes as default settings.
QByteArray cell3DOf(CellModel &cell)
{
    const zav::RawParts::Part *kept = cell.getAtom(0)->rawParts().find(QStringLiteral("cell3D"), QStringLiteral("cell3D"));
    return kept ? kept->bytes->read() : QByteArray();
}

// --------------------------------------------------------------------------------------------------------------- styles

constexpr struct {
    TableStyle::Part part;
    const char *name;
} kParts[] = { { TableStyle::Band1H, "band1H" }, { TableStyle::Band2H, "band2H" }, { TableStyle::Band1V, "band1V" }, { TableStyle::Band2V, "band2V" },
    { TableStyle::FirstRow, "firstRow" }, { TableStyle::FirstCol, "firstCol" }, { TableStyle::LastRow, "lastRow" }, { TableStyle::LastCol, "lastCol" },
    { TableStyle::NeCell, "neCell" }, { TableStyle::NwCell, "nwCell" }, { TableStyle::SeCell, "seCell" }, { TableStyle::SwCell, "swCell" },
    { TableStyle::WholeTable, "wholeTable" } };

// Two of them are misspelt for good: scripts look for them.
constexpr struct {
    TablePartStyle::Side side;
    const char *name, *missing, *reference;
} kSides[] = { { TablePartStyle::Left, "leftBorder", "hasleftBorder", "leftBorderRef" }, { TablePartStyle::Right, "rightBorder", "hasrightBorder", "rightBorderRef" },
    { TablePartStyle::Top, "topBorder", "hastopBorder", "topBorderRef" }, { TablePartStyle::Bottom, "bottomBorder", "hasbottomBorder", "bottomBorderRef" },
    { TablePartStyle::FallingDiagonal, "tL2BRorder", "hastL2BRorder", "tL2BRBorderRef" },
    { TablePartStyle::RisingDiagonal, "tR2BBorder", "hastR2BBorder", "tR2BLBorderRef" },
    { TablePartStyle::InsideH, "insideHBorder", "hasinsideHBorder", "insideHBorderRef" },
    { TablePartStyle::InsideV, "insideVBorder", "hasinsideVBorder", "insideVBorderRef" } };

KCmpDiffNode compareFonts(const TablePartStyle &first, const TablePartStyle &second)
{
    // The order has to match the indexes of TablePartStyle::fonts, as the loop pairs them by
    // position. compareFontIds turns the numbers into names, which needs a living FontNamesScope.
    constexpr const char *names[] = { "lationFont", "eastAsianFont", "complexScriptFont" };
    KCmpDiffNode fonts(QStringLiteral("fonts"));
    for (size_t i = 0; i < std::size(names); ++i)
        fonts.addIfDiffers(compareFontIds(first.fonts[i], second.fonts[i], QLatin1String(names[i])));
    return fonts;
}

KCmpDiffNode comparePartStyle(const TablePartStyle &first, const TablePartStyle &second, const char *name)
{
    KCmpDiffNode node(QString::fromLatin1(name)), cells(QStringLiteral("tableCellStyle")), text(QStringLiteral("tableTextStyle"));
    cells.addIfDiffers(compareLook(first.fill, second.fill, "hasFill"));
    for (const auto &side : kSides)
        cells.addIfDiffers(compareLook(first.lines[side.side].outline, second.lines[side.side].outline, side.missing, side.name));
    cells.addIfDiffers(compareReference(first.fillReference, second.fillReference, QStringLiteral("fillRef")));
    for (const auto &side : kSides)
        cells.addIfDiffers(compareReference(first.lines[side.side].reference, second.lines[side.side].reference, QLatin1String(side.reference)));
    // Relief on one side only is told as hasCell3D. Without this test compareCell3D would read the
    // empty side as default settings and report single values instead.
    const bool hasRelief = !first.cell3D.isEmpty(), otherHasRelief = !second.cell3D.isEmpty();
    cells.addIfDiffers(hasRelief == otherHasRelief ? compareCell3D(first.cell3D, second.cell3D)
                                                   : compareBool(hasRelief, otherHasRelief, QStringLiteral("hasCell3D")));
    // The setting is a number, not a flag: only values above zero count as on, so 0 and -1 would
    // compare as equal. The same holds for italic.
    text.addIfDiffers(compareBool(first.bold > 0, second.bold > 0, QStringLiteral("bold")));
    text.addIfDiffers(compareBool(first.italic > 0, second.italic > 0, QStringLiteral("italic")));
    text.addIfDiffers(compareFonts(first, second));
    text.addIfDiffers(KCmpColor { first.textColor, second.textColor }.compare());
    node.addIfDiffers(cells);
    node.addIfDiffers(text);
    return node;
}

KCmpDiffNode compareStyles(const TableStyle *first, const TableStyle *second)
{
    // Two tables without a style compare false with false; one style alone ends the comparison
    // with hasTableStyle, since the other side has no parts to set against it.
    if (!first || !second)
        return compareBool(first, second, QStringLiteral("hasTableStyle"));
    KCmpDiffNode node(QStringLiteral("tableStyle"));
    for (const auto &part : kParts) {
        // A part the style does not define is null. Only parts defined on both sides go deeper;
        // one alone is told by its presence, as in hasband1H.
        const TablePartStyle *one = first->part(part.part), *other = second->part(part.part);
        node.addIfDiffers(one && other ? comparePartStyle(*one, *other, part.name)
                                       : compareBool(one, other, QLatin1String("has") + QLatin1String(part.name)));
    }
    return node;
}

template <int Option> bool uses(TableGraphic &table) { return table.uses(KTableStyleOptions(Option)); }
QString styleId(TableGraphic &table) { return QString::fromLatin1(table.styleId()); }
// A table without a style gives an empty name, which keeps the row usable; the absence itself is
// told by compareStyles.
QString styleName(TableGraphic &table) { return table.style() ? table.style()->name : QString(); }

constexpr CmpRow<TableGraphic> kAttributes[] = {
    { "styleId", asText<&styleId> },
    { "stylename", asText<&styleName> },
    { "useFirstRow", asBool<&uses<UseFirstRow>> },
    { "useFirstCol", asBool<&uses<UseFirstCol>> },
    { "useLastRow", asBool<&uses<UseLastRow>> },
    { "useLastCol", asBool<&uses<UseLastCol>> },
    { "useBandRow", asBool<&uses<UseBandRow>> },
    { "useBandCol", asBool<&uses<UseBandCol>> },
    { "rightToLeft", asBool<&uses<RightToLeft>> },
};

// Has the form of a row function but compares three things at once, so it ignores its row, whose
// name in kProperties is empty. Background and effects are read from the table itself, apart from
// what its style brings.
KCmpDiffNode compareOwnLook(TableGraphic &first, TableGraphic &second, const CmpRow<TableGraphic> &)
{
    KCmpDiffNode all;
    all.addIfDiffers(compareLook(first.background(), second.background(), "hasBgFill", "backgroundFill"));
    all.addIfDiffers(compareLook(first.effects(), second.effects(), "hasEffectList"));
    all.addIfDiffers(compareStyles(first.style().get(), second.style().get()));
    return all;
}

constexpr CmpRow<TableGraphic> kProperties[] = { { "tablePropAttr", asGroup<kAttributes> }, { "", compareOwnLook } };

// ---------------------------------------------------------------------------------------------------------------- cells

using Frame = drawing::AbstractTextFrame;

constexpr CmpRow<Frame> kText[] = {
    { "anchorType", asInt<&Frame::textAnchorType> },
    { "anchorCenter", asBool<&Frame::textAnchorCenter> },
    { "horzOverflow", asInt<&Frame::horOverflow> },
    { "marginLeft", asReal<&Frame::textInsetLeft> },
    { "marginRight", asReal<&Frame::textInsetRight> },
    { "marginTop", asReal<&Frame::textInsetTop> },
    { "marginBottom", asReal<&Frame::textInsetBottom> },
    { "textDirection", asInt<&Frame::verticalType> },
};

constexpr struct {
    // The names match those in kSides for the same sides, odd spellings included, so the two
    // tables must stay in step.
    CellPart line;
    const char *name, *missing;
} kLines[] = { { LeftLine, "leftBorder", "hasleftBorder" }, { RightLine, "rightBorder", "hasrightBorder" }, { TopLine, "topBorder", "hastopBorder" },
    { BottomLine, "bottomBorder", "hasbottomBorder" }, { DownDiagonal, "tL2BRorder", "hastL2BRorder" }, { UpDiagonal, "tR2BBorder", "hastR2BBorder" } };

KCmpDiffNode compareCells(CellModel &first, CellModel &second)
{
    KCmpDiffNode cell(QStringLiteral("tableCell")), look(QStringLiteral("CellProp"));
    Frame *one = first.textFrame(), *other = second.textFrame();
    // The rows of kText read from the frame, so they are skipped unless both cells have one; a
    // frame on one side only is told further down as hasTextBox.
    if (one && other) {
        for (const CmpRow<Frame> &row : kText)
            look.addIfDiffers(row.compare(*one, *other, row));
    }
    look.addIfDiffers(compareLook(first.fill(), second.fill(), "hasFill"));
    for (const auto &line : kLines)
        look.addIfDiffers(compareLook(first.line(line.line), second.line(line.line), line.missing, line.name));
    look.addIfDiffers(compareCell3D(cell3DOf(first), cell3DOf(second)));
    cell.addIfDiffers(look);
    cell.addIfDiffers(one && other ? compareText(*one, *other) : compareBool(one, other, QStringLiteral("hasTextBox")));
    return cell;
}

KCmpDiffNode compareRow(TableGraphic &first, TableGraphic &second, int row)
{
    KCmpDiffNode node(QStringLiteral("tr"));
    // The column count of the first table serves for both, which holds only because
    // KCmpTableGraphic::compare returns early when the counts differ.
    for (int column = 0; column < first.getColCount(); ++column) {
        const KObjTableCellRange one = first.area(row, column), other = second.area(row, column);
        // The spans are the size of the area found for the slot, so an area of two rows and three
        // columns gives rowSpan 2 and gridSpan 3.
        node.addIfDiffers(compareInt(one.rowCount(), other.rowCount(), QStringLiteral("rowSpan")));
        node.addIfDiffers(compareInt(one.colCount(), other.colCount(), QStringLiteral("gridSpan")));
        node.addIfDiffers(compareCells(*first.slot(row, column), *second.slot(row, column)));
    }
    return node;
}

/// Where the lines inside of the grid lie.
KCmpDiffNode compareGrid(TableGraphic &first, TableGraphic &second, const CmpRow<TableGraphic> &)
{
    KCmpDiffNode all;
    // Positions are divided down from EMU to twips, so 914400 is compared as 1440. The second list
    // is indexed by the size of the first, which relies on equal counts of rows and columns.
    const auto add = [&all](const BordersPos &one, const BordersPos &other, const char *name) {
        // The outer borders are left out: with four borders i takes 1 and 2. The last one is told
        // by kGrid as width or height. Writing the bound as i + 1 keeps an empty list from
        // wrapping the unsigned size around.
        for (size_t i = 1; i + 1 < one.size(); ++i)
            all.addIfDiffers(compareDouble(one[i] / EmuPerTwip, other[i] / EmuPerTwip, QLatin1String(name)));
    };
    add(first.columnBorders(), second.columnBorders(), "column");
    add(first.rowBorders(), second.rowBorders(), "row");
    return all;
}

// Borders are positions, so the last one gives the whole extent. The list must not be empty.
double widthOf(TableGraphic &table) { return table.columnBorders().back(); }
double heightOf(TableGraphic &table) { return table.rowBorders().back(); }
constexpr CmpRow<TableGraphic> kGrid[] = { { "width", asInt<&widthOf> }, { "height", asInt<&heightOf> }, { "", compareGrid } };

}

KCmpDiffNode KCmpTableGraphic::compare() const
{
    TableGraphic &one = *first, &other = *second;
    KCmpDiffNode node(QStringLiteral("table"));
    node.addIfDiffers(compareInt(one.getRowCount(), other.getRowCount(), QStringLiteral("rowCount")));
    node.addIfDiffers(compareInt(one.getColCount(), other.getColCount(), QStringLiteral("columnCount")));
    // compareGrid and compareRow pair borders, rows and columns by index and take their bounds
    // from the first table. A table of 3 rows by 4 columns against one of 3 by 5 therefore ends
    // here with columnCount alone.
    if (node.differs)
        return node;
    node.addIfDiffers(compareRows(one, other, CmpRows<TableGraphic>(kGrid), QStringLiteral("tableGrid")));
    node.addIfDiffers(compareRows(one, other, CmpRows<TableGraphic>(kProperties), QStringLiteral("tableProperties")));
    for (int row = 0; row < one.getRowCount(); ++row)
        node.addIfDiffers(compareRow(one, other, row));
    return node;
}
