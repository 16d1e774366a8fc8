/*
 * Converts, copies and frees values whose type is known only at run time. A conversion takes an
 * owned copy through a reference first; scalars then pass through a Number, which is checked
 * against the range of the wanted type, or become text. Ownership follows from vt alone: BSTRs,
 * arrays and interfaces are owned, references and plain pointers are not, so isOpaque() is asked
 * before freeing or duplicating. New values are finished in locals before the target is cleared,
 * which lets source and target be the same. VariantArg builds on this to read call arguments with
 * a default.
 */
#include "core/base/variant.h"

#include <QDateTime>

#include <cfenv>
#include <climits>
#include <cmath>

namespace {

constexpr uint16_t AlphaBool = 2; ///< flag of VariantChangeType: truth values as words
constexpr double MoneyUnit = 10000;

/// References, plain pointers and texts of others: copied bit by bit, never freed.
bool isOpaque(VARTYPE type)
{
    return (type & VT_BYREF) || type == VT_PTR || type == VT_LPSTR || type == VT_LPWSTR;
}

bool isInterface(VARTYPE type)
{
    return type == VT_UNKNOWN || type == VT_DISPATCH;
}

/// A scalar on its way from one type to another.
struct Number {
    enum Form { None, Signed, Unsigned, Real } form = None;
    // For Unsigned these are the same 64 bits, to be cast back before use: 18446744073709551615 is
    // kept here as -1. For Real it stays 0, and only real counts.
    int64_t whole = 0;
    double real = 0;

    static Number ofSigned(int64_t value) { return { Signed, value, double(value) }; }
    static Number ofUnsigned(uint64_t value) { return { Unsigned, int64_t(value), double(value) }; }
    static Number ofReal(double value) { return { Real, 0, value }; }
};

// Tries the narrow readings first: truth words, whole numbers, reals, then ISO dates. Whole
// numbers come before reals because a double would turn 9007199254740993 into 9007199254740992.
// Text that fits none of them, the empty one included, is a type mismatch.
Number numberOfText(const QString &text, HRESULT &error)
{
    const QString trimmed = text.trimmed();
    if (!trimmed.compare(QLatin1String("true"), Qt::CaseInsensitive))
        return Number::ofSigned(VARIANT_TRUE);
    if (!trimmed.compare(QLatin1String("false"), Qt::CaseInsensitive))
        return Number::ofSigned(VARIANT_FALSE);
    bool good = false;
    const qlonglong whole = trimmed.toLongLong(&good);
    if (good)
        return Number::ofSigned(whole);
    const double real = trimmed.toDouble(&good);
    // Qt also reads "inf" and "nan" as doubles; they are refused as numbers here.
    if (good && std::isfinite(real))
        return Number::ofReal(real);
    const QDateTime time = QDateTime::fromString(trimmed, Qt::ISODate);
    if (time.isValid())
        return Number::ofReal(timeToDate(time));
    error = DISP_E_TYPEMISMATCH;
    return {};
}

// An empty value counts as 0, and true as -1, since VARIANT_TRUE is taken as a signed word. Null,
// error values and interfaces end in the default branch.
Number numberOf(const VARIANT &value, HRESULT &error)
{
    switch (value.vt) {
    case VT_EMPTY: return Number::ofSigned(0);
    case VT_I1: return Number::ofSigned(value.cVal);
    case VT_I2: return Number::ofSigned(value.iVal);
    case VT_I4:
    case VT_INT: return Number::ofSigned(value.lVal);
    case VT_I8: return Number::ofSigned(value.llVal);
    case VT_UI1: return Number::ofUnsigned(value.bVal);
    case VT_UI2: return Number::ofUnsigned(value.uiVal);
    case VT_UI4:
    case VT_UINT: return Number::ofUnsigned(value.ulVal);
    case VT_UI8: return Number::ofUnsigned(value.ullVal);
    case VT_BOOL: return Number::ofSigned(value.boolVal);
    case VT_R4: return Number::ofReal(value.fltVal);
    case VT_R8:
    case VT_DATE: return Number::ofReal(value.dblVal);
    case VT_CY: return Number::ofReal(value.cyVal / MoneyUnit);
    case VT_BSTR: return numberOfText(bstrToQString(value.bstrVal), error);
    case VT_LPWSTR: return numberOfText(toQString(static_cast<const WCHAR *>(value.byref)), error);
    case VT_LPSTR: return numberOfText(QString::fromUtf8(static_cast<const char *>(value.byref)), error);
    default: error = DISP_E_TYPEMISMATCH; return {};
    }
}

// Writes the number into target only if it fits; otherwise target keeps what it had and the answer
// is false.
template <class T>
bool store(const Number &number, T &target)
{
    constexpr auto lowest = std::numeric_limits<T>::min();
    constexpr auto highest = std::numeric_limits<T>::max();
    if (number.form == Number::Real) {
        // Halves go to the even neighbour: nearbyint keeps the default rounding of the machine.
        const double rounded = std::nearbyint(number.real);
        // 2^63 and 2^64 can't be told from the highest value in a double, so they must stay outside.
        const double end = std::ldexp(1.0, std::numeric_limits<T>::digits);
        // The condition is negated so that NaN, which fails every comparison, is refused too. For
        // int32_t digits is 31, so end is 2147483648: 2147483647 passes and 1e10 does not.
        if (!(rounded >= double(lowest) && rounded < end))
            return false;
        target = T(rounded);
        return true;
    }
    if (number.form == Number::Signed) {
        // The sign must be tested before the cast: as uint64_t, -1 would be 18446744073709551615
        // and would pass for a 64-bit unsigned target.
        if (std::is_unsigned_v<T> ? number.whole < 0 || uint64_t(number.whole) > uint64_t(highest)
                                  : number.whole < int64_t(lowest) || number.whole > int64_t(highest))
            return false;
    } else if (uint64_t(number.whole) > uint64_t(highest)) {
        return false;
    }
    target = T(number.whole);
    return true;
}

QString realText(double value, int digits)
{
    return QString::number(value, 'g', digits);
}

// On a mismatch the text is still "0", from an empty Number, so callers must look at error before
// they use it. The flags matter for truth values only.
QString textOf(const VARIANT &value, uint16_t flags, HRESULT &error)
{
    switch (value.vt) {
    case VT_EMPTY: return QString();
    case VT_BSTR: return bstrToQString(value.bstrVal);
    case VT_LPWSTR: return toQString(static_cast<const WCHAR *>(value.byref));
    case VT_LPSTR: return QString::fromUtf8(static_cast<const char *>(value.byref));
    case VT_BOOL:
        if (flags & AlphaBool)
            return value.boolVal ? QStringLiteral("True") : QStringLiteral("False");
        return QString::number(value.boolVal);
    // Seven digits hide what widening to double brings to light: 0.1f would read 0.100000001490116
    // with fifteen.
    case VT_R4: return realText(value.fltVal, 7);
    case VT_R8: return realText(value.dblVal, 15);
    case VT_CY: return realText(value.cyVal / MoneyUnit, 19);
    case VT_DATE: return dateToTime(value.date).toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss"));
    default: break;
    }
    // Reals, money and dates have returned above, so only integers are left and whole holds them
    // exactly.
    const Number number = numberOf(value, error);
    return number.form == Number::Unsigned ? QString::number(uint64_t(number.whole)) : QString::number(number.whole);
}

// Fills only the union member; vt must have been set by convert(). Real targets read number.real,
// which integers carry as well.
HRESULT convertNumber(const Number &number, VARTYPE type, VARIANT &answer)
{
    bool fits = true;
    switch (type) {
    case VT_I1: fits = store(number, answer.cVal); break;
    case VT_I2: fits = store(number, answer.iVal); break;
    case VT_I4:
    case VT_INT: fits = store(number, answer.lVal); break;
    case VT_I8: fits = store(number, answer.llVal); break;
    case VT_UI1: fits = store(number, answer.bVal); break;
    case VT_UI2: fits = store(number, answer.uiVal); break;
    case VT_UI4:
    case VT_UINT: fits = store(number, answer.ulVal); break;
    case VT_UI8: fits = store(number, answer.ullVal); break;
    case VT_R4:
        // NaN and infinity fail this comparison, so they overflow here, while VT_R8 takes them as
        // they are.
        fits = std::abs(number.real) <= double(std::numeric_limits<float>::max());
        answer.fltVal = fits ? float(number.real) : 0;
        break;
    case VT_R8:
    case VT_DATE: answer.dblVal = number.real; break;
    // Scaling comes before rounding, so four decimals survive: 1.23456 becomes 12345.6 and is
    // stored as 12346.
    case VT_CY: fits = store(Number::ofReal(number.real * MoneyUnit), answer.cyVal); break;
    case VT_BOOL: answer.boolVal = number.real != 0 ? VARIANT_TRUE : VARIANT_FALSE; break;
    default: return DISP_E_TYPEMISMATCH;
    }
    return fits ? S_OK : DISP_E_OVERFLOW;
}

// Expects a fresh answer, all zero, and the source already read through its reference. The same
// type is copied first, which is the one way for arrays and remaining references to get through;
// with another type they are a mismatch.
HRESULT convert(const VARIANT &source, uint16_t flags, VARTYPE type, VARIANT &answer)
{
    if (source.vt == type)
        return VariantCopy(&answer, &source);
    if ((source.vt | type) & (VT_ARRAY | VT_BYREF))
        return DISP_E_TYPEMISMATCH;
    answer.vt = type;
    HRESULT error = S_OK;
    if (type == VT_EMPTY || type == VT_NULL)
        return S_OK;
    if (type == VT_BSTR) {
        const QString text = textOf(source, flags, error);
        // VariantChangeType() drops a failed answer without clearing it, so the answer must own
        // nothing after an error.
        answer.bstrVal = SUCCEEDED(error) ? bstrFrom(text) : nullptr;
        return error;
    }
    // Between the two interface types the object itself is asked. A null pointer stays null under
    // the new type, which works because the answer began as zero.
    if (isInterface(type) && isInterface(source.vt)) {
        if (!source.punkVal)
            return S_OK;
        const GUID &id = type == VT_DISPATCH ? iidOf<IDispatch>() : iidOf<IUnknown>();
        // The pointers of the union share their storage, so the reference that QueryInterface()
        // adds belongs to the answer, whichever member reads it later.
        return SUCCEEDED(source.punkVal->QueryInterface(id, &answer.byref)) ? S_OK : DISP_E_TYPEMISMATCH;
    }
    const Number number = numberOf(source, error);
    return FAILED(error) ? error : convertNumber(number, type, answer);
}

}

QDateTime dateToTime(double days)
{
    const double day = std::floor(days);
    // Before the first day the fraction still counts forwards: -1.25 is 6:00 of the day before.
    const double fraction = days < 0 ? -std::fmod(days, 1.0) : days - day;
    // Rounds towards zero for negative days, so -1.25 gives day -1, 1899-12-29, to go with its
    // fraction 0.25.
    const qint64 whole = qint64(days < 0 ? std::ceil(days) : day);
    // UTC has no daylight saving, so no hour is skipped or shifted. Adding milliseconds to
    // midnight lets a fraction that rounds up to 86400000 roll over into the next day.
    return QDateTime(QDate(1899, 12, 30).addDays(whole), QTime(0, 0), Qt::UTC)
        .addMSecs(qRound64(fraction * 86400000));
}

double timeToDate(const QDateTime &time)
{
    const qint64 day = QDate(1899, 12, 30).daysTo(time.date());
    const double fraction = time.time().msecsSinceStartOfDay() / 86400000.0;
    // Mirrors dateToTime(): 6:00 on 1899-12-29 is day -1 with fraction 0.25, hence -1.25 and not
    // -0.75.
    return day < 0 ? day - fraction : day + fraction;
}

void VariantInit(VARIANT *value)
{
    if (value)
        *value = VARIANT();
}

HRESULT VariantClear(VARIANT *value)
{
    if (!value)
        return E_INVALIDARG;
    // The value is emptied before anything is freed, so code that runs inside Release() and comes
    // back to this value finds it empty, not a pointer on its way out.
    const VARIANT old = std::exchange(*value, VARIANT());
    // Must come before the array test: a reference to an array carries VT_ARRAY too, but the array
    // belongs to someone else.
    if (isOpaque(old.vt))
        return S_OK;
    if (old.vt & VT_ARRAY)
        return SafeArrayDestroy(old.parray);
    if (old.vt == VT_BSTR)
        SysFreeString(old.bstrVal);
    else if (isInterface(old.vt) && old.punkVal)
        old.punkVal->Release();
    return S_OK;
}

HRESULT VariantCopy(VARIANT *target, const VARIANT *source)
{
    if (!target || !source)
        return E_INVALIDARG;
    if (target == source)
        return S_OK;
    // Everything that can fail happens on this local, so an error leaves the target as it was.
    VARIANT copy = *source;
    if (!isOpaque(copy.vt)) {
        if (copy.vt & VT_ARRAY) {
            const HRESULT hr = SafeArrayCopy(source->parray, &copy.parray);
            if (FAILED(hr))
                return hr;
        } else if (copy.vt == VT_BSTR && copy.bstrVal) {
            // Copying by length keeps null characters inside the text, at which SysAllocString()
            // would stop.
            copy.bstrVal = SysAllocStringLen(source->bstrVal, SysStringLen(source->bstrVal));
            if (!copy.bstrVal)
                return E_OUTOFMEMORY;
        } else if (isInterface(copy.vt) && copy.punkVal) {
            copy.punkVal->AddRef();
        }
    }
    // Cleared only now that the copy holds its own reference or data: the target may own the last
    // other reference to the same object.
    VariantClear(target);
    *target = copy;
    return S_OK;
}

HRESULT VariantCopyInd(VARIANT *target, const VARIANT *source)
{
    if (!target || !source)
        return E_INVALIDARG;
    const VARTYPE type = source->vt & VT_TYPEMASK;
    // 0 and 1 mark nested lists and raw bytes, which stay what they are.
    if (!(source->vt & VT_BYREF) || type <= VT_NULL)
        return VariantCopy(target, source);
    if (!source->byref)
        return E_INVALIDARG;
    if (type == VT_VARIANT && !(source->vt & VT_ARRAY)) {
        const VARIANT *inner = source->pvarVal;
        // One step only: a reference to a reference stays one.
        return VariantCopy(target, inner);
    }
    // Only a borrowed view of the referenced value, so it is never cleared; VariantCopy() makes
    // the copy that owns something.
    VARIANT seen;
    seen.vt = source->vt & ~VT_BYREF;
    size_t size = 8;
    // VT_ARRAY stays in the mask so that a referenced array of VT_I2, 0x2002, takes the default
    // and has its 8-byte pointer read, not just 2 bytes.
    switch (source->vt & (VT_ARRAY | VT_TYPEMASK)) {
    case VT_I1:
    case VT_UI1: size = 1; break;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL: size = 2; break;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_R4:
    case VT_ERROR: size = 4; break;
    default: break;
    }
    // Reads no more than the referenced variable holds. The union members start at the same
    // address, so the one belonging to the type gets its bytes.
    std::memcpy(&seen.llVal, source->byref, size);
    return VariantCopy(target, &seen);
}

HRESULT VariantChangeType(VARIANT *target, const VARIANT *source, uint16_t flags, VARTYPE type)
{
    if (!target || !source)
        return E_INVALIDARG;
    VARIANT answer, seen;
    HRESULT hr = VariantCopyInd(&seen, source);
    if (SUCCEEDED(hr))
        hr = convert(seen, flags, type, answer);
    // The copy in seen is owned and has to go on success and failure alike; if it was never made,
    // seen is still empty.
    VariantClear(&seen);
    if (FAILED(hr)) {
        return hr;
    }
    // The answer is handed over bit by bit and not cleared afterwards, so what it owns now belongs
    // to the target.
    VariantClear(target);
    *target = answer;
    return S_OK;
}

double _XGetCurrentTime()
{
    return timeToDate(QDateTime::currentDateTime());
}

QString KVariant::toQString() const
{
    HRESULT error = S_OK;
    const QString text = textOf(*this, 0, error);
    // Without this check null and error values would show as "0".
    return SUCCEEDED(error) ? text : QString();
}

bool isMissingVariant(const VARIANT &value)
{
    return value.vt == VT_EMPTY || value.vt == VT_NULL || (value.vt == VT_ERROR && value.scode == DISP_E_PARAMNOTFOUND);
}

VariantArg::VariantArg(const VARIANT &value)
    : VariantArg(&value)
{
}

// A null pointer, or a reference to nothing, leaves m_value empty, so the argument counts as
// missing.
VariantArg::VariantArg(const VARIANT *value)
{
    if (value && FAILED(VariantCopyInd(&m_value, value)))
        VariantClear(&m_value);
}

bool VariantArg::isMissing() const
{
    return isMissingVariant(m_value);
}

bool VariantArg::isNumber() const
{
    const VARTYPE t = type();
    // type() masks out VT_ARRAY, so arrays are excluded first; otherwise an array of VT_I4 would
    // pass. The range from VT_I1 to VT_UINT, 16 to 23, holds integers only.
    return !isArray() && (t == VT_R4 || t == VT_R8 || t == VT_I2 || t == VT_I4 || (t >= VT_I1 && t <= VT_UINT));
}

bool VariantArg::isText() const
{
    return !isArray() && (type() == VT_BSTR || type() == VT_LPSTR || type() == VT_LPWSTR);
}

bool VariantArg::toBool(bool missing) const
{
    KVariant answer;
    return !isMissing() && SUCCEEDED(VariantChangeType(&answer, &m_value, 0, VT_BOOL)) ? answer.boolVal != 0 : missing;
}

int32_t VariantArg::toLong(int32_t missing) const
{
    KVariant answer;
    // Missing is asked first because an empty value converts to 0 without an error, which would
    // hide the default.
    return !isMissing() && SUCCEEDED(VariantChangeType(&answer, &m_value, 0, VT_I4)) ? answer.lVal : missing;
}

double VariantArg::toDouble(double missing) const
{
    KVariant answer;
    return !isMissing() && SUCCEEDED(VariantChangeType(&answer, &m_value, 0, VT_R8)) ? answer.dblVal : missing;
}

// Returns the argument's own BSTR if it has one; otherwise the first successful conversion is kept
// in m_text and later calls return the same pointer. The caller must not free it.
BSTR VariantArg::toBstr() const
{
    if (m_value.vt == VT_BSTR)
        return m_value.bstrVal;
    if (m_text.vt != VT_BSTR && !isMissing())
        VariantChangeType(&m_text, &m_value, 0, VT_BSTR);
    return m_text.vt == VT_BSTR ? m_text.bstrVal : nullptr;
}

// The pointer is lent without a reference of its own; whoever keeps it beyond this argument has to
// call AddRef().
IUnknown *VariantArg::toUnknown() const
{
    return isInterface(m_value.vt) ? m_value.punkVal : nullptr;
}
