// What goes to other programs, what comes from them, and what panes make of it.
#include "core/base/ptr.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/chart/markup_node.h"
#include "core/layer/input.h"
#include "core/markup/zip_archive.h"
#include "core/paint/variant_image.h"
#include "core/text/font_info.h"
#include "core/text/numbering.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/text/text_stream.h"
#include "core/store/trans_guard.h"
#include "core/text/text_target.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/html/html_table.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/automation/shapes/table_clipboard.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/master.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_style.h"

#include <QBuffer>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTemporaryFile>
#include <QTextCodec>

#include <private/qinternalmimedata_p.h>

using vynMimeData::ownData;
using zbase::tv_stdptr;

namespace {

// Works on the boxes and the presentation that ShapesTest provides. Both helpers go to the text
// stream itself, so that the checks see positions and formats as they are stored.
struct ClipboardTest : ShapesTest {
    KTextStreamBase *textOf(vynoldapi::Shape *shape)
    {
        // A box that has no words yet gets its stream here, so an empty box can be the target of a
        // paste at once.
        return dynamic_cast<KTextStreamBase *>(getCoreShapeOfApiShape(shape)->textFrame()->ensureTextStream());
    }
    /// Each run with its format: b bold, i italic, u underlined, the size in points and the colour.
    static QString runs(KTextStreamBase *text)
    {
        QString result;
        // The stream ends with a paragraph mark of its own, which GetLength counts; the loop stops
        // before it. Each turn jumps to the end of a run, so letters of one format give one entry.
        for (int at = 0; at < text->GetLength() - 1;) {
            tv_stdptr<KTextFontBase> font;
            TxBeanGCPRange run;
            text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run);
            int bold = 0, italic = 0, underline = 0, size = 0;
            font->GetBold(&bold);
            font->GetItalic(&italic);
            font->GetUnderline(&underline);
            font->GetSize(&size);
            // Sizes are stored in twips, 20 to a point: 400 becomes 20. Paragraph marks turn into
            // slashes only to be taken out at the end together with the closing brackets, so a
            // bold word of 20 points reads "[b20 two". Breaks between paragraphs, and slashes of
            // the text itself, can't be seen in the result.
            result += QStringLiteral("[%1%2%3%4 %5]").arg(bold ? "b" : "", italic ? "i" : "", underline ? "u" : "").arg(size / 20)
                          .arg(text->text(run.start, run.length).replace('\r', '/'));
            at = run.end();
        }
        return result.remove('/').remove(']');
    }
};

QMimeData *dataWith(QMimeData *data, const QStringList &types)
{
    // Only markup needs contents that can be read, as the choice of a format looks into it. For
    // other types the name alone counts, and one letter will do. An entry "text/html" therefore
    // has words beside its bold one, and is no single picture.
    for (const QString &type : types)
        data->setData(type, type == "text/html" ? "<p>a <b>word</b></p>" : "x");
    return data;
}

}

// The words go from markup into a box, from there into a copy, and from the markup of that copy
// into a second box. Runs, the link, kinds of lists and levels must be the same at the end as
// after the first step.
TEST_F(ClipboardTest, textSurvivesTheWayThroughAnotherProgram)
{
    const auto first = box(), second = box();
    KTextStreamBase *text = textOf(first.get()), *copy = textOf(second.get());
    ASSERT_GT(insertHtml(text, 0,
                  "<p style=\"font-size:20pt\">one <b>two</b> <i><u>three</u></i> &lt;4&gt; <a href=\"http://a.b/c\">five</a></p>"
                  "<ul><li>point</li><ol><li>number</li></ol></ul>"),
        0);
    const QString formats = runs(text);
    EXPECT_TRUE(formats.startsWith("[20 one [b20 two[20  [iu20 three[20  <4> ")) << formats.toStdString();
    const auto data = vynMimeData::copyOfTexts({ { text, { 0, text->GetLength() - 1 } } });
    ASSERT_TRUE(data);
    // In plain text the level of the nested point is a tab before it, and neither bullets nor
    // numbers are written.
    EXPECT_EQ(data->text(), "one two three <4> five\npoint\n\tnumber");
    EXPECT_TRUE(data->html().contains("<a href=\"http://a.b/c\">"));
    ASSERT_GT(insertHtml(copy, 0, data->html()), 0);
    EXPECT_TRUE(htmlPage(htmlParagraphsOf(copy, { 0, copy->GetLength() - 1 })).contains("<a href=\"http://a.b/c\">"));
    EXPECT_EQ(runs(copy).toStdString(), formats.toStdString());
    // The first paragraph is no point, the second a bullet at level 0, the third a number one
    // level deeper, since its list lies inside the other.
    const int lists[] = { TxNoList, TxBulletList, TxNumberList }, levels[] = { 0, 0, 1 };
    for (int i = 0; i < 3; ++i) {
        tv_stdptr<KTextParaBase> para;
        int list = -1, level = -1;
        copy->GetCurTextPara(i, para.put(), nullptr);
        para->GetListType(&list, nullptr);
        para->GetOutline(&level);
        EXPECT_EQ(list, lists[i]) << i;
        EXPECT_EQ(level, levels[i]) << i;
        constexpr int WidthOfTen = 20 * 20 * 3 / 2; // twips: three signs, each half as wide as high
        // A hanging indent is a negative first line, so its sign is turned. For numbers it must be
        // at least 20 * 20 * 3 / 2 = 600 twips, or the words behind "10." would not begin where
        // the others do.
        EXPECT_GE(-TxIndent::amount(int(para->GetPropA(Pap::FirstIndent, nullptr, nullptr))), list == TxNumberList ? WidthOfTen : 0) << i;
    }
}

// Two texts with different formats go into one copy and are pasted as one. The first is taken from
// its middle, which shows that the positions of its runs are moved along with the words.
TEST_F(ClipboardTest, severalTextsKeepTheirFormatsTogether)
{
    const auto first = box(), second = box(), third = box();
    KTextStreamBase *title = textOf(first.get()), *body = textOf(second.get()), *target = textOf(third.get());
    ASSERT_GT(insertHtml(title, 0, "<p>one <b>two</b></p>"), 0);
    ASSERT_GT(insertHtml(body, 0, "<ol type=\"a\"><li>so</li></ol>"), 0);
    EXPECT_TRUE(htmlParagraphsOf(body, { 0, body->GetLength() - 1 }).startsWith("<ol type=\"a\"><li")) << "a reference to a) must still lead there";
    const TxBeanGCPRange all { 0, body->GetLength() - 1 };
    // The mark at the end can't be deleted, so the range leaves it out; then the same box takes
    // the second list.
    body->DeleteText(&all, 1, 0, 0);
    ASSERT_GT(insertHtml(body, 0, "<ul><li>point</li><ol><li><i>number</i></li></ol></ul>"), 0);
    // Position 4 is the t of "two", and the length of this part reaches over the closing paragraph
    // mark, as that of the second part does. The joined text still has no empty line between them.
    const auto data = vynMimeData::copyOfTexts({ { title, { 4, title->GetLength() - 4 } }, { body, { 0, body->GetLength() } } });
    ASSERT_TRUE(data);
    EXPECT_EQ(data->text(), "two\npoint\n\tnumber");
    int added = 0;
    ASSERT_EQ(S_OK, pasteText(data.get(), target, { 0, 0 }, PasteMode::KeepsFormat, &added));
    // The paste counts its letters in added, and the target's own last mark isn't one of them. The
    // level of the third line is no tab here, other than in the plain text: it is a property of
    // the paragraph, which the last check reads.
    EXPECT_EQ(target->text(0, added), "two\rpoint\rnumber");
    const QString formats = runs(target);
    EXPECT_TRUE(formats.contains("[b") && formats.contains("[i") && formats.indexOf("point") > 0) << formats.toStdString();
    tv_stdptr<KTextParaBase> last;
    int level = 0;
    target->GetCurTextPara(2, last.put(), nullptr);
    last->GetOutline(&level);
    EXPECT_EQ(1, level);
}

TEST_F(ClipboardTest, pointsOfAListKeepTheirNumbersTabsAndMarksElsewhere)
{
    const auto first = box(), second = box();
    KTextStreamBase *text = textOf(first.get()), *copy = textOf(second.get());
    ASSERT_GT(insertHtml(text, 0, "<ol start=\"3\"><li>three</li><li dir=\"rtl\"><s style=\"background-color:#ffff00;text-transform:uppercase\">four</s><sup>1</sup><pre>\t4.50</pre></li></ol>"), 0);
    // "three" and its mark take positions 0 to 5, so this part begins with the second point. Of
    // the whole length, 6 letters before it and the last mark are left out, which makes 7. The
    // list must then say start 4, or the point would become number 1 elsewhere.
    const QString fromFour = htmlParagraphsOf(text, { 6, text->GetLength() - 7 });
    for (const char *said : { "<ol start=\"4\">", "line-through", "background-color:#ffff00", "text-transform:uppercase", "<sup>", "<li dir=\"rtl\"" })
        EXPECT_TRUE(fromFour.contains(said)) << said << fromFour.toStdString();
    ASSERT_GT(insertHtml(copy, 0, fromFour), 0);
    // Both texts are compared as stored, from the second point on: this also covers the tab before
    // 4.50, which markup would fold into a space if it weren't kept on purpose.
    EXPECT_EQ(text->text(6).toStdString(), copy->text().toStdString());
}

TEST_F(ClipboardTest, commandsFromSlidesWaitInTerminals)
{
    const auto target = box();
    KTextStreamBase *text = textOf(target.get());
    // Escape, 0x9B and the delete sign steer terminals. The sequence in the middle is the one that
    // ends a bracketed paste, after which a shell would run what follows. Without the control
    // signs it is only the harmless text "[201~", while the tab stays and the line break becomes a
    // newline.
    constexpr char16_t command[] = u"ls\x1B[201~\x9B\t\v-l\x7F";
    // One less than the size of the array, which has a zero at its end that isn't part of the
    // text.
    text->InsertText(0, 0, command, int(std::size(command)) - 1, nullptr, 0);
    EXPECT_EQ("ls[201~\t\n-l", plainTextOf(text, { 0, text->GetLength() - 1 }).toStdString());
}

// A mail would load what they name, here and with whoever gets it.
TEST_F(ClipboardTest, namesOfFontsStayNamesInMarkup)
{
    const auto first = box();
    KTextStreamBase *text = textOf(first.get());
    ASSERT_GT(insertPlainText(text, 0, "words"), 0);
    // Each name tries another way out of the style: the first closes the attribute and the tag,
    // the second ends the declaration by a line break and a semicolon, the third would take away
    // the closing quote with its backslash.
    for (const char *name : { "x\"><img src=\"http://127.0.0.1/a\">", "x\n;background:url(http://127.0.0.1/a);y:'", "x\\" }) {
        {
            // The change has an undo step of its own in a block of its own, so the step is over
            // before the markup is read. Marking it as done keeps the change.
            KTransToolGuard step(&presentation->undo(), QStringLiteral("Font"));
            TextTarget({ wholeText(getCoreShapeOfApiShape(first.get())->textFrame()) }).changeFonts([&](IKTextFont *font, const TextPiece &) {
                return font->SetName(wstr(QString::fromLatin1(name)), IKTextFont::Latin);
            });
            step.done = 1;
        }
        const QString markup = htmlParagraphsOf(text, { 0, text->GetLength() - 1 });
        EXPECT_TRUE(markup.contains("font-family:'x")) << markup.toStdString();
        // The word url may stay in the markup as long as it is part of the quoted name. So what is
        // looked for are the signs that would end the quotes, and a tag that came into being.
        EXPECT_FALSE(markup.contains("<img") || markup.contains('\n') || markup.contains('\\')) << markup.toStdString();
    }
}

TEST_F(ClipboardTest, markupForOthersLeadsToNoScripts)
{
    const auto first = box();
    KTextStreamBase *text = textOf(first.get());
    ASSERT_GT(insertHtml(text, 0, "<p><a href=\"javascript:alert(1)\">words</a> <a href=\"notes.pdf\">more</a></p>"), 0);
    // The words of the first link stay, only the link around them goes. A relative name leads to
    // no script, and must come through unchanged.
    const QString markup = htmlParagraphsOf(text, { 0, text->GetLength() - 1 });
    EXPECT_TRUE(markup.contains("<a href=\"notes.pdf\">") && !markup.contains("javascript")) << markup.toStdString();
}

TEST_F(ClipboardTest, formsOfOthersLearnNoPlacesByLinks)
{
    const auto first = box();
    KTextStreamBase *text = textOf(first.get());
    tv_stdptr<IKDrawingDataMgr> data;
    ASSERT_EQ(S_OK, presentation->coreDocument()->getDrawingDataManager(data.put()));
    // Marks the presentation as one that came from somebody else. Its links to places of this
    // computer or of the network at home would tell their names to whoever gets the form back.
    drawing::linkFolderOf(data->pictureStore()).setOfStrangers(true);
    ASSERT_GT(insertHtml(text, 0, "<p><a href=\"mailbox:///home/ann/Mail/Inbox?number=1\">mail</a> <a href=\"file:///home/ann/offer.pdf\">file</a> <a href=\"imap://ann@mail.firm.example/fetch/Clients\">other mail</a> <a href=\"smb://nas.firm.example/ann/Clients\">folder</a> <a href=\"https://a.b/c\">page</a> <a href=\"www.firm.example\">firm</a></p>"), 0);
    tv_stdptr<IKHyperlinkMgr> links;
    ASSERT_EQ(S_OK, presentation->coreDocument()->hyperlinkManager(links.put()));
    // Of the six links only the page and the address that begins with www become links at all: the
    // mailbox, the file, the mail server and the shared folder are refused while the markup is
    // read.
    EXPECT_EQ(2, links->GetCount()) << "markup leaves out more";
    const QString markup = htmlParagraphsOf(text, { 0, text->GetLength() - 1 });
    // The name that is looked for at the end stands only in the addresses of the refused links,
    // not in their words, so it shows whether one of them got through. The words themselves stay.
    EXPECT_TRUE(markup.contains("https://a.b/c") && markup.contains("\"www.firm.example") && markup.contains("mail") && !markup.contains("ann")) << markup.toStdString();
}

TEST_F(ClipboardTest, gapsAndEmptyLinesStayInMarkup)
{
    const auto first = box(), second = box();
    KTextStreamBase *text = textOf(first.get()), *copy = textOf(second.get());
    // Has each kind of gap that markup swallows: spaces at the start, several in a row, an empty
    // paragraph, a line that begins with a break, and spaces behind a tab.
    const QString words = "  a   b\r\r\vc  d\t  e\r";
    // The stream has its own last paragraph mark, so the one in the words is cut off. Otherwise
    // there would be an empty paragraph too many, and the comparison below would fail.
    ASSERT_GT(insertPlainText(text, 0, words.chopped(1)), 0);
    const QString markup = htmlParagraphsOf(text, { 0, text->GetLength() - 1 });
    // Two plain spaces would be folded into one, a plain space right behind a tag could vanish,
    // and a paragraph with nothing in it would have no height.
    EXPECT_FALSE(markup.contains("  ") || markup.contains("> ") || markup.contains("\"></p>")) << markup.toStdString();
    ASSERT_GT(insertHtml(copy, 0, markup), 0);
    EXPECT_EQ(words.toStdString(), copy->text().toStdString());
}

TEST_F(ClipboardTest, emptyLinesOfCodeAreAsHighAsTheOthers)
{
    const auto shape = box();
    KTextStreamBase *text = textOf(shape.get());
    ASSERT_GT(insertHtml(text, 0, "<div style=\"white-space:pre;font-size:10pt\"><div>{</div><br><div>}</div></div>"), 0);
    // The text is a brace, its mark, the mark of the empty line and the other brace. Position 2 is
    // thus the empty line, which has no letter that could bring the 10 points along.
    for (const int at : { 0, 2, 3 }) {
        tv_stdptr<KTextFontBase> font;
        int size = 0;
        ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), nullptr));
        font->GetSize(&size);
        EXPECT_EQ(10 * TwipsPerPoint, size) << at;
    }
}

// "Pay 100 EUR" came into a mail as 1000.
TEST_F(ClipboardTest, lettersThatNobodySeesStayHere)
{
    const auto shape = box();
    KTextStreamBase *text = textOf(shape.get());
    ASSERT_GT(insertPlainText(text, 0, "Pay 1000 EUR", nullptr), 0);
    // A fill without any opacity hides a letter though it is still in the text.
    const auto clear = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(Qt::transparent))));
    zav::KPropertyBagRef look(getDefaultTextPropTable());
    look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(clear.get()));
    // Position 7 is the last zero of 1000. With it hidden people read 100, and the copy must say
    // the same, as plain text and as markup.
    ASSERT_EQ(S_OK, text->SetTextProp({ 7, 1 }, look.get(), TxMerge, 0, 0, nullptr));
    EXPECT_EQ("Pay 100 EUR", plainTextOf(text, { 0, text->GetLength() - 1 }));
    EXPECT_FALSE(htmlParagraphsOf(text, { 0, text->GetLength() - 1 }, HtmlGround::Page).contains(">0<"));
    drawing::EffectList shadow = drawing::EffectList::defaultEffect();
    // A shadow inside the letter paints it even where its fill doesn't. So the fill alone can't
    // decide whether a letter is hidden; the effects count, too.
    shadow.mutableInnerShadow().color = drawing::Color::fromQColor(Qt::black);
    shadow.mutableInnerShadow().distance = EmuPerPoint;
    const auto byShadow = zbase::adoptPtr(drawing::DlEffectList::NewInstance(shadow));
    zav::KPropertyBagRef drawn(getDefaultTextPropTable());
    drawn.set(Chp::Effects, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(byShadow.get())));
    ASSERT_EQ(S_OK, text->SetTextProp({ 7, 1 }, drawn.get(), TxMerge, 0, 0, nullptr));
    EXPECT_EQ("Pay 1000 EUR", plainTextOf(text, { 0, text->GetLength() - 1 })) << "people see it by its shadow";
    // Three lines came out as one where each ended so.
    const auto other = box();
    KTextStreamBase *lines = textOf(other.get());
    ASSERT_GT(insertPlainText(lines, 0, "make; rm\nrun", nullptr), 0);
    // Five letters from the semicolon on are hidden, the paragraph mark at position 8 among them.
    // The hidden words go and leave one space, but the break must stay: without it two commands
    // would become one line.
    ASSERT_EQ(S_OK, lines->SetTextProp({ 4, 5 }, look.get(), TxMerge, 0, 0, nullptr));
    EXPECT_EQ("make \nrun", plainTextOf(lines, { 0, lines->GetLength() - 1 }));
    const auto gap = box();
    KTextStreamBase *figures = textOf(gap.get());
    ASSERT_GT(insertPlainText(figures, 0, "45xx00", nullptr), 0);
    ASSERT_EQ(S_OK, figures->SetTextProp({ 2, 2 }, look.get(), TxMerge, 0, 0, nullptr));
    // The two hidden letters stood between figures, which were seen apart. One space keeps them
    // from being read as 4500. In the first text a space followed the hidden zero already, and no
    // second one is added.
    EXPECT_EQ("45 00", plainTextOf(figures, { 0, figures->GetLength() - 1 }));
}

TEST(PasteFormats, othersGetWordsInTheOrderThatIsSeen)
{
    // The first text turns its figures round by an override, so the copy has them in the order
    // that is seen, without the signs. In the second the override ends with its paragraph, and
    // figures in the next line stay as written. A closed isolate in Hebrew words remains, since it
    // does no more than keep "12-3" in order.
    constexpr struct {
        const char16_t *written, *seen;
    } cases[] = {
        { u"to \x202E" u"3210-987\x202C now", u"to 789-0123 now" },
        { u"\x202E" u"21\r\x2067 34", u"12\n 34" },
        { u"\x5D0 \x2066" u"12-3\x2069", u"\x5D0 \x2066" u"12-3\x2069" },
        { u"make\x1B[201~\vrun\x9B", u"make[201~\nrun" },
    };
    for (const auto &each : cases)
        EXPECT_EQ(QString::fromUtf16(each.seen), wordsForOthers(QString::fromUtf16(each.written)));
}

TEST_F(ClipboardTest, rowsOfWebTablesStayLinesAmongWords)
{
    const auto shape = box();
    KTextStreamBase *text = textOf(shape.get());
    ASSERT_GT(insertHtml(text, 0, "<table>\n<tr> <th>a</th>\n <th>b <i>c</i> </th></tr><tr><td><p>1</p></td><td></td><td>2<p>3</p></td></tr>"
                                  "<tr><td><p><br>\n</p></td><td><br></td><td><div><p>4</p></div></td></tr></table>"), 0);
    // Cells are parted by tabs and rows by paragraph marks. An empty cell keeps its tab, so the
    // row with 1 and 2 has two of them. The second paragraph of a cell becomes a line of its own.
    // Spaces and line breaks between the tags of the source leave no trace.
    EXPECT_EQ(text->data().text, QStringLiteral("a\tb c\r1\t\t2\r3\r\t\t4\r"));
}

TEST(PasteFormats, webPagesComeInAnyEncoding)
{
    // The page doesn't name its encoding, so htmlIn must find it from the bytes. The sentence is
    // Chinese, because letters of ASCII would look alike in two of these encodings.
    const QString page = QStringLiteral("<p>\u6211\u4eec\u4eca\u5929\u5728\u4f1a\u8bae\u5ba4\u5f00\u4f1a\uff0c\u8bf7\u5927\u5bb6\u51c6\u65f6\u53c2\u52a0</p>");
    for (const char *encoding : { "UTF-8", "GB18030", "UTF-16LE", "UTF-16BE" }) {
        QMimeData data;
        QTextCodec *codec = QTextCodec::codecForName(encoding);
        data.setData("text/html", codec->fromUnicode(page));
        EXPECT_EQ(page, htmlIn(&data)) << encoding;
    }
}

TEST(PasteFormats, textsComeFromTheFormatThatSaysMost)
{
    // Each case has the same words as markup and as rich text, where one of them knows more. A
    // field's result, a number such as 1.1, brackets round a number, several spaces in a row or
    // the end of a cell come from the rich text. When that one lacks something, or its cells don't
    // match those of the markup, the markup stands.
    const struct {
        const char *page, *rich, *words;
    } cases[] = {
        { "<p>claim , or", "claim {\\field{\\*\\fldinst REF x}{\\fldrslt 1.1}}, or", "claim 1.1, or|" },
        { "<ol><li>a<ol><li>b</ol></ol>", "{\\listtext 1.\\tab}a\\par{\\listtext 1.1\\tab}\\ilvl1 b", "a|1.1\tb|" },
        { "<ol type=a><li>a</ol>", "{\\listtext (a)\\tab}a", "(a) a|" },
        { "<p>claim 1.1, or", "{\\i claim , or}", "claim 1.1, or|" },
        { "<p>x   is 5", "x   is 5", "x   is 5|" },
        { "<table><tr><td>a<td>claim</table>", "\\trowd\\intbl a\\cell claim 1\\cell\\row", "a|claim 1|" },
        { "<table><tr><td colspan=2>a</table>", "\\trowd\\intbl abc\\cell d\\cell\\row", "a|" },
    };
    for (const auto &c : cases) {
        QMimeData data;
        data.setData("text/html", c.page);
        // The cases leave out the header of rich text, and get it here.
        data.setData("text/rtf", QByteArray("{\\rtf1 ") + c.rich + '}');
        const KImportHtml page = wholePageIn(&data);
        QString words;
        const auto add = [&words](const std::vector<HtmlParagraph> &paragraphs) {
            for (const HtmlParagraph &paragraph : paragraphs) {
                // Numbers of the list itself are written out, to make "(a) a" visible. Style 3 is
                // left out, which is why the first point of the second case reads only "a".
                words += paragraph.list == HtmlParagraph::Number && paragraph.numbering != 3 ? numberText(paragraph.numbering, 1) + ' ' : QString();
                for (const HtmlRun &run : paragraph.runs)
                    words += run.text;
                words += '|';
            }
        };
        // A piece holds paragraphs, a table or both; each paragraph ends with a bar, so cells and
        // lines look the same in the result.
        for (const HtmlPiece &piece : page.pieces()) {
            add(piece.paragraphs);
            for (const KHtmlTableCell &cell : piece.table ? piece.table->cells : std::vector<KHtmlTableCell>())
                add(cell.paragraphs);
        }
        EXPECT_EQ(c.words, words.toStdString()) << c.page;
    }
}

/// Markup names files among the temporary ones that belong to other programs as well.
TEST(PasteFormats, picturesOfDocumentsComeFromTheirText)
{
    // The red picture is a real file that the markup names. The blue one exists only in the rich
    // text. So the colour tells where a picture came from, and red must not appear.
    QTemporaryFile other(QDir::tempPath() + "/vynXXXXXX.png");
    QImage red(8, 8, QImage::Format_RGB32), blue = red;
    red.fill(Qt::red);
    blue.fill(Qt::blue);
    ASSERT_TRUE(other.open() && red.save(&other, "PNG") && other.flush());
    QByteArray own;
    QBuffer buffer(&own);
    ASSERT_TRUE(buffer.open(QIODevice::WriteOnly) && blue.save(&buffer, "PNG"));
    // Only the group with pngblip in shppict is the picture of the page. The others hold the two
    // bytes 0102: the second copy for old readers, the drawing of a shape and the picture of a
    // bullet. Taking one of them would shift all later pictures to the wrong places.
    const QByteArray hex = "{\\*\\shppict{\\pict{\\*\\blipuid 12ab}\\pngblip\\picw8 " + own.toHex() + "}}{\\nonshppict{\\pict\\wmetafile8 0102}}"
                           "{\\shprslt{\\par\\{{\\pict\\wmetafile8 0102}}}{\\*\\listpicture{\\pict\\pngblip 0102}}";
    // The same picture as hexadecimal digits, then as raw bytes whose count stands behind bin, and
    // at last none. Raw bytes may contain braces, so a reader must skip by that count and not look
    // for the end of the group.
    for (const QByteArray &text : { hex, "{\\pict\\pngblip\\bin" + QByteArray::number(own.size()) + ' ' + own + '}', QByteArray("none") }) {
        QMimeData data;
        data.setData("text/html", "<p>text<img width=8 src=\"" + QUrl::fromLocalFile(other.fileName()).toEncoded() + "\">");
        data.setData("text/rtf", "{\\rtf1 text " + text + '}');
        const KImportHtml page = wholePageIn(&data);
        ASSERT_EQ(2u, page.pieces().size());
        const auto bytes = page.importImage(page.pieces()[1]);
        // Without a picture in the rich text there are no bytes at all, though the file that the
        // markup names exists and could be read.
        EXPECT_EQ(text == "none" ? QByteArray() : own, bytes ? bytes->read() : QByteArray());
        QSizeF size;
        EXPECT_EQ("", page.fileToAskFor(page.pieces()[1], &size)) << "a page would see whether it guessed right";
    }
}

/// They guess what lies beside a presentation. Documents name people's own files.
TEST_F(ClipboardTest, copiedPagesLeadToNoFiles)
{
    // Two links lead to the web, three only guess a path, and one names a file in full. Each is
    // written both as a table of markup and as fields of rich text, since these take different
    // ways into the slide.
    const QStringList web { "https://a.example/plan.pptx", "mailto:ann@a.example" }, guesses { "plan.pptx", "../plan.pptx", "/home/ann/plan.pptx" };
    const QString file = QStringLiteral("file:///home/ann/plan.pptx");
    QString table, rich;
    for (const QString &link : web + guesses + QStringList(file)) {
        table += QStringLiteral("<tr><td><a href=\"%1\">Roses</a><td>1").arg(link);
        rich += QStringLiteral("{\\field{\\*\\fldinst HYPERLINK \"%1\"}{\\fldrslt Roses}} ").arg(link);
    }
    const std::pair<const char *, QByteArray> copies[] = { { "text/html", "<table>" + table.toUtf8() + "</table>" }, { "text/rtf", "{\\rtf1 " + rich.toUtf8() + '}' } };
    for (const auto &[type, markup] : copies) {
        for (const bool isDocument : { false, true }) {
            QMimeData data;
            data.setData(type, markup);
            if (isDocument)
                data.setData("application/x-openoffice-objectdescriptor-xml;windows_formatname=\"Star Object Descriptor (XML)\"", "x");
            ShapeList added;
            ASSERT_EQ(S_OK, pasteOntoPage(&data, slide()->getShapeTree(), {}, &added)) << type;
            QStringList links;
            // The visitor may change each address and gives back what shall stand. It returns the
            // same one, so this only collects them.
            eachAddress(presentation, [&links](const QString &link) { return links << link, link; });
            // From a page the two web links remain, from a document the full file address as well.
            // The three guesses are dropped in both.
            EXPECT_EQ((isDocument ? web + QStringList(file) : web).join(' '), links.join(' ')) << type;
            // Links of shapes that stay on the slide would be collected again in the next turn.
            for (drawing::AbstractShape *shape : added)
                shape->getParent()->removeChild(shape);
        }
    }
}

TEST(PasteFormats, theBestFormatThatThePaneTakes)
{
    using F = PasteFormatKind;
    const QStringList page { "text/html", "text/plain" }, picture { "text/html", "image/png", "image/svg+xml" };
    // Each pane takes only some kinds. Markup has priority 96 and plain text 95, yet a usual paste
    // takes the text and only KeepsFormat the markup. Among pictures the priorities decide: SVG
    // with 89 comes before PNG with 88, and JPEG with 80 before GIF with 70.
    const struct {
        QStringList types;
        int pane;
        PasteMode mode;
        F expected;
    } cases[] = {
        { page, SlideView, PasteMode::Usual, F::Text },
        { page, SlideView, PasteMode::KeepsFormat, F::Html },
        { page, SorterView, PasteMode::Usual, F::None },
        { { "text/plain", "Art::Table ClipFormat" }, SlideView, PasteMode::Usual, F::Shapes },
        { { "application/x-qt-windows-mime;VALUE=\"Art::GVML ClipFormat\"" }, SlideView, PasteMode::Usual, F::Shapes },
        { { "application/x-vyn;name=\"PowerPoint 14.0 Slides Package\"" }, SorterView, PasteMode::Usual, F::Slides },
        { { "PNG", "text/plain" }, OutlineView, PasteMode::Usual, F::Text },
        { { "PNG" }, SlideView, PasteMode::Usual, F::Png },
        { { "image/png", "text/plain" }, NotesView, PasteMode::Usual, F::Text },
        { { "image/png", "image/svg+xml", "image/bmp" }, SlideView, PasteMode::Usual, F::Svg },
        { { "image/jpeg;quality=9", "image/gif" }, SlideView, PasteMode::Usual, F::Jpeg },
        { { "application/x-other" }, SlideView, PasteMode::Usual, F::None },
        { page, PrintPreviewView, PasteMode::Usual, F::None },
    };
    for (const auto &c : cases) {
        QMimeData data;
        EXPECT_EQ(choosePasteFormat(dataWith(&data, c.types), c.pane, c.mode).format, c.expected)
            << c.types.join(' ').toStdString() << " in " << c.pane;
    }
    QMimeData fromBrowser;
    dataWith(&fromBrowser, picture);
    // Replaces the markup that dataWith wrote by one that holds a single image. The sign > within
    // its alt text must not be taken for the end of the tag, or the rest would look like words.
    fromBrowser.setData("text/html", "<meta charset=utf-8><img src=\"http://x/y.png\" alt=\"a > b\">");
    EXPECT_TRUE(isPicture(choosePasteFormat(&fromBrowser, SlideView).format));
    // Pages that paint it themselves offer nothing but markup, and perhaps its address.
    const QByteArray dot = "<img src=\"data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==\">";
    for (const bool withText : { false, true }) {
        QMimeData markup;
        markup.setData("text/html", dot);
        if (withText)
            markup.setText("http://x/y.png");
        // Here the markup itself carries the picture, and no picture format is offered. The slide
        // must take the markup even where an address stands beside it as text. Notes take no
        // pictures, so they get the address or nothing.
        EXPECT_EQ(F::Html, choosePasteFormat(&markup, SlideView).format) << withText;
        EXPECT_EQ(withText ? F::Text : F::None, choosePasteFormat(&markup, NotesView).format) << withText;
    }
    // Two images, or words round one, are a page: its markup holds more than a picture format
    // could bring.
    for (const char *markup : { "<img src=a><img src=b>", "<p>see <img src=a></p>" }) {
        QMimeData more;
        more.setData("text/html", markup);
        EXPECT_FALSE(isMimeDataHasOnlyOneHtmlImage(&more)) << markup;
    }
}

// People copied words of a page, and had their own key in the middle of a slide.
TEST(PasteFormats, webPagesNameNoFilesOfPeoples)
{
    const QTemporaryDir folder;
    const QString deck = folder.filePath("salaries.pptx");
    // Opening for writing makes an empty file, which is closed again at once. The name and the
    // place are enough for what follows.
    ASSERT_TRUE(QFile(deck).open(QFile::WriteOnly));
    // The count says whether the files may be taken. Types that a page or a browser leaves mean
    // no, even though the addresses name a file that exists. With application/x-moz-file, or with
    // the type of a chat program beside the markup, the files were really copied.
    for (const auto &[formats, count] : { std::pair("text/x-moz-url-priv", 0), std::pair("_NETSCAPE_URL", 0), std::pair("org.webkitgtk.WebKit.custom-pasteboard-data", 0), std::pair("text/html", 0),
             std::pair("_NETSCAPE_URL application/x-moz-file", 1), std::pair("text/html QQ_Unicode_RichEdit_Format", 1) }) {
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(deck) });
        data.setText("words");
        for (const QString &format : QString::fromLatin1(formats).split(' ')) // the last one only the browser itself can add
            data.setData(format, "x");
        EXPECT_EQ(count, filesIn(&data).size());
        EXPECT_EQ(count, presentationsIn(&data).size());
        // When the files are refused the words are still pasted, so the user gets what was marked
        // on the page.
        EXPECT_EQ(count ? PasteFormatKind::Files : PasteFormatKind::Text, choosePasteFormat(&data, SlideView).format);
    }
    ASSERT_TRUE(QDir(folder.path()).mkpath(".ssh") && QDir(folder.path()).mkpath(".cache") && QFile(folder.filePath(".ssh/sky.png")).open(QFile::WriteOnly) && QFile(folder.filePath(".ssh/key")).open(QFile::WriteOnly)
        && QFile(folder.filePath(".cache/photo.png")).open(QFile::WriteOnly));
    // Without a sign of who copied them, the path decides. The way through /proc leads to the same
    // presentation, but is refused. In hidden folders a picture is taken and a key without an
    // ending isn't: sky.png and key lie side by side.
    for (const auto &[file, isTaken] : { std::pair(deck, true), std::pair("/proc/self/root" + deck, false), std::pair(folder.filePath(".ssh/key"), false), std::pair(folder.filePath(".cache/photo.png"), true), std::pair(folder.filePath(".ssh/sky.png"), true) }) {
        QMimeData kept; // by a desktop that doesn't tell who copied it
        kept.setUrls({ QUrl::fromLocalFile(file) });
        EXPECT_EQ(isTaken, !filesIn(&kept).isEmpty()) << file.toStdString();
    }
}

// Desktops ask for each format before the program is gone, and had nothing when there were too many.
TEST_F(ClipboardTest, programsThatEndOfferOnePicture)
{
    const auto data = vynMimeData::copyOfPages({ slide() });
    ASSERT_TRUE(data);
    // The flag belongs to the class and not to one copy, so it is set back right after the list is
    // read, before the first check. Otherwise later tests would find copies with one picture only.
    vynMimeData::VynMimeData::isProgramEnding = true;
    const QStringList left = data->formats();
    vynMimeData::VynMimeData::isProgramEnding = false;
    // The pattern covers names with image, metafile, PNG and JPG in any case, so the office names
    // of pictures count, too. What the program itself can paste again must stay in the list.
    EXPECT_EQ(QStringList("image/png"), left.filter(QRegularExpression("image|metafile|PNG|JPG", QRegularExpression::CaseInsensitiveOption)));
    EXPECT_TRUE(left.contains(vynMimeData::SlidesPackage) && left.contains(vynMimeData::EmbeddedFile));
    EXPECT_TRUE(!data->hasImage() && !vynMimeData::pictureIn(data.get()).isNull()) << "managers of clipboards would ask for thirty kinds of pictures";
}

TEST_F(ClipboardTest, slidesTellWhatTheyAreAndComeAsAnObject)
{
    const auto data = vynMimeData::copyOfPages({ slide() });
    ASSERT_TRUE(data);
    // The record has 16 bytes. That matters below, where it is cut at 0, 3, 7 and 15 bytes, each
    // time before its end.
    EXPECT_EQ(ownData(data.get(), vynMimeData::Descriptor).toHex(), "00f004000000" "00c000c00400" "00000200");
    EXPECT_TRUE(vynMimeData::comesFrom(data.get(), presentation->coreDocument()));
    EXPECT_FALSE(vynMimeData::comesFrom(data.get(), program.addPresentation()->coreDocument()));
    const QByteArray object = ownData(data.get(), vynMimeData::EmbeddedFile), name = ownData(data.get(), vynMimeData::ObjectDescriptor);
    EXPECT_TRUE(object.startsWith("\xD0\xCF\x11\xE0"));
    // 52 bytes come before the name, 16 characters take 32, and the closing zero 2: 86. The record
    // begins with its own size, lowest byte first, so the first byte is 86 as well.
    EXPECT_EQ(name.size(), 86); // a name of 16 characters
    EXPECT_EQ(name.at(0), 86);
    ISlideBase *layout = slide()->getFollowedSlide(), *master = layout->getFollowedSlide();
    EXPECT_EQ(vynMimeData::readDataDescriptorFromMime(vynMimeData::copyOfPages({ layout }).get()), vynMimeData::LayoutsCopied);
    // A layout that is copied together with its master counts as masters, since the master brings
    // its layouts' ground. Neither kind offers pictures.
    EXPECT_EQ(vynMimeData::readDataDescriptorFromMime(vynMimeData::copyOfPages({ layout, master }).get()), vynMimeData::MastersCopied);
    EXPECT_FALSE(vynMimeData::copyOfPages({ layout, master })->hasImage());
    EXPECT_FALSE(vynMimeData::copyOfPages({ layout, master })->hasFormat("image/png"));
    // Torn records give nothing, and end.
    QMimeData torn;
    for (const int size : { 0, 3, 7, 15 }) {
        // The name is taken from the list of formats, as the toolkit may wrap names without a
        // slash. A wrong name would make this loop pass without reading any record.
        torn.setData(data->formats().filter("Data Descriptor").value(0), ownData(data.get(), vynMimeData::Descriptor).left(size));
        EXPECT_EQ(vynMimeData::readDataDescriptorFromMime(&torn), vynMimeData::NothingKnown) << size;
    }
}

TEST_F(ClipboardTest, whatOtherProgramsEmbedComesWithItsFile)
{
    QBuffer document, kind;
    document.open(QIODevice::WriteOnly);
    kind.setData("application/vnd.oasis.opendocument.spreadsheet");
    kind.open(QIODevice::ReadOnly);
    // An archive with nothing but its mimetype entry is the smallest file from which the kind of
    // document can be told.
    opc::KZipWriter writer(&document);
    writer.store("mimetype", &kind);
    ASSERT_TRUE(writer.finish());
    QImage picture(40, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // The second turn offers only the first 20 bytes, too few for an archive. The format is still
    // chosen as an object, by its name alone, and the paste must then fall back on the picture.
    for (const bool isWhole : { true, false }) {
        QMimeData data;
        data.setData("application/x-openoffice-embed-source-xml;windows_formatname=\"Star Embed Source (XML)\"",
            isWhole ? document.data() : document.data().left(20));
        data.setImageData(picture);
        ASSERT_EQ(choosePasteFormat(&data, SlideView).format, PasteFormatKind::Object);
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(&data, slide()->getShapeTree(), {}, &added));
        ASSERT_EQ(1, added.size());
        EXPECT_EQ(isWhole, KVynOleCoreObject::isObject(added[0])) << "else the picture is better than nothing";
        if (isWhole) {
            // The ending comes from the mimetype entry: a spreadsheet becomes ods. The bytes are
            // kept as they came, not written anew.
            EXPECT_EQ(KVynOleCoreObject(added[0]).file().name, "Object.ods");
            EXPECT_EQ(KVynOleCoreObject(added[0]).file().bytes, document.data());
        }
        // Whoever gets a form back would read all of the document, of which people see a picture.
        placesOf(presentation)->setMayGoBack(true);
        for (const PasteDataType type : { PasteDefault, PasteObject }) {
            PasteWish wish;
            wish.type = type;
            ShapeList inForm;
            // A usual paste succeeds in each case, with a picture in place of the object. Who asks
            // for an object gets it, or an error when the file is broken, but no picture instead.
            ASSERT_EQ(type == PasteDefault || isWhole, SUCCEEDED(pasteOntoPage(&data, slide()->getShapeTree(), wish, &inForm)));
            EXPECT_EQ(type == PasteObject && isWhole, !inForm.isEmpty() && KVynOleCoreObject::isObject(inForm[0])) << "people may ask for it";
        }
        // The presentation serves both turns, and the next one must begin with a usual paste that
        // may embed the file.
        placesOf(presentation)->setMayGoBack(false);
    }
}

/// As the toolkit hands over what another program offers.
struct OtherProgramsData : QInternalMimeData {
    QHash<QString, QByteArray> offered;

protected:
    bool hasFormat_sys(const QString &type) const override { return offered.contains(type); }
    QStringList formats_sys() const override { return offered.keys(); }
    QVariant retrieveData_sys(const QString &type, QVariant::Type) const override { return offered.value(type); }
};

TEST_F(ClipboardTest, otherProgramsBringNoPrivatePictures)
{
    const QTemporaryDir work;
    QImage secret(40, 20, QImage::Format_RGB32);
    secret.fill(Qt::red);
    ASSERT_TRUE(secret.save(work.filePath("secret.png")));
    const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='40' height='20'>"
                               "<rect width='40' height='20' fill='blue'/><image width='40' height='20' xlink:href='" + work.filePath("secret.png").toUtf8() + "'/></svg>";
    OtherProgramsData data;
    // The bytes are SVG under the name of another picture format. A reader that goes by the
    // contents would paint them, and load the file to which the drawing refers.
    data.offered.insert("image/webp", drawing);
    ShapeList added;
    ASSERT_EQ(S_OK, pasteOntoPage(&data, slide()->getShapeTree(), {}, &added));
    ASSERT_EQ(1, added.size());
    // The referred picture is red and covers the whole drawing, the rectangle under it is blue.
    // Blue in the middle therefore shows that the drawing was painted without opening the file.
    EXPECT_EQ(added[0]->picture().blip().blipAtom()->image().toImage().pixelColor(20, 10), QColor(Qt::blue));
}

TEST_F(ClipboardTest, picturesComeAsLargeAsTheyWereSeen)
{
    const auto widthOf = [this](const QMimeData &data, PasteDataType type) {
        ShapeList added;
        EXPECT_EQ(S_OK, pasteOntoPage(&data, slide()->getShapeTree(), { type }, &added));
        // Anything but a single shape gives 0, which none of the expected widths is near to.
        return added.size() == 1 ? added[0]->extents().width() / EmuPerPoint : 0;
    };
    // Programs tell any low resolution for pixels of the screen.
    for (const auto &[dots, expected] : { std::pair { 72, 75.0 }, { 96, 75.0 }, { 300, 24.0 } }) {
        QImage pixels(100, 100, QImage::Format_RGB32);
        pixels.fill(Qt::red);
        // Pictures store dots per metre, and an inch is 0.0254 metres.
        pixels.setDotsPerMeterX(qRound(dots / 0.0254));
        pixels.setDotsPerMeterY(qRound(dots / 0.0254));
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        pixels.save(&file, "png");
        QMimeData data;
        data.setData("image/png", file.data());
        EXPECT_NEAR(widthOf(data, PastePng), expected, 0.1) << dots;
    }
    // Of shapes with what is painted around them, of slides half.
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(box().get());
    shape->setExtents(QSizeF(200, 100) * EmuPerPoint);
    drawing::Outline line = shape->outline();
    line.setFill(drawing::Fill(drawing::Color(drawing::Color::Accent2)));
    line.setWidth(6 * EmuPerPoint);
    shape->setOutline(line);
    // Half of the 6 points of the line lies outside on each side, so 200 becomes 206. Without it
    // the pasted picture would be a little smaller than the shape it came from. The tolerance
    // leaves room for whole pixels.
    EXPECT_NEAR(widthOf(*vynMimeData::copyOfShapes({ shape }), PastePng), 206, 0.8);
    EXPECT_NEAR(widthOf(*vynMimeData::copyOfPages({ slide() }), PastePng), pageSizeOf(shape).width() / 2, 0.5);
}

TEST_F(ClipboardTest, markupBecomesShapesBelowEachOther)
{
    QMimeData page;
    page.setText("all of it");
    // Words, a table and a list make three pieces, and each becomes a shape. The cells bring a
    // pattern and a border, the columns widths of 100 and 400.
    page.setHtml("<p style='font-size:9pt'>before <span style='font-size:12pt'>it</span></p>"
                 "<table><col width=100><col width=400><tr><td style='background:yellow;mso-pattern:red gray-50'>a<td>b<tr><td style='border:2pt solid red'>c<td>d</table>"
                 "<ul><li>after<li>it</ul>");
    const auto widthsDiffer = [](const objtable::TableGraphic *table) {
        // The first border lies at 0, so the second one is the width of the first column. The
        // other column must be four times as wide, after the markup and again after the way back.
        EXPECT_NEAR(4, (table->columnBorders()[2] - table->columnBorders()[1]) / double(table->columnBorders()[1]), 0.05);
    };
    for (const PasteMode mode : { PasteMode::Usual, PasteMode::KeepsFormat }) {
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(&page, slide()->getShapeTree(), { PasteDefault, mode }, &added));
        ASSERT_EQ(3, added.size());
        const auto *table = dynamic_cast<const objtable::TableGraphic *>(added[1]->getGraphicData());
        ASSERT_TRUE(table);
        widthsDiffer(table);
        EXPECT_EQ("a\tb\nc\td", vynMimeData::copyOfShapes({ added[1] })->text().trimmed().toStdString());
        const auto all = vynMimeData::copyOfShapes({ added[0], added[1], added[2] });
        EXPECT_EQ("before it\na\tb\nc\td\nafter\nit", all->text().toStdString());
        EXPECT_TRUE(all->html().contains("<table"));
        // What other programs get of it, and what they give back.
        QMimeData own;
        // The table's own markup goes back as if another program had sent it. It has no words
        // round it, and so gives one shape with the same columns.
        own.setHtml(htmlOf(table, table->wholeRange()));
        EXPECT_TRUE(own.html().contains("background-color:#ffff00;mso-pattern:#ff0000 gray-50;"));
        ShapeList again;
        ASSERT_EQ(S_OK, pasteOntoPage(&own, slide()->getShapeTree(), { PasteDefault, mode }, &again));
        ASSERT_EQ(1, again.size());
        widthsDiffer(dynamic_cast<const objtable::TableGraphic *>(again[0]->getGraphicData()));
        // The shape must go before the next turn, as the shapes on the slide may decide where new
        // ones find room.
        again[0]->getParent()->removeChild(again[0]);
        for (int i = 1; i < 3; ++i)
            EXPECT_NEAR(added[i - 1]->offset().y() + added[i - 1]->extents().height(), added[i]->offset().y(), 2) << i;
        const QString text = runs(dynamic_cast<KTextStreamBase *>(added[0]->textFrame()->textstream()));
        // 9 and 12 points arrive as 18 and 24: letters of pages are small for a slide, so both are
        // doubled and keep their proportion. Without KeepsFormat the sizes are those of the
        // target.
        EXPECT_EQ(mode == PasteMode::KeepsFormat, text.contains("[18 before [24 it")) << text.toStdString();
        for (drawing::AbstractShape *shape : added)
            shape->getParent()->removeChild(shape);
    }
}

// Pages of strangers may hold what takes minutes to lay out.
TEST_F(ClipboardTest, bringsBooksButNoMillionLines)
{
    const QString line(60, 'a'), smiley = QString::fromUtf8("\U0001F600");
    // The book has 20000 lines of 61 signs, far more text than the others, and must come whole.
    // The rest is cut for other reasons: too many lines, too many changes of format or link, or
    // letters that are costly to lay out. Each smiley takes two units of UTF-16.
    const struct { const char *name; QString text; bool isHtml, isWhole; } cases[] = {
        { "book", (line + '\n').repeated(20000), false, true },
        { "lines", QStringLiteral("a\n").repeated(500000), false, false },
        { "empty lines", QStringLiteral("<pre>") + QStringLiteral("\n").repeated(500000), true, false },
        { "smileys", smiley.repeated(50000), false, false },
        { "page", QStringLiteral("<p>") + smiley.repeated(9000) + QStringLiteral("<p>a").repeated(9), true, false },
        { "coloured words", QStringLiteral("<b>a</b>b").repeated(100000), true, false },
        { "links", QStringLiteral("<a href=\"http://a/\">one</a><a href=\"http://b/\">two</a>").repeated(30000), true, false },
    };
    int cuts = 0;
    // The hook is shared by the whole program. The former one is kept and put back at the end,
    // since this one refers to a counter that dies with the test.
    const auto hears = std::exchange(PasteLimit::onCut(), [&cuts] { ++cuts; });
    for (const auto &c : cases) {
        QMimeData data;
        c.isHtml ? data.setHtml(c.text) : data.setText(c.text);
        const auto target = box();
        cuts = 0;
        ASSERT_EQ(S_OK, pasteText(&data, textOf(target.get()), {}, PasteMode::KeepsFormat)) << c.name;
        // A cut is told once for each paste, however many places the limit was met in.
        EXPECT_EQ(!c.isWhole, cuts == 1) << c.name;
        const int length = textOf(target.get())->GetLength();
        // Markup is longer than its words, so only the book can be measured by its source. What is
        // cut must still bring more than 10000 letters, and fewer than 100000.
        EXPECT_TRUE(c.isWhole ? length >= c.text.size() : length > 10000 && length < 100000) << c.name << length;
    }
    PasteLimit::onCut() = hears;
}

TEST_F(ClipboardTest, textsOfDocumentsKeepWhatPeopleEmphasised)
{
    QMimeData data;
    data.setText("one two");
    // Sizes in rich text are half points: 80 is 40 points, while a box has 18. The usual paste
    // keeps bold and leaves the size, KeepsFormat takes both, and PlainText neither.
    data.setData("text/rtf", "{\\rtf1\\ansi\\fs80 one {\\b two}}");
    const std::pair<PasteMode, const char *> cases[] = { { PasteMode::Usual, "[18 one [b18 two" }, { PasteMode::KeepsFormat, "[40 one [b40 two" },
        { PasteMode::PlainText, "[18 one two" } };
    for (const auto &[mode, expected] : cases) {
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        ASSERT_EQ(S_OK, pasteText(&data, text, {}, mode));
        EXPECT_EQ(expected, runs(text).toStdString());
    }
    const auto target = box();
    KTextStreamBase *text = textOf(target.get());
    // Hebrew and Latin lines in turn, one text that is Hebrew alone, and one as markup. The same
    // box is used for all of them, so a direction left over from the text before would be noticed.
    for (const char *const plain : { "שלום (abc)\nabc", "abc\nשלום\nabc", "שלום", "<p>abc</p><p>שלום</p><p>abc</p>" }) {
        data.clear();
        data.setText(QString::fromUtf8(plain));
        if (*plain == '<')
            data.setHtml(data.text());
        // Everything but the last mark is replaced. That mark keeps the properties of the
        // paragraph before, which the paste must set anew.
        ASSERT_EQ(S_OK, pasteText(&data, text, { 0, text->GetLength() - 1 }, PasteMode::Usual));
        for (int i = 0; i < text->GetParaCount(); ++i) {
            tv_stdptr<KTextParaBase> para;
            TxBeanGCPRange where;
            text->GetCurTextPara(i, para.put(), &where);
            // The lowest bit of the property is the direction itself, so the others are masked
            // out.
            EXPECT_EQ(text->text(where.start, where.length).isRightToLeft(), bool(int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1))
                << "each paragraph runs as it is read: " << plain << i;
        }
    }
}

TEST_F(ClipboardTest, wordsOfWebPagesSayTheSame)
{
    const struct {
        const char *html, *plain, *text;
        int changed; ///< letters that are raised, lowered or struck out
        bool isList;
    } cases[] = {
        { "<p><b>10</b><sup>6</sup> <a href='http://x/y'>CO</a><sub>2</sub></p>", "106 CO2", "106 CO2\r", 2, false },
        { "<ol><li>one<li>two</ol>", "one\ntwo", "one\rtwo\r", 0, true },
        { "<p><s>bus</s> <b>walk</b></p>", "bus walk", "bus walk\r", 3, false }, // what was taken back isn't said again
        { "<p><b>one</b></p><p>two</p>", "one\n\ntwo", "one\r\rtwo\r", 0, false },
        { "<ul><li>one <img alt='E=m' src=a.png></ul>", "one E=m", "one E=m\r", 0, false }, // nothing gets lost
        { "<p>Now <span class=a-offscreen>$24.99</span><span aria-hidden=true>$24<sup>99</sup></span>", "Now $24.99$2499", "Now $24.99\r", 0, false },
        { "<p style='font-size:16px'>CO<span style='position:relative;bottom:-0.3em;font-size:11px'>2</span> m<span style='vertical-align:0.4em;font-size:70%'>2</span>", "CO2 m2", "CO2 m2\r", 2, false },
        { "<google-sheets-html-origin><table><tr><td>a<br>b</table>", "\"a\nb\"\n", "a\vb\r", 0, false },
        { "<p><input type=checkbox checked> Book", "Book", "\u2611 Book\r", 0, false },
    };
    for (const auto &c : cases) {
        QMimeData data;
        data.setHtml(c.html);
        data.setText(c.plain);
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        ASSERT_EQ(S_OK, pasteText(&data, text, {}, PasteMode::Usual));
        EXPECT_EQ(c.text, text->data().text.toStdString());
        int changed = 0, list = TxNoList;
        for (const TxSpan &span : text->data().spans) {
            // Counts letters and not runs, so "bus" gives 3. Raised and lowered letters both have
            // the position property.
            changed += span.chp.has(Chp::Position) || span.chp.has(Chp::Strike) ? span.length : 0;
            EXPECT_FALSE(span.chp.has(Chp::Bold) || span.chp.has(Chp::Actions)) << c.html;
        }
        EXPECT_EQ(c.changed, changed) << c.html;
        tv_stdptr<KTextParaBase> para;
        ASSERT_EQ(S_OK, text->GetCurTextPara(0, para.put(), nullptr));
        para->GetListType(&list, nullptr);
        EXPECT_EQ(c.isList, list == TxNumberList) << c.html;
        // One case is a spreadsheet's table with a single cell. It is pasted as words, with its
        // break inside the cell kept as a line break.
        EXPECT_FALSE(hasCells(&data, PasteMode::Usual));
    }
    QMimeData list; // as text programs copy it
    list.setHtml("<ol><li>one</ol>");
    list.setText("1.\tone");
    EXPECT_FALSE(hasCells(&list, PasteMode::Usual)) << "a point is no row of a table";
    QMimeData sheet;
    // The plain text has three columns, the markup two: the one with 4.10 was hidden. The markup
    // must win here, or figures would appear that the sender did not see.
    sheet.setHtml("<google-sheets-html-origin><table><tr><td>Tea<td>9.90</table>");
    sheet.setText("Tea\t4.10\t9.90\n");
    const auto target = box();
    ASSERT_EQ(S_OK, pasteText(&sheet, textOf(target.get()), {}, PasteMode::Usual));
    EXPECT_EQ("Tea\t9.90\r", textOf(target.get())->data().text.toStdString()) << "a hidden column stays away";
}

TEST_F(ClipboardTest, wordsThatStandOutByTheirColourKeepIt)
{
    QMimeData data;
    data.setText("a");
    data.setData("text/rtf", "{\\rtf1}");
    data.setHtml("<p style='color:#0000ff'>title</p><p><span style='color:#000000'>usual </span><span style='color:#ff0000'>red</span> "
                 "<span style='color:#ffffff'>gone</span></p><p><span style='color:#ff0000'>Ba</span><span style='color:#0000ff'>na</span>"
                 "<span style='color:#ff0000'>ne</span></p><p>x <span style='background:#ffff00'>marked</span></p>");
    const auto target = box(), other = box();
    // A box without a fill has the slide as its ground, so colours are judged against that.
    for (auto *shape : { target.get(), other.get() })
        textOf(shape)->GetTextFrame()->hostShape()->setFill(drawing::Fill(drawing::FillNone));
    KTextStreamBase *text = textOf(target.get());
    ASSERT_EQ(S_OK, pasteText(&data, text, {}, PasteMode::Usual));
    // Spans only have lengths, so the start is summed up on the way. Only words with a colour of
    // their own appear, in brackets.
    QString colored;
    int start = 0;
    for (const TxSpan &span : text->data().spans) {
        if (span.chp.has(Chp::TextColor))
            colored += '[' + text->data().text.mid(start, span.length) + ']';
        start += span.length;
    }
    // A title that is blue from end to end, black words and white ones take the colour of the
    // target. Red within a line stays, and so do syllables in two colours. The marked word brings
    // no colour of letters itself, but gets one.
    EXPECT_EQ("[red][Ba][na][ne\r][marked]", colored.toStdString());

    data.clear();
    // The page is dark, and both the paragraph and the copied span repeat its ground and its
    // letters. These belong to the page and not to the word, so neither may come along, even when
    // formats are kept.
    data.setHtml("<p style='background-color:rgb(13,17,23);color:rgb(230,237,243)'>of a <span style='color: rgb(230, 237, 243); "
                 "background-color: rgb(13, 17, 23); display: inline !important; float: none;'>dark</span> page</p>");
    ASSERT_EQ(S_OK, pasteText(&data, textOf(other.get()), {}, PasteMode::KeepsFormat));
    for (const TxSpan &span : textOf(other.get())->data().spans)
        EXPECT_FALSE(span.chp.has(Chp::TextColor) || span.chp.has(Chp::Highlight));
}

TEST_F(ClipboardTest, textOnlyOfDocumentsHasWhatWasSeen)
{
    QMimeData data;
    // The plain text has lost that the 6 is raised, and shows the hidden word. The rich text knows
    // both, so the result is made from it: 10 with a raised 6 as a sign of its own, and no secret.
    data.setText("10 6SECRET\n    \u2022 one\n        \u25E6 two");
    data.setData("text/rtf", "{\\rtf1 10{\\super 6}{\\v SECRET}\\line b\\par{\\listtext\\bullet\\tab}one\\par{\\listtext a)\\tab}\\ilvl1 two\\par}");
    for (const bool isList : { true, false }) {
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        ASSERT_GT(insertHtml(text, 0, isList ? "<ul><li>x</li></ul>" : "<p>x</p>"), 0);
        ASSERT_EQ(S_OK, pasteText(&data, text, { 1, 0 }, PasteMode::PlainText));
        // A line break within the paragraph stays one. In a list the bullet is dropped, since the
        // list writes its own, while "a)" stays because a bullet list wouldn't say it. Among usual
        // words both are written, the deeper one behind a tab.
        EXPECT_EQ(isList ? "x10\u2076\vb\rone\ra) two\r" : "x10\u2076\vb\r\u2022 one\r\ta) two\r", text->data().text.toStdString());
    }
}

TEST_F(ClipboardTest, amendedWordsOfWebPagesKeepTheirMarks)
{
    QMimeData data;
    data.setHtml("<body style='color:#333'><p>We hire <del style='color:#c00000'>40</del> <ins style='color:#008000'>50</ins> <a href='http://x/'>men</a></p><p><ins>new</ins> <i style='color:#00f'>blue</i></p>");
    data.setText("We hire 40 50 men\nnew blue");
    const auto target = box();
    KTextStreamBase *text = textOf(target.get());
    text->GetTextFrame()->hostShape()->setFill(drawing::Fill(drawing::FillNone));
    ASSERT_EQ(S_OK, pasteText(&data, text, {}, PasteMode::Usual));
    QString marked;
    int start = 0;
    for (const TxSpan &span : text->data().spans) {
        const QString marks = QString(span.chp.has(Chp::TextColor) ? "c" : "") + (span.chp.has(Chp::Strike) ? "s" : "") + (span.chp.has(Chp::Underline) ? "u" : "");
        marked += marks.isEmpty() ? marks : '[' + marks + ' ' + text->data().text.mid(start, span.length) + ']';
        start += span.length;
    }
    // Struck and inserted words keep their line and their colour: c, s and u stand for colour,
    // strike and underline. The grey of the whole page, the line under the link and the blue of
    // the last word do not come along.
    EXPECT_EQ("[cs 40][cu 50][u new]", marked.toStdString());
}

TEST_F(ClipboardTest, tabsBeforePlainLinesBecomeLevelsOfLists)
{
    QMimeData data;
    // The text begins with a break, so the first line of the target ends there. One and two tabs
    // follow at the start of lines, and one more within a line, which is no level.
    data.setText("\n\ttwo\n\t\tthree\tfour");
    for (const bool isList : { true, false }) {
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        ASSERT_GT(insertHtml(text, 0, isList ? "<ul><li>one</li></ul>" : "<p>one</p>"), 0);
        int added = 0;
        ASSERT_EQ(S_OK, pasteText(&data, text, { 3, 0 }, PasteMode::Usual, &added));
        // In a list the leading tabs become levels 0, 1 and 2 and vanish from the words. Elsewhere
        // they stay as letters, and the level remains 0.
        EXPECT_EQ(isList ? "one\rtwo\rthree\tfour\r" : "one\r\ttwo\r\t\tthree\tfour\r", text->data().text.toStdString());
        // Of the whole length only "one" and the last mark, 4 letters, were there before.
        EXPECT_EQ(text->GetLength() - 4, added);
        for (int i = 0; i < 3; ++i) {
            tv_stdptr<KTextParaBase> para;
            int level = -1;
            text->GetCurTextPara(i, para.put(), nullptr);
            para->GetOutline(&level);
            EXPECT_EQ(isList ? i : 0, level) << i;
        }
    }
}

TEST_F(ClipboardTest, dosesOfWebPagesStayWhatTheyAre)
{
    QMimeData data;
    // The m is a Greek mu only by its font. The plain text says mg, a dose a thousand times as
    // large, so the letter itself must be changed, as the font may not come along.
    data.setHtml(QStringLiteral("<p>50 <font face=Symbol>m</font>g or 3 \u00D7 10<sup>6</sup> IE/5<sup>2</sup></p>"));
    data.setText(QStringLiteral("50 mg or 3 \u00D7 106 IE/52"));
    for (const PasteMode mode : { PasteMode::Usual, PasteMode::PlainText, PasteMode::KeepsFormat }) {
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        ASSERT_EQ(S_OK, pasteText(&data, text, {}, mode));
        // Plain text has no raised letters, so the digits become signs that are raised by
        // themselves. The other two modes keep usual digits and raise them by a property, which
        // the next check looks for.
        EXPECT_EQ(mode == PasteMode::PlainText ? "50 \u03BCg or 3 \u00D7 10\u2076 IE/5\u00B2\r" : "50 \u03BCg or 3 \u00D7 106 IE/52\r", text->data().text.toStdString());
        const bool isRaised = std::any_of(text->data().spans.begin(), text->data().spans.end(), [](const TxSpan &span) { return span.chp.has(Chp::Position); });
        EXPECT_EQ(mode != PasteMode::PlainText, isRaised);
    }
}

// Mails said "EUR 45002" where a note was marked behind the price.
TEST_F(ClipboardTest, raisedAndLoweredDigitsBelongToNoNumberElsewhere)
{
    const struct {
        const char16_t *typed;
        int at, position;
        const char16_t *copied;
    } cases[] = { { u"EUR 45002", 8, 30, u"EUR 4500\u00B2" }, { u"H2O", 1, -25, u"H\u2082O" }, { u"1st", 1, 30, u"1st" } };
    // In the first text position 8 is the 2 behind 4500. Above 0 a letter is raised, below 0
    // lowered. Digits have signs of their own for that; the s of "1st" has none and can do no harm
    // as it is, so the word stays.
    for (const auto &one : cases) {
        const auto shape = box();
        KTextStreamBase *text = textOf(shape.get());
        const QString typed = QString::fromUtf16(one.typed);
        text->InsertText(0, 0, one.typed, typed.size(), nullptr, 0);
        zav::KPropertyBagRef look(getDefaultTextPropTable());
        look.set(Chp::Position, one.position);
        ASSERT_EQ(S_OK, text->SetTextProp({ one.at, 1 }, look.get(), TxMerge, 0, 0, nullptr));
        EXPECT_EQ(QString::fromUtf16(one.copied), vynMimeData::copyOfTexts({ { text, { 0, typed.size() } } })->text());
    }
}

TEST_F(ClipboardTest, lettersOfSymbolFontsArePlainTextAsTheyLook)
{
    const auto target = box();
    KTextStreamBase *text = textOf(target.get());
    text->InsertText(0, 0, u"50 mg", 5, nullptr, 0);
    // Position 3 is the m. Its code stays the same, only the font makes it look like a mu, and
    // plain text must give what is seen.
    TextTarget({ wholeText(text->GetTextFrame()).part({ 3, 1 }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetName(u"Symbol", IKTextFont::Latin); });
    EXPECT_EQ("50 \u03BCg", plainTextOf(text, { 0, 5 }).toStdString());
}

TEST_F(ClipboardTest, pointsOfPlainLinesAreNotWrittenTwiceInLists)
{
    QMimeData data;
    // Codes from F000 on are letters of symbol fonts without their font. The first is a bullet
    // before a word, others are signs within the text, and one is a "less or equal" that only
    // looks like a point at the start of its line.
    data.setText(QStringLiteral("\uF0B7\tone \uF06Dg \uF0FB\uF0FC\uF0FE\n\t\u2013 two\n\uF0A3 5 mg\n- 5 mg\n\uF0A7")); // the codes come out of PDFs
    for (const bool isList : { true, false }) {
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        ASSERT_GT(insertHtml(text, 0, isList ? "<ul><li>0</li></ul>" : "<p>0</p>"), 0);
        int added = 0;
        ASSERT_EQ(S_OK, pasteText(&data, text, { 0, 1 }, PasteMode::Usual, &added));
        // In a list the bullet and the dash are left out, as the list has its own. "- 5 mg" stays
        // in both, since it may be a negative figure, and so does the sign that has no words
        // behind it.
        EXPECT_EQ(isList ? "one \u03BCg \u2717\u2713\u2611\rtwo\r\u2264 5 mg\r- 5 mg\r\u25AA\r" : "\u2022\tone \u03BCg \u2717\u2713\u2611\r\t\u2013 two\r\u2264 5 mg\r- 5 mg\r\u25AA\r", text->data().text.toStdString());
        EXPECT_EQ(text->GetLength() - 1, added);
    }
}

TEST_F(ClipboardTest, numbersLookLikeThoseOfTheListIntoWhichTheyCome)
{
    const auto from = box(), to = box();
    KTextStreamBase *source = textOf(from.get()), *target = textOf(to.get());
    ASSERT_GT(insertHtml(source, 0, "<ol style='font-size:30pt'><li>x</li></ol><p>y</p>"), 0);
    ASSERT_GT(insertHtml(target, 0, "<ol><li><b>one</b></li><li><b>two</b></li></ol>"), 0);
    const auto setSign = [](KTextStreamBase *text, int indent, int size) {
        // An indent and the size of the number are put on all paragraphs; size 0 leaves the size
        // unset.
        zav::KPropertyBagRef sign(getDefaultParaPropTable());
        sign.set(Pap::LeftIndent, TxIndent::twips(indent));
        if (size)
            sign.set(Pap::BulletSize, size);
        text->SetParaProp({ 0, text->GetLength() }, sign.get(), TxMerge, 0, 0);
    };
    // Once the target's list says nothing of the size and once it says 150. The source says 50
    // both times, which must not come along in either case.
    for (const int size : { 0, 150 }) {
        // The step isn't marked as done, so its end takes everything back. The second turn finds
        // "one" and "two" alone again, as the comparison of the text needs it.
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Paste"));
        setSign(source, 300, 50);
        setSign(target, 900, size);
        // Two letters are the point and its paragraph mark. With the mark, the paste is a whole
        // paragraph and not only a word for the next one.
        const auto data = vynMimeData::copyOfTexts({ { source, { 0, 2 } } });
        int added = 0;
        // Position 4 is the start of "two", so the new point lies between the others.
        ASSERT_EQ(S_OK, pasteText(data.get(), target, { 4, 0 }, PasteMode::Usual, &added));
        ASSERT_EQ("one\rx\rtwo\r", target->data().text.toStdString());
        const zav::KPropertyBagRef &number = target->data().paras.at(1).pap, &other = target->data().paras.at(0).pap;
        EXPECT_EQ(TxNumberList, number.value(Pap::ListType));
        for (const uint32_t id : { Pap::LeftIndent, Pap::BulletSize })
            EXPECT_EQ(other.value(id), number.value(id)) << size;
    }
}

TEST_F(ClipboardTest, pastedLinesTakeThePlaceOfMarkedOnes)
{
    // Before the paste the text is a, b and c, each with its mark. Marking "b" with its mark, from
    // 2 on, and pasting "x" must not join x with c; whether the pasted text ends with a break
    // makes no difference. A range that begins at the mark behind a, from 1 on, does join them:
    // "axc".
    const struct {
        TxBeanGCPRange marked;
        const char *pasted, *result;
        QString before = QStringLiteral("a\rb\rc");
    } cases[] = { { { 2, 2 }, "x", "a\rx\rc\r" }, { { 2, 2 }, "x\n", "a\rx\rc\r" }, { { 2, 1 }, "x", "a\rx\rc\r" }, { { 0, 4 }, "x\ny", "x\ry\rc\r" },
        { { 1, 3 }, "x", "axc\r" }, { { 0, 5 }, "x", "x\r" },
        { { 0, 5 }, "x\ny", "x\ry\r", QStringLiteral("a\rb\r") }, { { 0, 2 }, "x\n", "x\r\r", QStringLiteral("a\r") }, { { 0, 3 }, "x\ny\n", "x\ry\r", QStringLiteral("a\rb") } };
    for (const auto &c : cases) {
        QMimeData data;
        data.setText(QLatin1String(c.pasted));
        const auto target = box();
        KTextStreamBase *text = textOf(target.get());
        text->InsertText(0, 0, wstr(c.before), c.before.size(), nullptr, 0);
        int added = 0;
        ASSERT_EQ(S_OK, pasteText(&data, text, c.marked, PasteMode::Usual, &added));
        EXPECT_EQ(c.result, text->data().text.toStdString()) << c.marked.start << ' ' << c.pasted;
    }
}

TEST_F(ClipboardTest, shapesBringTheirWordsForOtherPrograms)
{
    const auto first = box(), empty = box(), second = box();
    insertPlainText(textOf(first.get()), 0, "one\ttwo");
    insertHtml(textOf(second.get()), 0, "<b>three</b>");
    // The shapes are given in reverse, with the empty one between them. The text follows their
    // places on the slide, and a shape without words leaves no empty line.
    const auto data = vynMimeData::copyOfShapes({ getCoreShapeOfApiShape(second.get()), getCoreShapeOfApiShape(empty.get()), getCoreShapeOfApiShape(first.get()) });
    ASSERT_TRUE(data);
    EXPECT_EQ("one\ttwo\nthree", data->text().toStdString()) << "as they lie on the slide, not as they were selected";
    EXPECT_TRUE(data->html().contains("bold"));
    insertHtml(textOf(empty.get()), 0, "<font color=white>light</font>");
    // White letters would vanish on the white ground of a mail, so Page leaves the colour out. Own
    // is for a reader that gets the ground as well, and keeps it.
    for (const HtmlGround ground : { HtmlGround::Page, HtmlGround::Own })
        EXPECT_EQ(ground == HtmlGround::Own, htmlParagraphsOf(textOf(empty.get()), { 0, 5 }, ground).contains("#ffffff")) << "mails are white";
    EXPECT_EQ(PasteFormatKind::Shapes, choosePasteFormat(data.get(), SlideView).format);
    // The tab in "one\ttwo" must not make cells of a copied shape.
    EXPECT_FALSE(hasCells(data.get(), PasteMode::Usual));
}

TEST_F(ClipboardTest, picturesOfACopyAreMadeInEachFormat)
{
    const auto drawn = box();
    insertPlainText(textOf(drawn.get()), 0, "words");
    const auto shapes = vynMimeData::copyOfShapes({ getCoreShapeOfApiShape(drawn.get()) }), page = vynMimeData::copyOfPages({ slide() });
    for (const QMimeData *data : { shapes.get(), page.get() }) {
        // A format that is listed is made only when its bytes are asked for. So the list alone
        // proves little, and each picture is made and decoded here, for pixels and for drawings.
        for (const char *type : { "image/png", "image/jpeg", "image/svg+xml", "image/x-emf", "image/x-wmf" }) {
            ASSERT_TRUE(data->hasFormat(type)) << type;
            const zpt::VariantImage picture = zpt::VariantImage::fromRawData(data->data(type));
            EXPECT_EQ(zpt::VariantImage::State::Good, picture.state()) << type;
            EXPECT_GT(picture.toImage().width(), 10) << type;
        }
    }
}

TEST_F(ClipboardTest, picturesOfACopyBearTheNumberOfTheirSlide)
{
    const auto drawn = box();
    insertPlainText(textOf(drawn.get()), 0, "1");
    // Each call makes a copy and its picture anew, as the picture of a copy is kept once it is
    // painted.
    const auto picture = [&] { return vynMimeData::copyOfShapes({ getCoreShapeOfApiShape(drawn.get()) })->data("image/png"); };
    const QByteArray first = picture();
    TxBeanGCPRange added;
    ASSERT_EQ(S_OK, insertSlideNumber(TextTarget({ wholeText(getCoreShapeOfApiShape(drawn.get())->textFrame()) }), &added));
    // The whole text is replaced by a field that shows the number of the slide, which is 1. The
    // same pixels prove that the picture was painted with that number and not with a placeholder
    // for it.
    EXPECT_EQ(first, picture());
    addSlide(presentation);
    // After another slide has come the number is no longer 1, though the shape itself wasn't
    // touched.
    EXPECT_NE(first, picture());
}

TEST(PasteFormats, pagesOfTheSuiteKeepTheirFormats)
{
    // A string is its count of characters in four bytes, then UTF-16, then zeros up to a multiple
    // of four. The long type name has 23 characters: 4 + 46 = 50 bytes, so two zeros follow. A
    // reader that forgets them looks for the next string at the wrong place.
    const auto packed = [](const QString &text) {
        QByteArray bytes;
        const auto size = quint32(text.size());
        bytes.append(reinterpret_cast<const char *>(&size), 4).append(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
        return bytes.append((4 - bytes.size() % 4) % 4, 0);
    };
    const QByteArray head("\0\0\0\0\1\0\0\0", 8);
    const struct {
        QByteArray custom;
        PasteFormatKind expected;
    } cases[] = {
        { head + packed("text/tvdocclipboardinfo") + packed("{}"), PasteFormatKind::Html },
        { head + packed("text/other") + packed("{}"), PasteFormatKind::Text },
        { head + packed("text/tvdocclipboardinfo") + packed(""), PasteFormatKind::Text },
        { head, PasteFormatKind::Text },
        { "x", PasteFormatKind::Text },
    };
    for (const auto &c : cases) {
        QMimeData data;
        data.setText("a");
        data.setHtml("<b>a</b>");
        data.setData("chromium/x-web-custom-data", c.custom);
        EXPECT_EQ(c.expected, choosePasteFormat(&data, SlideView).format) << c.custom.toHex().constData();
    }
}

TEST_F(ClipboardTest, lettersAndShapesKeepTheLookOfTheirSlideWhenAskedTo)
{
    using namespace drawing;
    // Tells what a shape looks like as a text: colour of its letters, font and fill. Colours are
    // resolved by the theme of the page on which the shape lies, so the same reference may read
    // differently after a paste.
    const auto seen = [](AbstractShape *shape) {
        tv_stdptr<KTextFontBase> font;
        QString name;
        static_cast<KTextStreamBase *>(shape->textFrame()->textstream())->GetCurTextFont(0, font.put(), nullptr);
        IKFontInfo(TextTarget({ wholeText(shape->textFrame()) })).GetFontName(nullptr, &name);
        const SchemeColorInterpreter colors = shape->themeAgent()->colorInterpreter();
        const Color fill = shape->fill().color();
        return (colors.toRgb(font->GetTextFill().color()).name() + ' ' + name + ' ' + (fill.isEmpty() ? QString() : colors.toRgb(fill).name())).toStdString();
    };
    // Colours and fonts that people gave to this slide alone.
    ThemeColorScheme colors(*slide()->getThemeAgent()->colorScheme());
    ThemeFontScheme fonts(*slide()->getThemeAgent()->fontScheme());
    colors.setColor(Color::Dark1, Color::fromRgb(0x102030));
    colors.setColor(Color::Light1, Color::fromRgb(0xF0E0D0));
    colors.setColor(Color::Accent1, Color::fromRgb(0x0A8020));
    FontCollection body = fonts.minorFont();
    body.setLatinFont(FontCollection::Font(QStringLiteral("Liberation Mono")));
    fonts.setMinorFont(body);
    ASSERT_EQ(S_OK, setThemeParts(slide(), { &colors, &fonts }));
    tv_stdptr<vynoldapi::Shape> words;
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 300, 200, 50, words.put()));
    const auto drawn = box();
    const ShapePointers source { getCoreShapeOfApiShape(words.get()), getCoreShapeOfApiShape(drawn.get()) };
    for (AbstractShape *shape : source)
        insertPlainText(static_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream()), 0, "1");
    source[1]->setFill(Fill(Color(Color::Accent1)));
    // Noted before the copy is made, while the shapes still lie on their slide with its own theme.
    const std::string wanted[] = { seen(source[0]), seen(source[1]) };
    // The text box has no fill, so nothing follows the last space. Its letters are dark and those
    // of the filled box light, which tests both colours of the theme.
    EXPECT_EQ("#102030 Liberation Mono ", wanted[0]);
    EXPECT_EQ("#f0e0d0 Liberation Mono #0a8020", wanted[1]);
    const auto data = vynMimeData::copyOfShapes(source);
    VynShapeTree *elsewhere = program.addPresentation()->coreDocument()->slides()->item(0)->getShapeTree();
    addSlide(presentation, 2);
    VynShapeTree *beside = presentation->coreDocument()->slides()->item(1)->getShapeTree();
    // Without an override the slide follows its master, other than the slide from which the shapes
    // come. So the same presentation can need new colours as well.
    beside->getSlide()->setThemeOverride(nullptr);
    for (VynShapeTree *page : { elsewhere, beside }) {
        for (const PasteMode mode : { PasteMode::Usual, PasteMode::KeepsFormat }) {
            SCOPED_TRACE((page == beside ? "beside " : "elsewhere ") + std::to_string(int(mode)));
            ShapeList added;
            ASSERT_EQ(S_OK, pasteOntoPage(data.get(), page, { PasteDefault, mode }, &added));
            ASSERT_EQ(2, added.size());
            for (int i = 0; i < 2; ++i)
                EXPECT_EQ(mode == PasteMode::KeepsFormat, wanted[i] == seen(added[i])) << seen(added[i]);
        }
    }
}

TEST_F(ClipboardTest, shapesKeepTheColoursOfTheirDesignWhenAskedTo)
{
    using namespace drawing;
    const auto shown = [](AbstractShape *shape) { return shape->themeAgent()->colorInterpreter().toRgb(shape->fill().color()); };
    AbstractShape *source = getCoreShapeOfApiShape(box().get());
    source->setFill(Fill(Color(Color::Accent2)));
    const QColor wanted = shown(source);
    constexpr int ChangeFillColor = 54;
    // Effects are changed in a copy of the slide's timing, and reach the slide with store. The
    // effect uses the second accent like the fill, to see whether colours outside of the shape
    // itself are carried along.
    KEzuOperation timing(slide());
    const int recolored = addPreset(&timing, source, *findEffectCatalogueEntry(KEzuEffect::Emphasis, ChangeFillColor)).front();
    setEffectColor(timing.find(recolored), Color(Color::Accent2));
    timing.store();
    tv_stdptr<vynoldapi::Shape> made, diagram;
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, diagram.put()));
    // The first part of the diagram is coloured, so a shape within a group is covered, too.
    static_cast<GroupShape *>(getCoreShapeOfApiShape(diagram.get()))->childAt(0)->setFill(Fill(Color(Color::Accent2)));
    tv_stdptr<vynoldapi::Shape> frame;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 0, 0, 300, 100, frame.put()));
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 0, 0, 300, 200, 0, made.put()));
    AbstractShape *bars = getCoreShapeOfApiShape(made.get());
    // A chart has a theme of its own, which may differ from that of its page after a paste. So its
    // colours are read through that theme and not through the shape's.
    const auto shownBars = [](AbstractShape *shape) { return chart::chartOf(shape)->theme()->colorInterpreter().toRgb(Color(Color::Accent2)); };
    EXPECT_EQ(wanted, shownBars(bars));
    // The colour of a table's heading stands in its style, not in its cells. To keep it, the style
    // itself must be changed for the pasted table.
    const auto shownHead = [](AbstractShape *shape) {
        const objtable::TableStylePtr style = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData())->style();
        return shape->themeAgent()->colorInterpreter().toRgb(style->part(objtable::TableStyle::FirstRow)->fill.color());
    };
    const QColor head = shownHead(getCoreShapeOfApiShape(frame.get()));
    const auto data = vynMimeData::copyOfShapes({ source, getCoreShapeOfApiShape(diagram.get()), getCoreShapeOfApiShape(frame.get()), bars });
    // A presentation whose second accent is another colour, and the first that of its pages.
    VynShapeTree *page = program.addPresentation()->coreDocument()->slides()->item(0)->getShapeTree();
    tv_stdptr<ITheme> theme;
    // From a slide the first step leads to its layout and the second to the master, whose theme
    // all pages of this presentation follow.
    static_cast<IMaster *>(page->getSlide()->getFollowedSlide()->getFollowedSlide())->getTheme(theme.put());
    auto *other = new ThemeColorScheme(*page->getSlide()->getThemeAgent()->colorScheme());
    other->setColor(Color::Accent2, Color::fromRgb(0x010203));
    other->setColor(Color::Accent1, other->getColor(Color::Light1));
    theme->setColorScheme(other, new SchemeColorMapping);
    for (const PasteMode mode : { PasteMode::Usual, PasteMode::KeepsFormat }) {
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(data.get(), page, { PasteDefault, mode }, &added));
        EXPECT_EQ(shown(added.first()) == wanted, mode == PasteMode::KeepsFormat) << int(mode);
        // The pasted effect is the newest one, so it is the last of the first sequence.
        const Color later = effectColor(KEzuOperation(page->getSlide()).sequences.front().effects.back());
        EXPECT_EQ(added.first()->themeAgent()->colorInterpreter().toRgb(later) == wanted, mode == PasteMode::KeepsFormat) << int(mode);
        EXPECT_EQ(shown(static_cast<GroupShape *>(added.at(1))->childAt(0)) == wanted, mode == PasteMode::KeepsFormat) << int(mode);
        EXPECT_EQ(shownHead(added.at(2)) == head, mode == PasteMode::KeepsFormat) << int(mode);
        const int font = dynamic_cast<objtable::TableGraphic *>(added.at(2)->getGraphicData())->style()->part(objtable::TableStyle::FirstRow)->fonts[0];
        // Kept formats name a font of their own in the heading; the usual paste leaves the font of
        // the theme, or none.
        EXPECT_EQ(font >= 0 && font != TxThemeFont::MinorLatin, mode == PasteMode::KeepsFormat) << int(mode);
        EXPECT_EQ(shownBars(added.last()) == wanted, mode == PasteMode::KeepsFormat) << int(mode);
        // In the usual mode the first accent would be the light colour of the page, and bars in it
        // couldn't be seen. So the chart must not refer to it.
        EXPECT_EQ(mode == PasteMode::KeepsFormat, chart::chartOf(added.last())->markup().contains("\"accent1\"")) << "all series can be seen";
        chart::KCTChartLayer *chart = chart::chartOf(added.last());
        const ThemeColorScheme *held = chart->theme()->colorScheme();
        EXPECT_EQ(S_OK, chart->edit([](chart::Node &root) { return root.make("c:chart/c:legend") ? S_OK : E_FAIL; }));
        // The pointer to the colours is taken before the edit and compared after it. The edit
        // changes the markup, but must not replace the object.
        EXPECT_EQ(held, chart->theme()->colorScheme()) << "whoever changes the chart may hold its colours";
        // What people pick is a colour of the page.
        const chart::PartRef bars { chart::Part::Series, 0 };
        chart->setFill(bars, Fill(Color(Color::Accent2)));
        const chart::SceneItem painted = chart::readLook(chart::elementOf(chart->shown(), bars)->find("c:spPr/a:solidFill")->toFragment());
        // Though the chart may show its old colours, a colour that is picked now means that of the
        // page: the second accent there is 010203, in both modes. The fill is read back from the
        // markup, the letters through the chart.
        EXPECT_EQ(QColor(0x010203), chart->theme()->colorInterpreter().toRgb(painted.fill.color())) << int(mode);
        chart->setInk({ chart::Part::Legend }, Color(Color::Accent2));
        EXPECT_EQ(QColor(0x010203), chart->theme()->colorInterpreter().toRgb(chart->inkOf({ chart::Part::Legend }))) << int(mode);
    }
    // The scheme handed over above is read again here, so the theme must still hold that very
    // object.
    auto *colors = new ThemeColorScheme(*other);
    colors->setColor(Color::Accent2, Color::fromRgb(0x112233));
    const std::unique_ptr<ThemeColorScheme> next(colors);
    ThemeParts parts;
    parts.colors = next.get();
    ASSERT_EQ(S_OK, setThemeParts(page->getSlide()->getFollowedSlide()->getFollowedSlide(), parts));
    for (int i = 0; i < page->childCount(); ++i) {
        const chart::KCTChartLayer *chart = chart::chartOf(page->childAt(i));
        // After a change of the design no chart may go on with the colours it brought. Shapes that
        // are no charts have nothing to compare.
        EXPECT_TRUE(!chart || chart->pageTheme() == chart->theme()) << "another design is one for all charts";
    }
}

TEST(CopiedCells, comeFromMarkupWhereThereIsNoText)
{
    QMimeData data;
    data.setHtml("<p>Sales</p><table><tr><th></th><th>North</th></tr><tr><td rowspan=2>May</td><td>12</td></tr><tr><td>13</td></tr></table>");
    // The paragraph before the table is no row. A cell over two rows gives its words to the first
    // and leaves the second one empty, so "13" stays in its column.
    const QVector<QStringList> expected { { "", "North" }, { "May", "12" }, { "", "13" } };
    EXPECT_EQ(expected, cellTextsIn(&data));
    data.setHtml("<table><tr><th></th><th>North</th></tr><tr><td rowspan=2>May</td><td>12</td></tr><tr><td>13</td></tr></table>");
    // The last line has no tab before 13, so by the plain text alone it would lie in the first
    // column. The markup sets it right.
    data.setText("\tNorth\nMay\t12\n13");
    EXPECT_EQ(expected, cellTextsIn(&data)) << "as browsers write merged cells";
    data.setHtml("<table><tr><td>km<sup>2</sup></td><td>12.5<sup>1</sup></td><td>5×10<sup>6</sup></td><td>1<sup>st</sup> half</td></tr></table>");
    data.setText("km2\t12.51\t5×106\t1st half");
    // A raised digit behind 12.5 is a note and is dropped, since it would make 12.51 of it. Behind
    // a unit or a power of ten it belongs to the value and becomes a raised sign. The raised
    // letters of "1st" stay usual ones.
    EXPECT_EQ((QVector<QStringList> { { "km²", "12.5", "5×10⁶", "1st half" } }), cellTextsIn(&data)) << "other numbers";
    data.setHtml("<table><tr><td colspan=2>m<sup>3</sup></td></tr>" + QStringLiteral("<tr><td>1</td><td>2</td></tr>").repeated(8760) + "</table>");
    // 365 days of 24 hours are 8760 rows, and the heading makes one more. A limit on cells must
    // leave room for that.
    EXPECT_EQ(8761, cellTextsIn(&data).size()) << "each hour of a year";
    data.setHtml("<table><tr><td>Tea</td><td>9.90</td></tr></table>");
    data.setText("Tea\t4.10\t9.90\nSold out\t1\t2\n");
    EXPECT_EQ((QVector<QStringList> { { "Tea", "9.90" } }), cellTextsIn(&data)) << "without the hidden column and row";
    data.clear();
    data.setText("a\t\"b\nc\"");
    // Without markup the quotes hold a break within one cell; they are no part of the words.
    EXPECT_EQ((QVector<QStringList> { { "a", "b\nc" } }), cellTextsIn(&data));
}

TEST(CopiedCells, comeFromLinesOfCsv)
{
    const struct {
        const char *plain;
        QVector<QStringList> cells;
    } cases[] = {
        { "Q1;Yes;No\r\nMen;3,5;\r\n", { { "Q1", "Yes", "No" }, { "Men", "3,5", "" } } },
        { ",Yes\n\"Men, 35+\",\"1,024\"\n\"Say \"\"no\"\"\",5%", { { "", "Yes" }, { "Men, 35+", "1,024" }, { "Say \"no\"", "5%" } } },
        { "1,024\n2,300", {} },
        { "Men, 35\nWomen, 35", {} },
        { "a\tb,c\nd\te,f", {} },
        { "one,two", {} },
    };
    for (const auto &each : cases)
        EXPECT_EQ(each.cells, cellsInCsv(QString::fromUtf8(each.plain))) << each.plain;
}

TEST_F(ClipboardTest, numberedLinesOfCodeStayLines)
{
    const QString row = QStringLiteral("<tr><td style='width:50px;padding:0'>%1</td><td style='font-size:9pt;padding:0;white-space:pre'>%2</td></tr>");
    // The first line has 90 letters with one gap, longer than many tables are wide, and the second
    // is empty. Line numbers have a narrow column of their own.
    const QString code = "<table style='font-size:9pt'>" + row.arg(1).arg(QString(90, 'x').replace(40, 1, " ")) + row.arg(2).arg("<br>") + "</table>";
    QMimeData data;
    data.setHtml(code);
    constexpr double LineHeight = 1.5;
    for (const auto &[look, letters] : { std::pair { HtmlLook::OfTarget, 21 }, { HtmlLook::Own, 9 } }) {
        const drawing::AbstractShape *table = addTable(slide()->getShapeTree(), cellsInHtml(&data, look));
        ASSERT_TRUE(table);
        // Both rows together must be lower than two lines of 1.5 times the letters: 63 points with
        // 21, and 27 with 9. A long line that broke, or an empty one with taller letters, would go
        // beyond that.
        EXPECT_LT(table->extents().height(), 2 * LineHeight * letters * EmuPerPoint) << letters;
    }
}

TEST_F(ClipboardTest, tablesKeepToTheirPlaceholderWhileTheyCanBeRead)
{
    const struct {
        int columns;
        bool fits;
    } cases[] = { { 2, true }, { 7, true }, { 20, false } };
    // Up to 7 columns the table stays within the left placeholder. With 20 it would be too small
    // to read there, so it may leave the placeholder, but not the right edge of the slide.
    for (const auto &c : cases) {
        addSlide(presentation, 2, oldapi::vyLayoutTwoObjects);
        VynShapeTree *tree = presentation->coreDocument()->slides()->item(1)->getShapeTree();
        // Measured before the table is added, which may take the place of that placeholder.
        const QRectF left = placeOf(*tree->childAt(1));
        const QString row = QStringLiteral("Brown, Tom") + QStringLiteral("\t0.5").repeated(c.columns - 1);
        const drawing::AbstractShape *table = addTable(tree, splitTextIntoGrid(row + '\n' + row));
        const QRectF place(table->offset(), table->extents());
        EXPECT_EQ(c.fits, left.adjusted(-1, -1, 1, 1).contains(place)) << c.columns;
        EXPECT_LE(place.right(), pageSizeOf(table).width() * EmuPerPoint) << c.columns;
    }
}

TEST_F(ClipboardTest, theNameOfAMonthLeavesItsDaysReadable)
{
    const auto lettersBelow = [this](const QString &heading) {
        QMimeData data;
        data.setHtml("<table><tr><td></td><td colspan=31>" + heading + "</td></tr><tr><td>Hannah</td>" + QStringLiteral("<td>8</td>").repeated(31) + "</tr></table>");
        drawing::AbstractShape *frame = addTable(slide()->getShapeTree(), cellsInHtml(&data, HtmlLook::OfTarget));
        return letterSizeOf(dynamic_cast<objtable::TableGraphic *>(frame->getGraphicData()));
    };
    // The heading spans 31 narrow columns. If its width were asked of a single one, "January"
    // would force smaller letters on the whole table than "1" does.
    EXPECT_EQ(lettersBelow("1"), lettersBelow("January"));
}

TEST_F(ClipboardTest, aSecondChartGoesBesideTheFirstOne)
{
    tv_stdptr<vynoldapi::Shape> first;
    addSlide(presentation, 2, oldapi::vyLayoutTwoObjects);
    VynShapeTree *tree = presentation->coreDocument()->slides()->item(1)->getShapeTree();
    const QRectF left = placeOf(*tree->childAt(1)), right = placeOf(*tree->childAt(2));
    const auto onSlide = shapesOf(presentation, 2);
    // A place of -1 leaves the choice to the program, which takes the left placeholder.
    ASSERT_EQ(S_OK, onSlide->AddChart2(-1, 51, -1, -1, -1, -1, 0, first.put()));
    drawing::AbstractShape *chart = getCoreShapeOfApiShape(first.get());
    ASSERT_EQ(left.topLeft(), chart->offset());
    const auto copied = vynMimeData::copyOfShapes({ chart });
    ShapeList added;
    ASSERT_EQ(S_OK, pasteOntoPage(copied.get(), tree, {}, &added));
    EXPECT_EQ(right.topLeft(), added.first()->offset());
    // The copy has the place of the first chart, but goes into the empty placeholder at the right.
    // There are still three shapes, as each chart replaced a placeholder and none was added beside
    // them.
    EXPECT_EQ(3, tree->childCount());
}

TEST_F(ClipboardTest, wordsWithoutKanaAreJapaneseAmongOthers)
{
    // The numbers are the languages' identifiers on Windows, as text properties store them.
    constexpr int Japanese = 0x411, Chinese = 0x804;
    const auto languageOf = [](drawing::AbstractTextFrame *frame) {
        tv_stdptr<KTextFontBase> font;
        frame->textstream()->GetCurTextFont(0, font.put(), nullptr);
        return int(font->GetPropA(Chp::Language, nullptr));
    };
    // The first column is written in signs that both languages share. Only the kana in one cell
    // tell that the table is Japanese, and each cell must get the same language, or it would be
    // drawn with glyphs of the other.
    const std::pair<const char *, int> cases[] = { { "重量\t価格\n高さ\tレンズ", Japanese }, { "重量\t价格\n高度\t镜头", Chinese } };
    for (const auto &[words, language] : cases) {
        // The step is never marked as done, so the end of the turn takes the table and the box
        // away. Otherwise the Japanese table would decide the language of the Chinese one.
        const KTransToolGuard untilNext(&presentation->undo(), QStringLiteral("Paste"));
        QMimeData data;
        const QString text = QString::fromUtf8(words);
        data.setText(text);
        data.setHtml("<table><tr><td>" + QString(text).replace('\t', QLatin1String("<td>")).replace('\n', QLatin1String("<tr><td>")) + "</table>");
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(&data, slide()->getShapeTree(), {}, &added));
        for (drawing::AbstractTextFrame *frame : dynamic_cast<objtable::TableGraphic *>(added.front()->getGraphicData())->innerTexts())
            EXPECT_EQ(language, languageOf(frame)) << frame->textstream()->text().toStdString();
        const auto label = box();
        QMimeData word;
        word.setText(QStringLiteral("重量"));
        ASSERT_EQ(S_OK, pasteText(&word, textOf(label.get()), {}, PasteMode::Usual));
        // The word alone could be either language. It takes that of the text which is on the slide
        // already.
        EXPECT_EQ(language, languageOf(textOf(label.get())->GetTextFrame())) << "beside them";
    }
}

TEST_F(ClipboardTest, figuresStayAsTheyAreInTablesFromRightToLeft)
{
    QMimeData data;
    data.setHtml(QString::fromUtf8("<table dir=rtl><tr><td><p>שלום<td><p>+49 30 12-3<tr><td><p>Mo (9)<td><p>ש 1</table>"));
    drawing::AbstractShape *shape = addTable(slide()->getShapeTree(), cellsInHtml(&data, HtmlLook::Emphasised));
    auto *table = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
    EXPECT_TRUE(table->uses(objtable::RightToLeft));
    const auto look = [&] {
        std::string all;
        for (drawing::AbstractTextFrame *frame : table->innerTexts()) {
            tv_stdptr<KTextParaBase> para;
            int align = 0;
            frame->textstream()->GetCurTextPara(0, para.put(), nullptr);
            para->GetAlignment(&align);
            // Writes two signs at most for a cell: a bar when it is aligned to the right, then <
            // for right to left or > for the other way.
            all += std::string(align == TxAlignRight ? "|" : "") + (int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1 ? "<" : ">");
        }
        return all;
    };
    // The whole table stands at the right, but the phone number and "Mo (9)" run from left to
    // right. Otherwise the parts of the number would change places, and the brackets their sides.
    EXPECT_EQ("|<|>|>|<", look());
    for (const bool atRight : { false, true }) {
        for (drawing::AbstractTextFrame *frame : table->innerTexts())
            txBeginText(frame->textstream(), atRight);
        EXPECT_EQ("|<|>|>|<", look()) << "they came so";
    }
    data.clear();
    data.setText("abc");
    auto *first = dynamic_cast<KTextStreamBase *>(table->innerTexts().front()->textstream());
    ASSERT_EQ(S_OK, pasteText(&data, first, { 0, first->GetLength() - 1 }, PasteMode::Usual));
    // The new word turns the direction of the first cell, while its alignment stays, as the column
    // is still one from right to left.
    EXPECT_EQ("|>|>|>|<", look()) << "words stay in their column";
}

TEST_F(ClipboardTest, rowsOfALongTableLieOnTheNextSlide)
{
    const auto tableIn = [](drawing::AbstractShape *shape) { return dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData()); };
    const objtable::TableGraphic *table = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid(QStringLiteral("Pitch\tGuest\n").repeated(80))));
    const QRectF paper({}, pageSizeOf(table->frame()) * EmuPerPoint);
    // Makes sure that the table is really too long for its slide, as the rest would prove nothing
    // with a short one.
    ASSERT_FALSE(paper.contains(drawing::placeOf(*table->frame())));
    addSlide(presentation, 2);
    ShapeList added;
    // The range is half open: rows 75 to 79 and both columns. Their place in the long table lies
    // below the paper, so the copy can't simply keep it.
    ASSERT_EQ(S_OK, pasteOntoPage(vynMimeData::copyOfCells(table, { 75, 80, 0, 2 }).get(), presentation->coreDocument()->slides()->item(1)->getShapeTree(), {}, &added));
    ASSERT_EQ(1, added.size());
    EXPECT_TRUE(paper.contains(drawing::placeOf(*added.first())));
    // The first of these rows was no heading before and must not look like one now.
    EXPECT_FALSE(tableIn(added.first())->uses(objtable::UseFirstRow)) << "no heading";
}

TEST_F(ClipboardTest, noRowOfAProgrammeIsBelowItsSlide)
{
    addSlide(presentation, 2, oldapi::vyLayoutObject);
    VynShapeTree *tree = presentation->coreDocument()->slides()->item(1)->getShapeTree();
    const QRectF place = placeOf(*tree->childAt(1));
    const drawing::AbstractShape *table = addTable(tree, splitTextIntoGrid(QStringLiteral("19:30\tGuest\tMain stage\n").repeated(31)));
    EXPECT_EQ(place.topLeft(), table->offset());
    // 31 rows are too many for the placeholder at the usual size. The table may grow beyond it,
    // but not beyond the slide, and its letters must stay above 6 points.
    EXPECT_LT(placeOf(*table).bottom(), pageSizeOf(table).height() * EmuPerPoint);
    EXPECT_GT(letterSizeOf(dynamic_cast<objtable::TableGraphic *>(table->getGraphicData())), 6);
}

TEST_F(ClipboardTest, lettersOfLongTablesCanBeReadOnLabels)
{
    tv_stdptr<vynoldapi::PageSetup> page;
    ASSERT_EQ(S_OK, forScripts(presentation)->get_PageSetup(page.put()));
    // A slide of the size of a label, on which 40 rows can't fit. So letters stop shrinking at 4.5
    // points, and the table is allowed to be longer than the page.
    ASSERT_EQ(S_OK, page->SetSlideDimensions(255, 142, 0));
    const drawing::AbstractShape *frame = addTable(slide()->getShapeTree(), splitTextIntoGrid(QStringLiteral("Oak\tAsh\tElm\n").repeated(40)));
    constexpr double Least = 4.5;
    EXPECT_GE(letterSizeOf(dynamic_cast<objtable::TableGraphic *>(frame->getGraphicData())), Least);
    // With margins meant for a usual slide the rows would be much higher than their letters. Here
    // each may take 2 * 4.5 = 9 points at most, 360 for all.
    EXPECT_LT(frame->extents().height() / EmuPerPoint, 40 * 2 * Least) << "rows are as low as their letters";
}

TEST_F(ClipboardTest, cellsStayCellsOnEveryWay)
{
    using objtable::TableGraphic;
    const auto tableIn = [](drawing::AbstractShape *shape) { return shape ? dynamic_cast<TableGraphic *>(shape->getGraphicData()) : nullptr; };
    const auto textOf = [](const TableGraphic *table) { return plainTextOf(table, table->wholeRange()); };
    // Quotes hold a text with breaks together; other quotes are characters.
    TableGraphic *table = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("a\tb \"q\"\tc\r\n\t\"e\nf\"\ng\n")));
    ASSERT_TRUE(table);
    EXPECT_EQ(table->wholeRange(), (KObjTableCellRange { 0, 3, 0, 3 }));
    EXPECT_EQ(textOf(table), "a\tb \"q\"\tc\n\t\"e\nf\"\t\ng\t\t");
    EXPECT_NEAR(table->columnBorders()[1], table->columnBorders()[2] - table->columnBorders()[1], 700) << "all fit";
    const TableGraphic *wide = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("a\tb\tc\td\te\tunimaginableperseverance")));
    // The long word gets a wider column at the cost of the others, which need little.
    EXPECT_GT(wide->columnBorders()[6] - wide->columnBorders()[5], wide->columnBorders()[1] + EmuPerPoint) << "words don't break";
    objtable::CellBlock narrow = splitTextIntoGrid("Article\tPrice\n007\t1234,50");
    // Each column has 48 points, which is enough for the small letters of a spreadsheet, but not
    // for those of a slide.
    narrow.widths.assign(2, int(48 * EmuPerPoint));
    const TableGraphic *prices = tableIn(addTable(slide()->getShapeTree(), narrow));
    // Two rows of 30 points, with a tenth to spare. If a price broke into two lines, the table
    // would be higher than that.
    EXPECT_LT(prices->frame()->extents().height(), 2.2 * 30 * EmuPerPoint) << "nor where a spreadsheet's small letters had room";
    // A wide table gets smaller letters before its numbers break, and then uses the slide's width.
    QString accounts;
    for (int row = 0; row < 25; ++row)
        accounts += QStringLiteral("Public works") + QStringLiteral("\t4,305,000").repeated(11) + QLatin1Char('\n');
    const TableGraphic *budget = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid(accounts)));
    const QSizeF paper = pageSizeOf(budget->frame()) * EmuPerPoint, size = budget->frame()->extents();
    // The budget of 12 columns and 25 rows takes nine tenths of the slide's width and about two
    // thirds of its height. A table that only made its letters smaller would be narrower.
    EXPECT_NEAR(size.width(), 0.9 * paper.width(), 0.01 * paper.width());
    EXPECT_NEAR(size.height(), 0.66 * paper.height(), 0.03 * paper.height());
    // Joins the first two cells of the first column. The copy below asks for the first row alone,
    // and must bring the second one as well, since half of a joined cell can't be copied.
    mergeCells(table, { 0, 2, 0, 1 });

    const auto data = vynMimeData::copyOfCells(table, { 0, 1, 0, 2 });
    ASSERT_TRUE(data);
    EXPECT_EQ(data->text(), "a\tb \"q\"\n\t\"e\nf\"") << "merged cells come whole";
    EXPECT_TRUE(hasCells(data.get(), PasteMode::Usual));
    for (const auto &copied : { vynMimeData::copyOfCells(table, { 0, 1, 0, 2 }), vynMimeData::copyOfShapes({ table->frame() }) })
        EXPECT_TRUE(!copied->hasImage() && !copied->hasFormat("image/png") && zpt::VariantImage::fromRawData(copied->data("image/tiff")).toImage().width() > 10) << "spreadsheets would take the pixels";
    EXPECT_TRUE(data->html().contains(QRegularExpression("<td[^>]* bgcolor=\"#.*<font color=\"#.*<b>"))) << "nor do they read styles";
    QMimeData fromElsewhere, onlyText;
    fromElsewhere.setHtml(data->html());
    fromElsewhere.setText(data->text());
    onlyText.setText(data->text());
    // The same cells come as the program's own format, as markup with text, and as text alone. All
    // three must give the same words; only the last can't tell that a cell covers two rows.
    for (const QMimeData *source : { static_cast<const QMimeData *>(data.get()), &std::as_const(fromElsewhere), &std::as_const(onlyText) }) {
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(source, slide()->getShapeTree(), { PasteDefault, PasteMode::Usual, false, true }, &added));
        const TableGraphic *copy = tableIn(added.value(0));
        ASSERT_TRUE(copy);
        EXPECT_EQ(textOf(copy), data->text());
        EXPECT_EQ(copy->area(0, 0).rowCount(), source == &onlyText ? 1 : 2);

        KObjTableCellRange cells { 2, 3, 2, 3 };
        TableGraphic *target = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("1\t2\t3\n4\t5\t6\n7\t8\t9")));
        ASSERT_EQ(S_OK, pasteIntoCellRange(source, target, &cells, PasteMode::Usual));
        // Pasted at the last cell, a block of two by two needs one row and one column more than
        // there are. The table grows to four by four, and its old cells keep their words.
        EXPECT_EQ(textOf(target), "1\t2\t3\t\n4\t5\t6\t\n7\t8\ta\tb \"q\"\n\t\t\t\"e\nf\"");
        // Reading the copied table may need a shape for a while. If it stayed, the last shape on
        // the slide would be that one and not the target.
        EXPECT_EQ(slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1), target->frame()) << "nothing else is left";
    }
    // Lines that begin with tabs and have no second cell are indented, not a table.
    onlyText.setText("int f()\n{\n\treturn 1;\n}\n");
    EXPECT_FALSE(hasCells(&onlyText, PasteMode::Usual)) << "code stays in its cell";
    // Colours that people gave to cells tell a state ("sold"): they change with the words where the copied ones have such, too.
    const struct { const char *markup; QColor first, second; } states[] = {
        { "<table><tr><td bgcolor=#00b050>sold<td>x</table>", QColor(0, 176, 80), QColor() },
        { "<table><tr><td>free<td bgcolor=yellow>x</table>", QColor(), Qt::yellow },
        { "<table><tr><td>free<td>x</table>", Qt::red, QColor() },
        { "<table><tr><td bgcolor=blue>Flat<td bgcolor=blue>Price<tr><td>free<td>x</table>", Qt::red, QColor() },
        { "<table><tr><td bgcolor=#00b050>sold</table>", QColor(0, 176, 80), QColor() },
        { "<table><tr><td>free</table>", Qt::red, QColor() },
    };
    for (const auto &state : states) {
        QMimeData sheet;
        sheet.setHtml(state.markup);
        // Only one cell is marked, but the pasted rows go as far as they need to.
        KObjTableCellRange cells { 0, 1, 0, 1 };
        TableGraphic *flats = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("reserved\ty")));
        flats->cellAt(0, 0)->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::red)));
        ASSERT_EQ(S_OK, pasteIntoCellRange(&sheet, flats, &cells, PasteMode::Usual));
        for (const int column : { 0, 1 }) {
            const objtable::CellModel *cell = flats->cellAt(0, column);
            // An invalid colour stands for a cell without a fill, in the table of cases and here.
            EXPECT_EQ(column ? state.second : state.first, cell->hasFill() ? cell->fill().color().toRgb() : QColor()) << state.markup << column;
        }
    }
    // A new table has the colours of cells that differ, not those of headings and of rows in turn. c: own colour, and its letters; l: letters alone
    const struct { const char *rows, *kept; } designs[] = {
        { "bbb|--g|--r|---", "...|..c|..c|..." },
        { "bb|-g|-r", "..|.c|.c" },
        { "bb|ww|yy|ww|yy", "..|..|..|..|.." },
        { "bb|--|rr|--|--", "..|..|cc|..|.." },
        { "www|www|wwg", "...|...|..c" },
        { "wrw|rrw|wrr|www", "ccc|ccc|ccc|ccc" }, // a pattern
        { "g|r|y", "c|c|c" },
        { "yy|oo|gg", "cc|cc|cc" }, // each year has its colour
        { "oo|gg|oo|gg|oo", "cc|cc|cc|cc|cc" },
        { "bb|oo|gg|oo|gg", "..|cc|cc|cc|cc" },
        { "bb|ll|mm|ll|mm", "..|..|..|..|.." }, // tints
        { "g-", "c." },
        { "yyyy|ywww|ywwg", "....|....|...c" }, // headings before the rows, too
        { "yg----|ggy---", "cc....|ccc..." }, // shifts: the first of a row is no heading
        { "bb|kn|kk|tn", "..|.l|..|ll" },
        { "bb|-f|-p|--", "..|.l|.l|.." },
        { "BB|BB|--|--|-g", "..|..|..|..|.c" }, // two rows of headings
        { "BB|OO|ll|mm|ll|mm", "..|..|..|..|..|.." },
    };
    const QHash<QChar, QByteArray> colours { { 'b', "#203864;color:#fff" }, { 'w', "#fff" }, { 'g', "#c6efce" }, { 'r', "#c00000;color:#fff" }, { 'y', "#ffeb9c" }, { 'o', "#ffa500" }, { 'l', "#e9ebf5" }, { 'm', "#cfd5ea" },
        { 'k', "none;color:#212529" }, { 'n', "none;color:#c00000" }, { 't', "none'><span style='background:green;color:white" },
        // Red and green by their number formats.
        { 'f', "none' sdval='-5' sdnum='1033;1031;0;[ROT]-0" }, { 'p', "none' sdval='5' sdnum='1033;0;[<0][RED]&quot;\xE2\x96\xBC &quot;0.0%;[GREEN]&quot;\xE2\x96\xB2 &quot;0.0%" } };
    for (const auto &design : designs) {
        QByteArray markup = "<table>";
        for (const QString &row : QString(design.rows).split('|')) {
            markup += "<tr>";
            for (const QChar cell : row) {
                const QByteArray kind = cell.isUpper() ? "<th" : "<td";
                markup += colours.contains(cell.toLower()) ? kind + " style='background:" + colours[cell.toLower()] + "'>x" : QByteArray("<td>x</td>");
            }
        }
        QMimeData page;
        // The paragraph behind the table makes it a page, and not cells alone.
        page.setHtml(markup + "</table><p>x");
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(&page, slide()->getShapeTree(), {}, &added));
        const TableGraphic *copy = tableIn(added.value(0));
        QStringList kept;
        for (int row = 0; row < copy->getRowCount(); ++row) {
            kept.append(QString());
            for (int column = 0; column < copy->getColCount(); ++column) {
                const auto *text = dynamic_cast<KTextStreamBase *>(copy->cellAt(row, column)->textFrame()->textstream());
                const bool hasLetters = text->data().spans.at(0).chp.has(Chp::TextColor);
                // A question mark means a fill whose letters got no colour to go with it. None of
                // the expected results has one, so such a cell is noticed.
                kept.last() += copy->cellAt(row, column)->hasFill() ? hasLetters ? 'c' : '?' : hasLetters ? 'l' : '.';
            }
        }
        EXPECT_EQ(design.kept, kept.join('|').toStdString()) << design.rows;
    }
    // An empty table takes colours as a new one does, others only marks on single cells.
    const struct { const char *before, *rows; bool first, last; } marks[] = {
        { " \t ", "<tr bgcolor=yellow><td>x<td>y", true, true },
        { "a\tb", "<tr bgcolor=yellow><td>x<td>y", false, false },
        { "a\tb", "<tr><td bgcolor=white>x<td bgcolor=yellow>y", false, true },
        { "a\tb", "<tr bgcolor=blue><td>Name<td>Meal<tr><td>x<td>y<tr><td>x<td bgcolor=yellow>y", false, true },
        { "a", "<tr><td>x<tr><td>x<tr><td bgcolor=yellow>y", false, true },
        { "a\tb\tc", "<tr><td bgcolor=silver>x<td>y<td>z<tr><td bgcolor=silver>x<td>y<td>z<tr><td bgcolor=silver>x<td>y<td>z", false, false },
        { "a\tb\tc", "<tr><td bgcolor=silver>x<td>y<td>z<tr><td bgcolor=silver>x<td>y<td>z<tr><td bgcolor=silver>x<td>y<td bgcolor=yellow>z", false, true },
    };
    for (const auto &mark : marks) {
        QMimeData page;
        page.setHtml(QStringLiteral("<table>%1</table>").arg(mark.rows));
        KObjTableCellRange cells { 0, 1, 0, 1 };
        TableGraphic *filled = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid(mark.before)));
        ASSERT_EQ(S_OK, pasteIntoCellRange(&page, filled, &cells, PasteMode::Usual));
        EXPECT_EQ(mark.first, filled->cellAt(0, 0)->hasFill()) << mark.before << mark.rows;
        EXPECT_EQ(mark.last, filled->cellAt(filled->getRowCount() - 1, filled->getColCount() - 1)->hasFill()) << mark.before << mark.rows;
    }
    // Browsers leave out the ground of a dark page.
    QMimeData dark;
    dark.setHtml("<table style='color: rgb(230, 237, 243)'><tr><td>a</td><td style='background:#0d1117'>b</td></tr></table>");
    ShapeList added;
    ASSERT_EQ(S_OK, pasteOntoPage(&dark, slide()->getShapeTree(), { PasteDefault, PasteMode::KeepsFormat }, &added));
    for (const int column : { 0, 1 }) {
        const auto *text = dynamic_cast<KTextStreamBase *>(tableIn(added.value(0))->cellAt(0, column)->textFrame()->textstream());
        // The first cell has light letters from the table, but no ground. On a light slide they
        // could not be read, so they get the colour of the slide. The second brings its dark
        // ground, and keeps its letters.
        EXPECT_EQ(column == 1, text->data().spans.at(0).chp.has(Chp::TextColor)) << "light letters only on their own ground";
    }
    // Without the rows below it, a merged cell needs only one column.
    TableGraphic *merged = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("1\t2\t3\n4\t5\t6")));
    mergeCells(merged, { 0, 1, 0, 2 });
    // The joined cell covers two columns. Alone in a copy it has nothing to span, and becomes a
    // table of one cell.
    const auto one = vynMimeData::copyOfCells(merged, { 0, 1, 0, 1 });
    ShapeList alone;
    ASSERT_EQ(S_OK, pasteOntoPage(one.get(), slide()->getShapeTree(), { PasteDefault, PasteMode::Usual, false, true }, &alone));
    EXPECT_EQ(tableIn(alone.first())->wholeRange(), (KObjTableCellRange { 0, 1, 0, 1 }));
    // Courses stay at their hour, though two hours are one cell in the copied day.
    TableGraphic *week = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("9\tYoga\t-\n10\t\t-\n11\tStep\t-")));
    // Yoga covers the hours 9 and 10. The copied column still has three rows, with an empty one
    // for 10. If the joined cell were counted as one row, Step would land at 10.
    mergeCells(week, { 0, 2, 1, 2 });
    KObjTableCellRange tuesday { 0, 1, 2, 3 };
    ASSERT_EQ(S_OK, pasteIntoCellRange(vynMimeData::copyOfCells(week, { 0, 3, 1, 2 }).get(), week, &tuesday, PasteMode::Usual));
    EXPECT_EQ(textOf(week), "9\tYoga\tYoga\n10\t\t\n11\tStep\tStep");
    // Gains where losses were aren't red.
    QMimeData corrected, plain;
    plain.setText("5.00\t1\n-6.00\t2"); // its losses become as red as those of the table
    corrected.setHtml("<table><tr><td valign=bottom>-120.00<td>7,215.40<tr><td style='color:red'>-3.00<td>9,900.00</table>");
    // Some programs fill each cell with the table's design, and spreadsheets put all figures to the bottom.
    for (const auto &[source, isFilled] : { std::pair(&corrected, false), std::pair(&corrected, true), std::pair(&plain, true) }) {
        TableGraphic *balance = tableIn(addTable(slide()->getShapeTree(), splitTextIntoGrid("-1\t2\n3\t4\n5\t6\n7\t8")));
        for (objtable::CellModel *cell : balance->cellsIn(balance->wholeRange())) {
            if (isFilled)
                cell->setFill(drawing::Fill(drawing::Color::fromQColor(QColor(0xe7, 0xeb, 0xed))));
        }
        const auto firstLook = [&](int row) -> KTextStreamBase & { return *dynamic_cast<KTextStreamBase *>(balance->cellAt(row, 0)->makeTextFrame()->ensureTextStream()); };
        // The old figure is a loss and red, as the table's own way to show that.
        TextTarget({ wholeText(balance->cellAt(0, 0)->makeTextFrame()) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetTextFill(drawing::Fill(drawing::Color::fromQColor(Qt::red))); });
        KObjTableCellRange sums { 0, 1, 0, 1 };
        ASSERT_EQ(S_OK, pasteIntoCellRange(source, balance, &sums, PasteMode::Usual));
        // The first new figure is not red in its source, or no loss at all, so the old red must
        // go. The second one is red by its markup, or becomes so because it is a loss.
        EXPECT_FALSE(firstLook(0).data().spans.at(0).chp.has(Chp::TextColor));
        EXPECT_TRUE(firstLook(1).data().spans.at(0).chp.has(Chp::TextColor));
        // The markup sets its figures to the bottom of the cell. That is a habit of spreadsheets,
        // and the table keeps its own place for them.
        EXPECT_EQ(drawing::TextAnchoringType::Top, balance->cellAt(0, 0)->textFrame()->textAnchorType());
    }

    QMimeData page;
    page.setHtml("<p>See</p><table><tr><td>a</td><td>b</td></tr></table>");
    // Words beside the table would be lost if only its cells were taken, so this is a page.
    EXPECT_FALSE(hasCells(&page, PasteMode::Usual));
}
