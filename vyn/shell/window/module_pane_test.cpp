/*
 * Gets a module's task pane by a number and a title, fills the widget that the pane's environment
 * parameter leads to, and follows the pane as it is shown, closed through its dock and shown
 * again.
 */
#include "vyn/ui/panes/modules/module_pane.h"

#include "core/app/taskpane/task_pane.h"
#include "core/app/window/shell_faces.h"
#include "core/base/notify_records.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QLabel>
#include <QVBoxLayout>

struct ModulePane : WindowTest { };

TEST_F(ModulePane, isFilledAndShownByItsModule)
{
    IKTaskPane *pane = requireModulePane(window, 3, QStringLiteral("Words & Co"));
    ASSERT_TRUE(pane);
    EXPECT_FALSE(pane->GetVisible());
    const auto ground = zbase::queryInterface<IShellBaseCtrl>(pane->GetEnvParam());
    ASSERT_TRUE(ground && ground->widget());
    auto *label = new QLabel(QStringLiteral("Here"));
    (new QVBoxLayout(ground->widget()))->addWidget(label);
    pane->SetVisible(true);
    QCoreApplication::processEvents();
    EXPECT_TRUE(label->isVisible());
    EXPECT_TRUE(ground->_Handle());
    const auto docks = window->findChildren<KTaskPaneDock *>();
    const auto dock = std::find_if(docks.begin(), docks.end(), [label](const KTaskPaneDock *dock) { return dock->isAncestorOf(label); });
    ASSERT_NE(docks.end(), dock);
    EXPECT_EQ(QStringLiteral("Words & Co"), (*dock)->windowTitle());
    (*dock)->close();
    EXPECT_FALSE(pane->GetVisible());
    pane->SetVisible(true);
    EXPECT_TRUE(label->isVisible()) << "again";
    // The number alone decides: 3 finds the same pane under another title.
    EXPECT_EQ(pane, requireModulePane(window, 3, QStringLiteral("Words")));
    EXPECT_NE(pane, requireModulePane(window, 4, QStringLiteral("Others")));
}
