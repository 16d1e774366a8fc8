#pragma once
class QIODevice;
class QImage;
class QString;

/// Kinds of pictures that slides and shapes can be saved as: "png", "jpg", "gif", "bmp", "tif", "emf", "wmf", "svg" and their
/// other names.
bool canWritePicture(const QString &format);
/// Those that consist of pixels. Clear parts become white where the format knows none.
bool writePicture(const QImage &picture, QIODevice *device, const QString &format);
