#pragma once
// What the user sets for the whole program. Ask the application for IKSettings.
#include "core/base/strings.h"
#include "core/base/unknown.h"
#include "vyn/api/interfaces/setting_receiver.h"

/// The top four bits tell the kind of value, the low 16 its place.
namespace Setting {
constexpr uint32_t FirstNumber = 0xE0010000, FirstText = 0xF0010000;
enum Flag : uint32_t {
    Kept = 1, ///< between runs
    Silent = 2, ///< nobody hears of its change
};
enum Id : uint32_t {
#define NUMBER(place, name, ...) name = FirstNumber + place,
#define TEXT(place, name, ...) name = FirstText + place,
#include "vyn/api/interfaces/settings.inc"
#undef NUMBER
#undef TEXT
};
}

/// Where settings are kept as texts: the program's own store, or whatever a caller has.
struct ISettingsStore {
    virtual bool GetText(const WCHAR *section, const WCHAR *name, QString *text) = 0; ///< false when there is none
    virtual HRESULT SetText(const WCHAR *section, const WCHAR *name, const QString &text) = 0;

protected:
    ~ISettingsStore() = default;
};

struct IKSettings : IUnknown {
    /// A text is handed over as the address of its first character, valid until it changes.
    virtual ZVALUE GetValue(uint32_t id) = 0;
    virtual HRESULT SetValue(uint32_t id, ZVALUE value) = 0;
    /// With the same values, which part at the first change. The receiver comes along unless `quiet`.
    virtual HRESULT Clone(IKSettings **out, int quiet) = 0;
    /// Takes over all values of another object, without a word.
    virtual HRESULT ShareValues(IKSettings *other) = 0;
    /// The former receiver goes into out, which may be null.
    virtual HRESULT SetNotifyReceiver(IKSettingNotifyReceiver *receiver, IKSettingNotifyReceiver **out) = 0;

    /// What the store lacks counts as modified, so that it is written there.
    virtual HRESULT LoadFromStore(ISettingsStore *store, const WCHAR *section) = 0;
    virtual HRESULT SaveModified(ISettingsStore *store, const WCHAR *section) = 0;
    virtual HRESULT SaveAll(ISettingsStore *store, const WCHAR *section) = 0;
    // The program's own store, by root number and subkey. Only what changed is written there: other runs of the program may
    // have stored something meanwhile.
    virtual HRESULT LoadFromRegistry(int root, const WCHAR *subkey) = 0;
    virtual HRESULT SaveToRegistry(int root, const WCHAR *subkey) = 0;
    virtual HRESULT ResetAll() = 0;

    int number(Setting::Id id) { return int(GetValue(id)); }
    QString text(Setting::Id id) { return toQString(reinterpret_cast<const WCHAR *>(GetValue(id))); }
    HRESULT setText(Setting::Id id, const QString &text) { return SetValue(id, reinterpret_cast<ZVALUE>(wstr(text))); }
};
Z_IID(IKSettings, "7B1D3459-647C-4E31-B968-965975674158")
