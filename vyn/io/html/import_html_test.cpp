/*
 * Feeds markup to KImportHtml and compares the pieces that come out: texts of paragraphs and runs,
 * tables as grids of cells, pictures by their address. The two long lists of cases go through
 * piecesOf, which turns a whole page into one short line; other tests look into fields such as
 * font, area or widths. Lengths are expected in points, so 40 pixels of markup come out as 30.
 * Tests with files build what they need under the temporary path, and those with huge markup
 * measure time, work or size rather than words.
 */
#include "core/base/budget.h"
#include "core/base/files_beside.h"
#include "core/text/text_ids.h"
#include "vyn/io/html/drawings.h"
#include "vyn/io/html/html_table.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTemporaryFile>

namespace {

/// "T" with its paragraphs, "P" with its address, "#" with rows and columns.
std::string piecesOf(const QString &markup)
{
    QStringList all;
    const KImportHtml page(markup);
    for (const HtmlPiece &piece : page.pieces()) {
        // Something that is neither picture nor text starts as an empty line, which the size of
        // its table then fills. The words in the cells don't show here: a table of two cells is
        // just "# 1x2".
        QString line = piece.kind == HtmlPiece::Picture ? "P " + piece.picture : piece.kind == HtmlPiece::Text ? QString("T") : QString();
        if (piece.table)
            line = QStringLiteral("# %1x%2").arg(piece.table->rows).arg(piece.table->columns);
        for (const HtmlParagraph &paragraph : piece.paragraphs) {
            // The index is the value of paragraph.list, so the signs have to stand in the order of
            // its enumerators: no list, bullet, number, continued point, written sign. A new kind
            // of list needs a sign here, or the index leads past the end.
            const char *const signs[] = { "", "*", "1", ">", "=" };
            // Kind and level stand side by side without a gap: "[11 b]" is a numbered point on
            // level 1, "[10 a]" one on level 0. Paragraphs outside of lists have neither.
            line += QStringLiteral(" [%1").arg(signs[paragraph.list]) + (paragraph.list ? QString::number(paragraph.level) + ' ' : QString());
            // Bold is compared with 1 since the field also has a value for "not said". Breaks
            // within a paragraph become | and tabs become _, so that both can be seen in the
            // expected lines.
            for (const HtmlRun &run : paragraph.runs)
                line += (run.font.bold == 1 ? "b:" : "") + QString(run.text).replace('\v', '|').replace('\t', '_');
            line += ']';
        }
        all.append(line);
    }
    // A page without pieces gives an empty string, which the case with empty markup relies on.
    return all.join(" / ").toStdString();
}

}

// Covers how markup is parted into pieces. A table ends the text before it and begins a new piece
// after it, but a table of a single cell is taken for a frame and its words come as plain text. A
// picture within a line comes after the whole paragraph, which is why "in <img> a line" expects
// "[in a line]" first and the address second. Closing tags are left out in many cases on purpose:
// a new <td>, <li> or <p> has to end the one before.
TEST(ImportHtml, pagesFallIntoTextsTablesAndPictures)
{
    // QString reads the markup as UTF-8 and toStdString writes UTF-8, so this source has to be
    // stored in that encoding for the letters beyond ASCII to match.
    const struct {
        const char *markup, *pieces;
    } cases[] = {
        { "<p>one</p><table><tr><td>a<td>b</table><p>two", "T [one] / # 1x2 / T [two]" },
        { "<table><tr><td>a<td>b</table><br class='Apple-interchange-newline'>", "# 1x2" },
        { "<p>10 <font face=Symbol>m</font>g <span style='font-family:Wingdings'>à</span> b", "T [10 μg → b]" },
        { "<table><tr><td><p>only a frame</p></td></tr></table>", "T [only a frame]" },
        { "<p>in <img src=a.png> a line</p><p>next", "T [in a line] / P a.png / T [next]" },
        { "<img src=seen.gif width=1 height=1>text", "T [text]" },
        { " \n <div> a\n  b <b> c</b> </div>\n<div>d<br>e<br></div>", "T [a b b:c] [d|e]" },
        { "<p>a<script>x('<p>')</script><span style='display:none'>b</span>&nbsp; c", "T [a  c]" },
        { "<ul><li>a<ol><li>b</ol><li><p>c</p><p>d</p></ul>e", "T [*0 a] [11 b] [*0 c] [>0 d] [e]" },
        { "<pre>a\n b</pre>", "T [a| b]" },
        // As office programs write them
        { "<p class=x>a<o:p></o:p></p><p><o:p>&nbsp;</o:p></p>", "T [a] [ ]" },
        { "<!--[if gte mso 9]><p>no</p><![endif]--><p style='mso-list:l0 level2 lfo1'><![if !supportLists]><span "
          "style='mso-list:Ignore'>1.<span>&nbsp;</span></span><![endif]>point</p>",
            "T [11 point]" },
        { "<p style='mso-list:l0 level1'><span style='mso-list:Ignore'>1.</span>a<p style='mso-list:l0 level2'><span style='mso-list:Ignore'>1.1. </span>b"
          "<p style='mso-list:l0 level1'><span style='mso-list:Ignore'>[0012]</span>c",
            "T [10 a] [=1 1.1._b] [=0 [0012]_c]" },
        { "<ol start=3 type=a><li>a</ol><ul style='list-style:none'><li>b</ul>", "T [10 a] [>0 b]" },
        { "<p>a<span style='mso-tab-count:2'>&nbsp; </span>b", "T [a__b]" },
        { "<style><!-- .x {font-weight:700} td.x, @page {font-weight:400} --></style><span class=x>a</span>b", "T [b:ab]" },
        { "<p hidden>no</p><p>a<svg width='16' viewBox='0 0 512 512'><path d='M0 0'/></svg>", "T [a]" },
        { "<ruby>a<rt>b</rt></ruby>c<ruby>d<rp>[</rp><rt>e</rt><rp>]</rp></ruby>", "T [a(b)cd[e]]" },
        { "<meta charset=utf-8><ul><li>a</ul>", "T [*0 a]" }, // as browsers copy a list
        { "<p>hi <img src=http://x/y.png alt='😀'> all", "T [hi 😀 all]" },
        { "<span> <img src=a.png alt='😀'></span>", "P a.png" },
        { "<p>a <span><math><mfrac><mn>1</mn><mn>2</mn></mfrac> <msup><mi>v</mi><mn>2</mn></msup><annotation>no</annotation></math></span>"
          "<span aria-hidden=true>12v2</span> b", "T [a 1/2v^2 b]" },
        { "", "" },
    };
    // The expectation is a plain pointer, but it is compared letter by letter because the other
    // side is a std::string. A case that fails prints its markup, and the loop goes on with the
    // next one.
    for (const auto &c : cases)
        EXPECT_EQ(c.pieces, piecesOf(c.markup)) << c.markup;
}

// Pages often hold the same thing twice, once for screen readers and once for the eye, and one of
// both has to come in. In the price, the words moved off the screen give "$24.99" and their twin
// with aria-hidden is dropped; had both come, the line would say "$24.9924" and "99" in a raised
// run. For pictures with a srcset the entry with the larger factor is expected, so 2x wins over
// 1x.
TEST(ImportHtml, pagesSayAllTheyShowOnce)
{
    // In the expected lines "10" before a word is not the number ten but a numbered point on level
    // 0. The list with value=5 thus says that all three points stay in one kind of list, not how
    // they count.
    const struct {
        const char *markup, *pieces;
    } cases[] = {
        // Formulas, as pages write them for readers and for eyes
        { "<p>So <span class=MathJax><nobr aria-hidden=true><span>E=mc2</span></nobr><span class=MJX_Assistive_MathML><math><mi>E</mi></math></span></span> is", "T [So E is]" },
        { "<p>So <span class='mwe-math-mathml-inline mwe-math-mathml-a11y' style='display: none;'><math><mi>E</mi></math></span>"
          "<img src=http://x/y.svg aria-hidden=true alt='{\\displaystyle E}'> is", "T [So E is]" },
        { "<p><span class=katex><span class=katex-mathml style='position: absolute; clip: rect(1px, 1px, 1px, 1px); width: 1px'><math><semantics><mrow><mi>E</mi></mrow>"
          "<annotation encoding='application/x-tex'>E</annotation></semantics></math></span><span class=katex-html aria-hidden=true>E</span></span> is", "T [E is]" },
        // Prices
        { "<span>Now <span style='position: absolute; left: -9999px; clip: rect(1px, 1px, 1px, 1px); width: 1px'>$24.99</span><span aria-hidden=true>$24<sup>99</sup></span></span>", "T [Now $24.99]" },
        { "<a>Offer<span style='position: absolute; width: 1px; height: 1px; overflow: hidden'> (opens in a new tab)</span></a> 1<span style='position: absolute; width: 1px; height: 1px'>/</span>2", "T [Offer 1/2]" },
        // Marks
        { "<ul style='list-style: none'><li><input type=checkbox checked disabled> Book<li><input type=checkbox> Pay</ul>", "T [>0 \u2611 Book] [>0 \u2610 Pay]" },
        { "<ul><li role=checkbox aria-checked=true style='list-style-type:none'><img alt=checked src='data:image/png;base64,xx' aria-roledescription=checkbox><p style='display:inline-block'>Book</ul>", "T [>0 \u2611 Book]" },
        // Lines
        { "<div><span style='display: block'>Anna</span><span style='display: block'>Rome</span></div>", "T [Anna] [Rome]" },
        { "<div style='display: flex'><span>Anna</span><a>12</a></div>", "T [Anna] [12]" },
        { "<p><span style='white-space-collapse: preserve'>a  b\nc</span> <span style='white-space: pre-line'>d  e\nf</span>", "T [a  b|c d e|f]" },
        { "<pre>\n  a\n    b\n</pre>", "T [  a|    b]" },
        { "<p>a<br style='display:none'>b<wbr>c&shy;d", "T [abc\u00add]" },
        { "<ol><li>a<li value=5>b<li>c</ol>", "T [10 a] [10 b] [10 c]" },
        { "<p>10&nbsp;000&nbsp;&euro;", "T [10\u00a0000\u00a0\u20ac]" },
        { "<meta name='generator' content='LibreOffice'><p>z.&nbsp;B. a&nbsp; b", "T [z.\u00a0B. a  b]" },
        { "<img srcset='http://x/s.png 1x, http://x/l.png 2x'>", "P http://x/l.png" },
        { "<p><img src='data:image/gif;base64,R0lGODlhAQABAAAAACw=' data-src='http://x/y.png' srcset='http://x/y.png 2x'>", "P http://x/y.png" },
        // Formulas that would say something else
        { "<math><mo>(</mo><mfrac linethickness=0><mi>n</mi><mi>k</mi></mfrac><mo>)</mo><mover><mi>x</mi><mo>¯</mo></mover></math>", "T [(n¦k)x̅]" },
        // Lists, as browsers and online editors copy them
        { "<ul><li>a<ul><li>b</li></ul></li></ul><br class='Apple-interchange-newline'>", "T [*0 a] [*1 b]" },
        { "<b style='font-weight:normal'><ul><li aria-level=1><p role=presentation><span>a</span></p></li><ul><li aria-level=2><p><span>b</span></p></li></ul></ul></b>", "T [*0 a] [*1 b]" },
        { "<div style='white-space: pre;'><div>a</div><div>    <q>b</q></div><br><div>c</div></div>", "T [a] [    “b”] [] [c]" },
        { "<p>a<span style='visibility:hidden'>b</span>c", "T [ac]" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.pieces, piecesOf(c.markup)) << c.markup;
}

// A list of fonts has to come down to one name. Generic names such as ui-monospace are passed over
// while a real name follows, even one that isn't installed; a list of generic names alone becomes
// a font that exists by that name elsewhere.
TEST(ImportHtml, fontsAreThoseThatBrowsersShow)
{
    const struct {
        const char *wishes, *font;
    } cases[] = {
        { "ui-monospace, No Such Font, None Either, monospace", "No Such Font" },
        { "No Such Font, Liberation Sans, serif", "Liberation Sans" },
        { "ui-monospace, monospace", "Courier New" }, // other programs know no font "monospace"
        { "serif", "Times New Roman" },
    };
    for (const auto &c : cases) {
        // The attribute is quoted because names of fonts contain spaces, which would end an
        // unquoted value.
        const KImportHtml page(QStringLiteral("<p style=\"font-family:%1\">a</p>").arg(c.wishes));
        EXPECT_EQ(c.font, page.pieces().at(0).paragraphs.at(0).runs.at(0).font.family.toStdString()) << c.wishes;
    }
}

// Follows one paragraph through the three sources of its look: rules of the sheet, style
// attributes, and what elements such as sub and a bring by themselves.
TEST(ImportHtml, stylesComeFromSheetsAttributesAndElements)
{
    // The span has its color and underline from the class, while its own attribute replaces the 16
    // pixels of the sheet with 20 points. The sub is set back to the baseline by the sheet and
    // lowered again by its offset.
    const KImportHtml page(QStringLiteral(
        "<style>.s{font-size:16px;color:#f00;text-decoration:underline} p{margin-left:1in;text-indent:-18pt;text-align:center;tab-stops:list 1.0in right dotted 216.0pt}"
        "sub{position:relative;vertical-align:baseline;bottom:-.25em}</style>"
        "<p><span class=s style=\"font-family:'Some Font', serif; font-size:20pt\">a</span><sub style='background:yellow'>b</sub>"
        "<a href='http://x/y'>c</a><a href='#top'>d</a></p>"));
    ASSERT_EQ(1u, page.pieces().size());
    const HtmlParagraph &paragraph = page.pieces()[0].paragraphs.at(0);
    // One inch is 72 points. The indent of the first line counts from the left margin, so -18
    // hangs out by a quarter of an inch.
    EXPECT_EQ(72, paragraph.left);
    EXPECT_EQ(-18, paragraph.firstLine);
    // Two stops come from six words: "list" and "dotted" mustn't become stops of their own, and
    // "right" belongs to the position after it.
    ASSERT_EQ(2u, paragraph.tabStops.size());
    EXPECT_EQ(72, paragraph.tabStops[0].at);
    EXPECT_EQ(std::make_pair(216.0, int(TxTabStops::Right)), std::make_pair(paragraph.tabStops[1].at, paragraph.tabStops[1].kind));
    // Each of the four elements differs in font or link from its neighbour, so none of the runs
    // may be joined.
    ASSERT_EQ(4u, paragraph.runs.size());
    const HtmlFont &first = paragraph.runs[0].font, &second = paragraph.runs[1].font;
    EXPECT_EQ("Some Font", first.family.toStdString());
    EXPECT_EQ(20, first.size);
    EXPECT_EQ(QColor(Qt::red), first.color);
    EXPECT_TRUE(first.underline && !second.underline);
    // The position is a sign, not a distance: the quarter em of the sheet arrives as -1 for
    // lowered.
    EXPECT_EQ(-1, second.position);
    EXPECT_EQ(QColor(Qt::yellow), second.highlight);
    EXPECT_EQ("http://x/y", paragraph.runs[2].font.link.toStdString());
    // An address that leads to a place in the same page has no target once the words are
    // elsewhere, so its words come without a link.
    EXPECT_TRUE(paragraph.runs[3].font.link.isEmpty());
}

// Half transparent colors are mixed with white paper. At 20 percent, black gives 255 * 0.8 = 204
// in each channel; red keeps 255 in its own channel and gets 204 in the two others. Wholly
// transparent means no highlight, which is an invalid QColor and not white.
TEST(ImportHtml, tintsAreAsPaleAsOnTheirPage)
{
    const std::pair<const char *, QColor> cases[] = { { "rgba(0,0,0,0.2)", QColor(204, 204, 204) }, { "rgb(255 0 0 / 20%)", QColor(255, 204, 204) },
        { "rgba(255, 0, 0, 1)", Qt::red }, { "rgba(0,0,0,0)", QColor() } };
    for (const auto &[color, seen] : cases) {
        // The paragraph begins with an "a" outside of the code element, so the tinted run is the
        // last one.
        const KImportHtml page(QStringLiteral("<p>a<code style='background-color:%1'>b</code>").arg(color));
        EXPECT_EQ(seen, page.pieces().at(0).paragraphs.at(0).runs.back().font.highlight) << color;
    }
}

// Checks the scheme of numbers and where they start, both for real lists and for paragraphs whose
// number is typed as words in front of them.
TEST(ImportHtml, numbersLookAndCountAsBefore)
{
    // Writes "numbering:firstNumber " for each paragraph of the first piece. The second figure is
    // the start of the list that the paragraph belongs to, not its own number.
    const auto numbers = [](const QString &markup) {
        std::string all;
        const KImportHtml page(markup);
        for (const HtmlParagraph &paragraph : page.pieces().at(0).paragraphs)
            all += std::to_string(paragraph.numbering) + ':' + std::to_string(paragraph.firstNumber) + ' ';
        return all;
    };
    // Builds paragraphs as office programs write them, with the sign in a span marked
    // mso-list:Ignore. The importer has to read scheme and start out of that sign.
    const auto written = [](const QStringList &signs) {
        QString markup;
        for (const QString &sign : signs)
            markup += "<p style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>" + sign + "</span>x</p>";
        return markup;
    };
    // Both points of the first list say 4, its start. The second list has another scheme and
    // begins again with 1.
    EXPECT_EQ("0:4 0:4 6:1 ", numbers("<ol start=4 type=a><li>a<li>b</ol><ol style='list-style-type:lower-roman'><li>c</ol>"));
    // 3 and 4 follow each other and share the start 3. Since 7 doesn't follow 4, it opens a list
    // of its own with the start 7.
    EXPECT_EQ("3:3 3:3 3:7 ", numbers(written({ "3.", "4.", "7." })));
    // An "i" alone might be a Roman one. Behind "h" it is the ninth letter, so all three stay in
    // one list that starts with 8.
    EXPECT_EQ("9:8 9:8 9:8 ", numbers(written({ "h)", "i)", "j)" }))) << "letters, not Roman";
    EXPECT_EQ("4:1 4:1 4:1 ", numbers(written({ "(i)", "(ii)", "(iii)" })));
    EXPECT_EQ("7:4 7:4 ", numbers(written({ "IV.", "V." })));
    // "1a." fits no scheme and stays in the text as 0:1. It also parts the list, which is why "2."
    // starts anew with 2 and "3." goes on from there.
    EXPECT_EQ("3:1 0:1 3:2 3:2 ", numbers(written({ "1.", "1a.", "2.", "3." }))) << "the second is part of its words";
}

// A rule with several names counts where they enclose each other in that order, with other
// elements allowed between: b lies in i, in p, in div.x. The blue rule stands later in the sheet
// and would win if .y weren't required around it.
TEST(ImportHtml, rulesCountInsideOfWhatTheyName)
{
    const KImportHtml page(QStringLiteral("<style>div.x p b{color:red} .y b{color:blue} p{font:italic 10pt/1.2 'Some Font', serif}</style>"
                                          "<div class=x><p dir=rtl><i><b>a</b></i></p></div>"));
    const HtmlParagraph &paragraph = page.pieces().at(0).paragraphs.at(0);
    const HtmlFont &font = paragraph.runs.at(0).font;
    EXPECT_TRUE(paragraph.toLeft);
    EXPECT_EQ(QColor(Qt::red), font.color);
    EXPECT_EQ("Some Font", font.family.toStdString());
    // In the short form of font, the part behind the slash is the height of lines and mustn't be
    // taken for the size.
    EXPECT_EQ(10, font.size);
    EXPECT_EQ(1, font.italic);
}

// The areas are written as first row, end row, first column, end column, with ends that don't
// belong to the cell any more.
TEST(ImportHtml, tablesKeepSpansAndSizes)
{
    const KImportHtml page(QStringLiteral("<table><col style='width:50pt'><col style='width:200pt'>"
                                          "<tr height=40><td rowspan=2>a<td bgcolor=#00ff00>b<tr><td>c<tr><td colspan=9>d</table>"));
    ASSERT_EQ(1u, page.pieces().size());
    const KHtmlTableGrid &table = *page.pieces()[0].table;
    // Compares the first two widths alone, so the last row with its colspan of 9 has no say in
    // this check.
    EXPECT_EQ((std::vector<double> { 50, 200 }), std::vector<double>(table.widths.begin(), table.widths.begin() + 2));
    // The 40 of the row are pixels: 40 * 0.75 = 30 points.
    EXPECT_EQ(30, table.heights.at(0));
    ASSERT_EQ(4u, table.cells.size());
    EXPECT_EQ((KObjTableCellRange { 0, 2, 0, 1 }), table.cells[0].area);
    // The cell "c" is the first one in its row of markup, but "a" reaches down into column 0, so
    // "c" has to move to column 1.
    EXPECT_EQ((KObjTableCellRange { 1, 2, 1, 2 }), table.cells[2].area);
    EXPECT_EQ(QColor(Qt::green), table.cells[1].style.background);
}

// Three ways to say the same widths. Pixels 40, 80, 80 become 30, 60, 60 points. In the second way
// the col within a group overrules the 7 of its group; in the third the cell across two columns
// shares its 160 pixels, or 120 points, evenly between them.
TEST(ImportHtml, groupsOfColumnsAndCellsAcrossThemSayTheirWidths)
{
    for (const char *start : { "<colgroup width=40></colgroup><colgroup span=2 width=80></colgroup>",
             "<colgroup width=7><col width=40></colgroup><colgroup><col span=2 width=80></colgroup>", "<tr><td width=40>a<td colspan=2 width=160>b" }) {
        const KImportHtml page(QStringLiteral("<table>%1<tr><td>a<td>b<td>c</table>").arg(QLatin1String(start)));
        ASSERT_EQ(1u, page.pieces().size());
        EXPECT_EQ((std::vector<double> { 30, 60, 60 }), page.pieces()[0].table->widths) << start;
    }
}

// Hidden columns, rows and single cells drop out, and what remains moves together. The cell "c"
// spans a shown and a hidden column and ends up with one; "f" keeps its place in the third column
// of markup, which is the second one left, because the hidden cell before it still counts.
TEST(ImportHtml, whatSpreadsheetsHideStaysHidden)
{
    const KImportHtml page(QStringLiteral("<table><col width=40><col width=0 style='display:none'><col width=80>"
                                          "<tr><td>a<td>x<td>b<tr style='display:none'><td>x<td>x<td>x<tr><td colspan=2>c<td>d"
                                          "<tr><td>e<td style='display:none'>x<td>f</table>"));
    ASSERT_EQ(1u, page.pieces().size());
    const KHtmlTableGrid &table = *page.pieces()[0].table;
    std::string all;
    // Writes row, column and words without a gap, so "11d" is row 1, column 1. That stays readable
    // as long as there are fewer than ten of each.
    for (const KHtmlTableCell &cell : table.cells)
        all += std::to_string(cell.area.firstRow) + std::to_string(cell.area.firstCol) + cell.paragraphs.at(0).runs.at(0).text.toStdString() + ' ';
    EXPECT_EQ("00a 01b 10c 11d 20e 21f ", all);
    EXPECT_EQ((std::vector<double> { 30, 60 }), table.widths);
}

// The counterpart to the test before. There the hidden column also had a width of 0 and its cells
// went away; here the columns are merely called hidden, and both cells have to come.
TEST(ImportHtml, whatBrowsersShowComesThoughItsColumnsAreCalledHidden)
{
    for (const char *columns : { "<col hidden><col>", "<col hidden><col hidden>", "<col span=2 style='display:none'>", "<col span=2 style='display:none'><col>" }) {
        const KImportHtml page(QStringLiteral("<table>%1<tr><td>a<td>b</table>").arg(QLatin1String(columns)));
        ASSERT_EQ(1u, page.pieces().size()) << columns;
        EXPECT_EQ(2, page.pieces()[0].table->columns) << columns;
        EXPECT_EQ(2u, page.pieces()[0].table->cells.size()) << columns;
    }
}

// A span of 100 in a table of two columns is a way to say "the whole row". It is cut to the
// columns that other rows really use, so its end is 2.
TEST(ImportHtml, wholeRowsMakeNoColumns)
{
    const KImportHtml page(QStringLiteral("<table><tr><td>a<td>b<tr><td colspan=100>c</table>"));
    EXPECT_EQ(2, page.pieces().at(0).table->columns);
    EXPECT_EQ(2, page.pieces().at(0).table->cells.back().area.endCol);
}

// "b" reaches down into column 2 of the second row, and "c" claims columns 0 to 2 there. The later
// cell gives way and gets 0 to 1, written with the end 2.
TEST(ImportHtml, noTwoCellsHaveTheSamePlace)
{
    const KImportHtml page(QStringLiteral("<table><tr><td colspan=2>a<td rowspan=2>b<tr><td colspan=3>c</table>"));
    EXPECT_EQ((KObjTableCellRange { 1, 2, 0, 2 }), page.pieces().at(0).table->cells.back().area);
}

// Percentages count from the nearest thing around with a width. In the first table 25 percent of
// 400 points are 100 and the other column gets the remaining 300. In the second, half of the div's
// 100 points is 50 for the table, and half of that is 25 for the column.
TEST(ImportHtml, sharesOfWidthsCountFromWhatIsAround)
{
    const KImportHtml page(QStringLiteral("<table width=400pt border=1><tr><td width='25%'>a<td style='border-left:none'>b</table>"
                                          "<div style='width:100pt'><table width='50%'><tr><td width='50%'>a<td>b</table></div>"));
    ASSERT_EQ(2u, page.pieces().size());
    const KHtmlTableGrid &table = *page.pieces()[0].table;
    EXPECT_EQ((std::vector<double> { 100, 300 }), table.widths);
    // Index 0 is the left side. The border attribute of the table reaches its cells, until a cell
    // takes a side away by its own style.
    EXPECT_FALSE(table.cells[0].style.lines[0].isHidden) << "the table's border";
    EXPECT_TRUE(table.cells[1].style.lines[0].isHidden);
    EXPECT_EQ(25, page.pieces()[1].table->widths[0]);
}

// The same border can be written in one property, by width, style and color, or by side; the left
// and the bottom line stand for the rest. Four values go round from the top: "dotted none none
// dashed" with 1, 2, 3 and 4 points makes the left line dashed and 4 wide, and leaves no line at
// the bottom.
TEST(ImportHtml, readsLinesAndMarginsHoweverBrowsersWriteThem)
{
    struct {
        const char *style;
        double left, bottom; ///< widths of lines, 0 for none
        QColor color;
        HtmlLine::Kind kind = HtmlLine::Solid;
    } const cases[] = {
        { "border: 2pt solid rgb(255, 0, 0)", 2, 2, Qt::red },
        { "border-width:3pt;border-style:solid;border-color:red", 3, 3, Qt::red },
        { "border-style:dotted none none dashed;border-width:1pt 2pt 3pt 4pt", 4, 0, {}, HtmlLine::Dashed },
        { "border:3pt double", 3, 3, {}, HtmlLine::Double },
        { "border-left:1pt dotted blue", 1, 0, Qt::blue, HtmlLine::Dotted },
        { "border:0px solid red", 0, 0, Qt::red },
        { "border-bottom-style:solid;border-bottom-width:2pt", 0, 2, {} },
    };
    for (const auto &c : cases) {
        const KImportHtml page(QStringLiteral("<table><tr><td style='%1'>a<td>b</table>").arg(QLatin1String(c.style)));
        const HtmlLine *lines = page.pieces().at(0).table->cells.at(0).style.lines;
        // A line that isn't seen counts as 0, whatever width it carries. Color and kind below are
        // compared even then, so "0px solid red" still has to say red.
        EXPECT_EQ(c.left, lines[0].isSeen() ? lines[0].width : 0) << c.style;
        EXPECT_EQ(c.bottom, lines[3].isSeen() ? lines[3].width : 0) << c.style;
        EXPECT_EQ(c.color, lines[0].color) << c.style;
        EXPECT_EQ(c.kind, lines[0].kind) << c.style;
    }
    // The pattern has three parts: its number, which fillOf turns into a drawing::PresetPattern,
    // the color of its marks from mso-pattern, and the ground behind them from background.
    const KImportHtml patterned(QStringLiteral("<table><tr><td style='background:yellow;mso-pattern:red gray-50'>a<td>b</table>"));
    const HtmlStyle &cell = patterned.pieces().at(0).table->cells.at(0).style;
    EXPECT_EQ(std::make_tuple(12, QColor(Qt::red), QColor(Qt::yellow)), std::make_tuple(cell.pattern, cell.patternColor, cell.background));
    EXPECT_EQ(40, KImportHtml(QStringLiteral("<p style='margin:0 0 0 40pt'>a")).pieces().at(0).paragraphs.at(0).left);
}

// A cell of a slide's table holds text only, so pictures and tables in it are kept apart in
// "inner" while its words stay in "paragraphs".
TEST(ImportHtml, cellsKeepTheirPicturesAndTables)
{
    const KImportHtml page(QStringLiteral("<table><tr><td>a<img src=a.png width=40 height=80><p>more<td>b<tr><td><table><tr><td>n1<td>n2</table><td>"
                                          "<a href=page2.html title=Next>go</a></table>"));
    ASSERT_EQ(1u, page.pieces().size());
    const std::vector<KHtmlTableCell> &cells = page.pieces()[0].table->cells;
    ASSERT_EQ(4u, cells.size());
    EXPECT_EQ(2u, cells[0].paragraphs.size());
    // Stops the test when one is missing, because the lines below read these places without a
    // check.
    ASSERT_TRUE(cells[0].inner.size() == 1 && cells[2].inner.size() == 1);
    EXPECT_EQ("a.png", cells[0].inner[0].picture);
    // The picture alone is 80 pixels or 60 points high. The row has to be higher, so that the
    // words have room beside it.
    EXPECT_GT(page.pieces()[0].table->heights.at(0), 60) << "it doesn't hide the text";
    EXPECT_EQ(2, cells[2].inner[0].table->columns);
    const HtmlFont &link = cells[3].paragraphs.at(0).runs.at(0).font;
    EXPECT_EQ("page2.html Next", link.link + ' ' + link.linkTip);
}

// Pictures are taken from the markup itself and from the folder "x_files" that belongs to the page
// "x.html". A picture beside the page, above it, by its full path, through a link or from the
// network isn't brought in, though the files in question exist and can be read.
TEST(ImportHtml, picturesComeFromThePageAndItsFolderOnly)
{
    QTemporaryDir folder;
    QDir(folder.path()).mkpath("page/x_files");
    const auto at = [&](const char *name) { return folder.filePath(QLatin1String(name)); };
    QImage image(40, 20, QImage::Format_RGB32);
    image.fill(Qt::red);
    for (const char *name : { "secret.png", "page/own.png", "page/x_files/a.png" })
        ASSERT_TRUE(image.save(at(name)));
    ASSERT_TRUE(QFile::link(at("secret.png"), at("page/link.png")));
    QFile file(at("secret.png")), saved(at("page/x.html"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly) && saved.open(QIODevice::WriteOnly));
    // The same picture as part of the markup, where no file is needed, so it has to be found.
    const QString inside = "data:image/png;base64," + file.readAll().toBase64();
    const struct {
        QString address;
        bool isFound;
    } cases[] = { { inside, true }, { "x_files/a.png", true }, { "x_files\\a.png", true }, { "own.png", false }, { "../secret.png", false }, { at("secret.png"), false }, { "link.png", false },
        { "http://127.0.0.1:1/a.png", false }, { "data:image/png;base64,xx", false } };
    for (const auto &c : cases) {
        // The page file stays empty: the markup is given here, and the address just says which
        // folder belongs to it. The width of 80 pixels is 60 points, and the height follows from
        // the 40 by 20 of the picture as 30.
        const KImportHtml page("<img width=80 src=\"" + c.address + "\">", QUrl::fromLocalFile(at("page/x.html")));
        ASSERT_EQ(1u, page.pieces().size());
        // Fresh for each case: a picture that isn't found has to leave the size untouched, and an
        // untouched QSizeF equals QSizeF().
        QSizeF size;
        EXPECT_EQ(c.isFound, page.importImage(page.pieces()[0], &size) != nullptr) << c.address.left(60).toStdString();
        EXPECT_EQ(c.isFound ? QSizeF(60, 30) : QSizeF(), size);
    }
}

// Here the page lies directly in the temporary folder, among files that have nothing to do with
// it. The folder with the page's name still counts as its own; for a picture beside the page
// somebody has to be asked.
TEST(ImportHtml, whatLiesAmongPeoplesOwnFilesWaits)
{
    const QDir everything(QDir::tempPath());
    QTemporaryFile page(everything.filePath("vynXXXXXX.html")), own(everything.filePath("vynXXXXXX.png"));
    ASSERT_TRUE(page.open() && own.open());
    const QString start = QFileInfo(page).completeBaseName(), saved = everything.filePath(start + "_files");
    QImage image(40, 20, QImage::Format_RGB32);
    image.fill(Qt::red);
    // Saving through the open file keeps its generated name, and the flush is needed because the
    // importer reads it by that name.
    ASSERT_TRUE(image.save(&own, "PNG") && own.flush() && everything.mkdir(start + "_files") && image.save(saved + "/a.png"));
    ASSERT_TRUE(QFile::link(own.fileName(), saved + "/link.png"));
    // Four pictures: one in the page's folder, one beside the page, a link within the folder that
    // leads out of it, and a path that leaves the folder by an encoded slash. The checks below go
    // by this order.
    const KImportHtml pictures("<img src='" + start + "_files/a.png'><img width=80 src='" + QFileInfo(own).fileName() + "'><img src='" + start
            + "_files/link.png'><img src='" + start + "_files/..%2F" + QFileInfo(own).fileName() + "'>",
        QUrl::fromLocalFile(page.fileName()));
    ASSERT_EQ(4u, pictures.pieces().size());
    QSizeF size;
    EXPECT_TRUE(pictures.importImage(pictures.pieces()[0]));
    EXPECT_FALSE(pictures.importImage(pictures.pieces()[1]));
    EXPECT_FALSE(pictures.importImage(pictures.pieces()[2])) << "a packed folder may bring links to all that lies there";
    EXPECT_FALSE(pictures.importImage(pictures.pieces()[3]));
    // The picture that was refused can still be named, together with the size it would have, so
    // that a question can be shown before it is read.
    EXPECT_EQ(own.fileName(), pictures.fileToAskFor(pictures.pieces()[1], &size));
    EXPECT_EQ(QSizeF(60, 30), size);
    // With -1 seconds the time for unpacking is over at once, and the picture that was found a
    // moment ago must be refused. The old value comes back at the end of the test, whichever way
    // it ends.
    const QScopedValueRollback<int> later(secondsToUnpack, -1);
    EXPECT_FALSE(pictures.importImage(pictures.pieces()[0])) << "a page that comes later may have the name of a saved one";
    // The temporary files remove themselves, the folder made by hand doesn't.
    QDir(saved).removeRecursively();
}

// A drawing may use parts that another drawing of the page defines, even a hidden one. Copied
// alone it would miss them, so the definitions have to come with it. The empty inner svg mustn't
// end the outer one, and the words within the drawing mustn't get into the text around it.
TEST(ImportHtml, drawingsBringWhatTheyUse)
{
    const KImportHtml page(QStringLiteral("<svg style='display:none'><defs><g id=\"dot\"><circle id=\"own\" r=\"9\"/></g></defs></svg><p>text"
                                          "<svg viewBox=\"0 0 80 40\"><svg/><use href=\"#dot\"/><text>a&nbsp;b</text></svg>after"));
    ASSERT_EQ(2u, page.pieces().size());
    EXPECT_EQ("textafter", page.pieces()[0].paragraphs.at(0).runs.at(0).text);
    QSizeF size;
    const zbase::ByteSourcePtr drawing = page.importImage(page.pieces()[1], &size);
    ASSERT_TRUE(drawing);
    // Without a width of its own the drawing takes the 80 by 40 of its viewBox as pixels.
    EXPECT_EQ(QSizeF(60, 30), size);
    EXPECT_TRUE(drawing->read().contains("<circle id=\"own\" r=\"9\"/></g></defs>"));
}

// The definition has more than 400000 letters and 100 drawings use it. With a copy for each, the
// page would grow beyond 40 million letters, so later drawings have to come without it.
TEST(ImportHtml, copiedDrawingsThatShareAHugeDefinitionComeInAsFarAsTimeAllows)
{
    const QString path = QStringLiteral("<path id=\"a\" d=\"M0 0") + QStringLiteral("L9 9").repeated(100000) + "\"/>", use = QStringLiteral("<svg width=\"99\"><use href=\"#a\"/></svg>");
    const KImportHtml page("<svg style='display:none'>" + path + "</svg>" + use.repeated(100));
    qint64 letters = 0;
    for (const HtmlPiece &piece : page.pieces())
        letters += piece.picture.size();
    // At least one copy has to be there: the limit mustn't be kept by leaving out the definition
    // altogether.
    EXPECT_GT(letters, path.size());
    EXPECT_LT(letters, 16 << 20);
}

// The picture has 8 MiB and is named 1000 times, which would make about 8 GB if it were put in at
// each place. The result has to stay below 64 MiB.
TEST(ImportHtml, drawingsShowOneLargePictureOnlySomeTimes)
{
    const QString drawing = "<svg width=\"99\">" + QStringLiteral("<image href=\"a.png\"/>").repeated(1000) + "</svg>";
    const QByteArray picture(8 << 20, 'x');
    int end = 0;
    EXPECT_LT(PageDrawings(drawing, 0).asPicture(0, [&picture](const QString &) { return picture; }, &end).size(), 64 << 20);
    // Even when pictures are left out, the end has to be that of the whole drawing, or the reading
    // would go on in the middle of it.
    EXPECT_EQ(drawing.size(), end);
}

// Elements that are opened 20000 times and never closed must neither exhaust the stack nor take a
// time that grows with the square of their number.
TEST(ImportHtml, endlessMarkupEnds)
{
    const int many = 20000;
    QElapsedTimer time;
    time.start();
    for (const char *element : { "<div>", "<b>", "<table><tr><td>x<td>", "<ul><li>", "<p>x", "<img src=x>", "<svg width=99>", "<svg width=99><use href='#a'/></svg>" })
        KImportHtml(QString(element).repeated(many) + "end");
    // A thousand nested bold elements still make one run, with the word behind them intact.
    EXPECT_EQ("T [b:end]", piecesOf(QString("<b>").repeated(1000) + "end"));
    EXPECT_LT(time.elapsed(), 20000);
}

// Small pages, too, stand still where each element looks through a long text or all of the page.
TEST(ImportHtml, elementsMayNameWhatTheyLike)
{
    /// With the number of each in the place of @.
    const auto each = [](int count, const char *markup) {
        QString all;
        for (int i = 0; i < count; ++i)
            all += QString::fromLatin1(markup).replace('@', QString::number(i));
        return all;
    };
    // Each of the 200 names is looked for from each of the 100 copies of this drawing, so a search
    // through the page per name would go over its millions of letters 20000 times.
    const QString drawing = "<svg width=\"99\">" + each(200, "<use href=\"#a@\"/>") + "</svg>";
    const struct { const char *name; QString markup; } cases[] = {
        { "a long class", "<style>" + each(100, ".b@ p{color:red}") + "</style><div class=\"" + QString(300000, 'a') + "\">" + each(100, "<p>x</p>") },
        { "names that no drawing finds", drawing.repeated(100) + QString(3000000, 'x') },
        { "definitions far from their drawings", drawing.repeated(100) + each(200, "<g id=\"a@\"></g>") + QString(3000000, 'x') },
        { "a long format of all rows", "<table><tbody style=\"" + QStringLiteral("color:red;").repeated(10000) + "\">" + QString("<tr>" + QStringLiteral("<td>x").repeated(70)).repeated(50) + "</table>" },
        { "names of a table in each other", "<table>" + QStringLiteral("<caption>x").repeated(20000) + "<tr><td>a<td>b</table>" },
        { "a long gap before many lines", "<div>" + QString(1000000, ' ') + QStringLiteral("<p>x").repeated(20000) },
    };
    constexpr int MostSeconds = 4;
    for (const auto &c : cases) {
        // Taken anew for each case, so that the work of earlier ones doesn't count against it.
        const double before = Budget::worked();
        // Reads the page twice, whole and as mere text, and both have to yield pieces. The limit
        // below is for the two together.
        EXPECT_FALSE(KImportHtml(c.markup).pieces().empty() || KImportHtml(c.markup, {}, KImportHtml::OnlyText).pieces().empty()) << c.name;
        EXPECT_LT(Budget::worked() - before, MostSeconds) << c.name;
    }
}

// The smallest letters that are seen become 18 points: 12 grows to 18 and 24 to 36. The raised
// mark counts with the 12 of the words before it, not with its half. The line of one point holds
// just a space; if it counted as the smallest, the heading would become 24 * 18 = 432.
TEST(ImportHtml, marksOfNotesAndEmptyLinesMakeNoOtherLettersLarger)
{
    const KImportHtml page(QStringLiteral("<h1 style='font-size:24pt'>a</h1><p style='font-size:12pt'>b<a style='font-size:50%'><sup>1</sup></a></p><p style='font-size:1pt'>&nbsp;</p>"));
    std::vector<HtmlParagraph> paragraphs = page.pieces().at(0).paragraphs;
    normaliseHtmlFontSizes(&paragraphs);
    EXPECT_EQ(36, paragraphs.at(0).runs.at(0).font.size);
    for (const HtmlRun &run : paragraphs.at(1).runs)
        EXPECT_EQ(18, run.font.size) << run.text.toStdString();
}

// Numbers of attributes, tags that don't end and sizes are claims of the markup, which must cost
// neither much time nor the words that follow.
TEST(ImportHtml, elementsMayClaimAnything)
{
    QString claims;
    for (int i = 0; i < 70000; ++i)
        claims += QStringLiteral(" a%1=\"x > y\"").arg(i);
    QElapsedTimer timer;
    timer.start();
    const KImportHtml page("<p" + claims.replace(" >", "") + ">text</p><p>more</p>");
    // No tag here gets to its end, so a search for it from each start would run through the rest
    // of the page 300000 times.
    const KImportHtml endless(QStringLiteral("<a ").repeated(300000));
    EXPECT_LT(timer.elapsed(), 5000);
    ASSERT_EQ(1u, page.pieces().size());
    EXPECT_EQ("more", page.pieces()[0].paragraphs.back().runs.at(0).text);
    // A number of 400 digits is larger than a double can hold, so the size has to be limited and
    // not just converted.
    const KImportHtml wide("<img src='https://example.org/photo.png' height=200 width=" + QString(400, '9') + ">");
    ASSERT_EQ(1u, wide.pieces().size());
    EXPECT_LT(wide.pieces()[0].size.width(), 1e6);
}
