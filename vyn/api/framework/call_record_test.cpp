/*
 * Calls three setters and methods of a shape with a recorder in place, and checks the record of
 * each. The recorder converts every call at once inside called, because the arguments are there
 * only during it. Together the calls cover a float, a text and an enum.
 */
#include "vyn/api/framework/call_record_data.h"

#include "core/base/bin_writer.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

struct CallRecords : ShapesTest { };

TEST_F(CallRecords, tellWhatWasCalledWithWhat)
{
    struct Journal : zbase::KNonAddRefReleaseUnknown<IKMacroRecorder> {
        HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
        BOOL IsRecording() override { return 1; }
        HRESULT EnableRecording(BOOL on) override { return enabled = on, S_OK; }
        BOOL IsRecordingEnabled() override { return enabled; }
        void called(const zavMacroNotify &call) override { records.push_back(callRecordOf(call)); }
        BOOL enabled = 1;
        std::vector<ApiCallRecordData> records;
    };
    static Journal journal;
    // Made before the recorder is installed, so that making the shape adds no records.
    const auto shape = box();
    setMacroRecorderFinder([](IKApplication *) -> IKMacroRecorder * { return &journal; });
    shape->put_Left(40);
    shape->put_Name(zbase::tv_bstr("Box").get());
    shape->Flip(oldapi::zavFlipVertical);
    // Taken out before the assertions, since a failing ASSERT leaves the test at once and the
    // recorder would stay for later tests.
    setMacroRecorderFinder(nullptr);
    // Also guards the three references below.
    ASSERT_EQ(3u, journal.records.size());
    const ApiCallRecordData &left = journal.records[0], &name = journal.records[1], &flip = journal.records[2];
    EXPECT_EQ("KVynShape.put_Left lf 0=40\n", left.className + '.' + left.method + ' ' + left.signature + ' ' + binary_rw::readable(left.arguments));
    EXPECT_EQ("put_Name lbs 0=Box\n", name.method + ' ' + name.signature + ' ' + binary_rw::readable(name.arguments));
    EXPECT_EQ("Flip lTTE_ZavFlipCmd 0=1\n", flip.method + ' ' + flip.signature + ' ' + binary_rw::readable(flip.arguments));
}
