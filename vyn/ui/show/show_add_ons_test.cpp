/*
 * Follows one add-on through its states: not installed, installed, started at a place, and
 * switched off in the settings. The questions go through the capturer helper, and an object
 * registered in place of the plugin keeps the parameters it was run with.
 */
#include "vyn/ui/show/show_add_ons.h"

#include "core/base/module_loader.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/ui/show/capturer_helper.h"

#include <gtest/gtest.h>

namespace {

class Recorder : public QObject {
    Q_OBJECT
public:
    // Q_INVOKABLE puts run into the meta-object, so that it can be called by name on a plain
    // QObject.
    Q_INVOKABLE void run(const QVariantMap &parameters) { asked = parameters; }
    QVariantMap asked;
};

}

TEST(ShowAddOns, areOfferedWhileTheyAreThere)
{
    TestProgram program;
    IKApplication *application = program.application;
    const KxVynShowAddOnCtrl controller(application);
    EXPECT_FALSE(VYN_CAPTURER_HELPER::isSupportApower(application));

    zbase::registerBuiltinModule("zapower", { zbase::moduleEntry("start", +[] { }) });
    Recorder recorder;
    KPluginManager::getInstance()->registerPluginInstanceObject("zapower", &recorder);
    EXPECT_TRUE(VYN_CAPTURER_HELPER::isSupportApower(application));
    EXPECT_FALSE(VYN_CAPTURER_HELPER::isSupportBulletScreen(application));
    EXPECT_TRUE(recorder.asked.isEmpty()) << "a question starts nothing";
    VYN_CAPTURER_HELPER::showApowerPopup(application, { 30, 40 });
    EXPECT_EQ(40, recorder.asked.value("y"));

    // The module is still registered here, so the setting alone has to turn the answer to false.
    KPluginsSettings().setValue("zapower/supportscreenrecorder", false);
    EXPECT_FALSE(VYN_CAPTURER_HELPER::isSupportApower(application));
    zbase::registerBuiltinModule("zapower", {});
}

#include "show_add_ons_test.moc"
