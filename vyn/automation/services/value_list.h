/*
 * Turns lists of texts or numbers into arrays a script can walk, and reads lists of texts back.
 * The arrays go out inside a VARIANT that the caller then owns and has to clear. Indexes start at
 * 0 going out, while arrays coming in may start anywhere.
 */
#pragma once
#include "core/base/strings.h"
#include "core/base/variant.h"

#include <QStringList>

#include <vector>

// Lists that scripts can walk.
inline HRESULT listOf(const QStringList &texts, VARIANT *result)
{
    if (!result)
        return E_INVALIDARG;
    SAFEARRAY *array = SafeArrayCreateVector(VT_BSTR, 0, uint32_t(texts.size()));
    // SafeArrayPutElement copies the text, so the temporary may free its own.
    for (int32_t i = 0; i < texts.size(); ++i)
        SafeArrayPutElement(array, &i, zbase::tv_bstr(texts[i]).get());
    result->vt = VT_ARRAY | VT_BSTR;
    result->parray = array;
    return S_OK;
}

inline HRESULT listOfNumbers(const std::vector<int32_t> &numbers, VARIANT *result)
{
    if (!result)
        return E_INVALIDARG;
    SAFEARRAY *array = SafeArrayCreateVector(VT_I4, 0, uint32_t(numbers.size()));
    for (int32_t i = 0; i < int32_t(numbers.size()); ++i)
        SafeArrayPutElement(array, &i, &numbers[size_t(i)]);
    result->vt = VT_ARRAY | VT_I4;
    result->parray = array;
    return S_OK;
}

/// What a script gives as a list of texts, or as a single one.
inline QStringList textsIn(const VARIANT &given)
{
    const VariantArg list(given);
    if (!list.isArray())
        return list.isText() ? QStringList(bstrToQString(list.toBstr())) : QStringList();
    QStringList texts;
    // These bounds make the loop run zero times if the real ones can't be read; an array from 1 to
    // 3 is read at 1, 2 and 3.
    int32_t first = 0, last = -1;
    SafeArrayGetLBound(list.value().parray, 1, &first);
    SafeArrayGetUBound(list.value().parray, 1, &last);
    for (int32_t i = first; i <= last; ++i) {
        KVariant element;
        zbase::tv_bstr text;
        // Arrays of other element types give an empty list.
        if (list.type() == VT_BSTR && SUCCEEDED(SafeArrayGetElement(list.value().parray, &i, text.put())))
            texts.append(text.toQString());
        else if (list.type() == VT_VARIANT && SUCCEEDED(SafeArrayGetElement(list.value().parray, &i, static_cast<VARIANT *>(&element))))
            texts.append(element.toQString());
    }
    return texts;
}
