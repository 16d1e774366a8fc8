#pragma once
#include "core/base/byte_source.h"
#include "core/drawing/data_mgr.h"

#include <memory>

/// A sound or film as players open it: a file, or what lies in a document.
class PlayedMedium {
public:
    PlayedMedium() = default;
    explicit PlayedMedium(const QString &path);
    /// Players read it where it lies, so nobody waits for a copy. What is packed there comes apart beside the window.
    explicit PlayedMedium(const zbase::ByteSourcePtr &data);
    /// folder: from which linked files count.
    PlayedMedium(IKExObjAtom *medium, const QString &folder);

    /// Null when the file is no medium of its own. What lies in a document is looked at by whoever plays it.
    const std::shared_ptr<class MediumBytes> &bytes() const { return m_bytes; }

private:
    std::shared_ptr<MediumBytes> m_bytes;
};
