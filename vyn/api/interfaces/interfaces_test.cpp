// All interfaces together, and an object behind one that stands on a shared one.
#include "core/api/chart_enums.h"
#include "core/api/maths.h"
#include "core/api/theme.h"
#include "core/base/core_object.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/chart.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/options.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/presentations.h"
#include "vyn/api/interfaces/print.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/api/interfaces/windows.h"

#include <gtest/gtest.h>

namespace {
class Group : public KCoreObject<vynoldapi::GroupShapes> {
    // The shared interface has its own entry here beside the derived one, and the test asks for it
    // by its own id.
    Z_MAP_BEGIN(Group)
    Z_ITEM(vynoldapi::GroupShapes)
    Z_ITEM(oldapi::ZavGroupShapes)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    IKCoreObject *GetItem(uint32_t) override { return nullptr; }
    uint32_t GetCount() override { return 3; }
    // Takes its number from GetCount, so callers of either interface get the same 3.
    HRESULT get_Count(int32_t *result) override
    {
        *result = int32_t(GetCount());
        return S_OK;
    }
    HRESULT _Item(int32_t, oldapi::ZavShape **) override { return E_NOTIMPL; }
    HRESULT _Range(VARIANT, oldapi::ZavShapeRange **) override { return E_NOTIMPL; }
    HRESULT Item(VARIANT, vynoldapi::Shape **) override { return E_NOTIMPL; }
    HRESULT Range(VARIANT, vynoldapi::ShapeRange **) override { return E_NOTIMPL; }
};
}

TEST(ApiInterfaces, AnObjectAnswersAsTheSharedInterfaceToo)
{
    const auto group = zbase::adoptPtr<vynoldapi::GroupShapes>(zbase::KComObject<Group>::create());
    zbase::tv_stdptr<oldapi::ZavGroupShapes> shared;
    // Asserted, not merely expected: a failure ends the test here, before the calls below go
    // through a null pointer.
    ASSERT_EQ(group->QueryInterface(iidOf<oldapi::ZavGroupShapes>(), shared.putVoid()), S_OK);
    // Starts at a value other than 3, so a call that wrote nothing would fail the comparison.
    int32_t count = 0;
    EXPECT_EQ(shared->get_Count(&count), S_OK);
    EXPECT_EQ(count, 3);
    // Group doesn't override GetObjectKind, so this number comes from its bases, even when asked
    // through the shared interface.
    EXPECT_EQ(shared->GetObjectKind(), 0x80000428u);
}
