#include "vyn/ui/online/beautify/beautify_tool.h"

#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "vyn/application/application.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/shell/window/window_for_tests.h"

struct BeautifyTool : WindowTest { };

TEST_F(BeautifyTool, promptsComeAndGoUntilPeopleWrite)
{
    beautify::BeautifyToolImpl tool(program->application);
    ASSERT_EQ(&tool, KxApplication::instance()->GetAiBeautifyTool());
    IVynAiBeautifyTool *vyn = tool.getVynBeautifyTool();
    drawing::AbstractShape *shape = second->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    vyn->applyPresetText(shape, false);
    EXPECT_EQ("", shapeText(shape)) << "of no design";

    beautify::ShapeTags tags(shape);
    tags.setValue("ZAV_WM_BEAUTIFY_FLAG", "#wm#");
    tags.setValue("ZAV_WM_UNIT_PRESET_TEXT", "One\nTwo");
    vyn->applyPresetText(shape, false);
    EXPECT_EQ("One Two", shapeText(shape).simplified());
    EXPECT_FALSE(vyn->isPresetTextEdited(shape));
    vyn->applyPresetText(shape, true);
    EXPECT_EQ("", shapeText(shape));
    setShapeText(shape, "Mine");
    vyn->applyPresetText(shape, true);
    EXPECT_EQ("Mine", shapeText(shape));

    const QString contents = QStringLiteral(u"\u76EE\u5F55");
    tags.setValue("ZAV_WM_UNIT_PRESET_TEXT", contents);
    setShapeText(shape, contents);
    vyn->applyPresetText(shape, true);
    EXPECT_EQ(contents, shapeText(shape)) << "the title of a table of contents is no prompt";
}

TEST_F(BeautifyTool, buttonsTellTheAddOnWhatToLayOut)
{
    struct Service : IBeautifyService {
        QStringList asked;
        void beautifyFullText(const QString &entrance, const QString &source) override { asked << entrance + '/' + source; }
        void beautifyOnePage(bool fromList, const QString &source) override { asked << QString::number(fromList) + '/' + source; }
    } service;
    beautify::BeautifyToolImpl tool(program->application);
    KxMainWindow *window = KxApplication::instance()->currentMainWindow();
    const auto press = [&](const char *name) {
        const std::unique_ptr<KCommand> command(KCommandFactory::createCommand(QLatin1String(name), window, nullptr));
        command->setProperty("entrance", "ribbon");
        command->update();
        command->trigger();
        return command->isVisible();
    };
    EXPECT_FALSE(press("KxSmartBeautifyMenuListCommand")) << "nobody does it";
    tool.setBeautifyService(&service);
    EXPECT_TRUE(press("KxSmartBeautifyMenuListCommand"));
    press("KxSmartBeautifyOnePageCommand");
    press("KxSmartBeautifyFullTextCommand");
    EXPECT_EQ(service.asked, QStringList({ "0/sm", "1/list", "ribbon/list" }));
}
