#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/edit/drawing_session.h"
#include "vyn/model/document/presentation_operations.h"

/// Of a show: it counts as its slides do. Keeps the document alive as long as somebody plays it.
class KSldShowSessionHost : public IKSessionHost {
    Z_MAP_BEGIN(KSldShowSessionHost)
    Z_ITEM(IKSessionHost)
    Z_MAP_END
public:
    void init(IPresentation *presentation) { m_presentation = presentation; }

    HRESULT GetSessionInfo(Info *out) override;
    HRESULT ViewRectToLayer(int, const RECT *, RECT *) override { return E_NOTIMPL; }
    HRESULT LayerRectToView(int reserved, const RECT *in, RECT *out) override;
    int IsShapeVisible(IKShape *shape, int reserved, int reserved2) override;

protected:
    KSldShowSessionHost() = default;
    virtual ~KSldShowSessionHost() = default;

private:
    zbase::tv_stdptr<IPresentation> m_presentation {};
};
