/*
 * Reads chosen picture files as parts of one task, makes small previews and remembers the folder
 * of the last choice. The parts run through s_work, one after the other until setWorkInParts puts
 * another function there.
 */
#include "core/drawing/picture_files.h"

#include "core/base/budget.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/runtime/texts.h"

#include <QFileInfo>
#include <QStandardPaths>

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
    // Sized before the work starts: a part writes just its own element, so threads need no lock
    // and the vector doesn't move under them.
    out->resize(size_t(paths.size()));
    return s_work(NamedText("Insert Picture").text(), paths.size(), [&](int part) {
        PictureFile &picture = (*out)[size_t(part)];
        picture = readPictureFile(paths[part]);
        picture.bytes = stored.sameAs(picture.bytes);
    });
}

QImage smallPicture(const QString &path, const QSize &room)
{
    constexpr int64_t Work = 1500000;
    Budget budget(Work);
    const Budget::Use measured(&budget);
    // A file whose suffix names no known format isn't opened, and ends as a null image.
    const bool isNamedSo = zpt::pictureFormat(QFileInfo(path).suffix().toLatin1());
    const zbase::ByteSourcePtr bytes = isNamedSo ? readPictureFile(path).bytes : nullptr;
    const auto picture = zpt::VariantImage::fromRawData(bytes ? bytes->read() : QByteArray());
    const QSize size(picture.orgWidth(), picture.orgHeight());
    const bool isLarger = size.width() > room.width() || size.height() > room.height();
    // Shrinks but doesn't enlarge: 4000 x 3000 in a room of 200 x 200 becomes 200 x 150.
    return picture.generateRasterImage(isLarger ? size.scaled(room, Qt::KeepAspectRatio).expandedTo({ 1, 1 }) : size).toImage();
}

static QString &lastFolder()
{
    static QString folder = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    return folder;
}

QString pictureFolder() { return lastFolder(); }
void setPictureFolder(const QString &folder) { lastFolder() = folder; }

}
