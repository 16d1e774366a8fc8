/*
 * Checks that two features served by add-ons do nothing while the add-on is absent and start
 * working once it is registered. The first test registers a built-in module and follows a proxy
 * command from hidden through its first click to mirrored state. The second stands in for the tips
 * plug-in with a plain object whose invokable methods are called by name.
 */
#include "core/app/command/proxy_command.h"

#include "core/app/command/command_factory.h"
#include "core/app/dialog/learning_proxy.h"
#include "core/app/window_for_tests.h"
#include "core/base/module_loader.h"
#include "core/runtime/services.h"

#include <QTabWidget>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace {

int s_runs = 0;
class AddonCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    // Enabled until the first run, so the test can tell the command's own state from the proxy's
    // default.
    void update() override { setEnabled(s_runs == 0); }
    void onTriggered() override { ++s_runs; }
};

struct Tips : QObject {
    Q_OBJECT
public:
    Q_INVOKABLE bool tryAddTips(QWidget *, const KxTipsType &, const QVariantMap &options) { return options["configKey"] == "Known" || options["isTabWidget"].toBool(); }
    // Page keys are the dialog's key plus the page index counted from 0, so this configures the
    // second page and not the first.
    Q_INVOKABLE bool isKeyConfig(const QString &key) { return key == "Known_1"; }
    Q_INVOKABLE bool setTipsKey(QWidget *widget, const QString &key)
    {
        shown = widget;
        widget->setObjectName(key);
        return true;
    }
    // A QPointer, so it turns null rather than dangling if the tips widget is deleted.
    QPointer<QWidget> shown;
};

}

TEST(ProxyCommand, loadsTheAddonWithTheFirstClick)
{
    TestWindow window;
    KProxyCommand proxy(&window, &window);
    proxy.setProperty("plugin", "testaddon");
    proxy.setProperty("target", "AddonCommand");
    proxy.update();
    EXPECT_FALSE(proxy.isVisible()) << "not installed";

    const KCommandRegistration<AddonCommand> ofLibrary(u"AddonCommand");
    zbase::registerBuiltinModule("testaddon", { zbase::moduleEntry("start", +[] { }) });
    proxy.update();
    EXPECT_TRUE(proxy.isVisible());
    EXPECT_FALSE(proxy.targetCommand());
    // This one call both loads the module and passes the click on; no second click is needed.
    proxy.trigger();
    EXPECT_EQ(1, s_runs);
    proxy.update();
    EXPECT_FALSE(proxy.isEnabled()) << "the command itself decides from now on";
    zbase::registerBuiltinModule("testaddon", {});
}

TEST(LearningTips, comeFromAnAddon)
{
    QWidget dialog;
    EXPECT_FALSE(KLearningProxy::instance()->addDialogTips(&dialog, "Known"));
    Tips tips;
    KPluginManager::getInstance()->registerPluginInstanceObject("zlearningtips", &tips);
    EXPECT_TRUE(KLearningProxy::instance()->addDialogTips(&dialog, "Known"));
    EXPECT_FALSE(KLearningProxy::instance()->addDialogTips(&dialog, "Other"));

    QVBoxLayout layout(&dialog);
    auto *tabs = new QTabWidget;
    layout.addWidget(tabs);
    tabs->addTab(new QWidget, "one");
    tabs->addTab(new QWidget, "two");
    EXPECT_TRUE(KLearningProxy::instance()->addDialogTips(&dialog, "Known"));
    EXPECT_FALSE(tips.shown) << "the first page has none";
    tabs->setCurrentIndex(1);
    // ASSERT rather than EXPECT, because the next lines dereference the pointer.
    ASSERT_TRUE(tips.shown);
    EXPECT_EQ("Known_1", tips.shown->objectName());
    tabs->setCurrentIndex(0);
    EXPECT_TRUE(tips.shown->isHidden());
}

#include "proxy_command_test.moc"
