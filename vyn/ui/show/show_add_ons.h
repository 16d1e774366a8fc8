#pragma once
#include "core/base/notify_sink.h"

/// Answers who asks for a recorder of the screen or for live comments: those are add-ons, offered while they are installed.
class KxVynShowAddOnCtrl : public KCoreNotifyBase {
public:
    explicit KxVynShowAddOnCtrl(IKCoreObject *application);

protected:
    bool coreNotify(zavNotify *notify) override;
};
