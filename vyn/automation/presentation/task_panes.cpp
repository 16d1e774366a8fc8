/*
 * Wraps the core's task panes for scripts. A collection object looks up a core pane by number and
 * puts a new wrapper around it at each Item call, so two calls for one pane give two script
 * objects over the same core pane. The wrappers keep no state of their own beyond the pane they
 * forward to.
 */
#include "vyn/automation/presentation/task_panes.h"

#include "core/base/answer.h"
#include "vyn/api/interfaces/application.h"

using zbase::tv_stdptr;

namespace {

class KVTaskPane : public KCoreObject<vynoldapi::TaskPane> {
    Z_MAP_BEGIN(KVTaskPane)
    Z_ITEM(vynoldapi::TaskPane)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(iidOf<IKTaskPane>(), corePane)
    Z_MAP_END
public:
    // The pane must not be null, as the members below use m_pane without a test.
    void init(IKCoreObject *parent, IKTaskPane *pane)
    {
        m_pane = tv_stdptr<IKTaskPane>(pane);
        _Create(parent->GetApplication(), parent);
    }

    HRESULT get_Type(int32_t *result) override { return answer(result, m_pane->GetType()); }
    HRESULT get_Caption(BSTR *result) override { return result ? m_pane->GetCaption(result) : E_INVALIDARG; }
    HRESULT get_Visible(VARIANT_BOOL *result) override { return answer<VARIANT_BOOL>(result, m_pane->GetVisible() ? VARIANT_TRUE : VARIANT_FALSE); }
    HRESULT put_Visible(VARIANT_BOOL value) override
    {
        // Any nonzero value shows the pane: VARIANT_TRUE, which is -1, as well as a plain 1.
        m_pane->SetVisible(value != VARIANT_FALSE);
        return S_OK;
    }
    HRESULT Activate() override
    {
        m_pane->Activate();
        return S_OK;
    }

private:
    // Leads from the script object back to the core pane: asking the wrapper for IKTaskPane gives
    // the pane's own interface. KVApplicationEx::EmbedWindow depends on this.
    HRESULT corePane(void **out) { return m_pane->QueryInterface(iidOf<IKTaskPane>(), out); }

    tv_stdptr<IKTaskPane> m_pane;
};

class KVTaskPanes : public KCoreObject<vynoldapi::TaskPanes> {
    Z_MAP_BEGIN(KVTaskPanes)
    Z_ITEM(vynoldapi::TaskPanes)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, IKTaskPanes *panes)
    {
        m_panes = tv_stdptr<IKTaskPanes>(panes);
        _Create(parent->GetApplication(), parent);
    }

    HRESULT get_Count(int32_t *result) override { return answer(result, int32_t(m_panes->GetCount())); }
    HRESULT Item(int32_t index, vynoldapi::TaskPane **result) override
    {
        // Scripts count from 1, so index 1 asks for item 0. Zero and negative numbers are stopped
        // before the cast, where -2 would turn into a huge unsigned index; they end as a null pane
        // and E_INVALIDARG.
        const auto pane = zbase::queryInterface<IKTaskPane>(index > 0 ? m_panes->GetItem(uint32_t(index - 1)) : nullptr);
        if (!result || !pane)
            return E_INVALIDARG;
        *result = createTaskPane(this, pane.get());
        return S_OK;
    }

private:
    tv_stdptr<IKTaskPanes> m_panes;
};

}

// No reference is added here; both callers put the pointer straight into their out parameter.
vynoldapi::TaskPane *createTaskPane(IKCoreObject *parent, IKTaskPane *pane)
{
    auto *made = zbase::KComObject<KVTaskPane>::create();
    made->init(parent, pane);
    return made;
}

HRESULT createTaskPanes(IKCoreObject *parent, IKTaskPanes *panes, IKCoreObject **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *made = zbase::KComObject<KVTaskPanes>::create();
    made->init(parent, panes);
    *out = made;
    return S_OK;
}
