#pragma once
#include "core/base/unknown.h"

/// From the automation object of a custom show to what the document holds.
struct IKNamedSlideShowInfo : IUnknown {
    /// E_FAIL once the show was deleted.
    virtual HRESULT GetNamedSlideShow(const GUID &id, void **out) = 0;
};
Z_NAMED_IID(IKNamedSlideShowInfo)
