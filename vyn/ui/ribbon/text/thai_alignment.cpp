#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/runtime/product.h"

namespace {

/// Thai has no blanks between words, so its lines are spread in a way of their own. Others don't see the button.
class KxVYNFormatAlignThaiDistributedCommand : public KxLegacyTriggerCommand {
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    void zavUpdate(IActionTarget *target) override
    {
        setVisible(zrt::product::isThaiFeatureOpen());
        KxLegacyTriggerCommand::zavUpdate(target);
    }
};

const KCommandRegistration<KxVYNFormatAlignThaiDistributedCommand, KxMainWindow> thai(u"KxVYNFormatAlignThaiDistributedCommand");

}
