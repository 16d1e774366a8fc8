#pragma once
#include "core/markup/package.h"

namespace opc {

/// For a package that somebody takes apart again at once: the next one that this thread begins while this lives holds only the
/// places of its pictures, sounds and films in the list, which gets their sources. Nobody reads them for it.
class MediaApart {
public:
    explicit MediaApart(std::vector<zbase::ByteSourcePtr> *list);
    ~MediaApart();
    MediaApart(const MediaApart &) = delete;
};
/// While it lives, packages that this thread writes are whole without media whose disk or server has gone. Else one film keeps
/// people from saving all they wrote.
class MissingMedia {
public:
    MissingMedia();
    ~MissingMedia();
    MissingMedia(const MissingMedia &) = delete;
    /// The names of those that were left empty.
    const QStringList &names() const { return m_names; }

private:
    friend class PackageWriter;
    QStringList m_names;
};
/// Of any part of such a package. Null when there is no such part.
zbase::ByteSourcePtr wholeSource(const Package &package, const QString &part, const std::vector<zbase::ByteSourcePtr> &list);

}
