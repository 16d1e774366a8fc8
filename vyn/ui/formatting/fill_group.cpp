/*
 * Fits the fill group to the slide's background and narrows which fill types are offered; for
 * shapes and texts the rest is left to the base class. The update methods read the background's
 * state from page_background, and the slots write to it inside changeInStep.
 */
#include "vyn/ui/formatting/fill_group.h"

#include "core/app/application/application.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/page_background.h"

namespace {

void inStep(const std::function<void()> &change)
{
    changeInStep(KxApplication::coreApplication(), KxFormattingTp::tr("Fill Effects"), change);
}

}

void KxVynFormatGroupContent_Fill::initUi()
{
    if (isInitialised())
        return;
    KxFormatGroupContent_Fill::initUi();
    setHideBackgroundVisible(isBackground());
}

bool KxVynFormatGroupContent_Fill::offers(drawing::FillType type) const
{
    // Texts can't show the background, and a group has none of its own: its members would each.
    if (type == drawing::FillBackground)
        return optionPaneType() == FormatOptionShape && !(pane()->formatTypes() & (FormatTypes(FormatGroup) | FormatTable));
    // Apart from the case above, only "no fill" is refused, and only for the background.
    return type != drawing::FillNone || !isBackground();
}

void KxVynFormatGroupContent_Fill::updateFillType()
{
    if (isBackground()) {
        setHideBackgroundEnable(page_background::canHideGraphics());
        setHideBackgroundChecked(page_background::areGraphicsHidden());
    }
    KxFormatGroupContent_Fill::updateFillType();
}

void KxVynFormatGroupContent_Fill::updateSolidColor()
{
    KxFormatGroupContent_Fill::updateSolidColor();
    if (!isBackground())
        return;
    const std::optional<drawing::Fill> followed = page_background::followed();
    const bool isColor = followed && followed->type() == drawing::FillSolid;
    setSolidAuto(followed.has_value(), isColor ? KThemeColorItem(followed->color()).toQColor() : QColor());
    // Where there is a fill to follow, automatic is checked exactly when canFollow is false, the
    // same answer that turns off the pane's reset button.
    setSolidAutoChecked(followed && !page_background::canFollow());
}

void KxVynFormatGroupContent_Fill::cbHideBackgroundStateChanged(int state)
{
    inStep([&] { page_background::hideGraphics(state == Qt::Checked); });
}

void KxVynFormatGroupContent_Fill::cbSolidColorCurrentColorChanged(KThemeColorItem color)
{
    if (!isBackground() || !color.isAutoColor())
        return KxFormatGroupContent_Fill::cbSolidColorCurrentColorChanged(color);
    // Automatic is no colour to store but a return to the followed fill. The base's slot is passed
    // over here, so the group asks for its own refresh afterwards.
    inStep([] { page_background::follow(); });
    onUpdateDataRequest();
}
