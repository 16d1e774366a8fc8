/*
 * Sends key presses to the outline of a test window and compares its text with the slides and undo
 * steps that result. The fixture finds the outline in a visible tab widget and gives it the focus;
 * the test then writes, indents, joins and undoes.
 */
#include "vyn/ui/views/outline/outline_edit.h"

#include "vyn/model/document/presentation.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QKeyEvent>
#include <QTabWidget>

namespace {

struct OutlineEditTest : WindowTest {
    OutlineEditTest()
    {
        for (KxOutlineEdit *one : window->findChildren<KxOutlineEdit *>()) {
            // A tab widget keeps its pages in a stack of its own, so it is the page's grandparent.
            auto *tabs = qobject_cast<QTabWidget *>(one->parentWidget()->parentWidget());
            if (!tabs || !tabs->isVisible())
                continue;
            tabs->setCurrentWidget(one);
            edit = one;
        }
        if (edit)
            edit->setFocus();
    }
    void key(int code, const QString &text = {}, Qt::KeyboardModifiers keys = {})
    {
        QKeyEvent press(QEvent::KeyPress, code, keys, text);
        QCoreApplication::sendEvent(edit, &press);
    }
    void type(const QString &text)
    {
        // Key codes of letters are their capitals: "f" is sent as Key_F, while the text keeps its
        // case.
        for (const QChar letter : text)
            key(letter.toUpper().unicode(), letter);
    }
    int slides() const
    {
        int count = 0;
        second->coreDocument()->slides()->getCount(&count);
        return count;
    }

    KxOutlineEdit *edit = nullptr;
};

}

TEST_F(OutlineEditTest, slidesAreWrittenAsAList)
{
    ASSERT_TRUE(edit);
    const int steps = second->undo().GetUndoCount();
    type("First");
    EXPECT_EQ(second->undo().GetUndoCount(), steps + 1) << "letters join to one step";
    key(Qt::Key_Return, "\r");
    type("text");
    key(Qt::Key_Tab, "\t");
    EXPECT_EQ(edit->toPlainText(), "First\ntext");
    EXPECT_EQ(slides(), 1);
    key(Qt::Key_Return, "\r");
    type("more");
    // "more" becomes a title and begins a second slide; the text stays equal, as levels show only
    // in the format.
    key(Qt::Key_Backtab);
    EXPECT_EQ(edit->toPlainText(), "First\ntext\nmore");
    EXPECT_EQ(slides(), 2);
    type("!");
    EXPECT_EQ(edit->toPlainText(), "First\ntext\nmore!") << "the caret stays with its paragraph";
    key(Qt::Key_Home);
    key(Qt::Key_Backspace);
    EXPECT_EQ(edit->toPlainText(), "First\ntextmore!");
    EXPECT_EQ(slides(), 1);
    while (second->undo().GetUndoCount() > steps)
        key(Qt::Key_Z, {}, Qt::ControlModifier);
    EXPECT_EQ(edit->toPlainText().trimmed(), "");
    EXPECT_EQ(slides(), 1);
}
