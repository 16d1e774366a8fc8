// The colour of the guide whose menu is open.
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/ribbon/colors/color_commands.h"
#include "vyn/ui/ribbon/colors/color_models.h"
#include "vyn/view/guides/guide_lines.h"

namespace {

// Marks the colour of the current guide when the list opens, and sends a picked colour to the core
// as the value of CmdGuidesColor.
class KxVynGuidesColorCommand : public KxVynColorCommand {
public:
    // Ten colours in five columns make two rows. The mask strips the default colour to its lower
    // three bytes like the other entries; the palette model adds the full alpha itself.
    KxVynGuidesColorCommand(QObject *host, QObject *parent)
        : KxVynColorCommand(host, parent,
            new KPaletteColorModel(KxColorModel::Guides, 5,
                { KGuideLine::DefaultColor & 0xFFFFFF, 0xFF734E, 0xEFB056, 0xF9E55F, 0xA8CA54, 0x79C9EC, 0x5D7EBA, 0xB665A1, 0x000000, 0xFFFFFF }))
    {
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        QWidget *list = KxVynColorCommand::createExtendedWidget(parent);
        IPresentation *presentation = selection::presentation();
        const KVynGuideLines *guides = presentation ? KVynGuideLines::of(presentation) : nullptr;
        // The index is -1 both without guides and when no guide is current. The test must come
        // before the cast to size_t, which would turn -1 into a huge index.
        if (const int current = guides ? guides->GetCurrentGuide() : -1; current >= 0)
            static_cast<KxColorModel *>(dataSource())->putIndexByThemeClr(guides->guides()[size_t(current)].color, false);
        return list;
    }
    void update() override { setEnabled(stateOf(CommandCall::here(CmdGuidesColor)).enabled); }
    void putColor(KxColorModel *, const KThemeColorItem &color, bool noColor) override
    {
        // The call is given the address of this local value, so it has to live until runCommand()
        // returns.
        CommandValue value(qint64(toCommandColor(color, noColor)));
        runCommand(CommandCall::here(CmdGuidesColor, &value));
    }
};

const KCommandRegistration<KxVynGuidesColorCommand, KxMainWindow> guides(u"KxVynGuidesColorCommand");

}
