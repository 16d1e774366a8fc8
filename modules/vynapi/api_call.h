#pragma once
// One call of a script into an automation interface: arguments checked and converted, results collected.
#include "core/base/ptr.h"
#include "core/base/variant.h"

#include <QString>

#include <vector>

namespace script {

struct Member;

/// As people write it; empty for what has no short form.
QString written(const VARIANT &value);

class Call {
public:
    explicit Call(std::vector<KVariant> arguments) : m_arguments(std::move(arguments)) { }

    /// Converts the arguments to what the member wants. Empty when they fit, else what is wrong, for a person.
    QString fit(const Member &member);

    // An argument that was left out gives the second value.
    int32_t integer(size_t n, int32_t missing = 0) const { return at(n).vt == VT_EMPTY ? missing : at(n).lVal; }
    double real(size_t n, double missing = 0) const { return at(n).vt == VT_EMPTY ? missing : at(n).dblVal; }
    bool truth(size_t n, int missing = 0) const { return at(n).vt == VT_EMPTY ? missing != 0 : at(n).boolVal != 0; }
    BSTR text(size_t n) const { return at(n).bstrVal; }
    VARIANT &variant(size_t n) { return m_arguments[n]; }
    const SAFEARRAY *array(size_t n) const { return at(n).vt & VT_ARRAY ? at(n).parray : nullptr; }
    IUnknown *object(size_t n) const { return at(n).vt == VT_UNKNOWN ? at(n).punkVal : nullptr; }
    /// The object by another interface; lives as long as the call.
    void *object(size_t n, const GUID &iid);

    // Each takes over what the interface handed out, and answers the outcome unchanged.
    template <class T>
    HRESULT giveNumber(HRESULT hr, T value)
    {
        m_result = number(value);
        return hr;
    }
    /// Days as astronomers count them become a date.
    HRESULT giveDay(HRESULT hr, double value)
    {
        constexpr double FirstDate = 2415018.5;
        m_result = KVariant::fromDate(value - FirstDate);
        return hr;
    }
    HRESULT giveTruth(HRESULT hr, int value)
    {
        m_result = KVariant(value != 0);
        return hr;
    }
    HRESULT giveText(HRESULT hr, BSTR value);
    HRESULT giveVariant(HRESULT hr, const VARIANT &value);
    /// Every automation interface begins with IUnknown, so its pointer serves as one.
    HRESULT giveObject(HRESULT hr, void *value);

    template <class T>
    void giveOut(T value)
    {
        m_outs.push_back(number(value));
    }
    void giveOutTruth(int value) { m_outs.push_back(KVariant(value != 0)); }
    void giveOut(BSTR value);
    void giveOut(const VARIANT &value);
    template <class T>
    void giveOut(T *value)
    {
        m_outs.push_back(takeObject(value));
    }

    const KVariant &result() const { return m_result; }
    const std::vector<KVariant> &outs() const { return m_outs; }

private:
    void gather(size_t first);
    const VARIANT &at(size_t n) const { return m_arguments[n]; }
    /// What somebody sets to 0.1 also reads as 0.1, though the member keeps fewer digits.
    static double asWritten(float value);
    static KVariant takeObject(void *value);
    template <class T>
    static KVariant number(T value)
    {
        if constexpr (std::is_same_v<T, float>)
            return KVariant(asWritten(value));
        else if constexpr (std::is_floating_point_v<T> || sizeof(T) > 4)
            return KVariant(double(value));
        else
            return KVariant(int32_t(value));
    }

    std::vector<KVariant> m_arguments, m_outs;
    std::vector<zbase::tv_stdptr<IUnknown>> m_faces;
    KVariant m_result;
};

}
