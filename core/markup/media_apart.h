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
/// Of any part of such a package. Null when there is no such part.
zbase::ByteSourcePtr wholeSource(const Package &package, const QString &part, const std::vector<zbase::ByteSourcePtr> &list);

}
