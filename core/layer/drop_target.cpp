/*
 * Keeps the drop targets of a view in order and leads each drag to one of them. Entering asks the
 * targets in turn, and the first to answer S_OK becomes the active one, which gets the later moves
 * and the drop. When it no longer wants the drag, the search starts again from the front. Leaving
 * or dropping ends its turn.
 */
#include "core/layer/drop_target.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <QVector>

namespace {

class DropTargetManager : public IZAVDropTargetManager {
    Z_MAP_BEGIN(DropTargetManager)
    Z_ITEM(IZAVDropTargetManager)
    Z_MAP_END
public:
    // Equal orders keep the sequence in which they were registered, and Last goes to the very end.
    // With 1, 3 and Last present, another 3 goes in at index 2. Last is -1, so the loop has to
    // stop at it by name or smaller numbers would sort behind it.
    HRESULT registerTarget(int order, IKDropTarget *target) override
    {
        if (!target)
            return E_INVALIDARG;
        int at = m_targets.size();
        if (order != Last) {
            at = 0;
            while (at < m_targets.size() && m_targets[at].order != Last && m_targets[at].order <= order)
                ++at;
        }
        m_targets.insert(at, { order, target });
        return S_OK;
    }

    HRESULT unregisterTarget(IKDropTarget *target) override
    {
        for (int i = 0; i < m_targets.size(); ++i) {
            if (m_targets[i].target.get() != target)
                continue;
            // A target that goes away in the middle of a drag is still told that the drag has left
            // it.
            if (m_active.get() == target)
                leave();
            m_targets.removeAt(i);
            return S_OK;
        }
        return S_FALSE;
    }

    HRESULT enter(const QMimeData *data, ZavDropParam *param) override
    {
        leave();
        const uint32_t offered = param->effect ? *param->effect : 0;
        // A copy, because a target may register or unregister others while it is asked.
        const QVector<Entry> targets = m_targets;
        for (const Entry &entry : targets) {
            // A target that refused may have changed the effect, so each one starts from what the
            // source allows.
            if (param->effect)
                *param->effect = offered;
            if (entry.target->enter(data, param) != S_OK)
                continue;
            m_active = entry.target;
            return S_OK;
        }
        return NotHandled;
    }

    HRESULT over(const QMimeData *data, ZavDropParam *param) override
    {
        // This reference keeps the target alive even if it unregisters itself during the call.
        const Target active = m_active;
        if (!active)
            return NotHandled;
        const uint32_t offered = param->effect ? *param->effect : 0;
        const HRESULT result = active->over(param);
        if (result != NotHandled)
            return result;
        // The pointer left what this target covers: another may take it from here.
        if (param->effect)
            *param->effect = offered;
        return enter(data, param);
    }

    HRESULT leave() override
    {
        // Cleared before the call, so that a target calling back into the manager finds no active
        // one and isn't told twice.
        const Target active = std::exchange(m_active, Target());
        return active ? active->leave() : S_FALSE;
    }

    HRESULT drop(const QMimeData *data, ZavDropParam *param) override
    {
        // The drop ends the drag, so the target gets no leave after it.
        const Target active = std::exchange(m_active, Target());
        return active ? active->drop(data, param) : NotHandled;
    }

private:
    using Target = zbase::tv_stdptr<IKDropTarget>;
    struct Entry {
        int order;
        Target target;
    };
    QVector<Entry> m_targets;
    Target m_active;
};

}

HRESULT _zav_CreateDropTargetManager(IKView *, IZAVDropTargetManager **out)
{
    *out = zbase::KComObject<DropTargetManager>::create();
    return S_OK;
}
