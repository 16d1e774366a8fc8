/*
 * Connects hit codes with what the mouse does there. A hit test is left to the layer control; the
 * code it yields then picks the handler that starts the action and the cursor to show. Handlers
 * and cursors are bound separately, so a code may have either one alone.
 */
#include "core/layer/hit_dispatcher.h"

#include "core/base/com_object.h"
#include "core/layer/layer_control.h"
#include "core/layer/uil_control.h"

namespace {

class HitDispatcher : public IKHitDispatcher {
    Z_MAP_BEGIN(HitDispatcher)
    Z_ITEM(IKHitDispatcher)
    Z_MAP_END
public:
    explicit HitDispatcher(LayerUilControl *control)
        : m_control(control)
    {
    }

    HRESULT makeHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out) override
    {
        return m_control->getLayerControl()->translateHitTest(hit, shift, out);
    }

    HRESULT bindHintHandler(uint32_t code, IKMouseLocalUil *handler) override
    {
        // A null handler unbinds the code; binding another one replaces the first.
        if (handler)
            m_handlers.insert(code, handler);
        else
            m_handlers.remove(code);
        return S_OK;
    }

    HRESULT start(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override
    {
        // An unknown code gives null and so NotHandled. The local reference keeps the handler
        // alive if it is unbound while it starts.
        const zbase::tv_stdptr<IKMouseLocalUil> handler = m_handlers.value(hit.code);
        return handler ? handler->StartFromHit(hit, event, shift, x, y) : NotHandled;
    }

    HRESULT bindHintCursor(uint32_t code, int cursor) override
    {
        m_cursors.insert(code, cursor);
        return S_OK;
    }

    HRESULT hintCursor(uint32_t code, int *cursor) override
    {
        const auto found = m_cursors.constFind(code);
        // A bound cursor goes before the control's own choice, which is asked only for codes
        // without one.
        if (found == m_cursors.constEnd())
            return m_control->getLayerControl()->translateCursor(code, cursor);
        *cursor = *found;
        return S_OK;
    }

private:
    // Not owned: the control must stay alive for as long as the dispatcher is used.
    LayerUilControl *m_control;
    QHash<uint32_t, zbase::tv_stdptr<IKMouseLocalUil>> m_handlers;
    QHash<uint32_t, int> m_cursors;
};

}

IKHitDispatcher *createHitDispatcher(LayerUilControl *control)
{
    return zbase::KComObject<HitDispatcher>::create(control);
}
