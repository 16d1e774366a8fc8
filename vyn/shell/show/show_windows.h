#pragma once
#include "core/base/notify_sink.h"

/// Gives every show that starts its widget.
class ShowWindowsNotify : public KxWindowsCoreNotify {
public:
    explicit ShowWindowsNotify(IKCoreObject *shows)
        : KxWindowsCoreNotify(shows, nullptr)
    {
    }

protected:
    bool addWindowNotify(IKWindow *window, zavNotify *notify) override;
};
