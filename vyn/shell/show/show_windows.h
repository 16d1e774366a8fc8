#pragma once
#include "core/base/notify_sink.h"

/// Gives every show that starts its widget.
class KxSlideShowWindowsCoreNotify : public KxWindowsCoreNotify {
public:
    explicit KxSlideShowWindowsCoreNotify(IKCoreObject *shows)
        : KxWindowsCoreNotify(shows, nullptr)
    {
    }

protected:
    bool addWindowNotify(IKWindow *window, zavNotify *notify) override;
};
