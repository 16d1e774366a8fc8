/*
 * Sets the skin's mode and keeps it as a number in the settings, from which a later start sets it
 * again.
 */
#include "core/app/style/chosen_mode.h"

#include "core/runtime/settings.h"

static constexpr const WCHAR *Section = u"Application Settings", *Appearance = u"Appearance";

void chooseSkinMode(KAppSkin::Mode mode)
{
    _zav_RegSetValueI(RootCommon, Section, Appearance, int(mode));
    KAppSkin::instance()->setMode(mode);
}

void restoreSkinMode()
{
    const int chosen = _zav_RegQueryValueI(RootCommon, Section, Appearance, 0);
    // Clamped, since any number may be stored: -1 gives mode 0, one too large gives Dark.
    KAppSkin::instance()->setMode(KAppSkin::Mode(qBound(0, chosen, int(KAppSkin::Mode::Dark))));
}
