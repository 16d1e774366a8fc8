#include "vyn/application/presentation/saving/auto_save.h"

#include "core/base/files.h"
#include "core/runtime/log.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QFile>

KPresentationAutoSave::KPresentationAutoSave(KVPresentation *presentation)
    : KObjectPart(static_cast<vynoldapi::_Presentation *>(presentation))
    , m_presentation(presentation)
{
}

int KPresentationAutoSave::GetChangeCount()
{
    return m_presentation->changeCount();
}

QString KPresentationAutoSave::GetBackupExtension()
{
    const KPresentation *document = m_presentation->coreDocument();
    return document && const_cast<KPresentation *>(document)->hasVbaProject() ? QStringLiteral(".pptm")
                                                                              : QStringLiteral(".pptx");
}

HRESULT KPresentationAutoSave::DoAutoBackup(const WCHAR *path)
{
    if (!path || !m_presentation->coreDocument())
        return E_INVALIDARG;
    const int format = GetBackupExtension() == QLatin1String(".pptm") ? FormatPptm : FormatPptx;
    const HRESULT hr = writePresentationFile(m_presentation, toQString(path), format, FileRights::OwnerOnly);
    KxLogger::writeOperation(m_presentation,
        SUCCEEDED(hr) ? QStringLiteral("doAutoBackup_SUCCEED") : QStringLiteral("doAutoBackup_OTHER"), true);
    if (SUCCEEDED(hr)) {
        zavNotify notify(NotifyBackupEnded, m_presentation);
        m_presentation->FireCoreNotify(&notify);
    }
    return hr;
}

void KPresentationAutoSave::recoverFrom(const QString &path)
{
    m_backup = path;
    m_recovering = true;
    backup::hold(path);
}

bool KPresentationAutoSave::isDue() const
{
    // Documents with long films take long to write.
    constexpr int SmallestPause = 50;
    return m_presentation->changeCount() != m_backedUp
        && (!m_sinceBackup.isValid() || m_sinceBackup.elapsed() >= m_duration * SmallestPause);
}

HRESULT KPresentationAutoSave::backUp()
{
    const QString path = backup::nameFor(
        m_presentation->application()->autoRecoverFolder(), m_presentation->fullPath(), GetBackupExtension());
    if (path.isEmpty())
        return E_FAIL;
    const int changes = GetChangeCount();
    m_sinceBackup.start();
    const HRESULT hr = DoAutoBackup(wstr(path));
    m_duration = m_sinceBackup.elapsed();
    if (FAILED(hr))
        return hr;
    // The older one goes only now. Until the document itself is saved, it is still what a crash left.
    const bool recovering = m_recovering;
    removeBackup();
    m_recovering = recovering;
    m_backup = path;
    m_backedUp = changes;
    backup::hold(path);
    return S_OK;
}

void KPresentationAutoSave::removeBackup()
{
    if (!m_backup.isEmpty())
        backup::remove(m_backup);
    m_backup.clear();
    m_recovering = false;
}
