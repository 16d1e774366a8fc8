#pragma once
#include "core/base/filter_medium.h"
#include "core/base/new_file.h"
#include "core/base/ptr.h"
#include "vyn/io/filters/filter_service.h"

#include <memory>

class KPptBreakIO;
class KVPresentation;

/// A presentation on its way to the disk: written beside its target, read again, and then put in its place in one move.
/// What is there already stays whole until then, and after every failure. Lives on the window's thread.
class KPresentationFile {
public:
    explicit KPresentationFile(const QString &path, FileRights rights = FileRights::Usual);
    ~KPresentationFile();
    KPresentationFile(const KPresentationFile &) = delete;

    /// Describes the presentation as it is now.
    HRESULT take(KVPresentation *presentation, int format);
    /// The same, but most slides wait for writeBeside() or describeRest().
    HRESULT begin(KVPresentation *presentation, int format);
    /// Before anything changes: the file holds what was there when it began.
    void describeRest();
    /// The file that is replaced gets a copy in that folder.
    void keepOriginalIn(const QString &folder) { m_originals = folder; }
    /// Slow, on any thread: packs, encrypts, looks whether it can be opened again. `work` may be null.
    HRESULT write(IBreakIO *work);
    /// On a worker's thread, after begin(): first the window's thread describes a few slides at a time, and does other things in
    /// between.
    HRESULT writeBeside(KPptBreakIO *work);
    /// The new file until it has its place; empty where the old one's content changes.
    QString written() const { return m_isBeside ? m_file.name() : QString(); }
    /// Where others may put another one in its place at once. Not valid elsewhere.
    const ReadContents::Digest &contents() const { return m_contents; }
    /// Films and the like whose disk has gone, which that left out.
    const QStringList &missing() const { return m_missing; }
    /// Quick: it takes its place, while the known file is there; else FileChanged. Only where files can't be replaced, people wait.
    HRESULT place(const FileFacts &known);

private:
    HRESULT writeNew(IBreakIO *work);
    /// For files that may be changed in a folder that may not: their content has to change in place.
    HRESULT overwrite();
    HRESULT takeTurn(double seconds);

    const QString m_path;
    NewFile m_file;
    bool m_isBeside = true; ///< else the folder takes no new files
    QString m_temporary; ///< in its stead
    tagFILTERMEDIUM m_medium; ///< the one of them that is written
    KFilterMediumGuardian m_guardian { m_medium };
    QString m_originals, m_backups;
    QStringList m_missing;
    ReadContents::Digest m_contents;
    HRESULT m_described = S_OK; ///< S_FALSE: there is more
    bool m_inTurn = false;
    zbase::tv_stdptr<IKSnapshot> m_snapshot;
    zbase::tv_stdptr<KVPresentation> m_custom; ///< a listener writes its file
    FilterReader m_reader; ///< opens it again
};
