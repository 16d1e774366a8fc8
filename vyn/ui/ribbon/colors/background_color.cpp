/*
 * Turns what is picked in the colour menu into the background of slides. Colours and gradients
 * both become a fill that setFill() hands to the formats of the selection, while "no colour" takes
 * another path and runs page_background::follow in a step of its own. The button keeps no picture
 * of the last colour, and needs a slide rather than selected shapes.
 */
#include "vyn/ui/ribbon/colors/background_color.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/window/main_window.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/page_background.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/ui/ribbon/colors/color_models.h"

namespace {

const KCommandRegistration<KxVynBackgroundColorCommand, KxMainWindow> background(u"KxVynBackgroundColorCommand");

class KxVynBackgroundColorModel : public kxVynColorModel {
public:
    KxVynBackgroundColorModel()
        : kxVynColorModel(Background, true, KxVynBackgroundColorCommand::tr("As in the Layout"))
    {
    }
};

void setFill(const drawing::Fill &fill)
{
    KxFormatGetter::active().change(FormatOptionBackground, KxVynBackgroundColorCommand::tr("Background"), FormatReach::AsSelected,
        [&](FormatItem &item) { return item.setFill(fill); });
}

}

KxVynBackgroundColorCommand::KxVynBackgroundColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynBackgroundColorModel)
{
    // The constructor of the base has already put the last colour on the icon. This clears it, and
    // names the class because the override here does nothing.
    KxColorCommand::updateColorIcon({});
}

void KxVynBackgroundColorCommand::update()
{
    setEnabled(selection::slide() && selection::mayChange());
}

void KxVynBackgroundColorCommand::putColor(KxColorModel *, const KThemeColorItem &color, bool noColor)
{
    if (noColor)
        changeInStep(KxApplication::coreApplication(), tr("Background"), page_background::follow);
    else
        setFill(drawing::Fill(color));
}

void KxVynBackgroundColorCommand::applyGradient(int index)
{
    // Entries that aren't gradients give null and are passed over.
    if (const auto *item = qobject_cast<KxGradientFillItem *>(dataSource()->element(index)))
        setFill(item->toFill());
}
