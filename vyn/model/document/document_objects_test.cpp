/*
 * Makes each of the three classes by its id, then checks that a pool made this way hands out one
 * object for equal numbers and another for different ones.
 */
#include "vyn/model/document/document_objects.h"

#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/presentation_for_tests.h"

#include <gtest/gtest.h>

using zbase::tv_stdptr;

TEST(DocumentObjects, AreMadeByClass)
{
    tv_stdptr<IPresentation> made, none;
    tv_stdptr<IColorSchemeDataPool> pool;
    tv_stdptr<IKDataLayer> layer;
    _zav_CreateDataLayer(layer.put());
    const auto make = [&](const GUID &type, const GUID &face, auto *out) { return createDocumentObject(type, face, reinterpret_cast<void **>(out), layer.get()); };
    EXPECT_EQ(S_OK, make(guidFromText(documentClass::Presentation), iidOf<IPresentation>(), made.put()));
    ASSERT_TRUE(made);
    // Locals go in reverse order, the data layer's pointer before the presentation's, so the
    // presentation is ended here.
    dynamic_cast<KPresentation *>(made.get())->terminate();
    ASSERT_EQ(S_OK, make(guidFromText(documentClass::ColorSchemePool), iidOf<IColorSchemeDataPool>(), pool.put()));
    // This class exists but lacks the interface; the next id names an interface and no class, so
    // the error differs.
    EXPECT_EQ(E_NOINTERFACE, make(guidFromText(documentClass::CanvasTool), iidOf<IPresentation>(), none.put()));
    EXPECT_EQ(E_FAIL, make(iidOf<IPresentation>(), iidOf<IPresentation>(), none.put()));

    const uint32_t red[] = { 0xFF0000, 1 }, blue[] = { 0xFF, 1 };
    tv_stdptr<IColorSchemeData> first, same, other;
    pool->getOrCreate(red, 2, first.put());
    pool->getOrCreate(red, 2, same.put());
    pool->getOrCreate(blue, 2, other.put());
    EXPECT_EQ(first.get(), same.get());
    EXPECT_NE(first.get(), other.get());
}
