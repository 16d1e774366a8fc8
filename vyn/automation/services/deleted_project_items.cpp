/*
 * A counter that scripts raise, lower and read through COM, tied to the presentation it was
 * created for. The factory at the end builds the object and hands it out as its script interface,
 * with the count starting at zero.
 */
#include "vyn/automation/services/deleted_project_items.h"

#include "core/base/share.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"

namespace {

class KVynDeletedQelProjectItemCounter : public KCoreObject<vynoldapi::DeletedProjectItemCounter> {
    Z_MAP_BEGIN(KVynDeletedQelProjectItemCounter)
    Z_ITEM(vynoldapi::DeletedProjectItemCounter)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KVynDeletedQelProjectItemCounter(KVPresentation *presentation)
        : m_owner(presentation)
    {
        _Create(presentation->application(), presentation);
    }
    // m_owner is a plain pointer that keeps nothing alive, so it is dropped here.
    void _OnDestroy() override { m_owner = nullptr; }

    // The count is signed and not clamped: Decrement on a new counter gives -1.
    HRESULT Increment() override { return ++m_count, S_OK; }
    HRESULT Decrement() override { return --m_count, S_OK; }
    HRESULT get_Count(int32_t *result) override { return result ? (*result = m_count, S_OK) : E_INVALIDARG; }
    HRESULT get_Owner(vynoldapi::_Presentation **result) override
    {
        return zbase::share(forScripts(m_owner), result);
    }

private:
    KVPresentation *m_owner; ///< null once it is closed
    int32_t m_count = 0;
};

}

// The cast settles which interface goes through the void pointer, so callers must read out as a
// DeletedProjectItemCounter.
HRESULT createDeletedProjectItems(KVPresentation *presentation, void **out)
{
    *out = static_cast<vynoldapi::DeletedProjectItemCounter *>(zbase::KComObject<KVynDeletedQelProjectItemCounter>::create(presentation));
    return S_OK;
}
