// Buttons that people put on the ribbon or the quick access bar for their macros.
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "vyn/automation/macros/macro_store.h"

namespace {

class KxMacroActionButtonCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void onTriggered() override
    {
        // The macro finds the window as people see it, without an open menu.
        QMetaObject::invokeMethod(qApp, [macro = property("action").toString()] {
            KMacroStore::instance().run(macro, Asker::people(), nullptr, nullptr);
        }, Qt::QueuedConnection);
    }
};
const KCommandRegistration<KxMacroActionButtonCommand, KxMainWindow> s_command(u"KxMacroActionButtonCommand");

}
