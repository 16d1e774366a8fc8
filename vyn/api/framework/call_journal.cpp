/*
 * Turns reported calls of automation objects into lines of the operation log. keepCallJournal
 * reads the setting and, if it fits, installs a finder that hands out the one journal; from then
 * on noteInCallJournal writes as well, for changes that no call reports.
 */
#include "vyn/api/framework/call_journal.h"

#include "core/base/bin_writer.h"
#include "core/base/com_object.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "vyn/api/framework/call_record_data.h"

#include <QCryptographicHash>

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
        // The readable block ends each value with a line break. Trimming drops the last one and
        // the others become spaces, so that a call stays one log entry.
        const QByteArray values = binary_rw::readable(record.arguments).trimmed().replace('\n', ' ');
        KxLogger::writeOperation(this, QStringLiteral("Api Calling: %1.%2 %3 %4").arg(QString::fromUtf8(record.className),
                QString::fromUtf8(record.method), QString::fromUtf8(record.signature), QString::fromUtf8(values)));
    }

private:
    BOOL m_isEnabled = 1;
};

}

static bool s_isKept = false;

void keepCallJournal()
{
    const int wanted = _zav_RegQueryValueI(RootVyn, u"Backup", u"IncbackupAutoTest", 0);
    // With the default 0 the finder is left as it was, and s_isKept stays false.
    if (wanted != 1 && wanted != 2)
        return;
    s_isKept = true;
    setMacroRecorderFinder([](IKApplication *) -> IKMacroRecorder * {
        static CallJournal journal;
        return &journal;
    });
}

void noteInCallJournal(const char *className, const char *method, const QByteArray &bytes)
{
    // Large data would swell the log; size and SHA-1 are enough to compare it.
    if (s_isKept)
        KxLogger::writeOperation(nullptr, QStringLiteral("Api Calling: %1.%2 lsvr %3 bytes %4").arg(QLatin1String(className), QLatin1String(method)).arg(bytes.size())
                .arg(QLatin1String(QCryptographicHash::hash(bytes, QCryptographicHash::Sha1).toHex())));
}
