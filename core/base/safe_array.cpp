/*
 * Implements arrays of one dimension that own their elements. The type given at creation decides
 * the size of an element and how it is copied and cleared: texts are duplicated, interfaces
 * counted, variants left to their own functions and plain numbers copied as bytes. Values are
 * copied on the way in and on the way out, so array and caller never share ownership of one.
 */
#include "core/base/variant.h"

#include <cstdlib>

namespace {

// Zero marks a type that no array can hold; SafeArrayCreateVector() refuses it.
uint32_t elementSize(VARTYPE type)
{
    switch (type) {
    case VT_I1:
    case VT_UI1: return 1;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL: return 2;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_R4:
    case VT_ERROR: return 4;
    case VT_I8:
    case VT_UI8:
    case VT_R8:
    case VT_CY:
    case VT_DATE: return 8;
    case VT_BSTR:
    case VT_UNKNOWN:
    case VT_DISPATCH: return sizeof(void *);
    case VT_VARIANT: return sizeof(VARIANT);
    default: return 0;
    }
}

char *elementAt(const SAFEARRAY *array, int64_t index)
{
    const SAFEARRAYBOUND &bound = array->rgsabound[0];
    // In 64 bits the difference can't overflow, whatever the index. With a lower bound of 5 and
    // elements of 4 bytes, index 7 has offset 2 and lies at byte 8.
    const int64_t offset = index - bound.lLbound;
    if (offset < 0 || offset >= bound.cElements)
        return nullptr;
    return static_cast<char *>(array->pvData) + offset * array->cbElements;
}

// Leaves the old pointer of a text or interface in place, so the caller has to overwrite the
// element or free its memory.
void clearElement(VARTYPE type, void *element)
{
    if (type == VT_VARIANT) {
        VariantClear(static_cast<VARIANT *>(element));
    } else if (type == VT_BSTR) {
        SysFreeString(*static_cast<BSTR *>(element));
    } else if (type == VT_UNKNOWN || type == VT_DISPATCH) {
        if (IUnknown *object = *static_cast<IUnknown **>(element))
            object->Release();
    }
}

/// Fills zeroed memory. For text and interfaces source is the value itself, for all others its address.
HRESULT copyElement(VARTYPE type, uint32_t size, void *target, const void *source)
{
    if (type == VT_VARIANT)
        return VariantCopy(static_cast<VARIANT *>(target), static_cast<const VARIANT *>(source));
    if (type == VT_BSTR) {
        const auto *text = static_cast<const OLECHAR *>(source);
        // Copying by length keeps zeros inside the text. A null text stays null and is no failure.
        BSTR copy = text ? SysAllocStringLen(text, SysStringLen(text)) : nullptr;
        *static_cast<BSTR *>(target) = copy;
        return text && !copy ? E_OUTOFMEMORY : S_OK;
    }
    if (type == VT_UNKNOWN || type == VT_DISPATCH) {
        auto *object = static_cast<IUnknown *>(const_cast<void *>(source));
        *static_cast<IUnknown **>(target) = object;
        if (object)
            object->AddRef();
        return S_OK;
    }
    std::memcpy(target, source, size);
    return S_OK;
}

/// What copyElement takes as source for an element in memory.
const void *valueOf(VARTYPE type, const void *element)
{
    // Such an element is itself a pointer, and copyElement() wants that pointer, not the address
    // where it is stored.
    return type == VT_BSTR || type == VT_UNKNOWN || type == VT_DISPATCH ? *static_cast<void *const *>(element) : element;
}

}

SAFEARRAY *SafeArrayCreateVector(VARTYPE type, int32_t lowerBound, uint32_t count)
{
    const uint32_t size = elementSize(type);
    // Keeps the upper bound within 32 bits: 2147483647 elements fit from 0 on, but not from 1 on.
    if (!size || int64_t(lowerBound) + count > INT32_MAX)
        return nullptr;
    // Zeroed elements are valid empty ones, so an array can be destroyed before it is filled. At
    // least one element is requested because calloc() may answer null for none, which would look
    // like a lack of memory.
    void *data = std::calloc(std::max(count, 1u), size);
    auto *array = data ? new (std::nothrow) SAFEARRAY : nullptr;
    if (!array) {
        std::free(data);
        return nullptr;
    }
    array->type = type;
    array->cbElements = size;
    array->pvData = data;
    array->rgsabound[0] = { count, lowerBound };
    return array;
}

HRESULT SafeArrayDestroy(SAFEARRAY *array)
{
    if (!array)
        return S_OK;
    // A locked array stays whole; nothing has been cleared yet.
    if (array->cLocks)
        return E_ACCESSDENIED;
    for (uint32_t i = 0; i < array->rgsabound[0].cElements; ++i)
        clearElement(array->type, static_cast<char *>(array->pvData) + size_t(i) * array->cbElements);
    std::free(array->pvData);
    delete array;
    return S_OK;
}

HRESULT SafeArrayCopy(const SAFEARRAY *array, SAFEARRAY **copy)
{
    if (!copy)
        return E_INVALIDARG;
    *copy = nullptr;
    // Copying no array succeeds and gives null.
    if (!array)
        return S_OK;
    const SAFEARRAYBOUND &bound = array->rgsabound[0];
    SAFEARRAY *fresh = SafeArrayCreateVector(array->type, bound.lLbound, bound.cElements);
    if (!fresh)
        return E_OUTOFMEMORY;
    for (uint32_t i = 0; i < bound.cElements; ++i) {
        const size_t offset = size_t(i) * array->cbElements;
        const void *source = valueOf(array->type, static_cast<char *>(array->pvData) + offset);
        const HRESULT hr = copyElement(array->type, array->cbElements, static_cast<char *>(fresh->pvData) + offset, source);
        if (FAILED(hr)) {
            // The elements not yet copied are still zero, so a half-filled array can be destroyed
            // like a full one.
            SafeArrayDestroy(fresh);
            return hr;
        }
    }
    *copy = fresh;
    return S_OK;
}

HRESULT SafeArrayGetVartype(const SAFEARRAY *array, VARTYPE *type)
{
    if (!array || !type)
        return E_INVALIDARG;
    *type = array->type;
    return S_OK;
}

HRESULT SafeArrayGetLBound(const SAFEARRAY *array, uint32_t dimension, int32_t *bound)
{
    if (!array || !bound)
        return E_INVALIDARG;
    if (dimension != 1)
        return DISP_E_BADINDEX;
    *bound = array->rgsabound[0].lLbound;
    return S_OK;
}

HRESULT SafeArrayGetUBound(const SAFEARRAY *array, uint32_t dimension, int32_t *bound)
{
    const HRESULT hr = SafeArrayGetLBound(array, dimension, bound);
    // The bound is inclusive, so an empty array that begins at 0 answers -1.
    if (SUCCEEDED(hr))
        *bound = int32_t(int64_t(*bound) + array->rgsabound[0].cElements - 1);
    return hr;
}

HRESULT SafeArrayGetElement(const SAFEARRAY *array, const int32_t *index, void *element)
{
    if (!array || !index || !element)
        return E_INVALIDARG;
    const char *source = elementAt(array, *index);
    // The caller owns the copy and must free or release it. An old text or interface in its memory
    // is overwritten, not given back.
    return source ? copyElement(array->type, array->cbElements, element, valueOf(array->type, source)) : DISP_E_BADINDEX;
}

HRESULT SafeArrayPutElement(SAFEARRAY *array, const int32_t *index, const void *element)
{
    if (!array || !index)
        return E_INVALIDARG;
    char *target = elementAt(array, *index);
    if (!target)
        return DISP_E_BADINDEX;
    // The copy is made before the old element goes. If it fails, the array is unchanged, and an
    // element may be replaced by its own value, since the new reference exists before the old one
    // is released. A VARIANT is the largest element, so each type fits.
    alignas(8) char fresh[sizeof(VARIANT)] = {};
    const HRESULT hr = copyElement(array->type, array->cbElements, fresh, element);
    if (FAILED(hr))
        return hr;
    clearElement(array->type, target);
    // The bytes move into the array with all they own, so fresh must not be cleared afterwards.
    std::memcpy(target, fresh, array->cbElements);
    return S_OK;
}

