/*
 * Offers the layout catalogue to scripts as a collection, together with the names of the animation
 * schemes. Layouts finds an entry by place or by id and wraps it in a new Layout, which reads
 * straight from the catalogue. Scripts count layouts and placeholders from 1, and the lookups take
 * 1 off before they touch the vectors. The collection has to go through _Create before it gives
 * out items, because they take their application from it.
 */
#include "vyn/automation/services/layout_list.h"

#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/model/layouts/layout_catalogue.h"

namespace {

// Both types are deduced and have to agree, which is why sizes are cast to int32_t before they are
// passed in.
template <class T> HRESULT answer(T *result, const T &value)
{
    if (!result)
        return E_INVALIDARG;
    *result = value;
    return S_OK;
}

HRESULT answerText(BSTR *result, const QString &value)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(value);
    return S_OK;
}

// Keeps a bare pointer to its catalogue entry. Call init before anything else, and don't let the
// object outlive the entry.
class Layout : public KCoreObject<vynoldapi::CatalogueLayout> {
    Z_MAP_BEGIN(Layout)
    Z_ITEM(vynoldapi::CatalogueLayout)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const ::CatalogueLayout *layout)
    {
        m_layout = layout;
        _Create(parent->GetApplication(), parent);
    }
    HRESULT get_Id(int32_t *result) override { return answer(result, m_layout->id); }
    HRESULT get_Name(BSTR *result) override { return answerText(result, m_layout->name.text()); }
    HRESULT get_Group(BSTR *result) override { return answerText(result, layoutGroupName(m_layout->group)); }
    HRESULT get_PlaceholderCount(int32_t *result) override { return answer(result, int32_t(m_layout->placeholders.size())); }
    HRESULT PlaceholderType(int32_t index, int32_t *result) override
    {
        const CataloguePlaceholder *own = at(index);
        return own ? answer(result, own->type) : DISP_E_BADINDEX;
    }
    HRESULT PlaceholderPlace(int32_t index, VARIANT *result) override
    {
        const CataloguePlaceholder *own = at(index);
        if (!result || !own)
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        const int32_t sides[] = { own->place.left(), own->place.top(), own->place.width(), own->place.height() };
        // Whatever the VARIANT held is overwritten without being cleared, so it should come in
        // empty. The array goes to the caller, who has to destroy it.
        result->vt = VT_ARRAY | VT_I4;
        result->parray = SafeArrayCreateVector(VT_I4, 0, uint32_t(std::size(sides)));
        // The counter doubles as the array index, which SafeArrayPutElement wants by address.
        // Places 0 to 3 are left, top, width and height.
        for (int32_t i = 0; i < int32_t(std::size(sides)); ++i)
            SafeArrayPutElement(result->parray, &i, &sides[i]);
        return S_OK;
    }

private:
    const CataloguePlaceholder *at(int32_t index) const
    {
        return index >= 1 && index <= int32_t(m_layout->placeholders.size()) ? &m_layout->placeholders[size_t(index - 1)] : nullptr;
    }

    const ::CatalogueLayout *m_layout = nullptr;
};

class Layouts : public KMadeItems<vynoldapi::LayoutCatalogue> {
    Z_MAP_BEGIN(Layouts)
    Z_ITEM(vynoldapi::LayoutCatalogue)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Count(int32_t *result) override { return answer(result, int32_t(layoutCatalogue().size())); }
    HRESULT Item(int32_t index, vynoldapi::CatalogueLayout **result) override
    {
        return give(index >= 1 && index <= int32_t(layoutCatalogue().size()) ? &layoutCatalogue()[size_t(index - 1)] : nullptr, result);
    }
    HRESULT Find(int32_t id, vynoldapi::CatalogueLayout **result) override { return give(findCatalogueLayout(id), result); }
    HRESULT AnimationSchemeName(int32_t scheme, BSTR *result) override
    {
        // Both ends are valid, so there is one name more than AnimationSchemeCount.
        return scheme < 0 || scheme > AnimationSchemeCount ? DISP_E_BADINDEX : answerText(result, animationSchemeName(scheme));
    }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        vynoldapi::CatalogueLayout *layout = nullptr;
        // The index comes in from 0 and Item counts from 1, so 0 asks for Item(1). As layout
        // starts as null, a failed Item leaves null in out.
        const HRESULT hr = Item(index + 1, &layout);
        *out = layout;
        return hr;
    }

private:
    HRESULT give(const ::CatalogueLayout *layout, vynoldapi::CatalogueLayout **result)
    {
        // Null results are reported first; a null layout stands for a bad index or an unknown id.
        if (!result || !layout)
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        auto *object = zbase::KComObject<Layout>::create();
        object->init(this, layout);
        *result = object;
        return S_OK;
    }
};

}

IKCoreObject *createLayoutCatalogue(IKCoreObject *parent)
{
    auto *layouts = zbase::KComObject<Layouts>::create();
    layouts->_Create(parent->GetApplication(), parent);
    return layouts;
}
