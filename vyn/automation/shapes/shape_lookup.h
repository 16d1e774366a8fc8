#pragma once
#include "core/base/types.h"

#include <QList>

struct VARIANT;
namespace drawing {
class AbstractShape;
}

/// By number from 1 or by name. A shape's own name goes before the one that the program gave it. Null: none such.
drawing::AbstractShape *findShape(const QList<drawing::AbstractShape *> &shapes, const VARIANT &index);
/// The index may also be an array, or missing for all shapes. They come in the order of the page.
/// Numbers behind the last are left out. E_INVALIDARG when nothing is found, or a name isn't there.
HRESULT findShapes(
    const QList<drawing::AbstractShape *> &shapes, const VARIANT &index, QList<drawing::AbstractShape *> *found);
/// Numbers out of an array of any kind; empty for anything else.
QList<double> numbersIn(const VARIANT &array);
