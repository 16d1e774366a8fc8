/*
 * Keeps the program's settings in a vector whose index is the low 16 bits of a setting's id, and
 * describes them in a table that is built once from a macro list. Reading, writing, loading and
 * saving find the table entry first and then the value at the same place, so table, defaults and
 * values must keep the same length and order. Loading and saving speak to a store interface, for
 * which the registry gets an adapter here. The modified mark ties them together: a change sets it,
 * and a save that succeeds takes it away.
 */
#include "vyn/application/services/settings.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"

namespace {

// A place that no setting uses holds a zeroed Entry. Its null name is how load and save tell it
// from a real one.
struct Entry {
    uint32_t id;
    const WCHAR *name;
    uint32_t flags;
    int preset;

    bool isText() const { return id >= Setting::FirstText; }
};

const std::vector<Entry> &appSettingsTable()
{
    using namespace Setting;
// The identifier becomes the text under which stores keep the value, so a renamed setting no
// longer finds what was saved before.
#define NUMBER(place, name, flags, preset) { Setting::name, u"" #name, uint32_t(flags), preset },
#define TEXT(place, name, flags) { Setting::name, u"" #name, uint32_t(flags), 0 },
    static constexpr Entry table[] = {
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/settings.inc"
    };
#undef NUMBER
#undef TEXT
    // Some places are free, so each entry stands at its own.
    static const std::vector<Entry> byPlace = [] {
        std::vector<Entry> all;
        for (const Entry &entry : table) {
            const size_t place = entry.id & 0xFFFF;
            // An id that ends in 0x0005 needs six places. The max keeps a smaller id that comes
            // later from cutting the vector short.
            all.resize(std::max(all.size(), place + 1));
            all[place] = entry;
        }
        return all;
    }();
    return byPlace;
}

/// Null for ids of other programs.
const Entry *entryOf(uint32_t id)
{
    const uint32_t place = id & 0xFFFF;
    const Entry *entry = place < appSettingsTable().size() ? &appSettingsTable()[place] : nullptr;
    // The whole id has to match, as two ids with different high halves can share a place. Id 0 is
    // refused by itself, since it would equal the zeroed id of a free place.
    return entry && entry->id == id && id ? entry : nullptr;
}

}

const QVector<ZavSettings::Value> &ZavSettings::defaults()
{
    static const QVector<Value> values = [] {
        QVector<Value> all;
        for (const Entry &entry : appSettingsTable()) {
            // Free places get a value as well, or the indexes would shift against the table.
            all.append(Value());
            all.last().number = entry.preset;
        }
        const auto set = [&all](Setting::Id id, int value) { all[int(id & 0xFFFF)].number = value; };
        // What the edition decides.
        const auto oem = [](const WCHAR *key, int missing) {
            zbase::tv_bstr text;
            text.attach(_zav_Get_NormalOEMValue(u"Support", key));
            // Text that is no number counts as 0, not as missing.
            return text.empty() ? missing : text.toQString().toInt();
        };
        set(Setting::ShowWindowInTaskbar, oem(u"IsShowWindowsInTaskbar", 0));
        set(Setting::OfdEmbedFont, oem(u"OfdEmbedFont", 1));
        set(Setting::AutoSave, zrt::auth::getIntInfo(QStringLiteral("Support/BackupMode")) == 1);
        set(Setting::ShowPlainWatermarkWhenPrint,
            zrt::configs::getBool(QStringLiteral("Support/ShowPlainWatermarkWhenPrint")));
        set(Setting::HighQualityPrinting, !zrt::product::isSupported(QStringLiteral("LowQualityPrinting")));
        return all;
    }();
    return values;
}

ZavSettings::ZavSettings()
    : m_values(defaults())
{
}

ZVALUE ZavSettings::GetValue(uint32_t id)
{
    const Entry *entry = entryOf(id);
    if (!entry)
        return 0;
    const Value &value = m_values.at(int(id & 0xFFFF));
    // A text travels as a pointer inside the ZVALUE, so the caller must know from the id which of
    // the two comes back.
    return entry->isText() ? reinterpret_cast<ZVALUE>(wstr(value.text)) : value.number;
}

HRESULT ZavSettings::SetValue(uint32_t id, ZVALUE value)
{
    const Entry *entry = entryOf(id);
    if (!entry)
        return E_INVALIDARG;
    const Value &old = m_values.at(int(id & 0xFFFF));
    // Just the member that fits the entry gets filled below. The other one stays 0 or empty, as it
    // is in the old value, so comparing both is right for numbers and texts.
    Value changed;
    changed.modified = true;
    if (entry->isText())
        changed.text = toQString(reinterpret_cast<const WCHAR *>(value));
    else
        changed.number = int(value);
    if (old.number == changed.number && old.text == changed.text)
        return S_OK;
    m_values[int(id & 0xFFFF)] = changed;
    // The receiver gets the id alone. The new value is already in place, so GetValue gives it from
    // within the call.
    if (m_receiver && !(entry->flags & Setting::Silent))
        m_receiver->OnSettingChanged(id);
    return S_OK;
}

HRESULT ZavSettings::Clone(IKSettings **out, int quiet)
{
    if (!out)
        return E_INVALIDARG;
    auto *copy = zbase::KComObject<ZavSettings>::create();
    // The modified marks come along, so SaveModified on the copy writes the same changes.
    copy->m_values = m_values;
    if (!quiet)
        copy->m_receiver = m_receiver;
    *out = copy;
    return S_OK;
}

// Takes over values and marks without telling the receiver. Null or another implementation of the
// interface gives E_INVALIDARG.
HRESULT ZavSettings::ShareValues(IKSettings *other)
{
    auto *settings = dynamic_cast<ZavSettings *>(other);
    if (!settings)
        return E_INVALIDARG;
    m_values = settings->m_values;
    return S_OK;
}

HRESULT ZavSettings::SetNotifyReceiver(IKSettingNotifyReceiver *receiver, IKSettingNotifyReceiver **out)
{
    if (out)
        *out = m_receiver;
    m_receiver = receiver;
    return S_OK;
}

// ---- Stores ----

namespace {

struct RegistryStore final : ISettingsStore {
    explicit RegistryStore(int root)
        : root(root)
    {
    }
    bool GetText(const WCHAR *subkey, const WCHAR *name, QString *text) override
    {
        zbase::tv_bstr found;
        const HRESULT hr = _zav_RegQueryValue(root, subkey, name, found.put());
        *text = found.toQString();
        return hr == S_OK;
    }
    HRESULT SetText(const WCHAR *subkey, const WCHAR *name, const QString &text) override
    {
        // S_FALSE makes save read the fixed value back in place of the one it wanted to write.
        if (_zav_RegIsFixed(root, subkey, name))
            return S_FALSE;
        return _zav_RegSetValue(root, subkey, name, wstr(text));
    }
    const int root;
};

/// False when the store has none.
bool take(ISettingsStore *store, const WCHAR *section, const Entry &entry, int *number, QString *text)
{
    QString found;
    // When nothing is found, number and text keep what they had.
    const bool isThere = store->GetText(section, entry.name, &found);
    if (isThere && entry.isText())
        *text = found;
    else if (isThere)
        *number = found.toInt();
    return isThere;
}

}

HRESULT ZavSettings::load(ISettingsStore *store, const WCHAR *section, bool marksMissing)
{
    for (size_t place = 0; place < appSettingsTable().size(); ++place) {
        const Entry &entry = appSettingsTable()[place];
        if (!entry.name || !(entry.flags & Setting::Kept))
            continue;
        Value &value = m_values[int(place)];
        // take has to stand left of the &&, or nothing would be read when marksMissing is false.
        // With it true, a value that the store lacks counts as modified, and the next SaveModified
        // writes it.
        value.modified = !take(store, section, entry, &value.number, &value.text) && marksMissing;
    }
    return S_OK;
}

HRESULT ZavSettings::save(ISettingsStore *store, const WCHAR *section, bool all)
{
    HRESULT result = S_OK;
    for (size_t place = 0; place < appSettingsTable().size() && SUCCEEDED(result); ++place) {
        const Entry &entry = appSettingsTable()[place];
        Value &value = m_values[int(place)];
        if (!entry.name || !(entry.flags & Setting::Kept) || !(all || value.modified))
            continue;
        result = store->SetText(section, entry.name, entry.isText() ? value.text : QString::number(value.number));
        if (result == S_FALSE) // fixed: it is what it was
            take(store, section, entry, &value.number, &value.text);
        // A failure ends the loop. The value that failed is marked, and those behind it keep their
        // marks, so a later save tries them again.
        value.modified = FAILED(result);
    }
    return result;
}

HRESULT ZavSettings::LoadFromRegistry(int root, const WCHAR *subkey)
{
    RegistryStore store(root);
    return load(&store, subkey, false);
}

HRESULT ZavSettings::SaveToRegistry(int root, const WCHAR *subkey)
{
    RegistryStore store(root);
    return save(&store, subkey, false);
}

HRESULT ZavSettings::ResetAll()
{
    QVector<Value> values = defaults();
    // Values that already were at their default are marked too, because the store may still hold
    // something else.
    for (Value &value : values)
        value.modified = true;
    m_values = values;
    return S_OK;
}
