/*
 * Chooses the colour of the pen for table borders. The pen is kept by the functions in tables and
 * shared with the other border commands; this one reads it, changes its fill and puts it back.
 */
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/drawing/outline.h"
#include "core/layer/application.h"
#include "vyn/commands/tables/table_borders.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/ui/ribbon/colors/color_commands.h"
#include "vyn/ui/ribbon/colors/color_models.h"

namespace {

/// The colour of the lines that borders are drawn with.
class KxVynTableBorderColorCommand : public KxVynColorCommand {
public:
    KxVynTableBorderColorCommand(QObject *host, QObject *parent)
        : KxVynColorCommand(host, parent, new KxVynTableBorderColorModel)
    {
    }
    void update() override
    {
        setEnabled(tables::canChoosePen());
        updateColorIcon(lastColor().toQColor());
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        // The base builds the list first; only then can the last colour be marked in it.
        QWidget *list = KxVynColorCommand::createExtendedWidget(parent);
        static_cast<KxColorModel *>(dataSource())->putIndexByThemeClr(lastColor(), lastColor().isEmpty());
        return list;
    }
    void putColor(KxColorModel *, const KThemeColorItem &color, bool noColor) override
    {
        // Starts from the present pen, so that width and dash survive a change of colour.
        drawing::Outline line = tables::pen();
        line.setFill(noColor ? drawing::Fill::No : drawing::Fill(color));
        tables::setPen(line);
    }
};

const KCommandRegistration<KxVynTableBorderColorCommand, KxMainWindow> color(u"KxVynTableBorderColorCommand");

}
