#pragma once
// What others have to say on the status bar of a main window.
#include "core/base/unknown.h"

#include <QString>

/// Answered by the main windows of the core. Shown while they aren't empty, from the next refresh on.
struct IKStatusTexts : IUnknown {
    enum Text { Override, AutoBackup, Count };
    virtual QString statusText(Text which) = 0;
    virtual void setStatusText(Text which, const QString &text) = 0;
};
Z_IID(IKStatusTexts, "41E76579-374B-47DC-86F4-0D1810858114")
