// Copying, pasting and dropping as people do it in the window.
#include "core/app/dialog/message_box.h"
#include "core/app/view/view.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/layer_control.h"
#include "core/layer/view_objects.h"
#include "core/layer/clipboard.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_view_hit.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/table_clipboard.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/controls/outline_document_control.h"

#include <QBuffer>
#include <QClipboard>
#include <QDrag>
#include <QDropEvent>
#include <QFile>
#include <QImage>
#include <QKeyEvent>
#include <QMessageBox>
#include <QMimeData>
#include <QTimer>
#include <QUrl>

#include <functional>
#include <memory>
#include <set>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

// Drives copying, cutting, pasting, duplicating and dropping through the active window of
// `second`, then reads the outcome from the shape tree of its first slide. A test usually places
// data with `put()` or makes it with Copy, sends a command with `run()`, and looks at the newest
// shape through `last()` and `textOf()`. The clipboard and the prepared answers to dialogs outlive
// a single command, so the order of the calls matters. Where a test goes through several cases, it
// often undoes one step after each, which also shows that the whole paste was a single step.
struct ClipboardCommandsTest : WindowTest {
    enum { PasteTextOnly = CmdExpandPasteText, Copy = CmdCopy, Paste = CmdPaste, PasteAsPicture = CmdRbPastePicture };
    // Expects S_OK and prints the number of the command that failed. Tests in which a command may
    // be refused call `runCommand()` themselves: a declined question gives E_ABORT, for example,
    // and that would count as a failure here.
    void run(ULONG command)
    {
        const auto window = zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow());
        EXPECT_EQ(S_OK, dynamic_cast<KVDocumentWindow *>(window.get())->runCommand(command)) << command;
    }
    // Looks up the first slide of the presentation at each call, whichever page the window shows.
    // Tests that paste onto another slide, a notes page or a layout therefore keep a tree of their
    // own and use this one to see that the first slide stayed as it was.
    VynShapeTree *page() { return second->coreDocument()->slides()->item(0)->getShapeTree(); }
    // Writes the same small file anew at each call. The bytes are complete on disk once the QFile
    // is destroyed at the return, so callers can hand the path on at once.
    QString silentSound() const
    {
        QFile file(program->file("silent.wav"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(QByteArray::fromHex("524946462c00000057415645666d74201000000001000100401f0000401f0000010008006461746108000000") + QByteArray(8, char(0x80)));
        return file.fileName();
    }
    // Relies on new shapes being appended to the tree. It is evaluated anew at each call: after a
    // paste it names the new shape, so a test that still needs the earlier one has to keep its
    // pointer first. On an empty page the index would be -1.
    drawing::AbstractShape *last() { return page()->childAt(page()->childCount() - 1); }
    // Replaces what the clipboard held by one format and, if given, a plain text beside it.
    // `setText()` writes text/plain, so with that type the third argument wins over the bytes:
    // `put("text/plain", {}, "Moon")` offers "Moon".
    static void put(const char *type, const QByteArray &bytes, const char *text = nullptr)
    {
        auto *data = new QMimeData;
        data->setData(type, bytes);
        if (text)
            data->setText(QString::fromUtf8(text));
        zav_io::ClipboardManager::Instance()->getClipboard()->setData(data);
    }
    // Gives an empty string for a shape without a text frame or stream, so callers need not check
    // first. Paragraphs end with a carriage return, the last one too: a box with the word
    // "dropped" reads "dropped\r".
    static QString textOf(drawing::AbstractShape *shape)
    {
        const auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame() ? shape->textFrame()->textstream() : nullptr);
        return text ? text->data().text : QString();
    }
};

}

// Duplicate has to repeat the way that the last dragged copy went. The drag is sent to the pane as
// raw mouse events with Ctrl held, and the positions are read from the visuals, in the units of
// the layer.
TEST_F(ClipboardCommandsTest, copiesOfADraggedCopyGoAsFarAgain)
{
    KVPane *pane = getActiveDocumentWindow()->findPaneByKind(SlideView);
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    put("text/plain", {}, "Moon");
    run(Paste);
    // Measures whichever shape is selected at the moment: the pasted box at first, the dragged
    // copy after the release, and the duplicate after the command. It needs a selection, as
    // `value(0)` of an empty list is null.
    const auto place = [shapes] { return shapes->visualOf(shapes->selectedShapes().value(0))->getAnchorRect(); };
    const QRectF start = place();
    // Takes hold of the box on its upper edge, a quarter of the width from the left, which is
    // neither a corner nor the middle. `way` is added in layer units before the point is turned
    // into pixels. Each event constant packs two numbers, and its lower and upper 16 bits go to
    // `OnMouse()` as separate arguments.
    const auto mouse = [&](uint32_t event, const QPointF &way) {
        const QPointF twips = shapes->getLayerTransform().map(start.topLeft() + QPointF(start.width() / 4, 0) + way);
        POINT point { qRound(twips.x()), qRound(twips.y()) };
        pane->LPtoDP(&point, 1);
        pane->OnMouse(int(event & 0xFFFF), int(event >> 16), LeftButton | CtrlKey, point.x, point.y);
    };
    // The drag has to begin where the button went down, so these three events come without any
    // way. The distance is covered afterwards by the move and the release.
    for (const uint32_t event : { MousePress, MouseDragQuery, MouseDragStart })
        mouse(event, {});
    for (const uint32_t event : { MouseMove, MouseRelease })
        mouse(event, { 3000, -900 });
    // The way is measured instead of being taken as 3000 and -900, since the drag need not end
    // exactly there. If it went nowhere, the checks below would compare the duplicate with twice
    // nothing, so a least distance is asked for first.
    const QPointF way = place().topLeft() - start.topLeft();
    EXPECT_GT(way.x(), 1000);
    run(commandInfo("Duplicate")->id);
    // Both distances count from the original box. If the dragged copy lies 3000 to the right and
    // 900 higher, the duplicate has to lie 6000 to the right and 1800 higher, give or take 2 for
    // rounding.
    EXPECT_NEAR(2 * way.x(), place().x() - start.x(), 2);
    EXPECT_NEAR(2 * way.y(), place().y() - start.y(), 2);
}

TEST_F(ClipboardCommandsTest, foreignTextAndPicturesBecomeShapesInOneStep)
{
    const int before = page()->childCount();
    put("text/plain", "from\r\nelsewhere");
    run(Paste);
    EXPECT_EQ(page()->childCount(), before + 1);
    // The pair \r\n of the foreign text becomes one paragraph end, not two, and the text gets a
    // closing one. One undo must then take away the box together with its words.
    EXPECT_EQ(textOf(last()), "from\relsewhere\r");
    second->undo().Undo(0, 1);
    EXPECT_EQ(page()->childCount(), before);

    put("image/svg+xml", "<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='96' height='48'/></svg>");
    run(Paste);
    ASSERT_TRUE(last()->isPicture());
    // The drawing is 96 by 48, so the picture has to be twice as wide as high, whatever size it
    // gets on the slide.
    EXPECT_NEAR(last()->extents().width() / last()->extents().height(), 2, 0.05);
}

// A text that is cut short has to be reported, but not while the step is open. The message waits
// for the event loop, which is why it is looked for twice: before and after the events are
// processed.
TEST_F(ClipboardCommandsTest, peopleHearThatATextWasTooLong)
{
    QString told;
    // The script stands in for the person at the next dialog: it keeps the text of the message and
    // closes it. It holds a reference to `told`, a local variable, so the prepared answers are
    // cleared before the test ends.
    prepareTestAnswers({ QVariant::fromValue<KDialogScript>([&told](QDialog *dialog) {
        told = static_cast<QMessageBox *>(dialog)->text();
        dialog->reject();
    }) });
    // These are 60000 lines of one letter, 120000 characters with their line ends.
    put("text/plain", QByteArray("a\n").repeated(60000));
    run(Paste);
    EXPECT_TRUE(told.isEmpty()) << "the step ends first";
    QCoreApplication::processEvents();
    EXPECT_TRUE(told.contains(QLatin1String("beginning"))) << qPrintable(told);
    prepareTestAnswers({});
}

// While a caret stands in a text, a picture from markup must neither replace that text nor get
// lost. It becomes a shape of its own, and the text that was typed stays as it is.
TEST_F(ClipboardCommandsTest, aPictureInMarkupLiesOnThePageAlsoWhileSomebodyTypes)
{
    put("text/plain", "words");
    run(Paste);
    const drawing::AbstractShape *box = last();
    QKeyEvent press(QEvent::KeyPress, Qt::Key_X, {}, QStringLiteral("x"));
    // The key goes to the view as a real key event and puts the window into text editing. The
    // check for the letter afterwards makes sure that the paste really happens while somebody
    // types.
    QCoreApplication::sendEvent(window->currentView(), &press);
    const QString typed = textOf(last());
    ASSERT_TRUE(typed.contains('x')) << typed.toStdString();
    put("text/html",
        "<img src=\"data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==\">");
    run(Paste);
    EXPECT_TRUE(last() != box && last()->isPicture());
    // The picture was appended behind the box, so the box is now the last but one.
    EXPECT_EQ(typed, textOf(page()->childAt(page()->childCount() - 2)));
}

// A single cell comes as a table in the markup and with a line end in the plain text. Neither may
// show: the number joins the line at the caret. Comparing the count of paragraph ends before and
// after catches both a new table and an extra line.
TEST_F(ClipboardCommandsTest, aCellOfASpreadsheetGoesIntoALine)
{
    put("text/plain", "words");
    run(Paste);
    QKeyEvent press(QEvent::KeyPress, Qt::Key_X, {}, QStringLiteral("x"));
    QCoreApplication::sendEvent(window->currentView(), &press);
    const QString typed = textOf(last());
    put("text/html", "<table><tr><td>25</td></tr></table>", "25\n");
    run(Paste);
    EXPECT_EQ(typed.count('\r'), textOf(last()).count('\r')) << textOf(last()).toStdString();
    EXPECT_TRUE(textOf(last()).contains("25"));
}

// List items that become titles lose their bullets or numbers. This is tried twice: with markup
// inserted straight into a title, and with a nested list pasted into the outline.
TEST_F(ClipboardCommandsTest, pointsOfListsBecomeTitlesWithoutTheirSigns)
{
    // Asks for the list type of the first paragraph. `list` starts at -1, so a call that fails to
    // fill it cannot be mistaken for a paragraph without a list.
    const auto listOf = [](AbstractTextStream *text) {
        tv_stdptr<KTextParaBase> para;
        int list = -1;
        EXPECT_EQ(S_OK, text->GetCurTextPara(0, para.put(), nullptr));
        para->GetListType(&list, nullptr);
        return list;
    };
    auto *title = dynamic_cast<KTextStreamBase *>(page()->childAt(0)->textFrame()->ensureTextStream());
    insertHtml(title, 0, "<ol><li>One</ol>");
    EXPECT_EQ(int(TxNoList), listOf(title));
    // The length includes the closing paragraph end, which is left out of the range. The title is
    // emptied this way so that the outline starts without words from the first half of the test.
    const TxBeanGCPRange all { 0, title->GetLength() - 1 };
    title->DeleteText(&all, 1, 1, 0);
    KxVynView *view = showOutline();
    ASSERT_TRUE(view);
    put("text/html", "<ol><li>One<ul><li>a</ul><li>Two</ol>", "One\na\nTwo");
    run(Paste);
    // The two outer points each give a slide, and the inner one, "a", gives none. So there is a
    // slide at index 1, while `item(2)` finds nothing.
    EXPECT_TRUE(second->coreDocument()->slides()->item(1) && !second->coreDocument()->slides()->item(2));
    EXPECT_EQ("One\r", title->data().text);
    EXPECT_EQ(int(TxNoList), listOf(title));
}

// What a table does to a selected placeholder depends on its columns and on what surrounds it. A
// single column is taken as a list and fills the place with text, while two columns stay a table.
TEST_F(ClipboardCommandsTest, tablesFillEmptyPlaceholdersAndColumnsAreLists)
{
    auto *place = dynamic_cast<VynIndividualShape *>(page()->childAt(1));
    place->setPlaceholderType(PlaceholderObject);
    const int before = page()->childCount();
    const QByteArray table = "<table><tr><td>a<td>b<tr><td>c<td>d</table>";
    const struct {
        QByteArray page;
        int more;
        // `more` is the number of shapes that the paste adds, and `isTable` tells whether the
        // shape looked at has table data. With a heading above the table there are two things to
        // place, so one shape is added. With two paragraphs above it, everything goes into the
        // placeholder as text.
        bool isTable;
    } cases[] = { { "<table><tr><td>a<tr><td>b</table>", 0, false }, { table, 0, true },
        { "<h2>Prices</h2>" + table, 1, true }, { "<p>many<p>words" + table, 0, false } };
    for (const auto &c : cases) {
        ASSERT_EQ(S_OK, selectShapes({ page()->childAt(1) }, true));
        put("text/html", c.page, "words");
        run(Paste);
        ASSERT_EQ(before + c.more, page()->childCount()) << c.page.toStdString();
        // If a shape was added, it stands at index `before`, the first one behind the old shapes,
        // and is the table. Otherwise the placeholder at index 1 is the one to look at.
        EXPECT_EQ(c.isTable, page()->childAt(c.more ? before : 1)->hasGraphicData()) << c.page.toStdString();
        // One undo has to bring back the empty placeholder for the next case, with the same number
        // of shapes on the page.
        second->undo().Undo(0, 1);
    }
}

// Thousands of cells held the window for seconds.
TEST_F(ClipboardCommandsTest, cellsOfANewTableAreNotMeasuredAgainAtTheEndOfTheStep)
{
    objtable::TableGraphic *table = nullptr;
    // Returns the cached layout of the cell in the second row and column, or null if the text has
    // none that is up to date. The test compares the addresses: the same object after the step
    // means that the measured lines were kept.
    const auto lines = [&table] {
        auto *text = dynamic_cast<drawing::AbstractTextframeVisual *>(table->slot(1, 1)->textFrame()->getActiveVisual());
        return text ? text->viewHit()->upToDateCache() : nullptr;
    };
    const ZavRenderCache *measured = nullptr;
    {
        KTransToolGuard step(second->GetTextTransactionTool(), QStringLiteral("Paste"));
        // The pattern has two rows and is repeated 50 times, which gives 100 rows of two cells.
        // The layout is asked for while the step is still open, so that the end of the step has
        // something to keep or to throw away.
        drawing::AbstractShape *frame = addTable(page(), splitTextIntoGrid(QStringLiteral("a\tb\nc\td\n").repeated(50)), false);
        table = dynamic_cast<objtable::TableGraphic *>(frame->getGraphicData());
        measured = lines();
        step.done = true;
    }
    // Two null pointers would be equal as well, so the first measurement has to exist before the
    // comparison means anything.
    EXPECT_TRUE(measured);
    EXPECT_EQ(measured, lines());
}

// A table or picture that comes by itself takes over the empty object placeholder. As soon as
// paragraphs come with it, all the parts become shapes of their own and the placeholder makes room
// for them.
TEST_F(ClipboardCommandsTest, onlyWhatComesAloneFillsAPlaceholder)
{
    // Reset would blow the others up over the texts around them.
    dynamic_cast<VynIndividualShape *>(page()->childAt(1))->setPlaceholderType(PlaceholderObject);
    const QByteArray table = "<table><tr><td>a<td>b<tr><td>c<td>d</table>", picture = "<img width=30 height=20 src=\"data:image/png;base64,"
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==\">";
    const int before = page()->childCount();
    for (const QByteArray &thing : { table, picture }) {
        for (const bool isAlone : { true, false }) {
            put("text/html", isAlone ? thing : "<p>Birds</p>" + thing + "<p>fly</p>");
            run(Paste);
            // The others stand where the placeholder was.
            EXPECT_EQ(page()->childCount(), isAlone ? before : before + 2) << thing.toStdString();
            EXPECT_EQ(isAlone, dynamic_cast<VynIndividualShape *>(page()->childAt(1))->isPlaceholder());
            second->undo().Undo(0, 1);
        }
    }
}

// A place for charts takes an embedded object by the name of its program, and upper and lower case
// matter: "Excel.Chart.8" fits, "excel.chart.8" does not. An object that does not fit is put
// beside the place as a new shape.
TEST_F(ClipboardCommandsTest, onlyObjectsThatAreChartsFillAPlaceForCharts)
{
    dynamic_cast<VynIndividualShape *>(page()->childAt(1))->setPlaceholderType(PlaceholderChart);
    const struct { const char *program; bool isChart; } cases[] = { { "Excel.Chart.8", true }, { "excel.chart.8", false }, { "Excel.Sheet.8", false } };
    for (const auto &c : cases) {
        put("text/html", "<img width=30 height=20 src=\"data:image/png;base64,"
            "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==\">");
        run(Paste);
        drawing::AbstractShape *object = last();
        KVynOleCoreObject::embed(object, { "sales.xls", "numbers" }, false);
        zav::RawParts parts = object->rawParts(), named;
        // An object embedded from a file is named "Package". Its parts are copied one by one with
        // that name exchanged for the one of the case, while owner, part name and content type
        // stay the same. All parts have to be set together, as `setRawParts()` gets the new list
        // as a whole.
        for (const zav::RawParts::Part &part : parts.parts())
            named.append({ part.owner, part.name, part.contentType, zbase::byteSource(part.bytes->read().replace("\"Package\"", '"' + QByteArray(c.program) + '"')) });
        object->setRawParts(named);
        // Makes sure that the exchange worked. Otherwise the two cases that are no charts would
        // pass without having tested their names.
        ASSERT_EQ(c.program, KVynOleCoreObject(object).progId());
        // Counted anew in each round: the undo at the end takes back the paste, but the embedded
        // object of the round stays on the page.
        const int before = page()->childCount();
        ASSERT_EQ(S_OK, selectShapes({ object }, true));
        run(Copy);
        ASSERT_EQ(S_OK, selectShapes({ page()->childAt(1) }, true));
        run(Paste);
        // The bool counts as 0 or 1: a chart leaves the number of shapes as it was, anything else
        // adds one.
        EXPECT_EQ(before + !c.isChart, page()->childCount()) << c.program;
        EXPECT_EQ(c.isChart, KVynOleCoreObject::isObject(page()->childAt(1)));
        second->undo().Undo(0, 1);
    }
}

// A long page is scaled and arranged so that it ends above the lower edge of the slide. The first
// half looks at many pictures, the second at a long text below a title that takes up a fifth of
// the height.
TEST_F(ClipboardCommandsTest, aPageWithManyPicturesFitsOnTheSlide)
{
    const QByteArray dot = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
    const QByteArray picture = "<img width=300 height=200 src=\"data:image/png;base64," + dot + "\">";
    const int before = page()->childCount();
    put("text/html", "<h1>Birds</h1>" + picture + picture + picture + picture + "<p>They fly.</p>");
    run(Paste);
    // One heading, four pictures and one paragraph make six shapes. They keep the order of the
    // page, so the paragraph is the last and the first picture follows the heading at `before +
    // 1`.
    ASSERT_EQ(page()->childCount(), before + 6);
    EXPECT_EQ(textOf(last()), "They fly.\r");
    const drawing::AbstractShape *first = page()->childAt(before);
    float height = 0;
    second->coreDocument()->pageSetup()->getSlideHeight(&height);
    EXPECT_GE(first->offset().y(), 0);
    // The height of the slide comes in twips, whereas offsets and extents of shapes are in EMU,
    // hence the factor.
    EXPECT_LE(last()->offset().y() + last()->extents().height(), height * EmuPerTwip);
    const QSizeF shown = page()->childAt(before + 1)->extents();
    // The pictures may shrink, but not out of shape: 300 by 200 has to remain 1.5 to 1.
    EXPECT_NEAR(shown.width() / shown.height(), 1.5, 0.01);
    second->undo().Undo(0, 1);

    // However long it is, it lies below the title.
    drawing::AbstractShape *title = page()->childAt(0);
    title->setOffset({ 0, 0 });
    title->setExtents({ title->extents().width(), height * EmuPerTwip / 5 });
    // The sentence of ten characters is repeated 400 times, so 4000 characters stand between two
    // pictures and have to share the slide with them.
    put("text/html", "<h1>Birds</h1>" + picture + "<p>" + QByteArray("They fly. ").repeated(400) + "</p>" + picture + "<p>They sing.</p>");
    run(Paste);
    EXPECT_GE(page()->childAt(before)->offset().y(), title->extents().height() - 1);
    EXPECT_LE(last()->offset().y() + last()->extents().height(), height * EmuPerTwip + 1);
    for (int i = before; i < page()->childCount(); ++i) {
        if (!page()->childAt(i)->isTextBox())
            continue;
        drawing::AbstractTextframeVisual *words = upToDateText(page()->childAt(i));
        ASSERT_TRUE(words);
        // That the boxes lie on the slide is not enough, since words can run out below their box.
        // So the height of the lines as laid out is compared with the area that the box has for
        // text.
        EXPECT_LE(words->viewHit()->upToDateCache()->height(), words->getStreamPage().height() + 1) << "text " << i;
    }
}

// The page that is shown decides where things land. In the view of notes pages the picture goes to
// the notes of the slide, and the slide itself gets nothing.
TEST_F(ClipboardCommandsTest, whereNotesPagesAreShownThingsLandOnThem)
{
    auto *shown = dynamic_cast<KVDocumentWindow *>(zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow()).get());
    shown->showViewType(ViewType::NotesPage);
    const int before = page()->childCount();
    VynShapeTree *notes = second->coreDocument()->slides()->item(0)->getNotesPage()->getShapeTree();
    const int notesBefore = notes->childCount();
    put("image/svg+xml", "<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='96' height='48'/></svg>");
    run(Paste);
    EXPECT_EQ(page()->childCount(), before);
    EXPECT_EQ(notes->childCount(), notesBefore + 1);
}

// Goes through what a view accepts, where the dropped things land, the question about tables, and
// words dragged out of the same window. The first part asks `CanDrop()` alone, and nothing is
// changed by it.
TEST_F(ClipboardCommandsTest, filesAndTextCanBeDroppedOnASlide)
{
    QImage image(96, 96, QImage::Format_RGB32);
    image.fill(Qt::green);
    const QString path = program->file("dropped.png");
    image.save(path);
    IKView *view = KVApplication::getInstance()->activeView();
    QPointF centres[2];
    QMimeData file, text, other;
    file.setUrls({ QUrl::fromLocalFile(path) });
    text.setText("dropped");
    other.setUrls({ QUrl::fromLocalFile("/etc") });
    other.setText("/etc"); // as file managers do
    // A folder gives nothing to insert. Its path is there as text, too, but that must not turn it
    // into a text box. The same data become welcome once a browser's formats and the picture
    // itself are added to them below.
    EXPECT_FALSE(view->CanDrop(&other));
    other.setData("_NETSCAPE_URL", path.toUtf8()); // a browser that shows the picture
    other.setHtml("<img src='file://" + path + "'>");
    other.setImageData(image);
    EXPECT_TRUE(view->CanDrop(&other));
    IKView *column = dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())->GetPaneByKind(ThumbnailsView);
    EXPECT_FALSE(column->CanDrop(&file) || column->CanDrop(&text)) << "it would lie beside the slide that is shown";
    const QPoint places[] = { { 3000, 2000 }, { 5000, 2400 } };
    for (int i = 0; i < 2; ++i) {
        const int before = page()->childCount();
        ASSERT_TRUE(view->CanDrop(i ? &text : &file));
        EXPECT_EQ(S_OK, view->OnDrop(i ? &text : &file, places[i], nullptr));
        ASSERT_EQ(page()->childCount(), before + 1);
        // Offsets and extents are in EMU and the places in twips, so the centre is converted
        // before it is kept.
        centres[i] = QRectF(last()->offset(), last()->extents()).center() / EmuPerTwip;
    }
    // The differences are compared, not the places themselves, so a constant distance between the
    // origins of view and slide cancels out. The two drops are 2000 and 400 twips apart, and so
    // must be the centres of the shapes.
    const QPointF error = centres[1] - centres[0] - (places[1] - places[0]);
    EXPECT_LT(error.manhattanLength(), 3);
    EXPECT_EQ(textOf(last()), "dropped\r");

    text.setText("a\tb\nc\td");
    const int before = page()->childCount();
    // Text with tabs raises the question whether it should be a table. No makes a text box, Yes a
    // table, and either way one shape is added, so there are two more in the end.
    for (const int answer : { AnswerNo, AnswerYes }) {
        prepareTestAnswers({ answer });
        view->OnDrop(&text, places[0], nullptr);
        EXPECT_EQ(last()->hasTable(), answer == AnswerYes);
    }
    EXPECT_EQ(page()->childCount(), before + 2);
    // Words dragged out of a box of the same slide make a box, too; the one that they come from stays.
    IKDataTransfer *transfer = view->GetDocumentControl()->getDataTransfer();
    ASSERT_TRUE(transfer);
    // The data hang on the drag of this very view, so the drop looks like one that began in the
    // same window. A QDrag owns its mime data, so `words` is not deleted separately, and the drag
    // may go only after the drop.
    QDrag *drag = transfer->drag();
    auto *words = new QMimeData;
    words->setText("words");
    drag->setMimeData(words);
    drawing::AbstractShape *from = last();
    const QPointF place = from->offset();
    EXPECT_EQ(S_OK, view->OnDrop(words, { 3000, 4000 }, nullptr));
    EXPECT_EQ(textOf(last()), "words\r");
    EXPECT_EQ(from->offset(), place);
    delete drag;
}

// A picture of shapes may keep the words as text that can be read out of it. Once something lies
// over them, the pasted picture has to consist of pixels, so that the covered name is not carried
// along.
TEST_F(ClipboardCommandsTest, whatABarCoversIsNotInThePastedPicture)
{
    // Copies the selection, pastes it as a picture and looks at the first bytes of what the new
    // shape stores: these four begin each PNG file. The picture stays on the page, so the test
    // takes it back before it goes on.
    const auto isMadeOfPixels = [&] {
        run(Copy);
        run(PasteAsPicture);
        return last()->picture().blip().blipAtom()->source()->read().startsWith("\x89PNG");
    };
    put("text/plain", "Witness: Jonathan Harker");
    run(Paste);
    EXPECT_FALSE(isMadeOfPixels());
    run(CmdUndo);
    drawing::AbstractShape *bar = page()->_createIndividualShape(1, -1);
    // The bar was appended last, so the text box is the last but one, provided that the pasted
    // picture was undone before. The bar gets exactly the same rectangle and hides all of the
    // words.
    setPageRect(bar, pageRectOf(page()->childAt(page()->childCount() - 2)));
    run(CmdSelectAll);
    EXPECT_TRUE(isMadeOfPixels());
}

// Once somebody has moved the first copy, the way from the original to it becomes the step for
// further copies. Both the duplicate command and the one that pastes at equal distances have to
// follow it.
TEST_F(ClipboardCommandsTest, copiesOfCopiesGoOnAsPeoplePlacedTheFirst)
{
    put("image/svg+xml", "<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='96' height='48'/></svg>");
    run(Paste);
    const QPointF first = pageRectOf(last()).topLeft();
    run(commandInfo("Duplicate")->id);
    // The copy is moved 50 points from where the command put it. `placed` is then the whole way
    // from the original, that is the first offset plus these 50 points.
    setPageRect(last(), pageRectOf(last()).translated(50, 0));
    const QPointF placed = pageRectOf(last()).topLeft() - first;
    for (int i = 2; i < 4; ++i) {
        const QPointF before = pageRectOf(last()).topLeft();
        run(i == 2 ? CmdDuplicate : CmdPasteEquidistance);
        const QPointF step = pageRectOf(last()).topLeft() - before;
        EXPECT_NEAR(placed.x(), step.x(), 0.1);
        EXPECT_NEAR(placed.y(), step.y(), 0.1);
    }
    // But not beside the slide, where nobody would see them.
    const QRectF slide(QPointF(), pageSize(getSlideBase(last())) / TwipsPerPoint);
    // At 50 points or more for each copy, 30 of them would end at least 1500 points further to the
    // right. The last one still has to touch the slide.
    for (int i = 0; i < 30; ++i)
        run(commandInfo("Duplicate")->id);
    EXPECT_TRUE(slide.intersects(pageRectOf(last())));
}

// The offset of a copy and the step of the arrow keys have to match, or a copy could never be
// lined up with its original again.
TEST_F(ClipboardCommandsTest, arrowKeysBringACopyBackIntoItsColumn)
{
    put("image/svg+xml", "<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='96' height='48'/></svg>");
    run(Paste);
    const double column = last()->offset().x();
    run(commandInfo("Duplicate")->id);
    EXPECT_GT(last()->offset().x(), column);
    // Stops as soon as the copy is at most 1 EMU to the right of the column. A step that jumps
    // across the column ends the loop as well, but then the check below finds the copy too far to
    // the left.
    while (last()->offset().x() > column + 1)
        run(CmdNudgeLeft);
    EXPECT_NEAR(column, last()->offset().x(), 1);
}

// Without the right to copy, the contents must not be visible to other programs or to other open
// presentations. Within the same presentation, copying, pasting and duplicating go on working.
TEST_F(ClipboardCommandsTest, whatMustNotLeaveAPresentationMovesWithinIt)
{
    put("text/plain", "secret");
    run(Paste);
    const int before = page()->childCount();
    // The complement grants each right but this one, so editing stays allowed and the paste below
    // can succeed.
    second->protection().setFlags(~KPresDocProtection::MayCopy);
    run(Copy);
    // Looks at the clipboard of the system as another program would: no text, picture or markup,
    // and no descriptor that would tell what was copied. The next check asks on behalf of the
    // other open presentation, which gets nothing either.
    const QMimeData *seen = QGuiApplication::clipboard()->mimeData();
    EXPECT_FALSE(seen->hasText() || seen->hasImage() || seen->hasHtml());
    EXPECT_EQ(vynMimeData::NothingKnown, vynMimeData::readDataDescriptorFromMime(seen));
    EXPECT_FALSE(vynMimeData::getClipboardMimeData(first->coreDocument()));
    run(Paste);
    run(commandInfo("Duplicate")->id);
    EXPECT_EQ(page()->childCount(), before + 2);
    EXPECT_EQ(textOf(last()), "secret\r");
    // Whoever may not change it has nowhere to put a copy.
    second->protection().setFlags(~(KPresDocProtection::MayCopy | KPresDocProtection::MayEdit));
    // Without both rights there is no use for a copy, not even in its own presentation, so none is
    // made and the result is null.
    EXPECT_FALSE(vynMimeData::copyOfShapes({ last() }));
}

// The command succeeds although nothing is added: `run()` expects S_OK both times, and the number
// of shapes stays the same.
TEST_F(ClipboardCommandsTest, emptyPlaceholdersCanBeDuplicated)
{
    const int before = page()->childCount();
    run(CmdSelectAll);
    for (int i = 0; i < 2; ++i)
        run(commandInfo("Duplicate")->id);
    EXPECT_EQ(page()->childCount(), before) << "the slide has room for one of each";
}

// Cutting or clearing a filled placeholder takes its contents and leaves the place, still
// selected. A second cut takes the empty place itself. Copies are different: they vanish at the
// first cut.
TEST_F(ClipboardCommandsTest, placeholdersLoseTheirContentsFirst)
{
    enum { Cut = CmdCut, Clear = CmdClearContents };
    const int before = page()->childCount();
    for (const ULONG command : { Cut, Clear }) {
        insertPlainText(dynamic_cast<KTextStreamBase *>(page()->childAt(0)->textFrame()->ensureTextStream()), 0, "Title");
        ASSERT_EQ(S_OK, selectShapes({ page()->childAt(0) }, true));
        run(command);
        ASSERT_EQ(before, page()->childCount()) << command;
        // An empty text still has its closing paragraph end, which is removed before the
        // comparison.
        EXPECT_EQ("", textOf(page()->childAt(0)).remove('\r').toStdString()) << command;
        AbstractSelection *selection = page()->getSelection(second->coreDocument()->host()->activeSelectionId());
        EXPECT_TRUE(selection->getSelectModelCount() == 1 && selection->getSelectModel(0) == page()->childAt(0)) << command;
    }
    insertPlainText(dynamic_cast<KTextStreamBase *>(page()->childAt(0)->textFrame()->ensureTextStream()), 0, "Title");
    ASSERT_EQ(S_OK, selectShapes({ page()->childAt(0) }, true));
    run(commandInfo("Duplicate")->id);
    // The duplicate is now the selected shape, so the cut that follows acts on it and not on the
    // title. That brings the count back to `before`, and the title keeps its words.
    ASSERT_EQ(before + 1, page()->childCount());
    run(Cut);
    EXPECT_EQ(before, page()->childCount()) << "a copy leaves no second place";
    // The first round empties the title, the second removes the empty placeholder, so one shape
    // less remains than at the start.
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(S_OK, selectShapes({ page()->childAt(0) }, true));
        run(Cut);
    }
    EXPECT_EQ(before - 1, page()->childCount()) << "an empty one goes";
}

// It filled its place again, over all that lay beside it.
TEST_F(ClipboardCommandsTest, aPhotoThatWasCutComesBackAsSmallAsItWas)
{
    ISlide *slide = second->coreDocument()->slides()->item(0);
    // Searches the placeholders anew at each call, because cutting and pasting replaces the shape
    // and an old pointer would not do. It gives null while no placeholder holds a picture, which
    // is what the test expects after the cut.
    const auto photo = [&] {
        const auto all = slidePlaceholders(slide);
        const auto found = std::find_if(all.begin(), all.end(), [](const VynIndividualShape *one) { return one->isPicture(); });
        return found == all.end() ? nullptr : *found;
    };
    {
        KTransToolGuard step(&second->undo(), u"layout");
        // Gives the slide a layout with an object placeholder, the place that the picture fills
        // below. The change needs a step of its own, and `done` has to be set before the guard
        // goes out of scope for the step to count.
        ASSERT_EQ(S_OK, changeSlideLayout(slide, layoutOfType(second->coreDocument()->designs()->masterItem(0), oldapi::vyLayoutObject)));
        step.done = true;
    }
    ASSERT_EQ(S_OK, selectShapes({ GetPlaceholderShape(slide, PlaceholderObject) }, true));
    put("image/svg+xml", "<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='96' height='48'/></svg>");
    run(Paste);
    ASSERT_TRUE(photo());
    const QPointF place(100000, 200000);
    // 960000 by 480000 keeps the 2 to 1 of the drawing, so the smaller size does not distort it.
    // Size and place are compared exactly afterwards, without any tolerance.
    const QSizeF size(960000, 480000);
    {
        KTransToolGuard step(&second->undo(), u"smaller");
        photo()->setOffset(place);
        photo()->setExtents(size);
        step.done = true;
    }
    ASSERT_EQ(S_OK, selectShapes({ photo() }, true));
    run(CmdCut);
    EXPECT_FALSE(photo());
    run(Paste);
    ASSERT_TRUE(photo());
    EXPECT_EQ(size, photo()->extents());
    EXPECT_EQ(place, photo()->offset());
}

// An empty paragraph at the end stays if it was not part of the selection, and goes if the whole
// text was selected. Both rounds start from "old" with an empty line below.
TEST_F(ClipboardCommandsTest, anEmptyLastLineGoesOnlyWithTheWholeText)
{
    put("text/plain", "new");
    auto *frame = page()->childAt(0)->textFrame();
    auto *text = dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
    for (const bool isAll : { false, true }) {
        insertPlainText(text, 0, "old\n");
        frame->textVisual()->enterTextEditState();
        // Characters 0 to 4 are the word and its paragraph end, and the empty last line lies
        // behind them. Pasting "new" then gives "new\r\r". After selecting everything, the line is
        // replaced as well and "new\r" remains.
        selection::editedText()->getTextSelection(true)->setTextRange(0, 4);
        selection::editedText()->getTextSelection(true)->setTextSelectionType(TxSelCharacters);
        if (isAll)
            run(CmdSelectAll);
        run(Paste);
        EXPECT_EQ(isAll ? "new\r" : "new\r\r", textOf(page()->childAt(0)).toStdString());
        // Empties the title for the second round, except for the closing paragraph end that a text
        // keeps.
        const TxBeanGCPRange all { 0, text->GetLength() - 1 };
        text->DeleteText(&all, 1, 1, 0);
    }
}

// An article came without its pictures wherever people had a caret.
TEST_F(ClipboardCommandsTest, picturesBetweenPastedWordsLieBesideTheText)
{
    QImage dot(1, 1, QImage::Format_RGB32);
    QBuffer png;
    dot.fill(Qt::red);
    ASSERT_TRUE(dot.save(&png, "PNG"));
    const QByteArray source = " src=\"data:image/png;base64," + png.data().toBase64() + "\">", photo = "<img width=600 height=400" + source;
    // The markup has one image of 20 by 20 inside a line, two embedded photos and a third large
    // picture given by an address. The small one belongs to its line and gives no shape, so a full
    // paste adds three shapes, and a paste of the text alone adds none.
    put("text/html", "<p>one <img width=20 height=20" + source + "</p>" + photo + "<p>two</p>" + photo + "<img width=600 height=400 src=\"https://example.org/a.jpg\">", "one\ntwo");
    auto *box = page()->childAt(0);
    box->textFrame()->ensureTextStream();
    const int before = page()->childCount();
    // This rectangle of the slide, in points, hides the method of the same name, which is why the
    // tree is reached through `this->page()` further down.
    const QRectF page { QPointF(), pageSize(getSlideBase(box)) / TwipsPerPoint };
    // The box takes the whole width, then leaves 400 points free on the right, then on the left.
    // The pictures have to find room in each case, also where the box has to give way.
    for (const QRectF &place : { page.adjusted(40, 100, -40, -40), page.adjusted(40, 100, -400, -40), page.adjusted(400, 100, -40, -40) }) {
        setPageRect(box, place);
        for (const ULONG command : { ULONG(PasteTextOnly), ULONG(Paste) }) {
            box->textFrame()->textVisual()->enterTextEditState();
            run(command);
            EXPECT_EQ("one\rtwo\r", textOf(box).toStdString());
            EXPECT_TRUE(selection::editedText()) << "people go on writing";
            ASSERT_EQ(before + (command == Paste ? 3 : 0), this->page()->childCount()) << "a smiley belongs to its line";
            // Starts with the box and collects each picture, so that every new one is compared
            // with all that were placed before it. The rectangles are shrunk by one point on each
            // side, so edges that merely touch are no overlap.
            std::vector<QRectF> places { pageRectOf(box) };
            for (int i = before; i < this->page()->childCount(); ++i) {
                const QRectF picture = pageRectOf(this->page()->childAt(i));
                EXPECT_TRUE(this->page()->childAt(i)->isPicture() && page.contains(picture) && picture.width() > 100);
                for (const QRectF &other : places)
                    EXPECT_FALSE(picture.adjusted(1, 1, -1, -1).intersects(other)) << place.left() << " " << i;
                places.push_back(picture);
            }
            second->undo().Undo(0, 1);
            EXPECT_EQ(before, this->page()->childCount());
            // Making room for the pictures may have changed the box, and the same single undo has
            // to give back its width, too.
            EXPECT_NEAR(place.width(), pageRectOf(box).width(), 1);
        }
    }
    // Two pastes in a row, each with one photo. The second photo has to look for free space again
    // and must not lie on the first.
    put("text/html", "<p>one</p>" + photo + "<p>two</p>", "one\ntwo");
    run(Paste);
    run(Paste);
    ASSERT_EQ(before + 2, this->page()->childCount());
    EXPECT_FALSE(pageRectOf(last()).intersects(pageRectOf(this->page()->childAt(before)))) << "a second article hides nothing of the first";
}

// The box follows its text in both directions: it grows with pasted lines, shrinks when they are
// cut, and gets its height back with the undo.
TEST_F(ClipboardCommandsTest, aBoxShrinksWithWhatIsCutOutOfIt)
{
    put("text/plain", "one");
    run(Paste);
    const double low = last()->extents().height();
    put("text/plain", "\ntwo\nthree");
    run(Paste);
    const double high = last()->extents().height();
    ASSERT_GT(high, 2 * low);
    last()->textFrame()->textVisual()->enterTextEditState();
    // The text is "one\rtwo\rthree\r". Position 3 is the paragraph end after "one" and 13 the
    // closing one, so the ten characters between them are cut and "one\r" is left.
    selection::editedText()->getTextSelection(true)->setTextRange(3, 13);
    run(CmdCut);
    EXPECT_EQ("one\r", textOf(last()).toStdString());
    // Heights are in EMU, so 1000 is less than a tenth of a point: room for rounding, but not for
    // a line.
    EXPECT_NEAR(low, last()->extents().height(), 1000);
    second->undo().Undo(0, 1);
    EXPECT_NEAR(high, last()->extents().height(), 1000);
}

// The emptied paragraph could keep the direction of the Arabic words. Digits have no strong
// direction of their own, so the pasted number would then run from the right. The paragraph has to
// be set by what is pasted.
TEST_F(ClipboardCommandsTest, aNumberWhereArabicWasCutOutIsReadFromTheLeft)
{
    put("text/plain", QString::fromUtf8("غير متوفر").toUtf8());
    run(Paste);
    drawing::AbstractShape *box = last();
    box->textFrame()->textVisual()->enterTextEditState();
    run(CmdSelectAll);
    run(CmdCut);
    put("text/plain", "0524 47 65 22");
    run(Paste);
    ASSERT_EQ("0524 47 65 22\r", textOf(box).toStdString());
    tv_stdptr<KTextParaBase> line;
    ASSERT_EQ(S_OK, box->textFrame()->textstream()->GetCurTextPara(0, line.put(), nullptr));
    EXPECT_FALSE(txRunsToLeft(line.get()));
}

// Dropped words join the text below the pointer, while a dropped shape becomes another shape even
// there. The events go through the Qt view, as a drag from another program would.
TEST_F(ClipboardCommandsTest, textIsDroppedIntoText)
{
    put("text/plain", "from elsewhere");
    run(Paste);
    auto *text = dynamic_cast<KTextStreamBase *>(last()->textFrame()->textstream());
    auto data = vynMimeData::copyOfTexts({ { text, { 0, 4 } } });
    ASSERT_TRUE(data);
    auto *view = qobject_cast<KxView *>(window->currentView());
    ASSERT_TRUE(view);
    AbstractContext *context = view->coreView()->GetDocumentControl()->getContext();
    const auto *visual = dynamic_cast<drawing::ShapeVisual *>(last()->getVisual(context));
    // Goes through entering and dropping, since the answer to the first event already shows the
    // proposed action. `x` is measured within the shape and the height is its middle. Both moving
    // and copying are offered, and the view has to choose copying. `data` is captured by
    // reference, so the second drop carries the shape that is assigned later.
    const auto drop = [&](double x) {
        const QPointF at = visual->calcTransFromCurrent2Device().map(QPointF(x, visual->rect().height() / 2));
        constexpr auto Offered = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent enter(at.toPoint(), Offered, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(view, &enter);
        QDropEvent event(at, Offered, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(view, &event);
        EXPECT_EQ(Qt::CopyAction, enter.dropAction()) << "another program keeps what was dragged out of it";
        EXPECT_EQ(Qt::CopyAction, event.dropAction());
        return event.isAccepted();
    };
    const int before = page()->childCount();
    EXPECT_TRUE(drop(150));
    // The check allows for a caret before or after the first word: "from" gives the same result at
    // position 0 and at position 4. A place within the word would not.
    EXPECT_EQ(textOf(last()), "fromfrom elsewhere\r");
    EXPECT_EQ(page()->childCount(), before);

    // Kept because `last()` will name the dropped copy afterwards, and the words of the old box
    // have to be compared once more.
    drawing::AbstractShape *box = last();
    data = vynMimeData::copyOfShapes(ShapePointers { box });
    EXPECT_TRUE(drop(150));
    EXPECT_EQ(textOf(box), "fromfrom elsewhere\r");
    EXPECT_EQ(page()->childCount(), before + 1) << "a shape stays one, whatever lies below the pointer";
}

// Descriptor, format and contents are combined so that they contradict each other: 4 packages, 6
// kinds and 4 formats make 96 pastes. None of them may crash or take the first master away.
TEST_F(ClipboardCommandsTest, whatOtherProgramsCopiedNeedNotBeWhatTheySay)
{
    using namespace vynMimeData;
    KPresentation *document = second->coreDocument();
    ISlide *slide = document->slides()->item(0);
    IMaster *master = document->designs()->masterItem(0);
    // Emptied before the package is made, so that the package of the slide holds a page without
    // shapes, even where the descriptor speaks of copied shapes or cells.
    while (page()->childCount())
        page()->removeChild(page()->childAt(0));
    const auto packageOf = [](ISlideBase *of) { return ownData(copyOfPages({ of }).get(), SlidesPackage); };
    const QByteArray packages[] = { packageOf(slide), packageOf(master), packageOf(master->followLayout(0)), "none" };
    for (const QByteArray &package : packages) {
        for (const ContentKind kind : { SlidesCopied, ShapesCopied, CellsCopied, TextCopied, LayoutsCopied, MastersCopied }) {
            for (const char *format : { SlidesPackage, Drawings, Table, vynMimeData::TextPiece }) {
                // Serves just to write a descriptor for this kind. The descriptor and the package
                // are then put into ordinary mime data, as they would arrive from another program.
                const VynMimeData named(kind, format, package);
                auto data = std::make_unique<QMimeData>();
                data->setData(Descriptor, named.data(Descriptor));
                data->setData(format, package);
                handOverClipboardData(std::move(data));
                const auto window = zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow());
                // The result is ignored on purpose, so `run()` is not used: refusing such data is
                // as good as pasting what can be read.
                dynamic_cast<KVDocumentWindow *>(window.get())->runCommand(CmdPaste);
                EXPECT_TRUE(document->designs()->masterItem(0)) << kind << format;
            }
        }
    }
}

// Pasting a master adds it as a second design and lets the slide follow it. One undo takes back
// both.
TEST_F(ClipboardCommandsTest, aCopiedMasterGivesSlidesItsDesign)
{
    KPresentation *document = second->coreDocument();
    vynMimeData::handOverClipboardData(vynMimeData::copyOfPages({ document->designs()->masterItem(0) }));
    run(Paste);
    IMaster *pasted = document->designs()->masterItem(1);
    ASSERT_TRUE(pasted);
    // A slide follows its layout and the layout its master, so two steps lead from the slide to
    // the design.
    EXPECT_EQ(document->slides()->item(0)->getFollowedSlide()->getFollowedSlide(), static_cast<ISlideBase *>(pasted));
    second->undo().Undo(0, 1);
    EXPECT_FALSE(document->designs()->masterItem(1));
}

// A master has one title. While it is there, a pasted title becomes an ordinary text box. After it
// was removed, the same data bring it back as a placeholder.
TEST_F(ClipboardCommandsTest, aMasterTakesBackTheTitleThatItLost)
{
    IMaster *master = second->coreDocument()->designs()->masterItem(0);
    VynShapeTree *tree = master->getShapeTree();
    // Pastes straight onto the tree of the master, without the window, within a step that counts
    // if the paste succeeds. The result is null unless exactly one shape was added.
    const auto paste = [&](const QMimeData *data) {
        ShapeList added;
        KTransToolGuard step(second->GetTextTransactionTool(), QStringLiteral("test"));
        step.done = SUCCEEDED(pasteOntoPage(data, tree, {}, &added));
        return added.size() == 1 ? added.front() : nullptr;
    };
    // Made while the title still exists. The data are independent of it afterwards and serve for
    // both pastes.
    const auto data = vynMimeData::copyOfShapes(ShapePointers { GetPlaceholderShape(master, PlaceholderTitle) });
    const drawing::AbstractShape *copy = paste(data.get());
    ASSERT_TRUE(copy);
    EXPECT_FALSE(copy->isPlaceholder()) << "one is enough";
    EXPECT_TRUE(copy->isUserDrawn());
    tree->removeChild(GetPlaceholderShape(master, PlaceholderTitle));
    const drawing::AbstractShape *title = paste(data.get());
    ASSERT_TRUE(title);
    EXPECT_TRUE(title->isPlaceholder());
}

// On a layout, unlike on a master with its title, copies of placeholders stay placeholders. Each
// needs an index of its own, whether it was pasted or duplicated.
TEST_F(ClipboardCommandsTest, layoutsGetAsManyPlacesAsSomebodyCopies)
{
    ISlideLayout *layout = second->coreDocument()->designs()->masterItem(0)->followLayout(0);
    VynIndividualShape *photo = layout->addPlaceholder(PlaceholderPicture, false), *name = layout->addPlaceholder(PlaceholderBody, false);
    VynShapeTree *tree = layout->getShapeTree();
    const int before = tree->childCount();
    ShapeList added;
    KTransToolGuard step(second->GetTextTransactionTool(), QStringLiteral("test"));
    ASSERT_EQ(S_OK, pasteOntoPage(vynMimeData::copyOfShapes({ photo, name }).get(), tree, {}, &added));
    added += { duplicateShape(photo, 10), duplicateShape(name, 10) };
    step.done = 1;
    EXPECT_EQ(before + 4, tree->childCount());
    std::set<uint32_t> numbers { photo->placeholder()->index(), name->placeholder()->index() };
    for (const drawing::AbstractShape *shape : added) {
        ASSERT_TRUE(asPlaceholder(shape));
        numbers.insert(asPlaceholder(shape)->placeholder()->index());
    }
    // Two originals, two pasted and two duplicated places make six. The set drops equal numbers,
    // so a smaller size means that an index was given twice.
    EXPECT_EQ(6u, numbers.size()) << "slides find their places by them";
}

// In the outline the same selection of text can mean a slide. If it covers all of the slide's
// text, slides are copied, otherwise text. The plain text is offered in both cases.
TEST_F(ClipboardCommandsTest, wholeSlidesOfAnOutlineAreSlidesAndText)
{
    KxVynView *view = showOutline();
    ASSERT_TRUE(view);
    for (const char letter : { 'A', 'b', 'c' }) {
        QKeyEvent press(QEvent::KeyPress, QChar(letter).toUpper().unicode(), {}, QString(QChar(letter)));
        QCoreApplication::sendEvent(view, &press);
    }
    auto *outline = static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl());
    auto *text = outline->textControl();
    const struct {
        int from, to;
        // The typed title is "Abc". The range 0 to 3 covers it all, whereas 1 to 3 is "bc" and
        // leaves out the first letter.
        vynMimeData::ContentKind kind;
    } cases[] = { { 0, 3, vynMimeData::SlidesCopied }, { 1, 3, vynMimeData::TextCopied } };
    for (const auto &c : cases) {
        text->getTextSelection(true)->setTextRange(c.from, c.to);
        run(Copy);
        EXPECT_EQ(vynMimeData::readDataDescriptorFromMime(vynMimeData::getClipboardMimeData(second->coreDocument())), c.kind) << c.from;
        EXPECT_EQ(vynMimeData::getClipboardMimeData(second->coreDocument())->text().trimmed(), QStringLiteral("Abc").mid(c.from));
    }
    auto *words = new QMimeData;
    words->setText(QStringLiteral("de\nf"));
    QGuiApplication::clipboard()->setMimeData(words);
    run(Paste);
    // The range 1 to 3 is still selected from the last case, so "de" replaces "bc" behind the "A".
    // The line end starts a new slide, and "f" becomes its title.
    EXPECT_EQ(QStringLiteral("Ade\rf\r"), outline->textFrame()->outline()->text());
}

// Each plain line was a slide, in bold where the document's headings are.
TEST_F(ClipboardCommandsTest, whatStandsBelowPastedHeadingsIsTheTextOfTheirSlides)
{
    KxVynView *view = showOutline();
    ASSERT_TRUE(view);
    const QString markup = QStringLiteral("<h2>A</h2><p>b <b>c</b></p><ul><li>d</li></ul><h3>E</h3><p>f</p><h2>G</h2><p>h</p>");
    const QByteArray rich = "{\\rtf1\\pard\\outlinelevel0\\b A\\b0\\par\\pard b \\b c\\b0\\par d\\par\\pard\\outlinelevel1\\b E\\b0\\par\\pard f\\par"
                            "\\pard\\outlinelevel0\\b G\\b0\\par\\pard h\\par}";
    const struct {
        const char *from;
        bool hasMarkup, hasRich;
    } cases[] = { { "a word processor", true, true }, { "a web page", true, false }, { "rich text", false, true } };
    auto *outline = static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl());
    for (const auto &c : cases) {
        auto *words = new QMimeData;
        words->setText(QStringLiteral("A\nb c\nd\nE\nf\nG\nh"));
        if (c.hasMarkup)
            words->setHtml(markup);
        if (c.hasRich)
            words->setData(QStringLiteral("text/rtf"), rich);
        QGuiApplication::clipboard()->setMimeData(words);
        run(Paste);
        // Writes the outline as one string: "/" before a title, one dash more than the level
        // before a line of text, and a star after a line that begins in bold. So "E" has one dash
        // and "f" below it has two.
        QString shown;
        for (const KVynObjUnit &unit : outline->textFrame()->outline()->units()) {
            auto *text = dynamic_cast<KTextStreamBase *>(unit.text);
            for (int i = 0; text && i < text->GetParaCount(); ++i) {
                tv_stdptr<KTextParaBase> para;
                TxBeanGCPRange line;
                int level = 0, isBold = 0;
                ASSERT_EQ(S_OK, text->GetCurTextPara(i, para.put(), &line));
                para->GetOutline(&level);
                tv_stdptr<KTextFontBase> font;
                // The font is taken at the first character of the line. The bold "c" within "b c"
                // therefore leaves no star, while a heading that kept its own bold type would.
                ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(line.start), font.put(), nullptr));
                font->GetBold(&isBold);
                shown += unit.isTitle ? QStringLiteral("/") : QString(level + 1, '-');
                // The length of a line includes its paragraph end, which is left out of the
                // string.
                shown += text->text(line.start, line.length - 1) + (isBold ? "*" : "");
            }
        }
        EXPECT_EQ("/A-b c-d-E--f/G-h", shown.toStdString()) << c.from;
        second->undo().Undo(0, 1);
    }
}

// The same sound file is pasted onto a slide and onto its notes page. The slide gets one shape,
// the notes page none, and the list of added shapes tells them apart.
TEST_F(ClipboardCommandsTest, mediaAreLeftOutOfNotesPages)
{
    const QString path = silentSound();
    QMimeData files;
    files.setUrls({ QUrl::fromLocalFile(path) });
    ISlide *slide = second->coreDocument()->slides()->item(0);
    for (VynShapeTree *tree : { slide->getShapeTree(), slide->getNotesPage()->getShapeTree() }) {
        ShapeList added;
        KTransToolGuard step(second->GetTextTransactionTool(), QStringLiteral("test"));
        pasteOntoPage(&files, tree, {}, &added);
        step.done = 1;
        EXPECT_EQ(added.size(), tree == slide->getShapeTree() ? 1 : 0);
    }
}

// The pasted name is a link in one folder that leads to a file in another. Before its contents are
// brought in, people are asked. No stops the command with E_ABORT and leaves the page alone, Yes
// adds one shape. Pasting and dropping have to behave alike.
TEST_F(ClipboardCommandsTest, peopleDecideWhetherAStrangersNameBringsTheirOwnFile)
{
    const QString own = program->file("key"), link = program->file("talk/agenda.docx");
    ASSERT_TRUE(QDir().mkpath(program->file("talk")) && SUCCEEDED(writeWholeFile(own, "own")) && QFile::link(own, link));
    // Makes new data for each try, as the clipboard takes over what it is given through
    // `release()`.
    const auto files = [&link] {
        auto data = std::make_unique<QMimeData>();
        data->setUrls({ QUrl::fromLocalFile(link) });
        return data;
    };
    const std::function<HRESULT()> ways[] = {
        [&] {
            zav_io::ClipboardManager::Instance()->getClipboard()->setData(files().release());
            return dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())->runCommand(Paste);
        },
        [&] { return KVApplication::getInstance()->activeView()->OnDrop(files().get(), { 3000, 2000 }, nullptr); },
    };
    for (const auto &bring : ways) {
        for (const int answer : { AnswerNo, AnswerYes }) {
            const int before = page()->childCount();
            prepareTestAnswers({ answer });
            EXPECT_EQ(answer == AnswerYes ? S_OK : E_ABORT, bring());
            // The comparison counts as 1 for Yes and 0 for No. The number before is taken anew in
            // each round, since the shapes of accepted tries stay.
            EXPECT_EQ(before + (answer == AnswerYes), page()->childCount());
        }
    }
    prepareTestAnswers({});
}

// Reading a sound may let the event loop run. If that happened while a step is open, other events
// could change the presentation in the middle of it, so the waiting has to be done outside the
// step.
TEST_F(ClipboardCommandsTest, nobodyWaitsForSoundsAndFilmsWithinTheStep)
{
    const QString path = silentSound();
    const auto files = [&path] {
        auto data = std::make_unique<QMimeData>();
        data->setUrls({ QUrl::fromLocalFile(path) });
        return data;
    };
    int inStep = 0;
    QTimer timer;
    // With an interval of 0 the timer fires whenever the event loop gets a turn. Each time it
    // counts whether a step is open, so `inStep` stays 0 if no events are handled within one.
    QObject::connect(&timer, &QTimer::timeout, &timer, [&] { inStep += second->undo().GetTransDepth() > 0; });
    timer.start(0);
    const std::function<void()> ways[] = {
        [&] {
            zav_io::ClipboardManager::Instance()->getClipboard()->setData(files().release());
            run(Paste);
        },
        [&] { EXPECT_EQ(S_OK, KVApplication::getInstance()->activeView()->OnDrop(files().get(), { 3000, 2000 }, nullptr)); },
    };
    for (const auto &bring : ways) {
        const int before = page()->childCount();
        bring();
        EXPECT_EQ(before + 1, page()->childCount());
        EXPECT_EQ(0, inStep) << "meanwhile others could change the presentation";
    }
}

// The target of a paste depends on what is selected: the slide that is shown, an empty placeholder
// on it, or a position in the list of slides.
TEST_F(ClipboardCommandsTest, pastedThingsGoWhereSomebodyPoints)
{
    IPresentation *deck = second->coreDocument();
    // With the slide that is already there this makes three. The one in the middle is shown, so a
    // paste that went to the first or the last would be noticed.
    insertSlide(deck, 1, tv_stdptr<ISlide>().put());
    insertSlide(deck, 2, tv_stdptr<ISlide>().put());
    auto *shown = dynamic_cast<KVDocumentWindow *>(zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow()).get());
    ISlide *slide = deck->slides()->item(1);
    shown->selection()->SelectSlide(slide, 0);

    // A table fills the empty placeholder that is selected, and no other.
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> table;
    createShapes(second, page(), shapes.put());
    // The table is made on the first slide through the programming interface and copied from
    // there, so nothing on the shown slide is selected by it.
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 50, 50, 100, 50, table.put()));
    vynMimeData::handOverClipboardData(vynMimeData::copyOfShapes({ getCoreShapeOfApiShape(table.get()) }));
    VynShapeTree *tree = slide->getShapeTree();
    const int before = tree->childCount();
    run(Paste);
    EXPECT_EQ(tree->childCount(), before + 1);
    selectShapes({ tree->childAt(1) }, true);
    run(Paste);
    // Still one more than at the start: that is the table of the first paste. The second went into
    // the selected placeholder and added no shape.
    EXPECT_EQ(tree->childCount(), before + 1);
    EXPECT_TRUE(tree->childAt(1)->hasTable());

    // Slides go to the mark between two others.
    vynMimeData::handOverClipboardData(vynMimeData::copyOfPages({ deck->slides()->item(0) }));
    SlideContainerSelection *list = shown->documentSelection()->getActiveSlideContainerSelection();
    list->clearSelectedSlides();
    // With no slide selected, the displayed one gives the position, and the copy goes behind it.
    // The middle slide keeps index 1, the copy gets 2, and the third slide moves on to 3.
    list->setDisplayedSlide(slide->getSlideLayer(), 0);
    ISlide *third = deck->slides()->item(2);
    run(Paste);
    EXPECT_EQ(deck->slides()->item(1), slide);
    EXPECT_EQ(deck->slides()->item(3), third);
}

// A file from the clipboard can be linked instead of embedded. The shape then has to name the file
// by its full path, which is read back through the programming interface.
TEST_F(ClipboardCommandsTest, copiedFilesCanBeLinked)
{
    const QString path = program->file("notes.txt");
    QFile file(path);
    file.open(QFile::WriteOnly);
    file.write("words");
    // Closed before the paste, so that the words are on disk when the file is read by its path.
    file.close();
    auto *files = new QMimeData;
    files->setUrls({ QUrl::fromLocalFile(path) });
    zav_io::ClipboardManager::Instance()->getClipboard()->setData(files);
    tv_stdptr<vynoldapi::DocumentWindow> shown;
    tv_stdptr<vynoldapi::View> view;
    second->GetActiveDocumentWindow()->QueryInterface(iidOf<vynoldapi::DocumentWindow>(), shown.putVoid());
    ASSERT_EQ(S_OK, shown->get_View(view.put()));
    const int before = page()->childCount();
    using namespace oldapi;
    EXPECT_EQ(S_OK, view->PasteSpecial(0, zavTrue, nullptr, 0, nullptr, zavTrue));
    ASSERT_EQ(page()->childCount(), before + 1);
    tv_stdptr<vynoldapi::LinkFormat> link;
    tv_stdptr<vynoldapi::Shape> shape;
    tv_bstr source;
    createZavShape(second, last(), shape.put());
    ASSERT_EQ(S_OK, shape->get_LinkFormat(link.put()));
    link->get_SourceFullName(source.put());
    EXPECT_EQ(source.toQString(), path);
}
