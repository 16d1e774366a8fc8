/*
 * Supplies string functions known from Windows for 16-bit text, on top of Qt and the standard
 * library. One group manages BSTR, which keeps its length in front of the text and so may contain
 * zeros; another measures, compares and parses zero-terminated text. The functions that fill
 * buffers rest on wcsncpy_s, which cuts what doesn't fit and still ends the text with a zero.
 */
#include "core/base/strings.h"

#include <QFileInfo>

#include <climits>
#include <cstdlib>

namespace {

/// The text begins this many bytes after its memory block, so that it is aligned; the length lies in the last four.
constexpr size_t BstrHeader = 8;
// Twice this is 0x7FFFFFFE, so the length in bytes still fits in 32 bits.
constexpr uint32_t LongestBstr = 0x3FFFFFFF;

char *blockOf(const OLECHAR *bstr)
{
    return reinterpret_cast<char *>(const_cast<OLECHAR *>(bstr)) - BstrHeader;
}

}

BSTR SysAllocString(const OLECHAR *text)
{
    return text ? SysAllocStringLen(text, uint32_t(wcslen(text))) : nullptr;
}

BSTR SysAllocStringLen(const OLECHAR *text, uint32_t length)
{
    if (length > LongestBstr)
        return nullptr;
    const uint32_t bytes = length * sizeof(OLECHAR);
    // calloc clears the block, so the ending zero is there already, and a null text gives a string
    // of zeros for the caller to fill.
    auto *block = static_cast<char *>(std::calloc(1, BstrHeader + bytes + sizeof(OLECHAR)));
    if (!block)
        return nullptr;
    // The length counts bytes without the ending zero: "abc" stores 6 in bytes 4 to 7 of the
    // block, and its text starts at 8.
    std::memcpy(block + BstrHeader - sizeof bytes, &bytes, sizeof bytes);
    if (text)
        std::memcpy(block + BstrHeader, text, bytes);
    return reinterpret_cast<BSTR>(block + BstrHeader);
}

BOOL SysReAllocString(BSTR *text, const OLECHAR *source)
{
    // A null source has length 0 and so gives an empty string, not a null one.
    return SysReAllocStringLen(text, source, uint32_t(wcslen(source)));
}

BOOL SysReAllocStringLen(BSTR *text, const OLECHAR *source, uint32_t length)
{
    BSTR fresh = SysAllocStringLen(source, length);
    if (!fresh)
        return 0;
    // The source may be part of the old text, so that one goes last.
    SysFreeString(std::exchange(*text, fresh));
    return 1;
}

void SysFreeString(BSTR text)
{
    if (text)
        std::free(blockOf(text));
}

// Needs a pointer made by the allocating functions above, because it reads the four bytes before
// the text. Null counts as empty.
uint32_t SysStringByteLen(const OLECHAR *bstr)
{
    uint32_t bytes = 0;
    if (bstr)
        std::memcpy(&bytes, blockOf(bstr) + BstrHeader - sizeof bytes, sizeof bytes);
    return bytes;
}

uint32_t SysStringLen(const OLECHAR *bstr)
{
    return SysStringByteLen(bstr) / sizeof(OLECHAR);
}

BSTR bstrFrom(const QString &text)
{
    return SysAllocStringLen(wstr(text), uint32_t(text.size()));
}

QString bstrToQString(const OLECHAR *bstr)
{
    return bstr ? QString::fromUtf16(bstr, int(SysStringLen(bstr))) : QString();
}

size_t wcslen(const WCHAR *text)
{
    return text ? std::char_traits<WCHAR>::length(text) : 0;
}

int wcscmp(const WCHAR *a, const WCHAR *b)
{
    return wcsncmp(a, b, size_t(-1));
}

int wcsncmp(const WCHAR *a, const WCHAR *b, size_t count)
{
    a = a ? a : u"";
    b = b ? b : u"";
    for (; count; --count, ++a, ++b) {
        if (*a != *b)
            return *a < *b ? -1 : 1;
        if (!*a)
            break;
    }
    return 0;
}

int _wcsicmp(const WCHAR *a, const WCHAR *b)
{
    return _wcsnicmp(a, b, size_t(-1));
}

int _wcsnicmp(const WCHAR *a, const WCHAR *b, size_t count)
{
    a = a ? a : u"";
    b = b ? b : u"";
    for (; count; --count, ++a, ++b) {
        // Folding goes unit by unit, so one character can't match two, and surrogate pairs are
        // compared as they are.
        const ushort x = QChar(*a).toCaseFolded().unicode(), y = QChar(*b).toCaseFolded().unicode();
        if (x != y)
            return x < y ? -1 : 1;
        if (!*a)
            break;
    }
    return 0;
}

const WCHAR *wcschr(const WCHAR *text, WCHAR c)
{
    for (; text; ++text) {
        // This comes before the test for the end, so a search for 0 finds the ending zero.
        if (*text == c)
            return text;
        if (!*text)
            break;
    }
    return nullptr;
}

int32_t wcstol(const WCHAR *text, const WCHAR **end, int base)
{
    const QByteArray digits = toQString(text).toLatin1();
    char *stop = nullptr;
    const long long value = std::strtoll(digits.constData(), &stop, base);
    if (end)
        *end = text + (stop - digits.constData());
    // Values beyond 32 bits stop at the nearest limit: "3000000000" gives 2147483647.
    return int32_t(std::clamp<long long>(value, INT_MIN, INT_MAX));
}

double wcstod(const WCHAR *text, const WCHAR **end)
{
    const WCHAR *at = text ? text : u"";
    while (*at == ' ' || (*at >= '\t' && *at <= '\r'))
        ++at;
    const WCHAR *last = at;
    if (*last == '+' || *last == '-')
        ++last;
    const WCHAR *digits = last;
    int count = 0;
    for (bool point = false; (*last >= '0' && *last <= '9') || (!point && *last == '.'); ++last) {
        point = point || *last == '.';
        count += *last != '.';
    }
    // An exponent counts only when digits follow, since last moves past it with the first of them:
    // "2e-3" is taken whole, while "2e" ends before the e.
    if (count && (*last == 'e' || *last == 'E')) {
        const WCHAR *exponent = last + 1;
        if (*exponent == '+' || *exponent == '-')
            ++exponent;
        for (; *exponent >= '0' && *exponent <= '9'; ++exponent)
            last = exponent + 1;
    }
    // Without a single digit nothing was read, so the end goes back to the very start, before
    // spaces and sign.
    if (end)
        *end = count ? last : text;
    Q_UNUSED(digits)
    // Unlike the C function, QString knows no locale here.
    return count ? QString::fromUtf16(at, int(last - at)).toDouble() : 0;
}

bool wcsncpy_s(WCHAR *target, size_t capacity, const WCHAR *source, size_t count)
{
    if (!target || !capacity)
        return false;
    const size_t wanted = std::min(count, wcslen(source));
    // One place is kept for the ending zero: "abcd" with a capacity of 3 leaves "ab", and the
    // result is false.
    const size_t length = std::min(wanted, capacity - 1);
    // The two texts may overlap, which move allows and copy wouldn't.
    std::char_traits<WCHAR>::move(target, source ? source : u"", length);
    target[length] = 0;
    return length == wanted;
}

bool wcscat_s(WCHAR *target, size_t capacity, const WCHAR *source)
{
    const size_t used = wcslen(target);
    // The old ending zero is overwritten: "ab" in 5 places leaves 3, enough for two characters and
    // a new zero.
    return used < capacity && wcsncpy_s(target + used, capacity - used, source);
}

bool copyText(WCHAR *target, size_t capacity, const QString &source)
{
    return wcsncpy_s(target, capacity, wstr(source), size_t(source.size()));
}

void _wsplitpath_s(const WCHAR *path, WCHAR *drive, size_t driveSize, WCHAR *folder, size_t folderSize, WCHAR *name,
    size_t nameSize, WCHAR *extension, size_t extensionSize)
{
    const QString whole = toQString(path).replace(QLatin1Char('\\'), QLatin1Char('/'));
    const int nameAt = whole.lastIndexOf(QLatin1Char('/')) + 1;
    int pointAt = whole.lastIndexOf(QLatin1Char('.'));
    // A point before the name belongs to a folder. In a.b/c it is at 1 and the name at 4, so the
    // extension is empty.
    if (pointAt < nameAt)
        pointAt = whole.size();
    // A drive letter stays with the folder, whose slashes all point forward: C:\a\b.txt gives
    // C:/a/, b and .txt.
    copyText(drive, driveSize, QString());
    copyText(folder, folderSize, whole.left(nameAt));
    copyText(name, nameSize, whole.mid(nameAt, pointAt - nameAt));
    copyText(extension, extensionSize, whole.mid(pointAt));
}

int32_t MulDiv(int32_t number, int32_t numerator, int32_t denominator)
{
    if (denominator == 0)
        return -1;
    int64_t product = int64_t(number) * numerator;
    int64_t divisor = denominator;
    if (divisor < 0) {
        divisor = -divisor;
        product = -product;
    }
    // Half the divisor, with the sign of the product, rounds halves away from zero: 5 * 1 / 2
    // becomes (5 + 1) / 2 = 3, and -5 gives -3.
    const int64_t half = product < 0 ? -(divisor / 2) : divisor / 2;
    const int64_t answer = (product + half) / divisor;
    return answer > INT_MAX || answer < INT_MIN ? -1 : int32_t(answer);
}
