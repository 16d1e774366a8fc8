// Equations as people write them in the window.
#include "core/layer/command_ids.h"
#include "core/layer/view.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/view/controls/outline_document_control.h"

#include <QKeyEvent>

namespace {

struct EquationCommandsTest : WindowTest {
    static void type(KxVynView *view, const QString &text)
    {
        for (const QChar letter : text) {
            QKeyEvent press(QEvent::KeyPress, letter.toUpper().unicode(), {}, letter);
            QCoreApplication::sendEvent(view, &press);
        }
    }
};

}

TEST_F(EquationCommandsTest, areTypedInTheOutlineAsOnSlides)
{
    KxVynView *view = showOutline();
    ASSERT_TRUE(view);
    type(view, "ab");
    QKeyEvent left(QEvent::KeyPress, Qt::Key_Left, {});
    QCoreApplication::sendEvent(view, &left);
    auto *shown = dynamic_cast<KVDocumentWindow *>(program->application->activeWindow());
    EXPECT_EQ(S_OK, shown->runCommand(CmdEquationInsertNew));
    type(view, "1/2 ");
    auto *outline = static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl())->textFrame()->outline();
    const QString text = outline->text();
    EXPECT_TRUE(text.startsWith('a') && text.endsWith("b\r")) << qPrintable(text);
    EXPECT_FALSE(text.contains("Type") || text.contains('/')) << "a fraction in place of the prompt: " << qPrintable(text);
    type(view, "+c");
    EXPECT_TRUE(outline->text().endsWith("+cb\r")) << "behind the fraction: " << qPrintable(outline->text());
    type(view, "+(1+cos x)/2 ");
    EXPECT_FALSE(outline->text().contains('/') || outline->text().contains('(')) << qPrintable(outline->text());
}
