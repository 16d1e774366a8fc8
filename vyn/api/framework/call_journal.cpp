#include "vyn/api/framework/call_journal.h"

#include "core/base/bin_writer.h"
#include "core/base/com_object.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "vyn/api/framework/call_record_data.h"

namespace {

class CallJournal final : public zbase::KNonAddRefReleaseUnknown<IKMacroRecorder> {
public:
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    BOOL IsRecording() override { return 1; }
    HRESULT EnableRecording(BOOL on) override { return m_isEnabled = on, S_OK; }
    BOOL IsRecordingEnabled() override { return m_isEnabled; }
    void called(const zavMacroNotify &call) override
    {
        const ApiCallRecordData record = callRecordOf(call);
        const QByteArray values = binary_rw::readable(record.arguments).trimmed().replace('\n', ' ');
        KxLogger::writeOperation(this, QStringLiteral("Api Calling: %1.%2 %3 %4").arg(QString::fromUtf8(record.className),
                QString::fromUtf8(record.method), QString::fromUtf8(record.signature), QString::fromUtf8(values)));
    }

private:
    BOOL m_isEnabled = 1;
};

}

void keepCallJournal()
{
    const int wanted = _zav_RegQueryValueI(RootVyn, u"Backup", u"IncbackupAutoTest", 0);
    if (wanted != 1 && wanted != 2)
        return;
    setMacroRecorderFinder([](IKApplication *) -> IKMacroRecorder * {
        static CallJournal journal;
        return &journal;
    });
}
