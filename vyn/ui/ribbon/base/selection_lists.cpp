/*
 * Enables the menus by what they could act on: an open document, a selection or the right to
 * change. The font and spacing menus share one rule, taken from their first entry, and the fill
 * menu narrows it further.
 */
#include "vyn/ui/ribbon/base/selection_lists.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "vyn/commands/dispatch/selection.h"

namespace {
const KCommandRegistration<KxVynAlignFontCommand, KxMainWindow> alignFont(u"KxVynAlignFontCommand");
const KCommandRegistration<KxVynLineSpacingCommand, KxMainWindow> lineSpacing(u"KxVynLineSpacingCommand");
const KCommandRegistration<KxVynBaseLineAlignCommand, KxMainWindow> baseLine(u"KxVynBaseLineAlignCommand");
const KCommandRegistration<KxVynFillEffectCommand, KxMainWindow> fillEffect(u"KxVynFillEffectCommand");
const KCommandRegistration<KxArrangeCommand, KxMainWindow> arrange(u"KxArrangeCommand");
const KCommandRegistration<KxMediaCommand, KxMainWindow> media(u"KxMediaCommand");

bool hasDocument(const KxMainWindow *window)
{
    return window && window->currentSubWindow();
}
}

void KxVynFirstEntryListCommand::update()
{
    if (!hasDocument(KxApplication::currentMainWindow()))
        return setEnabled(false);
    KCommand *first = subCommand(0);
    // Without any entry the previous state stays as it is.
    if (!first)
        return;
    // The entry is refreshed first, else the menu would copy an outdated state.
    first->update();
    setEnabled(first->isEnabled());
}

void KxVynFillEffectCommand::update()
{
    KxVynFirstEntryListCommand::update();
    // Runs after the base class and can only take its permission away.
    if (isEnabled() && selection::shapes().isEmpty())
        setEnabled(false);
}

void KxArrangeCommand::update()
{
    if (const KxMainWindow *window = KxApplication::currentMainWindow())
        setEnabled(hasDocument(window) && selection::mayChange() && !isDisableByIdMso());
}

void KxMediaCommand::update()
{
    // Asks the window this command belongs to, not the current one.
    if (const KxMainWindow *window = mainWindow())
        setEnabled(hasDocument(window));
}
