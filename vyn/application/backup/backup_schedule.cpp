#include "vyn/application/backup/backup_schedule.h"

#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"

// Seconds.
constexpr int Retry = 2, Minute = 60;
/// How long people do nothing before a backup, and how long it waits for that.
struct Patience {
    int pause, longestWait;
};
constexpr Patience kSoon = { 3, 30 }, kSmart = { 20, 5 * Minute };

BackupSchedule::BackupSchedule(KVApplication *application)
    : m_application(application)
{
    m_timer.setSingleShot(true);
    QObject::connect(&m_timer, &QTimer::timeout, &m_timer, [this] { backUp(); });
}

void BackupSchedule::workChanged()
{
    const int mode = m_application->getBackupMode();
    if (!m_application->isBackupEnabled())
        return;
    const bool isFirst = !m_timer.isActive();
    if (mode == IKDisableBackup::TimedBackup) {
        if (isFirst)
            m_timer.start(qMax(1, m_application->settings()->number(Setting::AutoSaveTimeCycle)) * Minute * backup::second);
        return;
    }
    if (isFirst)
        m_sinceFirstChange.start();
    // Who never pauses gets a backup, too.
    const Patience patience = mode == IKDisableBackup::SmartBackup ? kSmart : kSoon;
    m_timer.start(int(qBound<qint64>(0, patience.longestWait * backup::second - m_sinceFirstChange.elapsed(), patience.pause * backup::second)));
}

void BackupSchedule::backUp()
{
    // Some are in the middle of something, or still being written.
    if (!m_application->backUpPresentations(false))
        m_timer.start(Retry * backup::second);
}
