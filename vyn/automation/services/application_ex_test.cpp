/*
 * Tests the add-in services of a running test program from the outside, by interface only. The
 * first half sends an event into the event source and expects a registered listener to hear it;
 * the second sends a file medium from record to object and back and expects a copy that stands by
 * itself.
 */
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"

#include "core/base/com_object.h"

#include <gtest/gtest.h>

namespace {

struct Listener final : zbase::KNonAddRefReleaseUnknown<IEventNotify> {
    HRESULT QueryInterface(const GUID &, void **out) override { return *out = nullptr, E_NOINTERFACE; }
    HRESULT Notify(IUnknown *, int32_t event, int32_t, const WCHAR *name, int32_t *) override
    {
        // Number and name are joined into one text, so a single comparison checks both.
        told = QString::number(event) + toQString(name);
        return S_OK;
    }
    QString told;
};

}

TEST(ApplicationServices, modulesTellEventsAndTakeMediaAsRecords)
{
    TestProgram program;
    const auto services = zbase::queryInterface<oldapi::_ApplicationEx>(static_cast<IKCoreObject *>(program.application));
    ASSERT_TRUE(services);

    Listener listener;
    program.application->registerEventSink(&listener);
    zbase::tv_stdptr<IEventNotify> source;
    ASSERT_EQ(S_OK, services->QueryInterface(guidFromText("4A6AA1F5-4B40-452F-95B7-7578EC5B6DA0"), source.putVoid()));
    int32_t answer = 0;
    source->Notify(services.get(), EventAfterOpen, 0, u"a.pptx", &answer);
    EXPECT_EQ(QString::number(EventAfterOpen) + QLatin1String("a.pptx"), listener.told);
    // The listener lives on the stack, so it has to be taken off before the test returns.
    program.application->unregisterEventSink(&listener);

    tagFILTERMEDIUM given, taken;
    given.kind = MediumFile;
    given.name = SysAllocString(u"/b.pptx");
    // Set up before the checks that follow, since a failing ASSERT returns at once and their
    // destructors still run then.
    const KFilterMediumGuardian first(given), second(taken);
    zbase::tv_stdptr<IKFilterMedium> medium;
    ASSERT_EQ(S_OK, services->ConvertFilterMediumToMedium(&given, medium.put()));
    ASSERT_EQ(S_OK, services->ConvertMediumToFilterMedium(medium.get(), &taken));
    // Let go before the name is read: text merely borrowed from the medium would no longer be
    // valid in the next check.
    medium.reset();
    EXPECT_EQ(QStringLiteral("/b.pptx"), toQString(taken.name)) << "it is a copy";
    EXPECT_EQ(E_INVALIDARG, services->ConvertMediumToFilterMedium(nullptr, &taken));
}
