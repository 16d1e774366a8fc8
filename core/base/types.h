/*
 * Gives the interfaces one vocabulary of integer widths, small geometry structs, ids and result
 * codes, so that their layout does not depend on the platform's own long or wchar_t. The names are
 * mostly plain aliases: HRESULT, BOOL and LONG are one type to the compiler, which can neither
 * overload on them nor warn when they are mixed. S_OK is 0, so a result tested like a BOOL reads
 * the wrong way round; SUCCEEDED and FAILED are the tests to use.
 */
#pragma once
// Fixed-width system types, result codes and identifiers that every interface speaks.
#include <cstdint>
#include <cstring>

using WCHAR = char16_t;
using OLECHAR = char16_t;
using BSTR = char16_t *;
using BOOL = int32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using DWORD = uint32_t;
using WORD = uint16_t;
using BYTE = uint8_t;
using UINT = uint32_t;
using VARIANT_BOOL = int16_t;
// All 16 bits are set, so ~VARIANT_TRUE is VARIANT_FALSE. It is not 1: compare with VARIANT_FALSE
// when any nonzero value should count as true.
constexpr VARIANT_BOOL VARIANT_TRUE = -1;
constexpr VARIANT_BOOL VARIANT_FALSE = 0;

/// A value slot that holds an integer (sign-extended, read back through int32_t) or a pointer.
using ZVALUE = intptr_t;
using WPARAM = ZVALUE;
using LPARAM = ZVALUE;

using HWND = uintptr_t;
using HMODULE = void *;
using COLORREF = uint32_t; ///< 0x00BBGGRR

struct POINT {
    int32_t x = 0, y = 0;
};

struct SIZE {
    int32_t cx = 0, cy = 0;
};

/// Right and bottom lie outside.
struct RECT {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    // From left 10 to right 30 the width is 20, covering 10 to 29. It is negative when the sides
    // are swapped, so ask isEmpty first.
    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
    bool isEmpty() const { return right <= left || bottom <= top; }
    friend bool operator==(const RECT &a, const RECT &b)
    {
        // Compares the sides themselves: two empty rectangles at different places are not equal.
        return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
    }
    friend bool operator!=(const RECT &a, const RECT &b) { return !(a == b); }
};

using HRESULT = int32_t;
// Only the sign counts, so S_FALSE, NotHandled and NotRouted succeed too; code that must tell them
// from S_OK has to compare the value.
constexpr bool SUCCEEDED(HRESULT hr) { return hr >= 0; }
constexpr bool FAILED(HRESULT hr) { return hr < 0; }

// The cast is needed because a value such as 0x80004005 is too large for int32_t; it becomes
// -2147467259, and the top bit turns into the sign that marks failure.
#define Z_RESULT(name, value) constexpr HRESULT name = static_cast<HRESULT>(value)
Z_RESULT(S_OK, 0);
Z_RESULT(S_FALSE, 1);
Z_RESULT(NotHandled, 0x20001); ///< "ask the next": any other answer ends the routing of an event
Z_RESULT(NotRouted, 0x20002); ///< the main window's router found no taker
Z_RESULT(E_NOTIMPL, 0x80004001);
Z_RESULT(E_NOINTERFACE, 0x80004002);
Z_RESULT(E_POINTER, 0x80004003);
Z_RESULT(E_ABORT, 0x80004004);
Z_RESULT(E_FAIL, 0x80004005);
Z_RESULT(E_UNEXPECTED, 0x8000FFFF);
Z_RESULT(E_PENDING, 0x8000000A);
Z_RESULT(E_ACCESSDENIED, 0x80070005);
Z_RESULT(E_OUTOFMEMORY, 0x8007000E);
Z_RESULT(E_INVALIDARG, 0x80070057);
Z_RESULT(E_DISKFULL, 0x80070070);
Z_RESULT(E_PRIVILEGE, 0x80070522);
Z_RESULT(DISP_E_MEMBERNOTFOUND, 0x80020003);
Z_RESULT(DISP_E_PARAMNOTFOUND, 0x80020004);
Z_RESULT(DISP_E_TYPEMISMATCH, 0x80020005);
Z_RESULT(DISP_E_UNKNOWNNAME, 0x80020006);
Z_RESULT(DISP_E_OVERFLOW, 0x8002000A);
Z_RESULT(DISP_E_BADINDEX, 0x8002000B);
Z_RESULT(DV_E_FORMATETC, 0x80040064);
Z_RESULT(DV_E_CLIPFORMAT, 0x8004006A);
Z_RESULT(OLE_E_NOTRUNNING, 0x80040005);
Z_RESULT(REGDB_E_CLASSNOTREG, 0x80040154);
Z_RESULT(CO_E_CLASSSTRING, 0x800401F3);
Z_RESULT(TYPE_E_CANTLOADLIBRARY, 0x80029C4A);
Z_RESULT(STG_E_FILENOTFOUND, 0x80030002);
Z_RESULT(STG_E_PATHNOTFOUND, 0x80030003);
// Differs from E_ACCESSDENIED, so a test for one does not catch the other.
Z_RESULT(STG_E_ACCESSDENIED, 0x80030005);
Z_RESULT(STG_E_FILEALREADYEXISTS, 0x80030050);
Z_RESULT(STG_E_MEDIUMFULL, 0x80030070);
Z_RESULT(STG_E_INVALIDFUNCTION, 0x80030001);
Z_RESULT(STG_E_INVALIDHEADER, 0x800300FB);
Z_RESULT(STG_E_WRITEFAULT, 0x8003001D);
Z_RESULT(STG_E_READFAULT, 0x8003001E);
Z_RESULT(STG_E_INVALIDNAME, 0x800300FC);
Z_RESULT(SaveCancelled, 0x8004000C);
// These codes have the top bit set as well, so FAILED holds for them.
Z_RESULT(IndexPastEnd, 0xFFF10001);
Z_RESULT(EditLocked, 0xFFF10020);
Z_RESULT(IoUnknownFormat, 0xFFF40002);
Z_RESULT(IoNoAcceptor, 0xFFF40004);
Z_RESULT(IoPasswordNeeded, 0xFFF40006);
Z_RESULT(IoStoppedByUser, 0xFFF40009); ///< never shown
Z_RESULT(IoCipherA, 0xFFF4000A);
Z_RESULT(IoCipherB, 0xFFF4000B);
Z_RESULT(IoCipherModuleMissing, 0xFFF4000C);
Z_RESULT(IoWrittenToBeChecked, 0xFFF4000E);
Z_RESULT(IoAlreadyTold, 0xFFF40010);
Z_RESULT(IoNoReadPermission, 0xFFF40012);
Z_RESULT(IoRightsServer, 0xFFF40013);
Z_RESULT(IoSecretLabel, 0xFFF40016);
Z_RESULT(IoOwnMessage, 0xFFF40017);
Z_RESULT(IoUnknownError, 0xFFF4001A);
Z_RESULT(RenameExists, 0xFFF20001);
Z_RESULT(RenameOther, 0xFFF20011);
Z_RESULT(RenameOldFileStays, 0xFFF20012);
Z_RESULT(RenameBadName, 0xFFF20013);
Z_RESULT(RenameDiskFull, 0xFFF20014);
Z_RESULT(RenameLockA, 0xFFF20015);
Z_RESULT(RenameLockB, 0xFFF20016);
Z_RESULT(RenameInUse, 0xFFF20017);
#undef Z_RESULT

struct GUID {
    uint32_t Data1;
    uint16_t Data2, Data3;
    uint8_t Data4[8];

    // Comparing bytes works because the fields, 4 + 2 + 2 + 8, fill 16 bytes without padding.
    friend bool operator==(const GUID &a, const GUID &b) { return std::memcmp(&a, &b, sizeof a) == 0; }
    friend bool operator!=(const GUID &a, const GUID &b) { return !(a == b); }
};
using IID = GUID;
using CLSID = GUID;
