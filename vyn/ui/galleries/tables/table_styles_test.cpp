#include "core/app/gallery/gallery_command.h"
#include "core/app/window_for_tests.h"
#include "core/runtime/product.h"

#include <gtest/gtest.h>

TEST(TableStyles, comeWithTheirPartsWhereTheseCantBeChosen)
{
    for (const bool isCustomizable : { true, false }) {
        zrt::product::overrideValue(QStringLiteral("CustomizableTableStyleList"), isCustomizable ? QString() : QStringLiteral("0"));
        TestWindow window;
        const std::unique_ptr<KCommand> command(KCommandFactory::createCommand(QStringLiteral("KxVYNTableStyleCommand"), &window, nullptr));
        const KGalleryAbstractModel *styles = qobject_cast<KGalleryCommand *>(command.get())->dataSource();
        int count = 0;
        for (int i = 0; i < styles->count(); ++i)
            count += styles->element(i)->isSelectable();
        EXPECT_EQ(count, isCustomizable ? 74 : 125);
    }
    zrt::product::overrideValue(QStringLiteral("CustomizableTableStyleList"), QString());
}
