/*
 * Checks conversions at the edges of their ranges, arguments read through references, and who owns
 * the elements of an array. Conversions run from a table, while ownership is followed by counting
 * the references to one object through each copy and release.
 */
#include "core/base/variant.h"
#include "core/base/com_object.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Sets type and bits directly, for types without a constructor. Only for types that own nothing,
// as the destructor would free the bits of a BSTR or an interface as a pointer.
KVariant typed(VARTYPE type, int64_t bits)
{
    KVariant value;
    value.vt = type;
    value.llVal = bits;
    return value;
}

struct Thing : zbase::KUnknown<IUnknown> { };

}

TEST(Variant, convertsWithinRange)
{
    // The text is the answer converted once more by toQString(), which passes no flags, so a true
    // VT_BOOL reads "-1". Failed cases expect "" because the answer is left empty.
    const struct {
        KVariant from;
        VARTYPE to;
        HRESULT result;
        QString text;
    } cases[] = {
        { 2.5, VT_I4, S_OK, "2" }, // halves go to the even neighbour
        { 3.5, VT_I4, S_OK, "4" },
        { -0.5, VT_UI1, S_OK, "0" },
        { 1e10, VT_I4, DISP_E_OVERFLOW, "" },
        { NAN, VT_I4, DISP_E_OVERFLOW, "" },
        { 9223372036854775808.0, VT_I8, DISP_E_OVERFLOW, "" },
        { -1, VT_UI4, DISP_E_OVERFLOW, "" },
        { typed(VT_UI4, 0xFFFFFFFF), VT_I4, DISP_E_OVERFLOW, "" },
        { typed(VT_UI8, -1), VT_BSTR, S_OK, "18446744073709551615" },
        { u" 42 ", VT_I2, S_OK, "42" },
        { u"1.5", VT_R8, S_OK, "1.5" },
        { u"True", VT_BOOL, S_OK, "-1" },
        { u"red", VT_I4, DISP_E_TYPEMISMATCH, "" },
        { u"", VT_I4, DISP_E_TYPEMISMATCH, "" },
        { true, VT_I4, S_OK, "-1" },
        { 0.1, VT_BSTR, S_OK, "0.1" },
        { 7, VT_BOOL, S_OK, "-1" },
        { KVariant(), VT_I4, S_OK, "0" },
        { KVariant::fromDate(45000.5), VT_BSTR, S_OK, "2023-03-15T12:00:00" },
        { KVariant::fromDate(-1.25), VT_BSTR, S_OK, "1899-12-29T06:00:00" },
        { u"2023-03-15T12:00:00", VT_DATE, S_OK, "2023-03-15T12:00:00" },
        { typed(VT_CY, 12345), VT_R8, S_OK, "1.2345" },
        { KVariant::missing(), VT_I4, DISP_E_TYPEMISMATCH, "" },
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        KVariant answer;
        EXPECT_EQ(cases[i].result, VariantChangeType(&answer, &cases[i].from, 0, cases[i].to)) << "case " << i;
        EXPECT_EQ(cases[i].text.toStdString(), answer.toQString().toStdString()) << "case " << i;
    }
}

TEST(Variant, argumentsAreReadThroughReferences)
{
    KVariant inner(5);
    VARIANT outer;
    outer.vt = VT_BYREF | VT_VARIANT;
    outer.pvarVal = &inner;
    EXPECT_EQ(5, VariantArg(outer).toLong());
    // VariantCopyInd() refuses the null pointer, and the constructor turns that failure into a
    // missing argument.
    outer.pvarVal = nullptr;
    EXPECT_TRUE(VariantArg(outer).isMissing());

    int16_t small = -3;
    VARIANT number;
    number.vt = VT_BYREF | VT_I2;
    number.piVal = &small;
    const VariantArg argument(number);
    EXPECT_TRUE(argument.isNumber());
    EXPECT_EQ("-3", toQString(argument.toBstr()));
    EXPECT_FALSE(VariantArg(KVariant(true)).isNumber());
    // Text that is no number gives the default, just as a missing argument does.
    EXPECT_EQ(9, VariantArg(KVariant(u"x")).toLong(9));
    EXPECT_EQ(9, VariantArg(KVariant::missing()).toLong(9));

    // A nested list is nobody's to free or follow.
    int list = 0;
    VARIANT opaque;
    opaque.vt = VT_BYREF;
    opaque.byref = &list;
    EXPECT_EQ(&list, KVariant(opaque).byref);
}

TEST(SafeArray, ownsItsElements)
{
    const int32_t before = zbase::moduleLockCount();
    auto *thing = new Thing;
    // The indexes run from 1 to 3, so 4 is the first one outside.
    SAFEARRAY *array = SafeArrayCreateVector(VT_VARIANT, 1, 3);
    const int32_t first = 1, last = 3, outside = 4;
    {
        const KVariant object(thing), text(u"abc");
        EXPECT_EQ(S_OK, SafeArrayPutElement(array, &first, &object));
        EXPECT_EQ(S_OK, SafeArrayPutElement(array, &last, &text));
        EXPECT_EQ(DISP_E_BADINDEX, SafeArrayPutElement(array, &outside, &text));
    }
    // One reference from the creation, one from the array and one from this call: the array took
    // its own, since object is gone by now.
    EXPECT_EQ(3u, thing->AddRef());
    thing->Release();

    // Takes over the array, so clearing whole destroys it and no SafeArrayDestroy() is needed.
    KVariant whole;
    whole.vt = VT_ARRAY | VT_VARIANT;
    whole.parray = array;
    {
        const KVariant copy(whole);
        KVariant element;
        EXPECT_EQ(S_OK, SafeArrayGetElement(copy.parray, &last, &element));
        EXPECT_EQ("abc", element.toQString());
        int32_t bound = 0;
        SafeArrayGetUBound(copy.parray, 1, &bound);
        EXPECT_EQ(3, bound);
        // The copied array adds a reference of its own, which makes four with this call.
        EXPECT_EQ(4u, thing->AddRef());
        thing->Release();
    }
    whole = KVariant();
    // With both arrays gone, the reference from the creation is the last.
    EXPECT_EQ(0u, thing->Release());
    // The second index would be 2147483648, beyond int32_t.
    EXPECT_EQ(nullptr, SafeArrayCreateVector(VT_I4, INT32_MAX, 2));
    EXPECT_EQ(before, zbase::moduleLockCount());
}
