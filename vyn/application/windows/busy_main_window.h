#pragma once
#include "core/base/ptr.h"
#include "core/layer/application.h"

/// Records for main windows, zavMainWindowNotify: the value says what one is at work on.
constexpr int NotifySetWindowValue = 0x807, NotifyGetWindowValue = 0x808;

/// While it lives, the main window in front shows that people have to wait. Nests.
class BusyMainWindow {
public:
    /// The value of a main window that works on a file; 0 of one at rest. Modules may give it others.
    static constexpr int Busy = -11;

    BusyMainWindow();
    ~BusyMainWindow();
    BusyMainWindow(const BusyMainWindow &) = delete;

private:
    void setValue(int value);

    const zbase::tv_stdptr<IKMainWindow> m_window; ///< null without one
    int m_former = 0;
};
