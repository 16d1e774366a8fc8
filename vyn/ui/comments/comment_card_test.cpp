/*
 * Tests how the card of a comment opens, takes words and keys, and closes. The tests find the
 * document's comment handler through the current view, add a comment, open its card with edit or
 * show, and then act on the popup that Qt reports as active. Words go in through the QTextEdit
 * inside that popup, and the results are read back from the comment, the undo history or the popup
 * itself. The popup is looked up at that moment, so the card has to be open first.
 */
#include "vyn/ui/comments/comment_card.h"

#include "core/app/window/shortcuts.h"
#include "core/base/strings.h"
#include "core/runtime/services.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/controls/document_control.h"

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QShortcut>
#include <QTextEdit>

// Opening and closing the card without typing must leave the author as it was; a changed text
// takes the current user's name. Both halves use one comment, so the second starts from an author
// that the first has left alone.
TEST_F(WindowTest, onlyWhoChangesTheWordsOfACommentSignsIt)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    auto *control = view ? dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl()) : nullptr;
    ASSERT_TRUE(control && control->comments());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(control->comments()->add({ 25, 25 }, comment.put()), S_OK);
    comment->SetAuthorName(u"Somebody else");
    // The break goes in as \n and comes back as \r\n, so the text expected below isn't simply this
    // one plus a word.
    comment->SetText(u"One\nTwo");

    control->comments()->edit(comment.get());
    control->comments()->popup()->hide();
    EXPECT_EQ(toQString(comment->GetAuthorName()), "Somebody else");

    control->comments()->edit(comment.get());
    ASSERT_TRUE(QApplication::activePopupWidget());
    QApplication::activePopupWidget()->findChild<QTextEdit *>()->insertPlainText(" Three");
    control->comments()->popup()->hide();
    EXPECT_EQ(toQString(comment->GetAuthorName()), getCurrentUserName());
    EXPECT_EQ(toQString(comment->GetText()), "One\r\nTwo Three");
}

TEST_F(WindowTest, aNewCommentWithoutAWordGoesWithItsCard)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    auto *control = view ? dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl()) : nullptr;
    ASSERT_TRUE(control && control->comments());
    KCommentHandler *shown = control->comments();
    zbase::tv_stdptr<IComments> comments;
    ASSERT_EQ(shown->slide()->getComments(comments.put()), S_OK);
    const int before = comments->Count();
    // The empty comment is gone after the first round, so the second still counts from the same
    // start: before + 0, then before + 1.
    for (const char *words : { "", "Look here" }) {
        zbase::tv_stdptr<IComment> comment;
        ASSERT_EQ(shown->add({ 25, 25 }, comment.put()), S_OK);
        shown->edit(comment.get());
        QApplication::activePopupWidget()->findChild<QTextEdit *>()->insertPlainText(words);
        shown->popup()->hide();
        shown->dropEmpty();
        EXPECT_EQ(comments->Count(), before + (*words ? 1 : 0)) << words;
    }
    // The click that closes the card may be one on Undo: what was done before stays.
    KPresentationUndo &history = second->undo();
    // Taken before the comment is added. Undo removes the added comment first, and dropEmpty then
    // has nothing of its own to take back; a second undo in it would leave fewer steps than here.
    const int steps = history.GetUndoCount();
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(shown->add({ 25, 25 }, comment.put()), S_OK);
    shown->edit(comment.get());
    shown->popup()->hide();
    history.Undo(0, 1);
    shown->dropEmpty();
    EXPECT_EQ(steps, history.GetUndoCount());
}

TEST_F(WindowTest, wordsOfACommentAreInTheDocumentBeforeItsCardCloses)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    KCommentHandler *shown = dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl())->comments();
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(shown->add({ 25, 25 }, comment.put()), S_OK);
    // Counted after add, so the comment's own step is in it: words that made a step of their own
    // would raise the number.
    const int steps = second->undo().GetUndoCount();
    shown->edit(comment.get());
    auto *edit = QApplication::activePopupWidget()->findChild<QTextEdit *>();
    QElapsedTimer time;
    for (const char *words : { "Look", " here" }) {
        edit->insertPlainText(words);
        // The card stays open and writes after a pause in the typing, which needs the event loop.
        // The wait ends as soon as the comment has the words and gives up after 20 seconds, so
        // that a failure shows in the checks below instead of hanging.
        for (time.start(); toQString(comment->GetText()) != edit->toPlainText() && time.elapsed() < 20000;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    }
    EXPECT_EQ(toQString(comment->GetText()), "Look here");
    EXPECT_EQ(steps, second->undo().GetUndoCount()) << "one step takes back comment and words";
    shown->popup()->hide();
}

TEST_F(WindowTest, commandsHaveTheirKeysWhileACommentIsWritten)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    auto *control = view ? dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl()) : nullptr;
    ASSERT_TRUE(control && control->comments());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(control->comments()->add({ 25, 25 }, comment.put()), S_OK);
    control->comments()->edit(comment.get());
    auto *edit = QApplication::activePopupWidget()->findChild<QTextEdit *>();
    edit->insertPlainText("Look here");
    int ran = 0;
    QShortcut own(QKeySequence(QStringLiteral("Ctrl+Alt+J")), window);
    QObject::connect(&own, &QShortcut::activated, [&] { ++ran; });
    // The text is the control character that Ctrl+J stands for. KxCommentEdit takes a letter with
    // Ctrl for a command only when the event carries text, so without it nothing would run.
    QKeyEvent press(QEvent::KeyPress, Qt::Key_J, Qt::ControlModifier | Qt::AltModifier, "\n");
    QApplication::sendEvent(edit, &press);
    EXPECT_EQ(1, ran);
    EXPECT_EQ(toQString(comment->GetText()), "Look here");

    QShortcut *replace = window->shortcuts()->shortcutAt(QStringLiteral("Ctrl+H"));
    ASSERT_NE(nullptr, replace);
    // The window's own action for Ctrl+H is cut off, so that the key counts here instead of
    // starting the real command.
    replace->disconnect();
    QObject::connect(replace, &QShortcut::activated, [&] { ++ran; });
    // The pointer edit is used again below, so the card must keep its text box from one opening to
    // the next.
    control->comments()->edit(comment.get());
    QKeyEvent replaces(QEvent::KeyPress, Qt::Key_H, Qt::ControlModifier, "\b");
    QApplication::sendEvent(edit, &replaces);
    EXPECT_EQ(2, ran) << "what a comment asks for is looked for in all slides";
}

TEST_F(WindowTest, aDoubleClickOnTheMarkOfACommentLetsItBeWritten)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    KCommentHandler *shown = dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl())->comments();
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(shown->add({ 25, 25 }, comment.put()), S_OK);
    const QRect mark(100, 100, 20, 20);
    // Timestamps 100 ms apart and one point on the screen make the two presses a double-click. The
    // second goes to the popup, which gets the mouse once it is open, while the first went to the
    // window.
    const auto press = [&](QEvent::Type type, QWidget *receiver, ulong time) {
        const QPoint at = view->mapToGlobal(mark.center());
        QMouseEvent event(type, receiver->mapFromGlobal(at), at, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
        event.setTimestamp(time);
        QApplication::sendEvent(receiver, &event);
    };
    press(QEvent::MouseButtonPress, window, 1000);
    shown->popup()->show(comment.get(), mark);
    ASSERT_TRUE(QApplication::activePopupWidget());
    press(QEvent::MouseButtonDblClick, QApplication::activePopupWidget(), 1100);
    QCoreApplication::processEvents();
    ASSERT_TRUE(QApplication::activePopupWidget());
    EXPECT_FALSE(QApplication::activePopupWidget()->findChild<QTextEdit *>()->isReadOnly());
    shown->popup()->hide();
}

TEST_F(WindowTest, altLeadsFromACommentToTheRibbon)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    KCommentHandler *shown = dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl())->comments();
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(shown->add({ 25, 25 }, comment.put()), S_OK);
    shown->popup()->show(comment.get(), { 100, 100, 20, 20 });
    QWidget *card = QApplication::activePopupWidget();
    ASSERT_TRUE(card);
    QKeyEvent alt(QEvent::KeyPress, Qt::Key_Alt, Qt::AltModifier);
    QApplication::sendEvent(card->focusWidget(), &alt);
    EXPECT_FALSE(QApplication::activePopupWidget());
}

// The next words replaced the slide's title.
TEST_F(WindowTest, whoSavesGoesOnWritingTheComment)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    auto *control = view ? dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl()) : nullptr;
    ASSERT_TRUE(control && control->comments());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(control->comments()->add({ 25, 25 }, comment.put()), S_OK);
    // The document gets a file first, so that Ctrl+S below can save without asking for a name.
    ASSERT_EQ(second->SaveAs(zbase::tv_bstr(program->file("a.pptx")).get(), KVariant(), 11, {}), S_OK);
    control->comments()->edit(comment.get());
    const auto press = [](int key, const QString &text) {
        // ASSERT_TRUE leaves just this lambda, not the test, hence the same check again after the
        // two keys.
        ASSERT_TRUE(QApplication::activePopupWidget());
        QKeyEvent event(QEvent::KeyPress, key, Qt::ControlModifier, text);
        QApplication::sendEvent(QApplication::activePopupWidget()->findChild<QTextEdit *>(), &event);
    };
    QApplication::activePopupWidget()->findChild<QTextEdit *>()->insertPlainText("Look");
    press(Qt::Key_S, "\x13");
    press(Qt::Key_B, "\x02");
    ASSERT_TRUE(QApplication::activePopupWidget());
    EXPECT_EQ(toQString(comment->GetText()), "Look") << "what was saved";
    QApplication::activePopupWidget()->findChild<QTextEdit *>()->insertPlainText(" here");
    control->comments()->popup()->hide();
    EXPECT_EQ(toQString(comment->GetText()), "Look here");
}

// It stayed on the screen, and painting it ended the program.
TEST_F(WindowTest, theCardOfACommentGoesWithItsDocument)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(view->comments()->add({ 25, 25 }, comment.put()), S_OK);
    view->comments()->edit(comment.get());
    // The test lets go of its reference, so the comment isn't kept alive by it while the document
    // closes.
    comment.reset();
    const QPointer<QWidget> card(QApplication::activePopupWidget());
    ASSERT_TRUE(card);
    second->setSaved(true);
    second->Close(VARIANT_FALSE);
    EXPECT_FALSE(card && card->isVisible());
}
