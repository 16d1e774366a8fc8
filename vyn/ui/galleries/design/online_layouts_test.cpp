/*
 * Checks that the gallery for online layouts appears only once its add-on can be used, and that
 * its widget comes from there. The same command is updated before and after the module is
 * registered, so the order of these steps is the test.
 */
#include "core/app/command/command_factory.h"
#include "core/app/command/proxy_command.h"
#include "core/app/window_for_tests.h"
#include "core/base/module_loader.h"

#include <gtest/gtest.h>

static QWidget *s_made = nullptr;

TEST(OnlineLayouts, comeWithTheAddOnThatHasThem)
{
    struct AddOnGallery : KListCommand {
        using KListCommand::KListCommand;
        // Leaves a trace in s_made, which proves that the call went through the proxy to this
        // command.
        QWidget *createExtendedWidget(QWidget *parent) override { return s_made = new QWidget(parent); }
    };
    TestWindow window;
    const std::unique_ptr<KCommand> command(KCommandFactory::createCommand(QStringLiteral("KxChangeLayoutWebGalleryCommandEx"), &window, nullptr));
    auto *list = qobject_cast<KListCommand *>(command.get());
    ASSERT_TRUE(list);
    auto *proxy = new KProxyCommand(&window, list);
    proxy->setProperty("plugin", "testlayouts");
    proxy->setProperty("target", "AddOnGallery");
    // The gallery looks for its proxy in the first place only, so nothing may be added before it.
    list->addSubCommand(proxy);
    command->update();
    EXPECT_FALSE(command->isVisible());

    const KCommandRegistration<AddOnGallery> ofLibrary(u"AddOnGallery");
    zbase::registerBuiltinModule("testlayouts", { zbase::moduleEntry("start", +[] { }) });
    command->update();
    EXPECT_TRUE(command->isVisible());
    EXPECT_FALSE(command->isEnabled()) << "there is no slide";
    QWidget parent;
    EXPECT_TRUE(command->createExtendedWidget(&parent));
    EXPECT_TRUE(s_made);
    // Takes the entry away again, so that tests run later don't find a module that can start.
    zbase::registerBuiltinModule("testlayouts", {});
}
