/*
 * Tests that buttons of add-ons are visible while their add-on is registered and hidden without
 * it, and that the layout button uses the gallery which the add-on brings. The fixture registers
 * empty modules for two add-ons, and takes them and the switch back afterwards, since both would
 * reach into the next test. Commands come from the factory and are updated once before a test
 * looks at them.
 */
#include "core/app/command/command_factory.h"
#include "core/base/module_loader.h"
#include "core/runtime/settings.h"
#include "vyn/shell/window/window_for_tests.h"

#include <memory>

struct AddOnButtons : WindowTest {
    AddOnButtons() { install({ zbase::moduleEntry("start", +[] { }) }); }
    ~AddOnButtons() override
    {
        install({});
        setSwitch(QVariant());
    }
    static void install(std::initializer_list<zbase::ModuleEntry> entries)
    {
        for (const char *addOn : { "zaivyn", "shareplay" })
            zbase::registerBuiltinModule(addOn, entries);
    }
    static void setSwitch(const QVariant &on) { KCommonSettings().setValue(QStringLiteral("Switches/60/ChangeThemeEnable"), on); }
    std::unique_ptr<KCommand> made(const char *name, const char *plugin = "zaivyn") const
    {
        std::unique_ptr<KCommand> command(KCommandFactory::createCommand(QLatin1String(name), window, nullptr));
        // The name of the add-on has to be there before update, which decides by it whether the
        // button is visible.
        command->setProperty("plugin", plugin);
        command->update();
        return command;
    }
};

TEST_F(AddOnButtons, areThereWithTheirAddOn)
{
    const struct {
        const char *name, *plugin;
    } cases[] = { { "KxVynBeautifySingleSlideProxyCommand", "zaivyn" }, { "KVynCommonProxyCommand", "zaivyn" }, { "KVynSharePlayProxyCommand", "shareplay" },
        { "KxVynChangeLayoutCommandProxy", "zaivyn" } };
    for (const auto &c : cases) {
        EXPECT_TRUE(made(c.name, c.plugin)->isVisible()) << c.name;
        EXPECT_TRUE(made(c.name, c.plugin)->isEnabled()) << c.name;
    }
    EXPECT_FALSE(made("KxVynChangeThemeProxyCommand")->isVisible()) << "nobody switched it on";
    setSwitch(true);
    EXPECT_TRUE(made("KxVynChangeThemeProxyCommand")->isVisible());
    // An empty list of entries counts as an add-on that isn't installed.
    install({});
    for (const auto &c : cases)
        EXPECT_FALSE(made(c.name, c.plugin)->isVisible()) << c.name;
}

TEST_F(AddOnButtons, layoutsComeFromTheAddOnsOwnGallery)
{
    struct Gallery : KListCommand {
        using KListCommand::KListCommand;
        // Always disabled, so the last check can tell this answer from the button's own rule,
        // which would enable it.
        void update() override { setEnabled(false); }
        QWidget *createExtendedWidget(QWidget *parent) override { return new QWidget(parent); }
    };
    const std::unique_ptr<KCommand> command = made("KxVynChangeLayoutCommandProxy");
    QWidget parent;
    EXPECT_FALSE(command->createExtendedWidget(&parent)) << "it has none";
    // Registered after the first request failed, so this also shows that the proxy looks again and
    // doesn't remember the failure.
    const KCommandRegistration<Gallery, QObject> ofLibrary(u"KxVynChangeLayoutWebGalleryCommand");
    EXPECT_TRUE(command->createExtendedWidget(&parent));
    command->update();
    EXPECT_FALSE(command->isEnabled()) << "as the gallery says";
}
