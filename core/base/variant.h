#pragma once
// Values of any type, as the automation interfaces pass them; arrays of them; late binding.
#include "core/base/strings.h"
#include "core/base/unknown.h"

class QDateTime;
struct IDispatch;
struct SAFEARRAY;
struct VARIANT;

enum VARENUM : uint16_t {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6, ///< money: a 64-bit count of ten-thousandths
    VT_DATE = 7, ///< days since 1899-12-30, time of day as fraction
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
    VT_PTR = 26, ///< a plain pointer, never freed
    VT_LPSTR = 30,
    VT_LPWSTR = 31,
    VT_TYPEMASK = 0x0FFF,
    VT_ARRAY = 0x2000,
    VT_BYREF = 0x4000, ///< alone: a nested list; with 1: raw bytes. Both are copied as they stand.
};
using VARTYPE = uint16_t;
using DATE = double;

/// 16 bytes, since arrays of variants are recognised by that size. Copying the struct copies no ownership: VariantCopy.
struct VARIANT {
    VARTYPE vt = VT_EMPTY;
    uint16_t wReserved1 = 0, wReserved2 = 0, wReserved3 = 0;
    union {
        int64_t llVal = 0;
        uint64_t ullVal;
        int32_t lVal;
        int32_t intVal;
        uint32_t ulVal;
        uint32_t uintVal;
        int16_t iVal;
        uint16_t uiVal;
        int8_t cVal;
        uint8_t bVal;
        float fltVal;
        double dblVal;
        DATE date;
        int64_t cyVal;
        VARIANT_BOOL boolVal;
        HRESULT scode;
        BSTR bstrVal;
        IUnknown *punkVal;
        IDispatch *pdispVal;
        SAFEARRAY *parray;
        void *byref;
        VARIANT *pvarVal;
        BSTR *pbstrVal;
        int32_t *plVal;
        int16_t *piVal;
        double *pdblVal;
        float *pfltVal;
        VARIANT_BOOL *pboolVal;
    };
};
static_assert(sizeof(VARIANT) == 16);
using tagVARIANT = VARIANT;

void VariantInit(VARIANT *value);
/// Frees text, arrays and interfaces that the value owns, and leaves it empty. References own nothing.
HRESULT VariantClear(VARIANT *value);
/// Clears the target first; text and arrays are copied, interfaces get one more reference.
HRESULT VariantCopy(VARIANT *target, const VARIANT *source);
/// Like VariantCopy, but of the value that a reference points at.
HRESULT VariantCopyInd(VARIANT *target, const VARIANT *source);
/// Converts between numbers, text, truth values and dates, by the rules of the "C" locale.
/// The target may be the source; after a failure it is unchanged.
HRESULT VariantChangeType(VARIANT *target, const VARIANT *source, uint16_t flags, VARTYPE type);

/// The local time in the form of VT_DATE.
double _XGetCurrentTime();
/// Between VT_DATE and the toolkit's times, both without a time zone.
QDateTime dateToTime(DATE days);
DATE timeToDate(const QDateTime &time);

struct SAFEARRAYBOUND {
    uint32_t cElements = 0;
    int32_t lLbound = 0;
};

/// An array of one dimension that owns its elements.
struct SAFEARRAY {
    uint16_t cDims = 1;
    VARTYPE type = VT_EMPTY;
    uint32_t cbElements = 0; ///< bytes of one element
    uint32_t cLocks = 0;
    void *pvData = nullptr;
    SAFEARRAYBOUND rgsabound[1];
};

SAFEARRAY *SafeArrayCreateVector(VARTYPE type, int32_t lowerBound, uint32_t count);
HRESULT SafeArrayDestroy(SAFEARRAY *array);
HRESULT SafeArrayCopy(const SAFEARRAY *array, SAFEARRAY **copy);
HRESULT SafeArrayGetVartype(const SAFEARRAY *array, VARTYPE *type);
HRESULT SafeArrayGetLBound(const SAFEARRAY *array, uint32_t dimension, int32_t *bound);
HRESULT SafeArrayGetUBound(const SAFEARRAY *array, uint32_t dimension, int32_t *bound);
/// Copies the element out or in: text and variants deep, interfaces counted. An interface or BSTR is put by its value.
HRESULT SafeArrayGetElement(const SAFEARRAY *array, const int32_t *index, void *element);
HRESULT SafeArrayPutElement(SAFEARRAY *array, const int32_t *index, const void *element);

using DISPID = int32_t;
constexpr DISPID DISPID_UNKNOWN = -1;
constexpr DISPID DISPID_VALUE = 0;
constexpr DISPID DISPID_PROPERTYPUT = -3;
constexpr DISPID DISPID_NEWENUM = -4;
enum : uint16_t { DISPATCH_METHOD = 1, DISPATCH_PROPERTYGET = 2, DISPATCH_PROPERTYPUT = 4, DISPATCH_PROPERTYPUTREF = 8 };

struct DISPPARAMS {
    VARIANT *rgvarg = nullptr; ///< the last argument first
    DISPID *rgdispidNamedArgs = nullptr;
    uint32_t cArgs = 0;
    uint32_t cNamedArgs = 0;
};

struct EXCEPINFO {
    uint16_t wCode = 0;
    BSTR bstrSource = nullptr;
    BSTR bstrDescription = nullptr;
    BSTR bstrHelpFile = nullptr;
    uint32_t dwHelpContext = 0;
    HRESULT scode = S_OK;
};

/// Members found by name at run time; for scripts only, the program calls its interfaces directly.
/// The default bodies are those of an object without late binding.
struct IDispatch : IUnknown {
    virtual HRESULT GetTypeInfoCount(uint32_t *count)
    {
        if (count)
            *count = 0;
        return S_OK;
    }
    virtual HRESULT GetIDsOfNames(const GUID &, WCHAR **, uint32_t count, uint32_t, DISPID *ids)
    {
        for (uint32_t i = 0; ids && i < count; ++i)
            ids[i] = DISPID_UNKNOWN;
        return DISP_E_UNKNOWNNAME;
    }
    virtual HRESULT Invoke(DISPID, const GUID &, uint32_t, uint16_t, DISPPARAMS *, VARIANT *, EXCEPINFO *, uint32_t *)
    {
        return DISP_E_MEMBERNOTFOUND;
    }
};
Z_IID(IDispatch, "00020400-0000-0000-C000-000000000046")

/// Owns the value of a VARIANT.
class KVariant : public VARIANT {
public:
    KVariant() = default;
    explicit KVariant(const VARIANT &other) { VariantCopy(this, &other); }
    KVariant(const KVariant &other) : KVariant(static_cast<const VARIANT &>(other)) { }
    KVariant(KVariant &&other) noexcept : VARIANT(other) { static_cast<VARIANT &>(other) = VARIANT(); }
    KVariant(int32_t value) { vt = VT_I4, lVal = value; }
    KVariant(double value) { vt = VT_R8, dblVal = value; }
    KVariant(bool value) { vt = VT_BOOL, boolVal = value ? VARIANT_TRUE : VARIANT_FALSE; }
    KVariant(const QString &value) { vt = VT_BSTR, bstrVal = bstrFrom(value); }
    KVariant(const WCHAR *value) { vt = VT_BSTR, bstrVal = SysAllocString(value); }
    /// Takes a reference of its own.
    KVariant(IUnknown *value)
    {
        vt = VT_UNKNOWN, punkVal = value;
        if (value)
            value->AddRef();
    }
    static KVariant fromDate(DATE value)
    {
        KVariant answer(value);
        answer.vt = VT_DATE;
        return answer;
    }
    /// An optional argument that the caller leaves out.
    static KVariant missing()
    {
        KVariant answer;
        answer.vt = VT_ERROR, answer.scode = DISP_E_PARAMNOTFOUND;
        return answer;
    }
    ~KVariant() { VariantClear(this); }
    KVariant &operator=(KVariant other) noexcept
    {
        std::swap(static_cast<VARIANT &>(*this), static_cast<VARIANT &>(other));
        return *this;
    }
    /// For out-parameters: clears what it held first.
    VARIANT *put()
    {
        VariantClear(this);
        return this;
    }
    /// The value as text, empty when it has none.
    QString toQString() const;
};

/// An argument of a call, read through references and converted on demand.
class VariantArg {
public:
    explicit VariantArg(const VARIANT &value);
    explicit VariantArg(const VARIANT *value);

    bool isMissing() const;
    /// Integers and reals; truth values, dates and money are none.
    bool isNumber() const;
    bool isText() const;
    bool isArray() const { return m_value.vt & VT_ARRAY; }
    VARTYPE type() const { return m_value.vt & VT_TYPEMASK; }
    const VARIANT &value() const { return m_value; }

    /// The default when missing or not convertible.
    bool toBool(bool missing = false) const;
    int32_t toLong(int32_t missing = 0) const;
    double toDouble(double missing = 0) const;
    /// Text that lives as long as this argument; null when not convertible.
    BSTR toBstr() const;
    IUnknown *toUnknown() const;

private:
    KVariant m_value;
    mutable KVariant m_text;
};

/// True for an optional argument that was left out: empty, null, or the error "parameter not found".
bool isMissingVariant(const VARIANT &value);
