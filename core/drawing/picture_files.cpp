#include "core/drawing/picture_files.h"

#include "core/runtime/texts.h"

namespace drawing {

static WorkInParts s_work = [](const QString &, int count, const std::function<void(int part)> &make) {
    for (int part = 0; part < count; ++part)
        make(part);
    return HRESULT(S_OK);
};

void setWorkInParts(WorkInParts work)
{
    s_work = work;
}

HRESULT readPictureFiles(const QStringList &paths, const IKPictureStore *store, std::vector<PictureFile> *out)
{
    const auto *own = dynamic_cast<const PictureStore *>(store);
    const StoredBytes stored = own ? own->storedBytes() : StoredBytes();
    out->resize(size_t(paths.size()));
    return s_work(NamedText("Insert Picture").text(), paths.size(), [&](int part) {
        PictureFile &picture = (*out)[size_t(part)];
        picture = readPictureFile(paths[part]);
        picture.bytes = stored.sameAs(picture.bytes);
    });
}

}
