#include "vyn/application/backup/backup_schedule.h"

#include "vyn/application/application.h"

// Milliseconds.
constexpr int Pause = 3000, LongestWait = 30000, Retry = 15000, Minute = 60000;

BackupSchedule::BackupSchedule(KVApplication *application)
    : m_application(application)
{
    m_timer.setSingleShot(true);
    QObject::connect(&m_timer, &QTimer::timeout, &m_timer, [this] { backUp(); });
}

void BackupSchedule::workChanged()
{
    const int mode = m_application->getBackupMode();
    if (!m_application->isBackupEnabled() || mode == IKDisableBackup::NoTimedBackup)
        return;
    const bool isFirst = !m_timer.isActive();
    if (mode == IKDisableBackup::TimedBackup) {
        if (isFirst)
            m_timer.start(qMax(1, m_application->settings()->number(Setting::AutoSaveTimeCycle)) * Minute);
        return;
    }
    if (isFirst)
        m_sinceFirstChange.start();
    // Who never pauses gets a backup, too.
    m_timer.start(int(qBound<qint64>(0, LongestWait - m_sinceFirstChange.elapsed(), Pause)));
}

void BackupSchedule::backUp()
{
    // Some are in the middle of something, or take long to write.
    if (!m_application->backUpPresentations(false))
        m_timer.start(Retry);
}
