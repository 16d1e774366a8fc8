/*
 * Tests tables through IKObjTable and the object model together, on a fixture that supplies a
 * presentation and its shapes. The first test takes one small table through merging, formatting,
 * moving lines and scaling. The others check that letters keep their size when slides are resized,
 * and that rows made higher by their text are right for connectors, after undo and in a saved
 * file.
 */
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/tables/table_faces.h"

#include "core/api/font2.h"
#include "core/api/shape_formats.h"
#include "core/api/text_frame.h"
#include "core/api/text_range2.h"
#include "core/base/units.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_sizes.h"
#include "vyn/tables/model/table_graphic.h"

using zbase::tv_stdptr;
using Range = KObjTableCellRange;

using TableFaces = ShapesTest;

// The steps build on each other: the merge near the start decides the cell count, the distances
// and the HTML checked later.
TEST_F(TableFaces, addInsWorkWithCells)
{
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<vynoldapi::Table> object;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 10, 10, 300, 60, shape.put()));
    ASSERT_EQ(S_OK, shape->get_Table(object.put()));
    const tv_stdptr<IKObjTable> table = zbase::queryInterface<IKObjTable>(object.get());
    ASSERT_TRUE(table);
    EXPECT_EQ(E_INVALIDARG, table->SetRowHeight(2, 1));
    EXPECT_EQ(E_FAIL, table->DeleteRows({ 0, 2, 0, 3 })) << "nothing would be left";
    ASSERT_TRUE(table->CanBeMerged({ 0, 1, 0, 2 }));
    ASSERT_EQ(S_OK, table->Merge({ 0, 1, 0, 2 }));

    tv_stdptr<IKObjTableCellEnum> cells;
    const Range none;
    EXPECT_EQ(E_INVALIDARG, table->CreateCellEnum(cells.put(), &none));
    ASSERT_EQ(S_OK, table->CreateCellEnum(cells.put(), nullptr));
    // Two of the six cells were merged into one, which the enumerator gives once.
    ASSERT_EQ(5, cells->Count());
    Range area;
    ASSERT_EQ(S_OK, cells->Current()->GetRange(area));
    EXPECT_EQ((Range { 0, 1, 0, 2 }), area);
    EXPECT_TRUE(cells->Current()->IsEmptyText());
    tv_stdptr<oldapi::ZavTextRange2> text;
    ASSERT_EQ(S_OK, cells->Current()->GetTextRange2(text.put()));
    text->put_Text(zbase::tv_bstr(u"x").get());
    EXPECT_FALSE(cells->Current()->IsEmptyText());

    tv_stdptr<IKObjTableCell> first, last;
    // Column 1 is covered by the merged cell, so this is the same cell as the enumerator's first.
    ASSERT_EQ(S_OK, table->GetCell(0, 1, first.put()));
    ASSERT_EQ(S_OK, table->GetCell(1, 2, last.put()));
    EXPECT_TRUE(first->IsEqual(cells->Current()));
    int rows = 0, columns = 0;
    ASSERT_TRUE(first->GetDistance(last.get(), rows, columns));
    EXPECT_EQ(1, rows);
    // The merged cell starts at column 0 although it was asked for by column 1, so the distance to
    // column 2 is 2.
    EXPECT_EQ(2, columns);
    ASSERT_EQ(S_OK, last->SetFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000))));
    EXPECT_EQ(drawing::Color::fromRgb(0xFF0000), last->GetFill().color());

    using namespace drawing;
    EXPECT_EQ(ZVALUE(OldFillSolid), last->GetProperty(PropFillKind));
    ASSERT_EQ(S_OK, last->SetColor(ColorOfLine, oldapi::vyBorderTop, Color::fromRgb(0x00FF00)));
    // Two points in EMU. It is set on the lower cell and read back below from the upper one.
    ASSERT_EQ(S_OK, table->SetTopBorderStyle(1, 2, PropLineWidth, 25400));
    ZVALUE above = 0, dash = 0;
    ASSERT_EQ(S_OK, table->GetBottomBorderStyle(0, 2, PropLineWidth, above));
    EXPECT_EQ(25400, above) << "both cells have the same line";
    // The colour set before the width is still there, because changing one property keeps the rest
    // of the line.
    EXPECT_EQ(Color::fromRgb(0x00FF00), last->GetColor(ColorOfLine, oldapi::vyBorderTop));
    ASSERT_EQ(S_OK, last->SetDiagUpProps(PropLineDash, 6));
    EXPECT_EQ(6, last->GetDiagUpProps(PropLineDash));
    // Setting one diagonal leaves the other without a line.
    EXPECT_EQ(0, last->GetDiagDownProps(PropLine));
    EXPECT_EQ(E_INVALIDARG, table->GetLeftBorderStyle(2, 0, PropLineDash, dash));
    QByteArray html;
    // The first row holds the merged cell, which is what makes colspan appear.
    const Range row { 0, 1, 0, 3 };
    const auto length = table->ConvertToHtml(html, &row);
    EXPECT_EQ(html.size(), length);
    EXPECT_TRUE(html.contains("colspan"));

    const int right = table->GetVertBorderPos(3), at = table->GetVertBorderPos(1);
    Range cell { 1, 2, 1, 2 };
    ASSERT_EQ(S_OK, table->SetVertBorderPos(1, 1, at + 200, &cell));
    EXPECT_EQ(at + 200, table->GetVertBorderPos(1));
    // Only the inner line moved; the right edge of the table stays. The range also comes back
    // unchanged, as the cell is still in column 1.
    EXPECT_EQ(right, table->GetVertBorderPos(3));
    EXPECT_EQ((Range { 1, 2, 1, 2 }), cell);

    const unsigned width = table->GetColWidth(0);
    ASSERT_EQ(S_OK, table->ScaleTable(0.5, 1));
    EXPECT_NEAR(width / 2, table->GetColWidth(0), 1000);
    // A single Undo takes back the whole of ScaleTable.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(width, table->GetColWidth(0));
}

TEST_F(TableFaces, cellsKeepTheirTextOnALargerSlide)
{
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<vynoldapi::Table> object;
    ASSERT_EQ(S_OK, shapes->AddTable(1, 1, 10, 10, 300, 60, shape.put()));
    ASSERT_EQ(S_OK, shape->get_Table(object.put()));
    tv_stdptr<IKObjTableCell> cell;
    tv_stdptr<oldapi::ZavTextRange2> text;
    tv_stdptr<oldapi::ZavFont2> font;
    ASSERT_EQ(S_OK, zbase::queryInterface<IKObjTable>(object.get())->GetCell(0, 0, cell.put()));
    ASSERT_EQ(S_OK, cell->GetTextRange2(text.put()));
    text->put_Text(zbase::tv_bstr(u"x").get());
    ASSERT_EQ(S_OK, text->get_Font(font.put()));
    float before = 0, after = 0;
    font->get_Size(&before);
    resizeSlides(presentation->coreDocument(), slideSize(presentation->coreDocument()) * 2, ScaleSlideMode::EnsureFit);
    // The same font object is asked again, so it has to show the size as it is after the resize.
    font->get_Size(&after);
    EXPECT_EQ(before, after);
}

TEST_F(TableFaces, filesTellHowHighRowsHaveGrown)
{
    tv_stdptr<vynoldapi::Shape> shape, inside;
    tv_stdptr<vynoldapi::Table> table;
    tv_stdptr<vynoldapi::Cell> cell;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    // Two rows in 20 points, so the long text put in later has to make the first one higher.
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 50, 50, 200, 20, shape.put()));
    ASSERT_TRUE(SUCCEEDED(shape->get_Table(table.put())) && SUCCEEDED(table->Cell(1, 1, cell.put())) && SUCCEEDED(cell->get_Shape(inside.put())));
    ASSERT_TRUE(SUCCEEDED(inside->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
    tv_stdptr<vynoldapi::Shape> line;
    tv_stdptr<oldapi::ZavConnectorFormat> ends;
    ASSERT_EQ(S_OK, shapes->AddConnector(oldapi::zavConnectorStraight, 60, 400, 70, 410, line.put()));
    ASSERT_EQ(S_OK, line->get_ConnectorFormat(ends.put()));
    ASSERT_EQ(S_OK, ends->_BeginConnect(shape.get(), 3));
    // From the bottom edge of the table to the top of the connector; near 0 as long as the
    // connector's start stays attached there.
    const auto gap = [&] {
        float top = 0, height = 0, end = 0;
        EXPECT_TRUE(SUCCEEDED(shape->get_Top(&top)) && SUCCEEDED(shape->get_Height(&height)) && SUCCEEDED(line->get_Top(&end)));
        return end - top - height;
    };
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(u"a heading that is far too long for its cell").get()));
    EXPECT_NEAR(0, gap(), 0.1) << "connectors follow";
    presentation->undo().Undo(0, 1);
    EXPECT_NEAR(0, gap(), 0.1);
    presentation->undo().Redo(0, 1);
    EXPECT_NEAR(0, gap(), 0.1);
    // With the connector gone the table is the last shape on the slide, which is where both
    // lookups below expect it.
    ASSERT_EQ(S_OK, line->Delete());
    const QString path = program.folder.filePath("rows.pptx");
    addSlide(presentation); // for the preview
    VynShapeTree *here = presentation->coreDocument()->slides()->item(1)->getShapeTree();
    auto *made = dynamic_cast<objtable::TableGraphic *>(here->childAt(here->childCount() - 1)->getGraphicData());
    ASSERT_TRUE(made);
    // The layout is made for the short text, then Undo brings the long one back without a new
    // layout being asked for. Saving must still write the grown height.
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(u"short").get()));
    made->ensureLayout();
    presentation->undo().Undo(0, 1); // and nobody looks
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    KVPresentation *again = program.open(path);
    ASSERT_TRUE(again);
    const VynShapeTree *page = again->coreDocument()->slides()->item(1)->getShapeTree();
    drawing::AbstractShape *found = page->childAt(page->childCount() - 1);
    const auto *rows = dynamic_cast<const objtable::TableGraphic *>(found->getGraphicData());
    ASSERT_TRUE(rows);
    // The first row alone is higher than 40 points, twice what the whole table was given, so the
    // file holds the grown height.
    EXPECT_GT(rows->rowBorders()[1], 40 * EmuPerPoint);
    // The height of the shape and the last row border have to agree in the file, give or take two
    // twips.
    EXPECT_NEAR(found->extents().height(), rows->rowBorders().back(), 2 * EmuPerTwip);
}
