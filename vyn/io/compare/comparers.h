#pragma once
// What is compared, and where each table of values stands.
#include "vyn/io/compare/rows.h"

struct IPresentation;
struct ISlide;
namespace drawing {
class AbstractShape;
}

using KCmpPres = KCmpBase<IPresentation>;
using KCmpSlide = KCmpBase<ISlide>; ///< slide_rows.cpp
using KCmpShape = KCmpBase<drawing::AbstractShape>; ///< slide_rows.cpp

template <> CmpRows<IPresentation> cmpRows(); ///< presentation_rows.cpp, with its records
template <> CmpRows<ISlide> cmpRows();
template <> CmpRows<drawing::AbstractShape> cmpRows();

/// The report as text; empty when nothing differs.
QString differences(IPresentation *first, IPresentation *second);
