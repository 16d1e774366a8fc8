// Tables: their grid, texts and looks, each change undone and redone; saved and opened again. Argument: a folder.
const file = arguments[0] + "/tables.pptx";
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 12), shapes = slide.Shapes;
const frame = shapes.AddTable(3, 4, 50, 60, 400, 120), table = frame.Table;
same([frame.HasTable, shapes.AddShape(1, 0, 0, 9, 9).HasTable], "-1,0", "HasTable");
const text = (row, column) => table.Cell(row, column).Shape.TextFrame.TextRange.Text;
const grid = () => {
    const rows = [];
    for (let row = 1; row <= table.Rows.Count; ++row) {
        const cells = [];
        for (let column = 1; column <= table.Columns.Count; ++column)
            cells.push(text(row, column));
        rows.push(cells.join(" "));
    }
    return rows.join("|");
};
const widths = () => [1, 2, 3, 4].map(i => Math.round(table.Columns(i).Width)).join(" ");
for (let row = 1; row <= 3; ++row)
    for (let column = 1; column <= 4; ++column)
        table.Cell(row, column).Shape.TextFrame.TextRange.Text = "abc"[row - 1] + column;
const whole = "a1 a2 a3 a4|b1 b2 b3 b4|c1 c2 c3 c4";
same(grid(), whole, "texts");

// Changes of the grid: [what is done, the texts then]
const changes = [
    [() => table.Rows.Add(2), "a1 a2 a3 a4|   |b1 b2 b3 b4|c1 c2 c3 c4"],
    [() => table.Rows.Add(), whole + "|   "],
    [() => table.Columns.Add(1), " a1 a2 a3 a4| b1 b2 b3 b4| c1 c2 c3 c4"],
    [() => table.Columns.Add(), "a1 a2 a3 a4 |b1 b2 b3 b4 |c1 c2 c3 c4 "],
    [() => table.Rows(2).Delete(), "a1 a2 a3 a4|c1 c2 c3 c4"],
    [() => table.Columns(4).Delete(), "a1 a2 a3|b1 b2 b3|c1 c2 c3"],
    [() => table.Cell(2, 2).Split(2, 1), "a1 a2 a3 a4|b1 b2 b3 b4|b1  b3 b4|c1 c2 c3 c4"],
];
for (const [change, expected] of changes) {
    change();
    same(grid(), expected, "texts after " + change);
    deck.Undo();
    same(grid(), whole, "texts after undoing " + change);
}
table.Cell(1, 1).Merge(table.Cell(2, 2));
same([table.Cell(2, 2).Shape.Width, table.Rows(1).Cells.Count, table.Columns(1).Cells.Count], "200,3,2", "merged cell");
same(text(2, 1), text(1, 1), "text of a merged cell");
same([table.Cell(1, 1).Borders.HasInnerHorizontal, table.Rows(3).Cells.Borders.HasInnerVertical], "false,true", "lines inside");
same([7, 8].map(border => table.Cell(1, 1).Borders(border).Weight), [3, 4].map(border => table.Cell(1, 1).Borders(border).Weight), "lines to its neighbours");
deck.Undo();
table.Columns(2).Width = 160;
same([widths(), Math.round(frame.Width)], "100 160 100 100,460", "widths");
table.DistributeColumns();
same(widths(), "115 115 115 115", "widths shared out");
table.Rows(3).Height = 90;
same([table.Rows(3).Height, table.Cell(3, 1).Shape.Height], "90,90", "height");

// What doesn't exist or makes no sense
for (const wrong of [() => table.Cell(0, 1), () => table.Cell(4, 1), () => table.Cell(1, 5), () => table.Rows(4), () => table.Columns(0),
    () => table.Columns.Add(0), () => table.Rows.Add(9), () => table.Cell(1, 1).Merge(table.Cell(1, 1)), () => table.Cell(1, 1).Split(0, 2),
    () => table.Cell(1, 1).Split(26 - table.Rows.Count + 1, 1), () => table.ApplyStyle("{00000000-0000-0000-0000-000000000000}"), () => table.Cell(1, 1).Shape.Delete()])
    fails(wrong);

// Looks
const cell = table.Cell(2, 2), before = cell.Shape.Fill.ForeColor.RGB;
cell.Shape.Fill.ForeColor.RGB = 0x3366CC;
same([cell.Shape.Fill.ForeColor.RGB, table.Cell(2, 3).Shape.Fill.ForeColor.RGB], [0x3366CC, before], "fill");
deck.Undo();
same(cell.Shape.Fill.ForeColor.RGB, before, "fill after undoing");
deck.Redo();
// Cells of pale bands become the colour that was asked for, as between them
for (const color of [fill => fill.ForeColor.RGB = 0x00FFFF, fill => { fill.Solid(); fill.ForeColor.RGB = 0x00FFFF; }, fill => fill.ForeColor.ObjectThemeColor = 6]) {
    const banded = slide.Shapes.AddTable(3, 1), cells = [2, 3].map(row => banded.Table.Cell(row, 1).Shape.Fill);
    banded.Table.ApplyStyle("{3C2FFA5D-87B4-456A-9821-1D502468CF0F}"); // every other row translucent
    cells.forEach(color);
    same(cells.map(fill => [fill.Transparency, fill.ForeColor.Brightness]), [[0, 0], [0, 0]], "coloured cells of a banded table");
    banded.Delete();
}
const under = cell.Borders(3);
under.Weight = 4.5;
under.ForeColor.RGB = 0x0000FF;
under.DashStyle = 4;
const above = table.Cell(3, 2).Borders(1);
same([above.Visible, above.Weight, above.ForeColor.RGB, above.DashStyle], [-1, 4.5, 0x0000FF, 4], "line that two cells share");
under.Pattern = 5;
under.BackColor.RGB = 0x00FF00;
same([under.BackColor.RGB, under.Pattern], [0xFFFFFF, 5], "lines of cells are white between their dashes");
table.Rows(2).Cells.Borders(8).Visible = false;
same([1, 2, 3].map(row => table.Cell(row, 2).Borders(4).Visible), "-1,0,-1", "lines between columns");
for (const member of ["FirstRow", "LastRow", "FirstCol", "LastCol", "HorizBanding", "VertBanding"]) {
    const was = table[member];
    table[member] = !was;
    same(table[member], was ? 0 : -1, member);
    deck.Undo();
    same(table[member], was, member + " after undoing");
}
same([1, 2].map(i => table.Rows(1).Cells(i).Shape.TextFrame.TextRange.Text), [1, 2].map(i => table.Cell(1, i).Shape.TextFrame.TextRange.Text),
    "cells of a row, counted like all others");
table.LastRow = true;
table.ApplyStyle("{5940675A-B579-460E-94D1-54222C63F5DA}", true);
same([table.Style.Id, cell.Shape.Fill.ForeColor.RGB], ["{5940675A-B579-460E-94D1-54222C63F5DA}", 0x3366CC], "style that leaves cells their look");
table.ApplyStyle("{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}");
same(cell.Shape.Fill.ForeColor.RGB, before, "fill after a style");
table.Cell(1, 3).Shape.Fill.ForeColor.RGB = 0x112233;

frame.Fill.ForeColor.RGB = 0x445566;
same([1, 12].map(i => frame.GroupItems(i).Fill.ForeColor.RGB), [0x445566, 0x445566], "fill of all cells");
deck.Undo();
frame.Shadow.Visible = true;
same([frame.Shadow.Visible, frame.GroupItems.Count, frame.GroupItems(5).TextFrame.TextRange.Text], "-1,12,b1", "shadow and cells of the frame");

// Who works in some cells means these.
table.Cell(2, 1).Select();
frame.Fill.ForeColor.RGB = 0x00FF00;
frame.Line.Weight = 3;
same([frame.GroupItems(5).Fill.ForeColor.RGB, table.Cell(2, 1).Borders(2).Weight, table.Cell(1, 1).Borders(3).Weight], [0x00FF00, 3, 3], "looks of a selected cell");
same([table.Cell(2, 3).Shape.Fill.ForeColor.RGB, table.Cell(1, 1).Borders(1).Weight == 3], [before, false], "looks of the other cells");
deck.Undo();
deck.Undo();

// The grid follows its frame, and rows keep room for their text.
const heights = () => [1, 2, 3].map(i => Math.round(table.Rows(i).Height)).join(" ");
const size = [frame.Width, frame.Height].map(Math.round), rowsBefore = heights();
frame.Width = 230;
same([widths(), Math.round(frame.Height)], ["58 58 58 58", size[1]], "columns of a narrower frame");
frame.Width = 1;
same(widths(), "14 14 14 14", "columns of a frame that is too narrow");
deck.Undo();
deck.Undo();
frame.Height = 2 * size[1];
same(heights(), rowsBefore.split(" ").map(height => 2 * height).join(" "), "rows of a higher frame");
deck.Undo();
same([widths(), heights()], ["115 115 115 115", rowsBefore], "grid after undoing");

// Only what changed is laid out anew: rows must be as high as those of a copy, which never was before.
const page = deck.Slides.Add(2, 12), cells = page.Shapes.AddTable(4, 4, 20, 20, 400, 80).Table;
const textAt = (row, column) => cells.Cell(row, column).Shape.TextFrame.TextRange;
const rowsOf = table => { const all = []; for (let i = 1; i <= table.Rows.Count; ++i) all.push(table.Rows(i).Height.toFixed(1)); return all.join(" "); };
const undo = () => deck.Undo();
for (const change of [() => textAt(1, 1).Text = "a few words that need several lines", () => textAt(2, 3).Text = "short", () => textAt(2, 3).Font.Size = 40,
    () => textAt(1, 1).Font.Bold = true, () => cells.Columns(1).Width = 60, () => cells.Cell(2, 2).Merge(cells.Cell(3, 2)),
    () => textAt(2, 2).Text = "one two three four five six seven eight nine ten", () => cells.FirstRow = false, undo, () => cells.Rows(1).Delete(), undo,
    () => cells.Cell(1, 1).Shape.TextFrame.MarginTop = 30, () => cells.Rows(2).Height = 90, () => textAt(1, 1).Text = "", undo, undo, undo,
    () => cells.Columns.Add(1), () => cells.ApplyStyle("{5940675A-B579-460E-94D1-54222C63F5DA}")]) {
    change();
    same(rowsOf(cells), rowsOf(page.Duplicate().Shapes(1).Table), "heights after " + change);
    undo();
}

const tiled = cells.Cell(4, 4).Shape.Fill;
tiled.PresetTextured(3);
tiled.TextureHorizontalScale = 2.5;
same(tiled.TextureHorizontalScale, 2.5, "tiles larger than their picture");

deck.SaveAs(file);
deck.Close();
const copy = Application.Presentations.Open(file).Slides(1).Shapes(1).Table;
same([copy.Rows.Count, copy.Columns.Count, copy.Cell(3, 4).Shape.TextFrame.TextRange.Text, copy.Cell(1, 3).Shape.Fill.ForeColor.RGB, copy.LastRow],
    [3, 4, "c4", 0x112233, -1], "table of the saved file");
Application.Presentations(1).Close();

// Text for a table goes into the cells that are selected.
const shown = Application.Presentations.Add().Slides.Add(1, 12).Shapes, picked = shown.AddTable(2, 2);
picked.Table.Cell(1, 1).Select();
same(Application.ActiveWindow.Selection.CellRange.Count, 1, "selected cells");
shown.Range([picked.Name]).TextFrame.TextRange.Text = "q";
same([1, 2].map(column => picked.Table.Cell(1, column).Shape.TextFrame.TextRange.Text), "q,", "text for selected cells");

// Boxes of the ribbon do for scripts what they do for people.
for (const isOn of [true, false]) {
    runCommand("TableStyleOption5");
    same(Boolean(picked.Table.LastCol), isOn, "the last column stands out");
}

// What comes new can be read in old decks, too: they have pale first accents, and dark pages in designs for light ones.
const old = Application.Presentations.Add(0).Slides.Add(1, 12);
old.ThemeColorScheme.Colors(5).RGB = 0xE3E0BB;
same(old.Shapes.AddTable(2, 2).Table.Style.Name, "Medium Style 2 - Accent 2", "style of a table where the first accent is pale");
old.FollowMasterBackground = false;
old.Background.Fill.Solid();
old.Background.Fill.ForeColor.RGB = 0x703010;
same(old.Shapes.AddChart2(-1, 51).Chart.ChartTitle.Font.Color, 0xFFFFFF, "letters of a chart on a dark page");
const opening = Application.Presentations.Add(0).Slides.Add(1, 1).Shapes, heading = opening.Title;
heading.Top = 200;
heading.Height = 100;
for (const made of [opening.AddTable(3, 3), opening.AddChart2(-1, 51)])
    same(made.Top >= heading.Top + heading.Height - 1, true, "below a title in the middle: " + made.Name);

// Slides as small as labels: thinner lines and lower rows, also in tables that are made there.
const label = Application.Presentations.Add(0), labelled = label.Slides.Add(1, 12).Shapes, resized = labelled.AddTable(3, 3);
const seen = made => [made.Table.Cell(1, 1).Borders(3).Weight, made.Table.Rows(1).Height, made.Table.Cell(1, 1).Shape.TextFrame.MarginTop].map(length => Math.round(length * 10) / 10);
const usual = seen(resized);
label.PageSetup.SetSlideDimensions(240, 135, 0);
const fresh = seen(labelled.AddTable(3, 3));
same(seen(resized), usual.map(length => Math.round(length * 10 / 4) / 10), "a table that became as small as a label");
same(fresh, seen(resized), "a new table on a label");
