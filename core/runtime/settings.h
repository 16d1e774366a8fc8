#pragma once
// The one store of settings: registry-like keys, kept in the user's settings file and never case-sensitive.
#include "core/base/strings.h"
#include "core/base/unknown.h"

#include <QVariant>

/// The keys that callers start from.
enum RegistryRoot : int {
    RootUnknown = 0,
    RootProduct = 1, ///< facts of this installation, read-only: product.ini
    RootSuite = 2,
    RootCommon = 3,
    RootWriter = 4,
    RootVyn = 5, ///< this program
    RootSheets = 6,
    RootPdf = 7,
    RootOfd = 8,
    RootUserAbsolute = 11, ///< the subkey is a whole key of the user
    RootMachineAbsolute = 12, ///< the same for all users, read-only
    RootMacroSecurity = 29, ///< to 36: by version
    RootNone = 41, ///< reads give the default, writes do nothing
};

/// S_OK only when the value was read, else the default (which may be null) is answered. The caller frees the text.
HRESULT _zav_RegQueryValue(int root, const WCHAR *subkey, const WCHAR *name, BSTR *out, const WCHAR *missing = nullptr);
int _zav_RegQueryValueI(int root, const WCHAR *subkey, const WCHAR *name, int missing, HRESULT *result = nullptr);
HRESULT _zav_RegSetValue(int root, const WCHAR *subkey, const WCHAR *name, const WCHAR *text);
HRESULT _zav_RegSetValueI(int root, const WCHAR *subkey, const WCHAR *name, int value);
/// Administrators decided it: setting gives E_ACCESSDENIED.
bool _zav_RegIsFixed(int root, const WCHAR *subkey, const WCHAR *name);

using RegistryKey = ZVALUE; ///< 0: none

/// The keys below one root. Indexes count from 0 and end with E_FAIL.
struct IKRegistry : IUnknown {
    virtual RegistryKey RootKey() = 0;
    virtual HRESULT OpenKey(RegistryKey parent, const WCHAR *name, RegistryKey *key) = 0; ///< E_FAIL when there is none
    virtual HRESULT CreateKey(RegistryKey parent, const WCHAR *name, RegistryKey *key) = 0;
    virtual HRESULT CloseKey(RegistryKey key) = 0;
    virtual HRESULT DeleteSubkey(RegistryKey key, const WCHAR *name) = 0; ///< with all below it
    virtual BSTR EnumSubkey(RegistryKey key, int index, HRESULT *result) = 0;
    virtual int GetValueCount(RegistryKey key) = 0;
    virtual BSTR EnumValue(RegistryKey key, int index, HRESULT *result) = 0;
    virtual HRESULT DeleteValue(RegistryKey key, const WCHAR *name) = 0;
    virtual BSTR GetText(RegistryKey key, const WCHAR *name, HRESULT *result) = 0;
    virtual HRESULT SetText(RegistryKey key, const WCHAR *name, const WCHAR *text) = 0;
    virtual int GetInteger(RegistryKey key, const WCHAR *name, int missing, HRESULT *result) = 0;
    virtual HRESULT SetInteger(RegistryKey key, const WCHAR *name, int value) = 0;
};
Z_NAMED_IID(IKRegistry)
HRESULT _zav_CreateRegistry(int root, IKRegistry **out);

/// A text of the product's defaults file.
BSTR _zav_Get_NormalOEMValue(const WCHAR *section, const WCHAR *key);

/// A window on the store with groups and values; safe on any thread as long as each has its own.
class KSettingsView {
public:
    explicit KSettingsView(QString root) : m_group(std::move(root)) { }

    void beginGroup(const QString &name);
    void endGroup();
    QVariant value(const QString &name, const QVariant &missing = {}) const;
    void setValue(const QString &name, const QVariant &value);
    bool contains(const QString &name) const;
    void remove(const QString &name); ///< a value or a group with all in it

private:
    QString path(const QString &name) const;

    QString m_group;
    QStringList m_outer;
};

/// Scope 0: the user's.
struct KCommonSettings : KSettingsView {
    explicit KCommonSettings(int scope = 0);
};
struct KxSettings : KSettingsView { ///< of this program
    KxSettings();
};
struct KPluginsSettings : KSettingsView {
    explicit KPluginsSettings(int scope = 0);
};

namespace zrt {
using KUWPCommonSettings = KCommonSettings;

namespace settings {
    /// Writes what is still in memory. Happens by itself, at the latest when the program ends.
    void flush();
    /// For tests: another file, empty at first. An empty path leads back to the user's own.
    void useFile(const QString &path, const QString &house = {}); ///< for tests, see KSettingsStore
}
}
