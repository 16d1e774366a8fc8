/*
 * Drives the outline pane in a real window with key events, clicks and commands, and checks the
 * text, the slides, the caret and the undo steps that result. The fixture sends its events to one
 * view and reads the outline as a single string; tests about the notes point that view at another
 * pane. Layout and selected slides follow an edit with a delay, so tests process events or force
 * the idle service before they look at them. Where a test edits the model itself, it does so
 * within a step whose done is set before it closes.
 */
#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/layer/clipboard.h"
#include "core/layer/command_ids.h"
#include "core/layer/view.h"
#include "core/store/trans_guard.h"
#include "core/text/list_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/outline/outline.h"
#include "vyn/interaction/outline/outline_keys.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/panes/pane.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QRegularExpression>

#include <map>
#include <random>

namespace {

// The view is opened while the fixture is built, so a test starts with the outline shown. key(),
// type() and click() go to whatever view points at, and a test that sets it to another pane
// redirects them, whereas outline(), slides() and text() work only while it is the outline.
struct OutlinePaneTest : WindowTest {
    void key(int code, const QString &text = {}, Qt::KeyboardModifiers keys = {})
    {
        // sendEvent delivers at once, so the key has been dealt with when this returns. What is
        // left to events or idle time has not.
        QKeyEvent press(QEvent::KeyPress, code, keys, text), release(QEvent::KeyRelease, code, keys, text);
        QCoreApplication::sendEvent(view, &press);
        QCoreApplication::sendEvent(view, &release);
    }
    void type(const QString &text)
    {
        // Qt's codes for plain letters are those of the capitals: 'a' is sent as code 65 with the
        // text "a".
        for (const QChar letter : text)
            key(letter.toUpper().unicode(), letter);
    }
    void click(const QPoint &point)
    {
        // On release the button is the one that changed but is no longer among those held, as Qt
        // reports it for a real click.
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
            QMouseEvent event(type, point, view->mapToGlobal(point), Qt::LeftButton, type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
            QCoreApplication::sendEvent(view, &event);
        }
    }
    VynOutlineDocumentControl *outline() const
    {
        return static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl());
    }
    // Relies on there being at least one unit; an empty presentation still has its empty title.
    int slides() const { return outline()->textFrame()->outline()->units().back().slide + 1; }
    // Each paragraph ends in a mark, shown as a bar: titles "One" and "Two" read "One|Two|". The
    // string is thus one longer than the last place of the caret.
    QString text() const { return outline()->textFrame()->outline()->text().replace('\r', '|'); }

    KxVynView *view = showOutline();
};

}

// Uses the plain window fixture, as the outline must not be open before a slide far down is
// selected.
TEST_F(WindowTest, theOutlineBeginsWherePeopleAre)
{
    constexpr int Slides = 40, Shown = 30;
    // Starts at 1 because the presentation has a slide already, which makes 40.
    for (int i = 1; i < Slides; ++i)
        insertSlide(second->coreDocument(), i, zbase::tv_stdptr<ISlide>().put());
    dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())->selection()->SelectSlide(second->coreDocument()->slides()->item(Shown - 1), 0);
    QCoreApplication::processEvents();
    KxVynView *view = nullptr;
    for (KxVynView *one : window->findChildren<KxVynView *>()) {
        if (one->paneKind() == OutlineView)
            view = one;
    }
    ASSERT_TRUE(view);
    // In a QTabWidget a page lies in a stack that belongs to the tab widget, so from the view it
    // is three parents up: page, stack, tabs.
    qobject_cast<QTabWidget *>(view->parentWidget()->parentWidget()->parentWidget())->setCurrentWidget(view->parentWidget());
    QCoreApplication::processEvents();
    VynOutlineVisual *outline = static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl())->textVisual();
    int start = 0, end = 0;
    ASSERT_TRUE(outline->outlineFrame()->outline()->slideTextRange(Shown - 1, &start, &end));
    const QRectF caret = outline->viewHit()->upToDateCache()->caret(start);
    // The offset moves the text up as people scroll down, so its negative is the top of what is
    // seen. The caret has to lie between there and the view's height below, give or take a unit
    // for rounding.
    const double top = -outline->getTextRenderOffset().y();
    EXPECT_GT(caret.top(), top - 1);
    EXPECT_LT(caret.bottom(), top + outline->rect().height() + 1);

    // From there on they go where they like.
    view->repaint();
    const auto scroll = [&](int code) {
        zbase::queryInterface<IKPaneInfo>(view->coreView())->GetPaneAgent()->Refresh(ScrolledVertically, code, 0);
        return -outline->getTextRenderOffset().y();
    };
    // The second scroll has to go on from the first. If the view still went back to the caret, it
    // would end up lower again.
    const double up = scroll(PageUp), further = scroll(LineUp);
    EXPECT_LT(up, top - 1);
    EXPECT_LT(further, up - 1);
}

TEST_F(OutlinePaneTest, allOfItCanBeSelected)
{
    ASSERT_TRUE(view);
    for (const char *title : { "One", "Two", "Three" }) {
        type(QLatin1String(title));
        key(Qt::Key_Return, "\r");
    }
    // Puts the caret among the titles, so that selecting all can't succeed just because the caret
    // stood at an end.
    key(Qt::Key_Up);
    key(Qt::Key_Up);
    QCoreApplication::processEvents();
    auto *shown = static_cast<KVDocumentWindow *>(program->application->activeWindow());
    ASSERT_EQ(S_OK, shown->runCommand(CmdSelectAll));
    QCoreApplication::processEvents();
    const drawing::TextSelection *selection = outline()->textVisual()->getRenderTextSelection();
    // The last mark can't be selected. qAbs allows for a selection made in either direction.
    EXPECT_EQ(text().size() - 1, qAbs(selection->getInsertion() - selection->getRef()));
}

TEST_F(OutlinePaneTest, allMeansALastSlideWithoutATitleToo)
{
    ASSERT_TRUE(view);
    type("One");
    IPresentation *presentation = second->coreDocument();
    // A blank layout has no title, so this slide has nothing but the last mark, which no selection
    // can include. It counts as touched only because the whole text is selected.
    ASSERT_EQ(S_OK, insertSlide(presentation, 1, zbase::tv_stdptr<ISlide>().put(), layoutOfType(presentation->designs()->masterItem(0), vyLayoutBlank)));
    QCoreApplication::processEvents();
    ASSERT_EQ(S_OK, static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(CmdSelectAll));
    QCoreApplication::processEvents();
    EXPECT_EQ(2u, selection::slides().size());
}

TEST_F(OutlinePaneTest, pastedNamesAreAllOfOneSize)
{
    ASSERT_TRUE(view);
    auto *data = new QMimeData;
    QString names;
    // repeated() gets 0 or 1, so the names 1, 4, 7 and so on up to 19 are followed by blank lines.
    // These must not become slides: 20 names, 20 slides.
    for (int i = 0; i < 20; ++i)
        names += QStringLiteral("Name %1\n").arg(i) + QStringLiteral(" \n\n").repeated(i % 3 == 1); // as between verses
    data->setText(names);
    zav_io::ClipboardManager::Instance()->getClipboard()->setData(data);
    ASSERT_EQ(S_OK, static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(CmdPaste));
    EXPECT_EQ(20, slides());
    // 1 means not shrunk to fit. Units without a text of their own pass.
    for (const KVynObjUnit &unit : outline()->textFrame()->outline()->units())
        EXPECT_EQ(1, unit.text ? unit.text->GetTextFrame()->fontScale() : 1) << unit.slide;
}

// Plain text and HTML hold the same words, but only the HTML knows of the numbers, so they show
// which of the two was used. The first line becomes the title, the others the body.
TEST_F(OutlinePaneTest, pastedPointsKeepTheirNumbers)
{
    ASSERT_TRUE(view);
    auto *data = new QMimeData;
    data->setText(QStringLiteral("Fees\nAll\nCall\nWrite"));
    data->setHtml(QStringLiteral("<p>Fees</p><ul><li>All</li></ul><ol start=3><li>Call</li><li>Write</li></ol>"));
    zav_io::ClipboardManager::Instance()->getClipboard()->setData(data);
    ASSERT_EQ(S_OK, static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(CmdPaste));
    const std::vector<KVynObjUnit> &units = outline()->textFrame()->outline()->units();
    auto *points = dynamic_cast<KTextStreamBase *>(units.back().text);
    ASSERT_TRUE(points);
    EXPECT_EQ("All\rCall\rWrite\r", points->text(0, points->GetLength()).toStdString());
    EXPECT_EQ(0, paragraphNumberAt(points, 0).shown);
    // "Write" starts at 9, behind "All" with its mark (4) and "Call" with its own (5). The list
    // starts at 3, which makes this its number 4.
    EXPECT_EQ(4, paragraphNumberAt(points, 9).shown);
}

TEST_F(OutlinePaneTest, levelsComeBackFromATextEditor)
{
    ASSERT_TRUE(view);
    const QString lines = QStringLiteral("Fees\n\tAll\n\t\tNone\n\tSome\nCalls\n\tTwo");
    const auto run = [this](unsigned command) { return static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(command); };
    zav_io::Clipboard *clipboard = zav_io::ClipboardManager::Instance()->getClipboard();
    // The first way pastes the lines as given, the second what was copied after the first, so a
    // loss that shows only on a second trip is found, too.
    QString kept = lines;
    for (const int way : { 1, 2 }) {
        auto *data = new QMimeData;
        data->setText(kept);
        clipboard->setData(data);
        // Everything is selected before pasting so that the second round replaces the first
        // instead of adding to it.
        ASSERT_EQ(S_OK, run(CmdSelectAll));
        ASSERT_EQ(S_OK, run(CmdPaste));
        ASSERT_EQ(S_OK, run(CmdSelectAll));
        ASSERT_EQ(S_OK, run(CmdCopy));
        kept = clipboard->getData()->text();
        EXPECT_EQ(lines, kept) << way;
    }
    // Only lines without a tab begin slides, here "Fees" and "Calls".
    EXPECT_EQ(2, slides());
}

TEST_F(OutlinePaneTest, pointsHaveTheSignsOfTheirMaster)
{
    ASSERT_TRUE(view);
    key(Qt::Key_Return, "\r"); // the second slide has a list
    key(Qt::Key_Return, "\r", Qt::ControlModifier);
    type("point");
    // Events are processed first, as the layout is renewed only then. The last paragraph is the
    // point just typed.
    const auto hasSign = [this] {
        QCoreApplication::processEvents();
        return outline()->textVisual()->viewHit()->upToDateCache()->paragraphs().back().layout->source().bullet.exists();
    };
    ASSERT_TRUE(hasSign());
    {
        // The list is taken from the master's body, not from the slide, and the sign in the
        // outline has to vanish and come back with undo. The step has to close before the layout
        // is looked at.
        KTransToolGuard step(&second->undo(), u"list");
        IMaster *master = second->coreDocument()->designs()->masterItem(0);
        txSetList(TextTarget({ wholeText(GetPlaceholderShape(master, PlaceholderBody)->textFrame()) }), { TxNoList });
        step.done = 1;
    }
    EXPECT_FALSE(hasSign());
    second->undo().Undo(0, 1);
    EXPECT_TRUE(hasSign());
}

// Thousands of slides must not be laid out for a look at the first; wherever people go, all is there.
TEST_F(OutlinePaneTest, whatIsSeenIsLaidOut)
{
    ASSERT_TRUE(view);
    constexpr int Slides = 300, MostSeen = 60;
    const QString words = QStringLiteral("many words that break into lines ").repeated(4);
    {
        KTransToolGuard step(&second->undo(), u"type");
        KVynOutlineTextStream *text = outline()->textFrame()->outline();
        Outline slides(text);
        // Each split answers where the next slide starts. The last slide isn't split, or there
        // would be an empty one too many.
        for (int i = 0, at = slides.EnsureTitleShape(0) ? 0 : -1; i < Slides; ++i) {
            text->InsertText(at, 0, reinterpret_cast<const WCHAR *>(words.utf16()), words.size(), nullptr, 0);
            at = i + 1 < Slides ? slides.splitSlideAt(at + words.size()) : at;
        }
        step.done = 1;
    }
    QCoreApplication::processEvents();
    VynOutlineVisual *visual = outline()->textVisual();
    // A paragraph counts as laid out if its layout was made from the real words; for the others it
    // holds something else.
    const auto isLaidOut = [&](const ZavRenderCache::Paragraph &one) { return one.layout->source().text == words; };
    const auto &all = visual->viewHit()->upToDateCache()->paragraphs();
    ASSERT_EQ(int(all.size()), Slides);
    // At most 59 of the 300 may have been laid out just for showing the first slides.
    EXPECT_LT(std::count_if(all.begin(), all.end(), isLaidOut), MostSeen);
    // Jumps to the end and back to the start, with pages and a line between, so that the view also
    // arrives from below at paragraphs not laid out before.
    const struct {
        int key;
        Qt::KeyboardModifiers keys;
    } ways[] = { { Qt::Key_End, Qt::ControlModifier }, { Qt::Key_PageUp, {} }, { Qt::Key_PageUp, {} }, { Qt::Key_Up, {} },
        { Qt::Key_Home, Qt::ControlModifier }, { Qt::Key_PageDown, {} } };
    for (const auto &way : ways) {
        key(way.key, {}, way.keys);
        QCoreApplication::processEvents();
        const ZavRenderCache *text = visual->viewHit()->upToDateCache();
        const double top = -visual->getTextRenderOffset().y(), bottom = top + visual->rect().height();
        int seen = 0;
        for (const ZavRenderCache::Paragraph &one : text->paragraphs()) {
            // Goes by the first line alone: its lower edge must be below the top of the view and
            // its upper edge above the bottom. A paragraph of which only later lines are seen
            // isn't counted.
            const bool isSeen = one.top + one.spaceBefore + text->lineBox(one.firstLine).height > top && one.top + one.spaceBefore < bottom;
            seen += isSeen;
            EXPECT_TRUE(!isSeen || isLaidOut(one)) << (&way - ways);
        }
        // Without this the check in the loop would also pass if nothing at all were in sight.
        EXPECT_GT(seen, 1);
        const QRectF caret = text->caret(visual->getRenderTextSelection()->getInsertion());
        EXPECT_TRUE(caret.top() > top - 1 && caret.bottom() < bottom + 1) << (&way - ways) << ' ' << caret.top() << ' ' << top;
    }
    key(Qt::Key_Home, {}, Qt::ControlModifier);
    view->resize(view->width() - 20, view->height()); // all lines are broken anew
    QCoreApplication::processEvents();
    const auto &last = visual->viewHit()->upToDateCache()->paragraphs().back();
    // Makes sure that the narrower view has dropped the layout of the end. Ctrl+End must reach the
    // last place nevertheless, at once and without events in between.
    ASSERT_FALSE(isLaidOut(last));
    key(Qt::Key_End, {}, Qt::ControlModifier);
    EXPECT_EQ(text().size() - 1, visual->getRenderTextSelection()->getInsertion());
}

TEST_F(OutlinePaneTest, slidesAreWrittenAsAList)
{
    ASSERT_TRUE(view);
    // The new presentation may have steps already, so counts are compared with this one and not
    // with 0.
    const int steps = second->undo().GetUndoCount();
    type("First");
    EXPECT_EQ(second->undo().GetUndoCount(), steps + 1) << "letters join to one step";
    key(Qt::Key_Return, "\r");
    type("text");
    // Return in a title began a second slide. Tab turns that slide into a text of the one before,
    // which leaves one.
    key(Qt::Key_Tab, "\t");
    EXPECT_EQ(text(), "First|text|");
    EXPECT_EQ(slides(), 1);
    key(Qt::Key_Return, "\r");
    type("more");
    key(Qt::Key_Up, {}, Qt::AltModifier | Qt::ShiftModifier);
    EXPECT_EQ(text(), "First|more|text|");
    // The paragraph is the first text of the first slide and stays where it is. Down then puts it
    // behind "text", and Shift+Tab makes a slide of it.
    key(Qt::Key_Up, {}, Qt::AltModifier | Qt::ShiftModifier);
    key(Qt::Key_Down, {}, Qt::AltModifier | Qt::ShiftModifier);
    key(Qt::Key_Backtab, {}, Qt::ShiftModifier);
    EXPECT_EQ(text(), "First|text|more|");
    EXPECT_EQ(slides(), 2);
    type("!");
    EXPECT_EQ(text(), "First|text|more!|") << "the caret stays with its paragraph";
    key(Qt::Key_Home);
    // At the start of a title Backspace joins it to the text before, so the slide is gone and the
    // caret stands between "text" and "more!". Shift+Home then selects just "text".
    key(Qt::Key_Backspace);
    EXPECT_EQ(text(), "First|textmore!|");
    EXPECT_EQ(slides(), 1);
    key(Qt::Key_Home, {}, Qt::ShiftModifier);
    EXPECT_EQ(S_OK, static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(CmdBold));
    const KVynObjUnit body = outline()->textFrame()->outline()->units().back();
    zbase::tv_stdptr<KTextFontBase> font;
    // Asks the text on the slide itself at its first character, not the outline, which could show
    // bold without passing it on.
    body.text->GetCurTextFont(0, font.put(), nullptr);
    EXPECT_TRUE(font->GetPropA(Chp::Bold, nullptr)) << "on the slide, too";
    while (second->undo().GetUndoCount() > steps)
        second->undo().Undo(0, 1);
    EXPECT_EQ(text(), "|");
    // An empty text becomes a slide as well.
    type("First");
    // Ctrl+Return goes from the title to the body of the same slide. The empty body is listed, but
    // there is still one slide.
    key(Qt::Key_Return, "\r", Qt::ControlModifier);
    EXPECT_EQ(text(), "First||");
    EXPECT_EQ(slides(), 1);
    key(Qt::Key_Backtab, {}, Qt::ShiftModifier);
    EXPECT_EQ(slides(), 2);
    // The text that it leaves behind goes out of sight, though somebody typed there.
    key(Qt::Key_Tab, "\t");
    type("Second");
    key(Qt::Key_Backtab, {}, Qt::ShiftModifier);
    type("!");
    EXPECT_EQ(text(), "First|Second!|");
}

TEST_F(OutlinePaneTest, emptyLinesGoFromBeforeTheCaret)
{
    type("Title");
    // Tab after "A" makes that line a body text, and the lines after it stay on this level. The
    // text is then "Title|A||B|".
    for (const char *line : { "A", "", "B" }) {
        key(Qt::Key_Return, "\r");
        type(line);
        if (line[0] == 'A')
            key(Qt::Key_Tab, "\t");
    }
    const QString whole = text();
    key(Qt::Key_Home);
    key(Qt::Key_Backspace); // the bullet, where there is one
    // The first Backspace may take only a bullet and leave the text as it is. Keys are sent until
    // the text changes, two at most, and exactly the empty line may go.
    for (int i = 0; i < 2 && text() == whole; ++i)
        key(Qt::Key_Backspace);
    type("Q");
    EXPECT_EQ(text(), "Title|A|QB|");
}

TEST_F(OutlinePaneTest, aNewSlideTakesWhatIsTypedNext)
{
    ASSERT_TRUE(view);
    type("One");
    key(Qt::Key_Return, "\r");
    type("Two");
    // Back to the first title, so that the new slide has to come between the two and typing has to
    // go there, not to where the caret was.
    key(Qt::Key_Up);
    QCoreApplication::processEvents();
    ASSERT_EQ(S_OK, static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(CmdNewSlide));
    QCoreApplication::processEvents();
    type("new");
    EXPECT_EQ(text(), "One|new|Two|");
}

/// Its notes and pictures would go, too.
TEST_F(OutlinePaneTest, noSlideBecomesAPointUnasked)
{
    ASSERT_TRUE(view);
    type("One");
    key(Qt::Key_Return, "\r");
    type("Two");
    // A shape gives the second slide more than its text, which is what brings up the question.
    ASSERT_EQ(S_OK, shapesOf(second, 2)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 100, 100, nullptr));
    // The answer has to be there before the key is pressed, as the question comes up while Tab is
    // dealt with. After Cancel both slides remain.
    prepareTestAnswers({ int(AnswerCancel) });
    key(Qt::Key_Home);
    key(Qt::Key_Tab, "\t");
    EXPECT_EQ(2, slides());
}

TEST_F(OutlinePaneTest, paragraphsMoveFromSlideToSlide)
{
    ASSERT_TRUE(view);
    type("One");
    key(Qt::Key_Return, "\r");
    key(Qt::Key_Tab, "\t");
    type("a");
    key(Qt::Key_Return, "\r");
    type("b");
    key(Qt::Key_Return, "\r");
    key(Qt::Key_Backtab, {}, Qt::ShiftModifier);
    type("Two");
    ASSERT_EQ(text(), "One|a|b|Two|");
    constexpr Qt::KeyboardModifiers Move = Qt::AltModifier | Qt::ShiftModifier;
    // Each row acts on what the one before left. Rows that repeat the text either move the caret
    // or selection, or try to move paragraphs that are at an end of the outline already. A title
    // takes its whole slide along: "One" moved down goes behind "Two" with its texts b and a.
    const struct {
        int key;
        Qt::KeyboardModifiers keys;
        const char *result;
    } steps[] = {
        { Qt::Key_Up, {}, "One|a|b|Two|" },
        { Qt::Key_Down, Move, "One|a|Two|b|" },
        { Qt::Key_Down, Move, "One|a|Two|b|" },
        { Qt::Key_Home, Qt::ShiftModifier, "One|a|Two|b|" },
        { Qt::Key_Up, Move, "One|a|b|Two|" },
        { Qt::Key_Up, Move, "One|b|a|Two|" },
        { Qt::Key_Up, Move, "One|b|a|Two|" },
        { Qt::Key_Home, {}, "One|b|a|Two|" },
        { Qt::Key_Down, Qt::ShiftModifier, "One|b|a|Two|" },
        { Qt::Key_End, Qt::ShiftModifier, "One|b|a|Two|" }, // both
        { Qt::Key_Down, Move, "One|Two|b|a|" },
        { Qt::Key_Left, {}, "One|Two|b|a|" },
        { Qt::Key_Up, {}, "One|Two|b|a|" },
        { Qt::Key_Up, Move, "Two|b|a|One|" }, // the whole slide
        { Qt::Key_Down, Move, "One|Two|b|a|" },
        { Qt::Key_Down, {}, "One|Two|b|a|" },
    };
    std::vector<std::pair<int, QString>> before;
    auto &&undo = second->undo();
    for (const auto &step : steps) {
        const int count = undo.GetUndoCount();
        const QString old = text();
        key(step.key, {}, step.keys);
        ASSERT_EQ(text(), step.result) << (&step - steps);
        // The comparison adds 1 if the text changed and 0 if not: moving the caret, or a move that
        // leads nowhere, must not leave a step to undo.
        ASSERT_EQ(undo.GetUndoCount(), count + (old != text())) << (&step - steps);
        before.emplace_back(count, old);
    }
    type("!");
    EXPECT_EQ(text(), "One|Two|!b|a|") << "the caret goes along";
    // Goes back through the rows, undoing as many steps as were added since each. For rows that
    // only moved the caret that is 0, and the first round takes back the "!" as well.
    for (auto one = before.rbegin(); one != before.rend(); ++one) {
        undo.Undo(0, undo.GetUndoCount() - one->first);
        ASSERT_EQ(text(), one->second);
    }
}

TEST_F(OutlinePaneTest, wordsLeaveTheirPlaceForAnotherInTheSameText)
{
    ASSERT_TRUE(view);
    type("One");
    key(Qt::Key_Return, "\r");
    key(Qt::Key_Tab, "\t");
    type("first");
    key(Qt::Key_Return, "\r");
    type("second");
    // The helper is fetched so that removeDragged() can be called directly, in place of a drag
    // with the mouse.
    drawing::TextFrameControl *edited = selection::editedText();
    auto *editor = edited ? dynamic_cast<KOutlineTxFilterHelper *>(edited->getFilterHelper()) : nullptr;
    ASSERT_TRUE(editor);
    zbase::tv_stdptr<IKTextRange> dragged;
    edited->getTextSelection(true)->GetRange(text().indexOf("second"), 6, dragged.put());
    // Dropping and removing share one step, as the words would otherwise exist twice after a
    // single undo.
    KTransToolGuard step(&second->undo(), u"drag");
    AbstractTextStream *onSlide = outline()->textFrame()->outline()->locateUnit(text().indexOf("first"))->text;
    // Goes in before the dragged words, which shifts them by 6. The range taken earlier must still
    // remove the old "second" and not what now stands at its former place. The emptied paragraph
    // keeps its mark.
    onSlide->InsertText(0, 0, u"second", 6, nullptr, 0);
    EXPECT_TRUE(editor->removeDragged(dragged.get()));
    step.done = 1;
    EXPECT_EQ(text(), "One|secondfirst||");
}

TEST_F(OutlinePaneTest, theCaretFollowsWhatIsUndone)
{
    ASSERT_TRUE(view);
    type("First");
    key(Qt::Key_Return, "\r");
    key(Qt::Key_Tab, "\t");
    type("text");
    key(Qt::Key_Return, "\r");
    type("more");
    // How many steps the typing made doesn't matter here: undo goes on until the text is the
    // wanted one. The caret must then stand behind "text".
    while (text() != "First|text|")
        ASSERT_EQ(second->undo().Undo(0, 1), S_OK);
    type("!");
    EXPECT_EQ(text(), "First|text!|");

    for (KxVynView *one : window->findChildren<KxVynView *>()) {
        if (one->paneKind() == NotesView && one->isVisible())
            view = one;
    }
    view->setFocus(Qt::MouseFocusReason);
    static_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl())->enterNotes();
    // The idle service is forced as the caret is brought up to date only then. If its place can't
    // be read, -1 is answered.
    const auto caret = [this] {
        KApplication::idleService()->force();
        int32_t left = -1;
        view->coreView()->GetCoreCaret()->get_Left(&left);
        return left;
    };
    type("a");
    const int behindOne = caret();
    type("bc");
    EXPECT_GT(caret(), behindOne);
    second->undo().Undo(0, 1);
    // The three letters are one step, so undo also takes the "a", and the caret ends left of where
    // it stood behind that letter.
    EXPECT_LT(caret(), behindOne);
}

TEST_F(OutlinePaneTest, theCaretGoesBackWithALineThatWasMoved)
{
    ASSERT_TRUE(view);
    type("First");
    key(Qt::Key_Return, "\r");
    key(Qt::Key_Tab, "\t");
    type("one");
    key(Qt::Key_Return, "\r");
    type("two");
    // The caret is at the end of "one" when that line moves down. After undo it has to be there
    // again, which the "!" shows.
    key(Qt::Key_Up);
    key(Qt::Key_Down, {}, Qt::AltModifier | Qt::ShiftModifier);
    ASSERT_EQ(text(), "First|two|one|");
    second->undo().Undo(0, 1);
    KApplication::idleService()->force();
    type("!");
    EXPECT_EQ(text(), "First|one!|two|") << "not in the next line";
    // The same the other way round: "two" moves up, and after undo and redo the caret has to be
    // found with it in its new place.
    key(Qt::Key_Down);
    key(Qt::Key_Up, {}, Qt::AltModifier | Qt::ShiftModifier);
    second->undo().Undo(0, 1);
    second->undo().Redo(0, 1);
    KApplication::idleService()->force();
    type("?");
    EXPECT_EQ(text(), "First|two?|one!|");
}

TEST_F(OutlinePaneTest, escapeLeavesPeopleWhereTheyWrite)
{
    ASSERT_TRUE(view);
    // Escape comes between two letters without a click, so the second arrives only if writing goes
    // on where it was.
    const auto write = [this] {
        type("a");
        key(Qt::Key_Escape);
        type("b");
    };
    write();
    EXPECT_EQ(text(), "ab|");
    for (KxVynView *one : window->findChildren<KxVynView *>()) {
        if (one->paneKind() == NotesView && one->isVisible())
            view = one;
    }
    view->setFocus(Qt::MouseFocusReason);
    static_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl())->enterNotes();
    write();
    zbase::tv_stdptr<IKShape> notes;
    ASSERT_EQ(S_OK, second->coreDocument()->slides()->item(0)->getNotesPage()->getNotesTextShape(notes.put()));
    // The length includes the closing mark, so 2 stands for "ab".
    EXPECT_EQ(2, notes->coreShape()->textFrame()->ensureTextStream()->GetLength() - 1);
    EXPECT_TRUE(stateOf(CommandCall::here(CmdFormatAlignLeft)).enabled);
    EXPECT_FALSE(stateOf(CommandCall::here(CmdFontAlignment)).enabled) << "notes don't show it";
}

TEST_F(OutlinePaneTest, clicksBesideTheLettersKeepOnWriting)
{
    ASSERT_TRUE(view);
    type("ab");
    // Left of the text at half height, right of the first line, and below all lines. None of them
    // hits a letter, and each must leave the caret at the end, or the next "c" would land
    // elsewhere.
    const QPoint margin(3, view->height() / 2), besideText(view->width() - 30, 10), belowText(view->width() / 2, view->height() - 10);
    for (const QPoint &place : { margin, besideText, belowText }) {
        click(place);
        type("c");
    }
    EXPECT_EQ(text(), "abccc|");
    // Whoever worked elsewhere comes back as easily.
    for (const QPoint &place : { besideText, belowText }) {
        // Ends text editing, as if people had gone to another place. The click alone has to begin
        // it again.
        outline()->textControl()->getTextEditFilter()->leaveFilter(0, nullptr, nullptr);
        click(place);
        type("d");
    }
    EXPECT_EQ(text(), "abcccdd|");
}

TEST_F(OutlinePaneTest, aClickLeadsBackToTheNotes)
{
    // down is a share of the pane's height: 0.5 is the middle, 0.99 almost the lower edge. The
    // pane found becomes view, so what is typed next goes there.
    const auto clickPane = [this](int kind, double down) {
        for (KxVynView *one : window->findChildren<KxVynView *>()) {
            if (one->paneKind() == kind && one->isVisible())
                view = one;
        }
        click({ view->width() / 2, int(view->height() * down) });
        view->setFocus(Qt::MouseFocusReason);
    };
    for (const char *letter : { "a", "b", "c" }) {
        clickPane(NotesView, 0.5);
        type(letter);
        clickPane(SlideView, 0.99);
    }
    zbase::tv_stdptr<IKShape> notes;
    ASSERT_EQ(S_OK, second->coreDocument()->slides()->item(0)->getNotesPage()->getNotesTextShape(notes.put()));
    // One letter from each of three visits. If a click didn't lead back to the notes, letters
    // would be missing.
    EXPECT_EQ(3, notes->coreShape()->textFrame()->ensureTextStream()->GetLength() - 1);
}

TEST_F(OutlinePaneTest, whateverIsTypedGoesBackStepByStep)
{
    ASSERT_TRUE(view);
    constexpr struct {
        int code;
        const char *text;
        Qt::KeyboardModifiers keys;
    } keys[] = { { Qt::Key_A, "a", {} }, { Qt::Key_B, "b", {} }, { Qt::Key_Return, "\r", {} }, { Qt::Key_Return, "\r", {} },
        { Qt::Key_Return, "\r", Qt::ControlModifier }, { Qt::Key_Tab, "\t", {} }, { Qt::Key_Backtab, "", Qt::ShiftModifier },
        { Qt::Key_Backspace, "", {} }, { Qt::Key_Delete, "", {} }, { Qt::Key_Home, "", {} }, { Qt::Key_End, "", {} },
        { Qt::Key_Up, "", {} }, { Qt::Key_Down, "", {} }, { Qt::Key_Up, "", Qt::ShiftModifier },
        { Qt::Key_Down, "", Qt::ShiftModifier }, { Qt::Key_Right, "", Qt::ShiftModifier }, { Qt::Key_Left, "", {} },
        { Qt::Key_Up, "", Qt::AltModifier | Qt::ShiftModifier }, { Qt::Key_Down, "", Qt::AltModifier | Qt::ShiftModifier } };
    // An empty text is listed only as long as the caret stands there.
    const auto written = [this] { return QString(QString::number(slides()) + text()).replace(QRegularExpression("\\|+"), "|").toStdString(); };
    // A fixed seed gives the same keys in each run, so a failure can be repeated from its round
    // and step.
    std::mt19937 random(3);
    auto &&undo = second->undo();
    // Five rounds of 60 keys must fit in, or the oldest steps would drop out and the counts no
    // longer match.
    undo.SetUndoLimit(2000);
    for (int round = 0; round < 5; ++round) {
        const int before = undo.GetUndoCount();
        // Maps the number of steps to the text at that point. A letter that joins the last step
        // leaves the number as it is and overwrites the entry, so each holds the text at the end
        // of its step.
        std::map<int, std::string> afterStep { { before, written() } };
        for (int i = 0; i < 60; ++i) {
            const auto &one = keys[random() % std::size(keys)];
            key(one.code, QString::fromLatin1(one.text), one.keys);
            KApplication::idleService()->force();
            afterStep[undo.GetUndoCount()] = written(); // what is typed on joins the last step
        }
        const std::string end = written();
        const int steps = undo.GetUndoCount() - before;
        // After the first undo, i is steps - 1, the number of steps left in this round. At 0 the
        // text must be the one from before the round.
        for (int i = steps; i-- > 0;) {
            ASSERT_EQ(S_OK, undo.Undo(0, 1));
            ASSERT_EQ(afterStep[before + i], written()) << "round " << round << ", step " << i;
        }
        // Brings everything back in one call, so the next round goes on from here with more slides
        // and texts.
        ASSERT_EQ(S_OK, undo.Redo(0, steps));
        ASSERT_EQ(end, written()) << "round " << round;
    }
}

TEST_F(OutlinePaneTest, whoeverWritesOverALinkedAddressEndsTheLink)
{
    ASSERT_TRUE(view);
    // Three ways to change the address: a letter over the last one, the last one deleted, and a
    // letter put in front of the first.
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers held;
        const char *typed;
    } ways[] = { { Qt::Key_Left, Qt::ShiftModifier, "n" }, { Qt::Key_Backspace, {}, "" }, { Qt::Key_Home, {}, "n" } };
    for (const auto &way : ways) {
        // Selects what the way before has left, so that the address replaces it.
        key(Qt::Key_Home, {}, Qt::ShiftModifier);
        type("www.old.example");
        AbstractTextStream *title = outline()->textFrame()->outline()->units().front().shape->textFrame()->textstream();
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        zbase::tv_stdptr<IKActionSettingImpl> click;
        zbase::tv_stdptr<IKHyperlinkMgr> links;
        zbase::tv_stdptr<IKHyperlink> link;
        {
            KTransToolGuard step(&second->undo(), u"link");
            second->coreDocument()->createActionSettings(actions.put());
            actions->GetItem(IKActionSettingsImpl::MouseClick, click.put());
            second->coreDocument()->hyperlinkManager(links.put());
            links->Create(link.put());
            link->SetAddress(u"https://www.old.example/");
            click->SetHyperlink(link.get());
            zav::KPropertyBagRef look(getDefaultTextPropTable());
            // An integer keeps no type. With several base classes the address may depend on the
            // one pointed to, so the pointer becomes an IUnknown before it is stored.
            look.set(Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
            title->SetTextProp({ 0, 15 }, look.get(), TxMerge, 0, 0, nullptr);
            step.done = true;
        }
        key(way.key, {}, way.held);
        type(way.typed);
        zav::KPropertyBagRef look;
        // Looks at the first character. In the first two ways that is a letter of the old address
        // which nobody touched, so the link must be gone from all the way up there.
        title->GetCurChpx(0, look.put(), nullptr);
        EXPECT_FALSE(look.value(Chp::Actions)) << text().toStdString();
    }
}

TEST_F(OutlinePaneTest, lettersTakeEachCaseInTurn)
{
    ASSERT_TRUE(view);
    type("Maß two");
    key(Qt::Key_Home, {}, Qt::ShiftModifier);
    // The fourth turn repeats the first, which closes the circle. The ß becomes a single capital
    // rather than "SS", so no letter is added and the small one can come back.
    for (const char *expected : { "MAẞ TWO|", "maß two|", "Maß Two|", "MAẞ TWO|" }) {
        EXPECT_EQ(S_OK, static_cast<KVDocumentWindow *>(program->application->activeWindow())->runCommand(CmdChangeCase));
        EXPECT_EQ(text(), expected);
    }
}

TEST_F(OutlinePaneTest, textsOfSlidesThatNobodySawAreFitted)
{
    ASSERT_TRUE(view);
    constexpr int Slides = 3, Steps = 9;
    const QString words = QStringLiteral("many words that break ").repeated(12);
    KVynOutlineTextStream *text = outline()->textFrame()->outline();
    {
        KTransToolGuard step(&second->undo(), u"type");
        Outline slides(text);
        // Goes from each title to the body, writes there, and goes on from the end of the body to
        // the next slide. The titles stay empty.
        for (int i = 0, at = slides.EnsureTitleShape(0) ? 0 : -1; i < Slides; ++i) {
            at = slides.gotoNextPlaceholder(at);
            text->InsertText(at, 0, reinterpret_cast<const WCHAR *>(words.utf16()), words.size(), nullptr, 0);
            at = i + 1 < Slides ? slides.gotoNextPlaceholder(at + words.size()) : at;
        }
        step.done = 1;
    }
    QCoreApplication::processEvents();
    auto *shown = static_cast<KVDocumentWindow *>(program->application->activeWindow());
    ASSERT_EQ(S_OK, shown->runCommand(CmdSelectAll));
    // Nine times larger, the words no longer fit into their bodies and have to be shrunk.
    for (int i = 0; i < Steps; ++i)
        ASSERT_EQ(S_OK, shown->runCommand(CmdIncreaseFontSize));
    const auto shrunk = [text] { return text->units().back().text->GetTextFrame()->fontScale(); };
    const double before = shrunk();
    ASSERT_EQ(S_OK, shown->runCommand(CmdChangeCase));
    // A smaller scale means shrunk further. It is read right after the command, without events in
    // between.
    EXPECT_LT(shrunk(), before) << "capitals need more room";
    int bodies = 0;
    // Titles are let through; each body must be below 0.9. The count of the bodies afterwards
    // shows that the loop really met one for each slide.
    for (const KVynObjUnit &unit : text->units()) {
        bodies += !unit.isTitle;
        EXPECT_TRUE(unit.isTitle || unit.text->GetTextFrame()->fontScale() < 0.9) << unit.slide;
    }
    EXPECT_EQ(bodies, Slides);
}
