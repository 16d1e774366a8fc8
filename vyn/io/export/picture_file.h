#pragma once
class QIODevice;
class QImage;
class QString;

/// Kinds of pictures that slides and shapes can be saved as: "png", "jpg", "gif", "bmp", "tif" and their other names.
bool canWritePicture(const QString &format);
bool writePicture(const QImage &picture, QIODevice *device, const QString &format);
