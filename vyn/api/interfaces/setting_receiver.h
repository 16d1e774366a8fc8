#pragma once
// Apart from the list of settings, which grows: the application is one.
#include <cstdint>

/// Not counted: unset it before it dies.
struct IKSettingNotifyReceiver {
    virtual void OnSettingChanged(uint32_t id) = 0;

protected:
    ~IKSettingNotifyReceiver() = default;
};
