#pragma once
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/status_texts.h"
#include "vyn/application/presentation/object_part.h"
#include "vyn/io/filters/io_scheduler.h"

#include <QElapsedTimer>

#include <functional>
#include <map>

class KVPresentation;

/// Backs a presentation up for the case that the program or the computer fails.
class KPresentationAutoSave final : public KObjectPart<IKAutoSaveCallBack> {
public:
    explicit KPresentationAutoSave(KVPresentation *presentation);
    ~KPresentationAutoSave() override { showText({}); }

    /// The document was opened from this backup of a crashed run, which goes once its work is safe elsewhere.
    void recoverFrom(const QString &path);
    bool isRecovering() const { return m_recovering; }
    /// When the recovered backup was written, for people.
    QString backupTime() const { return m_backupTime; }
    /// Something changed since the last backup, and backups take little of the user's time.
    bool isDue() const;
    /// Writes a new backup and drops the one before; at once, without events.
    HRESULT backUp();
    /// The same while people go on working. tried: folders that took no backup of this presentation a moment ago.
    void startBackUp(QStringList tried = {});
    /// What backups hold and the document doesn't yet, such as the speaker's ink until the end of his show, or macros that aren't
    /// saved. `put` brings it in, in a step that is taken back. Null ends it.
    void setPending(const QString &what, std::function<void()> put);
    /// No backup has all of the work.
    bool hasMore() const;
    /// Something is about to change.
    void beforeChange();
    /// The document itself is about to be saved.
    void stopBackUp() { m_work.cancel(); }
    /// The document is safe on the disk.
    void removeBackup();
    /// People gave it up. They find it among the backups if that was a slip.
    void putBackupAside();

    HRESULT DoAutoBackup(const WCHAR *path) override;
    QString GetBackupExtension() override;
    int GetChangeCount() override;
    int GetChangeCountAtAutoSave() override { return m_backedUp; }
    void MarkAutoSaved() override { m_backedUp = GetChangeCount(); }
    /// The document is safe on the disk as it was then; a newer backup stays.
    void savedAt(int changes);

private:
    struct Backup;
    HRESULT begin(const QString &folder, bool beside);
    HRESULT finish(Backup &backup, HRESULT written);
    HRESULT tell(HRESULT result);
    void showText(const QString &text);
    void forgetBackup();
    int format();

    KVPresentation *const m_presentation;
    QString m_backup; ///< the latest; empty when there is none
    int m_backedUp = 0;
    std::map<QString, std::function<void()>> m_pending;
    int m_pendingChanges = 0, m_pendingBackedUp = 0;
    qint64 m_duration = 0; ///< of the last backup, milliseconds
    QElapsedTimer m_sinceBackup;
    bool m_recovering = false;
    QString m_backupTime;
    zbase::tv_stdptr<IKStatusTexts> m_shownOn; ///< where people read that one is written
    std::shared_ptr<Backup> m_current; ///< the one that is being written
    KIOScheduler m_work; ///< ends before what it works with
};
