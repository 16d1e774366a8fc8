/*
 * Keeps the two line-breaking rules of a document's equations as integer properties of one atom.
 * The public getters and setters all pass through one private pair, which checks the argument
 * before the property is read or written.
 */
#include "core/maths/math_settings.h"

#include "core/store/atom.h"

namespace {

// Entries stand in the same order as Property, whose values 0 and 1 select them; keep both in
// step.
constexpr KPropertyEntry kEntries[] = { { 0xE0000000, IKOMathSettings::BeforeOperator }, { 0xE0000001, 0 } };
constexpr KPropertySchema kSchema = makeSchema(kEntries);

class KOMathSettings : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKOMathSettings {
    Z_MAP_BEGIN(KOMathSettings)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKOMathSettings)
    Z_MAP_END
public:
    KOMathSettings()
        : KDTDAtom(kSchema)
    {
    }
    HRESULT GetBreakBin(int *rule) override { return get(BreakBin, rule); }
    HRESULT SetBreakBin(int rule) override { return set(BreakBin, rule); }
    HRESULT GetBreakSub(int *rule) override { return get(BreakSub, rule); }
    HRESULT SetBreakSub(int rule) override { return set(BreakSub, rule); }

private:
    enum Property { BreakBin, BreakSub };
    HRESULT get(Property property, int *rule) const
    {
        if (!rule)
            return E_INVALIDARG;
        *rule = intProperty(property);
        return S_OK;
    }
    // A rule outside 0 to 2, such as 3, is refused and the stored value stays.
    HRESULT set(Property property, int rule) { return rule < 0 || rule > 2 ? E_INVALIDARG : setIntProperty(property, rule); }
};

}

HRESULT createMathSettings(IKDataLayer *layer, IKOMathSettings **out)
{
    KOMathSettings *made = nullptr;
    // A null out fails before any atom is made; on failure *out is left untouched.
    const HRESULT hr = out ? zav::createAtom(layer, &made) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *out = made;
    return hr;
}
