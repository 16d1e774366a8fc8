// The colour of the guide whose menu is open.
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/command_dispatcher.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/ui/ribbon/colors/color_commands.h"
#include "vyn/ui/ribbon/colors/color_models.h"
#include "vyn/view/guides/guide_lines.h"

namespace {

class KxVynGuidesColorModel : public kxVynColorModel {
public:
    KxVynGuidesColorModel()
        : kxVynColorModel(Guides, false, {})
    {
    }
};

class KxVynGuidesColorCommand : public KxVynColorCommand {
public:
    KxVynGuidesColorCommand(QObject *host, QObject *parent)
        : KxVynColorCommand(host, parent, new KxVynGuidesColorModel)
    {
    }
    void update() override { setEnabled(true); }
    void putColor(KxColorModel *, const KThemeColorItem &color, bool noColor) override
    {
        SendGuidesCollectedInfo(CmdGuidesColor);
        changeGuides([&](KVynGuideLines *guides) {
            if (const int current = guides->GetCurrentGuide(); current >= 0 && !noColor)
                guides->SetGuideColor(current, color.toQColor());
        });
    }
};

const KCommandRegistration<KxVynGuidesColorCommand, KxMainWindow> guides(u"KxVynGuidesColorCommand");

}
