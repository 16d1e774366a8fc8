#pragma once
#include "core/drawing/picture_store.h"

#include <QImage>

#include <functional>

namespace drawing {

/// Makes parts of plain data on several threads while the window lives. S_FALSE: people stopped it.
using WorkInParts = HRESULT (*)(const QString &title, int count, const std::function<void(int part)> &make);
/// The program hands in how it waits; without that, one part follows the other.
void setWorkInParts(WorkInParts work);

/// Before the step that inserts them: photos of a whole journey take a while. What the store has already is shared with it.
/// S_FALSE: people stopped it.
HRESULT readPictureFiles(const QStringList &paths, const IKPictureStore *store, std::vector<PictureFile> *out);

/// Of a file that people only look at in a list, no larger than that. It may come from anybody, so it costs little, whatever it claims
/// to be. Null for all that is no picture. For any thread.
QImage smallPicture(const QString &path, const QSize &room);

/// Where people chose pictures last, or else where they keep them.
QString pictureFolder();
void setPictureFolder(const QString &folder);

}
