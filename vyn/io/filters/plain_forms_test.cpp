/*
 * Feeds small pieces of markup to the three functions and compares what comes out. The shapes are
 * checked by parsing the result again, the slides mostly byte for byte, so there the order of
 * attributes and elements counts too.
 */
#include "vyn/io/filters/plain_forms.h"

#include <QDomDocument>

#include <gtest/gtest.h>

TEST(PlainForms, becomeOutlinesWithATextAbove)
{
    // The shapes are all 4 by 2 cm. In turn: a path with a formula gives way to the preset's name,
    // a modifier of 0 moves the triangle's tip to the left edge, a numeric path is scaled and
    // mirrored, and a quarter turn swaps the sides.
    const struct {
        // x, y and width are the place on the page; the outline is in thousandths of a centimetre
        // from that corner.
        const char *place, *geometry, *x, *y, *width, *outline;
    } cases[] = {
        { "svg:x='1cm' svg:y='2cm'", "draw:type='ooxml-rect' draw:enhanced-path='M 0 0 L ?f3 0 Z N'", "1.000cm", "2.000cm", "4.000cm", "M0 0L4000 0L4000 2000L0 2000L0 0Z" },
        { "svg:x='1cm' svg:y='2cm'", "draw:type='ooxml-triangle' draw:modifiers='0'", "1.000cm", "2.000cm", "4.000cm", "M0 2000L0 0L4000 2000L0 2000Z" },
        { "svg:x='1cm' svg:y='2cm'", "draw:type='ooxml-non-primitive' drawooo:sub-view-size='40 20' draw:enhanced-path='M 0 0 L 40 0 40 20 Z N' draw:mirror-horizontal='true'",
            "1.000cm", "2.000cm", "4.000cm", "M4000 0L0 0L0 2000L4000 0Z" },
        { "draw:transform='rotate (-1.5707963267949) translate (5cm 1cm)'", "draw:type='ooxml-rect'", "3.000cm", "1.000cm", "2.000cm",
            "M2000 0L2000 4000L0 4000L0 0L2000 0Z" },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.geometry);
        // The group and the blank in a span of its own are in each source, so that opening groups
        // and keeping blanks are tested along with every form.
        const QString source = QStringLiteral("<page><style:style style:name='s'><style:graphic-properties draw:fill='solid' draw:fill-color='#ff0000'/></style:style>"
                                              "<draw:g><draw:custom-shape draw:style-name='s' svg:width='4cm' svg:height='2cm' %1><text:p>a<text:span> </text:span>b</text:p>"
                                              "<draw:enhanced-geometry %2/></draw:custom-shape></draw:g></page>")
                                   .arg(QLatin1String(c.place), QLatin1String(c.geometry));
        QDomDocument made;
        ASSERT_TRUE(made.setContent(withPlainForms(source.toUtf8())));
        // The frame is searched for among the siblings after the outline, which also proves that
        // the text lies above it.
        const QDomElement outline = made.documentElement().firstChildElement("draw:path"), text = outline.nextSiblingElement("draw:frame");
        EXPECT_EQ(outline.attribute("svg:x"), c.x);
        EXPECT_EQ(outline.attribute("svg:y"), c.y);
        EXPECT_EQ(outline.attribute("svg:width"), c.width);
        EXPECT_EQ(outline.attribute("svg:d"), c.outline);
        EXPECT_EQ(text.attribute("svg:width"), "4.000cm") << "texts stay upright";
        // The blank has become an element without characters, so it doesn't show up here and is
        // counted below.
        EXPECT_EQ(text.text(), "ab");
        EXPECT_EQ(made.elementsByTagName("text:s").size(), 1) << "the blank between them";
        EXPECT_TRUE(made.elementsByTagName("draw:g").isEmpty());
    }
    // A tag that is never closed can't be parsed, and the answer is empty.
    EXPECT_TRUE(withPlainForms("<page>").isEmpty());
}

TEST(PlainForms, hiddenFramesStayBehind)
{
    const auto frame = [](const char *attributes, const char *name) {
        return QByteArray("<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"2\" name=\"") + name + '"' + attributes + "/></p:nvGraphicFramePr></p:graphicFrame>";
    };
    // The shape after the frames is hidden as well but has to stay: just graphic frames are cut.
    const QByteArray seen = frame("", "Table"), after = "<p:sp><p:cNvPr id=\"3\" hidden=\"1\"/></p:sp>";
    // Hidden frames on both sides of a visible one show that the search goes on after a cut and
    // keeps what lies between.
    EXPECT_EQ(seen + after, withoutHiddenFrames(frame(" hidden=\"1\"", "Chart") + seen + frame(" hidden=\"1\"", "Chart") + after));
}

TEST(PlainForms, tablesFromRightToLeftLookTheSameTheOtherWay)
{
    const auto table = [](const char *look, const QByteArray &columns, const QByteArray &cells) {
        return "<p:sld xmlns:p=\"urn:p\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:tbl><a:tblPr" + QByteArray(look) + "/><a:tblGrid>" + columns
            + "</a:tblGrid><a:tr>" + cells + "</a:tr></a:tbl></p:sld>";
    };
    const auto column = [](int width) { return "<a:gridCol w=\"" + QByteArray::number(width) + "\"/>"; };
    const auto cell = [](const char *merge, const char *text, const char *line) { return "<a:tc" + QByteArray(merge) + "><a:t>" + text + "</a:t>" + line + "</a:tc>"; };
    // A cell over two columns and the one it covers; they have to stay in this order when the row
    // is turned.
    const QByteArray wide = cell(" gridSpan=\"2\"", " ", ""), covered = cell(" hMerge=\"1\"", "-", "");
    // Columns of width 1, 2 and 3 must come out as 3, 2, 1, the emphasis must go from the first
    // column to the last, and the left line must become a right one.
    const QByteArray there = table(" rtl=\"1\" firstCol=\"1\"", column(1) + column(2) + column(3), cell("", "first", "<a:tcPr><a:lnL w=\"5\"/></a:tcPr>") + wide + covered);
    const QByteArray same = table(" firstCol=\"0\" lastCol=\"1\"", column(3) + column(2) + column(1), wide + covered + cell("", "first", "<a:tcPr><a:lnR w=\"5\"/></a:tcPr>"));
    // Compares from the table on and leaves out how the root element is written.
    const auto elements = [](const QByteArray &slide) { return slide.mid(slide.indexOf("<a:tbl>")).toStdString(); };
    EXPECT_EQ(elements(same), elements(withTurnedTables(there)));
    // A table that already runs from left to right comes back unchanged.
    EXPECT_EQ(same, withTurnedTables(same));
}
