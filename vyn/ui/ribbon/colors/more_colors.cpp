/*
 * Lets the user choose a colour in a dialog or from the screen and gives it to whatever the bound
 * command colours. Both commands end in applyColorToTarget(), which remembers the colour and then
 * puts it on the target. Where the target doesn't implement that, the core command is triggered
 * instead and can fetch the colour through Get().
 */
#include "vyn/ui/ribbon/colors/more_colors.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/color_snapper.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/shapes/shape_colors.h"
#include "vyn/ui/formatting/extra_colors.h"

namespace {

const KCommandRegistration<KxVynMoreColorCommand, KxMainWindow> more(u"KxVynMoreColorCommand");
const KCommandRegistration<KxVynSnapColorCommand, KxMainWindow> snap(u"KxVynSnapColorCommand");

}

QColor KxVynColorTargetCommand::currentTargetColor() const
{
    // A command without an item or without a ColorTarget starts from black.
    const ColorTarget *target = item() ? ColorTarget::of(item()->id) : nullptr;
    if (!target)
        return Qt::black;
    const KThemeColorItem shown = target->shown();
    if (!shown.isEmpty())
        return shown.toQColor();
    // What shapes don't have starts as paper, their fill as ink.
    if (target->isText || selection::shapes().isEmpty())
        return target->last().isEmpty() ? QColor(Qt::black) : target->last().toQColor();
    return target->kind == KxColorModel::Fill ? Qt::black : Qt::white;
}

void KxVynColorTargetCommand::applyColorToTarget(const QColor &color)
{
    const ColorTarget *target = item() ? ColorTarget::of(item()->id) : nullptr;
    if (!target || !color.isValid())
        return;
    // Texts add the colour to both stores, the ones the font gallery lists in place of recent
    // colours.
    KxVynExtraColors::of(KxVynExtraColors::Presentation)->Add(color);
    if (target->isText)
        KxVynExtraColors::of(KxVynExtraColors::Application)->Add(color);
    target->last() = color;
    // Must be set before click() below, because Get() answers with this member.
    m_color = color;
    // At a caret the core command colours what is typed next.
    if (target->put(color, false) == E_NOTIMPL)
        click();
}

HRESULT KxVynColorTargetCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, toCommandColor(m_color, false), out);
}

void KxVynMoreColorCommand::onTriggered()
{
    QColor color = currentTargetColor();
    // Only these two may be see-through. For the others the alpha is set to 255 before the dialog
    // opens, so a half-transparent present colour doesn't slip through.
    const bool alpha = zavCmd() == QLatin1String("FillColor") || zavCmd() == QLatin1String("LineColor");
    if (!alpha)
        color.setAlpha(255);
    // The dialog changes the colour in place; when it returns false, nothing is applied or
    // remembered.
    if (KxApplication::getColor(&color, QString(), alpha))
        applyColorToTarget(color);
}

void KxVynSnapColorCommand::onTriggered()
{
    KxColorSnapperWidget snapper;
    if (snapper.exec())
        applyColorToTarget(snapper.getSnappedColor());
}
