#pragma once
// Small objects that carry parameters: a bundle of interfaces, lists and maps of texts.
#include "core/base/com_object.h"
#include "core/base/strings.h"

#include <utility>
#include <vector>

/// Interfaces by id, handed to a dialog as one object. QueryInterface reaches all of them.
struct IInterfacePackage : IUnknown {
    /// An id that is there already keeps its first interface.
    virtual HRESULT add(const GUID &id, IUnknown *object) = 0;
    virtual HRESULT remove(const GUID &id) = 0;
    virtual HRESULT query(const GUID &id, void **out) = 0;
    virtual int32_t count() = 0;
};
Z_IID(IInterfacePackage, "7A093044-063E-4FF3-9B81-BD93EA90F3E3")

struct KInterfacePackage {
    static HRESULT create(IInterfacePackage **out);
};

/// An ordered list of texts. Texts come as new BSTRs that the caller frees.
struct IROStrings : IUnknown {
    virtual HRESULT GetCount(int32_t *count) = 0;
    virtual HRESULT GetItem(int32_t index, BSTR *text) = 0; ///< IndexPastEnd when there is none
};
Z_IID(IROStrings, "8C70E764-B4C4-4530-881F-28442CCF473A")

/// Named texts in the order of their making; a name may occur twice, and the first one is found.
struct IROStringsMap : IROStrings {
    virtual HRESULT GetWholeText(BSTR *text) = 0; ///< "name=value\r\n" for each
    virtual HRESULT GetName(int32_t index, BSTR *name) = 0;
    virtual HRESULT GetValue(int32_t index, BSTR *value) = 0;
    virtual HRESULT GetValueByName(const WCHAR *name, BSTR *value) = 0; ///< E_FAIL when there is none
    virtual int32_t IndexOf(const WCHAR *name) = 0; ///< -1 when there is none
};
Z_IID(IROStringsMap, "CFFAB09E-5D17-4ECE-B041-F82FC526B4D9")

/// Not counted: its maker owns it, mostly as a static.
class KROStringsImpl : public zbase::KNonAddRefReleaseUnknown<IROStrings> {
public:
    void addString(const WCHAR *text) { m_strings.push_back(toQString(text)); }
    void addString(const QString &text) { m_strings.push_back(text); }
    void clear() { m_strings.clear(); }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    HRESULT GetCount(int32_t *count) override;
    HRESULT GetItem(int32_t index, BSTR *text) override;

private:
    std::vector<QString> m_strings;
};

/// Lives on the stack of the caller that asks for a dialog.
class KROStringsMapImpl : public zbase::KNonAddRefReleaseUnknown<IROStringsMap> {
public:
    void addString(const QString &name, const QString &value) { m_pairs.emplace_back(name, value); }
    void addBool(const QString &name, bool flag);

    HRESULT QueryInterface(const GUID &id, void **out) override;
    HRESULT GetCount(int32_t *count) override;
    HRESULT GetItem(int32_t index, BSTR *text) override { return GetValue(index, text); }
    HRESULT GetWholeText(BSTR *text) override;
    HRESULT GetName(int32_t index, BSTR *name) override;
    HRESULT GetValue(int32_t index, BSTR *value) override;
    HRESULT GetValueByName(const WCHAR *name, BSTR *value) override;
    int32_t IndexOf(const WCHAR *name) override;

private:
    std::vector<std::pair<QString, QString>> m_pairs;
};

/// The value of a name in any such map, empty when there is none.
QString mapValue(IROStringsMap *map, const char16_t *name);
