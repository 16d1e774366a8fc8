/*
 * Exercises tables on a slide end to end: building, merging, splitting, pasting, styling,
 * right-to-left text, layout, undo and reading damaged markup. A fixture owns a presentation with
 * one slide and one rectangle shape that holds the table; tests fill it with single letters, edit
 * it through free functions such as mergeCells or pasteCells, and compare a text picture of the
 * grid, border positions or the written markup. Where a test undoes something, the edit stands in
 * a TestStep block that has to end before Undo is called. The frame stays the same throughout a
 * test, while the table in it is replaced whenever make() runs again or read() loads markup, so
 * pointers to its cells and texts don't outlast those calls.
 */
#include "core/base/strings.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/markup/dml.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/tables/markup/table_markup.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_paste.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/styles/table_properties.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <gtest/gtest.h>

#include <random>

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

constexpr int Size = 1000000; // of a row or column, EMU

// Googletest builds a new fixture for each test, so no table, style option or undo step leaks from
// one test into the next.
class Tables : public testing::Test {
protected:
    // The slide comes from the member initializers, which run before this body. The new graphic is
    // handed to the frame and has no cells until make() or read() gives it some.
    Tables()
    {
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(
            slide->getShapeTree()->createDynamicShapeFactory());
        frame = factory->createNormalShape(drawing::ShapeRect, false);
        table = adopt<TableGraphic>(frame, new TableGraphic);
    }
    /// Cells hold "a", "b" .., row by row.
    void make(int rows, int columns)
    {
        // A table that already has cells is thrown out and replaced, so a test may call make()
        // again and again and starts each time without old merges, fills, styles or options. The
        // first call finds no children and uses the graphic of the constructor.
        if (table->getChildCount()) {
            frame->removeChild(table);
            table = adopt<TableGraphic>(frame, new TableGraphic);
        }
        // Borders start out evenly spaced: make(2, 3) gives a table of 3,000,000 by 2,000,000 EMU.
        // Expected borders in the tests are reckoned from this.
        table->initialize(rows, columns, QSize(columns * Size, rows * Size));
        char16_t letter = u'a';
        // The comma makes the insertion and the step to the next letter one loop body. A 3 by 3
        // table thus reads "abc|def|ghi|" in grid().
        for (CellModel *cell : table->cellsIn(table->wholeRange()))
            cell->textFrame()->ensureTextStream()->InsertTextEx(0, 0, &letter, 1, nullptr, 0), ++letter;
    }
    /// One letter for each place, the same for all places of a merged cell: the first of its text, or a dot.
    QString grid() const
    {
        // A row ends with a bar, so 2 by 2 cells give "ab|cd|", and with the upper two merged
        // "aa|cd|". A dot stands for an empty text, which is how new cells show up in the expected
        // strings.
        QString lines;
        for (int row = 0; row < table->getRowCount(); ++row) {
            for (int column = 0; column < table->getColCount(); ++column) {
                const QString text = textOf(row, column);
                lines += text.isEmpty() ? QLatin1Char('.') : text[0];
            }
            lines += QLatin1Char('|');
        }
        return lines;
    }
    // cellAt() leads from any place of a merged cell to the cell that holds the text, while slot()
    // gives the place itself, which has no text frame when it is covered. That is why grid() can
    // ask for every place.
    QString textOf(int row, int column) const
    {
        AbstractTextStream *text = table->cellAt(row, column)->textFrame()->textstream();
        // The stream counts one closing mark at its end; cutting it off makes an untouched cell
        // give an empty string instead of one character. A frame without a stream counts as empty
        // too.
        return text ? toQString(text->GetTextContent(0)).left(text->GetLength() - 1) : QString();
    }
    // Replaces the table by the one that the markup describes. ASSERT_TRUE leaves only this helper
    // when the markup can't be parsed: the old table then stays in place and the test goes on with
    // it.
    void read(const QByteArray &markup, dml::ReadCache *cache = nullptr)
    {
        xml::Reader reader(markup);
        ASSERT_TRUE(reader.readRoot());
        dml::ReadContext context { reader };
        context.cache = cache;
        // The old table leaves the frame before the new one is read into it, and the member is
        // fetched from the frame afterwards, because the former pointer no longer stands for what
        // the frame shows.
        frame->removeChild(table);
        readTable(context, frame);
        table = static_cast<TableGraphic *>(frame->getGraphicData());
    }
    /// Each cell is a rectangle with one text in its first place.
    void expectWholeCells() const
    {
        // After merging {0, 2, 0, 1}, for example, slot(0, 0) must have a text frame and slot(1,
        // 0) none, and the last place must report the same area as the first. A failed check ends
        // this helper only, not the test that called it.
        for (int row = 0; row < table->getRowCount(); ++row) {
            for (int column = 0; column < table->getColCount(); ++column) {
                const Range area = table->area(row, column);
                const bool isFirst = area.firstRow == row && area.firstCol == column;
                ASSERT_EQ(bool(table->slot(row, column)->textFrame()), isFirst);
                ASSERT_EQ(table->area(area.endRow - 1, area.endCol - 1), area);
            }
        }
    }
    // Changes the theme alone and leaves the table untouched, so tests can see whether the layout
    // notices that the same words now need more room.
    void setWideFont()
    {
        drawing::FontCollection wide;
        wide.setLatinFont(drawing::FontCollection::Font(QStringLiteral("DejaVu Sans Mono")));
        drawing::ThemeFontScheme fonts;
        fonts.setMinorFont(wide);
        setThemeParts(slide, { nullptr, &fonts });
    }
    // Writes the table as it is now. Tests use the bytes as a fingerprint: equal markup before a
    // step and after its undo means that nothing which gets saved was left behind.
    QByteArray markup() const
    {
        xml::Writer out;
        dml::WriteContext context { out };
        writeTable(context, frame);
        return out.finish();
    }

    /// A block of cells, each named by a letter, as grid() tells them.
    static CellBlock block(const QString &grid)
    {
        // Lines must be equally long, since the first one sets the number of columns for all, and
        // equal letters must form a rectangle. A grid without any letters has no first line to
        // ask.
        const QStringList lines = grid.split('|', Qt::SkipEmptyParts);
        CellBlock block { lines.size(), lines[0].size(), {} };
        const QString letters = lines.join(QString());
        for (int i = 0; i < letters.size(); ++i) {
            // Only the first occurrence of a letter makes a cell; the others are places that it
            // covers.
            if (letters.indexOf(letters[i]) != i)
                continue;
            const int last = letters.lastIndexOf(letters[i]);
            // First and last occurrence are the corners of the cell. In "xxy|xxz|uvz|" the letters
            // run xxyxxzuvz with 3 columns: x is found at 0 and 4, which gives rows 0 to 2 and
            // columns 0 to 2, ends not included; z at 5 and 8 gives rows 1 to 3 in column 2. The
            // letter is captured by value, as the function runs when the block is pasted and the
            // strings here are gone by then.
            block.cells.push_back({ { i / block.columns, last / block.columns + 1, i % block.columns, last % block.columns + 1 },
                [letter = letters[i].unicode()](CellModel *cell, bool) {
                    const char16_t text = letter;
                    cell->makeTextFrame()->ensureTextStream()->InsertTextEx(0, 0, &text, 1, nullptr, 0);
                } });
        }
        return block;
    }

    // Must stay above the slide, whose initializer already calls it. Members are built in this
    // order and destroyed in reverse, so the presentation goes last.
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    drawing::AbstractShape *frame;
    // The table of the moment; make() and read() set it anew.
    TableGraphic *table;
};

}

// A square picture in a cell of 1 by 1 needs no margin. In the cell of 4 by 1 it takes one of four
// widths, which leaves 3 / 4 to share: 0.375 at the left and as much at the right. Nothing is cut
// from the picture at the top in either case.
TEST_F(Tables, SignsStayWholeInWideCells)
{
    make(2, 2);
    setColsWidth(table, 1, 2, 4 * Size);
    QImage square(100, 100, QImage::Format_RGB32);
    square.fill(Qt::red);
    drawing::BlipAtomPtr atom;
    ASSERT_EQ(S_OK, drawing::pictureStoreOf(frame)->createFromImage(BlipPng, square, atom.put()));
    for (const int column : { 0, 1 }) {
        changeAll(*cellFormats(table, { 0, 1, column, column + 1 }), FormatReach::AsSelected, [&](FormatItem &cell) {
            drawing::Fill sign(drawing::FillPicture);
            sign.setStretched(true);
            sign.setBlip(drawing::Blip(atom.get()));
            drawing::fitInto(cell, sign);
            EXPECT_NEAR(0, sign.sourceRectangle().top, 0.01);
            EXPECT_NEAR(column ? 0.375 : 0, sign.stretchRectangle().left, 0.01);
        });
    }
}

TEST_F(Tables, PicturesKeepTheirProportionsWhenCellsChange)
{
    make(2, 3);
    QImage flag(150, 100, QImage::Format_RGB32);
    flag.fill(Qt::red);
    drawing::BlipAtomPtr atom;
    ASSERT_EQ(S_OK, drawing::pictureStoreOf(frame)->createFromImage(BlipPng, flag, atom.put()));
    drawing::Fill picture(drawing::FillPicture);
    picture.setStretched(true);
    picture.setBlip(drawing::Blip(atom.get()));
    {
        // Two cells get the same picture: the one in column 1 fills its cell regardless of
        // proportions, the one in column 0 is fitted for a cell of 3 by 1. Edits must refit the
        // second and leave the first as it is.
        TestStep step(p);
        setColsWidth(table, 0, 2, 3 * Size);
        table->slot(0, 1)->setFill(picture); // stretched by hand
        drawing::fitIntoCell(picture, QSizeF(3, 1) * Size);
        table->slot(0, 0)->setFill(picture);
    }
    // Works out the proportions at which the whole picture would appear, from the part of the cell
    // it covers and the part of it that is shown. A 3 by 1 cell with a quarter cut from top and
    // bottom gives 3 / (1 / 0.5) = 1.5; with nothing cut but margins of a quarter at left and
    // right it gives 3 * 0.5 / 1 = 1.5 as well.
    const auto ratio = [this](int column) {
        const CellModel *cell = table->slot(0, column);
        const drawing::RelativeRectangle cut = cell->fill().sourceRectangle(), edge = cell->fill().stretchRectangle();
        const QSizeF size = table->sizeOf(cell);
        return size.width() * (1 - edge.left - edge.right) / (1 - cut.left - cut.right) / (size.height() * (1 - edge.top - edge.bottom) / (1 - cut.top - cut.bottom));
    };
    // Taken before the changes, so that it still has the picture fitted for 3 by 1 when its cells
    // are pasted at the end.
    const auto other = ObjectRef<drawing::AbstractShape>::adopt(frame->cloneShape());
    const std::function<void()> changes[] = {
        [this] { setVertBorderPos(table, 1, Size, false); },
        [this] { scaleTable(table, QSizeF(7, 5) * Size); },
        [this] { insertColumns(table, { 0, 1, 0, 1 }, TableSide::After); },
        [this] { mergeCells(table, { 0, 2, 0, 1 }); },
    };
    // The changes build on each other: each is undone and then redone, and the first check of the
    // next round also tells whether Redo brought the proportions back.
    for (const auto &change : changes) {
        ASSERT_NEAR(1.5, ratio(0), 0.02);
        {
            TestStep step(p);
            change();
        }
        EXPECT_NEAR(1.5, ratio(0), 0.02);
        // Counted from the end because one of the changes inserts a column after the first: the
        // stretched picture sits in column 1 of 3 before that and in column 2 of 4 afterwards.
        const drawing::Fill stretched = table->slot(0, table->getColCount() - 2)->fill();
        EXPECT_TRUE(stretched.sourceRectangle().isNull() && stretched.stretchRectangle().isNull());
        p.tool->Undo(0, 1);
        // Undo changes the model; the layout is brought up to date before ratio() measures the
        // cell.
        table->ensureLayout();
        EXPECT_NEAR(1.5, ratio(0), 0.02);
        p.tool->Redo(0, 1);
        table->ensureLayout();
    }
    {
        TestStep step(p);
        pasteCells(table, { 0, 1, 0, 1 }, cellsOf(static_cast<TableGraphic *>(other->getGraphicData())));
    }
    EXPECT_NEAR(1.5, ratio(0), 0.02);
}

TEST_F(Tables, growAndShrinkAroundMergedCells)
{
    // b covers two rows, d and e are one cell.
    const auto start = [this] {
        // After both merges the letters read "abc|dbf|ggi|": e has gone under b, and h under g.
        make(3, 3);
        mergeCells(table, { 0, 2, 1, 2 });
        mergeCells(table, { 2, 3, 0, 2 });
    };
    start();
    ASSERT_EQ(grid(), "abc|dbf|ggi|");
    insertRows(table, { 1, 2, 0, 3 }, TableSide::Before);
    EXPECT_EQ(grid(), "abc|.b.|dbf|ggi|") << "a new row inside of a cell widens it";
    insertRows(table, { 3, 4, 0, 3 }, TableSide::After);
    EXPECT_EQ(grid(), "abc|.b.|dbf|ggi|...|");
    EXPECT_EQ(table->area(4, 0), (Range { 4, 5, 0, 2 })) << "the new row is merged like the one above";
    // The row with the first place of b goes, and its text has to move to the first place that is
    // left.
    deleteRows(table, 0, 2);
    EXPECT_EQ(grid(), "dbf|ggi|...|") << "a text stays while a part of its cell does";
    deleteColumns(table, 0, 1);
    EXPECT_EQ(grid(), "bf|gi|..|");
    // Five rows less two are three, each still of its first height.
    EXPECT_EQ(table->rowBorders().back(), 3 * Size);
}

// The merged cell covers two places, and the first of them is deleted. The line at the deleted
// edge goes with it, the top one for rows and the left one for columns; the other three must be
// found on the place that remains.
TEST_F(Tables, mergedCellsKeepTheirLinesWhileAPartOfThemStays)
{
    drawing::Outline pen;
    pen.setFill(drawing::Fill(drawing::Color(drawing::Color::Accent2)));
    for (const bool rows : { true, false }) {
        for (const CellPart side : { LeftLine, TopLine, RightLine, BottomLine }) {
            make(3, 3);
            mergeCells(table, rows ? Range { 1, 3, 2, 3 } : Range { 2, 3, 1, 3 });
            // Files say it of the first place alone.
            table->cellAt(2, 2)->setLine(side, pen);
            // Row or column 1 holds the first place of the merged cell, the one that carries its
            // formats. The cell is then a single place at (1, 2) or (2, 1).
            rows ? deleteRows(table, 1, 2) : deleteColumns(table, 1, 2);
            const int row = rows ? 1 : 2, column = rows ? 2 : 1;
            EXPECT_EQ(side != (rows ? TopLine : LeftLine), table->cellAt(row, column)->line(side) == pen) << rows << side;
        }
    }
}

TEST_F(Tables, mergedCellsHaveOneLook)
{
    const drawing::Fill red(drawing::Color::fromRgb(0xFF0000));
    drawing::Outline pen;
    pen.setFill(red);
    for (const bool rows : { true, false }) {
        make(2, 2);
        mergeCells(table, rows ? Range { 0, 2, 0, 1 } : Range { 0, 1, 0, 2 });
        table->cellAt(0, 0)->setFill(red);
        // The row or column beside the insertion is a covered place of the merged cell, yet the
        // new cell must be red: the look is taken from the cell as a whole and not from the place
        // next to it.
        rows ? insertRows(table, { 1, 2, 0, 2 }, TableSide::After) : insertColumns(table, { 0, 2, 1, 2 }, TableSide::After);
        EXPECT_EQ((rows ? table->cellAt(2, 0) : table->cellAt(0, 2))->fill(), red) << "what comes beside it looks like it";
    }
    // A line that a new row took over is gone from the cells below it, also when those above become one.
    make(2, 2);
    drawAcross(table, 0, { 0, 1, 0, 2 }, pen);
    insertRows(table, { 0, 1, 0, 2 }, TableSide::Before);
    mergeCells(table, { 0, 1, 0, 2 });
    EXPECT_EQ(table->slot(0, 0)->line(TopLine), pen);
    for (const int column : { 0, 1 })
        EXPECT_FALSE(table->slot(1, column)->hasLine(TopLine)) << column;
    // A frame stays closed without its first or last cells.
    for (const int gone : { 1, 2 }) {
        make(1, 5);
        drawDown(table, 1, { 0, 1, 0, 5 }, pen);
        drawDown(table, 3, { 0, 1, 0, 5 }, pen);
        deleteColumns(table, gone, gone + 1);
        for (const int line : { 1, 2 }) {
            EXPECT_EQ(table->slot(0, line - 1)->line(RightLine), pen) << gone << line;
            EXPECT_EQ(table->slot(0, line)->line(LeftLine), pen) << gone << line;
        }
    }
    // Behind a thick line, files say what the style does: some programs repeat the thick one there.
    make(1, 3);
    applyStyle(table, TableStyleManager::find(TableStyleManager::Default));
    drawDown(table, 1, { 0, 1, 0, 3 }, pen);
    // The table goes through its own markup here. The cell right of the thick line comes back with
    // a right line of its own that isn't the pen, and its neighbour without any left line.
    read(markup());
    EXPECT_EQ(table->slot(0, 1)->line(LeftLine), pen);
    EXPECT_TRUE(table->slot(0, 1)->hasLine(RightLine));
    EXPECT_NE(table->slot(0, 1)->line(RightLine), pen);
    EXPECT_FALSE(table->slot(0, 2)->hasLine(LeftLine));
    make(2, 2);
    mergeCells(table, { 0, 1, 0, 2 });
    drawDown(table, 2, { 0, 1, 0, 2 }, pen);
    applyStyle(table, TableStyleManager::find(TableStyleManager::Default));
    LineProp line;
    bool fromStyle = false;
    // Asks at column 1, which the merged cell covers. A pen left over on that place would answer
    // before the style does, so fromStyle shows that applyStyle() has cleared covered places as
    // well.
    TableProperties(table).line(RightLine, 0, 1, line, &fromStyle);
    EXPECT_TRUE(fromStyle);
}

// The bevel and the headers must survive reading and writing, and the fill has to be written
// between them, as the schema fixes the order of these elements.
TEST_F(Tables, formatsOfCellsComeInTheOrderOfTheSchema)
{
    read("<a:tbl xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:tblGrid><a:gridCol w=\"9\"/></a:tblGrid><a:tr h=\"9\"><a:tc>"
         "<a:tcPr><a:cell3D><a:bevel/></a:cell3D><a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill><a:headers/></a:tcPr></a:tc></a:tr></a:tbl>");
    const QByteArray saved = markup();
    // indexOf() gives -1 for what is missing, which would pass as smaller than any other position;
    // so the first element must be known to be there before the order is compared.
    EXPECT_GT(saved.indexOf("<a:cell3D"), 0);
    EXPECT_LT(saved.indexOf("<a:cell3D"), saved.indexOf("<a:solidFill"));
    EXPECT_LT(saved.indexOf("<a:solidFill"), saved.indexOf("<a:headers"));
}

// The left and top line of a single cell belong to the edge of the table. After the split into 2
// by 2, the lower left cell has only the left one and the upper right cell only the top one;
// neither line is repeated on the new inner edges.
TEST_F(Tables, anOuterLineStaysOutsideWhenItsCellIsSplit)
{
    drawing::Outline pen;
    pen.setFill(drawing::Fill(drawing::Color(drawing::Color::Accent2)));
    make(1, 1);
    for (const CellPart side : { LeftLine, TopLine })
        table->slot(0, 0)->setLine(side, pen);
    splitCellsUxV(table, table->wholeRange(), 2, 2);
    EXPECT_TRUE(table->slot(1, 0)->hasLine(LeftLine) && table->slot(0, 1)->hasLine(TopLine));
    EXPECT_FALSE(table->slot(1, 0)->hasLine(TopLine) || table->slot(0, 1)->hasLine(LeftLine));
}

TEST_F(Tables, mergeTextsAndSplitAgain)
{
    make(2, 2);
    // Merging needs more than one cell, and a range that doesn't cut any merged cell in two.
    EXPECT_TRUE(canMergeCells(table, { 0, 2, 0, 1 }));
    EXPECT_FALSE(canMergeCells(table, { 0, 1, 0, 1 }));
    mergeCells(table, { 0, 2, 0, 1 });
    // The texts are joined as paragraphs, from top to bottom.
    EXPECT_EQ(textOf(0, 0), "a\rc");
    EXPECT_FALSE(canMergeCells(table, { 0, 1, 0, 2 })) << "would cut through the merged cell";

    // The numbers are rows, then columns. The result is the range that the pieces take up, here
    // columns 1 and 2 where there was only column 1.
    EXPECT_EQ(splitCellsUxV(table, { 0, 1, 1, 2 }, 1, 2), (Range { 0, 1, 1, 3 }));
    EXPECT_EQ(grid(), "ab.|add|") << "the cell below now covers both new columns";
    // The cell already spans two rows, so the split uses the line between them and the table gets
    // no third row.
    splitCellsUxV(table, { 0, 2, 0, 1 }, 2, 1);
    EXPECT_EQ(grid(), "ab.|.dd|") << "along the line that is there already";
    mergeCells(table, table->wholeRange());
    EXPECT_EQ(table->wholeRange(), (Range { 0, 1, 0, 1 })) << "lines that nobody sees are gone";
    EXPECT_EQ(table->rowBorders().back(), 2 * Size);
    // An even share of 2,000,000 EMU would be 100,000 for each of 20 columns, less than the
    // 182,880 that a column must have at least.
    splitCellsUxV(table, table->wholeRange(), 1, 20);
    EXPECT_GE(table->columnBorders()[1], 2 * 91440) << "no column is too narrow for a letter";
    make(1, 2);
    table->setRowBorders({ 0, 0 });
    splitCellsUxV(table, { 0, 1, 0, 1 }, 3, 1);
    EXPECT_EQ(table->getRowCount(), 3) << "also while nobody knows how high the row is";
    make(1, 1);
    // The layout knows one row, three times as high as the model says. After the insertion it no
    // longer matches the number of rows, so the split has to halve the stored height: the second
    // row runs from Size to 2 * Size and is cut at 3 * Size / 2.
    table->setLayout({ 0, int(3 * Size / EmuPerTwip) });
    insertRows(table, { 0, 1, 0, 1 }, TableSide::After);
    splitCellsUxV(table, { 1, 2, 0, 1 }, 2, 1);
    EXPECT_EQ(table->rowBorders(), (BordersPos { 0, Size, 3 * Size / 2, 2 * Size })) << "a row came since somebody saw the table";

    make(1, 2);
    table->setColumnBorders({ 0, 9 * Size, 10 * Size });
    // Columns of 9 to 1 squeezed into 100,000 EMU would fall below the least width, so both end at
    // 182,880 and the table stays wider than asked for.
    scaleTable(table, QSizeF(Size / 10, Size));
    EXPECT_EQ(table->columnBorders(), (BordersPos { 0, 2 * 91440, 4 * 91440 })) << "nothing but room for a letter is left";

    make(1, 2);
    // The second border is 2,200,000,000 wrapped around in 32 bits: the column is 100,000,000
    // wide, but the sum lies above 2,147,483,647. The split must go by the width of the column and
    // not by comparing the two borders.
    table->setColumnBorders({ 0, 2100000000, -2094967296 });
    splitCellsUxV(table, { 0, 1, 1, 2 }, 1, 4);
    EXPECT_EQ(table->getColCount(), 5) << "though the widths that a file says add up to more than a number holds";
}

TEST_F(Tables, linesAreDrawnAndErased)
{
    drawing::Outline pen;
    pen.setWidth(5);
    make(2, 3);
    // The flag says that the line runs across, and the position is measured from the top. Row 0 is
    // cut at a quarter of its height in columns 0 and 1, while c covers both parts and keeps its
    // bottom without a pen.
    drawLine(table, true, { 0, 1, 0, 2 }, Size / 4, pen);
    EXPECT_EQ(grid(), "abc|..c|def|") << "only the cells under the pen are cut";
    EXPECT_EQ(table->rowBorders(), (BordersPos { 0, Size / 4, Size, 2 * Size }));
    EXPECT_EQ(table->cellAt(0, 1)->line(BottomLine), pen);
    EXPECT_FALSE(table->cellAt(0, 2)->hasLine(BottomLine));
    drawLine(table, false, { 2, 3, 1, 2 }, 2 * Size, pen);
    EXPECT_EQ(grid(), "abc|..c|def|") << "along a line that is there";
    EXPECT_EQ(table->cellAt(2, 1)->line(RightLine), pen);

    // Joining the cells on both sides of the line leaves a row border that no cell shows, so the
    // border goes as well and the table has two rows again.
    eraseLine(table, true, 1, { 0, 1, 0, 3 });
    EXPECT_EQ(grid(), "abc|def|") << "and the way back";
    eraseLine(table, false, 1, { 1, 2, 0, 3 });
    EXPECT_EQ(grid(), "abc|ddf|");
    // The cell below is two columns wide and each of those above only one, so no pair forms a
    // rectangle. The line stays in the grid and gets the fill No, which hides it.
    eraseLine(table, true, 1, { 0, 2, 0, 2 });
    EXPECT_EQ(grid(), "abc|ddf|") << "cells that don't fit together stay apart";
    EXPECT_EQ(table->cellAt(0, 1)->line(BottomLine).fill(), drawing::Fill::No);
    eraseLine(table, false, 3, { 0, 2, 0, 3 });
    EXPECT_EQ(table->cellAt(1, 2)->line(RightLine).fill(), drawing::Fill::No);

    make(2, 3);
    mergeCells(table, { 0, 1, 0, 3 });
    drawAcross(table, 1, { 1, 2, 1, 2 }, pen);
    LineProp line;
    // The bottom of a merged cell is asked for place by place, since different cells lie below it.
    // The pen was drawn above the cell in column 1 only.
    TableProperties(table).line(BottomLine, 0, 0, line);
    EXPECT_NE(line.outline, pen) << "the merged cell has it only above the second one";
    TableProperties(table).line(BottomLine, 0, 1, line);
    EXPECT_EQ(line.outline, pen);
}

TEST_F(Tables, takeCellsFromElsewhere)
{
    // A single selected cell is just the corner where the block starts: the block goes in whole,
    // the table grows for it and a merged cell is split if it has to be. A larger selection is a
    // limit: the block is repeated until it is full, and what goes beyond is cut off. So "xy|"
    // over three columns reads "xyx". The last member is the range that pasteCells() reports as
    // filled.
    const struct {
        const char *source;
        Range merged, selected;
        const char *expected;
        Range filled;
    } cases[] = {
        { "x|", {}, { 0, 2, 0, 3 }, "xxx|xxx|ghi|", { 0, 2, 0, 3 } },
        { "xy|zw|", {}, { 2, 3, 2, 3 }, "abc.|def.|ghxy|..zw|", { 2, 4, 2, 4 } },
        { "xy|", {}, { 0, 3, 0, 3 }, "xyx|xyx|xyx|", { 0, 3, 0, 3 } },
        { "xy|zw|", { 0, 2, 0, 2 }, { 0, 1, 0, 1 }, "xyc|zwf|ghi|", { 0, 2, 0, 2 } },
        { "xx|yz|", {}, { 1, 2, 1, 2 }, "abc|dxx|gyz|", { 1, 3, 1, 3 } },
        { "xxy|", {}, { 0, 2, 2, 3 }, "abx|dex|ghi|", { 0, 2, 2, 3 } }, // what has no room is cut off
    };
    // Whoever mails a form back would hand on what nobody sees.
    make(3, 3);
    const auto borders = table->columnBorders();
    // Columns 1 and 2 are left with a width of one EMU each, and the text in the first of them
    // gets the smallest letters: words that are there but can't be seen.
    table->setColumnBorders({ borders[0], borders[1], borders[1] + 1, borders[1] + 2 });
    zav::KPropertyBagRef tiny(getDefaultTextPropTable());
    tiny.set(Chp::FontSize, TxMinFontSize);
    auto *words = dynamic_cast<KTextStreamBase *>(table->slot(0, 1)->makeTextFrame()->ensureTextStream());
    words->SetTextProp({ 0, words->GetLength() }, tiny.get(), TxMerge, 0, 0, nullptr);
    // With an empty list the tiny letters stay as they are. The second call names the cells
    // between the borders, and only then do the letters grow beyond 5 points and the column to at
    // least one point.
    showWords(table, { 0, 1, 0, 3 }, {});
    EXPECT_EQ(TxMinFontSize, txLargestLetter(words)) << "as the answers that teachers paste";
    showWords(table, { 0, 1, 0, 3 }, cellsBetween(table, { 0, 1, 0, 3 }));
    EXPECT_GT(txLargestLetter(words), 5 * TwipsPerPoint);
    EXPECT_GE(table->columnBorders()[2] - table->columnBorders()[1], EmuPerPoint);
    for (const auto &c : cases) {
        make(3, 3);
        if (!c.merged.isEmpty())
            mergeCells(table, c.merged);
        EXPECT_EQ(pasteCells(table, c.selected, block(c.source)), c.filled) << c.source;
        EXPECT_EQ(grid(), c.expected) << c.source;
    }
    // Of another table, and back again.
    const auto other = ObjectRef<drawing::AbstractShape>::adopt(frame->cloneShape());
    const QByteArray before = markup();
    {
        TestStep step(p);
        // Three by three cells starting at (1, 1) need a fourth row and column. Undo has to take
        // these away again, not only the texts.
        pasteCells(table, { 1, 2, 1, 2 }, cellsOf(static_cast<TableGraphic *>(other->getGraphicData())));
    }
    EXPECT_EQ(grid(), "abx.|dabx|gdex|.ghi|");
    p.tool->Undo(0, 1);
    EXPECT_EQ(markup(), before);

    // Colours come with the cells that somebody coloured; others leave those that are there.
    auto *source = static_cast<TableGraphic *>(other->getGraphicData());
    const drawing::Fill red(drawing::Color::fromQColor(Qt::red)), blue(drawing::Color::fromQColor(Qt::blue));
    table->slot(0, 1)->setFill(blue);
    // No cell of the source has a fill yet, so blue stays. As soon as one has, the colours of the
    // block count as a whole, and the paste below also clears the blue cell whose counterpart has
    // none.
    pasteCells(table, { 0, 1, 0, 1 }, cellsOf(source));
    EXPECT_EQ(blue, table->slot(0, 1)->fill());
    source->slot(0, 0)->setFill(red);
    pasteCells(table, { 0, 1, 0, 1 }, cellsOf(source));
    EXPECT_EQ(red, table->slot(0, 0)->fill());
    EXPECT_FALSE(table->slot(0, 1)->hasFill());

    drawing::Outline pen;
    pen.setWidth(5);
    CellBlock lined = block("xy|xz|");
    // The first cell of the block is x, which covers two rows. Its writer sets a line and no text,
    // and the line must be found at the bottom of the merged cell, not between its two rows.
    lined.cells[0].write = [&pen](CellModel *to, bool) { to->setLine(BottomLine, pen); };
    make(3, 3);
    pasteCells(table, { 0, 1, 0, 1 }, lined);
    EXPECT_EQ(table->area(0, 0), (Range { 0, 2, 0, 1 }));
    EXPECT_EQ(table->cellAt(0, 0)->line(BottomLine), pen);

    // New words look like those whose place they take.
    make(1, 1);
    auto *text = static_cast<KTextStreamBase *>(table->cellAt(0, 0)->textFrame()->textstream());
    // Marks the old letter with a size that must pass to the word replacing it, though the block
    // itself says nothing about sizes.
    zav::KPropertyBagRef large(getDefaultTextPropTable());
    large.set(Chp::FontSize, 900);
    text->SetTextProp({ 0, 1 }, large.get(), TxMerge, 0, 0, nullptr);
    pasteCells(table, { 0, 1, 0, 1 }, block("x"));
    EXPECT_EQ(900, text->data().spans.first().chp.value(Chp::FontSize));

    // Names and telephone numbers don't run as the words did whose place they take.
    for (const QString &words : { QStringLiteral("Tea"), QStringLiteral("0524 47 65 22") }) {
        for (const bool isEmptied : { false, true }) {
            make(1, 2);
            // The words are captured by value, because the writer outlives this call.
            // txFollowLetters() then sets the direction from the letters that were written, as for
            // typed text.
            const auto write = [](const QString &words) {
                return [words](CellModel *to, bool) {
                    AbstractTextStream *text = to->textFrame()->textstream();
                    text->InsertTextEx(0, 0, wstr(words), words.size(), nullptr, 0);
                    txFollowLetters(text, { 0, words.size() });
                };
            };
            const auto runsToLeft = [this] {
                zbase::tv_stdptr<KTextParaBase> line;
                table->cellAt(0, 0)->textFrame()->textstream()->GetCurTextPara(0, line.put(), nullptr);
                return txRunsToLeft(line.get());
            };
            CellBlock pasted = block("x");
            pasted.cells[0].write = write(QString::fromUtf8("شاي"));
            // Both columns get the Arabic word, so the neighbour still runs from right to left
            // when the first cell gets its new words. Digits have no direction of their own and
            // could easily keep the old one, also in a cell that was emptied before.
            for (const int column : { 0, 1 })
                pasteCells(table, { 0, 1, column, column + 1 }, pasted);
            EXPECT_TRUE(runsToLeft());
            if (isEmptied)
                clearTexts(table, { 0, 1, 0, 1 });
            pasted.cells[0].write = write(words);
            pasteCells(table, { 0, 1, 0, 1 }, pasted);
            EXPECT_FALSE(runsToLeft()) << words.toStdString() << isEmptied;
        }
    }

    // What lies beyond of a merged cell stays one.
    make(3, 3);
    // The paste hits only the first of three rows. The text of b is replaced there, and the two
    // rows below remain one empty cell instead of falling apart.
    mergeCells(table, { 0, 3, 1, 2 });
    pasteCells(table, { 0, 1, 0, 1 }, block("xy|"));
    EXPECT_EQ(grid(), "xyc|d.f|g.i|");
    EXPECT_EQ(table->area(2, 1), (Range { 1, 3, 1, 2 }));

    // The marked total stays the last row and column of a table that grows.
    for (const bool isRow : { true, false }) {
        make(4, 4);
        for (int i = 0; i < 4; ++i)
            table->slot(isRow ? 3 : i, isRow ? i : 3)->setFill(red);
        pasteCells(table, { 0, 1, 0, 1 }, isRow ? block("abcd|efgh|ijkl|mnop|qrst|uvwx|") : block("abcdef|ghijkl|mnopqr|stuvwx|"));
        for (int line = 0; line < 6; ++line)
            EXPECT_EQ(line == 5, table->slot(isRow ? line : 2, isRow ? 2 : line)->hasFill()) << isRow << line;
    }

    // A sum below turned names isn't one of them.
    make(2, 2);
    for (const int row : { 0, 1 })
        table->cellAt(row, 0)->textFrame()->setVerticalType(drawing::TextVerticalType::Turned270);
    // z spans both columns and so is no longer a narrow name like x above it. It drops the turned
    // direction that its place had, while x keeps it.
    pasteCells(table, { 0, 1, 0, 1 }, block("xy|zz|"));
    EXPECT_EQ(drawing::TextVerticalType::Turned270, table->cellAt(0, 0)->textFrame()->verticalType());
    EXPECT_EQ(drawing::TextVerticalType::Horizontal, table->cellAt(1, 0)->textFrame()->verticalType());
}

TEST_F(Tables, comeBackWithUndoAndFromFiles)
{
    make(4, 4);
    // The fixed seed lets a failure come again at the same step, and the printed i tells which one
    // it was.
    std::mt19937 random(7);
    // Gives 0 to end - 1, so end must be at least 1. The callers see to that: with 4 rows and a
    // first row of 2, the end becomes 3 plus 0 or 1, a range that is never empty and never leaves
    // the table.
    const auto number = [&random](int end) { return int(random() % unsigned(end)); };
    for (int i = 0; i < 200; ++i) {
        const QByteArray before = markup();
        {
            TestStep step(p);
            Range cells;
            cells.firstRow = number(table->getRowCount());
            cells.endRow = cells.firstRow + 1 + number(table->getRowCount() - cells.firstRow);
            cells.firstCol = number(table->getColCount());
            cells.endCol = cells.firstCol + 1 + number(table->getColCount() - cells.firstCol);
            switch (number(8)) {
            case 0:
                insertRows(table, cells, TableSide(number(2)));
                break;
            case 1:
                insertColumns(table, cells, TableSide(number(2)));
                break;
            case 2:
                // Deleting is skipped when the range covers every row, as a table needs at least
                // one. The same holds for columns below.
                if (cells.rowCount() < table->getRowCount())
                    deleteRows(table, cells.firstRow, cells.endRow);
                break;
            case 3:
                if (cells.colCount() < table->getColCount())
                    deleteColumns(table, cells.firstCol, cells.endCol);
                break;
            case 4:
                mergeCells(table, cells);
                break;
            case 5:
                // Splitting and pasting can add several lines at once, so they pause while the
                // table has 12 or more in either direction.
                if (table->getRowCount() < 12 && table->getColCount() < 12)
                    splitCellsUxV(table, cells, 1 + number(3), 1 + number(3));
                break;
            case 6:
                // moveBorderPart() returns false when it can't move a part of the line on its own;
                // then a whole column border is moved instead.
                if (!moveBorderPart(table, number(2), number(table->getColCount()), 0, number(5 * Size)))
                    setVertBorderPos(table, number(table->getColCount() + 1), number(5 * Size), number(2));
                break;
            case 7:
                if (table->getRowCount() < 12 && table->getColCount() < 12)
                    pasteCells(table, cells, block("xxy|xxz|uvz|"));
                break;
            }
        }
        const QByteArray after = markup();
        p.tool->Undo(0, 1);
        ASSERT_EQ(markup(), before) << i;
        p.tool->Redo(0, 1);
        ASSERT_EQ(markup(), after) << i;
        expectWholeCells();
        // The next round works on the table just read, so errors of reading and writing would add
        // up over the rounds instead of staying hidden.
        read(after);
        ASSERT_EQ(markup(), after) << i;
    }
}

TEST_F(Tables, pastedCellsThatLieOverEachOtherStayCells)
{
    make(1, 1);
    const auto nothing = [](CellModel *, bool) {};
    // The second cell takes rows 0 and 1 of column 2, the third all of row 1: both claim the place
    // (1, 2). The paste has to settle on one of them, so that each place belongs to exactly one
    // rectangle.
    pasteCells(table, { 0, 1, 0, 1 }, { 2, 3, { { { 0, 1, 0, 2 }, nothing }, { { 0, 2, 2, 3 }, nothing }, { { 1, 2, 0, 3 }, nothing } } });
    expectWholeCells();
}

TEST_F(Tables, damagedFilesMakeNoMonsters)
{
    // Repeats the same row and hides the member of the same name, which is why the checks below
    // write this->table.
    const auto table = [](int rows, int columns, const QByteArray &cells) {
        return "<a:tbl xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:tblGrid>"
            + QByteArray("<a:gridCol w=\"1\"/>").repeated(columns) + "</a:tblGrid>"
            + ("<a:tr h=\"1\">" + cells + "</a:tr>").repeated(rows) + "</a:tbl>";
    };
    // One cell claims far more places than there are, the other says it is covered although no
    // cell may reach it.
    const QByteArray greedy = "<a:tc gridSpan=\"9999\" rowSpan=\"9999\"/>", covered = "<a:tc hMerge=\"1\" vMerge=\"1\"/>";
    // 20000 by 20000 would be 400 million cells. The first three must be cut, and the cache must
    // say so; 200 by 100 stays below the limit of 50000 and is read in full. Without any rows or
    // columns there must still be one cell.
    const struct {
        int rows, columns;
        QByteArray cells;
        bool isCut;
    } cases[] = {
        { 20000, 20000, {}, true },
        { 1, 200000, {}, true },
        { 200000, 1, {}, true },
        { 200, 100, greedy.repeated(100), false },
        { 9, 9, (greedy + covered).repeated(5), false },
        { 2, 0, {}, false },
        { 0, 2, {}, false },
        { 0, 0, {}, false },
    };
    for (const auto &c : cases) {
        dml::ReadCache cache;
        read(table(c.rows, c.columns, c.cells), &cache);
        EXPECT_EQ(cache.hasGaps, c.isCut) << c.rows << " x " << c.columns;
        EXPECT_LE(this->table->getChildCount(), 50000);
        EXPECT_LE(1, this->table->getChildCount()) << "people write in the first cell";
        if (!c.isCut)
            expectWholeCells();
    }
    // The grid comes only after the first row, whose cell spans three columns where the grid has
    // two, and the second row has a covered cell that its neighbour doesn't claim.
    read("<a:tbl xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:tr h=\"1\"><a:tc gridSpan=\"3\"/></a:tr><a:tblGrid>"
         "<a:gridCol w=\"1\"/><a:gridCol w=\"1\"/></a:tblGrid><a:tr h=\"1\"><a:tc/><a:tc hMerge=\"1\"/></a:tr></a:tbl>");
    expectWholeCells();
}

TEST_F(Tables, selectedCellsOutliveTheirRows)
{
    make(3, 3);
    auto *selection = static_cast<TableSelection *>(table->getSelection(p->allotSelDescriptor()));
    selection->selectCells({ 2, 3, 0, 3 });
    // The selected row itself is deleted. The selection must not point beyond the end, and here
    // falls back to all cells that are left.
    deleteRows(table, 2, 3);
    EXPECT_EQ(selection->cells(), table->wholeRange());
    selection->selectCells({ 0, 1, 1, 3 });
    // The merged cell reaches one column further left and one row further down than the selection,
    // which has to widen until it holds the cell whole.
    mergeCells(table, { 0, 2, 0, 2 });
    EXPECT_EQ(selection->cells(), table->wholeRange()) << "no cell is cut";
}

TEST_F(Tables, aPartOfALineGoesIntoAMergedCell)
{
    const struct {
        int rows;
        Range left, right; ///< merged cells of the two columns
        int line;
        double to; ///< in heights of a row
        const char *grid;
    } cases[] = {
        { 3, { 0, 2, 0, 1 }, { 1, 3, 1, 2 }, 1, 1.99, "ab|ed|" }, // onto the next line
        { 3, { 0, 2, 0, 1 }, { 1, 3, 1, 2 }, 1, 1.5, nullptr }, // no line between: all of it moves
        { 4, { 0, 2, 0, 1 }, { 1, 4, 1, 2 }, 1, 2.5, "ab|eb|ed|gd|" },
        { 4, { 2, 4, 0, 1 }, { 0, 3, 1, 2 }, 3, 1.5, "ab|cb|ch|eh|" },
    };
    for (const auto &c : cases) {
        make(c.rows, 2);
        mergeCells(table, c.left);
        mergeCells(table, c.right);
        const QString before = grid();
        // False means that nothing was changed, and the grid is compared with the one from before.
        EXPECT_EQ(moveBorderPart(table, true, c.line, 1, int(c.to * Size)), c.grid != nullptr) << c.to;
        EXPECT_EQ(grid(), c.grid ? QString(c.grid) : before) << c.to;
    }
    // Columns do the same.
    make(2, 4);
    mergeCells(table, { 0, 1, 0, 2 });
    mergeCells(table, { 1, 2, 1, 4 });
    // Starts as "aacd|efff|". In row 1 the line after e moves from 1 to 2.5 and cuts c into two
    // columns, while the line that only it had shown goes: "accd|eeff|".
    EXPECT_TRUE(moveBorderPart(table, false, 1, 1, int(2.5 * Size)));
    EXPECT_EQ(grid(), "accd|eeff|");
}

TEST_F(Tables, columnsRunFromRightToLeft)
{
    make(2, 3);
    table->setOptions(RightToLeft);
    EXPECT_TRUE(markup().contains("rtl=\"1\""));
    // Column 0 begins at the right edge, so its shown position is the full width, here in twips:
    // 3,000,000 / 635, about 4724.
    EXPECT_NEAR(table->shownX(0), 3. * Size / EmuPerTwip, 1);
    // The last column ends at the left, and the table grows there.
    const QPointF before = frame->offset();
    // The table gets wider by one Size. Its right edge stays where it is, so the frame has to move
    // left by the same amount.
    setVertBorderPos(table, 3, 4 * Size, false);
    EXPECT_EQ(frame->offset(), before - QPointF(Size, 0));
}

// Other programs drew none of the lines that were seen here.
TEST_F(Tables, sayThatTheyHaveLinesWhereNobodyChoseAStyle)
{
    make(1, 2);
    EXPECT_TRUE(markup().contains("<a:tableStyleId>" + QByteArray(TableStyleManager::Plain) + "</a:tableStyleId>"));
}

TEST_F(Tables, wordsAndAmountsComeBackToWhereTheyStood)
{
    make(1, 5);
    const QString texts[] = { "Tea", "1 200", QString::fromUtf8("شاي"), "+49 30", "900" };
    for (int i = 0; i < 5; ++i) {
        AbstractTextStream *text = table->slot(0, i)->textFrame()->textstream();
        // Replaces the one letter that make() wrote.
        text->InsertTextEx(0, 1, wstr(texts[i]), texts[i].size(), nullptr, 0);
        txFollowLetters(text, { 0, texts[i].size() });
    }
    for (const int amount : { 1, 4 }) {
        txEditParagraphs(table->slot(0, amount)->textFrame()->textstream(), { 0, 0 }, [amount](KTextParaBase *para) {
            para->SetAlignment(TxAlignRight);
            return amount != 4 || SUCCEEDED(para->SetPropA(Pap::RightToLeft, 0, 0)); // some files say it for each line
        });
    }
    // One letter for each cell: R or L for its alignment, and a question mark for any other.
    // "LRRLR" are a word, an amount set to the right, an Arabic word, a telephone number and
    // another amount.
    const auto places = [this] {
        std::string all;
        for (int i = 0; i < 5; ++i) {
            zbase::tv_stdptr<KTextParaBase> para;
            int align = -1;
            table->slot(0, i)->textFrame()->textstream()->GetCurTextPara(0, para.put(), nullptr);
            para->GetAlignment(&align);
            all += align == TxAlignRight ? 'R' : align == TxAlignLeft ? 'L' : '?';
        }
        return all;
    };
    EXPECT_EQ("LRRLR", places());
    // Turning to the right makes everything R, and turning back must tell the amounts, which were
    // right-aligned before, from the words that only followed the table. The table is saved and
    // read after each turn, so whatever tells them apart has to survive in the file.
    for (const bool atRight : { true, false, true, false }) {
        for (drawing::AbstractTextFrame *text : table->innerTexts())
            txBeginText(text->textstream(), atRight);
        EXPECT_EQ(atRight ? "RRRRR" : "LRRLR", places());
        read(markup());
    }
}

TEST_F(Tables, mixedLinesRunAsTheirTableDoes)
{
    const struct {
        const char *before, *typed;
        bool toLeft, inOther, turned; ///< typed in such a table, in another one, and after that one was turned
    } cases[] = { { "", "Vitamin C 1 g كل 6 ساعات", true, false, true }, { "", "Morphine حقن", true, false, true }, { "", "شاي", true, true, true },
        { "Paracetamol\r", "IM أو IV 1 g ثم 500 mg", true, false, true }, { "", "500 mg", false, false, false }, { "", "IM, PO", false, false, false },
        { "", "500 mg - 1 g كل 6 ساعات", false, false, false }, { "Morphine حقن", " IV", false, false, true } }; // which stood there before
    for (const bool toLeft : { true, false }) {
        make(1, int(std::size(cases)));
        if (toLeft)
            table->setOptions(RightToLeft);
        std::vector<KTextStreamBase *> texts;
        // Looks at the last paragraph, since one of the cases has another paragraph before the
        // typed one.
        const auto run = [&](size_t i) {
            zbase::tv_stdptr<KTextParaBase> para;
            texts[i]->GetCurTextPara(texts[i]->GetParaCount() - 1, para.put(), nullptr);
            return txRunsToLeft(para.get());
        };
        for (size_t i = 0; i < std::size(cases); ++i) {
            const QString before = QString::fromUtf8(cases[i].before), typed = QString::fromUtf8(cases[i].typed);
            texts.push_back(dynamic_cast<KTextStreamBase *>(table->slot(0, int(i))->textFrame()->textstream()));
            texts[i]->InsertTextEx(0, 1, wstr(before), before.size(), nullptr, 0);
            // Typed letter by letter, as on a keyboard, and the direction is settled anew after
            // each one. It may have to change late in the line, when the first Arabic letter
            // appears, so the check waits for the end.
            for (int at = 0; at < typed.size(); ++at) {
                texts[i]->InsertTextEx(before.size() + at, 0, wstr(typed.mid(at)), 1, nullptr, 0);
                txFollowLetters(texts[i], { before.size() + at, 1 });
            }
            EXPECT_EQ(toLeft ? cases[i].toLeft : cases[i].inOther, run(i)) << toLeft << typed.toStdString();
        }
        // Runs only for the table from left to right: its texts are turned afterwards and must
        // then agree with the third expectation.
        for (size_t i = 0; i < std::size(cases) && !toLeft; ++i) {
            txBeginText(texts[i], true);
            EXPECT_EQ(cases[i].turned, run(i)) << "turned with it: " << cases[i].typed;
        }
    }
}

TEST_F(Tables, newCellsBelowArabicNamesTakeFiguresAndNames)
{
    struct Look {
        bool toLeft;
        int align;
        bool operator==(const Look &other) const { return toLeft == other.toLeft && align == other.align; }
    };
    // Puts new words in place of whatever the cell holds and returns how its first paragraph then
    // looks. A new cell has only the closing mark, so nothing is removed there.
    const auto type = [this](int row, const char *typed) {
        const QString words = QString::fromUtf8(typed);
        AbstractTextStream *text = table->slot(row, 0)->textFrame()->ensureTextStream();
        const int gone = text->GetLength() - 1;
        text->InsertTextEx(0, gone, wstr(words), words.size(), nullptr, 0);
        txFollowLetters(text, { 0, words.size() });
        zbase::tv_stdptr<KTextParaBase> para;
        Look look {};
        text->GetCurTextPara(0, para.put(), nullptr);
        para->GetAlignment(&look.align);
        look.toLeft = txRunsToLeft(para.get());
        return look;
    };
    for (const bool atRight : { true, false }) {
        make(1, 1);
        if (atRight)
            table->setOptions(RightToLeft);
        // A figure doesn't run to the left, but it is aligned to the side where its table begins.
        const Look name { true, TxAlignRight }, figure { false, atRight ? TxAlignRight : TxAlignLeft };
        ASSERT_EQ(name, type(0, "شاي")) << atRight;
        // Each new row goes directly below the name, so row 1 is always a fresh cell that may have
        // taken over the look of the Arabic one. What is typed there has to decide, not what was
        // inherited.
        insertRows(table, { 0, 1, 0, 1 }, TableSide::After);
        EXPECT_EQ(figure, type(1, "12 400")) << atRight;
        insertRows(table, { 0, 1, 0, 1 }, TableSide::After);
        EXPECT_EQ(name, type(1, "قهوة")) << atRight;
        insertRows(table, { 0, 1, 0, 1 }, TableSide::After);
        EXPECT_EQ(atRight ? name : figure, type(1, "۱۸:۳۰–۲۰:۰۰")) << atRight;
    }
}

// The copy starts with the fill of its source, and changing it must not reach back. It never
// enters a table, so the test itself gives up the reference at the end.
TEST_F(Tables, copiedCellsGoTheirOwnWay)
{
    const drawing::Fill red(drawing::Color::fromRgb(0xFF0000)), blue(drawing::Color::fromRgb(0xFF));
    make(1, 1);
    CellModel *cell = table->slot(0, 0), *copy = nullptr;
    cell->setFill(red);
    copy = new CellModel(*cell);
    EXPECT_EQ(copy->fill(), red);
    copy->setFill(blue);
    EXPECT_EQ(cell->fill(), red);
    copy->decRef();
}

TEST_F(Tables, partsStandOutAsTheStyleSays)
{
    make(4, 3);
    table->setStyle(TableStyleManager::Default);
    table->setOptions(UseFirstRow | UseBandRow);
    // Takes the style and the cell's own fill together. The heading isn't counted among the bands,
    // so rows 1 and 3 are alike and row 2 differs, until a cell brings its own colour and that one
    // wins.
    const auto tint = [this](int row) { return TableProperties(table).fill(row, 1).own.color(); };
    EXPECT_EQ(tint(0), drawing::Color(drawing::Color::Accent1));
    EXPECT_EQ(tint(1), tint(3));
    EXPECT_FALSE(tint(1) == tint(2));
    table->slot(1, 1)->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
    EXPECT_EQ(tint(1), drawing::Color::fromRgb(0xFF0000));

    LineProp line;
    bool fromStyle = false;
    EXPECT_TRUE(TableProperties(table).line(BottomLine, 0, 0, line, &fromStyle));
    EXPECT_TRUE(fromStyle);
    // 38100 EMU are 3 points.
    EXPECT_EQ(line.outline.width(), 38100);
    EXPECT_EQ(TableStyleManager::all().size(), 74u);

    // This one has corners of their own, which say nothing of texts.
    table->setStyle("{E8034E78-7F5D-4C2E-B375-FC64B27BC917}");
    table->setOptions(UseFirstRow | UseLastCol);
    const TableProperties look(table);
    // The cell (0, 2) lies in both the first row and the last column, where the style has a
    // corner. Its text must look as in the rest of the heading and not as in the body.
    EXPECT_EQ(look.textStyle(0, 2), look.textStyle(0, 1));
    EXPECT_NE(look.textStyle(0, 2), look.textStyle(1, 1));
}

TEST_F(Tables, neighboursAgreeOnTheLineBetweenThem)
{
    make(3, 3);
    // A line may refer to the theme instead of having a width. Such references come back as
    // negative numbers, so that they aren't taken for widths.
    const auto widthOf = [this](CellPart part, int row, int column) {
        LineProp line;
        TableProperties(table).line(part, row, column, line);
        return line.isReference() ? -int(line.reference.index()) : line.outline.width();
    };
    for (const TableStylePtr &style : TableStyleManager::all()) {
        table->setStyle(style->id);
        for (const unsigned options : { unsigned(UseFirstRow | UseBandRow), unsigned(UseFirstRow | UseLastRow | UseFirstCol | UseLastCol), unsigned(UseBandCol) }) {
            table->setOptions(options);
            // Runs over two inner lines with three places each. At i = 4, line and place are 1:
            // the bottom of (1, 1) is compared with the top of (2, 1), and its right side with the
            // left of (1, 2).
            for (int i = 0; i < 6; ++i) {
                const int line = i / 3, place = i % 3;
                ASSERT_EQ(widthOf(BottomLine, line, place), widthOf(TopLine, line + 1, place)) << style->name.toStdString() << options;
                ASSERT_EQ(widthOf(RightLine, place, line), widthOf(LeftLine, place, line + 1)) << style->name.toStdString() << options;
            }
        }
    }
}

TEST_F(Tables, diagonalsComeFromTheStyle)
{
    const auto border = [](const char *name, int width) {
        return QStringLiteral("<a:%1><a:ln w=\"%2\"><a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill></a:ln></a:%1>").arg(QLatin1String(name)).arg(width).toUtf8();
    };
    // The whole table has both diagonals, the first row only one of its own. In row 0 that one
    // wins with 38100, while the other still comes from the whole table with 25400; row 1 falls
    // back to 12700.
    const QByteArray markup = "<a:tblStyle styleId=\"{00000000-0000-0000-0000-000000000002}\" styleName=\"x\"><a:wholeTbl><a:tcStyle><a:tcBdr>" + border("tl2br", 12700)
        + border("tr2bl", 25400) + "</a:tcBdr></a:tcStyle></a:wholeTbl><a:firstRow><a:tcStyle><a:tcBdr>" + border("tl2br", 38100)
        + "</a:tcBdr></a:tcStyle></a:firstRow></a:tblStyle>";
    xml::Reader reader(markup);
    ASSERT_TRUE(reader.readRoot());
    dml::ReadContext context { reader };
    make(2, 2);
    const TableStylePtr style = readTableStyle(context);
    table->setStyle(style->id, style);
    table->setOptions(UseFirstRow);
    const auto width = [this](CellPart part, int row) {
        LineProp line;
        return TableProperties(table).line(part, row, 0, line) ? line.outline.width() : 0;
    };
    EXPECT_EQ(38100, width(DownDiagonal, 0));
    EXPECT_EQ(25400, width(UpDiagonal, 0));
    EXPECT_EQ(12700, width(DownDiagonal, 1));
}

// The first row gives only a colour, the first column only bold, and the whole table says not
// bold. The cell (0, 0) must take one format from each of the first two; a part that is silent on
// a format must not hide what another says.
TEST_F(Tables, eachFormatOfATextComesFromThePartThatSaysIt)
{
    make(2, 2);
    const auto style = std::make_shared<TableStyle>();
    for (const TableStyle::Part part : { TableStyle::FirstRow, TableStyle::FirstCol, TableStyle::WholeTable })
        style->parts[part] = std::make_unique<TablePartStyle>();
    style->parts[TableStyle::FirstRow]->textColor = drawing::Color::fromRgb(0xFF0000);
    style->parts[TableStyle::FirstCol]->bold = 1;
    style->parts[TableStyle::WholeTable]->bold = 0;
    table->setStyle("{00000000-0000-0000-0000-000000000001}", style);
    table->setOptions(UseFirstRow | UseFirstCol);
    const struct {
        int row, column;
        bool isBold, hasColor;
    } cases[] = { { 0, 0, true, true }, { 0, 1, false, true }, { 1, 0, true, false }, { 1, 1, false, false } };
    for (const auto &c : cases) {
        const zav::KPropertyBag *formats = TableProperties(table).textStyle(c.row, c.column)->ensureLevel(0, false)->bag();
        // The whole table sets bold to 0 and doesn't leave it open, so there is a value to read in
        // every cell.
        EXPECT_EQ(*formats->ownValue(Chp::Bold), ZVALUE(c.isBold)) << c.row << c.column;
        EXPECT_EQ(bool(formats->ownValue(Chp::TextColor)), c.hasColor) << c.row << c.column;
    }
}

TEST_F(Tables, nothingShinesThroughBetweenCellsOfOneColour)
{
    make(1, 3);
    frame->setOffset({ 0, 0 });
    frame->setExtents(QSizeF(3 * Size, Size));
    table->setStyle("{2D5ABB26-0587-4C30-8999-92F81FD0307C}"); // without lines
    for (CellModel *cell : table->cellsIn(table->wholeRange()))
        cell->setFill(drawing::Fill(drawing::Color::fromRgb(0x102030)));
    // Columns end within pixels.
    const QImage picture = paintSlide(slide, (getSlideSizeF(p.document.get()) / 37).toSize());
    // Every pixel must have exactly the colour of the cells. If two neighbours were both blended
    // at the edge they share, the background would show there as a slightly different value.
    for (int x = 5; x < 120; ++x)
        ASSERT_EQ(picture.pixelColor(x, 35), QColor(0x10, 0x20, 0x30)) << x;
}

TEST_F(Tables, rowsFollowTheFontsOfTheirTheme)
{
    make(1, 1);
    const QString words = QStringLiteral("Words for more than one line of a cell");
    table->cellAt(0, 0)->textFrame()->ensureTextStream()->InsertTextEx(0, 0, wstr(words), words.size(), nullptr, 0);
    const auto height = [this] {
        // Painting the slide brings the layout up to date, and only then are the row positions
        // worth reading.
        paintSlide(slide, { 100, 75 });
        return table->rowPositions().back();
    };
    const int before = height();
    setWideFont();
    EXPECT_GT(height(), before);
}

TEST_F(Tables, wordsStayWholeInWiderFonts)
{
    make(2, 3);
    const QString word = QStringLiteral("Stellplatz");
    VynObjTableTextFrame *text = table->cellAt(1, 0)->textFrame();
    text->ensureTextStream()->InsertTextEx(0, 0, wstr(word), word.size(), nullptr, 0);
    // Measured anew on each call, with the fonts that the theme has at that moment, so the same
    // expression gives the need before and after the change.
    const auto needed = [&] { return int(widthsOf(text, table->frame()->themeAgent()).word) + text->textInsetLeft() + text->textInsetRight(); };
    // The columns are 1, 2 and 2 times as wide as the word needs, so a fifth of the width is the
    // old need. With the wider font the first column must grow at the cost of the second: the
    // total stays, and so does the third, whose text is turned.
    setColsWidth(table, 0, 1, needed());
    setColsWidth(table, 1, 3, 2 * needed());
    const int width = table->columnBorders().back(), turned = width - table->columnBorders()[2];
    table->cellAt(1, 2)->textFrame()->setVerticalType(drawing::TextVerticalType::Turned270);
    setWideFont();
    EXPECT_GT(needed(), width / 5);
    EXPECT_GE(table->columnBorders()[1], needed());
    EXPECT_EQ(width, table->columnBorders().back());
    EXPECT_EQ(turned, width - table->columnBorders()[2]);
}

TEST_F(Tables, rowsGrowForTurnedWords)
{
    constexpr int Narrow = Size / 2, Wide = 2 * Size;
    // Turned text runs along the height of the row, so the row height plays the part that the
    // width has for upright text. The result is the laid-out height in twips.
    const auto height = [this](const char *words, int width, int rowHeight) {
        make(1, 1);
        setColsWidth(table, 0, 1, width);
        setRowsHeight(table, 0, 1, rowHeight);
        const QString text = QLatin1String(words);
        table->cellAt(0, 0)->textFrame()->setVerticalType(drawing::TextVerticalType::Turned270);
        table->cellAt(0, 0)->textFrame()->ensureTextStream()->InsertTextEx(0, 0, wstr(text), text.size(), nullptr, 0);
        paintSlide(slide, { 100, 75 });
        return table->rowPositions().back();
    };
    const int word = height("Wednesday", Narrow, Size / 4);
    // The right side is 1574 twips, four times the height that was set, so the row must have grown
    // for the word.
    EXPECT_GT(word, 4 * Size / 4 / int(EmuPerTwip));
    // A narrow cell has room for one line only, and the three words need their full length in
    // height. In the wide one they stand in lines side by side, and the height of a single word is
    // enough.
    EXPECT_GT(height("Wednesday Wednesday Wednesday", Narrow, Size / 4), 2 * word) << "one line";
    EXPECT_NEAR(height("Wednesday Wednesday Wednesday", Wide, Size / 4), word, word / 10) << "lines beside each other, words whole";
    EXPECT_EQ(height("Wednesday", Narrow, 4 * Size), std::lround(4 * Size / EmuPerTwip)) << "room enough";
}

TEST_F(Tables, anotherStyleKeepsWhatColoursTell)
{
    using drawing::Color;
    const drawing::Fill yellow(Color::fromRgb(0xFFE699)), white(Color::fromRgb(0xFFFFFF)), red(Color::fromRgb(0xC00000));
    const auto letters = [this](int row, int column) { return TextTarget({ wholeText(table->cellAt(row, column)->textFrame()) }); };
    const auto color = [&](int row, int column) { return letters(row, column).first().font()->GetTextFill(); };
    const auto paint = [&](int row, int column, const drawing::Fill &fill) {
        letters(row, column).changeRuns([&](IKTextFont *font, const TextPiece &) { return static_cast<KTextFontBase *>(font)->SetTextFill(fill); });
    };
    const TableStylePtr light = TableStyleManager::find(TableStyleManager::Default), dark = TableStyleManager::find("{D113A9D2-9D6B-4929-AA2D-F23B5EE8CBE7}");
    make(5, 5);
    table->setOptions(UseFirstRow | UseBandRow);
    applyStyle(table, light);
    // The letter colour that the light style gives to the body; later checks use it to tell
    // whether a text kept that colour or took the new one.
    const drawing::Fill dim = color(1, 1);
    // Sets up what may tell something: a coloured cell, white on red, red letters in the body and
    // in the heading, bold, and white on a black highlight. After the change of style, all but the
    // red heading must still be there.
    table->cellAt(1, 1)->setFill(yellow);
    table->cellAt(2, 2)->setFill(red);
    paint(2, 2, white);
    paint(3, 3, red);
    paint(0, 3, red);
    letters(4, 4).changeRuns([](IKTextFont *font, const TextPiece &) { return font->SetBold(1); });
    paint(4, 3, white);
    const auto black = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromRgb(0))));
    letters(4, 3).changeRuns([&](IKTextFont *font, const TextPiece &) { return static_cast<KTextFontBase *>(font)->SetPropA(Chp::Highlight, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(black.get())), 0); });
    applyStyle(table, dark, OwnLooks::StayWhereTheyTell);
    EXPECT_EQ(table->cellAt(1, 1)->fill(), yellow);
    // The yellow cell stays although the style turns dark, so its letters must keep their old
    // colour too. The one beside it has no fill of its own and takes the new one.
    EXPECT_EQ(color(1, 1), dim) << "can be read as before";
    EXPECT_EQ(table->cellAt(2, 2)->fill(), red);
    EXPECT_EQ(color(2, 2), white);
    EXPECT_EQ(color(4, 3), white) << "on its black highlight";
    EXPECT_EQ(color(3, 3), red);
    EXPECT_NE(color(0, 3), red) << "headings are design";
    EXPECT_NE(color(1, 2), dim);
    int isBold = 0;
    letters(4, 4).first().font()->GetBold(&isBold);
    EXPECT_TRUE(isBold);

    // Without the third argument the style replaces the cells' own fills and letter colours.
    applyStyle(table, light);
    EXPECT_FALSE(table->cellAt(1, 1)->hasFill());
    EXPECT_EQ(color(3, 3), dim);
    // Some programs write what a style looks like into each cell.
    for (CellModel *cell : table->cellsIn(table->wholeRange()))
        cell->setFill(table->getIdxOfCell(1, 0) > cell->getIndex() ? red : yellow);
    applyStyle(table, dark, OwnLooks::StayWhereTheyTell);
    for (const CellModel *cell : table->cellsIn(table->wholeRange()))
        EXPECT_FALSE(cell->hasFill());
    make(8, 8);
    for (int square = 0; square < 64; ++square)
        table->cellAt(square / 8, square % 8)->setFill((square / 8 + square) % 2 ? red : yellow);
    applyStyle(table, dark, OwnLooks::StayWhereTheyTell);
    for (const CellModel *cell : table->cellsIn(table->wholeRange()))
        EXPECT_TRUE(cell->hasFill()) << "of a chessboard";
    make(5, 4); // rows of one colour with names of another, which also marks a value
    for (int cell = 0; cell < 20; ++cell)
        table->cellAt(cell / 4, cell % 4)->setFill(cell % 4 && cell != 11 ? yellow : red);
    applyStyle(table, dark, OwnLooks::StayWhereTheyTell);
    EXPECT_FALSE(table->cellAt(3, 2)->hasFill());
    EXPECT_TRUE(table->cellAt(2, 3)->hasFill());
}
