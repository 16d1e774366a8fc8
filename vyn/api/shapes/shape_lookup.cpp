/*
 * Finds the shapes that a script means by a number, a name or an array of these, and reads arrays
 * of numbers. findShapes breaks an array into single values with elementsOf and resolves them one
 * by one with findShape; numbersIn uses the same elementsOf.
 */
#include "vyn/api/shapes/shape_lookup.h"

#include "core/base/variant.h"
#include "core/drawing/shape.h"

#include <QVector>

using namespace drawing;

AbstractShape *findShape(const QList<AbstractShape *> &shapes, const VARIANT &index)
{
    const VariantArg argument(index);
    // Scripts count from 1. Number 0 becomes position -1, and value() answers null for positions
    // outside the list.
    if (argument.isNumber())
        return shapes.value(argument.toLong() - 1, nullptr);
    if (!argument.isText())
        return nullptr;
    const QString name = bstrToQString(argument.toBstr());
    QString (AbstractShape::*const names[])() const = { &AbstractShape::getName, &AbstractShape::getOriginalName,
        &AbstractShape::getEnglishName };
    // All shapes are tried by one kind of name before the next kind counts, so a present name
    // beats another shape's original name.
    for (const auto get : names) {
        for (AbstractShape *shape : shapes) {
            if ((shape->*get)().compare(name, Qt::CaseInsensitive) == 0)
                return shape;
        }
    }
    return nullptr;
}

static QVector<KVariant> elementsOf(const VARIANT &value)
{
    QVector<KVariant> elements;
    const VariantArg argument(value);
    const SAFEARRAY *array = argument.isArray() ? argument.value().parray : nullptr;
    int32_t first = 0, last = -1;
    VARTYPE type = VT_EMPTY;
    if (!array || FAILED(SafeArrayGetVartype(array, &type)) || FAILED(SafeArrayGetLBound(array, 1, &first))
        || FAILED(SafeArrayGetUBound(array, 1, &last)))
        return elements;
    for (int32_t i = first; i <= last; ++i) {
        KVariant element;
        // Variants are copied whole. Other types go into the bare value and get their type only
        // after success, so a failed element stays empty.
        if (type == VT_VARIANT) {
            SafeArrayGetElement(array, &i, element.put());
        } else if (SUCCEEDED(SafeArrayGetElement(array, &i, &element.llVal))) {
            element.vt = type;
        }
        elements.append(std::move(element));
    }
    return elements;
}

HRESULT findShapes(const QList<AbstractShape *> &shapes, const VARIANT &index, QList<AbstractShape *> *found)
{
    if (isMissingVariant(index)) {
        *found = shapes;
        return S_OK;
    }
    const QVector<KVariant> indexes =
        VariantArg(index).isArray() ? elementsOf(index) : QVector<KVariant> { KVariant(index) };
    for (const KVariant &one : indexes) {
        AbstractShape *shape = findShape(shapes, one);
        if (!shape)
            return E_INVALIDARG;
        // A shape named twice counts once: 2, 1, 2 finds the second shape and then the first.
        if (!found->contains(shape))
            found->append(shape);
    }
    return S_OK;
}

QList<double> numbersIn(const VARIANT &array)
{
    QList<double> numbers;
    for (const KVariant &element : elementsOf(array)) {
        const VariantArg argument(element);
        // One value that is no number empties the whole list, so callers never get a part of it.
        if (!argument.isNumber())
            return {};
        numbers.append(argument.toDouble());
    }
    return numbers;
}
