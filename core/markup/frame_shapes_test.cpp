/*
 * Checks the shapes made of small tables by looking for pieces of their markup. The tables come
 * without a package, so their looks stem from the built-in styles only. Covered are the places of
 * cells and spans, the lines and bold text of a style, and rows that grow with their text.
 */
#include "core/markup/frame_shapes.h"

#include <gtest/gtest.h>

// Two columns of 1000000 and 2000000, and rows of 500000 and 600000. The second row is one cell
// over both columns, with a margin of its own and a hidden bottom line. The frame height of 0
// keeps the rows from being stretched.
static QByteArray shapesOf(const QByteArray &properties)
{
    const QByteArray cell = "<a:tc><a:txBody><a:bodyPr/><a:lstStyle/><a:p/></a:txBody><a:tcPr/></a:tc>";
    xml::Reader reader("<a:tbl xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + properties
        + "<a:tblGrid><a:gridCol w=\"1000000\"/><a:gridCol w=\"2000000\"/></a:tblGrid><a:tr h=\"500000\">" + cell + cell
        + "</a:tr><a:tr h=\"600000\"><a:tc gridSpan=\"2\"><a:txBody><a:p/></a:txBody>"
          "<a:tcPr marL=\"7\"><a:lnB w=\"9\"><a:noFill/></a:lnB></a:tcPr></a:tc><a:tc hMerge=\"1\"/></a:tr></a:tbl>");
    EXPECT_TRUE(reader.readRoot());
    return dml::tableAsShapes(reader, nullptr, 0);
}

TEST(TableAsShapes, placesCellsAndSpans)
{
    const QByteArray shapes = shapesOf({});
    // Two cells above and the merged one below; the covered cell makes no shape. There is no
    // style, so no lines are counted either.
    EXPECT_EQ(3, shapes.count("<p:sp>"));
    EXPECT_TRUE(shapes.contains("<a:off x=\"1000000\" y=\"0\"/><a:ext cx=\"2000000\" cy=\"500000\"/>"));
    EXPECT_TRUE(shapes.contains("<a:off x=\"0\" y=\"500000\"/><a:ext cx=\"3000000\" cy=\"600000\"/>"));
    EXPECT_TRUE(shapes.contains("lIns=\"7\""));
}

TEST(TableAsShapes, looksAsItsStyleSays)
{
    // An id that kMediumStyles doesn't list, which leads to the grid style.
    const QByteArray grid = shapesOf(
        "<a:tblPr><a:tableStyleId>{5940675A-B579-460E-94D1-54222C63F5DA}</a:tableStyleId></a:tblPr>");
    // Three cells with four sides, less the one that the cell itself hides.
    EXPECT_EQ(11, grid.count("prst=\"line\"")) << grid.constData();

    // The header row alone is bold, on each of five levels.
    const QByteArray medium = shapesOf(
        "<a:tblPr firstRow=\"1\"><a:tableStyleId>{21E4AEA4-8DFA-4A89-87EB-49C32662AFE0}</a:tableStyleId></a:tblPr>");
    EXPECT_EQ(2 * 5, medium.count("<a:defRPr b=\"1\"><a:solidFill><a:schemeClr")) << medium.constData();
    EXPECT_TRUE(medium.contains("accent2"));
}

TEST(TableAsShapes, rowsGrowWithTheirText)
{
    const auto row = [](const char *words) {
        return QByteArray("<a:tr h=\"370840\"><a:tc><a:txBody><a:p><a:r><a:t>") + words + "</a:t></a:r></a:p></a:txBody></a:tc></a:tr>";
    };
    xml::Reader reader("<a:tbl xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:tblGrid><a:gridCol w=\"914400\"/>"
                       "</a:tblGrid>"
        + row("many words in a narrow column") + row("few") + "</a:tbl>");
    ASSERT_TRUE(reader.readRoot());
    // The frame is as high as both rows, so the missing height is added in full and nothing is
    // stretched afterwards.
    const QByteArray shapes = dml::tableAsShapes(reader, nullptr, 370840 * 2);
    EXPECT_TRUE(shapes.contains("cy=\"370840\"")) << shapes.constData(); // the short one
    EXPECT_FALSE(shapes.contains("y=\"370840\"/>"
                                 "<a:ext")) << shapes.constData(); // and lies lower than it would
}
