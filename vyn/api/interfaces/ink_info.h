#pragma once
#include "core/base/unknown.h"

struct ISlide;
namespace drawing {
class AbstractShape;
}

/// The lines that somebody drew on slides by hand. Presentations hand it out by GetDocumentService.
struct IKInkInfo : IUnknown {
    virtual bool hasInk(ISlide *slide) = 0;
    /// How many slides have some.
    virtual int inkSlideCount() = 0;
    // Within the caller's step.
    virtual HRESULT removeAllInk() = 0;
    virtual HRESULT removeInk(ISlide *slide) = 0;
    virtual bool isInk(const drawing::AbstractShape *shape) = 0;
};
Z_IID(IKInkInfo, "B216DECB-3311-4460-9185-8DD166B31451")
