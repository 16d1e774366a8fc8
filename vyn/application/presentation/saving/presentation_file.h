#pragma once
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/ptr.h"
#include "vyn/io/filters/filter_service.h"

#include <memory>

class KVPresentation;

/// A presentation on its way to the disk: written beside its target, read again, and then put in its place in one move.
/// What is there already stays whole until then, and after every failure. Lives on the window's thread.
class KPresentationFile {
public:
    explicit KPresentationFile(const QString &path, FileRights rights = FileRights::Usual);
    ~KPresentationFile();
    KPresentationFile(const KPresentationFile &) = delete;

    /// Quick: describes the presentation as it is now.
    HRESULT take(KVPresentation *presentation, int format);
    /// Slow, on any thread: packs, encrypts, looks whether it can be opened again. `work` may be null.
    HRESULT write(IBreakIO *work);
    /// Quick: it takes its place.
    HRESULT place();

private:
    HRESULT overwrite() const;

    const QString m_path;
    const FileRights m_rights;
    bool m_isBeside = true; ///< else the folder takes no new files
    tagFILTERMEDIUM m_medium; ///< the new file
    KFilterMediumGuardian m_guardian { m_medium };
    QString m_temporary; ///< its name
    std::shared_ptr<KFileReplacement> m_replacement;
    zbase::tv_stdptr<IKSnapshot> m_snapshot;
    FilterReader m_reader; ///< opens it again
};
