/*
 * Binds a fake document to the style helper and checks which service reaches an object that is
 * drawn. The object records its arguments, so the test can compare them after each call. The order
 * of the steps counts: the first drawing has to happen before any service is bound.
 */
#include "vyn/ui/views/diagram_style_helper.h"

#include "core/base/com_object.h"

#include <gtest/gtest.h>

namespace {

struct StyleService : zbase::KFakeUnknown<IKDgmStyleService> { };

struct StyledObject : zbase::KNonAddRefReleaseUnknown<IKDgmStyleObject> {
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        // Answers for a single interface and clears the pointer for others, as COM expects of a
        // failed query.
        const bool isMine = id == iidOf<IKDgmStyleObject>();
        *out = isMine ? static_cast<IKDgmStyleObject *>(this) : nullptr;
        return isMine ? S_OK : E_NOINTERFACE;
    }
    HRESULT DrawStyle(int32_t a, int32_t b, int32_t c, int32_t d, IKDgmStyleService *with) override
    {
        numbers = { a, b, c, d };
        service = with;
        return S_OK;
    }
    std::vector<int32_t> numbers;
    IKDgmStyleService *service = nullptr;
};

struct Document : zbase::KFakeUnknown<IKDgmStyleServices> {
    HRESULT GetService(const GUID &id, void **out) override
    {
        *out = id == iidOf<IKDgmStyleService>() ? &service : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    StyleService service;
};

}

TEST(DiagramStyles, objectsAreDrawnWithTheServiceOfTheirDocument)
{
    StyledObject object;
    StyleService other;
    Document document;
    KDefectCodeHandlingHelper::KxVynDrawDgmStyleHelper helper;
    EXPECT_TRUE(helper.drawStyle(&object, 1, 2, 3, 4));
    EXPECT_FALSE(object.service) << "nothing is bound yet";
    EXPECT_FALSE(helper.bindStyleService(nullptr));
    EXPECT_TRUE(helper.bindStyleService(&document));
    EXPECT_TRUE(helper.drawStyle(&object, 5, 6, 7, 8));
    EXPECT_EQ(object.service, &document.service);
    EXPECT_EQ(object.numbers, (std::vector<int32_t> { 5, 6, 7, 8 }));
    // A service stands here where a drawable object is expected; the helper has to report success
    // all the same.
    EXPECT_TRUE(helper.drawStyle(&other, 1, 2, 3, 4)) << "not every object has styles";
}
