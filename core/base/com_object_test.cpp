/*
 * Checks that a counted object with two interfaces has one identity, refuses a foreign interface
 * and is destroyed once, and that an id is read from text. The object count is compared with its
 * start, so leaks of other tests don't matter.
 */
#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <gtest/gtest.h>

using namespace zbase;

namespace {

struct IBird : IUnknown {
    virtual int wings() = 0;
};
struct IFish : IUnknown {
    virtual int fins() = 0;
};
struct IRock : IUnknown { };

}
Z_NAMED_IID(IBird)
Z_IID(IFish, "62EFEBDA-BED0-405D-A60F-B26F167A1748")
Z_NAMED_IID(IRock)

namespace {

int s_destroyed = 0;

/// Touches its own count while it dies, as objects with children do.
class FlyingFish : public IBird, public IFish {
    Z_MAP_BEGIN(FlyingFish)
    Z_ITEM(IBird)
    Z_ITEM(IFish)
    Z_MAP_END
public:
    int wings() override { return 2; }
    int fins() override { return 7; }
    // The count starts at DyingCount here and returns to it. If it started at 0, this Release
    // would delete the object again.
    void zimpFinalRelease()
    {
        IBird *self = this;
        self->AddRef();
        self->Release();
    }
    virtual ~FlyingFish() { ++s_destroyed; }
};

}

TEST(ComObject, hasOneIdentityAndDiesOnce)
{
    const int32_t before = moduleLockCount();
    s_destroyed = 0;
    {
        auto fish = adoptPtr(KComObject<FlyingFish>::create());
        auto bird = fish.query<IBird>();
        auto asFish = bird.query<IFish>();
        ASSERT_TRUE(bird && asFish);
        EXPECT_EQ(7, asFish->fins());
        EXPECT_EQ(bird.query<IUnknown>(), asFish.query<IUnknown>());

        // Not null at first, so that the test sees the failed query clear it.
        void *out = this;
        EXPECT_EQ(E_NOINTERFACE, bird->QueryInterface(iidOf<IRock>(), &out));
        EXPECT_EQ(nullptr, out);
        EXPECT_EQ(before + 1, moduleLockCount());
    }
    EXPECT_EQ(1, s_destroyed);
    EXPECT_EQ(before, moduleLockCount());
}

TEST(Guid, readsText)
{
    const GUID id = guidFromText("62EFEBDA-BED0-405D-A60F-B26F167A1748");
    EXPECT_EQ(0x62EFEBDAu, id.Data1);
    EXPECT_EQ(0x405D, id.Data3);
    EXPECT_EQ(0x48, id.Data4[7]);
}
