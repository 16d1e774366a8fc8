#pragma once
#include <QImage>

namespace zpt {

/// Small pictures of documents, in the cache that file managers of the desktop share.
/// Null when there is none, or the file has changed since.
QImage filePreview(const QString &path);
/// Does nothing for files that don't exist, and when there is one already.
void keepFilePreview(const QString &path, const QImage &picture);
/// What the document shows is secret from now on.
void dropFilePreview(const QString &path);

}
