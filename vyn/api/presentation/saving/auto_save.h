#pragma once
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/presentation/object_part.h"

class KVPresentation;

/// Backs a presentation up for the case that the program or the computer fails.
class KPresentationAutoSave final : public KObjectPart<IKAutoSaveCallBack> {
public:
    explicit KPresentationAutoSave(KVPresentation *presentation);

    /// The document was opened from this backup of a crashed run, which goes once its work is safe elsewhere.
    void recoverFrom(const QString &path) { m_backup = path, m_recovering = true; }
    bool isRecovering() const { return m_recovering; }
    /// Writes a new backup and drops the one before.
    HRESULT backUp();
    /// The document is safe on the disk, or given up.
    void removeBackup();

    HRESULT DoAutoBackup(const WCHAR *path) override;
    QString GetBackupExtension() override;
    int GetChangeCount() override;
    int GetChangeCountAtAutoSave() override { return m_backedUp; }
    void MarkAutoSaved() override { m_backedUp = GetChangeCount(); }

private:
    KVPresentation *const m_presentation;
    QString m_backup; ///< the latest; empty when there is none
    int m_backedUp = 0;
    bool m_recovering = false;
};
