// Work is kept safe while people do it.
#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"

#include <QTimer>

QString KVApplication::autoRecoverFolder() const
{
    WCHAR buffer[MaxPath];
    const QString wanted = m_settings->text(Setting::AutoRecoverFilePath);
    const HRESULT hr = _zav_GetUserAutoSaveDirInfo(buffer, MaxPath, 0, wstr(wanted));
    return SUCCEEDED(hr) ? toQString(buffer) : zrt::dirs::backup();
}

int KVApplication::isBackupEnabled()
{
    return isBackupAllowed() && m_settings->number(Setting::EnableBackUp);
}

int KVApplication::getBackupMode()
{
    return m_settings->number(Setting::EnableIncBackup) ? IncrementalBackup
        : m_settings->number(Setting::AutoSave)         ? TimedBackup
                                                        : NoTimedBackup;
}

void KVApplication::setBackupMode(int mode, int minutes)
{
    if (mode < NoTimedBackup || mode > IncrementalBackup)
        return;
    m_settings->SetValue(Setting::EnableIncBackup, mode == IncrementalBackup);
    m_settings->SetValue(Setting::AutoSave, mode == TimedBackup);
    if (mode == TimedBackup)
        m_settings->SetValue(Setting::AutoSaveTimeCycle, qMax(1, minutes));
}

void KVApplication::startBackups()
{
    constexpr int Minute = 60000;
    m_backupTimer = std::make_unique<QTimer>();
    QObject::connect(m_backupTimer.get(), &QTimer::timeout, m_backupTimer.get(), [this] {
        ++m_minutes;
        const int wait = getBackupMode() == TimedBackup ? qMax(1, m_settings->number(Setting::AutoSaveTimeCycle)) : 1;
        if (isBackupEnabled() && getBackupMode() != NoTimedBackup && m_minutes >= wait) {
            m_minutes = 0;
            backUpPresentations(false);
        }
    });
    m_backupTimer->start(Minute);
    backup::cleanUp(autoRecoverFolder(), m_settings->number(Setting::BackupKeepCacheDays));
}

void KVApplication::backUpPresentations(bool atOnce)
{
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i) {
        KVPresentation *presentation = m_presentations->presentationAt(i);
        KPresentationAutoSave &saver = presentation->autoSave();
        const bool hasNews
            = atOnce ? saver.GetChangeCount() != saver.GetChangeCountAtAutoSave() : saver.isDue();
        // In the middle of a step, the document is half of something.
        const bool isReady = !presentation->IsBusy() && !presentation->undo().GetTransDepth();
        if (presentation->isSaved() || !hasNews)
            continue;
        if (atOnce)
            saver.backUp();
        else if (isReady && !KIOScheduler::isWaiting())
            saver.startBackUp();
    }
}

HRESULT KVApplication::SaveEmergencyBackups()
{
    backUpPresentations(true);
    return S_OK;
}

HRESULT KVApplication::DropEmergencyBackupRecords()
{
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i)
        m_presentations->presentationAt(i)->autoSave().removeBackup();
    return S_OK;
}
