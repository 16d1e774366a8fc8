/*
 * Lets the surrounding program reach one drawing's selection, painting, repainting and anchors
 * through a single session object. The session makes its helpers when they are first asked for and
 * keeps them, so repeated calls give the same object. Session and helpers hold the same bare
 * pointer to the control, which has to outlive them, including helpers that a caller still holds.
 * Helpers that need a shape's visual look it up in the control on each call and fail if there is
 * none.
 */
#include "core/edit/drawing_session.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"

using namespace drawing;
using zbase::tv_stdptr;

namespace {

class Renderer : public IKShapeRenderer {
    Z_MAP_BEGIN(Renderer)
    Z_ITEM(IKShapeRenderer)
    Z_MAP_END
public:
    explicit Renderer(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    HRESULT Paint(zpt::PainterExt *painter, IKShape *shape) override
    {
        // A shape that this control doesn't show has no visual; the call then fails before the
        // painter is touched.
        ShapeVisual *visual = m_control->visualOf(shapeOf(shape));
        if (!visual)
            return E_FAIL;
        const KDrawingEnvParam environment;
        visual->renderSelf(painter, &environment);
        return S_OK;
    }

private:
    ShapeTreeControl *m_control;
};

class Invalidator : public IKDrawingInvalidator {
    Z_MAP_BEGIN(Invalidator)
    Z_ITEM(IKDrawingInvalidator)
    Z_MAP_END
public:
    explicit Invalidator(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    HRESULT InvalidateShape(IKShape *shape, int withHandles) override
    {
        ShapeVisual *visual = m_control->visualOf(shapeOf(shape));
        if (!visual)
            return E_FAIL;
        visual->markRedrawDirty(RedrawContent);
        // Handles are repainted through the control, apart from the shape's content, so a caller
        // that changes the selection has to ask for them.
        if (withHandles)
            m_control->invalidateHandles(shapeOf(shape));
        return S_OK;
    }
    HRESULT InvalidateRect(const RECT *rect) override
    {
        IKViewportService *viewport = m_control->getViewPortService();
        if (!viewport)
            return E_FAIL;
        // No rectangle means the whole viewport.
        if (!rect)
            return viewport->Invalidate(nullptr, IKViewportService::InvalidatePlain);
        // The rectangle comes in layer coordinates, the viewport wants its own. Rounding goes
        // outwards, so that partly covered pixels are repainted too: 10.4 to 20.2 becomes 10 to
        // 21.
        const QRect area = m_control->getLayerTransform().mapRect(QRectF(RECT2QRect(*rect))).toAlignedRect();
        return viewport->Invalidate(&area, IKViewportService::InvalidatePlain);
    }

private:
    ShapeTreeControl *m_control;
};

/// The four numbers are left, top, right and bottom of the client anchor.
class AnchorConverter : public IKAnchorConverter {
    Z_MAP_BEGIN(AnchorConverter)
    Z_ITEM(IKAnchorConverter)
    Z_MAP_END
public:
    explicit AnchorConverter(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    // The answer is the visual's present place; the numbers passed in have no influence on it.
    HRESULT ToRect(IKShape *shape, const int[4], RECT *out) override
    {
        ShapeVisual *visual = m_control->visualOf(shapeOf(shape));
        if (!visual)
            return E_FAIL;
        *out = QRectF2RECT(visual->getAnchorRect());
        return S_OK;
    }
    // Needs neither the shape nor its visual, so it also works for a shape that isn't shown. The
    // order left, top, right, bottom is what callers rely on.
    HRESULT FromRect(IKShape *, const RECT &rect, int values[4]) override
    {
        values[0] = rect.left;
        values[1] = rect.top;
        values[2] = rect.right;
        values[3] = rect.bottom;
        return S_OK;
    }

private:
    ShapeTreeControl *m_control;
};

class Session : public IKDrawingSession {
    Z_MAP_BEGIN(Session)
    Z_ITEM(IKDrawingSession)
    Z_MAP_END
public:
    explicit Session(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    HRESULT SetHost(IKSessionHost *host) override
    {
        // The former host is released here. Passing null clears it, after which GetHost fails.
        m_host = host;
        return S_OK;
    }
    HRESULT GetHost(IKSessionHost **out) override
    {
        *out = tv_stdptr<IKSessionHost>(m_host).detach();
        return *out ? S_OK : E_FAIL;
    }
    HRESULT GetSelection(IKShapeSelection **out) override
    {
        // Without a selection object the caller gets null and E_FAIL, not an empty range.
        ShapeTreeSelection *selection = m_control->shapeSelection();
        *out = tv_stdptr<IKShapeSelection>(selection ? selection->getShapeSelection() : nullptr).detach();
        return *out ? S_OK : E_FAIL;
    }
    HRESULT GetShapeRenderer(IKShapeRenderer **out) override { return give<Renderer>(m_renderer, out); }
    HRESULT GetInvalidator(IKDrawingInvalidator **out) override { return give<Invalidator>(m_invalidator, out); }
    HRESULT GetAnchorConverter(IKAnchorConverter **out) override { return give<AnchorConverter>(m_converter, out); }

private:
    template <class Object, class I> HRESULT give(tv_stdptr<I> &kept, I **out)
    {
        if (!kept)
            kept.attach(zbase::KComObject<Object>::create(m_control));
        *out = tv_stdptr<I>(kept).detach();
        return S_OK;
    }

    // Not counted, unlike the members below.
    ShapeTreeControl *m_control;
    tv_stdptr<IKSessionHost> m_host;
    tv_stdptr<IKShapeRenderer> m_renderer;
    tv_stdptr<IKDrawingInvalidator> m_invalidator;
    tv_stdptr<IKAnchorConverter> m_converter;
};

}

IKDrawingSession *createDrawingSession(ShapeTreeControl *control)
{
    // The reference from create() passes to the caller, who has to release it.
    return zbase::KComObject<Session>::create(control);
}
