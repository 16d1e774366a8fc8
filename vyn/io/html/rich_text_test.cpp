/*
 * Feeds small pieces of rich text through the reader and checks what arrives. Most cases go the
 * whole way: shown() wraps a piece into a document, richTextAsMarkup turns it into a web page,
 * KImportHtml reads that, and the result is flattened into one string to compare. So a failure
 * there may come from either the writer or the reader of the markup. The other tests call
 * readRichText and pointSignsIn directly.
 */
#include "vyn/io/html/rich_text.h"

#include "vyn/io/html/import_html.h"

#include <gtest/gtest.h>

/// What comes onto slides: "2B" is a point of the second level, "#" a number; formats stand before their letters.
static QString shown(const QByteArray &rich)
{
    QString all;
    // The length of 2 keeps the zero byte behind the closing brace, so each case also ends with
    // one.
    const KImportHtml page(richTextAsMarkup("{\\rtf1 " + rich + QByteArray("}\0", 2)));
    for (const HtmlPiece &piece : page.pieces()) {
        all += piece.kind == HtmlPiece::Table ? "table " : "";
        for (const HtmlParagraph &paragraph : piece.paragraphs) {
            // paragraph.list is the index here, so the order must follow the values of its enum.
            constexpr const char *lists[] = { "", "B", "#", "-", "=" };
            if (paragraph.list != HtmlParagraph::NoList)
                all += QString::number(paragraph.level + 1) + lists[paragraph.list];
            all += paragraph.alignment ? "a" + QString::number(paragraph.alignment) : QString();
            for (const HtmlRun &run : paragraph.runs) {
                const HtmlFont &font = run.font;
                // Only what is set leaves a trace, so a run without formats shows as bare "[]".
                all += '[' + font.family + (font.size > 0 ? QString::number(font.size) : "") + (font.color.isValid() ? font.color.name() : "")
                    + (font.bold > 0 ? "b" : "") + (font.italic > 0 ? "i" : "") + (font.underline ? "u" : "") + (font.position ? "^" : "") + font.link + ']' + run.text;
            }
            all += '|';
        }
    }
    return all;
}

TEST(RichText, formatsComeAlong)
{
    // Levels count from 0 in rich text and from 1 here: \ilvl1 shows as "2#". Sizes are halved, as
    // \fs36 counts half points: 18. Notes come after all paragraphs, so "c" stands before "note".
    const struct {
        const char *rich, *shown;
    } cases[] = {
        { "a {\\b b\\i c}\\ul d\\ulnone  e", "[]a [b]b[bi]c[u]d[] e|" },
        { "{\\fonttbl{\\f0 Arial;}{\\f1\\fcharset134 SimSun;}}{\\colortbl;\\red255\\green0\\blue0;}\\f0\\fs36\\cf1 x\\plain\\f1 \\'c4\\'e3",
            "[Arial18#ff0000]x[SimSun]\xE4\xBD\xA0|" },
        { "10{\\*\\updnprop5801}\\up8 6\\up0  H{\\dn8 2}O", "[]10[^]6[] H[^]2[]O|" },
        { "\\qc one\\par\\par\\pard\\qr two\\line three\\par", "a2[]one|a2[]|a3[]two\vthree|" },
        { "Dr.\\~No co\\-op", "[]Dr.\u00a0No co\u00adop|" },
        { "\\fs20 a\\par\\par b", "[10]a|[10]|[10]b|" },
        { "{\\listtext\\'b7\\tab}\\ls1\\ilvl0 a\\par{\\listtext 1.\\tab}\\ls2\\ilvl1 b\\par\\pard c", "1B[]a|2#[]b|[]c|" },
        { "{\\listtext(b)\\tab}\\ls2\\ilvl1 last", "2#[]last|" }, // without a mark
        { "\\sl200\\level0 {a}\\sl{b}\\par\\pard\\sl\\level1 c\\par\\pard d\\par", "1B[]a\vb|2B[]c|[]d|" },
        { "{\\*\\x no}{\\pict ff}\\uc2\\u8364??\\'e9{\\v hidden}\\{", "[]\xE2\x82\xAC\xC3\xA9{|" },
        { "{\\field{\\*\\fldinst HYPERLINK \"http://a/\"}{\\fldrslt b}}c", "[http://a/]b[]c|" },
        { "{\\listtext 1.\\tab}a{\\super\\chftn{\\footnote\\pard\\plain{\\super\\chftn} note}} b\\par\\pard c", "1#[]a[^]1[] b|[]c|[^]1[] note|" },
        { "x\\par\\trowd\\intbl a\\cell b\\cell\\row\\trowd c\\cell d\\cell\\row\\pard y", "[]x|table []y|" },
    };
    for (const auto &one : cases)
        EXPECT_EQ(shown(one.rich).toStdString(), one.shown) << one.rich;
}

TEST(RichText, endlessEmptyLinesEnd)
{
    // Each \par would make a paragraph; fewer than half of the 400000 may come out, so the reader
    // has to stop somewhere.
    EXPECT_GT(200000u, readRichText("{\\rtf1 " + QByteArray("\\par").repeated(400000) + '}').size());
}

TEST(RichText, numbersComeFromTheDocumentBeside)
{
    // The title and the bullet "x" give empty signs. "y" starts at 3 with letters, so "c)"; "more"
    // is a second paragraph of the same item and gets none; "z" counts on to "d)".
    const QByteArray document = "<o><list-style name='L'><list-level-style-bullet level='1'/><list-level-style-number level='2' num-format='a' num-suffix=')' start-value='3'/></list-style>"
                                "<p>title</p><list style-name='L'><list-item><p>x</p><list><list-item><p>y</p><p>more</p></list-item><list-item><p>z</p></list-item></list></list-item></list></o>";
    EXPECT_EQ(QStringList({ "", "", "c)", "", "d)" }), pointSignsIn(document));
    // This paragraph has no sign of its own, so the one handed in has to appear, alone between two
    // tags.
    EXPECT_TRUE(richTextAsMarkup("{\\rtf1 \\level1 y\\par}", { "c)" }).contains(">c)<"));
}
