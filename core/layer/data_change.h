#pragma once
#include "core/base/unknown.h"

struct IKShape;

/// Hears of changes to the shapes of a slide: animation, guide lines, the presentation.
struct IKDataChangeNotify : IUnknown {
    virtual HRESULT OnShapesAdded(IKShape **shapes, uint32_t count) = 0;
    /// Before they go.
    virtual HRESULT OnShapesRemoved(IKShape **shapes, uint32_t count) = 0;
    /// flags: one set of change hints for each shape
    virtual HRESULT OnShapesChanged(IKShape **shapes, uint32_t *flags, uint32_t count) = 0;
};
Z_IID(IKDataChangeNotify, "DC112BA8-E6B5-489C-9C72-760AEF02700B")

struct IKDataChangeExNotify : IUnknown {
    virtual HRESULT OnSmartArtChanged(IKShape *shape) = 0;
};
Z_IID(IKDataChangeExNotify, "929CB646-7D0A-425C-AA37-C6C9C3ED3B55")
