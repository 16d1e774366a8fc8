#pragma once
#include "core/base/com_object.h"
#include "vyn/api/interfaces/ink_info.h"

class KPresentation;

class KInkHelper : public IKInkInfo {
    Z_MAP_BEGIN(KInkHelper)
    Z_ITEM(IKInkInfo)
    Z_MAP_END
public:
    /// The presentation outlives it.
    void setContext(KPresentation *source) { m_source = source; }

    bool hasInk(ISlide *slide) override;
    int inkSlideCount() override;
    HRESULT removeAllInk() override;
    HRESULT removeInk(ISlide *slide) override;
    bool isInk(const drawing::AbstractShape *shape) override;

protected:
    KInkHelper() = default;
    virtual ~KInkHelper() = default;

private:
    KPresentation *m_source = nullptr;
};
