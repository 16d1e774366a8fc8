#pragma once
// How add-ons that draw diagrams in a style of their own reach the service of this program that knows the styles.
#include "core/base/ptr.h"

/// Knows the styles.
struct IKDgmStyleService : IUnknown { };
Z_IID(IKDgmStyleService, "4472046F-94BF-4940-926D-4F38FECF2A47")

/// Whoever hands services out: a document, or an add-on.
struct IKDgmStyleServices : IUnknown {
    virtual HRESULT GetService(const GUID &id, void **out) = 0;
};

/// An object that can be drawn in a style. What the numbers mean is between it and its caller.
struct IKDgmStyleObject : IUnknown {
    virtual HRESULT DrawStyle(int32_t a, int32_t b, int32_t c, int32_t d, IKDgmStyleService *service) = 0;
};
Z_IID(IKDgmStyleObject, "D48ADD82-B7D6-43BF-BCDC-6A27E2B87412")

namespace KDefectCodeHandlingHelper {

struct IDrawDgmStyleHelper {
    virtual ~IDrawDgmStyleHelper() = default;
    /// True also when the object can't be drawn so.
    virtual bool drawStyle(IUnknown *object, int32_t a, int32_t b, int32_t c, int32_t d) = 0;
    /// False when the owner has no such service.
    virtual bool bindStyleService(IKDgmStyleServices *owner) = 0;
};

class KxVynDrawDgmStyleHelper final : public IDrawDgmStyleHelper {
public:
    bool drawStyle(IUnknown *object, int32_t a, int32_t b, int32_t c, int32_t d) override;
    bool bindStyleService(IKDgmStyleServices *owner) override;

private:
    zbase::tv_stdptr<IKDgmStyleService> m_service;
};

}
