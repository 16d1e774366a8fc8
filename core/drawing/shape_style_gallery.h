#pragma once
#include "core/base/unknown.h"

namespace drawing {
class ShapeStyle;
}

/// The ready-made shape styles by number, from 1: seven colours in each of six strengths.
struct IKShapeStyleHelper : IUnknown {
    static constexpr int Count = 42;

    virtual HRESULT GetStyle(int number, drawing::ShapeStyle *out) = 0;
    /// 0 when the style is none of them.
    virtual int GetNumber(const drawing::ShapeStyle &style) = 0;
};
Z_NAMED_IID(IKShapeStyleHelper)

HRESULT _TxCreateShapeStyleHelper(IKShapeStyleHelper **out);
