#pragma once
// 16-bit text: counted strings of the automation interfaces, value strings, and the old helpers for plain buffers.
#include "core/base/types.h"

#include <QString>

#include <cstddef>
#include <string>

// ---- BSTR: zero-terminated text with its byte length in front. Null is the empty text. ----

BSTR SysAllocString(const OLECHAR *text); ///< null for null
BSTR SysAllocStringLen(const OLECHAR *text, uint32_t length); ///< text may be null: zeros
/// Replaces *text; 0 when memory is short, and *text is then unchanged.
BOOL SysReAllocString(BSTR *text, const OLECHAR *source);
BOOL SysReAllocStringLen(BSTR *text, const OLECHAR *source, uint32_t length);
void SysFreeString(BSTR text);
uint32_t SysStringLen(const OLECHAR *bstr);
uint32_t SysStringByteLen(const OLECHAR *bstr);

/// A new BSTR that the caller frees.
BSTR bstrFrom(const QString &text);
/// The whole text of a BSTR, zeros inside included.
QString bstrToQString(const OLECHAR *bstr);

// ---- Plain 16-bit buffers ----

inline QString toQString(const WCHAR *text)
{
    return text ? QString::fromUtf16(text) : QString();
}
/// The text's own buffer, for calls that take a WCHAR pointer; valid as long as the text is unchanged.
inline const WCHAR *wstr(const QString &text)
{
    return reinterpret_cast<const WCHAR *>(text.utf16());
}

size_t wcslen(const WCHAR *text); ///< 0 for null
int wcscmp(const WCHAR *a, const WCHAR *b);
int wcsncmp(const WCHAR *a, const WCHAR *b, size_t count);
int _wcsicmp(const WCHAR *a, const WCHAR *b);
int _wcsnicmp(const WCHAR *a, const WCHAR *b, size_t count);
const WCHAR *wcschr(const WCHAR *text, WCHAR c);
int32_t wcstol(const WCHAR *text, const WCHAR **end, int base);
double wcstod(const WCHAR *text, const WCHAR **end); ///< point as decimal sign, in every locale

/// Copies what fits and always ends the text; false when it was cut.
bool wcsncpy_s(WCHAR *target, size_t capacity, const WCHAR *source, size_t count = size_t(-1));
bool wcscat_s(WCHAR *target, size_t capacity, const WCHAR *source);
bool copyText(WCHAR *target, size_t capacity, const QString &source);

/// Splits a path into folder (with its last "/"), name and extension (with its point). Any target may be null.
void _wsplitpath_s(const WCHAR *path, WCHAR *drive, size_t driveSize, WCHAR *folder, size_t folderSize, WCHAR *name,
    size_t nameSize, WCHAR *extension, size_t extensionSize);

/// number * numerator / denominator in 64 bits, halves away from zero; -1 when the denominator is 0 or it does not fit.
int32_t MulDiv(int32_t number, int32_t numerator, int32_t denominator);

namespace zbase {

/// One value for a text with placeholders.
class FormatValue {
public:
    enum Kind { Integer, Unsigned, Real, Text };

    FormatValue(int32_t value) : kind(Integer), integer(value) { }
    FormatValue(int64_t value) : kind(Integer), integer(value), width(8) { }
    FormatValue(long long value) : kind(Integer), integer(value), width(8) { }
    FormatValue(uint32_t value) : kind(Unsigned), integer(value) { }
    FormatValue(uint64_t value) : kind(Unsigned), integer(int64_t(value)), width(8) { }
    FormatValue(WCHAR value) : kind(Unsigned), integer(value) { }
    FormatValue(char value) : kind(Integer), integer(value) { }
    FormatValue(double value) : kind(Real), real(value) { }
    FormatValue(const WCHAR *value) : kind(Text), text(::toQString(value)) { }
    FormatValue(const char *value) : kind(Text), text(QString::fromUtf8(value)) { }
    FormatValue(const QString &value) : kind(Text), text(value) { }

    Kind kind;
    int64_t integer = 0;
    double real = 0;
    QString text;
    int width = 4; ///< bytes of an integer, for %x of negative numbers
};

/// printf with checked values: a translated text with wrong placeholders gives a wrong text, never a crash.
/// Knows flags, width, precision, "%1$s" positions and d i u x X o c s f e g %.
QString formatText(const QString &format, const FormatValue *values, size_t count);

template <class... Values>
QString wformat(const WCHAR *format, const Values &...values)
{
    const FormatValue list[] = { FormatValue(0), FormatValue(values)... };
    return formatText(::toQString(format), list + 1, sizeof...(values));
}

/// A 16-bit text as a value.
class tv_wstring {
public:
    tv_wstring() = default;
    tv_wstring(const WCHAR *text) : m_text(text ? text : u"") { } ///< null is the empty text
    tv_wstring(const WCHAR *text, size_t length) : m_text(text, text ? length : 0) { }
    tv_wstring(const QString &text) : m_text(wstr(text), size_t(text.size())) { }
    tv_wstring(std::u16string text) : m_text(std::move(text)) { }

    const WCHAR *c_str() const { return m_text.c_str(); }
    size_t size() const { return m_text.size(); }
    size_t length() const { return m_text.size(); }
    bool empty() const { return m_text.empty(); }
    void clear() { m_text.clear(); }
    WCHAR operator[](size_t index) const { return m_text[index]; }
    WCHAR &operator[](size_t index) { return m_text[index]; }

    QString toQString() const { return QString::fromUtf16(m_text.data(), int(m_text.size())); }
    /// A new BSTR that the caller frees.
    BSTR toBstr() const { return SysAllocStringLen(c_str(), uint32_t(size())); }
    const std::u16string &str() const { return m_text; }

    tv_wstring &operator+=(const tv_wstring &other) { return m_text += other.m_text, *this; }
    tv_wstring &operator+=(WCHAR c) { return m_text += c, *this; }
    friend tv_wstring operator+(tv_wstring a, const tv_wstring &b) { return a += b; }
    friend bool operator==(const tv_wstring &a, const tv_wstring &b) { return a.m_text == b.m_text; }
    friend bool operator!=(const tv_wstring &a, const tv_wstring &b) { return a.m_text != b.m_text; }
    friend bool operator<(const tv_wstring &a, const tv_wstring &b) { return a.m_text < b.m_text; }

    template <class... Values>
    static tv_wstring format(const WCHAR *format, const Values &...values)
    {
        return wformat(format, values...);
    }

private:
    std::u16string m_text;
};

using tv_string = std::string;

/// Owns a BSTR.
class tv_bstr {
public:
    tv_bstr() = default;
    tv_bstr(const WCHAR *text) : m_text(SysAllocString(text)) { }
    tv_bstr(const QString &text) : m_text(bstrFrom(text)) { }
    tv_bstr(const tv_bstr &other) : m_text(other.m_text ? SysAllocStringLen(other.m_text, other.length()) : nullptr) { }
    tv_bstr(tv_bstr &&other) noexcept : m_text(other.detach()) { }
    ~tv_bstr() { SysFreeString(m_text); }
    tv_bstr &operator=(tv_bstr other) noexcept
    {
        std::swap(m_text, other.m_text);
        return *this;
    }

    BSTR get() const { return m_text; }
    operator const WCHAR *() const { return m_text; }
    uint32_t length() const { return SysStringLen(m_text); }
    bool empty() const { return length() == 0; }
    QString toQString() const { return bstrToQString(m_text); }

    /// For out-parameters: frees what it held first.
    BSTR *put()
    {
        attach(nullptr);
        return &m_text;
    }
    void attach(BSTR text)
    {
        SysFreeString(m_text);
        m_text = text;
    }
    BSTR detach() { return std::exchange(m_text, nullptr); }

    friend bool operator==(const tv_bstr &a, const tv_bstr &b) { return a.toQString() == b.toQString(); }
    friend bool operator!=(const tv_bstr &a, const tv_bstr &b) { return !(a == b); }

private:
    BSTR m_text = nullptr;
};

}

/// Like zbase::wformat into a buffer: the length written, -1 when it was cut. The buffer always ends with zero.
template <class... Values>
int _snwprintf(WCHAR *target, size_t capacity, const WCHAR *format, const Values &...values)
{
    const QString text = zbase::wformat(format, values...);
    return copyText(target, capacity, text) ? text.size() : -1;
}
