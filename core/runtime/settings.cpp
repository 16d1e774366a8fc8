/*
 * Maps registry-style addresses, a root number plus a subkey, onto groups in one of two settings
 * stores. placeOf picks the store and the group, read and write carry the value across, and the
 * answer helpers turn what was found into a BSTR or an int with an HRESULT. A Registry object is
 * bound to one root and hands out handles to groups below it. The views at the end skip this
 * addressing and work on the user's store with slash-separated names. Nothing is cached here, so a
 * change made through one way in is seen at once through the others.
 */
#include "core/runtime/settings.h"
#include "core/base/com_object.h"
#include "core/runtime/dirs.h"
#include "core/runtime/settings_store.h"

#include <memory>

namespace {

/// Where a key lies: which store, which group.
struct Place {
    enum Kind { Nowhere, User, Machine } kind = Nowhere;
    QString group;
};

QString withSlashes(const WCHAR *key)
{
    // The store splits groups at "/" only; a backslash left in would become part of a group's
    // name.
    return toQString(key).replace(QLatin1Char('\\'), QLatin1Char('/'));
}

/// Keys of our own suite and foreign ones share the file.
QString absoluteGroup(QString key)
{
    // With this prefix "Software\Talvane\Office\6.0\Common" ends up as "6.0/Common", the same
    // group that RootCommon reaches, while "Software\Other" becomes "Foreign/Software/Other".
    const QString own = QStringLiteral("software/talvane/office/");
    if (key.startsWith(own, Qt::CaseInsensitive))
        return key.mid(own.size());
    return QStringLiteral("Foreign/") + key;
}

Place placeOf(int root, const WCHAR *subkey)
{
    // Each root in this table belongs to the user's store. RootVyn with "View\Zoom" gives the
    // group "6.0/vyn/View/Zoom"; an empty subkey leaves a slash at the end, which the store drops.
    static const struct {
        int root;
        const char *group;
    } roots[] = {
        { RootSuite, "6.0/" },
        { RootCommon, "6.0/Common/" },
        { RootWriter, "6.0/qiv/" },
        { RootVyn, "6.0/vyn/" },
        { RootSheets, "6.0/sq/" },
        { RootPdf, "6.0/pdf/" },
        { RootOfd, "6.0/ofd/" },
        { 29, "MacroHost/11.0/" }, { 30, "MacroHost/12.0/" }, { 31, "MacroHost/14.0/" }, { 32, "MacroHost/16.0/" },
        { 33, "MacroHostB/11.0/" }, { 34, "MacroHostB/12.0/" }, { 35, "MacroHostB/14.0/" }, { 36, "MacroHostB/16.0/" },
    };
    const QString key = withSlashes(subkey);
    for (const auto &known : roots) {
        if (known.root == root)
            return { Place::User, QLatin1String(known.group) + key };
    }
    switch (root) {
    case RootProduct: return { Place::Machine, QLatin1String("Product/") + key };
    case RootUserAbsolute: return { Place::User, absoluteGroup(key) };
    case RootMachineAbsolute: return { Place::Machine, absoluteGroup(key) };
    // RootNone and unknown numbers end here as Nowhere, so reads find nothing and writes are
    // swallowed.
    default: return {};
    }
}

// Nowhere would get the user's store too, so callers must rule it out first.
KSettingsStore &storeOf(const Place &place)
{
    return place.kind == Place::Machine ? KSettingsStore::machine() : KSettingsStore::user();
}

QVariant read(const Place &place, const WCHAR *name)
{
    return place.kind == Place::Nowhere ? QVariant() : storeOf(place).value(place.group, toQString(name));
}

HRESULT write(const Place &place, const WCHAR *name, const QVariant &value)
{
    // Success on purpose: callers with RootNone needn't treat their writes as failed.
    if (place.kind == Place::Nowhere)
        return S_OK;
    // The store refuses a value only when it is fixed or the whole store is read-only, hence the
    // one error code.
    return storeOf(place).setValue(place.group, toQString(name), value) ? S_OK : E_ACCESSDENIED;
}

// Null together with E_FAIL means missing; a value that is there but empty still gives S_OK.
BSTR answerText(const QVariant &value, HRESULT *result)
{
    if (result)
        *result = value.isValid() ? S_OK : E_FAIL;
    return value.isValid() ? bstrFrom(value.toString()) : nullptr;
}

/// Some values are written as text and read as numbers, or the other way round.
int answerInteger(const QVariant &value, int missing, HRESULT *result)
{
    // A bool has its own branch because its text, "true" or "false", doesn't parse as a number.
    // Everything else goes through text: " 42 " gives 42, "abc" gives the default and E_FAIL.
    // Parsing is done in 64 bits and then narrowed, so "4294967295" is accepted and comes out as
    // -1.
    bool good = value.isValid();
    const int number = !good ? 0
        : value.type() == QVariant::Bool ? value.toInt()
                                         : int(value.toString().trimmed().toLongLong(&good));
    if (result)
        *result = good ? S_OK : E_FAIL;
    return good ? number : missing;
}

// Keys below one root. A handle is the address of a heap string that holds the group's full path,
// so it means something only to the object that gave it out, and only until it is closed or the
// object dies.
class Registry : public zbase::KUnknown<IKRegistry> {
public:
    explicit Registry(const Place &root)
        : m_root(root)
    {
        m_keys.push_back(std::make_unique<QString>(root.group));
    }

    // With a root that leads nowhere this is 0, and groupOf rejects every handle, so the other
    // methods find no key.
    RegistryKey RootKey() override { return m_root.kind == Place::Nowhere ? 0 : handle(m_keys.front().get()); }

    HRESULT OpenKey(RegistryKey parent, const WCHAR *name, RegistryKey *key) override
    {
        return open(parent, name, key, false);
    }
    HRESULT CreateKey(RegistryKey parent, const WCHAR *name, RegistryKey *key) override
    {
        return open(parent, name, key, true);
    }
    // Closing the root or an unknown handle changes nothing and gives S_FALSE.
    HRESULT CloseKey(RegistryKey key) override
    {
        // The root stays open as long as the object.
        for (size_t i = 1; i < m_keys.size(); ++i) {
            if (handle(m_keys[i].get()) == key) {
                // Frees the string behind this handle; the others keep their addresses, since only
                // the pointers move up.
                m_keys.erase(m_keys.begin() + int(i));
                return S_OK;
            }
        }
        return S_FALSE;
    }
    HRESULT DeleteSubkey(RegistryKey key, const WCHAR *name) override
    {
        const QString *group = groupOf(key);
        // Handles already opened on the removed group stay in the list and keep their path until
        // they are closed.
        return group && store().removeGroup(*group + QLatin1Char('/') + withSlashes(name)) ? S_OK : E_FAIL;
    }
    BSTR EnumSubkey(RegistryKey key, int index, HRESULT *result) override
    {
        // The list is fetched anew on each call, so indexes follow the present state: after subkey
        // 0 is deleted, the former subkey 1 answers to index 0. Delete from the end, or collect
        // the names first.
        const QString *group = groupOf(key);
        return answerText(group ? at(store().subgroups(*group), index) : QVariant(), result);
    }
    int GetValueCount(RegistryKey key) override
    {
        const QString *group = groupOf(key);
        return group ? store().valueNames(*group).size() : 0;
    }
    BSTR EnumValue(RegistryKey key, int index, HRESULT *result) override
    {
        const QString *group = groupOf(key);
        return answerText(group ? at(store().valueNames(*group), index) : QVariant(), result);
    }
    HRESULT DeleteValue(RegistryKey key, const WCHAR *name) override
    {
        const QString *group = groupOf(key);
        // E_FAIL covers a closed key, a value that isn't there and one that is fixed.
        return group && store().removeValue(*group, toQString(name)) ? S_OK : E_FAIL;
    }
    BSTR GetText(RegistryKey key, const WCHAR *name, HRESULT *result) override { return answerText(value(key, name), result); }
    int GetInteger(RegistryKey key, const WCHAR *name, int missing, HRESULT *result) override
    {
        return answerInteger(value(key, name), missing, result);
    }
    HRESULT SetText(RegistryKey key, const WCHAR *name, const WCHAR *text) override { return set(key, name, toQString(text)); }
    HRESULT SetInteger(RegistryKey key, const WCHAR *name, int number) override { return set(key, name, number); }

private:
    static RegistryKey handle(const QString *group) { return reinterpret_cast<RegistryKey>(group); }
    static QVariant at(const QStringList &names, int index)
    {
        // An index outside the list gives an invalid value, which answerText turns into null and
        // E_FAIL; that is how an enumeration ends.
        return index >= 0 && index < names.size() ? QVariant(names[index]) : QVariant();
    }
    KSettingsStore &store() const { return storeOf(m_root); }

    /// A key that was closed, or never opened, is none.
    const QString *groupOf(RegistryKey key) const
    {
        // Compares addresses and never follows the handle, so a wrong one can't make this read
        // foreign memory. 0 matches nothing, because no string lies at null.
        for (const auto &group : m_keys) {
            if (handle(group.get()) == key && m_root.kind != Place::Nowhere)
                return group.get();
        }
        return nullptr;
    }
    QVariant value(RegistryKey key, const WCHAR *name) const
    {
        const QString *group = groupOf(key);
        return group ? store().value(*group, toQString(name)) : QVariant();
    }
    HRESULT set(RegistryKey key, const WCHAR *name, const QVariant &value)
    {
        const QString *group = groupOf(key);
        if (!group)
            return E_INVALIDARG;
        return store().setValue(*group, toQString(name), value) ? S_OK : E_ACCESSDENIED;
    }
    // Shared by OpenKey and CreateKey. The caller's key is zeroed before anything can fail, so a
    // failure leaves 0 there. Opening the same path twice gives two handles, each to be closed on
    // its own.
    HRESULT open(RegistryKey parent, const WCHAR *name, RegistryKey *key, bool create)
    {
        if (!key)
            return E_INVALIDARG;
        *key = 0;
        const QString *group = groupOf(parent);
        if (!group)
            return E_FAIL;
        auto path = std::make_unique<QString>(*group + QLatin1Char('/') + withSlashes(name));
        if (create)
            store().createGroup(*path);
        else if (!store().hasGroup(*path))
            return E_FAIL;
        *key = handle(path.get());
        // Moves the pointer, not the string, so the handle taken just before stays valid.
        m_keys.push_back(std::move(path));
        return S_OK;
    }

    Place m_root;
    // The first entry is the root's own group, put there by the constructor and never removed. The
    // strings sit behind pointers because their addresses are the handles and must survive growth
    // of the vector.
    std::vector<std::unique_ptr<QString>> m_keys;
};

}

HRESULT _zav_RegQueryValue(int root, const WCHAR *subkey, const WCHAR *name, BSTR *out, const WCHAR *missing)
{
    if (!out)
        return E_INVALIDARG;
    HRESULT result = S_OK;
    *out = answerText(read(placeOf(root, subkey), name), &result);
    // answerText gave null in this case, so overwriting it leaks nothing.
    if (FAILED(result))
        *out = SysAllocString(missing);
    return result;
}

int _zav_RegQueryValueI(int root, const WCHAR *subkey, const WCHAR *name, int missing, HRESULT *result)
{
    return answerInteger(read(placeOf(root, subkey), name), missing, result);
}

HRESULT _zav_RegSetValue(int root, const WCHAR *subkey, const WCHAR *name, const WCHAR *text)
{
    return write(placeOf(root, subkey), name, toQString(text));
}

HRESULT _zav_RegSetValueI(int root, const WCHAR *subkey, const WCHAR *name, int value)
{
    return write(placeOf(root, subkey), name, value);
}

bool _zav_RegIsFixed(int root, const WCHAR *subkey, const WCHAR *name)
{
    const Place place = placeOf(root, subkey);
    // Nowhere counts as not fixed, in line with write, which reports success there. The machine's
    // store is read-only and so always counts as fixed.
    return place.kind != Place::Nowhere && storeOf(place).isFixed(place.group, toQString(name));
}

HRESULT _zav_CreateRegistry(int root, IKRegistry **out)
{
    // An unknown root still gives an object, but its root key is 0 and opening anything in it
    // fails.
    if (!out)
        return E_INVALIDARG;
    *out = new Registry(placeOf(root, u""));
    return S_OK;
}

BSTR _zav_Get_NormalOEMValue(const WCHAR *section, const WCHAR *key)
{
    // A missing entry can't be told from an empty one here, unlike with _zav_RegQueryValue.
    return bstrFrom(KSettingsStore::machine().value(QLatin1String("OEM/") + toQString(section), toQString(key)).toString());
}

// ---- Views ----

KCommonSettings::KCommonSettings(int)
    : KSettingsView(QStringLiteral("6.0/Common"))
{
}

// The same group as RootVyn, so values written here can be read by the registry functions and the
// other way round.
KxSettings::KxSettings()
    : KSettingsView(QStringLiteral("6.0/vyn"))
{
}

// The scope is ignored, as in KCommonSettings; both work on the user's store.
KPluginsSettings::KPluginsSettings(int)
    : KSettingsView(QStringLiteral("6.0/plugins"))
{
}

void KSettingsView::beginGroup(const QString &name)
{
    // Saves the whole path rather than the added part, so endGroup is right even for a name like
    // "a/b". An empty name keeps the group but needs its endGroup too.
    m_outer.append(m_group);
    m_group = path(name);
}

void KSettingsView::endGroup()
{
    // One endGroup too many does nothing, and the view stays at its root.
    if (!m_outer.isEmpty())
        m_group = m_outer.takeLast();
}

QString KSettingsView::path(const QString &name) const
{
    return name.isEmpty() ? m_group : m_group + QLatin1Char('/') + name;
}

/// A name with slashes leads through groups, as in the toolkit's own settings.
static std::pair<QString, QString> splitName(const QString &path)
{
    // "6.0/vyn/View/Zoom" splits into "6.0/vyn/View" and "Zoom". Without a slash the position is
    // -1, and max keeps left from taking the negative length as "all of it".
    const int at = path.lastIndexOf(QLatin1Char('/'));
    return { path.left(std::max(at, 0)), path.mid(at + 1) };
}

QVariant KSettingsView::value(const QString &name, const QVariant &missing) const
{
    const auto place = splitName(path(name));
    const QVariant found = KSettingsStore::user().value(place.first, place.second);
    // The caller's default counts only when neither the user nor the house has a value.
    return found.isValid() ? found : missing;
}

void KSettingsView::setValue(const QString &name, const QVariant &value)
{
    const auto place = splitName(path(name));
    // The result is dropped: setting a fixed value changes nothing, and the caller isn't told.
    KSettingsStore::user().setValue(place.first, place.second, value);
}

bool KSettingsView::contains(const QString &name) const
{
    // True as well for values that only the house's files provide.
    return value(name).isValid();
}

void KSettingsView::remove(const QString &name)
{
    // The name may stand for a value, a group or both, so both are tried. An empty name means the
    // current group with all in it.
    const auto place = splitName(path(name));
    KSettingsStore::user().removeValue(place.first, place.second);
    KSettingsStore::user().removeGroup(path(name));
}

void zrt::settings::flush()
{
    // Only the user's store can have unwritten changes; the machine's is read-only.
    KSettingsStore::user().flush();
}

void zrt::settings::useFile(const QString &path, const QString &house)
{
    KSettingsStore::user().useFile(path, house);
}
