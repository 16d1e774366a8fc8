#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"

namespace {

/// What can be done with the link of the selected thing; hidden where there is none.
class KxVynHyperlinkMenuCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override
    {
        bool hasAny = false;
        for (int i = 0; i < count(); ++i) {
            subCommand(i)->update();
            hasAny |= subCommand(i)->isVisible();
        }
        setVisible(hasAny);
    }
};

const KCommandRegistration<KxVynHyperlinkMenuCommand, KxMainWindow> menu(u"KxVynHyperlinkMenuCommand");

}
