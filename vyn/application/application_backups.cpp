// Work is kept safe while people do it.
#include "core/base/files.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"

// The path from the settings goes to _zav_GetUserAutoSaveDirInfo as a wish, and what counts is the
// folder it writes into the buffer. When that call fails, zrt::dirs::backup() stands in, so a
// caller gets a folder in either case.
QString KVApplication::autoRecoverFolder() const
{
    WCHAR buffer[MaxPath];
    const QString wanted = m_settings->text(Setting::AutoRecoverFilePath);
    const HRESULT hr = _zav_GetUserAutoSaveDirInfo(buffer, MaxPath, 0, wstr(wanted));
    return SUCCEEDED(hr) ? toQString(buffer) : zrt::dirs::backup();
}

int KVApplication::isBackupEnabled()
{
    // Add-ins of the suite have a say, too.
    const auto says = [this](Setting::Id setting, char answer) { return m_settings->text(setting) == QLatin1Char(answer); };
    // A program hosted in the framework reads its own pair of settings. The texts must match
    // exactly: "1" forces backups, "0" turns them off, and an unset or different text does
    // neither.
    const bool isForced = says(s_isFrameworkHosted ? Setting::EmbedForceAutoBackupEnabled : Setting::ForceAutoBackupEnabled, '1'),
               isOff = says(s_isFrameworkHosted ? Setting::EmbedAutoBackupEnabled : Setting::AutoBackupEnabled, '0');
    // An edition may go without backups, or leave people no choice.
    constexpr uint32_t Backups = 0x1000077;
    // Where the edition doesn't support the switch, backups count as wanted whatever EnableBackUp
    // says. A "0" in isOff still beats that, and beats the forced setting too.
    const bool isWanted = m_settings->number(Setting::EnableBackUp) || isForced || !zrt::product::isSupported(QStringLiteral("EnableBackupSwitch"));
    return isBackupAllowed() && _zav_QueryFeatureState(Backups) && isWanted && !isOff;
}

int KVApplication::getBackupMode()
{
    // Both settings must be on. This is asked before AutoSave, so incremental wins when both modes
    // are set.
    const bool isIncremental = m_settings->number(Setting::EnableIncBackup) && m_settings->number(Setting::IncBackupAvailable);
    return isIncremental                            ? IncrementalBackup
        : m_settings->number(Setting::AutoSave)         ? TimedBackup
                                                        : SmartBackup;
}

void KVApplication::setBackupMode(int mode, int minutes)
{
    // The range check relies on SmartBackup being the lowest value and IncrementalBackup the
    // highest.
    if (mode < SmartBackup || mode > IncrementalBackup)
        return;
    // Both switches are written for each mode. An old EnableIncBackup left on could hide
    // TimedBackup from getBackupMode().
    m_settings->SetValue(Setting::EnableIncBackup, mode == IncrementalBackup);
    m_settings->SetValue(Setting::AutoSave, mode == TimedBackup);
    // At least one minute is stored, so 0 or -5 becomes 1. The other modes leave the last interval
    // as it was.
    if (mode == TimedBackup)
        m_settings->SetValue(Setting::AutoSaveTimeCycle, qMax(1, minutes));
}

bool KVApplication::backUpPresentations(bool atOnce)
{
    // False means that some presentation still has work to back up and none was started for it
    // now. One that isn't due yet, is busy or is inside a transaction counts as such.
    bool isComplete = true;
    for (uint32_t i = 0; i < m_presentations->GetCount(); ++i) {
        KVPresentation *presentation = m_presentations->presentationAt(i);
        KPresentationAutoSave &saver = presentation->autoSave();
        if (!saver.hasMore())
            continue;
        // In the middle of a step, the document is half of something.
        const bool isReady = saver.isDue() && !presentation->IsBusy() && !presentation->undo().GetTransDepth();
        // atOnce goes past the checks for due, busy and open transactions.
        if (atOnce)
            saver.backUp();
        else if (isReady && !KIOScheduler::isWaiting())
            saver.startBackUp();
        // What is on its way holds all until now.
        isComplete = isComplete && (!saver.hasMore() || (!atOnce && isReady && !KIOScheduler::isWaiting()));
    }
    return isComplete;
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
