#include "vyn/application/exit_monitor.h"

#include "core/runtime/exec_guard.h"
#include "core/runtime/services.h"
#include "core/runtime/settings_store.h"

#include <QFileInfo>

constexpr int OpenWork = 7; ///< among the operations that a crash report lists

void KExceptExitMonitor::update(int documents, int modified)
{
    if (documents == m_documents && modified == m_modified)
        return;
    m_documents = documents;
    m_modified = modified;
    const QByteArray record = QByteArray::number(documents) + '|' + QByteArray::number(modified);
    KExceptExitOpChecker::getInstance()->EnterOp(OpenWork, nullptr, record.constData());
}

void KExceptExitMonitor::setClosed()
{
    KExceptExitOpChecker::getInstance()->LeaveOp(OpenWork, nullptr);
}

static void report(const QString &event, const QString &name, const QString &value)
{
    ZDcInfoC::instance()->postGeneralEvent(event,
        { { QStringLiteral("version"), ZDcInfoCDetail::getVersion() }, { QStringLiteral("oper"), name },
            { QStringLiteral("info"), value } });
}

void reportEarlierRuns()
{
    KSettingsStore &store = KSettingsStore::user();
    const QString runs = QStringLiteral("6.0/vyn/ExceptExitInfo"), operations = QStringLiteral("6.0/vyn/ExceptExitOp");
    for (const QString &name : store.valueNames(runs)) {
        if (QFileInfo::exists(QStringLiteral("/proc/") + name.section(QLatin1Char('-'), -1)))
            continue;
        report(QStringLiteral("tob_public_monitor_exit"), name, store.value(runs, name).toString());
        store.removeValue(runs, name);
    }
    for (const QString &name : store.valueNames(operations)) {
        report(QStringLiteral("tob_public_monitor_crash"), name, store.value(operations, name).toString());
        store.removeValue(operations, name);
    }
}
