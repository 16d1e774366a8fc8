#pragma once
#include "vyn/api/interfaces/settings.h"

#include <QVector>

/// The program's settings in memory. Copies share their values until one changes.
class ZavSettings : public IKSettings {
    Z_MAP_BEGIN(ZavSettings)
    Z_ITEM(IKSettings)
    Z_MAP_END
public:
    ZavSettings();
    virtual ~ZavSettings() = default;

    ZVALUE GetValue(uint32_t id) override;
    HRESULT SetValue(uint32_t id, ZVALUE value) override;
    HRESULT Clone(IKSettings **out, int quiet) override;
    HRESULT ShareValues(IKSettings *other) override;
    HRESULT SetNotifyReceiver(IKSettingNotifyReceiver *receiver, IKSettingNotifyReceiver **out) override;
    HRESULT LoadFromRegistry(int root, const WCHAR *subkey) override;
    HRESULT SaveModified(int root, const WCHAR *subkey) override;
    HRESULT SaveAll(int root, const WCHAR *subkey) override;
    HRESULT ResetAll() override;

private:
    struct Value {
        int number = 0;
        QString text;
        bool modified = false; ///< since it was loaded
    };
    static const QVector<Value> &defaults();
    HRESULT save(int root, const WCHAR *subkey, bool all);

    QVector<Value> m_values; ///< by place
    IKSettingNotifyReceiver *m_receiver = nullptr;
};
