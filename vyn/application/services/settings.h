/*
 * Declares settings that hold a number or a text for each id and go to and from a store. The
 * public calls for loading and saving all end in one private load and one private save. Two flags
 * make the difference: whether values that the store lacks get marked as modified, and whether
 * saving takes all values or the modified ones.
 */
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
    HRESULT LoadFromStore(ISettingsStore *store, const WCHAR *section) override { return load(store, section, true); }
    HRESULT SaveModified(ISettingsStore *store, const WCHAR *section) override { return save(store, section, false); }
    HRESULT SaveAll(ISettingsStore *store, const WCHAR *section) override { return save(store, section, true); }
    HRESULT LoadFromRegistry(int root, const WCHAR *subkey) override;
    HRESULT SaveToRegistry(int root, const WCHAR *subkey) override;
    HRESULT ResetAll() override;

private:
    struct Value {
        int number = 0;
        QString text;
        bool modified = false; ///< since it was loaded
    };
    static const QVector<Value> &defaults();
    HRESULT load(ISettingsStore *store, const WCHAR *section, bool marksMissing);
    HRESULT save(ISettingsStore *store, const WCHAR *section, bool all);

    QVector<Value> m_values; ///< by place
    // A plain pointer that holds no reference: replace it with SetNotifyReceiver before its object
    // goes away.
    IKSettingNotifyReceiver *m_receiver = nullptr;
};
