/*
 * Unpacks the index argument of a script into a list of variants, so that callers can treat one
 * index and an array alike.
 */
#include "vyn/api/framework/index_argument.h"

QVector<KVariant> elementsOf(const VARIANT &value)
{
    QVector<KVariant> elements;
    const VariantArg argument(value);
    const SAFEARRAY *array = argument.isArray() ? argument.value().parray : nullptr;
    int32_t first = 0, last = -1;
    VARTYPE type = VT_EMPTY;
    if (!array || FAILED(SafeArrayGetVartype(array, &type)) || FAILED(SafeArrayGetLBound(array, 1, &first))
        || FAILED(SafeArrayGetUBound(array, 1, &last)))
        return elements;
    // Runs from the array's own lower bound: 1 to 3 gives three elements, 1 to 0 none.
    for (int32_t i = first; i <= last; ++i) {
        KVariant element;
        if (type == VT_VARIANT) {
            // Variants bring their own type; plain values are read into the union and get the
            // array's type afterwards. An element that can't be read still takes its place in the
            // list.
            SafeArrayGetElement(array, &i, element.put());
        } else if (SUCCEEDED(SafeArrayGetElement(array, &i, &element.llVal))) {
            element.vt = type;
        }
        elements.append(std::move(element));
    }
    return elements;
}

QVector<KVariant> indexesOf(const VARIANT &index)
{
    return VariantArg(index).isArray() ? elementsOf(index) : QVector<KVariant> { KVariant(index) };
}
