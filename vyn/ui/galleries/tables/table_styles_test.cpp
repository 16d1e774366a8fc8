/*
 * Tests the gallery of table styles through its command, which the factory creates by name. One
 * test counts the entries that can be chosen under two product settings. The other opens the pane
 * in a test window and checks that its state, tab and mark follow the selected tables, calling
 * update() on the command after changes.
 */
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/window_for_tests.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/runtime/product.h"
#include "core/runtime/texts.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/galleries/tables/table_style_tabs.h"

#include <gtest/gtest.h>

TEST(TableStyles, comeWithTheirPartsWhereTheseCantBeChosen)
{
    for (const bool isCustomizable : { true, false }) {
        zrt::product::overrideValue(QStringLiteral("CustomizableTableStyleList"), isCustomizable ? QString() : QStringLiteral("0"));
        TestWindow window;
        // There is no parent, so the pointer owns the command. It is declared after the window,
        // its host, and so is destroyed before it.
        const std::unique_ptr<KCommand> command(KCommandFactory::createCommand(QStringLiteral("KxZavTableStyleCommand"), &window, nullptr));
        const KGalleryAbstractModel *styles = qobject_cast<KGalleryCommand *>(command.get())->dataSource();
        int count = 0;
        // Adds 0 or 1 for each element, so those that cannot be chosen do not count.
        for (int i = 0; i < styles->count(); ++i)
            count += styles->element(i)->isSelectable();
        // Where parts cannot be chosen, 51 more entries are offered.
        EXPECT_EQ(count, isCustomizable ? 74 : 125);
    }
    // Back to the value of the first round, so that "0" does not reach later tests in the same
    // process.
    zrt::product::overrideValue(QStringLiteral("CustomizableTableStyleList"), QString());
}

struct TableStylesPane : WindowTest { };

TEST_F(TableStylesPane, followsTheSelectedTable)
{
    const std::unique_ptr<KCommand> command(KCommandFactory::createCommand(QStringLiteral("KxZavTableStyleCommand"), window, nullptr));
    const std::unique_ptr<QWidget> pane(command->createExtendedWidget(nullptr));
    auto *pages = pane->findChild<KxTableStyleTabWidget *>();
    ASSERT_TRUE(pages);
    const auto areOn = [&] { return pages->findChild<KGalleryView *>()->model()->isEnable(); };
    // Nothing is selected yet, so the styles are off and the first page shows.
    EXPECT_FALSE(areOn());
    EXPECT_EQ(0, pages->currentTab());
    ASSERT_EQ(S_OK, tables::insert(3, 3));
    command->update();
    EXPECT_TRUE(areOn());
    EXPECT_EQ(2, pages->currentTab()) << "new tables have a medium style";

    // Fetched now, because the next insertion selects its own table instead. It is needed below to
    // select both.
    const objtable::TableGraphic *other = tables::selected().front();
    ASSERT_EQ(S_OK, tables::insert(2, 2));
    const auto isAnyMarked = [&] {
        command->update();
        return qobject_cast<KGalleryCommand *>(command.get())->dataSource()->currentIndex() >= 0;
    };
    // Changes the second table alone; the first keeps the style that it was inserted with.
    tables::changeLook(NamedText { "style" }, [](objtable::TableGraphic *table) { table->setStyle("{5940675A-B579-460E-94D1-54222C63F5DA}"); });
    EXPECT_TRUE(isAnyMarked());
    // The control above that of the table holds the selection of whole shapes.
    auto *shapes = dynamic_cast<drawing::ShapeTreeControl *>(tables::active()->getSupLayerControl());
    // Adding keeps the second table selected. The two styles differ, so no single entry fits and
    // the index has to be negative.
    shapes->shapeSelection()->selectModel(other->frame(), AddToSelection);
    ASSERT_EQ(2u, tables::selected().size());
    EXPECT_FALSE(isAnyMarked()) << "tables of several styles";
}
